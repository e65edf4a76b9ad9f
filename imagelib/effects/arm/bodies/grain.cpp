/*
 * Writes the loops for dithering and noise, and does the arithmetic that lets noise be made in
 * pieces. Dithering sends each component through a table chosen by the pixel's place. Noise
 * depends on the order of its random numbers, so noiseAt works out the one that belongs to a given
 * sample, and the loop then leaps from sample to sample. drawAll moves the shared state past a
 * whole area, so it has to follow the last noiseAt for that area.
 */
#include "imagelib/effects/arm/bodies/bodies.h"
#include "imagelib/effects/colour/states.h"
#include "imagelib/effects/pixel_rows.h"
#include "platform/rect.h"

namespace effects::arm {

// A table for each place in a cell of 4 x 4 pixels.
void MDyn_DitherRGB(Loop& loop) {
    constexpr Register kRow = r8, kColumn = r9, kPlace = lr;
    constexpr uint32_t kTable = sizeof(Table);
    Assembler& code = loop.code;
    loop.write(
        [&] {
            loop.loadTable(kRow, 0);
            code.ldr(kPlace, sp, offsetof(Frame, y));
            code.andWith(kPlace, kPlace, 3);
            // A table has 256 bytes and a row of the cell four tables, hence the shift by 10 here
            // and by 8 for the column.
            code.add(kRow, kRow, lsl(kPlace, 10));
            loop.loadColumn(kPlace);
            code.andWith(kPlace, kPlace, 3);
            code.mov(kColumn, lsl(kPlace, 8));
        },
        [&] {
            loop.pixels.read();
            code.add(kPlace, kRow, kColumn);
            for (int k = 0; k < loop.pixels.count(); ++k) code.ldrb(kComponent[k], kPlace, kComponent[k]);
            // The offset runs through 0, 256, 512 and 768, and then 1024 & 768 is 0 again.
            code.addConstant(kColumn, kColumn, kTable);
            code.andWith(kColumn, kColumn, 3 * kTable);
            loop.pixels.write();
        });
}

// --- Noise. The fixed code draws from one sequence for the whole picture; loops get its state for each row, and step
// over what others draw.

namespace {

// So many draws in one: random * factor + sum.
struct Draws {
    uint32_t factor = 1, sum = 0;

    // Joins steps of 1, 2, 4 and more draws by the bits of the count, so even long leaps take few
    // rounds. For 3 draws, factor becomes a * a * a and sum a * a + a + 1. Overflow is wanted,
    // because the sequence counts modulo 2^32. A count of 0 changes nothing.
    explicit Draws(uint64_t count) {
        uint32_t a = 1664525, b = 1;  // of a power of two
        for (; count; count >>= 1) {
            if (count & 1) {
                factor *= a;
                sum = sum * a + b;
            }
            // Needs the old a, so it must stand before the squaring.
            b += a * b;
            a *= a;
        }
    }
    uint32_t from(uint32_t random) const { return random * factor + sum; }
};

// Pictures with chroma for 2 x 2 pixels draw for all luma first. All others draw three numbers for each pixel.
uint64_t drawsOf(const PixelLayout& layout, const Rect& area) {
    const auto pixels = static_cast<uint64_t>(widthOf(area)) * static_cast<uint64_t>(heightOf(area));
    if (!isYuv420(layout)) return 3 * pixels;
    const Cell cell = cellOf(layout, 2);
    return pixels + 2 * static_cast<uint64_t>(cell.endColumn(area.right) - cell.firstColumn(area.left)) *
                        static_cast<uint64_t>(cell.endRow(area.bottom) - cell.firstRow(area.top));
}

}  // namespace

Numbers noiseAt(const Stage& stage, const Rect& area, int plane, int32_t x, int32_t y) {
    const PixelLayout& layout = stage.layout;
    const auto place = [](int32_t row, int32_t width, int32_t column) {
        return static_cast<uint64_t>(row) * static_cast<uint64_t>(width) + static_cast<uint64_t>(column);
    };
    const auto of = static_cast<uint64_t>(plane);
    uint64_t before = place(y - area.top, widthOf(area), x - area.left);
    if (!isYuv420(layout)) {
        before = 3 * before + of;
    } else if (plane) {
        const Cell cell = cellOf(layout, plane);
        const int32_t first = cell.firstColumn(area.left);
        // All luma of the area comes first, then both chroma samples of each cell in turn. In an
        // area of 4 x 4, plane 2 has 16 + 1 + 2 * 2 = 21 draws before its third cell.
        before = place(heightOf(area), widthOf(area), 0) + of - 1 +
                 2 * place(y / cell.down - cell.firstRow(area.top), cell.endColumn(area.right) - first,
                           x / cell.across - first);
    }
    // One draw more than went before, because the loop uses its number first and draws the next
    // one afterwards.
    return {Draws(before + 1).from(stateOf<NoiseState>(stage).random)};
}

void drawAll(Stage& stage, const Rect& area) {
    uint32_t& random = static_cast<NoiseState&>(*stage.state).random;
    random = Draws(drawsOf(stage.layout, area)).from(random);
}

void MDyn_Noise(Loop& loop) {
    constexpr Register kRandom = r8, kFactor = r9, kSum = r10, kStrength = r11, kChange = r12, kSign = lr;
    const PixelLayout& layout = loop.stage.layout;
    const bool isByPlanes = isYuv420(layout);
    // From one sample to the next.
    const Draws draws(isRgb(layout) ? 1 : isByPlanes ? (loop.plane ? 2 : 1) : 3 * static_cast<uint64_t>(loop.across()));
    Assembler& code = loop.code;
    loop.write(
        [&] {
            // This field holds the random number from noiseAt here, not a row.
            code.ldr(kRandom, lr, offsetof(Line, numbers.row));
            code.setConstant(kFactor, static_cast<int32_t>(draws.factor));
            code.setConstant(kSum, static_cast<int32_t>(draws.sum));
            code.setConstant(kStrength, stateOf<NoiseState>(loop.stage).strength);
        },
        [&] {
            loop.pixels.read();
            for (int k = 0; k < loop.pixels.count(); ++k) {
                code.mov(kChange, lsr(kRandom, 24));
                code.addConstant(kChange, kChange, -128);
                code.mul(kChange, kStrength, kChange);
                // Adds 31 to negative products: -40 becomes -9, and the shift by 5 gives -1.
                // Planes of 4:2:0 pictures go without it and get -2.
                if (!isByPlanes) {  // rounds towards 0
                    code.mov(kSign, asr(kChange, 31));
                    code.add(kChange, kChange, lsr(kSign, 27));
                }
                code.add(kComponent[k], kComponent[k], asr(kChange, 5));
                code.limitToByte(kComponent[k], kComponent[k]);
                code.mla(kRandom, kFactor, kRandom, kSum);
            }
            loop.pixels.write();
        });
}

}  // namespace effects::arm
