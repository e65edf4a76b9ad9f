#include "imagelib/effects/colour/colour.h"
#include "imagelib/effects/colour/luma.h"
#include "imagelib/effects/colour/states.h"
#include "imagelib/effects/pixel_rows.h"
#include "platform/rand48.h"

namespace effects {

namespace {

// --- Noise. One sequence goes through the whole picture, and on through the next one.

Result setUpNoise(Stage& stage, void* record) {
    NoiseState* state;
    ZEL_TRY(makeState(stage, record, &state));
    state->random = stage.seed;
    state->strength = std::clamp(copyOf<MIPNoiseParam>(record).strength, 1, 32);
    return kOk;
}

// -128 to 127
int32_t draw(NoiseState& state) {
    state.random = state.random * 1664525 + 1;
    return static_cast<int32_t>(state.random >> 24) - 128;
}

// Three numbers for each pixel, whatever it has of them.
Result noise(Stage& stage, const Band& band) {
    auto& state = static_cast<NoiseState&>(*stage.state);
    const auto noisy = [&](uint8_t value) {
        return static_cast<uint8_t>(toByte(value + state.strength * draw(state) / 32));
    };
    const PixelLayout& layout = stage.layout;
    if (isRgb(layout))
        return changeColorRows(layout, band, [&](PixelRow& row) {
            for (int32_t i = 0; i < row.count; ++i)
                for (auto& channel : row.c) channel[i] = noisy(channel[i]);
        });
    const Cell cell = cellOf(layout, 2);
    const Rect& area = band.area;
    for (int32_t y = area.top; y < area.bottom; ++y) {
        uint8_t* const to = band.to[0][y];
        const uint8_t* const from = band.from[0][y];
        const int32_t line = y / cell.down;
        for (int32_t x = area.left; x < area.right; ++x) {
            to[x] = noisy(from[x]);
            const int32_t column = x / cell.across;
            // Of the pixels that share their chroma the last one decides.
            if (isGray(layout) || x != cell.lastX(column, area.right) || y != cell.lastY(line, area.bottom)) {
                draw(state);
                draw(state);
                continue;
            }
            for (int p = 1; p < 3; ++p) band.to[p][line][column] = noisy(band.from[p][line][column]);
        }
    }
    return kOk;
}

// First all luma, and then all chroma. The pairs of semi-planar pictures get a number for each line that they cover,
// and the last one stays.
Result noiseByPlanes(Stage& stage, const Band& band) {
    auto& state = static_cast<NoiseState&>(*stage.state);
    const auto noisy = [&](uint8_t value) {
        return static_cast<uint8_t>(toByte(value + ((state.strength * draw(state)) >> 5)));
    };
    const Rect& area = band.area;
    for (int32_t y = area.top; y < area.bottom; ++y) {
        uint8_t* const to = band.to[0][y];
        const uint8_t* const from = band.from[0][y];
        for (int32_t x = area.left; x < area.right; ++x) to[x] = noisy(from[x]);
    }
    const Cell cell = cellOf(stage.layout, 2);
    const int32_t first = cell.firstColumn(area.left), end = cell.endColumn(area.right);
    for (int32_t line = cell.firstRow(area.top); line < cell.endRow(area.bottom); ++line) {
        if (!isSemiPlanar(stage.layout)) {
            for (int32_t column = first; column < end; ++column)
                for (int p = 1; p < 3; ++p) band.to[p][line][column] = noisy(band.from[p][line][column]);
            continue;
        }
        const int32_t last = cell.lastY(line, area.bottom);
        for (int32_t y = std::max(2 * line, area.top); y < last; ++y)
            for (int32_t i = 2 * first; i < 2 * end; ++i) draw(state);
        for (int32_t i = 2 * first; i < 2 * end; ++i) band.to[2][line][i] = noisy(band.from[2][line][i]);
    }
    return kOk;
}
constexpr FastKernel kNoiseKernels[] = {{isYuv420, noiseByPlanes}};

// --- Strokes: a grey drawing, hatched from the lower left to the upper right

// Three diagonals, of which one is drawn. After so many pixels one is left out.
struct Lane {
    uint8_t diagonal, length, drawn;
};
struct StrokesState : EffectState {
    std::unique_ptr<Lane[]> lanes;
    Table plain, drawn;  // by luma, and by what that gives
};

// Common layouts have softer strokes.
bool hasSoftStrokes(const PixelLayout& layout) {
    return !isRgb(layout) || is24Bit(layout) || layout.colorId == kColorRgb565;
}

Result setUpStrokes(Stage& stage, void* record) {
    StrokesState* state;
    ZEL_TRY(makeState(stage, record, &state));
    // Rounded widths can lead to spare lanes.
    const size_t count = static_cast<size_t>(stage.image.height / 3) + static_cast<size_t>(stage.image.width / 3) + 3;
    state->lanes.reset(new (std::nothrow) Lane[count]);
    if (!state->lanes) return kNoMemory;
    Rand48 random(stage.seed);
    for (size_t i = 0; i < count; ++i) {
        const int32_t diagonal = random.next() % 3, length = random.next() % 20 + 10;
        state->lanes[i] = {static_cast<uint8_t>(diagonal), static_cast<uint8_t>(length), 0};
    }

    const bool isSoft = hasSoftStrokes(stage.layout);
    state->plain = tableOf([](int32_t i) { return i <= 35 ? 0 : i >= 220 ? 255 : 255 * (i - 36) / 183; });
    state->drawn = tableOf([&](int32_t i) {
        if (i >= 31 && i <= 125) return i + (isSoft ? 200 * (i - 30) * (125 - i) / 9025 : 50);
        if (i >= 126 && i <= 214) return i + (isSoft ? 200 * (125 - i) * (215 - i) / 8100 : -50);
        return i;
    });
    if (!isRgb(stage.layout)) stage.chroma = PlaneRule::Filled;
    return kOk;
}

Result strokes(Stage& stage, const Band& band) {
    auto& state = static_cast<StrokesState&>(*stage.state);
    const PixelLayout& layout = stage.layout;
    const bool isSoft = hasSoftStrokes(layout);
    // Lanes are counted anew from the upper right corner on.
    const int32_t width = isSoft ? band.area.right - band.area.left : stage.image.width;
    const int32_t lanesBefore = (isRgb(layout) && isSoft ? width + 1 : width) / 3;
    // Of these layouts the first byte or field has always counted as blue.
    const bool isTurned = layout.colorId == kColorRgb24 || layout.colorId == kColorRgb565;
    return changeChannelRows(layout, band, [&](PixelRow& row, int channels) {
        for (int32_t i = 0; i < row.count; ++i) {
            Pixel pixel = row.at(i);
            if (isTurned) std::swap(pixel.c[0], pixel.c[2]);
            const int32_t luma = channels == 1 ? row.c[0][i] : isSoft ? luma15(pixel) : lumaOfParts(pixel);
            uint8_t value = state.plain[static_cast<size_t>(luma)];

            const int64_t sum = int64_t{row.x} + i + row.y;
            const bool isBefore = sum < width - 1;
            const int64_t place = isBefore ? sum : sum - (width - 1);
            Lane& lane = state.lanes[static_cast<size_t>(place / 3 + (isBefore ? 0 : lanesBefore))];
            if (lane.diagonal == place % 3) {
                if (++lane.drawn > lane.length)
                    lane.drawn = 0;
                else
                    value = state.drawn[value];
            }
            for (int k = 0; k < channels; ++k) row.c[k][i] = value;
        }
    });
}

}  // namespace

std::span<const Effect> grainEffects() {
    static constexpr Effect kEffects[] = {
        {.id = kEffectNoise,
         .recordSize = sizeof(MIPNoiseParam),
         .setUp = setUpNoise,
         .fast = kNoiseKernels,
         .slow = noise,
         .forRgb = true,
         .forYuv = true,
         .forGray = true,
         .keepsArea = true},
        {.id = kEffectStrokes, .setUp = setUpStrokes, .slow = strokes, .forRgb = true},
    };
    return kEffects;
}

}  // namespace effects
