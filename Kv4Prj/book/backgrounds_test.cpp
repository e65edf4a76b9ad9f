// The picture behind a page.

#include "testing/plain_book.h"

using namespace ProjectEngine;

namespace {

// Puts backgrounds behind a page through the KVPRJ setters and reads the outcome back from the
// document. The fixture builds a one-page book with its own paper, attaches a plain page wrapper
// to that page, and sets the paper in SetUp once the constructor has attached it. Members are
// built in the order they are declared, so files must stay first: the photo and the book come from
// it. The last test leaves this page aside and opens one without holders.
class BackgroundsOfPages : public testing::Test {
protected:
    void SetUp() override { setPaper(*page, paperOf(8, 8, 0.125)); }
    IObject* behind(int32_t index = 0) { return PH::GetSub(page->AutoGetBgPage(), index); }
    // The identifier is set before wrapping, so tests can pass off a background object as
    // something else. The caller owns the wrapper; the setters are given that reference through
    // Detach, even in calls that refuse it.
    static CKVAutoPtr<IKvPrjObjBase> newObject(const char* name) {
        const auto object = adopt(CKv4PrjFactory::GetInst()->CreateBackgroundObj());
        object->SetIdentifier(name);
        return adopt(CreateKv4PrjObj(object, false));
    }

    const PlainBook files;
    const CQuvStringW photo = files.photo("behind.jpg", quartersPicture(400, 300), 6);
    CKVAutoPtr<IKv4BookPrj> book = files.bookOf("@page(Page1, @paper() @cell(0, 0, 1800, 1200))");
    CKVAutoPtr<IKv4PrjPage> page = adopt(NewPlainPage());

