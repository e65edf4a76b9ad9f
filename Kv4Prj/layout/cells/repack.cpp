#include "Kv4Prj/layout/cells/repack.h"

#include <algorithm>
#include <cmath>

#include "Kv4Prj/layout/cells/collage.h"
#include "foundation/string_tools.h"

using ProjectEngine::tagDRECT;
using ProjectEngine::tagDSIZE;
using ZP2::CollageCell;

namespace {

// A cell before and after: its old edges decide where it goes.
struct Moved {
    CollageCell cell;
    tagDRECT old;
    tagDSIZE size;  // the new one

    void setLeft(double edge) { cell.x = edge + size.cx / 2; }
    void setRight(double edge) { cell.x = edge - size.cx / 2; }
    void setTop(double edge) { cell.y = edge + size.cy / 2; }
    void setBottom(double edge) { cell.y = edge - size.cy / 2; }
    // Its edges at the new size.
    double left() const { return cell.x - size.cx / 2; }
    double right() const { return cell.x + size.cx / 2; }
    double top() const { return cell.y - size.cy / 2; }
    double bottom() const { return cell.y + size.cy / 2; }
};
using Cells = std::vector<Moved>;

// Whether a part ends where another begins, or before. Without a gap cells touch, and were rounded.
bool endsBefore(double end, double start) { return end < start + 0.001; }

// The smallest box of the photo's shape around the old cell, and inside it what keeps that shape within the frame.
tagDSIZE newSizeOf(const CollageCell& cell, double gap, double allowance) {
    tagDSIZE box{};
    RT::GetFitOutSize(cell.w + gap, cell.h + gap, cell.ratio, 1, box.cx, box.cy);
    if (!(box.cx > 0)) return {};
    const tagDSIZE size = ZP2::CalNewSize(box, allowance, allowance, cell.ratio);
    return {size.cx - gap, size.cy - gap};
}

// The collage around cell 0.
void repackRandom(Cells& cells, double gap) {
    const Moved& middle = cells[0];
    for (size_t i = 1; i < cells.size(); ++i) {
        Moved& cell = cells[i];
        const bool left = endsBefore(cell.old.right, middle.old.left);
        const bool right = endsBefore(middle.old.right, cell.old.left);
        if (!left && !right) {
            middle.cell.x > cell.cell.x ? cell.setLeft(middle.left()) : cell.setRight(middle.right());
            cell.cell.y > middle.cell.y ? cell.setTop(middle.bottom() + gap) : cell.setBottom(middle.top() - gap);
            continue;
        }
        left ? cell.setRight(middle.left() - gap) : cell.setLeft(middle.right() + gap);
        if (cell.cell.y > middle.old.bottom)
            cell.setTop(middle.bottom() + gap);
        else if (cell.cell.y < middle.old.top)
            cell.setBottom(middle.top() - gap);
        else if (std::abs(middle.old.top - cell.old.top) < std::abs(middle.old.bottom - cell.old.bottom))
            cell.setTop(middle.top());
        else
            cell.setBottom(middle.bottom());
    }
}

void repackPair(const Moved& first, Moved& second, double gap) {
    if (endsBefore(second.old.right, first.old.left))
        second.setRight(first.left() - gap);
    else if (endsBefore(first.old.right, second.old.left))
        second.setLeft(first.right() + gap);
    else if (endsBefore(second.old.bottom, first.old.top))
        second.setBottom(first.top() - gap);
    else
        second.setTop(first.bottom() + gap);
}

void repackThree(Moved& first, Moved& second, Moved& third, double gap) {
    const bool above = endsBefore(second.old.bottom, std::min(first.old.top, third.old.top));
    if (above || endsBefore(std::max(first.old.bottom, third.old.bottom), second.old.top)) {
        first.cell.x > third.cell.x ? third.setRight(first.left() - gap) : third.setLeft(first.right() + gap);
        above ? second.setBottom(std::min(first.top(), third.top()) - gap)
              : second.setTop(std::max(first.bottom(), third.bottom()) + gap);
        return;
    }
    const bool reachesLowest = second.old.bottom > first.old.bottom && second.old.bottom > third.old.bottom;
    for (Moved* other : {&first, &third}) {
        if (endsBefore(other->old.right, second.old.left)) other->setRight(second.left() - gap);
        if (endsBefore(second.old.right, other->old.left)) other->setLeft(second.right() + gap);
        if (reachesLowest && endsBefore(other->old.bottom, second.old.top)) other->setBottom(second.top() - gap);
        if (!reachesLowest && endsBefore(second.old.bottom, other->old.top)) other->setTop(second.bottom() + gap);
    }
}

// Turned so that the arms are right, below, left and above, and back again afterwards.
void repackWindmill(Cells& cells, double gap) {
    Moved &right = cells[0], &bottom = cells[1], &left = cells[2], &top = cells[3];
    const bool tieX = right.cell.x == left.cell.x, tieY = bottom.cell.y == top.cell.y;
    const bool mirrorX = !tieX && !tieY && right.cell.x < left.cell.x;
    const bool mirrorY = !tieX && !tieY && bottom.cell.y < top.cell.y;
    // The inner lines of the arms, which stay.
    const bool rightIsRight = right.cell.x > left.cell.x, bottomIsBelow = bottom.cell.y > top.cell.y;
    const double rightLine = (rightIsRight ? right : left).old.left - gap / 2;
    const double leftLine = (rightIsRight ? left : right).old.right + gap / 2;
    const double topLine = (bottomIsBelow ? top : bottom).old.bottom + gap / 2;
    const double bottomLine = (bottomIsBelow ? bottom : top).old.top - gap / 2;
    const auto turn = [&] {
        for (Moved& cell : cells) {
            if (mirrorX) cell.cell.x = rightLine + leftLine - cell.cell.x;
            if (mirrorY) cell.cell.y = topLine + bottomLine - cell.cell.y;
        }
    };

    turn();
    size_t last = cells.size() - 1;
    const auto extension = [&]() -> Moved* { return last > 3 ? &cells[last--] : nullptr; };
    right.setLeft(rightLine + gap / 2);
    right.setTop(topLine + gap / 2);
    if (Moved* cell = extension()) {
        cell->setLeft(rightLine + gap / 2);
        cell->setTop(right.bottom() + gap);
    }
    bottom.setRight(rightLine - gap / 2);
    bottom.setTop(bottomLine + gap / 2);
    if (Moved* cell = extension()) {
        cell->setRight(bottom.left() - gap);
        cell->setTop(bottomLine + gap / 2);
    }
    left.setRight(leftLine - gap / 2);
    left.setBottom(bottomLine - gap / 2);
    if (Moved* cell = extension()) {
        cell->setRight(leftLine - gap / 2);
        cell->setBottom(left.top() - gap);
    }
    top.setLeft(leftLine + gap / 2);
    top.setBottom(topLine - gap / 2);
    if (Moved* cell = extension()) {
        cell->setLeft(top.right() + gap);
        cell->setBottom(topLine - gap / 2);
    }
    turn();
}

}  // namespace

