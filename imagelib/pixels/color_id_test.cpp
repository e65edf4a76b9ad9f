/*
 * Checks id translation, layout description and size arithmetic against literal expected values.
 * The cases sit in tables inside the tests, so a new case is usually a new row, and the `why`
 * texts are printed when a comparison fails. Rounding and the answers for unknown ids are part of
 * the expectations, so a change to either shows up here.
 */
#include "imagelib/pixels/color_id.h"

#include <gtest/gtest.h>

#include <tuple>

// Every row goes from old to new and then back, and the way back need not end at the start: 11
// becomes 0x50001210, which is packed layout code 2 with range bit 0x1000, and that returns as 7.
TEST(ColorId, TranslatesBetweenTheNumberings) {
    const struct {
        const char* why;
        uint32_t oldId, newId, back;
    } kCases[] = {
        {"the first pair wins over the second number", 11, 0x50001210, 7},
        {"one old id, two new ones", kOldRgba32, kColorRgba32, kOldRgba32},
        {"grey is full-range first", kOldGray8, 0x64001000, kOldGray8},
        {"5-5-5 stand in reverse order", kOldBgr555, kColorBgr555, kOldBgr555},
        {"no number of its own", kColorNv21, kColorNv21, kColorNv21},
        {"no counterpart", kOldLuminance8, kOldLuminance8, kOldLuminance8},
    };
    for (const auto& c : kCases) {
        EXPECT_EQ(MdUtilsOldColorID2New(c.oldId), c.newId) << c.why;
        EXPECT_EQ(MdUtilsNewColorID2Old(c.newId), c.back) << c.why;
    }
    // Two colour ids share the old number 36, so the old number alone cannot tell ARGB from RGBA.
    EXPECT_EQ(MdUtilsNewColorID2Old(kColorArgb32), kOldRgba32);
    // An id without range bits must find its old number too, although old to new answers
    // 0x64001000 for this grey.
    EXPECT_EQ(MdUtilsNewColorID2Old(kColorGray8), kOldGray8);
    EXPECT_EQ(MdUtilsNewColorID2Old(kColorYuv422Code2), kOldYuv422Code2);
}

TEST(ColorId, DescribesLayouts) {
    // 0x50001811 and 0x50003610 carry range bits, which must not disturb the description.
    const struct {
        uint32_t id;
        int32_t horizontal, vertical, bits, planes, interleave;
    } kCases[] = {
        {0x15000454, 1, 1, 16, 1, 1}, {0x16001777, 1, 1, 24, 1, 1}, {0x37001777, 1, 1, 32, 1, 1},
        {0x50001811, 2, 2, 8, 3, 1},  {0x50000803, 1, 4, 8, 3, 1},  {0x50000820, 3, 1, 8, 3, 1},
        {0x50003610, 1, 1, 16, 1, 1}, {0x50000400, 1, 1, 24, 1, 1}, {0x61000000, 1, 1, 8, 1, 1},
        {0x70000002, 2, 2, 8, 3, 2},  {0x44000000, 2, 2, 8, 3, 2},
    };
    for (const auto& c : kCases) {
        int32_t horizontal = 0, vertical = 0, bits = 0, planes = 0, interleave = 0;
        EXPECT_EQ(MdUtilsFormatColorIDEx(c.id, &horizontal, &vertical, &bits, &planes, &interleave), kOk);
        EXPECT_EQ(std::tie(horizontal, vertical, bits, planes, interleave),
                  std::tie(c.horizontal, c.vertical, c.bits, c.planes, c.interleave))
            << std::hex << c.id;
    }
    // One variable can stand for all four outputs because a refused id must leave them alone.
    int32_t untouched = 77;
    for (const uint32_t unknown : {0x18000000u, 0x50000812u, 0x33000777u}) {
        EXPECT_EQ(MdUtilsFormatColorID(unknown, &untouched, &untouched, &untouched, &untouched), kUnsupported);
        EXPECT_EQ(untouched, 77);
    }
}

