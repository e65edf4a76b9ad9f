/*
 * Recognises a picture by its first bytes and reads size, bit depth and sub-format from its
 * header, without decoding it. The three stream queries share one path: the start of the stream
 * selects a format, the format selects a reader, and the reader fills a Facts record that is
 * copied to the outputs after it has succeeded. Readers test the stream reader's sticky failure
 * after a group of reads, so values are not trusted until that test. Thumbnail queries first walk
 * the EXIF data to the embedded JPEG and then use the ordinary JPEG reader. Separately, codecs
 * registered with a manager are listed by priority, and file names are mapped to formats.
 */
#include "imagelib/components/file_type.h"

#include <algorithm>
#include <array>
#include <string_view>

#include "imagelib/components/block.h"
#include "imagelib/components/manager.h"
#include "imagelib/components/stream_reader.h"

namespace {

struct Facts {
    __tag_size size = {};
    // Set by the JPEG reader alone; the other formats leave 0.
    uint32_t subFormat = 0;
    int32_t bitCount = 0;
};

// Sizes are unsigned in most headers and signed everywhere else.
Result setSize(Facts& facts, uint64_t width, uint64_t height) {
    // Facts holds signed sides, so a larger value would turn negative in the casts below. The
    // parameters are 64 bits wide so that callers can pass any header value unchanged.
    if (width > INT32_MAX || height > INT32_MAX) return kUnsupported;
    facts.size = {int32_t(width), int32_t(height)};
    return kOk;
}

// --- One header each

Result readPng(StreamReader& in, uint32_t streamBytes, Facts& facts) {
    // The last byte needed is the colour type at offset 25, hence 26.
    if (streamBytes < 26) return kUnsupported;
    in.setBigEndian(true);
    if (in.u32() != 0x89504E47) return in.failure() ? in.failure() : kUnsupported;
    in.seek(16);
    const uint32_t width = in.u32(), height = in.u32();
    const uint8_t depth = in.u8(), colorType = in.u8();
    if (in.failure()) return in.failure();
    // Samples per pixel, indexed by colour type. Type 3 is a palette image with one index per
    // pixel, so depth 8 gives 8 bits, while type 6 with depth 8 gives 4 * 8 = 32.
    constexpr int32_t kChannels[] = {1, 3, 3, 1, 2, 3, 4};
    facts.bitCount = depth * (colorType < std::size(kChannels) ? kChannels[colorType] : 3);
    return setSize(facts, width, height);
}

// C0 to CF are frame headers except C4 (Huffman tables), C8 (reserved) and CC (arithmetic
// conditioning). Those three carry a length and must be skipped like other segments, or their
// contents would be read as a size.
bool isFrameMarker(uint8_t marker) {
    return marker >= 0xC0 && marker <= 0xCF && marker != 0xC4 && marker != 0xC8 && marker != 0xCC;
}

// These markers have no length field. Reading one after them would take the following data for a
// length and lose the position.
bool standsAlone(uint8_t marker) { return marker <= 0x01 || (marker >= 0xD0 && marker <= 0xD7); }

// JPEG, B.1.1.2: any number of fill bytes may stand before a marker.
uint8_t nextMarker(StreamReader& in) {
    // Bytes that are not FF are passed over too, so the search finds its way again after stray
    // data. Both loops stop when the stream fails; the result means nothing then, and the caller
    // has to test failure().
    while (!in.failure() && in.u8() != 0xFF) {
    }
    uint8_t marker = 0xFF;
    while (!in.failure() && marker == 0xFF) marker = in.u8();
    return marker;
}

// Starts at the reader's current position instead of seeking to 0, because a thumbnail lies in the
// middle of the file. It also sets the byte order itself, since the EXIF walk may have left
// little-endian behind.
Result readJpeg(StreamReader& in, Facts& facts) {
    in.setBigEndian(true);
    if (in.u16() != 0xFFD8) return in.failure() ? in.failure() : kUnsupported;
    uint8_t marker = nextMarker(in);
    for (; !isFrameMarker(marker); marker = nextMarker(in)) {
        if (in.failure()) return in.failure();
        // The image has ended or its scan data begins, and no frame header came before it, so
        // there is no size to report.
        if (marker == 0xD9 || marker == 0xDA) return kUnsupported;
        if (standsAlone(marker)) continue;
        const uint16_t length = in.u16();
        if (in.failure()) return in.failure();
        // The length counts its own two bytes. A smaller one would wrap around in the subtraction
        // below.
        if (length < 2) return kBadArgument;
        in.skip(length - 2u);
    }
    in.skip(3);  // length and precision
    // In a frame header the height comes before the width.
    const uint16_t height = in.u16(), width = in.u16();
    const uint8_t components = in.u8();
    if (in.failure()) return in.failure();
    // The progressive frame types: Huffman, its differential form, and arithmetic coding. Types
    // such as C1 end up as kSubFormatOther.
    const bool progressive = marker == 0xC2 || marker == 0xC6 || marker == 0xCA;
    facts.subFormat = marker == 0xC0 ? kSubFormatJpegBaseline
                      : progressive  ? kSubFormatJpegProgressive
                                     : kSubFormatOther;
    facts.bitCount = components == 4 ? 24 : components * 8;  // CMYK is shown as three colours
    return setSize(facts, width, height);
}

Result readGif(StreamReader& in, uint32_t streamBytes, Facts& facts) {
    if (streamBytes < 13) return kUnsupported;
    in.seek(6);
    const uint16_t width = in.u16(), height = in.u16();
    // The low three bits hold the palette's size as an exponent less one: 7 means 256 colours, so
    // 8 bits.
    facts.bitCount = (in.u8() & 7) + 1;
    return in.failure() ? in.failure() : setSize(facts, width, height);
}

// The part that bitmaps and icons share.
Result readInfoHeader(StreamReader& in, Facts& facts, int32_t heightDivisor) {
    // Enters with the reader just behind the header's size field. An icon passes 2 as divisor: a
    // 32 x 32 icon stores a height of 64.
    const auto width = int32_t(in.u32()), height = int32_t(in.u32());
    in.skip(2);  // planes
    facts.bitCount = in.u16();
    if (in.failure()) return in.failure();
    // The absolute value is taken in 64 bits because INT32_MIN has no positive counterpart in 32.
    // For a bitmap it becomes 2147483648, which setSize refuses.
    if (width < 0) return kUnsupported;
    // Negative: the lines come from top to bottom.
    return setSize(facts, uint64_t(width), uint64_t(std::abs(int64_t(height)) / heightDivisor));
}

Result readBmp(StreamReader& in, Facts& facts) {
    in.seek(14);
    const uint32_t headerBytes = in.u32();
    if (in.failure()) return kBadArgument;
    // Headers below 40 bytes are read in the old layout, whose sides are 16 bits wide.
    if (headerBytes >= 40) return readInfoHeader(in, facts, 1);
    const uint16_t width = in.u16(), height = in.u16();
    in.skip(2);
    facts.bitCount = in.u16();
    return in.failure() ? in.failure() : setSize(facts, width, height);
}

// Sides are stored in groups of seven bits, highest first, and a set top bit says that another
// byte follows. 0x81 0x20 gives 1 << 7 | 32 = 160.
Result readWbmp(StreamReader& in, Facts& facts) {
    if (in.u16() != 0) return kUnsupported;
    uint32_t sides[2] = {};
    for (uint32_t& side : sides) {
        // Starts with the continuation bit set so that the loop reads at least one byte.
        uint8_t byte = 0x80;
        for (int i = 0; i < 3 && byte & 0x80; ++i) {
            byte = in.u8();
            side = side << 7 | (byte & 0x7F);
        }
        if (in.failure()) return in.failure();
        // A top bit still set after three bytes means a longer number than is accepted. Many files
        // begin with two zeros, so these limits also turn away some that are not WBMP.
        if (byte & 0x80 || side == 0 || side > 0xFFFF) return kUnsupported;
    }
    facts.bitCount = 1;
    return setSize(facts, sides[0], sides[1]);
}

// Uses the first directory entry alone; further images in the icon are not looked at.
Result readIco(StreamReader& in, Facts& facts) {
    in.skip(4);
    const uint16_t images = in.u16();
    // The first entry's fields up to its data offset.
    in.skip(12);
    const uint32_t offset = in.u32();
    if (in.failure()) return in.failure();
    if (!images) return kUnsupported;
    in.seek(offset);
    // An icon may also hold a PNG.
    if (in.u32() != 40) return in.failure() ? in.failure() : kUnsupported;
    return readInfoHeader(in, facts, 2);  // colours and mask stand above each other
}

// One directory entry. A tag of 0 marks one that was not found.
struct TiffEntry {
    uint16_t tag = 0;
    uint16_t type = 0;
    uint32_t count = 0;
    uint32_t field = 0;  // position of the value, or of its offset

