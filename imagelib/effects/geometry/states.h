#pragma once

#include "imagelib/effects/effect.h"

// What effects prepare, as plain values: loops in other languages read it where it lies.
namespace effects {

struct WarpingState : EffectState {
    // How far from the middle a pixel comes from, in 16384ths of its own distance.
    int32_t scale[1024];
    // The place in that table is a term for the column and one for the row. Beyond the table, pixels stay.
    std::unique_ptr<int32_t[]> columns, rows;
};

struct StraightenState : EffectState {
    MIPStraightenParam record;
    struct Term {
        int64_t x, y;
    };
    // A pixel comes from the sum of its column's and its row's term, in 65536ths of a pixel. That can lie a little
    // outside of the picture.
    std::unique_ptr<Term[]> columns, rows;
};

struct MosaicState : EffectState {
    MIPMosaicParam record;
};

}  // namespace effects
