// Inserting, removing and moving pages. A book keeps a number of pages that can be bound: blank "assist" pages come
// and go for that, inside the same undo node.

#include <algorithm>

#include "Kv4Prj/tools/inner_pages.h"
#include "Kv4Prj/tools/tools.h"
#include "Kv4Prj/tools/undo_pages.h"

namespace {

// One command's change of the list of pages.
class PageEdit {
public:
    // A command makes its PageEdit only after its own checks have passed, so a request refused by
    // those checks opens no node.
    explicit PageEdit(IKv4Prj& project) : m_project(project), m_node(adopt(new CBookPagesChangeUndoRedo(&project))) {
        project.BeginReSortPagePaper();
        m_node->Begin();
    }
    // Both corrections run before End, so they are taken back together with the command. Detach
    // hands the node's reference to the caller. When no undo is asked for, the node goes away with
    // this object. The answer is true in each case, so a command can return it directly.
    bool finish(int32_t firstChanged, IKVUndoRedoNode** undo) {
        settlePages(m_project, firstChanged);
        keepCurrentPageInside(m_project);
        m_node->End();
        if (undo) *undo = m_node.Detach();
        return true;
    }

private:
    IKv4Prj& m_project;
    CKVAutoPtr<CBookPagesChangeUndoRedo> m_node;
};

enum class Removable { AnyPage, EmptyPages, EmptyAssistPages };

// The page behind a cover's window, or the inside of a lay-flat book's cover.
bool startsWithFixedPage(IKv4BookPrj& book) {
    return book.IsFirstInnerPageFixed() || (book.IsButterflyBinding() && book.IsSupportCover(kPageTypeInnerFrontCover));
}

// From the end; fixed and logo pages stay. Answers how many went.
int32_t RemoveInnerPages(IKv4BookPrj& book, int32_t count, Removable which) {
    int32_t removed = 0;
    // True counts as 1 here, so with a fixed first page the loop never reaches index 0. A fixed
    // last page takes one off the start: with eight pages the loop then begins at 8 - 1 - 1 = 6.
    const int32_t first = startsWithFixedPage(book);
    for (int32_t index = book.GetInnerPagesCount() - 1 - endsWithFixedPage(book); index >= first && removed < count;
         --index) {
        const BookPagePtr page = adopt(book.QueryInnerPage(index));
        if (!page || page->IsLogoPage(1)) continue;
        // Only the run of assist pages at the end is open to this choice, as the first other page
        // stops the search. EmptyPages, by contrast, passes over filled pages and finds empty ones
        // further ahead.
        if (which == Removable::EmptyAssistPages && !page->IsAssist()) break;
        // Going downwards, a dropped page shifts only pages already looked at, so the next index
        // still fits. A page that could not be dropped is not counted.
        if (which == Removable::AnyPage || page->IsPageEmpty()) removed += dropInnerPage(book, index);
    }
    return removed;
}

// A lay-flat book changes only among its spreads.
bool layFlatAllows(IKv4BookPrj& book, const tagPagesChangeParam& change, bool testsPage) {
    if (testsPage && !(change.page && change.page->IsButterflyInnerPage())) return false;
    // The index of the change counts all pages of the book, covers included, and is compared with
    // the ends in that same count.
    int32_t first = 0, last = 0;
    book.GetInnerPagesIndex(first, last);
    return !book.IsSupportCover(kPageTypeInnerFrontCover) || (change.index != first && change.index != last);
}

// Where the pages are, ascending. Empty when one is not in the project, or is listed twice.
std::vector<int32_t> placesOf(IKv4Prj& project, const std::vector<IKv4PrjPage*>& pages) {
    std::vector<int32_t> places;
    // A null page counts as -1. Sorting brings negative places to the front and equal ones side by
    // side, so the two tests below cover the whole list.
    for (IKv4PrjPage* page : pages) places.push_back(page ? project.GetKvPageIndex(page) : -1);
    std::ranges::sort(places);
    if (places.empty() || places.front() < 0 || std::ranges::adjacent_find(places) != places.end()) return {};
    return places;
}

// Covers stay where they are, and so does the page behind a cover's window: what would go before it goes behind it.
bool mayMove(IKv4BookPrj& book, const std::vector<int32_t>& places, int32_t& target) {
    int32_t first = 0, last = 0;
    book.GetNotFixedPagesIndex(first, last);
    // The target is changed for the caller as well, who goes on with the corrected one.
    // CanInsertInnerPageBefore is then asked about the place really used.
    if (book.IsFirstInnerPageFixed() && target == first - 1) target = first;
    return places.front() >= first && places.back() <= last && book.CanInsertInnerPageBefore(target);
}

bool DoChangePagesZorder(IKv4Prj& project, const std::vector<IKv4PrjPage*>& pages, int32_t target,
                         IKVUndoRedoNode** undo) {
    const std::vector<int32_t> places = placesOf(project, pages);
    if (places.empty() || project.GetPePrj()->IsLocked()) return false;
    const BookPtr book = asBook(&project);
    if (book ? !mayMove(*book, places, target) : target < 0 || target > project.GetKvPageCount()) return false;
    // Pages at 2 and 3 are one block, as 3 - 2 + 1 equals their number. Targets 2, 3 and 4 would
    // put the block where it already is, so they are refused before a node is opened.
    const bool oneBlock = places.back() - places.front() + 1 == std::ssize(places);
    if (oneBlock && target >= places.front() && target <= places.back() + 1) return false;

    PageEdit edit(project);
    // Removing from the highest place down keeps the lower places valid. Each page taken from
    // ahead of the target moves the target down by one: places 1 and 4 with target 3 end at target
    // 2.
    for (auto place = places.rbegin(); place != places.rend(); ++place) {
        if (target > *place) --target;
        project.RemovePage(*place);
    }
    // Inserting backwards at one fixed target gives the order of the list: for e, b at 0, b goes
    // in first and e then lands before it. The pointers are used again after RemovePage, so
    // somebody must hold the pages meanwhile.
    for (auto page = pages.rbegin(); page != pages.rend(); ++page) project.InsertPage(target, *page);
    return edit.finish(std::min(places.front(), target), undo);
}

class BookDoChangeKvPages : public KvObject<IDoToolBase> {
public:
    explicit BookDoChangeKvPages(IKvBookModuleInternal* module) : m_module(module) {}

