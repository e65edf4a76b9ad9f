#include "imagelib/effects/styles/style.h"
#include "imagelib/effects/styles/styles.h"
#include "imagelib/pixels/wide_registers.h"

namespace effects {

namespace {

struct InstantPhotoState : EffectState {
    MIPInstantPhotoParam record;
    ChannelTables curves;
    Vignette vignette;
};

// --- What all looks begin with: a faded curve, lifted in the middle, and then steeper or flatter there

int32_t faded(int32_t i) { return (i * i >> 8) * 76 + 180 * i; }

int32_t fadedTwice(int32_t i) {
    const int32_t value = faded(i);
    return (((((value >> 8) * 216 + ((value >> 15) + 254) * 40) >> 8) * 256) - 9180) >> 8;
}

// 128 counts as a dark value.
int32_t roomOf(int32_t value) { return value <= 128 ? value : 255 - value; }

int32_t bent(int32_t value, int32_t strength) {
    return value + (((value - 128) * std::min(value, 255 - value) * -strength) >> 20);
}

// Mixes a value with its product with a colour; the weights are 256 together.
int32_t tinted(int32_t value, int32_t color, int32_t weight) {
    return toByte((((value * color) >> 8) * weight + (256 - weight) * value) >> 8);
}

// --- Mint: light red turns into its opposite.

Pixel mint(int32_t i) {
    constexpr CubicPiece kRed[] = {
        {0, -128, 0, 1936942, 0}, {34, 49, -13076, 1492357, 58}, {200, -70, 11624, 1251474, 167}};
    constexpr CubicPiece kGreen[] = {
        {0, 67, 0, 297162, 0}, {60, -66, 12230, 1030968, 31}, {173, 41, -10196, 1260735, 200}};
    constexpr CubicPiece kBlue[] = {{0, -6, 0, 1402596, 0}, {166, 11, -3087, 890090, 195}};
    constexpr CubicPiece kAll[] = {{0, 21, 0, 852475, 0}, {71, -32, 4541, 1174939, 65}, {174, 22, -5351, 1091574, 193}};
    const int32_t value = fadedTwice(i), x = bent(value + ((roomOf(value) * 5) >> 4), 503);
    return {{tinted(onPieces(kAll, onPieces(kRed, x)), 247, 84), tinted(onPieces(kAll, onPieces(kGreen, x)), 202, 84),
             tinted(onPieces(kAll, onPieces(kBlue, x)), 131, 84)}};
}

// --- Green: the channels run into each other, and then brightness lays a colour over them.

Pixel green(int32_t i) {
    constexpr CubicPiece kAll[] = {{0, -7, 0, 1376741, 0}, {120, 6, -2524, 1073819, 146}};
    const int32_t value = ((faded(i) >> 8) * 223 + 8415) >> 8;
    const int32_t result = onPieces(kAll, bent(value + ((roomOf(value) * 27) >> 7), 503));
    return {{result, result, result}};
}

Pixel mixedAndTinted(const Pixel& rgb) {
    const auto [red, green, blue] = rgb.c;
    const Pixel mix = {{toByte((234 * red + 45 * green - 71 * blue + 3825) >> 8),
                        toByte((-56 * red + 311 * green + 10 * blue + 2550) >> 8),
                        toByte((10 * red - 15 * green + 234 * blue + 2550) >> 8)}};
    const int32_t brightness = toByte((64 * mix.c[0] + 160 * mix.c[1] + 32 * mix.c[2] + 128) >> 8);
    const auto laidOver = [&](int32_t value, int32_t color) {
        const int32_t tint = color + ((-color * brightness) >> 8);
        return toByte(value <= 128 ? (52 * value + 204 * ((value * tint) >> 7)) >> 8
                                   : (256 * value + 204 * (((tint - 128) * (255 - value)) >> 7)) >> 8);
    };
    return {{laidOver(mix.c[0], 188), laidOver(mix.c[1], 177), laidOver(mix.c[2], 153)}};
}

ZEL_WIDE void mixAndTint(PixelRow& row) {
    for (int32_t i = 0; i < row.count; ++i) {
        const Pixel pixel = mixedAndTinted(row.at(i));
        for (int k = 0; k < 3; ++k) row.c[k][i] = static_cast<uint8_t>(pixel.c[k]);
    }
}

// --- Golden: a tint that follows the brightness of the curve itself

Pixel golden(int32_t i) {
    constexpr CubicPiece kRed[] = {{0, -2, 0, 1180662, 0}, {155, 3, -1116, 1007647, 166}};
    constexpr CubicPiece kGreen[] = {
        {0, 43, 0, 691471, 0}, {72, -77, 9418, 1369568, 63}, {155, 32, -9889, 1330409, 191}};
    constexpr CubicPiece kBlue[] = {
        {0, 26, 0, 715957, 0}, {76, -48, 6049, 1175728, 63}, {150, 14, -4615, 1281816, 159}};
    constexpr CubicPiece kAll[] = {{0, -42, 0, 1553089, 0}, {69, 54, -8720, 951355, 89}, {171, -31, 7904, 868077, 150}};
    const int32_t value = fadedTwice(i), x = bent(value + (roomOf(value) >> 2), 566);
    const auto powers = [](int32_t given, double first, double second, double third) {
        return toByte(static_cast<int32_t>(255 * std::pow(std::pow(std::pow(given / 255.0, first), second), third)));
    };
    constexpr double kRedPower = 0.913, kGreenPower = 0.976, kBluePower = 1.2357143;
    const int32_t red = powers(onPieces(kAll, onPieces(kRed, x)), kRedPower, 1 / kGreenPower, 1 / kBluePower);
    const int32_t green = powers(onPieces(kAll, onPieces(kGreen, x)), 1 / kRedPower, kGreenPower, 1 / kBluePower);
    const int32_t blue = powers(onPieces(kAll, onPieces(kBlue, x)), 1 / kRedPower, 1 / kGreenPower, kBluePower);

    const int32_t brightness = (64 * red + 160 * green + 32 * blue + 128) >> 8;
    const auto overlaid = [](int32_t given, int32_t tint) {
        return given <= 128 ? (tint * given) >> 7 : given + (((255 - given) * (tint - 128)) >> 7);
    };
    return {{overlaid(red, ((159 * brightness) >> 8) + 96), overlaid(green, ((174 * brightness) >> 8) + 81),
             overlaid(blue, ((226 * brightness) >> 8) + 29)}};
}

// --- Lilac: dark green and light red

Pixel lilac(int32_t i) {
    constexpr CubicPiece kRed[] = {{0, -16, 0, 1500805, 0}, {88, 22, -4449, 1109283, 115}, {165, -2, 696, 820354, 181}};
    constexpr CubicPiece kGreen[] = {
        {0, -42, 0, 1624748, 0}, {76, 62, -9672, 889619, 100}, {181, -44, 9906, 914122, 156}};
    constexpr CubicPiece kBlue[] = {
        {0, 63, 0, -88000, 0}, {88, -121, 16811, 1391396, 34}, {174, 59, -14532, 1587371, 193}};
    constexpr CubicPiece kAll[] = {{0, 17, 0, 928238, 0}, {79, -37, 4065, 1249431, 78}, {162, 19, -5345, 1143216, 183}};
    const int32_t value = fadedTwice(i), x = bent(value + ((std::min(value, 255 - value) * 27) >> 7), 566);
    return {{tinted(onPieces(kAll, onPieces(kRed, x)), 247, 43), tinted(onPieces(kAll, onPieces(kGreen, x)), 150, 43),
             tinted(onPieces(kAll, onPieces(kBlue, x)), 131, 43)}};
}

// --- All looks

Result setUp(Stage& stage, void* record) {
    InstantPhotoState* state;
    ZEL_TRY(makeState(stage, record, &state));
    constexpr Pixel (*kCurves[])(int32_t) = {mint, green, golden, lilac};
    const int32_t look = state->record.look;
    if (look < 0 || look > kInstantLilac) return kBadArgument;
    state->curves = tablesOf(kCurves[look]);
    return state->vignette.create(stage.image, state->record.vignette);
}

Result expose(Stage& stage, const Band& band) {
    const auto& state = static_cast<const InstantPhotoState&>(*stage.state);
    return changeColorRows(stage.layout, band, [&](PixelRow& row) {
        lookUp(state.curves, row);
        if (state.record.look == kInstantGreen) mixAndTint(row);
        state.vignette.darken(row);
    });
}

Result expose565(Stage& stage, const Band& band) {
    const auto& state = static_cast<const InstantPhotoState&>(*stage.state);
    return changeLoose565(band, [&](Pixel& rgb, int32_t x, int32_t y) {
        for (size_t k = 0; k < 3; ++k) rgb.c[k] = state.curves[k][static_cast<size_t>(rgb.c[k])];
        if (state.record.look == kInstantGreen) rgb = mixedAndTinted(rgb);
        const int32_t weight = state.vignette.weight(x, y);
        for (int32_t& value : rgb.c) value = (weight * value) >> 9;
    });
}
constexpr FastKernel kKernels[] = {
    {[](const PixelLayout& layout) { return layout.colorId == kColorRgb565; }, expose565}};

}  // namespace

std::span<const Effect> instantPhotoEffects() {
    static constexpr Effect kEffects[] = {
        {.id = kEffectInstantPhoto,
         .recordSize = sizeof(MIPInstantPhotoParam),
         .changes = [](const PixelLayout& layout) { return isPhotoLayout(layout) || layout.colorId == kColorRgb565; },
         .setUp = setUp,
         .fast = kKernels,
         .slow = expose}};
    return kEffects;
}

}  // namespace effects
