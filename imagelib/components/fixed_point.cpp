/*
 * Products, scaled dividends and sums of squares are formed in 64 bits and narrowed only at the
 * end; the vector length goes through the square root.
 */
#include "imagelib/components/fixed_point.h"

// What doesn't fit into 32 bits wraps.

int32_t ZDK_Multiply(int32_t a, int32_t b) { return int32_t(int64_t(a) * b >> 15); }

// Division drops the fraction towards zero, while the shift in ZDK_Multiply rounds down.
int32_t ZDK_Divide(int32_t a, int32_t b) { return b ? int32_t(int64_t(a) * 32768 / b) : INT32_MAX; }

int32_t MdUtilsZDK_Multiply(int32_t a, int32_t b) { return ZDK_Multiply(a, b); }

int32_t MdUtilsZDK_Divide(int32_t a, int32_t b) { return ZDK_Divide(a, b); }

int32_t ZDK_SQRT(uint32_t high, uint32_t low) {
    if (high >> 30) return INT32_MAX;
    // A quarter of the value has half the root: 10000 becomes 2500, which gives 50.
    uint64_t rest = (uint64_t(high) << 32 | low) >> 2;
    uint64_t root = 0;
    for (uint64_t bit = uint64_t(1) << 60; bit; bit >>= 2) {
        const bool set = rest >= root + bit;
        if (set) rest -= root + bit;
        root = (root >> 1) + (set ? bit : 0);
    }
    return int32_t(root);
}

int32_t ZDK_LENTH(int32_t x, int32_t y) {
    const uint64_t square = uint64_t(int64_t(x) * x) + uint64_t(int64_t(y) * y);
    return int32_t(2 * int64_t(ZDK_SQRT(uint32_t(square >> 32), uint32_t(square))));
}
