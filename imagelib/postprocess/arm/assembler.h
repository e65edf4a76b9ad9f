/*
 * Hands typed registers, operands and conditions to an instruction encoder, so that ARM code can
 * be generated by calls that read like assembly. The instruction methods append to the borrowed
 * MDynWriter; data, memory and many pass on the arguments of most integer instructions, while
 * floating-point words are put together here bit by bit. when and settingFlags leave state in the
 * writer for the instruction that follows, so they have to stand directly before it. Positions
 * count instructions, and a forward branch is written by jump and completed by land.
 */
#pragma once

#include <concepts>

#include "imagelib/postprocess/arm/encoder.h"

namespace arm {

// The order is the encoding: n and word pass the value on as the register's number.
enum class Register : int8_t { r0, r1, r2, r3, r4, r5, r6, r7, r8, r9, r10, r11, r12, sp, lr, pc };
using enum Register;

// Higher and NotHigher are for numbers without a sign, such as addresses.
enum class Condition : uint32_t { Equal, NotEqual, Higher = 8, NotHigher, GreaterEqual = 10, Less, Greater, LessEqual };

// The second operand of an instruction: a register as it is, or shifted.
struct Operand {
    Operand(Register reg) : reg(reg) {}
    // An amount of 0 becomes lsl, as the processor reads lsr or asr by 0 as a shift by 32.
    Operand(Register reg, int32_t shift, int amount)
        : reg(reg), shift(amount ? shift : kLsl), amount(static_cast<uint32_t>(amount)) {}

    Register reg;
    int32_t shift = kLsl;
    uint32_t amount = 0;
};
inline Operand lsl(Register reg, int amount) { return {reg, kLsl, amount}; }
inline Operand lsr(Register reg, int amount) { return {reg, kLsr, amount}; }
inline Operand asr(Register reg, int amount) { return {reg, kAsr, amount}; }

// Floating-point registers. d0 is s0 and s1, and so on; routines may use d0 to d7.
struct Single {
    uint32_t number;
};
struct Double {
    uint32_t number;
};
template <class T>
concept AnyFloat = std::same_as<T, Single> || std::same_as<T, Double>;

// A load or store at the base register itself, which then moves on.
struct Then {
    // In bytes. A type of its own keeps Then{4}, which moves the base, apart from a plain offset
    // of 4, which does not.
    int32_t step;
};

// Lets generators read like the code that they make. Immediate operands of the named instructions are 8 bits at an even
// place; addConstant and its like take any number.
class Assembler {
public:
    explicit Assembler(MDynWriter& writer) : m_writer(&writer) {}

    uint32_t here() const { return m_writer->count; }

    // For the next instruction only.
    Assembler& when(Condition condition) {
        MCond(static_cast<uint32_t>(condition), m_writer);
        return *this;
    }
    Assembler& settingFlags() {
        MFlag(1, m_writer);
        return *this;
    }

    void mov(Register to, Operand from) { data(kMov, to, r0, from); }
    void add(Register to, Register a, Operand b) { data(kAdd, to, a, b); }
    void sub(Register to, Register a, Operand b) { data(kSub, to, a, b); }
    // Subtracts the other way round: to = b - a.
    void rsb(Register to, Register a, Operand b) { data(kRsb, to, a, b); }
    void andWith(Register to, Register a, Operand b) { data(kAnd, to, a, b); }
    void orWith(Register to, Register a, Operand b) { data(kOrr, to, a, b); }
    void cmp(Register a, Operand b) { data(kCmp, r0, a, b); }
    // Shifts in zeros; amounts from 32 to 255 give 0.
    void shiftRight(Register to, Register from, Register amount) {
        MDynDPRSEx2(kMov, n(to), 0, n(from), kLsr, n(amount), m_writer);
    }

    // What is below 0 becomes 0, and what has more bits than these the largest number of them.
    void limitToBits(uint32_t bits, Register to, Operand from) {
        // The shift comes first: with asr(r1, 16), 0x012C0000 becomes 300 and then 255. The
        // processor takes only lsl and asr here.
        MDynUSATEx2(n(to), n(from.reg), from.shift, from.amount, bits, m_writer);
    }
    void limitToByte(Register to, Operand from) { limitToBits(8, to, from); }

    // Limits of numbers without a sign, such as addresses.
    void limitFromAbove(Register to, Register most) {
        // This overwrites the processor's flags, so the result of an earlier comparison is lost.
        cmp(to, most);
        when(Condition::Higher).mov(to, most);
    }
    void limitFromBelow(Register to, Register least) {
        // The operands are exchanged, so that Higher means that the limit lies above the value.
        cmp(least, to);
        when(Condition::Higher).mov(to, least);
    }

