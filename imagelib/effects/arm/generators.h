#pragma once

#include "imagelib/effects/arm/bodies/bodies.h"

namespace effects::arm {

// The routine of single pixels, and the one of blocks if the body has it for the layout.
Result MIP_Compile_1x(Stage& stage);
Result MIP_Compile_4x(Stage& stage);

// What they choose from: a loop for each plane, or one that goes along all of them.
Result MIP_Compile_Merge1x1(Stage& stage);
Result MIP_Compile_Liner1x1(Stage& stage);
Result MIP_Compile_Merge4x(Stage& stage);
Result MIP_Compile_Liner4x(Stage& stage);

}  // namespace effects::arm
