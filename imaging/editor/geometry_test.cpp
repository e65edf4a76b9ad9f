/*
 * Checks the geometry of edits against a slow model and against values worked out by hand. Small
 * noise pictures are cropped, turned and flipped twice, once through an image handle and once by
 * the helpers here, and both must agree in every pixel, also while the edits are taken back one by
 * one. The remaining tests call the geometry functions directly: orientation types, fit sizes,
 * rectangle subtraction, the matrix inverse and turns by any angle.
 */
#include "imaging/editor/geometry.h"

#include <ostream>
#include <random>

#include "imaging/editor/operation.h"
#include "imaging/editor/test_editor.h"
#include "imaging/editor/transform.h"

// GoogleTest finds this by argument-dependent lookup, so it has to stand beside the type and not
// in the unnamed namespace below.
void PrintTo(const __tag_rect& rect, std::ostream* out) {
    *out << rect.left << ' ' << rect.top << ' ' << rect.right << ' ' << rect.bottom;
}

namespace {

// --- The slow way: pixel by pixel

Picture cropped(const Picture& picture, const __tag_rect& rect) {
    // Nothing is clipped here: the rectangle must lie inside the picture, or the copy runs past
    // its rows.
    Picture result(widthOf(rect), heightOf(rect));
    for (int y = 0; y < result.height; ++y)
        std::copy_n(picture.at(rect.left, rect.top + y), result.pitch(), result.row(y));
    return result;
}

// 1 mirrors left to right, 2 top to bottom, and other values give a plain copy. In a picture 5
// wide, flip 1 fills x = 0 from x = 4.
Picture flipped(const Picture& picture, uint32_t flip) {
    Picture result = picture;
    for (int y = 0; y < result.height; ++y)
        for (int x = 0; x < result.width; ++x)
            std::copy_n(picture.at(flip == 1 ? picture.width - 1 - x : x, flip == 2 ? picture.height - 1 - y : y), 3,
                        result.at(x, y));
    return result;
}

// Turns first and flips afterwards, so the flip's axis is that of the turned picture. The degrees
// are multiples of 90: 270 makes three passes, 0 none.
Picture transformed(Picture picture, int32_t degrees, uint32_t flip) {
    for (; degrees > 0; degrees -= 90) picture = turnedRight(picture);
    return flipped(picture, flip);
}

Picture transformed(const Picture& picture, uint32_t type) {
    int32_t degrees;
    uint32_t flip;
    MRotType2RotFlip(type, &degrees, &flip);
    return transformed(picture, degrees, flip);
}

class Edits : public EditorTest {
protected:
    // The zoom is the photo's own size, so no scaling comes into the comparison. EXPECT is used
    // because ASSERT can't leave a function that returns a value.
    Picture read() {
        int32_t width, height;
        EXPECT_EQ(MIMG_GetSize(image, &width, &height), kOk);
        TestBitmap bitmap(kColorRgb24, width, height);
        const __tag_rect all = placeOf(bitmap);
        EXPECT_EQ(MIMG_GetZoomData(image, width, height, &all, &bitmap), kOk);
        return coloursOf(bitmap)[0];
    }
};

}  // namespace

