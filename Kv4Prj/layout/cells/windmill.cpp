// The windmill: four arms around an empty square, and on each arm perhaps one more cell further out.

#include <cmath>

#include "Kv4Prj/layout/cells/collage.h"

namespace ZP2 {

namespace {

// The values are places in collage.cells, clockwise with y growing downwards. extend relies on
// kTop being the last of them, and openGaps uses them as indices into its four lists.
enum Arm { kRight = 0, kBottom = 1, kLeft = 2, kTop = 3 };

// The empty square runs from -1 to 1. A draw of 0.5 gives 2.9, which is 0.9 more than its side, so
// an arm reaches past the corner where the next one begins.
double drawSide(Collage& collage) { return collage.draw() + 2.4; }

// The next cell from the end extends the arm, if it is no arm itself.
template <class Place>
void extend(Collage& collage, int32_t& last, const CollageCell& arm, double CollageCell::*along, Place place) {
    // The four calls in arrange share last, so each arm takes a cell of its own. With six photos
    // the right arm gets cell 5 and the bottom arm cell 4; then last is 3, an arm, and the other
    // two get nothing.
    if (last <= kTop) return;
    CollageCell& cell = collage.cells[last--];
    const double side = (collage.draw() * 0.2 + 0.52) * arm.*along;
    along == &CollageCell::w ? cell.lieWide(side) : cell.standTall(side);
    // Doubling both sides keeps the shape and gives four times the area. Beside an arm of 2 by 3
    // the limit is 1.5, so a cell of 1 by 1.2 becomes 2 by 2.4.
    if (cell.w * cell.h < 0.25 * arm.w * arm.h) {
        cell.w *= 2;
        cell.h *= 2;
    }
    // Placing comes last because the middle depends on the final size.
    place(cell);
}

// Moves a cell along another one, so that the two overlap by part of the smaller.
void stagger(Collage& collage, double& position, double size, double otherPosition, double otherSize) {
    // At first the smaller cell lies wholly within the larger one's extent, with one edge in
    // common. The move to lower numbers then takes a share of the smaller size off the overlap.
    // For size 2 beside 3 at 0 and a draw of 0.5, position becomes -0.5 and then -1.5, which
    // leaves an overlap of 1.
    const double toEdge = (otherSize - size) / 2;
    position = size < otherSize ? otherPosition - toEdge : otherPosition + toEdge;
    position -= (collage.draw() * 0.8 + 0.1) * std::min(size, otherSize);
}

// Starts from the right and bottom arms as arrange has placed them. Either the first cell is
// resized to stand on the line y = 1 above the second, or it stays right of x = 1 and slides along
// that line.
void arrangePair(Collage& collage) {
    CollageCell &first = collage.cells[0], &second = collage.cells[1];
    if (collage.draw() > 0.5) {
        first.standTall(drawSide(collage));
        first.y = 1 - first.h / 2;
        stagger(collage, first.x, first.w, second.x, second.w);
    } else {
        stagger(collage, first.y, first.h, second.y, second.h);
    }
}

// One of three cells closes the gap that a fourth would leave.
void arrangeThree(Collage& collage) {
    CollageCell &right = collage.cells[kRight], &bottom = collage.cells[kBottom], &left = collage.cells[kLeft];
    if (collage.draw() > 0.5) {
        // The right arm becomes a cell that starts at x = -1, against the left arm and above the
        // bottom one. Sliding it upwards opens the middle.
        right.lieWide(drawSide(collage));
        right.x = right.w / 2 - 1;
        stagger(collage, right.y, right.h, left.y, left.h);
        // Half the height of the opening, since openGaps draws its lines at middleY and -middleY.
        // Edges at 1 and 0.4 give 0.3, so the lines are again 0.6 apart.
        collage.middleY = (bottom.rect().top - right.rect().bottom) / 2;
    } else {
        stagger(collage, left.x, left.w, bottom.x, bottom.w);
        collage.middleX = (right.rect().left - left.rect().right) / 2;
    }
}

// Each arm begins at one corner of the empty square and runs past the next. Its extra cell is
// placed from the arm's size and middle, so the arm has to be finished first. Two or three photos
// start from these places too and are then rearranged.
void arrange(Collage& collage) {
    auto& cells = collage.cells;
    int32_t last = collage.count - 1;

    CollageCell& right = cells[kRight];
    right.standTall(drawSide(collage));
    right.x = 1 + right.w / 2;
    right.y = right.h / 2 - 1;
    extend(collage, last, right, &CollageCell::w, [&](CollageCell& cell) {
        cell.x = 1 + cell.w / 2;
        cell.y = right.y + (right.h + cell.h) / 2;
    });
    if (collage.count == 1) return;

    CollageCell& bottom = cells[kBottom];
    bottom.lieWide(drawSide(collage));
    bottom.x = 1 - bottom.w / 2;
    bottom.y = 1 + bottom.h / 2;
    extend(collage, last, bottom, &CollageCell::h, [&](CollageCell& cell) {
        cell.x = bottom.x - (bottom.w + cell.w) / 2;
        cell.y = 1 + cell.h / 2;
    });
    if (collage.count == 2) return arrangePair(collage);

    CollageCell& left = cells[kLeft];
    left.standTall(drawSide(collage));
    left.x = -1 - left.w / 2;
    left.y = 1 - left.h / 2;
    extend(collage, last, left, &CollageCell::w, [&](CollageCell& cell) {
        cell.x = -1 - cell.w / 2;
        cell.y = left.y - (left.h + cell.h) / 2;
    });
    if (collage.count == 3) return arrangeThree(collage);

    CollageCell& top = cells[kTop];
    top.lieWide(drawSide(collage));
    top.x = top.w / 2 - 1;
    top.y = -1 - top.h / 2;
    extend(collage, last, top, &CollageCell::h, [&](CollageCell& cell) {
        cell.x = top.x + (top.w + cell.w) / 2;
        cell.y = -1 - cell.h / 2;
    });
}

// The facing edges draw back by half the gap each.
void openPair(Collage& collage, const Allowance& allowance) {
    CollageCell &first = collage.cells[0], &second = collage.cells[1];
    // Taken before the cells shrink, because the gap is centred on these old edges.
    const tagDRECT a = first.rect(), b = second.rect();
    // Staggering gave the first cell of a stacked pair the lower x, while side by side it lies
    // right of x = 1 and the second left of it. So x alone tells the two cases apart.
    const bool sideBySide = first.x > second.x;
    for (CollageCell* cell : {&first, &second}) collage.shrink(*cell, allowance);
    if (sideBySide) {
        first.x = a.left + allowance.gap / 2 + first.w / 2;
        second.x = b.right - allowance.gap / 2 - second.w / 2;
    } else {
        first.y = a.bottom - allowance.gap / 2 - first.h / 2;
        second.y = b.top + allowance.gap / 2 + second.h / 2;
    }
}

// A direction: along x or y, towards lower (-1) or higher numbers (1).
struct Way {
    // Pointers to members let lineUp serve rows and columns alike.
    double CollageCell::*middle, CollageCell::*size;
    int sign;
};

// The first two cells of an arm follow each other along it. Others stay beside it.
void lineUp(std::vector<CollageCell*> cells, const Way& way, double start, double gap) {
    // Multiplied by the sign, the comparison puts the cell nearer to the start first in both
    // directions.
    if (cells.size() == 2 && way.sign * cells[0]->*way.middle > way.sign * cells[1]->*way.middle)
        std::swap(cells[0], cells[1]);
    if (cells.size() > 2) cells.resize(2);
    // The edge where the next cell begins. From start 1 with sign -1, gap 0.2 and a first cell of
    // size 3, it is 0.9, the middle is -0.6, and the second cell begins at -2.3, a gap beyond
    // -2.1.
    double next = start + way.sign * gap / 2;
    for (CollageCell* cell : cells) {
        cell->*way.middle = next + way.sign * cell->*way.size / 2;
        next += way.sign * (cell->*way.size + gap);
    }
}

void openGaps(Collage& collage, const Allowance& allowance) {
    if (collage.count == 2) return openPair(collage, allowance);
    const double gap = allowance.gap, x = collage.middleX, y = collage.middleY;
    std::array<std::vector<CollageCell*>, 4> arms;
    for (int32_t i = 0; i < collage.count; ++i) {
        CollageCell& cell = collage.cells[i];
        // The place decides, not the index, since arrangeThree may have put cell 0 on top. Each
        // corner region belongs to one arm: top right to the top arm, bottom right to the right
        // one, bottom left to the bottom one.
        const Arm arm = cell.x > -x && cell.y < -y  ? kTop
                        : cell.x > x && cell.y > -y ? kRight
                        : cell.x < x && cell.y > y  ? kBottom
                                                    : kLeft;
        arms[arm].push_back(&cell);
        collage.shrink(cell, allowance);
        if (arm == kTop) cell.y = -y - gap / 2 - cell.h / 2;
        if (arm == kRight) cell.x = x + gap / 2 + cell.w / 2;
        if (arm == kBottom) cell.y = y + gap / 2 + cell.h / 2;
        if (arm == kLeft) cell.x = -x - gap / 2 - cell.w / 2;
    }
    lineUp(arms[kTop], {&CollageCell::x, &CollageCell::w, 1}, -x, gap);
    lineUp(arms[kRight], {&CollageCell::y, &CollageCell::h, 1}, -y, gap);
    lineUp(arms[kBottom], {&CollageCell::x, &CollageCell::w, -1}, x, gap);
    lineUp(arms[kLeft], {&CollageCell::y, &CollageCell::h, -1}, y, gap);
}

// The first cell stays and the second moves on one axis. The old edges tell its side, and the last
// branch takes whatever the three tests leave.
void repackPair(const RepackedCell& first, RepackedCell& second, double gap) {
    if (endsBefore(second.old.right, first.old.left))
        second.setRight(first.left() - gap);
    else if (endsBefore(first.old.right, second.old.left))
        second.setLeft(first.right() + gap);
    else if (endsBefore(second.old.bottom, first.old.top))
        second.setBottom(first.top() - gap);
    else
        second.setTop(first.bottom() + gap);
}

void repackThree(RepackedCell& first, RepackedCell& second, RepackedCell& third, double gap) {
    // A second cell that lay wholly above or below both others has to clear the one that reaches
    // nearer to it: with bottoms at 5 and 7 and a gap of 1, its top goes to 8.
    const bool above = endsBefore(second.old.bottom, std::min(first.old.top, third.old.top));
    if (above || endsBefore(std::max(first.old.bottom, third.old.bottom), second.old.top)) {
        first.x > third.x ? third.setRight(first.left() - gap) : third.setLeft(first.right() + gap);
        above ? second.setBottom(std::min(first.top(), third.top()) - gap)
              : second.setTop(std::max(first.bottom(), third.bottom()) + gap);
        return;
    }
    const bool reachesLowest = second.old.bottom > first.old.bottom && second.old.bottom > third.old.bottom;
    // Here the second cell stays, and each of the others moves only where its old edges were clear
    // of it.
    for (RepackedCell* other : {&first, &third}) {
        if (endsBefore(other->old.right, second.old.left)) other->setRight(second.left() - gap);
        if (endsBefore(second.old.right, other->old.left)) other->setLeft(second.right() + gap);
        if (reachesLowest && endsBefore(other->old.bottom, second.old.top)) other->setBottom(second.top() - gap);
        if (!reachesLowest && endsBefore(second.old.bottom, other->old.top)) other->setTop(second.bottom() + gap);
    }
}

// Turned so that the arms are right, below, left and above, and back again afterwards.
void repackArms(std::span<RepackedCell> cells, double gap) {
    RepackedCell &right = cells[0], &bottom = cells[1], &left = cells[2], &top = cells[3];
    const bool tieX = right.x == left.x, tieY = bottom.y == top.y;
    const bool mirrorX = !tieX && !tieY && right.x < left.x;
    const bool mirrorY = !tieX && !tieY && bottom.y < top.y;
    // The inner lines of the arms, which stay.
    const bool rightIsRight = right.x > left.x, bottomIsBelow = bottom.y > top.y;
    // The lines lie half a gap inside the old inner edges. Mirroring swaps them and leaves their
    // values: with lines at 2 and 6, a cell at 7 goes to 1. They are taken before the turn,
    // because the old edges are not mirrored.
    const double rightLine = (rightIsRight ? right : left).old.left - gap / 2;
    const double leftLine = (rightIsRight ? left : right).old.right + gap / 2;
    const double topLine = (bottomIsBelow ? top : bottom).old.bottom + gap / 2;
    const double bottomLine = (bottomIsBelow ? bottom : top).old.top - gap / 2;
    const auto turn = [&] {
        for (RepackedCell& cell : cells) {
            if (mirrorX) cell.x = rightLine + leftLine - cell.x;
            if (mirrorY) cell.y = topLine + bottomLine - cell.y;
        }
    };

    turn();
    size_t last = cells.size() - 1;
    // Extra cells come from the end, in the same order of arms as in arrange, so that each returns
    // to its own arm.
    const auto extension = [&]() -> RepackedCell* { return last > 3 ? &cells[last--] : nullptr; };
    right.setLeft(rightLine + gap / 2);
    right.setTop(topLine + gap / 2);
    if (RepackedCell* cell = extension()) {
        cell->setLeft(rightLine + gap / 2);
        cell->setTop(right.bottom() + gap);
    }
    bottom.setRight(rightLine - gap / 2);
    bottom.setTop(bottomLine + gap / 2);
    if (RepackedCell* cell = extension()) {
        cell->setRight(bottom.left() - gap);
        cell->setTop(bottomLine + gap / 2);
    }
    left.setRight(leftLine - gap / 2);
    left.setBottom(bottomLine - gap / 2);
    if (RepackedCell* cell = extension()) {
        cell->setRight(leftLine - gap / 2);
        cell->setBottom(left.top() - gap);
    }
    top.setLeft(leftLine + gap / 2);
    top.setBottom(topLine - gap / 2);
    if (RepackedCell* cell = extension()) {
        cell->setLeft(top.right() + gap);
        cell->setBottom(topLine - gap / 2);
    }
    // Mirroring twice restores the first position: 1 goes back to 2 + 6 - 1 = 7.
    turn();
}

void repack(std::span<RepackedCell> cells, double gap) {
    if (cells.size() == 2) repackPair(cells[0], cells[1], gap);
    if (cells.size() == 3) repackThree(cells[0], cells[1], cells[2], gap);
    if (cells.size() > 3) repackArms(cells, gap);
}

// Four arms with one extra cell each; arrange has no place for a ninth.
constexpr int32_t kMostPhotos = 8;

bool layOut(LayoutTask& task, std::span<_tagTCELL> cells) {
    return layOutCollage(task, cells, kMostPhotos, {arrange, openGaps});
}

}  // namespace

// The id is repeated as kWindmillLayoutId in manager.h, so the two have to change together.
extern const LayoutKind kWindmillLayout = {.id = "A6BBC1FE-8B6F-41f9-8B60-CCF7ABAED711",
                                           .version = "1.0.0.3",
                                           .name = u"kelvansWindmill Layout",
                                           .description = u"kelvansWindmill Layout",
                                           .fewestPhotos = 1,
                                           .mostPhotos = kMostPhotos,
                                           .recommended = 5,
                                           .layOut = layOut,
                                           .repack = repack};

}  // namespace ZP2
