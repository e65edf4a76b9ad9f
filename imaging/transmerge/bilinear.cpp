/*
 * Draws one layer into another with bilinear mixing, following the runs of a Walk. Each run is cut
 * in three: a middle where all four source pixels exist, and an end on either side that goes to
 * Border, the one place where the mode and the background matter. The middle goes to UprightRows
 * if the walk keeps its columns and the run is worth preparing, else to mixPixels; both give the
 * same bytes. Positions are fixed point numbers, whose upper bits choose the pixel and whose
 * fraction gives the weights.
 */
#include <cstring>
#include <memory>
#include <new>

#include "imagelib/pixels/wide_registers.h"
#include "imaging/transmerge/walk.h"

#ifdef ZEL_NEON
#include <arm_neon.h>
#endif

// Mixes the pixel under a position with its neighbours to the right, below and across. The weights are the top 8 of the
// 15 fraction bits. Most pixels of a page go through here.

namespace TRANSMERGE {

namespace {

// Halfway between two pixels the fraction is 16384, and 16384 >> 7 is 128. The result ends at 255,
// so the right or lower neighbour never gets the full 256.
inline uint32_t weight(uint32_t position) { return position % kOne >> (kFraction - 8); }

inline uint8_t mix(uint32_t a, uint32_t b, uint32_t c, uint32_t d, uint32_t fx, uint32_t fy) {
    // The weights of each pair add up to 256, so the total is at most 255 * 65536 and fits. With
    // 10 on the left, 20 on the right and fx 128, both rows give 3840 and the pixel becomes 15.
    const uint32_t upper = a * (256 - fx) + b * fx, lower = c * (256 - fx) + d * fx;
    return static_cast<uint8_t>((upper * (256 - fy) + lower * fy) >> 16);
}

// Mixes two values of 16 bits and keeps the upper 8. The halves are mixed apart, since a vector holds twice as many
// products of 16 bits as of 32.
inline uint8_t mixMixed(uint16_t a, uint16_t b, uint16_t fb) {
    const uint16_t fa = static_cast<uint16_t>(256 - fb);
    // At most 255 * 256 = 65280, and the carry from the lower half adds up to 255, so the sum just
    // fits 16 bits. The bits that lower >> 8 drops cannot change the result. For 3840 and 2560
    // with fb 64 this is 15 * 192 + 10 * 64 = 3520, which gives 13.
    const uint16_t upper = static_cast<uint16_t>((a >> 8) * fa + (b >> 8) * fb);
    const uint16_t lower = static_cast<uint16_t>((a & 255) * fa + (b & 255) * fb);
    return static_cast<uint8_t>(static_cast<uint16_t>(upper + (lower >> 8)) >> 8);
}

#ifdef ZEL_NEON

// A pixel of 24 or 32 bits fills half a vector, and two go out together. mixed() makes the next one.
template <int Bytes, class Mixed>
void writePixels(uint8_t* out, int32_t count, Mixed mixed) {
    // The fourth byte of 24 bits is overwritten by the next pixel.
    for (; count > 2; count -= 2, out += 2 * Bytes) {
        // mixed() moves its own position on, so the calls must happen from left to right. Separate
        // declarators ensure that; arguments of one call would not.
        const uint16x4_t first = mixed(), second = mixed();
        const uint32x2_t pixels = vreinterpret_u32_u8(vmovn_u16(vcombine_u16(first, second)));
        const uint32_t words[2] = {vget_lane_u32(pixels, 0), vget_lane_u32(pixels, 1)};
        std::memcpy(out, &words[0], sizeof words[0]);
        std::memcpy(out + Bytes, &words[1], sizeof words[1]);
    }
    // The last one or two pixels are copied with their exact size, because a spare byte would land
    // behind the run. Of three pixels of 24 bits, the loop above writes bytes 0 to 6 and this one
    // bytes 6 to 8.
    for (; count > 0; --count, out += Bytes) {
        const uint8x8_t pixel = vmovn_u16(vcombine_u16(mixed(), vdup_n_u16(0)));
        std::memcpy(out, &pixel, Bytes);
    }
}

// A column and its neighbour.
template <int Bytes>
uint16x4_t mixAcross(uint16x8_t columns, uint16x4_t fx) {
    const uint16x4_t left = vget_low_u16(columns), rest = vget_high_u16(columns);
    // The neighbour starts at value 4 for 32 bits and at value 3 for 24 bits, where vext picks
    // values 3 to 6 and the last is surplus.
    const uint16x4_t right = Bytes == 4 ? rest : vext_u16(left, rest, 3);
    // left * 256 - left * fx + right * fx, in 32 bits. The values already carry a factor of 256
    // from mixing the rows, hence the shift by 16.
    return vshrn_n_u32(vmlal_u16(vmlsl_u16(vshll_n_u16(left, 8), left, fx), right, fx), 16);
}

template <int Bytes>
void mixPixelsNeon(uint8_t* out, const Run& run, const Reachable& source) {
    uint32_t u = source.across(run.u), v = source.down(run.v);
    writePixels<Bytes>(out, run.count, [&] {
        const uint8_t* const upper =
            source.first() + ptrdiff_t(v >> kFraction) * source.pitch() + ptrdiff_t(u >> kFraction) * Bytes;
        // Two pixels of 24 bits are shorter than a vector. What is too much lies between the rows.
        constexpr int kSpare = 8 - 2 * Bytes;
        // For 24 bits the upper load runs 2 bytes past its pixels, and the lower one starts 2
        // bytes early and is shifted back by vext. Both thus stay between the first byte of the
        // upper row and the last one needed of the lower.
        const uint8x8_t a = vld1_u8(upper), b = vld1_u8(upper + source.pitch() - kSpare);
        const uint8x8_t c = vext_u8(b, b, kSpare);
        const uint8x8_t fy = vdup_n_u8(static_cast<uint8_t>(weight(v)));
        const uint16x8_t rows = vmlal_u8(vmlsl_u8(vshll_n_u8(a, 8), a, fy), c, fy);
        const uint16x4_t fx = vdup_n_u16(static_cast<uint16_t>(weight(u)));
        u += run.du;
        v += run.dv;
        return mixAcross<Bytes>(rows, fx);
    });
}

#endif

// All four pixels exist.
template <int Bytes>
void mixPixels(uint8_t* out, const Run& run, const Reachable& source) {
#ifdef ZEL_NEON
    // With a negative pitch the lower row comes first in memory, and the spare bytes of
    // mixPixelsNeon could lie outside the bitmap. Such sources and single bytes take the plain
    // loop.
    if constexpr (Bytes > 1)
        if (source.pitch() > 0) return mixPixelsNeon<Bytes>(out, run, source);
#endif
    uint32_t u = source.across(run.u), v = source.down(run.v);
    for (int32_t i = 0; i < run.count; ++i, out += Bytes, u += run.du, v += run.dv) {
        const uint8_t* const a =
            source.first() + ptrdiff_t(v >> kFraction) * source.pitch() + ptrdiff_t(u >> kFraction) * Bytes;
        const uint8_t* const c = a + source.pitch();
        const uint32_t fx = weight(u), fy = weight(v);
        for (int n = 0; n < Bytes; ++n) out[n] = mix(a[n], a[n + Bytes], c[n], c[n + Bytes], fx, fy);
    }
}

// Upright pictures: two source rows are mixed into one first, then its columns. The same sums, but nearly all of them
// in straight loops. What concerns the columns is made once for all rows.
template <int Bytes>
class UprightRows {
public:
    // False: not worth it, or no memory.
    bool prepare(const Run& run, const Reachable& source) {
        // Mixing rows touches each source column between the first and the last. At more than
        // three columns per pixel too much of that would be wasted, and a short run does not repay
        // the tables.
        if (run.dv != 0 || run.count < kLeast || run.du > kSteepest || run.du < -kSteepest) return false;
        // Rows may differ in v, which the tables do not hold. The step is not compared, so one
        // object may serve only runs with the same du.
        if (m_ready && run.u == m_run.u && run.count == m_run.count) return true;
        // Stays false until all tables exist, so after a failed allocation the next call starts
        // anew.
        m_ready = false;
        m_run = run;
        // A mirrored picture has a negative du, and then last lies to the left of u; hence the min
        // and max below.
        const uint32_t u = source.across(run.u), last = u + uint32_t(run.count - 1) * run.du;
        m_left = std::min(u, last) >> kFraction;
        // Counts both end columns and the right neighbour of the last one: from column 5 to 9 that
        // makes 9 - 5 + 2 = 6 columns.
        m_mixed = (size_t{std::max(u, last) >> kFraction} - m_left + 2) * Bytes;
        m_rows.reset(new (std::nothrow) uint16_t[m_mixed + kSpill]);
        if (!m_rows) return false;
        // At a step of exactly one pixel the columns follow each other and share one weight, so no
        // tables are needed.
        if (run.du != kOne) {
            m_columns.reset(new (std::nothrow) uint32_t[run.count]);
            m_weights.reset(new (std::nothrow) uint16_t[size_t(run.count) * Bytes + kSpill]);
            if (!m_columns || !m_weights) return false;
            uint32_t position = u;
            for (int32_t i = 0; i < run.count; ++i, position += run.du) {
                m_columns[i] = ((position >> kFraction) - m_left) * Bytes;
                // The weight is repeated for each byte of a pixel, so that mixing can run over
                // values without knowing pixels.
                std::fill_n(&m_weights[size_t(i) * Bytes], Bytes, static_cast<uint16_t>(weight(position)));
            }
        }
        return m_ready = true;
    }

