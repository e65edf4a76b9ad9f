/*
 * Converts rows between 24 and 32 bits by unpacking short runs into separate components and
 * packing them again in the target's layout. Both layouts are described once, on first use, and
 * shared by later calls.
 */
#include "imagelib/postprocess/rgb_rows.h"

#include <algorithm>
#include <cstring>
#include <utility>

#include "imagelib/pixels/color_id.h"
#include "imagelib/postprocess/pixel_layout.h"
#include "imagelib/postprocess/portable/pixels.h"

namespace postprocess {
namespace {

struct Layouts {
    PixelLayout rgb24, rgb32;
    Layouts() {
        describePixels(kColorRgb24, rgb24);
        describePixels(kColorRgba32, rgb32);
    }
};
const Layouts& layouts() {
    static const Layouts known;
    return known;
}

// The target is a copy because exchanging red and blue swaps two of its fields, which must not
// reach the shared layouts. A count of 0 or less stores nothing.
void copyRow(uint8_t* to, const uint8_t* from, int64_t count, PixelLayout target, const PixelLayout& source,
             bool exchange) {
    if (exchange) std::swap(target.field[0], target.field[2]);
    portable::Line line;
    while (count > 0) {
        // A Line holds limited runs, so longer rows are done in pieces.
        const int run = static_cast<int>(std::min<int64_t>(count, portable::kShortRun));
        portable::unpackPixels(line, from, run, source, source.step[0]);
        if (source.bits == 24) std::memset(line.component[3], 255, run);
        portable::packPixels(to, line, run, target);
        from += run * source.step[0];
        to += run * target.step[0];
        count -= run;
    }
}

}  // namespace

void widenRgb(uint8_t* to, const uint8_t* from, int64_t count, bool exchange) {
    copyRow(to, from, count, layouts().rgb32, layouts().rgb24, exchange);
}

void narrowRgb(uint8_t* to, const uint8_t* from, int64_t count, bool exchange) {
    copyRow(to, from, count, layouts().rgb24, layouts().rgb32, exchange);
}

}  // namespace postprocess
