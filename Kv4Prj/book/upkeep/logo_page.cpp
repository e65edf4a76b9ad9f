/*
 * Takes the logo pages off a book's end and puts one back, behind a blank page where the option
 * asks for it. ProcessLogoPage runs the sequence: old logo pages go, empty pages make room, then
 * the new ones are appended. The two page members carry state between calls: ReserveLogoPage fills
 * them, and the append methods create a page when they hold none. A caller that rebuilds the inner
 * pages has to reserve first.
 */
#include "Kv4Prj/book/upkeep/logo_page.h"

#include "Kv4Prj/book/page/photo_areas.h"
#include "Kv4Prj/book/page/plain_page.h"

using Logo = Rovenqua::_LogoDetail;

namespace {

bool endsWithLogoPage(IKv4BookPrj& book) {
    const auto last = adopt(book.QueryInnerPage(book.GetInnerPagesCount() - 1));
    return last && last->IsLogoPage(1);
}

void clearAndFlag(IKv4BookPage& page, LogoPageFlag flag) {
    PH::RemovePePageObjs(page.AutoGetBgPage());
    PH::RemovePePageObjs(page.AutoGetFgPage());
    page.SetPropInt(u"LogoPageFlag", flag);
}

}  // namespace

void MarkAsThemePage(IKv4PrjPage& page) {
    CKv4PrjPage(nullptr, page.GetForegroundPage()).SetPropInt(u"themepage", 1);
    const PhotoAreas areas = photoAreasOf(page);
    if (areas.first) areas.first->SetThemeLayout(1);
    if (areas.second) areas.second->SetThemeLayout(1);
}

void CKv4LogoPageTool::ReserveLogoPage(IKv4BookPrj* book) {
    for (int32_t i = book ? book->GetInnerPagesCount() - 1 : 0; i >= 1; --i) {
        const auto page = adopt(book->QueryInnerPage(i));
        const int32_t flag = logoFlagOf(*page);
        // The walk starts at the back and ends at the first ordinary page, so flagged pages
        // further forward are not kept.
        if (flag == kOrdinaryPage) return;
        if (flag == kBlankBeforeLogoPage) m_blankPage = page;
        if (flag == kLogoPage) m_logoPage = page;
    }
}

int32_t CKv4LogoPageTool::RemoveLogoPage(IKv4BookPrj* book) {
    // Repeats while another logo page is last; a failed removal has to end the loop, or it would
    // not stop.
    bool removed = false;
    while (book && endsWithLogoPage(*book) && book->RemoveInnerpage(book->GetInnerPagesCount() - 1)) removed = true;
    return removed;
}

int32_t CKv4LogoPageTool::TryRemoveEmptyPages(IKv4BookPrj* book, int32_t count) {
    std::vector<int32_t> spare;
    for (int32_t i = book ? book->GetInnerPagesCount() - 1 : -1; i >= 0 && countOf(spare) < count; --i) {
        const auto page = adopt(book->QueryInnerPage(i));
        if (!page->IsLogoPage(1) && (page->IsAssist() || page->IsPageEmpty())) spare.push_back(i);
    }
    if (countOf(spare) < count) return 0;
    int32_t removed = 0;
    // The indexes were gathered from the back, so they fall: with 7 and 3, removing 7 leaves page
    // 3 where it was.
    for (const int32_t index : spare) removed += book->RemoveInnerpage(index);
    return removed;
}

int32_t CKv4LogoPageTool::ProcessLogoPage(IKv4BookPrj* book, int32_t removeFirst, uint32_t flags) {
    return ProcessLogoPage(book, removeFirst, flags, logoPageOption());
}

int32_t CKv4LogoPageTool::ProcessLogoPage(IKv4BookPrj* book, int32_t removeFirst, uint32_t flags, uint32_t option) {
    if (!book || !book->GetPePrj() || book->IsButterflyBinding() || option > Logo::kWithBlankPage) return 0;
    const bool hasOne = endsWithLogoPage(*book);
    // With a logo page present and removeFirst set, even kNone goes on and renews it.
    if (hasOne ? !removeFirst : option == Logo::kNone) return 0;
    RemoveLogoPage(book);

    // Asked twice, since trimming changes the count. With kKeepCountEven and 12 pages, one empty
    // page goes, and 11 plus the logo page make 12; if none can go, a blank page joins and the
    // book ends with 14.
    const auto needsBlankPage = [&] {
        return option == Logo::kWithBlankPage ||
               (option == Logo::kKeepCountEven && book->GetInnerPagesCount() % 2 == 0);
    };
    if (!(flags & kKeepEmptyPages) && needsBlankPage())
        TryRemoveEmptyPages(book, option == Logo::kWithBlankPage ? 2 : 1);
    if (needsBlankPage()) appendBlankPage(*book, book->GetInnerPagesCount(), option == Logo::kWithBlankPage);
    appendLogoPage(*book);
    return 1;
}

void CKv4LogoPageTool::appendBlankPage(IKv4BookPrj& book, int32_t innerIndex, bool cleared) {
    if (!m_blankPage) m_blankPage.Attach(book.CreateEmptySmartPage(innerIndex, 0, nullptr));
    if (!m_blankPage) return;
    if (cleared) clearAndFlag(*m_blankPage, kBlankBeforeLogoPage);
    if (book.IsThemeBook()) MarkAsThemePage(*m_blankPage);
    book.InsertInnerPage(-1, m_blankPage);
}

void CKv4LogoPageTool::appendLogoPage(IKv4BookPrj& book) {
    // A reserved logo page goes back as it is; only a new one is emptied and flagged.
    if (!m_logoPage) {
        m_logoPage.Attach(book.CreateEmptySmartPage(0, 0, nullptr));
        if (m_logoPage) clearAndFlag(*m_logoPage, kLogoPage);
    }
    book.InsertInnerPage(-1, m_logoPage);
}
