#pragma once

#include <cstdlib>
#include <cstring>

#include "imagelib/effects/effect.h"
#include "imagelib/effects/yuv_colors.h"

// The loops that effects share. Each takes the effect of one pixel as a function; the layout is chosen once for a band.
namespace effects {

// What a function makes of each byte.
template <class Value>
Table tableOf(const Value& value) {
    Table table;
    for (int32_t i = 0; i < 256; ++i) table[static_cast<size_t>(i)] = static_cast<uint8_t>(toByte(value(i)));
    return table;
}

// --- Vignettes: the sum of a row's and a column's term gives the weight of a pixel, in 512ths.
inline int32_t vignetteWeight(int32_t distance) {
    const int32_t beyond = std::clamp(distance, 128, 853) - 128;
    return std::max(512 - ((beyond * beyond) >> 10), 0);
}

// --- Hue (0 to 359), saturation and value. Without branches, so that loops can become vector code.
struct Hsv {
    int32_t hue, saturation, value;
};
inline constexpr auto kReciprocals = [] {
    std::array<int32_t, 256> table{32768};
    for (int32_t i = 1; i < 256; ++i) table[i] = 32768 / i;
    return table;
}();
inline Hsv toHsv(const Pixel& rgb) {
    const auto [red, green, blue] = rgb.c;
    const int32_t most = mostOf(rgb), delta = most - leastOf(rgb);
    const int32_t reciprocal = kReciprocals[static_cast<size_t>(delta)];
    const int32_t nearRed = (reciprocal * (green - blue)) >> 5, nearGreen = ((reciprocal * (blue - red)) >> 5) + 2048,
                  nearBlue = ((reciprocal * (red - green)) >> 5) + 4096;
    const int32_t sixth = most == red ? nearRed : most == green ? nearGreen : nearBlue;
    const int32_t hue = (sixth * 60) >> 10;
    return {hue < 0 ? hue + 360 : hue, toByte((delta * kReciprocals[static_cast<size_t>(most)]) >> 7), most};
}
inline Pixel fromHsv(const Hsv& hsv) {
    const int32_t v = hsv.value, s = hsv.saturation;
    const int32_t sector = (hsv.hue * 546) >> 15, part = hsv.hue - 60 * sector;
    const int32_t q = (s * part * 546) >> 15;
    const int32_t least = toByte((v * (255 - s)) >> 8);
    const int32_t middle = toByte((v * (255 - (sector % 2 ? q : s - q))) >> 8);
    // A channel is largest in the first and in the last of the six sectors, counted from where it rules.
    const auto channel = [&](int32_t ahead) {
        const int32_t place = sector + ahead, distance = std::abs(2 * (place < 6 ? place : place - 6) - 5);
        return distance > 4 ? v : distance > 2 ? middle : least;
    };
    return {{channel(0), channel(4), channel(2)}};
}
// Moves all channels towards the largest one, or away from it, by so many 65536ths of the way.
inline Pixel saturated(const Pixel& rgb, int32_t saturation) {
    const int32_t most = mostOf(rgb);
    const auto moved = [&](int32_t value) { return toByte((value * 65536 + saturation * (most - value)) >> 16); };
    return {{moved(rgb.c[0]), moved(rgb.c[1]), moved(rgb.c[2])}};
}

// --- Single pixels of a layout. Effects get the reader that fits, for neighbours and second pictures.

template <int Bytes>
class PackedPixels {
public:
    explicit PackedPixels(const PixelLayout& layout) : m_layout(layout) {
        m_others = ~(layout.componentMask[0] | layout.componentMask[1] | layout.componentMask[2]);
    }
    Pixel read(const Rows (&rows)[3], int32_t x, int32_t y) const { return unpack(load(at(rows[0][y], x))); }

