/*
 * Finds a flat block in a picture, measures its noise and turns that into settings for a handle's
 * denoise stage. GetDenoiseRt searches a preview and scales the block to the full image,
 * DenoiseAnalyse measures the pixels it is given and stores levels and strength in the stage's
 * record, and DenoiseUpdate moves both to another strength and rebuilds the pulls. The locators
 * offer the search alone, each for one pixel format.
 */
#include "imagelib/effects/corrections/noise_profile.h"

#include <cmath>
#include <cstdlib>

#include "imagelib/effects/auto/measure.h"
#include "imagelib/effects/context.h"
#include "imagelib/effects/corrections/denoise.h"

using namespace effects;

namespace {

// What noise is measured by: the mean of each channel, and how far its values lie from there. 1024 is one step of a
// channel.
struct Values {
    uint64_t count = 0, sum[3] = {}, squares[3] = {};

    void add(const Pixel& rgb) {
        ++count;
        for (int k = 0; k < 3; ++k) {
            const auto value = static_cast<uint32_t>(rgb.c[k]);
            sum[k] += value;
            squares[k] += value * value;
        }
    }
    // Needs at least one pixel, since it divides by the count.
    int32_t mean(int k) const { return toI32(static_cast<float>(sum[k]) / static_cast<float>(count) * 1024.0f); }
    // The sum of (1024 value - mean)^2.
    uint64_t spread(int k) const {
        // The square is multiplied out, so one run over the pixels is enough. Values 10 and 12
        // have the mean 11264 and a spread of 2 * 1024 * 1024. The subtraction may wrap on the
        // way, which the unsigned sum evens out.
        const auto centre = static_cast<uint64_t>(mean(k));
        return (squares[k] << 20) - 2048 * centre * sum[k] + count * centre * centre;
    }
};

// Neither dark nor burnt out.
bool isMiddleGrey(const Values& values) {
    // The three means must add up to between 75 and 624 steps, so 25 to 208 on average, and each
    // must be at least 2.
    constexpr int32_t kDarkest = 2048, kLeast = 76800, kMost = 638977;
    int32_t sum = 0;
    for (int k = 0; k < 3; ++k) {
        if (values.mean(k) < kDarkest) return false;
        sum += values.mean(k);
    }
    return sum >= kLeast && sum < kMost;
}

// Blocks overlap by halves. Of equal ones the last is taken.
Result locate(uint32_t colorId, const uint8_t* plane, int32_t height, int32_t width, int32_t pitch,
              MIPNoiseBlock* block) {
    PixelLayout layout;
    if (!plane || !block || mbf_GetPixInfo(colorId, &layout)) return kBadArgument;
    // The block brings its wanted size in bottom and right and is then overwritten with the place
    // found. Sizes below 1 count as 1.
    const int32_t rows = std::max(block->bottom, 1), columns = std::max(block->right, 1);
    *block = {0, 0, rows, columns};
    withRgbPixels(layout, [&](const auto& pixels) {
        uint64_t flattest = UINT64_MAX;
        // Steps are half a block. A picture less than two blocks high or wide gives no place to
        // try, and then the top left block remains the answer, still with kOk. The same happens if
        // no block is middle grey.
        for (int64_t i = 0; i < 2 * (int64_t{height} / rows - 1); ++i)
            for (int64_t j = 0; j < 2 * (int64_t{width} / columns - 1); ++j) {
                const auto top = static_cast<int32_t>(i * rows / 2), left = static_cast<int32_t>(j * columns / 2);
                Values values;
                for (int32_t y = top; y < top + rows; ++y) {
                    const uint8_t* at = plane + ptrdiff_t{pitch} * y + static_cast<size_t>(left) * pixels.kBytes;
                    for (int32_t x = 0; x < columns; ++x, at += pixels.kBytes) values.add(pixels.read(at));
                }
                if (!isMiddleGrey(values)) continue;
                const uint64_t spread = values.spread(0) + values.spread(1) + values.spread(2);
                if (spread > flattest) continue;
                flattest = spread;
                *block = {top, left, top + rows, left + columns};
            }
    });
    return kOk;
}

bool isMeasurable(const MBITMAP* image) {
    return image && hasPixels(*image) && image->plane[0] && isFixableRgb(image->colorId);
}

// The first denoise effect of a handle.
Stage* denoiseIn(MIPHandle handle) {
    // A null handle, a handle without denoise and a stage without state all end in null, so
    // callers need a single check.
    for (uint32_t i = 0; handle && i < handle->runCount; ++i) {
        Stage& stage = handle->run(i).stage;
        if (stage.effect->id == kEffectDenoise && stage.state) return &stage;
    }
    return nullptr;
}

// --- Noise and strength of a flat region

struct Noise {
    // In 1/1024 of a channel step, like the means above.
    int32_t channel[3] = {};
    int32_t average() const { return (channel[0] + channel[1] + channel[2]) / 3; }
};

// From how much pixels differ from the eight around them, where there is no edge.
template <class Pixels>
Noise noiseOf(const Pixels& pixels, const MBITMAP& image) {
    // Compared with the Sobel differences of all three channels together. A rise of 5 from the
    // left column to the right one in each channel gives 3 * 4 * 5 = 60 and already counts as an
    // edge.
    constexpr int32_t kEdge = 60;
    int64_t flat = 0, sum[3] = {};
    // The outermost pixels lack some of their eight neighbours and are left out.
    for (int32_t y = 1; y < image.height - 1; ++y)
        for (int32_t x = 1; x < image.width - 1; ++x) {
            Pixel around[3][3];
            for (int i = 0; i < 3; ++i)
                for (int j = 0; j < 3; ++j)
                    around[i][j] =
                        pixels.read(rowOf(image, 0, y + i - 1) + static_cast<size_t>(x + j - 1) * pixels.kBytes);
            int32_t edge = 0, detail[3];
            for (int k = 0; k < 3; ++k) {
                const auto at = [&](int i, int j) { return around[i][j].c[k]; };
                const auto column = [&](int j) { return at(0, j) + 2 * at(1, j) + at(2, j); };
                const auto row = [&](int i) { return at(i, 0) + 2 * at(i, 1) + at(i, 2); };
                edge += std::abs(column(2) - column(0)) + std::abs(row(2) - row(0));
                int32_t all = 0;
                for (int i = 0; i < 9; ++i) all += at(i / 3, i % 3);
                // Eight times the distance from the mean of the neighbours: 109 among eight pixels
                // of 100 gives 981 - 909 = 72.
                detail[k] = std::abs(9 * at(1, 1) - all);
            }
            if (edge >= kEdge) continue;
            ++flat;
            for (int k = 0; k < 3; ++k) sum[k] += detail[k];
        }
    Noise noise;
    constexpr double kScale = 1283.393134592826;  // 1024 sqrt(pi / 2)
    // If every pixel lies on an edge, the loop does not run and the noise stays 0, which also
    // avoids dividing by zero.
    for (int k = 0; flat && k < 3; ++k)
        noise.channel[k] = toI32(kScale * static_cast<double>(sum[k]) / static_cast<double>(6 * flat));
    return noise;
}

template <class Pixels>
Noise spreadOf(const Pixels& pixels, const MBITMAP& image) {
    // Covers the same inner pixels as noiseOf, but edges too, so texture raises this figure and
    // not the noise.
    Values values;
    for (int32_t y = 1; y < image.height - 1; ++y)
        for (int32_t x = 1; x < image.width - 1; ++x)
            values.add(pixels.read(rowOf(image, 0, y) + static_cast<size_t>(x) * pixels.kBytes));
    Noise spread;
    // The standard deviation of each channel. The region must have an inner pixel, which
    // DenoiseAnalyse makes sure of.
    for (int k = 0; k < 3; ++k)
        spread.channel[k] = toI32(std::sqrt(static_cast<double>(values.spread(k)) / static_cast<double>(values.count)));
    return spread;
}

// A region that spreads much more than its noise has texture, which would be lost. One that spreads somewhat more has
// little noise.
constexpr int32_t kTexture = 5001, kSomeTexture = 3001, kLittleNoise = 1599, kHardlyAny = 900;

int32_t levelOf(int32_t noise, int32_t spread) {
    const int32_t beyond = spread - noise;
    // Even 0 gives step 2, so the lowest level is 10. An amount of 1000 gives 1650 / 250 = 6,
    // which is level 30.
    const auto stepOf = [](int32_t value) { return std::min((value + 650) / 250, 15); };
    int32_t step = stepOf(std::abs(beyond));
    if (beyond >= kTexture)
        step = stepOf(noise);
    else if (beyond >= kSomeTexture && noise <= kLittleNoise)
        step = noise < kHardlyAny ? 6 : stepOf(noise);
    // Steps 13 to 15, from an amount of 2600 on, fall back to 7 to 9. The highest level is
    // therefore 60, at step 12, and larger amounts give 35 to 45.
    return 5 * (step > 12 ? step - 6 : step);
}

int32_t strengthOf(int32_t noise, int32_t spread) {
    const int32_t beyond = spread - noise;
    // Chosen as in levelOf, except that clear noise with hardly any gap to the spread is raised to
    // 900, the least that still filters.
    int32_t amount = std::abs(beyond);
    if (beyond >= kTexture)
        amount = noise;
    else if (beyond >= kSomeTexture && noise <= kLittleNoise)
        amount = noise < kHardlyAny ? 910 : noise;
    else if (amount < kHardlyAny && noise > 2500)
        amount = 900;
    if (spread > 4500 && amount > 1500) return kStrongDenoise;
    // Amounts from 900 to 4464 map to strengths 1 to 100: (900 - 864) / 36 = 1 and 3600 / 36 =
    // 100.
    return amount < 900 ? 0 : amount < 4465 ? (amount - 864) / 36 : 100;
}

// What the caller knows of the shot can ask for the weakest filter.
bool asksForWeakest(const int32_t (&shot)[3]) {
    const auto a = static_cast<uint32_t>(shot[0]), b = static_cast<uint32_t>(shot[1]);
    const auto c = static_cast<uint16_t>(shot[2]);
    // A zero in any of the three turns this off and keeps b from being a zero divisor. The third
    // value counts by its low 16 bits only.
    return a && b && c && (c >= 1000 || a / b >= 3);
}

}  // namespace

