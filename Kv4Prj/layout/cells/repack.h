#pragma once

#include <vector>

#include "foundation/geometry.h"
#include "foundation/quv_string.h"

// Makes room for another frame in the cells of a layout that is drawn by chance: each keeps its place, and all are
// packed again. Rectangle i belongs to photo i. Frame and gap are shares of the area. False, and nothing changes, for
// any other layout, without photos, or with too few rectangles.
bool s_AdJustKelvanRandLayoutForFrChange(std::vector<ProjectEngine::tagDRECT>& rects, std::vector<double>& degrees,
                                         const std::vector<ProjectEngine::tagDSIZE>& photos, __tag_size area,
                                         ProjectEngine::tagDSIZE oldFrame, ProjectEngine::tagDSIZE newFrame,
                                         ProjectEngine::tagDSIZE gap, const CQuvStringW& layoutId);
