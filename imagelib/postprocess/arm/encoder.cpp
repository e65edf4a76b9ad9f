/*
 * Encodes ARM instructions as 32-bit words. The functions without a writer just return a word;
 * their Ex2 forms pass it to append(), which stores it and moves on. The constant helpers at the
 * end build on those and split a value into pieces that an instruction can hold. A writer without
 * memory only counts, so the number of instructions may depend only on what is the same in both
 * passes. MFlag and MCond affect the next instruction alone.
 */
#include "imagelib/postprocess/arm/encoder.h"

#include <bit>
#include <cstring>
#include <initializer_list>

namespace {

// Write-back, direction and indexing bits of loads and stores.
constexpr uint32_t kWriteBackBit = 1 << 21, kUpBit = 1 << 23, kPreIndexedBit = 1 << 24;

// Nothing is masked: a value too large for its field would change the fields above it.
uint32_t at(int32_t reg, int place) { return static_cast<uint32_t>(reg) << place; }
uint32_t under(uint32_t condition) { return condition << 28; }

bool comparesOnly(int32_t opcode) { return opcode >= kTst && opcode <= kCmn; }
bool movesOnly(int32_t opcode) { return opcode == kMov || opcode == kMvn; }

// Comparisons have no target, moves no first operand: these fields must be 0.
uint32_t dataProcessing(int32_t opcode, int32_t rd, int32_t rn, uint32_t condition, uint32_t modifier) {
    // Without the flag bit, the encodings of the comparisons mean other instructions.
    const bool setsFlags = modifier & 1 || comparesOnly(opcode);
    return under(condition) | at(opcode, 21) | (setsFlags ? 1u << 20 : 0) | at(movesOnly(opcode) ? 0 : rn, 16) |
           at(comparesOnly(opcode) ? 0 : rd, 12);
}

// Everything of a single load or store but its offset.
uint32_t transfer(int32_t kind, int32_t rd, int32_t rn, bool up, uint32_t condition, uint32_t modifier) {
    uint32_t word = under(condition) | at(rn, 16) | at(rd, 12) | (up ? kUpBit : 0) | (kind == kLoad ? 1u << 20 : 0);
    // Post-indexing writes the address back by itself. The write-back bit would select a different
    // kind of access there, so it is set only for pre-indexing.
    if (!(modifier & kModPostIndexed)) word |= kPreIndexedBit | (modifier & kModWriteBack ? kWriteBackBit : 0);
    // Halfword and signed transfers have a format of their own, marked by bits 7 and 4. Bit 26
    // belongs to the word and byte format and must stay clear.
    if (modifier & kModSignedHalf) return word | 0x90 | (modifier & kModSignedHalf);
    return word | 1u << 26 | (modifier & kModByte ? 1u << 22 : 0);
}

// The single place where instructions are counted and stored. Condition and modifier go back to
// their defaults after a stored word, so they never reach a second one.
template <class Encode>
int32_t append(MDynWriter* writer, Encode encode) {
    ++writer->count;
    if (!writer->words) return 0;
    *writer->words++ = encode(writer->condition, writer->modifier);
    writer->condition = kCondAlways;
    writer->modifier = 0;
    return 0;
}

// A constant in pieces of 8 bits. Pieces of 0 count, so that only the span decides how many there are.
struct Pieces {
    // 0x12340 has its lowest bit at 6 and spans 11 bits from there, which makes two pieces: 0x8D
    // << 6 and 4 << 14.
    explicit Pieces(int32_t value) : value(static_cast<uint32_t>(value)), span(MGetBits(value, &shift)) {
        count = (span + 7) / 8;
    }
    void emit(int i, int32_t opcode, int32_t rd, int32_t rn, MDynWriter* writer) const {
        const int place = shift + 8 * i;
        // A fixed number of pieces can run past the top: with shift 30, piece 1 would lie at 38.
        // It becomes 0, which avoids an undefined shift, and then gets rotation 0 because 38 / 2
        // would not fit the field.
        const uint32_t piece = place < 32 ? value >> place & 0xff : 0;
        MDynDPIEx2(opcode, rd, rn, piece, piece ? static_cast<uint32_t>(place / 2) : 0, writer);
    }
    uint32_t value;
    int32_t shift, span, count;
};

// Only the first piece reads rn. The others continue on rd, which works for sums and differences
// alike.
void emitSum(int32_t opcode, int32_t rd, int32_t rn, const Pieces& pieces, MDynWriter* writer) {
    pieces.emit(0, opcode, rd, rn, writer);
    for (int i = 1; i < pieces.count; ++i) pieces.emit(i, opcode, rd, rd, writer);
}

// Unsigned arithmetic lets the smallest integer wrap to itself where a signed negation would be
// undefined.
int32_t negated(int32_t value) { return static_cast<int32_t>(0u - static_cast<uint32_t>(value)); }

}  // namespace

