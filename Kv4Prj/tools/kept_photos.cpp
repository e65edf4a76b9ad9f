#include "Kv4Prj/tools/kept_photos.h"

#include <algorithm>
#include <numeric>

#include "Kv4Prj/framework/log.h"
#include "Kv4Prj/helpers/helpers.h"
#include "Kv4Prj/objects/objects.h"
#include "Kv4Prj/tools/inner_pages.h"
#include "Kv4Prj/tools/tools.h"

namespace {

using Photos = std::vector<CQuvStringW>;

// Takes the photos that it shows off the list.
void fillEmptyCells(IKv4BookPage& page, Photos& photos) {
    auto photo = photos.begin();
    for (const auto& cell : openCellsOf(page))
        if (photo != photos.end() && cell->IsUserImgDemo() && cell->GetType() != kKindBackground)
            showUserPhoto(*cell, *photo++);
    photos.erase(photos.begin(), photo);
}

// Of the theme's spreads between its first page and its last: the one that takes most of the photos, and leaves the
// fewest cells empty. No pages when none has a cell.
BookPages makeSpread(IKvBookModuleInternal& module, IKv4BookPrj& book, int32_t photos) {
    CBookInnerPagesMgrTool theme(&module, nullptr);
    const std::vector<int32_t> cells = theme.CountCells();
    const int32_t pages = book.IsButterflyBinding() ? 1 : 2;
    int32_t best = 0;
    std::pair<int32_t, int32_t> most = {0, 0};
    for (int32_t first = 1; first + pages < std::ssize(cells); first += pages) {
        const int32_t found = std::accumulate(cells.begin() + first, cells.begin() + first + pages, 0);
        const std::pair taken = {std::min(found, photos), -found};
        if (taken.first == 0 || taken <= most) continue;
        most = taken;
        best = first;
    }
    BookPages spread;
    for (int32_t page = best; best > 0 && page < best + pages; ++page)
        if (BookPagePtr made = adopt(theme.CreateThemePage(page, &book))) spread.push_back(std::move(made));
    return spread;
}

}  // namespace

Photos userPhotosOn(const BookPages& pages) {
    Photos photos;
    for (const BookPagePtr& page : pages) {
        for (const auto& cell : openCellsOf(*page)) {
            ProjectEngine::ILayer* layer = PH::GetLayer(cell->GetUserImgObj());
            if (!layer || !layer->IsUserImage() || cell->IsUserImgDemo()) continue;
            const CQuvStringW photo = layerFileOf(*cell);
            if (std::ranges::count(photos, photo) == 0) photos.push_back(photo);
        }
    }
    return photos;
}

Photos userPhotosIn(IKv4BookPrj& book) {
    BookPages pages = coverPagesOf(book);
    std::ranges::move(innerPagesOf(book), std::back_inserter(pages));
    return userPhotosOn(pages);
}

void keepPhotos(IKvBookModuleInternal& module, IKv4BookPrj& book, const Photos& photos) {
    Photos shown, missing;
    if (!photos.empty()) book.GetUserImgFiles(shown, kShownPhotos);
    std::ranges::copy_if(photos, std::back_inserter(missing),
                         [&](const CQuvStringW& photo) { return std::ranges::count(shown, photo) == 0; });
    for (const BookPagePtr& page : innerPagesOf(book)) fillEmptyCells(*page, missing);

    while (!missing.empty() && book.GetInnerPagesCount(1) + 2 <= pageLimitsOf(module).most) {
        const BookPages spread = makeSpread(module, book, static_cast<int32_t>(missing.size()));
        if (spread.empty()) break;
        for (const BookPagePtr& page : spread) {
            fillEmptyCells(*page, missing);
            book.InsertInnerPage(book.GetInnerPagesCount() - book.GetLogoPageCount() - 1, page);
        }
    }
    for (const CQuvStringW& photo : missing) logLeftOut(photo, "no room");
}
