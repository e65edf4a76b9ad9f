/*
 * Makes, runs and frees the handles through which callers use effects. Creation splits the list of
 * effects into runs, where neighbours that fold into one lookup share a run, sets up their stages
 * and then compiles routines for the stages that want them. Processing clips the caller's
 * rectangle to what the pictures cover, passes that area to the single run or to the chain of
 * runs, and writes back the part that was given. MIPFreeMemory() ends processing but keeps the
 * handle, which still has to go to MIPDestroy().
 */
#include <cstring>
#include <new>

#include "imagelib/effects/arm/arm.h"
#include "imagelib/effects/colour/colour.h"
#include "imagelib/effects/context.h"
#include "imagelib/effects/corrections/corrections.h"
#include "imagelib/effects/geometry/geometry.h"
#include "imagelib/effects/merge.h"
#include "imagelib/effects/neighbour/neighbour.h"
#include "imagelib/effects/styles/styles.h"
#include "platform/platform.h"
#include "platform/rect.h"

namespace effects {

namespace {

// Every family of effects has a line here.
constexpr EffectFamily kFamilies[] = {
    mergeEffects,

    // colour
    lookupEffects,
    toneCurveEffects,
    highlightEffects,
    monochromeEffects,
    hueEffects,
    saturationEffects,
    splitToneEffects,
    hueRangeEffects,
    lightEffects,
    patternEffects,
    grainEffects,

    // styles
    filmEffects,
    blackAndWhiteEffects,
    toyCameraEffects,
    instantPhotoEffects,
    gradientEffects,
    sunnyEffects,
    reversalFilmEffects,

    // auto
    autoLookupEffects,
    whiteBalanceEffects,
    dynamicLightingEffects,
    autoFixEffects,
    denoiseEffects,

    // geometry
    lensEffects,
    straightenEffects,
    kaleidoscopeEffects,
    mosaicEffects,
    mirrorEffects,
    jitterEffects,
    posterEffects,

    // neighbour
    sharpenEffects,
    blurEffects,
    localContrastEffects,
    cartoonEffects,
    miniatureEffects,
    edgeEffects,
    embossEffects,
    paintEffects,
    highlightGlowEffects,
};

// NV21 is looked up under its inner id; other ids go through as they are. A result other than zero
// means that the layout can't be used.
Result describe(uint32_t colorId, PixelLayout* layout) {
    return mbf_GetPixInfo(isNv21(colorId) ? kColorNv21Inside : colorId, layout);
}

bool hasPixels(const MBITMAP& bitmap) { return bitmap.width > 0 && bitmap.height > 0; }

// The layout in which the effect sees the caller's pixels.
Result chooseLayout(const Effect& effect, PixelLayout* layout) {
    // An effect without this test takes the caller's layout as it is.
    if (!effect.changes || effect.changes(*layout)) return kOk;
    if (!isRgb(*layout)) return kUnsupported;
    // Read before the loop, because describe() overwrites the layout. The 24-bit order that
    // matches the caller's comes first: with red at shift 0 and blue at 16, kColorRgb24 is tried
    // before kColorBgr24.
    const bool isRedFirst = layout->componentShift[0] < layout->componentShift[2];
    for (const uint32_t colorId : {isRedFirst ? kColorRgb24 : kColorBgr24, isRedFirst ? kColorBgr24 : kColorRgb24}) {
        ZEL_TRY(describe(colorId, layout));
        if (effect.changes(*layout)) return kOk;
    }
    return kUnsupported;
}

// Adds one effect to a run. Effects that fold call this in turn on the same run, so each finds the
// stage as the one before left it, and the run ends up with the last one's effect and window. An
// unknown id arrives as null and is unsupported.
Result setUp(Run& run, const Effect* effect, const MIPEffect& given) {
    Stage& stage = run.stage;
    if (!effect || (isPackedYuv(stage.layout) && !effect->changesPackedYuv)) return kUnsupported;
    // With kNoRecord the caller's parameter is not checked; otherwise the size must match exactly
    // and the pointer must be there.
    if (effect->recordSize != kNoRecord && (given.paramSize != effect->recordSize || !given.param)) return kBadArgument;
    ZEL_TRY(chooseLayout(*effect, &stage.layout));
    stage.effect = effect;
    if (effect->setUp) ZEL_TRY(effect->setUp(stage, given.param));
    // Asked after the effect's own setup, so that the window can depend on what was stored in the
    // stage.
    run.window = effect->window ? effect->window(stage) : Window{};
    return kOk;
}

bool hasPlanes(const PixelLayout& layout, const MIPPlanes& planes) {
    // Planes beyond the layout's count may be null.
    for (int p = 0; p < layout.planeCount; ++p)
        if (!planes.plane[p]) return false;
    // The pairs are written as one row.
    return !isSemiPlanar(layout) || planes.plane[1] == planes.plane[2] + 1;
}

// The part of the picture that a call is about; all zero when nothing is left.
Result areaOf(const MIPContext& context, const MIPMergeRect* rect, Rect* area) {
    // Offsets come from the caller, and x + size.width can pass the range of 32 bits: 2147483647 +
    // 10, for example.
    int64_t left = 0, top = 0, right = context.image.width, bottom = context.image.height;
    const auto clip = [&](int64_t x, int64_t y, const Size& size) {
        left = std::max(left, x);
        top = std::max(top, y);
        right = std::min(right, x + size.width);
        bottom = std::min(bottom, y + size.height);
    };
    if (rect) {
        // Four zeros mean the whole picture for a merge. For other effects they are an empty
        // rectangle and an error.
        const bool isWhole = context.isMerge && !rect->left && !rect->top && !rect->right && !rect->bottom;
        if (!isWhole) {
            if (isEmpty({rect->left, rect->top, rect->right, rect->bottom})) return kBadArgument;
            left = std::max(left, int64_t{rect->left});
            top = std::max(top, int64_t{rect->top});
            right = std::min(right, int64_t{rect->right});
            bottom = std::min(bottom, int64_t{rect->bottom});
        }
    }
    // The offsets say where the second picture lies in the image. With a rectangle from 10 to 90
    // and a picture 40 wide at 30, columns 30 to 70 remain.
    if (context.isMerge && context.hasPicture)
        clip(rect ? rect->pictureX : 0, rect ? rect->pictureY : 0, context.picture);
    if (context.isMerge && context.hasMask) clip(rect ? rect->maskX : 0, rect ? rect->maskY : 0, context.mask);
    *area = {};
    // Parts that don't meet are no error: the area stays zero and the result is kOk.
    if (left < right && top < bottom)
        *area = {static_cast<int32_t>(left), static_cast<int32_t>(top), static_cast<int32_t>(right),
                 static_cast<int32_t>(bottom)};
    return kOk;
}

// The caller's planes address the pixel that lies under the rectangle's first one.
Placed place(const PixelLayout& layout, const MIPPlanes& planes, const Size& size, const MIPMergeRect& rect, int32_t x,
             int32_t y) {
    Placed placed;
    placed.x = x;
    placed.y = y;
    // Finds the picture's own column and row under the rectangle's first pixel. With rect.left at
    // 50 and x at 30, the planes address column 20. The subtraction is done in 64 bits because
    // both numbers may be extreme.
    Surface(layout, planes, int64_t{rect.left} - x, int64_t{rect.top} - y).getRows(layout, size.height, placed.rows);
    return placed;
}

// Masks are read with this layout whatever range bits their colour id has, since creation ignores
// those bits.
constexpr PixelLayout kMaskLayout = {kColorGray8, kKindGray, {1}, {1}, {1}, 1, 8, {}, {}, {}};

}  // namespace

// Gives each creation that passes the first checks a seed of its own until the count wraps. It is
// atomic because handles may be made on several threads.
std::atomic<uint32_t> handlesMade = 0;

EffectList allEffects() { return kFamilies; }

// The first match in family order wins. Null for an unknown id is turned into kUnsupported by
// setUp().
const Effect* findEffect(EffectList effects, uint32_t id) {
    for (const EffectFamily family : effects)
        for (const Effect& effect : family())
            if (effect.id == id) return &effect;
    return nullptr;
}

// The order matters: the first must merely allow folding, while the next must always fold. A null
// effect joins nothing.
bool areOneLookUp(const Effect* first, const Effect* next) {
    return first && next && first->folding != Folding::Never && next->folding == Folding::Always;
}

Result MIPCreateIn(EffectList effects, const MBITMAP* destination, const MBITMAP* source, const MBITMAP* picture,
                   const MBITMAP* mask, const MIPEffectList* list, MIPHandle* handle) {
    // From here on, a failure leaves the caller's handle variable as it was, because it is written
    // at the very end.
    if (!destination || !source || !list || !list->effects || !list->count || !handle) return kBadArgument;
    if (destination->colorId != source->colorId || destination->width != source->width ||
        destination->height != source->height || !hasPixels(*source))
        return kBadArgument;
    PixelLayout layout, pictureLayout;
    ZEL_TRY(describe(source->colorId, &layout));
    if (picture &&
        (!hasPixels(*picture) || describe(picture->colorId, &pictureLayout) || !haveSameSamples(layout, pictureLayout)))
        return kBadArgument;
    // The range bits are masked out, so a gray mask is accepted with any of them.
    if (mask && (!hasPixels(*mask) || (mask->colorId & ~kYuvRangeMask) != kColorGray8)) return kBadArgument;

    // Counts the breaks between neighbours. Foldings of Always, Always, Never, Always give three
    // runs: the first two effects together, then one each.
    uint32_t runs = 1;
    for (uint32_t i = 1; i < list->count; ++i)
        runs += !areOneLookUp(findEffect(effects, list->effects[i - 1].id), findEffect(effects, list->effects[i].id));
    // The context is owned here until the end, so an early return frees whatever has been set up.
    std::unique_ptr<MIPContext> context(new (std::nothrow) MIPContext);
    // The first run is part of the context; an array is needed only for those after it.
    if (context && runs > 1) context->others.reset(new (std::nothrow) Run[runs - 1]);
    if (!context || (runs > 1 && !context->others)) return kNoMemory;
    context->layout = layout;
    context->image = {source->width, source->height};
    context->runCount = runs;
    if (picture) context->picture = {picture->width, picture->height};
    if (mask) context->mask = {mask->width, mask->height};

    const uint32_t seed = ++handlesMade;
    for (uint32_t i = 0; i < runs; ++i) {
        // The run keeps the caller's layout, while setUp() may replace the stage's with the one
        // the effect works in.
        context->run(i).layout = layout;
        Stage& stage = context->run(i).stage;
        stage.layout = layout;
        stage.image = context->image;
        stage.seed = seed;
        // A second picture and a mask go to the first run alone.
        stage.hasPicture = i == 0 && picture;
        stage.hasMask = i == 0 && mask;
    }
    const Effect* last = nullptr;
    for (uint32_t i = 0, run = 0; i < list->count; ++i) {
        const Effect* const effect = findEffect(effects, list->effects[i].id);
        // This must split the list just as the count above did, or the index would leave the runs
        // that were allocated.
        if (i && !areOneLookUp(last, effect)) ++run;
        ZEL_TRY(setUp(context->run(run), effect, list->effects[i]));
        last = effect;
    }
    if (runs > 1 && !isRgb(layout)) return kUnsupported;
    // Compiling waits until the list is done, because a later effect that folds can still change a
    // stage.
    for (uint32_t i = 0; i < runs; ++i)
        if (Stage& stage = context->run(i).stage; arm::isGenerated(stage)) ZEL_TRY(arm::compile(stage, list->mode));
    context->isMerge = context->first.stage.effect->isMerge;
    context->hasPicture = context->first.stage.hasPicture;
    context->hasMask = context->first.stage.hasMask;
    *handle = context.release();
    return kOk;
}

Result MIPProcessIn(MIPHandle handle, const MIPPlanes* destination, const MIPPlanes* source, const MIPPlanes* picture,
                    const MIPPlanes* mask, MIPMergeRect* rect) {
    if (!handle || !destination || !source || handle->isReleased) return kBadArgument;
    MIPContext& context = *handle;
    // Planes are checked and addressed in the caller's layout, not in a stage's.
    const PixelLayout& layout = context.layout;
    if (!hasPlanes(layout, *destination) || !hasPlanes(layout, *source)) return kBadArgument;
    if (context.hasPicture && (!picture || !hasPlanes(layout, *picture))) return kBadArgument;
    if (context.hasMask && (!mask || !mask->plane[0])) return kBadArgument;
    Rect area;
    ZEL_TRY(areaOf(context, rect, &area));

    // Stays zero when the area is empty or when rows are still held back, and the caller then sees
    // an empty rectangle with kOk.
    Rect given = {};
    if (area.right > area.left) {
        const MIPMergeRect at = rect ? *rect : MIPMergeRect{};
        // The caller's planes address the rectangle's first pixel, even where that lies outside
        // the image, so the surfaces take the unclipped corner and the area is clipped on its own.
        const Surface to(layout, *destination, at.left, at.top), from(layout, *source, at.left, at.top);
        Placed placedPicture, placedMask;
        if (context.hasPicture) placedPicture = place(layout, *picture, context.picture, at, at.pictureX, at.pictureY);
        if (context.hasMask) placedMask = place(kMaskLayout, *mask, context.mask, at, at.maskX, at.maskY);
        const Placed* const pictureOrNone = context.hasPicture ? &placedPicture : nullptr;
        const Placed* const maskOrNone = context.hasMask ? &placedMask : nullptr;
        const Result result = context.runCount == 1
                                  ? context.first.take(area, to, from, pictureOrNone, maskOrNone, &given)
                                  : MIPMultProcessIn(context, area, to, from, pictureOrNone, maskOrNone, &given);
        if (result) {
            // The failed call may have left a band half done, so the handle is reset. The caller's
            // rectangle is not touched.
            MIPCalcRectReset(handle);
            return result;
        }
    }
    if (rect) {
        // The offsets of picture and mask are left alone, so a caller can go on with them in the
        // next band.
        rect->left = given.left;
        rect->top = given.top;
        rect->right = given.right;
        rect->bottom = given.bottom;
    }
    return kOk;
}

}  // namespace effects

