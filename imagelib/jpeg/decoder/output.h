#pragma once

#include "imagelib/jpeg/decoder/state.h"

namespace jpeg {

// Puts the blocks of one component where they belong in the caller's plane, cut off at the picture's edges.
class BlockOutput {
public:
    BlockOutput() = default;
    BlockOutput(const JpgDecoder& decoder, int component)
        : BlockOutput(decoder, component, decoder.planes[component], decoder.pitches[component]) {}

    // The plane shows MCUs from this one on at its top left.
    void startAt(int32_t mcuColumn, int32_t mcuRow) {
        m_left = mcuColumn * m_across;
        m_top = mcuRow * m_down;
    }

    // Columns and rows count blocks of the whole component. The block is all zero afterwards.
    void write(int32_t column, int32_t row, int16_t* block, int last) const {
        uint8_t* to = address(column, row);
        if (column < m_wholeColumns && row < m_wholeRows)
            m_inverse(to, m_pitch, block, *m_dequant, last);
        else
            writeCut(to, column, row, block, last);
    }
    // 128, which is what empty blocks give.
    void writeGrey(int32_t column, int32_t row, int32_t columns = 1, int32_t rows = 1) const;
    void writeGreyMcus(int32_t column, int32_t row, int32_t count) const {
        writeGrey(column * m_across, row * m_down, count * m_across, m_down);
    }

    // A photo with two components leaves the third plane grey.
    static BlockOutput missingPlane(const JpgDecoder& decoder) {
        return BlockOutput(decoder, 1, decoder.planes[2], decoder.pitches[2]);
    }

    int across() const { return m_across; }
    int down() const { return m_down; }

private:
    BlockOutput(const JpgDecoder& decoder, int component, uint8_t* plane, ptrdiff_t pitch);

    uint8_t* address(int32_t column, int32_t row) const {
        return m_plane + (row - m_top) * m_rows * m_pitch + (column - m_left) * m_size;
    }
    void writeCut(uint8_t* to, int32_t column, int32_t row, int16_t* block, int last) const;
    void joinRows(uint8_t* samples) const;

    uint8_t* m_plane = nullptr;
    ptrdiff_t m_pitch = 0;
    InverseDct m_inverse = nullptr;
    const DequantTable* m_dequant = nullptr;
    int32_t m_size = 8, m_rows = 8;               // of a block in the output
    int32_t m_wholeColumns = 0, m_wholeRows = 0;  // blocks wholly inside the picture
    int32_t m_width = 0, m_height = 0;            // of the output
    int32_t m_left = 0, m_top = 0;
    int m_across = 1, m_down = 1;  // blocks in an MCU
};

}  // namespace jpeg
