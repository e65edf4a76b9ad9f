// The cells that the algorithms give to photos.

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <random>

#include "Kv4Prj/layout/cells/repack.h"
#include "Kv4Prj/layout/cells/shared.h"
#include "Kv4Prj/layout/cells/slicing.h"
#include "Kv4Prj/layout/manager.h"
#include "foundation/string_tools.h"
#include "platform/rand48.h"
#include "platform/text.h"

using namespace ZP2;

namespace {

// One seed for every layout, so that what is drawn by chance comes out alike and can be held
// against written numbers.
uint32_t one() { return 1; }
// The count runs on through the whole process and is not reset between tests. Each seed is a new
// one, but which seeds a test gets depends on how many were taken before it.
uint32_t counting() {
    static uint32_t seed = 0;
    return ++seed;
}

// Tests take these from the front, so their order is part of the reference cells. The first and
// the last have the same shape.
constexpr tagDSIZE kPhotos[] = {{1500, 1000}, {1000, 1500}, {1000, 1000}, {1600, 900}, {900, 1600}, {1500, 1000}};

// One request with defaults for everything but the identifier and the photos, so that a test names
// only what it is about. `cells` looks the algorithm up itself, so other look-ups between two
// calls do no harm.
struct Layout {
    const char16_t* id;
    std::vector<tagDSIZE> photos;
    bool fitOut = true;
    tagDSIZE page = {1000, 800};
    double gap = -1;  // the usual one
    tagDSIZE frame = {};
    bool basic = true;

    std::vector<tagDRECT> cells(int32_t* done = nullptr, int32_t spare = 0) const {
        IBaseLayout* algorithm = KVSMART::GetLayoutPtr(id);
        std::vector<_tagTSize> sizes;
        for (const tagDSIZE& photo : photos) sizes.push_back({.width = photo.cx, .height = photo.cy});
        const auto count = static_cast<int32_t>(sizes.size());
        const double space = gap < 0 ? KVSMART::GetCellsGap(count) : gap;
        algorithm->SetParamPageSize({.width = page.cx, .height = page.cy});
        algorithm->SetParamVecPicSize(sizes.data(), count);
        algorithm->SetParamCellSpace(space, space);
        const _tagTSize room = {.width = frame.cx, .height = frame.cy};
        // Frame, order and fit are sent even when they are the defaults. The algorithms keep their
        // parameters, and a frame from an earlier request would otherwise act on this one.
        algorithm->Reserve(kSetFrameSize, reinterpret_cast<intptr_t>(&room));
        algorithm->Reserve(kSetBasicLayout, basic);
        LayoutRequest request = {fitOut, 0};
        algorithm->Reserve(kSetFitOut, reinterpret_cast<intptr_t>(&request));
        // The cells go in zeroed, so a refused request, which writes none of them, comes back as
        // rects of zeros. The test of refusals relies on that.
        std::vector<_tagTCELL> cells(count + spare);
        int32_t unused = 0;
        const int32_t result = algorithm->GetLayout(cells.data(), count + spare, unused);
        if (done) *done = result;
        std::vector<tagDRECT> rects;
        for (const _tagTCELL& cell : cells) rects.push_back(rectOf(cell));
        return rects;
    }
};

void expectCells(const std::vector<tagDRECT>& cells, const std::vector<tagDRECT>& expected, double within = 0.1) {
    // Different counts end the comparison here, before the loop could index past the shorter list.
    ASSERT_EQ(cells.size(), expected.size());
    for (size_t i = 0; i < cells.size(); ++i)
        for (double tagDRECT::*edge : {&tagDRECT::left, &tagDRECT::top, &tagDRECT::right, &tagDRECT::bottom})
            EXPECT_NEAR(cells[i].*edge, expected[i].*edge, within) << "cell " << i;
}

std::vector<CQuvStringW> everyLayout() {
    // Identifiers are collected, not pointers: each look-up points the one shared object
    // elsewhere, so all kept pointers would speak for the last algorithm.
    std::vector<CQuvStringW> ids;
    for (int32_t index = 0; index < KVSMART::GetLayoutCount(); ++index)
        ids.push_back(toUtf16(KVSMART::GetLayoutPtr(index)->GetID()).c_str());
    return ids;
}

// Starts each test with the constant seed. A test that wants variety switches to `counting`
// itself, and the destructor takes either source away again, so that it does not reach into later
// tests.
struct Cells : testing::Test {
    Cells() { Rand48::setSeedSource(one); }
    ~Cells() override { Rand48::setSeedSource(nullptr); }
};

}  // namespace

