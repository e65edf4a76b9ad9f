/*
 * Crops, turns, mirrors, scales and converts bitmaps, all with one conversion. The public
 * functions fill in rectangles and defaults and end in MdBitmapCropRotFlipResampleEx_Dither, which
 * checks its arguments and calls `convert`. That tries turnPacked first and sets up
 * post-processing if it declines. Dithering to 565 may take two conversions, with a YUV bitmap
 * between them.
 */
#include <cstdlib>

#include "imagelib/bitmap/owned.h"
#include "imagelib/bitmap/results.h"
#include "imagelib/bitmap/turn.h"
#include "imagelib/convert/pool.h"
#include "imagelib/pixels/color_id.h"
#include "imagelib/pixels/planes.h"
#include "imagelib/postprocess/mpp.h"

namespace {

// As post-processing counts: it exchanges the axes first, and mirrors then.
uint32_t orientationOf(uint32_t rotation, uint32_t flip) {
    // Bit 1 of the result exchanges the axes, bits 2 and 4 mirror. The flip flags move up by one
    // to make room for the first.
    const uint32_t mirrored = (flip & kFlipHorizontal) << 1 | (flip & kFlipVertical) << 1;
    switch (rotation) {
        case 90:
            return mirrored ^ 3;
        case 180:
            // A half turn is both mirrors. As the bits are toggled and not set, a half turn with
            // both flips comes out as 0, which leaves the picture as it is.
            return mirrored ^ 6;
        case 270:
            return mirrored ^ 5;
        default:
            return mirrored;
    }
}

Result check(const MBITMAP* source, const MBITMAP* destination, const __tag_rect* sourceRect,
             const __tag_rect* destinationRect, uint32_t rotation) {
    // 360 is a multiple of 90 but is refused, as are null pointers, before anything is read
    // through them.
    if (!source || !destination || !sourceRect || !destinationRect || rotation % 90 || rotation > 270)
        return kBadArgument;
    // Bitmaps stored with a negative height end here, although MdUtilInitPPPara can describe them.
    if (source->width < 1 || source->height < 1 || destination->width < 1 || destination->height < 1)
        return kUnsupported;
    return hasPlanes(*source) && hasPlanes(*destination) &&
                   MdUtilIsRectValid(sourceRect, source->width, source->height) &&
                   MdUtilIsRectValid(destinationRect, destination->width, destination->height)
               ? kOk
               : kBadArgument;
}

Result planesFrom(const MBITMAP& bitmap, const __tag_rect& rect, Planes* planes) {
    PlaneLayout layout;
    ZEL_TRY(PlaneLayout::of(bitmap.colorId, &layout));
    // Where pixels share chroma, a rectangle has to start with a whole group. With groups of 2, a
    // left edge of 4 is fine and one of 3 is not, since no plane pointer could express it.
    if (rect.left % layout.pixelsTogether() != 0) return kUnsupported;
    *planes = planesOf(bitmap).at(layout, rect.left, rect.top);
    return kOk;
}

Result convert(ZMCMHandle manager, const MBITMAP& source, const MBITMAP& destination, const __tag_rect& sourceRect,
               const __tag_rect& destinationRect, uint32_t orientation, uint32_t dither) {
    if (!manager) return kBadArgument;
    // True means that the work is done, and post-processing isn't needed.
    if (turnPacked(destination, destinationRect, source, sourceRect, orientation)) return kOk;
    MPPParam param;
    MPPFormat from, to;
    ZEL_TRY(MdUtilInitPPPara(&source, &destination, &sourceRect, &destinationRect, &param, &from, &to));
    param.rotate = orientation;
    param.dither = dither != 0;
    Planes fromPlanes, toPlanes;
    // Both can fail, so they come before the wrapper exists and there is nothing to destroy on the
    // way out.
    ZEL_TRY(planesFrom(source, sourceRect, &fromPlanes));
    ZEL_TRY(planesFrom(destination, destinationRect, &toPlanes));

    MdPPWrapperHandle wrapper = nullptr;
    MPPHandle conversion = nullptr;
    // The destination's format comes before the source's, the reverse of MdUtilInitPPPara.
    // `conversion` comes with the wrapper and isn't destroyed separately.
    ZEL_TRY(MdPPWrapperCreateEx(manager, &wrapper, &to, &from, &param, &conversion));
    // Kept in a variable, so that the wrapper is destroyed after a failure as well.
    const Result result =
        MPProcess(conversion, toPlanes.plane, nullptr, toPlanes.pitch, fromPlanes.plane, fromPlanes.pitch);
    MdPPWrapperDestroy(wrapper);
    return result;
}

// Dithering works on luma and chroma, line after line.
bool isDitherSource(uint32_t colorId) {
    // Without these bits an id with the full BT.601 range matches the same case as its plain
    // layout.
    switch (colorId & ~kYuvBt601Full) {
        case kColorYuvPlanar11:
        case kColorYuvPlanar12:
        case kColorYuvPlanar21:
        case kColorYuvPlanar22:
        case kColorYvuPlanar11:
        case kColorYvuPlanar12:
        case kColorYvuPlanar21:
        case kColorYvuPlanar22:
            return true;
        default:
            return false;
    }
}

}  // namespace

