/*
 * Emits ARM instructions that reduce the three components of a pixel to one value: the largest,
 * the smallest or a weighted sum. Code from Luma15::hold() has to run before code from make().
 */
#include "imagelib/effects/arm/colours.h"

namespace effects::arm {

namespace {

void choose(Assembler& code, Register to, Condition better) {
    code.mov(to, kComponent[0]);
    for (int k = 1; k < 3; ++k) {
        code.cmp(kComponent[k], to);
        code.when(better).mov(to, kComponent[k]);
    }
}

}  // namespace

void makeMost(Assembler& code, Register to) { choose(code, to, Condition::Greater); }
void makeLeast(Assembler& code, Register to) { choose(code, to, Condition::Less); }

void Luma15::hold(Assembler& code) const {
    // They add up to 32768, so the shift by 15 keeps greys: 255 * 32768 >> 15 = 255.
    constexpr int32_t kWeights[3] = {9798, 19235, 3735};
    for (int k = 0; k < 3; ++k) code.setConstant(weight[k], kWeights[k]);
}

void Luma15::make(Loop& loop, Register to) const {
    loop.code.mul(to, kComponent[0], weight[0]);
    for (int k = 1; k < 3; ++k) loop.addProduct(to, kComponent[k], weight[k], to);
    loop.code.mov(to, lsr(to, 15));
}

}  // namespace effects::arm
