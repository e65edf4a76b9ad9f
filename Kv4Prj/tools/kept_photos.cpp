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

// Without those that show a photo already.
Cells freeCellsOf(IKv4BookPage& page) {
    Cells cells = openCellsOf(page);
    std::erase_if(cells, [](const auto& cell) {
        return whosePicture(*cell) == PictureOf::User || cell->GetType() == kKindBackground;
    });
    return cells;
}

// Takes the photos that they show off the list.
void fillCells(const Cells& cells, Photos& photos) {
    const size_t count = std::min(cells.size(), photos.size());
    for (size_t index = 0; index < count; ++index) showUserPhoto(*cells[index], photos[index]);
    photos.erase(photos.begin(), photos.begin() + count);
}

// Of the theme's spreads between its first page and its last: the one that takes most of the photos, and leaves the
// fewest cells empty. No pages when none has a cell.
BookPages makeSpread(IKvBookModuleInternal& module, IKv4BookPrj& book, int32_t photos) {
    CBookInnerPagesMgrTool theme(&module, nullptr);
    theme.OpenPagesBetweenEnds();
    const std::vector<int32_t> cells = theme.CountCells();
    const int32_t pages = book.IsButterflyBinding() ? 1 : 2;
    int32_t best = 0;
    std::pair<int32_t, int32_t> most = {0, 0};
    // Pages that do not face each other in the theme only help out when those that do have no cell.
    for (int32_t start = 1; start <= pages && best == 0; ++start)
        for (int32_t first = start; first + pages < std::ssize(cells); first += pages) {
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
        for (const CQuvStringW& photo : photosOf(*page))
            if (std::ranges::count(photos, photo) == 0) photos.push_back(photo);
    }
    return photos;
}

Photos userPhotosIn(IKv4BookPrj& book) {
    BookPages pages = coverPagesOf(book);
    std::ranges::move(innerPagesOf(book), std::back_inserter(pages));
    return userPhotosOn(pages);
}

void keepPhotos(IKvBookModuleInternal& module, IKv4BookPrj& book, const Photos& photos, int32_t pagesBefore) {
    Photos shown, missing;
    if (!photos.empty()) book.GetUserImgFiles(shown, kShownPhotos);
    std::ranges::copy_if(photos, std::back_inserter(missing),
                         [&](const CQuvStringW& photo) { return std::ranges::count(shown, photo) == 0; });
    for (const BookPagePtr& page : innerPagesOf(book)) fillCells(freeCellsOf(*page), missing);

    // A calendar would get two of its months again.
    const bool grows = !isCalendar(&module, productOf(&module, book.GetProductID()));
    while (grows && !missing.empty() && book.GetInnerPagesCount(1) + 2 <= pageLimitsOf(module, pagesBefore).most) {
        const size_t before = missing.size();
        const BookPages spread = makeSpread(module, book, static_cast<int32_t>(before));
        // On a page that nobody has worked on, any picture is the designer's.
        for (const BookPagePtr& page : spread) fillCells(openCellsOf(*page), missing);
        if (missing.size() == before) break;
        for (const BookPagePtr& page : spread)
            book.InsertInnerPage(book.GetInnerPagesCount() - book.GetLogoPageCount() - 1, page);
    }
    for (const CQuvStringW& photo : missing) logLeftOut(photo, "no room");
}
