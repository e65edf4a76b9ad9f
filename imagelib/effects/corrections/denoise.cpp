/*
 * Takes noise out of a picture by pulling samples towards their neighbours, strongly where the
 * difference is small and weakly where it is likely to be an edge. updatePulls turns the record
 * into tables that give the pull for each difference. denoise copies a band to the target and then
 * runs several passes over it in place: a first stage with tables that follow the measured noise,
 * and a second one with fixed tables. Passes lag behind each other by some rows, and DenoiseState
 * keeps their positions from band to band, so the bands must come from top to bottom.
 */
#include "imagelib/effects/corrections/denoise.h"

#include <cmath>

#include "imagelib/effects/auto/measure.h"
#include "imagelib/effects/corrections/corrections.h"

namespace effects {

namespace {

// Differences run from -255 to 255, so an entry lies at the difference plus 255.
template <class Formula>
Pull pullOf(const Formula& formula) {
    Pull pull;
    for (int32_t d = -255; d <= 255; ++d) pull[static_cast<size_t>(d + 255)] = formula(d);
    return pull;
}

// At least 1, since longPull divides by the width. Noise below 5 counts as none.
int64_t squareOfStep(int32_t noise) { return std::max<int64_t>(int64_t{noise / 5} * (noise / 5), 1); }

void updateYuvPulls(DenoiseState& state) {
    const MIPDenoiseParam& record = state.record;
    // One width for all planes: the square of the mean step. Noise of 20, 30 and 40 gives 4 + 6 +
    // 8 = 18 steps and a width of 18 * 18 / 9 = 36.
    const int64_t steps = int64_t{record.noise[0] / 5} + record.noise[1] / 5 + record.noise[2] / 5;
    const int64_t width = std::max<int64_t>(steps * steps / 9, 2);
    const bool isStrong = record.strength >= kStrongDenoise;
    // Table 0 is for luma and 1 for chroma in the first stage, and 2 for luma in the second.
    state.pulls[0] = isStrong ? longPull(width) : shortPull(width);
    state.pulls[1] = isStrong ? longPull(4 * width) : shortPull(2 * width);
    state.pulls[2] = isStrong ? longPull(7) : shortPull(7);
}

// --- Passes

// Each pass goes over the whole picture and moves every sample towards two others, which lie as far away on either
// side. It finds those before it as it has made them.
struct Pass {
    bool isVertical;
    int32_t distance;
    int32_t reach;  // rows that it looks up and down
    int32_t round;  // of the second stage, or -1
};
struct Passes {
    // Two passes of the first stage and up to four rounds of the second. add doesn't check for
    // more.
    Pass pass[6];
    int32_t count = 0;

    void add(bool isVertical, int32_t distance, int32_t reach, int32_t round) {
        // A pass along the row needs no other rows, so its reach is 0 whatever is given.
        pass[count++] = {isVertical, distance, isVertical ? reach : 0, round};
    }
};

int32_t shorterSide(const Stage& stage) { return std::min(stage.image.width, stage.image.height); }

int32_t roundsFor(int32_t side) {
    // Takes the largest odd number of steps and halves it, with 1 round at least and 4 at most: a
    // side of 480 gives 1, 600 gives 2 and 1080 gives 4.
    const int32_t steps = side / 120, odd = steps % 2 ? steps : steps - 1;
    return odd < 8 ? std::max(odd, 2) / 2 : 4;
}

// A pass may follow the one before it as soon as neither reads what the other is still to write, so all of them run
// over rows that are in the processor's cache. The bytes are those of one pass after the other.
template <class FilterRow>
void runPasses(DenoiseState& state, const Band& band, const Passes& passes, const FilterRow& filterRow) {
    // next holds the first row that a pass still has to filter. It starts over with the first band
    // of a call and otherwise goes on where the band before stopped.
    if (band.area.top == band.call.top) std::ranges::fill(state.next, band.call.top);
    const bool isLast = band.area.bottom == band.call.bottom;
    int32_t ready = band.area.bottom, reachBefore = 0;
    for (int32_t i = 0; i < passes.count; ++i) {
        const Pass& pass = passes.pass[i];
        // A pass needs its lower neighbours finished by the pass before, and must not change rows
        // that the pass before will still read. With 32 rows copied and a distance of 3
        // throughout, the passes stop at rows 29, 26, 23 and 20. The last band has no rows to wait
        // for, so all of them run to the end.
        const int32_t end = isLast ? band.call.bottom : ready - std::max(pass.reach, reachBefore);
        for (int32_t& y = state.next[i]; y < end; ++y) filterRow(pass, y);
        ready = state.next[i];
        reachBefore = pass.reach;
    }
}

// The two neighbours of a sample, in the rows above and below it or in its own.
struct Sides {
    const uint8_t *before, *after;
    int32_t across;