// These numbers hold only for seed 1 and the usual gap. In the first case that gap is 0.026, or
// 20.8 of the page's height of 800: the cells end at 535.4 and begin at 556.2, and half of it,
// 10.4, stays free above and below them.
TEST_F(Cells, AreTheReferenceCells) {
    const struct {
        const char16_t* id;
        size_t photos;
        bool fitOut;
        std::vector<tagDRECT> cells;
    } cases[] = {
        {kGridLayoutId, 2, true, {{325.0, 556.2, 675.0, 789.6}, {325.0, 10.4, 675.0, 535.4}}},
        {kGridLayoutId,
         6,
         true,
         {{4.0, 554.3, 364.7, 794.7},
          {4.0, 5.3, 364.7, 546.3},
          {372.7, 171.4, 996.0, 794.7},
          {372.7, 5.3, 653.8, 163.4},
          {661.8, 5.3, 750.8, 163.4},
          {758.8, 5.3, 996.0, 163.4}}},
        {kWindmillLayoutId,
         3,
         true,
         {{574.4, 144.6, 937.8, 386.9}, {270.5, 357.5, 556.8, 786.8}, {62.2, 13.2, 388.9, 339.9}}},
        {kWindmillLayoutId,
         4,
         false,
         {{707.0, 310.5, 960.0, 479.2},
          {492.9, 460.5, 692.6, 760.0},
          {314.4, 217.9, 542.6, 446.1},
          {557.0, 195.1, 736.5, 296.1}}},
        {kRandomLayoutId,
         3,
         true,
         {{13.2, 283.4, 712.6, 749.7}, {730.2, 283.4, 986.8, 668.3}, {730.2, 50.3, 945.7, 265.8}}},
    };
    for (const auto& [id, photos, fitOut, cells] : cases) {
        SCOPED_TRACE(testing::Message() << KVSMART::GetLayoutPtr(id)->GetVersion() << " " << photos);
        expectCells(Layout{.id = id, .photos = {kPhotos, kPhotos + photos}, .fitOut = fitOut}.cells(), cells);
    }
    // The gap lies between neighbours, and half of it around them all.
    expectCells(
        Layout{.id = kGridLayoutId, .photos = {kPhotos[0], kPhotos[1], kPhotos[0]}, .page = {1000, 750}, .gap = 0.026}
            .cells(),
        {{180.9, 314.8, 819.1, 740.25}, {180.9, 9.75, 371.3, 295.3}, {390.8, 9.75, 819.1, 295.3}});
}

TEST_F(Cells, OfOnePhotoFillThePageOrStandInACorner) {
    for (const char16_t* id : {kRandomLayoutId, kWindmillLayoutId}) {
        Layout layout = {.id = id, .photos = {{10, 10}}, .page = {300, 200}, .gap = 0.026};
        expectCells(layout.cells(), {{52.6, 2.6, 247.4, 197.4}}, 0.001);
        layout.fitOut = false;
        // The corner and the size are drawn, so each of the twenty rounds needs another seed.
        Rand48::setSeedSource(counting);
        for (int draw = 0; draw < 20; ++draw) {
            const tagDRECT cell = layout.cells()[0];
            // One photo in a corner takes 0.53 to 0.73 of the page's shorter side, 200, less the
            // gap of 0.026 * 200 = 5.2: from 106 - 5.2 = 100.8 to 146 - 5.2 = 140.8.
            EXPECT_GE(cell.right - cell.left, 100.8);
            EXPECT_LE(cell.right - cell.left, 140.8);
            // The margin is 0.05 of the shorter side, here 10. The smaller distance is taken
            // because the cell may stand at either edge.
            EXPECT_NEAR(std::min(cell.left, 300 - cell.right), 10, 0.001);
            EXPECT_NEAR(std::min(cell.top, 200 - cell.bottom), 10, 0.001);
        }
    }
}

