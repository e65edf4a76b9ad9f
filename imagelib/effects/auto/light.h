#pragma once

#include "imagelib/effects/effect.h"

// The light that values of sRGB stand for (IEC 61966-2-1). Values and light run from 0 to 1.
namespace effects {

double linearOf(double value);
double storedOf(double light);

// The same for bytes, rounded.
const Table& linearLight();
const Table& storedLight();

}  // namespace effects
