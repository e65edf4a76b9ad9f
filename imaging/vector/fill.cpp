#include <cstring>

#include "imaging/vector/curveedge.h"
#include "imaging/vector/mesh.h"

namespace {

int64_t floorDiv(int64_t a, int64_t b) { return a / b - (a % b < 0); }  // b > 0

// A line through rows of samples. In row i it lies at floor(x + i * dx / height).
struct Slope {
    int64_t x, dx, height;

    // How many rows it stays on the side of the column where it starts.
    int64_t rowsUntil(int64_t column) const {
        if (dx == 0) return x < column ? height : 0;
        const int64_t rows = dx > 0 ? -floorDiv((x - column) * height, dx) : floorDiv((x - column) * height, -dx) + 1;
        return std::clamp<int64_t>(rows, 0, height);
    }
};

}  // namespace

void GMeshAa::BeginDraw(uint32_t rule, _EFillLayer layer, const _GPOINT* testPoint) {
    m_rule = rule;
    m_layer = layer;
    m_testing = testPoint != nullptr;
    if (!m_testing) return;
    const auto place = [this](GFixed at, int64_t origin) {
        return static_cast<GFixed>(std::clamp<int64_t>((at - origin * kOne) >> m_shift, -kFar, kFar));
    };
    m_test.BeginShape({place(testPoint->x, m_left), place(testPoint->y, m_top)}, rule);
}

void GMeshAa::addSum(int pen, int32_t row, int winding) {
    if (row >= m_clip.bottom) return;
    GSumPen* sum = m_sums.AllocElem();
    if (!sum) return;
    *sum = {m_sumRows[row / 4], pen, row, winding};
    m_sumRows[row / 4] = sum;
}

void GMeshAa::AddLine(int pen, _GPOINT from, _GPOINT to, int winding) {
    if (from.y > to.y) std::swap(from, to), winding = -winding;
    if (m_testing) return m_test.AddLine(pen != 0, from, to, winding);

    const int32_t top = from.y >> kSampleBits, bottom = to.y >> kSampleBits, x = from.x >> kSampleBits;
    if (top == bottom || m_clip.isEmpty() || (error & 1)) return;
    const Slope slope{x, (to.x >> kSampleBits) - x, bottom - top};

    // The part to the left of the clip box changes whole rows; the part to the right changes nothing that shows.
    const auto left = static_cast<int32_t>(slope.rowsUntil(m_clip.left));
    const auto right = static_cast<int32_t>(slope.rowsUntil(m_clip.right));
    const bool rightwards = slope.dx >= 0;
    const auto clipped = [&](int32_t row) { return std::clamp(top + row, m_clip.top, m_clip.bottom); };
    const int32_t firstOutside = clipped(rightwards ? 0 : left), endOutside = clipped(rightwards ? left : bottom - top);
    if (firstOutside < endOutside) {
        addSum(pen, firstOutside, winding);
        addSum(pen, endOutside, -winding);
    }
    const int32_t first = clipped(rightwards ? left : right), end = clipped(rightwards ? right : left);
    if (first >= end) return;

    GEdgeActive* line = m_lines.AllocElem();
    if (!line) return;
    line->pen = pen;
    line->winding = static_cast<int16_t>(winding);
    line->row = first;
    line->rowsLeft = end - first;
    const int64_t way = (first - top) * slope.dx;
    line->height = bottom - top;
    line->x = static_cast<int32_t>(x + floorDiv(way, slope.height));
    line->error = static_cast<int32_t>(way - floorDiv(way, slope.height) * slope.height);
    line->step = static_cast<int32_t>(floorDiv(slope.dx, slope.height));
    line->remainder = static_cast<int32_t>(slope.dx - line->step * slope.height);
    line->next = m_lineRows[first / 4];
    m_lineRows[first / 4] = line;
}

void GMeshAa::step(GActivePen& pen, int row) {
    const int32_t end = 4 * (row + 1);
    for (GEdgeActive** link = &pen.lines; GEdgeActive* line = *link;) {
        int32_t rows = std::min(end - line->row, line->rowsLeft), x = line->x, error = line->error;
        line->rowsLeft -= rows;
        for (int k = line->row & 3; rows > 0; --rows, ++k) {
            const int column = x >> 2;
            m_cells[column].marks[k][x & 3] += line->winding;
            m_touched[column] = 1;
            m_firstTouched = std::min(m_firstTouched, column);
            m_endTouched = std::max(m_endTouched, column + 1);
            x += line->step;
            error += line->remainder;
            if (error >= line->height) error -= line->height, ++x;
        }
        line->row = end;
        line->x = x, line->error = error;
        if (line->rowsLeft > 0) {
            link = &line->next;
        } else {
            *link = line->next;
            m_lines.FreeElem(line);
        }
    }
}

