/*
 * Checks that turning, mirroring, cropping, converting, filling and masking bitmaps give the right
 * pixels or the right refusal. The expected pixels come from formulas written into the test, from
 * a second way through the library, or from the same edit made after conversion to RGB. The table
 * of colour ids drives two broad tests, one within guarded memory at tiny sizes and one with a
 * smooth picture. A new id that can be allocated has to be added to that table, or neither test
 * covers it.
 */
#include <cstring>
#include <string>
#include <vector>

#include "imagelib/bitmap/test_bitmap.h"
#include "imagelib/bitmap/turn.h"
#include "imagelib/postprocess/mpp.h"
#include "testing/compare.h"
#include "testing/exact_bitmap.h"
#include "testing/picture.h"

namespace {

// Right and bottom are exclusive: a 10 x 10 bitmap gives {0, 0, 10, 10}, and a right edge of 11 is
// already outside.
constexpr __tag_rect all(const MBITMAP& bitmap) { return {0, 0, bitmap.width, bitmap.height}; }

// Any colour id that can be allocated, with the planes that belong to it at their full length.
constexpr uint32_t kAllIds[] = {
    kColorRgb565,      kColorBgr565,      kColorBgr24,  kColorRgb24,       kColorRgb666,      kColorBgr666,
    kColorIndex8,      kColorBgra32,      kColorRgba32, kColorAbgr32,      kColorArgb32,      kColorBgrx32,
    kColorRgbx32,      kColorGray8,       0x64001000,   kColorYuv422Code0, kColorYuv422Code6, 0x50001010,
    0x50001610,        kColorYuvPlanar11, 0x50001800,   kColorYuvPlanar21, 0x50001810,        kColorYuvPlanar41,
    0x50001830,        kColorYuvPlanar12, 0x50001801,   kColorYuvPlanar22, 0x50001811,        kColorYvuPlanar22,
    kColorYuvPlanar14, 0x50001803,        kColorNv21,   0x70001002,        kColorNv12,        0x70001003};

// The bitmap that MdBitmapAlloc would make, between unreadable pages.
class GuardedBitmap : public MBITMAP {
public:
    // Lets MdBitmapAlloc work on a copy to learn the pitches, then lays planes with the same
    // pitches into one guarded block. The copy keeps that allocation out of this object's plane
    // pointers, which come from planesIn alone.
    GuardedBitmap(uint32_t colorId, int32_t width, int32_t height) : MBITMAP{colorId, width, height, {}, {}} {
        MBITMAP model = *this;
        EXPECT_EQ(MdBitmapAlloc(&model), kOk) << std::hex << colorId;
        PlaneLayout layout;
        PlaneLayout::of(colorId, &layout);
        // From the YUV family upwards, planes are measured for a height rounded up to 16, so 9
        // lines count as 16; the families below keep their 9.
        const bool padded = colorFamily(colorId) >= kFamilyYuv;
        int64_t lines[3];
        size_t bytes = 0;
        for (int i = 0; i < 3; ++i) {
            // Lines are worked out for all three slots, but only the planes that the layout has
            // add to the size of the block.
            lines[i] = layout.lines(i, padded ? roundUp(height, 16) : height);
            if (i < layout.planes) bytes += size_t(model.pitch[i] * lines[i]);
            pitch[i] = model.pitch[i];
        }
        m_block = std::make_unique<GuardedBlock>(bytes);
        const Planes planes = planesIn(m_block->data(), layout, pitch, lines);
        std::copy_n(planes.plane, 3, plane);
        MdBitmapFree(&model);
    }
    std::string bytes() const { return {reinterpret_cast<char*>(m_block->data()), m_block->size()}; }

private:
    std::unique_ptr<GuardedBlock> m_block;
};

}  // namespace

