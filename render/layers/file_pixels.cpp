/*
 * Makes the pixels of a picture that is stretched over a layer or used as a mask. If the decoder
 * takes a matrix, planning only builds that matrix and the steps decode straight into the output.
 * Otherwise planning picks a zoom, a squeeze and the region needed, the steps decode that region
 * into a buffer of its own, and one more step resamples it into the output. Planning has to come
 * first, since the steps rely on the decoder it prepared and on the placement it left behind.
 */
#include "render/layers/file_pixels.h"

#include "render/pixels/halve.h"

namespace DozezUveraEngine {
namespace {

// At 3 bytes per pixel this is room for 16,777,216 pixels; a region above it makes chooseZoom ask
// the decoder for the shown size instead.
constexpr int64_t kMostDecodedBytes = 48 << 20;
constexpr double kAllButNothing = 1e-6;  // of a pixel

}  // namespace

Result CFileDataProvider::plan() {
    ZEL_TRY(source().PrepareManagedDecoder());
    double width, height;
    ZEL_TRY(source().decoder()->GetOrigSize(&width, &height));
    if (!(width > 0 && height > 0)) return kNotReady;
    if (!source().decoder()->IsSupportTransform()) return chooseZoom({toI32(width), toI32(height)});
    m_placement = {owner().outline().stretching(width, height), clip()};
    return kOk;
}

Result CFileDataProvider::chooseZoom(__tag_size own) {
    const Outline outline = owner().outline();
    // Without the sliver taken off, a shown width of 500.0000001 would count as more than 500 and
    // could cost a halving, or be rounded up to 501 below.
    const double shownX = outline.shownWidth() - kAllButNothing, shownY = outline.shownHeight() - kAllButNothing;
    const int halvings = halvingsWithin(own, shownX, shownY);
    // m_zoomed holds whole pixels, but the extents below keep the fraction: a side of 101 halved
    // once spans 50.5, and a matrix built from a rounded count would stretch the picture slightly.
    m_zoomed = halved(own, halvings);
    // The last pixel of an odd side stands for less than the others.
    const double width = std::ldexp(own.cx, -halvings), height = std::ldexp(own.cy, -halvings);
    m_squeeze = Squeeze::forSampling(width, height, shownX, shownY);
    // The placement is in squeezed pixels, so sourceOf has to lead its region back to the zoomed
    // picture before anything is decoded.
    ZEL_TRY(findPlacement(width / m_squeeze.across, height / m_squeeze.down, m_placement));

    const __tag_rect region = m_squeeze.sourceOf(m_placement.region, m_zoomed);
    if (areaOf(region) * bytesPerPixel(colorId()) <= kMostDecodedBytes) return kOk;
    m_zoomed = {std::clamp(CUtil::DoubleToMLongCeil(shownX), 1, own.cx),
                std::clamp(CUtil::DoubleToMLongCeil(shownY), 1, own.cy)};
    // The decoder now scales to the shown size itself, so no squeeze may remain when the matrix is
    // built again from the new extent.
    m_squeeze = {};
    return findPlacement(m_zoomed.cx, m_zoomed.cy, m_placement);
}

std::optional<__tag_rect> CFileDataProvider::clipInPicture() const {
    const _tagMATRIX& m = m_placement.toContext;
    const auto isWhole = [](double value) { return std::abs(value) < kFarthest && value == std::round(value); };
    if (m.m00 != 1 || m.m11 != 1 || m.m01 != 0 || m.m10 != 0 || !isWhole(m.tx) || !isWhole(m.ty)) return std::nullopt;
    const __tag_rect region = moved(clip(), -toI32(m.tx), -toI32(m.ty));
    return contains(rectOf(m_zoomed), region) ? std::optional(region) : std::nullopt;
}

Result CFileDataProvider::make(DataQuality quality, Pixels& pixels) {
    if (source().decoder()->IsSupportTransform()) return drawUnderMatrix(quality, pixels);
    if (!m_isDecoded && !isEmpty(m_placement.region)) return decodeRegion(quality, pixels);
    // A fast decode that is already of full quality can end up as the final level, so it gets the
    // better sampling too.
    const Sampling sampling = quality == DQ_HIGH || pixels.isFullQuality ? Sampling::kBilinear : Sampling::kNearest;
    ZEL_TRY(place(m_decoded, m_placement.toContext, sampling, pixels));
    return kFinished;
}

Result CFileDataProvider::drawUnderMatrix(DataQuality quality, Pixels& pixels) {
    // Later steps go on in the same buffers, so they are allocated on the first one only. A mask
    // has coverage but no colours, hence the test of both.
    if (!pixels.colors && !pixels.coverage) ZEL_TRY(allocate(pixels));
    const Read read = isMask() ? Read{.image = pixels.coverage, .matrix = m_placement.toContext}
                               : Read{{}, pixels.colors, pixels.coverage, m_placement.toContext};
    return decode(read, quality, &pixels.isFullQuality);
}

// Opaque pixels that are only moved are placed when they are decoded.
Result CFileDataProvider::decodeRegion(DataQuality quality, Pixels& pixels) {
    bool isTransparent;
    ZEL_TRY(source().decoder()->HasMask(&isTransparent));
    const std::optional<__tag_rect> asItIs = isTransparent ? std::nullopt : clipInPicture();
    // The buffer lives across the steps of one read. dropWork clears it between the fast and the
    // high level, so the second level allocates it anew.
    if (!m_decoded)
        ZEL_TRY(m_decoded.allocate(isTransparent ? kColorPremultiplied : colorId(),
                                   asItIs.value_or(m_squeeze.sourceOf(m_placement.region, m_zoomed))));
    if (const Result result = decode({m_zoomed, m_decoded}, quality, &pixels.isFullQuality); result != kFinished)
        return result;
    m_isDecoded = true;
    if (!m_squeeze.isNone()) {
        OwnedPatch squeezed;
        ZEL_TRY(squeezed.allocate(m_decoded.colorId, m_squeeze.resultOf(m_decoded.place)));
        squeeze(squeezed, m_decoded, m_squeeze);
        m_decoded = std::move(squeezed);
    }
    // kOk, not kFinished: the next call of make finds m_isDecoded set and does the resampling.
    if (!asItIs) return kOk;

    // The pixels stay as they are and only their place changes, from picture to context
    // coordinates, before the buffer is handed over without a copy.
    m_decoded.place = clip();
    (isMask() ? pixels.coverage : pixels.colors) = std::move(m_decoded);
    if (isMask() || !needsCoverage()) return kFinished;
    ZEL_TRY(pixels.coverage.allocate(kColorCoverage, clip()));
    edge().draw(pixels.coverage);
    return kFinished;
}

void CFileDataProvider::dropWork() {
    // The read is abandoned first because m_decoded, freed next, is its target.
    CManagedFileDataProvider::dropWork();
    m_decoded.reset();
    m_isDecoded = false;
}

}  // namespace DozezUveraEngine
