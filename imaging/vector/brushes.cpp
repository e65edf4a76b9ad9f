/*
 * Creates pens and brushes as single blocks of memory that no longer need most of what the caller
 * passed in. Dashes and gradient stops are copied behind the record, transforms into it, and the
 * record's pointers lead to these copies. One call to yglDeleteObject therefore frees everything a
 * block holds. A creator answers null when its input is unusable or memory runs out.
 */
#include <new>

#include "imaging/vector/fill_style.h"
#include "imaging/vector/memory.h"

// Pens and brushes are blocks of their own, with whatever they need behind them.

namespace {

// The block is later freed without a destructor, so a Block must not own anything that needs one.
// The trailing bytes are left for the caller to fill.
template <class Block>
Block* makeBlock(size_t trailing = 0) {
    void* memory = yglMalloc(sizeof(Block) + trailing);
    return memory ? new (memory) Block{} : nullptr;
}

// The pointers lead into the brush itself, so a brush copied by value would still refer to the
// first one.
template <class Brush>
void keepTransforms(Brush& brush, const GMatrix* matrix, const GCxform* cxform) {
    if (matrix) brush.ownMatrix = *matrix, brush.matrix = &brush.ownMatrix;
    if (cxform) brush.ownCxform = *cxform, brush.cxform = &brush.ownCxform;
}

}  // namespace

_GPEN* yglCreatePen(_GPEN* pen) {
    if (!pen || pen->dashCount < 0) return nullptr;
    // An odd pattern is stored twice. Dashes 5, 3, 2 become the words 20, 5, 3, 2, 5, 3, 2: the
    // total length first, then the lengths.
    const int64_t count = pen->dashes ? pen->dashCount : 0, repeats = count % 2 + 1;  // on and off must alternate
    int64_t total = 0;
    for (int64_t i = 0; i < count; ++i) {
        if (pen->dashes[i] < 0) return nullptr;
        total += repeats * pen->dashes[i];
    }
    // Both the total and the number of words, one more than the dashes, must fit 32 bits.
    if (total > INT32_MAX || repeats * count >= INT32_MAX) return nullptr;

    const size_t words = total ? repeats * count + 1 : 0;  // a pattern of no length is none
    auto* block = makeBlock<_GPEN>(words * sizeof(int32_t));
    if (!block) return nullptr;
    // The limit becomes a multiple of the width: with 16 fraction bits, a width of 40 and a limit
    // of 3 give 120. This comes after the last check, so a refused pen is unchanged.
    pen->limit = saturated(int64_t{pen->width} * pen->limit >> 16);
    *block = *pen;
    // Replaces the count and pointer just copied from the caller. The count includes the word for
    // the total.
    block->dashCount = static_cast<int32_t>(words);
    block->dashes = nullptr;
    if (words) {
        auto* dashes = reinterpret_cast<int32_t*>(block + 1);
        dashes[0] = static_cast<int32_t>(total);
        for (size_t i = 1; i < words; ++i) dashes[i] = pen->dashes[(i - 1) % count];
        block->dashes = dashes;
    }
    return block;
}

void* yglCreateSolidBrush(_GRGBA colour) {
    auto* brush = makeBlock<GSolidBrush>();
    if (brush) brush->type = kSolidBrush, brush->colour = colour;
    return brush;
}

void* yglCreateGradientBrush(int32_t type, int32_t count, const _GGRADIENT* stops, int32_t spread, int32_t focalX,
                             int32_t focalY, const GMatrix* matrix, const GCxform* cxform) {
    if (!stops || count <= 0) return nullptr;
    auto* brush = makeBlock<GGradientBrush>(count * sizeof(_GGRADIENT));
    if (!brush) return nullptr;
    auto* own = reinterpret_cast<_GGRADIENT*>(brush + 1);
    std::copy_n(stops, count, own);
    brush->type = type, brush->count = count, brush->stops = own;
    brush->spread = spread, brush->focalPoint = {focalX, focalY};
    keepTransforms(*brush, matrix, cxform);
    return brush;
}

void* yglCreateBmpBrush(int32_t type, const _GBITMAP* bitmap, const uint8_t* alpha, int32_t alphaPitch,
                        const GMatrix* matrix, const GCxform* cxform) {
    if (!bitmap) return nullptr;
    auto* brush = makeBlock<GBmpBrush>();
    if (!brush) return nullptr;
    // Only the bitmap's record is copied. The pixels and the alpha bytes stay with the caller and
    // must live as long as the brush is used.
    brush->type = type, brush->bitmap = *bitmap;
    brush->alpha = alpha, brush->alphaPitch = alphaPitch;
    keepTransforms(*brush, matrix, cxform);
    return brush;
}

void yglDeleteObject(void* penOrBrush) { yglFree(penOrBrush); }
