#pragma once

#include "imagelib/postprocess/arm/colour_table.h"
#include "imagelib/postprocess/arm/held_words.h"
#include "imagelib/postprocess/arm/loop_parts.h"

namespace arm {

// Emits converting a pixel that PixelReader has read, and storing it.
class PixelWriter {
public:
    PixelWriter(const StagePlan& plan, const HeldWords& held, Assembler& code)
        : m_plan(plan), m_held(held), m_code(code) {}

    // Once for each row of blocks, before its columns.
    void beginRow();
    void write(const BlockWalk::Pixel& pixel);
    void writeWhole(const BlockWalk::Pixel& pixel);

private:
    struct Address {
        Register base;
        Operand offset;
    };

    void writeRgb(const BlockWalk::Pixel& pixel, const Colour& colour);
    void writeYuv(const BlockWalk::Pixel& pixel);
    void pack(Register to, const Colour& colour);
    // Value and, of three bytes, the highest one in a register of its own.
    void storeValue(int row, int column, Register value, Register third);
    void storeSample(int row, int column, int c, Register value);

    // Where several pixels of a band write one chroma sample, only the last one needs to compute it.
    bool onlyLastCounts(int pixels) const;
    void compareToLast(Register place, int towards, int32_t endSlot);

    Address address(int row, int column, int c);

    const StagePlan& m_plan;
    const HeldWords& m_held;
    Assembler& m_code;
};

}  // namespace arm
