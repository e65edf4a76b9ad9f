#pragma once

// Turns pictures by any affine matrix, draws the coverage of a turned rectangle, and merges layers and masks with
// opacity. Everything works in one shared space of whole pixels, that of the page being composed.
//
// Functions answer true for done and false for nothing done, or a layer and null. Where a layer or mask is given, only
// its own pixels are ever written. Nothing here keeps state, so calls may run at once on different layers.

#include <cstdint>

#include "platform/types.h"

namespace TRANSMERGE {

constexpr uint8_t kColourLayer = 1, kMaskLayer = 16;

// A view of pixels: a caller's own bitmap, or pixels that CreateLayer allocated behind this record.
// The bytes of a pixel are independent channels. In a mask 255 is fully inside.
struct LAYER {
    uint8_t format;         // kColourLayer or kMaskLayer; copied to new layers, never tested
    uint32_t bitsPerPixel;  // 8, 24 or 32
    __tag_rect rect;        // where the layer lies in the shared space
    int32_t pitch;          // bytes from row to row
    uint8_t* data;          // the pixel at (rect.left, rect.top)
};

struct DRECT {
    double left, top, right, bottom;
};
struct DPOINT {
    double x, y;
};

// Maps row vectors: x' = x m0 + y m3 + m6, y' = x m1 + y m4 + m7.
struct TMATRIX {
    double m0, m1, m2, m3, m4, m5, m6, m7, m8;
};

// What a destination pixel gets from inside the source, where the source ends, and beyond it.
enum INTER_MODE : uint8_t {
    kNearest,             // beyond: the background colour; without one the pixel stays
    kBilinear,            // the source's edge goes on for one pixel; beyond as kNearest
    kBilinearBackground,  // the edge blends into the background, or into the old pixel; beyond as kNearest
    kNearestFill,         // the source's edge pixels go on for ever
    kBilinearFill,        // the same, blended
    kBilinearAlpha,       // 32-bit only: as kBilinear, but alpha fades out over the edge and is 0 beyond
};

LAYER* CopyLayer(const LAYER* source, const __tag_rect* clip);
// Copies the source except for `excluded`, which lies inside it.
void CopyLayerExclude(const LAYER* destination, const LAYER* source, const __tag_rect* excluded,
                      const __tag_rect* clip);
// Moves coefficients that are all but 0 away from it, so that a matrix of mere shear can be inverted.
void FixMatrix(TMATRIX* to, const TMATRIX* from);

}  // namespace TRANSMERGE

struct MERGEENGINE;

// --- Layers. The receiver frees what CreateLayer made. The pitch grows when a row needs more. New pixels are 0.
TRANSMERGE::LAYER* CreateLayer(uint8_t format, uint32_t bitsPerPixel, const __tag_rect* rect, int32_t pitch);
void DestroyLayer(TRANSMERGE::LAYER* layer);
// Copies what both layers and the clip have in common. Layers of different pixel size have nothing in common.
void CopyLayerData(const TRANSMERGE::LAYER* destination, const TRANSMERGE::LAYER* source, const __tag_rect* clip);
// The byte offset of each row from 0 to the layer's bottom.
int32_t* PrepareLookupTable(const TRANSMERGE::LAYER* source);
void FreeLookupTable(int32_t* table);

// --- Matrices.
bool IsMatrixIdentity(const TRANSMERGE::TMATRIX* matrix);
double MatrixDeterminant(const TRANSMERGE::TMATRIX* matrix);
// Always answers something: a singular matrix is treated as if its determinant were a millionth.
void MatrixInvert(TRANSMERGE::TMATRIX* to, const TRANSMERGE::TMATRIX* from);

// --- Rectangles and points.
void DRect2Rect(const TRANSMERGE::DRECT* from, __tag_rect* to);  // rounds outward
void TransformDPoint(const TRANSMERGE::DPOINT* point, const TRANSMERGE::TMATRIX* matrix, TRANSMERGE::DPOINT* to);
// The four corners in the order left top, left bottom, right bottom, right top, and the box around them.
// Both outputs may be null. The form for whole pixels says whether its box, rounded outward, is not empty.
bool TransformDRect(const TRANSMERGE::DRECT* rect, const TRANSMERGE::TMATRIX* matrix, TRANSMERGE::DRECT* bounds,
                    TRANSMERGE::DPOINT corners[4]);
bool TransformRect(const __tag_rect* rect, const TRANSMERGE::TMATRIX* matrix, __tag_rect* bounds,
                   TRANSMERGE::DPOINT corners[4]);
