#pragma once

#include <cstdint>

// What routines read. It is laid out for 32-bit ARM, which alone runs them.
namespace effects::arm {

using Address = uint32_t;

// What a body asks for, for the first sample of a row: remainders and random numbers cost too much in a loop.
struct Numbers {
    uint32_t row = 0, column = 0;
};

// One row of a plane: where its samples of the rectangle begin.
struct Line {
    Address to, from;
    Address picture, mask;  // merges only
    Numbers numbers;
};
inline constexpr int32_t kLineSize = sizeof(Line);

struct PlaneCall {
    // Also of those around the rectangle, if the body reads them: the one before the first is the row above.
    Address lines;
    int32_t count;  // of lines
    int32_t bytes;  // that each of them writes
};

struct Call {
    PlaneCall planes[3];
    int32_t x, y;       // the rectangle's first pixel
    Address tables[4];  // as the body's `tables` answers them
};

}  // namespace effects::arm
