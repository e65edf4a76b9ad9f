#pragma once

#include "imagelib/effects/effect.h"

// Looks of old films, cameras and prints. Each family is a file.
namespace effects {

std::span<const Effect> filmEffects();
std::span<const Effect> blackAndWhiteEffects();
std::span<const Effect> toyCameraEffects();
std::span<const Effect> instantPhotoEffects();
std::span<const Effect> gradientEffects();
std::span<const Effect> sunnyEffects();
std::span<const Effect> reversalFilmEffects();

}  // namespace effects
