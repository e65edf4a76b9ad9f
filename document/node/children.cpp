// An element's list of children. Each change refuses first, then changes the list, and keeps the twin in its order.

#include <algorithm>

#include "document/node/object.h"

namespace ProjectEngine {

CPEObject* CPEElement::GetElement(int32_t index) const {
    return index >= 0 && index < GetElementCount() ? m_children[index].get() : nullptr;
}

int32_t CPEElement::FindElement(const CPEElement* child) const {
    const auto found = std::ranges::find(m_children, child, &Ref<CPEObject>::get);
    return found == m_children.end() ? kNoIndex : static_cast<int32_t>(found - m_children.begin());
}

// Depth first: a child comes before all below it, and those before its next sibling, so of equal
// names the first in this order wins. This element itself is not tested.
CPEObject* CPEElement::FindEleByID(const char* name, bool recursive) const {
    if (!name || !*name) return nullptr;
    for (const auto& child : m_children) {
        if (child->SameIdentifier(name)) return child;
        if (CPEObject* below = recursive ? child->FindEleByID(name, true) : nullptr) return below;
    }
    return nullptr;
}

void CPEElement::forEachElement(const std::function<void(CPEElement&)>& visit) {
    visit(*this);
    for (const auto& child : m_children) child->forEachElement(visit);
}

// --- Coming and going

void CPEElement::ParseInsertElement(Ref<CPEObject> child) {
    child->m_parent = this;
    // The twin must be appended before the move below empties the reference. Both lists grow at
    // the end, which keeps their order equal. Locks and loops are not tested here.
    appendToTwin(child->renderTwin());
    m_children.push_back(std::move(child));
}

void CPEElement::copyChildren(const CPEElement& other) {
    m_children.reserve(other.m_children.size());
    for (const auto& child : other.m_children) ParseInsertElement(adopt(new CPEObject(*child)));
    straightenPLObjects();
}

// What these three steps renew depends on the elements above, so it is stale once the parent has
// changed.
void CPEElement::settle() {
    forEachElement(&CPEElement::ResetFaceLayoutStatue);
    straightenPLObjects();
    updateVisibilities();
}

// The last test prevents a loop: it refuses this element itself and everything above it.
bool CPEElement::accepts(const CPEObject* child) const { return child && !IsLocked() && !child->holds(*this); }

void CPEElement::insertChild(Ref<CPEObject> child, int32_t index) {
    // The reference held by this call keeps the child alive while its old parent lets go of it.
    if (CPEElement* old = child->m_parent) old->RemoveElement(old->FindElement(child));
    // One that has outlived its page may still think itself selected.
    child->forEachElement([](CPEElement& element) {
        element.m_current = kNoIndex;
        element.m_active = false;
    });
    // Counted after the removal, since the old parent may be this element. With three children,
    // moving the first to index 3 leaves two in the list, and the index becomes 2.
    const int32_t last = GetElementCount();
    if (index == kNoIndex || index > last) index = last;

    // Appended and then moved: a twin that is inserted at an index would be cut to its parent.
    ParseInsertElement(child);
    moveChild(last, index);
    // The current child has moved up by one when the new one stands at or before its place.
    // Without a current child nothing changes, as kNoIndex is below every index.
    if (m_current >= index) ++m_current;
    child->settle();
}

bool CPEElement::InsertElement(CPEObject* child, int32_t index) {
    if (!accepts(child) || index < kNoIndex || index > GetElementCount()) return false;
    insertChild(share(child), index);
    child->InsertLytInfo();
    if (const tagPELayoutInfo now = GetLayoutInfo(); hasDesignSizes(now.mode)) child->SetLayoutSize(now);
    return true;
}

Ref<CPEObject> CPEElement::RemoveElement(int32_t index) {
    Ref<CPEObject> child = share(GetElement(index));
    if (!child) return child;
    // This must come while the parent is still set, because the root page is found through it.
    child->leaveSelection();

    m_children.erase(m_children.begin() + index);
    removeFromTwin(child->renderTwin());
    child->m_parent = nullptr;
    child->settle();
    // The index follows the current child down. When that child itself is gone, the last one takes
    // over, or kNoIndex when the list is empty.
    if (m_current == index)
        m_current = GetElementCount() - 1;
    else if (m_current > index)
        --m_current;
    return child;
}

// Both change the matrix while the child is on the page, so that it also becomes the layout for the page's size.
bool CPEElement::AttachElement(CPEObject* child) {
    // A child that already stands somewhere below this element is refused as well.
    if (!accepts(child) || holds(*child)) return false;
    insertChild(share(child), kNoIndex);
    child->rebaseInto(*this);
    child->keepPresentLayout();
    return true;
}

bool CPEElement::DetachElement(CPEObject* child) {
    if (!child || child->m_parent != this || IsLocked()) return false;
    child->rebaseOutOf(*this);
    RemoveElement(FindElement(child));
    return true;
}

// --- Order

void CPEElement::moveChild(int32_t from, int32_t to) {
    if (from == to) return;
    // The twin gets a distance, not an index, and is looked up before the list turns. Callers must
    // correct m_current themselves.
    if (PAE::IContainer* twin = m_children[from]->renderTwin(); twin && renderTwin())
        renderTwin()->ChangeChildZOrder(twin, to - from);
    const auto first = m_children.begin();
    // Only the stretch between the two places turns. In A B C D, from 0 to 2 gives B C A D, and
    // from 3 to 1 gives A D B C.
    if (from < to)
        std::rotate(first + from, first + from + 1, first + to + 1);
    else
        std::rotate(first + to, first + from, first + from + 1);
}

bool CPEElement::ChangeSubElementZOrder(int32_t from, int32_t to) {
    if (GetElementCount() < 2 || !GetElement(from) || !GetElement(to)) return false;
    moveChild(from, to);
    return true;
}

bool CPEElement::moveAmongSiblings(int32_t to) {
    if (!m_parent || m_parent->IsLocked()) return false;
    // Kept as a pointer, since its index may change with the move. Without a current child the
    // search below answers kNoIndex again.
    const CPEObject* current = m_parent->GetElement(m_parent->m_current);
    m_parent->moveChild(m_parent->FindElement(this), to);
    m_parent->m_current = m_parent->FindElement(current);
    return true;
}

bool CPEElement::passVisibleSibling(int32_t direction) {
    if (!m_parent || m_parent->IsLocked()) return false;
    int32_t to = m_parent->FindElement(this) + direction;
    // Already at the end counts as success. Otherwise hidden siblings are skipped: in A B C D with
    // B hidden, A going forward lands behind C, at index 2. When all siblings that way are hidden,
    // nothing moves and the answer is false.
    if (!m_parent->GetElement(to)) return true;
    for (; const CPEObject* sibling = m_parent->GetElement(to); to += direction)
        if (sibling->IsVisible()) return moveAmongSiblings(to);
    return false;
}

bool CPEElement::SendToBack() { return moveAmongSiblings(0); }
bool CPEElement::BringToFront() { return m_parent && moveAmongSiblings(m_parent->GetElementCount() - 1); }
bool CPEElement::BringForward() { return passVisibleSibling(+1); }
bool CPEElement::SendBackward() { return passVisibleSibling(-1); }

}  // namespace ProjectEngine
