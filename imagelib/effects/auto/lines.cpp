/*
 * Measures and corrects pixels line by line, and builds corrections of whole pictures on that. The
 * line routines check their pointers, then read or write one row. The picture functions count a
 * histogram first, derive a single table from it, and send each row through s_LinearBri1;
 * sharpening instead hands each inner row and its two neighbours to MIPSharpenProcess. Nothing is
 * kept between calls, so a caller that measures a picture by lines owns the histograms and sums
 * and must clear them beforehand.
 */
#include "imagelib/effects/auto/lines.h"

#include <bit>

#include "imagelib/effects/auto/auto.h"
#include "imagelib/effects/auto/measure.h"

using namespace effects;

namespace {

constexpr int32_t kBytes = 3;

// What every line routine needs before it touches a pixel.
template <class... Others>
bool areGiven(const uint8_t* const* source, const MIPLine* line, const Others*... others) {
    // The order matters: source is tested before it is followed. Of the others only the outer
    // pointer is tested, so routines that write must test *destination themselves.
    return source && *source && line && (... && others);
}

// One row needs no pitch. The cast lets a source line be counted as a bitmap; only a destination
// may be written through the result.
MBITMAP bitmapOf(const uint8_t* row, const MIPLine& line) {
    return {line.colorId, line.width, 1, {}, {const_cast<uint8_t*>(row)}};
}

bool is565(uint32_t colorId) { return colorId == kColorRgb565 || colorId == kColorBgr565; }

// The square root by an estimate from the bits of the number, and two of Newton's steps. It comes out a little too
// small.
float rootOf(float value) {
    float inverse = std::bit_cast<float>(0x5F3759DF - (std::bit_cast<uint32_t>(value) >> 1));
    // Zero stays zero: the product with value vanishes, the estimate just grows by 1.5 twice, and
    // the last multiplication makes it 0. Negative numbers must not get here.
    for (int step = 0; step < 2; ++step) inverse *= 1.5f - 0.5f * value * inverse * inverse;
    return value * inverse;
}

// The bytes lie blue first, while luma15 takes red first.
int32_t lumaAt(const uint8_t* pixel) { return luma15({{pixel[2], pixel[1], pixel[0]}}); }

// What the two gradients need of a column of three pixels.
struct Column {
    // The column's sum with the middle counted twice, for the gradient across, and top minus
    // bottom, for the gradient down.
    int32_t smooth, difference;
};
Column columnAt(const uint8_t* const* rows, int32_t x) {
    const size_t at = static_cast<size_t>(x) * kBytes;
    const int32_t above = lumaAt(rows[0] + at), below = lumaAt(rows[2] + at);
    return {above + 2 * lumaAt(rows[1] + at) + below, above - below};
}

}  // namespace

Result MIPGetHistory(const uint8_t* const* source, const MIPLine* line, uint8_t* const*, uint32_t,
                     uint32_t* histogram) {
    if (!areGiven(source, line, histogram)) return kBadArgument;
    // Other colour ids are no error: the histogram stays as it was.
    if (line->colorId != kColorBgr24 && line->colorId != kColorRgb24 && !is565(line->colorId)) return kOk;
    const Bins luma = countLuma(bitmapOf(*source, *line));
    for (size_t i = 0; i < luma.size(); ++i) histogram[i] += luma[i];
    return kOk;
}

Result MIPAutoLevelParam(const uint8_t* const* source, const MIPLine* line, uint8_t* const*, uint32_t, uint32_t* byte2,
                         uint32_t* byte1, uint32_t* byte0) {
    if (!areGiven(source, line, byte2, byte1, byte0)) return kBadArgument;
    const uint8_t* pixel = *source;
    for (int32_t x = 0; x < line->width; ++x, pixel += kBytes) {
        // The three histograms may be one and the same, as MIPAutoContrastParam passes them. Each
        // pixel then adds three counts.
        ++byte0[pixel[0]];
        ++byte1[pixel[1]];
        ++byte2[pixel[2]];
    }
    return kOk;
}

Result MIPAutoContrastParam(const uint8_t* const* source, const MIPLine* line, uint8_t* const* destination,
                            uint32_t word, uint32_t* histogram) {
    return MIPAutoLevelParam(source, line, destination, word, histogram, histogram, histogram);
}

