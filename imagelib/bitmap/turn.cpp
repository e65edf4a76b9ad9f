/*
 * Turns packed RGB pictures by a quarter, mirrored or not, without changing a pixel's bytes.
 * turnPacked checks the request and reduces the orientation to a first source pixel and two signed
 * byte steps; the template turn then walks the target line by line with these steps and knows
 * nothing of orientations.
 */
#include "imagelib/bitmap/turn.h"

#include <algorithm>
#include <cstddef>
#include <cstring>

#include "imagelib/pixels/color_id.h"
#include "imagelib/pixels/planes.h"

namespace {

using FourPixels = uint32_t __attribute__((vector_size(16)));

// Lines of the target take their pixels from columns of the source. A tile's columns stay in the cache until its last
// line is written, and four pixels at a time are written much faster than one after the other.
template <int kBytes>
void turn(uint8_t* to, ptrdiff_t pitch, int32_t width, int32_t height, const uint8_t* from, ptrdiff_t right,
          ptrdiff_t down) {
    // In target pixels. The 16 lines of a tile read 16 neighbouring pixels from each of up to 256
    // source lines, so a source line that was fetched once serves the whole tile.
    constexpr int32_t kWidth = 256, kHeight = 16;
    for (int32_t top = 0; top < height; top += kHeight)
        for (int32_t left = 0; left < width; left += kWidth) {
            const int32_t bottom = std::min(top + kHeight, height), end = std::min(left + kWidth, width);
            for (int32_t y = top; y < bottom; ++y) {
                uint8_t* const line = to + y * pitch;
                // One target line further down is one source pixel to the side, and one target
                // pixel to the right is one source line further, so both steps may be negative.
                const uint8_t* pixel = from + y * down + left * right;
                int32_t x = left;
                if constexpr (kBytes == 4)
                    for (; x + 4 <= end; x += 4, pixel += 4 * right) {
                        uint32_t pixels[4];
                        // memcpy, because neither the source pixels nor the target line need to be
                        // aligned.
                        for (int i = 0; i < 4; ++i) std::memcpy(&pixels[i], pixel + i * right, 4);
                        const FourPixels four = {pixels[0], pixels[1], pixels[2], pixels[3]};
                        std::memcpy(line + ptrdiff_t{x} * 4, &four, 16);
                    }
                // Takes the last one to three pixels of a 4-byte line, and whole lines of the
                // other sizes.
                for (; x < end; ++x, pixel += right) std::memcpy(line + ptrdiff_t{x} * kBytes, pixel, kBytes);
            }
        }
}

int32_t pixelBytes(uint32_t colorId) {
    switch (colorId) {
        case kColorRgb565:
        case kColorBgr565:
            return 2;
        case kColorBgr24:
        case kColorRgb24:
            return 3;
        case kColorBgra32:
        case kColorRgba32:
            return 4;
        default:
            return 0;
    }
}

}  // namespace

bool turnPacked(const MBITMAP& destination, const __tag_rect& to, const MBITMAP& source, const __tag_rect& from,
                uint32_t orientation) {
    const int32_t bytes = pixelBytes(source.colorId), width = widthOf(to), height = heightOf(to);
    // The sides swap in a quarter turn, so the target's width has to equal the source's height.
    // The rectangles aren't compared with the bitmaps; they have to lie inside them.
    if (!bytes || !(orientation & 1) || source.colorId != destination.colorId || width != heightOf(from) ||
        height != widthOf(from) || !source.plane[0] || !destination.plane[0])
        return false;
    // With orientation 3 only mirrorsX is set: the target's first pixel is the source's bottom
    // left one and its first line climbs the left column, which is a clockwise turn. Orientation 5
    // starts at the top right instead and turns counterclockwise.
    const bool mirrorsX = orientation & 2, mirrorsY = orientation & 4;
    const ptrdiff_t pitch = source.pitch[0], right = mirrorsX ? -pitch : pitch, down = mirrorsY ? -bytes : bytes;
    const uint8_t* const first = source.plane[0] + (mirrorsX ? from.bottom - 1 : from.top) * pitch +
                                 ptrdiff_t{mirrorsY ? from.right - 1 : from.left} * bytes;
    uint8_t* const target =
        destination.plane[0] + ptrdiff_t{to.top} * destination.pitch[0] + ptrdiff_t{to.left} * bytes;
    const auto run = bytes == 2 ? turn<2> : bytes == 3 ? turn<3> : turn<4>;
    run(target, destination.pitch[0], width, height, first, right, down);
    return true;
}
