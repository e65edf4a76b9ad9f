/*
 * Serves coefficients of any MCU rectangle from a window that holds some columns over the full
 * height of the photo. read copies column by column and calls fill when a column lies outside the
 * window, which costs a pass over all MCU rows, so neighbouring columns should be asked for one
 * after the other.
 */
#include "imagelib/jpeg/editor/columns.h"

#include <algorithm>
#include <cstring>

#include "imagelib/jpeg/decoder/frame.h"

namespace jpeg {

namespace {

constexpr int64_t kWindowBytes = 32 << 20;

int64_t mcuBytes(const Frame& frame) { return int64_t{frame.mcuBlocks} * 64 * 2; }

}  // namespace

JpgResult ColumnReader::fill(JpgDecoderHandle decoder, int32_t column) {
    const Frame& frame = frameOf(*decoder);
    const int64_t columnBytes = mcuBytes(frame) * frame.mcuRows;
    // At least one column, even if it alone is larger than the window should be.
    const auto columns = static_cast<int32_t>(std::clamp<int64_t>(kWindowBytes / columnBytes, 1, frame.mcusPerRow));
    // Windows lie side by side: it doesn't matter in which direction somebody goes.
    m_left = column / columns * columns;
    // Stays 0 if anything fails below, so that read never takes a half-filled window for a good
    // one.
    m_columns = 0;
    if (!m_window.reserve(static_cast<size_t>(columnBytes * columns))) return kJpgNoMemory;
    const int32_t count = std::min(columns, frame.mcusPerRow - m_left);
    uint8_t* plane = m_window.data();
    int32_t pitch = count * frame.mcuBlocks * 64;
    JpgPlaneSet set = {&plane, &pitch};
    // The pitch counts coefficients of two bytes, the plane moves in bytes.
    for (int32_t row = 0; row < frame.mcuRows; ++row, plane += ptrdiff_t{2} * pitch) {
        JpgMcuRequest request = {kJpgMcuCoefficients, count, m_left, row, {&set}};
        if (const JpgResult result = zjlJpgDecoderReadMCUs(decoder, &request); result != kJpgOk) return result;
    }
    m_columns = count;
    return kJpgOk;
}

JpgResult ColumnReader::read(JpgDecoderHandle decoder, int32_t column, int32_t row, int32_t columns, int32_t rows,
                             uint8_t* to, int32_t pitch) {
    const auto size = static_cast<ptrdiff_t>(mcuBytes(frameOf(*decoder)));
    for (int32_t x = column; x < column + columns; ++x, to += size) {
        if (x < m_left || x >= m_left + m_columns)
            if (const JpgResult result = fill(decoder, x); result != kJpgOk) return result;
        // Rows in the window are m_columns MCUs apart, which is less than a full window at the
        // right edge.
        const uint8_t* from = m_window.data() + (ptrdiff_t{row} * m_columns + x - m_left) * size;
        for (int32_t y = 0; y < rows; ++y)
            std::memcpy(to + ptrdiff_t{pitch} * y, from + size * m_columns * y, static_cast<size_t>(size));
    }
    return kJpgOk;
}

}  // namespace jpeg
