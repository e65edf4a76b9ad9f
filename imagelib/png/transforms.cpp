/*
 * Converts the row in decoder.row from one pixel format to another. A converter returns 0 and
 * changes nothing if the format is not one it handles; otherwise it edits through editRow and
 * describes the new format in decoder.row, where the next converter finds it, so the order of
 * calls matters. Several share rewrite, which unpacks a pixel, changes it and packs it again.
 * Zmc_FillRow and Zmc_FillBuf instead convert a row in the caller's memory.
 */
#include "imagelib/png/transforms.h"

#include <algorithm>
#include <cstring>
#include <utility>

#include "imagelib/png/decoder.h"
#include "imagelib/png/pixels.h"

using png::Decoder;
using png::kFailure;
using png::Row;

namespace {

using Pixel = uint16_t[4];  // grey, grey and alpha, RGB, or RGB and alpha

Row described(const Row& row, uint8_t colorType, uint8_t bitDepth, uint8_t channels) {
    const auto pixelBits = static_cast<uint8_t>(bitDepth * channels);
    // Rounded up to whole bytes: 5 samples of 2 bits take 2. The product is formed in 64 bits,
    // since a wide row can have more bits than 32 can count.
    const auto bytes = static_cast<size_t>((uint64_t{row.width} * pixelBits + 7) / 8);
    return {row.samples, row.width, bytes, colorType, bitDepth, channels, pixelBits};
}

uint16_t sampleAt(const Row& row, size_t i) {
    if (row.bitDepth == 16) return static_cast<uint16_t>(row.samples[i * 2] << 8 | row.samples[i * 2 + 1]);
    // The first sample sits in the highest bits. At depth 2, i = 5 is in byte 1, shifted by (3 -
    // 1) * 2 = 4; at depth 8 the shift is 0.
    const size_t inByte = 8 / row.bitDepth, shift = (inByte - 1 - i % inByte) * row.bitDepth;
    return row.samples[i / inByte] >> shift & ((1 << row.bitDepth) - 1);
}

void setSample(const Row& row, size_t i, uint16_t value) {
    if (row.bitDepth == 16) {
        row.samples[i * 2] = static_cast<uint8_t>(value >> 8);
        row.samples[i * 2 + 1] = static_cast<uint8_t>(value);
        return;
    }
    const size_t inByte = 8 / row.bitDepth, shift = (inByte - 1 - i % inByte) * row.bitDepth;
    // Only the sample's own bits change. value must fit the depth, or it would spill into its
    // neighbours.
    const int mask = ((1 << row.bitDepth) - 1) << shift;
    uint8_t& byte = row.samples[i / inByte];
    byte = static_cast<uint8_t>((byte & ~mask) | value << shift);
}

// Rewrites the row in place, so growing pixels go from the last to the first.
template <class Change>
uint32_t rewrite(Decoder& decoder, uint8_t colorType, uint8_t bitDepth, uint8_t channels, const Change& change) {
    const Row wanted = described(decoder.row, colorType, bitDepth, channels);
    if (!png::editRow(decoder, wanted.bytes)) return kFailure;
    // Taken after editRow, which may have moved the samples; wanted was needed only for its size.
    const Row from = decoder.row, to = described(from, colorType, bitDepth, channels);
    // From RGB to RGBA, pixel 0 written first would cover byte 3, the red of pixel 1 not yet read.
    const bool grows = to.pixelBits > from.pixelBits;
    for (size_t n = 0; n < from.width; ++n) {
        const size_t i = grows ? from.width - 1 - n : n;
        Pixel pixel = {};
        for (size_t c = 0; c < from.channels; ++c) pixel[c] = sampleAt(from, i * from.channels + c);
        change(pixel);
        for (size_t c = 0; c < channels; ++c) setSample(to, i * channels + c, pixel[c]);
    }
    // Only now, because isTransparent reads the old depth and channels from decoder.row while
    // change runs.
    decoder.row = to;
    return 0;
}

bool hasRow(const Decoder* decoder) { return decoder && decoder->row.samples; }
bool isGrey(const Row& row) { return row.channels == 1 && row.colorType == png::kGrey; }
uint16_t mostOf(const Row& row) { return static_cast<uint16_t>((1 << row.bitDepth) - 1); }

// Transparent colours are kept with 8 bits at most.
bool isTransparent(const Decoder& decoder, const Pixel& pixel) {
    const png::Samples& key = decoder.transparent;
    // At 16 bits only the high byte is compared, so 0x1234 and 0x12FF both match a key of 0x12.
    const int shift = decoder.row.bitDepth == 16 ? 8 : 0;
    if (decoder.row.channels == 1) return pixel[0] >> shift == key.grey;
    return pixel[0] >> shift == (key.red & 255) && pixel[1] >> shift == (key.green & 255) &&
           pixel[2] >> shift == (key.blue & 255);
}

template <png::Order kOrder>
uint32_t pack565(Decoder* decoder) {
    if (!hasRow(decoder)) return kFailure;
    const Row& row = decoder->row;
    if (row.bitDepth != 8 || row.channels < 3) return 0;
    if (!png::editRow(*decoder, 0)) return kFailure;
    // Two bytes are written for at least three read, so going forward never covers a pixel still
    // to come.
    for (size_t i = 0; i < row.width; ++i) {
        const uint8_t* pixel = row.samples + i * row.channels;
        png::storePixel<2>(row.samples + i * 2, png::packPixel<kOrder>(pixel[0], pixel[1], pixel[2]));
    }
    // No other conversion takes such pixels for its own.
    decoder->row = {row.samples, row.width, size_t{row.width} * 2, png::kTrueColor, 5, 1, 16};
    return 0;
}

}  // namespace

