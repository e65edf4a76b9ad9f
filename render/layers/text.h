/*
 * A text layer made of plain style values and a provider that turns them into pixels on request.
 * The setters check their arguments and pass the values to change() without calling the text
 * engine, which gets the style only when the text is measured or planned. The renderer is created
 * at that point, belongs to one layer and is kept until the layer is destroyed.
 */
#pragma once

#include <optional>
#include <string>

#include "render/layers/layer.h"
#include "render/layers/prepared_pixels.h"
#include "textengine/textengine.h"

namespace DozezUveraEngine {

// The text engine draws straight into context pixels, so the fast data are the final ones.
class CTextLayer final : public CLayer, public virtual ITextLayer {
public:
    explicit CTextLayer(CGlobalContext& context) : CLayer(context) {}
    // Only the style is copied. A shared renderer would be destroyed twice, so the copy creates
    // its own when it first needs one.
    CTextLayer(const CTextLayer& other) : CLayer(other), m_style(other.m_style) {}
    ~CTextLayer() override;

    LayerType GetLayerType() override { return kTextLayer; }
    // An empty string makes the layer valid too; only a text that was never set does not.
    bool IsValid() override { return m_style.text.has_value(); }
    __tag_rect freeBox(Extent extent = Extent::kWithShadow) override;

    Result SetText(const char* utf8) override { return changeText(m_style.text, utf8); }
    Result EnableAutoWrap(bool enable) override { return change(m_style.autoWrap, enable); }
    bool IsAutoWrapEnabled() override { return m_style.autoWrap; }
    Result SetAutoWrapWidth(int32_t width) override { return changeSize(m_style.wrapWidth, width); }
    Result SetAlignment(TextAlignment alignment) override { return change(m_style.alignment, alignment); }
    Result SetFontColor(uint32_t color) override { return change(m_style.color, color); }
    Result SetFontFace(const char* face) override { return changeText(m_style.face, face); }
    Result SetFontStyle(uint32_t style) override { return change(m_style.fontStyle, style); }
    Result SetFontSize(int32_t size) override { return changeSize(m_style.fontSize, size); }
    Result SetSmallestFontSize(int32_t size, int32_t lastResort) override {
        // Both sizes are checked before either is stored, so a bad pair changes nothing. Unlike
        // the other sizes, these may be 0.
        if (size < 0 || lastResort < 0) return kBadArgument;
        ZEL_TRY(change(m_style.smallestFontSize, size));
        return change(m_style.lastResortFontSize, lastResort);
    }
    Result SetBgColor(uint32_t color) override { return change(m_style.background, color); }
    Result SetShadowTextParam(double blur, double offsetX, double offsetY, uint32_t color) override {
        // Kept even while the shadow is off; it reaches the renderer once hasShadow is set.
        return change(m_style.shadow, {blur, offsetX, offsetY, color});
    }
    Result SetGradientTextParam(const GRADIENT_PARAM* gradient) override {
        return gradient ? change(m_style.gradient, *gradient) : kBadArgument;
    }
    // For measuring, this switch has the same effect as automatic wrapping: either one, with a
    // wrap width and a limited height, measures the text in a box.
    Result EnableBoundsText(bool enable) override { return change(m_style.boundsText, enable); }
    bool IsBoundsTextEnabled() override { return m_style.boundsText; }
    Result SetLimitedHeight(int32_t height) override { return changeSize(m_style.limitedHeight, height); }
    Result GetTextExtent(double* width, double* height) override;

    // No interface leads to these. Only the shadow is ever drawn.
    Result EnableVerticalLayout(bool enable) { return change(m_style.vertical, enable); }
    bool IsVerticalLayoutEnabled() const { return m_style.vertical; }
    Result EnableShadowText(bool enable) { return change(m_style.hasShadow, enable); }
    bool IsShadowTextEnabled() const { return m_style.hasShadow; }
    Result EnableGradientText(bool enable) { return change(m_style.hasGradient, enable); }
    bool IsGradientTextEnabled() const { return m_style.hasGradient; }

private:
    struct TextShadow {
        double blur = 0, offsetX = 0, offsetY = 0;
        uint32_t color = 0;
        friend bool operator==(const TextShadow&, const TextShadow&) = default;
    };

    // All that a copied layer takes over beyond its base, so a setting added here is copied
    // without further code.
    struct Style {
        std::optional<std::string> text, face;
        int32_t fontSize = 36, smallestFontSize = 0, lastResortFontSize = 0;
        uint32_t fontStyle = 0, color = 0xFFFFFF, background = 0;
        TextAlignment alignment = kAlignCenter;
        bool autoWrap = false, boundsText = false, vertical = false, hasShadow = false, hasGradient = false;
        // 0 means not set. The setters refuse anything below 1, so a box once given is left by
        // turning off the switches, not by setting 0 again.
        int32_t wrapWidth = 0, limitedHeight = 0;
        TextShadow shadow;
        GRADIENT_PARAM gradient = {};
    };

    // Nested so that it can reach the layer's renderer, style and private methods. Reports are on
    // for each text layer, copies included, whereas a copied photo does not report.
    class TextPixels final : public PreparedPixels {
    public:
        explicit TextPixels(CTextLayer& layer) : PreparedPixels(layer, Kind::kLayer, true), m_layer(layer) {}

    private:
        Result plan() override;
        Result make(DataQuality quality, Pixels& pixels) override;
        CTextLayer& m_layer;
        // Written by plan and read by make, in the text's own coordinates from (0, 0); the
        // transform set on the renderer takes it to the context.
        __tag_rect m_textRect = {};
    };

    PixelProvider& provider() override { return m_pixels; }
    Result changeText(std::optional<std::string>& stored, const char* text);
    // Refuses 0 and below before the stored value is touched.
    Result changeSize(int32_t& stored, int32_t size) { return size < 1 ? kBadArgument : change(stored, size); }
    Result setUpRenderer();
    Result measure(double* width, double* height);

    Style m_style;
    TextEngine::ITextRendererFactory* m_factory = nullptr;  // that made the renderer
    // Null until the first measuring or planning, then reused; its settings are those of the last
    // setUpRenderer, not necessarily of the present style.
    TextEngine::ITextRenderer* m_renderer = nullptr;
    // Bound to this layer by both constructors, so the pixels of a copy refer to the copy and not
    // to the layer it came from.
    TextPixels m_pixels{*this};
};

}  // namespace DozezUveraEngine
