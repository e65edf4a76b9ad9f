/*
 * Keeps the tree that pages, containers, layers and masks hang in, and passes requests and changes
 * along it. A request or cancel from a caller first restarts the objects above, from the parent to
 * the root, then acts on the object itself. A change of settings or place goes through
 * `OnObjOutputChanged`, upwards to parents and downwards to children. Places and limits are not
 * stored but worked out through `m_parent` when asked for, so that link and the parent's list must
 * change together.
 */
#include "render/render_object.h"

#include <cstring>

namespace DozezUveraEngine {

// Leaves the parent first, then empties the list from its end. The loop ends because `dismiss`
// takes the child out of `m_children`, whether or not it also deletes it.
CRenderObj::~CRenderObj() {
    leaveParent();
    while (CRenderObj* const child = m_children.Tail()) dismiss(child);
}

// --- Observers and requests

Result CRenderObj::AddObserver(IDataObserver* observer) {
    if (!observer) return kBadArgument;
    const Locked locked(m_observerLock);
    m_observers.push_back(observer);
    m_observers.erase(std::unique(m_observers.begin(), m_observers.end()), m_observers.end());
    return kOk;
}

Result CRenderObj::RemoveObserver(IDataObserver* observer) {
    const Locked locked(m_observerLock);
    std::erase(m_observers, observer);
    return kOk;
}

void CRenderObj::report() {
    // Held while the observers run. One that removes itself from its callback takes this lock
    // again on the same thread, so it has to allow re-entry.
    const Locked locked(m_observerLock);
    ++m_reportCount;
    tellAll(m_observers, [this](IDataObserver& observer) { observer.OnDataReady(this); });
}

Result CRenderObj::Request(const _tagDATA_REGION* region, DataRequestMode mode, uint32_t colorId) {
    return requestFromOutside(region, {.mode = mode, .colorId = colorId});
}

Result CRenderObj::Request(const _tagDATA_REGION* region, DataRequestMode mode, uint32_t colorId,
                           uint32_t maskColorId) {
    // No colour id is 0, and inside that means "without a mask".
    return requestFromOutside(region,
                              {.mode = mode, .colorId = colorId, .maskColorId = maskColorId ? maskColorId : ~0u});
}

// An object holds one request. Whoever gives it another takes away what its page was made of.
Result CRenderObj::requestFromOutside(const _tagDATA_REGION* region, PixelRequest request) {
    if (!region || !(request.wantsFast() || request.wantsHigh())) return kBadArgument;
    request.region = *region;
    restartAncestors();
    return RequestInternally(request);
}

Result CRenderObj::CancelRequest() {
    // As with a new request: what the objects above were making counted on the one that now ends.
    restartAncestors();
    CancelInternally();
    return kOk;
}

void CRenderObj::restartAncestors() {
    for (CRenderObj* above = m_parent; above; above = above->m_parent) above->restart();
}

// --- Settings

Result CRenderObj::SetSize(double width, double height) {
    if (width == m_settings.width && height == m_settings.height) return kOk;
    m_settings.width = width;
    m_settings.height = height;
    OnObjOutputChanged(true, true);
    return kOk;
}

Result CRenderObj::GetSize(double* width, double* height) {
    give(width, m_settings.width);
    give(height, m_settings.height);
    return kOk;
}

Result CRenderObj::SetMatrix(const _tagMATRIX* matrix) {
    if (!matrix) return kBadArgument;
    // By its bytes, so that a matrix with NaN equals itself.
    if (std::memcmp(matrix, &m_settings.matrix, sizeof(*matrix)) == 0) return kOk;
    m_settings.matrix = *matrix;
    OnObjOutputChanged(true, true);
    return kOk;
}

Result CRenderObj::GetMatrix(_tagMATRIX* matrix) {
    give(matrix, m_settings.matrix);
    return kOk;
}

Result CRenderObj::EnableShadow(ShadowType type, bool enable) {
    // An unknown type answers kOk and changes nothing.
    return isShadowType(type) ? change(m_settings.shadows[type].enabled, enable) : kOk;
}

Result CRenderObj::SetShadowParam(ShadowType type, const _tagSHADOW_PARAM* shadow) {
    if (!shadow) return kBadArgument;
    return isShadowType(type) ? change(m_settings.shadows[type].param, *shadow) : kOk;
}

// The two directions never mix: the way up carries (true, false), the way down (false, true). If A
// and B lie in R, a change of A reaches R and A's children, but not B.
void CRenderObj::OnObjOutputChanged(bool self, bool children) {
    if (self && m_parent) m_parent->OnObjOutputChanged(true, false);
    if (!children) return;
    for (CRenderObj* child : m_children) child->OnObjOutputChanged(false, true);
}

// --- Geometry

Result CRenderObj::GetMatrixToContext(_tagMATRIX* matrix) { return give(matrix, toContext()); }

_tagMATRIX CRenderObj::toContext() const {
    if (!m_parent) return m_settings.matrix;
    _tagMATRIX matrix = m_parent->toContext();
    // Own matrix first, then all above. With a scale of 2 and an offset of 10 here and a scale of
    // 3 in the parent, 1 becomes 12, then 36. `matrix` is both input and result.
    CMatrix::Multiply(&m_settings.matrix, &matrix, &matrix);
    return matrix;
}

__tag_rect CRenderObj::freeBox(Extent) { return outline().box(); }

__tag_rect CRenderObj::boundingBox(Extent) {
    const __tag_rect box = outline().box();
    // The parent's box is cut to its own parent in turn, until one is not limited. A box from 0 to
    // 100 in a parent from 50 to 200 leaves 50 to 100. Being exact, it keeps the child out of the
    // parent's drop shadow.
    return m_settings.limitedToParent && m_parent ? intersect(box, m_parent->boundingBox(Extent::kExact)) : box;
}

// --- The tree

Result CRenderObj::ChangeChildZOrder(IRenderObj* child, int32_t delta) {
    const Locked locked(m_childrenLock);
    const int32_t index = m_children.Index(objectOf(child));
    if (index < 0) return kBadArgument;
    m_children.ChangeIndex(index, delta);
    OnObjOutputChanged(true, false);
    return kOk;
}

bool CRenderObj::adopt(CRenderObj& item) {
    // Starts at this object, so an item can go neither into itself nor below itself. Refused, it
    // keeps its old place.
    for (const CRenderObj* above = this; above; above = above->m_parent)
        if (above == &item) return false;
    item.leaveParent();
    item.m_parent = this;
    item.OnObjOutputChanged(true, true);
    return true;
}

Result CRenderObj::InsertChild(CRenderObj* child, int32_t index) {
    if (!child) return kOk;
    const Locked locked(m_childrenLock);
    if (!adopt(*child)) return kBadArgument;
    // `adopt` has already taken the child out of its old place, so within the same parent the
    // index counts in the list without it.
    m_children.Insert(index, child);
    return kOk;
}

void CRenderObj::RemoveChild(CRenderObj* item) {
    if (!item || item->m_parent != this) return;
    item->leaveParent();
    // Its parent has been told by `leaveParent`; those below are told here, as their way to the
    // context is now shorter.
    item->OnObjOutputChanged(false, true);
}

void CRenderObj::dismiss(CRenderObj* item) {
    // Unlinked before the delete, so the item's destructor finds no parent to leave.
    RemoveChild(item);
    if (m_context.GetChildrenDeletion()) delete item;
}

void CRenderObj::forget(CRenderObj& item) { m_children.Remove(&item); }

void CRenderObj::leaveParent() {
    CRenderObj* const parent = m_parent;
    if (!parent) return;
    const Locked locked(parent->m_childrenLock);
    m_parent = nullptr;
    parent->forget(*this);
    parent->OnObjOutputChanged(true, false);
}

}  // namespace DozezUveraEngine
