#pragma once

// What a finger does to the matrix of an object, a layer or a mask.

#include <optional>

#include "document/matrix.h"

namespace ProjectEngine {

// The change, with the pivot staying where it is.
inline Matrix about(tagDPOINT pivot, const Matrix& change) {
    return translation(-pivot.x, -pivot.y) * change * translation(pivot.x, pivot.y);
}

// A change that is given in the space that `outer` leads into. Nothing when there is no way back from there.
std::optional<Matrix> changedIn(const Matrix& m, const Matrix& outer, const Matrix& change);

// The zoom of every style but kAboutCenter, in the space of the bounds and the free point.
Matrix zoomByStyle(PEOperateStyle style, double factor, const tagDRECT& bounds, tagDPOINT freePoint);

// Whether a zoom by this factor is one at all.
inline bool isZoomFactor(double factor) { return factor > kNextToNothing && factor != 1; }

}  // namespace ProjectEngine
