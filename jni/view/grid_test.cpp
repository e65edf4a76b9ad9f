/*
 * Drives a grid by gestures and a made-up clock and checks places, page numbers and outcomes. Most
 * tests begin with OpenGrid, which plays the entering animation to its end, since scrollBy() and
 * startDrag() do nothing before the grid is idle. After a gesture, run() steps on until the grid
 * rests or asks for something. With the default settings and square pages on this screen, a cell
 * measures 193.33 and the rows are 223.33 apart, and many of the expected numbers follow from
 * these two.
 */
#include "jni/view/grid.h"

#include <gtest/gtest.h>

#include <limits>

namespace {

constexpr Extent kScreen = {1280, 800};
constexpr PageSize kSquare = {640, 640};

// The grid refers to the book, so the book has to be declared first and outlive it.
struct OpenGrid : Grid {
    OpenGrid(const Book& book, int32_t position) : Grid(book) {
        open(position, kScreen, kSquare, {});
        EXPECT_EQ(run(), kEntered);
    }
    // Until it rests, or there is something to do.
    Outcome run() {
        // A grid that is being dragged or scrolled by hand never comes to rest, so 1000 frames, or
        // 16 seconds of this clock, end the loop with a failure.
        for (int frame = 0; frame < 1000; ++frame)
            if (const Outcome outcome = step(now += 16); outcome != kNothing || activity() == kIdle) return outcome;
        ADD_FAILURE() << "never ends";
        return kNothing;
    }
    Point middleOf(int32_t page) const {
        const Point place = placeOf(page);
        return {place.x + cell().width / 2, place.y + cell().height / 2};
    }
    bool isOnScreen(int32_t page) const {
        const Point middle = middleOf(page);
        return middle.y > 0 && middle.y < kScreen.height;
    }
    // Set before the constructor's body runs, which already needs it. The first step adds 16 and
    // so passes 0, which has to do as a start time like any other.
    uint32_t now = 0xFFFFFFF0;  // the clock wraps
};

}  // namespace

TEST(Grid, LaysPagesOutInSpreads) {
    const Book book{24, false};
    const OpenGrid grid(book, 0);
    // The width decides: (1280 - 30 - 30 - 2 * 30) / 6. The height would allow 208.33, but the
    // pages are square.
    EXPECT_NEAR(grid.cell().width, 193.33, 0.01);
    EXPECT_NEAR(grid.cell().height, 193.33, 0.01);
    // The cover is the right page of the first spread, so one empty cell lies before it, and page
    // 5 is the first of the second row.
    EXPECT_NEAR(grid.placeOf(0).x, 30 + 193.33, 0.01);
    EXPECT_NEAR(grid.placeOf(5).x, 30, 0.01);
    EXPECT_NEAR(grid.placeOf(5).y, 100 + 223.33, 0.01);
    // Page 7 reaches from 446.67 to 640 across and from 323.33 to 516.67 down.
    EXPECT_EQ(grid.pageAt(543, 443), 7);
    EXPECT_EQ(grid.pageAt(3, 3), -1);

    int32_t first = -1, last = -1;
    grid.visiblePages(first, last);
    EXPECT_EQ(first, 0);
    // Three rows have 18 cells, and the empty one before the cover leaves pages 0 to 16.
    EXPECT_EQ(last, 17);
}

TEST(Grid, KeepsThePagesInShape) {
    struct Case {
        const char* why;
        Extent screen;
        PageSize page;
        Extent cell;
        int rows;
    };
    constexpr Case cases[] = {
        {"a phone that is held upright", {450, 800}, {225, 225}, {55, 55}, 8},
        {"the same with broad pages", {450, 800}, {225, 125}, {55, 30.56f}, 11},
        {"upright pages beside room", {1280, 800}, {400, 800}, {104.17f, 208.33f}, 3},
        {"broad pages below room", {1280, 800}, {640, 400}, {193.33f, 120.83f}, 4},
        {"a cover that stands out", {800, 800}, {412, 424, {12, 12}}, {113.33f, 113.33f}, 4},
    };
    const Book book{164, false};
    for (const Case& c : cases) {
        Grid grid(book);
        grid.open(0, c.screen, c.page, {});
        EXPECT_NEAR(grid.cell().width, c.cell.width, 0.01) << c.why;
        EXPECT_NEAR(grid.cell().height, c.cell.height, 0.01) << c.why;
        int32_t first = -1, last = -1;
        grid.visiblePages(first, last);
        // The empty first cell is added back before dividing by the 6 cells of a row: 47 pages
        // make 8 rows.
        EXPECT_EQ((last + 1) / 6, c.rows) << c.why;
        // The cover, a left page and a right page.
        for (const int32_t page : {0, 3, 8}) {
            const Grid::Rect seen = grid.rectOf(page);
            const __tag_size shown = page == 0 ? c.page.cover() : c.page.inner();
            EXPECT_NEAR(seen.width / seen.height, float(shown.cx) / float(shown.cy), 0.001) << c.why << ", " << page;
            // One pixel inside the corners, as pageAt() leaves the edges themselves out.
            EXPECT_EQ(grid.pageAt(seen.x + 1, seen.y + 1), page) << c.why;
            EXPECT_EQ(grid.pageAt(seen.x + seen.width - 1, seen.y + seen.height - 1), page) << c.why;
        }
    }
}

