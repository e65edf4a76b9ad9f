#pragma once

#include "imagelib/postprocess/arm/loop_parts.h"
#include "imagelib/postprocess/arm/pixel_reader.h"
#include "imagelib/postprocess/arm/pixel_writer.h"

namespace arm {

// Emits a whole routine: it follows the plan's walk through a band, block by block. Only positions, addresses and the
// steps between them are computed here.
class LoopWriter {
public:
    // `tableAt` is where the first pass found the table; the first pass itself gives anything.
    LoopWriter(const StagePlan& plan, MDynWriter& writer, uint32_t tableAt);

    // Answers where the table begins.
    uint32_t write();

private:
    void begin();
    void storeStart(Register edge, int64_t dstOrg, int64_t srcOrg, int64_t step, int32_t positionSlot);
    void bindDestination(int c);
    void end();

    void beginRow();
    void beginSourceRow(int row);
    void beginDestinationRow(int row);
    void writeColumns();

    const StagePlan& m_plan;
    Assembler m_code;
    HeldWords m_held;
    PixelReader m_reader;
    PixelWriter m_writer;
    uint32_t m_tableAt;
};

}  // namespace arm
