// Another layout, or other frames, for the photos that are there.

#include <random>
#include <set>

#include "Kv4Prj/layout/area/test_area.h"

using namespace ProjectEngine;

namespace {

// The constructor points the inherited area at a layout object on a book page, because these tests
// also need a background that can hold a photo.
class ChangedArea : public PhotoArea {
protected:
    // With three photos, on a page of its own with a foreground and a background.
    ChangedArea() {
        shop.create();
        bookPage = adopt(shop.book()->CreateEmptySmartPage(0, 0, nullptr));
        area = adopt(bookPage->QuerySmartPhotoLayoutObj(CKv4PrjFactory::GetInst(), 1, nullptr));
        // Theme mode and the layout are set before the photos are added, since adding them already
        // lays them out.
        area->SetThemeLayout(0);
        area->SetLayoutAlgorithm(kGridLayoutId);
        photos = makePhotos(3);
        add(photos);
    }
    // An empty string means that no photo lies behind the cells, either because there is no
    // background or because it holds no user image.
    CQuvStringW photoBehind() {
        const auto background = adopt(bookPage->QueryBgSpreadObj());
        return background && background->IsUserImg() ? layerFileOf(*background) : CQuvStringW();
    }
    // Writes a project with this one object on its page, opens it and returns a copy of the
    // object, so the caller's frame does not belong to the opened project.
    CKVAutoPtr<IObject> frameOf(const std::string& object) {
        const std::string file = shop.folder / "frames.prj";
        EXPECT_EQ(writeProject(file, bookSource("@page(frames, " + object + ")")), "");
        return adopt(PH::CopyObj(PH::GetSub(PH::GetSubPage(adopt(OpenPeprj(wide(file))), 0), 0)));
    }

    BookPagePtr bookPage;
    Files photos;
};

// A layout that asks for one photo as the background and names the grid for the others. It has to
// be added to the manager before an area can apply it by its id.
struct PhotoBehindCells final : IKVLayoutEntity {
    static constexpr char16_t kId[] = u"Photo behind cells";
    CQuvStringW GetID() override { return kId; }
    CQuvStringW GetDescription() override {
        return CQuvStringW(u"<l><UserImgAsBackground>1</UserImgAsBackground><Smart>1</Smart><LayoutGUID>") +
               kGridLayoutId + u"</LayoutGUID></l>";
    }
};

}  // namespace

TEST_F(ChangedArea, MovesItsFirstPhotoBehindTheCellsAndBack) {
    PhotoBehindCells layout;
    ASSERT_EQ(s_GetDsgCntMgr()->AddLayout(&layout, 0), 1);
    ASSERT_EQ(area->ApplLayoutAlgorithm(layout.kId, 0), 1);
    EXPECT_EQ(photoBehind(), photos[0]);
    // Of photos 0, 1 and 2 the first went behind, so the cells hold 1 and 2.
    EXPECT_EQ(shown(), (Files{photos[1], photos[2]}));
    EXPECT_EQ(area->GetLayoutAlgorithm(), layout.kId);

    EXPECT_EQ(area->ApplLayoutAlgorithm(layout.kId, 0), 1) << "it is that one already";
    // Applying it again must not take another photo out of the cells, or photo 1 would now be
    // behind them.
    EXPECT_EQ(shown(), (Files{photos[1], photos[2]}));

    ASSERT_EQ(area->ApplLayoutAlgorithm(kWindmillLayoutId, 0), 1);
    EXPECT_TRUE(photoBehind().IsEmpty());
    // The photo from behind is put after those in the cells, so the order is now 1, 2, 0 and not
    // the one they were added in.
    EXPECT_EQ(shown(), (Files{photos[1], photos[2], photos[0]}));
}

