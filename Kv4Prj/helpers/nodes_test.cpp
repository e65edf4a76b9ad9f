// Walking, finding, replacing and comparing nodes.

#include "testing/plain_book.h"

using namespace ProjectEngine;

namespace {

// One string with blanks between the names, so that a whole walk is compared at once and a failure
// shows its order.
std::string namesOf(const PH::Objects& objects) {
    std::string names;
    for (IObject* object : objects) names += (names.empty() ? "" : " ") + std::string(object->GetIdentifier());
    return names;
}

// The fixture is built anew for each test, so tests may lock, remove and replace freely. Members
// are made in the order they stand: `project` needs `files`, and the two lent pointers need
// `project`, which keeps their nodes alive.
class Nodes : public testing::Test {
protected:
    // Looks through holders too, from the first page on, and answers null for what is not there.
    IObject* the(const char* name) { return PH::FindSubObjInElementByID(page, name); }

    // a(b(c) d) e, and a holder that shows f(g).
    const PlainBook files;
    // The first page has three objects on its first level: a, fr and foreground. The other two
    // pages are there for counting and removing.
    CKVAutoPtr<IKv4Prj> project = files.rawProject(R"(
        @page(Page1, @parent(a, objt{ name{b} @at(0, 0) subs{ @parts(, 9, 9) @child(c, 0, 9, 9) } } @child(d, 0, 9, 9))
                     @cell(0, 0, 600, 400) @holder(foreground, 0))
        @page(Page2, ) @page(PAGE3, )
        @inside(@parent(f, @child(g, 0, 9, 9))))");
    IProject* document = project->GetPePrj();
    IPage* page = PH::GetSubPage(document, 0);
};

TEST_F(Nodes, AreListedParentsFirst) {
    // With b switched off and a locked, each filter has something to leave out, and c shows what
    // becomes of children below.
    the("b")->Enable(false);
    the("a")->Lock(true);
    // The flags in numbers: 0x11 is recursive and enabled, 0x1001 recursive and unlocked, 0x11100
    // changeable, unlocked and not into controls. Enabled loses c along with b; unlocked loses
    // everything below a.
    const struct {
        const char* why;
        std::function<int32_t(PH::Objects&)> list;
        std::string expected;
    } cases[] = {
        {"the first level", [&](auto& o) { return PH::EnumPageObjs(page, o); }, "a fr foreground"},
        {"all levels", [&](auto& o) { return PH::EnumPrjObjs(document, o, true); }, "a b c d fr foreground"},
        {"only the first level is tested", [&](auto& o) { return PH::EnumSubObjs(the("a"), o, true, true); }, "d"},
        {"through the holder", [&](auto& o) { return PH::EnumPrjObjsRecursive(document, o); },
         "a b c d fr foreground f g"},
        {"enabled, with what lies below", [&](auto& o) { return PH::EnumPrjObjsEx(document, o, 0x11); },
         "a d fr foreground"},
        {"unlocked", [&](auto& o) { return PH::EnumSubObjsEx(page, o, 0x1001); }, "fr foreground"},
        {"changeable wins over unlocked", [&](auto& o) { return PH::EnumSubObjsEx(page, o, 0x11100); },
         "a fr foreground"},
        {"nothing", [&](auto& o) { return PH::EnumPageObjsRecursive(nullptr, o); }, ""},
    };
    for (const auto& c : cases) {
        PH::Objects objects;
        const int32_t count = c.list(objects);
        EXPECT_EQ(namesOf(objects), c.expected) << c.why;
        EXPECT_EQ(count, countOf(objects)) << c.why;
        // The vector is not emptied before this second call. The answer must again be what was
        // added, not the new length.
        EXPECT_EQ(c.list(objects), count) << c.why;
        EXPECT_EQ(2 * count, countOf(objects)) << c.why << ": they append";
    }
}

TEST_F(Nodes, AreFoundByNameInAnyCase) {
    EXPECT_EQ(PH::FindObjByID(page, "C"), the("c"));
    EXPECT_EQ(PH::FindObjInProject(document, 0, "G"), the("g"));
    // The page finder stays out of picture-layout pages, while the project finder above goes in
    // for the same name.
    EXPECT_FALSE(PH::FindObjByID(page, "g")) << "not through the holder";
    // Indexes past the end and below zero find no page, and so no object.
    EXPECT_FALSE(PH::FindObjInProject(document, 3, "g") || PH::FindObjInProject(document, -1, "g"));
    // For g the outermost page and the nearest one differ: the latter is the page that foreground
    // shows.
    EXPECT_EQ(PH::GetPage(the("g")), page);
    EXPECT_EQ(PH::GetFPage(the("g")), PH::GetPlPage(the("foreground")));
    EXPECT_EQ(GetRootParentObj(the("c")), the("a"));
    EXPECT_EQ(PH::GetPEPageIndex(the("g")), 0);
    int32_t count = 0;
    // g lies deeper and is no child of the page, yet the page's three children are still counted.
    EXPECT_EQ(PH::GetPeObjIndex(page, the("g"), &count), -1);
    EXPECT_EQ(count, 3);
}

TEST_F(Nodes, LeaveTheProject) {
    EXPECT_FALSE(PH::RemovePageByID(document, ""));
    // The page is not there afterwards, which is all that is asked, so an unknown name counts as
    // success.
    EXPECT_TRUE(PH::RemovePageByID(document, "nobody"));
    // The pages are 0 to 2, so index 3 removes nothing.
    PH::RemovePageFromProject(document, 3);
    EXPECT_EQ(document->GetPageCount(), 3);
    EXPECT_TRUE(PH::RemovePageByID(document, "page3"));
    EXPECT_EQ(document->GetPageCount(), 2);
    PH::RemovePageFromProject(document, -1);
    EXPECT_EQ(document->GetPageCount(), 0);
}

TEST_F(Nodes, TakeEachOthersPlace) {
    // The copy is on no page yet, and `adopt` takes over the reference that came with it.
    const auto other = adopt(PH::CopyObj(the("fr")));
    other->SetIdentifier("other");
    page->SetCurObject(the("fr"));
    EXPECT_TRUE(PH::DoReplaceObj(page, the("fr"), other));
    EXPECT_EQ(outlineOf(page), "a(b(c) d) other foreground(f(g))");
    EXPECT_EQ(PH::GetCur(page), other) << "also as the selected one";
    // Both are refused: c is a child of b and not of this page, and an object cannot replace
    // itself.
    EXPECT_FALSE(PH::DoReplaceObj(page, the("c"), other) || PH::DoReplaceObj(page, other, other));

    IPage* inside = PH::GetPlPage(the("foreground"));
    page->SetCurObject(the("f"));
    // `other` still lies on the outer page here. The outline below shows that it has moved into
    // the holder and is not in two places, and that g went with f.
    EXPECT_TRUE(PH::DoReplaceObj(inside, the("f"), other));
    EXPECT_EQ(outlineOf(page), "a(b(c) d) foreground(other)");
    // The selection is kept by the outermost page, so it has to follow although the exchange was
    // made in the inner one.
    EXPECT_EQ(PH::GetCur(page), other) << "also in a holder";
}

TEST_F(Nodes, StayWhereALockedParentWouldTakeNoOther) {
    const auto other = adopt(PH::CopyObj(the("fr")));
    const std::string before = outlineOf(page);
    page->Lock(true);
    // Were the old object let go first, a locked page would take nothing in its place. So both
    // calls must refuse before they change anything.
    EXPECT_FALSE(PH::ReplacePePageObjs(page, {other}) || PH::DoReplaceObj(page, the("fr"), other));
    {
        const CTmpRemovePeObjFromParent object(the("fr"));
        const CTmpRemovePageFromObj inside(PH::GetPlPage(the("foreground")));
        // Compared while the guards are alive, as afterwards a removal and a return would look the
        // same.
        EXPECT_EQ(outlineOf(page), before);
    }
    page->Lock(false);
    // The guards have ended by now. A guard that removed nothing must not insert either, or fr
    // would appear twice.
    EXPECT_EQ(outlineOf(page), before);
    document->Lock(true);
    { const CTmpRemovePePageFromPrj guard(page); }
    // The guard on the locked project has come and gone, and no page was lost or doubled.
    EXPECT_EQ(document->GetPageCount(), 3);
}

TEST_F(Nodes, ComeBackFromTheirGuards) {
    const std::string before = outlineOf(page);
    // Three depths: g lies under f in the holder's page, d under a, and fr directly on the page.
    for (const char* name : {"g", "d", "fr"}) {
        page->SetCurObject(the(name));
        IObject* object = the(name);
        {
            // Destructors run in reverse: the object returns to its parent, the inner page to its
            // holder, and last the page to the project.
            const CTmpRemovePePageFromPrj outside(page);
            const CTmpRemovePageFromObj inner(PH::GetPlPage(the("foreground")));
            const CTmpRemovePeObjFromParent alone(object);
            EXPECT_FALSE(PH::GetOwner(object));
            // One of the three pages is out while the guards live.
            EXPECT_EQ(document->GetPageCount(), 2);
        }
        EXPECT_EQ(outlineOf(page), before) << name;
        EXPECT_EQ(PH::GetPePageIndex(document, page), 0);
        // Selected again for the round below. With the inner page taken out first, g has no way up
        // to the page that holds the selection, so the guard cannot note it; alone, it can.
        page->SetCurObject(object);
        { const CTmpRemovePeObjFromParent alone(object); }
        EXPECT_EQ(PH::GetCur(page), object) << name;
    }
    // With null there is nothing to take out, and the destructors at the end of the test must cope
    // with that as well.
    const CTmpRemovePeObjFromParent nothing(nullptr);
    const CTmpRemovePageFromObj noPage(nullptr);
    const CTmpRemovePePageFromPrj noProject(nullptr);
}

TEST_F(Nodes, AreEqualWhenTheyHoldTheSame) {
    const auto copy = adopt(PH::CopyPePage(page));
    EXPECT_TRUE(PH::EqualPePage(page, copy));
    // Index 1 is fr in the copy; the original page is not touched.
    IObject* object = PH::GetSub(copy, 1);
    // Each change comes with its undo, as the cases share one copy. The name returns as FR, which
    // equals fr; the zoom by 1.01 and back may leave a rounding error that the tolerance takes in;
    // and the object added last is number 3.
    const struct {
        const char* why;
        std::function<void()> change, undo;
    } cases[] = {
        {"opacity", [&] { object->SetOpacity(9); }, [&] { object->SetOpacity(255); }},
        {"name", [&] { object->SetIdentifier("x"); }, [&] { object->SetIdentifier("FR"); }},
        {"place", [&] { zoom(object, 1.01); }, [&] { zoom(object, 1 / 1.01); }},
        {"file", [&] { PH::SetPeLayerFileName(object, u"/a.jpg", false); },
         [&] { PH::ClearPeLayerFile(PH::GetLayer(object)); }},
        {"number", [&] { copy->InsertObject(-1, adopt(PH::CopyObj(object))); },
         [&] { adopt(copy->RemoveObjectRetain(3)); }},
    };
    for (const auto& c : cases) {
        c.change();
        EXPECT_FALSE(PH::EqualPePage(page, copy)) << c.why;
        c.undo();
        // Without this check a failed undo would let the later cases pass for the wrong reason.
        EXPECT_TRUE(PH::EqualPePage(page, copy)) << c.why;
    }
}

TEST_F(Nodes, TellFilesApartWithoutRegardToCase) {
    ILayer* layer = PH::GetLayer(the("fr"));
    // The answer tells whether the name changed: the same path in capitals a few lines below gives
    // false, and clearing gives true.
    EXPECT_TRUE(PH::SetPeLayerFileName(layer, files.photo("a.jpg"), true));
    EXPECT_EQ(layer->GetPathType(), kPathAbsolute);
    EXPECT_TRUE(layer->IsFitOut());
    EXPECT_FALSE(PH::SetPeLayerFileName(layer, files.path("A.JPG"), true));
    EXPECT_TRUE(PH::SetPeLayerFileName(layer, nullptr, false));
    CQuvStringW name = u"kept";
    // A null layer leaves the string alone, whereas a layer without a file, as below, empties it.
    PH::GetPeLayerFileName(static_cast<ILayer*>(nullptr), name);
    EXPECT_EQ(name, u"kept");
    PH::GetPeLayerFileName(the("fr"), name);
    EXPECT_EQ(name, u"");

    // The demo picture is not on the disk yet, so the layer keeps the bare name.
    EXPECT_TRUE(PH::SetPeLayerFileName(layer, CKvPath::GetDemoPicFile(), true));
    EXPECT_STREQ(toUtf8(layer->GetFSRef()).c_str(), "demo.jpg") << "there is no such file";
    writePhoto(files.folder / "demo.jpg", plainPicture(8, 8, kGrey));
    // Cleared first, so that the next call starts from a layer without a file. Now that the
    // picture exists, its full path is stored.
    PH::SetPeLayerFileName(layer, nullptr, false);
    EXPECT_TRUE(PH::SetPeLayerFileName(layer, CKvPath::GetDemoPicFile(), true));
    EXPECT_EQ(CQuvStringW(layer->GetFSRef()), files.path("demo.jpg"));
}

// Values are kept as text and read back by type. Names are found in any case: written as d, read
// as D.
TEST_F(Nodes, GetPropertiesByType) {
    CPEPropertyWrapper properties(document);
    EXPECT_TRUE(properties.SetPropertyDouble(u"d", 1) && properties.SetPropertyInt(u"i", -7));
    // A double is written with six decimals, and reading it as an integer gives 1.
    EXPECT_EQ(properties.GetPropertyText(u"D"), u"1.000000");
    EXPECT_EQ(properties.GetPropertyInt(u"d", 5), 1);
    EXPECT_EQ(properties.GetPropertyDouble(u"absent", 2.5), 2.5);
    properties.SetPropertyString(u"empty", u"");
    // An empty text is no number, so the default is returned as for an absent property.
    EXPECT_EQ(properties.GetPropertyInt(u"empty", 5), 5);
    char16_t buffer[4] = {};
    // Without a buffer the answer is the length needed: 1.000000 has 8 characters, the end mark
    // not counted.
    EXPECT_EQ(properties.GetPropertyString(u"d", nullptr, u"default", 0), 8);
    // Four places hold three characters and the end mark, so the default is cut to def.
    EXPECT_EQ(properties.GetPropertyString(u"absent", buffer, u"default", 4), 3);
    EXPECT_EQ(CQuvStringW(buffer), u"def");
    // Neither a value nor a default: the answer is 0 and the buffer keeps its former text.
    EXPECT_EQ(properties.GetPropertyString(u"absent", buffer, nullptr, 4), 0);
    EXPECT_EQ(CQuvStringW(buffer), u"def");
    // Without a project, writing and saving fail, and reading gives the caller's default.
    CPEPropertyWrapper none(nullptr);
    EXPECT_FALSE(none.SetPropertyInt(u"i", 1) || none.Save());
    EXPECT_EQ(none.GetPropertyInt(u"i", 3), 3);
}

}  // namespace
