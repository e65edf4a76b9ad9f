// New nodes from the material project.

#include "testing/plain_book.h"

using namespace ProjectEngine;

namespace {

class Factory : public testing::Test {
protected:
    // The factory is looked up at each call, so a test can go on after UnInit and gets the new
    // one.
    IKv4PrjFactory& made() { return *CKv4PrjFactory::GetInst(); }
    const PlainBook files;
};

// Each kind of seed is recognised by a mark of its own, such as the zoom level 8 of the image and
// 5 of the line, so a mix-up of two seeds would show.
TEST_F(Factory, CopiesItsSeeds) {
    const auto page = adopt(made().CreatePage());
    EXPECT_EQ(outlineOf(page), "background() foreground()");
    EXPECT_EQ(page->GetScalableMode(), kScaleHorizontal);
    std::vector<__tag_size> sizes;
    PH::GetPageDesignSize(page, kScaleHorizontal, sizes);
    ASSERT_EQ(sizes.size(), 1u);
    EXPECT_EQ(sizes[0], (__tag_size{1, 3000}));

    const auto image = adopt(made().CreateImgObj()), line = adopt(made().CreateLineObj());
    EXPECT_EQ(CPETransInfoHelper::GetPeTrans(image)->GetZoomInLevel(), 8);
    EXPECT_EQ(CPETransInfoHelper::GetPeTrans(line)->GetZoomInLevel(), 5);
    EXPECT_EQ(wrapPlainly(image)->GetPropInt(u"addedobj", 0), 1);
    // The default 0 comes back here, while the image carries a stored 1.
    EXPECT_EQ(wrapPlainly(line)->GetPropInt(u"addedobj", 0), 0);
    const auto group = adopt(made().CreateGroupObj()), area = adopt(made().CreateSmartPhotoLayoutObj());
    EXPECT_STREQ(group->GetIdentifier(), "group");
    EXPECT_EQ(group->GetOpacity(), 0);
    EXPECT_STREQ(area->GetIdentifier(), "photoslayout");
    EXPECT_TRUE(adopt(made().CreateTextObj()) && !adopt(made().CreatePeObjByContentID(u"any")));
    // The project seed is copied without pages; they are added by whoever uses it.
    EXPECT_EQ(adopt(made().CreatePePrj())->GetPageCount(), 0);
}

// The sides are 40 to 30, so a width of 600 leaves a height of 600 * 30 / 40 = 450.
TEST_F(Factory, ShapesACellLikeItsPicture) {
    const CQuvStringW picture = files.photo("wide.jpg", plainPicture(40, 30, kRed));
    const auto cell = adopt(made().CreateKvFrameObjFromImgFile(picture));
    const tagTransInfo shape = placementOf(PH::GetMask(cell));
    EXPECT_NEAR(shape.rx, 600, 1e-6);
    EXPECT_NEAR(shape.ry, 450, 1e-6);
    EXPECT_EQ(as<IKvPrjObjFrame>(wrapOuter(cell))->IsRawOnlyImgFrame(), 1);
    // One file exists but holds no picture and the other does not exist. Both must end in null,
    // for the plain cell and for the library's frame.
    writeFile(files.folder / "damaged.jpg", "no picture");
    for (const char* name : {"damaged.jpg", "missing.jpg"}) {
        EXPECT_FALSE(adopt(made().CreateKvFrameObjFromImgFile(files.path(name)))) << name;
        EXPECT_FALSE(adopt(made().CreateGeneralKvFrameObjFromImgFile(files.path(name)))) << name;
    }
    EXPECT_FALSE(adopt(made().CreateKvFrameObjFromImgFile({})));
    const auto general = adopt(made().CreateGeneralKvFrameObjFromImgFile(picture));
    ASSERT_TRUE(general);
    EXPECT_EQ(layerFileOf(*wrapOuter(general)), picture);
}

TEST_F(Factory, MakesEmptyCellsWithAndWithoutThePlaceholderPicture) {
    // There is no demo.jpg yet, so the cell keeps the seed's height of 600 and still counts as a
    // placeholder.
    auto cell = adopt(made().CreateDemoImgObj());
    ASSERT_TRUE(cell);
    EXPECT_TRUE(wrapOuter(cell)->IsUserImg() && wrapOuter(cell)->IsUserImgDemo());
    EXPECT_DOUBLE_EQ(placementOf(PH::GetMask(cell)).ry, 600);
    // The same factory must notice the new file, which proves that the failure before was not
    // remembered.
    writePhoto(files.folder / "demo.jpg", plainPicture(40, 30, kGrey));
    cell = adopt(made().CreateDemoImgObj());
    EXPECT_NEAR(placementOf(PH::GetMask(cell)).ry, 450, 1e-6) << "it is there now";
    EXPECT_TRUE(wrapOuter(cell)->IsUserImgDemo());
}

TEST_F(Factory, LooksForItsSeedsAgainInANewFile) {
    // The new factory has not been given a material file, so even the image seed is missing.
    CKv4PrjFactory::UnInit();
    EXPECT_FALSE(adopt(CKv4PrjFactory::CreateImgObj()));
    made().SetMaterialPrjFile(files.path("missing.prj"));
    EXPECT_FALSE(adopt(made().CreatePage()) || adopt(made().CreateGroupObj()) || adopt(made().CreateDemoImgObj()));
    // This file has a text but no image, so the set stays incomplete and the next file is still
    // searched.
    made().SetMaterialPrjFile(files.write("text.prj", "@page(seed, @text(Text, 0))"));
    EXPECT_TRUE(adopt(made().CreateTextObj()) && !adopt(made().CreateImgObj()));
    // The missing seeds are now found, though two files were tried before.
    made().SetMaterialPrjFile(files.path("material.prj"));
    EXPECT_EQ(outlineOf(adopt(made().CreatePage())), "background() foreground()");
    EXPECT_TRUE(adopt(made().CreateImgObj()));
}

TEST_F(Factory, HandsOutThePagesOfALayoutFile) {
    std::vector<IPage*> pages;
    // A missing file must append nothing; otherwise the loop below would meet pages that the 6
    // does not count.
    EXPECT_EQ(made().GetPageLayoutsFromFile(files.path("missing.tlb"), pages), 0);
    EXPECT_EQ(made().GetPageLayoutsFromFile(files.themeFile(), pages), 6);
    // adopt takes over the reference that came with each page and releases it.
    for (IPage* page : pages) EXPECT_EQ(adopt(page)->GetObjectCount(), 2);
}

TEST(Controls, AreNone) {
    // Another test may have left a manager, and the next line needs that there is none.
    CKVControlMgr::ReleaseInst();
    EXPECT_EQ(CKVControlMgr::ControlCBKFunc(3, 0, 0), 0);
    OPR_GUID id{};
    // Both answers must be 0. The call also makes the manager, which is why message 3 is answered
    // differently below.
    EXPECT_EQ(GetKVControlMgr()->IsControl(nullptr, id) + GetKVControlMgr()->AutoLayoutControl(nullptr, 0, 0), 0);
    EXPECT_EQ(GetKVControlMgr(), GetKVControlMgr());
    EXPECT_EQ(CKVControlMgr::ControlCBKFunc(3, 0, 0), -100001);
    // No manager is left behind for the tests that follow.
    CKVControlMgr::ReleaseInst();
}

}  // namespace
