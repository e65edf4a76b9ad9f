#include "imagelib/effects/bands.h"
#include "imagelib/effects/pixel_drivers.h"

namespace effects {

namespace {

Result lookUp(const Stage& stage, const Band& band) {
    const ChannelTables& tables = *stage.lookup;
    return changePixels(stage.layout, band, [&](const auto&, Pixel& pixel, int32_t, int32_t) {
        for (int k = 0; k < 3; ++k) pixel.c[k] = tables[k][static_cast<size_t>(pixel.c[k])];
    });
}

}  // namespace

void Stage::lookUpLast(const ChannelTables& tables) {
    if (!lookup) {
        lookup = tables;
        return;
    }
    for (int k = 0; k < 3; ++k)
        for (uint8_t& value : (*lookup)[k]) value = tables[k][value];
}

Result MIPEffectProcess_C(Stage& stage, const Band& band) {
    const Result result = MIPEffectProcess_C_Optimized(stage, band);
    return result == kUnsupported ? MIPEffectProcess_C_Slow(stage, band) : result;
}

Result MIPEffectProcess_C_Optimized(Stage& stage, const Band& band) {
    for (const FastKernel& kernel : stage.effect->fast)
        if (kernel.takes(stage.layout))
            if (const Result result = kernel.run(stage, band); result != kUnsupported) return result;
    return kUnsupported;
}

Result MIPEffectProcess_C_Slow(Stage& stage, const Band& band) {
    if (stage.effect->slow) return stage.effect->slow(stage, band);
    return stage.lookup ? lookUp(stage, band) : kUnsupported;
}

}  // namespace effects
