/*
 * Turns a StagePlan into ARM machine code. canCompile has to be asked first, as compile itself
 * checks no positions; compile then lets LoopWriter write the instructions inside makeCode and
 * hands out the entry point.
 */
#include "imagelib/postprocess/arm/arm.h"

#include "imagelib/postprocess/arm/code_block.h"
#include "imagelib/postprocess/arm/loop_writer.h"

namespace arm {

namespace {

bool within(int64_t first, int64_t end, int64_t limit) { return first >= -limit && end < limit; }

}  // namespace

bool canCompile(const StagePlan& plan) {
    constexpr int64_t kFarthest = 1 << 26;  // samples of odd widths are found exactly up to here
    // Resampled positions carry 16 fraction bits: 32767 << 16 fits into a signed 32-bit number,
    // 32768 << 16 does not.
    const int64_t limit = plan.sameSize ? kFarthest : 0x8000;
    const postprocess::Rect &frame = plan.dstFrame, &clip = plan.srcClip;
    return within(frame.left, frame.right, kFarthest) && within(frame.top, frame.bottom, kFarthest) &&
           within(plan.srcOrgX, plan.srcOrgX + int64_t{plan.srcWidth}, limit) &&
           within(plan.srcOrgY, plan.srcOrgY + int64_t{plan.srcHeight}, limit) && clip.left < limit &&
           clip.top < limit && clip.right > -limit && clip.bottom > -limit;
}

Result compile(const StagePlan& plan, postprocess::Routine& routine) {
    routine = {};
    uint32_t tableAt = 0;
    void* entry = nullptr;
    // tableAt outlives each pass, so a later pass can address the table where the pass before it
    // was told it lies.
    const Result result =
        makeCode([&](MDynWriter& writer) { tableAt = LoopWriter(plan, writer, tableAt).write(); }, routine.code, entry);
    if (result == kOk) routine.run = reinterpret_cast<postprocess::RoutineFn>(entry);
    return result;
}

}  // namespace arm