// halfRotation is half of a shift to the left, but the processor rotates right by twice its field,
// hence 16 minus it. 0xFF with 4 gives field 12, a rotation right by 24, which is 0xFF00.
uint32_t MDynDPI(int32_t opcode, int32_t rd, int32_t rn, uint32_t imm8, uint32_t halfRotation, uint32_t condition,
                 uint32_t modifier) {
    return dataProcessing(opcode, rd, rn, condition, modifier) | 1u << 25 | ((16 - halfRotation) & 15) << 8 | imm8;
}

// An encoded amount of 0 means a shift by 32 for right shifts. For no shift at all, callers must
// pass kLsl.
uint32_t MDynDPIS(int32_t opcode, int32_t rd, int32_t rn, int32_t rm, int32_t shift, uint32_t amount,
                  uint32_t condition, uint32_t modifier) {
    return dataProcessing(opcode, rd, rn, condition, modifier) | (amount & 31) << 7 | at(shift, 5) | at(rm, 0);
}

uint32_t MDynDPRS(int32_t opcode, int32_t rd, int32_t rn, int32_t rm, int32_t shift, int32_t rs, uint32_t condition,
                  uint32_t modifier) {
    // Saturating sums have another format, without shift or flags: shift, rs and modifier are
    // ignored for them.
    if (opcode >= kQadd) return under(condition) | at(opcode, 20) | at(rn, 16) | at(rd, 12) | 0x50 | at(rm, 0);
    return dataProcessing(opcode, rd, rn, condition, modifier) | at(rs, 8) | at(shift, 5) | 0x10 | at(rm, 0);
}

uint32_t MDynMul(int32_t opcode, int32_t rd, int32_t rm, int32_t rs, int32_t rn, uint32_t condition,
                 uint32_t modifier) {
    // rn is the summand and matters only to kMla; a plain multiply leaves its field 0.
    const uint32_t adds = opcode == kMla ? 1u << 21 | at(rn, 12) : 0;
    return under(condition) | adds | (modifier & 1) << 20 | at(rd, 16) | at(rs, 8) | 0x90 | at(rm, 0);
}

uint32_t MDynMull(int32_t opcode, int32_t rdLow, int32_t rdHigh, int32_t rm, int32_t rs, uint32_t condition,
                  uint32_t modifier) {
    return under(condition) | at(opcode, 21) | (modifier & 1) << 20 | at(rdHigh, 16) | at(rdLow, 12) | at(rs, 8) |
           0x90 | at(rm, 0);
}

// The sign of the offset goes into the direction bit, so the field holds only the distance. It
// must be below 256 for the halfword and signed format and below 4096 for the others.
uint32_t MDynLSIO(int32_t kind, int32_t rd, int32_t rn, int32_t offset, uint32_t condition, uint32_t modifier) {
    const bool up = offset >= 0;
    const uint32_t distance = static_cast<uint32_t>(up ? offset : -offset);
    // A preload can't be conditional, so condition and modifier are ignored.
    if (kind == kPreload) return 0xF550F000 | (up ? kUpBit : 0) | at(rn, 16) | distance;
    const uint32_t word = transfer(kind, rd, rn, up, condition, modifier);
    // The format splits the distance into two halves of 4 bits around other fields: 0x5C is stored
    // as 0x50C. Bit 22 says that it is a number and not a register.
    if (modifier & kModSignedHalf) return word | 1u << 22 | (distance & 0xf0) << 4 | (distance & 0xf);
    return word | distance;
}

