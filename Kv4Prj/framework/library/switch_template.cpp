// Another template under the same photos, page for page.

#include <algorithm>
#include <map>

#include "Kv4Prj/framework/library/project_factory.h"
#include "Kv4Prj/tools/edited_texts.h"
#include "Kv4Prj/tools/inner_pages.h"

namespace {

// The pages of the new template, and which of them suits an old page.
class PageChoice {
public:
    PageChoice(IKv4BookPrj& fresh, bool byStoredIndex) : m_pages(innerPagesOf(fresh)), m_byStoredIndex(byStoredIndex) {
        for (size_t index = 0; index < m_pages.size(); ++index)
            m_byCells[openCellsOf(*m_pages[index]).size()].indexes.push_back(static_cast<int32_t>(index));
    }

    // Photos only move between pages with the same number of cells.
    BookPagePtr pageFor(IKv4BookPage& old) {
        Turns& alike = m_byCells[openCellsOf(old).size()];
        if (alike.indexes.empty()) return cloneOf(old);
        const int32_t index =
            m_byStoredIndex ? templateIndexOf(old) : alike.indexes[alike.turn++ % alike.indexes.size()];
        if (std::ranges::count(alike.indexes, index) == 0) return cloneOf(old);
        BookPagePtr page = cloneOf(*m_pages[index]);
        if (!page || !page->CopyImgAndText(&old)) return cloneOf(old);
        carryTexts(editedTextsOn(old), *page);
        setTemplateIndex(*page, index);
        return page;
    }

private:
    struct Turns {
        std::vector<int32_t> indexes;
        size_t turn = 0;
    };
    BookPages m_pages;
    std::map<size_t, Turns> m_byCells;
    bool m_byStoredIndex;
};

// Hard covers, and printed ones that show nothing but their design, have no photos to hand over.
bool areAlikeWithoutPhotos(IKv4PrjPage& cover, IKv4PrjPage& old) {
    return cover.GetPageType() == old.GetPageType() && openCellsOf(cover).empty() && openCellsOf(old).empty() &&
           photosOf(old).empty();
}

void takeOver(IKv4BookPrj& target, IKv4BookPrj& old, int32_t index) {
    const BookPagePtr page = adopt(old.QueryBookPage(index));
    const BookPagePtr copy = page ? cloneOf(*page) : BookPagePtr();
    if (copy && target.RemovePage(index)) target.InsertPage(index, copy);
}

}  // namespace

bool CKvProjectFactory::SwitchTemplate(IKv4Prj* targetProject, IKv4Prj* oldProject, IKv4Prj* freshProject,
                                       int32_t mode) {
    const BookPtr target = asBook(targetProject), old = asBook(oldProject), fresh = asBook(freshProject);
    if (!target || !old || !fresh) return false;
    const auto cover = adopt(target->QueryKvPage(0)), oldCover = adopt(old->QueryKvPage(0));
    if (!cover || !oldCover) return false;
    // The first page behind a window suits no other place.
    const bool bare = areAlikeWithoutPhotos(*cover, *oldCover) && !old->IsCoverHasHole();
    if (!bare && !cover->CopyImgAndText(oldCover)) return false;
    // Else the old cover's photos would go with the inner page that has just taken them.
    if ((cover->GetPageType() == kPageTypeInner) != (oldCover->GetPageType() == kPageTypeInner)) return false;
    carryTexts(editedTextsOn(*oldCover), *cover);

    PageChoice choice(*fresh, mode != 0);
    BookPages pages;
    for (const BookPagePtr& page : innerPagesOf(*old)) {
        pages.push_back(choice.pageFor(*page));
        if (!pages.back()) return false;
    }
    if (!replaceInnerPages(*target, pages)) return false;

    if (target->GetKvPageCount() == old->GetKvPageCount())
        for (const int32_t index : {1, old->GetKvPageCount() - 1}) takeOver(*target, *old, index);
    return true;
}
