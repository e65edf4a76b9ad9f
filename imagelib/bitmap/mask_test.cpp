/*
 * Draws ellipse and polygon masks, darkens pictures through rectangles and masks, and selects
 * connected pixels around a seed, then compares the results with counts that can be worked out by
 * hand. count() tallies one exact mask value, and note() collects progress steps in a vector that
 * travels through the user pointer. The magic wand test depends on its order: the second selection
 * has to see pixels that were changed after the wand was created, and the handle is destroyed
 * last.
 */
#include <cstring>
#include <vector>

#include "imagelib/bitmap/test_bitmap.h"

namespace {

// Walks by width and steps by pitch, so padding bytes at the end of a row never enter the tally.
// Values between 0 and 255 on a soft rim match neither extreme.
int count(const MBITMAP& mask, uint8_t value) {
    int found = 0;
    for (int32_t y = 0; y < mask.height; ++y)
        for (int32_t x = 0; x < mask.width; ++x) found += mask.plane[0][ptrdiff_t{y} * mask.pitch[0] + x] == value;
    return found;
}

}  // namespace

TEST(Ellipse, HasASoftRim) {
    TestBitmap mask(kColorGray8, 20, 20), inverse(kColorGray8, 20, 20);
    const __tag_rect all = {0, 0, 20, 20};
    ASSERT_EQ(MdEllipse2Mask(nullptr, 20, 20, &all, &mask, 1), kOk);
    ASSERT_EQ(MdEllipse2Mask(nullptr, 20, 20, &all, &inverse, 0), kOk);
    EXPECT_EQ(*mask.at(10, 10), 255);
    EXPECT_EQ(*mask.at(0, 0), 0);
    EXPECT_EQ(*inverse.at(10, 10), 0);
    EXPECT_EQ(*inverse.at(0, 0), 255);
    // Subtracting the pure values from the 400 pixels leaves the rim. A hard-edged ellipse would
    // leave 0 here.
    EXPECT_GT(400 - count(mask, 0) - count(mask, 255), 20) << "values between";
}

TEST(Ellipse, CoversItsArea) {
    // An ellipse fills pi / 4 = 0.785 of its bounding box. By symmetry the same share holds for
    // the lower right quarter of the box, which is the region of the second case.
    const struct {
        __tag_rect ellipse, region;
        double share;  // of the region
    } kCases[] = {
        {{0, 0, 200, 100}, {0, 0, 200, 100}, 0.785},
        {{0, 0, 200, 100}, {100, 50, 200, 100}, 0.785},  // one quarter
        {{50, 0, 50, 100}, {0, 0, 200, 100}, 0},         // no width
        {{-1000000, -1000000, 1000000, 1000000}, {0, 0, 200, 100}, 1},
    };
    for (const auto& c : kCases) {
        // The mask has the size of the region, not of the 200 by 100 picture, so its first pixel
        // stands for the region's left top corner.
        TestBitmap mask(kColorGray8, c.region.right - c.region.left, c.region.bottom - c.region.top);
        ASSERT_EQ(MdEllipse2Mask2(nullptr, 200, 100, &c.ellipse, &mask, &c.region, 1), kOk);
        int64_t sum = 0;
        const Picture seen = samplesOf(mask)[0];
        for (const uint8_t value : seen.samples) sum += value;
        // Dividing the sum by 255 lets a rim pixel count by its fraction, which a count of full
        // pixels would miss. An ellipse without width must give 0 and still succeed.
        EXPECT_NEAR(double(sum) / 255 / mask.width / mask.height, c.share, 0.03) << c.ellipse.left;
    }
    TestBitmap mask(kColorGray8, 8, 8), image(kColorBgr24, 8, 8);
    // A right edge before the left one is refused, unlike the empty ellipse above. The last region
    // is one column wider than the 8 by 8 picture.
    const __tag_rect inverted = {5, 0, 2, 8}, all = {0, 0, 8, 8}, beyond = {0, 0, 9, 8};
    EXPECT_EQ(MdEllipse2Mask(nullptr, 8, 8, &inverted, &mask, 1), kBadArgument);
    EXPECT_EQ(MdEllipse2Mask(nullptr, 8, 8, &all, &image, 1), kUnsupported);
    EXPECT_EQ(MdEllipse2Mask2(nullptr, 8, 8, &all, &mask, &beyond, 1), kBadArgument);
}

