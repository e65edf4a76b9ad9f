/*
 * Brightens the soft light of a photo from mid-grey on while trying to keep its colours. Set-up
 * fills a table, the band function weighs the light of a band, completes its side columns, softens
 * each pixel with its four neighbours and looks the result up. The new light then replaces the
 * luma of the pixel, with its colour differences kept. The side columns have to be complete before
 * any row is softened.
 */
#include <cmath>

#include "imagelib/effects/neighbour/neighbour.h"
#include "imagelib/effects/neighbour/surroundings.h"
#include "imagelib/pixels/wide_registers.h"

namespace effects {

namespace {

// The lights of a photo, softened, become lighter still.

struct HighlightGlowState : EffectState {
    Table glow;  // of softened light, from mid-grey on
};

Result setUpHighlightGlow(Stage& stage, void* record) {
    HighlightGlowState* state;
    ZEL_TRY(makeState(stage, record, &state));
    // Entries below 128 are left alone, as glow() looks up nothing under 129. The root rises
    // steeply at first: 129 becomes 142, and 192 would become 296 and ends at 255.
    for (int32_t i = 128; i < 256; ++i)
        state->glow[static_cast<size_t>(i)] =
            static_cast<uint8_t>(toByte(i + static_cast<int32_t>(13 * std::sqrt(i - 128))));
    return kOk;
}

// The first byte of a pixel counts as blue in both orders.
ZEL_WIDE void weighBytes(PixelRow& row, int blue) {
    // The argument is an index into row.c, 0 or 2, and that channel gets the smallest weight. The
    // weights add up to 256, so grey keeps its value.
    const int32_t first = blue ? 77 : 29, last = blue ? 29 : 77;
    for (int32_t i = 0; i < row.count; ++i)
        row.c[0][i] = static_cast<uint8_t>((first * row.c[0][i] + 150 * row.c[1][i] + last * row.c[2][i] + 128) >> 8);
}

ZEL_WIDE void soften(uint8_t* __restrict soft, const uint8_t* __restrict above, const uint8_t* __restrict here,
                     const uint8_t* __restrict below, int32_t count) {
    // The weights add up to 6. here[-1] and here[count] are read too, so a row needs a valid pixel
    // on both sides.
    for (int32_t i = 0; i < count; ++i)
        soft[i] = static_cast<uint8_t>((above[i] + below[i] + 2 * here[i] + here[i - 1] + here[i + 1]) / 6);
}

ZEL_WIDE void relight(uint8_t* __restrict reds, uint8_t* __restrict greens, uint8_t* __restrict blues,
                      const uint8_t* __restrict target, int32_t count) {
    for (int32_t i = 0; i < count; ++i) {
        const int32_t red = reds[i], green = greens[i], blue = blues[i], light = target[i] * 65536;
        // Grey gives 0 for both differences, so its three channels all become the target. Other
        // colours lose a little to the shifts even if their light stays: 50, 100, 200 comes back
        // as 48, 100, 199.
        const int32_t u = (28574 * blue - 18940 * green - 9634 * red) >> 16,
                      v = (-6553 * blue - 33751 * green + 40305 * red) >> 16;
        reds[i] = static_cast<uint8_t>(toByte((light + 74711 * v) >> 16));
        greens[i] = static_cast<uint8_t>(toByte((light - 25952 * u - 38076 * v) >> 16));
        blues[i] = static_cast<uint8_t>(toByte((light + 132973 * u) >> 16));
    }
}

Result glow(Stage& stage, const Band& band) {
    const Table& glow = static_cast<const HighlightGlowState&>(*stage.state).glow;
    const Rect& area = band.area;
    const int blue = stage.layout.componentShift[0] < stage.layout.componentShift[2] ? 0 : 2, red = 2 - blue;
    Surroundings light(stage, band, Window::around(1), Edges::OfBand);
    // The columns beside the area are overwritten after this, so weighing has to come first. In an
    // area one pixel wide the pixel itself stands on both sides.
    ZEL_TRY(light.weigh([&](PixelRow& row) { weighBytes(row, blue); }));
    // Outside of the first and the last column lies the other neighbour again.
    for (int32_t y = area.top; y < area.bottom; ++y) {
        *light.at(area.left - 1, y) = *light.at(std::min(area.left + 1, area.right - 1), y);
        *light.at(area.right, y) = *light.at(std::max(area.right - 2, area.left), y);
    }
    return changeColorRows(stage.layout, band, [&](PixelRow& row) {
        const uint8_t* const own = light.at(row.x, row.y);
        alignas(32) uint8_t target[PixelRow::kMost];
        // The first row of the call serves as its own upper neighbour.
        soften(target, light.at(row.x, std::max(row.y - 1, band.call.top)), own, light.at(row.x, row.y + 1), row.count);
        // Softening merely decides where the glow goes: up to 128 the pixel keeps its own light,
        // not the softened one.
        for (int32_t i = 0; i < row.count; ++i) target[i] = target[i] > 128 ? glow[target[i]] : own[i];
        relight(row.c[red], row.c[1], row.c[blue], target, row.count);
    });
}

}  // namespace

std::span<const Effect> highlightGlowEffects() {
    static constexpr Effect kEffects[] = {
        {.id = kEffectHighlightGlow,
         .changes = isRgb,
         .setUp = setUpHighlightGlow,
         .window = [](const Stage&) { return Window::around(1); },
         .slow = glow,
         .dependsOnBands = true},
    };
    return kEffects;
}

}  // namespace effects