TEST_F(BitmapTest, TurnsAndMirrors) {
    Picture picture = markedPicture(40, 20, 4);
    const MBITMAP source = bitmapOf(picture);
    // Where a row has both a turn and a flip, the flip comes second and mirrors the target's axes:
    // pixel (0, 0) goes to (19, 0) by a turn of 90 alone, to (0, 0) with flip 1 and to (19, 39)
    // with flip 2.
    const struct {
        uint32_t rotation, flip;
        int32_t (*x)(int32_t x, int32_t y);  // where a pixel of the 40 x 20 source goes
        int32_t (*y)(int32_t x, int32_t y);
    } kCases[] = {
        {90, 0, [](int32_t, int32_t y) { return 19 - y; }, [](int32_t x, int32_t) { return x; }},
        {180, 0, [](int32_t x, int32_t) { return 39 - x; }, [](int32_t, int32_t y) { return 19 - y; }},
        {270, 0, [](int32_t, int32_t y) { return y; }, [](int32_t x, int32_t) { return 39 - x; }},
        {90, 1, [](int32_t, int32_t y) { return y; }, [](int32_t x, int32_t) { return x; }},
        {90, 2, [](int32_t, int32_t y) { return 19 - y; }, [](int32_t x, int32_t) { return 39 - x; }},
        {0, 1, [](int32_t x, int32_t) { return 39 - x; }, [](int32_t, int32_t y) { return y; }},
        {0, 2, [](int32_t x, int32_t) { return x; }, [](int32_t, int32_t y) { return 19 - y; }},
        {0, 3, [](int32_t x, int32_t) { return 39 - x; }, [](int32_t, int32_t y) { return 19 - y; }},
    };
    for (const auto& c : kCases) {
        const bool turned = c.rotation % 180 != 0;
        // A quarter turn swaps the sides, so the 40 x 20 source needs a 20 x 40 target; otherwise
        // the formulas would point outside it.
        TestBitmap target(kColorRgba32, turned ? 20 : 40, turned ? 40 : 20);
        const __tag_rect from = all(source), to = all(target);
        ASSERT_EQ(MdBitmapCropRotFlipResample(manager, &source, &target, &from, &to, c.rotation, c.flip), kOk);
        // Counted instead of asserted one by one, so a wrong case reports one number and not up to
        // 800 failures. The four bytes compared include alpha.
        int wrong = 0;
        for (int32_t y = 0; y < 20; ++y)
            for (int32_t x = 0; x < 40; ++x)
                wrong += std::memcmp(target.at(c.x(x, y), c.y(x, y)), picture.at(x, y), 4) != 0;
        EXPECT_EQ(wrong, 0) << c.rotation << ", " << c.flip;
    }
}

TEST_F(BitmapTest, FourQuarterTurnsGiveBackEveryByte) {
    Picture picture = noisePicture(123, 77, 1, 4);
    const MBITMAP source = bitmapOf(picture);
    // Both targets are used twice. After the second turn, upright holds the picture upside down,
    // so the last turn must overwrite it completely for the comparison to succeed.
    TestBitmap upright(kColorRgba32, 123, 77), lying(kColorRgba32, 77, 123);
    ASSERT_EQ(MdBitmapRotate(manager, &source, &lying, 90), kOk);
    ASSERT_EQ(MdBitmapRotate(manager, &lying, &upright, 90), kOk);
    ASSERT_EQ(MdBitmapRotate(manager, &upright, &lying, 90), kOk);
    ASSERT_EQ(MdBitmapRotate(manager, &lying, &upright, 90), kOk);
    EXPECT_TRUE(areEqual(source, upright));
}

