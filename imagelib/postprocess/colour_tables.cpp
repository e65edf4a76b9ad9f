#include "imagelib/postprocess/colour_tables.h"

#include <algorithm>

namespace postprocess {
namespace {

// 16.16. R = y Y + crToR Cr - redOffset, G = y Y - crToG Cr - cbToG Cb + greenOffset, B = y Y + cbToB Cb - blueOffset.
struct RgbMatrix {
    int32_t y, crToR, crToG, cbToB, cbToG, redOffset, greenOffset, blueOffset;
};
constexpr RgbMatrix kRgbMatrices[4] = {
    {76605, 105048, 53510, 132796, 25788, 14671780, 8924535, 18223517},
    {65536, 91881, 46802, 116130, 22554, 11760828, 8877496, 14864613},
    {76605, 117952, 35062, 138982, 14031, 16323497, 5058226, 19015401},
    {65536, 103206, 30677, 121609, 12275, 13210380, 5497894, 15565901},
};

// A gain of (strength + 64) / 64, so the negative half of the scale goes down to nothing.
int64_t strength(int32_t setting) { return setting >= 0 ? setting : setting >> 1; }

// a * b / 256, rounded, with halves away from 0. The products need more than 32 bits: offsets times contrast.
int64_t scaled(int64_t a, int64_t b) {
    const int64_t product = a * b;
    return product < 0 ? -((-product + 128) >> 8) : (product + 128) >> 8;
}

struct Scale {
    Adjustment adjustment;

    int64_t luma(int64_t value) const { return scaled(4 * (strength(adjustment.contrast) + 64), value); }
    int64_t chroma(int64_t value) const { return luma(scaled(4 * (strength(adjustment.saturation) + 64), value)); }

