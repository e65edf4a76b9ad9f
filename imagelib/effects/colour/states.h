#pragma once

#include "imagelib/effects/effect.h"

// What effects prepare, as plain values: loops in other languages read it where it lies.
namespace effects {

struct HueState : EffectState {
    int32_t hue;         // degrees
    int32_t saturation;  // how far colours move towards their largest channel, in 65536ths
};

struct HighlightsState : EffectState {
    Table curve;
};

// A circle. Squares of distances from its centre are compared, which takes no root.
struct SpotState : EffectState {
    int32_t x, y;
    int64_t squaredRadius;
};
struct SpotlightState : SpotState {
    static constexpr int32_t kEdge = 0xC71E;  // nothing is gained where it is as dark as this
    int32_t shift, factor;  // squared distances, shifted, times the factor: how dark it is, in 65536ths
};
struct FocalGrayState : SpotState {
    int32_t shift;  // squared distances times the factor, shifted: how grey it is, in 65536ths from 21845 on
    int64_t factor;
};

// The sum of a column's and a row's weight is the gain of a pixel, in 256ths.
struct GlowState : EffectState {
    std::unique_ptr<int32_t[]> columns, rows;
};

struct SurfaceState : EffectState {
    const uint8_t* relief;
    int32_t width, height, pitch;
    int32_t softness;  // heights are shifted by it
};

struct GridState : EffectState {
    int32_t cell;
};

struct NoiseState : EffectState {
    uint32_t random;
    int32_t strength;
};

}  // namespace effects
