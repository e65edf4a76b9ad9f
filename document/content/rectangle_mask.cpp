/*
 * Stores the two corner radii of a rectangle as given and works out anew, whenever updateTwin
 * runs, the pair that fits for drawing.
 */
#include "document/content/rectangle_mask.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace ProjectEngine {

CPERectangleMask::CPERectangleMask(CPEContext* context)
    : CPEMaskLF(context), m_twin(makeTwin(PAE::PA_RectangleMaskCreate, renderContext())) {}

CPERectangleMask::CPERectangleMask(const CPERectangleMask& other)
    : CPEMaskLF(other), m_values(other.m_values), m_twin(makeTwin(PAE::PA_RectangleMaskCopy, other.m_twin.get())) {}

bool CPERectangleMask::GetRoundRectDx(double* radius) const {
    if (radius) *radius = m_values.radiusX;
    return radius != nullptr;
}

bool CPERectangleMask::GetRoundRectDy(double* radius) const {
    if (radius) *radius = m_values.radiusY;
    return radius != nullptr;
}

bool CPERectangleMask::setRadius(double& stored, double radius) {
    if (IsLocked()) return false;
    // The exchange writes at once, so the range test has to stand before it. A NaN, infinite or
    // negative radius changes nothing, and an equal one sets off no update.
    if (std::isfinite(radius) && radius >= 0 && std::exchange(stored, radius) != radius) TransformUpdated();
    return true;
}

// Both radii shrink by one factor, which keeps the shape of the corners.
void CPERectangleMask::updateTwin() {
    CPEMaskLF::updateTwin();
    if (!m_twin) return;
    const double x = std::max(m_values.radiusX, 0.0), y = std::max(m_values.radiusY, 0.0);
    // With rx 100, ry 60 and radii of 40 and 60, the width allows a factor of 1 and the height 60
    // / 120, so 20 and 30 are drawn.
    double factor = 1;
    if (x > 0 || y > 0) {
        const tagTransInfo parts = partsOf(GetTransform().value_or(defTMap));
        if (x > 0) factor = std::min(factor, parts.rx / (2 * x));
        if (y > 0) factor = std::min(factor, parts.ry / (2 * y));
    }
    m_twin->SetCornerRadius(factor * x, factor * y);
}

}  // namespace ProjectEngine
