/*
 * Checks MdBitmapMerge over a range of RGB, YUV and grey layouts: how strongly it blends, which
 * pixels it touches, what a mask holds back and which pairs it refuses. fillWith() gives whole
 * planes one value, so that a merged sample can be predicted from two numbers. samplesOf() then
 * reads the planes back for comparison.
 */
#include <cstring>

#include "imagelib/bitmap/test_bitmap.h"
#include "testing/exact_bitmap.h"

namespace {

// The region test derives one step for both directions from the plane widths, so a format added
// here must reduce its chroma equally across and down.
constexpr uint32_t kMerged[] = {kColorRgb565, kColorBgr24,       kColorRgb24, kColorBgra32,
                                kColorRgba32, kColorYuvPlanar22, kColorNv21,  kColorGray8};

// Semi-planar chroma is one block that planes 1 and 2 enter at different bytes. The lower address
// is its beginning, whichever of the two colours comes first; filling from the higher one would
// run past the end.
void fillWith(const ExactBitmap& bitmap, uint8_t value) {
    const PlaneLayout& layout = bitmap.layout;
    for (int i = 0; i < layout.planes; ++i) {
        uint8_t* const plane = layout.isSemiPlanar() && i ? std::min(bitmap.bitmap.plane[1], bitmap.bitmap.plane[2])
                                                          : bitmap.bitmap.plane[i];
        std::memset(plane, value, size_t(bitmap.bitmap.pitch[i]) * layout.lines(i, bitmap.bitmap.height));
    }
}

// By how much a share of a sample may be off: 16-bit colours have steps of 8.
int toleranceOf(uint32_t colorId) { return colorId == kColorRgb565 ? 8 : 0; }

}  // namespace

TEST_F(BitmapTest, MergesByOpacityInEveryPlane) {
    const struct {
        uint8_t old, picture, merged;
        int32_t opacity;
    } kCases[] = {{0, 255, 252, 100}, {255, 0, 2, 100}, {100, 200, 149, 50}};
    // Full opacity doesn't copy the picture exactly: 255 over 0 gives 252, and 0 over 255 gives 2.
    // Half of 100 and 200 gives 149, not 150.
    for (const uint32_t colorId : kMerged)
        for (const auto& c : kCases) {
            ExactBitmap bitmap(colorId, 16, 16), picture(colorId, 16, 16);
            fillWith(bitmap, c.old), fillWith(picture, c.picture);
            const tagPOINT corner = {0, 0};
            ASSERT_EQ(MdBitmapMerge(manager, &bitmap.bitmap, &picture.bitmap, &corner, nullptr, nullptr, c.opacity),
                      kOk)
                << std::hex << colorId;
            for (const Picture& plane : samplesOf(bitmap.bitmap))
                for (int x = 0; x < plane.width; ++x)
                    EXPECT_NEAR(plane.at(x, 3)[0], c.merged, toleranceOf(colorId)) << std::hex << colorId;
        }
}

TEST_F(BitmapTest, MergesOnlyWhereAllThreeMeet) {
    // The bitmap is 20 by 20, the picture 10 by 8 and the mask 6 by 4. At (-4, -6) the picture
    // keeps 10 - 4 = 6 columns and 8 - 6 = 2 rows. The mask at (8, 6) ends at (14, 10), inside the
    // picture's (4, 4) to (14, 12), so the mask alone sets the changed area.
    const struct {
        const char* why;
        tagPOINT picture, mask;
        bool masked;
        __tag_rect changed;
        uint32_t result;
    } kCases[] = {
        {"over the top left corner", {-4, -6}, {}, false, {0, 0, 6, 2}, kOk},
        {"over the bottom right corner", {16, 14}, {}, false, {16, 14, 20, 20}, kOk},
        {"an odd place", {5, 3}, {}, false, {5, 3, 15, 11}, kOk},
        {"a smaller mask elsewhere", {4, 4}, {8, 6}, true, {8, 6, 14, 10}, kOk},
        {"a mask beside the picture", {0, 0}, {12, 12}, true, {}, kOk},
        {"wholly before the left edge", {-10, 0}, {}, false, {}, kOk},
        {"at the right edge", {20, 0}, {}, false, {}, kBadArgument},
        {"far away", {INT32_MIN, INT32_MIN}, {INT32_MIN, INT32_MAX}, true, {}, kOk},
    };
    for (const uint32_t colorId : kMerged)
        for (const auto& c : kCases) {
            SCOPED_TRACE(testing::Message() << c.why << ", " << std::hex << colorId);
            ExactBitmap bitmap(colorId, 20, 20), picture(colorId, 10, 8), mask(kColorGray8, 6, 4);
            // The picture is filled with 255 while the bitmap and the mask are left as created, so
            // a raised sample must come from the merge.
            fillWith(picture, 255);
            // The mask's position is passed even without a mask, where it must have no influence.
            EXPECT_EQ(MdBitmapMerge(manager, &bitmap.bitmap, &picture.bitmap, &c.picture,
                                    c.masked ? &mask.bitmap : nullptr, &c.mask, 100),
                      c.result);
            const std::vector<Picture> planes = samplesOf(bitmap.bitmap);
            for (size_t i = 0; i < planes.size(); ++i) {
                // Gives 1 for a plane of full size and 2 for halved chroma, which maps a sample
                // back to the pixels it stands for.
                const int step = 20 / planes[i].width;
                for (int y = 0; y < planes[i].height; ++y)
                    for (int x = 0; x < planes[i].width; ++x) {
                        // A chroma sample may belong to a picture that only touches its pixels.
                        const __tag_rect sample = {x * step, y * step, x * step + step, y * step + step};
                        // With the picture at (5, 3), the chroma sample for pixels (4, 2) to (6,
                        // 4) is neither inside nor outside, so both assertions below let it pass.
                        const bool inside = contains(c.changed, sample),
                                   outside = isEmpty(intersect(c.changed, sample));
                        const int value = planes[i].at(x, y)[0];
                        // The limit is 240 rather than 255, since a merge at 100 stops at about
                        // 252 and 16-bit colours are coarser still.
                        ASSERT_TRUE(!inside || value >= 240) << "plane " << i << " at " << x << ", " << y;
                        ASSERT_TRUE(!outside || value == 0) << "plane " << i << " at " << x << ", " << y;
                    }
            }
        }
}

