/*
 * Compares the effects that look at neighbouring pixels with fixed checksums, one for each set of
 * parameters. A deliberate change to what an effect draws also needs a new number here.
 */
#include "imagelib/effects/test_checksums.h"

TEST(Neighbours, EqualASecondProgram) {
    // An effect has several cases where its parameters choose between ways of drawing, such as the
    // definition with 60 and -60. Effects without parameters are given by their id alone. Ink and
    // both cartoons share one record, whose margin of 2 becomes 8 in set-up.
    const KnownChecksum kCases[] = {
        {sample(kEffectSharpen, MIPSharpenParam{60}), 0xAF08F9FA},
        {sample(kEffectBlur, MIPBlurParam{4}), 0x94F94BAD},
        {{kEffectDespeckle}, 0x5E405F87},
        {sample(kEffectEmboss, MIPEmbossParam{3, 0}), 0xA0D5A42E},
        {sample(kEffectEmboss, MIPEmbossParam{3, 1}), 0x680CD599},
        {sample(kEffectEdgeSketch, MIPSketchParam{20, 0}), 0x6C77B7D1},
        {sample(kEffectEdgeSketch, MIPSketchParam{20, 1}), 0x077E43E6},
        {sample(kEffectOilPaint, MIPOilPaintParam{6}), 0x0840F3A2},
        {sample(kEffectInk, MIPCartoonParam{3, 2}), 0x72690B7A},
        {sample(kEffectFocus, MIPFocusParam{20, 30, 20}), 0x08C751B3},
        {sample(kEffectCartoon, MIPCartoonParam{3, 2}), 0x5AD2744D},
        {{kEffectWatercolor}, 0xB74F50F7},
        {{kEffectHighlightGlow}, 0x06F45CA9},
        {sample(kEffectMiniature, MIPMiniatureParam{30, 0, 0, 20, 50, 6, 9, 3, 30, 20}), 0xBDF39A46},
        {sample(kEffectMiniature, MIPMiniatureParam{0, 1, 1, 20, 50, 6, 9, 3, 30, 20}), 0x4CD3C139},
        {sample(kEffectPencilSketch, MIPPencilSketchParam{4}), 0xC3F39974},
        {sample(kEffectNewEmboss, MIPNewEmbossParam{5}), 0xBB85D128},
        {sample(kEffectDefinition, MIPDefinitionParam{4, 20, 60}), 0x1479C82C},
        {sample(kEffectDefinition, MIPDefinitionParam{4, 20, -60}), 0x299D38E9},
        {sample(kEffectNewCartoon, MIPCartoonParam{3, 2}), 0xE8BD577C},
    };
    expectChecksums(kCases);
}
