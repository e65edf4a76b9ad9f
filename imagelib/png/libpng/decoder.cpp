/*
 * Decodes PNG through libpng, line by line, at full size or shrunk. Opening a decoder reads the
 * chunks ahead of the pixels; after that the output size and the channel order can be chosen, and
 * then lines are fetched, for an interlaced picture once per pass. The decode record carries the
 * state between calls: the place in the current pass, the output size and the first failure, which
 * blocks later reading. The component at the end wraps the same functions, translating property
 * ids and line pitches.
 */
#include <algorithm>

#include "imagelib/components/instance.h"
#include "imagelib/components/stream_reader.h"
#include "imagelib/pixels/color_id.h"
#include "imagelib/png/libpng/guard.h"
#include "imagelib/png/libpng/libpng_codec.h"

// The pixels that our own PNG decoder is measured against. Shrinking takes the nearest pixel.

struct PNGDecodeRecord {
    png_structp png = nullptr;
    png_infop info = nullptr;
    // Belongs to the caller; nothing here closes it.
    MStreamHandle stream = nullptr;
    uint32_t horizontalResolution = 0;
    uint32_t verticalResolution = 0;
    // 7 for an interlaced picture, otherwise 1. Each pass delivers `height` rows.
    int32_t passes = 1;
    uint32_t width = 0, height = 0;  // of the picture
    uint32_t bits = 0;               // of a pixel as libpng delivers it
    int32_t row = 0;                 // the next one that libpng delivers, in its pass
    int32_t outputWidth = 0, outputHeight = 0;
    int32_t outputRow = 0;
    // Output size over picture size, at most 1. Exactly 1.0 means that rows go straight into the
    // caller's pixels.
    double scale = 1.0;
    // One row at full width, needed for shrinking; PNG_DecodeSetDimension reserves it.
    Block sourceRow;
    // Set with the first row. Until then the channel order can still change.
    bool begun = false;
    bool redFirst = false;
    // The first failure stays, and attempt() answers it from then on.
    uint32_t failure = kOk;
};

