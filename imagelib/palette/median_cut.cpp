/*
 * Chooses palette colours by dividing the colour space into boxes that hold similar numbers of
 * pixels. The pixels are counted in a histogram, a coarse grid gives the first boxes, and these
 * are split at their medians until there are enough or none can be divided. Then each box that
 * holds pixels gives one colour, the fullest first. The later steps see only the histogram, so
 * their cost doesn't grow with the picture.
 */
#include <algorithm>

#include "imagelib/components/block.h"
#include "imagelib/palette/builders.h"

// P. Heckbert's median cut on cells of 5 bits a channel.

namespace {

constexpr int32_t kCells = 1 << 15;
constexpr int32_t kFewestColors = 16, kMostColors = 256;

// Red comes first here but last in a palette entry, so writeColors turns the order round with 2 -
// axis.
enum Axis { kRed, kGreen, kBlue };

enum class State : uint8_t { kSplittable, kTooSmall, kColored };

// Cells with low <= coordinate < high.
struct MedianCutBox {
    uint8_t low[3];
    uint8_t high[3];
    State state;
    uint32_t count;

    int32_t extent(int axis) const { return high[axis] - low[axis]; }
    int32_t extents() const { return extent(kRed) + extent(kGreen) + extent(kBlue); }
};

// Adds the cells up afresh on each call. The index must match quickIndex15, which filled the
// histogram: blue in the high bits, red in the low ones.
uint32_t countOf(const uint32_t* histogram, const MedianCutBox& box) {
    uint32_t count = 0;
    for (int32_t blue = box.low[kBlue]; blue < box.high[kBlue]; ++blue)
        for (int32_t green = box.low[kGreen]; green < box.high[kGreen]; ++green)
            for (int32_t red = box.low[kRed]; red < box.high[kRed]; ++red)
                count += histogram[blue << 10 | green << 5 | red];
    return count;
}

// The place on an axis before which at least half of the pixels lie, or the last one; and how many lie before it.
struct Median {
    int32_t place;
    uint32_t before;
};
Median findMedian(const uint32_t* histogram, const MedianCutBox& box, int axis, uint32_t half) {
    Median median = {box.low[axis], 0};
    // Stopping at high - 1 leaves at least one slice behind the cut. With slices of 1, 5 and 2
    // pixels from place 0 and a half of 4, `before` goes 1, 6 and the place is 2.
    while (median.before < half && median.place < box.high[axis] - 1) {
        MedianCutBox slice = box;
        slice.low[axis] = uint8_t(median.place);
        slice.high[axis] = uint8_t(++median.place);
        median.before += countOf(histogram, slice);
    }
    return median;
}

int32_t makeGrid(const uint32_t* histogram, int32_t colors, MedianCutBox* boxes) {
    // Fewer than 64 colours still means at least 16, so 8 boxes fit, and from 64 on 64 do.
    const int step = colors < 64 ? 16 : 8;  // 8 boxes or 64: they must fit
    int32_t count = 0;
    for (int red = 0; red < 32; red += step)
        for (int green = 0; green < 32; green += step)
            for (int blue = 0; blue < 32; blue += step) {
                MedianCutBox box = {{uint8_t(red), uint8_t(green), uint8_t(blue)},
                                    {uint8_t(red + step), uint8_t(green + step), uint8_t(blue + step)},
                                    State::kSplittable,
                                    0};
                box.count = countOf(histogram, box);
                // Empty boxes are dropped, which keeps the used ones together at the front.
                if (box.count) boxes[count++] = box;
            }
    return count;
}

MedianCutBox* mostWorthSplitting(MedianCutBox* boxes, int32_t count) {
    MedianCutBox* best = nullptr;
    int64_t most = 0;
    for (MedianCutBox* box = boxes; box < boxes + count; ++box) {
        // A box of a single cell has extents of 3 and so is worth 0, which never beats `most`. A
        // box of 2 by 1 by 1 cells with 300 pixels is worth 300 and goes before one of 8 by 8 by 8
        // with 10, worth 210. The product needs 64 bits.
        const int64_t worth = int64_t{box->extents() - 3} * box->count;
        if (box->state != State::kSplittable || worth <= most) continue;
        most = worth;
        best = box;
    }
    return best;
}

int longestAxis(const MedianCutBox& box) {
    const int32_t red = box.extent(kRed), green = box.extent(kGreen), blue = box.extent(kBlue);
    if (red >= blue && red >= green) return kRed;
    return green >= blue ? kGreen : kBlue;
}

// The slot behind the last box keeps what an abandoned split left there, and takes part in the colours.
void splitBoxes(const uint32_t* histogram, int32_t colors, MedianCutBox* boxes, int32_t count) {
    while (count < colors) {
        MedianCutBox* const box = mostWorthSplitting(boxes, count);
        if (!box) return;
        MedianCutBox& added = boxes[count];
        std::copy_n(box->low, 3, added.low);
        std::copy_n(box->high, 3, added.high);
        const int axis = longestAxis(*box);
        // Half is rounded up so that it is at least 1. With 0 the median would stay at the low
        // edge, the box wouldn't shrink and the loop wouldn't end.
        const Median median = findMedian(histogram, *box, axis, (box->count + 1) >> 1);
        if (!median.before) {
            // All pixels lie in the last slice.
            box->low[axis] = uint8_t(median.place);
            added.count = box->count;
            continue;
        }
        added.low[axis] = box->high[axis] = uint8_t(median.place);
        // Must come before the next line, which overwrites the total.
        added.count = box->count - median.before;
        box->count = median.before;
        // When the slices above the median are empty, the box has merely shrunk, and the same slot
        // serves the next split.
        if (added.count) ++count;
    }
}

void writeColors(const uint32_t* histogram, int32_t colors, MedianCutBox* boxes, uint8_t* palette) {
    for (int32_t c = 0; c < colors; ++c) {
        MedianCutBox* largest = nullptr;
        // Goes through all slots, not only the counted ones. Of boxes with equal counts the first
        // wins, and empty ones are never taken.
        for (MedianCutBox* box = boxes; box < boxes + colors; ++box)
            if (box->state != State::kColored && box->count > (largest ? largest->count : 0)) largest = box;
        // With no box left, the remaining palette entries keep what the caller had in them.
        if (!largest) return;
        largest->state = State::kColored;
        for (const int axis : {kRed, kGreen, kBlue}) {
            // Each channel has its own median, so the three together may be a colour that no pixel
            // has.
            const int32_t place = findMedian(histogram, *largest, axis, largest->count >> 1).place;
            // Stretches 5 bits to 8 by repeating the top bits: 0 stays 0, 16 becomes 132 and 31
            // becomes 255.
            palette[4 * c + 2 - axis] = uint8_t(place * 8 + (place >> 2));
        }
    }
}

}  // namespace

