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

// lumaOfParts and lumaInSingle: the same steps in both precisions, so that they round alike. The weights stay in d0 to
// d2, or s0 to s2. The samples of planes are taken as they are.
template <class Float>
struct FloatLuma {
    static void hold(Loop& loop);  // uses lr and Frame::own from word 58 on
    static void make(Loop& loop, Register to, const Register (&from)[3] = kComponent);
};

// Adds as much to all components, and keeps them bytes.
void lighten(Loop& loop, Operand change);

// Moves all components towards the largest one, or away from it, by so many 65536ths of the way.
void saturate(Loop& loop, Register factor, Register most, Register scratch);

}  // namespace effects::arm