    void mov(Register to, uint32_t bits) { data(kMov, to, r0, bits); }
    void rsb(Register to, Register a, uint32_t bits) { data(kRsb, to, a, bits); }
    void andWith(Register to, Register a, uint32_t bits) { data(kAnd, to, a, bits); }
    void orWith(Register to, Register a, uint32_t bits) { data(kOrr, to, a, bits); }
    void xorWith(Register to, Register a, uint32_t bits) { data(kEor, to, a, bits); }
    void clear(Register to, Register a, uint32_t bits) { data(kBic, to, a, bits); }
    void cmp(Register a, uint32_t bits) { data(kCmp, r0, a, bits); }
    void tst(Register a, uint32_t bits) { data(kTst, r0, a, bits); }

    void setConstant(Register to, int32_t value) { MMoveConst(n(to), value, m_writer); }
    // Adding 0 in place writes no instruction, so the length of the code depends on the value.
    void addConstant(Register to, Register from, int32_t value) {
        if (value != 0)
            MAddConst(n(to), n(from), value, m_writer);
        else if (to != from)
            mov(to, from);
    }

    // The processor wants `to` to differ from `a`.
    void mul(Register to, Register a, Register b) { MDynMulEx2(kMul, n(to), n(a), n(b), 0, m_writer); }
    void mla(Register to, Register a, Register b, Register plus) {
        MDynMulEx2(kMla, n(to), n(a), n(b), n(plus), m_writer);
    }
    // The 64-bit product goes to two registers, which must differ. -1 * 2 leaves -1 in high; umull
    // takes the same bits as 4294967295 and leaves 1 there.
    void smull(Register low, Register high, Register a, Register b) {
        MDynMullEx2(kSmull, n(low), n(high), n(a), n(b), m_writer);
    }
    void umull(Register low, Register high, Register a, Register b) {
        MDynMullEx2(kUmull, n(low), n(high), n(a), n(b), m_writer);
    }
    // to = plus + (a * lower half of b, signed) >> 16
    void smlawb(Register to, Register a, Register b, Register plus) {
        // With a = 100, a lower half of 0x4000 adds 25. 0x8000 counts as -32768 and takes 50 away,
        // so factors stay below one half.
        MDynDSPMULEx2(kSmlaw, n(to), n(a), n(b), n(plus), 0, 0, m_writer);
    }
    // to = plus + the product of both signed lower halves
    void smlabb(Register to, Register a, Register b, Register plus) {
        MDynDSPMULEx2(kSmla, n(to), n(a), n(b), n(plus), 0, 0, m_writer);
    }

    void ldr(Register to, Register base, int32_t offset = 0) { memory(kLoad, 0, to, base, offset); }
    // One instruction reaches 4095 bytes for words and bytes, but only 255 for halves.
    void ldrh(Register to, Register base, int32_t offset = 0) { memory(kLoad, kModHalf, to, base, offset); }
    void ldrb(Register to, Register base, int32_t offset = 0) { memory(kLoad, kModByte, to, base, offset); }
    void str(Register from, Register base, int32_t offset = 0) { memory(kStore, 0, from, base, offset); }
    void strh(Register from, Register base, int32_t offset = 0) { memory(kStore, kModHalf, from, base, offset); }
    void strb(Register from, Register base, int32_t offset = 0) { memory(kStore, kModByte, from, base, offset); }

    // With base at 1000, Then{4} loads from 1000 and leaves 1004. The target must not be the base,
    // which would be written twice.
    void ldr(Register to, Register base, Then then) { memory(kLoad, kModPostIndexed, to, base, then.step); }
    void ldrh(Register to, Register base, Then then) { memory(kLoad, kModPostIndexed + kModHalf, to, base, then.step); }
    void ldrb(Register to, Register base, Then then) { memory(kLoad, kModPostIndexed + kModByte, to, base, then.step); }
    void str(Register from, Register base, Then then) { memory(kStore, kModPostIndexed, from, base, then.step); }
    void strh(Register from, Register base, Then then) {
        memory(kStore, kModPostIndexed + kModHalf, from, base, then.step);
    }
    void strb(Register from, Register base, Then then) {
        memory(kStore, kModPostIndexed + kModByte, from, base, then.step);
    }

    // ldr(r0, r1, lsl(r2, 2)) reads entry r2 of a table of words. Halves have no such form here;
    // the processor cannot shift their index.
    void ldr(Register to, Register base, Operand index) { memory(kLoad, 0, to, base, index); }
    void ldrb(Register to, Register base, Operand index) { memory(kLoad, kModByte, to, base, index); }
    void str(Register from, Register base, Operand index) { memory(kStore, 0, from, base, index); }
    void strb(Register from, Register base, Operand index) { memory(kStore, kModByte, from, base, index); }

