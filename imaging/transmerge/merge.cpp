#include <algorithm>
#include <cstring>
#include <new>

#include "imaging/transmerge/layers.h"
#include "platform/platform.h"

// Pixels are merged in blocks of a fixed size, which the compiler turns into vector code without any leftovers.
// All sums fit 16 bits, so that a vector holds as many of them as possible.

using TRANSMERGE::LAYER;
using TRANSMERGE::pixelAt;

struct MERGEENGINE {
    // [part][whole]: how much of a whole coverage one part of it is, 256 for all. The only division there is.
    uint16_t ratio[256][256];
};

namespace {

constexpr int kBlock = 16, kBlockBytes = 3 * kBlock;

// a b / 255, rounded.
inline uint8_t multiply(uint16_t a, uint16_t b) {
    const uint16_t x = static_cast<uint16_t>(a * b + 127);
    return static_cast<uint8_t>(static_cast<uint16_t>(x + 1 + (x >> 8)) >> 8);
}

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
    std::memcpy(halves, coverage, kBlock);
    return halves[0] == Value && halves[1] == Value;
}

void blendBlock(uint8_t* to, const uint8_t* from, const uint8_t* coverage) {
    if (allAre<0>(coverage)) return;
    if (allAre<~uint64_t{0}>(coverage)) {
        std::memcpy(to, from, kBlockBytes);
        return;
    }
    uint8_t spread[kBlockBytes + 1];  // each store spills one byte, which the next one mends
    for (int i = 0; i < kBlock; ++i) {
        const uint32_t same = coverage[i] * 0x01010101u;
        std::memcpy(spread + 3 * i, &same, sizeof(same));
    }
    for (int i = 0; i < kBlockBytes; ++i)
        to[i] = static_cast<uint8_t>(to[i] - multiply(spread[i], to[i]) + multiply(spread[i], from[i]));
}

// The destination has a coverage of its own: the source counts for its part of both together.
void blendMaskedBlock(const MERGEENGINE& engine, uint8_t* to, uint8_t* mask, const uint8_t* from,
                      const uint8_t* coverage) {
    uint16_t spread[kBlockBytes + 1];
    for (int i = 0; i < kBlock; ++i) {
        mask[i] = unite(mask[i], coverage[i]);
        const uint64_t same = engine.ratio[coverage[i]][mask[i]] * 0x0001'0001'0001'0001u;
        std::memcpy(spread + 3 * i, &same, sizeof(same));
    }
    for (int i = 0; i < kBlockBytes; ++i)
        to[i] = static_cast<uint8_t>(static_cast<uint16_t>(to[i] * (256 - spread[i]) + from[i] * spread[i]) >> 8);
}

struct LayerMerge {
    const MERGEENGINE& engine;
    const Weights& sourceWeights;
    const Weights& destinationWeights;
    uint8_t opacity;

    // Masks may be null.
    void block(uint8_t* to, uint8_t* toMask, const uint8_t* from, const uint8_t* fromMask) const {
        uint8_t weighed[kBlock];
        const uint8_t* coverage = fromMask;
        if (!fromMask) {
            std::memset(weighed, opacity, kBlock);
            coverage = weighed;
        } else if (!sourceWeights.plain()) {
            for (int i = 0; i < kBlock; ++i) weighed[i] = sourceWeights[fromMask[i]];
            coverage = weighed;
        }
        if (!toMask) return blendBlock(to, from, coverage);
        if (!destinationWeights.plain())
            for (int i = 0; i < kBlock; ++i) toMask[i] = destinationWeights[toMask[i]];
        blendMaskedBlock(engine, to, toMask, from, coverage);
    }

    void row(uint8_t* to, uint8_t* toMask, const uint8_t* from, const uint8_t* fromMask, int32_t width) const {
        int32_t x = 0;
        for (; x <= width - kBlock; x += kBlock)
            block(to + 3 * x, toMask ? toMask + x : nullptr, from + 3 * x, fromMask ? fromMask + x : nullptr);
        const int32_t rest = width - x;
        if (rest == 0) return;
        uint8_t lastTo[kBlockBytes] = {}, lastFrom[kBlockBytes] = {}, lastToMask[kBlock] = {},
                lastFromMask[kBlock] = {};
        std::memcpy(lastTo, to + 3 * x, 3 * rest);
        std::memcpy(lastFrom, from + 3 * x, 3 * rest);
        if (toMask) std::memcpy(lastToMask, toMask + x, rest);
        if (fromMask) std::memcpy(lastFromMask, fromMask + x, rest);
        block(lastTo, toMask ? lastToMask : nullptr, lastFrom, fromMask ? lastFromMask : nullptr);
        std::memcpy(to + 3 * x, lastTo, 3 * rest);
        if (toMask) std::memcpy(toMask + x, lastToMask, rest);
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
    if (opacity == 0) return true;
    if (destination->bitsPerPixel != 24 || source->bitsPerPixel != 24) return false;

    const int32_t width = area.right - area.left;
    if (!sourceMask) thresholds = {};
    const Weights sourceWeights(opacity, thresholds), destinationWeights(255, thresholds);
    const LayerMerge merge = {*engine, sourceWeights, destinationWeights, static_cast<uint8_t>(opacity)};
    for (int32_t y = area.top; y < area.bottom; ++y) {
        uint8_t* const to = pixelAt(*destination, area.left, y);
        uint8_t* const toMask = destinationMask ? pixelAt(*destinationMask, area.left, y) : nullptr;
        const uint8_t* const from = pixelAt(*source, area.left, y);
        if (sourceMask || opacity != 255) {
            merge.row(to, toMask, from, sourceMask ? pixelAt(*sourceMask, area.left, y) : nullptr, width);
        } else {
            MMemCpy(to, from, size_t{3} * width);
            if (toMask) MMemSet(toMask, 255, width);
        }
    }
    return true;
}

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
    const int32_t width = area.right - area.left;
    const bool unites = mode == 2, plain = weightsOfA.plain() && weightsOfB.plain();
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
        engine->ratio[part][0] = 0;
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
    combine(mode, area, *destination, *destination, Weights(255, {low, high}), *source,
            Weights(std::clamp(opacity, 0, 255), {low, high}));
    return true;
}

bool MergeMask2(const MERGEENGINE* engine, int32_t mode, const LAYER* out, const LAYER* a, const LAYER* b,
                int32_t opacityOfB, int32_t opacityOfA, const __tag_rect* clip) {
    return MergeMask2_2(engine, mode, out, a, b, opacityOfB, opacityOfA, clip, 0, 255);
}

bool MergeMask2_2(const MERGEENGINE* engine, int32_t mode, const LAYER* out, const LAYER* a, const LAYER* b,
                  int32_t opacityOfB, int32_t opacityOfA, const __tag_rect* clip, int32_t low, int32_t high) {
    if (!engine || !out || !a || !b) return false;
    __tag_rect common;
    if (!RectIntersect(&common, &b->rect, &a->rect)) {
        CopyLayerData(out, b, clip);
        CopyLayerData(out, a, clip);
        return true;
    }
    TRANSMERGE::CopyLayerExclude(out, b, &common, clip);
    TRANSMERGE::CopyLayerExclude(out, a, &common, clip);
    if (!RectIntersect(&common, &common, clip ? clip : &common) || !RectIntersect(&common, &common, &out->rect))
        return false;
    combine(mode, common, *out, *a, Weights(std::clamp(opacityOfA, 0, 255), {low, high}), *b,
            Weights(std::clamp(opacityOfB, 0, 255), {low, high}));
    return true;
}
