#pragma once

#include "render/layers/placed_picture.h"
#include "render/pixels/squeeze.h"

namespace DozezUveraEngine {

// One picture stretched over its owner, a photo layer or a file mask. It is resampled once: only the region that is
// shown is decoded, at the smallest halving of the picture that is no smaller than shown, and placed from there.
class CFileDataProvider final : public CManagedFileDataProvider {
public:
    CFileDataProvider(CRenderObj& owner, Kind kind) : CManagedFileDataProvider(owner, kind) {}
    CFileDataProvider(const CFileDataProvider& other, CRenderObj& owner) : CManagedFileDataProvider(other, owner) {}

private:
    Result plan() override;
    Result make(DataQuality quality, Pixels& pixels) override;
    void dropWork() override;

    Result chooseZoom(__tag_size own);
    Result drawUnderMatrix(DataQuality quality, Pixels& pixels);
    Result decodeRegion(DataQuality quality, Pixels& pixels);
    // Where the clip lies in the zoomed picture, if it is only moved by whole pixels.
    std::optional<__tag_rect> clipInPicture() const;

    __tag_size m_zoomed = {};
    Squeeze m_squeeze;
    Placement m_placement;
    OwnedPatch m_decoded;
    bool m_isDecoded = false;
};

}  // namespace DozezUveraEngine
