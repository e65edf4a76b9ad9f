#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <cstring>
#include <vector>

namespace reference {

// Where one component lies: `across` pixels share `bytes` bytes, the offset goes by the pixel's place among them.
struct Component {
    int pointer = 0;  // which of the three plane pointers
    int across = 1, down = 1;
    int bytes = 1;
    int offset[2] = {0, 0};
};

struct Format {
    uint32_t id;
    bool rgb = false, palette = false, grey = false, packed = false, planar = false, semiPlanar = false;
    int bits = 8;                     // of a pixel in the first plane
    int size[3] = {}, place[3] = {};  // of red, green and blue in a pixel
    bool full = false, bt709 = false;
    Component component[3];

    explicit Format(uint32_t colorId) : id(colorId) {
        // These two carry their alpha above the colours, where the spare byte of their twins is.
        if (id == 0x37001777 || id == 0x37000777) id &= ~0x20000000u;
        const uint32_t family = id >> 28;
        if (family == 1 || family == 3) {
            rgb = true;
            bits = 8 * ((id >> 24 & 15) - 3);
            const int low = (id & 15) + 1, middle = (id >> 4 & 15) + 1, high = (id >> 8 & 15) + 1;
            const int alpha = family == 3 ? bits - low - middle - high : 0;
            size[0] = high, size[1] = middle, size[2] = low;
            if (id & 0x1000)
                place[0] = alpha, place[1] = alpha + high, place[2] = alpha + high + middle;
            else
                place[2] = alpha, place[1] = alpha + low, place[0] = alpha + low + middle;
            component[0].bytes = bits / 8;
            return;
        }
        if (family == 4) {
            rgb = palette = true;
            bits = id == 0x41000000 ? 1 : id == 0x43000000 ? 4 : 8;
            for (int c = 0; c < 3; ++c) size[c] = 8, place[c] = 16 - 8 * c;
            component[0].across = 8 / bits;
            return;
        }
        full = id & 0x1000, bt709 = id & 0x2000;
        id &= ~0x3000u;
        if (family == 6) {
            grey = true;
        } else if (id & 0x800 && family == 5) {
            planar = true;
            const int across = (id >> 4 & 15) + 1, down = (id & 15) + 1;
            component[1] = {id & 0x200 ? 2 : 1, across, down, 1, {}};
            component[2] = {id & 0x200 ? 1 : 2, across, down, 1, {}};
        } else if (family == 5 && id & 0x10) {
            packed = true;
            const int order[4][3] = {{0, 1, 3}, {0, 3, 1}, {1, 0, 2}, {1, 2, 0}};
            const int* bytes = order[id >> 9 & 3];
            const bool swapped = id & 0x100;
            component[0] = {0, 2, 1, 4, {bytes[0] + (swapped ? 2 : 0), bytes[0] + (swapped ? 0 : 2)}};
            for (int c = 1; c < 3; ++c) component[c] = {0, 2, 1, 4, {bytes[c], bytes[c]}};
        } else if (family == 5) {
            packed = true;
            const int order[4][3] = {{0, 1, 2}, {0, 2, 1}, {2, 0, 1}, {2, 1, 0}};
            for (int c = 0; c < 3; ++c) component[c] = {0, 1, 1, 3, {order[id >> 9 & 3][c], 0}};
        } else if (id == 0x70000008) {
            packed = true;
            component[0] = {0, 2, 1, 4, {0, 1}};
            component[1] = {0, 2, 1, 4, {2, 2}};
            component[2] = {0, 2, 1, 4, {3, 3}};
        } else if (id == 0x70000009) {
            packed = true;
            for (int c = 0; c < 3; ++c) component[c] = {0, 1, 1, 4, {c, 0}};
        } else {
            semiPlanar = true;
            for (int c = 1; c < 3; ++c) component[c] = {c, 2, id < 0x70000004 ? 2 : 1, 2, {}};
        }
    }

    int across() const { return component[1].across; }
    int down() const { return component[1].down; }
    bool halfEachWay() const { return id == 0x50000811; }
    bool oddPlanes() const { return planar && (across() > 2 || down() > 2); }
    bool nv() const { return id == 0x70000002 || id == 0x70000003; }
    bool yuv() const { return !rgb && !grey; }
};

// A picture whose first pixel has the coordinates (left, top). Its memory ends with its last byte.
struct Image {
    Format format;
    int left, top, width, height;
    std::vector<uint8_t> memory[3];
    int32_t pitch[3] = {};
    const uint32_t* colours = nullptr;  // of a palette

    // Pitches are multiples of 4, and `spare` bytes more. Each plane has its own.
    Image(uint32_t id, int left, int top, int width, int height, int spare)
        : format(id), left(left), top(top), width(width), height(height) {
        for (int p = 0; p < (format.planar ? 3 : format.semiPlanar ? 2 : 1); ++p) {
            const Component& c = format.component[p];
            const int columns = (left + width - 1) / c.across - left / c.across + 1;
            const int rows = (top + height - 1) / c.down - top / c.down + 1;
            const int row = columns * c.bytes;
            pitch[p] = (row + 3) / 4 * 4 + spare + (p == 2 ? 4 : 0);
            memory[p].resize(size_t(pitch[p]) * (rows - 1) + row);
        }
        if (format.semiPlanar) pitch[2] = pitch[1];
    }

    // Of each plane; the second and third pointer of interleaved chroma tell which byte of a pair is whose.
    uint8_t* first(int p) {
        if (p == 0 || !format.semiPlanar) return memory[p].empty() ? nullptr : memory[p].data();
        return memory[1].data() + (p == (format.id & 1 ? 2 : 1));
    }
    uint8_t* at(int c, int x, int y) {
        const Component& k = format.component[c];
        return first(k.pointer) + ptrdiff_t(y / k.down - top / k.down) * pitch[k.pointer] +
               (x / k.across - left / k.across) * k.bytes + k.offset[x % k.across & 1];
    }
    // The pointers that a caller hands over: pixel (0, 0) of the coordinates, which needn't be in memory.
    std::array<uint8_t*, 3> origins() {
        std::array<uint8_t*, 3> planes = {};
        for (const Component& k : format.component)
            if (first(k.pointer) && !planes[k.pointer]) {
                const ptrdiff_t back = ptrdiff_t(top / k.down) * pitch[k.pointer] + left / k.across * k.bytes;
                planes[k.pointer] = reinterpret_cast<uint8_t*>(reinterpret_cast<uintptr_t>(first(k.pointer)) - back);
            }
        return planes;
    }
    uint32_t pixel(int x, int y) {
        if (format.palette) {
            const int perByte = 8 / format.bits;
            const int index = *at(0, x, y) >> (perByte - 1 - x % perByte) * format.bits;
            return colours[index & ((1 << format.bits) - 1)];
        }
        uint32_t value = 0;
        std::memcpy(&value, at(0, x, y), format.bits / 8);
        return value;
    }
};

}  // namespace reference
