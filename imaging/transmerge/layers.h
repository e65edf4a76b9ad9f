#pragma once

#include <cstddef>
#include <cstdint>

#include "imaging/transmerge/transmerge.h"
#include "platform/rect.h"

namespace TRANSMERGE {

inline constexpr TMATRIX kIdentity = {1, 0, 0, 0, 1, 0, 0, 0, 1};

inline int32_t bytesPerPixel(const LAYER& layer) { return static_cast<int32_t>(layer.bitsPerPixel / 8); }

// The pixel at a place that lies in the layer.
inline uint8_t* pixelAt(const LAYER& layer, int64_t x, int64_t y) {
    return layer.data + static_cast<ptrdiff_t>((y - layer.rect.top) * layer.pitch) +
           static_cast<ptrdiff_t>((x - layer.rect.left) * bytesPerPixel(layer));
}

// A cleared layer over the rectangle with rows of whole words, as its model in everything else.
LAYER* createLike(const LAYER& model, const __tag_rect& rect);

}  // namespace TRANSMERGE
