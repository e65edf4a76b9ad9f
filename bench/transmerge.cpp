// Transforming and merging beside pixman and cairo: one thread, pages of 1500 x 1000 pixels.

#include <cairo/cairo.h>
#include <pixman.h>

#include <algorithm>
#include <cmath>
#include <vector>

#include "bench/measure.h"
#include "imaging/transmerge/transmerge.h"

using namespace TRANSMERGE;

namespace {

constexpr int kWidth = 1500, kHeight = 1000;
constexpr double kPi = 3.141592653589793;

struct Pixels {
    explicit Pixels(int channels) : bytes(size_t{kWidth} * kHeight * channels), pitch(kWidth * channels) {
        for (size_t i = 0; i < bytes.size(); ++i) {
            const double x = static_cast<double>(i % pitch) / channels, y = static_cast<double>(i / pitch);
            bytes[i] = static_cast<uint8_t>(128 + 100 * std::sin(x / 90) * std::cos(y / 70) + i * 7 % 13);
            if (channels == 4 && i % 4 == 3) bytes[i] = 255;
        }
        layer = {
            channels == 1 ? kMaskLayer : kColourLayer, 8u * channels, {0, 0, kWidth, kHeight}, pitch, bytes.data()};
    }
    pixman_image_t* image(pixman_format_code_t format) {
        return pixman_image_create_bits(format, kWidth, kHeight, reinterpret_cast<uint32_t*>(bytes.data()), pitch);
    }
    std::vector<uint8_t> bytes;
    int pitch;
    LAYER layer;
};

// Not in turns, so that neither finds its pixels pushed out of the cache by the other's.
template <class Ours, class Theirs>
void compare(const char* work, const char* peer, double limit, const Ours& ours, const Theirs& theirs) {
    report(work, peer, {bestOf(25, ours), bestOf(25, theirs)}, limit);
}

// Around the page's middle.
TMATRIX turned(double degrees, double scale, double dx, double dy) {
    const double c = scale * std::cos(degrees * kPi / 180), s = scale * std::sin(degrees * kPi / 180);
    const double x = kWidth / 2.0, y = kHeight / 2.0;
    return {c, s, 0, -s, c, 0, x - x * c + y * s + dx, y - x * s - y * c + dy, 1};
}

void compareTransforms(const char* name, double limit, const TMATRIX& matrix) {
    Pixels from(3), to(3), theirFrom(4), theirTo(4);
    pixman_image_t* const source = theirFrom.image(PIXMAN_x8r8g8b8);
    pixman_image_t* const destination = theirTo.image(PIXMAN_x8r8g8b8);
    TMATRIX m;
    MatrixInvert(&m, &matrix);
    const pixman_f_transform exact = {{{m.m0, m.m3, m.m6}, {m.m1, m.m4, m.m7}, {0, 0, 1}}};
    pixman_transform transform;
    pixman_transform_from_pixman_f_transform(&transform, &exact);
    pixman_image_set_transform(source, &transform);
    pixman_image_set_filter(source, PIXMAN_FILTER_BILINEAR, nullptr, 0);
    pixman_image_set_repeat(source, PIXMAN_REPEAT_PAD);
    compare(
        name, "pixman", limit,
        [&] { TransformByTable(&to.layer, &from.layer, &to.layer.rect, &matrix, nullptr, kBilinearFill, nullptr); },
        [&] {
            pixman_image_composite32(PIXMAN_OP_SRC, source, nullptr, destination, 0, 0, 0, 0, 0, 0, kWidth, kHeight);
        });
    pixman_image_unref(source);
    pixman_image_unref(destination);
}

void compareMerges() {
    MERGEENGINE* const engine = InitMergeEngine();
    Pixels from(3), to(3), mask(1), otherMask(1), theirFrom(4), theirTo(4), theirMask(1);
    pixman_image_t* const source = theirFrom.image(PIXMAN_a8r8g8b8);
    pixman_image_t* const destination = theirTo.image(PIXMAN_a8r8g8b8);
    pixman_image_t* const sharedMask = mask.image(PIXMAN_a8);
    pixman_image_t* const masked = theirMask.image(PIXMAN_a8);

    const auto ours = [&] { MergeLayer(engine, &to.layer, nullptr, &from.layer, &mask.layer, 255, nullptr); };
    const auto theirs = [&] {
        pixman_image_composite32(PIXMAN_OP_OVER, source, sharedMask, destination, 0, 0, 0, 0, 0, 0, kWidth, kHeight);
    };
    const std::vector<uint8_t> partial = mask.bytes;
    // A frame with soft edges.
    for (int y = 0; y < kHeight; ++y)
        for (int x = 0; x < kWidth; ++x) {
            const int inside = std::min({x, y, kWidth - 1 - x, kHeight - 1 - y});
            mask.bytes[size_t{kWidth} * y + x] = static_cast<uint8_t>(std::min(inside * 16, 255));
        }
    compare("merge under a mask that is mostly full", "pixman", 1, ours, theirs);
    std::copy(partial.begin(), partial.end(), mask.bytes.begin());
    compare("merge under a mask that is partial everywhere", "pixman", 1.43, ours, theirs);
    compare(
        "intersect masks", "pixman", 2, [&] { MergeMask(engine, 0, &otherMask.layer, &mask.layer, 255, nullptr); },
        [&] {
            pixman_image_composite32(PIXMAN_OP_IN, sharedMask, nullptr, masked, 0, 0, 0, 0, 0, 0, kWidth, kHeight);
        });
    for (pixman_image_t* image : {source, destination, sharedMask, masked}) pixman_image_unref(image);
    UninitMergeEngine(engine);
}

void compareCoverage() {
    Pixels mask(1), theirs(1);
    const TMATRIX matrix = turned(30, 0.75, 0, 0);
    cairo_surface_t* const surface =
        cairo_image_surface_create_for_data(theirs.bytes.data(), CAIRO_FORMAT_A8, kWidth, kHeight, theirs.pitch);
    cairo_t* const context = cairo_create(surface);
    DPOINT corners[4];
    TransformRect(&mask.layer.rect, &matrix, nullptr, corners);
    compare(
        "coverage of a rectangle turned by 30 degrees", "cairo", 1.43,
        [&] { RasterPoly4(&mask.layer, &mask.layer.rect, &matrix, &mask.layer.rect); },
        [&] {
            cairo_new_path(context);
            for (const DPOINT& corner : corners) cairo_line_to(context, corner.x, corner.y);
            cairo_fill(context);
        });
    cairo_destroy(context);
    cairo_surface_destroy(surface);
}

}  // namespace

int main() {
    compareMerges();
    compareTransforms("turn by 30 degrees", 0.83, turned(30, 1, 0, 0));
    compareTransforms("scale by 0.8", 2.86, turned(0, 0.8, 0, 0));
    compareTransforms("scale by 1.3", 2.86, turned(0, 1.3, 0, 0));
    compareTransforms("shift", 1.25, turned(0, 1, 10.3, 7.6));
    compareCoverage();
}
