#include "imagelib/postprocess/arm/arm.h"

#include "imagelib/postprocess/arm/code_block.h"
#include "imagelib/postprocess/arm/loop_writer.h"

namespace arm {

bool canCompile(const StagePlan& plan) {
    if (plan.sameSize) return true;
    constexpr int64_t kEnd = 0x8000;
    const postprocess::Rect& clip = plan.srcClip;
    return plan.srcOrgX >= -kEnd && plan.srcOrgX + int64_t{plan.srcWidth} < kEnd && plan.srcOrgY >= -kEnd &&
           plan.srcOrgY + int64_t{plan.srcHeight} < kEnd && clip.left < kEnd && clip.top < kEnd && clip.right > -kEnd &&
           clip.bottom > -kEnd;
}

Result compile(const StagePlan& plan, postprocess::Routine& routine) {
    routine = {};
    uint32_t tableAt = 0;
    void* entry = nullptr;
    const Result result =
        makeCode([&](MDynWriter& writer) { tableAt = LoopWriter(plan, writer, tableAt).write(); }, routine.code, entry);
    if (result == kOk) routine.run = reinterpret_cast<postprocess::RoutineFn>(entry);
    return result;
}

}  // namespace arm
