/*
 * Reduces a picture with three bytes a pixel to a palette of at most 255 colours, and gives each
 * cell of a coarse colour cube its palette index. Sampled pixels are first counted and summed per
 * cell, then WuMoments turns these figures in place into running sums, so that the totals of a box
 * come from its corners alone. The box with the greatest variance is cut in two again and again,
 * and the mean of each box becomes a colour. The order is fixed: clear the table, count, sum up
 * once, cut.
 */
#include <algorithm>
#include <cstring>

#include "imagelib/palette/builders.h"

// X. Wu, "Efficient Statistical Computations for Optimal Color Quantization" (Graphics Gems II), with 6 bits a channel.

namespace {

constexpr int32_t kMostBoxes = 255;  // index 0 stays free
// Blue neighbours lie side by side, green ones a row apart, red ones a plane apart. The memset in
// buildPalette and the step back by a plane in WuMoments rely on this.
constexpr int32_t kRedStep = kWuSide * kWuSide, kGreenStep = kWuSide;

// WuVariance, WuMaximize and WuCut read what the last wu_GetPalette or wu_GetPaletteMask left
// here: running sums, no longer counts.
WuMomentCell PalTable[kWuCells];

const WuMomentCell& cellAt(const WuMomentCell* table, int32_t red, int32_t green, int32_t blue) {
    return table[red * kRedStep + green * kGreenStep + blue];
}

// The sum over a box's blue and green range, up to a red plane; and so on for the other axes.
template <auto Moment>
auto redFace(const WuBox& box, int32_t red, const WuMomentCell* table) {
    // The table holds sums from the origin on, so four corners give a rectangle: the whole, less
    // the strips below each low, plus the corner that both strips took away. Lows are exclusive,
    // highs inclusive.
    const auto at = [&](int32_t green, int32_t blue) { return cellAt(table, red, green, blue).*Moment; };
    return at(box.greenHigh, box.blueHigh) - at(box.greenHigh, box.blueLow) - at(box.greenLow, box.blueHigh) +
           at(box.greenLow, box.blueLow);
}
template <auto Moment>
auto greenFace(const WuBox& box, int32_t green, const WuMomentCell* table) {
    const auto at = [&](int32_t red, int32_t blue) { return cellAt(table, red, green, blue).*Moment; };
    return at(box.redHigh, box.blueHigh) - at(box.redHigh, box.blueLow) - at(box.redLow, box.blueHigh) +
           at(box.redLow, box.blueLow);
}
template <auto Moment>
auto blueFace(const WuBox& box, int32_t blue, const WuMomentCell* table) {
    const auto at = [&](int32_t red, int32_t green) { return cellAt(table, red, green, blue).*Moment; };
    return at(box.redHigh, box.greenHigh) - at(box.redHigh, box.greenLow) - at(box.redLow, box.greenHigh) +
           at(box.redLow, box.greenLow);
}

// Sums from the origin up to a position on one axis, within the box's ranges on the other two.
// What lies below the box is still included until bottomSum takes it off. An unknown axis gives 0.
template <auto Moment>
int32_t topSum(const WuBox& box, int32_t axis, int32_t position, const WuMomentCell* table) {
    switch (axis) {
        case kWuRed:
            return redFace<Moment>(box, position, table);
        case kWuGreen:
            return greenFace<Moment>(box, position, table);
        case kWuBlue:
            return blueFace<Moment>(box, position, table);
        default:
            return 0;
    }
}

// The sign is turned, so that topSum plus this is the sum from the low edge to the position. With
// 12 samples up to the position and 5 up to the low edge, 12 + -5 = 7.
template <auto Moment>
int32_t bottomSum(const WuBox& box, int32_t axis, const WuMomentCell* table) {
    const int32_t low = axis == kWuRed ? box.redLow : axis == kWuGreen ? box.greenLow : box.blueLow;
    return -topSum<Moment>(box, axis, low, table);
}

template <auto Moment>
int32_t boxSum(const WuBox& box, const WuMomentCell* table) {
    return redFace<Moment>(box, box.redHigh, table) - redFace<Moment>(box, box.redLow, table);
}

double squareSum(const WuBox& box, const WuMomentCell* table) {
    const auto at = [&](int32_t red, int32_t green, int32_t blue) { return cellAt(table, red, green, blue).squares; };
    // One after the other: another order rounds differently.
    return at(box.redHigh, box.greenHigh, box.blueHigh) - at(box.redHigh, box.greenHigh, box.blueLow) -
           at(box.redHigh, box.greenLow, box.blueHigh) + at(box.redHigh, box.greenLow, box.blueLow) -
           at(box.redLow, box.greenHigh, box.blueHigh) + at(box.redLow, box.greenHigh, box.blueLow) +
           at(box.redLow, box.greenLow, box.blueHigh) - at(box.redLow, box.greenLow, box.blueLow);
}

struct Sums {
    double red, green, blue, weight;

