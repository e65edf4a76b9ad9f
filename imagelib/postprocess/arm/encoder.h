#pragma once

#include <cstddef>
#include <cstdint>

#include "platform/export.h"

// Writes ARM instructions, one function for each class of them. Every generator of machine code runs its emission
// twice: the first run only counts words, the second writes exactly as many into a block of that size (code_block.h).
//
// Encodings are those of the ARM Architecture Reference Manual, instruction set ARM, version 5TE, and 6 for
// MDynUSAT. Registers are numbers from 0 to 15.

enum : uint32_t { kCondAlways = 14 };

struct MDynWriter {
    uint32_t count = 0;                // words so far
    uint32_t* words = nullptr;         // where the next one goes; null while counting
    uint32_t condition = kCondAlways;  // of the next instruction only
    uint32_t modifier = 0;             // of the next instruction only
};

// What `modifier` means: 1 sets the flags in data processing and multiplies. Single loads and stores add up these:
enum : uint32_t {
    kModWriteBack = 1,
    kModPostIndexed = 2,
    kModByte = 16,
    kModHalf = 32,
    kModSignedByte = 64,
    kModSignedHalf = 96,
};
// Multiple loads and stores take one of these, and 16 for write-back.
enum : uint32_t {
    kModDecrementAfter = 0,
    kModIncrementAfter = 1,
    kModDecrementBefore = 2,
    kModIncrementBefore = 3,
    kModStack = 4,  // the stack grows down and ends on a full word
    kModBlockWriteBack = 16,
};

// Data processing: as the processor numbers it.
enum : int32_t { kAnd, kEor, kSub, kRsb, kAdd, kAdc, kSbc, kRsc, kTst, kTeq, kCmp, kCmn, kOrr, kMov, kBic, kMvn };
// Saturating sums of rm and rn, for MDynDPRS.
enum : int32_t { kQadd = 16, kQsub = 18, kQdadd = 20, kQdsub = 22 };
enum : int32_t { kLsl, kLsr, kAsr, kRor };
enum : int32_t { kMul = 16, kMla = 17 };
enum : int32_t { kUmull = 4, kUmlal = 5, kSmull = 6, kSmlal = 7 };
enum : int32_t { kLoad = 22, kStore = 23, kPreload = 34 };
enum : int32_t { kLoadMany = 61, kStoreMany = 62 };
enum : int32_t { kBranch = 32, kBranchLink = 33, kBranchExchange = 40, kBranchLinkExchange = 41 };
// 16-bit multiplies; x and y take the upper half of Rm and Rs. kSmlal16 has its high word in Rd and its low one in Rn.
enum : int32_t { kSmla = 100, kSmlal16 = 101, kSmlaw = 102, kSmul = 103, kSmulw = 104, kSmlad = 112 };