// The quick way and post-processing, which doesn't know it.
TEST_F(BitmapTest, QuarterTurnsAreTheSameOnBothWays) {
    for (const uint32_t colorId : {kColorRgb565, kColorRgb24, kColorBgra32})
        for (const uint32_t orientation : {1, 3, 5, 7})
            for (const __tag_rect from : {__tag_rect{0, 0, 99, 70}, {3, 5, 80, 6}, {10, 9, 11, 70}}) {
                // These orientations swap width and height. The 77 x 1 rectangle becomes a column
                // and the 1 x 61 rectangle a single line, which tries the quick way at its
                // narrowest.
                const int32_t width = heightOf(from), height = widthOf(from);
                ExactBitmap source(colorId, 99, 70), quick(colorId, width + 3, height + 2),
                    plain(colorId, width + 3, height + 2);
                // Noise covers the whole pitch, padding too, so reading past the end of a line
                // brings in arbitrary values.
                for (size_t i = 0; i < size_t(source.bitmap.pitch[0]) * 70; ++i)
                    source.bitmap.plane[0][i] = uint8_t(hashAt(int(i), 0, 1));
                const __tag_rect to = {3, 2, width + 3, height + 2};
                ASSERT_TRUE(turnPacked(quick.bitmap, to, source.bitmap, from, orientation));
                MPPFormat fromFormat, toFormat;
                MPPParam param;
                ASSERT_EQ(MdUtilInitPPPara(&source.bitmap, &plain.bitmap, &from, &to, &param, &fromFormat, &toFormat),
                          kOk);
                // Has to be set before MPPCreate receives the parameters. It takes the same number
                // as turnPacked.
                param.rotate = orientation;
                MPPHandle conversion = nullptr;
                ASSERT_EQ(MPPCreate(&toFormat, &fromFormat, &param, &conversion), kOk);
                // Post-processing gets no target rectangle here, so the plane pointers themselves
                // are moved to the corners of the two rectangles.
                const Planes target = planesOf(plain.bitmap).at(plain.layout, to.left, to.top);
                const Planes origin = planesOf(source.bitmap).at(source.layout, from.left, from.top);
                ASSERT_EQ(MPProcess(conversion, target.plane, nullptr, target.pitch, origin.plane, origin.pitch), kOk);
                MPPDestroy(conversion);
                EXPECT_EQ(quick.bytes(), plain.bytes()) << std::hex << colorId << ", " << orientation;
            }
}

// Whatever a bitmap is made of, an edit gives the right pixels or says that it can't, within the planes' memory.
TEST_F(BitmapTest, EditsEveryColourId) {
    constexpr __tag_size kSizes[] = {{1, 1}, {3, 2}, {17, 9}};
    int edited = 0;
    for (const uint32_t colorId : kAllIds)
        for (const __tag_size size : kSizes) {
            SCOPED_TRACE(testing::Message() << std::hex << colorId << std::dec << ", " << size.cx << " x " << size.cy);
            GuardedBitmap source(colorId, size.cx, size.cy), same(colorId, size.cx, size.cy),
                turned(colorId, size.cy, size.cx), smaller(colorId, 1, 1);
            // The last pixel stands at column 0, 2 or 16. These are even, so formats whose pixels
            // share chroma in pairs can be cropped there too.
            const __tag_rect bounds = all(source), corner = {size.cx - 1, size.cy - 1, size.cx, size.cy};
            const auto isAnswer = [](Result result) { return result == kOk || result == kUnsupported; };
            const uint32_t filled = MdBitmapFillColor(manager, &source, 0x406080, &bounds, nullptr, 100);
            EXPECT_TRUE(isAnswer(filled)) << filled;
            const uint32_t flipped = MdBitmapFlip(manager, &source, &same, kFlipHorizontal);
            EXPECT_TRUE(isAnswer(flipped)) << flipped;
            if (filled == kOk && flipped == kOk && size.cx % 2 == 0) {
                EXPECT_EQ(source.bytes(), same.bytes()) << "one colour looks the same in a mirror";
            }
            // Whether an edit is supported must not depend on its kind, so turn and crop have to
            // answer exactly as the flip did.
            EXPECT_EQ(MdBitmapRotate(manager, &source, &turned, 90), flipped);
            EXPECT_EQ(MdBitmapCrop(manager, &source, &smaller, &corner), flipped);
            // Counts the combinations that could be flipped, so that the test can't pass by
            // finding everything unsupported.
            edited += flipped == kOk;

            GuardedBitmap rgba(kColorRgba32, size.cx, size.cy);
            const uint32_t out = MdBitmapColorConvert(manager, &source, &rgba);
            EXPECT_TRUE(isAnswer(out) || out == kBadArgument) << out;
            if (filled == kOk && out == kOk) {
                // A fill names its colours in the order of the bitmap's bytes.
                const bool is16 = colorId == kColorRgb565 || colorId == kColorBgr565;
                // Read back as RGBA, 0x406080 is 0x80, 0x60, 0x40, but 0x40, 0x60, 0x80 from a
                // 16-bit bitmap, whose first field takes the top byte of the colour. The tolerance
                // of 8 leaves room for what 565 and YUV lose.
                const int expected[4] = {is16 ? 0x40 : 0x80, 0x60, is16 ? 0x80 : 0x40, 255};
                // A YUV fill leaves out the last column of an odd width.
                const bool reached = colorFamily(colorId) != kFamilyYuv || size.cx > 1;
                for (int i = 0; i < 4 && reached; ++i) EXPECT_NEAR(rgba.plane[0][i], expected[i], 8) << i;
            }
        }
    // With three sizes for each id, at least a third of the combinations must have worked.
    EXPECT_GE(edited, int(std::size(kAllIds)));
}

