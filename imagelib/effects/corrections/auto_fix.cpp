/*
 * Applies the findings of an analysis to a picture: colour balance, saturation, brightness,
 * contrast and sharpness, and for packed pixels also levels, shadows and highlights. setUpAutoFix
 * turns the record into tables and gains in an AutoFixState, and fix then works through the bands
 * with that state. Packed pixels are corrected as red, green and blue, 4:2:0 as luma and chroma in
 * turn. If sharpness is asked for, both paths pass their corrected rows through sharpenRows before
 * they reach the target.
 */
#include <cmath>
#include <cstdlib>

#include "imagelib/effects/auto/brightness.h"
#include "imagelib/effects/auto/colour_balance.h"
#include "imagelib/effects/auto/corrected_photo.h"
#include "imagelib/effects/auto/measure.h"
#include "imagelib/effects/auto/saturation.h"
#include "imagelib/effects/corrections/corrections.h"
#include "imagelib/effects/neighbour/unsharp_mask.h"

namespace effects {

namespace {

// Filled by setUpAutoFix and left alone by the bands, apart from the bytes behind rows. An empty
// optional means that its step is skipped.
struct AutoFixState : EffectState {
    // For packed pixels.
    Corrections colors;
    std::optional<std::array<int32_t, 256>> highlights;  // what each luma takes from the channels
    // For 4:2:0.
    std::optional<YuvGains> gains;
    std::optional<int32_t> saturation;
    Table luma, chroma;