Result MIPColorTemperature(const uint8_t* const* source, const MIPLine* line, uint8_t* const*, uint32_t, int32_t* sumCr,
                           int32_t* sumCb, int32_t* count) {
    if (!areGiven(source, line, sumCr, sumCb, count)) return kBadArgument;
    const auto isNearlyGrey = [](int32_t chroma) { return chroma >= -99 && chroma <= 100; };
    const uint8_t* pixel = *source;
    for (int32_t x = 0; x < line->width; ++x, pixel += kBytes) {
        const int32_t red = pixel[2], green = pixel[1], blue = pixel[0];
        // Dark pixels tell too little of the light's colour to count.
        if (lumaOfParts({{red, green, blue}}) <= 150) continue;
        // The casts cut towards zero: red 200, green 180 and blue 170 give -8.37 and so a cb of
        // -8.
        const auto cb = static_cast<int32_t>(-0.1687 * red - 0.3313 * green + 0.5 * blue);
        const auto cr = static_cast<int32_t>(0.5 * red - 0.4187 * green - 0.0813 * blue);
        if (!isNearlyGrey(cb) || !isNearlyGrey(cr)) continue;
        *sumCr += cr;
        *sumCb += cb;
        // Counted together with the sums, so that sum / count is the mean chroma. The count can
        // stay 0, which a caller must test before dividing.
        ++*count;
    }
    return kOk;
}

Result MIPAutoLevel(const uint8_t* const* source, const MIPLine* line, uint8_t* const* destination, uint32_t,
                    double scale2, double offset2, double scale1, double offset1, double scale0, double offset0) {
    if (!areGiven(source, line, destination) || !*destination) return kBadArgument;
    // The arguments begin with byte 2, the arrays with byte 0, so that k is both the place in the
    // pixel and the index.
    const double scales[] = {scale0, scale1, scale2}, offsets[] = {offset0, offset1, offset2};
    for (int32_t x = 0; x < line->width; ++x)
        for (size_t k = 0; k < 3; ++k) {
            const size_t at = static_cast<size_t>(x) * kBytes + k;
            (*destination)[at] = static_cast<uint8_t>(toByte(toI32((*source)[at] * scales[k] + offsets[k])));
        }
    return kOk;
}

Result s_LinearBri1(const uint8_t* const* source, const MIPLine* line, uint8_t* const* destination, uint32_t,
                    const uint8_t* table) {
    if (!areGiven(source, line, destination, table) || !*destination) return kBadArgument;
    // A negative width would turn into a huge size_t, so it counts as an empty line.
    const size_t width = static_cast<size_t>(std::max(line->width, 0));
    if (is565(line->colorId)) {
        const MBITMAP target = bitmapOf(*destination, *line);
        // The lookup works in place, so the pixels have to be in the destination first. Source and
        // destination may be the same line, which memmove allows and memcpy doesn't.
        std::memmove(*destination, *source, width * 2);
        Table copy;
        std::copy_n(table, copy.size(), copy.begin());
        lookUpRgb(target, {copy, copy, copy});
        return kOk;
    }
    for (size_t i = 0; i < width * kBytes; ++i) (*destination)[i] = table[(*source)[i]];
    return kOk;
}

Result MIPSharpenProcess(const uint8_t* const* source, const MIPLine* line, uint8_t* const* destination, uint32_t,
                         int32_t threshold, const uint8_t* const* rows, double amount) {
    if (!areGiven(source, line, destination, rows) || !*destination || !rows[0] || !rows[1] || !rows[2])
        return kBadArgument;
    if (line->width < 1) return kOk;
    // The whole line is copied first, because the first and last pixels have no neighbour on one
    // side and the loop skips pixels below the threshold.
    std::memcpy(*destination, *source, static_cast<size_t>(line->width) * kBytes);
    if (line->width < 3) return kOk;
    // Three columns slide along the line, so each is computed once. The loop sets left before
    // reading it. Column 1 exists because narrower lines have returned above.
    Column left, middle = columnAt(rows, 0), right = columnAt(rows, 1);
    for (int32_t x = 1; x + 1 < line->width; ++x) {
        left = middle;
        middle = right;
        right = columnAt(rows, x + 1);
        // Lumas up to 255 keep each gradient within 1020, so the sum of the squares stays near 2
        // million and fits 32 bits.
        const int32_t across = right.smooth - left.smooth,
                      down = left.difference + 2 * middle.difference + right.difference;
        const int32_t gradient = toByte(toI32(rootOf(static_cast<float>(across * across + down * down))));
        if (gradient <= threshold) continue;
        // A gradient of 255 with an amount of 5 adds 5. The mask keeps the addend from 0 to 255,
        // so the sum below needs only an upper limit.
        const int32_t more = toI32(gradient * amount / 255) & 255;
        uint8_t* const pixel = *destination + static_cast<size_t>(x) * kBytes;
        // Gradients come from the rows and brightening goes to the copy, so a brightened pixel
        // doesn't change the gradient of the next one.
        for (int k = 0; k < 3; ++k) pixel[k] = static_cast<uint8_t>(std::min(pixel[k] + more, 255));
    }
    return kOk;
}