TEST_F(Edits, MoveEveryPixelToItsPlaceAndBack) {
    // The fixed seed makes a run repeatable, and the trace below names the chain that failed.
    std::mt19937 random(12);
    // Gives 0 to limit - 1. The limit must be above 0, since it is a divisor.
    const auto below = [&](int32_t limit) { return static_cast<int32_t>(random() % static_cast<uint32_t>(limit)); };
    for (int chain = 0; chain < 1000; ++chain) {
        SCOPED_TRACE(chain);
        const Picture source = noisePicture(1 + below(40), 1 + below(40), static_cast<uint32_t>(chain));
        TestBitmap bitmap(kColorRgb24, source.width, source.height);
        for (int y = 0; y < source.height; ++y) std::copy_n(source.row(y), source.pitch(), bitmap.at(0, y));
        ASSERT_EQ(MIMG_Init(image, kImageBitmap, kFormatBitmap, static_cast<MBITMAP*>(&bitmap)), kOk);

        std::vector<Picture> expected = {source};
        // Counts down to 0 inclusive, so a chain has 1 to 8 edits.
        for (int i = below(8); i >= 0; --i) {
            // Adding to the vector can move its pictures and end this reference. Each case
            // therefore finishes its new picture before push_back runs, and nothing uses the
            // reference after that.
            const Picture& now = expected.back();
            const int32_t left = below(now.width), top = below(now.height);
            // The 1 keeps the rectangle from being empty. With a width of 10 and left = 7,
            // below(3) gives 0 to 2, so right is 8 to 10 and stays inside.
            const __tag_rect rect = {left, top, left + 1 + below(now.width - left), top + 1 + below(now.height - top)};
            const int32_t turns = 1 + below(3);
            const uint32_t flip = 1 + random() % 2;
            switch (below(3)) {
                case 0:
                    ASSERT_EQ(MIMG_Crop(image, &rect), kOk);
                    expected.push_back(cropped(now, rect));
                    break;
                case 1:
                    ASSERT_EQ(MIMG_Rotate(image, 90 * turns), kOk);
                    expected.push_back(transformed(now, 90 * turns, 0));
                    break;
                default:
                    ASSERT_EQ(MIMG_Flip(image, flip), kOk);
                    expected.push_back(flipped(now, flip));
            }
        }
        __tag_rect crop;
        int32_t rotation;
        uint32_t flip;
        MIMG_GetOpInfo(image, nullptr, nullptr, &crop, &rotation, &flip);
        // However long the chain, its outcome is described by one crop in source pixels, then one
        // turn, then one flip. The model has to apply them in this order.
        ASSERT_EQ(transformed(cropped(source, crop), rotation, flip), expected.back());
        // Each picture is compared before its edit is removed, so expected.back() is what the
        // handle shows at that moment. The loop leaves the source as the last entry.
        for (; expected.size() > 1; expected.pop_back()) {
            ASSERT_EQ(read(), expected.back());
            ASSERT_EQ(MIMG_RemoveLastOperation(image, 0), kOk);
        }
        ASSERT_EQ(read(), source);
        // One removal more than there were edits.
        ASSERT_EQ(MIMG_RemoveLastOperation(image, 0), kNotReady);
    }
}

TEST(RotationTypes, ComposeAsTheirPicturesDo) {
    // Sides of different length make a wrong quarter turn show in the size already.
    const Picture source = noisePicture(3, 2, 1);
    for (uint32_t first = 0; first < 8; ++first) {
        EXPECT_EQ(transformed(transformed(source, first), MGetReverseTransform(first)), source) << first;
        for (uint32_t second = 0; second < 8; ++second) {
            // Both input and output: it holds the first type and comes back as the first followed
            // by the second.
            auto merged = static_cast<uint8_t>(first);
            MMergeRotType(second, &merged);
            EXPECT_EQ(transformed(source, merged), transformed(transformed(source, first), second))
                << first << ", then " << second;
            // The difference is the step that leads from the first orientation to the second.
            EXPECT_EQ(transformed(transformed(source, first), MRotTypeSub(first, second)), transformed(source, second))
                << "from " << first << " to " << second;
        }
    }
}