    bool holdsBackMore = false;
    std::optional<int32_t> sharpness;
    // Four rows of corrected samples: three that sharpenRows reuses in turn, and one for its
    // result. Null if sharpness is 0. Bands share them, so two bands can't be sharpened with one
    // state at the same time.
    std::unique_ptr<uint8_t[]> rows;
};

// --- Tables

// Lifts the shadows or takes back the lights: by an amount that grows from a pivot to a limit, and dies down behind it.
class Lift {
public:
    // The factor is percent / 20 with 8 bits of fraction: 100 becomes 5 * 256 = 1280.
    explicit Lift(double percent) : m_strength(toI32(static_cast<float>(percent / 20.0) * 256 + 0.5)) {}
    // Gives about percent / 20 * distance * e^(-0.03 * distance), which is 0 at the pivot and
    // largest some 33 values away from it. The shift takes out the 8 bits of the strength and the
    // 10 of the rise. At 100 percent and a pivot of 0, the value 33 gets 5 * 33 * e^-0.99, or 61.
    int32_t from(int32_t pivot, int32_t value) const {
        const int32_t distance = std::abs(value - pivot);
        const int32_t rise = distance < 255 ? toI32(1024 * distance * std::exp(-3 * distance / 100.0) + 0.5) : 0;
        return static_cast<int32_t>((m_strength * rise) >> 18);
    }
    // Divides the amount at the limit by e^(distance / 100). An amount of 55 at the limit becomes
    // 1024 * 55 / 422 >> 2 = 33 at a distance of 50. A distance of 0 gives atLimit back, so both
    // curves meet at the limit.
    static int32_t behind(int32_t atLimit, int32_t distance) {
        if (distance >= 255) return 0;
        return static_cast<int32_t>((int64_t{1024} * atLimit / toI32(256 * std::exp(distance / 100.0) + 0.5)) >> 2);
    }

private:
    int64_t m_strength;
};

// Values below the pivot stay as they are. If the pivot lies past the limit, atLimit is 0 and the
// whole table changes nothing.
Table shadowTable(const MIPAutoFixResult& record) {
    const Lift lift(record.shadows);
    const int32_t pivot = record.blackPoint & 255, limit = std::clamp(record.shadowLevel, 0, 255);
    const int32_t atLimit = pivot <= limit ? lift.from(pivot, limit) : 0;
    return tableOf([&](int32_t i) {
        if (i < pivot) return i;
        return toByte(i + (i <= limit ? lift.from(pivot, i) : Lift::behind(atLimit, i - limit)));
    });
}

// Works like shadowTable in the other direction: the curve runs from the white point down to the
// limit and fades below it. The percentage is negated, so positive highlights give negative
// offsets, and fixColors brightens by subtracting them.
std::array<int32_t, 256> highlightOffsets(const MIPAutoFixResult& record) {
    const Lift lift(-static_cast<double>(record.highlights));
    const int32_t pivot = record.whitePoint & 255, limit = std::clamp(record.highlightLevel, 0, 255);
    std::array<int32_t, 256> offsets;
    for (int32_t i = 0; i < 256; ++i)
        offsets[static_cast<size_t>(i)] =
            i >= limit ? lift.from(pivot, i) : Lift::behind(lift.from(pivot, limit), limit - i);
    // The curve is 0 at its pivot, which would leave a notch between two changed neighbours. A
    // pivot of 0 has no neighbour below it.
    if (pivot) offsets[static_cast<size_t>(pivot)] = offsets[static_cast<size_t>(pivot) - 1];
    return offsets;
}

Stretch contrastOf(const MIPAutoFixResult& record) { return stretchOf({record.whiteLevel, record.blackLevel}); }

// Keep the order of the calls: a gamma and a stretch give other values the other way round.
void setUpColors(AutoFixState& state, const MIPAutoFixResult& record) {
    Corrections& colors = state.colors;
    colors.balance(record.red, record.green, record.blue);
    colors.saturate(record.saturation);
    colors.lookUp(gammaTable(record.brightness));
    colors.lookUp(tableOf(contrastOf(record)));
    if (record.levelsFlag)
        colors.lookUp({tableOf(Stretch{record.redGain, record.redOffset}),
                       tableOf(Stretch{record.greenGain, record.greenOffset}),
                       tableOf(Stretch{record.blueGain, record.blueOffset})});
    if (record.shadows) colors.lookUp(shadowTable(record));
    // Highlights can't join the tables of the channels, because their offset depends on the luma
    // of the whole pixel.
    if (record.highlights) state.highlights = highlightOffsets(record);
}

// Balance and saturation need all three samples of a pixel and stay steps of their own. Brightness
// and contrast need one sample, so they fold into a table for luma and one for chroma. Levels,
// shadows and highlights aren't read here.
void setUpYuv(AutoFixState& state, const MIPAutoFixResult& record) {
    if (record.red || record.green || record.blue)
        state.gains.emplace(balanceGain(record.red), balanceGain(record.green), balanceGain(record.blue));
    if (record.saturation) state.saturation = saturationGain(record.saturation);
    const Stretch contrast = contrastOf(record);
    state.luma = gammaTable(record.brightness);
    // The gain has 10 bits of fraction, so 1024 leaves a value as it is, and the 512 rounds to the
    // nearest.
    for (uint8_t& value : state.luma) {
        const int64_t stretched = (int64_t{contrast.gain} * value + contrast.offset + 512) >> 10;
        value = static_cast<uint8_t>(std::clamp<int64_t>(stretched, 0, 255));
    }
    state.chroma = chromaTable(record.brightness);
    // Only the gain goes to chroma: an offset would move its neutral middle and tint greys.
    for (uint8_t& value : state.chroma) value = static_cast<uint8_t>(stretchChroma(contrast.gain, value));
}

Result setUpAutoFix(Stage& stage, void* given) {
    AutoFixState* state;
    ZEL_TRY(makeState(stage, given, &state));
    const auto record = copyOf<MIPAutoFixResult>(given);
    state->holdsBackMore = record.holdsBackMore;
    isRgb(stage.layout) ? setUpColors(*state, record) : setUpYuv(*state, record);
    // A sharpness of 0 needs no rows. A negative one is clamped to 0 below, but still takes the
    // path through sharpenRows.
    if (!record.sharpness) return kOk;
    state->sharpness = unsharpFactor(std::clamp(record.sharpness, 0, 100));
    // Four rows of three planes for packed pixels, or of luma alone: a width of 1000 takes 12000
    // or 4000 bytes. Counting in 64 bits shows a size that a 32-bit size_t couldn't hold.
    const uint64_t bytes = 4 * (isRgb(stage.layout) ? 3 : 1) * static_cast<uint64_t>(stage.image.width);
    if (bytes > PTRDIFF_MAX) return kNoMemory;
    state->rows.reset(new (std::nothrow) uint8_t[static_cast<size_t>(bytes)]);
    return state->rows ? kOk : kNoMemory;
}

// Sharpening reads one row above and one below the band, and fixChroma may read the row before an
// odd top, so it can't be less than 1.
Window windowOf(const Stage& stage) {
    return Window::around(static_cast<const AutoFixState&>(*stage.state).holdsBackMore ? 16 : 1);
}

// --- Sharpening

struct Buffers {
    // Red, green and blue, or luma in the first and null in the others.
    uint8_t* plane[3];
};

// Calls correct(y, buffers) for the rows of the call, and use(y, buffers) with each row of the band as it is when it
// has been sharpened by its corrected neighbours.
template <class Correct, class Use>
void sharpenRows(const AutoFixState& state, const Band& band, int32_t planes, const Correct& correct, const Use& use) {
    const int32_t width = band.area.right - band.area.left, first = band.call.top, last = band.call.bottom - 1;
    // Places 0 to 2 hold corrected rows, place 3 the sharpened one. The planes of a place lie one
    // behind the other, each as wide as the band.
    const auto buffersAt = [&](int32_t place) {
        Buffers buffers = {};
        for (int32_t p = 0; p < planes; ++p)
            buffers.plane[p] = state.rows.get() + static_cast<size_t>(place * planes + p) * static_cast<size_t>(width);
        return buffers;
    };
    const Buffers sharp = buffersAt(3);
    // For a band of rows 10 and 11, rows 9, 10 and 11 are corrected into places 0, 1 and 2, and
    // row 10 is sharpened. Then row 12 replaces row 9, and row 11 is sharpened. A band corrects
    // its border rows anew and so needs no results of its neighbours.
    int32_t next = std::max(band.area.top - 1, first);
    for (int32_t y = band.area.top; y < band.area.bottom; ++y) {
        for (; next <= std::min(y + 1, last); ++next) correct(next, buffersAt(next % 3));
        // The first and last row of the call stand in for the neighbour they lack.
        const Buffers above = buffersAt(std::max(y - 1, first) % 3), row = buffersAt(y % 3),
                      below = buffersAt(std::min(y + 1, last) % 3);
        for (int32_t p = 0; p < planes; ++p)
            sharpenRow(sharp.plane[p], above.plane[p], row.plane[p], below.plane[p], width, 1, *state.sharpness);
        use(y, sharp);
    }
}

// --- Packed pixels

void fixColors(const AutoFixState& state, PixelRow& row) {
    state.colors(row);
    if (!state.highlights) return;
    for (int32_t i = 0; i < row.count; ++i) {
        // The luma is that of the pixel after all other corrections, read before its channels
        // change.
        const int32_t offset = (*state.highlights)[static_cast<size_t>(luma15(row.at(i)))];
        for (auto& channel : row.c) channel[i] = static_cast<uint8_t>(toByte(channel[i] - offset));
    }
}

void fixSharpColors(const PixelLayout& layout, const AutoFixState& state, const Band& band) {
    const int32_t left = band.area.left, right = band.area.right;
    const auto correct = [&](int32_t y, const Buffers& buffers) {
        PixelRow row;
        row.y = y;
        for (row.x = left; row.x < right; row.x += row.count) {
            row.count = std::min(right - row.x, PixelRow::kMost);
            readColors(layout, row, band.from[0][y]);
            fixColors(state, row);
            // Drops the bits that the layout can't store, so that sharpening starts from the
            // values an unsharpened result would hold.
            for (int k = 0; k < 3; ++k)
                for (int32_t i = 0; i < row.count; ++i)
                    buffers.plane[k][row.x - left + i] = row.c[k][i] & keptBits(layout, k);
        }
    };
    sharpenRows(state, band, 3, correct, [&](int32_t y, const Buffers& sharp) {
        // With a band of one row, changeColorRows does the reading and writing, and the colours it
        // has read are replaced by the sharpened ones.
        Band line = band;
        line.area.top = y;
        line.area.bottom = y + 1;
        changeColorRows(layout, line, [&](PixelRow& row) {
            for (int k = 0; k < 3; ++k) std::copy_n(sharp.plane[k] + row.x - left, row.count, row.c[k]);
        });
    });
}

// --- 4:2:0: luma and chroma have curves of their own, so each is corrected by itself

struct YuvRow {
    // fixLuma fills an entry for each pixel, fixChroma one for each cell.
    uint8_t y[PixelRow::kMost], u[PixelRow::kMost], v[PixelRow::kMost];
    Pixel at(int32_t i) const { return {{y[i], u[i], v[i]}}; }
};

// Writes the luma of row y from the band's left edge on. It reads nothing but the source, so
// sharpenRows can ask for rows outside of the band.
void fixLuma(const PixelLayout& layout, const AutoFixState& state, const Band& band, int32_t y, uint8_t* to) {
    const uint8_t *const luma = band.from[0][y], *const u = band.from[1][y / 2], *const v = band.from[2][y / 2];
    const int32_t step = cellOf(layout, 2).bytes;
    PixelRow row;
    YuvRow yuv;
    for (row.x = band.area.left; row.x < band.area.right; row.x += row.count) {
        row.count = std::min(band.area.right - row.x, PixelRow::kMost);
        for (int32_t i = 0; i < row.count; ++i) {
            // Two columns share a sample: 6 and 7 both read sample 3. The step passes over the
            // bytes between two samples of the same plane.
            const int32_t column = (row.x + i) / 2 * step;
            yuv.y[i] = luma[row.x + i];
            yuv.u[i] = u[column];
            yuv.v[i] = v[column];
        }
        for (int32_t i = 0; state.gains && i < row.count; ++i)
            yuv.y[i] = static_cast<uint8_t>((*state.gains)(yuv.at(i)).c[0]);
        // Saturation works on red, green and blue, so the samples go there and back. Without it,
        // they are spared the rounding of that trip.
        if (state.saturation) {
            splitYuv(Yuv8(), row, yuv.y, yuv.u, yuv.v);
            saturateRow(row, *state.saturation);
            joinLuma(Yuv8(), row, yuv.y);
        }
        for (int32_t i = 0; i < row.count; ++i) *to++ = state.luma[yuv.y[i]];
    }
}

// Chroma goes by the first pixel of its cell, also where that lies before the band.
void fixChroma(const PixelLayout& layout, const AutoFixState& state, const Band& band, int32_t line) {
    const Cell cell = cellOf(layout, 2);
    const uint8_t *const luma = band.from[0][2 * line], *const u = band.from[1][line], *const v = band.from[2][line];
    const int32_t end = cell.endColumn(band.area.right);
    PixelRow row;
    YuvRow yuv;
    // Here x and count are in cells, not in pixels, which is why luma is read at twice the column.
    for (row.x = cell.firstColumn(band.area.left); row.x < end; row.x += row.count) {
        row.count = std::min(end - row.x, PixelRow::kMost);
        for (int32_t i = 0; i < row.count; ++i) {
            yuv.y[i] = luma[2 * (row.x + i)];
            yuv.u[i] = u[(row.x + i) * cell.bytes];
            yuv.v[i] = v[(row.x + i) * cell.bytes];
        }
        for (int32_t i = 0; state.gains && i < row.count; ++i) {
            const Pixel balanced = (*state.gains)(yuv.at(i));
            yuv.u[i] = static_cast<uint8_t>(balanced.c[1]);
            yuv.v[i] = static_cast<uint8_t>(balanced.c[2]);
        }
        if (state.saturation) {
            splitYuv(Yuv8(), row, yuv.y, yuv.u, yuv.v);
            saturateRow(row, *state.saturation);
            for (int32_t i = 0; i < row.count; ++i) {
                yuv.u[i] = static_cast<uint8_t>(Yuv8::u(row.at(i)));
                yuv.v[i] = static_cast<uint8_t>(Yuv8::v(row.at(i)));
            }
        }
        for (int32_t i = 0; i < row.count; ++i) {
            band.to[1][line][(row.x + i) * cell.bytes] = state.chroma[yuv.u[i]];
            band.to[2][line][(row.x + i) * cell.bytes] = state.chroma[yuv.v[i]];
        }
    }
}

void fixYuv(const PixelLayout& layout, const AutoFixState& state, const Band& band) {
    const int32_t left = band.area.left, top = band.area.top, right = band.area.right, bottom = band.area.bottom;
    const auto correct = [&](int32_t y, const Buffers& buffers) { fixLuma(layout, state, band, y, buffers.plane[0]); };
    const auto use = [&](int32_t y, const Buffers& sharp) {
        std::copy_n(sharp.plane[0], right - left, band.to[0][y] + left);
    };
    if (state.sharpness)
        sharpenRows(state, band, 1, correct, use);
    else
        for (int32_t y = top; y < bottom; ++y) fixLuma(layout, state, band, y, band.to[0][y] + left);
    // fixChroma reads the luma of the source after that of the target has been written, so the two
    // must not share memory.
    const Cell cell = cellOf(layout, 2);
    for (int32_t line = cell.firstRow(top); line < cell.endRow(bottom); ++line) fixChroma(layout, state, band, line);
}

Result fix(Stage& stage, const Band& band) {
    const PixelLayout& layout = stage.layout;
    const auto& state = static_cast<const AutoFixState&>(*stage.state);
    if (!isRgb(layout))
        fixYuv(layout, state, band);
    else if (state.sharpness)
        fixSharpColors(layout, state, band);
    else
        return changeColorRows(layout, band, [&](PixelRow& row) { fixColors(state, row); });
    return kOk;
}

}  // namespace

std::span<const Effect> autoFixEffects() {
    // Static, because the span that is returned points into it.
    static constexpr Effect kEffects[] = {
        {.id = kEffectAutoFix,
         .recordSize = sizeof(MIPAutoFixResult),
         .changes = [](const PixelLayout& layout) { return isRgb(layout) || isYuv420(layout); },
         .setUp = setUpAutoFix,
         .window = windowOf,
         .slow = fix,
         .dependsOnBands = true},
    };
    return kEffects;
}

}  // namespace effects
