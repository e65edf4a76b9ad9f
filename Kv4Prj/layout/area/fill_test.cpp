// Photos into cells, out of them, and back.

#include "Kv4Prj/layout/area/test_area.h"

using namespace ProjectEngine;

TEST_F(PhotoArea, GivesEachPhotoACellOfItsShape) {
    const Files photos = makePhotos(4);
    const UndoPtr undo = add(photos);
    EXPECT_EQ(shown(), photos);
    // Ratios are width by height: 1.5 is a cell for a photo lying on its side, 2/3 for an upright
    // one.
    expectRatios({1.5, 2 / 3.0, 2 / 3.0, 1.5});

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
    // Appending nothing is refused. AddImageFiles with an empty list would clear the area instead,
    // and the three photos would be gone.
    EXPECT_EQ(area->AppendFiles(Files(), nullptr, 0), 0);
    EXPECT_EQ(area->AppendFiles(Files{photos[3], photos[4]}, nullptr, 0), 1);
    EXPECT_EQ(shown(), photos);
    expectRatios({1.5, 2 / 3.0, 2 / 3.0, 1.5, 2 / 3.0});
}

TEST_F(PhotoArea, LaysTheOthersOutAnewWhenAPhotoGoes) {
    const Files photos = makePhotos(3);
    add(photos);
    IKVUndoRedoNode* undo = nullptr;
    // The area is neither a theme nor in manual mode, so no gap is left: the two upright photos
    // that remain get a new page with cells of their shape.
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
    // The copy shows the same photos as the area but is another object. A check by content would
    // wrongly accept its cells below.
    page->InsertObject(-1, adopt(PH::CopyObj(area->GetPeObj())));
    const AreaPtr other = share(as<IKvPrjObjSmartPhotoLayout>(wrapOuter(PH::GetSub(page, 1))));
    EXPECT_EQ(area->RemoveSubObj(adopt(other->QuerySubObj(0)), nullptr), 0);
    EXPECT_EQ(area->RemoveSubObj(nullptr, nullptr), 0);
    // Two cells in each of the two areas, so neither call has removed one.
    EXPECT_EQ(area->GetSubObjCount() + other->GetSubObjCount(), 4);
}

TEST_F(PhotoArea, KeepsTheCellOfAThemePageWhenItsPhotoIsTakenOut) {
    const Files photos = makePhotos(2);
    add(photos);
    area->SetThemeLayout(1);
    const auto cell = adopt(area->QuerySubObj(0));
    // Without this flag the frame would go together with its photo at the first call, even on a
    // theme page.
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
    // Undone in reverse order: the cell has to be back on the page before its photo can return to
    // it.
    cellBack->Undo();
    photoBack->Undo();
    EXPECT_EQ(shown(), photos);
}