    // The squared length of the sum over the count. The weight must not be 0; WuMaximize2 skips
    // empty halves for this reason.
    double quality() const { return (red * red + green * green + blue * blue) / weight; }
};

Sums topSums(const WuBox& box, int32_t axis, int32_t position, const WuMomentCell* table) {
    return {double(topSum<&WuMomentCell::red>(box, axis, position, table)),
            double(topSum<&WuMomentCell::green>(box, axis, position, table)),
            double(topSum<&WuMomentCell::blue>(box, axis, position, table)),
            double(topSum<&WuMomentCell::weight>(box, axis, position, table))};
}

// Counts cells. As lows are exclusive, a range from 2 to 5 has 3 of them.
int32_t volumeOf(const WuBox& box) {
    return (box.redHigh - box.redLow) * (box.greenHigh - box.greenLow) * (box.blueHigh - box.blueLow);
}

// From the moments to boxes, and from those to the palette and the index of every cell.
void buildPalette(const WuMomentCell* table, uint8_t* palette, uint8_t* cells) {
    WuBox boxes[kMostBoxes + 1] = {};
    double variances[kMostBoxes + 1] = {};
    // Lows of 0 leave out the planes with index 0, which serve as a border. The volume may start
    // at 0, since WuCut2 sets it before varianceOf reads it.
    boxes[1] = {0, kWuSide - 1, 0, kWuSide - 1, 0, kWuSide - 1, 0};
    int32_t count = 1, next = 1;
    while (count < kMostBoxes) {
        // A box of one cell cannot be cut, so it counts as having no variance and is not chosen.
        const auto varianceOf = [&](const WuBox& box) { return box.volume > 1 ? WuVariance2(&box, table) : 0; };
        if (WuCut2(&boxes[next], &boxes[count + 1], table)) {
            ++count;
            variances[next] = varianceOf(boxes[next]);
            variances[count] = varianceOf(boxes[count]);
        } else {
            // Otherwise a box that cannot be cut would keep its variance and be chosen again each
            // time.
            variances[next] = 0;
        }
        // The search starts at 1 but the distance is taken from 0, which gives the box number
        // itself. Of equal variances the lower number wins.
        next = int32_t(std::max_element(variances + 1, variances + count + 1) - variances);
        // A picture of a single colour ends here in the first round: the cut fails, the variance
        // becomes 0 and count stays 1.
        if (variances[next] <= 0) break;
    }

    for (int32_t k = 1; k <= count; ++k) {
        const WuBox& box = boxes[k];
        // The boxes share out the cube without overlap, so each cell from 1 on gets exactly one
        // index.
        for (int32_t red = box.redLow + 1; red <= box.redHigh; ++red)
            for (int32_t green = box.greenLow + 1; green <= box.greenHigh; ++green)
                std::memset(cells + red * kRedStep + green * kGreenStep + box.blueLow + 1, k,
                            size_t(box.blueHigh - box.blueLow));
        const int32_t weight = boxSum<&WuMomentCell::weight>(box, table);
        // Cuts leave no half empty, so only the first box of a table without samples has weight 0.
        // Its palette entry stays as it was.
        if (!weight) continue;
        // Entries are blue, green, red and a fourth byte that is left alone. The division drops
        // the fraction: a sum of 7 over 2 samples gives 3.
        palette[4 * k] = uint8_t(boxSum<&WuMomentCell::blue>(box, table) / weight);
        palette[4 * k + 1] = uint8_t(boxSum<&WuMomentCell::green>(box, table) / weight);
        palette[4 * k + 2] = uint8_t(boxSum<&WuMomentCell::red>(box, table) / weight);
    }
}

}  // namespace

