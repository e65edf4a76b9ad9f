#pragma once

#include "imagelib/effects/arm/loops.h"

namespace effects::arm {

// The squared distance from a point of the picture, pixel by pixel.
struct Distance {
    Register across, squaredDown;

    // Uses lr.
    void begin(Loop& loop, int32_t x, int32_t y) const {
        Assembler& code = loop.code;
        code.ldr(lr, sp, offsetof(Frame, y));
        code.addConstant(lr, lr, -y);
        code.mul(squaredDown, lr, lr);
        loop.loadColumn(across);
        code.addConstant(across, across, -x);
    }
    void next(Loop& loop, Register to) const {
        loop.code.mla(to, across, across, squaredDown);
        loop.code.addConstant(across, across, 1);
    }
};

}  // namespace effects::arm
