#pragma once

// What an algorithm is. Each is a file that defines its LayoutKind, and a name in the list of registry.cpp; everything
// that others know about it stands there. Tests lay out photos with all in the list.

#include <span>
#include <vector>

#include "Kv4Prj/layout/cells/algorithm.h"
#include "foundation/geometry.h"

namespace ZP2 {

using ProjectEngine::tagDPOINT;
using ProjectEngine::tagDRECT;
using ProjectEngine::tagDSIZE;

// What callers have asked for.
struct LayoutTask {
    _tagTSize page, frame;
    std::vector<_tagTSize> photos;
    tagDSIZE gap{};
    bool fillsPage = false;   // see kSetFitOut
    bool keepsOrder = false;  // see kSetBasicLayout
};

// A cell that makes room for another frame. Its old edges tell its place in the arrangement.
struct RepackedCell {
    tagDRECT old;
    tagDSIZE size;  // the new one
    double x, y;    // its middle

    void setLeft(double edge) { x = edge + size.cx / 2; }
    void setRight(double edge) { x = edge - size.cx / 2; }
    void setTop(double edge) { y = edge + size.cy / 2; }
    void setBottom(double edge) { y = edge - size.cy / 2; }
    // Its edges at the new size.
    double left() const { return x - size.cx / 2; }
    double right() const { return x + size.cx / 2; }
    double top() const { return y - size.cy / 2; }
    double bottom() const { return y + size.cy / 2; }
};

// Whether a part ends where another begins, or before. Without a gap cells touch, and were rounded.
inline bool endsBefore(double end, double start) { return end < start + 0.001; }

struct LayoutKind {
    const char *id, *version;
    const char16_t *name, *description;
    int32_t fewestPhotos, mostPhotos;
    int32_t recommended;  // how many look best
    // Writes cell i for photo i; there is at least one photo, and a cell for each. False, and no cell is written, when
    // they cannot be laid out.
    bool (*layOut)(LayoutTask& task, std::span<_tagTCELL> cells);
    // Only for what is drawn by chance: packs the cells again, each in its place, because laying them out anew would
    // give another arrangement.
    void (*repack)(std::span<RepackedCell> cells, double gap) = nullptr;

    bool drawnByChance() const { return repack != nullptr; }
};

// Null for an identifier that no algorithm has.
const LayoutKind* findLayoutKind(const char16_t* id);

}  // namespace ZP2