uint32_t Zm_Png_16_To_8(ZMCPngHandle decoder) {
    if (!hasRow(decoder)) return kFailure;
    if (decoder->row.bitDepth != 16) return 0;
    uint8_t* const samples = png::editRow(*decoder, 0);
    if (!samples) return kFailure;
    const Row& row = decoder->row;
    decoder->row = described(row, row.colorType, 8, row.channels);
    // row refers to decoder->row, so bytes already counts 8-bit samples. The even bytes are the
    // high ones: 0x12FF becomes 0x12, without rounding.
    for (size_t i = 0; i < row.bytes; ++i) samples[i] = samples[i * 2];
    return 0;
}

uint32_t Zm_Png_Expand_Plte(ZMCPngHandle decoder) {
    if (!hasRow(decoder)) return kFailure;
    if (decoder->row.colorType != png::kIndexed) return 0;
    return rewrite(*decoder, png::kTrueColorAlpha, 8, 4, [&](Pixel& pixel) {
        const png::PaletteEntry& entry = decoder->palette[pixel[0]];
        // Entries past transparentEntries are opaque: with 3 of them, index 3 gets 255. Worked out
        // before pixel[0], the index, is overwritten.
        const uint8_t alpha = pixel[0] < decoder->transparentEntries ? entry.alpha : 255;
        pixel[0] = entry.red;
        pixel[1] = entry.green;
        pixel[2] = entry.blue;
        pixel[3] = alpha;
    });
}

uint32_t Zm_Png_Expand(ZMCPngHandle decoder) {
    if (!hasRow(decoder)) return kFailure;
    const Row& row = decoder->row;
    const bool grey = isGrey(row);
    if (!grey && !(row.colorType == png::kTrueColor && row.channels == 3)) return 0;
    const auto depth = std::max<uint8_t>(row.bitDepth, 8);
    // Divides evenly: 255, 85 and 17 for 1, 2 and 4 bits, so full white stays full.
    const auto scale = static_cast<uint16_t>(row.bitDepth < 8 ? 255 / mostOf(row) : 1);
    const auto opaque = static_cast<uint16_t>((1 << depth) - 1);
    const bool keyed = decoder->transparentEntries != 0;
    const uint8_t type = !keyed ? row.colorType : uint8_t{grey ? png::kGreyAlpha : png::kTrueColorAlpha};
    const auto channels = static_cast<uint8_t>(row.channels + keyed);
    const uint8_t colors = row.channels;
    return rewrite(*decoder, type, depth, channels, [&](Pixel& pixel) {
        // The key is in unscaled samples, so it is compared before scaling. Scaling pixel[0] is
        // enough, because PNG has no RGB below 8 bits.
        if (keyed) pixel[colors] = isTransparent(*decoder, pixel) ? 0 : opaque;
        pixel[0] = static_cast<uint16_t>(pixel[0] * scale);
    });
}

