/*
 * Emits the frame of a loop over rows and what bodies use inside it. beginRow() loads the plane's
 * values from the Call, and endRow() jumps back behind that part, with lr at the next Line. Line,
 * y and the rows left are kept in the Frame, so bodies may use lr and r3 to r12 freely.
 */
#include "imagelib/effects/arm/loops.h"

namespace effects::arm {

uint32_t Loop::beginRow() {
    const int32_t call = static_cast<int32_t>(offsetof(Call, planes) + static_cast<size_t>(plane) * sizeof(PlaneCall));
    code.ldr(r3, sp, offsetof(Frame, call));
    code.ldr(lr, r3, call + static_cast<int32_t>(offsetof(PlaneCall, lines)));
    code.ldr(r4, r3, call + static_cast<int32_t>(offsetof(PlaneCall, count)));
    code.ldr(r5, r3, offsetof(Call, y));
    code.str(r4, sp, offsetof(Frame, lines));
    code.str(r5, sp, offsetof(Frame, y));

    // Further rows enter here with lr at their Line; the loads above run once per plane.
    const uint32_t nextRow = code.here();
    code.str(lr, sp, offsetof(Frame, line));
    code.ldr(r3, sp, offsetof(Frame, call));
    code.ldr(kTo, lr, offsetof(Line, to));
    code.ldr(kFrom, lr, offsetof(Line, from));
    code.ldr(kEnd, r3, call + static_cast<int32_t>(offsetof(PlaneCall, bytes)));
    code.add(kEnd, kEnd, kTo);
    return nextRow;
}

void Loop::endRow(uint32_t nextRow) {
    code.ldr(lr, sp, offsetof(Frame, line));
    code.ldr(r4, sp, offsetof(Frame, lines));
    code.ldr(r5, sp, offsetof(Frame, y));
    code.addConstant(lr, lr, rows * kLineSize);
    code.addConstant(r5, r5, rows * cellOf(stage.layout, plane).down);
    code.str(r5, sp, offsetof(Frame, y));
    code.addConstant(r4, r4, -rows);
    code.str(r4, sp, offsetof(Frame, lines));
    // Tested after the row and for exactly zero, so the count must be a multiple of `rows` and not
    // zero.
    code.cmp(r4, 0);
    code.when(Condition::NotEqual).branch(nextRow);
}

void Loop::addHighProduct(Register to, Register a, Register b, Register plus) {
    if (stage.routines.multipliesHalves) {
        code.smlawb(to, a, b, plus);
        return;
    }
    // b is lost here, so it must not be the register of `plus`, and callers cannot use it
    // afterwards.
    code.mul(b, a, b);
    code.add(to, plus, asr(b, 16));
}

void Loop::addProduct(Register to, Register a, Register b, Register plus) {
    stage.routines.multipliesHalves ? code.smlabb(to, a, b, plus) : code.mla(to, a, b, plus);
}

Assembler::Jump Loop::jumpAfterFirstRow() {
    code.ldr(r3, sp, offsetof(Frame, call));
    code.ldr(r3, r3, offsetof(Call, y));
    code.ldr(r4, sp, offsetof(Frame, y));
    code.cmp(r3, r4);
    return code.when(Condition::NotEqual).jump();
}

void Loop::loadRow(Register to, int32_t below) {
    // Lines lie one after the other, so `below` may be negative for rows above. lr must still hold
    // the Line.
    code.addConstant(to, lr, below * kLineSize);
    code.ldr(to, to, offsetof(Line, from));
}

void Loop::loadColumn(Register to) {
    code.ldr(to, sp, offsetof(Frame, call));
    code.ldr(to, to, offsetof(Call, x));
}

void Loop::loadTable(Register to, int i) {
    code.ldr(to, sp, offsetof(Frame, call));
    code.ldr(to, to, static_cast<int32_t>(offsetof(Call, tables)) + i * static_cast<int32_t>(sizeof(Address)));
}

}  // namespace effects::arm
