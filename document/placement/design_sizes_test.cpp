/*
 * Checks that values kept per design size follow the paper, first through a whole scene and then
 * on the lists alone. The scene holds one page with two design sizes, 1000x1000 and 2000x1000, and
 * its objects store a different value for each. Its tests change the paper, edit, save and reopen,
 * then read back through the public interfaces. The plain tests call merge, insert, valueFor,
 * matches and interpolate without a page.
 */
#include "document/placement/design_sizes.h"

#include "document/test_scene.h"

using namespace ProjectEngine;

namespace {

// An object, a PL object, a text, tiles, and a photo in a mask that grows with the page.
constexpr std::string_view kTwoSizes = R"(
@def both(key, a, b) $key{size{@xy(1000, 1000)} $a} $key{size{@xy(2000, 1000)} $b} @end
@def still() hlyt{@both(litn, tran{@m(1/1000, 1/1000, 0, 0)}, tran{@m(1/1000, 1/1000, 0, 0)})} @end
proj{subs{ page{ sclm{#1} hlyt{lipg{size{@xy(1000, 1000)}} lipg{size{@xy(2000, 1000)}}} subs{
  objt{ hlyt{@both(litn, tran{@m(1/1000, 1/1000, 0, 0)}, tran{@m(1/1000, 1/1000, 1, 0)})} }
  pobj{ @still() hlpl{@both(lnpl, osiz{@xy(100, 50)}, osiz{@xy(201, 150)})} }
  objt{ @still() subs{ txti{ text{@t("Hello")} font{@f("DejaVu Sans", 20)} bdtx{#1}
        hlyt{@both(litx, wrpw{@i(100)} limh{@i(90)}, wrpw{@i(200)} limh{@i(39)} hght{@i(30)})} } } }
  objt{ @still() subs{ tili{ hlyt{@both(litl, osiz{@xy(100, 50)}, osiz{@xy(201, 150)})} } } }
  objt{ @still() subs{ imgi{ file{@p("a.jpg")} }
        rctm{ hlyt{@both(litn, tran{@m(400, 100, 0, 0)}, tran{@m(800, 100, 0, 0)})} } } }
} } }})";

class DesignSizesScene : public Scene {
protected:
    void SetUp() override {
        writePhotoHead("a.jpg", 400, 300);
        load(kTwoSizes);
    }
};

}  // namespace

// The ratios of the two design sizes are 1 and 2, so a 1500x1000 paper lies at fraction 0.5,
// 2500x1000 at 1.5 and 750x1000 at -0.25. 4001x2000 has the ratio 2.0005, close enough to 2 to
// take the second item as it stands.
TEST_F(DesignSizesScene, EverythingFollowsThePaper) {
    constexpr struct {
        const char* why;
        __tag_size paper;
        double dx;
        __tag_size frame, textBox;
        int32_t fontSize;
        double photoWidth;
    } kCases[] = {
        {"between", {1500, 1000}, 0.5, {150, 100}, {150, 65}, 25, 600},
        {"beyond the last", {2500, 1000}, 1.5, {251, 200}, {250, 14}, 35, 1000},
        {"before the first", {750, 1000}, -0.25, {74, 25}, {75, 102}, 18, 300},
        {"only the ratio counts", {4001, 2000}, 1, {201, 150}, {200, 39}, 30, 800},
        {"the first", {1000, 1000}, 0, {100, 50}, {100, 90}, 20, 400},
    };
    for (const auto& c : kCases) {
        SCOPED_TRACE(c.why);
        setPaper(c.paper.cx, c.paper.cy);
        __tag_size frame, tiles;
        tagPEFont font;
        ASSERT_TRUE(object(1)->GetPLSize(&frame) && layer(3)->GetFrameSize(&tiles) && text(2)->GetFont(&font));
        EXPECT_NEAR(infoOf(object(0)).dx, c.dx, 1e-9);
        // Frames lose the fraction of the final sum: 100 + 101 * -0.25 = 74.75 is expected as 74.
        EXPECT_EQ(frame, c.frame);
        EXPECT_EQ(tiles, c.frame);
        EXPECT_EQ(infoOf(layer(3)).rx, c.frame.cx);
        // The expected heights drop the fraction of the change instead: halfway from 90 to 39 the
        // change is -25.5, which counts as -25 and gives 65. The font size goes the same way, from
        // 20 by -2.5 to 18.
        EXPECT_EQ((__tag_size{text(2)->GetWrapWidth(), text(2)->GetLimitHeight()}), c.textBox);
        EXPECT_EQ(font.height, c.fontSize);
        // Aligned to the left of a box around the origin.
        EXPECT_NEAR(infoOf(layer(2)).dx - infoOf(layer(2)).rx / 2, -c.textBox.cx / 2.0, 1e-9);
        // A 400x300 photo that has to cover a mask 100 high is bound by the width, so it is as
        // wide as the mask: 400 + 400 * 0.5 = 600 in the first case.
        EXPECT_NEAR(infoOf(layer(4)).rx, c.photoWidth, 1e-9);
    }
}

