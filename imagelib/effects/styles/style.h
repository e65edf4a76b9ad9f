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
constexpr int32_t onPieces(const CubicPiece (&pieces)[Count], int32_t x) {
    size_t k = 0;
    while (k + 1 < Count && x >= pieces[k + 1].from) ++k;
    const CubicPiece& piece = pieces[k];
    const int64_t t = x - piece.from;
    return toByte(static_cast<int32_t>(
        (((piece.cube * t + piece.square) * t + piece.slope) * t + piece.offset * (1 << 20)) >> 20));
}

// One power after the other, each in whole steps.
template <class... Exponent>
int32_t gammas(int32_t value, Exponent... exponents) {
    ((value = static_cast<int32_t>(255 * std::pow(value / 255.0, static_cast<double>(exponents)))), ...);
    return value;
}

// The layouts of most looks.
inline bool hasLooks(const PixelLayout& layout) {
    return is24Bit(layout) || isSemiPlanar(layout) || layout.colorId == kColorYuvPlanar22 ||
           layout.colorId == (kColorYuvPlanar22 | kYuvBt601Full);
}

// --- Vignettes: a term for each row and each column of the picture
class Vignette {
public:
    Result create(const Size& image, const MIPStyleParam& param) {
        if (param.vignette != 0 && param.vignette != 1) return kBadArgument;
        if (!param.vignette) return kOk;
        m_rows.reset(new (std::nothrow) int32_t[static_cast<size_t>(image.height)]);
        m_columns.reset(new (std::nothrow) int32_t[static_cast<size_t>(image.width)]);
        if (!m_rows || !m_columns) return kNoMemory;
        fill(m_rows.get(), image.height, param.centerY, param.radiusY);
        fill(m_columns.get(), image.width, param.centerX, param.radiusX);
        return kOk;
    }
    explicit operator bool() const { return m_rows != nullptr; }
    // How much of a pixel's light remains, in 512ths.
    int32_t weight(int32_t x, int32_t y) const { return m_rows ? vignetteWeight(m_rows[y] + m_columns[x]) : 512; }

private:
    // 256 is one radius away. Far behind that all is black.
    static void fill(int32_t* terms, int32_t count, int64_t center, int64_t radius) {
        constexpr int64_t kBlack = 65536;
        const int64_t factor =
            radius ? static_cast<int64_t>(1073741824.0f / static_cast<float>(radius * radius)) : INT32_MAX;
        for (int32_t i = 0; i < count; ++i) {
            const int64_t distance = std::min<int64_t>(std::abs(i - center), INT32_MAX), square = distance * distance;
            const bool isBlack = factor && square > (kBlack << 22) / factor;
            terms[i] = static_cast<int32_t>(isBlack ? kBlack : (square * factor) >> 22);
        }
    }

    std::unique_ptr<int32_t[]> m_rows, m_columns;
};

}  // namespace effects
