/*
 * Blurs a picture outside a sharp band or disc and strengthens its colours. Set-up checks the
 * parameters, then prepares the zones, a colour curve and one pair of means, even or weighted. For
 * each row of a band the means give blurred samples, the zones tell how much of them to mix in,
 * and the curve bends the mixed colours, of which only the chroma is kept. RGB pictures take one
 * pass; others draw luma first, because the chroma pass reads the luma just written. The means sit
 * in the state and change while drawing.
 */
#include <cmath>

#include "imagelib/effects/neighbour/box_sums.h"
#include "imagelib/effects/neighbour/neighbour.h"
#include "imagelib/effects/neighbour/sample_rows.h"
#include "imagelib/effects/neighbour/weighted_means.h"
#include "imagelib/effects/pixel_rows.h"
#include "imagelib/pixels/wide_registers.h"

// Looks like a photo of a small model: sharp in a band or disc, blurred around, in strong colours.
namespace effects {

namespace {

enum Shape : int32_t { kBand, kDisc };
enum Method : int32_t { kEven, kWeighted };

// --- Where the picture is sharp

// The distance of pixels from one side of the band. It grows towards the centre.
struct Side {
    int32_t x, y;  // 1024ths
    int64_t offset;

    Side() = default;
    // Lengths and directions are single precision, and the length is cut to whole pixels.
    Side(const MIPMiniatureParam& param, int32_t angle) {
        // A size of 0 would put the point on the centre and leave no direction, so a band is at
        // least as wide as for size 1.
        const int32_t size = std::max(param.size, 1);
        const double turn = angle * 6.283185307179586 / 360.0;
        const auto centerX = static_cast<float>(param.x), centerY = static_cast<float>(param.y);
        const auto pointX = static_cast<float>(size * std::cos(turn) + param.x),
                   pointY = static_cast<float>(size * std::sin(turn) + param.y);
        const float towardsX = centerX - pointX, towardsY = centerY - pointY;
        const double square = towardsX * towardsX + towardsY * towardsY;
        const float length = std::max(static_cast<float>(std::trunc(std::sqrt(square))), 1.0f);
        const float directionX = towardsX / length, directionY = towardsY / length;
        x = static_cast<int32_t>(directionX * 1024);
        y = static_cast<int32_t>(directionY * 1024);
        offset = static_cast<int64_t>(-(pointX * directionX + pointY * directionY) * 1024);
    }
    // Projects the pixel onto the direction to the centre. The result is 0 on the side itself and
    // negative beyond it, and the shift rounds down, so the smallest step outside already counts
    // as -1.
    int64_t at(int32_t column, int32_t row) const { return (int64_t{x} * column + int64_t{y} * row + offset) >> 10; }
};

int64_t squareOf(int64_t distance) {
    // The cap keeps the sum of two squares, as squareAt makes it, within 64 bits: each stays below
    // 2 to the power of 62.
    distance = std::min<int64_t>(std::abs(distance), INT32_MAX);
    return distance * distance;
}

class Zones {
public:
    void create(const MIPMiniatureParam& param) {
        m_isDisc = param.shape == kDisc;
        m_transition = param.transition;
        m_centerX = param.x;
        m_centerY = param.y;
        m_inner = squareOf(param.size);
        m_outer = squareOf(int64_t{param.size} + param.transition);
        // The + 1 avoids a division by zero when the transition is 0 and keeps both ramps below
        // kAll. A band with transition 3 gets 0x8000 / 4 = 8192, so the first two rows outside
        // take 8192 and 16384, and the third takes kAll.
        m_step = m_isDisc ? 0xC00000 / (m_outer - m_inner + 1) : 0x8000 / (m_transition + 1);
        const int32_t angle = param.angle % 360 + (param.angle % 360 < 0 ? 360 : 0);
        m_sides[0] = Side(param, angle - 90);
        m_sides[1] = Side(param, angle + 90);
    }

