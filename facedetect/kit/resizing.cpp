/*
 * Scales 8-bit pictures by nearest pixel, bilinear mixing or area means, in fixed point. The
 * nearest and bilinear functions turn a new index into a source position through nearest or
 * Between, which hold it inside the picture, so that edge pixels repeat. zfResize_area_rect adds
 * up the pixels themselves, while zfResize_area reads four points of an integral image that must
 * already be filled.
 */
#include "facedetect/kit/resizing.h"

#include <algorithm>
#include <cmath>
#include <cstring>

namespace {

// Index 3 at a step of 1536 gives (512 + 4608) >> 10 = 5. Only the upper end is limited, so index
// and step must not be negative.
int32_t nearest(int32_t index, int32_t step, int32_t size) {
    return static_cast<int32_t>(std::min<int64_t>((512 + int64_t{index} * step) >> 10, size - 1));
}

// How much of each of two neighbouring pixels, in 1/65536.
struct Between {
    int32_t first, second, weight;
    Between(int32_t index, int64_t step, int32_t size) {
        // Pixel centres are lined up: at a step of 2 pixels, index 0 falls at 1 - 0.5 = 0.5,
        // halfway between pixels 0 and 1. When enlarging, the first position would be negative,
        // and the clamp holds it at the edge.
        const int64_t position = std::clamp<int64_t>((step >> 1) - 0x8000 + index * step, 0, int64_t{size - 1} << 16);
        first = static_cast<int32_t>(position >> 16);
        second = std::min(first + 1, size - 1);
        weight = static_cast<int32_t>(position & 0xFFFF);
    }
    int32_t of(int32_t a, int32_t b) const { return ((a << 16) + weight * (b - a)) >> 16; }
};

}  // namespace

void B8G8R8ToYUV420_Bistretch(const uint8_t* source, int32_t sourcePitch, int32_t sourceWidth, int32_t sourceHeight,
                              const ZFPlanes* planes, int32_t width, int32_t height) {
    // The new width and height are divisors, so neither may be zero.
    const int64_t stepX = (int64_t{sourceWidth} << 16) / width, stepY = (int64_t{sourceHeight} << 16) / height;
    for (int32_t y = 0; y < height; ++y) {
        const Between row(y, stepY, sourceHeight);
        const uint8_t* above = source + static_cast<ptrdiff_t>(row.first) * sourcePitch;
        const uint8_t* below = source + static_cast<ptrdiff_t>(row.second) * sourcePitch;
        for (int32_t x = 0; x < width; ++x) {
            const Between column(x, stepX, sourceWidth);
            const auto channel = [&](int32_t which) {
                const int32_t left = 3 * column.first + which, right = 3 * column.second + which;
                return row.of(column.of(above[left], above[right]), column.of(below[left], below[right]));
            };
            // The weights add up to 1024, so grey keeps its value and white stays at 255.
            const int32_t b = channel(0), g = channel(1), r = channel(2), luma = (117 * b + 601 * g + 306 * r) >> 10;
            const auto chroma = [luma](int32_t colour, int32_t factor) {
                // 0x20000 is 128 in 1/1024, the result for grey, where colour equals luma. Pure
                // blue has luma 29 and gives (226 * 578 + 0x20000) >> 10 = 255.
                return static_cast<uint8_t>(std::clamp(((colour - luma) * factor + 0x20000) >> 10, 0, 255));
            };
            planes->y[static_cast<ptrdiff_t>(y) * planes->yPitch + x] = static_cast<uint8_t>(luma);
            // Chroma comes from the upper left pixel of each 2 x 2 block, not from their mean. Odd
            // sizes need chroma planes rounded up.
            if (x % 2 || y % 2) continue;
            planes->u[static_cast<ptrdiff_t>(y / 2) * planes->uPitch + x / 2] = chroma(b, 578);
            planes->v[static_cast<ptrdiff_t>(y / 2) * planes->vPitch + x / 2] = chroma(r, 730);
        }
    }
}

void NNResize_fixZoomLevel(uint8_t* destination, int32_t destinationPitch, int32_t width, int32_t height,
                           const uint8_t* source, int32_t sourcePitch, int32_t sourceWidth, int32_t sourceHeight,
                           int32_t step) {
    for (int32_t y = 0; y < height; ++y, destination += destinationPitch) {
        const uint8_t* row = source + static_cast<ptrdiff_t>(nearest(y, step, sourceHeight)) * sourcePitch;
        for (int32_t x = 0; x < width; ++x) destination[x] = row[nearest(x, step, sourceWidth)];
    }
}