    // Floating point, of both precisions. Integers lie in single registers, and are rounded towards 0.
    void mov(Single to, Register from) { MDynWordEx2(0x0E000A10 | second(to) | word(from, 12), m_writer); }
    // Copies the bits as they are; fromInteger and toInteger do the converting.
    void mov(Register to, Single from) { MDynWordEx2(0x0E100A10 | second(from) | word(to, 12), m_writer); }
    template <AnyFloat Float>
    void ldr(Float to, Register base, int32_t offset) {
        // The field counts words and this form can only add, so offsets are multiples of 4 from 0
        // to 1020; 12 is stored as 3.
        MDynWordEx2(0x0D900A00 | precision(to) | first(to) | word(base, 16) | static_cast<uint32_t>(offset) / 4,
                    m_writer);
    }
    template <AnyFloat Float>
    void fromInteger(Float to, Single from) {
        MDynWordEx2(0x0EB80AC0 | precision(to) | first(to) | third(from), m_writer);
    }
    template <AnyFloat Float>
    void toInteger(Single to, Float from) {
        MDynWordEx2(0x0EBD0AC0 | precision(from) | first(to) | third(from), m_writer);
    }
    template <AnyFloat Float>
    void mul(Float to, Float a, Float b) {
        MDynWordEx2(0x0E200A00 | precision(to) | first(to) | second(a) | third(b), m_writer);
    }
    template <AnyFloat Float>
    void add(Float to, Float a, Float b) {
        MDynWordEx2(0x0E300A00 | precision(to) | first(to) | second(a) | third(b), m_writer);
    }

    // pop has to take back as many registers as push stored, or sp ends up elsewhere.
    void push(uint32_t registers) { many(kStoreMany, registers); }
    void pop(uint32_t registers) { many(kLoadMany, registers); }

    void branch(uint32_t target) {
        // The processor counts from two instructions further on: from 10 back to 4 is -8 words, or
        // -32 bytes.
        MDynBIOEx2(kBranch, (static_cast<int32_t>(target) - static_cast<int32_t>(here()) - 2) * 4, m_writer);
    }
    // A branch to a place that is not written yet, and that place.
    struct Jump {
        uint32_t* word;
        uint32_t from;
    };
    Jump jump() {
        const Jump made = {m_writer->words, here()};
        // A distance of 0 keeps the field clear, because land fills it with an or.
        MDynBIOEx2(kBranch, 0, m_writer);
        return made;
    }
    void land(Jump jump) {
        // From 10 to 15 is 3. Landing right behind the branch gives -1, which the mask cuts to the
        // 24 bits of the field. A jump can land only once, as a second distance would mix with the
        // first.
        if (jump.word) *jump.word |= (here() - jump.from - 2) & 0xffffff;
    }
    // The address of a table behind the code, whose place the first pass finds.
    void address(Register to, uint32_t target) {
        // Relative to the running instruction, so code and table can lie at any address as long as
        // they keep their distance.
        MAddPCWithConst(n(to), (static_cast<int32_t>(target) - static_cast<int32_t>(here()) - 2) * 4, 16, m_writer);
    }
    void table(const void* data, size_t bytes) { MDynTableEx2(data, bytes, m_writer); }

private:
    static int32_t n(Register reg) { return static_cast<int32_t>(reg); }

    // The fields of floating-point instructions. The lowest bit of a single register's number lies elsewhere.
    static uint32_t word(Register reg, int place) { return static_cast<uint32_t>(reg) << place; }
    // Bit 8 tells double from single precision; the type of the argument picks the overload.
    static uint32_t precision(Single) { return 0; }
    static uint32_t precision(Double) { return 0x100; }
    // s5 splits into 2 and a lowest bit of 1: 0x402000 here, 0x20080 in second, 0x22 in third.
    static uint32_t first(Single reg) { return reg.number / 2 << 12 | reg.number % 2 << 22; }
    static uint32_t first(Double reg) { return reg.number << 12; }
    static uint32_t second(Single reg) { return reg.number / 2 << 16 | reg.number % 2 << 7; }
    static uint32_t second(Double reg) { return reg.number << 16; }
    static uint32_t third(Single reg) { return reg.number / 2 | reg.number % 2 << 5; }
    static uint32_t third(Double reg) { return reg.number; }

    void data(int32_t opcode, Register to, Register a, Operand b) {
        MDynDPISEx2(opcode, n(to), n(a), n(b.reg), b.shift, b.amount, m_writer);
    }
    void data(int32_t opcode, Register to, Register a, uint32_t bits) {
        int32_t place;
        // 0xff0 is 0xff at place 4 and goes on as 0xff and 2. A number whose bits span more than
        // 8, such as 0x101, does not fit into the field.
        MGetBits(static_cast<int32_t>(bits), &place);
        MDynDPIEx2(opcode, n(to), n(a), bits >> place, static_cast<uint32_t>(place / 2), m_writer);
    }
    void memory(int32_t kind, uint32_t width, Register reg, Register base, int32_t offset) {
        // Set before the instruction that it belongs to; a width of 0 means a whole word.
        MFlag(width, m_writer);
        MDynLSIOEx2(kind, n(reg), n(base), offset, m_writer);
    }
    void memory(int32_t kind, uint32_t width, Register reg, Register base, Operand index) {
        MFlag(width, m_writer);
        MDynLSROEx2(kind, n(reg), n(base), n(index.reg), index.shift, index.amount, m_writer);
    }
    void many(int32_t kind, uint32_t registers) {
        MFlag(kModStack + kModBlockWriteBack, m_writer);
        MDynLSMEx2(kind, n(sp), registers, m_writer);
    }

    MDynWriter* m_writer;
};

}  // namespace arm