    // How much of the blurred pixel to take, from 0 to `kAll`.
    static constexpr int32_t kShift = 15, kAll = 1 << kShift;
    int32_t blurAt(int32_t x, int32_t y) const {
        if (m_isDisc) {
            const int64_t square = squareAt(x, y);
            // The outer limit comes first: with a transition of 0 both limits are equal, and a
            // pixel right on the edge is then blurred in full.
            if (square >= m_outer) return kAll;
            if (square <= m_inner) return 0;
            // The ramp starts at a quarter, 256 of 1024, not at 0. With size 10 and transition 10
            // the limits are 100 and 400 and m_step is 41803, so a squared distance of 250 gives
            // 638 of 1024, which the last shift turns into 20416 of 32768.
            return static_cast<int32_t>((0x400000 + (square - m_inner) * m_step) >> 14) << (kShift - 10);
        }
        const int64_t distances[] = {m_sides[0].at(x, y), m_sides[1].at(x, y)};
        if (distances[0] <= -m_transition || distances[1] <= -m_transition) return kAll;
        for (const int64_t distance : distances)
            if (distance < 0) return static_cast<int32_t>(-distance * m_step);
        return 0;
    }
    bool isSharp(int32_t x, int32_t y) const {
        // Counts the edge itself as sharp whatever the transition, which blurAt does not do when
        // the transition is 0.
        return m_isDisc ? squareAt(x, y) <= m_inner : m_sides[0].at(x, y) >= 0 && m_sides[1].at(x, y) >= 0;
    }

private:
    int64_t squareAt(int32_t x, int32_t y) const {
        return squareOf(int64_t{x} - m_centerX) + squareOf(int64_t{y} - m_centerY);
    }

    bool m_isDisc = false;
    int64_t m_transition = 0, m_step = 0, m_centerX = 0, m_centerY = 0, m_inner = 0, m_outer = 0;
    Side m_sides[2];
};

constexpr int32_t mixed(int32_t sharp, int32_t blurred, int32_t blur) {
    // The shift rounds the change down: sharp 200, blurred 101 and a blur of 16384 give -49.5, cut
    // to -50, so 150. With kAll the result is exactly the blurred value.
    return (sharp + ((-blur * (sharp - blurred)) >> Zones::kShift)) & 255;
}

// --- Colours

// Steeper around the middle, by a line and by a curve. Values beyond a byte matter, but not how far.
using ColorCurve = std::array<int32_t, 256>;
ColorCurve colorCurve(const MIPMiniatureParam& param) {
    constexpr int64_t kMost = 1 << 20;
    // The slope comes on top of the value itself, in 1024ths. Contrast 50 gives 1048576 / 513 -
    // 1024 = 1020, about twice as steep: 200 becomes 200 + 71 = 271. The divisor is 1 at contrast
    // 100 and -9 at 101, so it does not hit 0.
    const int64_t contrast =
        param.contrast == 100 ? 86357 : 0x100000 / (1025 - int64_t{param.contrast} * 1024 / 100) - 1024;
    const auto bend = static_cast<int64_t>(static_cast<double>(int64_t{param.vigor} * (1 << 20)) * 0.01 / 100);
    ColorCurve curve;
    for (int64_t i = 0; i < 256; ++i) {
        // Leaves 0, 128 and 255 where they are; a positive vigor lowers what lies between the
        // first two and raises the rest. With vigor 100, bend is 10485, 64 becomes 23 and 192
        // becomes 232.
        const int64_t bent = i + ((bend * (i <= 128 ? i * (i - 128) : (i - 128) * (255 - i))) >> 20);
        curve[static_cast<size_t>(i)] =
            static_cast<int32_t>(std::clamp(bent + ((contrast * (bent - 128)) >> 10), -kMost, kMost));
    }
    return curve;
}

Pixel curved(const ColorCurve& curve, const Pixel& rgb) {
    return {{curve[static_cast<size_t>(rgb.c[0])], curve[static_cast<size_t>(rgb.c[1])],
             curve[static_cast<size_t>(rgb.c[2])]}};
}

ZEL_WIDE void mixRow(PixelRow& row, const PixelRow& blurred, const int32_t* blur) {
    for (int k = 0; k < 3; ++k)
        for (int32_t i = 0; i < row.count; ++i)
            row.c[k][i] = static_cast<uint8_t>(mixed(row.c[k][i], blurred.c[k][i], blur[i]));
}

// The brightness stays.
ZEL_WIDE void takeColors(PixelRow& row, const int32_t (&strong)[3][PixelRow::kMost]) {
    for (int32_t i = 0; i < row.count; ++i) {
        const Pixel color = {{strong[0][i], strong[1][i], strong[2][i]}};
        // The chroma comes from the strengthened colour and the luma from the mixed one still in
        // row, so row must not be replaced by strong beforehand.
        const Pixel rgb = toRgb(Yuv10::luma(row.at(i)), Yuv10::terms(Yuv10::u(color), Yuv10::v(color)));
        for (int k = 0; k < 3; ++k) row.c[k][i] = static_cast<uint8_t>(rgb.c[k]);
    }
}

// --- Both ways to blur, for the colours or luma of a picture, and for its chroma

class EvenMeans {
public:
    void create(const Size& image, int32_t reach, int32_t channels) {
        m_channels = channels;
        const auto side = static_cast<float>(2 * reach + 1);
        // One over the number of samples in the box, in 33554432nds and rounded. Reach 1 gives
        // 33554432 / 9 = 3728270, which is slightly low, so an even 255 comes out as 254.
        m_factor = static_cast<uint64_t>(double{33554432.0f / (side * side)} + 0.5);
        m_sums.create(image, reach, channels);
    }
    void restart() { m_sums.restart(); }
    Result begin(const Rect& area) {
        m_count = static_cast<size_t>(area.right - area.left) * static_cast<size_t>(m_channels);
        ZEL_TRY(m_sums.begin(area));
        return m_means.reserve(m_count) ? kOk : kNoMemory;
    }
    int32_t firstColumn() const { return m_sums.firstColumn(); }
    int32_t endColumn() const { return m_sums.endColumn(); }
    // The next call overwrites the returned row, so callers must use it up first. The zones are
    // ignored here; they are passed because both kinds of means are called the same way.
    template <class Samples>
    const uint8_t* row(int32_t y, const Samples& samples, const Zones&) {
        divide(m_sums.row(y, samples), m_count, m_factor, m_means.data());
        return m_means.data();
    }

private:
    ZEL_WIDE static void divide(const uint32_t* __restrict sums, size_t count, uint64_t factor,
                                uint8_t* __restrict means) {
        for (size_t i = 0; i < count; ++i) {
            // A factor that was rounded up can push white past a byte: at reach 1364 it is 5
            // instead of 4.5055, and 255 would become 282.
            const auto mean = static_cast<uint32_t>((sums[i] * factor) >> 25);
            means[i] = static_cast<uint8_t>(mean > 255 ? 255 : mean);
        }
    }

