#pragma once

#include "imagelib/components/block.h"
#include "imagelib/effects/pixel_rows.h"

// What effects see around a pixel.
namespace effects {

// The colours of packed pixels, whatever the layout.
inline void readColors(const PixelLayout& layout, PixelRow& row, const uint8_t* from) {
    if (hasColorRows(layout)) return splitPixels(layout, row, from);
    const auto bytes = static_cast<size_t>(layout.sampleBytes[0]);
    const PackedPixels<4> pixels(layout);
    for (int32_t i = 0; i < row.count; ++i) {
        uint32_t word = 0;
        std::memcpy(&word, from + static_cast<size_t>(i) * bytes, bytes);
        const Pixel pixel = pixels.unpack(word);
        for (int k = 0; k < 3; ++k) row.c[k][i] = static_cast<uint8_t>(pixel.c[k]);
    }
}

// Fills some planes with what change(row) makes of red, green and blue.
template <class Change>
auto readRows(const Stage& stage, const Band& band, int planes, const Change& change) {
    return [&stage, &band, planes, &change](uint8_t* const(&to)[3], int32_t x, int32_t y, int32_t count) {
        PixelRow row;
        row.x = x;
        row.y = y;
        row.count = count;
        readColors(stage.layout, row,
                   band.from[0][y] + static_cast<size_t>(x) * static_cast<size_t>(stage.layout.sampleBytes[0]));
        change(row);
        for (int k = 0; k < planes; ++k) std::copy_n(row.c[k], count, to[k]);
    };
}

// Where the columns end and are repeated. Some effects have always taken the part that they write for the picture.
enum class Edges : uint8_t { OfPicture, OfBand };

// A copy of a band and of the pixels around it, in bytes. It goes on where the picture ends, so loops over it need not
// know of edges.
class Surroundings {
public:
    // `planes` rows of bytes for each line, with `step` bytes for a pixel. fill(to, x, y, count) writes a piece of
    // them.
    template <class Fill>
    Result make(const Stage& stage, const Band& band, const Window& window, Edges edges, int planes, int32_t step,
                const Fill& fill) {
        const Rect& area = band.area;
        const bool endsWithBand = edges == Edges::OfBand;
        const int32_t top = std::max(area.top - window.above, 0), left = area.left - window.left,
                      right = area.right + window.right, first = endsWithBand ? area.left : std::max(left, 0),
                      end = endsWithBand ? area.right : std::min(right, stage.image.width);
        const int32_t bottom = std::min(area.bottom + window.below, stage.image.height);
        const size_t width = static_cast<size_t>(right - left) * static_cast<size_t>(step),
                     pitch = width * static_cast<size_t>(planes);
        if (!m_memory.reserve(pitch * static_cast<size_t>(bottom - top))) return kNoMemory;
        for (int k = 0; k < planes; ++k) {
            m_rows[k].origin = reinterpret_cast<uintptr_t>(m_memory.data()) + static_cast<size_t>(k) * width -
                               static_cast<uintptr_t>(top) * pitch -
                               static_cast<uintptr_t>(left) * static_cast<uintptr_t>(step);
            m_rows[k].pitch = static_cast<ptrdiff_t>(pitch);
            m_rows[k].last = bottom - 1;
        }
        m_step = static_cast<size_t>(step);
        for (int32_t y = top; y < bottom; ++y) {
            uint8_t* to[3] = {};
            for (int32_t x = first; x < end; x += PixelRow::kMost) {
                for (int k = 0; k < planes; ++k) to[k] = at(x, y, k);
                fill(to, x, y, std::min(end - x, PixelRow::kMost));
            }
            for (int k = 0; k < planes; ++k) {
                for (int32_t x = left; x < first; ++x) std::memcpy(at(x, y, k), at(first, y, k), m_step);
                for (int32_t x = end; x < right; ++x) std::memcpy(at(x, y, k), at(end - 1, y, k), m_step);
            }
        }
        return kOk;
    }
    // The first plane as it is.
    Result copy(const Stage& stage, const Band& band, const Window& window, Edges edges) {
        const auto bytes = static_cast<size_t>(stage.layout.sampleBytes[0]);
        return make(stage, band, window, edges, 1, stage.layout.sampleBytes[0],
                    [&](uint8_t* const(&to)[3], int32_t x, int32_t y, int32_t count) {
                        std::memcpy(to[0], band.from[0][y] + static_cast<size_t>(x) * bytes,
                                    static_cast<size_t>(count) * bytes);
                    });
    }
    // Red, green and blue.
    Result splitColors(const Stage& stage, const Band& band, const Window& window) {
        return make(stage, band, window, Edges::OfPicture, 3, 1, readRows(stage, band, 3, [](PixelRow&) {}));
    }
    // One byte for each pixel: weigh(row) leaves it in the row's first one. All but packed colours have their luma.
    template <class Weigh>
    Result weigh(const Stage& stage, const Band& band, const Window& window, Edges edges, const Weigh& weigh) {
        if (!isRgb(stage.layout)) return copy(stage, band, window, edges);
        return make(stage, band, window, edges, 1, 1, readRows(stage, band, 1, weigh));
    }

    uint8_t* at(int32_t x, int32_t y, int plane = 0) const {
        return m_rows[plane][y] + static_cast<ptrdiff_t>(x) * static_cast<ptrdiff_t>(m_step);
    }

private:
    Block m_memory;
    Rows m_rows[3];
    size_t m_step = 1;
};

}  // namespace effects
