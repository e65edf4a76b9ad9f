/*
 * Inserts, removes and moves pages through the provider and checks that the document and the
 * textures follow. ChangingBook repeats each change on a plain list of what the view pages should
 * show; the long random test compares that list with the colours on the screen and with the photos
 * in the document. The other tests hold single rules: which pages are fixed, how the page limits
 * act, and what happens to a book without inner pages. Pages are drawn in the background, so
 * checks on textures have to wait for them.
 */
#include <gtest/gtest.h>

#include "Kv4Prj/framework/test_pages.h"
#include "jni/provider/test_pages.h"

#ifdef ZEL_SCREEN

namespace {

// Negative, so that they can stand in the list beside the photo numbers, which start at 0.
constexpr int kWhitePage = -1, kPaperPage = -2, kBlankPage = -3;

Rgb colorOfPage(int photo) {
    return photo == kWhitePage   ? kWhite
           : photo == kPaperPage ? kPaperColor
           : photo == kBlankPage ? kGrey
                                 : BookFiles::colorOf(photo);
}

bool isNear(Rgb a, Rgb b) {
    return std::ranges::equal(a, b, [](int x, int y) { return std::abs(x - y) <= 4; });
}

// A book that is changed without a pause, while its pages are drawn, beside a plain list of what its pages show.
class ChangingBook : public ProvidedBook {
public:
    // A printed book starts with 16 pages: photo 0, a white inside, photos 1 to 12, another white
    // inside and the bare back. A lay-flat one has 26, each of the 13 photos twice. The list knows
    // no page limit, hence the high maxPages.
    ChangingBook(BookKind kind, uint32_t seed)
        : ProvidedBook({.kind = kind, .photos = 13, .maxPages = 400, .cellsFillPage = true}), m_seed(seed) {
        step = butterfly ? 2 : 1;
        if (!butterfly) pages = {0, kWhitePage};
        for (int photo = butterfly ? 0 : 1; photo < 13; ++photo) pages.insert(pages.end(), step, photo);
        if (!butterfly) pages.insert(pages.end(), {kWhitePage, kPaperPage});
        EXPECT_EQ(provider->GetPageNum(), count());
    }

    int count() const { return static_cast<int>(pages.size()); }
    // Depends only on the seed and the number of calls, so a failing run can be repeated.
    int random(int below) { return static_cast<int>(hashAt(++m_calls, 0, m_seed) % static_cast<uint32_t>(below)); }
    // Any page, but covers more often.
    int randomPage() { return random(4) ? random(count()) : (random(5) + count() - 2) % count(); }
    bool isInner(int page) const { return butterfly || (page >= 2 && page < count() - 2); }
    // The first page of the spread, so 7 becomes 6 in a lay-flat book. Elsewhere the page itself.
    int start(int page) const { return page / step * step; }

    void insert(int page) {
        // The inside of the back cover is allowed here, as the new page can still go before it.
        const bool done = page > 1 && page < count() - 1;
        ASSERT_EQ(provider->InsertBlankPage(page), done) << page;
        // Reckoned from the list as it was. In a book of 16, page 5 gives place 6, while page 14,
        // the inside of the back cover, gives 14 and so is pushed on. In a lay-flat book the new
        // spread follows the whole one that the page belongs to.
        const int place = butterfly ? start(page) + 2 : std::min(page + 1, count() - 2);
        if (done) pages.insert(pages.begin() + place, step, kBlankPage);
    }
    void remove(int page) {
        // Keeps enough pages for the other changes. The provider isn't even asked.
        if (count() < 12) return;
        // One page less than for inserting: the inside of the back cover can't be removed.
        const bool done = page > 1 && page < count() - 2;
        ASSERT_EQ(provider->RemovePage(page), done) << page;
        const auto first = pages.begin() + start(page);
        if (done) pages.erase(first, first + step);
    }
    void move(int from, int to) {
        // Two halves of the same spread are no move.
        const bool done = isInner(from) && isInner(to) && start(from) != start(to);
        ASSERT_EQ(provider->ChangeOrder(from, to), done) << from << " to " << to;
        if (!done) return;
        // Must be read before the erase. The target is counted after it, so a page that moves from
        // 3 to 6 ends up at 6.
        const int photo = pages[start(from)];
        pages.erase(pages.begin() + start(from), pages.begin() + start(from) + step);
        pages.insert(pages.begin() + start(to), step, photo);
    }

    // The range may begin at -1, or lie past the end after pages were removed, and the provider
    // has to bear that.
    void look() {
        if (grid)
            provider->SetThumbnailVisiblePages(open - 1, open + 5);
        else
            provider->SetVisiblePages(open - 1, open + 1);
    }
    void changeSomething() {
        switch (random(8)) {
            case 0:
                return insert(randomPage());
            case 1:
                return remove(randomPage());
            case 2:
            case 3:
                return move(randomPage(), randomPage());
            case 4:
                return provider->InvalidatePage(randomPage());
            case 5:
                grid = !grid;
                return provider->setProviderMode(grid ? kProviderThumbnails : kProviderPages);
            default:
                open = randomPage();
        }
    }

