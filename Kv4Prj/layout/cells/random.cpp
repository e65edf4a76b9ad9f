// The random layout: a large photo, and smaller ones of random sizes at fixed places around it.

#include <cmath>

#include "Kv4Prj/layout/cells/collage.h"

namespace ZP2 {

namespace {

double areaOf(const CollageCell& cell) { return cell.w * cell.h; }

// The width of a cell that has part of another one's area: least, or a tenth more, if both have the same shape.
double drawWidth(Collage& collage, double least, const CollageCell& other, double spread = 0.1) {
    // The share applies to the square of the width: with least 0.35, a draw of 0.5 and an area of
    // 10000 it is sqrt(0.4 * 10000), about 63. The cell's area then also depends on its own shape.
    return std::sqrt((least + spread * collage.draw()) * areaOf(other));
}

// Sides that are nearly alike look like a mistake.
bool keepApart(double& side, double other, double factor) {
    // The band is open at both ends, so a side moved to 0.85 or 1.15 times the other counts as
    // apart: 95 beside 100 becomes 85. Only this side changes, so on true the callers hand it on
    // to lieWide or standTall.
    if (!(0.85 * other < side && side < 1.15 * other)) return false;
    side = factor * other;
    return true;
}

// A cell above or beside the middle one follows the cell before it, but must not vanish.
void drawFollower(Collage& collage, CollageCell& cell, const CollageCell& before, const CollageCell& middle) {
    cell.lieWide(drawWidth(collage, 0.55, before));
    // Below a tenth of the middle cell's area the width is drawn anew, from that area instead of
    // the cell before. This takes another draw, which shifts the numbers that later cells get.
    if (areaOf(cell) < 0.1 * areaOf(middle)) cell.lieWide(drawWidth(collage, 0.1, middle, 0.2));
}

void arrange(Collage& collage) {
    // x and y are the middles of cells, the middle cell is taken to lie around 0, 0, and y grows
    // downward. Sizes derive from cells set earlier, so the order of the steps matters. Stacked
    // neighbours are kept apart in width, those side by side in height.
    auto& [middle, left, topLeft, top, bottom, bottomRight, right, unused] = collage.cells;
    middle.standTall(1);
    if (collage.count == 1) return;

    left.lieWide(drawWidth(collage, 0.35, middle));
    if (keepApart(left.h, middle.h, 0.85)) left.standTall(left.h);
    left.x = -(middle.w + left.w) / 2;
    // Of two photos, the second touches the middle cell only at its top left corner. From three on
    // it hangs level with the middle cell's top, and topLeft takes that corner. With heights of 1
    // and 0.6, y is -0.8 or -0.2.
    left.y = collage.count == 2 ? -(middle.h + left.h) / 2 : -(middle.h - left.h) / 2;
    if (collage.count == 2) return;

    topLeft.lieWide(drawWidth(collage, 0.45, left));
    if (keepApart(topLeft.w, left.w, 0.85)) topLeft.lieWide(topLeft.w);
    topLeft.x = -(middle.w + topLeft.w) / 2;
    topLeft.y = -(middle.h + topLeft.h) / 2;
    if (collage.count == 3) return;

    drawFollower(collage, top, topLeft, middle);
    if (keepApart(top.h, topLeft.h, 1.15)) top.standTall(top.h);
    top.x = -(middle.w - top.w) / 2;
    top.y = -(middle.h + top.h) / 2;
    if (collage.count == 4) return;

    bottom.lieWide(drawWidth(collage, 0.25, middle));
    if (keepApart(bottom.w, middle.w, 0.85)) bottom.lieWide(bottom.w);
    bottom.x = (middle.w - bottom.w) / 2;
    bottom.y = (middle.h + bottom.h) / 2;
    if (collage.count == 5) return;

    bottomRight.lieWide(drawWidth(collage, 0.45, bottom));
    if (keepApart(bottomRight.h, bottom.h, 0.85)) bottomRight.standTall(bottomRight.h);
    bottomRight.x = (middle.w + bottomRight.w) / 2;
    bottomRight.y = (middle.h + bottomRight.h) / 2;
    if (collage.count == 6) return;

    drawFollower(collage, right, bottomRight, middle);
    if (keepApart(right.w, bottomRight.w, 1.15)) right.lieWide(right.w);
    right.x = (middle.w + right.w) / 2;
    right.y = (middle.h - right.h) / 2;
}

// Beside the middle cell, the edges that were nearer stay in line.
double alignVertically(const CollageCell& cell, const tagDRECT& old, const tagDRECT& before, const tagDRECT& now) {
    // With the middle cell from -50 to 50 and this one from -48 to -10, 2 < 40 keeps the tops in
    // line.
    const bool alongTop = std::abs(before.top - old.top) < std::abs(before.bottom - old.bottom);
    return alongTop ? now.top + cell.h / 2 : now.bottom - cell.h / 2;
}

void openGaps(Collage& collage, const Allowance& allowance) {
    // Cells touch before, and rounding must not make them overlap.
    constexpr double kTouch = 1e-9;
    const double gap = allowance.gap;
    const tagDRECT before = collage.cells[0].rect();
    // Cell 0 must shrink first, because the others are set against its new edges. Its old
    // rectangle still tells on which side each of them lay.
    collage.shrink(collage.cells[0], allowance);
    const tagDRECT now = collage.cells[0].rect();
    for (int32_t i = 1; i < collage.count; ++i) {
        CollageCell& cell = collage.cells[i];
        const tagDRECT old = cell.rect();
        collage.shrink(cell, allowance);
        const double above = now.top - gap - cell.h / 2, below = now.bottom + gap + cell.h / 2;
        if (cell.x >= before.left && cell.x <= before.right) {
            cell.x = cell.x < 0 ? now.left + cell.w / 2 : now.right - cell.w / 2;
            if (cell.y > 0)
                cell.y = below;
            else if (old.bottom <= before.top + kTouch)
                cell.y = above;
            continue;
        }
        cell.x = cell.x < 0 ? now.left - gap - cell.w / 2 : now.right + gap + cell.w / 2;
        cell.y = cell.y >= before.bottom ? below
                 : cell.y <= before.top  ? above
                                         : alignVertically(cell, old, before, now);
    }
}

// The collage around cell 0.
void repack(std::span<RepackedCell> cells, double gap) {
    // The middle cell keeps its centre and is not moved, but it must exist. Old edges tell the
    // side on which a cell belongs; the new sizes tell where it goes.
    const RepackedCell& middle = cells[0];
    for (size_t i = 1; i < cells.size(); ++i) {
        RepackedCell& cell = cells[i];
        const bool left = endsBefore(cell.old.right, middle.old.left);
        const bool right = endsBefore(middle.old.right, cell.old.left);
        if (!left && !right) {
            middle.x > cell.x ? cell.setLeft(middle.left()) : cell.setRight(middle.right());
            cell.y > middle.y ? cell.setTop(middle.bottom() + gap) : cell.setBottom(middle.top() - gap);
            continue;
        }
        left ? cell.setRight(middle.left() - gap) : cell.setLeft(middle.right() + gap);
        // cell.y is still the old middle here. Beyond the old top or bottom edge the cell sits at
        // a corner and must clear the middle cell by the gap; otherwise it stays level with the
        // nearer edge.
        if (cell.y > middle.old.bottom)
            cell.setTop(middle.bottom() + gap);
        else if (cell.y < middle.old.top)
            cell.setBottom(middle.top() - gap);
        else if (std::abs(middle.old.top - cell.old.top) < std::abs(middle.old.bottom - cell.old.bottom))
            cell.setTop(middle.top());
        else
            cell.setBottom(middle.bottom());
    }
}

// arrange has places for seven; an eighth cell would get none.
constexpr int32_t kMostPhotos = 7;

bool layOut(LayoutTask& task, std::span<_tagTCELL> cells) {
    return layOutCollage(task, cells, kMostPhotos, {arrange, openGaps});
}

}  // namespace

// Setting repack marks the layout as drawn by chance: it is reported as not to be mirrored,
// accepts kSetFitOut and can be refitted to another frame.
extern const LayoutKind kRandomLayout = {.id = "AFFBD501-0538-4050-A55B-BFB17E1B3C07",
                                         .version = "1.0.0.5",
                                         .name = u"KelvansRandom Layout",
                                         .description = u"Kelvans2 Layout",
                                         .fewestPhotos = 1,
                                         .mostPhotos = kMostPhotos,
                                         .recommended = 4,
                                         .layOut = layOut,
                                         .repack = repack};

}  // namespace ZP2
