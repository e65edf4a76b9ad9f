#pragma once

#include "imagelib/effects/effect.h"

namespace effects::arm {

// A rectangle as the two routines share it: the aligned core, and up to four borders.
struct Piece {
    Rect area;
    bool inBlocks;
    friend bool operator==(const Piece&, const Piece&) = default;
};
struct Pieces {
    Piece piece[5];
    int count = 0;

    void add(const Rect& area, bool inBlocks);
};
// `isAligned` says whether rows begin at multiples of 4.
Pieces split(const Stage& stage, const Rect& area, bool isAligned);

// Limits a rectangle to another one.
void AdjustRect(Rect* rect, const Rect* bound);

}  // namespace effects::arm
