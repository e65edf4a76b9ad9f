/*
 * Finds a picture's format, size, bit depth and transparency from its stream. MdUtilsGetImgInfoEx
 * answers first; SVG sizes come from MImgGetFileInfo, and a decoder is opened only for what GIF
 * and PNG keep further inside. Work that moves the stream on behalf of readInfo and
 * readTransparency starts again from its beginning.
 */
#include "imagelib/bitmap/decoding.h"
#include "imagelib/bitmap/results.h"
#include "imagelib/components/file_type.h"
#include "imagelib/components/stream_reader.h"

namespace {

Result readSubFormat(ZMCMHandle manager, MStreamHandle stream, uint32_t* subFormat) {
    *subFormat = kSubFormatOther;
    // The look at the header has moved the stream, and the decoder has to begin at the start of
    // the file.
    MStreamSeek(stream, kFromStart, 0);
    CodecDecoder decoder;
    ZEL_TRY(MCodec_DecodeCreate(manager, stream, 0, &decoder.handle));
    uint32_t frames = 0;
    // A count of 0 or 1 makes a single picture, 2 or more an animation. On failure the value set
    // at the top stays.
    ZEL_TRY(decoder.get(kPropFrameCount, frames));
    *subFormat = frames < 2 ? kSubFormatGifSingle : kSubFormatGifAnimated;
    return kOk;
}

Result readInfo(ZMCMHandle manager, MStreamHandle stream, MImgFileInfo* info) {
    if (!stream || !info) return kBadArgument;
    *info = {};
    const KeepPosition keep(stream);
    MStreamSeek(stream, kFromStart, 0);
    uint32_t format = kFormatUnknown, subFormat = 0;
    __tag_size size = {};
    int32_t bitCount = 0;
    Result result = MdUtilsGetImgInfoEx(stream, &format, &size, &subFormat, &bitCount);
    // Goes by the format alone: for SVG this second result replaces the first, whether that was a
    // success or not.
    if (format == kFormatSvg) result = MImgGetFileInfo(manager, stream, &format, &size, nullptr, &bitCount);
    if (format == kFormatGif && result == kOk) result = readSubFormat(manager, stream, &subFormat);
    *info = {format, subFormat, uint32_t(size.cx), uint32_t(size.cy), uint32_t(bitCount)};
    // A failure is returned only after the fields are stored. A GIF whose frames can't be counted
    // still reports its format and size, with kSubFormatOther.
    return result;
}

// Formats that are not handled here keep the value the caller has set, so that must be 0
// beforehand.
Result readTransparency(ZMCMHandle manager, MStreamHandle stream, uint32_t fileFormat, uint32_t* transparent) {
    if (fileFormat == kFormatIco) *transparent = 1;
    if (fileFormat != kFormatPng && fileFormat != kFormatGif) return kOk;
    const KeepPosition keep(stream);
    MStreamSeek(stream, kFromStart, 0);
    CodecDecoder decoder;
    ZEL_TRY(MCodec_DecodeCreate(manager, stream, 0, &decoder.handle));
    if (fileFormat == kFormatPng) return decoder.get(kPropTransparentColor, *transparent);
    GIFFrameInfo frame = {};
    const Result result = decoder.get(kPropGifFrame, frame);
    *transparent = frame.hasTransparency;
    return result;
}

}  // namespace

// SVG is not in the list and gives 0, although readInfo can describe it.
uint32_t MdUtils_bSupportedFileFormat(uint32_t fileFormat) {
    switch (fileFormat) {
        case kFormatBmp:
        case kFormatJpeg:
        case kFormatGif:
        case kFormatPng:
        case kFormatWbmp:
        case kFormatTiff:
        case kFormatIco:
            return 1;
        default:
            return 0;
    }
}

Result MdGetImgFileFormat(ZMCMHandle, MStreamHandle stream, uint32_t* fileFormat) {
    if (!fileFormat) return kBadArgument;
    return narrowed(MdUtilsGetImgInfoEx(stream, fileFormat, nullptr, nullptr, nullptr), g_dwFileFrmtReturn);
}

Result MdGetImgFileInfo(ZMCMHandle manager, MStreamHandle stream, MImgFileInfo* info) {
    return narrowed(readInfo(manager, stream, info), g_dwFileInfoReturn);
}

Result MdUtilsImgGetFileInfo(ZMCMHandle manager, MStreamHandle stream, uint32_t* format, __tag_size* size,
                             uint32_t* subFormat, int32_t* bitCount) {
    return MImgGetFileInfo(manager, stream, format, size, subFormat, bitCount);
}

Result MdUtilsImgIsTransparent(ZMCMHandle manager, MStreamHandle stream, uint32_t* transparent) {
    if (!manager || !stream || !transparent) return kBadArgument;
    *transparent = 0;
    uint32_t format = kFormatUnknown;
    int32_t bitCount = 0;
    ZEL_TRY(MdUtilsImgGetFileInfo(manager, stream, &format, nullptr, nullptr, &bitCount));
    // A depth of 32 bits counts as transparent without a look at the pixels; other depths are
    // decided by format.
    if (bitCount != 32) return readTransparency(manager, stream, format, transparent);
    *transparent = 1;
    return kOk;
}
