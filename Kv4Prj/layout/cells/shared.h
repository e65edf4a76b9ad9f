#pragma once

// What the algorithms have in common.

#include <algorithm>
#include <functional>
#include <limits>
#include <span>
#include <vector>

#include "Kv4Prj/layout/cells/algorithm.h"
#include "Kv4Prj/layout/manager.h"

namespace ZP2 {

using ProjectEngine::tagDPOINT;
using ProjectEngine::tagDRECT;
using ProjectEngine::tagDSIZE;

// What callers set.
class Parameters : public KvObject<IBaseLayout> {
public:
    void SetParamPageSize(_tagTSize page) override { m_page = page; }
    void SetParamVecPicSize(const _tagTSize* photos, int32_t count) override {
        m_photos.clear();
        if (photos && count > 0) m_photos.assign(photos, photos + count);
    }
    void SetParamCellSpace(double horizontal, double vertical) override { m_gap = {horizontal, vertical}; }

protected:
    _tagTSize m_page, m_frame;
    std::vector<_tagTSize> m_photos;
    tagDSIZE m_gap{};
};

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

// Scales the whole arrangement until it fills the page less the gap in one direction, and centres it. An arrangement
// without extent stays.
void fitOutAndCentre(std::span<_tagTCELL> cells, const tagDSIZE& page, const tagDSIZE& gap);

// Whether its cells may be mirrored across, and whether down. No layout mirrors them by itself.
bool _CanFlipLayout(IBaseLayout& layout, bool& across, bool& down);
// Fewer than three cells stay.
void _FlipCells(std::span<_tagTCELL> cells, const tagDSIZE& page, bool across, bool down);

IBaseLayout* newGridLayout();
IBaseLayout* newRandomLayout();
IBaseLayout* newWindmillLayout();

}  // namespace ZP2
