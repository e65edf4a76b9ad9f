#pragma once

#include <cstdint>

// What callers say about each effect that looks at neighbouring pixels. Values out of range are limited, unless it says
// that they are refused.

struct MIPSharpenParam {  // 0x1A00
    int32_t strength;     // 0 to 100
};
static_assert(sizeof(MIPSharpenParam) == 4);
