#pragma once

// Frames of the cells. A change of frame replaces each cell by a copy of the frame, which takes over the cell's photo,
// rights and place.

#include <functional>
#include <vector>

#include "Kv4Prj/helpers/helpers.h"
#include "Kv4Prj/objects/objects.h"

// With the decoration that is a cell's first child. In pixels of its page, which must hang in no object.
struct CellPlace {
    ProjectEngine::tagDRECT rect{};
    double degrees = 0;
};
CellPlace s_GetFrameObjDrect(ProjectEngine::IObject& cell);

struct NewCell {
    CKVAutoPtr<IKvPrjObjBase> cell;
    CellPlace place;
    bool showsItsPhoto;
};

// Puts a new cell in place of each old one. The new cells take over the photos, but do not lie in their places yet:
// that is what placeCells is for. Empty without cells, and when one could not be made; the page is of no use then.
using MakeCell = std::function<ProjectEngine::IObject*(IKvPrjObjBase& old)>;
std::vector<NewCell> replaceCells(ProjectEngine::IPage& page, bool visibleOnly, const MakeCell& make);
inline MakeCell copiesOf(ProjectEngine::IObject* frame) {
    return [frame](IKvPrjObjBase&) { return PH::CopyObj(frame); };
}
void placeCells(const std::vector<NewCell>& cells, double zoom);

// The design sizes of both lists.
std::vector<__tag_size> allDesignSizes(ProjectEngine::IPage* page);
// Makes each of them a design size of the page, which is left at the last one.
void s_SetFrObjsTransInAllPaperInfo(ProjectEngine::IPage& page, const std::vector<__tag_size>& sizes);

// Gives the cells of a new page the frame of the present one's cells, or else the one of that id. Theme pages keep
// their own frames.
void s_ApplyFrame(ProjectEngine::IPage* page, ProjectEngine::IPage* present, const CQuvStringW& frameId, double zoom);
