#include "Kv4Prj/tools/undo_pages.h"

#include "Kv4Prj/framework/access.h"
#include "Kv4Prj/framework/book_tools.h"
#include "Kv4Prj/helpers/helpers.h"

using namespace ProjectEngine;

CBookPagesChangeUndoRedo::State CBookPagesChangeUndoRedo::present() const {
    IProject* document = m_project ? m_project->GetPePrj() : nullptr;
    if (!document) return {};
    State state = {m_project->GetCurPageIndex(), {}};
    for (int32_t index = 0; index < document->GetPageCount(); ++index)
        state.pages.push_back(adopt(document->RetainPage(index)));
    return state;
}

int32_t CBookPagesChangeUndoRedo::restore(const State& state) const {
    IProject* document = m_project ? m_project->GetPePrj() : nullptr;
    if (!document) return 0;
    if (document->IsLocked()) return 1;
    const BookPtr book = asBook(m_project);
    const bool resorts = !book || !book->IsGraduateBook();

    if (resorts) m_project->BeginReSortPagePaper();
    PH::RemovePageFromProject(document, -1);
    for (const auto& page : state.pages) document->InsertPage(-1, page);
    m_project->SetCurPageIndex(state.currentPage);
    if (resorts) settlePages(*m_project, 0);
    return 0;
}

void settlePages(IKv4Prj& project, int32_t firstChanged) {
    constexpr int32_t kPagesChanged = 2;
    project.ReSortPagePaper(kPagesChanged, firstChanged, nullptr);
    BKT(GetModInternal()).FitSpine(asBook(&project));
}
