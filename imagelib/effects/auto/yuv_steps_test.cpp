/*
 * Checks that four colour steps give the same picture whether they write to a second bitmap or in
 * place, and the same chroma for planar and NV21 pictures. Each entry of kSteps pairs the two
 * functions of a step, which share one signature, so a single loop runs them all with one request.
 */
#include <gtest/gtest.h>

#include "imagelib/effects/auto/auto.h"
#include "testing/padded_bitmap.h"

namespace {

using Adjust = decltype(&BrightnessAdjust);
struct Step {
    const char* name;
    Adjust planar, nv21;
};
constexpr Step kSteps[] = {
    {"colour balance", ColorBalanceAdjust, ColorBalanceAdjust_NV21},
    {"saturation", SaturationAdjust, SaturationAdjust_NV21},
    {"brightness", BrightnessAdjust, BrightnessAdjust_NV21},
    {"contrast", ContrastAdjust, ContrastAdjust_NV21},
};

}  // namespace

// Four pixels share their chroma, which changes once.
TEST(AutoYuvSteps, GiveTheSameInPlaceAndInBothLayouts) {
    MIPAutoFixParam request = {};
    request.red = request.saturation = request.brightness = 20;
    request.blue = -10;
    request.whiteLevel = 230;
    request.blackLevel = 20;
    for (const Step& step : kSteps) {
        SCOPED_TRACE(step.name);
        // Odd sizes: chroma is 4 by 3, and its last column and row serve fewer than four pixels.
        PaddedBitmap planar(kColorYuvPlanar22, 7, 5), apart(kColorYuvPlanar22, 7, 5, 2), nv21(kColorNv21, 7, 5);
        for (int32_t y = 0; y < 5; ++y)
            std::copy_n(planar.bitmap.plane[0] + y * planar.bitmap.pitch[0], 7,
                        nv21.bitmap.plane[0] + y * nv21.bitmap.pitch[0]);
        // Visits each planar chroma sample with its NV21 twin. The twins are two bytes apart, as U
        // and V alternate there.
        const auto forEachChroma = [&](const auto& visit) {
            for (int p = 1; p < 3; ++p)
                for (int32_t y = 0; y < 3; ++y)
                    for (int32_t x = 0; x < 4; ++x)
                        visit(planar.bitmap.plane[p][y * planar.bitmap.pitch[p] + x],
                              nv21.bitmap.plane[p][y * nv21.bitmap.pitch[p] + 2 * x]);
        };
        // NV21 must get its chroma before the steps run, because the planar picture is overwritten
        // later.
        forEachChroma([](uint8_t& one, uint8_t& other) { other = one; });

        ASSERT_EQ(step.planar(&planar.bitmap, apart.bitmap.plane, &request, nullptr), kOk);
        // The source still differs from the result, so the equality below is the work of the
        // second run.
        EXPECT_FALSE(planar == apart);
        // In place comes second, as it destroys the source that the first run needed.
        ASSERT_EQ(step.planar(&planar.bitmap, planar.bitmap.plane, &request, nullptr), kOk);
        EXPECT_TRUE(planar == apart);
        ASSERT_EQ(step.nv21(&nv21.bitmap, nv21.bitmap.plane, &request, nullptr), kOk);
        forEachChroma([](uint8_t& one, uint8_t& other) { EXPECT_EQ(one, other); });
        EXPECT_TRUE(planar.isPaddingWhole() && nv21.isPaddingWhole());
    }
}
