// What the editing tools may do with a book page.

#include "Kv4Prj/book/page/book_page.h"
#include "Kv4Prj/framework/book_tools.h"

using namespace ProjectEngine;

namespace {

// The framework's book, which need not be the one that made the page.
struct CurrentBook {
    // Without a book the constructor stops, leaving hasProduct false and type 0. So a true
    // hasProduct also proves that book is set, and callers below rely on that before they
    // dereference it.
    CurrentBook() : book(currentBook(GetModInternal())) {
        if (!book) return;
        const auto product = productOf(GetModInternal(), book->GetProductID());
        hasProduct = product != nullptr;
        type = product ? product->GetBookType() : 0;
    }

    bool hasEditableCovers() const { return type == BOOK_CUSTOM_HARD_E || type == BOOK_CUSTOM_HARD_F; }
    // The fallback fills both limits and stands if the framework leaves them alone. A fallback of
    // 0 makes a "fewer than" test fail. Call it only when a book was found, since the framework
    // pointer is used untested.
    int32_t mostPages(int32_t otherwise) const {
        int32_t min = otherwise, max = otherwise;
        GetModInternal()->GetCurBookMinMaxInnerPages(min, max, false);
        return max;
    }

    CKVAutoPtr<IKv4BookPrj> book;
    bool hasProduct = false;
    int32_t type = 0;
};

bool isOneOf(uint32_t type, std::initializer_list<PageType> types) {
    for (const PageType other : types)
        if (type == other) return true;
    return false;
}

// Common ground for removing and moving. Pages with a logo flag stay, as do single pages in a
// lay-flat book, and an assist page may go only when it is not empty.
bool mayLeaveItsPlace(IKv4BookPage& page, IKv4BookPrj& book) {
    if (page.GetPageType() != kPageTypeInner || page.IsLogoPage(1)) return false;
    if (book.IsButterflyBinding() && !page.IsButterflyInnerPage()) return false;
    return !page.IsAssist() || !page.IsPageEmpty();
}

bool mayChangeLayout(IKv4BookPage& page) {
    if (!isOneOf(page.GetPageType(), {kPageTypeSpreadCover, kPageTypeInner}) || page.IsLogoPage(1)) return false;
    // A graduation info page needs an existing photo area. The query passes create as 0, so asking
    // never adds one.
    return !page.IsGradInfo() || adopt(page.QuerySmartPhotoLayoutObj(nullptr, 0, nullptr));
}

bool mayGetPredecessor(IKv4BookPage& page, IKv4BookPrj& book, int32_t innerIndex) {
    if (!isOneOf(page.GetPageType(), {kPageTypeInner, kPageTypeInnerBackCover, kPageTypeInnerFrontCover})) return false;
    return (!book.IsButterflyBinding() || book.IsButterflyInnerPage(innerIndex)) && page.IsCanInsertBefore();
}

// A full book can still give up an empty page.
bool hasRoom(const CurrentBook& current) {
    IKv4BookPrj& book = *current.book;
    if (book.GetInnerPagesCount(1) < current.mostPages(1)) return true;
    for (int32_t i = book.GetInnerPagesCount() - 1; i >= 0; --i)
        if (adopt(book.QueryInnerPage(i))->IsPageEmpty()) return true;
    return false;
}

// Stricter than hasRoom, since an empty page does not help here: with a limit of 20, a book of 19
// pages passes and one of 20 does not.
bool mayGetNewPredecessor(IKv4BookPage& page, const CurrentBook& current) {
    return page.IsInner() && page.IsCanInsertBefore() && current.type != BOOK_THUMB_COPIES &&
           current.book->GetInnerPagesCount() < current.mostPages(0);
}

}  // namespace

int32_t CKv4PrjBookPage::GetBookType() { return CurrentBook().type; }

int32_t CKv4PrjBookPage::IsLogoPage(int32_t blankBeforeCounts) {
    const int32_t flag = logoFlagOf(*this);
    // With blankBeforeCounts set, any flag but the ordinary one counts. With 0, just the logo page
    // itself does.
    return blankBeforeCounts ? flag != kOrdinaryPage : flag == kLogoPage;
}

int32_t CKv4PrjBookPage::IsCanEdit() {
    const CurrentBook current;
    if (!current.hasProduct) return 0;
    if (GetPageType() == kPageTypeSpreadCover) return 1;
    // Covers other than the spread cover are editable in two book types. Inner pages are, unless
    // they carry a logo flag.
    return IsCover() ? current.hasEditableCovers() : !IsLogoPage(1);
}

int32_t CKv4PrjBookPage::IsCanInsertBefore() {
    if (!m_book) return 0;
    switch (GetPageType()) {
        case kPageTypeInner:
            // A logo page refuses a predecessor when the logo option includes a blank page.
            return !IsLogoPage(0) || logoPageOption() != Rovenqua::_LogoDetail::kWithBlankPage;
        case kPageTypeOuterFrontCover:
        case kPageTypeInnerFrontCover:
        case kPageTypeSpreadCover:
            return 0;
        case kPageTypeOuterBackCover:
            return GetBookType() == BOOK_THUMB_COPIES;
        default:
            return 1;
    }
}

// Several tests can be asked in one call, and the first that fails gives 0. Order matters: an
// editable hard cover answers 1 to the layout test at once, and the smart-page test returns its
// own result, so the tests after them are not reached.
int32_t CKv4PrjBookPage::TestPEPage(uint32_t tests) {
    if (!CKv4PrjPageAggregationImp::TestPEPage(tests)) return 0;
    const CurrentBook current;
    if (!current.hasProduct) return 0;
    IKv4BookPrj& book = *current.book;
    const uint32_t type = GetPageType();
    const bool leaves = tests & (kPageTestRemove | kPageTestMove);

    // The page must belong to the current book itself, because the index below is looked up there.
    if (leaves && (m_book != &book || !mayLeaveItsPlace(*this, book))) return 0;
    if ((tests & kPageTestRemove) && current.type == BOOK_THUMB_COPIES) return 0;
    if (tests & kPageTestEditLayout) {
        if (current.hasEditableCovers() && isOneOf(type, {kPageTypeOuterFrontCover, kPageTypeOuterBackCover})) return 1;
        if (!mayChangeLayout(*this)) return 0;
    }
    // Stays -1 for pages of another type, which the remove and move test below takes as having no
    // place.
    const int32_t innerIndex = type == kPageTypeInner ? book.GetInnerPageIndex(this) : -1;
    if ((tests & kPageTestInsertBefore) && !mayGetPredecessor(*this, book, innerIndex)) return 0;
    if (leaves && (innerIndex < 0 || (innerIndex == 0 && book.IsFirstInnerPageFixed()))) return 0;
    // Adding is for inner pages not yet in the book, so an index of 0 or more is refused.
    if ((tests & kPageTestAddToBook) && (type != kPageTypeInner || innerIndex >= 0 || !hasRoom(current))) return 0;
    if ((tests & kPageTestNewPageBefore) && !mayGetNewPredecessor(*this, current)) return 0;
    if (tests & kPageTestSmartBookPage) return !book.IsThemeBook() && IsInner() && !IsLogoPage(1);
    return !(tests & kPageTestNotSpreadCover) || type != kPageTypeSpreadCover;
}
