/*
 * Draws ink where a pixel is clearly darker than the square around it, in three effects: black and
 * white, over the photo, and over flattened luma. Set-up bounds the record and prepares the
 * BoxSums in the state, which the bands then use. For each band an effect hands a small function
 * to drawColors or drawLuma, which walk the rows from top to bottom, fetch the sums and store what
 * the function answers. Contrast makes the decision for all three effects.
 */
#include "imagelib/effects/colour/luma.h"
#include "imagelib/effects/neighbour/neighbour.h"
#include "imagelib/effects/neighbour/sample_rows.h"
#include "imagelib/effects/neighbour/states.h"

namespace effects {

namespace {

constexpr int32_t kAlwaysInk = 55;

// In one direction or both.
bool hasHalvedChroma(const PixelLayout& layout) {
    // Cells of 2x1, 1x2 and 2x2 pixels pass. A cell of 1x1 fails the product, and one of 4x1 is
    // too wide.
    const Cell chroma = cellOf(layout, 2);
    return layout.planeCount == 3 && chroma.across <= 2 && chroma.down <= 2 && chroma.across * chroma.down > 1;
}

Result setUpCartoon(Stage& stage, void* record) {
    CartoonState* state;
    ZEL_TRY(makeState(stage, record, &state));
    MIPCartoonParam& param = state->record;
    // The record is bounded in place and before anything reads the radius: the sums, the window
    // and Contrast must all agree on it. At 40 a square has 81 * 81 = 6561 pixels and a sum of at
    // most 1673055, far within 32 bits.
    param.radius = std::clamp(param.radius, 2, 40);
    // The margin ends up between 2 and 20: -4 and all below give 2, 3 gives 9, 13 gives 19 and all
    // above give 20.
    param.margin = param.margin < -4 ? 2 : param.margin > 13 ? 20 : param.margin + 6;
    state->sums.create(stage.image, param.radius, ColorRows::channelsOf(stage.layout));
    if (!isRgb(stage.layout)) stage.chroma = PlaneRule::Copied;
    return kOk;
}

Result setUpInk(Stage& stage, void* record) {
    // This comes first because it sets the chroma rule to Copied, which ink then replaces: a black
    // and white picture must not keep its colours.
    ZEL_TRY(setUpCartoon(stage, record));
    if (!isRgb(stage.layout)) stage.chroma = PlaneRule::Filled;
    return kOk;
}

Window cartoonWindow(const Stage& stage) {
    return Window::around(static_cast<const CartoonState&>(*stage.state).record.radius);
}

// A pixel beside the sum of the square around it.
struct Contrast {
    int32_t area, margin;
    explicit Contrast(const MIPCartoonParam& param)
        : area((2 * param.radius + 1) * (2 * param.radius + 1)), margin(param.margin) {}
    // Compares the mean with luma + margin without dividing. With radius 2 and margin 9, a pixel
    // of 100 is bright while the sum is below 25 * 109 = 2725, so it may be a little darker than
    // its surroundings and still not become ink.
    bool isBright(int32_t luma, int64_t sum) const { return sum < int64_t{area} * (luma + margin); }
};

// --- Packed colours: change(rgb, sums) answers the new ones

template <class Change>
Result drawColors(const Stage& stage, const Band& band, const Change& change) {
    BoxSums& sums = static_cast<CartoonState&>(*stage.state).sums;
    const Rect& area = band.area;
    const auto channels = static_cast<size_t>(ColorRows::channelsOf(stage.layout));
    const std::array<size_t, 3> places = colorPlaces(stage.layout);
    ColorRows rows(stage.layout, band.from[0]);
    Block drawn;
    ZEL_TRY(sums.begin(area));
    ZEL_TRY(rows.begin(sums.firstColumn(), sums.endColumn()));
    if (!drawn.reserve(static_cast<size_t>(area.right - area.left) * channels)) return kNoMemory;
    for (int32_t y = area.top; y < area.bottom; ++y) {
        const uint32_t* sum = sums.row(y, rows);
        // The sums start at area.left, but a row of samples starts at firstColumn(), which can be
        // up to a radius further left. Only the samples need the offset.
        const uint8_t* from = rows(y) + static_cast<size_t>(area.left - sums.firstColumn()) * channels;
        uint8_t* to = drawn.data();
        for (int32_t x = area.left; x < area.right; ++x, sum += channels, from += channels, to += channels) {
            Pixel pixel, around;
            for (size_t k = 0; k < 3; ++k) {
                // places gives the byte of each colour within a pixel, so change() sees the same
                // order of channels in every layout. The sums are interleaved like the samples and
                // use the same places.
                pixel.c[k] = from[places[k]];
                around.c[k] = static_cast<int32_t>(sum[places[k]]);
            }
            pixel = change(pixel, around);
            for (size_t k = 0; k < 3; ++k) to[places[k]] = static_cast<uint8_t>(toByte(pixel.c[k]));
        }
        writeColors(stage.layout, band.to[0][y], band.from[0][y], drawn.data(), area.left, area.right);
    }
    return kOk;
}

// Moves all channels as far as the brightness must go, to nearly black.
Pixel inked(const Pixel& rgb, int32_t luma) {
    // Luma 150 becomes 66, so each channel drops by 84 and the differences between the channels
    // stay, unless one hits a bound. Up to 117 the target is 0. Above 234 the target is higher
    // than the luma, so such a pixel gets lighter.
    const int32_t change = toByte(2 * (luma - 117)) - luma;
    return {{toByte(rgb.c[0] + change), toByte(rgb.c[1] + change), toByte(rgb.c[2] + change)}};
}

// --- Luma, also that of packed YUV, which has its chroma between

struct LumaBytes {
    size_t step, first;
    explicit LumaBytes(const PixelLayout& layout) : step(isPackedYuv(layout) ? 2 : 1), first(isPackedYuv(layout)) {}
    // In packed YUV the luma has the odd bytes: pixel 3 is at byte 7 and the chroma byte before it
    // at 6.
    size_t operator()(int32_t x) const { return static_cast<size_t>(x) * step + first; }
};

// change(x, y, luma, sum) answers the new value.
template <class Change>
Result drawLuma(const Stage& stage, const Band& band, const Change& change) {
    BoxSums& sums = static_cast<CartoonState&>(*stage.state).sums;
    const Rect& area = band.area;
    const LumaBytes at(stage.layout);
    ZEL_TRY(sums.begin(area));
    const int32_t first = sums.firstColumn(), end = sums.endColumn();
    Block luma;
    if (at.step != 1 && !luma.reserve(static_cast<size_t>(end - first))) return kNoMemory;
    // BoxSums needs samples side by side that begin at firstColumn(), so packed luma is gathered
    // first. One buffer serves all rows, because each row is added or taken off before the next
    // one is asked for.
    const auto samples = [&](int32_t row) -> const uint8_t* {
        const uint8_t* const from = band.from[0][row];
        if (at.step == 1) return from + first;
        for (int32_t x = first; x < end; ++x) luma.data()[x - first] = from[at(x)];
        return luma.data();
    };
    for (int32_t y = area.top; y < area.bottom; ++y) {
        const uint32_t* const sum = sums.row(y, samples);
        const uint8_t* const from = band.from[0][y];
        uint8_t* const to = band.to[0][y];
        for (int32_t x = area.left; x < area.right; ++x) {
            to[at(x)] = static_cast<uint8_t>(toByte(change(x, y, from[at(x)], sum[x - area.left])));
            // The chroma byte in front of each luma byte goes along unchanged.
            if (at.step != 1) to[at(x) - 1] = from[at(x) - 1];
        }
    }
    return kOk;
}

// --- Ink: black and white

Result ink(Stage& stage, const Band& band) {
    const Contrast contrast(static_cast<const CartoonState&>(*stage.state).record);
    const auto drawn = [&](int32_t luma, int32_t sum) {
        // Luma up to 55 is black whatever lies around it. Without this, dark areas that are even
        // would count as bright and turn white.
        return luma > kAlwaysInk && contrast.isBright(luma, sum) ? 255 : 0;
    };
    if (!isRgb(stage.layout))
        return drawLuma(stage, band, [&](int32_t, int32_t, int32_t luma, uint32_t sum) {
            return drawn(luma, static_cast<int32_t>(sum));
        });
    return drawColors(stage, band, [&](const Pixel& rgb, const Pixel& sums) {
        const int32_t value = drawn(lumaInSingle(rgb), lumaInSingle(sums));
        return Pixel{{value, value, value}};
    });
}

// --- Cartoon: ink over the photo

Result cartoon(Stage& stage, const Band& band) {
    const Contrast contrast(static_cast<const CartoonState&>(*stage.state).record);
    const auto isInk = [&](int32_t luma, int64_t sum) { return luma <= kAlwaysInk || !contrast.isBright(luma, sum); };
    const PixelLayout& layout = stage.layout;
    if (!isRgb(layout)) {
        // A higher black point makes darker ink: luma 140 becomes 26 with 127, but 46 with 117.
        // Results below 0 are left to toByte in drawLuma.
        const int32_t black = hasHalvedChroma(layout) || isPackedYuv(layout) ? 127 : 117;
        return drawLuma(stage, band, [&](int32_t, int32_t, int32_t luma, uint32_t sum) {
            return isInk(luma, sum) ? 2 * (luma - black) : luma;
        });
    }
    if (is32Bit(layout))
        return drawColors(stage, band, [&](const Pixel& rgb, const Pixel& sums) {
            const int32_t luma = luma15(rgb);
            // The weights add up to 32768, so the shift by 15 restores the scale. 64 bits are
            // needed: 19235 * 1673055 alone is over 32 billion.
            const int64_t sum =
                (int64_t{9798} * sums.c[0] + int64_t{19235} * sums.c[1] + int64_t{3735} * sums.c[2]) >> 15;
            return isInk(luma, sum) ? inked(rgb, luma) : rgb;
        });
    return drawColors(stage, band, [&](const Pixel& rgb, const Pixel& sums) {
        const int32_t luma = lumaInSingle(rgb);
        return isInk(luma, lumaInSingle(sums)) ? inked(rgb, luma) : rgb;
    });
}

// --- New cartoon: ink over flat areas of eight brightnesses

// Sixteen pixels around decide.
int32_t levelAt(const Stage& stage, const Band& band, int32_t x, int32_t y) {
    // The rows take 4, 3, 2, 3 and 4 pixels. They reach two rows up and down, which the window
    // covers because the radius is at least 2.
    constexpr int32_t kFrom[] = {-1, -1, 0, -1, -2}, kTo[] = {2, 1, 1, 1, 1};
    const LumaBytes at(stage.layout);
    int32_t sum = 0;
    for (int32_t i = 0; i < 5; ++i) {
        const uint8_t* const row = band.from[0][y - 2 + i];
        for (int32_t dx = kFrom[i]; dx <= kTo[i]; ++dx) sum += row[at(std::clamp(x + dx, 0, stage.image.width - 1))];
    }
    // Sixteen times the mean, shifted by 9, is the mean divided by 32, a level from 0 to 7. A mean
    // of 200 gives 3200 >> 9 = 6 and so 187. Level 0 would be -5 and needs the bound.
    return toByte((sum >> 9) * 32 - 5);
}

Result newCartoon(Stage& stage, const Band& band) {
    const Contrast contrast(static_cast<const CartoonState&>(*stage.state).record);
    // Carries the value from one pixel to the next, which relies on drawLuma going from left to
    // right. A row starts with the first of a pair, so nothing is taken over from the row above.
    int32_t last = 0;
    return drawLuma(stage, band, [&](int32_t x, int32_t y, int32_t luma, uint32_t sum) {
        // Each second pixel repeats the first of its pair.
        const bool isSecond = (x - band.area.left) % 2;
        // Ink is decided for each pixel alone, even for the second of a pair. A bright second
        // pixel repeats its first even if that one was ink.
        if (!contrast.isBright(luma, sum)) return last = toByte(2 * (luma - 127));
        return isSecond ? last : last = levelAt(stage, band, x, y);
    });
}

}  // namespace

std::span<const Effect> cartoonEffects() {
    // Static, because the returned span only points to the table.
    static constexpr Effect kEffects[] = {
        {.id = kEffectInk,
         .recordSize = sizeof(MIPCartoonParam),
         .setUp = setUpInk,
         .window = cartoonWindow,
         .slow = ink,
         .forRgb = true,
         .forYuv = true,
         .forGray = true},
        {.id = kEffectCartoon,
         .recordSize = sizeof(MIPCartoonParam),
         .changesPackedYuv = true,
         .setUp = setUpCartoon,
         .window = cartoonWindow,
         .slow = cartoon,
         .forRgb = true,
         .forYuv = true,
         .forGray = true},
        {.id = kEffectNewCartoon,
         .recordSize = sizeof(MIPCartoonParam),
         .changes = hasHalvedChroma,
         .setUp = setUpCartoon,
         .window = cartoonWindow,
         .slow = newCartoon},
    };
    return kEffects;
}

}  // namespace effects
