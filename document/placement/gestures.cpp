/*
 * Builds the matrices behind moves, turns and zooms. Points are rows, so the leftmost factor of a
 * product acts first.
 */
#include "document/placement/gestures.h"

namespace ProjectEngine {

// Goes out through outer, applies the change there and comes back. If outer doubles everything, a
// move by 10 out there becomes a move by 5 in the space that m leads into.
std::optional<Matrix> changedIn(const Matrix& m, const Matrix& outer, const Matrix& change) {
    const auto back = inverseOf(outer);
    if (!back) return std::nullopt;
    return m * outer * change * *back;
}

Matrix zoomByStyle(PEOperateStyle style, double factor, const tagDRECT& bounds, tagDPOINT freePoint) {
    const Matrix both = scaling(factor, factor), wider = scaling(factor, 1), higher = scaling(1, factor);
    switch (style) {
        case kAboutLeftTop:
            return about({bounds.left, bounds.top}, both);
        case kAboutRightTop:
            return about({bounds.right, bounds.top}, both);
        case kAboutRightBottom:
            return about({bounds.right, bounds.bottom}, both);
        case kAboutLeftBottom:
            return about({bounds.left, bounds.bottom}, both);
        // An edge fixes one axis only. The other is scaled by 1, so the 0 for its pivot has no
        // effect.
        case kAboutLeftEdge:
            return about({bounds.left, 0}, wider);
        case kAboutTopEdge:
            return about({0, bounds.top}, higher);
        case kAboutRightEdge:
            return about({bounds.right, 0}, wider);
        case kAboutBottomEdge:
            return about({0, bounds.bottom}, higher);
        case kAboutFreePoint:
            return about(freePoint, both);
        default:
            return both;
    }
}

}  // namespace ProjectEngine
