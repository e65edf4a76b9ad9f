/*
 * Keeps the pages of a document in order, and beside them the pages with a request, oldest first.
 * A page enters through InsertPage, which takes it from its former album, and leaves through
 * forget, which clears both lists and the owner. Steps are passed on to the tasks of the shared
 * context.
 */
#include "render/album.h"

#include "render/page.h"

namespace DozezUveraEngine {

CDozezUvera::~CDozezUvera() {
    while (IPage* const page = m_pages.Tail()) RemovePage(page);
}

bool CDozezUvera::InsertPage(int32_t index, IPage* page) {
    auto* const own = dynamic_cast<CPage*>(page);
    if (!own) return false;
    // A page that only changes its place stays among the active ones.
    if (own->owner() && own->owner() != this) own->owner()->forget(*own);
    // Taken out first, so a page that moves is not listed twice.
    m_pages.Remove(page);
    m_pages.Insert(index, page);
    own->SetOwner(this);
    return true;
}

bool CDozezUvera::RemovePage(IPage* page) {
    if (GetPageIndex(page) < 0) return true;
    CPage& own = dynamic_cast<CPage&>(*page);
    forget(own);
    // Neither list holds the page by now.
    if (m_context.GetChildrenDeletion()) delete &own;
    return true;
}

void CDozezUvera::forget(CPage& page) {
    m_pages.Remove(&page);
    Deactivate(page);
    page.SetOwner(nullptr);
}

Result CDozezUvera::DoStep() {
    const Result result = m_context.tasks().DoStep();
    return result == kFinished ? kOk : result;
}

void CDozezUvera::Activate(CPage& page) {
    Deactivate(page);
    m_active.Add(&page);
    const int32_t limit = m_context.GetPageCacheNum();
    // With a limit of 2, a third active page makes the oldest release.
    if (limit > 1 && m_active.Count() > limit) m_active.Head()->Release();
}

}  // namespace DozezUveraEngine