TEST_F(Cells, OfPanoramasStayOnThePage) {
    // The fixture's constant seed still holds here, and the written cells need it. The switch to
    // `counting` must stay below.
    expectCells(Layout{.id = kRandomLayoutId, .photos = {{1500, 1000}, {1000, 3000}, {1500, 1000}}}.cells(),
                {{253.4, 137.7, 559.9, 342.0}, {573.2, 355.3, 718.5, 791.2}, {573.2, 8.8, 746.6, 124.4}});
    Rand48::setSeedSource(counting);
    // A fixed start gives the same photos in every run, so a reported draw can be looked at again.
    std::mt19937 random(1);
    for (int draw = 0; draw < 2000; ++draw) {
        const char16_t* id = draw % 2 ? kRandomLayoutId : kWindmillLayoutId;
        Layout layout = {.id = id, .photos = {}, .fitOut = draw % 3 != 0};
        // The number of photos, 1 to 7, is drawn once, before the loop. The shapes then range from
        // 1:5 to 5:1, long enough to push cells off the page.
        for (size_t count = 1 + random() % 7; layout.photos.size() < count;)
            layout.photos.push_back(tagDSIZE{double(1 + random() % 5), double(1 + random() % 5)});
        // The bound is wider than the 0.01 that `write` in collage.cpp tolerates before it scales
        // an arrangement back onto the page.
        for (const tagDRECT& cell : layout.cells())
            ASSERT_TRUE(cell.left > -0.02 && cell.top > -0.02 && cell.right < 1000.02 && cell.bottom < 800.02) << draw;
    }
}

TEST_F(Cells, KeepThePhotosShapesAndDoNotOverlap) {
    Rand48::setSeedSource(counting);
    std::mt19937 random(1);
    const auto any = [&](const auto& values) { return values[random() % std::size(values)]; };
    constexpr tagDSIZE kPages[] = {{1000, 800}, {2400, 2400}, {2400, 3000}, {4800, 2400}};
    constexpr tagDSIZE kShapes[] = {{9, 16}, {2, 3}, {3, 4}, {1, 1}, {4, 3}, {3, 2}, {16, 9}};
    for (const CQuvStringW& id : everyLayout()) {
        // The most is read at once and no pointer kept, since `Layout::cells` looks the algorithm
        // up again for each draw.
        const int32_t most = KVSMART::GetLayoutPtr(id)->GetMaxSupportCellNum();
        for (int draw = 0; draw < 2000; ++draw) {
            Layout layout = {.id = id, .photos = {}, .fitOut = draw % 2 == 0, .page = any(kPages)};
            // Goes through all counts from 1 to the most in turn: with a most of 6, draws 0 to 5
            // have 1 to 6 photos, and draw 6 has one again.
            for (int32_t photo = 0; photo <= draw % most; ++photo) layout.photos.push_back(any(kShapes));
            int32_t done = 0;
            const std::vector<tagDRECT> cells = layout.cells(&done);
            ASSERT_EQ(done, 1);
            for (size_t i = 0; i < cells.size(); ++i) {
                const tagDRECT& a = cells[i];
                ASSERT_TRUE(a.left > -0.01 && a.top > -0.01 && a.right < layout.page.cx + 0.01 &&
                            a.bottom < layout.page.cy + 0.01);
                const double shape = layout.photos[i].cx / layout.photos[i].cy;
                // The quotient of both shapes is compared with 1, so the tolerance is relative and
                // as strict for 9:16 as for 16:9.
                ASSERT_NEAR((a.right - a.left) / (a.bottom - a.top) / shape, 1, 1e-4);
                for (size_t j = 0; j < i; ++j) {
                    const tagDRECT& b = cells[j];
                    // Two cells are apart as soon as one of the four directions separates them.
                    // The 0.01 lets neighbours touch, whose edges may differ by rounding.
                    ASSERT_TRUE(a.left > b.right - 0.01 || b.left > a.right - 0.01 || a.top > b.bottom - 0.01 ||
                                b.top > a.bottom - 0.01)
                        << "draw " << draw << ", cells " << i << " and " << j;
                }
            }
        }
    }
}

