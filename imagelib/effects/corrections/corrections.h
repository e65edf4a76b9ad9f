#pragma once

#include "imagelib/effects/effect.h"

// Effects that apply what the analyses found. Each family is a file.
namespace effects {

// A table for each channel: stretched levels, colour, exposure, brightness.
std::span<const Effect> autoLookupEffects();
std::span<const Effect> whiteBalanceEffects();
std::span<const Effect> dynamicLightingEffects();
// Balance, saturation, tones and sharpness in one go.
std::span<const Effect> autoFixEffects();
std::span<const Effect> denoiseEffects();

}  // namespace effects
