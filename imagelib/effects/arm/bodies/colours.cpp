/*
 * Emits arithmetic on the components of a pixel that several loops share: extremes, weighed lumas,
 * and shifts of colour that end within a byte. The lumas take two steps: hold() puts the weights
 * into registers ahead of the pixels, and make() relies on finding them there, so a body must
 * leave those registers alone in between.
 */
#include "imagelib/effects/arm/bodies/colours.h"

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
    // They add up to 32768, so greys keep their value after the shift by 15. Pure red gives 255 *
    // 9798 >> 15 = 76.
    constexpr int32_t kWeights[3] = {9798, 19235, 3735};
    for (int k = 0; k < 3; ++k) code.setConstant(weight[k], kWeights[k]);
}

void Luma15::make(Loop& loop, Register to) const {
    loop.code.mul(to, kComponent[0], weight[0]);
    for (int k = 1; k < 3; ++k) loop.addProduct(to, kComponent[k], weight[k], to);
    loop.code.mov(to, lsr(to, 15));
}

template <class Float>
void FloatLuma<Float>::hold(Loop& loop) {
    if (!isRgb(loop.stage.layout)) return;
    Assembler& code = loop.code;
    using Number = std::conditional_t<std::is_same_v<Float, Double>, double, float>;
    constexpr int kPlace = 58;
    constexpr Number kWeights[3] = {Number(0.299), Number(0.587), Number(0.114)};
    for (uint32_t k = 0; k < 3; ++k) {
        int32_t words[sizeof(Number) / 4];
        std::memcpy(words, &kWeights[k], sizeof(Number));
        for (int i = 0; i < static_cast<int>(std::size(words)); ++i) {
            // The bits of a weight go through the stack, one word or two, and the next weight
            // reuses the same words.
            code.setConstant(lr, words[i]);
            code.str(lr, sp, ownWord(kPlace + i));
        }
        code.ldr(Float{k}, sp, ownWord(kPlace));
    }
}

template <class Float>
void FloatLuma<Float>::make(Loop& loop, Register to, const Register (&from)[3]) {
    Assembler& code = loop.code;
    if (!isRgb(loop.stage.layout)) return code.mov(to, from[0]);
    constexpr Float kSum = {6}, kPart = {7};
    // Apart from weights, sum and part in both precisions, as d6 and d7 are s12 to s15.
    constexpr Single kInteger = {10};  // in d5
    for (uint32_t k = 0; k < 3; ++k) {
        code.mov(kInteger, from[k]);
        code.fromInteger(kPart, kInteger);
        code.mul(k ? kPart : kSum, Float{k}, kPart);
        if (k) code.add(kSum, kSum, kPart);
    }
    code.toInteger(kInteger, kSum);
    // `to` is written last, so it may be one of `from`, as in MDyn_Emboss.
    code.mov(to, kInteger);
}

template struct FloatLuma<Single>;
template struct FloatLuma<Double>;

void lighten(Loop& loop, Operand change) {
    for (int k = 0; k < loop.pixels.count(); ++k) {
        loop.code.add(kComponent[k], kComponent[k], change);
        loop.code.limitToByte(kComponent[k], kComponent[k]);
    }
}

void saturate(Loop& loop, Register factor, Register most, Register scratch) {
    for (const Register channel : kComponent) {
        // With factor 32768 and most 200, a channel of 100 gains half the difference and becomes
        // 150. The largest one has no difference and stays.
        loop.code.sub(scratch, most, channel);
        loop.addHighProduct(channel, factor, scratch, channel);
        loop.code.limitToByte(channel, channel);
    }
}

}  // namespace effects::arm
