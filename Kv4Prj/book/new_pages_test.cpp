// Pages that a book makes: empty ones, copies, spreads, and the logo pages at its end.

#include "Kv4Prj/book/project/butterfly_book.h"
#include "testing/plain_book.h"

using namespace ProjectEngine;

namespace {

// Checks the pages a book makes: emptied copies, spreads merged from two single pages, and logo
// pages at its end. The plain tests call the book directly, Spreads works on a butterfly book with
// pages that carry one photo each, and LogoPages builds books from a string of letters. Most
// results are compared as text; innerPages writes each inner page as its identifier followed by
// its logo flag unless that is 0, so Page1 with flag 1 reads "Page11".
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
    // An index of -1 gives a copy of Page1, or of Page2 when the second one is asked for. The
    // index 7 is beyond the six pages of the book and still finds a page to copy.
    for (const auto& [second, index, source] :
         {std::tuple(0, 7, "Page2"), std::tuple(1, -1, "Page2"), std::tuple(0, -1, "Page1")}) {
        const auto page = adopt(book->CreateInnerPage(second, index));
        ASSERT_TRUE(page);
        EXPECT_STREQ(page->GetPePage()->GetIdentifier(), source);
        EXPECT_EQ(outlineOf(*page), "background(bgSpread) foreground()");
        EXPECT_EQ(book->GetPageIndex(page), -1);
        EXPECT_EQ(page->IsRight(), 0) << "it is in no book yet";
    }
    // Creating a page does not insert it, so the count stays.
    EXPECT_EQ(book->GetKvPageCount(), 6);
    // A cover is not copied: with no inner page the result is null.
    EXPECT_FALSE(adopt(files.bookOf("@page(cover, )")->CreateInnerPage(0, 0)));
}

// Pictures that reach over the cut lie in the background.
TEST(NewPages, KeepNoPhotoBehindThem) {
    const PlainBook files;
    const auto book =
        files.bookOf(R"(@page(Page1, @paper() @empty(fr--bg, 0, 0, 2400, 900) @empty(logo--bg, 0, 0, 99, 99)
        @parent(sp--bg, @child(x, 0, 900, 700)) @cell(0, 0, 600, 400)))");
    const auto source = adopt(book->QueryInnerPage(0));
    ASSERT_EQ(KVPRJ::FillKvPageImgs(source, std::vector(4, files.photo("a.jpg"))), 1);
    // The lock and the hiding put the two pictures in unusual states before the copy is made. The
    // locked logo stays, while fr goes although it is hidden.
    PH::FindObjByID(source->GetBackgroundPage(), "logo")->Lock(true);
    PH::FindObjByID(source->GetBackgroundPage(), "fr")->Show(false);
    const auto page = adopt(book->CreateInnerPage(0, 0));
    ASSERT_TRUE(page);
    EXPECT_EQ(outlineOf(*page), "background(bgSpread logo sp) foreground()");
}

TEST(NewPages, OfABookWithoutInnerPagesComeFromTheSeed) {
    const PlainBook files;
    const auto book = files.bookOf("@page(cover, )");
    for (const int32_t twoHalves : {0, 1}) {
        // There is no inner page to copy here, so the seed page is used instead of giving up.
        const auto page = adopt(book->CreateEmptySmartPage(0, twoHalves, nullptr));
        ASSERT_TRUE(page);
        EXPECT_STREQ(page->GetPePage()->GetIdentifier(), "seedPage");
        KV4_MARGIN margin;
        page->GetMargin(margin);
        // For two halves the left margin is half as large, 4 / 2 = 2, while the top keeps its 4.
        EXPECT_EQ(margin.margins.left, twoHalves ? 2 : 4);
        EXPECT_EQ(margin.margins.top, 4);
    }
}

TEST(NewPages, AreNotMadeWithoutTheirPhotos) {
    const PlainBook files;
    const auto book = files.theme();
    const std::vector<SUBFRAME_FILE_NODE> photos = {{files.photo("photo.jpg"), 64, 48}};
    // Without photos there is nothing to place, so the page is made. The two calls below do bring
    // photos, and return null instead of a page that lacks them.
    EXPECT_TRUE(adopt(book->CreateBookPageFromImgs(1, {}, {}, 0, 0)));
    EXPECT_FALSE(adopt(book->CreateBookPageFromImgs(0, photos, {}, 0, 0))) << "the book names no layout";
    EXPECT_FALSE(adopt(book->CreateBookPageFromImgs(1, {}, photos, 0, 0)));
}

