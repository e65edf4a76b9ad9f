#pragma once

#include <vector>

#include "document/interfaces.h"
#include "document/node/twin.h"

namespace ProjectEngine {

// The side of an element, a layer or a mask that serves pixels: requests go to the twin, and its reports to the
// observers of the node's handles. The renderer's 0 is our true; steps keep their codes.
class PixelSource : public PAE::IDataObserver {
public:
    // Null for a node that has none: such a node serves nothing.
    virtual PAE::IRenderObj* renderTwin() const = 0;
    // Computes every placement of this node and below it that was left for later, and hands it to the twins.
    // Cheap when nothing has changed.
    virtual void PrepareRequestData() = 0;
    // Looks whether the photos of this node and below it are still the same files.
    virtual void followFiles() {}

    int32_t IsDataReady(const _tagPE_DATA_REGION* region, PEDataQuality quality, uint32_t colorId);
    bool RequestData(const _tagPE_DATA_REGION* region, PEDataRequestMode mode, uint32_t colorId);
    virtual bool CancelRequestData();
    Result PrepareDataDoStep();
    bool GetData(const _tagPE_DATA_REGION* region, MBITMAP* bitmap, PEDataQuality quality);

    // The observer is told with that handle.
    bool AddDataObserver(ProjectEngine::IDataObserver* observer, IDataProvider* handle);
    bool RemoveDataObserver(ProjectEngine::IDataObserver* observer, IDataProvider* handle);

protected:
    PixelSource() = default;
    // Observers stay with the original.
    PixelSource(const PixelSource&) {}
    ~PixelSource() = default;

    // From the caller's display pixels to the twin's.
    virtual __tag_rect regionInTwin(const __tag_rect& region) const { return region; }
    // For a node that has replaced its twin: the observers follow.
    void observeNewTwin();

    void OnDataReady(PAE::IDataProvider* provider) override;
    void OnDataUpdated(PAE::IDataProvider*, const __tag_rect*) override {}

private:
    struct Listener {
        ProjectEngine::IDataObserver* observer;
        IDataProvider* handle;
        friend bool operator==(const Listener&, const Listener&) = default;
    };

    std::vector<Listener> m_listeners;
};

}  // namespace ProjectEngine
