#pragma once

#include "imagelib/components/block.h"
#include "imagelib/effects/effect.h"

// Sums and means of the square around each pixel. The cost does not grow with its size: a sum for each column goes down
// the picture with the square, and one over these columns goes along the row.
namespace effects {

// Beyond the picture its edge is repeated. Several samples can lie side by side in each pixel.
class BoxSums {
public:
    // The square reaches `reach` pixels to each side.
    void create(const Size& image, int32_t reach, int32_t channels) {
        m_image = image;
        m_reach = reach;
        m_channels = channels;
        restart();
    }
    void restart() { m_next = -1; }

    // Gets ready for the rows of an area, top down. The sums go on if the last area ended just above.
    Result begin(const Rect& area);
    // Rows of samples have to begin and end with these columns.
    int32_t firstColumn() const { return m_first; }
    int32_t endColumn() const { return m_end; }

    // Sums around each pixel of the next row in the area. `samples(row)` gives the rows that it needs, which are
    // nowhere further away than the square reaches.
    template <class Sum = uint32_t, class Samples>
    const Sum* row(int32_t y, const Samples& samples) {
        if (y != m_next) {
            std::fill_n(columns(), columnCount(), 0u);
            const int64_t above = int64_t{y} - m_reach, below = int64_t{y} + m_reach - 1, last = m_image.height - 1;
            const int64_t first = std::max<int64_t>(above, 0), end = std::min(below, last) + 1;
            for (int64_t i = first; i < end; ++i) {
                const int64_t repeats =
                    (i == 0 ? -std::min<int64_t>(above, 0) : 0) + (i == last ? std::max<int64_t>(below - last, 0) : 0);
                addRow(samples(static_cast<int32_t>(i)), static_cast<uint32_t>(repeats + 1));
            }
        }
        m_next = y + 1;
        addRow(samples(static_cast<int32_t>(std::min<int64_t>(int64_t{y} + m_reach, m_image.height - 1))), 1);
        Sum* const sums = reinterpret_cast<Sum*>(m_memory.data());
        sumColumns(sums);
        removeRow(samples(std::max(y - m_reach, 0)));
        return sums;
    }

private:
    size_t columnCount() const { return static_cast<size_t>(m_end - m_first) * static_cast<size_t>(m_channels); }
    uint32_t* columns() const { return reinterpret_cast<uint32_t*>(m_memory.data() + m_sumsSize); }
    void addRow(const uint8_t* samples, uint32_t times);
    void removeRow(const uint8_t* samples);
    void sumColumns(uint32_t* sums) const;
    void sumColumns(uint64_t* sums) const;
    template <size_t kChannels, class Sum>
    void slide(Sum* sums) const;

    Size m_image = {};
    int32_t m_reach = 0, m_channels = 1;
    int32_t m_left = 0, m_right = 0;  // of the area
    int32_t m_first = 0, m_end = 0;   // with what the square reaches
    int32_t m_next = -1;              // the columns lack only the last row of its squares
    Block m_memory;
    size_t m_sumsSize = 0;
};

// Means of the square, as bytes. Small ones are rounded as pictures have always shown them, up to 5 levels off.
class BoxMeans {
public:
    void create(const Size& image, int32_t reach, int32_t channels);
    void restart() { m_sums.restart(); }
    Result begin(const Rect& area);
    // Small squares are divided by their side twice: each time (factor * sum) >> 10.
    static constexpr int32_t kMostForTwoFactors = 51;
    static uint32_t factorFor(int32_t side) {
        return static_cast<uint32_t>(double{1024.0f / static_cast<float>(side)} + 0.5);
    }
    // Larger ones have an area of 2^23 and more, which is too much for ByteDivision.
    static constexpr int32_t kMostFor32Bits = 2895;
    int32_t firstColumn() const { return m_sums.firstColumn(); }
    int32_t endColumn() const { return m_sums.endColumn(); }

    template <class Samples>
    const uint8_t* row(int32_t y, const Samples& samples) {
        if (m_side <= kMostFor32Bits)
            divide(m_sums.row(y, samples));
        else
            divide(m_sums.row<uint64_t>(y, samples));
        return m_means.data();
    }

private:
    void divide(const uint32_t* sums);
    void divide(const uint64_t* sums);

    BoxSums m_sums;
    Block m_means;
    int32_t m_side = 1, m_channels = 1;
    size_t m_count = 0;
};

}  // namespace effects