uint32_t MDynLSRO(int32_t kind, int32_t rd, int32_t rn, int32_t rm, int32_t shift, uint32_t amount, uint32_t condition,
                  uint32_t modifier) {
    // A negative rm asks for the register to be subtracted. r0 can't be given that way, since -0
    // is 0.
    const bool up = rm >= 0;
    const uint32_t offset = at(up ? rm : -rm, 0), shifted = offset | at(shift, 5) | (amount & 31) << 7;
    if (kind == kPreload) return 0xF750F000 | (up ? kUpBit : 0) | at(rn, 16) | shifted;
    const uint32_t word = transfer(kind, rd, rn, up, condition, modifier);
    // The halfword format has no room for a shift, so shift and amount are dropped.
    return modifier & kModSignedHalf ? word | offset : word | 1u << 25 | shifted;
}

uint32_t MDynLSM(int32_t kind, int32_t rn, uint32_t registers, uint32_t condition, uint32_t modifier) {
    const bool loads = kind == kLoadMany;
    // With kModStack, stores count down before each word and loads count up after it, so one
    // modifier serves both push and pop.
    const uint32_t mode = modifier & kModStack ? (loads ? kModIncrementAfter : kModDecrementBefore) : modifier & 3;
    return under(condition) | 1u << 27 | mode << 23 | (modifier & kModBlockWriteBack ? kWriteBackBit : 0) |
           (loads ? 1u << 20 : 0) | at(rn, 16) | registers;
}

uint32_t MDynBIO(int32_t kind, int32_t byteOffset, uint32_t condition, uint32_t) {
    // The offset is relative to what the processor reads as pc, 8 bytes behind the start of the
    // branch. The caller has to allow for that.
    const uint32_t offset = static_cast<uint32_t>(byteOffset), field = offset >> 2 & 0xffffff;
    // This form changes to Thumb code, whose targets can lie at half a word: bit 1 of the offset
    // has its own place in bit 24. It can't be conditional.
    if (kind == kBranchLinkExchange) return 0xFA000000 | (offset >> 1 & 1) << 24 | field;
    return under(condition) | 0x0A000000 | (kind == kBranchLink ? 1u << 24 : 0) | field;
}

uint32_t MDynBRO(int32_t kind, int32_t rm, uint32_t condition, uint32_t) {
    return under(condition) | (kind == kBranchLinkExchange ? 0x012FFF30 : 0x012FFF10) | at(rm, 0);
}

uint32_t MDynDSPMUL(int32_t kind, int32_t rd, int32_t rm, int32_t rs, int32_t rn, int32_t x, int32_t y,
                    uint32_t condition, uint32_t) {
    const uint32_t word = under(condition) | at(rd, 16) | at(rs, 8) | at(rm, 0);
    // x and y select the upper halves of rm and rs. kSmlaw and kSmulw take all of rm, so x has no
    // effect on them.
    const uint32_t upperRm = x ? 1u << 5 : 0, upperRs = y ? 1u << 6 : 0;
    switch (kind) {
        case kSmla:
            return word | 0x01000080 | at(rn, 12) | upperRm | upperRs;
        // The sum has 64 bits: rd is its upper register and rn its lower one.
        case kSmlal16:
            return word | 0x01400080 | at(rn, 12) | upperRm | upperRs;
        case kSmlaw:
            return word | 0x01200080 | at(rn, 12) | upperRs;
        case kSmul:
            return word | 0x01600080 | upperRm | upperRs;
        case kSmulw:
            return word | 0x012000A0 | upperRs;
        default:
            return word | 0x07000010 | at(rn, 12);
    }
}

// Limits the shifted value to 0 up to 2^bits - 1, so 8 bits give 0 to 255. Any shift other than
// kAsr is encoded as a left shift.
uint32_t MDynUSAT(int32_t rd, int32_t rm, int32_t shift, uint32_t amount, uint32_t bits, uint32_t condition, uint32_t) {
    return under(condition) | 0x06E00010 | bits << 16 | at(rd, 12) | amount << 7 | (shift == kAsr ? 1u << 6 : 0) |
           at(rm, 0);
}

// Does nothing while counting, where no word would use the modifier up. If a constant takes
// several instructions, only the first of them gets it.
void MFlag(uint32_t modifier, MDynWriter* writer) {
    if (writer && writer->words) writer->modifier = modifier;
}

