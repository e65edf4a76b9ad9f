/*
 * Reads runs along the rows of the source and splits them into components. setColumns comes first:
 * it finds out whether the source columns are neighbours in memory, and if not it fills the tables
 * of offsets and fractions that the reads use. A read maps the destination row to the source,
 * fetches one row or blends two, and adds chroma from the nearest sample. For bilinear stages the
 * last two rows blended across are kept, so an object must not be shared by threads.
 */
#include "imagelib/postprocess/portable/source_rows.h"

#include <algorithm>
#include <cstring>

#include "imagelib/postprocess/pixel_layout.h"
#include "imagelib/postprocess/portable/pixels.h"

namespace postprocess::portable {
namespace {

// Marks an empty slot of the row cache; no source row has this number.
constexpr int64_t kNoRow = INT64_MIN;

}  // namespace

SourceRows::SourceRows(const StagePlan& plan, const SourceBinding& source, const Rect& band)
    : m_plan(plan),
      m_source(source),
      m_band(band),
      m_across(SourceAxis::across(plan)),
      m_down(SourceAxis::down(plan)) {}

SourceAxis::Position SourceRows::rowPosition(int64_t row) const {
    return m_plan.walk.doubled ? m_down.doubled(m_band.top, row) : m_down[row];
}

const uint8_t* SourceRows::sample(int component, int64_t x, int64_t y) const {
    const PixelLayout& layout = m_plan.src;
    return moved(m_source.component[component],
                 floorDiv(y, layout.subY[component]) * m_source.pitch[component] + columnOffset(layout, component, x));
}

void SourceRows::setColumns(int64_t left, int count) {
    const PixelLayout& layout = m_plan.src;
    const bool palette = layout.family == Family::Palette;
    m_count = count;
    // Cached rows belong to the columns they were read for, so new columns make both invalid.
    m_rowOf[0] = m_rowOf[1] = kNoRow;

    const auto position = [&](int64_t column) {
        return m_plan.walk.doubled ? m_across.doubled(m_band.left, column) : m_across[column];
    };
    m_first = position(left).at;
    m_contiguous = !palette && m_across.follows(left, count);
    // The offset tables keep their old contents here, so nothing may use them while m_contiguous
    // is set.
    if (m_contiguous) return;

    // Pixels smaller than a byte have no address of their own: offsets into palette rows are columns, counted from the
    // first pixel of a byte.
    const auto offset = [&](int c, int64_t column) {
        // With m_first at 13 the count starts at column 8, so column 15 gets offset 7.
        if (palette) return static_cast<int32_t>(column - (m_first & ~int64_t{7}));
        return static_cast<int32_t>(columnOffset(layout, c, column) - columnOffset(layout, c, m_first));
    };
    for (int i = 0; i < count; ++i) {
        const SourceAxis::Position column = position(left + i);
        m_at[i] = offset(0, column.at);
        m_next[i] = offset(0, column.next);
        m_fraction[i] = column.fraction;
        if (layout.components == 3) m_chroma[i] = offset(1, column.at);
    }
}

void SourceRows::copyPixels(int64_t row, uint8_t* pixels) {
    // Works through the offsets, so it is for runs where wholeRow gives null.
    gatherPixels(pixels, sample(0, m_first, rowPosition(row).at), m_at, m_count, m_plan.src.step[0]);
}

void SourceRows::readPacked(int64_t y, const int32_t* offsets, Line& line) const {
    const PixelLayout& layout = m_plan.src;
    if (layout.family == Family::Palette) {
        // Eight pixels of `bits` bits fill `bits` bytes: at 4 bits, column 13 belongs to the group
        // that starts at byte 4.
        const int64_t firstByte = (m_first >> 3) * layout.bits;
        return unpackPalette(line, moved(m_source.component[0], y * m_source.pitch[0] + firstByte), offsets, m_count,
                             layout.bits, m_plan.palette);
    }
    const uint8_t* first = sample(0, m_first, y);
    const int bytes = layout.step[0];
    if (m_contiguous) return unpackPixels(line, first, m_count, layout, bytes);
    alignas(64) uint8_t pixels[kRun * 4];
    if (bytes == 3)
        gatherPixels24(pixels, first, offsets, m_count);
    else
        gatherPixels(pixels, first, offsets, m_count, bytes);
    // gatherPixels24 leaves the pixels four bytes apart, the other routine at their own size.
    unpackPixels(line, pixels, m_count, layout, bytes == 3 ? 4 : bytes);
}

void SourceRows::readLuma(int64_t y, const int32_t* offsets, uint8_t* luma) const {
    const PixelLayout& layout = m_plan.src;
    const uint8_t* first = sample(0, m_first, y);
    if (!m_contiguous) return gatherPixels(luma, first, offsets, m_count, 1);
    if (!layout.pairedLuma) return copySamples(luma, first, layout.step[0], m_count);
    // Paired luma is not evenly spaced, so each column's offset is computed and taken relative to
    // the first one's.
    const int64_t before = columnOffset(layout, 0, m_first);
    for (int i = 0; i < m_count; ++i) luma[i] = first[columnOffset(layout, 0, m_first + i) - before];
}

void SourceRows::readChroma(int64_t y, Line& line, bool mayPair) const {
    const PixelLayout& layout = m_plan.src;
    const int sub = layout.subX[1];
    // Pairs have to start on an even column, or the two pixels of a pair would belong to different
    // samples.
    line.pairedChroma = m_contiguous && mayPair && sub == 2 && (m_first & 1) == 0;
    for (int c = 1; c < 3; ++c) {
        uint8_t* const to = line.component[c];
        if (layout.family == Family::Grey) {
            std::memset(to, 128, m_count);
            continue;
        }
        const uint8_t* first = sample(c, m_first, y);
        if (!m_contiguous) {
            gatherPixels(to, first, m_chroma, m_count, 1);
            continue;
        }
        const int64_t firstSample = floorDiv(m_first, sub);
        // Counts samples touched, not pixels divided by `sub`: four pixels from column 3 at two
        // per sample touch samples 1, 2 and 3.
        const int samples = static_cast<int>(floorDiv(m_first + m_count - 1, sub) - firstSample) + 1;
        if (sub == 1 || line.pairedChroma) {
            copySamples(to, first, layout.step[c], samples);
            continue;
        }
        uint8_t once[kRun];
        copySamples(once, first, layout.step[c], samples);
        // The fourth argument is how many pixels the first sample still covers: from column 3 at
        // two per sample it is (1 + 1) * 2 - 3 = 1.
        spreadSamples(to, once, sub, static_cast<int>((firstSample + 1) * sub - m_first), m_count);
    }
}

// One source row, interpolated across when the stage is bilinear. Chroma is left out.
void SourceRows::readAcross(int64_t y, Line& line) {
    const bool rgb = m_plan.src.rgb();
    const auto readAt = [&](const int32_t* offsets, Line& to) {
        rgb ? readPacked(y, offsets, to) : readLuma(y, offsets, to.component[0]);
    };
    // Contiguous runs have a step of exactly one pixel, where the bilinear shift of the origin
    // cancels out and each fraction is 0, so there is nothing to blend.
    if (!m_plan.bilinear || m_contiguous) return readAt(m_at, line);
    if (!rgb && m_plan.src.step[0] == 1) {
        alignas(64) uint8_t pairs[2 * kRun];
        gatherPairs(pairs, sample(0, m_first, y), m_at, m_next, m_count);
        return interpolate(line.component[0], pairs, m_fraction, m_count);
    }
    Line left, right;
    readAt(m_at, left);
    readAt(m_next, right);
    for (int c = 0; c < interpolated(); ++c)
        interpolate(line.component[c], left.component[c], right.component[c], m_fraction, m_count);
}

const Line& SourceRows::interpolatedAcross(int64_t y) {
    for (int i = 0; i < 2; ++i) {
        if (m_rowOf[i] != y) continue;
        // A hit also makes the other slot the next to be replaced. A caller can thus hold the
        // returned row while it asks for one more, but not for two.
        m_oldest = 1 - i;
        return m_rows[i];
    }
    const int slot = m_oldest;
    readAcross(y, m_rows[slot]);
    m_rowOf[slot] = y;
    m_oldest = 1 - slot;
    return m_rows[slot];
}

void SourceRows::expect(int64_t row) const {
    const SourceAxis::Position y = rowPosition(row);
    // The last entry of m_next is the furthest offset of the run, as columns do not decrease from
    // left to right.
    expectRows(sample(0, m_first, y.at), m_source.pitch[0], y.fraction != 0 ? 2 : 1, m_next[m_count - 1]);
}

void SourceRows::read(int64_t row, Line& line) { read(row, line, false); }
void SourceRows::borrow(int64_t row, Line& line) { read(row, line, true); }

void SourceRows::read(int64_t row, Line& line, bool mayBorrow) {
    const PixelLayout& layout = m_plan.src;
    const SourceAxis::Position y = rowPosition(row);
    line.luma = line.component[0];
    // Needs offsets in bytes: contiguous runs have none, and those of palettes count columns.
    if (!m_contiguous && layout.family != Family::Palette) expect(row + 1);
    // Luma can stay in the source just when its bytes are neighbours and need no blending;
    // otherwise it is copied into the line.
    if (mayBorrow && m_contiguous && !layout.rgb() && layout.step[0] == 1 && !m_plan.bilinear) {
        line.luma = sample(0, m_first, y.at);
    } else if (!m_plan.bilinear) {
        readAcross(y.at, line);
    } else {
        const Line& upper = interpolatedAcross(y.at);
        // `upper` stays valid during the second call, which replaces the other slot. After rows 5
        // and 6, a request for 6 and 7 finds 6 and overwrites 5.
        const Line& lower = y.fraction ? interpolatedAcross(y.next) : upper;
        for (int c = 0; c < interpolated(); ++c)
            interpolate(line.component[c], upper.component[c], lower.component[c], y.fraction, m_count);
    }
    if (!layout.rgb()) readChroma(y.at, line, mayBorrow);
}

}  // namespace postprocess::portable
