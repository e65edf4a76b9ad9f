/*
 * Turns a photo about its middle and enlarges it so that no corner of the frame stays empty.
 * setUp() turns the angle into one term for each column and one for each row, and locate() adds
 * two of them to find where a pixel comes from. The nearest pixel is then copied through
 * resample(), or four are mixed by mixPixels() or mixSamples(). windowOf() uses the same terms to
 * work out how much of the photo around an area is needed, so places and window can't drift apart.
 */
#include <cmath>

#include "imagelib/effects/geometry/geometry.h"
#include "imagelib/effects/geometry/resample.h"
#include "imagelib/effects/geometry/states.h"

namespace effects {

namespace {

using Term = StraightenState::Term;

struct Turn {
    double cosine, sine;
    double zoom;  // at which the turned picture still covers the whole frame

    Turn(const Size& image, int32_t degrees) {
        const double angle = degrees * 3.1415926 / 180;
        cosine = std::cos(angle);
        sine = std::sin(angle);
        const auto [shorter, longer] = std::minmax(image.width, image.height);
        // Without a turn this is 1. At 90 degrees, 800 by 600 needs 800 / 600, about 1.33, because
        // the turned picture is just 600 wide and has to cover 800.
        zoom = std::abs(cosine) + static_cast<double>(longer) / shorter * std::abs(sine);
    }
};

Result setUp(Stage& stage, void* record) {
    StraightenState* state;
    ZEL_TRY(makeState(stage, record, &state));
    const auto [width, height] = stage.image;
    state->columns.reset(new (std::nothrow) Term[static_cast<size_t>(width)]);
    state->rows.reset(new (std::nothrow) Term[static_cast<size_t>(height)]);
    if (!state->columns || !state->rows) return kNoMemory;

    int32_t& degrees = state->record.angle;
    // Angles out of range are cut, not refused. The reference changes the state's own record, so
    // windowOf() sees the cut angle too.
    degrees = std::clamp(degrees, -360, 360);
    const Turn turn(stage.image, degrees);
    // Dividing by the zoom makes steps in the source shorter, which enlarges the picture. The
    // result is in 65536ths of a pixel.
    const auto termOf = [&](int32_t distance, double part) {
        return static_cast<int64_t>(distance * part * 65536 / turn.zoom);
    };
    // Turning the sign of the column terms mirrors the photo left to right. At 180 degrees the
    // cosine is -1, so the two signs cancel for columns: they stay in place and just the rows are
    // upside down.
    const int32_t side = std::abs(degrees) <= 90 ? 1 : -1;
    for (int32_t x = 0; x < width; ++x) {
        const int32_t distance = x - width / 2;
        state->columns[static_cast<size_t>(x)] = {side * termOf(distance, turn.cosine),
                                                  -side * termOf(distance, turn.sine)};
    }
    for (int32_t y = 0; y < height; ++y) {
        const int32_t distance = y - height / 2;
        // The middle of the picture is added here alone, as each place takes exactly one row term
        // and one column term.
        state->rows[static_cast<size_t>(y)] = {int64_t{width / 2} * 65536 + termOf(distance, turn.sine),
                                               int64_t{height / 2} * 65536 + termOf(distance, turn.cosine)};
    }
    return kOk;
}

const StraightenState& stateOf(const Stage& stage) { return static_cast<const StraightenState&>(*stage.state); }

// Places among four pixels, and how far each lies from the first towards the others, in 65536ths.
struct Between {
    int32_t x[Origins::kMost], y[Origins::kMost];
};
void locate(const StraightenState& state, Origins& origins, Between& between) {
    const Term* const columns = state.columns.get() + origins.x;
    const Term row = state.rows[static_cast<size_t>(origins.y)];
    for (int32_t i = 0; i < origins.count; ++i) {
        const int64_t x = columns[i].x + row.x, y = columns[i].y + row.y;
        // The shift rounds down for negative places too, and the mask then gives a part that is
        // never negative. A place of -16384, a quarter pixel before the edge, becomes pixel -1 and
        // part 49152, which is three quarters of the way to pixel 0.
        origins.fromX[i] = static_cast<int32_t>(x >> 16);
        origins.fromY[i] = static_cast<int32_t>(y >> 16);
        between.x[i] = static_cast<int32_t>(x & 0xFFFF);
        between.y[i] = static_cast<int32_t>(y & 0xFFFF);
    }
}

// For byte samples the product is at most 255 times 65535, which fits in 32 bits. The result lies
// between a and b, so it fits in a byte again.
int32_t mixed(int32_t a, int32_t b, int32_t part) { return a + (((b - a) * part) >> 16); }

template <size_t Bytes>
void mixPixels(const Band& band, const Origins& origins, const Between& between, int32_t width) {
    const Rows from = band.from[0];
    uint8_t* to = band.to[0][origins.y] + static_cast<size_t>(origins.x) * Bytes;
    for (int32_t i = 0; i < origins.count; ++i, to += Bytes) {
        const uint8_t *const upper = from[origins.fromY[i]], *const lower = from[origins.fromY[i] + 1];
        // Each neighbour is limited by itself. At place -1 both become column 0, so the edge pixel
        // is mixed with itself and keeps its colour.
        const auto left = static_cast<size_t>(std::clamp(origins.fromX[i], 0, width - 1)) * Bytes,
                   right = static_cast<size_t>(std::clamp(origins.fromX[i] + 1, 0, width - 1)) * Bytes;
        uint8_t pixel[Bytes];
        for (size_t k = 0; k < Bytes; ++k)
            pixel[k] =
                static_cast<uint8_t>(mixed(mixed(upper[left + k], lower[left + k], between.y[i]),
                                           mixed(upper[right + k], lower[right + k], between.y[i]), between.x[i]));
        std::memcpy(to, pixel, Bytes);
    }
}

// Chroma is mixed too, but for that of NV21.
Result mixSamples(const Stage& stage, const Band& band) {
    const StraightenState& state = stateOf(stage);
    // Each pixel is located as a run of one, so this path gets the same places and parts as the
    // fast one.
    return changePixels(stage.layout, band, [&](const auto& pixels, Pixel& pixel, int32_t x, int32_t y) {
        Origins place;
        Between between;
        place.count = 1;
        place.x = x;
        place.y = y;
        locate(state, place, between);
        const auto read = [&](int32_t right, int32_t down) {
            return pixels.read(band.from, std::clamp(place.fromX[0] + right, 0, stage.image.width - 1),
                               std::clamp(place.fromY[0] + down, 0, stage.image.height - 1));
        };
        // The second argument goes down, so the order is upper left, lower left, upper right,
        // lower right. The mix below relies on it: first down each side, then across.
        const Pixel corner[4] = {read(0, 0), read(0, 1), read(1, 0), read(1, 1)};
        for (int k = 0; k < 3; ++k)
            pixel.c[k] = mixed(mixed(corner[0].c[k], corner[1].c[k], between.y[0]),
                               mixed(corner[2].c[k], corner[3].c[k], between.y[0]), between.x[0]);
    });
}

Result straighten(Stage& stage, const Band& band) {
    const StraightenState& state = stateOf(stage);
    if (state.record.smooth) return mixSamples(stage, band);
    return resample(stage, band, [&](Origins& origins) {
        // Needed by locate() but not used, as the nearest mode takes the whole pixel that the
        // place was rounded down to.
        Between between;
        locate(state, origins, between);
    });
}

bool hasPlainBytes(const PixelLayout& layout) { return hasByteSamples(layout) && !isPlanar(layout); }

Result mixFast(Stage& stage, const Band& band) {
    const StraightenState& state = stateOf(stage);
    // This kernel can only mix. The nearest mode is handled in straighten().
    if (!state.record.smooth) return kUnsupported;
    const PixelLayout& layout = stage.layout;
    const int32_t bytes = cellOf(layout, 0).bytes;
    const auto mix = bytes == 1 ? mixPixels<1> : bytes == 3 ? mixPixels<3> : mixPixels<4>;
    forEachRun(layout, band.area, [&](Origins& origins) {
        Between between;
        locate(state, origins, between);
        mix(band, origins, between, stage.image.width);
        if (!isSemiPlanar(layout)) return;
        // The limit must come after mix(). It would turn place -1 into 0 but leave the part at,
        // say, three quarters, and the edge would be mixed with column 1. Chroma is copied from
        // single samples, so it needs places inside the picture.
        origins.limit(stage.image);
        moveChroma(layout, band, origins, Decides::Last);
    });
    return kOk;
}

Window windowOf(const Stage& stage) {
    const StraightenState& state = stateOf(stage);
    const auto [width, height] = stage.image;
    // Hosts know this margin. At some angles others ask for more.
    const int32_t degrees = state.record.angle % 360;
    // Brings the angle to between -180 and 180: 270 becomes -90, and -270 becomes 90.
    const Turn turn(stage.image, degrees > 180 ? degrees - 360 : degrees < -180 ? degrees + 360 : degrees);
    const double across = width / 2, down = height / 2;
    const auto turned = [&](double sine) { return std::floor((across * sine - down * turn.cosine) / turn.zoom + 0.5); };
    // This is the least margin, and the measuring below can only raise it.
    int32_t longest = toI32(std::max(across, down) + 1 + std::max(turned(turn.sine), turned(-turn.sine)));

    // The longest ways lead to the borders, and begin at the first or the last of the mixed pixels.
    const Rect whole = {0, 0, width, height};
    // When mixing, the second round measures the neighbour one further right and down. Without
    // smoothing both rounds are the same.
    for (const int32_t next : {0, state.record.smooth ? 1 : 0}) {
        const auto find = [&](Origins& origins) {
            Between between;
            locate(state, origins, between);
            for (int32_t i = 0; i < origins.count; ++i) {
                origins.fromX[i] += next;
                origins.fromY[i] += next;
            }
        };
        // The first call follows the top row and the left column, the second the bottom row and
        // the right column. longestWay() limits the places to the picture, so ways beyond the edge
        // don't widen the window.
        longest = std::max({longest, longestWay(stage.image, whole, 0, 0, find),
                            longestWay(stage.image, whole, height - 1, width - 1, find)});
    }
    return Window::around(longest);
}

}  // namespace

std::span<const Effect> straightenEffects() {
    static constexpr FastKernel kFast[] = {{hasPlainBytes, mixFast}};
    static constexpr Effect kEffects[] = {{.id = kEffectStraighten,
                                           .recordSize = sizeof(MIPStraightenParam),
                                           .setUp = setUp,
                                           .window = windowOf,
                                           .fast = kFast,
                                           .slow = straighten,
                                           .forRgb = true,
                                           .forYuv = true,
                                           .forGray = true}};
    return kEffects;
}

}  // namespace effects
