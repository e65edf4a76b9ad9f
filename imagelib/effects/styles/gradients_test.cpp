#include "imagelib/effects/colour/test_pixel.h"

using namespace effects;

namespace {

// One pixel of a picture of 640 x 480.
Color changedAt(uint32_t effect, int32_t x, int32_t y, const Color& pixel) {
    return changedBy({{effect}}, pixel, kColorRgb24, {x, y, 640, 480});
}

}  // namespace

TEST(Gradients, Pop) {
    EXPECT_EQ(changedAt(kEffectPop, 0, 479, {0, 0, 0}), (Color{82, 0, 0})) << "the full colour";
    EXPECT_EQ(changedAt(kEffectPop, 639, 0, {0, 0, 0}), (Color{0, 0, 0})) << "none of it";
}

TEST(Gradients, Sunset) {
    // In the clear stretch only the curves remain, in 255 of 256 parts.
    const struct {
        uint8_t from, red, green;
    } cases[] = {{0, 0, 0}, {64, 155, 129}, {128, 207, 189}, {192, 234, 221}, {255, 254, 250}};
    for (const auto& c : cases) {
        const Color changed = changedAt(kEffectSunset, 518, 300, {c.from, c.from, c.from});
        EXPECT_EQ(changed[0], c.red);
        EXPECT_EQ(changed[1], c.green);
    }
    // The gradient is strongest where its last stretch begins: entry 337 of 511.
    const Color strong = changedAt(kEffectSunset, 0, 268, {255, 255, 255});
    EXPECT_EQ(strong[0], 251);
    EXPECT_EQ(strong[1], 223);
}

// By a second program that has no line in common with ours.
TEST(Gradients, ChangeColours) {
    const struct {
        int32_t x, y;
        Color from, pop, sunset;
    } cases[] = {
        {100, 400, {20, 30, 90}, {68, 8, 6}, {73, 74, 152}},
        {100, 400, {165, 235, 200}, {214, 238, 220}, {224, 242, 208}},
        {500, 50, {90, 95, 165}, {63, 74, 133}, {179, 148, 164}},
        {500, 50, {235, 165, 20}, {218, 195, 82}, {248, 188, 41}},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(changedAt(kEffectPop, c.x, c.y, c.from), c.pop) << c.x;
        EXPECT_EQ(changedAt(kEffectSunset, c.x, c.y, c.from), c.sunset) << c.x;
    }
}

TEST(Gradients, RefuseSizesWithoutRoom) {
    for (const uint32_t effect : {kEffectPop, kEffectSunset})
        EXPECT_EQ(answerTo({effect}, kColorRgb24, {INT32_MAX, INT32_MAX}), kNoMemory);
}
