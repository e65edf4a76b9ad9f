#pragma once

#include "imagelib/effects/auto/auto.h"
#include "imagelib/effects/auto/measure.h"

// What photos in packed RGB ask for, one correction after the other.
namespace effects {

int32_t measureSaturation(const Photo& photo);
int32_t measureBrightness(const Photo& photo);
Levels measureContrast(const Photo& photo, int32_t brightness);
// The result gets what the tables do. The original tells what the colours of the photo are, and how much it needs.
ChannelTables measureLevels(const Photo& photo, const MBITMAP& original, MIPAutoFixResult& result);
void measureShadows(const Photo& photo, const MIPAutoFixParam& request, MIPAutoFixResult& result);
Result measureSharpness(const Photo& photo, int32_t* amount);

}  // namespace effects
