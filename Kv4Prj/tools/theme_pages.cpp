/*
 * Turns pages of a theme template into inner pages for a book. The constructor settles the
 * template and its page count; a design is then picked by index or at random, copied into the
 * target book, and given the paper and margins of that book's first inner page. Opening pages
 * works on the template itself, so it belongs before counting cells or making pages.
 */
#include "Kv4Prj/framework/paper/object_edits.h"
#include "Kv4Prj/framework/paper/sheets.h"
#include "Kv4Prj/helpers/helpers.h"
#include "Kv4Prj/objects/objects.h"
#include "Kv4Prj/tools/fill/theme_plan.h"
#include "Kv4Prj/tools/inner_pages.h"
#include "Kv4Prj/tools/tools.h"
#include "foundation/random.h"

namespace {

void copyPaper(IKv4BookPage& model, IKv4BookPage& page) {
    KV4_PAPER paper;
    KV4_MARGIN margin;
    model.GetPaper(paper);
    model.GetMargin(margin);
    PH::CopyPePagePaperSize(model.GetPePage(), page.GetPePage());
    page.SetPaper(paper);
    page.SetMargin(margin);
}

// The first page and the last would begin and end the book in its middle.
int32_t anyPage(int32_t pages) {
    // With the two ends left out, six pages give 1 + r % 4, so an index from 1 to 4. Zero pages
    // would divide by zero; CreateThemePage turns them away first.
    const int32_t ends = pages >= kSmallestTheme ? 2 : 0;
    return ends / 2 + DrawSharedRandom() % (pages - ends);
}

}  // namespace

CBookInnerPagesMgrTool::CBookInnerPagesMgrTool(IKvBookModuleInternal* module, IKv4BookPrj* themeTemplate)
    : m_module(module) {
    m_template = themeTemplate || !module ? themeTemplate : module->GetThemeTemplatePrj();
    if (m_template) m_pageCount = m_template->GetInnerPagesCount();
    SeedSharedRandom();
}

CBookInnerPagesMgrTool::~CBookInnerPagesMgrTool() = default;

void CBookInnerPagesMgrTool::OpenPagesBetweenEnds() {
    if (m_template) openBetweenEnds(*m_template);
}

std::vector<int32_t> CBookInnerPagesMgrTool::CountCells() const {
    std::vector<int32_t> cells;
    if (m_template)
        for (const BookPagePtr& page : innerPagesOf(*m_template))
            cells.push_back(static_cast<int32_t>(openCellsOf(*page).size()));
    return cells;
}

IKv4BookPage* CBookInnerPagesMgrTool::CreateThemePage(int32_t index, IKv4BookPrj* target) {
    if (m_pageCount < 1) return nullptr;
    // An index past the end takes the last page: with six pages, 9 becomes 5.
    index = index < 0 ? anyPage(m_pageCount) : std::min(index, m_pageCount - 1);
    const BookPagePtr design = adopt(m_template->QueryInnerPage(index));
    const auto copy = adopt(design ? design->GetPePage()->Copy() : nullptr);
    BookPtr book = givenOrCurrentBook(target, m_module);
    if (!book) book = m_template;
    BookPagePtr page = adopt(copy ? book->_CreateBookPage(copy) : nullptr);
    if (!page) return nullptr;

    // A book that has no inner page yet borrows the template's first as its model.
    BookPagePtr model = adopt(book->QueryInnerPage(0));
    if (!model) model.Attach(m_template->QueryInnerPage(0));
    copyPaper(*model, *page);
    refitToPaper(*page);
    setTemplateIndex(*page, index);
    return page.Detach();
}