TEST_F(ChangedArea, KeepsItsPhotosWhenALayoutHasNoPlaceForThem) {
    // The pointer is kept to show below that a refused change leaves the very same page in place,
    // not just an equal copy.
    IPage* before = area->GetPhotoLayoutPePage();
    EXPECT_EQ(area->ApplLayoutAlgorithm(u"no such layout", 0), 0);
    const auto twoCells = adopt(PH::CopyPePage(before));
    // One of three cells is taken away, so this page has two cells for three photos and must be
    // refused.
    twoCells->RemoveObject(PH::GetSub(twoCells, 0));
    area->SetLayoutAlgorithm({});
    EXPECT_EQ(area->ApplPLLayoutPage(twoCells), 0);
    EXPECT_EQ(area->ApplPLLayoutPage(nullptr), 0);
    EXPECT_EQ(area->GetPhotoLayoutPePage(), before);
    EXPECT_EQ(shown(), photos);
}

TEST_F(ChangedArea, GivesEveryCellAnotherFrame) {
    const std::vector<tagDRECT> places = cells();
    const auto frame = frameOf("@parent(fr, @child(image, 0, 900, 700))");
    IKVUndoRedoNode* undo = nullptr;
    ASSERT_EQ(area->SetImgFrame(frame, &undo), 1);
    const UndoPtr held = adopt(undo);
    EXPECT_EQ(shown(), photos);
    for (size_t i = 0; i < places.size(); ++i) {
        EXPECT_TRUE(isAbout(cells()[i], places[i], 1)) << i;
        // The new frame has one child, its image, while the plain cells had none. The count
        // therefore tells the two apart: 1 now, and 0 after the undo.
        EXPECT_EQ(objectOf(adopt(area->QuerySubObj(i)))->GetObjectCount(), 1) << i;
    }
    held->Undo();
    EXPECT_EQ(objectOf(adopt(area->QuerySubObj(0)))->GetObjectCount(), 0);

    // The picture only shapes the frame. Although it is the first photo's file, the cells must go
    // on showing their own three photos. A null undo is allowed and the change is still made.
    ASSERT_EQ(area->SetImgCutter(photos[0], nullptr), 1);
    EXPECT_EQ(shown(), photos);
    EXPECT_TRUE(isAbout(cells()[2], places[2], 1));

    area->SetThemeLayout(1);
    EXPECT_EQ(area->SetImgFrame(frame, nullptr), 0) << "a theme has its own frames";
}

TEST_F(ChangedArea, MakesFramesOfAPaper) {
    std::filesystem::create_directories(shop.folder / "PETemplate");
    const std::string cell = "@cell(0, 0, 1, 1) ", general = "@parent(general, @child(image, 0, 900, 700))";
    ASSERT_EQ(writeProject(shop.folder / "PETemplate/Material.tlb",
                           bookSource("@page(frames, " + cell + cell + cell + cell + cell + general + ")")),
              "");
    const std::vector<tagDRECT> places = cells();
    const auto paper = frameOf("@paper()");
    ASSERT_EQ(area->SetImgFrameUsePaper(paper, nullptr), 1);
    EXPECT_EQ(shown(), photos);
    for (size_t i = 0; i < places.size(); ++i) {
        const auto frame = adopt(area->QuerySubObj(i));
        // The new frame takes the old cell's place to within 1. Its outer object now carries the
        // paper's picture, while the photo inside is what shown() has checked above.
        EXPECT_TRUE(isAbout(rectOf(frame->GetPeObj()), places[i], 1)) << i;
        EXPECT_EQ(layerFileOf(*wrapPlainly(frame->GetPeObj())), wide(shop.folder / "paper.jpg")) << i;
    }
}

