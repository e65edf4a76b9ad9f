/*
 * Changes the colours of RGB pixels one by one, wherever they lie: a turn of the hue with a change
 * of saturation, a vivid preset of the same, and two fixed tints. Set-up limits the hue and the
 * percentage and leaves them in the stage's state, which changeHue then reads for each pixel. The
 * tints need no set-up and work on whole rows with constants. The table at the end ties each
 * effect's id to these functions.
 */
#include "imagelib/effects/colour/colour.h"
#include "imagelib/effects/colour/luma.h"
#include "imagelib/effects/colour/states.h"
#include "imagelib/effects/pixel_rows.h"
#include "imagelib/pixels/wide_registers.h"

namespace effects {

namespace {

// --- Hue and saturation

// The largest and the smallest channel stay, and the one between them moves. 512 units are a degree.
Pixel turned(const Pixel& rgb, int32_t hue) {
    constexpr int32_t kSixth = 60 * 512, kCircle = 6 * kSixth;
    const auto [red, green, blue] = rgb.c;
    const int32_t most = mostOf(rgb), least = leastOf(rgb), delta = most - least;
    // Greys have no hue to turn, and delta divides below.
    if (!delta) return rgb;
    const int32_t unit = kSixth / delta;
    int32_t place = most == red     ? (green - blue) * unit
                    : most == green ? 2 * kSixth + (blue - red) * unit
                                    : -2 * kSixth + (red - green) * unit;
    place += hue * 512;
    // Places run from -180 to 180 degrees before the turn, so one added circle is enough.
    if (place < 0) place += kCircle;
    // 1092 / 2^25 is just under 1 / kSixth, so even a full 360 degrees stays in sextant 5. Red
    // turned by 120 degrees gives 61440 * 1092 >> 25 = 1 and part 65503, hence (1, 255, 0).
    const int32_t scaled = place * 1092, sextant = scaled >> 25, part = (scaled & 0x1FFFFFF) >> 9;
    // The middle channel rises from least to most in even sextants and falls back in odd ones.
    const int32_t middle = most - (((sextant & 1 ? part : 65536 - part) * delta) >> 16);
    switch (sextant) {
        case 1:
            return {{middle, most, least}};
        case 2:
            return {{least, most, middle}};
        case 3:
            return {{least, middle, most}};
        case 4:
            return {{middle, least, most}};
        case 5:
            return {{most, least, middle}};
        default:
            return {{most, middle, least}};
    }
}

Result prepare(Stage& stage, int32_t hue, int32_t percent) {
    HueState* state;
    ZEL_TRY(makeState(stage, nullptr, &state));
    state->hue = std::clamp(hue, -180, 180);
    // saturated takes 65536ths of the way to the brightest channel, so the sign flips: -100
    // percent gives 65536, which is grey, and 50 gives -32768, which moves channels away from it.
    state->saturation = -(std::clamp(percent, -100, 100) * 65536 / 100);
    return kOk;
}
Result setUpHue(Stage& stage, void* record) {
    const auto param = copyOf<MIPHueSaturationParam>(record);
    return prepare(stage, param.hue, param.saturation);
}
Result setUpVivid(Stage& stage, void*) { return prepare(stage, 0, 50); }

Result changeHue(Stage& stage, const Band& band) {
    const auto& state = static_cast<const HueState&>(*stage.state);
    return changeEachColor(stage.layout, band, [&](Pixel& rgb, int32_t, int32_t) {
        // A hue of 0 must skip turned, whose rounding would make pure green (1, 255, 0).
        rgb = saturated(state.hue ? turned(rgb, state.hue) : rgb, state.saturation);
    });
}

// --- Fixed tint

ZEL_WIDE void makeTinted(PixelRow& row) {
    for (int32_t i = 0; i < row.count; ++i) {
        const Pixel rgb = row.at(i);
        const int32_t most = mostOf(rgb);
        // The weights add up to 65536, so white stays 255 until the 10 is taken off.
        row.c[0][i] = static_cast<uint8_t>(toByte(((45925 * most + 19611 * rgb.c[0]) >> 16) - 10));
        row.c[1][i] = static_cast<uint8_t>(toByte(((45925 * most + 19611 * rgb.c[1]) >> 16) - 40));
        row.c[2][i] = static_cast<uint8_t>(toByte(rgb.c[2] - 80));
    }
}
Result tint(Stage& stage, const Band& band) { return changeColorRows(stage.layout, band, makeTinted); }

// --- Inverted tint: a pale negative, and then its colours drawn out again

ZEL_WIDE void invertAndTint(PixelRow& row) {
    for (int32_t i = 0; i < row.count; ++i) {
        const auto [red, green, blue] = row.at(i).c;
        // 62964 is about 0.96 of 65536, which leaves the negative only a trace of colour.
        const Pixel pale = saturated({{255 - red, 255 - green, 255 - blue}}, 62964);
        const int32_t luma = luma15(pale);
        // Mixes towards white as luma falls: 255 leaves the value as it is, and 0 gives 255. Blue
        // is set to 255 below, so it is the brightest channel, and red and green are drawn away
        // from it.
        const auto washed = [&](int32_t value) { return value * luma / 255 + 255 - luma; };
        const Pixel tinted = saturated({{washed(pale.c[0]), washed(pale.c[1]), 255}}, -62864);
        // The cast does not clamp, so this relies on saturated returning 0 to 255.
        for (int k = 0; k < 3; ++k) row.c[k][i] = static_cast<uint8_t>(tinted.c[k]);
    }
}
Result invertedTint(Stage& stage, const Band& band) { return changeColorRows(stage.layout, band, invertAndTint); }

}  // namespace

std::span<const Effect> hueEffects() {
    // Static, because the returned span points into it.
    static constexpr Effect kEffects[] = {
        {.id = kEffectHueSaturation,
         .recordSize = sizeof(MIPHueSaturationParam),
         .changes = isRgb,
         .setUp = setUpHue,
         .slow = changeHue,
         .forRgb = true,
         .keepsArea = true},
        {.id = kEffectVivid,
         .changes = isRgb,
         .setUp = setUpVivid,
         .slow = changeHue,
         .forRgb = true,
         .keepsArea = true},
        {.id = kEffectTint, .changes = isRgb, .slow = tint, .forRgb = true, .keepsArea = true},
        {.id = kEffectInvertedTint, .changes = isRgb, .slow = invertedTint, .forRgb = true, .keepsArea = true},
    };
    return kEffects;
}

}  // namespace effects