    // Saturation keeps the result for Cb = Cr = 128, contrast pivots about the middle of the range.
    int64_t offset(int64_t value, int64_t coefficient) const {
        const int64_t neutral = value + ((coefficient * (-4 * strength(adjustment.saturation))) >> 1);
        return neutral + scaled(-4 * strength(adjustment.contrast), 0x800000 - neutral);
    }
};

uint32_t field(int64_t sum) { return static_cast<uint32_t>(sum >> 12) & 0xffff; }

// Sums carry a bias, so that they stay positive. `low` is the least value that can come; what lies above it wraps.
void fillClip(uint8_t* clip, int bits, int bias, int low) {
    const int shift = 8 - bits, entries = 4096 >> shift;
    for (int i = 0; i < entries; ++i) {
        const int value = ((((i << shift) - bias - low) & 4095) + low) >> shift;
        clip[i] = static_cast<uint8_t>(std::clamp(value, 0, (1 << bits) - 1));
    }
}

}  // namespace

void makeRgbTables(const PixelLayout& source, const PixelLayout& destination, Adjustment adjustment,
                   RgbTables& tables) {
    if (source.family == Family::Grey) adjustment.contrast = adjustment.saturation = 0;
    const Scale scale{adjustment};
    const RgbMatrix& matrix = kRgbMatrices[formulaRow(source.standard)];
    const int64_t gainY = scale.luma(matrix.y), gainRed = scale.chroma(matrix.crToR);
    const int64_t gainGreenCb = scale.chroma(-matrix.cbToG), gainGreenCr = scale.chroma(-matrix.crToG);
    const int64_t gainBlue = scale.chroma(matrix.cbToB);
    const int64_t brightness = int64_t{matrix.y} * adjustment.brightness;
    const int64_t red = scale.offset(brightness - matrix.redOffset, matrix.crToR) + 0x8000;
    const int64_t green = scale.offset(brightness + matrix.greenOffset + 0x8000, -matrix.cbToG - matrix.crToG);
    const int64_t blue = scale.offset(brightness - matrix.blueOffset, matrix.cbToB) + 0x8000;

    // Fields of 5 and 6 bits have clip tables of their own; all others take 8 bits and lose the lowest.
    bool narrow = destination.bits == 16;
    for (const BitField& field : destination.field) narrow = narrow && (field.size == 5 || field.size == 6);
    int16_t* const bias = tables.bias;
    for (int c = 0; c < 3; ++c) {
        const int bits = narrow ? destination.field[c].size : 8;
        tables.clipBits[c] = static_cast<uint8_t>(bits);
        tables.clipShift[c] = static_cast<uint8_t>(28 - bits);
        tables.clipStart[c] = bits == 6 ? 512 : 0;
        bias[c] = bits == 6 ? 1152 : 512;
    }

    // Strong adjustments leave the 12 bits of a sum. Then red and blue are saturated here, as far as no luma brings
    // them back, and the clip table is laid around the values that remain.
    const int64_t most = 255 * gainY;
    const int64_t leastGreen = green + 255 * (gainGreenCb + gainGreenCr);
    const int64_t least = std::min({red, blue, leastGreen}) >> 16;
    const int64_t greatest = std::max({red + 255 * gainRed, blue + 255 * gainBlue, green}) + most;
    const bool fits = least > -511 && (greatest >> 16) < 766;
    const int brightest = static_cast<int>(most >> 16) + 1;
    const int low = fits ? -512 : static_cast<int>(std::min<int64_t>(-brightest - 3, (leastGreen >> 16) - 1)) & ~7;

    const auto biased = [&](int64_t sum, int c) {
        sum += int64_t{bias[c]} << 16;
        if (fits) return sum;
        return std::clamp(sum, int64_t{bias[c] - brightest - 2} * 65536, int64_t{bias[c] + 257} * 65536);
    };
    const int64_t biasedGreen = green + (int64_t{bias[1]} << 16);
    for (int i = 0; i < 256; ++i) {
        tables.y[i] = static_cast<uint32_t>(i * gainY << 4);
        tables.cb[i] = field(biased(blue + i * gainBlue, 2)) << 16 | field(i * gainGreenCb);
        tables.cr[i] = field(biased(red + i * gainRed, 0)) << 16 | field(biasedGreen + i * gainGreenCr);
    }
    if (narrow) {
        fillClip(tables.clip, 5, 512, low);
        fillClip(tables.clip + 512, 6, 1152, fits ? -1152 : low);
    } else {
        fillClip(tables.clip, 8, 512, low);
    }

    tables.computable = fits;
    tables.gainY = static_cast<int32_t>(gainY);
    tables.gainRed = static_cast<int32_t>(gainRed);
    tables.gainBlue = static_cast<int32_t>(gainBlue);
    tables.gainGreenCb = static_cast<int32_t>(gainGreenCb);
    tables.gainGreenCr = static_cast<int32_t>(gainGreenCr);
    tables.offsetRed = static_cast<int32_t>(biased(red, 0));
    tables.offsetGreen = static_cast<int32_t>(biasedGreen);
    tables.offsetBlue = static_cast<int32_t>(biased(blue, 2));
}

void makeYuvMap(uint32_t sourceStandard, uint32_t destinationStandard, Adjustment adjustment, YuvMap& map) {
    const Scale scale{adjustment};
    const int64_t brightness = int64_t{adjustment.brightness} * 65536;
    const bool fromFull = sourceStandard & 2, toFull = destinationStandard & 2;
    int64_t lumaGain = 0x10000, lumaOffset = 0, chromaGain = 0x10000, chromaOffset = 0;
    if (!fromFull && toFull) {  // 256 / 219 and 256 / 224
        lumaGain = 0x12b40, lumaOffset = -0x12b400, chromaGain = 0x12495, chromaOffset = -0x124924;
    } else if (fromFull && !toFull) {
        lumaGain = 0xdb02, lumaOffset = 0x100000, chromaGain = 0xe000, chromaOffset = 0x100000;
    }
    const int64_t luma = scale.luma(lumaGain), lumaStart = scale.offset(lumaOffset + brightness, 0) + 0x8000;
    const int64_t chroma = scale.chroma(chromaGain), chromaStart = scale.offset(chromaOffset, chromaGain) + 0x8000;
    for (int i = 0; i < 256; ++i) {
        map.luma[i] = static_cast<uint8_t>(std::clamp<int64_t>((lumaStart + i * luma) >> 16, 0, 255));
        map.chroma[i] = static_cast<uint8_t>(std::clamp<int64_t>((chromaStart + i * chroma) >> 16, 0, 255));
    }
}

}  // namespace postprocess
