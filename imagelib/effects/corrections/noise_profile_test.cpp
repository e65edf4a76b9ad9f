/*
 * Checks the noise analysis on pictures built in memory: where the flattest block or region lies,
 * what noise and strength come out, how a new strength moves the levels, and which calls are
 * refused. Denoise supplies a handle that contains the filter, and its record() looks into the
 * filter's state, so a test can compare what a call returns with what the handle keeps. The noise
 * is hashed from byte position and row with fixed arguments, which lets the expected figures be
 * exact.
 */
#include "imagelib/effects/corrections/noise_profile.h"

#include <gtest/gtest.h>

#include "imagelib/effects/auto/test_flat_picture.h"
#include "imagelib/effects/context.h"
#include "imagelib/effects/corrections/denoise.h"
#include "testing/picture.h"

using namespace effects;

namespace {

// Owns the handle from construction to destruction, so each case starts from a record of its own.
struct Denoise {
    Denoise(Size size, MIPDenoiseParam record, uint32_t color = kColorBgr24) {
        const MBITMAP bitmap = {color, size.width, size.height, {}, {}};
        // The negative comes first, so the calls have to search the list for the denoise effect
        // instead of taking the first entry. record() relies on this order: run 1 is the filter.
        MIPEffect effects[] = {{kEffectNegative, nullptr, 0}, {kEffectDenoise, &record, sizeof record}};
        const MIPEffectList list = {effects, 2, 0};
        // ASSERT_EQ contains a return and can't stand in a constructor, hence EXPECT_EQ.
        EXPECT_EQ(MIPCreate(&bitmap, &bitmap, &list, &handle), kOk);
    }
    ~Denoise() { MIPDestroy(handle); }
    const MIPDenoiseParam& record() const { return static_cast<DenoiseState&>(*handle->run(1).stage.state).record; }

    MIPHandle handle = nullptr;
};

// Grey with even noise of so many steps to either side.
FlatPicture noisy(uint32_t color, int32_t width, int32_t height, uint8_t level, int reach) {
    // Every colour but 24-bit BGR is taken to have four bytes, and the fourth gets noise like the
    // rest. Level and reach must stay within a byte together, or the cast wraps: 120 with a reach
    // of 30 gives 120 + hash % 61 - 30, which is 90 to 150.
    const auto step = static_cast<int32_t>(color == kColorBgr24 ? 3 : 4);
    FlatPicture picture(color, width, height, {});
    for (int32_t y = 0; y < height; ++y)
        for (int32_t i = 0; i < width * step; ++i)
            picture.bitmap.plane[0][y * picture.bitmap.pitch[0] + i] =
                static_cast<uint8_t>(level + static_cast<int>(hashAt(i, y, 3) % (2 * reach + 1)) - reach);
    return picture;
}

}  // namespace

TEST(NoiseProfile, FindsTheFlattestBlock) {
    // Bottom and right go in as the block's height and width and come out as its edges. Among
    // equal blocks the last place ends half a block short of the picture: 18 + 12 = 30 of 36 rows,
    // 30 + 12 = 42 of 48 columns. Where no block qualifies, the answer is still kOk, with the
    // block at the origin. Sizes below one count as one.
    constexpr struct {
        const char* why;
        int32_t height, width;
        uint8_t level;
        MIPNoiseBlock block, expected;
    } kCases[] = {
        {"one row of blocks", 23, 60, 128, {0, 0, 12, 12}, {0, 0, 12, 12}},
        {"all alike: the last one", 36, 48, 128, {0, 0, 12, 12}, {18, 30, 30, 42}},
        {"too dark everywhere", 36, 48, 1, {0, 0, 12, 12}, {0, 0, 12, 12}},
        {"burnt out", 36, 48, 210, {0, 0, 12, 12}, {0, 0, 12, 12}},
        {"blocks of nothing become pixels", 4, 4, 128, {0, 0, 0, -7}, {2, 2, 3, 3}},
    };
    for (const auto& [why, height, width, level, block, expected] : kCases) {
        const FlatPicture picture(kColorBgr24, width, height, {level, level, level});
        // The locator reads the size from the block and then overwrites it, so each case works on
        // a copy.
        MIPNoiseBlock found = block;
        EXPECT_EQ(NoiseProfileLocator_RGB(picture.bitmap.plane[0], height, width, picture.bitmap.pitch[0], &found),
                  kOk);
        EXPECT_TRUE(found.top == expected.top && found.left == expected.left && found.bottom == expected.bottom &&
                    found.right == expected.right)
            << why << ": " << found.top << ' ' << found.left << ' ' << found.bottom << ' ' << found.right;
    }
}

