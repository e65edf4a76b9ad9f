#pragma once

#include "document/content/content.h"

namespace ProjectEngine {

// What is stored of every layer.
struct LayerValues {
    USERIMAGE_STYLE style = kFitOut;
    bool flipHorizontal = false;
    bool flipVertical = false;
    bool canChangeOpacity = true;
    uint8_t opacity = 255;
    bool useExifOrientation = false;
    bool userImage = false;
    bool notLocalized = false;  // read, and never written
};

// The content of an object: a photo, a text, a gradient or tiles. What a kind does not have answers false or nothing.
class CPELayer : public CPEContent {
public:
    static constexpr ZoomLevels kZoomLevels{16.0, 0.0001};

    CPELayer* clone() const override = 0;
    LayerValues& layerValues() { return m_values; }
    const LayerValues& layerValues() const { return m_values; }
    PAE::ILayer* renderTwin() const override = 0;
    // Also follows the mask of its new object.
    void SetParent(CPEObject* object) override;

    // --- What the object and the project report

    virtual void MaskUpdated() {}
    virtual void PRJFilterUpdated() {}
    virtual void FontUpdated(int32_t /*id*/, const tagPEFont& /*before*/, const tagPEFont& /*after*/) {}

    // --- Source and appearance

    // The layer owns the stream, and answers the previous one. When it refuses, the answer is null too.
    MStreamHandle SetStream(MStreamHandle stream);
    MStreamHandle GetStream() const { return m_stream; }
    bool SetOpacity(uint8_t opacity);
    bool SetCanChgOpacity(bool on) { return setUnlessLocked(m_values.canChangeOpacity, on); }
    bool IsUserImage() const { return m_values.userImage; }
    void SetUserImage(bool on) { m_values.userImage = on; }
    // No kind knows a reason to be kept from the user.
    bool ValidUI() const { return true; }
    bool IsFitIn() const { return m_values.style == kFitIn; }
    bool IsFitOut() const { return m_values.style == kFitOut; }
    bool IsLimited() const { return imageLimit(); }

    // --- Photos

    virtual bool FitIn() { return false; }
    virtual bool FitOut() { return false; }
    virtual bool FlipHorizontal() { return false; }
    virtual bool FlipVertical() { return false; }
    virtual bool FlipClear() { return false; }
    virtual bool UseExifOrientation() const { return false; }
    virtual bool SetExifOrientation(bool) { return false; }
    virtual bool AutoRotate() const { return false; }
    virtual bool SetAutoRotate(bool) { return false; }
    virtual void SetLimit(bool) {}
    virtual FILTER_TYPE GetFilter() const { return kNoFilter; }
    virtual void SetFilter(FILTER_TYPE) {}
    virtual bool SetDesignedUserImageOrigSize(int32_t /*width*/, int32_t /*height*/) { return false; }
    virtual Result GetFastZoomedOriginalDataSizePreferred(int32_t*, int32_t*) { return kUnsupported; }
    virtual Result GetZoomedOriginalDataStart(int32_t, int32_t, MBITMAP*, bool) { return kUnsupported; }
    virtual Result GetZoomedOriginalDataDoStep() { return kUnsupported; }
    virtual void AdjustLayoutBasedonFD(const __tag_rect* /*faces*/, int32_t /*count*/) {}
    virtual Result AdjustLayoutBasedonFacesDoStep() { return kFinished; }
    // Neither changes the layer or its object, so they need no copy.
    virtual bool CreateHeroImage(const tagHeroImageInfo&) { return false; }
    virtual bool ExportUserImage(const tagUserImageInfo&) { return false; }

    // --- Placement and bounds

    bool SetInfo(tagTransInfo* info) override;
    bool GetInfoToContext(tagTransInfo* info) override;
    // All zeros for a layer that shows nothing.
    bool GetDspBounds(__tag_rect* bounds);
    bool GetDspBoundsNoLimitation(__tag_rect* bounds);
    // Of the kinds that show a file.
    bool GetLayerDBounds(tagDRECT* bounds);
    std::optional<tagDRECT> GetLayerDBoundsBySize(const tagPELayoutInfo& at);
    bool IsContainPt(tagPOINT point);

protected:
    explicit CPELayer(CPEContext* context) : CPEContent(context, kZoomLevels) {}
    CPELayer(const CPELayer& other);
    ~CPELayer() override;

    void updateTwin() override;
    void TransformUpdated() override;
    void PostSetFSRef() final;
    bool hasStream() const final { return m_stream != nullptr; }
    // The twin shows the layer's stream from now on, or nothing.
    virtual void UpdatePAEStream() { UpdatePAEFile(); }
    // Another file or stream.
    virtual void sourceChanged() {}
    virtual bool imageLimit() const { return false; }
    // Whether it takes room on the page although there is nothing to draw.
    virtual bool standsInForAPicture() const { return false; }

    // From now on the layer keeps its own matrix. False, and no change, for none and for one that is not finite.
    virtual bool placeByHand(const std::optional<Matrix>& m);
    bool MoveByPri(tagPOINT offset) override { return placeByHand(movedBy(offset)); }
    bool CanZoomByPri(double factor) override;
    bool ZoomByPri(double factor) override;
    bool RotatePri(int32_t degrees) override;

private:
    bool takesRoom();
    // Of the mask, or else of the layer itself. In the object's space.
    tagDPOINT frameCenter();

    LayerValues m_values;
    MStreamHandle m_stream = nullptr;
};

}  // namespace ProjectEngine
