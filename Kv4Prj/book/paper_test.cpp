// Pages and their objects on a product's paper.

#include <fstream>

#include "document/test_book.h"
#include "testing/plain_book.h"

using namespace ProjectEngine;

namespace {

// The cell has the same 3 to 2 shape as the 600 by 400 photo put into it, so each coloured quarter
// of the photo belongs to one quarter of the cell.
constexpr char kPageWithCell[] = "@page(Page1, @paper() @cell(0, 0, 1800, 1200))";

TEST(Paper, KeepsTheCellInThePageAndPullsTheBackgroundOverTheCut) {
    const PlainBook files;
    const auto book = files.bookOf(kPageWithCell);
    const auto page = adopt(book->QueryInnerPage(0));
    HeldObjects cells;
    ASSERT_EQ(page->QueryUserImgObjs(cells), 1);
    cells[0]->SetLayerFileName(files.photo("photo.jpg", quartersPicture(600, 400)));

    // Eight units and a bleed of 0.125 at both ends make 8.25, and at 300 pixels to the unit that
    // is the 2475 expected of the sheet.
    setPaper(*page, paperOf(8, 8, 0.125));
    EXPECT_EQ(page->GetFullSize(), (__tag_size{2475, 2475}));
    // The cell keeps its size and lies in the middle: (2475 - 1800) / 2 = 337.5 and (2475 - 1200)
    // / 2 = 637.5. The halves may round either way, hence the tolerance of 1.
    EXPECT_TRUE(isAbout(rectOf(objectNamed(book, "fr")), {338, 638, 2138, 1838}, 1));
    EXPECT_TRUE(isAbout(rectOf(objectNamed(book, "bgSpread")), {0, 0, 2475, 2475}, 1));

    const Picture picture = shown(page->GetPePage(), 495, 495);
    // Each pixel shows five of the sheet. An odd side leaves half a pixel of it bare.
    for (const auto& [x, y] : {std::pair(0, 0), std::pair(493, 0), std::pair(0, 493), std::pair(493, 493)})
        EXPECT_TRUE(hasColor(picture, x, y, PlainBook::kPaper)) << "the bleed at " << x << ", " << y;
    // At a fifth of the size the cell runs from 67.5 to 427.5 across and from 127.5 to 367.5 down,
    // so these four points lie 3.5 pixels inside its corners.
    EXPECT_TRUE(hasColor(picture, 71, 131, kRed));
    EXPECT_TRUE(hasColor(picture, 424, 131, kGreen));
    EXPECT_TRUE(hasColor(picture, 71, 364, kBlue));
    EXPECT_TRUE(hasColor(picture, 424, 364, kYellow));
    // These two points lie 3.5 pixels outside the left and the top edge, where the background has
    // to show.
    EXPECT_TRUE(hasColor(picture, 64, 131, PlainBook::kPaper));
    EXPECT_TRUE(hasColor(picture, 71, 124, PlainBook::kPaper));
}

KV4_MARGIN marginOf(double side, MarginUnit unit) {
    KV4_MARGIN margin;
    margin.margins = {side, side, side, side};
    margin.unit = unit;
    return margin;
}

TEST(Paper, HasRectanglesForTheCutAndTheForeground) {
    const PlainBook files;
    const auto book = files.bookOf(kPageWithCell);
    const auto layFlat = files.bookOf(kPageWithCell, BookBinding::Butterfly);
    enum Kind { kPlain, kBook, kSpread };
    // Both returns must have the same type for the lambda to compile, so the book page is shared
    // as its base interface.
    const auto pageOf = [&](Kind kind) {
        if (kind == kPlain) return adopt(NewPlainPage());
        return share<IKv4PrjPage>(adopt((kind == kBook ? book : layFlat)->QueryInnerPage(0)));
    };
    const KV4_MARGIN none, percent = marginOf(4, kMarginInPercent), inches = marginOf(0.25, kMarginInPaperUnits);
    const struct {
        const char* why;
        Kind kind;
        KV4_PAPER paper;
        __tag_size pixels;
        KV4_MARGIN margin;
        __tag_rect cut, foreground;
    } cases[] = {
        {"bleed", kBook, paperOf(8, 8, 0.125), {2475, 2475}, none, {38, 38, 2438, 2438}, {38, 38, 2438, 2438}},
        {"binding",
         kBook,
         paperOf(8, 8, 0.125, 0.25),
         {2550, 2475},
         none,
         {113, 38, 2438, 2438},
         {113, 38, 2438, 2438}},
        {"spread", kSpread, paperOf(8, 8, 0.125), {4950, 2475}, none, {75, 37, 4875, 2438}, {75, 37, 4875, 2438}},
        {"percent", kPlain, paperOf(8, 5), {2400, 1500}, percent, {0, 0, 2400, 1500}, {96, 60, 2304, 1440}},
        {"even border", kBook, paperOf(8, 5), {2400, 1500}, percent, {0, 0, 2400, 1500}, {96, 96, 2304, 1404}},
        {"inches", kPlain, paperOf(8, 5), {2400, 1500}, inches, {0, 0, 2400, 1500}, {75, 75, 2325, 1425}},
        {"inches", kBook, paperOf(8, 5), {2400, 1500}, inches, {0, 0, 2400, 1500}, {75, 75, 2325, 1425}},
        {"inches", kSpread, paperOf(8, 5), {4800, 1500}, inches, {0, 0, 4800, 1500}, {75, 75, 4725, 1425}},
        {"no paper", kBook, paperOf(0.1, 5), {2400, 1500}, inches, {0, 0, 2400, 1500}, {0, 0, 2400, 1500}},
    };
    // Cases reuse the same two books, so each sets pixels, paper and margin anew, even where the
    // margin is none.
    for (const auto& c : cases) {
        const auto page = pageOf(c.kind);
        // A plain page starts without a document page and borrows the first one of the ordinary
        // book.
        if (c.kind == kPlain) page->Attach(PH::GetSubPage(book->GetPePrj(), 0));
        tagPaperInfo_v2 pixels;
        PH::InitPaperInfo(c.pixels, pixels);
        ASSERT_TRUE(page->GetPePage()->SetPaperInfo(&pixels));
        page->SetPaper(c.paper);
        page->SetMargin(c.margin);
        EXPECT_EQ(page->GetRectWithoutBinding(), c.cut) << c.why << ", kind " << c.kind;
        EXPECT_EQ(page->GetForegroundRect(), c.foreground) << c.why << ", kind " << c.kind;
    }
}

}  // namespace
