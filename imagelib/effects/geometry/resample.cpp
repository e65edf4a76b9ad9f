/*
 * Copies pixels from the places that an effect has found for a run of one line. Origins::limit()
 * must come first, since movePixels() and moveChroma() use the places as they are. movePixels()
 * handles the first plane, and moveChroma() then fetches chroma for the same run.
 */
#include "imagelib/effects/geometry/resample.h"

#include "imagelib/pixels/wide_registers.h"

namespace effects {

namespace {

ZEL_WIDE void limitTo(int32_t size, int32_t* places, int32_t count) {
    for (int32_t i = 0; i < count; ++i) {
        const int32_t place = places[i] > 0 ? places[i] : 0;
        places[i] = place < size ? place : size - 1;
    }
}

template <size_t Bytes>
void move(const Band& band, const Origins& origins) {
    const Rows from = band.from[0];
    uint8_t* const to = band.to[0][origins.y] + static_cast<size_t>(origins.x) * Bytes;
    for (size_t i = 0; i < static_cast<size_t>(origins.count); ++i)
        std::memcpy(to + i * Bytes, from[origins.fromY[i]] + static_cast<size_t>(origins.fromX[i]) * Bytes, Bytes);
}

}  // namespace

void Origins::limit(const Size& image) {
    limitTo(image.width, fromX, count);
    limitTo(image.height, fromY, count);
}

void movePixels(const PixelLayout& layout, const Band& band, const Origins& origins) {
    // The pixel size becomes a template argument, so that each copy has a fixed length.
    switch (cellOf(layout, 0).bytes) {
        case 1:
            return move<1>(band, origins);
        case 2:
            return move<2>(band, origins);
        case 3:
            return move<3>(band, origins);
        default:
            return move<4>(band, origins);
    }
}

void moveChroma(const PixelLayout& layout, const Band& band, const Origins& origins, Decides decides) {
    const Cell cell = cellOf(layout, 2);
    const int32_t line = cell.firstRow(origins.y), end = origins.x + origins.count;
    const int32_t decidingLine =
        decides == Decides::First ? std::max(line * cell.down, band.call.top) : cell.lastY(line, band.area.bottom);
    if (origins.y != decidingLine) return;
    uint8_t *const toU = band.to[1][line], *const toV = band.to[2][line];
    for (int32_t column = cell.firstColumn(origins.x); column < cell.endColumn(end); ++column) {
        // Both choices stay within the run, as x - origins.x is an index into its places.
        const int32_t x =
            decides == Decides::First ? std::max(column * cell.across, origins.x) : cell.lastX(column, end);
        const int32_t row = cell.firstRow(origins.fromY[x - origins.x]);
        const auto to = static_cast<size_t>(column) * static_cast<size_t>(cell.bytes),
                   from = static_cast<size_t>(cell.firstColumn(origins.fromX[x - origins.x])) *
                          static_cast<size_t>(cell.bytes);
        toU[to] = band.from[1][row][from];
        toV[to] = band.from[2][row][from];
    }
}

}  // namespace effects
