#include <bit>

#include "imagelib/effects/arm/bodies/bodies.h"
#include "imagelib/effects/arm/bodies/places.h"
#include "imagelib/effects/geometry/states.h"
#include "imagelib/effects/pixel_rows.h"

namespace effects::arm {

namespace {

// Some layouts have the mean of every second pixel where the size is a power of two.
int32_t mosaicStep(const PixelLayout& layout, int32_t size) {
    return !is24Bit(layout) && !isYuv420(layout) && std::has_single_bit(static_cast<uint32_t>(size)) ? 2 : 1;
}

}  // namespace

Numbers blockAt(const Stage& stage, const Rect&, int plane, int32_t x, int32_t y) {
    const int32_t size = stateOf<MosaicState>(stage).record.size, down = cellOf(stage.layout, plane).down;
    int32_t top = y / size * size;
    // Where each plane has its own blocks, they begin with a sample.
    if (isYuv420(stage.layout)) top = top / down * down;
    return {static_cast<uint32_t>(top), static_cast<uint32_t>(x / size * size)};
}

// The mean colour of each block.
void writeMosaic(Loop& loop) {
    // Pixels are those before them again, or in all rows of a block but the first those above.
    constexpr Register kSame = r8, kNextBlock = r9, kX = r10, kY = r11, kScratch = r12, kSample = lr;
    constexpr int kRow = Places::kOwn, kLeft = kRow + 1, kColumn = kRow + 2, kEndX = kRow + 3, kEndY = kRow + 4,
                  kAlpha = kRow + 5;  // words on the stack
    const int32_t size = stateOf<MosaicState>(loop.stage).record.size, step = mosaicStep(loop.stage.layout, size),
                  across = loop.across();
    const auto samples = static_cast<uint32_t>((size / step) * (size / step));
    Assembler& code = loop.code;
    Pixels& pixels = loop.pixels;
    Places places(loop);

    const auto sumUp = [&] {
        for (int k = 0; k < pixels.count(); ++k) code.mov(kComponent[k], 0);
        code.ldr(kY, sp, ownWord(kRow));
        code.addConstant(kScratch, kY, size);
        code.str(kScratch, sp, ownWord(kEndY));
        const uint32_t nextRow = code.here();
        code.ldr(kX, sp, ownWord(kLeft));
        code.addConstant(kScratch, kX, size);
        code.str(kScratch, sp, ownWord(kEndX));
        const uint32_t nextColumn = code.here();
        code.mov(r7, kX);
        places.limitColumn(r7, kScratch);
        places.find(kSample, r7, kY, kScratch);
        for (int i = 0; i < pixels.count(); ++i) {
            const Register sum = kComponent[pixels.readNext(i, r7, kSample, kScratch)];
            code.add(sum, sum, r7);
        }
        code.addConstant(kX, kX, step);
        code.ldr(kScratch, sp, ownWord(kEndX));
        code.cmp(kX, kScratch);
        code.when(Condition::Less).branch(nextColumn);
        code.addConstant(kY, kY, step);
        code.ldr(kScratch, sp, ownWord(kEndY));
        code.cmp(kY, kScratch);
        code.when(Condition::Less).branch(nextRow);
    };
    const auto divide = [&] {
        if (samples == 1) return;
        // Blocks are so small that this gives the quotient without an error.
        const int shift = 30 + log2Of(static_cast<int32_t>(samples));
        code.setConstant(r7, static_cast<int32_t>(((uint64_t{1} << shift) + samples - 1) / samples));
        for (int k = 0; k < pixels.count(); ++k) {
            code.smull(kScratch, kSample, kComponent[k], r7);
            code.mov(kComponent[k], lsr(kSample, shift - 32));
        }
    };
    const auto findNextBlock = [&] {
        code.ldr(kX, sp, ownWord(kColumn));
        code.ldr(r7, sp, ownWord(kEndX));
        code.str(r7, sp, ownWord(kLeft));
        code.sub(r7, r7, kX);
        code.addConstant(r7, r7, across - 1);
        code.mov(r7, lsr(r7, log2Of(across)));
        code.add(kX, kX, lsl(r7, log2Of(across)));
        code.str(kX, sp, ownWord(kColumn));
        code.setConstant(kScratch, pixels.bytes());
        code.mla(kNextBlock, r7, kScratch, kTo);
    };

    code.setConstant(r3, -1);
    code.str(r3, sp, ownWord(kRow));
    loop.write(
        [&] {
            places.beginRow();
            code.ldr(r3, lr, offsetof(Line, numbers.column));
            code.str(r3, sp, ownWord(kLeft));
            // A sample goes by the last of its pixels. One that lost that pixel is alone in its row.
            loop.loadColumn(r3);
            code.orWith(r3, r3, static_cast<uint32_t>(across - 1));
            code.str(r3, sp, ownWord(kColumn));

            code.ldr(r3, lr, offsetof(Line, numbers.row));
            code.ldr(r4, sp, ownWord(kRow));
            code.str(r3, sp, ownWord(kRow));
            code.addConstant(kSame, kTo, -pixels.bytes());
            code.mov(kNextBlock, kTo);
            code.cmp(r3, r4);
            code.when(Condition::Equal).mov(kNextBlock, 0);
            code.when(Condition::Equal).ldr(kSame, lr, static_cast<int32_t>(offsetof(Line, to)) - kLineSize);
        },
        [&] {
            pixels.read();
            code.cmp(kTo, kNextBlock);
            const Assembler::Jump toSame = code.when(Condition::NotEqual).jump();
            code.str(kOther, sp, ownWord(kAlpha));
            sumUp();
            divide();
            findNextBlock();
            code.addConstant(kSame, kSame, pixels.bytes());
            code.ldr(kOther, sp, ownWord(kAlpha));
            const Assembler::Jump toEnd = code.jump();
            code.land(toSame);
            pixels.readAt(kSame, kComponent, kScratch);
            code.land(toEnd);
            pixels.write();
        });
}

}  // namespace effects::arm
