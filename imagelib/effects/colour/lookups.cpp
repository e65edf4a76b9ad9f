/*
 * Changes channels by tables of 256 results. A set-up function reads the numbers of its record,
 * limits them, computes one table or three and leaves them in the stage with lookUpLast. Two
 * functions work on bands instead: lookUpColors, which takes the table that setUpBrightness left
 * and applies it to the colours of semi-planar YUV, and stretchFixed. lookupEffects ties the
 * functions to effect ids and to the layouts they take.
 */
#include "imagelib/effects/colour/colour.h"
#include "imagelib/effects/pixel_drivers.h"
#include "imagelib/effects/pixel_rows.h"

namespace effects {

namespace {

// The same table for all channels.
template <class Value>
Result lookUpAll(Stage& stage, const Value& value) {
    const Table table = tableOf(value);
    stage.lookUpLast({table, table, table});
    return kOk;
}

// --- Brightness and contrast

// Moves all values, and then stretches what lies between the two ends.
Result setUpBrightness(Stage& stage, void* record) {
    const auto given = copyOf<MIPBrightnessContrastParam>(record);
    // The limit on contrast keeps the division below valid: at 127 the range is 255 - 254 = 1. A
    // negative contrast puts the ends outside 0 to 255 and so flattens the picture: at -128, 0
    // becomes 64 and 255 becomes 191.
    const int32_t brightness = std::clamp(given.brightness, -128, 127), black = std::clamp(given.contrast, -128, 127);
    const int32_t range = 255 - 2 * black;
    return lookUpAll(stage, [&](int32_t i) {
        const int32_t moved = brightness + i;
        if (moved < black) return 0;
        if (moved > 255 - black) return 255;
        // Half the range is added to round to the nearest. With contrast 55, 128 gives (73 * 255 +
        // 72) / 145 = 128.
        return ((moved - black) * 255 + (range >> 1)) / range;
    });
}

// Luma and chroma cannot be looked up for themselves.
Result lookUpColors(Stage& stage, const Band& band) {
    // Needs setUpBrightness to have run. Its three tables are the same, so the first serves for
    // red, green and blue.
    const Table& table = (*stage.lookup)[0];
    return changeColorRows(stage.layout, band, [&](PixelRow& row) { lookUp(table, row); });
}
constexpr FastKernel kBrightnessKernels[] = {{isSemiPlanar, lookUpColors}};

// --- Fixed tables

Result setUpNegative(Stage& stage, void*) {
    // On YUV this turns chroma too, so the neutral 128 becomes 127.
    return lookUpAll(stage, [](int32_t i) { return 255 - i; });
}
Result setUpFold(Stage& stage, void*) {
    return lookUpAll(stage, [](int32_t i) { return i < 128 ? i : 255 - i; });
}
Result setUpLighten(Stage& stage, void*) {
    return lookUpAll(stage, [](int32_t i) { return (i + 255) >> 1; });
}
Result setUpWarm(Stage& stage, void*) {
    // Blue is raised to 40 before 20 is taken away, so it ends no lower than 20.
    stage.lookUpLast({tableOf([](int32_t i) { return i + 30; }), tableOf([](int32_t i) { return i + 20; }),
                      tableOf([](int32_t i) { return std::max(i, 40) - 20; })});
    return kOk;
}
Result setUpCool(Stage& stage, void*) {
    stage.lookUpLast({tableOf([](int32_t i) { return i - 30; }), tableOf([](int32_t i) { return i + 10; }),
                      tableOf([](int32_t i) { return i; })});
    return kOk;
}

// --- Tables by numbers

Result setUpScale(Stage& stage, void* record) {
    const auto given = copyOf<MIPChannelScaleParam>(record);
    ChannelTables tables;
    for (size_t k = 0; k < 3; ++k) {
        // The record holds a change in percent: -100 gives 0 and blackens the channel, 0 keeps it,
        // and 255 gives 355. A value of 20 then becomes 20 * 355 / 100 = 71.
        const int32_t percent = std::clamp(given.percent[k], -100, 255) + 100;
        tables[k] = tableOf([&](int32_t i) { return i * percent / 100; });
    }
    stage.lookUpLast(tables);
    return kOk;
}

Result setUpPosterize(Stage& stage, void* record) {
    const int32_t levels = copyOf<MIPPosterizeParam>(record).levels;
    // Fewer than two levels count as two, which also keeps zero out of the division. Four levels
    // make a step of 64.
    const int32_t step = levels < 2 ? 128 : static_cast<int32_t>(256.0 / std::min(levels, 10) + 0.5);
    const auto black = static_cast<int32_t>(step * 0.25 + 0.5);
    // The inner division is between integers and finds the step, and the half then picks its
    // middle. With four levels 200 is in step 3 and becomes 3.5 * 64 = 224. Values under a quarter
    // of a step, here 16, turn black.
    return lookUpAll(stage, [&](int32_t i) { return i < black ? 0 : static_cast<int32_t>((i / step + 0.5) * step); });
}

Result setUpGains(Stage& stage, void* record) {
    const auto given = copyOf<MIPChannelGainsParam>(record);
    ChannelTables tables;
    for (size_t k = 0; k < 3; ++k) {
        // A factor with 1024 as one, so 100 percent more is 2048. It needs 64 bits, because
        // INT32_MAX percent comes to about 2.2e10. A percent below -100 makes it negative, and the
        // clamp brings the products to 0 before they are narrowed.
        const auto gain = static_cast<int64_t>(static_cast<float>(given.percent[k] / 100.0 + 1) * 1024.0);
        tables[k] =
            tableOf([&](int32_t i) { return static_cast<int32_t>(std::clamp<int64_t>((i * gain) >> 10, 0, 255)); });
    }
    stage.lookUpLast(tables);
    return kOk;
}

// --- Channel curves: a faded print, whose blue has less range than its red and green.

Table stretched(int32_t black, int32_t white) {
    // Needs black < white, because a value equal to both would divide by zero.
    return tableOf([&](int32_t i) {
        if (i < black) return 0;
        return i > white ? 255 : 255 * (i - black) / (white - black);
    });
}

Result setUpCurves(Stage& stage, void* record) {
    // The limit of 80 keeps the ends of the curves apart: the second then runs from 152 to 175. At
    // 88 both its ends would be 167.
    const int32_t strength = std::clamp(copyOf<MIPChannelCurvesParam>(record).strength, 0, 80);
    const Table first = stretched(strength / 2, static_cast<int32_t>(strength * -1.9 + 255.0));
    const Table second = stretched(static_cast<int32_t>(strength * 1.9), 255 - strength);
    // For RGB the second table is blue's. For YUV luma takes the first, U the second, and V has
    // one of its own.
    if (isRgb(stage.layout))
        stage.lookUpLast({first, first, second});
    else
        stage.lookUpLast({first, second, stretched(strength, 255 - strength)});
    return kOk;
}

// What layouts without tables of their own get: a fixed stretch of the first two channels.
Result stretchFixed(Stage& stage, const Band& band) {
    if (!isRgb(stage.layout)) return changePixels(stage.layout, band, [](const auto&, Pixel&, int32_t, int32_t) {});
    // Does not depend on the record's strength, and needs nothing that setUpCurves leaves in the
    // stage.
    const Table table = stretched(10, 200);
    return changePixels(stage.layout, band, [&](const auto&, Pixel& pixel, int32_t, int32_t) {
        for (int k = 0; k < 2; ++k) pixel.c[k] = table[static_cast<size_t>(pixel.c[k])];
    });
}

}  // namespace

std::span<const Effect> lookupEffects() {
    // Static, because the returned span points into it.
    static constexpr Effect kEffects[] = {
        {.id = kEffectBrightnessContrast,
         .recordSize = sizeof(MIPBrightnessContrastParam),
         .changes = [](const PixelLayout& layout) { return isRgbOrGray(layout) || isSemiPlanar(layout); },
         .setUp = setUpBrightness,
         .fast = kBrightnessKernels,
         .folding = Folding::Always,
         .forRgb = true,
         .forGray = true,
         .keepsArea = true},
        {.id = kEffectNegative,
         .setUp = setUpNegative,
         .folding = Folding::Always,
         .forRgb = true,
         .forYuv = true,
         .forGray = true,
         .keepsArea = true},
        {.id = kEffectChannelScale,
         .recordSize = sizeof(MIPChannelScaleParam),
         .changes = isRgb,
         .setUp = setUpScale,
         .folding = Folding::Always,
         .forRgb = true,
         .keepsArea = true},
        {.id = kEffectFold,
         .changes = isRgbOrGray,
         .setUp = setUpFold,
         .folding = Folding::Always,
         .forRgb = true,
         .forGray = true,
         .keepsArea = true},
        {.id = kEffectPosterize,
         .recordSize = sizeof(MIPPosterizeParam),
         .changes = isRgb,
         .setUp = setUpPosterize,
         .folding = Folding::Always,
         .forRgb = true,
         .keepsArea = true},
        {.id = kEffectLighten,
         .changes = isRgbOrGray,
         .setUp = setUpLighten,
         .folding = Folding::Always,
         .forRgb = true,
         .forGray = true,
         .keepsArea = true},
        {.id = kEffectWarm,
         .changes = isRgb,
         .setUp = setUpWarm,
         .folding = Folding::Always,
         .forRgb = true,
         .keepsArea = true},
        {.id = kEffectCool,
         .changes = isRgb,
         .setUp = setUpCool,
         .folding = Folding::Always,
         .forRgb = true,
         .keepsArea = true},
        {.id = kEffectChannelCurves,
         .recordSize = sizeof(MIPChannelCurvesParam),
         .changes = isCameraLayout,
         .setUp = setUpCurves,
         .slow = stretchFixed,
         .forRgb = true},
        {.id = kEffectChannelGains,
         .recordSize = sizeof(MIPChannelGainsParam),
         .changes = hasRgbBytes,
         .setUp = setUpGains},
    };
    return kEffects;
}

}  // namespace effects
