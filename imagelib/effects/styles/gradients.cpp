#include "imagelib/effects/styles/style.h"
#include "imagelib/effects/styles/styles.h"

// Looks that lay a coloured gradient over the photo.
namespace effects {

namespace {

struct GradientColor {
    uint8_t c[3], alpha;
};
GradientColor colorOf(int64_t red, int64_t green, int64_t blue, int64_t alpha) {
    return {{static_cast<uint8_t>(red), static_cast<uint8_t>(green), static_cast<uint8_t>(blue)},
            static_cast<uint8_t>(alpha)};
}

struct Gradient {
    std::unique_ptr<GradientColor[]> colors;
    int64_t length = 0;

    Result create(int64_t entries) {
        if (entries > INT32_MAX / int64_t{sizeof(GradientColor)}) return kNoMemory;
        length = entries;
        colors.reset(new (std::nothrow) GradientColor[static_cast<size_t>(entries)]());
        return colors ? kOk : kNoMemory;
    }
};

// --- Pop: all channels move towards the luma, then towards the gradient, and towards the luma again.

struct PopState : EffectState {
    ChannelTables firstLuma, secondLuma, mixes;
    Table firstShare, secondShare, firstMix, lighten;
    Gradient gradient;  // from the bottom left corner on
};

Pixel firstLumaAt(int32_t i) {
    int32_t red = 0, green, blue = 119;
    if (i < 24) {
        const int32_t value = (344 * i << 10) >> 17;
        green = (456 * value) >> 10;
        blue = (120 * value) >> 8;
    } else if (i < 215) {
        red = ((i - 24) * 120) >> 8;
        green = i + 5;
        blue = ((i + 41) * 120) >> 8;
    } else {
        const int32_t value = (202 * (i - 95) * 32) >> 12;
        red = (120 * value) >> 8;
        green = ((114 << 10) + 568 * value) >> 10;
    }
    return {{red, (120 * green) >> 8, blue}};
}
Pixel secondLumaAt(int32_t i) {
    int32_t red = 47, green, blue = 0;
    if (i < 52) {
        const int32_t value = (154624 * i) >> 17;
        red = (3 * value) >> 4;
        green = (956 * value) >> 10;
    } else if (i < 247) {
        red = ((i + 9) * 3) >> 4;
        green = i + 5;
        blue = ((i - 52) * 3) >> 4;
    } else {
        const int32_t value = ((i - 217) * 32 * 819) >> 12;
        green = ((239 << 10) + 68 * value) >> 10;
        blue = (3 * value) >> 4;
    }
    return {{red, (3 * green) >> 4, blue}};
}
Pixel popMixAt(int32_t i) {
    constexpr double kWarm = 0.9490000009536743, kCold = 1.0537407398223877;
    constexpr double kBright = 0.9210525751113892, kDark = 1.085714340209961;
    const auto stretched = [](int32_t value) { return toByte((value * 281 - 6471) >> 8); };
    return {{stretched(gammas(i, kWarm, kBright)), stretched(gammas(i, kCold, kBright)),
             stretched(gammas(i, kCold, kDark))}};
}

Result setUpPop(Stage& stage, void*) {
    constexpr CubicPiece kMix[] = {
        {0, 43, 0, 559838, 0}, {85, -119, 11154, 1507931, 71}, {145, 31, -10323, 1557774, 171}};
    constexpr CubicPiece kLighten[] = {
        {0, 22, 0, 696087, 0}, {75, -35, 5151, 1082464, 59}, {151, 9, -2927, 1251527, 151}};
    PopState* state;
    ZEL_TRY(makeState(stage, nullptr, &state));
    state->firstLuma = tablesOf(firstLumaAt);
    state->secondLuma = tablesOf(secondLumaAt);
    state->mixes = tablesOf(popMixAt);
    state->firstShare = tableOf([](int32_t i) { return (136 * i) >> 8; });
    state->secondShare = tableOf([](int32_t i) { return (208 * i) >> 8; });
    state->firstMix = tableOf([&](int32_t i) { return onPieces(kMix, i); });
    state->lighten = tableOf([&](int32_t i) { return onPieces(kLighten, i); });

    ZEL_TRY(
        state->gradient.create((412 * int64_t{stage.image.height} + 937 * int64_t{stage.image.width} + 1024) >> 10));
    const int64_t length = state->gradient.length, step = 1048576 / length;
    for (int64_t i = 0; i < length; ++i) {
        const int64_t weight = 133 * static_cast<int16_t>((255 * step * (length - i)) >> 20);
        const auto channel = [&](int64_t slope, int64_t start) {
            return (weight * (((slope * step * i) >> 20) + start)) >> 16;
        };
        state->gradient.colors[static_cast<size_t>(i)] =
            colorOf(channel(-2, 213), channel(180, 43), channel(166, 43), ~(weight >> 8));
    }
    return kOk;
}

Result pop(Stage& stage, const Band& band) {
    const auto& state = static_cast<const PopState&>(*stage.state);
    const auto mix = [](const ChannelTables& lumas, const Table& share, const Pixel& rgb, int32_t luma, size_t k) {
        return static_cast<size_t>(lumas[k][static_cast<size_t>(luma)] + share[static_cast<size_t>(rgb.c[k])]);
    };
    return changeColorRows<Yuv8Floor>(stage.layout, band, [&](PixelRow& row) {
        // YUV pixels bring their luma along.
        const uint8_t* const lumas = isRgb(stage.layout) ? nullptr : band.from[0][row.y] + row.x;
        for (int32_t i = 0; i < row.count; ++i) {
            Pixel rgb = row.at(i);
            const int32_t luma = lumas ? lumas[i] : Yuv8Floor::luma(rgb);
            const int64_t place = 103 * (int64_t{stage.image.height} - row.y) + 234 * (int64_t{row.x} + i);
            const GradientColor& color = state.gradient.colors[static_cast<size_t>(place >> 8)];
            for (size_t k = 0; k < 3; ++k) {
                const int32_t value = state.firstMix[mix(state.firstLuma, state.firstShare, rgb, luma, k)];
                rgb.c[k] =
                    state.lighten[static_cast<size_t>(std::max(color.c[k] + ((color.alpha * value) >> 8), value))];
            }
            const int32_t lighter = Yuv8Floor::luma(rgb);
            for (size_t k = 0; k < 3; ++k)
                row.c[k][i] = state.mixes[k][mix(state.secondLuma, state.secondShare, rgb, lighter, k)];
        }
    });
}

// --- Sunset: the gradient runs down the photo, a little slanted, with a clear stretch in it.

struct SunsetState : EffectState {
    ChannelTables curves;
    Gradient gradient;
    int64_t start;  // where it begins, counted from the last place
};

Pixel sunsetCurvesAt(int32_t i) {
    constexpr CubicPiece kBright[] = {
        {0, -59, 0, 2275030, 0}, {66, 46, -11696, 1503083, 127}, {158, -3, 1138, 531755, 199}};
    constexpr CubicPiece kSteep[] = {
        {0, 0, 0, 1266858, 0}, {112, -25, -79, 1258008, 135}, {176, 21, -5051, 929680, 205}};
    constexpr double kWarm = 0.9129999876022339, kCold = 1.0952903032302856;
    constexpr double kLight = 0.9589040875434875, kDark = 1.0428571701049805;
    const int32_t value = onPieces(kSteep, onPieces(kBright, i));
    const double less = static_cast<float>(value < 129 ? value : 255 - value) * -0.003f;
    const int32_t middle = static_cast<int32_t>((value - 128) * (less + 1)) + 128;
    return {{gammas(toByte((264 * middle) >> 8), kWarm, kLight), gammas(middle, kCold, kDark),
             gammas((236 * middle) >> 8, kCold, kLight)}};
}

Result setUpSunset(Stage& stage, void*) {
    constexpr CubicPiece kEnds[] = {
        {0, 23, 0, 792934, 0}, {84, -43, 6009, 1297715, 77}, {216, 97, -11361, 591163, 244}};
    SunsetState* state;
    ZEL_TRY(makeState(stage, nullptr, &state));
    state->curves = tablesOf(sunsetCurvesAt);

    const int64_t width = stage.image.width, height = stage.image.height;
    const double diagonal = std::sqrt(static_cast<double>(width) * static_cast<double>(width) +
                                      static_cast<double>(height) * static_cast<double>(height));
    int64_t length = (2993 * width + 1023) >> 10;
    if (length > static_cast<int64_t>(diagonal + 0.99)) length = (1089 * height + 1023) >> 10;
    ZEL_TRY(state->gradient.create(length));
    const auto part = [&](double share) { return static_cast<int64_t>(share * static_cast<double>(length)); };
    const int64_t first = part(0.17), clear = part(0.36), last = part(0.66);
    // So many steps of a stretch. Short photos have no place for some stretches.
    const auto weightAt = [&](int64_t steps, int64_t stretch) {
        return int64_t{
            onPieces(kEnds, static_cast<int32_t>(std::min<int64_t>((1048576 / stretch * steps) >> 12, 255)))};
    };
    const auto fill = [&](int64_t at, int64_t weight, int32_t green, int32_t blue) {
        state->gradient.colors[static_cast<size_t>(at)] =
            colorOf((255 * weight) >> 8, (green * weight) >> 8, (blue * weight) >> 8, weight);
    };
    for (int64_t i = 0; i < first; ++i) fill(i, weightAt(first - i, first), 238, 241);
    for (int64_t i = clear; i < last; ++i) fill(i, weightAt(i - clear, last - clear), 206, 173);
    for (int64_t i = last; i < length; ++i) fill(i, weightAt(length - i, length - last), 206, 173);
    const int64_t places = (962 * height + 350 * width + 1023) >> 10;
    state->start = length - 1 + ((places - length) >> 1);
    return kOk;
}

Result sunset(Stage& stage, const Band& band) {
    const auto& state = static_cast<const SunsetState&>(*stage.state);
    return changeEachColor<Yuv8Floor>(stage.layout, band, [&](Pixel& rgb, int32_t x, int32_t y) {
        const int64_t place = (962 * int64_t{y} + 350 * int64_t{x}) >> 10;
        const GradientColor& color =
            state.gradient
                .colors[static_cast<size_t>(std::clamp<int64_t>(state.start - place, 0, state.gradient.length - 1))];
        for (size_t k = 0; k < 3; ++k) {
            const int32_t value = state.curves[k][static_cast<size_t>(rgb.c[k])];
            const int32_t rest = ((255 - color.alpha) * value) >> 8;
            rgb.c[k] = rest + ((color.alpha * ((value * (color.c[k] + 256 + rest)) >> 9)) >> 8);
        }
    });
}

}  // namespace

std::span<const Effect> gradientEffects() {
    static constexpr Effect kEffects[] = {
        {.id = kEffectPop, .changes = isCameraLayout, .setUp = setUpPop, .slow = pop},
        {.id = kEffectSunset, .changes = isCameraLayout, .setUp = setUpSunset, .slow = sunset},
    };
    return kEffects;
}

}  // namespace effects