    bool isShort() const { return type == 3; }
    // Up to four bytes of values are stored in the entry itself: two shorts fit, three need 6
    // bytes and are stored elsewhere. The product is 64 bits wide because the count comes from the
    // file and could overflow.
    bool isInside() const { return uint64_t(count) * (isShort() ? 2 : 4) <= 4; }
};

// Reads at the field's position instead of keeping its four bytes as a number: a short occupies
// the first two bytes in either byte order, so this needs no shifting. It moves the reader, so the
// directory walk must be finished before.
uint32_t firstValue(StreamReader& in, const TiffEntry& entry) {
    in.seek(entry.field);
    if (!entry.isInside()) in.seek(in.u32());
    return entry.isShort() ? in.u16() : in.u32();
}

Result readTiff(StreamReader& in, Facts& facts) {
    // Both order marks consist of two equal bytes, so they read the same before the byte order is
    // known.
    const uint16_t order = in.u16();
    if (order != 0x4949 && order != 0x4D4D) return kUnsupported;
    in.setBigEndian(order == 0x4D4D);
    if (in.u16() != 42) return in.failure() ? in.failure() : kUnsupported;
    in.seek(in.u32());

    // These indices and kTags must keep the same order.
    enum { kWidth, kHeight, kBits, kSamples, kWanted };
    constexpr uint16_t kTags[kWanted] = {256, 257, 258, 277};
    TiffEntry wanted[kWanted];
    for (int left = in.u16(); left > 0 && !in.failure(); --left) {
        TiffEntry entry;
        entry.tag = in.u16();
        entry.type = in.u16();
        entry.count = in.u32();
        // Remembered instead of read, since whether it holds a value or an offset depends on type
        // and count.
        entry.field = in.position();
        in.skip(4);
        for (int i = 0; i < kWanted; ++i)
            if (entry.tag == kTags[i]) wanted[i] = entry;
    }
    // A failed read is left to the test below, so that it is reported as itself and not as a
    // missing tag.
    if (!in.failure() && (!wanted[kWidth].tag || !wanted[kHeight].tag)) return kUnsupported;
    const uint32_t width = firstValue(in, wanted[kWidth]), height = firstValue(in, wanted[kHeight]);
    // An absent samples or bits tag counts as 1, the default of the TIFF standard.
    const uint32_t samples = wanted[kSamples].tag ? firstValue(in, wanted[kSamples]) : 1;
    const uint32_t bits = wanted[kBits].tag ? firstValue(in, wanted[kBits]) : 1;
    if (in.failure()) return in.failure();
    // The bits tag has one value per sample: three samples with a count of 1 are refused.
    if (wanted[kBits].tag && wanted[kBits].count < samples) return kUnsupported;
    // The first sample's value. The clamp keeps a huge number from becoming negative.
    facts.bitCount = int32_t(std::min<uint32_t>(bits, INT32_MAX));
    return setSize(facts, width, height);
}

// --- The thumbnail inside a JPEG's EXIF data

// Past the six bytes that begin an EXIF segment. XMP uses the same marker and may come first.
Result findExif(StreamReader& in, uint32_t& segmentBytes) {
    in.setBigEndian(true);
    if (in.u16() != 0xFFD8) return kBadArgument;
    for (;;) {
        if (in.u8() != 0xFF) return kBadArgument;
        uint8_t marker = 0xFF;
        while (!in.failure() && marker == 0xFF) marker = in.u8();
        // The length counts from its own first byte, so the next marker stands at this position
        // plus the length, however much of the name has been read.
        const uint32_t start = in.position();
        segmentBytes = in.u16();
        // Application segments are the only ones searched; the first other marker ends the search.
        // Requiring a length of 2 also makes each round move forward.
        if (in.failure() || marker < 0xE0 || marker > 0xEF || segmentBytes < 2) return kBadArgument;
        if (marker == 0xE1 && segmentBytes >= 8) {
            char name[6];
            in.bytes(name, sizeof(name));
            // The explicit length is needed because the name ends in two zero bytes, where a plain
            // literal would stop.
            if (std::string_view(name, sizeof(name)) == std::string_view("Exif\0\0", 6)) return kOk;
        }
        in.seek(uint64_t(start) + segmentBytes);
    }
}

// On success the reader stands at the thumbnail's first byte, ready for readJpeg.
Result findThumbnail(StreamReader& in) {
    uint32_t segmentBytes = 0;
    ZEL_TRY(findExif(in, segmentBytes));
    // Offsets inside EXIF data count from here, not from the start of the file.
    const uint64_t tiff = in.position();
    in.setBigEndian(in.u16() != 0x4949);
    in.skip(2);
    in.seek(tiff + in.u32());
    // Skips the main image's directory, twelve bytes an entry. Behind it stands the offset of the
    // next directory, which describes the thumbnail.
    in.skip(in.u16() * 12u);
    const uint32_t directory = in.u32();
    // The segment's length includes 8 bytes before the TIFF data: the length field and the name.
    // With a length of 108 there are 100 bytes of data, so a directory at 100 is refused and one
    // at 99 passes.
    if (in.failure() || directory == 0 || uint64_t(directory) + 8 >= segmentBytes) return kBadArgument;

    in.seek(tiff + directory);
    uint32_t offset = 0;
    bool empty = false;
    for (int left = in.u16(); left > 0 && !in.failure(); --left) {
        const uint16_t tag = in.u16();
        in.skip(6);  // type and count
        const uint32_t value = in.u32();
        // Tag 513 is the thumbnail's offset and 514 its length in bytes.
        if (tag == 513) offset = value;
        if (tag == 514 && value == 0) empty = true;
    }
    if (in.failure() || !offset || empty) return kBadArgument;
    in.seek(tiff + offset);
    return in.failure() ? kBadArgument : kOk;
}

// --- Recognition

// SVG text begins with an XML declaration and names its root element somewhere behind it.
bool holdsSvg(MStreamHandle stream) {
    if (MStreamSeek(stream, kFromStart, 0) != 0) return false;
    constexpr std::string_view kRoot = "<svg";
    // Room for one read plus the three characters carried over from the piece before.
    char piece[256 + kRoot.size() - 1];
    size_t kept = 0;
    while (const uint32_t read = MStreamRead(stream, piece + kept, 256)) {
        const std::string_view text(piece, kept + read);
        if (text.find(kRoot) != text.npos) return true;
        // The name may lie across the border of two pieces.
        kept = std::min(text.size(), kRoot.size() - 1);
        // If a piece ends in "<sv", these three characters move to the front and the next read
        // supplies the "g". They are too short to hold the whole name, so nothing is found twice.
        std::memmove(piece, piece + text.size() - kept, kept);
    }
    return false;
}

// Expects at least four characters in `start`, since the bytes are indexed below; the caller
// passes its whole zero-filled buffer even for a shorter file.
uint32_t recognise(MStreamHandle stream, std::string_view start) {
    if (start.starts_with("\xFF\xD8")) return kFormatJpeg;
    if (start.starts_with("GIF")) return kFormatGif;
    if (start.starts_with("BM")) return kFormatBmp;
    if (start.starts_with("\x89PNG")) return kFormatPng;
    if (start.starts_with("II") || start.starts_with("MM")) return kFormatTiff;
    if (start.starts_with("FWS")) return kFormatSwf;
    if (start.starts_with("\x1F\x8B\x08")) return kFormatSvg;  // compressed
    if (start.starts_with("<?xml")) return holdsSvg(stream) ? kFormatSvg : kFormatUnknown;
    // A WBMP has no signature beyond two zeros, so icons (00 00 01 00), cursors (00 00 02 00) and
    // ISO media files, with "ft" at offset 4, are sorted out first. What is left is taken for a
    // WBMP, which formatWithName can correct by the file's name.
    if (start[0] == 0 && start[1] == 0) {
        if (start[2] == 1 || start[2] == 2) return start[3] == 0 ? kFormatIco : kFormatWbmp;
        const bool isoMedia = start[2] == 0 && start.substr(4, 2) == "ft";
        return isoMedia ? kFormatUnknown : kFormatWbmp;
    }
    return kFormatUnknown;
}

Result readFacts(MStreamHandle stream, uint32_t format, bool thumbnail, Facts& facts) {
    StreamReader in(stream);
    in.seek(0);
    if (thumbnail) {
        // The format is not consulted here; findExif refuses streams that do not begin as a JPEG.
        const Result result = findThumbnail(in);
        return result ? result : readJpeg(in, facts);
    }
    const uint32_t streamBytes = MStreamGetSize(stream);
    switch (format) {
        case kFormatPng:
            return readPng(in, streamBytes, facts);
        case kFormatJpeg:
            return readJpeg(in, facts);
        case kFormatGif:
            return readGif(in, streamBytes, facts);
        case kFormatBmp:
            return readBmp(in, facts);
        case kFormatWbmp:
            return readWbmp(in, facts);
        case kFormatTiff:
            return readTiff(in, facts);
        case kFormatIco:
            return readIco(in, facts);
        case kFormatSvg:
            // The format is accepted, but size and bits stay 0, as no header states them.
            return kOk;
        default:
            return kUnsupported;
    }
}

// After a failure, format and sub-format hold what was set so far, while size and bit count are
// left untouched.
Result s_UtilsGetImgInfo(MStreamHandle stream, bool thumbnail, uint32_t* format, __tag_size* size, uint32_t* subFormat,
                         int32_t* bitCount) {
    if (format) *format = kFormatUnknown;
    if (subFormat) *subFormat = 0;
    if (!stream) return kBadArgument;
    // Recognition and the readers move the stream, so this must stand before the first seek.
    const KeepPosition keep(stream);

    char start[10] = {};
    if (MStreamSeek(stream, kFromStart, 0) != 0) return kSeekFailed;
    const uint32_t wanted = std::min<uint32_t>(MStreamGetSize(stream), sizeof(start));
    if (MStreamRead(stream, start, wanted) != wanted) return kReadFailed;
    const uint32_t found = recognise(stream, {start, sizeof(start)});
    if (found == kFormatUnknown) return kUnsupported;
    // Set before the header is read, so that the caller learns the format even when the reader
    // below fails.
    if (format) *format = found;
    // When the format is all that was asked for, the header is not read, and a thumbnail query
    // does not look for the thumbnail.
    if (!size && !subFormat && !bitCount) return kOk;

    Facts facts;
    ZEL_TRY(readFacts(stream, found, thumbnail, facts));
    if (size) *size = facts.size;
    if (subFormat) *subFormat = facts.subFormat;
    if (bitCount) *bitCount = facts.bitCount;
    return kOk;
}

// --- Choice of codecs

// Ascending by priority. The order of equal ones decides which codec is tried first, so it must stay what this gives.
void DoQuickSort(MComponentInfo* records, int low, int high) {
    // Not stable, and the caller reads the result from the back. Equal records A, B stay in place,
    // so B is tried first; with a lower C behind them they become C, B, A, and A is tried first.
    // Another sorting routine could therefore change which codec is chosen.
    while (low < high) {
        const uint32_t pivot = records[low].priority;
        int i = low, j = high;
        do {
            // The pivot changes sides with each exchange.
            while (j > i && records[j].priority >= pivot) --j;
            if (j > i) std::swap(records[i], records[j]);
            while (i < j && records[i].priority <= pivot) ++i;
            if (i < j) std::swap(records[i], records[j]);
        } while (i != j);
        // Recursion takes the left part and the loop goes on with the right one. The pivot at i is
        // in its final place.
        DoQuickSort(records, low, i - 1);
        low = i + 1;
    }
}

}  // namespace

