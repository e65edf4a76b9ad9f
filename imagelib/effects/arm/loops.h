#pragma once

#include <cstddef>

#include "imagelib/effects/arm/call.h"
#include "imagelib/effects/arm/pixels.h"

namespace effects::arm {

// What loops keep on the stack. Bodies have room of their own behind it.
struct Frame {
    Address call;
    Address line;   // of the row
    int32_t lines;  // that are left, with this one
    int32_t y;
    int32_t own[60];
};
static_assert(sizeof(Frame) == 256);
constexpr int32_t ownWord(int i) { return static_cast<int32_t>(offsetof(Frame, own)) + 4 * i; }

// The last table: what Body::room asked for.
inline constexpr int kRoomTable = 3;

// Writes the loop of one plane, row by row and pixel by pixel.
class Loop {
public:
    Loop(const Stage& stage, int plane, bool inBlocks, Assembler& code)
        : stage(stage), code(code), pixels(stage.layout, plane, inBlocks, code), plane(plane) {}

    const Stage& stage;
    Assembler& code;
    Pixels pixels;
    const int plane;
    int rows = 1;  // that one turn writes

    // Which of the stage's tables or values a component goes by: that of its channel, or of the plane.
    int channel(int component) const { return isRgb(stage.layout) ? component : plane; }
    // Pixels of the picture from one sample to the next.
    int across() const { return cellOf(stage.layout, plane).across; }

    // `row` writes what a row needs before its first pixel, with its Line at lr and kFrom and kTo set. It has r3 to r12
    // and lr, and what it leaves from r8 on stays there. `pixel` writes what becomes of one pixel, from pixels.read()
    // to pixels.write().
    template <class Row, class Pixel>
    void write(const Row& row, const Pixel& pixel) {
        const uint32_t nextRow = beginRow();
        row();
        const uint32_t nextPixels = code.here();
        for (int i = 0; i < pixels.perStep(); ++i) pixel();
        code.cmp(kTo, kEnd);
        code.when(Condition::NotEqual).branch(nextPixels);
        endRow(nextRow);
    }

    // to = plus + (a * b >> 16), where b has 16 bits with its sign, and the product 32.
    void addHighProduct(Register to, Register a, Register b, Register plus);
    // to = a * b + plus, where a and b have 16 bits with their signs.
    void addProduct(Register to, Register a, Register b, Register plus);
    void loadTable(Register to, int i);
    // A jump that all rows but the rectangle's first one take. Uses r3 and r4.
    Assembler::Jump jumpAfterFirstRow();
    // Where the rectangle begins in another row, so many below the one whose Line is at lr.
    void loadRow(Register to, int32_t below);
    // The rectangle's first column, in pixels of the picture.
    void loadColumn(Register to);

private:
    uint32_t beginRow();
    void endRow(uint32_t nextRow);
};

}  // namespace effects::arm
