// A page's three spaces: that of its objects, the paper, and the display.

#include <algorithm>
#include <cmath>
#include <cstring>

#include "document/node/object.h"
#include "document/node/page.h"
#include "platform/rect.h"

namespace ProjectEngine {
namespace {

// The pixels of one unit in the space of the objects.
double unitOf(const tagPELayoutInfo& layout) { return layout.mode == kScaleVertical ? layout.size.cx : layout.size.cy; }

// One direction of the paper, with its bleed at both ends.
struct Span {
    // Held in 64 bits, because the product of a 32-bit bleed and a 32-bit display size can come
    // near 2^62.
    int64_t paper, before, after;

    // A bleed that leaves nothing counts as none.
    int64_t shown() const { return hasBleed() ? paper - before - after : paper; }
    // The display pixels that the leading bleed takes when the shown part fills the display. Paper
    // 1000 with 50 at both ends shows 900; on a display of 450 this gives (22500 + 500) / 900 =
    // 25. Without bleed it gives 0.
    int64_t offsetOn(int64_t display) const { return hasBleed() ? (before * display + paper / 2) / shown() : 0; }
    bool hasBleed() const { return paper - before - after > 0; }
};

// Values outside the 32-bit range stop at its ends instead of wrapping round to the other sign.
int32_t saturated(int64_t value) { return static_cast<int32_t>(std::clamp<int64_t>(value, INT32_MIN, INT32_MAX)); }

}  // namespace

// --- Paper

bool CPEPage::SetDesignSize(const __tag_size* size) {
    // In a mode with design sizes the lists decide, so a single size is refused.
    if (!size || hasDesignSizes(m_values.mode) || IsLocked()) return false;
    if (std::exchange(m_values.designSize, *size) == *size) return true;
    setPaper(*size);
    updateGeometry();
    // For a PL page this puts the frame back as its paper: the design size is stored, but does not
    // show.
    followFrame();
    return true;
}

void CPEPage::setPaper(__tag_size size) {
    m_paper = size;
    // A layout of 800 x 600 on a new paper of 500 x 500 becomes 500 x 500. If the cut leaves it
    // empty, GetLayoutRect falls back to the whole paper.
    m_layout = intersect(m_layout, {0, 0, size.cx, size.cy});
}

bool CPEPage::GetPaperInfo(tagPaperInfo_v2* paper) const {
    // The caller states the length of its record in size. One that has room for no more than that
    // field is refused.
    if (!paper || paper->size <= sizeof paper->size) return false;
    // A short record stays one: its owner may ask again with it.
    const tagPaperInfo_v2 answer{.size = std::min<uint32_t>(paper->size, sizeof answer),
                                 .width = m_paper.cx,
                                 .height = m_paper.cy,
                                 .layout = m_layout,
                                 .bleed = m_bleed};
    // Copies no more bytes than the caller declared, so an older, shorter record is not overrun.
    std::memcpy(static_cast<void*>(paper), &answer, answer.size);
    return true;
}

bool CPEPage::SetPaperInfo(const tagPaperInfo_v2* paper) {
    if (!paper) return false;
    tagPaperInfo_v2 given;
    // A shorter record fills just its own part, and the later fields keep the values that given
    // started with.
    std::memcpy(static_cast<void*>(&given), paper, std::min(paper->size, given.size));
    if (!hasArea({given.width, given.height})) return false;

    // The layout goes in before setPaper, which cuts it to the new paper. In the other order a
    // layout reaching past the edge would stay uncut.
    m_layout = given.layout;
    setPaper({given.width, given.height});
    m_bleed = given.bleed;
    SetElesLayoutSize();
    updateGeometry();
    return true;
}

__tag_rect CPEPage::GetLayoutRect() const {
    return isEmpty(m_layout) ? __tag_rect{0, 0, m_paper.cx, m_paper.cy} : m_layout;
}

__tag_size CPEPage::GetLayoutSize() const {
    const __tag_rect layout = GetLayoutRect();
    return {widthOf(layout), heightOf(layout)};
}

__tag_rect CPEPage::GetBleedingRect() const {
    // m_bleed holds distances from the edges, not a rectangle. With paper 1000 wide and 30 at the
    // right, the right edge lies at 970.
    return {m_bleed.left, m_bleed.top, saturated(int64_t{m_paper.cx} - m_bleed.right),
            saturated(int64_t{m_paper.cy} - m_bleed.bottom)};
}

double CPEPage::CalculateZoomScale(__tag_size box, bool fill) const {
    if (!hasArea(m_paper)) return 0;
    // Paper 400 x 300 in a box of 800 x 300 gives 2 across and 1 down: 1 fits it in, 2 fills the
    // box.
    const double across = 1.0 * box.cx / m_paper.cx, down = 1.0 * box.cy / m_paper.cy;
    return fill ? std::max(across, down) : std::min(across, down);
}

__tag_size CPEPage::GetScaledSize(double scale) const {
    return {toI32(std::floor(m_paper.cx * scale)), toI32(std::floor(m_paper.cy * scale))};
}

// --- Display

void CPEPage::SetDspSize(__tag_size size) {
    if (std::exchange(m_display, size) != size) TransformUpdated();
}

void CPEPage::SetDataOutputMode(PEPageDataOutputMode mode) {
    if (std::exchange(m_outputMode, mode) != mode) TransformUpdated();
}

// Without its bleed the twin still draws the whole paper, larger than the display, and regions move onto its middle.
__tag_rect CPEPage::regionInTwin(const __tag_rect& region) const {
    if (m_outputMode == kOutputWholePaper || !hasArea(m_paper)) return region;
    const int64_t dx = Span{m_paper.cx, m_bleed.left, m_bleed.right}.offsetOn(m_display.cx);
    const int64_t dy = Span{m_paper.cy, m_bleed.top, m_bleed.bottom}.offsetOn(m_display.cy);
    // The moved region is cut to the size of the display. With offset 25 and display 450, the
    // range 0 to 500 becomes 25 to 475.
    const int64_t left = region.left + dx, top = region.top + dy;
    return {saturated(left), saturated(top), saturated(std::min(region.right + dx, left + m_display.cx)),
            saturated(std::min(region.bottom + dy, top + m_display.cy))};
}

// --- Matrices

Matrix CPEPage::pageMatrix() const {
    const __tag_rect layout = GetLayoutRect();
    // Objects count in units from the middle of the layout. For a fixed page with a layout of 800
    // x 600 at the origin the unit is 600, so the point (0.5, 0) lands at (700, 300).
    const double unit = unitOf({GetLayoutSize(), m_values.mode});
    return scaling(unit, unit) * translation(layout.left + widthOf(layout) / 2.0, layout.top + heightOf(layout) / 2.0);
}

std::optional<Matrix> CPEPage::GetTransform() {
    if (m_plObject) {
        // No shift to the middle here: the object places its page, and GetRTTransform chains the
        // two.
        const double unit = unitOf({m_paper, m_values.mode});
        return scaling(unit, unit);
    }
    if (!hasArea(m_paper) || !hasArea(m_display)) return std::nullopt;
    // With the bleed left out, the shown part alone fills the display: paper 1000 with 50 at both
    // ends on 450 pixels scales by 0.5, not 0.45.
    const __tag_rect bleed = m_outputMode == kOutputWholePaper ? __tag_rect{} : m_bleed;
    const auto width = static_cast<double>(Span{m_paper.cx, bleed.left, bleed.right}.shown());
    const auto height = static_cast<double>(Span{m_paper.cy, bleed.top, bleed.bottom}.shown());
    return pageMatrix() * scaling(m_display.cx / width, m_display.cy / height);
}

std::optional<Matrix> CPEPage::GetRTTransform(bool toDisplay) {
    // toDisplay passes up unchanged and takes effect at the root page, which ends at the display
    // or already at the paper.
    if (m_plObject) return chained(GetTransform(), m_plObject->GetRTTransform(toDisplay));
    return toDisplay ? GetTransform() : pageMatrix();
}

std::optional<Matrix> CPEPage::GetEleTransformBySize(const tagPELayoutInfo& at) {
    const Matrix toPixels = scaling(unitOf(at), unitOf(at));
    return m_plObject ? toPixels : toPixels * translation(at.size.cx / 2.0, at.size.cy / 2.0);
}

void CPEPage::updateGeometry() {
    if (m_twin && hasArea(m_paper)) {
        const double unit = unitOf({m_paper, m_values.mode});
        // The twin's size is in units as well: 600 x 800 is 1 by 1.33 in vertical mode, and 0.75
        // by 1 otherwise. The test for an area keeps the unit from being zero.
        m_twin->SetSize(m_paper.cx / unit, m_paper.cy / unit);
    }
    TransformUpdated();
}

}  // namespace ProjectEngine
