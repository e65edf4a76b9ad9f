/*
 * Compares the analyses of auto-fix, levels, light and dynamic lighting with fixed figures. Each
 * case turns a generated photo into a darker, flatter, paler or tinted one, as packed RGB and as
 * planar 4:2:0. Both go through auto-fix without levels; the packed one is then measured again
 * with levels, and for the light's gains and the tone curve. The figures must match exactly, so a
 * change to the rounding in the photo or in an analysis can break them.
 */
#include <gtest/gtest.h>

#include "imagelib/effects/auto/auto.h"
#include "imagelib/effects/test_effects.h"
#include "testing/picture.h"

namespace {

// Range 256 keeps the contrast and colour 100 the saturation, while colour 0 leaves only grey.
// `darkest` is added to all channels and may be negative. Warmth raises red and lowers blue by the
// same amount; `green` moves green alone.
struct Shot {
    int seed, darkest, range, color, warmth, green;  // range in 256ths, colour in percent
};

PaddedBitmap photo(uint32_t colorId, const Shot& shot) {
    // 9,000 pixels stay far below the size above which packed RGB always gets a saturation of 0.
    constexpr int kWidth = 100, kHeight = 90;
    const Picture source = photoPicture(kWidth, kHeight, static_cast<uint32_t>(shot.seed));
    PaddedBitmap picture(colorId, kWidth, kHeight);
    for (int y = 0; y < kHeight; ++y)
        for (int x = 0; x < kWidth; ++x) {
            const uint8_t* const from = source.at(x, y);
            // The weights add up to 256, so a grey pixel keeps its value as its light.
            const int light = (77 * from[0] + 150 * from[1] + 29 * from[2]) >> 8;
            const int tint[3] = {shot.warmth, shot.green, -shot.warmth};
            int c[3];
            // Colour is scaled around the light first, then range, offset and tint follow. In the
            // first case, a pixel of 200, 100, 50 has light 124; red becomes 124 + 45 = 169,
            // scaled 118, and with -10 and -35 ends at 73. Green ends at 92 and blue at 81.
            for (int k = 0; k < 3; ++k)
                c[k] = toSample(shot.darkest + (light + (from[k] - light) * shot.color / 100) * shot.range / 256 +
                                tint[k]);
            const MIPPlanes to = planesAt(picture, x, y);
            if (colorId == kColorRgb24) {
                for (int k = 0; k < 3; ++k) to.plane[0][k] = static_cast<uint8_t>(c[k]);
                continue;
            }
            *to.plane[0] = static_cast<uint8_t>((77 * c[0] + 150 * c[1] + 29 * c[2]) >> 8);
            // Each block of two by two pixels has one pair of colour samples, taken from its upper
            // left pixel without averaging. The weights of either sum to 0, so grey gives exactly
            // 128. The pixel 73, 92, 81 gives 125 and 119.
            if (x % 2 || y % 2) continue;
            *to.plane[1] = static_cast<uint8_t>(((-43 * c[0] - 85 * c[1] + 128 * c[2]) >> 8) + 128);
            *to.plane[2] = static_cast<uint8_t>(((128 * c[0] - 107 * c[1] - 21 * c[2]) >> 8) + 128);
        }
    return picture;
}

// Red, green, blue, saturation, brightness, white level, black level, sharpness.
using Corrections = std::array<int32_t, 8>;
// Gain and offset of red, white point, shadow level, highlight level, black point.
using Tones = std::array<int32_t, 6>;
// Gains of red, green and blue; the curve of dynamic lighting at 10, 60 and 150.
using Light = std::array<int32_t, 6>;

}  // namespace

