/*
 * Holds the source of a picture, finds where its pixels fall under the owner's matrix, decodes
 * them and resamples them into colours and coverage. findPlacement gives the matrix and the region
 * worth decoding, decode fills a buffer step by step, and place turns that buffer into the output.
 * Coverage comes from the picture's own transparency, from the owner's edge, or from the product
 * of both.
 */
#include "render/layers/placed_picture.h"

namespace DozezUveraEngine {
namespace {

// Turned, and up to twice as fine as the clip in both directions, a picture needs eight of its own for each pixel.
constexpr int64_t kMostForAPixel = 16;

// What was meant to be whole comes out of divisions a little beside it, and would blur a picture that is only moved.
void snapToWholeNumbers(_tagMATRIX& m) {
    // 0.9999999999 becomes 1 while 0.99999 stays. Tests for an exact 1, 0 or whole shift, as in
    // clipInPicture, depend on this.
    for (double* value : {&m.m00, &m.m01, &m.tx, &m.m10, &m.m11, &m.ty})
        if (std::abs(*value - std::round(*value)) < 1e-9) *value = std::round(*value);
}

}  // namespace

CManagedFileDataProvider::CManagedFileDataProvider(CRenderObj& owner, Kind kind)
    : PreparedPixels(owner, kind, true), m_source(owner.context(), kind == Kind::kMask) {}

CManagedFileDataProvider::CManagedFileDataProvider(const CManagedFileDataProvider& other, CRenderObj& owner)
    : PreparedPixels(owner, other.isMask() ? Kind::kMask : Kind::kLayer, false), m_source(other.m_source) {}

Result CManagedFileDataProvider::SetFilePath(const char* path) {
    if (!path) return kBadArgument;
    // The owner hears of a path only if the source answers true, but of a stream on each call.
    if (m_source.SetFilePath(path)) owner().OnObjOutputChanged(true, false);
    return kOk;
}

Result CManagedFileDataProvider::SetStream(MStreamHandle stream, bool owned) {
    m_source.SetStream(stream, owned);
    owner().OnObjOutputChanged(true, false);
    return kOk;
}

void CManagedFileDataProvider::Release() {
    // The pixels go first, because dropping half-made work still uses the decoder. The next plan
    // prepares a decoder again.
    PreparedPixels::Release();
    m_source.dropDecoder();
}

Result CManagedFileDataProvider::findPlacement(double extentX, double extentY, Placement& placement) const {
    placement.toContext = owner().outline().stretching(extentX, extentY);
    snapToWholeNumbers(placement.toContext);
    _tagMATRIX back = placement.toContext;
    if (!CMatrix::Inverse(&back)) return kNotReady;
    // With the neighbours of its outermost pixels, a part comes out as it does in the whole.
    const __tag_rect all = {0, 0, CUtil::DoubleToMLongCeil(extentX), CUtil::DoubleToMLongCeil(extentY)};
    // The clip is led back into picture pixels: at a scale of 0.5, columns 100 to 200 come from
    // 200 to 400, widened to 199 to 401 and then cut to the picture.
    placement.region = intersect(widened(boxAround(clip(), back), 1), all);
    // A clip of 100 by 100 allows 160,000 picture pixels, or kNeverTooMany if that is more. Beyond
    // that the request is refused rather than decoded at great cost.
    return areaOf(placement.region) <= std::max(kMostForAPixel * areaOf(clip()), kNeverTooMany) ? kOk : kUnsupported;
}

Result CManagedFileDataProvider::decode(const Read& read, DataQuality quality, bool* isFullQuality) {
    // Only this path takes several calls and may return kOk in between; the fast one is done in a
    // single call and also says whether its result is already of full quality.
    if (quality == DQ_HIGH) return m_read.step(*m_source.decoder(), read);
    ZEL_TRY(m_source.decoder()->GetFastData(read, isFullQuality));
    return kFinished;
}

void CManagedFileDataProvider::dropWork() {
    m_read.abandon();
    // There is no decoder before the first plan or after a release, yet work is dropped then too.
    if (m_source.decoder()) m_source.decoder()->dropUnread();
}

Result CManagedFileDataProvider::place(const Patch& from, const _tagMATRIX& toContext, Sampling sampling,
                                       Pixels& pixels) const {
    ZEL_TRY(allocate(pixels));
    // With nothing decoded, the zeros from allocate remain, which is a transparent result.
    if (!from) return kOk;
    if (from.colorId == kColorPremultiplied) return placeTransparent(from, toContext, sampling, pixels);
    if (isMask()) {
        resample(pixels.coverage, from, toContext, sampling);
        // A turned outline does not fill its box, so the mask is cut along it.
        return CMatrix::IsRotated(&toContext) ? cutToOutline(pixels.coverage) : kOk;
    }
    resample(pixels.colors, from, toContext, sampling);
    if (pixels.coverage) edge().draw(pixels.coverage);
    return kOk;
}

Result CManagedFileDataProvider::placeTransparent(const Patch& from, const _tagMATRIX& toContext, Sampling sampling,
                                                  Pixels& pixels) const {
    OwnedPatch placed;
    // The premultiplied pixels are needed only until they are split into colours and coverage, so
    // one band's buffer is moved over the clip instead of holding all of it.
    ZEL_TRY(placed.allocateBand(kColorPremultiplied, clip()));
    ZEL_TRY(forEachBand(clip(), [&](const __tag_rect& band) {
        resample(placed.over(band), from, toContext, sampling);
        convert(pixels.colors, placed.over(band), pixels.coverage);
        return kOk;
    }));
    return pixels.coverage ? cutToOutline(pixels.coverage) : kOk;
}

Result CManagedFileDataProvider::cutToOutline(const Patch& coverage) const {
    const Outline outline = edge();
    OwnedPatch inside;
    ZEL_TRY(inside.allocateBand(kColorCoverage, coverage.place));
    return forEachBand(coverage.place, [&](const __tag_rect& band) {
        outline.draw(inside.over(band));
        // Multiplying keeps both limits: a pixel half covered by the picture and half inside the
        // outline ends at a quarter.
        multiplyCoverage(owner().context().mergeEngine(), coverage, inside.over(band));
        return kOk;
    });
}

}  // namespace DozezUveraEngine
