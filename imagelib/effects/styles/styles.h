#pragma once

#include "imagelib/effects/effect.h"

// Looks of old films, cameras and prints. Each family is a file.
namespace effects {

std::span<const Effect> filmEffects();
std::span<const Effect> blackAndWhiteEffects();

}  // namespace effects
