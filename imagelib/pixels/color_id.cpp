/*
 * Translates between old colour numbers and newer 32-bit ids, tells how the pixels of either are
 * laid out, and works out sizes for fitting and zooming. Both translations search one table of
 * pairs from the front. Layouts come from two switches, one for new ids and one mainly for old
 * numbers; a layout with 0 planes means that the id is unknown, and the callers turn that into an
 * error or a default. The functions keep no state between calls.
 */
#include "imagelib/pixels/color_id.h"

#include <algorithm>
#include <iterator>

namespace {

// One table serves both directions. An old number may stand in several rows, but the way to the
// new id passes over the secondary ones.
struct ColorPair {
    uint32_t oldId;
    uint32_t newId;
    bool secondary;  // only serves the way back to the older number
};

// The first match counts, so the order matters: 7 wins over 11, and 0x37001777 over 0x37005777.
constexpr ColorPair g_arrColorPair[] = {
    {1, 0x16001777, false},  {2, 0x16000777, false},  {3, 0x16000555, false},  {4, 0x16001555, false},
    {5, 0x15000454, false},  {6, 0x15001454, false},  {7, 0x50001210, false},  {7, 0x50000210, true},
    {8, 0x50001010, false},  {8, 0x50000010, true},   {9, 0x50001410, false},  {9, 0x50000410, true},
    {10, 0x50001610, false}, {10, 0x50000610, true},  {11, 0x50001210, false}, {11, 0x50000210, true},
    {12, 0x50001010, false}, {12, 0x50000010, true},  {13, 0x50001610, false}, {13, 0x50000610, true},
    {14, 0x50001410, false}, {14, 0x50000410, true},  {15, 0x50001811, false}, {15, 0x50000811, true},
    {17, 0x15000333, false}, {33, 0x15001333, false}, {19, 0x50001801, false}, {19, 0x50000801, true},
    {20, 0x50001810, false}, {20, 0x50000810, true},  {21, 0x50001800, false}, {21, 0x50000800, true},
    {22, 0x41000000, false}, {23, 0x42000000, false}, {24, 0x43000000, false}, {25, 0x44000000, false},
    {26, 0x61000000, false}, {27, 0x62000000, false}, {28, 0x63000000, false}, {29, 0x64001000, false},
    {29, 0x64000000, true},  {30, 0x65000000, false}, {32, 0x15000444, false}, {31, 0x15001444, false},
    {36, 0x37001777, false}, {37, 0x37000777, false}, {36, 0x37005777, false}, {39, 0x50001a11, false},
    {39, 0x50000a11, true},  {40, 0x50001510, false}, {40, 0x50000510, true},  {41, 0x50001710, false},
    {41, 0x50000710, true},  {42, 0x50001830, false}, {42, 0x50000830, true},  {43, 0x50001803, false},
    {43, 0x50000803, true},
};
// Catches a row that is lost or doubled when the table is edited.
static_assert(std::size(g_arrColorPair) == 57);

// The first two are how many pixels share a colour sample across and down, 1 and 1 for packed
// pixels. With several planes, bits counts one sample, otherwise a whole pixel.
struct Layout {
    int32_t horizontal, vertical, bits, planes, interleave;
};

// Planes are 0 in this layout alone, so callers test just that field.
constexpr Layout kNoLayout = {0, 0, 0, 0, 0};

constexpr Layout planar(int32_t horizontal, int32_t vertical) { return {horizontal, vertical, 8, 3, 1}; }
constexpr Layout packed(int32_t bits) { return {1, 1, bits, 1, 1}; }

Layout yuvLayout(uint32_t colorId) {
    // The range bits do not change the layout, so they are taken off before comparing.
    switch (colorId & ~kYuvRangeMask) {
        case kColorYuv422Code0:
        case kColorYuv422Code1:
        case kColorYuv422Code2:
        case kColorYuv422Code3:
        case kColorYuv422Code4:
        case kColorYuv422Code5:
        case kColorYuv422Code6:
        case kColorYuv422Code7:
            return packed(16);
        case kColorYuv444Code0:
        case kColorYuv444Code2:
        case kColorYuv444Code4:
        case kColorYuv444Code6:
            return packed(24);
        case kColorYuvPlanar11:
        case kColorYuvPlanar12:
        case kColorYuvPlanar14:
        case kColorYuvPlanar21:
        case kColorYuvPlanar22:
        case kColorYuvPlanar24:
        case kColorYuvPlanar31:
        case kColorYuvPlanar41:
        case kColorYvuPlanar11:
        case kColorYvuPlanar12:
        case kColorYvuPlanar21:
        case kColorYvuPlanar22:
            // The two lowest hex digits hold the steps less one: an id ending in 10 gives 2 across
            // and 1 down, one ending in 11 gives 2 and 2.
            return planar(int32_t(colorId >> 4 & 15) + 1, int32_t(colorId & 15) + 1);
        default:
            return kNoLayout;
    }
}

Layout layoutOf(uint32_t colorId) {
    switch (colorFamily(colorId)) {
        case kFamilyRgb:
        case kFamilyRgbAlpha: {
            // The second hex digit from the top tells the size: 4 to 7 stand for 8, 16, 24 and 32
            // bits. 0x16000777 has a 6, so (6 - 3) * 8 = 24. Other digits are unknown.
            const uint32_t size = colorId >> 24 & 15;
            return size >= 4 && size <= 7 ? packed(int32_t(size - 3) * 8) : kNoLayout;
        }
        case kFamilyYuv:
            return yuvLayout(colorId);
        case kFamilyGray:
            return packed(8);
        default:  // palettes too, which nobody would expect but callers live with
            return {2, 2, 8, 3, 2};
    }
}

// Lets callers pass null for what they do not need.
void put(int32_t* output, int32_t value) {
    if (output) *output = value;
}

// Takes old numbers and also a few new ids. These are compared whole, so a range that is not
// listed falls to the default, unlike in yuvLayout.
Layout oldLayout(uint32_t oldColorId) {
    switch (oldColorId) {
        case 1:
        case 2:
        case 3:
        case 4:
            return packed(24);
        case 5:
        case 6:
        case 7:
        case 8:
        case 9:
        case 10:
        case 11:
        case 12:
        case 13:
        case 14:
        case 17:
        case 30:
        case 31:
        case 32:
        case 33:
        case 40:
        case 41:
            return packed(16);
        case 22:
        case 26:
            return packed(1);
        case 23:
        case 27:
            return packed(2);
        case 24:
        case 28:
            return packed(4);
        // 18 has a layout but no row in g_arrColorPair, so translating it gives 18 again. The same
        // goes for 34 and 35.
        case 18:
        case 25:
        case 29:
            return packed(8);
        case 34:
        case 35:
        case 36:
        case 37:
            return packed(32);
        case 15:
        case 39:
        case kColorNv21:
        case kColorNv12:
        case kColorNv21 | kYuvBt601Full:
        case kColorNv12 | kYuvBt601Full:
            return planar(2, 2);
        case 19:
            return planar(1, 2);
        case 20:
            return planar(2, 1);
        case 21:
            return planar(1, 1);
        case 42:
            return planar(4, 1);
        case 43:
            return planar(1, 4);
        case kColorYuvPlanar24:
            return planar(2, 4);
        default:
            return kNoLayout;
    }
}

// Inside keeps both sides within the box; cover lets one side go beyond it so that the box is
// filled.
enum class Fit { kInside, kCover };

// Keeps the proportions. 4000 by 3000 for a box of 1000 by 1000 has the ratios 4096 and 3072:
// inside takes the greater one and gives 1000 by 750, cover the smaller one and gives 1333 by
// 1000.
void fitSize(Fit fit, int32_t boxWidth, int32_t boxHeight, int32_t* width, int32_t* height, double* scale) {
    // Set before the checks, so that sizes left as they are report a scale of 1.
    if (scale) *scale = 1.0;
    if (!width || !height || boxWidth < 1 || boxHeight < 1 || *width < 1 || *height < 1) return;
    // A picture that already fits is not enlarged, not even to cover the box.
    if (*width <= boxWidth && *height <= boxHeight) return;

    // Ratios in 1/1024. One below that would become 0, and it divides.
    const int64_t w = *width, h = *height;
    const int64_t ratioX = std::max<int64_t>(w * 1024 / boxWidth, 1);
    const int64_t ratioY = std::max<int64_t>(h * 1024 / boxHeight, 1);
    // Very long pictures would lose their short side: 5000 by 1 in a box 1000 wide has the ratio
    // 5120, and 1 * 1024 / 5120 is 0, which becomes 1.
    const auto limited = [](int64_t side) { return int32_t(std::clamp<int64_t>(side, 1, INT32_MAX)); };
    if (fit == Fit::kInside ? ratioX > ratioY : ratioX < ratioY) {
        *width = boxWidth;
        *height = limited(h * 1024 / ratioX);
        // Taken from the rounded side, so it can differ a little from box width over old width.
        if (scale) *scale = double(*height) / double(h);
    } else {
        *height = boxHeight;
        *width = limited(w * 1024 / ratioY);
        if (scale) *scale = double(*width) / double(w);
    }
}

}  // namespace

