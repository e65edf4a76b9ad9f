/*
 * Both effects here turn their settings into a table of 256 values during setup, so that the
 * costly splines and powers are not worked out for each pixel. Highlights and shadows keep the
 * table in their state, and the kernel reads it for every band: luma is looked up directly, while
 * colours are shifted by the change in their brightness. The tonal ranges chain several curves
 * into one table and leave it with the stage, so they have no kernel of their own. Settings are
 * limited to -100 to 100 before they shape a curve.
 */
#include <cmath>

#include "imagelib/effects/colour/colour.h"
#include "imagelib/effects/colour/states.h"
#include "imagelib/effects/pixel_rows.h"
#include "imagelib/effects/spline.h"
#include "imagelib/pixels/wide_registers.h"

namespace effects {

namespace {

// --- Highlights and shadows

constexpr size_t kKnots = 11;
// Both ends count: ten gaps of ten percent, and one more.
constexpr size_t kPercents = 101;
using Knots = std::array<float, kKnots>;

// Percent at 0, 10, ... 100. Columns go from dark to light, rows from hard to soft.
constexpr Knots kBase[3][3] = {{{0, 0, 0, 4, 12, 21, 32, 44, 58, 76, 100},
                                {0, 1, 7, 18, 29, 41, 53, 66, 78, 90, 100},
                                {0, 1, 10, 22, 35, 50, 65, 80, 91, 98, 100}},
                               {{0, 9, 18, 23, 27, 32, 38, 48, 60, 77, 100},
                                {0, 10, 20, 30, 40, 50, 60, 70, 80, 90, 100},
                                {0, 10, 21, 33, 45, 59, 73, 85, 93, 98, 100}},
                               {{0, 19, 34, 44, 49, 50, 51, 54, 63, 78, 100},
                                {0, 20, 35, 50, 62, 70, 75, 79, 84, 91, 100},
                                {0, 20, 36, 53, 69, 83, 92, 97.5, 99, 100, 100}}};
// Percent points added or taken away at full strength. Knots 0 to 4 serve the shadows and 6 to 9
// the lights; the middle and the end stay fixed.
constexpr Knots kRaise = {0, 9, 12, 8, 2, 0, 1, 5, 7, 6, 0};
constexpr Knots kLower = {0, 7, 6, 3, 2, 0, 3, 10, 14, 12, 0};

// The values at every percent. All is single precision, which shows in the last step of some curves.
std::array<float, kPercents> sampled(const Knots& y) {
    constexpr int32_t kWidth = 10;
    Knots x, second;
    for (size_t i = 0; i < kKnots; ++i) x[i] = static_cast<float>(kWidth * i);
    solveSpline(x, y, second);
    std::array<float, kPercents> values;
    values[0] = y[0];
    for (size_t i = 0; i + 1 < kKnots; ++i) {
        constexpr float kStep = kWidth;
        const float slope = (y[i + 1] - y[i]) / kStep;
        for (size_t k = 1; k <= kWidth; ++k) {
            const auto t = static_cast<float>(k);
            // The cubic between two knots, from their heights and second derivatives, with t
            // counted from the left knot. Regrouping the terms can change the rounding, and with
            // it a byte of the finished curve.
            float value = (((2 * second[i] + second[i + 1]) * kStep) / -6 + slope) * t + y[i];
            value = value + t * (t * (second[i] * 0.5f));
            value = value + t * (t * (t * ((second[i + 1] - second[i]) / (kStep * 6))));
            values[i * kWidth + k] = std::clamp(value, 0.0f, 255.0f);
        }
    }
    // Replaces what the last piece gave at t = 10, so the curve ends exactly on its knot.
    values[kPercents - 1] = std::clamp(y[kKnots - 1], 0.0f, 255.0f);
    return values;
}

// The cell of the grid that an amount lies in, and how far inside.
struct GridPlace {
    size_t cell;
    float part;
    // Needs an amount from -100 to 100, or cell + 1 leaves the grid. -30 lies in cell 0 at 0.7,
    // and 0 begins cell 1.
    explicit GridPlace(int32_t amount)
        : cell(amount < 0 ? 0 : 1), part(static_cast<float>(amount < 0 ? amount + 100 : amount) * 0.01f) {}
    float between(float from, float to) const { return (1 - part) * from + part * to; }
};

Table highlightsCurve(const MIPHighlightsParam& param) {
    Table curve;
    const auto limited = [](int32_t amount) { return std::clamp(amount, -100, 100); };
    const int32_t lights = limited(param.lights), shadows = limited(param.shadows);
    const GridPlace column(limited(param.brightness)), row(limited(param.softness));
    // Neutral settings give back each value exactly, with no rounding from the splines.
    if (!lights && !shadows && !param.brightness && !param.softness) {
        for (size_t i = 0; i < 256; ++i) curve[i] = static_cast<uint8_t>(i);
        return curve;
    }
    Knots base, fine;
    for (size_t k = 0; k < kKnots; ++k) {
        // Brightness mixes two columns within a row, then softness mixes two rows. Brightness 50
        // with softness 0 puts the middle knot halfway between 50 and 59, at 54.5.
        const auto along = [&](size_t j) {
            return column.between(kBase[j][column.cell][k], kBase[j][column.cell + 1][k]);
        };
        base[k] = row.between(along(row.cell), along(row.cell + 1));
        fine[k] = static_cast<float>(10 * k);
        // The sign of the amount stays in the product, so kLower is subtracted: shadows of -50
        // move the knot at 10 down to 6.5.
        if (k <= 4) fine[k] += static_cast<float>(shadows) * 0.01f * (shadows > 0 ? kRaise : kLower)[k];
        if (k >= 6 && k <= 9) fine[k] += static_cast<float>(lights) * 0.01f * (lights >= 0 ? kRaise : kLower)[k];
    }
    const std::array<float, kPercents> outer = sampled(base), inner = sampled(fine);
    std::array<double, kPercents> both;
    for (size_t k = 0; k < kPercents; ++k) {
        // The fine curve is applied first and its result looked up in the base curve. A spline can
        // swing above 100 percent, so both places are held to the last entry.
        const size_t at = std::min<size_t>(static_cast<size_t>(inner[k]), 100);
        const float part = inner[k] - std::trunc(inner[k]);
        both[k] = outer[at] * (1.0 - part) + double{part} * outer[std::min<size_t>(at + 1, 100)];
    }
    for (int32_t i = 0; i < 256; ++i) {
        // The factor is 100 / 255; 2.55 leads back to bytes, and the 0.5 rounds.
        const double percent = i * 0.39215686274509803;
        const auto at = static_cast<size_t>(percent);
        const double part = percent - static_cast<double>(at);
        const auto value =
            static_cast<float>(((1 - part) * both[at] + part * both[std::min<size_t>(at + 1, 100)]) * 2.55 + 0.5);
        curve[static_cast<size_t>(i)] = static_cast<uint8_t>(std::clamp(value, 0.0f, 255.0f));
    }
    return curve;
}

Result setUpHighlights(Stage& stage, void* record) {
    HighlightsState* state;
    ZEL_TRY(makeState(stage, record, &state));
    state->curve = highlightsCurve(copyOf<MIPHighlightsParam>(record));
    if (!isRgb(stage.layout)) stage.chroma = PlaneRule::Copied;
    return kOk;
}

// All channels move as far as their brightness does.
Result highlights(Stage& stage, const Band& band) {
    const Table& curve = static_cast<const HighlightsState&>(*stage.state).curve;
    if (!isRgb(stage.layout))
        return changeLumaRows(stage.layout, band, [&](PixelRow& row) {
            for (int32_t i = 0; i < row.count; ++i) row.c[0][i] = curve[row.c[0][i]];
        });
    return changeColorRows(stage.layout, band, [&](PixelRow& row) {
        for (int32_t i = 0; i < row.count; ++i) {
            const auto [red, green, blue] = row.at(i).c;
            // Four parts of up to 255 each, so the mean fits the table. If the curve takes 120 to
            // 135, each channel gains 15, which keeps their differences until one meets the limit
            // of a byte.
            const int32_t brightness = (red + green + blue + mostOf(row.at(i))) >> 2;
            const int32_t change = curve[static_cast<size_t>(brightness)] - brightness;
            for (auto& channel : row.c) channel[i] = static_cast<uint8_t>(toByte(channel[i] + change));
        }
    });
}

// --- Four tonal ranges: a curve for each, one looked up after the other

uint8_t limited(double value) { return static_cast<uint8_t>(value < 0 ? 0 : value > 255 ? 255 : value); }

// Values from `first` up to but without `end` come from the formula, on a scale of 0 to 1; the
// others stay as they are.
template <class Value>
Table changedFrom(int32_t first, int32_t end, const Value& value) {
    Table table;
    for (int32_t i = 0; i < 256; ++i)
        table[static_cast<size_t>(i)] =
            i >= first && i < end ? limited(value(i, i / 255.0) * 255 + 0.5) : static_cast<uint8_t>(i);
    return table;
}

// Exponents are a parabola over the brightness.
double parabola(double x, double centre, double a, double b) { return (x - centre) * (x - centre) * a + b; }

Table highlightRange(double p) {
    const auto darkness = [](int32_t i) { return (i / -255.0 + 1) / 0.5; };
    // Zero belongs to this branch, where a is 0 and the exponent 1, so nothing changes. The other
    // formula keeps a rest of 0.0086 at zero. With p = -100 the exponent falls to about 0.4 near
    // 0.78, and 199 becomes 163.
    if (p <= 0) {
        const double a = (p * 0.23 / 100 + 1 - 1) / -0.03000000000000002, b = 1 - a * 0.07840000000000001;
        return changedFrom(
            128, 256, [&](int32_t i, double x) { return 1 - std::pow(darkness(i), parabola(x, 0.78, a, b)) * 0.5; });
    }
    const double slope = 2 * (p * (p * 0.00010286000000000001) + p * 0.0117 + 1.0086 - 1), b = 1 - slope * 0.5;
    return changedFrom(128, 256,
                       [&](int32_t i, double) { return 1 - std::pow(darkness(i), i * slope / 255 + b) * 0.5; });
}

Table shadowRange(double p) {
    double centre = 0.55, a = (p * (p * 0.00017143000000000003) + p * -0.0129 + 1.0143 - 1) / 0.30000000000000004,
           b = 1 - a * 0.0025000000000000044;
    // Zero has to come here too, for the same reason. Either parabola gives an exponent of 1 at x
    // = 0.5, where the untouched half begins. With p = 100 it is 0.5 near 0.23, and 59 becomes 87.
    if (p >= 0) {
        centre = 0.23;
        a = (1 - (p * -0.5 / 100 + 1)) / 0.0729;
        b = 1 - a * 0.0729;
    }
    return changedFrom(0, 128, [&](int32_t, double x) { return std::pow(2 * x, parabola(x, centre, a, b)) * 0.5; });
}

Table lightRange(double p) {
    // Here the exponent is 1 at x = 0.08, about value 20, so the curve leaves the untouched values
    // below without a jump.
    if (p <= 0) {
        const double a = (p * 0.28 / 100 + 1 - 1) / -0.16560000000000005, b = 1 - a * 0.30250000000000005;
        return changedFrom(20, 256, [&](int32_t i, double x) {
            return 1 - std::pow((i / -255.0 + 1) / 0.92, parabola(x, 0.63, a, b)) * 0.92;
        });
    }
    const double a = (p * (p * 0.00012571000000000004) + p * 0.0094 + 1.0171 - 1) / 0.6400000000000001;
    return changedFrom(0, 256, [&](int32_t i, double x) { return 1 - std::pow(i / -255.0 + 1, x * x * a + 1); });
}

Table darkRange(double p) {
    if (p >= 0) {
        const double a = (1 - (p * -0.46 / 100 + 1)) / 0.30250000000000005, b = 1 - a * 0.30250000000000005;
        return changedFrom(0, 256, [&](int32_t, double x) { return std::pow(x, parabola(x, 0.45, a, b)); });
    }
    const double a = (p * (p * 0.00013714000000000003) + p * -0.0095 + 0.9914 - 1) / 1.4,
                 b = 1 - a * 0.03999999999999998;
    // The strongest ones bend back near black.
    const double atBlack = a * 1.44 + b, above = a * 0.7224999999999999 + b;
    // The second parabola is made to meet the first at x = 0 and x = 0.35. The latter is about
    // value 89, hence the switch after 88; moving one without the other would break the curve
    // apart.
    const double bend = (above - atBlack) / 0.0875, start = atBlack - bend * 0.0025000000000000005;
    return changedFrom(0, 256, [&](int32_t i, double x) {
        return std::pow(x, p < -75 && i <= 88 ? parabola(x, 0.05, bend, start) : parabola(x, 1.2, a, b));
    });
}

// Lights and darks overlap: neither should come first, so both orders are mixed.
Table lightsAndDarks(int32_t lights, int32_t darks) {
    const Table light = lightRange(lights), dark = darkRange(darks);
    Table mix;
    for (int32_t i = 0; i < 256; ++i) {
        const auto at = static_cast<size_t>(i);
        const int32_t lightFirst = dark[light[at]], darkFirst = light[dark[at]];
        const int32_t less = std::min(lightFirst, darkFirst), more = std::max(lightFirst, darkFirst);
        // From the smaller to the larger one between two places.
        const auto crossed = [&](int32_t from, int32_t to, double width) {
            if (i < from) return static_cast<uint8_t>(less);
            if (i > to) return static_cast<uint8_t>(more);
            const int32_t gap = more - less;
            return limited(gap * i / width + less + gap * from / -width + 0.5);
        };
        // Raised darks with lowered lights add up their two changes: 120 and 90 for a value of 100
        // give 110. The last case also takes amounts of zero, whose table changes nothing, so both
        // orders agree and the mean is simply the other curve.
        if (darks > 0 && lights < 0)
            mix[at] = static_cast<uint8_t>(toByte(dark[at] + light[at] - i));
        else if (darks > 0 && lights > 0)
            mix[at] = crossed(25, 127, 102);
        else if (darks < 0 && lights < 0)
            mix[at] = crossed(127, 230, 103);
        else
            mix[at] = static_cast<uint8_t>((lightFirst + darkFirst) >> 1);
    }
    return mix;
}

Result setUpRanges(Stage& stage, void* record) {
    const auto param = copyOf<MIPTonalRangesParam>(record);
    const auto amount = [](int32_t value) { return std::clamp(value, -100, 100); };
    const Table highlight = highlightRange(amount(param.highlights)), shadow = shadowRange(amount(param.shadows)),
                middle = lightsAndDarks(amount(param.lights), amount(param.darks));
    Table curve;
    // The highlight curve keeps values from 128 up in that half, and the shadow curve keeps the
    // lower ones below it, so these two do not disturb each other. The middle curves cover both
    // halves and come last.
    for (size_t i = 0; i < 256; ++i) curve[i] = middle[shadow[highlight[i]]];
    stage.lookUpLast({curve, curve, curve});
    if (!param.output) return kOk;
    // The caller's buffer needs room for 256 entries and gets a smoothed curve, while the picture
    // uses the plain one. The two values at either end lack neighbours for a mean of five and are
    // copied.
    for (size_t i = 0; i < 256; ++i)
        param.output[i] =
            i < 2 || i > 253
                ? curve[i]
                : static_cast<uint8_t>((curve[i - 2] + curve[i - 1] + curve[i] + curve[i + 1] + curve[i + 2]) / 5);
    return kOk;
}

}  // namespace

std::span<const Effect> highlightEffects() {
    // Static, because the span that is returned points into it.
    static constexpr Effect kEffects[] = {
        {.id = kEffectHighlights,
         .recordSize = sizeof(MIPHighlightsParam),
         .setUp = setUpHighlights,
         .slow = highlights,
         .forRgb = true,
         .forYuv = true,
         .forGray = true,
         .keepsArea = true},
        {.id = kEffectTonalRanges,
         .recordSize = sizeof(MIPTonalRangesParam),
         .changes = hasRgbBytes,
         .setUp = setUpRanges},
    };
    return kEffects;
}

}  // namespace effects