TEST_F(BitmapTest, MergesUnderAMask) {
    for (const uint32_t colorId : kMerged) {
        ExactBitmap plain(colorId, 8, 8), masked(colorId, 8, 8), picture(colorId, 8, 8), mask(kColorGray8, 8, 8);
        fillWith(plain, 50), fillWith(masked, 50), fillWith(picture, 200);
        // 32 bytes are four rows of 8, which counts on rows without padding.
        std::memset(mask.bitmap.plane[0], 255, 32);  // the upper half
        const tagPOINT corner = {0, 0};
        // The same merge without a mask supplies the values expected in the lower half, where the
        // mask is 0.
        ASSERT_EQ(MdBitmapMerge(manager, &plain.bitmap, &picture.bitmap, &corner, nullptr, nullptr, 80), kOk);
        ASSERT_EQ(MdBitmapMerge(manager, &masked.bitmap, &picture.bitmap, &corner, &mask.bitmap, nullptr, 80), kOk);
        const std::vector<Picture> without = samplesOf(plain.bitmap), with = samplesOf(masked.bitmap);
        // The old values are read back from a third bitmap instead of being taken as 50, so that
        // they pass through samplesOf() like the others.
        ExactBitmap untouched(colorId, 8, 8);
        fillWith(untouched, 50);
        const std::vector<Picture> old = samplesOf(untouched.bitmap);
        for (size_t i = 0; i < with.size(); ++i) {
            const int last = with[i].height - 1;
            EXPECT_EQ(with[i].at(0, 0)[0], old[i].at(0, 0)[0]) << "255 protects, " << std::hex << colorId;
            // The first and last rows are compared because they lie well away from the mask's
            // edge, even in chroma planes of half height.
            EXPECT_NEAR(with[i].at(0, last)[0], without[i].at(0, last)[0], colorId == kColorRgb565 ? 8 : 1)
                << std::hex << colorId;
        }
    }
}

TEST_F(BitmapTest, RefusesToMergeWhatDiffers) {
    TestBitmap bitmap(kColorRgb24, 8, 8), swapped(kColorBgr24, 8, 8), wide(kColorRgba32, 8, 8), same(kColorRgb24, 8, 8);
    const tagPOINT corner = {0, 0};
    // Swapped channels and an added alpha byte change where samples lie, so both pairs are
    // refused.
    EXPECT_EQ(MdBitmapMerge(manager, &bitmap, &swapped, &corner, nullptr, nullptr, 50), kBadArgument);
    EXPECT_EQ(MdBitmapMerge(manager, &bitmap, &wide, &corner, nullptr, nullptr, 50), kBadArgument);
    // The picture would fit; it is the mask that fails, as it has to be kColorGray8.
    EXPECT_EQ(MdBitmapMerge(manager, &bitmap, &same, &corner, &same, nullptr, 50), kUnsupported);
    // This copies the description alone: flat shares its planes with same, which must outlive it.
    MBITMAP flat = same;
    flat.width = 0;
    EXPECT_EQ(MdBitmapMerge(manager, &bitmap, &flat, &corner, nullptr, nullptr, 50), kUnsupported);
    TestBitmap studio(kColorYuvPlanar22, 8, 8), full(0x50001811, 8, 8);
    EXPECT_EQ(MdBitmapMerge(manager, &studio, &full, &corner, nullptr, nullptr, 50), kOk) << "only the range differs";
}
