/*
 * Checks the tone curve effects in two ways: by the colours that single pixels turn into, and by
 * the tables that levels and curves copy out to the caller. Curves are held against a spline
 * worked out here by another method. Records that can't be used must be refused when the effect is
 * set up.
 */
#include <cmath>

#include "imagelib/effects/colour/test_pixel.h"

using namespace effects;

namespace {

// Owns the tables that the effect writes its copies to. The record points into this object and
// into the vectors x and y, so all of them must outlive its use.
struct Curves {
    uint8_t output[4][256];

    // The same points for all channels; the curve over all of them changes nothing.
    MIPCurveParam param(const std::vector<uint8_t>& x, const std::vector<uint8_t>& y) {
        static constexpr uint8_t kEnds[] = {0, 255};
        const MIPCurvePoints same = {2, kEnds, kEnds}, points = {static_cast<int32_t>(x.size()), x.data(), y.data()};
        return {{same, points, points, points}, {output[0], output[1], output[2], output[3]}};
    }
};

// The natural spline in double precision, by relaxation: slow, and sharing nothing with the engine.
std::vector<double> splineThrough(const std::vector<uint8_t>& x, const std::vector<uint8_t>& y) {
    // The first and last entries are never written and stay 0, which is what makes the spline a
    // natural one.
    std::vector<double> second(x.size());
    // Each round works out the inner entries from their neighbours' latest values. The neighbours'
    // weights a and b add up to half the divisor, so the error at least halves each time, and 400
    // rounds are plenty.
    for (int round = 0; round < 400; ++round)
        for (size_t i = 1; i + 1 < x.size(); ++i) {
            // Places must ascend without repeats, or a width of 0 would be divided by.
            const double a = x[i] - x[i - 1], b = x[i + 1] - x[i];
            second[i] = (6 * ((y[i + 1] - y[i]) / b - (y[i] - y[i - 1]) / a) - a * second[i - 1] - b * second[i + 1]) /
                        (2 * (a + b));
        }
    // Values before the first point keep its height; those from the last point on get the last
    // height in the loop.
    std::vector<double> curve(256, y.front());
    for (int v = x.front(); v < 256; ++v) {
        size_t i = 0;
        while (i + 1 < x.size() && x[i + 1] <= v) ++i;
        curve[v] = y[i];
        if (i + 1 == x.size()) continue;
        // p and q are the shares of the left and right point. At the left one p is 1 and q is 0,
        // so both cubic terms vanish and y[i] is met exactly.
        const double h = x[i + 1] - x[i], p = (x[i + 1] - v) / h, q = 1 - p;
        curve[v] =
            p * y[i] + q * y[i + 1] + h * h / 6 * ((p * p * p - p) * second[i] + (q * q * q - q) * second[i + 1]);
    }
    return curve;
}

}  // namespace

TEST(ToneCurves, ChangePixels) {
    const auto tone = [](int32_t b, int32_t c) {
        return sample(kEffectNewBrightnessContrast, MIPNewBrightnessContrastParam{b, c});
    };
    const auto exposure = [](double e) { return sample(kEffectExposure, MIPExposureParam{e}); };
    // For brightness and contrast the three channels go through one table, so each case tests
    // three values. Shifting rounds down, which is why contrast -100 isn't symmetrical: 64 gains
    // 24.57 and gets 24, while 192 loses 24.19 and gets -25.
    expectChanges({
        {"contrast 100 takes from the shadows, and gives to the lights", tone(0, 100), {64, 128, 192}, {39, 128, 216}},
        {"contrast -100", tone(0, -100), {64, 128, 192}, {88, 128, 167}},
        {"the ends stay", tone(150, 100), {0, 255, 255}, {0, 255, 255}},
        // By a second program that has no line in common with ours.
        {"a little brighter", tone(20, 0), {40, 120, 210}, {47, 139, 227}},
        {"brighter", tone(77, 0), {40, 120, 210}, {68, 186, 249}},
        {"much brighter", tone(140, 0), {40, 120, 210}, {102, 230, 254}},
        {"a little darker", tone(-30, 0), {40, 120, 210}, {32, 96, 181}},
        {"darker", tone(-75, 0), {40, 120, 210}, {25, 73, 147}},
        {"much darker", tone(-120, 0), {40, 120, 210}, {17, 53, 112}},
        {"limited", tone(9999, -9999), {0, 255, 0}, {0, 255, 0}},
        // 256 - 256 (128 / 256) ^ 1.75
        {"exposure 1 on grey", exposure(1), {128, 128, 128}, {179, 179, 179}},
        // 260 - 260 (160 / 260) ^ (1 / 1.75), for each channel
        {"exposure -1", exposure(-1), {100, 0, 255}, {62, 0, 232}},
        {"no number is no exposure", exposure(std::nan("")), {90, 90, 90}, {90, 90, 90}},
    });
}

