/*
 * Turns the winding numbers of one row's samples into coverage and writes that as colours or mask
 * bytes. A caller hands over uniform stretches through run() and pixels crossed by an edge through
 * mixed(); both count the samples inside and scale an alpha or a mask weight by their share.
 * Blending is left to GOffscreen or the fill style, except in PackedPainter, which writes
 * four-byte pixels itself and relies on its caller for the pixel format. The end of a stretch is
 * exclusive, while the line functions take the last column, hence the end - 1.
 */
#pragma once

#include <algorithm>
#include <cstdlib>

#include "imaging/vector/fill_style.h"

// The winding numbers of one column of samples in a pixel, from top to bottom. The compilers' vectors keep them in one
// register.
template <int Samples>
struct Vector {
    typedef int16_t Type __attribute__((vector_size(2 * Samples)));
};
template <int Samples>
using Column = typename Vector<Samples>::Type;

// The result lies between 0 and count * Samples. Samples are counted side by side in their lanes
// and added up at the end. The sign of a winding doesn't matter for even-odd either: -3 & 1 is 1.
template <int Samples, bool EvenOdd>
int countInside(const Column<Samples>* columns, int count) {
    Column<Samples> inside = {};
    for (int i = 0; i < count; ++i)
        if constexpr (EvenOdd)
            inside += columns[i] & 1;
        else
            inside -= columns[i] != 0;  // true is -1
    int sum = 0;
    for (int k = 0; k < Samples; ++k) sum += inside[k];
    return sum;
}

// Painters turn one row of pixels from winding numbers into colours. `Samples` is the number of samples of a pixel,
// each way. run() gets a stretch in which each row of samples keeps its number, mixed() a pixel in which they change.
template <int Samples>
struct RowPainter {
    static constexpr int kAll = Samples * Samples;
    GOffscreen& offscreen;
    const int y;

    // Rounds down: at 4 samples each way, 8 of 16 turn an alpha of 255 into 127. All samples give
    // the value back unchanged.
    static int share(int value, int samples) { return value * samples / kAll; }
};

// One brush.
template <int Samples, bool EvenOdd>
struct MonoPainter : RowPainter<Samples> {
    GFillStyle& style;
    const GCanvasMode mode;
    using RowPainter<Samples>::offscreen, RowPainter<Samples>::y;

    void pixel(int x, int samples) {
        if (samples == 0) return;
        // BlendMask adds one to the weight, hence the - 1: 16 of 16 samples give 255, a full
        // replacement, and 1 of 16 gives 15. Zero samples would give -1, which the return above
        // prevents.
        if (mode == kCoverage) return offscreen.BlendMask(x, y, 255, this->share(256, samples) - 1);
        _GRGBA colour = style.GetPixel(x, y);
        colour.alpha = static_cast<uint8_t>(this->share(colour.alpha, samples));
        if (mode == kColours)
            offscreen.ValSet(x, y, colour);
        else
            offscreen.BlendMask(x, y, colour.red, colour.alpha);
    }
    void run(int x, int end, const Column<Samples>& rowWindings) {
        const int rows = countInside<Samples, EvenOdd>(&rowWindings, 1);
        if (rows == Samples) return style.DrawLine(offscreen, x, y, end - 1);
        // Each row keeps its number along the stretch, so 2 of 4 rows inside make 8 of 16 samples
        // in each pixel.
        for (; rows > 0 && x < end; ++x) pixel(x, rows * Samples);
    }
    void mixed(int x, const Column<Samples>* columns) { pixel(x, countInside<Samples, EvenOdd>(columns, Samples)); }
};

// The winding number selects the brush, and a pixel takes the mean of all that meet in it.
template <int Samples>
struct MultiPainter : RowPainter<Samples> {
    const GArray<GFillStyle*>& styles;
    const int count;
    const GCanvasMode mode;
    using RowPainter<Samples>::offscreen, RowPainter<Samples>::y;