TEST_F(Cells, LeaveRoomForAFrameAroundThePhoto) {
    for (const CQuvStringW& id : everyLayout()) {
        // The frame is equally wide both ways, because collages take its width and height
        // crosswise, and unequal values would need other sums for them than for the photo's own
        // axes.
        const Layout layout = {.id = id,
                               .photos = {kPhotos[0], kPhotos[1], kPhotos[2], kPhotos[3]},
                               .page = {1000, 750},
                               .gap = 0,
                               .frame = {0.02, 0.02}};
        const std::vector<tagDRECT> cells = layout.cells();
        // The frame takes 0.02 of the shorter side, 750, which is 15. Only what is left of the
        // cell after that has the photo's shape; the whole cell does not.
        for (size_t i = 0; i < cells.size(); ++i)
            EXPECT_NEAR((cells[i].right - cells[i].left - 15) / (cells[i].bottom - cells[i].top - 15),
                        kPhotos[i].cx / kPhotos[i].cy, 0.001)
                << i;
    }
}

TEST_F(Cells, OfTheGridComeInAnyNumber) {
    Rand48::setSeedSource(counting);
    // 36 is the largest number that is taken: `AreRefusedForBadSizes` expects 37 photos to be
    // refused.
    for (const size_t count : {7u, 14u, 36u}) {
        Layout layout = {.id = kGridLayoutId, .photos = {}, .page = {2400, 2400}, .gap = 0.01};
        for (size_t i = 0; i < count; ++i) layout.photos.push_back(kPhotos[i % 6]);
        int32_t done = 0;
        const std::vector<tagDRECT> cells = layout.cells(&done);
        ASSERT_EQ(done, 1) << count;
        for (size_t i = 0; i < count; ++i) {
            // No tolerance here, unlike in the tests above: the gap of 0.01, or 24 on this page,
            // keeps the cells well away from each other.
            ASSERT_TRUE(cells[i].left >= 0 && cells[i].top >= 0 && cells[i].right <= 2400 && cells[i].bottom <= 2400);
            for (size_t j = 0; j < i; ++j)
                ASSERT_TRUE(cells[i].left >= cells[j].right || cells[j].left >= cells[i].right ||
                            cells[i].top >= cells[j].bottom || cells[j].top >= cells[i].bottom);
        }
    }
    // Other orders of the photos are tried, and still each photo has its own cell.
    Layout mixed = {.id = kGridLayoutId, .photos = {{10, 1}, {1, 10}, {1, 1}}, .basic = false};
    // The three shapes are so different that a cell handed to the wrong photo fails at once.
    // Twenty seeds give the orders a chance to differ.
    for (int draw = 0; draw < 20; ++draw) {
        const std::vector<tagDRECT> cells = mixed.cells();
        for (size_t i = 0; i < 3; ++i)
            EXPECT_NEAR((cells[i].right - cells[i].left) / (cells[i].bottom - cells[i].top),
                        mixed.photos[i].cx / mixed.photos[i].cy, 0.01);
    }
}

TEST_F(Cells, AreRefusedForBadSizes) {
    const struct {
        const char* why;
        Layout layout;
    } cases[] = {
        {"no photo", {.id = kGridLayoutId, .photos = {}}},
        {"a page without width", {.id = kGridLayoutId, .photos = {{1, 1}}, .page = {0, 800}}},
        {"a photo without height", {.id = kGridLayoutId, .photos = {{1, 1}, {1, 0}}}},
        {"a line of a photo", {.id = kGridLayoutId, .photos = {{1, 1001}}}},
        {"more photos than any group holds", {.id = kGridLayoutId, .photos = std::vector<tagDSIZE>(37, {1, 1})}},
        {"a page without width", {.id = kRandomLayoutId, .photos = {{1, 1}}, .page = {0, 800}}},
        {"a photo without height", {.id = kWindmillLayoutId, .photos = {{1, 1}, {1, 0}}}},
        {"no photo", {.id = kWindmillLayoutId, .photos = {}}},
    };
    for (const auto& [why, layout] : cases) {
        // Starts at -1, so that the 0 expected below can only come from `GetLayout`.
        int32_t done = -1;
        // Without photos there are no cells to look at, and only the result below tells of the
        // refusal.
        for (const tagDRECT& cell : layout.cells(&done)) EXPECT_EQ(cell.right, 0) << why;
        EXPECT_EQ(done, 0) << why;
    }
}

