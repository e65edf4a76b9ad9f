#pragma once

#include "imagelib/components/block.h"
#include "imagelib/effects/effect.h"

namespace effects {

// Rows of a picture as bytes that lie side by side for each pixel, whatever the layout: three or four of packed
// colours, or one of grey and luma. Nothing is copied where the picture has them so.
class ColorRows {
public:
    static int32_t channelsOf(const PixelLayout& layout);

    ColorRows(const PixelLayout& layout, const Rows& rows) : m_layout(layout), m_rows(rows) {}
    // Rows begin and end with these columns.
    Result begin(int32_t first, int32_t end);
    // Lasts until the next one.
    const uint8_t* operator()(int32_t row) const;

private:
    const PixelLayout& m_layout;
    const Rows& m_rows;
    int32_t m_first = 0, m_end = 0;
    Block m_unpacked;
};
// Where red, green and blue lie in them.
std::array<size_t, 3> colorPlaces(const PixelLayout& layout);
// The way back, for the pixels from `left` on. Alpha is that of `from`.
void writeColors(const PixelLayout& layout, uint8_t* to, const uint8_t* from, const uint8_t* colors, int32_t left,
                 int32_t right);

// U and V of each pixel, side by side, by the pixel's own row.
class ChromaRows {
public:
    ChromaRows(const PixelLayout& layout, const Rows& u, const Rows& v) : m_cell(cellOf(layout, 2)), m_u(u), m_v(v) {}
    Result begin(int32_t first, int32_t end);
    const uint8_t* operator()(int32_t row) const;

private:
    Cell m_cell;
    const Rows &m_u, &m_v;
    int32_t m_first = 0, m_end = 0;
    Block m_pairs;
};

}  // namespace effects
