#include "imagelib/effects/arm/bodies/bodies.h"
#include "imagelib/effects/arm/bodies/colours.h"
#include "imagelib/effects/colour/monochrome_tables.h"

namespace effects::arm {

namespace {

void writeLuma(Loop& loop, bool isNegative) {
    constexpr Luma15 kLuma = {{r8, r9, r10}};
    Assembler& code = loop.code;
    loop.write([&] { kLuma.hold(code); },
               [&] {
                   loop.pixels.read();
                   kLuma.make(loop, lr);
                   if (isNegative) code.rsb(lr, lr, 255);
                   for (const Register component : kComponent) code.mov(component, lr);
                   loop.pixels.write();
               });
}

}  // namespace

void writeGray(Loop& loop) { writeLuma(loop, false); }

void writeGrayNegative(Loop& loop) {
    if (isRgb(loop.stage.layout)) return writeLuma(loop, true);
    loop.write([] {},
               [&] {
                   loop.pixels.read();
                   loop.code.rsb(kComponent[0], kComponent[0], 255);
                   loop.pixels.write();
               });
}

void writeMoonlight(Loop& loop) {
    constexpr Register kLight = lr;
    constexpr int32_t kDusk = 35, kTints[3] = {-24, 6, 34};
    const bool isRgb = effects::isRgb(loop.stage.layout);
    Assembler& code = loop.code;
    loop.write([&] { FloatLuma<Double>::hold(loop); },
               [&] {
                   loop.pixels.read();
                   FloatLuma<Double>::make(loop, kLight);
                   code.addConstant(kLight, kLight, -kDusk);
                   code.limitToByte(kLight, kLight);
                   for (int k = 0; k < loop.pixels.count(); ++k) {
                       code.addConstant(kComponent[k], kLight, isRgb ? kTints[k] : 0);
                       code.limitToByte(kComponent[k], kComponent[k]);
                   }
                   loop.pixels.write();
               });
}

// Three tables, one behind the other, by the photo's lightness.
void writeOldPhoto(Loop& loop) {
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

// Chroma weighs in on the tone, and the tone decides all three: one loop for all planes. Chroma is written with the
// last pixel that shares it.
void writeOldPhotoYuv(Loop& loop) {
    constexpr Register kU = r8, kV = r9, kColumn = r10, kTables = r11, kSum = r12, kTone = r4, kSample = r5;
    constexpr int kToU = 0, kToV = 1, kIsLastRow = 2;  // words on the stack
    const Cell cell = cellOf(loop.stage.layout, 2);
    const Operand column = lsr(kColumn, cell.across - 1);
    Assembler& code = loop.code;
    loop.write(
        [&] {
            code.ldr(r3, sp, offsetof(Frame, call));
            code.ldr(kColumn, r3, offsetof(Call, x));
            code.ldr(r4, r3, offsetof(Call, y));
            code.ldr(r5, sp, offsetof(Frame, y));
            code.mov(r4, lsr(r4, cell.down - 1));
            code.rsb(r4, r4, lsr(r5, cell.down - 1));
            code.setConstant(r6, kLineSize);
            for (int plane = 1; plane < 3; ++plane) {
                const Register from = plane == 1 ? kU : kV;
                code.ldr(lr, r3, static_cast<int32_t>(offsetof(Call, planes)) + plane * int32_t{sizeof(PlaneCall)});
                code.mla(lr, r6, r4, lr);
                code.ldr(from, lr, offsetof(Line, from));
                code.ldr(lr, lr, offsetof(Line, to));
                code.sub(from, from, column);
                code.sub(lr, lr, column);
                code.str(lr, sp, ownWord(plane == 1 ? kToU : kToV));
            }
            code.ldr(r4, sp, offsetof(Frame, lines));
            code.cmp(r4, 1);
            code.when(Condition::Equal).mov(r5, 1);
            if (cell.down == 1) code.mov(r5, 1);
            code.str(r5, sp, ownWord(kIsLastRow));
            loop.loadTable(kTables, 0);
        },
        [&] {
            code.ldrb(kTone, kFrom, Then{1});
            code.ldrb(kSample, kU, column);
            code.add(kSum, kTables, lsl(kSample, 1));
            code.ldrh(kSum, kSum);
            code.ldrb(kSample, kV, column);
            code.add(lr, kTables, lsl(kSample, 1));
            code.addConstant(lr, lr, offsetof(OldPhotoYuv, v));
            code.ldrh(lr, lr);
            code.add(kSum, kSum, lr);
            code.add(kTone, kTone, lsr(kSum, 7));
            code.addConstant(kTone, kTone, -89);
            code.limitToByte(kTone, kTone);
            code.add(kTone, kTables, kTone);
            code.ldrb(kTone, kTone, offsetof(OldPhotoYuv, tone));
            code.add(kTone, kTables, kTone);
            code.ldrb(kSample, kTone, offsetof(OldPhotoYuv, c));
            code.strb(kSample, kTo, Then{1});

            code.mov(lr, kColumn);
            code.cmp(kTo, kEnd);
            code.when(Condition::Equal).mov(lr, 1);
            if (cell.across == 1) code.mov(lr, 1);
            code.ldr(kSum, sp, ownWord(kIsLastRow));
            code.andWith(lr, lr, kSum);
            code.tst(lr, 1);
            const Assembler::Jump toNext = code.when(Condition::Equal).jump();
            for (int plane = 1; plane < 3; ++plane) {
                code.ldrb(kSample, kTone,
                          static_cast<int32_t>(offsetof(OldPhotoYuv, c)) + plane * int32_t{sizeof(Table)});
                code.ldr(lr, sp, ownWord(plane == 1 ? kToU : kToV));
                code.strb(kSample, lr, column);
            }
            code.land(toNext);
            code.addConstant(kColumn, kColumn, 1);
        });
}

// Three tables make the brightness, and three more the colours.
void writeFireLight(Loop& loop) {
    constexpr Register kParts[3] = {r8, r9, r10}, kColors = r11, kPart = r12, kLight = lr;
    constexpr auto kTable = static_cast<int32_t>(sizeof(Table));
    Assembler& code = loop.code;
    loop.write(
        [&] {
            loop.loadTable(kParts[0], 0);
            for (int k = 1; k < 3; ++k) code.addConstant(kParts[k], kParts[0], k * kTable);
            loop.loadTable(kColors, 1);
        },
        [&] {
            loop.pixels.read();
            code.ldrb(kLight, kParts[0], kComponent[0]);
            for (int k = 1; k < 3; ++k) {
                code.ldrb(kPart, kParts[k], kComponent[k]);
                code.add(kLight, kLight, kPart);
            }
            code.add(kLight, kLight, kColors);
            for (int k = 0; k < 3; ++k) code.ldrb(kComponent[k], kLight, k * kTable);
            loop.pixels.write();
        });
}

}  // namespace effects::arm
