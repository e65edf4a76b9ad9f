/*
 * Changes pixels by where they lie in the picture: a spotlight, a grey surround, a glow and a
 * diagonal rainbow. Set-up turns the picture's size, and the record where there is one, into
 * whole-number factors or tables kept in the stage's state. The band functions read them by
 * picture coordinates, so bands do not depend on each other. The two circle effects share
 * setUpSpot and the squared distance, which spares a square root for each pixel.
 */
#include <cmath>

#include "imagelib/effects/colour/colour.h"
#include "imagelib/effects/colour/luma.h"
#include "imagelib/effects/colour/states.h"
#include "imagelib/effects/pixel_rows.h"
#include "imagelib/pixels/wide_registers.h"
#include "platform/types.h"

namespace effects {

namespace {

// --- Circles

template <class State>
Result setUpSpot(Stage& stage, void* record, State** made) {
    ZEL_TRY(makeState(stage, record, made));
    const auto given = copyOf<MIPSpotParam>(record);
    // At least 1, because both circle effects divide by the square. The square needs 64 bits.
    const int64_t radius = std::max(given.radius, 1);
    (*made)->x = std::clamp(given.x, 0, stage.image.width);
    (*made)->y = std::clamp(given.y, 0, stage.image.height);
    (*made)->squaredRadius = radius * radius;
    return kOk;
}

int64_t squaredDistance(const SpotState& spot, int32_t x, int32_t y) {
    const int64_t across = int64_t{x} - spot.x, down = int64_t{y} - spot.y;
    return across * across + down * down;
}

// --- Spotlight: all is dark, but for a circle that is brighter than the photo

Result setUpSpotlight(Stage& stage, void* record) {
    SpotlightState* state;
    ZEL_TRY(setUpSpot(stage, record, &state));
    // Brings the squared radius down to 1024 or less, so that the products for each pixel fit 32
    // bits. A radius of 100 gives shift 4, 10000 >> 4 = 625 and factor 65536 / 625 = 104.
    state->shift = 0;
    while (state->squaredRadius >> state->shift > 1024) ++state->shift;
    state->factor = 65536 / static_cast<int32_t>(state->squaredRadius >> state->shift);
    return kOk;
}

Result spotlight(Stage& stage, const Band& band) {
    const auto& state = static_cast<const SpotlightState&>(*stage.state);
    return changeChannelRows(stage.layout, band, [&](PixelRow& row, int channels) {
        for (int32_t i = 0; i < row.count; ++i) {
            constexpr int32_t kNoGain = 65536;
            int32_t gain = kNoGain;
            if (const int64_t distance = squaredDistance(state, row.x + i, row.y); distance < state.squaredRadius) {
                // Grows with the squared distance, from 0 at the centre to nearly 65536 at the
                // rim.
                const int32_t darkness = static_cast<int32_t>(distance >> state.shift) * state.factor;
                const int32_t light = 65536 - darkness;
                // This is 4.5 times the light. Near the rim the gain stays kNoGain, as it is
                // outside the circle.
                if (darkness < state.kEdge) gain = (light >> 1) + 4 * light;
            }
            for (int k = 0; k < channels; ++k) {
                // About 5 / 16 of the value, so the centre ends at about 1.4 times the original:
                // 100 becomes 31, and 31 * 4.5 gives 139. Bright values pass 255 and are limited
                // below.
                const int32_t value = row.c[k][i], dark = (value >> 2) + (value >> 4);
                row.c[k][i] = static_cast<uint8_t>(std::min((gain * dark) >> 16, 255));
            }
        }
    });
}

// --- Focal grey: colours fade from half the radius on

Result setUpFocalGray(Stage& stage, void* record) {
    FocalGrayState* state;
    ZEL_TRY(setUpSpot(stage, record, &state));
    // Ten binary digits, which leave nothing of the factor of very large circles.
    state->shift = state->squaredRadius < 9460 * 9460 ? 10 : 30;
    // 87381.33 is 65536 * 4 / 3. Less the 21845 taken off in focalGray, this gives about 0 at half
    // the radius and 65536 at the full one.
    state->factor = static_cast<int64_t>(87381.33333 / static_cast<double>(state->squaredRadius) *
                                         static_cast<double>(int64_t{1} << state->shift));
    return kOk;
}

Result focalGray(Stage& stage, const Band& band) {
    const auto& state = static_cast<const FocalGrayState&>(*stage.state);
    return changeEachColor(stage.layout, band, [&](Pixel& rgb, int32_t x, int32_t y) {
        const int64_t distance = squaredDistance(state, x, y);
        if (distance < state.squaredRadius / 4) return;
        // With radius 100 the factor is 8947. At 80 pixels, (6400 * 8947 >> 10) - 21845 = 34073,
        // which is about half grey.
        const int64_t grayness =
            distance > state.squaredRadius ? 65536 : ((distance * state.factor) >> state.shift) - 21845;
        rgb = saturated(rgb, static_cast<int32_t>(grayness));
    });
}

// --- Glow: brighter towards the centre, darker towards the corners

Result setUpGlow(Stage& stage, void* record) {
    GlowState* state;
    ZEL_TRY(makeState(stage, record, &state));
    const double width = stage.image.width, height = stage.image.height;
    // The squared distance from the centre is a sum of a column part and a row part, so two short
    // lists replace a table of all pixels.
    const auto weigh = [&](int32_t count, std::unique_ptr<int32_t[]>& weights) {
        weights.reset(new (std::nothrow) int32_t[static_cast<size_t>(count)]);
        if (!weights) return kNoMemory;
        for (int32_t i = 0; i < count; ++i) {
            // A weight is 204 in the middle. Column and row together give 408 of 256 at the
            // centre, or 1.6 times as bright, and about 204 at the corners, or 0.8 times.
            const double distance = i - count / 2;
            weights[static_cast<size_t>(i)] = static_cast<int32_t>(
                (0.5 - distance * distance / ((width * width + height * height) * 0.5)) * 1.6 * 256);
        }
        return kOk;
    };
    ZEL_TRY(weigh(stage.image.width, state->columns));
    ZEL_TRY(weigh(stage.image.height, state->rows));
    // Only luma rows are changed outside RGB, so the chroma has to be copied.
    if (!isRgb(stage.layout)) stage.chroma = PlaneRule::Copied;
    return kOk;
}

ZEL_WIDE void makeGlow(PixelRow& row, const int32_t* columns, int32_t ofRow) {
    for (int32_t i = 0; i < row.count; ++i) {
        const Pixel rgb = row.at(i);
        // Here the change is added to the channels, so 256, the weight of no change, is taken off
        // first. The caller has already moved columns on to the row's first pixel.
        const int32_t change = (lumaInSingle(rgb) * (columns[i] + ofRow - 256)) >> 8;
        for (int k = 0; k < 3; ++k) row.c[k][i] = static_cast<uint8_t>(toByte(rgb.c[k] + change));
    }
}

Result glow(Stage& stage, const Band& band) {
    const auto& state = static_cast<const GlowState&>(*stage.state);
    if (isRgb(stage.layout))
        return changeColorRows(stage.layout, band,
                               [&](PixelRow& row) { makeGlow(row, &state.columns[row.x], state.rows[row.y]); });
    // Luma is multiplied by the weight itself, so no 256 is taken off.
    return changeLumaRows(stage.layout, band, [&](PixelRow& row) {
        for (int32_t i = 0; i < row.count; ++i)
            row.c[0][i] =
                static_cast<uint8_t>(toByte((row.c[0][i] * (state.columns[row.x + i] + state.rows[row.y])) >> 8));
    });
}

// --- Colour gradient: a rainbow from the lower right corner to the upper left one

using Color = std::array<uint8_t, 3>;

Color pastel(int32_t hue) {
    constexpr uint8_t kLow = 54;
    // Expects 0 to 359. 546 / 2^15 is just under 1 / 60, so 60 degrees still ends sector 0, with
    // the largest part.
    const int32_t sector = (hue * 546) >> 15, part = (hue - 60 * sector) * 109200;
    // Starts at 54, the same as kLow, so that sectors join without a jump, and reaches 253. The
    // product comes to 2130331200 at most, just within 32 bits.
    const auto rising = static_cast<uint8_t>(((part + 0x1B8000) * 255) >> 23);
    const auto falling = static_cast<uint8_t>(((0x7F8000 - part) * 255) >> 23);
    switch (sector) {
        case 0:
            return {255, rising, kLow};
        case 1:
            return {falling, 255, kLow};
        case 2:
            return {kLow, 255, rising};
        case 3:
            return {kLow, falling, 255};
        case 4:
            return {rising, kLow, 255};
        default:
            return {255, kLow, falling};
    }
}

struct GradientState : EffectState {
    // Where a pixel lies on the diagonal, in 1024ths of a pixel from the lower right corner.
    int64_t start, across, down;
    // The last index into colors, which has one more entry than this.
    int32_t last;
    std::unique_ptr<Color[]> colors;  // along the diagonal
    Table brighter;
};

Result setUpGradient(Stage& stage, void* record) {
    GradientState* state;
    ZEL_TRY(makeState(stage, record, &state));
    // A picture of one pixel has no diagonal: what is divided by 0 here becomes 0.
    const auto width = static_cast<float>(stage.image.width - 1), height = static_cast<float>(stage.image.height - 1);
    const auto length = static_cast<float>(std::trunc(std::sqrt(static_cast<double>(width * width + height * height))));
    // Across and down are negative, so places shrink towards the lower right. In a picture of 301
    // by 401 the length is 500, the steps are -0.6 and -0.8, and start is 180 + 320 = 500.
    const float across = -width / length, down = -height / length, start = -(width * across + height * down);
    state->start = toI32(1024 * start);
    state->across = toI32(1024 * across);
    state->down = toI32(1024 * down);
    state->last = toI32(start);

    const int64_t count = int64_t{state->last} + 1;
    state->colors.reset(new (std::nothrow) Color[static_cast<size_t>(count)]);
    if (!state->colors) return kNoMemory;
    // Between 1 and 719 for any given hue, so the remainder below is never negative: -30 becomes
    // 330.
    const int32_t first = copyOf<MIPColorGradientParam>(record).hue % 360 + 360;
    for (int64_t i = 0; i < count; ++i)
        state->colors[static_cast<size_t>(i)] = pastel((static_cast<int32_t>(i * 360 / count) + first) % 360);
    // Lifts the middle tones most and leaves both ends: 128 becomes 158, and 255 stays, as 3780 =
    // 30 * 126.
    state->brighter = tableOf([](int32_t i) { return i + ((i <= 128 ? 30 * i : 3780 - 30 * (i - 129)) >> 7); });
    return kOk;
}

Result gradient(Stage& stage, const Band& band) {
    const auto& state = static_cast<const GradientState&>(*stage.state);
    return changeColorRows(stage.layout, band, [&](PixelRow& row) {
        int64_t place = state.start + row.x * state.across + row.y * state.down;
        for (int32_t i = 0; i < row.count; ++i, place += state.across) {
            // Rounded steps add up over a wide picture and can leave the diagonal slightly, hence
            // the clamp.
            const Color& color = state.colors[std::clamp<int64_t>(place >> 10, 0, state.last)];
            for (size_t k = 0; k < 3; ++k) {
                const int32_t value = state.brighter[row.c[k][i]];
                // The weights add up to 256, so the result fits a byte without a clamp. White
                // under a colour channel of 54 gives (167 * 255 + 89 * 53) >> 8 = 184.
                row.c[k][i] = static_cast<uint8_t>((167 * value + 89 * ((value * color[k]) >> 8)) >> 8);
            }
        }
    });
}

}  // namespace

std::span<const Effect> lightEffects() {
    // The set-up and the band function of an entry belong together: the latter casts the state to
    // the type that the former made.
    static constexpr Effect kEffects[] = {
        {.id = kEffectSpotlight,
         .recordSize = sizeof(MIPSpotParam),
         .changes = isRgbOrGray,
         .setUp = setUpSpotlight,
         .slow = spotlight,
         .forRgb = true,
         .forGray = true,
         .keepsArea = true},
        {.id = kEffectGlow,
         .setUp = setUpGlow,
         .slow = glow,
         .forRgb = true,
         .forYuv = true,
         .forGray = true,
         .keepsArea = true},
        {.id = kEffectFocalGray,
         .recordSize = sizeof(MIPSpotParam),
         .changes = isRgb,
         .setUp = setUpFocalGray,
         .slow = focalGray,
         .forRgb = true,
         .keepsArea = true},
        {.id = kEffectColorGradient,
         .recordSize = sizeof(MIPColorGradientParam),
         .changes = isPhotoLayout,
         .setUp = setUpGradient,
         .slow = gradient},
    };
    return kEffects;
}

}  // namespace effects
