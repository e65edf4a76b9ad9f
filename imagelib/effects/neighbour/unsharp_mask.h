#pragma once

#include <cstdint>

namespace effects {

// How far samples move away from the mean around them, in 65536ths. 0 percent leaves them where they are.
inline int32_t unsharpFactor(int32_t percent) { return static_cast<int32_t>((percent / 20.0 + 1.0) * 65536.0); }

// Sharpens a row of `count` bytes by itself and its neighbours, and repeats its first and last pixel beyond the ends.
// Bytes that lie `step` apart, at most four, belong to one channel.
void sharpenRow(uint8_t* to, const uint8_t* above, const uint8_t* row, const uint8_t* below, int32_t count,
                int32_t step, int32_t factor);

}  // namespace effects
