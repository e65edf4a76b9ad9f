/*
 * Gives the coverage of a text moved by its shadow's offset and blurred. The text is first covered
 * in an area grown by the blur radius on every side, then averaged in place along each row and
 * after that along each column. The margin lets ink from outside the region spread into it.
 */
#include "textengine/shadow.h"

#include <cmath>

namespace TextEngine {
namespace {

constexpr double kLargestRadius = 1000;

// The box stands upright in the target. This is the largest that stays within `blur` along both axes of the text.
int32_t radiusOf(double blur, const Transform& m) {
    // The inverse matrix carries the box back to the text, where its longer reach decides: at
    // scale 2, a blur of 4 gives 4 * 4 / 2 = 8 pixels.
    const double reach = std::max(std::abs(m.d) + std::abs(m.c), std::abs(m.b) + std::abs(m.a));
    return toI32(std::min(blur * std::abs(m.a * m.d - m.b * m.c) / reach, kLargestRadius));
}

// Beyond its ends a line is empty.
void blurLine(uint8_t* first, size_t step, int32_t count, int32_t radius, std::vector<uint32_t>& sums) {
    sums.assign(1, 0);
    for (int32_t i = 0; i < count; ++i) sums.push_back(sums.back() + first[i * step]);
    for (int32_t i = 0; i < count; ++i) {
        // The sums hold the old samples, so overwriting the line does no harm: 0, 255, 0 at radius
        // 1 become 85 each.
        const uint32_t sum = sums[std::min(i + radius + 1, count)] - sums[std::max(i - radius, 0)];
        first[i * step] = uint8_t((sum + radius) / (2 * radius + 1));
    }
}

}  // namespace

Result coverShadow(Placement text, const Shadow& shadow, const __tag_rect& region, Coverage& coverage) {
    const int32_t radius = radiusOf(shadow.blur, text.transform);
    const auto beyond = [&](int32_t edge, int side) { return toI32(double(edge) + side * radius); };
    text.offset = {shadow.offsetX, shadow.offsetY};
    ZEL_TRY(cover(text,
                  {beyond(region.left, -1), beyond(region.top, -1), beyond(region.right, 1), beyond(region.bottom, 1)},
                  coverage));
    const __tag_rect& area = coverage.area();
    if (radius == 0) return kOk;
    std::vector<uint32_t> sums;
    for (int32_t y = area.top; y < area.bottom; ++y) blurLine(coverage.row(y), 1, widthOf(area), radius, sums);
    for (int32_t x = 0; x < widthOf(area); ++x)
        blurLine(coverage.row(area.top) + x, widthOf(area), heightOf(area), radius, sums);
    return kOk;
}

}  // namespace TextEngine
