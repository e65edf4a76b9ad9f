/*
 * Emits the conversion of a pixel held in registers and its store at the true place in the
 * destination, mirrored or transposed. RGB is stored byte by byte or packed into one value, YUV
 * sample by sample, with chroma only for pixels that the walk marks. Each store works out its
 * address anew in r12 and lr, so neither register keeps a value across a store.
 */
#include "imagelib/postprocess/arm/pixel_writer.h"

namespace arm {

void PixelWriter::write(const BlockWalk::Pixel& pixel) {
    switch (m_plan.kind) {
        case Kind::YuvToRgb:
            return writeRgb(pixel, makeRgb(m_plan, m_code));
        case Kind::RgbToRgb:
            return writeRgb(pixel, {{kComponent[0], kComponent[1], kComponent[2]}, {8, 8, 8}});
        case Kind::YuvToYuv:
        case Kind::RgbToYuv:
            return writeYuv(pixel);
    }
}

void PixelWriter::writeWhole(const BlockWalk::Pixel& pixel) { storeValue(pixel.row, pixel.column, r0, r1); }

void PixelWriter::writeRgb(const BlockWalk::Pixel& pixel, const Colour& colour) {
    if (m_plan.dst.bits == 24 && wholeBytes(m_plan.dst)) {
        const Address place = address(pixel.row, pixel.column, 0);
        m_code.add(r12, place.base, place.offset);
        for (int c = 0; c < 3; ++c) m_code.strb(colour.component[c], r12, m_plan.dst.field[c].position / 8);
        return;
    }
    // kComponent[0] may be overwritten, as each pixel reads its own.
    const Register value = colour.component[0] == r0 ? kComponent[0] : r0;
    pack(value, colour);
    // Shifted once, ahead of the loops: storeValue takes the low two bytes from `value` and the
    // third from r3.
    if (m_plan.dst.bits == 24) m_code.mov(r3, lsr(value, 16));
    // When doubled, the pixel in column 1 of row 0 fills columns 2 and 3 of rows 0 and 1.
    const int scale = m_plan.walk.doubled ? 2 : 1;
    for (int down = 0; down < scale; ++down)
        for (int right = 0; right < scale; ++right)
            storeValue(pixel.row * scale + down, pixel.column * scale + right, value, r3);
}

void PixelWriter::pack(Register to, const Colour& colour) {
    bool begun = false;
    for (int c = 0; c < 3; ++c) {
        const postprocess::BitField& field = m_plan.dst.field[c];
        const Register component = colour.component[c];
        // From 8 bits to 5 this shifts by 3, spoiling the component's register. No mask follows,
        // so a component with more bits than stated would run into the next field.
        if (colour.bits[c] > field.size) m_code.mov(component, lsr(component, colour.bits[c] - field.size));
        if (begun)
            m_code.orWith(to, to, lsl(component, field.position));
        else
            m_code.mov(to, lsl(component, field.position));
        begun = true;
    }
    const int alphaAt = m_plan.dst.alphaAt;
    if (alphaAt < 0) return;
    if (m_plan.src.alphaAt >= 0)
        m_code.orWith(to, to, lsl(kAlpha, alphaAt));
    else if (m_plan.alpha)
        m_code.orWith(to, to, uint32_t{m_plan.alpha} << alphaAt);
}

void PixelWriter::storeValue(int row, int column, Register value, Register third) {
    const Address place = address(row, column, 0);
    m_code.add(r12, place.base, place.offset);
    if (m_plan.dst.bits == 32) return m_code.str(value, r12);
    m_code.strh(value, r12);
    if (m_plan.dst.bits == 24) m_code.strb(third, r12, 2);
}

void PixelWriter::writeYuv(const BlockWalk::Pixel& pixel) {
    const bool fromRgb = m_plan.kind == Kind::RgbToYuv;
    // Goes to r0 and not over the component, since chroma is still to be computed from R, G and B.
    if (fromRgb)
        makeYuv(m_plan, m_code, 0, r0);
    else if (m_plan.mapsYuv)
        m_code.ldrb(kComponent[0], kTable, kComponent[0]);
    storeSample(pixel.row, pixel.column, 0, fromRgb ? r0 : kComponent[0]);

    if (m_plan.dst.components == 1 || !pixel.storesChroma) return;
    const bool skipsColumns = onlyLastCounts(m_plan.dstSubX), skipsRows = onlyLastCounts(m_plan.dstSubY);
    if (skipsColumns) compareToLast(kPlace, towardsNext(m_plan), offsetof(Frame, lastPlace));
    // The row is looked at only if the column passed, so a failed column stays NotEqual and the
    // one jump serves both.
    if (skipsRows) (skipsColumns ? m_code.when(Condition::Equal) : m_code).cmp(kSkipsChroma, 0u);
    Assembler::Jump pastChroma = {};
    if (skipsColumns || skipsRows) pastChroma = m_code.when(Condition::NotEqual).jump();
    for (int c = 1; c < 3; ++c) {
        if (fromRgb) makeYuv(m_plan, m_code, c, r0);
        storeSample(pixel.row, pixel.column, c, fromRgb ? r0 : kComponent[c]);
    }
    m_code.land(pastChroma);
}

// In other cases each pixel marked for it stores its chroma. The parity test in compareToLast fits
// groups of 2 only.
bool PixelWriter::onlyLastCounts(int pixels) const {
    return m_plan.kind == Kind::RgbToYuv && m_plan.walk.count == 1 && pixels == 2;
}

void PixelWriter::beginRow() {
    if (m_plan.dst.components == 1 || !onlyLastCounts(m_plan.dstSubY)) return;
    m_code.ldr(r12, sp, offsetof(Frame, rowPlace));
    compareToLast(r12, towardsNextRow(m_plan), offsetof(Frame, endPlace));
    // This move must leave the flags alone, as the conditional one after it still depends on the
    // comparison.
    m_code.mov(kSkipsChroma, 1u);
    m_code.when(Condition::Equal).mov(kSkipsChroma, 0u);
}

// Equal when the next pixel has another sample, or there is none. Uses r0 and lr.
void PixelWriter::compareToLast(Register place, int towards, int32_t endSlot) {
    m_code.addConstant(lr, place, towards);
    m_code.cmp(lr, m_held.get(endSlot, r0));
    // Going up, 5 to 6 leaves sample 2, as 6 is even. Going down, 6 to 5 leaves sample 3, as 6 is
    // even, but 5 to 4 stays in sample 2.
    m_code.when(Condition::NotEqual).tst(towards > 0 ? lr : place, 1);
}

void PixelWriter::storeSample(int row, int column, int c, Register value) {
    const Address place = address(row, column, c);
    m_code.strb(value, place.base, place.offset);
}

// In r12 and lr. Columns are measured from column 0 of the destination, so that a sample is found by its true place.
PixelWriter::Address PixelWriter::address(int row, int column, int c) {
    const int32_t rowSlot = slot(offsetof(Frame, dstRow), row, c);
    Register place = kPlace;
    if (column) m_code.addConstant(place = lr, kPlace, column * towardsNext(m_plan));
    if (m_plan.transpose) {
        const Register sample = sampleIndex(m_code, m_plan.dst.subY[c], place, r1);
        // The product gets a register other than its first factor's, which older cores require.
        // After the multiplication the sample number is spent, so the row pointer may take its
        // register.
        const Register distance = sample == lr ? r12 : lr, base = sample == lr ? lr : r12;
        m_code.mul(distance, sample, m_held.get(slot(offsetof(Frame, dstPitch), 0, c), distance));
        return {m_held.get(rowSlot, base), distance};
    }
    const Operand offset = columnOffset(m_code, m_plan.dst, c, place, r12);
    // The row pointer must not be loaded over an offset that lies in lr.
    return {m_held.get(rowSlot, offset.reg == lr ? r12 : lr), offset};
}

}  // namespace arm
