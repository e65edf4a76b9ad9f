// Photos into cells, out of them, and back.

#include <numeric>

#include "Kv4Prj/framework/test_pages.h"
#include "Kv4Prj/layout/manager.h"
#include "Kv4Prj/tools/undo.h"
#include "testing/plain_book.h"

using namespace ProjectEngine;

namespace {

using Files = std::vector<CQuvStringW>;
using AreaPtr = CKVAutoPtr<IKvPrjObjSmartPhotoLayout>;
using UndoPtr = CKVAutoPtr<IKVUndoRedoNode>;

// A page of 1200 x 1000 with an area of 1000 x 750 in its middle.
class PhotoArea : public testing::Test {
protected:
    PhotoArea() {
        PH::RemovePePageObjs(page);
        tagPaperInfo_v2 paper;
        PH::InitPaperInfo(1200, 1000, paper);
        page->SetPaperInfo(&paper);
        page->InsertObject(-1, adopt(CKv4PrjFactory::GetInst()->CreateSmartPhotoLayoutObj()));
        area = areaOn(page);
        resize(1000, 750);
        area->SetLayoutAlgorithm(kGridLayoutId);
    }

    static AreaPtr areaOn(IPage* page) { return share(as<IKvPrjObjSmartPhotoLayout>(wrapOuter(PH::GetSub(page, 0)))); }
    void resize(double width, double height) {
        CPETransInfoHelper::SetImgObjRect(area->GetPeObj(), {-width / 2, -height / 2, width / 2, height / 2});
    }

    // 0 is 3 : 2, 1 is 2 : 3, and 2 is 2 : 3 as well, but lies on its side in its file.
    Files makePhotos(int count) {
        Files photos;
        for (int i = 0; i < count; ++i) {
            const std::string path = shop.folder / ("shape" + std::to_string(i) + ".jpg");
            const bool upright = i % 3 == 1;
            writePhoto(path, markedPicture(upright ? 100 : 150, upright ? 150 : 100), i % 3 == 2 ? 6 : 0);
            photos.push_back(wide(path));
        }
        return photos;
    }
    Files shown(IKvPrjObjSmartPhotoLayout& in) {
        Files photos;
        in.GetImageFiles(photos);
        return photos;
    }
    Files shown() { return shown(*area); }

    std::vector<tagDRECT> cells() {
        std::vector<tagDRECT> rects;
        for (int i = 0; i < area->GetSubObjCount(); ++i) rects.push_back(rectOf(objectOf(adopt(area->QuerySubObj(i)))));
        return rects;
    }
    static tagDRECT bounds(const std::vector<tagDRECT>& cells) {
        tagDRECT all{};
        for (const tagDRECT& cell : cells) RT::UnionRect(&all, &all, &cell);
        return all;
    }
    std::vector<double> ratios() {
        std::vector<double> ratios;
        for (const tagDRECT& cell : cells()) ratios.push_back(sizeOf(cell).cx / sizeOf(cell).cy);
        return ratios;
    }
    void expectRatios(const std::vector<double>& expected) {
        const std::vector<double> found = ratios();
        ASSERT_EQ(found.size(), expected.size());
        for (size_t i = 0; i < found.size(); ++i) EXPECT_NEAR(found[i], expected[i], 0.01) << i;
    }
    void save(const char16_t* path) { EXPECT_TRUE(page->Save(600, 500, nullptr, kMediumFile, kFormatJpeg, path, 95)); }
    UndoPtr add(const Files& photos) {
        IKVUndoRedoNode* undo = nullptr;
        EXPECT_EQ(area->AddImageFiles(photos, &undo, 0), 1);
        return adopt(undo);
    }

    BookShop shop;
    const bool hasSeeds = shop.framework->GetPrjLib()->SetMaterialPrjFile(wide(shop.materialFile()));
    CKVAutoPtr<IPage> page = adopt(CKv4PrjFactory::GetInst()->CreatePage());
    AreaPtr area;
};

}  // namespace

TEST_F(PhotoArea, GivesEachPhotoACellOfItsShape) {
    const Files photos = makePhotos(4);
    const UndoPtr undo = add(photos);
    EXPECT_EQ(shown(), photos);
    expectRatios({1.5, 2 / 3.0, 2 / 3.0, 1.5});
    save(u"/tmp/areas_fill.jpg");

    ASSERT_TRUE(undo);
    EXPECT_EQ(undo->Undo(), 0);
    EXPECT_EQ(area->GetSubObjCount(), 0);
    EXPECT_TRUE(CKV4StrTool::EqualI(area->GetLayoutAlgorithm(), kGridLayoutId))
        << "the old page brings its layout back";
    EXPECT_EQ(undo->Redo(), 0);
    EXPECT_EQ(shown(), photos);
}

TEST_F(PhotoArea, AppendsPhotosToThoseItHas) {
    const Files photos = makePhotos(5);
    add({photos.begin(), photos.begin() + 3});
    EXPECT_EQ(area->AppendFiles(Files(), nullptr, 0), 0);
    EXPECT_EQ(area->AppendFiles(Files{photos[3], photos[4]}, nullptr, 0), 1);
    EXPECT_EQ(shown(), photos);
    expectRatios({1.5, 2 / 3.0, 2 / 3.0, 1.5, 2 / 3.0});
}

