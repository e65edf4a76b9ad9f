#include "imagelib/postprocess/portable/pixels.h"

#include <cstring>

namespace postprocess::portable {
namespace {

template <int kBytes>
void gather(uint8_t* __restrict to, const uint8_t* __restrict first, const ptrdiff_t* __restrict offsets, int count) {
    for (int i = 0; i < count; ++i) std::memcpy(to + i * kBytes, first + offsets[i], kBytes);
}

template <int kBytes>
void scatter(uint8_t* __restrict first, ptrdiff_t step, const uint8_t* __restrict from, int count) {
    for (int i = 0; i < count; ++i) std::memcpy(first + i * step, from + i * kBytes, kBytes);
}

template <int kBytes>
uint32_t load(const uint8_t* from) {
    uint32_t value = from[0] | from[1] << 8;
    if (kBytes > 2) value |= from[2] << 16;
    if (kBytes > 3) value |= static_cast<uint32_t>(from[3]) << 24;
    return value;
}

bool wholeBytes(const PixelLayout& layout) {
    for (const BitField& field : layout.field)
        if (field.size != 8 || field.position % 8 != 0) return false;
    return true;
}

template <int kBytes>
void unpackBytes(Line& to, const uint8_t* __restrict from, int count, const PixelLayout& layout) {
    const int red = layout.field[0].position / 8, green = layout.field[1].position / 8;
    const int blue = layout.field[2].position / 8, alpha = kBytes == 4 ? layout.alphaAt / 8 : 0;
    uint8_t* __restrict r = to.component[0], * __restrict g = to.component[1], * __restrict b = to.component[2], * __restrict a = to.component[3];
    for (int i = 0; i < count; ++i) {
        r[i] = from[i * kBytes + red];
        g[i] = from[i * kBytes + green];
        b[i] = from[i * kBytes + blue];
        if (kBytes == 4) a[i] = from[i * kBytes + alpha];
    }
}

template <int kBytes>
void unpackFields(Line& to, const uint8_t* from, int count, const PixelLayout& layout) {
    for (int c = 0; c < 3; ++c) {
        const int top = layout.field[c].size + layout.field[c].position;
        const uint32_t mask = 0xff00u >> layout.field[c].size & 0xff;
        for (int i = 0; i < count; ++i)
            to.component[c][i] = static_cast<uint8_t>((uint64_t{load<kBytes>(from + i * kBytes)} << 8 >> top) & mask);
    }
    if (kBytes == 4) std::memset(to.component[3], 0, count);
}

template <int kBytes>
void packBytes(uint8_t* __restrict to, const Line& from, int count, const PixelLayout& layout) {
    const int red = layout.field[0].position / 8, green = layout.field[1].position / 8;
    const int blue = layout.field[2].position / 8, alpha = kBytes == 4 ? layout.alphaAt / 8 : 0;
    for (int i = 0; i < count; ++i) {
        to[i * kBytes + red] = from.component[0][i];
        to[i * kBytes + green] = from.component[1][i];
        to[i * kBytes + blue] = from.component[2][i];
        if (kBytes == 4) to[i * kBytes + alpha] = from.component[3][i];
    }
}

template <int kBytes>
void packFields(uint8_t* to, const Line& from, int count, const PixelLayout& layout) {
    for (int i = 0; i < count; ++i) {
        uint32_t value = 0;
        for (int c = 0; c < 3; ++c)
            value |= uint32_t{from.component[c][i]} >> (8 - layout.field[c].size) << layout.field[c].position;
        for (int byte = 0; byte < kBytes; ++byte) to[i * kBytes + byte] = static_cast<uint8_t>(value >> (8 * byte));
    }
}

}  // namespace

void gatherPixels(uint8_t* to, const uint8_t* first, const ptrdiff_t* offsets, int count, int bytes) {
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

void unpackPixels(Line& to, const uint8_t* from, int count, const PixelLayout& layout) {
    const bool whole = wholeBytes(layout);
    switch (layout.bits) {
        case 16:
            return unpackFields<2>(to, from, count, layout);
        case 24:
            return whole ? unpackBytes<3>(to, from, count, layout) : unpackFields<3>(to, from, count, layout);
        default:
            return whole ? unpackBytes<4>(to, from, count, layout) : unpackFields<4>(to, from, count, layout);
    }
}

void packPixels(uint8_t* to, const Line& from, int count, const PixelLayout& layout) {
    const bool whole = wholeBytes(layout);
    switch (layout.bits) {
        case 16:
            return packFields<2>(to, from, count, layout);
        case 24:
            return whole ? packBytes<3>(to, from, count, layout) : packFields<3>(to, from, count, layout);
        default:
            return whole ? packBytes<4>(to, from, count, layout) : packFields<4>(to, from, count, layout);
    }
}

void unpackPalette(Line& to, const uint8_t* row, const ptrdiff_t* columns, int count, int bits,
                   const uint32_t* palette) {
    const int perByte = 8 / bits;
    for (int i = 0; i < count; ++i) {
        const ptrdiff_t x = columns[i];
        const uint8_t byte = row[x / perByte];
        const uint32_t entry = palette[byte >> ((perByte - 1 - x % perByte) * bits) & ((1 << bits) - 1)];
        to.component[0][i] = static_cast<uint8_t>(entry >> 16);
        to.component[1][i] = static_cast<uint8_t>(entry >> 8);
        to.component[2][i] = static_cast<uint8_t>(entry);
    }
}

}  // namespace postprocess::portable
