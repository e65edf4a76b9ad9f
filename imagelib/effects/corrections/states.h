#pragma once

#include "imagelib/effects/auto/auto.h"
#include "imagelib/effects/effect.h"

// What effects prepare, as plain values: loops in other languages read it where it lies.
namespace effects {

struct WhiteBalanceState : EffectState {
    MIPWBCoefficients light;  // its white has 16 bits here
};

struct DynamicLightingState : EffectState {
    uint8_t shown[256][256];  // a channel, by the pixel's brightest channel and its own value
};

}  // namespace effects