// Secondary rows count here, so 0x50000210 and 0x50001210 both give 7. An id without a row comes
// back unchanged.
uint32_t MdUtilsNewColorID2Old(uint32_t colorId) {
    for (const ColorPair& pair : g_arrColorPair)
        if (pair.newId == colorId) return pair.oldId;
    return colorId;
}

// Going there and back may change an id: 0x50000210 becomes 7, and 7 becomes 0x50001210. Numbers
// without a row come back unchanged.
uint32_t MdUtilsOldColorID2New(uint32_t oldColorId) {
    for (const ColorPair& pair : g_arrColorPair)
        if (pair.oldId == oldColorId && !pair.secondary) return pair.newId;
    return oldColorId;
}

Result MdUtilsFormatColorIDEx(uint32_t colorId, int32_t* horizontal, int32_t* vertical, int32_t* bits, int32_t* planes,
                              int32_t* interleave) {
    const Layout layout = layoutOf(colorId);
    // Leaves before the first put, so on failure the outputs keep their values.
    if (!layout.planes) return kUnsupported;
    put(horizontal, layout.horizontal);
    put(vertical, layout.vertical);
    put(bits, layout.bits);
    put(planes, layout.planes);
    put(interleave, layout.interleave);
    return kOk;
}

Result MdUtilsFormatColorID(uint32_t colorId, int32_t* horizontal, int32_t* vertical, int32_t* bits, int32_t* planes) {
    return MdUtilsFormatColorIDEx(colorId, horizontal, vertical, bits, planes, nullptr);
}