TEST(FitSizes, KeepProportionsWithoutOverflow) {
    const struct {
        __tag_size picture, box;
        bool force;
        __tag_size inside, outside;
    } cases[] = {
        {{1000, 500}, {300, 300}, false, {300, 150}, {600, 300}},
        {{100, 50}, {300, 300}, false, {100, 50}, {100, 50}},
        {{100, 50}, {300, 300}, true, {300, 150}, {600, 300}},
        {{301, 300}, {300, 300}, false, {300, 299}, {301, 300}},
        {{1000, 1}, {10, 10}, false, {10, 1}, {10000, 10}},
        {{60000, 60000}, {50000, 50000}, false, {50000, 50000}, {50000, 50000}},
    };
    // Inside, 1000 x 500 shrinks by 0.3 to 300 x 150; outside, by 0.6 to 600 x 300. Unforced, 100
    // x 50 stays as it is because it fits the box. A side never drops to 0: 1000 x 1 becomes 10 x
    // 1. The last case multiplies 60000 by 50000, which is more than 32 bits with a sign can hold.
    for (const auto& c : cases) {
        __tag_size size;
        MGetFitInSizeEx(c.picture.cx, c.picture.cy, c.box.cx, c.box.cy, c.force, &size.cx, &size.cy);
        EXPECT_EQ(size, c.inside) << c.picture.cx;
        MGetFitOutSizeEx(c.picture.cx, c.picture.cy, c.box.cx, c.box.cy, c.force, &size.cx, &size.cy);
        EXPECT_EQ(size, c.outside) << c.picture.cx;
    }
    __tag_rect place;
    int32_t scale;
    EXPECT_EQ(MGetFitInParam(&place, &scale, 640, 480, 321, 200), 2u);
    // The height decides: 640 * 200 / 480 is 266.7, rounded to 267, and (321 - 267) / 2 leaves 27
    // at the left. The scale counts 32768 as 1.
    EXPECT_EQ(place, __tag_rect({27, 0, 294, 200}));
    EXPECT_EQ(scale, 32768 * 200 / 480);
}

TEST(Rectangles, LeaveTheRestWhenOneIsTakenOut) {
    constexpr __tag_rect kAll = {0, 0, 100, 100};
    const struct {
        const char* why;
        __tag_rect taken, largest, onlyWhole;
    } cases[] = {
        {"a hole", {10, 10, 30, 30}, {0, 30, 100, 100}, kAll},
        {"a corner", {0, 0, 50, 40}, {0, 40, 100, 100}, kAll},
        {"the top", {-5, -5, 105, 40}, {0, 40, 100, 100}, {0, 40, 100, 100}},
        {"the right", {60, 0, 100, 100}, {0, 0, 60, 100}, {0, 0, 60, 100}},
        {"a band in the middle", {0, 40, 100, 50}, {0, 50, 100, 100}, kAll},
        {"everything", {0, 0, 100, 100}, {}, {}},
        {"nothing", {100, 0, 120, 100}, kAll, kAll},
    };
    // With false the largest remaining strip is expected, with true a change only if the rest is a
    // single rectangle. Around the hole, the strips at the right and below both have 7000 pixels,
    // and the lower one wins. Right and bottom edges are exclusive, so a rectangle starting at x =
    // 100 takes nothing.
    for (const auto& c : cases) {
        __tag_rect rect = kAll;
        MUtilsSubRectEx(&rect, c.taken, false);
        EXPECT_EQ(rect, c.largest) << c.why;
        rect = kAll;
        MUtilsSubRectEx(&rect, c.taken, true);
        EXPECT_EQ(rect, c.onlyWhole) << c.why;
    }

    // The parts around a hole cover everything else exactly once.
    for (const __tag_rect& hole : {__tag_rect{10, 20, 30, 70}, __tag_rect{0, 0, 100, 50}, kAll}) {
        __tag_rect parts[8];
        uint32_t present[8];
        for (const bool eight : {false, true}) {
            EXPECT_EQ((eight ? MUtilsSubRect8 : MUtilsSubRect4)(kAll, hole, parts, present), kOk);
            // Starts with the hole, so that hole and parts must add up to the full area. Together
            // with the overlap checks this rules out gaps.
            int area = widthOf(hole) * heightOf(hole);
            for (int i = 0; i < (eight ? 8 : 4); ++i) {
                if (!present[i]) continue;
                area += widthOf(parts[i]) * heightOf(parts[i]);
                EXPECT_FALSE(MGetRectIntersect(parts[i], hole, nullptr));
                for (int k = 0; k < i; ++k) EXPECT_FALSE(present[k] && MGetRectIntersect(parts[i], parts[k], nullptr));
            }
            EXPECT_EQ(area, 100 * 100);
        }
    }
    __tag_rect parts[4];
    EXPECT_EQ(MUtilsSubRect4(kAll, {90, 90, 101, 100}, parts, nullptr), kBadArgument);
}

