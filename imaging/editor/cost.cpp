/*
 * Estimates the work of a read as a sum of stages, so that different ways to get the same pixels
 * can be compared. A stage takes a coefficient, which is the cost of a reference area, and scales
 * it to the area at hand. For stages with a YUV or grey side, the coefficient is looked up by that
 * side's chroma layout. BaseImg_GetPower picks the stages that a picture needs from its crop, turn
 * and zoom and adds them up. Nothing is measured or remembered here.
 */
#include "imaging/editor/cost.h"

#include <algorithm>

#include "imagelib/pixels/color_id.h"
#include "imaging/editor/data_object.h"
#include "imaging/editor/geometry.h"

namespace {

// The areas that the coefficients below are for: the two decoding stages and blending go by the
// first, resampling and conversion by the second.
constexpr double kPhotoPixels = 1920000, kScreenPixels = 76800;

// By chroma layout: 4:4:4, 4:4:0, 4:2:2, 4:2:0, grey.
using Coefficients = double[5];

// The five numbers here and in the tables below follow the order of kLayouts in costOf(), whose
// index picks one of them. A change of order has to be made in all of them.
constexpr Coefficients kDct2Yuv = {1463.768115942029, 975.8454106280194, 975.8454106280194, 731.8840579710145,
                                   487.9227053140097};
constexpr Coefficients kResampleYuvYuv = {22.857142857142858, 22.857142857142858, 22.857142857142858,
                                          22.857142857142858, 11.428571428571429};
constexpr Coefficients kConvertYuvYuv = {14.285714285714286, 14.285714285714286, 20, 14.285714285714286,
                                         25.714285714285715};
constexpr Coefficients kResampleYuvRgb = {68.57142857142857, 57.142857142857146, 68.57142857142857, 68.57142857142857,
                                          28.571428571428573};
constexpr Coefficients kConvertYuvRgb = {54.285714285714285, 42.85714285714286, 45.714285714285715, 40,
                                         31.42857142857143};
constexpr Coefficients kResampleRgbYuv = {80, 57.142857142857146, 68.57142857142857, 45.714285714285715,
                                          34.285714285714285};
constexpr Coefficients kConvertRgbYuv = {54.285714285714285, 40, 51.42857142857143, 40, 20};
// RGB has no chroma layout, so a single number does, and it serves for resampling and conversion
// alike.
constexpr double kRgbRgb = 34.285714285714285;

// The product is a double from its first factor on, so large pictures don't overflow. For RGB to
// RGB, 160x120 pixels are a quarter of the reference and cost 34.29 / 4 = 8.57.
Result costOf(double coefficient, double reference, int32_t width, int32_t height, double* cost) {
    *cost = width * coefficient * height / reference;
    return kOk;
}

Result costOf(const Coefficients& coefficients, double reference, uint32_t colorId, int32_t width, int32_t height,
              double* cost) {
    // Grey comes last, as in the tables. An id that isn't among these, such as an RGB one, ends in
    // kUnsupported and leaves the cost as it was.
    constexpr uint32_t kLayouts[] = {kColorYuvPlanar11, kColorYuvPlanar12, kColorYuvPlanar21, kColorYuvPlanar22,
                                     kColorGray8};
    // The flag is taken off first, so that ids with and without it share a coefficient.
    const auto* const layout = std::find(std::begin(kLayouts), std::end(kLayouts), colorId & ~kYuvBt601Full);
    if (layout == std::end(kLayouts)) return kUnsupported;
    return costOf(coefficients[layout - kLayouts], reference, width, height, cost);
}

// Grey counts with YUV because the tables have a column for it. An id of any other family is taken
// for RGB.
bool isRgb(uint32_t colorId) { return colorFamily(colorId) != kFamilyYuv && colorFamily(colorId) != kFamilyGray; }

}  // namespace

// Width and height are those before scaling down. A larger scale saves little, 587 against 785 at
// scale 8, because the entropy-coded data has to be read in full whatever the size of the output.
Result MPD_GetPower_DecodeDCT(int32_t scale, int32_t width, int32_t height, double* cost) {
    switch (scale) {
        case 1:
            return costOf(785.024154589372, kPhotoPixels, width, height, cost);
        case 2:
            return costOf(734.2995169082126, kPhotoPixels, width, height, cost);
        case 4:
            return costOf(611.1111111111111, kPhotoPixels, width, height, cost);
        case 8:
            return costOf(586.9565217391305, kPhotoPixels, width, height, cost);
        default:
            return kUnsupported;
    }
}

// Here the area is the one after scaling down, unlike in MPD_GetPower_DecodeDCT.
Result MPD_GetPower_DCT2YUV(uint32_t colorId, int32_t width, int32_t height, double* cost) {
    return costOf(kDct2Yuv, kPhotoPixels, colorId, width, height, cost);
}

Result MPD_GetPower_Resample_YUV_YUV(uint32_t destination, int32_t width, int32_t height, double* cost) {
    return costOf(kResampleYuvYuv, kScreenPixels, destination, width, height, cost);
}

Result MPD_GetPower_Convert_YUV_YUV(uint32_t destination, int32_t width, int32_t height, double* cost) {
    return costOf(kConvertYuvYuv, kScreenPixels, destination, width, height, cost);
}

// The source gives the layout here, because the destination is RGB and has none.
Result MPD_GetPower_Resample_YUV_RGB(uint32_t source, int32_t width, int32_t height, double* cost) {
    return costOf(kResampleYuvRgb, kScreenPixels, source, width, height, cost);
}

