// What lies directly in a page's foreground and background.

#include <algorithm>

#include "Kv4Prj/book/page/plain_page.h"

using namespace ProjectEngine;

namespace {

std::vector<IObject*> objectsOf(IPage* page) {
    std::vector<IObject*> objects;
    PH::EnumPageObjs(page, objects, false, false);
    return objects;
}

IKvPrjObjBase* queryAt(const std::vector<IObject*>& objects, int32_t index) {
    return index >= 0 && index < countOf(objects) ? CreateKv4PrjObj(objects[index], false) : nullptr;
}

// An index at or past the count turns into -1, which appends: with 3 objects, 5 lands on top while
// 2 goes in beneath the topmost.
bool insertAt(IPage& page, int32_t index, IObject* object) {
    return page.InsertObject(index < page.GetObjectCount() ? index : -1, object);
}

bool removeAt(IPage& page, int32_t index) { return index >= 0 && adopt(page.RemoveObjectRetain(index)); }

}  // namespace

IObject* CKv4PrjPage::holder(const char* name) {
    // From the top down, so the topmost of several objects with the name wins; without a page the
    // loop starts at -1 and never runs.
    for (int32_t i = m_page ? m_page->GetObjectCount() - 1 : -1; i >= 0; --i) {
        IObject* object = PH::GetSub(m_page, i);
        if (isNamed(*object, name) && object->BePLObject()) return object;
    }
    return nullptr;
}

// What is no foreground on a page without a foreground holder.
IObject* CKv4PrjPage::flatBackground() {
    IObject* background = GetBackgroundPlObj();
    return background ? background : objectOf(adopt(QueryBgSpreadObj()));
}

// Shifts a foreground index past the background of a flat page: with the background at 0, index 2
// becomes 3. Capping at the count keeps the sum from overflowing for a huge index. A negative
// index stays as it is, for removeAt to refuse and insertAt to pass on.
int32_t CKv4PrjPage::behindBackground(int32_t index) {
    if (index < 0) return index;
    return std::min(index, m_page->GetObjectCount()) + 1 + PH::GetPeObjIndex(m_page, flatBackground());
}

std::vector<IObject*> CKv4PrjPage::foregroundObjects() {
    if (IPage* foreground = GetForegroundPage()) return objectsOf(foreground);
    std::vector<IObject*> objects = objectsOf(m_page);
    std::erase(objects, flatBackground());
    return objects;
}

std::vector<IObject*> CKv4PrjPage::backgroundObjects() { return objectsOf(AutoGetBgPage()); }

IKvPrjObjBase* CKv4PrjPage::QueryFgObj(int32_t index) { return queryAt(foregroundObjects(), index); }

IKvPrjObjBase* CKv4PrjPage::QueryBgObj(int32_t index) { return queryAt(backgroundObjects(), index); }

int32_t CKv4PrjPage::QueryAllObjs(KvObjectList& objects) {
    const int32_t before = countOf(objects);
    for (IObject* object : foregroundObjects()) objects.push_back(CreateKv4PrjObj(object, true));
    // On a flat page both are the same page, and foregroundObjects() has been through it already.
    if (AutoGetFgPage() != AutoGetBgPage())
        for (IObject* object : backgroundObjects()) objects.push_back(CreateKv4PrjObj(object, true));
    return countOf(objects) - before;
}

int32_t CKv4PrjPage::InsertObjInFg(int32_t index, IKvPrjObjBase* object) {
    if (!m_page || !objectOf(object)) return 0;
    if (IPage* foreground = GetForegroundPage()) return insertAt(*foreground, index, objectOf(object));
    return insertAt(*m_page, behindBackground(index), objectOf(object));
}

int32_t CKv4PrjPage::RemoveObjInFg(int32_t index) {
    if (IPage* foreground = GetForegroundPage()) return removeAt(*foreground, index);
    return m_page && removeAt(*m_page, behindBackground(index));
}

int32_t CKv4PrjPage::InsertObjInBg(int32_t index, IKvPrjObjBase* object) {
    if (!objectOf(object)) return 0;
    IPage* background = GetBackgroundPage();
    // Without a holder the index plays no part, and InsertBgSpreadObj takes nothing but a
    // kKindBackground object.
    return background ? insertAt(*background, index, objectOf(object)) : InsertBgSpreadObj(object, 1);
}