    // The record is the address of a tagPagesChangeParam. The undo pointer is cleared before any
    // test, so after a refusal it is null. A nonzero first argument skips only the test of the
    // page's kind; the ends of a lay-flat book stay closed.
    int32_t Do(uintptr_t skipButterflyTest, intptr_t record, IKVUndoRedoNode** undo) override {
        if (undo) *undo = nullptr;
        const auto* change = reinterpret_cast<const tagPagesChangeParam*>(record);
        if (!change || !m_module) return 0;
        const BookPtr book = currentBook(m_module);
        if (book && book->IsButterflyBinding() && !layFlatAllows(*book, *change, !skipButterflyTest)) return 0;

        switch (change->command) {
            case tagPagesChangeParam::kInsert:
                return book && DoInsertPage(*book, change->page, innerIndexOf(*book, change->index), undo);
            case tagPagesChangeParam::kRemove:
                // Whoever removes a page may lose any empty page to make the count even, not only
                // a blank assist page at the end.
                m_spare = Removable::EmptyPages;
                return book && DoRemoveBookPage(*book, change->page, undo);
            case tagPagesChangeParam::kMove:
                return change->view && change->project &&
                       DoChangePagesZorder(
                           *change->project,
                           change->pages.empty() ? std::vector<IKv4PrjPage*>{change->page} : change->pages,
                           change->index, undo);
            case tagPagesChangeParam::kInsertEmpty:
                return book && DoInsertEmptyPageBeforeCurrent(*book, undo);
        }
        return 0;
    }

private:
    static int32_t innerIndexOf(IKv4BookPrj& book, int32_t index) {
        // Places ahead of the inner pages count as the first of them. If the inner pages start at
        // 2, index 5 becomes 3 and index 1 becomes 0.
        int32_t first = 0, last = 0;
        book.GetInnerPagesIndex(first, last);
        first = std::max(first, 0);
        return std::max(index, first) - first;
    }

    bool DoInsertPage(IKv4BookPrj& book, IKv4BookPage* page, int32_t innerIndex, IKVUndoRedoNode** undo) {
        if (!page || !page->IsInner()) return false;
        if (const BookPagePtr next = adopt(book.QueryInnerPage(innerIndex)); next && !next->IsCanInsertBefore())
            return false;
        // The page behind the window keeps place 0, so a page meant for the front goes right
        // behind it.
        if (innerIndex == 0 && book.IsFirstInnerPageFixed()) innerIndex = 1;

        PageEdit edit(book);
        // Counted before the insertion, because pageLimitsOf lifts the limit to this number. A
        // book already above its product's limit would otherwise lose pages at every command.
        const int32_t pagesBefore = book.GetInnerPagesCount(1);
        if (!book.InsertInnerPage(innerIndex, page)) return false;
        LimitInnerPageCount(book, pagesBefore);
        // In a full book an empty page may have gone again at once.
        if (const int32_t index = book.GetPageIndex(page); index >= 0) book.SetCurPageIndex(index);
        return edit.finish(innerIndex, undo);
    }