// The 24 and 32-bit names run against the colour ids: RGB reads kColorBgr24, BGR kColorRgb24, ARGB
// kColorBgra32 and BGRA kColorRgba32. The 16-bit names agree with theirs. Height comes before
// width.
Result NoiseProfileLocator_RGB(const uint8_t* plane, int32_t height, int32_t width, int32_t pitch,
                               MIPNoiseBlock* block) {
    return locate(kColorBgr24, plane, height, width, pitch, block);
}
Result NoiseProfileLocator_BGR(const uint8_t* plane, int32_t height, int32_t width, int32_t pitch,
                               MIPNoiseBlock* block) {
    return locate(kColorRgb24, plane, height, width, pitch, block);
}
Result NoiseProfileLocator_ARGB(const uint8_t* plane, int32_t height, int32_t width, int32_t pitch,
                                MIPNoiseBlock* block) {
    return locate(kColorBgra32, plane, height, width, pitch, block);
}
Result NoiseProfileLocator_BGRA(const uint8_t* plane, int32_t height, int32_t width, int32_t pitch,
                                MIPNoiseBlock* block) {
    return locate(kColorRgba32, plane, height, width, pitch, block);
}
Result NoiseProfileLocator_RGB16(const uint8_t* plane, int32_t height, int32_t width, int32_t pitch,
                                 MIPNoiseBlock* block) {
    return locate(kColorRgb565, plane, height, width, pitch, block);
}
Result NoiseProfileLocator_BGR16(const uint8_t* plane, int32_t height, int32_t width, int32_t pitch,
                                 MIPNoiseBlock* block) {
    return locate(kColorBgr565, plane, height, width, pitch, block);
}

