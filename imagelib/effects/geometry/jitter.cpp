/*
 * Lets pixels slip down by copying each one from a row above, which a pseudo-random pattern picks.
 * Set-up limits the record and fills a table of distances; jitter restarts the pattern at the top
 * of a call, and jitterRow draws two numbers for each pixel. The pattern runs on from row to row,
 * so the bands of a call must come in order.
 */
#include "imagelib/effects/geometry/geometry.h"
#include "imagelib/effects/pixel_rows.h"

namespace effects {

namespace {

// Every pixel comes from one of the rows above it, by a pattern that begins anew in each call.

struct JitterState : EffectState {
    MIPJitterParam record;
    uint8_t distance[64];
    uint32_t across, down;  // where the pattern has come to

    int32_t next(uint32_t& number) const {
        // Wraps at 32 bits, and the top six bits pick one of the 64 distances. From 50 comes
        // 83226251, whose top bits are 1.
        number = number * 1664525 + 1;
        return distance[number >> 26];
    }
};

Result setUpJitter(Stage& stage, void* record) {
    JitterState* state;
    ZEL_TRY(makeState(stage, record, &state));
    int32_t& rows = state->record.rows;
    // At least 1, as the next line divides by it, and at most 20, the size of `from` in jitterRow.
    rows = std::clamp(rows, 1, 20);
    for (int32_t i = 0; i < 64; ++i) state->distance[i] = static_cast<uint8_t>(i % rows);
    if (!isRgb(stage.layout)) stage.chroma = PlaneRule::Copied;
    return kOk;
}

template <size_t Bytes>
void jitterRow(JitterState& state, const Band& band, int32_t y) {
    const int32_t rows = state.record.rows, left = band.area.left;
    uint8_t* const to = band.to[0][y];
    const uint8_t* from[20];
    for (int32_t i = 0; i < rows; ++i) from[i] = band.from[0][y - rows + i];
    for (int32_t x = left; x < band.area.right; ++x) {
        const int32_t across = state.next(state.across), down = state.next(state.down);
        // The columns stay, but for the first ones.
        const int32_t column = x + across < rows ? left : x;
        std::memcpy(to + static_cast<size_t>(x) * Bytes, from[down] + static_cast<size_t>(column) * Bytes, Bytes);
    }
}

Result jitter(Stage& stage, const Band& band) {
    auto& state = static_cast<JitterState&>(*stage.state);
    // True for a call's first band only; later ones go on with the pattern.
    if (band.area.top == band.call.top) {
        state.across = 50;
        state.down = 2596;
    }
    const int32_t bytes = stage.layout.sampleBytes[0];
    const auto jitterOne = bytes == 1   ? jitterRow<1>
                           : bytes == 2 ? jitterRow<2>
                           : bytes == 3 ? jitterRow<3>
                                        : jitterRow<4>;
    for (int32_t y = band.area.top; y < band.area.bottom; ++y) jitterOne(state, band, y);
    return kOk;
}

}  // namespace

std::span<const Effect> jitterEffects() {
    static constexpr Effect kEffects[] = {
        {.id = kEffectJitter,
         .recordSize = sizeof(MIPJitterParam),
         .setUp = setUpJitter,
         .window =
             [](const Stage& stage) {
                 return Window::around(static_cast<const JitterState&>(*stage.state).record.rows);
             },
         .slow = jitter,
         .dependsOnBands = true},
    };
    return kEffects;
}

}  // namespace effects
