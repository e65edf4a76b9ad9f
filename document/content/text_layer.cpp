/*
 * Keeps the words, font, box and effects of a text and hands them to a render twin, which wraps,
 * shrinks and measures them. Setters store a value first and then call updateTwin, which passes on
 * the whole state; PrepareTransformPri asks the twin for the extent and makes the layer's matrix
 * from it. Box and font size also live in a list by design size, which recordLayout writes and
 * SetLayoutSize reads. Without a twin the values are still stored, and the extent counts as 0.
 */
#include "document/content/text_layer.h"

#include <cmath>

#include "document/node/object.h"
#include "document/node/page.h"
#include "document/util/fill_text.h"

namespace ProjectEngine {
namespace {

// From the middle of a box to the middle of what is aligned in it: 0 is its beginning, 1 its end, all else its middle.
double alignedIn(int32_t box, double extent, int32_t alignment) {
    // Without a box nothing is shifted. An extent of 200 in a box of 1000 gives -400 at the
    // beginning, which puts its near edge on -500, and 400 at the end.
    if (box <= 0) return 0;
    if (alignment == 0) return (extent - box) / 2;
    return alignment == 1 ? (box - extent) / 2 : 0;
}
// alignedIn compares bare numbers for both directions, so the two sets of constants have to agree
// on 0 and 1.
static_assert(tagPEFont::kLeft == 0 && tagPEFont::kRight == 1 && kVertAlignTop == 0 && kVertAlignBottom == 1);

void showFont(PAE::ITextLayer& twin, const tagPEFont& font, int32_t smallestSize) {
    using Twin = PAE::ITextLayer;
    constexpr int32_t kUsualSize = 36;
    // A height below 1 is drawn at 36. With no smallest size given, a height of 200 passes on 66
    // and 50 below.
    const int32_t size = font.height < 1 ? kUsualSize : font.height;
    twin.SetFontSize(size);
    // Burmese lines are so high that at a third of the size only one of them fits a usual title's box.
    if (smallestSize > 0)
        twin.SetSmallestFontSize(smallestSize, 0);
    else
        twin.SetSmallestFontSize(std::max(size / 3, 1), std::max(size / 4, 1));
    twin.SetFontFace(CQuvStringA(font.face));
    twin.SetFontStyle((font.bold ? Twin::kBold : 0) | (font.italic ? Twin::kItalic : 0));
    twin.SetAlignment(font.align == tagPEFont::kLeft    ? Twin::kAlignLeft
                      : font.align == tagPEFont::kRight ? Twin::kAlignRight
                                                        : Twin::kAlignCenter);
}

void showEffects(PAE::ITextLayer& twin, const TextValues& values) {
    // An effect that is off is sent with defaults, which replace the values of an earlier call.
    // Opacity fills the top byte: 0x80 with the colour 0x102030 makes 0x80102030.
    const tagShadowParam shadow = values.shadowOn ? values.shadow : tagShadowParam{.opacity = 0};
    twin.SetShadowTextParam(shadow.feather, shadow.x, shadow.y, (shadow.color & 0xFFFFFF) | shadow.opacity << 24);
    const tagGrandientParam g = values.gradientOn ? values.gradient : tagGrandientParam{};
    const PAE::ITextLayer::GRADIENT_PARAM gradient{
        {g.topColor, g.bottomColor, g.reserved[0], g.reserved[1], static_cast<uint32_t>(g.angle), g.extra}};
    twin.SetGradientTextParam(&gradient);
    twin.SetBgColor(values.backColor);
}

}  // namespace

// Fractions are cut towards low: halfway from 100 to 201 is 150, and from 201 to 100 it is 151.
// Without a fraction low is taken.
tagPELIText interpolate(const tagPELIText& low, const tagPELIText& high, const Between& between) {
    const auto mix = [t = between.fraction().value_or(0)](double from, double to) {
        return toI32(from + std::trunc((to - from) * t));
    };
    return {mix(low.wrapWidth, high.wrapWidth), mix(low.limitHeight, high.limitHeight),
            mix(low.minFontHeight, high.minFontHeight), mix(low.fontSize, high.fontSize)};
}

CPETextLayer::CPETextLayer(CPEContext* context) : CPELayer(context) {
    PAE::IPAContext* renderer = renderContext();
    if (renderer && renderer->GetITextRendererFactory()) m_twin = makeTwin(PAE::PA_TextLayerCreate, renderer);
}

CPETextLayer::CPETextLayer(const CPETextLayer& other)
    : CPELayer(other),
      m_values(other.m_values),
      m_font(other.m_font),
      m_sample(other.m_sample),
      m_twin(makeTwin(PAE::PA_TextLayerCopy, other.m_twin.get())) {}

// The font comes first, because its height fills the gaps in the list, from which the present
// design size then takes its layout.
void CPETextLayer::ZUIParseEnd() {
    ParsePrepareFont();
    if (m_font.height != 0)
        for (const ScalMode mode : kBothLists)
            for (auto& [size, layout] : m_values.layouts.list(mode)) {
                if (layout.fontSize == 0) layout.fontSize = m_font.height;
                if (layout.minFontHeight == 0) layout.minFontHeight = m_values.minFontHeight;
            }
    if (const tagPELayoutInfo now = GetLayoutInfo(); hasDesignSizes(now.mode))
        takeLayout(m_values.layouts.valueFor(now).value_or(layout()));
    if (m_values.text.IsEmpty()) m_values.text = kNoText;
    ClearTransform();
    CPELayer::ZUIParseEnd();
}

void CPETextLayer::updateTwin() {
    ResetTransform();
    CPELayer::updateTwin();
    if (!m_twin) return;
    // The twin keeps its old box and size where the new ones are below 1.
    const bool hasBox = m_values.wrapWidth > 0 && m_values.limitHeight > 0;
    m_twin->SetAutoWrapWidth(m_values.wrapWidth);
    m_twin->SetLimitedHeight(m_values.limitHeight);
    m_twin->SetText(CQuvStringA(m_values.text));
    m_twin->EnableBoundsText(m_values.boundsText && hasBox);
    m_twin->EnableAutoWrap(m_values.autoWrap && hasBox);
    m_twin->SetFontColor(m_values.color);
    showFont(*m_twin, m_font, m_values.minFontHeight);
    showEffects(*m_twin, m_values);
}

// --- The text

bool CPETextLayer::isPlaceholder() const { return owner() && owner()->BePlaceholder(); }

int32_t CPETextLayer::GetText(char16_t* buffer, int32_t units) const {
    if (isPlaceholder() || isEmpty()) return -1;
    // A buffer for one unit answers 0 and a smaller one -1, without being written to.
    if (buffer && units < 2) return std::max(units, 0) - 1;
    return fillText(m_values.text, buffer, units);
}

// Answers false without a twin, though the text is stored.
bool CPETextLayer::showText(const char16_t* text) {
    m_values.text = *text ? CQuvStringW(text) : CQuvStringW(kNoText);
    updateTwin();
    return m_twin != nullptr;
}

bool CPETextLayer::SetText(const char16_t* text) {
    if (IsLocked()) return false;
    // Words that equal the sample are the user's all the same.
    if (isEmpty() ? ViewOf(text).empty() : !isPlaceholder() && m_values.text == text) return true;
    // What stands in a placeholder is its sample, so it is kept before the words replace it.
    // Leading white space is cut, and a text of nothing else brings the sample back.
    if (isPlaceholder() && !isEmpty()) m_sample = m_values.text;
    const char16_t* typed = UtilStrOffsetToFirstNoneWhiteSpace(text);
    if (owner()) owner()->SetPlaceholder(!typed && !m_sample.IsEmpty());
    return showText(typed ? typed : m_sample.c_str());
}

bool CPETextLayer::SetPlaceholderText(const char16_t* sample) {
    const char16_t* start = UtilStrOffsetToFirstNoneWhiteSpace(sample);
    if (!start) return false;
    m_sample = start;
    // Where the user's own words stand, the sample is only kept for later.
    return !isPlaceholder() || m_values.text == m_sample || showText(m_sample);
}

// --- The box

void CPETextLayer::PrepareTransformPri() {
    double width = 0, height = 0;
    if (m_twin && m_twin->GetTextExtent(&width, &height) != kOk) width = height = 0;
    // An emptied text keeps room for a letter. Without a width it would have no place, and nobody could tap it again.
    if (width == 0) width = height;
    // A bounded text lies in a box around the origin; any other begins there.
    tagDPOINT center = m_values.boundsText ? tagDPOINT{} : tagDPOINT{width / 2, height / 2};
    if (m_values.boundsText || m_values.autoWrap) {
        // In a bounded box 2000 wide, a right-aligned text of 600 has its middle at 700 and its
        // right edge at 1000.
        center.x += alignedIn(m_values.wrapWidth, width, m_font.align);
        center.y += alignedIn(m_values.limitHeight, height, m_values.vertAlign);
    }
    UpdateTranform(scaling(width, height) * translation(center.x, center.y));
}

bool CPETextLayer::BoundsContainPt(tagPOINT point) const {
    if (!owner()) return false;
    double x = point.x, y = point.y;
    CalcOrigin(x, y, objectMatrix(true));
    // The box lies around the origin, edges left out. Dividing by 2.0 keeps the half of an odd
    // width, and a width of 0 holds no point.
    return std::abs(x) < m_values.wrapWidth / 2.0 && std::abs(y) < m_values.limitHeight / 2.0;
}

// --- Design sizes

tagPELIText CPETextLayer::layout() const {
    return {m_values.wrapWidth, m_values.limitHeight, m_values.minFontHeight, m_font.height};
}

void CPETextLayer::takeLayout(const tagPELIText& layout) {
    m_values.wrapWidth = layout.wrapWidth;
    m_values.limitHeight = layout.limitHeight;
    m_values.minFontHeight = layout.minFontHeight;
    m_font.height = layout.fontSize;
}

void CPETextLayer::recordLayout() {
    if (const tagPELayoutInfo now = GetLayoutInfo(); hasDesignSizes(now.mode)) m_values.layouts.merge(now, layout());
}

bool CPETextLayer::changeLayout(int32_t& stored, int32_t value) {
    // Compared before change() overwrites the value, and recorded after it, since layout() reads
    // the new one.
    const bool differs = stored != value;
    if (!change(stored, value)) return false;
    if (differs) recordLayout();
    return true;
}

void CPETextLayer::SetLayoutSize(const tagPELayoutInfo& at) {
    const auto wanted = m_values.layouts.valueFor(at);
    // The values come from the list, so they are not recorded again.
    if (!wanted || *wanted == layout()) return;
    takeLayout(*wanted);
    updateTwin();
}

void CPETextLayer::InsertLytInfo() {
    const CPEPage* page = GetFirstPage();
    if (page && hasDesignSizes(page->pageValues().mode))
        m_values.layouts.rebuild(page->pageValues().designSizes, layout());
}

}  // namespace ProjectEngine
