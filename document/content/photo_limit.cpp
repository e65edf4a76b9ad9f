#include "document/content/photo_limit.h"

#include <algorithm>
#include <cmath>

namespace ProjectEngine {
namespace {

// In photo pixels. Without it, a photo that was corrected would be corrected again for its rounding errors.
constexpr double kSlack = 1e-9;

tagDPOINT directionThrough(tagDPOINT direction, const Matrix& m) {
    return {direction.x * m[0][0] + direction.y * m[1][0], direction.x * m[0][1] + direction.y * m[1][1]};
}

// How far the mask sticks out on one axis.
double overshoot(double low, double high, double side) {
    if (low < -kSlack) return low;
    return high > side + kSlack ? high - side : 0;
}

// How much of a move on one axis leaves the mask inside.
double permitted(double wanted, double low, double high, double side) {
    const double cut = std::clamp(wanted, std::min(high - side, 0.0), std::max(low, 0.0));
    return std::abs(cut) < kNextToNothing ? 0 : cut;
}

double shareOf(double permitted, double wanted) { return std::abs(wanted) < kNextToNothing ? 1 : permitted / wanted; }

}  // namespace

std::optional<tagDRECT> CImageLimit::CalcMaskBounds(const Matrix& photo) const {
    const auto toPixels = inverseOf(pixelsToUnitSquare(m_photo) * photo);
    return toPixels ? std::optional(boundsOf(m_mask * *toPixels)) : std::nullopt;
}

Matrix CImageLimit::movedByPixels(const Matrix& photo, tagDPOINT pixels) const {
    const tagDPOINT offset = directionThrough(pixels, pixelsToUnitSquare(m_photo) * photo);
    return photo * translation(offset.x, offset.y);
}

Matrix CImageLimit::DoLimit(Matrix photo) const {
    auto mask = CalcMaskBounds(photo);
    if (!mask) return photo;
    const double width = mask->right - mask->left, height = mask->bottom - mask->top;
    if (width > m_photo.cx + kSlack || height > m_photo.cy + kSlack) {
        const double zoom = std::max(width / m_photo.cx, height / m_photo.cy);
        photo = photo * scaling(zoom, zoom);
        mask = CalcMaskBounds(photo);
        if (!mask) return photo;
    }
    return movedByPixels(
        photo, {overshoot(mask->left, mask->right, m_photo.cx), overshoot(mask->top, mask->bottom, m_photo.cy)});
}

std::optional<Matrix> CImageLimit::DoPanLimit(const Matrix& photo, const Matrix& objectToDisplay, tagPOINT drag) const {
    const auto mask = CalcMaskBounds(photo);
    const auto toPixels = inverseOf(pixelsToUnitSquare(m_photo) * photo * objectToDisplay);
    if (!mask || !toPixels) return std::nullopt;
    const tagDPOINT wanted = directionThrough({static_cast<double>(drag.x), static_cast<double>(drag.y)}, *toPixels);
    tagDPOINT move{permitted(wanted.x, mask->left, mask->right, m_photo.cx),
                   permitted(wanted.y, mask->top, mask->bottom, m_photo.cy)};
    // A drag along one axis of the page keeps its direction; any other slides along the edge.
    if (drag.x == 0 || drag.y == 0) {
        const double share = std::min(shareOf(move.x, wanted.x), shareOf(move.y, wanted.y));
        move = {move.x == 0 ? 0 : share * wanted.x, move.y == 0 ? 0 : share * wanted.y};
    }
    return movedByPixels(photo, move);
}

}  // namespace ProjectEngine
