#pragma once

#include "imagelib/postprocess/arm/held_words.h"
#include "imagelib/postprocess/arm/loop_parts.h"

namespace arm {

// Emits the reading of one pixel at its source position, nearest or bilinear, into kComponent and kAlpha.
class PixelReader {
public:
    PixelReader(const StagePlan& plan, const HeldWords& held, Assembler& code);

    // Whether positions of this plan can leave what may be read; they are clamped then.
    bool clampsDown() const { return m_clampsDown; }

    // Brings a position inside the clip; uses lr.
    void clamp(Register position, int32_t low, int32_t high);
    // The whole pixel of a position: in `to`, or the position itself.
    Register pixelAt(Register position, Register to);

    // Once for each row of blocks, before its columns.
    void beginRow();
    void read(const BlockWalk::Pixel& pixel);
    // Whole pixels: one value in r0, of 24 bits the third byte in r1.
    void readWhole(const BlockWalk::Pixel& pixel);

private:
    Register positionOf(const BlockWalk::Pixel& pixel);
    void readChroma(int row, Register column);
    void readLuma(int row, Register position);
    void readColour(int row, Register position);

    void locate(Register to, Register column, int32_t rowSlot);
    void locateNeighbours(int row, Register position);
    void fetch(Register to, Register located, int c);
    void fetchBetween(Register to, int row, int c);
    void moveTowards(Register from, Register to, Register fraction);

    const StagePlan& m_plan;
    const HeldWords& m_held;
    Assembler& m_code;
    bool m_clampsAcross, m_clampsDown;
    bool m_bytes;  // components are fetched from memory one by one, not from the pixel's value
    bool m_alpha;
};

}  // namespace arm
