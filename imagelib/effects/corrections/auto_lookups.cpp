/*
 * Effects that come down to a table of 256 values for each channel. A set-up function copies its
 * record, works out the result for all values from 0 to 255 and hands the tables to the stage, so
 * no pixel is touched here. autoLookupEffects ties these functions to their ids, record sizes and
 * layouts.
 */
#include "imagelib/effects/auto/brightness.h"
#include "imagelib/effects/auto/light.h"
#include "imagelib/effects/corrections/corrections.h"
#include "imagelib/effects/pixel_drivers.h"

namespace effects {

namespace {

// --- Stretched levels

Result setUpStretch(Stage& stage, void* record) {
    const auto given = copyOf<MIPChannelStretchParam>(record);
    ChannelTables tables;
    // Takes the diagonal and the last column of the matrix; the other entries don't count. Both
    // have 8 bits of fraction, and the division rounds towards zero: 344 * 100 - 3435 is 30965,
    // which gives 120. The product needs 64 bits, as the gain may be as large as INT32_MAX.
    for (size_t k = 0; k < 3; ++k)
        tables[k] = tableOf([&](int32_t i) {
            const int64_t value = (int64_t{given.matrix[k][k]} * i + given.matrix[k][3]) / 256;
            return static_cast<int32_t>(std::clamp<int64_t>(value, 0, 255));
        });
    stage.lookUpLast(tables);
    return kOk;
}

// --- Colour: gains of the light

Result setUpColor(Stage& stage, void* record) {
    const auto given = copyOf<MIPAutoColorParam>(record);
    ChannelTables tables;
    for (size_t k = 0; k < 3; ++k)
        tables[k] = tableOf([&](int32_t i) {
            // A gain of 1024 is 1. The half is added to the light and not to the result, so even
            // that gain lifts the darkest values: 0 becomes 6, while 136 stays.
            const double light = given.gain[k] * (255 * linearOf(i / 255.0) + 0.5) / 1024;
            return light > 255 ? 255 : toI32(255 * storedOf(light / 255) + 0.5);
        });
    stage.lookUpLast(tables);
    return kOk;
}

// --- Exposure: more or less light. It grows evenly in the shadows, and then on a parabola, so that white stays white

Result setUpExposure(Stage& stage, void* record) {
    const double gain = std::min(copyOf<MIPAutoExposureParam>(record).factor / 256.0, 2.0);
    // With this bend, the parabola meets the line at a light of 0.25 with the same value, gain /
    // 4, and the same slope, and reaches 1 at 1. A gain of 1 gives a bend of 0 and changes
    // nothing.
    const double bend = 16 * (1 - gain) / 9;
    const Table table = tableOf([&](int32_t i) {
        const double light = linearOf(i / 255.0);
        const double exposed =
            light < 0.25 ? gain * light : bend * light * light + (gain - bend / 2) * light + 1 - gain - bend / 2;
        // The clamp is needed at both ends: a gain of 2 takes the parabola up to 1.0625 at a light
        // of 0.8125, and a negative gain goes below 0.
        return toI32(255 * storedOf(std::clamp(exposed, 0.0, 1.0)) + 0.5);
    });
    stage.lookUpLast({table, table, table});
    return kOk;
}

// --- Brightness

Result setUpBrightness(Stage& stage, void* record) {
    const Table table = gammaTable(copyOf<MIPAutoBrightnessParam>(record).brightness);
    stage.lookUpLast({table, table, table});
    return kOk;
}

// For effects that may begin a fold but can't join one that has begun.
constexpr Effect lookup(uint32_t id, uint32_t recordSize, Result (*setUp)(Stage&, void*)) {
    return {.id = id,
            .recordSize = recordSize,
            .changes = isRgbOrGray,
            .setUp = setUp,
            .folding = Folding::BeginsOnly,
            .forRgb = true,
            .forGray = true,
            .keepsArea = true};
}

}  // namespace

std::span<const Effect> autoLookupEffects() {
    static constexpr Effect kEffects[] = {
        lookup(kEffectStretchChannels, sizeof(MIPChannelStretchParam), setUpStretch),
        lookup(kEffectStretch, sizeof(MIPChannelStretchParam), setUpStretch),
        lookup(kEffectAutoColor, sizeof(MIPAutoColorParam), setUpColor),
        {.id = kEffectAutoExposure,
         .recordSize = sizeof(MIPAutoExposureParam),
         .changes = isRgb,
         .setUp = setUpExposure,
         .forRgb = true,
         .keepsArea = true},
        {.id = kEffectAutoBrightness,
         .recordSize = sizeof(MIPAutoBrightnessParam),
         .changes =
             [](const PixelLayout& layout) { return layout.colorId == kColorBgr24 || layout.colorId == kColorRgb565; },
         .setUp = setUpBrightness},
    };
    return kEffects;
}

}  // namespace effects