uint32_t Zm_Png_Rgb_Gray(ZMCPngHandle decoder) {
    if (!hasRow(decoder)) return kFailure;
    const Row& row = decoder->row;
    if (row.channels < 3) return 0;
    // BT.601, in fractions of 15 bits.
    constexpr uint32_t kRed = 9798, kGreen = 19235, kBlue = 3735;
    const bool alpha = row.channels == 4;
    return rewrite(*decoder, alpha ? png::kGreyAlpha : png::kGrey, row.bitDepth, alpha ? 2 : 1, [&](Pixel& pixel) {
        // The weights add up to 32768, so white stays white, and 65535 * 32768 still fits 32 bits.
        // Pure red 255 gives 76.
        pixel[0] = static_cast<uint16_t>((pixel[0] * kRed + pixel[1] * kGreen + pixel[2] * kBlue) >> 15);
        pixel[1] = pixel[3];
    });
}

uint32_t Zm_Png_Gray_Rgb(ZMCPngHandle decoder) {
    if (!hasRow(decoder)) return kFailure;
    const Row& row = decoder->row;
    if (row.bitDepth < 8 || (!isGrey(row) && row.colorType != png::kGreyAlpha)) return 0;
    const bool alpha = row.channels == 2;
    return rewrite(*decoder, alpha ? png::kTrueColorAlpha : png::kTrueColor, row.bitDepth, alpha ? 4 : 3,
                   [&](Pixel& pixel) {
                       // Moved first, because the next line overwrites the alpha in slot 1.
                       pixel[3] = pixel[1];
                       pixel[1] = pixel[2] = pixel[0];
                   });
}

uint32_t Zm_Png_Rgb565(ZMCPngHandle decoder) { return pack565<png::kRgb565>(decoder); }
uint32_t Zm_Png_Bgr565(ZMCPngHandle decoder) { return pack565<png::kBgr565>(decoder); }

uint32_t Zm_Png_Bgr(ZMCPngHandle decoder) {
    if (!hasRow(decoder)) return kFailure;
    const Row& row = decoder->row;
    if (row.bitDepth != 8 || row.channels < 3) return 0;
    // The colour type does not record the swap: a second call undoes it, and Zm_Png_Rgb_Gray or
    // Zm_Png_Bkgd afterwards would take blue for red.
    return rewrite(*decoder, row.colorType, 8, row.channels, [](Pixel& pixel) { std::swap(pixel[0], pixel[2]); });
}

uint32_t Zm_Png_Filler(ZMCPngHandle decoder) {
    if (!hasRow(decoder)) return kFailure;
    const Row& row = decoder->row;
    if (row.bitDepth < 8 || (!isGrey(row) && row.channels != 3)) return 0;
    // 257 repeats the byte in both halves: 0x80 becomes 0x8080.
    const auto filler = static_cast<uint16_t>(row.bitDepth == 16 ? decoder->filler * 257 : decoder->filler);
    const uint8_t colors = row.channels;
    // The colour type stays, so Zm_Png_Bkgd does not take the new channel for alpha, and a second
    // call adds nothing.
    return rewrite(*decoder, row.colorType, row.bitDepth, static_cast<uint8_t>(colors + 1), [&](Pixel& pixel) {
        if (!decoder->fillerAfter) std::memmove(pixel + 1, pixel, colors * sizeof pixel[0]);
        pixel[decoder->fillerAfter ? colors : 0] = filler;
    });
}

