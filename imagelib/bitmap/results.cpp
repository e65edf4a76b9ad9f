/*
 * Narrows result codes to those a caller may get, and checks rectangles against a picture's size.
 */
#include "imagelib/bitmap/results.h"

#include <algorithm>

#include "imagelib/pixels/color_id.h"
#include "platform/rect.h"

Result MdUtilConvertErrorCode(uint32_t code, const uint32_t* list, int32_t count) {
    if (code == kOk) return kOk;
    // The list needs a first entry even if count is 0.
    return std::find(list, list + count, code) != list + count ? code : list[0];
}

uint32_t MdUtilIsRectValid(const __tag_rect* rect, int32_t width, int32_t height) {
    return rect && rect->left >= 0 && rect->top >= 0 && !isEmpty(*rect) && rect->right <= width &&
           rect->bottom <= height;
}

uint32_t MdUtilPixelFormatNew2Old(uint32_t colorId) { return MdUtilsNewColorID2Old(colorId); }
