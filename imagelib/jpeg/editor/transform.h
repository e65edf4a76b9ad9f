#pragma once

#include "imagelib/components/properties.h"
#include "imagelib/jpeg/encoder/layout.h"

namespace jpeg {

inline bool exchangesSides(uint32_t transform) {
    return transform == kTransformRotate90 || transform == kTransformRotate270 || transform == kTransformTranspose ||
           transform == kTransformTransverse;
}

// MCUs in rows, one behind the other. The pitch counts values.
struct CoefficientPlane {
    int16_t* start;
    ptrdiff_t pitch;
};

// Turns or mirrors a picture of `columns` x `rows` MCUs as its coefficients, without any loss. Samples that fill up the
// last MCUs move with them.
void transformCoefficients(CoefficientPlane to, CoefficientPlane from, int32_t columns, int32_t rows,
                           const Layout& layout, uint32_t transform);

}  // namespace jpeg
