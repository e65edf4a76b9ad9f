/*
 * Draws the coverage of a shape on request and lends or copies it out. RequestData notes what is
 * wanted, PrepareDoStep draws and reports it, and Get reads it. A changed request drops the old
 * drawing, while an equal one keeps it and is only reported again.
 */
#include "render/masks/drawn.h"

#include <utility>

#include "render/pixels/shapes.h"

namespace DozezUveraEngine {

Result DrawnCoverage::RequestData(const PixelRequest& request) {
    if (request.maskColorId) return kUnsupported;
    if (request != m_request) Release();
    m_reported = m_cancelled = false;
    if (!IsSupported(request.colorId)) return kUnsupported;
    m_request = request;
    return kOk;
}

void DrawnCoverage::Release() {
    m_request = {};
    m_coverage.reset();
}

Result DrawnCoverage::draw() {
    OwnedPatch coverage;
    ZEL_TRY(coverage.allocate(kColorCoverage, m_request.region));
    MBITMAP bitmap = coverage.bitmap();
    const _tagMATRIX own = m_owner.toContext();
    _tagMATRIX ofParent;
    CMatrix::Identity(&ofParent);
    if (m_owner.parent()) ofParent = m_owner.parent()->toContext();
    ZEL_TRY(shape.isEllipse ? CUtil::DrawEllipse(m_owner.border(), &ofParent, &own, &coverage.place, &bitmap)
                            : CUtil::DrawRectangle(m_owner.border(), shape.radiusX, shape.radiusY, &ofParent, &own,
                                                   &coverage.place, &bitmap));
    // Moved in only once it is drawn, so a failure leaves no half-made coverage behind.
    m_coverage = std::move(coverage);
    return kOk;
}

Result DrawnCoverage::PrepareDoStep() {
    if (m_cancelled || !m_request.colorId) return kFinished;
    if (!m_coverage) ZEL_TRY(draw());
    // The flag is set before the report, so that a RequestData made during it can clear the flag
    // again. Then kOk asks for another step.
    if (!std::exchange(m_reported, true)) m_owner.report();
    return m_reported ? kFinished : kOk;
}

Result DrawnCoverage::Get(const Patch& target, DataQuality quality) const {
    if (!IsReady(target.place, quality, target.colorId)) return kBadArgument;
    convert(target, m_coverage);
    return kOk;
}

}  // namespace DozezUveraEngine
