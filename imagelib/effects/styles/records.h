#pragma once

#include <cstdint>

// What callers say about the looks of old films and cameras. Those without a record have nothing to set.

struct MIPStyleParam {         // kEffectNostalgic to kEffectVintageBlackAndWhite
    int32_t vignette;          // 1 darkens the photo towards its borders, 0 doesn't
    int32_t centerX, centerY;  // in pixels
    int32_t radiusX, radiusY;
};
static_assert(sizeof(MIPStyleParam) == 20);

enum MIPToyCameraLook : int32_t {
    kToyCrossProcessed = 0,
    kToyCool = 1,
    kToyPlain = 2,  // only the vignette
    kToyMagic = 3,
    kToySoft = 4,
};
struct MIPToyCameraParam {
    int32_t look;
    int32_t centerX, centerY;  // of the vignette, in pixels
    int32_t radiusX, radiusY;  // magic and soft: 0 for no vignette
};
static_assert(sizeof(MIPToyCameraParam) == 20);

enum MIPInstantPhotoLook : int32_t {  // by what becomes of light greys
    kInstantMint = 0,
    kInstantGreen = 1,
    kInstantGolden = 2,
    kInstantLilac = 3,
};
struct MIPInstantPhotoParam {
    int32_t look;
    MIPStyleParam vignette;
};
static_assert(sizeof(MIPInstantPhotoParam) == 24);

struct MIPCurveBrightnessParam {
    int32_t brightness;  // -30 to 30
};
static_assert(sizeof(MIPCurveBrightnessParam) == 4);

struct MIPReversalFilmParam {  // All are 0 to 100
    int32_t contrast, shadows, tone, saturation;
    int32_t warmth;  // how much skin and other warm colours are kept from turning red
};
static_assert(sizeof(MIPReversalFilmParam) == 20);
