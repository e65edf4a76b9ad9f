#pragma once

#include "imagelib/effects/arm/loops.h"

// Arithmetic that bodies share, on the components of a pixel. `to` is none of them.
namespace effects::arm {

void makeMost(Assembler& code, Register to);
void makeLeast(Assembler& code, Register to);

// The weights of luma15, which stay in registers.
struct Luma15 {
    Register weight[3];

    void hold(Assembler& code) const;
    void make(Loop& loop, Register to) const;
};

}  // namespace effects::arm
