/*
 * Turns pixels into histograms of 256 bins, and histograms into levels and look-up tables. The
 * counting functions fill two histograms in turn and add them up at the end; the analysis then
 * reads bins and no pixels. Levels, weakened by easeIn where a photo needs less, become a gain and
 * an offset in stretchOf, and tableOf makes one entry of them for each byte value. Nothing is kept
 * between calls.
 */
#include "imagelib/effects/auto/measure.h"

#include <cmath>
#include <numeric>

#include "imagelib/effects/auto/auto.h"
#include "imagelib/pixels/planes.h"
#include "imagelib/pixels/wide_registers.h"

// The table needs room for 768 bytes. Entry i stands for the value i - 256, so a caller adds 256
// to a value from -256 to 511 and reads it limited to a byte.
void Create_ClipTable(uint8_t* table) {
    if (!table) return;
    for (int32_t i = 0; i < 768; ++i) table[i] = static_cast<uint8_t>(effects::toByte(i - 256));
}

namespace effects {

namespace {

Bins joined(Bins sum, const Bins& other) {
    for (size_t i = 0; i < sum.size(); ++i) sum[i] += other[i];
    return sum;
}

}  // namespace

// __restrict promises that luma doesn't overlap the row, so several pixels can be worked on at
// once. It needs room for row.count values.
ZEL_WIDE void lumaOf(const PixelRow& row, uint8_t* __restrict luma) {
    for (int32_t i = 0; i < row.count; ++i) luma[i] = static_cast<uint8_t>(luma15(row.at(i)));
}

Bins countLuma(const Photo& photo) {
    Bins turns[2] = {};
    forEachRow(photo, [&](const PixelRow& row) {
        uint8_t luma[PixelRow::kMost];
        lumaOf(row, luma);
        forEachInTurn(row.count, [&](int32_t i, int turn) { ++turns[turn][luma[i]]; });
    });
    return joined(turns[0], turns[1]);
}

Bins countBytes(const MBITMAP& image) {
    Bins turns[2] = {};
    // A picture without pixels may come with a null first plane, so the width is checked before a
    // row address is formed.
    for (int32_t y = 0; image.width > 0 && y < image.height; ++y) {
        const uint8_t* const row = rowOf(image, 0, y);
        forEachInTurn(image.width, [&](int32_t x, int turn) { ++turns[turn][row[x]]; });
    }
    return joined(turns[0], turns[1]);
}

bool isReadableLuma(const MBITMAP* image) {
    if (!isReadable(image)) return false;
    PlaneLayout layout;
    // If of() returns nonzero there is no layout to check against, and the picture passes.
    return PlaneLayout::of(image->colorId, &layout) || layout.lineBytes(0, image->width) >= image->width;
}

bool areYuvPlanes(const MBITMAP* image, uint8_t* const* planes, int32_t chromaStep) {
    if (!isReadableLuma(image) || !planes) return false;
    for (int p = 0; p < 3; ++p)
        if (!image->plane[p] || !planes[p]) return false;
    PlaneLayout layout;
    if (PlaneLayout::of(image->colorId, &layout) || layout.planes == 1) return true;
    // Odd sizes round up: 5 pixels need 3 chroma columns, which is 6 bytes at a step of 2, and 5
    // lines need 3 chroma lines.
    return layout.lineBytes(1, image->width) >= ceilDiv(image->width, 2) * chromaStep &&
           layout.lines(1, image->height) >= ceilDiv(image->height, 2);
}

RgbCounts RgbCounters::joined() const {
    RgbCounts sum;
    for (int c = 0; c < 3; ++c) sum[c] = effects::joined(turns[0][c], turns[1][c]);
    return sum;
}

RgbCounts countRgb(const MBITMAP& image) {
    PixelLayout layout;
    RgbCounters counters;
    if (mbf_GetPixInfo(image.colorId, &layout) == kOk && isRgb(layout))
        forEachRgb(layout, image, [&](const Pixel& pixel, int turn) { counters.count(pixel, turn); });
    return counters.joined();
}

bool isPlain(const RgbCounts& counts) {
    return std::ranges::all_of(counts, [](const Bins& bins) {
        // With all of 1000 pixels at 20 the limit is 6, low becomes 21, and bins 0 to 36 are added
        // up. A histogram without counts isn't plain, as 0 > 0 fails.
        const int32_t end = std::min(getLimLevel(bins, 0, 0.006).low + 16, 256);
        return 10 * std::accumulate(bins.begin(), bins.begin() + end, int64_t{0}) > 9 * countOf(bins);
    });
}

// The type of the start value is the type of the sum; a plain 0 would add up in 32 bits.
int64_t countOf(const Bins& bins) { return std::accumulate(bins.begin(), bins.end(), int64_t{0}); }

int64_t sumOf(const Bins& bins) {
    int64_t sum = 0;
    for (size_t i = 0; i < bins.size(); ++i) sum += static_cast<int64_t>(i) * bins[i];
    return sum;
}

int64_t squaresAround(const Bins& bins, int64_t value) {
    int64_t sum = 0;
    for (int64_t i = 0; i < 256; ++i) sum += (i - value) * (i - value) * bins[i];
    return sum;
}

Levels getLimLevel(const Bins& bins, double highShare, double lowShare) {
    const auto total = static_cast<double>(countOf(bins));
    // How many bins it takes to hold more than the share; all of them count as none.
    const auto binsAbove = [&](double share, auto first) {
        const auto limit = static_cast<int64_t>(total * share);
        // Without the test for 0 the limit would be 0, and the empty bins at the end would be cut
        // off.
        if (limit < 0 || share == 0) return 0;
        int64_t sum = 0;
        // Stops after 255 bins: if only the last one exceeds the limit, nothing is cut.
        for (int32_t used = 1; used < 256; ++used)
            if ((sum += *first++) > limit) return used;
        return 0;
    };
    return {255 - binsAbove(highShare, bins.rbegin()), binsAbove(lowShare, bins.begin())};
}

Levels endsOf(const Bins& bins) {
    // Below 10,000 counts this is 0, and just the empty bins at both ends are skipped. With
    // 1,000,000 counts it is 100: if bins 255, 254 and 253 hold 60, 30 and 5000, high ends at 253.
    const int64_t few = countOf(bins) / 10'000;
    Levels ends = {255, 0};
    for (int64_t sum = bins[255]; sum <= few && ends.high > 0; sum += bins[ends.high]) --ends.high;
    for (int64_t sum = bins[0]; sum <= few && ends.low < 255; sum += bins[ends.low]) ++ends.low;
    return ends;
}

Levels endsOf(const RgbCounts& counts) {
    const Levels red = endsOf(counts[0]), green = endsOf(counts[1]), blue = endsOf(counts[2]);
    return {std::max({red.high, green.high, blue.high}), std::min({red.low, green.low, blue.low})};
}

LightRange::LightRange(const Photo& photo) {
    Bins turns[2] = {};
    RgbCounters colors;
    forEachRow(photo, [&](const PixelRow& row) {
        uint8_t values[PixelRow::kMost];
        lumaOf(row, values);
        forEachInTurn(row.count, [&](int32_t i, int turn) {
            ++turns[turn][values[i]];
            colors.count(row.at(i), turn);
        });
    });
    luma = joined(turns[0], turns[1]);
    // The ends come from the colour channels here, while the constructor from bins takes them from
    // the luma.
    ends = endsOf(colors.joined());
}

Levels easeIn(Levels levels, Levels ends) {
    // It sets in behind so many unused levels, and grows until it is whole.
    constexpr int32_t kNone = 30, kWhole = 95;
    // Ends of 200 and 10 leave 55 values unused, so 25/65 of the change remains: levels of 190 and
    // 26 become 230 and 10. Up to 30 unused values give 255 and 0, from 95 on the levels pass
    // unchanged.
    const int32_t unused = std::clamp(std::max(ends.low, 255 - ends.high), kNone, kWhole);
    const auto part = [&](int32_t change) { return change * (unused - kNone) / (kWhole - kNone); };
    return {255 - part(255 - levels.high), part(levels.low)};
}

Stretch stretchOf(Levels levels) {
    if (levels.high == levels.low) return {};
    const double width = static_cast<double>(levels.high) - levels.low;
    // Levels of 230 and 26 give a gain of 1280 and an offset of -33280, so 26 maps to 0 and 230 to
    // 261120 / 1024 = 255.
    return {toI32(255.0 / width * 1024), toI32(levels.low * 255.0 / -width * 1024)};
}

std::array<uint8_t, 256> tableOf(const Stretch& stretch) {
    std::array<uint8_t, 256> table;
    for (int64_t i = 0; i < 256; ++i)
        table[i] = static_cast<uint8_t>(std::clamp<int64_t>((stretch.offset + i * stretch.gain) >> 10, 0, 255));
    return table;
}

}  // namespace effects
