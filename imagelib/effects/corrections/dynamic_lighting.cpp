/*
 * Applies a brightness curve without shifting hues. The set-up makes one table for each value that
 * a pixel's brightest channel can have, and the filter sends all channels of a pixel through that
 * one table, so they share a gain.
 */
#include "imagelib/effects/corrections/corrections.h"
#include "imagelib/effects/corrections/states.h"
#include "imagelib/effects/pixel_rows.h"

namespace effects {

namespace {

Result setUp(Stage& stage, void* record) {
    const auto given = copyOf<MIPDynamicLightingParam>(record);
    DynamicLightingState* state;
    ZEL_TRY(makeState(stage, record, &state));
    // Very dark pixels would get gains of any size.
    constexpr int32_t kDarkest = 5;
    for (int32_t brightest = 0; brightest < 256; ++brightest) {
        // The gain counts in 1/65536. Brightest 100 with a curve value of 150 gives 98304, and a
        // channel of 50 becomes 75. The floor also avoids dividing by zero.
        const int32_t from = std::max(brightest, kDarkest), gain = (given.curve[from] << 16) / from;
        for (int32_t i = 0; i < 256; ++i)
            state->shown[brightest][i] = static_cast<uint8_t>(std::min((32768 + i * gain) >> 16, 255));
    }
    return kOk;
}

Result light(Stage& stage, const Band& band) {
    const auto& shown = static_cast<const DynamicLightingState&>(*stage.state).shown;
    return changeColorRows(stage.layout, band, [&](PixelRow& row) {
        for (int32_t i = 0; i < row.count; ++i) {
            // Chosen before the loop overwrites the channels it depends on.
            const uint8_t* const table = shown[mostOf(row.at(i))];
            for (auto& channel : row.c) channel[i] = table[channel[i]];
        }
    });
}

}  // namespace

std::span<const Effect> dynamicLightingEffects() {
    static constexpr Effect kEffects[] = {
        {.id = kEffectDynamicLighting,
         .recordSize = sizeof(MIPDynamicLightingParam),
         .changes = isRgb,
         .setUp = setUp,
         .slow = light,
         .forRgb = true,
         .keepsArea = true},
    };
    return kEffects;
}

}  // namespace effects
