/*
 * Checks how a book is paged through and where it opens for a given page. walk steps from one end
 * to the other and writes each spread as text through nameOf, so a whole book fits in one expected
 * string. The second test asks positionOf and reported directly.
 */
#include "jni/view/spread.h"

#include <gtest/gtest.h>

#include <string>

namespace {

std::string nameOf(const Place& place) {
    if (place.kind == Place::kNothing) return "-";
    if (place.kind == Place::kWhite) return "white";
    return (place.kind == Place::kCover ? "cover " : "") + std::to_string(place.page);
}

std::string walk(const Book& book, bool back) {
    std::string seen;
    int32_t position = back ? book.last() : book.first();
    // The step comes after the comparison with the end, so the last spread is written too, and a
    // book with one position gives one entry.
    for (const int32_t end = back ? book.first() : book.last();;
         position = back ? book.before(position) : book.after(position)) {
        const Spread spread = spreadAt(book, position);
        const std::string both = nameOf(spread.left) + "|" + nameOf(spread.right) + " ";
        // Going back puts each spread in front, so both directions must give the same string.
        seen = back ? both + seen : seen + both;
        if (position == end) return seen;
    }
}

}  // namespace

TEST(Spread, FollowsTheBookBothWays) {
    struct Case {
        const char* why;
        Book book;
        const char* spreads;
    };
    const Case cases[] = {
        {"an ordinary book", {10, false}, "-|cover 0 white|2 3|4 5|6 7|white cover 9|- "},
        {"one place too many at the end", {9, false}, "-|cover 0 white|2 3|4 5|6 white|white cover 8|- "},
        {"a lay-flat book", {6, true}, "0|1 2|3 4|5 "},
        {"one spread", {2, true}, "0|1 "},
        {"a calendar", {13, false, false}, "-|0 1|2 3|4 5|6 7|8 9|10 11|12 "},
        {"a folded card", {4, false, false}, "-|0 1|2 3|- "},
        {"a single card", {1, false, false}, "-|0 "},
    };
    for (const Case& c : cases) {
        EXPECT_EQ(walk(c.book, false), c.spreads) << c.why;
        EXPECT_EQ(walk(c.book, true), c.spreads) << c.why;
    }
}

TEST(Spread, OpensWhereAPageShows) {
    struct Case {
        Book book;
        int32_t page, position, reported;
    };
    // With 23 pages, page 22 is the last and shows as the back cover at 23, not at 22. An empty
    // lay-flat book has last() = -1, yet opens at first() = 1 and reports 0.
    constexpr Case cases[] = {
        {{24, false}, 3, 4, 4},   {{24, false}, -1, 24, 24}, {{24, false}, 23, 24, 24}, {{24, false}, 22, 22, 22},
        {{24, false}, -7, 0, 0},  {{23, false}, 22, 23, 23}, {{20, true}, 0, 1, 0},     {{20, true}, 4, 5, 5},
        {{20, true}, 19, 19, 20}, {{0, false}, 5, 0, 0},     {{0, true}, -1, 1, 0},
    };
    for (const Case& c : cases) {
        EXPECT_EQ(c.book.positionOf(c.page), c.position) << c.book.pages << ", page " << c.page;
        EXPECT_EQ(c.book.reported(c.position), c.reported) << c.book.pages << ", page " << c.page;
    }
}
