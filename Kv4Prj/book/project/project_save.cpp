// Saving and cloning a project, and handing its pages to another document.

#include "Kv4Prj/book/project/plain_project.h"
#include "Kv4Prj/book/upkeep/ratio_range.h"
#include "foundation/paths.h"
#include "foundation/tag_data.h"

using namespace ProjectEngine;

namespace {

// What the user has saved at this shape looked right at it.
void recordPageShape(IPage* page) {
    std::vector<IObject*> objects;
    PH::EnumSubObjsEx(page, objects, PH::kEnumRecursive | PH::kEnumEnabled | PH::kEnumChangeable);
    const double ratio = ratioOf(paperSizeOf(*page));
    for (IObject* object : objects) {
        const auto wrapper = wrapPlainly(object);
        // The range only grows: an object saved at ratio 1.5 and later at 1.0 ends with 1.0 to
        // 1.5. Template objects get no range.
        if (!isTemplateObject(*wrapper)) widenRatioRange(*wrapper, ratio);
    }
}

void copyData(IKv4Prj& from, IKv4Prj& to, uint32_t groups) {
    CTagPackageData package;
    from.BackupProjectData(&package, groups);
    to.RestoreProjectData(&package, groups);
}

void replacePages(IProject& target, IProject& giver) {
    PH::RemovePageFromProject(&target, -1);
    // Taking from the end and inserting at the front keeps the order: of A, B, C, first C goes
    // over, then B before it, then A.
    for (int32_t i = giver.GetPageCount() - 1; i >= 0; --i) target.InsertPage(0, adopt(giver.RemovePageRetain(i)));
}

}  // namespace

int32_t CKv4Project::SavePeProject(const char16_t* path) {
    if (!m_pePrj) return 0;
    const CQuvStringW target = path && *path ? CQuvStringW(path) : m_strPePrjFile;
    // Both steps write into the document, so they must run before SaveAs.
    forEachPage(*this, [](IKv4PrjPage& page) {
        recordPageShape(page);
        StorePagePaper(page);
    });
    CKvPath::CreateDirTreeForFile(target);
    return m_pePrj->SaveAs(target);
}

int32_t CKv4Project::Clone(IKv4Prj** clone) {
    if (!clone) return 1;
    // The temporary holding the copied document ends with this statement; the new project has to
    // hold its own reference by then.
    auto* copy = new CKv4Project(m_pePrj ? adopt(m_pePrj->Copy()).get() : nullptr);
    copy->m_lCurPage = m_lCurPage;
    *clone = copy;
    return 0;
}

int32_t CKv4Project::CopyProject(IKv4Prj* source, uint32_t flags) {
    auto document = share(source ? source->GetPePrj() : nullptr);
    if (!document) return 0;
    // Else there are no pages to put in place of the source's.
    if (m_pePrj && m_pePrj != document) {
        const bool movesPages = !(flags & kCopyKeepsSourcePages);
        // Asked before anything is copied, so a lock on either document leaves both unchanged.
        if (movesPages && (m_pePrj->IsLocked() || document->IsLocked())) return 0;
        if (!(flags & kCopyKeepsSourceData)) copyData(*this, *source, kProjectDocumentData);
        if (movesPages) replacePages(*document, *m_pePrj);
    }
    setDocument(std::move(document));
    // Has to follow setDocument, because RestoreProjectData does nothing while the project has no
    // document.
    if (const uint32_t groups = flags & (kProjectState | kProjectThemeLists | kProjectPaths))
        copyData(*source, *this, groups);
    return 0;
}