using namespace effects;

Result MIPCreate(const MBITMAP* destination, const MBITMAP* source, const MIPEffectList* list, MIPHandle* handle) {
    return MIPCreateIn(allEffects(), destination, source, nullptr, nullptr, list, handle);
}

Result MIPCreateMerge(const MBITMAP* destination, const MBITMAP* source, const MBITMAP* second, const MBITMAP* mask,
                      const MIPEffectList* list, MIPHandle* handle) {
    return MIPCreateIn(allEffects(), destination, source, second, mask, list, handle);
}

Result MIPDestroy(MIPHandle handle) {
    delete handle;
    return kOk;
}

Result MIPDestroyMerge(MIPHandle handle) { return MIPDestroy(handle); }

Result MIPFreeMemory(MIPHandle handle) {
    if (!handle) return kOk;
    // Frees what the runs hold but not the context, which has to remember that it was released:
    // MIPProcessIn() then answers kBadArgument.
    for (uint32_t i = 0; i < handle->runCount; ++i) {
        Run& run = handle->run(i);
        run.releaseMemory();
        run.stage.state.reset();
        run.stage.lookup.reset();
        run.stage.routines.release();
    }
    handle->isReleased = true;
    return kOk;
}

Result MIPProcess(MIPHandle handle, const MIPPlanes* destination, const MIPPlanes* source, __tag_rect* rect) {
    if (!rect) return MIPProcessIn(handle, destination, source, nullptr, nullptr, nullptr);
    // The offsets are zero because there is neither a second picture nor a mask. The caller's
    // rectangle changes on success only.
    MIPMergeRect record = {rect->left, rect->top, rect->right, rect->bottom, 0, 0, 0, 0};
    const Result result = MIPProcessIn(handle, destination, source, nullptr, nullptr, &record);
    if (result == kOk) *rect = {record.left, record.top, record.right, record.bottom};
    return result;
}

Result MIPMerge(MIPHandle handle, const MIPPlanes* destination, const MIPPlanes* source, const MIPPlanes* second,
                const MIPPlanes* mask, MIPMergeRect* rect) {
    return MIPProcessIn(handle, destination, source, second, mask, rect);
}
