#pragma once

#include "imagelib/effects/arm/loops.h"

namespace effects::arm {

// Sums of the square around each pixel, in two steps: one for each column goes down the picture with the square, and
// one over these columns goes along the row. The columns lie in the last table.
class WindowSums {
public:
    static constexpr Register kSum[3] = {r8, r9, r10};  // of each component

    WindowSums(Loop& loop, int32_t reach);

    // Uses r3 to r12 and lr.
    void beginRow();
    // Goes on to the next pixel. Uses r12 and lr.
    void endPixel();

private:
    enum Own { kFirst, kLast, kBefore, kSpan };
    static constexpr Register kEntering = r11;

    void measureRow();
    void sumColumns();
    void sumFirstSquare();
    void addRow(Register line, bool isLeaving);
    void addColumn(Register column, bool isLeaving);

    Loop& m_loop;
    Assembler& m_code;
    const int32_t m_reach;
    const int32_t m_step;   // bytes of a column's sums
    const int32_t m_ratio;  // of these to the bytes of a pixel
};

}  // namespace effects::arm
