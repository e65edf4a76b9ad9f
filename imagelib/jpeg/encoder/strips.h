#pragma once

#include "imagelib/jpeg/memory.h"

namespace jpeg {

// What a file leaves behind its end so that the lines of another one can be appended: where its data ends, and its
// first MCU, which is all that depends on what came before. In the file, little-endian:
//   u32 size, u32 blocks of an MCU, u32 blocks still to come (0), u32 free,
//   i16 x 3 the DC predictors at the end, i16 free, u32 place behind the first MCU and u32 place of the end in bits,
//   the first MCU's blocks of 64 i16 each,
// and behind them the size once more.
struct StripState {
    bool on = false;
    int blocksToCome = 0;
    uint64_t behindFirstMcu = 0;
    Array<int16_t> firstMcu;
};

}  // namespace jpeg
