/*
 * Merges 24-bit colour layers through masks and combines masks with each other. MergeLayer and
 * MergeLayer_2 meet in mergeLayer, which cuts the area to what all the layers share and sends rows
 * through LayerMerge::row. From there pixels go to blendRuns if the destination has no mask, or to
 * blendMasked, which also adds the source's coverage to that mask. The MergeMask functions end in
 * combine, which unites or multiplies two masks. InitMergeEngine has to be called first; merging
 * only reads the engine, and UninitMergeEngine frees it.
 */
#include <algorithm>
#include <cstring>
#include <new>

#include "imagelib/pixels/wide_registers.h"
#include "imaging/transmerge/layers.h"
#include "platform/platform.h"

#ifdef ZEL_NEON
#include <arm_neon.h>
#endif

// A stretch of pixels is merged at a time: first each pixel's weight is spread over its channels, then one plain loop
// runs over the bytes. All sums fit 16 bits, so that a vector holds as many of them as possible.

using TRANSMERGE::LAYER;
using TRANSMERGE::pixelAt;

struct MERGEENGINE {
    // [part][whole]: how much of a whole coverage one part of it is, 256 for all. The only division there is.
    uint16_t ratio[256][256];
};

namespace {

// No longer run may reach blend or blendMasked, whose buffers on the stack are made for this
// length.
constexpr int kStretch = 256;  // pixels
constexpr int kBlock = 16;     // pixels whose coverage is looked at together
constexpr int kBlockBytes = 3 * kBlock;

// a b / 255, rounded.
inline uint8_t multiply(uint16_t a, uint16_t b) {
    // At most 255 * 255 + 128 = 65153 here and 65407 after the next addition, so both fit 16 bits.
    // For 128 and 128, x is 16512, and (16512 + 64) >> 8 = 64.
    const uint16_t x = static_cast<uint16_t>(a * b + 128);
    return static_cast<uint8_t>(static_cast<uint16_t>(x + (x >> 8)) >> 8);
}

// 128 and 128 give 128 + 128 - 64 = 192. The result is never below either input nor above 255,
// which blendMasked relies on.
inline uint8_t unite(uint8_t a, uint8_t b) { return static_cast<uint8_t>(a + b - multiply(a, b)); }

struct Thresholds {
    int32_t low = 0, high = 255;
};

// What a mask's values count for, after thresholds and opacity.
class Weights {
public:
    Weights(int32_t opacity, Thresholds thresholds)
        : m_plain(opacity == 255 && thresholds.low <= 0 && thresholds.high >= 255) {
        for (int i = 0; i < 256; ++i) {
            // The limits themselves keep their value. With low 10, high 200 and opacity 128, 5
            // counts as 0, 100 as 50, and 201, raised to 255, as 128.
            const int value = i < thresholds.low ? 0 : i > thresholds.high ? 255 : i;
            m_weights[i] = multiply(static_cast<uint16_t>(opacity), static_cast<uint16_t>(value));
        }
    }
    bool plain() const { return m_plain; }  // every value counts for itself
    uint8_t operator[](uint8_t value) const { return m_weights[value]; }

private:
    bool m_plain;
    uint8_t m_weights[256];
};

template <uint64_t Value>
bool allAre(const uint8_t* coverage) {
    uint64_t halves[2];
    static_assert(sizeof(halves) == kBlock);
    // Copied rather than cast, as a block may begin at any address.
    std::memcpy(halves, coverage, kBlock);
    return halves[0] == Value && halves[1] == Value;
}
constexpr auto isFull = allAre<~uint64_t{0}>, isEmpty = allAre<0>;

// Mostly the first pixel tells.
bool isPartial(const uint8_t* coverage) {
    // True for exactly those blocks that are neither full nor empty. Each block thus passes one of
    // the three tests, and the loop in blendRuns cannot stall.
    return (*coverage != 0 && *coverage != 255) || (!isFull(coverage) && !isEmpty(coverage));
}

// A fixed count becomes vector code without leftovers.
void blendBlock(uint8_t* to, const uint8_t* from, const uint8_t* weights) {
    uint8_t blended[kBlockBytes];
    // The reduced old value is at most 255 - weight and the added one at most weight, so the sum
    // fits a byte. With weight 128, 100 under a source of 200 becomes 100 - 50 + 100 = 150; weight
    // 255 gives the source exactly.
    for (int i = 0; i < kBlockBytes; ++i)
        blended[i] = static_cast<uint8_t>(to[i] - multiply(weights[i], to[i]) + multiply(weights[i], from[i]));
    std::memcpy(to, blended, kBlockBytes);
}

#ifdef ZEL_NEON

uint8x8_t multiply(uint8x8_t a, uint8x8_t b) {
    // Gives the same number as the scalar multiply: with x = a b + 128, the rounding shift yields
    // x >> 8, and the narrowing sum adds its own 128, which makes (x + (x >> 8)) >> 8.
    const uint16x8_t product = vmull_u8(a, b);
    return vraddhn_u16(product, vrshrq_n_u16(product, 8));
}

uint8x16_t multiply(uint8x16_t a, uint8x16_t b) {
    return vcombine_u8(multiply(vget_low_u8(a), vget_low_u8(b)), multiply(vget_high_u8(a), vget_high_u8(b)));
}

// A kBlock of pixels. This unit takes their channels apart while it loads them.
void blendBlockNeon(uint8_t* to, const uint8_t* from, const uint8_t* coverage) {
    // With the channels in separate vectors, one weight per pixel serves all three and need not be
    // spread.
    const uint8x16_t weights = vld1q_u8(coverage);
    const uint8x16x3_t source = vld3q_u8(from);
    uint8x16x3_t pixels = vld3q_u8(to);
    for (int c = 0; c < 3; ++c)
        pixels.val[c] = pixels.val[c] - multiply(weights, pixels.val[c]) + multiply(weights, source.val[c]);
    vst3q_u8(to, pixels);
}

#endif

void blend(uint8_t* to, const uint8_t* from, const uint8_t* coverage, int count) {
#ifdef ZEL_NEON
    // Takes the whole blocks, so that the portable code below sees only the last 0 to 15 pixels.
    for (; count >= kBlock; count -= kBlock, to += kBlockBytes, from += kBlockBytes, coverage += kBlock)
        blendBlockNeon(to, from, coverage);
#endif
    uint8_t spread[3 * kStretch + 1];  // each store spills one byte, which the next one mends
    for (int i = 0; i < count; ++i) {
        // Four equal bytes, so byte order does not matter. The stores must go upwards, or the
        // spilled byte would spoil the weights of the next pixel.
        const uint32_t same = coverage[i] * 0x01010101u;
        std::memcpy(spread + 3 * i, &same, sizeof(same));
    }
    int i = 0;
    for (; i <= 3 * count - kBlockBytes; i += kBlockBytes) blendBlock(to + i, from + i, spread + i);
    // Fewer than 16 pixels are left, and blendBlock reads and writes 48 bytes, which would pass
    // the end of the row. They are blended in padded copies instead: of 20 pixels, 12 bytes remain
    // after one block.
    if (const int rest = 3 * count - i) {
        uint8_t lastTo[kBlockBytes] = {}, lastFrom[kBlockBytes] = {}, lastWeights[kBlockBytes] = {};
        std::memcpy(lastTo, to + i, rest);
        std::memcpy(lastFrom, from + i, rest);
        std::memcpy(lastWeights, spread + i, rest);
        blendBlock(lastTo, lastFrom, lastWeights);
        std::memcpy(to + i, lastTo, rest);
    }
}

// Masks are mostly full or empty, in long runs.
void blendRuns(uint8_t* to, const uint8_t* from, const uint8_t* coverage, int count) {
    for (int x = 0; x < count;) {
        // last is the latest place where a whole block fits. It is negative below 16 pixels, which
        // then go straight to blend.
        const int first = x, last = count - kBlock;
        while (x <= last && isFull(coverage + x)) x += kBlock;
        std::memcpy(to + 3 * first, from + 3 * first, 3 * (x - first));
        while (x <= last && isEmpty(coverage + x)) x += kBlock;
        const int partial = x;
        while (x <= last && isPartial(coverage + x)) x += kBlock;
        // A tail shorter than a block joins the partial run. Of 40 pixels, 16 full and then 16
        // empty, x stops at 32, past last = 24, and the other 8 are blended.
        if (x > last) x = count;
        for (int i = partial; i < x; i += kStretch)
            blend(to + 3 * i, from + 3 * i, coverage + i, std::min(kStretch, x - i));
    }
}

// The destination has a coverage of its own: the source counts for its part of both together.
void blendMasked(const MERGEENGINE& engine, uint8_t* to, uint8_t* mask, const uint8_t* from, const uint8_t* coverage,
                 int count) {
    uint16_t spread[3 * kStretch + 1];
    for (int i = 0; i < count; ++i) {
        // Comes first, as the source's share is measured against the united coverage. 128 and 128
        // unite to 192, and the share is 128 * 256 / 192 = 170, so 100 under a source of 200
        // becomes (100 * 86 + 200 * 170) >> 8 = 166. Where the mask was 0, any coverage gets the
        // full 256 and replaces the colour.
        mask[i] = unite(mask[i], coverage[i]);
        const uint64_t same = engine.ratio[coverage[i]][mask[i]] * 0x0001'0001'0001'0001u;
        std::memcpy(spread + 3 * i, &same, sizeof(same));
    }
    // No share exceeds 256, because the united mask is at least the coverage. The sum is therefore
    // at most 255 * 256 = 65280.
    for (int i = 0; i < 3 * count; ++i)
        to[i] = static_cast<uint8_t>(static_cast<uint16_t>(to[i] * (256 - spread[i]) + from[i] * spread[i]) >> 8);
}

struct LayerMerge {
    const MERGEENGINE& engine;
    const Weights& sourceWeights;
    const Weights& destinationWeights;
    uint8_t opacity;

