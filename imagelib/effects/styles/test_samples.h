#pragma once

#include "imagelib/effects/test_sample.h"

inline std::vector<SampleRecord> styleSamples(effects::Size picture) {
    const MIPStyleParam vignette = {1, picture.width / 3, picture.height / 2, picture.width / 2, picture.height / 2};
    return {
        sample(0x5E00, vignette), sample(0x5F00, vignette),        sample(0x6100, MIPStyleParam{}),
        sample(0x6200, vignette), sample(0x6300, MIPStyleParam{}), sample(0x6000, MIPStyleParam{}),
        sample(0x6000, vignette), sample(0x6400, vignette),        sample(0x6A00, MIPCurveBrightnessParam{20}),
    };
}
