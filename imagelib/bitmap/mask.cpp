/*
 * Draws ellipses and polygons into 8-bit masks, 255 inside and 0 outside, or the reverse when
 * select is zero. Both kinds start by filling the mask with the outside value. An ellipse is then
 * tested pixel by pixel and softened near its rim. A polygon is scaled to the mask, its outline
 * drawn by Pen, and its rows filled between the crossings Polygon finds. The drawing must come
 * first, because it also yields the line equations for the crossings.
 */
#include <algorithm>
#include <cmath>
#include <cstring>
#include <span>

#include "imagelib/bitmap/owned.h"
#include "imagelib/components/block.h"
#include "imagelib/pixels/color_id.h"

// Shapes as 8-bit masks.

namespace {

bool isMask(const MBITMAP& mask) {
    return mask.colorId == kColorGray8 || mask.colorId == (kColorGray8 | kYuvBt601Full);
}

uint8_t* lineOf(const MBITMAP& mask, int32_t y) { return mask.plane[0] + ptrdiff_t{y} * mask.pitch[0]; }

void fillMask(const MBITMAP& mask, uint8_t value) {
    // Leaves the padding between width and pitch alone; a negative width counts as 0 instead of
    // becoming a huge size.
    for (int32_t y = 0; y < mask.height; ++y) std::memset(lineOf(mask, y), value, size_t(std::max(mask.width, 0)));
}

// The ellipse that fits a rectangle. A square inside it gives a quick yes; other points go through
// the ellipse equation in scaled integers.
class Ellipse {
public:
    explicit Ellipse(const __tag_rect& rect)
        : m_radiusX(std::abs(double(rect.right) - rect.left) * 0.5),
          m_radiusY(std::abs(double(rect.bottom) - rect.top) * 0.5),
          m_centreX((double(rect.left) + rect.right) * 0.5),
          m_centreY((double(rect.top) + rect.bottom) * 0.5) {
        if (isEmpty()) return;
        const double x2 = m_radiusX * m_radiusX, y2 = m_radiusY * m_radiusY;
        // The square's corner is where dx equals dy on the rim, so its square is x2 * y2 / (x2 +
        // y2). Radii of 5 give 625 / 50 = 12.5, whose root is about 3.5.
        m_square = rootOf(float(x2 * y2 / (x2 + y2)));
        m_weightX = uint64_t(kUnit / x2);
        m_weightY = uint64_t(kUnit / y2);
    }

    bool isEmpty() const { return m_radiusX == 0 || m_radiusY == 0; }
    // Whole pixels from the centre.
    int64_t distanceX(int64_t x) const { return int64_t(std::abs(std::floor(double(x) - m_centreX))); }
    // floor comes before abs, so the two sides can differ: with the centre at 4.5, 4 gives 1 and 5
    // gives 0.
    int64_t distanceY(int64_t y) const { return int64_t(std::abs(std::floor(double(y) - m_centreY))); }
    // With radii of 5 both weights are 2e9, and (3, 4) gives 18e9 + 32e9 = 5e10, just inside. The
    // radius tests come first and keep each product below kUnit, so the sum can't overflow.
    bool contains(int64_t dx, int64_t dy) const {
        if (dx <= m_square && dy <= m_square) return true;
        return double(dx) < m_radiusX && double(dy) < m_radiusY &&
               m_weightX * uint64_t(dx * dx) + m_weightY * uint64_t(dy * dy) <= uint64_t(kUnit);
    }
    // Near enough to the rim to be softened.
    bool isNearRim(int64_t dx, int64_t dy) const {
        // Takes in whatever lies outside the square shrunk by 2, not just the rim; averaging equal
        // pixels changes nothing there.
        return double(dx) <= m_radiusX + 2 && double(dy) <= m_radiusY + 2 && (dx >= m_square - 2 || dy >= m_square - 2);
    }

private:
    static constexpr double kUnit = 5e10;

