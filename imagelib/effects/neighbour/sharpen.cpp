/*
 * Sharpens by moving each sample away from the mean of the 3 x 3 pixels around it. Setting up
 * limits the strength and derives one factor from it, or a strength for each row of 565 pictures.
 * Whole-byte layouts go through sharpenRow, 565 has a rule of its own that acts on strong edges,
 * and a plain pixel loop does the same sum as sharpenRow. In YUV pictures only luma changes.
 */
#include "imagelib/effects/colour/luma.h"
#include "imagelib/effects/neighbour/neighbour.h"
#include "imagelib/effects/neighbour/states.h"
#include "imagelib/effects/neighbour/unsharp_mask.h"
#include "imagelib/effects/pixel_drivers.h"
#include "imagelib/pixels/wide_registers.h"

namespace effects {

namespace {

// The strength was meant to grow towards the edges, but takes the row for a column. Callers know it so.
Result setRowStrengths(SharpenState& state, const Size& image) {
    state.rowStrengths.reset(new (std::nothrow) int32_t[static_cast<size_t>(image.height)]);
    if (!state.rowStrengths) return kNoMemory;
    const auto square = [](int64_t value) { return value * value; };
    const int64_t strength = state.record.strength;
    // At least 1, since a picture of one pixel would give 2 >> 2 = 0 and a division by zero.
    const int64_t diagonal = std::max<int64_t>((square(image.width) + square(image.height)) >> 2, 1);
    for (int32_t y = 0; y < image.height; ++y) {
        const int64_t distance = square(y - (image.width >> 1)) + (square(image.height) >> 2);
        const auto more = static_cast<int64_t>(static_cast<double>(strength) * static_cast<double>(distance) /
                                               static_cast<double>(diagonal));
        // For 5 x 3 pixels at strength 100, row 1 has a distance of 1 + 2 = 3 and a diagonal of 8.
        // That makes 37 more, and 137 x 384 >> 8 = 205.
        state.rowStrengths[static_cast<size_t>(y)] = static_cast<int32_t>(((more + strength) * 384) >> 8);
    }
    return kOk;
}

Result setUpSharpen(Stage& stage, void* record) {
    SharpenState* state;
    ZEL_TRY(makeState(stage, record, &state));
    // Limited first, because the factor and the row strengths are both derived from it.
    state->record.strength = std::clamp(state->record.strength, 0, 100);
    state->factor = unsharpFactor(state->record.strength);
    if (!isRgb(stage.layout)) stage.chroma = PlaneRule::Copied;
    return is565(stage.layout) ? setRowStrengths(*state, stage.image) : kOk;
}

// Columns are held between `left` and `right` here, while the rows above and below are left to
// band.from.
template <class Pixels>
Pixel sumAround(const Pixels& pixels, const Band& band, int32_t x, int32_t y, int32_t left, int32_t right) {
    Pixel sum = {};
    for (int32_t row = y - 1; row <= y + 1; ++row)
        for (int32_t column = x - 1; column <= x + 1; ++column) {
            const Pixel pixel = pixels.read(band.from, std::clamp(column, left, right - 1), row);
            for (int k = 0; k < 3; ++k) sum.c[k] += pixel.c[k];
        }
    return sum;
}

constexpr int32_t sharpened(int32_t value, int32_t sum, int32_t factor) {
    // 3640 / 32768 is a little less than a ninth, so the mean can come out one too low: nine times
    // 77 is 693, which gives 76. sharpenRow uses this same function, and that keeps both loops
    // equal to the byte.
    const int32_t mean = (sum * 3640) >> 15;
    return toByte(mean + ((factor * (value - mean) + 32768) >> 16));
}

Result sharpen(Stage& stage, const Band& band) {
    const int32_t factor = static_cast<const SharpenState&>(*stage.state).factor;
    return changePixels(stage.layout, band, [&](const auto& pixels, Pixel& pixel, int32_t x, int32_t y) {
        const Pixel sum = sumAround(pixels, band, x, y, band.area.left, band.area.right);
        for (int k = 0; k < 3; ++k) pixel.c[k] = sharpened(pixel.c[k], sum.c[k], factor);
    });
}

// Whole bytes. Alpha goes through the filter and is put back.
Result sharpenBytes(Stage& stage, const Band& band) {
    const int32_t factor = static_cast<const SharpenState&>(*stage.state).factor;
    const int32_t step = stage.layout.sampleBytes[0];
    const auto [left, top, right, bottom] = band.area;
    const size_t before = static_cast<size_t>(left) * static_cast<size_t>(step);
    // In bytes, not pixels: sharpenRow finds the same channel of the next pixel `step` bytes on.
    const int32_t count = (right - left) * step;
    for (int32_t y = top; y < bottom; ++y) {
        const uint8_t* const row = band.from[0][y] + before;
        uint8_t* const to = band.to[0][y] + before;
        sharpenRow(to, band.from[0][y - 1] + before, row, band.from[0][y + 1] + before, count, step, factor);
        if (step == 4)
            for (size_t i = alphaByte(stage.layout); i < static_cast<size_t>(count); i += 4) to[i] = row[i];
    }
    return kOk;
}

// Only where edges are strong, and by the same amount in all channels.
Result sharpen565(Stage& stage, const Band& band) {
    const int32_t* const strengths = static_cast<const SharpenState&>(*stage.state).rowStrengths.get();
    return changePixels(stage.layout, band, [&](const auto& pixels, Pixel& pixel, int32_t x, int32_t y) {
        // The columns end with the picture here and not with the band, unlike in the two loops
        // above.
        Pixel edges = sumAround(pixels, band, x, y, 0, stage.image.width);
        // Nine times the pixel less the sum of all nine is the sum of its differences from its
        // eight neighbours.
        for (int k = 0; k < 3; ++k) edges.c[k] = 9 * pixel.c[k] - edges.c[k];
        const int32_t edge = lumaInSingle(edges), luma = lumaInSingle(pixel);
        if (std::abs(edge) <= 48) return;
        // Luma is limited before the change is taken, so the change never asks for more than black
        // or white. Single channels can still pass the ends and are limited again.
        const int32_t change = toByte(luma + ((edge * strengths[y]) >> 8)) - luma;
        for (int32_t& value : pixel.c) value = toByte(value + change);
    });
}

constexpr FastKernel kKernels[] = {{hasByteSamples, sharpenBytes}, {is565, sharpen565}};

}  // namespace

// `count` is a multiple of `step`, and `to` must not overlap the three rows. A box sum is built in
// two passes, first down the columns and then across, so each column is added up once for the
// three pixels that use it.
ZEL_WIDE void sharpenRow(uint8_t* __restrict to, const uint8_t* __restrict above, const uint8_t* __restrict row,
                         const uint8_t* __restrict below, int32_t count, int32_t step, int32_t factor) {
    // 1020 divides by 1, 3 and 4, so no pixel is split between pieces.
    constexpr int32_t kMost = 1020, kMostStep = 4;  // whole pixels of any size
    uint16_t sums[kMost + 2 * kMostStep];           // of three rows, from one pixel before the piece to one behind it
    for (int32_t begin = 0; begin < count; begin += kMost) {
        const int32_t size = std::min(kMost, count - begin);
        // Inside the row a piece also reads the real pixel before and behind it. With 1021 bytes
        // of grey the first piece reads up to byte 1020, and the second starts again from byte
        // 1019.
        const int32_t first = begin ? -step : 0, end = std::min(size + step, count - begin);
        for (int32_t i = first; i < end; ++i)
            sums[i + step] = static_cast<uint16_t>(above[begin + i] + row[begin + i] + below[begin + i]);
        // At the two ends of the row there is no such pixel, and the outermost sums are repeated.
        // Both can happen in one piece, even for a row of a single pixel.
        for (int32_t i = 0; i < step; ++i) {
            if (begin == 0) sums[i] = sums[i + step];
            if (end == size) sums[size + step + i] = sums[size + i];
        }
        for (int32_t i = 0; i < size; ++i)
            to[begin + i] =
                static_cast<uint8_t>(sharpened(row[begin + i], sums[i] + sums[i + step] + sums[i + 2 * step], factor));
    }
}

std::span<const Effect> sharpenEffects() {
    // The window of one pixel is as far as the loops read to each side; a larger filter needs a
    // larger window. The table is static because the span points to it after the return.
    static constexpr Effect kEffects[] = {
        {.id = kEffectSharpen,
         .recordSize = sizeof(MIPSharpenParam),
         .setUp = setUpSharpen,
         .window = [](const Stage&) { return Window::around(1); },
         .fast = kKernels,
         .slow = sharpen,
         .forRgb = true,
         .forYuv = true,
         .forGray = true},
    };
    return kEffects;
}

}  // namespace effects
