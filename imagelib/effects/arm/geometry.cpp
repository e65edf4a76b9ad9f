#include <bit>

#include "imagelib/effects/arm/bodies.h"
#include "imagelib/effects/geometry/states.h"
#include "imagelib/effects/pixel_rows.h"

namespace effects::arm {

// --- Mirror

// Part of a photo must have the columns that its own ones mirror.
bool lacksMirrored(const Stage& stage, const Rect& area) {
    const int32_t width = stage.image.width;
    return area.right > width / 2 && width - area.right < area.left;
}

// The right half becomes the left one's mirror image.
void writeMirror(Loop& loop) {
    constexpr Register kRow = r8, kColumn = r9, kMiddle = r10, kLast = r11, kSource = r12;
    const int32_t width = loop.stage.image.width, bytes = loop.pixels.bytes();
    Assembler& code = loop.code;
    loop.write(
        [&] {
            code.ldr(lr, sp, offsetof(Frame, call));
            code.ldr(kColumn, lr, offsetof(Call, x));
            code.setConstant(lr, -bytes);
            code.mla(kRow, lr, kColumn, kFrom);
            code.setConstant(kMiddle, width / 2);
            code.setConstant(kLast, width - 1);
        },
        [&] {
            code.mov(kSource, kColumn);
            code.cmp(kColumn, kMiddle);
            code.when(Condition::GreaterEqual).sub(kSource, kLast, kColumn);
            code.addConstant(kColumn, kColumn, 1);
            if (bytes == 3) code.add(kSource, kSource, lsl(kSource, 1));
            code.add(kFrom, kRow, lsl(kSource, bytes == 3 ? 0 : bytes / 2));
            loop.pixels.read();
            loop.pixels.write();
        });
}

// --- Places

namespace {

int log2Of(int32_t count) { return std::bit_width(static_cast<uint32_t>(count)) - 1; }

// Finds samples anywhere in the picture, as far as the effect's window reaches.
class Places {
public:
    explicit Places(Loop& loop)
        : m_code(loop.code), m_cell(cellOf(loop.stage.layout, loop.plane)), m_image(loop.stage.image) {}

    // With the row's Line at lr. Uses r3 and r4.
    void beginRow() {
        // Where the Line of the picture's first row would lie.
        m_code.ldr(r3, sp, offsetof(Frame, y));
        m_code.mov(r3, lsr(r3, log2Of(m_cell.down)));
        m_code.setConstant(r4, -static_cast<int32_t>(sizeof(Line)));
        m_code.mla(r3, r4, r3, lr);
        m_code.str(r3, sp, ownWord(kLines));
        // Lines begin with the rectangle.
        m_code.ldr(r3, sp, offsetof(Frame, call));
        m_code.ldr(r3, r3, offsetof(Call, x));
        m_code.mov(r3, lsr(r3, log2Of(m_cell.across)));
        m_code.setConstant(r4, m_cell.bytes);
        m_code.mul(r4, r3, r4);
        m_code.str(r4, sp, ownWord(kBefore));
    }
    // Beyond the picture lies its edge.
    void limitColumn(Register x, Register scratch) { limit(x, m_image.width, scratch); }
    // to = the address of the sample for the picture's pixel at x, y
    void find(Register to, Register x, Register y, Register scratch) {
        m_code.mov(scratch, lsr(y, log2Of(m_cell.down)));
        m_code.setConstant(to, sizeof(Line));
        m_code.mul(to, scratch, to);
        m_code.ldr(scratch, sp, ownWord(kLines));
        m_code.add(to, to, scratch);
        m_code.ldr(to, to, offsetof(Line, from));
        m_code.ldr(scratch, sp, ownWord(kBefore));
        m_code.sub(to, to, scratch);
        m_code.mov(scratch, lsr(x, log2Of(m_cell.across)));
        m_code.add(to, to, lsl(scratch, log2Of(m_cell.bytes)));
        if (m_cell.bytes == 3) m_code.add(to, to, scratch);
    }

    static constexpr int kOwn = 2;  // the first word on the stack that is the body's

private:
    static constexpr int kLines = 0, kBefore = 1;

    void limit(Register place, int32_t size, Register scratch) {
        m_code.cmp(place, 0);
        m_code.when(Condition::Less).mov(place, 0);
        m_code.setConstant(scratch, size - 1);
        m_code.cmp(place, scratch);
        m_code.when(Condition::Greater).mov(place, scratch);
    }

    Assembler& m_code;
    const Cell m_cell;
    const Size m_image;
};

}  // namespace

// --- Mosaic: the mean colour of each block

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
            code.ldr(r3, sp, offsetof(Frame, call));
            code.ldr(r3, r3, offsetof(Call, x));
            code.orWith(r3, r3, static_cast<uint32_t>(across - 1));
            code.str(r3, sp, ownWord(kColumn));

            code.ldr(r3, lr, offsetof(Line, numbers.row));
            code.ldr(r4, sp, ownWord(kRow));
            code.str(r3, sp, ownWord(kRow));
            code.addConstant(kSame, kTo, -pixels.bytes());
            code.mov(kNextBlock, kTo);
            code.cmp(r3, r4);
            code.when(Condition::Equal).mov(kNextBlock, 0);
            code.when(Condition::Equal)
                .ldr(kSame, lr, static_cast<int32_t>(offsetof(Line, to)) - static_cast<int32_t>(sizeof(Line)));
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
            for (int i = 0; i < pixels.count(); ++i)
                pixels.readNext(i, kComponent[pixels.component(i)], kSame, kScratch);
            code.land(toEnd);
            pixels.write();
        });
}

}  // namespace effects::arm
