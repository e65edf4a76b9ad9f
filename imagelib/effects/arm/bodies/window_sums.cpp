/*
 * Generates code that keeps the sum of the square around each pixel up to date instead of adding
 * it up anew. beginRow measures which part of the rows the squares cover, brings the column sums
 * in the last table to this row, and adds up the first square from them. After each pixel,
 * endPixel adds the column that enters the square and subtracts the one that leaves. The parts
 * hand over through words on the stack: kBefore and kSpan from measureRow, kFirst and kLast from
 * sumFirstSquare.
 */
#include "imagelib/effects/arm/bodies/window_sums.h"

namespace effects::arm {

// The ratio turns a distance in pixels' bytes into one in the table. It has to be whole: three
// components make a step of 12, which is 4 times a pixel of 3 bytes or 6 times one of 2.
WindowSums::WindowSums(Loop& loop, int32_t reach)
    : m_loop(loop),
      m_code(loop.code),
      m_reach(reach),
      m_step(4 * loop.pixels.count()),
      m_ratio(m_step / loop.pixels.bytes()) {}

// How many bytes of a row the squares cover before its first pixel, and in all. They end with the picture.
void WindowSums::measureRow() {
    constexpr Register kX = r3, kBytes = r7, kBehind = r5, kMost = r6;
    const int32_t bytes = m_loop.pixels.bytes();
    m_loop.loadColumn(kX);
    m_code.setConstant(kBytes, bytes);
    m_code.setConstant(r4, m_loop.stage.image.width);
    m_code.sub(r4, r4, kX);
    m_code.mul(kBehind, r4, kBytes);
    m_code.sub(kMost, kEnd, kTo);
    m_code.addConstant(kMost, kMost, m_reach * bytes);
    // Takes the nearer of the picture's end and the rectangle's end plus the reach. For a
    // rectangle of 10 columns at x = 2, a width of 100, a reach of 5 and 3 bytes, this is 45 of
    // 294; with 2 columns before it, the span is 51 bytes.
    m_code.limitFromAbove(kBehind, kMost);
    m_code.setConstant(r4, m_reach);
    m_code.limitFromAbove(kX, r4);
    m_code.mul(r4, kX, kBytes);
    m_code.str(r4, sp, ownWord(kBefore));
    m_code.add(r4, r4, kBehind);
    m_code.str(r4, sp, ownWord(kSpan));
}

void WindowSums::addRow(Register line, bool isLeaving) {
    constexpr Register kPixel = r7, kPixelsEnd = r8, kColumn = r9, kScratch = r10, kWord = r12;
    Pixels& pixels = m_loop.pixels;
    m_code.ldr(kPixel, line, offsetof(Line, from));
    m_code.ldr(kScratch, sp, ownWord(kBefore));
    m_code.sub(kPixel, kPixel, kScratch);
    m_code.ldr(kPixelsEnd, sp, ownWord(kSpan));
    m_code.add(kPixelsEnd, kPixelsEnd, kPixel);
    m_loop.loadTable(kColumn, kRoomTable);
    const uint32_t next = m_code.here();
    pixels.readAt(kPixel, kComponent, kWord);
    for (int k = 0; k < pixels.count(); ++k) {
        m_code.ldr(kScratch, kColumn);
        if (isLeaving)
            m_code.sub(kScratch, kScratch, kComponent[k]);
        else
            m_code.add(kScratch, kScratch, kComponent[k]);
        m_code.str(kScratch, kColumn, Then{4});
    }
    // The test comes last and looks for equality, so the span must be a whole number of pixels and
    // not 0.
    m_code.cmp(kPixel, kPixelsEnd);
    m_code.when(Condition::NotEqual).branch(next);
}

void WindowSums::addColumn(Register column, bool isLeaving) {
    for (int k = 0; k < m_loop.pixels.count(); ++k) {
        m_code.ldr(lr, column, 4 * k);
        if (isLeaving)
            m_code.sub(kSum[k], kSum[k], lr);
        else
            m_code.add(kSum[k], kSum[k], lr);
    }
}

// The columns are summed up for the rectangle's first row, and go down with the rows that follow.
void WindowSums::sumColumns() {
    constexpr Register kLine = r11, kWord = r3, kZero = r4, kWordsEnd = r5, kRatio = r6, kLastLine = r10;
    const Assembler::Jump goesOn = m_loop.jumpAfterFirstRow();

    m_loop.loadTable(kWord, kRoomTable);
    m_code.ldr(r4, sp, ownWord(kSpan));
    m_code.setConstant(kRatio, m_ratio);
    m_code.mla(kWordsEnd, r4, kRatio, kWord);
    m_code.mov(kZero, 0);
    const uint32_t nextWord = m_code.here();
    m_code.str(kZero, kWord, Then{4});
    m_code.cmp(kWord, kWordsEnd);
    m_code.when(Condition::NotEqual).branch(nextWord);
    // The first row adds the lines from -reach to reach - 1 here, and the shared end adds the last
    // one. The loop tests after its first pass, so the reach must be at least 1.
    m_code.addConstant(kLine, lr, -m_reach * kLineSize);
    const uint32_t nextLine = m_code.here();
    addRow(kLine, false);
    m_code.addConstant(kLine, kLine, kLineSize);
    // Worked out anew in each pass, because addRow uses r10 as its scratch register.
    m_code.addConstant(kLastLine, lr, m_reach * kLineSize);
    m_code.cmp(kLine, kLastLine);
    m_code.when(Condition::NotEqual).branch(nextLine);
    const Assembler::Jump isFilled = m_code.jump();

    m_code.land(goesOn);
    // The line that was the top of the square one row earlier.
    m_code.addConstant(kLine, lr, -(m_reach + 1) * kLineSize);
    addRow(kLine, true);
    m_code.land(isFilled);
    m_code.addConstant(kLine, lr, m_reach * kLineSize);
    addRow(kLine, false);
}

// Beyond the picture lie its outermost columns again.
void WindowSums::sumFirstSquare() {
    constexpr Register kFirstColumn = r3, kLastColumn = r4, kColumnsEnd = r5, kRatio = r6, kBytes = r7, kColumn = r12;
    m_loop.loadTable(kFirstColumn, kRoomTable);
    m_code.str(kFirstColumn, sp, ownWord(kFirst));
    m_code.setConstant(kRatio, m_ratio);
    m_code.ldr(kBytes, sp, ownWord(kSpan));
    m_code.mla(kLastColumn, kBytes, kRatio, kFirstColumn);
    m_code.addConstant(kLastColumn, kLastColumn, -m_step);
    m_code.str(kLastColumn, sp, ownWord(kLast));
    m_code.ldr(kBytes, sp, ownWord(kBefore));
    m_code.mla(kColumnsEnd, kBytes, kRatio, kFirstColumn);
    // Has to come before kColumnsEnd moves on, as both start from the column of the rectangle's
    // first pixel.
    m_code.addConstant(kEntering, kColumnsEnd, -m_reach * m_step);
    m_code.addConstant(kColumnsEnd, kColumnsEnd, (m_reach + 1) * m_step);
    for (const Register sum : kSum) m_code.mov(sum, 0);
    const uint32_t nextColumn = m_code.here();
    m_code.mov(kColumn, kEntering);
    // Only the copy is limited, so kEntering keeps counting columns that don't exist. With a reach
    // of 5 and 2 columns before the pixel, column 0 is added four times.
    m_code.limitFromBelow(kColumn, kFirstColumn);
    m_code.limitFromAbove(kColumn, kLastColumn);
    addColumn(kColumn, false);
    m_code.addConstant(kEntering, kEntering, m_step);
    m_code.cmp(kEntering, kColumnsEnd);
    m_code.when(Condition::NotEqual).branch(nextColumn);
}

void WindowSums::beginRow() {
    measureRow();
    // Has to come before sumFirstSquare, whose calls of addColumn overwrite the Line's address in
    // lr.
    sumColumns();
    sumFirstSquare();
}

void WindowSums::endPixel() {
    constexpr Register kColumn = r12;
    m_code.ldr(kColumn, sp, ownWord(kLast));
    // The entering column can only lie too far right, and the leaving one only too far left, so
    // each needs one limit. With a reach of 2, column 13 enters after pixel 10 and column 8
    // leaves.
    m_code.limitFromAbove(kColumn, kEntering);
    addColumn(kColumn, false);
    m_code.addConstant(kColumn, kEntering, -(2 * m_reach + 1) * m_step);
    m_code.ldr(lr, sp, ownWord(kFirst));
    m_code.limitFromBelow(kColumn, lr);
    addColumn(kColumn, true);
    m_code.addConstant(kEntering, kEntering, m_step);
}

}  // namespace effects::arm
