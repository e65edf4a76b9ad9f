/*
 * Decides whether a stage runs as a generated loop or as fixed code. canCompile tells whether a
 * loop is possible at all, kFaster whether it is worthwhile for this body and layout, and the
 * chosen Use can override the second answer but not the first. Away from ARM that choice is fixed
 * to Never, while canCompile still answers.
 */
#include <algorithm>
#include <atomic>

#include "imagelib/effects/arm/arm.h"
#include "imagelib/effects/arm/bodies/bodies.h"
#include "imagelib/effects/pixel_rows.h"

namespace effects::arm {

namespace {

#ifdef __arm__
// Atomic, so that one thread may set it while others read it.
std::atomic<Use> chosen = Use::Usual;
#else
constexpr Use chosen = Use::Never;
#endif

// Compilers write vectors, and generated loops don't. So a loop is made only where it takes fewer instructions than the
// fixed code. `./bench.sh arm_effects` counts them: what is over its limit there belongs into this table, or out of it.
enum Layouts : uint8_t { k24Bit = 1, k32Bit = 2, k565 = 4, kOther16Bit = 8, kGray = 16, k420 = 32, kOtherPlanes = 64 };
constexpr uint8_t kBytes = k24Bit | k32Bit, k16Bit = k565 | kOther16Bit, kRgb = kBytes | k16Bit;
constexpr uint8_t kPlanes = k420 | kOtherPlanes;
// The lookup stops at a body's first row, so all its layouts belong in that one. A body without a
// row counts as slower everywhere.
constexpr struct {
    void (*body)(Loop&);
    uint8_t layouts;
} kFaster[] = {
    {MDyn_MergeFillColor, kOther16Bit},
    {MDyn_LookUpTable, kBytes | kOther16Bit | kGray | kPlanes},

    {MDyn_GrayRGB, kOther16Bit},
    {MDyn_GrayNegative, kOther16Bit},
    {MDyn_MoonLight, kRgb},
    {MDyn_OldPhoto, kBytes | kOther16Bit},
    {MDyn_OldPhotoYUV, kPlanes},
    {MDyn_FireLightRGB, kBytes | kOther16Bit},

    {MDyn_HueSaturation, kRgb},
    {MDyn_FixedTint, kOther16Bit},
    {MDyn_InvertedTint, kOther16Bit},

    {MDyn_DitherRGB, kRgb | kGray},
    {MDyn_Noise, kRgb | kGray | kPlanes},

    {MDyn_Glow, k24Bit | kOther16Bit},
    {MDyn_Spotlight, kRgb | kGray},
    {MDyn_FocalWhiteBlack, kRgb},

    {MDyn_Surface, kBytes | kOther16Bit | kGray | kPlanes},
    {MDyn_3DGrid, kRgb | kGray | kPlanes},

    {MDyn_Mirror, kPlanes},

    {MDyn_Sharpen, k565},
    {MDyn_Sketch, kBytes},
    {MDyn_Emboss, kOther16Bit},
    {MDyn_OilPaint, kRgb},
    {MDyn_Blur, k16Bit},
    {MDyn_Focus, kRgb | kGray | kPlanes},
    {MDyn_Ink, k16Bit},
    {MDyn_Cartoon, k24Bit | k16Bit},

    {MDyn_Mosaic, k32Bit | k16Bit | kGray | kOtherPlanes},
    {MDyn_Straighten, kRgb | kGray | kPlanes},
    {MDyn_Warping, kRgb | kGray | kPlanes},

    {MDyn_HighlightShadow, kRgb | kGray | kPlanes},
    {MDyn_WhiteBalance, kOther16Bit},
    {MDyn_DynamicLighting, kRgb},
};

// Returns a single bit to test against a row's layouts. The order matters: 5-6-5 has to be found
// before the test for byte samples, or it would count as another 16-bit layout.
Layouts kindOf(const PixelLayout& layout) {
    if (isGray(layout)) return kGray;
    if (!isRgb(layout)) return isYuv420(layout) ? k420 : kOtherPlanes;
    if (is565(layout)) return k565;
    if (!hasByteSamples(layout)) return kOther16Bit;
    return layout.sampleBytes[0] == 3 ? k24Bit : k32Bit;
}

// Needs a stage that has a body, since the result of bodyFor is used unchecked. isGenerated
// therefore asks canCompile first.
bool isFaster(const Stage& stage) {
    const auto row = std::ranges::find(kFaster, bodyFor(stage)->write, [](const auto& row) { return row.body; });
    return row != std::end(kFaster) && row->layouts & kindOf(stage.layout);
}

}  // namespace

void chooseUse([[maybe_unused]] Use use) {
#ifdef __arm__
    chosen = use;
#endif
}

bool isGenerated(const Stage& stage) {
    // Always skips the comparison of speed, but a stage that can't be compiled still gets the
    // fixed code.
    return chosen != Use::Never && canCompile(stage) && (chosen == Use::Always || isFaster(stage));
}

bool canCompile(const Stage& stage) {
    constexpr int32_t kMostPixels = 16384;
    // The limit holds for either side and includes 16384 itself.
    if (std::max(stage.image.width, stage.image.height) > kMostPixels || !Pixels::canHandle(stage.layout)) return false;
    // Loops write planes, and no pairs.
    if (isSemiPlanar(stage.layout) && stage.chroma == PlaneRule::Written) return false;
    // No body means no loop: a null pointer becomes false.
    return bodyFor(stage);
}

}  // namespace effects::arm
