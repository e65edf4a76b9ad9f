/*
 * Records a project's list of pages with their sizes and its current page, and puts one of two
 * such records back. Begin and End take the records through present; Undo and Redo hand one to
 * restore, which goes on if the project now matches either of them. It then empties the document
 * and inserts the recorded pages in order. settlePages ends such a change by sorting the paper and
 * fitting the spine.
 */
#include "Kv4Prj/tools/undo_pages.h"

#include <algorithm>

#include "Kv4Prj/framework/access.h"
#include "Kv4Prj/framework/book_tools.h"
#include "Kv4Prj/framework/log.h"
#include "Kv4Prj/helpers/helpers.h"
#include "Kv4Prj/tools/edited_texts.h"

using namespace ProjectEngine;

CBookPagesChangeUndoRedo::State CBookPagesChangeUndoRedo::present() const {
    if (!m_project || !m_project->GetPePrj()) return {};
    State state = {m_project->GetCurPageIndex(), {}};
    for (int32_t index = 0; index < m_project->GetKvPageCount(); ++index) {
        const auto page = adopt(m_project->QueryKvPage(index));
        state.sheets.push_back({share(page->GetPePage()), page->GetFullSize(), page->GetRectWithoutBinding()});
    }
    return state;
}

// The sizes of covers do not count: they follow the number of pages.
bool CBookPagesChangeUndoRedo::areSame(const State& a, const State& b) {
    return std::ranges::equal(a.sheets, b.sheets, [](const Sheet& one, const Sheet& other) {
        return one.page == other.page &&
               (BookPageTypeOf(one.page) != kPageTypeInner || (one.size == other.size && one.cut == other.cut));
    });
}

int32_t CBookPagesChangeUndoRedo::restore(const State& state) const {
    IProject* document = m_project ? m_project->GetPePrj() : nullptr;
    if (!document) return 0;
    const State now = present();
    // Matching either record is enough, so a repeated Undo, which finds m_before already in place,
    // is not refused for that.
    if (document->IsLocked() || !(areSame(now, m_before) || areSame(now, m_after))) return 1;
    const BookPtr book = asBook(m_project);
    const bool resorts = !book || !book->IsGraduateBook();

    // Whatever was put on such a page since goes with it.
    for (int32_t index = 0; index < m_project->GetKvPageCount(); ++index)
        if (const auto page = adopt(m_project->QueryKvPage(index));
            std::ranges::count(state.sheets, page->GetPePage(), &Sheet::page) == 0) {
            constexpr char kReason[] = "its page was taken back";
            for (const CQuvStringW& photo : photosOf(*page)) logLeftOut(photo, kReason);
            logTextsLeftOut(*page, kReason);
        }
    if (resorts) m_project->BeginReSortPagePaper();
    // The records hold references to their pages, so these outlive their removal until the loop
    // inserts them again. The current index comes last, as it refers to the new list.
    PH::RemovePageFromProject(document, -1);
    for (const Sheet& sheet : state.sheets) document->InsertPage(-1, sheet.page);
    m_project->SetCurPageIndex(state.currentPage);
    if (resorts) settlePages(*m_project, 0);
    return 0;
}

void settlePages(IKv4Prj& project, int32_t firstChanged) {
    constexpr int32_t kPagesChanged = 2;
    project.ReSortPagePaper(kPagesChanged, firstChanged, nullptr);
    BKT(GetModInternal()).FitSpine(asBook(&project));
}
