/*
 * Runs noise and strokes on tiny or even pictures whose results can be worked out by hand. Noise
 * is made repeatable by fixing the seed before a handle is made, so exact bytes are compared. The
 * lanes of the strokes are random, so there the pattern is checked instead of places, or colours
 * are used that strokes leave alone.
 */
#include "imagelib/effects/colour/test_pixel.h"

using namespace effects;

namespace {

// The handle's seed will be 0: its first numbers are -128, -128, -105, 70, 80, -6, -70 and 40.
void expectSeedOfZero() { handlesMade = UINT32_MAX; }

}  // namespace

TEST(Noise, AddsTheNextNumbers) {
    const SampleRecord noise = sample(kEffectNoise, MIPNoiseParam{10});
    const struct {
        const char* why;
        uint32_t color;
        Color to;
    } cases[] = {
        {"rounded towards 0", kColorRgb24, {60, 60, 68}},
        {"so is 4:4:4", kColorYuvPlanar11, {60, 60, 68}},
        {"rounded down", kColorYuvPlanar22, {60, 60, 67}},
        {"V before U", kColorNv21, {60, 67, 60}},
    };
    for (const auto& c : cases) {
        // Set anew for each case, as all expect -128, -128 and -105. At strength 10 the last gives
        // -1050 / 32 = -32, but -1050 >> 5 = -33.
        expectSeedOfZero();
        EXPECT_EQ(changedBy({noise}, {100, 100, 100}, c.color), c.to) << c.why;
    }
}

TEST(Noise, DrawsForEachLineOfAPairAndGoesOn) {
    expectSeedOfZero();
    MIPHandle handle = nullptr;
    ASSERT_EQ(create(sample(kEffectNoise, MIPNoiseParam{10}), kColorNv21, {2, 2}, &handle), kOk);
    uint8_t luma[4] = {100, 100, 100, 100}, pairs[2] = {100, 100};
    const MIPPlanes planes = {{luma, pairs + 1, pairs}, {2, 2, 2}};
    EXPECT_EQ(MIPProcess(handle, &planes, &planes, nullptr), kOk);
    EXPECT_EQ(luma[3], 121);
    // Luma took four numbers and the upper line of the pair two more, 80 and -6, which are
    // dropped. V then gets -70, so 100 - 22, and U gets 40, so 100 + 12.
    EXPECT_EQ(pairs[0], 78);
    EXPECT_EQ(pairs[1], 112);
    // The next picture has other noise.
    std::fill_n(luma, 4, uint8_t{100});
    EXPECT_EQ(MIPProcess(handle, &planes, &planes, nullptr), kOk);
    EXPECT_EQ(luma[0], 105);
    MIPDestroy(handle);
}

// On one diagonal of three, runs of 10 to 29 pixels are drawn, and one between them is left out.
TEST(Strokes, HatchAGreyPicture) {
    constexpr int32_t kSize = 240;
    std::vector<uint8_t> picture(size_t{kSize} * kSize, 120);
    MIPHandle handle = nullptr;
    ASSERT_EQ(create({kEffectStrokes}, kColorGray8, {kSize, kSize}, &handle), kOk);
    const MIPPlanes planes = {{picture.data()}, {kSize}};
    EXPECT_EQ(MIPProcess(handle, &planes, &planes, nullptr), kOk);
    MIPDestroy(handle);
    constexpr uint8_t kPlain = 255 * (120 - 36) / 183, kDrawn = kPlain + 200 * (kPlain - 30) * (125 - kPlain) / 9025;
    // From lane 20 on a diagonal has at least 61 pixels, room for two of the longest runs with
    // their gaps. Lane 79 would reach past the upper right corner, where lanes are counted anew.
    for (int32_t lane = 20; lane < kSize / 3 - 1; ++lane) {
        int32_t drawnDiagonals = 0;
        for (int32_t sum = 3 * lane; sum < 3 * lane + 3; ++sum) {
            std::vector<int32_t> gaps;
            for (int32_t y = 0; y <= sum; ++y) {
                const uint8_t value = picture[static_cast<size_t>(y * kSize + sum - y)];
                ASSERT_TRUE(value == kPlain || value == kDrawn);
                if (value == kPlain) gaps.push_back(y);
            }
            if (static_cast<int32_t>(gaps.size()) == sum + 1) continue;
            ++drawnDiagonals;
            const int32_t length = gaps.at(0);
            EXPECT_TRUE(length >= 10 && length < 30) << length;
            // A run of 10 leaves out pixels 10, 21, 32 and so on.
            for (size_t i = 0; i < gaps.size(); ++i) EXPECT_EQ(gaps[i], static_cast<int32_t>(i + 1) * (length + 1) - 1);
        }
        EXPECT_EQ(drawnDiagonals, 1) << "lane " << lane;
    }
}

TEST(Strokes, StretchThePhotosRange) {
    const struct {
        const char* why;
        uint32_t color;
        Color from, to;
    } cases[] = {
        {"white", kColorRgb24, {220, 220, 220}, {255, 255, 255}},
        {"black", kColorNv21, {35, 20, 200}, {0, 128, 128}},
        // 22 of 255; as a colour it would be 59.
        {"the first byte counts as blue", kColorRgb24, {200, 0, 0}, {0, 0, 0}},
    };
    // These colours become 0 or 255, which a drawn stroke does not change, so the random lanes
    // have no say.
    for (const auto& c : cases) EXPECT_EQ(changedBy({{kEffectStrokes}}, c.from, c.color), c.to) << c.why;
}
