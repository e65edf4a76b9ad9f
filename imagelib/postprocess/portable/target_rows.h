#pragma once

#include "imagelib/postprocess/portable/line.h"
#include "imagelib/postprocess/stage_plan.h"

namespace postprocess::portable {

// Some pixels of a run: first, first + stride and so on, the last one wherever the run ends.
struct Picks {
    int count, first, stride, last;
    int operator[](int i) const { return std::min(first + i * stride, last); }
};

// Packs runs of pixels and puts them where turning and mirroring send them.
// Columns and rows are those of the destination along the source axes.
class TargetRows {
public:
    TargetRows(const StagePlan& plan, const Rect& band, uint8_t* const* first, const int32_t* pitch)
        : TargetRows(plan, band, first, pitch, plan.transpose) {}
    // For runs that go down the source, and a band whose axes are exchanged too: both go along the destination's axes.
    static TargetRows alongDestination(const StagePlan& plan, const Rect& band, uint8_t* const* first,
                                       const int32_t* pitch) {
        return {plan, band, first, pitch, false};
    }

    // The following calls are for `count` pixels from column `left`, at most kRun.
    void setColumns(int64_t left, int count);

    // Takes the fourth component for itself.
    void writeRgb(int64_t row, Line& line);
    // Pixels as they lie in memory, for plans with samePixels.
    void writePixels(int64_t row, const uint8_t* pixels);
    // The same for a block, one row of pixels after the other.
    void writeTurned(int64_t row, const uint8_t* pixels, ptrdiff_t pitch, int rows);
    void writeLuma(int64_t row, const uint8_t* luma);

    // The pixels of a run that store the chroma which covers them: the last ones of their samples in this band.
    // None when a later row covers the same samples.
    Picks chromaPicks(int64_t row) const;
    // One value for each pick.
    void writeChroma(int64_t row, const Picks& picks, const uint8_t* cb, const uint8_t* cr);

private:
    TargetRows(const StagePlan& plan, const Rect& band, uint8_t* const* first, const int32_t* pitch, bool transposes);

    // One axis of the source on its way through the destination.
    struct Axis {
        int64_t first;      // destination coordinate of the band's first pixel
        int64_t direction;  // 1 or -1
        int64_t end;        // pixels of the band along it
        int64_t coordinate(int64_t pixel) const { return first + direction * pixel; }
        // Pixels from this one to the last that the same sample covers.
        int64_t untilNext(int64_t pixel, int sub) const;
    };
    uint8_t* sample(int component, int64_t column, int64_t row) const;

    const StagePlan& m_plan;
    const Rect& m_band;
    const bool m_transposes;  // runs become columns of the destination
    const int m_subU, m_subV;
    Axis m_u, m_v;
    uint8_t* m_first[3];
    int64_t m_pitch[3];  // towards greater rows of the destination
    ptrdiff_t m_step;    // from pixel to pixel of a run, in plane 0
    int64_t m_left = 0;  // counted from the band's first column
    int m_count = 0;
    Picks m_picks = {};
};

}  // namespace postprocess::portable
