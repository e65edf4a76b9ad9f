/*
 * Keeps running sums of the square around each pixel and turns them into byte means. BoxSums holds
 * a 32-bit sum for each column and channel: row() adds the entering row, lets slide() run along
 * these columns and then takes the leaving row off, so that the next row needs one addition.
 * begin() has to come before row(), as it picks the columns and reserves the memory. BoxMeans
 * passes each row of sums to a divide() that is chosen by the side of the square.
 */
#include "imagelib/effects/neighbour/box_sums.h"

#include "imagelib/effects/neighbour/byte_division.h"
#include "imagelib/pixels/wide_registers.h"

namespace effects {

namespace {

ZEL_WIDE void add(uint32_t* __restrict columns, const uint8_t* __restrict samples, size_t count) {
    for (size_t i = 0; i < count; ++i) columns[i] += samples[i];
}
ZEL_WIDE void subtract(uint32_t* __restrict columns, const uint8_t* __restrict samples, size_t count) {
    for (size_t i = 0; i < count; ++i) columns[i] -= samples[i];
}

// The result needs its bound because the factor may have been rounded up. Side 49 has the factor
// 21, so a white square with the sum 612255 becomes 12556 and then 257, which would wrap to 1 as a
// byte.
ZEL_WIDE void divideTwice(const uint32_t* __restrict sums, size_t count, uint32_t factor, uint8_t* __restrict means) {
    for (size_t i = 0; i < count; ++i) {
        const uint32_t mean = (factor * ((factor * sums[i]) >> 10)) >> 10;
        means[i] = static_cast<uint8_t>(mean > 255 ? 255 : mean);
    }
}

ZEL_WIDE void divideByArea(const uint32_t* __restrict sums, size_t count, uint32_t area, uint8_t* __restrict means) {
    const ByteDivision division(area);
    for (size_t i = 0; i < count; ++i) means[i] = division(sums[i] + area / 2);
}

}  // namespace

Result BoxSums::begin(const Rect& area) {
    // For the same columns m_next is kept, so row() can go on from the sums of the area above.
    if (area.left == m_left && area.right == m_right && m_memory) return kOk;
    restart();
    m_left = area.left;
    m_right = area.right;
    m_first = std::max(area.left - m_reach, 0);
    m_end = static_cast<int32_t>(std::min<int64_t>(int64_t{area.right} + m_reach, m_image.width));
    // Finished sums lie first in the block and the column sums behind them. The first part has
    // room for 64-bit sums, so columns() starts at the same place for both types.
    m_sumsSize = static_cast<size_t>(m_right - m_left) * static_cast<size_t>(m_channels) * sizeof(uint64_t);
    return m_memory.reserve(m_sumsSize + columnCount() * sizeof(uint32_t)) ? kOk : kNoMemory;
}

void BoxSums::addRow(const uint8_t* samples, uint32_t times) {
    if (times == 1) return add(columns(), samples, columnCount());
    for (size_t i = 0; i < columnCount(); ++i) columns()[i] += samples[i] * times;
}
void BoxSums::removeRow(const uint8_t* samples) { subtract(columns(), samples, columnCount()); }

void BoxSums::sumColumns(uint32_t* sums) const {
    // The channel count picks the entry, so it has to be from 1 to 4.
    constexpr decltype(&BoxSums::slide<1, uint32_t>) kSlides[] = {
        &BoxSums::slide<1, uint32_t>, &BoxSums::slide<2, uint32_t>, &BoxSums::slide<3, uint32_t>,
        &BoxSums::slide<4, uint32_t>};
    (this->*kSlides[m_channels - 1])(sums);
}
void BoxSums::sumColumns(uint64_t* sums) const {
    constexpr decltype(&BoxSums::slide<1, uint64_t>) kSlides[] = {
        &BoxSums::slide<1, uint64_t>, &BoxSums::slide<2, uint64_t>, &BoxSums::slide<3, uint64_t>,
        &BoxSums::slide<4, uint64_t>};
    (this->*kSlides[m_channels - 1])(sums);
}

template <size_t kChannels, class Sum>
void BoxSums::slide(Sum* __restrict sums) const {
    const auto at = [&](int64_t column) {
        return columns() + static_cast<size_t>(std::clamp<int64_t>(column, m_first, m_end - 1) - m_first) * kChannels;
    };
    Sum sum[kChannels] = {};
    const auto addColumn = [&](int64_t column, int64_t times) {
        for (size_t k = 0; k < kChannels; ++k) sum[k] += static_cast<Sum>(times) * at(column)[k];
    };
    // The first square is added up in full. With left 0 and reach 2 it takes columns 0 to 2 once
    // and column 0 twice more for those beyond the edge, five in all.
    const int64_t before = int64_t{m_left} - m_reach, behind = int64_t{m_left} + m_reach, last = m_image.width - 1;
    for (int64_t x = std::max<int64_t>(before, 0); x <= std::min(behind, last); ++x) addColumn(x, 1);
    addColumn(0, -std::min<int64_t>(before, 0));
    addColumn(last, std::max<int64_t>(behind - last, 0));

    const uint32_t *entering = at(behind + 1), *leaving = at(before);
    const uint32_t* const end = at(last);
    for (int32_t x = m_left; x < m_right; ++x) {
        for (size_t k = 0; k < kChannels; ++k) {
            sums[k] = sum[k];
            // This difference may wrap below zero, but unsigned arithmetic brings the sum out
            // right.
            sum[k] += static_cast<Sum>(entering[k]) - leaving[k];
        }
        sums += kChannels;
        if (entering < end) entering += kChannels;
        // With reach 2, column 0 leaves at x = 0, 1 and 2, as it also stands for columns -2 and
        // -1.
        if (x >= m_reach) leaving += kChannels;
    }
}

void BoxMeans::create(const Size& image, int32_t reach, int32_t channels) {
    m_side = 2 * reach + 1;
    m_channels = channels;
    m_sums.create(image, reach, channels);
}

Result BoxMeans::begin(const Rect& area) {
    m_count = static_cast<size_t>(area.right - area.left) * static_cast<size_t>(m_channels);
    ZEL_TRY(m_sums.begin(area));
    return m_means.reserve(m_count) ? kOk : kNoMemory;
}

void BoxMeans::divide(const uint32_t* sums) {
    const auto side = static_cast<uint32_t>(m_side);
    if (m_side <= kMostForTwoFactors)
        divideTwice(sums, m_count, factorFor(m_side), m_means.data());
    else
        divideByArea(sums, m_count, side * side, m_means.data());
}

void BoxMeans::divide(const uint64_t* sums) {
    const uint64_t area = static_cast<uint64_t>(m_side) * static_cast<uint64_t>(m_side);
    for (size_t i = 0; i < m_count; ++i) m_means.data()[i] = static_cast<uint8_t>((sums[i] + area / 2) / area);
}

}  // namespace effects
