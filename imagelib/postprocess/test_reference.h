#pragma once

#include <algorithm>
#include <cstdint>
#include <cstring>
#include <utility>

#include "imagelib/postprocess/mpp.h"
#include "imagelib/postprocess/test_reference_colours.h"
#include "imagelib/postprocess/test_reference_picture.h"

// What a conversion must write, said a second time: pixel by pixel, without a thought for speed, and without a line of
// the product's code. Whoever changes a rule changes it here from its description, not from the product's new code: a
// mistake that both share is one that nobody finds.
namespace reference {

// Along one axis of the source: which pixels a destination pixel mixes, and by how much.
struct Axis {
    int64_t step, origin, first, last;
    bool smooth;

    struct Place {
        int near, far, fraction;
    };
    Place at(int d) const {
        const int64_t centre = smooth ? step - (step >> 1) - 32768 : 0;
        const int64_t q = std::clamp(d * step + origin * 65536 + centre, first * 65536, last * 65536);
        const int x = static_cast<int>(q >> 16);
        return {x, static_cast<int>(std::min<int64_t>(x + 1, last)), smooth ? static_cast<int>(q & 0xFFFF) : 0};
    }
};

// How a stage goes over its destination. Only chroma and dithering can tell one way from another.
struct Walk {
    enum Chroma {
        OfEachPixel,   // the last pixel that a sample covers wins
        OfFirst,       // in the order of the source
        OfFirstPlace,  // in the order of the destination's columns
    };
    Chroma stores = OfEachPixel;
    bool shares = false;  // a 2 x 2 block reads chroma for its first column or row only, where the source has half
    int size = 1;         // the places where whole blocks begin and end are multiples of it
    bool dithers = false;
    int enlarged = 1;         // each computed pixel is written so many times across and down
    bool multiplied = false;  // the other set of RGB to YUV formulas

    // The rest is what the hand-made routines do otherwise.
    bool carriesOn = false;    // dithering doesn't begin anew with each row of blocks
    bool carriesRows = false;  // and each of their two rows has errors of its own
    bool simpleSums = false;   // of packed Y Y U V
    bool middles = false;      // chroma comes from the middle of two columns
    bool fine = false;         // bilinear luma isn't rounded between the two directions

    int fitAlign() const { return fine ? 1 : size; }
};

class Conversion {
public:
    Conversion(Image& to, Image& from, const MPPParam& param)
        : m_to(to), m_from(from), m_p(param), m_adjust(param), m_turned(param.rotate & 1) {
        // Sizes along the source's axes.
        int64_t width = m_turned ? to.height : to.width, height = m_turned ? to.width : to.height;
        const int64_t stepX = (int64_t(from.width) << 16) / width, stepY = (int64_t(from.height) << 16) / height;
        m_same = m_sameUnfitted = stepX == 65536 && stepY == 65536;
        m_shrinks = stepX > 65536 || stepY > 65536;
        const bool smooth = param.resample == 2 && !m_same;
        __tag_rect clip = param.srcClip;
        if (!clip.left && !clip.top && !clip.right && !clip.bottom)
            clip = {from.left, from.top, from.left + from.width, from.top + from.height};
        m_x = {stepX, from.left, clip.left, clip.right - 1, smooth};
        m_y = {stepY, from.top, clip.top, clip.bottom - 1, smooth};

        if (stepX != stepY) fit(width, height);
        m_same = m_x.step == 65536 && m_y.step == 65536;
        if (m_turned) std::swap(width, height), std::swap(m_left, m_top);
        m_left += to.left, m_top += to.top;
        m_width = static_cast<int>(width), m_height = static_cast<int>(height);
    }