void MCond(uint32_t condition, MDynWriter* writer) {
    if (writer && writer->words) writer->condition = condition;
}

// In this and the following functions `how` stands for the pending condition and modifier, which
// append() passes on.
int32_t MDynDPIEx2(int32_t opcode, int32_t rd, int32_t rn, uint32_t imm8, uint32_t halfRotation, MDynWriter* writer) {
    return append(writer, [&](auto... how) { return MDynDPI(opcode, rd, rn, imm8, halfRotation, how...); });
}

int32_t MDynDPISEx2(int32_t opcode, int32_t rd, int32_t rn, int32_t rm, int32_t shift, uint32_t amount,
                    MDynWriter* writer) {
    return append(writer, [&](auto... how) { return MDynDPIS(opcode, rd, rn, rm, shift, amount, how...); });
}

int32_t MDynDPISEx2I3(int32_t opcode, int32_t rd, int32_t rn, int32_t rm, MDynWriter* writer) {
    return MDynDPISEx2(opcode, rd, rn, rm, kLsl, 0, writer);
}

int32_t MDynDPRSEx2(int32_t opcode, int32_t rd, int32_t rn, int32_t rm, int32_t shift, int32_t rs, MDynWriter* writer) {
    return append(writer, [&](auto... how) { return MDynDPRS(opcode, rd, rn, rm, shift, rs, how...); });
}

int32_t MDynMulEx2(int32_t opcode, int32_t rd, int32_t rm, int32_t rs, int32_t rn, MDynWriter* writer) {
    return append(writer, [&](auto... how) { return MDynMul(opcode, rd, rm, rs, rn, how...); });
}

int32_t MDynMullEx2(int32_t opcode, int32_t rdLow, int32_t rdHigh, int32_t rm, int32_t rs, MDynWriter* writer) {
    return append(writer, [&](auto... how) { return MDynMull(opcode, rdLow, rdHigh, rm, rs, how...); });
}

int32_t MDynLSIOEx2(int32_t kind, int32_t rd, int32_t rn, int32_t offset, MDynWriter* writer) {
    return append(writer, [&](auto... how) { return MDynLSIO(kind, rd, rn, offset, how...); });
}

int32_t MDynLSROEx2(int32_t kind, int32_t rd, int32_t rn, int32_t rm, int32_t shift, uint32_t amount,
                    MDynWriter* writer) {
    return append(writer, [&](auto... how) { return MDynLSRO(kind, rd, rn, rm, shift, amount, how...); });
}

int32_t MDynLSMEx2(int32_t kind, int32_t rn, uint32_t registers, MDynWriter* writer) {
    return append(writer, [&](auto... how) { return MDynLSM(kind, rn, registers, how...); });
}

int32_t MDynBIOEx2(int32_t kind, int32_t byteOffset, MDynWriter* writer) {
    return append(writer, [&](auto... how) { return MDynBIO(kind, byteOffset, how...); });
}

int32_t MDynBROEx2(int32_t kind, int32_t rm, MDynWriter* writer) {
    return append(writer, [&](auto... how) { return MDynBRO(kind, rm, how...); });
}

int32_t MDynDSPMULEx2(int32_t kind, int32_t rd, int32_t rm, int32_t rs, int32_t rn, int32_t x, int32_t y,
                      MDynWriter* writer) {
    return append(writer, [&](auto... how) { return MDynDSPMUL(kind, rd, rm, rs, rn, x, y, how...); });
}

int32_t MDynUSATEx2(int32_t rd, int32_t rm, int32_t shift, uint32_t amount, uint32_t bits, MDynWriter* writer) {
    return append(writer, [&](auto... how) { return MDynUSAT(rd, rm, shift, amount, bits, how...); });
}

// The condition is merged into the top four bits, so these must be 0 in `word`. A pending modifier
// has no effect but is used up.
int32_t MDynWordEx2(uint32_t word, MDynWriter* writer) {
    return append(writer, [&](uint32_t condition, uint32_t) { return under(condition) | word; });
}