void GMeshAa::readLeftSide(GActivePen& pen, int index, int row, int (&windings)[4]) {
    std::fill_n(windings, 4, pen.winding);
    for (const GSumPen* sum = m_sumRows[row]; sum; sum = sum->next)
        if (sum->pen == index)
            for (int k = sum->row & 3; k < 4; ++k) windings[k] += sum->winding;
    pen.winding = windings[3];
}

int GMeshAa::nextTouched(int column) const {
    column = std::max(column, m_firstTouched);
    const void* found = column < m_endTouched ? std::memchr(&m_touched[column], 1, m_endTouched - column) : nullptr;
    return found ? static_cast<int>(static_cast<const uint8_t*>(found) - m_touched.data()) : m_width;
}

void GMeshAa::clearCells() {
    for (int column; (column = nextTouched(0)) < m_endTouched; m_firstTouched = column + 1) {
        m_cells[column] = {};
        m_touched[column] = 0;
    }
    m_firstTouched = m_width;
    m_endTouched = 0;
}

namespace {

// What a painter does with one row of pixels. `Samples` is the number of samples of a pixel, each way.
template <int Samples>
struct RowPainter {
    static constexpr int kAll = Samples * Samples;
    GOffscreen& offscreen;
    const int y;

    static int share(int value, int samples) { return value * samples / kAll; }
};

// One brush.
template <int Samples, bool EvenOdd>
struct MonoPainter : RowPainter<Samples> {
    GFillStyle& style;
    const GCanvasMode mode;
    using RowPainter<Samples>::offscreen, RowPainter<Samples>::y;

    static int inside(const int* windings, int count) {
        int sum = 0;
        for (int i = 0; i < count; ++i) sum += EvenOdd ? windings[i] & 1 : windings[i] != 0;
        return sum;
    }
    void pixel(int x, int samples) {
        if (samples == 0) return;
        if (mode == kCoverage) return offscreen.BlendMask(x, y, 255, this->share(256, samples) - 1);
        _GRGBA colour = style.GetPixel(x, y);
        colour.alpha = static_cast<uint8_t>(this->share(colour.alpha, samples));
        if (mode == kColours)
            offscreen.ValSet(x, y, colour);
        else
            offscreen.BlendMask(x, y, colour.red, colour.alpha);
    }
    void run(int x, int end, const int* windings) {
        const int rows = inside(windings, Samples);
        if (rows == Samples) return style.DrawLine(offscreen, x, y, end - 1);
        for (; rows > 0 && x < end; ++x) pixel(x, rows * Samples);
    }
    void mixed(int x, const int* windings) { pixel(x, inside(windings, this->kAll)); }
};

// The winding number selects the brush, and a pixel takes the mean of all that meet in it.
template <int Samples>
struct MultiPainter : RowPainter<Samples> {
    const GArray<GFillStyle*>& styles;
    const int count;
    const GCanvasMode mode;
    using RowPainter<Samples>::offscreen, RowPainter<Samples>::y;