namespace {

// The first four of the eight signature bytes, read as a big-endian number.
constexpr uint32_t kSignature = 0x89504E47;

void read(png_structp png, png_bytep data, png_size_t bytes) {
    auto& decoder = *static_cast<PNGDecodeRecord*>(png_get_io_ptr(png));
    // png_error does not return, so libpng never goes on with a buffer that is filled in part.
    if (MStreamRead(decoder.stream, data, uint32_t(bytes)) != bytes) png_error(png, "read");
}

// Runs libpng calls under pngSucceeds, which turns an error inside them into kFailed. After a
// failure the work is skipped, because libpng's state can't be relied on any more.
template <class Work>
Result attempt(PNGDecodeRecord& decoder, Work work) {
    if (decoder.failure == kOk && !pngSucceeds(decoder.png, work)) decoder.failure = kFailed;
    return decoder.failure;
}

void readHeader(PNGDecodeRecord& decoder) {
    // PNG_DecodeInit has already taken four signature bytes from the stream, so libpng must look
    // for the other four only.
    png_set_sig_bytes(decoder.png, 4);
    png_read_info(decoder.png, decoder.info);
    decoder.horizontalResolution = png_get_x_pixels_per_meter(decoder.png, decoder.info);
    decoder.verticalResolution = png_get_y_pixels_per_meter(decoder.png, decoder.info);
    // Leaves at most 8 bits per channel, hence at most 32 per pixel.
    if (png_get_bit_depth(decoder.png, decoder.info) == 16) png_set_strip_16(decoder.png);
    decoder.passes = png_set_interlace_handling(decoder.png);
    // Must come after the transformations and before the questions below, which then describe the
    // delivered rows: RGBA with 16 bits per channel counts 32 bits here and not 64.
    png_read_update_info(decoder.png, decoder.info);
    decoder.width = png_get_image_width(decoder.png, decoder.info);
    decoder.height = png_get_image_height(decoder.png, decoder.info);
    decoder.bits = uint32_t(png_get_bit_depth(decoder.png, decoder.info)) * png_get_channels(decoder.png, decoder.info);
    decoder.outputWidth = int32_t(decoder.width);
    decoder.outputHeight = int32_t(decoder.height);
}

// Reads the next row of the current pass. The row counter falls back to 0 after the last one, so 0
// means that a pass is about to start; readShrunk relies on this.
Result readRow(PNGDecodeRecord& decoder, uint8_t* pixels) {
    const Result result = attempt(decoder, [&decoder, pixels] {
        // Blue comes first unless PNG_DecodeSetRGBInvert was called before the first row. `begun`
        // keeps the request from being made twice.
        if (!decoder.begun && !decoder.redFirst) png_set_bgr(decoder.png);
        decoder.begun = true;
        png_read_row(decoder.png, pixels, nullptr);
    });
    if (result == kOk && ++decoder.row == int32_t(decoder.height)) decoder.row = 0;
    return result;
}

// Empty pixels leave the line alone, so that the passes of an interlaced picture add up.
void shrinkRow(const PNGDecodeRecord& decoder, const uint8_t* from, uint8_t* to) {
    const uint32_t bits = decoder.bits;
    for (uint32_t x = 0; x < uint32_t(decoder.outputWidth); ++x) {
        // Nearest pixel to the left: at scale 0.4, output pixel 1 takes source pixel 2 (2.5 cut
        // off). The bound keeps the index inside the row whatever the division rounds to.
        const uint32_t source = std::min(uint32_t(x / decoder.scale), decoder.width - 1);
        if (bits >= 8) {
            // Zero is tested per byte and not per pixel. A real zero can't be told from a pixel
            // that this pass lacks, so the caller's line has to be zero before the first pass.
            for (uint32_t i = 0; i < bits / 8; ++i)
                if (const uint8_t byte = from[size_t(source) * bits / 8 + i]) to[size_t(x) * bits / 8 + i] = byte;
        } else {
            // Packed pixels start at the high bits. With 2 bits, pixel 5 lies in byte 1, and the
            // shift is 8 - 2 - 10 % 8 = 4.
            const uint32_t value = from[source * bits / 8] >> (8 - bits - source * bits % 8) & ((1u << bits) - 1);
            // Combined with what is there, since neighbours share the byte and earlier passes may
            // have filled it.
            to[x * bits / 8] |= uint8_t(value << (8 - bits - x * bits % 8));
        }
    }
}

Result readShrunk(PNGDecodeRecord& decoder, uint8_t* pixels, int32_t* position) {
    if (decoder.outputRow == 0 || decoder.outputRow >= decoder.outputHeight) {
        // What the last line left of its pass.
        while (decoder.row != 0) ZEL_TRY(readRow(decoder, decoder.sourceRow.data()));
        decoder.outputRow = 0;
    }
    const int32_t source = std::min(int32_t(decoder.outputRow / decoder.scale), int32_t(decoder.height) - 1);
    // The counter stands one past the row just read, so the loop ends with `source` in the buffer.
    // A counter of 0 means that the pass ended with this row.
    do {
        // In an interlaced pass libpng writes just the pixels of that pass. Without clearing,
        // pixels of the row before would be taken for new ones.
        MMemSet(decoder.sourceRow.data(), 0, decoder.sourceRow.size());
        ZEL_TRY(readRow(decoder, decoder.sourceRow.data()));
    } while (decoder.row != 0 && decoder.row <= source);
    shrinkRow(decoder, decoder.sourceRow.data(), pixels);
    *position = decoder.outputRow++;
    return kOk;
}

bool hasTransparency(const PNGDecodeRecord& decoder) {
    // 16 bits can only be gray with alpha, as readHeader cuts channels down to 8 bits.
    // Transparency of a palette or of a single colour shows in tRNS.
    return png_get_valid(decoder.png, decoder.info, PNG_INFO_tRNS) || decoder.bits == 32 || decoder.bits == 16;
}

}  // namespace

