/*
 * Chooses the routine for a stage and holds the general ones, which copy, turn or convert a band.
 * They share a pattern: SourceRows or SourceColumns supply pixels, TargetRows places them, and the
 * columns or rows of a run are set on both before any of it is read. Pixels of equal layout travel
 * as raw bytes; others pass through a Line and a RowWriter. The turning routines fall back on the
 * plain ones where their conditions fail.
 */
#include <algorithm>

#include "imagelib/postprocess/pixel_layout.h"
#include "imagelib/postprocess/portable/blocks.h"
#include "imagelib/postprocess/portable/pixels.h"
#include "imagelib/postprocess/portable/portable.h"
#include "imagelib/postprocess/portable/row_writer.h"
#include "imagelib/postprocess/portable/source_columns.h"
#include "imagelib/postprocess/portable/source_rows.h"
#include "imagelib/postprocess/portable/target_rows.h"
#include "platform/rect.h"

namespace postprocess::portable {
namespace {

void copyBand(const Rect* band, const int32_t* dstPitch, const SourceBinding* source, uint8_t* const* dst,
              const uint8_t* const*, const Stage* stage) {
    SourceRows from(stage->plan, *source, *band);
    TargetRows to(stage->plan, *band, dst, dstPitch);
    // Room for the longest run with pixels of up to four bytes.
    alignas(64) uint8_t pixels[kRun * 4];
    const auto begin = [&](int64_t left, int count) {
        from.setColumns(left, count);
        to.setColumns(left, count);
    };
    forEachRow(stage->plan, *band, begin, [&](int64_t row, int) {
        // A row that can be used where it lies saves a copy; null means that its pixels must be
        // collected first.
        const uint8_t* whole = from.wholeRow(row);
        if (!whole) from.copyPixels(row, pixels);
        to.writePixels(row, whole ? whole : pixels);
    });
}

// Turns without resampling. Squares keep the lines on both sides in the cache.
void turnBand(const Rect* band, const int32_t* dstPitch, const SourceBinding* source, uint8_t* const* dst,
              const uint8_t* const* src, const Stage* stage) {
    SourceRows from(stage->plan, *source, *band);
    TargetRows to(stage->plan, *band, dst, dstPitch);
    const Rect& clip = stage->plan.srcClip;
    // The stage keeps the size, so source rows differ from destination ones by a fixed shift.
    const int64_t firstRow = int64_t{band->top} - stage->plan.dstOrgY + stage->plan.srcOrgY;
    // Has to come before wholeRow, which answers for the columns that were set last.
    from.setColumns(band->left, std::min(kRun, widthOf(*band)));
    // A tile is read as one block with a fixed pitch. That needs the width in a single run, rows
    // that can be used in place, and every row inside the clip, since outside it the pitch would
    // lead to foreign rows. Otherwise copyBand does the same turn row by row.
    const bool whole = widthOf(*band) <= kRun && from.wholeRow(band->top) && firstRow >= clip.top &&
                       firstRow + heightOf(*band) <= clip.bottom;
    if (!whole) return copyBand(band, dstPitch, source, dst, src, stage);
    to.setColumns(band->left, widthOf(*band));
    constexpr int kTile = 32;
    const int64_t bytes = int64_t{widthOf(*band)} * stage->plan.src.step[0];
    for (int64_t top = band->top; top < band->bottom; top += kTile) {
        const uint8_t* first = from.wholeRow(top);
        const int64_t pitch = source->pitch[0];
        // Asks for the next tile while this one is written. After the last tile these rows may lie
        // outside the image, which a prefetch tolerates.
        expectRows(moved(first, kTile * pitch), pitch, kTile, bytes);
        // The last tile takes what is left: 70 rows go as 32, 32 and 6.
        to.writeTurned(top, first, source->pitch[0], static_cast<int>(std::min<int64_t>(kTile, band->bottom - top)));
    }
}

void convertPixels(const Rect* band, const int32_t* dstPitch, const SourceBinding* source, uint8_t* const* dst,
                   const uint8_t* const*, const Stage* stage) {
    SourceRows from(stage->plan, *source, *band);
    TargetRows to(stage->plan, *band, dst, dstPitch);
    RowWriter writer(stage->plan, to);
    Line line;
    const auto begin = [&](int64_t left, int count) {
        from.setColumns(left, count);
        to.setColumns(left, count);
    };
    forEachRow(stage->plan, *band, begin, [&](int64_t row, int count) {
        // The luma may stay in the source, so it has to be read through line.luma and not from
        // component 0.
        from.borrow(row, line);
        writer.write(row, line, count, to.chromaPicks(row));
    });
}

// Stages that exchange the axes, row by row of the destination. Nothing but the order differs: chroma comes from the
// same pixels.
void convertTurned(const Rect* band, const int32_t* dstPitch, const SourceBinding* source, uint8_t* const* dst,
                   const uint8_t* const* src, const Stage* stage) {
    const StagePlan& plan = stage->plan;
    // Sources that can't be read by columns take the row routines, which follow the turn through
    // their TargetRows.
    if (!SourceColumns::suits(plan, *source))
        return (plan.samePixels ? copyBand : convertPixels)(band, dstPitch, source, dst, src, stage);
    // Seen from the destination: its left and right are source rows, its top and bottom source
    // columns. A band of 640 x 16 becomes 16 wide and 640 high.
    const Rect turned = {band->top, band->left, band->bottom, band->right};
    SourceColumns from(plan, *source);
    TargetRows to = TargetRows::alongDestination(plan, turned, dst, dstPitch);
    RowWriter writer(plan, to);
    Line line;
    alignas(64) uint8_t pixels[kShortRun * 4];
    // A run is up to kShortRun source rows, and each source column fills one piece of a
    // destination row. The buffer above is sized for that run.
    for (int64_t top = turned.left; top < turned.right; top += kShortRun) {
        const int count = static_cast<int>(std::min<int64_t>(kShortRun, turned.right - top));
        from.setRows(top, count);
        to.setColumns(top, count);
        for (int64_t column = turned.top; column < turned.bottom; ++column) {
            if (plan.samePixels) {
                from.copyPixels(column, pixels);
                to.writePixels(column, pixels);
            } else {
                from.read(column, line);
                writer.write(column, line, count, to.chromaPicks(column));
            }
        }
    }
}

}  // namespace

// Sets every field it uses on each path and reports success for any plan.
Result select(const StagePlan& plan, Routine& routine) {
    routine.code = nullptr;
    // The order of the tests matters: a special loop goes to the blocks even with a turn, and
    // turnBand is left for stages that change neither pixels nor size.
    if (!plan.samePixels && plan.loop != Loop::AnyToAny)
        routine.run = convertBlocks;
    else if (plan.transpose)
        routine.run = plan.samePixels && plan.sameSize ? turnBand : convertTurned;
    else
        routine.run = plan.samePixels ? copyBand : convertPixels;
    return kOk;
}

}  // namespace postprocess::portable