    BackgroundsOfPages() { page->Attach(PH::GetSubPage(book->GetPePrj(), 0)); }
};

TEST_F(BackgroundsOfPages, ShowTheUsersPhotoUpright) {
    EXPECT_EQ(KVPRJ::SetBackground4KVPage(page, nullptr, photo, nullptr), 1);
    EXPECT_EQ(outlineOf(page->GetBackgroundPage()), "bgSpread") << "in place of the template's";
    // 8 with a cut of 0.125 on both sides is 8.25, at 300 units each 2475: the photo covers the
    // cut as well.
    EXPECT_TRUE(isAbout(rectOf(behind()), {0, 0, 2475, 2475}, 1));
    const auto background = adopt(page->QueryBgSpreadObj());
    EXPECT_EQ(layerFileOf(*background), photo);
    EXPECT_TRUE(background->IsUserImg() && background->CanReplaceLayerFile() && !background->CanMove());
    ILayer* layer = PH::GetLayer(behind());
    EXPECT_TRUE(layer->IsUserImage() && layer->UseExifOrientation() && layer->IsFitOut());
    std::vector<CQuvStringW> photos;
    EXPECT_EQ(page->GetUserImgFiles(photos), 1);
    EXPECT_EQ(photos.front(), photo);
}

TEST_F(BackgroundsOfPages, GoWhenNothingReplacesThem) {
    page->SetPropString(u"Page_BKG_ID", u"old");
    // A photo that cannot be found still counts as done: the old background goes and its stored ID
    // is cleared with it.
    EXPECT_EQ(KVPRJ::SetBackground4KVPage(page, nullptr, files.path("missing.jpg"), nullptr), 1);
    EXPECT_EQ(outlineOf(page->GetBackgroundPage()), "");
    EXPECT_EQ(page->GetPropString(u"Page_BKG_ID"), u"");
    EXPECT_EQ(KVPRJ::SetBackground4KVPage(page, nullptr, nullptr, u"new"), 1);
    EXPECT_EQ(page->GetPropString(u"Page_BKG_ID"), u"new");
}

TEST_F(BackgroundsOfPages, StayWhereANewOneIsRefused) {
    const auto unchanged = [&](const char* why) { EXPECT_EQ(outlineOf(page->GetBackgroundPage()), "bgSpread") << why; };
    // The object is refused for its identifier, the one thing that differs from the bgSpread
    // objects used below.
    EXPECT_EQ(KVPRJ::SetBackground4KVPage(page, newObject("cl").Detach(), nullptr, nullptr), 0);
    unchanged("clip art is no background");
    page->SetPropInt(u"LogoPageFlag", kBlankBeforeLogoPage);
    EXPECT_EQ(KVPRJ::SetBackground4KVPage(page, newObject("bgSpread").Detach(), photo, nullptr), 0);
    EXPECT_EQ(KVPRJ::SetRBackground4KVPage(page, newObject("bgSpread").Detach(), photo, nullptr), 0);
    unchanged("a logo page");
    // Each obstacle is taken away before the next one is set up, so that a refusal has just one
    // possible cause.
    page->SetPropInt(u"LogoPageFlag", kOrdinaryPage);
    page->Lock(1);
    EXPECT_EQ(KVPRJ::SetBackground4KVPage(page, newObject("bgSpread").Detach(), photo, nullptr), 0);
    unchanged("a locked page");
    page->Lock(0);
    // This has to come last, since newObject needs the factory too. Without an object from the
    // caller, the setters have nothing to put the photo on.
    CKv4PrjFactory::UnInit();
    EXPECT_EQ(KVPRJ::SetBackground4KVPage(page, nullptr, photo, nullptr), 0);
    EXPECT_EQ(KVPRJ::SetRBackground4KVPage(page, nullptr, photo, nullptr), 0);
    unchanged("no material to make one of");
}

TEST_F(BackgroundsOfPages, HaveASecondOneForTheRightHalf) {
    // The left background stays, and the new one is added after it at index 1.
    EXPECT_EQ(KVPRJ::SetRBackground4KVPage(page, nullptr, photo, nullptr), 1);
    EXPECT_EQ(outlineOf(page->GetBackgroundPage()), "bgSpread bgSpread");
    EXPECT_TRUE(isInRightHalf(*wrapOuter(behind(1))) && behind(1)->IsEnable());
    EXPECT_EQ(KVPRJ::SetRBackground4KVPage(page, newObject("bgSpread").Detach(), nullptr, nullptr), 1);
    EXPECT_EQ(outlineOf(page->GetBackgroundPage()), "bgSpread bgSpread") << "it replaces the right one";
    // Called this way, the photo lands on the object at index 0, not on the right one.
    EXPECT_EQ(KVPRJ::SetBackground4KVPageEx(page, nullptr, photo, nullptr, 1), 1) << "no spread: the only background";
    EXPECT_EQ(layerFileOf(*wrapOuter(behind(0))), photo);
}

TEST_F(BackgroundsOfPages, FadeOnlyWhileTheyMay) {
    KVPRJ::SetBackground4KVPage(page, nullptr, photo, nullptr);
    const auto background = adopt(page->QueryBgSpreadObj());
    // The 1 asks for fading directly, whatever lies on the page. The call for the whole page below
    // decides for itself and goes back to 255.
    EXPECT_EQ(KVPRJ::_UpdateKvUserBkgObjOpacity(background, 1), 1);
    EXPECT_EQ(behind()->GetOpacity(), 129);
    EXPECT_EQ(outlineOf(page->GetBackgroundPage()), "bgSpread");
    EXPECT_EQ(KVPRJ::UpdateKvUserBkgObjOpacity(page), 1);
    EXPECT_EQ(behind()->GetOpacity(), 255) << "no photo area lies over it";
    // Once this property is set, even a direct request changes nothing and returns 0.
    background->SetPropInt(u"BGOpaModify", 1);
    EXPECT_EQ(KVPRJ::_UpdateKvUserBkgObjOpacity(background, 1), 0);
    EXPECT_EQ(behind()->GetOpacity(), 255);
}

// Without holders the background is whatever lies at the bottom.
TEST_F(BackgroundsOfPages, LieAtTheBottomOfAFlatPage) {
    const auto raw = files.rawProject(R"(@page(Page1, @picture(bgSpread, 0, 0, 2400, 2400, paper.jpg)
        @cell(0, 0, 900, 900) @text(title, 900)))");
    const auto flat = adopt(raw->QueryKvPage(0));
    // The page holds bgSpread, fr and title. The background count takes in all three, while the
    // foreground leaves out bgSpread, so foreground index 0 is the second object of the page.
    EXPECT_EQ(std::pair(flat->GetFgObjsCount(), flat->GetBgObjsCount()), std::pair(2, 3));
    EXPECT_STREQ(adopt(flat->QueryFgObj(0))->GetPeObj()->GetIdentifier(), "fr");
    EXPECT_TRUE(flat->InsertObjInFg(0, newObject("x")));
    // An index past the end appends.
    EXPECT_TRUE(flat->InsertObjInFg(99, newObject("y")));
    EXPECT_EQ(outlineOf(*flat), "bgSpread x fr title y");
    // The calls run from left to right: x goes first, which leaves fr, title and y at 0 to 2, so 4
    // and -1 are both out of range.
    EXPECT_TRUE(flat->RemoveObjInFg(0) && !flat->RemoveObjInFg(4) && !flat->RemoveObjInFg(-1));
    EXPECT_EQ(outlineOf(*flat), "bgSpread fr title y");
    // The index 5 is not followed: the page still has a single bgSpread, at the bottom.
    EXPECT_EQ(flat->InsertObjInBg(5, newObject("bgSpread")), 1);
    EXPECT_EQ(outlineOf(*flat), "bgSpread fr title y");
    // Index 1 is fr, which is no background, so it stays.
    EXPECT_EQ(flat->RemoveObjInBg(1), 0);
    EXPECT_EQ(flat->RemoveObjInBg(0), 1);
    EXPECT_EQ(outlineOf(*flat), "fr title y");
}

}  // namespace