    // Masks have always been drawn with this approximation, which now and then is one below the root.
    static int32_t rootOf(float t) {
        uint32_t bits;
        std::memcpy(&bits, &t, sizeof bits);
        bits = 0x5F3759DF - (bits >> 1);
        float inverse;
        std::memcpy(&inverse, &bits, sizeof inverse);
        // Two Newton steps towards 1 / sqrt(t); t times that is the root. t is above 0, as empty
        // ellipses return before the call.
        for (int i = 0; i < 2; ++i) inverse *= 1.5f - 0.5f * t * inverse * inverse;
        return toI32(t * inverse);
    }

    double m_radiusX, m_radiusY, m_centreX, m_centreY;
    int64_t m_square = 0;  // half the side of the square inside
    uint64_t m_weightX = 0, m_weightY = 0;
};

// In place, so that each average takes in those above and to the left.
void soften(const MBITMAP& mask, const Ellipse& ellipse, const __tag_rect& region) {
    for (int32_t y = 1; y < mask.height - 1; ++y) {
        const int64_t dy = ellipse.distanceY(int64_t{y} + region.top);
        uint8_t* const lines[3] = {lineOf(mask, y - 1), lineOf(mask, y), lineOf(mask, y + 1)};
        for (int32_t x = 1; x < mask.width - 1; ++x) {
            if (!ellipse.isNearRim(ellipse.distanceX(int64_t{x} + region.left), dy)) continue;
            int sum = 0;
            for (const uint8_t* line : lines) sum += line[x - 1] + line[x] + line[x + 1];
            lines[1][x] = uint8_t(sum / 9);
        }
    }
}

// --- Polygons

constexpr double kVertical = 1000000.0;

struct Edge {
    double slope = 0, offset = 0;  // y = slope x + offset; kVertical twice for an upright edge
};

// A closed outline: edge i runs from point i to point i + 1, and indices wrap, so point(-1) is the
// last point. The edges must be filled in before getXArray is called.
class Polygon {
public:
    Polygon(std::span<tagPOINT> points, std::span<Edge> edges) : m_points(points), m_edges(edges) {}

    int64_t count() const { return int64_t(m_points.size()); }
    const tagPOINT& point(int64_t i) const { return m_points[size_t((i + count()) % count())]; }
    Edge& edge(int64_t i) const { return m_edges[size_t((i + count()) % count())]; }

    // Where a line of pixels enters and leaves, from left to right.
    int64_t getXArray(int32_t y, double* crossings) const;

private:
    bool areApart(const tagPOINT& a, const tagPOINT& b, int32_t y) const {
        return (a.y < y && b.y > y) || (a.y > y && b.y < y);
    }

    std::span<tagPOINT> m_points;
    std::span<Edge> m_edges;
};

bool pointInSecArray(const double* values, int64_t count, double value) {
    return std::find(values, values + count, value) != values + count;
}

// Adds at most one crossing per edge, so room for count() values is enough. A corner on the line
// counts if the outline passes through it, not if it only touches, since the caller fills between
// pairs.
int64_t Polygon::getXArray(int32_t y, double* crossings) const {
    int64_t found = 0;
    const auto addOnce = [&](double x) {
        if (!pointInSecArray(crossings, found, x)) crossings[found++] = x;
    };
    for (int64_t i = 0; i < count(); ++i) {
        const tagPOINT &start = point(i), &end = point(i + 1);
        const Edge& line = edge(i);
        // Pen::draw also gives slope 0 to edges that span no more than a pixel each way, so such a
        // step joins the run.
        if (line.slope == 0 && start.y == y) {
            // A run along the line: what counts is whether the outline crosses with it.
            int64_t before = 1, behind = 1;
            while (before <= count() && edge(i - before).slope == 0) ++before;
            while (behind <= count() && edge(i + behind).slope == 0) ++behind;
            if (before <= count() && areApart(point(i - before), point(i + behind + 1), y)) addOnce(start.x);
        } else if (start.y != y && end.y != y) {
            // With its ends strictly apart the edge is at least 2 high, so the slope isn't 0.
            // Slope 3, offset 0 and y = 3 give x = 1.
            if (areApart(start, end, y))
                crossings[found++] = line.slope == kVertical ? start.x : (y - line.offset) / line.slope;
        } else if (start.y == y) {
            // A corner is met twice, as the start of one edge and the end of the one before;
            // addOnce keeps one of them.
            if (areApart(point(i - 1), end, y)) addOnce(start.x);
        } else if (areApart(start, point(i + 2), y)) {
            addOnce(end.x);
        }
    }
    std::sort(crossings, crossings + found);
    return found;
}

// Sets pixels of the shape; what lies outside the mask is left out.
class Pen {
public:
    Pen(const MBITMAP& mask, uint8_t value) : m_mask(mask), m_value(value) {}