// Adds to what the table holds, so the caller has to clear it first. Blue comes first in a pixel.
void WuHistogram(int32_t width, int32_t height, const uint8_t* source, WuMomentCell* table, int32_t pitch) {
    const Pixels pixels = {source, pitch, width, height};
    // Every sum must hold the whole picture in white.
    constexpr int64_t kMostSamples = INT32_MAX / 255;
    const int64_t samples = int64_t{width / 2 + 1} * (height / 2 + 1);
    // Big pictures skip more rows. 8000 by 8000 would make 4001 * 4001 = 16008001 samples against
    // a limit of 8421504, so the quotient is 1 and the step 4. That leaves 2000 rows of 4000
    // samples, or 8000000.
    const int64_t rowStep = 2 * (samples / kMostSamples + 1);
    // Odd widths begin at column 1, so width 5 takes columns 1 and 3. A width of 1 would get no
    // sample that way and begins at 0.
    const int32_t firstColumn = width > 1 ? width & 1 : 0;
    // With 64 bits the last step past a very tall picture cannot overflow.
    for (int64_t y = 0; y < height; y += rowStep) {
        const uint8_t* row = pixels.row(int32_t(y));
        for (int32_t x = firstColumn; x < width; x += 2) {
            const int32_t blue = row[3 * ptrdiff_t{x}], green = row[3 * ptrdiff_t{x} + 1],
                          red = row[3 * ptrdiff_t{x} + 2];
            WuMomentCell& cell = table[wuCell(blue, green, red)];
            ++cell.weight;
            cell.red += red;
            cell.green += green;
            cell.blue += blue;
            cell.squares += blue * blue + green * green + red * red;
        }
    }
}

// done is 0 while pixels are counted and 1 once the table is filled. It must not be null.
void WuHistogramMask(int32_t width, int32_t height, const uint8_t* source, int32_t pitch, WuMomentCell* table,
                     const uint8_t*, int32_t, uint32_t* done) {
    *done = 0;
    WuHistogram(width, height, source, table, pitch);
    *done = 1;
}

// Works in place and just once for a histogram, as a second run would sum the sums.
void WuMoments(WuMomentCell* table) {
    const auto add = [](WuMomentCell& to, const WuMomentCell& from) {
        to.weight += from.weight;
        to.red += from.red;
        to.green += from.green;
        to.blue += from.blue;
        to.squares += from.squares;
    };
    for (int32_t red = 1; red < kWuSide; ++red) {
        // For each blue, the sum over this red plane of the greens so far and the blues up to it.
        WuMomentCell area[kWuSide] = {};
        for (int32_t green = 1; green < kWuSide; ++green) {
            WuMomentCell line = {};
            WuMomentCell* const row = table + red * kRedStep + green * kGreenStep;
            for (int32_t blue = 1; blue < kWuSide; ++blue) {
                // The cell has to be read before it is overwritten below. With weights 2 and 3 in
                // the first two cells of the first row, line becomes 2 and then 5.
                add(line, row[blue]);
                add(area[blue], line);
                // The red plane before is finished, so its cell plus the area of this plane is the
                // sum of the whole block. For red 1 it is the border plane, which must be zero.
                row[blue] = row[blue - kRedStep];
                add(row[blue], area[blue]);
            }
        }
    }
}

// These four need the running sums of WuMoments, not the histogram.
int32_t WuCubeStatR(const WuBox* box, const WuMomentCell* table) { return boxSum<&WuMomentCell::red>(*box, table); }
int32_t WuCubeStatG(const WuBox* box, const WuMomentCell* table) { return boxSum<&WuMomentCell::green>(*box, table); }
int32_t WuCubeStatB(const WuBox* box, const WuMomentCell* table) { return boxSum<&WuMomentCell::blue>(*box, table); }
int32_t WuCubeStatT(const WuBox* box, const WuMomentCell* table) { return boxSum<&WuMomentCell::weight>(*box, table); }

