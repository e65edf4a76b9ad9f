/*
 * Answers hit tests: BeginShape clears two winding sums, AddLine updates them and EndShape reads
 * them.
 */
#include "imaging/vector/point_in_shape.h"

void GPointInShape::BeginShape(_GPOINT point, uint32_t rule) {
    m_point = point;
    m_rule = rule;
    m_fill = m_stroke = 0;
}

void GPointInShape::AddLine(bool isStroke, _GPOINT top, _GPOINT bottom, int winding) {
    // The bottom is excluded, so joined lines count once and flat ones never reach the division.
    if (m_point.y < top.y || m_point.y >= bottom.y) return;
    const GFixed way = quotient(m_point.y - top.y, bottom.y - top.y);
    if (int64_t{top.x} + product(bottom.x - top.x, way) <= m_point.x) (isStroke ? m_stroke : m_fill) += winding;
}

bool GPointInShape::EndShape() const {
    return m_stroke != 0 || (m_rule == kNonZeroRule ? m_fill != 0 : (m_fill & 1) != 0);
}
