/*
 * Blends a second picture or one solid colour into a picture, weighted by an opacity and, where
 * given, by a mask byte for each pixel. Setup limits the opacity and converts the colour to the
 * layout's own samples; both stay in a MergeState that the runs read. A band then goes either
 * through mergeSlowly, pixel by pixel, or through MergeProcessOptimized, which walks each plane in
 * rows of cells and hands them to a PlaneBlend. mergeEffects ties these functions to the two
 * effects.
 */
#include "imagelib/effects/merge.h"

#include <cstring>
#include <new>

#include "imagelib/effects/blend.h"
#include "imagelib/effects/pixel_drivers.h"

namespace effects {

namespace {

// The limited opacity also goes back into the caller's record. The detour through unsigned sends
// -1 to 4294967295 and so to 100, while 0 becomes 1.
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

// Gives the colour the order and range of the layout's samples, so that it can be blended like a
// pixel of a second picture. For YUV, pure red gives Y = 0.299 * 255 = 76.2, cut to 76.
Pixel colorFor(const PixelLayout& layout, const uint8_t (&color)[4]) {
    Pixel pixel;
    for (int k = 0; k < 3; ++k) {
        if (!isRgb(layout)) {
            // Always full range, also where the colour id says otherwise.
            const float(&row)[4] = MIP_RGB2YCbCr601[k];
            const float value = row[0] * color[0] + row[1] * color[1] + row[2] * color[2] + row[3];
            pixel.c[k] = toByte(static_cast<int32_t>(value));
        } else if (layout.sampleBytes[0] > 2 && hasByteSamples(layout)) {
            // The colour's bytes come as they lie in memory, so a component's shift tells which
            // one is its own. The lowest shift is taken off because a spare byte may lie first:
            // shifts 8, 16, 24 pick bytes 0, 1, 2, and shifts 16, 8, 0 pick 2, 1, 0.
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

bool isBlendedInRows(const PixelLayout& layout) { return hasByteSamples(layout) || is565(layout); }

// Blends the cells of one plane. All bytes of a row are blended alike, whatever they mean; where partner or mask don't
// have a byte for each, they are brought into that form piece by piece.
class PlaneBlend {
public:
    PlaneBlend(const PixelLayout& layout, int plane, const MergeState& state, const Band& band)
        : m_cell(cellOf(layout, plane)),
          m_opacity(state.opacity),
          m_colorBits(layout.componentMask[0] | layout.componentMask[1] | layout.componentMask[2]),
          m_hasFields(is565(layout)),
          m_hasSpareByte(layout.sampleBytes[0] == 4),
          m_spreadsMask(m_cell.across > 1 || m_cell.bytes > 1) {
        // The scratch buffers hold kPiece cells, so whatever passes through one of them, be it a
        // repeated colour, split fields, a rebuilt partner or a spread mask, limits a call of
        // blend to 256 cells. Otherwise a row needs no splitting for size.
        const bool inPieces = !band.picture || m_hasFields || m_hasSpareByte || (band.mask && m_spreadsMask);
        most = inPieces ? kPiece : INT32_MAX;
        if (!band.picture) repeatColor(layout, plane, state.color);
    }

    int32_t most;  // cells at a time

    // A null partner is the colour. The mask begins with the first cell's pixel.
    void blend(uint8_t* to, const uint8_t* partner, const uint8_t* mask, size_t count) {
        if (!partner) partner = m_color;
        if (m_hasFields) return blendFields(to, partner, mask, count);
        if (m_hasSpareByte) {
            // The row blend makes no exception for the fourth byte, so the partner is first
            // rebuilt from itself and the destination, divided by m_colorBits. For this the source
            // must already be in the destination.
            copyColors(m_partners, partner, to, count, m_colorBits);
            partner = m_partners;
        }
        if (mask && m_spreadsMask) {
            // One mask byte per pixel becomes one per blended byte. With cells of two pixels and
            // two bytes, mask[0], mask[2] are laid out as mask[0], mask[0], mask[2], mask[2].
            spread(m_masks, mask, static_cast<size_t>(m_cell.across), count, m_cell.bytes);
            mask = m_masks;
        }
        blendBytes(to, partner, mask, count * static_cast<size_t>(m_cell.bytes));
    }

private:
    static constexpr int32_t kPiece = 256;

    void blendBytes(uint8_t* to, const uint8_t* partner, const uint8_t* mask, size_t bytes) const {
        if (mask)
            blendRow(to, partner, mask, bytes, m_opacity);
        else
            blendRow(to, partner, bytes, m_opacity);
    }
    // Splits the pixels into three runs of count bytes, one field after the other, for the byte
    // blend. The mask goes by pixels, so it is repeated for each run.
    void blendFields(uint8_t* to, const uint8_t* partner, const uint8_t* mask, size_t count) {
        alignas(32) uint8_t fields[3 * kPiece];
        splitFields(fields, to, count);
        splitFields(m_partners, partner, count);
        for (size_t i = 0; mask && i < 3; ++i) std::memcpy(m_masks + i * count, mask, count);
        blendBytes(fields, m_partners, mask ? m_masks : nullptr, 3 * count);
        joinFields(to, fields, count);
    }
    void repeatColor(const PixelLayout& layout, int plane, const Pixel& color) {
        // In a semi-planar cell the plane's own sample comes first and c[1] second, so plane 2
        // gets c[2], c[1]. The copy takes the low bytes of cell, which lie first on a
        // little-endian machine.
        auto cell = static_cast<uint32_t>(color.c[plane]);
        if (isRgb(layout)) cell = PackedPixels<4>(layout).pack(color, 0);
        if (plane && isSemiPlanar(layout)) cell |= static_cast<uint32_t>(color.c[1]) << 8;
        for (int32_t i = 0; i < kPiece; ++i)
            std::memcpy(m_color + i * m_cell.bytes, &cell, static_cast<size_t>(m_cell.bytes));
    }

    // Has to stay ahead of m_spreadsMask, whose initializer reads it: members are initialized in
    // the order of declaration.
    const Cell m_cell;
    const int32_t m_opacity;
    const uint32_t m_colorBits;
    const bool m_hasFields, m_hasSpareByte, m_spreadsMask;
    alignas(32) uint8_t m_color[4 * kPiece];
    alignas(32) uint8_t m_partners[4 * kPiece];
    alignas(32) uint8_t m_masks[4 * kPiece];
};

}  // namespace

// A cell of chroma goes by the last of its pixels in the area.
Result MergeProcessOptimized(Stage& stage, const Band& band) {
    // Refusals come before the first write, so a band in place is still whole for mergeSlowly.
    if (!isBlendedInRows(stage.layout) || isPackedYuv(stage.layout)) return kUnsupported;
    // A colour has more than the 5 or 6 bits of a field.
    if (is565(stage.layout) && !band.picture) return kUnsupported;
    const Rect& area = band.area;
    for (int p = 0; p < stage.layout.planeCount; ++p) {
        const Cell cell = cellOf(stage.layout, p);
        if (!cell.bytes) continue;
        const auto cellBytes = static_cast<size_t>(cell.bytes);
        PlaneBlend plane(stage.layout, p, static_cast<const MergeState&>(*stage.state), band);
        const int32_t endColumn = cell.endColumn(area.right);
        const int32_t wholeCells = area.right / cell.across;
        for (int32_t row = cell.firstRow(area.top); row < cell.endRow(area.bottom); ++row) {
            const int32_t y = cell.lastY(row, area.bottom);
            const Placed* const picture = band.picture;
            const uint8_t* const partners = picture ? picture->rows[p][(y - picture->y) / cell.down] : nullptr;
            const uint8_t* const masks = band.mask ? band.mask->rows[0][y - band.mask->y] : nullptr;
            // With 61 pixels and cells of two, cells 0 to 29 go by pixels 1, 3 and so on to 59,
            // but cell 30 by pixel 60. In a picture that lies at x = 1, pixels 59 and 60 both fall
            // in cell 29, so one step for all would read cell 30.
            for (int32_t column = cell.firstColumn(area.left), end; column < endColumn; column = end) {
                // The last cell may end outside the area, and then goes by another pixel than those before it.
                end = column < wholeCells ? wholeCells : endColumn;
                if (end - column > plane.most) end = column + plane.most;
                const int32_t x = cell.lastX(column, area.right);
                const auto count = static_cast<size_t>(end - column);
                const size_t at = static_cast<size_t>(column) * cellBytes;
                uint8_t* const to = band.to[p][row] + at;
                const uint8_t* const from = band.from[p][row] + at;
                // The blend works in place, so the source has to be in the destination first.
                if (to != from) std::memmove(to, from, count * cellBytes);
                plane.blend(
                    to, partners ? partners + static_cast<size_t>((x - picture->x) / cell.across) * cellBytes : nullptr,
                    masks ? masks + (x - band.mask->x) : nullptr, count);
            }
        }
    }
    return kOk;
}

// The tables are static because the span merely points to them. The condition in kFast sees the
// layout but not the band, so the kernel itself has to refuse 565 without a picture.
std::span<const Effect> mergeEffects() {
    static constexpr FastKernel kFast[] = {{isBlendedInRows, MergeProcessOptimized}};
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
