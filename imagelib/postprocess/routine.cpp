#include "imagelib/postprocess/routine.h"

#include "imagelib/postprocess/portable/fixed.h"
#include "imagelib/postprocess/portable/portable.h"

namespace postprocess {

Result makeRoutine(const StagePlan& plan, Routine& routine) {
    if (!isFixed(plan.loop)) return portable::select(plan, routine);
    routine = {fixedRoutine(plan.loop), nullptr};
    return kOk;
}

bool anyWalkDoes(const StagePlan& plan) {
    if (isFixed(plan.loop)) return false;
    return plan.loop == Loop::AnyToAny || plan.kind == Kind::RgbToRgb ||
           (plan.src.family == Family::Grey && plan.dst.family == Family::Grey);
}

}  // namespace postprocess
