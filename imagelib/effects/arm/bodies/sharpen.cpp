/*
 * Generates a sharpening loop for 5-6-5 pixels that compares each pixel with the 3 by 3 square
 * around it. Sums of three pixels, one above the other, move from kNext to kHere to kBefore as the
 * loop goes right, so a step reads just one new column. The colour fields are added up together in
 * one word, and takeField separates them. The luma of the edge, times the row's strength, then
 * becomes one change for all channels.
 */
#include "imagelib/effects/arm/bodies/bodies.h"
#include "imagelib/effects/arm/bodies/colours.h"
#include "imagelib/effects/neighbour/states.h"

namespace effects::arm {

namespace {

constexpr Register kAbove = r8, kBelow = r9, kBefore = r10, kHere = r11;  // sums of three pixels, one above the other
enum Own { kLastColumn, kFields, kNext, kStrength };

// The fields of 5-6-5 pixels in one word, with room for sums: the middle one comes to lie above the others.
constexpr int32_t kSpread = 0x07E0F81F;

// Overwrites r12 and lr, so neither may be the target or hold what the caller still needs.
void addColumn(Assembler& code, Register to, int32_t offset) {
    constexpr Register kMask = r12, kPixel = lr;
    code.ldr(kMask, sp, ownWord(kFields));
    code.mov(to, 0);
    for (const Register row : {kAbove, kFrom, kBelow}) {
        code.ldrh(kPixel, row, offset);
        // The mask takes the middle field from the upper copy, at bit 21, and the others from the
        // lower one, at bits 0 and 11. Nine pixels add up to at most 9 * 63 = 567 and 9 * 31 =
        // 279, so no field runs into the next.
        code.orWith(kPixel, kPixel, lsl(kPixel, 16));
        code.andWith(kPixel, kPixel, kMask);
        code.add(to, to, kPixel);
    }
}

// One field of such a sum, as wide as a byte's.
void takeField(Assembler& code, Register to, Register sum, int shift) {
    if (shift == 5) {
        code.mov(to, lsr(sum, 21));
        code.mov(to, lsl(to, 2));
    } else {
        // The left shift drops the fields above this one, and the right shift what lies below.
        code.mov(to, lsl(sum, shift ? 11 : 21));
        code.mov(to, lsr(to, shift ? 22 : 21));
        code.mov(to, lsl(to, 3));
    }
}

}  // namespace

// Only where edges are strong, and by the same amount in all channels.
void MDyn_Sharpen(Loop& loop) {
    constexpr int32_t kWeak = 48;
    constexpr Register kSum = r7, kEdges[3] = {r12, lr, r3}, kChange = r12, kLuma = lr;
    Assembler& code = loop.code;
    loop.write(
        [&] {
            loop.loadRow(kAbove, -1);
            loop.loadRow(kBelow, 1);
            code.setConstant(r3, kSpread);
            code.str(r3, sp, ownWord(kFields));
            loop.loadTable(r3, 0);
            code.ldr(lr, sp, offsetof(Frame, y));
            code.ldr(r3, r3, lsl(lr, 2));
            code.str(r3, sp, ownWord(kStrength));
            loop.loadColumn(r4);
            code.setConstant(r3, loop.stage.image.width - 1);
            code.sub(r3, r3, r4);
            code.add(r3, kTo, lsl(r3, 1));
            // The value of kTo at the picture's last column: 59 columns further on, that is 118
            // bytes more.
            code.str(r3, sp, ownWord(kLastColumn));
            // Before the picture lies its first column again.
            addColumn(code, kHere, 0);
            code.mov(kBefore, kHere);
            code.cmp(r4, 0);
            const Assembler::Jump atEdge = code.when(Condition::Equal).jump();
            addColumn(code, kBefore, -2);
            code.land(atEdge);
            FloatLuma<Single>::hold(loop);
        },
        [&] {
            code.ldr(kSum, sp, ownWord(kLastColumn));
            code.cmp(kTo, kSum);
            // Leaves the flags alone for the jump. In the last column, kHere also serves as the
            // column to its right.
            code.mov(kSum, kHere);
            const Assembler::Jump atEdge = code.when(Condition::Equal).jump();
            addColumn(code, kSum, 2);
            code.land(atEdge);
            code.str(kSum, sp, ownWord(kNext));
            code.add(kSum, kSum, kBefore);
            code.add(kSum, kSum, kHere);

            loop.pixels.read();
            for (int k = 0; k < 3; ++k) {
                takeField(code, kEdges[k], kSum, loop.stage.layout.componentShift[k]);
                code.rsb(kEdges[k], kEdges[k], lsl(kComponent[k], 3));
                // Nine times the pixel less the sum of all nine: its differences from the eight
                // neighbours, added up.
                code.add(kEdges[k], kEdges[k], kComponent[k]);
            }
            FloatLuma<Single>::make(loop, kSum, kEdges);
            // kLuma and kChange share registers with two of the edges, so the edges' luma has to
            // be made first.
            FloatLuma<Single>::make(loop, kLuma);
            code.ldr(kChange, sp, ownWord(kStrength));
            code.mul(kChange, kSum, kChange);
            code.add(kChange, kLuma, asr(kChange, 8));
            code.limitToByte(kChange, kChange);
            code.sub(kChange, kChange, kLuma);
            code.addConstant(kSum, kSum, kWeak);
            // One unsigned comparison covers both signs: edges from -48 to 48 become 0 to 96 and
            // change nothing, while -49 wraps round to a huge number and counts.
            code.cmp(kSum, 2 * kWeak);
            code.when(Condition::NotHigher).mov(kChange, 0);
            lighten(loop, kChange);
            loop.pixels.write();
            code.addConstant(kAbove, kAbove, 2);
            code.addConstant(kBelow, kBelow, 2);
            code.mov(kBefore, kHere);
            code.ldr(kHere, sp, ownWord(kNext));
        });
}

}  // namespace effects::arm