    void put(int64_t x, int64_t y) const { fill(x, x + 1, y); }
    // right is exclusive. Clipping here lets callers pass points beyond the mask.
    void fill(int64_t left, int64_t right, int64_t y) const {
        left = std::max<int64_t>(left, 0);
        right = std::min<int64_t>(right, m_mask.width);
        if (y >= 0 && y < m_mask.height && left < right)
            std::memset(lineOf(m_mask, int32_t(y)) + left, m_value, size_t(right - left));
    }

    // The edge's own pixels; also tells its line.
    Edge draw(const tagPOINT& a, const tagPOINT& b) const {
        const int64_t width = std::abs(int64_t{a.x} - b.x), height = std::abs(int64_t{a.y} - b.y);
        // The ends are set from the given points, and the loops below skip their rows or columns,
        // where the computed position might be off by rounding.
        put(a.x, a.y);
        put(b.x, b.y);
        if (width <= 1 && height <= 1) return {};
        const int32_t left = std::min(a.x, b.x), right = std::max(a.x, b.x);
        if (height == 0) {
            fill(left, int64_t{right} + 1, a.y);
            return {0, double(a.y)};
        }
        // Clamping keeps the loops short when points lie far outside the mask.
        const int32_t top = std::clamp(std::min(a.y, b.y), 0, m_mask.height);
        const int32_t bottom = std::clamp(std::max(a.y, b.y), 0, m_mask.height);
        if (width == 0) {
            for (int32_t y = top; y <= bottom; ++y) put(a.x, y);
            return {kVertical, kVertical};
        }
        const double slope = (double(b.y) - a.y) / (double(b.x) - a.x), offset = a.y - a.x * slope;
        // Steps along the longer side so that the line has no gaps: from (0, 0) to (2, 6) it sets
        // one pixel in each row.
        if (width < height) {
            for (int32_t y = top; y <= bottom; ++y)
                if (y != a.y && y != b.y) put(toI32((y - offset) / slope), y);
        } else {
            for (int32_t x = std::clamp(left, 0, m_mask.width); x <= std::clamp(right, 0, m_mask.width); ++x)
                if (x != a.x && x != b.x) put(x, toI32(x * slope + offset));
        }
        return {slope, offset};
    }

private:
    const MBITMAP& m_mask;
    uint8_t m_value;
};

}  // namespace

Result MdEllipse2Mask(ZMCMHandle manager, int32_t width, int32_t height, const __tag_rect* ellipse, MBITMAP* mask,
                      uint32_t select) {
    if (!ellipse || !mask) return kBadArgument;
    if (!isMask(*mask)) return kUnsupported;
    if (ellipse->right < ellipse->left || ellipse->bottom < ellipse->top || width < 0 || height < 0)
        return kBadArgument;
    const __tag_rect region = {0, 0, width, height};
    return MdEllipse2Mask2(manager, width, height, ellipse, mask, &region, select);
}

