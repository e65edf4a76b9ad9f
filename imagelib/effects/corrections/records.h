#pragma once

#include <cstdint>

// What callers say about each automatic correction. The analyses in `auto/auto.h` make these records.

// --- Histograms

struct MIPChannelStretchParam {  // kEffectStretchChannels and kEffectStretch
    // Rows of three factors and an addend for red, green and blue, in 256ths. Each channel takes its own factor only.
    int32_t matrix[3][4];
};
static_assert(sizeof(MIPChannelStretchParam) == 48);

struct MIPAutoColorParam {
    int32_t gain[3];  // of the light that red, green and blue stand for; 1024 is 1
    int32_t ignored[9];
};
static_assert(sizeof(MIPAutoColorParam) == 48);

struct MIPAutoExposureParam {
    int32_t factor;  // of the light, up to 512; 256 is 1
    int32_t ignored[11];
};
static_assert(sizeof(MIPAutoExposureParam) == 48);

struct MIPAutoBrightnessParam {
    int32_t brightness;  // -99 to 399
};
static_assert(sizeof(MIPAutoBrightnessParam) == 4);

// --- White balance

// What the photo was lit by.
inline constexpr int32_t kWhiteBalanceAsShot = 0;
inline constexpr int32_t kWhiteBalanceMeasured = 1;  // temperature and tint count
inline constexpr int32_t kWhiteBalanceDaylight = 2;
inline constexpr int32_t kWhiteBalanceCloudy = 3;
inline constexpr int32_t kWhiteBalanceShade = 4;
inline constexpr int32_t kWhiteBalanceTungsten = 5;
inline constexpr int32_t kWhiteBalanceFluorescent = 6;
inline constexpr int32_t kWhiteBalanceFlash = 7;
inline constexpr int32_t kWhiteBalanceCustom = 8;  // temperature and tint count

struct MIPWhiteBalanceParam {
    int32_t mode;
    int32_t temperature;  // kelvin, 2000 to 12000
    int32_t tint;         // -150 to 150
};
static_assert(sizeof(MIPWhiteBalanceParam) == 12);

// --- Dynamic lighting

struct MIPDynamicLightingParam {
    int32_t ignored[2];
    uint8_t curve[256];  // what the brightest channel of a pixel becomes; the others follow it
};
static_assert(sizeof(MIPDynamicLightingParam) == 264);

// --- Auto-fix

// The analyses write their own words only: clear it first.
struct MIPAutoFixResult {  // kEffectAutoFix
    int32_t blue, green, red, saturation, brightness, whiteLevel, blackLevel, unused7, sharpness;
    // A channel's level becomes (offset + level * gain) / 1024.
    int32_t redGain, redOffset, greenGain, greenOffset, blueGain, blueOffset;
    int32_t whitePoint, shadowLevel, highlightLevel, blackPoint, shadows, highlights, unused21;
    int32_t balanceFlag, saturationFlag, brightnessFlag, contrastFlag, sharpnessFlag, levelsFlag;
    int32_t holdsBackMore;  // bands give 16 lines less, rather than one
    int32_t unused29;
};
static_assert(sizeof(MIPAutoFixResult) == 120);

// --- Denoise

struct MIPDenoiseParam {
    // What is known of the shot; 0 is nothing. When the first two have a quotient of 3 or more, or the last one's low
    // 16 bits reach 1000, the analysis asks for the weakest filter.
    int32_t shot[3];
    int32_t noise[3];  // of red, green and blue: 10 to 100
    int32_t strength;  // 0 to 100. 0 switches the filter off, and from 53 on it is another one
};
static_assert(sizeof(MIPDenoiseParam) == 28);
