#pragma once

#include <array>
#include <cstdint>

namespace jpeg {

// Zig-zag index to natural position (row x 8 + column). Broken data can run up to 16 past the end: that lands on 63.
inline constexpr std::array<uint8_t, 80> kNaturalOrder = [] {
    std::array<uint8_t, 80> order{};
    int k = 0;
    for (int diagonal = 0; diagonal < 15; ++diagonal)
        for (int i = 0; i <= diagonal; ++i) {
            const int row = diagonal % 2 ? i : diagonal - i;
            const int column = diagonal - row;
            if (row < 8 && column < 8) order[k++] = static_cast<uint8_t>(row * 8 + column);
        }
    while (k < 80) order[k++] = 63;
    return order;
}();
static_assert(kNaturalOrder[2] == 8 && kNaturalOrder[9] == 24 && kNaturalOrder[62] == 62 && kNaturalOrder[63] == 63);

// Natural position to zig-zag index.
inline constexpr std::array<uint8_t, 64> kZigZag = [] {
    std::array<uint8_t, 64> index{};
    for (int k = 0; k < 64; ++k) index[kNaturalOrder[k]] = static_cast<uint8_t>(k);
    return index;
}();

}  // namespace jpeg
