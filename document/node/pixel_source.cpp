/*
 * Passes calls for pixels on to the node's twin and spreads the twin's reports among the
 * registered observers. Checking, requesting and fetching share one order: PrepareRequestData
 * computes the postponed placements, regionInTwin maps the region, then the twin is called. The
 * node observes its twin on behalf of m_listeners, attaching for the first entry and detaching
 * when none is left.
 */
#include "document/node/pixel_source.h"

#include <algorithm>

namespace ProjectEngine {

// Also asking and fetching bring the twin up to date first: else it would go on serving a fit that was dropped.

int32_t PixelSource::IsDataReady(const _tagPE_DATA_REGION* region, PEDataQuality quality, uint32_t colorId) {
    if (!region || !renderTwin()) return 0;
    PrepareRequestData();
    const __tag_rect inTwin = regionInTwin(*region);
    return renderTwin()->IsReady(&inTwin, static_cast<PAE::DataQuality>(quality), colorId);
}

bool PixelSource::RequestData(const _tagPE_DATA_REGION* region, PEDataRequestMode mode, uint32_t colorId) {
    if (!region || !renderTwin()) return false;
    // Of the three calls, the request alone looks at the files.
    followFiles();
    PrepareRequestData();
    const __tag_rect inTwin = regionInTwin(*region);
    return renderTwin()->Request(&inTwin, static_cast<PAE::DataRequestMode>(mode), colorId) == kOk;
}

bool PixelSource::GetData(const _tagPE_DATA_REGION* region, MBITMAP* bitmap, PEDataQuality quality) {
    if (!region || !bitmap || !renderTwin()) return false;
    PrepareRequestData();
    const __tag_rect inTwin = regionInTwin(*region);
    return renderTwin()->Get(&inTwin, bitmap, static_cast<PAE::DataQuality>(quality)) == kOk;
}

bool PixelSource::CancelRequestData() { return renderTwin() && renderTwin()->CancelRequest() == kOk; }

Result PixelSource::PrepareDataDoStep() { return renderTwin() ? renderTwin()->PrepareDoStep() : kNotReady; }

bool PixelSource::AddDataObserver(ProjectEngine::IDataObserver* observer, IDataProvider* handle) {
    if (!observer || !renderTwin()) return false;
    if (m_listeners.empty()) renderTwin()->AddObserver(this);
    const Listener listener{observer, handle};
    // The same pair is kept once, so one removal undoes repeated additions. The same observer with
    // another handle is an entry of its own and is told separately.
    if (std::ranges::find(m_listeners, listener) == m_listeners.end()) m_listeners.push_back(listener);
    return true;
}

bool PixelSource::RemoveDataObserver(ProjectEngine::IDataObserver* observer, IDataProvider* handle) {
    std::erase(m_listeners, Listener{observer, handle});
    if (m_listeners.empty() && renderTwin()) renderTwin()->RemoveObserver(this);
    return true;
}

void PixelSource::observeNewTwin() {
    // A replaced twin takes the old registration with it. With no listeners nothing is needed, as
    // the next AddDataObserver attaches the node.
    if (!m_listeners.empty() && renderTwin()) renderTwin()->AddObserver(this);
}

void PixelSource::OnDataReady(PAE::IDataProvider*) {
    // An observer may remove itself or others. Nobody is passed over for that, and nobody hears after he has left.
    for (const Listener& listener : std::vector(m_listeners))
        if (std::ranges::find(m_listeners, listener) != m_listeners.end())
            listener.observer->OnDataReady(listener.handle);
}

}  // namespace ProjectEngine
