/*
 * Lists sample records of the geometry effects, with centres and radii derived from the picture's
 * size, so that one list fits pictures of different sizes.
 */
#pragma once

#include "imagelib/effects/test_sample.h"

inline std::vector<SampleRecord> geometrySamples(effects::Size image) {
    /* A third of the shorter side stays within both sides: 640 by 480 gives 160. A side below 3
       gives 0. */
    const int32_t shorter = std::min(image.width, image.height);
    /* The size is captured by reference, so the lambda must not outlive this call. */
    const auto kaleidoscope = [&](int32_t angle, int32_t tone) {
        return sample(kEffectKaleidoscope,
                      MIPKaleidoscopeParam{angle, shorter / 3, tone, image.width / 2, image.height / 2});
    };
    return {
        sample(kEffectWarping, MIPWarpingParam{0, 60}),
        sample(kEffectWarping, MIPWarpingParam{1, 100}),
        sample(kEffectStraighten, MIPStraightenParam{-10, 0}),
        sample(kEffectStraighten, MIPStraightenParam{5, 1}),
        sample(kEffectStraighten, MIPStraightenParam{135, 1}),
        kaleidoscope(0, 0),
        kaleidoscope(45, 1),
        kaleidoscope(-10, 2),
        sample(kEffectFisheye, MIPFisheyeParam{80}),
        sample(kEffectFisheye, MIPFisheyeParam{150}),
        sample(kEffectMagnifier, MIPMagnifierParam{image.width / 3, image.height / 2, shorter / 3}),

        sample(kEffectMosaic, MIPMosaicParam{8}),
        sample(kEffectMosaic, MIPMosaicParam{7}),
        sample(kEffectBlockMosaic, MIPMosaicParam{9}),
        {kEffectMirror},
        sample(kEffectJitter, MIPJitterParam{12}),
        sample(kEffectFourColorPoster, MIPPosterParam{0, 100}),
        sample(kEffectFourColorPoster, MIPPosterParam{3, 60}),
    };
}
