#pragma once

#include "imagelib/postprocess/portable/line.h"
#include "imagelib/postprocess/portable/source_axis.h"

namespace postprocess::portable {

// What SourceRows does, for stages that exchange the axes: a run goes down the source and becomes a row of the
// destination. Neighbouring runs find the lines that they need in the cache.
class SourceColumns {
public:
    // Palettes and paired luma have no fixed distance from pixel to pixel, and offsets have 32 bits.
    static bool suits(const StagePlan& plan, const SourceBinding& source);
    SourceColumns(const StagePlan& plan, const SourceBinding& source);

    // The following calls are for `count` pixels from row `top`, at most kShortRun.
    void setRows(int64_t top, int count);
    void read(int64_t column, Line& line) const;
    // Pixels as they lie in memory, for plans with samePixels.
    void copyPixels(int64_t column, uint8_t* pixels) const;

private:
    void readAt(int64_t x, const int32_t* offsets, Line& line) const;
    void readBetween(const SourceAxis::Position& x, const int32_t* offsets, Line& line) const;
    const uint8_t* sample(int component, int64_t x) const;
    int interpolated() const { return !m_plan.src.rgb() ? 1 : m_plan.src.bits == 32 ? 4 : 3; }

    const StagePlan& m_plan;
    const SourceBinding& m_source;
    const SourceAxis m_across, m_down;
    int m_count = 0;
    int64_t m_first = 0;  // source row of the first pixel; offsets count from there
    int32_t m_at[kShortRun], m_next[kShortRun], m_chroma[2][kShortRun];
    uint16_t m_fraction[kShortRun];
};

}  // namespace postprocess::portable
