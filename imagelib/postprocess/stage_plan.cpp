/*
 * Turns two formats and the caller's parameters into the complete plan of a stage. The layouts
 * come first, then the geometry, worked out on two Axis records that lie along the source axes,
 * and last the loop, walk and tables, which depend on both. Fitting may change sizes and steps
 * halfway, so some decisions are made before it and others made again after it. Failures return
 * before the plan is complete.
 */
#include "imagelib/postprocess/stage_plan.h"

#include <algorithm>
#include <cstring>

#include "imagelib/postprocess/block_walk.h"
#include "imagelib/postprocess/colour_tables.h"
#include "imagelib/postprocess/loop_choice.h"
#include "imagelib/postprocess/pixel_layout.h"
#include "imagelib/postprocess/runner.h"

namespace postprocess {
namespace {

// What one axis of the source and the destination extent along it have to do with each other.
struct Axis {
    // In 64 bits, so that far ends, products of two sizes and sizes shifted left by 16 do not
    // overflow.
    int64_t dstOrg, dstSize;
    int64_t srcOrg, srcSize;
    // Source pixels for each destination pixel, 16.16; fitting gives both axes the same one.
    int64_t step;
};

// Limits a setting to -128 to 128, both included, which is one value more than 8 bits can hold.
int32_t clampSetting(int32_t value) { return value > 127 ? 128 : std::max(value, -128); }

Kind kindOf(const PixelLayout& source, const PixelLayout& destination) {
    if (source.rgb()) return destination.rgb() ? Kind::RgbToRgb : Kind::RgbToYuv;
    return destination.rgb() ? Kind::YuvToRgb : Kind::YuvToYuv;
}

// Whole pixels can be copied: same size in memory, same fields, no component to be touched.
bool samePixels(const StagePlan& plan) {
    const PixelLayout &from = plan.src, &to = plan.dst;
    // Pixels of 24 bits whose fields leave some bits unused are unpacked, not copied.
    if (from.bits == 24 && from.field[0].size + from.field[1].size + from.field[2].size != 24) return false;
    return from.family == Family::Rgb && to.family == Family::Rgb && from.bits == to.bits && !plan.bilinear &&
           from.field[1].position == to.field[1].position && from.field[1].size == to.field[1].size &&
           from.field[2].position == to.field[2].position && from.field[2].size == to.field[2].size;
}

// Keeps the ratio of the sides: the axis with the smaller step takes the other's step, and borders stay unwritten.
void fitDestination(Axis axes[2], int64_t align) {
    // Source 400 x 200 into 100 x 100 has steps of 4 and 2, so y shrinks. With align 4 its size is
    // 50, cut to 48; the border (101 - 48) >> 1 = 26 is rounded up to 28, and 44 rows remain.
    const int narrow = axes[0].step > axes[1].step ? 1 : 0;
    Axis &axis = axes[narrow], &other = axes[1 - narrow];
    int64_t size = other.dstSize * axis.srcSize / other.srcSize;
    size -= size % align;
    int64_t border = (axis.dstSize + 1 - size) >> 1;
    border = (border + align - 1) / align * align;
    border = std::clamp<int64_t>(border, 0, (axis.dstSize - 1) / 2);  // a thin picture does not vanish
    axis.dstOrg += border;
    axis.dstSize -= 2 * border;
    axis.step = other.step;
}

// Keeps the ratio by leaving out both ends of the source along one axis.
void fitSource(Axis axes[2], int64_t align) {
    // The same 400 x 200 into 100 x 100 crops x here: 200 columns are wanted, so 100 are left out
    // at each end and both steps become 2. Unlike in fitDestination, the border is rounded down.
    // If that ran first, the steps are already equal and the axis taken is x.
    const int cropped = axes[0].step < axes[1].step ? 1 : 0;
    Axis &axis = axes[cropped], &other = axes[1 - cropped];
    int64_t size = other.srcSize * axis.dstSize / other.dstSize;
    size -= size % align;
    int64_t border = (axis.srcSize + 1 - size) >> 1;
    border -= border % align;
    border = std::clamp<int64_t>(border, 0, (axis.srcSize - 1) / 2);
    axis.srcOrg += border;
    axis.srcSize -= 2 * border;
    axis.step = other.step;
}

// Bits as described at cpuFeatures: level 3 has both kinds of multiplies, level 4 the 16 x 32 ones
// and preloads. Levels not listed, higher ones too, get none.
uint32_t featuresOf(int32_t cpuLevel) {
    switch (cpuLevel) {
        case 2:
            return 1;
        case 3:
            return 3;
        case 4:
            return 5;
        default:
            return 0;
    }
}

// Checking the far ends is enough, since sizes are at least 1. The narrowing casts in planGeometry
// and the 32-bit sums for the source rectangle rely on this.
bool fits32(const Axis& axis) {
    const auto fits = [](int64_t value) { return value == static_cast<int32_t>(value); };
    return fits(axis.srcOrg + axis.srcSize) && fits(axis.dstOrg + axis.dstSize);
}

Result planFormats(const MPPFormat& destination, const MPPFormat& source, StagePlan& plan) {
    // Sizes of at least 1 keep the later divisions by a size from dividing by zero.
    if (destination.width < 1 || destination.height < 1 || source.width < 1 || source.height < 1) return kBadArgument;
    if (!describePixels(source.colorId, plan.src) || !describePixels(destination.colorId, plan.dst) ||
        plan.dst.family == Family::Palette)
        return kUnsupported;
    if (plan.src.family == Family::Palette) {
        if (!source.palette) return kBadArgument;
        // Copies 4 bytes for each of 2^bits entries, 1024 bytes at 8 bits, so the plan keeps no
        // pointer to the caller's palette.
        std::memcpy(plan.palette, source.palette, sizeof(uint32_t) << plan.src.bits);
    }
    plan.kind = kindOf(plan.src, plan.dst);
    return kOk;
}

// What the caller asks for, as it stands.
void planWishes(const MPPParam& param, uint32_t destinationId, StagePlan& plan) {
    plan.rotate = param.rotate & 7;
    plan.transpose = plan.rotate & kExchangeAxes;
    plan.mirrorX = plan.rotate & kMirrorX;
    plan.mirrorY = plan.rotate & kMirrorY;
    plan.resample = param.resample;
    plan.dither = param.dither == 1 && destinationId >> 24 == 0x15;
    plan.cpuLevel = param.cpuLevel;
    plan.cpuFeatures = featuresOf(param.cpuLevel);
    plan.alpha = static_cast<uint8_t>(std::min(param.alpha, 255u));
    // Needs plan.dst from planFormats. A destination that halves chroma across only has, when
    // transposed, dstSubX 1 and dstSubY 2.
    plan.dstSubX = plan.transpose ? plan.dst.subY[1] : plan.dst.subX[1];
    plan.dstSubY = plan.transpose ? plan.dst.subX[1] : plan.dst.subY[1];
}

void planGeometry(const Axis (&axes)[2], StagePlan& plan) {
    const Axis &x = axes[0], &y = axes[1];
    plan.stepX = x.step;
    plan.stepY = y.step;
    plan.dstOrgX = static_cast<int32_t>(x.dstOrg);
    plan.dstOrgY = static_cast<int32_t>(y.dstOrg);
    plan.srcOrgX = static_cast<int32_t>(x.srcOrg);
    plan.srcOrgY = static_cast<int32_t>(y.srcOrg);
    plan.srcWidth = static_cast<int32_t>(x.srcSize);
    plan.srcHeight = static_cast<int32_t>(y.srcSize);
    // Exchanges the axes back, because dstFrame is in the destination's own terms while the
    // origins above stay along the source axes.
    const Axis &across = axes[plan.transpose ? 1 : 0], &down = axes[plan.transpose ? 0 : 1];
    plan.dstFrame = {static_cast<int32_t>(across.dstOrg), static_cast<int32_t>(down.dstOrg),
                     static_cast<int32_t>(across.dstOrg + across.dstSize),
                     static_cast<int32_t>(down.dstOrg + down.dstSize)};
}

}  // namespace

Result planStage(const MPPFormat& destination, const MPPFormat& source, const MPPParam& param, int32_t blockMode,
                 int32_t& fitAlign, StagePlan& plan) {
    ZEL_TRY(planFormats(destination, source, plan));
    planWishes(param, destination.colorId, plan);

    Axis axes[2] = {{param.dstOrgX, destination.width, param.srcOrgX, source.width, 0},
                    {param.dstOrgY, destination.height, param.srcOrgY, source.height, 0}};
    if (!fits32(axes[0]) || !fits32(axes[1])) return kBadArgument;
    // The caller gives the destination as it looks; from here on both records lie along the source
    // axes.
    if (plan.transpose) {
        std::swap(axes[0].dstOrg, axes[1].dstOrg);
        std::swap(axes[0].dstSize, axes[1].dstSize);
    }
    for (Axis& axis : axes) axis.step = (axis.srcSize << 16) / axis.dstSize;
    const Rect whole = {param.srcOrgX, param.srcOrgY, param.srcOrgX + source.width, param.srcOrgY + source.height};
    // An all-zero clip stands for the whole source. The clip is not narrowed by fitSource later,
    // so neighbours just outside a cropped part can still be read.
    plan.srcClip = param.srcClip == Rect{} ? whole : intersect(param.srcClip, whole);
    if (isEmpty(plan.srcClip)) return kBadArgument;

    const Adjustment adjustment = {clampSetting(param.brightness), clampSetting(param.contrast),
                                   clampSetting(param.saturation)};
    const bool adjusted = !adjustment.none();
    // Studio to full range differs in the range bits and needs the map; 601 to 709 at the same
    // range does not, and passes through unchanged.
    plan.mapsYuv = plan.kind == Kind::YuvToYuv && (adjusted || (plan.src.standard ^ plan.dst.standard) & kRangeBits);

    // Sampling is decided for the sizes that the caller gives, the loop for those that remain after fitting.
    const auto sameSize = [&] { return axes[0].step == kOnePixel && axes[1].step == kOnePixel; };
    plan.sameSize = sameSize();
    plan.bilinear = param.resample == kResampleBilinear && !plan.sameSize;
    plan.notShrinking = axes[0].step <= kOnePixel && axes[1].step <= kOnePixel;
    int mode = chooseBlockMode(plan, blockMode, adjusted);
    // Passes the choice back to the caller, so that later stages of the handle fit with the same
    // borders. Bilinear blocks take 1, although their blocks are 4 a side.
    if (fitAlign == 0) fitAlign = mode == kSmallBlocks ? 2 : mode == kLargeBlocks ? 4 : 1;
    if (axes[0].step != axes[1].step) {
        if (param.fitFlags & 1) fitDestination(axes, fitAlign);
        if (param.fitFlags & 2) fitSource(axes, fitAlign);
    }
    // A step is 0 when the destination is over 65536 times the source. Tested only after fitting,
    // which may replace it with the other axis's step.
    if (axes[0].step == 0 || axes[1].step == 0) return kBadArgument;
    // Fitting can make the sizes equal: 100 x 100 into 200 x 100 with borders of 50 ends with both
    // steps at one pixel.
    plan.sameSize = sameSize();
    // The order matters: bilinear blocks first become large ones, and these become small ones if
    // the colours are mapped.
    if (plan.sameSize && mode == kBilinearBlocks) mode = kLargeBlocks;
    if (plan.sameSize && mode == kLargeBlocks && plan.mapsYuv) mode = kSmallBlocks;
    // Must follow fitting, which moves origins and sizes; the calls below read the finished
    // geometry from the plan.
    planGeometry(axes, plan);

    plan.samePixels = samePixels(plan);
    plan.loop = chooseLoop(plan, mode, adjusted);
    plan.body = chooseBody(plan, mode);
    plan.blockSize = mode == kSinglePixels ? 1 : mode == kSmallBlocks ? 2 : 4;
    plan.walk = makeWalk(plan);
    if (plan.mapsYuv) makeYuvMap(plan.src.standard, plan.dst.standard, adjustment, plan.yuvMap);
    if (plan.kind == Kind::YuvToRgb) makeRgbTables(plan.src, plan.dst, adjustment, plan.rgbTables);
    return kOk;
}

}  // namespace postprocess