TEST(Grid, KnowsWhatLiesAlone) {
    // Pages pair up as 1 and 2, 3 and 4, so of 13 pages in the fourth case 11 and 12 share the
    // last spread, while of 4 in the fifth page 3 is left over.
    const std::pair<Book, std::vector<int32_t>> cases[] = {
        {{10, false}, {0, 9}},     {{9, false}, {0, 8}},        {{6, true}, {}},
        {{13, false, false}, {0}}, {{4, false, false}, {0, 3}},
    };
    for (const auto& [book, expected] : cases) {
        const Grid grid(book);
        std::vector<int32_t> alone;
        for (int32_t page = 0; page < book.pages; ++page)
            if (grid.isAlone(page)) alone.push_back(page);
        EXPECT_EQ(alone, expected) << book.pages;
    }
}

TEST(Grid, ShowsThePageThatItWasEnteredAt) {
    const Book book{164, false};
    for (const int32_t position : {0, 2, 18, 100, 160, 164}) {
        OpenGrid grid(book, position);
        // Position 164 lies behind the last page, so page 163 is looked for instead.
        EXPECT_TRUE(grid.isOnScreen(std::min(position, 163))) << position;
    }
}

TEST(Grid, ScrollsByWholeRows) {
    const Book book{164, false};
    struct Case {
        const char* why;
        float scrolled, speed;
        int rows;
    };
    constexpr Case cases[] = {
        {"up, slowly", -20, 0, 1},
        {"up, fast", -20, -4500, 2},
        {"down", 20, 0, -1},
        {"against the direction of the scroll", -20, 4500, 1},
        {"farther than a row", -250, 0, 2},
        {"down, fast", 100, 4500, -2},
    };
    for (const Case& c : cases) {
        // Opened at 100 the grid has row 15 at the top, with rows to spare in both directions, so
        // no case runs into an end.
        OpenGrid grid(book, 100);
        const float before = grid.placeOf(0).y;
        grid.scrollBy(c.scrolled);
        grid.fling(c.speed);
        grid.run();
        // Page 0 marks the scroll even when it is off the screen. A drag of 20 and one of 250 are
        // both completed to whole rows, 1 and 2; a speed of 4500 makes 4500 / 2000 = 2 rows.
        EXPECT_NEAR((before - grid.placeOf(0).y) / 223.333f, c.rows, 0.001) << c.why;
    }
    const Book small{10, false};
    OpenGrid grid(small, 0);
    grid.scrollBy(-500);
    EXPECT_EQ(grid.placeOf(0).y, 100) << "all pages are on the screen";
    grid.scrollBy(std::numeric_limits<float>::quiet_NaN());
    EXPECT_EQ(grid.placeOf(0).y, 100) << "no distance at all";
}

TEST(Grid, StaysOnAScreenThatIsTurned) {
    const Book book{164, false};
    OpenGrid grid(book, 100);
    const Extent turned = {800, 1280};
    grid.resize(turned, kSquare, {});
    // Row 15 begins with page 89, so these are the two rows that were at the top before the turn.
    for (int32_t page = 89; page <= 100; ++page) {
        const Grid::Point place = grid.placeOf(page);
        EXPECT_TRUE(place.x >= 0 && place.x + grid.cell().width <= turned.width && place.y >= 0 &&
                    place.y + grid.cell().height <= turned.height)
            << page;
    }
    // Each resize goes on from the one before. Row 15 becomes row 45 with one spread across and
    // then row 11 with four, and both hold page 89.
    for (const int32_t across : {1, 4}) {
        GridSettings settings;
        settings.across = across;
        grid.resize(kScreen, kSquare, settings);
        EXPECT_TRUE(grid.isOnScreen(89)) << across;
    }
}

TEST(Grid, MovesAPageUnderTheFinger) {
    const Book book{24, false};
    OpenGrid grid(book, 0);
    const Grid::Point target = grid.middleOf(3);
    EXPECT_FALSE(grid.startDrag(grid.middleOf(1).x, grid.middleOf(1).y)) << "a cover's inside stays";
    ASSERT_TRUE(grid.startDrag(543, 443));
    grid.drag(target.x, target.y);
    EXPECT_EQ(grid.activity(), Grid::kReordering);
    // The slide is still running, so the drag ends later, in moved().
    EXPECT_FALSE(grid.endDrag());
    ASSERT_EQ(grid.run(), Grid::kMovePage);
    EXPECT_EQ(grid.pressed(), 7);
    EXPECT_EQ(grid.moveTarget(), 3);
    // Read before moved(), which ends the slide and makes page 3 the pressed one.
    const Grid::Point slid = grid.placeOf(3);
    grid.moved(true);
    EXPECT_EQ(grid.activity(), Grid::kIdle);
    EXPECT_EQ(grid.pressed(), 3);
    // What was page 3 is page 4 now, and lies where it slid to.
    EXPECT_FLOAT_EQ(grid.placeOf(4).x, slid.x);
    EXPECT_FLOAT_EQ(grid.placeOf(4).y, slid.y);

    ASSERT_TRUE(grid.startDrag(543, 443));
    const Grid::Point cover = grid.middleOf(0);
    grid.drag(cover.x, cover.y);
    EXPECT_EQ(grid.activity(), Grid::kDragging) << "covers do not move";
    EXPECT_TRUE(grid.endDrag());
}

