#pragma once

#include "imagelib/components/component.h"
#include "imaging/transmerge/transmerge.h"
#include "render/matrix.h"
#include "render/pixels/patch.h"

// The renderer's one way into imaging/transmerge/.

struct DMatrix;

namespace DozezUveraEngine {

// --- On patches. Each works where all its patches lie; where that is nowhere, nothing happens.

// Both 24 bits in the same order. Without `coverage` the source covers all.
void merge(const MERGEENGINE* engine, const Patch& to, const Patch& from, const Patch& coverage, int32_t opacity);
void multiplyCoverage(const MERGEENGINE* engine, const Patch& to, const Patch& by, int32_t opacity = 255);
// The colour is 0x00BBGGRR.
Result fill(ZMCMHandle manager, const Patch& patch, uint32_t color);
// One colour through a coverage, onto 24 bits.
Result paintColor(ZMCMHandle manager, const MERGEENGINE* engine, const Patch& to, uint32_t color, const Patch& coverage,
                  int32_t opacity);

enum class Sampling { kNearest, kBilinear };
// Fills `to` with the source under the matrix, pixel centre on pixel centre. The source's edge goes on for ever.
void resample(const Patch& to, const Patch& from, const _tagMATRIX& matrix, Sampling sampling);

// A rectangle around the origin under a matrix: what every render object is.
struct Outline {
    double width = 0, height = 0;
    _tagMATRIX matrix = {};

    __tag_rect box() const;
    // The lengths of its sides as they are shown.
    double shownWidth() const { return std::hypot(matrix.m00 * width, matrix.m10 * width); }
    double shownHeight() const { return std::hypot(matrix.m01 * height, matrix.m11 * height); }
    // Stretches what reaches from (0, 0) to this extent over the rectangle.
    _tagMATRIX stretching(double extentX, double extentY) const;
    // How much of each pixel it covers.
    void draw(const Patch& coverage) const;
    // With each side that the mask cuts far enough out not to fade where the mask does.
    Outline cutBy(const Outline& mask) const;
    friend bool operator==(const Outline&, const Outline&) = default;
};

// The whole pixels that the matrix makes of a rectangle, as far as kEverywhere goes.
__tag_rect boxAround(const __tag_rect& rect, const _tagMATRIX& matrix);

// --- On bitmaps, each with the place of its first pixel; a missing place is (0, 0).
// 2 for a missing argument or an unknown colour id, 1 when nothing was drawn.

namespace CTransformHelper {

Result TransBmp2Layer(const MBITMAP* bitmap, const __tag_point* at, TRANSMERGE::LAYER* layer);
void TransMatrix2TMatrix(const _tagMATRIX* matrix, TRANSMERGE::TMATRIX* out);
void TransMatrix2DMatrix(const _tagMATRIX* matrix, DMatrix* out);
// 0xAARRGGBB into red, green, blue, alpha.
void TransClrRef2ColorA(uint32_t color, uint8_t rgba[4]);

}  // namespace CTransformHelper

namespace CTransform {

using TRANSMERGE::DPOINT;
using TRANSMERGE::DRECT;

Result InitMergeEngine(MERGEENGINE** engine);
void UninitMergeEngine(MERGEENGINE* engine);

Result MergeBitmap(const MERGEENGINE* engine, MBITMAP* to, MBITMAP* toMask, const MBITMAP* from,
                   const MBITMAP* fromMask, int32_t opacity, const __tag_rect* clip, const __tag_point* toAt,
                   const __tag_point* toMaskAt, const __tag_point* fromAt, const __tag_point* fromMaskAt);
// Both multiply.
Result MergeMask(const MERGEENGINE* engine, MBITMAP* to, const __tag_point* toAt, const __tag_rect* clip,
                 const MBITMAP* from, const __tag_point* fromAt, int32_t opacity);
Result MergeMask(const MERGEENGINE* engine, MBITMAP* out, const __tag_point* outAt, const __tag_rect* clip,
                 const MBITMAP* a, const __tag_point* aAt, const MBITMAP* b, const __tag_point* bAt, int32_t opacity);

// Without a source mask, the destination's mask receives the source's outline.
Result CropTransformWithMask(MBITMAP* to, MBITMAP* toMask, const __tag_rect* toRect, const MBITMAP* from,
                             const MBITMAP* fromMask, const __tag_point* fromAt, const _tagMATRIX* matrix,
                             const uint32_t* background, bool interpolate);
Result CropTransform(MBITMAP* to, const __tag_rect* toRect, const MBITMAP* from, const __tag_point* fromAt,
                     const _tagMATRIX* matrix, const uint32_t* background, bool interpolate);
Result GetTransformMask(const __tag_rect* shape, const _tagMATRIX* matrix, const __tag_rect* region, MBITMAP* mask);

// The corners, which may be null, go down the left side and up the right one.
void TransformRect(const _tagMATRIX* matrix, const DRECT* rect, DRECT* box, DPOINT corners[4]);
void TransformRect(const _tagMATRIX* matrix, const __tag_rect* rect, __tag_rect* box, DPOINT corners[4]);
void TransformPoint(const _tagMATRIX* matrix, double x, double y, double* outX, double* outY);
// The box of the unit square.
bool CalcRectBounds(const _tagMATRIX* matrix, __tag_rect* box);
void DRect2Rect(const DRECT* rect, __tag_rect* out);
double CalcDistanceOf2Points(double x1, double y1, double x2, double y2);

}  // namespace CTransform
}  // namespace DozezUveraEngine