    GFillStyle* styleOf(int winding) const {
        return winding ? styles[std::min(std::abs(winding), count - 1)] : nullptr;
    }
    void run(int x, int end, const int* windings) {
        if (std::all_of(windings, windings + Samples, [&](int w) { return w == windings[0]; })) {
            if (GFillStyle* style = styleOf(windings[0])) style->DrawLine(offscreen, x, y, end - 1);
            return;
        }
        int samples[Samples * Samples];
        for (int i = 0; i < Samples * Samples; ++i) samples[i] = windings[i / Samples];
        for (; x < end; ++x) mixed(x, samples);
    }
    void mixed(int x, const int* windings) {
        if (mode == kCoverage) {
            const auto inside = static_cast<int>(this->kAll - std::count(windings, windings + this->kAll, 0));
            if (inside) offscreen.BlendMask(x, y, 255, this->share(256, inside) - 1);
            return;
        }
        const _GRGBA colour = mean(x, windings);
        if (mode == kColours)
            offscreen.ValSet(x, y, colour);
        else if (colour.alpha)
            offscreen.BlendMask(x, y, colour.red, colour.alpha);
    }
    _GRGBA mean(int x, const int* windings) const {
        if constexpr (Samples == 1) {
            GFillStyle* style = styleOf(windings[0]);
            return style ? style->GetPixel(x, y) : _GRGBA{};
        }
        uint32_t red = 0, green = 0, blue = 0, weight = 0;
        GFillStyle* style = nullptr;
        _GRGBA colour = {};
        for (int i = 0; i < this->kAll; ++i) {
            GFillStyle* next = styleOf(windings[i]);
            if (!next) continue;
            if (next != style) style = next, colour = style->GetPixel(x, y);
            const uint32_t part = colour.alpha * 16u / this->kAll;
            red += colour.red * part, green += colour.green * part, blue += colour.blue * part;
            weight += part;
        }
        if (weight < 16) return {};
        const uint64_t scale = 4194304 / weight;
        const auto channel = [&](uint32_t sum) { return static_cast<uint8_t>(sum * scale >> 22); };
        return {channel(red), channel(green), channel(blue), static_cast<uint8_t>(weight >> 4)};
    }
};

// A pen's strokes.
template <int Samples>
struct OutlinePainter : RowPainter<Samples> {
    const _GRGBA colour;
    using RowPainter<Samples>::offscreen, RowPainter<Samples>::y;

    static int inside(const int* windings, int count) {
        return count - static_cast<int>(std::count(windings, windings + count, 0));
    }
    _GRGBA covering(int samples) const {
        return {colour.red, colour.green, colour.blue, static_cast<uint8_t>(this->share(colour.alpha, samples))};
    }
    void run(int x, int end, const int* windings) {
        offscreen.DrawLine(x, y, end - 1, covering(inside(windings, Samples) * Samples));
    }
    void mixed(int x, const int* windings) { offscreen.ValSet(x, y, covering(inside(windings, this->kAll))); }
};

// One colour into premultiplied pixels, without asking the brush for each.
template <bool EvenOdd>
struct PackedPainter : RowPainter<4> {
    uint8_t packed[4];
    int alpha;  // 256: opaque

    PackedPainter(GOffscreen& offscreen, int y, _GRGBA c)
        : RowPainter<4>{offscreen, y}, alpha(c.alpha + (c.alpha == 255)) {
        const auto times = [&](uint8_t value) { return static_cast<uint8_t>(value * c.alpha >> 8); };
        packed[0] = times(c.blue), packed[1] = times(c.green), packed[2] = times(c.red), packed[3] = c.alpha;
    }
    void write(uint8_t* pixel, int coverage) const {
        const int weight = coverage * alpha >> 8;
        if (weight == 0) return;
        const bool covers = weight >= 240 || (pixel[0] | pixel[1] | pixel[2] | pixel[3]) == 0;
        for (int i = 0; i < 4; ++i)
            pixel[i] =
                static_cast<uint8_t>((packed[i] * coverage >> 8) + (covers ? 0 : pixel[i] * (256 - weight) >> 8));
    }
    void run(int x, int end, const int* windings) {
        const int coverage = 64 * MonoPainter<4, EvenOdd>::inside(windings, 4);
        uint8_t* pixel = coverage ? offscreen.pixelAt(x, y) : nullptr;
        for (; pixel && x < end; ++x, pixel += 4) write(pixel, coverage);
    }
    void mixed(int x, const int* windings) {
        if (uint8_t* pixel = offscreen.pixelAt(x, y)) write(pixel, 16 * MonoPainter<4, EvenOdd>::inside(windings, 16));
    }
};

}  // namespace

// Adds up the marks of a row from the left. Where there are none, the painter gets the whole stretch at once.
template <int Scale, class Painter>
void GMeshAa::paintRow(int y, const int (&windings)[4], Painter painter) const {
    constexpr int kSamples = 4 / Scale;
    const int firstRow = y % Scale * kSamples;
    int sums[kSamples];
    std::copy_n(windings + firstRow, kSamples, sums);
    const int end = m_clipPixels.right;
    for (int x = m_clipPixels.left; x < end;) {
        const int touched = std::min(nextTouched(x / Scale) * Scale, end);
        if (x < touched) painter.run(x, touched, sums);
        x = std::max(x, touched);
        if (x == end) break;
        const Cell& cell = m_cells[x / Scale];
        for (const int stop = std::min((x / Scale + 1) * Scale, end); x < stop; ++x) {
            int samples[kSamples * kSamples];
            for (int k = 0; k < kSamples; ++k)
                for (int i = 0; i < kSamples; ++i)
                    samples[k * kSamples + i] = sums[k] += cell.marks[firstRow + k][x % Scale * kSamples + i];
            painter.mixed(x, samples);
        }
    }
}