    void run(__tag_rect r) {
        r = {std::max(r.left, m_left), std::max(r.top, m_top), std::min(r.right, m_left + m_width),
             std::min(r.bottom, m_top + m_height)};
        if (m_p.stageMode != 256) {
            const int size = walkOf(m_p.stageMode).size;
            return split(r, m_p.stageMode,
                         {(r.left + size - 1) / size * size, (r.top + size - 1) / size * size, r.right / size * size,
                          r.bottom / size * size});
        }

        const auto aligned = [&](Image& i) {
            return (reinterpret_cast<uintptr_t>(i.origins()[0]) | static_cast<uintptr_t>(i.pitch[0])) % 4 == 0;
        };
        const bool byFour =
            aligned(m_to) && aligned(m_from) && (!(m_p.rotate & 6) || (m_width % 4 == 0 && m_height % 4 == 0));
        const auto up = [&](int v) { return !byFour ? (v + 1) & ~1 : m_p.cpuLevel == 5 ? (v + 3) & ~3 : (v + 4) & ~3; };
        __tag_rect in = {up(r.left), up(r.top), r.right & (byFour ? ~3 : ~1), r.bottom & (byFour ? ~3 : ~1)};
        split(r, byFour ? 3 : 2, in);
    }

private:
    // Keeps the ratio: with borders in the destination that get no pixels, then by cropping the source.
    void fit(int64_t& width, int64_t& height) {
        const int64_t align = m_p.stageMode == 256 ? 1 : walkOf(m_p.stageMode).fitAlign();
        const auto border = [&](int64_t size, int64_t wanted) {
            return std::max<int64_t>(size + 1 - wanted / align * align, 0) >> 1;
        };
        if (m_p.fitFlags & 1) {
            const bool low = m_x.step > m_y.step;
            int64_t& size = low ? height : width;
            const int64_t wanted = low ? width * m_from.height / m_from.width : height * m_from.width / m_from.height;
            const int64_t start = (border(size, wanted) + align - 1) / align * align;
            (low ? m_top : m_left) = static_cast<int>(start);
            size -= 2 * start;
            m_x.step = m_y.step = std::max(m_x.step, m_y.step);
        }
        if (m_p.fitFlags & 2) {
            const bool low = m_x.step < m_y.step;
            const int64_t wanted = low ? m_from.width * height / width : m_from.height * width / height;
            (low ? m_y : m_x).origin += border(low ? m_from.height : m_from.width, wanted) / align * align;
            m_x.step = m_y.step = std::min(m_x.step, m_y.step);
        }
    }

    // The inner part in blocks, and then what lies above, below, left and right of it.
    void split(const __tag_rect& r, int mode, __tag_rect in) {
        in.left = std::min(in.left, in.right), in.top = std::min(in.top, in.bottom);
        stage(mode, in);
        const auto strip = [&](__tag_rect s) {
            stage(1, {std::clamp(s.left, r.left, r.right), std::clamp(s.top, r.top, r.bottom),
                      std::clamp(s.right, r.left, r.right), std::clamp(s.bottom, r.top, r.bottom)});
        };
        strip({r.left, r.top, r.right, in.top});
        strip({r.left, in.bottom, r.right, r.bottom});
        strip({r.left, in.top, in.left, in.bottom});
        strip({in.right, in.top, r.right, in.bottom});
    }

    void stage(int mode, const __tag_rect& r) {
        if (r.left >= r.right || r.top >= r.bottom) return;
        const int rows = !m_turned ? r.bottom - r.top : m_p.cpuLevel == 4 ? 64 : 32;
        for (int top = r.top; top < r.bottom; top += rows) {
            __tag_rect b = {r.left - m_left, top - m_top, r.right - m_left, std::min(top + rows, r.bottom) - m_top};
            if (m_p.rotate & 4) b = {b.left, m_height - b.bottom, b.right, m_height - b.top};
            if (m_p.rotate & 2) b = {m_width - b.right, b.top, m_width - b.left, b.bottom};
            if (m_turned) b = {b.top, b.left, b.bottom, b.right};
            band(walkOf(mode), b);
        }
    }

    // From here on coordinates run along the source's axes, and begin at the destination's first pixel.
    void band(const Walk& w, const __tag_rect& b) {
        m_band = b;
        const int size = w.size == 1 ? 1 : 2 * w.enlarged;
        for (int v = b.top; v < b.bottom; v += size) {
            if (v == b.top || !w.carriesOn)
                for (int i = 0; i < 6; ++i) m_carry[i / 3][i % 3] = ((1 << (8 - m_to.format.size[i % 3])) - 1) >> 1;
            for (int u = b.left; u < b.right; u += size)
                for (int i = 0; i < (size == 1 ? 1 : 4); ++i)
                    pixel(w, u + (i & 1) * w.enlarged, v + (i >> 1) * w.enlarged, i & 1, i >> 1);
        }
    }

    void pixel(const Walk& w, int u, int v, int column, int row) {
        const Axis::Place x = m_x.at(u), y = m_y.at(v);
        const Format &from = m_from.format, &to = m_to.format;
        Colour rgb;
        if (from.rgb) {
            rgb = sampled(x, y);
            if (!to.rgb) return put(u, v, yuvOf(rgb, to, w.multiplied), storesChroma(w, column, row));
            if (sameLayout()) return put(u, v, m_from.pixel(x.near, y.near));
        } else {
            const Colour yuv = chromaOf(w, u, v, column, row, w.fine ? fineLuma(x, y) : luma(x, y));
            if (!to.rgb) return put(u, v, yuvOfYuv(yuv, from, to, m_adjust), storesChroma(w, column, row));
            rgb = w.simpleSums ? simplyRgbOf(yuv) : rgbOf(yuv, from, to, m_adjust);
            rgb[3] = static_cast<int>(m_p.alpha);
        }
        for (int c = 0; c < 3; ++c) {
            int& carry = m_carry[w.carriesRows ? row : 0][c];
            if (w.dithers) rgb[c] += carry, carry = rgb[c] & ((1 << (8 - to.size[c])) - 1);
            rgb[c] = byteOf(rgb[c]);
        }
        for (int k = 0; k < w.enlarged * w.enlarged; ++k) put(u + k % w.enlarged, v + k / w.enlarged, packed(rgb));
    }