// Has no failure: old numbers come first, then new ids, and what neither switch knows is described
// as one plane of 8 bits.
uint32_t MdUtilsFormatOldColorID(uint32_t oldColorId, int32_t* horizontal, int32_t* vertical, int32_t* bits,
                                 int32_t* planes) {
    Layout layout = oldLayout(oldColorId);
    const bool isOld = layout.planes != 0;
    if (!isOld) layout = layoutOf(oldColorId);
    if (!layout.planes) layout = packed(8);
    put(horizontal, layout.horizontal);
    put(vertical, layout.vertical);
    put(bits, layout.bits);
    put(planes, layout.planes);
    // Only ids that oldLayout knows are translated: 15 gives 0x50001811. Others are returned as
    // they came, even when the default layout was used.
    return isOld ? MdUtilsOldColorID2New(oldColorId) : oldColorId;
}

// Accepts four new ids with 32 bits and old numbers. Anything else gives 0 rather than an error.
int32_t MdUtilsGetColorDepth(uint32_t colorId) {
    switch (colorId) {
        case kColorBgra32:
        case kColorRgba32:
        case kColorAbgr32:
        case kColorArgb32:
            return 32;
        case 1:
        case 2:
        case 3:
        case 4:
        case 5:
        case 6:
        case 17:
            return oldLayout(colorId).bits;
        default:
            // Numbers inside the range that oldLayout does not list also give 0, from kNoLayout.
            return colorId >= kOldIndex1 && colorId <= kOldBgra32 ? oldLayout(colorId).bits : 0;
    }
}

int32_t MUtilsGetColorSpacePanes(uint32_t oldColorId) {
    switch (oldColorId) {
        case 15:
        case 19:
        case 20:
        case 21:
            return 3;
        case 1:
        case 2:
        case 3:
        case 4:
        case 5:
        case 6:
        case 17:
        case 18:
            return 1;
        default:
            // The comparison is the answer: 1 plane inside the range, 0 for unknown numbers.
            return oldColorId >= kOldIndex1 && oldColorId <= kOldBgra32;
    }
}

