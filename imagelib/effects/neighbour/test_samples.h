#pragma once

#include "imagelib/effects/test_sample.h"

inline std::vector<SampleRecord> neighbourSamples(effects::Size picture) {
    return {
        sample(0x1A00, MIPSharpenParam{40}),
        sample(0x1B00, MIPBlurParam{3}),
        sample(0x1B00, MIPBlurParam{40}),
        sample(0x3100, MIPFocusParam{picture.height / 2, picture.width / 3, picture.height / 2}),
        sample(0x6B00, MIPPencilSketchParam{5}),
        sample(0x7400, MIPDefinitionParam{8, 10, 70}),
        sample(0x7400, MIPDefinitionParam{3, 0, -60}),
        sample(0x2C00, MIPCartoonParam{5, 3}),
        sample(0x3500, MIPCartoonParam{4, 0}),
        sample(0x7A00, MIPCartoonParam{3, 5}),
        sample(0x5C00, MIPMiniatureParam{30, 0, 0, 20, 30, picture.height / 6, picture.height / 5, 4, picture.width / 2,
                                         picture.height / 2}),
        sample(0x5C00, MIPMiniatureParam{0, 1, 1, 0, 60, picture.height / 6, picture.height / 4, 6, picture.width / 3,
                                         picture.height / 3}),

        {0x1C00},
        sample(0x1E00, MIPSketchParam{20, 0}),
        sample(0x1E00, MIPSketchParam{60, 1}),

        sample(0x1D00, MIPEmbossParam{3, 0}),
        sample(0x1D00, MIPEmbossParam{11, 1}),
        sample(0x6D00, MIPNewEmbossParam{2}),
        sample(0x6D00, MIPNewEmbossParam{16}),

        sample(0x2200, MIPOilPaintParam{4}),
        sample(0x2200, MIPOilPaintParam{7}),
        {0x3F00},
        {0x5300},
    };
}
