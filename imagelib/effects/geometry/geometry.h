#pragma once

#include "imagelib/effects/effect.h"

// Effects that bend a photo, or move its pixels. Each family is a file.
namespace effects {

// Warping, fisheye and magnifier.
std::span<const Effect> lensEffects();

}  // namespace effects
