#pragma once

#include <optional>

#include "imagelib/effects/pixel_rows.h"

namespace effects {

// Corrections of red, green and blue, one after the other: tables become one, but for a change of saturation between
// them.
class Corrections {
public:
    // Samples of fewer than 8 bits are cut off after each correction, as if it wrote a picture.
    void cutSamples(const PixelLayout& layout);
    // By so many percent.
    void balance(int32_t red, int32_t green, int32_t blue);
    void saturate(int32_t percent);
    void lookUp(const ChannelTables& tables);
    void lookUp(const Table& table) { lookUp({table, table, table}); }

    void operator()(PixelRow& row) const;

private:
    uint8_t m_kept[3] = {255, 255, 255};
    std::optional<ChannelTables> m_before, m_after;
    std::optional<int32_t> m_saturation;
};

// A picture as corrections would leave it. Measuring it needs no copy.
struct Photo {
    Photo(const MBITMAP& picture) : bitmap(picture) {}

    MBITMAP bitmap;
    Corrections corrections;
};

// The bits of a channel that a layout keeps.
inline uint8_t keptBits(const PixelLayout& layout, int channel) {
    return static_cast<uint8_t>(0xFF00 >> layout.componentSize[channel]);
}

}  // namespace effects