    // Needs a prepare() that returned true for this run, as m_left and the tables come from there;
    // v is read afresh for each row.
    void draw(uint8_t* out, const Run& run, const Reachable& source) {
        const uint32_t v = source.down(run.v);
        const uint16_t fx = static_cast<uint16_t>(weight(source.across(run.u))), fy = static_cast<uint16_t>(weight(v));
        const uint8_t* const upper =
            source.first() + ptrdiff_t(v >> kFraction) * source.pitch() + ptrdiff_t(m_left) * Bytes;
        const size_t drawn = size_t(run.count) * Bytes;
        // With both weights 0, mixing would give back the source bytes, so a shift by whole pixels
        // is a plain copy.
        if (run.du == kOne && fx == 0 && fy == 0) {
            std::memcpy(out, upper, drawn);
            return;
        }
        mixRows(upper, upper + source.pitch(), fy);
        if (run.du == kOne)
            mixNeighbours(out, &m_rows[0], &m_rows[Bytes], fx, drawn);
        else
            mixColumns(out, run.count);
    }

private:
    static constexpr int32_t kLeast = 16, kSteepest = 3 * kOne, kChunk = 64;
    static constexpr int kSpill = 2;  // three values are moved as four, and six as eight

    void mixRows(const uint8_t* upper, const uint8_t* lower, uint16_t fy) {
        uint16_t* const rows = m_rows.get();
        const uint16_t rest = static_cast<uint16_t>(256 - fy);
        // Keeps the full 16 bits, so nothing is rounded before the columns are mixed: 10 and 20
        // with fy 64 give 3200, which is 12.5 * 256.
        for (size_t i = 0; i < m_mixed; ++i) rows[i] = static_cast<uint16_t>(upper[i] * rest + lower[i] * fy);
    }

