// Pages that a book makes: empty ones, copies, spreads, and the logo pages at its end.

#include "testing/plain_book.h"

using namespace ProjectEngine;

namespace {

std::string innerPages(IKv4BookPrj* book) {
    std::string names;
    for (int32_t i = 0; i < book->GetInnerPagesCount(); ++i) {
        const auto page = adopt(book->QueryInnerPage(i));
        const int32_t flag = page->GetPropInt(u"LogoPageFlag", 0);
        names += std::string(i ? " " : "") + page->GetPePage()->GetIdentifier() + (flag ? std::to_string(flag) : "");
    }
    return names;
}

TEST(NewPages, AreEmptiedCopiesOfInnerPages) {
    const PlainBook files;
    const auto book = files.theme();
    for (const auto& [second, index, source] :
         {std::tuple(0, 7, "Page2"), std::tuple(1, -1, "Page2"), std::tuple(0, -1, "Page1")}) {
        const auto page = adopt(book->CreateInnerPage(second, index));
        ASSERT_TRUE(page);
        EXPECT_STREQ(page->GetPePage()->GetIdentifier(), source);
        EXPECT_EQ(outlineOf(*page), "background(bgSpread) foreground()");
        EXPECT_EQ(book->GetPageIndex(page), -1);
        EXPECT_EQ(page->IsRight(), 0) << "it is in no book yet";
    }
    EXPECT_EQ(book->GetKvPageCount(), 6);
    EXPECT_FALSE(adopt(files.bookOf("@page(cover, )")->CreateInnerPage(0, 0)));
}

TEST(NewPages, OfABookWithoutInnerPagesComeFromTheSeed) {
    const PlainBook files;
    const auto book = files.bookOf("@page(cover, )");
    for (const int32_t twoHalves : {0, 1}) {
        const auto page = adopt(book->CreateEmptySmartPage(0, twoHalves, nullptr));
        ASSERT_TRUE(page);
        EXPECT_STREQ(page->GetPePage()->GetIdentifier(), "seedPage");
        KV4_MARGIN margin;
        page->GetMargin(margin);
        EXPECT_EQ(margin.margins.left, twoHalves ? 2 : 4);
        EXPECT_EQ(margin.margins.top, 4);
    }
}

TEST(NewPages, TakeBackgroundsInTurn) {
    const PlainBook files;
    const auto book = files.theme();
    CQuvStringW id;
    book->SetBkgObjID(u"one for all");
    EXPECT_EQ(book->GetBkgObjID(id, 4), 1);
    EXPECT_EQ(id, u"one for all");
    book->SetPropInt(u"usebknum", 3);
    book->GetPEPropWrapper()->SetPropertyString(u"usebkguid", u"a:b:c");
    EXPECT_EQ(book->GetBkgObjID(id, 4), 1);
    EXPECT_EQ(id, u"b");
    EXPECT_EQ(book->GetPageThemePapers(2), u"c");
    EXPECT_EQ(book->GetPageThemePapers(-1), u"");
}

class LogoPages : public testing::Test {
protected:
    // Each letter is an inner page: p with a photo, e empty, a an assist page with a photo, 1 and 2 logo pages.
    CKVAutoPtr<IKv4BookPrj> bookWith(const std::string& kinds) const {
        std::string pages;
        for (const char kind : kinds) {
            const std::string name = kind == 'a' ? "assistBlankPage" : "Page";
            pages += "@page(" + name + kind + ", " +
                     (kind == 'p' || kind == 'a' ? "@picture(x, 0, 0, 600, 400, paper.jpg)" : "@cell(0, 0, 600, 400)") +
                     ")";
        }
        auto book = files.bookOf(pages);
        for (size_t i = 0; i < kinds.size(); ++i)
            if (kinds[i] == '1' || kinds[i] == '2')
                adopt(book->QueryInnerPage(int32_t(i)))->SetPropInt(u"LogoPageFlag", kinds[i] - '0');
        return book;
    }

    const PlainBook files;
};

TEST_F(LogoPages, EndTheBookAsTheModuleAsks) {
    const struct {
        std::string pages;
        uint32_t option;
        int32_t removeFirst;
        uint32_t flags;
        int32_t done;
        std::string expected;
    } cases[] = {
        {"ppp", 0, 1, 0, 0, "Pagep Pagep Pagep"},
        {"pp12", 0, 0, 0, 0, "Pagep Pagep Page11 Page22"},
        {"pp12", 0, 1, 0, 1, "Pagep Pagep Pagep2"},
        {"ppp", 1, 0, 0, 1, "Pagep Pagep Pagep Pagep2"},
        {"pppp", 1, 0, 0, 1, "Pagep Pagep Pagep Pagep Pagep Pagep2"},
        {"pppe", 1, 0, 0, 1, "Pagep Pagep Pagep Pagep2"},
        {"pppe", 1, 0, CKv4LogoPageTool::kKeepEmptyPages, 1, "Pagep Pagep Pagep Pagee Pagep Pagep2"},
        {"pep", 2, 0, 0, 1, "Pagep Pagee Pagep Pagep1 Pagep2"},
        {"peap", 2, 0, 0, 1, "Pagep Pagep Pagep1 Pagep2"},
        {"pp2", 2, 0, 0, 0, "Pagep Pagep Page22"},
        {"ppp", 3, 1, 0, 0, "Pagep Pagep Pagep"},
    };
    for (const auto& c : cases) {
        const auto book = bookWith(c.pages);
        const auto tool = adopt(new CKv4LogoPageTool);
        EXPECT_EQ(tool->ProcessLogoPage(book, c.removeFirst, c.flags, c.option), c.done) << c.pages << c.option;
        EXPECT_EQ(innerPages(book), c.expected) << c.pages << " with option " << c.option;
    }
}

TEST_F(LogoPages, OutliveARebuildOfTheBook) {
    const auto book = bookWith("2p12");
    const auto tool = adopt(new CKv4LogoPageTool);
    tool->ReserveLogoPage(book);
    EXPECT_EQ(tool->RemoveLogoPage(book), 1);
    EXPECT_EQ(innerPages(book), "Page22 Pagep");
    EXPECT_EQ(tool->ProcessLogoPage(book, 0, CKv4LogoPageTool::kKeepEmptyPages, 2), 1);
    EXPECT_EQ(innerPages(book), "Page22 Pagep Page11 Page22") << "the same pages again";
}

}  // namespace
