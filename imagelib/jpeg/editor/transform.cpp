/*
 * Turns or mirrors a picture without decoding it to samples: MCUs change places in the picture,
 * blocks change places in their MCU, and coefficients change places and signs in their block.
 * Steps answers the first two with one formula, asked once for the MCU and again for each block;
 * BlockTransform works out the third as a table before the loops start. The walk follows the
 * destination and looks up each source, so the two planes must not overlap.
 */
#include "imagelib/jpeg/editor/transform.h"

namespace jpeg {

namespace {

struct Place {
    int32_t x, y;
};

// Every transform is an exchange of columns and rows, or none, and then a mirroring of the result.
struct Steps {
    explicit Steps(uint32_t transform)
        : exchanged(exchangesSides(transform)),
          mirrored(transform == kTransformMirror || transform == kTransformRotate90 ||
                   transform == kTransformRotate180 || transform == kTransformTransverse),
          flipped(transform == kTransformFlip || transform == kTransformRotate180 || transform == kTransformRotate270 ||
                  transform == kTransformTransverse) {}

    // Where a place of the result comes from, in a source of so many columns and rows.
    Place sourceOf(int32_t x, int32_t y, int32_t columns, int32_t rows) const {
        // Sides of the result. Rotating 3 columns and 2 rows by 90 degrees gives 2 and 3; place
        // (0, 0) is mirrored to x = 1 and exchanged to column 0, row 1, the source's lower left
        // corner.
        const int32_t width = exchanged ? rows : columns, height = exchanged ? columns : rows;
        if (mirrored) x = width - 1 - x;
        if (flipped) y = height - 1 - y;
        return exchanged ? Place{y, x} : Place{x, y};
    }

    const bool exchanged, mirrored, flipped;
};

// The same for the cosines of one block: mirroring changes the sign of the odd ones.
class BlockTransform {
public:
    explicit BlockTransform(const Steps& steps) {
        for (int v = 0; v < 8; ++v)
            for (int u = 0; u < 8; ++u) {
                // The two tests cancel each other: with both mirrorings, a coefficient that is odd
                // both ways keeps its sign.
                const bool negative = (steps.mirrored && u % 2) != (steps.flipped && v % 2);
                m_source[v * 8 + u] = static_cast<uint8_t>(steps.exchanged ? u * 8 + v : v * 8 + u);
                m_sign[v * 8 + u] = negative ? -1 : 1;
            }
    }
    void operator()(int16_t* to, const int16_t* from) const {
        for (int i = 0; i < 64; ++i) to[i] = static_cast<int16_t>(from[m_source[i]] * m_sign[i]);
    }

private:
    uint8_t m_source[64];
    int16_t m_sign[64];
};

}  // namespace

void transformCoefficients(CoefficientPlane to, CoefficientPlane from, int32_t columns, int32_t rows,
                           const Layout& layout, uint32_t transform) {
    const Steps steps(transform);
    const BlockTransform transformBlock(steps);
    const ptrdiff_t mcuSize = ptrdiff_t{64} * layout.mcuBlocks;
    const int32_t width = steps.exchanged ? rows : columns, height = steps.exchanged ? columns : rows;
    for (int32_t y = 0; y < height; ++y)
        for (int32_t x = 0; x < width; ++x) {
            const Place place = steps.sourceOf(x, y, columns, rows);
            const int16_t* mcu = from.start + from.pitch * place.y + mcuSize * place.x;
            int16_t* block = to.start + to.pitch * y + mcuSize * x;
            for (int i = 0; i < layout.componentCount; ++i) {
                const int across = layout.components[i].h, down = layout.components[i].v;
                // Two blocks side by side stand one above the other after an exchange, so k counts
                // in rows of the new width.
                const int newAcross = steps.exchanged ? down : across;
                for (int k = 0; k < across * down; ++k, block += 64) {
                    const Place inside = steps.sourceOf(k % newAcross, k / newAcross, across, down);
                    transformBlock(block, mcu + (inside.y * across + inside.x) * 64);
                }
                mcu += across * down * 64;
            }
        }
}

}  // namespace jpeg