    // Masks may be null.
    void row(uint8_t* to, uint8_t* toMask, const uint8_t* from, const uint8_t* fromMask, int32_t width) const {
        // The mask serves as it stands, so the row goes in one piece and long runs are not cut at
        // each stretch.
        if (fromMask && !toMask && sourceWeights.plain()) return blendRuns(to, from, fromMask, width);
        uint8_t weighed[kStretch];
        if (!fromMask) std::memset(weighed, opacity, kStretch);
        for (int32_t x = 0; x < width; x += kStretch) {
            const int count = std::min(kStretch, width - x);
            const bool weighs = fromMask && !sourceWeights.plain();
            for (int i = 0; weighs && i < count; ++i) weighed[i] = sourceWeights[fromMask[x + i]];
            const uint8_t* const coverage = fromMask && !weighs ? fromMask + x : weighed;
            if (!toMask) {
                blendRuns(to + 3 * x, from + 3 * x, coverage, count);
                continue;
            }
            // Rewrites the destination's own mask by the thresholds before it is united, also
            // where the source covers nothing.
            for (int i = 0; !destinationWeights.plain() && i < count; ++i)
                toMask[x + i] = destinationWeights[toMask[x + i]];
            blendMasked(engine, to + 3 * x, toMask + x, from + 3 * x, coverage, count);
        }
    }
};

bool mergeLayer(const MERGEENGINE* engine, const LAYER* destination, const LAYER* destinationMask, const LAYER* source,
                const LAYER* sourceMask, int32_t opacity, const __tag_rect* clip, Thresholds thresholds) {
    if (!engine || !destination || !source) return false;
    __tag_rect area = source->rect;
    if (!RectIntersect(&area, &area, clip ? clip : &area) || !RectIntersect(&area, &area, &destination->rect))
        return false;
    for (const LAYER* mask : {destinationMask, sourceMask})
        if (mask && !RectIntersect(&area, &area, &mask->rect)) return false;

    opacity = std::clamp(opacity, 0, 255);
    // Nothing changes, yet this counts as success, unlike an empty area above. The depth of the
    // layers is not looked at in this case.
    if (opacity == 0) return true;
    if (destination->bitsPerPixel != 24 || source->bitsPerPixel != 24) return false;

    const int32_t width = widthOf(area);
    // Without a source mask the thresholds are dropped for the destination's mask as well.
    if (!sourceMask) thresholds = {};
    const Weights sourceWeights(opacity, thresholds), destinationWeights(255, thresholds);
    const LayerMerge merge = {*engine, sourceWeights, destinationWeights, static_cast<uint8_t>(opacity)};
    for (int32_t y = area.top; y < area.bottom; ++y) {
        uint8_t* const to = pixelAt(*destination, area.left, y);
        uint8_t* const toMask = destinationMask ? pixelAt(*destinationMask, area.left, y) : nullptr;
        const uint8_t* const from = pixelAt(*source, area.left, y);
        // A source without mask at full opacity hides what was there: its rows are copied, and the
        // destination's mask becomes full.
        if (sourceMask || opacity != 255) {
            merge.row(to, toMask, from, sourceMask ? pixelAt(*sourceMask, area.left, y) : nullptr, width);
        } else {
            MMemCpy(to, from, size_t{3} * width);
            if (toMask) MMemSet(toMask, 255, width);
        }
    }
    return true;
}

// Takes the place of Weights where every value counts for itself, so that combineRow also exists
// without table lookups.
struct Plain {
    uint8_t operator[](uint8_t value) const { return value; }
};

template <class WeightsOfA, class WeightsOfB>
void combineRow(bool unites, uint8_t* out, const uint8_t* a, const WeightsOfA& weightsOfA, const uint8_t* b,
                const WeightsOfB& weightsOfB, int32_t width) {
    if (unites)
        for (int32_t x = 0; x < width; ++x) out[x] = unite(weightsOfA[a[x]], weightsOfB[b[x]]);
    else
        for (int32_t x = 0; x < width; ++x) out[x] = multiply(weightsOfA[a[x]], weightsOfB[b[x]]);
}

void combine(int32_t mode, const __tag_rect& area, const LAYER& out, const LAYER& a, const Weights& weightsOfA,
             const LAYER& b, const Weights& weightsOfB) {
    const int32_t width = widthOf(area);
    // Any mode other than kUniteMasks multiplies. The tables are skipped only if neither side
    // needs them.
    const bool unites = mode == kUniteMasks, plain = weightsOfA.plain() && weightsOfB.plain();
    // out may be the same layer as a, as in MergeMask_2, because each byte depends only on the two
    // at its own place.
    for (int32_t y = area.top; y < area.bottom; ++y) {
        uint8_t* const to = pixelAt(out, area.left, y);
        const uint8_t* const rowOfA = pixelAt(a, area.left, y);
        const uint8_t* const rowOfB = pixelAt(b, area.left, y);
        if (plain)
            combineRow(unites, to, rowOfA, Plain(), rowOfB, Plain(), width);
        else
            combineRow(unites, to, rowOfA, weightsOfA, rowOfB, weightsOfB, width);
    }
}

}  // namespace

