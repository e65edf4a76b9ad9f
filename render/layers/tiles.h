#pragma once

#include "render/layers/layer.h"
#include "render/layers/placed_picture.h"
#include "render/masks/mask.h"

namespace DozezUveraEngine {

// A picture repeated over a frame, which is stretched over the owner. Where the owner is shown smaller than the frame,
// both shrink before the tiles are laid; larger, they are enlarged afterwards.
class CTileDataProvider final : public CManagedFileDataProvider {
public:
    CTileDataProvider(CRenderObj& owner, Kind kind) : CManagedFileDataProvider(owner, kind) {}
    CTileDataProvider(const CTileDataProvider& other, CRenderObj& owner)
        : CManagedFileDataProvider(other, owner), m_style(other.m_style), m_frame(other.m_frame) {}

    Result SetTileStyle(TileStyle style);
    Result SetFrameSize(int32_t width, int32_t height);
    // 5 until there is a frame.
    Result RequestData(const PixelRequest& request) override;

private:
    Result plan() override;
    Result make(DataQuality quality, Pixels& pixels) override;
    void dropWork() override;
    Result decodeTile(DataQuality quality);
    Result layTiles();

    TileStyle m_style = kTileBothWays;
    __tag_size m_frame = {};

    __tag_size m_scaledFrame = {}, m_scaledTile = {};
    Placement m_placement;
    OwnedPatch m_tile, m_tiled;
    bool m_isDecoded = false;
};

// What the tiled layer and the tiled mask have alike.
template <class Base, class Interface, PreparedPixels::Kind Kind>
class Tiled : public Base, public virtual Interface {
public:
    explicit Tiled(CGlobalContext& context) : Base(context), m_pixels(*this, Kind) {}
    Tiled(const Tiled& other) : Base(other), m_pixels(other.m_pixels, *this) {}

    bool IsValid() final { return m_pixels.source().exists(); }
    Result SetFilePath(const char* path) final { return m_pixels.SetFilePath(path); }
    Result GetOriSize(int32_t* width, int32_t* height) final { return m_pixels.source().GetOrigSize(width, height); }
    Result SetTileStyle(TileStyle style) final { return m_pixels.SetTileStyle(style); }
    Result SetFrameSize(int32_t width, int32_t height) final { return m_pixels.SetFrameSize(width, height); }

private:
    PixelProvider& provider() final { return m_pixels; }
    CTileDataProvider m_pixels;
};

class CTileImagelayer final : public Tiled<CLayer, ITileImageLayer, PreparedPixels::Kind::kLayer> {
public:
    using Tiled::Tiled;
    LayerType GetLayerType() override { return kTiledLayer; }
};

class CTileImageMask final : public Tiled<CMask, ITileImageMask, PreparedPixels::Kind::kMask> {
public:
    using Tiled::Tiled;
    MaskType GetMaskType() override { return kTiledMask; }
    // The border is not drawn.
    Result SetBorder(double border) override {
        OnObjOutputChanged(true, false);
        return CMask::SetBorder(border);
    }
};

}  // namespace DozezUveraEngine
