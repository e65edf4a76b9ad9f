/*
 * Checks the plans that planTheme makes: lists of theme page indices, one for each place in the
 * book. A table fixes the size, the cells and the last entries for chosen orders; another test
 * wants the theme taken whole. Then all small themes of four and five pages with up to three cells
 * each are run against general rules, and a last test makes sure that planning ends when more
 * pages would bring no more cells.
 */
#include "Kv4Prj/tools/fill/theme_plan.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <limits>

namespace {

const std::vector<int32_t> A = {1, 1, 1, 1}, B = {1, 2, 3, 2, 3, 4}, C = {2, 1, 3, 2, 0}, W = {3, 2, 3, 2, 3, 4};

// Asks cellsAt for each place instead of adding up order.cells, because a place can hold less than
// its theme page: with a window, W planned as {0, 1, 2, 5} holds 1 + 2 + 3 + 4 = 10 photos,
// although page 0 lists 3 cells.
int32_t cellsOf(const ThemeOrder& order, const ThemePlan& plan) {
    int32_t cells = 0;
    for (size_t place = 0; place < plan.size(); ++place) cells += cellsAt(order, plan, place);
    return cells;
}

// The order counts: every kind from kLayFlat on is planned as a lay-flat book.
enum Kind { kOrdinary, kFixedCount, kWindow, kLayFlat, kThinLayFlat };

TEST(ThemePlan, EndsTheBookWithoutEmptyCellsWhereTheThemeAllows) {
    const struct {
        const char* why;
        std::vector<int32_t> cells;
        Kind kind;
        int32_t photos;
        // Entries of the plan, not printed pages. In a lay-flat book an entry is a spread, so 11
        // stand for 22 printed pages.
        size_t pages;
        // Seven photos on {0, 3, 1, 5} of B meet 1 + 2 + 2 + 4 = 9 cells: 7 shown, 2 empty. With
        // 101 photos and 100 cells, 100 are shown and none is empty.
        int32_t shown, empty;
        ThemePlan end;
    } cases[] = {
        {"first and last page stay", A, kOrdinary, 0, 2, 0, 2, {0, 3}},
        {"an odd photo keeps its pair", A, kOrdinary, 5, 6, 5, 1, {0, 1, 2, 1, 2, 3}},
        {"also above the minimum", A, kOrdinary, 21, 22, 21, 1, {1, 2, 3}},
        {"full", A, kOrdinary, 41, 40, 40, 0, {1, 2, 3}},
        {"the walk reaches the front", B, kOrdinary, 3, 2, 3, 2, {0, 5}},
        {"the first page grows", B, kOrdinary, 6, 2, 6, 0, {3, 5}},
        {"no pair has 2 cells, but one has 4", B, kOrdinary, 7, 4, 7, 2, {0, 3, 1, 5}},
        {"the same in a long book", B, kOrdinary, 47, 20, 47, 2, {4, 3, 1, 5}},
        {"a pair is found", B, kOrdinary, 9, 4, 9, 0, {0, 3, 1, 5}},
        {"a page comes twice", {1, 2, 5, 1}, kOrdinary, 6, 4, 6, 0, {0, 1, 1, 3}},
        {"a single spread", {1, 1, 2, 3, 4, 1}, kLayFlat, 4, 3, 4, 0, {0, 2, 5}},
        {"a page grows by one cell", B, kOrdinary, 11, 4, 11, 0, {0, 4, 2, 5}},
        {"no repair", B, kOrdinary, 60, 24, 60, 0, {4, 1, 2, 5}},
        {"full", B, kOrdinary, 101, 40, 100, 0, {4, 1, 2, 5}},
        {"the caller fixed the count", B, kFixedCount, 60, 20, 50, 0, {4, 1, 2, 5}},
        {"last page without cells: one pair goes", C, kOrdinary, 10, 18, 10, 23, {3, 1, 4}},
        {"the same, and a page grows", C, kOrdinary, 34, 18, 34, 0, {3, 3, 4}},
        {"the window page is never replaced", W, kWindow, 6, 4, 6, 3, {0, 3, 1, 5}},
        {"it holds one photo, not three", W, kWindow, 10, 4, 10, 0, {0, 1, 2, 5}},
        {"odd counts of spreads are fine", B, kLayFlat, 27, 11, 27, 0, {4, 1, 5}},
        {"full", B, kLayFlat, 51, 20, 50, 0, {4, 1, 2, 5}},
        {"no pair before page 1", B, kThinLayFlat, 2, 3, 2, 5, {0, 1, 5}},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(std::string(c.why) + ", photos: " + std::to_string(c.photos));
        const ThemeOrder order = {.cells = c.cells,
                                  .photos = c.photos,
                                  .pages = c.kind == kFixedCount ? 20 : kPagesByPhotos,
                                  .minPages = c.kind == kThinLayFlat ? 10 : 20,
                                  .maxPages = 40,
                                  .layFlat = c.kind >= kLayFlat,
                                  .window = c.kind == kWindow};
        const ThemePlan plan = planTheme(order);
        ASSERT_EQ(plan.size(), c.pages);
        const int32_t cells = cellsOf(order, plan);
        EXPECT_EQ(std::min(cells, c.photos), c.shown);
        EXPECT_EQ(cells - c.shown, c.empty);
        // Compares only the tail, as long as the row gives it. The size check above has to stop a
        // wrong plan first, or the subtraction could reach before its beginning.
        EXPECT_EQ(ThemePlan(plan.end() - std::ssize(c.end), plan.end()), c.end);
    }
}

TEST(ThemePlan, TakesTheWholeThemeWhenTheProductHasJustItsPages) {
    for (const std::vector<int32_t>& cells : {std::vector<int32_t>(13, 1), {1, 0}})
        for (const int32_t photos : {1, 40})
            for (const bool layFlat : {false, true}) {
                // Thirteen lay-flat entries make 26 printed pages, and as both limits this leaves
                // no choice of length.
                const int32_t pages = static_cast<int32_t>(cells.size()) * (layFlat ? 2 : 1);
                const ThemePlan plan = planTheme({cells, photos, kPagesByPhotos, pages, pages, layFlat});
                ASSERT_EQ(plan.size(), cells.size());
                EXPECT_TRUE(std::ranges::is_sorted(plan) && plan.back() == std::ssize(plan) - 1);
                // With the last flag set, the same plan must come out even though the limits now
                // run from 1 to twice the pages.
                EXPECT_EQ(planTheme({cells, photos, kPagesByPhotos, 1, 2 * pages, layFlat, false, true}), plan);
            }
}

TEST(ThemePlan, LeavesNoPhotoOutAndRepeatsNeitherFirstPageNorLast) {
    int plans = 0;
    for (const int pages : {4, 5})
        for (int digits = 0; digits < 1 << 2 * pages; ++digits) {
            std::vector<int32_t> cells;
            // Two bits for each page, so 0 to 3 cells: digits 27 gives {3, 2, 1, 0}. Four pages
            // make 256 themes, five make 1024.
            for (int page = 0; page < pages; ++page) cells.push_back(digits >> 2 * page & 3);
            for (int32_t photos = 0; photos <= 40; ++photos)
                for (const Kind kind : {kOrdinary, kLayFlat, kWindow}) {
                    const ThemeOrder order = {cells, photos, kPagesByPhotos, 8, 16, kind == kLayFlat, kind == kWindow};
                    const ThemePlan plan = planTheme(order);
                    const size_t printed = plan.size() * (order.layFlat ? 2 : 1);
                    // True when no page between the first and the last has a cell. Longer books
                    // then hold no more photos, so the plan may leave some out at the minimum of 8
                    // printed pages; otherwise only at the maximum of 16.
                    const bool growsInVain = std::ranges::count(cells.begin() + 1, cells.end() - 1, 0) == pages - 2;
                    const bool kept = cellsOf(order, plan) >= photos || printed == (growsInVain ? 8 : 16);
                    const bool again = std::ranges::count(plan.begin() + 1, plan.end(), 0) > 0 ||
                                       std::ranges::count(plan.begin(), plan.end() - 1, pages - 1) > 0;
                    ASSERT_TRUE(kept && printed <= 16 && printed % 2 == 0 && !again)
                        << testing::PrintToString(cells) << ", " << photos << " photos, kind " << kind;
                    ++plans;
                }
        }
    // (256 + 1024) themes times 41 photo counts times 3 kinds; a loop that skips cases would show
    // here.
    EXPECT_EQ(plans, 157440);
}

TEST(ThemePlan, WaitsForNoCellThatNeverComes) {
    for (const std::vector<int32_t>& cells :
         {std::vector<int32_t>{1, 0, 0, 1}, {0, 0, 0, 0}, {2, 0, 0, 0}, {0, 0, 0, 0, 2}})
        for (const bool layFlat : {false, true}) {
            // The upper limit is no help here: for {1, 0, 0, 1} the ends give 2 cells for 12
            // photos, and adding pages until all fit would go on towards the largest int32_t. The
            // plan has to settle at the minimum, 20 pages or 10 spreads.
            const ThemePlan plan = planTheme({.cells = cells,
                                              .photos = 12,
                                              .minPages = 20,
                                              .maxPages = std::numeric_limits<int32_t>::max(),
                                              .layFlat = layFlat});
            EXPECT_EQ(plan.size(), layFlat ? 10 : 20) << testing::PrintToString(cells);
        }
}

}  // namespace
