#include "imagelib/postprocess/arm/loop_parts.h"

#include <bit>

namespace arm {
namespace {

// Exact for all coordinates that pictures have, also below 0. The middle of a pixel, (2 x + 1) / 2, never lies on the
// border of a sample, so a rounded factor can't take it to the neighbour.
void divide(Assembler& code, int by, Register x, Register to) {
    code.setConstant(r2, static_cast<int32_t>(((int64_t{1} << 32) / by + 1) / 2));
    code.mov(to, lsl(x, 1));
    code.orWith(to, to, 1);
    code.smull(r2, r3, to, r2);
    code.mov(to, r3);
}

}  // namespace

bool wholeBytes(const PixelLayout& layout) {
    for (const postprocess::BitField& field : layout.field)
        if (field.size != 8 || field.position % 8 != 0) return false;
    return layout.family == Family::Rgb;
}

Register sampleIndex(Assembler& code, int pixels, Register position, Register scratch) {
    if (pixels == 1) return position;
    const auto width = static_cast<unsigned>(pixels);
    if (std::has_single_bit(width))
        code.mov(scratch, asr(position, std::countr_zero(width)));
    else
        divide(code, pixels, position, scratch);
    return scratch;
}

Operand columnOffset(Assembler& code, const PixelLayout& layout, int c, Register x, Register scratch) {
    if (c == 0 && layout.pairedLuma) {
        const int toOdd = layout.lumaAt[1] - layout.lumaAt[0];
        if (toOdd == 2) return lsl(x, 1);
        if (toOdd == 1) {  // Y0 Y1 U V
            code.clear(scratch, x, 1);
            code.add(scratch, scratch, x);
            return scratch;
        }
        code.xorWith(scratch, x, 1);  // the later byte first
        code.addConstant(scratch, scratch, -1);
        return lsl(scratch, 1);
    }
    const int step = layout.step[c];
    if (layout.subX[c] == 2 && step > 1) {
        code.clear(scratch, x, 1);
        return lsl(scratch, step / 2 - 1);
    }
    if (layout.subX[c] == 2) return asr(x, 1);
    const Register sample = sampleIndex(code, layout.subX[c], x, scratch);
    if (step == 3) {
        code.add(scratch, sample, lsl(sample, 1));
        return scratch;
    }
    return lsl(sample, step / 2);
}

}  // namespace arm
