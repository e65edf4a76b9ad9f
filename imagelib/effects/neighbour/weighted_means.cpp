/*
 * Blurs a picture in two passes with one set of weights. mixAlong() mixes each line with its
 * pixels to the left and right, and row() then mixes those lines downwards, both through mix().
 * create() has to come first, then begin() for the columns, since it lays out the buffers that
 * both passes write to. Mixed lines stay in a ring of m_side slots, and m_numbers tells which line
 * each slot holds, so lines are reused from one row to the next.
 */
#include "imagelib/effects/neighbour/weighted_means.h"

#include <cstring>

#include "imagelib/effects/neighbour/byte_division.h"
#include "imagelib/pixels/wide_registers.h"

namespace effects {

namespace {

constexpr size_t kPiece = 512;  // sums that stay in the nearest cache

ZEL_WIDE void mixPiece(const uint8_t* const* rows, size_t from, size_t count, const uint32_t* weights, int32_t side,
                       uint32_t total, uint8_t* __restrict to) {
    uint32_t sums[kPiece] = {};
    for (int32_t j = 0; j < side;) {
        // Neighbours often weigh the same, and are multiplied together.
        const uint32_t weight = weights[j];
        // Sixteen bits are enough even if all rows weigh the same: 249 rows of 255 add up to
        // 63495.
        uint16_t same[kPiece] = {};
        for (; j < side && weights[j] == weight; ++j) {
            const uint8_t* const row = rows[j] + from;
            for (size_t i = 0; i < count; ++i) same[i] = static_cast<uint16_t>(same[i] + row[i]);
        }
        for (size_t i = 0; i < count; ++i) sums[i] += weight * same[i];
    }
    const ByteDivision division(total);
    for (size_t i = 0; i < count; ++i) to[i] = division(sums[i]);
}

void mixLargest(const uint8_t* const* rows, size_t from, size_t count, const uint32_t* weights, int32_t side,
                uint32_t total, uint8_t* to) {
    uint64_t sums[kPiece] = {};
    for (int32_t j = 0; j < side; ++j)
        for (size_t i = 0; i < count; ++i) sums[i] += uint64_t{weights[j]} * rows[j][from + i];
    for (size_t i = 0; i < count; ++i) to[i] = static_cast<uint8_t>(sums[i] / total);
}

}  // namespace

// Weights double every few pixels.
void WeightedMeans::create(const Size& image, int32_t reach, int32_t channels, int32_t rowsPerLine) {
    m_image = image;
    m_side = 2 * reach + 1;
    m_channels = channels;
    m_rowsPerLine = rowsPerLine;
    const int32_t step = reach <= 4 ? 2 : reach <= 12 ? 3 : reach <= 16 ? 4 : 5;
    m_total = 0;
    // Reach 4 has step 2 and gives 1 1 2 2 4 2 2 1 1, with a total of 16. Reach must not exceed
    // kMostReach, or m_weights is too short.
    for (int32_t j = 0; j < m_side; ++j) m_total += m_weights[j] = 1u << ((reach - std::abs(j - reach)) / step);
    restart();
}

// No line has the number -1, so each slot is mixed anew. Needed when the samples change but the
// columns do not, as begin() then keeps the old lines.
void WeightedMeans::restart() { std::fill_n(m_numbers, m_side, -1); }

Result WeightedMeans::begin(const Rect& area) {
    if (area.left == m_left && area.right == m_right && m_memory) return kOk;
    restart();
    const int32_t reach = m_side / 2;
    const auto channels = static_cast<size_t>(m_channels);
    m_left = area.left;
    m_right = area.right;
    m_first = std::max(area.left - reach, 0);
    m_end = static_cast<int32_t>(std::min<int64_t>(int64_t{area.right} + reach, m_image.width));
    m_count = static_cast<size_t>(m_right - m_left) * channels;
    const size_t linesSize = static_cast<size_t>(m_side) * m_count;
    const size_t paddedSize = m_count + 2 * static_cast<size_t>(reach) * channels;
    if (!m_memory.reserve(linesSize + paddedSize + m_count)) return kNoMemory;
    m_lines = m_memory.data();
    m_padded = m_lines + linesSize;
    m_means = m_padded + paddedSize;
    return kOk;
}

void WeightedMeans::mixAlong(const uint8_t* from, uint8_t* to) {
    const auto channels = static_cast<size_t>(m_channels);
    const int32_t reach = m_side / 2;
    uint8_t* next = m_padded;
    const auto append = [&](int32_t first, int32_t end) {
        const size_t size = static_cast<size_t>(end - first) * channels;
        std::memcpy(next, from + static_cast<size_t>(first - m_first) * channels, size);
        next += size;
    };
    for (int32_t x = m_left - reach; x < m_first; ++x) append(0, 1);
    append(m_first, m_end);
    for (int64_t x = m_end; x < int64_t{m_right} + reach; ++x) append(m_end - 1, m_end);
    const uint8_t* beside[kMostSide];
    // Each pointer starts one pixel later, so mix() works along the row. With reach 1 and 3
    // channels, byte 0 of the result mixes bytes 0, 3 and 6 of the padded row.
    for (int32_t j = 0; j < m_side; ++j) beside[j] = m_padded + static_cast<size_t>(j) * channels;
    mix(beside, to);
}

void WeightedMeans::mix(const uint8_t* const* rows, uint8_t* to) const {
    // Below this total, 255 times the total stays under 2^31 and fits 32-bit sums. Reach 124 has a
    // total near 19 * 2^24, which needs 64 bits.
    constexpr uint32_t kMostFor32Bits = 1 << 23;
    for (size_t i = 0; i < m_count; i += kPiece)
        (m_total < kMostFor32Bits ? mixPiece : mixLargest)(rows, i, std::min(kPiece, m_count - i), m_weights, m_side,
                                                           m_total, to + i);
}

}  // namespace effects
