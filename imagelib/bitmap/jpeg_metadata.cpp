/*
 * Builds the metadata segments that go in front of a turned photo. makeTurnedMetadata reads the
 * source twice: makeExif parses the EXIF record, corrects its dimensions and puts in a turned
 * thumbnail, then a second pass collects the raw segments, which isCarried filters. Both parts
 * land in one block, the EXIF data first. The helpers move the source's position and rewind it
 * themselves before each pass, and the caller gets its old position back at the end.
 */
#include "imagelib/bitmap/jpeg_metadata.h"

#include <cstring>
#include <memory>
#include <string_view>

#include "imagelib/bitmap/owned.h"
#include "imagelib/bitmap/streams.h"
#include "imagelib/bitmap/thumbnail.h"
#include "imagelib/components/stream_reader.h"
#include "imagelib/pixels/color_id.h"
#include "platform/bytes.h"

namespace {

constexpr uint32_t kPixelXDimension = 0xA002, kPixelYDimension = 0xA003;
constexpr uint8_t kApp0 = 0xE0, kApp1 = 0xE1, kApp2 = 0xE2, kApp14 = 0xEE;

// The deleters give memory back through the functions that belong to the EXIF code's own
// allocations, on every way out.
struct FreeRecord {
    void operator()(MeExifInfo* record) const { MeFreeExifInfo(record); }
};
struct FreeBlock {
    void operator()(uint8_t* block) const { MeFreeExifData(block); }
};
using OwnedRecord = std::unique_ptr<MeExifInfo, FreeRecord>;
using OwnedBlock = std::unique_ptr<uint8_t, FreeBlock>;

Result turnThumbnail(ZMCMHandle manager, const Thumbnail& thumbnail, const PhotoTurn& turn, uint32_t colorId,
                     Block& jpeg, uint32_t* bytes) {
    // Without a turn the thumbnail's bytes are copied as they are, which spares it another lossy
    // encoding.
    if (turn.transform == kTransformNone) return readAll(thumbnail.stream, jpeg, bytes);
    OwnedBitmap original, turned;
    original.colorId = colorId;
    ZEL_TRY(MdBitmapLoad(manager, thumbnail.stream, kFormatUnknown, &original));
    __tag_size size = sizeOf(original);
    // A quarter turn makes 160 x 120 into 120 x 160, and the target must have that size before the
    // pixels are turned into it.
    if (turn.exchangesSides()) size = {size.cy, size.cx};
    ZEL_TRY(turned.allocate(turnedColor(colorId, turn), size.cx, size.cy));
    const __tag_rect from = boundsOf(original), to = boundsOf(turned);
    ZEL_TRY(MdBitmapCropRotFlipResample(manager, &original, &turned, &from, &to, turn.angle, turn.flip));
    const OwnedStream stream(memoryStream());
    if (!stream) return kNoMemory;
    ZEL_TRY(MdBitmapSave(manager, stream, kFormatJpeg, &turned));
    return readAll(stream, jpeg, bytes);
}

// Null when the source has no EXIF data.
Result makeExif(ZMCMHandle manager, MStreamHandle source, const PhotoTurn& turn, uint32_t colorId, __tag_size size,
                OwnedBlock& block, int32_t* bytes) {
    MStreamSeek(source, kFromStart, 0);
    MeExifInfo* found = nullptr;
    const uint32_t read = MeGetExifInfo(source, &found, 1);
    // What could not be read must not count as none: the turned photo would lose it.
    if (read == kNoMemory || read == kReadFailed) return read;
    // Any other failure counts as a source without EXIF data: the block stays null, the byte count
    // stays as the caller set it, and the turn goes on.
    if (read != kOk) return kOk;
    const OwnedRecord record(found);
    if (turn.transform != kTransformNone) {
        // The size is the one after the turn. A JPEG side has at most 65535 pixels, so 16 bits
        // hold it.
        const uint16_t width = uint16_t(size.cx), height = uint16_t(size.cy);
        MeSetExifFieldData(record.get(), kPixelXDimension, &width, sizeof width);
        MeSetExifFieldData(record.get(), kPixelYDimension, &height, sizeof height);
    }
    MStreamSeek(source, kFromStart, 0);
    const Thumbnail thumbnail(source);
    Block jpeg;
    uint32_t jpegBytes = 0;
    // A source without a usable thumbnail gets a record without one, but a thumbnail that is there
    // and cannot be turned fails the whole call.
    if (thumbnail.result == kOk) ZEL_TRY(turnThumbnail(manager, thumbnail, turn, colorId, jpeg, &jpegBytes));
    uint8_t* made = nullptr;
    const uint32_t result = jpegBytes ? MeMakeExifDataEx(record.get(), jpeg.data(), int32_t(jpegBytes), &made, bytes)
                                      : MeMakeExifData(record.get(), 0, &made, bytes);
    // The block is owned before the result is returned, so it is also released if making it failed
    // halfway.
    block.reset(made);
    return result;
}

// JFIF's own segment only stands in for EXIF data, and must not bring a picture of its own.
bool isCarried(std::string_view segment, bool hasExif, bool keepsCoefficients) {
    // The segment begins with its two marker bytes and two length bytes, so its content starts at
    // 4. The caller must pass at least 4 bytes, or substr would throw.
    const uint8_t marker = uint8_t(segment[1]);
    // 18 bytes are the marker, the length and the 14 bytes of a JFIF header without thumbnail
    // pixels; a longer one is dropped.
    if (marker == kApp0) return !hasExif && segment.size() == 18;
    // It says how the colours were encoded.
    if (marker == kApp14 && segment.substr(4, 5) == "Adobe") return keepsCoefficients;
    // An index of further pictures behind this one, which stay with the old file.
    if (marker == kApp2 && segment.substr(4, 4) == std::string_view("MPF\0", 4)) return false;
    // The old EXIF segment is dropped because makeExif has made its successor. Other APP1
    // segments, such as XMP, are kept.
    return marker != kApp1 || segment.substr(4, 6) != std::string_view("Exif\0\0", 6);
}

}  // namespace

