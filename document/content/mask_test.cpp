/*
 * Draws masks and tiles on a page 200 wide and checks single pixels against the geometry. A mask
 * without an offset is centred at (100, 100), so a width of 100 reaches from x 50 to 150. The
 * tests change a mask or a layer, render again, and compare colours, bounds and whole pictures,
 * some of them after saving and reopening.
 */
#include "document/test_scene.h"

using namespace ProjectEngine;

namespace {

// A red photo under a mask, on a page that is shown pixel for pixel.
class Mask : public Scene {
protected:
    void loadWith(const std::string& mask, const std::string& content = R"(imgi{ file{@p("red.jpg")} })") {
        writePhoto(m_folder / "red.jpg", plainPicture(32, 32, kRed));
        // Its left half lets through.
        writePhoto(m_folder / "half.png", quartersPicture(40, 40, {kWhite, Rgb{}, kWhite, Rgb{}}));
        writePhoto(m_folder / "tile.png", quartersPicture(20, 20));
        loadPage("objt{ @at(0, 0) subs{" + content + mask + "} }", 200);
    }
};
using Tiles = Mask;

}  // namespace

TEST_F(Mask, CornersStayRoundAndShrinkTogether) {
    loadWith("rctm{ x{@d(30)} y{@d(30)} tran{@m(100, 100, 0, 0)} }");
    // Only dx is given, so the box moves to x 60 to 160 and keeps its size. The corner's arc has
    // its centre at (90, 80): the first point below is about 35 from it and outside the radius of
    // 30, the second about 27 and inside.
    ASSERT_TRUE(place(mask(0), {.valid = tagTransInfo::kDx, .dx = 10}));
    EXPECT_TRUE(hasColor(render(200), 65, 55, kWhite)) << "after a move";
    EXPECT_TRUE(hasColor(render(200), 71, 61, kRed));

    // The radii are drawn as 20: at 30 by 20 the second point would lie outside.
    ASSERT_TRUE(place(mask(0), {.rx = 100, .ry = 40}));
    // The box is now 50 to 150 by 80 to 120, with the arc's centre at (70, 100). This point is
    // about 24 away, the next one about 19.
    EXPECT_TRUE(hasColor(render(200), 53, 83, kWhite));
    EXPECT_TRUE(hasColor(render(200), 57, 86, kRed));
    double radius = 0;
    // A negative radius is answered with true and changes nothing. The stored 30 has also survived
    // the flat box, which shrank only what is drawn.
    EXPECT_TRUE(mask(0)->SetRoundRectDx(-5) && mask(0)->GetRoundRectDx(&radius));
    EXPECT_EQ(radius, 30);
    ASSERT_TRUE(mask(0)->SetRoundRectDx(0) && mask(0)->SetRoundRectDy(0));
    EXPECT_TRUE(hasColor(render(200), 51, 81, kRed));
}

TEST_F(Mask, ABorderWidensItAndItsPhoto) {
    loadWith("rctm{ feth{#1} tran{@m(100, 60, 0, 0)} }");
    EXPECT_FALSE(mask(0)->SetBorder(-1));
    ASSERT_TRUE(mask(0)->SetBorder(10));
    __tag_size frame;
    ASSERT_TRUE(mask(0)->GetFrameSize(&frame));
    // Border 10 and five times feather 1 add 15 to both sides of 100 by 60.
    EXPECT_EQ(frame, (__tag_size{115, 75}));
    EXPECT_EQ(infoOf(mask(0)).rx, 100);
    // The bounds take in the border but not the feather: 5 more on each side.
    EXPECT_TRUE(isNear(paperBoundsOf(mask(0)), {45, 65, 155, 135}));
    EXPECT_NEAR(infoOf(layer(0)).rx, 110, 1e-9);
    const Picture page = render(200);
    // With a border only the ring is drawn: x 47 lies in it, and the middle shows the paper.
    EXPECT_TRUE(hasColor(page, 47, 100, kRed));
    EXPECT_TRUE(hasColor(page, 100, 100, kWhite));
    saveAndReopen();
    EXPECT_EQ(render(200), page);
}

TEST_F(Mask, AnOvalIsHitByItsBox) {
    loadWith("ovlm{ tran{@m(100, 60, 0, 0)} }");
    EXPECT_TRUE(hasColor(render(200), 100, 100, kRed));
    EXPECT_TRUE(hasColor(render(200), 52, 72, kWhite));
    const auto hits = [this](tagPOINT point) { return adopt(m_page->FindObjByPtRetain(&point)) != nullptr; };
    // The point is inside the box of 50 to 150 by 70 to 130, though outside the oval, where the
    // paper shows.
    EXPECT_TRUE(hits({52, 72}));
    EXPECT_FALSE(hits({151, 100}));
}