TEST(NewPages, TakeBackgroundsInTurn) {
    const PlainBook files;
    const auto book = files.theme();
    CQuvStringW id;
    book->SetBkgObjID(u"one for all");
    EXPECT_EQ(book->GetBkgObjID(id, 4), 1);
    EXPECT_EQ(id, u"one for all");
    // The list now comes before the single ID set above. Its entries are used in turn: index 4
    // with three entries is 4 % 3 = 1, which is "b".
    book->SetPropInt(u"usebknum", 3);
    book->GetPEPropWrapper()->SetPropertyString(u"usebkguid", u"a:b:c");
    EXPECT_EQ(book->GetBkgObjID(id, 4), 1);
    EXPECT_EQ(id, u"b");
    EXPECT_EQ(book->GetPageThemePapers(2), u"c");
    EXPECT_EQ(book->GetPageThemePapers(-1), u"");
}

class Spreads : public testing::Test {
protected:
    // With one photo in its area.
    CKVAutoPtr<IKv4BookPage> singlePage(const char* photo, const char16_t* layout) const {
        // A clone, so that the book's own page stays as it is for the next call.
        auto page = cloneOf(*adopt(book->QueryInnerPage(0)));
        // With a factory and 1 the area is made if the page has none; a null factory and 0, as
        // used further down, just look for it.
        const auto area = adopt(page->QuerySmartPhotoLayoutObj(CKv4PrjFactory::GetInst(), 1, nullptr));
        const auto cells = adopt(CKv4PrjFactory::GetInst()->CreatePage());
        // The new page serves as a container for the cells, so whatever it comes with is cleared
        // out first.
        PH::RemovePePageObjs(cells);
        const auto cell = wrapOuter(adopt(CKv4PrjFactory::GetInst()->CreateDemoImgObj()));
        cell->SetLayerFileName(files.photo(photo));
        cells->InsertObject(-1, *cell);
        EXPECT_EQ(area->ReplaceContent(cells, nullptr, nullptr, 0), 1);
        // The letter marks the area, so that a merged spread shows which page each of its areas
        // came from.
        area->SetLayoutAlgorithm(layout);
        return page;
    }

    const PlainBook files;
    CKVAutoPtr<IKv4BookPrj> book =
        files.bookOf("@page(Page1, @paper() @picture(sp--bg, 0, 0, 800, 600, paper.jpg))", BookBinding::Butterfly);
};

TEST_F(Spreads, HaveAnAreaForEachHalf) {
    const auto page = adopt(book->QueryInnerPage(0));
    // Two sheets of 8 side by side are 16, at 300 units each 4800.
    setPaper(*page, paperOf(8, 8), 2);
    KV4_MARGIN margin;
    // The margin is in percent: 2 percent of 4800 is 96, which leaves 4704 for the foreground,
    // with its middle at 2352.
    margin.margins = {0, 0, 2, 0};
    page->SetMargin(margin);
    KVPRJ::AdjustKvPageFgRect(page);
    IKvPrjObjSmartPhotoLayout* made = nullptr;
    const auto left = adopt(page->QuerySmartPhotoLayoutObj(CKv4PrjFactory::GetInst(), 1, &made));
    const auto right = adopt(made);
    ASSERT_TRUE(left && right);
    EXPECT_TRUE(isInRightHalf(*right) && !isInRightHalf(*left));
    // The sheet is 4800 wide, the right margin 96; the areas stay as far from their middle.
    EXPECT_TRUE(isAbout(rectOf(*left), {0, 0, 2352 - 96, 2400}, 1));
    // From 2448 to 4704 is 2256, the same width as the left area from 0 to 2256.
    EXPECT_TRUE(isAbout(rectOf(*right), {2352 + 96, 0, 4704, 2400}, 1));
    const auto again = adopt(page->QuerySmartPhotoLayoutObj(nullptr, 0, &made));
    EXPECT_EQ(again->GetPeObj(), left->GetPeObj());
    EXPECT_EQ(adopt(made)->GetPeObj(), right->GetPeObj());
    // Without a place for the second area, the call returns the right one and not the left, as
    // does QueryPhotoLayoutObj. Pass the third argument to get the left.
    EXPECT_EQ(adopt(page->QuerySmartPhotoLayoutObj(nullptr, 0, nullptr))->GetPeObj(), right->GetPeObj());
    EXPECT_EQ(adopt(page->QueryPhotoLayoutObj())->GetPeObj(), right->GetPeObj());
}

