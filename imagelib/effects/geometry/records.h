#pragma once

#include <cstdint>

// What callers say about each effect that moves pixels.

struct MIPWarpingParam {  // 0x2500
    int32_t bulges;       // 0 draws the photo towards its middle, all else blows the middle up
    int32_t strength;     // 0 to 100
};
static_assert(sizeof(MIPWarpingParam) == 8);

struct MIPFisheyeParam {  // 0x5A00
    uint32_t strength;    // 0 to 150
};
static_assert(sizeof(MIPFisheyeParam) == 4);

struct MIPMagnifierParam {     // 0x6500
    int32_t centerX, centerY;  // in the picture
    int32_t radius;            // 0 or more
};
static_assert(sizeof(MIPMagnifierParam) == 12);
