#pragma once

#include "imagelib/effects/effect.h"

// What effects prepare, as plain values: loops in other languages read it where it lies.
namespace effects {

struct HueState : EffectState {
    int32_t hue;         // degrees
    int32_t saturation;  // how far colours move towards their largest channel, in 65536ths
};

struct HighlightsState : EffectState {
    Table curve;
};

}  // namespace effects
