#pragma once

#include "imaging/vector/math.h"

// Whether a point lies in a shape or on its strokes: sums what a ray to the left crosses.
class GPointInShape {
public:
    void BeginShape(_GPOINT point, uint32_t rule);
    // A line from top to bottom, of the filled shape or of a stroke.
    void AddLine(bool isStroke, _GPOINT top, _GPOINT bottom, int winding);
    bool EndShape() const;

private:
    _GPOINT m_point = {};
    uint32_t m_rule = 1;
    int32_t m_fill = 0, m_stroke = 0;
};
