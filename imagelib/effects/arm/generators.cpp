/*
 * Builds the machine code of a stage: a routine for single pixels and, where the body has one for
 * the layout, a routine for blocks. compile() chooses the body first, because all later steps read
 * it from stage.routines, then stores the window of rows and has the routines made. makeRoutine()
 * puts one entry and exit around the loops of the planes, and the body fills in each Loop.
 */
#include "imagelib/effects/arm/generators.h"

#include "imagelib/effects/arm/arm.h"
#include "imagelib/postprocess/arm/code_block.h"

namespace effects::arm {

namespace {

// r3 goes along, so that the stack stays aligned to 8 bytes.
constexpr uint32_t kSaved = 0x0ff8, kLinkBit = 1 << 14, kCounterBit = 1 << 15;

// A loop for each of the first planes, one after the other.
Result makeRoutine(Stage& stage, int planes, bool inBlocks) {
    const auto emit = [&](MDynWriter& writer) {
        Assembler code(writer);
        code.push(kSaved | kLinkBit);
        code.addConstant(sp, sp, -static_cast<int32_t>(sizeof(Frame)));
        code.str(r0, sp, offsetof(Frame, call));
        for (int plane = 0; plane < planes; ++plane) {
            // A plane with another rule gets no loop, so this routine leaves it alone.
            if ((plane ? stage.chroma : stage.luma) != PlaneRule::Written) continue;
            Loop loop(stage, plane, inBlocks, code);
            stage.routines.body->write(loop);
        }
        code.addConstant(sp, sp, sizeof(Frame));
        // The return address saved from lr is popped into the program counter, so this also
        // returns to the caller.
        code.pop(kSaved | kCounterBit);
    };
    Routine& routine = inBlocks ? stage.routines.blocks : stage.routines.pixels;
    return makeCode(emit, routine.code, routine.entry);
}

bool hasBlocks(const Stage& stage) {
    const Blocks blocks = stage.routines.body->blocks;
    return blocks == Blocks::OfAll || blocks == (isRgb(stage.layout) ? Blocks::OfRgb : Blocks::OfPlanes);
}

}  // namespace

Result MIP_Compile_Merge1x1(Stage& stage) { return makeRoutine(stage, stage.layout.planeCount, false); }
Result MIP_Compile_Liner1x1(Stage& stage) { return makeRoutine(stage, 1, false); }
Result MIP_Compile_Merge4x(Stage& stage) { return makeRoutine(stage, stage.layout.planeCount, true); }
Result MIP_Compile_Liner4x(Stage& stage) { return makeRoutine(stage, 1, true); }

Result MIP_Compile_1x(Stage& stage) {
    return stage.routines.body->isForAllPlanes ? MIP_Compile_Liner1x1(stage) : MIP_Compile_Merge1x1(stage);
}

Result MIP_Compile_4x(Stage& stage) {
    // Having no blocks is no failure: the stage then goes without that routine, and
    // stage.routines.blocks is not touched.
    if (!hasBlocks(stage)) return kOk;
    return stage.routines.body->isForAllPlanes ? MIP_Compile_Liner4x(stage) : MIP_Compile_Merge4x(stage);
}

Result compile(Stage& stage, uint32_t mode) {
    stage.routines.body = bodyFor(stage);
    stage.routines.multipliesHalves = mode >= 2 && mode <= 4;
    const Window window = stage.routines.body->readsAround ? stage.effect->window(stage) : Window{};
    stage.routines.above = window.above;
    stage.routines.below = window.below;
    ZEL_TRY(MIP_Compile_1x(stage));
    return MIP_Compile_4x(stage);
}

}  // namespace effects::arm