    static uint32_t load(const uint8_t* from) {
        uint32_t word = 0;
        std::memcpy(&word, from, Bytes);
        return word;
    }
    static void store(uint8_t* to, uint32_t word) { std::memcpy(to, &word, Bytes); }
    template <class Byte>
    static Byte* at(Byte* row, int32_t x) {
        return row + static_cast<size_t>(x) * Bytes;
    }
    Pixel unpack(uint32_t word) const {
        Pixel pixel;
        for (int k = 0; k < 3; ++k)
            pixel.c[k] = static_cast<int32_t>((word & m_layout.componentMask[k]) >>
                                              m_layout.componentShift[k] << (8 - m_layout.componentSize[k]));
        return pixel;
    }
    // Alpha, and bits that mean nothing, stay.
    uint32_t pack(const Pixel& pixel, uint32_t before) const {
        uint32_t word = before & m_others;
        for (int k = 0; k < 3; ++k)
            word |= static_cast<uint32_t>(toByte(pixel.c[k])) >> (8 - m_layout.componentSize[k])
                                                                     << m_layout.componentShift[k];
        return word;
    }

private:
    const PixelLayout& m_layout;
    uint32_t m_others;
};

// Grey and YUV in planes.
class SamplePlanes {
public:
    explicit SamplePlanes(const PixelLayout& layout)
        : m_chroma(cellOf(layout, 2)), m_hasChroma(layout.planeCount == 3) {}
    Pixel read(const Rows (&rows)[3], int32_t x, int32_t y) const {
        if (!m_hasChroma) return {{rows[0][y][x], 0, 0}};
        const size_t column = static_cast<size_t>(x / m_chroma.across) * m_chroma.bytes;
        const int32_t row = y / m_chroma.down;
        return {{rows[0][y][x], rows[1][row][column], rows[2][row][column]}};
    }

private:
    Cell m_chroma;
    bool m_hasChroma;
};

// --- Whole bands

// Pixels share their chroma sample. Which one of them decides what becomes of it?
enum class Decides { First, Last };

// Walks over the chroma cells that an area touches: `cell` gets the pixels of each that lie in the area, and the place
// of its samples in a chroma row.
template <class Visit>
void forEachCell(const Cell& cell, const Rect& area, const Visit& visit) {
    for (int32_t row = cell.firstRow(area.top); row < cell.endRow(area.bottom); ++row)
        for (int32_t column = cell.firstColumn(area.left); column < cell.endColumn(area.right); ++column) {
            visit(Rect{std::max(column * cell.across, area.left), std::max(row * cell.down, area.top),
                       cell.lastX(column, area.right) + 1, cell.lastY(row, area.bottom) + 1},
                  row, static_cast<size_t>(column) * static_cast<size_t>(cell.bytes));
        }
}

template <int Bytes, class Change>
void changePacked(const PixelLayout& layout, const Band& band, const Change& change) {
    const PackedPixels<Bytes> pixels(layout);
    for (int32_t y = band.area.top; y < band.area.bottom; ++y) {
        uint8_t* const to = band.to[0][y];
        const uint8_t* const from = band.from[0][y];
        for (int32_t x = band.area.left; x < band.area.right; ++x) {
            const uint32_t before = pixels.load(pixels.at(from, x));
            Pixel pixel = pixels.unpack(before);
            change(pixels, pixel, x, y);
            pixels.store(pixels.at(to, x), pixels.pack(pixel, before));
        }
    }
}

// Calls change(reader, pixel, x, y) for every pixel of the band, with the samples as the layout has them, and writes
// what it makes of them. Chroma is read before and written after all pixels that share it, so it changes once, also in
// place.
template <class Change>
Result changePixels(const PixelLayout& layout, const Band& band, const Change& change,
                    Decides decides = Decides::Last) {
    if (isPackedYuv(layout)) return kUnsupported;
    if (isRgb(layout)) {
        if (layout.sampleBytes[0] == 2) changePacked<2>(layout, band, change);
        if (layout.sampleBytes[0] == 3) changePacked<3>(layout, band, change);
        if (layout.sampleBytes[0] == 4) changePacked<4>(layout, band, change);
        return kOk;
    }
    const SamplePlanes pixels(layout);
    const Rect& area = band.area;
    if (isGray(layout)) {
        for (int32_t y = area.top; y < area.bottom; ++y) {
            uint8_t* const to = band.to[0][y];
            const uint8_t* const from = band.from[0][y];
            for (int32_t x = area.left; x < area.right; ++x) {
                Pixel pixel = {{from[x], 0, 0}};
                change(pixels, pixel, x, y);
                to[x] = static_cast<uint8_t>(toByte(pixel.c[0]));
            }
        }
        return kOk;
    }
    forEachCell(cellOf(layout, 2), area, [&](const Rect& inside, int32_t row, size_t column) {
        const int32_t u = band.from[1][row][column], v = band.from[2][row][column];
        Pixel chosen = {};
        for (int32_t y = inside.top; y < inside.bottom; ++y) {
            uint8_t* const to = band.to[0][y];
            const uint8_t* const from = band.from[0][y];
            for (int32_t x = inside.left; x < inside.right; ++x) {
                Pixel pixel = {{from[x], u, v}};
                change(pixels, pixel, x, y);
                to[x] = static_cast<uint8_t>(toByte(pixel.c[0]));
                if (decides == Decides::Last || (x == inside.left && y == inside.top)) chosen = pixel;
            }
        }
        band.to[1][row][column] = static_cast<uint8_t>(toByte(chosen.c[1]));
        band.to[2][row][column] = static_cast<uint8_t>(toByte(chosen.c[2]));
    });
    return kOk;
}

// Calls change(pixel, x, y) for every pixel of 5-6-5 bits. The low bits of red and green are the next field's high
// ones, and some effects have always seen them.
template <class Change>
Result changeLoose565(const Band& band, const Change& change) {
    for (int32_t y = band.area.top; y < band.area.bottom; ++y)
        for (int32_t x = band.area.left; x < band.area.right; ++x) {
            const size_t at = static_cast<size_t>(x) * 2;
            uint16_t word;
            std::memcpy(&word, band.from[0][y] + at, 2);
            Pixel pixel = {{word >> 8, word >> 3 & 255, word << 3 & 255}};
            change(pixel, x, y);
            word = static_cast<uint16_t>(pixel.c[0] >> 3 << 11 | pixel.c[1] >> 2 << 5 | pixel.c[2] >> 3);
            std::memcpy(band.to[0][y] + at, &word, 2);
        }
    return kOk;
}

// Calls change(pixel, x, y) with red, green and blue, whatever the layout.
template <class Yuv = Yuv10, class Change>
Result changeColors(const PixelLayout& layout, const Band& band, const Change& change,
                    Decides decides = Decides::First) {
    if (isRgb(layout))
        return changePixels(layout, band,
                            [&](const auto&, Pixel& pixel, int32_t x, int32_t y) { change(pixel, x, y); });
    if (isGray(layout))
        return changePixels(layout, band, [&](const auto&, Pixel& pixel, int32_t x, int32_t y) {
            pixel.c[1] = pixel.c[2] = pixel.c[0];
            change(pixel, x, y);
            pixel.c[0] = Yuv::luma(pixel);
        });
    if (isPackedYuv(layout)) return kUnsupported;
    forEachCell(cellOf(layout, 2), band.area, [&](const Rect& inside, int32_t row, size_t column) {
        const ChromaTerms chroma = Yuv::terms(band.from[1][row][column], band.from[2][row][column]);
        Pixel chosen = {};
        for (int32_t y = inside.top; y < inside.bottom; ++y) {
            uint8_t* const to = band.to[0][y];
            const uint8_t* const from = band.from[0][y];
            for (int32_t x = inside.left; x < inside.right; ++x) {
                Pixel pixel = toRgb(from[x], chroma);
                change(pixel, x, y);
                to[x] = static_cast<uint8_t>(Yuv::luma(pixel));
                if (decides == Decides::Last || (x == inside.left && y == inside.top)) chosen = pixel;
            }
        }
        band.to[1][row][column] = static_cast<uint8_t>(Yuv::u(chosen));
        band.to[2][row][column] = static_cast<uint8_t>(Yuv::v(chosen));
    });
    return kOk;
}

}  // namespace effects
