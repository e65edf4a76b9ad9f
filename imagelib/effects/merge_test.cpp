/*
 * Checks merges through the public calls: makes a handle, runs it over an area at once or in bands
 * of lines, and compares the bytes that come out. Merge refers to the bitmaps of one merge and
 * runs them, region says which part may change, and isBlended computes each sample again in
 * floating point. A merge in place overwrites its source, so isBlended needs samples of an equal
 * bitmap that was left alone.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <optional>

#include "imagelib/effects/test_effects.h"
#include "imagelib/pixels/color_id.h"
#include "testing/compare.h"

namespace {

// Rgb555 has neither byte samples nor 565 fields, so isBlendedInRows turns it down and the slow
// way is covered too.
constexpr uint32_t kColors[] = {kColorRgb565,      kColorBgr565,      kColorBgr24,       kColorRgb24,
                                kColorBgra32,      kColorRgba32,      kColorArgb32,      kColorRgbx32,
                                kColorGray8,       kColorYuvPlanar11, kColorYuvPlanar21, kColorYuvPlanar22,
                                kColorYuvPlanar41, kColorYuvPlanar24, kColorNv21,        kColorRgb555};

struct Point {
    int32_t x, y;
};

struct Merge {
    PaddedBitmap& to;
    const PaddedBitmap& from;
    const PaddedBitmap* picture = nullptr;
    Point at = {0, 0};
    const PaddedBitmap* mask = nullptr;
    Point maskAt = {0, 0};
    int32_t opacity = 100;
    uint8_t color[3] = {};

    __tag_rect region() const {
        __tag_rect region = {0, 0, to.bitmap.width, to.bitmap.height};
        const auto clip = [&](const PaddedBitmap* bitmap, Point place) {
            if (bitmap)
                region = intersect(region,
                                   {place.x, place.y, place.x + bitmap->bitmap.width, place.y + bitmap->bitmap.height});
        };
        clip(picture, at);
        clip(mask, maskAt);
        return region;
    }

    // In lines of so many at a time.
    void run(__tag_rect area, int32_t lines = 1 << 20) const {
        MIPMergeParam param = {opacity, {color[0], color[1], color[2], 0}};
        MIPEffect effect = {picture ? kEffectMergePicture : kEffectMergeColor, &param, sizeof param};
        const MIPEffectList list = {&effect, 1, 0};
        MIPHandle handle = nullptr;
        ASSERT_EQ(MIPCreateMerge(&to.bitmap, &from.bitmap, picture ? &picture->bitmap : nullptr,
                                 mask ? &mask->bitmap : nullptr, &list, &handle),
                  kOk);
        const __tag_rect expected = region();
        for (int32_t top = area.top; top < area.bottom; top += lines) {
            const int32_t bottom = std::min(area.bottom - top, lines) + top;
            const MIPPlanes target = planesAt(to, area.left, top), source = planesAt(from, area.left, top);
            MIPPlanes second = {}, weights = {};
            // The planes have to address what lies under the rectangle's first pixel. For a
            // picture at (8, 4) and an area from (0, 0) that is (-8, -4), outside the picture, so
            // the merge must clip before it reads.
            if (picture) second = planesAt(*picture, area.left - at.x, top - at.y);
            if (mask) weights = planesAt(*mask, area.left - maskAt.x, top - maskAt.y);
            MIPMergeRect rect = {area.left, top, area.right, bottom, at.x, at.y, maskAt.x, maskAt.y};
            ASSERT_EQ(MIPMerge(handle, &target, &source, picture ? &second : nullptr, mask ? &weights : nullptr, &rect),
                      kOk);
            const __tag_rect written = {rect.left, rect.top, rect.right, rect.bottom};
            // The expected rectangle begins at column 0, so the area has to span all columns of
            // the region. Bands that miss the region are compared too.
            EXPECT_EQ(written, intersect(expected, {0, top, to.bitmap.width, bottom}));
        }
        MIPDestroy(handle);
    }
    void run() const { run(region()); }
};

// What the bytes should be, in floating point: each sample goes by the last of its pixels that lie in the region.
testing::AssertionResult isBlended(const Merge& merge, const std::vector<Picture>& before) {
    // Needs a merge with a second picture; its bitmap is read without a check.
    const std::vector<Picture> after = samplesOf(merge.to.bitmap), picture = samplesOf(merge.picture->bitmap);
    const __tag_rect region = merge.region();
    const bool is16Bit = merge.to.layout.bits == 16;
    // Byte blends end a little short: 255 over 0 at full opacity gives 252, 3 off the exact value.
    // A mask is allowed one more, and 16-bit fields are coarser than bytes.
    const double limit = is16Bit ? 17 : merge.mask ? 5 : 4;
    for (size_t p = 0; p < after.size(); ++p) {
        const int across = p ? merge.to.layout.horizontal : 1, down = p ? merge.to.layout.vertical : 1;
        for (int y = 0; y < after[p].height; ++y)
            for (int x = 0; x < after[p].width; ++x) {
                // With two pixels to a chroma sample and a region from 7 to 61, sample 3 covers
                // pixels 6 and 7 and goes by 7, while sample 30 goes by 60, the last column
                // inside. Sample 2 ends at pixel 5 and has to stay as it was.
                const int lastX = std::min((x + 1) * across, region.right) - 1;
                const int lastY = std::min((y + 1) * down, region.bottom) - 1;
                const bool inside =
                    lastX >= std::max(region.left, x * across) && lastY >= std::max(region.top, y * down);
                for (int c = 0; c < after[p].channels; ++c) {
                    double expected = before[p].at(x, y)[c];
                    const int actual = after[p].at(x, y)[c];
                    if (inside && c < 3) {
                        const uint8_t* partner =
                            picture[p].at((lastX - merge.at.x) / across, (lastY - merge.at.y) / down);
                        // The mask is indexed by pixels for chroma as well. Opacity 50 and a mask
                        // byte of 51 give 0.5 * (1 - 0.2) = 0.4.
                        double weight = merge.opacity / 100.0;
                        if (merge.mask)
                            weight *=
                                1 - merge.mask->bitmap.plane[0][(lastY - merge.maskAt.y) * merge.mask->bitmap.pitch[0] +
                                                                lastX - merge.maskAt.x] /
                                        255.0;
                        expected += (partner[c] - expected) * weight;
                    }
                    // Samples outside the region and a fourth channel get no tolerance: they have
                    // to keep their values exactly.
                    if (std::abs(actual - expected) > (inside && c < 3 ? limit : 0))
                        return testing::AssertionFailure() << "plane " << p << ", (" << x << ", " << y << "), channel "
                                                           << c << ": " << actual << " instead of " << expected;
                }
            }
    }
    return testing::AssertionSuccess();
}

}  // namespace

// At an odd size, the last chroma samples of a line or column stand for fewer pixels than the
// others. source and inPlace are built alike, so source still shows what inPlace held before its
// run.
TEST(Merge, BlendsEveryLayout) {
    for (const uint32_t color : kColors)
        for (const bool masked : {false, true})
            for (const int32_t opacity : {100, 50, 17}) {
                SCOPED_TRACE(testing::Message() << std::hex << color << std::dec << " at " << opacity << masked);
                const PaddedBitmap source(color, 61, 47), picture(color, 61, 47, 2), mask(kColorGray8, 61, 47, 3);
                PaddedBitmap inPlace(color, 61, 47), other(color, 61, 47, 4);
                const Merge merge = {inPlace, inPlace, &picture, {}, masked ? &mask : nullptr, {}, opacity, {}};
                merge.run();
                EXPECT_TRUE(isBlended(merge, samplesOf(source.bitmap)));
                Merge{other, source, &picture, {}, merge.mask, {}, opacity, {}}.run();
                EXPECT_TRUE(inPlace == other) << "a second buffer gets the same bytes";
            }
}

// Pins the rounding and the limits of the opacity: 250 and -1 act as 100, and 0 acts as 1, where 1
// % of 255 is 2.55 and comes out as 2. A mask of -1 stands for none.
TEST(Merge, GivesTheseBytes) {
    const struct {
        uint8_t source, partner;
        int32_t opacity;
        int expected;
    } cases[] = {{0, 255, 100, 252}, {255, 0, 100, 2},  {100, 200, 50, 149},
                 {0, 255, 250, 252}, {0, 255, -1, 252}, {0, 255, 0, 2}};
    for (const uint32_t color : {kColorGray8, kColorRgb24, kColorBgra32, kColorYuvPlanar22, kColorNv21})
        for (const auto& c : cases)
            for (const int mask : {-1, 0, 255}) {
                PaddedBitmap bitmap(color, 6, 6), picture(color, 6, 6), weights(kColorGray8, 6, 6);
                for (int p = 0; p < 3; ++p) bitmap.fill(p, c.source), picture.fill(p, c.partner);
                weights.fill(0, static_cast<uint8_t>(mask));
                Merge{bitmap, bitmap, &picture, {}, mask < 0 ? nullptr : &weights, {}, c.opacity, {}}.run();
                const std::vector<Picture> samples = samplesOf(bitmap.bitmap);
                for (const Picture& plane : samples)
                    for (int i = 0; i < std::min(plane.channels, 3); ++i) {
                        const int expected = mask == 255 ? c.source : c.expected;
                        // The comparison serves as the tolerance: 1 under a mask of 0, else 0, so
                        // a mask of 255 has to keep the source to the byte.
                        EXPECT_NEAR(plane.samples[i], expected, mask == 0) << std::hex << color << " mask " << mask;
                    }
            }
}

TEST(Merge, LandsWhereItShould) {
    struct Case {
        const char* why;
        int32_t width, height;
        Point at;
        std::optional<Point> maskAt;
        int32_t maskWidth, maskHeight;
    };
    // In the last case the picture ends at -301 + 600 = 299 and the mask at 300, so columns 0 to
    // 298 are blended. For 24-bit pixels that takes two pieces, 256 and 43 cells.
    constexpr Case kCases[] = {
        {"inside", 20, 15, {8, 4}, {}, 0, 0},
        {"a small one at an odd place", 4, 4, {1, 1}, {}, 0, 0},
        {"one pixel", 1, 1, {7, 9}, {}, 0, 0},
        {"over the left edge", 20, 15, {-7, 5}, {}, 0, 0},
        {"over the top edge", 20, 15, {5, -7}, {}, 0, 0},
        {"over the right edge", 20, 15, {50, 5}, {}, 0, 0},
        {"over the bottom edge", 20, 15, {5, 40}, {}, 0, 0},
        {"over the first corner", 21, 13, {-3, -5}, {}, 0, 0},
        {"over the last corner", 21, 13, {51, 43}, {}, 0, 0},
        {"larger than the picture", 80, 70, {-9, -10}, {}, 0, 0},
        {"under a smaller mask", 30, 30, {9, 5}, Point{12, 11}, 13, 7},
        {"under a mask that begins before it", 30, 30, {9, 5}, Point{2, -3}, 17, 19},
        {"at odd places, with a mask", 31, 30, {10, 7}, Point{13, 8}, 40, 40},
        {"wider than a piece of a row", 600, 3, {-301, 3}, Point{-299, 2}, 599, 5},
    };
    for (const uint32_t color : kColors)
        for (const Case& c : kCases) {
            SCOPED_TRACE(testing::Message() << c.why << std::hex << ", " << color);
            const int32_t width = c.width > 500 ? 561 : 61;
            const PaddedBitmap before(color, width, 47), picture(color, c.width, c.height, 2);
            const PaddedBitmap mask(kColorGray8, std::max(c.maskWidth, 1), std::max(c.maskHeight, 1), 3);
            PaddedBitmap bitmap(color, width, 47), whole(color, width, 47), bands(color, width, 47);
            const auto merge = [&](PaddedBitmap& to) {
                return Merge{to, to, &picture, c.at, c.maskAt ? &mask : nullptr, c.maskAt.value_or(Point{}), 90, {}};
            };
            merge(bitmap).run();
            EXPECT_TRUE(isBlended(merge(bitmap), samplesOf(before.bitmap)));
            EXPECT_TRUE(bitmap.isPaddingWhole());
            merge(whole).run({0, 0, width, 47});
            EXPECT_TRUE(whole == bitmap) << "the region is clipped in any case";
            // Bands of 7 or 1 lines part lines that share a chroma line, and still have to give
            // the bytes of a single run. In place, a chroma line blended twice would show.
            for (const int lines : {7, 1})
                for (const PaddedBitmap* from : {static_cast<const PaddedBitmap*>(&bands), &before}) {
                    bands.copyFrom(before);
                    // Hides the bitmap of the same name, and just lends its picture, mask, places
                    // and opacity.
                    const Merge whole = merge(bands);
                    Merge{bands, *from, whole.picture, whole.at, whole.mask, whole.maskAt, whole.opacity, {}}.run(
                        {0, 0, width, 47}, lines);
                    EXPECT_TRUE(bands == bitmap) << "in bands of " << lines;
                }
        }
}

// Lays a colour at full opacity over black, where values come out slightly low: 10 gives 9. Red
// has a Y of 76, which becomes 75. In Rgb565 red is 0xF800, so the byte 0x00 lies first in memory.
TEST(Merge, ColorsInsteadOfAPicture) {
    struct Case {
        uint32_t color;
        uint8_t fill[3], expected[3];
    };
    // Packed pixels as they lie in memory, planar ones as Y, U, V.
    constexpr Case kCases[] = {
        {kColorBgr24, {10, 20, 30}, {9, 19, 29}},        {kColorRgb24, {10, 20, 30}, {9, 19, 29}},
        {kColorBgra32, {10, 20, 30}, {9, 19, 29}},       {kColorRgba32, {10, 20, 30}, {9, 19, 29}},
        {kColorRgb565, {255, 0, 0}, {0x00, 0xF8, 0}},    {kColorBgr565, {255, 0, 0}, {0x1F, 0x00, 0}},
        {kColorYuvPlanar22, {255, 0, 0}, {75, 85, 253}}, {kColorYuvPlanar11, {255, 0, 0}, {75, 85, 253}},
        {kColorNv21, {255, 0, 0}, {75, 85, 253}},        {kColorGray8, {255, 0, 0}, {75, 0, 0}},
    };
    for (const Case& c : kCases)
        for (const bool masked : {false, true}) {
            SCOPED_TRACE(testing::Message() << std::hex << c.color << (masked ? " masked" : ""));
            PaddedBitmap bitmap(c.color, 9, 7), mask(kColorGray8, 9, 7);
            mask.fill(0, 0);
            bitmap.fill(0, 0);
            bitmap.fill(1, 128);
            bitmap.fill(2, 128);
            MIPMergeParam param = {100, {c.fill[0], c.fill[1], c.fill[2], 0}};
            MIPEffect effect = {kEffectMergeColor, &param, sizeof param};
            const MIPEffectList list = {&effect, 1, 0};
            MIPHandle handle = nullptr;
            ASSERT_EQ(MIPCreateMerge(&bitmap.bitmap, &bitmap.bitmap, nullptr, masked ? &mask.bitmap : nullptr, &list,
                                     &handle),
                      kOk);
            const MIPPlanes planes = planesAt(bitmap, 0, 0), weights = planesAt(mask, 0, 0);
            if (masked) {
                // A rectangle of zeros asks for the whole picture and comes back with the real
                // size.
                MIPMergeRect whole = {};
                EXPECT_EQ(MIPMerge(handle, &planes, &planes, nullptr, &weights, &whole), kOk);
                EXPECT_EQ(whole.right, 9);
            } else {
                EXPECT_EQ(MIPProcess(handle, &planes, &planes, nullptr), kOk);
            }
            MIPDestroy(handle);
            const bool isPlanar = bitmap.layout.planes > 1;
            const int size = isPlanar ? 3 : bitmap.layout.bits / 8;
            for (int i = 0; i < std::min(size, 3); ++i) {
                // Packed layouts are checked at their second pixel, size bytes on, planar ones at
                // the first sample of each plane.
                const int actual = isPlanar ? planes.plane[i][0] : planes.plane[0][size + i];
                // Again a truth value as tolerance: 1 under a mask, but 0 for 16-bit pixels and
                // without a mask.
                EXPECT_NEAR(actual, c.expected[i], masked && bitmap.layout.bits != 16) << "byte " << i;
            }
        }
}
