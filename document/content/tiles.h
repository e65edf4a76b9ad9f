#pragma once

// A picture repeated over a frame, as a layer or as a mask. Neither can be placed: the frame lies upright around the
// object's origin.

#include "document/content/layer.h"
#include "document/content/mask.h"

namespace ProjectEngine {

// What is stored of tiles.
struct TileValues {
    PE_LAYER_STYLE style = kTileBoth;
    __tag_size frameSize{};
    CPELNFSize frameSizes;
};

// Neither the style nor the picture changes the placement. Nothing for a frame without an area.
inline std::optional<Matrix> CalcFrameSizeTrans(__tag_size frame) {
    return hasArea(frame) ? std::optional(scaling(frame.cx, frame.cy)) : std::nullopt;
}

// Tiles as a plain value.
struct CPETileImage {
    CPEBuffer* source = nullptr;  // not owned
    __tag_size frameSize{};
    PE_LAYER_STYLE style = kTileBoth;

    bool IsValid() const { return source && source->IsValidBuf(); }
    __tag_size CalcFrameSize() const { return frameSize; }
    std::optional<Matrix> CalculateTransform() const { return CalcFrameSizeTrans(frameSize); }
};

template <class Base, class Interface>
class Tiles : public Base {
public:
    TileValues& tileValues() { return m_values; }
    const TileValues& tileValues() const { return m_values; }
    void ZUIParseEnd() override;
    Interface* renderTwin() const override { return m_twin.get(); }

    bool UseFile() const override { return true; }
    bool GetOriginSize(__tag_size* size) override;
    bool GetFrameSize(__tag_size* size) override;
    bool SetFrameSize(const __tag_size* size) override;
    PE_LAYER_STYLE tileStyle() const override { return m_values.style; }
    bool setTileStyle(PE_LAYER_STYLE style) override;

    bool SetInfo(tagTransInfo*) override { return false; }
    bool BeSupportMRR() const override { return false; }
    bool BeSupportSkew() const override { return false; }
    void InsertDesignSize(const tagPELayoutInfo& at) override { m_values.frameSizes.insert(at, m_values.frameSize); }
    void RemoveDesignSize(const tagPELayoutInfo& at) override { m_values.frameSizes.remove(at); }
    void SetLayoutSize(const tagPELayoutInfo& at) override { takeFrame(m_values.frameSizes.valueFor(at)); }
    void InsertLytInfo() override;
    void keepPresentLayout() override { m_values.frameSizes.correct(this->GetLayoutInfo(), m_values.frameSize); }

protected:
    explicit Tiles(CPEContext* context);
    Tiles(const Tiles& other);

    // The frame of another node, which goes before the own one.
    virtual std::optional<__tag_size> givenFrame() { return std::nullopt; }
    // Without either, the frame stays.
    void takeFrame(std::optional<__tag_size> own);

private:
    void updateTwin() override;
    void UpdatePAEFile() override;
    std::optional<Matrix> PrepareTransBySizePri(const tagPELayoutInfo& at) override;

    TileValues m_values;
    Twin<Interface> m_twin;
};

// It fills the frame of its object's mask, where that has one.
class CPETileLayer final : public Tiles<CPELayer, PAE::ITileImageLayer> {
public:
    explicit CPETileLayer(CPEContext* context) : Tiles(context) {}

    PEType GetPEType() const override { return kTypeTileLayer; }
    CPETileLayer* clone() const override { return new CPETileLayer(*this); }
    void MaskUpdated() override { takeFrame(std::nullopt); }

private:
    CPETileLayer(const CPETileLayer&) = default;

    std::optional<__tag_size> givenFrame() override;
};

class CPETileMask final : public Tiles<CPEMaskLF, PAE::ITileImageMask> {
public:
    explicit CPETileMask(CPEContext* context) : Tiles(context) { fileValues().pathType = kPathAbsolute; }

    PEType GetPEType() const override { return kTypeTileMask; }
    CPETileMask* clone() const override { return new CPETileMask(*this); }

private:
    CPETileMask(const CPETileMask&) = default;
};

extern template class Tiles<CPELayer, PAE::ITileImageLayer>;
extern template class Tiles<CPEMaskLF, PAE::ITileImageMask>;

}  // namespace ProjectEngine
