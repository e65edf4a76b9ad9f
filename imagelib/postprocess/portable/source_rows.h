#pragma once

#include "imagelib/postprocess/portable/line.h"
#include "imagelib/postprocess/portable/source_axis.h"
#include "imagelib/postprocess/stage_plan.h"

namespace postprocess::portable {

// Samples the source for a run of destination pixels and splits it into components.
// Columns and rows are those of the destination along the source axes.
class SourceRows {
public:
    // `band` is where the walk begins; only doubled walks count from there.
    SourceRows(const StagePlan& plan, const SourceBinding& source, const Rect& band);

    // The following calls are for `count` pixels from column `left`, at most kRun.
    void setColumns(int64_t left, int count);
    void read(int64_t row, Line& line);
    // The same with as little copying as the source allows: see the line's `luma` and `pairedChroma`.
    void borrow(int64_t row, Line& line);
    // For plans with samePixels: the first pixel of a row, when those of the run follow each other in memory, or null.
    // Then copyPixels collects them.
    const uint8_t* wholeRow(int64_t row) const {
        return m_contiguous ? sample(0, m_first, rowPosition(row).at) : nullptr;
    }
    void copyPixels(int64_t row, uint8_t* pixels);

private:
    SourceAxis::Position rowPosition(int64_t row) const;
    const uint8_t* sample(int component, int64_t x, int64_t y) const;

    void expect(int64_t row) const;
    void readAcross(int64_t y, Line& line);
    const Line& interpolatedAcross(int64_t y);
    void readPacked(int64_t y, const int32_t* offsets, Line& line) const;
    void readLuma(int64_t y, const int32_t* offsets, uint8_t* luma) const;
    void readChroma(int64_t y, Line& line, bool mayPair) const;
    void read(int64_t row, Line& line, bool mayBorrow);
    int interpolated() const { return !m_plan.src.rgb() ? 1 : m_plan.src.bits == 32 ? 4 : 3; }

    const StagePlan& m_plan;
    const SourceBinding& m_source;
    const Rect& m_band;
    const SourceAxis m_across, m_down;

    int m_count = 0;
    int64_t m_first = 0;        // source column of the first pixel; offsets count from its sample
    bool m_contiguous = false;  // source columns follow each other, and there are no offsets
    // A row of a source has less than 2^31 bytes, as its pitch has.
    int32_t m_at[kRun], m_next[kRun], m_chroma[kRun];
    uint16_t m_fraction[kRun];

    // The last two source rows, interpolated across: the next destination row often needs them again.
    Line m_rows[2];
    int64_t m_rowOf[2];
    int m_oldest = 0;
};

}  // namespace postprocess::portable
