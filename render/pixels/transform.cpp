/*
 * Turns patches, bitmaps and matrices into the layers and row-vector matrices that TRANSMERGE
 * takes, and calls its merging, sampling and outline drawing. The functions on patches and those
 * on bitmaps share the same small converters. The bitmap functions describe their layers first and
 * leave on the first bad one, so nothing is drawn by then; afterwards they turn the engine's yes
 * or no into a Result. Only matrices for bilinear sampling get the extra shift of half a source
 * pixel, while outlines use the exact matrix.
 */
#include "render/pixels/transform.h"

#include <cstring>

#include "imagelib/bitmap/bitmap.h"
#include "imagelib/bitmap/matrix.h"

namespace DozezUveraEngine {

using TRANSMERGE::LAYER;
using TRANSMERGE::TMATRIX;

namespace {

constexpr int32_t kMultiply = 0;  // a mode of MergeMask
constexpr int32_t kFullPercent = 100;

// The layer points at the patch's own pixels and is good only as long as they are. 3 bytes per
// pixel give a colour layer of 24 bits, 1 byte gives a mask layer of 8.
LAYER layerOf(const Patch& patch) {
    const int32_t bytes = bytesPerPixel(patch.colorId);
    return {bytes == 1 ? TRANSMERGE::kMaskLayer : TRANSMERGE::kColourLayer, uint32_t(bytes) * 8, patch.place,
            patch.pitch, patch.pixels};
}

// _tagMATRIX multiplies a column, x' = m00 * x + m01 * y + tx, and TMATRIX a row. So m01 and m10
// change places, and the shift goes into m6 and m7.
TMATRIX rowVectorForm(const _tagMATRIX& m) { return {m.m00, m.m10, 0, m.m01, m.m11, 0, m.tx, m.ty, 1}; }

// Bilinear samples lie half a source pixel to the right and below, so the source moves with them.
TMATRIX forBilinear(TMATRIX m) {
    // Without this, a picture shown as it is would be shifted and sampled instead of copied.
    if (IsMatrixIdentity(&m)) return m;
    // At a scale of 2, half a source pixel is 1 target pixel, so m6 grows by 1. At a scale of 1
    // with a shift of (-0.5, -0.5), the sums come out as the identity, although the picture does
    // have to be sampled.
    m.m6 += (m.m0 + m.m3) / 2;
    m.m7 += (m.m1 + m.m4) / 2;
    // The identity means "copy". This is less than a sample can tell.
    if (IsMatrixIdentity(&m)) m.m6 = -1e-5;
    return m;
}

Result resultOf(bool drawn) { return drawn ? kOk : kFailed; }

// A bitmap that may be missing.
class OptionalLayer {
public:
    // A missing bitmap is no error: the pointer stays null and the result is kOk. Otherwise the
    // pointer leads into this same object, which must therefore neither be copied nor moved while
    // the pointer is in use.
    Result describe(const MBITMAP* bitmap, const __tag_point* at) {
        pointer = bitmap ? &m_layer : nullptr;
        return bitmap ? CTransformHelper::TransBmp2Layer(bitmap, at, &m_layer) : kOk;
    }
    LAYER* pointer = nullptr;

private:
    LAYER m_layer = {};
};

}  // namespace

// A missing coverage is told by its colour id of 0. Its layer is built all the same, but the
// engine gets null.
void merge(const MERGEENGINE* engine, const Patch& to, const Patch& from, const Patch& coverage, int32_t opacity) {
    const LAYER target = layerOf(to), source = layerOf(from), mask = layerOf(coverage);
    MergeLayer(engine, &target, nullptr, &source, coverage.colorId ? &mask : nullptr, opacity, nullptr);
}

void multiplyCoverage(const MERGEENGINE* engine, const Patch& to, const Patch& by, int32_t opacity) {
    const LAYER target = layerOf(to), source = layerOf(by);
    MergeMask(engine, kMultiply, &target, &source, opacity, nullptr);
}

// The bitmap starts at the patch's first pixel, so the rectangle counts from (0, 0) and not from
// the patch's place.
Result fill(ZMCMHandle manager, const Patch& patch, uint32_t color) {
    MBITMAP bitmap = patch.bitmap();
    const __tag_rect all = {0, 0, bitmap.width, bitmap.height};
    return MdBitmapFillColor(manager, &bitmap, color, &all, nullptr, kFullPercent);
}

Result paintColor(ZMCMHandle manager, const MERGEENGINE* engine, const Patch& to, uint32_t color, const Patch& coverage,
                  int32_t opacity) {
    // An empty area is a success even for a colour id that would be refused below.
    const __tag_rect area = intersect(to.place, coverage.place);
    if (isEmpty(area)) return kOk;
    if (!is24Bit(to.colorId)) return kUnsupported;
    OwnedPatch row;
    // The row has the area's left and right edges, so that columns line up, but is one line high.
    // For an area of 100 by 50 pixels, that is 100 pixels of colour instead of 5000.
    ZEL_TRY(row.allocate(to.colorId, {area.left, 0, area.right, 1}));
    ZEL_TRY(fill(manager, row, color));
    // With a pitch of 0, one row stands for all.
    merge(engine, to, {to.colorId, area, 0, row.pixels}, coverage, opacity);
    return kOk;
}

void resample(const Patch& to, const Patch& from, const _tagMATRIX& matrix, Sampling sampling) {
    LAYER target = layerOf(to);
    const LAYER source = layerOf(from);
    const bool mixes = sampling == Sampling::kBilinear;
    const TMATRIX m = mixes ? forBilinear(rowVectorForm(matrix)) : rowVectorForm(matrix);
    Transform(&target, &source, &to.place, &m, nullptr, mixes ? TRANSMERGE::kBilinearFill : TRANSMERGE::kNearestFill);
}

// The rectangle lies around the origin, hence the halves. Its exact box is made whole first and
// then limited to kEverywhere.
__tag_rect Outline::box() const {
    const CTransform::DRECT local = {-width / 2, -height / 2, width / 2, height / 2};
    CTransform::DRECT exact;
    CTransform::TransformRect(&matrix, &local, &exact, nullptr);
    __tag_rect whole;
    DRect2Rect(&exact, &whole);
    return intersect(whole, kEverywhere);
}

// Width 160 and extent 320 give the factor 0.5 and the shift -80, so 0 goes to -80 and 320 to 80;
// the outline's own matrix follows. Multiply applies its first argument first and may write over
// an input. The extents must not be 0.
_tagMATRIX Outline::stretching(double extentX, double extentY) const {
    _tagMATRIX m = {width / extentX, 0, -width / 2, 0, height / extentY, -height / 2};
    CMatrix::Multiply(&m, &matrix, &m);
    return m;
}

void Outline::draw(const Patch& coverage) const {
    const __tag_rect unit = {0, 0, 1, 1};
    const TMATRIX m = rowVectorForm(stretching(1, 1));
    LAYER mask = layerOf(coverage);
    // If nothing was rasterised, the coverage is cleared, or the caller would go on with whatever
    // it held before.
    if (!RasterPoly4(&mask, &unit, &m, &coverage.place)) makeTransparent(coverage);
}

// Works in the outline's unit square, where the picture reaches from 0 to 1 both ways. The mask's
// box is brought there, each side is judged by itself, and the grown square is then led back
// through fromUnit.
Outline Outline::cutBy(const Outline& mask) const {
    constexpr double kUnseen = 1 / 64.0, kReach = 1.25;  // pixels; masks fade out over no more
    const _tagMATRIX fromUnit = stretching(1, 1);
    _tagMATRIX toUnit = fromUnit;
    // An outline squeezed to nothing has no way back from the page. Leaving here also keeps sides
    // of length 0 away from the divisions below.
    if (!CMatrix::Inverse(&toUnit)) return *this;
    CMatrix::Multiply(&mask.matrix, &toUnit, &toUnit);
    const CTransform::DRECT local = {-mask.width / 2, -mask.height / 2, mask.width / 2, mask.height / 2};
    CTransform::DRECT cut;
    CTransform::TransformRect(&toUnit, &local, &cut, nullptr);

    // `spare` is what a side has beyond the mask. Where that is less than nothing, the picture ends inside the mask.
    const auto growth = [](double spare, double pixel) {
        // With 100 pixels shown, a pixel is 0.01. A mask that cuts off 0.005 makes the side grow
        // by 0.0125 - 0.005 = 0.0075; one that cuts off 0.02 leaves room enough, so the growth is
        // 0. At -0.1 the mask ends 10 pixels outside, and the picture keeps its own edge.
        return spare >= -kUnseen * pixel ? std::max(kReach * pixel - spare, 0.0) : 0;
    };
    const double x = 1 / shownWidth(), y = 1 / shownHeight();
    const double left = -growth(cut.left, x), right = 1 + growth(1 - cut.right, x);
    const double top = -growth(cut.top, y), bottom = 1 + growth(1 - cut.bottom, y);
    // The size moves into the matrix: when no side grows, width and height are 1, whatever they
    // were before. Compare shownWidth() and shownHeight() rather than the fields.
    Outline outline = {right - left, bottom - top, {1, 0, (left + right) / 2, 0, 1, (top + bottom) / 2}};
    CMatrix::Multiply(&outline.matrix, &fromUnit, &outline.matrix);
    return outline;
}

__tag_rect boxAround(const __tag_rect& rect, const _tagMATRIX& matrix) {
    __tag_rect box;
    CTransform::TransformRect(&matrix, &rect, &box, nullptr);
    return intersect(box, kEverywhere);
}

namespace CTransformHelper {

Result TransBmp2Layer(const MBITMAP* bitmap, const __tag_point* at, LAYER* layer) {
    // The null checks come first, since the colour id is read through the pointer. `layer` is
    // written only on success.
    if (!bitmap || !layer || (!isImageColor(bitmap->colorId) && bitmap->colorId != kColorCoverage)) return kBadArgument;
    const Patch patch = Patch::at(*bitmap, at ? *at : __tag_point{});
    if (!patch) return kBadArgument;
    *layer = layerOf(patch);
    return kOk;
}

void TransMatrix2TMatrix(const _tagMATRIX* matrix, TMATRIX* out) { *out = rowVectorForm(*matrix); }

void TransMatrix2DMatrix(const _tagMATRIX* matrix, DMatrix* out) {
    *out = {matrix->m00, matrix->m01, matrix->tx, matrix->m10, matrix->m11, matrix->ty};
}

void TransClrRef2ColorA(uint32_t color, uint8_t rgba[4]) {
    // 0x80FF4020 becomes FF, 40, 20, 80: the alpha is taken from the top but comes last.
    for (const int shift : {16, 8, 0, 24}) *rgba++ = static_cast<uint8_t>(color >> shift);
}

}  // namespace CTransformHelper

namespace CTransform {

using CTransformHelper::TransBmp2Layer;

// The :: reaches the engine's function; without it, the name would mean this one. On kNoMemory the
// caller's pointer has been set to null.
Result InitMergeEngine(MERGEENGINE** engine) {
    if (!engine) return kBadArgument;
    *engine = ::InitMergeEngine();
    return *engine ? kOk : kNoMemory;
}

void UninitMergeEngine(MERGEENGINE* engine) { ::UninitMergeEngine(engine); }

Result MergeBitmap(const MERGEENGINE* engine, MBITMAP* to, MBITMAP* toMask, const MBITMAP* from,
                   const MBITMAP* fromMask, int32_t opacity, const __tag_rect* clip, const __tag_point* toAt,
                   const __tag_point* toMaskAt, const __tag_point* fromAt, const __tag_point* fromMaskAt) {
    LAYER target, source;
    OptionalLayer targetMask, sourceMask;
    ZEL_TRY(TransBmp2Layer(to, toAt, &target));
    ZEL_TRY(TransBmp2Layer(from, fromAt, &source));
    ZEL_TRY(targetMask.describe(toMask, toMaskAt));
    ZEL_TRY(sourceMask.describe(fromMask, fromMaskAt));
    return resultOf(MergeLayer(engine, &target, targetMask.pointer, &source, sourceMask.pointer, opacity, clip));
}

Result MergeMask(const MERGEENGINE* engine, MBITMAP* to, const __tag_point* toAt, const __tag_rect* clip,
                 const MBITMAP* from, const __tag_point* fromAt, int32_t opacity) {
    // Unlike MergeBitmap, which hands a null clip on, both forms of MergeMask refuse it.
    if (!clip) return kBadArgument;
    LAYER target, source;
    ZEL_TRY(TransBmp2Layer(to, toAt, &target));
    ZEL_TRY(TransBmp2Layer(from, fromAt, &source));
    return resultOf(::MergeMask(engine, kMultiply, &target, &source, opacity, clip));
}

Result MergeMask(const MERGEENGINE* engine, MBITMAP* out, const __tag_point* outAt, const __tag_rect* clip,
                 const MBITMAP* a, const __tag_point* aAt, const MBITMAP* b, const __tag_point* bAt, int32_t opacity) {
    if (!clip) return kBadArgument;
    LAYER target, first, second;
    ZEL_TRY(TransBmp2Layer(out, outAt, &target));
    ZEL_TRY(TransBmp2Layer(a, aAt, &first));
    ZEL_TRY(TransBmp2Layer(b, bAt, &second));
    return resultOf(MergeMask2(engine, kMultiply, &target, &second, &first, opacity, opacity, clip));
}

Result CropTransformWithMask(MBITMAP* to, MBITMAP* toMask, const __tag_rect* toRect, const MBITMAP* from,
                             const MBITMAP* fromMask, const __tag_point* fromAt, const _tagMATRIX* matrix,
                             const uint32_t* background, bool interpolate) {
    if (!matrix) return kBadArgument;
    // The target and its mask both begin at the corner of toRect, and the source and its mask both
    // at fromAt, so each pair must be laid out alike.
    const __tag_point toAt = toRect ? __tag_point{toRect->left, toRect->top} : __tag_point{};
    LAYER target, source;
    OptionalLayer targetMask, sourceMask;
    ZEL_TRY(TransBmp2Layer(to, &toAt, &target));
    ZEL_TRY(TransBmp2Layer(from, fromAt, &source));
    ZEL_TRY(targetMask.describe(toMask, &toAt));
    ZEL_TRY(sourceMask.describe(fromMask, fromAt));

    uint8_t rgba[4];
    // `rgba` is filled only when there is a background; otherwise `beyond` is null and the array
    // is not read.
    if (background) CTransformHelper::TransClrRef2ColorA(*background, rgba);
    const uint8_t* const beyond = background ? rgba : nullptr;
    // The half pixel belongs to sampling alone. An outline drawn with `sampled` would lie beside
    // the edge of the picture, so RasterPoly4 below gets `exact`.
    const TMATRIX exact = rowVectorForm(*matrix), sampled = interpolate ? forBilinear(exact) : exact;
    const auto mode = !interpolate                ? TRANSMERGE::kNearest
                      : source.bitsPerPixel == 32 ? TRANSMERGE::kBilinearAlpha
                                                  : TRANSMERGE::kBilinearFill;
    if (fromMask) {
        // TransformWithMask takes the address of a layer pointer, so the target needs a pointer
        // variable of its own.
        LAYER* drawnOn = &target;
        return resultOf(TransformWithMask(&drawnOn, toMask ? &targetMask.pointer : nullptr, &source, sourceMask.pointer,
                                          toRect, &sampled, beyond, mode));
    }
    if (!Transform(&target, &source, toRect, &sampled, beyond, mode)) return kFailed;
    // The colours are drawn by now. Without a destination mask there is nothing more to do, and
    // that counts as success.
    return resultOf(!toMask || RasterPoly4(targetMask.pointer, &source.rect, &exact, toRect));
}

Result CropTransform(MBITMAP* to, const __tag_rect* toRect, const MBITMAP* from, const __tag_point* fromAt,
                     const _tagMATRIX* matrix, const uint32_t* background, bool interpolate) {
    return CropTransformWithMask(to, nullptr, toRect, from, nullptr, fromAt, matrix, background, interpolate);
}

Result GetTransformMask(const __tag_rect* shape, const _tagMATRIX* matrix, const __tag_rect* region, MBITMAP* mask) {
    // A missing region leaves the patch empty, so the test below refuses it together with patches
    // that came out empty.
    const Patch patch = region ? Patch::of(mask, *region) : Patch{};
    if (!patch || !matrix || patch.colorId != kColorCoverage) return kBadArgument;
    LAYER layer = layerOf(patch);
    const TMATRIX m = rowVectorForm(*matrix);
    return resultOf(RasterPoly4(&layer, shape, &m, region));
}

void TransformRect(const _tagMATRIX* matrix, const DRECT* rect, DRECT* box, DPOINT corners[4]) {
    const TMATRIX m = rowVectorForm(*matrix);
    TransformDRect(rect, &m, box, corners);
}

void TransformRect(const _tagMATRIX* matrix, const __tag_rect* rect, __tag_rect* box, DPOINT corners[4]) {
    const TMATRIX m = rowVectorForm(*matrix);
    ::TransformRect(rect, &m, box, corners);
}

void TransformPoint(const _tagMATRIX* matrix, double x, double y, double* outX, double* outY) {
    const TMATRIX m = rowVectorForm(*matrix);
    DPOINT point = {x, y};
    TransformDPoint(&point, &m, &point);
    *outX = point.x;
    *outY = point.y;
}

bool CalcRectBounds(const _tagMATRIX* matrix, __tag_rect* box) {
    // The square lies around the origin, from -0.5 to 0.5 in both directions, and not from 0 to 1.
    // The result is false only when `box` is null.
    if (box) *box = Outline{1, 1, *matrix}.box();
    return box;
}

void DRect2Rect(const DRECT* rect, __tag_rect* out) { ::DRect2Rect(rect, out); }

double CalcDistanceOf2Points(double x1, double y1, double x2, double y2) { return std::hypot(x2 - x1, y2 - y1); }

}  // namespace CTransform
}  // namespace DozezUveraEngine
