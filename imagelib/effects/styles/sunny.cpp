/*
 * Lightens a picture in two steps, both prepared as tables by setUp. Each channel goes through its
 * own curve; the brightness of the result then picks a tone per channel, and the tone decides how
 * much of the channel's room is added. shine must put all three channels through their curves
 * before it takes the brightness.
 */
#include "imagelib/effects/styles/style.h"
#include "imagelib/effects/styles/styles.h"

namespace effects {

namespace {

struct SunnyState : EffectState {
    ChannelTables curves;
    ChannelTables tones;                           // by brightness: how much light is laid over a channel
    std::array<int32_t, 256> darkRoom, lightRoom;  // of a channel, for tones below and above the middle
};

// Warm, and lighter in the middle
Pixel curvesAt(int32_t i) {
    constexpr CubicPiece kRed[] = {{0, 8, 0, 991741, 30}, {70, -26, 1793, 1117306, 99}, {164, 21, -5781, 742497, 193}};
    constexpr CubicPiece kGreen[] = {{0, -6, 0, 1179756, 0}, {58, 3, -1174, 1111635, 64}, {183, -1, 231, 993770, 186}};
    constexpr CubicPiece kBlue[] = {{0, 3, 0, 857917, 0}, {74, -1, 835, 919775, 62}, {235, 0, 0, 0, 217}};
    const auto lifted = [&](int32_t curve) {
        // 158 and 98 make 256 parts; the next line adds up to 50 in the middle. Its toByte keeps
        // negative values out of the powers.
        const int32_t value = (158 * curve + 98 * i) >> 8;
        return toByte(value + (((value <= 128 ? value : 255 - value) * 50) >> 7));
    };
    constexpr double kWarm = 0.895, kBright = 35.0 / 38;
    return {{gammas(lifted(onOpenPieces(kRed, i)), kWarm, kBright),
             gammas(lifted(onOpenPieces(kGreen, i)), 1 / kWarm, kBright),
             gammas(lifted(onOpenPieces(kBlue, i)), 1 / kWarm, 1 / kBright)}};
}

Pixel tonesAt(int32_t i) {
    if (i > 128) return {{212, 232, 228}};
    // At 128 this reaches {212, 232, 228}, the constant above.
    return {{174 + ((38 * i) >> 7), 88 + ((144 * i) >> 7), 63 + ((165 * i) >> 7)}};
}

Result setUp(Stage& stage, void*) {
    SunnyState* state;
    ZEL_TRY(makeState(stage, nullptr, &state));
    state->curves = tablesOf(curvesAt);
    state->tones = tablesOf(tonesAt);
    for (int32_t i = 0; i < 256; ++i) {
        // Neither table holds a negative value, so shine lowers no channel.
        state->darkRoom[static_cast<size_t>(i)] = i - ((i * i) >> 8);
        state->lightRoom[static_cast<size_t>(i)] = static_cast<int32_t>(std::sqrt(255.0 * i)) - i;
    }
    return kOk;
}

Result shine(Stage& stage, const Band& band) {
    const auto& state = static_cast<const SunnyState&>(*stage.state);
    return changeEachColor(stage.layout, band, [&](Pixel& rgb, int32_t, int32_t) {
        for (size_t k = 0; k < 3; ++k) rgb.c[k] = state.curves[k][static_cast<size_t>(rgb.c[k])];
        const auto brightness = static_cast<size_t>((64 * rgb.c[0] + 160 * rgb.c[1] + 32 * rgb.c[2] + 128) >> 8);
        for (size_t k = 0; k < 3; ++k) {
            const int32_t tone = state.tones[k][brightness];
            const auto& room = tone > 128 ? state.lightRoom : state.darkRoom;
            // Black leaves the curves as {36, 0, 0}, with brightness 9 and a red tone of 176. Red
            // gains 59 * 48 >> 7 = 22 and ends at 58.
            rgb.c[k] += (room[static_cast<size_t>(rgb.c[k])] * std::abs(tone - 128)) >> 7;
        }
    });
}

}  // namespace

std::span<const Effect> sunnyEffects() {
    static constexpr Effect kEffects[] = {
        {.id = kEffectSunny, .changes = isCameraLayout, .setUp = setUp, .slow = shine}};
    return kEffects;
}

}  // namespace effects
