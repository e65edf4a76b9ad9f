#include <bit>

#include "imagelib/effects/arm/bodies/bodies.h"
#include "imagelib/effects/arm/bodies/places.h"
#include "imagelib/effects/geometry/states.h"
#include "imagelib/effects/pixel_rows.h"

namespace effects::arm {

namespace {

// Some layouts have the mean of every second pixel where the size is a power of two up to 256.
int32_t mosaicStep(const PixelLayout& layout, int32_t size) {
    const bool isPower = size <= 256 && std::has_single_bit(static_cast<uint32_t>(size));
    return !is24Bit(layout) && !isYuv420(layout) && isPower ? 2 : 1;
}

}  // namespace

Numbers blockAt(const Stage& stage, const Rect&, int plane, int32_t x, int32_t y) {
    const int32_t size = stateOf<MosaicState>(stage).record.size, down = cellOf(stage.layout, plane).down;
    int32_t top = y / size * size;
    // Where each plane has its own blocks, they begin with a sample.
    if (isYuv420(stage.layout)) top = top / down * down;
    return {static_cast<uint32_t>(top), static_cast<uint32_t>(x / size * size)};
}

// The mean colour of each block. Its first row works out all of them, and keeps one for each sample.
void MDyn_Mosaic(Loop& loop) {
    constexpr Register kMeans = r8, kColumn = r9, kX = r10, kSourceRow = r11, kScratch = r12, kTarget = r3,
                       kSample = lr;
    // Words on the stack.
    constexpr int kRow = Places::kOwn, kLeft = kRow + 1, kEndX = kRow + 2, kY = kRow + 3, kEndY = kRow + 4;
    const int32_t size = stateOf<MosaicState>(loop.stage).record.size, step = mosaicStep(loop.stage.layout, size),
                  across = loop.across();
    const auto samples = static_cast<uint32_t>((size / step) * (size / step));
    Assembler& code = loop.code;
    Pixels& pixels = loop.pixels;
    Places places(loop);

    const auto sumUp = [&] {
        for (int k = 0; k < pixels.count(); ++k) code.mov(kComponent[k], 0);
        code.ldr(r7, sp, ownWord(kLeft));
        code.addConstant(r7, r7, size);
        code.str(r7, sp, ownWord(kEndX));
        code.ldr(r7, sp, ownWord(kRow));
        code.addConstant(kScratch, r7, size);
        code.str(kScratch, sp, ownWord(kEndY));
        const uint32_t nextRow = code.here();
        code.str(r7, sp, ownWord(kY));
        places.findRow(kSourceRow, r7, kScratch);
        code.ldr(kX, sp, ownWord(kLeft));
        const uint32_t nextColumn = code.here();
        code.setConstant(r7, loop.stage.image.width - 1);
        code.limitFromAbove(r7, kX);
        places.findInRow(kSample, kSourceRow, r7, kScratch);
        for (int i = 0; i < pixels.count(); ++i) {
            const Register sum = kComponent[pixels.readNext(i, r7, kSample, kScratch)];
            code.add(sum, sum, r7);
        }
        code.addConstant(kX, kX, step);
        code.ldr(kScratch, sp, ownWord(kEndX));
        code.cmp(kX, kScratch);
        code.when(Condition::Less).branch(nextColumn);
        code.ldr(r7, sp, ownWord(kY));
        code.addConstant(r7, r7, step);
        code.ldr(kScratch, sp, ownWord(kEndY));
        code.cmp(r7, kScratch);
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

    code.setConstant(r3, -1);
    code.str(r3, sp, ownWord(kRow));
    loop.write(
        [&] {
            places.beginRow();
            code.ldr(r3, lr, offsetof(Line, numbers.row));
            code.ldr(r4, sp, ownWord(kRow));
            code.cmp(r3, r4);
            const Assembler::Jump toSame = code.when(Condition::Equal).jump();
            code.str(r3, sp, ownWord(kRow));
            code.ldr(r3, lr, offsetof(Line, numbers.column));
            code.str(r3, sp, ownWord(kLeft));
            // A sample goes by the last of its pixels. One that lost that pixel is alone in its row.
            loop.loadColumn(kColumn);
            code.orWith(kColumn, kColumn, static_cast<uint32_t>(across - 1));
            code.mov(kTarget, kTo);
            loop.loadTable(kMeans, kRoomTable);

            const uint32_t nextBlock = code.here();
            sumUp();
            divide();
            const uint32_t nextSample = code.here();
            for (int k = 0; k < pixels.count(); ++k) code.strb(kComponent[k], kMeans, Then{1});
            code.addConstant(kTarget, kTarget, pixels.bytes());
            code.cmp(kTarget, kEnd);
            const Assembler::Jump toEnd = code.when(Condition::Equal).jump();
            code.addConstant(kColumn, kColumn, across);
            code.ldr(kScratch, sp, ownWord(kEndX));
            code.cmp(kColumn, kScratch);
            code.when(Condition::Less).branch(nextSample);
            code.str(kScratch, sp, ownWord(kLeft));
            code.branch(nextBlock);

            code.land(toSame);
            code.land(toEnd);
            loop.loadTable(kMeans, kRoomTable);
        },
        [&] {
            if (pixels.count() > 1) pixels.read();  // alpha stays
            for (int k = 0; k < pixels.count(); ++k) code.ldrb(kComponent[k], kMeans, Then{1});
            pixels.write();
        });
}

}  // namespace effects::arm