Result GetDenoiseRt(MIPHandle handle, const MBITMAP* preview, __tag_rect* region) {
    if (!denoiseIn(handle) || !isMeasurable(preview) || !region) return kBadArgument;
    const Size& image = handle->image;
    const int32_t shorter = std::min(image.width, image.height);
    // The block's side in pixels of the full image, growing with its shorter side.
    const int32_t side = shorter < 771 ? 24 : shorter <= 1540 ? 48 : shorter <= 2050 ? 64 : 80;
    const auto inPreview = [&](int32_t whole, int32_t small) {
        // For an image 2000 high and a preview 400 high, 64 / 5 = 12.8 becomes 13 rows.
        return toI32(side / (static_cast<float>(whole) / static_cast<float>(small)) + 0.5);
    };
    MIPNoiseBlock block = {0, 0, inPreview(image.height, preview->height), inPreview(image.width, preview->width)};
    ZEL_TRY(locate(preview->colorId, preview->plane[0], preview->height, preview->width, preview->pitch[0], &block));
    const auto inImage = [](int32_t place, int32_t whole, int32_t small) {
        // Calculated as double, as the product could exceed 32 bits. Rounding up must not lead
        // past the image.
        return std::min(toI32(static_cast<double>(whole) * place / small + 0.5), whole);
    };
    *region = {inImage(block.left, image.width, preview->width), inImage(block.top, image.height, preview->height),
               inImage(block.right, image.width, preview->width), inImage(block.bottom, image.height, preview->height)};
    return kOk;
}