TEST_F(PhotoArea, LaysTheOthersOutAnewWhenAPhotoGoes) {
    const Files photos = makePhotos(3);
    add(photos);
    IKVUndoRedoNode* undo = nullptr;
    EXPECT_EQ(area->RemoveSubObj(adopt(area->QuerySubObj(0)), &undo), 1);
    const UndoPtr held = adopt(undo);
    EXPECT_EQ(shown(), (Files{photos[1], photos[2]}));
    expectRatios({2 / 3.0, 2 / 3.0});
    ASSERT_TRUE(held);
    held->Undo();
    EXPECT_EQ(shown(), photos);
}

TEST_F(PhotoArea, RemovesOnlyItsOwnCells) {
    add(makePhotos(2));
    page->InsertObject(-1, adopt(PH::CopyObj(area->GetPeObj())));
    const AreaPtr other = share(as<IKvPrjObjSmartPhotoLayout>(wrapOuter(PH::GetSub(page, 1))));
    EXPECT_EQ(area->RemoveSubObj(adopt(other->QuerySubObj(0)), nullptr), 0);
    EXPECT_EQ(area->RemoveSubObj(nullptr, nullptr), 0);
    EXPECT_EQ(area->GetSubObjCount() + other->GetSubObjCount(), 4);
}

TEST_F(PhotoArea, KeepsTheCellOfAThemePageWhenItsPhotoIsTakenOut) {
    const Files photos = makePhotos(2);
    add(photos);
    area->SetThemeLayout(1);
    const auto cell = adopt(area->QuerySubObj(0));
    as<IKvPrjObjFrame>(cell)->SetEditImg(1);
    IKVUndoRedoNode* undo = nullptr;
    ASSERT_EQ(area->RemoveSubObj(cell, &undo), 1);
    const UndoPtr photoBack = adopt(undo);
    EXPECT_TRUE(cell->IsUserImgDemo());
    EXPECT_EQ(area->GetSubObjCount(), 2);

    // Now it is an empty one, and goes too.
    ASSERT_EQ(area->RemoveSubObj(cell, &undo), 1);
    const UndoPtr cellBack = adopt(undo);
    EXPECT_EQ(shown(), Files{photos[1]});
    cellBack->Undo();
    photoBack->Undo();
    EXPECT_EQ(shown(), photos);
}

TEST_F(PhotoArea, PutsOffTheLayoutInQuickMode) {
    const Files photos = makePhotos(5);
    add({photos.begin(), photos.begin() + 2});
    area->SetQuickMode(1);
    const UndoPtr undo = add({photos.begin() + 2, photos.end()});
    EXPECT_EQ(area->GetPhotoLayoutPePage()->GetObjectCount(), 0) << "nobody has looked yet";
    for (const bool later : {true, false}) {
        EXPECT_EQ(shown(), (Files{photos.begin() + 2, photos.end()}));
        EXPECT_EQ(area->GetQuickMode(), 0);
        undo->Undo();
        EXPECT_EQ(shown(), (Files{photos[0], photos[1]}));
        if (later) undo->Redo();
    }
}

// The list is in the file, and so from outside.
TEST_F(PhotoArea, TakesNoMorePhotosFromItsNotesThanThereAre) {
    area->SetQuickMode(1);
    const Files photos = makePhotos(2);
    add(photos);
    const auto notes = adopt(CreateKv4Page(area->GetPhotoLayoutPePage()));
    notes->SetPropInt(u"fcount", 2'000'000'000);
    EXPECT_EQ(shown(), photos);
}

TEST_F(PhotoArea, CoversItselfWithASinglePhotoThatShallBeItsBackground) {
    const Files photos = makePhotos(2);
    for (const char16_t* key : {u"PLBkgPrior", u"PLBkgMode"}) {
        area->SetPropInt(key, 1);
        add({photos[1]});
        ASSERT_EQ(area->GetSubObjCount(), 1);
        EXPECT_TRUE(isAbout(cells()[0], {100, 125, 1100, 875}, 1));
        EXPECT_EQ(shown(), Files{photos[1]});
    }
    EXPECT_FALSE(adopt(area->QuerySubObj(0))->CanTrans()) << "a background does not move";
}

TEST_F(PhotoArea, FitsItsCellsIntoAnotherSize) {
    const Files photos = makePhotos(3);
    add(photos);
    const std::vector<tagDRECT> before = cells();
    area->PostSizeChanged();
    ASSERT_EQ(cells().size(), 3u);
    for (size_t i = 0; i < 3; ++i) EXPECT_TRUE(isAbout(cells()[i], before[i], 0.5)) << i;

    resize(800, 900);
    area->PostSizeChanged();
    const double height = 800 * sizeOf(bounds(before)).cy / sizeOf(bounds(before)).cx;
    EXPECT_TRUE(isAbout(bounds(cells()), {200, 500 - height / 2, 1000, 500 + height / 2}, 1))
        << "as wide as the area, and centred";
    expectRatios({1.5, 2 / 3.0, 2 / 3.0});
}