TEST_F(Mask, APictureThatWasTakenAwayCutsNoMore) {
    loadWith(R"(rstm{ file{@p("half.png")} tran{@m(100.2, 100, 0, 0)} })");
    __tag_size size;
    ASSERT_TRUE(mask(0)->GetFrameSize(&size));
    // The width of 100.2 is rounded up to whole units.
    EXPECT_EQ(size, (__tag_size{101, 100}));
    EXPECT_FALSE(mask(0)->SetBorder(2));
    const Picture cut = render(200);
    // The picture lets through on its left half only, so the two sides of x 100 must differ.
    EXPECT_NE(cut.at(70, 100)[1], cut.at(130, 100)[1]);

    // A path without a file is accepted, and the photo then shows uncut.
    ASSERT_TRUE(mask(0)->SetFSRef(path("missing.png").c_str()));
    const Picture whole = render(200);
    EXPECT_TRUE(hasColor(whole, 70, 100, kRed));
    EXPECT_TRUE(hasColor(whole, 130, 100, kRed));
    ASSERT_TRUE(mask(0)->SetFSRef(path("half.png").c_str()));
    EXPECT_EQ(render(200), cut);
}

TEST_F(Tiles, FillTheFrameOfTheirMask) {
    loadWith("rctm{ tran{@m(100, 60, 0, 0)} }", R"(tili{ file{@p("tile.png")} osiz{@xy(10, 10)} })");
    const __tag_size other{40, 40};
    // The call succeeds, yet the bounds below are still those of the mask: tiles have no placement
    // of their own.
    EXPECT_TRUE(layer(0)->SetFrameSize(&other));
    EXPECT_FALSE(place(layer(0), {}));
    EXPECT_TRUE(isNear(paperBoundsOf(layer(0)), {50, 70, 150, 130}));
    ASSERT_TRUE(place(mask(0), {.rx = 180, .ry = 100}));
    const Picture page = render(200);
    // Both points lie 5 inside opposite corners of the new box, 10 to 190 by 50 to 150.
    EXPECT_TRUE(hasColor(page, 15, 55, kRed));
    EXPECT_TRUE(hasColor(page, 185, 145, kYellow));

    EXPECT_FALSE(layer(0)->SetLayerStyle(kTileNone));
    ASSERT_TRUE(layer(0)->SetLayerStyle(kTileHorizontal));
    const Picture oneRow = render(200);
    // One row remains at half height, so the upper corner shows the paper.
    EXPECT_TRUE(hasColor(oneRow, 15, 55, kWhite));
    EXPECT_TRUE(hasColor(oneRow, 15, 95, kRed));
    // The copy must draw the same after the object it came from has been removed.
    ASSERT_TRUE(m_page->InsertObject(-1, adopt(object(0)->Copy())) && m_page->RemoveObject(object(0)));
    EXPECT_EQ(render(200), oneRow);
    saveAndReopen();
    EXPECT_EQ(render(200), oneRow);
    ASSERT_TRUE(layer(0)->SetFSRef(nullptr));
    EXPECT_TRUE(hasColor(render(200), 15, 95, kWhite));
}

TEST_F(Tiles, AsAMaskTheyGiveThePhotoItsFrame) {
    loadWith(R"(tilm{ file{@p("half.png")} osiz{@xy(80, 40)} })");
    // The square photo has to cover a frame of 80 by 40, so it becomes 80 wide.
    EXPECT_NEAR(infoOf(layer(0)).rx, 80, 1e-9);
    const __tag_size wider{160, 40}, flat{0, 5};
    EXPECT_FALSE(mask(0)->SetFrameSize(&flat));
    ASSERT_TRUE(mask(0)->SetFrameSize(&wider));
    EXPECT_NEAR(infoOf(layer(0)).rx, 160, 1e-9);
    const Picture page = render(200);
    // The frame starts at x 20 and the tiles repeat every 40: 30 and 150 both lie 10 into a tile,
    // in its left half, and 50 lies 30 into one, in its right half.
    EXPECT_NE(page.at(30, 100)[1], page.at(50, 100)[1]);
    EXPECT_EQ(page.at(30, 100)[1], page.at(150, 100)[1]);
    saveAndReopen();
    EXPECT_EQ(render(200), page);
}
