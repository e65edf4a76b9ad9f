#pragma once

#include <cstdint>

// What callers say about each effect that looks at neighbouring pixels. Values out of range are limited, unless it says
// that they are refused.

struct MIPSharpenParam {
    int32_t strength;  // 0 to 100
};
static_assert(sizeof(MIPSharpenParam) == 4);

// Blurs look as far as their radius in each direction. It is at least 1.
struct MIPBlurParam {
    int32_t radius;  // at most 32767
};
static_assert(sizeof(MIPBlurParam) == 4);

struct MIPFocusParam {
    int32_t radius;  // about two thirds of it are sharp
    int32_t x, y;
};
static_assert(sizeof(MIPFocusParam) == 12);

// A negative radius is refused; more than 100 counts as 100.
struct MIPPencilSketchParam {
    int32_t radius;
};
static_assert(sizeof(MIPPencilSketchParam) == 4);

struct MIPDefinitionParam {
    int32_t radius;
    int32_t brightness;  // 0 to 100: so much less than 255 becomes white
    int32_t strength;    // 1 to 100 brings out details, -1 to -100 softens them
};
static_assert(sizeof(MIPDefinitionParam) == 12);

struct MIPCartoonParam {  // kEffectInk, kEffectCartoon and kEffectNewCartoon
    int32_t radius;       // 2 to 40
    int32_t margin;       // -4 to 14: less draws more ink
};
static_assert(sizeof(MIPCartoonParam) == 8);

struct MIPMiniatureParam {
    int32_t angle;            // of a sharp band, in degrees
    int32_t shape;            // 0 is a band, 1 a disc
    int32_t method;           // 0 blurs evenly, 1 weighs near pixels more
    int32_t contrast, vigor;  // of the colours, in percent
    int32_t size;             // half of the band's width, or the disc's radius
    int32_t transition;       // pixels from sharp to blurred
    int32_t radius;           // of the blur: up to 1450, and 124 with method 1
    int32_t x, y;             // the centre
};
static_assert(sizeof(MIPMiniatureParam) == 40);

struct MIPSketchParam {  // kEffectEdgeSketch
    int32_t threshold;   // 0 to 255: weaker edges are not drawn
    int32_t isGray;      // 0 darkens the photo along its edges, all else draws them on white
};
static_assert(sizeof(MIPSketchParam) == 8);

struct MIPEmbossParam {
    int32_t distance;  // 1 to 255 pixels
    int32_t isGray;    // 0 keeps the photo's colours
};
static_assert(sizeof(MIPEmbossParam) == 8);

struct MIPNewEmbossParam {
    int32_t depth;  // 2 to 16 pixels
};
static_assert(sizeof(MIPNewEmbossParam) == 4);

struct MIPOilPaintParam {
    int32_t brush;  // 1 to 50 pixels
};
static_assert(sizeof(MIPOilPaintParam) == 4);
