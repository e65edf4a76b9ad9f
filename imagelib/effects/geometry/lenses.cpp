/*
 * Draws three lens effects that differ in how far they move a pixel towards or away from a centre.
 * Each setup validates or limits its parameters, and two of them tabulate one term for each column
 * and row, so that a pixel needs just a sum and a few products. A finder turns a run of pixels in
 * one row into source positions, and resample fetches the samples. The window functions tell how
 * far sources may lie from their pixels; two of them measure it with the same finder, so they need
 * the finished state.
 */
#include <cmath>

#include "imagelib/effects/geometry/geometry.h"
#include "imagelib/effects/geometry/resample.h"
#include "imagelib/effects/geometry/states.h"
#include "imagelib/pixels/wide_registers.h"

// Lenses: each pixel comes from a place on the line between it and a centre.
namespace effects {

namespace {

// (distance * factor) >> Bits, without leaving 32 bits.
template <int Bits>
int32_t scaled(int32_t distance, int32_t factor) {
    // Splitting the distance gives the same result as the full product, rounded down also for
    // negative distances. With 10 bits and a factor of 576, 25 gives 14, but -25 gives -576 + (999
    // * 576 >> 10) = -15.
    return (distance >> Bits) * factor + ((distance & ((1 << Bits) - 1)) * factor >> Bits);
}

std::unique_ptr<int32_t[]> makeTerms(int32_t count) {
    // Gives null when memory runs out, which callers must check. The terms are not initialized.
    return std::unique_ptr<int32_t[]>(new (std::nothrow) int32_t[static_cast<size_t>(count)]);
}

// --- Warping: inside the ellipse that touches the borders

Result setUpWarping(Stage& stage, void* record) {
    WarpingState* state;
    ZEL_TRY(makeState(stage, nullptr, &state));
    state->columns = makeTerms(stage.image.width);
    state->rows = makeTerms(stage.image.height);
    if (!state->columns || !state->rows) return kNoMemory;

    const auto param = copyOf<MIPWarpingParam>(record);
    const int32_t strength = std::clamp(param.strength, 0, 100);
    // The table is indexed by the square of the distance, so the exponent counts double for the
    // distance itself: 100 gives 0.75, or 1.5 for the distance, when it bulges, and else 0.3, or
    // 0.6.
    const double exponent = strength * (param.bulges ? 0.0075 : 0.003);
    for (int32_t i = 1; i < 1024; ++i) {
        const double power = std::pow(i / 1024.0, exponent);
        state->scale[i] = static_cast<int32_t>(param.bulges ? power * 16384.0 : 16384.0 / power);
    }
    // Entry 0 is left out of the loop because a power of zero would be divided by. It borrows its
    // neighbour's value.
    state->scale[0] = state->scale[1];
    const auto fill = [](int32_t* terms, int32_t size) {
        const int64_t most = size - 1;
        for (int64_t i = 0; i < size; ++i) {
            // The doubled distance from the middle stays whole for even sizes too. Terms run from
            // 1024 at the borders to about 0 in the middle: column 75 of 101 gives 50 * 50 / (100
            // * 100) * 1024 = 256. A single column or row gets 0 and avoids a division by zero.
            const int64_t twice = most - 2 * i;
            const double square = static_cast<double>(twice * twice);
            terms[i] = most ? static_cast<int32_t>(square / static_cast<double>(most * most) * 1024.0) : 0;
        }
    };
    fill(state->columns.get(), stage.image.width);
    fill(state->rows.get(), stage.image.height);
    return kOk;
}

auto warpingOf(const Stage& stage) {
    return [&stage, &state = static_cast<const WarpingState&>(*stage.state)](Origins& origins) {
        const int64_t width = stage.image.width, height = stage.image.height;
        const int32_t* const columns = state.columns.get() + origins.x;
        const int32_t row = state.rows[static_cast<size_t>(origins.y)];
        for (int32_t i = 0; i < origins.count; ++i) {
            const int64_t x = origins.x + i, y = origins.y;
            const int32_t place = columns[i] + row;
            // A sum of 1024 or more is on or beyond the ellipse. There the scale is 16384, which
            // stands for 1, and the pixel keeps its place.
            const int64_t scale = place < 1024 ? state.scale[place] : 16384;
            // The distance is doubled, hence a shift by 15 for a scale with 14 places. Column 75
            // of 101 with a scale near 24833 gives (24833 * 50 + 16384 * 101 - 8192) >> 15 = 88.
            origins.fromX[i] = static_cast<int32_t>((scale * (2 * x + 1 - width) + 16384 * width - 8192) >> 15);
            // Rows are counted from the bottom while rounding, and turned back afterwards.
            origins.fromY[i] =
                static_cast<int32_t>(height - 1 - ((scale * (height - 1 - 2 * y) + 16384 * height - 8192) >> 15));
        }
    };
}

Result warp(Stage& stage, const Band& band) {
    return resample(stage, band, warpingOf(stage), isSemiPlanar(stage.layout) ? Decides::First : Decides::Last);
}

// The longest ways lead to the lines through the centre.
Window warpingWindow(const Stage& stage) {
    const int32_t width = stage.image.width, height = stage.image.height;
    const auto longest = [&](const Rect& part) {
        return longestWay(stage.image, part, height / 2, width / 2, warpingOf(stage));
    };
    // Hosts know the margin that the middle of the picture asks for. Only seldom others ask for more.
    Rect middle = {0, 0, width, height};
    if (width > 32) middle.left = width / 2 - width / 4, middle.right = width / 2 + width / 4;
    if (height > 32) middle.top = height / 2 - height / 4, middle.bottom = height / 2 + height / 4;
    // The larger value wins, so the margin also covers pixels outside the middle.
    return Window::around(std::max(longest(middle) + 1, longest({0, 0, width, height})));
}

// --- Fisheye: the whole picture

struct FisheyeState : EffectState {
    // Their sum says how far from the centre a pixel comes from, in 1024ths of its own distance.
    std::unique_ptr<int32_t[]> columns, rows;
};

Result setUpFisheye(Stage& stage, void* record) {
    FisheyeState* state;
    ZEL_TRY(makeState(stage, nullptr, &state));
    state->columns = makeTerms(stage.image.width);
    state->rows = makeTerms(stage.image.height);
    if (!state->columns || !state->rows) return kNoMemory;

    const float exponent = std::min(static_cast<float>(copyOf<MIPFisheyeParam>(record).strength / 100.0), 1.5f);
    const auto squareOf = [](int64_t side) { return static_cast<float>(side * side); };
    const float across = squareOf(stage.image.width / 2), down = squareOf(stage.image.height / 2);
    const auto fill = [&](int32_t* terms, int32_t size, float other) {
        for (int32_t i = 0; i < size; ++i) {
            // Each term takes the other direction's largest square along, so both are 512 in a
            // corner, and their sum of 1024 leaves it in place. In 101 by 101 at strength 100,
            // column 75 gives 3125 / 5000 * 512 = 320 and the middle row 256, together 576. A
            // picture of one pixel would divide zero by zero, so it gets 1.
            const float all = across + down, part = all > 0 ? (squareOf(i - size / 2) + other) / all : 1;
            terms[i] = static_cast<int32_t>(static_cast<float>(std::pow(double{part}, double{exponent})) * 512.0);
        }
    };
    fill(state->columns.get(), stage.image.width, down);
    fill(state->rows.get(), stage.image.height, across);
    return kOk;
}

ZEL_WIDE void findFisheye(Origins& origins, const Size& image, const int32_t* columns, int32_t row) {
    const int32_t centerX = image.width / 2, centerY = image.height / 2;
    for (int32_t i = 0; i < origins.count; ++i) {
        const int32_t factor = row + columns[i];
        origins.fromX[i] = centerX + scaled<10>(origins.x + i - centerX, factor);
        origins.fromY[i] = centerY + scaled<10>(origins.y - centerY, factor);
    }
}

auto fisheyeOf(const Stage& stage) {
    return [&stage, &state = static_cast<const FisheyeState&>(*stage.state)](Origins& origins) {
        findFisheye(origins, stage.image, state.columns.get() + origins.x, state.rows[static_cast<size_t>(origins.y)]);
    };
}

Result bulge(Stage& stage, const Band& band) { return resample(stage, band, fisheyeOf(stage), Decides::First); }

Window fisheyeWindow(const Stage& stage) {
    const auto [width, height] = stage.image;
    const double across = width / 2, down = height / 2;
    // Half the diagonal less the shorter half side: 250 - 150 = 100 for 400 by 300. The measured
    // way replaces it if longer.
    const double margin = std::sqrt(down * down + across * across) - std::min(across, down);
    return Window::around(std::max(
        toI32(margin), longestWay(stage.image, {0, 0, width, height}, height / 2, width / 2, fisheyeOf(stage))));
}

// --- Magnifier: a round lens on the picture

struct MagnifierState : EffectState {
    MIPMagnifierParam record;
};

Result setUpMagnifier(Stage& stage, void* record) {
    MagnifierState* state;
    ZEL_TRY(makeState(stage, record, &state));
    const auto [x, y, radius] = state->record;
    const auto [width, height] = stage.image;
    return x >= 0 && x < width && y >= 0 && y < height && radius >= 0 ? kOk : kBadArgument;
}

Result magnify(Stage& stage, const Band& band) {
    const MIPMagnifierParam& record = static_cast<const MagnifierState&>(*stage.state).record;
    const int32_t centerX = record.centerX, centerY = record.centerY;
    // One over the squared radius, with 30 binary places. A radius of 0 has no inside, so the 0 is
    // not used.
    const int64_t rim = int64_t{record.radius} * record.radius, unit = rim ? (1 << 30) / rim : 0;
    const auto find = [&](Origins& origins) {
        const int32_t distanceY = origins.y - centerY;
        for (int32_t i = 0; i < origins.count; ++i) {
            const int32_t distanceX = origins.x + i - centerX;
            const int64_t square = int64_t{distanceX} * distanceX + int64_t{distanceY} * distanceY;
            // Twofold at the centre, and nothing at the rim.
            const int64_t step = square == rim - 1 ? square : square & ~int64_t{1};
            // The factor has 15 places and grows from a half to nearly 1. With a radius of 20, a
            // distance of 10 gives 16384 + 4063 = 20447, and 10 * 20447 >> 15 is 6.
            const auto factor = square < rim ? static_cast<int32_t>(16384 + ((127 * step * unit) >> 23)) : 32768;
            origins.fromX[i] = centerX + scaled<15>(distanceX, factor);
            origins.fromY[i] = centerY + scaled<15>(distanceY, factor);
        }
    };
    return resample(stage, band, find, Decides::First);
}

Window magnifierWindow(const Stage& stage) {
    // A source lies between its pixel and the centre, and pixels that move are less than a radius
    // away from it.
    return Window::around(static_cast<const MagnifierState&>(*stage.state).record.radius);
}

}  // namespace

std::span<const Effect> lensEffects() {
    static constexpr Effect kEffects[] = {
        {.id = kEffectWarping,
         .recordSize = sizeof(MIPWarpingParam),
         .setUp = setUpWarping,
         .window = warpingWindow,
         .slow = warp,
         .forRgb = true,
         .forYuv = true,
         .forGray = true},
        {.id = kEffectFisheye,
         .recordSize = sizeof(MIPFisheyeParam),
         .changes = isCameraLayout,
         .setUp = setUpFisheye,
         .window = fisheyeWindow,
         .slow = bulge},
        {.id = kEffectMagnifier,
         .recordSize = sizeof(MIPMagnifierParam),
         .changes = isCameraLayout,
         .setUp = setUpMagnifier,
         .window = magnifierWindow,
         .slow = magnify},
    };
    return kEffects;
}

}  // namespace effects