uint32_t MdUtilsGetFileType(const char* path) {
    if (!path) return kFormatUnknown;
    const char* dot = MSCsRChr(path, '.');
    // A path whose only dot is its first character has no extension.
    if (!dot || dot == path) return kFormatUnknown;
    static constexpr struct {
        const char* extension;
        uint32_t format;
    } kExtensions[] = {
        {"bmp", kFormatBmp},   {"gif", kFormatGif},   {"ico", kFormatIco},   {"icon", kFormatIco}, {"jpg", kFormatJpeg},
        {"jpeg", kFormatJpeg}, {"png", kFormatPng},   {"swf", kFormatSwf},   {"svg", kFormatSvg},  {"svgz", kFormatSvg},
        {"tif", kFormatTiff},  {"tiff", kFormatTiff}, {"wbmp", kFormatWbmp},
    };
    for (const auto& known : kExtensions)
        if (MSCsICmp(dot + 1, known.extension) == 0) return known.format;
    return kFormatUnknown;
}

Result MdUtilsGetImgInfo(MStreamHandle stream, uint32_t* format, __tag_size* size, int32_t* bitCount) {
    return s_UtilsGetImgInfo(stream, false, format, size, nullptr, bitCount);
}

Result MdUtilsGetImgInfoEx(MStreamHandle stream, uint32_t* format, __tag_size* size, uint32_t* subFormat,
                           int32_t* bitCount) {
    return s_UtilsGetImgInfo(stream, false, format, size, subFormat, bitCount);
}

