/*
 * Translates a colour id into a PixelLayout that tells where each component of a pixel lies.
 * describePixels clears the layout and picks a helper by the id's family; the helpers set only
 * what differs from zero, so they depend on that reset. For YUV it takes the standard from the
 * range bits first, then matches the rest of the id against the packed table and after that the
 * planar forms. An unknown id can leave a partly filled layout, so the result counts only when
 * true is returned.
 */
#include "imagelib/postprocess/pixel_layout.h"

#include "imagelib/pixels/color_id.h"

namespace postprocess {
namespace {

// Indexed by the range bits of a YUV id, so the order is fixed.
constexpr Standard kStandards[4] = {kStudio601, kFull601, kStudio709, kFull709};

// YUV in one plane: the places of Y, Cb and Cr in a group.
struct PackedYuv {
    uint32_t colorId, code;
    uint8_t offset[3];
    uint8_t oddLuma;  // 4:2:2: the place of the second Y
    uint8_t groupBytes, groupPixels;
};
// The first row reads as bytes Y0 Cb Y1 Cr: luma at 0 and 2, Cb at 1, Cr at 3, four bytes for two
// pixels.
constexpr PackedYuv kPackedYuv[] = {
    {kColorYuv422Code0, 513, {0, 1, 3}, 2, 4, 2},   {kColorYuv422Code1, 529, {2, 1, 3}, 0, 4, 2},
    {kColorYuv422Code2, 512, {0, 3, 1}, 2, 4, 2},   {kColorYuv422Code3, 528, {2, 3, 1}, 0, 4, 2},
    {kColorYuv422Code4, 514, {1, 0, 2}, 3, 4, 2},   {kColorYuv422Code5, 530, {3, 0, 2}, 1, 4, 2},
    {kColorYuv422Code6, 515, {1, 2, 0}, 3, 4, 2},   {kColorYuv422Code7, 531, {3, 2, 0}, 1, 4, 2},
    {kColorYuv444Code0, 576, {0, 1, 2}, 0, 3, 1},   {kColorYuv444Code2, 577, {0, 2, 1}, 0, 3, 1},
    {kColorYuv444Code4, 578, {2, 0, 1}, 0, 3, 1},   {kColorYuv444Code6, 579, {2, 1, 0}, 0, 3, 1},
    {kLayoutYyuv, kLayoutYyuv, {0, 2, 3}, 1, 4, 2}, {0x70000009, 0x70000009, {0, 1, 2}, 0, 4, 1},
};

void setSampling(PixelLayout& layout, int chromaX, int chromaY) {
    for (int c = 0; c < 3; ++c) {
        layout.subX[c] = static_cast<uint8_t>(c == 0 ? 1 : chromaX);
        layout.subY[c] = static_cast<uint8_t>(c == 0 ? 1 : chromaY);
    }
}

// plane[c] is the plane that holds component c, and luma keeps plane 0 from the reset. NV12 and
// NV21 come out alike here except for their code.
void setPlanar(PixelLayout& layout, uint32_t code, int chromaX, int chromaY, int chromaStep, bool crFirst) {
    layout.code = code;
    layout.family = Family::Yuv;
    layout.bits = 8;
    layout.components = 3;
    layout.plane[1] = crFirst ? 2 : 1;
    layout.plane[2] = crFirst ? 1 : 2;
    layout.step[0] = 1;
    layout.step[1] = layout.step[2] = static_cast<uint8_t>(chromaStep);
    setSampling(layout, chromaX, chromaY);
}

bool describeRgb(uint32_t colorId, PixelLayout& layout) {
    // The caller admits only sizes 5 to 7, which give 16, 24 or 32 bits.
    const int bits = ((colorId >> 24 & 15) - 3) * 8;
    // Each digit holds a width less one: 0x454 means 5, 6 and 5 bits.
    const int red = (colorId >> 8 & 15) + 1, green = (colorId >> 4 & 15) + 1, blue = (colorId & 15) + 1;
    // The sum check also keeps the start position below from going negative.
    if (red > 8 || green > 8 || blue > 8 || red + green + blue > bits) return false;

    layout.code = kLayoutRgb;
    layout.family = Family::Rgb;
    layout.bits = static_cast<uint8_t>(bits);
    layout.components = 1;
    layout.step[0] = static_cast<uint8_t>(bits / 8);
    setSampling(layout, 1, 1);

    // An id with alpha keeps it below the colours, but for the two that whole pictures use.
    const bool alphaAbove = colorId == kColorRgba32 || colorId == kColorBgra32;
    // With 16 bits and fields of 5, 5 and 5, the colours start at bit 1 and leave bit 0 to alpha.
    int at = colorFamily(colorId) == kFamilyRgbAlpha && !alphaAbove ? bits - red - green - blue : 0;
    const int size[3] = {red, green, blue};
    const bool redLowest = colorId & 0x1000;
    for (int i = 0; i < 3; ++i) {
        const int c = redLowest ? i : 2 - i;
        layout.field[c] = {static_cast<uint8_t>(size[c]), static_cast<uint8_t>(at)};
        at += size[c];
    }
    // The four bytes start at bits 0, 8, 16 and 24, which add up to 48, so subtracting the three
    // colours leaves the fourth: 48 - 0 - 8 - 16 = 24. Other layouts keep -1.
    if (bits == 32 && red == 8 && green == 8 && blue == 8)
        layout.alphaAt =
            static_cast<int8_t>(48 - layout.field[0].position - layout.field[1].position - layout.field[2].position);
    return true;
}

bool describePalette(uint32_t colorId, PixelLayout& layout) {
    switch (colorId) {
        case kColorIndex1:
            layout.bits = 1;
            break;
        case kColorIndex4:
            layout.bits = 4;
            break;
        case kColorIndex8:
            layout.bits = 8;
            break;
        default:
            return false;
    }
    // Shares its code with RGB, so only the family tells them apart. The step stays 0; bits gives
    // the pixel size.
    layout.code = kLayoutRgb;
    layout.family = Family::Palette;
    layout.components = 1;
    setSampling(layout, 1, 1);
    return true;
}

bool describePackedYuv(uint32_t colorId, PixelLayout& layout) {
    for (const PackedYuv& packed : kPackedYuv) {
        if (packed.colorId != colorId) continue;
        layout.code = packed.code;
        layout.family = Family::Yuv;
        // An average over the group: 4 bytes for 2 pixels make 16 bits.
        layout.bits = static_cast<uint8_t>(packed.groupBytes * 8 / packed.groupPixels);
        layout.components = 3;
        layout.packed = true;
        // Makes columnOffset count in whole groups, as the two lumas need not be evenly spaced.
        // With lumas at 1 and 3, column 3 gives 4 + 3 - 1 = 6 bytes from the first luma.
        layout.pairedLuma = packed.groupPixels == 2;
        layout.lumaAt[0] = packed.offset[0];
        layout.lumaAt[1] = packed.oddLuma;
        for (int c = 0; c < 3; ++c) {
            layout.offset[c] = packed.offset[c];
            layout.step[c] = packed.groupBytes;
        }
        layout.step[0] = static_cast<uint8_t>(packed.groupBytes / packed.groupPixels);
        setSampling(layout, packed.groupPixels, 1);
        return true;
    }
    return false;
}

bool describePlanarYuv(uint32_t colorId, PixelLayout& layout) {
    switch (colorId) {
        case kLayoutNv21:
        case kLayoutNv12:
            setPlanar(layout, colorId, 2, 2, 2, false);
            return true;
        case 0x70000004:
        case 0x70000005:
            setPlanar(layout, colorId, 2, 1, 2, false);
            return true;
        default:
            break;
    }
    // Only the two sampling digits and the bit for the chroma order may differ from the base id.
    if ((colorId & ~0x2ffu) != kColorYuvPlanar11) return false;

    const bool crFirst = colorId & 0x200;
    const int chromaX = static_cast<int>(colorId >> 4 & 15) + 1, chromaY = static_cast<int>(colorId & 15) + 1;
    uint32_t code = crFirst ? kLayoutAnyPlanarVu : kLayoutAnyPlanar;
    // Digits 0x11 mean chroma halved both ways and add 1, 0x10 means halved across only and adds
    // 3. Coarser sampling, such as 4 x 1, keeps the general code.
    if (chromaX <= 2 && chromaY <= 2) code += chromaX == 2 ? (chromaY == 2 ? 1 : 3) : (chromaY == 2 ? 2 : 4);
    setPlanar(layout, code, chromaX, chromaY, 1, crFirst);
    return true;
}

}  // namespace

bool describePixels(uint32_t colorId, PixelLayout& layout) {
    layout = {};
    layout.alphaAt = -1;
    layout.standard = kStudio601;
    const uint32_t family = colorFamily(colorId), size = colorId >> 24 & 15;
    if (family == kFamilyRgb || family == kFamilyRgbAlpha)
        return size >= 5 && size <= 7 && describeRgb(colorId, layout);
    if (family == kFamilyPalette) return describePalette(colorId, layout);

    layout.standard = kStandards[(colorId & kYuvRangeMask) >> 12];
    // Tested on the top byte alone, so the lower bits of a grey id affect nothing but its
    // standard.
    if (colorId >> 24 == 0x64) {
        layout.code = kLayoutGrey;
        layout.family = Family::Grey;
        layout.bits = 8;
        layout.components = 1;
        layout.step[0] = 1;
        setSampling(layout, 1, 1);
        return true;
    }
    // Without the range bits, one table row serves an arrangement under every standard.
    const uint32_t arrangement = colorId & ~kYuvRangeMask;
    return describePackedYuv(arrangement, layout) || describePlanarYuv(arrangement, layout);
}

}  // namespace postprocess
