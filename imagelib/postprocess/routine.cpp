#include "imagelib/postprocess/routine.h"

#include <atomic>

#include "imagelib/postprocess/arm/arm.h"
#include "imagelib/postprocess/portable/fixed.h"
#include "imagelib/postprocess/portable/portable.h"

namespace postprocess {
namespace {

#ifdef __arm__
constexpr bool kRunsGeneratedCode = true;
#else
constexpr bool kRunsGeneratedCode = false;
#endif
std::atomic<BackEnd> chosen = BackEnd::Fastest;

// Of upright rows the compiler makes vector code. The colours of photos and pages go that way: planar YUV, and RGB to
// RGB and to YUV. Blocks, turns and all else are for the generator.
bool suitsRows(const StagePlan& plan) {
    const bool inRows = plan.samePixels || plan.loop == Loop::AnyToAny;
    const bool fromPhoto = plan.src.rgb() || (plan.src.family == Family::Yuv && !plan.src.packed);
    return inRows && !plan.transpose && fromPhoto && !plan.dst.packed && !plan.mapsYuv;
}

bool generates(const StagePlan& plan) {
    if (chosen == BackEnd::Fastest) return kRunsGeneratedCode && !suitsRows(plan);
    return chosen == BackEnd::Generated;
}

}  // namespace

void chooseBackEnd(BackEnd backEnd) { chosen = backEnd; }

Result makeRoutine(const StagePlan& plan, Routine& routine) {
    if (!isFixed(plan.loop)) {
        const bool generated = generates(plan) && arm::canCompile(plan);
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
