/*
 * Decides how a plan is carried out: in blocks of which kind, by which loop, and with which body
 * in that loop. chooseBlockMode lowers the wished mode until formats and geometry allow it,
 * chooseLoop turns the mode into a loop, and chooseBody reads plan.loop, so the chosen loop must
 * be in the plan before it is called. None of the three changes the plan.
 */
#include "imagelib/postprocess/loop_choice.h"

#include "platform/rect.h"

namespace postprocess {
namespace {

// 5-6-5 with red in bits 11 to 15: what the fixed routines write whatever the id says.
bool isRgb565(const PixelLayout& layout) {
    return layout.family == Family::Rgb && layout.bits == 16 && layout.field[0].size == 5 &&
           layout.field[0].position == 11 && layout.field[1].size == 6 && layout.field[2].size == 5;
}

// Byte 0 of 24 goes to the low field of 16.
bool isRgb888To565(const PixelLayout& from, const PixelLayout& to) {
    if (from.family != Family::Rgb || to.family != Family::Rgb || from.bits != 24 || to.bits != 16) return false;
    if (from.field[0].size != 8 || from.field[1].size != 8 || from.field[2].size != 8) return false;
    if (to.field[0].size != 5 || to.field[1].size != 6 || to.field[2].size != 5) return false;
    // Both sides must have field 0 at the same end: 16 of 24 goes with 11 of 16, and 0 with 0.
    return (from.field[0].position == 0) == (to.field[0].position == 0);
}

}  // namespace

int chooseBlockMode(const StagePlan& plan, int wished, bool adjusted) {
    const PixelLayout &from = plan.src, &to = plan.dst;
    // kSinglePixels and kBlocksAndRim also end here; a caller that wants a rim asks for the small
    // and the large blocks one by one.
    if (wished < kSmallBlocks || wished > kBilinearBlocks) return kSinglePixels;
    const auto anySampling = [](const PixelLayout& layout) {
        return layout.code == kLayoutAnyPlanar || layout.code == kLayoutAnyPlanarVu;
    };
    if (anySampling(from) || anySampling(to) || from.family == Family::Palette) return kSinglePixels;

    const bool upright = plan.rotate == 0 || plan.rotate == kTurnBy90 || plan.rotate == kTurnBy270;
    const bool untouched = !adjusted && !plan.mapsYuv;
    int mode = wished;
    // A mode that does not fit falls one step and is tested again below, so a bilinear wish can
    // end as small blocks.
    if (mode == kBilinearBlocks &&
        !(plan.bilinear && from.code == kLayoutI420 && to.code == kLayoutI420 && upright && untouched))
        mode = kLargeBlocks;
    if (mode == kLargeBlocks) {
        // I420 to NV12 keeps its large blocks only without bilinear sampling and without a mere
        // mirror or a half turn.
        const bool bilinearNv12 = from.code == kLayoutI420 && to.code == kLayoutNv12 && (plan.bilinear || !upright);
        const bool blueFirstToNv12 = from.family == Family::Rgb && from.field[0].position == 16 &&
                                     from.field[1].position == 8 && from.field[2].position == 0 &&
                                     to.code == kLayoutNv12;
        const bool resampledOtherwise = (plan.bilinear || from.packed || to.packed) && !plan.sameSize;
        const bool fromSemiPlanar = !plan.bilinear && from.semiPlanar420() && to.code != kLayoutI420;
        if (bilinearNv12 || blueFirstToNv12 || resampledOtherwise || fromSemiPlanar) mode = kSmallBlocks;
    }
    return mode;
}

// The fixed routines come first because the switch would take the same plan to a general loop.
// Turned or adjusted pictures pass them by.
Loop chooseLoop(const StagePlan& plan, int mode, bool adjusted) {
    const PixelLayout &from = plan.src, &to = plan.dst;
    const bool nearest = plan.sameSize || plan.resample == kResampleNearest;
    // Two destination pixels for each source pixel along both axes.
    const bool doubled = plan.stepX == kOnePixel / 2 && plan.stepY == kOnePixel / 2;
    if (plan.rotate == 0 && !adjusted) {
        if (from.code == kLayoutYyuv && isRgb565(to) && plan.sameSize) return Loop::YyuvToRgb565;
        if (mode == kLargeBlocks && plan.dither && nearest) {
            if (from.code == kLayoutI420 && from.standard == kStudio601 && isRgb565(to)) return Loop::I420ToRgb565;
            if (isRgb888To565(from, to)) return Loop::Rgb888ToRgb565;
        }
        if (mode == kLargeBlocks && from.code == kLayoutI420 && to.code == kLayoutNv21 && plan.sameSize &&
            !plan.mapsYuv)
            return Loop::I420ToSemiPlanar;
    }
    switch (mode) {
        case kBilinearBlocks:
            return Loop::I420Bilinear;
        case kLargeBlocks:
            if (from.code == kLayoutI420 && to.code == kLayoutNv12 && !plan.mapsYuv) return Loop::I420ToSemiPlanar;
            if (plan.sameSize) {
                const bool turnedToSemiPlanar = plan.kind == Kind::RgbToYuv && to.semiPlanar420() && plan.rotate != 0;
                const bool fix = from.packed || to.packed || plan.kind == Kind::YuvToYuv || turnedToSemiPlanar;
                return fix ? Loop::AnyToAnyFix : Loop::AnyToAny2x2;
            }
            // Exact doubling into 16-bit RGB stays in the 2x2 loop; other changes of size go to a
            // stretch loop.
            if (plan.kind == Kind::YuvToRgb && doubled && to.bits == 16) return Loop::AnyToAny2x2;
            return to.rgb() ? Loop::AnyToRgb2x2Stretch : Loop::AnyToYuv4x4Stretch;
        case kSmallBlocks:
            return plan.sameSize ? Loop::AnyToAnyFix : Loop::AnyToAnyStretch;
        default:
            return Loop::AnyToAny;
    }
}

// The word-wide bodies take groups of four source pixels as they lie in memory, so blocks must begin on a group.
FixBody chooseBody(const StagePlan& plan, int mode) {
    // Small blocks are aligned to 2 only, which is not enough for a group of four.
    if (plan.loop != Loop::AnyToAnyFix || mode != kLargeBlocks) return FixBody::Any;
    if (plan.src.semiPlanar420() || plan.dst.semiPlanar420()) return FixBody::Any;
    // A mirrored axis counts down from the far edge, so the sum decides instead of the difference.
    // Mirrored with both origins 0, a size of 12 ends on a group, while 10 leaves 2 over and falls
    // back to FixBody::Any.
    const auto aligned = [](bool mirrored, int64_t srcOrg, int64_t dstOrg, int64_t dstSize) {
        return ((mirrored ? srcOrg + dstOrg + dstSize : srcOrg - dstOrg) & 3) == 0;
    };
    // With exchanged axes, each source axis takes the mirror and the frame side of the other
    // destination axis.
    const bool mirrorsU = plan.transpose ? plan.mirrorY : plan.mirrorX;
    const bool mirrorsV = plan.transpose ? plan.mirrorX : plan.mirrorY;
    const Rect& frame = plan.dstFrame;
    const int64_t sizeU = plan.transpose ? heightOf(frame) : widthOf(frame);
    const int64_t sizeV = plan.transpose ? widthOf(frame) : heightOf(frame);
    if (!aligned(mirrorsU, plan.srcOrgX, plan.dstOrgX, sizeU) || !aligned(mirrorsV, plan.srcOrgY, plan.dstOrgY, sizeV))
        return FixBody::Any;

    const bool toPlanes = plan.dst.components == 3 && !plan.dst.packed;
    if (plan.src.packed422()) {
        if (plan.dst.family == Family::Rgb && plan.dst.bits == 16) return FixBody::Packed422ToRgb16;
        return toPlanes ? FixBody::Packed422ToPlanar : FixBody::Any;
    }
    return toPlanes && plan.src.components == 3 && !plan.src.packed ? FixBody::PlanarToPlanar : FixBody::Any;
}

}  // namespace postprocess