// The format reported is that of the enclosing file; the other outputs describe the thumbnail.
Result MdUtilsGetThumbImgInfoEx(MStreamHandle stream, uint32_t* format, __tag_size* size, uint32_t* subFormat,
                                int32_t* bitCount) {
    return s_UtilsGetImgInfo(stream, true, format, size, subFormat, bitCount);
}

uint32_t formatWithName(uint32_t headerFormat, const char* path) {
    if (headerFormat != kFormatWbmp || !path) return headerFormat;
    const char* dot = MSCsRChr(path, '.');
    // A name without a dot gives no evidence against WBMP, so the header's answer stands.
    return dot && MSCsICmp(dot, ".WBMP") != 0 ? kFormatAny : headerFormat;
}

Result MdUtilsFindCodecComponents(ZMCMHandle manager, uint32_t typeAndSubtype, uint32_t* ids, int32_t capacity) {
    if (!manager || !ids || capacity < 1) return kBadArgument;
    std::fill_n(ids, capacity, 0);
    // kTypeDecoder | kSubtypePng, 0x1000004, splits into type 0x1000000 and subtype 4.
    const uint32_t type = typeAndSubtype & 0xFF000000, subtype = typeAndSubtype & 0xFFFF;

    ZMCMEnumHandle position = nullptr;
    ZEL_TRY(ZMCM_EnumComponentStart(manager, &position));
    std::array<MComponentInfo, 10> found;
    int32_t count = 0;
    MComponentInfo info;
    // Collecting stops at ten matches, before sorting, so a later component is not considered
    // whatever its priority.
    while (count < int32_t(found.size()) && ZMCM_EnumComponentNext(manager, position, &info) == kOk)
        if (info.type == type && (info.subtype == subtype || info.subtype == kSubtypeAny))
            found[size_t(count++)] = info;
    // Ends the enumeration before either return below.
    ZMCM_EnumComponentEnd(manager, position);
    if (!count) return kNoCodec;

    DoQuickSort(found.data(), 0, count - 1);
    // The sort is ascending, so the best stands last and is copied first. Entries beyond the count
    // keep the 0 from above.
    for (int32_t i = 0; i < std::min(count, capacity); ++i) ids[i] = found[size_t(count - 1 - i)].id;
    return kOk;
}

void Label_zmimgcodec_4_0_42_02162011() {}
