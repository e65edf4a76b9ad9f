/*
 * Estimates from the template file alone, without a book. The cells of its inner pages are
 * counted, then counted again with more pages opened if the book will not take the theme whole. A
 * proper theme answers the cells of its drafted pages, held down by the cap; a template for
 * computed layouts answers from the page count or from a property of the product.
 */
#include <algorithm>

#include "Kv4Prj/framework/book_tools.h"
#include "Kv4Prj/framework/paper/object_edits.h"
#include "Kv4Prj/tools/fill/fillers.h"
#include "Kv4Prj/tools/fill/theme_plan.h"
#include "foundation/string_tools.h"

namespace {

// Changes `file` in place. The second step swaps in the brother when a portrait product meets a
// landscape file, or the reverse.
void chooseVariant(IKvBookModuleInternal& module, Rovenqua::IOrderProduct& product, CQuvStringW& file) {
    BKT(&module).RedirectTemplateByPageNum(product.GetID(), file);
    if (BKT::IsTemplateHasBrother(file) && (product.IsPortrait() != 0) == BKT::IsLandscapFlag(file))
        BKT::GetBrotherTemplate(file, file);
}

// An entry's position is the page number that a ThemePlan uses, so pages without cells are listed
// too, as 0.
std::vector<int32_t> cellsOfInnerPages(IKv4Prj& theme) {
    std::vector<int32_t> cells;
    for (int32_t index = 0; index < theme.GetKvPageCount(); ++index)
        if (const auto page = adopt(theme.QueryKvPage(index)); page && IsBookInnerPage(page->GetPePage()))
            cells.push_back(static_cast<int32_t>(openCellsOf(*page).size()));
    return cells;
}

// Above the cap, pairs of pages go from before the last one.
int32_t cellsOfDraft(const ThemeOrder& order, int32_t cap) {
    const ThemePlan plan = draftTheme(order);
    int32_t cells = 0;
    for (const int32_t page : plan) cells += order.cells[page];
    // Six pages of 2 cells make 12; with a cap of 9 the fourth and fifth go, which leaves 8. The
    // last page stays in any case, so the result can still exceed the cap.
    for (size_t left = plan.size() - 1; cells > cap && left >= 2; left -= 2)
        cells -= order.cells[plan[left - 1]] + order.cells[plan[left - 2]];
    return cells;
}

}  // namespace

int32_t countPhotosNeeded(IKvBookModuleInternal& module, int32_t pages, const std::vector<CQuvStringW>& photos,
                          uint32_t productId, CQuvStringW templateFile, int32_t cap) {
    const ProductPtr product = productOf(&module, productId);
    if (product) chooseVariant(module, *product, templateFile);
    const auto document = adopt(LoadPeTempatePrj(templateFile));
    if (!document) return 0;
    const auto theme = adopt(CreateKv4Prj(document));

    KPIG::PreProcessDesign(document);
    unlockForUser(*theme);
    std::vector<int32_t> cells = cellsOfInnerPages(*theme);
    const PhotoRecords readable = s_FileVec2CellVec(*module.GetFrameWork()->GetKvFileInfoCache(), photos);
    ThemeOrder order = themeOrderFor(module, cells, theme->GetPropInt(u"SubType", 0) == kButterflySubType);
    order.photos = static_cast<int32_t>(readable.size());
    order.pages = pages;
    if (!takesWholeTheme(order)) {
        openBetweenEnds(*theme);
        cells = cellsOfInnerPages(*theme);
        // The order holds a span, which the new list has left pointing at old storage.
        order.cells = cells;
    }
    const bool smart =
        std::ssize(cells) < kSmallestTheme || CKV4StrTool::EqualI(propertyOf(*theme, u"BK_SPLID"), u"Enum");
    if (!smart) return cellsOfDraft(order, cap);

    // The page limit is in printed pages, and a lay-flat page prints two: a limit of 40 is reached
    // at 20. At the limit, or when photos decide the count, the product's own maximum is the
    // answer, and 0 without a product.
    if (pages != kPagesByPhotos && pages != order.maxPages / (order.layFlat ? 2 : 1))
        return std::min({pages, order.photos, cap});
    double most = 0;
    if (product) product->GetProp(u"maxphoto", &most);
    return toI32(most);
}
