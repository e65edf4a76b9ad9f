#pragma once

#include <cstdlib>

#include "imagelib/effects/neighbour/box_sums.h"

// What effects prepare, as plain values: loops in other languages read it where it lies.
namespace effects {

struct SharpenState : EffectState {
    MIPSharpenParam record;
    int32_t factor;  // of the distance from the mean, in 65536ths
    // Pictures of 5, 6 and 5 bits have a strength for each row instead, in 256ths.
    std::unique_ptr<int32_t[]> rowStrengths;
};

struct BlurState : EffectState {
    int32_t radius;
    BoxMeans colors, chroma;

    void beginPicture() override {
        colors.restart();
        chroma.restart();
    }
};

struct CartoonState : EffectState {
    MIPCartoonParam record;  // the margin is that of levels, 2 to 20
    BoxSums sums;

    void beginPicture() override { sums.restart(); }
};

// From this distance on, so many pixels to each side are mixed.
struct FocusZone {
    static constexpr int32_t kMostReach = 4;

    int64_t square;
    int32_t reach;
    uint32_t factor;  // 65536ths
};

struct FocusState : EffectState {
    MIPFocusParam record;
    FocusZone zones[3];  // the furthest first
};

struct OilPaintState : EffectState {
    MIPOilPaintParam record;
    int blue;  // the component that counts as blue

    // Above and below the picture its rows come again in reverse.
    static int32_t rowBeyond(int32_t row, int32_t height) {
        row = std::abs(row);
        return row < height ? row : std::max(2 * height - 2 - row, 0);
    }
};

struct SketchState : EffectState {
    MIPSketchParam record;
    Table tone;  // of an edge, by its strength
};

struct EmbossState : EffectState {
    MIPEmbossParam record;
};

}  // namespace effects