    Colour chromaOf(const Walk& w, int u, int v, int column, int row, int luma) {
        const Format& from = m_from.format;
        if (from.grey) return {luma, 128, 128};
        int x = m_x.at(u - (w.shares && from.across() == 2 ? column * w.enlarged : 0)).near;
        int y = m_y.at(v - (w.shares && from.down() == 2 ? row * w.enlarged : 0)).near;
        if (w.middles) {
            const auto middle = [](const Axis& a, int first, int d, bool between) {
                const int64_t start = (a.origin * 65536 + (first - between) * a.step) >> 1;
                return std::clamp(2 * ((start + ((d - first) / 2 + between) * a.step) >> 16), a.first, a.last);
            };
            x = static_cast<int>(middle(m_x, m_band.left, u, true));
            y = static_cast<int>(middle(m_y, m_band.top, v, !w.fine));
        }
        return {luma, *m_from.at(1, x, y), *m_from.at(2, x, y)};
    }

    bool storesChroma(const Walk& w, int column, int row) const {
        if (w.stores == Walk::OfEachPixel) return true;
        const bool halfX = m_to.format.across() == 2, halfY = m_to.format.down() == 2;
        if (w.stores == Walk::OfFirst)
            return !(column && (m_turned ? halfY : halfX)) && !(row && (m_turned ? halfX : halfY));
        const int x = (m_turned ? row : column) ^ (m_p.rotate >> 1 & 1), y = m_turned ? column : row;
        return !(x && halfX) && !(y && halfY);
    }

    template <class Read>
    static int mixed(const Axis::Place& x, const Axis::Place& y, Read read) {
        const auto line = [&](int row) {
            const int64_t a = read(x.near, row);
            return x.fraction ? a + (((read(x.far, row) - a) * x.fraction) >> 16) : a;
        };
        const int64_t top = line(y.near);
        return static_cast<int>(y.fraction ? top + (((line(y.far) - top) * y.fraction) >> 16) : top);
    }
    int luma(const Axis::Place& x, const Axis::Place& y) {
        return mixed(x, y, [&](int column, int row) { return *m_from.at(0, column, row); });
    }
    int fineLuma(const Axis::Place& x, const Axis::Place& y) {
        const auto line = [&](int row) {
            const int a = *m_from.at(0, x.near, row);
            return (a << 16) + x.fraction * (*m_from.at(0, x.far, row) - a);
        };
        const int64_t top = line(y.near), bottom = line(y.far);
        return static_cast<int>((top + y.fraction * ((bottom >> 16) - (top >> 16))) >> 16);
    }
    static Colour simplyRgbOf(const Colour& yuv) {
        const int y = yuv[0] << 16, u = yuv[1], v = yuv[2];
        return {(y + 89849 * v - 0xaf0000) >> 16, (y - 22020 * u - 45744 * v + 0x840000) >> 16,
                (y + 113508 * u - 0xdd0000) >> 16, 0};
    }
    Colour sampled(const Axis::Place& x, const Axis::Place& y) {
        const Format& f = m_from.format;
        Colour rgb = {0, 0, 0, static_cast<int>(m_p.alpha)};
        for (int c = 0; c < 3 + (f.bits == 32); ++c)
            rgb[c] = mixed(x, y, [&](int column, int row) {
                const uint32_t value = m_from.pixel(column, row);
                if (c == 3) return static_cast<int>(value >> alphaPlace(f) & 0xFF);
                return static_cast<int>((value >> f.place[c] & ((1u << f.size[c]) - 1)) << (8 - f.size[c]));
            });
        return rgb;
    }

    static int alphaPlace(const Format& f) { return 48 - f.place[0] - f.place[1] - f.place[2]; }
    bool sameLayout() const {
        const Format &a = m_from.format, &b = m_to.format;
        return !a.palette && a.bits == b.bits && a.bits != 24 && !m_x.smooth && a.size[1] == b.size[1] &&
               a.size[2] == b.size[2] && a.place[1] == b.place[1] && a.place[2] == b.place[2];
    }
    uint32_t packed(const Colour& rgb) const {
        const Format& f = m_to.format;
        uint32_t value = f.bits == 32 ? static_cast<uint32_t>(rgb[3]) << alphaPlace(f) : 0;
        for (int c = 0; c < 3; ++c) value |= static_cast<uint32_t>(rgb[c]) >> (8 - f.size[c]) << f.place[c];
        return value;
    }