TEST(ColorId, DescribesOldNumbersAndWhatPassesForThem) {
    // An id that neither numbering knows is answered with itself: 99 gives 99, 8 bits and 3
    // planes.
    const struct {
        uint32_t id, colorId;
        int32_t bits, planes;
    } kCases[] = {
        {kOldIndex8, kColorIndex8, 8, 1},       {kOldIndex1, kColorIndex1, 1, 1}, {kOldYuvPlanar41, 0x50001830, 8, 3},
        {kColorRgb24, kColorRgb24, 24, 1},      {kColorNv12, kColorNv12, 8, 3},   {99, 99, 8, 3},
        {kOldGrayAlpha16, kColorGray16, 16, 1}, {0x18000000, 0x18000000, 8, 1},
    };
    for (const auto& c : kCases) {
        int32_t bits = 0, planes = 0;
        EXPECT_EQ(MdUtilsFormatOldColorID(c.id, nullptr, nullptr, &bits, &planes), c.colorId);
        EXPECT_EQ(bits, c.bits) << c.id;
        EXPECT_EQ(planes, c.planes) << c.id;
    }
    EXPECT_EQ(MdUtilsGetColorDepth(kColorRgb24), 0);
    EXPECT_EQ(MdUtilsGetColorDepth(kColorRgba32), 32);
    EXPECT_EQ(MdUtilsGetColorDepth(kOldBgr444), 16);
    EXPECT_EQ(MdUtilsGetColorDepth(kOldLuminance8), 0);
}

TEST(FitSize, KeepsTheRatio) {
    // For 3000 x 4000 in 640 x 480 the height needs the factor 0.12, so fitting gives 360 x 480;
    // covering takes the width's factor and gives 640 x 853.
    const struct {
        const char* why;
        __tag_size box, picture, inside, cover;
    } kCases[] = {
        {"smaller pictures stay", {640, 480}, {40, 30}, {40, 30}, {40, 30}},
        {"the wider ratio decides", {640, 480}, {3000, 4000}, {360, 480}, {640, 853}},
        {"covering can enlarge", {300, 200}, {100, 600}, {33, 200}, {300, 1801}},
        {"a side never vanishes", {1, 1}, {1000, 3}, {1, 1}, {333, 1}},
        {"a ratio below a thousandth", {5000, 10}, {2, 4000}, {1, 10}, {5000, 4096000}},
    };
    for (const auto& c : kCases) {
        __tag_size inside = c.picture, cover = c.picture;
        double scale = 0;
        MdUtilsCalcFitinSize(c.box.cx, c.box.cy, &inside.cx, &inside.cy, &scale);
        EXPECT_EQ(inside, c.inside) << c.why << ": " << inside.cx << " x " << inside.cy;
        // The scale must be exactly 1.0 for a picture left as it was, and differ from it
        // otherwise.
        EXPECT_EQ(scale == 1.0, c.inside == c.picture) << c.why;
        MdUtilsCalcFitoutSize(c.box.cx, c.box.cy, &cover.cx, &cover.cy, nullptr);
        EXPECT_EQ(cover, c.cover) << c.why << ": " << cover.cx << " x " << cover.cy;
    }
}

TEST(Zoom, RoundsHalfUpAndKeepsAPixel) {
    __tag_size size = {5, 5};
    MdUtilsCalcZoomSize(&size.cx, &size.cy, 0.1);
    EXPECT_EQ(size, (__tag_size{1, 1}));
    // The expected edges match adding a half and cutting toward zero: -3 gives -1.5 + 0.5 = -1,
    // and -2 gives -0.5, cut to 0.
    __tag_rect rect = {-3, -2, 5, 7};
    EXPECT_EQ(MdUtilsCalcZoomRegion(&rect, 0.5), 4);
    EXPECT_EQ(rect, (__tag_rect{-1, 0, 3, 4}));
}
