#pragma once

#include "imagelib/components/block.h"
#include "imagelib/effects/effect.h"

namespace effects {

// Means of the square around each pixel that count near pixels more, first along the rows and then down the columns.
// Beyond the picture its edge is repeated.
class WeightedMeans {
public:
    static constexpr int32_t kMostReach = 124;

    // Several rows of pixels may share one row of samples.
    void create(const Size& image, int32_t reach, int32_t channels, int32_t rowsPerLine);
    void restart();
    Result begin(const Rect& area);
    // Rows of samples have to begin and end with these columns.
    int32_t firstColumn() const { return m_first; }
    int32_t endColumn() const { return m_end; }

    // Means around each pixel of a row. Where zones.isSharp(x, row), pixels are not mixed with those beside them.
    template <class Samples, class Zones>
    const uint8_t* row(int32_t y, const Samples& samples, const Zones& zones) {
        const uint8_t* near[kMostSide];
        for (int32_t i = 0; i < m_side; ++i) {
            const int32_t row = std::clamp(y - m_side / 2 + i, 0, m_image.height - 1), line = row / m_rowsPerLine;
            const int32_t slot = line % m_side;
            uint8_t* const mixed = m_lines + static_cast<size_t>(slot) * m_count;
            near[i] = mixed;
            if (m_numbers[slot] == line) continue;
            m_numbers[slot] = line;
            const int32_t first = line * m_rowsPerLine;
            const uint8_t* const from = samples(first);
            mixAlong(from, mixed);
            const auto channels = static_cast<size_t>(m_channels);
            for (int32_t x = m_left; x < m_right; ++x)
                if (zones.isSharp(x, first))
                    std::copy_n(from + static_cast<size_t>(x - m_first) * channels, channels,
                                mixed + static_cast<size_t>(x - m_left) * channels);
        }
        mix(near, m_means);
        return m_means;
    }

private:
    static constexpr int32_t kMostSide = 2 * kMostReach + 1;

    void mixAlong(const uint8_t* from, uint8_t* to);
    // Of samples that lie at the same place in each row.
    void mix(const uint8_t* const* rows, uint8_t* to) const;

    Size m_image = {};
    int32_t m_side = 1, m_channels = 1, m_rowsPerLine = 1;
    int32_t m_left = 0, m_right = 0, m_first = 0, m_end = 0;
    size_t m_count = 0;
    uint32_t m_weights[kMostSide], m_total = 0;

    Block m_memory;
    uint8_t *m_lines = nullptr, *m_padded = nullptr, *m_means = nullptr;
    int32_t m_numbers[kMostSide];  // of the lines that are mixed already
};

}  // namespace effects