// The only flat part of a noisy photo lies somewhere near (300, 200) in all layouts.
TEST(NoiseProfile, NamesTheRegionInThePhoto) {
    const Denoise effect({800, 600}, {{}, {40, 40, 40}, 20});
    const FlatPicture preview = noisy(kColorBgr24, 200, 150, 120, 30);
    // The flat patch covers columns 65 to 84 and rows 40 to 59. The photo is four times as large
    // each way, so the patch spans 260 to 340 and 160 to 240 there, which are the limits checked
    // below.
    for (int32_t y = 40; y < 60; ++y)
        std::fill_n(preview.bitmap.plane[0] + y * preview.bitmap.pitch[0] + 3 * 65, 3 * 20, uint8_t{120});
    __tag_rect region = {};
    ASSERT_EQ(GetDenoiseRt(effect.handle, &preview.bitmap, &region), kOk);
    EXPECT_EQ(region.right - region.left, 24);
    EXPECT_EQ(region.bottom - region.top, 24);
    EXPECT_TRUE(region.left >= 260 && region.right <= 340 && region.top >= 160 && region.bottom <= 240)
        << region.left << ' ' << region.top;
}

TEST(NoiseProfile, MeasuresNoiseAndStrength) {
    // Neighbouring columns differ by the step. The last of them has 23 * 10 = 230, which still
    // fits a byte.
    const auto ramp = [](int step) {
        FlatPicture picture(kColorBgr24, 24, 24, {0, 0, 0});
        for (int32_t x = 0; x < 24; ++x) {
            const auto level = static_cast<uint8_t>(x * step);
            paint(picture.bitmap, {level, level, level}, x, x + 1);
        }
        return picture;
    };
    // The hints in shot decide the strength here: 6 / 2 is 3, which is enough although 50 is far
    // below 1000. Of 0x7FFF0001 only the low 16 bits count, and they are 1. The noise of 10 is the
    // lowest level a record can have.
    const struct {
        const char* why;
        FlatPicture region;
        int32_t shot[3];
        int32_t noise, strength;
    } cases[] = {
        {"flat", {kColorBgr24, 24, 24, {90, 90, 90}}, {}, 10, 0},
        {"a steep ramp has no flat pixel", ramp(10), {}, 10, 0},
        {"the caller's hints count", {kColorBgr24, 24, 24, {90, 90, 90}}, {6, 2, 50}, 10, 1},
        {"so does the third alone", {kColorBgr24, 24, 24, {90, 90, 90}}, {1, 2, 1000}, 10, 1},
        {"its high half doesn't", {kColorBgr24, 24, 24, {90, 90, 90}}, {1, 2, 0x7FFF0001}, 10, 0},
    };
    for (const auto& [why, region, shot, noise, strength] : cases) {
        // No case expects 55 or 77, so a record that the analysis left alone would show.
        const Denoise effect({100, 100}, {{shot[0], shot[1], shot[2]}, {55, 55, 55}, 77});
        MIPDenoiseResult result = {};
        ASSERT_EQ(DenoiseAnalyse(effect.handle, &region.bitmap, &result), kOk);
        for (const int32_t level : result.noise) EXPECT_EQ(level, noise) << why;
        EXPECT_EQ(result.strength, strength) << why;
        // The 16 bytes from noise onwards include the strength behind it, so both structs must
        // keep these four numbers in the same order.
        EXPECT_EQ(std::memcmp(&result, effect.record().noise, sizeof result), 0) << why;
    }
}

