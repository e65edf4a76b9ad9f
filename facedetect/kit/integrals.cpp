/*
 * Builds integral images from raw buffers or checked images, and an edge map from a finished one.
 * The raw builders differ in whether pixels are halved and in how the squares' column totals are
 * kept, which decides the scratch rows they need. The edge map reads the integral image of the
 * picture, so that has to be filled first, and ends by integrating its own result through
 * gvrt_zfIntegral.
 */
#include "facedetect/kit/integrals.h"

#include <algorithm>

#include "facedetect/geometry.h"
#include "facedetect/integral_rows.h"

using namespace facedetect;

namespace {

struct HalvedPixels {
    // 255 becomes 127, so 18 x 18 pixels sum to at most 41148; unhalved they could reach 82620,
    // beyond 16 bits.
    static constexpr int of(int pixel) { return pixel >> 1; }
};

}  // namespace

void izfIntegralImage_8u16u_32s_C1R_FD(const uint8_t* source, int32_t sourceStep, uint16_t* sum, int32_t sumStep,
                                       uint32_t* squares, int32_t squaresStep, int32_t width, int32_t height) {
    integrate<HalvedPixels, uint64_t>({source, sourceStep, width, height}, {sum, sumStep}, {squares, squaresStep});
}

void izfIntegralImage_8u16u_32s_C1R_FT(const uint8_t* source, int32_t sourceStep, uint16_t* sum, int32_t sumStep,
                                       uint32_t* squares, int32_t squaresStep, int32_t width, int32_t height) {
    const SourceRows rows = {source, sourceStep, width, height};
    // Null squares make integrate stop after the sums. The squares follow below without scratch,
    // each row built on the one above it in the image.
    integrate<HalvedPixels, uint64_t>(rows, {sum, sumStep}, {});
    if (!squares) return;
    const IntegralRows<uint32_t> to = {squares, squaresStep};
    std::memset(squares, 0, (static_cast<size_t>(width) + 1) * sizeof(uint32_t));
    for (int y = 0; y < height; ++y) {
        uint32_t total = 0;
        to.row(y + 1)[0] = 0;
        for (int x = 0; x < width; ++x) {
            total += static_cast<uint32_t>(gvrt_zf8x32fSqrTab[HalvedPixels::of(rows.row(y)[x])]);
            to.row(y + 1)[x + 1] = to.row(y)[x + 1] + total;
        }
    }
}

void izfIntegralImage_8u16u_32s_C1R_SPARSE_FT(const uint8_t* source, int32_t sourceStep, uint16_t* sum, int32_t sumStep,
                                              uint32_t* squares, int32_t squaresStep, int32_t width, int32_t height) {
    // Column totals have the width of the squares' elements here, so they fill one scratch row
    // instead of two.
    integrate<WholePixels, uint32_t>({source, sourceStep, width, height}, {sum, sumStep}, {squares, squaresStep});
}

void gvrt_zfIntegral(ZFImage* source, ZFImage* sum, ZFImage* squares) {
    ZFMat matrices[3];
    const ZFMat* from = gvrt_zfGetMat(source, &matrices[0], nullptr);
    const ZFMat* to = gvrt_zfGetMat(sum, &matrices[1], nullptr);
    const ZFMat* toSquares = gvrt_zfGetMat(squares, &matrices[2], nullptr);
    // from is dereferenced only when this is called, and the null test ahead of the call guards
    // that.
    const auto fits = [from](const ZFMat& matrix) {
        return matrix.columns > from->columns && matrix.rows > from->rows;
    };
    if (!from || !to || !fits(*to) || from->elementType() != kBytes || to->elementType() != kInts) return;
    if (squares && (!toSquares || !fits(*toSquares))) return;
    if (toSquares && toSquares->elementType() == kLongInts)
        integrateExactly<int64_t>(*from, *to, toSquares);
    else
        integrateExactly<int32_t>(*from, *to, toSquares);
}

void gvrt_GetHaarEdgeSumMap(ZFEdgeMap* map, int32_t level) {
    constexpr int kBand = 3, kLength = 4, kStepAlong = 2;
    const bool isStacked = level < 2;
    const int pitch = map->sum->pitch / static_cast<int>(sizeof(int32_t));
    const int across = isStacked ? kLength : kBand, down = isStacked ? kBand : kLength;
    const int stepX = isStacked ? kStepAlong : kBand, stepY = isStacked ? kBand : kStepAlong;
    const int width = isStacked ? kLength : 3 * kBand, height = isStacked ? 3 * kBand : kLength;
    const int nextBand = isStacked ? kBand * pitch : kBand;
    for (int y = 0; y < map->edges->height; ++y)
        for (int x = 0; x < map->edges->width; ++x) {
            uint8_t& edge = map->edges->row(y)[x];
            edge = 0;
            // The far corner is read at x * stepX + width, so that must be a valid column; cells
            // without room for all three bands stay 0.
            if (x * stepX + width >= map->sum->width || y * stepY + height >= map->sum->height) continue;
            const int32_t* corner = map->sum->row<const int32_t>(y * stepY) + x * stepX;
            const auto band = [&](int which) {
                return rectangleSum([corner](int offset) { return corner[offset]; }, which * nextBand, across,
                                    down * pitch);
            };
            // Each band holds 12 pixels. A middle of 100 between bands of 40 gives (2400 - 480 -
            // 480) / 16 = 90; a darker middle ends at 0, and a difference of 170 or more at 255.
            edge = static_cast<uint8_t>(std::clamp((2 * band(1) - band(0) - band(2)) / 16, 0, 255));
        }
    gvrt_zfIntegral(map->edges, map->edgeSum, nullptr);
}
