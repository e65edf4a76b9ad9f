#include <gtest/gtest.h>

#include "imagelib/effects/auto/auto.h"
#include "imagelib/effects/test_effects.h"
#include "testing/picture.h"

namespace {

struct Shot {
    int seed, darkest, range, color, warmth, green;  // range in 256ths, colour in percent
};

PaddedBitmap photo(uint32_t colorId, const Shot& shot) {
    constexpr int kWidth = 100, kHeight = 90;
    const Picture source = photoPicture(kWidth, kHeight, static_cast<uint32_t>(shot.seed));
    PaddedBitmap picture(colorId, kWidth, kHeight);
    for (int y = 0; y < kHeight; ++y)
        for (int x = 0; x < kWidth; ++x) {
            const uint8_t* const from = source.at(x, y);
            const int light = (77 * from[0] + 150 * from[1] + 29 * from[2]) >> 8;
            const int tint[3] = {shot.warmth, shot.green, -shot.warmth};
            int c[3];
            for (int k = 0; k < 3; ++k)
                c[k] = toSample(shot.darkest + (light + (from[k] - light) * shot.color / 100) * shot.range / 256 +
                                tint[k]);
            const MIPPlanes to = planesAt(picture, x, y);
            if (colorId == kColorRgb24) {
                for (int k = 0; k < 3; ++k) to.plane[0][k] = static_cast<uint8_t>(c[k]);
                continue;
            }
            *to.plane[0] = static_cast<uint8_t>((77 * c[0] + 150 * c[1] + 29 * c[2]) >> 8);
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

}  // namespace

// Figures of a second model, which was written apart from this one. The photos reach every branch of the analyses.
TEST(AutoFixAnalysis, AgreesWithAModel) {
    constexpr struct {
        Shot shot;
        Corrections rgb;
        Tones tones;
        Corrections yuv;
    } kCases[] = {
        {{9, -60, 220, 15, -35, 15},
         {40, 0, -13, 0, 52, 170, 10, 0},
         {1160, -1160, 254, 101, 99, 1},
         {51, 0, -14, 0, 52, 171, 10, 0}},
        {{9, 10, 360, 10, -5, -30},
         {0, 8, -4, 8, 0, 251, 12, 0},
         {1155, -32351, 254, 136, 134, 1},
         {0, 17, -4, 3, -1, 250, 12, 0}},
        {{6, 0, 260, 85, -5, 20},
         {0, -2, 0, 0, -2, 219, 18, 0},
         {1106, -1106, 254, 119, 117, 1},
         {0, -3, 0, 15, -1, 216, 18, 0}},
        {{1, 90, 180, 5, 0, -30},
         {0, 2, 0, 21, -3, 221, 40, 0},
         {1611, -148290, 254, 145, 143, 1},
         {0, 6, 0, 21, -6, 226, 40, 3}},
        {{3, 50, 180, 155, -30, 20},
         {11, -5, 0, 4, 0, 193, 26, 0},
         {1170, -16393, 254, 128, 126, 1},
         {18, -4, 0, 8, 0, 197, 26, 3}},
        {{1, 130, 160, 140, 25, 30},
         {0, 0, 10, 0, -62, 254, 56, 0},
         {1220, -48807, 254, 154, 152, 1},
         {0, 0, 10, 0, -61, 251, 56, 0}},
        {{1, -20, 140, 130, -10, 0},
         {0, 0, 0, 0, 48, 146, 10, 0},
         {1332, -1332, 254, 149, 147, 1},
         {0, 0, 0, 0, 48, 146, 10, 0}},
        {{1, 40, 280, 65, -10, -25},
         {0, 8, -2, 15, -7, 250, 26, 0},
         {1181, -30720, 254, 141, 139, 1},
         {0, 14, -3, 5, -11, 248, 25, 0}},
        {{7, 90, 180, 65, -10, -20},
         {0, 7, -11, 50, 0, 210, 40, 0},
         {1500, -120055, 247, 140, 138, 1},
         {0, 8, -11, 50, 0, 210, 40, 5}},
        {{7, 0, 220, 90, -10, -10},
         {0, 5, -11, 4, 19, 169, 16, 0},
         {1106, -1106, 248, 146, 144, 1},
         {0, 6, -12, 4, 19, 169, 15, 0}},
        {{1, 140, 360, 15, -5, 30},
         {0, 0, 0, 4, -81, 253, 34, 13},
         {1032, -1032, 254, 193, 191, 1},
         {0, 0, 0, 0, -81, 253, 32, 19}},
        {{9, 60, 220, 65, -5, -15},
         {0, 8, -5, 8, 0, 240, 40, 0},
         {1255, -55236, 254, 120, 118, 1},
         {0, 9, -5, 17, 0, 242, 40, 4}},
        {{8, 40, 180, 130, -5, -30},
         {-8, 2, 0, 15, 17, 169, 32, 0},
         {1261, -59288, 254, 133, 131, 3},
         {-7, 5, 0, 15, 16, 169, 32, 0}},
        {{3, 0, 160, 160, -35, 15},
         {21, 0, -15, 0, 32, 149, 27, 0},
         {1140, -1140, 253, 126, 124, 1},
         {26, 0, -15, 0, 32, 150, 27, 0}},
        {{3, 10, 140, 40, 10, 0},
         {0, 0, 0, 15, 32, 147, 27, 0},
         {1312, -68232, 254, 133, 131, 1},
         {0, 0, 0, 15, 33, 147, 27, 0}},
        {{8, -30, 360, 65, 5, -5},
         {-7, 0, 5, 0, 4, 220, 5, 0},
         {1048, -4194, 254, 128, 126, 1},
         {-7, 0, 4, 0, 4, 220, 5, 0}},
        {{1, 110, 240, 105, -15, 30},
         {4, -7, 0, 0, -58, 230, 40, 0},
         {1048, -5243, 254, 172, 170, 1},
         {4, -6, 0, 0, -60, 239, 36, 0}},
    };
    for (const auto& c : kCases)
        for (const uint32_t colorId : {kColorRgb24, kColorYuvPlanar22}) {
            SCOPED_TRACE(testing::Message() << "case " << &c - kCases << std::hex << ", " << colorId);
            const PaddedBitmap picture = photo(colorId, c.shot);
            MIPAutoFixParam request = {1, 1, 0, 0, 0, 1, 0, 1, 0, 1, 0, 0, 1, 0, 20, 10};
            MIPAutoFixResult result = {};
            ASSERT_EQ(MIP_GetAutoFixPara(&picture.bitmap, &request, &result), kOk);
            const Corrections found = {request.red,        request.green,      request.blue,       request.saturation,
                                       request.brightness, request.whiteLevel, request.blackLevel, request.sharpness};
            EXPECT_EQ(found, colorId == kColorRgb24 ? c.rgb : c.yuv);
            if (colorId != kColorRgb24) continue;
            const Tones tones = {result.redGain,     result.redOffset,      result.whitePoint,
                                 result.shadowLevel, result.highlightLevel, result.blackPoint};
            EXPECT_EQ(tones, c.tones);
        }
}