uint32_t turnedColor(uint32_t colorId, const PhotoTurn& turn) {
    if (!turn.exchangesSides()) return colorId;
    // The range bits are set aside for the comparison and put back afterwards. Layouts other than
    // the two 4:2:2 ones keep their id.
    const uint32_t range = colorId & kYuvRangeMask, layout = colorId & ~kYuvRangeMask;
    if (layout == kColorYuvPlanar12) return kColorYuvPlanar21 | range;
    return layout == kColorYuvPlanar21 ? kColorYuvPlanar12 | range : colorId;
}

Result makeTurnedMetadata(ZMCMHandle manager, MStreamHandle source, const PhotoTurn& turn, uint32_t colorId,
                          __tag_size size, bool keepsCoefficients, Block& segments, uint32_t* bytes) {
    const KeepPosition keep(source);
    *bytes = 0;
    OwnedBlock exif;
    int32_t exifBytes = 0, otherBytes = 0;
    ZEL_TRY(makeExif(manager, source, turn, colorId, size, exif, &exifBytes));

    uint8_t* found = nullptr;
    MStreamSeek(source, kFromStart, 0);
    const uint32_t read = MeGetExifData(source, &found, &otherBytes);
    if (read == kNoMemory) return read;
    if (read != kOk) otherBytes = 0;
    const OwnedBlock others(found);
    // The room covers all the segments, even if none is dropped, so append needs no check. The
    // extra byte keeps the request above zero when there is no metadata.
    if (!segments.reserve(size_t(exifBytes) + size_t(otherBytes) + 1)) return kNoMemory;
    const auto append = [&](const void* data, size_t count) {
        std::memcpy(segments.data() + *bytes, data, count);
        *bytes += uint32_t(count);
    };
    if (exif) append(exif.get(), size_t(exifBytes));
    std::string_view left(reinterpret_cast<const char*>(found), size_t(otherBytes));
    while (left.size() >= 4) {
        // The stored length counts its own two bytes but not the marker: a field of 16 means a
        // segment of 18 bytes.
        const size_t length = 2u + loadBig16(reinterpret_cast<const uint8_t*>(left.data()) + 2);
        const std::string_view segment = left.substr(0, length);
        if (segment.size() >= 4 && isCarried(segment, exif != nullptr, keepsCoefficients))
            append(segment.data(), segment.size());
        // A segment is at least 2 bytes long here, so the loop ends even on a length field of 0. A
        // length beyond the end is cut by substr to what is left.
        left.remove_prefix(segment.size());
    }
    return kOk;
}