int32_t MDynTableEx2(const void* data, size_t bytes, MDynWriter* writer) {
    const uint32_t words = static_cast<uint32_t>((bytes + 3) / 4);
    writer->count += words;
    if (!writer->words || words == 0) return 0;
    // Clearing the last word first gives the bytes behind the data a fixed value: 6 bytes take two
    // words, and the last two bytes are 0.
    writer->words[words - 1] = 0;
    std::memcpy(writer->words, data, bytes);
    writer->words += words;
    return 0;
}

// Takes the last word back by `places` words and moves those in between up by one: A B C D with 2
// becomes A D B C. At least `places` words must stand before it. Offsets relative to pc are not
// adjusted. The count stays the same, so there is nothing to do while counting.
int32_t MDynCodeMove2(uint32_t places, MDynWriter* writer) {
    if (!writer->words) return 0;
    uint32_t* const last = writer->words - 1;
    const uint32_t moved = *last;
    std::memmove(last - places + 1, last - places, places * sizeof(uint32_t));
    *(last - places) = moved;
    return 0;
}

// Returns how many bits the value spans from an even position up to its highest bit. The position
// is even because immediates rotate by even amounts: 0x2000 gives shift 12 and span 2. Zero gives
// shift 0 and span 1, so it still takes one instruction.
int32_t MGetBits(int32_t value, int32_t* shift) {
    const auto bits = static_cast<uint32_t>(value);
    *shift = bits ? std::countr_zero(bits) & ~1 : 0;
    return bits ? std::bit_width(bits) - *shift : 1;
}

int32_t MMoveConst(int32_t rd, int32_t value, MDynWriter* writer) {
    const Pieces inverse(~value), pieces(value);
    // Small negative numbers need one instruction through their inverse: -256 is written as the
    // inverse of 255. Built from pieces, it would take three.
    if (value < 0 && inverse.span <= 8) {
        inverse.emit(0, kMvn, rd, 0, writer);
        return 0;
    }
    pieces.emit(0, kMov, rd, 0, writer);
    for (int i = 1; i < pieces.count; ++i) pieces.emit(i, kAdd, rd, rd, writer);
    return 0;
}

int32_t MAddConst(int32_t rd, int32_t rn, int32_t value, MDynWriter* writer) {
    if (value == 0 && rd == rn) return 0;
    const Pieces pieces(value);
    // Such a number would take four pieces, but its opposite is often short: adding -4 becomes
    // subtracting 4. The opposite is positive, so the two functions don't call each other again.
    if (value < 0 && pieces.span > 24) return MSubConst(rd, rn, negated(value), writer);
    emitSum(kAdd, rd, rn, pieces, writer);
    return 0;
}

int32_t MSubConst(int32_t rd, int32_t rn, int32_t value, MDynWriter* writer) {
    if (value == 0 && rd == rn) return 0;
    const Pieces pieces(value);
    if (value < 0 && pieces.span > 24) return MAddConst(rd, rn, negated(value), writer);
    emitSum(kSub, rd, rn, pieces, writer);
    return 0;
}

int32_t MAndConst(int32_t rd, int32_t rn, int32_t mask, MDynWriter* writer) {
    // Only one piece is written, since a mask can't be applied in parts. It must span at most 8
    // bits, as 0x700000 does.
    Pieces(mask).emit(0, kAnd, rd, rn, writer);
    return 0;
}

int32_t MCmpConst(int32_t rn, int32_t scratch, int32_t value, MDynWriter* writer) {
    const Pieces pieces(value);
    if (pieces.span <= 8) {
        pieces.emit(0, kCmp, 0, rn, writer);
        return 0;
    }
    // The scratch register is overwritten only for values that span more than 8 bits. -1 is one of
    // them.
    MMoveConst(scratch, value, writer);
    return MDynDPISEx2I3(kCmp, 0, rn, scratch, writer);
}

// `width` fixes the number of instructions, because the offset may not be known yet while
// counting. If the real offset spans more bits, the result is 1 and nothing is written, so the two
// counts differ. An offset of -4 spans 30 bits and fails as well.
int32_t MAddPCWithConst(int32_t rd, int32_t offset, int32_t width, MDynWriter* writer) {
    if (width != 8 && width != 16) return 1;
    const Pieces pieces(offset);
    if (writer->words && pieces.span > width) return 1;
    pieces.emit(0, kAdd, rd, 15, writer);
    if (width == 16) pieces.emit(1, kAdd, rd, rd, writer);  // also when it is 0: both passes must count alike
    return 0;
}

