#include "imagelib/effects/arm/bodies/bodies.h"

#include "imagelib/effects/auto/light.h"
#include "imagelib/effects/colour/dither_tables.h"
#include "imagelib/effects/colour/monochrome_tables.h"
#include "imagelib/effects/colour/states.h"
#include "imagelib/effects/corrections/states.h"
#include "imagelib/effects/geometry/states.h"
#include "imagelib/effects/merge.h"
#include "imagelib/effects/neighbour/states.h"
#include "platform/rect.h"

namespace effects::arm {

namespace {

template <uint32_t... ids>
bool isEffect(const Stage& stage) {
    return ((stage.effect->id == ids) || ...);
}

template <uint32_t... ids>
bool isRgbEffect(const Stage& stage) {
    return isEffect<ids...>(stage) && isRgb(stage.layout);
}

// Some effects with a table have a kernel of their own for some layouts.
bool isLookup(const Stage& stage) {
    return stage.lookup && std::ranges::none_of(stage.effect->fast,
                                                [&](const FastKernel& kernel) { return kernel.takes(stage.layout); });
}
// The factor of very large circles needs more than 32 bits.
bool isFocalGray(const Stage& stage) {
    return isEffect<kEffectFocalGray>(stage) && stateOf<FocalGrayState>(stage).shift == 10;
}

// Of halved chroma, two samples change places where the width is one less than a multiple of 4. In place, a loop would
// lose one of them.
bool isMirror(const Stage& stage) {
    return isEffect<kEffectMirror>(stage) && (cellOf(stage.layout, 2).across == 1 || stage.image.width % 4 != 3);
}

// Other layouts have another filter.
bool isSharpen565(const Stage& stage) { return isEffect<kEffectSharpen>(stage) && is565(stage.layout); }

// Neighbours are read byte by byte.
bool isDespeckle(const Stage& stage) { return isEffect<kEffectDespeckle>(stage) && hasByteSamples(stage.layout); }

// The common 32-bit pixels are weighed in another way, and planes with halved chroma end with the band.
bool isSketch(const Stage& stage) {
    const PixelLayout& layout = stage.layout;
    return isEffect<kEffectEdgeSketch>(stage) && hasByteSamples(layout) && !is32Bit(layout) &&
           cellOf(layout, 2).across == 1;
}

// Single pixels are no blocks, and the means of very large ones would not be exact. What a block has beyond the picture
// takes as long as what it has inside, so small pictures have small blocks.
bool isMosaic(const Stage& stage) {
    if (!isEffect<kEffectMosaic>(stage)) return false;
    constexpr int32_t kSmall = 128, kLargest = 2047;
    const int32_t size = stateOf<MosaicState>(stage).record.size;
    const int32_t shorter = std::min(stage.image.width, stage.image.height);
    return size > 1 && size <= std::clamp(shorter, kSmall, kLargest);
}

// Smooth pixels are mixed byte by byte.
bool isStraighten(const Stage& stage) {
    return isEffect<kEffectStraighten>(stage) &&
           (!stateOf<StraightenState>(stage).record.smooth || hasByteSamples(stage.layout));
}

// Places in larger pictures need more than 32 bits.
bool isWarping(const Stage& stage) {
    return isEffect<kEffectWarping>(stage) && std::max(stage.image.width, stage.image.height) < 8192;
}

// The common 32-bit pixels are weighed in another way.
bool isCartoon(const Stage& stage) { return isEffect<kEffectCartoon>(stage) && !is32Bit(stage.layout); }

// Larger squares are divided in 64 bits, and chroma goes by rules of its own.
bool isBlur(const Stage& stage) {
    return isEffect<kEffectBlur>(stage) && stage.layout.planeCount == 1 &&
           2 * stateOf<BlurState>(stage).radius + 1 <= BoxMeans::kMostFor32Bits;
}

// Squared distances must fit 32 bits.
bool isFocus(const Stage& stage) {
    return isEffect<kEffectFocus>(stage) && stateOf<FocusState>(stage).zones[0].square <= INT32_MAX;
}

// A word for each sample of a row, and of some pixels more.
size_t roomForSums(const Stage& stage, const Rect&) {
    constexpr int32_t kMore = 16;
    return static_cast<size_t>(stage.image.width + kMore) * (isRgb(stage.layout) ? 3 : 1) * sizeof(uint32_t);
}

// A byte for each pixel that the brush touches, line by line.
size_t roomForShades(const Stage& stage, const Rect& area) {
    const int32_t brush = stateOf<OilPaintState>(stage).record.brush;
    return static_cast<size_t>(heightOf(area) + brush) * static_cast<size_t>(stage.image.width + brush);
}

// Every body has a line here.
constexpr Body kBodies[] = {
    {.name = "merge",
     .takes = isEffect<kEffectMergePicture, kEffectMergeColor>,
     .write = MDyn_MergeFillColor,
     .blocks = Blocks::OfAll},
    {.name = "look-ups",
     .takes = isLookup,
     .write = MDyn_LookUpTable,
     .blocks = Blocks::OfAll,
     .tables = [](const Stage& stage) -> Tables { return {stage.lookup->data()}; }},

    {.name = "grey", .takes = isRgbEffect<kEffectGray>, .write = MDyn_GrayRGB, .blocks = Blocks::OfRgb},
    {.name = "grey negative", .takes = isEffect<kEffectGrayNegative>, .write = MDyn_GrayNegative},
    {.name = "moonlight", .takes = isEffect<kEffectMoonlight>, .write = MDyn_MoonLight},
    {.name = "old photo",
     .takes = isRgbEffect<kEffectOldPhoto>,
     .write = MDyn_OldPhoto,
     .tables = [](const Stage&) -> Tables { return {&kOldPhotoColors}; }},
    {.name = "old photo in planes",
     .takes = isEffect<kEffectOldPhoto>,
     .write = MDyn_OldPhotoYUV,
     .blocks = Blocks::OfPlanes,
     .tables = [](const Stage&) -> Tables { return {&kOldPhotoYuv}; },
     .isForAllPlanes = true},
    {.name = "fire light",
     .takes = isRgbEffect<kEffectFireLight>,
     .write = MDyn_FireLightRGB,
     .tables = [](const Stage&) -> Tables {
         return {kFireLight.part, kFireLight.c};
     }},

    {.name = "hue and saturation",
     .takes = isEffect<kEffectHueSaturation, kEffectVivid>,
     .write = MDyn_HueSaturation,
     .tables = hueTables},
    {.name = "fixed tint", .takes = isEffect<kEffectTint>, .write = MDyn_FixedTint},
    {.name = "inverted tint", .takes = isEffect<kEffectInvertedTint>, .write = MDyn_InvertedTint},

    {.name = "dither",
     .takes = isEffect<kEffectDither>,
     .write = MDyn_DitherRGB,
     .tables = [](const Stage&) -> Tables { return {kDither.data()}; }},
    {.name = "noise",
     .takes = isEffect<kEffectNoise>,
     .write = MDyn_Noise,
     .blocks = Blocks::OfPlanes,
     .numbersAt = noiseAt,
     .finish = drawAll},

    {.name = "glow",
     .takes = isEffect<kEffectGlow>,
     .write = MDyn_Glow,
     .tables = [](const Stage& stage) -> Tables {
         const auto& state = stateOf<GlowState>(stage);
         return {state.columns.get(), state.rows.get()};
     }},
    {.name = "spotlight", .takes = isEffect<kEffectSpotlight>, .write = MDyn_Spotlight},
    {.name = "focal grey", .takes = isFocalGray, .write = MDyn_FocalWhiteBlack},

    {.name = "surface",
     .takes = isEffect<kEffectSurface, kEffectSurface2>,
     .write = MDyn_Surface,
     .numbersAt = reliefAt},
    {.name = "grid", .takes = isEffect<kEffectGrid>, .write = MDyn_3DGrid, .numbersAt = cellAt},

    {.name = "mirror",
     .takes = isMirror,
     .write = MDyn_Mirror,
     .blocks = Blocks::OfAll,
     .numbersAt = placeAt,
     .refuses = lacksMirrored},

    {.name = "sharpen",
     .takes = isSharpen565,
     .write = MDyn_Sharpen,
     .tables = [](const Stage& stage) -> Tables { return {stateOf<SharpenState>(stage).rowStrengths.get()}; },
     .readsAround = true},
    {.name = "despeckle", .takes = isDespeckle, .write = MDyn_Despeckle, .readsAround = true},
    {.name = "sketch",
     .takes = isSketch,
     .write = MDyn_Sketch,
     .tables = [](const Stage& stage) -> Tables { return {&stateOf<SketchState>(stage).tone}; },
     .readsAround = true},
    {.name = "emboss", .takes = isEffect<kEffectEmboss>, .write = MDyn_Emboss, .readsAround = true},
    {.name = "oil paint",
     .takes = isEffect<kEffectOilPaint>,
     .write = MDyn_OilPaint,
     .readsAround = true,
     .rowBeyond = OilPaintState::rowBeyond,
     .room = roomForShades,
     // Its colours depend on how the brush came there from the area's first column.
     .staysWhole = [](const Stage&, const Rect&) { return true; }},
    {.name = "blur", .takes = isBlur, .write = MDyn_Blur, .readsAround = true, .room = roomForSums},
    {.name = "focus", .takes = isFocus, .write = MDyn_Focus, .room = roomForSums},
    {.name = "ink", .takes = isEffect<kEffectInk>, .write = MDyn_Ink, .readsAround = true, .room = roomForSums},
    {.name = "cartoon", .takes = isCartoon, .write = MDyn_Cartoon, .readsAround = true, .room = roomForSums},

    {.name = "mosaic",
     .takes = isMosaic,
     .write = MDyn_Mosaic,
     .blocks = Blocks::OfPlanes,
     .readsAround = true,
     .room = roomForSums,
     .staysWhole = [](const Stage& stage, const Rect&) { return is24Bit(stage.layout); },
     .numbersAt = blockAt},
    {.name = "straighten",
     .takes = isStraighten,
     .write = MDyn_Straighten,
     .blocks = Blocks::OfPlanes,
     .tables = [](const Stage& stage) -> Tables {
         const auto& state = stateOf<StraightenState>(stage);
         return {state.columns.get(), state.rows.get()};
     },
     .readsAround = true,
     .staysWhole = [](const Stage& stage, const Rect& area) { return !isRgb(stage.layout) && area.left; },
     .numbersAt = placeAt},
    {.name = "warping",
     .takes = isWarping,
     .write = MDyn_Warping,
     .blocks = Blocks::OfPlanes,
     .tables = [](const Stage& stage) -> Tables {
         const auto& state = stateOf<WarpingState>(stage);
         return {state.scale, state.columns.get(), state.rows.get()};
     },
     .readsAround = true,
     .numbersAt = placeAt},

    {.name = "highlights and shadows",
     .takes = isEffect<kEffectHighlights>,
     .write = MDyn_HighlightShadow,
     .tables = [](const Stage& stage) -> Tables { return {&stateOf<HighlightsState>(stage).curve}; }},
    {.name = "white balance",
     .takes = isEffect<kEffectWhiteBalance>,
     .write = MDyn_WhiteBalance,
     .tables = [](const Stage&) -> Tables {
         return {&lightOfBytes(), &bytesOfLight()};
     }},
    {.name = "dynamic lighting",
     .takes = isEffect<kEffectDynamicLighting>,
     .write = MDyn_DynamicLighting,
     .tables = [](const Stage& stage) -> Tables { return {stateOf<DynamicLightingState>(stage).shown}; }},
};

}  // namespace

std::span<const Body> allBodies() { return kBodies; }

const Body* bodyFor(const Stage& stage) {
    for (const Body& body : kBodies)
        if (body.takes(stage)) return &body;
    return nullptr;
}

}  // namespace effects::arm
