#pragma once

#include <cmath>

#include "imagelib/effects/pixel_rows.h"

// What the looks of old films and cameras are made of.
namespace effects {

// --- Curves of cubic pieces. From its first place on, a piece is the cubic with these factors in 2^20ths, and an
// offset in whole steps.
struct CubicPiece {
    int32_t from;
    int64_t cube, square, slope, offset;
};
template <size_t Count>
constexpr int32_t onOpenPieces(const CubicPiece (&pieces)[Count], int32_t x) {
    size_t k = 0;
    while (k + 1 < Count && x >= pieces[k + 1].from) ++k;
    const CubicPiece& piece = pieces[k];
    const int64_t t = x - piece.from;
    return static_cast<int32_t>((((piece.cube * t + piece.square) * t + piece.slope) * t + piece.offset * (1 << 20)) >>
                                20);
}
template <size_t Count>
constexpr int32_t onPieces(const CubicPiece (&pieces)[Count], int32_t x) {
    return toByte(onOpenPieces(pieces, x));
}

// One power after the other, each in whole steps.
template <class... Exponent>
int32_t gammas(int32_t value, Exponent... exponents) {
    ((value = static_cast<int32_t>(255 * std::pow(value / 255.0, static_cast<double>(exponents)))), ...);
    return value;
}

// Red, green and blue of each grey.
template <class Curves>
ChannelTables tablesOf(const Curves& curves) {
    ChannelTables tables;
    for (int32_t i = 0; i < 256; ++i) {
        const Pixel values = curves(i);
        for (size_t k = 0; k < 3; ++k) tables[k][static_cast<size_t>(i)] = static_cast<uint8_t>(toByte(values.c[k]));
    }
    return tables;
}

// --- Vignettes: a term for each row and each column of the picture
class Vignette {
public:
    Result create(const Size& image, const MIPStyleParam& param);

    // From the centre; 256 is the ellipse with the two radii.
    int32_t distance(int32_t x, int32_t y) const { return m_rows ? m_rows[y] + m_columns[x] : 0; }
    // How much of a pixel's light remains, in 512ths.
    int32_t weight(int32_t x, int32_t y) const { return vignetteWeight(distance(x, y)); }
    void darken(PixelRow& row) const;
    explicit operator bool() const { return m_rows != nullptr; }

private:
    std::unique_ptr<int32_t[]> m_rows, m_columns;
};

}  // namespace effects