int32_t CKv4PrjPage::RemoveObjInBg(int32_t index) {
    if (IPage* background = GetBackgroundPage()) return removeAt(*background, index);
    // Without a holder only index 0 can be removed; any other leaves `spread` null and answers 0
    // before m_page is used.
    const auto spread = adopt(index == 0 ? QueryBgSpreadObj() : nullptr);
    return spread && m_page->RemoveObject(spread->GetPeObj());
}

int32_t CKv4PrjPage::RemoveObj(IKvPrjObjBase* wrapper) {
    IObject* object = objectOf(wrapper);
    if (!object) return 0;
    // Objects nested deeper are in neither list and are refused. The removal goes to the page that
    // holds the object, which may be a holder's page and not m_page.
    for (const auto& objects : {foregroundObjects(), backgroundObjects()})
        if (std::ranges::count(objects, object)) return PH::GetFPage(object)->RemoveObject(object);
    return 0;
}

IKvPrjObjBase* CKv4PrjPage::QueryCurObj() {
    IObject* current = GetCurObject();
    return current == GetForegroundObj() ? nullptr : CreateKv4PrjObj(current, true);
}

int32_t CKv4PrjPage::SetCurObj(IKvPrjObjBase* object) {
    SetCurObject(objectOf(object));
    return 1;
}

void CKv4PrjPage::SetCurObject(IObject* object) {
    if (m_page) m_page->SetCurObject(object);
}

IKvPrjObjBase* CKv4PrjPage::QueryBgSpreadObj() {
    // Temporary objects at the bottom are passed over, but the first other object that is no
    // background ends the search: a background above an ordinary object is not found. The caller
    // owns the reference.
    for (IObject* object : backgroundObjects()) {
        auto wrapper = wrapOuter(object);
        if (isKind(wrapper, kKindBackground)) return wrapper.Detach();
        if (!KVPRJ::IsTmpPeObj(object)) break;
    }
    return nullptr;
}

IKvPrjObjBase* CKv4PrjPage::QueryBgSpreadObjEx(IKvPrjObjBase** second) {
    if (!second) return QueryBgSpreadObj();
    CKVAutoPtr<IKvPrjObjBase> first, last;
    for (IObject* object : backgroundObjects()) {
        auto wrapper = wrapOuter(object);
        // Each later hit replaces `last`, so three hits give the first and the third. Unlike in
        // QueryBgSpreadObj, ordinary objects don't end the search, and kKindPaper counts.
        if (isKind(wrapper, kKindBackground) || isKind(wrapper, kKindPaper))
            (first ? last : first) = std::move(wrapper);
    }
    if (last) *second = last.Detach();
    return first.Detach();
}

int32_t CKv4PrjPage::UpdateKvBkgObjRect() { return KVPRJ::UpdateKvBkgObjRect(adopt(QueryBgSpreadObj())); }

int32_t CKv4PrjPage::InsertBgSpreadObj(IKvPrjObjBase* background, int32_t enable) {
    IPage* target = AutoGetBgPage();
    IObject* object = objectOf(background);
    // A locked page would let the old background go, and take no new one.
    if (!target || target->IsLocked() || !object || !isKind(background, kKindBackground)) return 0;

    int32_t index = 0;
    // An old background in the right half stays, and the new one goes in at 0. Otherwise the new
    // one takes the old one's place in the stack, so the index has to be read before the removal.
    if (const auto old = adopt(QueryBgSpreadObj()); old && !isInRightHalf(*old)) {
        index = PH::GetPeObjIndex(target, old->GetPeObj());
        target->RemoveObject(old->GetPeObj());
    }
    tagTransInfo placement = placementOf(object);
    placement.rx = placement.ry = 1.0 / CPETransInfoHelper::GetPageOnesize(target);
    place(object, placement);

    // Inserted before the updates: UpdateKvUserBkgObjOpacity is given just the page, so the new
    // background has to be there by then.
    target->InsertObject(index, object);
    KVPRJ::UpdateKvBkgObjRect(background);
    KVPRJ::UpdateKvUserBkgObjOpacity(this);
    object->Enable(enable != 0);
    return 1;
}
