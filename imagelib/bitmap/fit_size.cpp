/*
 * Turns the size of a picture, a box and a fit mode into the scaled size and the window of it to
 * deliver. isCropped() first decides between covering the box and lying inside it. The size then
 * goes in as the picture's and comes out scaled, and middleOf() may still raise it, so the window
 * has to be taken last.
 */
#include "imagelib/bitmap/fit_size.h"

#include <algorithm>

#include "imagelib/pixels/color_id.h"

namespace {

bool isInside(__tag_size size, __tag_size box) { return size.cx <= box.cx && size.cy <= box.cy; }

// The box in the middle of a picture that covers it.
__tag_rect middleOf(__tag_size* size, __tag_size box) {
    // Extreme proportions run out of ratio before they reach the box.
    size->cx = std::max(size->cx, box.cx);
    // For example, 100 x 1 over 200000 x 30000 is scaled to 102400 x 30000 only, and its width is
    // raised to 200000 here.
    size->cy = std::max(size->cy, box.cy);
    const int32_t left = (size->cx - box.cx) >> 1, top = (size->cy - box.cy) >> 1;
    return {left, top, left + box.cx, top + box.cy};
}

// A square picture counts as both portrait and landscape and is cropped in either of the mixed
// modes.
bool isCropped(__tag_size picture, int32_t fitMode) {
    switch (fitMode) {
        case kFitFill:
            return true;
        case kFitPortraitInside:
            return picture.cy <= picture.cx;
        case kFitLandscapeInside:
            return picture.cx <= picture.cy;
        default:
            return false;
    }
}

}  // namespace

// The box must be at least 1 x 1, because its sides are divisors.
void _CalcFitImageSizeUpResample(int32_t boxWidth, int32_t boxHeight, int32_t* width, int32_t* height, bool inside) {
    const int64_t w = *width, h = *height;
    // At least 1, as scaled() divides by it: 100 * 1024 / 200000 would be 0.
    const int64_t ratioX = std::max<int64_t>(w * 1024 / boxWidth, 1);
    const int64_t ratioY = std::max<int64_t>(h * 1024 / boxHeight, 1);
    const auto scaled = [](int64_t side, int64_t ratio) {
        return int32_t(std::clamp<int64_t>(side * 1024 / ratio, 1, INT32_MAX));
    };
    // The side with the larger ratio is the tighter one and governs inside the box; to cover the
    // box it is the other.
    const bool widthGoverns = inside ? ratioX > ratioY : ratioX < ratioY;
    *width = widthGoverns ? boxWidth : scaled(w, ratioY);
    *height = widthGoverns ? scaled(h, ratioX) : boxHeight;
}

Result MdUtilsCalcFitin_OutSize(__tag_size* size, __tag_rect* window, const __tag_size* box, bool crop, bool shrink) {
    if (!size || !window || !box) return kBadArgument;
    const bool isLargerOneWay =
        (size->cx > box->cx && size->cy < box->cy) || (size->cx < box->cx && size->cy > box->cy);
    // With `shrink`, 1200 x 600 in 1000 x 1000 is not cropped, as 600 would have to grow. It
    // becomes 1000 x 500.
    if (crop && !isInside(*size, *box) && !(shrink && isLargerOneWay)) {
        MdUtilsCalcFitoutSize(box->cx, box->cy, &size->cx, &size->cy, nullptr);
        *window = middleOf(size, *box);
        return kOk;
    }
    MdUtilsCalcFitinSize(box->cx, box->cy, &size->cx, &size->cy, nullptr);
    *window = {0, 0, size->cx, size->cy};
    return kOk;
}

Result MdUtilsCalcFitin_OutSizeUpResample(__tag_size* size, __tag_rect* window, const __tag_size* box, bool crop) {
    if (!size || !window || !box) return kBadArgument;
    _CalcFitImageSizeUpResample(box->cx, box->cy, &size->cx, &size->cy, !crop);
    *window = crop ? middleOf(size, *box) : __tag_rect{0, 0, size->cx, size->cy};
    return kOk;
}

FittedPicture fitPicture(__tag_size picture, __tag_size box, int32_t fitMode, bool shrink) {
    FittedPicture fitted = {picture, {}};
    MdUtilsCalcFitin_OutSize(&fitted.size, &fitted.window, &box, isCropped(picture, fitMode), shrink);
    return fitted;
}

FittedPicture fitPreview(__tag_size picture, __tag_size box, int32_t fitMode) {
    // The only mode in which a preview is not enlarged.
    if (fitMode == kFitInside) return fitPicture(picture, box, fitMode, false);
    FittedPicture fitted = {picture, {}};
    MdUtilsCalcFitin_OutSizeUpResample(&fitted.size, &fitted.window, &box, isCropped(picture, fitMode));
    return fitted;
}
