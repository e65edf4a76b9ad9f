/*
 * Turns a picture into a relief by comparing the light of a pixel with light further along the
 * diagonal to the right and below. Both effects take the same path: set-up clamps the record and
 * chooses plane rules, the window follows from the clamped reach, and the band function weighs
 * light into Surroundings before a lambda rewrites the rows. One effect compares with a single
 * partner, the other compares the mean of a diagonal with its end and looks the result up in
 * tables. Set-up has to run first, since the window and the band functions read stage.state.
 */
#include <cmath>

#include "imagelib/effects/neighbour/neighbour.h"
#include "imagelib/effects/neighbour/states.h"
#include "imagelib/effects/neighbour/surroundings.h"
#include "imagelib/pixels/wide_registers.h"

namespace effects {

namespace {

// --- Emboss: the difference to the pixel that lies some way to the right and below

Result setUpEmboss(Stage& stage, void* record) {
    EmbossState* state;
    ZEL_TRY(makeState(stage, record, &state));
    // A distance of 0 would compare each pixel with itself and give a flat 128. The clamped value
    // serves both the window and the offset in emboss(), so the two can't disagree.
    state->record.distance = std::clamp(state->record.distance, 1, 255);
    // In these layouts emboss() writes luma alone, so chroma is left to a plane rule.
    if (!isRgb(stage.layout)) stage.chroma = state->record.isGray ? PlaneRule::Filled : PlaneRule::Copied;
    return kOk;
}

ZEL_WIDE void findRelief(uint8_t* __restrict relief, const uint8_t* __restrict light, const uint8_t* __restrict partner,
                         int32_t count) {
    // Equal light gives 128, the middle. Light of 50 against a partner of 72 gives 106. The sum
    // can run from -127 to 383, so it needs toByte before it is stored.
    for (int32_t i = 0; i < count; ++i) relief[i] = static_cast<uint8_t>(toByte(128 + light[i] - partner[i]));
}

// Colours move along with their light.
ZEL_WIDE void relight(PixelRow& row, const uint8_t* __restrict target, const uint8_t* __restrict light) {
    // All channels of a pixel move by the same amount, which keeps their distances unless toByte
    // cuts one off. A light of 124 with a target of 128 turns 50, 100, 200 into 54, 104, 204.
    for (int32_t i = 0; i < row.count; ++i)
        for (auto& channel : row.c) channel[i] = static_cast<uint8_t>(toByte(channel[i] + target[i] - light[i]));
}

Result emboss(Stage& stage, const Band& band) {
    const MIPEmbossParam& param = static_cast<const EmbossState&>(*stage.state).record;
    const int32_t distance = param.distance;
    // Partners lie to the right and below, so the window has no reach on the other two sides.
    Surroundings light(stage, band, {0, distance, 0, distance});
    ZEL_TRY(light.weigh(weighParts));
    const auto change = [&](PixelRow& row) {
        const uint8_t* const own = light.at(row.x, row.y);
        uint8_t relief[PixelRow::kMost];
        findRelief(relief, own, light.at(row.x + distance, row.y + distance), row.count);
        if (isRgb(stage.layout) && !param.isGray) return relight(row, relief, own);
        for (auto& channel : row.c) std::copy_n(relief, row.count, channel);
    };
    return isRgb(stage.layout) ? changeColorRows(stage.layout, band, change)
                               : changeLumaRows(stage.layout, band, change);
}

// --- New emboss: the light of a short diagonal against the light at its end, in warm tones

struct NewEmbossState : EffectState {
    MIPNewEmbossParam record;
    Table samples[3];  // of each difference: red, green and blue, or Y, U and V
};

Result setUpNewEmboss(Stage& stage, void* record) {
    NewEmbossState* state;
    ZEL_TRY(makeState(stage, record, &state));
    int32_t& depth = state->record.depth;
    // The lower bound keeps depth - 1, a divisor in newEmboss(), above zero. The upper one limits
    // a sum to 15 values, at most 3825, which fits the 16 bits of addRow().
    depth = std::clamp(depth, 2, 16);
    // No pixel of such a picture has a whole diagonal.
    if (stage.image.width <= depth || stage.image.height <= depth) stage.luma = stage.chroma = PlaneRule::Copied;

    const auto curve = [](int32_t value, double exponent) {
        return static_cast<int32_t>(std::pow(value / 255.0, exponent) * 255.0);
    };
    // The powers are worked out once for the 256 possible differences. The first curve darkens,
    // then red and green are raised and blue is lowered, which gives the warm tone: 128 becomes
    // 91, and that 112, 126 and 82. The tables hold YUV where the picture does, so a pixel needs
    // no conversion later.
    for (int32_t i = 0; i < 256; ++i) {
        const int32_t base = curve(i, 1.49);
        const Pixel rgb = {{curve(base, 0.79), curve(base, 0.68), curve(base, 1.09)}};
        const Pixel samples = isRgb(stage.layout) ? rgb : Pixel{{Yuv10::luma(rgb), Yuv10::u(rgb), Yuv10::v(rgb)}};
        for (int k = 0; k < 3; ++k) state->samples[k][static_cast<size_t>(i)] = static_cast<uint8_t>(samples.c[k]);
    }
    return kOk;
}

ZEL_WIDE void weighTenBits(PixelRow& row) {
    for (int32_t i = 0; i < row.count; ++i) row.c[0][i] = static_cast<uint8_t>(Yuv10::luma(row.at(i)));
}

ZEL_WIDE void addRow(uint16_t* __restrict sums, const uint8_t* __restrict light, int32_t count) {
    for (int32_t i = 0; i < count; ++i) sums[i] = static_cast<uint16_t>(sums[i] + light[i]);
}
ZEL_WIDE void compareWithMean(uint8_t* __restrict difference, const uint16_t* __restrict sums,
                              const uint8_t* __restrict end, int32_t reciprocal, int32_t count) {
    // The reciprocal stands for a division by depth - 1 and is cut to a whole number. At a depth
    // of 4 it is 341, so three pixels of 100 have a mean of 99 and flat light gives 127, not 128.
    for (int32_t i = 0; i < count; ++i)
        difference[i] = static_cast<uint8_t>(toByte(((reciprocal * sums[i]) >> 10) - end[i] + 128));
}

Result newEmboss(Stage& stage, const Band& band) {
    // Set-up marks pictures that are too small with this rule. Going on would make lastX or lastY
    // negative.
    if (stage.luma == PlaneRule::Copied) return kOk;
    const auto& state = static_cast<const NewEmbossState&>(*stage.state);
    const int32_t depth = state.record.depth;
    // The last pixel that has a whole diagonal. Those behind it look like it.
    const int32_t lastX = stage.image.width - depth - 1, lastY = stage.image.height - depth - 1;
    // The window reaches back as well as forward: the bottom row borrows the diagonal of lastY,
    // which starts depth rows above it.
    Surroundings light(stage, band, Window::around(depth));
    ZEL_TRY(light.weigh(weighTenBits));
    const auto compare = [&](uint8_t* difference, int32_t x, int32_t y, int32_t count) {
        uint16_t sums[PixelRow::kMost] = {};
        // Each row is read one column and one line further on, so sums[i] gathers the diagonal
        // that starts at x + i. Its last pixel stays out of the sum and is what the mean is
        // compared with.
        for (int32_t i = 0; i < depth - 1; ++i) addRow(sums, light.at(x + i, y + i), count);
        compareWithMean(difference, sums, light.at(x + depth - 1, y + depth - 1), 1024 / (depth - 1), count);
    };
    const auto compareRow = [&](uint8_t* difference, int32_t x, int32_t y, int32_t count) {
        // The number of pixels in this run with a diagonal of their own. With lastX at 7, a run of
        // 12 from column 0 has 8, and the other 4 repeat column 7. That value is computed again
        // because own is 0 in a run that starts behind lastX, where no earlier value exists.
        const int32_t own = std::clamp(lastX + 1 - x, 0, count);
        y = std::min(y, lastY);
        compare(difference, x, y, own);
        if (own == count) return;
        compare(difference + own, lastX, y, 1);
        std::fill(difference + own + 1, difference + count, difference[own]);
    };
    const auto change = [&](PixelRow& row) {
        uint8_t difference[PixelRow::kMost];
        compareRow(difference, row.x, row.y, row.count);
        for (int k = 0; k < (isRgb(stage.layout) ? 3 : 1); ++k)
            for (int32_t i = 0; i < row.count; ++i) row.c[k][i] = state.samples[k][difference[i]];
    };
    if (isRgb(stage.layout)) return changeColorRows(stage.layout, band, change);
    // A chroma sample takes its tone from one luma pixel, the last of its cell to the right and
    // below. The lambda for the rows then has the luma channel alone to fill.
    forEachCell(cellOf(stage.layout, 2), band.area, [&](const Rect& inside, int32_t row, size_t column) {
        uint8_t difference;
        compareRow(&difference, inside.right - 1, inside.bottom - 1, 1);
        for (int p = 1; p < 3; ++p) band.to[p][row][column] = state.samples[p][difference];
    });
    return changeLumaRows(stage.layout, band, change);
}

}  // namespace

std::span<const Effect> embossEffects() {
    static constexpr Effect kEffects[] = {
        {.id = kEffectEmboss,
         .recordSize = sizeof(MIPEmbossParam),
         .setUp = setUpEmboss,
         .window =
             [](const Stage& stage) {
                 return Window::around(static_cast<const EmbossState&>(*stage.state).record.distance);
             },
         .slow = emboss,
         .forRgb = true,
         .forYuv = true,
         .forGray = true},
        {.id = kEffectNewEmboss,
         .recordSize = sizeof(MIPNewEmbossParam),
         .changes = isCameraLayout,
         .setUp = setUpNewEmboss,
         .window =
             [](const Stage& stage) {
                 // The depth as set-up has clamped it, 16 at most.
                 return Window::around(static_cast<const NewEmbossState&>(*stage.state).record.depth);
             },
         .slow = newEmboss},
    };
    return kEffects;
}

}  // namespace effects