TEST_F(DesignSizesScene, AnEditBelongsToItsSizeAndIsSaved) {
    const tagPOINT down{0, 50};
    const __tag_size tiles{70, 70};
    transformOf(layer(4))->MoveBy(&down);
    ASSERT_TRUE(text(2)->SetWrapWidth(120));
    ASSERT_TRUE(layer(3)->SetFrameSize(&tiles));
    // Reopening before the checks makes them read the saved values, not those in memory.
    saveAndReopen();
    EXPECT_NEAR(infoOf(layer(4)).dy, 50, 1e-9);
    EXPECT_EQ(text(2)->GetWrapWidth(), 120);
    EXPECT_EQ(infoOf(layer(3)).rx, 70);

    // The second design size must still give its own values, untouched by the edits at the first.
    setPaper(2000, 1000);
    EXPECT_NEAR(infoOf(layer(4)).dy, 0, 1e-9);
    EXPECT_NEAR(infoOf(layer(4)).rx, 800, 1e-9) << "the fit of the other size";
    EXPECT_EQ(text(2)->GetWrapWidth(), 200);
    EXPECT_EQ(infoOf(layer(3)).rx, 201);
}

TEST_F(DesignSizesScene, AFlipMirrorsEverySize) {
    // The photo is moved at one size only, so the flip meets an edited placement here and an
    // unedited one at the other size.
    ASSERT_TRUE(place(layer(4), {.valid = tagTransInfo::kDy, .dy = 10}));
    ASSERT_TRUE(layer(4)->FlipHorizontal());
    EXPECT_EQ(infoOf(layer(4)).flip, 1);
    setPaper(2000, 1000);
    EXPECT_EQ(infoOf(layer(4)).flip, 1);
    ASSERT_TRUE(layer(4)->FlipClear());
    EXPECT_EQ(infoOf(layer(4)).flip, 0);
}

// The tolerance shrinks as the sides grow. 150x100 and 150x101 differ by 0.0149 and may differ by
// 0.02, while 300x200 and 300x202 differ by as much but may differ by only 0.00995. The INT32_MAX
// row would overflow a 32-bit sum of the sides.
TEST(DesignSizes, RatiosWithinTwoPixelsAreOneSize) {
    constexpr struct {
        __tag_size a, b;
        bool same;
    } kCases[] = {
        {{1200, 800}, {1200, 801}, true}, {{150, 100}, {150, 101}, true},
        {{300, 200}, {300, 202}, false},  {{INT32_MAX, INT32_MAX}, {INT32_MAX - 1, INT32_MAX}, true},
        {{1, 3000}, {1, 3000}, true},     {{0, 100}, {1, 100}, false},
    };
    for (const auto& c : kCases) EXPECT_EQ((tagPELayoutInfo{c.a, kScaleHorizontal}.matches(c.b)), c.same) << c.a.cx;
}

TEST(DesignSizes, AListStaysSortedAndSeedsTheOther) {
    CPELNFSize frames;
    // Given out of order to test the sorting; the width 0 has no area and is dropped, which leaves
    // four items.
    for (const int width : {300, 100, 0, 200, 400}) frames.merge({{width, 100}, kScaleHorizontal}, {width, 1});
    // The ratio is 2, as for 200x100, so that item takes the new value and no fifth one appears.
    frames.merge({{2000, 1000}, kScaleHorizontal}, {210, 1});
    ASSERT_EQ(frames.list(kScaleHorizontal).size(), 4u);
    // Halfway between the replaced 210 and 300.
    EXPECT_EQ(frames.valueFor({{250, 100}, kScaleHorizontal}), (__tag_size{255, 1}));
    EXPECT_EQ(frames.valueFor({{100, 250}, kScaleVertical}), std::nullopt);
    // The vertical list is empty, so the new item is seeded from the first horizontal one, {100,
    // 1}, and the fallback {9, 9} stays unused.
    frames.insert({{100, 250}, kScaleVertical}, {9, 9});
    EXPECT_EQ(frames.valueFor({{100, 900}, kScaleVertical}), (__tag_size{100, 1}));
}

// Almost equal matrices can have angles near 180 and near -180. A plain mean of those would be 0
// and stand the result upright, with +1 where -1 is expected.
TEST(DesignSizes, WhatStandsUpsideDownAtTwoSizesDoesSoBetweenThem) {
    const Matrix turned = scaling(-1, -1);
    Matrix nearly = turned;
    nearly[1][0] = -1e-18;
    EXPECT_NEAR(interpolate(turned, nearly, {1, 2, 1.5})[1][1], -1, 1e-9);
}

// A flat matrix has no parts to mix, so the result switches at the midpoint of the ratios, 1.5.
TEST(DesignSizes, AFlatPlacementIsNotInterpolated) {
    const Matrix flat = scaling(0, 0), whole = scaling(2, 2);
    EXPECT_EQ(interpolate(flat, whole, {1, 2, 1.4}), flat);
    EXPECT_EQ(interpolate(flat, whole, {1, 2, 1.6}), whole);
}
