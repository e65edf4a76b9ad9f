#pragma once

#include "imagelib/effects/effect.h"

// Effects that make a pixel from those around it. Each family is a file.
namespace effects {

std::span<const Effect> sharpenEffects();
std::span<const Effect> blurEffects();
// Pixels beside the mean around them.
std::span<const Effect> localContrastEffects();
// Ink where a photo is darker than around.
std::span<const Effect> cartoonEffects();
std::span<const Effect> miniatureEffects();
// Fewer specks, and drawings of a photo's edges.
std::span<const Effect> edgeEffects();
// Light that falls from the side.
std::span<const Effect> embossEffects();
// Brush strokes and washes.
std::span<const Effect> paintEffects();
std::span<const Effect> highlightGlowEffects();

}  // namespace effects
