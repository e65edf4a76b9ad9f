/*
 * Checks which source pixels a converted picture is made of and where dithering raises a colour by
 * one level. A test fills an 8 x 8 source, passes a Conversion to run(), and compares the
 * destination with numbers worked out beforehand, with the source, or with a second conversion.
 * blocks() builds the parameters, and its stageMode chooses the walk, so one picture can have
 * different right answers.
 */
#include <gtest/gtest.h>

#include "imagelib/postprocess/mpp.h"
#include "testing/guarded_picture.h"

// What single pixels, blocks and the fixed routines do differently: where chroma comes from, and dithering.

namespace postprocess {
namespace {

// Bit 0x1000 stands for full range, so these two YCbCr formats convert into each other without
// rescaling; 0x50000811 further down is limited.
constexpr uint32_t kRgb565 = 0x15000454, kI420 = 0x50001811, kYuv444 = 0x50001800;

struct Conversion {
    uint32_t to, from;
    int width, height;  // of the destination; the source is 8 x 8
    MPPParam param;
};

// The source must be 8 x 8. A failed ASSERT_EQ leaves only this function, and the calling test
// goes on with a destination that was not written.
void run(const Conversion& conversion, GuardedPicture& to, const GuardedPicture& from) {
    const MPPFormat destination = {conversion.to, conversion.width, conversion.height, nullptr};
    const MPPFormat source = {conversion.from, 8, 8, nullptr};
    MPPHandle handle = nullptr;
    ASSERT_EQ(MPPCreate(&destination, &source, &conversion.param, &handle), 0u);
    EXPECT_EQ(MPProcess(handle, to.plane, nullptr, to.pitch, from.plane, from.pitch), 0u);
    MPPDestroy(handle);
}

MPPParam blocks(int32_t stageMode, uint32_t rotate = 0, int32_t cpuLevel = 0) {
    MPPParam param = {};
    param.resample = kResampleNearest, param.stageMode = stageMode, param.rotate = rotate, param.cpuLevel = cpuLevel;
    return param;
}

uint16_t pixel565(const GuardedPicture& picture, int x, int y) {
    const uint8_t* bytes = &picture.sample(0, x, y);
    return static_cast<uint16_t>(bytes[0] | bytes[1] << 8);
}

// Every source pixel has a blue of its own, so Cb tells which one a sample was made of.
TEST(Walks, TakeChromaFromOnePixelOfAGroup) {
    const struct {
        const char* why;
        Conversion conversion;
        // The first pair counts chroma samples of the destination, the second names the source
        // pixel expected in that sample. With rotate 3, destination (x, y) shows source (y, 7 -
        // x), so (1, 7) is what lands on destination pixel (0, 1).
        int sampleX, sampleY, pixelX, pixelY;
    } cases[] = {
        {"single pixels: the last one", {kI420, 0x16001777, 8, 8, blocks(1)}, 0, 0, 1, 1},
        {"single pixels, 90 degrees", {kI420, 0x16001777, 8, 8, blocks(1, 3)}, 0, 0, 1, 7},
        {"general: the first of the source", {kI420, 0x16001777, 8, 8, blocks(2)}, 1, 1, 2, 2},
        {"general, mirrored", {kI420, 0x16001777, 8, 8, blocks(2, 2)}, 0, 0, 6, 0},
        {"blocks: the first of the destination", {kI420, 0x16001777, 8, 8, blocks(3)}, 1, 1, 2, 2},
        {"blocks, mirrored", {kI420, 0x16001777, 8, 8, blocks(3, 2)}, 0, 0, 7, 0},
        {"blocks with multiplies, mirrored", {kI420, 0x16001777, 8, 8, blocks(3, 2, 3)}, 1, 0, 5, 0},
        {"blocks, axes exchanged", {kI420, 0x16001777, 8, 8, blocks(3, 1)}, 1, 0, 0, 2},
        {"4 x 4, half the size", {kI420, 0x16001777, 4, 4, blocks(3)}, 1, 1, 4, 4},
        {"4 x 4, half the size, mirrored", {kI420, 0x16001777, 4, 4, blocks(3, 2)}, 0, 0, 4, 0},
        {"4:2:2 keeps every row", {0x50001810, 0x16001777, 8, 8, blocks(3)}, 1, 3, 2, 3},
        {"packed 4:2:2", {0x50001010, 0x16001777, 8, 8, blocks(3)}, 1, 3, 2, 3},
    };
    for (const auto& c : cases) {
        GuardedPicture source(c.conversion.from, 8, 8);
        GuardedPicture destination(c.conversion.to, c.conversion.width, c.conversion.height);
        source.clear(0);
        // Byte 2 is blue. Full-range Cb is blue / 2 + 128 when red and green are 0, so pixel i
        // gives exactly 128 + i: pixel (1, 1) is number 9, has blue 18 and gives 137. Doubling i
        // keeps neighbours from falling on the same Cb.
        for (int i = 0; i < 64; ++i) (&source.sample(0, i % 8, i / 8))[2] = static_cast<uint8_t>(2 * i);
        run(c.conversion, destination, source);
        const PixelLayout& layout = destination.layout();
        // sample() takes pixel coordinates, hence the step from sample to pixel.
        const int found = destination.sample(1, c.sampleX * layout.subX[1], c.sampleY * layout.subY[1]) - 128;
        EXPECT_EQ(found, c.pixelY * 8 + c.pixelX) << c.why << ": pixel " << found % 8 << ' ' << found / 8;
    }
}

// Enlarged from 8 to 10, pixel 3 of a row lies in the second chroma sample and pixel 2 in the first.
TEST(Walks, ShareChromaInsideABlock) {
    for (const int mode : {1, 2}) {
        const Conversion conversion = {kYuv444, kI420, 10, 10, blocks(mode)};
        GuardedPicture source(kI420, 8, 8), destination(kYuv444, 10, 10);
        source.clear(0);
        for (int x = 0; x < 8; x += 2) source.sample(1, x, 0) = static_cast<uint8_t>(x / 2);
        run(conversion, destination, source);
        EXPECT_EQ(destination.sample(1, 2, 0), 0);
        // Pixel 3 starts at 3 * 8 / 10 = 2.4, source column 2 and chroma sample 1. Mode 1 looks
        // that up for the pixel itself; mode 2 gives it the chroma of pixel 2, which starts at 1.6
        // and so has sample 0.
        EXPECT_EQ(destination.sample(1, 3, 0), mode == 1 ? 1 : 0);
    }
}

// With the same size and no range to change, every walk only moves samples.
TEST(Walks, MoveSamplesBetweenLayouts) {
    constexpr uint32_t kIds[] = {kI420,      kYuv444,    0x50001810, 0x50001801, 0x50001a11,
                                 0x50001010, 0x50001310, 0x50001610, 0x70001002, 0x70001003};
    for (const uint32_t from : kIds)
        for (const uint32_t to : kIds)
            for (const int mode : {2, 3}) {
                GuardedPicture source(from, 8, 8), destination(to, 8, 8);
                source.fill(from);
                run({to, from, 8, 8, blocks(mode)}, destination, source);
                for (int y = 0; y < 8; ++y)
                    for (int x = 0; x < 8; ++x) {
                        EXPECT_EQ(destination.sample(0, x, y), source.sample(0, x, y));
                        // The sample that covers the first pixel of the destination's group.
                        const PixelLayout& layout = destination.layout();
                        // Rounds down to the first pixel of the group: with two pixels to a
                        // sample, x = 3 goes to 2. A 4:4:4 destination has groups of one pixel, so
                        // each keeps its own chroma.
                        const int groupX = x / layout.subX[1] * layout.subX[1];
                        const int groupY = y / layout.subY[1] * layout.subY[1];
                        for (int c = 1; c < 3; ++c)
                            ASSERT_EQ(destination.sample(c, x, y), source.sample(c, groupX, groupY))
                                << std::hex << from << " to " << to << std::dec << " mode " << mode << " at " << x
                                << ' ' << y;
                    }
            }
}

TEST(Walks, DitherInTheirOrder) {
    GuardedPicture source(kI420, 8, 8), destination(kRgb565, 8, 8);
    source.clear(128);
    // 132 / 8 is 16.5. Cut off, that is level 16 everywhere; with dithering the odd columns get 17
    // in every row.
    for (int i = 0; i < 64; ++i) source.sample(0, i % 8, i / 8) = 132;  // half-way between two levels of red
    MPPParam param = blocks(3);
    run({kRgb565, kI420, 8, 8, param}, destination, source);
    for (int i = 0; i < 64; ++i) EXPECT_EQ(pixel565(destination, i % 8, i / 8) >> 11, 16);
    param.dither = 1;
    run({kRgb565, kI420, 8, 8, param}, destination, source);
    for (int i = 0; i < 64; ++i) EXPECT_EQ(pixel565(destination, i % 8, i / 8) >> 11, i % 2 ? 17 : 16);
}

TEST(Walks, FillSquaresAtTwiceTheSize) {
    GuardedPicture source(kI420, 8, 8), destination(kRgb565, 16, 16), same(kRgb565, 8, 8);
    source.fill(7);
    run({kRgb565, kI420, 16, 16, blocks(3)}, destination, source);
    // The conversion at the same size supplies the expected colours, so this test depends on
    // placement and not on the exact arithmetic.
    run({kRgb565, kI420, 8, 8, blocks(3)}, same, source);
    for (int y = 0; y < 16; ++y)
        for (int x = 0; x < 16; ++x) EXPECT_EQ(pixel565(destination, x, y), pixel565(same, x / 2, y / 2));
}

TEST(FixedRoutines, DitherFlatGreyExactly) {
    MPPParam param = blocks(3);
    param.dither = 1;
    GuardedPicture rgb(0x16000777, 8, 8), yuv(0x50000811, 8, 8), destination(kRgb565, 8, 8);
    rgb.clear(128);
    run({kRgb565, 0x16000777, 8, 8, param}, destination, rgb);
    // 128 is exactly level 16 of 32 and level 32 of 64, so dithering has no remainder to spread:
    // 16 << 11 | 32 << 5 | 16 is 0x8410.
    for (int i = 0; i < 64; ++i) EXPECT_EQ(pixel565(destination, i % 8, i / 8), 0x8410);

    // Luma 130 is 133.2, five eighths above level 16: as many pixels show level 17, the same ones in each row of a
    // pair.
    yuv.clear(128);
    for (int i = 0; i < 64; ++i) yuv.sample(0, i % 8, i / 8) = 130;
    run({kRgb565, 0x50000811, 8, 8, param}, destination, yuv);
    int upper = 0;
    for (int i = 0; i < 64; ++i) upper += pixel565(destination, i % 8, i / 8) >> 11 == 17;
    EXPECT_NEAR(upper, 64 * 5 / 8, 4);
    for (int i = 0; i < 16; ++i) EXPECT_EQ(pixel565(destination, i % 8, 0), pixel565(destination, i % 8, 1));
}

TEST(FixedRoutines, ShowPackedPairsInFullRange) {
    GuardedPicture source(0x70000008, 8, 8), destination(kRgb565, 8, 8);
    source.clear(100);
    for (int i = 0; i < 64; ++i) source.sample(0, i % 8, i / 8) = static_cast<uint8_t>(i % 2 ? 255 : 0);
    run({kRgb565, 0x70000008, 8, 8, blocks(1)}, destination, source);
    // Chroma 100 is 28 below the middle, which lowers red and blue and raises green. The id has no
    // full-range bit, yet full range is expected: stretching luma from limited range would leave
    // green near 15, level 3 instead of 7.
    EXPECT_EQ(pixel565(destination, 0, 0), 28 >> 2 << 5);  // red and blue end at 0
    EXPECT_EQ(pixel565(destination, 1, 3), 217 >> 3 << 11 | 255 >> 2 << 5 | 207 >> 3);
}

TEST(FixedRoutines, ResampleIntoPairsOfChroma) {
    for (const uint32_t rotate : {0u, 3u, 5u}) {
        GuardedPicture source(0x50000811, 8, 8), destination(0x70000003, 16, 16);
        source.fill(3);
        run({0x70000003, 0x50000811, 16, 16, blocks(3, rotate)}, destination, source);
        for (int y = 0; y < 16; ++y)
            for (int x = 0; x < 16; ++x) {
                // Maps a destination pixel back to the source at double scale: pixel (0, 0) comes
                // from source (0, 7) with rotate 3 and from (7, 0) with rotate 5. The four pixels
                // that share a chroma pair come from one source pixel, so it doesn't matter which
                // of them supplies it.
                const int turnedX = rotate == 0 ? x : rotate == 3 ? y : 15 - y;
                const int turnedY = rotate == 0 ? y : rotate == 3 ? 15 - x : x;
                for (int c = 0; c < 3; ++c)
                    ASSERT_EQ(destination.sample(c, x, y), source.sample(c, turnedX / 2, turnedY / 2)) << rotate;
            }
    }
}

TEST(FixedRoutines, InterpolateLumaOnly) {
    MPPParam param = blocks(4);
    param.resample = kResampleBilinear;
    GuardedPicture source(0x50000811, 8, 8), destination(0x50000811, 16, 16);
    for (int i = 0; i < 64; ++i) {
        source.sample(0, i % 8, i / 8) = static_cast<uint8_t>(16 * (i % 8) + i / 8 * 8);
        // Pixels that share a chroma sample write the same value to it, so the order of writing
        // has no effect.
        source.sample(1, i % 8, i / 8) = source.sample(2, i % 8, i / 8) = static_cast<uint8_t>(i % 8 / 2 * 50);
    }
    run({0x50000811, 0x50000811, 16, 16, param}, destination, source);
    EXPECT_EQ(destination.sample(0, 0, 0), 0);
    // Pixel centres are matched: (4 + 0.5) / 2 - 0.5 = 1.75 columns, times 16 is 28. Row 3 lies at
    // 1.25, which adds 10.
    EXPECT_EQ(destination.sample(0, 4, 0), 28);  // a quarter before column 2
    EXPECT_EQ(destination.sample(0, 4, 3), 38);  // and a quarter behind row 1
    // Position 7.25 is past the last centre, so the corner keeps the value of source pixel (7, 7).
    EXPECT_EQ(destination.sample(0, 15, 15), 16 * 7 + 56);
    // Chroma is repeated over four pixels in steps of 50; interpolation would show values in
    // between.
    for (int x = 0; x < 16; ++x) EXPECT_EQ(destination.sample(1, x, 0), x / 4 * 50);
}

}  // namespace
}  // namespace postprocess