// Formats with masks are copied whole from a table. The rest get just their id and, unless they
// are planar, a depth.
Result MUtilsFormat2MPixel(uint32_t oldColorId, MPixel* pixel) {
    if (!pixel) return kBadArgument;
    static constexpr MPixel kMasked[] = {
        {kOldRgb24, 24, {0xff, 0xff00, 0xff0000}, {}}, {kOldBgr24, 24, {0xff0000, 0xff00, 0xff}, {}},
        {kOldRgb666, 24, {0x3f000, 0xfc0, 0x3f}, {}},  {kOldBgr666, 24, {0x3f, 0xfc0, 0x3f000}, {}},
        {kOldRgb565, 16, {0x1f, 0x7e0, 0xf800}, {}},   {kOldBgr565, 16, {0xf800, 0x7e0, 0x1f}, {}},
        {kOldRgb444, 16, {0xf, 0xf0, 0xf00}, {}},      {kOldBgr444, 16, {0xf00, 0xf0, 0xf}, {}},
        {kOldBgr555, 16, {0x7c00, 0x3e0, 0x1f}, {}},   {kOldRgb555, 16, {0x1f, 0x3e0, 0x7c00}, {}},
        {kOldIndex1, 1, {0xff, 0xff, 0xff}, {}},       {kOldIndex2, 2, {0xff, 0xff, 0xff}, {}},
        {kOldIndex4, 4, {0xff, 0xff, 0xff}, {}},       {kOldIndex8, 8, {0xff, 0xff, 0xff}, {}},
    };
    for (const MPixel& masked : kMasked)
        if (masked.colorId == oldColorId) {
            *pixel = masked;
            return kOk;
        }
    *pixel = {};
    switch (oldColorId) {
        case 15:
        case 19:
        case 20:
        case 21:
        case kColorYuvPlanar14:
        case kColorYuvPlanar24:
        case kColorYuvPlanar31:
            // For these planar formats bitsPerPixel stays 0.
            break;
        case 18:
        case 26:
        case 27:
        case 28:
        case 29:
        case 30:
        case 34:
        case 35:
        case 36:
        case 37:
            pixel->bitsPerPixel = uint32_t(oldLayout(oldColorId).bits);
            break;
        default:
            return kUnsupported;
    }
    pixel->colorId = oldColorId;
    return kOk;
}

void MdUtilsCalcFitinSize(int32_t boxWidth, int32_t boxHeight, int32_t* width, int32_t* height, double* scale) {
    fitSize(Fit::kInside, boxWidth, boxHeight, width, height, scale);
}

void MdUtilsCalcFitoutSize(int32_t boxWidth, int32_t boxHeight, int32_t* width, int32_t* height, double* scale) {
    fitSize(Fit::kCover, boxWidth, boxHeight, width, height, scale);
}

// Rounds each side by itself and keeps it at 1 or more: 5 at a zoom of 0.5 is 2.5 + 0.5 = 3, and 1
// at 0.1 still gives 1. Either pointer may be null.
void MdUtilsCalcZoomSize(int32_t* width, int32_t* height, double zoom) {
    if (width) *width = std::max(toI32(*width * zoom + 0.5), 1);
    if (height) *height = std::max(toI32(*height * zoom + 0.5), 1);
}

// Scales the edges and not the size, so rectangles that share an edge still share it afterwards.
// Answers the new bottom, or 0 without a rectangle.
int32_t MdUtilsCalcZoomRegion(__tag_rect* rect, double zoom) {
    if (!rect) return 0;
    for (int32_t* edge : {&rect->left, &rect->top, &rect->right, &rect->bottom}) *edge = toI32(*edge * zoom + 0.5);
    return rect->bottom;
}

// Only 5 and 6 have 16 bits; every other value counts as 24, unknown ones too.
int32_t ZDK_GetColorDepth(uint32_t pixelFormat) { return pixelFormat == 5 || pixelFormat == 6 ? 16 : 24; }

// Gives 2 or 3, as both depths are whole bytes.
int32_t ZDK_GetPixelBytes(uint32_t pixelFormat) { return ZDK_GetColorDepth(pixelFormat) / 8; }
