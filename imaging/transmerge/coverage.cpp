#include <algorithm>
#include <cmath>
#include <limits>

#include "imaging/transmerge/layers.h"
#include "platform/platform.h"

// The area of each pixel that a transformed rectangle covers. A row of a turned rectangle has partly covered pixels on
// both sides and full ones between them.

using TRANSMERGE::DPOINT;
using TRANSMERGE::LAYER;
using TRANSMERGE::TMATRIX;

namespace {

constexpr double kTiny = 1e-6;
bool areClose(double a, double b) { return std::fabs(a - b) < kTiny; }

// Truncates, but a full pixel that lost its last bit on the way stays full.
int toCoverage(double area) { return std::clamp(toI32(area * 255 + kTiny), 0, 255); }

// The length that two spans have in common.
double overlap(double fromA, double toA, double fromB, double toB) {
    return std::max(0.0, std::min(toA, toB) - std::max(fromA, fromB));
}

// The part of a mask's row that may be written. Columns are those of the shared space.
class Row {
public:
    Row(const LAYER& mask, const __tag_rect& area, int32_t y)
        : m_first(pixelAt(mask, area.left, y)), m_left(area.left), m_right(area.right) {}

    int32_t left() const { return m_left; }
    int32_t right() const { return m_right; }
    int32_t columnBelow(double x) const { return limited(std::floor(x)); }
    int32_t columnAbove(double x) const { return limited(std::ceil(x)); }

    void set(int32_t column, int coverage) { m_first[int64_t{column} - m_left] = static_cast<uint8_t>(coverage); }
    void fill(int32_t from, int32_t to, int coverage) {
        if (from < to) MMemSet(m_first + (int64_t{from} - m_left), coverage, size_t(int64_t{to} - from));
    }

private:
    int32_t limited(double column) const {
        if (!(column > m_left)) return m_left;
        return column < m_right ? static_cast<int32_t>(column) : m_right;
    }
    uint8_t* m_first;
    int32_t m_left, m_right;
};

// What the sides on the left or on the right pass over within a row.
class Border {
public:
    Border(const DPOINT& top, const DPOINT& turn, const DPOINT& bottom, int32_t y) {
        pass(top, turn, y);
        pass(turn, bottom, y);
    }
    double from() const { return m_from; }
    double to() const { return m_to; }

    // How much of a column lies beside the border, when that is one line through the full height of the row: a piece of
    // the triangle under the line, and the rectangle next to that.
    int rightOf(int32_t column) const {
        return toCoverage(triangle(column, true)) + toCoverage(overlap(column, column + 1.0, m_to, column + 1.0));
    }
    int leftOf(int32_t column) const {
        return toCoverage(triangle(column, false)) + toCoverage(overlap(column, column + 1.0, column, m_from));
    }

private:
    void pass(const DPOINT& a, const DPOINT& b, int32_t y) {
        const DPOINT &upper = a.y < b.y ? a : b, &lower = a.y < b.y ? b : a;
        if (lower.y <= y || upper.y >= y + 1.0) return;
        const double slope = upper.y < lower.y ? (lower.x - upper.x) / (lower.y - upper.y) : 0;
        const double enters = upper.y < y ? upper.x + (y - upper.y) * slope : upper.x;
        const double leaves = lower.y > y + 1.0 ? upper.x + (y + 1.0 - upper.y) * slope : lower.x;
        m_from = std::min({m_from, enters, leaves});
        m_to = std::max({m_to, enters, leaves});
    }

    double triangle(int32_t column, bool rises) const {
        const double start = std::max<double>(column, m_from), end = std::min(column + 1.0, m_to);
        if (!(start < end)) return 0;
        const double height = ((start + end) / 2 - m_from) / (m_to - m_from);
        return (rises ? height : 1 - height) * (end - start);
    }

    double m_from = std::numeric_limits<double>::infinity();
    double m_to = -std::numeric_limits<double>::infinity();
};

class Quadrilateral {
public:
    explicit Quadrilateral(const DPOINT corners[4]) {
        DPOINT c[4];
        std::copy_n(corners, 4, c);
        if ((c[1].x - c[0].x) * (c[3].y - c[0].y) - (c[1].y - c[0].y) * (c[3].x - c[0].x) > 0) std::swap(c[1], c[3]);
        int top = 0;
        for (int i = 1; i < 4; ++i)
            if (areClose(c[i].y, c[top].y) ? c[i].x < c[top].x : c[i].y < c[top].y) top = i;
        for (int i = 0; i < 5; ++i) p[i] = c[(top + i) % 4];
    }

