/*
 * Tests the tree of pages, groups, frames and PL pages through the public interfaces. Before each
 * test the fixture loads one small book, shows its first page at 100 x 100 and collects the
 * objects by name, also those inside PL pages. The tests then edit the tree and compare the order
 * of children, the selection, the bounds in paper units, the object under a point or the pixels of
 * a picture. As ten paper units make one pixel, bounds and points can be checked against each
 * other.
 */
#include <map>

#include "document/test_book.h"

namespace ProjectEngine {
namespace {

// The page is shown at 100 x 100, a tenth of its paper. P, Q and R are frames of 200 x 200 in a row along the top.
// G is a turned group with the frame g. L shows the left half of the bottom, where a frame sticks out of its page
// and M shows a page again. T is a small text.
constexpr std::string_view kSource = R"(
@def frame(name, unit, x, y, color)
  objt{ name{$name} tran{@m(1/$unit, 1/$unit, $x/$unit, $y/$unit)} padd{#$color} subs{ imgi{ file{@p("a.png")} uimg{#1} } rctm{ tran{@m(200, 200, 0, 0)} } } }
@end
proj{ subs{
  page{ name{first} size{@xy(1000, 1000)} subs{
    @frame(P, 1000, -300, -300, ff) @frame(Q, 1000, -200, -300, ff) @frame(R, 1000, 300, -300, ff)
    objt{ name{G} tran{@m(1/1000, 1/1000, 0, 0, 90)} subs{ @frame(g, 1, 0, 300, ff) } }
    pobj{ name{L} tran{@m(1/1000, 1/1000, -1/4, 1/4)} pgid{#0} osiz{@xy(500, 500)} }
    objt{ name{T} tran{@m(1/1000, 1/1000, 3/10, 3/10)} plch{#1}
          subs{ txti{ text{@t("M")} font{@f("DejaVu Sans", 100, center)} bdtx{#1} wrpw{@i(120)} limh{@i(120)} } } } } }
  page{ name{second} size{@xy(1000, 1000)} subs{ @frame(S, 1000, 0, 0, ff) } }
  plpg{ name{inner} size{@xy(500, 500)} subs{
    @frame(out, 500, 250, 0, ff) pobj{ name{M} tran{@m(1/500, 1/500, -1/5, 0)} pgid{#1} osiz{@xy(250, 250)} } } }
  plpg{ name{innermost} size{@xy(250, 250)} subs{ @frame(deep, 250, 0, 0, ff) } }
} }
)";

class Tree : public testing::Test {
protected:
    // The second page is collected first, so that page is left holding the first one, on which
    // most of the tests work.
    Tree() {
        writePhoto(book.folder / "a.png", plainPicture(20, 20, kRed));
        project = book.load(kSource);
        for (const int32_t index : {1, 0}) collect(page = pageOf(project, index));
        page->SetDisplaySize(100, 100);
    }

    // Goes down through children and shown PL pages alike, so deep, which lies two PL pages below
    // the first page, is found by name as well. The map keeps a reference to every object it
    // meets, and an object stays usable after it has left the tree.
    void collect(IElement* parent) {
        for (int32_t i = 0; i < parent->GetObjectCount(); ++i) {
            const auto object = objectAt(parent, {i});
            collect(objects[object->GetIdentifier()] = object);
            if (const auto shown = adopt(object->RetainPLPage())) collect(shown);
        }
    }

    IObject* the(const std::string& name) { return objects.at(name); }
    CKVAutoPtr<IPage> pageIn(const std::string& name) { return adopt(the(name)->RetainPLPage()); }
    // Takes over the reference that a Retain call returned, so callers can pass such a result
    // directly. Null gives an empty name, which the tests read as "nothing found".
    static std::string nameOf(IObject* retained) { return retained ? adopt(retained)->GetIdentifier() : ""; }
    // The names joined in list order, from the rearmost child to the foremost: the first page
    // starts as "PQRGLT".
    static std::string childrenOf(IElement* parent) {
        std::string names;
        for (int32_t i = 0; i < parent->GetObjectCount(); ++i) names += nameOf(parent->RetainSubObject(i));
        return names;
    }
    std::string hit(tagPOINT point) { return nameOf(page->FindObjByPtRetain(&point)); }
    std::string current() { return nameOf(page->RetainCurObject()); }
    // Rounded to whole paper units, so that bounds that went through turned or scaled spaces can
    // be compared exactly.
    static __tag_rect boundsOf(IObject* object) {
        tagDRECT box{};
        EXPECT_TRUE(object->GetDBoundRect(&box));
        return {toI32(box.left + 0.5), toI32(box.top + 0.5), toI32(box.right + 0.5), toI32(box.bottom + 0.5)};
    }

    // Declared first and therefore destroyed last, after the project, the page and the objects
    // that came from it.
    TestBook book;
    CKVAutoPtr<IProject> project;
    CKVAutoPtr<IPage> page;
    std::map<std::string, CKVAutoPtr<IObject>> objects;
};

TEST_F(Tree, AChildStandsInOneListAndNeverAboveItself) {
    // The page has six children, so 6 would be the last index that fits, and of the negative ones
    // -1 means the end.
    EXPECT_FALSE(page->InsertObject(7, the("S")));
    EXPECT_FALSE(page->InsertObject(-2, the("S")));
    EXPECT_FALSE(the("G")->InsertObject(0, the("G")));
    EXPECT_FALSE(the("g")->InsertObject(0, the("G")));
    EXPECT_FALSE(the("g")->Attach(the("G")));
    EXPECT_FALSE(the("G")->Attach(the("g"))) << "it is there already";
    EXPECT_FALSE(pageIn("M")->InsertObject(0, the("L"))) << "across PL pages";
    the("G")->Lock(true);
    EXPECT_FALSE(the("g")->InsertObject(0, the("S")));
    EXPECT_EQ(childrenOf(pageOf(project, 1)), "S") << "a refused child stays where it was";

    EXPECT_TRUE(page->InsertObject(1, the("S")));
    // Now there are seven children, PSQRGLT, and P is one of them. The index is taken against the
    // list with P still in it, so 7 is the end.
    EXPECT_TRUE(page->InsertObject(7, the("P")));
    EXPECT_EQ(childrenOf(page), "SQRGLTP");
    EXPECT_EQ(childrenOf(pageOf(project, 1)), "");
}

TEST_F(Tree, AnObjectInsertedAtAnIndexIsNotCutToItsGroup) {
    const auto copy = adopt(the("g")->Copy());
    ASSERT_TRUE(the("G")->Attach(copy) && the("G")->RemoveObject(copy));
    // The original g is removed too, so the red at (80, 50), the middle of where g stood, can come
    // only from the copy.
    ASSERT_TRUE(the("G")->InsertObject(0, copy) && the("G")->RemoveObject(the("g")));
    EXPECT_TRUE(hasColor(shown(page, 100, 100), 80, 50, kRed));
}

TEST_F(Tree, AttachingDetachingAndCopyingKeepThePlaceOnThePage) {
    const __tag_rect p = boundsOf(the("P")), g = boundsOf(the("g"));
    // G's quarter turn takes g's place (0, 300) to (300, 0). From the page's centre (500, 500)
    // that gives (800, 500), with 100 to each side.
    EXPECT_EQ(g, (__tag_rect{700, 400, 900, 600}));
    ASSERT_TRUE(the("g")->Attach(the("P")));
    EXPECT_EQ(boundsOf(the("P")), p);

    const auto copy = adopt(the("g")->Copy());
    ASSERT_TRUE(page->InsertObject(-1, copy));
    EXPECT_EQ(boundsOf(copy), g);
    EXPECT_EQ(boundsOf(objectAt(copy, {0})), p) << "the child of a copy stays in its parent's space";

    // Refused because P is now a child of g, and Detach takes direct children only.
    EXPECT_FALSE(the("G")->Detach(the("P")));
    ASSERT_TRUE(the("g")->Detach(the("P")) && page->InsertObject(-1, the("P")));
    EXPECT_EQ(boundsOf(the("P")), p);
}

TEST_F(Tree, AStepInTheOrderPassesHiddenSiblingsAndKeepsTheSelection) {
    struct Case {
        const char* moved;
        bool (IObject::*move)();
        bool answer;
        const char* order;
    };
    // Each row starts from the order that the row before it left, and Q is hidden throughout. P
    // passes Q and R in one step; R then has only the hidden Q behind it and stays. T is foremost
    // already, which still counts as success.
    constexpr Case kCases[] = {
        {"P", &IObject::BringForward, true, "QRPGLT"}, {"R", &IObject::SendBackward, false, "QRPGLT"},
        {"T", &IObject::BringForward, true, "QRPGLT"}, {"L", &IObject::SendToBack, true, "LQRPGT"},
        {"R", &IObject::SendBackward, true, "RLQPGT"}, {"L", &IObject::BringToFront, true, "RQPGTL"},
    };
    the("Q")->Show(false);
    page->SetCurObject(the("deep"));
    for (const Case& c : kCases) {
        EXPECT_EQ((the(c.moved)->*c.move)(), c.answer) << c.order;
        EXPECT_EQ(childrenOf(page), c.order);
        EXPECT_EQ(current(), "deep") << c.order;
    }
    page->Lock(true);
    EXPECT_FALSE(the("R")->BringToFront());
    // Refused for its index, as six children end at 5. The next call shows that the lock does not
    // stop this method: R goes from 0 to 2.
    EXPECT_FALSE(page->ChangeSubObjectZOrder(0, 6));
    EXPECT_TRUE(page->ChangeSubObjectZOrder(0, 2));
    EXPECT_EQ(childrenOf(page), "QPRGTL");
}

TEST_F(Tree, TheSelectionEndsWithWhatHoldsIt) {
    page->SetCurObject(the("deep"));
    // S stands on another page, so this must leave the selection alone. The edits that follow
    // touch nothing on the way from the page down to deep.
    page->SetCurObject(the("S"));
    page->RemoveObject(the("P"));
    page->InsertObject(0, the("S"));
    the("Q")->Show(false);
    EXPECT_EQ(current(), "deep");

    // Held here so that the page lives on while M does not show it, and can be given back.
    const auto innermost = pageIn("M");
    // Each way breaks the chain from the page through L and M down to deep at some link, and with
    // back set it mends that link again.
    const std::function<void(bool)> ways[] = {
        [&](bool back) { the("L")->Show(back); },
        [&](bool back) { the("deep")->Enable(back); },
        [&](bool back) { back ? page->InsertObject(0, the("L")) : page->RemoveObject(the("L")); },
        [&](bool back) { the("M")->SetPLPage(back ? innermost.get() : nullptr); },
    };
    for (const auto& go : ways) {
        page->SetCurObject(the("deep"));
        go(false);
        EXPECT_EQ(current(), "") << &go - ways;
        go(true);
        // Selecting L after the repair shows that no trace of deep is left under it, which would
        // otherwise be reported in place of L.
        page->SetCurObject(the("L"));
        EXPECT_EQ(current(), "L") << &go - ways;
    }
}

TEST_F(Tree, AnObjectThatOutlivesItsPageBringsNoSelectionAlong) {
    page->SetCurObject(the("g"));
    project->RemovePage(page);
    // The old page is let go here, while G and g live on in objects. The project's other page
    // takes its place.
    page = pageOf(project);
    page->InsertObject(-1, the("G"));
    page->SetCurObject(the("G"));
    // A selection of g brought along inside G would show up here: either g would be the current
    // object, or hiding it would end the selection.
    the("g")->Show(false);
    EXPECT_EQ(current(), "G");
}

TEST_F(Tree, ASelectedObjectIsSelectedItselfWhateverWasSelectedBelow) {
    page->SetCurObject(the("g"));
    // Index 3 is G, so the selected g moves along with its group to the start of the list.
    page->ChangeSubObjectZOrder(3, 0);
    page->SetCurObject(the("G"));
    EXPECT_EQ(current(), "G");
}

TEST_F(Tree, AFingerFindsTheForemostAndDeepestObject) {
    struct Case {
        tagPOINT point;
        const char* name;
    };
    // P covers 10 to 30 and Q 20 to 40 across, so at 25 the foremost, Q, is found. The frame "out"
    // reaches from 40 to 60, but L cuts it at 50: 45 finds it and 55 does not. T's middle is at
    // (80, 80), and a finger 16 pixels to its left still finds it, one 22 pixels away does not.
    constexpr Case kCases[] = {{{15, 20}, "P"},    {{25, 20}, "Q"},   {{50, 20}, ""}, {{80, 50}, "g"},
                               {{15, 75}, "deep"}, {{45, 75}, "out"}, {{55, 75}, ""}, {{80, 80}, "T"},
                               {{64, 80}, "T"},    {{58, 80}, ""},    {{-1, 20}, ""}};
    for (const Case& c : kCases) EXPECT_EQ(hit(c.point), c.name) << c.point.x << ", " << c.point.y;

    the("L")->SetPLObjClipType(kPLNotClipped);
    EXPECT_EQ(hit({55, 75}), "out");
    the("L")->SetPLObjSelType(kSelectWholePL);
    // The point lies inside L's frame but on none of the frames shown in it, so it finds L only
    // when the whole PL object is selected.
    EXPECT_EQ(hit({2, 52}), "L");
    the("L")->Show(false);
    EXPECT_EQ(hit({2, 52}), "");
    the("Q")->SetSelType(kSelectNever);
    EXPECT_EQ(hit({25, 20}), "P");
    the("P")->Enable(false);
    EXPECT_EQ(hit({25, 20}), "");
    the("T")->SetSelType(kSelectByTextBox);
    EXPECT_EQ(hit({64, 80}), "");
    page->ChangeDisplayMode(false);
    EXPECT_EQ(hit({80, 80}), "");

    const tagPOINT onR{80, 20};
    EXPECT_EQ(nameOf(page->RetainSubObject(&onR)), "") << "the search among the children ends at a PL object";
    // L stands in front of R in the list, so the search meets it first, although it is hidden.
    // Once R is foremost, it is met before L.
    the("R")->BringToFront();
    EXPECT_EQ(nameOf(page->RetainSubObject(&onR)), "R");
}

TEST_F(Tree, WithoutBleedAFingerFindsWhatIsShownUpToTheEdge) {
    // Without 150 on each side 700 units remain, and at 70 pixels the scale is a tenth as before.
    // Pixel (68, 2) is therefore (830, 170) on the paper, inside R; (52, 2) is (670, 170), left of
    // R's edge at 700.
    const tagPaperInfo_v2 paper{.width = 1000, .height = 1000, .bleed{150, 150, 150, 150}};
    page->SetPaperInfo(&paper);
    page->SetDataOutputMode(kOutputWithoutBleed);
    const Picture picture = shown(page, 70, 70);
    EXPECT_TRUE(hasColor(picture, 68, 2, kRed));
    EXPECT_EQ(hit({68, 2}), "R");
    EXPECT_TRUE(hasColor(picture, 52, 2, kWhite));
    EXPECT_EQ(hit({52, 2}), "");
}

TEST_F(Tree, WhatWasHiddenDuringAnExportComesBack) {
    const Picture before = shown(page, 100, 100);
    the("G")->Show(false);
    // The export runs while G is hidden and at another size. Nothing that it leaves behind may
    // show when G comes back.
    ASSERT_TRUE(page->Save(50, 50, nullptr, kMediumFile, kFormatJpeg, book.path("page.jpg").c_str(), 90));
    the("G")->Show(true);
    EXPECT_TRUE(shown(page, 100, 100) == before);

    page->ChangeDisplayMode(false);
    const Picture without = shown(page, 100, 100);
    EXPECT_FALSE(without == before);
    page->InsertObject(-1, adopt(the("T")->Copy()));
    EXPECT_TRUE(shown(page, 100, 100) == without) << "also a placeholder that comes later is hidden";
}

TEST_F(Tree, APageIsShownOnceAndNeverInsideItself) {
    const auto inner = pageIn("L");
    // Refused because M shows that page already. The next two fail since the page would come to
    // stand inside itself, and since P is a frame, not a PL object.
    EXPECT_FALSE(the("L")->SetPLPage(pageIn("M")));
    EXPECT_FALSE(the("M")->SetPLPage(page));
    EXPECT_FALSE(the("P")->SetPLPage(pageOf(project, 1)));
    EXPECT_TRUE(the("L")->SetPLPage(inner));
    EXPECT_EQ(pageIn("L"), inner);
    // RetainPage climbs through both PL pages to the one in the project's list, whereas
    // RetainFirstPage stops at the nearest.
    EXPECT_EQ(adopt(the("deep")->RetainPage()), page);
    EXPECT_EQ(adopt(the("deep")->RetainFirstPage()), pageIn("M"));

    const auto second = pageOf(project, 1);
    // The second page leaves the list but stays in the project through L. The page that L showed
    // before is let go, and M's page with it.
    ASSERT_TRUE(the("L")->SetPLPage(second) && project->RemovePage(second));
    EXPECT_EQ(adopt(second->RetainProject()), project);
    EXPECT_EQ(pageIn("M")->RetainProject(), nullptr) << "a nested page leaves with the one that holds it";
    // S is a fifth of its page, here 100 of the frame's 500 units, around L's centre (250, 750).
    EXPECT_EQ(boundsOf(the("S")), (__tag_rect{200, 700, 300, 800})) << "its paper is the frame";
    EXPECT_TRUE(hasColor(shown(page, 100, 100), 28, 75, kRed));
}

TEST_F(Tree, APageStandsInOneListAndTakesItsPLPagesAlong) {
    const Picture before = shown(page, 100, 100);
    const auto other = book.load("proj{}", "other.zui");
    EXPECT_FALSE(project->InsertPage(-1, page));
    EXPECT_FALSE(other->InsertPage(0, page));
    project->Lock(true);
    EXPECT_FALSE(project->RemovePage(page));
    project->Lock(false);
    ASSERT_TRUE(project->RemovePage(page));
    // The other project is still empty, so 0 is the one index that fits.
    EXPECT_FALSE(other->InsertPage(1, page));
    ASSERT_TRUE(other->InsertPage(0, page));

    project.release();
    EXPECT_EQ(adopt(pageIn("M")->RetainProject()), other);
    // Loading the saved file must give the same picture, which needs the PL pages to have been
    // written along with the page.
    ASSERT_TRUE(other->Save());
    EXPECT_TRUE(shown(adopt(book.open("other.zui")->FindPageByIDRetain("first")), 100, 100) == before);
}

TEST_F(Tree, APLObjectStaysUprightInATurnedGroup) {
    ASSERT_TRUE(the("G")->InsertObject(-1, the("L")));
    const __tag_size frame{400, 100};
    tagTransInfo place{.dy = 200};
    ASSERT_TRUE(transformOf(the("L"))->SetInfo(&place) && the("L")->SetPLSize(&frame));
    // The quarter turn moves the centre from (0, 200) to (200, 0), thus to (700, 500) on the page.
    // The frame itself is still 400 wide and 100 high; turned along, it would be 100 by 400.
    EXPECT_EQ(boundsOf(the("L")), (__tag_rect{500, 450, 900, 550}));
}

TEST_F(Tree, APLObjectIsDrawnWhereItsBoundsAre) {
    const auto expectFrame = [&](const char* why) {
        SCOPED_TRACE(why);
        const Picture picture = shown(page, 100, 100);
        const __tag_rect box = boundsOf(the("deep"));
        // With -20 the four points lie inside the corners of the box and must be red; with 20 they
        // lie outside and must be white. A frame drawn askew or moved would miss one of them.
        for (const int outside : {-20, 20})
            for (const int x : {box.left - outside, box.right + outside})
                for (const int y : {box.top - outside, box.bottom + outside})
                    EXPECT_TRUE(hasColor(picture, x / 10, y / 10, outside > 0 ? kWhite : kRed));
    };
    const auto turn = [&](const char* name, double angle, int32_t flip) {
        // valid names the turn and the flip alone, so the object's place and scale are left as
        // they are.
        tagTransInfo info{.valid = tagTransInfo::kRot | tagTransInfo::kFlip, .rot = angle, .flip = flip};
        ASSERT_TRUE(transformOf(the(name))->SetInfo(&info));
    };
    turn("L", 0.5, 0);
    expectFrame("turned itself");
    turn("L", 0.5, 1);
    expectFrame("mirrored, too");
    ASSERT_TRUE(the("G")->Attach(the("L")));
    expectFrame("in a turned group");
    turn("G", 1.4, 0);
    expectFrame("in a group that turns");
    // The names still lead to the objects of the first project, so the copy's picture is compared
    // with the original's bounds. The same holds for the loaded file below.
    page = pageOf(adopt(project->Copy()));
    expectFrame("in a copy");
    ASSERT_TRUE(project->Save());
    page = pageOf(book.open("book.zui"));
    expectFrame("loaded again");
}

TEST_F(Tree, ThePaperRecordIsClampedAndItsSizeWordObeyed) {
    // The size word says that the record ends before the bleed. The nines are therefore not taken
    // over, and reading must not write there either.
    tagPaperInfo_v2 given{.size = tagPaperInfo_v2::kSizeWithoutBleed,
                          .width = 800,
                          .height = 600,
                          .layout{-5, 100, 900, 500},
                          .bleed{9, 9, 9, 9}};
    ASSERT_TRUE(page->SetPaperInfo(&given));
    tagPaperInfo_v2 whole;
    ASSERT_TRUE(page->GetPaperInfo(&whole));
    // Read twice, since a first call that changed the size word would let the second one overwrite
    // the bleed.
    for (int time = 0; time < 2; ++time) ASSERT_TRUE(page->GetPaperInfo(&given));
    EXPECT_EQ(whole.layout, (__tag_rect{0, 100, 800, 500}));
    EXPECT_EQ(whole.bleed, __tag_rect{});
    EXPECT_EQ(given.bleed, (__tag_rect{9, 9, 9, 9}));
    // The layout's centre is (400, 300) and its height 400. R's 0.3 and -0.3 lead to (520, 180),
    // and its fifth of the height is 80.
    EXPECT_EQ(boundsOf(the("R")), (__tag_rect{480, 140, 560, 220})) << "in heights of the layout, from its centre";
    whole.height = 0;
    EXPECT_FALSE(page->SetPaperInfo(&whole));

    const __tag_size smaller{400, 400};
    ASSERT_TRUE(page->SetDesignSize(&smaller) && page->GetPaperInfo(&whole));
    EXPECT_EQ(whole.layout, (__tag_rect{0, 100, 400, 400}));
}

TEST_F(Tree, APLPageHasTheSizeOfItsFrameWhateverItIsDesignedFor) {
    const __tag_rect before = boundsOf(the("out"));
    const __tag_size size{700, 900};
    // The frame in L is 500 x 500 and stays so; the bounds of "out" follow from that and not from
    // the page's own 700 x 900.
    ASSERT_TRUE(pageIn("L")->SetDesignSize(&size));
    EXPECT_EQ(boundsOf(the("out")), before);
}

TEST_F(Tree, LeavingTheDesignSizesKeepsTheFirst) {
    __tag_size sizes[] = {{2000, 1000}, {1200, 1000}, {1201, 1000}};
    tagPDSParam list{.mode = kScaleHorizontal, .count = 3, .sizes = sizes};
    ASSERT_TRUE(page->SetScalableMode(kScaleHorizontal) && page->InsertDesignSize(&list));
    EXPECT_FALSE(page->InsertDesignSize(&list));
    EXPECT_FALSE(page->SetDesignSize(sizes));
    // Two of the three sizes are kept. The size that remains at the end is 1200 x 1000, although
    // it was given second.
    EXPECT_EQ(page->GetDesignSizeInfo(&list), 2);

    const tagPaperInfo_v2 wide{.width = 2000, .height = 1000};
    const tagPOINT step{10, 0};
    const __tag_size frame{900, 300};
    page->SetPaperInfo(&wide);
    transformOf(the("P"))->MoveBy(&step);
    the("L")->SetPLSize(&frame);
    // On the paper of 2000, P starts at 600. The page is still shown at 100 pixels, so one pixel
    // is 20 units and the step of 10 adds 200.
    EXPECT_EQ(boundsOf(the("P")).left, 800);

    ASSERT_TRUE(page->SetScalableMode(kScaleFixed) && page->GetDesignSize(sizes));
    EXPECT_EQ(sizes[0], (__tag_size{1200, 1000}));
    EXPECT_EQ(page->GetDesignSizeInfo(&list), 0);
    // The move and the new frame belonged to 2000 x 1000 and go with it. On 1200 P is centred at
    // 600 - 300, so it starts at 200 again, and L is back at 500 x 500.
    EXPECT_EQ(boundsOf(the("P")).left, 200);
    EXPECT_EQ(boundsOf(the("L")), (__tag_rect{100, 500, 600, 1000}));
}

TEST_F(Tree, WhatIsTakenOutAndPutBackOnAFixedPageStaysWhereItWas) {
    __tag_size sizes[] = {{500, 500}, {1000, 500}};
    const tagPDSParam list{.mode = kScaleHorizontal, .count = 2, .sizes = sizes};
    const tagPaperInfo_v2 wide{.width = 1000, .height = 500};
    const auto scaled = adopt(pageIn("L")->Copy());
    ASSERT_TRUE(scaled->SetScalableMode(kScaleHorizontal) && scaled->InsertDesignSize(&list));
    ASSERT_TRUE(scaled->SetPaperInfo(&wide));
    const auto frame = objectAt(scaled, {0});
    // Frame and mask both get a dx while the wide size is in use, so a place taken from the other
    // size would show in the bounds.
    for (const auto& node : {transformOf(frame), transformOf(adopt(frame->RetainMask()))}) {
        tagTransInfo info{.valid = tagTransInfo::kDx, .dx = 0.1};
        ASSERT_TRUE(node->SetInfo(&info));
    }
    ASSERT_TRUE(the("L")->SetPLPage(scaled));
    const __tag_rect before = boundsOf(frame);
    // L stands on a page of fixed size, yet the frame's own page is scalable, and its places must
    // survive leaving the list and coming back.
    ASSERT_TRUE(scaled->RemoveObject(frame) && scaled->InsertObject(0, frame));
    EXPECT_EQ(boundsOf(frame), before);
}

TEST_F(Tree, TheFacePassReachesEveryPhotoAndSurvivesEdits) {
    struct Detector : IFileFaceDetector {
        int asked = 0;
        bool DetectFaces(const char16_t*, const __tag_rect**, int32_t*) override {
            ++asked;
            return false;
        }
    } detector;
    project->SetFaceDetector(&detector);
    while (page->AdjustLayoutBasedonFacesDoStep() == kOk) continue;
    // One question for each photo below the page: P, Q, R, g, out and deep. T has no photo, and S
    // is on the other page.
    EXPECT_EQ(detector.asked, 6);

    while (detector.asked < 10) ASSERT_EQ(page->AdjustLayoutBasedonFacesDoStep(), kOk);
    while (adopt(page->RemoveObjectRetain(0))) continue;
    // The second pass was cut off after four questions and its objects were then removed. The next
    // step must end the pass instead of going on with them.
    EXPECT_EQ(page->AdjustLayoutBasedonFacesDoStep(), kFinished);
}

}  // namespace
}  // namespace ProjectEngine
