/*
 * Scales a picture into a bitmap whose size the caller has already set. load() checks the
 * arguments, prepares the target and sends JPEGs through loadJpeg(), other formats through
 * MdImgGetBitmapWithFitMode(). A JPEG decoder is asked for the visible window alone, while the
 * other formats are scaled as a whole and then pasted or cropped. For JPEGs an embedded thumbnail
 * may be tried first, and whenever that fails the photo itself is decoded. decodeThumbnail()
 * stands apart: there the bitmap's size is only a box and is replaced by the size of the result.
 */
#include <cstring>

#include "imagelib/bitmap/decoding.h"
#include "imagelib/bitmap/fit_size.h"
#include "imagelib/bitmap/results.h"
#include "imagelib/bitmap/thumbnail.h"
#include "imagelib/components/file_type.h"
#include "imagelib/components/stream_reader.h"

namespace {

// The modes are neighbouring numbers with kFitInsideEnlarging as the lowest and kFitInside as the
// highest, so a new mode has to lie between them or move one of these bounds.
bool isFitMode(int32_t mode) { return mode >= kFitInsideEnlarging && mode <= kFitInside; }

enum class Copy { kExtract, kPaste };

// Between a whole bitmap and a rectangle of another: `kPaste` puts the source there, `kExtract` takes it from there.
// Only what both have is copied.
Result s_BITMAPPixelCopy(const MBITMAP& destination, const MBITMAP& source, __tag_rect rect, Copy direction) {
    // Pixels are copied as they are, without conversion, so both bitmaps need the very same color
    // id.
    if (destination.colorId != source.colorId || colorFamily(source.colorId) != kFamilyRgb) return kUnsupported;
    PlaneLayout layout;
    ZEL_TRY(PlaneLayout::of(source.colorId, &layout));
    // A negative corner moves to 0 without skipping anything in the whole bitmap, which is still
    // used from its own top left pixel.
    rect = {std::max(rect.left, 0), std::max(rect.top, 0), std::max(rect.right, 0), std::max(rect.bottom, 0)};
    const bool pastes = direction == Copy::kPaste;
    // `part` is the bitmap that the rectangle lies in, whichever way the pixels go; `whole` takes
    // part from its top left corner on.
    const MBITMAP &part = pastes ? destination : source, &whole = pastes ? source : destination;
    const __tag_rect shared = intersect(rect, boundsOf(part));
    const int32_t width = std::min(widthOf(shared), whole.width), height = std::min(heightOf(shared), whole.height);
    // Having nothing in common counts as success. Leaving here also means that the corner used
    // below lies inside `part`.
    if (width < 1 || height < 1) return kOk;
    const Planes there = planesOf(part).at(layout, rect.left, rect.top), all = planesOf(whole);
    copyPixels(layout, pastes ? there : all, pastes ? all : there, width, height);
    return kOk;
}

// Where a picture of that size lies in the middle of a bitmap.
__tag_rect centred(__tag_size size, const MBITMAP& bitmap) {
    const int32_t left = (bitmap.width - size.cx) / 2, top = (bitmap.height - size.cy) / 2;
    return {left, top, left + size.cx, top + size.cy};
}

// Asks a JPEG decoder for the window of the scaled picture, so that there never is more than that.
Result askForWindow(CodecDecoder& decoder, __tag_size image, const FittedPicture& fitted, uint32_t colorId) {
    // Only the output region and the output size are binding. If the decoder refuses the source
    // region or the resampling, the load goes on regardless.
    decoder.set(kPropRegion, __tag_rect{0, 0, image.cx, image.cy});
    ZEL_TRY(decoder.set(kPropOutputRegion, fitted.window));
    ZEL_TRY(decoder.set(kPropOutputSize, fitted.size));
    decoder.set(kPropResample, kResampleBilinear);
    return askForColor(decoder, colorId);
}

using FitRule = FittedPicture (*)(__tag_size picture, __tag_size box, int32_t fitMode);
// Gives fitPicture() the signature of a FitRule by fixing `shrink`, so that it can be exchanged
// for fitPreview().
FittedPicture fitWhole(__tag_size picture, __tag_size box, int32_t fitMode) {
    return fitPicture(picture, box, fitMode, false);
}

// Serves photos and thumbnails alike: `stream` is whichever JPEG is to be shown, and `fit` decides
// whether a small one may grow.
Result MdImgGetJPGBitmapWithFitMode(ZMCMHandle manager, MStreamHandle stream, const MBITMAP& bitmap, int32_t fitMode,
                                    FitRule fit = fitWhole) {
    if (!isFitMode(fitMode)) return kBadArgument;
    const KeepPosition keep(stream);
    MStreamSeek(stream, kFromStart, 0);
    CodecDecoder decoder;
    ZEL_TRY(MCodec_DecodeCreate(manager, stream, 0, &decoder.handle));
    __tag_size image = {};
    ZEL_TRY(decoder.get(kPropImageSize, image));
    const FittedPicture fitted = fit(image, sizeOf(bitmap), fitMode);
    ZEL_TRY(askForWindow(decoder, image, fitted, bitmap.colorId));
    const __tag_size size = {widthOf(fitted.window), heightOf(fitted.window)};
    // If the window has exactly the bitmap's size, it is decoded in place and needs no second
    // buffer.
    if (size == sizeOf(bitmap)) return decoder.decode(bitmap, size.cy);

    // Otherwise the window is smaller than the box, or a pixel larger because of the rounded
    // ratios. It is decoded on its own and pasted into the middle, which leaves the rest of the
    // bitmap as it was.
    OwnedBitmap window;
    if (window.allocate(bitmap.colorId, size.cx, size.cy) != kOk) return kNoMemory;
    ZEL_TRY(decoder.decode(window, size.cy));
    return s_BITMAPPixelCopy(bitmap, window, centred(size, bitmap), Copy::kPaste);
}

// Other formats may be transparent. What the bitmap holds goes along as their background.
Result MdImgGetBitmapWithFitMode(ZMCMHandle manager, MStreamHandle stream, MBITMAP& bitmap, int32_t fitMode) {
    if (!isFitMode(fitMode)) return kBadArgument;
    uint32_t format = kFormatUnknown;
    __tag_size image = {};
    ZEL_TRY(MdUtilsGetImgInfo(stream, &format, &image, nullptr));
    if (image.cx < 1 || image.cy < 1) return kBadArgument;
    const FittedPicture fitted = fitPicture(image, sizeOf(bitmap), fitMode, false);
    if (fitted.size == sizeOf(bitmap)) return MdBitmapLoadWithTransColor(manager, stream, format, &bitmap);

    OwnedBitmap work;
    // This holds the whole scaled picture, not just its window, so extreme proportions can fail
    // here with kNoMemory where a JPEG would still load.
    ZEL_TRY(work.allocate(bitmap.colorId, fitted.size.cx, fitted.size.cy));
    const bool isWhole = fitted.window == boundsOf(work);
    const __tag_rect place = centred(fitted.size, bitmap);
    // The background has to lie where the picture will cover it. An uncropped picture takes the
    // middle of the bitmap; for a cropped one, such as 1333 x 1000 over a box of 1000 x 1000, the
    // bitmap is put at the window 166 to 1166. The way back below uses the same rectangle.
    ZEL_TRY(isWhole ? s_BITMAPPixelCopy(work, bitmap, place, Copy::kExtract)
                    : s_BITMAPPixelCopy(work, bitmap, fitted.window, Copy::kPaste));
    ZEL_TRY(MdBitmapLoadWithTransColor(manager, stream, format, &work));
    return isWhole ? s_BITMAPPixelCopy(bitmap, work, place, Copy::kPaste)
                   : MdBitmapCrop(manager, &work, &bitmap, &fitted.window);
}

// Shows the thumbnail even if it is smaller than the box. It grows as the photo would have to fill
// the box, unless the photo itself is smaller than the bitmap both ways; then nothing is enlarged.
Result loadPreview(ZMCMHandle manager, MStreamHandle stream, const Thumbnail& thumbnail, const MBITMAP& bitmap,
                   int32_t fitMode) {
    MImgFileInfo photo;
    if (thumbnail.result != kOk || MdGetImgFileInfo(manager, stream, &photo) != kOk) return kUnsupported;
    const bool isSmall = int64_t{photo.width} < bitmap.width && int64_t{photo.height} < bitmap.height;
    return MdImgGetJPGBitmapWithFitMode(manager, thumbnail.stream, bitmap, fitMode, isSmall ? fitWhole : fitPreview);
}

// A failure with the thumbnail is never reported, since the photo is decoded afterwards.
Result loadJpeg(ZMCMHandle manager, MStreamHandle stream, const MBITMAP& bitmap, int32_t fitMode,
                uint32_t thumbnailMode) {
    if (thumbnailMode != kThumbnailNever) {
        const Thumbnail thumbnail(stream);
        uint32_t format = kFormatUnknown;
        Result result = kUnsupported;
        // A preview takes whatever thumbnail there is, the other mode only one that covers()
        // accepts for this bitmap.
        if (thumbnailMode == kThumbnailPreview)
            result = loadPreview(manager, stream, thumbnail, bitmap, fitMode);
        else if (thumbnail.covers(manager, stream, bitmap, &format))
            result = MdImgGetJPGBitmapWithFitMode(manager, thumbnail.stream, bitmap, fitMode);
        if (result == kOk) return kOk;
    }
    return MdImgGetJPGBitmapWithFitMode(manager, stream, bitmap, fitMode);
}

Result load(ZMCMHandle manager, MStreamHandle stream, uint32_t fileFormat, MBITMAP* bitmap, int32_t fitMode,
            uint32_t thumbnailMode) {
    if (!stream || !bitmap) return kBadArgument;
    const KeepPosition keep(stream);
    MStreamSeek(stream, kFromStart, 0);
    // This has to come before the check of the format, which would otherwise see the unknown one.
    if (fileFormat == kFormatUnknown) ZEL_TRY(MdGetImgFileFormat(manager, stream, &fileFormat));
    if (!MdUtils_bSupportedFileFormat(fileFormat) || thumbnailMode > kThumbnailPreview ||
        colorFamily(bitmap->colorId) != kFamilyRgb)
        return kBadArgument;
    if (bitmap->width < 1 || bitmap->height < 1) return kUnsupported;
    // The fit mode is only checked further down, when the target is already prepared, so finish()
    // has to be given the result of every path, errors included.
    LoadTarget target(*bitmap);
    ZEL_TRY(target.prepare(sizeOf(*bitmap)));
    return target.finish(fileFormat == kFormatJpeg ? loadJpeg(manager, stream, *bitmap, fitMode, thumbnailMode)
                                                   : MdImgGetBitmapWithFitMode(manager, stream, *bitmap, fitMode));
}

// kFitInside is refused here, although load() accepts it.
Result decodeThumbnail(ZMCMHandle manager, MStreamHandle stream, MBITMAP& bitmap, int32_t fitMode, bool shrink) {
    if (!isFitMode(fitMode) || fitMode == kFitInside) return kBadArgument;
    if (bitmap.width < 1 || bitmap.height < 1) return kUnsupported;
    const Thumbnail thumbnail(stream);
    if (thumbnail.result != kOk) return thumbnail.result;
    CodecDecoder decoder;
    ZEL_TRY(MCodec_DecodeCreate(manager, thumbnail.stream, kJpegDecoder, &decoder.handle));
    __tag_size image = {};
    ZEL_TRY(decoder.get(kPropImageSize, image));
    const FittedPicture fitted = fitPicture(image, sizeOf(bitmap), fitMode, shrink);
    ZEL_TRY(askForWindow(decoder, image, fitted, bitmap.colorId));
    // From here on the box is gone, so everything computed from it has to come before. A thumbnail
    // of 64 x 48 in a box of 30 x 30 makes the bitmap 30 x 22.
    bitmap.width = widthOf(fitted.window);
    bitmap.height = heightOf(fitted.window);
    std::fill_n(bitmap.pitch, 3, 0);  // they belonged to the old size
    if (MdBitmapAlloc(&bitmap) != kOk) return kNoMemory;
    return decoder.decode(bitmap, bitmap.height);
}

}  // namespace

