#pragma once

#include "imagelib/effects/effect.h"

namespace effects {

// Blends a second picture, or a colour, into a band.
std::span<const Effect> mergeEffects();

// All layouts whose samples are bytes; 3 for the others.
Result MergeProcessOptimized(Stage& stage, const Band& band);

}  // namespace effects
