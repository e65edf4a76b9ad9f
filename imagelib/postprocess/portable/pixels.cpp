/*
 * Moves runs of pixels between memory and the component arrays of a Line, and blends or spreads
 * samples on the way. Sources are gathered to close up their pixels, then unpacked or
 * interpolated; results are packed and scattered to their places. The outer functions choose by
 * pixel size or layout among small loops whose constant sizes and __restrict pointers let the
 * compiler use wide registers. Nothing is kept between calls, and inputs and outputs of those
 * loops must not overlap.
 */
#include "imagelib/postprocess/portable/pixels.h"

#include <cstring>

#include "imagelib/pixels/wide_registers.h"
#include "imagelib/postprocess/pixel_layout.h"

namespace postprocess::portable {
namespace {

// With a constant size, memcpy becomes a plain load and store, and it allows addresses of any
// alignment.
template <int kBytes>
void gather(uint8_t* __restrict to, const uint8_t* __restrict first, const int32_t* __restrict offsets, int count) {
#pragma GCC unroll 8
    for (int i = 0; i < count; ++i) std::memcpy(to + i * kBytes, first + offsets[i], kBytes);
}

// Writes exactly kBytes for each pixel, so the bytes between two of them stay as they were. The
// step may be negative.
template <int kBytes>
void scatter(uint8_t* __restrict first, ptrdiff_t step, const uint8_t* __restrict from, int count) {
    for (int i = 0; i < count; ++i) std::memcpy(first + i * step, from + i * kBytes, kBytes);
}

// Goes up the addresses of the destination, so that of 24 bits four bytes can be stored at once: the next pixel mends
// the fourth.
template <int kBytes>
void turn(uint8_t* __restrict first, ptrdiff_t right, ptrdiff_t down, const uint8_t* __restrict from, ptrdiff_t pitch,
          int columns, int rows) {
    // Starts at the other end of both sides, so each pixel keeps its place but addresses rise.
    // With 32 rows and down = -3, `first` goes back by 93 bytes and `from` moves to row 31. The
    // loops below step by kBytes, so `down` must be the size of a pixel or its negative.
    if (down < 0) {
        first += down * (rows - 1);
        from += pitch * (rows - 1);
        down = -down;
        pitch = -pitch;
    }
    for (int u = 0; u < columns; ++u) {
        uint8_t* to = first + u * right;
        const uint8_t* pixel = from + u * kBytes;
        int v = 0;
        // The last column is left out because its fourth byte would be read behind the end of the
        // source row. The last pixel of each other column is left to the loop below, as no later
        // store would mend the byte after it.
        if (kBytes == 3 && u + 1 < columns)
            for (; v + 1 < rows; ++v) std::memcpy(to + v * 3, pixel + v * pitch, 4);
        for (; v < rows; ++v) std::memcpy(to + v * kBytes, pixel + v * pitch, kBytes);
    }
}

// a + (b - a) * fraction / 65536, rounded down. Wide registers multiply signed halves, which makes a fraction above one
// half too small by one whole difference.
[[gnu::always_inline]] inline uint8_t between(uint8_t a, uint8_t b, uint16_t fraction) {
    // The difference lies between -255 and 255, so it fits the signed half that the multiplication
    // needs.
    const auto difference = static_cast<int16_t>(b - a);
    const auto factor = static_cast<int16_t>(fraction);
    const auto product = static_cast<int16_t>((difference * factor) >> 16);
    // The mask is all ones for fractions from 32768 on and adds the missing difference. From a = 0
    // to b = 100 at 49152, three quarters: the factor is -16384, the product -25, and -25 + 100 =
    // 75.
    return static_cast<uint8_t>(a + product + (difference & (factor >> 15)));
}

ZEL_WIDE void interpolateEach(uint8_t* __restrict to, const uint8_t* __restrict a, const uint8_t* __restrict b,
                              const uint16_t* __restrict fraction, int count) {
    for (int i = 0; i < count; ++i) to[i] = between(a[i], b[i], fraction[i]);
}

ZEL_WIDE void interpolateWithin(uint8_t* __restrict to, const uint8_t* __restrict pairs,
                                const uint16_t* __restrict fraction, int count) {
    for (int i = 0; i < count; ++i) to[i] = between(pairs[2 * i], pairs[2 * i + 1], fraction[i]);
}

ZEL_WIDE void interpolateAll(uint8_t* __restrict to, const uint8_t* __restrict a, const uint8_t* __restrict b,
                             uint16_t fraction, int count) {
    for (int i = 0; i < count; ++i) to[i] = between(a[i], b[i], fraction);
}

ZEL_WIDE void copyEverySecond(uint8_t* __restrict to, const uint8_t* __restrict first, int count) {
    for (int i = 0; i < count; ++i) to[i] = first[2 * i];
}

ZEL_WIDE void doubleSamples(uint8_t* __restrict to, const uint8_t* __restrict from, int count) {
    for (int i = 0; i < count; ++i) to[2 * i] = to[2 * i + 1] = from[i];
}

// One test for all positions: their union has its lowest three bits clear only if each is a
// multiple of 8.
bool wholeBytes(const PixelLayout& layout) {
    return layout.field[0].size == 8 && layout.field[1].size == 8 && layout.field[2].size == 8 &&
           ((layout.field[0].position | layout.field[1].position | layout.field[2].position) & 7) == 0;
}

ZEL_WIDE_3 void split3(const uint8_t* __restrict from, int count, uint8_t* __restrict a, uint8_t* __restrict b,
                       uint8_t* __restrict c) {
    for (int i = 0; i < count; ++i) {
        a[i] = from[3 * i];
        b[i] = from[3 * i + 1];
        c[i] = from[3 * i + 2];
    }
}

ZEL_WIDE void split4(const uint8_t* __restrict from, int count, uint8_t* __restrict a, uint8_t* __restrict b,
                     uint8_t* __restrict c, uint8_t* __restrict d) {
    for (int i = 0; i < count; ++i) {
        a[i] = from[4 * i];
        b[i] = from[4 * i + 1];
        c[i] = from[4 * i + 2];
        d[i] = from[4 * i + 3];
    }
}

ZEL_WIDE_3 void join3(uint8_t* __restrict to, int count, const uint8_t* __restrict a, const uint8_t* __restrict b,
                      const uint8_t* __restrict c) {
    for (int i = 0; i < count; ++i) {
        to[3 * i] = a[i];
        to[3 * i + 1] = b[i];
        to[3 * i + 2] = c[i];
    }
}

ZEL_WIDE void join4(uint8_t* __restrict to, int count, const uint8_t* __restrict a, const uint8_t* __restrict b,
                    const uint8_t* __restrict c, const uint8_t* __restrict d) {
    for (int i = 0; i < count; ++i) {
        to[4 * i] = a[i];
        to[4 * i + 1] = b[i];
        to[4 * i + 2] = c[i];
        to[4 * i + 3] = d[i];
    }
}

// Bytes of a pixel in memory order, as indices of components; 3 is the byte that is left.
struct ByteOrder {
    // Red at bit 16, green at 8 and blue at 0 give 2, 1, 0, 3: the first byte in memory is blue.
    // With 24 bits the last entry has no byte and goes unused.
    int component[4] = {3, 3, 3, 3};
    explicit ByteOrder(const PixelLayout& layout) {
        for (int c = 0; c < 3; ++c) component[layout.field[c].position / 8] = c;
    }
};

// Puts the lowest address into the lowest bits, whatever the byte order of the processor, and
// reads no more than `bytes`.
uint32_t load(const uint8_t* from, int bytes) {
    uint32_t value = 0;
    for (int i = 0; i < bytes; ++i) value |= static_cast<uint32_t>(from[i]) << (8 * i);
    return value;
}

// The slow way, for layouts outside 16 bits whose fields are not whole bytes. `bytes` is the
// distance between pixels, while layout.step[0] says how many of them are loaded. Fields may have
// up to 8 bits.
void unpackFields(Line& to, const uint8_t* from, int count, const PixelLayout& layout, int bytes) {
    for (int c = 0; c < 3; ++c) {
        // One past the field's highest bit. Shifted up by 8 and down by this, that bit lands on
        // bit 7: a field of 5 bits at position 10 has 15, and 0x7c00 becomes 0xf8. The shift runs
        // in 64 bits, or the top byte of a 32-bit pixel would be lost.
        const int top = layout.field[c].size + layout.field[c].position;
        // Keeps the highest `size` bits of a byte: 5 gives 0x7f8, cut to 0xf8. Without it the
        // neighbouring field would show in the low bits.
        const uint32_t mask = 0xff00u >> layout.field[c].size & 0xff;
        for (int i = 0; i < count; ++i)
            to.component[c][i] =
                static_cast<uint8_t>((uint64_t{load(from + i * bytes, layout.step[0])} << 8 >> top) & mask);
    }
}

// The same shifts as in unpackFields, with amounts that hold for the whole run. Green of 5-6-5 has
// 6 bits at position 5, so right = 11 and the mask is 0xfc: 0x07e0 becomes 0xfc.
ZEL_WIDE void unpack16(uint8_t* __restrict to, const uint8_t* __restrict from, int count, int left, int right,
                       int mask) {
    for (int i = 0; i < count; ++i)
        to[i] = static_cast<uint8_t>((from[2 * i] | from[2 * i + 1] << 8) << left >> right & mask);
}

// Low bits of a component are cut, not rounded, and bits that belong to no field become 0.
void packFields(uint8_t* to, const Line& from, int count, const PixelLayout& layout) {
    const int bytes = layout.step[0];
    for (int i = 0; i < count; ++i) {
        uint32_t value = 0;
        for (int c = 0; c < 3; ++c)
            value |= uint32_t{from.component[c][i]} >> (8 - layout.field[c].size) << layout.field[c].position;
        for (int byte = 0; byte < bytes; ++byte) to[i * bytes + byte] = static_cast<uint8_t>(value >> (8 * byte));
    }
}

ZEL_WIDE void pack16(uint8_t* __restrict to, const uint8_t* __restrict a, const uint8_t* __restrict b,
                     const uint8_t* __restrict c, int count, const BitField* field) {
    // Amounts are taken out of the loop, so that every pixel has the same shifts. Red 200 in 5
    // bits at position 11 gives 25 << 11, or 0xc800, and is stored low byte first.
    const int dropA = 8 - field[0].size, dropB = 8 - field[1].size, dropC = 8 - field[2].size;
    const int atA = field[0].position, atB = field[1].position, atC = field[2].position;
    for (int i = 0; i < count; ++i) {
        const int value = a[i] >> dropA << atA | b[i] >> dropB << atB | c[i] >> dropC << atC;
        to[2 * i] = static_cast<uint8_t>(value);
        to[2 * i + 1] = static_cast<uint8_t>(value >> 8);
    }
}

}  // namespace

// Steps through each row by cache lines of 64 bytes. The 63 extra bytes reach the last line when a
// row starts in the middle of one: 96 bytes from offset 60 touch three lines, and 0, 64 and 128
// hit them all.
void expectRows(const uint8_t* first, int64_t pitch, int rows, int64_t bytes) {
    for (int row = 0; row < rows; ++row)
        for (int64_t at = 0; at < bytes + 63; at += 64) __builtin_prefetch(moved(first, row * pitch + at));
}

// Any size other than 1, 2 or 3 is handled as 4.
void gatherPixels(uint8_t* to, const uint8_t* first, const int32_t* offsets, int count, int bytes) {
    switch (bytes) {
        case 1:
            return gather<1>(to, first, offsets, count);
        case 2:
            return gather<2>(to, first, offsets, count);
        case 3:
            return gather<3>(to, first, offsets, count);
        default:
            return gather<4>(to, first, offsets, count);
    }
}

void gatherPixels24(uint8_t* __restrict to, const uint8_t* __restrict first, const int32_t* __restrict offsets,
                    int count) {
    // Four bytes at once, as long as a further pixel follows: behind the last one nothing may be read.
    int i = 0;
    // Needs at least one pixel and offsets that never fall. Each offset before the first equal to
    // `last` then has a whole pixel behind it. With 0, 3, 6, 6 the first two copy four bytes and
    // the others three; a spare byte therefore holds no useful value.
    for (const int32_t last = offsets[count - 1]; offsets[i] != last; ++i)
        std::memcpy(to + i * 4, first + offsets[i], 4);
    for (; i < count; ++i) std::memcpy(to + i * 4, first + offsets[i], 3);
}

void gatherPairs(uint8_t* __restrict pairs, const uint8_t* __restrict first, const int32_t* __restrict offsets,
                 const int32_t* __restrict next, int count) {
    // Both at once, as long as a further sample follows: behind the last one nothing may be read.
    int i = 0;
    // Leaves `next` aside and takes the byte that follows. Where `next` repeats the offset that is
    // the wrong neighbour, but the fraction there is 0 and the second byte has no effect.
    for (const int32_t last = offsets[count - 1]; offsets[i] != last; ++i)
        std::memcpy(pairs + 2 * i, first + offsets[i], 2);
    // Here `next` counts: at the edge it names the last sample again instead of the one behind it.
    for (; i < count; ++i) {
        pairs[2 * i] = first[offsets[i]];
        pairs[2 * i + 1] = first[next[i]];
    }
}

void scatterPixels(uint8_t* first, ptrdiff_t step, const uint8_t* from, int count, int bytes) {
    switch (bytes) {
        case 1:
            return scatter<1>(first, step, from, count);
        case 2:
            return scatter<2>(first, step, from, count);
        case 3:
            return scatter<3>(first, step, from, count);
        default:
            return scatter<4>(first, step, from, count);
    }
}

// Steps of 1 and 2, as in separate and interleaved chroma, have fast ways; any other, also a
// negative one, goes byte by byte.
void copySamples(uint8_t* to, const uint8_t* first, ptrdiff_t step, int count) {
    if (step == 1) {
        std::memcpy(to, first, count);
    } else if (step == 2) {
        copyEverySecond(to, first, count);
    } else {
        for (int i = 0; i < count; ++i) to[i] = first[i * step];
    }
}

// A run can begin inside the pixels of its first sample, so that one is spread on its own. With
// sub = 2, firstPixels = 1 and count = 6, the samples a, b, c, d become a b b c c d.
void spreadSamples(uint8_t* to, const uint8_t* from, int sub, int firstPixels, int count) {
    // A run may be shorter than what its first sample covers; without the limit memset would write
    // past it.
    firstPixels = std::min(firstPixels, count);
    std::memset(to, from[0], firstPixels);
    to += firstPixels;
    count -= firstPixels;
    ++from;
    if (sub == 2) {
        doubleSamples(to, from, count / 2);
        // An odd rest ends with half a pair, which doubleSamples leaves out.
        if (count % 2) to[count - 1] = from[count / 2];
        return;
    }
    for (int i = 0; i < count; ++i) to[i] = from[i / sub];
}

// This and the two below pass on to loops with __restrict pointers, so `to` must not be one of the
// inputs.
void interpolate(uint8_t* to, const uint8_t* a, const uint8_t* b, const uint16_t* fractions, int count) {
    interpolateEach(to, a, b, fractions, count);
}

void interpolate(uint8_t* to, const uint8_t* pairs, const uint16_t* fractions, int count) {
    interpolateWithin(to, pairs, fractions, count);
}

void interpolate(uint8_t* to, const uint8_t* a, const uint8_t* b, uint16_t fraction, int count) {
    interpolateAll(to, a, b, fraction, count);
}

// Does nothing if each pixel has its own chroma already; clearing the flag makes a second call
// harmless. `count` may be at most kRun, the size of the lines.
void spreadChroma(Line& line, int count) {
    if (!line.pairedChroma) return;
    uint8_t once[kRun];
    for (int c = 1; c < 3; ++c) {
        // Spreading within the line itself would overwrite samples not yet read: the second one,
        // written to pixels 2 and 3, would destroy the third and fourth.
        std::memcpy(once, line.component[c], (count + 1) / 2);
        spreadSamples(line.component[c], once, 2, 2, count);
    }
    line.pairedChroma = false;
}

void turnPixels(uint8_t* first, ptrdiff_t right, ptrdiff_t down, const uint8_t* from, ptrdiff_t pitch, int columns,
                int rows, int bytes) {
    switch (bytes) {
        case 1:
            return turn<1>(first, right, down, from, pitch, columns, rows);
        case 2:
            return turn<2>(first, right, down, from, pitch, columns, rows);
        case 3:
            return turn<3>(first, right, down, from, pitch, columns, rows);
        default:
            return turn<4>(first, right, down, from, pitch, columns, rows);
    }
}

void unpackPixels(Line& to, const uint8_t* from, int count, const PixelLayout& layout, int bytes) {
    // Pixels of 16 bits must lie two bytes apart: `bytes` is not looked at here.
    if (layout.bits == 16) {
        for (int c = 0; c < 3; ++c) {
            const int size = layout.field[c].size;
            unpack16(to.component[c], from, count, 8, size + layout.field[c].position, 0xff00 >> size & 0xff);
        }
        return;
    }
    if (!wholeBytes(layout)) return unpackFields(to, from, count, layout, bytes);
    uint8_t* component[4];
    const ByteOrder order(layout);
    for (int i = 0; i < 4; ++i) component[i] = to.component[order.component[i]];
    // Decided by the distance, not by the layout: 24-bit pixels from gatherPixels24 lie four bytes
    // apart, and their spare byte ends in component 3.
    if (bytes == 3)
        split3(from, count, component[0], component[1], component[2]);
    else
        split4(from, count, component[0], component[1], component[2], component[3]);
}

// With 32 bits and whole bytes, component 3 goes into the free byte, so it has to be filled
// before. packFields writes 0 there instead.
void packPixels(uint8_t* to, const Line& from, int count, const PixelLayout& layout) {
    if (layout.bits == 16)
        return pack16(to, from.component[0], from.component[1], from.component[2], count, layout.field);
    if (!wholeBytes(layout)) return packFields(to, from, count, layout);
    const uint8_t* component[4];
    const ByteOrder order(layout);
    for (int i = 0; i < 4; ++i) component[i] = from.component[order.component[i]];
    if (layout.bits == 24)
        join3(to, count, component[0], component[1], component[2]);
    else
        join4(to, count, component[0], component[1], component[2], component[3]);
}

// `bits` must divide 8, and the palette needs 1 << bits entries, as any index may occur.
void unpackPalette(Line& to, const uint8_t* row, const int32_t* columns, int count, int bits, const uint32_t* palette) {
    const int perByte = 8 / bits;
    for (int i = 0; i < count; ++i) {
        const int32_t x = columns[i];
        const uint8_t byte = row[x / perByte];
        // With 4 bits, column 3 is in byte 1 at shift 0, its low half. With 1 bit, column 10 is in
        // byte 1 at shift 5. Entries hold red from bit 16, green from 8 and blue from 0.
        const uint32_t entry = palette[byte >> ((perByte - 1 - x % perByte) * bits) & ((1 << bits) - 1)];
        to.component[0][i] = static_cast<uint8_t>(entry >> 16);
        to.component[1][i] = static_cast<uint8_t>(entry >> 8);
        to.component[2][i] = static_cast<uint8_t>(entry);
    }
}

}  // namespace postprocess::portable
