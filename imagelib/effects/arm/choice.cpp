#include <algorithm>
#include <atomic>

#include "imagelib/effects/arm/arm.h"
#include "imagelib/effects/arm/bodies/bodies.h"

namespace effects::arm {

namespace {

#ifdef __arm__
std::atomic<Use> chosen = Use::Usual;
#else
constexpr Use chosen = Use::Never;
#endif

// Colour ids that stay with the fixed code.
enum Without : uint8_t { kNone, k32Bit = 1, kNv21 = 2, k420 = 4, kPacked422 = 8, kAllBut565 = 16, kAll = 32 };

struct Rule {
    uint32_t effect;
    uint32_t without;
};
constexpr uint32_t kFirst = kEffectMergePicture, kLast = kEffectFocalGray;
// All others between the two are generated for every colour id.
constexpr Rule kRules[] = {
    {kEffectMergePicture, k32Bit | kNv21},
    {kEffectMergeColor, k32Bit | kNv21},
    {kEffectGray, k32Bit},
    {kEffectNegative, kNv21},
    {kEffectSepia, kAll},
    {kEffectSharpen, kAllBut565},
    {kEffectBlur, kAll},
    {kEffectEmboss, k32Bit | kNv21},
    {kEffectEdgeSketch, k32Bit | kNv21},
    {kEffectChannelScale, k32Bit},
    {kEffectOilPaint, kAll},
    {kEffectWarping, kAll},
    {kEffectNoise, kNv21 | k420},
    {kEffectOldPhoto, kNv21},
    {kEffectGrayNegative, kNv21},
    {kEffectMirror, kNv21},
    {kEffectMoonlight, k32Bit | kNv21},
    {kEffectTint, kAll},
    {kEffectGlow, kNv21},
    {kEffectCartoon, k32Bit | kPacked422 | kNv21},
    {kEffectSurface, kNv21},
    {kEffectGrid, kNv21},
    {kEffectSurface2, kNv21},
    {kEffectWatercolor, kAll},
    {kEffectMosaic, kAll},
    {kEffectStraighten, kNv21},
    {kEffectCool, k32Bit},
    {kEffectHighlights, kNv21},
};

uint32_t kindOf(uint32_t colorId) {
    switch (colorId) {
        case kColorBgra32:
        case kColorRgba32:
            return k32Bit | kAllBut565;
        case kColorNv21Inside:
            return kNv21 | kAllBut565;
        case kColorYuvPlanar22:
            return k420 | kAllBut565;
        case kColorYuv422Code4:
            return kPacked422 | kAllBut565;
        case kColorRgb565:
        case kColorBgr565:
            return kNone;
        default:
            return kAllBut565;
    }
}

bool isUsuallyGenerated(uint32_t firstEffect, uint32_t colorId) {
    if (firstEffect % 0x100 || firstEffect < kFirst || firstEffect > kLast) return false;
    const auto rule = std::ranges::find(kRules, firstEffect, &Rule::effect);
    return rule == std::end(kRules) || !(rule->without & (kindOf(colorId) | kAll));
}

}  // namespace

void chooseUse([[maybe_unused]] Use use) {
#ifdef __arm__
    chosen = use;
#endif
}

bool isGenerated(uint32_t firstEffect, uint32_t colorId) {
    return chosen == Use::Always || (chosen == Use::Usual && isUsuallyGenerated(firstEffect, colorId));
}

bool canCompile(const Stage& stage) {
    constexpr int32_t kMostPixels = 16384;
    if (std::max(stage.image.width, stage.image.height) > kMostPixels || !Pixels::canHandle(stage.layout)) return false;
    // Loops write planes, and no pairs.
    if (isSemiPlanar(stage.layout) && stage.chroma == PlaneRule::Written) return false;
    return bodyFor(stage);
}

}  // namespace effects::arm
