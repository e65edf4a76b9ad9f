/*
 * Makes colours stronger or weaker in two ways, each a set-up function that turns the percentage
 * into an integer gain and a kernel that applies it. The plain way moves each channel away from
 * the middle between the pixel's highest and lowest channel, or towards it. The natural way turns
 * a row into linear light, then X, Y and Z, then their roots, scales the distance of the outer two
 * from the middle one, and goes back. Its steps overwrite one LightRow in turn, so they work only
 * in that order.
 */
#include <cmath>

#include "imagelib/effects/auto/light.h"
#include "imagelib/effects/colour/colour.h"
#include "imagelib/pixels/wide_registers.h"

namespace effects {

namespace {

// --- Saturation: away from the pixel's lightness, or towards it

// In 1024ths of a 1024th.
constexpr auto kInverse = [] {
    // Entry 0 holds the same as entry 1, so black, whose range is 0, needs no special case: its
    // highest and lowest channel differ by 0 anyway.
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
    // -100 gives -1024, which takes away all of the distance, while 100 gives only 512, because
    // positive gains go through the inverse table, where 512 already doubles it.
    state->gain = percent * 1024 / (percent < 0 ? 100 : 200);
    return kOk;
}

// Colours that are strong already get less.
ZEL_WIDE void saturate(PixelRow& row, int32_t gain) {
    for (int32_t i = 0; i < row.count; ++i) {
        const Pixel rgb = row.at(i);
        const int32_t most = mostOf(rgb), least = leastOf(rgb);
        // The range is about the largest spread of channels that this lightness allows, so spread
        // divided by range is the saturation in 1024ths.
        const int32_t sum = most + least, lightness = sum >> 1, range = sum < 256 ? sum : 512 - sum;
        const int32_t saturation = (kInverse[static_cast<size_t>(range)] * (most - least)) >> 10;
        // Colours with room use the full gain; stronger ones use their own saturation, which takes
        // them about to the limit. For 200, 100, 100 at gain 512 the saturation is 483, the place
        // 512 and the factor 2048 - 1024 = 1024, so distances of 50 double and give 250, 50, 50.
        // Pure red has saturation 1023 and a factor of 1, which changes nothing visible. A
        // negative gain is the factor itself.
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

// What Lab makes of each step of light: its cube root, but a straight line in the dark. 32768 is white.
constexpr int32_t kWhiteRoot = 1 << 15;
// The two pieces meet where the root is 6/29, at a light of about 0.00886, so the curve has no
// jump.
constexpr double kRootOfBlack = 4.0 / 29, kLineEnd = 6.0 / 29, kLineSlope = 841.0 / 108;

const std::array<int32_t, kLightSteps>& rootsOfLight() {
    // Filled on the first call and shared from then on; the language makes this initialization
    // safe between threads.
    static const auto table = [] {
        std::array<int32_t, kLightSteps> roots;
        for (size_t i = 0; i < roots.size(); ++i) {
            // The half takes the middle of each step, so the lowest entry lies a little above the
            // root of black.
            const double light = (static_cast<double>(i) + 0.5) / kLightSteps, root = std::cbrt(light);
            roots[i] = toI32(kWhiteRoot * (root > kLineEnd ? root : kLineSlope * light + kRootOfBlack) + 0.5);
        }
        return roots;
    }();
    return table;
}

struct NaturalSaturationState : EffectState {
    int32_t gain;  // 4096 changes nothing
};

Result setUpNaturalSaturation(Stage& stage, void* record) {
    NaturalSaturationState* state;
    ZEL_TRY(makeState(stage, record, &state));
    // -100 gives 0, which leaves only lightness, and 100 gives 8192, twice the distance.
    state->gain = 4096 + std::clamp(copyOf<MIPSaturationParam>(record).percent, -100, 100) * 4096 / 100;
    return kOk;
}

// Steps of X, Y and Z, of which white has as much. The rows of both matrices add up to 1, so greys stay what they are.
ZEL_WIDE void toXyz(LightRow& row, int32_t count) {
    for (int32_t i = 0; i < count; ++i) {
        const int32_t red = row.c[0][i], green = row.c[1][i], blue = row.c[2][i];
        row.c[0][i] = (7410 * red + 6543 * green + 2431 * blue) >> 17;
        row.c[1][i] = (3645 * red + 11746 * green + 993 * blue) >> 17;
        row.c[2][i] = (276 * red + 1928 * green + 14180 * blue) >> 17;
    }
}

// From roots to steps of red, green and blue.
ZEL_WIDE void saturateRoots(LightRow& row, int32_t gain, int32_t count) {
    constexpr auto kBlack = static_cast<int32_t>(kWhiteRoot * kRootOfBlack),
                   kEnd = static_cast<int32_t>(kWhiteRoot * kLineEnd),
                   kSlope = static_cast<int32_t>(65536 * 2 / kLineSlope);
    const auto light = [](int32_t root) {
        // Limiting the root to 32768 first keeps its square and the next product within 32 bits.
        // White comes out as 65536.
        root = root < 0 ? 0 : root < kWhiteRoot ? root : kWhiteRoot;
        const int32_t cube = (((root * root) >> 15) * root) >> 14, line = ((root - kBlack) * kSlope) >> 16;
        return root > kEnd ? cube : line;
    };
    const auto step = [](int32_t sum) {
        // Weights below add up to 4096 in each row, so white is 65536 x 4096 >> 15 = 8192 steps.
        // Strong colours can leave the range on either side and are held at its ends.
        const int32_t steps = sum >> 15;
        return steps < 0 ? 0 : steps < kLightSteps ? steps : kLightSteps - 1;
    };
    for (int32_t i = 0; i < count; ++i) {
        const int32_t lightness = row.c[1][i];
        // Gain 0 puts X and Z on the lightness, and three equal values make a grey.
        const auto moved = [&](int32_t root) { return lightness + (((root - lightness) * gain) >> 12); };
        const int32_t x = light(moved(row.c[0][i])), y = light(lightness), z = light(moved(row.c[2][i]));
        row.c[0][i] = step(12378 * x - 6623 * y - 1659 * z);
        row.c[1][i] = step(-3866 * x + 7849 * y + 113 * z);
        row.c[2][i] = step(284 * x - 938 * y + 4750 * z);
    }
}

Result changeNaturalSaturation(Stage& stage, const Band& band) {
    const int32_t gain = static_cast<const NaturalSaturationState&>(*stage.state).gain;
    const auto& roots = rootsOfLight();
    return changeColorRows(stage.layout, band, [&](PixelRow& row) {
        // Without this return, the way to Lab and back could change pixels by rounding although
        // nothing was asked for.
        if (gain == 4096) return;
        LightRow light;
        toLight(row, light);
        toXyz(light, row.count);
        for (int32_t i = 0; i < row.count; ++i)
            for (auto& channel : light.c) channel[i] = roots[static_cast<size_t>(channel[i])];
        saturateRoots(light, gain, row.count);
        toBytes(light, row);
    });
}

}  // namespace

std::span<const Effect> saturationEffects() {
    static constexpr Effect kEffects[] = {
        {.id = kEffectSaturation,
         .recordSize = sizeof(MIPSaturationParam),
         .changes = [](const PixelLayout& layout) { return hasRgbBytes(layout) || isSemiPlanar(layout); },
         .setUp = setUpSaturation,
         .slow = changeSaturation},
        {.id = kEffectNaturalSaturation,
         .recordSize = sizeof(MIPSaturationParam),
         .changes = hasRgbBytes,
         .setUp = setUpNaturalSaturation,
         .slow = changeNaturalSaturation},
    };
    return kEffects;
}

}  // namespace effects
