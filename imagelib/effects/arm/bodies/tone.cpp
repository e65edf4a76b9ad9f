/*
 * Generates three loops that change tones through tables, which they load at the start of a row
 * and index with values made from the pixel. The first turns a brightness into one change for all
 * channels, the second picks a table by makeMost's value and sends each channel through it. The
 * third turns channels into light, multiplies them by a 3 by 3 matrix and turns the results back,
 * with a table at either end.
 */
#include "imagelib/effects/arm/bodies/bodies.h"
#include "imagelib/effects/arm/bodies/colours.h"
#include "imagelib/effects/auto/light.h"
#include "imagelib/effects/corrections/states.h"

namespace effects::arm {

// All channels move as far as their brightness does.
void MDyn_HighlightShadow(Loop& loop) {
    constexpr Register kCurve = r8, kChange = r9, kBrightness = lr;
    Assembler& code = loop.code;
    loop.write([&] { loop.loadTable(kCurve, 0); },
               [&] {
                   loop.pixels.read();
                   if (isRgb(loop.stage.layout)) {
                       makeMost(code, kBrightness);
                       for (const Register channel : kComponent) code.add(kBrightness, kBrightness, channel);
                       // A mean of four values, the channels and what makeMost left: 200 with 200,
                       // 100 and 60 gives 560 / 4 = 140. If the curve holds 160 there, lighten
                       // gets 20.
                       code.mov(kBrightness, lsr(kBrightness, 2));
                       code.ldrb(kChange, kCurve, kBrightness);
                       code.sub(kChange, kChange, kBrightness);
                       lighten(loop, kChange);
                   } else {
                       code.ldrb(kComponent[0], kCurve, kComponent[0]);
                   }
                   loop.pixels.write();
               });
}

void MDyn_DynamicLighting(Loop& loop) {
    constexpr Register kTables = r8, kShown = lr;
    Assembler& code = loop.code;
    loop.write([&] { loop.loadTable(kTables, 0); },
               [&] {
                   loop.pixels.read();
                   makeMost(code, kShown);
                   // Each value of kShown has a table of 256 bytes, one for each value of a
                   // channel: the one for 3 begins at byte 768.
                   code.add(kShown, kTables, lsl(kShown, 8));
                   for (const Register channel : kComponent) code.ldrb(channel, kShown, channel);
                   loop.pixels.write();
               });
}

void MDyn_WhiteBalance(Loop& loop) {
    constexpr uint32_t kStepBits = 13;
    // Sums are limited to 13 bits, 0 to 8191, before they index kFromLight. The assertion ties
    // that range to the number of light steps.
    static_assert(kLightSteps == 1 << kStepBits);
    constexpr Register kToLight = r8, kFromLight = r9;
    constexpr Register kLessRed = r10, kLessBlue = r11, kSum = r12, kNumber = lr;
    constexpr Register kRed = kComponent[0], kGreen = kComponent[1], kBlue = kComponent[2];
    const MIPWBCoefficients& light = stateOf<WhiteBalanceState>(loop.stage).light;
    Assembler& code = loop.code;
    const auto limited = [&](Register to, Register from, int32_t most) {
        code.setConstant(kNumber, most);
        code.cmp(from, kNumber);
        if (to != from) code.mov(to, from);
        // Still uses the flags of the cmp, which the mov before it leaves alone. Where the
        // registers differ, the source keeps its full value.
        code.when(Condition::Greater).mov(to, kNumber);
    };
    // One row of the matrix, which lies on the stack.
    const auto sum = [&](int row, Register blue, Register red) {
        const Register channels[3] = {blue, kGreen, red};
        for (int i = 0; i < 3; ++i) {
            code.ldr(kNumber, sp, ownWord(3 * row + i));
            // The first product starts the sum and the other two are added. As the result is
            // shifted down by 13, a matrix entry of 8192 counts as one.
            i ? code.mla(kSum, channels[i], kNumber, kSum) : code.mul(kSum, channels[i], kNumber);
        }
    };
    loop.write(
        [&] {
            loop.loadTable(kToLight, 0);
            loop.loadTable(kFromLight, 1);
            for (int i = 0; i < 9; ++i) {
                code.setConstant(kNumber, light.matrix[i]);
                code.str(kNumber, sp, ownWord(i));
            }
        },
        [&] {
            loop.pixels.read();
            for (const Register channel : kComponent) code.ldr(channel, kToLight, lsl(channel, 2));
            // Red and blue are kept in both forms: each counts in full for its own row of the
            // matrix and limited for the other rows. Green is limited for all three.
            limited(kLessRed, kRed, light.white[2]);
            limited(kGreen, kGreen, light.white[1]);
            limited(kLessBlue, kBlue, light.white[0]);
            sum(0, kBlue, kLessRed);
            // Blue may be overwritten here, because the two rows that follow take kLessBlue.
            code.limitToBits(kStepBits, kBlue, asr(kSum, 13));
            sum(1, kLessBlue, kLessRed);
            code.limitToBits(kStepBits, kLessRed, asr(kSum, 13));  // the new green: the old one is still wanted
            sum(2, kLessBlue, kRed);
            code.limitToBits(kStepBits, kRed, asr(kSum, 13));
            code.ldrb(kRed, kFromLight, kRed);
            code.ldrb(kGreen, kFromLight, kLessRed);
            code.ldrb(kBlue, kFromLight, kBlue);
            loop.pixels.write();
        });
}

}  // namespace effects::arm
