/*
 * Finds edges from the eight neighbours of each sample and uses them in two ways: despeckling
 * smooths where there is no edge, and the sketch darkens where there is one. Both read their
 * neighbours through Surroundings, while the results go to the band, so a row that is done does
 * not affect the next. ThreeRows gives the slope at a sample. For the sketch, set-up turns every
 * possible strength into a tone beforehand, and the rows then only look it up.
 */
#include "imagelib/effects/colour/luma.h"
#include "imagelib/effects/neighbour/neighbour.h"
#include "imagelib/effects/neighbour/states.h"
#include "imagelib/effects/neighbour/surroundings.h"
#include "imagelib/pixels/wide_registers.h"

namespace effects {

namespace {

Window oneAround(const Stage&) { return Window::around(1); }

// Three rows of bytes. Neighbours lie `step` bytes away.
struct ThreeRows {
    // These point into the Surroundings, which have to outlive them. The step is 1 for channels
    // that were split and the bytes of a pixel where they are interleaved, so a sample meets only
    // its own channel.
    const uint8_t *above, *here, *below;
    ptrdiff_t step;

    ThreeRows(const Surroundings& around, int32_t x, int32_t y, int plane, ptrdiff_t bytes = 1)
        : above(around.at(x, y - 1, plane)),
          here(around.at(x, y, plane)),
          below(around.at(x, y + 1, plane)),
          step(bytes) {}