bool s_AdJustKelvanRandLayoutForFrChange(std::vector<tagDRECT>& rects, std::vector<double>&,
                                         const std::vector<tagDSIZE>& photos, __tag_size area, tagDSIZE,
                                         tagDSIZE newFrame, tagDSIZE gap, const CQuvStringW& layoutId) {
    if (photos.empty() || rects.size() < photos.size()) return false;
    const double space = std::min(area.cx * gap.cx, area.cy * gap.cy);
    const double allowance = space + std::min(area.cx, area.cy) * std::min(newFrame.cx, newFrame.cy);
    Cells cells;
    for (size_t i = 0; i < photos.size(); ++i) {
        const tagDRECT& rect = rects[i];
        const CollageCell cell = {.ratio = photos[i].cy > 0 ? photos[i].cx / photos[i].cy : 0,
                                  .x = (rect.left + rect.right) / 2,
                                  .y = (rect.top + rect.bottom) / 2,
                                  .w = rect.right - rect.left,
                                  .h = rect.bottom - rect.top};
        cells.push_back({cell, rect, newSizeOf(cell, space, allowance)});
    }

    if (CKV4StrTool::EqualI(layoutId, kRandomLayoutId))
        repackRandom(cells, space);
    else if (cells.size() == 2)
        repackPair(cells[0], cells[1], space);
    else if (cells.size() == 3)
        repackThree(cells[0], cells[1], cells[2], space);
    else if (cells.size() > 3)
        repackWindmill(cells, space);
    for (size_t i = 0; i < cells.size(); ++i)
        rects[i] = {cells[i].left(), cells[i].top(), cells[i].right(), cells[i].bottom()};
    return true;
}
