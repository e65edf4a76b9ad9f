/*
 * Emits the code that brings a source pixel into registers: single loads for nearest, four
 * neighbours and three blends for bilinear, or the raw value when pixels are moved whole. A column
 * position is derived from kPosition and turned into an address or a pixel value, from which
 * components are fetched. Row pointers and the downward fraction come from the stack frame and
 * must have been stored before the columns begin.
 */
#include "imagelib/postprocess/arm/pixel_reader.h"

#include <algorithm>
#include <bit>

#include "imagelib/postprocess/arm/colour_table.h"

namespace arm {
namespace {

// The source positions of a frame, from its first pixel to its last.
bool leaves(const StagePlan& plan, int64_t first, int64_t last, int64_t dstOrg, int64_t srcOrg, int64_t step,
            int32_t low, int32_t high) {
    const auto position = [&](int64_t pixel) {
        return (pixel - dstOrg) * step + srcOrg * 65536 + (interpolates(plan) ? step - (step >> 1) - 0x8000 : 0);
    };
    const int64_t end = int64_t{high} * 65536;
    // Testing the two ends is enough as long as steps are not negative. Bilinear may reach the
    // last pixel but no fraction beyond it, which would need a right neighbour: with high at 100,
    // 99.0 is inside and 99 + 1/65536 is not.
    return position(first) < int64_t{low} * 65536 || position(last) >= (interpolates(plan) ? end - 65535 : end);
}

}  // namespace

PixelReader::PixelReader(const StagePlan& plan, const HeldWords& held, Assembler& code)
    : m_plan(plan),
      m_held(held),
      m_code(code),
      m_bytes(!plan.src.rgb() || wholeBytes(plan.src)),
      m_alpha(plan.dst.alphaAt >= 0 && plan.src.alphaAt >= 0) {
    const postprocess::Rect &frame = plan.dstFrame, &clip = plan.srcClip;
    const int32_t left = plan.transpose ? frame.top : frame.left, right = plan.transpose ? frame.bottom : frame.right;
    const int32_t top = plan.transpose ? frame.left : frame.top, bottom = plan.transpose ? frame.right : frame.bottom;
    // Judged over the whole frame, so that the routine suits whichever of its bands it is given.
    m_clampsAcross = leaves(plan, left, right - 1, plan.dstOrgX, plan.srcOrgX, plan.stepX, clip.left, clip.right);
    m_clampsDown = leaves(plan, top, bottom - 1, plan.dstOrgY, plan.srcOrgY, plan.stepY, clip.top, clip.bottom);
}

void PixelReader::clamp(Register position, int32_t low, int32_t high) {
    const auto limit = [&](int32_t pixel, Condition beyond) {
        // A 16.16 limit is first held to what 32 bits can carry. Being a whole pixel, it also
        // clears the fraction: with high at 100, 99.5 becomes 99.0 and needs no right neighbour.
        m_code.setConstant(lr, m_plan.sameSize ? pixel : std::clamp(pixel, -0x8000, 0x7fff) * 65536);
        m_code.cmp(position, lr);
        m_code.when(beyond).mov(position, lr);
    };
    limit(high - 1, Condition::Greater);
    limit(low, Condition::Less);
}

// Rounds down, so -0x4000 is in pixel -1. Callers must go on with the register answered, since
// `to` may be left unset.
Register PixelReader::pixelAt(Register position, Register to) {
    if (fractionBits(m_plan) == 0) return position;
    m_code.mov(to, asr(position, fractionBits(m_plan)));
    return to;
}

void PixelReader::beginRow() {
    // Grey has no chroma to read, so the neutral 128 is set before the columns, and readLuma
    // leaves it alone.
    if (m_plan.src.family != Family::Grey) return;
    for (int c = 1; c < 3; ++c) m_code.setConstant(kComponent[c], 128);
    lookUpChroma(m_plan, m_code);
}

Register PixelReader::positionOf(const BlockWalk::Pixel& pixel) {
    // The answer may be kPosition itself, so callers may only read it. Clamping changes the copy
    // in r12, and the walk goes on from the unclamped position.
    if (pixel.column == 0 && !m_clampsAcross) return kPosition;
    const int64_t step = m_plan.walk.doubled ? postprocess::kOnePixel : m_plan.stepX;
    m_code.addConstant(r12, kPosition, inUnits(m_plan, pixel.column * step));
    if (m_clampsAcross) clamp(r12, m_plan.srcClip.left, m_plan.srcClip.right);
    return r12;
}

void PixelReader::read(const BlockWalk::Pixel& pixel) {
    const Register position = positionOf(pixel);
    if (m_plan.src.rgb()) return readColour(pixel.row, position);

    const bool wanted = m_plan.dst.components == 3 || m_plan.dst.rgb();
    // Chroma goes first, with its column in r0, because readLuma may overwrite a position held in
    // r12. A pixel that reads none uses the chroma left by an earlier one.
    if (pixel.readsChroma && wanted && m_plan.src.components == 3) {
        readChroma(pixel.row, pixelAt(position, r0));
    }
    readLuma(pixel.row, position);
}

void PixelReader::readChroma(int row, Register column) {
    // Both samples lie at the same offset, each from its own pointer.
    const Operand offset = columnOffset(m_code, m_plan.src, 1, column, r1);
    for (int c = 1; c < 3; ++c) {
        const Register samples = m_held.get(slot(offsetof(Frame, srcRow), row, c), lr);
        m_code.ldrb(kComponent[c], samples, offset);
    }
    lookUpChroma(m_plan, m_code);
}

void PixelReader::readLuma(int row, Register position) {
    if (interpolates(m_plan)) {
        locateNeighbours(row, position);
        return fetchBetween(kComponent[0], row, 0);
    }
    const Operand offset = columnOffset(m_code, m_plan.src, 0, pixelAt(position, r12), r0);
    m_code.ldrb(kComponent[0], m_held.get(slot(offsetof(Frame, srcRow), row), lr), offset);
}

void PixelReader::readColour(int row, Register position) {
    const int components = m_alpha ? 4 : 3;
    if (interpolates(m_plan)) {
        locateNeighbours(row, position);
        for (int c = 0; c < components; ++c) fetchBetween(c == 3 ? kAlpha : kComponent[c], row, c);
        return;
    }
    locate(r0, pixelAt(position, r12), slot(offsetof(Frame, srcRow), row));
    for (int c = 0; c < components; ++c) fetch(c == 3 ? kAlpha : kComponent[c], r0, c);
}

void PixelReader::readWhole(const BlockWalk::Pixel& pixel) {
    const Operand offset = columnOffset(m_code, m_plan.src, 0, pixelAt(positionOf(pixel), r12), r0);
    const Register pixels = m_held.get(slot(offsetof(Frame, srcRow), pixel.row), lr);
    if (m_plan.src.bits == 32) return m_code.ldr(r0, pixels, offset);
    m_code.add(lr, pixels, offset);
    m_code.ldrh(r0, lr);
    if (m_plan.src.bits == 24) m_code.ldrb(r1, lr, 2);
}

// The address of the pixel, or its value when the components are parts of one.
void PixelReader::locate(Register to, Register column, int32_t rowSlot) {
    const PixelLayout& layout = m_plan.src;
    if (layout.family == Family::Palette) {
        const int perByte = 8 / layout.bits;
        m_code.ldrb(to, m_held.get(rowSlot, lr), asr(column, std::countr_zero(static_cast<unsigned>(perByte))));
        if (perByte > 1) {  // the first pixel lies in the highest bits
            // With 4 bits a pixel, column 4 becomes 1 after flip and mask, so byte 2 is shifted by
            // 4 to give its high half; column 5 becomes 0 and gives the low half.
            m_code.xorWith(lr, column, static_cast<uint32_t>(perByte - 1));
            m_code.andWith(lr, lr, static_cast<uint32_t>(perByte - 1));
            if (layout.bits > 1) m_code.mov(lr, lsl(lr, std::countr_zero(unsigned{layout.bits})));
            m_code.shiftRight(to, to, lr);
            m_code.andWith(to, to, (1u << layout.bits) - 1);
        }
        return m_code.ldr(to, kTable, lsl(to, 2));
    }
    const Operand offset = columnOffset(m_code, layout, 0, column, to);
    const Register pixels = m_held.get(rowSlot, lr);
    if (!m_bytes && layout.bits == 32) return m_code.ldr(to, pixels, offset);
    m_code.add(to, pixels, offset);
    if (m_bytes) return;
    // The third byte is loaded while `to` is still the address; the halfword then takes its place.
    if (layout.bits == 24) m_code.ldrb(lr, to, 2);
    m_code.ldrh(to, to);
    if (layout.bits == 24) m_code.orWith(to, to, lsl(lr, 16));
}

void PixelReader::locateNeighbours(int row, Register position) {
    const int32_t upper = slot(offsetof(Frame, srcRow), row);
    const auto lower = static_cast<int32_t>(offsetof(Frame, srcRowBelow)) + row * 4;
    // The zero flag set here has to last through two calls of locate, which therefore must not
    // emit anything that sets flags. The fraction is taken first, as `position` may be r12, and
    // both left neighbours are located before r12 moves right.
    m_code.settingFlags().mov(kFraction, lsl(position, 16));
    m_code.mov(r12, asr(position, 16));
    m_code.mov(kFraction, lsr(kFraction, 16));
    locate(kNear[0], r12, upper);
    locate(kNear[2], r12, lower);
    // At fraction 0 the right neighbour has no part, and may not be there.
    m_code.when(Condition::NotEqual).addConstant(r12, r12, 1);
    locate(kNear[1], r12, upper);
    locate(kNear[3], r12, lower);
}

// 8 bits with the field's highest one on top.
void PixelReader::fetch(Register to, Register located, int c) {
    const PixelLayout& layout = m_plan.src;
    if (!layout.rgb()) return m_code.ldrb(to, located);
    postprocess::BitField field = {8, static_cast<uint8_t>(layout.alphaAt)};
    if (c < 3) field = layout.field[c];
    if (layout.family == Family::Palette) field = {8, static_cast<uint8_t>(16 - 8 * c)};
    if (m_bytes) return m_code.ldrb(to, located, field.position / 8);

    // A field of 5 bits at position 11 moves right by 8 and is masked with 0xf8; one at position 0
    // moves left by 3. The low bits stay 0, so a full field gives 248, not 255.
    const int above = field.size + field.position - 8;
    m_code.mov(to, above >= 0 ? lsr(located, above) : lsl(located, -above));
    m_code.andWith(to, to, ((1u << field.size) - 1) << (8 - field.size));
}

void PixelReader::fetchBetween(Register to, int row, int c) {
    // Blends the upper pair, then the lower pair, then both results by the fraction down. lr can
    // take that fraction only once the lower pair is blended.
    fetch(to, kNear[0], c);
    fetch(r12, kNear[1], c);
    moveTowards(to, r12, kFraction);
    fetch(r12, kNear[2], c);
    fetch(lr, kNear[3], c);
    moveTowards(r12, lr, kFraction);
    m_code.ldr(lr, sp, static_cast<int32_t>(offsetof(Frame, fractionDown)) + row * 4);
    // The last difference takes the place of its second value.
    m_code.sub(r12, r12, to);
    m_code.mul(lr, r12, lr);
    m_code.add(to, to, asr(lr, 16));
}

// from += (to - from) * fraction >> 16
void PixelReader::moveTowards(Register from, Register to, Register fraction) {
    m_code.sub(to, to, from);
    // Both ways round down alike and spoil `to`. This instruction multiplies by the low 16 bits of
    // the difference, which hold -255 to 255 with ease. From 100 to 200 at a fraction of 0x8000,
    // 50 is added.
    if (m_plan.cpuFeatures & 1) return m_code.smlawb(from, fraction, to, from);
    m_code.mul(to, fraction, to);
    m_code.add(from, from, asr(to, 16));
}

}  // namespace arm
