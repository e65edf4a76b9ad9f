/*
 * Brings the inner pages of a book to a wanted number and works out the limits that the page
 * commands keep. The number is given in printed pages and turned into real ones, as a spread
 * counts twice. New pages go in before the logo pages and a fixed last page, and surplus ones are
 * taken from that same place backwards. No undo node is made here.
 */
#include <algorithm>

#include "Kv4Prj/tools/inner_pages.h"
#include "Kv4Prj/tools/tools.h"

namespace {

// Fewer than that many when one could not be made.
BookPages makePages(IKvBookModuleInternal& module, IKv4BookPrj& book, int32_t place, int32_t count) {
    // A theme book gets each page made for its own index. In other books the pages are clones of
    // one seed, and each gets its own paper.
    const bool theme = book.IsThemeBook();
    const BookPagePtr seed = adopt(theme ? nullptr : module.CreateBookPage(0, 0));
    BookPages pages;
    for (int32_t index = place; index < place + count && (theme || seed); ++index) {
        const BookPagePtr page = theme ? adopt(module.CreateBookPage(index, 0)) : cloneOf(*seed);
        if (!page) break;
        if (!theme) {
            CQuvStringW paper = book.GetPageThemePapers(index + 1);
            if (paper.IsEmpty()) book.GetBkgObjID(paper, index + 1);
            KVPRJ::SetBackground4KVPage(page, nullptr, nullptr, paper);
        }
        pages.push_back(page);
    }
    return pages;
}

bool grow(IKvBookModuleInternal& module, IKv4BookPrj& book, int32_t place, int32_t count) {
    // All pages are made before the first is inserted, so a page that can't be made leaves the
    // book as it was.
    const BookPages pages = makePages(module, book, place, count);
    if (std::ssize(pages) < count) return false;
    for (const BookPagePtr& page : pages)
        if (!book.InsertInnerPage(place++, page)) return false;
    return true;
}

bool shrink(IKv4BookPrj& book, int32_t end, int32_t count) {
    if (count > end) return false;
    for (int32_t index = end - 1; index >= end - count; --index)
        if (!dropInnerPage(book, index)) return false;
    keepCurrentPageInside(book);
    return true;
}

}  // namespace

PageLimits pageLimitsOf(IKvBookModuleInternal& module, int32_t pagesBefore) {
    PageLimits limits;
    module.GetCurBookMinMaxInnerPages(limits.least, limits.most, false);
    // A product answers one page for what the catalogue leaves out.
    if (limits.most <= 1) limits.most = PageLimits::kNoMost;
    // One that has lost a page still grows by leaves.
    if (pagesBefore > limits.most) limits.most = pagesBefore + pagesBefore % 2;
    return limits;
}

bool CDoChangeBookInnerPagesNum::SetBookNewInnerNum(IKv4BookPrj* given, int32_t printedPages, bool userChange) {
    const BookPtr book = givenOrCurrentBook(given, m_module);
    if (!book || !m_module || printedPages <= 0) return false;
    const int32_t present = book->GetInnerPagesCount(1);
    if (!book->IsButterflyBinding() && printedPages % 2 != 0) return false;
    if (printedPages == present) return true;

    const int32_t end = book->GetInnerPagesCount() - book->GetLogoPageCount() - endsWithFixedPage(*book);
    // Going from 12 to 16 printed pages adds two spreads to a lay-flat book, but four pages to
    // another.
    const int32_t more = (printedPages - present) / printedSidesOfAPage(*book);
    if (!(more > 0 ? grow(*m_module, *book, std::max(end, 0), more) : shrink(*book, end, -more))) return false;
    if (userChange) book->SetPropInt(u"FixedCountInAutoFill", 1);
    return true;
}
