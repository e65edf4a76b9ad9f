#include "imagelib/postprocess/stage_plan.h"

#include <algorithm>
#include <cstring>

#include "imagelib/postprocess/block_walk.h"
#include "imagelib/postprocess/colour_tables.h"
#include "imagelib/postprocess/pixel_layout.h"

namespace postprocess {
namespace {

constexpr int64_t kHalf = 0x8000;

// What one axis of the source and the destination extent along it have to do with each other.
struct Axis {
    int64_t dstOrg, dstSize;
    int64_t srcOrg, srcSize;
    int64_t step;
};

int32_t clampSetting(int32_t value) { return value > 127 ? 128 : std::max(value, -128); }

Kind kindOf(const PixelLayout& source, const PixelLayout& destination) {
    if (source.rgb()) return destination.rgb() ? Kind::RgbToRgb : Kind::RgbToYuv;
    return destination.rgb() ? Kind::YuvToRgb : Kind::YuvToYuv;
}

// Whole pixels can be copied: same size in memory, same fields, no component to be touched.
bool samePixels(const StagePlan& plan) {
    const PixelLayout &from = plan.src, &to = plan.dst;
    if (from.bits == 24 && from.field[0].size + from.field[1].size + from.field[2].size != 24) return false;
    return from.family == Family::Rgb && to.family == Family::Rgb && from.bits == to.bits && !plan.bilinear &&
           from.field[1].position == to.field[1].position && from.field[1].size == to.field[1].size &&
           from.field[2].position == to.field[2].position && from.field[2].size == to.field[2].size;
}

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
    return (from.field[0].position == 0) == (to.field[0].position == 0);
}

// Keeps the ratio of the sides: the axis with the smaller step takes the other's step, and borders stay unwritten.
void fitDestination(Axis axes[2], int64_t align) {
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

// Whether the formats and the geometry allow the blocks that the caller wishes, in the order of their preference.
int chooseBlockMode(const StagePlan& plan, int wished, bool adjusted) {
    const PixelLayout &from = plan.src, &to = plan.dst;
    if (wished < 2 || wished > 4) return 1;
    const auto anySampling = [](const PixelLayout& layout) {
        return layout.code == kLayoutAnyPlanar || layout.code == kLayoutAnyPlanarVu;
    };
    if (anySampling(from) || anySampling(to) || from.family == Family::Palette) return 1;

    const bool upright = plan.rotate == 0 || plan.rotate == 3 || plan.rotate == 5;
    const bool untouched = !adjusted && !plan.mapsYuv;
    int mode = wished;
    if (mode == 4 && !(plan.bilinear && from.code == kLayoutI420 && to.code == kLayoutI420 && upright && untouched))
        mode = 3;
    if (mode == 3) {
        const bool bilinearNv12 = from.code == kLayoutI420 && to.code == kLayoutNv12 && (plan.bilinear || !upright);
        const bool blueFirstToNv12 = from.family == Family::Rgb && from.field[0].position == 16 &&
                                     from.field[1].position == 8 && from.field[2].position == 0 &&
                                     to.code == kLayoutNv12;
        const bool resampledOtherwise = (plan.bilinear || from.packed || to.packed) && !plan.sameSize;
        const bool fromSemiPlanar = !plan.bilinear && from.semiPlanar420() && to.code != kLayoutI420;
        if (bilinearNv12 || blueFirstToNv12 || resampledOtherwise || fromSemiPlanar) mode = 2;
    }
    return mode;
}

Loop chooseLoop(const StagePlan& plan, int mode, bool doubled, bool adjusted) {
    const PixelLayout &from = plan.src, &to = plan.dst;
    const bool nearest = plan.sameSize || plan.resample == 1;
    const bool upright = plan.rotate == 0;
    if (upright && !adjusted) {
        if (from.code == kLayoutYyuv && isRgb565(to) && plan.sameSize) return Loop::YyuvToRgb565;
        if (mode == 3 && plan.dither && nearest) {
            if (from.code == kLayoutI420 && from.standard == kStudio601 && isRgb565(to)) return Loop::I420ToRgb565;
            if (isRgb888To565(from, to)) return Loop::Rgb888ToRgb565;
        }
        if (mode == 3 && from.code == kLayoutI420 && to.code == kLayoutNv21 && plan.sameSize && !plan.mapsYuv)
            return Loop::I420ToSemiPlanar;
    }
    switch (mode) {
        case 4:
            return Loop::I420Bilinear;
        case 3:
            if (from.code == kLayoutI420 && to.code == kLayoutNv12 && !plan.mapsYuv) return Loop::I420ToSemiPlanar;
            if (plan.sameSize) {
                const bool turnedToSemiPlanar = plan.kind == Kind::RgbToYuv && to.semiPlanar420() && plan.rotate != 0;
                const bool fix = from.packed || to.packed || plan.kind == Kind::YuvToYuv || turnedToSemiPlanar;
                return fix ? Loop::AnyToAnyFix : Loop::AnyToAny2x2;
            }
            if (plan.kind == Kind::YuvToRgb && doubled && to.bits == 16) return Loop::AnyToAny2x2;
            return to.rgb() ? Loop::AnyToRgb2x2Stretch : Loop::AnyToYuv4x4Stretch;
        case 2:
            return plan.sameSize ? Loop::AnyToAnyFix : Loop::AnyToAnyStretch;
        default:
            return Loop::AnyToAny;
    }
}

// The word-wide bodies take groups of four source pixels as they lie in memory, so blocks must begin on a group.
FixBody chooseBody(const StagePlan& plan, int mode) {
    if (plan.loop != Loop::AnyToAnyFix || mode != 3) return FixBody::Any;
    if (plan.src.semiPlanar420() || plan.dst.semiPlanar420()) return FixBody::Any;
    const auto aligned = [](bool mirrored, int64_t srcOrg, int64_t dstOrg, int64_t dstSize) {
        return ((mirrored ? srcOrg + dstOrg + dstSize : srcOrg - dstOrg) & 3) == 0;
    };
    const bool mirrorsU = plan.transpose ? plan.mirrorY : plan.mirrorX;
    const bool mirrorsV = plan.transpose ? plan.mirrorX : plan.mirrorY;
    const Rect& frame = plan.dstFrame;
    const int64_t sizeU = plan.transpose ? frame.bottom - frame.top : frame.right - frame.left;
    const int64_t sizeV = plan.transpose ? frame.right - frame.left : frame.bottom - frame.top;
    if (!aligned(mirrorsU, plan.srcOrgX, plan.dstOrgX, sizeU) || !aligned(mirrorsV, plan.srcOrgY, plan.dstOrgY, sizeV))
        return FixBody::Any;

    const bool toPlanes = plan.dst.components == 3 && !plan.dst.packed;
    if (plan.src.packed422()) {
        if (plan.dst.family == Family::Rgb && plan.dst.bits == 16) return FixBody::Packed422ToRgb16;
        return toPlanes ? FixBody::Packed422ToPlanar : FixBody::Any;
    }
    return toPlanes && plan.src.components == 3 && !plan.src.packed ? FixBody::PlanarToPlanar : FixBody::Any;
}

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

bool fits32(const Axis& axis) {
    const auto fits = [](int64_t value) { return value == static_cast<int32_t>(value); };
    return fits(axis.srcOrg + axis.srcSize) && fits(axis.dstOrg + axis.dstSize);
}

}  // namespace

Result planStage(const MPPFormat& destination, const MPPFormat& source, const MPPParam& param, int32_t blockMode,
                 int32_t& fitAlign, StagePlan& plan) {
    if (destination.width < 1 || destination.height < 1 || source.width < 1 || source.height < 1) return kBadArgument;
    if (!describePixels(source.colorId, plan.src) || !describePixels(destination.colorId, plan.dst) ||
        plan.dst.family == Family::Palette)
        return kUnsupported;
    if (plan.src.family == Family::Palette) {
        if (!source.palette) return kBadArgument;
        std::memcpy(plan.palette, source.palette, sizeof(uint32_t) << plan.src.bits);
    }

    plan.rotate = param.rotate & 7;
    plan.transpose = plan.rotate & 1;
    plan.mirrorX = plan.rotate & 2;
    plan.mirrorY = plan.rotate & 4;
    Axis axes[2] = {{param.dstOrgX, destination.width, param.srcOrgX, source.width, 0},
                    {param.dstOrgY, destination.height, param.srcOrgY, source.height, 0}};
    if (plan.transpose) {
        std::swap(axes[0].dstOrg, axes[1].dstOrg);
        std::swap(axes[0].dstSize, axes[1].dstSize);
    }
    if (!fits32(axes[0]) || !fits32(axes[1])) return kBadArgument;
    for (Axis& axis : axes) axis.step = (axis.srcSize << 16) / axis.dstSize;

    const Rect& clip = param.srcClip;
    const Rect whole = {param.srcOrgX, param.srcOrgY, param.srcOrgX + source.width, param.srcOrgY + source.height};
    plan.srcClip = clip == Rect{} ? whole : clip;
    if (plan.srcClip.left >= plan.srcClip.right || plan.srcClip.top >= plan.srcClip.bottom) return kBadArgument;

    const Adjustment adjustment = {clampSetting(param.brightness), clampSetting(param.contrast),
                                   clampSetting(param.saturation)};
    plan.kind = kindOf(plan.src, plan.dst);
    plan.mapsYuv =
        plan.kind == Kind::YuvToYuv && (!adjustment.none() || (plan.src.standard ^ plan.dst.standard) & kRangeBits);
    plan.resample = param.resample;
    plan.dither = param.dither == 1 && destination.colorId >> 24 == 0x15;
    plan.cpuLevel = param.cpuLevel;
    plan.cpuFeatures = featuresOf(param.cpuLevel);
    plan.alpha = static_cast<uint8_t>(std::min(param.alpha, 255u));
    plan.sameSize = axes[0].step == kOnePixel && axes[1].step == kOnePixel;
    plan.bilinear = param.resample == 2 && !plan.sameSize;
    plan.notShrinking = axes[0].step <= kOnePixel && axes[1].step <= kOnePixel;

    int mode = chooseBlockMode(plan, blockMode, !adjustment.none());
    if (fitAlign == 0) fitAlign = mode == 2 ? 2 : mode == 3 ? 4 : 1;
    if (axes[0].step != axes[1].step) {
        if (param.fitFlags & 1) fitDestination(axes, fitAlign);
        if (param.fitFlags & 2) fitSource(axes, fitAlign);
    }
    if (axes[0].step == 0 || axes[1].step == 0) return kBadArgument;
    plan.sameSize = axes[0].step == kOnePixel && axes[1].step == kOnePixel;
    if (plan.sameSize && mode == 4) mode = 3;
    if (plan.sameSize && mode == 3 && plan.mapsYuv) mode = 2;

    plan.stepX = axes[0].step;
    plan.stepY = axes[1].step;
    plan.dstOrgX = static_cast<int32_t>(axes[0].dstOrg);
    plan.dstOrgY = static_cast<int32_t>(axes[1].dstOrg);
    plan.srcOrgX = static_cast<int32_t>(axes[0].srcOrg);
    plan.srcOrgY = static_cast<int32_t>(axes[1].srcOrg);
    plan.srcWidth = static_cast<int32_t>(axes[0].srcSize);
    plan.srcHeight = static_cast<int32_t>(axes[1].srcSize);
    const Axis &across = axes[plan.transpose ? 1 : 0], &down = axes[plan.transpose ? 0 : 1];
    plan.dstFrame = {static_cast<int32_t>(across.dstOrg), static_cast<int32_t>(down.dstOrg),
                     static_cast<int32_t>(across.dstOrg + across.dstSize),
                     static_cast<int32_t>(down.dstOrg + down.dstSize)};
    const auto cover = [](const Axis& axis, int64_t position) {
        return static_cast<int32_t>((kHalf + axis.step / 2 + (position - axis.srcOrg) * kOnePixel) / axis.step +
                                    axis.dstOrg);
    };
    plan.dstCover = {cover(axes[0], plan.srcClip.left), cover(axes[1], plan.srcClip.top),
                     cover(axes[0], plan.srcClip.right - 1) + 1, cover(axes[1], plan.srcClip.bottom - 1) + 1};
    plan.dstSubX = plan.transpose ? plan.dst.subY[1] : plan.dst.subX[1];
    plan.dstSubY = plan.transpose ? plan.dst.subX[1] : plan.dst.subY[1];
    plan.samePixels = samePixels(plan);

    const bool doubled = axes[0].step == kHalf && axes[1].step == kHalf;
    plan.loop = chooseLoop(plan, mode, doubled, !adjustment.none());
    plan.body = chooseBody(plan, mode);
    plan.blockSize = static_cast<uint8_t>(mode > 2 ? 4 : mode);
    plan.walk = makeWalk(plan);
    if (plan.mapsYuv) makeYuvMap(plan.src.standard, plan.dst.standard, adjustment, plan.yuvMap);
    if (plan.kind == Kind::YuvToRgb) makeRgbTables(plan.src, plan.dst, adjustment, plan.rgbTables);
    return kOk;
}

}  // namespace postprocess
