// Transforming and merging beside pixman and cairo: one thread, pages of 1500 x 1000 pixels.

#include <cairo/cairo.h>

#include <algorithm>
#include <vector>

#include "bench/measure.h"
#include "bench/pages.h"

using namespace TRANSMERGE;

namespace {

// Not in turns, so that neither finds its pixels pushed out of the cache by the other's.
template <class Ours, class Theirs>
void compare(const char* work, const char* peer, double limit, const Ours& ours, const Theirs& theirs) {
    // Braces evaluate from left to right, so all 25 runs of ours end before the first of theirs
    // begins.
    report(work, peer, {bestOf(25, ours), bestOf(25, theirs)}, limit);
}

void compareTransforms(const char* name, double limit, const TMATRIX& matrix) {
    transformByBoth(matrix,
                    [&](const auto& ours, const auto& theirs) { compare(name, "pixman", limit, ours, theirs); });
}

void compareMerges() {
    MERGEENGINE* const engine = InitMergeEngine();
    // Both sides read the one mask page, MergeLayer through its layer and pixman through
    // sharedMask, while each has its own source and destination.
    Page from(3), to(3), mask(1), otherMask(1), theirFrom(4), theirTo(4), theirMask(1);
    pixman_image_t* const source = theirFrom.image(PIXMAN_a8r8g8b8);
    pixman_image_t* const destination = theirTo.image(PIXMAN_a8r8g8b8);
    pixman_image_t* const sharedMask = mask.image(PIXMAN_a8);
    pixman_image_t* const masked = theirMask.image(PIXMAN_a8);

    const auto ours = [&] { MergeLayer(engine, &to.layer, nullptr, &from.layer, &mask.layer, 255, nullptr); };
    const auto theirs = [&] { composite(PIXMAN_OP_OVER, source, sharedMask, destination); };
    // Kept because the frame below overwrites the mask, and the later comparisons need the
    // original values again.
    const std::vector<uint8_t> partial = mask.bytes;
    // A frame with soft edges.
    for (int y = 0; y < kPageHeight; ++y)
        for (int x = 0; x < kPageWidth; ++x) {
            // The distance to the nearest edge of the page. Times 16 it makes a ramp: 0 at the
            // border, 80 at 5 pixels, and 255 from 16 pixels inwards. At 1500 x 1000 about 95
            // percent of the mask is full.
            const int inside = std::min({x, y, kPageWidth - 1 - x, kPageHeight - 1 - y});
            mask.bytes[size_t{kPageWidth} * y + x] = static_cast<uint8_t>(std::min(inside * 16, 255));
        }
    compare("merge under a mask that is mostly full", "pixman", 1, ours, theirs);
    // From here on the mask is partial again, for the merge and for the intersection.
    std::copy(partial.begin(), partial.end(), mask.bytes.begin());
    compare("merge under a mask that is partial everywhere", "pixman", 1.43, ours, theirs);
    // PIXMAN_OP_IN multiplies the source by the alpha of the destination, which for two a8 images
    // is the product of the masks.
    compare(
        "intersect masks", "pixman", 2, [&] { MergeMask(engine, 0, &otherMask.layer, &mask.layer, 255, nullptr); },
        [&] { composite(PIXMAN_OP_IN, sharedMask, nullptr, masked); });
    // The images are released before the pages they were made from, which live until the end of
    // the function.
    for (pixman_image_t* image : {source, destination, sharedMask, masked}) pixman_image_unref(image);
    UninitMergeEngine(engine);
}

void compareCoverage() {
    Page mask(1), theirs(1);
    const TMATRIX matrix = turned(30, 0.75);
    // Cairo draws straight into these bytes without owning them, so the page has to outlive the
    // surface, and its pitch must be a stride that cairo accepts.
    cairo_surface_t* const surface = cairo_image_surface_create_for_data(theirs.bytes.data(), CAIRO_FORMAT_A8,
                                                                         kPageWidth, kPageHeight, theirs.pitch);
    cairo_t* const context = cairo_create(surface);
    DPOINT corners[4];
    // The corners are computed once, outside the measured work, so cairo is timed only for the
    // path and the fill.
    TransformRect(&mask.layer.rect, &matrix, nullptr, corners);
    compare(
        "coverage of a rectangle turned by 30 degrees", "cairo", 1.43,
        [&] { RasterPoly4(&mask.layer, &mask.layer.rect, &matrix, &mask.layer.rect); },
        [&] {
            cairo_new_path(context);
            // Without a current point the first cairo_line_to acts as a move, and cairo_fill
            // closes the open side.
            for (const DPOINT& corner : corners) cairo_line_to(context, corner.x, corner.y);
            cairo_fill(context);
        });
    cairo_destroy(context);
    cairo_surface_destroy(surface);
}

}  // namespace

int main() {
    compareMerges();
    compareTransforms("turn by 30 degrees", 0.83, turned(30, 1));
    compareTransforms("scale by 0.8", 2.86, turned(0, 0.8));
    compareTransforms("scale by 1.3", 2.86, turned(0, 1.3));
    compareTransforms("shift", 1.25, turned(0, 1, 10.3, 7.6));
    compareCoverage();
}