Result MPD_GetPower_Convert_YUV_RGB(uint32_t source, int32_t width, int32_t height, double* cost) {
    return costOf(kConvertYuvRgb, kScreenPixels, source, width, height, cost);
}

Result MPD_GetPower_Resample_RGB_YUV(uint32_t destination, int32_t width, int32_t height, double* cost) {
    return costOf(kResampleRgbYuv, kScreenPixels, destination, width, height, cost);
}

Result MPD_GetPower_Convert_RGB_YUV(uint32_t destination, int32_t width, int32_t height, double* cost) {
    return costOf(kConvertRgbYuv, kScreenPixels, destination, width, height, cost);
}

Result MPD_GetPower_Resample_RGB_RGB(int32_t width, int32_t height, double* cost) {
    return costOf(kRgbRgb, kScreenPixels, width, height, cost);
}

Result MPD_GetPower_Convert_RGB_RGB(int32_t width, int32_t height, double* cost) {
    return costOf(kRgbRgb, kScreenPixels, width, height, cost);
}

// Checks its arguments itself, since it doesn't go through costOf(). The 64-bit product holds
// areas that an int32_t can't, such as 60000x60000. A blend of 960000 pixels costs 1000.
Result MPD_GetPower_AlphaBlending(int32_t width, int32_t height, double* cost) {
    if (width < 1 || height < 1 || !cost) return kBadArgument;
    *cost = double(int64_t{width} * height) * 2000 / kPhotoPixels;
    return kOk;
}

// Passes on the id of the side that isn't RGB, as that is the one the tables know. If neither is
// RGB, the destination counts.
Result MPD_GetPower_Convert(uint32_t source, uint32_t destination, int32_t width, int32_t height, double* cost) {
    if (isRgb(destination))
        return isRgb(source) ? MPD_GetPower_Convert_RGB_RGB(width, height, cost)
                             : MPD_GetPower_Convert_YUV_RGB(source, width, height, cost);
    return isRgb(source) ? MPD_GetPower_Convert_RGB_YUV(destination, width, height, cost)
                         : MPD_GetPower_Convert_YUV_YUV(destination, width, height, cost);
}

namespace {

// The same choice as in MPD_GetPower_Convert and with the same parameters, so that
// BaseImg_GetPower can take either through one pointer.
Result resampleCost(uint32_t source, uint32_t destination, int32_t width, int32_t height, double* cost) {
    if (isRgb(destination))
        return isRgb(source) ? MPD_GetPower_Resample_RGB_RGB(width, height, cost)
                             : MPD_GetPower_Resample_YUV_RGB(source, width, height, cost);
    return isRgb(source) ? MPD_GetPower_Resample_RGB_YUV(destination, width, height, cost)
                         : MPD_GetPower_Resample_YUV_YUV(destination, width, height, cost);
}

}  // namespace

// An example: a 4:2:0 photo of 4000x3000 is to be shown at 900x675, and 320x240 of that in RGB.
// The ratio of 0.225 gives scale 4, so decoding costs 3819, the 1000x750 pixels of YUV cost 286
// and resampling costs 69, about 4174 together. After a failure, *cost holds the stages that were
// added before it.
Result BaseImg_GetPower(const MBImgDO& image, int32_t zoomWidth, int32_t zoomHeight, const __tag_rect& rect,
                        uint32_t colorId, double* cost) {
    *cost = 0;
    double stage = 0;
    const MOP_INFO& operation = image.info.operation;
    __tag_size crop = {widthOf(operation.crop), heightOf(operation.crop)};
    const bool isPlain =
        crop == __tag_size{zoomWidth, zoomHeight} && operation.rotation == 0 && operation.flip == kFlipNone;
    if (image.isDecoded()) {
        // The zoom is measured on the turned picture, so the crop has to lie the same way before
        // their sides are divided.
        if (operation.rotation == 90 || operation.rotation == 270) std::swap(crop.cx, crop.cy);
        // The larger ratio counts, so that the decoded picture isn't smaller than the zoom in
        // either direction, unless the zoom enlarges the photo.
        const double ratio = std::max(double(zoomWidth) / crop.cx, double(zoomHeight) / crop.cy);
        const int32_t scale = ratio <= 0.125 ? 8 : ratio <= 0.25 ? 4 : ratio <= 0.5 ? 2 : 1;
        ZEL_TRY(MPD_GetPower_DecodeDCT(scale, crop.cx, crop.cy, &stage));
        *cost += stage;
        // The DCT table has no entry for BGR, so such a picture is counted as YUV without chroma
        // subsampling.
        const uint32_t decoded = image.colorId == kColorBgr24 ? kColorYuvPlanar11 | kYuvBt601Full : image.colorId;
        // Rounded up, as a rest of pixels still makes one more: 3001 at scale 4 gives 751.
        ZEL_TRY(MPD_GetPower_DCT2YUV(decoded, (crop.cx + scale - 1) / scale, (crop.cy + scale - 1) / scale, &stage));
        *cost += stage;
    }
    const auto estimate = isPlain ? MPD_GetPower_Convert : resampleCost;
    // Here only the rectangle counts, while the stages above were charged for the whole crop. A
    // small part of a large photo is therefore still expensive.
    ZEL_TRY(estimate(image.colorId, colorId, widthOf(rect), heightOf(rect), &stage));
    *cost += stage;
    return kOk;
}