MERGEENGINE* InitMergeEngine() {
    MERGEENGINE* const engine = new (std::nothrow) MERGEENGINE;
    if (!engine) return nullptr;
    for (int part = 0; part < 256; ++part) {
        // A whole of 0 means that nothing is covered, so the destination keeps its colour, and the
        // division below starts at 1.
        engine->ratio[part][0] = 0;
        // Parts above the whole are filled in too. They reach 255 * 256 = 65280, which still fits,
        // though blendMasked does not ask for them.
        for (int whole = 1; whole < 256; ++whole)
            engine->ratio[part][whole] = static_cast<uint16_t>(part * 256 / whole);
    }
    return engine;
}

void UninitMergeEngine(MERGEENGINE* engine) { delete engine; }

bool MergeLayer(const MERGEENGINE* engine, const LAYER* destination, const LAYER* destinationMask, const LAYER* source,
                const LAYER* sourceMask, int32_t opacity, const __tag_rect* clip) {
    return mergeLayer(engine, destination, destinationMask, source, sourceMask, opacity, clip, {});
}

bool TRANSMERGE::MergeLayer_2(const MERGEENGINE* engine, const LAYER* destination, const LAYER* destinationMask,
                              const LAYER* source, const LAYER* sourceMask, int32_t opacity, const __tag_rect* clip,
                              int32_t low, int32_t high) {
    return mergeLayer(engine, destination, destinationMask, source, sourceMask, opacity, clip, {low, high});
}

