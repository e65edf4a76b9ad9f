/*
 * Generates the address arithmetic for bodies that read samples away from the current pixel.
 * beginRow has to run first in each row: it leaves two words on the stack, from which findRow and
 * findInRow get the address for a place in the picture. The finders don't check coordinates, so
 * those that may lie outside go through limit first.
 */
#include "imagelib/effects/arm/bodies/places.h"

namespace effects::arm {

void Places::beginRow() {
    // Where the Line of the picture's first row would lie.
    m_code.ldr(r3, sp, offsetof(Frame, y));
    m_code.mov(r3, lsr(r3, log2Of(m_cell.down)));
    m_code.setConstant(r4, -kLineSize);
    // Goes back one Line for each row of the plane above this one: at y = 10, with two picture
    // rows to a sample, that is 5 Lines.
    m_code.mla(r3, r4, r3, lr);
    m_code.str(r3, sp, ownWord(kLines));
    // Lines begin with the rectangle.
    m_loop.loadColumn(r3);
    m_code.mov(r3, lsr(r3, log2Of(m_cell.across)));
    m_code.setConstant(r4, m_cell.bytes);
    m_code.mul(r4, r3, r4);
    m_code.str(r4, sp, ownWord(kBefore));
}

void Places::findRow(Register to, Register y, Register scratch) {
    m_code.mov(scratch, lsr(y, log2Of(m_cell.down)));
    m_code.setConstant(to, kLineSize);
    m_code.mul(to, scratch, to);
    m_code.ldr(scratch, sp, ownWord(kLines));
    m_code.add(to, to, scratch);
    m_code.ldr(to, to, offsetof(Line, from));
    m_code.ldr(scratch, sp, ownWord(kBefore));
    // The Line points at the rectangle's first column, so the bytes before it are taken off.
    m_code.sub(to, to, scratch);
}

void Places::findInRow(Register to, Register row, Register x, Register scratch) {
    m_code.mov(scratch, lsr(x, log2Of(m_cell.across)));
    m_code.add(to, row, lsl(scratch, log2Of(m_cell.bytes)));
    // log2Of(3) is 1, so the shift has only doubled the column: column 10 gives 20 + 10 = 30
    // bytes.
    if (m_cell.bytes == 3) m_code.add(to, to, scratch);
}

void Places::copy(Register from, Register scratch) {
    if (m_cell.bytes == 4) {
        m_code.ldr(scratch, from);
        m_code.str(scratch, kTo, Then{4});
    } else if (m_cell.bytes == 2) {
        m_code.ldrh(scratch, from);
        m_code.strh(scratch, kTo, Then{2});
    } else {
        for (int i = 0; i < m_cell.bytes; ++i) {
            m_code.ldrb(kComponent[0], from, i);
            writeByte();
        }
    }
}

void Places::writeByte() {
    if (m_loop.pixels.count() == 1)
        m_loop.pixels.write();
    else
        m_code.strb(kComponent[0], kTo, Then{1});
}

void Places::limit(Register place, int32_t size, Register scratch) {
    m_code.cmp(place, 0);
    m_code.when(Condition::Less).mov(place, 0);
    m_code.setConstant(scratch, size - 1);
    m_code.limitFromAbove(place, scratch);
}

}  // namespace effects::arm
