/*
 * Changes colours by where their hue lies. Partial colour keeps pixels near chosen colours and
 * greys the others; HSL colour turns, strengthens and lightens one range of hues. Both do the
 * costly part in set-up, which fills a table with an entry for each hue, and HSL also two curves
 * over byte values. The band functions then convert a pixel, look up its hue and blend, and only
 * read the state. Partial colour has a second path that works on semi-planar YUV directly.
 */
#include <cmath>

#include "imagelib/effects/colour/colour.h"
#include "imagelib/effects/pixel_rows.h"
#include "platform/types.h"

namespace effects {

namespace {

// --- Partial colour: what is near a chosen colour keeps its own, and all else becomes grey

// Hues from -60 to 300. Among equal channels blue counts as the largest one, and then green.
struct Tone {
    int32_t hue, saturation;
};
Tone toneOf(const Pixel& rgb) {
    const auto [red, green, blue] = rgb.c;
    const int32_t most = mostOf(rgb), delta = most - leastOf(rgb);
    // Returning here also keeps 0 from being used as an index into the reciprocals, since most is
    // above 0 from here on.
    if (!delta) return {0, 0};
    const int32_t reciprocal = kReciprocals[static_cast<size_t>(delta)];
    // 0x8000 is a sixth of the circle, as (0x8000 * 60) >> 15 = 60. Green therefore starts from
    // 0x10000, or 120 degrees, and blue from 0x20000, or 240. Hues below red are left negative.
    const int32_t turn = blue == most    ? reciprocal * (red - green) + 0x20000
                         : green == most ? reciprocal * (blue - red) + 0x10000
                                         : reciprocal * (green - blue);
    return {(turn * 60) >> 15, (delta * kReciprocals[static_cast<size_t>(most)]) >> 7};
}

struct PartialColorState : EffectState {
    // There are 361 hues because both -60 and 300 occur. kGray is above any real fading, so faded
    // can limit it to kAll.
    static constexpr int32_t kFirstHue = -60, kHues = 361, kAll = 1024, kGray = INT32_MAX;
    // What becomes of a hue: it fades by so many 1024ths, or is too far away. So are other saturations.
    struct Rule {
        // These defaults remain when no colour is given, and then every pixel becomes grey.
        int32_t leastSaturation = 0, mostSaturation = 0, fading = kGray;
    };
    std::array<Rule, kHues> rules;