    Sides(const Band& band, int plane, int32_t y, bool isVertical, int32_t distance)
        : before(rowAt(band, plane, isVertical ? y - distance : y)),
          after(rowAt(band, plane, isVertical ? y + distance : y)),
          across(isVertical ? 0 : distance) {}

private:
    // Rows outside of the call are there as the caller gave them.
    static const uint8_t* rowAt(const Band& band, int plane, int32_t y) {
        // Within the call the target is read, which holds the copied rows and what the passes have
        // made of them so far.
        return y >= band.call.top && y < band.call.bottom ? band.to[plane][y] : band.from[plane][y];
    }
};

// The filters work in place on the target, so the rows have to be there first. memmove also copes
// with source and target being the same memory.
void copyRows(const PixelLayout& layout, const Band& band) {
    const Rect& area = band.area;
    for (int p = 0; p < layout.planeCount; ++p) {
        const auto bytes = static_cast<size_t>(cellOf(layout, p).bytes);
        for (int32_t y = area.top; y < area.bottom; ++y)
            std::memmove(band.to[p][y] + static_cast<size_t>(area.left) * bytes,
                         band.from[p][y] + static_cast<size_t>(area.left) * bytes,
                         static_cast<size_t>(area.right - area.left) * bytes);
    }
}

int32_t pulled(const Pull& pull, int32_t sample, int32_t before, int32_t after, int32_t shift) {
    // Moving the pointer by the sample lets a neighbour's value serve as the index of its
    // difference. Entries are 1024 times the pull, so a shift of 11 gives the mean of both sides
    // and 12 half of it.
    const int32_t* const from = pull.data() + 255 - sample;
    return toByte(sample + ((from[before] + from[after]) >> shift));
}

// --- Red, green and blue

constexpr int32_t kTooBright = 663;  // red, green and blue together: noise doesn't show there

// The usual 128 in the middle of cb and cr is taken off the limits instead of being added to the
// values. A grey gives 0 for both and lies outside. Red 200, green 150 and blue 120 give -21 and
// 24, which is skin.
bool isSkin(const Pixel& rgb) {
    const auto [red, green, blue] = rgb.c;
    const int32_t cb = (450 * blue - 152 * red - 298 * green) >> 10, cr = (450 * red - 377 * green - 73 * blue) >> 10;
    return cb >= 77 - 128 && cb <= 127 - 128 && cr >= 133 - 128 && cr <= 173 - 128;
}

template <class Pixels>
void filterColors(const Pixels& pixels, const DenoiseState& state, const Pass& pass, const Band& band, int32_t y) {
    const int32_t left = band.area.left, last = band.area.right - 1;
    const bool isFirstStage = pass.round < 0;
    const Sides sides(band, 0, y, pass.isVertical, pass.distance);
    const Pull* pulls[3];
    // In the first stage a channel has a table of its own; in the second all three share table 3.
    for (int k = 0; k < 3; ++k) pulls[k] = &state.pulls[isFirstStage ? k : 3];
    const auto offset = [](int32_t x) { return static_cast<size_t>(x) * Pixels::kBytes; };
    uint8_t* const row = band.to[0][y];
    for (int32_t x = left; x <= last; ++x) {
        Pixel pixel = pixels.read(row + offset(x));
        if (!isFirstStage && pixel.c[0] + pixel.c[1] + pixel.c[2] >= kTooBright) continue;
        // Past an end of the row, its first or last pixel counts. across is 0 in a vertical pass,
        // which leaves x as it is.
        const Pixel before = pixels.read(sides.before + offset(std::max(x - sides.across, left))),
                    after = pixels.read(sides.after + offset(std::min(x + sides.across, last)));
        // Skin moves half as far in the first stage, which keeps its fine detail.
        const int32_t shift = isFirstStage && isSkin(pixel) ? 12 : 11;
        for (int k = 0; k < 3; ++k) pixel.c[k] = pulled(*pulls[k], pixel.c[k], before.c[k], after.c[k], shift);
        pixels.write(row + offset(x), pixel);
    }
}

void denoiseColors(const Stage& stage, DenoiseState& state, const Band& band) {
    const int32_t side = shorterSide(stage);
    // The distances grow with the picture. None may exceed the window of 3 rows that
    // denoiseEffects asks for, or a pass would read rows that aren't there.
    const int32_t distance = side <= 320 ? 1 : side <= 770 ? 2 : 3, second = side <= 770 ? 1 : 3;
    Passes passes;
    passes.add(true, distance, distance, -1);
    passes.add(false, distance, distance, -1);
    for (int32_t i = 0; i < roundsFor(side); ++i) passes.add(i % 2 == 0, second, second, i);
    withRgbPixels(stage.layout, [&](const auto& pixels) {
        runPasses(state, band, passes,
                  [&](const Pass& pass, int32_t y) { filterColors(pixels, state, pass, band, y); });
    });
}

// --- Y, U and V

// Near the ends of a row, the neighbours on that side are its first or last sample.
struct Ends {
    int32_t left, last;
    bool isAtLeft, isAtRight;

