/*
 * Builds conversion handles and runs them. MPPCreate plans up to three stages for one pair of
 * pictures: single pixels, which a finished handle has in each mode, and blocks of two kinds,
 * which may be missing. MPProcess checks the pointers, then run cuts the wanted rectangle to the
 * frame and divides it between a block stage and the single pixels. MPProcessEx only shifts the
 * destination planes and goes the same way. Running takes the handle as const, so one handle
 * serves many rectangles.
 */
#include "imagelib/postprocess/mpp.h"

#include <algorithm>
#include <cstring>

#include "imagelib/postprocess/align.h"
#include "imagelib/postprocess/pixel_layout.h"
#include "imagelib/postprocess/routine.h"
#include "imagelib/postprocess/runner.h"
#include "imagelib/postprocess/stage_plan.h"

using namespace postprocess;

// Single pixels can do everything; blocks are for the inside of a rectangle, where they fit.
struct MPPHandleRecord {
    // Kept as the caller gave it, for run looks here for kBlocksAndRim.
    int32_t stageMode;
    Stage* pixels;
    Stage* smallBlocks;  // aligned to 2; these two may be null
    Stage* blocks;       // aligned to 4
};

namespace {

void destroyStage(Stage* stage) {
    if (!stage) return;
    if (stage->routine.code) MCodeFree(stage->routine.code);
    MMemFree(nullptr, stage);
}

Result makeStage(const MPPFormat& destination, const MPPFormat& source, const MPPParam& param, int32_t blockMode,
                 int32_t& fitAlign, Stage*& made) {
    // Zeroed, so that destroyStage finds no code when planning fails before makeRoutine.
    Stage* stage = static_cast<Stage*>(MMemAllocZero(nullptr, sizeof(Stage)));
    if (!stage) return kNoMemory;
    Result result = planStage(destination, source, param, blockMode, fitAlign, stage->plan);
    if (result == kOk) result = makeRoutine(stage->plan, stage->routine);
    // Blocks that store what single pixels store are only worth having where they are faster: as generated code.
    const bool faster = stage->routine.code && stage->plan.loop != Loop::AnyToAny;
    // A useless block stage is dropped with kOk and `made` stays null, which run takes as a sign
    // to use single pixels.
    const bool useless = blockMode != kSinglePixels && !faster && anyWalkDoes(stage->plan);
    if (result != kOk || useless) {
        destroyStage(stage);
        return result;
    }
    made = stage;
    return kOk;
}

Result makeStages(const MPPFormat& destination, const MPPFormat& source, const MPPParam& param, MPPHandle handle) {
    // One frame for all three: blocks need no aligned frame, since they only get the aligned inside of a rectangle.
    int32_t fitAlign = param.stageMode == kBlocksAndRim ? 1 : 0;
    Result result = kOk;
    if (param.stageMode == kBlocksAndRim) {
        result = makeStage(destination, source, param, kSmallBlocks, fitAlign, handle->smallBlocks);
        if (result == kOk) result = makeStage(destination, source, param, kLargeBlocks, fitAlign, handle->blocks);
    } else if (param.stageMode == kSmallBlocks) {
        result = makeStage(destination, source, param, kSmallBlocks, fitAlign, handle->smallBlocks);
    } else if (param.stageMode == kLargeBlocks || param.stageMode == kBilinearBlocks) {
        result = makeStage(destination, source, param, param.stageMode, fitAlign, handle->blocks);
    }
    // What has been made so far stays in the handle, where MPPDestroy finds it.
    if (result != kOk) return result;
    return makeStage(destination, source, param, kSinglePixels, fitAlign, handle->pixels);
}

// Asks only for planes that a component lies in, so a packed format may leave the other pointers
// null.
template <class Plane>
bool hasPlanes(const PixelLayout& layout, Plane const* planes) {
    for (int c = 0; c < layout.components; ++c)
        if (!planes[layout.plane[c]]) return false;
    return true;
}

// Both ask for a power of two and hold for negative coordinates too: with 4, -3 goes down to -4
// and up to 0.
int32_t roundDown(int32_t value, int32_t to) { return value & -to; }
// The sum needs 64 bits near INT32_MAX. The cap keeps the start of the inside from passing its
// end.
int32_t roundUp(int32_t value, int32_t to, int32_t most) {
    return static_cast<int32_t>(std::min<int64_t>((int64_t{value} + to - 1) & -int64_t{to}, most));
}

// The inside goes to the blocks and what remains around it to single pixels.
void runSplit(const MPPHandleRecord& handle, const Planes& planes, const Rect& area, const Rect& inside,
              const Stage& blocks) {
    runStage(blocks, planes, inside);
    const Rect around[] = {{area.left, area.top, area.right, inside.top},
                           {area.left, inside.bottom, area.right, area.bottom},
                           {area.left, inside.top, inside.left, inside.bottom},
                           {inside.right, inside.top, area.right, inside.bottom}};
    // The inside can stick out of a small area: 5 to 7 with blocks of 4 gives an inside from 4 to
    // 4, and intersect brings the strip on its right back to 5.
    for (const Rect& strip : around) runStage(*handle.pixels, planes, intersect(strip, area));
}

// With a rim: words can be stored when everything lies on addresses and in frames that are multiples of 4.
bool allowsWords(const StagePlan& plan, const Planes& planes) {
    const auto aligned = [](const uint8_t* plane, int32_t pitch) {
        return ((reinterpret_cast<uintptr_t>(plane) | static_cast<uint32_t>(pitch)) & 3) == 0;
    };
    const Rect& frame = plan.dstFrame;
    const bool wholeFrame = (widthOf(frame) | heightOf(frame)) % 4 == 0;
    // A mirror counts from the far edge: in a width of 10, pixels 0 to 3 come from 9 down to 6,
    // which is no aligned group of four.
    return aligned(planes.destination[0], planes.destinationPitch[0]) &&
           aligned(planes.source[0], planes.sourcePitch[0]) && (!(plan.mirrorX || plan.mirrorY) || wholeFrame);
}

void run(const MPPHandleRecord& handle, const Planes& planes, const Rect* wanted) {
    const StagePlan& plan = handle.pixels->plan;
    const Rect area = wanted ? intersect(*wanted, plan.dstFrame) : plan.dstFrame;
    if (isEmpty(area)) return;

    const Stage* blocks = handle.blocks ? handle.blocks : handle.smallBlocks;
    int32_t align = blocks ? blocks->plan.blockSize : 1;
    bool pastTheEdge = false;
    // Chosen anew in each call, since addresses and pitches come with the call and not with the
    // plan.
    if (handle.stageMode == kBlocksAndRim) {
        const bool words = allowsWords(plan, planes);
        blocks = words ? handle.blocks : handle.smallBlocks;
        align = words ? 4 : 2;
        // Leaves at least one pixel of rim at the left and top: an area from 0 starts its blocks
        // at 4, but at 0 with cpuLevel 5.
        pastTheEdge = words && plan.cpuLevel != 5;
    }
    if (!blocks) return runStage(*handle.pixels, planes, area);

    const int32_t right = roundDown(area.right, align), bottom = roundDown(area.bottom, align);
    const Rect inside = {roundUp(area.left + pastTheEdge, align, right), roundUp(area.top + pastTheEdge, align, bottom),
                         right, bottom};
    runSplit(handle, planes, area, inside, *blocks);
}

}  // namespace

