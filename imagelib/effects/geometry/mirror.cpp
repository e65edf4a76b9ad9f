#include "imagelib/effects/geometry/geometry.h"

namespace effects {

namespace {

// The right half of a photo becomes the left one's mirror image. No window keeps a copy of the source, so this must be
// right in place as well: only pixels of the left half are read.

template <size_t Bytes>
void mirrorRow(uint8_t* to, const uint8_t* from, int32_t width, int32_t first, int32_t end) {
    for (int32_t x = first; x < end; ++x)
        std::memcpy(to + static_cast<size_t>(x) * Bytes, from + static_cast<size_t>(width - 1 - x) * Bytes, Bytes);
}

void copySamples(uint8_t* to, const uint8_t* from, int32_t first, int32_t end, size_t step) {
    if (to != from && first < end)
        std::memcpy(to + static_cast<size_t>(first) * step, from + static_cast<size_t>(first) * step,
                    static_cast<size_t>(end - first) * step);
}

void mirrorPixels(const Band& band, int32_t bytes, int32_t width) {
    const Rect& area = band.area;
    const int32_t middle = std::clamp(width / 2, area.left, area.right);
    const auto mirror = bytes == 1   ? mirrorRow<1>
                        : bytes == 2 ? mirrorRow<2>
                        : bytes == 3 ? mirrorRow<3>
                                     : mirrorRow<4>;
    for (int32_t y = area.top; y < area.bottom; ++y) {
        copySamples(band.to[0][y], band.from[0][y], area.left, middle, static_cast<size_t>(bytes));
        mirror(band.to[0][y], band.from[0][y], width, middle, area.right);
    }
}

void mirrorChroma(const Cell& cell, const Band& band, int plane, int32_t width) {
    const Rect& area = band.area;
    const int32_t begin = cell.firstColumn(area.left), end = cell.endColumn(area.right);
    int32_t middle = begin;
    while (middle < end && cell.lastX(middle, area.right) < width / 2) ++middle;
    // Samples that stand for several pixels have always been taken from one pixel further right.
    const int32_t mirrored = width - (cell.across == 1);
    const auto sourceOf = [&](int32_t column) {
        return std::min((mirrored - cell.lastX(column, area.right)) / cell.across, end - 1);
    };
    const auto step = static_cast<size_t>(cell.bytes);
    for (int32_t row = cell.firstRow(area.top); row < cell.endRow(area.bottom); ++row) {
        uint8_t* const to = band.to[plane][row];
        const uint8_t* const from = band.from[plane][row];
        for (int32_t column = begin; column < middle; ++column)
            to[static_cast<size_t>(column) * step] = from[static_cast<size_t>(column) * step];
        if (middle == end) continue;
        // The first one may come from its right neighbour, which comes from it.
        const uint8_t first = from[static_cast<size_t>(sourceOf(middle)) * step];
        for (int32_t column = end - 1; column > middle; --column)
            to[static_cast<size_t>(column) * step] = from[static_cast<size_t>(sourceOf(column)) * step];
        to[static_cast<size_t>(middle) * step] = first;
    }
}

Result mirror(Stage& stage, const Band& band) {
    const PixelLayout& layout = stage.layout;
    const int32_t width = stage.image.width;
    // Part of a photo must have the columns that its own ones mirror.
    if (band.area.right > width / 2 && width - band.area.right < band.area.left) return kBadArgument;
    mirrorPixels(band, layout.sampleBytes[0], width);
    for (int p = 1; p < layout.planeCount; ++p) mirrorChroma(cellOf(layout, 2), band, p, width);
    return kOk;
}

}  // namespace

std::span<const Effect> mirrorEffects() {
    static constexpr Effect kEffects[] = {
        {.id = kEffectMirror, .slow = mirror, .forRgb = true, .forYuv = true, .forGray = true, .keepsArea = true},
    };
    return kEffects;
}

}  // namespace effects
