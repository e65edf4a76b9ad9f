/*
 * Copies a band and its window into memory of its own, so that filters can read beyond the
 * picture's edges without tests. The constructor works out which columns are wanted and which
 * exist. copy, or split in the header, then reserves memory, fills the existing part of each row
 * and repeats its outer pixels sideways.
 */
#include "imagelib/effects/neighbour/surroundings.h"

#include "imagelib/effects/colour/luma.h"
#include "imagelib/pixels/wide_registers.h"

namespace effects {

// With a band from column 0 and a window of 3, m_left is -3 and m_there.left is 0. Edges::OfBand
// narrows the columns only; rows above and below the band are still real ones.
Surroundings::Surroundings(const Stage& stage, const Band& band, const Window& window, Edges edges)
    : m_layout(stage.layout),
      m_from(band.from[0]),
      m_left(band.area.left - window.left),
      m_right(band.area.right + window.right),
      m_there{std::max(m_left, 0), std::max(band.area.top - window.above, 0), std::min(m_right, stage.image.width),
              std::min(band.area.bottom + window.below, stage.image.height)} {
    if (edges == Edges::OfPicture) return;
    m_there.left = band.area.left;
    m_there.right = band.area.right;
}

Result Surroundings::copy() {
    ZEL_TRY(reserve(1, m_layout.sampleBytes[0]));
    for (int32_t y = m_there.top; y < m_there.bottom; ++y) {
        std::memcpy(at(m_there.left, y), m_from[y] + static_cast<size_t>(m_there.left) * m_step,
                    static_cast<size_t>(m_there.right - m_there.left) * m_step);
        repeatEdges(y);
    }
    return kOk;
}

Result Surroundings::reserve(int planes, int32_t step) {
    m_planes = planes;
    m_step = static_cast<size_t>(step);
    // The planes alternate line by line, so one pitch holds the same row of all planes.
    const size_t width = static_cast<size_t>(m_right - m_left) * m_step, pitch = width * static_cast<size_t>(planes);
    if (!m_memory.reserve(pitch * static_cast<size_t>(m_there.bottom - m_there.top))) return kNoMemory;
    for (int k = 0; k < planes; ++k) {
        // The origin is where column 0 of row 0 would lie, often outside the block. It is reckoned
        // in unsigned integers because such a pointer would be undefined, and a negative m_left
        // wraps round correctly.
        m_rows[k].origin = reinterpret_cast<uintptr_t>(m_memory.data()) + static_cast<size_t>(k) * width -
                           static_cast<uintptr_t>(m_there.top) * pitch - static_cast<uintptr_t>(m_left) * m_step;
        m_rows[k].pitch = static_cast<ptrdiff_t>(pitch);
        m_rows[k].first = m_there.top;
        m_rows[k].last = m_there.bottom - 1;
    }
    return kOk;
}

// The row's real pixels must be in place first, as the outermost of them are what is copied.
void Surroundings::repeatEdges(int32_t y) {
    for (int k = 0; k < m_planes; ++k) {
        for (int32_t x = m_left; x < m_there.left; ++x) std::memcpy(at(x, y, k), at(m_there.left, y, k), m_step);
        for (int32_t x = m_there.right; x < m_right; ++x) std::memcpy(at(x, y, k), at(m_there.right - 1, y, k), m_step);
    }
}

ZEL_WIDE void weighParts(PixelRow& row) {
    // All channels of a pixel are read before its first is overwritten, and split then keeps that
    // one.
    for (int32_t i = 0; i < row.count; ++i) row.c[0][i] = static_cast<uint8_t>(lumaOfParts(row.at(i)));
}

}  // namespace effects
