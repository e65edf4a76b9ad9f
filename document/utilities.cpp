/*
 * Atomic counters, the fitting of a size into a box in whole numbers, and views into bitmaps. A
 * view copies no pixels: its plane points into the source, which must outlive it.
 */
#include "document/utilities.h"

#include <algorithm>

#include "imagelib/pixels/color_id.h"

namespace ProjectEngine {

// Android's standard library has no std::atomic_ref.
int32_t UtilAtomicInc(int32_t* counter) { return __atomic_add_fetch(counter, 1, __ATOMIC_SEQ_CST); }
int32_t UtilAtomicDec(int32_t* counter) { return __atomic_sub_fetch(counter, 1, __ATOMIC_SEQ_CST); }

void UtilGetFitinSize(int32_t width, int32_t height, int32_t boxWidth, int32_t boxHeight, int32_t* fitWidth,
                      int32_t* fitHeight) {
    const auto scaled = [](int64_t side, int64_t to, int64_t from) {
        // Adding half the divisor rounds: 3 x 2 in 100 x 100 gives (2 * 100 + 1) / 3 = 67. The
        // sums are in 64 bits because 60000 * 100000 does not fit in 32.
        return static_cast<int32_t>(std::max<int64_t>(1, (side * to + from / 2) / from));
    };
    if (width < 1 || height < 1) {
        *fitWidth = *fitHeight = 1;
    } else if (int64_t{width} * boxHeight > int64_t{height} * boxWidth) {
        *fitWidth = boxWidth;
        *fitHeight = scaled(height, boxWidth, width);
    } else {
        *fitWidth = scaled(width, boxHeight, height);
        *fitHeight = boxHeight;
    }
}

Result UtilBitmapOffset(const MBITMAP* source, int32_t width, int32_t height, int32_t x, int32_t y, MBITMAP* view) {
    // With the corner inside the source, at least one column and row remain to its right and
    // below.
    if (!source || !view || x < 0 || x >= source->width || y < 0 || y >= source->height) return kBadArgument;
    if (width > source->width || height > source->height) return kBadArgument;
    int32_t bits = 0;
    ZEL_TRY(MdUtilsFormatColorID(source->colorId, nullptr, nullptr, &bits, nullptr));
    // Multiplied before dividing, so that pixels of less than a byte count properly.
    uint8_t* const corner = source->plane[0] + int64_t{y} * source->pitch[0] + int64_t{x} * bits / 8;
    *view = {source->colorId,
             std::min(source->width - x, width),
             std::min(source->height - y, height),
             {source->pitch[0]},
             {corner}};
    return kOk;
}

}  // namespace ProjectEngine