TEST_F(Spreads, AreMadeOfTwoPages) {
    const auto left = singlePage("left.jpg", u"L"), right = singlePage("right.jpg", u"R");
    IKv4BookPage* merged = nullptr;
    // With neither page there is nothing to merge, and the call is refused.
    EXPECT_EQ(CKv4ButterflyBookPrj::_Merge2ButterflyPages(nullptr, nullptr, merged), 0);
    // A spread made of one page still has two areas, both with that page's layout, hence "LL".
    // Each page brings two background objects, its paper and the sp picture; they are marked 1
    // from the left page and 2 from the right one, which makes "1122" for both.
    const struct {
        const char* why;
        IKv4BookPage *left, *right;
        int32_t merge, spread;
        std::vector<const char*> photos;
        std::string layouts, fitModes;
    } cases[] = {
        {"both", left, right, 0, kBgBothHalves, {"left.jpg", "right.jpg"}, "LR", "1122"},
        {"the left one", left, nullptr, 1, kBgLeftHalf, {"left.jpg"}, "LL", "11"},
        {"the right one", nullptr, right, 2, kBgRightHalf, {"right.jpg"}, "RR", "22"},
    };
    for (const auto& c : cases) {
        // The spread of the previous case has been released by now, so its pointer must not be
        // left here to be adopted again.
        merged = nullptr;
        ASSERT_EQ(CKv4ButterflyBookPrj::_Merge2ButterflyPages(c.left, c.right, merged), 1) << c.why;
        const auto spread = adopt(merged);
        EXPECT_EQ(spread->GetPropInt(u"MergeMode", -1), c.merge) << c.why;
        EXPECT_EQ(spread->GetPropInt(u"BgSpreadMode", -1), c.spread) << c.why;
        std::vector<CQuvStringW> photos, expected;
        spread->GetUserImgFiles(photos);
        for (const char* photo : c.photos) expected.push_back(files.path(photo));
        EXPECT_EQ(photos, expected) << c.why;
        IKvPrjObjSmartPhotoLayout* second = nullptr;
        const auto first = adopt(spread->QuerySmartPhotoLayoutObj(nullptr, 0, &second));
        const auto other = adopt(second);
        ASSERT_TRUE(first && other) << c.why;
        EXPECT_EQ(toUtf8(first->GetLayoutAlgorithm()) + toUtf8(other->GetLayoutAlgorithm()), c.layouts) << c.why;
        std::string fitModes;
        for (int32_t i = 0; i < spread->GetBgObjsCount(); ++i)
            fitModes += std::to_string(adopt(spread->QueryBgObj(i))->GetPropInt(u"FitMode", 0));
        EXPECT_EQ(fitModes, c.fitModes) << c.why;
    }
}

TEST_F(Spreads, PassOnNeitherBackgroundPhoto) {
    const auto page = adopt(book->QueryInnerPage(0));
    KVPRJ::SetBackground4KVPage(page, nullptr, files.photo("left.jpg"), nullptr);
    const auto right = wrapOuter(adopt(CKv4PrjFactory::GetInst()->CreateBackgroundObj()));
    right->SetLayerFileName(files.photo("right.jpg"));
    // Inserted by hand, the object is an ordinary background until it is marked for the right
    // half.
    page->GetBackgroundPage()->InsertObject(1, *right);
    markAsRightHalf(*right);
    std::vector<CQuvStringW> photos;
    ASSERT_EQ(page->GetUserImgFiles(photos), 2);
    photos.clear();
    // The copy has to drop both photos, not just the first background it finds.
    EXPECT_EQ(adopt(book->CreateInnerPage(0, 0))->GetUserImgFiles(photos), 0);
}

