// The photos and texts of a page: listing, filling, checking, replacing.

#include "Kv4Prj/framework/access.h"
#include "testing/plain_book.h"

using namespace ProjectEngine;

namespace {

// Builds a book with one page from a short description and keeps both alive for the test.
class PageContent : public testing::Test {
protected:
    // The pointer returned is owned by the fixture and is good until pageOf is called again or the
    // test ends.
    IKv4BookPage* pageOf(const std::string& objects, const char* name = "Page1") {
        book = files.bookOf("@page(" + std::string(name) + ", " + objects + ")");
        page = adopt(book->QueryBookPage(0));
        return page;
    }
    // Joins the names with single spaces, so one comparison checks the number, the names and the
    // order of the objects.
    static std::string namesOf(const KvObjectList& objects) {
        std::string names;
        for (IKvPrjObjBase* object : objects)
            names += (names.empty() ? "" : " ") + std::string(object->GetPeObj()->GetIdentifier());
        return names;
    }

    // Members are destroyed from the last to the first: the page goes before its book, and the
    // book before the files it was made from.
    const PlainBook files;
    CKVAutoPtr<IKv4BookPrj> book;
    CKVAutoPtr<IKv4BookPage> page;
};

// The five photos are the single cell, a and b of the group, and the frame and x inside the parent
// sp. The frame's own image and innerfr are not counted again, and the empty sp is no photo. The
// title makes it six with texts.
TEST_F(PageContent, ListsEachPhotoCellOnce) {
    pageOf(R"(@paper() @text(title, 0) @cell(0, 0, 9, 9) @empty(sp, 0, 0, 9, 9)
        @parent(sp, objt{ name{fr} @at(0, 0) subs{ @parts(, 9, 9) @child(image, 0, 9, 9) @child(innerfr, 0, 9, 9) } }
                    @child(x, 0, 9, 9))
        @parent(group, @child(a, 0, 9, 9) @child(b, 0, 9, 9)))");
    HeldObjects photos, withTexts, texts, all;
    EXPECT_EQ(page->QueryUserImgObjs(photos), 5);
    EXPECT_EQ(namesOf(photos), "fr a b fr x") << "those of a plain object come last";
    EXPECT_EQ(page->QueryImgTxtObjs(withTexts), 6);
    EXPECT_EQ(page->QueryTxtObjs(texts), 1);
    EXPECT_EQ(page->QueryTxtObjs(texts), 1) << "it appends, and answers what it added";
    EXPECT_EQ(texts.size(), 2u);
    EXPECT_EQ(page->QueryLowQualityImgObjs(texts), 2) << "no warnings";
    page->QueryAllObjs(all);
    EXPECT_EQ(namesOf(all), "title fr sp sp group bgSpread");
    EXPECT_EQ(book->GetUserImgObjCount(), 5);
}

// Three cells get two photos, so the last one keeps its placeholder. That tells apart the number
// of cells, which copying goes by, and the number of photos shown.
TEST_F(PageContent, TakesPhotosInOrder) {
    pageOf("@cell(0, 0, 9, 9) @cell(0, 0, 9, 9) @cell(0, 0, 9, 9)");
    const CQuvStringW photo = files.photo("a.jpg");
    EXPECT_TRUE(page->IsPageEmpty());
    EXPECT_EQ(KVPRJ::FillKvPageImgs(page, std::vector<CQuvStringW>{}), 0);
    EXPECT_EQ(KVPRJ::FillKvPageImgs(page, std::vector{photo, photo}), 1);
    EXPECT_FALSE(page->IsPageEmpty());
    std::vector<CQuvStringW> shown;
    EXPECT_EQ(page->GetUserImgFiles(shown), 2) << "the placeholder is no photo";

    // The copy is taken before the cells are changed, so it serves as the state to compare with
    // and to return to.
    const auto source = cloneOf(*page);
    EXPECT_TRUE(KVPRJ::EqualKvPrjPage(page, source));
    HeldObjects cells;
    page->QueryUserImgObjs(cells);
    // The third cell is overwritten too. As two files are listed after copying, its placeholder
    // must have come back as well.
    for (IKvPrjObjBase* cell : cells) cell->SetLayerFileName(u"/other.jpg");
    EXPECT_FALSE(KVPRJ::EqualKvPrjPage(page, source));
    EXPECT_EQ(page->CopyImgAndText(source), 1);
    // It still holds the two files from the first call.
    shown.clear();
    page->GetUserImgFiles(shown);
    EXPECT_EQ(shown, (std::vector{photo, photo}));
    // Leaves two cells against three in the source. The null source is tried in the same sum.
    page->RemoveObjInFg(0);
    EXPECT_EQ(page->CopyImgAndText(source) + page->CopyImgAndText(nullptr), 0) << "not as many cells";
}

// Writing comes first and clearing second, so the page must also become empty again. Text and
// edited mark change together; the test does not say which of them decides.
TEST_F(PageContent, IsNotEmptyWhereTheUserHasWritten) {
    pageOf("@cell(0, 0, 9, 9) @text(caption, 0)");
    HeldObjects texts;
    ASSERT_EQ(page->QueryTxtObjs(texts), 1);
    auto* const caption = as<IKvPrjObjText>(texts[0]);
    for (const bool written : {true, false}) {
        ASSERT_TRUE(caption->SetText(written ? u"For Grandma" : u""));
        caption->SetTextEdited(written);
        EXPECT_EQ(page->IsPageEmpty(), !written);
    }
}

// The page is 8 units and 2400 pixels wide, so the 0.25 asked for is 75 pixels. A cell 600 wide is
// therefore fine with its left side from 75 to 1725; the last case, 1726, is one pixel too far.
TEST_F(PageContent, IsSafeInsideTheMargin) {
    pageOf("@cell(0, 0, 600, 400)");
    setPaper(*page, paperOf(8, 8));
    const auto cell = adopt(page->QueryFgObj(0));
    const struct {
        const char* why;
        double left;
        int32_t safe;
    } cases[] = {{"on the margin", 75, 1},
                 {"beyond it", 74, 0},
                 {"across the edge", -100, 0},
                 {"outside the page", -700, 1},
                 {"at the other edge", 2400 - 600 - 74, 0}};
    for (const auto& c : cases) {
        // Turns a left edge into the offset of the centre from the middle of the page, as a share
        // of 2400: 75 gives (75 + 300 - 1200) / 2400 = -0.34375.
        CPETransInfoHelper::MakeObjCenterAt(*cell, {(c.left + 300 - 1200) / 2400, 0});
        EXPECT_EQ(KVPRJ::IsObjRectSafeForOderInPage(page, cell, 0.25), c.safe) << c.why;
    }
    // The cell is still where the last case found it unsafe, so the new answer is due to the
    // hiding alone.
    cell->SetVisible(0);
    EXPECT_EQ(KVPRJ::IsObjRectSafeForOderInPage(page, cell, 0.25), 1) << "nobody sees it";
}

// The same objects are asked for in several roles, and each role brings its own order and numbers.
// The upper-case NAME01 must be found like name02.
TEST_F(PageContent, OfAGraduationBookIsFoundByItsRole) {
    pageOf("@text(name02, 0) @text(NAME01, 0) @text(desc, 0) @cell(0, 0, 9, 9) @empty(fr7, 0, 0, 9, 9)",
           "Pageclassgradpic_2");
    EXPECT_TRUE(page->IsClass() && page->IsClassgradpic() && page->IsInner() && !page->IsClasspic());
    // A result of -1 means that the object has no ObjIdx. The numbers are read right after each
    // query because a later one can change them: the plain cell has -1 as a teacher's picture and
    // 0 as a normal one.
    const auto numbers = [](const KvObjectList& objects) {
        std::string all;
        for (IKvPrjObjBase* object : objects) all += std::to_string(object->GetPropInt(u"ObjIdx", -1)) + " ";
        return all;
    };
    HeldObjects names, teachers, photos, described;
    EXPECT_EQ(page->GetStudentNameObj(names), 2);
    EXPECT_EQ(namesOf(names) + " " + numbers(names), "NAME01 name02 -1 -1 ") << "from the top, without a number";
    EXPECT_EQ(page->GetTeacherNameObj(teachers), 2);
    EXPECT_EQ(namesOf(teachers) + " " + numbers(teachers), "name02 NAME01 2 1 ");
    EXPECT_EQ(page->GetTeacherPicObj(photos), 2);
    EXPECT_EQ(numbers(photos), "-1 7 ");
    // Empties the list for the next query, which would otherwise add to the two pictures already
    // in it.
    SAFE_KV_RELEASE_VEC(photos);
    EXPECT_EQ(page->GetNomalPicObj(photos), 2);
    EXPECT_EQ(numbers(photos), "0 7 ");
    EXPECT_EQ(page->GetNomalPicDescObj(described), 1);
    EXPECT_EQ(numbers(described), "0 ");
}

// Two ways to a new frame, from a paper object and from an image file, must both end up where the
// old one was, to within a pixel.
TEST_F(PageContent, GetsNewFramesInTheShapeOfTheOld) {
    pageOf("@cell(300, 200, 600, 400)");
    setPaper(*page, paperOf(8, 8));
    const CQuvStringW photo = files.photo("a.jpg");
    const auto old = adopt(page->QueryFgObj(0));
    old->SetLayerFileName(photo);
    turnAboutCenter(*old, 30);
    // Measured after the turn, so the new frames have to match the turned cell.
    const tagDRECT wanted = rectOf(*old);
    const auto paper = adopt(CreateKv4PrjObj(adopt(CKv4PrjFactory::GetInst()->CreateBackgroundObj()), false));
    const auto fromPaper = wrapOuter(adopt(KVPRJ::InitNewFrObjFromPaper(old, paper)));
    const auto fromOld = wrapOuter(adopt(CKv4PrjFactory::GetInst()->CreateGeneralKvFrameObjFromImgFile(photo)));
    ASSERT_TRUE(fromPaper && fromOld);
    page->InsertObjInFg(-1, fromOld);
    EXPECT_EQ(KVPRJ::InitNewFrObjFromOld(fromOld, old), 1);
    EXPECT_TRUE(isAbout(rectOf(*fromOld), wanted, 1));
    EXPECT_EQ(layerFileOf(*fromOld), photo);
    // The background object is no frame to copy from, so the answer is 0.
    EXPECT_EQ(KVPRJ::InitNewFrObjFromOld(fromOld, paper), 0);
    page->InsertObjInFg(-1, fromPaper);
    EXPECT_TRUE(isAbout(rectOf(*fromPaper), wanted, 1));
    EXPECT_FALSE(fromPaper->GetPropString(u"BasicFrameInfo").IsEmpty());
}

TEST_F(PageContent, CanBeMarkedAsTemporary) {
    pageOf("@cell(0, 0, 9, 9)");
    // The wrapper is released at the end of this statement; the bare pointer stays usable because
    // the page still holds the document object.
    IObject* object = adopt(page->QueryFgObj(0))->GetPeObj();
    EXPECT_FALSE(KVPRJ::IsTmpPeObj(object) || KVPRJ::IsTmpPeObj(nullptr));
    // Marking twice must not add the prefix twice.
    for (int i = 0; i < 2; ++i) KVPRJ::Change2TmpPeObj(object);
    EXPECT_STREQ(object->GetIdentifier(), "tmp-fr");
    EXPECT_TRUE(KVPRJ::IsTmpPeObj(object));
}

// Writes down the calls in the order they come, with the number of zoomed objects, so that one
// string shows what was heard and when.
struct Listener final : IProjectViewObserver {
    std::string heard;
    void PrjView_PageEdited(IKv4PrjPage*) override { heard += "edited "; }
    void PrjView_PeObjZoomed(const Objects& objects) override {
        heard += "zoomed" + std::to_string(objects.size()) + " ";
    }
    void PrjView_PostUndo() override { heard += "undo "; }
};

struct View final : IDesignPrjView {
    std::vector<IProjectViewObserver*> observers;
    void GetObservers(std::vector<IProjectViewObserver*>& all, int32_t) override { all = observers; }
};

// Null pages and objects must not reach the observers, and a helper without a view must do
// nothing. Both listeners have to hear the same.
TEST_F(PageContent, TellsTheViewsObservers) {
    pageOf("@cell(0, 0, 9, 9)");
    Listener first, second;
    View view;
    view.observers = {&first, &second};
    CNotifyObserverHelp help(&view), nobody(nullptr);
    help.PageEdited(page);
    help.PageEdited(nullptr);
    help.PeObjsZoomChanged(page->GetForegroundObj());
    help.PeObjsZoomChanged(static_cast<IObject*>(nullptr));
    help.PostUndo();
    nobody.PostUndo();
    EXPECT_EQ(first.heard, "edited zoomed1 undo ");
    EXPECT_EQ(second.heard, first.heard);
}

// Where the page has its own size, higher than wide means portrait, and a square does not count.
// Under hlyt and vlyt the layout decides against the shape: 200 by 300 is not portrait, 300 by 200
// is. A project without pages answers 0 to both.
TEST(ProjectHelpers, FollowTheFirstPage) {
    const PlainBook files;
    const struct {
        std::string pages;
        int32_t portrait, vertical;
    } cases[] = {
        {"page{ sclm{#0} size{@xy(200, 300)} }", 1, 0},
        {"page{ sclm{#0} size{@xy(300, 300)} }", 0, 1},
        {"page{ sclm{#1} hlyt{lipg{size{@xy(200, 300)}}} }", 0, 1},
        {"page{ sclm{#2} vlyt{lipg{size{@xy(300, 200)}}} }", 1, 0},
        {"", 0, 0},
    };
    for (const auto& c : cases) {
        const auto project = files.rawProject(c.pages);
        EXPECT_EQ(std::pair(project->IsPortrait(), project->IsArrangementVertical()), std::pair(c.portrait, c.vertical))
            << c.pages;
        // An orientation of 1 outweighs what the pages suggest, so the arrangement is not vertical
        // in all five cases.
        project->SetPropInt(u"orientation", 1);
        EXPECT_EQ(project->IsArrangementVertical(), 0);
    }
    const auto book = files.theme(BookBinding::Butterfly);
    // The expected results are n / 2 + 1 in whole numbers: 20 gives 11 and 101 gives 51. The plain
    // theme answers 0 instead.
    int32_t min = 20, max = 101;
    EXPECT_EQ(book->CalMinMaxPages(min, max), 1);
    EXPECT_EQ(std::pair(min, max), std::pair(11, 51));
    EXPECT_EQ(files.theme()->CalMinMaxPages(min, max), 0);
    EXPECT_EQ(book->GetProjectVersion(), 2);
    book->SetPropInt(u"isoldversion", 1);
    EXPECT_EQ(book->GetProjectVersion(), 1);
}

}  // namespace