TEST(Polygon, FillsItsOutline) {
    // Outline pixels belong to the polygon: corners 0 and 9 span 10 pixels, so the square has 10 *
    // 10 = 100 and the triangle 10 + 9 + ... + 1 = 55. Negative coordinates are clipped, so -5 to
    // 4 leaves 5 * 5 = 25, but x = 10 in a picture 10 wide is an error. An inside of -1 means that
    // the count isn't compared.
    const struct {
        const char* why;
        std::vector<tagPOINT> points;
        uint32_t result;
        int inside;
    } kCases[] = {
        {"a square", {{0, 0}, {9, 0}, {9, 9}, {0, 9}}, kOk, 100},
        {"a triangle", {{0, 0}, {9, 0}, {0, 9}}, kOk, 55},
        {"an arrow", {{0, 0}, {9, 5}, {0, 9}, {4, 5}}, kOk, 39},
        {"a point", {{5, 5}}, kOk, 1},
        {"hanging over the left and upper edge", {{-5, -5}, {4, -5}, {4, 4}, {-5, 4}}, kOk, 25},
        {"beyond", {{0, 0}, {10, 5}, {0, 9}}, kBadArgument, 0},
        {"from afar", {{INT32_MIN, INT32_MIN}, {5, 0}, {5, 9}}, kOk, -1},
    };
    for (const auto& c : kCases) {
        TestBitmap mask(kColorGray8, 10, 10);
        EXPECT_EQ(MdPoint2Mask(nullptr, 10, 10, c.points.data(), int32_t(c.points.size()), &mask, 1), c.result)
            << c.why;
        EXPECT_TRUE(c.inside < 0 || c.inside == count(mask, 255)) << c.why << ": " << count(mask, 255);
    }
    // Twice as large as the points say.
    TestBitmap large(kColorGray8, 20, 20);
    const tagPOINT half[] = {{0, 0}, {5, 0}, {5, 9}, {0, 9}};
    EXPECT_EQ(MdPoint2Mask(nullptr, 10, 10, half, 4, &large, 0), kOk);
    // Points in a 10 by 10 picture are doubled for the 20 by 20 mask: x from 0 to 10 gives 11
    // columns, y from 0 to 18 gives 19 rows. The last argument 0 swaps the values, so the inside
    // is 0.
    EXPECT_EQ(count(large, 0), 11 * 19);
    EXPECT_EQ(MdPoint2Mask(nullptr, 0, 10, half, 4, &large, 0), kBadArgument);
}

namespace {

// The user pointer must lead to a vector of int32_t. The tests expect the work to run to its end
// when this returns 0.
int32_t note(int32_t step, void* user) {
    static_cast<std::vector<int32_t>*>(user)->push_back(step);
    return 0;
}

}  // namespace

TEST(Shadow, DarkensItsArea) {
    // The rectangle excludes its right and bottom edge: 3 * 4 = 12 pixels inside and 100 - 12 = 88
    // around it. The one that hangs over keeps columns 0 and 1 of rows 8 and 9, hence 4. One that
    // starts at x = 10 misses the picture and is refused, even when the outside is to be darkened.
    const struct {
        const char* why;
        __tag_rect rect;
        uint32_t inside, result;
        int dark;
    } kCases[] = {
        {"inside", {2, 2, 5, 6}, 1, kOk, 12},           {"around", {2, 2, 5, 6}, 0, kOk, 88},
        {"hanging over", {-3, 8, 2, 99}, 1, kOk, 4},    {"around everything", {-1, -1, 11, 11}, 0, kOk, 0},
        {"beside", {10, 0, 12, 5}, 0, kBadArgument, 0}, {"inverted", {5, 5, 2, 8}, 1, kBadArgument, 0},
    };
    for (const uint32_t colorId : {kColorBgr24, kColorRgb24, kColorRgb565})
        for (const auto& c : kCases) {
            TestBitmap image(colorId, 10, 10);
            // With every byte at 200, a first byte of 0 can come only from the shadow. That makes
            // the same count work for 16-bit and 24-bit colours.
            std::memset(image.plane[0], 200, size_t(image.pitch[0]) * 10);
            EXPECT_EQ(MdDrawShadowWithRect(&image, &c.rect, nullptr, 100, c.inside, nullptr, nullptr), c.result);
            int dark = 0;
            for (int y = 0; y < 10; ++y)
                for (int x = 0; x < 10; ++x) dark += *image.at(x, y) == 0;
            EXPECT_EQ(dark, c.dark) << c.why;
        }
    TestBitmap image(kColorBgr24, 10, 10);
    std::memset(image.plane[0], 200, size_t(image.pitch[0]) * 10);
    const __tag_rect all = boundsOf(image);
    std::vector<int32_t> steps;
    EXPECT_EQ(MdDrawShadowWithRect(&image, &all, nullptr, 50, 1, note, &steps), kOk);
    // A strength of 50 takes 200 halfway to black. The ten rows go along with steps 1 to 10, and a
    // closing 100 follows.
    EXPECT_EQ(*image.at(5, 5), 100);
    EXPECT_EQ(steps, (std::vector<int32_t>{1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 100}));
}

