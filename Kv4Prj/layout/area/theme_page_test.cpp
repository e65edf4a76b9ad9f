// What every theme book needs of a photo area: to take a designed page as it is, and to keep it so.

#include "Kv4Prj/framework/test_pages.h"
#include "testing/plain_book.h"

using namespace ProjectEngine;

namespace {

std::vector<tagDRECT> rectsOf(IKv4PrjPage& page) {
    std::vector<tagDRECT> rects;
    for (const auto& cell : cellsOf(page)) rects.push_back(rectOf(cell->GetPeObj()));
    return rects;
}

// As a new book does it.
CKVAutoPtr<IKvPrjObjSmartPhotoLayout> wrapDesign(IKv4BookPage& page) {
    IPage* foreground = page.GetForegroundPage();
    // The copy has to come first: the next line empties the foreground, and the copy is then all
    // that is left of the design.
    const auto design = adopt(PH::CopyPePage(foreground));
    PH::RemovePePageObjs(foreground);
    auto area = adopt(page.QuerySmartPhotoLayoutObj(CKv4PrjFactory::GetInst(), 1, nullptr));
    EXPECT_EQ(area->ReplaceContent(design, nullptr, nullptr, 1), 1);
    return area;
}

}  // namespace

TEST(ThemePage, ItsCellsStayWhereTheDesignerPutThem) {
    PlainBook files;
    const auto book = files.theme();
    setPaper(*book, paperOf(8, 8, 0.125, 0.25));
    for (int32_t i = 0; i < book->GetInnerPagesCount(); ++i) {
        SCOPED_TRACE(i);
        const auto page = adopt(book->QueryInnerPage(i));
        // Odd pages are marked and even ones are not, so both kinds go through the same checks.
        if (i % 2) MarkAsThemePage(*page);
        // Measured before `wrapDesign` takes the page's objects away; afterwards there would be no
        // design left to compare with.
        const std::vector<tagDRECT> designed = rectsOf(*page);
        const auto area = wrapDesign(*page);
        const auto expectDesigned = [&](const char* when) {
            const std::vector<tagDRECT> rects = rectsOf(*page);
            // A failure here leaves only the lambda, not the test, and keeps the loop from reading
            // past the end of `designed`.
            ASSERT_EQ(rects.size(), designed.size()) << when;
            for (size_t cell = 0; cell < rects.size(); ++cell)
                EXPECT_TRUE(isAbout(rects[cell], designed[cell], 1)) << when << ", cell " << cell;
        };
        expectDesigned("at first");
        area->PostSizeChanged();
        expectDesigned("after a refit");
        for (const auto& cell : cellsOf(*page)) EXPECT_TRUE(cell->IsUserImgDemo() && !layerFileOf(*cell).IsEmpty());
    }
}

TEST(ThemeBook, ShowsItsPhotosAlsoWhenItIsLoadedAgain) {
    BookShop shop({.cells = {1, 2, 3, 1}, .photos = 9});
    ASSERT_NE(shop.create(), nullptr);
    EXPECT_EQ(outlineOf(*shop.book()), "Sf1331b");
    const Picture page = pictureOf(shop, 3, 200);
    // Samples at x = 50, 100 and 150 must show the colours of photos 2, 3 and 4, each channel
    // within 6.
    for (int cell = 0; cell < 3; ++cell)
        for (int c = 0; c < 3; ++c) EXPECT_NEAR(page.at(50 + 50 * cell, 100)[c], BookFiles::colorOf(2 + cell)[c], 6);
    ASSERT_NE(shop.reload(), nullptr);
    EXPECT_EQ(photosOf(*shop.book()), shop.photos);
    // The picture from before the reload is the measure, so a photo lost or moved by loading shows
    // as a distance.
    EXPECT_LT(meanDistance(pictureOf(shop, 3, 200), page), 0.5);
}
