/*
 * Builds test pages with a fixed pattern and sets up the same transform for transmerge and pixman.
 * A Page owns its bytes and shows them to one library as a layer and to the other as an image,
 * without copying. transformByBoth gives each side pages of its own and hands the caller two
 * functions to run, which are valid only during that call.
 */
#pragma once

// Pages of 1500 x 1000 pixels, as transmerge and pixman see them.

#include <pixman.h>

#include <cmath>
#include <cstdint>
#include <numbers>
#include <vector>

#include "imaging/transmerge/transmerge.h"

inline constexpr int kPageWidth = 1500, kPageHeight = 1000;

// The layer points into `bytes`, so a copied Page would still draw on the first one's pixels.
struct Page {
    explicit Page(int channels) : bytes(size_t{kPageWidth} * kPageHeight * channels), pitch(kPageWidth * channels) {
        for (size_t i = 0; i < bytes.size(); ++i) {
            const double x = static_cast<double>(i % pitch) / channels, y = static_cast<double>(i / pitch);
            // A smooth wave with a little noise of 0 to 12. The sum stays between 28 and 240, so
            // the cast never wraps.
            bytes[i] = static_cast<uint8_t>(128 + 100 * std::sin(x / 90) * std::cos(y / 70) + i * 7 % 13);
            if (channels == 4 && i % 4 == 3) bytes[i] = 255;
        }
        layer = {channels == 1 ? TRANSMERGE::kMaskLayer : TRANSMERGE::kColourLayer,
                 8u * channels,
                 {0, 0, kPageWidth, kPageHeight},
                 pitch,
                 bytes.data()};
    }
    // pixman borrows the bytes, so the page has to outlive the image, and the caller unrefs it.
    // Its rows must be a multiple of four bytes long, which a width of 1500 gives for any number
    // of channels.
    pixman_image_t* image(pixman_format_code_t format) {
        return pixman_image_create_bits(format, kPageWidth, kPageHeight, reinterpret_cast<uint32_t*>(bytes.data()),
                                        pitch);
    }
    std::vector<uint8_t> bytes;
    int pitch;
    TRANSMERGE::LAYER layer;
};

inline void composite(pixman_op_t operation, pixman_image_t* source, pixman_image_t* mask, pixman_image_t* to) {
    pixman_image_composite32(operation, source, mask, to, 0, 0, 0, 0, 0, 0, kPageWidth, kPageHeight);
}

// Around the page's middle.
inline TRANSMERGE::TMATRIX turned(double degrees, double scale, double dx = 0, double dy = 0) {
    const double angle = degrees * std::numbers::pi / 180, c = scale * std::cos(angle), s = scale * std::sin(angle);
    const double x = kPageWidth / 2.0, y = kPageHeight / 2.0;
    // The last row moves the middle back to where it was, plus dx and dy. For 90 degrees at scale
    // 1 it is 1250 and -250, and the middle (750, 500) goes to (-500 + 1250, 750 - 250), which is
    // itself.
    return {c, s, 0, -s, c, 0, x - x * c + y * s + dx, y - x * s - y * c + dy, 1};
}

// Calls compare(ours, theirs) with two ways to transform a page.
template <class Compare>
void transformByBoth(const TRANSMERGE::TMATRIX& matrix, const Compare& compare) {
    Page from(3), to(3), theirFrom(4), theirTo(4);
    pixman_image_t* const source = theirFrom.image(PIXMAN_x8r8g8b8);
    pixman_image_t* const destination = theirTo.image(PIXMAN_x8r8g8b8);
    TRANSMERGE::TMATRIX m;
    // pixman's transform leads from the target to the source, so it gets the inverse, while ours
    // takes the matrix as it is. The elements are also transposed, as pixman multiplies by column
    // vectors.
    MatrixInvert(&m, &matrix);
    const pixman_f_transform exact = {{{m.m0, m.m3, m.m6}, {m.m1, m.m4, m.m7}, {0, 0, 1}}};
    pixman_transform transform;
    pixman_transform_from_pixman_f_transform(&transform, &exact);
    pixman_image_set_transform(source, &transform);
    pixman_image_set_filter(source, PIXMAN_FILTER_BILINEAR, nullptr, 0);
    // Outside the page, pixman repeats the nearest edge pixel.
    pixman_image_set_repeat(source, PIXMAN_REPEAT_PAD);
    compare(
        [&] {
            TransformByTable(&to.layer, &from.layer, &to.layer.rect, &matrix, nullptr, TRANSMERGE::kBilinearFill,
                             nullptr);
        },
        [&] { composite(PIXMAN_OP_SRC, source, nullptr, destination); });
    pixman_image_unref(source);
    pixman_image_unref(destination);
}
