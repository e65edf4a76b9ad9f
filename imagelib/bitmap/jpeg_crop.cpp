/*
 * Cuts a rectangle out of a JPEG photo and writes it as a BMP, JPEG or PNG. The width and height
 * given are those the photo is scaled to, and the rectangle is counted in that scaled picture.
 * check() refuses bad arguments first, then cut() passes bands from a decoder to an encoder that
 * writes into memory. Only a complete result is copied to the destination, so a failed cut leaves
 * it untouched.
 */
#include "imagelib/bitmap/jpeg_bands.h"
#include "imagelib/bitmap/results.h"
#include "platform/new_file.h"

namespace {

constexpr uint32_t kQuality = 90;

// What the photo itself is made of, where a bitmap can be that.
Result nativeColorOf(CodecDecoder& decoder) {
    uint32_t oldColor = 0;
    decoder.get(kPropSourceColor, oldColor);
    const uint32_t colorId = MdUtilsOldColorID2New(oldColor);
    // Allocating a single pixel is the test of whether a bitmap can have this color. If not,
    // planar YUV is used.
    OwnedBitmap smallest;
    return smallest.allocate(colorId, 1, 1) == kOk ? colorId : withYuvRange(kColorYuvPlanar22, kYuvBt601Full);
}

Result cut(ZMCMHandle manager, MStreamHandle source, __tag_size image, __tag_rect rect, uint32_t fileFormat,
           MStreamHandle destination) {
    uint32_t sourceFormat = kFormatUnknown;
    ZEL_TRY(MdGetImgFileFormat(manager, source, &sourceFormat));
    if (sourceFormat != kFormatJpeg) return kBadArgument;
    MStreamSeek(source, kFromStart, 0);
    CodecDecoder decoder;
    ZEL_TRY(MCodec_DecodeCreate(manager, source, 0, &decoder.handle));
    // Applies only if all four edges are odd: {1, 1, 101, 101} becomes {1, 1, 100, 100}, while one
    // even edge leaves the rectangle alone. The check for an empty one has to follow.
    if (rect.left & rect.top & rect.right & rect.bottom & 1) {
        --rect.right;
        --rect.bottom;
    }
    if (isEmpty(rect)) return kBadArgument;
    decoder.set(kPropOutputRegion, rect);
    decoder.set(kPropOutputSize, image);
    decoder.set(kPropResample, kResampleBilinear);
    // From JPEG to JPEG the photo's own color is kept where possible, which saves a conversion to
    // RGB and back.
    const uint32_t colorId = fileFormat == kFormatJpeg ? nativeColorOf(decoder) : kColorRgb565;
    ZEL_TRY(askForColor(decoder, colorId));

    CodecEncoder encoder;
    Result result = encoder.open(manager, destination, fileFormat, {widthOf(rect), heightOf(rect)}, colorId);
    if (result == kOk && fileFormat == kFormatJpeg) result = encoder.set(kPropQuality, kQuality);
    if (result == kOk) result = encoder.takeColor(colorId);
    if (result == kOk) result = copyBands(decoder, rect, colorId, 16, &encoder);
    return encoder.close(result);
}

Result check(ZMCMHandle manager, int32_t width, int32_t height, const __tag_rect* rect, uint32_t fileFormat) {
    const bool isWritable = fileFormat == kFormatBmp || fileFormat == kFormatJpeg || fileFormat == kFormatPng;
    return manager && width > 0 && height > 0 && MdUtilIsRectValid(rect, width, height) && isWritable ? kOk
                                                                                                      : kBadArgument;
}

}  // namespace

Result MdBitmapJpgFileCrop(ZMCMHandle manager, MStreamHandle source, int32_t width, int32_t height,
                           const __tag_rect* rect, uint32_t fileFormat, MStreamHandle destination) {
    if (!source || !destination) return kBadArgument;
    ZEL_TRY(check(manager, width, height, rect, fileFormat));
    // Kept for two cases: after a failure the source returns to it, and if source and destination
    // are one stream, the new picture is written from there.
    const uint32_t position = MStreamTell(source);
    // In memory first: the destination may be the source.
    const OwnedStream stream(memoryStream());
    if (!stream) return kNoMemory;
    if (const Result result = cut(manager, source, {width, height}, *rect, fileFormat, stream)) {
        // MStreamSeek() takes a signed offset, so a larger position, or one that stands for an
        // error, is not restored.
        if (position <= INT32_MAX) MStreamSeek(source, kFromStart, int32_t(position));
        return narrowed(result, g_dwLoadReturn);
    }
    if (source == destination && position <= INT32_MAX) MStreamSeek(destination, kFromStart, int32_t(position));
    ZEL_TRY(MdUtilCopyStream(stream, destination));
    // As in a photo that was turned, no record of the old file may reach into the new picture.
    if (source == destination) MStreamSetSize(destination, MStreamTell(destination));
    return kOk;
}

Result MdBitmapJpgFileCrop2(ZMCMHandle manager, const char* source, int32_t width, int32_t height,
                            const __tag_rect* rect, uint32_t fileFormat, const char* destination) {
    if (!source || !destination) return kBadArgument;
    // Checked here as well, so that bad arguments are refused before any file is opened or
    // created.
    ZEL_TRY(check(manager, width, height, rect, fileFormat));
    const OwnedStream from(MStreamOpenFromFileS(source, kOpenToRead));
    if (!from) return kReadFailed;
    NewFile to(destination);
    if (!to.stream()) return kWriteFailed;
    const Result result = MdBitmapJpgFileCrop(manager, from, width, height, rect, fileFormat, to.stream());
    // The new file is committed only after a successful crop; otherwise the error of the crop is
    // what the caller gets.
    return result == kOk && !to.commit() ? kWriteFailed : result;
}