    void drawRow(Row row, int32_t y) const {
        if (y + 1.0 <= p[0].y || y >= p[2].y)
            row.fill(row.left(), row.right(), 0);
        else if (isUpright())
            drawUpright(row, y);
        else
            drawTurned(row, y);
    }

private:
    bool isUpright() const {
        return areClose(p[0].x, p[1].x) && areClose(p[0].y, p[3].y) && areClose(p[2].x, p[3].x) &&
               areClose(p[1].y, p[2].y);
    }

    void drawUpright(Row row, int32_t y) const {
        const double left = p[1].x, right = p[3].x, height = overlap(y, y + 1.0, p[0].y, p[2].y);
        const int32_t from = row.columnBelow(left), to = row.columnAbove(right);
        row.fill(row.left(), row.right(), 0);
        row.fill(from, to, toCoverage(height));
        if (from >= to) return;
        for (int32_t column : {from, to - 1})
            row.set(column, toCoverage(height * overlap(column, column + 1.0, left, right)));
    }

    void drawTurned(Row row, int32_t y) const {
        const Border left(p[0], p[1], p[2], y), right(p[0], p[3], p[2], y);
        const int32_t begin = row.columnBelow(left.from()), end = row.columnAbove(right.to());
        // Between the borders all is full, unless they meet or the shape begins or ends within the row.
        const bool hasInside = p[0].y <= y && p[2].y >= y + 1.0 && std::ceil(left.to()) <= std::floor(right.from());
        const int32_t inside = hasInside ? row.columnAbove(left.to()) : end;
        const int32_t insideEnd = hasInside ? row.columnBelow(right.from()) : end;
        const auto turnsWithin = [y](const DPOINT& corner) { return corner.y > y && corner.y < y + 1.0; };
        const bool isCommon = hasInside && !turnsWithin(p[1]) && !turnsWithin(p[3]);

        row.fill(row.left(), begin, 0);
        for (int32_t x = begin; x < inside; ++x) row.set(x, isCommon ? left.rightOf(x) : toCoverage(area(x, y)));
        row.fill(inside, insideEnd, 255);
        for (int32_t x = insideEnd; x < end; ++x) row.set(x, isCommon ? right.leftOf(x) : toCoverage(area(x, y)));
        row.fill(end, row.right(), 0);
    }

    // What lies above the lower sides less what lies above the upper ones.
    double area(int32_t column, int32_t y) const {
        double sum = 0;
        for (int i = 0; i < 4; ++i)
            sum += p[i].x < p[i + 1].x ? areaAbove(p[i], p[i + 1], column, y) : -areaAbove(p[i + 1], p[i], column, y);
        return sum;
    }

    // The part of a pixel above the side from a to b, as far as the side goes. a lies to the left.
    static double areaAbove(const DPOINT& a, const DPOINT& b, int32_t column, int32_t y) {
        const double start = std::max<double>(column, a.x), end = std::min(column + 1.0, b.x);
        if (!(start < end)) return 0;
        const double slope = (b.y - a.y) / (b.x - a.x);
        const double first = a.y + (start - a.x) * slope - y, last = a.y + (end - a.x) * slope - y;
        return (end - start) * meanWithinPixel(std::min(first, last), std::max(first, last));
    }

    // The mean of all heights from low to high when each counts as at least 0 and at most 1.
    static double meanWithinPixel(double low, double high) {
        if (high <= 0) return 0;
        if (low >= 1) return 1;
        if (high - low < kTiny) return std::clamp(low, 0.0, 1.0);
        const double inLow = std::max(low, 0.0), inHigh = std::min(high, 1.0);
        return ((inLow + inHigh) / 2 * (inHigh - inLow) + (high - inHigh)) / (high - low);
    }

    DPOINT p[5];  // from the top one down the left side and up the right one, back to the first
};

}  // namespace

LAYER* RasterPoly4(LAYER* mask, const __tag_rect* rect, const TMATRIX* matrix, const __tag_rect* clip) {
    if (!rect || (mask && mask->bitsPerPixel != 8)) return nullptr;
    TMATRIX fixed;
    TRANSMERGE::FixMatrix(&fixed, matrix ? matrix : &TRANSMERGE::kIdentity);
    __tag_rect area;
    DPOINT corners[4];
    if (!TransformRect(rect, &fixed, &area, corners)) return nullptr;
    const auto isFinite = [](const DPOINT& corner) { return std::isfinite(corner.x) && std::isfinite(corner.y); };
    if (!std::all_of(corners, corners + 4, isFinite)) return nullptr;

    if (clip) area = *clip;
    if (!mask) mask = CreateLayer(TRANSMERGE::kMaskLayer, 8, &area, 0);
    if (!mask || !RectIntersect(&area, &area, &mask->rect)) return nullptr;

    const Quadrilateral shape(corners);
    for (int32_t y = area.top; y < area.bottom; ++y) shape.drawRow(Row(*mask, area, y), y);
    return mask;
}