extern "C" {

// --- Single words

ZEL_EXPORT uint32_t MDynDPI(int32_t opcode, int32_t rd, int32_t rn, uint32_t imm8, uint32_t halfRotation,
                            uint32_t condition, uint32_t modifier);
ZEL_EXPORT uint32_t MDynDPIS(int32_t opcode, int32_t rd, int32_t rn, int32_t rm, int32_t shift, uint32_t amount,
                             uint32_t condition, uint32_t modifier);
ZEL_EXPORT uint32_t MDynDPRS(int32_t opcode, int32_t rd, int32_t rn, int32_t rm, int32_t shift, int32_t rs,
                             uint32_t condition, uint32_t modifier);
ZEL_EXPORT uint32_t MDynMul(int32_t opcode, int32_t rd, int32_t rm, int32_t rs, int32_t rn, uint32_t condition,
                            uint32_t modifier);
ZEL_EXPORT uint32_t MDynMull(int32_t opcode, int32_t rdLow, int32_t rdHigh, int32_t rm, int32_t rs, uint32_t condition,
                             uint32_t modifier);
ZEL_EXPORT uint32_t MDynLSIO(int32_t kind, int32_t rd, int32_t rn, int32_t offset, uint32_t condition,
                             uint32_t modifier);
// A negative rm is subtracted; r0 can't be.
ZEL_EXPORT uint32_t MDynLSRO(int32_t kind, int32_t rd, int32_t rn, int32_t rm, int32_t shift, uint32_t amount,
                             uint32_t condition, uint32_t modifier);
ZEL_EXPORT uint32_t MDynLSM(int32_t kind, int32_t rn, uint32_t registers, uint32_t condition, uint32_t modifier);
// The offset counts from the second word after the branch.
ZEL_EXPORT uint32_t MDynBIO(int32_t kind, int32_t byteOffset, uint32_t condition, uint32_t modifier);
ZEL_EXPORT uint32_t MDynBRO(int32_t kind, int32_t rm, uint32_t condition, uint32_t modifier);
ZEL_EXPORT uint32_t MDynDSPMUL(int32_t kind, int32_t rd, int32_t rm, int32_t rs, int32_t rn, int32_t x, int32_t y,
                               uint32_t condition, uint32_t modifier);
// Limits rm, shifted left or arithmetically right, to so many bits without a sign.
ZEL_EXPORT uint32_t MDynUSAT(int32_t rd, int32_t rm, int32_t shift, uint32_t amount, uint32_t bits, uint32_t condition,
                             uint32_t modifier);

// --- The same into a writer. All answer 0.

ZEL_EXPORT void MFlag(uint32_t modifier, MDynWriter* writer);
ZEL_EXPORT void MCond(uint32_t condition, MDynWriter* writer);

// imm8 << 2 * halfRotation
ZEL_EXPORT int32_t MDynDPIEx2(int32_t opcode, int32_t rd, int32_t rn, uint32_t imm8, uint32_t halfRotation,
                              MDynWriter* writer);
ZEL_EXPORT int32_t MDynDPISEx2(int32_t opcode, int32_t rd, int32_t rn, int32_t rm, int32_t shift, uint32_t amount,
                               MDynWriter* writer);
ZEL_EXPORT int32_t MDynDPISEx2I3(int32_t opcode, int32_t rd, int32_t rn, int32_t rm, MDynWriter* writer);
ZEL_EXPORT int32_t MDynDPRSEx2(int32_t opcode, int32_t rd, int32_t rn, int32_t rm, int32_t shift, int32_t rs,
                               MDynWriter* writer);
ZEL_EXPORT int32_t MDynMulEx2(int32_t opcode, int32_t rd, int32_t rm, int32_t rs, int32_t rn, MDynWriter* writer);
ZEL_EXPORT int32_t MDynMullEx2(int32_t opcode, int32_t rdLow, int32_t rdHigh, int32_t rm, int32_t rs,
                               MDynWriter* writer);
ZEL_EXPORT int32_t MDynLSIOEx2(int32_t kind, int32_t rd, int32_t rn, int32_t offset, MDynWriter* writer);
ZEL_EXPORT int32_t MDynLSROEx2(int32_t kind, int32_t rd, int32_t rn, int32_t rm, int32_t shift, uint32_t amount,
                               MDynWriter* writer);
ZEL_EXPORT int32_t MDynLSMEx2(int32_t kind, int32_t rn, uint32_t registers, MDynWriter* writer);
ZEL_EXPORT int32_t MDynBIOEx2(int32_t kind, int32_t byteOffset, MDynWriter* writer);
ZEL_EXPORT int32_t MDynBROEx2(int32_t kind, int32_t rm, MDynWriter* writer);
ZEL_EXPORT int32_t MDynDSPMULEx2(int32_t kind, int32_t rd, int32_t rm, int32_t rs, int32_t rn, int32_t x, int32_t y,
                                 MDynWriter* writer);
ZEL_EXPORT int32_t MDynUSATEx2(int32_t rd, int32_t rm, int32_t shift, uint32_t amount, uint32_t bits,
                               MDynWriter* writer);
// Any other instruction, whose condition bits are 0.
ZEL_EXPORT int32_t MDynWordEx2(uint32_t word, MDynWriter* writer);
// Data behind the code, filled up to whole words.
ZEL_EXPORT int32_t MDynTableEx2(const void* data, size_t bytes, MDynWriter* writer);
// Moves the last word `places` earlier.
ZEL_EXPORT int32_t MDynCodeMove2(uint32_t places, MDynWriter* writer);

// --- Constants, in sequences whose length depends on the constant alone

// The place of the lowest set bit, rounded down to an even one, and the bits from there to the highest.
ZEL_EXPORT int32_t MGetBits(int32_t value, int32_t* shift);

ZEL_EXPORT int32_t MMoveConst(int32_t rd, int32_t value, MDynWriter* writer);
ZEL_EXPORT int32_t MAddConst(int32_t rd, int32_t rn, int32_t value, MDynWriter* writer);
ZEL_EXPORT int32_t MSubConst(int32_t rd, int32_t rn, int32_t value, MDynWriter* writer);
ZEL_EXPORT int32_t MAndConst(int32_t rd, int32_t rn, int32_t mask, MDynWriter* writer);  // 8 bits in a row
ZEL_EXPORT int32_t MCmpConst(int32_t rn, int32_t scratch, int32_t value, MDynWriter* writer);
// rd = pc + offset, of at most `width` bits, 8 or 16, from its lowest set one. Answers 1 when it does not fit; the
// passes then differ in length, so the generator must give up.
ZEL_EXPORT int32_t MAddPCWithConst(int32_t rd, int32_t offset, int32_t width, MDynWriter* writer);
// About rn / divisor, towards minus infinity. Exact for powers of two, else only for small values: by 11 from 7,282 on
// and by 9 from 9,369 on it can be one off.
ZEL_EXPORT int32_t MDivConst(int32_t rd, int32_t rn, int32_t scratch, int32_t divisor, MDynWriter* writer);
ZEL_EXPORT int32_t MMulConst(int32_t rd, int32_t rn, int32_t scratch, int32_t factor, MDynWriter* writer);

}  // extern "C"
