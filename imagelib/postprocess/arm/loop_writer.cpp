/*
 * Emits a routine that fills one band of the destination block by block, with its table, if the
 * plan has one, placed behind the code. The entry code turns the four arguments into a stack frame
 * of starting positions, pitches and sample origins, and both loops work from that frame. The
 * outer loop sets up pointers for a row of blocks and then moves on by a block; the inner one
 * holds the unrolled reads and writes of a block's pixels. Mirroring and transposing change
 * destination places, not source positions.
 */
#include "imagelib/postprocess/arm/loop_writer.h"

namespace arm {
namespace {

constexpr uint32_t kSaved = 0x0ff0;  // r4 to r11
constexpr uint32_t kLinkBit = 1 << 14, kCounterBit = 1 << 15;

int32_t low32(int64_t value) { return static_cast<int32_t>(static_cast<uint32_t>(value)); }

}  // namespace

LoopWriter::LoopWriter(const StagePlan& plan, MDynWriter& writer, uint32_t tableAt)
    : m_plan(plan),
      m_code(writer),
      m_held(plan, m_code),
      m_reader(plan, m_held, m_code),
      m_writer(plan, m_held, m_code),
      m_tableAt(tableAt) {}

uint32_t LoopWriter::write() {
    const BlockWalk& walk = m_plan.walk;
    begin();
    const uint32_t nextRow = m_code.here();
    beginRow();
    writeColumns();

    m_code.ldr(r0, sp, offsetof(Frame, rowPosition));
    // A block of 2 rows at a step of 0x18000 moves the position by 0x30000. What is stored stays
    // unclamped, so that clamping one row cannot shift the next.
    m_code.addConstant(r0, r0, inUnits(m_plan, walk.height * m_plan.stepY));
    m_code.str(r0, sp, offsetof(Frame, rowPosition));
    m_code.ldr(r1, sp, offsetof(Frame, rowPlace));
    m_code.addConstant(r1, r1, walk.height * towardsNextRow(m_plan));
    m_code.str(r1, sp, offsetof(Frame, rowPlace));
    m_code.ldr(r2, sp, offsetof(Frame, endPlace));
    // Testing for equality serves both directions, but comes after the work: the band must not be
    // empty and has to be a whole number of blocks high.
    m_code.cmp(r1, r2);
    m_code.when(Condition::NotEqual).branch(nextRow);
    end();

    const uint32_t tableAt = m_code.here();
    if (hasTable(m_plan)) writeTable(m_plan, m_code);
    return tableAt;
}

// Arguments: r0 the band, r1 the destination's pitches, r2 the source binding, r3 the destination's first samples.
void LoopWriter::begin() {
    m_code.push(kSaved | kLinkBit);
    m_code.addConstant(sp, sp, -static_cast<int32_t>(sizeof(Frame)));

    // storeStart needs these edges before they are mirrored; it spoils r8, r9 and r12 only.
    m_code.ldr(r4, r0, offsetof(postprocess::Rect, left));
    m_code.ldr(r5, r0, offsetof(postprocess::Rect, top));
    m_code.ldr(r6, r0, offsetof(postprocess::Rect, right));
    m_code.ldr(r7, r0, offsetof(postprocess::Rect, bottom));
    storeStart(r4, m_plan.dstOrgX, m_plan.srcOrgX, m_plan.stepX, offsetof(Frame, firstPosition));
    storeStart(r5, m_plan.dstOrgY, m_plan.srcOrgY, m_plan.stepY, offsetof(Frame, rowPosition));

    // From here on in true columns and rows of the destination.
    const postprocess::Rect& frame = m_plan.dstFrame;
    // Turns a half-open range around within the frame. With frame edges 0 and 100, columns 20 to
    // 60 become 79 down to 39, the last again exclusive.
    const auto mirror = [&](Register first, Register last, int64_t edges) {
        m_code.setConstant(r12, low32(edges - 1));
        m_code.sub(first, r12, first);
        m_code.sub(last, r12, last);
    };
    const int64_t acrossEdges = int64_t{frame.left} + frame.right, downEdges = int64_t{frame.top} + frame.bottom;
    if (towardsNext(m_plan) < 0) mirror(r4, r6, m_plan.transpose ? downEdges : acrossEdges);
    if (towardsNextRow(m_plan) < 0) mirror(r5, r7, m_plan.transpose ? acrossEdges : downEdges);
    m_code.str(r4, sp, offsetof(Frame, firstPlace));
    m_code.str(r6, sp, offsetof(Frame, lastPlace));
    m_code.str(r5, sp, offsetof(Frame, rowPlace));
    m_code.str(r7, sp, offsetof(Frame, endPlace));

    for (int c = 0; c < m_plan.src.components; ++c) {
        m_code.ldr(r6, r2, slot(offsetof(postprocess::SourceBinding, pitch), 0, c));
        m_code.ldr(r7, r2, static_cast<int32_t>(sizeof(int32_t[3])) + 4 * c);
        m_code.str(r6, sp, slot(offsetof(Frame, srcPitch), 0, c));
        m_code.str(r7, sp, slot(offsetof(Frame, srcOrigin), 0, c));
    }
    // Divisions need r2 and r3.
    m_code.mov(r8, r3);
    for (int c = 0; c < m_plan.dst.components; ++c) bindDestination(c);
    // Comes last, since kTable is r4, which bindDestination still reads as an edge of the band.
    if (hasTable(m_plan)) m_code.address(kTable, m_tableAt);
}

// The source position of the band's first column or row.
void LoopWriter::storeStart(Register edge, int64_t dstOrg, int64_t srcOrg, int64_t step, int32_t positionSlot) {
    // Bilinear positions are measured between pixel centres: half a step, rounded up, less half a
    // pixel. At a step of 0x8000 that is -0x4000, so the first pixel lies a quarter pixel before
    // source pixel 0.
    const int64_t centre = interpolates(m_plan) ? step - (step >> 1) - 0x8000 : 0;
    m_code.setConstant(r8, inUnits(m_plan, step));
    m_code.setConstant(r9, inUnits(m_plan, srcOrg * postprocess::kOnePixel + centre - dstOrg * step));
    // Products and sums may wrap on the way; only the final position has to fit 32 bits.
    m_code.mla(r12, edge, r8, r9);
    m_code.str(r12, sp, positionSlot);
}

// Takes the sample of the band's first pixel back to the one of pixel (0, 0).
void LoopWriter::bindDestination(int c) {
    const Register column = m_plan.transpose ? r5 : r4, row = m_plan.transpose ? r4 : r5;
    const Register origin = r6, pitch = r7;
    m_code.ldr(origin, r8, 4 * c);
    m_code.ldr(pitch, r1, 4 * c);
    if (m_plan.mirrorY) m_code.rsb(pitch, pitch, 0);
    m_code.str(pitch, sp, slot(offsetof(Frame, dstPitch), 0, c));
    // The origin is only a base and may lie outside the picture. For row 10 of a component halved
    // in y, sample row 5 is found and five pitches are taken off.
    m_code.sub(origin, origin, columnOffset(m_code, m_plan.dst, c, column, r12));
    const Register sample = sampleIndex(m_code, m_plan.dst.subY[c], row, r12);
    m_code.mul(r9, sample, pitch);
    m_code.sub(origin, origin, r9);
    m_code.str(origin, sp, slot(offsetof(Frame, dstOrigin), 0, c));
}

void LoopWriter::end() {
    m_code.addConstant(sp, sp, sizeof(Frame));
    m_code.pop(kSaved | kCounterBit);
}

// The row pointers come first because setting them up spoils r5, where the writer may then keep
// kSkipsChroma for the whole row.
void LoopWriter::beginRow() {
    const int sourceRows = m_plan.walk.doubled ? m_plan.walk.height / 2 : m_plan.walk.height;
    for (int row = 0; row < sourceRows; ++row) beginSourceRow(row);
    for (int row = 0; row < m_plan.walk.height; ++row) beginDestinationRow(row);
    m_reader.beginRow();
    m_writer.beginRow();
    m_held.load();
    startCarries(m_plan, m_code);
    m_code.ldr(kPlace, sp, offsetof(Frame, firstPlace));
    m_code.ldr(kPosition, sp, offsetof(Frame, firstPosition));
}

void LoopWriter::beginSourceRow(int row) {
    // A doubled block has 4 destination rows but only 2 source rows, a whole pixel apart.
    const int64_t step = m_plan.walk.doubled ? postprocess::kOnePixel : m_plan.stepY;
    m_code.ldr(r12, sp, offsetof(Frame, rowPosition));
    m_code.addConstant(r12, r12, inUnits(m_plan, row * step));
    if (m_reader.clampsDown()) m_reader.clamp(r12, m_plan.srcClip.top, m_plan.srcClip.bottom);
    if (interpolates(m_plan)) {
        // The shift drops the whole part, so the zero flag tells whether a fraction is left:
        // 0x28000 leaves 0x8000. Nothing emitted before the conditional add below may set flags,
        // so clamping has to come earlier.
        m_code.settingFlags().mov(r0, lsl(r12, 16));
        m_code.mov(r0, lsr(r0, 16));
        m_code.str(r0, sp, static_cast<int32_t>(offsetof(Frame, fractionDown)) + 4 * row);
    }
    m_reader.pixelAt(r12, r12);
    for (int c = 0; c < m_plan.src.components; ++c) {
        const Register sample = sampleIndex(m_code, m_plan.src.subY[c], r12, r0);
        m_code.ldr(r5, sp, slot(offsetof(Frame, srcPitch), 0, c));
        m_code.ldr(r6, sp, slot(offsetof(Frame, srcOrigin), 0, c));
        m_code.mla(r1, sample, r5, r6);
        m_code.str(r1, sp, slot(offsetof(Frame, srcRow), row, c));
        if (c != 0 || !interpolates(m_plan)) continue;
        // At fraction 0 the row below has no part, and may not be there.
        m_code.when(Condition::NotEqual).add(r1, r1, r5);
        m_code.str(r1, sp, static_cast<int32_t>(offsetof(Frame, srcRowBelow)) + 4 * row);
    }
}

void LoopWriter::beginDestinationRow(int row) {
    m_code.ldr(r12, sp, offsetof(Frame, rowPlace));
    m_code.addConstant(r12, r12, row * towardsNextRow(m_plan));
    for (int c = 0; c < m_plan.dst.components; ++c) {
        m_code.ldr(r6, sp, slot(offsetof(Frame, dstOrigin), 0, c));
        // A row of a transposed walk is one true column. Only that is settled here; PixelWriter
        // adds the true row for each pixel.
        if (m_plan.transpose) {
            m_code.add(r6, r6, columnOffset(m_code, m_plan.dst, c, r12, r0));
        } else {
            const Register sample = sampleIndex(m_code, m_plan.dst.subY[c], r12, r0);
            m_code.ldr(r5, sp, slot(offsetof(Frame, dstPitch), 0, c));
            m_code.mla(r1, sample, r5, r6);
            m_code.mov(r6, r1);
        }
        m_code.str(r6, sp, slot(offsetof(Frame, dstRow), row, c));
    }
}

void LoopWriter::writeColumns() {
    const BlockWalk& walk = m_plan.walk;
    const uint32_t nextBlock = m_code.here();
    for (int i = 0; i < walk.count; ++i) {
        const BlockWalk::Pixel& pixel = walk.pixels[i];
        if (m_plan.samePixels) {
            m_reader.readWhole(pixel);
            m_writer.writeWhole(pixel);
        } else {
            m_reader.read(pixel);
            m_writer.write(pixel);
        }
    }
    m_code.addConstant(kPosition, kPosition, inUnits(m_plan, walk.width * m_plan.stepX));
    m_code.addConstant(kPlace, kPlace, walk.width * towardsNext(m_plan));
    // Equality ends this loop too, so the band's width must be a multiple of the block's: from 79
    // to 39 by -2 makes 20 blocks.
    m_code.cmp(kPlace, m_held.get(slot(offsetof(Frame, lastPlace)), r12));
    m_code.when(Condition::NotEqual).branch(nextBlock);
}

}  // namespace arm