Result MdBitmapBrightnessAnalysis(const MBITMAP* image, int32_t* brightness, int32_t* contrast) {
    if (!image || !brightness || !contrast) return kBadArgument;
    const bool isTaken = image->colorId == kColorBgr24 || image->colorId == kColorRgb24;
    if (isTaken && (!hasPixels(*image) || !image->plane[0])) return kBadArgument;
    // What is said of a picture that can't be measured.
    const Tones tones = isTaken ? tonesOf(*image) : Tones{12, 64, 0};
    *brightness = toI32(tones.mean / 2.55f);
    *contrast = toI32(tones.deviation / 1.28f);
    return isTaken ? kOk : kUnsupported;
}

namespace effects {

namespace {

void mapLines(const MBITMAP& source, const MBITMAP& destination, const Table& table) {
    const MIPLine line = {source.colorId, source.width};
    for (int32_t y = 0; y < source.height; ++y) {
        const uint8_t* const from = rowOf(source, 0, y);
        uint8_t* const to = rowOf(destination, 0, y);
        s_LinearBri1(&from, &line, &to, 0, table.data());
    }
}

// Used where a picture needs no correction: the destination still has to be filled, as it may be
// another picture.
Table unchangedTable() {
    return tableOf([](int32_t i) { return i; });
}

}  // namespace

Tones tonesOf(const MBITMAP& image) {
    const Bins luma = countLuma(image);
    // At least 1, so that a picture without pixels gives zeros instead of a division by zero.
    const auto pixels = static_cast<double>(std::max<int64_t>(countOf(luma), 1));
    const double mean = static_cast<double>(sumOf(luma)) / pixels;
    double squares = 0, bright = 0;
    for (int i = 0; i < 256; ++i) {
        // The bins hold all that the deviation needs, so the pixels aren't read a second time.
        squares += luma[i] * (i - mean) * (i - mean);
        if (i >= 128) bright += luma[i];
    }
    return {mean, rootOf(static_cast<float>(squares / pixels)), 100 * bright / pixels};
}

void DarkImage_AutoFix(const MBITMAP& source, const MBITMAP& destination) {
    constexpr double kBrightEnough = 5;
    const Tones tones = tonesOf(source);
    if (tones.bright >= kBrightEnough) return mapLines(source, destination, unchangedTable());
    const int32_t gain = toI32((tones.mean * 0.005 + 1) * 1024);
    // Fixed point with 10 bits: 10240 lifts each value by 10. A mean of 60 gives a gain of 1.3, so
    // 0 becomes 10 and 100 becomes 139.
    mapLines(source, destination, tableOf([&](int32_t i) { return (10240 + i * gain) >> 10; }));
}

void autoContrast(const MBITMAP& source, const MBITMAP& destination, double clip) {
    Bins values = {};
    for (const Bins& channel : countRgb(source))
        for (size_t i = 0; i < values.size(); ++i) values[i] += channel[i];
    const auto total = static_cast<double>(countOf(values));
    // The first bin from an end behind which more than the share lies.
    const auto binsUntil = [&](double percent, auto first) {
        int64_t sum = 0;
        int32_t bins = 0;
        // With 0 percent the loop still passes empty bins, since a sum of 0 is not above 0.
        // Without pixels, 0 / 0 compares false and ends it at once; the levels are then 0 and 255,
        // which change nothing.
        while (bins < 256 && 100 * static_cast<double>(sum) / total <= percent) {
            sum += *first++;
            ++bins;
        }
        return bins;
    };
    const int32_t low = binsUntil(0.1, values.begin()), high = 255 - binsUntil(clip, values.rbegin());
    // A flat picture of 90 gives 91 and 89. Such crossed levels would turn the scale negative, and
    // equal ones would divide by zero.
    if (high <= low) return mapLines(source, destination, unchangedTable());
    // The offset is -low * scale, so low becomes 0 and high 255.
    const double scale = 255.0 / (high - low), offset = low * 255.0 / (low - high);
    mapLines(source, destination, tableOf([&](int32_t i) { return toI32(i * scale + offset); }));
}

void sharpen(const MBITMAP& source, const MBITMAP& destination, double amount) {
    constexpr int32_t kThreshold = 160;
    const MIPLine line = {source.colorId, source.width};
    for (int32_t y = 0; y < source.height; ++y) {
        const uint8_t* const from = rowOf(source, 0, y);
        uint8_t* const to = rowOf(destination, 0, y);
        // The first and last rows lack a neighbour and are copied. A picture of one row is caught
        // by the first test.
        if (y == 0 || y + 1 == source.height) {
            std::memcpy(to, from, static_cast<size_t>(source.width) * kBytes);
            continue;
        }
        // All three rows come from the source. Written in place, the row above would already be
        // sharpened.
        const uint8_t* const rows[] = {rowOf(source, 0, y - 1), from, rowOf(source, 0, y + 1)};
        MIPSharpenProcess(&from, &line, &to, 0, kThreshold, rows, amount);
    }
}

}  // namespace effects