    struct Point {
        int x, y;
    };
    Point placeOf(int u, int v) const {
        if (m_turned) std::swap(u, v);
        return {m_left + (m_p.rotate & 2 ? m_width - 1 - u : u), m_top + (m_p.rotate & 4 ? m_height - 1 - v : v)};
    }
    void put(int u, int v, uint32_t value) {
        const Point at = placeOf(u, v);
        std::memcpy(m_to.at(0, at.x, at.y), &value, m_to.format.bits / 8);
    }
    void put(int u, int v, const Colour& yuv, bool chroma) {
        const Point at = placeOf(u, v);
        for (int c = 0; c < (m_to.format.grey || !chroma ? 1 : 3); ++c)
            *m_to.at(c, at.x, at.y) = static_cast<uint8_t>(yuv[c]);
    }

    // What a stage of this block mode does for this pair of formats.
    Walk walkOf(int mode) const {
        const Format &from = m_from.format, &to = m_to.format;
        const uint32_t turn = m_p.rotate;
        const bool smooth = m_x.smooth, toNv12 = to.id == 0x70000003, quarter = turn == 0 || turn == 3 || turn == 5;
        const bool yuvToYuv = !from.rgb && !to.rgb, rgbToYuv = from.rgb && !to.rgb, yuvToRgb = !from.rgb && to.rgb;
        const bool mapped = yuvToYuv && (m_adjust.any() || from.full != to.full);
        const bool upright = turn == 0 && !m_adjust.any(), nearest = m_same || m_p.resample == 1;

        Walk single;
        single.simpleSums = from.id == 0x70000008 && to.id == 0x15000454 && m_same && upright;
        if (single.simpleSums || mode < 2 || mode > 4 || from.palette || from.oddPlanes() || to.oddPlanes())
            return single;

        const bool packedYuv = from.packed || to.packed;
        if (mode == 4 && smooth && from.halfEachWay() && to.halfEachWay() && quarter && !mapped) {
            Walk w = {Walk::OfFirst, false, 4};
            w.middles = w.fine = true;
            return w;
        }
        // Down the columns, as turned pictures are read, chroma can't be handed along a row.
        const bool shares = !m_shrinks && !(m_turned && from.across() == 2 && from.down() == 1);
        const bool blueFirst = from.rgb && from.place[0] == 16 && from.place[1] == 8 && from.place[2] == 0;
        if (mode == 2 || (from.halfEachWay() && toNv12 && (smooth || !quarter)) || (blueFirst && toNv12) ||
            ((smooth || packedYuv) && !m_sameUnfitted) || (!smooth && from.nv() && !to.halfEachWay()) ||
            (m_same && mapped))
            return {Walk::OfFirst, shares, 2};

        Walk w = {Walk::OfFirstPlace, false, 4};
        w.dithers = m_p.dither == 1 && to.rgb && to.bits == 16 && !from.rgb;
        if (m_p.dither == 1 && upright && nearest) {
            const bool redLast = to.id == 0x15000454, redFirst = to.id == 0x15001454;
            const bool bytes = (redLast && from.id == 0x16000777) || (redFirst && from.id == 0x16001777);
            const bool planes = redLast && from.halfEachWay() && !from.full && !from.bt709;
            w.carriesOn = bytes || planes, w.carriesRows = planes;
            w.dithers |= bytes;
            if (w.carriesOn) return w;
        }
        const bool toNv21 = to.id == 0x70000002 && m_same && turn == 0;
        if (from.halfEachWay() && (toNv12 || toNv21) && !mapped) {
            w.stores = Walk::OfFirst, w.middles = true;
            return w;
        }
        if (m_same && (packedYuv || yuvToYuv || (rgbToYuv && to.nv() && turn))) return {Walk::OfFirst, shares, 4};
        if (!m_same && !to.rgb) return {Walk::OfFirst, false, 4};
        // Rows first, as dithering wants it, chroma can't be handed down a column.
        w.shares = (m_same || !m_shrinks) && !(from.across() == 1 && from.down() == 2);
        w.multiplied = rgbToYuv && m_p.cpuLevel == 3 && !m_turned;
        if (yuvToRgb && to.bits == 16 && m_x.step == 32768 && m_y.step == 32768) w.enlarged = 2;
        return w;
    }

    Image &m_to, &m_from;
    MPPParam m_p;
    Adjustment m_adjust;
    bool m_turned, m_same;
    bool m_sameUnfitted, m_shrinks;                // as the caller gave the sizes
    int m_left = 0, m_top = 0, m_width, m_height;  // of the part of the destination that gets pixels
    Axis m_x, m_y;
    int m_carry[2][3] = {};
    __tag_rect m_band = {};
};

}  // namespace reference
