#include "document/test_book.h"

namespace ProjectEngine {
namespace {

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
    for (int i = 0; i < 3; ++i) EXPECT_TRUE(hasColor(picture, 113 + 187 * i, 300, colors[i]));
    EXPECT_TRUE(hasColor(picture, 206, 300, kYellow)) << "between two cells";
    EXPECT_TRUE(hasInk(picture, {200, 540, 400, 585})) << "the title";
    EXPECT_TRUE(shown(pageOf(adopt(project->Copy())), 600, 600) == picture);
}

}  // namespace
}  // namespace ProjectEngine
