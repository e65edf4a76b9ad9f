#pragma once

#include "render/leaf.h"

namespace DozezUveraEngine {

// Colours and their coverage over the part of a request that lies in the owner's box. This is the protocol of photos,
// tiles and text: what is there already, when to report, how to read out. They only say how the pixels are made.
//
// A request for 32 bits is kept as 24 bits and a coverage, the form that containers draw from.
class PreparedPixels : public PixelProvider {
public:
    enum class Kind { kLayer, kMask };

    bool IsSupported(uint32_t colorId) const final;
    bool IsReady(const __tag_rect& region, DataQuality quality, uint32_t colorId) const final;
    Result RequestData(const PixelRequest& request) override;
    void CancelRequest() final;
    Result PrepareDoStep() final;
    Result Get(const Patch& target, DataQuality quality) const final;
    Prepared prepared() const final { return {m_ready.colors, m_ready.coverage}; }
    void OnOutputChanged() final;
    void Release() override { OnOutputChanged(); }

protected:
    struct Pixels {
        OwnedPatch colors, coverage;
        bool isFullQuality = false;
    };

    PreparedPixels(CRenderObj& owner, Kind kind, bool reports) : m_owner(owner), m_kind(kind), m_reports(reports) {}

    // Once for each request that has something to show. kFinished: it has nothing after all.
    virtual Result plan() = 0;
    // One step towards the pixels over the clip: 0 while steps remain, then kFinished.
    virtual Result make(DataQuality quality, Pixels& pixels) = 0;
    // Drops what is half made.
    virtual void dropWork() {}

    CRenderObj& owner() const { return m_owner; }
    bool isMask() const { return m_kind == Kind::kMask; }
    const __tag_rect& clip() const { return m_clip; }
    // Of the colours; a mask has none.
    uint32_t colorId() const { return m_request.colorId == kColorRgba32 ? kColorRgb24 : m_request.colorId; }
    bool needsCoverage() const { return needsCoverage(m_request); }
    // Where the picture ends. A side that the mask cuts lies beyond it: both would fade out over the same pixels, and
    // leave a line between photos that touch.
    const Outline& edge() const { return m_edge; }
    // What the request needs, all zeros.
    Result allocate(Pixels& pixels) const;

private:
    enum class Level { kNothing, kFast, kHigh };

    static bool needsCoverage(const PixelRequest& request) { return request.maskColorId || !is24Bit(request.colorId); }
    bool isWellFormed(const PixelRequest& request) const;
    bool serves(const PixelRequest& request) const;
    bool isComplete() const { return m_level >= (m_request.wantsHigh() ? Level::kHigh : Level::kFast); }
    bool isOpen() const { return m_request.colorId && !m_cancelled; }
    Outline presentEdge() const;
    Result makeNextLevel();
    void dropPixels();

    CRenderObj& m_owner;
    const Kind m_kind;
    const bool m_reports;

    PixelRequest m_request;
    __tag_rect m_clip = {};
    Outline m_edge;
    bool m_cancelled = false;
    bool m_reportedLast = false;
    Level m_level = Level::kNothing;
    Pixels m_ready, m_making;
};

}  // namespace DozezUveraEngine
