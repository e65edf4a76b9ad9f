/*
 * Sets up the effects that treat a pixel by its tone: levels, curves, brightness with contrast,
 * and exposure. Each set-up function copies its record, checks or limits the settings and works
 * out tables of 256 values. Mostly these go to the stage as look-ups, and nothing more is needed
 * here. Exposure that brightens is different: it keeps its table and a strength in a state, which
 * exposeBand later reads for each row of pixels.
 */
#include <cmath>

#include "imagelib/effects/colour/colour.h"
#include "imagelib/effects/pixel_rows.h"
#include "imagelib/effects/spline.h"
#include "imagelib/pixels/wide_registers.h"

namespace effects {

namespace {

// Each channel has a curve of its own, and the first one goes over all of them. The caller gets copies of all four.
template <class Param>
void useCurves(Stage& stage, const std::array<Table, 4>& curves, const Param& param) {
    // The order matters: a channel's own curve comes first, and the common one is applied to its
    // result. If a channel's curve makes 10 of 51 and the common one turns values round, the pixel
    // ends at 245.
    stage.lookUpLast({curves[1], curves[2], curves[3]});
    stage.lookUpLast({curves[0], curves[0], curves[0]});
    // Both callers have refused null outputs by now. Each output must have room for a whole table.
    for (size_t i = 0; i < 4; ++i) std::copy(curves[i].begin(), curves[i].end(), param.output[i]);
}

// --- Levels

Table curveOf(const MIPLevel& level) {
    // std::clamp lets a NaN through, and turning one into a byte is undefined, so it is replaced
    // first.
    const double gamma = std::isnan(level.gamma) ? 1.0 : std::clamp(level.gamma, 0.05, 6.0);
    // The span is a double, so that the division below isn't cut to whole numbers.
    const double exponent = 1.0 / gamma, span = level.inputWhite - level.inputBlack;
    Table curve;
    for (int32_t i = 0; i < 256; ++i) {
        uint8_t& value = curve[static_cast<size_t>(i)];
        // Only values from black up to white reach the power, so its base is never negative. The
        // output may run downwards: with 255 for black and 0 for white, 100 becomes 155.
        if (i < level.inputBlack)
            value = level.outputBlack;
        else if (i < level.inputWhite)
            value = static_cast<uint8_t>(std::pow((i - level.inputBlack) / span, exponent) *
                                             (level.outputWhite - level.outputBlack) +
                                         level.outputBlack);
        else
            value = level.outputWhite;
    }
    return curve;
}

Result setUpLevels(Stage& stage, void* record) {
    const auto param = copyOf<MIPLevelsParam>(record);
    std::array<Table, 4> curves;
    for (size_t i = 0; i < 4; ++i) {
        // A span below 2 also covers white lying under black. All four levels are checked before
        // the stage or the caller's outputs are touched, so a refusal leaves both as they were.
        if (param.level[i].inputWhite - param.level[i].inputBlack < 2 || !param.output[i]) return kBadArgument;
        curves[i] = curveOf(param.level[i]);
    }
    useCurves(stage, curves, param);
    return kOk;
}

// --- Curve

Result drawCurve(const MIPCurvePoints& points, Table* curve) {
    if (points.count < 2 || !points.x || !points.y) return kBadArgument;
    // Room for 256 is enough for any number of points: places are bytes, may not go backwards, and
    // equal ones are merged below.
    float x[256], y[256], second[256];
    size_t count = 0;
    for (int32_t i = 0; i < points.count; ++i) {
        if (i && points.x[i] < points.x[i - 1]) return kBadArgument;
        // A point at the same place as the one before doesn't count as new, and its value replaces
        // the earlier one.
        if (!i || points.x[i] != points.x[i - 1]) ++count;
        x[count - 1] = points.x[i];
        y[count - 1] = points.y[i];
    }
    if (count < 2) return kBadArgument;
    // From here on, second holds the curve's second derivative at each point.
    solveSpline({x, count}, {y, count}, {second, count});

    // Values are visited in ascending order, so the piece only ever moves forward.
    size_t piece = 0;
    for (int32_t i = 0; i < 256; ++i) {
        uint8_t& value = (*curve)[static_cast<size_t>(i)];
        const auto at = static_cast<float>(i);
        while (piece + 1 < count && at >= x[piece + 1]) ++piece;
        // Before the first point and from the last one on the curve is flat. This also keeps
        // x[piece + 1] within the points.
        if (at < x[0] || piece + 1 == count) {
            value = static_cast<uint8_t>(y[piece]);
            continue;
        }
        const float width = x[piece + 1] - x[piece], t = at - x[piece];
        const float from = second[piece], to = second[piece + 1];
        // The slope at the left end of the piece. With t as the distance from there, value, slope
        // and both second derivatives give the cubic. It can swing beyond a byte between points,
        // hence the limit.
        const float slope = (y[piece + 1] - y[piece]) / width - width * (from / 3 + to / 6);
        const double bend = double{from / 2 * t * t} + double{(to - from) * t * t * t / (6 * width)};
        value = static_cast<uint8_t>(toByte(toI32(y[piece] + slope * t + bend)));
    }
    return kOk;
}

Result setUpCurve(Stage& stage, void* record) {
    const auto param = copyOf<MIPCurveParam>(record);
    std::array<Table, 4> curves;
    for (size_t i = 0; i < 4; ++i) {
        // As with levels, nothing is handed over until all four curves have been drawn.
        if (!param.output[i]) return kBadArgument;
        ZEL_TRY(drawCurve(param.curve[i], &curves[i]));
    }
    useCurves(stage, curves, param);
    return kOk;
}

// --- Brightness and contrast

// Straight lines through values at 0, 50, 100 and 150.
double onLines(int32_t value, const double (&at)[4]) {
    // For 77 the piece is 1, and kFirst gives 27 x (2.7 - 1.76) / 50 + 1.76 = 2.2676. Values
    // beyond 150 would carry the last line on.
    const int32_t piece = value <= 50 ? 0 : value <= 100 ? 1 : 2;
    return (value - 50 * piece) * (at[piece + 1] - at[piece]) / 50 + at[piece];
}

Result setUpBrightness(Stage& stage, void* record) {
    constexpr double kFirst[] = {1.0, 1.76, 2.7, 4.5}, kBrighter[] = {1.0, 1.12, 1.19, 1.37},
                     kDarker[] = {1.0, 1.12, 1.13, 1.135};
    const auto param = copyOf<MIPNewBrightnessContrastParam>(record);
    // Limited before std::abs, which would overflow on the smallest integer.
    const int32_t brightness = std::clamp(param.brightness, -150, 150), amount = std::abs(brightness);
    // In 2^20ths, which the shift by 20 below takes out again: a contrast of 100 gives 6291.
    const auto contrast = static_cast<int32_t>(std::clamp(param.contrast, -100, 100) / 100.0 * 0.006 * 1048576.0);
    double first = onLines(amount, kFirst), second = onLines(amount, brightness < 0 ? kDarker : kBrighter);
    // Darkening uses the inverse powers, which bend the curve the other way.
    if (brightness < 0) {
        first = 1 / first;
        second = 1 / second;
    }
    Table curve;
    for (int32_t i = 0; i < 256; ++i) {
        const double lighter = (std::pow((255 - i) / 255.0, first) * -255.0 + 255.0) / 255.0;
        const int32_t value = toByte(static_cast<int32_t>(std::pow(lighter, second) * 255.0));
        // Nothing is added at 0, 128 and 255, so these stay put. With a contrast of 100, 64 gets
        // -64 x 6291 x 64 >> 20 = -25 and becomes 39. The products stay near 26 million, well
        // within 32 bits.
        const int32_t bend = value <= 128 ? (value - 128) * contrast * value : (255 - value) * contrast * (value - 128);
        curve[static_cast<size_t>(i)] = static_cast<uint8_t>(toByte(value + (bend >> 20)));
    }
    stage.lookUpLast({curve, curve, curve});
    return kOk;
}

// --- Exposure

// Brighter colours also lose saturation in the middle tones, so that they don't burn. Darker ones are looked up.
struct ExposureState : EffectState {
    // Read for the largest channel only; the other two follow through the saturation.
    Table curve;
    // 256 for each whole step of exposure, so 1280 at most.
    int32_t strength = 0;
};

Result setUpExposure(Stage& stage, void* record) {
    double exposure = copyOf<MIPExposureParam>(record).exposure;
    exposure = std::isnan(exposure) ? 0 : std::clamp(exposure, -5.0, 5.0);
    const double power = std::pow(1.75, std::fabs(exposure)), gamma = exposure < 0 ? 1 / power : power;
    // Both ranges lie above 255, so the base of the power stays positive. With 260, darkening also
    // pulls down white: 255 becomes 232 at an exposure of -1.
    const double range = exposure < 0 ? 260 : 256;
    Table curve;
    for (int32_t i = 0; i < 256; ++i)
        curve[static_cast<size_t>(i)] =
            static_cast<uint8_t>(toByte(static_cast<int32_t>(std::pow((range - i) / range, gamma) * -range + range)));
    const auto strength = static_cast<int32_t>(exposure * 1024.0 * 0.25);
    // An exposure of 0, or one so slightly below it that the strength is cut to 0, goes on to the
    // state, where saturation is then kept.
    if (strength < 0) {
        stage.lookUpLast({curve, curve, curve});
        return kOk;
    }
    ExposureState* state;
    ZEL_TRY(makeState(stage, record, &state));
    state->curve = curve;
    state->strength = strength;
    return kOk;
}

ZEL_WIDE void expose(PixelRow& row, const uint8_t* values, int32_t strength) {
    for (int32_t i = 0; i < row.count; ++i) {
        Hsv hsv = toHsv(row.at(i));
        // Has to be taken from the old value, before it is replaced below. It is largest at 128
        // and falls to 0 at black and white: with a strength of 256, a value of 128 loses 256 x
        // 128 >> 10 = 32 of saturation.
        const int32_t middle = hsv.value <= 128 ? hsv.value : 255 - hsv.value;
        const int32_t saturation = hsv.saturation - ((strength * middle) >> 10);
        hsv.saturation = toByte(saturation);
        hsv.value = values[i];
        const Pixel rgb = fromHsv(hsv);
        // Without saturation left, all three channels are simply the new value.
        for (int k = 0; k < 3; ++k) row.c[k][i] = static_cast<uint8_t>(saturation <= 0 ? hsv.value : rgb.c[k]);
    }
}

Result exposeBand(Stage& stage, const Band& band) {
    // The loop below applies no look-up, so a stage that has one is turned down.
    if (stage.lookup) return kUnsupported;
    const auto& state = static_cast<const ExposureState&>(*stage.state);
    return changeColorRows(stage.layout, band, [&](PixelRow& row) {
        uint8_t values[PixelRow::kMost];
        // Has to come before expose, which overwrites the pixels that the largest channels are
        // taken from.
        for (int32_t i = 0; i < row.count; ++i) values[i] = state.curve[static_cast<size_t>(mostOf(row.at(i)))];
        expose(row, values, state.strength);
    });
}
constexpr FastKernel kExposureKernels[] = {{hasRgbBytes, exposeBand}};

}  // namespace

// The list is static because the span only points to it. Each record size must be that of the type
// which the set-up function copies.
std::span<const Effect> toneCurveEffects() {
    static constexpr Effect kEffects[] = {
        {.id = kEffectLevels, .recordSize = sizeof(MIPLevelsParam), .changes = hasRgbBytes, .setUp = setUpLevels},
        {.id = kEffectCurve, .recordSize = sizeof(MIPCurveParam), .changes = hasRgbBytes, .setUp = setUpCurve},
        {.id = kEffectNewBrightnessContrast,
         .recordSize = sizeof(MIPNewBrightnessContrastParam),
         .changes = hasRgbBytes,
         .setUp = setUpBrightness},
        {.id = kEffectExposure,
         .recordSize = sizeof(MIPExposureParam),
         .changes = hasRgbBytes,
         .setUp = setUpExposure,
         .fast = kExposureKernels},
    };
    return kEffects;
}

}  // namespace effects
