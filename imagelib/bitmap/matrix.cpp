/*
 * Composes and applies affine 2 by 3 matrices for placing pictures. The flip, scale and rotate
 * operations build a small matrix and hand it to DMatrix_MultiplyDirect, which puts it after what
 * the matrix already does. The quad functions transform four corners and reduce them to an upright
 * rectangle, from which the size of a turned picture follows. Other functions convert matrices to
 * fixed point or arrays and translate colour ids.
 */
#include "imagelib/bitmap/matrix.h"

#include <algorithm>
#include <cmath>
#include <cstring>

#include "imagelib/pixels/color_id.h"

namespace {

constexpr double kOne = 32768;  // with 15 fraction bits

// Stored placements were made with this value. A better one would move them.
constexpr double kPi = 3.1415926;

// Right angles get exact entries, since the shortened pi would leave traces near 1e-7 where zeros
// belong. Angles aren't reduced first, so -90 and 360 take the general path.
DMatrix rotation(int32_t degrees) {
    switch (degrees) {
        case 180:
            return {{-1, 0, 0, 0, -1, 0}};
        case 270:
            return {{0, 1, 0, -1, 0, 0}};
        case 90:
            return {{0, -1, 0, 1, 0, 0}};
        default: {
            const double angle = degrees * kPi / 180;
            return {{std::cos(angle), -std::sin(angle), 0, std::sin(angle), std::cos(angle), 0}};
        }
    }
}

// Rounds halves away from zero, because toI32 cuts the fraction off: 111.6 becomes 112.1 and then
// 112.
int32_t nearest(double value) { return toI32(value > 0 ? value + 0.5 : value - 0.5); }

}  // namespace

void DMatrix_Identify(DMatrix* matrix) {
    if (matrix) *matrix = {{1, 0, 0, 0, 1, 0}};
}

void DMatrix_MultiplyDirect(DMatrix* matrix, const DMatrix* next) {
    // Both operands are copied first, since the result overwrites matrix while its old entries are
    // still needed, and next may be the same object.
    const DMatrix a = *matrix, b = *next;
    for (int row = 0; row < 6; row += 3) {
        for (int column = 0; column < 3; ++column)
            matrix->m[row + column] = b.m[row] * a.m[column] + b.m[row + 1] * a.m[3 + column];
        // The loop has already carried the old translation through next; this adds next's own. A
        // move by 10 followed by a scale of 2 gives 2 * 10 + 0 = 20.
        matrix->m[row + 2] += b.m[row + 2];
    }
}

Result DMatrix_Flip(DMatrix* matrix, int32_t mode) {
    // Flipping both ways isn't a mode here; a caller has to flip twice.
    if (!matrix || mode < 0 || mode > 2) return kBadArgument;
    if (mode == 0) return kOk;
    const DMatrix flip = {{mode == kFlipHorizontal ? -1.0 : 1.0, 0, 0, 0, mode == kFlipVertical ? -1.0 : 1.0, 0}};
    DMatrix_MultiplyDirect(matrix, &flip);
    return kOk;
}

Result DMatrix_Scale(DMatrix* matrix, double x, double y) {
    // Written as a negated comparison so that NaN is refused along with zero and negative factors.
    if (!matrix || !(x > 0) || !(y > 0)) return kBadArgument;
    const DMatrix scale = {{x, 0, 0, 0, y, 0}};
    DMatrix_MultiplyDirect(matrix, &scale);
    return kOk;
}

Result DMatrix_Rotate(DMatrix* matrix, int32_t degrees) {
    if (!matrix) return kBadArgument;
    if (degrees == 0) return kOk;
    const DMatrix turn = rotation(degrees);
    DMatrix_MultiplyDirect(matrix, &turn);
    return kOk;
}

void MDMatrix2Matrix(const DMatrix* matrix, MFixedMatrix* fixed) {
    // 65535 * 32768 = 0x7FFF8000 still fits 32 bits, 65536 * 32768 wouldn't. Values too far below
    // zero are left to toI32, which stops at INT32_MIN, or -65536.
    for (int i = 0; i < 6; ++i) fixed->m[i] = toI32(std::min(matrix->m[i], 65535.0) * kOne);
}

