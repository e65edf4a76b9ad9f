#pragma once

#include "imagelib/effects/effect.h"

// Effects that make a pixel from that pixel and its place alone. Each family is a file.
namespace effects {

// A table for each channel.
std::span<const Effect> lookupEffects();
// Levels, curves, brightness and exposure.
std::span<const Effect> toneCurveEffects();
// Curves for parts of the tonal range.
std::span<const Effect> highlightEffects();
// Shades of one colour, or of few.
std::span<const Effect> monochromeEffects();
// Turned hues, and tints.
std::span<const Effect> hueEffects();
std::span<const Effect> saturationEffects();
// Lights and shadows in colours of their own.
std::span<const Effect> splitToneEffects();
// Some colours are changed, and others are not.
std::span<const Effect> hueRangeEffects();
// What depends on the place in the picture.
std::span<const Effect> lightEffects();
std::span<const Effect> patternEffects();
// Noise and strokes.
std::span<const Effect> grainEffects();

}  // namespace effects