Result cutMedians(const Pixels& source, int32_t colors, uint8_t* palette) {
    if (!source.first || colors < kFewestColors || colors > kMostColors) return kBadArgument;
    Block counts, slots;
    if (!counts.reserve(kCells * sizeof(uint32_t)) || !slots.reserve(size_t(colors) * sizeof(MedianCutBox)))
        return kNoMemory;
    // Nothing here clears the counts: they depend on the block starting as zeros.
    auto* const histogram = reinterpret_cast<uint32_t*>(counts.data());
    for (int32_t y = 0; y < source.height; ++y) {
        const uint8_t* pixel = source.row(y);
        for (int32_t x = 0; x < source.width; ++x, pixel += 3) ++histogram[quickIndex15(pixel[0], pixel[1], pixel[2])];
    }
    auto* const boxes = reinterpret_cast<MedianCutBox*>(slots.data());
    // makeGrid is an argument, so it has filled the boxes before splitBoxes begins.
    splitBoxes(histogram, colors, boxes, makeGrid(histogram, colors, boxes));
    writeColors(histogram, colors, boxes, palette);
    return kOk;
}

// Fills the table of 5-6-5 bits, which has 65,536 bytes, where GetPictureQkTab fills one of 5-5-5.
// A remapper must index with the matching function.
Result buildMedianCut(const Pixels& source, int32_t colors, uint8_t* palette, uint8_t* quickTable) {
    ZEL_TRY(cutMedians(source, colors, palette));
    return buildQuickTable(palette, colors, quickTable);
}

int32_t mediacut_GetPalette(const uint8_t* source, uint8_t* palette, uint8_t* quickTable, int32_t width, int32_t height,
                            int32_t colors) {
    return buildMedianCut(paddedPixels(source, width, height), colors, palette, quickTable) == kOk;
}
