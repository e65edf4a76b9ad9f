#pragma once

#include <algorithm>
#include <cstdint>

#include "imagelib/effects/mip.h"
#include "imagelib/pixels/color_id.h"

// How an effect sees the pixels of a colour id.
namespace effects {

using PixelLayout = MIPPixelInfo;

inline constexpr uint32_t kKindRgb = 1;
inline constexpr uint32_t kKindGray = 0x20;
inline constexpr uint32_t kKindSemiPlanar = 0x30;
inline constexpr uint32_t kKindPackedYuv = 0x42;  // all others are planar YUV

// NV21 as the engine names it.
inline constexpr uint32_t kColorNv21Inside = 0x70020011;

inline bool isRgb(const PixelLayout& layout) { return layout.layoutKind == kKindRgb; }
inline bool isGray(const PixelLayout& layout) { return layout.layoutKind == kKindGray; }
inline bool hasColors(const PixelLayout& layout) { return !isGray(layout); }
inline bool isRgbOrGray(const PixelLayout& layout) { return isRgb(layout) || isGray(layout); }
inline bool isSemiPlanar(const PixelLayout& layout) { return layout.layoutKind == kKindSemiPlanar; }
inline bool isPackedYuv(const PixelLayout& layout) { return layout.layoutKind == kKindPackedYuv; }
inline bool isPlanar(const PixelLayout& layout) { return layout.planeCount == 3 && !isSemiPlanar(layout); }

// Three or four bytes in the two common orders, blue first or red first.
inline bool is24Bit(const PixelLayout& layout) {
    return layout.colorId == kColorBgr24 || layout.colorId == kColorRgb24;
}
inline bool is32Bit(const PixelLayout& layout) {
    return layout.colorId == kColorBgra32 || layout.colorId == kColorRgba32;
}
inline bool hasRgbBytes(const PixelLayout& layout) { return is24Bit(layout) || is32Bit(layout); }
inline bool is565(const PixelLayout& layout) {
    return layout.colorId == kColorRgb565 || layout.colorId == kColorBgr565;
}

// What many newer effects take: 24 bits, NV21 and planar 4:2:0. Some were never made for JPEG's own YUV.
inline bool isCameraLayout(const PixelLayout& layout) {
    return is24Bit(layout) || isSemiPlanar(layout) || layout.colorId == kColorYuvPlanar22;
}
inline bool isPhotoLayout(const PixelLayout& layout) {
    return isCameraLayout(layout) || layout.colorId == (kColorYuvPlanar22 | kYuvBt601Full);
}

// All samples are whole bytes.
inline bool hasByteSamples(const PixelLayout& layout) {
    return !isRgb(layout) ||
           (layout.componentSize[0] == 8 && layout.componentSize[1] == 8 && layout.componentSize[2] == 8);
}

// Which byte of a 32-bit pixel lies beside three colours of one byte each.
inline size_t alphaByte(const PixelLayout& layout) {
    return static_cast<size_t>(48 - layout.componentShift[0] - layout.componentShift[1] - layout.componentShift[2]) / 8;
}

// Equal bytes mean the same in both, but for the YUV standard.
bool haveSameSamples(const PixelLayout& a, const PixelLayout& b);

// The smallest piece of a plane that stands for whole pixels: so many of them, in so many bytes.
struct Cell {
    int32_t across = 1, down = 1, bytes = 0;

    int32_t firstRow(int32_t y) const { return y / down; }
    int32_t endRow(int32_t bottom) const { return bottom / down + (bottom % down != 0); }
    int32_t firstColumn(int32_t x) const { return x / across; }
    int32_t endColumn(int32_t right) const { return right / across + (right % across != 0); }
    // The last pixel of a row or column of cells that lies before the border.
    int32_t lastY(int32_t row, int32_t bottom) const { return last(row, down, bottom); }
    int32_t lastX(int32_t column, int32_t right) const { return last(column, across, right); }

private:
    static int32_t last(int32_t cell, int32_t size, int32_t end) {
        return static_cast<int32_t>(std::min<int64_t>((int64_t{cell} + 1) * size, end)) - 1;
    }
};
// 0 bytes where a plane has no memory of its own. The pairs of semi-planar pictures belong to plane 2, which begins
// first; plane 1 points one byte into it.
Cell cellOf(const PixelLayout& layout, int plane);

}  // namespace effects
