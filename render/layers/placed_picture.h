#pragma once

#include "render/layers/prepared_pixels.h"
#include "render/sources/file_source.h"

namespace DozezUveraEngine {

// What photos and tiles share: a source, decoding in steps, and placing what was decoded under the owner's matrix.
class CManagedFileDataProvider : public PreparedPixels {
public:
    Result SetFilePath(const char* path);
    Result SetStream(MStreamHandle stream, bool owned);
    FileSource& source() { return m_source; }
    const FileSource& source() const { return m_source; }
    void Release() override;

protected:
    CManagedFileDataProvider(CRenderObj& owner, Kind kind);
    // A copy tells no observers: they learn from its steps and from IsReady.
    CManagedFileDataProvider(const CManagedFileDataProvider& other, CRenderObj& owner);

    // Pixels from (0, 0) to an extent, stretched over the owner.
    struct Placement {
        _tagMATRIX toContext = {};
        __tag_rect region = {};  // of them, what the clip needs; empty when it shows none
    };
    // 5 for a matrix without an inverse, 3 for one that squeezes far more pixels into the clip than it has.
    Result findPlacement(double extentX, double extentY, Placement& placement) const;

    // One step of a read: 0 while steps remain, then kFinished.
    Result decode(const Read& read, DataQuality quality, bool* isFullQuality);
    // The one resampling. Nothing is left of `from` beyond the owner's outline.
    Result place(const Patch& from, const _tagMATRIX& toContext, Sampling sampling, Pixels& pixels) const;
    void dropWork() override;

private:
    Result placeTransparent(const Patch& from, const _tagMATRIX& toContext, Sampling sampling, Pixels& pixels) const;
    Result cutToOutline(const Patch& coverage) const;

    FileSource m_source;
    SteppedRead m_read;
};

}  // namespace DozezUveraEngine
