#pragma once

#include <cstdint>

#include "imagelib/jpeg/types.h"

namespace jpeg {

// Luminance samples for one of chrominance, by colour id in the older numbering.
JpgSize chromaFactors(uint32_t colorId);

struct PlaneLayout {
    int64_t size[3];
    int64_t pitch[3];
};

// Of planes, or of 24-bit pixels, that hold whole MCUs.
PlaneLayout planeLayout(uint32_t colorId, int64_t width, int64_t height);

struct DecodedPlanes {
    uint32_t colorId;
    uint8_t* const* planes;
    const int32_t* pitches;
    __tag_size size;
    int32_t lines;
    bool cutRight, cutBottom;  // the last column or row stands for fewer pixels than the others
};

// The last sample of an odd or a cut-off row or column would show as a thin line. Its neighbour takes its place.
void touchUpEdges(const DecodedPlanes& picture);

}  // namespace jpeg
