// Where things lie on the display, and what a finger hits there.

#include <algorithm>

#include "document/content/layer.h"
#include "document/content/mask.h"
#include "document/content/text_layer.h"
#include "document/node/object.h"
#include "document/node/page.h"
#include "platform/rect.h"

namespace ProjectEngine {
namespace {

// A small text is widened towards the size of a fingertip.
bool isNearSpan(int64_t at, int64_t from, int64_t to) {
    constexpr int64_t kFingertip = 80, kMostMargin = 15;
    const int64_t margin = std::clamp<int64_t>((kFingertip - (to - from)) / 2, 0, kMostMargin);
    return at >= from - margin && at < to + margin;
}

bool isNear(const __tag_rect& box, tagPOINT point) {
    return isNearSpan(point.x, box.left, box.right) && isNearSpan(point.y, box.top, box.bottom);
}

}  // namespace

// --- Bounds

bool CPEObject::getTwinBounds(Result (PAE::IRenderObj::*ask)(__tag_rect*), __tag_rect* bounds) {
    if (!bounds || !m_twin) return false;
    PrepareRequestData();
    if ((m_twin.get()->*ask)(bounds) != kOk) return false;
    // The twin knows the extent of masks and layers only.
    if (BePLObject() && !shapePart()) CalcRectBounds(bounds, *frameMatrix() * GetRunTransform().value_or(defTMap));
    return true;
}

bool CPEObject::GetDspBounds(__tag_rect* bounds) { return getTwinBounds(&PAE::IRenderObj::GetBoundingBox, bounds); }

bool CPEObject::GetExactDspBounds(__tag_rect* bounds) {
    return getTwinBounds(&PAE::IRenderObj::GetExactBoundingBox, bounds);
}

bool CPEObject::GetDspCoreBounds(__tag_rect* bounds) {
    if (BePLObject()) return GetDspBounds(bounds);
    if (m_mask) return m_mask->GetDspCoreBounds(bounds);
    return m_layer && m_layer->GetDspBounds(bounds);
}

bool CPEObject::getShadowBounds(PAE::ShadowType type, __tag_rect* bounds) {
    PrepareRequestData();
    return m_twin && bounds && m_twin->GetShadowBoundingBox(type, bounds) == kOk;
}

std::optional<__tag_rect> CPEPage::GetDspBounds() {
    if (!m_plObject)
        return hasArea(m_paper) ? std::optional(__tag_rect{0, 0, m_display.cx, m_display.cy}) : std::nullopt;
    const __tag_size size = GetLayoutSize();
    return wholePixelsOf(boundsOf(scaling(size.cx, size.cy) * m_plObject->GetRunTransform().value_or(defTMap)));
}

// --- One object

bool CPEObject::IsContainPt(tagPOINT point) {
    if (!PEIsEnable() || !VisibleForObjectType() || m_values.selectType == kSelectNever) return false;
    const auto isInShape = [&] { return m_mask ? m_mask->IsContainPt(point) : m_layer && m_layer->IsContainPt(point); };
    if (m_values.selectType == kSelectByShape) return isInShape();

    auto* text = dynamic_cast<CPETextLayer*>(GetImage());
    if (text && m_values.selectType == kSelectByTextBox && text->textValues().boundsText)
        return text->BoundsContainPt(point);

    __tag_rect box{};
    GetDspBounds(&box);
    if (text) return text->BoundsContainPt(point) || (!isEmpty(box) && isNear(box, point));
    return Zel_PtInRect(&box, point) && isInShape();
}

// --- The search, front to back

CPEObject* CPEElement::findObjectAt(tagPOINT point) {
    for (auto child = m_children.rbegin(); child != m_children.rend(); ++child)
        if (CPEObject* hit = (*child)->FindEleByPt(point)) return hit;
    return nullptr;
}

CPEObject* CPEElement::FindEleByPtNonRecursively(tagPOINT point) {
    for (auto child = m_children.rbegin(); child != m_children.rend() && !(*child)->BePLObject(); ++child)
        if ((*child)->IsContainPt(point)) return *child;
    return nullptr;
}

CPEObject* CPEObject::FindEleByPt(tagPOINT point) {
    if (BePLObject()) return FindPLSubObject(point);
    if (CPEObject* child = findObjectAt(point)) return child;
    return IsContainPt(point) ? this : nullptr;
}

CPEObject* CPEObject::FindPLSubObject(tagPOINT point) {
    if (m_values.plSelectType != kSelectWholePL) return m_plPage ? m_plPage->PLPFindEleByPt(point) : nullptr;
    __tag_rect box;
    return PEIsEnable() && GetDspBounds(&box) && Zel_PtInRect(&box, point) ? this : nullptr;
}

CPEObject* CPEPage::PLPFindEleByPt(tagPOINT point) {
    const auto box = GetDspBounds();
    const bool clipped = m_plObject && m_plObject->objectValues().plClipType != kPLNotClipped;
    return clipped && !(box && Zel_PtInRect(&*box, point)) ? nullptr : findObjectAt(point);
}

CPEObject* CPEPage::FindEleByPt(tagPOINT point) {
    const auto box = GetDspBounds();
    const __tag_rect display{0, 0, m_display.cx, m_display.cy};
    if (!box || !Zel_PtInRect(&*box, point) || !Zel_PtInRect(&display, point)) return nullptr;
    const __tag_rect pixel = regionInTwin({point.x, point.y, point.x + 1, point.y + 1});
    return findObjectAt({pixel.left, pixel.top});
}

}  // namespace ProjectEngine
