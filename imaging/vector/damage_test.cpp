/*
 * Draws random shapes with random brushes, pens, matrices and clip boxes, and passes if nothing
 * crashes or takes too long; the pictures themselves aren't checked. Chance turns a seed into
 * numbers, drawAnything spends them on one shape, and the first test draws three shapes per seed
 * into a guarded pixel block. The other tests fix the answers for impossible offscreens, too many
 * nested masks and a null render.
 */
#include <gtest/gtest.h>

#include <cstdlib>
#include <ctime>
#include <limits>

#include "imaging/vector/test_shapes.h"
#include "testing/guard.h"

// Matrices, rectangles and points come from stored projects and can hold anything.

namespace {

class Chance {
public:
    explicit Chance(uint32_t seed) : m_seed(seed) {}
    // Hashes a running count with the seed, so a new draw in the middle shifts the later ones and
    // a seed then stands for another picture.
    uint32_t any() { return hashAt(m_count++, 0, m_seed); }
    int below(int limit) { return static_cast<int>(any() % limit); }
    // Mostly in the picture, sometimes anywhere.
    int32_t place() { return below(4) ? below(q15(90)) - q15(15) : static_cast<int32_t>(any()); }
    int32_t size() { return below(8) ? below(q15(20)) : static_cast<int32_t>(any()); }
    int32_t entry() {
        // 3e4 * 32768 is 983040000 and still fits 32 bits; -1e300 and NaN do not, so toI32 has to
        // cope with them.
        const double numbers[] = {0, 1, -1, 0.3, 1e-5, 3e4, -1e300, std::numeric_limits<double>::quiet_NaN()};
        return toI32(numbers[below(8)] * 32768);
    }
    GMatrix matrix() {
        if (below(3) == 0) return {};
        // Braces evaluate from left to right, which ties the order of the draws to the order of
        // the entries.
        return {entry(), entry(), place(), entry(), entry(), place()};
    }

private:
    uint32_t m_seed;
    int m_count = 0;
};

void drawAnything(GRender* render, Chance& chance) {
    const int32_t dashes[] = {chance.size(), chance.size(), chance.below(100)};
    _GPEN description = {chance.size(),
                         {255, 9, 9, 255},
                         static_cast<uint16_t>(chance.below(4)),
                         static_cast<uint16_t>(chance.below(4)),
                         chance.size(),
                         chance.place(),
                         chance.below(4),
                         dashes};
    // Stops may be out of order or outside 0 to 255: the ramp clamps a ratio to that range and to
    // no less than the one before.
    const _GGRADIENT stops[] = {{chance.place(), {1, 2, 3, 4}}, {chance.below(300), {200, 200, 200, 255}}};
    const uint8_t pixels[16] = {0, 255, 3};
    const _GBITMAP bitmap = {chance.below(2) ? 24 : 8, 4, 4, 8, 4, pixels, pixels, 5};
    const GMatrix brushMatrix = chance.matrix(), matrix = chance.matrix();
    _GPEN* pen = yglCreatePen(&description);
    void* const brushes[] = {nullptr, yglCreateSolidBrush({255, 255, 255, 128}),
                             yglCreateGradientBrush(2 + chance.below(2), 2, stops, chance.below(4), chance.place(),
                                                    chance.place(), &brushMatrix, nullptr),
                             yglCreateBmpBrush(4 + chance.below(2), &bitmap, nullptr, 0, &brushMatrix, nullptr)};

    const auto clip = [&] { return chance.below(3) ? chance.below(80) - 10 : static_cast<int32_t>(chance.any()); };
    yglSetQualityLevel(render, chance.below(5));
    yglBeginShape(render, chance.below(3), chance.below(2) ? kFillMono : kFillMulti, nullptr);
    yglSetClipBox(render, clip(), clip(), clip(), clip());
    yglSetTransform(render, &matrix);
    yglSetBrushes(render, brushes, 4);
    yglSetPen(render, chance.below(2) ? pen : nullptr);
    // From -1 to 3, so an index before the first brush comes up as well as the null brush at 0.
    yglUseBrush(render, chance.below(5) - 1, chance.below(5) - 1);
    _GURENDER* layer = ygluCreate(render);
    ygluSetPenScaleFlag(layer, chance.below(2));
    for (int i = 0; i < 6; ++i) {
        int32_t p[6];
        for (int32_t& value : p) value = chance.place();
        switch (chance.below(9)) {
            case 0:
                yglMoveTo(render, p[0], p[1]);
                break;
            case 1:
                yglLineTo(render, p[0], p[1]);
                break;
            case 2:
                yglCurveTo(render, p[0], p[1], p[2], p[3]);
                break;
            case 3:
                yglCubicCurveTo(render, p[0], p[1], p[2], p[3], p[4], p[5]);
                break;
            case 4:
                yglArcTo(render, p[0], p[1], p[2], i & 1, i & 2, p[3], p[4]);
                break;
            case 5:
                ygluEllipse(layer, p[0], p[1], p[2], p[3]);
                break;
            case 6:
                ygluRectangle(layer, p[0], p[1], p[2], p[3], p[4], p[5]);
                break;
            case 7:
                yglUsePen(render, chance.below(4) - 1);
                break;
            // In the middle of a shape, where nobody expects it.
            case 8:
                yglSetClipBox(render, clip(), clip(), clip(), clip());
                break;
        }
    }
    yglEndShape(render);
    yglSetPen(render, nullptr);
    ygluDestroy(layer);
    yglDeleteObject(pen);
    // The first of them is null, which yglDeleteObject has to accept.
    for (void* brush : brushes) yglDeleteObject(brush);
}

}  // namespace