    // Every texture that there is, and those in sight must be there.
    std::string wrongPages() {
        std::string wrong;
        for (int page = 0; page < count(); ++page) {
            const GLuint texture =
                grid ? provider->GetThumbnailTexture(page, kMissing) : provider->GetTexture(page, kMissing);
            // The same two pages in both modes, although thumbnails are asked for up to open + 5.
            const bool visible = page >= open - 1 && page <= open;
            // The white insides of the cover may lack a texture even in sight. If they have one,
            // its colour must be right.
            const bool insideOfCover = !butterfly && (page == 1 || page == count() - 2);
            if (texture == kMissing ? visible && !insideOfCover
                                    : !isNear(pixelOf(texture, 10, 10), colorOfPage(pages[page])))
                wrong += " " + std::to_string(page);
        }
        return wrong;
    }
    void expectDocumentAgrees() {
        const ProjectGuard guard;
        int32_t first = 0, last = -1;
        book()->GetInnerPagesIndex(first, last);
        // Without spreads, two places at each end belong to the covers.
        ASSERT_EQ(last - first + 1, butterfly ? count() / 2 : count() - 4);
        for (int32_t index = first; index <= last; ++index) {
            const std::vector<CQuvStringW> shown = photosOf(*adopt(book()->QueryKvPage(index)));
            // A lay-flat document page is two view pages, so its index is doubled. In the other
            // book both count alike.
            const int photo = pages[index * step];
            ASSERT_EQ(shown, photo == kBlankPage ? std::vector<CQuvStringW>() : std::vector{photos[photo]}) << index;
        }
    }

    // For each view page the number of its photo, or one of the negative constants.
    std::vector<int> pages;
    int step = 1, open = 0;
    bool grid = false;

private:
    const uint32_t m_seed;
    int m_calls = 0;
};

}  // namespace

TEST(PageOrder, IsTheSameInTheDocumentAndOnTheScreen) {
    for (const BookKind kind : {BookKind::Printed, BookKind::LayFlat}) {
        SCOPED_TRACE(static_cast<int>(kind));
        ChangingBook book(kind, 7);
        for (int change = 1; change <= 300; ++change) {
            SCOPED_TRACE(change);
            book.changeSomething();
            book.look();
            // Textures are taken over only now and then, so finished pictures can wait while
            // further changes renumber the pages.
            if (book.random(3) == 0) book.provider->ProcessTextures(book.random(2));
            // Twenty comparisons in 300 changes. In between nothing waits for the drawing.
            if (change % 15 == 0) {
                ASSERT_TRUE(book.eventually([&] { return book.wrongPages().empty(); })) << book.wrongPages();
                book.expectDocumentAgrees();
            }
            // A fatal assertion leaves only the function it is in, so the loop has to end itself
            // once the list and the book disagree.
            if (testing::Test::HasFatalFailure()) return;
        }
        // Nothing old arrives late.
        std::this_thread::sleep_for(std::chrono::milliseconds(200));
        book.provider->ProcessTextures(true);
        EXPECT_EQ(book.wrongPages(), "");
    }
}

TEST(PageOrder, KeepsThePageBehindTheCoversWindow) {
    ProvidedBook book({.kind = BookKind::Window, .photos = 7});
    constexpr int32_t kBehindWindow = 2;
    const auto photosAt = [&](int32_t page) {
        const ProjectGuard guard;
        return photosOf(*adopt(book.book()->QueryKvPage(page)));
    };
    const std::vector<CQuvStringW> shown = photosAt(kBehindWindow), next = photosAt(3);
    EXPECT_FALSE(book.provider->RemovePage(kBehindWindow));
    EXPECT_FALSE(book.provider->ChangeOrder(kBehindWindow, 4));
    EXPECT_FALSE(book.provider->ChangeOrder(4, kBehindWindow));
    // The blank page goes to 3 and the old page 3 to 4. Removing page 3 below takes the blank one
    // out again, so only the page at the window is fixed.
    EXPECT_TRUE(book.provider->InsertBlankPage(kBehindWindow));
    EXPECT_EQ(photosAt(kBehindWindow), shown);
    EXPECT_EQ(photosAt(4), next);
    EXPECT_TRUE(book.provider->RemovePage(3));
}

