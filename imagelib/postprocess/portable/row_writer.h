#pragma once

#include "imagelib/postprocess/portable/line.h"
#include "imagelib/postprocess/portable/target_rows.h"

namespace postprocess::portable {

// Converts the colours of one row of a run and stores it. The line is used up.
class RowWriter {
public:
    RowWriter(const StagePlan& plan, TargetRows& target) : m_plan(plan), m_target(target) {}
    // `picks` are the pixels that store chroma.
    void write(int64_t row, Line& line, int count, const Picks& picks);

private:
    void writeYuv(int64_t row, Line& line, int count, const Picks& picks);
    void writeRgbAsYuv(int64_t row, const Line& line, int count, const Picks& picks);
    void convert(uint8_t* to, const uint8_t* red, const uint8_t* green, const uint8_t* blue, int count, int c) const;

    const StagePlan& m_plan;
    TargetRows& m_target;
};

}  // namespace postprocess::portable