Result MPPCreate(const MPPFormat* destination, const MPPFormat* source, const MPPParam* param, MPPHandle* handle) {
    if (!handle) return kBadArgument;
    *handle = nullptr;
    // *handle is cleared before these checks, so the caller holds null after each failure from
    // here on.
    if (!destination || !source || !param) return kBadArgument;
    auto* made = static_cast<MPPHandle>(MMemAllocZero(nullptr, sizeof(MPPHandleRecord)));
    if (!made) return kNoMemory;
    made->stageMode = param->stageMode;
    const Result result = makeStages(*destination, *source, *param, made);
    if (result != kOk) {
        MPPDestroy(made);
        return result;
    }
    *handle = made;
    return kOk;
}

// Also takes a handle that makeStages left unfinished, as destroyStage passes over null stages.
void MPPDestroy(MPPHandle handle) {
    if (!handle) return;
    destroyStage(handle->pixels);
    destroyStage(handle->smallBlocks);
    destroyStage(handle->blocks);
    MMemFree(nullptr, handle);
}

Result MPProcess(MPPHandle handle, uint8_t* const destination[3], const __tag_rect* area,
                 const int32_t destinationPitch[3], const uint8_t* const source[3], const int32_t sourcePitch[3]) {
    if (!handle || !destination || !destinationPitch || !source || !sourcePitch) return kBadArgument;
    const StagePlan& plan = handle->pixels->plan;
    if (!hasPlanes(plan.dst, destination) || !hasPlanes(plan.src, source)) return kBadArgument;
    run(*handle, {destination, destinationPitch, source, sourcePitch}, area);
    return kOk;
}

Result MPProcessEx(MPPHandle handle, uint8_t* const destination[3], const __tag_point* at, const __tag_rect* area,
                   const int32_t destinationPitch[3], const uint8_t* const source[3], const int32_t sourcePitch[3]) {
    if (!handle || !destination || !at || !destinationPitch) return kBadArgument;
    const PixelLayout& layout = handle->pixels->plan.dst;
    if (!hasPlanes(layout, destination)) return kBadArgument;
    uint8_t* origin[3] = {};
    for (int c = 0; c < layout.components; ++c) {
        const int plane = layout.plane[c];
        if (origin[plane]) continue;  // the other components of a packed pixel
        // Moves back from `at` to (0, 0). With at = (5, 7), chroma halved both ways, a step of 1
        // and a pitch of 16, that is 3 * 16 + 2 = 50 bytes.
        origin[plane] = moved(destination[plane], -(floorDiv(at->y, layout.subY[c]) * destinationPitch[plane] +
                                                    floorDiv(at->x, layout.subX[c]) * layout.step[c]));
    }
    return MPProcess(handle, origin, area, destinationPitch, source, sourcePitch);
}

Result MPPAlign(MPPHandle handle, __tag_rect* destination, __tag_rect* source) {
    if (!handle || !destination || !source) return kBadArgument;
    // The zero rectangle is the one to fill; with both zero, the source is computed from the empty
    // destination.
    if (*source == Rect{})
        *source = sourceOf(handle->pixels->plan, *destination);
    else if (*destination == Rect{})
        *destination = destinationOf(handle->pixels->plan, *source);
    else
        return kBadArgument;
    return kOk;
}

Result PostProcessGetVersionInfo(uint32_t* major, uint32_t* minor, uint32_t* build, char* label, uint32_t labelSize) {
    if (major) *major = 1;
    if (minor) *minor = 0;
    if (build) *build = 8;
    // A label of 9 bytes gets 8 characters and the closing zero, one of 10 or more all 9
    // characters.
    if (label && labelSize > 8) {
        std::memset(label, 0, labelSize);
        constexpr char kLabel[] = "SVN:01834";
        std::memcpy(label, kLabel, std::min<size_t>(labelSize - 1, sizeof(kLabel) - 1));
    }
    return kOk;
}
