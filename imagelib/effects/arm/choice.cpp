#include <algorithm>
#include <atomic>

#include "imagelib/effects/arm/arm.h"
#include "imagelib/effects/arm/bodies.h"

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
constexpr uint32_t kFirst = 0x1100, kLast = 0x4C00;
// All others between the two are generated for every colour id.
constexpr Rule kRules[] = {
    {0x1100, k32Bit | kNv21}, {0x1200, k32Bit | kNv21}, {0x1700, k32Bit}, {0x1800, kNv21},
    {0x1900, kAll},           {0x1A00, kAllBut565},     {0x1B00, kAll},   {0x1D00, k32Bit | kNv21},
    {0x1E00, k32Bit | kNv21}, {0x1F00, k32Bit},         {0x2200, kAll},   {0x2500, kAll},
    {0x2600, kNv21 | k420},   {0x2700, kNv21},          {0x2800, kNv21},  {0x2A00, kNv21},
    {0x2F00, k32Bit | kNv21}, {0x3300, kAll},           {0x3400, kNv21},  {0x3500, k32Bit | kPacked422 | kNv21},
    {0x3700, kNv21},          {0x3800, kNv21},          {0x3900, kNv21},  {0x3F00, kAll},
    {0x4200, kAll},           {0x4400, kNv21},          {0x4900, k32Bit}, {0x4A00, kNv21},
};

uint32_t kindOf(uint32_t colorId) {
    switch (colorId) {
        case kColorBgra32:
        case kColorRgba32:
            return k32Bit | kAllBut565;
        case kColorNv21:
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
