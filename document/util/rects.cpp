/*
 * Moves rectangles and works out how a size fits into a box. Both forms of CalcFitInL end in
 * CalcFitInRatio, whose 0 means that there is nothing to fit.
 */
#include "document/util/rects.h"

#include <algorithm>

namespace ProjectEngine {

bool ZelOffsetDRect(tagDRECT* rect, double dx, double dy) {
    if (rect) RT::OffsetRect(*rect, dx, dy);
    return rect != nullptr;
}

double CalcFitInRatio(double boxWidth, double boxHeight, double width, double height) {
    constexpr double kNothing = 1e-6;
    // Written as a negated "all are larger" so that a NaN side ends here too.
    if (!(boxWidth > kNothing && boxHeight > kNothing && width > kNothing && height > kNothing)) return 0;
    // Box 100 x 50, size 200 x 200: 20000 >= 10000, so the height decides, 50 / 200 = 0.25.
    return boxWidth * height >= boxHeight * width ? boxHeight / height : boxWidth / width;
}

void CalcFitInL(const tagDSIZE& box, const tagDSIZE& size, __tag_size& out, double* ratio) {
    const double scale = CalcFitInRatio(box.cx, box.cy, size.cx, size.cy);
    if (ratio) *ratio = scale;
    if (scale == 0)
        out = {0, 0};
    else
        out = {std::max(1, toI32(scale * size.cx)), std::max(1, toI32(scale * size.cy))};
}

void CalcFitInL(const __tag_size& box, const __tag_size& size, __tag_size& out, double* ratio) {
    const auto inDoubles = [](const __tag_size& whole) { return tagDSIZE{1.0 * whole.cx, 1.0 * whole.cy}; };
    // The doubles choose the other overload; whole sizes would call this one again.
    CalcFitInL(inDoubles(box), inDoubles(size), out, ratio);
}

}  // namespace ProjectEngine