TEST_F(ChangedArea, LosesNoPhotoInAnyOrderOfChanges) {
    PhotoBehindCells withBackground;
    s_GetDsgCntMgr()->AddLayout(&withBackground, 0);
    const char16_t* layouts[] = {kGridLayoutId, kWindmillLayoutId, kRandomLayoutId, withBackground.kId};
    // Collects the photos in the cells and the one behind them. It is a multiset because the same
    // photo can be appended more than once, and losing one of two equal ones must be noticed.
    const auto all = [&] {
        std::multiset<std::string> found;
        for (const CQuvStringW& photo : shown()) found.insert(toUtf8(photo));
        if (!photoBehind().IsEmpty()) found.insert(toUtf8(photoBehind()));
        return found;
    };
    // The fixed seed gives the same steps in every run, so a failure can be found again by the
    // step in the trace.
    std::mt19937 random(1);
    for (int step = 0; step < 1000 && !HasFailure(); ++step) {
        SCOPED_TRACE(step);
        const Files before = shown();
        const auto allBefore = all();
        Files wanted = before;
        IKVUndoRedoNode* undo = nullptr;
        // An empty area can only be filled, since the other cases need a cell and case 2 would
        // divide by zero. The same number picks the case and the cell: 17 with four photos is case
        // 2, and removes cell 1.
        switch (const size_t which = random(); before.empty() ? 0 : which % 5) {
            case 0:
                // Quick mode goes on or off at random, as a layout that was put off must end with
                // the same photos as one made at once.
                area->SetQuickMode(random() % 2);
                wanted = {photos.begin(), photos.begin() + 1 + random() % 3};
                EXPECT_EQ(area->AddImageFiles(wanted, &undo, 0), 1);
                break;
            case 1:
                if (before.size() > 5) break;  // the grid has six cells
                wanted.push_back(photos[random() % 3]);
                EXPECT_EQ(area->AppendFiles(Files{wanted.back()}, &undo, 0), 1);
                break;
            case 2:
                wanted.erase(wanted.begin() + which % before.size());
                EXPECT_EQ(area->RemoveSubObj(adopt(area->QuerySubObj(which % before.size())), &undo), 1);
                break;
            case 3:
                // The new frame is a copy of the first cell together with its photo, and that
                // photo must not spread to the other cells.
                EXPECT_EQ(area->SetImgFrame(adopt(PH::CopyObj(adopt(area->QuerySubObj(0))->GetPeObj())), &undo), 1);
                break;
            default:
                // The result is not checked, because a layout may refuse. Photos may also change
                // places or go behind the cells, so only the whole set has to stay the same, and
                // the checks of order below are skipped.
                area->ApplLayoutAlgorithm(layouts[random() % 4], 0);
                EXPECT_EQ(all(), allBefore);
                continue;
        }
        EXPECT_EQ(shown(), wanted);
        // A step that changed nothing, such as appending to a full grid, leaves no undo node.
        if (!undo) continue;
        const UndoPtr change = adopt(undo);
        change->Undo();
        EXPECT_EQ(shown(), before);
        // Half of the changes stay undone, so later steps start from undone as well as from redone
        // states.
        if (random() % 2) continue;
        change->Redo();
        EXPECT_EQ(shown(), wanted);
    }
}

// What is kept with the page and what is kept with the object; and nothing is kept with the wrapper.
TEST_F(ChangedArea, IsOneForAllItsWrappers) {
    // A second wrapper of the same object. What is set through one must be seen through the other.
    const AreaPtr other = adopt(bookPage->QuerySmartPhotoLayoutObj(nullptr, 0, nullptr));
    area->SetMargin({10, 20, 30, 40});
    __tag_rect margin{};
    EXPECT_EQ(other->GetMargin(margin), 1);
    EXPECT_EQ(margin, (__tag_rect{10, 20, 30, 40}));
    area->SetSmartManualMode(5);
    // Any value other than zero switches the mode on, so 5 is read back as 1.
    EXPECT_EQ(other->IsSmartManualMode(), 1);
    EXPECT_EQ(other->Actived(), nullptr);
    area->SetEditSubObj(1);
    EXPECT_EQ(other->Actived(), bookPage->GetPePage()) << "to be drawn again";
    // The index given to SetEditSubObj is not kept. The call only makes Actived return the page.
    EXPECT_EQ(area->GetEditSubObj(), 0);
    EXPECT_EQ(area->EqualConent(other), 1);

    // Without its page the object has no place for margin, layout or cells. The calls must then
    // answer 0 or null through a wrapper that was made while the page was there.
    ASSERT_TRUE(area->GetPeObj()->SetPLPage(nullptr));
    EXPECT_EQ(other->GetMargin(margin) + other->SetMargin(margin) + other->SetLayoutAlgorithm(kGridLayoutId), 0);
    EXPECT_EQ(other->GetSubObjCount(), 0);
    EXPECT_EQ(other->QuerySubObj(0), nullptr);
    EXPECT_EQ(other->ReplaceContent(nullptr, nullptr, nullptr, 0), 0);
}
