#include "imagelib/postprocess/align.h"

#include <algorithm>
#include <utility>

namespace postprocess {
namespace {

// Differences of 32-bit coordinates need more.
struct Span {
    int64_t low, high;
    void mirror(int64_t size) { *this = {size - high, size - low}; }
};

int32_t narrow(int64_t value) { return static_cast<int32_t>(std::clamp<int64_t>(value, INT32_MIN, INT32_MAX)); }

// One axis of the source, from a span of destination pixels along it, of which there are `size`.
Span read(Span pixels, int64_t size, int64_t step, bool bilinear, int64_t org, int64_t clipLow, int64_t clipHigh) {
    // No pixel at all still names the place where it would begin.
    const bool isPlace = pixels.low == pixels.high;
    if (!isPlace && (pixels.low > pixels.high || pixels.low >= size || pixels.high <= 0)) return {clipLow, clipLow};
    const int64_t first = std::max<int64_t>(pixels.low, 0), last = std::min(pixels.high - 1, size);
    const int64_t centre = bilinear ? step / 2 - 0x8000 : 0;
    // Where the source is cropped, the first pixel may still look at the neighbour before it.
    const int64_t low = ((first * step + centre) >> 16) + org;
    const int64_t high = ((last * step + centre) >> 16) + (bilinear ? 3 : 1) + org;
    // Pixels that lie wholly outside the clip read its edge.
    return {std::clamp(low, clipLow, clipHigh - 1), std::clamp(high, clipLow + 1, clipHigh)};
}

Span covered(Span pixels, int64_t step, bool bilinear, int64_t size) {
    const int64_t centre = bilinear ? 0x8000 - step / 2 : 0;
    const int64_t last = pixels.high == size ? pixels.high : pixels.high - 1;
    return {std::max<int64_t>(0, pixels.low * 65536 + centre) / step,
            std::max<int64_t>(0, last * 65536 + centre) / step + 1};
}

}  // namespace

Rect sourceOf(const StagePlan& plan, const Rect& destination) {
    const Rect& frame = plan.dstFrame;
    Span x = {int64_t{destination.left} - frame.left, int64_t{destination.right} - frame.left};
    Span y = {int64_t{destination.top} - frame.top, int64_t{destination.bottom} - frame.top};
    int64_t width = int64_t{frame.right} - frame.left, height = int64_t{frame.bottom} - frame.top;
    if (plan.mirrorY) y.mirror(height);
    if (plan.mirrorX) x.mirror(width);
    if (plan.transpose) {
        std::swap(x, y);
        std::swap(width, height);
    }
    const bool bilinear = plan.resample & kResampleBilinear;
    x = read(x, width, plan.stepX, bilinear, plan.srcOrgX, plan.srcClip.left, plan.srcClip.right);
    y = read(y, height, plan.stepY, bilinear, plan.srcOrgY, plan.srcClip.top, plan.srcClip.bottom);
    return {narrow(x.low), narrow(y.low), narrow(x.high), narrow(y.high)};
}

Rect destinationOf(const StagePlan& plan, const Rect& source) {
    Span x = {int64_t{source.left} - plan.srcOrgX, int64_t{source.right} - plan.srcOrgX};
    Span y = {int64_t{source.top} - plan.srcOrgY, int64_t{source.bottom} - plan.srcOrgY};
    // Here mirroring comes before the axes are exchanged, so the two quarter turns change places.
    const bool mirrorsX = plan.transpose ? plan.mirrorY : plan.mirrorX;
    const bool mirrorsY = plan.transpose ? plan.mirrorX : plan.mirrorY;
    if (mirrorsY) y.mirror(plan.srcHeight);
    if (mirrorsX) x.mirror(plan.srcWidth);
    const bool bilinear = plan.resample & kResampleBilinear;
    x = covered(x, plan.stepX, bilinear, plan.srcWidth);
    y = covered(y, plan.stepY, bilinear, plan.srcHeight);
    if (plan.transpose) std::swap(x, y);
    const Rect& frame = plan.dstFrame;
    return {narrow(x.low + frame.left), narrow(y.low + frame.top),
            narrow(std::min<int64_t>(x.high + frame.left, frame.right)),
            narrow(std::min<int64_t>(y.high + frame.top, frame.bottom))};
}

}  // namespace postprocess
