#include "imagelib/effects/arm/bodies/bodies.h"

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

// The sums of larger squares need more than 32 bits, and chroma goes by rules of its own.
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
     .write = writeMerge,
     .blocks = Blocks::OfAll},
    {.name = "look-ups",
     .takes = isLookup,
     .write = writeLookup,
     .blocks = Blocks::OfAll,
     .tables = [](const Stage& stage) -> Tables { return {stage.lookup->data()}; }},

    {.name = "grey", .takes = isRgbEffect<kEffectGray>, .write = writeGray, .blocks = Blocks::OfRgb},
    {.name = "grey negative", .takes = isEffect<kEffectGrayNegative>, .write = writeGrayNegative},
    {.name = "moonlight", .takes = isEffect<kEffectMoonlight>, .write = writeMoonlight},
    {.name = "old photo",
     .takes = isRgbEffect<kEffectOldPhoto>,
     .write = writeOldPhoto,
     .tables = [](const Stage&) -> Tables { return {&kOldPhotoColors}; }},
    {.name = "old photo in planes",
     .takes = isEffect<kEffectOldPhoto>,
     .write = writeOldPhotoYuv,
     .blocks = Blocks::OfPlanes,
     .tables = [](const Stage&) -> Tables { return {&kOldPhotoYuv}; },
     .isForAllPlanes = true},
    {.name = "fire light",
     .takes = isRgbEffect<kEffectFireLight>,
     .write = writeFireLight,
     .tables = [](const Stage&) -> Tables {
         return {kFireLight.part, kFireLight.c};
     }},

    {.name = "hue and saturation",
     .takes = isEffect<kEffectHueSaturation, kEffectVivid>,
     .write = writeHue,
     .tables = hueTables},
    {.name = "fixed tint", .takes = isEffect<kEffectTint>, .write = writeFixedTint},
    {.name = "inverted tint", .takes = isEffect<kEffectInvertedTint>, .write = writeInvertedTint},

    {.name = "dither",
     .takes = isEffect<kEffectDither>,
     .write = writeDither,
     .tables = [](const Stage&) -> Tables { return {kDither.data()}; }},
    {.name = "noise",
     .takes = isEffect<kEffectNoise>,
     .write = writeNoise,
     .blocks = Blocks::OfPlanes,
     .numbersAt = noiseAt,
     .finish = drawAll},

    {.name = "glow",
     .takes = isEffect<kEffectGlow>,
     .write = writeGlow,
     .tables = [](const Stage& stage) -> Tables {
         const auto& state = stateOf<GlowState>(stage);
         return {state.columns.get(), state.rows.get()};
     }},
    {.name = "spotlight", .takes = isEffect<kEffectSpotlight>, .write = writeSpotlight},
    {.name = "focal grey", .takes = isFocalGray, .write = writeFocalGray},

    {.name = "surface",
     .takes = isEffect<kEffectSurface, kEffectSurface2>,
     .write = writeSurface,
     .numbersAt = reliefAt},
    {.name = "grid", .takes = isEffect<kEffectGrid>, .write = writeGrid, .numbersAt = cellAt},

    {.name = "mirror",
     .takes = isMirror,
     .write = writeMirror,
     .blocks = Blocks::OfAll,
     .numbersAt = placeAt,
     .refuses = lacksMirrored},

    {.name = "sharpen",
     .takes = isSharpen565,
     .write = writeSharpen565,
     .tables = [](const Stage& stage) -> Tables { return {stateOf<SharpenState>(stage).rowStrengths.get()}; },
     .readsAround = true},
    {.name = "despeckle", .takes = isDespeckle, .write = writeDespeckle, .readsAround = true},
    {.name = "sketch",
     .takes = isSketch,
     .write = writeSketch,
     .tables = [](const Stage& stage) -> Tables { return {&stateOf<SketchState>(stage).tone}; },
     .readsAround = true},
    {.name = "emboss", .takes = isEffect<kEffectEmboss>, .write = writeEmboss, .readsAround = true},
    {.name = "oil paint",
     .takes = isEffect<kEffectOilPaint>,
     .write = writeOilPaint,
     .readsAround = true,
     .rowBeyond = OilPaintState::rowBeyond,
     .room = roomForShades,
     // Its colours depend on how the brush came there from the area's first column.
     .staysWhole = [](const Stage&, const Rect&) { return true; }},
    {.name = "blur", .takes = isBlur, .write = writeBlur, .readsAround = true, .room = roomForSums},
    {.name = "focus", .takes = isFocus, .write = writeFocus, .room = roomForSums},
    {.name = "ink", .takes = isEffect<kEffectInk>, .write = writeInk, .readsAround = true, .room = roomForSums},
    {.name = "cartoon", .takes = isCartoon, .write = writeCartoon, .readsAround = true, .room = roomForSums},

    {.name = "mosaic",
     .takes = isMosaic,
     .write = writeMosaic,
     .blocks = Blocks::OfPlanes,
     .readsAround = true,
     .room = roomForSums,
     .staysWhole = [](const Stage& stage, const Rect&) { return is24Bit(stage.layout); },
     .numbersAt = blockAt},
    {.name = "straighten",
     .takes = isStraighten,
     .write = writeStraighten,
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
     .write = writeWarping,
     .blocks = Blocks::OfPlanes,
     .tables = [](const Stage& stage) -> Tables {
         const auto& state = stateOf<WarpingState>(stage);
         return {state.scale, state.columns.get(), state.rows.get()};
     },
     .readsAround = true,
     .numbersAt = placeAt},

    {.name = "highlights and shadows",
     .takes = isEffect<kEffectHighlights>,
     .write = writeHighlights,
     .tables = [](const Stage& stage) -> Tables { return {&stateOf<HighlightsState>(stage).curve}; }},
    {.name = "white balance",
     .takes = isEffect<kEffectWhiteBalance>,
     .write = writeWhiteBalance,
     .tables = [](const Stage& stage) -> Tables {
         const auto& state = stateOf<WhiteBalanceState>(stage);
         return {&state.toLight, &state.fromLight};
     }},
    {.name = "dynamic lighting",
     .takes = isEffect<kEffectDynamicLighting>,
     .write = writeDynamicLighting,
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
