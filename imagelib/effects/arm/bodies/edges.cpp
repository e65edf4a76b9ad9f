/*
 * Writes the loops of three effects that set a pixel against others near it. Despeckle and sketch
 * share ThreeRows, which walks along the rows above, at and below the pixel and measures byte by
 * byte how steeply the light changes: beginRow() once for a row, then for each pixel beginPixel(),
 * one compareBytes() or passByte() for each byte, and endPixel(). Emboss needs just one other
 * pixel and follows it with a pointer of its own. Beyond the left and right ends of the picture,
 * its outer columns are used again.
 */
#include "imagelib/effects/arm/bodies/bodies.h"
#include "imagelib/effects/arm/bodies/colours.h"
#include "imagelib/effects/neighbour/states.h"

namespace effects::arm {

namespace {

// The three rows around a pixel, byte by byte. Columns end with the picture.
class ThreeRows {
public:
    static constexpr Register kSlope = lr, kSumOfOthers = r4, kOwn = r5;

    explicit ThreeRows(Loop& loop) : m_loop(loop), m_bytes(loop.pixels.bytes()) {}

    void beginRow() {
        Assembler& code = m_loop.code;
        m_loop.loadRow(kAbove, -1);
        m_loop.loadRow(kBelow, 1);
        m_loop.loadColumn(lr);
        // The way to the left neighbour. In column 0 it becomes 0, so the pixel itself stands in
        // for the one that is missing.
        code.setConstant(kLeft, -m_bytes);
        code.cmp(lr, 0);
        code.when(Condition::Equal).mov(kLeft, 0);
        // Where the picture's last column is written.
        code.setConstant(r3, m_loop.stage.image.width - 1);
        code.sub(r3, r3, lr);
        // With 3 bytes to a pixel, a width of 100 and a row that begins in column 10, this is (99
        // - 10) * 3 = 267 bytes after kTo. beginPixel() compares it with kTo, and so must come
        // before any byte of the pixel is written.
        code.setConstant(lr, m_bytes);
        code.mla(r3, lr, r3, kTo);
        code.str(r3, sp, ownWord(kLastColumn));
    }
    void beginPixel() {
        Assembler& code = m_loop.code;
        code.ldr(r3, sp, ownWord(kLastColumn));
        code.mov(kRight, static_cast<uint32_t>(m_bytes));
        code.cmp(kTo, r3);
        code.when(Condition::Equal).mov(kRight, 0);
    }
    // How much the light changes along that diagonal on which it changes more, the sum of the other eight bytes, and
    // the byte itself. Goes on to the next byte. Uses r3 to r6, r12 and lr.
    void compareBytes() {
        constexpr Register kOther = r6, kRising = r3, kAcross = r12;
        Assembler& code = m_loop.code;
        const auto addBoth = [&] {
            code.add(kSumOfOthers, kSumOfOthers, kOwn);
            code.add(kSumOfOthers, kSumOfOthers, kOther);
        };
        // kOwn holds neighbours until the last read. Reads with kLeft and kRight come first in
        // each row, because Then{1} moves the row on and they would miss by a byte.
        code.ldrb(kOwn, kFrom, kRight);
        code.ldrb(kOther, kFrom, kLeft);
        code.sub(kAcross, kOwn, kOther);
        code.add(kSumOfOthers, kOwn, kOther);
        code.ldrb(kOwn, kBelow, kRight);
        code.ldrb(kOther, kAbove, kLeft);
        addBoth();
        // The falling diagonal: the neighbours to the right, below and between them, less the
        // three opposite ones.
        code.sub(kSlope, kOwn, kOther);
        code.add(kSlope, kSlope, kAcross);
        code.ldrb(kOwn, kBelow, kLeft);
        code.ldrb(kOther, kAbove, kRight);
        addBoth();
        // The rising diagonal has left and right exchanged, so kAcross counts against it.
        code.sub(kRising, kOwn, kOther);
        code.sub(kRising, kRising, kAcross);
        code.ldrb(kOwn, kBelow, Then{1});
        code.ldrb(kOther, kAbove, Then{1});
        addBoth();
        code.sub(kOwn, kOwn, kOther);
        code.add(kSlope, kSlope, kOwn);
        code.add(kRising, kRising, kOwn);
        code.ldrb(kOwn, kFrom, Then{1});
        for (const Register slope : {kSlope, kRising}) {
            code.cmp(slope, 0);
            code.when(Condition::Less).rsb(slope, slope, 0);
        }
        // Where the right column is 50 and all else is 10, the diagonals give 80 and -80, so
        // kSlope is 80, and the sum of the others is 200.
        code.cmp(kRising, kSlope);
        code.when(Condition::Greater).mov(kSlope, kRising);
    }
    // Alpha stays.
    void passByte() {
        Assembler& code = m_loop.code;
        // All three rows must move on together, or the bytes after alpha would be compared with
        // other components.
        code.addConstant(kAbove, kAbove, 1);
        code.addConstant(kBelow, kBelow, 1);
        code.ldrb(kOwn, kFrom, Then{1});
    }
    // Whatever column this pixel was in, the next one has a left neighbour.
    void endPixel() { m_loop.code.setConstant(kLeft, -m_bytes); }

private:
    static constexpr Register kAbove = r8, kBelow = r9, kLeft = r10, kRight = r11;
    static constexpr int kLastColumn = 0;

