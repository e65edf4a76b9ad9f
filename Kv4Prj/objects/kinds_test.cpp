// Which kind an object is, and what the kinds answer.

#include "Kv4Prj/tools/undo.h"
#include "foundation/paths.h"
#include "testing/plain_book.h"

using namespace ProjectEngine;

namespace {

class Kinds : public testing::Test {
protected:
    // Each call replaces the project of the call before, so a test has to finish with one object
    // before it asks for the next. The pointer is only lent.
    IObject* only(const std::string& object) {
        project = files.rawProject("@page(Page1," + object + ")");
        return PH::GetSub(PH::GetSubPage(project->GetPePrj(), 0), 0);
    }

    PlainBook files;
    CKVAutoPtr<IKv4Prj> project;
};

// Each row gives the expected kind and whether IsUserImg() takes the object for a photo cell. The
// rows come in near pairs that pin one rule each: prefix against whole name, upper against lower
// case, one child against two, a text named like a frame.
TEST_F(Kinds, FollowTheIdentifierAndTheContent) {
    const struct {
        std::string object;
        ObjectKind kind;
        bool photoCell;
    } cases[] = {
        {"@empty(fr, 0, 0, 600, 400)", kKindFrame, true},
        {"@empty(fruit, 0, 0, 600, 400)", kKindFrame, true},
        {"@empty(AB2FR7, 0, 0, 600, 400)", kKindFrame, true},
        {"@empty(cl, 0, 0, 600, 400)", kKindClipArt, false},
        {"@empty(CL, 0, 0, 600, 400)", kKindClipArt, false},
        {"@empty(sp, 0, 0, 600, 400)", kKindPlain, false},
        {"@empty(SP, 0, 0, 600, 400)", kKindPlain, true},
        {"@empty(x, 0, 0, 600, 400)", kKindPlain, true},
        {"@empty(BG, 0, 0, 600, 400)", kKindPaper, false},
        {"@empty(bg2, 0, 0, 600, 400)", kKindPlain, true},
        {"@empty(BGSPREAD, 0, 0, 600, 400)", kKindBackground, false},
        {"@picture(bgSpread, 0, 0, 600, 400, paper.jpg)", kKindBackground, true},
        {"@empty(ri, 0, 0, 600, 400)", kKindRibbon, false},
        {"@empty(st, 0, 0, 600, 400)", kKindStamp, false},
        {"@text(fr, 0)", kKindText, false},
        {"@parent(group, @child(a, 0, 100, 100))", kKindPlain, true},
        {"@parent(GROUP, @child(a, 0, 100, 100) @child(b, 0, 100, 100))", kKindGroup, false},
        {"@parent(fr, @child(Oval, 0, 100, 100) @child(Raster, 0, 100, 100))", kKindPlain, false},
        {"@parent(fr, @child(oval, 0, 100, 100) @child(Raster, 0, 100, 100))", kKindFrame, true},
    };
    for (const auto& c : cases) {
        // Without `outer`, so that the object is judged by itself and not by what surrounds it.
        const auto wrapper = adopt(CreateKv4PrjObj(only(c.object), false));
        EXPECT_EQ(wrapper->GetType(), c.kind) << c.object;
        EXPECT_EQ(wrapper->IsUserImg(), c.photoCell) << c.object;
    }
    const auto background = adopt(CreateKv4PrjObj(only("@picture(bgSpread, 0, 0, 600, 400, paper.jpg)"), false));
    // The same picture counted as a user's image in the table above; the property alone turns the
    // answer round.
    background->SetPropInt(u"tplObj", 1);
    EXPECT_FALSE(background->IsUserImg()) << "the template's own";
    EXPECT_FALSE(CreateKv4PrjObj(nullptr, true));
}

// Not every designer calls his cells "fr".
TEST_F(Kinds, OfAnyCellShowPhotosAsTheyWereHeld) {
    const CQuvStringW photo = files.photo("turned.jpg", quartersPicture(64, 48), 6);
    // "fr" gives a frame and "photo" a plain object, so both wrapper classes have to treat the
    // layer alike.
    for (const char* name : {"fr", "photo"}) {
        const auto cell = wrapOuter(only("@empty(" + std::string(name) + ", 0, 0, 600, 400)"));
        EXPECT_TRUE(cell->SetLayerFileName(photo));
        ILayer* layer = PH::GetLayer(cell->GetUserImgObj());
        EXPECT_TRUE(layer->UseExifOrientation() && layer->IsUserImage()) << name;
    }
}

TEST_F(Kinds, TellAPhotoFromThePlaceholderOfItsName) {
    const CQuvStringW placeholder = CKvPath::GetDemoPicFile();
    std::filesystem::create_directories(files.folder / "trip");
    // The first shares the placeholder's file name but lies in another folder; the second has a
    // name of its own.
    const CQuvStringW own = files.photo("trip/demo.jpg"), other = files.photo("other.jpg");
    for (const char* name : {"fr", "photo"}) {
        const auto cell = wrapOuter(only("@empty(" + std::string(name) + ", 0, 0, 600, 400)"));
        // The placeholder is set after every photo, so the mark has to come and go: 1 for the
        // first photo, 0 for the placeholder, still 0 for the other photo, then 1 again.
        for (const CQuvStringW& photo : {own, other, own}) {
            cell->SetLayerFileName(photo);
            EXPECT_FALSE(cell->IsUserImgDemo());
            EXPECT_EQ(photoToCopy(*cell), photo);
            cell->SetLayerFileName(placeholder);
            EXPECT_TRUE(cell->IsUserImgDemo());
        }
        // As a book has it that was saved beside another content folder.
        PH::SetPeLayerFileName(cell->GetUserImgObj(), own, true);
        EXPECT_TRUE(cell->IsUserImgDemo());
        // The answer is the present placeholder's path, not the old one stored in the cell.
        EXPECT_EQ(photoToCopy(*cell), placeholder);
    }
}

TEST_F(Kinds, OfAPartIsThatOfTheWholeWhenAskedFromOutside) {
    IObject* frame = only("@parent(fr, @child(image, 0, 100, 100) @child(cl, 0, 100, 100))");
    IObject* photo = PH::GetSub(frame, 0);
    // The photo's owner is a frame, so the outer wrapper holds the frame. Asked without `outer`,
    // the next line gets the photo itself.
    EXPECT_EQ(wrapOuter(photo)->GetPeObj(), frame);
    EXPECT_EQ(adopt(CreateKv4PrjObj(photo, false))->GetPeObj(), photo);
    // Two children are needed here, because a group of one is not wrapped as a group.
    IObject* group = only("@parent(group, @child(fr, 0, 100, 100) @child(x, 0, 100, 100))");
    EXPECT_EQ(wrapOuter(PH::GetSub(group, 1))->GetPeObj(), group);
    EXPECT_EQ(wrapOuter(PH::GetSub(group, 1))->GetType(), kKindGroup);
}

TEST_F(Kinds, OfAFrameKnowItsPhotoAndDecoration) {
    // Both numbers are child indices. Where several children qualify the last one wins, and where
    // none does the frame stands in for its own photo or decoration.
    const struct {
        const char* why;
        std::string children;
        int photo, decoration;  // -1 is the frame itself
    } cases[] = {
        {"no children", "", -1, -1},
        {"the last photo", "@child(image, 0, 9, 9) @child(IMAGE, 0, 9, 9)", 1, -1},
        {"the last decoration", "@child(innerfr, 0, 9, 9) @child(innerfr, 0, 9, 9)", -1, 1},
        {"both", "@child(innerfr, 0, 9, 9) @child(image, 0, 9, 9)", 1, 0},
        {"any picture but clip art", "@child(cl, 0, 9, 9) @text(words, 0) @child(photo, 0, 9, 9)", 2, -1},
        {"only clip art", "@child(cl, 0, 9, 9)", -1, -1},
    };
    for (const auto& c : cases) {
        IObject* object = only("@parent(fr, " + c.children + ")");
        const auto wrapper = wrapOuter(object);
        auto* frame = as<IKvPrjObjFrame>(wrapper);
        ASSERT_TRUE(frame) << c.why;
        EXPECT_EQ(frame->GetImgObj(), c.photo < 0 ? object : PH::GetSub(object, c.photo)) << c.why;
        EXPECT_EQ(frame->GetFrameObj(), c.decoration < 0 ? object : PH::GetSub(object, c.decoration)) << c.why;
    }
}

TEST_F(Kinds, OfAFrameKeepThePhotosGapToTheEdge) {
    IObject* object = only("@parent(fr, @child(image, 0, 900, 700))");
    const auto wrapper = wrapOuter(object);
    auto* frame = as<IKvPrjObjFrame>(wrapper);
    // The new rectangle is 1200 by 1000 and the photo is expected at 1100 by 900: the gap stays 50
    // and does not grow with the frame.
    frame->SetRect({200, 300, 1400, 1300}, 0, 1);
    EXPECT_TRUE(isAbout(rectOf(object), {200, 300, 1400, 1300}, 0.01));
    EXPECT_TRUE(isAbout(rectOf(frame->GetImgObj()), {250, 350, 1350, 1250}, 0.01)) << "50 on each side, as designed";
    // The centre is (1200, 300). Turned by 90 degrees, 2400 by 600 covers 600 by 2400 around it,
    // hence 900 to 1500 across and -900 to 1500 down. The photo, 2300 by 500 before the turn,
    // keeps its gap of 50.
    frame->SetRect({0, 0, 2400, 600}, 90, 1);
    EXPECT_TRUE(isAbout(rectOf(object), {900, -900, 1500, 1500}, 0.01)) << "turned about its centre";
    EXPECT_TRUE(isAbout(rectOf(frame->GetImgObj()), {950, -850, 1450, 1450}, 0.01));
}

TEST_F(Kinds, OfAFrameTakeAShape) {
    IObject* object = only("@empty(fr, 0, 0, 300, 200)");
    const auto wrapper = wrapOuter(object);
    auto* frame = as<IKvPrjObjFrame>(wrapper);
    EXPECT_DOUBLE_EQ(frame->GetShapeRatio(), 1.5);
    // The longer side stays 300: ratio 2 gives 300 by 150, and ratio 0.5 then gives 150 by 300,
    // not something fitted into the 300 by 150 before it.
    for (const auto& [ratio, width, height] : {std::tuple(2.0, 300.0, 150.0), std::tuple(0.5, 150.0, 300.0)}) {
        EXPECT_TRUE(frame->SetShapeRatio(ratio));
        EXPECT_DOUBLE_EQ(placementOf(PH::GetMask(object)).rx, width);
        EXPECT_DOUBLE_EQ(placementOf(PH::GetMask(object)).ry, height);
    }
    // A ratio of zero or less is refused and leaves the last good one, 0.5, in place.
    EXPECT_FALSE(frame->SetShapeRatio(0) || frame->SetShapeRatio(-1));
    EXPECT_DOUBLE_EQ(frame->GetShapeRatio(), 0.5);
}

TEST_F(Kinds, OfATextKeepWhenItWasEdited) {
    const auto wrapper = wrapOuter(only("@text(title, 0)"));
    auto* text = as<IKvPrjObjText>(wrapper);
    CQuvStringW words;
    text->GetText(words);
    EXPECT_TRUE(words.IsEmpty()) << "a sample is no text";
    EXPECT_TRUE(text->SetText(u"{\\RTF words}"));
    text->GetText(words);
    EXPECT_EQ(words, u"{\\RTF words}");
    text->SetTextEdited(1);
    EXPECT_EQ(text->IsTextEdited(), 1);
    const std::u16string date(text->GetPropString(u"Txt_EditDate").View());
    ASSERT_EQ(date.size(), 19u) << toUtf8(date);
    EXPECT_EQ(date.substr(0, 2), u"20");
    // The time of the run is not known, so only the separators are compared: dashes at 4 and 7, a
    // space at 10, colons at 13 and 16.
    EXPECT_EQ(std::u16string({date[4], date[7], date[10], date[13], date[16]}), u"-- ::");
}

TEST_F(Kinds, AnswerTheRightsOfTheirObjects) {
    IObject* object = only("@empty(x, 0, 0, 600, 400)");
    const auto wrapper = wrapOuter(object);
    EXPECT_TRUE(wrapper->CanMove() && wrapper->CanTrans() && wrapper->CanBeSelected());
    wrapper->SetLocked(1);
    EXPECT_FALSE(wrapper->CanMove() || wrapper->CanResize() || wrapper->CanRotate() || wrapper->CanTrans());
    // Unlocked again first, so that the refusals below come from being hidden and not from the
    // lock.
    wrapper->SetLocked(0);
    wrapper->SetVisible(0);
    EXPECT_FALSE(wrapper->CanBeSelected() || wrapper->IsUserImg());
    EXPECT_EQ(wrapper->SetEditLayer(1), 0) << "only a picture under a mask of its own";
}

// On a page with two design sizes, at both.
TEST_F(Kinds, LetAChildGoWithoutMovingIt) {
    // Group and children have a different shift for each design size: the group 0 and 600, the
    // first child 300 and 500. A removal that corrected only the size in use would show at the
    // other.
    project = files.rawProject(R"(
        @def member(name, x, wideX)
            objt{ name{$name} @both(litn, tran{@m(1, 1, $x, 0)}, tran{@m(1, 1, $wideX, 0)}) subs{ @parts(, 100, 100) } }
        @end
        @scaledPage(Page1, objt{ name{group} @both(litn, @at(0, 0), @at(600, 0))
                                 subs{ @parts(, 1000, 800) @member(fr, 300, 500) @member(x, 0, 100) } }))");
    IPage* page = PH::GetSubPage(project->GetPePrj(), 0);
    IObject* object = PH::GetSub(page, 0);
    // Held here because the child leaves its parent below and is still needed for the page at the
    // end.
    const auto child = share(PH::GetSub(object, 0));
    // Lays the page out at both widths and notes the child's left and right edge, rounded to whole
    // units. It leaves the page at 2400, so the removal and each undo and redo start from that
    // width.
    const auto places = [&] {
        std::string text;
        for (const int32_t width : {3600, 2400}) {
            tagPaperInfo_v2 paper;
            PH::InitPaperInfo(width, 2400, paper);
            page->SetPaperInfo(&paper);
            const tagDRECT rect = rectOf(child);
            text += std::to_string(std::lround(rect.left)) + "-" + std::to_string(std::lround(rect.right)) + " ";
        }
        return text;
    };
    const std::string before = places();
    // The second wrapper holds the group itself, which is not its own child, so the removal is
    // refused.
    const auto group = wrapOuter(object), stranger = wrapOuter(object);
    EXPECT_FALSE(group->RemoveSubObj(stranger, nullptr));
    IKVUndoRedoNode* made = nullptr;
    EXPECT_TRUE(group->RemoveSubObj(adopt(group->QuerySubObj(0)), &made));
    const auto removal = adopt(made);
    // Two rounds show that a node can be undone and redone repeatedly. After the last one the
    // child is out of the group.
    for (int round = 0; round < 2; ++round) {
        EXPECT_EQ(removal->Undo(), 0);
        EXPECT_EQ(PH::GetSub(object, 0), child);
        EXPECT_EQ(places(), before) << "back in its parent";
        EXPECT_EQ(removal->Redo(), 0);
        EXPECT_EQ(object->GetObjectCount(), 1);
    }
    // Now without the group around it, the child has to stand where it stood, so the group's shift
    // must have gone into its own placement at both sizes.
    page->InsertObject(-1, child);
    EXPECT_EQ(places(), before);
}

}  // namespace
