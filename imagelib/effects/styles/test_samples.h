#pragma once

#include "imagelib/effects/test_sample.h"

inline std::vector<SampleRecord> styleSamples(effects::Size picture) {
    const MIPStyleParam vignette = {1, picture.width / 3, picture.height / 2, picture.width / 2, picture.height / 2};
    const auto toy = [&](int32_t look) {
        return sample(0x5100,
                      MIPToyCameraParam{look, vignette.centerX, vignette.centerY, vignette.radiusX, vignette.radiusY});
    };
    const MIPStyleParam plain = {};
    return {
        sample(0x5E00, vignette),
        sample(0x5F00, vignette),
        sample(0x6100, plain),
        sample(0x6200, vignette),
        sample(0x6300, plain),
        sample(0x6000, plain),
        sample(0x6000, vignette),
        sample(0x6400, vignette),
        sample(0x6A00, MIPCurveBrightnessParam{20}),

        toy(kToyCrossProcessed),
        toy(kToyCool),
        toy(kToyPlain),
        toy(kToyMagic),
        toy(kToySoft),
        sample(0x5B00, MIPInstantPhotoParam{kInstantMint, plain}),
        sample(0x5B00, MIPInstantPhotoParam{kInstantGreen, vignette}),
        sample(0x5B00, MIPInstantPhotoParam{kInstantGolden, vignette}),
        sample(0x5B00, MIPInstantPhotoParam{kInstantLilac, plain}),
        {0x6800},
        {0x6C00},
        {0x6900},
        sample(0x6E00, MIPReversalFilmParam{60, 40, 30, 50, 0}),
        sample(0x6E00, MIPReversalFilmParam{60, 40, 30, 50, 100}),
    };
}