TEST(LayoutAlgorithms, AreFoundByTheirIdentifiers) {
    const struct {
        const char16_t* id;
        int32_t most, recommended, takesOne, fitsOut;
    } cases[] = {{u"e8b59bd7-fe73-4289-8ed3-defffc651f6b", 6, 3, 0, 0},
                 {kRandomLayoutId, 7, 4, 1, 1},
                 {kWindmillLayoutId, 8, 5, 1, 1}};
    for (int32_t index = 0; index < std::ssize(cases); ++index) {
        // The cases stand in the order of the list, because `index` is also used for the look-up
        // by number.
        const auto& [id, most, recommended, takesOne, fitsOut] = cases[index];
        IBaseLayout* algorithm = KVSMART::GetLayoutPtr(id);
        ASSERT_NE(algorithm, nullptr);
        // This second look-up points the shared object anew. `algorithm` goes on speaking for the
        // same one only because both look-ups name the same algorithm.
        EXPECT_TRUE(CKV4StrTool::EqualI(KVSMART::GetLayoutPtr(index)->GetID(), CQuvStringA(id)));
        EXPECT_EQ(algorithm->GetMaxSupportCellNum(), most);
        EXPECT_EQ(algorithm->GetRecommendCellsNum(), recommended);
        // Both start unacknowledged, so a 1 afterwards shows that the algorithm knows the command,
        // whatever it answers.
        LayoutRequest one = {1, 0}, fit = {1, 0};
        EXPECT_EQ(algorithm->Reserve(kAskPhotoCount, reinterpret_cast<intptr_t>(&one)), takesOne);
        EXPECT_EQ(one.acknowledged, 1);
        // The result is 0 for each algorithm, also where the request is taken. Only `acknowledged`
        // tells whether the fit can be set.
        EXPECT_EQ(algorithm->Reserve(kSetFitOut, reinterpret_cast<intptr_t>(&fit)), 0);
        EXPECT_EQ(fit.acknowledged, fitsOut);
    }
    // Written in other case on purpose: a name is found all the same.
    EXPECT_STREQ(KVSMART::GetLayoutPtrByName(u"kelvansrandom layout")->GetVersion(), "1.0.0.5");
    EXPECT_EQ(KVSMART::GetLayoutPtrByName(u"Kelvans2 Layout"), nullptr);
    EXPECT_EQ(KVSMART::GetLayoutPtrByName(nullptr), nullptr);
    // The first identifier in capitals, but with another last digit. Case does not matter, so it
    // is the digit that makes the look-up fail.
    EXPECT_EQ(KVSMART::GetLayoutPtr(u"E8B59BD7-FE73-4289-8ED3-DEFFFC651F6C"), nullptr);
    EXPECT_EQ(KVSMART::GetLayoutPtr(KVSMART::GetLayoutCount()), nullptr);
    EXPECT_EQ(KVSMART::GetLayoutPtr(-1), nullptr);
    // The gap narrows in steps as photos are added: it is the same for 0 and 2 photos, and no
    // longer shrinks from 6 to 100.
    for (const auto& [photos, gap] : {std::pair(0, 0.026), {2, 0.026}, {3, 0.022}, {5, 0.014}, {6, 0.01}, {100, 0.01}})
        EXPECT_DOUBLE_EQ(KVSMART::GetCellsGap(photos), gap);
}

TEST(LayoutAlgorithms, AreAllInTheList) {
    int32_t defined = 0;
    // Counts the definitions in the sources themselves, so an algorithm that was written but not
    // entered in the list is noticed. The source tree has to be there when the test runs.
    for (const auto& file : std::filesystem::directory_iterator(ZEL_SOURCES "/Kv4Prj/layout/cells")) {
        if (file.path().extension() != ".cpp") continue;
        std::ifstream source(file.path());
        // A definition is recognised by one line that begins with `extern const LayoutKind` and
        // also holds `= {`. One that is indented or broken before the brace would not be counted,
        // and a mere declaration is not.
        for (std::string line; std::getline(source, line);)
            defined += line.starts_with("extern const LayoutKind") && line.find("= {") != line.npos;
    }
    EXPECT_EQ(KVSMART::GetLayoutCount(), defined);
}

