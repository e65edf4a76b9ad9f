/*
 * Writes the loops of effects that move pixels: mirror, mosaic, straighten and warping. Mirror
 * finds its source within the row by setting kFrom anew for each pixel. The others use Places,
 * whose beginRow() has to run at the start of each row, while lr still holds the Line, before
 * find() can turn a column and row of the picture into an address. The numbers that blockAt() and
 * placeAt() give are what the loops read back from a Line as numbers.row and numbers.column. Loops
 * end by kTo alone, so bodies may overwrite kFrom.
 */
#include <bit>

#include "imagelib/effects/arm/bodies.h"
#include "imagelib/effects/geometry/states.h"
#include "imagelib/effects/pixel_rows.h"

namespace effects::arm {

// --- Mirror

// Part of a photo must have the columns that its own ones mirror.
bool lacksMirrored(const Stage& stage, const Rect& area) {
    const int32_t width = stage.image.width;
    // Column c of the right half needs column width - 1 - c. With a width of 100, an area from 60
    // to 80 needs columns 20 to 39 and lacks them, as 20 < 60; one from 20 to 80 has them.
    return area.right > width / 2 && width - area.right < area.left;
}

// The right half becomes the left one's mirror image.
void writeMirror(Loop& loop) {
    constexpr Register kRow = r8, kColumn = r9, kMiddle = r10, kLast = r11, kSource = r12;
    const int32_t width = loop.stage.image.width, bytes = loop.pixels.bytes();
    Assembler& code = loop.code;
    loop.write(
        [&] {
            loop.loadColumn(kColumn);
            code.setConstant(lr, -bytes);
            // kRow = kFrom - bytes * column, which is where column 0 of the picture would lie,
            // also when the rectangle begins further right.
            code.mla(kRow, lr, kColumn, kFrom);
            code.setConstant(kMiddle, width / 2);
            code.setConstant(kLast, width - 1);
        },
        [&] {
            code.mov(kSource, kColumn);
            code.cmp(kColumn, kMiddle);
            // With a width of 5 the middle is 2 and the last column 4: columns 0 and 1 stay, 2
            // reads itself, 3 reads 1 and 4 reads 0.
            code.when(Condition::GreaterEqual).sub(kSource, kLast, kColumn);
            code.addConstant(kColumn, kColumn, 1);
            // Three bytes are no power of two, so the column is tripled here and not shifted
            // below. Otherwise bytes / 2 is the shift: 0, 1 and 2 for 1, 2 and 4 bytes.
            if (bytes == 3) code.add(kSource, kSource, lsl(kSource, 1));
            code.add(kFrom, kRow, lsl(kSource, bytes == 3 ? 0 : bytes / 2));
            loop.pixels.read();
            loop.pixels.write();
        });
}

// --- Places

namespace {

// Exact for powers of two only; others are rounded down, so 3 gives 1. find() makes up for that
// with pixels of 3 bytes.
int log2Of(int32_t count) { return std::bit_width(static_cast<uint32_t>(count)) - 1; }

// Finds samples anywhere in the picture, as far as the effect's window reaches.
class Places {
public:
    explicit Places(Loop& loop)
        : m_loop(loop), m_code(loop.code), m_cell(cellOf(loop.stage.layout, loop.plane)), m_image(loop.stage.image) {}

