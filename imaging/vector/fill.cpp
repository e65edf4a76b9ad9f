/*
 * Turns the edges of a shape into pixels, row by row. DoShapeFill sends the edges through AddCurve
 * and AddLine, which clip them and file them under the row where they begin; renderRows then walks
 * down the rows, where step leaves winding marks in cells and paintRow adds them up from the left
 * for a painter. Winding from beyond the left side travels separately, as sums. BeginDraw has to
 * come first: with a test point the same lines go to m_test and nothing is painted. The cells
 * serve one pen and one row at a time.
 */
#include <bit>
#include <cstring>

#include "imaging/vector/curve_edge.h"
#include "imaging/vector/mesh.h"
#include "imaging/vector/painters.h"

namespace {

// Rounds down where plain division rounds towards zero: -7 / 4 is -1, here -2.
int64_t floorDiv(int64_t a, int64_t b) { return a / b - (a % b < 0); }  // b > 0

// A line through rows of samples. In row i it lies at floor(x + i * dx / height).
struct Slope {
    int64_t x, dx, height;

    // How many rows it stays on the side of the column where it starts.
    int64_t rowsUntil(int64_t column) const {
        if (dx == 0) return x < column ? height : 0;
        // Rightwards from 0 by 8 in 4 rows, column 4: the rows at 0 and 2 lie before it, so 2.
        // Leftwards from 8 by 8: the rows at 8, 6 and 4 have not passed it, so 3. The clamp covers
        // lines that start beyond the column or don't reach it.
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
    // The mesh counts in units of 1 << m_shift pixels from its own corner: a point at 10, with the
    // corner at 2 and a shift of 1, lies at 4.
    const auto place = [this](GFixed at, int64_t origin) {
        return static_cast<GFixed>(std::clamp<int64_t>((at - origin * kOne) >> m_shift, -kFar, kFar));
    };
    m_test.BeginShape({place(testPoint->x, m_left), place(testPoint->y, m_top)}, rule);
}

void GMeshAa::addSum(int pen, int32_t row, int winding) {
    // A change below the clip box shows nowhere, and its row may have no entry in m_sumRows.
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
    // A line within one sample row crosses none, and Slope divides by the height, which must not
    // be zero.
    if (top == bottom || m_clip.isEmpty()) return;
    const Slope slope{x, (to.x >> kSampleBits) - x, bottom - top};

    // The part to the left of the clip box changes whole rows; the part to the right changes nothing that shows.
    const auto left = static_cast<int32_t>(slope.rowsUntil(m_clip.left));
    const auto right = static_cast<int32_t>(slope.rowsUntil(m_clip.right));
    const bool rightwards = slope.dx >= 0;
    const auto clipped = [&](int32_t row) { return std::clamp(top + row, m_clip.top, m_clip.bottom); };
    // The winding is switched on where the line is left of the box and off again where that ends.
    // With the box from 0 to 40, a line from -8 to 8 over 16 rows gives +winding at its row 0,
    // -winding at row 8, and is drawn from row 8 on.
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
    // Starts the line as if it had stepped through the rows cut off, so clipping doesn't move it
    // by a sample.
    const int64_t way = (first - top) * slope.dx;
    line->height = bottom - top;
    line->x = static_cast<int32_t>(x + floorDiv(way, slope.height));
    line->error = static_cast<int32_t>(way - floorDiv(way, slope.height) * slope.height);
    // Rounding down keeps the remainder from 0 to height - 1 for leftwards lines too: -7 over 4
    // rows is a step of -2 and a remainder of 1, and the one carry in four rows brings -8 back to
    // -7.
    line->step = static_cast<int32_t>(floorDiv(slope.dx, slope.height));
    line->remainder = static_cast<int32_t>(slope.dx - line->step * slope.height);
    line->next = m_lineRows[first / 4];
    m_lineRows[first / 4] = line;
}

void GMeshAa::AddCurve(int pen, const _GPOINT* p, int points, int winding) {
    // Beside the clip box a curve does what its chord does.
    const auto place = [](int32_t sample) { return sample << kSampleBits; };
    const auto all = [&](auto isOutside) { return std::all_of(p, p + points, isOutside); };
    // Not when testing: the point isn't bound to the clip box.
    if (!m_testing && (all([&](_GPOINT q) { return q.x < place(m_clip.left); }) ||
                       all([&](_GPOINT q) { return q.x >= place(m_clip.right); }) ||
                       all([&](_GPOINT q) { return q.y < place(m_clip.top); }) ||
                       all([&](_GPOINT q) { return q.y >= place(m_clip.bottom); })))
        return AddLine(pen, p[0], p[points - 1], winding);
    flatten(p, points, flatteningDepth(p, points), [&](_GPOINT from, _GPOINT to) { AddLine(pen, from, to, winding); });
}

void GMeshAa::step(GActivePen& pen, int row) {
    const int32_t end = 4 * (row + 1);
    for (GEdgeActive** link = &pen.lines; GEdgeActive* line = *link;) {
        // A line may begin inside the row: from sample row 6, with end at 8, it gets 2 rows and k
        // starts at 2.
        int32_t rows = std::min(end - line->row, line->rowsLeft), x = line->x, error = line->error;
        line->rowsLeft -= rows;
        for (int k = line->row & 3, touched = -1; rows > 0; --rows, ++k) {
            const int column = x >> 2;
            m_cells[column].marks[x & 3][k] += line->winding;
            if (column != touched) {
                touched = column;
                m_touched[column / 64] |= uint64_t{1} << column % 64;
                m_firstTouched = std::min(m_firstTouched, column / 64);
                m_endTouched = std::max(m_endTouched, column / 64 + 1);
            }
            x += line->step;
            error += line->remainder;
            // Error and remainder are both below the height, so one carry is enough.
            if (error >= line->height) error -= line->height, ++x;
        }
        line->row = end;
        line->x = x, line->error = error;
        // link moves on only past a line that stays; a finished one is unlinked through it before
        // it is freed.
        if (line->rowsLeft > 0) {
            link = &line->next;
        } else {
            *link = line->next;
            m_lines.FreeElem(line);
        }
    }
}

// The winding that enters from the left in each of the four sample rows. Sums of +1 at sample row
// 5 and -1 at 7 give 0, 1, 1, 0 in row 1. The last value carries over to the next row, so no row
// may be skipped, even one where nothing shows.
void GMeshAa::readLeftSide(GActivePen& pen, int index, int row, int16_t (&windings)[4]) {
    std::fill_n(windings, 4, pen.winding);
    for (const GSumPen* sum = m_sumRows[row]; sum; sum = sum->next)
        if (sum->pen == index)
            for (int k = sum->row & 3; k < 4; ++k) windings[k] += sum->winding;
    pen.winding = windings[3];
}

int GMeshAa::nextTouched(int column) const {
    uint64_t skipped = ~uint64_t{0} << column % 64;
    for (int word = column / 64; word < m_endTouched; ++word, skipped = ~uint64_t{0})
        if (const uint64_t bits = m_touched[word] & skipped) return 64 * word + std::countr_zero(bits);
    return m_width;
}

void GMeshAa::clearCells() {
    // Goes from one touched cell to the next, so the cost follows the marks and not the width; the
    // loop also leaves the words at zero.
    for (int word = m_firstTouched; word < m_endTouched; ++word)
        for (uint64_t& bits = m_touched[word]; bits; bits &= bits - 1) m_cells[64 * word + std::countr_zero(bits)] = {};
    m_firstTouched = INT32_MAX;
    m_endTouched = 0;
}

// Adds up the marks of a row from the left. Where there are none, the painter gets the whole stretch at once.
template <int Scale, class Painter>
void GMeshAa::paintRow(int y, const int16_t (&windings)[4], Painter painter) const {
    constexpr int kSamples = 4 / Scale;
    // At Scale 2 a cell serves 2 by 2 pixels with 2 by 2 samples each: y = 5 reads sample rows 2
    // and 3.
    const int firstRow = y % Scale * kSamples;
    Column<kSamples> sums, marks;
    std::memcpy(&sums, windings + firstRow, sizeof sums);
    const int end = m_clipPixels.right;
    for (int x = m_clipPixels.left; x < end;) {
        const int touched = std::min(nextTouched(x / Scale) * Scale, end);
        if (x < touched) painter.run(x, touched, sums);
        // At a Scale above 1 the clip box can begin inside a cell, whose start then lies before x.
        x = std::max(x, touched);
        if (x == end) break;
        const Cell& cell = m_cells[x / Scale];
        for (const int stop = std::min((x / Scale + 1) * Scale, end); x < stop; ++x) {
            Column<kSamples> columns[kSamples];
            for (int i = 0; i < kSamples; ++i) {
                std::memcpy(&marks, &cell.marks[x % Scale * kSamples + i][firstRow], sizeof marks);
                columns[i] = sums += marks;
            }
            painter.mixed(x, columns);
        }
    }
}

template <int Scale>
void GMeshAa::renderFill(int y, const int16_t (&windings)[4], GOffscreen& offscreen) {
    constexpr int kSamples = 4 / Scale;
    const bool evenOdd = m_rule != kNonZeroRule;
    if (m_layer != kFillMono && !evenOdd) {
        if (m_styleCount > 0)
            paintRow<Scale>(y, windings, MultiPainter<kSamples>{{offscreen, y}, m_styles, m_styleCount, canvasMode});
        return;
    }
    GFillStyle* style = m_styleCount > 1 ? m_styles[1] : nullptr;
    if (!style) return;
    // With one colour for the whole style, the pixel at 0, 0 stands for the rest and the style
    // isn't asked again.
    if constexpr (Scale == 1)
        if (m_layer == kFillMono && canvasMode == kColours && offscreen.format() == kYglPremultiplied &&
            !offscreen.mask && style->isOneColour()) {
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
            int16_t windings[4];
            readLeftSide(pens[i], i, row, windings);
            const bool shows = m_endTouched > 0 || windings[0] || windings[1] || windings[2] || windings[3];
            for (int y = top; shows && y < bottom; ++y) {
                // Pen 0 is the fill and comes first, so outlines lie over it.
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
        if (edge->winding) AddCurve(0, edge->p, edge->points, edge->winding);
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
    // The Scale is 1 << m_shift.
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
    // The rows, the edge list and the join point into the pools cleared below, so none of them may
    // keep its old pointer.
    std::fill_n(m_lineRows.data(), m_height, nullptr);
    std::fill_n(m_sumRows.data(), m_height, nullptr);
    m_firstEdge = m_lastEdge = nullptr;
    m_join.first = m_join.previous = nullptr;
    m_edges.clear();
    m_lines.clear();
    m_sums.clear();
}
