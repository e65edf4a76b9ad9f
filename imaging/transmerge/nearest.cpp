/*
 * Draws a transformed layer without blending, by taking the one source pixel under each
 * destination pixel. The walk hands over runs of fixed-point source positions, and each run is
 * split into the part within the source, which is copied, and the parts before and after it, which
 * are filled. Splitting first lets the copying loop do without bounds checks.
 */
#include <cstring>

#include "imaging/transmerge/walk.h"

namespace TRANSMERGE {

namespace {

template <int Bytes>
void copyPixels(uint8_t* out, const Run& run, const Reachable& source) {
    uint32_t u = source.across(run.u), v = source.down(run.v);
    // One pixel across and none down per step means the source pixels lie side by side, so a
    // single copy moves the whole run.
    if (run.du == kOne && run.dv == 0) {
        std::memcpy(out,
                    source.first() + ptrdiff_t(v >> kFraction) * source.pitch() + ptrdiff_t(u >> kFraction) * Bytes,
                    size_t(run.count) * Bytes);
        return;
    }
    for (int32_t i = 0; i < run.count; ++i, out += Bytes, u += run.du, v += run.dv)
        std::memcpy(out,
                    source.first() + ptrdiff_t(v >> kFraction) * source.pitch() + ptrdiff_t(u >> kFraction) * Bytes,
                    Bytes);
}

// Pixels outside the source.
template <int Bytes>
void fillPixels(uint8_t* out, const Run& run, const LAYER& from, const uint8_t* background, bool edgeGoesOn) {
    if (!edgeGoesOn && !background) return;
    uint32_t u = run.u, v = run.v;
    for (int32_t i = 0; i < run.count; ++i, out += Bytes, u += run.du, v += run.dv) {
        const uint8_t* pixel = background;
        // Going on with the edge outranks a background. The right side is exclusive: with left 2
        // and right 6, column 9 becomes 5 and column 0 becomes 2. The source must not be empty, or
        // there is no range to clamp to.
        if (edgeGoesOn)
            pixel = pixelAt(from, std::clamp(wrapped(u) >> kFraction, from.rect.left, from.rect.right - 1),
                            std::clamp(wrapped(v) >> kFraction, from.rect.top, from.rect.bottom - 1));
        std::memcpy(out, pixel, Bytes);
    }
}

template <int Bytes>
void draw(const LAYER& to, const __tag_rect& area, const LAYER& from, const Walk& walk, const uint8_t* background,
          bool edgeGoesOn) {
    const Reachable source(from);
    walk.over(to, area, [&](uint8_t* out, const Run& run) {
        const Span inside = pixelsWithin(run, from.rect);
        const int32_t begin = static_cast<int32_t>(inside.begin), end = static_cast<int32_t>(inside.end);
        fillPixels<Bytes>(out, run.first(begin), from, background, edgeGoesOn);
        if (begin < end) copyPixels<Bytes>(out + ptrdiff_t{begin} * Bytes, run.from(begin).first(end - begin), source);
        fillPixels<Bytes>(out + ptrdiff_t{end} * Bytes, run.from(end), from, background, edgeGoesOn);
    });
}

}  // namespace

void drawNearest(const LAYER& to, const __tag_rect& area, const LAYER& from, const Walk& walk,
                 const uint8_t* background, INTER_MODE mode) {
    // Chosen once per call so that the loops copy a constant number of bytes. Anything but 8 and
    // 24 bits is drawn as 32, so the caller must have checked the format.
    const auto drawPixels = from.bitsPerPixel == 8 ? draw<1> : from.bitsPerPixel == 24 ? draw<3> : draw<4>;
    drawPixels(to, area, from, walk, background, mode == kNearestFill);
}

}  // namespace TRANSMERGE