// Negative for a positive sum: added to the WuTopStat value of the same channel, it gives the part
// of the box up to that position.
int32_t WuBottomStatR(const WuBox* box, int32_t axis, const WuMomentCell* table) {
    return bottomSum<&WuMomentCell::red>(*box, axis, table);
}
int32_t WuBottomStatG(const WuBox* box, int32_t axis, const WuMomentCell* table) {
    return bottomSum<&WuMomentCell::green>(*box, axis, table);
}
int32_t WuBottomStatB(const WuBox* box, int32_t axis, const WuMomentCell* table) {
    return bottomSum<&WuMomentCell::blue>(*box, axis, table);
}
int32_t WuBottomStatT(const WuBox* box, int32_t axis, const WuMomentCell* table) {
    return bottomSum<&WuMomentCell::weight>(*box, axis, table);
}

int32_t WuTopStatR(const WuBox* box, int32_t axis, int32_t position, const WuMomentCell* table) {
    return topSum<&WuMomentCell::red>(*box, axis, position, table);
}
int32_t WuTopStatG(const WuBox* box, int32_t axis, int32_t position, const WuMomentCell* table) {
    return topSum<&WuMomentCell::green>(*box, axis, position, table);
}
int32_t WuTopStatB(const WuBox* box, int32_t axis, int32_t position, const WuMomentCell* table) {
    return topSum<&WuMomentCell::blue>(*box, axis, position, table);
}
int32_t WuTopStatT(const WuBox* box, int32_t axis, int32_t position, const WuMomentCell* table) {
    return topSum<&WuMomentCell::weight>(*box, axis, position, table);
}

double WuVariance(const WuBox* box) { return WuVariance2(box, PalTable); }
// The sum of squared distances from the mean, not divided by the count. Two samples that have only
// red, 0 and 10, give 100 - 10 * 10 / 2 = 50, which is 25 each. The box must not be empty.
double WuVariance2(const WuBox* box, const WuMomentCell* table) {
    const Sums whole = {double(WuCubeStatR(box, table)), double(WuCubeStatG(box, table)),
                        double(WuCubeStatB(box, table)), double(WuCubeStatT(box, table))};
    return squareSum(*box, table) - whole.quality();
}

double WuMaximize(const WuBox* box, int32_t axis, int32_t first, int32_t last, int32_t* cut, int32_t red, int32_t green,
                  int32_t blue, int32_t weight) {
    return WuMaximize2(box, axis, first, last, cut, red, green, blue, weight, PalTable);
}
// Tries each plane from first to last - 1 as the upper edge of the lower half. The squares add up
// to the same wherever the cut is, so the greatest sum of both qualities leaves the least
// variance. Parting reds of 0 and 10 gives 0 + 100, against 50 for the whole.
double WuMaximize2(const WuBox* box, int32_t axis, int32_t first, int32_t last, int32_t* cut, int32_t red,
                   int32_t green, int32_t blue, int32_t weight, const WuMomentCell* table) {
    const double bottomRed = WuBottomStatR(box, axis, table), bottomGreen = WuBottomStatG(box, axis, table),
                 bottomBlue = WuBottomStatB(box, axis, table), bottomWeight = WuBottomStatT(box, axis, table);
    double best = 0;
    *cut = -1;
    for (int32_t position = first; position < last; ++position) {
        Sums half = topSums(*box, axis, position, table);
        half = {half.red + bottomRed, half.green + bottomGreen, half.blue + bottomBlue, half.weight + bottomWeight};
        // An empty half would divide by 0 and become a box without a colour.
        if (half.weight == 0 || half.weight == weight) continue;
        const Sums rest = {red - half.red, green - half.green, blue - half.blue, weight - half.weight};
        const double quality = half.quality() + rest.quality();
        // If no position gets above 0, the cut stays -1. The first of equal positions wins.
        if (quality > best) {
            best = quality;
            *cut = position;
        }
    }
    return best;
}

