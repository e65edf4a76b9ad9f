/*
 * Tints bright and dark parts of a picture with two different hues. Set-up turns the record into
 * tables: the channels under either tint, and for each luma the share of the lights' tint. The
 * kernel takes a pixel's luma first, looks up both tinted versions, blends them by that share and
 * lets withLuma bring the blend back to the luma it started with.
 */
#include "imagelib/effects/colour/colour.h"
#include "imagelib/effects/pixel_rows.h"

namespace effects {

namespace {

// One tint for the lights and one for the shadows. The pixel's luma comes out as it was.
struct SplitToneState : EffectState {
    ChannelTables lights, shadows;  // tinted channels
    Table weight;                   // of the lights' tint, for each luma
};

// They add up to 256, so the shift by 8 gives white a luma of 255 again.
constexpr Pixel kWeights = {{77, 151, 28}};

Pixel pureColor(int32_t hue) {
    hue %= 360;
    // Multiplying and shifting stand in for division by 60, and part is the way through the
    // sector, from 0 to 254. Hue 60 still counts as sector 0, as 60 x 546 = 32760 is just below
    // 32768, and becomes 255, 253, 0. Hue 360 has wrapped to 0 before.
    const int32_t sector = (hue * 546) >> 15, part = ((hue - 60 * sector) * 139230) >> 15;
    const int32_t rising = toByte((part * 255) >> 8), falling = toByte(((255 - part) * 255) >> 8);
    switch (sector) {
        case 0:
            return {{255, rising, 0}};
        case 1:
            return {{falling, 255, 0}};
        case 2:
            return {{0, 255, rising}};
        case 3:
            return {{0, falling, 255}};
        case 4:
            return {{rising, 0, 255}};
        default:
            return {{255, 0, falling}};
    }
}

Result setUp(Stage& stage, void* record) {
    SplitToneState* state;
    ZEL_TRY(makeState(stage, record, &state));
    const auto param = copyOf<MIPSplitToneParam>(record);
    const auto tint = [](ChannelTables& tables, int32_t hue, int32_t percent) {
        const Pixel color = pureColor(std::clamp(hue, 0, 360));
        // Strength 0 leaves a channel as it is and 100 replaces it by the tint. At 50, a value of
        // 100 under a tint of 255 becomes (5000 + 12750) / 100 = 177.
        const int32_t strength = std::clamp(percent, 0, 100);
        for (size_t k = 0; k < 3; ++k)
            tables[k] = tableOf([&](int32_t i) { return (i * (100 - strength) + strength * color.c[k]) / 100; });
    };
    tint(state->lights, param.lightHue, param.lightStrength);
    tint(state->shadows, param.shadowHue, param.shadowStrength);
    // Up to the middle in one line, and from there in another one.
    const int32_t middle = (-std::clamp(param.balance, -100, 100) >> 1) + 50, end = middle * 255 / 100;
    // Balance 0 puts the middle at 50, and both lines then give a weight equal to the luma.
    // Balance 100 moves the middle to 0, where the test of middle avoids a division by zero.
    // Balance -100 moves it to 100 and the end to 255, so the first branch, which would divide by
    // 100 - middle, is not reached.
    for (int32_t luma = 0; luma < 256; ++luma) {
        double weight = 0;
        if (luma > end)
            weight = 50.0 * luma / (100 - middle) + (50.0 - middle) * 255 / (100 - middle) + 0.5;
        else if (middle)
            weight = 50.0 / middle * luma + 0.5;
        state->weight[static_cast<size_t>(luma)] = static_cast<uint8_t>(std::clamp(weight, 0.0, 255.0));
    }
    return kOk;
}

// The channels keep their order and, as far as there is room, their distances.
Pixel withLuma(const Pixel& rgb, int32_t luma) {
    const auto [red, green, blue] = rgb.c;
    constexpr int kRed = 0, kGreen = 1, kBlue = 2;
    // These first values are the sixth order, green over blue over red, which is left when none of
    // the tests below applies.
    int most = kGreen, middle = kBlue, least = kRed;
    const auto order = [&](int a, int b, int c) {
        most = a;
        middle = b;
        least = c;
    };
    if (blue <= green && green <= red)
        order(kRed, kGreen, kBlue);
    else if (green <= blue && blue <= red)
        order(kRed, kBlue, kGreen);
    else if (green <= red && red <= blue)
        order(kBlue, kRed, kGreen);
    else if (red <= green && green <= blue)
        order(kBlue, kGreen, kRed);
    else if (blue <= red && red <= green)
        order(kGreen, kRed, kBlue);

    const int32_t ofMost = kWeights.c[most], ofMiddle = kWeights.c[middle], ofLeast = kWeights.c[least];
    const int32_t step = rgb.c[middle] - rgb.c[least], range = rgb.c[most] - rgb.c[least];
    // The ones added keep a grey, whose range is 0, from dividing by zero, and the ratio stays at
    // 1024 or below.
    const int32_t ratio = (step + 1) * 1024 / (range + 1);
    // Solves the weighted sum for the middle channel with both distances kept. For 200, 100, 50
    // and luma 135 it gives 110, and from that 60 and 210.
    int32_t newMiddle = (256 * luma - ofMost * range + (256 - ofMiddle) * step + 128) >> 8;
    int32_t newLeast = newMiddle - step, newMost = newLeast + range;
    if (newMiddle < 1 || newLeast < 0) {
        // Too dark to keep the distances: the lowest channel becomes 0 and the other two keep
        // about their ratio. With luma 20, the same pixel has a ratio of 345 and becomes 40, 13,
        // 0.
        newMost = ((luma << 20) / (((ratio * ofMiddle) >> 10) + ofMost)) >> 12;
        newMiddle = (ratio * newMost) >> 10;
        newLeast = 0;
    } else if (newMost > 255) {
        // Green between red and blue has always weighed a little less here.
        const int32_t weight = most == kRed && middle == kGreen ? 150 : ofMiddle;
        // Too bright: the highest channel is fixed at 255 and the lowest is solved for. As the
        // ratio is at most 1024, the divisor is at least the lowest channel's weight plus 1 and
        // cannot be 0.
        newLeast = (((luma - ofMost - ((ratio * weight) >> 10)) * (1 << 20)) /
                    (ofLeast + 1 - ((ratio * ofMiddle - 1024 * ofMiddle) >> 10))) >>
                   12;
        newMost = 255;
        newMiddle = (newLeast * (1024 - ratio) + 256 * ratio) >> 10;
    }
    Pixel result;
    result.c[most] = toByte(newMost);
    // A ratio of 1024 puts the middle channel at 256, so the limit to a byte is needed here.
    result.c[middle] = toByte(newMiddle);
    result.c[least] = toByte(newLeast);
    return result;
}

Result splitTone(Stage& stage, const Band& band) {
    const auto& state = static_cast<const SplitToneState&>(*stage.state);
    return changeEachColor(stage.layout, band, [&](Pixel& rgb, int32_t, int32_t) {
        // Taken before the tint, since the loop below overwrites the channels.
        const int32_t luma =
            toByte((kWeights.c[0] * rgb.c[0] + kWeights.c[1] * rgb.c[1] + kWeights.c[2] * rgb.c[2] + 128) >> 8);
        const int32_t weight = state.weight[static_cast<size_t>(luma)];
        for (size_t k = 0; k < 3; ++k) {
            const auto value = static_cast<size_t>(rgb.c[k]);
            const int32_t light = state.lights[k][value], shadow = state.shadows[k][value];
            // The weight counts in 256ths but ends at 255, so the lights' tint is not quite
            // reached: between 100 and 200 it gives 199.
            rgb.c[k] = toByte(shadow + ((weight * (light - shadow)) >> 8));
        }
        rgb = withLuma(rgb, luma);
    });
}

}  // namespace

std::span<const Effect> splitToneEffects() {
    static constexpr Effect kEffects[] = {{.id = kEffectSplitTone,
                                           .recordSize = sizeof(MIPSplitToneParam),
                                           .changes = hasRgbBytes,
                                           .setUp = setUp,
                                           .slow = splitTone}};
    return kEffects;
}

}  // namespace effects