// The divisor must be positive. Powers of two become an arithmetic shift, which rounds down: -1
// divided by 2 gives -1. Other divisors multiply by a fraction of 65536, so the product has to fit
// in 32 bits.
int32_t MDivConst(int32_t rd, int32_t rn, int32_t scratch, int32_t divisor, MDynWriter* writer) {
    const auto positive = static_cast<uint32_t>(divisor);
    if (std::has_single_bit(positive)) {
        const auto shift = static_cast<uint32_t>(std::countr_zero(positive));
        if (rd == rn && shift == 0) return 0;
        return MDynDPISEx2(kMov, rd, 0, rn, shift ? kAsr : kLsl, shift, writer);
    }
    if (divisor == 3) {
        MDynDPIEx2(kAdd, rd, rn, 1, 0, writer);
        // The three sums multiply by 5, 17 and 257, together 21845, a third of 65535. For 5 this
        // gives 6 * 21845 = 131070, and the shift by 16 leaves 1.
        for (uint32_t shift : {2u, 4u, 8u}) MDynDPISEx2(kAdd, rd, rd, rd, kLsl, shift, writer);
    } else {
        // The dividend is still needed after the factor is loaded, so the factor goes to scratch
        // if rd holds the dividend. For 10 the factor is 6553: a dividend of 10 gives 11 * 6553 -
        // 1 = 72082, and the shift leaves 1.
        const int32_t factor = rd == rn ? scratch : rd;
        MMoveConst(factor, 65536 / divisor, writer);
        MDynMulEx2(kMla, factor, rn, factor, factor, writer);
        MDynDPIEx2(kSub, rd, factor, 1, 0, writer);
    }
    return MDynDPISEx2(kMov, rd, 0, rd, kAsr, 16, writer);
}

int32_t MMulConst(int32_t rd, int32_t rn, int32_t scratch, int32_t factor, MDynWriter* writer) {
    const auto magnitude = static_cast<uint32_t>(factor < 0 ? negated(factor) : factor);
    int32_t evenShift = 0;
    MGetBits(static_cast<int32_t>(magnitude), &evenShift);
    auto shift = static_cast<uint32_t>(evenShift);
    uint32_t odd = magnitude >> shift;
    // MGetBits returns even shifts only, so a lone bit at an odd place leaves 2. For 8 it gives
    // shift 2 and rest 2, which becomes shift 3 and rest 1.
    if (odd == 2) {
        ++shift;
        odd = 1;
    }
    switch (odd) {
        case 0:
            return MDynDPIEx2(kMov, rd, 0, 0, 0, writer);
        case 1:
            if (rd != rn || shift != 0) MDynDPISEx2(kMov, rd, 0, rn, kLsl, shift, writer);
            break;
        case 3:
        case 5:
        case 9: {
            // The distance of the two set bits: 1 for 3, 2 for 5 and 3 for 9.
            const auto more = static_cast<uint32_t>(std::bit_width(odd - 1) - 1);
            if (shift == 0) {
                MDynDPISEx2(kAdd, rd, rn, rn, kLsl, more, writer);
            } else {
                MDynDPISEx2(kMov, rd, 0, rn, kLsl, shift, writer);
                // For 20, rd first becomes 4n and then gains 16n. If rd is also rn, n is gone and
                // 4n is shifted by 2; otherwise n itself is shifted by 4.
                MDynDPISEx2(kAdd, rd, rd, rn, kLsl, rd == rn ? more : shift + more, writer);
            }
            break;
        }
        default: {
            // The target of a multiply must differ from its first factor.
            const int32_t constant = rd == rn ? scratch : rd;
            // The constant keeps its sign, so this path returns before the negation at the end.
            // Scratch is used only if rd and rn are the same.
            MMoveConst(constant, factor, writer);
            return MDynMulEx2(kMul, rd, rd == rn ? scratch : rn, rd, 0, writer);
        }
    }
    return factor < 0 ? MDynDPIEx2(kRsb, rd, rd, 0, 0, writer) : 0;
}
