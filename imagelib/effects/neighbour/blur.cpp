#include "imagelib/effects/neighbour/neighbour.h"
#include "imagelib/effects/neighbour/sample_rows.h"
#include "imagelib/effects/neighbour/states.h"

namespace effects {

namespace {

// --- The mean of the square around each pixel

Result setUpBlur(Stage& stage, void* record) {
    constexpr int32_t kMost = 32767;
    BlurState* state;
    ZEL_TRY(makeState(stage, record, &state));
    state->radius = std::clamp(copyOf<MIPBlurParam>(record).radius, 1, kMost);
    state->colors.create(stage.image, state->radius, ColorRows::channelsOf(stage.layout));
    state->chroma.create(stage.image, state->radius, 2);
    return kOk;
}

Window blurWindow(const Stage& stage) {
    return Window::around(2 * static_cast<const BlurState&>(*stage.state).radius + 1);
}

// Each pixel of the square counts with its chroma. Pixels that share theirs get what the last one makes of it.
Result blurChroma(const Stage& stage, const Band& band, BoxMeans& means) {
    const Rect& area = band.area;
    const Cell cell = cellOf(stage.layout, 2);
    ChromaRows rows(stage.layout, band.from[1], band.from[2]);
    ZEL_TRY(means.begin(area));
    ZEL_TRY(rows.begin(means.firstColumn(), means.endColumn()));
    for (int32_t y = area.top; y < area.bottom; ++y) {
        const uint8_t* const pairs = means.row(y, rows);
        const int32_t line = cell.firstRow(y);
        if (y != cell.lastY(line, area.bottom)) continue;
        for (int32_t column = cell.firstColumn(area.left); column < cell.endColumn(area.right); ++column) {
            const size_t from = 2 * static_cast<size_t>(cell.lastX(column, area.right) - area.left);
            const size_t to = static_cast<size_t>(column) * static_cast<size_t>(cell.bytes);
            band.to[1][line][to] = pairs[from];
            band.to[2][line][to] = pairs[from + 1];
        }
    }
    return kOk;
}

Result blur(Stage& stage, const Band& band) {
    auto& state = static_cast<BlurState&>(*stage.state);
    const Rect& area = band.area;
    ColorRows rows(stage.layout, band.from[0]);
    ZEL_TRY(state.colors.begin(area));
    ZEL_TRY(rows.begin(state.colors.firstColumn(), state.colors.endColumn()));
    for (int32_t y = area.top; y < area.bottom; ++y)
        writeColors(stage.layout, band.to[0][y], band.from[0][y], state.colors.row(y, rows), area.left, area.right);
    return stage.layout.planeCount == 3 ? blurChroma(stage, band, state.chroma) : kOk;
}

// --- Focus: one place stays sharp, and everything around it is blurred sideways

constexpr int32_t kFocusReach = FocusZone::kMostReach;

Result setUpFocus(Stage& stage, void* record) {
    FocusState* state;
    ZEL_TRY(makeState(stage, record, &state));
    MIPFocusParam& param = state->record;
    param.radius = std::max(param.radius, 1);
    param.x = std::clamp(param.x, 0, stage.image.width);
    param.y = std::clamp(param.y, 0, stage.image.height);
    const auto beyond = [&](int64_t percent) {
        const int64_t distance = param.radius - percent * param.radius / 100;
        return distance * distance;
    };
    const FocusZone zones[] = {{beyond(7), kFocusReach, 7281}, {beyond(21), 3, 9362}, {beyond(32), 2, 13107}};
    std::ranges::copy(zones, state->zones);
    if (!isRgb(stage.layout)) stage.chroma = PlaneRule::Copied;
    return kOk;
}

Result focus(Stage& stage, const Band& band) {
    const auto& state = static_cast<const FocusState&>(*stage.state);
    const MIPFocusParam& param = state.record;
    const Rect& area = band.area;
    const auto channels = static_cast<size_t>(ColorRows::channelsOf(stage.layout));
    const int32_t first = std::max(area.left - kFocusReach, 0),
                  end = static_cast<int32_t>(std::min<int64_t>(int64_t{area.right} + kFocusReach, stage.image.width));
    const size_t width = static_cast<size_t>(area.right - area.left);
    ColorRows rows(stage.layout, band.from[0]);
    ZEL_TRY(rows.begin(first, end));
    Block memory;
    const size_t totalSize = (width + 2 * kFocusReach + 1) * channels;
    if (!memory.reserve(totalSize * sizeof(uint32_t) + width * channels)) return kNoMemory;
    // Of the row up to each pixel. The difference of two is the sum between them.
    uint32_t* const totals = reinterpret_cast<uint32_t*>(memory.data());
    uint8_t* const colors = memory.data() + totalSize * sizeof(uint32_t);

    for (int32_t y = area.top; y < area.bottom; ++y) {
        const uint8_t* const row = rows(y);
        for (size_t i = 0; i < width + 2 * kFocusReach; ++i) {
            const int64_t x = std::clamp<int64_t>(area.left + static_cast<int64_t>(i) - kFocusReach, first, end - 1);
            for (size_t k = 0; k < channels; ++k)
                totals[(i + 1) * channels + k] =
                    totals[i * channels + k] + row[static_cast<size_t>(x - first) * channels + k];
        }
        const int64_t dy = int64_t{y} - param.y;
        for (size_t i = 0; i < width; ++i) {
            const int64_t x = area.left + static_cast<int64_t>(i), dx = x - param.x;
            const FocusZone* zone = std::begin(state.zones);
            while (zone != std::end(state.zones) && zone->square >= dx * dx + dy * dy) ++zone;
            for (size_t k = 0; k < channels; ++k) {
                uint8_t& color = colors[i * channels + k];
                if (zone == std::end(state.zones)) {
                    color = row[static_cast<size_t>(x - first) * channels + k];
                    continue;
                }
                const auto reach = static_cast<size_t>(zone->reach);
                const uint32_t sum = totals[(i + kFocusReach + reach + 1) * channels + k] -
                                     totals[(i + kFocusReach - reach) * channels + k];
                color = static_cast<uint8_t>((sum * zone->factor) >> 16);
            }
        }
        writeColors(stage.layout, band.to[0][y], band.from[0][y], colors, area.left, area.right);
    }
    return kOk;
}

}  // namespace

std::span<const Effect> blurEffects() {
    static constexpr Effect kEffects[] = {
        {.id = kEffectBlur,
         .recordSize = sizeof(MIPBlurParam),
         .setUp = setUpBlur,
         .window = blurWindow,
         .slow = blur,
         .forRgb = true,
         .forYuv = true,
         .forGray = true},
        {.id = kEffectFocus,
         .recordSize = sizeof(MIPFocusParam),
         .setUp = setUpFocus,
         .window =
             [](const Stage&) {
                 return Window{0, 0, kFocusReach, kFocusReach};
             },
         .slow = focus,
         .forRgb = true,
         .forYuv = true,
         .forGray = true},
    };
    return kEffects;
}

}  // namespace effects
