/*
 * Gives a text layer its IText handle, next to the ILayer one. Single values are read from the
 * stored TextValues; the text, the font and all changes go to the node, which may refuse a change.
 */
#include "document/content/text_layer.h"
#include "document/handles/handle.h"

namespace ProjectEngine {
namespace {

class CPEIText final : public PixelHandle<IText, CPETextLayer> {
public:
    using PixelHandle::PixelHandle;

    int32_t GetText(char16_t* buffer, int32_t units) override { return node().GetText(buffer, units); }
    bool SetText(const char16_t* text) override { return node().SetText(text); }
    bool SetPlaceholderText(const char16_t* sample) override { return node().SetPlaceholderText(sample); }

    uint32_t GetColor() override { return values().color; }
    bool SetColor(uint32_t color) override { return node().SetColor(color); }
    bool GetFont(tagPEFont* font) override { return node().GetFont(font); }
    bool SetFont(const tagPEFont* font) override { return node().SetPEFont(font); }

    bool BAutoWrap() override { return values().autoWrap; }
    bool UseAutoWrap(bool on) override { return node().UseAutoWrap(on); }
    bool BBoundsText() override { return values().boundsText; }
    bool UseBoundsText(bool on) override { return node().UseBoundsText(on); }
    int32_t GetWrapWidth() override { return values().wrapWidth; }
    bool SetWrapWidth(int32_t width) override { return node().SetWrapWidth(width); }
    int32_t GetLimitHeight() override { return values().limitHeight; }
    bool SetLimitHeight(int32_t height) override { return node().SetLimitHeight(height); }

private:
    // Const, unlike the same accessor of pages and projects: a change has to go through the node,
    // where a lock can refuse it.
    const TextValues& values() const { return node().textValues(); }
};

}  // namespace

IText* textHandleOf(CPELayer* layer) {
    // The cast gives null for a layer that is no text, which is how a photo's RetainIText comes to
    // answer null. The separate slot keeps this handle apart from the layer's own.
    return CPEInterMan::TryCreateInter<CPEIText>(HandleSlot::kText, dynamic_cast<CPETextLayer*>(layer));
}

}  // namespace ProjectEngine
