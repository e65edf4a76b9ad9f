/*
 * Lists sample settings for the style effects, for a picture of a given size. The vignettes take
 * their centre and radii from that size, so they follow the picture.
 */
#pragma once

#include "imagelib/effects/test_sample.h"

inline std::vector<SampleRecord> styleSamples(effects::Size picture) {
    /* Left of the middle, so a mirrored ellipse would give another picture. 9 by 9 has the centre
       {3, 4} and radii of 4. */
    const MIPStyleParam vignette = {1, picture.width / 3, picture.height / 2, picture.width / 2, picture.height / 2};
    const auto toy = [&](int32_t look) {
        return sample(kEffectToyCamera,
                      MIPToyCameraParam{look, vignette.centerX, vignette.centerY, vignette.radiusX, vignette.radiusY});
    };
    /* All zeros, so the vignette is off. The two reversal film samples at the end differ in warmth
       alone, and so run without and with the pull on warm colours. */
    const MIPStyleParam plain = {};
    return {
        sample(kEffectNostalgic, vignette),
        sample(kEffectVintage, vignette),
        sample(kEffectColdBlue, plain),
        sample(kEffectGothic, vignette),
        sample(kEffectPurple, plain),
        sample(kEffectDeepBlackAndWhite, plain),
        sample(kEffectDeepBlackAndWhite, vignette),
        sample(kEffectVintageBlackAndWhite, vignette),
        sample(kEffectCurveBrightness, MIPCurveBrightnessParam{20}),

        toy(kToyCrossProcessed),
        toy(kToyCool),
        toy(kToyPlain),
        toy(kToyMagic),
        toy(kToySoft),
        sample(kEffectInstantPhoto, MIPInstantPhotoParam{kInstantMint, plain}),
        sample(kEffectInstantPhoto, MIPInstantPhotoParam{kInstantGreen, vignette}),
        sample(kEffectInstantPhoto, MIPInstantPhotoParam{kInstantGolden, vignette}),
        sample(kEffectInstantPhoto, MIPInstantPhotoParam{kInstantLilac, plain}),
        {kEffectPop},
        {kEffectSunset},
        {kEffectSunny},
        sample(kEffectReversalFilm, MIPReversalFilmParam{60, 40, 30, 50, 0}),
        sample(kEffectReversalFilm, MIPReversalFilmParam{60, 40, 30, 50, 100}),
    };
}
