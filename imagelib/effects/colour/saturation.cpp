#include <cmath>

#include "imagelib/effects/colour/colour.h"
#include "imagelib/effects/pixel_rows.h"
#include "imagelib/pixels/wide_registers.h"

namespace effects {

namespace {

// --- Saturation: away from the pixel's lightness, or towards it

// In 1024ths of a 1024th.
constexpr auto kInverse = [] {
    std::array<int32_t, 1025> table{1048576};
    for (int32_t i = 1; i <= 1024; ++i) table[static_cast<size_t>(i)] = 1048576 / i;
    return table;
}();

struct SaturationState : EffectState {
    int32_t gain;
};

Result setUpSaturation(Stage& stage, void* record) {
    SaturationState* state;
    ZEL_TRY(makeState(stage, record, &state));
    const int32_t percent = std::clamp(copyOf<MIPSaturationParam>(record).percent, -100, 100);
    state->gain = percent * 1024 / (percent < 0 ? 100 : 200);
    return kOk;
}

// Colours that are strong already get less.
ZEL_WIDE void saturate(PixelRow& row, int32_t gain) {
    for (int32_t i = 0; i < row.count; ++i) {
        const Pixel rgb = row.at(i);
        const int32_t most = mostOf(rgb), least = leastOf(rgb);
        const int32_t sum = most + least, lightness = sum >> 1, range = sum < 256 ? sum : 512 - sum;
        const int32_t saturation = (kInverse[static_cast<size_t>(range)] * (most - least)) >> 10;
        const int32_t place = saturation + gain <= 1023 ? 1024 - gain : saturation;
        const int32_t factor = gain > 0 ? kInverse[static_cast<size_t>(std::min(place, 1024))] - 1024 : gain;
        for (int k = 0; k < 3; ++k)
            row.c[k][i] = static_cast<uint8_t>(toByte(rgb.c[k] + ((factor * (rgb.c[k] - lightness)) >> 10)));
    }
}

Result changeSaturation(Stage& stage, const Band& band) {
    const int32_t gain = static_cast<const SaturationState&>(*stage.state).gain;
    return changeColorRows(stage.layout, band, [&](PixelRow& row) { saturate(row, gain); });
}

// --- Natural saturation: the same lightness to the eye, so it works in Lab

// Linear light, XYZ and Lab run from 0 to 1024. Each step between them is one look-up.
struct NaturalSaturationState : EffectState {
    std::array<int32_t, 256> linear;
    std::array<int32_t, 1025> toLab[3];    // of X, Y and Z
    std::array<int32_t, 2049> a, b;        // what is added for a distance between two of them, from -1024 on
    std::array<int32_t, 2049> fromLab[3];  // from -1024 on
    std::array<int32_t, 256> compressed;
    bool isNeutral;
};

Result setUpNaturalSaturation(Stage& stage, void* record) {
    NaturalSaturationState* state;
    ZEL_TRY(makeState(stage, record, &state));
    const int32_t percent = std::clamp(copyOf<MIPSaturationParam>(record).percent, -100, 100);
    state->isNeutral = percent == 0;
    const auto whole = [](double value) { return static_cast<int32_t>(value); };
    for (int32_t i = 0; i < 256; ++i) {
        const auto at = static_cast<size_t>(i);
        state->linear[at] = static_cast<int32_t>(
            i * 1024 <= 10562 ? (i * 1024 * 79) >> 18 : whole(std::pow((4 * i + 56.32) / 1080.32, 2.4) * 1024));
        const int32_t light =
            (i << 12) <= 3283 ? (i * 3308) >> 6 : whole(std::pow(4 * i / 1024.0, 1 / 2.4) * 1080.32 - 56.32);
        state->compressed[at] = toByte(light >> 2);
    }
    constexpr int32_t kToWhite[] = {1062, 1024, 1241}, kFromWhite[] = {987, 1024, 845};
    for (size_t k = 0; k < 3; ++k) {
        for (int32_t i = 0; i <= 1024; ++i) {
            const int32_t value = i * kToWhite[k], place = value >> 10;
            state->toLab[k][static_cast<size_t>(i)] =
                (value <= 9286 ? whole(place * 7.787 + 141.24) : whole(std::pow(place / 1024.0, 1.0 / 3) * 1024));
        }
        for (int32_t i = -1024; i <= 1024; ++i) {
            const int32_t value = i <= 3 ? whole(i / 7.787 - 18.138) : whole(std::pow(i / 1024.0, 3) * 1024);
            state->fromLab[k][static_cast<size_t>(i + 1024)] = static_cast<int32_t>((value * kFromWhite[k]) >> 10);
        }
    }
    const auto gained = [&](int32_t distance) {
        distance = std::clamp(distance, -200, 199);
        return distance + percent * distance / 100;
    };
    for (int32_t i = -1024; i <= 1024; ++i) {
        const auto at = static_cast<size_t>(i + 1024);
        state->a[at] = static_cast<int32_t>(2 * gained((500 * i) >> 10));
        state->b[at] = static_cast<int32_t>(-5 * gained((200 * i) >> 10));
    }
    return kOk;
}

ZEL_WIDE void saturateNaturally(PixelRow& row, const NaturalSaturationState& state) {
    for (int32_t i = 0; i < row.count; ++i) {
        const Pixel rgb = row.at(i);
        const auto linear = [&](int k) { return int32_t{state.linear[static_cast<size_t>(rgb.c[k])]}; };
        const int32_t r = linear(0), g = linear(1), b = linear(2);
        const auto toLab = [&](int k, int32_t sum) { return int32_t{state.toLab[k][static_cast<size_t>(sum >> 15)]}; };
        const int32_t x = toLab(0, 14289 * r + 12618 * g + 4689 * b), y = toLab(1, 7291 * r + 23491 * g + 1986 * b),
                      z = toLab(2, 456 * r + 3182 * g + 23402 * b);

        const int32_t lightness = ((y * 116) >> 10) * 9;
        const auto fromLab = [&](int k, int32_t value) {
            return int32_t{state.fromLab[k][static_cast<size_t>(std::clamp(value, -1024, 1024) + 1024)]};
        };
        const int32_t newX = fromLab(0, lightness + state.a[static_cast<size_t>(x - y + 1024)]),
                      newY = fromLab(1, lightness),
                      newZ = fromLab(2, lightness + state.b[static_cast<size_t>(y - z + 1024)]);
        const auto compressed = [&](int32_t value) {
            return int32_t{state.compressed[static_cast<size_t>(toByte(value >> 17))]};
        };
        row.c[0][i] = static_cast<uint8_t>(compressed(102698 * newX - 52986 * newY - 16079 * newZ));
        row.c[1][i] = static_cast<uint8_t>(compressed(-32073 * newX + 62787 * newY + 1094 * newZ));
        row.c[2][i] = static_cast<uint8_t>(compressed(2356 * newX - 7504 * newY + 46046 * newZ));
    }
}

Result changeNaturalSaturation(Stage& stage, const Band& band) {
    const auto& state = static_cast<const NaturalSaturationState&>(*stage.state);
    return changeColorRows(stage.layout, band, [&](PixelRow& row) {
        if (!state.isNeutral) saturateNaturally(row, state);
    });
}

}  // namespace

std::span<const Effect> saturationEffects() {
    static constexpr Effect kEffects[] = {
        {.id = kEffectSaturation,
         .recordSize = sizeof(MIPSaturationParam),
         .accepts = [](const PixelLayout& layout) { return hasRgbBytes(layout) || isSemiPlanar(layout); },
         .setUp = setUpSaturation,
         .slow = changeSaturation},
        {.id = kEffectNaturalSaturation,
         .recordSize = sizeof(MIPSaturationParam),
         .accepts = hasRgbBytes,
         .setUp = setUpNaturalSaturation,
         .slow = changeNaturalSaturation},
    };
    return kEffects;
}

}  // namespace effects
