/*
 * Emits the reading and writing of pixels, widened to 8 bits per component in registers. The
 * layout is settled while code is written, so the finished loop has no tests for it. Position in a
 * block and whether kPacked has begun are also tracked then, so write() has to be called once per
 * pixel, in the order of the pixels.
 */
#include "imagelib/effects/arm/pixels.h"

#include <algorithm>

namespace effects::arm {

Pixels::Pixels(const PixelLayout& layout, int plane, bool inBlocks, Assembler& code) : m_layout(layout), m_code(code) {
    if (isRgb(layout)) {
        m_count = 3;
        m_bytes = layout.sampleBytes[0];
        // True with 5 bits per component in 16, or 8 in 32; false for 5, 6 and 5 bits in 16.
        m_hasOther = layout.componentSize[0] + layout.componentSize[1] + layout.componentSize[2] < 8 * m_bytes;
        std::ranges::sort(m_order, std::greater(), [&](int k) { return layout.componentShift[k]; });
    }
    // A block covers four columns of the picture, so a plane with two columns per sample writes
    // two samples.
    if (inBlocks) m_pixels = 4 / cellOf(layout, plane).across;
}

bool Pixels::canHandle(const PixelLayout& layout) {
    if (!isRgb(layout)) return !isPackedYuv(layout) && layout.horizontal[2] <= 2 && layout.vertical[2] <= 2;
    // Fields of up to 7 bits fit an instruction's constant wherever they lie.
    return layout.sampleBytes[0] > 2 ? hasByteSamples(layout) : *std::ranges::max_element(layout.componentSize) < 8;
}

void Pixels::read() {
    // Must come first, since readAt() moves kFrom on.
    if (m_bytes == 4) m_code.ldrb(kOther, kFrom, static_cast<int32_t>(alphaByte(m_layout)));
    readAt(kFrom, kComponent, kOther);
    if (m_bytes != 2 || !m_hasOther) return;
    for (int k = 0; k < m_count; ++k) m_code.clear(kOther, kOther, m_layout.componentMask[k]);
}

void Pixels::readAt(Register pointer, const Register (&to)[3], Register word) {
    for (int i = 0; i < m_count; ++i) readNext(i, to[m_order[i]], pointer, word);
}

int Pixels::readNext(int i, Register to, Register pointer, Register word) {
    const int k = m_order[i];
    if (m_bytes == 2) {
        // Loaded for the first component only, so calls must begin with i = 0 and leave `word`
        // alone until the last.
        if (i == 0) m_code.ldrh(word, pointer, Then{2});
        // Brings the field's top bit to bit 7. Five bits at 11 go right by 8, five bits at 0 go
        // left by 3; a full field of 31 becomes 248.
        const int left = 8 - m_layout.componentSize[k] - m_layout.componentShift[k];
        m_code.andWith(to, word, m_layout.componentMask[k]);
        if (left) m_code.mov(to, left > 0 ? lsl(to, left) : lsr(to, -left));
        return k;
    }
    const int place = m_count == 1 ? 0 : byteOf(k);
    if (place == 0) {
        m_code.ldrb(to, pointer, Then{m_bytes});
    } else {
        m_code.ldrb(to, pointer, place);
        // If the first byte is no component, as with shifts of 8, 16 and 24, no load has moved the
        // pointer.
        if (i == m_count - 1) m_code.addConstant(pointer, pointer, m_bytes);
    }
    return k;
}

void Pixels::pack(Register bits, int place) {
    // The first part replaces what the register had, so it needs no clearing.
    if (m_isPacking)
        m_code.orWith(kPacked, kPacked, lsl(bits, place));
    else
        m_code.mov(kPacked, lsl(bits, place));
    m_isPacking = true;
}

void Pixels::store(int bytes) {
    if (bytes == 4) m_code.str(kPacked, kTo, Then{4});
    if (bytes == 2) m_code.strh(kPacked, kTo, Then{2});
    m_isPacking = false;
}

void Pixels::write() {
    const bool inBlocks = m_pixels > 1;
    const int all = m_pixels * m_bytes, first = m_written;
    m_written = (m_written + m_bytes) % all;
    if (m_bytes == 2 || m_bytes == 4) {
        // In blocks the second 16-bit pixel goes to the upper half of the word.
        const int place = first % 4 * 8;
        for (int k = 0; k < 3; ++k) {
            if (m_bytes == 2) m_code.mov(kComponent[k], lsr(kComponent[k], 8 - m_layout.componentSize[k]));
            pack(kComponent[k], place + m_layout.componentShift[k]);
        }
        if (m_hasOther) pack(kOther, m_bytes == 2 ? place : static_cast<int>(alphaByte(m_layout)) * 8);
        // The first 16-bit pixel of a pair is not stored yet; it waits in kPacked for the second.
        if (m_bytes == 4 || !inBlocks || place) store(inBlocks ? 4 : m_bytes);
        return;
    }
    if (!inBlocks) {
        for (int i = 0; i < m_count; ++i) {
            const int place = m_count == 1 ? 0 : byteOf(m_order[i]);
            if (place)
                m_code.strb(kComponent[m_order[i]], kTo, place);
            else
                m_code.strb(kComponent[m_order[i]], kTo, Then{m_bytes});
        }
        return;
    }
    // Bytes in the order of memory fill one word after the other.
    for (int i = m_count - 1, at = first; i >= 0; --i, ++at) {
        // With 3 bytes, the second pixel begins at byte 3: that fills the first word, which is
        // stored, and its other two bytes begin the next. Four pixels make three words.
        pack(kComponent[m_order[i]], at % 4 * 8);
        if (at % 4 == 3 || at == all - 1) store(at % 4 + 1);
    }
}

}  // namespace effects::arm
