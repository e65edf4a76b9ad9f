// Where an object lies: its matrices up the tree, its gestures, and its design sizes.

#include "document/content/layer.h"
#include "document/content/mask.h"
#include "document/node/object.h"
#include "document/node/page.h"
#include "document/placement/gestures.h"

namespace ProjectEngine {
namespace {

Matrix upright(const Matrix& m) {
    const tagTransInfo parts = partsOf(m);
    return scaling(parts.rx, parts.ry) * translation(parts.dx, parts.dy);
}

// An object without layouts lies in the same place at every size.
std::optional<Matrix> layoutOf(CPETransform& object, const tagPELayoutInfo& at) {
    const auto layout = object.GetTransformBySize(at);
    return layout ? layout : object.GetTransform();
}

// From a group's space into that of its page.
std::optional<Matrix> GetUnitTransform(CPEElement& group, const tagPELayoutInfo& at) {
    std::optional<Matrix> m;
    for (CPEElement* above = &group; above && above->asObject(); above = above->parent())
        m = chained(m, layoutOf(*above, at));
    return m;
}

// Multiplies every layout, and then the matrix, by what `change` answers for its size.
template <class Change>
void rebase(CPEObject& object, Change change) {
    for (const ScalMode mode : kBothLists)
        for (auto& layout : object.placement().layouts.list(mode)) {
            const Matrix changed = layout.value * change({layout.size, mode}).value_or(defTMap);
            if (isFinite(changed)) layout.value = changed;
        }
    if (const auto now = change({})) object.SetTransformPri(object.GetTransform().value_or(defTMap) * *now);
}

}  // namespace

// --- Up the tree

std::optional<Matrix> CPEObject::GetRTTransform(bool toDisplay) {
    const auto m = chained(GetTransform(), parent() ? parent()->GetRTTransform(toDisplay) : std::nullopt);
    return m && BePLObject() ? upright(*m) : m;
}

// Times all above it, this is upright for a PL object.
Matrix CPEObject::twinMatrix() {
    const Matrix own = CPEElement::twinMatrix();
    if (!BePLObject()) return own;
    const Matrix above = (parent() ? parent()->GetEleTransform() : std::nullopt).value_or(defTMap);
    const Matrix m = own * above;
    // A division would move what is upright already by its last bits.
    if (m[0][1] == 0 && m[1][0] == 0 && m[0][0] > 0 && m[1][1] > 0) return own;
    Matrix twin;
    return RightDivide(twin, upright(m), above) ? twin : own;
}

void CPEObject::TransformUpdated() {
    CPEElement::TransformUpdated();
    straightenPLObjects();
}

std::optional<Matrix> CPEObject::GetEleTransformBySize(const tagPELayoutInfo& at) {
    const auto m = chained(layoutOf(*this, at), parentBySize(at));
    return m && BePLObject() ? upright(*m) : m;
}

std::optional<Matrix> CPEObject::parentBySize(const tagPELayoutInfo& at) const {
    return parent() ? parent()->GetEleTransformBySize(at) : std::nullopt;
}

void CPEObject::rebaseInto(CPEElement& group) {
    rebase(*this, [&group](const tagPELayoutInfo& at) {
        const auto unit = GetUnitTransform(group, at);
        return unit ? inverseOf(*unit) : std::nullopt;
    });
}

void CPEObject::rebaseOutOf(CPEElement& group) {
    rebase(*this, [&group](const tagPELayoutInfo& at) { return GetUnitTransform(group, at); });
}

tagDPOINT CPEObject::ConvertOFPoint(tagDPOINT point) {
    const CPEPage* page = GetFirstPage();
    if (!page) return point;
    if (CPEObject* frame = page->GetPLObject()) {
        CalcOrigin(point.x, point.y, frame->GetEleTransform().value_or(defTMap));
        return point;
    }
    const __tag_rect layout = page->GetLayoutRect();
    return {point.x - layout.left, point.y - layout.top};
}

// --- Bounds in doubles

bool CPEObject::GetDBoundRect(tagDRECT* bounds) {
    if (BePLObject()) return CalcDRectBounds(bounds, *frameMatrix() * GetEleTransform().value_or(defTMap));
    if (m_mask) return m_mask->GetMaskDBounds(bounds);
    return m_layer && m_layer->GetLayerDBounds(bounds);
}

std::optional<tagDRECT> CPEObject::GetDBoundRectBySize(const tagPELayoutInfo& at) {
    if (BePLObject()) {
        const __tag_size frame = frameSizeAt(at);
        return boundsOf(scaling(frame.cx, frame.cy) * GetEleTransformBySize(at).value_or(defTMap));
    }
    if (m_mask) return m_mask->GetMaskDBoundsBySize(at);
    return m_layer ? m_layer->GetLayerDBoundsBySize(at) : std::nullopt;
}

// --- Gestures

std::optional<Matrix> CPEObject::frameMatrix() {
    if (BePLObject()) return scaling(m_values.frameSize.cx, m_values.frameSize.cy);
    return shapePart() ? shapePart()->GetTransform() : std::nullopt;
}

bool CPEObject::MoveByPri(tagPOINT offset) {
    const auto toDisplay = parent() ? parent()->GetRunTransform() : std::nullopt;
    return SetTransformPri(
        changedIn(GetTransform().value_or(defTMap), toDisplay.value_or(defTMap), translation(offset.x, offset.y)));
}

bool CPEObject::CanZoomByPri(double factor) {
    const tagPELayoutInfo now = GetLayoutInfo();
    const tagDRECT box = GetDBoundRectBySize(now).value_or(tagDRECT{});
    return isWithinLevels(box.right - box.left, now.size.cx, factor) &&
           isWithinLevels(box.bottom - box.top, now.size.cy, factor);
}

bool CPEObject::ZoomByPri(double factor) {
    const auto frame = frameMatrix();
    if (!frame) return false;
    const Matrix own = GetTransform().value_or(defTMap);
    if (GetOperateStyle() == kAboutCenter)
        return SetTransformPri(own * about(centerOf(*frame * own), scaling(factor, factor)));

    const tagPELayoutInfo now = GetLayoutInfo();
    const auto box = GetDBoundRectBySize(now);
    const Matrix toPage = parentBySize(now).value_or(defTMap);
    if (!box) return false;
    Matrix m = BePLObject() ? upright(own * toPage) : own * toPage;
    m = m * zoomByStyle(GetOperateStyle(), factor, *box, GetOperateFreePoint());
    return RightDivide(m, toPage) && SetTransformPri(m);
}

// A bare PL object has no shape to turn about.
bool CPEObject::RotatePri(int32_t degrees) {
    const auto shape = shapePart() ? shapePart()->GetTransform() : std::nullopt;
    if (!shape) return false;
    const Matrix own = GetTransform().value_or(defTMap);
    tagDPOINT pivot = centerOf(*shape * own);
    if (GetOperateStyle() == kAboutFreePoint) {
        pivot = GetOperateFreePoint();
        CalcOrigin(pivot.x, pivot.y, parentBySize(GetLayoutInfo()).value_or(defTMap));
    }
    return SetTransformPri(own * about(pivot, turning(degrees)));
}

// --- Design sizes

void CPEObject::forEachPart(const std::function<void(CPETransform&)>& visit) {
    if (m_mask) visit(*m_mask);
    if (m_layer) visit(*m_layer);
    for (const auto& child : children()) visit(*child);
}

void CPEObject::InsertDesignSize(const tagPELayoutInfo& at) {
    forEachPart([&at](CPETransform& part) { part.InsertDesignSize(at); });
    if (BePLObject()) m_values.frameSizes.insert(at, m_values.frameSize);
    CPETransform::InsertDesignSize(at);
}

void CPEObject::RemoveDesignSize(const tagPELayoutInfo& at) {
    forEachPart([&at](CPETransform& part) { part.RemoveDesignSize(at); });
    m_values.frameSizes.remove(at);
    CPETransform::RemoveDesignSize(at);
}

void CPEObject::SetLayoutSize(const tagPELayoutInfo& at) {
    m_values.frameSize = frameSizeAt(at);
    SyncPLInfo();
    CPETransform::SetLayoutSize(at);
    forEachPart([&at](CPETransform& part) { part.SetLayoutSize(at); });
}

void CPEObject::keepPresentLayout() {
    CPETransform::keepPresentLayout();
    forEachPart(&CPETransform::keepPresentLayout);
    m_values.frameSizes.correct(GetLayoutInfo(), m_values.frameSize);
    SyncPLInfo();
}

void CPEObject::InsertLytInfo() {
    CPETransform::InsertLytInfo();
    forEachPart(&CPETransform::InsertLytInfo);
    if (const CPEPage* page = GetFirstPage(); page && BePLObject()) followDesignSizesOf(*page);
}

}  // namespace ProjectEngine