    // Numbers past the table take the last brush: with a count of 3, -5 gives styles[2]. Zero lies
    // outside and has no brush. The count must be at least 1, or the index would be negative.
    GFillStyle* styleOf(int winding) const {
        return winding ? styles[std::min(std::abs(winding), count - 1)] : nullptr;
    }
    void run(int x, int end, const Column<Samples>& rowWindings) {
        bool equal = true;
        for (int k = 1; k < Samples; ++k) equal &= rowWindings[k] == rowWindings[0];
        if (equal) {
            if (GFillStyle* style = styleOf(rowWindings[0])) style->DrawLine(offscreen, x, y, end - 1);
            return;
        }
        Column<Samples> columns[Samples];
        // The columns of a pixel are alike here, so one set of copies serves the whole stretch.
        std::fill_n(columns, Samples, rowWindings);
        for (; x < end; ++x) mixed(x, columns);
    }
    void mixed(int x, const Column<Samples>* columns) {
        if (mode == kCoverage) {
            // A mask takes no colour, so it doesn't matter which brush a sample meets, just that
            // its winding isn't zero.
            const int inside = countInside<Samples, false>(columns, Samples);
            if (inside) offscreen.BlendMask(x, y, 255, this->share(256, inside) - 1);
            return;
        }
        const _GRGBA colour = mean(x, columns);
        if (mode == kColours)
            offscreen.ValSet(x, y, colour);
        else if (colour.alpha)
            offscreen.BlendMask(x, y, colour.red, colour.alpha);
    }
    _GRGBA mean(int x, const Column<Samples>* columns) const {
        if constexpr (Samples == 1) {
            GFillStyle* style = styleOf(columns[0][0]);
            return style ? style->GetPixel(x, y) : _GRGBA{};
        }
        // Colours are weighted by their alpha, so a faint brush tints little. At 4 samples each
        // way a part is the alpha itself, and 16 opaque samples reach 4080, which >> 4 brings back
        // to 255.
        uint32_t red = 0, green = 0, blue = 0, weight = 0;
        GFillStyle* style = nullptr;
        _GRGBA colour = {};
        for (int i = 0; i < this->kAll; ++i) {
            GFillStyle* next = styleOf(columns[i / Samples][i % Samples]);
            if (!next) continue;
            if (next != style) style = next, colour = style->GetPixel(x, y);
            const uint32_t part = colour.alpha * 16u / this->kAll;
            red += colour.red * part, green += colour.green * part, blue += colour.blue * part;
            weight += part;
        }
        // So small a sum would end as alpha 0 anyway, and a zero weight must not reach the
        // division.
        if (weight < 16) return {};
        // Divides by the weight with 22 fractional bits, rounding down. Eight opaque samples of
        // red 200 out of 16 give weight 2040, sum 408000 and scale 2056, so red 199 and alpha 127.
        const uint64_t scale = 4194304 / weight;
        const auto channel = [&](uint32_t sum) { return static_cast<uint8_t>(sum * scale >> 22); };
        return {channel(red), channel(green), channel(blue), static_cast<uint8_t>(weight >> 4)};
    }
};

// A pen's strokes.
template <int Samples>
struct OutlinePainter : RowPainter<Samples> {
    const _GRGBA colour;
    using RowPainter<Samples>::offscreen, RowPainter<Samples>::y;

    _GRGBA covering(int samples) const {
        return {colour.red, colour.green, colour.blue, static_cast<uint8_t>(this->share(colour.alpha, samples))};
    }
    void run(int x, int end, const Column<Samples>& rowWindings) {
        // Pieces of a stroke overlap, and a winding of 2 must cover no more than a winding of 1,
        // so the count is by nonzero.
        offscreen.DrawLine(x, y, end - 1, covering(countInside<Samples, false>(&rowWindings, 1) * Samples));
    }
    void mixed(int x, const Column<Samples>* columns) {
        offscreen.ValSet(x, y, covering(countInside<Samples, false>(columns, Samples)));
    }
};

// One colour into premultiplied pixels, without asking the brush for each.
template <bool EvenOdd>
struct PackedPainter : RowPainter<4> {
    uint8_t packed[4];
    int alpha;  // 256: opaque

    // Opaque becomes 256 so that full coverage keeps its full weight, 256 * 256 >> 8.
    PackedPainter(GOffscreen& offscreen, int y, _GRGBA c)
        : RowPainter<4>{offscreen, y}, alpha(c.alpha + (c.alpha == 255)) {
        const auto times = [&](uint8_t value) { return static_cast<uint8_t>(value * c.alpha >> 8); };
        packed[0] = times(c.blue), packed[1] = times(c.green), packed[2] = times(c.red), packed[3] = c.alpha;
    }
    // Coverage runs from 0 to 256. From weight 240, or on an empty pixel, the old content is
    // dropped. Otherwise both parts are added: an opaque 255, packed as 254, at coverage 128 puts
    // 127 on the 100 left of an old 200. The sum stays within a byte.
    void write(uint8_t* pixel, int coverage) const {
        const int weight = coverage * alpha >> 8;
        if (weight == 0) return;
        const bool covers = weight >= 240 || (pixel[0] | pixel[1] | pixel[2] | pixel[3]) == 0;
        for (int i = 0; i < 4; ++i)
            pixel[i] =
                static_cast<uint8_t>((packed[i] * coverage >> 8) + (covers ? 0 : pixel[i] * (256 - weight) >> 8));
    }
    void run(int x, int end, const Column<4>& rowWindings) {
        const int coverage = 64 * countInside<4, EvenOdd>(&rowWindings, 1);
        // This checks the first pixel alone, so the stretch must end inside the clip box; one that
        // begins outside is skipped whole.
        uint8_t* pixel = coverage ? offscreen.pixelAt(x, y) : nullptr;
        for (; pixel && x < end; ++x, pixel += 4) write(pixel, coverage);
    }
    void mixed(int x, const Column<4>* columns) {
        if (uint8_t* pixel = offscreen.pixelAt(x, y)) write(pixel, 16 * countInside<4, EvenOdd>(columns, 4));
    }
};
