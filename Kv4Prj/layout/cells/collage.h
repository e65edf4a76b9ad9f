#pragma once

// Photos around a middle, drawn anew each time. Windmill and random layout differ only in where the cells stand.

#include <array>

#include "Kv4Prj/layout/cells/shared.h"
#include "platform/rand48.h"

namespace ZP2 {

// A cell by its middle.
struct CollageCell {
    double ratio = 1;
    double x = 0, y = 0, w = 0, h = 0;

    void standTall(double height) { h = height, w = height * ratio; }
    void lieWide(double width) { w = width, h = width / ratio; }
    tagDRECT rect() const { return {x - w / 2, y - h / 2, x + w / 2, y + h / 2}; }
};

// Room that a cell gives up: the gap on one side, and the frame inside.
struct Allowance {
    double gap, x, y;
};

// The largest size within a cell whose inner part, without the allowance, has the photo's shape.
tagDSIZE CalNewSize(const tagDSIZE& cell, double x, double y, double ratio);

// One arrangement in its making. The page's shorter side is 1, and y grows downwards.
struct Collage {
    static constexpr int32_t kMostCells = 8;

    double draw() { return random.next() / 2147483647.0; }
    // What remains of the cell for the photo and its frame.
    void shrink(CollageCell& cell, const Allowance& allowance) const {
        const tagDSIZE size = CalNewSize({cell.w, cell.h}, allowance.x, allowance.y, cell.ratio);
        cell.w = size.cx - allowance.gap;
        cell.h = size.cy - allowance.gap;
    }

    Rand48 random;
    int32_t count = 0;
    std::array<CollageCell, kMostCells> cells;
    double middleX = 1, middleY = 1;  // half the sides of a windmill's empty middle
};

// What a collage does by itself. The cells are arranged without gaps first.
struct CollageSteps {
    void (*arrange)(Collage&);
    void (*openGaps)(Collage&, const Allowance&);
};

// What `LayoutKind::layOut` does for it. Photos beyond the most get empty cells.
bool layOutCollage(const LayoutTask& task, std::span<_tagTCELL> cells, int32_t mostPhotos, const CollageSteps& steps);

}  // namespace ZP2