TEST(Mirroring, TurnsAGridOver) {
    for (const auto& [id, may] : {std::pair(kGridLayoutId, true), {kWindmillLayoutId, false}}) {
        // Both flags start as the opposite of what is expected, so they pass only if the call sets
        // them.
        bool across = !may, down = !may;
        EXPECT_EQ(_CanFlipLayout(*findLayoutKind(id), across, down), may);
        EXPECT_EQ(std::pair(across, down), std::pair(may, may));
    }
    std::vector<_tagTCELL> cells(3, {.left = 100, .top = 0, .right = 300, .bottom = 50});
    // The first and the last cell are enough, as all three are alike. The last also shows what
    // happens to a cell outside a shorter span.
    const auto expectAll = [&](const tagDRECT& expected) {
        expectCells({rectOf(cells[0]), rectOf(cells[2])}, {expected, expected});
    };
    // Left and right change places: 1000 - 300 = 700 and 1000 - 100 = 900. The cells keep this for
    // the next call.
    _FlipCells(cells, {1000, 800}, true, false);
    expectAll({700, 0, 900, 50});
    // Now the height: 800 - 50 = 750 and 800 - 0 = 800, while the sides stay where the first call
    // put them.
    _FlipCells(cells, {1000, 800}, false, true);
    expectAll({700, 750, 900, 800});
    // Two cells are left as they are. Turned both ways, the first would be back at {100, 0, 300,
    // 50}.
    _FlipCells(std::span(cells).first(2), {1000, 800}, true, true);
    expectAll({700, 750, 900, 800});
}

TEST(Slicing, KnowsAllWaysToCut) {
    const auto texts = [](int32_t photos) {
        std::string all;
        for (const auto& slicing : SMARTLAYOUT::slicingsOf(photos)) all += slicing.text + " ";
        return all;
    };
    // Each photo after the first adds one cut, and each cut goes one of two ways: 2 * 2 = 4 texts
    // for three photos. The order is checked as well, with the first digit changing fastest.
    EXPECT_EQ(texts(3), "00 10 01 11 ");
    EXPECT_EQ(texts(4), "000 100 010 110 001 101 011 111 1(0)0 0(1)1 ");
    // 16 ways without brackets come first, then 8 with them, so index 17 is the second of those.
    // It changes if the order does.
    EXPECT_EQ(SMARTLAYOUT::slicingsOf(5).size(), 24u);
    EXPECT_EQ(SMARTLAYOUT::slicingsOf(5)[17].text, "11(0)0");
    EXPECT_TRUE(texts(6).ends_with(" 1(00)00 1(00)01 0(10)10 0(10)11 1(01)00 1(01)01 0(11)10 0(11)11 "));
    EXPECT_EQ(SMARTLAYOUT::slicingsOf(6).size(), 66u);
    constexpr double kPhotos[] = {1.0, 0.75, 1.0, 1.0, 1.5};
    // Here 1 puts parts side by side and adds their aspects, and 0 stacks them and adds the
    // inverses. The first photo stands beside 0.75 over 1 and beside 1 over 1.5: 1 + 0.4286 + 0.6
    // = 2.0286.
    EXPECT_NEAR(SMARTLAYOUT::slicingsOf(5)[17].aspectOf(kPhotos), 2.0286, 1e-4);
}

TEST(Slicing, ComesAsNearToThePageAsAnyWay) {
    std::mt19937 random(1);
    for (int draw = 0; draw < 5000; ++draw) {
        std::vector<double> photos(1 + random() % 6);
        for (double& photo : photos) photo = (1.0 + random() % 16) / (1.0 + random() % 16);
        const double page = (1.0 + random() % 8) / (1.0 + random() % 8);
        double nearest = 1e9;
        for (const auto& slicing : SMARTLAYOUT::slicingsOf(static_cast<int32_t>(photos.size())))
            nearest = std::min(nearest, std::abs(slicing.aspectOf(photos) - page));
        const double found = std::abs(SMARTLAYOUT::findSlicing(page, photos).aspectOf(photos) - page);
        // `findSlicing` need not be the best once it is within 0.02 of the page's aspect. Beyond
        // that it has to match the nearest of all ways.
        ASSERT_LE(found, std::max(nearest, 0.02)) << draw;
    }
}

