// Filling a book with 400 photos, beside a plain loop that makes the same pages and sets the same files.

#include "Kv4Prj/tools/inner_pages.h"
#include "bench/measure.h"
#include "testing/book.h"

namespace {

constexpr int kPhotos = 400;

// Pages of 2, 3 and 4 cells in turn: pages 0 to 3 have 2, 3, 4 and 2. The 40 pages have 119 cells
// together.
std::vector<int> cellsOfTheme() {
    std::vector<int> cells;
    for (int page = 0; page < 40; ++page) cells.push_back(2 + page % 3);
    return cells;
}

class Fill {
public:
    // The templates of the inner pages are noted here, before either way of filling runs, so that
    // each run by hand makes the same list of pages whatever the tool does to the book.
    Fill() : m_shop({.cells = cellsOfTheme(), .photos = kPhotos, .minPages = 20, .maxPages = 160}) {
        if (!m_shop.create() || photosOf(*m_shop.book()).size() != kPhotos) std::puts("no such book");
        for (const BookPagePtr& page : innerPagesOf(*m_shop.book())) m_themePages.push_back(templateIndexOf(*page));
    }
    void byTool() {
        tagAutoFillParam order = {.photos = m_shop.photos, .flags = kFillCountByPhotos};
        m_shop.tool<IDoToolBase>(IID_KV4DoAutoFillImg)->Do(0, reinterpret_cast<intptr_t>(&order), nullptr);
    }
    // Makes one page for each noted template and holds them in a local list, which ends with the
    // run.
    void byHand() {
        CBookInnerPagesMgrTool theme(GetModInternal(), nullptr);
        std::vector<BookPagePtr> pages;
        size_t photo = 1;  // the first is on the cover
        for (const int32_t index : m_themePages) {
            pages.push_back(adopt(theme.CreateThemePage(index, m_shop.book())));
            // Once the photos run out, the remaining cells keep what they have, but their pages
            // are still made.
            for (const auto& cell : cellsOf(*pages.back()))
                if (photo < m_shop.photos.size()) cell->SetLayerFileName(m_shop.photos[photo++]);
        }
    }

private:
    BookShop m_shop;
    std::vector<int32_t> m_themePages;
};

}  // namespace

int main() {
    Fill fill;
    report("fill a book with 400 photos", "make and fill its pages",
           bestOf(
               15, [&] { fill.byTool(); }, [&] { fill.byHand(); }),
           1.5);
}