    // The width must not be less than the distance to the neighbour, because before() doesn't
    // clamp away from the left end. In a narrow row the left end wins, and after() still stops at
    // the last sample.
    Ends(const Rect& area, const Pass& pass, int32_t x, int32_t width)
        : left(area.left),
          last(area.right - 1),
          isAtLeft(!pass.isVertical && x < left + width),
          isAtRight(!pass.isVertical && !isAtLeft && x > last - width) {}
    int32_t before(int32_t x) const { return isAtLeft ? left : x; }
    int32_t after(int32_t x) const { return isAtRight ? last : std::min(x, last); }
};

uint8_t pulledBetween(const Pull& pull, uint8_t sample, const Sides& sides, const Ends& ends, int32_t x) {
    return static_cast<uint8_t>(pulled(pull, sample, sides.before[ends.before(x - sides.across)],
                                       sides.after[ends.after(x + sides.across)], 11));
}

// Chroma is filtered over a wider distance, but not in skin.
void filterYuv(const DenoiseState& state, const Pass& pass, int32_t far, const Band& band, int32_t y) {
    const auto sides = [&](int plane, int32_t distance) { return Sides(band, plane, y, pass.isVertical, distance); };
    const Sides luma = sides(0, pass.distance);
    // The second index is isSkin: 0 takes the far neighbours and 1 those next to the sample.
    const Sides chroma[2][2] = {{sides(1, far), sides(1, 1)}, {sides(2, far), sides(2, 1)}};
    uint8_t *const lumaRow = band.to[0][y], *const u = band.to[1][y], *const v = band.to[2][y];
    for (int32_t x = band.area.left; x < band.area.right; ++x) {
        // Pure white is left alone, and its chroma with it.
        if (lumaRow[x] == 255) continue;
        const Ends ends(band.area, pass, x, 5);
        // Decided before u and v change, so both use the same distance. Near the ends of a row it
        // is false, and the far neighbours give way to the end sample.
        const bool isSkin =
            !ends.isAtLeft && !ends.isAtRight && u[x] >= 77 && u[x] <= 127 && v[x] >= 133 && v[x] <= 173;
        lumaRow[x] = pulledBetween(state.pulls[0], lumaRow[x], luma, ends, x);
        u[x] = pulledBetween(state.pulls[1], u[x], chroma[0][isSkin], ends, x);
        v[x] = pulledBetween(state.pulls[1], v[x], chroma[1][isSkin], ends, x);
    }
}

void filterLuma(const DenoiseState& state, const Pass& pass, const Band& band, int32_t y) {
    const Sides sides(band, 0, y, pass.isVertical, pass.distance);
    // The limit rises with the rounds, from 219 in the first to 225 in the fourth.
    const int32_t brightest = 219 + 2 * pass.round;
    uint8_t* const row = band.to[0][y];
    for (int32_t x = band.area.left; x < band.area.right; ++x)
        if (row[x] <= brightest) row[x] = pulledBetween(state.pulls[2], row[x], sides, Ends(band.area, pass, x, 3), x);
}

void denoiseYuv(const Stage& stage, DenoiseState& state, const Band& band) {
    const int32_t side = shorterSide(stage);
    const int32_t distance = side <= 320   ? 1
                             : side <= 770 ? 2
                                           : 3,
                  far = side <= 320 ? 3 : 5, second = side <= 770 ? 1 : 3;
    Passes passes;
    // The reach is that of chroma, which looks further than luma. With the luma distance,
    // runPasses would let a pass read rows too early.
    passes.add(true, distance, far, -1);
    passes.add(false, distance, far, -1);
    for (int32_t i = 0; i < roundsFor(side); ++i) passes.add(i % 2 == 1, second, second, i);
    runPasses(state, band, passes, [&](const Pass& pass, int32_t y) {
        if (pass.round < 0)
            filterYuv(state, pass, far, band, y);
        else
            filterLuma(state, pass, band, y);
    });
}

Result denoise(Stage& stage, const Band& band) {
    auto& state = static_cast<DenoiseState&>(*stage.state);
    copyRows(stage.layout, band);
    // A strength of 0 still has to deliver the picture, so it ends after the copy.
    if (!state.record.strength) return kOk;
    if (isRgb(stage.layout))
        denoiseColors(stage, state, band);
    else
        denoiseYuv(stage, state, band);
    return kOk;
}

Result setUpDenoise(Stage& stage, void* record) {
    DenoiseState* state;
    ZEL_TRY(makeState(stage, record, &state));
    updatePulls(*state, stage.layout);
    // Coarse samples need more than the long tail gives.
    if (state->record.strength >= kStrongDenoise && stage.layout.sampleBytes[0] == 2) {
        // Replaces what updatePulls has filled in, so it must come after it.
        for (int k = 0; k < 3; ++k) state->pulls[k] = shortPull(2 * squareOfStep(state->record.noise[k]));
        state->pulls[3] = shortPull(7);
    }
    return kOk;
}

}  // namespace

Pull shortPull(int64_t width) {
    // Pulls most at the square root of half the width and then dies off quickly. With a width of
    // 100 and a difference of 10, the entry is 10240 / e, or 3767; two such neighbours move a
    // sample by 3.
    return pullOf([&](int32_t d) { return toI32(1024 * d * std::exp(-d * d / static_cast<double>(width))); });
}
Pull longPull(int64_t width) {
    // The whole division gives 0 while the square of the difference is below the width, so small
    // differences pull in full. Beyond that, the pull falls slowly, about as width / d. The width
    // must not be 0.
    return pullOf([&](int32_t d) { return static_cast<int32_t>(1024 * d / (d * d / width + 1)); });
}

// For red, green and blue, tables 0 to 2 follow the noise of their channel and table 3 serves the
// second stage. Other layouts get their three tables from updateYuvPulls.
void updatePulls(DenoiseState& state, const PixelLayout& layout) {
    if (!isRgb(layout)) return updateYuvPulls(state);
    const bool isStrong = state.record.strength >= kStrongDenoise;
    for (int k = 0; k < 3; ++k) {
        const int64_t width = squareOfStep(state.record.noise[k]);
        state.pulls[k] = isStrong ? longPull(2 * width) : shortPull(width);
    }
    state.pulls[3] = isStrong ? longPull(20) : shortPull(5);
}

// The window matches the largest distance of a vertical pass: 3 for colours and 5 for the chroma
// of YUV. Change them together.
std::span<const Effect> denoiseEffects() {
    static constexpr Effect kEffects[] = {
        {.id = kEffectDenoise,
         .recordSize = sizeof(MIPDenoiseParam),
         .changes = [](const PixelLayout& layout) { return isRgb(layout) || layout.colorId == kColorYuvPlanar11; },
         .setUp = setUpDenoise,
         .window = [](const Stage& stage) { return Window::around(isRgb(stage.layout) ? 3 : 5); },
         .slow = denoise,
         .dependsOnBands = true},
    };
    return kEffects;
}

}  // namespace effects
