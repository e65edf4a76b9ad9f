#pragma once

#include <bit>
#include <cstdint>

namespace effects {

// Division by a constant below 2^23 as one multiplication. Its factor is exact enough because results are bytes.
struct ByteDivision {
    explicit ByteDivision(uint32_t divisor)
        : shift(31 + std::bit_width(divisor - 1)),
          factor(static_cast<uint32_t>(((uint64_t{1} << shift) + divisor - 1) / divisor)) {}
    uint8_t operator()(uint32_t value) const { return static_cast<uint8_t>((uint64_t{value} * factor) >> shift); }

    int shift;
    uint32_t factor;
};

}  // namespace effects
