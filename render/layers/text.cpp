/*
 * Measures and draws text through the text engine. setUpRenderer creates the renderer on first use
 * and passes it the style on each call, and both measuring and drawing need it to have run. For a
 * request, plan sets up, measures and fixes the transform, and a single step then renders into the
 * request's colours and coverage.
 */
#include "render/layers/text.h"

namespace DozezUveraEngine {
namespace {

constexpr int32_t kSpareRight = 5, kSpareBelow = 2;  // pixels

int32_t forTextEngine(ITextLayer::TextAlignment alignment) {
    // Whatever is neither left nor right is centred.
    return alignment == ITextLayer::kAlignLeft    ? TextEngine::kAlignLeft
           : alignment == ITextLayer::kAlignRight ? TextEngine::kAlignRight
                                                  : TextEngine::kAlignCenter;
}

// The engine takes the matrix column by column, so m10 comes before m01, and the shift comes last.
TextEngine::Transform forTextEngine(const _tagMATRIX& m) { return {m.m00, m.m10, m.m01, m.m11, m.tx, m.ty}; }

}  // namespace

CTextLayer::~CTextLayer() {
    if (m_renderer) m_factory->DestroyRenderer(m_renderer);
}

__tag_rect CTextLayer::freeBox(Extent extent) {
    const __tag_rect box = CLayer::freeBox(extent);
    // A box of 100 by 20 becomes 105 by 22; left and top stay, so the text does not move.
    return {box.left, box.top, box.right + kSpareRight, box.bottom + kSpareBelow};
}

Result CTextLayer::changeText(std::optional<std::string>& stored, const char* text) {
    // Null is refused, but an empty string is stored and counts as a text.
    return text ? change(stored, std::optional<std::string>(text)) : kBadArgument;
}

Result CTextLayer::setUpRenderer() {
    if (!m_renderer) {
        m_factory = context().GetITextRendererFactory();
        if (!m_factory) return kNotReady;
        ZEL_TRY(m_factory->CreateRenderer(&m_renderer));
    }
    ZEL_TRY(m_renderer->SetText(m_style.text ? m_style.text->c_str() : ""));
    ZEL_TRY(m_renderer->SetFontSize(m_style.fontSize));
    ZEL_TRY(m_renderer->SetSmallestFontSize(m_style.smallestFontSize, m_style.lastResortFontSize));
    ZEL_TRY(m_renderer->SetFontColor(m_style.color));
    // Skipping an unset face leaves no old one behind, since a face once set can be replaced but
    // not removed.
    if (m_style.face) ZEL_TRY(m_renderer->SetFontFace(m_style.face->c_str()));
    ZEL_TRY(m_renderer->SetItalic((m_style.fontStyle & kItalic) != 0));
    ZEL_TRY(m_renderer->SetUnderline((m_style.fontStyle & kUnderline) != 0));
    ZEL_TRY(m_renderer->SetBold((m_style.fontStyle & kBold) != 0));
    // The renderer is reused, so a shadow that was switched off has to be overwritten with zeros.
    const TextShadow shadow = m_style.hasShadow ? m_style.shadow : TextShadow{};
    return m_renderer->SetShadow(shadow.blur, shadow.offsetX, shadow.offsetY, shadow.color);
}

Result CTextLayer::measure(double* width, double* height) {
    // Wrapping needs one of the two switches and both sizes, which start at 0; otherwise the text
    // is measured freely.
    const bool isBoxed = (m_style.boundsText || m_style.autoWrap) && m_style.wrapWidth > 0 && m_style.limitedHeight > 0;
    return isBoxed ? m_renderer->MeasureInBox(m_style.wrapWidth, m_style.limitedHeight, width, height)
                   : m_renderer->Measure(width, height);
}

Result CTextLayer::GetTextExtent(double* width, double* height) {
    const Result setUp = setUpRenderer();
    // If a setter fails but a renderer exists, the text is measured all the same.
    return m_renderer ? measure(width, height) : setUp;
}

Result CTextLayer::TextPixels::plan() {
    double width, height;
    ZEL_TRY(m_layer.setUpRenderer());
    ZEL_TRY(m_layer.measure(&width, &height));
    // The rectangle is rounded up, 100.2 to 101, so that no text is cut off, while the transform
    // below keeps the exact size.
    m_textRect = {0, 0, CUtil::DoubleToMLongCeil(width), CUtil::DoubleToMLongCeil(height)};
    if (isEmpty(m_textRect)) return kFinished;
    const TextEngine::Transform transform = forTextEngine(m_layer.outline().stretching(width, height));
    return m_layer.m_renderer->SetTransform(&transform);
}

Result CTextLayer::TextPixels::make(DataQuality, Pixels& pixels) {
    ZEL_TRY(allocate(pixels));
    MBITMAP image = pixels.colors.bitmap(), mask = pixels.coverage.bitmap();
    TextEngine::ITextRenderer& renderer = *m_layer.m_renderer;
    const int32_t alignment = forTextEngine(m_layer.m_style.alignment);
    ZEL_TRY(pixels.coverage ? renderer.RenderWithMask(&image, &mask, &clip(), &m_textRect, alignment)
                            : renderer.Render(&image, &clip(), &m_textRect, alignment));
    // Both qualities are drawn alike, so a fast pass can stand for the high one and the text is
    // not rendered twice.
    pixels.isFullQuality = true;
    return kFinished;
}

}  // namespace DozezUveraEngine