TEST(Repacking, KeepsEachCellsPlace) {
    // A rect by its middle and size, so the cases below show directly whether a middle moved.
    const auto around = [](double x, double y, double w, double h) {
        return tagDRECT{x - w / 2, y - h / 2, x + w / 2, y + h / 2};
    };
    // The gap is 0.005 of 1000, so 5. In the first pair both cells widen from 100 to 150; the
    // first keeps its middle, ends at 175, and the second begins at 180, which puts its middle at
    // 255. In the row of three it is the middle cell that stays, from 130 to 280, and its
    // neighbours move out to end at 125 and begin at 285.
    const struct {
        const char* why;
        const char16_t* id;
        double photo, frame;
        std::vector<tagDRECT> before, after;
    } cases[] = {
        {"a pair side by side",
         kWindmillLayoutId,
         1.5,
         0,
         {around(100, 100, 100, 100), around(205, 100, 100, 100)},
         {around(100, 100, 150, 100), around(255, 100, 150, 100)}},
        {"a pair one above the other",
         kWindmillLayoutId,
         1.5,
         0,
         {around(100, 205, 100, 100), around(100, 100, 100, 100)},
         {around(100, 205, 150, 100), around(100, 100, 150, 100)}},
        {"below the middle, in line with its right edge",
         u"affbd501-0538-4050-a55b-bfb17e1b3c07",
         1,
         0.02,
         {around(100, 100, 100, 100), around(100, 185, 60, 60)},
         {around(100, 100, 100, 100), around(120, 185, 60, 60)}},
        {"three in a row",
         kWindmillLayoutId,
         1.5,
         0,
         {around(100, 100, 100, 100), around(205, 100, 100, 100), around(310, 100, 100, 100)},
         {around(50, 100, 150, 100), around(205, 100, 150, 100), around(360, 100, 150, 100)}},
    };
    for (const auto& [why, id, photo, frame, before, after] : cases) {
        SCOPED_TRACE(why);
        // The rects are changed in place, so the case's own list is copied.
        std::vector<tagDRECT> rects = before;
        std::vector<double> degrees(rects.size());
        ASSERT_TRUE(s_AdJustKelvanRandLayoutForFrChange(rects, degrees, std::vector<tagDSIZE>(rects.size(), {photo, 1}),
                                                        {1000, 1000}, {}, {frame, frame}, {0.005, 0.005}, id));
        expectCells(rects, after, 0.001);
    }
    std::vector<tagDRECT> none;
    std::vector<double> degrees;
    // Nothing to repack is answered with false, not with success.
    EXPECT_FALSE(s_AdJustKelvanRandLayoutForFrChange(none, degrees, {}, {1000, 1000}, {}, {}, {}, kRandomLayoutId));
    std::vector<tagDRECT> one = {around(100, 100, 100, 100)};
    EXPECT_FALSE(s_AdJustKelvanRandLayoutForFrChange(one, degrees, {{1, 1}}, {1000, 1000}, {}, {}, {}, kGridLayoutId))
        << "it can be laid out anew";
}

// With frames of no size and photos in their cells' own shapes nothing has to move.
TEST_F(Cells, ThatFitAreRepackedWhereTheyAre) {
    Rand48::setSeedSource(counting);
    for (const char16_t* id : {kRandomLayoutId, kWindmillLayoutId})
        for (size_t count = 1; count <= 7; ++count)
            for (int draw = 0; draw < 50; ++draw) {
                Layout layout = {.id = id, .photos = {}, .gap = 0};
                for (size_t photo = 0; photo < count; ++photo) layout.photos.push_back(kPhotos[photo % 6]);
                const std::vector<tagDRECT> before = layout.cells();
                // A second copy, because repacking writes into the rects it is given.
                std::vector<tagDRECT> after = before;
                std::vector<double> degrees(count);
                // The page must be the default one of `Layout`, from which `before` was laid out.
                // With another, the shares would be taken of the wrong sides.
                s_AdJustKelvanRandLayoutForFrChange(after, degrees, layout.photos, {1000, 800}, {}, {}, {}, id);
                SCOPED_TRACE(testing::Message() << toUtf8(id) << ", " << count << " photos, draw " << draw);
                expectCells(after, before, 0.01);
            }
}