Result DenoiseAnalyse(MIPHandle handle, const MBITMAP* region, MIPDenoiseResult* result) {
    Stage* const stage = denoiseIn(handle);
    PixelLayout layout;
    // Below 3 x 3 there is no inner pixel to measure.
    if (!stage || !isMeasurable(region) || !result || region->width < 3 || region->height < 3 ||
        mbf_GetPixInfo(region->colorId, &layout))
        return kBadArgument;
    Noise noise, spread;
    withRgbPixels(layout, [&](const auto& pixels) {
        noise = noiseOf(pixels, *region);
        spread = spreadOf(pixels, *region);
    });
    MIPDenoiseParam& record = static_cast<DenoiseState&>(*stage->state).record;
    // Only the record changes here. The pulls keep their old values until updatePulls runs, as it
    // does in DenoiseUpdate.
    for (int k = 0; k < 3; ++k) result->noise[k] = record.noise[k] = levelOf(noise.channel[k], spread.channel[k]);
    record.strength = asksForWeakest(record.shot) ? 1 : strengthOf(noise.average(), spread.average());
    result->strength = record.strength;
    return kOk;
}

// Takes only the strength from the result. The levels are worked out from those in the record.
Result DenoiseUpdate(MIPHandle handle, MIPDenoiseResult result) {
    Stage* const stage = denoiseIn(handle);
    if (!stage) return kBadArgument;
    auto& state = static_cast<DenoiseState&>(*stage->state);
    MIPDenoiseParam& record = state.record;
    // Strong filters take as much away with lower levels.
    constexpr int32_t kStrongGain = 28;
    const auto levelFor = [](int32_t strength) {
        return int64_t{strength} - (strength >= kStrongDenoise ? kStrongGain : 0);
    };
    // Needs the old strength, so it comes before the assignment. From 50 to 60 the change is 32 -
    // 50 = -18, so a level of 40 falls to 22, while from 50 to 52 it rises to 42. With 64 bits,
    // extreme strengths cannot overflow.
    const int64_t change = levelFor(result.strength) - levelFor(record.strength);
    record.strength = result.strength;
    for (int32_t& noise : record.noise) noise = static_cast<int32_t>(std::clamp<int64_t>(noise + change, 10, 100));
    // Comes last, when the record has its new strength and levels.
    updatePulls(state, stage->layout);
    return kOk;
}
