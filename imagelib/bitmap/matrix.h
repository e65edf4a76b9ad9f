#pragma once

#include "imagelib/pixels/sampling.h"
#include "platform/export.h"
#include "platform/result.h"
#include "platform/types.h"

// Affine geometry in the plane. x' = m[0] x + m[1] y + m[2], y' = m[3] x + m[4] y + m[5].

struct DMatrix {
    double m[6];
};
static_assert(sizeof(DMatrix) == 48);

// The same in numbers with 15 fraction bits.
struct MFixedMatrix {
    int32_t m[6];
};
static_assert(sizeof(MFixedMatrix) == 24);

struct MDPoint {
    double x, y;
};

// The corners of a rectangle: left top, right top, left bottom, right bottom.
struct MQuadRect {
    MDPoint point[4];
};

extern "C" {

// Each operation acts after those that the matrix already holds.
ZEL_EXPORT void DMatrix_Identify(DMatrix* matrix);
ZEL_EXPORT void DMatrix_MultiplyDirect(DMatrix* matrix, const DMatrix* next);
ZEL_EXPORT Result DMatrix_Flip(DMatrix* matrix, int32_t mode);         // left to right negates x, top to bottom y
ZEL_EXPORT Result DMatrix_Scale(DMatrix* matrix, double x, double y);  // factors above 0
// Clockwise in pictures, where y grows downwards. 90, 180 and 270 degrees are exact; 360 isn't the identity.
ZEL_EXPORT Result DMatrix_Rotate(DMatrix* matrix, int32_t degrees);

ZEL_EXPORT void MDMatrix2Matrix(const DMatrix* matrix, MFixedMatrix* fixed);
ZEL_EXPORT void MMatrix2DMatrix(const MFixedMatrix* fixed, DMatrix* matrix);
ZEL_EXPORT Result DMatrix2DArray(const DMatrix* matrix, double array[2][3]);
ZEL_EXPORT Result DArray2DMatrix(const double array[2][3], DMatrix* matrix);

ZEL_EXPORT Result MQuadRectSetValue(MQuadRect* quad, const MDPoint* first, const MDPoint* second);
ZEL_EXPORT Result MCalcDistance(const MDPoint* a, const MDPoint* b, double* distance);
// The upright rectangle around the transformed quad. Both quads may be the same.
ZEL_EXPORT Result MCalcQuadWithDMatrix(const DMatrix* matrix, const MQuadRect* quad, MQuadRect* bounds);
ZEL_EXPORT Result MGetImgSizeRotated(const __tag_size* size, int32_t degrees, __tag_size* rotated);

// What the vector library calls a colour id.
ZEL_EXPORT int32_t MGetYglPixelArrayFormat(uint32_t colorId);

}  // extern "C"
