#pragma once

#include "imagelib/effects/effect.h"

// Effects that make a pixel from that pixel and its place alone. Each family is a file.
namespace effects {

// A table for each channel.
std::span<const Effect> lookupEffects();
// Levels, curves, brightness and exposure.
std::span<const Effect> toneCurveEffects();
// Shades of one colour, or of few.
std::span<const Effect> monochromeEffects();

}  // namespace effects
