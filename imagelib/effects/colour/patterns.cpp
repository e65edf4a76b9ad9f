/*
 * Changes pixels by a pattern that depends on their place in the picture: a 4 x 4 dither, a
 * relief, a grid or a screen of thresholds. A set-up function checks and limits the caller's
 * record and leaves what the kernel needs in the stage's state; dither has no record and goes
 * without. The kernels then get rows from changeChannelRows and take row.x and row.y modulo the
 * pattern's size, so the pattern goes on unbroken wherever a row starts. Relief and thresholds are
 * read from the caller's own pixels during processing.
 */
#include "imagelib/effects/colour/colour.h"
#include "imagelib/effects/colour/dither_tables.h"
#include "imagelib/effects/colour/luma.h"
#include "imagelib/effects/colour/states.h"
#include "imagelib/effects/pixel_rows.h"
#include "platform/types.h"

namespace effects {

namespace {

// With the chroma planes copied, the kernels change the luma alone, which reaches them as a row of
// one channel.
void copyChroma(Stage& stage) {
    if (!isRgb(stage.layout)) stage.chroma = PlaneRule::Copied;
}

// The full range flag is masked out, so a grey tile passes with or without it. Positive sizes are
// what the kernels' modulo relies on, and a pitch below the width, negative ones included, is
// refused.
bool isTile(const MBITMAP& picture) {
    return (picture.colorId & ~kYuvBt601Full) == kColorGray8 && picture.plane[0] && picture.width > 0 &&
           picture.height > 0 && picture.pitch[0] >= picture.width;
}

// --- Dither

Result dither(Stage& stage, const Band& band) {
    return changeChannelRows(stage.layout, band, [](PixelRow& row, int channels) {
        // One table for each place in a 4 x 4 square, picked by row and then by column, maps a
        // value to its dithered one. Pixel (5, 4) uses row 0 and column 1, and all its channels
        // share that table.
        const auto& tables = kDither[static_cast<size_t>(row.y % 4)];
        for (int k = 0; k < channels; ++k)
            for (int32_t i = 0; i < row.count; ++i)
                row.c[k][i] = tables[static_cast<size_t>((row.x + i) % 4)][row.c[k][i]];
    });
}

// --- Surface: the photo is printed on a relief

Result setUpSurface(Stage& stage, void* record) {
    const auto given = copyOf<MIPSurfaceParam>(record);
    // Checked before the state is made, so a refused tile leaves the stage without one.
    if (!isTile(given.relief)) return kBadArgument;
    SurfaceState* state;
    ZEL_TRY(makeState(stage, record, &state));
    // Only the pointer is kept, not the pixels, which is why the tile must outlive the handle.
    state->relief = given.relief.plane[0];
    state->width = given.relief.width;
    state->height = given.relief.height;
    state->pitch = given.relief.pitch[0];
    // As an unsigned number a negative softness is huge, so -1 ends up as 2 just like 5 does.
    state->softness = static_cast<int32_t>(std::min(static_cast<uint32_t>(given.softness), 2u));
    copyChroma(stage);
    return kOk;
}

// All channels move as far as the luma does.
Result surface(Stage& stage, const Band& band) {
    const auto& state = static_cast<const SurfaceState&>(*stage.state);
    return changeChannelRows(stage.layout, band, [&](PixelRow& row, int channels) {
        // The row is widened before it is multiplied by the pitch, so the offset into a large tile
        // is not computed in 32 bits.
        const uint8_t* const heights = state.relief + static_cast<ptrdiff_t>(row.y % state.height) * state.pitch;
        int32_t column = row.x % state.width;
        for (int32_t i = 0; i < row.count; ++i) {
            // Heights run from -128 to 127. The shift rounds down, so at softness 1 a height of 1
            // becomes 0 but -1 stays -1.
            const int32_t height = (heights[column] - 128) >> state.softness;
            if (++column == state.width) column = 0;
            const int32_t luma = channels == 1 ? row.c[0][i] : lumaOfParts(row.at(i));
            // The change is what the luma can really move within a byte, not the full height: luma
            // 200 on a height of 100 gives 55. Channels then move together, and each is limited
            // once more on its own.
            const int32_t change = toByte(luma + height) - luma;
            for (int k = 0; k < channels; ++k) row.c[k][i] = static_cast<uint8_t>(toByte(row.c[k][i] + change));
        }
    });
}

// --- Grid: each cell has two dark and two bright edges

Result setUpGrid(Stage& stage, void* record) {
    GridState* state;
    ZEL_TRY(makeState(stage, record, &state));
    // The kernel divides by the cell size, so zero and negative sizes must not get through; -7
    // becomes 2.
    state->cell = std::max(copyOf<MIPGridParam>(record).cell, 2);
    copyChroma(stage);
    return kOk;
}

// The order of the tests decides the corners. Row 0 and column 0 are the untouched gap between
// cells, then the dark upper edge wins over both sides, and the bright lower edge wins over the
// dark right one. In a cell of 2 the only changed pixel is (1, 1), where row 1 is also the last
// row, and it is dark.
int32_t edgeAt(int32_t x, int32_t y, int32_t cell) {
    constexpr int32_t kLight = 92;
    const int32_t last = cell - 1;
    if (!x || !y) return 0;
    if (y == 1) return -kLight;
    if (y == last || x == 1) return kLight;
    return x == last ? -kLight : 0;
}

Result grid(Stage& stage, const Band& band) {
    const int32_t cell = static_cast<const GridState&>(*stage.state).cell;
    return changeChannelRows(stage.layout, band, [&](PixelRow& row, int channels) {
        const int32_t y = row.y % cell;
        int32_t x = row.x % cell;
        for (int32_t i = 0; i < row.count; ++i) {
            const int32_t light = edgeAt(x, y, cell);
            // Counting on and wrapping by hand saves a division for each pixel.
            if (++x == cell) x = 0;
            for (int k = 0; k < channels; ++k) row.c[k][i] = static_cast<uint8_t>(toByte(row.c[k][i] + light));
        }
    });
}

// --- Threshold screen: black and white dots

struct ScreenState : EffectState {
    MBITMAP thresholds;
    int32_t width, height;  // of the scaled picture
    int64_t step;           // thresholds for a pixel, in 1024ths
};

Result setUpScreen(Stage& stage, void* record) {
    constexpr float kScales[] = {0.1f, 0.2f, 0.3f, 0.4f, 0.5f, 0.6f, 0.7f, 0.8f, 0.9f, 0.95f, 1,
                                 1.5f, 2,    3,    4,    5,    6,    7,    8,    9,    10};
    const auto given = copyOf<MIPThresholdParam>(record);
    if (!isTile(given.thresholds)) return kBadArgument;
    // The limited size plus 10 is an index from 0 to 20 into the 21 scales, so size 0 picks scale
    // 1 and size 2 picks scale 2.
    const float scale = kScales[std::clamp(given.size, -10, 10) + 10];
    ScreenState* state;
    ZEL_TRY(makeState(stage, record, &state));
    state->thresholds = given.thresholds;
    state->width = toI32(scale * static_cast<float>(given.thresholds.width));
    state->height = toI32(scale * static_cast<float>(given.thresholds.height));
    // The inverse of the scale, rounded: 512 at twice the size, 114 at nine times.
    state->step = toI32(1024 / scale + 0.5);
    // The kernel takes places modulo these sizes, so neither may be 0. A tile 9 pixels wide at a
    // tenth of its size comes to 0.9, which is cut to 0 and refused.
    return state->width && state->height ? kOk : kBadArgument;
}

// 24-bit pixels are weighed by the order of their bytes, so the two orders differ.
Result screen(Stage& stage, const Band& band) {
    const auto& state = static_cast<const ScreenState&>(*stage.state);
    const MBITMAP& thresholds = state.thresholds;
    // Rounded steps can lead beyond the last one.
    const auto placeOf = [&](int32_t pixel, int32_t count) {
        // For a tile of 57 columns at nine times its size, pixel 512 gives 512 x 114 >> 10 = 57,
        // one past the last column, so it is held at 56. The product is made in 64 bits because
        // the step can reach 10240.
        return static_cast<ptrdiff_t>(std::min<int64_t>((state.step * pixel) >> 10, count - 1));
    };
    const bool isRedFirst = stage.layout.colorId == kColorRgb24;
    return changeChannelRows(stage.layout, band, [&](PixelRow& row, int channels) {
        const uint8_t* const line =
            thresholds.plane[0] + placeOf(row.y % state.height, thresholds.height) * thresholds.pitch[0];
        int32_t column = row.x % state.width;
        for (int32_t i = 0; i < row.count; ++i) {
            Pixel pixel = row.at(i);
            // Only the copy used for weighing is swapped; the row itself gets the same value in
            // each channel.
            if (isRedFirst) std::swap(pixel.c[0], pixel.c[2]);
            const int32_t luma = channels == 1 ? row.c[0][i] : Yuv10::luma(pixel);
            // A pixel equal to its threshold turns black, so a threshold of 255 gives black for
            // any luma that fits a byte.
            const uint8_t color = luma > line[placeOf(column, thresholds.width)] ? 255 : 0;
            if (++column == state.width) column = 0;
            for (int k = 0; k < channels; ++k) row.c[k][i] = color;
        }
    });
}

constexpr Effect onAnyLayout(uint32_t id, uint32_t recordSize, Result (*setUp)(Stage&, void*), Kernel kernel) {
    return {.id = id,
            .recordSize = recordSize,
            .setUp = setUp,
            .slow = kernel,
            .forRgb = true,
            .forYuv = true,
            .forGray = true,
            .keepsArea = true};
}

}  // namespace

std::span<const Effect> patternEffects() {
    // Static storage keeps the table alive behind the returned span.
    static constexpr Effect kEffects[] = {
        {.id = kEffectDither,
         .changes = isRgbOrGray,
         .slow = dither,
         .forRgb = true,
         .forGray = true,
         .keepsArea = true},
        onAnyLayout(kEffectSurface, sizeof(MIPSurfaceParam), setUpSurface, surface),
        onAnyLayout(kEffectGrid, sizeof(MIPGridParam), setUpGrid, grid),
        onAnyLayout(kEffectSurface2, sizeof(MIPSurfaceParam), setUpSurface, surface),
        {.id = kEffectThresholdScreen,
         .recordSize = sizeof(MIPThresholdParam),
         .changes =
             [](const PixelLayout& layout) { return isGray(layout) || (isRgb(layout) && layout.bitsPerPixel == 24); },
         .setUp = setUpScreen,
         .slow = screen,
         .forRgb = true,
         .forYuv = true,
         .forGray = true,
         .keepsArea = true},
    };
    return kEffects;
}

}  // namespace effects