// Reads size and depth straight from the header bytes, without libpng. It works from offset 0 and
// puts the stream back there, not to where it stood before.
Result PNG_GetInfoFromFile(MStreamHandle stream, int32_t* width, int32_t* height, int32_t* bitsPerPixel) {
    if (!stream || !width || !height || !bitsPerPixel) return kBadArgument;
    // The colour type, the last byte needed, lies at offset 25.
    if (MStreamGetSize(stream) < 26) return kUnsupported;
    StreamReader in(stream);
    in.setBigEndian(true);
    in.seek(0);
    if (in.u32() != kSignature) return in.failure() ? in.failure() : kUnsupported;
    // Skips the 8 signature bytes and the length and type of the first chunk.
    in.seek(16);
    *width = int32_t(in.u32());
    *height = int32_t(in.u32());
    const uint8_t depth = in.u8(), colorType = in.u8();
    in.seek(0);
    // Depth is capped at 8 to match what readHeader makes libpng deliver: 16-bit RGBA gives 8 * 4
    // = 32. Palette pixels count as one channel.
    const int32_t channels = colorType == 0 || colorType == 3 ? 1 : colorType == 4 ? 2 : colorType == 6 ? 4 : 3;
    *bitsPerPixel = std::min<int32_t>(depth, 8) * channels;
    return in.failure();
}

// Expects the stream at the start of the signature. On success the caller owns the decoder and
// ends it with PNG_DecodeUninit; on failure the handle stays null once the arguments have been
// accepted.
Result PNG_DecodeInit(MStreamHandle stream, PNGDecodeHandle* decoder) {
    if (!stream || !decoder) return kBadArgument;
    *decoder = nullptr;
    StreamReader in(stream);
    in.setBigEndian(true);
    if (in.u32() != kSignature) return kUnsupported;
    auto* made = makeIn<PNGDecodeRecord>(nullptr);
    if (!made) return kNoMemory;
    made->stream = stream;
    made->png = png_create_read_struct(PNG_LIBPNG_VER_STRING, nullptr, pngFail, pngIgnore);
    made->info = made->png ? png_create_info_struct(made->png) : nullptr;
    // Stands if either of the two libpng structures could not be made.
    Result result = kNoMemory;
    if (made->info) {
        png_set_read_fn(made->png, made, read);
        result = attempt(*made, [made] { readHeader(*made); });
    }
    if (result != kOk) {
        png_destroy_read_struct(&made->png, &made->info, nullptr);
        destroyIn(nullptr, made);
        return result;
    }
    *decoder = made;
    return kOk;
}

// Fits the picture into the wanted box, keeps its proportions, never enlarges it, and writes the
// resulting size back. For 400 x 200 in a box of 100 x 100 the scale is 0.25 and the result 100 x
// 50. A size that isn't positive just asks for the full one and changes nothing in the decoder.
Result PNG_DecodeSetDimension(PNGDecodeHandle decoder, int32_t* width, int32_t* height) {
    if (!decoder || !width || !height) return kBadArgument;
    const auto full = __tag_size{int32_t(decoder->width), int32_t(decoder->height)};
    if (*width <= 0 || *height <= 0) {
        *width = full.cx;
        *height = full.cy;
        return kOk;
    }
    const double scale = std::min({double(*width) / full.cx, double(*height) / full.cy, 1.0});
    // Comes before the fields change, so a lack of memory leaves the old size in force. Rows are
    // padded to 4 bytes: 10 pixels of 24 bits take 32 bytes.
    if (!decoder->sourceRow.reserve((size_t(full.cx) * decoder->bits + 31) / 32 * 4)) return kNoMemory;
    decoder->scale = scale;
    // At least 1, so a very long, thin picture doesn't vanish.
    decoder->outputWidth = *width = std::max(toI32(scale * full.cx + 0.5), 1);
    decoder->outputHeight = *height = std::max(toI32(scale * full.cy + 0.5), 1);
    return kOk;
}

