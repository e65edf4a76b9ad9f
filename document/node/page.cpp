/*
 * Keeps a page in step with whatever shows it: a display, the frame of a PL object, or the list of
 * a project. An edit of the mode or the design sizes changes m_values first, then the children,
 * and ends with followFrame, through which the PL object around the page hands its frame down
 * again by SetPLInfo. PreSave and PostSave bracket an export. In between, m_displayBeforeSave
 * holds the display size to return to, and its mere presence hides placeholders and silences data
 * reports.
 */
#include "document/node/page.h"

#include <algorithm>

#include "document/node/context.h"
#include "document/node/object.h"
#include "document/node/project.h"

namespace ProjectEngine {
namespace {

constexpr uint32_t kPaperWhite = 0xFFFFFF;

}  // namespace

CPEPage::CPEPage(CPEContext* context)
    : CPEElement(context), m_twin(makeTwin(PAE::PA_PageCreate, context->GetPAEContext())) {
    updatePadding();
}

// The copy stands nowhere: m_listedIn and m_plObject stay null until a project or an object takes
// it in. Its twin is created new, so updateTwin has to fill it from the copied values. A copy made
// during an export takes the display size from before it, because no PostSave will come to restore
// it.
CPEPage::CPEPage(const CPEPage& other)
    : CPEElement(other),
      m_values(other.m_values),
      m_twin(makeTwin(PAE::PA_PageCreate, GetPEContext()->GetPAEContext())),
      m_paper(other.m_paper),
      m_layout(other.m_layout),
      m_bleed(other.m_bleed),
      m_display(other.m_displayBeforeSave.value_or(other.m_display)),
      m_outputMode(other.m_outputMode) {
    updateTwin();
    copyChildren(other);
}

CPEPage::~CPEPage() = default;

// In a mode with design sizes, the front of that mode's list overrides the stored design size. A
// list starting with 750 x 1000 beats a stored 600 x 800, which holds only if the list is empty.
// The paper is derived from the result, so it has to come second.
void CPEPage::ZUIParseEnd() {
    const auto& sizes = m_values.designSizes.list(m_values.mode);
    if (hasDesignSizes(m_values.mode) && !sizes.empty()) m_values.designSize = sizes.front().size;
    m_paper = m_values.designSize;
    CPEElement::ZUIParseEnd();
}

// --- Where it stands

CPEElement* CPEPage::GetParentFRoot() const { return m_plObject; }

// Climbs out of nested PL pages one object at a time, until a page without a PL object answers
// with itself.
CPEPage* CPEPage::GetRootPage() { return m_plObject ? m_plObject->GetRootPage() : this; }

// The project above the PL object wins. The list that holds the page counts only if that way leads
// to no project.
CPEProject* CPEPage::GetProject() const {
    CPEProject* above = m_plObject ? m_plObject->GetProject() : nullptr;
    return above ? above : m_listedIn;
}

bool CPEPage::IsLocked() const {
    return CPEElement::IsLocked() || (!m_plObject && m_listedIn && m_listedIn->projectValues().locked);
}

void CPEPage::SetPLObject(CPEObject* object) {
    // The pointer is set before the three updates because they read it: a listed page leaves the
    // album while an object shows it and returns on null, and padding and transform differ for a
    // PL page.
    m_plObject = object;
    if (m_listedIn) m_listedIn->updateAlbum(*this);
    updatePadding();
    updateGeometry();
}

void CPEPage::SetCurObject(CPEObject* object) {
    CPEObject* before = GetCurObjPri();
    // An object that belongs to another root page is ignored without a change, so the present
    // selection survives a wrong call.
    if (object == before || (object && object->GetRootPage() != this)) return;
    // The old path is cleared before the new object marks its own, else both would be current.
    // With null the work ends after this clearing.
    clearCurrentPath();
    if (before) before->setActive(false);
    if (!object) return;
    object->SetCurObjSelf();
    object->setActive(true);
}

// --- Design sizes

void CPEPage::SetElesLayoutSize() {
    if (const tagPELayoutInfo now = GetLayoutInfo(); hasDesignSizes(now.mode))
        for (const auto& child : children()) child->SetLayoutSize(now);
}

bool CPEPage::SetScalableMode(ScalMode mode) {
    if (IsLocked()) return false;
    const ScalMode before = std::exchange(m_values.mode, mode);
    // On leaving the design sizes, the first stored size becomes design size and paper. It must be
    // read before clear() empties the lists that it points into.
    if (hasDesignSizes(before) && !hasDesignSizes(mode)) {
        if (const auto* first = m_values.designSizes.first()) setPaper(m_values.designSize = first->size);
        m_values.designSizes.clear();
        for (const auto& child : children()) child->InsertLytInfo();
    }
    // Layouts from another page would come to light when the book is loaded.
    if (hasDesignSizes(mode) && mode != before)
        for (const auto& child : children()) child->keepPresentLayout();
    updateGeometry();
    // Comes last, since it ends in SetPLInfo, which reads the mode and the lists as they are by
    // then and may change the mode again.
    followFrame();
    return true;
}

// Which list a PL page follows depends on the page around it and on the lists that it has. It must be now what it will
// be when the book is loaded.
void CPEPage::followFrame() {
    if (m_plObject) m_plObject->SyncPLInfo();
}

void CPEPage::SetPLInfo(const tagPELayoutInfo& frame) {
    // Remembered to notice at the end whether the frame has just turned the page fixed. A page
    // that was fixed already has no layouts to drop.
    const ScalMode before = m_values.mode;
    if (frame.mode == kScaleFixed) m_values.mode = kScaleFixed;
    // The list that is asked for comes last, and so holds if it has items.
    if (hasDesignSizes(frame.mode))
        for (const ScalMode mode : {frame.mode == kScaleHorizontal ? kScaleVertical : kScaleHorizontal, frame.mode})
            if (!m_values.designSizes.list(mode).empty()) m_values.mode = mode;

    // The paper of a PL page is its frame, not its design size. A frame without area leaves a
    // paper of zero, and the children and the twin keep what they had.
    m_paper = hasArea(frame.size) ? frame.size : __tag_size{};
    m_layout = {0, 0, m_paper.cx, m_paper.cy};
    if (!hasArea(m_paper)) return;
    SetElesLayoutSize();
    // The objects forget their layouts, else one that is taken out and put back would jump to its first. PL pages below
    // become fixed too.
    if (before != m_values.mode && m_values.mode == kScaleFixed)
        for (const auto& child : children()) child->keepPresentLayout();
    updateGeometry();
}

int32_t CPEPage::GetDesignSizeInfo(tagPDSParam* sizes) const {
    if (!sizes || !hasDesignSizes(sizes->mode)) return 0;
    const auto& list = m_values.designSizes.list(sizes->mode);
    const auto count = static_cast<int32_t>(list.size());
    // Without an array the call reports how many sizes there are, so that the caller can make room
    // and ask again. With an array, count is the room: of 5 sizes and room for 3, three are copied
    // and 3 is returned. A negative count copies none.
    if (!sizes->sizes) return sizes->count = count;
    const int32_t copied = std::clamp(sizes->count, 0, count);
    for (int32_t i = 0; i < copied; ++i) sizes->sizes[i] = list[i].size;
    return copied;
}

bool CPEPage::mayEditDesignSizes(const tagPDSParam* sizes) const {
    return sizes && hasDesignSizes(sizes->mode) && sizes->count > 0 && sizes->sizes && !IsLocked();
}

// Whether the present layout comes from that size, or would.
bool CPEPage::CheckSizeRelatedToCurrLayout(const tagPELayoutInfo& at) const {
    // Finds the two stored sizes around the present layout. With the layout between indexes 0 and
    // 1, the stored size at index 1 is related and the one at index 2 is not. A size that is not
    // stored is related if it falls into the same range.
    const auto now = m_values.designSizes.SearchRange({GetLayoutSize(), at.mode});
    if (!now || at.mode != m_values.mode) return false;
    if (const auto index = m_values.designSizes.indexOf(at)) return *index == now->low || *index == now->high;
    return m_values.designSizes.SearchRange(at) == now;
}

bool CPEPage::insertDesignSizes(const tagPDSParam* sizes) {
    if (!mayEditDesignSizes(sizes) || !hasArea(sizes->sizes[0])) return false;
    bool added = false;
    for (const __tag_size size : std::span(sizes->sizes, sizes->count)) {
        // A size that merge turns down is passed over, so the children get just those that the
        // page took.
        if (!m_values.designSizes.merge({size, sizes->mode}, {})) continue;
        for (const auto& child : children()) child->InsertDesignSize({size, sizes->mode});
        added = true;
    }
    if (added && CheckSizeRelatedToCurrLayout({sizes->sizes[0], sizes->mode})) SetElesLayoutSize();
    if (added) followFrame();
    return added;
}

bool CPEPage::removeDesignSizes(const tagPDSParam* sizes) {
    if (!mayEditDesignSizes(sizes)) return false;
    // Asked before the removal, since afterwards the size has no index and could not be recognised
    // as an end of the range.
    const bool related = CheckSizeRelatedToCurrLayout({sizes->sizes[0], sizes->mode});
    bool removed = false;
    for (const __tag_size size : std::span(sizes->sizes, sizes->count)) {
        if (!m_values.designSizes.remove({size, sizes->mode})) continue;
        for (const auto& child : children()) child->RemoveDesignSize({size, sizes->mode});
        removed = true;
    }
    if (removed && related) SetElesLayoutSize();
    if (removed) followFrame();
    return removed;
}

// --- The twin

void CPEPage::updateTwin() {
    CPEElement::updateTwin();
    updatePadding();
    updateGeometry();
}

// What lies below a PL page shows through.
void CPEPage::updatePadding() {
    if (m_twin) m_twin->SetPadding(!m_plObject, kPaperWhite);
}

void CPEPage::appendToTwin(PAE::IContainer* child) {
    if (m_twin && child) m_twin->AddContainer(child);
}

void CPEPage::removeFromTwin(PAE::IContainer* child) {
    if (m_twin && child) m_twin->RemoveContainer(child);
}

// --- Placeholders and exports

bool CPEPage::showsPlaceholders() const {
    // An export overrides the switch. Otherwise a PL page ignores its own switch and asks its
    // object.
    if (m_displayBeforeSave) return false;
    return m_plObject ? m_plObject->showsPlaceholders() : m_placeholdersShown;
}

void CPEPage::ChangeDisplayMode(bool showPlaceholders) {
    if (std::exchange(m_placeholdersShown, showPlaceholders) != showPlaceholders) updateVisibilities();
}

void CPEPage::PreSave(__tag_size output) {
    // A second PreSave keeps the first size: display 300 x 200, then exports at 3000 x 2000 and
    // 1500 x 1000, and PostSave still returns to 300 x 200.
    if (!m_displayBeforeSave) m_displayBeforeSave = m_display;
    SetDspSize(output);
    updateVisibilities();
}

void CPEPage::PostSave() {
    if (!m_displayBeforeSave) return;
    // The saved size is emptied before updateVisibilities runs, because showsPlaceholders answers
    // false as long as it is there.
    SetDspSize(*std::exchange(m_displayBeforeSave, std::nullopt));
    updateVisibilities();
}

void CPEPage::OnDataReady(PAE::IDataProvider* provider) {
    if (!m_displayBeforeSave) CPEElement::OnDataReady(provider);
}

}  // namespace ProjectEngine
