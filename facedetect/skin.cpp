#include "facedetect/skin.h"

#include <algorithm>
#include <cstring>

namespace facedetect {

void coverFace(const ZFImage& mask, int32_t left, int32_t top, int32_t width, int32_t height) {
    const int32_t first = std::max(left / 2, 0), end = std::min(left / 2 + width / 2, mask.width);
    if (first >= end) return;
    for (int32_t y = std::max(top / 2, 0); y < std::min(top / 2 + height / 2, mask.height); ++y)
        std::memset(mask.row(y) + first, 0, static_cast<size_t>(end - first));
}

}  // namespace facedetect