TEST_F(BitmapTest, MovesThePixelsOfEveryColourId) {
    Picture picture = smoothPicture(64, 48);
    const MBITMAP original = bitmapOf(picture);
    // Both are 16 x 12 and fit the same target; they differ only in starting at an even or an odd
    // column.
    const __tag_rect rect = {8, 4, 24, 16}, odd = {7, 4, 23, 16};
    for (const uint32_t colorId : kAllIds) {
        SCOPED_TRACE(testing::Message() << std::hex << colorId);
        TestBitmap bitmap(colorId, 64, 48), turned(colorId, 64, 48), part(colorId, 16, 12);
        const uint32_t converted = MdBitmapColorConvert(manager, &original, &bitmap);
        ASSERT_EQ(converted, colorId == kColorIndex8 ? kUnsupported : kOk) << "nobody brings a palette";
        if (converted != kOk) continue;
        ASSERT_EQ(MdBitmapRotate(manager, &bitmap, &turned, 180), kOk);
        ASSERT_EQ(MdBitmapCrop(manager, &bitmap, &part, &rect), kOk);

        // An edit in the bitmap's own format and the same edit after conversion to RGB must give
        // equal bytes. What the first conversion lost doesn't matter, since both paths start from
        // the same converted bitmap.
        TestBitmap seen(kColorRgb24, 64, 48), seenTurned(kColorRgb24, 64, 48), seenPart(kColorRgb24, 16, 12);
        ASSERT_EQ(MdBitmapColorConvert(manager, &bitmap, &seen), kOk);
        ASSERT_EQ(MdBitmapColorConvert(manager, &turned, &seenTurned), kOk);
        ASSERT_EQ(MdBitmapColorConvert(manager, &part, &seenPart), kOk);
        TestBitmap expected(kColorRgb24, 64, 48), expectedPart(kColorRgb24, 16, 12);
        ASSERT_EQ(MdBitmapRotate(manager, &seen, &expected, 180), kOk);
        ASSERT_EQ(MdBitmapCrop(manager, &seen, &expectedPart, &rect), kOk);
        EXPECT_TRUE(areEqual(expected, seenTurned));
        EXPECT_TRUE(areEqual(expectedPart, seenPart));

        // The second of two pixels that share their chroma cannot stand first.
        const bool isPaired = colorFamily(colorId) == kFamilyYuv && !bitmap.plane[1];
        EXPECT_EQ(MdBitmapCrop(manager, &bitmap, &part, &odd), isPaired ? kUnsupported : kOk);
    }
}

