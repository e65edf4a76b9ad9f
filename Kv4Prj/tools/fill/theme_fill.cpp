#include "Kv4Prj/framework/book_tools.h"
#include "Kv4Prj/tools/fill/fillers.h"
#include "Kv4Prj/tools/fill/theme_plan.h"
#include "foundation/paths.h"

namespace {

// A page that gets no photo stays as the template has it.
void _AutoFillPage(IKv4FrameWork& framework, IKv4PrjPage& page, const PhotoRecords& photos) {
    if (photos.empty()) return;
    auto photo = photos.begin();
    for (const auto& cell : openCellsOf(page)) {
        if (photo != photos.end()) {
            showUserPhoto(*cell, photo->path);
            framework.SetFillProgressInfo(4, -1, u"IDD_FILL_USERPHOTO_FILENAME", PathFindFileName(photo->path));
            ++photo;
            continue;
        }
        CQuvStringW sample = layerFileOf(*cell);
        if (sample.IsEmpty()) cell->SetLayerFileName(CKvPath::GetDemoPicFile());
    }
}

BookPages fail(const FillOrder& order, const char* reason) {
    logUnplaced(order.photos, {}, reason);
    return {};
}

}  // namespace

BookPages _FillThemeBook(const FillOrder& order) {
    CBookInnerPagesMgrTool theme(&order.module, nullptr);
    std::vector<int32_t> cells = theme.CountCells();
    ThemeOrder wish = themeOrderFor(order.module, cells, order.book.IsButterflyBinding());
    wish.photos = static_cast<int32_t>(order.photos.size());
    wish.pages = order.pages;
    wish.window = order.book.IsCoverHasHole();
    // A card has each page of its theme once. It only gets as many as it had before where photos need them, and where
    // the theme has pages to repeat.
    const bool needsMore = std::ssize(cells) >= kSmallestTheme && surplusOf(wish, draftTheme(wish)) > 0;
    if (needsMore || !takesWholeTheme(wish)) wish.maxPages = order.mostPages;
    const bool whole = takesWholeTheme(wish);
    if (std::ssize(cells) < kSmallestTheme && !whole) return fail(order, "template too short");
    // Only then, since a book that needs no more pages would lose those that its designer has locked.
    if (!whole && surplusOf(wish, planTheme(wish)) + order.photosAway > 0) {
        theme.OpenPagesBetweenEnds();
        cells = theme.CountCells();
        wish.cells = cells;
    }

    BookPages pages;
    for (const int32_t index : planTheme(wish)) {
        pages.push_back(adopt(theme.CreateThemePage(index, &order.book)));
        if (!pages.back()) return fail(order, "a page cannot be made");
    }
    if (wish.window) {
        BKT tools(&order.module);
        // First, because the cell gets the area's shape.
        tools.PlaceLayoutBehindWindow(pages.front(), productOf(&order.module, order.book.GetProductID()));
        tools.UpdateNotPrintedCoverFirstInnerPageForThemeBook(pages.front(), {});
    }

    const PageNodes nodes = CAssign2PageByTimeSpan::GetThemePageList(order.photos, pages, whole);
    for (size_t index = 0; index < pages.size(); ++index) {
        reportPageProgress(order.module, index, pages.size());
        _AutoFillPage(*order.module.GetFrameWork(), *pages[index], nodes[index].photos);
    }
    logUnplaced(order.photos, nodes, "no room");
    return pages;
}
