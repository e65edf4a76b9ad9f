#pragma once

#include "imagelib/effects/corrections/records.h"
#include "imagelib/effects/effect.h"

namespace effects {

// From here on the weights fall off more slowly, so that edges lose more.
inline constexpr int32_t kStrongDenoise = 53;

// What a difference to a neighbour, from -255 on, adds to a sample: small ones are noise and pull it, large ones are
// edges.
using Pull = std::array<int32_t, 511>;
// Exact for small differences, then falling to nothing, or with a long tail.
Pull shortPull(int64_t width);
Pull longPull(int64_t width);

struct DenoiseState : EffectState {
    MIPDenoiseParam record;
    // For red, green, blue and all of them; or for luma, chroma and luma again.
    Pull pulls[4];
    int32_t next[6];  // the first row that each pass has not filtered yet
};
void updatePulls(DenoiseState& state, const PixelLayout& layout);

}  // namespace effects
