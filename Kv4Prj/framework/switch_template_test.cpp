/*
 * Creates a book from a template file, asks the project library to switch it to a template, and
 * compares what the old and the new book hold. The first two tests keep the old project and read
 * both through the helpers of test_pages.h: the photos, one letter or digit for each page, and the
 * texts. The last test hands over templates that must be refused, and checks that the open book
 * stays as it was.
 */
#include "Kv4Prj/framework/test_pages.h"

// The books of a product come from one template. Here it changes under a book that is open.
TEST(SwitchTemplate, LosesNoPhoto) {
    const struct {
        const char* why;
        // The book is made from old, then fresh overwrites the same template file before the
        // switch.
        std::vector<int> old, fresh;
        int32_t mode;
        BookKind kind = BookKind::Printed;
    } cases[] = {
        {"the same pages", {1, 2, 1, 2}, {1, 2, 1, 2}, 0},
        {"fewer of a kind than the book has", {2, 2, 2, 2}, {1, 2, 3, 2}, 0},
        {"none with that many cells", {3, 1, 3, 1}, {1, 1, 1, 1}, 0},
        {"by the stored page", {1, 2, 3, 1}, {1, 2, 3, 1}, 1},
        {"by a stored page that is another now", {1, 2, 3, 1}, {3, 1}, 1},
        {"a cover without photos", {1, 2, 1, 2}, {1, 2, 1, 2}, 0, BookKind::Hard},
    };
    for (const auto& [why, old, fresh, mode, kind] : cases) {
        SCOPED_TRACE(why);
        BookShop shop({.kind = kind, .cells = old, .photos = 11});
        ASSERT_NE(shop.create(), nullptr);
        shop.writeTemplate(shop.templateFile(), fresh);
        // Held over the switch, because the expectations below still read the old book.
        const auto before = share(static_cast<IKv4Prj*>(shop.book()));
        const auto switched =
            adopt(shop.framework->GetPrjLib()->SwitchTemplate(before, wide(shop.templateFile()), 0, mode));
        ASSERT_TRUE(switched);
        EXPECT_EQ(photosOf(*switched), photosOf(*before));
        // The photos on each page must stay even where the new template has no such page: 3, 1, 3,
        // 1 does not turn into 1, 1, 1, 1.
        EXPECT_EQ(outlineOf(*asBook(switched)), outlineOf(*asBook(before)));
        EXPECT_EQ(pageAt(*asBook(switched), 0)->GetFullSize(), pageAt(*asBook(before), 0)->GetFullSize());
    }
}

TEST(SwitchTemplate, KeepsTheUsersWords) {
    BookShop shop({.onEveryPage = R"(objt{ name{caption} otyp{#1} plch{#1} tran{@m(1/2400, 1/2400, 0, 0)}
                                     subs{ txti{ text{@t("Your words")} font{@f("DejaVu Sans", 72)} } } })"});
    ASSERT_NE(shop.create(), nullptr);
    const auto write = [](IKv4BookPrj& book, int32_t page, const char16_t* words) {
        HeldObjects texts;
        pageAt(book, page)->QueryTxtObjs(texts);
        // Exactly one text is expected on the page, so a template that lost the caption fails here
        // and not in a later comparison.
        if (texts.size() != 1 || !PH::GetText(texts[0]->GetPeObj())->SetText(words)) return false;
        as<IKvPrjObjText>(texts[0])->SetTextEdited(1);
        return true;
    };
    const auto read = [](IKv4Prj& book) {
        std::string all;
        for (const BookPagePtr& page : innerPagesOf(*asBook(&book))) {
            HeldObjects texts;
            page->QueryTxtObjs(texts);
            // GetPeTextStr leaves the string alone when a text is empty. A string kept from page
            // to page would repeat the words of one page on the next.
            CQuvStringW words;
            for (const auto& text : texts) all += toUtf8(PH::GetPeTextStr(PH::GetText(text->GetPeObj()), words)) + "|";
        }
        return all;
    };
    // Index 3 is the second inner page, so the words come after one empty text, and four empty
    // ones follow.
    ASSERT_TRUE(write(*shop.book(), 3, u"夏天"));
    const auto old = share(static_cast<IKv4Prj*>(shop.book()));
    EXPECT_EQ(read(*old), "|夏天|||||") << "samples are no words";
    const auto switched = adopt(shop.framework->GetPrjLib()->SwitchTemplate(old, wide(shop.templateFile()), 0, 0));
    ASSERT_TRUE(switched);
    EXPECT_EQ(read(*switched), read(*old));
}

TEST(SwitchTemplate, LeavesTheBookWhenTheCoversDiffer) {
    BookShop shop;
    ASSERT_NE(shop.create(), nullptr);
    IKv4Prj* const book = shop.book();
    const std::string outline = outlineOf(*shop.book());
    for (const std::string& file : {shop.templateFile(BookKind::LayFlat), std::string("none")}) {
        // Both the template with another cover and the name of no template must give null, with
        // the same project still current and its pages unchanged.
        EXPECT_EQ(shop.framework->GetPrjLib()->SwitchTemplate(book, wide(file), 0, 0), nullptr) << file;
        EXPECT_EQ(shop.framework->GetCurPrj(), book);
        EXPECT_EQ(outlineOf(*shop.book()), outline);
    }
}
