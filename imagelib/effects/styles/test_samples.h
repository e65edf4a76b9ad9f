#pragma once

#include "imagelib/effects/test_sample.h"

inline std::vector<SampleRecord> styleSamples() {
    return {
        sample(0x5E00, MIPStyleParam{1, 20, 30, 25, 30}),
        sample(0x5F00, MIPStyleParam{1, 20, 30, 25, 30}),
        sample(0x6100, MIPStyleParam{}),
        sample(0x6200, MIPStyleParam{1, 20, 30, 25, 30}),
        sample(0x6300, MIPStyleParam{}),
        sample(0x6000, MIPStyleParam{}),
        sample(0x6000, MIPStyleParam{1, 20, 30, 25, 30}),
        sample(0x6400, MIPStyleParam{1, 20, 30, 25, 30}),
        sample(0x6A00, MIPCurveBrightnessParam{20}),
    };
}
