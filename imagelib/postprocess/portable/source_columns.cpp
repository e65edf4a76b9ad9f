/*
 * Reads runs that go down the source, for stages that exchange the axes. setRows turns the rows of
 * a run into byte offsets from its first source row, and these serve each column that is read
 * until the next call. A read then needs just the address of its column in that first row, from
 * which the offsets gather one pixel per row. Bilinear stages blend across and then down, while
 * chroma is taken from the nearest sample.
 */
#include "imagelib/postprocess/portable/source_columns.h"

#include <cstdlib>
#include <cstring>

#include "imagelib/postprocess/pixel_layout.h"
#include "imagelib/postprocess/portable/pixels.h"

namespace postprocess::portable {

bool SourceColumns::suits(const StagePlan& plan, const SourceBinding& source) {
    if (plan.src.family == Family::Palette || plan.src.pairedLuma) return false;
    // The most source rows that a run can span, with one more for rounding and one for the lower
    // neighbour. At a step of 0x20000, two rows per pixel, that is twice kShortRun plus 2.
    const int64_t rows = (kShortRun * plan.stepY >> 16) + 2;
    for (int c = 0; c < plan.src.components; ++c)
        if (rows * std::abs(int64_t{source.pitch[c]}) > INT32_MAX) return false;
    return true;
}

SourceColumns::SourceColumns(const StagePlan& plan, const SourceBinding& source)
    : m_plan(plan), m_source(source), m_across(SourceAxis::across(plan)), m_down(SourceAxis::down(plan)) {}

void SourceColumns::setRows(int64_t top, int count) {
    const PixelLayout& layout = m_plan.src;
    m_count = count;
    m_first = m_down[top].at;
    // Chroma offsets count from the sample row that holds the first pixel. With two rows per
    // sample and m_first at 5 this is row 2, so source row 6 lies one pitch further on.
    const int64_t firstSample = floorDiv(m_first, layout.subY[1]);
    for (int i = 0; i < count; ++i) {
        const SourceAxis::Position y = m_down[top + i];
        m_at[i] = static_cast<int32_t>((y.at - m_first) * m_source.pitch[0]);
        m_next[i] = static_cast<int32_t>((y.next - m_first) * m_source.pitch[0]);
        m_fraction[i] = y.fraction;
        if (layout.components == 3)
            for (int c = 1; c < 3; ++c)
                m_chroma[c - 1][i] =
                    static_cast<int32_t>((floorDiv(y.at, layout.subY[c]) - firstSample) * m_source.pitch[c]);
    }
}

const uint8_t* SourceColumns::sample(int component, int64_t x) const {
    const PixelLayout& layout = m_plan.src;
    return moved(m_source.component[component], floorDiv(m_first, layout.subY[component]) * m_source.pitch[component] +
                                                    columnOffset(layout, component, x));
}

void SourceColumns::copyPixels(int64_t column, uint8_t* pixels) const {
    gatherPixels(pixels, sample(0, m_across[column].at), m_at, m_count, m_plan.src.step[0]);
}

void SourceColumns::readAt(int64_t x, const int32_t* offsets, Line& line) const {
    const PixelLayout& layout = m_plan.src;
    const uint8_t* first = sample(0, x);
    if (!layout.rgb()) return gatherPixels(line.component[0], first, offsets, m_count, 1);
    alignas(64) uint8_t pixels[kShortRun * 4];
    // Four bytes at once are fine while a further row lies behind them in memory.
    const bool spare = layout.bits == 24 && m_source.pitch[0] > 0;
    // With a negative pitch the next row lies in front, so the fourth byte of a pixel may be
    // outside the image and the pixels are gathered by their exact size.
    if (spare)
        gatherPixels24(pixels, first, offsets, m_count);
    else
        gatherPixels(pixels, first, offsets, m_count, layout.step[0]);
    unpackPixels(line, pixels, m_count, layout, spare ? 4 : layout.step[0]);
}

void SourceColumns::readBetween(const SourceAxis::Position& x, const int32_t* offsets, Line& line) const {
    // At fraction 0 both neighbours are the same column, so one read is enough.
    if (x.fraction == 0) return readAt(x.at, offsets, line);
    Line left, right;
    readAt(x.at, offsets, left);
    readAt(x.next, offsets, right);
    for (int c = 0; c < interpolated(); ++c)
        interpolate(line.component[c], left.component[c], right.component[c], x.fraction, m_count);
}

void SourceColumns::read(int64_t column, Line& line) const {
    const PixelLayout& layout = m_plan.src;
    const SourceAxis::Position x = m_across[column];
    line.luma = line.component[0];
    if (m_plan.bilinear) {
        Line upper, lower;
        readBetween(x, m_at, upper);
        readBetween(x, m_next, lower);
        for (int c = 0; c < interpolated(); ++c)
            interpolate(line.component[c], upper.component[c], lower.component[c], m_fraction, m_count);
    } else {
        readAt(x.at, m_at, line);
    }
    // RGB has all its components by now. For YUV just the luma was read above.
    if (layout.rgb()) return;
    line.pairedChroma = false;
    for (int c = 1; c < 3; ++c) {
        // Grey sources have no chroma planes, and 128 is the neutral value.
        if (layout.family == Family::Grey)
            std::memset(line.component[c], 128, m_count);
        else
            gatherPixels(line.component[c], sample(c, x.at), m_chroma[c - 1], m_count, 1);
    }
}

}  // namespace postprocess::portable
