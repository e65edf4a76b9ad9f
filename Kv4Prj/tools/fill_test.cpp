// Whole books, filled with a user's photos or brought to another number of pages.

#include "Kv4Prj/framework/test_pages.h"
#include "Kv4Prj/tools/inner_pages.h"

using namespace ProjectEngine;

namespace {

// The pages of the theme that the inner pages are copies of.
std::string themePagesOf(IKv4BookPrj& book) {
    std::string numbers;
    for (const BookPagePtr& page : innerPagesOf(book))
        numbers += (numbers.empty() ? "" : " ") + std::to_string(templateIndexOf(*page));
    return numbers;
}

std::vector<CQuvStringW> innerPhotosOf(IKv4BookPrj& book) {
    std::vector<CQuvStringW> photos;
    for (const BookPagePtr& page : innerPagesOf(book))
        for (const CQuvStringW& photo : photosOf(*page)) photos.push_back(photo);
    return photos;
}

TEST(BookFill, GivesEveryPhotoItsPlaceInOrder) {
    // A printed cover takes the first photo.
    const struct {
        BookKind kind;
        std::vector<int> cells;
        int photos;
        const char* pages;
    } cases[] = {
        {BookKind::Printed, {1, 1, 1, 1}, 5, "0 1 2 1 2 3"},
        {BookKind::Printed, {1, 2, 3, 2, 3, 4}, 7, "0 1 2 5"},
        {BookKind::Printed, {1, 2, 3, 2, 3, 4}, 11, "0 4 2 5"},
        {BookKind::Window, {3, 2, 3, 2, 3, 4}, 10, "0 1 2 5"},
        {BookKind::LayFlat, {1, 2, 3, 2, 3, 4}, 27, "0 1 2 3 4 1 2 3 4 1 5"},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(std::to_string(c.photos) + " photos, kind " + std::to_string(uint32_t(c.kind)));
        const bool coverTakesOne = c.kind == BookKind::Printed;
        BookShop shop({.kind = c.kind, .cells = c.cells, .photos = c.photos + coverTakesOne, .minPages = 20});
        ASSERT_TRUE(shop.create());
        EXPECT_EQ(themePagesOf(*shop.book()), c.pages);
        EXPECT_EQ(innerPhotosOf(*shop.book()), std::vector(shop.photos.begin() + coverTakesOne, shop.photos.end()));
    }
}

TEST(BookFill, PutsNoPhotoIntoALockedCell) {
    BookShop shop({.onEveryPage = R"(objt{ name{fr} lock{#1} tran{@m(1/2400, 1/2400, 0, 900/2400)}
                                           subs{ imgi{phtp{#1}} rctm{ tran{@m(300, 200, 0, 0)} } } })"});
    ASSERT_TRUE(shop.create());
    EXPECT_EQ(innerPhotosOf(*shop.book()), std::vector(shop.photos.begin() + 1, shop.photos.end()));
}

TEST(BookFill, CopiesAPageThatItsDesignerHasLocked) {
    BookShop shop;
    const auto design = adopt(OpenPeprj(wide(shop.templateFile())));
    PH::GetSubPage(design, 1)->Lock(true);
    ASSERT_TRUE(design->Save());
    ASSERT_TRUE(shop.create());
    const BookPagePtr page = adopt(shop.book()->QueryInnerPage(1));
    ASSERT_EQ(templateIndexOf(*page), 1);
    EXPECT_EQ(cellsOf(*page).size(), 1) << "the designer's own picture";
    EXPECT_TRUE(page->IsLocked() && page->IsPageEmpty());
    EXPECT_EQ(innerPhotosOf(*shop.book()), std::vector(shop.photos.begin() + 1, shop.photos.end()));
}

TEST(BookFill, NamesWhatIsNoPhoto) {
    BookShop shop({.photos = 3});
    std::string folder, name;
    for (int count = 0; count < 50; ++count) folder += "册", name += "照";
    std::filesystem::create_directories(shop.folder / folder);
    const CQuvStringW chinese = shop.addPhoto("../" + folder + "/" + name + ".jpg", 5);
    const std::string text = shop.folder / "letter.jpg", missing = shop.folder / "gone.jpg";
    writeFile(text, "Dear reader");

    const std::vector wanted = {shop.photos[1], chinese, shop.photos[2]};
    shop.photos = {shop.photos[0], wanted[0], wide(missing), wanted[1], wide(text), wanted[2]};
    const std::string log = logOf([&] { ASSERT_TRUE(shop.create()); });
    EXPECT_EQ(innerPhotosOf(*shop.book()), wanted);
    for (const std::string& file : {text, missing}) EXPECT_NE(log.find(file), log.npos) << log;
    EXPECT_EQ(log.find(toUtf8(chinese)), log.npos);
}

TEST(PageCount, ChangesInFrontOfTheLogoPages) {
    BookShop shop({.photos = 25, .minPages = 4});
    IKv4BookPrj* book = shop.create();
    ASSERT_TRUE(book);
    CDoChangeBookInnerPagesNum tool(GetModInternal());
    ASSERT_EQ(book->GetInnerPagesCount(), 24);
    for (const int32_t index : {22, 23}) adopt(book->QueryInnerPage(index))->SetPropInt(u"LogoPageFlag", 1);
    const std::vector<IPage*> logos = {adopt(book->QueryInnerPage(22))->GetPePage(),
                                       adopt(book->QueryInnerPage(23))->GetPePage()};
    EXPECT_FALSE(tool.SetBookNewInnerNum(book, 21, false)) << "an odd number";
    for (const int32_t count : {20, 28, 28}) {
        EXPECT_TRUE(tool.SetBookNewInnerNum(book, count, false));
        ASSERT_EQ(book->GetInnerPagesCount(), count);
        for (int32_t index = 0; index < 2; ++index)
            EXPECT_EQ(adopt(book->QueryInnerPage(count - 2 + index))->GetPePage(), logos[index]);
    }
    while (book->GetInnerPagesCount() > 0) ASSERT_TRUE(book->RemoveInnerpage(0));
    EXPECT_TRUE(tool.SetBookNewInnerNum(book, 20, false));
    EXPECT_EQ(book->GetInnerPagesCount(), 20) << "from nothing";
}

}  // namespace
