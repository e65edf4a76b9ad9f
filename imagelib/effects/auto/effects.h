#pragma once

#include "imagelib/effects/effect.h"

// Effects that apply what the analyses found. Each family is a file.
namespace effects {

// A table for each channel: stretched levels, colour, exposure, brightness.
std::span<const Effect> autoLookupEffects();
std::span<const Effect> whiteBalanceEffects();
std::span<const Effect> dynamicLightingEffects();
std::span<const Effect> denoiseEffects();

}  // namespace effects