TEST_F(PhotoArea, PutsOffTheLayoutInQuickMode) {
    const Files photos = makePhotos(5);
    add({photos.begin(), photos.begin() + 2});
    area->SetQuickMode(1);
    const UndoPtr undo = add({photos.begin() + 2, photos.end()});
    // The page is asked directly, because GetSubObjCount would make the layout and so hide that it
    // was put off.
    EXPECT_EQ(area->GetPhotoLayoutPePage()->GetObjectCount(), 0) << "nobody has looked yet";
    // The first round ends with a redo, so the second starts with the three new photos again. This
    // shows that undo and redo still work after the delayed layout has been made, and the last
    // undo stays.
    for (const bool later : {true, false}) {
        EXPECT_EQ(shown(), (Files{photos.begin() + 2, photos.end()}));
        // Looking at the photos has made the layout and ended quick mode.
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
    // The list of a layout that was put off is kept with the page, so it can be changed here
    // through a page wrapper before anyone looks.
    const auto notes = adopt(CreateKv4Page(area->GetPhotoLayoutPePage()));
    // The count claims far more photos than were noted. Reading must end with the two that are
    // there.
    notes->SetPropInt(u"fcount", 2'000'000'000);
    EXPECT_EQ(shown(), photos);
}

TEST_F(PhotoArea, CoversItselfWithASinglePhotoThatShallBeItsBackground) {
    const Files photos = makePhotos(2);
    for (const char16_t* key : {u"PLBkgPrior", u"PLBkgMode"}) {
        area->SetPropInt(key, 1);
        add({photos[1]});
        ASSERT_EQ(area->GetSubObjCount(), 1);
        // The photo is upright, but the cell takes the shape of the whole area: from its corner at
        // 100, 125 it is 1000 wide and 750 high, which ends at 1100, 875.
        EXPECT_TRUE(isAbout(cells()[0], {100, 125, 1100, 875}, 1));
        EXPECT_EQ(shown(), Files{photos[1]});
    }
    EXPECT_FALSE(adopt(area->QuerySubObj(0))->CanTrans()) << "a background does not move";
}

TEST_F(PhotoArea, FitsItsCellsIntoAnotherSize) {
    add(makePhotos(3));
    const std::vector<tagDRECT> before = cells();
    reload();
    // The size has not changed since the layout, so after reloading the cells must not move.
    area->PostSizeChanged();
    ASSERT_EQ(cells().size(), 3u);
    for (size_t i = 0; i < 3; ++i) EXPECT_TRUE(isAbout(cells()[i], before[i], 0.5)) << i;

    resize(800, 900);
    area->PostSizeChanged();
    // The cells are fitted as one block that keeps its proportions. The area keeps its centre when
    // resized: 100 + 1000 / 2 is 600 and 125 + 750 / 2 is 500, so half of the fitted size lies on
    // each side of that point.
    const tagDSIZE old = sizeOf(bounds(before));
    tagDSIZE now{};
    RT::GetFitInSize(800.0, 900.0, old.cx, old.cy, now.cx, now.cy);
    EXPECT_TRUE(isAbout(bounds(cells()), {600 - now.cx / 2, 500 - now.cy / 2, 600 + now.cx / 2, 500 + now.cy / 2}, 1))
        << "as large as the area, and centred";
    expectRatios({1.5, 2 / 3.0, 2 / 3.0});
}

// A cell keeps places for 256 sizes at the most.
TEST_F(PhotoArea, ForgetsTheSizesOfEarlierLayouts) {
    const Files photos = makePhotos(2);
    // From 300 to 1595 in steps of 5 makes 260 sizes, a few more than a cell can keep.
    for (int width = 300; width < 1600; width += 5) {
        resize(width, 1000);
        add({photos[1]});
    }
    add({photos[0]});
    resize(1500, 300);
    area->PostSizeChanged();
    // The photos laid out in the loop were upright and the last one is not. A place left over from
    // them would show up here as 2/3.
    expectRatios({1.5});
}

TEST_F(PhotoArea, KeepsItsPhotosWhenItRefuses) {
    const Files photos = makePhotos(3);
    add({photos[0], photos[1]});
    // A refusal must return 0, give no undo node and leave the same page installed with its two
    // photos. The page is compared before shown() is called, as that could make a layout.
    const auto expectRefusal = [&](const char* why, const Files& given) {
        IPage* before = area->GetPhotoLayoutPePage();
        IKVUndoRedoNode* undo = nullptr;
        EXPECT_EQ(area->AddImageFiles(given, &undo, 0), 0) << why;
        EXPECT_EQ(undo, nullptr) << why;
        EXPECT_EQ(area->GetPhotoLayoutPePage(), before) << why;
        EXPECT_EQ(shown(), (Files{photos[0], photos[1]})) << why;
    };
    expectRefusal("no photo can be read", {wide(shop.folder / "missing.jpg")});
    adopt(area->QuerySubObj(1))->SetLocked(1);
    // The locked cell keeps its own photo on the new page. _AddImageFiles notices that the given
    // one has not arrived and gives up before installing anything.
    expectRefusal("a locked cell is copied as it is", photos);
    adopt(area->QuerySubObj(1))->SetLocked(0);
    area->SetLayoutAlgorithm(u"no such layout");
    expectRefusal("nobody knows this layout", photos);
    area->SetQuickMode(1);
    // In quick mode the photos are only noted, so the unknown layout is not noticed until somebody
    // asks for the cells.
    add(photos);
    EXPECT_EQ(area->GetSubObjCount(), 0) << "nor later, in quick mode";
    EXPECT_EQ(area->PrepareForOut(), 0);
    area->SetLayoutAlgorithm(kGridLayoutId);
    EXPECT_EQ(shown(), photos) << "but the list is still there";
}

TEST_F(PhotoArea, LaysItsPhotosIntoTheGridsCells) {
    std::filesystem::remove(shop.folder / "demo.jpg");  // cells need no placeholder's picture
    Files photos;
    for (const auto& [name, width, height] :
         {std::tuple("a.jpg", 150, 100), {"b.jpg", 100, 150}, {"c.jpg", 150, 100}}) {
        writePhoto(shop.folder / name, plainPicture(width, height, kBlue));
        photos.push_back(wide(shop.folder / name));
    }
    add(photos);
    EXPECT_EQ(shown(), photos);
    // Seen from the area's corner. The first is 642.2 by 428.15, which is 1.5 like 150 by 100, and
    // the second is 192.5 by 288.85, which is 2/3 like 100 by 150. Neighbours are 16.5 apart, and
    // the block is centred in 1000 by 750 with 178.9 left at the sides and 8.25 above and below.
    const tagDRECT expected[] = {
        {178.9, 313.6, 821.1, 741.75}, {178.9, 8.25, 371.4, 297.1}, {387.9, 8.25, 821.1, 297.1}};
    const std::vector<tagDRECT> found = cells();
    ASSERT_EQ(found.size(), 3u);
    for (size_t i = 0; i < found.size(); ++i) {
        tagDRECT rect = expected[i];
        RT::OffsetRect(rect, 100, 125);  // the area's corner
        EXPECT_TRUE(isAbout(found[i], rect, 1)) << i;
    }
}
