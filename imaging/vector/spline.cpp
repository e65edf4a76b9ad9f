/*
 * Measures a path along its length and finds the point and direction at any part of it. Creating a
 * curve walks the steps, turns each line, quadratic, cubic or close into one piece of a linked
 * list, and measures it by cutting it into short straight parts. A query scales the part by the
 * total length, walks the list to the piece that holds that distance, and lets the piece turn
 * distance into a point. All measuring happens at creation, so queries only read.
 */
#include "imaging/vector/spline.h"

#include <new>

#include "imaging/vector/curve_edge.h"
#include "imaging/vector/memory.h"

GFixed curveLength(const _GPOINT* points, int count) {
    // The sum has 64 bits, so it can pass the 32-bit range and still be compared with INT32_MAX.
    // One negative piece length makes the whole result -2.
    int64_t length = 0;
    bool fits = true;
    flatten(points, count, flatteningDepth(points, count), [&](_GPOINT a, _GPOINT b) {
        const GFixed piece = lengthOf(int64_t{b.x} - a.x, int64_t{b.y} - a.y);
        fits &= piece >= 0;
        length += piece;
    });
    return fits && length <= INT32_MAX ? static_cast<GFixed>(length) : -2;
}

namespace {

// A sum of points, each with its weight.
template <int Count>
_GPOINT weighted(const _GPOINT* p, const GFixed (&weights)[Count]) {
    // Products are added in 64 bits and narrowed once at the end, so a partial sum may leave the
    // 32-bit range and come back.
    int64_t x = 0, y = 0;
    for (int i = 0; i < Count; ++i) x += int64_t{product(p[i].x, weights[i])}, y += product(p[i].y, weights[i]);
    return {saturated(x), saturated(y)};
}

_GPOINT direction(int64_t dx, int64_t dy) {
    const GFixed length = lengthOf(dx, dy);
    return {quotient(static_cast<GFixed>(dx), length), quotient(static_cast<GFixed>(dy), length)};
}

}  // namespace

// One piece, with its length up to each of its short straight parts.
class BezierCurve {
public:
    BezierCurve* next = nullptr;
    GFixed length = 0;

    bool Creat(const _GPOINT* points, int count) {
        // At least two points stay, even if all are equal. Of A, B, B, C three remain, and the
        // piece is handled by the formulas for three points from here on.
        std::copy_n(points, m_count = count, m_points);
        // Points that repeat bend nothing.
        for (int i = 1; i < m_count && m_count > 2;)
            if (m_points[i] == m_points[i - 1])
                std::copy(m_points + i + 1, m_points + m_count--, m_points + i);
            else
                ++i;
        length = curveLength(m_points, m_count);
        // A straight piece needs no samples, since distance along it grows evenly.
        if (length < 0 || m_count == 2) return length >= 0;

        // The samples hold one running length for each of 2^depth parts, so flatten must get the
        // same depth as the array. The sum can't overflow: curveLength has already added up the
        // same parts.
        const int depth = flatteningDepth(m_points, m_count);
        if (!m_samples.create(size_t{1} << depth)) return false;
        GFixed sum = 0;
        flatten(m_points, m_count, depth, [&](_GPOINT a, _GPOINT b) {
            sum += lengthOf(int64_t{b.x} - a.x, int64_t{b.y} - a.y);
            m_samples[m_sampleCount++] = sum;
        });
        return true;
    }

