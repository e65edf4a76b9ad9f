#pragma once

// Rectangles and sizes in doubles, as the nodes need them.

#include "foundation/geometry.h"

namespace ProjectEngine {

// Null counts as empty.
inline bool ZelIsDRectEmpty(const tagDRECT* rect) { return RT::IsRectEmpty(rect); }
// An empty rectangle adds nothing. False when both are empty; out then stays.
inline bool ZelUnionDRect(tagDRECT* out, const tagDRECT* a, const tagDRECT* b) { return RT::UnionRect(out, a, b); }
bool ZelOffsetDRect(tagDRECT* rect, double dx, double dy);

// The scale at which a size fits inside a box; 0 when any side is next to nothing.
double CalcFitInRatio(double boxWidth, double boxHeight, double width, double height);
// The size at that scale, cut to whole pixels but at least 1 x 1; 0 x 0 where the scale is 0.
void CalcFitInL(const tagDSIZE& box, const tagDSIZE& size, __tag_size& out, double* ratio = nullptr);
void CalcFitInL(const __tag_size& box, const __tag_size& size, __tag_size& out, double* ratio = nullptr);

}  // namespace ProjectEngine
