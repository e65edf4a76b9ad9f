#pragma once

#include "imagelib/components/block.h"
#include "imagelib/components/component.h"
#include "imagelib/components/properties.h"

// What a turned photo tells about itself.

struct PhotoTurn {
    uint32_t angle;  // clockwise, then the flip
    uint32_t flip;
    MTransform transform;

    bool exchangesSides() const {
        return transform == kTransformRotate90 || transform == kTransformRotate270 ||
               transform == kTransformTranspose || transform == kTransformTransverse;
    }
};

// A colour id as it is after a turn: 4:2:2 lies on its side then.
uint32_t turnedColor(uint32_t colorId, const PhotoTurn& turn);

// The segments for a new file: the source's EXIF data with the new size and a turned thumbnail, and its other metadata
// as they are. Empty when there are none. Adobe's segment belongs to coefficients that are copied.
Result makeTurnedMetadata(ZMCMHandle manager, MStreamHandle source, const PhotoTurn& turn, uint32_t colorId,
                          __tag_size size, bool keepsCoefficients, Block& segments, uint32_t* bytes);