Result MdUtilInitPPPara(const MBITMAP* source, const MBITMAP* destination, const __tag_rect* sourceRect,
                        const __tag_rect* destinationRect, MPPParam* param, MPPFormat* sourceFormat,
                        MPPFormat* destinationFormat) {
    if (!source || !destination || !param || !sourceFormat || !destinationFormat) return kBadArgument;
    // Both bitmaps have to run the same way. One upright and one upside down are refused, and so
    // is a height of 0.
    const bool upright = source->height > 0 && destination->height > 0;
    const bool upsideDown = source->height < 0 && destination->height < 0;
    if (!upright && !upsideDown) return kBadArgument;
    const auto describe = [](const MBITMAP& bitmap, const __tag_rect* rect) {
        // Without a rectangle the whole bitmap counts, with its height made positive.
        return rect ? MPPFormat{bitmap.colorId, widthOf(*rect), heightOf(*rect), nullptr}
                    : MPPFormat{bitmap.colorId, bitmap.width, std::abs(bitmap.height), nullptr};
    };
    *sourceFormat = describe(*source, sourceRect);
    *destinationFormat = describe(*destination, destinationRect);
    *param = {};
    param->resample = kResampleBilinear;
    param->stageMode = kBlocksAndRim;
    param->alpha = 255;
    return kOk;
}

void MdUtilFlipUpDownRect(int32_t height, __tag_rect* rect) {
    // Top and bottom change places, so that top stays the smaller one. In a height of 100, 10 to
    // 30 becomes 70 to 90.
    if (rect) *rect = {rect->left, height - rect->bottom, rect->right, height - rect->top};
}

Result MdBitmapCropRotFlipResampleEx_Dither(ZMCMHandle manager, const MBITMAP* source, MBITMAP* destination,
                                            const __tag_rect* sourceRect, const __tag_rect* destinationRect,
                                            uint32_t rotation, uint32_t flip, uint32_t dither) {
    // Has to come first, as the pointers are dereferenced right after it.
    ZEL_TRY(check(source, destination, sourceRect, destinationRect, rotation));
    return narrowed(
        convert(manager, *source, *destination, *sourceRect, *destinationRect, orientationOf(rotation, flip), dither),
        g_dwResampleReturn);
}

Result MdBitmapCropRotFlipResample(ZMCMHandle manager, const MBITMAP* source, MBITMAP* destination,
                                   const __tag_rect* sourceRect, const __tag_rect* destinationRect, uint32_t rotation,
                                   uint32_t flip) {
    return MdBitmapCropRotFlipResampleEx_Dither(manager, source, destination, sourceRect, destinationRect, rotation,
                                                flip, 0);
}

Result MdBitmapCropRotFlipResampleEx(ZMCMHandle manager, const MBITMAP* source, MBITMAP* destination,
                                     const __tag_rect* sourceRect, const __tag_rect* destinationRect, uint32_t rotation,
                                     uint32_t flip, uint32_t dither) {
    ZEL_TRY(check(source, destination, sourceRect, destinationRect, rotation));
    // Dithering matters for 565 destinations alone. For others the request is dropped, and the
    // plain conversion runs.
    const bool to565 = destination->colorId == kColorRgb565 || destination->colorId == kColorBgr565;
    if (!dither || !to565)
        return MdBitmapCropRotFlipResample(manager, source, destination, sourceRect, destinationRect, rotation, flip);
    const bool fromYuv = isDitherSource(source->colorId);
    // A YUV source that is neither turned nor mirrored can be dithered in one step if the bottom
    // edges agree too.
    if (fromYuv && sourceRect->bottom == destinationRect->bottom && !rotation && !flip)
        return MdBitmapCropRotFlipResampleEx_Dither(manager, source, destination, sourceRect, destinationRect, 0,
                                                    kFlipNone, dither);

    OwnedBitmap between;
    // As large as the destination's rectangle, whatever the source's size. A YUV source keeps its
    // own colour; the rest goes to full-range YUV, because dithering needs luma and chroma.
    ZEL_TRY(between.allocate(fromYuv ? source->colorId : withYuvRange(kColorYuvPlanar22, kYuvBt601Full),
                             widthOf(*destinationRect), heightOf(*destinationRect)));
    const __tag_rect all = boundsOf(between);
    // The first step crops, scales and turns without dithering. The second is then one to one and
    // upright, so the dither pattern isn't scaled or turned afterwards.
    ZEL_TRY(MdBitmapCropRotFlipResample(manager, source, &between, sourceRect, &all, rotation, flip));
    return MdBitmapCropRotFlipResampleEx_Dither(manager, &between, destination, &all, destinationRect, 0, kFlipNone,
                                                dither);
}