template <int Scale>
void GMeshAa::renderFill(int y, const int (&windings)[4], GOffscreen& offscreen) {
    constexpr int kSamples = 4 / Scale;
    const bool evenOdd = m_rule != 1;
    if (m_layer != kFillMono && !evenOdd) {
        if (m_styleCount > 0)
            paintRow<Scale>(y, windings, MultiPainter<kSamples>{{offscreen, y}, m_styles, m_styleCount, canvasMode});
        return;
    }
    GFillStyle* style = m_styleCount > 1 ? m_styles[1] : nullptr;
    if (!style) return;
    if constexpr (Scale == 1)
        if (m_layer == kFillMono && canvasMode == kColours && offscreen.format() == 4128 && !offscreen.mask &&
            style->isOneColour()) {
            const _GRGBA colour = style->GetPixel(0, 0);
            if (evenOdd) return paintRow<1>(y, windings, PackedPainter<true>(offscreen, y, colour));
            return paintRow<1>(y, windings, PackedPainter<false>(offscreen, y, colour));
        }
    if (evenOdd)
        paintRow<Scale>(y, windings, MonoPainter<kSamples, true>{{offscreen, y}, *style, canvasMode});
    else
        paintRow<Scale>(y, windings, MonoPainter<kSamples, false>{{offscreen, y}, *style, canvasMode});
}

template <int Scale>
void GMeshAa::renderRows(GActivePen* pens, int count, GOffscreen& offscreen) {
    const int endRow = (m_clipPixels.bottom + Scale - 1) / Scale;
    for (int row = m_clipPixels.top / Scale; row < endRow; ++row) {
        while (GEdgeActive* line = m_lineRows[row]) {
            m_lineRows[row] = line->next;
            if (line->pen >= count) continue;  // of pens that have been replaced since
            line->next = pens[line->pen].lines;
            pens[line->pen].lines = line;
        }
        const int top = std::max(row * Scale, m_clipPixels.top);
        const int bottom = std::min((row + 1) * Scale, m_clipPixels.bottom);
        for (int i = 0; i < count; ++i) {
            step(pens[i], row);
            int windings[4];
            readLeftSide(pens[i], i, row, windings);
            const bool shows = m_endTouched > 0 || windings[0] || windings[1] || windings[2] || windings[3];
            for (int y = top; shows && y < bottom; ++y) {
                if (i == 0) {
                    renderFill<Scale>(y, windings, offscreen);
                } else if (pens[i].pen) {
                    _GRGBA colour = pens[i].pen->colour;
                    if (swapRedBlue) std::swap(colour.red, colour.blue);
                    paintRow<Scale>(y, windings, OutlinePainter<4 / Scale>{{offscreen, y}, colour});
                }
            }
            clearCells();
        }
    }
}

int32_t GMeshAa::DoShapeFill(GOffscreen& offscreen) {
    EndLineJoin();
    for (GEdge* edge = m_firstEdge; edge; edge = edge->next) {
        if (edge->winding)
            flatten(edge->p, edge->points, flatteningDepth(edge->p, edge->points),
                    [&](_GPOINT from, _GPOINT to) { AddLine(0, from, to, edge->winding); });
        if (const _GPEN* pen = visiblePen(edge->pen)) edge->outline.stroke(*this, *edge, *pen);
    }
    if (m_testing) return m_test.EndShape();
    if (m_clip.isEmpty()) return 1;

    const int count = std::max(m_penCount, 1);
    GArray<GActivePen> pens;
    if (!pens.create(count)) {
        error |= 1;
        return 0;
    }
    for (int i = 1; i < count; ++i) pens[i].pen = visiblePen(i);
    switch (m_shift) {
        case 0:
            renderRows<1>(pens.data(), count, offscreen);
            break;
        case 1:
            renderRows<2>(pens.data(), count, offscreen);
            break;
        default:
            renderRows<4>(pens.data(), count, offscreen);
            break;
    }
    return 1;
}

void GMeshAa::releaseEdges() {
    std::fill_n(m_lineRows.data(), m_height, nullptr);
    std::fill_n(m_sumRows.data(), m_height, nullptr);
    m_firstEdge = m_lastEdge = nullptr;
    m_join.first = m_join.previous = nullptr;
    m_edges.clear();
    m_lines.clear();
    m_sums.clear();
}
