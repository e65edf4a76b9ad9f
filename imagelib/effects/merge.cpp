#include "imagelib/effects/merge.h"

#include <cstring>
#include <new>

#include "imagelib/effects/blend.h"
#include "imagelib/effects/pixel_drivers.h"

namespace effects {

namespace {

struct MergeState : EffectState {
    int32_t opacity = 0;
    Pixel color = {};  // in the layout's own samples
};

Result setUpMerge(Stage& stage, MIPMergeParam& record, const Pixel& color) {
    auto* const state = new (std::nothrow) MergeState;
    if (!state) return kNoMemory;
    stage.state.reset(state);
    const auto opacity = static_cast<uint32_t>(record.opacity);  // negative means a lot
    state->opacity = record.opacity = static_cast<int32_t>(std::clamp(opacity, 1u, 100u));
    state->color = color;
    return kOk;
}

Result setUpPicture(Stage& stage, void* record) {
    if (!stage.hasPicture) return kBadArgument;
    return setUpMerge(stage, *static_cast<MIPMergeParam*>(record), {});
}

Pixel colorFor(const PixelLayout& layout, const uint8_t (&color)[4]) {
    Pixel pixel;
    for (int k = 0; k < 3; ++k) {
        if (!isRgb(layout)) {
            // Always full range, also where the colour id says otherwise.
            const float(&row)[4] = MIP_RGB2YCbCr601[k];
            const float value = row[0] * color[0] + row[1] * color[1] + row[2] * color[2] + row[3];
            pixel.c[k] = toByte(static_cast<int32_t>(value));
        } else if (layout.sampleBytes[0] > 2 && hasByteSamples(layout)) {
            const int32_t lowest = std::min(layout.componentShift[0], layout.componentShift[2]);
            pixel.c[k] = color[(layout.componentShift[k] - lowest) / 8];
        } else {
            pixel.c[k] = color[k];
        }
    }
    return pixel;
}

Result setUpColor(Stage& stage, void* record) {
    stage.hasPicture = false;
    auto& merge = *static_cast<MIPMergeParam*>(record);
    return setUpMerge(stage, merge, colorFor(stage.layout, merge.color));
}

Result mergeSlowly(Stage& stage, const Band& band) {
    const auto& state = static_cast<const MergeState&>(*stage.state);
    return changePixels(stage.layout, band, [&](const auto& pixels, Pixel& pixel, int32_t x, int32_t y) {
        const Pixel partner =
            band.picture ? pixels.read(band.picture->rows, x - band.picture->x, y - band.picture->y) : state.color;
        if (band.mask) {
            const int32_t mask = band.mask->rows[0][y - band.mask->y][x - band.mask->x];
            for (int k = 0; k < 3; ++k) pixel.c[k] = blended(pixel.c[k], partner.c[k], state.opacity, mask);
        } else {
            for (int k = 0; k < 3; ++k) pixel.c[k] = blended(pixel.c[k], partner.c[k], state.opacity);
        }
    });
}

// Pixels whose partners and mask bytes are prepared at a time.
constexpr int32_t kPiece = 256;

// The colour's bytes, as often as a piece needs them.
void repeatColor(const PixelLayout& layout, int plane, const Pixel& color, uint8_t* bytes, int32_t cellBytes) {
    uint8_t cell[4] = {};
    if (isRgb(layout))
        for (int k = 0; k < 3; ++k) cell[layout.componentShift[k] / 8] = static_cast<uint8_t>(color.c[k]);
    else
        cell[0] = static_cast<uint8_t>(color.c[plane]);
    if (plane && cellBytes == 2) cell[1] = static_cast<uint8_t>(color.c[1]);
    for (int32_t i = 0; i < kPiece; ++i) std::memcpy(bytes + i * cellBytes, cell, static_cast<size_t>(cellBytes));
}

// Mask bytes lie `step` apart, and each serves for a whole cell.
template <int Bytes>
void spreadMask(uint8_t* to, const uint8_t* mask, int32_t step, int32_t count) {
    for (int32_t i = 0; i < count; ++i)
        for (int b = 0; b < Bytes; ++b) to[i * Bytes + b] = mask[static_cast<ptrdiff_t>(i) * step];
}

void spreadMask(uint8_t* to, const uint8_t* mask, int32_t step, int32_t count, int32_t bytes) {
    if (bytes == 1) spreadMask<1>(to, mask, step, count);
    if (bytes == 2) spreadMask<2>(to, mask, step, count);
    if (bytes == 3) spreadMask<3>(to, mask, step, count);
    if (bytes == 4) spreadMask<4>(to, mask, step, count);
}

}  // namespace

// Every plane is rows of bytes that are blended alike. A cell of chroma goes by the last of its pixels in the area.
Result MergeProcessOptimized(Stage& stage, const Band& band) {
    if (!hasByteSamples(stage.layout) || isPackedYuv(stage.layout)) return kUnsupported;
    const auto& state = static_cast<const MergeState&>(*stage.state);
    const Rect& area = band.area;
    const bool hasSpareByte = stage.layout.sampleBytes[0] == 4;
    const uint32_t colorBits =
        stage.layout.componentMask[0] | stage.layout.componentMask[1] | stage.layout.componentMask[2];
    uint8_t color[kPiece * 4], partners[kPiece * 4], weights[kPiece * 4];

    for (int p = 0; p < stage.layout.planeCount; ++p) {
        const Cell cell = cellOf(stage.layout, p);
        if (!cell.bytes) continue;
        if (!band.picture) repeatColor(stage.layout, p, state.color, color, cell.bytes);
        const int32_t endColumn = cell.endColumn(area.right);
        const int32_t wholeCells = area.right / cell.across;
        for (int32_t row = cell.firstRow(area.top); row < cell.endRow(area.bottom); ++row) {
            const int32_t y = std::min((row + 1) * cell.down, area.bottom) - 1;
            uint8_t* const to = band.to[p][row];
            const uint8_t* const from = band.from[p][row];
            const uint8_t* const picture =
                band.picture ? band.picture->rows[p][(y - band.picture->y) / cell.down] : nullptr;
            const uint8_t* const mask = band.mask ? band.mask->rows[0][y - band.mask->y] : nullptr;
            const bool inPieces = !picture || mask || hasSpareByte;
            for (int32_t column = cell.firstColumn(area.left); column < endColumn;) {
                // The last cell may end outside the area, and then goes by another pixel than those before it.
                int32_t end = column < wholeCells ? wholeCells : endColumn;
                if (inPieces) end = std::min(end, column + kPiece);
                const int32_t x = std::min((column + 1) * cell.across, area.right) - 1;
                const size_t bytes = static_cast<size_t>(end - column) * static_cast<size_t>(cell.bytes);
                const size_t at = static_cast<size_t>(column) * static_cast<size_t>(cell.bytes);
                const uint8_t* partner = picture ? picture + static_cast<size_t>((x - band.picture->x) / cell.across) *
                                                                 static_cast<size_t>(cell.bytes)
                                                 : color;
                if (hasSpareByte) {
                    copyColors(partners, partner, from + at, static_cast<size_t>(end - column), colorBits);
                    partner = partners;
                }
                if (to != from) std::memmove(to + at, from + at, bytes);
                if (mask) {
                    spreadMask(weights, mask + (x - band.mask->x), cell.across, end - column, cell.bytes);
                    blendRow(to + at, partner, weights, bytes, state.opacity);
                } else {
                    blendRow(to + at, partner, bytes, state.opacity);
                }
                column = end;
            }
        }
    }
    return kOk;
}

std::span<const Effect> mergeEffects() {
    static constexpr FastKernel kFast[] = {{hasByteSamples, MergeProcessOptimized}};
    static constexpr Effect kEffects[] = {
        {.id = kEffectMergePicture,
         .recordSize = sizeof(MIPMergeParam),
         .setUp = setUpPicture,
         .fast = kFast,
         .slow = mergeSlowly,
         .isMerge = true,
         .forRgb = true,
         .forYuv = true,
         .forGray = true,
         .keepsArea = true},
        {.id = kEffectMergeColor,
         .recordSize = sizeof(MIPMergeParam),
         .setUp = setUpColor,
         .fast = kFast,
         .slow = mergeSlowly,
         .isMerge = true,
         .forRgb = true,
         .forYuv = true,
         .forGray = true,
         .keepsArea = true},
    };
    return kEffects;
}

}  // namespace effects
