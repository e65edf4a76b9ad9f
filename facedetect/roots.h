#pragma once

#include <array>
#include <bit>
#include <cstdint>

namespace facedetect {

// floor(16 sqrt(i))
inline constexpr std::array<uint8_t, 256> zfSquareRootTable = [] {
    std::array<uint8_t, 256> roots{};
    for (int i = 0, root = 0; i < 256; ++i) {
        while ((root + 1) * (root + 1) <= 256 * i) ++root;
        roots[i] = static_cast<uint8_t>(root);
    }
    return roots;
}();

// Right to about one part in a hundred; -1 for a negative argument.
constexpr int32_t zffastSqrt(int32_t value) {
    if (value < 0) return -1;
    // The eight highest bits, from an even place on: half as many places bring the root back.
    const int bits = std::bit_width(static_cast<uint32_t>(value));
    const int shift = bits <= 8 ? 0 : (bits - 7) & ~1;
    const int root = zfSquareRootTable[value >> shift];
    return (root << shift / 2) >> 4;
}

// Exact, rounded down.
constexpr uint32_t zfSqrt64(uint32_t low, uint32_t high) {
    uint64_t value = uint64_t{high} << 32 | low, root = 0;
    for (uint64_t bit = uint64_t{1} << 62; bit; bit >>= 2) {
        const uint64_t trial = root + bit;
        root >>= 1;
        if (value >= trial) {
            value -= trial;
            root += bit;
        }
    }
    return static_cast<uint32_t>(root);
}

// 2^28 / (pixels x standard deviation) of a square, or 0 for a flat one.
constexpr int32_t inverseDeviation(int32_t pixels, int32_t sum, uint32_t sumOfSquares) {
    const int64_t spread = int64_t{pixels} * sumOfSquares - int64_t{sum} * sum;
    if (spread <= 0) return 0;
    const auto root = spread <= INT32_MAX
                          ? static_cast<uint32_t>(zffastSqrt(static_cast<int32_t>(spread)))
                          : zfSqrt64(static_cast<uint32_t>(spread), static_cast<uint32_t>(spread >> 32));
    return static_cast<int32_t>((uint32_t{1} << 28) / root);
}

}  // namespace facedetect
