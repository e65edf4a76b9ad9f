#pragma once

#include "imagelib/effects/test_sample.h"

inline std::vector<SampleRecord> geometrySamples(effects::Size image) {
    const int32_t shorter = std::min(image.width, image.height);
    const auto kaleidoscope = [&](int32_t angle, int32_t tone) {
        return sample(0x5900, MIPKaleidoscopeParam{angle, shorter / 3, tone, image.width / 2, image.height / 2});
    };
    return {
        sample(0x2500, MIPWarpingParam{0, 60}),
        sample(0x2500, MIPWarpingParam{1, 100}),
        sample(0x4400, MIPStraightenParam{-10, 0}),
        sample(0x4400, MIPStraightenParam{5, 1}),
        sample(0x4400, MIPStraightenParam{135, 1}),
        kaleidoscope(0, 0),
        kaleidoscope(45, 1),
        kaleidoscope(-10, 2),
        sample(0x5A00, MIPFisheyeParam{80}),
        sample(0x5A00, MIPFisheyeParam{150}),
        sample(0x6500, MIPMagnifierParam{image.width / 3, image.height / 2, shorter / 3}),

        sample(0x4200, MIPMosaicParam{8}),
        sample(0x4200, MIPMosaicParam{7}),
        sample(0x7B00, MIPMosaicParam{9}),
        {0x2A00},
        sample(0x5200, MIPJitterParam{12}),
        sample(0x6600, MIPPosterParam{0, 100}),
        sample(0x6600, MIPPosterParam{3, 60}),
    };
}