// The width of the cover sheet contains the spine, so it shows whether the thickness was reckoned
// anew.
TEST(PageOrder, KeepsTheSpineAsThickAsTheBook) {
    ProvidedBook book({.photos = 7});
    const auto coverWidth = [&] {
        const ProjectGuard guard;
        return adopt(book.book()->QueryBookPage(0))->GetFullSize().cx;
    };
    const int32_t before = coverWidth();
    for (int page = 0; page < 4; ++page) EXPECT_TRUE(book.provider->InsertBlankPage(4));
    const int32_t thicker = coverWidth();
    EXPECT_GT(thicker, before);
    // Each new page went behind page 4, to place 5, so these are the same four.
    for (int page = 0; page < 4; ++page) EXPECT_TRUE(book.provider->RemovePage(5));
    EXPECT_EQ(coverWidth(), before);
}

TEST(PageOrder, EndsAtTheProductsLastPage) {
    for (const BookKind kind : {BookKind::Printed, BookKind::Hard, BookKind::LayFlat}) {
        SCOPED_TRACE(static_cast<int>(kind));
        ProvidedBook book({.kind = kind, .photos = 7, .maxPages = 16});
        const int before = book.provider->GetPageNum();
        while (book.provider->GetPageNum() < 60 && book.provider->InsertBlankPage(4)) continue;
        const int full = book.provider->GetPageNum();
        EXPECT_GT(full, before);
        // The loop gives up at 60 pages, so ending below that shows that the product's limit
        // stopped it.
        EXPECT_LT(full, 60);
        const int32_t pages = book.book()->GetKvPageCount();
        {
            // One lock spans closing and reloading, and the provider closes the book first.
            const ProjectGuard guard;
            book.provider->CloseBook();
            ASSERT_NE(book.reload(), nullptr);
        }
        EXPECT_EQ(book.book()->GetKvPageCount(), pages) << "no page is lost in a reload";
    }
}

TEST(PageOrder, LeavesACalendarEachOfItsMonths) {
    ProvidedBook book({.photos = 7, .isCalendar = true});
    const auto photos = [&] {
        const ProjectGuard guard;
        return photosOf(*book.book());
    };
    const std::vector<CQuvStringW> before = photos();
    EXPECT_FALSE(book.provider->InsertBlankPage(3));
    EXPECT_FALSE(book.provider->RemovePage(3));
    EXPECT_EQ(photos(), before);
    // A new order loses no month, so it is the one change that is allowed.
    EXPECT_TRUE(book.provider->ChangeOrder(3, 4));
    EXPECT_NE(photos(), before);
}

TEST(PageOrder, GivesABookWithoutInnerPagesNewOnesBetweenItsCovers) {
    const struct {
        BookKind kind;
        // The outline without inner pages, and the same with two blank ones, each a 0.
        const char *emptied, *grown;
    } cases[] = {{BookKind::Printed, "Sfb", "Sf00b"},
                 {BookKind::Hard, "FfbB", "Ff00bB"},
                 {BookKind::PrintedFront, "FffbbB", "Fff00bbB"},
                 {BookKind::PrintedSides, "FfbB", "Ff00bB"}};
    for (const auto& [kind, emptied, grown] : cases) {
        SCOPED_TRACE(static_cast<int>(kind));
        ProvidedBook book({.kind = kind, .photos = 7});
        const auto outline = [&] {
            const ProjectGuard guard;
            return outlineOf(*book.book());
        };
        const auto sizeOfFirst = [&] {
            const ProjectGuard guard;
            return adopt(book.book()->QueryInnerPage(0))->GetFullSize();
        };
        // Measured while there still are inner pages, since the emptied book has none left to
        // compare with.
        const __tag_size size = sizeOfFirst();
        // In this kind three places come before the inner pages, in the others two.
        const int32_t first = kind == BookKind::PrintedFront ? 3 : 2;
        while (book.provider->RemovePage(first)) continue;
        EXPECT_EQ(outline(), emptied);
        ASSERT_TRUE(book.provider->InsertBlankPage(2));
        EXPECT_EQ(sizeOfFirst(), size);
        // Behind the last place but one, yet the page must still land before the back cover.
        EXPECT_TRUE(book.provider->InsertBlankPage(book.provider->GetPageNum() - 2));
        EXPECT_EQ(outline(), grown);
    }
}

// A maxPages of 0 beside a given minimum means no upper end, not a book that is full.
TEST(PageOrder, AddsPagesWhereOnlyTheFewestAreGiven) {
    ProvidedBook book({.photos = 7, .minPages = 4, .maxPages = 0});
    EXPECT_TRUE(book.provider->InsertBlankPage(3));
}

TEST(PageOrder, AddsNoBlankPageToACard) {
    ProvidedBook book({.photos = 4, .minPages = 1, .maxPages = 1});
    // Covers would refuse in any book, so the places between them are tried too.
    for (int page = 0; page < book.provider->GetPageNum(); ++page) EXPECT_FALSE(book.provider->InsertBlankPage(page));
}

#endif