TEST(MatrixInverse, TakesPointsBack) {
    const MFixedMatrix matrix = {{2 * 32768, 0, 5 * 32768, 0, 4 * 32768, -3 * 32768}};
    MFixedMatrix inverse;
    ASSERT_EQ(Matrix_Invert(matrix, &inverse), kOk);
    const int32_t expected[] = {16384, 0, -5 * 16384, 0, 8192, 3 * 8192};
    for (int i = 0; i < 6; ++i) EXPECT_EQ(inverse.m[i], expected[i]) << i;
    // The second row repeats the first, so the determinant is 1 * 2 - 2 * 1 = 0.
    EXPECT_EQ(Matrix_Invert({{1, 2, 0, 1, 2, 0}}, &inverse), kBadArgument);
}

// --- Any angle

TEST(FreeTurns, GrowTheFrameAndForbidCrops) {
    MTFM transform;
    int32_t width = 50, height = 100;
    ASSERT_EQ(MTFM_Create(100, 100, &transform), kOk);
    ASSERT_EQ(MTFM_Rotate(transform, 45), kOk);
    EXPECT_TRUE(MTFM_IsFreeRotated(transform));
    // The diagonal of a square of 100.
    EXPECT_NEAR(transform.current.width, 141.42, 0.01);
    EXPECT_EQ(MTFM_Crop(transform, {0, 0, 10, 10}), kUnsupported);

    EXPECT_EQ(MTFM_ResizeCalcSize(transform, &width, &height), kOk);
    EXPECT_EQ(__tag_size({width, height}), __tag_size({50, 50})) << "proportions cannot change unnoticed";
    // 70 x 71 is close enough to the square frame to count as rounding, so no matrix is set.
    ASSERT_EQ(MTFM_Resize(transform, 70, 71), kOk);
    EXPECT_FALSE(transform.free.isMatrix);
    ASSERT_EQ(MTFM_Resize(transform, 200, 100), kOk);
    EXPECT_TRUE(transform.free.isMatrix) << "a wish of another shape is granted by a matrix";
    MTFM_GetSize(transform, &width, &height);
    EXPECT_EQ(__tag_size({width, height}), __tag_size({200, 100}));

    __tag_rect strips[3];
    int32_t count = 0;
    EXPECT_EQ(MTFM_GetDstBlockRegionCnt(transform, {10, 0, 140, 20}, &count), kOk);
    // Must stop the test on another count, since the array holds three strips.
    ASSERT_EQ(count, 3);
    EXPECT_EQ(MTFM_GetDstBlockRegion(transform, {10, 0, 140, 20}, strips, count), kOk);
    // The strips before it cover 10 to 138, which leaves 2 pixels.
    EXPECT_EQ(strips[2], __tag_rect({138, 0, 140, 20}));

    ASSERT_EQ(MTFM_Create(100, 100, &transform), kOk);
    ASSERT_EQ(MTFM_Crop(transform, {0, 0, 50, 50}), kOk);
    EXPECT_EQ(MTFM_Rotate(transform, 30), kUnsupported) << "a cropped photo only makes quarter turns";
    // The refused turn leaves the transform usable for further crops.
    EXPECT_EQ(MTFM_Crop(transform, {0, 0, 10, 10}), kOk);
}

// Resizes of a photo that was turned freely must not add up.
TEST(FreeTurns, ResizeFromTheSamePicture) {
    MTFM transform;
    ASSERT_EQ(MTFM_Create(400, 300, &transform), kOk);
    ASSERT_EQ(MTFM_Rotate(transform, 30), kOk);
    int32_t width, height;
    MTFM_GetSize(transform, &width, &height);
    const double scale = transform.free.scaleX;
    for (const int32_t divisor : {3, 7, 11}) {
        int32_t w = width / divisor, h = height / divisor;
        // Corrects the divided sizes to the frame's proportions before they are applied.
        MTFM_ResizeCalcSize(transform, &w, &h);
        ASSERT_EQ(MTFM_Resize(transform, w, h), kOk);
    }
    ASSERT_EQ(MTFM_Resize(transform, width, height), kOk);
    EXPECT_NEAR(transform.free.scaleX, scale, 1e-6);
}