    // Gives 0 for a pixel that keeps its colour, kGray for one that loses it, and 1024ths in
    // between.
    int32_t fadingOf(const Pixel& rgb) const {
        const auto [hue, saturation] = toneOf(rgb);
        const Rule& rule = rules[static_cast<size_t>(hue - kFirstHue)];
        return saturation < rule.leastSaturation || saturation > rule.mostSaturation ? kGray : rule.fading;
    }
};

Result setUpPartialColor(Stage& stage, void* record) {
    const auto given = copyOf<MIPPartialColorParam>(record);
    // No colours at all is a valid request, even with a null pointer.
    if (given.count < 0 || (given.count && !given.colors)) return kBadArgument;
    PartialColorState* state;
    ZEL_TRY(makeState(stage, record, &state));
    const int32_t tolerance = std::max(given.tolerance, 0) >> 1;
    // Outer is always above inner, so the division by their difference below is never by 0. A
    // tolerance of 40 is halved to 20 and gives outer 30 and inner 15; a tolerance of 0 gives 11
    // and 10.
    const int32_t outer = std::max(tolerance + 10, 11), inner = outer < 20 ? 10 : outer >> 1;
    // The leeway in saturation, 127 for an outer of 30. Outer can come near 2^30, which times 255
    // needs 64 bits.
    const auto around = static_cast<int32_t>(std::min<int64_t>(int64_t{255} * outer / 60, 256));
    // The nearest colour counts, and the first one of equals. Distances are not taken round the circle.
    std::array<int32_t, PartialColorState::kHues> nearest;
    nearest.fill(INT32_MAX);
    for (int32_t k = 0; k < given.count; ++k) {
        const uint8_t* const color = given.colors + 3 * static_cast<ptrdiff_t>(k);
        const Tone tone = toneOf({{color[0], color[1], color[2]}});
        for (int32_t i = 0; i < PartialColorState::kHues; ++i) {
            const auto at = static_cast<size_t>(i);
            const int32_t distance = std::abs(i + PartialColorState::kFirstHue - tone.hue);
            // The whole rule goes to the nearest colour. A pixel whose saturation fails there
            // becomes grey, even if a colour further away in hue would have kept it.
            if (distance >= nearest[at]) continue;
            nearest[at] = distance;
            // The step is a whole number, so the fade ends just short of full: for 30 and 15 it is
            // 68, and 15 * 68 = 1020. One degree further the hue is grey.
            const int32_t fading = distance > outer   ? PartialColorState::kGray
                                   : distance > inner ? 1024 / (outer - inner) * (distance - inner)
                                                      : 0;
            // Saturations reach 256.
            state->rules[at] = {std::max(tone.saturation - around, 0), std::min(tone.saturation + around, 256), fading};
        }
    }
    return kOk;
}

Pixel faded(const Pixel& rgb, int32_t gray, int32_t fading) {
    // Without this limit kGray would overflow the product below.
    fading = std::min(fading, PartialColorState::kAll);
    // The shift rounds down, also below 0. With fading 272 and grey 126, 255 loses 34 and becomes
    // 221, while 0 gains 33.47 rounded up to 34.
    const auto moved = [&](int32_t value) { return toByte(value - ((fading * (value - gray)) >> 10)); };
    return {{moved(rgb.c[0]), moved(rgb.c[1]), moved(rgb.c[2])}};
}

Result partialColor(Stage& stage, const Band& band) {
    const auto& state = static_cast<const PartialColorState&>(*stage.state);
    return changeEachColor(stage.layout, band, [&](Pixel& rgb, int32_t, int32_t) {
        rgb = faded(rgb, Yuv10::luma(rgb), state.fadingOf(rgb));
    });
}

// Pixels that stay or become grey keep their luma. Of those that share their chroma the last such one decides, or else
// the first one of all.
Result partialColorYuv(Stage& stage, const Band& band) {
    const auto& state = static_cast<const PartialColorState&>(*stage.state);
    const Rect& area = band.area;
    // These outlive a single pixel, because a faded pixel that is not the first of its block takes
    // over the chroma decided before it. That needs the pixels of a block to be visited together.
    int32_t u = 0, v = 0;
    return changePixels(stage.layout, band, [&](const auto&, Pixel& yuv, int32_t x, int32_t y) {
        const Pixel rgb = toRgb(yuv.c[0], Yuv10Floor::terms(yuv.c[1], yuv.c[2]));
        const int32_t fading = state.fadingOf(rgb);
        // At an odd left or top edge the block's even pixel lies outside the area, so the edge
        // pixel stands in as the first.
        const bool isFirst = (x % 2 == 0 || x == area.left) && (y % 2 == 0 || y == area.top);
        if (fading == 0) {
            u = yuv.c[1];
            v = yuv.c[2];
        } else if (fading == PartialColorState::kGray) {
            u = v = 128;
        } else {
            // Takes the old luma as its grey, so it must come before luma is replaced. Every faded
            // pixel gets a new luma, but only the first one sets the chroma.
            const Pixel changed = faded(rgb, yuv.c[0], fading);
            if (isFirst) {
                u = Yuv10Floor::u(changed);
                v = Yuv10Floor::v(changed);
            }
            yuv.c[0] = Yuv10Floor::luma(changed);
        }
        yuv.c[1] = u;
        yuv.c[2] = v;
    });
}
constexpr FastKernel kPartialColorKernels[] = {{isSemiPlanar, partialColorYuv}};

// --- HSL colour: one range of hues is turned, and its saturation and lightness follow curves

// How far hues move, by their place in the range.
struct Turn {
    // The exponent of the bend is this plus 1 at a hue change of 100 or -100, and falls to 1, no
    // bend, towards 0.
    double power;
    int32_t width;
    int32_t lead, top, end;  // the move grows up to the top, and is gone at the end
    int32_t divisor = 0;     // none: the range has a factor
};
struct HueRange {
    // The hue at place 0, in degrees. Places count up from here and may pass 360.
    int32_t first;                   // hue
    // Slope times place is in 1024ths. The peaks in the table lie between 980 and 1020, so no
    // change is ever applied in full.
    int32_t slope, top, end;         // the weight of all changes grows up to the top, and is gone at the end
    int32_t factor = 0, growth = 0;  // of moves, in 1024ths, and how their reach grows with the hue's change
    Turn down, up;
    int32_t leastSaturation;  // that changes
    double saturationWidth, darkening;
};
constexpr double kCyanPower = 1.7000000000000002;
// The record's range number is the index, so the order of rows matters. A row needs either a
// factor or a divisor in both of its turns, or turned would divide by 0.
constexpr HueRange kHueRanges[] = {
    {315, 25, 41, 80, 25, 10, {3.2, 90, 5, 35, 75}, {8.5, 80, 0, 40, 80}, 64, 192.25, 2.5},
    {330, 18, 56, 110, 18, 0, {7.5, 75, -20, 60, 100}, {0.8, 110, 0, 55, 110}, 16, 240.7, 5.5},
    {25, 25, 41, 80, 25, 20, {2.9, 90, 25, 25, 75}, {2.5, 85, 20, 30, 80}, 16, 240.7, 2.5},
    {45, 17, 61, 120, 0, 0, {2.2, 120, 10, 55, 120, 55}, {3.5, 130, 20, 50, 120, 60}, 16, 240.7, 2.5},
    {120, 20, 51, 100, 0, 0, {kCyanPower, 110, -10, 50, 90, 50}, {kCyanPower, 100, -10, 50, 90, 50}, 16, 240.7, 2.5},
    {160, 14, 71, 140, 0, 0, {3.0, 140, -10, 70, 130, 70}, {2.7, 155, 30, 50, 130, 70}, 16, 240.7, 2.5},
    {200, 14, 71, 140, 0, 0, {4.5, 160, 10, 70, 150, 70}, {2.7, 140, 10, 60, 130, 70}, 16, 240.7, 2.5},
    {270, 22, 46, 90, 0, 0, {2.2, 100, 0, 45, 90, 45}, {2.7, 90, 0, 45, 90, 45}, 16, 240.7, 2.5},
};

int32_t turned(uint32_t number, int32_t hue, int32_t place) {
    const HueRange& range = kHueRanges[number];
    const Turn& turn = hue < 0 ? range.down : range.up;
    if (!hue || place >= turn.width) return place;
    const double width = turn.width, power = hue * (hue * turn.power) / 10000 + 1;
    // Each curve keeps 0 and the width in place. Negative changes bend places down; positive ones
    // bend them up, the oranges by the inverse power and the others by the mirrored curve.
    const int32_t bent = toI32(hue < 0                 ? std::pow(place / width, power) * width
                               : number == kHueOranges ? std::pow(place / width, 1 / power) * width
                                                       : std::pow((width - place) / width, power) * -width + width);
    const int32_t reach = range.growth * (hue - 100) / 200;
    // Reds, hue change 30, place 40: bent is 56 and reach is -3, so the move is 16 * 37 = 592.
    // Times 25 >> 10 that is 14, giving place 54, and so hue 355 becomes 9.
    const int32_t move = (bent - place) * (reach + (place <= turn.top ? turn.lead + place : turn.end - place));
    return place + (range.factor ? (move * range.factor) >> 10 : move / turn.divisor);
}

// Tabulates a function of 0 to 255, rounded to the nearest byte and limited to the byte range.
template <class Value>
Table curveOf(const Value& value) {
    Table curve;
    for (int32_t i = 0; i < 256; ++i)
        curve[static_cast<size_t>(i)] = static_cast<uint8_t>(std::clamp(value(i) + 0.5, 0.0, 255.0));
    return curve;
}

// Pale and dark pixels get lighter by less.
constexpr auto kFalloff = [] {
    std::array<int32_t, 256> table{};
    // Runs from 0 at 0 to 1024 at 255, steeply at first: 200 already gives 977.
    for (int32_t i = 0; i < 256; ++i) table[static_cast<size_t>(i)] = 1024 - 1024 * (255 - i) * (255 - i) / (255 * 255);
    return table;
}();

struct HslState : EffectState {
    MIPHslColorParam record;
    struct Place {
        int32_t weight = 0, hue = kOutside;  // the new hue
    };
    static constexpr int32_t kOutside = -1;
    // The index is the pixel's hue before the change, from 0 to 359.
    std::array<Place, 360> places;
    Table saturations, lightnesses;
};

Result setUpHsl(Stage& stage, void* record) {
    HslState* state;
    ZEL_TRY(makeState(stage, record, &state));
    MIPHslColorParam& param = state->record;
    // Every place is still kOutside, so withHsl hands pixels back as they are. The number is
    // unsigned, so this one test covers both ends.
    if (param.range >= std::size(kHueRanges)) return kOk;  // changes nothing
    for (int32_t* const amount : {&param.hue, &param.saturation, &param.lightness})
        *amount = std::clamp(*amount, -100, 100);
    const HueRange& range = kHueRanges[param.range];
    // The two ranges that greys belong to begin one degree later.
    for (int32_t place = range.first > 300 ? 1 : 0; place < range.end; ++place)
        state->places[static_cast<size_t>((range.first + place) % 360)] = {
            // Hue 355 is place 40 of the reds and weighs 25 * 40 = 1000. Hue 0 is place 45, beyond
            // the top, and weighs 25 * (80 - 45) = 875.
            range.slope * (place < range.top ? place : range.end - place),
            (range.first + turned(param.range, param.hue, place) + 360) % 360};

    const double saturation = param.saturation, lightness = param.lightness, width = range.saturationWidth;
    // The exponent is 1 at 0, 3 at 100 and 1 / 18 at -100.
    const double purer =
        saturation < 0 ? 1 / (saturation * (saturation * 17) / 10000 + 1) : (saturation + saturation) / 100 + 1;
    // Saturations below the least one stay, which spares near-greys. With 60 in the greens the
    // exponent is 2.2, and 64 becomes 256 - 240.7 * (192 / 240.7)^2.2, or 110.
    state->saturations = curveOf(
        [&](int32_t i) { return i < range.leastSaturation ? i : std::pow((256 - i) / width, purer) * -width + 256; });
    const double power = (lightness < 0 ? -lightness * range.darkening : lightness * 1.7000000000000002) / 100 + 1;
    // Both branches leave 0 and 255 where they are. With -40 in the reds the power is 2, and 200
    // becomes 200 * 200 / 255, or 157.
    state->lightnesses = curveOf([&](int32_t i) {
        return lightness < 0 ? std::pow(i / 255.0, power) * 255 : std::pow((255 - i) / 255.0, power) * -255 + 255;
    });
    return kOk;
}

// The steps depend on their order: the hue is replaced first, then saturation is corrected and put
// through its curve, and lightness comes last. The weight belongs to the hue that the pixel came
// with.
Pixel withHsl(const HslState& state, const Pixel& rgb) {
    const MIPHslColorParam& param = state.record;
    Hsv hsv = toHsv(rgb);
    const auto [weight, hue] = state.places[static_cast<size_t>(hsv.hue)];
    if (hue == HslState::kOutside) return rgb;
    hsv.hue = hue;
    // Three factors of at most 1024 stay within 2^30. The result is in 2^20ths and is fixed before
    // saturation changes below.
    const int32_t light =
        (weight * kFalloff[static_cast<size_t>(hsv.saturation)] * kFalloff[static_cast<size_t>(hsv.value)]) >> 10;
    // Light is from 0 to below 2^20, so the result lies between the value and its curve entry and
    // needs no clamp.
    const auto lightened = [&](int32_t value) {
        return value + ((light * (state.lightnesses[static_cast<size_t>(value)] - value)) >> 20);
    };

    // Turned colours of medium brightness look paler than they are, or stronger.
    if (param.hue &&
        (param.range == kHueGreens || param.range == kHuePurples || (param.range == kHueBlues && param.hue > 0))) {
        // A parabola that is 128 at brightness 128 and close to 0 at both ends.
        const int32_t medium = (((128 - hsv.value) * (hsv.value - 128)) >> 7) + 128;
        const int32_t change = (weight * ((medium * (std::abs(param.hue) * 1024 / 500)) >> 10)) >> 10;
        // The limit also matters because the result is the index into the saturation curve below.
        hsv.saturation = toByte(hsv.saturation + (param.range == kHueBlues ? -change : change));
    }
    if (param.saturation) {
        const int32_t wanted = state.saturations[static_cast<size_t>(hsv.saturation)];
        hsv.saturation = toByte(hsv.saturation + ((weight * (wanted - hsv.saturation)) >> 10));
    }
    if (!param.lightness) return fromHsv(hsv);
    // Oranges change brightness within HSV and lose saturation as they get lighter, or gain it as
    // they get darker. The new brightness is used for that, so it is set first.
    if (param.range == kHueOranges) {
        hsv.value = lightened(hsv.value);
        hsv.saturation =
            toByte(hsv.saturation - ((light * ((hsv.value * (param.lightness * 1024 / 400)) >> 10)) >> 20));
        return fromHsv(hsv);
    }
    // The other ranges are lightened channel by channel, which needs the finished RGB colour.
    const Pixel changed = fromHsv(hsv);
    return {{lightened(changed.c[0]), lightened(changed.c[1]), lightened(changed.c[2])}};
}

Result changeHsl(Stage& stage, const Band& band) {
    const auto& state = static_cast<const HslState&>(*stage.state);
    return changeEachColor(stage.layout, band, [&](Pixel& rgb, int32_t, int32_t) { rgb = withHsl(state, rgb); });
}

}  // namespace

std::span<const Effect> hueRangeEffects() {
    // Each band function casts the stage's state to the type that the set-up in the same entry
    // made, so the two must be changed together.
    static constexpr Effect kEffects[] = {
        {.id = kEffectPartialColor,
         .recordSize = sizeof(MIPPartialColorParam),
         .changes = [](const PixelLayout& layout) { return is24Bit(layout) || isSemiPlanar(layout); },
         .setUp = setUpPartialColor,
         .fast = kPartialColorKernels,
         .slow = partialColor},
        {.id = kEffectHslColor,
         .recordSize = sizeof(MIPHslColorParam),
         .changes = hasRgbBytes,
         .setUp = setUpHsl,
         .slow = changeHsl},
    };
    return kEffects;
}

}  // namespace effects
