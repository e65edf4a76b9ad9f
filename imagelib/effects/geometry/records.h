#pragma once

#include <cstdint>

// What callers say about each effect that moves pixels.

struct MIPWarpingParam {
    int32_t bulges;    // 0 draws the photo towards its middle, all else blows the middle up
    int32_t strength;  // 0 to 100
};
static_assert(sizeof(MIPWarpingParam) == 8);

struct MIPStraightenParam {
    int32_t angle;   // degrees, -360 to 360. Beyond 90 either way the photo is also mirrored
    int32_t smooth;  // 0 takes the nearest pixel, all else mixes four
};
static_assert(sizeof(MIPStraightenParam) == 8);

struct MIPKaleidoscopeParam {
    int32_t angle;   // degrees, of one corner of the triangle that is mirrored
    int32_t radius;  // from its centre to its corners, which lie in the picture
    int32_t tone;    // 0: all alike, 1: mirror images are darker, 2: all but the triangle is darker
    int32_t centerX, centerY;
};
static_assert(sizeof(MIPKaleidoscopeParam) == 20);

struct MIPFisheyeParam {
    uint32_t strength;  // 0 to 150
};
static_assert(sizeof(MIPFisheyeParam) == 4);

struct MIPMagnifierParam {
    int32_t centerX, centerY;  // in the picture
    int32_t radius;            // 0 or more
};
static_assert(sizeof(MIPMagnifierParam) == 12);

struct MIPMosaicParam {  // kEffectMosaic, and kEffectBlockMosaic, which takes the first pixel of each block
    int32_t size;        // of a block: 1 or more
};
static_assert(sizeof(MIPMosaicParam) == 4);

struct MIPJitterParam {
    int32_t rows;  // 1 to 20: how far pixels slip
};
static_assert(sizeof(MIPJitterParam) == 4);

struct MIPPosterParam {  // kEffectFourColorPoster
    uint32_t scheme;     // of colours: 0 to 4
    uint32_t threshold;  // lighter pixels have a colour, all others are black
};
static_assert(sizeof(MIPPosterParam) == 8);
