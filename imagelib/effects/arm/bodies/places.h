#pragma once

#include <bit>

#include "imagelib/effects/arm/loops.h"

namespace effects::arm {

inline int log2Of(int32_t count) { return std::bit_width(static_cast<uint32_t>(count)) - 1; }

// Finds samples anywhere in the picture, as far as the effect's window reaches.
class Places {
public:
    explicit Places(Loop& loop)
        : m_loop(loop), m_code(loop.code), m_cell(cellOf(loop.stage.layout, loop.plane)), m_image(loop.stage.image) {}

    // With the row's Line at lr. Uses r3 and r4.
    void beginRow();
    // Beyond the picture lies its edge.
    void limitColumn(Register x, Register scratch) { limit(x, m_image.width, scratch); }
    void limitRow(Register y, Register scratch) { limit(y, m_image.height, scratch); }
    // to = the address of the sample for the picture's pixel at x, y
    void find(Register to, Register x, Register y, Register scratch) {
        findRow(to, y, scratch);
        findInRow(to, to, x, scratch);
    }
    // The same in two steps: first the picture's first column in that row.
    void findRow(Register to, Register y, Register scratch);
    void findInRow(Register to, Register row, Register x, Register scratch);
    // The sample there becomes the next one, with its alpha. Uses r4.
    void copy(Register from, Register scratch);
    // r4 becomes the next byte of the sample, which may be all of it.
    void writeByte();

    static constexpr int kOwn = 2;  // the first word on the stack that is the body's

private:
    static constexpr int kLines = 0, kBefore = 1;

    void limit(Register place, int32_t size, Register scratch);

    Loop& m_loop;
    Assembler& m_code;
    const Cell m_cell;
    const Size m_image;
};

}  // namespace effects::arm
