/*
 * Prepares the scan converter before a path is drawn: its buffers, matrices, clip box, brushes and
 * pens. The scale goes in first, because SetTransform and SetClipBox work it into their results;
 * brushes come after the matrix and the canvas mode, which SetBrushes reads. The pen list is kept
 * as a pointer, so the caller's array has to live as long as it is in use.
 */
#include "imaging/vector/mesh.h"

#include <cstdlib>

namespace {

// Wider pictures don't fit coordinates with 15 fraction bits and room for one sum.
constexpr int kLargestSide = 32767;

}  // namespace

GMeshAa::~GMeshAa() { destroyBrushes(); }

bool GMeshAa::Create(int32_t left, int32_t top, int32_t width, int32_t height) {
    if (width < 0 || height < 0 || width > kLargestSide || height > kLargestSide) return false;
    m_left = left, m_top = top, m_width = width, m_height = height;
    // The extra word gives the bit at the width itself a place too: 64 pixels get 2 words.
    return m_lineRows.create(height) && m_sumRows.create(height) && m_cells.create(width) &&
           m_touched.create(width / 64 + 1);
}

void GMeshAa::SetTransform(const GMatrix& matrix) {
    // Comes before the change, so that it still sees the old matrix.
    EndLineJoin();
    m_userMatrix = matrix;
    m_matrix = {matrix.a >> m_shift, matrix.b >> m_shift, matrix.tx >> m_shift,
                matrix.c >> m_shift, matrix.d >> m_shift, matrix.ty >> m_shift};
}

_GPOINT GMeshAa::toDevice(_GPOINT user) const {
    const auto place = [this](_GPOINT p, GFixed x, GFixed y, GFixed moved, int64_t origin) {
        // The origin is scaled like the matrix: at shift 1, a left edge of 10 takes 5 pixels from
        // the place. 64 bits hold the sum until it is clamped.
        const int64_t at = (int64_t{x} * p.x >> 15) + (int64_t{y} * p.y >> 15) + moved - (origin * kOne >> m_shift);
        return static_cast<GFixed>(std::clamp<int64_t>(at, -kFar, kFar));
    };
    return {place(user, m_matrix.a, m_matrix.b, m_matrix.tx, m_left),
            place(user, m_matrix.c, m_matrix.d, m_matrix.ty, m_top)};
}

_GPOINT GMeshAa::toDeviceOffset(_GPOINT user) const {
    const auto size = [](_GPOINT p, GFixed x, GFixed y) {
        const int64_t sum = (int64_t{x} * p.x >> 15) + (int64_t{y} * p.y >> 15);
        return static_cast<GFixed>(std::clamp<int64_t>(sum, -kFar, kFar));
    };
    return {size(user, m_matrix.a, m_matrix.b), size(user, m_matrix.c, m_matrix.d)};
}

__tag_rect GMeshAa::SetClipBox(const __tag_rect& box) {
    const auto inside = [](int64_t value, int64_t origin, int size) {
        return static_cast<int32_t>(std::clamp<int64_t>(value - origin, 0, size));
    };
    m_clipPixels = {inside(box.left, m_left, m_width), inside(box.top, m_top, m_height),
                    inside(box.right, m_left, m_width), inside(box.bottom, m_top, m_height)};
    // A pixel of ours has 4 samples each way and covers 1, 2 or 4 of the offscreen. At shift 1 an
    // edge at 10 thus lies at sample 20.
    const int samples = 4 >> m_shift;
    m_clip = {m_clipPixels.left * samples, m_clipPixels.top * samples, m_clipPixels.right * samples,
              m_clipPixels.bottom * samples};
    return m_clipPixels;
}

void GMeshAa::destroyBrushes() {
    for (int i = 0; i < m_styleCount; ++i) delete m_styles[i];
    m_styleCount = 0;
}

void GMeshAa::SetBrushes(const void* const* brushes, int32_t count) {
    // Must come before create, which drops the list without deleting the styles in it.
    destroyBrushes();
    if (!brushes || count <= 0) return;
    if (!m_styles.create(count)) {
        error |= 1;
        return;
    }
    m_styleCount = count;
    // Styles get the matrix without the quality scale, moved to the offscreen's first pixel.
    GMatrix toPixels = m_userMatrix;
    toPixels.tx = saturated(toPixels.tx - m_left * kOne);
    toPixels.ty = saturated(toPixels.ty - m_top * kOne);
    for (int i = 0; i < count; ++i) {
        const auto* brush = static_cast<const GBrush*>(brushes[i]);
        if (brush)
            m_styles[i] = GFillStyle::create(*brush, {toPixels, canvasMode, swapRedBlue});
        else if (i > 0 && canvasMode == kCoverage)
            m_styles[i] = GFillStyle::createClip();
        else
            continue;
        // Brushes of other kinds draw nothing.
        if (!m_styles[i] && brush && brush->type >= kSolidBrush && brush->type <= kStretchedBrush) error |= 1;
    }
}

void GMeshAa::UseBrush(int32_t a, int32_t b) {
    const bool nothing = m_styleCount == 0 || (m_layer == kFillMono && (m_styleCount < 2 || !m_styles[1]));
    // With 3 styles, 7 becomes 2 and -1 becomes 0.
    m_styleA = nothing ? 0 : std::clamp(a, 0, m_styleCount - 1);
    m_styleB = nothing ? 0 : std::clamp(b, 0, m_styleCount - 1);
}

void GMeshAa::SetPens(const _GPEN* const* pens, int32_t count) {
    const bool valid = pens && count > 0;
    m_pens = valid ? pens : nullptr;
    m_penCount = valid ? count : 0;
    // Checks the chosen number against the new list: a pen that is gone or invisible becomes 0.
    UsePen(m_pen);
}

const _GPEN* GMeshAa::visiblePen(int index) const {
    // Masks have no strokes.
    if (canvasMode != kColours || index <= 0 || index >= m_penCount) return nullptr;
    const _GPEN* pen = m_pens[index];
    return pen && pen->width > 0 && pen->colour.alpha ? pen : nullptr;
}

void GMeshAa::UsePen(int32_t index) {
    m_pen = visiblePen(index) ? index : 0;
    m_dash = startOfDashes();
    m_join.first = m_join.previous = nullptr;
}

GDash GMeshAa::startOfDashes() const {
    const _GPEN* pen = visiblePen(m_pen);
    if (!pen || pen->dashCount < 1) return {};
    GDash dash{1, 0};
    // The phase repeats after dashes[0]. A negative phase has a negative remainder, so the total
    // is added: -3 of 10 starts at 7.
    const int64_t total = pen->dashes[0], phase = pen->dashPhase % total;
    dash.advance(*pen, phase < 0 ? phase + total : phase);
    return dash;
}
