/*
 * Runs a planned stage on a rectangle of the destination: clips it to the frame, finds the source
 * address of each component and calls the stage's routine band by band. For each band two things
 * must agree: the rectangle along the source axes, and the destination address where the routine
 * starts, which mirroring moves to the right or bottom end.
 */
#include "imagelib/postprocess/runner.h"

#include <algorithm>
#include <utility>

#include "imagelib/postprocess/pixel_layout.h"
#include "platform/rect.h"

namespace postprocess {
namespace {

// Edges exclude their far end, so a mirrored band exchanges its two: in a frame from 10 to 110, 30
// to 50 becomes 70 to 90. The sum takes 64 bits because low + high may not fit into 32.
int32_t mirrored(int32_t edge, int32_t low, int32_t high) { return static_cast<int32_t>(int64_t{low} + high - edge); }

// The band as the routine wants it: along the source axes.
Rect alongSource(const StagePlan& plan, Rect band) {
    const Rect& frame = plan.dstFrame;
    // Undoes the way into the destination backwards: mirroring came last there, so it goes first
    // here, while the band still has the axes of dstFrame.
    if (plan.mirrorY)
        band = {band.left, mirrored(band.bottom, frame.top, frame.bottom), band.right,
                mirrored(band.top, frame.top, frame.bottom)};
    if (plan.mirrorX)
        band = {mirrored(band.right, frame.left, frame.right), band.top, mirrored(band.left, frame.left, frame.right),
                band.bottom};
    if (plan.transpose) band = {band.top, band.left, band.bottom, band.right};
    return band;
}

}  // namespace

void runStage(const Stage& stage, const Planes& planes, Rect area) {
    const StagePlan& plan = stage.plan;
    area = intersect(area, plan.dstFrame);
    if (isEmpty(area)) return;

    SourceBinding source{};
    for (int c = 0; c < plan.src.components; ++c) {
        const int plane = plan.src.plane[c];
        source.component[c] = moved(planes.source[plane], plan.src.offset[c]);
        source.pitch[c] = planes.sourcePitch[plane];
    }

    // Turned pictures are written down the columns. Short bands keep the lines that are being written in the cache.
    const int32_t bandHeight = !plan.transpose ? heightOf(area) : plan.cpuLevel == 4 ? 64 : 32;
    for (int32_t top = area.top; top < area.bottom;) {
        const int32_t bottom = top + std::min(bandHeight, area.bottom - top);
        // With mirrorY the routine starts at the last row and climbs by the negated pitch: a band
        // from 0 to 32 starts at row 31.
        const int32_t firstRow = plan.mirrorY ? bottom - 1 : top;
        const int32_t firstColumn = plan.mirrorX ? area.right - 1 : area.left;
        int32_t pitch[3] = {};
        uint8_t* first[3] = {};
        for (int c = 0; c < plan.dst.components; ++c) {
            const int plane = plan.dst.plane[c];
            const int32_t linePitch = planes.destinationPitch[plane];
            pitch[c] = plan.mirrorY ? -linePitch : linePitch;
            // The address counts from the start of the plane, so it needs the pitch as given, not
            // the negated one. Row 31 with subY 2 lies in chroma row 15.
            first[c] =
                moved(planes.destination[plane], plan.dst.offset[c] + floorDiv(firstRow, plan.dst.subY[c]) * linePitch +
                                                     columnOffset(plan.dst, c, firstColumn));
        }
        const Rect band = alongSource(plan, {area.left, top, area.right, bottom});
        stage.routine.run(&band, pitch, &source, first, source.component, &stage);
        top = bottom;
    }
}

}  // namespace postprocess