    BoxSums m_sums;
    Block m_means;
    int32_t m_channels = 1;
    size_t m_count = 0;
    uint64_t m_factor = 0;
};

struct MiniatureState : EffectState {
    MIPMiniatureParam record;
    Zones zones;
    ColorCurve curve;
    EvenMeans evenColors, evenChroma;
    WeightedMeans weightedColors, weightedChroma;

    // Restarts both pairs although set-up created only the one for the method, so restart has to
    // work on means without a create.
    void beginPicture() override {
        evenColors.restart();
        evenChroma.restart();
        weightedColors.restart();
        weightedChroma.restart();
    }
};

Result setUpMiniature(Stage& stage, void* record) {
    constexpr int32_t kMostEven = 1450;
    MiniatureState* state;
    ZEL_TRY(makeState(stage, record, &state));
    const MIPMiniatureParam& param = state->record;
    const int32_t most = param.method == kEven ? kMostEven : WeightedMeans::kMostReach;
    // The steps below rely on these limits: a transition of -1, for instance, would make Zones
    // divide by 0 for a band.
    if ((param.shape != kBand && param.shape != kDisc) || (param.method != kEven && param.method != kWeighted) ||
        param.size < 0 || param.transition < 0 || param.radius < 0 || param.radius > most)
        return kBadArgument;
    if (param.contrast < 0) return kUnsupported;  // callers know it so
    state->zones.create(param);
    state->curve = colorCurve(param);
    // Must be 3 for drawColors and 1 for drawLuma, which step through the means by these widths.
    const int32_t channels = stage.layout.sampleBytes[0];
    if (param.method == kEven) {
        state->evenColors.create(stage.image, param.radius, channels);
        state->evenChroma.create(stage.image, param.radius, 2);
    } else {
        state->weightedColors.create(stage.image, param.radius, channels, 1);
        state->weightedChroma.create(stage.image, param.radius, 2, 2);
    }
    return kOk;
}

Window miniatureWindow(const Stage& stage) {
    return Window::around(2 * static_cast<const MiniatureState&>(*stage.state).record.radius + 1);
}

// --- Pixels

template <class Means>
Result drawColors(const Stage& stage, const Band& band, const MiniatureState& state, Means& means) {
    const Rect& area = band.area;
    ColorRows rows(stage.layout, band.from[0]);
    ZEL_TRY(means.begin(area));
    ZEL_TRY(rows.begin(means.firstColumn(), means.endColumn()));
    PixelRow row, blurred;
    int32_t blur[PixelRow::kMost], strong[3][PixelRow::kMost];
    for (int32_t y = area.top; y < area.bottom; ++y) {
        const uint8_t* const mean = means.row(y, rows, state.zones);
        for (int32_t x = area.left; x < area.right; x += row.count) {
            row.count = blurred.count = std::min(area.right - x, PixelRow::kMost);
            const size_t at = 3 * static_cast<size_t>(x);
            splitPixels(stage.layout, row, band.from[0][y] + at);
            splitPixels(stage.layout, blurred, mean + 3 * static_cast<size_t>(x - area.left));
            for (int32_t i = 0; i < row.count; ++i) blur[i] = state.zones.blurAt(x + i, y);
            mixRow(row, blurred, blur);
            for (int k = 0; k < 3; ++k)
                for (int32_t i = 0; i < row.count; ++i) strong[k][i] = state.curve[row.c[k][i]];
            takeColors(row, strong);
            joinPixels(stage.layout, row, band.to[0][y] + at);
        }
    }
    return kOk;
}

template <class Means>
Result drawLuma(const Stage& stage, const Band& band, const MiniatureState& state, Means& means) {
    const Rect& area = band.area;
    ColorRows rows(stage.layout, band.from[0]);
    ZEL_TRY(means.begin(area));
    ZEL_TRY(rows.begin(means.firstColumn(), means.endColumn()));
    for (int32_t y = area.top; y < area.bottom; ++y) {
        const uint8_t* const blurred = means.row(y, rows, state.zones);
        for (int32_t x = area.left; x < area.right; ++x)
            band.to[0][y][x] =
                static_cast<uint8_t>(mixed(band.from[0][y][x], blurred[x - area.left], state.zones.blurAt(x, y)));
    }
    return kOk;
}

// Pixels that share their chroma get that of the first one in the caller's area.
template <class Means>
Result drawChroma(const Stage& stage, const Band& band, const MiniatureState& state, Means& means) {
    const Rect& area = band.area;
    const Cell cell = cellOf(stage.layout, 2);
    ChromaRows rows(stage.layout, band.from[1], band.from[2]);
    ZEL_TRY(means.begin(area));
    ZEL_TRY(rows.begin(means.firstColumn(), means.endColumn()));
    for (int32_t y = area.top; y < area.bottom; ++y) {
        // Asked for on every row, also those skipped below, so that the means get the rows in
        // order and without gaps.
        const uint8_t* const blurred = means.row(y, rows, state.zones);
        const int32_t line = cell.firstRow(y);
        if (y != std::max(line * cell.down, band.call.top)) continue;
        for (int32_t column = cell.firstColumn(area.left); column < cell.endColumn(area.right); ++column) {
            const int32_t x = std::max(column * cell.across, area.left), blur = state.zones.blurAt(x, y);
            const size_t at = static_cast<size_t>(column) * static_cast<size_t>(cell.bytes);
            const uint8_t* const pair = blurred + 2 * static_cast<size_t>(x - area.left);
            const int32_t u = mixed(band.from[1][line][at], pair[0], blur),
                          v = mixed(band.from[2][line][at], pair[1], blur);
            const Pixel strong = curved(state.curve, toRgb(band.to[0][y][x], Yuv10::terms(u, v)));
            band.to[1][line][at] = static_cast<uint8_t>(Yuv10::u(strong));
            band.to[2][line][at] = static_cast<uint8_t>(Yuv10::v(strong));
        }
    }
    return kOk;
}

template <class Means>
Result draw(const Stage& stage, const Band& band, const MiniatureState& state, Means& colors, Means& chroma) {
    if (isRgb(stage.layout)) return drawColors(stage, band, state, colors);
    ZEL_TRY(drawLuma(stage, band, state, colors));
    return drawChroma(stage, band, state, chroma);
}

Result miniature(Stage& stage, const Band& band) {
    // Not const, because begin and row change the means: two bands drawn at the same time would
    // need a state each.
    auto& state = static_cast<MiniatureState&>(*stage.state);
    return state.record.method == kEven ? draw(stage, band, state, state.evenColors, state.evenChroma)
                                        : draw(stage, band, state, state.weightedColors, state.weightedChroma);
}

}  // namespace

std::span<const Effect> miniatureEffects() {
    static constexpr Effect kEffects[] = {
        {.id = kEffectMiniature,
         .recordSize = sizeof(MIPMiniatureParam),
         .changes = isPhotoLayout,
         .setUp = setUpMiniature,
         .window = miniatureWindow,
         .slow = miniature},
    };
    return kEffects;
}

}  // namespace effects
