/*
 * Checks sharpening in three ways: single samples against results worked out by hand, the fast
 * loop against the plain one, and the separate rule for 565 pictures. The pictures are mostly flat
 * with one different pixel in the middle, so the mean around it is easy to follow.
 */
#include "imagelib/effects/test_runs.h"

using namespace effects;

TEST(Sharpen, MovesSamplesAwayFromTheirMean) {
    // In the flat case the sample is 1 above its mean of 76, and full strength makes that 6, hence
    // 82. In the last case eight times 100 and one 150 make a mean of 105, and the distance of 45
    // is doubled.
    const struct {
        const char* why;
        int32_t strength;
        uint8_t around, before, after;
    } cases[] = {
        {"a white dot", 100, 0, 255, 255},
        {"a black dot", 100, 255, 0, 0},
        {"flat black", 100, 0, 0, 0},
        {"flat, but the mean is cut to 76", 100, 77, 77, 82},
        {"no strength", 0, 100, 150, 150},
        {"less than none", -5, 100, 150, 150},
        {"45 above a mean of 105 become 90", 20, 100, 150, 195},
    };
    for (const uint32_t color : {kColorRgb24, kColorBgra32, kColorGray8, kColorNv21})
        for (const auto& c : cases) {
            PaddedBitmap source(color, 5, 3);
            source.fill(0, c.around);
            *planesAt(source, 2, 1).plane[0] = c.before;
            const PaddedBitmap result = changedBy(sample(kEffectSharpen, MIPSharpenParam{c.strength}), source);
            EXPECT_EQ(*planesAt(result, 2, 1).plane[0], c.after) << c.why << ", colour " << std::hex << color;
        }
}

TEST(Sharpen, FastLoopGivesTheBytesOfThePlainOne) {
    const SampleRecord record = sample(kEffectSharpen, MIPSharpenParam{70});
    // sharpenRow works in pieces of 1020 bytes. 340 and 341 pixels of three bytes end exactly with
    // a piece and one pixel behind it, and 1021 does the latter for grey. Widths of 1 and 2 have
    // edges on nearly every side.
    for (const uint32_t color : {kColorBgr24, kColorBgra32, kColorAbgr32, kColorGray8})
        for (const int32_t width : {1, 2, 3, 340, 341, 1021}) {
            const PaddedBitmap source(color, width, 5);
            EXPECT_TRUE(changedBy(record, source) == changedBy(record, source, true))
                << std::hex << color << std::dec << ", " << width;
        }
}

TEST(Sharpen, ChangesOnlyStrongEdgesOf565) {
    constexpr uint16_t kAround = 8 << 11 | 16 << 5 | 8;  // 64 in all channels
    const struct {
        const char* why;
        uint16_t before, after;
    } cases[] = {
        // An edge of 128, times 205 / 256, on 80.
        {"strong", 10 << 11 | 20 << 5 | 10, 22 << 11 | 45 << 5 | 22},
        {"weak", kAround + (1 << 5), kAround + (1 << 5)},
    };
    // The weak dot is 4 above its surroundings in green alone. Its differences add up to 32, so
    // their luma cannot reach the limit of 48.
    for (const auto& c : cases) {
        const PaddedBitmap source(kColorRgb565, 5, 3);
        const auto at = [](const PaddedBitmap& picture, int x, int y) {
            return reinterpret_cast<uint16_t*>(planesAt(picture, x, y).plane[0]);
        };
        // Pixel 7 is column 2 of row 1, the only one with all eight neighbours inside the picture.
        for (int i = 0; i < 15; ++i) std::memcpy(at(source, i % 5, i / 5), i == 7 ? &c.before : &kAround, 2);
        uint16_t after;
        std::memcpy(&after, at(changedBy(sample(kEffectSharpen, MIPSharpenParam{100}), source), 2, 1), 2);
        EXPECT_EQ(after, c.after) << c.why;
    }
}