void ZoomFDYUV_YUV422(const ZFPlanes* planes, int32_t width, int32_t height, const uint8_t* source, int32_t sourcePitch,
                      int32_t sourceWidth, int32_t sourceHeight, int32_t step) {
    for (int32_t y = 0; y < height; ++y) {
        const uint8_t* row = source + static_cast<ptrdiff_t>(nearest(y, step, sourceHeight)) * sourcePitch;
        for (int32_t x = 0; x < width; ++x) {
            // Two pixels share four bytes: pixel 5 has its Y at byte 10, and its group starts at
            // 8, with U at 9 and V at 11.
            const int32_t from = nearest(x, step, sourceWidth), group = from / 2 * 4;
            planes->y[static_cast<ptrdiff_t>(y) * planes->yPitch + x] = row[2 * from];
            if (x % 2) continue;
            planes->u[static_cast<ptrdiff_t>(y) * planes->uPitch + x / 2] = row[group + 1];
            planes->v[static_cast<ptrdiff_t>(y) * planes->vPitch + x / 2] = row[group + 3];
        }
    }
}

void zfResize_area_rect(uint8_t* destination, int32_t destinationPitch, int32_t width, int32_t height,
                        const uint8_t* source, int32_t sourcePitch, int32_t sourceWidth, int32_t sourceHeight,
                        float factor, int32_t centreX, int32_t centreY) {
    const auto step = static_cast<int64_t>(std::max(factor, 1.f) * 65536.0 + 0.5);
    // The new picture is centred on the given point: 4 pixels of factor 2 around 10 cover 6 to 14.
    const int64_t left = (int64_t{centreX} << 16) - width * step / 2,
                  top = (int64_t{centreY} << 16) - height * step / 2;
    // The part of a pixel that lies between two positions, in 1/256.
    const auto covered = [](int64_t pixel, int64_t from, int64_t to) {
        return (std::min((pixel + 1) << 16, to) - std::max(pixel << 16, from)) >> 8;
    };
    for (int32_t y = 0; y < height; ++y, destination += destinationPitch)
        for (int32_t x = 0; x < width; ++x) {
            const int64_t x0 = left + x * step, x1 = x0 + step, y0 = top + y * step, y1 = y0 + step;
            int64_t sum = 0, area = 0;
            for (int64_t row = y0 >> 16; row << 16 < y1; ++row)
                for (int64_t column = x0 >> 16; column << 16 < x1; ++column) {
                    const int64_t share = covered(column, x0, x1) * covered(row, y0, y1);
                    // Area outside the source counts with the nearest edge pixel.
                    const int64_t inRow = std::clamp<int64_t>(row, 0, sourceHeight - 1);
                    sum += share * source[inRow * sourcePitch + std::clamp<int64_t>(column, 0, sourceWidth - 1)];
                    area += share;
                }
            destination[x] = static_cast<uint8_t>(sum / std::max<int64_t>(area, 1));
        }
}

void zfResize_area(int32_t* work, const ZFImage* source, const ZFImage* destination, const ZFImage* integral,
                   int32_t sourceSize, int32_t sourceRows, int32_t width, int32_t height) {
    const double factor = static_cast<double>(sourceSize) / width;
    // At equal widths rows are copied, and none past the smaller of the two heights is written.
    if (std::abs(factor - 1) < 1e-5) {
        for (int32_t y = 0; y < std::min(sourceRows, height); ++y)
            std::memcpy(destination->row(y), source->row(y), static_cast<size_t>(width));
        return;
    }
    const int32_t longer = std::max(width, height);
    int32_t *whole = work, *part = work + longer + 1;
    for (int32_t i = 0; i <= longer; ++i) {
        whole[i] = static_cast<int32_t>(i * factor);
        // At a factor of 1.5, i = 3 lies at 4.5, which gives whole 4 and part 64.
        part[i] = static_cast<int32_t>((i * factor - whole[i]) * 128);
    }
    // The integral image between its elements, in 1/128 both ways.
    const auto at = [&](int32_t x, int32_t y) {
        const int32_t column = std::min(whole[x], integral->width - 1),
                      next = std::min(column + 1, integral->width - 1);
        const int32_t row = std::min(whole[y], integral->height - 1);
        const auto* above = integral->row<const int32_t>(row);
        const auto* below = integral->row<const int32_t>(std::min(row + 1, integral->height - 1));
        const auto mix = [&](const int32_t* line) {
            return int64_t{line[column]} * (128 - part[x]) + int64_t{line[next]} * part[x];
        };
        return mix(above) * (128 - part[y]) + mix(below) * part[y];
    };
    const auto weight = static_cast<int64_t>(std::round(65536 / (factor * factor)));
    for (int32_t y = 0; y < height; ++y)
        for (int32_t x = 0; x < width; ++x) {
            const int64_t area = at(x, y) - at(x + 1, y) - at(x, y + 1) + at(x + 1, y + 1);
            // The area is in 1/16384 and the weight in 1/65536, so 30 bits are dropped, some
            // before the product to keep it small. At factor 2, four pixels of 100 give 6553600;
            // 819200 * 16384 >> 11 is 6553600 again, and >> 16 leaves 100.
            const int64_t mean = (((area >> 3) * weight) >> 11) >> 16;
            // The rounded weight can exceed the true one: at a factor of 100 it is 7 for 6.55, and
            // white would pass 255.
            destination->row(y)[x] = static_cast<uint8_t>(std::clamp<int64_t>(mean, 0, 255));
        }
}
