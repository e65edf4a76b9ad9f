/*
 * Gives a picture one of five looks, chosen by the record. setUp checks the look, turns its curve
 * into tables and prepares the vignette; expose looks up the tables and puts the other steps
 * around them. Cool mixes the channels before the lookup and magic after it, and a swap would
 * change the colours. The vignette comes last: magic and soft use darkenEvenly, the others
 * Vignette::darken.
 */
#include "imagelib/effects/styles/style.h"
#include "imagelib/effects/styles/styles.h"
#include "imagelib/pixels/wide_registers.h"

namespace effects {

namespace {

struct ToyCameraState : EffectState {
    // Kept for expose, which needs the look again for each band.
    MIPToyCameraParam record;
    ChannelTables curves;
    Vignette vignette;
};

// --- Cross-processed: the lights of red fall, those of blue rise.

Pixel crossProcessed(int32_t i) {
    // Each half is two straight lines that meet at 64 or 192; in the dark half their slopes are
    // 0.6 and 1.4. Black, with 20 added, gives 2 in green and -3 in red, which tablesOf clips to
    // 0.
    const auto bent = [](int32_t value, int32_t dark, int32_t light, int32_t lightSlope) {
        return value < 128 ? (1024 * value - dark + 410 * std::abs(value - 64)) >> 10
                           : (1024 * value + light - lightSlope * std::abs(value - 192)) >> 10;
    };
    return {{bent(toByte(i + 20), 41574, 10854, 410), bent(toByte(i + 20), 36454, 42189, 819),
             bent(toByte(i - 10), 31334, 47309, 819)}};
}

// --- Cool: blue and pale, with more contrast

constexpr auto kReciprocals16 = [] {
    std::array<int32_t, 512> table{};
    // Divides by i + 1, so index 0 is valid and quotients come out slightly low.
    for (int32_t i = 0; i < 512; ++i) table[static_cast<size_t>(i)] = 65536 / (i + 1);
    return table;
}();

// Lightness and hue stay. Of two largest channels, blue counts as the larger one, and then green.
Pixel halfSaturated(const Pixel& rgb) {
    const int32_t most = mostOf(rgb), least = leastOf(rgb), sum = most + least, lightness = sum >> 1;
    if (most == least) return {{lightness, lightness, lightness}};
    const int32_t range = most - least, middle = rgb.c[0] + rgb.c[1] + rgb.c[2] - sum;
    // How far the middle channel lies between the least and the most, in 1024ths.
    const int32_t place = (kReciprocals16[static_cast<size_t>(range)] * (middle - least)) >> 6;
    const bool isLight = lightness >= 128;
    const int32_t room = kReciprocals16[static_cast<size_t>(isLight ? 511 - sum : sum)];
    // Half the saturation times the room to black or to white. In the light half that room is
    // counted double, 511 - 2 * lightness, so bits is one less there.
    const int32_t reach = (toByte((room * range) >> 8) >> 1) * (isLight ? 511 - 2 * lightness : lightness);
    const int32_t bits = isLight ? 7 : 8;
    const int32_t newLeast = toByte(((lightness << 16) - (reach << bits)) >> 16);
    const int32_t newMost = toByte(((lightness << 16) + (reach << bits)) >> 16);
    // The shift takes back 16 - bits for reach and 10 for place, less one because the new range is
    // twice the reach. {48, 138, 208} has lightness 128, place 572 and reach 20400, and becomes
    // {88, 132, 167}.
    const int32_t newMiddle = toByte((reach * place + (newLeast << (25 - bits))) >> (25 - bits));
    // One channel alone gets newMost. An equal one goes through place, which stays below 1024, and
    // may end a little lower.
    const int largest = rgb.c[2] == most ? 2 : rgb.c[1] == most ? 1 : 0;
    Pixel result;
    for (int k = 0; k < 3; ++k) result.c[k] = k == largest ? newMost : rgb.c[k] == least ? newLeast : newMiddle;
    return result;
}

void makeCool(PixelRow& row) {
    for (int32_t i = 0; i < row.count; ++i) {
        const auto [red, green, blue] = row.at(i).c;
        // The shifted channels must be bytes again, since halfSaturated indexes its table with
        // their sum and range.
        const Pixel pale = halfSaturated({{toByte(red - 80), toByte(green + 10), toByte(blue + 80)}});
        for (int k = 0; k < 3; ++k) row.c[k][i] = static_cast<uint8_t>(pale.c[k]);
    }
}

Pixel contrasted(int32_t i) {
    // A slope of 1.4 around 77. Greys up to 22 end at 0 and those from 205 on at 255, once
    // tablesOf has clipped them.
    const int32_t value = (1434 * i - 31593) >> 10;
    return {{value, value, value}};
}

// --- Magic: strong shadows, and channels that run into each other

Pixel magic(int32_t i) {
    constexpr CubicPiece kRed[] = {
        {0, 0, 0, 0, 0}, {30, 7, 0, 1151181, 0}, {144, -62, 2625, 1450434, 136}, {202, 52, -8268, 1123105, 213}};
    constexpr CubicPiece kGreen[] = {
        {0, 11, 0, 844436, 0}, {128, -70, 4592, 1432279, 127}, {200, 64, -10609, 999082, 223}};
    constexpr CubicPiece kBlue[] = {
        {0, -166, 0, 1823955, 0}, {25, 52, -12514, 1511081, 41}, {143, -17, 6041, 747250, 127}};
    constexpr CubicPiece kAll[] = {
        {0, 131, 0, 550193, 0}, {31, -79, 12223, 929115, 20}, {103, 10, -4905, 1455993, 116}};
    // Each result is clipped to a byte before the next curve takes it. The stretch of red gives 0
    // up to 18 and 255 at 255.
    return {{onPieces(kAll, onPieces(kRed, toByte((276 * i - 4978) >> 8))),
             onPieces(kAll, onPieces(kGreen, toByte((269 * i - 3237) >> 8))), onPieces(kAll, onPieces(kBlue, i))}};
}

ZEL_WIDE void mixMagic(PixelRow& row) {
    for (int32_t i = 0; i < row.count; ++i) {
        const auto [red, green, blue] = row.at(i).c;
        const int32_t newRed = toByte((234 * red - 15 * green + 30 * blue) >> 8);
        row.c[0][i] = static_cast<uint8_t>(newRed);
        // Takes the new red, so red has to be worked out first. 25 * newRed - 6375 is 0 at a red
        // of 255 and costs green about 25 at a red of 0.
        row.c[1][i] = static_cast<uint8_t>(toByte((239 * green + 35 * blue + 25 * newRed - 6375) >> 8));
    }
}

// --- Soft: a low contrast

Pixel soft(int32_t i) {
    constexpr CubicPiece kBase[] = {{0, -5, 0, 1238286, 0}, {54, 0, -830, 1193442, 63}, {191, 6, -1176, 918535, 202}};
    constexpr CubicPiece kFaded[] = {
        {0, 28, 0, 456778, 26}, {64, -28, 5468, 806762, 61}, {194, 35, -5542, 797099, 190}};
    constexpr CubicPiece kFadedBlue[] = {{0, -4, 0, 1225694, 0}, {115, 0, 0, 0, 128}, {116, 2, -1045, 1047369, 129}};
    // Sevenths of what is missing to white. The shadows lose most.
    const auto pulled = [](int32_t value, int32_t sevenths) {
        // White stays as it is. The clipping matters: from a negative value std::pow in gammas
        // would give NaN.
        return toByte(value - (((255 - value) * sevenths / 7) >> 5));
    };
    const int32_t base = onPieces(kBase, i), faded = onPieces(kFaded, base);
    // From 246 on the channels start from fixed values; blue's is 224 * 223 >> 8 = 195. The steps
    // below still apply to them.
    const bool isWhite = base >= 246;
    const int32_t red = isWhite ? 212 : toByte((306 * faded - 12872) >> 8);
    const int32_t green = isWhite ? 220 : pulled(faded, 2);
    const int32_t blue = ((isWhite ? 224 : onPieces(kFadedBlue, faded)) * 223) >> 8;

    constexpr float kDown = 1.0277492f;
    const auto raised = [](int32_t value) { return toByte((value * 4228) >> 12); };
    // Adds nothing at 0 and 255, and 14 in the middle.
    const auto lifted = [](int32_t value) { return toByte(value + ((std::min(value, 255 - value) * 30) >> 8)); };
    constexpr CubicPiece kRed[] = {
        {0, 73, 0, 394362, 0}, {62, -125, 13651, 1240777, 40}, {116, 16, -6696, 1616346, 123}};
    constexpr CubicPiece kGreen[] = {
        {0, 0, 0, 0, 0}, {11, 1, 0, 1227834, 0}, {68, -7, 247, 1241941, 67}, {187, 12, -2481, 976045, 199}};
    constexpr CubicPiece kBlue[] = {{0, -14, 0, 1315395, 0}, {58, 7, -2579, 1165777, 70}, {192, -1, 257, 854661, 191}};
    return {{onPieces(kRed, lifted(raised(gammas(pulled(pulled(red, 10), 5), 0.973f, 0.96685088f, 0.97087383f)))),
             onPieces(kGreen, lifted(raised(gammas(pulled(green, 5), kDown, 1.0342857f, 0.97087383f)))),
             onPieces(kBlue, lifted(gammas(blue, kDown, 0.96685088f, 1.03f)))}};
}

// Magic and soft photos darken in a straight line.
void darkenEvenly(const Vignette& vignette, PixelRow& row) {
    if (!vignette) return;
    for (int32_t i = 0; i < row.count; ++i) {
        // Up to 128 nothing is lost. At 256 the loss is 128 * 80 = 10240, and from 948 on the
        // weight is 0.
        const int32_t beyond = std::max(vignette.distance(row.x + i, row.y) - 128, 0);
        const int32_t weight = std::max(65536 - 80 * beyond, 0);
        for (auto& channel : row.c) channel[i] = static_cast<uint8_t>((weight * channel[i]) >> 16);
    }
}

// --- All looks

Result setUp(Stage& stage, void* record) {
    ToyCameraState* state;
    ZEL_TRY(makeState(stage, record, &state));
    const MIPToyCameraParam& given = state->record;
    const auto unchanged = [](int32_t i) { return Pixel{{i, i, i}}; };
    // The look is the index, so the order here must follow the look numbers, and the range check
    // has to come before the lookup.
    Pixel (*const kCurves[])(int32_t) = {crossProcessed, contrasted, unchanged, magic, soft};
    if (given.look < 0 || given.look > kToySoft) return kBadArgument;
    state->curves = tablesOf(kCurves[given.look]);
    // The first three looks get a vignette even with a radius of 0; magic and soft need both
    // radii.
    const bool hasVignette = given.look < kToyMagic || (given.radiusX && given.radiusY);
    return state->vignette.create(stage.image,
                                  {hasVignette, given.centerX, given.centerY, given.radiusX, given.radiusY});
}

Result expose(Stage& stage, const Band& band) {
    const PixelLayout& layout = stage.layout;
    const auto& state = static_cast<const ToyCameraState&>(*stage.state);
    const int32_t look = state.record.look;
    if (look == kToyMagic || look == kToySoft)
        return changeColorRows<Yuv10Floor>(layout, band, [&](PixelRow& row) {
            lookUp(state.curves, row);
            if (look == kToyMagic) mixMagic(row);
            darkenEvenly(state.vignette, row);
        });
    return changeColorRows(layout, band, [&](PixelRow& row) {
        if (look == kToyCool) makeCool(row);
        lookUp(state.curves, row);
        state.vignette.darken(row);
    });
}

}  // namespace

std::span<const Effect> toyCameraEffects() {
    static constexpr Effect kEffects[] = {{.id = kEffectToyCamera,
                                           .recordSize = sizeof(MIPToyCameraParam),
                                           .changes = hasColors,
                                           .setUp = setUp,
                                           .slow = expose,
                                           .forRgb = true}};
    return kEffects;
}

}  // namespace effects
