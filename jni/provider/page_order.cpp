// Inserting, removing and moving pages. Their textures move along before anybody else sees the book.

#include <algorithm>

#include "Kv4Prj/framework/access.h"
#include "Kv4Prj/framework/book_tools.h"
#include "Kv4Prj/tools/undo_pages.h"
#include "jni/project_lock.h"
#include "jni/provider/rooms.h"

namespace {

// The open book while its list of pages is changed. Lay-flat books change by whole spreads, all others by pages.
class PageList {
public:
    explicit PageList(IKv4Prj* project) : m_book(BookKept::active() ? BookPtr() : asBook(project)) {
        if (!m_book) return;
        m_map = PageMap::of(*m_book);
        m_book->GetInnerPagesIndex(m_first, m_last);
        m_book->BeginReSortPagePaper();
    }
    ~PageList() {
        if (m_book) settlePages(*m_book, -1);
    }
    PageList(const PageList&) = delete;
    PageList& operator=(const PageList&) = delete;

    IKv4BookPrj* operator->() const { return m_book; }
    explicit operator bool() const { return m_book; }

    // Of a document page: how many view pages it is, and the first of them.
    int32_t step() const { return m_map.hasSpreads() ? 2 : 1; }
    int32_t viewPageOf(int32_t index) const { return index * step(); }

    // kNoPage for covers, and for the page that shows through a cover's window: its successor would only be laid out
    // for that by a reload.
    int32_t movablePage(int32_t viewPage) const {
        const int32_t index = m_map.documentPageOf(viewPage), fixedPages = m_book->IsFirstInnerPageFixed() ? 1 : 0;
        return index >= m_first + fixedPages && index <= m_last ? index : kNoPage;
    }
    // Then each page is a month. A new one could only be one of them again, and one that was removed is lost.
    bool isOfACalendar() const {
        IKvBookModuleInternal* module = GetModInternal();
        return isCalendar(module, productOf(module, m_book->GetProductID()));
    }
    // What the catalogue names no limits for, such as a card, has just the pages of its design.
    bool isFull() const {
        IKvBookModuleInternal* module = GetModInternal();
        const PageLimits limits = module ? pageLimitsOf(*module) : PageLimits();
        return !limits.areGiven() || m_book->GetInnerPagesCount(1) + step() > limits.most;
    }
    // Answers its place. kNoPage when it can't be inserted.
    int32_t insertBlankBehind(int32_t viewPage) const {
        const int32_t index = m_map.documentPageOf(viewPage);
        const int32_t place = index == kNoPage ? m_last + 1 : std::clamp(index + 1, m_first, m_last + 1);
        const auto blank = KvQuery<IKv4BookPage>(adopt(m_book->CreateNewEmptyPage(place)).get(), IID_Kv4BookPage);
        if (!blank) return kNoPage;
        if (m_first >= 0) return m_book->InsertPage(place, blank) ? place : kNoPage;

        // The only one lies between the covers, and no other could lend it its paper.
        if (!m_book->InsertInnerPage(0, blank)) return kNoPage;
        KV4_PAPER paper;
        m_book->GetPaper(paper);
        CKvBookDoSetPaperImp(GetModInternal()).DoSetInnerPagePaperInfo(m_book, paper);
        return m_book->GetPageIndex(blank);
    }

private:
    BookPtr m_book;
    PageMap m_map;
    int32_t m_first = 0, m_last = -1;
};

}  // namespace

template <class Change>
void CDataProvider::Rooms::renumber(int32_t more, Change change) {
    const CSimpleLock guard(&lock);
    for (TextureStore* store : stores) change(*store);
    queue.setCount(queue.count + more);
    lookAround();
}

bool CDataProvider::InsertBlankPage(int32_t page) {
    const ProjectGuard guard;
    if (page <= 1 || page >= GetPageNum() - 1) return false;
    const PageList list(m_rooms->project);
    if (!list || list.isOfACalendar() || list.isFull()) return false;
    const int32_t place = list.insertBlankBehind(page);
    if (place == kNoPage) return false;
    m_rooms->renumber(list.step(), [&](TextureStore& store) { store.insert(list.viewPageOf(place), list.step()); });
    return true;
}

bool CDataProvider::RemovePage(int32_t page) {
    const ProjectGuard guard;
    if (page <= 1 || page >= GetPageNum() - 2) return false;
    const PageList list(m_rooms->project);
    const int32_t index = list && !list.isOfACalendar() ? list.movablePage(page) : kNoPage;
    if (index == kNoPage || !list->RemovePage(index)) return false;
    m_rooms->renumber(-list.step(), [&](TextureStore& store) { store.remove(list.viewPageOf(index), list.step()); });
    return true;
}

bool CDataProvider::ChangeOrder(int32_t from, int32_t to) {
    const ProjectGuard guard;
    const PageList list(m_rooms->project);
    const int32_t source = list ? list.movablePage(from) : kNoPage, target = list ? list.movablePage(to) : kNoPage;
    if (source == kNoPage || target == kNoPage || source == target) return false;
    const auto page = adopt(list->RemovePageRetain(source));
    if (!page) return false;
    if (!list->InsertPage(target, page)) {
        list->InsertPage(source, page);
        return false;
    }
    m_rooms->renumber(
        0, [&](TextureStore& store) { store.move(list.viewPageOf(source), list.viewPageOf(target), list.step()); });
    // A lay-flat book has no cover: its first photo stands for it.
    if (std::min(source, target) == 0) m_rooms->changeCoverFile();
    return true;
}
