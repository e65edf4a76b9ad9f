/*
 * Reads a PNG stream in two stages: first the chunks up to the image data, then the image data as
 * one unbroken run of bytes. ZmPngInfoDecode checks the signature, hands each chunk to the handler
 * that handlerOf picks by its type, and stops at the first IDAT with that chunk's length in
 * chunkLeft. readImageData goes on from there and crosses from one IDAT to the next until dataEnd
 * is set. A handler starts just behind the chunk's type and leaves the stream behind the checksum
 * when it answers kDone. The handlers share the decoder, whose seen and valid flags keep the order
 * of chunks.
 */
#include <algorithm>
#include <array>
#include <bit>
#include <cstring>

#include "imagelib/png/decoder.h"
#include "platform/platform.h"

namespace png {
namespace {

// kNotMine promises that nothing of the chunk has been read, because the loop in ZmPngInfoDecode
// then skips its full length. kImageDataReached leaves the stream at the first byte of the data.
enum Answer { kDone = 0, kNotMine = 2, kFatal = 4, kImageDataReached = 5 };
using ChunkHandler = Answer (*)(Decoder& decoder, uint32_t length);

// ISO/IEC 15948, 5.3: longer chunks do not exist.
constexpr uint32_t kLongestChunk = 0x7FFFFFFF;
constexpr uint32_t kChecksumBytes = 4;
constexpr uint32_t kBetweenData = 12;  // the checksum of one chunk, then length and type of the next

// Each shifted byte is widened first: as a plain int, 0x89 << 24 would run into the sign. The
// bytes 00 00 01 00 give 256.
uint32_t bigEndian32(const uint8_t* bytes) {
    return uint32_t{bytes[0]} << 24 | uint32_t{bytes[1]} << 16 | uint32_t{bytes[2]} << 8 | bytes[3];
}

uint16_t ZM_png_get_uint_16(const uint8_t* bytes) { return static_cast<uint16_t>(bytes[0] << 8 | bytes[1]); }

// A count below the one asked for means that the stream ended or failed, so callers compare the
// two.
uint32_t Zm_Png_Read_data(Decoder& decoder, uint8_t* to, uint32_t bytes) {
    return MStreamRead(decoder.stream, to, bytes);
}

template <size_t kBytes>
bool readAll(Decoder& decoder, std::array<uint8_t, kBytes>& to) {
    return Zm_Png_Read_data(decoder, to.data(), kBytes) == kBytes;
}

// A seek takes a signed 32-bit distance, so long ways are cut into steps. The longest chunk with
// its checksum is 0x80000003 bytes: one step of 0x7FFFFFFF, then one of 4.
bool skip(Decoder& decoder, uint64_t bytes) {
    while (bytes) {
        const auto step = static_cast<int32_t>(std::min<uint64_t>(bytes, INT32_MAX));
        if (MStreamSeek(decoder.stream, kFromHere, step) != 0) return false;
        bytes -= static_cast<uint32_t>(step);
    }
    return true;
}

// For handlers that have read the whole data of their chunk; those that have read none of it use
// skipChunk.
Answer finishChunk(Decoder& decoder) { return skip(decoder, kChecksumBytes) ? kDone : kFatal; }

Answer skipChunk(Decoder& decoder, uint32_t length) {
    return skip(decoder, uint64_t{length} + kChecksumBytes) ? kDone : kFatal;
}

// Answers kFatal so that a handler can return the error in one go. Where a read fails, kFatal is
// returned without passing here, and decoder.error stays as it was.
Answer Zm_Png_Error(Decoder& decoder, Error error) {
    decoder.error = error;
    return kFatal;
}

bool isChunk(const Decoder& decoder, const char (&type)[5]) { return std::memcmp(decoder.chunkType, type, 4) == 0; }

uint8_t channelsOf(uint8_t colorType) {
    switch (colorType) {
        case kTrueColor:
            return 3;
        case kGreyAlpha:
            return 2;
        case kTrueColorAlpha:
            return 4;
        default:
            return 1;
    }
}

// `methods` points at the last three bytes of IHDR: compression, filter and interlacing. The first
// two know only method 0, the third 0 or 1.
bool isValid(const Header& header, const uint8_t* methods) {
    constexpr uint32_t kWidest = 0x1FFFFF7E;
    if (header.width == 0 || header.width > kWidest) return false;
    // Later code holds lines and heights in int32_t, so a larger height must not get through.
    if (header.height == 0 || header.height > INT32_MAX) return false;
    // One set bit leaves the depths 1, 2, 4, 8 and 16; zero has none and is refused too.
    if (header.bitDepth > 16 || !std::has_single_bit(header.bitDepth)) return false;
    switch (header.colorType) {
        case kGrey:
            break;
        case kIndexed:
            if (header.bitDepth > 8) return false;
            break;
        case kTrueColor:
        case kGreyAlpha:
        case kTrueColorAlpha:
            if (header.bitDepth < 8) return false;
            break;
        default:
            return false;
    }
    return methods[0] == 0 && methods[1] == 0 && methods[2] < 2;
}

Answer Zm_Png_Read_IHDR(Decoder& decoder, uint32_t length) {
    if (!isChunk(decoder, "IHDR")) return kNotMine;
    // A second header is an error as well: the handlers that follow rely on depth and colour type
    // staying the same.
    if (decoder.seen.header || length != 13) return Zm_Png_Error(decoder, kBadHeaderChunk);
    decoder.seen.header = true;
    std::array<uint8_t, 13> data;
    if (!readAll(decoder, data)) return kFatal;

    // Filled on the side and copied at the end, so decoder.header never holds values that failed a
    // check.
    Header header;
    header.width = bigEndian32(&data[0]);
    header.height = bigEndian32(&data[4]);
    header.bitDepth = data[8];
    header.colorType = data[9];
    header.interlaced = data[12] != 0;
    if (!isValid(header, &data[10])) return Zm_Png_Error(decoder, kBadHeader);
    header.channels = channelsOf(header.colorType);
    // At most 4 channels of 16 bits, which is 64 and fits the byte.
    header.pixelBits = static_cast<uint8_t>(header.channels * header.bitDepth);
    // A few bytes can claim any width, so it does not decide how much memory is taken.
    if (rowBytes(header, header.width) > kMostRowBytes) return kFatal;
    decoder.header = header;
    return finishChunk(decoder);
}

Answer Zm_Png_Read_PLTE(Decoder& decoder, uint32_t length) {
    if (!isChunk(decoder, "PLTE")) return kNotMine;
    if (!decoder.seen.header) return Zm_Png_Error(decoder, kPaletteBeforeHeader);
    if (decoder.seen.imageData) return Zm_Png_Error(decoder, kPaletteAfterData);
    if (decoder.seen.palette) return Zm_Png_Error(decoder, kPaletteTwice);
    // Set even if the palette is then skipped. From here on a second PLTE is an error, and sBIT
    // and gAMA come too late.
    decoder.seen.palette = true;
    const uint8_t type = decoder.header.colorType;
    if (type == kGrey || type == kGreyAlpha) return skipChunk(decoder, length);
    // 768 bytes are 256 colours of three bytes. Only an indexed picture depends on its palette;
    // for true colour it is a mere suggestion, so a bad one is passed over.
    if (length > 768 || length % 3 != 0)
        return type == kIndexed ? Zm_Png_Error(decoder, kBadPalette) : skipChunk(decoder, length);

    std::array<uint8_t, 768> data;
    if (Zm_Png_Read_data(decoder, data.data(), length) != length) return kFatal;
    decoder.paletteEntries = static_cast<uint16_t>(length / 3);
    // Alpha is left alone here, since tRNS brings it in a chunk of its own.
    for (uint32_t i = 0; i < length / 3; ++i) {
        decoder.palette[i].red = data[i * 3];
        decoder.palette[i].green = data[i * 3 + 1];
        decoder.palette[i].blue = data[i * 3 + 2];
    }
    decoder.valid.palette = true;
    return finishChunk(decoder);
}

// Reads nothing. The caller still knows the length and stores it as chunkLeft.
Answer Zm_Png_Read_IDAT(Decoder& decoder, uint32_t) { return isChunk(decoder, "IDAT") ? kImageDataReached : kNotMine; }

// Handlers run only until the first IDAT, so an end met here means a picture without data.
Answer Zm_Png_Read_IEND(Decoder& decoder, uint32_t) {
    return isChunk(decoder, "IEND") ? Zm_Png_Error(decoder, kUnexpectedEnd) : kNotMine;
}

// Samples of 16 bits keep their high byte throughout, and so does whatever is compared or mixed with them.
uint16_t reducedSample(const Decoder& decoder, const uint8_t* bytes) {
    // With 16 bits, 12 34 gives 0x12; with 8 bits, 00 7F gives 127.
    return decoder.header.bitDepth == 16 ? bytes[0] : ZM_png_get_uint_16(bytes);
}

Answer Zm_Png_Read_tRNS(Decoder& decoder, uint32_t length) {
    if (!isChunk(decoder, "tRNS")) return kNotMine;
    if (!decoder.seen.header) return Zm_Png_Error(decoder, kTransparencyBeforeHeader);
    if (decoder.seen.imageData || decoder.valid.transparency) return skipChunk(decoder, length);

    std::array<uint8_t, 256> data;
    switch (decoder.header.colorType) {
        case kGrey: {
            if (length != 2) return skipChunk(decoder, length);
            if (Zm_Png_Read_data(decoder, data.data(), length) != length) return kFatal;
            const uint16_t grey = reducedSample(decoder, &data[0]);
            // No sample of 8 bits or fewer can equal such a key, so the picture counts as having
            // none. The data has been read, and only the checksum is left to pass.
            if (grey > 255) return finishChunk(decoder);
            // The key keeps the depth of the file's samples, unlike the background, which
            // backgroundSample stretches to 8 bits.
            decoder.transparent.grey = grey;
            decoder.transparentEntries = 1;
            break;
        }
        case kTrueColor:
            if (length != 6) return skipChunk(decoder, length);
            if (Zm_Png_Read_data(decoder, data.data(), length) != length) return kFatal;
            decoder.transparent.red = reducedSample(decoder, &data[0]);
            decoder.transparent.green = reducedSample(decoder, &data[2]);
            decoder.transparent.blue = reducedSample(decoder, &data[4]);
            decoder.transparentEntries = 1;
            break;
        case kIndexed:
            // The palette has to come first, because its size is the limit: with 16 colours, 1 to
            // 16 alpha bytes are taken, and 17 make the chunk be skipped.
            if (length == 0 || length > decoder.paletteEntries) return skipChunk(decoder, length);
            if (Zm_Png_Read_data(decoder, data.data(), length) != length) return kFatal;
            // A short list is allowed. Entries behind it keep the alpha they had.
            for (uint32_t i = 0; i < length; ++i) decoder.palette[i].alpha = data[i];
            decoder.transparentEntries = static_cast<uint16_t>(length);
            break;
        // Pictures with an alpha channel have no use for a transparent colour.
        default:
            return skipChunk(decoder, length);
    }
    decoder.valid.transparency = true;
    return finishChunk(decoder);
}

Answer Zm_Png_Read_sBIT(Decoder& decoder, uint32_t length) {
    if (!isChunk(decoder, "sBIT")) return kNotMine;
    if (!decoder.seen.header) return Zm_Png_Error(decoder, kSignificantBitsBeforeHeader);
    // An indexed picture has one sample for each pixel, but its palette has three channels, and
    // the bits are told for those.
    const uint32_t channels = decoder.header.colorType == kIndexed ? 3 : decoder.header.channels;
    if (decoder.seen.imageData || decoder.seen.palette || decoder.valid.significantBits || length != channels)
        return skipChunk(decoder, length);

    std::array<uint8_t, 4> data;
    if (Zm_Png_Read_data(decoder, data.data(), length) != length) return kFatal;
    SignificantBits& bits = decoder.significantBits;
    // Grey pictures repeat their one number in the first four fields. The last field is for alpha
    // and is 0 without such a channel.
    if (channels < 3) {
        bits = {data[0], data[0], data[0], data[0], channels == 2 ? data[1] : uint8_t{0}};
    } else {
        bits = {data[0], data[1], data[2], 0, channels == 4 ? data[3] : uint8_t{0}};
    }
    decoder.valid.significantBits = true;
    return finishChunk(decoder);
}

Answer Zm_Png_Read_pHYS(Decoder& decoder, uint32_t length) {
    if (!isChunk(decoder, "pHYs")) return kNotMine;
    if (!decoder.seen.header) return Zm_Png_Error(decoder, kResolutionBeforeHeader);
    if (decoder.seen.imageData || decoder.valid.resolution || length != 9) return skipChunk(decoder, length);
    std::array<uint8_t, 9> data;
    if (!readAll(decoder, data)) return kFatal;
    // Two big-endian numbers for the two directions, then one byte for the unit.
    decoder.resolution = {bigEndian32(&data[0]), bigEndian32(&data[4]), data[8]};
    decoder.valid.resolution = true;
    return finishChunk(decoder);
}

Answer Zm_Png_Read_gAMA(Decoder& decoder, uint32_t length) {
    if (!isChunk(decoder, "gAMA")) return kNotMine;
    if (!decoder.seen.header) return Zm_Png_Error(decoder, kGammaBeforeHeader);
    if (decoder.seen.imageData || decoder.seen.palette || decoder.valid.gamma || length != 4)
        return skipChunk(decoder, length);
    std::array<uint8_t, 4> data;
    if (!readAll(decoder, data)) return kFatal;
    // A gamma of zero counts as none: the chunk ends well, but valid.gamma stays unset. Larger
    // numbers than the signed field can hold are cut to INT32_MAX.
    if (const uint32_t gamma = bigEndian32(data.data())) {
        decoder.gamma = static_cast<int32_t>(std::min<uint32_t>(gamma, INT32_MAX));
        decoder.valid.gamma = true;
    }
    return finishChunk(decoder);
}

// The file gives samples of its own depth; everybody who mixes colours wants 8 bits.
uint16_t backgroundSample(const Decoder& decoder, const uint8_t* bytes) {
    // The factors are 255 divided by the largest sample: 255 / 1, 255 / 3 and 255 / 15. A 4-bit
    // sample of 10 becomes 170. The cast keeps the result within 8 bits even if the file gives a
    // sample too large for its depth.
    switch (decoder.header.bitDepth) {
        case 1:
            return static_cast<uint8_t>(ZM_png_get_uint_16(bytes) * 255);
        case 2:
            return static_cast<uint8_t>(ZM_png_get_uint_16(bytes) * 85);
        case 4:
            return static_cast<uint8_t>(ZM_png_get_uint_16(bytes) * 17);
        default:
            return reducedSample(decoder, bytes);
    }
}

Answer Zm_Png_Read_bKGD(Decoder& decoder, uint32_t length) {
    if (!isChunk(decoder, "bKGD")) return kNotMine;
    if (!decoder.seen.header) return Zm_Png_Error(decoder, kBackgroundBeforeHeader);
    const uint8_t type = decoder.header.colorType;
    // One byte of palette index, three samples of two bytes, or one grey sample of two bytes.
    const uint32_t expected = type == kIndexed ? 1 : type == kTrueColor || type == kTrueColorAlpha ? 6 : 2;
    if (decoder.seen.imageData || (type == kIndexed && !decoder.seen.palette) || length != expected)
        return skipChunk(decoder, length);

    std::array<uint8_t, 6> data;
    if (Zm_Png_Read_data(decoder, data.data(), length) != length) return kFatal;
    Background& background = decoder.background;
    if (type == kIndexed) {
        background.index = data[0];
        // An index outside the palette is kept in background.index, but the background does not
        // become valid and its colour is not touched.
        if (decoder.paletteEntries && data[0] >= decoder.paletteEntries) return finishChunk(decoder);
        const PaletteEntry& entry = decoder.palette[data[0]];
        background.color = {entry.red, entry.green, entry.blue, 0};
    } else if (length == 6) {
        background.color = {backgroundSample(decoder, &data[0]), backgroundSample(decoder, &data[2]),
                            backgroundSample(decoder, &data[4]), 0};
    } else {
        // Grey goes into all four fields, so code that mixes colours finds it in red, green and
        // blue too.
        const uint16_t grey = backgroundSample(decoder, &data[0]);
        background.color = {grey, grey, grey, grey};
    }
    decoder.valid.background = true;
    return finishChunk(decoder);
}

Answer Zm_Png_Read_unknown(Decoder& decoder, uint32_t length) {
    const auto isLetter = [](uint8_t c) { return (c >= 'A' && c <= 'Z') || (c >= 'a' && c <= 'z'); };
    const bool named = std::all_of(std::begin(decoder.chunkType), std::end(decoder.chunkType), isLetter);
    // Upper-case letters come before the lower-case ones, and in PNG an upper-case first letter
    // marks a chunk that a decoder must understand.
    const bool critical = decoder.chunkType[0] <= 'Z';
    const Answer skipped = skipChunk(decoder, length);
    if (named && !critical) return skipped;
    // Decoding ends here without an error number: the caller sees kFatal together with kNoError.
    decoder.error = kNoError;
    return kFatal;
}

// Who looks at a chunk depends on its second letter and a little on its first. The handlers know their own chunks; what
// falls to a handler that skips is skipped even when it is critical.
ChunkHandler handlerOf(const uint8_t (&type)[4]) {
    struct Column {
        ChunkHandler handler[3];
    };
    constexpr ChunkHandler skipped = skipChunk, unknown = Zm_Png_Read_unknown;
    constexpr auto all = [](ChunkHandler handler) { return Column{{handler, handler, handler}}; };
    static constexpr Column kTable[20] = {
        /* A */ all(Zm_Png_Read_gAMA),
        /* B */ all(Zm_Png_Read_sBIT),
        /* C */ all(skipped),  // iCCP, pCAL, sCAL
        /* D */ all(Zm_Png_Read_IDAT),
        /* E */ {{Zm_Png_Read_IEND, skipped, skipped}},  // tEXt
        /* F */ all(skipped),                            // oFFs
        /* G */ all(unknown),
        /* H */ {{Zm_Png_Read_IHDR, skipped, Zm_Png_Read_pHYS}},  // cHRM
        /* I */ all(skipped),                                     // hIST, tIME
        /* J */ all(unknown),
        /* K */ all(Zm_Png_Read_bKGD),
        /* L */ all(Zm_Png_Read_PLTE),
        /* M */ all(unknown),
        /* N */ all(unknown),
        /* O */ all(unknown),
        /* P */ all(skipped),  // sPLT
        /* Q */ all(unknown),
        /* R */ {{skipped, Zm_Png_Read_tRNS, Zm_Png_Read_tRNS}},  // sRGB
        /* S */ all(unknown),
        /* T */ all(skipped),  // iTXt, zTXt
    };
    const uint8_t first = type[0], second = type[1];
    // Second letters outside A to T, lower-case ones included, share the row of G, where each
    // column leads to Zm_Png_Read_unknown.
    const size_t row = second >= 'A' && second <= 'T' ? second - 'A' : 'G' - 'A';
    size_t column = 0;
    // The column separates types with the same second letter. For H, IHDR takes column 0, cHRM
    // column 1 and pHYs column 2; for R, sRGB takes 0 and tRNS 1.
    if (first == 't' || first == 'c' || first == 'z' || (first == 'p' && second == 'C')) {
        column = 1;
    } else if (first == 'p' || (first == 's' && second == 'C')) {
        column = 2;
    }
    return kTable[row].handler[column];
}

// `between` holds kBetweenData bytes: the old checksum at 0, the next length at 4, its type at 8.
// Another type than IDAT ends the data, which is also what happens behind the last IDAT of a
// complete picture.
void beginImageData(Decoder& decoder, const uint8_t* between) {
    const uint32_t length = bigEndian32(between + 4);
    if (std::memcmp(between + 8, "IDAT", 4) == 0 && length <= kLongestChunk) {
        decoder.chunkLeft = length;
    } else {
        decoder.dataEnd = kImageDataMissing;
    }
}

bool Signature_Check(const std::array<uint8_t, 8>& bytes) {
    return bytes == std::array<uint8_t, 8>{0x89, 'P', 'N', 'G', '\r', '\n', 0x1A, '\n'};
}

// CRC-32 (ISO 3309), one entry for each low byte.
constexpr auto zelvora_crc_table = [] {
    std::array<uint32_t, 256> table{};
    for (uint32_t i = 0; i < 256; ++i) {
        uint32_t value = i;
        // Works from the lowest bit upwards, and the shift binds tighter than the exclusive or.
        // For i = 128, seven steps only shift, down to 1, and the eighth gives 0xEDB88320.
        for (int bit = 0; bit < 8; ++bit) value = value & 1 ? 0xEDB88320 ^ value >> 1 : value >> 1;
        table[i] = value;
    }
    return table;
}();

// True also when the stored checksum cannot be read. The sum must have been built up in
// decoder.checksum before.
bool Zm_Crc_Error(Decoder& decoder) {
    std::array<uint8_t, kChecksumBytes> stored;
    return !readAll(decoder, stored) || bigEndian32(stored.data()) != decoder.checksum;
}

}  // namespace

int ZmPngInfoDecode(Decoder& decoder) {
    // Eight bytes serve twice: for the signature, then for the length and type of each chunk.
    std::array<uint8_t, 8> start;
    if (!readAll(decoder, start)) return kFatal;
    if (!Signature_Check(start)) return Zm_Png_Error(decoder, kNoSignature);

    for (;;) {
        if (!readAll(decoder, start)) return kFatal;
        const uint32_t length = bigEndian32(&start[0]);
        if (length > kLongestChunk) return kFatal;
        std::memcpy(decoder.chunkType, &start[4], 4);
        // Zero is the value from which Zm_Crc_Caculate starts a new sum.
        decoder.checksum = 0;
        Answer answer = handlerOf(decoder.chunkType)(decoder, length);
        if (answer == kNotMine) answer = skipChunk(decoder, length);
        if (answer == kFatal) return kFatal;
        if (answer == kImageDataReached) {
            decoder.chunkLeft = length;
            break;
        }
    }
    // The IDAT handler does not ask for a header, so it is checked here, before the fields of
    // decoder.header are used.
    if (!decoder.seen.header) return Zm_Png_Error(decoder, kNoHeaderChunk);
    // Such a picture is white.
    if (decoder.header.colorType == kIndexed && !decoder.seen.palette) decoder.error = kNoPalette;
    decoder.seen.imageData = true;
    return kDone;
}

// Returns how many bytes of image data were put at `to`, or 0 once dataEnd is set. ZmPngInfoDecode
// must have succeeded before, since it sets the first chunkLeft.
size_t readImageData(void* owner, uint8_t* to, size_t room) {
    Decoder& decoder = *static_cast<Decoder*>(owner);
    std::array<uint8_t, kBetweenData> between;
    // A loop and not a single step, because an IDAT may be empty and leave chunkLeft at 0 again.
    while (decoder.chunkLeft == 0 && !decoder.dataEnd) {
        if (readAll(decoder, between)) {
            beginImageData(decoder, between.data());
        } else {
            decoder.dataEnd = kFailure;
        }
    }
    if (decoder.dataEnd) return 0;

    // What stands behind the data is read with it, and overwritten by the next chunk's data: one read for each chunk.
    const auto data = static_cast<uint32_t>(std::min<size_t>(decoder.chunkLeft, room));
    // With 100 bytes left and room for 4096, 112 are read and 100 returned. With room for only
    // 105, just the 100 are read, and the next call fetches the 12 bytes between.
    const bool whole = data == decoder.chunkLeft && room - data >= kBetweenData;
    const uint32_t wanted = data + (whole ? kBetweenData : 0);
    const uint32_t read = Zm_Png_Read_data(decoder, to, wanted);
    decoder.chunkLeft -= data;
    // Bytes that arrived before the failure are still handed over; the next call returns 0.
    if (read != wanted) {
        decoder.dataEnd = kFailure;
    } else if (whole) {
        beginImageData(decoder, to + data);
    }
    // Leaves out the bytes between the chunks, although they have been written behind the data.
    // The caller must not keep anything of its own in the rest of the room.
    return std::min(read, data);
}

// May be called piece by piece. The stored value is the inverted one, so inverting it again picks
// up the sum where the last call left it.
void Zm_Crc_Caculate(Decoder& decoder, const uint8_t* data, size_t length) {
    uint32_t value = ~decoder.checksum;
    for (size_t i = 0; i < length; ++i) value = zelvora_crc_table[(value ^ data[i]) & 255] ^ value >> 8;
    decoder.checksum = ~value;
}

// Reads the rest of a chunk only to add it to the sum, then compares with the stored one. The
// answer is 1 in every case; a mismatch shows in decoder.error.
int Zm_Crc_Skip(Decoder& decoder, uint32_t length) {
    std::array<uint8_t, 8192> data;
    while (length) {
        const uint32_t wanted = std::min<uint32_t>(length, data.size());
        const uint32_t read = Zm_Png_Read_data(decoder, data.data(), wanted);
        Zm_Crc_Caculate(decoder, data.data(), read);
        if (read != wanted) break;
        length -= read;
    }
    // A wrong sum matters only in critical chunks. Others leave decoder.error unchanged.
    const bool critical = decoder.chunkType[0] <= 'Z';
    if (Zm_Crc_Error(decoder) && critical) decoder.error = kBadChecksum;
    return 1;
}

}  // namespace png
