/*
 * Checks both grey films on single colours, in RGB and YUV, with and without a vignette that
 * darkens the pixel fully.
 */
#include "imagelib/effects/colour/test_pixel.h"

using namespace effects;

TEST(BlackAndWhite, ChangesPixels) {
    const MIPStyleParam plain = {}, far = {1, -3000, 0, 1, 1};
    const SampleRecord deep = sample(kEffectDeepBlackAndWhite, plain),
                       vintage = sample(kEffectVintageBlackAndWhite, plain);
    // White under the full vignette tells the order of the steps: deep still ends at 3, its
    // curve's value for black, while vintage ends at 0.
    expectChanges({
        {"deep black", deep, {0, 0, 0}, {3, 3, 3}},
        {"deep, on luma alone", deep, {0, 20, 200}, {3, 128, 128}, kColorNv21},
        {"dark before the curve", sample(kEffectDeepBlackAndWhite, far), {255, 255, 255}, {3, 3, 3}},
        {"vintage black", vintage, {0, 0, 0}, {32, 32, 32}},
        {"vintage black YUV", vintage, {0, 128, 128}, {32, 128, 128}, kColorYuvPlanar22},
        {"dark after the curve", sample(kEffectVintageBlackAndWhite, far), {255, 255, 255}, {0, 0, 0}},
    });
    // One goes by luma, the other by lightness.
    EXPECT_EQ(changedBy({deep}, {255, 0, 0}), changedBy({deep}, {76, 76, 76}));
    EXPECT_EQ(changedBy({vintage}, {255, 0, 0}), changedBy({vintage}, {127, 127, 127}));
}
