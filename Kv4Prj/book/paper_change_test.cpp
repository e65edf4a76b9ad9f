// What stays where when a page gets another paper.

#include "testing/plain_book.h"

using namespace ProjectEngine;

namespace {

// Starts from a scaled page whose cell has one design for a square sheet and one for a ratio of
// 1.5, and then changes the paper under it.
class PaperChange : public testing::Test {
protected:
    // At 300 pixels a unit and 8 units high, so that the ratio is a width in eighths.
    void setRatio(double ratio) { setPaper(*page, paperOf(8 * ratio, 8)); }
    // On top of the foreground.
    CKVAutoPtr<IKvPrjObjBase> addUserObject() {
        auto object = adopt(CreateKv4PrjObj(adopt(CKv4PrjFactory::CreateImgObj()), false));
        EXPECT_TRUE(page->InsertObjInFg(-1, object));
        // Gives the object 600 by 400 pixels around its origin, the width that later checks count
        // on.
        CPETransInfoHelper::SetCellRectKeepMask(*object, {-300, -200, 300, 200});
        return object;
    }
    static double offsetOf(IKvPrjObjBase& object) { return placementOf(object).dx; }

    const PlainBook files;
    CKVAutoPtr<IKv4BookPrj> book =
        files.bookOf("@scaledPage(Page1, @scaledPaper() @scaledCell(-600, 1000, -900, 1600, 1500))");
    CKVAutoPtr<IKv4PrjPage> page = adopt(book->QueryKvPage(0));
};

// At ratio 1 the middle is 1200, the cell's centre 1200 - 600 = 600 and its width 1000, hence 100
// to 1100. At 1.5 it is 1800 - 900 = 900 and 1600 wide, hence 100 to 1700. Going round twice shows
// that changes do not add up.
TEST_F(PaperChange, LetsTemplateObjectsFollowTheirDesignSizes) {
    IObject* cell = objectNamed(book, "fr");
    for (int round = 0; round < 2; ++round) {
        setRatio(1);
        EXPECT_TRUE(isAbout(rectOf(cell), {100, 450, 1100, 1950}, 1)) << "round " << round;
        setRatio(1.5);
        EXPECT_TRUE(isAbout(rectOf(cell), {100, 450, 1700, 1950}, 1)) << "round " << round;
    }
    // Offset and width both lie midway: 1500 - 750 = 750 and 1300 wide, hence 100 to 1400.
    setRatio(1.25);
    EXPECT_TRUE(isAbout(rectOf(cell), {100, 450, 1400, 1950}, 1)) << "halfway between the designs";
}

TEST_F(PaperChange, MovesUserObjectsOnlyThroughShapesThatTheyHaveMet) {
    setRatio(1);
    const auto object = addUserObject();
    place(*object, {.dx = -0.2}, tagTransInfo::kDx);
    setRatio(1.5);
    EXPECT_NEAR(offsetOf(*object), -0.2, 1e-6) << "a new shape: it stays";
    place(*object, {.dx = 0.3}, tagTransInfo::kDx);
    setRatio(1);
    EXPECT_NEAR(offsetOf(*object), -0.2, 1e-3) << "back to a shape where it was placed";

    setRatio(1.2);
    const double between = offsetOf(*object);
    // 1.2 is two fifths of the way from 1 to 1.5, and -0.2 + 0.4 * 0.5 = 0.
    EXPECT_NEAR(between, 0, 0.01) << "between two shapes that it knows";
    setRatio(2);
    // Outside the known range nothing is extrapolated, and the object stays where it was last.
    EXPECT_NEAR(offsetOf(*object), between, 1e-6) << "beyond them";
}

TEST_F(PaperChange, BringsBackWhatFellOffThePage) {
    setRatio(1);
    const auto right = addUserObject(), left = addUserObject();
    // Far enough to leave the page on either side.
    place(*right, {.dx = 3}, tagTransInfo::kDx);
    place(*left, {.dx = -3}, tagTransInfo::kDx);
    setPaper(*page, paperOf(12, 8, 0.125));
    const __tag_rect cut = page->GetForegroundRect();
    EXPECT_NEAR(rectOf(*right).left, cut.right - 200, 1) << "200 pixels of it";
    EXPECT_NEAR(rectOf(*left).right, cut.left + 200, 1);
    EXPECT_NEAR(rectOf(*right).right - rectOf(*right).left, 600, 1);
}

// A hidden object stays off the page, whose width is 3600 at this ratio, and gets no record of the
// shapes it has met.
TEST_F(PaperChange, LeavesHiddenObjectsAlone) {
    setRatio(1.5);
    const auto object = addUserObject();
    object->SetVisible(0);
    place(*object, {.dx = 3}, tagTransInfo::kDx);
    setRatio(1);
    setRatio(1.5);
    EXPECT_GT(rectOf(*object).left, 3600);
    EXPECT_EQ(object->GetPropDouble(u"minppratio", 0), 0);
}

TEST_F(PaperChange, KeepsThePartOfABackgroundThatTheUserChose) {
    const CQuvStringW photo = files.photo("background.png");
    setRatio(1.5);
    ASSERT_TRUE(KVPRJ::SetBackground4KVPage(page, nullptr, photo, nullptr));
    ILayer* picture = PH::GetLayer(objectOf(adopt(page->QueryBgSpreadObj())));
    const tagTransInfo whole = placementOf(picture);
    zoom(picture, 1.5);
    const tagTransInfo chosen = placementOf(picture);
    // Setting the same ratio must not count as a change, or the user's zoom would be lost.
    setRatio(1.5);
    EXPECT_TRUE(PH::operator==(placementOf(picture), chosen)) << "the same paper once more";
    setRatio(1.25);
    setRatio(1.5);
    EXPECT_TRUE(PH::operator==(placementOf(picture), whole)) << "another shape: it must cover that";
}

// The same over a flat document page.
TEST_F(PaperChange, KeepsObjectsOfAFlatPage) {
    const auto raw = files.rawProject("@scaledPage(Page1, @scaledCell(0, 1000, 0, 1600, 1500))");
    IPage* flat = PH::GetSubPage(raw->GetPePrj(), 0);
    IObject* cell = PH::GetSub(flat, 0);
    tagPaperInfo_v2 paper;
    PH::InitPaperInfo(3600, 2400, paper);
    {
        const PH::CPrePostSetPaperOld keeper(flat, paper);
        flat->SetPaperInfo(&paper);
    }
    // The page is 3600 wide and the cell sits in its middle: 1800 - 500 to 1800 + 500, with the
    // 1000 of the square design instead of 1600.
    EXPECT_TRUE(isAbout(rectOf(cell), {1300, 450, 2300, 1950}, 1)) << "no shape known: it gets its old width back";
}

}  // namespace
