/*
 * Holds the row drivers to the results of changeColors, which goes pixel by pixel. For one layout
 * and area, compare runs the same colour change three times: with changeColors, with
 * changeColorRows into another bitmap, and with changeColorRows in place. The first result is the
 * expected one for the other two. The second test works out by itself what changeLumaRows should
 * write, and compares the rest with an untouched twin of the target.
 */
#include "imagelib/effects/pixel_rows.h"

#include "imagelib/effects/pixel_drivers.h"
#include "imagelib/effects/test_effects.h"

using namespace effects;

namespace {

// Depends on all three colours and on the place.
Pixel mixed(const Pixel& rgb, int32_t x, int32_t y) {
    // The masks keep the results within 0 to 255, so the cast to uint8_t in changeRow loses
    // nothing. With green 10 at column 300, the new red is 310 & 255 = 54.
    return {{(rgb.c[1] + x) & 255, (3 * rgb.c[2] + y) & 255, rgb.c[0] ^ 85}};
}

template <class Yuv>
void compare(uint32_t color, const Rect& area) {
    // More than twice PixelRow::kMost, so a full line is cut into runs of 256, 256 and 89 pixels.
    // Both sizes are odd, which leaves 4:2:0 chroma cells at the right and bottom edges only
    // partly filled.
    constexpr Size kSize = {601, 9};
    PixelLayout layout;
    ASSERT_EQ(mbf_GetPixInfo(color == kColorNv21 ? kColorNv21Inside : color, &layout), kOk);
    const PaddedBitmap source(color, kSize.width, kSize.height, 1);
    // The last argument decides the filling: plain and fast must start alike because they are
    // compared whole, and inPlace must start as a copy of source.
    PaddedBitmap plain(color, kSize.width, kSize.height, 2), fast(color, kSize.width, kSize.height, 2),
        inPlace(color, kSize.width, kSize.height, 1);
    const auto bandOf = [&](const PaddedBitmap& to, const PaddedBitmap& from) {
        Band band;
        band.area = area;
        Surface(layout, planesAt(to, 0, 0), 0, 0).getRows(layout, kSize.height, band.to);
        Surface(layout, planesAt(from, 0, 0), 0, 0).getRows(layout, kSize.height, band.from);
        return band;
    };
    const auto changeRow = [](PixelRow& row) {
        for (int32_t i = 0; i < row.count; ++i) {
            const Pixel pixel = mixed({{row.c[0][i], row.c[1][i], row.c[2][i]}}, row.x + i, row.y);
            for (int k = 0; k < 3; ++k) row.c[k][i] = static_cast<uint8_t>(pixel.c[k]);
        }
    };
    EXPECT_EQ(changeColors<Yuv>(layout, bandOf(plain, source),
                                [](Pixel& rgb, int32_t x, int32_t y) { rgb = mixed(rgb, x, y); }),
              kOk);
    EXPECT_EQ(changeColorRows<Yuv>(layout, bandOf(fast, source), changeRow), kOk);
    EXPECT_EQ(changeColorRows<Yuv>(layout, bandOf(inPlace, inPlace), changeRow), kOk);
    EXPECT_TRUE(fast == plain);
    EXPECT_TRUE(fast.isPaddingWhole());
    // Outside the area inPlace still has the bytes of source while plain has its own filling, so
    // only the first plane within the area can be compared.
    for (int32_t y = area.top; y < area.bottom; ++y)
        EXPECT_EQ(std::memcmp(planesAt(inPlace, area.left, y).plane[0], planesAt(plain, area.left, y).plane[0],
                              static_cast<size_t>(source.layout.lineBytes(0, area.right - area.left))),
                  0);
}

}  // namespace

TEST(PixelRows, GiveTheBytesOfThePlainLoops) {
    // The last area starts at the odd column 255, where a 4:2:0 run is one shorter: 255 pixels,
    // then 4. Its only line, 3, is the lower one of a chroma cell.
    for (const uint32_t color : {kColorBgr24, kColorRgb24, kColorBgra32, kColorRgba32, kColorAbgr32, kColorRgbx32,
                                 kColorRgb565, kColorBgr565, kColorRgb666, kColorYuvPlanar22, kColorNv21})
        for (const Rect& area : {Rect{0, 0, 601, 9}, Rect{1, 1, 600, 8}, Rect{3, 2, 4, 3}, Rect{255, 3, 514, 4}}) {
            SCOPED_TRACE(testing::Message() << std::hex << color << std::dec << ", from column " << area.left);
            compare<Yuv10>(color, area);
            compare<Yuv10Floor>(color, area);
            compare<Yuv8Floor>(color, area);
            compare<Yuv8>(color, area);
        }
}

TEST(PixelRows, LumaAloneLeavesTheChroma) {
    PixelLayout layout;
    ASSERT_EQ(mbf_GetPixInfo(kColorYuvPlanar22, &layout), kOk);
    const PaddedBitmap source(kColorYuvPlanar22, 300, 3, 1), to(kColorYuvPlanar22, 300, 3, 2);
    const PaddedBitmap before(kColorYuvPlanar22, 300, 3, 2);
    Band band;
    band.area = {1, 1, 299, 3};
    Surface(layout, planesAt(to, 0, 0), 0, 0).getRows(layout, 3, band.to);
    Surface(layout, planesAt(source, 0, 0), 0, 0).getRows(layout, 3, band.from);
    EXPECT_EQ(changeLumaRows(layout, band,
                             [](PixelRow& row) {
                                 // The band is cut into runs of 256 and 42 pixels, so a wrong
                                 // row.x in the second run would show here.
                                 for (int32_t i = 0; i < row.count; ++i) row.c[0][i] ^= (row.x + i) & 255;
                             }),
              kOk);
    for (int32_t y = 0; y < 3; ++y)
        for (int32_t x = 0; x < 300; ++x) {
            // Needs no lower limit for y, as the area ends at the last line.
            const bool isInside = y >= 1 && x >= 1 && x < 299;
            const int expected =
                isInside ? *planesAt(source, x, y).plane[0] ^ (x & 255) : *planesAt(before, x, y).plane[0];
            ASSERT_EQ(*planesAt(to, x, y).plane[0], expected) << x << ", " << y;
            ASSERT_EQ(*planesAt(to, x, y).plane[1], *planesAt(before, x, y).plane[1]);
        }
}
