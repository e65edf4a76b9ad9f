#include "Kv4Prj/framework/test_pages.h"

// The books of a product come from one template. Here it changes under a book that is open.
TEST(SwitchTemplate, LosesNoPhoto) {
    const struct {
        const char* why;
        std::vector<int> old, fresh;
        int32_t mode;
    } cases[] = {
        {"the same pages", {1, 2, 1, 2}, {1, 2, 1, 2}, 0},
        {"fewer of a kind than the book has", {2, 2, 2, 2}, {1, 2, 3, 2}, 0},
        {"none with that many cells", {3, 1, 3, 1}, {1, 1, 1, 1}, 0},
        {"by the stored page", {1, 2, 3, 1}, {1, 2, 3, 1}, 1},
        {"by a stored page that is another now", {1, 2, 3, 1}, {3, 1}, 1},
    };
    for (const auto& [why, old, fresh, mode] : cases) {
        SCOPED_TRACE(why);
        BookShop shop({.cells = old, .photos = 11});
        ASSERT_NE(shop.create(), nullptr);
        shop.writeTemplate(shop.templateFile(), fresh);
        const auto before = share(static_cast<IKv4Prj*>(shop.book()));
        const auto switched =
            adopt(shop.framework->GetPrjLib()->SwitchTemplate(before, wide(shop.templateFile()), 0, mode));
        ASSERT_TRUE(switched);
        EXPECT_EQ(photosOf(*switched), photosOf(*before));
        EXPECT_EQ(outlineOf(*asBook(switched)), outlineOf(*asBook(before)));
        EXPECT_EQ(pageAt(*asBook(switched), 0)->GetFullSize(), pageAt(*asBook(before), 0)->GetFullSize());
    }
}

TEST(SwitchTemplate, LeavesTheBookWhenTheCoversDiffer) {
    BookShop shop;
    ASSERT_NE(shop.create(), nullptr);
    IKv4Prj* const book = shop.book();
    const std::string outline = outlineOf(*shop.book());
    for (const std::string& file : {shop.templateFile(BookKind::LayFlat), std::string("none")}) {
        EXPECT_EQ(shop.framework->GetPrjLib()->SwitchTemplate(book, wide(file), 0, 0), nullptr) << file;
        EXPECT_EQ(shop.framework->GetCurPrj(), book);
        EXPECT_EQ(outlineOf(*shop.book()), outline);
    }
}
