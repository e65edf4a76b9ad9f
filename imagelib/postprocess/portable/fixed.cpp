/*
 * Converts bands of an image with five fixed routines: three aimed at 5-6-5 and two that resample
 * or copy planes of YUV. The first three read a run of source pixels into a Line, change its
 * components in place and hand it to the TargetRows; both sides must know the columns of a run
 * before its first row is read or written. The planar two do without a Line: they work out a
 * source position for each sample, write single bytes through PlaneTarget and finish with
 * copyChroma. Errors of dithering live inside a call, so each band starts afresh.
 */
#include "imagelib/postprocess/portable/fixed.h"

#include <algorithm>

#include "imagelib/postprocess/pixel_layout.h"
#include "imagelib/postprocess/portable/colour_rows.h"
#include "imagelib/postprocess/portable/source_rows.h"
#include "imagelib/postprocess/portable/target_rows.h"
#include "platform/rect.h"

namespace postprocess {
namespace {

using portable::ErrorCarry;
using portable::forEachRun;
using portable::Line;
using portable::SourceRows;
using portable::TargetRows;

}  // namespace

// Packed Y0 Y1 U V, always taken as full range, without dithering.
void MC_YYUV_RGB565_NoResample(const Rect* band, const int32_t* dstPitch, const SourceBinding* source,
                               uint8_t* const* dst, const uint8_t* const*, const Stage* stage) {
    SourceRows from(stage->plan, *source, *band);
    TargetRows to(stage->plan, *band, dst, dstPitch);
    Line line;
    // Sums are in 65536ths. The shift rounds down, below 0 as well, and only then comes the clamp
    // to a byte.
    const auto clamped = [](int sum) { return static_cast<uint8_t>(std::clamp(sum >> 16, 0, 255)); };
    forEachRun(stage->plan, *band, [&](int64_t left, int count) {
        from.setColumns(left, count);
        to.setColumns(left, count);
        for (int64_t row = band->top; row < band->bottom; ++row) {
            from.read(row, line);
            for (int i = 0; i < count; ++i) {
                // All three are taken out first, because the next lines put red, green and blue in
                // their places.
                const int y = line.component[0][i] << 16, u = line.component[1][i], v = line.component[2][i];
                // The constant removes the chroma offset of 128 and leaves a little for rounding:
                // 89849 * 128 is 11500672 and 0xaf0000 is 11468800, just under one half more. With
                // y = 100 and v = 228 the sum is 237.6, so red becomes 237.
                line.component[0][i] = clamped(y + 89849 * v - 0xaf0000);
                line.component[1][i] = clamped(y - 22020 * u - 45744 * v + 0x840000);
                line.component[2][i] = clamped(y + 113508 * u - 0xdd0000);
            }
            to.writeRgb(row, line);
        }
    });
}

// Even and odd rows hand their errors on separately, each from its end to the start of the next of its kind.
void MC_I420_RGB565(const Rect* band, const int32_t* dstPitch, const SourceBinding* source, uint8_t* const* dst,
                    const uint8_t* const*, const Stage* stage) {
    const RgbTables& tables = stage->plan.rgbTables;
    SourceRows from(stage->plan, *source, *band);
    TargetRows to(stage->plan, *band, dst, dstPitch);
    Line line;
    // Declared outside both loops, so that the errors survive the change from one run to the next
    // and from row to row.
    ErrorCarry errors[2];
    for (ErrorCarry& error : errors) error.restart(tables);
    // Rows are the outer loop, since an error must reach the end of its row before a later row
    // takes it up. With runs outside, it would go down a strip of columns instead. The price is
    // that the columns are set again for each run of each row.
    for (int64_t row = band->top; row < band->bottom; ++row)
        forEachRun(stage->plan, *band, [&](int64_t left, int count) {
            from.setColumns(left, count);
            to.setColumns(left, count);
            from.read(row, line);
            // The parity counts from the top of the band, not of the image: a band from row 7 on
            // uses errors[0] for rows 7, 9 and 11.
            for (int i = 0; i < count; ++i) yuvToRgb(line, i, tables, errors[(row - band->top) & 1]);
            to.writeRgb(row, line);
        });
}

// One error for each component goes through all blocks of 2 x 2, row by row inside a block.
void MC_RGB888_RGB565__Dither4X4(const Rect* band, const int32_t* dstPitch, const SourceBinding* source,
                                 uint8_t* const* dst, const uint8_t* const*, const Stage* stage) {
    SourceRows from(stage->plan, *source, *band);
    TargetRows to(stage->plan, *band, dst, dstPitch);
    Line lines[2];
    const int dropped[3] = {7, 3, 7};  // of each component, the bits that 5-6-5 has no room for
    // About half of what can be dropped, so that the first pixel is rounded and not just cut: red
    // 101 becomes 104, which 5 bits can hold.
    int error[3] = {3, 1, 3};
    for (int64_t top = band->top; top < band->bottom; top += 2) {
        // A band of odd height ends with a single row; its blocks are then 2 x 1.
        const int rows = static_cast<int>(std::min<int64_t>(2, band->bottom - top));
        forEachRun(stage->plan, *band, [&](int64_t left, int count) {
            from.setColumns(left, count);
            to.setColumns(left, count);
            // Both rows must be in memory before the blocks start, because the error changes
            // between them every two pixels. Full runs have an even length, so no block is split
            // between two runs.
            for (int row = 0; row < rows; ++row) from.read(top + row, lines[row]);
            for (int block = 0; block < count; block += 2)
                for (int row = 0; row < rows; ++row)
                    for (int i = block; i < std::min(block + 2, count); ++i)
                        for (int c = 0; c < 3; ++c) {
                            // The low bits stay in the component until a 5-6-5 destination cuts
                            // them; the same bits go on as the error. Red 100 twice, from error 3:
                            // 103 is stored as 96 and leaves 7, then 107 is stored as 104 and
                            // leaves 3.
                            const int value = lines[row].component[c][i] + error[c];
                            lines[row].component[c][i] = static_cast<uint8_t>(std::min(value, 255));
                            // Taken from the sum before its limit: 253 + 7 is held at 255, yet 260
                            // leaves an error of 4.
                            error[c] = value & dropped[c];
                        }
            for (int row = 0; row < rows; ++row) to.writeRgb(top + row, lines[row]);
        });
    }
}

namespace {

// A plane of the band, or its chroma at half the size, on its way into the destination.
struct PlaneTarget {
    // Where the band's top left source pixel goes. Under a mirror or a turn that need not be the
    // lowest address, as the steps may be negative.
    uint8_t* first;
    ptrdiff_t right, down;  // along the source axes
    PlaneTarget(const StagePlan& plan, int component, uint8_t* const* dst, const int32_t* pitch)
        : first(dst[component]), right(plan.dst.step[component]), down(pitch[component]) {
        // The mirror comes before the exchange, as it reverses the direction along a destination
        // row, which source rows follow after a turn. With a step of 1 and a pitch of 640, both
        // together give right = 640 and down = -1.
        if (plan.mirrorX) right = -right;
        if (plan.transpose) std::swap(right, down);
    }
    uint8_t& at(ptrdiff_t column, ptrdiff_t row) const { return first[column * right + row * down]; }
};

// Whole sample for a position in 65536ths, held between low and high - 1, so that the edge sample
// repeats outside. The range must not be empty: std::clamp needs low <= high - 1.
int64_t clamped(int64_t position, int64_t low, int64_t high) { return std::clamp(position >> 16, low, high - 1); }

// Positions of chroma samples: half those of the luma, from a start that the caller gives.
struct ChromaAxis {
    // `start` and `step` are in 65536ths of a chroma sample, `low` and `high` in whole ones. The
    // step equals that of the luma: two pixels further on is one sample further in a plane of half
    // the size.
    int64_t start, step, low, high;
    int64_t operator[](int64_t sample) const { return clamped(start + sample * step, low, high); }
};

void copyChroma(const StagePlan& plan, const Rect& band, const ChromaAxis& x, const ChromaAxis& y,
                const SourceBinding& source, uint8_t* const* dst, const int32_t* dstPitch) {
    // Rounded up, so that a last odd pixel gets chroma too: 5 pixels have 3 samples.
    const int width = (widthOf(band) + 1) / 2, height = (heightOf(band) + 1) / 2;
    for (int c = 1; c < 3; ++c) {
        const PlaneTarget target(plan, c, dst, dstPitch);
        for (int row = 0; row < height; ++row) {
            // The pointer already stands at the first column in use, hence the x[0] taken off each
            // column below.
            const uint8_t* line = moved(source.component[c], y[row] * source.pitch[c] + x[0]);
            for (int column = 0; column < width; ++column) target.at(column, row) = line[x[column] - x[0]];
        }
    }
}

// Starts at half the luma position of a pair's second pixel. At a step of 2.0, pixels 0 and 1 lie
// at luma 0 and 2, so the samples start at 1.0 and go on with 3.0. The upper limit is rounded up
// to keep a chroma sample that the clip covers by half: a clip that ends at 7 allows samples 0 to
// 3.
ChromaAxis middleOfPairs(int64_t first, int64_t dstOrg, int64_t srcOrg, int64_t step, int64_t low, int64_t high) {
    return {((srcOrg * 65536 + (first - dstOrg - 1) * step) >> 1) + step, step, low >> 1, (high + 1) >> 1};
}

}  // namespace

// Nearest luma, and the chroma between the two pixels of a pair. NV12 and NV21 differ in nothing but their pointers.
void MC_I420_NV12_Resample(const Rect* band, const int32_t* dstPitch, const SourceBinding* source, uint8_t* const* dst,
                           const uint8_t* const*, const Stage* stage) {
    const StagePlan& plan = stage->plan;
    const Rect& clip = plan.srcClip;
    // Worked out from the origin for each pixel, so no rounding adds up along a row. At a step of
    // one pixel it is a plain shift, which is why the names without resampling can lead here.
    const auto column = [&](int64_t x) {
        return clamped(plan.srcOrgX * kOnePixel + (x - plan.dstOrgX) * plan.stepX, clip.left, clip.right);
    };
    const PlaneTarget luma(plan, 0, dst, dstPitch);
    const int64_t firstColumn = column(band->left);
    for (int64_t y = band->top; y < band->bottom; ++y) {
        const int64_t row = clamped(plan.srcOrgY * kOnePixel + (y - plan.dstOrgY) * plan.stepY, clip.top, clip.bottom);
        const uint8_t* line = moved(source->component[0], row * source->pitch[0] + firstColumn);
        for (int64_t x = band->left; x < band->right; ++x)
            luma.at(x - band->left, y - band->top) = line[column(x) - firstColumn];
    }
    copyChroma(plan, *band, middleOfPairs(band->left, plan.dstOrgX, plan.srcOrgX, plan.stepX, clip.left, clip.right),
               middleOfPairs(band->top, plan.dstOrgY, plan.srcOrgY, plan.stepY, clip.top, clip.bottom), *source, dst,
               dstPitch);
}

namespace {

// Where a destination pixel lies between two source pixels; at the edges it lies on one.
struct Between {
    // `fraction` is in 65536ths of the way to the next sample. Anything but 0 promises that at + 1
    // lies inside the clip as well; callers read the second sample only then.
    int64_t at;
    int64_t fraction;
};
Between between(int64_t pixel, int64_t dstOrg, int64_t srcOrg, int64_t step, int64_t low, int64_t high) {
    const int64_t position = srcOrg * 65536 - 32768 - (step >> 1) + (pixel - dstOrg + 1) * step;
    const int64_t at = position >> 16;
    if (at < low) return {low, 0};
    if (at >= high - 1) return {high - 1, 0};
    return {at, position & 0xffff};
}

}  // namespace

// Bilinear luma that keeps the fraction of the first interpolation, and nearest chroma.
void MC_I420_Bilinear(const Rect* band, const int32_t* dstPitch, const SourceBinding* source, uint8_t* const* dst,
                      const uint8_t* const*, const Stage* stage) {
    const StagePlan& plan = stage->plan;
    const Rect& clip = plan.srcClip;
    const PlaneTarget luma(plan, 0, dst, dstPitch);
    for (int64_t y = band->top; y < band->bottom; ++y) {
        const Between row = between(y, plan.dstOrgY, plan.srcOrgY, plan.stepY, clip.top, clip.bottom);
        const uint8_t* upper = moved(source->component[0], row.at * source->pitch[0] + clip.left);
        // With fraction 0 there may be no row below, so the upper one stands in for it.
        const uint8_t* lower = row.fraction ? upper + source->pitch[0] : upper;
        for (int64_t x = band->left; x < band->right; ++x) {
            const Between column = between(x, plan.dstOrgX, plan.srcOrgX, plan.stepX, clip.left, clip.right);
            const auto across = [&](const uint8_t* line) {
                const uint8_t* left = line + (column.at - clip.left);
                return column.fraction ? (left[0] << 16) + column.fraction * (left[1] - left[0]) : left[0] << 16;
            };
            // Both are in 65536ths, with the fraction of the horizontal step still in them.
            const int64_t above = across(upper), below = across(lower);
            // The difference of the rows uses whole values, but the start keeps its fraction. With
            // 11.5 above, 20 below and half the way to go: 11.5 + 0.5 * (20 - 11) = 16, where a
            // start of 11 would end at 15. The sum stays below 256, so the cast needs no clamp.
            luma.at(x - band->left, y - band->top) =
                static_cast<uint8_t>((above + row.fraction * ((below >> 16) - (above >> 16))) >> 16);
        }
    }
    // Unlike the columns, the rows start at half the position of the pair's first pixel: at a step
    // of 2.0 they are 0, 2, 4 and not 1, 3, 5.
    const ChromaAxis rows = {(plan.srcOrgY * kOnePixel + (band->top - plan.dstOrgY) * plan.stepY) >> 1, plan.stepY,
                             clip.top >> 1, (clip.bottom + 1) >> 1};
    copyChroma(plan, *band, middleOfPairs(band->left, plan.dstOrgX, plan.srcOrgX, plan.stepX, clip.left, clip.right),
               rows, *source, dst, dstPitch);
}

extern "C" {

// An alias needs its target defined in the same translation unit, under its linker name. The
// routines above have C linkage through their declarations in the header; without those the plain
// names here would not be found.
FixedRoutine MC_I420_RGB565_NoResample __attribute__((alias("MC_I420_RGB565")));
FixedRoutine MC_RGB888_RGB565__Dither4X4_NoResample __attribute__((alias("MC_RGB888_RGB565__Dither4X4")));
FixedRoutine MC_I420_NV12_Resample_90 __attribute__((alias("MC_I420_NV12_Resample")));
FixedRoutine MC_I420_NV12_Resample_270 __attribute__((alias("MC_I420_NV12_Resample")));
FixedRoutine MC_I420_NV12_NoResample __attribute__((alias("MC_I420_NV12_Resample")));
FixedRoutine MC_I420_NV12_NoResample_90 __attribute__((alias("MC_I420_NV12_Resample")));
FixedRoutine MC_I420_NV21_NoResampleRotate __attribute__((alias("MC_I420_NV12_Resample")));
FixedRoutine MC_I420_Bilinear_90 __attribute__((alias("MC_I420_Bilinear")));
FixedRoutine MC_I420_Bilinear_270 __attribute__((alias("MC_I420_Bilinear")));

}  // extern "C"

// Null for a loop that has no fixed routine, so callers must test the result.
RoutineFn fixedRoutine(Loop loop) {
    switch (loop) {
        case Loop::YyuvToRgb565:
            return MC_YYUV_RGB565_NoResample;
        case Loop::I420ToRgb565:
            return MC_I420_RGB565;
        case Loop::Rgb888ToRgb565:
            return MC_RGB888_RGB565__Dither4X4;
        case Loop::I420ToSemiPlanar:
            return MC_I420_NV12_Resample;
        case Loop::I420Bilinear:
            return MC_I420_Bilinear;
        default:
            return nullptr;
    }
}

}  // namespace postprocess