    // How much the light changes along that diagonal on which it changes more.
    [[gnu::always_inline]] int16_t slope(int32_t i) const {
        // Three samples on one side of the diagonal less the three on the other. The result lies
        // within -765 and 765, so 16 bits are enough. Columns of 0, 50 and 100 give 200 here and
        // -200 for the other diagonal, so the slope is 200.
        const auto falling = static_cast<int16_t>(below[i + step] + below[i] + here[i + step] - above[i - step] -
                                                  above[i] - here[i - step]);
        const auto rising = static_cast<int16_t>(below[i - step] + below[i] + here[i - step] - above[i + step] -
                                                 above[i] - here[i + step]);
        const auto a = static_cast<int16_t>(falling < 0 ? -falling : falling),
                   b = static_cast<int16_t>(rising < 0 ? -rising : rising);
        return a > b ? a : b;
    }
    // The sample itself is left out, so a single speck has no part in the value that replaces it.
    // The shift rounds down.
    [[gnu::always_inline]] uint8_t meanOfOthers(int32_t i) const {
        return static_cast<uint8_t>((above[i - step] + above[i] + above[i + step] + here[i - step] + here[i + step] +
                                     below[i - step] + below[i] + below[i + step]) >>
                                    3);
    }
};

// --- Specks: a sample becomes the mean of its neighbours, but for those at edges

ZEL_WIDE void despeckleRow(uint8_t* __restrict to, ThreeRows rows, int32_t count) {
    for (int32_t i = 0; i < count; ++i) {
        const uint8_t mean = rows.meanOfOthers(i), own = rows.here[i];
        // A lone speck has no slope at its own place, since the slope leaves out the centre. It is
        // replaced, while a sample beside a real edge keeps its value.
        to[i] = rows.slope(i) < 64 ? mean : own;
    }
}

Result despeckle(Stage& stage, const Band& band) {
    const Rect& area = band.area;
    Surroundings around(stage, band, Window::around(1));
    // Here every byte is a sample, so a row is treated as one long run: 10 pixels of 3 bytes are
    // 30 samples, and each is compared with those 3 bytes away. Other layouts are split into
    // channels first.
    if (is24Bit(stage.layout) || isGray(stage.layout)) {
        ZEL_TRY(around.copy());
        const int32_t bytes = stage.layout.sampleBytes[0];
        for (int32_t y = area.top; y < area.bottom; ++y)
            despeckleRow(band.to[0][y] + static_cast<size_t>(area.left) * static_cast<size_t>(bytes),
                         ThreeRows(around, area.left, y, 0, bytes), (area.right - area.left) * bytes);
        return kOk;
    }
    ZEL_TRY(around.splitColors());
    return changeColorRows(stage.layout, band, [&](PixelRow& row) {
        for (int k = 0; k < 3; ++k) despeckleRow(row.c[k], ThreeRows(around, row.x, row.y, k), row.count);
    });
}

// --- Sketch: the stronger an edge, the darker

Result setUpSketch(Stage& stage, void* record) {
    SketchState* state;
    ZEL_TRY(makeState(stage, record, &state));
    const bool isColored = isRgb(stage.layout), isGray = state->record.isGray;
    int32_t& threshold = state->record.threshold;
    threshold = std::clamp(threshold, 0, 255);
    // Comes after the clamp, so the threshold for luma is at most 204.
    if (!isColored) threshold = static_cast<int32_t>(threshold * 0.8);
    // Edges stronger than this become fully black. In a coloured sketch of an RGB picture with
    // threshold 20 the limit is 148: strength 19 stays white, 20 gives 235, 148 gives 107 and 149
    // gives 0.
    const int32_t darkest = isGray ? 255 : threshold + 128;
    double gain = 0.807;
    for (int32_t i = 0; i < 256; ++i) {
        // Luma edges are bent by a gain that grows up to 100: weak ones get stronger and strong
        // ones weaker. Strength 10 becomes 14, 100 becomes 82 and 255 becomes 209.
        const int32_t strength = isColored ? i : static_cast<int32_t>(i / (gain * gain)),
                      drawn = strength < threshold ? 0 : strength;
        state->tone[static_cast<size_t>(i)] = static_cast<uint8_t>(drawn > darkest ? 0 : 255 - drawn);
        if (i <= 100) gain += 0.00293;
    }
    // A gray sketch must lose the colours of the photo, a coloured one keeps them.
    if (!isColored) stage.chroma = isGray ? PlaneRule::Filled : PlaneRule::Copied;
    return kOk;
}

// Lighter tones than this one leave a coloured sketch alone.
constexpr int32_t kPaper = 180;

ZEL_WIDE void findEdges(uint8_t* __restrict strength, ThreeRows rows, int32_t count) {
    for (int32_t i = 0; i < count; ++i) {
        const int16_t slope = rows.slope(i);
        // Twice the slope fits a byte only up to 127, which gives 254.
        strength[i] = static_cast<uint8_t>(slope > 127 ? 255 : 2 * slope);
    }
}

// Edges of each channel, weighed like the channels.
template <class Weigh>
[[gnu::always_inline]] inline void weighEdges(uint8_t* __restrict strength, const ThreeRows (&rows)[3], int32_t count,
                                              const Weigh& weigh) {
    for (int32_t i = 0; i < count; ++i) {
        // The slopes are doubled before weighing and bounded after it, so a strong edge in one
        // channel can still be weakened by its weight.
        const int32_t light = weigh({{2 * rows[0].slope(i), 2 * rows[1].slope(i), 2 * rows[2].slope(i)}});
        strength[i] = static_cast<uint8_t>(light > 255 ? 255 : light);
    }
}
ZEL_WIDE void findColorEdges(uint8_t* __restrict strength, const ThreeRows (&rows)[3], int32_t count) {
    weighEdges(strength, rows, count, lumaInSingle);
}
ZEL_WIDE void findColorEdges32(uint8_t* __restrict strength, const ThreeRows (&rows)[3], int32_t count) {
    weighEdges(strength, rows, count, luma15);
}

template <class Weigh>
[[gnu::always_inline]] inline void darkenTo(PixelRow& row, const uint8_t* __restrict tone, const Weigh& weigh) {
    for (int32_t i = 0; i < row.count; ++i) {
        const int32_t change = tone[i] - weigh(row.at(i));
        // Only darkens, and only for tones up to kPaper. Tone 100 over a luma of 150 takes 50 off
        // each channel; tone 200, or a pixel that is darker already, changes nothing.
        const int32_t darker = tone[i] <= kPaper && change < 0 ? change : 0;
        for (auto& channel : row.c) channel[i] = static_cast<uint8_t>(toByte(channel[i] + darker));
    }
}
ZEL_WIDE void darken(PixelRow& row, const uint8_t* tone) { darkenTo(row, tone, lumaInSingle); }
ZEL_WIDE void darken32(PixelRow& row, const uint8_t* tone) { darkenTo(row, tone, luma15); }

Result sketchColors(Stage& stage, const Band& band) {
    const auto& state = static_cast<const SketchState&>(*stage.state);
    const bool is32 = is32Bit(stage.layout);
    Surroundings around(stage, band, Window::around(1));
    ZEL_TRY(around.splitColors());
    return changeColorRows(stage.layout, band, [&](PixelRow& row) {
        // Holds the strengths first and then, after the lookup, the tones in the same place.
        uint8_t tone[PixelRow::kMost];
        const ThreeRows rows[3] = {{around, row.x, row.y, 0}, {around, row.x, row.y, 1}, {around, row.x, row.y, 2}};
        (is32 ? findColorEdges32 : findColorEdges)(tone, rows, row.count);
        for (int32_t i = 0; i < row.count; ++i) tone[i] = state.tone[tone[i]];
        if (!state.record.isGray) return (is32 ? darken32 : darken)(row, tone);
        // The same tone in all three channels makes the pixel gray.
        for (auto& channel : row.c) std::copy_n(tone, row.count, channel);
    });
}

Result sketch(Stage& stage, const Band& band) {
    if (isRgb(stage.layout)) return sketchColors(stage, band);
    const auto& state = static_cast<const SketchState&>(*stage.state);
    const Cell chroma = cellOf(stage.layout, 2);
    Surroundings around(stage, band, Window::around(1),
                        chroma.across == 2 && chroma.down <= 2 ? Edges::OfBand : Edges::OfPicture);
    // The rows below are changed in place, so the neighbours have to come from a copy.
    ZEL_TRY(around.copy());
    return changeLumaRows(stage.layout, band, [&](PixelRow& row) {
        uint8_t strength[PixelRow::kMost];
        findEdges(strength, ThreeRows(around, row.x, row.y, 0), row.count);
        for (int32_t i = 0; i < row.count; ++i) {
            const uint8_t tone = state.tone[strength[i]], luma = row.c[0][i];
            // A gray sketch shows the tone itself. A coloured one takes it only where it darkens:
            // tone 100 replaces luma 150 but not 80, and tone 200 replaces nothing.
            row.c[0][i] = state.record.isGray || (tone <= kPaper && tone < luma) ? tone : luma;
        }
    });
}

}  // namespace

std::span<const Effect> edgeEffects() {
    // Static, so that the returned span stays valid. Despeckling has neither a record nor a
    // set-up, as its limit is fixed.
    static constexpr Effect kEffects[] = {
        {.id = kEffectDespeckle,
         .changes = isRgbOrGray,
         .window = oneAround,
         .slow = despeckle,
         .forRgb = true,
         .forGray = true},
        {.id = kEffectEdgeSketch,
         .recordSize = sizeof(MIPSketchParam),
         .setUp = setUpSketch,
         .window = oneAround,
         .slow = sketch,
         .forRgb = true,
         .forYuv = true,
         .forGray = true},
    };
    return kEffects;
}

}  // namespace effects
