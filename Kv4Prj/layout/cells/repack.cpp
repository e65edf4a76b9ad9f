/*
 * Refits a layout that was drawn by chance to a new frame. Each old rectangle first gets a new
 * size from its photo's shape, then the layout's own repack places them all, and the results
 * replace the rectangles that belong to photos; further ones stay as they are.
 */
#include "Kv4Prj/layout/cells/repack.h"

#include <algorithm>

#include "Kv4Prj/layout/cells/collage.h"

using ProjectEngine::tagDRECT;
using ProjectEngine::tagDSIZE;

namespace {

// The smallest box of the photo's shape around the old cell, and inside it what keeps that shape within the frame.
tagDSIZE newSizeOf(const tagDRECT& old, double ratio, double gap, double allowance) {
    tagDSIZE box{};
    // The gap goes on here because allowance includes it, and comes off again at the end.
    RT::GetFitOutSize(old.right - old.left + gap, old.bottom - old.top + gap, ratio, 1, box.cx, box.cy);
    // Without a usable box the size is empty, and the cell shrinks to a point.
    if (!(box.cx > 0)) return {};
    const tagDSIZE size = ZP2::CalNewSize(box, allowance, allowance, ratio);
    return {size.cx - gap, size.cy - gap};
}

}  // namespace

bool s_AdJustKelvanRandLayoutForFrChange(std::vector<tagDRECT>& rects, std::vector<double>&,
                                         const std::vector<tagDSIZE>& photos, __tag_size area, tagDSIZE,
                                         tagDSIZE newFrame, tagDSIZE gap, const CQuvStringW& layoutId) {
    const ZP2::LayoutKind* kind = ZP2::findLayoutKind(layoutId);
    if (!kind || !kind->drawnByChance() || photos.empty() || rects.size() < photos.size()) return false;
    const double space = std::min(area.cx * gap.cx, area.cy * gap.cy);
    // An area of 1000 by 800 with gaps of 0.02 and frames of 0.05 gives 16 + 800 * 0.05 = 56.
    const double allowance = space + std::min(area.cx, area.cy) * std::min(newFrame.cx, newFrame.cy);
    std::vector<ZP2::RepackedCell> cells;
    for (size_t i = 0; i < photos.size(); ++i) {
        const tagDRECT& rect = rects[i];
        const double ratio = photos[i].cy > 0 ? photos[i].cx / photos[i].cy : 0;
        cells.push_back({rect, newSizeOf(rect, ratio, space, allowance), (rect.left + rect.right) / 2,
                         (rect.top + rect.bottom) / 2});
    }
    kind->repack(cells, space);
    for (size_t i = 0; i < cells.size(); ++i)
        rects[i] = {cells[i].left(), cells[i].top(), cells[i].right(), cells[i].bottom()};
    return true;
}
