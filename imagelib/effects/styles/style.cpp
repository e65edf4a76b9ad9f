/*
 * Works out vignettes: create fills a squared-distance term for each row and each column, and
 * darken adds the two for a pixel and scales its channels. Null arrays mean no vignette, and
 * darken then does nothing.
 */
#include "imagelib/effects/styles/style.h"

#include "imagelib/pixels/wide_registers.h"

namespace effects {

namespace {

// 256 is one radius away. Far behind that all is black.
void fill(int32_t* terms, int32_t count, int64_t center, int64_t radius) {
    constexpr int64_t kBlack = 65536;
    // 2^30 / radius², so that the shift by 22 gives 256 at one radius. With a radius of 0 the
    // centre itself still gets 0.
    const int64_t factor =
        radius ? static_cast<int64_t>(1073741824.0f / static_cast<float>(radius * radius)) : INT32_MAX;
    for (int32_t i = 0; i < count; ++i) {
        const int64_t distance = std::min<int64_t>(std::abs(i - center), INT32_MAX), square = distance * distance;
        // Tested before the multiplication, which could overflow for distant pixels. factor is 0
        // for radii over 32768; the terms are then 0, and the division must not run.
        const bool isBlack = factor && square > (kBlack << 22) / factor;
        terms[i] = static_cast<int32_t>(isBlack ? kBlack : (square * factor) >> 22);
    }
}

ZEL_WIDE void darkenRow(PixelRow& row, int32_t line, const int32_t* __restrict columns) {
    for (int32_t i = 0; i < row.count; ++i) {
        const int32_t weight = vignetteWeight(line + columns[i]);
        row.c[0][i] = static_cast<uint8_t>((weight * row.c[0][i]) >> 9);
        row.c[1][i] = static_cast<uint8_t>((weight * row.c[1][i]) >> 9);
        row.c[2][i] = static_cast<uint8_t>((weight * row.c[2][i]) >> 9);
    }
}

}  // namespace

Result Vignette::create(const Size& image, const MIPStyleParam& param) {
    if (param.vignette != 0 && param.vignette != 1) return kBadArgument;
    if (!param.vignette) return kOk;
    m_rows.reset(new (std::nothrow) int32_t[static_cast<size_t>(image.height)]);
    m_columns.reset(new (std::nothrow) int32_t[static_cast<size_t>(image.width)]);
    if (!m_rows || !m_columns) return kNoMemory;
    fill(m_rows.get(), image.height, param.centerY, param.radiusY);
    fill(m_columns.get(), image.width, param.centerX, param.radiusX);
    return kOk;
}

void Vignette::darken(PixelRow& row) const {
    if (m_rows) darkenRow(row, m_rows[row.y], m_columns.get() + row.x);
}

}  // namespace effects
