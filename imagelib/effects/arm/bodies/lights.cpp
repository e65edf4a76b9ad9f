#include "imagelib/effects/arm/bodies/bodies.h"
#include "imagelib/effects/arm/bodies/colours.h"
#include "imagelib/effects/arm/bodies/distance.h"
#include "imagelib/effects/colour/states.h"

namespace effects::arm {

// The sum of a column's and a row's weight is the gain, in 256ths.
void MDyn_Glow(Loop& loop) {
    constexpr Register kColumns = r8, kOfRow = r9, kLuma = r10, kGain = lr;
    const bool isRgb = effects::isRgb(loop.stage.layout);
    Assembler& code = loop.code;
    loop.write(
        [&] {
            FloatLuma<Single>::hold(loop);
            loop.loadTable(kColumns, 0);
            loop.loadColumn(lr);
            code.add(kColumns, kColumns, lsl(lr, 2));
            loop.loadTable(kOfRow, 1);
            code.ldr(lr, sp, offsetof(Frame, y));
            code.ldr(kOfRow, kOfRow, lsl(lr, 2));
            if (isRgb) code.addConstant(kOfRow, kOfRow, -256);
        },
        [&] {
            loop.pixels.read();
            code.ldr(kGain, kColumns, Then{4});
            code.add(kGain, kGain, kOfRow);
            if (isRgb) {
                FloatLuma<Single>::make(loop, kLuma);
                code.mul(kGain, kLuma, kGain);
                lighten(loop, asr(kGain, 8));
            } else {
                code.mul(kGain, kComponent[0], kGain);
                code.limitToByte(kComponent[0], asr(kGain, 8));
            }
            loop.pixels.write();
        });
}

// --- Circles

void MDyn_Spotlight(Loop& loop) {
    constexpr Distance kDistance = {r8, r9};
    constexpr Register kSquaredRadius = r10, kGain = r11, kLight = r12, kScratch = r7;
    constexpr int64_t kFarthest = int64_t{1} << 30;  // pictures are so small that squared distances lie below this
    const auto& state = stateOf<SpotlightState>(loop.stage);
    Assembler& code = loop.code;
    loop.write(
        [&] {
            kDistance.begin(loop, state.x, state.y);
            code.setConstant(kSquaredRadius, static_cast<int32_t>(std::min(state.squaredRadius, kFarthest)));
        },
        [&] {
            loop.pixels.read();
            kDistance.next(loop, lr);
            // How dark it is, in 65536ths. Outside the circle nothing is gained.
            code.setConstant(kScratch, state.factor);
            code.mov(kLight, lsr(lr, std::min(state.shift, 31)));
            code.mul(kLight, kScratch, kLight);
            code.cmp(lr, kSquaredRadius);
            code.when(Condition::GreaterEqual).mov(kLight, 65536);
            code.setConstant(kScratch, state.kEdge);
            code.cmp(kLight, kScratch);
            code.rsb(kLight, kLight, 65536);
            code.mov(kGain, 65536);
            code.when(Condition::Less).mov(kGain, lsr(kLight, 1));
            code.when(Condition::Less).add(kGain, kGain, lsl(kLight, 2));
            for (int k = 0; k < loop.pixels.count(); ++k) {
                code.mov(lr, lsr(kComponent[k], 2));
                code.add(lr, lr, lsr(kComponent[k], 4));
                code.mul(lr, kGain, lr);
                code.limitToByte(kComponent[k], asr(lr, 16));
            }
            loop.pixels.write();
        });
}

void MDyn_FocalWhiteBlack(Loop& loop) {
    constexpr Distance kDistance = {r8, r9};
    constexpr Register kSquaredRadius = r10, kGrayness = r11, kMost = r12, kScratch = r7;
    const auto& state = stateOf<FocalGrayState>(loop.stage);
    const auto squaredRadius = static_cast<int32_t>(state.squaredRadius);
    Assembler& code = loop.code;
    loop.write(
        [&] {
            kDistance.begin(loop, state.x, state.y);
            code.setConstant(kSquaredRadius, squaredRadius);
        },
        [&] {
            loop.pixels.read();
            kDistance.next(loop, lr);
            code.setConstant(kScratch, squaredRadius / 4);
            code.cmp(lr, kScratch);
            const Assembler::Jump toColor = code.when(Condition::Less).jump();
            code.setConstant(kScratch, static_cast<int32_t>(state.factor));
            code.mul(kGrayness, kScratch, lr);
            code.mov(kGrayness, lsr(kGrayness, state.shift));
            code.addConstant(kGrayness, kGrayness, -21845);
            code.cmp(lr, kSquaredRadius);
            code.when(Condition::Greater).mov(kGrayness, 65536);
            makeMost(code, kMost);
            saturate(loop, kGrayness, kMost, lr);
            code.land(toColor);
            loop.pixels.write();
        });
}

}  // namespace effects::arm