    static void mixNeighbours(uint8_t* out, const uint16_t* left, const uint16_t* right, uint16_t fx, size_t count) {
        for (size_t i = 0; i < count; ++i) out[i] = mixMixed(left[i], right[i], fx);
    }

    void mixColumns(uint8_t* out, int32_t count) const {
#ifdef ZEL_NEON
        if constexpr (Bytes > 1) {
            const uint32_t* column = m_columns.get();
            const uint16_t *const rows = m_rows.get(), *weights = m_weights.get();
            return writePixels<Bytes>(out, count, [&] {
                // Loads four weights even for 24 bits, where the fourth belongs to the next pixel
                // or to the kSpill values at the end.
                const uint16x4_t fx = vld1_u16(weights);
                weights += Bytes;
                return mixAcross<Bytes>(vld1q_u16(rows + *column++), fx);
            });
        }
#endif
        // The scattered pixels are gathered first, so that the mixing loop below runs straight
        // through. The 4 extra values take what the last 24 bit pixel moves too much.
        uint16_t left[kChunk * Bytes + 4], right[kChunk * Bytes + 4];
        for (int32_t first = 0; first < count; first += kChunk) {
            const int32_t pixels = std::min(kChunk, count - first);
            for (int32_t i = 0; i < pixels; ++i) {
                // In bytes: one value of 16 bits, or four. For 24 bits the fourth is overwritten
                // by the next pixel.
                constexpr size_t kMoved = Bytes == 1 ? 2 : 8;
                const uint16_t* const pixel = &m_rows[m_columns[first + i]];
                std::memcpy(left + i * Bytes, pixel, kMoved);
                std::memcpy(right + i * Bytes, pixel + Bytes, kMoved);
            }
            const uint16_t* const weights = &m_weights[size_t(first) * Bytes];
            uint8_t* const to = out + size_t(first) * Bytes;
            for (int32_t i = 0; i < pixels * Bytes; ++i) to[i] = mixMixed(left[i], right[i], weights[i]);
        }
    }

    bool m_ready = false;
    Run m_run = {};
    uint32_t m_left = 0;
    size_t m_mixed = 0;
    std::unique_ptr<uint16_t[]> m_rows, m_weights;
    std::unique_ptr<uint32_t[]> m_columns;
};

// Where at least one of the four pixels is missing.
template <int Bytes>
class Border {
public:
    Border(const LAYER& from, const uint8_t* background, INTER_MODE mode)
        : m_from(from), m_background(background), m_mode(mode) {}