TEST(Damage, AnythingDrawsOrAnswersZero) {
    // ZEL_MUTATIONS sets how many seeds run; ZEL_MUTATION picks a single one, which has to be
    // below that number.
    const char* wanted = std::getenv("ZEL_MUTATIONS");
    const uint32_t count = wanted ? std::atoi(wanted) : 1500;
    const char* only = std::getenv("ZEL_MUTATION");
    constexpr struct { int format, bytes; } kFormats[] = {{8, 1}, {16, 2}, {24, 3}, {4128, 4}, {32, 4}, {-8, 1}};
    for (uint32_t seed = only ? std::atoi(only) : 0; seed < count; ++seed) {
        // A failure then names its seed, the value to give ZEL_MUTATION to see it alone.
        SCOPED_TRACE(seed);
        Chance chance(seed);
        const auto [format, bytes] = kFormats[chance.below(6)];
        const int width = 1 + chance.below(70), height = 1 + chance.below(70);
        // The block is exactly as large as the picture, and the guarded side changes with the
        // seed: Before for odd ones, Behind for even ones.
        GuardedBlock pixels(size_t(width) * height * bytes, seed & 1 ? GuardedBlock::Before : GuardedBlock::Behind);
        const int32_t left = chance.below(3) ? 0 : static_cast<int32_t>(chance.any());
        const _GOFFSCR offscreen = {left, 0, width, height, format, width * bytes, pixels.data()};
        GRender* render = yglCreate(&offscreen);
        const std::clock_t start = std::clock();
        for (int i = 0; i < 3; ++i) {
            // Canvases begin and end by separate draws, so an end without a begin and a canvas
            // still open at yglDestroy both occur.
            if (chance.below(4) == 0) yglBeginCanvas(render, 1 + chance.below(3));
            drawAnything(render, chance);
            if (chance.below(4) == 0) yglEndCanvas(render, 2);
            if (chance.below(8) == 0) yglMoveMask(render, chance.place(), chance.place());
        }
        yglDestroy(render);
        // Processor time for three shapes and the clean-up, under three seconds a seed.
        ASSERT_LT(std::clock() - start, 3 * CLOCKS_PER_SEC);
        if (only) break;
    }
}

TEST(Damage, ImpossibleOffscreensAreRefusedOrStayEmpty) {
    GuardedBlock pixels(100);
    struct Case {
        _GOFFSCR offscreen;
        bool accepted;
    };
    // A picture of 10 by 10 with a pitch of 10 would fill the block's 100 bytes exactly; the cases
    // depart from that in one way or another. A refused offscreen gives a null render.
    const Case cases[] = {{{0, 0, -1, 10, 8, 10, pixels.data()}, false},
                          {{0, 0, INT32_MAX, INT32_MAX, 8, 10, pixels.data()}, false},
                          {{0, 0, 10, 10, 8, 10, nullptr}, true},
                          {{0, 0, 10, 10, 8, -10, pixels.data()}, true},
                          {{0, 0, 50, 10, 8, 10, pixels.data()}, true},  // rows wider than their pitch
                          {{0, 0, 50, 10, 4128, 10, pixels.data()}, true},
                          {{0, 0, 0, 0, 8, 0, pixels.data()}, true},
                          {{0, 0, 10, 10, INT32_MIN, 10, pixels.data()}, true}};
    void* brush = yglCreateSolidBrush({255, 255, 255, 255});
    for (const auto& [offscreen, accepted] : cases) {
        GRender* render = yglCreate(&offscreen);
        // Goes on after a refusal: the calls below then get a null render and have to put up with
        // it.
        EXPECT_EQ(render != nullptr, accepted);
        yglBeginShape(render, 1, kFillMono, nullptr);
        yglSetBrush(render, brush);
        _GURENDER* layer = ygluCreate(render);
        ygluRectangle(layer, q15(-9), q15(-9), q15(99), q15(99), 0, 0);
        yglEndShape(render);
        yglClear(render, nullptr);
        ygluDestroy(layer);
        yglDestroy(render);
    }
    yglDeleteObject(brush);
}

TEST(Damage, The31stMaskIsRefused) {
    Picture mask(10, 10, 1);
    const _GOFFSCR offscreen = {0, 0, 10, 10, 8, 10, mask.samples.data()};
    GRender* render = yglCreate(&offscreen);
    for (int i = 0; i < 30; ++i) EXPECT_EQ(yglBeginCanvas(render, 2), 1);
    // Thirty nested masks are the limit. The refusal leaves error 1, reading it resets it to 0,
    // and a shape still can't be begun afterwards.
    EXPECT_EQ(yglBeginCanvas(render, 2), 0);
    EXPECT_EQ(yglGetLastError(render), 1);
    EXPECT_EQ(yglGetLastError(render), 0);
    EXPECT_EQ(yglBeginShape(render, 1, kFillMono, nullptr), 0);
    yglDestroy(render);
    EXPECT_EQ(yglGetLastError(nullptr), -1);
}