TEST_F(BitmapTest, RefusesImpossibleEdits) {
    TestBitmap source(kColorBgr24, 10, 10), target(kColorBgr24, 10, 10), small(kColorBgr24, 4, 4);
    const __tag_rect bounds = all(source), empty = {2, 2, 2, 5}, outside = {0, 0, 11, 10};
    MBITMAP flat = source;
    flat.height = 0;
    // Works on a copy of the header, as the call wants a writable target and gets const ones here.
    // The pixel memory is still that of the original.
    const auto edit = [&](const MBITMAP* to, const __tag_rect& from, uint32_t rotation) {
        MBITMAP copy = *to;
        return MdBitmapCropRotFlipResample(manager, &source, &copy, &from, &bounds, rotation, kFlipNone);
    };
    EXPECT_EQ(edit(&target, bounds, 45), kBadArgument);
    EXPECT_EQ(edit(&target, empty, 0), kBadArgument);
    EXPECT_EQ(edit(&target, outside, 0), kBadArgument);
    // A target without lines counts as unsupported, unlike the bad angle and rectangles above.
    EXPECT_EQ(edit(&flat, bounds, 0), kUnsupported);
    // Conversion doesn't scale and calls another size unsupported, while a crop treats a rectangle
    // that differs from its target's size as a bad argument.
    EXPECT_EQ(MdBitmapColorConvert(manager, &source, &small), kUnsupported);
    EXPECT_EQ(MdBitmapCrop(manager, &source, &small, &bounds), kBadArgument);
    EXPECT_EQ(MdBitmapRotate(nullptr, &source, &target, 0), kBadArgument);
}

TEST_F(BitmapTest, DithersIntoItsRectangleOnly) {
    Picture picture = smoothPicture(64, 64);
    const MBITMAP source = bitmapOf(picture);
    TestBitmap target(kColorRgb565, 100, 100);
    const __tag_rect white = all(target), from = all(source), to = {20, 20, 84, 84};
    MdBitmapFillColor(manager, &target, 0xFFFFFF, &white, nullptr, 100);
    ASSERT_EQ(MdBitmapCropRotFlipResampleEx(manager, &source, &target, &from, &to, 0, kFlipNone, 1), kOk);
    // Walks the lines and columns just outside the rectangle, whose right and bottom of 84 are
    // exclusive. White is 0xFFFF in 565, so the two bytes give 255 together only if neither has
    // changed.
    for (int32_t i = 0; i < 100; ++i) {
        for (const uint8_t* pixel : {target.at(i, 19), target.at(i, 84), target.at(19, i), target.at(84, i)})
            ASSERT_EQ(pixel[0] & pixel[1], 255) << i;
    }
    // A view of the drawn part: it borrows the target's memory and keeps its pitch, so a step down
    // still passes 100 pixels.
    MBITMAP inner = target;
    inner.width = inner.height = 64;
    inner.plane[0] = target.at(20, 20);
    EXPECT_LT(difference(samplesOf(source), samplesOf(inner)).mean, 6);
}

TEST(ColourKey, GradesBetweenTwoColours) {
    TestBitmap image(kColorBgr24, 5, 1), mask(kColorGray8, 5, 1), wide(kColorGray8, 6, 1);
    // Between black and white the first byte of a pixel decides: 128, 0, 0 gives 128, 0, 9, 9
    // gives 0, and 255, 1, 1 gives 255.
    const uint8_t pixels[] = {0, 0, 0, 255, 255, 255, 128, 0, 0, 0, 9, 9, 255, 1, 1};
    std::copy(std::begin(pixels), std::end(pixels), image.plane[0]);
    ASSERT_EQ(MdGetMaskBuffer(&image, 0x000000, 0xFFFFFF, &mask), kOk);
    EXPECT_EQ(std::vector<uint8_t>(mask.plane[0], mask.plane[0] + 5), (std::vector<uint8_t>{0, 255, 128, 0, 255}));
    // Equal colours leave no range to grade over.
    EXPECT_EQ(MdGetMaskBuffer(&image, 5, 5, &mask), kBadArgument);
    EXPECT_EQ(MdGetMaskBuffer(&image, 0, 1, &wide), kBadArgument);
    EXPECT_EQ(MdGetMaskBuffer(&image, 0, 1, &image), kUnsupported);
}
