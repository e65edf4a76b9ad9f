/*
 * Draws whole pages of small books and checks the pixels. The first two tests probe single points
 * of a known arrangement: photos, the gaps between them and a title. The last one runs through
 * random paper and display sizes and looks for a page that shows through at an edge. Each test has
 * a TestBook of its own and writes its photos there before it loads the project that names them.
 */
#include <random>

#include "document/test_book.h"

namespace ProjectEngine {
namespace {

// One matching pixel is enough. Right and bottom are excluded: a box from 540 to 585 covers the
// rows 540 to 584.
bool hasInk(const Picture& picture, const __tag_rect& box) {
    for (int y = box.top; y < box.bottom; ++y)
        for (int x = box.left; x < box.right; ++x)
            if (hasColor(picture, x, y, {0, 0, 0}, 60)) return true;
    return false;
}

TEST(Document, ShowsTheExample) {
    TestBook book;
    writePhoto(book.folder / "bg.jpg", plainPicture(64, 64, kYellow));
    writePhoto(book.folder / "a.jpg", quartersPicture(400, 300));
    const auto project = book.load(kExampleProject);
    ASSERT_TRUE(project);
    const auto page = pageOf(project);
    ASSERT_TRUE(adopt(objectAt(page, {1})->RetainLayer())->SetFSRef(book.path("a.jpg").c_str()));

    const Picture picture = shown(page, 600, 600);
    EXPECT_TRUE(hasColor(picture, 5, 5, kYellow));
    // Three corners of the photo have three colours, so a flip or a turn would show as well as a
    // wrong place.
    EXPECT_TRUE(hasColor(picture, 20, 80, kRed));
    EXPECT_TRUE(hasColor(picture, 280, 80, kGreen));
    EXPECT_TRUE(hasColor(picture, 20, 520, kBlue));
    EXPECT_TRUE(hasColor(picture, 450, 300, kYellow)) << "an empty cell";
    EXPECT_TRUE(hasInk(picture, {200, 540, 400, 585})) << "the title";
}

TEST(Document, ShowsPhotosTwoPLPagesDeepAlsoInACopy) {
    TestBook book;
    const Rgb colors[] = {kRed, kGreen, kBlue};
    writePhoto(book.folder / "bg.jpg", plainPicture(64, 64, kYellow));
    for (int i = 0; i < 3; ++i)
        writePhoto(book.folder / ("photo" + std::to_string(i) + ".jpg"), plainPicture(80, 60, colors[i]));
    const auto project = book.load(modelBookSource(1));
    ASSERT_TRUE(project);

    const Picture picture = shown(pageOf(project), 600, 600);
    // The cells are probed at x = 113, 300 and 487; 206 below lies midway between the first two.
    for (int i = 0; i < 3; ++i) EXPECT_TRUE(hasColor(picture, 113 + 187 * i, 300, colors[i]));
    EXPECT_TRUE(hasColor(picture, 206, 300, kYellow)) << "between two cells";
    EXPECT_TRUE(hasInk(picture, {200, 540, 400, 585})) << "the title";
    EXPECT_TRUE(shown(pageOf(adopt(project->Copy())), 600, 600) == picture);
}

// A dark photo over the whole page, two side by side, and the first again on a page inside the page.
constexpr std::string_view kDarkPages = R"(
@def photo(w, h, x)
  objt{ tran{@m(1/$h, 1/$h, $x/$h, 0)} subs{ imgi{ file{@p("dark.png")} } rctm{ tran{@m($w, $h, 0, 0)} } } }
@end
@def pages(w, h) proj{ subs{
  page{ size{@xy($w, $h)} subs{ @photo($w, $h, 0) } }
  page{ size{@xy($w, $h)} subs{ @photo($w/2, $h, -$w/4) @photo($w/2, $h, $w/4) } }
  page{ size{@xy($w, $h)} subs{ pobj{ tran{@m(1/$h, 1/$h, 0, 0)} pgid{#0} osiz{@xy($w, $h)} } } }
  plpg{ size{@xy($w, $h)} subs{ @photo($w, $h, 0) } }
} } @end
)";

TEST(Document, DarkPhotosFillTheirPageAtAnySize) {
    TestBook book;
    writePhoto(book.folder / "dark.png", plainPicture(8, 8, {}));
    // The seed is fixed, so a failing size comes back on the next run with the same standard
    // library.
    std::mt19937 random(47);
    const auto side = [&random](int low, int high) { return std::uniform_int_distribution(low, high)(random); };
    for (int i = 0; i < 200; ++i) {
        const std::string paper = std::to_string(side(300, 3000)) + ", " + std::to_string(side(300, 3000));
        const __tag_size display = {side(20, 400), side(20, 400)};
        const auto project = book.load(std::string(kDarkPages) + "@pages(" + paper + ")");
        ASSERT_TRUE(project);
        for (int index = 0; index < 3; ++index) {
            // Of a column that the two photos share, a quarter may show the page.
            const int lightest = index == 1 && display.cx % 2 != 0 ? 64 : 0;
            // The photos are black, so a brighter sample is page that shows through. At an odd
            // width such as 101 each of the two photos covers half of the middle column, which
            // leaves 1/2 x 1/2 of the page: 255 / 4 is about 64.
            EXPECT_LE(std::ranges::max(shown(pageOf(project, index), display.cx, display.cy).samples), lightest)
                << "page " << index << " of " << paper << " shown at " << display.cx << " x " << display.cy;
        }
    }
}

}  // namespace
}  // namespace ProjectEngine
