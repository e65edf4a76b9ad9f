#pragma once

#include <algorithm>

#include "imagelib/postprocess/stage_plan.h"

namespace postprocess::portable {

// Where destination pixels along one axis of the source are sampled.
class SourceAxis {
public:
    // Two neighbours, equal at fraction 0.
    struct Position {
        int64_t at, next;
        uint16_t fraction;
    };

    static SourceAxis across(const StagePlan& plan) {
        return {plan, plan.stepX, plan.dstOrgX, plan.srcOrgX, plan.srcClip.left, plan.srcClip.right};
    }
    static SourceAxis down(const StagePlan& plan) {
        return {plan, plan.stepY, plan.dstOrgY, plan.srcOrgY, plan.srcClip.top, plan.srcClip.bottom};
    }

    Position operator[](int64_t pixel) const {
        const int64_t q = m_origin + pixel * m_step, at = q >> 16;
        if (at < m_low) return {m_low, m_low, 0};
        if (at >= m_high - 1) return {m_high - 1, m_high - 1, 0};
        const auto fraction = static_cast<uint16_t>(m_bilinear ? q & 0xffff : 0);
        return {at, at + (fraction != 0), fraction};
    }
    // Where the stage doubles the source: pixel by pixel from the one that a band's first pixel lies on.
    Position doubled(int64_t first, int64_t pixel) const {
        const int64_t at = ((m_origin + first * m_step) >> 16) + ((pixel - first) >> 1);
        const int64_t clamped = std::clamp(at, m_low, m_high - 1);
        return {clamped, clamped, 0};
    }
    // Whether `count` pixels are as many neighbours in the source.
    bool follows(int64_t pixel, int count) const {
        const int64_t first = (m_origin + pixel * m_step) >> 16;
        return m_step == kOnePixel && first >= m_low && first + count <= m_high;
    }

private:
    SourceAxis(const StagePlan& plan, int64_t step, int64_t dstOrg, int64_t srcOrg, int64_t low, int64_t high)
        : m_origin(srcOrg * kOnePixel - dstOrg * step + (plan.bilinear ? step - (step >> 1) - 0x8000 : 0)),
          m_step(step),
          m_low(low),
          m_high(high),
          m_bilinear(plan.bilinear) {}

    int64_t m_origin, m_step, m_low, m_high;
    bool m_bilinear;
};

}  // namespace postprocess::portable
