/*
 * Keeps an ordered list of pages, mirrors it in the renderer's album and saves it to a file. The
 * album can be shorter than m_pages, since it leaves out pages that have no twin or are shown by a
 * PL object; updateAlbum therefore works out a page's place anew, also when the page calls it on a
 * change of its PL object. InsertPage and RemovePage respect the lock, while ParseInsertPage
 * appends without checks. Changes of filter and font travel to the layers through forEachLayer.
 */
#include "document/node/project.h"

#include <algorithm>

#include "document/content/layer.h"
#include "document/file/project_file.h"
#include "document/node/context.h"
#include "document/node/object.h"
#include "document/node/page.h"

namespace ProjectEngine {

CPEProject::CPEProject(CPEContext* context)
    : CPEIdentifier(context), m_album(makeTwin(PAE::PA_DodivCreate, context->GetPAEContext())) {}

// The pages are cloned, because a page can name just one project as its list. File and folder are
// taken over, so Save on the copy writes to the same place until InitFile names another.
CPEProject::CPEProject(const CPEProject& other)
    : CPEIdentifier(other),
      m_values(other.m_values),
      m_fonts(other.m_fonts, this),
      m_file(other.m_file),
      m_folder(other.m_folder),
      m_album(makeTwin(PAE::PA_DodivCopy, other.m_album.get())) {
    for (const auto& page : other.m_pages) ParseInsertPage(copyOf(page.get()));
}

CPEProject::~CPEProject() {
    // Pages are counted references and may outlive the project, and would otherwise keep a pointer
    // to it.
    for (const auto& page : m_pages) page->setListedIn(nullptr);
}

void CPEProject::ZUIParseEnd() {
    for (const auto& page : m_pages) page->ZUIParseEnd();
}

// --- Pages

CPEPage* CPEProject::GetPage(int32_t index) const {
    return index >= 0 && index < GetPageCount() ? m_pages[index].get() : nullptr;
}

int32_t CPEProject::FindPage(const CPEPage* page) const {
    const auto found = std::ranges::find(m_pages, page, &Ref<CPEPage>::get);
    return found == m_pages.end() ? CPEElement::kNoIndex : static_cast<int32_t>(found - m_pages.begin());
}

CPEPage* CPEProject::FindPageByID(const char* name) const {
    const auto found = std::ranges::find_if(m_pages, [name](const auto& page) { return page->SameIdentifier(name); });
    return found == m_pages.end() ? nullptr : found->get();
}

void CPEProject::ParseInsertPage(Ref<CPEPage> page) {
    page->setListedIn(this);
    if (m_album && page->renderTwin()) m_album->AddPage(page->renderTwin());
    m_pages.push_back(std::move(page));
}

bool CPEProject::InsertPage(CPEPage* page, int32_t index) {
    // Stands for the end of the list, and is replaced before the range test. An index equal to the
    // page count also appends.
    if (index == CPEElement::kNoIndex) index = GetPageCount();
    if (!page || page->listedIn() || m_values.locked || index < 0 || index > GetPageCount()) return false;
    m_pages.insert(m_pages.begin() + index, share(page));
    // The page must be in m_pages and know its project before updateAlbum, which looks for both.
    page->setListedIn(this);
    updateAlbum(*page);
    page->settle();
    return true;
}

Ref<CPEPage> CPEProject::RemovePage(int32_t index) {
    // The reference keeps the page alive through the erase and passes to the caller. A locked
    // project and an index out of range both give null.
    Ref<CPEPage> page = share(m_values.locked ? nullptr : GetPage(index));
    if (!page) return page;
    m_pages.erase(m_pages.begin() + index);
    page->setListedIn(nullptr);
    updateAlbum(*page);
    return page;
}

void CPEProject::updateAlbum(CPEPage& page) {
    PAE::IPage* twin = page.renderTwin();
    if (!m_album || !twin) return;
    // Taken out first, so that a move counts positions without the page itself. A page that has
    // left the list or gone into a PL object stays out.
    m_album->RemovePage(twin);
    if (page.listedIn() != this || page.GetPLObject()) return;
    // Counts the earlier pages that the album has. If the second of three pages is shown by a PL
    // object, the third has index 2 in the list but place 1 in the album.
    const auto before = std::count_if(m_pages.begin(), m_pages.begin() + FindPage(&page),
                                      [](const auto& other) { return other->renderTwin() && !other->GetPLObject(); });
    if (before < m_album->GetPageCount())
        m_album->InsertPage(static_cast<int32_t>(before), twin);
    else
        m_album->AddPage(twin);
}

// --- The file

void CPEProject::InitFile(const char16_t* path) {
    if (!path) return;
    m_file.SetFSRef(path);
    // If the new path yields no folder, the former one is dropped rather than kept beside a file
    // that it does not belong to.
    if (!pefile::GetPath(m_file.GetFSRef(), m_folder)) m_folder.ReleaseFSRef();
}

bool CPEProject::Save() { return GetFSRef() && saveProject(*this, GetFSRef()); }

// The project stays at the new place also after a failure: put back, its next Save would overwrite the template.
bool CPEProject::SaveAs(const char16_t* path) {
    InitFile(path);
    // A null path leaves the project where it was and saves nothing.
    return path && Save();
}

// --- What its layers ask for

void CPEProject::forEachLayer(const std::function<void(CPELayer&)>& visit) {
    for (const auto& page : m_pages)
        page->forEachElement([&visit](CPEElement& element) {
            if (const CPEObject* object = element.asObject(); object && object->GetImage()) visit(*object->GetImage());
        });
}

void CPEProject::FontUpdated(int32_t id, const tagPEFont& before, const tagPEFont& after) {
    forEachLayer([&](CPELayer& layer) { layer.FontUpdated(id, before, after); });
}

void CPEProject::SetFilter(FILTER_TYPE filter) {
    // The new filter is stored before the layers are told, so one that asks the project finds it.
    // Setting the same filter again reaches no layer.
    if (std::exchange(m_values.filter, filter) != filter) forEachLayer(&CPELayer::PRJFilterUpdated);
}

}  // namespace ProjectEngine
