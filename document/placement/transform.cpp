/*
 * Keeps the placement of something on a page: one present matrix, and lists with a matrix for each
 * design size. Edits check locks and permissions first, then reach the Pri methods.
 * SetTransformPri writes both the list and the present matrix, and UpdateTranform announces a
 * change through TransformUpdated. When the page changes size, SetLayoutSize takes the present
 * matrix from the lists again.
 */
#include "document/placement/transform.h"

#include "document/node/page.h"
#include "document/placement/gestures.h"

namespace ProjectEngine {

// Without a page the result has no area and the fixed mode, so callers leave the lists alone.
tagPELayoutInfo CPETransform::GetLayoutInfo() {
    const CPEPage* page = GetFirstPage();
    return page ? tagPELayoutInfo{page->GetLayoutSize(), page->pageValues().mode} : tagPELayoutInfo{};
}

// The matrix is prepared on first demand and can still be missing afterwards.
std::optional<Matrix> CPETransform::GetTransform() {
    if (!m_placement.matrix) PrepareTransformPri();
    return m_placement.matrix;
}

// A stored matrix for that size wins, then a prepared one, and only then a value interpolated from
// the lists.
std::optional<Matrix> CPETransform::GetTransformBySize(const tagPELayoutInfo& at) {
    if (at.mode == kScaleFixed) return GetTransform();
    if (const Matrix* layout = m_placement.layouts.find(at)) return *layout;
    if (const auto prepared = PrepareTransBySizePri(at)) return prepared;
    return m_placement.layouts.valueFor(at);
}

bool CPETransform::GetInfo(tagTransInfo* info) {
    const auto m = info ? GetTransform() : std::nullopt;
    if (m) SeparateTransform(*m, *info);
    return m.has_value();
}

// Parts whose bit is not set in valid keep their present value: with kDx alone, the rotation and
// the scale stay.
Matrix CPETransform::matrixWith(const tagTransInfo& given) const {
    tagTransInfo parts = partsOf(m_placement.matrix.value_or(defTMap));
    if (given.valid & tagTransInfo::kDx) parts.dx = given.dx;
    if (given.valid & tagTransInfo::kDy) parts.dy = given.dy;
    if (given.valid & tagTransInfo::kRx) parts.rx = given.rx;
    if (given.valid & tagTransInfo::kRy) parts.ry = given.ry;
    if (given.valid & tagTransInfo::kRot) parts.rot = given.rot;
    if (given.valid & tagTransInfo::kFlip) parts.flip = given.flip;
    if (given.valid & tagTransInfo::kSkew) parts.skew = given.skew;
    return matrixOf(parts);
}

bool CPETransform::SetInfo(tagTransInfo* info) {
    if (!info || !(info->valid & tagTransInfo::kAll) || IsLocked()) return false;
    return SetTransformPri(matrixWith(*info));
}

bool CPETransform::SetTransformPri(const std::optional<Matrix>& m) {
    if (!m || !isFinite(*m)) return false;
    // Recorded before UpdateTranform, which returns early for an equal matrix; the size gets its
    // own item even then, and TransformUpdated finds the lists up to date.
    if (const tagPELayoutInfo now = GetLayoutInfo(); hasDesignSizes(now.mode)) m_placement.layouts.merge(now, *m);
    UpdateTranform(*m);
    return true;
}

bool CPETransform::MultTransform(const Matrix& then) {
    const auto m = GetTransform();
    return m && SetTransformPri(*m * then);
}

// The mirror stands on the left and so acts before the placement: the content flips about its own
// origin and the position stays. With design sizes only the lists change here, and the present
// matrix keeps its value.
void CPETransform::FlipAll(bool horizontally) {
    const Matrix mirror = horizontally ? scaling(-1, 1) : scaling(1, -1);
    if (hasDesignSizes(GetLayoutInfo().mode)) {
        for (const ScalMode mode : kBothLists)
            for (auto& layout : m_placement.layouts.list(mode)) layout.value = mirror * layout.value;
    } else if (const auto m = GetTransform()) {
        SetTransformPri(mirror * *m);
    }
}

void CPETransform::ClearTransform() {
    m_placement.layouts.clear();
    ResetTransform();
}

void CPETransform::UpdateTranform(const Matrix& m) {
    if (m_placement.matrix == m) return;
    m_placement.matrix = m;
    TransformUpdated();
}

// After loading, the lists decide over the matrix that was read. TransformUpdated runs even if the
// two are equal, unlike in UpdateTranform.
void CPETransform::ZUIParseTransEnd() {
    if (const tagPELayoutInfo now = GetLayoutInfo(); hasDesignSizes(now.mode))
        if (const auto layout = m_placement.layouts.valueFor(now)) m_placement.matrix = layout;
    if (m_placement.matrix) TransformUpdated();
}

bool CPETransform::SetOperateFreePoint(const tagDPOINT* point) {
    if (point) m_freePoint = ConvertOFPoint(*point);
    return point != nullptr;
}

bool CPETransform::MoveBy(const tagPOINT* offset) {
    return offset && *offset != tagPOINT{} && CanMove() && !IsLocked() && MoveByPri(*offset);
}

// Ignores the lock, which ZoomBy checks itself.
bool CPETransform::CanZoomBy(double factor) { return isZoomFactor(factor) && CanResize() && CanZoomByPri(factor); }

bool CPETransform::ZoomBy(double factor) { return !IsLocked() && CanZoomBy(factor) && ZoomByPri(factor); }

// Full turns such as 360 or -720 are refused, as they would change nothing.
bool CPETransform::Rotate(int32_t degrees) {
    return degrees % 360 != 0 && CanRotate() && !IsLocked() && RotatePri(degrees);
}

// Only the limit in the direction of the zoom counts, so something already too small can still be
// enlarged. With base 100 and in at 4, a side of 300 may grow by 1.3 to 390 but not by 1.4 to 420.
bool CPETransform::isWithinLevels(double side, double base, double factor) const {
    const ZoomLevels& levels = m_placement.zoomLevels;
    return factor > 1 ? side * factor <= base * levels.in : side * factor >= base * levels.out;
}

void CPETransform::InsertDesignSize(const tagPELayoutInfo& at) {
    m_placement.layouts.insert(at, GetTransform().value_or(defTMap));
}

void CPETransform::RemoveDesignSize(const tagPELayoutInfo& at) { m_placement.layouts.remove(at); }

void CPETransform::SetLayoutSize(const tagPELayoutInfo& at) {
    if (const auto layout = m_placement.layouts.valueFor(at)) UpdateTranform(*layout);
}

// Adds an item only where interpolation would not give the present matrix anyway.
void CPETransform::keepPresentLayout() {
    if (m_placement.matrix) m_placement.layouts.correct(GetLayoutInfo(), *m_placement.matrix);
}

void CPETransform::InsertLytInfo() {
    const CPEPage* page = GetFirstPage();
    if (!page) return;
    const auto* first = m_placement.layouts.first();
    // Copied, because rebuild and clear may erase the item that first points to. If the page has
    // only vertical sizes, the horizontal list goes first and this copy can still seed the
    // vertical one.
    const std::optional<Matrix> seed = first ? std::optional(first->value) : std::nullopt;
    if (hasDesignSizes(page->pageValues().mode)) {
        m_placement.layouts.rebuild(page->pageValues().designSizes, seed ? *seed : GetTransform().value_or(defTMap));
        return;
    }
    m_placement.layouts.clear();
    // On a page without design sizes the first stored matrix becomes the only one.
    if (seed) UpdateTranform(*seed);
}

// An empty list leaves what out already holds for that mode.
void Convert2ScaleTrans(tagScaleTrans& out, const CPETransform* transform) {
    if (!transform) return;
    for (const ScalMode mode : kBothLists)
        if (const auto& list = transform->placement().layouts.list(mode); !list.empty())
            (mode == kScaleHorizontal ? out.horizontal : out.vertical) = list;
}

}  // namespace ProjectEngine
