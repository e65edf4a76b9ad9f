/*
 * Handles the blocks that cannot go straight to the caller's plane, and the grey where no block
 * was decoded. The constructor works out how large a block and the whole plane are at the
 * decoder's scale. write() sends blocks wholly inside the picture directly to the plane and the
 * others to writeCut(), which transforms into a buffer of its own and copies the part that shows.
 */
#include "imagelib/jpeg/decoder/output.h"

#include <algorithm>

namespace jpeg {

BlockOutput::BlockOutput(const JpgDecoder& decoder, int component, uint8_t* plane, ptrdiff_t pitch)
    : m_plane(plane),
      m_pitch(pitch),
      m_inverse(inverseDcts().scale[decoder.scaleAcross(component)]),
      m_dequant(&decoder.dequant[component]),
      m_size(8 >> decoder.scaleAcross(component)),
      m_rows(8 >> decoder.scaleDown(component)),
      m_across(decoder.frame().components[component].h),
      m_down(decoder.frame().components[component].v) {
    const JpgSize size = componentSize(decoder.frame(), component);
    m_width = ceilDivide(size.width, 1 << decoder.scaleAcross(component));
    m_height = ceilDivide(size.height, 1 << decoder.scaleDown(component));
    m_wholeColumns = m_width / m_size;
    // Where rows must be joined no row counts as whole, so that each block takes the way through
    // writeCut().
    m_wholeRows = m_rows == m_size ? m_height / m_size : 0;
}

void BlockOutput::writeCut(uint8_t* to, int32_t column, int32_t row, int16_t* block, int last) const {
    alignas(16) uint8_t samples[64];
    m_inverse(samples, m_size, block, *m_dequant, last);
    if (m_rows < m_size) joinRows(samples);
    // Blocks that only fill up the last MCU lie beyond the edge and give a negative width: 9
    // samples, blocks of 4 and column 3 make -3. The loop must not run then, as the cast would
    // turn it into a huge size.
    const int32_t width = std::min(m_size, m_width - column * m_size);
    const int32_t height = std::min(m_rows, m_height - row * m_rows);
    for (int32_t y = 0; y < height && width > 0; ++y)
        std::memcpy(to + y * m_pitch, samples + y * m_size, static_cast<size_t>(width));
}

// Two become one.
void BlockOutput::joinRows(uint8_t* samples) const {
    // Works in place from the top: row y is made of rows 2y and 2y + 1, which no earlier step has
    // overwritten.
    for (int32_t y = 0; y < m_rows; ++y)
        for (int32_t x = 0; x < m_size; ++x) {
            const uint8_t* const upper = samples + 2 * y * m_size + x;
            samples[y * m_size + x] = static_cast<uint8_t>((upper[0] + upper[m_size] + 1) / 2);
        }
}

void BlockOutput::writeGrey(int32_t column, int32_t row, int32_t columns, int32_t rows) const {
    const int32_t width = std::min(columns * m_size, m_width - column * m_size);
    const int32_t height = std::min(rows * m_rows, m_height - row * m_rows);
    uint8_t* to = address(column, row);
    for (int32_t y = 0; y < height && width > 0; ++y) std::memset(to + y * m_pitch, 128, static_cast<size_t>(width));
}

}  // namespace jpeg
