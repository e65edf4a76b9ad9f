/*
 * Corrects the colour of the light a photo was taken in. setUp turns the record's mode into a
 * temperature and tint and has the matrix and white limits computed once; balanceBand then takes
 * each row to linear light, mixes the channels and turns it back into bytes. The coefficients run
 * blue, green, red, but rows run red, green, blue.
 */
#include "imagelib/effects/auto/light.h"
#include "imagelib/effects/corrections/corrections.h"
#include "imagelib/effects/corrections/states.h"
#include "imagelib/pixels/wide_registers.h"

namespace effects {

namespace {

// Kelvin and tint of the lights that have a name.
struct Light {
    int32_t temperature, tint;
};
// Indexed by mode. Entry 1 is blank because that mode brings its own numbers, as does mode 8,
// which lies past the end.
constexpr Light kLights[] = {{5000, 10}, {}, {5500, 10}, {6500, 10}, {7500, 10}, {2850, 0}, {3800, 21}, {5500, 0}};

Result setUp(Stage& stage, void* record) {
    const auto given = copyOf<MIPWhiteBalanceParam>(record);
    // Must come before the look-up, as the mode is an index into the table.
    if (given.mode < kWhiteBalanceAsShot || given.mode > kWhiteBalanceCustom) return kUnsupported;
    const bool isOwn = given.mode == kWhiteBalanceMeasured || given.mode == kWhiteBalanceCustom;
    const Light light = isOwn ? Light{given.temperature, given.tint} : kLights[given.mode];
    WhiteBalanceState* state;
    ZEL_TRY(makeState(stage, record, &state));
    ZEL_TRY(SetWBTemperatureTint(&light.temperature, &light.tint, &state->light));
    // Rounded up, so that white stays white.
    for (int32_t& white : state->light.white) white = std::min(257 * (white + 1), 65535);
    return kOk;
}

// Colours are limited to the light's own before they reach other channels, or burnt-out areas would get a tint.
ZEL_WIDE void balance(const MIPWBCoefficients& light, LightRow& row, int32_t count) {
    const auto& m = light.matrix;
    const auto& white = light.white;
    for (int32_t i = 0; i < count; ++i) {
        // Read first, since the results overwrite the same row.
        const int32_t red = row.c[0][i], green = row.c[1][i], blue = row.c[2][i];
        const int32_t lessRed = red < white[2] ? red : white[2], lessGreen = green < white[1] ? green : white[1],
                      lessBlue = blue < white[0] ? blue : white[0];
        // The sums have 26 bits.
        const auto step = [](int32_t sum) {
            // Light has 16 bits and a factor of 1024 is one, so full light gives 65535 * 1024 >>
            // 13 = 8191. Negative sums become 0.
            const int32_t steps = sum >> 13;
            return steps < 0 ? 0 : steps < kLightSteps ? steps : kLightSteps - 1;
        };
        // Blue and red enter their own channel without a limit; green is limited even in its own.
        row.c[2][i] = step(m[0] * blue + m[1] * lessGreen + m[2] * lessRed);
        row.c[1][i] = step(m[3] * lessBlue + m[4] * lessGreen + m[5] * lessRed);
        row.c[0][i] = step(m[6] * lessBlue + m[7] * lessGreen + m[8] * red);
    }
}

Result balanceBand(Stage& stage, const Band& band) {
    const auto& state = static_cast<const WhiteBalanceState&>(*stage.state);
    return changeColorRows(stage.layout, band, [&](PixelRow& row) {
        LightRow light;
        toLight(row, light);
        balance(state.light, light, row.count);
        toBytes(light, row);
    });
}

}  // namespace

std::span<const Effect> whiteBalanceEffects() {
    static constexpr Effect kEffects[] = {
        {.id = kEffectWhiteBalance,
         .recordSize = sizeof(MIPWhiteBalanceParam),
         .changes = isRgb,
         .setUp = setUp,
         .slow = balanceBand,
         .forRgb = true,
         .keepsArea = true},
    };
    return kEffects;
}

}  // namespace effects
