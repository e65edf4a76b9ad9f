/*
 * Shrinks a picture by whole factors, averaging blocks of pixels, before it is sampled at its
 * final size. The factors are chosen from the real and the shown size; two methods then translate
 * rectangles between the picture and its squeezed form, and the squeezing itself adds up one row
 * of blocks at a time.
 */
#include "render/pixels/squeeze.h"

#include <vector>

namespace DozezUveraEngine {
namespace {

// 4096 x 4096 x 255 is 4278190080, just below 2 to the power of 32.
constexpr int32_t kMost = 4096;  // in both directions, their sum still fits into 32 bits

template <int Bytes>
void addRow(uint32_t* __restrict sums, const uint8_t* row, int32_t width, int32_t across) {
    for (int32_t x = 0; x < width; x += across, sums += Bytes)
        for (int32_t i = x; i < std::min(x + across, width); ++i)
            for (int c = 0; c < Bytes; ++c) sums[c] += row[i * Bytes + c];
}

}  // namespace

Squeeze Squeeze::forSampling(double width, double height, double shownWidth, double shownHeight) {
    // Sampling is at its best with about half as many pixels again as are shown.
    const auto factor = [](double side, double shown) { return std::clamp(toI32(side / shown / 1.6 + 0.5), 1, kMost); };
    return {factor(width, shownWidth), factor(height, shownHeight)};
}

__tag_rect Squeeze::resultOf(const __tag_rect& part) const {
    // The far edges round up, so a block that is only partly filled counts: 10 pixels by 4 make 3
    // blocks. The part must not be empty.
    return {part.left / across, part.top / down, (part.right - 1) / across + 1, (part.bottom - 1) / down + 1};
}

__tag_rect Squeeze::sourceOf(const __tag_rect& part, __tag_size picture) const {
    return intersect({part.left * across, part.top * down, part.right * across, part.bottom * down}, rectOf(picture));
}

// The source has to begin on a block's edge, as the rectangles from sourceOf do, because rows are
// found by multiplying back.
void squeeze(const Patch& to, const Patch& from, Squeeze by) {
    const int32_t bytes = bytesPerPixel(from.colorId), width = from.width();
    const auto add = bytes == 1 ? addRow<1> : bytes == 3 ? addRow<3> : addRow<4>;
    const __tag_rect place = by.resultOf(from.place);
    std::vector<uint32_t> sums(size_t(widthOf(place)) * bytes);
    for (int32_t y = place.top; y < place.bottom; ++y) {
        const int32_t top = y * by.down, bottom = std::min(top + by.down, from.place.bottom);
        std::ranges::fill(sums, 0);
        for (int32_t row = top; row < bottom; ++row) add(sums.data(), from.row(row), width, by.across);
        uint8_t* const out = to.pixel(place.left, y);
        for (int32_t x = 0; x < widthOf(place); ++x) {
            // Blocks at the right and bottom edges may be smaller, so they are divided by the
            // pixels they really have: 10 columns by 4 count 4, 4 and 2.
            const uint32_t pixels = (bottom - top) * std::min(by.across, width - x * by.across);
            for (int32_t i = x * bytes; i < (x + 1) * bytes; ++i)
                out[i] = static_cast<uint8_t>((sums[i] + pixels / 2) / pixels);
        }
    }
}

}  // namespace DozezUveraEngine