    // The way is a distance from the start of this piece, from 0 to its length.
    void GetPointInfor(_GPOINT& point, _GPOINT& tangent, GFixed way) const {
        const _GPOINT* p = m_points;
        if (m_count == 2) {
            tangent = direction(int64_t{p[1].x} - p[0].x, int64_t{p[1].y} - p[0].y);
            // Both ends are returned as given, free of the rounding that a product with the
            // tangent brings.
            point = way == 0        ? p[0]
                    : way == length ? p[1]
                                    : _GPOINT{saturated(int64_t{p[0].x} + product(way, tangent.x)),
                                              saturated(int64_t{p[0].y} + product(way, tangent.y))};
            return;
        }
        // Finds the part in which the way ends, then assumes even speed inside it. With running
        // lengths 100, 200, 300, 400 and a way of 250, sample is 2, before is 200 and part is
        // 16384, a half; t becomes (65536 + 16384) / 4 = 20480, which is 0.625.
        int sample = 0;
        while (sample + 1 < m_sampleCount && m_samples[sample] < way) ++sample;
        const GFixed before = sample ? m_samples[sample - 1] : 0;
        const GFixed part = std::min(quotient(way - before, m_samples[sample] - before), kOne);
        const auto t = static_cast<GFixed>((int64_t{kOne} * sample + part) / m_sampleCount);
        const GFixed u = kOne - t, uu = product(u, u), ut = product(u, t), tt = product(t, t);
        _GPOINT v;
        if (m_count == 3) {
            point = weighted(p, {uu, 2 * ut, tt});
            // Weights of the derivative without its factor of 2, which direction would divide out
            // again.
            v = weighted(p, {-u, kOne - 2 * t, t});
        } else {
            point = weighted(p, {product(u, uu), 3 * product(u, ut), 3 * product(u, tt), product(t, tt)});
            v = weighted(p, {-3 * uu, 3 * uu - 6 * ut, 6 * ut - 3 * tt, 3 * tt});
        }
        tangent = direction(v.x, v.y);
    }

private:
    _GPOINT m_points[4] = {};
    int m_count = 0, m_sampleCount = 0;
    GArray<GFixed> m_samples;
};

// Owns its pieces in path order; the length is the sum of theirs.
struct spline {
    BezierCurve *first = nullptr, *last = nullptr;
    GFixed length = 0;

    ~spline() {
        while (BezierCurve* piece = first) {
            first = piece->next;
            delete piece;
        }
    }
    bool add(const _GPOINT* points, int count) {
        // The piece joins the list before it is measured, so the destructor frees it even when
        // measuring fails.
        auto* piece = new (std::nothrow) BezierCurve;
        if (!piece) return false;
        (last ? last->next : first) = piece;
        last = piece;
        // Compared by subtraction, because adding first could overflow.
        if (!piece->Creat(points, count) || piece->length > INT32_MAX - length) return false;
        length += piece->length;
        return true;
    }
    bool Creat(const _GPOINT* points, int32_t pointCount, const uint8_t* types, int32_t typeCount) {
        const _GPOINT* start = nullptr;
        // Here next is the index of the first unused point, so points[next - 1] is where the pen
        // stands. Move, line, cubic, close use 1 + 1 + 3 + 0 = 5 points.
        for (int32_t i = 0, next = 0; i < typeCount; ++i) {
            constexpr int kPointsOf[] = {0, 1, 1, 3, 2, 0};
            const int type = types[i];
            if (type < kMove || type > kClose) continue;
            // Demanding a move first also guarantees that points[next - 1] exists below.
            if (kPointsOf[type] > pointCount - next || (type != kMove && !start)) return false;
            if (type == kMove) {
                start = &points[next];
            } else if (type == kClose) {
                const _GPOINT line[] = {points[next - 1], *start};
                if (!add(line, 2)) return false;
            } else if (!add(&points[next - 1], kPointsOf[type] + 1)) {
                return false;
            }
            next += kPointsOf[type];
        }
        return true;
    }
};

spline* bcpCurveCreate(const _GPOINT* points, int32_t pointCount, const uint8_t* types, int32_t typeCount) {
    if (!points || !types || pointCount <= 0 || typeCount < 1) return nullptr;
    auto* curve = new (std::nothrow) spline;
    if (curve && !curve->Creat(points, pointCount, types, typeCount)) {
        delete curve;
        return nullptr;
    }
    return curve;
}

void bcpCurveDestroy(spline* curve) { delete curve; }

int32_t bcpCurveGetLength(const spline* curve) { return curve ? curve->length : 0; }

int32_t bcpCurveGetPointInfo(const spline* curve, _GPOINT& point, _GPOINT& tangent, int32_t part) {
    if (!curve || !curve->first || part < 0 || part > kOne) return 0;
    // With pieces of length 10 and 30 and a part of 16384, the way is 20: the first piece takes
    // 10, and the second is asked for 10. A way that ends exactly at a joint belongs to the
    // earlier piece, and the last piece takes whatever is left.
    GFixed way = product(curve->length, part);
    const BezierCurve* piece = curve->first;
    for (; piece->next && way > piece->length; piece = piece->next) way -= piece->length;
    piece->GetPointInfor(point, tangent, way);
    return 1;
}
