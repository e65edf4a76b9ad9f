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

void MDyn_GrayRGB(Loop& loop) { writeLuma(loop, false); }

void MDyn_GrayNegative(Loop& loop) {
    if (isRgb(loop.stage.layout)) return writeLuma(loop, true);
    loop.write([] {},
               [&] {
                   loop.pixels.read();
                   loop.code.rsb(kComponent[0], kComponent[0], 255);
                   loop.pixels.write();
               });
}

void MDyn_MoonLight(Loop& loop) {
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

// Three tables make the brightness, and three more the colours.
void MDyn_FireLightRGB(Loop& loop) {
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
