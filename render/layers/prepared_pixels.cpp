/*
 * Runs a request from its arrival to the reading of its pixels. RequestData keeps what is there if
 * it still fits, or else drops it and plans anew; PrepareDoStep then makes a fast level, a high
 * one or both, and reports each finished level if reports are on; Get copies out what is ready.
 * Half-made pixels stay apart from ready ones, so a fast level can be read while the high one is
 * in the making.
 */
#include "render/layers/prepared_pixels.h"

#include <utility>

namespace DozezUveraEngine {

bool PreparedPixels::IsSupported(uint32_t colorId) const {
    return colorId == kColorCoverage || (!isMask() && isImageColor(colorId));
}

// --- Requests

bool PreparedPixels::isWellFormed(const PixelRequest& request) const {
    if (isEmpty(request.region)) return false;
    if (isMask()) return request.colorId == kColorCoverage && !request.maskColorId;
    return isImageColor(request.colorId) && (!request.maskColorId || request.maskColorId == kColorCoverage);
}

bool PreparedPixels::serves(const PixelRequest& request) const {
    // The box and the edge follow the container's mask, which changes without a word to the layer.
    return m_request.colorId && isComplete() && (m_level == Level::kHigh || !request.wantsHigh()) &&
           contains(m_request.region, request.region) && (needsCoverage() || !needsCoverage(request)) &&
           intersect(request.region, m_owner.boundingBox()) == intersect(request.region, m_clip) &&
           presentEdge() == m_edge;
}

Outline PreparedPixels::presentEdge() const {
    const Outline own = m_owner.outline();
    const auto mask = isMask() || !m_owner.parent() ? std::nullopt : m_owner.parent()->maskOutline();
    return mask ? own.cutBy(*mask) : own;
}

Result PreparedPixels::RequestData(const PixelRequest& request) {
    if (!isWellFormed(request)) return kBadArgument;
    if (serves(request)) {
        m_request.mode = request.mode;
        // Reporting starts over even though nothing is made again, so the new request gets its own
        // last report.
        m_cancelled = m_reportedLast = false;
        return kOk;
    }
    OnOutputChanged();
    m_request = request;
    // The clip and the edge must be set before plan, which works from them.
    m_clip = intersect(request.region, m_owner.boundingBox());
    m_edge = presentEdge();
    const Result result = isEmpty(m_clip) ? kFinished : plan();
    // Nothing to show counts as done at the highest level; Get then hands out transparent pixels.
    if (result == kFinished) m_level = Level::kHigh;
    // After a failed plan the request is closed, and further steps return kFinished without making
    // anything.
    m_cancelled = result != kOk && result != kFinished;
    return m_cancelled ? result : kOk;
}

void PreparedPixels::CancelRequest() {
    m_cancelled = true;
    // Complete pixels survive a cancel, because serves may still use them for the next request.
    if (!isComplete()) dropPixels();
}

void PreparedPixels::OnOutputChanged() {
    dropPixels();
    m_request = {};
    m_clip = {};
    m_cancelled = m_reportedLast = false;
}

void PreparedPixels::dropPixels() {
    dropWork();
    m_ready = {};
    m_making = {};
    m_level = Level::kNothing;
}

// --- Steps

Result PreparedPixels::allocate(Pixels& pixels) const {
    if (!isMask()) ZEL_TRY(pixels.colors.allocate(colorId(), m_clip));
    return needsCoverage() ? pixels.coverage.allocate(kColorCoverage, m_clip) : kOk;
}

Result PreparedPixels::makeNextLevel() {
    // A fast pass can only be the first one; whatever follows it is high.
    const DataQuality quality = m_level == Level::kNothing && m_request.wantsFast() ? DQ_FAST : DQ_HIGH;
    const Result result = make(quality, m_making);
    if (result == kOk) return kOk;
    if (result != kFinished) {
        // A failure in the high pass takes the finished fast level with it.
        dropPixels();
        return result;
    }
    // The decoded data of this level must go, or the next pass would take them for its own.
    dropWork();
    m_ready = std::exchange(m_making, {});
    // A fast pass that came out in full quality spares a request for high quality its second pass.
    const bool isHigh = quality == DQ_HIGH || (m_ready.isFullQuality && m_request.wantsHigh());
    m_level = isHigh ? Level::kHigh : Level::kFast;
    return kFinished;
}

Result PreparedPixels::PrepareDoStep() {
    if (!isOpen() || m_reportedLast) return kFinished;
    if (!isComplete())
        if (const Result result = makeNextLevel(); result != kFinished) return result;
    // Set before the report and checked again after it, since whoever is told may cancel or put a
    // new request.
    m_reportedLast = isComplete();
    if (m_reports) m_owner.report();
    return !isOpen() || m_reportedLast ? kFinished : kOk;
}

// --- Reading

bool PreparedPixels::IsReady(const __tag_rect& region, DataQuality quality, uint32_t) const {
    return isOpen() && contains(m_request.region, region) &&
           m_level >= (quality == DQ_HIGH ? Level::kHigh : Level::kFast);
}

Result PreparedPixels::Get(const Patch& target, DataQuality quality) const {
    if (!isOpen()) return kNotReady;
    if (!contains(m_request.region, target.place) || !IsSupported(target.colorId) ||
        (!is24Bit(target.colorId) && !needsCoverage()))
        return kBadArgument;
    if (!IsReady(target.place, quality, target.colorId)) return kNotReady;

    // Parts of the target outside the clip have no pixels to convert, so they are cleared
    // beforehand.
    if (!contains(m_ready.coverage.place, target.place)) makeTransparent(target);
    convert(target, target.colorId == kColorCoverage ? m_ready.coverage : m_ready.colors);
    if (target.colorId == kColorRgba32) setAlpha(target, m_ready.coverage);
    return kOk;
}

}  // namespace DozezUveraEngine
