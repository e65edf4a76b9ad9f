/*
 * Restores the bytes of a filtered row by adding to each one a prediction from its restored
 * neighbours. The filter number picks the predictor, and one shared loop applies it from left to
 * right.
 */
#include "imagelib/png/filter.h"

#include <cstdlib>
#include <cstring>

namespace png {
namespace {

// Ties go to the left, then to above, as the encoder decided them. For 10, 20 and 15 the guess is
// 15, so the corner wins.
uint8_t paeth(int left, int above, int corner) {
    const int guess = left + above - corner;
    const int toLeft = std::abs(guess - left), toAbove = std::abs(guess - above), toCorner = std::abs(guess - corner);
    if (toLeft <= toAbove && toLeft <= toCorner) return static_cast<uint8_t>(left);
    return static_cast<uint8_t>(toAbove <= toCorner ? above : corner);
}

// `predict` takes the sample to the left, the one above, and the one between them.
template <class Predict>
void undo(uint8_t* row, const uint8_t* filtered, const uint8_t* previous, size_t bytes, size_t pixelBytes,
          const Predict& predict) {
    // The first pixel has no left neighbour and takes 0. Later ones read `row`, not `filtered`, so
    // the order matters; sums wrap at 256.
    size_t i = 0;
    for (; i < pixelBytes && i < bytes; ++i) row[i] = static_cast<uint8_t>(filtered[i] + predict(0, previous[i], 0));
    for (; i < bytes; ++i)
        row[i] =
            static_cast<uint8_t>(filtered[i] + predict(row[i - pixelBytes], previous[i], previous[i - pixelBytes]));
}

}  // namespace

void Zm_Png_Filter_Row(unsigned filter, uint8_t* row, const uint8_t* filtered, const uint8_t* previous, size_t bytes,
                       size_t pixelBytes) {
    switch (filter) {
        case kSub:
            return undo(row, filtered, previous, bytes, pixelBytes, [](int left, int, int) { return left; });
        case kUp:
            return undo(row, filtered, previous, bytes, pixelBytes, [](int, int above, int) { return above; });
        case kAverage:
            // Added as int: 200 and 100 give 150, where a byte sum would wrap.
            return undo(row, filtered, previous, bytes, pixelBytes,
                        [](int left, int above, int) { return (left + above) / 2; });
        case kPaeth:
            return undo(row, filtered, previous, bytes, pixelBytes, paeth);
        default:
            std::memcpy(row, filtered, bytes);
    }
}

}  // namespace png
