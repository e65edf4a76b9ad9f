/*
 * Computes the constant tables of the old photo and fire light effects. For RGB the photo's
 * lightness indexes three colour tables directly. For YUV, u and v give the share of chroma, its
 * sum with luma indexes tone, and the tone indexes three curves that alongLines draws. Fire light
 * adds up a part for each channel and looks up the colours by that sum.
 */
#pragma once

#include "imagelib/effects/effect.h"
#include "imagelib/effects/yuv_colors.h"

// Fixed tables, which loops in other languages read as they are.
namespace effects {

// The photo's lightness becomes a warm red, a green and a faded blue.
struct OldPhotoColors {
    Table c[3];
};
inline constexpr OldPhotoColors kOldPhotoColors = [] {
    OldPhotoColors tables{};
    for (size_t i = 0; i < 256; ++i) {
        // Green runs from 30 for black to 225 for white, so it needs no limit.
        const float part = static_cast<float>(10200 + 255 * i) / 335;
        const auto green = static_cast<int32_t>(part + 0.5);
        const int32_t middle = (green - 127) * (green - 127);
        // 16129 is 127 squared, so red gains the full 20 where green is 127, and about 8 at both
        // ends.
        const double red = green + 20 * (1 - middle / 16129.0);
        // Blue loses about 30 in the dark and 22 at the light end.
        const double blue = green - 30 * (1.075 - 1 / (0.0625 * (255 - green) + 1));
        tables.c[0][i] = static_cast<uint8_t>(toByte(static_cast<int32_t>(red)));
        tables.c[1][i] = static_cast<uint8_t>(green);
        tables.c[2][i] = static_cast<uint8_t>(toByte(static_cast<int32_t>(blue)));
    }
    return tables;
}();

// The same for Y, U and V: chroma weighs in on the tone, and the tone decides all three.
struct OldPhotoYuv {
    std::array<uint16_t, 256> u, v;  // in 128ths
    Table tone;
    Table c[3];
};
struct CurvePoint {
    int32_t x, y;
};
// The points must rise in x, because two with the same x would divide by zero, and should run from
// 0 to 255, because entries outside them stay 0. Neighbouring lines write the same value to their
// common point. The 1 in 2 * y + 1 rounds to the nearest: between 9, 13 and 16, 23 the entry at 12
// is (27 * 7 + 20 * 3) / 14 = 17.
template <size_t Count>
constexpr Table alongLines(const CurvePoint (&points)[Count]) {
    Table table{};
    for (size_t k = 0; k + 1 < Count; ++k) {
        const auto [x, y] = points[k];
        const int32_t width = points[k + 1].x - x, height = points[k + 1].y - y;
        for (int32_t i = 0; i <= width; ++i)
            table[static_cast<size_t>(x + i)] =
                static_cast<uint8_t>(((2 * y + 1) * width + 2 * height * i) / (2 * width));
    }
    return table;
}
inline constexpr OldPhotoYuv kOldPhotoYuv = [] {
    OldPhotoYuv tables{};
    for (size_t i = 0; i < 256; ++i) {
        // At most 15536, which fits 16 bits.
        tables.u[i] = static_cast<uint16_t>(static_cast<double>(i) * 0.4760 * 128);
        tables.v[i] = static_cast<uint16_t>(static_cast<double>(i) * 0.2293 * 128);
        // The tone runs from 16 to 210, so neither full black nor full white is left.
        tables.tone[i] = static_cast<uint8_t>(16.2 + 0.7612 * static_cast<double>(i));
    }
    tables.c[0] = alongLines({{0, 0},
                              {1, 0},
                              {2, 2},
                              {3, 4},
                              {4, 5},
                              {5, 7},
                              {6, 9},
                              {7, 9},
                              {8, 11},
                              {9, 13},
                              {16, 23},
                              {32, 45},
                              {64, 72},
                              {120, 126},
                              {128, 134},
                              {192, 197},
                              {224, 229},
                              {255, 253}});
    // U dips below 128 and V rises above it, which makes the middle tones warm: tone 58 gets 109
    // and 139.
    tables.c[1] =
        alongLines({{0, 128}, {30, 102}, {31, 102}, {45, 107}, {58, 109}, {100, 110}, {140, 111}, {255, 128}});
    tables.c[2] =
        alongLines({{0, 128}, {30, 138}, {58, 139}, {98, 139}, {99, 140}, {129, 140}, {248, 128}, {255, 128}});
    return tables;
}();

// Embers are red, flames yellow, and their middle is white.
struct FireLight {
    Table part[3];  // of each channel in the brightness
    Table c[3];
};
inline constexpr FireLight kFireLight = [] {
    FireLight tables{};
    constexpr int32_t kWeights[] = {76, 150, 29};
    for (size_t k = 0; k < 3; ++k)
        for (int32_t i = 0; i < 256; ++i) {
            // Adding 127 rounds to the nearest. The weights add up to 255, so the parts of white
            // make exactly 255 and the sum can serve as an index.
            tables.part[k][static_cast<size_t>(i)] = static_cast<uint8_t>((127 + kWeights[k] * i) / 255);
            // Red is full from 85 on, green climbs from there to 170, and blue after that, until
            // 255 is white.
            tables.c[k][static_cast<size_t>(i)] = static_cast<uint8_t>(toByte(3 * i - 255 * static_cast<int32_t>(k)));
        }
    return tables;
}();

}  // namespace effects
