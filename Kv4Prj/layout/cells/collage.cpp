/*
 * Turns photo sizes into a freely arranged group of cells on a page. `layOutCollage` checks the
 * sizes, lets the given steps arrange cells by shape alone, and has `place` scale, space, mirror
 * and shift them; `write` then converts them to page units. Until then everything is measured with
 * the page's shorter side as 1. The `Collage` carries the cells and the random source through all
 * steps, so the order of draws decides what a seed yields.
 */
#include "Kv4Prj/layout/cells/collage.h"

namespace ZP2 {

namespace {

// Ratios are told in single precision, like the page: so they come out the same everywhere.
double ratioOf(const _tagTSize& size) { return static_cast<float>(size.width) / static_cast<float>(size.height); }
// A page of 1000 x 800 becomes 1.25 x 1, and one of 800 x 1000 becomes 1 x 1.25.
tagDSIZE unitPage(const LayoutTask& task) {
    const double ratio = ratioOf(task.page);
    return ratio > 1 ? tagDSIZE{ratio, 1} : tagDSIZE{1, 1 / ratio};
}

// Only the first `count` cells: the rest lie without size at the origin and would stretch the
// bounds.
tagDRECT boundsOfCells(const Collage& collage) {
    return boundsOf(std::span(collage.cells).first(collage.count), &CollageCell::rect);
}

tagDPOINT toMiddle(const tagDRECT& bounds, const tagDSIZE& page) {
    return {page.cx / 2 - (bounds.left + bounds.right) / 2, page.cy / 2 - (bounds.top + bounds.bottom) / 2};
}
tagDPOINT toCorner(Collage& collage, const tagDSIZE& page) {
    const tagDRECT bounds = boundsOfCells(collage);
    const double margin = 0.05 * std::min(page.cx, page.cy);
    const bool below = collage.draw() > 0.5;
    // The second draw is compared with the first, so all four corners remain possible.
    const bool right = (collage.draw() > 0.5) == below;
    return {right ? page.cx - margin - bounds.right : margin - bounds.left,
            below ? page.cy - margin - bounds.bottom : margin - bounds.top};
}

// Onto the page: scaled, mirrored by chance, with gaps.
void place(Collage& collage, const LayoutTask& task, const CollageSteps& steps) {
    const tagDSIZE page = unitPage(task);
    const tagDRECT before = boundsOfCells(collage);
    // Both extents are divisors, so `arrange` must leave an arrangement with width and height.
    double scale = std::min(page.cx / (before.right - before.left), page.cy / (before.bottom - before.top));
    // From 0.53 to 0.73 of the full size for one photo, and 0.74 to 0.94 for eight.
    if (!task.fillsPage) scale *= 0.5 + 0.03 * collage.count + 0.2 * collage.draw();
    const bool mirrorX = collage.draw() > 0.5, mirrorY = collage.draw() > 0.5;
    for (CollageCell& cell : collage.cells)
        for (double CollageCell::*side : {&CollageCell::x, &CollageCell::y, &CollageCell::w, &CollageCell::h})
            cell.*side *= scale;
    // The windmill's middle has to grow with the cells, or `openGaps` would see two different
    // scales.
    collage.middleX *= scale;
    collage.middleY *= scale;

    const double gap = std::min(task.gap.cx * page.cx, task.gap.cy * page.cy);
    // Crosswise: layouts that were saved with a frame rely on it.
    steps.openGaps(collage, {gap, gap + task.frame.height, gap + task.frame.width});
    for (CollageCell& cell : collage.cells) {
        if (mirrorX) cell.x = -cell.x;
        if (mirrorY) cell.y = -cell.y;
    }
    // The bounds are taken only now, since gaps and mirroring have both changed them.
    const tagDPOINT shift = task.fillsPage ? toMiddle(boundsOfCells(collage), page) : toCorner(collage, page);
    for (CollageCell& cell : collage.cells) {
        cell.x += shift.x;
        cell.y += shift.y;
    }
}

// Scales the whole arrangement until it fills the page less the gap in one direction, and centres it. An arrangement
// without extent stays.
void fitOutAndCentre(std::span<_tagTCELL> cells, const tagDSIZE& page, const tagDSIZE& gap) {
    const tagDRECT bounds = boundsOf(cells, rectOf);
    const double width = bounds.right - bounds.left, height = bounds.bottom - bounds.top;
    double fitWidth = 0, fitHeight = 0;
    RT::GetFitInSize(page.cx * (1 - gap.cx), page.cy * (1 - gap.cy), width, height, fitWidth, fitHeight);
    // Written as a negation so that it also stops at a NaN.
    if (!(fitWidth > 0)) return;
    const double zoom = fitWidth / width;
    for (_tagTCELL& cell : cells) {
        tagDRECT rect = rectOf(cell);
        RT::ZoomRect(rect, zoom);
        RT::OffsetRect(rect, page.cx / 2 - (bounds.left + bounds.right) / 2 * zoom,
                       page.cy / 2 - (bounds.top + bounds.bottom) / 2 * zoom);
        cell.left = rect.left, cell.top = rect.top, cell.right = rect.right, cell.bottom = rect.bottom;
    }
}

void write(const Collage& collage, const LayoutTask& task, std::span<_tagTCELL> cells) {
    const auto unit = std::min(static_cast<float>(task.page.width), static_cast<float>(task.page.height));
    for (int32_t i = 0; i < collage.count; ++i) {
        const CollageCell& cell = collage.cells[i];
        const double left = (cell.x - cell.w / 2) * unit, top = (cell.y - cell.h / 2) * unit;
        cells[i].left = static_cast<float>(left);
        cells[i].top = static_cast<float>(top);
        // Giving up the gap can leave a side at zero or below; the minimum keeps right beyond
        // left.
        cells[i].right = static_cast<float>(left + std::max(cell.w * unit, kSmallestSide));
        cells[i].bottom = static_cast<float>(top + std::max(cell.h * unit, kSmallestSide));
        cells[i].number = collage.count - 1 - i;
    }
    // Very long photos draw back so far for their gaps that they push others off the page.
    constexpr double kTolerance = 0.01;
    const tagDRECT bounds = boundsOf(cells, rectOf);
    if (std::min(bounds.left, bounds.top) < -kTolerance || bounds.right > task.page.width + kTolerance ||
        bounds.bottom > task.page.height + kTolerance)
        fitOutAndCentre(cells, sizeOf(task.page), task.gap);
}

}  // namespace

// With 10 off each way and a ratio of 1.5, a cell of 200 x 100 becomes 145 x 100, its inside 135 x
// 90. One of 120 x 100 is too narrow for that and becomes 120 x 83.3.
tagDSIZE CalNewSize(const tagDSIZE& cell, double x, double y, double ratio) {
    const double width = x + (cell.cy - y) * ratio;
    return width > cell.cx ? tagDSIZE{cell.cx, y + (cell.cx - x) / ratio} : tagDSIZE{width, cell.cy};
}

bool layOutCollage(const LayoutTask& task, std::span<_tagTCELL> cells, int32_t mostPhotos, const CollageSteps& steps) {
    const auto hasSides = [](const _tagTSize& size) {
        return static_cast<float>(size.width) > 0 && static_cast<float>(size.height) > 0;
    };
    // Checked in single precision, as `ratioOf` divides: a side that rounds to zero is refused
    // too, before any cell is touched.
    if (!hasSides(task.page) || !std::ranges::all_of(task.photos, hasSides)) return false;
    Collage collage;
    collage.count = std::min(static_cast<int32_t>(task.photos.size()), mostPhotos);
    for (int32_t i = 0; i < collage.count; ++i) collage.cells[i].ratio = ratioOf(task.photos[i]);
    steps.arrange(collage);
    place(collage, task, steps);
    std::fill_n(cells.begin(), task.photos.size(), _tagTCELL());
    // Cells beyond `count` stay empty and are kept out, so that they do not count in the bounds.
    write(collage, task, cells.first(collage.count));
    return true;
}

}  // namespace ZP2
