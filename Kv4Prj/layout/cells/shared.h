#pragma once

// What the algorithms have in common.

#include <algorithm>
#include <functional>
#include <limits>

#include "Kv4Prj/layout/cells/layout_kind.h"

namespace ZP2 {

inline tagDSIZE sizeOf(const _tagTSize& record) { return {record.width, record.height}; }

// No cell is smaller than that on either side.
inline constexpr double kSmallestSide = 5;

// The smallest rectangle around them.
template <class Cells, class Measure>
tagDRECT boundsOf(const Cells& cells, Measure measure) {
    constexpr double kFar = std::numeric_limits<double>::infinity();
    tagDRECT bounds{kFar, kFar, -kFar, -kFar};
    for (const auto& cell : cells) {
        const tagDRECT rect = std::invoke(measure, cell);
        bounds = {std::min(bounds.left, rect.left), std::min(bounds.top, rect.top), std::max(bounds.right, rect.right),
                  std::max(bounds.bottom, rect.bottom)};
    }
    return bounds;
}

inline tagDRECT rectOf(const _tagTCELL& cell) { return {cell.left, cell.top, cell.right, cell.bottom}; }

// Whether its cells may be mirrored across, and whether down. No layout mirrors them by itself.
bool _CanFlipLayout(const LayoutKind& layout, bool& across, bool& down);
// Fewer than three cells stay.
void _FlipCells(std::span<_tagTCELL> cells, const tagDSIZE& page, bool across, bool down);

}  // namespace ZP2
