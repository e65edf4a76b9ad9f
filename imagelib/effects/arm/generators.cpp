#include "imagelib/effects/arm/generators.h"

#include "imagelib/effects/arm/arm.h"
#include "imagelib/postprocess/arm/code_block.h"

namespace effects::arm {

namespace {

// r3 goes along, so that the stack stays aligned to 8 bytes.
constexpr uint32_t kSaved = 0x0ff8, kLinkBit = 1 << 14, kCounterBit = 1 << 15;

// One loop for each plane, one after the other, or one for all.
Result makeRoutine(const Stage& stage, bool inBlocks, bool multipliesHalves, Routine& routine) {
    const auto emit = [&](MDynWriter& writer) {
        Assembler code(writer);
        code.push(kSaved | kLinkBit);
        code.addConstant(sp, sp, -static_cast<int32_t>(sizeof(Frame)));
        code.str(r0, sp, offsetof(Frame, call));
        for (int plane = 0; plane < stage.layout.planeCount; ++plane) {
            if ((plane ? stage.chroma : stage.luma) != PlaneRule::Written) continue;
            Loop loop(stage, plane, inBlocks, multipliesHalves, code);
            stage.routines.body->write(loop);
            if (stage.routines.body->isForAllPlanes) break;
        }
        code.addConstant(sp, sp, sizeof(Frame));
        code.pop(kSaved | kCounterBit);
    };
    return makeCode(emit, routine.code, routine.entry);
}

}  // namespace

Result MIP_Compile_1x(Stage& stage, bool multipliesHalves) {
    return makeRoutine(stage, false, multipliesHalves, stage.routines.pixels);
}

Result MIP_Compile_4x(Stage& stage, bool multipliesHalves) {
    const Blocks blocks = stage.routines.body->blocks;
    if (blocks != Blocks::OfAll && blocks != (isRgb(stage.layout) ? Blocks::OfRgb : Blocks::OfPlanes)) return kOk;
    return makeRoutine(stage, true, multipliesHalves, stage.routines.blocks);
}

Result compile(Stage& stage, uint32_t mode) {
    const bool multipliesHalves = mode >= 2 && mode <= 4;
    stage.routines.body = bodyFor(stage);
    const Window window = stage.routines.body->readsAround ? stage.effect->window(stage) : Window{};
    stage.routines.above = window.above;
    stage.routines.below = window.below;
    ZEL_TRY(MIP_Compile_1x(stage, multipliesHalves));
    return MIP_Compile_4x(stage, multipliesHalves);
}

}  // namespace effects::arm
