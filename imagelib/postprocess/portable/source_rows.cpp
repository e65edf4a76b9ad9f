#include "imagelib/postprocess/portable/source_rows.h"

#include <algorithm>
#include <cstring>

#include "imagelib/postprocess/pixel_layout.h"
#include "imagelib/postprocess/portable/pixels.h"

namespace postprocess::portable {
namespace {

constexpr int64_t kNoRow = INT64_MIN;

// a + (b - a) * fraction / 65536, rounded down.
void interpolate(uint8_t* __restrict to, const uint8_t* __restrict a, const uint8_t* __restrict b,
                 const uint16_t* __restrict fraction, int count) {
    for (int i = 0; i < count; ++i) to[i] = static_cast<uint8_t>(a[i] + (((b[i] - a[i]) * fraction[i]) >> 16));
}

void interpolate(uint8_t* __restrict to, const uint8_t* __restrict a, const uint8_t* __restrict b, int fraction,
                 int count) {
    for (int i = 0; i < count; ++i) to[i] = static_cast<uint8_t>(a[i] + (((b[i] - a[i]) * fraction) >> 16));
}

}  // namespace

SourceRows::SourceRows(const StagePlan& plan, const SourceBinding& source, const Rect& band)
    : m_plan(plan), m_source(source), m_band(band) {}

SourceRows::Position SourceRows::position(int64_t pixel, int64_t dstOrg, int64_t srcOrg, int64_t step, bool bilinear,
                                          int64_t low, int64_t high) {
    int64_t q = (pixel - dstOrg) * step + srcOrg * 65536;
    if (bilinear) q += step - (step >> 1) - 0x8000;
    const int64_t x = q >> 16;
    if (x < low) return {low, low, 0};
    if (x >= high - 1) return {high - 1, high - 1, 0};
    const auto fraction = static_cast<uint16_t>(bilinear ? q & 0xffff : 0);
    return {x, x + (fraction != 0), fraction};
}

SourceRows::Position SourceRows::rowPosition(int64_t row) const {
    const Rect& clip = m_plan.srcClip;
    const auto find = [&](int64_t pixel) {
        return position(pixel, m_plan.dstOrgY, m_plan.srcOrgY, m_plan.stepY, m_plan.bilinear, clip.top, clip.bottom);
    };
    if (!m_plan.walk.doubled) return find(row);
    const int64_t y = find(m_band.top).at + ((row - m_band.top) >> 1);
    return {std::min<int64_t>(y, clip.bottom - 1), 0, 0};
}

const uint8_t* SourceRows::sample(int component, int64_t x, int64_t y) const {
    const PixelLayout& layout = m_plan.src;
    return moved(m_source.component[component],
                 floorDiv(y, layout.subY[component]) * m_source.pitch[component] + columnOffset(layout, component, x));
}

void SourceRows::setColumns(int64_t left, int count) {
    const PixelLayout& layout = m_plan.src;
    const Rect& clip = m_plan.srcClip;
    const auto find = [&](int64_t pixel) {
        return position(pixel, m_plan.dstOrgX, m_plan.srcOrgX, m_plan.stepX, m_plan.bilinear, clip.left, clip.right);
    };
    m_count = count;
    m_rowOf[0] = m_rowOf[1] = kNoRow;
    int64_t start = 0;
    if (m_plan.walk.doubled) start = find(m_band.left).at;

    // Pixels smaller than a byte have no address of their own: offsets into palette rows are columns, counted from the
    // first pixel of a byte.
    const bool palette = layout.family == Family::Palette;
    const auto offsetOf = [&](int64_t column) {
        if (palette) return static_cast<ptrdiff_t>(column - (m_first & ~int64_t{7}));
        return static_cast<ptrdiff_t>(columnOffset(layout, 0, column) - columnOffset(layout, 0, m_first));
    };
    for (int i = 0; i < count; ++i) {
        Position column = find(left + i);
        if (m_plan.walk.doubled) {
            column.at = std::min<int64_t>(start + ((left + i - m_band.left) >> 1), clip.right - 1);
            column.next = column.at;
        }
        if (i == 0) m_first = column.at;
        m_at[i] = offsetOf(column.at);
        m_next[i] = offsetOf(column.next);
        m_fraction[i] = column.fraction;
        if (layout.components == 3) m_chroma[i] = columnOffset(layout, 1, column.at) - columnOffset(layout, 1, m_first);
    }
    m_contiguous = !palette && !layout.pairedLuma && !m_plan.bilinear &&
                   m_at[count - 1] == static_cast<ptrdiff_t>(count - 1) * layout.step[0] &&
                   (count < 2 || m_at[1] == layout.step[0]);
}

void SourceRows::copyPixels(int64_t row, uint8_t* pixels) {
    const int bytes = m_plan.src.step[0];
    const uint8_t* first = sample(0, m_first, rowPosition(row).at);
    if (m_contiguous)
        std::memcpy(pixels, first, static_cast<size_t>(m_count) * bytes);
    else
        gatherPixels(pixels, first, m_at, m_count, bytes);
}

void SourceRows::readPacked(int64_t y, const ptrdiff_t* offsets, Line& line) const {
    const PixelLayout& layout = m_plan.src;
    if (layout.family == Family::Palette) {
        const int64_t firstByte = (m_first >> 3) * layout.bits;
        unpackPalette(line, moved(m_source.component[0], y * m_source.pitch[0] + firstByte), offsets, m_count,
                      layout.bits, m_plan.palette);
        return;
    }
    const uint8_t* first = sample(0, m_first, y);
    if (m_contiguous) return unpackPixels(line, first, m_count, layout);
    alignas(64) uint8_t pixels[kRun * 4];
    gatherPixels(pixels, first, offsets, m_count, layout.step[0]);
    unpackPixels(line, pixels, m_count, layout);
}

void SourceRows::readLuma(int64_t y, const ptrdiff_t* offsets, uint8_t* luma) const {
    const uint8_t* first = sample(0, m_first, y);
    if (m_contiguous && m_plan.src.step[0] == 1)
        std::memcpy(luma, first, m_count);
    else
        gatherPixels(luma, first, offsets, m_count, 1);
}

// One source row, interpolated across when the stage is bilinear. Chroma is left out.
void SourceRows::readAcross(int64_t y, Line& line) {
    const bool rgb = m_plan.src.rgb();
    const auto readAt = [&](const ptrdiff_t* offsets, Line& to) {
        rgb ? readPacked(y, offsets, to) : readLuma(y, offsets, to.component[0]);
    };
    if (!m_plan.bilinear) return readAt(m_at, line);
    Line left, right;
    readAt(m_at, left);
    readAt(m_next, right);
    const int components = !rgb ? 1 : m_plan.src.bits == 32 ? 4 : 3;
    for (int c = 0; c < components; ++c)
        interpolate(line.component[c], left.component[c], right.component[c], m_fraction, m_count);
}

const Line& SourceRows::interpolatedAcross(int64_t y) {
    for (int i = 0; i < 2; ++i) {
        if (m_rowOf[i] != y) continue;
        m_oldest = 1 - i;
        return m_rows[i];
    }
    const int slot = m_oldest;
    readAcross(y, m_rows[slot]);
    m_rowOf[slot] = y;
    m_oldest = 1 - slot;
    return m_rows[slot];
}

void SourceRows::read(int64_t row, Line& line) {
    const PixelLayout& layout = m_plan.src;
    const Position y = rowPosition(row);
    if (!m_plan.bilinear) {
        readAcross(y.at, line);
    } else {
        const int components = !layout.rgb() ? 1 : layout.bits == 32 ? 4 : 3;
        const Line& upper = interpolatedAcross(y.at);
        const Line& lower = y.fraction ? interpolatedAcross(y.next) : upper;
        for (int c = 0; c < components; ++c)
            interpolate(line.component[c], upper.component[c], lower.component[c], y.fraction, m_count);
    }
    if (layout.rgb()) return;
    for (int c = 1; c < 3; ++c) {
        if (layout.family == Family::Grey)
            std::memset(line.component[c], 128, m_count);
        else
            gatherPixels(line.component[c], sample(c, m_first, y.at), m_chroma, m_count, 1);
    }
}

}  // namespace postprocess::portable