    void draw(uint8_t* out, const Run& run) const {
        uint32_t u = run.u, v = run.v;
        for (int32_t i = 0; i < run.count; ++i, out += Bytes, u += run.du, v += run.dv) {
            const int64_t x = wrapped(u) >> kFraction, y = wrapped(v) >> kFraction;
            const __tag_rect& rect = m_from.rect;
            // One column left of the layer still has its right neighbour inside, and likewise one
            // row above. For a layer from 10 to 20, x from 9 to 19 is mixed.
            if (x >= int64_t{rect.left} - 1 && x < rect.right && y >= int64_t{rect.top} - 1 && y < rect.bottom)
                mixWhatIsThere(out, x, y, weight(u), weight(v));
            else
                drawBeyond(out, x, y);
        }
    }

private:
    // The layer must not be empty, or the limits of the clamp would be crossed.
    const uint8_t* nearest(int64_t x, int64_t y) const {
        const __tag_rect& rect = m_from.rect;
        return pixelAt(m_from, std::clamp<int64_t>(x, rect.left, int64_t{rect.right} - 1),
                       std::clamp<int64_t>(y, rect.top, int64_t{rect.bottom} - 1));
    }

    void mixWhatIsThere(uint8_t* out, int64_t x, int64_t y, uint32_t fx, uint32_t fy) const {
        const uint8_t* pixels[4];
        bool missing[4];
        for (int i = 0; i < 4; ++i) {
            // Goes through here, right, below and across, the order in which mix() takes its
            // values.
            const int64_t atX = x + i % 2, atY = y + i / 2;
            const __tag_rect& rect = m_from.rect;
            pixels[i] = nearest(atX, atY);
            missing[i] = atX < rect.left || atX >= rect.right || atY < rect.top || atY >= rect.bottom;
        }
        for (int n = 0; n < Bytes; ++n) {
            uint32_t value[4];
            for (int i = 0; i < 4; ++i) {
                value[i] = pixels[i][n];
                // Without a background the pixel already in the target shows through; out[n] is
                // read here before it is written below. In the other modes a missing pixel keeps
                // the color of the nearest one.
                if (missing[i] && m_mode == kBilinearBackground) value[i] = m_background ? m_background[n] : out[n];
                // The color stays and just the alpha fades. With an alpha of 255, fx 128 and the
                // right side missing, 127 remains.
                if (missing[i] && m_mode == kBilinearAlpha && n == 3) value[i] = 0;
            }
            out[n] = mix(value[0], value[1], value[2], value[3], fx, fy);
        }
    }

    // No neighbour is within reach here. In the modes other than fill and alpha, a missing
    // background leaves the target as it was.
    void drawBeyond(uint8_t* out, int64_t x, int64_t y) const {
        if (m_mode == kBilinearFill) {
            std::memcpy(out, nearest(x, y), Bytes);
        } else if (m_mode == kBilinearAlpha) {
            if (m_background) std::memcpy(out, m_background, 3);
            out[3] = 0;
        } else if (m_background) {
            std::memcpy(out, m_background, Bytes);
        }
    }

    const LAYER& m_from;
    const uint8_t* m_background;
    INTER_MODE m_mode;
};

template <int Bytes>
void draw(const LAYER& to, const __tag_rect& area, const LAYER& from, const Walk& walk, const uint8_t* background,
          INTER_MODE mode) {
    const Reachable source(from);
    const Border<Bytes> border(from, background, mode);
    // Lives outside the lambda, so the tables made for one row serve the next ones.
    UprightRows<Bytes> upright;
    // The last column and row are left out, as their pixels lack a right or lower neighbour. A
    // layer from 0 to 10 has its inside at 0 to 8.
    const __tag_rect whole = {from.rect.left, from.rect.top, from.rect.right - 1, from.rect.bottom - 1};
    walk.over(to, area, [&](uint8_t* out, const Run& run) {
        const Span inside = pixelsWithin(run, whole);
        const int32_t begin = static_cast<int32_t>(inside.begin), end = static_cast<int32_t>(inside.end);
        border.draw(out, run.first(begin));
        if (begin < end) {
            uint8_t* const first = out + ptrdiff_t{begin} * Bytes;
            const Run inner = run.from(begin).first(end - begin);
            // If prepare() declines or finds no memory, mixPixels draws the run with the same
            // result.
            if (walk.keepsColumns() && upright.prepare(inner, source))
                upright.draw(first, inner, source);
            else
                mixPixels<Bytes>(first, inner, source);
        }
        border.draw(out + ptrdiff_t{end} * Bytes, run.from(end));
    });
}

}  // namespace

void drawBilinear(const LAYER& to, const __tag_rect& area, const LAYER& from, const Walk& walk,
                  const uint8_t* background, INTER_MODE mode) {
    // A depth other than 8 or 24 is drawn as four bytes per pixel, so callers must have ruled out
    // further depths.
    const auto drawPixels = from.bitsPerPixel == 8 ? draw<1> : from.bitsPerPixel == 24 ? draw<3> : draw<4>;
    drawPixels(to, area, from, walk, background, mode);
}

}  // namespace TRANSMERGE
