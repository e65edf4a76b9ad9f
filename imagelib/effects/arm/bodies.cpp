/*
 * Matches a stage with the routine that writes its inner loop as ARM code. Each line of the table
 * joins a test on the stage with a writer, and some add the kind of blocks or the constant tables
 * that the loop reads. The table is searched from the top, so its order decides when more than one
 * test would accept a stage.
 */
#include "imagelib/effects/arm/bodies.h"

#include "imagelib/effects/auto/states.h"
#include "imagelib/effects/colour/monochrome_tables.h"
#include "imagelib/effects/colour/states.h"
#include "imagelib/effects/merge.h"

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
    // A stage without a table fails at once. One with a table is also refused when a fast kernel
    // of its effect takes the layout, and the search then goes on to the lines below.
    return stage.lookup && std::ranges::none_of(stage.effect->fast,
                                                [&](const FastKernel& kernel) { return kernel.takes(stage.layout); });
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

    {.name = "grey", .takes = isRgbEffect<0x1700>, .write = writeGray, .blocks = Blocks::OfRgb},
    {.name = "grey negative", .takes = isEffect<0x2800>, .write = writeGrayNegative},
    {.name = "old photo",
     .takes = isRgbEffect<0x2700>,
     .write = writeOldPhoto,
     .tables = [](const Stage&) -> Tables { return {&kOldPhotoColors}; }},
    {.name = "fire light",
     .takes = isRgbEffect<0x3D00>,
     .write = writeFireLight,
     .tables = [](const Stage&) -> Tables {
         return {kFireLight.part, kFireLight.c};
     }},

    {.name = "highlights and shadows",
     .takes = isEffect<0x4A00>,
     .write = writeHighlights,
     .tables = [](const Stage& stage) -> Tables { return {&stateOf<HighlightsState>(stage).curve}; }},
    {.name = "white balance",
     .takes = isEffect<0x4B00>,
     .write = writeWhiteBalance,
     .tables = [](const Stage& stage) -> Tables {
         const auto& state = stateOf<WhiteBalanceState>(stage);
         // These are addresses inside the stage's own state and not copies, so they are good only
         // while that state lives.
         return {&state.toLight, &state.fromLight};
     }},
    {.name = "dynamic lighting",
     .takes = isEffect<0x4D00>,
     .write = writeDynamicLighting,
     .tables = [](const Stage& stage) -> Tables { return {stateOf<DynamicLightingState>(stage).shown}; }},
};

}  // namespace

std::span<const Body> allBodies() { return kBodies; }

// The first line that accepts the stage wins, and null means that no loop can be written for it.
const Body* bodyFor(const Stage& stage) {
    for (const Body& body : kBodies)
        if (body.takes(stage)) return &body;
    return nullptr;
}

}  // namespace effects::arm
