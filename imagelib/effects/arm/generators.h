#pragma once

#include "imagelib/effects/arm/bodies/bodies.h"

namespace effects::arm {

// The routine of single pixels, and the one of blocks if the body has it for the layout.
Result MIP_Compile_1x(Stage& stage, bool multipliesHalves);
Result MIP_Compile_4x(Stage& stage, bool multipliesHalves);

}  // namespace effects::arm