// region is the part of the picture the mask shows, unscaled: with region->left at 100, mask
// column 5 tests picture column 105.
Result MdEllipse2Mask2(ZMCMHandle, int32_t width, int32_t height, const __tag_rect* ellipse, MBITMAP* mask,
                       const __tag_rect* region, uint32_t select) {
    if (!ellipse || !mask || !region || !mask->plane[0] || region->bottom > height || region->right > width)
        return kBadArgument;
    const uint8_t inside = select ? 255 : 0;
    fillMask(*mask, 255 - inside);
    const Ellipse shape(*ellipse);
    const bool isBehind = ellipse->top > region->bottom && ellipse->left > region->right;
    const bool isBefore = ellipse->bottom < region->top && ellipse->right < region->left;
    // The mask already holds the outside value. An empty ellipse has to stop here, for with
    // m_square at 0 contains would still accept its centre.
    if (shape.isEmpty() || isBehind || isBefore) return kOk;
    for (int32_t y = 0; y < mask->height; ++y) {
        const int64_t dy = shape.distanceY(int64_t{y} + region->top);
        uint8_t* const line = lineOf(*mask, y);
        for (int32_t x = 0; x < mask->width; ++x)
            if (shape.contains(shape.distanceX(int64_t{x} + region->left), dy)) line[x] = inside;
    }
    // Waits until the whole shape is drawn, since it reads the line below as well.
    soften(*mask, shape, *region);
    return kOk;
}

Result MdPoint2Mask(ZMCMHandle, int32_t width, int32_t height, const tagPOINT* points, int32_t count, MBITMAP* mask,
                    uint32_t select) {
    if (!points || !mask || count < 1) return kBadArgument;
    if (!isMask(*mask)) return kUnsupported;
    if (width < 1 || height < 1 || !mask->plane[0]) return kBadArgument;
    const uint8_t inside = select ? 255 : 0;
    fillMask(*mask, 255 - inside);

    Block pointBlock, edgeBlock, crossingBlock;
    if (!pointBlock.reserve(size_t(count) * sizeof(tagPOINT)) || !edgeBlock.reserve(size_t(count) * sizeof(Edge)) ||
        !crossingBlock.reserve(size_t(count) * sizeof(double)))
        return kNoMemory;
    const std::span scaled(reinterpret_cast<tagPOINT*>(pointBlock.data()), size_t(count));
    const Polygon polygon(scaled, {reinterpret_cast<Edge*>(edgeBlock.data()), size_t(count)});
    const double scaleX = double(mask->width) / width, scaleY = double(mask->height) / height;
    int32_t top = INT32_MAX, bottom = 0;
    for (size_t i = 0; i < scaled.size(); ++i) {
        // From picture to mask coordinates: with a picture 200 wide and a mask 100 wide, x = 50
        // becomes 25.
        scaled[i] = {toI32(points[i].x * scaleX), toI32(points[i].y * scaleY)};
        // Negative points pass and are clipped by the pen; those beyond the right or bottom are
        // refused, with the mask already filled.
        if (scaled[i].x >= mask->width || scaled[i].y >= mask->height) return kBadArgument;
        top = std::min(top, scaled[i].y);
        bottom = std::max(bottom, scaled[i].y);
    }

    const Pen pen(*mask, inside);
    // The last edge leads back to the first point and closes the outline.
    for (int64_t i = 0; i < count; ++i) polygon.edge(i) = pen.draw(polygon.point(i), polygon.point(i + 1));
    auto* const crossings = reinterpret_cast<double*>(crossingBlock.data());
    for (int32_t y = std::max(top, 0); y <= bottom; ++y) {
        const int64_t found = polygon.getXArray(y, crossings);
        // The + 1 takes in the pixel of the right crossing, as fill excludes its right end:
        // crossings 2 and 6 fill pixels 2 to 6.
        for (int64_t i = 0; i + 1 < found; i += 2) pen.fill(toI32(crossings[i]), toI32(crossings[i + 1] + 1), y);
    }
    return kOk;
}
