#include "Kv4Prj/framework/book_tools.h"
#include "testing/book.h"

namespace {

BookPagePtr coverOf(IKv4BookPrj* book) { return adopt(book ? book->QueryCoverPage(0) : nullptr); }

}  // namespace

TEST(PrintedCover, KnowsItsBleedWhateverSizeItWasDesignedAt) {
    BookShop shop({.coverCells = 0});
    const BookPagePtr usual = coverOf(shop.create());
    ASSERT_TRUE(usual);
    const __tag_size size = usual->GetFullSize();
    const __tag_rect cut = usual->GetRectWithoutBinding();
    EXPECT_GT(cut.left, 0);

    const std::string page = "sclm{#0} size{@xy(" + std::to_string(size.cx) + "," + std::to_string(size.cy) + ")} }";
    ASSERT_EQ(writeProject(shop.coverFile(), "proj{ vrsn{#1} subs{ page{ name{CoverPage-background} " + page +
                                                 "page{ name{CoverPage-ground} " + page + "} }"),
              "");
    for (const auto& open : {&BookShop::create, &BookShop::reload}) {
        const BookPagePtr exact = coverOf((shop.*open)());
        ASSERT_TRUE(exact);
        EXPECT_EQ(exact->GetFullSize(), size);
        EXPECT_EQ(exact->GetRectWithoutBinding(), cut);
        const __tag_rect inside = exact->GetForegroundRect();
        __tag_size holder{};
        exact->GetForegroundObj()->GetPLSize(&holder);
        EXPECT_EQ(holder, (__tag_size{inside.right - inside.left, inside.bottom - inside.top}));
    }
}
