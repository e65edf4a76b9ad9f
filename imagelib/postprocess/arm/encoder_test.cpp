/*
 * Checks the machine code encoder against a real ARM assembler. The tables pair assembly text with
 * a callback that emits the same instructions through an MDynWriter. compareWithAssembler() builds
 * one source of all texts in a table, runs the cross tools on it, cuts the binary apart at marker
 * words and compares each piece with what written() gets from the callback. That part needs
 * ZEL_ORACLES; the last test does without the tools and only compares the lengths of the counting
 * and the writing pass.
 */
#include "imagelib/postprocess/arm/encoder.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <functional>
#include <string>
#include <vector>

#include "imagelib/postprocess/arm/assembler.h"
#include "testing/folder.h"

namespace {

#ifdef ZEL_ORACLES  // the assembler runs on the build machine

using arm::Assembler, arm::Double, arm::Register, arm::Single;

// One expectation. The text may hold several instructions, parted by semicolons, or none, when the
// call must write nothing.
struct Case {
    // In branches the dot is the address of the branch itself, 8 bytes before the place from which
    // MDynBIOEx2 counts. So -12 stands beside ".-4", 12 beside ".+20" and 14 beside ".+22".
    const char* text;  // what an assembler makes the same words of
    // Runs twice, first on a writer that counts and then on one that writes, so it must make the
    // same calls both times.
    std::function<void(MDynWriter*)> emit;
};

// Modifiers and conditions act on the next instruction, so they stand before it.
const Case kInstructions[] = {
    {"and r1, r2, #0xff000000", [](auto* w) { MDynDPIEx2(kAnd, 1, 2, 0xff, 12, w); }},
    {"sub r1, r2, #7", [](auto* w) { MDynDPIEx2(kSub, 1, 2, 7, 0, w); }},
    {"mov r9, #0x3fc00", [](auto* w) { MDynDPIEx2(kMov, 9, 5, 0xff, 5, w); }},
    {"cmp r3, #4", [](auto* w) { MDynDPIEx2(kCmp, 8, 3, 4, 0, w); }},
    {"adds r1, r2, r3, asr #31", [](auto* w) { MFlag(1, w), MDynDPISEx2(kAdd, 1, 2, 3, kAsr, 31, w); }},
    {"rsblt r1, r2, r3, lsr #32", [](auto* w) { MCond(11, w), MDynDPISEx2(kRsb, 1, 2, 3, kLsr, 32, w); }},
    {"mvn r1, r14", [](auto* w) { MDynDPISEx2I3(kMvn, 1, 0, 14, w); }},
    {"tst r2, r3, ror #8", [](auto* w) { MDynDPISEx2(kTst, 0, 2, 3, kRor, 8, w); }},
    {"orr r1, r2, r3, lsl r4", [](auto* w) { MDynDPRSEx2(kOrr, 1, 2, 3, kLsl, 4, w); }},
    {"qadd r1, r3, r2", [](auto* w) { MDynDPRSEx2(kQadd, 1, 2, 3, 0, 0, w); }},
    {"qsub r1, r3, r2", [](auto* w) { MDynDPRSEx2(kQsub, 1, 2, 3, 0, 0, w); }},
    {"qdadd r1, r3, r2", [](auto* w) { MDynDPRSEx2(kQdadd, 1, 2, 3, 0, 0, w); }},
    {"qdsub r1, r3, r2", [](auto* w) { MDynDPRSEx2(kQdsub, 1, 2, 3, 0, 0, w); }},
    {"muls r1, r2, r3", [](auto* w) { MFlag(1, w), MDynMulEx2(kMul, 1, 2, 3, 0, w); }},
    {"mla r1, r2, r3, r4", [](auto* w) { MDynMulEx2(kMla, 1, 2, 3, 4, w); }},
    {"umull r1, r2, r3, r4", [](auto* w) { MDynMullEx2(kUmull, 1, 2, 3, 4, w); }},
    {"umlal r1, r2, r3, r4", [](auto* w) { MDynMullEx2(kUmlal, 1, 2, 3, 4, w); }},
    {"smull r1, r2, r3, r4", [](auto* w) { MDynMullEx2(kSmull, 1, 2, 3, 4, w); }},
    {"smlal r1, r2, r3, r4", [](auto* w) { MDynMullEx2(kSmlal, 1, 2, 3, 4, w); }},
    {"ldr r1, [r2, #-4095]", [](auto* w) { MDynLSIOEx2(kLoad, 1, 2, -4095, w); }},
    {"str r1, [r2, #4]!", [](auto* w) { MFlag(kModWriteBack, w), MDynLSIOEx2(kStore, 1, 2, 4, w); }},
    {"ldrb r1, [r2], #1", [](auto* w) { MFlag(kModByte + kModPostIndexed, w), MDynLSIOEx2(kLoad, 1, 2, 1, w); }},
    {"ldrh r1, [r2, #254]", [](auto* w) { MFlag(kModHalf, w), MDynLSIOEx2(kLoad, 1, 2, 254, w); }},
    {"strh r1, [r2], #-18", [](auto* w) { MFlag(kModHalf + kModPostIndexed, w), MDynLSIOEx2(kStore, 1, 2, -18, w); }},
    {"ldrsb r1, [r2, #3]", [](auto* w) { MFlag(kModSignedByte, w), MDynLSIOEx2(kLoad, 1, 2, 3, w); }},
    {"ldrsh r1, [r2, #6]", [](auto* w) { MFlag(kModSignedHalf, w), MDynLSIOEx2(kLoad, 1, 2, 6, w); }},
    {"pld [r2, #64]", [](auto* w) { MDynLSIOEx2(kPreload, 0, 2, 64, w); }},
    {"pld [r2, #-64]", [](auto* w) { MDynLSIOEx2(kPreload, 0, 2, -64, w); }},
    {"ldr r1, [r2, r3, lsl #2]", [](auto* w) { MDynLSROEx2(kLoad, 1, 2, 3, kLsl, 2, w); }},
    {"str r1, [r2, r3, lsl #2]", [](auto* w) { MDynLSROEx2(kStore, 1, 2, 3, kLsl, 2, w); }},
    {"strb r1, [r2, -r3, asr #1]", [](auto* w) { MFlag(kModByte, w), MDynLSROEx2(kStore, 1, 2, -3, kAsr, 1, w); }},
    {"ldrh r1, [r2, r3]!", [](auto* w) { MFlag(kModHalf + kModWriteBack, w), MDynLSROEx2(kLoad, 1, 2, 3, 0, 0, w); }},
    {"pld [r2, r3]", [](auto* w) { MDynLSROEx2(kPreload, 0, 2, 3, 0, 0, w); }},
    {"push {r3-r11, lr}",
     [](auto* w) { MFlag(kModStack + kModBlockWriteBack, w), MDynLSMEx2(kStoreMany, 13, 0x4ff8, w); }},
    {"pop {r3-r11, pc}",
     [](auto* w) { MFlag(kModStack + kModBlockWriteBack, w), MDynLSMEx2(kLoadMany, 13, 0x8ff8, w); }},
    {"ldmia r0, {r6-r9}", [](auto* w) { MFlag(kModIncrementAfter, w), MDynLSMEx2(kLoadMany, 0, 0x3c0, w); }},
    {"stmda r0, {r6-r9}", [](auto* w) { MFlag(kModDecrementAfter, w), MDynLSMEx2(kStoreMany, 0, 0x3c0, w); }},
    {"ldmib r0, {r6-r9}", [](auto* w) { MFlag(kModIncrementBefore, w), MDynLSMEx2(kLoadMany, 0, 0x3c0, w); }},
    {"bne .-4", [](auto* w) { MCond(1, w), MDynBIOEx2(kBranch, -12, w); }},
    {"bl .+20", [](auto* w) { MDynBIOEx2(kBranchLink, 12, w); }},
    {"blx .+22", [](auto* w) { MDynBIOEx2(kBranchLinkExchange, 14, w); }},
    {"bx lr", [](auto* w) { MDynBROEx2(kBranchExchange, 14, w); }},
    {"blx r3", [](auto* w) { MDynBROEx2(kBranchLinkExchange, 3, w); }},
    {"smlabt r1, r2, r3, r4", [](auto* w) { MDynDSPMULEx2(kSmla, 1, 2, 3, 4, 0, 1, w); }},
    {"smlatb r1, r2, r3, r4", [](auto* w) { MDynDSPMULEx2(kSmla, 1, 2, 3, 4, 1, 0, w); }},
    {"smlaltt r4, r1, r2, r3", [](auto* w) { MDynDSPMULEx2(kSmlal16, 1, 2, 3, 4, 1, 1, w); }},
    {"smlawt r1, r2, r3, r4", [](auto* w) { MDynDSPMULEx2(kSmlaw, 1, 2, 3, 4, 0, 1, w); }},
    {"smulbb r1, r2, r3", [](auto* w) { MDynDSPMULEx2(kSmul, 1, 2, 3, 0, 0, 0, w); }},
    {"smulwb r1, r2, r3", [](auto* w) { MDynDSPMULEx2(kSmulw, 1, 2, 3, 0, 0, 0, w); }},
    {"smlad r1, r2, r3, r4", [](auto* w) { MDynDSPMULEx2(kSmlad, 1, 2, 3, 4, 0, 0, w); }},
    {"vldr s5, [r2, #8]", [](auto* w) { Assembler(*w).ldr(Single{5}, Register::r2, 8); }},
    {"vldr d5, [r2, #8]", [](auto* w) { Assembler(*w).ldr(Double{5}, Register::r2, 8); }},
    {"vmov s5, r2", [](auto* w) { Assembler(*w).mov(Single{5}, Register::r2); }},
    {"vmov r2, s5", [](auto* w) { Assembler(*w).mov(Register::r2, Single{5}); }},
    {"vcvt.f32.s32 s5, s6", [](auto* w) { Assembler(*w).fromInteger(Single{5}, Single{6}); }},
    {"vcvt.f64.s32 d5, s7", [](auto* w) { Assembler(*w).fromInteger(Double{5}, Single{7}); }},
    {"vcvt.s32.f32 s5, s6", [](auto* w) { Assembler(*w).toInteger(Single{5}, Single{6}); }},
    {"vcvt.s32.f64 s5, d7", [](auto* w) { Assembler(*w).toInteger(Single{5}, Double{7}); }},
    {"vmul.f32 s5, s6, s7", [](auto* w) { Assembler(*w).mul(Single{5}, Single{6}, Single{7}); }},
    {"vmul.f64 d5, d6, d7", [](auto* w) { Assembler(*w).mul(Double{5}, Double{6}, Double{7}); }},
    {"vadd.f32 s5, s6, s7", [](auto* w) { Assembler(*w).add(Single{5}, Single{6}, Single{7}); }},
    {"vadd.f64 d5, d6, d7", [](auto* w) { Assembler(*w).add(Double{5}, Double{6}, Double{7}); }},
    {"usat r1, #8, r2", [](auto* w) { MDynUSATEx2(1, 2, kLsl, 0, 8, w); }},
    {"usat r1, #8, r2, asr #10", [](auto* w) { MDynUSATEx2(1, 2, kAsr, 10, 8, w); }},
    {"mov r1, r2; add r3, r4, r5; mov r6, r7",
     [](auto* w) {
         // Emitted as add, mov r6, mov r1. Moving the last word two places earlier puts mov r1 in
         // front and shifts the other two back by one, which is the order of the text.
         MDynDPISEx2I3(kAdd, 3, 4, 5, w), MDynDPISEx2I3(kMov, 6, 0, 7, w), MDynDPISEx2I3(kMov, 1, 0, 2, w);
         // Also reached while counting, when there is no block whose words could be moved.
         MDynCodeMove2(2, w);
     }},
    {".ascii \"12345\\0\\0\\0\"", [](auto* w) { MDynTableEx2("12345", 5, w); }},
};

// "#1, 28" is 1 turned right by 28 bits.
const Case kConstants[] = {
    {"mov r1, #0xff000000", [](auto* w) { MMoveConst(1, -0x1000000, w); }},
    {"mvn r1, #255", [](auto* w) { MMoveConst(1, ~255, w); }},
    {"mov r1, #1; add r1, r1, #0x300; add r1, r1, #0x20000; add r1, r1, #0x41000000",
     [](auto* w) { MMoveConst(1, 0x41020301, w); }},
    {"mov r1, #1; add r1, r1, #0; add r1, r1, #0x10000", [](auto* w) { MMoveConst(1, 0x10001, w); }},
    {"sub r1, r2, #1", [](auto* w) { MAddConst(1, 2, -1, w); }},
    {"add r1, r2, #0", [](auto* w) { MAddConst(1, 2, 0, w); }},
    {"", [](auto* w) { MAddConst(1, 1, 0, w); }},
    {"add r1, r2, #1, 28; add r1, r1, #0x1000", [](auto* w) { MSubConst(1, 2, -0x1010, w); }},
    {"and r1, r2, #0x3f00", [](auto* w) { MAndConst(1, 2, 0x3f00, w); }},
    {"cmp r1, #0xff00", [](auto* w) { MCmpConst(1, 2, 0xff00, w); }},
    {"mov r2, #1; add r2, r2, #0x100; cmp r1, r2", [](auto* w) { MCmpConst(1, 2, 0x101, w); }},
    {"add r1, pc, #0x3fc", [](auto* w) { MAddPCWithConst(1, 0x3fc, 8, w); }},
    {"add r1, pc, #2, 30; add r1, r1, #0", [](auto* w) { MAddPCWithConst(1, 8, 16, w); }},
    {"", [](auto* w) { MAddPCWithConst(1, 0x1004, 8, w); }},
    {"mov r1, r2, asr #3", [](auto* w) { MDivConst(1, 2, 3, 8, w); }},
    {"mov r1, r2", [](auto* w) { MDivConst(1, 2, 3, 1, w); }},
    {"add r1, r2, #1; add r1, r1, r1, lsl #2; add r1, r1, r1, lsl #4; add r1, r1, r1, lsl #8; mov r1, r1, asr #16",
     [](auto* w) { MDivConst(1, 2, 3, 3, w); }},
    {"mov r3, #0x33; add r3, r3, #0x3300; mla r3, r1, r3, r3; sub r1, r3, #1; mov r1, r1, asr #16",
     [](auto* w) { MDivConst(1, 1, 3, 5, w); }},
    {"mov r1, r2, lsl #2; add r1, r1, r2, lsl #3", [](auto* w) { MMulConst(1, 2, 3, 12, w); }},
    {"mov r1, r1, lsl #2; add r1, r1, r1, lsl #1", [](auto* w) { MMulConst(1, 1, 3, 12, w); }},
    {"add r1, r2, r2, lsl #1; rsb r1, r1, #0", [](auto* w) { MMulConst(1, 2, 3, -3, w); }},
    {"add r1, r2, r2, lsl #3", [](auto* w) { MMulConst(1, 2, 3, 9, w); }},
    {"mov r1, r2, lsl #1", [](auto* w) { MMulConst(1, 2, 3, 2, w); }},
    {"mov r1, #7; mul r1, r2, r1", [](auto* w) { MMulConst(1, 2, 3, 7, w); }},
    {"mov r3, #6; mul r1, r3, r1", [](auto* w) { MMulConst(1, 1, 3, 6, w); }},
    {"mov r1, #0", [](auto* w) { MMulConst(1, 2, 3, 0, w); }},
};

// Emits a case as a generator does, counting and then writing, and returns the words of the second
// pass.
std::vector<uint32_t> written(const Case& instruction) {
    MDynWriter counting;
    instruction.emit(&counting);
    // The eight spare words take what the second pass may write beyond the first one's count. They
    // also keep data() from being null when the count is 0, since a null pointer would make the
    // second writer count as well. A word that is counted but left unwritten shows up as 0xdead.
    std::vector<uint32_t> words(counting.count + 8, 0xdead);
    MDynWriter writing;
    writing.words = words.data();
    instruction.emit(&writing);
    // Pointer and count must advance together, or later words would land in the wrong place.
    EXPECT_EQ(writing.words, words.data() + writing.count) << instruction.text;
    // The length is that of the second pass, as the two may differ: 0x1004 spans 11 bits, from bit
    // 2 to bit 12, and doesn't fit the 8 that MAddPCWithConst gets, so that case expects no words
    // at all.
    words.resize(writing.count);
    return words;
}

// All cases go through the assembler at once; labels would tell where one begins, a marker word does it too.
template <size_t kCount>
void compareWithAssembler(const Case (&cases)[kCount]) {
    // Must equal the .word in the source text below. A case that has this word in its own code
    // would be cut short there.
    constexpr uint32_t kMarker = 0xdeadbeef;
    const TestFolder folder;
    const std::string source = folder / "code.s", object = folder / "code.o", binary = folder / "code.bin";
    // The architecture and the floating-point unit must cover all that the tables use, such as
    // usat, smlad and the double-precision vmul. ".arm" asks for 32-bit encodings instead of
    // Thumb.
    std::string text = ".syntax unified\n.arch armv7-a\n.fpu vfpv3\n.arm\n";
    // The marker follows each case, also the last and the empty ones, so an empty text yields a
    // marker with nothing before it.
    for (const Case& instruction : cases) text += instruction.text + std::string("\n.word 0xdeadbeef\n");
    writeFile(source, text);
    // objcopy strips the object file down to the bare code bytes. Because of the && a failure of
    // either tool gives a status other than 0.
    const std::string command = "arm-linux-gnueabihf-as -o " + object + ' ' + source +
                                " && arm-linux-gnueabihf-objcopy -O binary " + object + ' ' + binary;
    ASSERT_EQ(std::system(command.c_str()), 0);

    const std::string bytes = readFile(binary);
    // Words are taken in the byte order of the build machine, which has to be little-endian like
    // the target.
    std::vector<uint32_t> words(bytes.size() / 4);
    std::memcpy(words.data(), bytes.data(), words.size() * 4);
    auto word = words.begin();
    for (const Case& instruction : cases) {
        const auto end = std::find(word, words.end(), kMarker);
        // Stops before the step past the marker could leave the vector.
        ASSERT_NE(end, words.end());
        // Only the assembler's markers decide where the next case begins, so a case of wrong
        // length doesn't upset those after it.
        EXPECT_EQ(written(instruction), std::vector<uint32_t>(word, end)) << instruction.text;
        word = end + 1;
    }
}

// Registers mostly have different numbers within a case, so that swapped fields show. Some
// arguments must leave no trace: cmp gets 8 for rd and mov gets 5 for rn, yet the words have to
// match texts without them.
TEST(Encoder, WritesWhatAnAssemblerWrites) { compareWithAssembler(kInstructions); }
// Fixes the pieces and their order, not just the resulting value: 0x41020301 is built from its
// lowest byte up. Division by 3 multiplies n + 1 by 5 * 17 * 257 = 21845 and drops 16 bits, so 5
// gives 131070 >> 16 = 1 and 6 gives 152915 >> 16 = 2. Times 12 in place adds r1 << 1 after r1 has
// become 4 n, which makes 4 n + 8 n. In mul the target is never the first factor, which processors
// before version 6 don't allow.
TEST(Encoder, MakesConstantsOfTheExpectedPieces) { compareWithAssembler(kConstants); }

#endif

TEST(Encoder, CountsAlikeInBothPasses) {
    // Zero, both signs, the extremes, and bits that lie close together or far apart, as the length
    // of a sequence depends on the constant.
    for (const int32_t value : {0, 1, -1, 255, 256, 0x10001, 0x7fffffff, INT32_MIN, -257, 0x101010}) {
        MDynWriter counting;
        // A writer knows no end of its block, so this one must have room for all the calls below
        // together.
        uint32_t words[32];
        MDynWriter writing;
        writing.words = words;
        // The writer's pointer tells the passes apart and selects the offset for MAddPCWithConst.
        // Both offsets fit into 16 bits, and that width has to give the same number of words for
        // either.
        for (MDynWriter* writer : {&counting, &writing}) {
            MMoveConst(1, value, writer);
            MAddConst(1, 2, value, writer);
            MSubConst(1, 1, value, writer);
            MCmpConst(1, 2, value, writer);
            MMulConst(1, 2, 3, value, writer);
            // The place of a table is only known after the first pass.
            MAddPCWithConst(1, writer->words ? 0x4320 : -8, 16, writer);
        }
        EXPECT_EQ(counting.count, writing.count) << value;
        EXPECT_EQ(writing.words, words + writing.count) << value;
    }
}

}  // namespace
