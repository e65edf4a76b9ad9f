#pragma once

#include "imagelib/effects/effect.h"
#include "imagelib/postprocess/arm/assembler.h"

namespace effects::arm {

using namespace ::arm;

// The registers of all loops. Bodies have r8 to r12 and lr for themselves.
inline constexpr Register kFrom = r0, kTo = r1, kEnd = r2;
inline constexpr Register kComponent[3] = {r4, r5, r6};  // widened to 8 bits; planes have the first only
inline constexpr Register kOther = r3;                   // alpha, and bits that mean nothing, as they were
inline constexpr Register kPacked = r7;                  // scratch between reading and writing in single pixels only

// Reads and writes the pixels of packed RGB, or the samples of one plane.
class Pixels {
public:
    Pixels(const PixelLayout& layout, int plane, bool inBlocks, Assembler& code);

    static bool canHandle(const PixelLayout& layout);

    int count() const { return m_count; }     // components of a pixel
    int perStep() const { return m_pixels; }  // pixels that one turn of the loop writes
    int bytes() const { return m_bytes; }

    // The pixel at kFrom, which moves on to the next one.
    void read();
    // A pixel elsewhere, whose pointer moves on. `word` keeps 16-bit pixels in between.
    void readAt(Register pointer, const Register (&to)[3], Register word);
    // The same one component after the other, for i from 0 to count - 1. Answers which it was.
    int readNext(int i, Register to, Register pointer, Register word);
    // The components, each from 0 to 255, become the next pixel at kTo. They are lost.
    void write();

private:
    int byteOf(int component) const { return m_layout.componentShift[component] / 8; }
    void pack(Register bits, int place);
    void store(int bytes);

    const PixelLayout& m_layout;
    Assembler& m_code;
    int m_count = 1, m_bytes = 1, m_pixels = 1;
    int m_order[3] = {0, 1, 2};  // components, the one in the first byte last
    bool m_hasOther = false;
    int m_written = 0;  // bytes of this turn
    bool m_isPacking = false;
};

}  // namespace effects::arm
