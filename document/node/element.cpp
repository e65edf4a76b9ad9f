/*
 * Implements what pages and objects have in common: state, the link to the renderer's twin, the
 * stepwise placing of photos around faces, and the selection. Visibility, enabling and locks are
 * stored per element but answered by asking everything above. Setters test the lock first, then
 * store the value and, where the renderer needs it, pass it to the twin. Hiding or disabling an
 * element first takes it out of the selection, which is a chain of child indices from the root
 * page downwards.
 */
#include "document/node/element.h"

#include "document/content/layer.h"
#include "document/node/object.h"
#include "document/node/page.h"
#include "document/node/project.h"

namespace ProjectEngine {

CPEElement::CPEElement(CPEContext* context) : CPEIdentifier(context), CPETransform(kZoomLevels) {}

// Parent, selection, dirty bits and face step are not taken over; a copy begins without them.
CPEElement::CPEElement(const CPEElement& other)
    : CPEIdentifier(other), CPETransform(other), PixelSource(other), m_values(other.m_values) {}

CPEElement::~CPEElement() {
    // A child may outlive its parent through another reference, and must not point to a dead one.
    for (const auto& child : m_children) child->m_parent = nullptr;
}

void CPEElement::ZUIParseEnd() {
    ZUIParseTransEnd();
    updateTwin();
    for (const auto& child : m_children) child->ZUIParseEnd();
}

// --- The way up

CPEPage* CPEElement::GetRootPage() { return m_parent ? m_parent->GetRootPage() : nullptr; }

CPEProject* CPEElement::GetProject() const { return m_parent ? m_parent->GetProject() : nullptr; }

// Climbs from the other element, so the cost is its depth. An element holds itself.
bool CPEElement::holds(const CPEElement& other) const {
    const CPEElement* above = &other;
    while (above && above != this) above = above->GetParentFRoot();
    return above != nullptr;
}

bool CPEElement::IsVisible() const {
    const CPEElement* above = GetParentFRoot();
    return m_values.visible && (!above || above->IsVisible());
}

bool CPEElement::IsEnable() const {
    const CPEElement* above = GetParentFRoot();
    return m_values.enabled && (!above || above->IsEnable());
}

bool CPEElement::IsLocked() const {
    const CPEElement* above = GetParentFRoot();
    return m_values.locked || (above && above->IsLocked());
}

bool CPEElement::IsDirty(uint32_t bits) const {
    // A moved group marks only itself, so placement is also asked of those above. After such a
    // move a child answers true for kDirtyLayerPlacement, but not for kDirtyOpacity.
    if (bits & (kDirtyMaskPlacement | kDirtyLayerPlacement)) bits |= kDirtyPlacement;
    if (m_dirty & bits) return true;
    const CPEElement* above = GetParentFRoot();
    return (bits & kDirtyPlacement) && above && above->IsDirty(kDirtyPlacement);
}

FILTER_TYPE CPEElement::GetPRJFilter() const {
    const CPEProject* project = GetProject();
    return project ? project->projectValues().filter : kNoFilter;
}

bool CPEElement::GetRTTransInfo(tagTransInfo* info, bool toDisplay) {
    const auto m = info ? GetRTTransform(toDisplay) : std::nullopt;
    if (m) SeparateTransform(*m, *info);
    return m.has_value();
}

// --- State

bool CPEElement::Show(bool on) {
    if (!m_values.canShowHide || IsLocked()) return false;
    // Asked before the flag changes, while IsVisible() still tells the old state.
    if (!on && IsVisible()) leaveSelection();
    m_values.visible = on;
    updateVisibility();
    return true;
}

bool CPEElement::Enable(bool on) {
    if (IsLocked()) return false;
    if (!on && IsEnable()) leaveSelection();
    m_values.enabled = on;
    return true;
}

bool CPEElement::SetOpacity(uint8_t opacity) {
    if (!m_values.canChangeOpacity || IsLocked()) return false;
    // An equal value succeeds without a dirty bit.
    if (opacity == m_values.opacity) return true;
    m_values.opacity = opacity;
    if (renderTwin()) renderTwin()->SetOpacity(opacity);
    Dirty(kDirtyOpacity);
    return true;
}

// --- The twin

void CPEElement::updateTwin() {
    if (renderTwin()) renderTwin()->SetOpacity(m_values.opacity);
    setTwinMatrix(renderTwin(), twinMatrix());
    updateVisibility();
}

void CPEElement::straightenPLObjects() {
    forEachElement([](CPEElement& element) {
        // The matrix of a PL object depends on what stands above it, so it is computed anew though
        // its own values are the same.
        if (CPEObject* object = element.asObject(); object && object->BePLObject())
            setTwinMatrix(object->renderTwin(), element.twinMatrix());
    });
}

void CPEElement::TransformUpdated() {
    setTwinMatrix(renderTwin(), twinMatrix());
    Dirty(kDirtyPlacement);
}

// By its own flag alone: the twin asks those above it by itself.
void CPEElement::updateVisibility() {
    if (renderTwin()) renderTwin()->SetVisible(m_values.visible && VisibleForObjectType());
}

void CPEElement::updateVisibilities() {
    forEachElement([](CPEElement& element) {
        if (const CPEObject* object = element.asObject(); object && object->BePlaceholder()) element.updateVisibility();
    });
}

void CPEElement::PrepareRequestData() {
    for (const auto& child : m_children) child->PrepareRequestData();
}

void CPEElement::followFiles() {
    forEachElement([](CPEElement& element) {
        if (const CPEObject* object = element.asObject(); object && object->GetImage())
            object->GetImage()->followFiles();
    });
}

bool CPEElement::CancelRequestData() {
    forEachElement(&CPEElement::ResetFaceLayoutStatue);
    return PixelSource::CancelRequestData();
}

// The list may be edited between two steps, so the place in it is an index, and is tested each time.
Result CPEElement::AdjustLayoutBasedonFacesDoStep() {
    // First comes the element's own part, one step per call; a PL object ends there. Any result
    // but kFinished goes straight to the caller, and the next call resumes at the same place.
    if (m_faceStep == kNoIndex) {
        if (const Result step = stepOwnFaces(); step != kFinished) return step;
        if (const CPEObject* object = asObject(); object && object->BePLObject()) return kFinished;
        m_faceStep = 0;
        return kOk;
    }
    if (CPEObject* child = GetElement(m_faceStep)) {
        if (const Result step = child->AdjustLayoutBasedonFacesDoStep(); step != kFinished) return step;
        // One call does one step of one child. With two childless children and no work of its own,
        // an element needs five calls: one for itself and two for each child.
        if (++m_faceStep < GetElementCount()) return kOk;
    }
    // Also reached when the list is empty or has shrunk below the index. The reset lets the next
    // call begin a new round.
    ResetFaceLayoutStatue();
    return kFinished;
}

// --- Selection

CPEObject* CPEElement::GetCurObjPri() const {
    CPEObject* child = GetElement(m_current);
    CPEObject* deeper = child ? child->GetCurObjPri() : nullptr;
    return deeper ? deeper : child;
}

void CPEElement::clearCurrentPath() {
    // Deeper levels go first, since the child cannot be found once the index is cleared.
    if (CPEObject* child = GetElement(m_current)) child->clearCurrentPath();
    m_current = kNoIndex;
}

// Below it, a selection may be left from before its parent's children changed their order.
void CPEElement::SetCurObjSelf() {
    clearCurrentPath();
    // Each parent on the way up stores the index of the element below it. An element without a
    // parent in a list, such as the root page, is passed over.
    for (CPEElement* element = this; element; element = element->GetParentFRoot())
        if (CPEElement* parent = element->m_parent) parent->m_current = parent->FindElement(element);
}

void CPEElement::leaveSelection() {
    // Leaves a selection elsewhere on the page untouched. The flag is cleared even when no root
    // page can be reached.
    if (!m_active && !GetCurObjPri()) return;
    if (CPEPage* root = GetRootPage()) root->SetCurObject(nullptr);
    m_active = false;
}

}  // namespace ProjectEngine