uint32_t Zm_Png_Bkgd(ZMCPngHandle decoder) {
    if (!hasRow(decoder)) return kFailure;
    const Row& row = decoder->row;
    const bool alpha = row.colorType == png::kGreyAlpha || row.colorType == png::kTrueColorAlpha;
    const bool keyed = decoder->transparentEntries && (isGrey(row) || row.channels >= 3);
    if (!alpha && !keyed) return 0;
    const auto colors = static_cast<uint8_t>(row.channels >= 3 ? 3 : 1);
    const uint32_t most = mostOf(row);
    const png::Samples& behind = decoder->background.color;
    const uint32_t samples[3] = {colors == 1 ? behind.grey : behind.red, behind.green, behind.blue};
    Pixel background;
    // The low 8 bits are spread to the row's depth: 128 becomes 128 * 65535 / 255 = 32896 at 16
    // bits.
    for (size_t c = 0; c < 3; ++c) background[c] = static_cast<uint16_t>((samples[c] & 255) * most / 255);
    return rewrite(*decoder, colors == 1 ? png::kGrey : png::kTrueColor, row.bitDepth, colors, [&](Pixel& pixel) {
        const uint32_t cover = alpha ? pixel[colors] : isTransparent(*decoder, pixel) ? 0 : most;
        // Half of most rounds the quotient: 200 over 100 with cover 128 gives (25600 + 12700 +
        // 127) / 255 = 150. At 16 bits the sum is at most 65535 * 65535 + 32767, which just fits
        // 32 bits.
        for (size_t c = 0; c < colors; ++c)
            pixel[c] = static_cast<uint16_t>((pixel[c] * cover + background[c] * (most - cover) + most / 2) / most);
    });
}

uint32_t Zmc_FillRow(ZMCPngHandle decoder, uint8_t* row) {
    if (!decoder || !row) return kFailure;
    if (decoder->order == png::kNative) return 0;
    const png::Header& header = decoder->header;
    // At most 8 bits a sample, since Zm_Png_Read_Row narrows 16-bit rows before it hands them out.
    const Row native = described({row, header.width, 0, 0, 0, 0, 0}, header.colorType,
                                 std::min<uint8_t>(header.bitDepth, 8), header.channels);
    // Zm_Png_Combine_Row writes into row, so it reads from a copy. row needs room for the
    // converted pixels.
    const png::Block copy = png::allocateBlock(*decoder, native.bytes);
    if (!copy) return kFailure;
    std::memcpy(copy.get(), row, native.bytes);
    const Row last = decoder->row;
    decoder->row = native;
    decoder->row.samples = copy.get();
    Zm_Png_Combine_Row(*decoder, png::kWholePicture, nullptr, row);
    // decoder->row must not keep pointing at copy, which is released on return.
    decoder->row = last;
    return 0;
}

uint32_t Zmc_FillBuf(ZMCPngHandle decoder, uint8_t* row) {
    if (!decoder || !row) return kFailure;
    const unsigned bits = decoder->info.bitsPerPixel;
    if (bits != 1 && bits != 4 && bits != 8) return 0;
    const size_t width = decoder->header.width, bytes = (width * bits + 7) / 8;
    // From a copy at the end, the pixels never overtake the samples.
    uint8_t* const samples = row + width * 3 - bytes;
    std::memmove(samples, row, bytes);
    const Row indices = {samples, decoder->header.width,     bytes, png::kIndexed, static_cast<uint8_t>(bits),
                         1,       static_cast<uint8_t>(bits)};
    for (size_t i = 0; i < width; ++i) {
        const png::PaletteEntry& entry = decoder->palette[sampleAt(indices, i)];
        png::storePixel<3>(row + i * 3, png::packPixel<png::kBgr>(entry.red, entry.green, entry.blue));
    }
    return 0;
}