TEST(Shadow, FallsThroughItsMask) {
    TestBitmap image(kColorRgb24, 10, 10), mask(kColorGray8, 5, 5), pattern(kColorBgr24, 2, 1);
    // The mask is 5 by 5 over a picture of 10 by 10, so its row 0 lands on rows 0 and 1 and its
    // row 4 on rows 8 and 9. The values 128 and 129 lie on both sides of the threshold.
    std::memset(mask.plane[0], 128, 5);
    std::memset(mask.plane[0] + 4 * mask.pitch[0], 129, 5);
    const uint8_t colors[] = {1, 2, 3, 11, 12, 13};
    std::copy(std::begin(colors), std::end(colors), pattern.plane[0]);
    std::vector<int32_t> steps;
    EXPECT_EQ(MdDrawShadowWithMask(&image, &mask, &pattern, 0, note, &steps), kOk);
    EXPECT_TRUE(steps.empty());
    EXPECT_EQ(MdDrawShadowWithMask(&image, &mask, &pattern, 100, nullptr, nullptr), kOk);
    EXPECT_EQ(image.at(4, 0)[0], 0) << "128 is no shadow";
    EXPECT_EQ(image.at(4, 7)[0], 0);
    // The pattern repeats every two pixels. Column 4 takes its first pixel, whose red is the third
    // byte, 3; column 5 takes the second, whose blue is 11.
    EXPECT_EQ(image.at(4, 8)[0], 3) << "the stretched mask, the pattern's red";
    EXPECT_EQ(image.at(5, 9)[2], 11);
    EXPECT_EQ(MdDrawShadowWithMask(&image, &image, &pattern, 100, note, &steps), kUnsupported);
    // The vector was still empty before the refused call, so the single 100 shows that a failure
    // reports its end too.
    EXPECT_EQ(steps, std::vector<int32_t>{100});
}

TEST(MagicWand, SelectsConnectedPixels) {
    TestBitmap image(kColorBgr24, 5, 5);
    MdMagicWandHandle wand = nullptr;
    ASSERT_EQ(MdCreateMagicWand(nullptr, &image, &wand), kOk);
    // The handle is already set, so a second creation into it must fail and leave the first wand
    // usable for the calls below.
    EXPECT_EQ(MdCreateMagicWand(nullptr, &image, &wand), kBadArgument);
    MBITMAP* mask = nullptr;
    tagPOINT* edge = nullptr;
    int32_t edges = 0;
    const tagPOINT middle = {2, 2}, outside = {5, 2};
    ASSERT_EQ(MdGetMagicMask(wand, &middle, 0, 1, &mask, &edge, nullptr, &edges), kOk);
    // The whole 5 by 5 picture matches, but the rim of the selection doesn't get the full value:
    // the inner 3 * 3 = 9 pixels do.
    EXPECT_EQ(count(*mask, 255), 9);
    EXPECT_EQ(edges, 12) << "the border without its corners";
    // A wall of another colour, with a neighbour that is nearly like the seed.
    for (int y = 0; y < 5; ++y) image.at(3, y)[1] = 50;
    // A difference of 5 is still within the tolerance of 5 passed next, while the wall differs by
    // 50. Column 4 has the seed's colour but lies behind the wall. That leaves 3 columns by 5
    // rows, whose inner part is 1 * 3 = 3 pixels, now 0 because the mode is 0.
    image.at(1, 2)[0] = 5;
    ASSERT_EQ(MdGetMagicMask(wand, &middle, 5, 0, &mask, &edge, nullptr, &edges), kOk);
    EXPECT_EQ(count(*mask, 0), 3);
    for (int i = 0; i < edges; ++i) EXPECT_LT(edge[i].x, 3);
    EXPECT_EQ(MdGetMagicMask(wand, &outside, 5, 0, &mask, &edge, nullptr, &edges), kBadArgument);
    // A refused call must clear the pointer, so that the caller can't go on with the previous
    // mask.
    EXPECT_EQ(mask, nullptr);
    EXPECT_EQ(MdDestroyMagicWand(wand), kOk);
}
