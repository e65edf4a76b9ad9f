/*
 * Holds the geometry effects to known pixels: each case pairs an effect and its record with one
 * checksum, which expectChecksums checks. A change in rounding, clamping or the order of random
 * numbers shows here, even where the picture still looks right.
 */
#include "imagelib/effects/test_checksums.h"

// Several effects appear with more than one record, to reach different paths: mosaics of 7 and 8,
// and kaleidoscopes with 0, 1 and 2 as their third value.
TEST(MovedPixels, EqualASecondProgram) {
    const KnownChecksum kCases[] = {
        {sample(kEffectWarping, MIPWarpingParam{0, 60}), 0x8301312D},
        {sample(kEffectWarping, MIPWarpingParam{1, 100}), 0x727AF561},
        {{kEffectMirror}, 0xB7D2EB8E},
        {sample(kEffectMosaic, MIPMosaicParam{7}), 0x77CD0BFF},
        {sample(kEffectMosaic, MIPMosaicParam{8}), 0xBE195D8A},
        {sample(kEffectStraighten, MIPStraightenParam{5, 1}), 0xF614D87A},
        {sample(kEffectStraighten, MIPStraightenParam{-100, 0}), 0x51307F9A},
        {sample(kEffectJitter, MIPJitterParam{12}), 0xD32D90E8},
        {sample(kEffectKaleidoscope, MIPKaleidoscopeParam{10, 15, 0, 30, 23}), 0x561BFE2B},
        {sample(kEffectKaleidoscope, MIPKaleidoscopeParam{45, 9, 1, 20, 20}), 0x75A20AE0},
        {sample(kEffectKaleidoscope, MIPKaleidoscopeParam{-30, 12, 2, 40, 25}), 0xA54BBBFB},
        {sample(kEffectFisheye, MIPFisheyeParam{80}), 0x8E866892},
        {sample(kEffectMagnifier, MIPMagnifierParam{20, 23, 17}), 0x917DA1F0},
        {sample(kEffectFourColorPoster, MIPPosterParam{3, 110}), 0xD21DD86F},
        {sample(kEffectBlockMosaic, MIPMosaicParam{9}), 0x1D6AF68C},
    };
    expectChecksums(kCases);
}
