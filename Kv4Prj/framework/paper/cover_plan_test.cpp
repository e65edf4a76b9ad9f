/*
 * Checks the plan of the cover pages by numbers alone, with measures filled in by hand instead of
 * a catalogue. Each plan is written as one line of words, so that a case compares the order, the
 * print and the sheets at once.
 */
#include "Kv4Prj/framework/paper/cover_plan.h"

#include <gtest/gtest.h>

#include <sstream>

#include "Kv4Prj/book/page/page_interface.h"

namespace {

// As "S*17x9": the printed spread cover on a sheet of 17 x 9 inches.
std::string wordsFor(const CoverPages& pages) {
    std::ostringstream words;
    for (const auto& [type, printed, paper] : pages) {
        // The sheet with its bleed: a body of 8 x 10 with 0.125 and 0.25 on either side becomes
        // 8.25 x 10.5.
        const ProjectEngine::tagDSIZE sheet = sheetOf(paper);
        words << (type == kPageTypeSpreadCover       ? 'S'
                  : type == kPageTypeOuterFrontCover ? 'F'
                  : type == kPageTypeInnerFrontCover ? 'f'
                  : type == kPageTypeInnerBackCover  ? 'b'
                                                     : 'B')
              << (printed ? "*" : "") << sheet.cx << 'x' << sheet.cy << ' ';
    }
    return words.str();
}

}  // namespace

TEST(CoverPlan, SaysWhatEachKindOfBookHas) {
    // Shared by all cases; each sets only the type and the lay-flat flag. Side, whole and body
    // differ in size, so a page that got the wrong one shows up in the words.
    CoverMeasures product;
    product.body.width = 8;
    product.body.height = 10;
    product.body.bleed = {0.125, 0.25, 0.125, 0.25};
    product.side = {9, 11};
    product.whole = {22, 12};
    product.bleed = {1, 0.5, 1, 0.5};
    // 50 and 98 lie in the range of covers in one piece, and 99 is just past it and gets four
    // unprinted pages. The spaces at the ends belong to the expected text, since one follows each
    // page.
    const struct {
        const char* why;
        int32_t bookType;
        bool layFlat;
        const char* pages;
    } cases[] = {
        {"a cover in one piece", 50, false, "S*22x12 f*8.25x10.5 b*8.25x10.5 "},
        {"the last of its kind", 98, false, "S*22x12 f*8.25x10.5 b*8.25x10.5 "},
        {"a hard cover", BOOK_CLASSIC_HARD, false, "F8.5x11 f8.25x10.5 b8.25x10.5 B8.5x11 "},
        {"one with a window", BOOK_CLASSIC_WINDOW, false, "F8.5x11 f8.25x10.5 b8.25x10.5 B8.5x11 "},
        {"a calendar", 99, false, "F8.5x11 f8.25x10.5 b8.25x10.5 B8.5x11 "},
        {"a front printed before boards", BOOK_CUSTOM_HARD_E, false, "F*11x12 f*11x12 f11x12 b11x12 b*11x12 B11x12 "},
        {"sides printed apart", BOOK_CUSTOM_HARD_F, false, "F*11x12 f*11x12 b*11x12 B*11x12 "},
        {"a lay-flat book has no inside of its cover", 52, true, "S*22x12 "},
    };
    for (const auto& [why, bookType, layFlat, pages] : cases) {
        product.bookType = bookType;
        product.layFlat = layFlat;
        EXPECT_EQ(wordsFor(coverOf(product)), pages) << why;
    }
}
