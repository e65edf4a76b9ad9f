/*
 * Knows how the planes of each colour id relate in size, and mends the last column and row of a
 * decoded picture. The chrominance factors are the base of both: the layout divides the luminance
 * pitch and height by them, and the mending uses them to find the last chrominance sample.
 * Everything works in place on the caller's planes and keeps no state.
 */
#include "imagelib/jpeg/component/edges.h"

#include <cstring>

#include "imagelib/pixels/color_id.h"

namespace jpeg {

namespace {

int32_t divideUp(int32_t a, int32_t b) { return (a + b - 1) / b; }

// Column 0 has no neighbour to the left and is left alone.
void repeatColumn(uint8_t* plane, int32_t pitch, int32_t column, int32_t rows) {
    if (column < 1) return;
    for (int32_t y = 0; y < rows; ++y, plane += pitch) plane[column] = plane[column - 1];
}

void repeatRow(uint8_t* plane, int32_t pitch, int32_t row, int32_t width) {
    if (row < 1) return;
    // Widened before multiplying, as row times pitch can exceed 32 bits in a large picture.
    uint8_t* to = plane + static_cast<ptrdiff_t>(row) * pitch;
    std::memcpy(to, to - pitch, static_cast<size_t>(width));
}

}  // namespace

JpgSize chromaFactors(uint32_t colorId) {
    switch (colorId) {
        case kOldYuvPlanar22:
            return {2, 2};
        case kOldYuvPlanar12:
            return {1, 2};
        case kOldYuvPlanar21:
            return {2, 1};
        case kOldYuvPlanar41:
            return {4, 1};
        case kOldYuvPlanar14:
        case kColorYuvPlanar14:
            return {1, 4};
        case kColorYuvPlanar24:
            return {2, 4};
        case kColorYuvPlanar31:
            return {3, 1};
        default:
            // Ids without halved chrominance and unknown ones get 1 by 1, so callers can divide by
            // the factors without a check.
            return {1, 1};
    }
}

PlaneLayout planeLayout(uint32_t colorId, int64_t width, int64_t height) {
    if (colorId == kOldBgr24) return {{width * 3 * height, 0, 0}, {width * 3, 0, 0}};
    const JpgSize factors = chromaFactors(colorId);
    // The pitch is a multiple of 4, and that of the chrominance comes from it and not from the
    // width. At 4:2:0 a width of 18 gives 20 and 10, where the width alone would give 9.
    const int64_t pitch = (width + 3) / 4 * 4;
    const int64_t chromaPitch = (pitch + factors.width - 1) / factors.width;
    const int64_t chromaSize = chromaPitch * ((height + factors.height - 1) / factors.height);
    return {{pitch * height, chromaSize, chromaSize}, {pitch, chromaPitch, chromaPitch}};
}

void touchUpEdges(const DecodedPlanes& picture) {
    const int32_t width = picture.size.cx, height = picture.size.cy;
    const JpgSize factors = chromaFactors(picture.colorId);
    const bool common = picture.colorId == kOldYuvPlanar22 || picture.colorId == kOldYuvPlanar11 ||
                        picture.colorId == kOldYuvPlanar21 || picture.colorId == kOldYuvPlanar12;
    const bool halved = common && picture.colorId != kOldYuvPlanar11;
    // Rounded down: 9 lines at 4:2:0 give 4. The fifth row is later copied whole from the fourth,
    // mended column included, which is why columns come before rows.
    const int32_t chromaRows = picture.lines / factors.height;
    const auto repeatChromaColumn = [&](int32_t column) {
        for (int i = 1; i < 3; ++i) repeatColumn(picture.planes[i], picture.pitches[i], column, chromaRows);
    };
    const auto repeatLastChromaRow = [&] {
        const int32_t last = divideUp(height, factors.height) - 1;
        for (int i = 1; i < 3; ++i)
            repeatRow(picture.planes[i], picture.pitches[i], last, divideUp(width, factors.width));
    };

    // A cut-off column concerns luminance too. At 4:2:0 a width of 9 mends column 8 there and
    // column 4 in the chrominance.
    if (picture.cutRight && width > 1) {
        repeatColumn(picture.planes[0], picture.pitches[0], width - 1, picture.lines);
        if (common) repeatChromaColumn((width - 1) / factors.width);
    } else if (halved && width % 2 && width > 1) {
        repeatChromaColumn(width / factors.width);
    } else if (picture.colorId == kOldYuvPlanar41 && width % 4 && width > 4) {
        repeatChromaColumn(width / 4);
    }

    if (picture.cutBottom && height > 1) {
        repeatRow(picture.planes[0], picture.pitches[0], height - 1, width);
        if (common) repeatLastChromaRow();
    } else if (halved && height % 2) {
        repeatLastChromaRow();
    } else if (picture.colorId == kColorYuvPlanar31 && width % 3) {
        repeatChromaColumn(width / 3);
    }
}

}  // namespace jpeg