// Delivers lines in sequence, each padded to 4 bytes. An interlaced picture needs `passes` times
// its output height in lines, with the same pixels handed in again for each pass so that they fill
// up. If a line fails, `*read` tells how many came before it.
Result PNG_DecodeScanLines(PNGDecodeHandle decoder, uint8_t* pixels, int32_t rows, int32_t* position, int32_t* read) {
    if (!decoder || !pixels || rows < 1 || !position || !read) return kBadArgument;
    *read = 0;
    const size_t rowBytes = (size_t(decoder->outputWidth) * decoder->bits + 31) / 32 * 4;
    for (; *read < rows; ++*read, pixels += rowBytes) {
        // Kept first, because readRow moves the counter on.
        const int32_t row = decoder->row;
        ZEL_TRY(decoder->scale == 1.0 ? readRow(*decoder, pixels) : readShrunk(*decoder, pixels, position));
        if (decoder->scale == 1.0) *position = row;
    }
    return kOk;
}

Result PNG_DecodeGetInfoHeader(PNGDecodeHandle decoder, MBitmapInfoHeader* header) {
    if (!decoder || !header) return kBadArgument;
    *header = {};
    header->size = sizeof(*header);
    header->width = decoder->outputWidth;
    header->height = decoder->outputHeight;
    header->planes = 1;
    header->bitsPerPixel = uint16_t(decoder->bits);
    header->imageSize = uint32_t((uint64_t(decoder->outputWidth) * decoder->bits + 31) / 32 * 4 * decoder->height);
    header->horizontalResolution = int32_t(decoder->horizontalResolution);
    header->verticalResolution = int32_t(decoder->verticalResolution);
    return kOk;
}

Result PNG_DecodeGetPngInfo(PNGDecodeHandle decoder, PNGInfo* info) {
    if (!decoder || !info) return kBadArgument;
    uint32_t paletteBytes = 0;
    // Without a palette buffer this call just answers the size, at 4 bytes per entry.
    PNG_DecodeGetColorTab(decoder, nullptr, &paletteBytes);
    *info = {decoder->passes > 1,
             uint32_t(decoder->passes),
             uint32_t(decoder->outputHeight),
             uint32_t(decoder->outputWidth),
             decoder->bits,
             png_get_bit_depth(decoder->png, decoder->info),
             paletteBytes / 4,
             uint32_t(png_get_rowbytes(decoder->png, decoder->info)),
             decoder->horizontalResolution,
             decoder->verticalResolution,
             hasTransparency(*decoder)};
    return kOk;
}

// Writes 4 bytes per entry in the channel order that holds at this moment, then alpha. Call it
// with a null palette first to learn the size; the room behind `palette` isn't checked here.
Result PNG_DecodeGetColorTab(PNGDecodeHandle decoder, uint8_t* palette, uint32_t* bytes) {
    if (!decoder || !bytes) return kBadArgument;
    png_colorp colors = nullptr;
    png_bytep alphas = nullptr;
    // libpng leaves these alone when the chunk is missing, so the zeros stand for no palette and
    // no alphas.
    int entries = 0, alphaCount = 0;
    png_get_PLTE(decoder->png, decoder->info, &colors, &entries);
    png_get_tRNS(decoder->png, decoder->info, &alphas, &alphaCount, nullptr);
    *bytes = uint32_t(entries) * 4;
    if (!palette) return kOk;
    for (int i = 0; i < entries; ++i, palette += 4) {
        const png_color& color = colors[i];
        palette[0] = decoder->redFirst ? color.red : color.blue;
        palette[1] = color.green;
        palette[2] = decoder->redFirst ? color.blue : color.red;
        // tRNS may be shorter than the palette. With 16 colours and 3 alphas, entries 3 to 15 are
        // opaque.
        palette[3] = alphas && i < alphaCount ? alphas[i] : 255;
    }
    return kOk;
}

