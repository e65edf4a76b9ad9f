// Geometry against the pixels that the renderer colours.

#include <cmath>
#include <numbers>
#include <random>

#include "document/test_book.h"
#include "testing/plain_book.h"

using namespace ProjectEngine;

namespace {

// Of all that is red.
tagDRECT coloredBox(const Picture& picture) {
    // Starts inside out, so that the first red pixel sets all four sides. A picture without red
    // returns it like this, which matches no real box.
    tagDRECT box{1e9, 1e9, -1e9, -1e9};
    for (int y = 0; y < picture.height; ++y)
        for (int x = 0; x < picture.width; ++x) {
            const uint8_t* pixel = picture.at(x, y);
            // White fails on the second channel and black on the first.
            if (pixel[0] < 100 || pixel[1] > 100) continue;
            // Right and bottom lie past the last pixel: a single one in column 5 gives 5 to 6.
            box = {std::min<double>(box.left, x), std::min<double>(box.top, y), std::max(box.right, x + 1.0),
                   std::max(box.bottom, y + 1.0)};
        }
    return box;
}

TEST(Placement, AgreesWithThePixelsOnEveryKindOfPage) {
    const PlainBook files;
    writePhoto(files.folder / "red.png", plainPicture(16, 16, kRed));
    const __tag_size kPaper{600, 400};
    // The photo lies two objects deep, so its box is right only if the placements of parent and
    // child are combined in the right order.
    const std::string nested = R"(objt{ name{parent} tran{@m(0.9, 0.9, 0.05, 0)} subs{
        objt{ name{child} tran{@m(1, 1, 0, 0)} subs{ @parts(file{@p("red.png")} phtp{#2}, 0.3, 0.2) } } } })";
    const auto project = files.rawProject(R"(
        page{ name{a} sclm{#0} size{@xy(600, 400)} subs{)" +
                                          nested + R"(} }
        page{ name{b} sclm{#1} hlyt{lipg{size{@xy(600, 400)}}} subs{)" +
                                          nested + R"(} }
        page{ name{c} sclm{#2} vlyt{lipg{size{@xy(600, 400)}}} subs{)" +
                                          nested + R"(} })");
    // The fixed seed gives the same placements on every run, so a seed named in a failure can be
    // repeated.
    std::mt19937 random(22);
    const auto between = [&](double low, double high) { return low + (high - low) * random() / double(random.max()); };
    for (int seed = 0; seed < 20; ++seed) {
        // Mode, parent's flip and child's flip change every 1, 3 and 6 seeds, so the first twelve
        // seeds go through all combinations.
        const ScalMode mode = static_cast<ScalMode>(seed % 3);
        IPage* page = PH::GetSubPage(project->GetPePrj(), mode);
        ASSERT_EQ(page->GetScalableMode(), mode);
        tagPaperInfo_v2 paper;
        PH::InitPaperInfo(kPaper, paper);
        ASSERT_TRUE(page->SetPaperInfo(&paper));
        IObject* parent = PH::GetSub(page, 0);
        IObject* child = PH::GetSub(parent, 0);
        // In this mode the one-size is the paper's width, 600, not its height, 400. The same
        // numbers would come out half as large again and could leave the paper; 0.6 turns 0.3
        // units from 180 pixels into 108.
        const double unit = mode == kScaleVertical ? 0.6 : 1;
        ASSERT_TRUE(place(parent, {.dx = between(-0.1, 0.1) * unit,
                                   .dy = between(-0.1, 0.1) * unit,
                                   .rx = unit,
                                   .ry = unit * between(0.7, 1),
                                   .rot = between(0, 6),
                                   .flip = seed / 3 % 2}));
        ASSERT_TRUE(place(child, {.dx = between(-0.1, 0.1),
                                  .dy = between(-0.1, 0.1),
                                  .rx = between(0.5, 1.2),
                                  .ry = between(0.5, 1.2),
                                  .rot = between(0, 6),
                                  .flip = seed / 6 % 2}));

        tagDRECT rect{};
        ASSERT_TRUE(CPETransInfoHelper::CalPeObjDRectInPage(child, rect));
        // The measured box counts from the page's centre, the picture from its corner, so half the
        // paper is added: 300 and 200.
        RT::OffsetRect(rect, kPaper.cx / 2.0, kPaper.cy / 2.0);
        // Drawn at the paper's own size, one pixel is one paper unit. The tolerance of 2 leaves
        // room for blended edges, which the colour test may drop.
        EXPECT_TRUE(isAbout(rect, coloredBox(shown(page, kPaper.cx, kPaper.cy)), 2)) << "seed " << seed;
    }
}

TEST(Placement, TellsWhetherAPhotoIsSharpEnoughForThePaper) {
    const PlainBook files;
    // The mask of 600 x 450 takes a quarter of the page's 2400 x 1800 each way, and has the ratio
    // of the photo below, so the whole photo shows.
    const auto book = files.bookOf(R"(page{ name{Page1} sclm{#0} size{@xy(2400, 1800)} subs{
        objt{ name{fr} tran{@m(1/1800, 1/1800, 0, 0)} subs{ @parts(, 600, 450) } } } })");
    const auto page = adopt(book->QueryKvPage(0));
    setPaper(*page, paperOf(8, 6));
    HeldObjects cells;
    ASSERT_EQ(page->QueryUserImgObjs(cells), 1);
    cells[0]->SetLayerFileName(files.photo("large.jpg", plainPicture(1600, 1200, kRed)));
    const struct {
        // On a paper of 32 x 24 the photo's 1600 x 1200 pixels fill 8 x 6, which is 200 to each
        // unit of paper and still counts as enough. At 40 x 30 only 160 are left.
        double width, height;
        int32_t low;
    } cases[] = {{8, 6, 0}, {32, 24, 0}, {32.1, 24, 1}, {40, 30, 1}, {0.1, 6, 0}};
    for (const auto& c : cases) {
        page->SetPaper(paperOf(c.width, c.height));
        EXPECT_EQ(KVPRJ::IsObjLowQualityImgInPage(page, cells[0]), c.low) << c.width;
    }
}

class Placing : public testing::Test {
protected:
    void SetUp() override { page->SetDisplaySize(1200, 600); }

    // A sheet of 2400 x 1200, shown at half its size.
    const PlainBook files;
    // The photo's mask covers 900 to 1500 by 450 to 750 of the paper, and the boxes expected in
    // the tests below follow from that. The object with the tiles has no mask.
    CKVAutoPtr<IKv4Prj> project = files.rawProject(R"(page{ name{Page1} sclm{#0} size{@xy(2400, 1200)} subs{
        objt{ name{photo} tran{@m(1/1200, 1/1200, 0, 0)} subs{ @parts(, 600, 300) } }
        objt{ name{tiles} tran{@m(1/1200, 1/1200, 0, 0)} subs{ tili{ styl{#1} frsz{@xy(100, 100)} } } } } })");
    // Members are set up in the order they are declared, so the project has to stand above what is
    // borrowed from it here.
    IPage* page = PH::GetSubPage(project->GetPePrj(), 0);
    IObject* photo = PH::GetSub(page, 0);
};

TEST_F(Placing, MeasuresPages) {
    CPETransInfoHelper::tagDSIZE size{};
    EXPECT_EQ(CPETransInfoHelper::GetPageOnesize(page), 1200);
    EXPECT_TRUE(CPETransInfoHelper::GetPePage1Size(page, size));
    // Both sides are divided by the one-size of 1200.
    EXPECT_EQ(std::pair(size.cx, size.cy), std::pair(2.0, 1.0));
    EXPECT_DOUBLE_EQ(CPETransInfoHelper::GetPageZoom(page), 0.5);
    // A null page answers 1, so the result can still be a divisor.
    EXPECT_EQ(CPETransInfoHelper::GetPageOnesize(nullptr), 1);
    EXPECT_FALSE(CPETransInfoHelper::GetPePage1Size(nullptr, size));
}

TEST_F(Placing, PutsObjectsWhereTheyShallBe) {
    using Helper = CPETransInfoHelper;
    // In display units, which are half as large in number as those of the paper: 900, 450 stands
    // for 1800, 900, the centre of the box expected from the first drop. That box is 320 wide, so
    // the usual size is 160 on the display.
    tagDPOINT point{900, 450}, unused{};
    const tagDRECT display{0, 0, 1200, 600};
    // Only the width counts in the form that takes this.
    const __tag_size wide{300, 10};
    // All cases work on one photo, in this order, and each starts from the box that the one before
    // has left. Moving or removing a case changes what the later ones must expect. The 3 in the
    // first is no named FitMode, and so stands for the whole page.
    const struct {
        const char* why;
        std::function<void()> work;
        tagDRECT expected;
    } cases[] = {
        {"the whole page", [&] { Helper::FitoutObjInPage(photo, 3); }, {0, 0, 2400, 1200}},
        {"its right half", [&] { Helper::FitoutObjInPage(photo, kFitRightHalf); }, {1200, 0, 2400, 1200}},
        {"its left half", [&] { Helper::FitoutObjInPage(photo, kFitLeftHalf); }, {0, 0, 1200, 1200}},
        {"a rectangle with the mask's ratio",
         [&] {
             // Counted from the page's centre at 1200, 600, so -600 to 0 becomes 600 to 1200, and
             // -300 to 300 becomes 300 to 900.
             Helper::SetCellRectKeepMask(photo, {-600, -300, 0, 300});
         },
         {600, 300, 1200, 900}},
        {"three quarters of the page", [&] { Helper::FitObjInPage(nullptr, photo, 0.75); }, {450, 150, 1350, 1050}},
        {"a centre",
         [&] {
             // The photo is 900 x 900 by now, which gives 750 to 1650 around 1200.
             Helper::MakeObjCenterAt(photo, {0, 0});
         },
         {750, 150, 1650, 1050}},
        {"an offset",
         [&] {
             Helper::OffsetPEObj(photo, {-100, 100});
         },
         {650, 250, 1550, 1150}},
        {"a drop of the usual size",
         [&] { Helper::MoveObj2Pt(page, photo, point, display, nullptr); },
         {1640, 740, 1960, 1060}},
        {"a drop of some width",
         [&] {
             // The point is set anew because the drop before has rewritten it. At half size, 300,
             // 150 means 600, 300 on the paper, and a width of 300 means 600.
             Helper::MoveObj2Pt(page, photo, point = {300, 150}, display, unused, &wide);
         },
         {300, 0, 900, 600}},
        {"a zoom", [&] { Helper::ZoomPeObj(photo, 0.5); }, {450, 150, 750, 450}},
    };
    for (const auto& c : cases) {
        c.work();
        EXPECT_TRUE(isAbout(rectOf(photo), c.expected, 0.01)) << c.why;
    }
}

TEST_F(Placing, ChangesNothingThatWouldDivideByZero) {
    using Helper = CPETransInfoHelper;
    // Copied while the mask still has its size, so this one can be measured and serves as the
    // intact partner.
    const auto other = adopt(PH::CopyObj(photo));
    page->InsertObject(-1, other);
    // From here on the photo's content has no width or height, which is what the fitting methods
    // would divide by.
    place(PH::GetMask(photo), box({}, {0, 0}), kScales);
    const tagTransInfo before = placementOf(photo);
    tagDPOINT point{};
    Helper::FitObjInPage(page, photo, 1);
    Helper::CopyPEObjFormat(other, photo);
    Helper::MoveObj2Pt(page, photo, point, {0, 0, 1200, 600}, nullptr);
    // Here the object is whole and it is the display that is empty.
    Helper::MoveObj2Pt(page, other, point, {0, 0, 0, 0}, nullptr);
    Helper::SetCellRectKeepMask(photo, {0, 0, 10, 10});
    // A rectangle without width, whose matrix cannot be divided by.
    Helper::SetImgObjRectInOPage(photo, {0, 0, 0, 10});
    // The product is infinite, and SetTransInfo does not let it through.
    zoom(photo, std::numeric_limits<double>::infinity());
    EXPECT_TRUE(PH::operator==(placementOf(photo), before));
    EXPECT_TRUE(isAbout(rectOf(other), {900, 450, 1500, 750}, 0.01));
}

TEST_F(Placing, CoversThePageWithTiles) {
    IObject* tiles = PH::GetSub(page, 1);
    __tag_size size{};
    // One pixel over each edge makes 2402 x 1202, and a half takes 1201 of the width. The page is
    // 2 wide in one-size units, so the halves lie 0.5 to either side. Left and right follow each
    // other to show that the old offset is gone before the new one is set.
    for (const auto& [mode, width, offset] :
         {std::tuple(kFitWholePage, 2402, 0.0), std::tuple(kFitLeftHalf, 1201, -0.5),
          std::tuple(kFitRightHalf, 1201, 0.5)}) {
        EXPECT_TRUE(CPETransInfoHelper::FitoutObjInPage(tiles, mode));
        EXPECT_TRUE(PH::GetLayer(tiles)->GetFrameSize(&size));
        EXPECT_EQ(size, (__tag_size{width, 1202}));
        EXPECT_DOUBLE_EQ(placementOf(tiles).dx, offset);
    }
    // Zooms the frame that the right half has left. The photo has no tiles and is refused.
    EXPECT_TRUE(ZoomTileObj(tiles, 0.5) && !ZoomTileObj(photo, 0.5));
    EXPECT_TRUE(PH::GetLayer(tiles)->GetFrameSize(&size));
    EXPECT_EQ(size, (__tag_size{601, 601}));
}

TEST_F(Placing, KeepsDragsWithinReach) {
    // A margin of 30 on a display of 1200 x 600 leaves 30 to 1170 by 30 to 570. The middle point
    // lies within it, and must come back unchanged with false.
    for (const auto& [at, limited, moved] : {std::tuple(tagPOINT{10, 500}, tagPOINT{30, 500}, true),
                                             std::tuple(tagPOINT{400, 300}, tagPOINT{400, 300}, false),
                                             std::tuple(tagPOINT{5000, 5000}, tagPOINT{1170, 570}, true)}) {
        tagPOINT point = at;
        EXPECT_EQ(CPETransInfoHelper::LimitPeObjMoveByPt(photo, point), moved);
        EXPECT_EQ(point, limited);
    }
}

TEST_F(Placing, IsPutBackWhenAScopeEnds) {
    PH::SetPeLayerFileName(photo, files.photo("a.jpg"), true);
    const tagDRECT before = rectOf(photo);
    {
        // Needs a name: a temporary would put the photo back at once, not at the closing brace.
        const CPETransInfoHelper::CKeepObjTransInfo keeper(photo);
        CPETransInfoHelper::FitoutObjInPage(photo, kFitRightHalf);
        place(PH::GetLayer(photo), {.dx = 5}, kOffsets);
        // Makes sure that the layer has really lost its fit, without which the last check would
        // prove nothing.
        EXPECT_FALSE(PH::GetLayer(photo)->IsFitOut());
    }
    EXPECT_TRUE(isAbout(rectOf(photo), before, 0.01));
    EXPECT_TRUE(PH::GetLayer(photo)->IsFitOut());
}

TEST_F(Placing, CopiesTheFormatOfATurnedObject) {
    const auto other = adopt(PH::CopyObj(photo));
    page->InsertObject(-1, other);
    // Twice the scale of the copy, so the copy must grow by a factor of 2: content 1 wide against
    // 0.5. The turn is 30 degrees, a whole number, which lets the source be set fully upright for
    // measuring.
    place(photo, {.dx = 0.3, .dy = -0.1, .rx = 2.0 / 1200, .ry = 2.0 / 1200, .rot = std::numbers::pi / 6});
    const tagDRECT wanted = rectOf(photo);
    CPETransInfoHelper::CopyPEObjFormat(photo, other);
    EXPECT_TRUE(isAbout(rectOf(other), wanted, 1));
    // Far stricter than the check above, since the source is turned away and back while it is
    // measured.
    EXPECT_TRUE(isAbout(rectOf(photo), wanted, 1e-6)) << "the model stays";
}

TEST_F(Placing, LinesAPhotoUpWithItsMask) {
    // Twice as high as wide, while the mask is twice as wide as high. Covering 600 x 300 takes a
    // photo of 600 x 1200, which leaves 900 to slide up or down.
    PH::SetPeLayerFileName(photo, files.photo("tall.jpg", quartersPicture(30, 60)), true);
    ILayer* layer = PH::GetLayer(photo);
    tagDRECT now{}, window{};
    // Gives the gaps between the photo's and the mask's top edges, then between their bottom
    // edges; 0 means that they meet.
    const auto aligned = [&](uint32_t code) {
        EXPECT_TRUE(PH::AlignLayer2Mask(photo, code));
        layer->GetDRect(&now);
        PH::GetMask(photo)->GetDRect(&window);
        return std::pair(now.top - window.top, now.bottom - window.bottom);
    };
    EXPECT_NEAR(aligned(PH::kAlignCenter | PH::kAlignTop).first, 0, 0.01);
    EXPECT_NEAR(aligned(PH::kAlignBottom).second, 0, 0.01);
    // Refused are a code that names no side, and an object without a mask.
    EXPECT_FALSE(PH::AlignLayer2Mask(photo, 0) || PH::AlignLayer2Mask(PH::GetSub(page, 1), 0x22));
}

TEST_F(Placing, KeepsAPhotoOverItsMask) {
    PH::SetPeLayerFileName(photo, files.photo("a.jpg", quartersPicture(60, 30)), true);
    ILayer* layer = PH::GetLayer(photo);
    layer->SetLimit(false);
    place(layer, {.dx = 900, .dy = 10}, kOffsets);
    CPETransInfoHelper::LimitPeLayerRect(photo);
    // The photo has the mask's ratio and covers it at 600 x 300. Its centre can move 300 sideways
    // before the mask's centre leaves it, so 900 is cut to that, while 10 is well within the 150
    // allowed downwards.
    EXPECT_NEAR(placementOf(layer).dx, 300, 1e-6) << "half the photo's width";
    EXPECT_NEAR(placementOf(layer).dy, 10, 1e-6);
}

TEST_F(Placing, TellsTheHalfAndTheShareOfThePage) {
    // A centre that lies exactly on the middle line does not count as right; one pixel further it
    // does.
    EXPECT_FALSE(PH::IsObjInRight(photo) || PH::IsObjInRight(nullptr)) << "in the middle";
    CPETransInfoHelper::OffsetPEObj(photo, {1, 0});
    EXPECT_TRUE(PH::IsObjInRight(photo));
    // A mask of 600 x 300 on a page of 2400 x 1200 has a quarter of its diagonal, wherever it
    // lies.
    EXPECT_NEAR(GetObjRatioInPage(photo), 0.25, 1e-6);
}

TEST_F(Placing, MakesRoomForTheTextEditor) {
    const auto texts = files.rawProject(R"(page{ name{Page1} sclm{#0} size{@xy(2400, 1200)} subs{
        objt{ name{box} tran{@m(1/1200, 1/1200, 0, 0, 30)}
              subs{ txti{ text{@t("Our summer")} font{@f("DejaVu Sans", 96)} bdtx{#1} wrpw{@i(600)} limh{@i(300)} } } }
        objt{ name{tall} tran{@m(1/1200, 1/1200, 0, 0, 30)}
              subs{ txti{ text{@t("Our summer")} font{@f("DejaVu Sans", 96)} bdtx{#1} wrpw{@i(600)} limh{@i(5000)} } } } } })");
    IPage* sheet = PH::GetSubPage(texts->GetPePrj(), 0);
    sheet->SetDisplaySize(1200, 600);
    __tag_rect box{}, letters{};
    CPETransInfoHelper::GetTextEditingRectNoRotate(PH::GetSub(sheet, 0), box, true);
    // The box of 600 x 300 covers 900 to 1500 by 450 to 750 of the paper, half of that on the
    // display. The editor's border adds 10 at the sides and 7 above and below.
    EXPECT_EQ(box, (__tag_rect{450 - 10, 225 - 7, 750 + 10, 375 + 7})) << "as if it were not turned";

    IObject* tall = PH::GetSub(sheet, 1);
    const tagTransInfo before = placementOf(tall);
    _CalcTextEditingDspRect(tall, letters);
    CPETransInfoHelper::GetTextEditingRectNoRotate(tall, box, true);
    EXPECT_EQ(std::pair(box.left, box.right), std::pair(450 - 10, 750 + 10));
    // A limit of 5000 is kUnboundedText, so the height comes from the letters, plus 7 twice.
    // Rounding may cost 1.
    EXPECT_NEAR(box.bottom - box.top, letters.bottom - letters.top + 14, 1) << "as high as its letters";
    // Measuring must leave no trace in the object's placement.
    EXPECT_TRUE(PH::operator==(placementOf(tall), before));
    CPETransInfoHelper::GetTextEditingRectNoRotate(tall, box, false);
    // Unbounded, the rectangle is that of the letters with 5 on every side.
    EXPECT_EQ(box, (__tag_rect{letters.left - 5, letters.top - 5, letters.right + 5, letters.bottom + 5}));
}

TEST_F(Placing, RepeatsWorkOnEveryDesignOfAPage) {
    struct Work final : IDoInAllPaper {
        explicit Work(IPage* target) : page(target) {}
        bool DoInCurrentPaper() override {
            const __tag_size size = paperSizeOf(*page);
            papers += std::to_string(size.cx) + "x" + std::to_string(size.cy) + " ";
            // False on every run, so that the result of the whole must be false too, although all
            // papers were visited.
            return false;
        }
        IPage* GetTargetPage() override { return page; }
        IPage* page;
        std::string papers;
    };
    const auto scaled = files.rawProject("@scaledPage(Page1, )");
    Work work(PH::GetSubPage(scaled->GetPePrj(), 0));
    tagPaperInfo_v2 paper;
    PH::InitPaperInfo(1000, 500, paper);
    work.page->SetPaperInfo(&paper);
    EXPECT_FALSE(__DoInPageInAllPaper(&work));
    // The page's own paper comes first, then its two designs at the same width of 1000: a square,
    // and one of 3 to 2 whose height of 666.67 is cut off.
    EXPECT_EQ(work.papers, "1000x500 1000x1000 1000x666 ");
    // After the last design the page has its own paper again.
    EXPECT_EQ(paperSizeOf(*work.page), (__tag_size{1000, 500}));
}

}  // namespace
