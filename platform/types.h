#pragma once

#include <cmath>
#include <cstddef>
#include <cstdint>
#include <limits>

// UTF-16 everywhere inside the engine, on every target.
using MWChar = char16_t;

// Each kind of handle is a pointer type of its own, so that a mixed-up handle does not compile.
using MMemContext = struct MMemContextRecord*;  // null: the default heap
using MCodeHandle = struct MCodeRecord*;
using MStreamHandle = struct MStreamRecord*;
using MDirHandle = struct MDirRecord*;
using MMutexHandle = struct MMutexRecord*;
using MIniHandle = struct MIniRecord*;

// Right and bottom are exclusive.
struct __tag_rect {
    int32_t left, top, right, bottom;
    friend bool operator==(const __tag_rect&, const __tag_rect&) = default;
};
static_assert(sizeof(__tag_rect) == 16);

struct __tag_size {
    int32_t cx, cy;
    friend bool operator==(const __tag_size&, const __tag_size&) = default;
};
static_assert(sizeof(__tag_size) == 8);

struct tagPOINT {
    int32_t x, y;
    friend bool operator==(const tagPOINT&, const tagPOINT&) = default;
};
using __tag_point = tagPOINT;
static_assert(sizeof(tagPOINT) == 8);

// Out of range this conversion is undefined in C++, and processors differ. Stored matrices can hold anything.
inline int32_t toI32(double value) {
    if (std::isnan(value)) return 0;
    if (value <= std::numeric_limits<int32_t>::min()) return std::numeric_limits<int32_t>::min();
    if (value >= std::numeric_limits<int32_t>::max()) return std::numeric_limits<int32_t>::max();
    return static_cast<int32_t>(value);
}