// The estimate comes near the true deviation, which is the root of 24 for even noise of 8, and goes to its own channel.
TEST(NoiseProfile, MeasuresEachChannel) {
    const FlatPicture region = noisy(kColorBgra32, 80, 80, 120, 3);
    // Byte 2 is red in BGRA and gets 112 to 128, while the other channels keep 117 to 123, whose
    // variance is (7 * 7 - 1) / 12 = 4. One index runs through all rows, which needs a pitch of
    // exactly 4 * 80 = 320 bytes.
    for (int32_t i = 0; i < 80 * 80; ++i)
        region.bitmap.plane[0][4 * i + 2] = static_cast<uint8_t>(112 + hashAt(i, 0, 9) % 17);
    const Denoise effect({100, 100}, {}, kColorBgra32);
    MIPDenoiseResult result = {};
    ASSERT_EQ(DenoiseAnalyse(effect.handle, &region.bitmap, &result), kOk);
    EXPECT_GT(result.noise[0], result.noise[1]);
    EXPECT_EQ(result.noise[1], result.noise[2]);
}

// Figures of a second model, which was written apart from this one: ramps and tiles with more and less noise.
TEST(NoiseProfile, AgreesWithAModel) {
    constexpr struct {
        struct {
            int level, slope, tiles, noise;
            int32_t photoHeight;
        } of;
        std::array<int32_t, 4> expected;  // red, green, blue, strength
        // In pixels of the photo. The first is 2600 wide and its preview 150, so preview columns
        // 57 and 62 become 988 and 1074.7, rounded to 1075.
        __tag_rect region;
    } kCases[] = {
        {{190, 0, 50, 35, 2400}, {35, 45, 45, 53}, {988, 1292, 1075, 1366}},
        {{120, 1, 0, 2, 1540}, {45, 45, 45, 53}, {1438, 403, 1485, 450}},
        {{30, 2, 40, 34, 600}, {10, 10, 10, 0}, {693, 171, 720, 194}},
        {{140, 2, 0, 17, 2050}, {25, 20, 20, 1}, {1350, 788, 1410, 852}},
        {{140, 1, 5, 1, 2400}, {40, 40, 40, 53}, {693, 2252, 780, 2326}},
    };
    for (const auto& [of, expected, region] : kCases) {
        constexpr int kWidth = 150, kHeight = 130;
        const FlatPicture picture(kColorRgb24, kWidth, kHeight, {});
        for (int y = 0; y < kHeight; ++y)
            for (int i = 0; i < 3 * kWidth; ++i) {
                // The bytes are red, green and blue in turn, with green 9 and blue 18 above red,
                // on tiles of 9 x 7 pixels. The sum can leave a byte, as 190 + 18 + 50 + 35 = 293
                // does, so it goes through toSample before it is stored.
                const int x = i / 3, grain = static_cast<int>(hashAt(i, y, 5) % (2 * of.noise + 1)) - of.noise;
                picture.bitmap.plane[0][picture.bitmap.pitch[0] * y + i] =
                    toSample(of.level + 9 * (i % 3) + x * of.slope / 8 + (x / 9 + y / 7) % 2 * of.tiles + grain);
            }
        // The photo is 200 pixels wider than high, so columns and rows scale by different factors
        // and swapping them would show.
        const Denoise effect({of.photoHeight + 200, of.photoHeight}, {});
        MIPDenoiseResult found = {};
        ASSERT_EQ(DenoiseAnalyse(effect.handle, &picture.bitmap, &found), kOk);
        EXPECT_EQ((std::array{found.noise[0], found.noise[1], found.noise[2], found.strength}), expected) << of.level;
        __tag_rect place = {};
        ASSERT_EQ(GetDenoiseRt(effect.handle, &picture.bitmap, &place), kOk);
        EXPECT_EQ(place, region) << of.level;
    }
}

