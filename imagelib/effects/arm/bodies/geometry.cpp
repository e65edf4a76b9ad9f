/*
 * Writes loops that fetch each pixel from another place of the source: mirrored, turned, or moved
 * along the line to the middle. Each loop has two parts, one that prepares registers and one that
 * makes a sample. The first finds its starting column, and the row if needed, through lr, as the
 * numbers that placeAt gives. The second goes on from there by additions, across() pixels at a
 * time. What is known while the code is written, such as the width or the smooth setting, becomes
 * a constant or decides which instructions are written.
 */
#include "imagelib/effects/arm/bodies/bodies.h"
#include "imagelib/effects/arm/bodies/places.h"
#include "imagelib/effects/geometry/states.h"

namespace effects::arm {

// --- Mirror

// Part of a photo must have the columns that its own ones mirror.
bool lacksMirrored(const Stage& stage, const Rect& area) {
    const int32_t width = stage.image.width;
    // Column right - 1 mirrors column width - right, the leftmost one needed. At width 10, an area
    // from 6 to 8 needs column 2 and lacks it; an area from 2 to 8 has it.
    return area.right > width / 2 && width - area.right < area.left;
}

// The right half becomes the left one's mirror image: samples are copied on the way to the middle, and back again.
void MDyn_Mirror(Loop& loop) {
    constexpr Register kLeft = r8, kX = r9, kColumn = r10, kSource = r11;
    const int32_t width = loop.stage.image.width, bytes = loop.pixels.bytes(), across = loop.across();
    const int32_t middle = width / 2 / across;
    // Samples that stand for several pixels have always been taken from one pixel further right.
    const int32_t mirrored = across == 1 ? width - 1 : width;
    // For single pixels, width 5 gives middle 2 and 4 - 2 = 2, so column 2 is its own image. Width
    // 4 gives 3 - 2 = 1, so column 2 repeats column 1.
    const bool isAlone = (mirrored - middle * across - (across - 1)) / across == middle;  // mirrors itself
    Assembler& code = loop.code;
    Places places(loop);
    loop.write(
        [&] {
            code.ldr(kX, lr, offsetof(Line, numbers.column));
            code.mov(kColumn, lsr(kX, log2Of(across)));
            code.setConstant(kLeft, middle);
            code.sub(kLeft, kLeft, kColumn);

            code.setConstant(kSource, mirrored);
            code.sub(kSource, kSource, kX);
            // The way from this sample to its mirror image, for rows that begin in the right half.
            // At width 10, column 7 gives 9 - 7 - 7 = -5 and so reads column 2.
            code.rsb(kSource, kColumn, lsr(kSource, log2Of(across)));
            code.setConstant(r3, width / 2);
            code.cmp(kX, r3);
            code.setConstant(r3, bytes);
            code.when(Condition::GreaterEqual).mla(kFrom, r3, kSource, kFrom);
        },
        [&] {
            places.copy(kFrom, r3);
            // The flags of this countdown steer both additions below. The source moves right
            // before the middle and left after it. At exactly zero it stays, unless the middle
            // mirrors itself: width 4 reads columns 0, 1, 1, 0, and width 5 reads 0, 1, 2, 1, 0.
            code.settingFlags().addConstant(kLeft, kLeft, -1);
            code.when(isAlone ? Condition::GreaterEqual : Condition::Greater).addConstant(kFrom, kFrom, bytes);
            code.when(Condition::Less).addConstant(kFrom, kFrom, -bytes);
        });
}

// Places in pixels, also for planes with fewer samples; the loops allow for across() themselves.
Numbers placeAt(const Stage&, const Rect&, int, int32_t x, int32_t y) {
    return {static_cast<uint32_t>(y), static_cast<uint32_t>(x)};
}

// --- Straighten: pixels come from a turned picture

void MDyn_Straighten(Loop& loop) {
    constexpr Register kTerms = r8, kRowX = r9, kX = r11, kY = r12;
    constexpr int kRowY = Places::kOwn;  // a word on the stack
    using Term = StraightenState::Term;
    const bool isSmooth = stateOf<StraightenState>(loop.stage).record.smooth;
    Assembler& code = loop.code;
    Places places(loop);
    // The address of the pixel there, or of one beside it.
    const auto find = [&](Register to, int32_t right, int32_t down) {
        code.mov(r4, asr(kX, 16));
        code.mov(r5, asr(kY, 16));
        code.addConstant(r4, r4, right);
        code.addConstant(r5, r5, down);
        places.limitColumn(r4, lr);
        places.limitRow(r5, lr);
        places.find(to, r4, r5, lr);
    };
    loop.write(
        [&] {
            places.beginRow();
            code.ldr(r3, lr, offsetof(Line, numbers.column));
            code.ldr(r4, lr, offsetof(Line, numbers.row));
            static_assert(sizeof(Term) == 16);
            // Table 0 has a Term for each column and table 1 one for each row. A place is the sum
            // of both, so no pixel needs a multiplication to find it.
            loop.loadTable(kTerms, 0);
            code.add(kTerms, kTerms, lsl(r3, 4));
            loop.loadTable(r5, 1);
            code.add(r5, r5, lsl(r4, 4));
            // Places in such pictures need the lower halves only.
            code.ldr(kRowX, r5, offsetof(Term, x));
            code.ldr(r5, r5, offsetof(Term, y));
            code.str(r5, sp, ownWord(kRowY));
        },
        [&] {
            code.ldr(kX, kTerms, offsetof(Term, x));
            code.ldr(kY, kTerms, offsetof(Term, y));
            // Used up before the first search, which overwrites r4.
            code.ldr(r4, sp, ownWord(kRowY));
            code.addConstant(kTerms, kTerms, loop.across() * static_cast<int32_t>(sizeof(Term)));
            code.add(kX, kX, kRowX);
            code.add(kY, kY, r4);
            if (!isSmooth) {
                find(r6, 0, 0);
                places.copy(r6, r3);
                return;
            }
            constexpr Register kUpperLeft = r0, kLowerLeft = r3, kUpperRight = r6, kLowerRight = r10;
            find(kUpperLeft, 0, 0);
            find(kLowerLeft, 0, 1);
            find(kUpperRight, 1, 0);
            find(kLowerRight, 1, 1);
            // The addresses needed the whole numbers. Only now may these be cut off, which leaves
            // the lower 16 bits as weights.
            for (const Register part : {kX, kY}) {
                code.mov(part, lsl(part, 16));
                code.mov(part, lsr(part, 16));
            }
            // Moves a towards b by part / 65536 of their difference: from 10 to 20 with 32768 it
            // reaches 15. The value in b is lost.
            const auto mix = [&](Register a, Register b, Register part) {
                code.sub(b, b, a);
                loop.addHighProduct(a, part, b, a);
            };
            for (int i = 0; i < loop.pixels.bytes(); ++i) {
                code.ldrb(r4, kUpperLeft, i);
                code.ldrb(r5, kLowerLeft, i);
                mix(r4, r5, kY);
                code.ldrb(r5, kUpperRight, i);
                code.ldrb(lr, kLowerRight, i);
                mix(r5, lr, kY);
                mix(r4, r5, kX);
                places.writeByte();
            }
        });
}

// --- Warping: pixels come from nearer to the middle, or from further away

void MDyn_Warping(Loop& loop) {
    constexpr Register kColumns = r8, kRow = r9, kAcross = r10, kDown = r11, kScales = r12, kScale = r5;
    const int32_t width = loop.stage.image.width, height = loop.stage.image.height;
    Assembler& code = loop.code;
    Places places(loop);
    loop.write(
        [&] {
            places.beginRow();
            code.ldr(r3, lr, offsetof(Line, numbers.column));
            code.ldr(r4, lr, offsetof(Line, numbers.row));
            loop.loadTable(kScales, 0);
            loop.loadTable(kColumns, 1);
            code.add(kColumns, kColumns, lsl(r3, 2));
            loop.loadTable(kRow, 2);
            code.ldr(kRow, kRow, lsl(r4, 2));
            // Twice the way from the middle.
            code.mov(kAcross, lsl(r3, 1));
            // For column x this is 2x + 1 - width, a whole number even if the middle lies between
            // two pixels. The way down is height - 1 - 2y, so it is positive in the upper half.
            code.addConstant(kAcross, kAcross, 1 - width);
            code.setConstant(kDown, height - 1);
            code.sub(kDown, kDown, lsl(r4, 1));
        },
        [&] {
            code.ldr(r4, kColumns, Then{4 * loop.across()});
            code.add(r4, r4, kRow);
            // The sum of the column's and the row's entries is the index of the scale. From 1024
            // on, the scale is 16384, which leaves a pixel where it is.
            code.cmp(r4, 1024);
            code.when(Condition::Less).ldr(kScale, kScales, lsl(r4, 2));
            code.when(Condition::GreaterEqual).mov(kScale, 16384);
            // At width 9 and scale 16384, column 2 has -4 in kAcross: -65536 + 139264 = 73728, and
            // shifted by 15 that is column 2 again.
            code.setConstant(r6, 16384 * width - 8192);
            code.mla(r4, kScale, kAcross, r6);
            code.mov(r4, asr(r4, 15));
            code.setConstant(r6, 16384 * height - 8192);
            code.mla(r3, kScale, kDown, r6);
            code.setConstant(r6, height - 1);
            // Rows were counted from the bottom and are turned round here. This overwrites the
            // scale in r5, so both products must be done.
            code.sub(r5, r6, asr(r3, 15));
            code.addConstant(kAcross, kAcross, 2 * loop.across());
            places.limitColumn(r4, lr);
            places.limitRow(r5, lr);
            places.find(r6, r4, r5, lr);
            places.copy(r6, r3);
        });
}

}  // namespace effects::arm
