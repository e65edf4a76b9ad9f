/*
 * Handles the border, bounds and gestures of the shape that cuts a layer. The stored matrix leaves
 * the border out; outerMatrix adds it for the twin and for most bounds, while GetExtInfo also adds
 * the feather. Changes of placement and border pass through TransformUpdated, which brings the
 * twin up to date, marks the owner dirty and lets the object react, in that order.
 */
#include "document/content/mask.h"

#include <cmath>
#include <utility>

#include "document/node/object.h"
#include "document/placement/gestures.h"

namespace ProjectEngine {

void CPEMaskLF::updateTwin() {
    if (!renderTwin()) return;
    renderTwin()->SetBorder(GetBorder());
    setTwinMatrix(renderTwin(), outerMatrix().value_or(defTMap));
}

void CPEMaskLF::TransformUpdated() {
    updateTwin();
    dirtyOwner(kDirtyMaskPlacement);
    if (owner()) owner()->maskChanged();
}

void CPEMaskLF::PostSetFSRef() { dirtyOwner(kDirtyMaskContent); }

// --- Border and feather

bool CPEMaskLF::SetBorder(double width) {
    // The test for a finite width also keeps NaN out, which the comparison with 0 would let
    // through.
    if (IsLocked() || !SupportTransExt() || !std::isfinite(width) || width < 0) return false;
    if (std::exchange(m_values.border, width) != width) TransformUpdated();
    return true;
}

std::optional<Matrix> CPEMaskLF::outerMatrix() {
    const auto m = GetTransform();
    if (!m || GetBorder() <= kNextToNothing) return m;
    tagTransInfo parts = partsOf(*m);
    // The border is added once to the whole extent, so half of it lies on each side: 100 by 60
    // with a border of 10 becomes 110 by 70 about the same centre.
    parts.rx += GetBorder();
    parts.ry += GetBorder();
    return matrixOf(parts);
}

bool CPEMaskLF::GetExtInfo(tagTransInfo* info) {
    constexpr double kFringePerFeather = 5;
    if (!GetInfo(info)) return false;
    // This too is for the whole extent: border 4 and feather 2 add 14 to the width and to the
    // height.
    const double fringe = (IsBorder() ? GetBorder() : 0) + kFringePerFeather * GetFeather();
    info->rx += fringe;
    info->ry += fringe;
    return true;
}

bool CPEMaskLF::frameAround(__tag_size* size) {
    tagTransInfo extent;
    if (!size || !GetExtInfo(&extent)) return false;
    // Splitting a turned matrix may give a whole number plus a rounding error.
    *size = {toI32(std::ceil(extent.rx - kNextToNothing)), toI32(std::ceil(extent.ry - kNextToNothing))};
    return true;
}

// --- Bounds

std::optional<tagDRECT> CPEMaskLF::CalcSelfDBounds() {
    const auto m = outerMatrix();
    return m ? std::optional(boundsOf(*m)) : std::nullopt;
}

bool CPEMaskLF::GetMaskDBounds(tagDRECT* bounds) {
    const auto m = outerMatrix();
    return m && (owner() || !SupportTransExt()) && CalcDRectBounds(bounds, *m * objectMatrix(false));
}

bool CPEMaskLF::GetDspCoreBounds(__tag_rect* bounds) {
    const auto m = GetRTTransform(true);
    return m && CalcRectBounds(bounds, *m);
}

// The drawn kinds answer with their present matrix, whatever the size.
std::optional<tagDRECT> CPEMaskLF::GetMaskDBoundsBySize(const tagPELayoutInfo& at) {
    const auto m = SupportTransExt() ? GetTransform() : GetTransformBySize(at);
    return m ? std::optional(boundsOf(*m * objectMatrixAt(at))) : std::nullopt;
}

bool CPEMaskLF::GetDspBounds(__tag_rect* bounds) {
    if (!bounds || !renderTwin()) return false;
    *bounds = {};
    // A twin with nothing valid to draw gives an empty rectangle and true.
    return !renderTwin()->IsValid() || boundsOnDisplay(bounds);
}

bool CPEMaskLF::IsContainPt(tagPOINT point) {
    const auto box = CalcSelfDBounds();
    if (!owner() || !box || !renderTwin() || !renderTwin()->IsValid()) return false;
    // Not cut to the display: a page without its bleed is drawn larger than that, and the point has moved with it.
    __tag_rect drawn;
    if (renderTwin()->GetBoundingBox(&drawn) != kOk || !Zel_PtInRect(&drawn, point)) return false;
    double x = point.x, y = point.y;
    CalcOrigin(x, y, objectMatrix(true));
    // The point is now in the object's space, like the box. Left and top edges belong to the box,
    // right and bottom ones do not, so boxes that touch do not share a point.
    return x >= box->left && x < box->right && y >= box->top && y < box->bottom;
}

// --- Gestures

bool CPEMaskLF::ZoomByPri(double factor) {
    return SetTransformPri(zoomedBy(factor, centerOf(GetTransform().value_or(defTMap))));
}

bool CPEMaskLF::RotatePri(int32_t degrees) {
    const auto m = GetTransform();
    if (!owner() || !m) return false;
    tagDPOINT pivot = centerOf(*m);
    if (GetOperateStyle() == kAboutFreePoint) {
        pivot = GetOperateFreePoint();
        // The mask's matrix leads into the object's space, so the free point must be brought there
        // first.
        CalcOrigin(pivot.x, pivot.y, objectMatrixAt(GetLayoutInfo()));
    }
    // The turn stands on the right and so acts after the mask's own matrix, in the object's space.
    return SetTransformPri(*m * about(pivot, turning(degrees)));
}

}  // namespace ProjectEngine
