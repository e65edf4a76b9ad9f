#pragma once

#include "imagelib/effects/effect.h"
#include "imagelib/effects/yuv_colors.h"

namespace effects {

struct MergeState : EffectState {
    int32_t opacity = 0;
    Pixel color = {};  // in the layout's own samples
};

// Blends a second picture, or a colour, into a band.
std::span<const Effect> mergeEffects();

// All layouts whose samples are bytes; 3 for the others.
Result MergeProcessOptimized(Stage& stage, const Band& band);

}  // namespace effects
