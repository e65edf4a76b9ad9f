/*
 * Puts the layer node behind its interface, on top of what ContentHandle gives layers and masks
 * alike. Most methods pass their arguments straight to the node and return its answer. The handle
 * keeps no state of its own, so work done in steps, such as zooming and fitting to faces, has its
 * progress elsewhere than here.
 */
#include "document/content/layer.h"
#include "document/handles/handle.h"

namespace ProjectEngine {
namespace {

class CPEILayer final : public ContentHandle<ILayer, CPELayer> {
public:
    using ContentHandle::ContentHandle;

    // Counts on this same layer node, so the text handle keeps the layer alive until the caller
    // releases it.
    IText* RetainIText() override { return textHandleOf(&node()); }
    // A null stream is turned away here with a null answer, so it cannot be used to take away the
    // stream the layer has.
    MStreamHandle SetStream(MStreamHandle stream) override { return stream ? node().SetStream(stream) : nullptr; }
    MStreamHandle GetStream() override { return node().GetStream(); }

    bool FlipHorizontal() override { return node().FlipHorizontal(); }
    bool FlipVertical() override { return node().FlipVertical(); }
    bool FlipClear() override { return node().FlipClear(); }

    bool GetDspBoundsNoLimitation(__tag_rect* bounds) override { return node().GetDspBoundsNoLimitation(bounds); }
    bool GetDRect(tagDRECT* bounds) override { return node().GetLayerDBounds(bounds); }
    bool IsLimited() override { return node().IsLimited(); }
    void SetLimit(bool on) override { node().SetLimit(on); }

    uint8_t GetOpacity() override { return node().layerValues().opacity; }
    bool SetOpacity(uint8_t opacity) override { return node().SetOpacity(opacity); }
    // Only reports the flag: SetOpacity above calls the node without looking at it here.
    bool CanChgOpacity() override { return node().layerValues().canChangeOpacity; }
    bool SetCanChgOpacity(bool on) override { return node().SetCanChgOpacity(on); }
    bool ValidUI() override { return node().ValidUI(); }

    bool FitIn() override { return node().FitIn(); }
    bool IsFitIn() override { return node().IsFitIn(); }
    bool FitOut() override { return node().FitOut(); }
    bool IsFitOut() override { return node().IsFitOut(); }
    bool AutoRotate() override { return node().AutoRotate(); }
    bool SetAutoRotate(bool on) override { return node().SetAutoRotate(on); }
    PE_LAYER_STYLE GetLayerStyle() override { return node().tileStyle(); }
    bool SetLayerStyle(PE_LAYER_STYLE style) override { return node().setTileStyle(style); }
    bool UseExifOrientation() override { return node().UseExifOrientation(); }
    bool SetExifOrientation(bool on) override { return node().SetExifOrientation(on); }
    FILTER_TYPE GetFilter() override { return node().GetFilter(); }
    void SetFilter(FILTER_TYPE filter) override { node().SetFilter(filter); }

    Result GetFastZoomedOriginalDataSizePreferred(int32_t* width, int32_t* height) override {
        return node().GetFastZoomedOriginalDataSizePreferred(width, height);
    }
    // Takes the size, the bitmap and the mode for the whole job; the step below has no arguments
    // and so depends on this call having come first.
    Result GetZoomedOriginalDataStart(int32_t width, int32_t height, MBITMAP* bitmap, bool fast) override {
        return node().GetZoomedOriginalDataStart(width, height, bitmap, fast);
    }
    Result GetZoomedOriginalDataDoStep() override { return node().GetZoomedOriginalDataDoStep(); }

    // Hands over the faces before the steps that use them. It returns nothing, so the Result of a
    // step is the first answer the caller gets.
    void AdjustLayoutBasedonFD(const __tag_rect* faces, int32_t count) override {
        node().AdjustLayoutBasedonFD(faces, count);
    }
    Result AdjustLayoutBasedonFacesDoStep() override { return node().AdjustLayoutBasedonFacesDoStep(); }
    bool SetUserImage(bool on) override {
        // No result is taken from the node, so the interface's bool is true in every case.
        node().SetUserImage(on);
        return true;
    }
    bool IsUserImage() override { return node().IsUserImage(); }
    bool SetDesignedUserImageOrigSize(int32_t width, int32_t height) override {
        return node().SetDesignedUserImageOrigSize(width, height);
    }
};

}  // namespace

// The main slot of a layer must hold only this class, since TryCreateInter casts what it finds
// there unchecked.
ILayer* handleOf(CPELayer* layer) { return CPEInterMan::TryCreateInter<CPEILayer>(HandleSlot::kMain, layer); }
CPELayer* nodeOf(ILayer* layer) { return CPEInterMan::FindNode<CPEILayer>(layer); }

}  // namespace ProjectEngine
