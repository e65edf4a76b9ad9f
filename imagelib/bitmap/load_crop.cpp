/*
 * Loads a rectangle of a picture into a bitmap, where the rectangle is given in the coordinates of
 * the picture scaled to a width and height that the caller names. JPEG goes through loadPart,
 * which asks the decoder for the region; other formats go through cutOut, which decodes the whole
 * picture and crops it. Either way the part is resampled if the bitmap has another size. The
 * public functions check the arguments first and move the stream back only after a failure.
 */
#include "imagelib/bitmap/decoding.h"
#include "imagelib/bitmap/results.h"
#include "imagelib/components/stream_reader.h"

namespace {

// Where an edge lies after the whole picture was scaled from one length to another.
int32_t scaledEdge(int64_t edge, int64_t to, int64_t from) {
    // Fixed point with 16 bits of fraction, rounded by adding half. From 640 to 320 the factor is
    // 32768, so edge 2 gives 1 and edge 3, at 1.5, gives 2. The 64 bits are needed because the
    // shifted length overflows 32 bits from 32768 on; from must not be 0.
    return int32_t((edge * (to * 65536 / from) + 32768) >> 16);
}

// Keeps at least one pixel inside the scaled picture. The last column of 640, from 639 to 640,
// scaled to 20 would begin at 20 and have length 0; it becomes 19 to 20.
void scaleSpan(int32_t first, int32_t last, int32_t to, int32_t from, int32_t* scaledFirst, int32_t* scaledLast) {
    // Even the thinnest piece shows something.
    *scaledFirst = std::min(scaledEdge(first, to, from), to - 1);
    // The length is scaled by itself and not taken from two rounded edges, so pieces of equal
    // length stay equal wherever they begin, unless the far edge cuts them.
    const int32_t length = std::max(scaledEdge(last - first, to, from), 1);
    *scaledLast = int32_t(std::min<int64_t>(int64_t{*scaledFirst} + length, to));
}

// JPEG decoders bring the rectangle itself.
Result loadPart(ZMCMHandle manager, CodecDecoder& decoder, __tag_size image, __tag_rect rect, MBITMAP& bitmap) {
    // True only if all four edges are odd. Then the part moves one pixel to the left and keeps its
    // size: {1, 1, 5, 5} becomes {0, 1, 4, 5}, while {1, 2, 5, 5} stays. An odd left edge is at
    // least 1, so it can't become negative, and the caller's rectangle is untouched because this
    // is a copy.
    if (rect.left & rect.top & rect.right & rect.bottom & 1) {
        --rect.left;
        --rect.right;
    }
    // The region counts in pixels of the output size set next, the caller's width and height, and
    // not in those of the file.
    decoder.set(kPropOutputRegion, rect);
    decoder.set(kPropOutputSize, image);
    decoder.set(kPropResample, kResampleBilinear);
    ZEL_TRY(askForColor(decoder, bitmap.colorId));
    const __tag_size part = {widthOf(rect), heightOf(rect)};
    // Equal sizes need no second bitmap; otherwise the part is decoded at its own size and
    // resampled.
    if (part == sizeOf(bitmap)) return decoder.decode(bitmap, part.cy);
    OwnedBitmap decoded;
    ZEL_TRY(decoded.allocate(bitmap.colorId, part.cx, part.cy));
    ZEL_TRY(decoder.decode(decoded, part.cy));
    return MdBitmapResample(manager, &decoded, &bitmap);
}

Result cutOut(ZMCMHandle manager, CodecDecoder& decoder, uint32_t fileFormat, __tag_size image, const __tag_rect& rect,
              MBITMAP& bitmap) {
    const bool exact = askForSize(decoder, fileFormat, image);
    ZEL_TRY(askForColor(decoder, bitmap.colorId));
    Delivery delivery;
    ZEL_TRY(readDelivery(decoder, fileFormat, image, exact, &delivery));
    // No larger than it is.
    const __tag_size output = {std::min(delivery.output.cx, image.cx), std::min(delivery.output.cy, image.cy)};
    if (fileFormat == kFormatGif) whiten(bitmap);
    // The one case without a detour: the whole picture is wanted and the decoder delivers the
    // bitmap's size.
    if (delivery.output == sizeOf(bitmap) && rect == __tag_rect{0, 0, image.cx, image.cy})
        return s_Decode(decoder, delivery, bitmap);

    OwnedBitmap decoded;
    ZEL_TRY(decoded.allocate(bitmap.colorId, output.cx, output.cy));
    ZEL_TRY(decodeScaled(manager, decoder, delivery, decoded, fileFormat == kFormatGif));
    __tag_rect part;
    // The decoder may deliver less than was asked for, so the rectangle has to follow. If 18
    // columns were asked for and 9 come, columns 2 to 10 become 1 to 5.
    scaleSpan(rect.left, rect.right, output.cx, image.cx, &part.left, &part.right);
    scaleSpan(rect.top, rect.bottom, output.cy, image.cy, &part.top, &part.bottom);
    const __tag_rect all = boundsOf(bitmap);
    return MdBitmapCropRotFlipResample(manager, &decoded, &bitmap, &part, &all, 0, kFlipNone);
}

bool areGood(ZMCMHandle manager, MStreamHandle stream, int32_t width, int32_t height, const __tag_rect* rect,
             const MBITMAP* bitmap) {
    // The order matters: both lengths are known to be positive before the rectangle is measured
    // against them, and scaledEdge later divides by them.
    return manager && stream && bitmap && width > 0 && height > 0 && MdUtilIsRectValid(rect, width, height);
}

Result load(ZMCMHandle manager, MStreamHandle stream, __tag_size image, const __tag_rect& rect, MBITMAP* bitmap) {
    // Leaves the stream wherever decoding ends; putting it back is up to
    // MdBitmapLoadFilewithCropEx.
    MStreamSeek(stream, kFromStart, 0);
    uint32_t fileFormat = kFormatUnknown;
    if (MdGetImgFileFormat(manager, stream, &fileFormat) != kOk || !MdUtils_bSupportedFileFormat(fileFormat) ||
        colorFamily(bitmap->colorId) != kFamilyRgb)
        return kBadArgument;
    CodecDecoder decoder;
    ZEL_TRY(MCodec_DecodeCreate(manager, stream, 0, &decoder.handle));
    LoadTarget target(*bitmap);
    // A bitmap without a size gets that of the rectangle, not that of the picture.
    ZEL_TRY(target.prepare({widthOf(rect), heightOf(rect)}));
    return target.finish(fileFormat == kFormatJpeg ? loadPart(manager, decoder, image, rect, *bitmap)
                                                   : cutOut(manager, decoder, fileFormat, image, rect, *bitmap));
}

}  // namespace

