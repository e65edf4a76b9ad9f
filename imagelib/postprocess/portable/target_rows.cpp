#include "imagelib/postprocess/portable/target_rows.h"

#include <cstring>

#include "imagelib/postprocess/pixel_layout.h"
#include "imagelib/postprocess/portable/pixels.h"

namespace postprocess::portable {

TargetRows::TargetRows(const StagePlan& plan, const Rect& band, uint8_t* const* first, const int32_t* pitch)
    : m_plan(plan), m_band(band) {
    const Rect& frame = plan.dstFrame;
    const auto axis = [](bool mirrors, int64_t low, int64_t high, int64_t from, int64_t to) {
        return Axis{mirrors ? low + high - 1 - from : from, mirrors ? -1 : 1, to - from};
    };
    if (plan.transpose) {
        m_u = axis(plan.mirrorY, frame.top, frame.bottom, band.left, band.right);
        m_v = axis(plan.mirrorX, frame.left, frame.right, band.top, band.bottom);
    } else {
        m_u = axis(plan.mirrorX, frame.left, frame.right, band.left, band.right);
        m_v = axis(plan.mirrorY, frame.top, frame.bottom, band.top, band.bottom);
    }
    for (int c = 0; c < plan.dst.components; ++c) {
        m_first[c] = first[c];
        m_pitch[c] = plan.mirrorY ? -int64_t{pitch[c]} : pitch[c];
    }
    m_step = static_cast<ptrdiff_t>(m_u.direction * (plan.transpose ? m_pitch[0] : plan.dst.step[0]));
}

uint8_t* TargetRows::sample(int component, int64_t column, int64_t row) const {
    const PixelLayout& layout = m_plan.dst;
    const Axis &x = m_plan.transpose ? m_v : m_u, &y = m_plan.transpose ? m_u : m_v;
    const int64_t atX = m_plan.transpose ? row : column, atY = m_plan.transpose ? column : row;
    const int subY = layout.subY[component];
    return moved(m_first[component],
                 (floorDiv(y.coordinate(atY), subY) - floorDiv(y.first, subY)) * m_pitch[component] +
                     columnOffset(layout, component, x.coordinate(atX)) - columnOffset(layout, component, x.first));
}

bool TargetRows::storesLast(const Axis& axis, int64_t pixel, int sub) const {
    return pixel + 1 == axis.end || floorDiv(axis.coordinate(pixel), sub) != floorDiv(axis.coordinate(pixel + 1), sub);
}

void TargetRows::setColumns(int64_t left, int count) {
    m_left = left - m_band.left;
    m_count = count;
    m_picks.count = 0;
    if (m_plan.dst.components < 3) return;
    for (int i = 0; i < count; ++i)
        if (storesLast(m_u, m_left + i, m_plan.dstSubX)) m_picks.pixel[m_picks.count++] = static_cast<uint16_t>(i);
}

void TargetRows::writePixels(int64_t row, const uint8_t* pixels) {
    const int bytes = m_plan.dst.step[0];
    uint8_t* first = sample(0, m_left, row - m_band.top);
    if (m_step == bytes)
        std::memcpy(first, pixels, static_cast<size_t>(m_count) * bytes);
    else
        scatterPixels(first, m_step, pixels, m_count, bytes);
}

void TargetRows::writeRgb(int64_t row, Line& line) {
    const PixelLayout& layout = m_plan.dst;
    if (layout.bits == 32 && m_plan.src.alphaAt < 0) std::memset(line.component[3], m_plan.alpha, m_count);
    if (m_step == layout.step[0]) return packPixels(sample(0, m_left, row - m_band.top), line, m_count, layout);
    alignas(64) uint8_t pixels[kRun * 4];
    packPixels(pixels, line, m_count, layout);
    writePixels(row, pixels);
}

void TargetRows::writeLuma(int64_t row, const uint8_t* luma) {
    if (m_plan.dst.pairedLuma && !m_plan.transpose) {
        for (int i = 0; i < m_count; ++i) *sample(0, m_left + i, row - m_band.top) = luma[i];
        return;
    }
    uint8_t* first = sample(0, m_left, row - m_band.top);
    if (m_step == 1)
        std::memcpy(first, luma, m_count);
    else
        scatterPixels(first, m_step, luma, m_count, 1);
}

const TargetRows::Picks* TargetRows::chromaPicks(int64_t row) const {
    return m_picks.count && storesLast(m_v, row - m_band.top, m_plan.dstSubY) ? &m_picks : nullptr;
}

void TargetRows::writeChroma(int64_t row, const Picks& picks, const uint8_t* cb, const uint8_t* cr) {
    const uint8_t* const values[3] = {nullptr, cb, cr};
    for (int c = 1; c < 3; ++c) {
        // The samples of successive picks are neighbours.
        uint8_t* first = sample(c, m_left + picks.pixel[0], row - m_band.top);
        const auto step = static_cast<ptrdiff_t>(m_u.direction * (m_plan.transpose ? m_pitch[c] : m_plan.dst.step[c]));
        if (step == 1)
            std::memcpy(first, values[c], picks.count);
        else
            scatterPixels(first, step, values[c], picks.count, 1);
    }
}

}  // namespace postprocess::portable
