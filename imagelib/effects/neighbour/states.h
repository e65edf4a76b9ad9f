#pragma once

#include "imagelib/effects/effect.h"

// What effects prepare, as plain values: loops in other languages read it where it lies.
namespace effects {

struct SharpenState : EffectState {
    MIPSharpenParam record;
    int32_t factor;  // of the distance from the mean, in 65536ths
    // Pictures of 5, 6 and 5 bits have a strength for each row instead, in 256ths.
    std::unique_ptr<int32_t[]> rowStrengths;
};

}  // namespace effects
