/*
 * Pins both ends of the grey scale, where red and blue shift.
 */
#include "imagelib/effects/colour/test_pixel.h"

TEST(Sunny, LightensWarmly) {
    EXPECT_EQ(changedBy({{kEffectSunny}}, {0, 0, 0}), (Color{58, 0, 0}));
    EXPECT_EQ(changedBy({{kEffectSunny}}, {255, 255, 255}), (Color{247, 255, 243}));
}
