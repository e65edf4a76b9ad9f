#pragma once

#include "imagelib/components/block.h"
#include "imagelib/effects/pixel_rows.h"

namespace effects {

// Where columns end and are repeated. Some effects have always taken the part that they write for the whole picture.
enum class Edges : uint8_t { OfPicture, OfBand };

// A copy of a band and of the pixels in its window, in bytes. It goes on where the picture ends, so loops over it need
// not know of edges.
class Surroundings {
public:
    Surroundings(const Stage& stage, const Band& band, const Window& window, Edges edges = Edges::OfPicture);

    // The first plane as it is.
    Result copy();
    // Packed colours in three planes: red, green and blue.
    Result splitColors() {
        return split(3, [](PixelRow&) {});
    }
    // One byte for each pixel: weigh(row) leaves it in the row's first channel. All but packed colours have their luma.
    template <class Weigh>
    Result weigh(const Weigh& weigh) {
        return isRgb(m_layout) ? split(1, weigh) : copy();
    }

    uint8_t* at(int32_t x, int32_t y, int plane = 0) const {
        return m_rows[plane][y] + static_cast<ptrdiff_t>(x) * static_cast<ptrdiff_t>(m_step);
    }

private:
    Result reserve(int planes, int32_t step);
    void repeatEdges(int32_t y);

    template <class Change>
    Result split(int planes, const Change& change) {
        ZEL_TRY(reserve(planes, 1));
        PixelRow row;
        for (row.y = m_there.top; row.y < m_there.bottom; ++row.y) {
            for (row.x = m_there.left; row.x < m_there.right; row.x += row.count) {
                row.count = std::min(m_there.right - row.x, PixelRow::kMost);
                readColors(m_layout, row, m_from[row.y]);
                change(row);
                for (int k = 0; k < planes; ++k) std::copy_n(row.c[k], row.count, at(row.x, row.y, k));
            }
            repeatEdges(row.y);
        }
        return kOk;
    }

    const PixelLayout& m_layout;
    const Rows& m_from;
    int32_t m_left, m_right;  // of all columns
    Rect m_there;             // what the picture has of them
    Block m_memory;
    Rows m_rows[3];
    int m_planes = 0;
    size_t m_step = 1;
};

// The brightness that most effects go by, for `weigh`.
void weighParts(PixelRow& row);

}  // namespace effects
