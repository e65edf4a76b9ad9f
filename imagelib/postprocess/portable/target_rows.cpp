/*
 * Finds the destination bytes for a run of pixels in a band and stores them, whether the walk goes
 * along rows, down columns or backwards. Each axis keeps the coordinate of the band's first pixel
 * and a direction, and addresses are offsets from the sample that the caller gave for that pixel.
 * setColumns has to come before the writes, which use its left edge and count. It also prepares
 * the chroma picks, which chromaPicks hands out for the rows that complete a row of samples.
 */
#include "imagelib/postprocess/portable/target_rows.h"

#include <cstring>

#include "imagelib/postprocess/pixel_layout.h"
#include "imagelib/postprocess/portable/pixels.h"

namespace postprocess::portable {

TargetRows::TargetRows(const StagePlan& plan, const Rect& band, uint8_t* const* first, const int32_t* pitch,
                       bool transposes)
    : m_plan(plan),
      m_band(band),
      m_transposes(transposes),
      m_subU(transposes ? plan.dst.subY[1] : plan.dst.subX[1]),
      m_subV(transposes ? plan.dst.subX[1] : plan.dst.subY[1]) {
    const Rect& frame = plan.dstFrame;
    const auto axis = [](bool mirrors, int64_t low, int64_t high, int64_t from, int64_t to) {
        // Mirroring counts from the far edge: in a frame from 0 to 100, pixel 10 lands on 89 and
        // the next one on 88.
        return Axis{mirrors ? low + high - 1 - from : from, mirrors ? -1 : 1, to - from};
    };
    if (transposes) {
        m_u = axis(plan.mirrorY, frame.top, frame.bottom, band.left, band.right);
        m_v = axis(plan.mirrorX, frame.left, frame.right, band.top, band.bottom);
    } else {
        m_u = axis(plan.mirrorX, frame.left, frame.right, band.left, band.right);
        m_v = axis(plan.mirrorY, frame.top, frame.bottom, band.top, band.bottom);
    }
    for (int c = 0; c < plan.dst.components; ++c) {
        m_first[c] = first[c];
        // The caller's pitch leads from one row of the walk to the next. Mirrored coordinates fall
        // along the walk, so the sign is turned to make the product in sample() come out the same.
        m_pitch[c] = plan.mirrorY ? -int64_t{pitch[c]} : pitch[c];
    }
    m_step = static_cast<ptrdiff_t>(m_u.direction * (transposes ? m_pitch[0] : plan.dst.step[0]));
}

int64_t TargetRows::Axis::untilNext(int64_t pixel, int sub) const {
    // Gives how many pixels the walk still spends in the current sample. At coordinate 5 with two
    // per sample it is 0 going up and 1 going down, where 4 is still to come.
    const int64_t x = coordinate(pixel), inSample = x - floorDiv(x, sub) * sub;
    return direction > 0 ? sub - 1 - inSample : inSample;
}

uint8_t* TargetRows::sample(int component, int64_t column, int64_t row) const {
    const PixelLayout& layout = m_plan.dst;
    const Axis &x = m_transposes ? m_v : m_u, &y = m_transposes ? m_u : m_v;
    const int64_t atX = m_transposes ? row : column, atY = m_transposes ? column : row;
    const int subY = layout.subY[component];
    return moved(m_first[component],
                 (floorDiv(y.coordinate(atY), subY) - floorDiv(y.first, subY)) * m_pitch[component] +
                     columnOffset(layout, component, x.coordinate(atX)) - columnOffset(layout, component, x.first));
}

void TargetRows::setColumns(int64_t left, int count) {
    m_left = left - m_band.left;
    // From here on pixels count from the start of the band, as the axes do.
    m_count = count;
    if (m_plan.dst.components < 3) return;
    const int sub = m_subU;
    const int first = static_cast<int>(m_u.untilNext(m_left, sub));
    // A sample that the next run goes on with is that run's, and one that the band cuts off is ours.
    const bool ends = m_left + count == m_u.end;
    const int whole = first < count ? (count - 1 - first) / sub + 1 : 0;
    // A run of five from coordinate 0 at two per sample has first = 1 and two whole samples, at
    // pixels 1 and 3. If the band ends there, pixel 4 stores the sample that was cut off, which
    // makes three picks.
    const bool cutOff = ends && (whole == 0 || first + (whole - 1) * sub != count - 1);
    m_picks = {whole + cutOff, first, sub, count - 1};
}

void TargetRows::writePixels(int64_t row, const uint8_t* pixels) {
    const int bytes = m_plan.dst.step[0];
    uint8_t* first = sample(0, m_left, row - m_band.top);
    // Equal just when the walk goes forward along a row without gaps; mirrored and transposed
    // walks place pixel by pixel.
    if (m_step == bytes)
        std::memcpy(first, pixels, static_cast<size_t>(m_count) * bytes);
    else
        scatterPixels(first, m_step, pixels, m_count, bytes);
}

void TargetRows::writeTurned(int64_t row, const uint8_t* pixels, ptrdiff_t pitch, int rows) {
    const int bytes = m_plan.dst.step[0];
    turnPixels(sample(0, m_left, row - m_band.top), m_step, static_cast<ptrdiff_t>(m_v.direction * bytes), pixels,
               pitch, m_count, rows, bytes);
}

void TargetRows::writeRgb(int64_t row, Line& line) {
    const PixelLayout& layout = m_plan.dst;
    // Has to come before packing. Where the source has alpha, the fourth component already holds
    // it.
    if (layout.bits == 32 && m_plan.src.alphaAt < 0) std::memset(line.component[3], m_plan.alpha, m_count);
    if (m_step == layout.step[0]) return packPixels(sample(0, m_left, row - m_band.top), line, m_count, layout);
    alignas(64) uint8_t pixels[kRun * 4];
    packPixels(pixels, line, m_count, layout);
    writePixels(row, pixels);
}

void TargetRows::writeLuma(int64_t row, const uint8_t* luma) {
    // Paired luma is unevenly spaced along a row, so each pixel gets its own address. Down a
    // column the distance is the pitch, and the even step below serves.
    if (m_plan.dst.pairedLuma && !m_transposes) {
        for (int i = 0; i < m_count; ++i) *sample(0, m_left + i, row - m_band.top) = luma[i];
        return;
    }
    uint8_t* first = sample(0, m_left, row - m_band.top);
    if (m_step == 1)
        std::memcpy(first, luma, m_count);
    else
        scatterPixels(first, m_step, luma, m_count, 1);
}

Picks TargetRows::chromaPicks(int64_t row) const {
    if (m_plan.dst.components < 3) return {};
    const int64_t pixel = row - m_band.top;
    // Chroma is stored with the last row that falls into a sample, or with the band's last row if
    // that cuts the sample off: with two rows per sample, rows 0 to 4 store at 1, 3 and 4.
    const bool last = pixel + 1 == m_v.end || m_v.untilNext(pixel, m_subV) == 0;
    return last ? m_picks : Picks{};
}

void TargetRows::writeChroma(int64_t row, const Picks& picks, const uint8_t* cb, const uint8_t* cr) {
    const uint8_t* const values[3] = {nullptr, cb, cr};
    for (int c = 1; c < 3; ++c) {
        // The samples of successive picks are neighbours.
        uint8_t* first = sample(c, m_left + picks[0], row - m_band.top);
        const auto step = static_cast<ptrdiff_t>(m_u.direction * (m_transposes ? m_pitch[c] : m_plan.dst.step[c]));
        // Separate planes walked forward can be copied; interleaved chroma, mirroring and
        // transposing give another step.
        if (step == 1)
            std::memcpy(first, values[c], picks.count);
        else
            scatterPixels(first, step, values[c], picks.count, 1);
    }
}

}  // namespace postprocess::portable
