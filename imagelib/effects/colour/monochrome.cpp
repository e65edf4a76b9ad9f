/*
 * Reduces a pixel to a brightness, to its extremes or to a few waves, and builds the new colours
 * from that. Where the new chroma of YUV is constant, a set-up function has the stage fill those
 * planes, and the band function touches luma at most. Wave and single colour compute their tables
 * once into a state object, which the band functions read through stage.state, so their set-up
 * must come first. 32-bit grey and single colour on RGB 565 have kernels of their own.
 */
#include <cmath>

#include "imagelib/effects/colour/colour.h"
#include "imagelib/effects/colour/luma.h"
#include "imagelib/effects/colour/monochrome_tables.h"
#include "imagelib/effects/pixel_rows.h"
#include "imagelib/pixels/wide_registers.h"

namespace effects {

namespace {

// The default 0x80 is neutral chroma, so the result is grey. RGB has no chroma planes, and the
// stage is left as it is.
void fillChroma(Stage& stage, uint8_t u = 0x80, uint8_t v = 0x80) {
    if (isRgb(stage.layout)) return;
    stage.chroma = PlaneRule::Filled;
    stage.fillU = u;
    stage.fillV = v;
}

// --- Grey, and its negative

ZEL_WIDE void makeGray(PixelRow& row, uint8_t flip) {
    // XOR with 255 gives 255 minus the luma, and with 0 it changes nothing. The weights of luma15
    // add up to 32768, so grey pixels keep their value exactly.
    for (int32_t i = 0; i < row.count; ++i)
        row.c[0][i] = row.c[1][i] = row.c[2][i] = static_cast<uint8_t>(luma15(row.at(i)) ^ flip);
}

Result setUpGray(Stage& stage, void*) {
    fillChroma(stage);
    // Grey on YUV is the old luma with neutral chroma, so no pixels are left for gray to change.
    if (!isRgb(stage.layout)) stage.luma = PlaneRule::Copied;
    return kOk;
}
Result gray(Stage& stage, const Band& band) {
    if (!isRgb(stage.layout)) return kOk;  // the planes are copied and filled
    return changeColorRows(stage.layout, band, [](PixelRow& row) { makeGray(row, 0); });
}

// Whole words, which spares splitting the pixels and joining them again.
ZEL_WIDE void makeGrayWords(uint8_t* __restrict to, const uint32_t* __restrict from, int32_t count, int32_t red,
                            int32_t blue) {
    // Green is read from bits 8 to 15, so only the shifts of red and blue are passed in. The
    // highest byte of the word is kept as it was.
    for (int32_t i = 0; i < count; ++i) {
        const auto byteAt = [&](int32_t shift) { return static_cast<int32_t>(from[i] >> shift & 255); };
        const auto luma = static_cast<uint32_t>(luma15({{byteAt(red), byteAt(8), byteAt(blue)}}));
        const uint32_t word = (from[i] & 0xFF000000) | luma << 16 | luma << 8 | luma;
        std::memcpy(to + 4 * i, &word, 4);
    }
}
Result gray32(Stage& stage, const Band& band) {
    const Rect& area = band.area;
    uint32_t words[PixelRow::kMost];
    for (int32_t y = area.top; y < area.bottom; ++y)
        for (int32_t x = area.left, count; x < area.right; x += count) {
            count = std::min(area.right - x, PixelRow::kMost);
            const auto at = static_cast<size_t>(x) * 4;
            // The copy is needed because source and target may be the same memory, while
            // makeGrayWords declares its pointers as __restrict. It also brings the bytes into
            // aligned words.
            std::memcpy(words, band.from[0][y] + at, static_cast<size_t>(count) * 4);
            makeGrayWords(band.to[0][y] + at, words, count, stage.layout.componentShift[0],
                          stage.layout.componentShift[2]);
        }
    return kOk;
}
constexpr FastKernel kGrayKernels[] = {{is32Bit, gray32}};

Result setUpGrayNegative(Stage& stage, void*) {
    // Luma is not marked as copied here, because grayNegative still has to invert it.
    fillChroma(stage);
    return kOk;
}
Result grayNegative(Stage& stage, const Band& band) {
    if (isRgb(stage.layout)) return changeColorRows(stage.layout, band, [](PixelRow& row) { makeGray(row, 255); });
    return changeLumaRows(stage.layout, band, [](PixelRow& row) {
        for (int32_t i = 0; i < row.count; ++i) row.c[0][i] ^= 255;
    });
}

// --- Sepia

ZEL_WIDE void makeSepia(PixelRow& row) {
    for (int32_t i = 0; i < row.count; ++i) {
        const uint8_t red = row.c[0][i], green = row.c[1][i], blue = row.c[2][i];
        const uint8_t most = std::max(std::max(red, green), blue), least = std::min(std::min(red, green), blue);
        row.c[0][i] = most;
        // The weights add up to 256, so greys stay as they are. With least 50 and most 200 this is
        // (9850 + 11800) >> 8 = 84.
        row.c[1][i] = static_cast<uint8_t>((197 * least + 59 * most) >> 8);
        row.c[2][i] = least;
    }
}

Result sepia(Stage& stage, const Band& band) { return changeColorRows(stage.layout, band, makeSepia); }

// --- Old photo

Result oldPhoto(Stage& stage, const Band& band) {
    if (isRgb(stage.layout))
        return changeColorRows(stage.layout, band, [](PixelRow& row) {
            for (int32_t i = 0; i < row.count; ++i) {
                const Pixel rgb = row.at(i);
                // Halfway between the weakest and the strongest channel, so it makes no difference
                // which colours these are, and the index stays within 0 to 255.
                const auto lightness = static_cast<size_t>((leastOf(rgb) + mostOf(rgb)) / 2);
                for (int k = 0; k < 3; ++k) row.c[k][i] = kOldPhotoColors.c[k][lightness];
            }
        });
    return changePixels(stage.layout, band, [](const auto&, Pixel& pixel, int32_t, int32_t) {
        const OldPhotoYuv& tables = kOldPhotoYuv;
        // Neutral chroma of 128 and 128 gives (7798 + 3756) >> 7 = 90, so after taking away 89
        // luma goes up by 1. The share can reach 179, which is why the sum is limited before it
        // becomes an index.
        const int32_t chroma =
            (tables.u[static_cast<size_t>(pixel.c[1])] + tables.v[static_cast<size_t>(pixel.c[2])]) >> 7;
        const uint8_t tone = tables.tone[static_cast<size_t>(toByte(pixel.c[0] + chroma - 89))];
        for (int k = 0; k < 3; ++k) pixel.c[k] = tables.c[k][tone];
    });
}

// --- Moonlight

constexpr int32_t kDusk = 35;

Result setUpMoonlight(Stage& stage, void*) {
    // U of 147 is 19 above neutral and V of 110 is 18 below. By the usual full-range formulas this
    // adds 1.772 * 19 = 34 to blue and takes 1.402 * 18 = 25 from red, nearly the tint that
    // makeMoonlit gives to RGB.
    fillChroma(stage, 0x93, 0x6E);
    return kOk;
}

ZEL_WIDE void makeMoonlit(PixelRow& row) {
    for (int32_t i = 0; i < row.count; ++i) {
        // Limited before the tint is added, so the darkest result is 0, 6, 34 and not black. Luma
        // 100 gives 65, and then 41, 71 and 99.
        const int32_t light = toByte(lumaOfParts(row.at(i)) - kDusk);
        row.c[0][i] = static_cast<uint8_t>(toByte(light - 24));
        row.c[1][i] = static_cast<uint8_t>(toByte(light + 6));
        row.c[2][i] = static_cast<uint8_t>(toByte(light + 34));
    }
}

Result moonlight(Stage& stage, const Band& band) {
    if (isRgb(stage.layout)) return changeColorRows(stage.layout, band, makeMoonlit);
    return changeLumaRows(stage.layout, band, [](PixelRow& row) {
        for (int32_t i = 0; i < row.count; ++i) row.c[0][i] = static_cast<uint8_t>(toByte(row.c[0][i] - kDusk));
    });
}

// --- Fire light

Result fireLight(Stage& stage, const Band& band) {
    return changeColorRows(stage.layout, band, [](PixelRow& row) {
        const auto& part = kFireLight.part;
        for (int32_t i = 0; i < row.count; ++i) {
            // For 200, 100, 50 the parts are 60, 59 and 6. That makes a light of 125 and the
            // colour 255, 120, 0.
            const auto light = static_cast<size_t>(part[0][row.c[0][i]] + part[1][row.c[1][i]] + part[2][row.c[2][i]]);
            for (int k = 0; k < 3; ++k) row.c[k][i] = kFireLight.c[k][light];
        }
    });
}

// --- Wave: four waves of green over the range of brightness

struct WaveState : EffectState {
    Table wave;
};

Result setUpWave(Stage& stage, void* record) {
    WaveState* state;
    ZEL_TRY(makeState(stage, record, &state));
    // One wave takes 64 values, since 64 * 0.0981746875 is about two pi. The phase starts it at
    // its lowest, 42 for i = 0, and it peaks with 103 at i = 32.
    for (int32_t i = 0; i < 256; ++i)
        state->wave[static_cast<size_t>(i)] = static_cast<uint8_t>(std::sin(i * 0.0981746875 - 1.570795) * 31.0 + 73.0);
    return kOk;
}

// 24-bit pixels are weighed by the order of their bytes, so the two orders differ. All others go by colours.
Result wave(Stage& stage, const Band& band) {
    const Table& table = static_cast<const WaveState&>(*stage.state).wave;
    const bool isRedLast = stage.layout.colorId == kColorRgb24;
    return changeColorRows(stage.layout, band, [&](PixelRow& row) {
        for (int32_t i = 0; i < row.count; ++i) {
            Pixel waves = {{table[row.c[0][i]], table[row.c[1][i]], table[row.c[2][i]]}};
            // Now the first channel's wave is weighed by 3735 and the third's by 9798.
            if (isRedLast) std::swap(waves.c[0], waves.c[2]);
            const int32_t light = toByte((is24Bit(stage.layout) ? luma15(waves) : lumaOfParts(waves)) - 10);
            // The waves lie between 42 and 103, so light is at most 93. Taking away 47 can fall
            // below zero and needs the limit, while adding 32 fits a byte without one.
            row.c[0][i] = row.c[2][i] = static_cast<uint8_t>(toByte(light - 47));
            row.c[1][i] = static_cast<uint8_t>(light + 32);
        }
    });
}

// --- Single colour: shades between two colours

struct SingleColorState : EffectState {
    MIPSingleColorParam record;
    Table c[3];
};

Result setUpSingleColor(Stage& stage, void* record) {
    SingleColorState* state;
    ZEL_TRY(makeState(stage, record, &state));
    const MIPSingleColorParam& param = state->record;
    const int32_t strength = param.strength;
    for (size_t k = 0; k < 3; ++k)
        for (int32_t i = 0; i < 256; ++i) {
            // A shade of 128 is neutral: luma and RGB lose at most 1 by rounding, and chroma
            // becomes 128. For values under 128 the shade multiplies, and from there on it moves
            // them within what is left up to 255. At strength 255 a shade of 192 turns 64 into 95
            // and 200 into 226. Chroma is scaled by min(i, 255 - i), so black and white stay
            // without colour.
            const int32_t shade = param.dark[k] + (((param.light[k] - param.dark[k]) * i) >> 8);
            int32_t value;
            if (k && !isRgb(stage.layout))
                value = ((strength * std::min(i, 255 - i) * (shade - 128)) >> 15) + 128;
            else if (i < 128)
                value = ((255 - strength) * i + ((strength * i * shade) >> 7)) >> 8;
            else
                value = (255 * i + ((strength * (255 - i) * (shade - 128)) >> 7)) >> 8;
            state->c[k][static_cast<size_t>(i)] = static_cast<uint8_t>(value);
        }
    return kOk;
}

Result singleColor(Stage& stage, const Band& band) {
    // These tables fit only the layout that setUpSingleColor saw, because chroma has a formula of
    // its own there. RGB is looked up by a computed brightness, YUV by its luma.
    const auto& tables = static_cast<const SingleColorState&>(*stage.state).c;
    const auto brightness = [](const Pixel& rgb) { return static_cast<size_t>(Yuv8::luma(rgb)); };
    if (isRgb(stage.layout))
        return changeColorRows(stage.layout, band, [&](PixelRow& row) {
            for (int32_t i = 0; i < row.count; ++i) {
                const size_t light = brightness(row.at(i));
                for (int k = 0; k < 3; ++k) row.c[k][i] = tables[k][light];
            }
        });
    // Luma alone picks the three results, so the chroma that was there has no influence.
    return changePixels(
        stage.layout, band,
        [&](const auto&, Pixel& pixel, int32_t, int32_t) {
            const auto light = static_cast<size_t>(pixel.c[0]);
            for (int k = 0; k < 3; ++k) pixel.c[k] = tables[k][light];
        },
        Decides::First);
}

Result singleColor565(Stage& stage, const Band& band) {
    const auto& tables = static_cast<const SingleColorState&>(*stage.state).c;
    return changeLoose565(band, [&](Pixel& pixel, int32_t, int32_t) {
        const auto light = static_cast<size_t>(Yuv8::luma(pixel));
        for (int k = 0; k < 3; ++k) pixel.c[k] = tables[k][light];
    });
}
constexpr FastKernel kSingleColorKernels[] = {
    {[](const PixelLayout& layout) { return layout.colorId == kColorRgb565; }, singleColor565}};

}  // namespace

std::span<const Effect> monochromeEffects() {
    // Sepia, old photo and fire light need no set-up, as they use only the layout and fixed
    // numbers.
    static constexpr Effect kEffects[] = {
        {.id = kEffectGray,
         .setUp = setUpGray,
         .fast = kGrayKernels,
         .slow = gray,
         .forRgb = true,
         .forYuv = true,
         .forGray = true,
         .keepsArea = true},
        {.id = kEffectSepia, .changes = hasColors, .slow = sepia, .keepsArea = true},
        {.id = kEffectOldPhoto,
         .changes = hasColors,
         .slow = oldPhoto,
         .forRgb = true,
         .forYuv = true,
         .keepsArea = true},
        {.id = kEffectGrayNegative,
         .setUp = setUpGrayNegative,
         .slow = grayNegative,
         .forRgb = true,
         .forYuv = true,
         .forGray = true,
         .keepsArea = true},
        {.id = kEffectMoonlight,
         .setUp = setUpMoonlight,
         .slow = moonlight,
         .forRgb = true,
         .forYuv = true,
         .forGray = true,
         .keepsArea = true},
        {.id = kEffectFireLight, .changes = isRgb, .slow = fireLight, .forRgb = true, .keepsArea = true},
        {.id = kEffectWave,
         .changes = isRgb,
         .setUp = setUpWave,
         .slow = wave,
         .forRgb = true,
         .forYuv = true,
         .forGray = true},
        {.id = kEffectSingleColor,
         .recordSize = sizeof(MIPSingleColorParam),
         .changes = [](const PixelLayout& layout) { return isCameraLayout(layout) || layout.colorId == kColorRgb565; },
         .setUp = setUpSingleColor,
         .fast = kSingleColorKernels,
         .slow = singleColor},
    };
    return kEffects;
}

}  // namespace effects
