#include "testing/book.h"

namespace {

// The theme as an application uses it, and many photos that are one.
class ThemeBook : public testing::Test {
protected:
    ThemeBook() {
        CKvPath::SetContentPath(wide(ZEL_THEME));
        framework.SetCatalog(wide(ZEL_THEME "/catalog.xml"));
        framework.SetModuleFile(wide(ZEL_THEME "/module.xml"));
        framework.SetMaterialFile(wide(ZEL_THEME "/material.prj"));
        framework.InitFramework();
        framework.CreateThemeItemList(wide(ZEL_THEME "/products.xml"));
        writePhoto(folder / "photo.jpg", plainPicture(48, 32, kBlue));
    }

    std::vector<CQuvStringW> photos(int count) {
        while (std::ssize(m_photos) < count) {
            const std::string path = folder / (std::to_string(m_photos.size()) + ".jpg");
            std::filesystem::create_hard_link(folder / "photo.jpg", path);
            m_photos.push_back(wide(path));
        }
        return {m_photos.begin(), m_photos.begin() + count};
    }

    // How many inner pages a book of so many photos has. Every photo that fits has one cell, and no cell is empty.
    int pagesFor(const char* file, int count, int placed) {
        SCOPED_TRACE(testing::Message() << file << " with " << count << " photos");
        const std::vector<CQuvStringW> all = photos(count);
        framework.CreateBook(wide(std::string(ZEL_THEME) + file), all);
        const BookPtr book = asBook(framework.GetCurPrj());
        if (!book) return 0;
        std::vector<CQuvStringW> shown;
        for (int32_t page = 0; page < book->GetKvPageCount(); ++page)
            for (const auto& cell : cellsOf(*adopt(book->QueryKvPage(page)))) shown.push_back(layerFileOf(*cell));
        EXPECT_TRUE(shown == std::vector(all.begin(), all.begin() + placed)) << shown.size() << " cells";
        return book->GetInnerPagesCount();
    }

    TestFolder folder;
    CKv4FrameWork framework;

private:
    std::vector<CQuvStringW> m_photos;
};

TEST_F(ThemeBook, HasACellForEachPhotoAndAPhotoForEachCell) {
    constexpr char kPrinted[] = "/printed/printed.prj", kLayFlat[] = "/layflat/layflat.prj";
    for (int count = 3; count <= 30; ++count) {
        EXPECT_GT(pagesFor(kPrinted, count, count), 0);
        EXPECT_GT(pagesFor(kLayFlat, count, count), 0);
    }
    EXPECT_EQ(pagesFor(kPrinted, 18, 18), 10);
    EXPECT_EQ(pagesFor(kPrinted, 60, 60), 34);
    EXPECT_EQ(pagesFor(kPrinted, 298, 298), 160);
    EXPECT_EQ(pagesFor(kPrinted, 299, 298), 160);
    EXPECT_EQ(pagesFor(kLayFlat, 95, 95), 40);
    EXPECT_EQ(pagesFor(kLayFlat, 96, 95), 40);
}

}  // namespace