void MMatrix2DMatrix(const MFixedMatrix* fixed, DMatrix* matrix) {
    for (int i = 0; i < 6; ++i) matrix->m[i] = fixed->m[i] / kOne;
}

Result DMatrix2DArray(const DMatrix* matrix, double array[2][3]) {
    // The size comes from the member, because the array parameter is really a pointer.
    std::memcpy(array, matrix->m, sizeof(matrix->m));
    return kOk;
}

Result DArray2DMatrix(const double array[2][3], DMatrix* matrix) {
    std::memcpy(matrix->m, array, sizeof(matrix->m));
    return kOk;
}

Result MQuadRectSetValue(MQuadRect* quad, const MDPoint* first, const MDPoint* second) {
    // The corners aren't sorted: first becomes point 0 even when it lies right of second.
    const MDPoint a = *first, b = *second;
    *quad = {{{a.x, a.y}, {b.x, a.y}, {a.x, b.y}, {b.x, b.y}}};
    return kOk;
}

Result MCalcDistance(const MDPoint* a, const MDPoint* b, double* distance) {
    const double x = b->x - a->x, y = b->y - a->y;
    *distance = std::sqrt(x * x + y * y);
    return kOk;
}

Result MCalcQuadWithDMatrix(const DMatrix* matrix, const MQuadRect* quad, MQuadRect* bounds) {
    // All results go to local arrays before bounds is written, which is what lets both quads be
    // the same object.
    const double* const m = matrix->m;
    double x[4], y[4];
    for (int i = 0; i < 4; ++i) {
        const MDPoint from = quad->point[i];
        x[i] = m[0] * from.x + m[1] * from.y + m[2];
        y[i] = m[3] * from.x + m[4] * from.y + m[5];
    }
    const auto [left, right] = std::minmax_element(x, x + 4);
    const auto [top, bottom] = std::minmax_element(y, y + 4);
    const MDPoint first = {*left, *top}, second = {*right, *bottom};
    return MQuadRectSetValue(bounds, &first, &second);
}

Result MGetImgSizeRotated(const __tag_size* size, int32_t degrees, __tag_size* rotated) {
    const MDPoint origin = {0, 0}, corner = {double(size->cx), double(size->cy)};
    MQuadRect quad;
    MQuadRectSetValue(&quad, &origin, &corner);
    DMatrix matrix;
    DMatrix_Identify(&matrix);
    DMatrix_Rotate(&matrix, degrees);
    // After this call point 0 is the left top and point 3 the right bottom, so their difference
    // can't be negative. For 100 by 50 at 90 degrees, x runs from -50 to 0 and y from 0 to 100,
    // giving 50 by 100.
    MCalcQuadWithDMatrix(&matrix, &quad, &quad);
    *rotated = {nearest(quad.point[3].x - quad.point[0].x), nearest(quad.point[3].y - quad.point[0].y)};
    return kOk;
}

int32_t MGetYglPixelArrayFormat(uint32_t colorId) {
    // Swapped colour orders differ by sign, but the sign doesn't follow from the name: Rgb is
    // positive with 16 and 18 bits and negative with 24 and 32. Ids that aren't listed get 24,
    // like kColorBgr24, so a caller can't recognise an unknown one.
    switch (colorId) {
        case kColorRgb565:
            return 16;
        case kColorBgr565:
            return -16;
        case kColorRgb666:
            return 18;
        case kColorBgr666:
            return -18;
        case kColorRgb24:
            return -24;
        case kColorBgra32:
            return 4128;
        case kColorRgba32:
            return -4128;
        case kColorGray8:
        case withYuvRange(kColorGray8, kYuvBt601Full):
        case withYuvRange(kColorGray8, kYuvBt709Full):
            return 8;
        default:
            return 24;
    }
}
