#pragma once

#include "imagelib/effects/test_sample.h"

inline std::vector<SampleRecord> geometrySamples(effects::Size image) {
    const int32_t shorter = std::min(image.width, image.height);
    return {
        sample(0x2500, MIPWarpingParam{0, 60}),
        sample(0x2500, MIPWarpingParam{1, 100}),
        sample(0x5A00, MIPFisheyeParam{80}),
        sample(0x5A00, MIPFisheyeParam{150}),
        sample(0x6500, MIPMagnifierParam{image.width / 3, image.height / 2, shorter / 3}),
    };
}