TEST(Grid, MovesLayFlatSpreadsAsAWhole) {
    const Book book{20, true};
    OpenGrid grid(book, 1);
    // Both are right pages, so the dragged spread covers the other exactly. The target is its left
    // page, 10, and the pressed page stays a right one, 11.
    const Grid::Point held = grid.middleOf(5), target = grid.middleOf(11);
    ASSERT_TRUE(grid.startDrag(held.x, held.y));
    grid.drag(target.x, target.y);
    ASSERT_EQ(grid.run(), Grid::kMovePage);
    EXPECT_EQ(grid.moveTarget(), 10);
    grid.moved(true);
    EXPECT_EQ(grid.pressed(), 11);
}

TEST(Grid, ScrollsWithAPageThatIsPushedAgainstAnEdge) {
    const Book book{164, false};
    OpenGrid grid(book, 100);
    const int32_t page = 100;
    const float scrolled = grid.placeOf(0).y;
    const Grid::Point held = grid.middleOf(page);
    ASSERT_TRUE(grid.startDrag(held.x, held.y));
    // The top of the page is above the screen from the first move on. Three moves are not enough
    // yet, and at x = 5 the page covers too little of any cell to start a reordering.
    for (int move = 0; move < 3; ++move) grid.drag(5, 90.f - static_cast<float>(move));
    EXPECT_EQ(grid.activity(), Grid::kDragging);
    grid.drag(5, 80);
    EXPECT_EQ(grid.activity(), Grid::kDragScrolling);
    // Without this the grid would return to kDragging after the scroll, and run() would not end.
    grid.endDrag();
    grid.run();
    EXPECT_NEAR(grid.placeOf(0).y - scrolled, 223.33, 0.1);
}

TEST(Grid, LeavesToThePressedPage) {
    const Book book{164, false};
    OpenGrid grid(book, 0);
    grid.leave(100);
    // One run covers the fling to row 16 and the leaving, as the change between them reports
    // nothing.
    EXPECT_EQ(grid.run(), Grid::kLeft);
    EXPECT_TRUE(grid.isOnScreen(100));

    grid.open(0, {800, 1280}, kSquare, {});
    EXPECT_EQ(grid.run(), Grid::kEntered);
    const float before = grid.placeOf(30).y;
    // Page 30 is in row 5. Of the 8 rows here the first 7 count as on the screen, so no scroll
    // comes first.
    grid.leave(30);
    EXPECT_EQ(grid.run(), Grid::kLeft);
    EXPECT_EQ(grid.placeOf(30).y, before) << "an upright screen shows more rows, and this one stays";
}

TEST(Grid, KeepsItsPageWhenOthersComeAndGo) {
    constexpr struct {
        const char* why;
        bool layFlat;
        int32_t pressed, changed, more, expected;
    } kCases[] = {
        {"a page before it goes", false, 7, 3, -1, 6},
        {"a page behind it goes", false, 7, 8, -1, 7},
        {"it goes itself", false, 7, 7, -1, 7},
        {"a page comes before it", false, 7, 6, 1, 8},
        {"a page comes behind it", false, 7, 7, 1, 7},
        {"a spread before it goes", true, 7, 4, -2, 5},
        {"a spread comes behind its own", true, 6, 7, 2, 6},
        {"a spread comes before its own", true, 6, 4, 2, 8},
    };
    for (const auto& [why, layFlat, pressed, changed, more, expected] : kCases) {
        Book book{24, layFlat};
        OpenGrid grid(book, layFlat);
        grid.press(pressed);
        // The book changes first, as pagesChanged() reads the new count to limit the scroll.
        book.pages += more;
        grid.pagesChanged(changed, more);
        EXPECT_EQ(grid.pressed(), expected) << why;
    }
    // One that is thrown away while a finger holds it.
    Book book{24, false};
    OpenGrid grid(book, 0);
    ASSERT_TRUE(grid.startDrag(543, 443));
    // The page under the finger goes, and page 8 becomes 7; the drag must not pass on to it.
    --book.pages;
    grid.pagesChanged(7, -1);
    EXPECT_EQ(grid.activity(), Grid::kIdle) << "its successor is not held";
}
