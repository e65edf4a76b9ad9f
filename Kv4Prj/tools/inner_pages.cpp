/*
 * Exchanges or drops inner pages and keeps the number of the template page as a text property on
 * the page itself. Pages are inserted before others are removed, so a failed insertion can be
 * undone.
 */
#include "Kv4Prj/tools/inner_pages.h"

#include "Kv4Prj/framework/log.h"
#include "Kv4Prj/tools/edited_texts.h"
#include "foundation/string_tools.h"

namespace {

constexpr char16_t kTemplateIndexKey[] = u"templatePageIndex";

}  // namespace

int32_t templateIndexOf(IKv4PrjPage& page) {
    return CKV4StrTool::Str2Long(
        wholeText(*page.GetPePage(), &ProjectEngine::IPage::GetPropertyString, kTemplateIndexKey));
}

void setTemplateIndex(IKv4PrjPage& page, int32_t index) {
    CQuvStringW text;
    page.GetPePage()->SetPropertyString(kTemplateIndexKey, CKV4StrTool::Long2Str(text, index));
}

// The old pages mark the place between the covers, so they stay until the new ones are in.
bool replaceInnerPages(IKv4BookPrj& book, const BookPages& pages) {
    const int32_t old = book.GetInnerPagesCount();
    int32_t added = 0;
    while (added < std::ssize(pages) && book.InsertInnerPage(-1, pages[added])) ++added;
    const bool whole = added == std::ssize(pages);
    const int32_t first = whole ? 0 : old;
    // From the back, so the indexes still to come stay valid. With 4 old pages and 6 new, 3 down
    // to 0 go; if only 2 went in, 5 and 4 go.
    for (int32_t going = whole ? old : added; going > 0; --going) book.RemoveInnerpage(first + going - 1);
    keepCurrentPageInside(book);
    return whole;
}

bool dropInnerPage(IKv4BookPrj& book, int32_t innerIndex) {
    const BookPagePtr page = adopt(book.QueryInnerPage(innerIndex));
    if (!page) return false;
    constexpr char kReason[] = "page removed";
    // Read while the page is still in the book, but logged only once it is really gone.
    const std::vector<CQuvStringW> photos = photosOf(*page);
    if (!book.RemoveInnerpage(innerIndex)) return false;
    for (const CQuvStringW& photo : photos) logLeftOut(photo, kReason);
    logTextsLeftOut(*page, kReason);
    return true;
}

void keepCurrentPageInside(IKv4Prj& project) {
    // Is -1 when no page is left, and the current index then becomes -1 too.
    const int32_t last = project.GetKvPageCount() - 1;
    if (project.GetCurPageIndex() > last) project.SetCurPageIndex(last);
}
