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

// Linear light, XYZ and Lab run from 0 to 1024.
struct LabTables {
    std::array<int32_t, 1025> expand, compress, root, line, cube;
    std::array<int32_t, 2049> inverseLine;  // from -1024 on
};
struct NaturalSaturationState : EffectState {
    LabTables lab;
    std::array<int32_t, 400> gain;  // from -200 on
    bool isNeutral;
};

Result setUpNaturalSaturation(Stage& stage, void* record) {
    NaturalSaturationState* state;
    ZEL_TRY(makeState(stage, record, &state));
    const int32_t percent = std::clamp(copyOf<MIPSaturationParam>(record).percent, -100, 100);
    state->isNeutral = percent == 0;
    for (int32_t i = 0; i < 400; ++i) {
        const int32_t distance = i - 200;
        state->gain[static_cast<size_t>(i)] = distance + percent * distance / 100;
    }
    LabTables& lab = state->lab;
    for (int32_t i = 0; i <= 1024; ++i) {
        const auto at = static_cast<size_t>(i);
        lab.expand[at] = static_cast<int32_t>(std::pow((i + 56.32) / 1080.32, 2.4) * 1024);
        lab.compress[at] = static_cast<int32_t>(std::pow(i / 1024.0, 1 / 2.4) * 1080.32 - 56.32);
        lab.root[at] = static_cast<int32_t>(std::pow(i / 1024.0, 1.0 / 3) * 1024);
        lab.line[at] = static_cast<int32_t>(i * 7.787 + 141.24);
        lab.cube[at] = static_cast<int32_t>(std::pow(i / 1024.0, 3) * 1024);
    }
    for (int32_t i = -1024; i <= 1024; ++i)
        lab.inverseLine[static_cast<size_t>(i + 1024)] = static_cast<int32_t>(i / 7.787 - 18.138);
    return kOk;
}

Pixel naturallySaturated(const NaturalSaturationState& state, const Pixel& rgb) {
    const LabTables& lab = state.lab;
    const auto linear = [&](int32_t value) {
        return value * 1024 <= 10562 ? (value * 1024 * 79) >> 18 : lab.expand[static_cast<size_t>(4 * value)];
    };
    const int32_t r = linear(rgb.c[0]), g = linear(rgb.c[1]), b = linear(rgb.c[2]);
    const auto curved = [&](int32_t value) {
        return (value <= 9286 ? lab.line : lab.root)[static_cast<size_t>(value >> 10)];
    };
    const int32_t x = curved(((14289 * r + 12618 * g + 4689 * b) >> 15) * 1062),
                  y = curved(((7291 * r + 23491 * g + 1986 * b) >> 15) * 1024),
                  z = curved(((456 * r + 3182 * g + 23402 * b) >> 15) * 1241);

    const auto gained = [&](int32_t distance) {
        return state.gain[static_cast<size_t>(std::clamp(distance, -200, 199) + 200)];
    };
    const int32_t lightness = ((y * 116) >> 10) * 9;
    const auto straight = [&](int32_t value) {
        value = std::clamp(value, -1024, 1024);
        return value <= 3 ? lab.inverseLine[static_cast<size_t>(value + 1024)] : lab.cube[static_cast<size_t>(value)];
    };
    const int32_t newX = (straight(lightness + 2 * gained((500 * (x - y)) >> 10)) * 987) >> 10,
                  newY = straight(lightness),
                  newZ = (straight(lightness - 5 * gained((200 * (y - z)) >> 10)) * 845) >> 10;

    const auto compressed = [&](int32_t value) {
        value = toByte(value >> 17);
        return toByte(((value << 12) <= 3283 ? (value * 3308) >> 6 : lab.compress[static_cast<size_t>(4 * value)]) >>
                      2);
    };
    return {{compressed(102698 * newX - 52986 * newY - 16079 * newZ),
             compressed(-32073 * newX + 62787 * newY + 1094 * newZ),
             compressed(2356 * newX - 7504 * newY + 46046 * newZ)}};
}

Result changeNaturalSaturation(Stage& stage, const Band& band) {
    const auto& state = static_cast<const NaturalSaturationState&>(*stage.state);
    return changeColorRows(stage.layout, band, [&](PixelRow& row) {
        if (state.isNeutral) return;
        for (int32_t i = 0; i < row.count; ++i) {
            const Pixel pixel = naturallySaturated(state, row.at(i));
            for (int k = 0; k < 3; ++k) row.c[k][i] = static_cast<uint8_t>(pixel.c[k]);
        }
    });
}

}  // namespace

std::span<const Effect> saturationEffects() {
    static constexpr Effect kEffects[] = {
        {.id = 0x7300,
         .recordSize = sizeof(MIPSaturationParam),
         .accepts = [](const PixelLayout& layout) { return hasRgbBytes(layout) || isSemiPlanar(layout); },
         .setUp = setUpSaturation,
         .slow = changeSaturation},
        {.id = 0x7900,
         .recordSize = sizeof(MIPSaturationParam),
         .accepts = hasRgbBytes,
         .setUp = setUpNaturalSaturation,
         .slow = changeNaturalSaturation},
    };
    return kEffects;
}

}  // namespace effects
