// The project's document and its list of pages.

#include "Kv4Prj/book/project/plain_project.h"

#include <algorithm>

#include "Kv4Prj/book/page/plain_page.h"

using namespace ProjectEngine;

IKv4Prj* NewPlainProject() { return new CKv4Project; }

// The property wrapper is built over the old document, so it must go with it. GetPEPropWrapper
// makes a new one when next asked.
void CKv4Project::setDocument(CKVAutoPtr<IProject> document) {
    m_pPropWrapper.reset();
    m_pePrj = std::move(document);
}

// The files stay: the project's folder is where the user keeps his books.
void CKv4Project::_Clear() {
    // Goes through setDocument so that the property wrapper is dropped too. The theme lists, the
    // project flags and the auto-created mark are not reset here.
    setDocument({});
    m_lCurPage = -1;
    m_strPrjFile.Release();
    m_strPePrjFile.Release();
    m_bDirty = 0;
}

int32_t CKv4Project::Attach(IProject* document) {
    // Attaching the same document again must change nothing: Detach would otherwise forget the
    // current page and the file paths.
    if (document == m_pePrj) return 1;
    Detach();
    setDocument(share(document));
    return 1;
}

// With auto clear switched off this does nothing and still answers 1.
int32_t CKv4Project::Detach() {
    if (m_bAutoClear) _Clear();
    return 1;
}

CPEPropertyWrapper* CKv4Project::GetPEPropWrapper() {
    if (!m_pPropWrapper) m_pPropWrapper = std::make_unique<CPEPropertyWrapper>(m_pePrj);
    return m_pPropWrapper.get();
}

int32_t CKv4Project::GetInnerPagesIndex(int32_t& first, int32_t& last) {
    first = 0;
    // The count, not the last index: five pages give 0 and 5, so a loop must stop before last.
    last = GetKvPageCount();
    return 1;
}

IKv4PrjPage* CKv4Project::QueryKvPage(int32_t index) {
    IPage* page = PH::GetSubPage(m_pePrj, index);
    // Each call makes a new wrapper, so two answers for one page differ as pointers. Compare pages
    // through GetKvPageIndex.
    return page ? new CKv4PrjPage(this, page) : nullptr;
}

int32_t CKv4Project::SetCurPageIndex(int32_t index) {
    // A refused index leaves the current page as it was.
    if (index < 0 || index >= GetKvPageCount()) return 0;
    m_lCurPage = index;
    return 1;
}

// The holder lets the removed page go at once; RemovePageRetain hands it to the caller instead.
int32_t CKv4Project::RemovePage(int32_t index) { return adopt(RemovePageRetain(index)) != nullptr; }

IKv4PrjPage* CKv4Project::RemovePageRetain(int32_t index) {
    if (index < 0 || index >= GetKvPageCount()) return nullptr;
    const auto page = adopt(m_pePrj->RemovePageRetain(index));
    if (!page) return nullptr;
    // Keeps the index inside the shorter list: 4 of five pages becomes 3, and removing the only
    // page gives -1. When an earlier page goes, the number stays and now means the following page.
    m_lCurPage = std::min(m_lCurPage, GetKvPageCount() - 1);
    return new CKv4PrjPage(this, page);
}

int32_t CKv4Project::InsertPage(int32_t index, IKv4PrjPage* page) {
    // The index goes to the document unchecked, since -1 has a meaning there. The current page
    // index does not move along.
    return m_pePrj && page && page->GetPePage() && m_pePrj->InsertPage(index, page->GetPePage());
}

int32_t CKv4Project::TransformThemePage(IPage* page) {
    KPIG::PreProcessTemplatePage(page);
    return 1;
}

int32_t CKv4Project::TestProject(uint32_t flags, int32_t) {
    // Only the first requested flag in this order is tested: a request for 0x50 is decided by 0x10
    // alone. A request with neither flag answers 1.
    for (const uint32_t flag : {kProjectTemplateChanged, kProjectSpareFlag})
        if (flags & flag) return (m_dwPrjFlags & flag) != 0;
    return 1;
}

int32_t CKv4Project::SetDirty(int32_t dirty) {
    m_bDirty = dirty;
    // An edit makes the project the user's own. Setting dirty back to 0 does not restore the mark.
    if (dirty) m_bAutoCreated = 0;
    return 1;
}

CQuvStringW CKv4Project::GetPageThemePapers(int32_t index) {
    if (index < 0 || m_vecTemplateThemePapers.empty()) return {};
    // Three papers and index 7 give paper 1. A negative index has no paper, while GetPageTheme
    // below treats it as 0.
    return m_vecTemplateThemePapers[index % m_vecTemplateThemePapers.size()];
}

CQuvStringW CKv4Project::GetPageTheme(int32_t index) {
    if (m_vecPageThemes.empty()) return {};
    return m_vecPageThemes[std::max(index, 0) % m_vecPageThemes.size()];
}

void CKv4Project::ChangeDisplayMode(int32_t mode) {
    for (int32_t i = 0; i < GetKvPageCount(); ++i) PH::GetSubPage(m_pePrj, i)->ChangeDisplayMode(mode != 0);
}

int32_t CKv4Project::GetDisplayMode() {
    IPage* first = PH::GetSubPage(m_pePrj, 0);
    // The first page speaks for all, as ChangeDisplayMode sets every page alike.
    return first ? first->GetDisplayMode() : 0;
}