bool MergeMask(const MERGEENGINE* engine, int32_t mode, const LAYER* destination, const LAYER* source, int32_t opacity,
               const __tag_rect* clip) {
    return MergeMask_2(engine, mode, destination, source, opacity, clip, 0, 255);
}

bool MergeMask_2(const MERGEENGINE* engine, int32_t mode, const LAYER* destination, const LAYER* source,
                 int32_t opacity, const __tag_rect* clip, int32_t low, int32_t high) {
    if (!engine || !destination || !source) return false;
    __tag_rect area;
    if (!RectIntersect(&area, &source->rect, clip ? clip : &source->rect) ||
        !RectIntersect(&area, &area, &destination->rect))
        return false;
    // The destination is first input and output at once. The opacity weakens only the source, the
    // thresholds apply to both, and pixels outside the area keep their values.
    combine(mode, area, *destination, *destination, Weights(255, {low, high}), *source,
            Weights(std::clamp(opacity, 0, 255), {low, high}));
    return true;
}

// The opacity of b comes before that of a, although the layers come in the other order.
bool MergeMask2(const MERGEENGINE* engine, int32_t mode, const LAYER* out, const LAYER* a, const LAYER* b,
                int32_t opacityOfB, int32_t opacityOfA, const __tag_rect* clip) {
    return MergeMask2_2(engine, mode, out, a, b, opacityOfB, opacityOfA, clip, 0, 255);
}

bool MergeMask2_2(const MERGEENGINE* engine, int32_t mode, const LAYER* out, const LAYER* a, const LAYER* b,
                  int32_t opacityOfB, int32_t opacityOfA, const __tag_rect* clip, int32_t low, int32_t high) {
    if (!engine || !out || !a || !b) return false;
    __tag_rect common;
    // Masks that do not meet are copied as they are, whatever the mode, without opacity or
    // thresholds.
    if (!RectIntersect(&common, &b->rect, &a->rect)) {
        CopyLayerData(out, b, clip);
        CopyLayerData(out, a, clip);
        return true;
    }
    // Outside the common part just one of the masks has a value, which is copied unweighted.
    TRANSMERGE::CopyLayerExclude(out, b, &common, clip);
    TRANSMERGE::CopyLayerExclude(out, a, &common, clip);
    // False says that no common pixel was left to combine; the copies above have been made all the
    // same.
    if (!RectIntersect(&common, &common, clip ? clip : &common) || !RectIntersect(&common, &common, &out->rect))
        return false;
    combine(mode, common, *out, *a, Weights(std::clamp(opacityOfA, 0, 255), {low, high}), *b,
            Weights(std::clamp(opacityOfB, 0, 255), {low, high}));
    return true;
}
