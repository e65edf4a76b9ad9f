#include "imagelib/postprocess/routine.h"

#include <atomic>

#include "imagelib/postprocess/arm/arm.h"
#include "imagelib/postprocess/portable/fixed.h"
#include "imagelib/postprocess/portable/portable.h"

namespace postprocess {
namespace {

#ifdef __arm__
constexpr BackEnd kOwn = BackEnd::Generated;
#else
constexpr BackEnd kOwn = BackEnd::Portable;
#endif
std::atomic<BackEnd> chosen = kOwn;

}  // namespace

void chooseBackEnd(BackEnd backEnd) { chosen = backEnd; }

Result makeRoutine(const StagePlan& plan, Routine& routine) {
    if (!isFixed(plan.loop)) {
        const bool generated = chosen == BackEnd::Generated && arm::canCompile(plan);
        return generated ? arm::compile(plan, routine) : portable::select(plan, routine);
    }
    routine = {fixedRoutine(plan.loop), nullptr};
    return kOk;
}

bool anyWalkDoes(const StagePlan& plan) {
    if (isFixed(plan.loop)) return false;
    if (plan.kind == Kind::RgbToRgb || (plan.src.family == Family::Grey && plan.dst.family == Family::Grey))
        return true;
    // Where pixels share a chroma sample the last one stays, and which one that is depends on how a rectangle is split.
    const bool sharesChroma = plan.dst.components == 3 && plan.dst.subX[1] * plan.dst.subY[1] > 1;
    return plan.loop == Loop::AnyToAny && !sharesChroma;
}

}  // namespace postprocess