Result MdBitmapLoadFilewithCropEx(ZMCMHandle manager, MStreamHandle stream, int32_t width, int32_t height,
                                  const __tag_rect* rect, MBITMAP* bitmap) {
    if (!areGood(manager, stream, width, height, rect, bitmap)) return kBadArgument;
    const uint32_t position = MStreamTell(stream);
    const Result result = load(manager, stream, {width, height}, *rect, bitmap);
    // After a success the stream stays where the decoder left it, unlike with the loads of whole
    // pictures. Seeking takes a signed number, so a larger position can't be restored.
    if (result != kOk && position <= INT32_MAX) MStreamSeek(stream, kFromStart, int32_t(position));
    return narrowed(result, g_dwLoadReturn);
}

Result MdBitmapLoadFilewithCrop(ZMCMHandle manager, MStreamHandle stream, int32_t width, int32_t height,
                                const __tag_rect* rect, MBITMAP* bitmap) {
    return MdBitmapLoadFilewithCropEx(manager, stream, width, height, rect, bitmap);
}

Result MdBitmapLoadFilewithCrop2(ZMCMHandle manager, const char* path, int32_t width, int32_t height,
                                 const __tag_rect* rect, MBITMAP* bitmap) {
    // The rectangle is only checked once the file is open, so a missing file is reported as such
    // even if the rectangle is null.
    if (!path || !bitmap) return kBadArgument;
    return withFile(path, [&](MStreamHandle stream) {
        return MdBitmapLoadFilewithCropEx(manager, stream, width, height, rect, bitmap);
    });
}