// `out` may be null or one of the inputs; it is written also when the result is empty.
bool RectIntersect(__tag_rect* out, const __tag_rect* a, const __tag_rect* b);  // true: not empty
bool RectUnion(__tag_rect* out, const __tag_rect* a, const __tag_rect* b);      // true: not empty
// Takes away b where a rectangle remains. True: the remainder IS empty.
bool RectSubtract(__tag_rect* out, const __tag_rect* a, const __tag_rect* b);

// --- Merging. An engine never changes, so threads may share it. Without memory there is none.
// Opacities go from 0 to 255. A missing clip sets no limit.
MERGEENGINE* InitMergeEngine();
void UninitMergeEngine(MERGEENGINE* engine);
// Draws a 24-bit layer onto another one, and adds its coverage to the destination's mask.
bool MergeLayer(const MERGEENGINE* engine, const TRANSMERGE::LAYER* destination,
                const TRANSMERGE::LAYER* destinationMask, const TRANSMERGE::LAYER* source,
                const TRANSMERGE::LAYER* sourceMask, int32_t opacity, const __tag_rect* clip);
constexpr int32_t kUniteMasks = 2;  // every other mode intersects them
bool MergeMask(const MERGEENGINE* engine, int32_t mode, const TRANSMERGE::LAYER* destination,
               const TRANSMERGE::LAYER* source, int32_t opacity, const __tag_rect* clip);
// What only one of the masks covers goes to `out` as it is. Mind the order of the opacities.
bool MergeMask2(const MERGEENGINE* engine, int32_t mode, const TRANSMERGE::LAYER* out, const TRANSMERGE::LAYER* a,
                const TRANSMERGE::LAYER* b, int32_t opacityOfB, int32_t opacityOfA, const __tag_rect* clip);

// The same with mask values below `low` read as 0 and above `high` as 255.
namespace TRANSMERGE {
bool MergeLayer_2(const MERGEENGINE* engine, const LAYER* destination, const LAYER* destinationMask,
                  const LAYER* source, const LAYER* sourceMask, int32_t opacity, const __tag_rect* clip, int32_t low,
                  int32_t high);
}
bool MergeMask_2(const MERGEENGINE* engine, int32_t mode, const TRANSMERGE::LAYER* destination,
                 const TRANSMERGE::LAYER* source, int32_t opacity, const __tag_rect* clip, int32_t low, int32_t high);
bool MergeMask2_2(const MERGEENGINE* engine, int32_t mode, const TRANSMERGE::LAYER* out, const TRANSMERGE::LAYER* a,
                  const TRANSMERGE::LAYER* b, int32_t opacityOfB, int32_t opacityOfA, const __tag_rect* clip,
                  int32_t low, int32_t high);

// --- Transforming. The matrix leads from the source to the destination; null is the identity, which copies.
// Without a clip the whole transformed source is drawn. Without a destination a new layer is made, which belongs to
// the receiver. The background has a byte for each channel, or is null.
// Bilinear samples lie half a pixel to the right and below those of the nearest pixel: who wants an unscaled picture
// to stay sharp moves the source by (0.5, 0.5) first.
// Null when there is no source, nothing to draw on, or the layers' pixel sizes differ.
TRANSMERGE::LAYER* Transform(TRANSMERGE::LAYER* destination, const TRANSMERGE::LAYER* source, const __tag_rect* clip,
                             const TRANSMERGE::TMATRIX* matrix, const uint8_t* background, TRANSMERGE::INTER_MODE mode);
// The row table changes nothing and may be null.
TRANSMERGE::LAYER* TransformByTable(TRANSMERGE::LAYER* destination, const TRANSMERGE::LAYER* source,
                                    const __tag_rect* clip, const TRANSMERGE::TMATRIX* matrix,
                                    const uint8_t* background, TRANSMERGE::INTER_MODE mode, const int32_t* table);
// Also carries the source's mask along, or without one the coverage of the transformed source. Both references receive
// the layers drawn on; the one to the mask may be null.
bool TransformWithMask(TRANSMERGE::LAYER** destination, TRANSMERGE::LAYER** destinationMask,
                       const TRANSMERGE::LAYER* source, const TRANSMERGE::LAYER* sourceMask, const __tag_rect* clip,
                       const TRANSMERGE::TMATRIX* matrix, const uint8_t* background, TRANSMERGE::INTER_MODE mode);
// How much of each pixel the transformed rectangle covers. Writes every pixel of the clip.
// Null when the transformed rectangle is empty or the mask misses the clip.
TRANSMERGE::LAYER* RasterPoly4(TRANSMERGE::LAYER* mask, const __tag_rect* rect, const TRANSMERGE::TMATRIX* matrix,
                               const __tag_rect* clip);
