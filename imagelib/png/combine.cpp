/*
 * Converts the decoder's current row of samples to the output order and places the pixels.
 * Zm_Png_Combine_Row chooses by order, then writeNative or writeColors chooses by pixelBits a
 * small source object that answers pixel i. eachPixel works out the column of each pixel from the
 * pass and the optional column table. Sources know nothing of columns and the target nothing of
 * colours, so full rows, interlaced passes and scaled rows share the same sources. The row at `to`
 * must be kept between the passes of one line.
 */
#include "imagelib/png/decoder.h"
#include "imagelib/png/pixels.h"

// Writes a row of samples into the caller's row: each pixel of the pass to the column where it belongs, and nothing
// else, because the caller's row holds what earlier passes brought.

namespace png {
namespace {

// Samples at their full number of bits, one by one.
template <unsigned kBits>
struct PackedSamples {
    const uint8_t* samples;
    uint32_t operator[](size_t i) const {
        if constexpr (kBits == 8) return samples[i];
        // The first sample sits in the highest bits. With 2 bits, sample 5 is in byte 1 at shift
        // 4, because 5 % 4 is 1 and (3 - 1) * 2 is 4.
        constexpr size_t kInByte = 8 / kBits;
        const size_t shift = (kInByte - 1 - i % kInByte) * kBits;
        return samples[i / kInByte] >> shift & ((1u << kBits) - 1);
    }
};

// --- What a pixel is. Each of these answers pixel i in the order asked for.

template <unsigned kBits>
struct Looked {
    PackedSamples<kBits> samples;
    // Finished pixels in the output order, since they are stored as they are. There must be one
    // for each value a sample can take, 1 << kBits in all.
    const uint32_t* lookup;
    uint32_t operator()(size_t i) const { return lookup[samples[i]]; }
};

template <Order kOrder>
struct GreyWithAlpha {
    const uint8_t* samples;
    uint32_t opaque;
    Samples background;
    uint32_t operator()(size_t i) const {
        const uint32_t grey = samples[i * 2];
        return overBackground<kOrder>(grey, grey, grey, samples[i * 2 + 1], opaque, background);
    }
};

template <Order kOrder>
struct Rgb {
    const uint8_t* samples;
    uint32_t operator()(size_t i) const {
        const uint8_t* pixel = samples + i * 3;
        return packPixel<kOrder>(pixel[0], pixel[1], pixel[2]);
    }
};

template <Order kOrder>
struct RgbWithKey {
    const uint8_t* samples;
    Samples key;
    // The background, already packed, for orders that have no alpha.
    uint32_t instead;
    uint32_t operator()(size_t i) const {
        const uint8_t* pixel = samples + i * 3;
        const uint32_t color = packPixel<kOrder>(pixel[0], pixel[1], pixel[2]);
        // The key has 16-bit fields, so it is cut to 8 bits before it meets the samples. All three
        // channels must match.
        const bool transparent =
            pixel[0] == (key.red & 255) && pixel[1] == (key.green & 255) && pixel[2] == (key.blue & 255);
        // In this order the top byte is alpha: clearing it makes the pixel transparent and keeps
        // its colour, as in 0xFF302010 to 0x00302010.
        if constexpr (kOrder == kBgra) return transparent ? color & 0xFFFFFF : color;
        return transparent ? instead : color;
    }
};

template <Order kOrder>
struct Rgba {
    const uint8_t* samples;
    uint32_t opaque;
    Samples background;
    uint32_t operator()(size_t i) const {
        const uint8_t* pixel = samples + i * 4;
        return overBackground<kOrder>(pixel[0], pixel[1], pixel[2], pixel[3], opaque, background);
    }
};

template <size_t kBytes>
struct Unchanged {
    const uint8_t* samples;
    uint32_t operator()(size_t i) const {
        uint32_t pixel = 0;
        // Copied bytewise because a pixel of three bytes has no type of its own and need not be
        // aligned. Bytes that are not filled stay 0.
        std::memcpy(&pixel, samples + i * kBytes, kBytes);
        return pixel;
    }
};

// --- Where a pixel goes.

struct Target {
    // Pixel i of the pass belongs to source column pass.column + (i << pass.columnShift). Only a
    // reference is held, so the target must not outlive the pass.
    const Pass& pass;
    uint32_t pixels;          // in the row of samples
    const uint32_t* columns;  // the source column of each output column, or null: all of them
    uint32_t outputWidth;
};

// Calls `put` with the output column and the number of the pixel.
template <class Put>
inline void eachPixel(const Target& target, const Put& put) {
    const Pass& pass = target.pass;
    if (target.columns) {
        // For a pass that starts at column 4 with shift 3, the mask is 7. Source column 12 belongs
        // to it, as 12 & 7 is 4, and is pixel 12 >> 3 = 1. Output columns whose source lies in
        // another pass are left alone.
        const uint32_t between = (1u << pass.columnShift) - 1;
        for (uint32_t x = 0; x < target.outputWidth; ++x)
            if (const uint32_t column = target.columns[x]; (column & between) == pass.column)
                put(x, column >> pass.columnShift);
    } else if (pass.columnShift == 0) {
        for (size_t i = 0; i < target.pixels; ++i) put(i, i);
    } else {
        // The same rule the other way round: with column 4 and shift 3, pixels 0, 1 and 2 go to
        // columns 4, 12 and 20.
        for (size_t i = 0; i < target.pixels; ++i) put(pass.column + (i << pass.columnShift), i);
    }
}

template <size_t kBytes, class Pixel>
void writePixels(const Target& target, const Pixel& pixel, uint8_t* to) {
    eachPixel(target, [&](size_t x, size_t i) { storePixel<kBytes>(to + x * kBytes, pixel(i)); });
}

template <unsigned kBits>
void writePackedSamples(const Target& target, const uint8_t* samples, uint8_t* to) {
    const PackedSamples<kBits> source{samples};
    constexpr size_t kInByte = 8 / kBits;
    eachPixel(target, [&](size_t x, size_t i) {
        // Several output pixels share a byte, so only the bits of column x are cleared and set.
        // The shift comes from x and not from i, as a pixel may move to another place within its
        // byte. With 2 bits, x = 1 touches just the mask 0x30.
        const size_t shift = (kInByte - 1 - x % kInByte) * kBits;
        uint8_t& byte = to[x / kInByte];
        byte = static_cast<uint8_t>((byte & ~(((1u << kBits) - 1) << shift)) | source[i] << shift);
    });
}

void writeNative(const Row& row, const Target& target, uint8_t* to) {
    // Each pixel stays in its column and no earlier pass has to be kept, so the whole row can be
    // copied at once.
    if (!target.columns && target.pass.columnShift == 0) {
        std::memcpy(to, row.samples, row.bytes);
        return;
    }
    switch (row.pixelBits) {
        case 1:
            return writePackedSamples<1>(target, row.samples, to);
        case 2:
            return writePackedSamples<2>(target, row.samples, to);
        case 4:
            return writePackedSamples<4>(target, row.samples, to);
        case 8:
            return writePixels<1>(target, Unchanged<1>{row.samples}, to);
        case 16:
            return writePixels<2>(target, Unchanged<2>{row.samples}, to);
        case 24:
            return writePixels<3>(target, Unchanged<3>{row.samples}, to);
        case 32:
            return writePixels<4>(target, Unchanged<4>{row.samples}, to);
    }
}

template <Order kOrder>
void writeColors(const Decoder& decoder, const Target& target, uint8_t* to) {
    constexpr size_t kBytes = pixelBytes(kOrder);
    const Row& row = decoder.row;
    const Samples& behind = decoder.background.color;
    const uint32_t opaque = decoder.keepTransparency ? 255 : 0;
    // Up to 8 bits a pixel is a single sample, grey or index, and the lookup settles its colour.
    // Wider pixels are computed one by one.
    switch (row.pixelBits) {
        case 1:
            return writePixels<kBytes>(target, Looked<1>{{row.samples}, decoder.lookup}, to);
        case 2:
            return writePixels<kBytes>(target, Looked<2>{{row.samples}, decoder.lookup}, to);
        case 4:
            return writePixels<kBytes>(target, Looked<4>{{row.samples}, decoder.lookup}, to);
        case 8:
            return writePixels<kBytes>(target, Looked<8>{{row.samples}, decoder.lookup}, to);
        case 16: {
            // Grey is put into every channel, so that the three equal samples are mixed with three
            // equal ones and the result stays grey.
            const Samples grey = {behind.grey, behind.grey, behind.grey, behind.grey};
            return writePixels<kBytes>(target, GreyWithAlpha<kOrder>{row.samples, opaque, grey}, to);
        }
        case 24:
            // The key is ignored when there is none, or when transparency should be kept but the
            // order has no alpha to keep it in.
            if (!decoder.transparentEntries || (decoder.keepTransparency && kOrder != kBgra))
                return writePixels<kBytes>(target, Rgb<kOrder>{row.samples}, to);
            return writePixels<kBytes>(
                target,
                RgbWithKey<kOrder>{row.samples, decoder.transparent,
                                   packPixel<kOrder>(behind.red & 255, behind.green & 255, behind.blue & 255)},
                to);
        case 32:
            return writePixels<kBytes>(target, Rgba<kOrder>{row.samples, opaque, behind}, to);
    }
}

}  // namespace

// `columns` is null or has outputWidth entries that name source columns. decoder.row must hold the
// samples of just this pass, and row.width counts the pixels of the pass, not of the picture.
void Zm_Png_Combine_Row(const Decoder& decoder, const Pass& pass, const uint32_t* columns, uint8_t* to) {
    const Target target = {pass, decoder.row.width, columns, decoder.outputWidth};
    switch (decoder.order) {
        case kNative:
            return writeNative(decoder.row, target, to);
        case kRgb:
            return writeColors<kRgb>(decoder, target, to);
        case kBgr:
            return writeColors<kBgr>(decoder, target, to);
        case kBgra:
            return writeColors<kBgra>(decoder, target, to);
        case kBgr565:
            return writeColors<kBgr565>(decoder, target, to);
        case kRgb565:
            return writeColors<kRgb565>(decoder, target, to);
    }
}

}  // namespace png