    Loop& m_loop;
    const int m_bytes;
};

bool isAlpha(const PixelLayout& layout, int byte) {
    return layout.sampleBytes[0] == 4 && byte == static_cast<int>(alphaByte(layout));
}

}  // namespace

// A sample becomes the mean of its neighbours, but for those at edges.
void MDyn_Despeckle(Loop& loop) {
    ThreeRows rows(loop);
    Assembler& code = loop.code;
    loop.write([&] { rows.beginRow(); },
               [&] {
                   rows.beginPixel();
                   for (int i = 0; i < loop.pixels.bytes(); ++i) {
                       if (isAlpha(loop.stage.layout, i)) {
                           rows.passByte();
                       } else {
                           rows.compareBytes();
                           // Each byte decides for itself. From a slope of 64 on it stays as it
                           // is; below that, it becomes an eighth of the sum, rounded down.
                           code.cmp(rows.kSlope, 64);
                           code.when(Condition::Less).mov(rows.kOwn, lsr(rows.kSumOfOthers, 3));
                       }
                       code.strb(rows.kOwn, kTo, Then{1});
                   }
                   rows.endPixel();
               });
}

// The stronger an edge, the darker.
void MDyn_Sketch(Loop& loop) {
    constexpr uint32_t kPaper = 180;  // lighter tones leave a coloured sketch alone
    constexpr Register kTone = r12, kLuma = lr;
    // Word 0 is the last column of ThreeRows, and FloatLuma has those from 58 on. compareBytes()
    // overwrites its registers with each byte, so its results wait here until the pixel is
    // complete.
    constexpr int kOwnBytes = 1, kStrengths = 4, kAlpha = 7;  // words on the stack
    const PixelLayout& layout = loop.stage.layout;
    const bool isRgb = effects::isRgb(layout), isGray = stateOf<SketchState>(loop.stage).record.isGray;
    ThreeRows rows(loop);
    Assembler& code = loop.code;
    loop.write(
        [&] {
            rows.beginRow();
            FloatLuma<Single>::hold(loop);
        },
        [&] {
            rows.beginPixel();
            for (int i = 0; i < loop.pixels.bytes(); ++i) {
                if (isAlpha(layout, i)) {
                    rows.passByte();
                    code.str(rows.kOwn, sp, ownWord(kAlpha));
                    continue;
                }
                // Bytes come in the order of memory, but luma weighs components in theirs, so the
                // shift tells which word a byte belongs to. Samples of planes take the first.
                int k = 0;
                while (isRgb && layout.componentShift[k] != 8 * i) ++k;
                rows.compareBytes();
                code.mov(rows.kSlope, lsl(rows.kSlope, 1));
                code.str(rows.kSlope, sp, ownWord(kStrengths + k));
                code.str(rows.kOwn, sp, ownWord(kOwnBytes + k));
            }
            const auto load = [&](int word) {
                for (int k = 0; k < loop.pixels.count(); ++k) code.ldr(kComponent[k], sp, ownWord(word + k));
            };
            load(kStrengths);
            FloatLuma<Single>::make(loop, kTone);
            // A slope reaches 3 * 255 = 765, and doubled 1530, but the table is read with a byte.
            code.limitToByte(kTone, kTone);
            loop.loadTable(lr, 0);
            code.ldrb(kTone, lr, kTone);
            if (isGray) {
                for (int k = 0; k < loop.pixels.count(); ++k) code.mov(kComponent[k], kTone);
            } else {
                load(kOwnBytes);
                FloatLuma<Single>::make(loop, kLuma);
                // Only ever darker.
                code.cmp(kTone, kPaper);
                code.when(Condition::Greater).mov(kTone, kLuma);
                // A tone of 100 over a luma of 150 takes 50 from all components. One of 170 over
                // 90 is cut to 90 and changes nothing.
                code.limitFromAbove(kTone, kLuma);
                code.sub(kTone, kTone, kLuma);
                lighten(loop, kTone);
            }
            // This loop takes the pixel apart by bytes, without pixels.read(), so alpha has to be
            // put back before the pixel is written.
            if (layout.sampleBytes[0] == 4) code.ldr(kOther, sp, ownWord(kAlpha));
            loop.pixels.write();
            rows.endPixel();
        });
}

// The difference to the pixel that lies some way to the right and below.
void MDyn_Emboss(Loop& loop) {
    constexpr Register kPartner = r8, kLast = r9, kOthers[3] = {r10, r11, r12}, kWord = r7, kLuma = lr;
    const MIPEmbossParam& param = stateOf<EmbossState>(loop.stage).record;
    Pixels& pixels = loop.pixels;
    Assembler& code = loop.code;
    loop.write(
        [&] {
            loop.loadRow(kPartner, param.distance);
            loop.loadColumn(lr);
            code.setConstant(kLast, loop.stage.image.width - 1);
            code.sub(kLast, kLast, lr);
            code.setConstant(lr, pixels.bytes());
            // Counted from the first pixel of the row, so kPartner may move to the right only
            // afterwards. With a width of 100 and a distance of 3, columns 96 to 99 all have
            // column 99 as their partner.
            code.mla(kLast, lr, kLast, kPartner);
            code.addConstant(kPartner, kPartner, param.distance * pixels.bytes());
            // Comes last, since it overwrites lr, which the steps above need for the column and
            // the size of a pixel.
            FloatLuma<Double>::hold(loop);
        },
        [&] {
            pixels.read();
            // Beyond the picture lies its last column.
            code.limitFromAbove(kPartner, kLast);
            pixels.readAt(kPartner, kOthers, kWord);
            FloatLuma<Double>::make(loop, kLuma);
            FloatLuma<Double>::make(loop, kOthers[0], kOthers);
            code.sub(kOthers[0], kLuma, kOthers[0]);
            // Even areas become 128. A luma of 150 against 130 gives 148: a grey picture shows
            // that, and a coloured one has its components changed by 148 - 150 = -2.
            code.addConstant(kOthers[0], kOthers[0], 128);
            code.limitToByte(kOthers[0], kOthers[0]);
            // Colours move along with their light.
            code.sub(kLuma, kOthers[0], kLuma);
            if (param.isGray)
                for (int k = 0; k < pixels.count(); ++k) code.mov(kComponent[k], kOthers[0]);
            else
                lighten(loop, kLuma);
            pixels.write();
        });
}

}  // namespace effects::arm