Result MdBitmapLoadWithFitMode(ZMCMHandle manager, MStreamHandle stream, uint32_t fileFormat, MBITMAP* bitmap,
                               int32_t fitMode, uint32_t thumbnailMode) {
    return narrowed(load(manager, stream, fileFormat, bitmap, fitMode, thumbnailMode), g_dwLoadReturn);
}

Result MdBitmapLoadWithFitMode2(ZMCMHandle manager, const char* path, uint32_t fileFormat, MBITMAP* bitmap,
                                int32_t fitMode, uint32_t thumbnailMode) {
    // load() would notice a missing bitmap too, but only after the file had been opened.
    if (!path || !bitmap) return kBadArgument;
    return withFile(path, [&](MStreamHandle stream) {
        return MdBitmapLoadWithFitMode(manager, stream, fileFormat, bitmap, fitMode, thumbnailMode);
    });
}

Result MdImgGetJPEGThumb(ZMCMHandle manager, MStreamHandle stream, MBITMAP* bitmap, int32_t fitMode, uint32_t shrink) {
    if (!bitmap) return kBadArgument;
    const Result result = decodeThumbnail(manager, stream, *bitmap, fitMode, shrink != 0);
    // Every failure empties the bitmap, even a refused mode, so planes that the caller had in it
    // are gone as well.
    if (result != kOk) MdBitmapFree(bitmap);
    return result;
}
