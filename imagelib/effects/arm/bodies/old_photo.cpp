#include "imagelib/effects/arm/bodies/bodies.h"
#include "imagelib/effects/arm/bodies/colours.h"
#include "imagelib/effects/colour/monochrome_tables.h"

namespace effects::arm {

// Three tables, one behind the other, by the photo's lightness.
void MDyn_OldPhoto(Loop& loop) {
    constexpr Register kTables = r8, kLeast = r9, kLightness = lr;
    Assembler& code = loop.code;
    loop.write([&] { loop.loadTable(kTables, 0); },
               [&] {
                   loop.pixels.read();
                   makeMost(code, kLightness);
                   makeLeast(code, kLeast);
                   code.add(kLightness, kLightness, kLeast);
                   code.add(kLightness, kTables, lsr(kLightness, 1));
                   for (int k = 0; k < 3; ++k)
                       code.ldrb(kComponent[k], kLightness, k * static_cast<int32_t>(sizeof(Table)));
                   loop.pixels.write();
               });
}

// --- In planes, chroma weighs in on the tone, and the tone decides all three: one loop for all planes. Chroma is
// written with the last pixel that shares it.

namespace {

constexpr Register kU = r8, kV = r9, kTables = r11, kChroma = r12, kTone = r4, kSample = r5;

// The Lines of both, for the row that is written. Uses r3 to r6.
void findChroma(Loop& loop) {
    const int shared = cellOf(loop.stage.layout, 2).down - 1;
    Assembler& code = loop.code;
    code.ldr(r3, sp, offsetof(Frame, call));
    code.ldr(r4, r3, offsetof(Call, y));
    code.ldr(r5, sp, offsetof(Frame, y));
    code.mov(r4, lsr(r4, shared));
    code.rsb(r4, r4, lsr(r5, shared));
    code.setConstant(r6, kLineSize);
    for (int plane = 1; plane < 3; ++plane) {
        const Register line = plane == 1 ? kU : kV;
        code.ldr(line, r3, static_cast<int32_t>(offsetof(Call, planes)) + plane * int32_t{sizeof(PlaneCall)});
        code.mla(line, r6, r4, line);
    }
}

// What U in kChroma and V in lr add to the tone.
void weighChroma(Assembler& code) {
    code.add(kChroma, kTables, lsl(kChroma, 1));
    code.ldrh(kChroma, kChroma);
    code.add(lr, kTables, lsl(lr, 1));
    code.addConstant(lr, lr, offsetof(OldPhotoYuv, v));
    code.ldrh(lr, lr);
    code.add(kChroma, kChroma, lr);
}

void loadSample(Assembler& code, int plane) {
    code.ldrb(kSample, kTone, static_cast<int32_t>(offsetof(OldPhotoYuv, c)) + plane * int32_t{sizeof(Table)});
}

void writeLuma(Assembler& code, Register to, Register from) {
    code.ldrb(kTone, from, Then{1});
    code.add(kTone, kTone, lsr(kChroma, 7));
    code.addConstant(kTone, kTone, -89);
    code.limitToByte(kTone, kTone);
    code.add(kTone, kTables, kTone);
    code.ldrb(kTone, kTone, offsetof(OldPhotoYuv, tone));
    code.add(kTone, kTables, kTone);
    loadSample(code, 0);
    code.strb(kSample, to, Then{1});
}

// Four pixels, and those below them that share their chroma.
void MDyn_OldPhotoYUV4x2(Loop& loop) {
    constexpr Register kFromBelow = r3, kToBelow = r6, kToU = r7, kToV = r10;
    const Cell cell = cellOf(loop.stage.layout, 2);
    Assembler& code = loop.code;
    loop.rows = cell.down;
    int column = 0;
    loop.write(
        [&] {
            findChroma(loop);
            code.ldr(kToU, kU, offsetof(Line, to));
            code.ldr(kToV, kV, offsetof(Line, to));
            code.ldr(kU, kU, offsetof(Line, from));
            code.ldr(kV, kV, offsetof(Line, from));
            if (cell.down == 2) {
                code.ldr(kFromBelow, lr, kLineSize + static_cast<int32_t>(offsetof(Line, from)));
                code.ldr(kToBelow, lr, kLineSize + static_cast<int32_t>(offsetof(Line, to)));
            }
            loop.loadTable(kTables, 0);
        },
        [&] {
            if (column++ % cell.across == 0) {
                code.ldrb(kChroma, kU, Then{1});
                code.ldrb(lr, kV, Then{1});
                weighChroma(code);
            }
            writeLuma(code, kTo, kFrom);
            if (cell.down == 2) writeLuma(code, kToBelow, kFromBelow);
            if (column % cell.across) return;
            for (int plane = 1; plane < 3; ++plane) {
                loadSample(code, plane);
                code.strb(kSample, plane == 1 ? kToU : kToV, Then{1});
            }
        });
}

}  // namespace

void MDyn_OldPhotoYUV(Loop& loop) {
    if (loop.pixels.perStep() > 1) return MDyn_OldPhotoYUV4x2(loop);
    constexpr Register kColumn = r10;
    constexpr int kToU = 0, kToV = 1, kIsLastRow = 2;  // words on the stack
    const Cell cell = cellOf(loop.stage.layout, 2);
    const Operand column = lsr(kColumn, cell.across - 1);
    Assembler& code = loop.code;
    loop.write(
        [&] {
            findChroma(loop);
            loop.loadColumn(kColumn);
            for (const Register chroma : {kU, kV}) {
                code.ldr(lr, chroma, offsetof(Line, to));
                code.sub(lr, lr, column);
                code.str(lr, sp, ownWord(chroma == kU ? kToU : kToV));
                code.ldr(chroma, chroma, offsetof(Line, from));
                code.sub(chroma, chroma, column);
            }
            // Of two rows that share chroma, the odd one is the last.
            code.ldr(r5, sp, offsetof(Frame, y));
            code.ldr(r4, sp, offsetof(Frame, lines));
            code.cmp(r4, 1);
            code.when(Condition::Equal).mov(r5, 1);
            if (cell.down == 1) code.mov(r5, 1);
            code.str(r5, sp, ownWord(kIsLastRow));
            loop.loadTable(kTables, 0);
        },
        [&] {
            code.ldrb(kChroma, kU, column);
            code.ldrb(lr, kV, column);
            weighChroma(code);
            writeLuma(code, kTo, kFrom);

            code.mov(lr, kColumn);
            code.cmp(kTo, kEnd);
            code.when(Condition::Equal).mov(lr, 1);
            if (cell.across == 1) code.mov(lr, 1);
            code.ldr(kChroma, sp, ownWord(kIsLastRow));
            code.andWith(lr, lr, kChroma);
            code.tst(lr, 1);
            const Assembler::Jump toNext = code.when(Condition::Equal).jump();
            for (int plane = 1; plane < 3; ++plane) {
                loadSample(code, plane);
                code.ldr(lr, sp, ownWord(plane == 1 ? kToU : kToV));
                code.strb(kSample, lr, column);
            }
            code.land(toNext);
            code.addConstant(kColumn, kColumn, 1);
        });
}

}  // namespace effects::arm
