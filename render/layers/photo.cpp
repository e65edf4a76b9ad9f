/*
 * Delivers a photo's whole original, at a size the caller picks, into the caller's bitmap. The
 * start checks the bitmap and remembers it, the steps read into it, and the end of the read
 * forgets it. The source is the one that ordinary drawing uses.
 */
#include "render/layers/photo.h"

namespace DozezUveraEngine {

Result CFileLayer::GetFastZoomedOriginalDataSizePreferred(int32_t* width, int32_t* height) {
    if (!width || !height) return kBadArgument;
    ZEL_TRY(m_pixels.source().PrepareManagedDecoder());
    return m_pixels.source().decoder()->GetFastDataSizePreferred(width, height);
}

Result CFileLayer::GetZoomedOriginalDataStart(int32_t width, int32_t height, MBITMAP* bitmap, bool fast) {
    // Cleared before the checks, so that a failed start leaves no earlier bitmap to write to.
    m_zoomed = {};
    const Patch target = Patch::of(bitmap, {0, 0, width, height});
    if (!target) return kBadArgument;
    if (!IsSupported(target.colorId)) return kUnsupported;
    ZEL_TRY(m_pixels.source().PrepareManagedDecoder());
    m_zoomed = {target, fast};
    return kOk;
}

Result CFileLayer::GetZoomedOriginalDataDoStep() {
    const Patch target = m_zoomed.target;
    if (!target) return kFinished;
    // The source may have changed since the start.
    ZEL_TRY(m_pixels.source().PrepareManagedDecoder());
    CManagedDecoder& decoder = *m_pixels.source().decoder();
    const Read read = {{target.width(), target.height()}, target};
    if (m_zoomed.fast) {
        bool isFullQuality;
        ZEL_TRY(decoder.GetFastData(read, &isFullQuality));
        m_zoomed = {};
        // The next call finds no target and returns kFinished.
        return kOk;
    }
    const Result result = m_zoomed.read.step(decoder, read);
    if (result == kFinished) m_zoomed = {};
    return result;
}

void CFileLayer::Release() {
    // During a zoomed read only the made pixels go, as a full release would also drop the decoder
    // that the read goes on with.
    if (m_zoomed.target)
        m_pixels.OnOutputChanged();
    else
        m_pixels.Release();
}

}  // namespace DozezUveraEngine
