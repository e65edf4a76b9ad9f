#pragma once

#include "imagelib/effects/effect.h"

// Effects that bend a photo, or move its pixels. Each family is a file.
namespace effects {

// Warping, fisheye and magnifier.
std::span<const Effect> lensEffects();
// Turns a photo, and enlarges it until no corner is empty.
std::span<const Effect> straightenEffects();
std::span<const Effect> kaleidoscopeEffects();
std::span<const Effect> mosaicEffects();
// One half of a photo mirrors the other.
std::span<const Effect> mirrorEffects();
// Pixels that have slipped down a little.
std::span<const Effect> jitterEffects();
// Four copies in loud colours.
std::span<const Effect> posterEffects();

}  // namespace effects