TEST(ToneCurves, NeutralOnesChangeNothing) {
    uint8_t output[4][256];
    const MIPLevel neutral = {0, 255, 0, 255, 1};
    const MIPLevelsParam levels = {{neutral, neutral, neutral, neutral}, {output[0], output[1], output[2], output[3]}};
    Curves curves;
    const std::vector<uint8_t> ends = {0, 255};
    for (const SampleRecord& record : {sample(kEffectNewBrightnessContrast, MIPNewBrightnessContrastParam{}),
                                       sample(kEffectLevels, levels), sample(kEffectCurve, curves.param(ends, ends))})
        for (int i = 0; i < 256; ++i) {
            const auto value = static_cast<uint8_t>(i);
            ASSERT_EQ(changedBy({record}, {value, value, value}), (Color{value, value, value}))
                << std::hex << record.effect;
        }
    // The arrays start out unset, so this also shows that both effects have written their copies,
    // for the first table as well as the last.
    for (int i = 0; i < 256; ++i) EXPECT_TRUE(output[0][i] == i && curves.output[3][i] == i);
}

TEST(ToneCurves, LevelsGoOverTheChannelsAndThenOverAll) {
    uint8_t output[4][256];
    // The first level turns values round. The channels' own results of 100, 10 and 10 therefore
    // end as 155, 245 and 245.
    MIPLevelsParam param = {{{0, 255, 255, 0, 1}, {50, 150, 0, 200, 1}, {0, 255, 0, 255, 0.5}, {0, 2, 9, 10, 1}},
                            {output[0], output[1], output[2], output[3]}};
    // Red: 200 x 50 / 100. Green: (51 / 255) ^ 2 x 255 = 10.2. Blue: above white.
    EXPECT_EQ(changedBy({sample(kEffectLevels, param)}, {100, 51, 3}), (Color{155, 245, 245}));
    // The copies hold each curve by itself, before the common one is applied: output[1][150] is
    // 200 and not 55. The last is 1 / 2 x (10 - 9) + 9 = 9.5, cut to 9.
    EXPECT_TRUE(output[0][0] == 255 && output[1][49] == 0 && output[1][150] == 200 && output[3][1] == 9);

    EXPECT_EQ(answerTo(sample(kEffectLevels, param), kColorGray8), kUnsupported);
    // White is now only 1 above black, where 2 is the least that is taken.
    param.level[3].inputWhite = 1;
    EXPECT_EQ(answerTo(sample(kEffectLevels, param)), kBadArgument) << "too narrow";
    // The level is made good again, so that only the missing output can be the reason for the next
    // refusal.
    param.level[3].inputWhite = 2;
    param.output[2] = nullptr;
    EXPECT_EQ(answerTo(sample(kEffectLevels, param)), kBadArgument) << "no room for a copy";
}

TEST(ToneCurves, CurvesAreNaturalSplines) {
    // The first case begins at 64 and ends at 192, which tests the flat parts on both sides. The
    // last has neighbouring places with far jumps between them.
    const struct {
        std::vector<uint8_t> x, y;
    } cases[] = {{{64, 192}, {0, 255}},
                 {{0, 128, 255}, {0, 200, 255}},
                 {{0, 60, 130, 180, 255}, {10, 90, 120, 200, 240}},
                 {{20, 21, 22, 100, 101, 240}, {0, 200, 10, 255, 0, 255}}};
    for (const auto& c : cases) {
        Curves curves;
        ASSERT_EQ(answerTo(sample(kEffectCurve, curves.param(c.x, c.y))), kOk);
        const std::vector<double> expected = splineThrough(c.x, c.y);
        // Table 1 is compared, since table 0 is the curve that changes nothing. The engine works
        // partly in floats, and close to a whole number that can tip the cut by one.
        for (int i = 0; i < 256; ++i)
            ASSERT_NEAR(curves.output[1][i], std::clamp(std::trunc(expected[i]), 0.0, 255.0), 1)
                << c.x.size() << ", " << i;
    }
    Curves curves;
    // Without the 7, the points lie on a straight line and the table gives back its input. The
    // vectors made in the call live until the whole statement is done.
    ASSERT_EQ(answerTo(sample(kEffectCurve, curves.param({0, 100, 100, 255}, {0, 7, 100, 255}))), kOk);
    for (int i = 0; i < 256; ++i) ASSERT_NEAR(curves.output[1][i], i, 1) << "the later of two points counts";

    EXPECT_EQ(answerTo(sample(kEffectCurve, curves.param({9}, {9}))), kBadArgument) << "one point";
    // Two points pass the first check on their number, but merge into one.
    EXPECT_EQ(answerTo(sample(kEffectCurve, curves.param({9, 9}, {9, 20}))), kBadArgument) << "one place";
    EXPECT_EQ(answerTo(sample(kEffectCurve, curves.param({9, 8}, {9, 20}))), kBadArgument) << "backwards";
    const std::vector<uint8_t> ends = {0, 255};
    MIPCurveParam param = curves.param(ends, ends);
    // Only one of the four curves is spoilt, and that is enough for the whole record to be
    // refused.
    param.curve[2].y = nullptr;
    EXPECT_EQ(answerTo(sample(kEffectCurve, param)), kBadArgument) << "no values";
}