TEST(NoiseProfile, ANewStrengthMovesTheLevels) {
    // The levels start at 20, 40 and 90 and end within 10 to 100. From 20 to 30 they rise by 10.
    // Crossing 53, where the filter changes, shifts them by 28 the other way: 50 to 60 gives 10 -
    // 28 = -18, so 2 becomes 10, then 22 and 72. The last case has a difference that 32 bits can't
    // hold.
    constexpr struct {
        int32_t before, strength, expected[3];
    } kCases[] = {
        {50, 60, {10, 22, 72}},
        {60, 50, {38, 58, 100}},
        {20, 30, {30, 50, 100}},
        {70, 60, {10, 30, 80}},
        {INT32_MIN, INT32_MAX, {100, 100, 100}},
    };
    for (const auto& [before, strength, expected] : kCases) {
        const Denoise effect({100, 100}, {{}, {20, 40, 90}, before});
        ASSERT_EQ(DenoiseUpdate(effect.handle, {{}, strength}), kOk);
        EXPECT_EQ(effect.record().strength, strength);
        for (int k = 0; k < 3; ++k) EXPECT_EQ(effect.record().noise[k], expected[k]) << before << ' ' << k;
    }
}

TEST(NoiseProfile, RefusesOthers) {
    const Denoise effect({100, 100}, {});
    const FlatPicture good(kColorBgr24, 24, 24, {90, 90, 90}), small(kColorBgr24, 2, 24, {90, 90, 90}),
        gray(kColorGray8, 24, 24, {90});
    // One has a plane but no width, the other a size and a pitch of 3 * 24 = 72 but no plane.
    const MBITMAP empty = {kColorBgr24, 0, 24, {}, {good.bitmap.plane[0]}}, bare = {kColorBgr24, 24, 24, {72}, {}};
    MIPDenoiseResult result = {};
    __tag_rect region = {1, 2, 3, 4};
    for (const MBITMAP* const picture : {&gray.bitmap, &empty, &bare, static_cast<const MBITMAP*>(nullptr)}) {
        EXPECT_EQ(GetDenoiseRt(effect.handle, picture, &region), kBadArgument);
        EXPECT_EQ(DenoiseAnalyse(effect.handle, picture, &result), kBadArgument);
    }
    EXPECT_EQ(DenoiseAnalyse(effect.handle, &small.bitmap, &result), kBadArgument);
    EXPECT_EQ(NoiseProfileLocator_RGB16(nullptr, 1, 1, 1, nullptr), kBadArgument);

    MIPEffect negative = {kEffectNegative, nullptr, 0};
    const MIPEffectList list = {&negative, 1, 0};
    MIPHandle other = nullptr;
    ASSERT_EQ(MIPCreate(&good.bitmap, &good.bitmap, &list, &other), kOk);
    // This has to follow the checks on pictures: from here on the handle refuses good ones too,
    // and those checks would pass for the wrong reason.
    MIPFreeMemory(effect.handle);
    for (const MIPHandle handle : {other, effect.handle, MIPHandle{}}) {
        EXPECT_EQ(GetDenoiseRt(handle, &good.bitmap, &region), kBadArgument);
        EXPECT_EQ(DenoiseAnalyse(handle, &good.bitmap, &result), kBadArgument);
        EXPECT_EQ(DenoiseUpdate(handle, result), kBadArgument);
    }
    MIPDestroy(other);
    // The region still has its first values, so none of the refused calls wrote to it.
    EXPECT_EQ(region, (__tag_rect{1, 2, 3, 4}));
}