// Counts for the pixels if called before the first row, and for the palette from the next
// PNG_DecodeGetColorTab.
Result PNG_DecodeSetRGBInvert(PNGDecodeHandle decoder) {
    if (!decoder) return kBadArgument;
    decoder->redFirst = true;
    return kOk;
}

Result PNG_DecodeUninit(PNGDecodeHandle decoder) {
    if (!decoder) return kBadArgument;
    // The result is dropped: the pixels are already with the caller, and the decoder must be freed
    // either way.
    attempt(*decoder, [decoder] { png_read_end(decoder->png, nullptr); });
    png_destroy_read_struct(&decoder->png, &decoder->info, nullptr);
    destroyIn(nullptr, decoder);
    return kOk;
}

// --- The component

namespace {

struct PngDecoder : ComponentInstance {
    // Null until init has succeeded; the other calls check it.
    PNGDecodeHandle decoder = nullptr;
    __tag_size outputSize = {}, size = {};
    // As computed from the header, for the question about the source colour.
    int32_t bits = 0;
};

PngDecoder& self(MComponentHandle component) { return *static_cast<PngDecoder*>(component); }

Result init(MComponentHandle component, void* source) {
    if (!component || !source) return kBadArgument;
    PngDecoder& decoder = self(component);
    const auto stream = static_cast<MStreamHandle>(source);
    // PNG_GetInfoFromFile moves the stream, while PNG_DecodeInit reads from wherever it stands, so
    // the place is restored between them.
    const uint32_t position = MStreamTell(stream);
    ZEL_TRY(PNG_GetInfoFromFile(stream, &decoder.size.cx, &decoder.size.cy, &decoder.bits));
    if (MStreamSeek(stream, kFromStart, int32_t(position)) != 0) return kSeekFailed;
    decoder.outputSize = decoder.size;
    return PNG_DecodeInit(stream, &decoder.decoder);
}

Result destroy(MComponentHandle component) {
    if (!component) return kBadArgument;
    PngDecoder& decoder = self(component);
    // Null if init was not called or failed; the instance has to go all the same.
    if (decoder.decoder) PNG_DecodeUninit(decoder.decoder);
    destroyInstance(&decoder);
    return kOk;
}

// A palette makes a difference up to 8 bits. 0 stands for a depth without a colour id, which
// getProp reports as kFailed.
uint32_t nativeColor(int32_t bits, bool hasPalette) {
    switch (bits) {
        case 1:
            return hasPalette ? kOldIndex1 : kOldGray1;
        case 2:
            return hasPalette ? kOldIndex2 : kOldGray2;
        case 4:
            return hasPalette ? kOldIndex4 : kOldGray4;
        case 8:
            return hasPalette ? kOldIndex8 : kOldGray8;
        case 16:
            return kOldGrayAlpha16;
        case 24:
            return kOldBgr24;
        case 32:
            return kOldBgra32;
        default:
            return 0;
    }
}

// Some facts answer 0 and write nothing when they are asked for with another size.
template <class Value>
Result giveLeniently(const Value& from, void* value, int32_t size) {
    giveValue(from, value, size);
    return kOk;
}

Result getProp(MComponentHandle component, uint32_t id, void* value, int32_t size) {
    if (!component || !value) return kBadArgument;
    const PngDecoder& decoder = self(component);
    if (!decoder.decoder) return kNotReady;
    PNGInfo info;
    PNG_DecodeGetPngInfo(decoder.decoder, &info);
    switch (id) {
        case kPropLevel:
            return giveValue(1u, value, size);
        case kPropImageSize:
            return giveValue(decoder.size, value, size);
        // In bytes and not in entries: 16 colours answer 64.
        case kPropPaletteCount:
            return giveValue(info.paletteEntries * 4, value, size);
        case kPropPalette: {
            uint32_t bytes = 0;
            // PNG_DecodeGetColorTab can't see how much room there is, so it is checked here.
            if (size < int32_t(info.paletteEntries * 4)) return kBadArgument;
            return PNG_DecodeGetColorTab(decoder.decoder, static_cast<uint8_t*>(value), &bytes);
        }
        case kPropProgress:
        case kPropRegion:
            return kUnsupported;
        case kPropBitsPerPixel:
            return giveLeniently(info.bitsPerPixel, value, size);
        case kPropOutputSize:
            return giveValue(decoder.outputSize, value, size);
        case kPropSourceColor: {
            const uint32_t color = nativeColor(decoder.bits, info.paletteEntries != 0);
            const Result result = giveValue(color, value, size);
            return result ? result : color ? kOk : kFailed;
        }
        case 0x1009:
            return giveValue(1u, value, size);
        case kPropHasAlpha:
        case kPropTransparentColor:
            return giveLeniently(info.hasTransparency, value, size);
        case kPropInfoHeader: {
            MBitmapInfoHeader header;
            PNG_DecodeGetInfoHeader(decoder.decoder, &header);
            return giveValue(header, value, size);
        }
        case kPropPassCount:
            return giveValue(info.passes, value, size);
        default:
            return kBadArgument;
    }
}

Result setProp(MComponentHandle component, uint32_t id, void* value, int32_t size) {
    if (!component) return kBadArgument;
    PngDecoder& decoder = self(component);
    if (!decoder.decoder) return kNotReady;
    if (!value || size < 4) return kBadArgument;
    // Properties that can be read but not set answer kUnsupported, unknown ids kBadArgument.
    switch (id) {
        case kPropOutputSize: {
            __tag_size wanted;
            if (!takeValue(wanted, value, size)) return kBadArgument;
            // Changes `wanted` to the size that really comes out. The caller gets it back in place
            // of the request.
            ZEL_TRY(PNG_DecodeSetDimension(decoder.decoder, &wanted.cx, &wanted.cy));
            decoder.outputSize = wanted;
            return giveValue(wanted, value, size);
        }
        case kPropLevel:
        case kPropImageSize:
        case kPropPaletteCount:
        case kPropPalette:
        case kPropProgress:
        case kPropBitsPerPixel:
        case kPropRegion:
        case kPropSourceColor:
            return kUnsupported;
        default:
            return kBadArgument;
    }
}

// `*lineCount` goes in as the lines wanted and comes out as the lines done, also after a failure.
// `*firstLine` ends up as the position of the last line read.
Result decScanlines(MComponentHandle component, uint8_t* const* planes, const int32_t* pitches, int32_t* firstLine,
                    int32_t* lineCount) {
    if (!component || !planes || !pitches || !firstLine || !lineCount) return kBadArgument;
    const PNGDecodeHandle decoder = self(component).decoder;
    if (!decoder) return kNotReady;
    const int32_t asked = *lineCount;
    uint8_t* line = planes[0];
    // Lines are fetched one at a time because the caller's pitch may differ from the padded row
    // size; a negative pitch fills the picture from the bottom up.
    for (*lineCount = 0; *lineCount < asked; ++*lineCount, line += pitches[0]) {
        int32_t read = 0;
        ZEL_TRY(PNG_DecodeScanLines(decoder, line, 1, firstLine, &read));
    }
    return kOk;
}

constexpr ComponentName kName = {kLibpngDecoder, {2, 0, 2}, "01252007"};
constexpr MDecoderTable kTable = {init,         destroy, getTypeID<kName>, getVersionInfo<kName>, getProp, setProp,
                                  decScanlines, nullptr, nullptr};

}  // namespace

// The new component has no decoder yet; its init must run with a stream first.
Result MDecoder_PNGCreate(ZMCMHandle manager, MComponentHandle* component) {
    return createInstance<PngDecoder>(manager, component, &kTable);
}
