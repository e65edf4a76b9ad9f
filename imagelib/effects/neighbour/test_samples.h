/*
 * Gives tests one list of effects with settings that they can run through in a loop. Tests pick
 * from it by effect, as the one for rectangles does, so a new entry here also changes how much
 * they compare.
 */
#pragma once

#include "imagelib/effects/test_sample.h"

inline std::vector<SampleRecord> neighbourSamples(effects::Size picture) {
    /* Effects that branch on a setting appear once for each branch: Definition with a positive and
       a negative strength, Miniature as a band and as a disc. The two blurs have sides of 7 and 81
       pixels, on either side of the 51 where meanAround changes its rounding. Places and sizes are
       fractions of the picture, so a height of 170 gives a band of 28 pixels to each side and a
       transition of 34. */
    return {
        sample(kEffectSharpen, MIPSharpenParam{40}),
        sample(kEffectBlur, MIPBlurParam{3}),
        sample(kEffectBlur, MIPBlurParam{40}),
        sample(kEffectFocus, MIPFocusParam{picture.height / 2, picture.width / 3, picture.height / 2}),
        sample(kEffectPencilSketch, MIPPencilSketchParam{5}),
        sample(kEffectDefinition, MIPDefinitionParam{8, 10, 70}),
        sample(kEffectDefinition, MIPDefinitionParam{3, 0, -60}),
        sample(kEffectInk, MIPCartoonParam{5, 3}),
        sample(kEffectCartoon, MIPCartoonParam{4, 0}),
        sample(kEffectNewCartoon, MIPCartoonParam{3, 5}),
        sample(kEffectMiniature, MIPMiniatureParam{30, 0, 0, 20, 30, picture.height / 6, picture.height / 5, 4,
                                                   picture.width / 2, picture.height / 2}),
        sample(kEffectMiniature, MIPMiniatureParam{0, 1, 1, 0, 60, picture.height / 6, picture.height / 4, 6,
                                                   picture.width / 3, picture.height / 3}),

        {kEffectDespeckle},
        sample(kEffectEdgeSketch, MIPSketchParam{20, 0}),
        sample(kEffectEdgeSketch, MIPSketchParam{60, 1}),

        sample(kEffectEmboss, MIPEmbossParam{3, 0}),
        sample(kEffectEmboss, MIPEmbossParam{11, 1}),
        sample(kEffectNewEmboss, MIPNewEmbossParam{2}),
        sample(kEffectNewEmboss, MIPNewEmbossParam{16}),

        sample(kEffectOilPaint, MIPOilPaintParam{4}),
        sample(kEffectOilPaint, MIPOilPaintParam{7}),
        {kEffectWatercolor},
        {kEffectHighlightGlow},
    };
}
