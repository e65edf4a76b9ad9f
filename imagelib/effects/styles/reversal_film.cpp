/*
 * Turns the settings into tables once, and then changes the picture row by row. setUp multiplies
 * out a tone table for each of the 256 brightnesses, a saturation factor and, if there is some
 * warmth, tables of how far colours are pulled; expose reads them and changes none. In a row the
 * tone tables come first, then saturation, then the pull on warm colours. That last step judges a
 * pixel by its colour before the other two, so expose keeps a copy of the row. Saturation 0 and
 * warmth 0 leave out their steps.
 */
#include "imagelib/effects/styles/style.h"
#include "imagelib/effects/styles/styles.h"
#include "imagelib/pixels/wide_registers.h"

// Slide film: each channel goes through a curve of the pixel's brightness, colours are strengthened, and warm ones,
// such as skin, are kept from turning red.
namespace effects {

namespace {

// How much red and blue are pulled towards green, in 1024ths, by the distance of a colour from the warm ones. That is
// a product of three distances; near the first and the last one of them it is weighted.
struct WarmColors {
    // The sizes are also the limits: keepWarm compares a squared distance with size() before it
    // indexes. Both weights fall to about 1024, which is one, at their last entry, so there is no
    // jump where they end.
    std::array<int32_t, 1000> firstWeight;
    std::array<int32_t, 300> lastWeight;
    std::array<int32_t, 2000> redPull, bluePull;
};

struct ReversalFilmState : EffectState {
    std::array<Table, 256> tones;  // by brightness
    int32_t saturation;
    // Stays null without warmth, and expose then skips that step.
    std::unique_ptr<WarmColors> warmColors;
};

// The place of a channel's value on the tone map.
constexpr uint8_t kColumns[256] = {
    0,   1,   3,   5,   7,   9,   11,  12,  14,  16,  17,  19,  20,  22,  23,  25,   //
    27,  28,  30,  31,  32,  34,  35,  37,  38,  39,  40,  41,  43,  44,  45,  46,   //
    48,  49,  50,  51,  53,  53,  54,  55,  57,  58,  58,  60,  61,  61,  63,  63,   //
    65,  66,  66,  68,  68,  70,  70,  71,  72,  73,  74,  74,  76,  76,  78,  78,   //
    79,  80,  81,  81,  82,  83,  84,  84,  85,  86,  87,  88,  88,  89,  90,  91,   //
    92,  92,  93,  94,  94,  95,  96,  97,  98,  99,  99,  100, 101, 101, 102, 103,  //
    104, 104, 105, 106, 107, 107, 107, 108, 109, 110, 111, 111, 112, 113, 114, 114,  //
    115, 116, 116, 117, 118, 118, 119, 120, 121, 122, 122, 123, 124, 125, 125, 126,  //
    127, 128, 128, 129, 130, 131, 131, 132, 133, 133, 134, 135, 136, 136, 138, 139,  //
    139, 140, 141, 141, 142, 144, 144, 145, 145, 146, 148, 148, 149, 149, 150, 152,  //
    152, 153, 153, 155, 156, 156, 158, 158, 159, 160, 161, 162, 163, 164, 164, 166,  //
    166, 167, 168, 169, 170, 171, 171, 173, 173, 175, 175, 177, 177, 179, 179, 181,  //
    181, 183, 183, 185, 185, 187, 187, 189, 189, 190, 192, 192, 194, 194, 196, 197,  //
    198, 199, 199, 201, 202, 203, 204, 206, 206, 207, 209, 210, 211, 212, 213, 215,  //
    215, 217, 218, 219, 220, 221, 223, 224, 225, 226, 227, 228, 230, 231, 233, 234,  //
    234, 236, 237, 238, 240, 241, 242, 244, 245, 246, 248, 249, 250, 252, 253, 255,
};

// An S around the middle, and then shadows that open.
Table outputCurve(int32_t contrast, int32_t shadows) {
    // At contrast 0 both exponents are 1 (-100 * -100 * -0.000133 + 2.33) and the S is a straight
    // line; at 100 they are 2.33 and 1.83.
    const int32_t less = contrast - 100;
    const double dark = less * (less * -0.000133) + 2.33, light = less * 0.0083 + 1.83;
    // The power is 1 + contrast * contrast * step, so shadows has no effect at contrast 0. With
    // both at 100 it is 0.666.
    const float step = (static_cast<float>(1.0 + shadows * -0.00334) - 1.0f) / 10000.0f;
    const auto power = static_cast<double>(1.0f + static_cast<float>(contrast) * (static_cast<float>(contrast) * step));
    // Makes the upper line meet the power curve: at 128 both give 255 - 255 * (127 / 255)^power.
    const auto slope = static_cast<float>((255.0 - (std::pow(127 / 255.0, power) * -255.0 + 255.0)) / 127.0);
    return tableOf([&](int32_t i) {
        // Dividing by 127 on both sides keeps 0, 127, 128 and 255 in place, whatever the exponents
        // are.
        const auto value = static_cast<int32_t>(i < 128 ? std::pow(i / 127.0, dark) * 127.0
                                                        : std::pow((255 - i) / 127.0, light) * -127.0 + 255.0);
        return value < 128 ? static_cast<int32_t>(std::pow((255 - value) / 255.0, power) * -255.0 + 255.0)
                           : static_cast<int32_t>(static_cast<float>(value - 255) * slope + 255.0f);
    });
}

void fill(std::array<Table, 256>& tones, int32_t strength, const Table& output) {
    for (int32_t brightness = 0; brightness < 256; ++brightness) {
        // The exponent falls from 1.706 at brightness 0 to 0.796 at 255 and passes 1 near 198:
        // darker pixels are raised, lighter ones lowered.
        const double power = (brightness + 1) * -0.003568627450980392 + 1.71;
        const Table map = tableOf([&](int32_t i) {
            const double change = std::pow((255 - i) / 255.0, power) * -255.0 + 255.0 - i;
            return static_cast<int32_t>(i + change * strength / 100.0);
        });
        // Three lookups become one here. With contrast 100 and a strength of 0, 146 goes to column
        // 141 and comes out as 150.
        for (size_t i = 0; i < 256; ++i) tones[static_cast<size_t>(brightness)][i] = output[map[kColumns[i]]];
    }
}

void fill(WarmColors& colors, int32_t strength) {
    const auto weigh = [](auto& weights, double slope, double start) {
        for (size_t i = 0; i < weights.size(); ++i) {
            const auto distance = static_cast<double>(i);
            weights[i] = static_cast<int32_t>((distance * (distance * slope) + start) * 1024.0);
        }
    };
    weigh(colors.firstWeight, -2.9058087116145175e-06, 3.9);
    weigh(colors.lastWeight, -5.480923032180848e-05, 5.9);
    for (int32_t i = 0; i < 2000; ++i) {
        // strength comes in as 0 to 100, and the largest product, 100 * 1024 * 1999, fits into 32
        // bits.
        const int32_t full = strength * 1024, falling = full * (1999 - i);
        // Level below 500, then a straight fall to 0 at 1999. 382245 is 1499 * 255, so both forms
        // agree at 500: strength 100 gives 401 there.
        colors.redPull[static_cast<size_t>(i)] =
            static_cast<int32_t>(i < 500 ? full / 254.99999999999997 : falling / 382244.99999999994);
        colors.bluePull[static_cast<size_t>(i)] =
            static_cast<int32_t>(i < 500 ? full / 204.99999999999997 : falling / 307294.99999999994);
    }
}

// Settings out of range are clamped, not refused, so what can fail is makeState or the allocation.
Result setUp(Stage& stage, void* record) {
    const auto given = copyOf<MIPReversalFilmParam>(record);
    const auto percent = [](int32_t value) { return std::clamp(value, 0, 100); };
    ReversalFilmState* state;
    ZEL_TRY(makeState(stage, nullptr, &state));
    fill(state->tones, percent(given.tone), outputCurve(percent(given.contrast), percent(given.shadows)));
    const int32_t missing = percent(given.saturation) - 100;
    // In 1024ths: 0 at 0 percent, 345 at 50 and 460 at 100.
    state->saturation = static_cast<int32_t>((missing * missing * -0.000045 + 0.45) * 1024);
    if (given.saturation > 99) state->saturation = 460;
    if (given.warmth <= 0) return kOk;
    state->warmColors.reset(new (std::nothrow) WarmColors);
    if (!state->warmColors) return kNoMemory;
    fill(*state->warmColors, percent(given.warmth));
    return kOk;
}

// Both divide without a division, and exactly: 2^20 by a number, and 2^27, rounded up, by another one.
constexpr auto kInverse = [] {
    // Entry 0 stays 0. saturate asks for rest + 1, which is at most 1024 because it runs with a
    // saturation of 1 or more.
    std::array<int32_t, 1026> table{};
    for (int32_t i = 1; i < 1026; ++i) table[static_cast<size_t>(i)] = (1 << 20) / i;
    return table;
}();
constexpr auto kFineInverse = [] {
    std::array<int32_t, 513> table{};
    for (int32_t i = 1; i < 513; ++i) table[static_cast<size_t>(i)] = ((1 << 27) + i - 1) / i;
    return table;
}();

// Only channels above the lightness rise.
ZEL_WIDE void saturate(PixelRow& row, int32_t saturation) {
    for (int32_t i = 0; i < row.count; ++i) {
        const Pixel rgb = row.at(i);
        const int32_t most = mostOf(rgb), least = leastOf(rgb), sum = most + least, lightness = sum >> 1;
        // The widest range possible at this lightness, plus one or two. So it is never 0, and
        // colorfulness stays below 1024.
        const int32_t room = sum < 256 ? sum + 1 : 512 - sum;
        const int32_t colorfulness = ((most - least) * kFineInverse[static_cast<size_t>(room)]) >> 17;
        // Vivid colours rise less: once the sum passes 1023, their own colorfulness sets the
        // factor, and 1020 leaves a factor of 3.
        const int32_t rest = colorfulness + saturation > 1023 ? colorfulness : 1024 - saturation;
        const int32_t factor = kInverse[static_cast<size_t>(rest + 1)] - 1024;
        for (int k = 0; k < 3; ++k) {
            // {150, 100, 100} with 460 has lightness 125, colorfulness 203 and factor 831. Red
            // gains 25 * 831 >> 10 = 20; green and blue would fall, and so keep 100.
            const int32_t value = rgb.c[k], risen = toByte(value + (((value - lightness) * factor) >> 10));
            row.c[k][i] = static_cast<uint8_t>(risen > value ? risen : value);
        }
    }
}

// source decides how near the colour is; rgb, already toned and saturated, is what moves.
void keepWarm(const WarmColors& colors, const Pixel& source, Pixel& rgb) {
    const auto [red, green, blue] = source.c;
    // 131072 is 128 * 1024. The three factors add up to 0 here and in the next line, so greys land
    // on 128.
    const int32_t cb = (-152 * red - 298 * green + 450 * blue + 131072) >> 10;
    const int32_t cr = (450 * red - 377 * green - 73 * blue + 131072) >> 10;
    const auto distance = [&](int32_t u, int32_t v) {
        return static_cast<size_t>((cb - u) * (cb - u) + (cr - v) * (cr - v));
    };
    const size_t first = distance(120, 176), last = distance(77, 150);
    size_t near = distance(91, 159);
    // Close to either outer point near grows, up to 3.9 or 5.9 times, which can weaken the pull or
    // end it.
    if (first < colors.firstWeight.size()) near = (static_cast<size_t>(colors.firstWeight[first]) * near) >> 10;
    if (last < colors.lastWeight.size()) near = (static_cast<size_t>(colors.lastWeight[last]) * near) >> 10;
    if (near >= colors.redPull.size()) return;
    rgb.c[0] = toByte(rgb.c[0] - ((colors.redPull[near] * (rgb.c[0] - rgb.c[1])) >> 10));
    rgb.c[2] = toByte(rgb.c[2] + ((colors.bluePull[near] * (rgb.c[1] - rgb.c[2])) >> 10));
}

Result expose(Stage& stage, const Band& band) {
    const auto& state = static_cast<const ReversalFilmState&>(*stage.state);
    return changeColorRows(stage.layout, band, [&](PixelRow& row) {
        uint8_t source[3][PixelRow::kMost];
        std::memcpy(source, row.c, sizeof source);
        for (int32_t i = 0; i < row.count; ++i) {
            const auto [red, green, blue] = row.at(i).c;
            // The factors add up to 1024, so white gives 255 and the index stays inside the
            // tables. It has to be taken before the loop below replaces the channels.
            const Table& tones = state.tones[static_cast<size_t>((111 * red + 606 * green + 307 * blue) >> 10)];
            for (auto& channel : row.c) channel[i] = tones[channel[i]];
        }
        if (state.saturation) saturate(row, state.saturation);
        if (!state.warmColors) return;
        for (int32_t i = 0; i < row.count; ++i) {
            Pixel rgb = row.at(i);
            keepWarm(*state.warmColors, {{source[0][i], source[1][i], source[2][i]}}, rgb);
            for (int k = 0; k < 3; ++k) row.c[k][i] = static_cast<uint8_t>(rgb.c[k]);
        }
    });
}

}  // namespace

std::span<const Effect> reversalFilmEffects() {
    // Static, so the span stays valid after the return.
    static constexpr Effect kEffects[] = {{.id = kEffectReversalFilm,
                                           .recordSize = sizeof(MIPReversalFilmParam),
                                           .changes = hasRgbBytes,
                                           .setUp = setUp,
                                           .slow = expose}};
    return kEffects;
}

}  // namespace effects