// Figures of a second model, which was written apart from this one. The photos reach every branch of the analyses.
TEST(AutoFixAnalysis, AgreesWithAModel) {
    // The corrections have one set of figures for each layout, since the planar photo has lost
    // some of its colour. Tones and light were taken from packed RGB only.
    constexpr struct {
        Shot shot;
        Corrections rgb;
        Tones tones;
        Corrections yuv;
        Light light;
    } kCases[] = {
        {{5, -10, 180, 60, -35, 25},
         {40, 0, -10, 0, 22, 180, 24, 0},
         {1130, 0, 196, 120, 118, 28},
         {59, 0, -10, 0, 21, 168, 26, 0},
         {1024, 1024, 1024, 15, 81, 169}},
        {{7, 50, 340, 5, -10, -30},
         {0, 8, -8, 5, -14, 255, 1, 0},
         {1048, -6292, 251, 155, 153, 46},
         {0, 12, -8, 4, -16, 255, 3, 0},
         {1196, 1480, 1024, 12, 67, 157}},
        {{6, 0, 260, 125, -5, -15},
         {-1, 2, 0, 8, 9, 255, 0, 3},
         {1024, 0, 217, 113, 111, 5},
         {0, 3, 0, 8, 11, 242, 2, 2},
         {1024, 1564, 1037, 22, 103, 186}},
        {{6, 20, 260, 100, -5, 15},
         {0, -2, 0, 15, 0, 255, 0, 4},
         {1024, 0, 234, 128, 126, 41},
         {0, -2, 0, 15, 0, 255, 0, 4},
         {1024, 1024, 1024, 12, 69, 160}},
        {{8, 50, 300, 35, -10, 25},
         {4, -5, 0, 8, -14, 252, 10, 0},
         {1106, -21022, 252, 150, 148, 58},
         {4, -10, 0, 4, -9, 245, 22, 0},
         {1211, 1024, 1234, 9, 56, 146}},
        {{3, 50, 140, 110, -25, -25},
         {0, 8, -22, 21, 18, 169, 32, 1},
         {1752, -31544, 203, 126, 124, 37},
         {0, 10, -22, 21, 18, 169, 32, 3},
         {1910, 2141, 1024, 12, 70, 159}},
        {{4, -60, 120, 45, 10, 10},
         {0, 0, 0, 0, 58, 255, 0, 11},
         {2748, 0, 216, 102, 100, 1},
         {0, 0, 0, 0, 62, 144, 11, 0},
         {1024, 1024, 1024, 164, 196, 218}},
        {{4, -20, 180, 10, -15, -5},
         {2, 0, -14, 0, 42, 148, 10, 0},
         {1160, 0, 240, 130, 128, 3},
         {8, 0, -14, 0, 42, 149, 9, 0},
         {1711, 1432, 1024, 38, 138, 197}},
        {{7, 70, 180, 95, 15, 0},
         {-4, 0, 3, 50, 0, 244, 8, 9},
         {1125, -19133, 212, 150, 148, 74},
         {-4, 0, 2, 50, 0, 221, 32, 5},
         {1024, 1095, 1089, 7, 50, 140}},
        {{1, 120, 180, 25, -10, -30},
         {0, 8, -7, 6, -31, 248, 25, 1},
         {1475, -115069, 250, 151, 149, 23},
         {0, 12, -7, 4, -34, 250, 27, 0},
         {1232, 1510, 1024, 8, 52, 144}},
        {{8, -10, 340, 70, 15, -25},
         {-12, 0, 1, 4, 5, 255, 0, 0},
         {1024, 0, 208, 115, 113, 10},
         {-12, 0, 0, 4, 5, 238, 3, 0},
         {1024, 1024, 1024, 21, 98, 182}},
        {{9, 140, 240, 155, 35, 25},
         {0, 0, 4, 0, -13, 255, 0, 20},
         {1752, -185763, 253, 211, 209, 125},
         {0, 0, 4, 0, -48, 254, 80, 0},
         {1062, 1024, 1167, 10, 62, 152}},
        {{6, -20, 360, 20, 15, -10},
         {-6, 0, 1, 0, 0, 255, 0, 0},
         {1024, 0, 252, 120, 118, 4},
         {-6, 0, 0, 0, 0, 255, 0, 0},
         {1024, 1222, 1225, 21, 97, 180}},
        {{4, 140, 360, 80, 30, 20},
         {0, 0, 0, 0, -25, 255, 0, 0},
         {2251, -312893, 253, 149, 147, 103},
         {0, 0, 0, 0, -47, 255, 0, 23},
         {1075, 1024, 1072, 10, 61, 151}},
        {{8, 0, 180, 185, -25, 5},
         {-7, 0, 1, 0, 33, 148, 27, 0},
         {1024, 0, 223, 126, 124, 19},
         {-7, 0, 1, 0, 33, 147, 27, 0},
         {1024, 1024, 1024, 21, 101, 179}},
        {{8, -10, 180, 140, -35, 30},
         {2, -9, 0, 0, 33, 147, 27, 0},
         {1318, 0, 245, 124, 122, 29},
         {11, -9, 0, 0, 32, 149, 27, 0},
         {1495, 1024, 1275, 15, 81, 166}},
        {{4, 140, 200, 80, -5, 30},
         {2, -6, 0, 0, -38, 238, 80, 4},
         {2290, -322964, 253, 191, 189, 70},
         {3, -5, 0, 0, -43, 243, 80, 0},
         {1309, 1024, 1283, 11, 62, 152}},
    };
    for (const auto& c : kCases)
        for (const uint32_t colorId : {kColorRgb24, kColorYuvPlanar22}) {
            // The case number is written before std::hex, so it stays decimal, and only the colour
            // id is in hexadecimal.
            SCOPED_TRACE(testing::Message() << "case " << &c - kCases << std::hex << ", " << colorId);
            const PaddedBitmap picture = photo(colorId, c.shot);
            // Levels take the place of the balance, so they are measured apart.
            MIPAutoFixParam request = {0, 1, 0, 0, 0, 1, 0, 1, 0, 1, 0, 0, 1, 0, 20, 10};
            // Levels are off; balance, saturation, brightness, contrast and sharpness are on.
            // Shadows 20 and highlights 10 are given, not measured.
            MIPAutoFixResult result = {};
            ASSERT_EQ(MIP_GetAutoFixPara(&picture.bitmap, &request, &result), kOk);
            // Auto-fix writes what it measured back into the request. This copy must be taken
            // before the second call, which uses the same request.
            const Corrections found = {request.red,        request.green,      request.blue,       request.saturation,
                                       request.brightness, request.whiteLevel, request.blackLevel, request.sharpness};
            EXPECT_EQ(found, colorId == kColorRgb24 ? c.rgb : c.yuv);
            if (colorId != kColorRgb24) continue;
            request.levelsFlag = 1;
            ASSERT_EQ(MIP_GetAutoFixPara(&picture.bitmap, &request, &result), kOk);
            // Read from the result, not from the request: the request has no fields for these.
            const Tones tones = {result.redGain,     result.redOffset,      result.whitePoint,
                                 result.shadowLevel, result.highlightLevel, result.blackPoint};
            EXPECT_EQ(tones, c.tones);
            int32_t gains[3];
            uint8_t curve[256];
            // No histogram is needed, as the function doesn't read it.
            ASSERT_EQ(MIP_GetAutoColorFormula(&picture.bitmap, nullptr, gains), kOk);
            ASSERT_EQ(MIP_GetDLightPara(&picture.bitmap, 40, 70, curve), kOk);
            // Three entries stand for the whole curve. They may lie below their place: one photo
            // expects 7, 50 and 140 at 10, 60 and 150. The outer parentheses keep the macro from
            // splitting the list at its commas.
            EXPECT_EQ((Light{gains[0], gains[1], gains[2], curve[10], curve[60], curve[150]}), c.light);
        }
}