Result MdBitmapCropResample(ZMCMHandle manager, const MBITMAP* source, MBITMAP* destination,
                            const __tag_rect* sourceRect, const __tag_rect* destinationRect) {
    return MdBitmapCropRotFlipResample(manager, source, destination, sourceRect, destinationRect, 0, kFlipNone);
}

Result MdBitmapFlip(ZMCMHandle manager, const MBITMAP* source, MBITMAP* destination, uint32_t flip) {
    // boundsOf reads the bitmaps, so null has to be caught here and not by the check further down.
    if (!source || !destination) return kBadArgument;
    const __tag_rect from = boundsOf(*source), to = boundsOf(*destination);
    return MdBitmapCropRotFlipResample(manager, source, destination, &from, &to, 0, flip);
}

Result MdBitmapRotate(ZMCMHandle manager, const MBITMAP* source, MBITMAP* destination, uint32_t rotation) {
    if (!source || !destination) return kBadArgument;
    // The bounds aren't exchanged for a quarter turn: a source of 40 x 30 needs a destination of
    // 30 x 40 to keep its proportions, and any other size is scaled to.
    const __tag_rect from = boundsOf(*source), to = boundsOf(*destination);
    return MdBitmapCropRotFlipResample(manager, source, destination, &from, &to, rotation, kFlipNone);
}

Result MdBitmapCrop(ZMCMHandle manager, const MBITMAP* source, MBITMAP* destination, const __tag_rect* rect) {
    // Bitmaps without a positive size pass the next test and get kUnsupported from `check`.
    if (!source || !destination || !rect) return kBadArgument;
    // A difference of 32 bits could overflow for a rectangle from outside.
    if (source->width > 0 && source->height > 0 && !MdUtilIsRectValid(rect, source->width, source->height))
        return kBadArgument;
    // As large as the source's rectangle, so cropping never scales. A larger destination is
    // written in its top left corner.
    const __tag_rect to = {0, 0, widthOf(*rect), heightOf(*rect)};
    return MdBitmapCropRotFlipResample(manager, source, destination, rect, &to, 0, kFlipNone);
}

Result MdBitmapResample(ZMCMHandle manager, const MBITMAP* source, MBITMAP* destination) {
    // Scaling comes from the two bounds: the whole source is fitted to the whole destination, and
    // proportions aren't kept.
    return MdBitmapFlip(manager, source, destination, kFlipNone);
}

Result MdBitmapResampleEx(ZMCMHandle manager, const MBITMAP* source, MBITMAP* destination, uint32_t dither) {
    if (!source || !destination) return kBadArgument;
    const __tag_rect from = boundsOf(*source), to = boundsOf(*destination);
    return MdBitmapCropRotFlipResampleEx(manager, source, destination, &from, &to, 0, kFlipNone, dither);
}

Result MdBitmapColorConvert(ZMCMHandle manager, const MBITMAP* source, MBITMAP* destination) {
    return MdBitmapColorConvertEx(manager, source, destination, 0);
}

Result MdBitmapColorConvertEx(ZMCMHandle manager, const MBITMAP* source, MBITMAP* destination, uint32_t dither) {
    if (!source || !destination) return kBadArgument;
    // Equal sizes make this a pure change of colour. Scaling is left to MdBitmapResampleEx, which
    // does the work here too.
    if (source->width != destination->width || source->height != destination->height) return kUnsupported;
    return MdBitmapResampleEx(manager, source, destination, dither);
}
