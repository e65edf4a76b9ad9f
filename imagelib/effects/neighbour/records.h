#pragma once

#include <cstdint>

// What callers say about each effect that looks at neighbouring pixels. Values out of range are limited, unless it says
// that they are refused.

struct MIPSharpenParam {  // 0x1A00
    int32_t strength;     // 0 to 100
};
static_assert(sizeof(MIPSharpenParam) == 4);

// Blurs look as far as their radius in each direction. It is at least 1.
struct MIPBlurParam {  // 0x1B00
    int32_t radius;    // at most 32767
};
static_assert(sizeof(MIPBlurParam) == 4);

struct MIPFocusParam {  // 0x3100
    int32_t radius;     // about two thirds of it are sharp
    int32_t x, y;
};
static_assert(sizeof(MIPFocusParam) == 12);

// A negative radius is refused; more than 100 counts as 100.
struct MIPPencilSketchParam {  // 0x6B00
    int32_t radius;
};
static_assert(sizeof(MIPPencilSketchParam) == 4);

struct MIPDefinitionParam {  // 0x7400
    int32_t radius;
    int32_t brightness;  // 0 to 100: so much less than 255 becomes white
    int32_t strength;    // 1 to 100 brings out details, -1 to -100 softens them
};
static_assert(sizeof(MIPDefinitionParam) == 12);

struct MIPCartoonParam {  // 0x2C00, 0x3500 and 0x7A00
    int32_t radius;       // 2 to 40
    int32_t margin;       // -4 to 14: less draws more ink
};
static_assert(sizeof(MIPCartoonParam) == 8);
