#pragma once

#include "imagelib/postprocess/arm/loop_parts.h"

namespace arm {

// The table behind the code, which kTable points at: the palette, the YUV map, or the words and clipped values that
// turn YUV into RGB.

bool hasTable(const StagePlan& plan);
void writeTable(const StagePlan& plan, Assembler& code);

// Cb and Cr in their registers become what the table makes of them. Uses lr.
void lookUpChroma(const StagePlan& plan, Assembler& code);

// Components that are ready to be packed, of `bits` bits each.
struct Colour {
    Register component[3];
    uint8_t bits[3];
};
// Luma and the words of the chroma become R, G and B in r0 to r2. Uses the register of luma, r12 and the carries.
Colour makeRgb(const StagePlan& plan, Assembler& code);
// Every row of blocks starts with the same error.
void startCarries(const StagePlan& plan, Assembler& code);

// One component of YUV from R, G and B. Uses r12.
void makeYuv(const StagePlan& plan, Assembler& code, int c, Register to);

}  // namespace arm