    // With the row's Line at lr. Uses r3 and r4.
    void beginRow() {
        // Where the Line of the picture's first row would lie.
        m_code.ldr(r3, sp, offsetof(Frame, y));
        // Rows of the picture become rows of samples: where a sample covers two rows, y = 6 is row
        // 3, and the first Line lies three Lines before lr.
        m_code.mov(r3, lsr(r3, log2Of(m_cell.down)));
        m_code.setConstant(r4, -kLineSize);
        m_code.mla(r3, r4, r3, lr);
        m_code.str(r3, sp, ownWord(kLines));
        // Lines begin with the rectangle.
        m_loop.loadColumn(r3);
        m_code.mov(r3, lsr(r3, log2Of(m_cell.across)));
        m_code.setConstant(r4, m_cell.bytes);
        m_code.mul(r4, r3, r4);
        // The bytes from the picture's left edge to the rectangle. find() takes them off again,
        // because Line::from points to the rectangle's first column.
        m_code.str(r4, sp, ownWord(kBefore));
    }
    // Beyond the picture lies its edge.
    void limitColumn(Register x, Register scratch) { limit(x, m_image.width, scratch); }
    void limitRow(Register y, Register scratch) { limit(y, m_image.height, scratch); }
    // to = the address of the sample for the picture's pixel at x, y
    void find(Register to, Register x, Register y, Register scratch) {
        // The row picks the Line and the column the sample in it. `to` is written before x is
        // read, so x, y and scratch must all be registers other than `to`.
        m_code.mov(scratch, lsr(y, log2Of(m_cell.down)));
        m_code.setConstant(to, kLineSize);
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
    // The sample there becomes the next one, with its alpha.
    void copy(Register from, Register scratch) {
        // One access per pixel where its size allows it. Each way moves kTo on by exactly one
        // sample, which the loop's end depends on, as nothing here goes through Pixels::write().
        if (m_cell.bytes == 4) {
            m_code.ldr(scratch, from);
            m_code.str(scratch, kTo, Then{4});
        } else if (m_cell.bytes == 2) {
            m_code.ldrh(scratch, from);
            m_code.strh(scratch, kTo, Then{2});
        } else {
            for (int i = 0; i < m_cell.bytes; ++i) {
                m_code.ldrb(scratch, from, i);
                m_code.strb(scratch, kTo, Then{1});
            }
        }
    }

    static constexpr int kOwn = 2;  // the first word on the stack that is the body's

private:
    static constexpr int kLines = 0, kBefore = 1;

    void limit(Register place, int32_t size, Register scratch) {
        // Afterwards place is from 0 to size - 1. The comparison has a sign, so places left of or
        // above the picture become 0.
        m_code.cmp(place, 0);
        m_code.when(Condition::Less).mov(place, 0);
        m_code.setConstant(scratch, size - 1);
        m_code.cmp(place, scratch);
        m_code.when(Condition::Greater).mov(place, scratch);
    }

    Loop& m_loop;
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
    // With size 5, row 7 belongs to the block that begins at 5. For a plane whose samples cover
    // two rows that becomes 4.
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
    // A square number, so if it is not 1 it is at least 4, and the shift by shift - 32 in divide()
    // cannot be negative. Size 8 with step 2 gives 16.
    const auto samples = static_cast<uint32_t>((size / step) * (size / step));
    Assembler& code = loop.code;
    Pixels& pixels = loop.pixels;
    Places places(loop);

    const auto sumUp = [&] {
        for (int k = 0; k < pixels.count(); ++k) code.mov(kComponent[k], 0);
        // From here on lr is the sample's address and no longer the Line. endRow() gets the Line
        // back from the Frame.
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
            // kScratch holds a 16-bit pixel from the first component to the last, so nothing may
            // use it between these reads.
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
        // The reciprocal, rounded up, is at most 2^30 and so fits a positive int32_t. For 9
        // samples the shift is 33 and the factor 954437177: a sum of 2295 gives 255, and 1000
        // gives 111.
        code.setConstant(r7, static_cast<int32_t>(((uint64_t{1} << shift) + samples - 1) / samples));
        for (int k = 0; k < pixels.count(); ++k) {
            code.smull(kScratch, kSample, kComponent[k], r7);
            // kSample has the upper 32 bits of the product, so 32 of the shift are done already.
            code.mov(kComponent[k], lsr(kSample, shift - 32));
        }
    };
    const auto findNextBlock = [&] {
        code.ldr(kX, sp, ownWord(kColumn));
        code.ldr(r7, sp, ownWord(kEndX));
        code.str(r7, sp, ownWord(kLeft));
        code.sub(r7, r7, kX);
        // Counts the samples up to the first whose last pixel is in the next block, rounded up.
        // With two columns per sample, a block ending at 5 and kColumn 1, that is (5 - 1 + 1) / 2
        // = 2 samples, and kColumn becomes 5.
        code.addConstant(r7, r7, across - 1);
        code.mov(r7, lsr(r7, log2Of(across)));
        code.add(kX, kX, lsl(r7, log2Of(across)));
        code.str(kX, sp, ownWord(kColumn));
        code.setConstant(kScratch, pixels.bytes());
        // kTo has not moved on yet, so it still stands for the sample whose mean was just found.
        // This has to come before pixels.write().
        code.mla(kNextBlock, r7, kScratch, kTo);
    };

    // No block begins at row -1, so the plane's first row never counts as one that continues a
    // block, and does not look for a row above it.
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
            // In a block's first row kSame follows one pixel behind kTo, so the mean, once
            // written, is copied along from pixel to pixel.
            code.addConstant(kSame, kTo, -pixels.bytes());
            code.mov(kNextBlock, kTo);
            code.cmp(r3, r4);
            // No pixel is written at address 0, so in the further rows of a block every pixel
            // takes the way of toSame and no mean is computed again.
            code.when(Condition::Equal).mov(kNextBlock, 0);
            // The Line before this one tells where the row above was written. It already has the
            // finished means.
            code.when(Condition::Equal).ldr(kSame, lr, static_cast<int32_t>(offsetof(Line, to)) - kLineSize);
        },
        [&] {
            // Runs for copied pixels too: it moves kFrom on and gets this pixel's own kOther,
            // which the mosaic keeps. The components are replaced below.
            pixels.read();
            code.cmp(kTo, kNextBlock);
            const Assembler::Jump toSame = code.when(Condition::NotEqual).jump();
            code.str(kOther, sp, ownWord(kAlpha));
            sumUp();
            divide();
            findNextBlock();
            // readAt() moves kSame on in the other branch. Here it must be done by hand, or the
            // following pixels would copy from one place too early.
            code.addConstant(kSame, kSame, pixels.bytes());
            code.ldr(kOther, sp, ownWord(kAlpha));
            const Assembler::Jump toEnd = code.jump();
            code.land(toSame);
            // The 16-bit pixel goes to kScratch and not to kOther, which would lose the bits read
            // from kFrom.
            pixels.readAt(kSame, kComponent, kScratch);
            code.land(toEnd);
            pixels.write();
        });
}

Numbers placeAt(const Stage&, const Rect&, int, int32_t x, int32_t y) {
    return {static_cast<uint32_t>(y), static_cast<uint32_t>(x)};
}

// --- Straighten: pixels come from a turned picture

void writeStraighten(Loop& loop) {
    constexpr Register kTerms = r8, kRowX = r9, kRowY = r10, kX = r11, kY = r12;
    using Term = StraightenState::Term;
    const bool isSmooth = stateOf<StraightenState>(loop.stage).record.smooth;
    Assembler& code = loop.code;
    Places places(loop);
    // The address of the pixel there, or of one beside it.
    const auto find = [&](Register to, int32_t right, int32_t down) {
        // Places have 16 bits after the point: 0x00028000 is column 2 and a half. The shift keeps
        // the sign and rounds down, so minus a half is column -1 with a fraction of a half.
        code.mov(r4, asr(kX, 16));
        code.mov(r5, asr(kY, 16));
        code.addConstant(r4, r4, right);
        code.addConstant(r5, r5, down);
        // Each neighbour is limited by itself, so at the edge both columns or rows can be the same
        // one.
        places.limitColumn(r4, lr);
        places.limitRow(r5, lr);
        places.find(to, r4, r5, lr);
    };
    loop.write(
        [&] {
            places.beginRow();
            code.ldr(r3, lr, offsetof(Line, numbers.column));
            code.ldr(r4, lr, offsetof(Line, numbers.row));
            static_assert(sizeof(Term) == 16);
            loop.loadTable(kTerms, 0);
            // Terms have 16 bytes. One for the column and one for the row add up to the place in
            // the source, so a pixel takes two additions and no multiplication.
            code.add(kTerms, kTerms, lsl(r3, 4));
            loop.loadTable(r5, 1);
            code.add(r5, r5, lsl(r4, 4));
            // Places in such pictures need the lower halves only.
            code.ldr(kRowX, r5, offsetof(Term, x));
            code.ldr(kRowY, r5, offsetof(Term, y));
        },
        [&] {
            code.ldr(kX, kTerms, offsetof(Term, x));
            code.ldr(kY, kTerms, offsetof(Term, y));
            code.addConstant(kTerms, kTerms, loop.across() * static_cast<int32_t>(sizeof(Term)));
            code.add(kX, kX, kRowX);
            code.add(kY, kY, kRowY);
            // Decided while the code is written, so the finished loop has no test for it.
            if (!isSmooth) {
                find(r6, 0, 0);
                places.copy(r6, r7);
                return;
            }
            // find() works in r4, r5 and lr, so the four addresses have to stay out of these. r0
            // is kFrom, which beginRow() loads again for the next row.
            constexpr Register kUpperLeft = r0, kLowerLeft = r3, kUpperRight = r6, kLowerRight = r7;
            find(kUpperLeft, 0, 0);
            find(kLowerLeft, 0, 1);
            find(kUpperRight, 1, 0);
            find(kLowerRight, 1, 1);
            for (const Register part : {kX, kY}) {
                // Only the fractions are left, from 0 to 65535. This must wait until all four
                // addresses are found, because find() needs the whole numbers.
                code.mov(part, lsl(part, 16));
                code.mov(part, lsr(part, 16));
            }
            const auto mix = [&](Register a, Register b, Register part) {
                // a + (b - a) * part / 65536: from 10 to 20 with a part of 32768 gives 15. b is
                // lost.
                code.sub(b, b, a);
                loop.addHighProduct(a, part, b, a);
            };
            for (int i = 0; i < loop.pixels.bytes(); ++i) {
                code.ldrb(r4, kUpperLeft, i);
                code.ldrb(r5, kLowerLeft, i);
                // The left side is mixed down to r4 first, which frees r5 for the right side;
                // three registers are enough for four samples. Bytes are mixed one by one, a
                // fourth one just like the others.
                mix(r4, r5, kY);
                code.ldrb(r5, kUpperRight, i);
                code.ldrb(lr, kLowerRight, i);
                mix(r5, lr, kY);
                mix(r4, r5, kX);
                code.strb(r4, kTo, Then{1});
            }
        });
}

// --- Warping: pixels come from nearer to the middle, or from further away

void writeWarping(Loop& loop) {
    constexpr Register kColumns = r8, kRow = r9, kAcross = r10, kDown = r11, kScales = r12, kScale = r5;
    const auto [width, height] = loop.stage.image;
    Assembler& code = loop.code;
    Places places(loop);
    loop.write(
        [&] {
            places.beginRow();
            code.ldr(r3, lr, offsetof(Line, numbers.column));
            code.ldr(r4, lr, offsetof(Line, numbers.row));
            loop.loadTable(kScales, 0);
            loop.loadTable(kColumns, 1);
            code.add(kColumns, kColumns, lsl(r3, 2));
            loop.loadTable(kRow, 2);
            code.ldr(kRow, kRow, lsl(r4, 2));
            // Twice the way from the middle.
            code.mov(kAcross, lsl(r3, 1));
            // Doubled, the distance is whole even if the middle lies between two pixels: a width
            // of 100 gives -99 for column 0 and 99 for column 99.
            code.addConstant(kAcross, kAcross, 1 - width);
            code.setConstant(kDown, height - 1);
            // Counts upwards, so it is positive above the middle. The row found from it is turned
            // round again below.
            code.sub(kDown, kDown, lsl(r4, 1));
        },
        [&] {
            code.ldr(r4, kColumns, Then{4 * loop.across()});
            code.add(r4, r4, kRow);
            // The sum of the column's and the row's entry is the index of the scale. From 1024 on
            // the table is not read.
            code.cmp(r4, 1024);
            code.when(Condition::Less).ldr(kScale, kScales, lsl(r4, 2));
            // 16384 leaves a pixel where it is.
            code.when(Condition::GreaterEqual).mov(kScale, 16384);
            // Half the width, with 15 bits after the point, less a quarter pixel for rounding. For
            // width 100 and column 10, kAcross is -79: a scale of 16384 gives 335872 >> 15 = 10,
            // and 8192 gives 30, nearer to the middle.
            code.setConstant(r6, 16384 * width - 8192);
            code.mla(r4, kScale, kAcross, r6);
            code.mov(r4, asr(r4, 15));
            code.setConstant(r6, 16384 * height - 8192);
            code.mla(r7, kScale, kDown, r6);
            code.setConstant(r6, height - 1);
            // r5 was the scale until here, so both products have to come before it. r7 >> 15 is
            // the row counted from the bottom.
            code.sub(r5, r6, asr(r7, 15));
            // Twice the distance grows by two for each pixel of the picture, so by four where a
            // sample covers two columns.
            code.addConstant(kAcross, kAcross, 2 * loop.across());
            places.limitColumn(r4, lr);
            places.limitRow(r5, lr);
            places.find(r6, r4, r5, lr);
            places.copy(r6, r7);
        });
}

}  // namespace effects::arm