    bool DoInsertEmptyPageBeforeCurrent(IKv4BookPrj& book, IKVUndoRedoNode** undo) {
        const BookPagePtr current = adopt(book.QueryBookPage(book.GetCurPageIndex()));
        if (!current || !current->IsCanInsertBefore()) return false;
        // Used when the current page is a cover. With six inner pages, a cover at 0 gives place 0
        // and one at 7 gives -1, the value addAssistPage also uses for the end.
        const int32_t besideCover = book.GetCurPageIndex() < book.GetInnerPagesCount() ? 0 : -1;
        const int32_t place = current->IsInner() ? book.GetInnerPageIndex(current) : besideCover;
        return DoInsertPage(book, adopt(m_module->CreateBookPage(place, 0)), place, undo);
    }

    bool DoRemoveBookPage(IKv4BookPrj& book, IKv4BookPage* page, IKVUndoRedoNode** undo) {
        // Null, logo pages and pages that are not inner ones all end as -1 and are refused
        // together.
        const int32_t index = page && !page->IsLogoPage(1) ? book.GetInnerPageIndex(page) : -1;
        if (index < 0) return false;
        if (index == 0 && startsWithFixedPage(book)) return false;
        if (index == book.GetInnerPagesCount() - 1 && endsWithFixedPage(book)) return false;

        PageEdit edit(book);
        const int32_t pagesBefore = book.GetInnerPagesCount(1);
        if (!book.RemoveInnerpage(index)) return false;
        LimitInnerPageCount(book, pagesBefore);
        return edit.finish(index, undo);
    }

    void LimitInnerPageCount(IKv4BookPrj& book, int32_t pagesBefore) {
        const int32_t most = pageLimitsOf(*m_module, pagesBefore).most;
        const int32_t printed = book.GetInnerPagesCount(1), sides = printedSidesOfAPage(book);
        if (printed > most) {
            // Limits count printed pages, but whole pages are removed. In a lay-flat book with 16
            // printed pages and a limit of 14, the surplus is 2 / 2 = 1 spread.
            const int32_t surplus = (printed - most) / sides;
            // The inner call runs first and takes empty pages. The outer call takes only what is
            // still missing, from the end, and then filled pages go too.
            RemoveInnerPages(book, surplus - RemoveInnerPages(book, surplus, Removable::EmptyPages),
                             Removable::AnyPage);
        } else if (const int32_t fewest = std::min(kFewestPrintedPages, most); printed < fewest) {
            // The number to add comes from the count taken before the loop, so the pages added
            // here don't shorten it.
            for (int32_t added = 0; added < (fewest - printed) / sides; ++added) addAssistPage(book, printed + added);
        } else if (printed % 2 != 0 && RemoveInnerPages(book, 1, m_spare) == 0) {
            // Reached with an odd count and no page to spare. Six pages and a new one make 7, and
            // the blank makes 8. The next insertion makes 9, but then that blank is dropped and 8
            // remain.
            if (const BookPagePtr page = addAssistPage(book, printed)) page->Reset();
        }
    }

    BookPagePtr addAssistPage(IKv4BookPrj& book, int32_t number) {
        BookPagePtr page = adopt(m_module->CreateBookPage(number, 0));
        if (!page) return {};
        page->GetPePage()->SetIdentifier("assistBlankPage");
        // A fixed last page must stay last, so the blank goes right before it.
        book.InsertInnerPage(endsWithFixedPage(book) ? book.GetInnerPagesCount() - 1 : -1, page);
        return page;
    }

    // Held without a reference, so the module must outlive the tool.
    IKvBookModuleInternal* m_module;
    // What may go to make the count even. Whoever only inserts loses none of his own pages.
    Removable m_spare = Removable::EmptyAssistPages;
};

}  // namespace

IDoToolBase* createPageCommandsTool(IKvBookModuleInternal* module) { return new BookDoChangeKvPages(module); }
