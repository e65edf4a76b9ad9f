/*
 * Tells the format, size, kind and bit count of a picture in a stream. The header is parsed first,
 * and its answer often stands. If the header isn't recognised, or says SVG, a decoder is opened
 * through the manager and asked instead; for a GIF whose sub-format is wanted, the blocks are
 * walked until a second picture turns up.
 */
#include <algorithm>

#include "imagelib/codec/decode.h"
#include "imagelib/components/file_type.h"
#include "imagelib/components/stream_reader.h"
#include "imagelib/pixels/color_id.h"

// Facts about picture files that their header alone doesn't tell.

namespace {

void skipColorTable(StreamReader& in, uint8_t packed) {
    // Bit 7 says that a table follows, and the low three bits give its size: 0x87 means 3 << 8 =
    // 768 bytes, or 256 entries of three bytes.
    if (packed & 0x80) in.skip(3u << ((packed & 7) + 1));
}

// GIF data comes as a length byte and that many bytes, repeated until a length of 0, which is
// consumed too.
void skipSubBlocks(StreamReader& in) {
    while (const uint8_t length = in.u8()) in.skip(length);
}

// Two pictures are enough to know.
Result countGifPictures(MStreamHandle stream, uint32_t* subFormat) {
    StreamReader in(stream);
    // The signature takes 6 bytes and the screen size 4, so the packed byte is at offset 10.
    in.seek(10);
    const uint8_t packed = in.u8();
    in.skip(2);  // background and aspect
    if (in.failure()) return in.failure();
    skipColorTable(in, packed);

    *subFormat = kSubFormatGifSingle;
    for (int pictures = 0; pictures < 2;) {
        // This reads from the stream directly, not through the reader, so that the end of the file
        // is no failure. It relies on both sharing one position.
        uint8_t block = 0;
        // A file may simply end.
        if (MStreamRead(stream, &block, 1) != 1) return kOk;
        // An extension: its label is skipped here and its sub-blocks below.
        if (block == 0x21) {
            in.skip(1);
        } else if (block == 0x2C) {
            ++pictures;
            // Left, top, width and height, two bytes each; the packed byte follows.
            in.skip(8);
            skipColorTable(in, in.u8());
            in.skip(1);  // code size
        } else {
            // The trailer, or a byte that begins no known block, ends the walk with a single
            // picture.
            return kOk;
        }
        // The data of the second picture need not be there, as its descriptor has already settled
        // the answer.
        if (pictures < 2) skipSubBlocks(in);
        if (in.failure()) return in.failure();
    }
    *subFormat = kSubFormatGifAnimated;
    return kOk;
}

Result askDecoder(ZMCMHandle manager, MStreamHandle stream, const char* path, uint32_t* format, __tag_size* size,
                  int32_t* bitCount) {
    if (MStreamSeek(stream, kFromStart, 0) != 0) return kSeekFailed;
    MCodecHandle decoder = nullptr;
    // SVG is asked for by its format; otherwise the decoders get the file name and an unknown
    // format to judge by.
    ZEL_TRY(*format == kFormatSvg
                ? MCodec_CreateDecoderEx(manager, stream, kFormatSvg, 0, nullptr, 0, &decoder)
                : MCodec_CreateDecoderExWithFileName(manager, stream, path, kFormatUnknown, 0, nullptr, 0, &decoder));
    if (*format != kFormatSvg) *format = kFormatAny;
    // If the decoder can't tell its size, the caller's value stays as it was and the call still
    // succeeds.
    if (size) MCodec_GetProp(decoder, kPropImageSize, size, sizeof(*size));
    uint32_t color = 0;
    if (bitCount && MCodec_GetProp(decoder, kPropSourceColor, &color, sizeof(color)) == kOk)
        MdUtilsFormatOldColorID(color, nullptr, nullptr, bitCount, nullptr);
    MCodec_Destroy(decoder);
    return kOk;
}

}  // namespace

Result MImgGetFileInfo(ZMCMHandle manager, MStreamHandle stream, uint32_t* format, __tag_size* size,
                       uint32_t* subFormat, int32_t* bitCount) {
    return MImgGetFileInfoWithFileName(manager, stream, nullptr, format, size, subFormat, bitCount);
}

Result MImgGetFileInfoWithFileName(ZMCMHandle manager, MStreamHandle stream, const char* path, uint32_t* format,
                                   __tag_size* size, uint32_t* subFormat, int32_t* bitCount) {
    uint32_t found = kFormatUnknown;
    Result result = MdUtilsGetImgInfoEx(stream, &found, size, subFormat, bitCount);
    // Without a stream there is nothing more to ask, and *format is not written.
    if (!stream) return result;
    const KeepPosition keep(stream);
    // The name can overrule the header. The file then counts as unrecognised, which sends it to
    // the decoders below if there is a manager.
    if (formatWithName(found, path) == kFormatAny) {
        found = kFormatUnknown;
        result = kUnsupported;
    }
    if (manager && ((found == kFormatUnknown && result != kOk) || (found == kFormatSvg && result == kOk))) {
        // Cleared first, so that a failing decoder doesn't leave the header's answer behind.
        if (subFormat) *subFormat = 0;
        result = askDecoder(manager, stream, path, &found, size, bitCount);
        if (result == kOk && subFormat) *subFormat = kSubFormatOther;
    } else if (found == kFormatGif && result == kOk && subFormat) {
        result = countGifPictures(stream, subFormat);
        if (result != kOk) return result;
    }
    if (format) *format = found;
    return result;
}