int32_t WuCut(WuBox* box, WuBox* added) { return WuCut2(box, added, PalTable); }
// The box keeps the lower half and added gets the upper one. On 0 neither has changed.
int32_t WuCut2(WuBox* box, WuBox* added, const WuMomentCell* table) {
    const int32_t wholeRed = WuCubeStatR(box, table), wholeGreen = WuCubeStatG(box, table),
                  wholeBlue = WuCubeStatB(box, table), weight = WuCubeStatT(box, table);
    int32_t cutRed, cutGreen, cutBlue;
    const auto best = [&](int32_t axis, int32_t low, int32_t high, int32_t& cut) {
        // Starting at low + 1 and stopping before high leaves both halves at least one plane.
        return WuMaximize2(box, axis, low + 1, high, &cut, wholeRed, wholeGreen, wholeBlue, weight, table);
    };
    const double red = best(kWuRed, box->redLow, box->redHigh, cutRed);
    const double green = best(kWuGreen, box->greenLow, box->greenHigh, cutGreen);
    const double blue = best(kWuBlue, box->blueLow, box->blueHigh, cutBlue);
    const bool takesRed = red >= green && red >= blue;
    // Checking red is enough: green or blue is taken only when one of them exceeds red, which is
    // at least 0, so its cut was found.
    if (takesRed && cutRed < 0) return 0;

    *added = *box;
    // The cut plane is the inclusive high of one half and the exclusive low of the other, so it
    // belongs to the box alone.
    if (takesRed)
        added->redLow = box->redHigh = cutRed;
    else if (green >= red && green >= blue)
        added->greenLow = box->greenHigh = cutGreen;
    else
        added->blueLow = box->blueHigh = cutBlue;
    box->volume = volumeOf(*box);
    added->volume = volumeOf(*added);
    return 1;
}

// Clears the palette, 256 entries of 4 bytes, but not the table.
void wu_PaletteInit(const uint8_t* source, int32_t pitch, uint8_t* palette, int32_t width, int32_t height,
                    WuMomentCell* table) {
    std::memset(palette, 0, 1024);
    WuHistogram(width, height, source, table, pitch);
}

void wu_PaletteInitMask(const uint8_t* source, int32_t pitch, const uint8_t* mask, int32_t maskPitch, uint8_t* palette,
                        int32_t width, int32_t height, WuMomentCell* table, uint32_t* done) {
    std::memset(palette, 0, 1024);
    WuHistogramMask(width, height, source, pitch, table, mask, maskPitch, done);
}

void wu_GetPalette(const uint8_t* source, int32_t pitch, uint8_t* palette, uint8_t* cells, int32_t width,
                   int32_t height, int32_t colors) {
    std::memset(static_cast<void*>(PalTable), 0, sizeof(PalTable));
    wu_PaletteInit(source, pitch, palette, width, height, PalTable);
    wu_GetPalette2(source, palette, cells, width, height, colors, PalTable, nullptr);
}

void wu_GetPaletteMask(const uint8_t* source, int32_t pitch, uint8_t* palette, uint8_t* cells, const uint8_t* mask,
                       int32_t maskPitch, int32_t width, int32_t height, int32_t colors, uint8_t* transparentIndex,
                       uint32_t* done) {
    std::memset(static_cast<void*>(PalTable), 0, sizeof(PalTable));
    wu_PaletteInitMask(source, pitch, mask, maskPitch, palette, width, height, PalTable, done);
    wu_GetPalette2(source, palette, cells, width, height, colors, PalTable, transparentIndex);
}

// The table must hold a fresh histogram and holds running sums afterwards.
void wu_GetPalette2(const uint8_t*, uint8_t* palette, uint8_t* cells, int32_t, int32_t, int32_t, WuMomentCell* table,
                    uint8_t* transparentIndex) {
    WuMoments(table);
    buildPalette(table, palette, cells);
    // Boxes are numbered from 1, so no box has this index.
    if (transparentIndex) *transparentIndex = 0;
}
