/*
 * Builds the book's view of a page around an inner page that holds the content. Name and side come
 * from the page's index in the book, and the photo area is placed from the sheet's geometry.
 * Objects are inserted and removed through the forwarding base, so they end up in the inner page.
 * The book pointer may be null, and the methods that need an index test it first.
 */
#include "Kv4Prj/book/page/book_page.h"

#include "Kv4Prj/book/page/butterfly_page.h"
#include "Kv4Prj/book/page/photo_areas.h"

using namespace ProjectEngine;

IKv4BookPage* NewBookPage(IKv4PrjPage* inner, IKv4BookPrj* book, BookBinding binding) {
    if (binding == BookBinding::Butterfly) return new CKv4PrjButterflyPage(inner, book);
    return new CKv4PrjBookPage(inner, book);
}

// Answers 0 on success and 1 for a null out or another id, which leave *out as it was. The pointer
// handed out carries its own reference.
int32_t CKv4PrjBookPage::QueryInterfaceImp(const OPR_GUID& id, void** out) {
    if (!out || id != IID_Kv4BookPage) return 1;
    *out = share<IKv4BookPage>(this).Detach();
    return 0;
}

int32_t CKv4PrjBookPage::Clone(IKv4PrjPage** clone) {
    if (!clone) return 1;
    IKv4PrjPage* copy = nullptr;
    if (inner()) inner()->Clone(&copy);
    *clone = NewBookPage(copy, m_book, binding());
    return 0;
}

int32_t CKv4PrjBookPage::GetName(CQuvStringW& name) {
    // Indices start at 0 and names at 1, so index 4 is named "5". The lambda uses m_book untested,
    // so test it before the call.
    const auto number = [this] { return MWFormat(u"%d", m_book->GetInnerPageIndex(this) + 1); };
    if (GetModInternal()) {
        if (GetPePage()) name = m_book ? number() : CQuvStringW();
        return 0;
    }
    if (IsCover())
        name = u"C";
    else if (m_book)
        name = number();
    return 1;
}

// In a lay-flat book only the first and the last page can be single ones.
bool CKv4PrjBookPage::alternatesSides() { return !m_book->IsButterflyBinding() || IsButterflyInnerPage(); }

// The book opens on a right-hand page: index 0 is right, 1 is left, 2 is right. Where sides do not
// alternate, with 10 inner pages, index 9 is left and index 0 is right.
int32_t CKv4PrjBookPage::IsLeft() {
    if (!m_book) return 0;
    const int32_t index = m_book->GetInnerPageIndex(this);
    return alternatesSides() ? index % 2 : index == m_book->GetInnerPagesCount() - 1;
}

int32_t CKv4PrjBookPage::IsRight() {
    if (!m_book) return 0;
    const int32_t index = m_book->GetInnerPageIndex(this);
    return alternatesSides() ? index % 2 == 0 : index == 0;
}

int32_t CKv4PrjBookPage::PrepareForOut() {
    for (const char* name : {"top2corner", "topcorner", "bottom2corner", "bottomcorner"})
        if (IObject* corner = PH::FindObjByID(GetPePage(), name)) GetPePage()->RemoveObject(corner);
    const auto area = adopt(QueryPhotoLayoutObj());
    return area ? area->PrepareForOut() : 0;
}

CKVAutoPtr<IKvPrjObjSmartPhotoLayout> CKv4PrjBookPage::addPhotoArea(IKv4PrjFactory& factory) {
    auto area = share(as<IKvPrjObjSmartPhotoLayout>(wrapOuter(adopt(factory.CreateSmartPhotoLayoutObj()))));
    if (!InsertObjInFg(-1, area)) area.release();
    return area;
}

// An existing area is returned as it is, and a new one needs both create and a factory. The caller
// owns the returned reference.
IKvPrjObjSmartPhotoLayout* CKv4PrjBookPage::QuerySmartPhotoLayoutObj(IKv4PrjFactory* factory, int32_t create,
                                                                     IKvPrjObjSmartPhotoLayout** second) {
    if (second) *second = nullptr;
    auto area = topPhotoArea(AutoGetFgPage());
    if (!area && create && factory) {
        area = addPhotoArea(*factory);
        InitSmartPhotoLayoutRect(area, nullptr);
    }
    return area.Detach();
}

void CKv4PrjBookPage::InitSmartPhotoLayoutRect(IKvPrjObjSmartPhotoLayout* first, IKvPrjObjSmartPhotoLayout*) {
    IObject* area = objectOf(first);
    if (!area) return;
    tagDRECT rect = sheet::foregroundFromCentre(*this);
    if (first->IsThemeLayout()) {
        const tagDSIZE room = sizeOf(rect);
        const double spare = sheet::spareHeight(*this, *area, {toI32(room.cx), toI32(room.cy)});
        const double above = sheet::shareAbove(*this);
        // The spare height is split between top and bottom. With 40 to spare and a share of 0.25
        // above, the top moves by 10 and the bottom by 30.
        rect.top += spare * above;
        rect.bottom -= spare * (1 - above);
    }
    CPETransInfoHelper::SetImgObjRect(area, rect);
}

void CKv4PrjBookPage::Reset() {
    // Counts down because a removal shifts the objects behind it. The foreground must be cleared
    // first, so that the cells found below are those left outside it.
    for (int32_t i = GetFgObjsCount() - 1; i >= 0; --i) RemoveObjInFg(i);
    // What reaches over the cut lies in the background. A locked picture there is the designer's.
    for (const auto& cell : cellsOf(*this))
        if (IObject* photo = cell->GetUserImgObj(); photo && !photo->IsLocked())
            PH::RemoveObjFromParent(cell->GetPeObj());
}