TEST_F(Spreads, FadeThePhotosBehindPhotos) {
    const auto page = singlePage("front.jpg", u"L");
    const auto merged = [&](IKv4BookPage* left, IKv4BookPage* right) {
        IKv4BookPage* spread = nullptr;
        CKv4ButterflyBookPrj::_Merge2ButterflyPages(left, right, spread);
        return adopt(spread);
    };
    const auto halfOnly = merged(page, nullptr);
    // Foreground index 1 is the right area; without it the spread has one area, for its left half.
    ASSERT_TRUE(halfOnly->RemoveObjInFg(1));
    // 129 is faded and 255 is full. A photo fades where an area with photos lies over its half; a
    // single area that is for no half in particular counts for both. The merged spreads are made
    // while this table is filled, before the loop clears the background of page itself.
    const struct {
        const char* why;
        CKVAutoPtr<IKv4BookPage> spread;
        int left, right;
    } cases[] = {
        {"a design for the whole spread", page, 129, 129},
        {"an area for each half, the right one empty", merged(page, nullptr), 129, 255},
        {"an area for each half, the left one empty", merged(nullptr, page), 255, 129},
        {"only the left half has one", halfOnly, 129, 255},
    };
    for (const auto& c : cases) {
        PH::RemovePePageObjs(c.spread->GetBackgroundPage());
        // A stored mode comes before anything worked out from the objects, so each half is judged
        // on its own.
        c.spread->SetPropInt(u"BgSpreadMode", kBgBothHalves);
        for (const int32_t half : {0, 1}) {
            const auto photo = wrapOuter(adopt(CKv4PrjFactory::GetInst()->CreateBackgroundObj()));
            photo->SetLayerFileName(files.photo("behind.jpg"));
            c.spread->GetBackgroundPage()->InsertObject(half, *photo);
            if (half == 1) markAsRightHalf(*photo);
        }
        KVPRJ::UpdateKvUserBkgObjOpacity(c.spread);
        const auto opacity = [&](int32_t half) {
            return PH::GetSub(c.spread->GetBackgroundPage(), half)->GetOpacity();
        };
        EXPECT_EQ(std::pair(int(opacity(0)), int(opacity(1))), std::pair(c.left, c.right)) << c.why;
    }
}

TEST_F(Spreads, SqueezeDecorationsIntoTheirHalf) {
    const auto page = adopt(book->QueryInnerPage(0));
    setPaper(*page, paperOf(8, 8), 2);
    const auto decoration = adopt(page->QueryBgObj(1));
    const tagDRECT before = rectOf(*decoration);
    decoration->SetPropInt(u"FitMode", kFitRightHalf);
    // Setting the property moves nothing yet; the notice that pages have changed makes the book
    // apply it.
    EXPECT_EQ(book->ProcessNotify(kBookPagesChanged, 0), 1);
    // The decoration ends up half as wide, a quarter of its old width to each side of its middle.
    // That middle moves by 1200, a quarter of the 4800 wide sheet, and the height stays.
    const double middle = (before.left + before.right) / 2, quarter = (before.right - before.left) / 4;
    EXPECT_TRUE(
        isAbout(rectOf(*decoration), {middle + 1200 - quarter, before.top, middle + 1200 + quarter, before.bottom}, 1));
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
        // The logo flags cannot be written in the page text, so they are set once the book exists:
        // '2' - '0' is 2, and that page reads "Page22".
        auto book = files.bookOf(pages);
        for (size_t i = 0; i < kinds.size(); ++i)
            if (kinds[i] == '1' || kinds[i] == '2')
                adopt(book->QueryInnerPage(int32_t(i)))->SetPropInt(u"LogoPageFlag", kinds[i] - '0');
        return book;
    }

    const PlainBook files;
};

TEST_F(LogoPages, EndTheBookAsTheModuleAsks) {
    // New logo pages are copies of a photo page, so they read "Pagep1" and "Pagep2". With option 1
    // the count comes out even: three pages and the logo are 4, while four pages need one more
    // before it, 4 + 1 + 1 = 6. An empty last page gives way unless the flag keeps it. The result
    // is 1 in just those rows where the pages change.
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
    // The first page has a logo flag too, but it does not stand at the end and must survive the
    // removal.
    const auto book = bookWith("2p12");
    const auto tool = adopt(new CKv4LogoPageTool);
    // The tool keeps the reserved pages between the calls, so reserving has to come before
    // removing, and the same tool must put them back. Freshly made ones would read "Pagep1
    // Pagep2".
    tool->ReserveLogoPage(book);
    EXPECT_EQ(tool->RemoveLogoPage(book), 1);
    EXPECT_EQ(innerPages(book), "Page22 Pagep");
    EXPECT_EQ(tool->ProcessLogoPage(book, 0, CKv4LogoPageTool::kKeepEmptyPages, 2), 1);
    EXPECT_EQ(innerPages(book), "Page22 Pagep Page11 Page22") << "the same pages again";
}

}  // namespace
