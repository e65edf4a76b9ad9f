#include "imagelib/effects/styles/style.h"
#include "imagelib/effects/styles/styles.h"
#include "imagelib/pixels/wide_registers.h"

namespace effects {

namespace {

struct FilmState : EffectState {
    ChannelTables curves;
    Vignette vignette;
};

template <class Curves>
Result develop(Stage& stage, void* record, const Curves& curves) {
    FilmState* state;
    ZEL_TRY(makeState(stage, record, &state));
    state->curves = tablesOf(curves);
    return state->vignette.create(stage.image, copyOf<MIPStyleParam>(record));
}

// --- The films' curves

Result setUpVintage(Stage& stage, void* record) {
    constexpr CubicPiece kRed[] = {{0, 35, 0, 508235, 0}, {80, -52, 8466, 1185538, 56}, {192, 49, -9316, 1090335, 213}};
    constexpr CubicPiece kGreen[] = {
        {0, 52, 0, 342774, 0}, {67, -57, 10580, 1051644, 37}, {181, 41, -9138, 1216005, 201}};
    return develop(stage, record, [&](int32_t i) {
        return Pixel{{onPieces(kRed, i), onPieces(kGreen, i), 19 + ((185 * i) >> 8)}};
    });
}

Result setUpGothic(Stage& stage, void* record) {
    constexpr CubicPiece kAll[] = {{0, 5, 0, 784593, 0}, {90, 1, 1420, 912443, 71}, {190, -9, 1871, 1241699, 173}};
    constexpr CubicPiece kGreen[] = {{0, -7, 0, 1468852, 0}, {155, 11, -3551, 918349, 190}};
    return develop(stage, record, [&](int32_t i) {
        const int32_t value = onPieces(kAll, i);
        return Pixel{{value, onPieces(kAll, onPieces(kGreen, i)), value}};
    });
}

Result setUpColdBlue(Stage& stage, void* record) {
    return develop(stage, record, [](int32_t i) {
        return Pixel{{gammas(i, 1.2442857f, 1.4285714626f), gammas(i, 0.8036739f, 1.4285714626f),
                      gammas(i, 0.8036739f, 0.6999999881f)}};
    });
}

Result setUpPurple(Stage& stage, void* record) {
    return develop(stage, record, [](int32_t i) {
        return Pixel{{gammas(i, 0.8353222013f, 1.2468827963f), gammas(i, 1.1971428394f, 1.2468827963f),
                      gammas(i, 0.8353222013f, 0.8019999862f)}};
    });
}

Result setUpNostalgic(Stage& stage, void* record) {
    return develop(stage, record, [](int32_t i) {
        const int32_t lifted = i + ((5100 - 20 * i) >> 8);
        const int32_t red = toByte((((((lifted * 4443) >> 12) * 4194) >> 12) * 5349) >> 12),
                      green = toByte((lifted * 5349) >> 12), blue = toByte((lifted * 4194) >> 12);
        const auto mixed = [&](int32_t value) { return (171 * std::max(value, lifted) + 84 * lifted) >> 8; };
        return Pixel{{mixed(gammas(red, 0.919, 0.7)), mixed(gammas(green, 1 / 0.919, 0.7)),
                      mixed(gammas(blue, 1 / 0.919, 1 / 0.7))}};
    });
}

// A spline through black, one point in the shadows and white. Its factors are cut to whole 2^20ths, so strong ones end
// a little below white.
Result setUpCurveBrightness(Stage& stage, void* record) {
    constexpr float kOne = 1 << 20;
    const int32_t amount = std::clamp(copyOf<MIPCurveBrightnessParam>(record).brightness, -30, 30);
    const int32_t x = 71 - amount, y = 71 + amount;
    const float before = static_cast<float>(y) / static_cast<float>(x),
                after = static_cast<float>(255 - y) / static_cast<float>(255 - x);
    const float bend = (after - before) / 255 * 6 * 0.5f;
    const double scaled = bend * kOne;
    const auto whole = [](double value) { return static_cast<int64_t>(value); };
    const int64_t slope = whole((before - bend / 6.0 * x) * kOne), cube = whole(scaled / (x * 6));
    const int64_t start = int64_t{y} << 20, nextSlope = whole((after - bend / 3.0 * (255 - x)) * kOne),
                  nextCube = whole(-scaled / ((255 - x) * 6)), nextSquare = whole(scaled * 0.5);
    FilmState* state;
    ZEL_TRY(makeState(stage, record, &state));
    Table curve;
    for (int64_t i = 0; i < 256; ++i) {
        const int64_t t = i - x;
        const int64_t value =
            i < x ? (slope + cube * i * i) * i : start + (nextSlope + (nextSquare + nextCube * t) * t) * t;
        curve[static_cast<size_t>(i)] = static_cast<uint8_t>(toByte(static_cast<int32_t>(value >> 20)));
    }
    state->curves = {curve, curve, curve};
    return kOk;
}

// --- Pixels

// Away from the middle between the strongest and the weakest channel.
ZEL_WIDE void strengthen(PixelRow& row) {
    for (int32_t i = 0; i < row.count; ++i) {
        const Pixel rgb = row.at(i);
        const int32_t middle = (leastOf(rgb) + mostOf(rgb)) >> 1;
        for (int k = 0; k < 3; ++k)
            row.c[k][i] = static_cast<uint8_t>(toByte(rgb.c[k] + (((rgb.c[k] - middle) * 440) >> 10)));
    }
}

ZEL_WIDE void keepLightness(PixelRow& row) {
    for (int32_t i = 0; i < row.count; ++i) {
        const Pixel rgb = row.at(i);
        row.c[0][i] = row.c[1][i] = row.c[2][i] = static_cast<uint8_t>((leastOf(rgb) + mostOf(rgb)) >> 1);
    }
}

enum class Look { Channels, Strong, Lightness };

template <Look kLook>
Result expose(Stage& stage, const Band& band) {
    const auto& state = static_cast<const FilmState&>(*stage.state);
    return changeColorRows(stage.layout, band, [&](PixelRow& row) {
        if (kLook == Look::Lightness) keepLightness(row);
        lookUp(state.curves, row);
        if (kLook == Look::Strong) strengthen(row);
        state.vignette.darken(row);
    });
}

constexpr Effect film(uint32_t id, Result (*setUp)(Stage&, void*), Kernel kernel,
                      bool (*accepts)(const PixelLayout&) = isPhotoLayout) {
    return {.id = id, .recordSize = sizeof(MIPStyleParam), .changes = accepts, .setUp = setUp, .slow = kernel};
}

}  // namespace

std::span<const Effect> filmEffects() {
    static constexpr Effect kEffects[] = {
        film(kEffectNostalgic, setUpNostalgic, expose<Look::Lightness>, isCameraLayout),
        film(kEffectVintage, setUpVintage, expose<Look::Channels>),
        film(kEffectColdBlue, setUpColdBlue, expose<Look::Channels>),
        film(kEffectGothic, setUpGothic, expose<Look::Strong>),
        film(kEffectPurple, setUpPurple, expose<Look::Channels>),
        {.id = kEffectCurveBrightness,
         .recordSize = sizeof(MIPCurveBrightnessParam),
         .changes = [](const PixelLayout& layout) { return is24Bit(layout) || isSemiPlanar(layout); },
         .setUp = setUpCurveBrightness,
         .slow = expose<Look::Channels>},
    };
    return kEffects;
}

}  // namespace effects
