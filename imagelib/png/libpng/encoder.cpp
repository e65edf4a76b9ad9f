/*
 * Writes PNG through libpng, line by line. Opening an encoder fixes size and depth; the palette
 * and channel order can follow until the first line, which sends out all chunks ahead of the
 * pixels. Closing it writes the end of the file and is where missing lines and late write errors
 * are reported. The encode record counts the lines still due and keeps the first failure, which
 * stops further libpng work. The component at the end maps its properties and line calls to these
 * functions.
 */
#include <algorithm>

#include "imagelib/components/instance.h"
#include "imagelib/pixels/color_id.h"
#include "imagelib/png/libpng/guard.h"
#include "imagelib/png/libpng/libpng_codec.h"

struct PNGEncodeRecord {
    png_structp png = nullptr;
    png_infop info = nullptr;
    // Belongs to the caller: it is flushed at the end but not closed.
    MStreamHandle stream = nullptr;
    uint32_t width = 0;
    // Counts down from the height, so no more rows than announced reach libpng.
    int32_t rowsLeft = 0;
    uint32_t bits = 0;
    // 0 stands for as many as the depth allows.
    uint32_t paletteEntries = 0;
    bool begun = false;  // the chunks before the pixels are written
    bool redFirst = false;
    uint32_t failure = kOk;
};

namespace {

void write(png_structp png, png_bytep data, png_size_t bytes) {
    auto& encoder = *static_cast<PNGEncodeRecord*>(png_get_io_ptr(png));
    if (MStreamWrite(encoder.stream, data, uint32_t(bytes)) == bytes) return;
    // Must be set before png_error, which does not return. attempt() then keeps this more exact
    // reason.
    encoder.failure = kWriteFailed;
    png_error(png, "write");
}

// Does nothing, as PNG_EncodeUninit flushes the stream once itself. It must still be given: for a
// null pointer libpng may put in its default, which takes the io pointer for a FILE.
void flush(png_structp) {}

// Runs libpng calls unless something has failed before. The failure is tested again afterwards
// because write() may have set kWriteFailed meanwhile, and kFailed must not cover that.
template <class Work>
Result attempt(PNGEncodeRecord& encoder, Work work) {
    if (encoder.failure == kOk && !pngSucceeds(encoder.png, work) && encoder.failure == kOk) encoder.failure = kFailed;
    return encoder.failure;
}

void describe(PNGEncodeRecord& encoder, const MBitmapInfoHeader& header) {
    // From 24 bits up a pixel has channels of 8 bits. Below that, all bits belong to one gray
    // channel, so 16 means 16-bit gray; PNG_EncodeSetColorTab may turn up to 8 bits into a palette
    // later.
    const bool inColor = encoder.bits >= 24;
    png_set_IHDR(encoder.png, encoder.info, uint32_t(header.width), uint32_t(header.height),
                 inColor ? 8 : int(encoder.bits),
                 encoder.bits == 32 ? PNG_COLOR_TYPE_RGB_ALPHA
                 : inColor          ? PNG_COLOR_TYPE_RGB
                                    : PNG_COLOR_TYPE_GRAY,
                 PNG_INTERLACE_NONE, PNG_COMPRESSION_TYPE_DEFAULT, PNG_FILTER_TYPE_DEFAULT);
    // Arrays and not literals, since png_text wants writable strings. libpng copies them, so they
    // may end with this function.
    char title[] = "Title", none[] = "None", author[] = "Author", unknown[] = "Unknown", description[] = "Description",
         empty[] = "";
    png_text texts[3] = {};
    texts[0] = {PNG_TEXT_COMPRESSION_NONE, title, none, 0, 0, nullptr, nullptr};
    texts[1] = {PNG_TEXT_COMPRESSION_NONE, author, unknown, 0, 0, nullptr, nullptr};
    texts[2] = {PNG_TEXT_COMPRESSION_zTXt, description, empty, 0, 0, nullptr, nullptr};
    png_set_text(encoder.png, encoder.info, texts, 3);
    png_set_pHYs(encoder.png, encoder.info, uint32_t(header.horizontalResolution), uint32_t(header.verticalResolution),
                 PNG_RESOLUTION_METER);
    png_set_filter(encoder.png, PNG_FILTER_TYPE_BASE, PNG_ALL_FILTERS);
}

// Byte orders are settled as late as this, so that PNG_EncodeSetRGBInvert still counts.
void begin(PNGEncodeRecord& encoder) {
    if (encoder.begun) return;
    encoder.begun = true;
    // 32-bit pixels are taken as blue first in any case; redFirst matters for 24 bits.
    if (encoder.bits == 32 || (encoder.bits == 24 && !encoder.redFirst)) png_set_bgr(encoder.png);
    // PNG stores the high byte of a 16-bit sample first, while these rows bring the low byte
    // first.
    if (encoder.bits == 16) png_set_swap(encoder.png);
    // Header and palette are out after this, so later changes to them don't reach the file.
    png_write_info(encoder.png, encoder.info);
}

}  // namespace

// On success the caller owns the encoder and must end it with PNG_EncodeUninit, or the file stays
// incomplete. Once the arguments have been accepted, a failure leaves the handle null.
Result PNG_EncodeInit(MStreamHandle stream, const MBitmapInfoHeader* header, PNGEncodeHandle* encoder) {
    if (!stream || !header || !encoder) return kBadArgument;
    *encoder = nullptr;
    auto* made = makeIn<PNGEncodeRecord>(nullptr);
    if (!made) return kNoMemory;
    made->stream = stream;
    made->width = uint32_t(header->width);
    made->rowsLeft = header->height;
    made->bits = header->bitsPerPixel;
    made->paletteEntries = header->colorsUsed;
    made->png = png_create_write_struct(PNG_LIBPNG_VER_STRING, nullptr, pngFail, pngIgnore);
    made->info = made->png ? png_create_info_struct(made->png) : nullptr;
    Result result = kNoMemory;
    if (made->info) {
        png_set_write_fn(made->png, made, write, flush);
        result = attempt(*made, [made, header] { describe(*made, *header); });
    }
    if (result != kOk) {
        png_destroy_write_struct(&made->png, &made->info);
        destroyIn(nullptr, made);
        return result;
    }
    *encoder = made;
    return kOk;
}

// Answers which format the caller should deliver for the one it has, without touching the encoder.
// Ids in the 32-bit range become kOldBgra32, those from kOldIndex1 to kOldGray8 stay, and all
// others become kOldBgr24. The comparisons depend on the numeric order of the ids.
Result PNG_EncodeSetPixelFormat(PNGEncodeHandle, uint32_t* oldColorId) {
    if (!oldColorId) return kBadArgument;
    const uint32_t id = *oldColorId;
    if (id >= kOldAbgr32 && id <= kOldBgra32)
        *oldColorId = kOldBgra32;
    else if (id < kOldIndex1 || id > kOldGray8)
        *oldColorId = kOldBgr24;
    return kOk;
}

// Turns the gray picture into one with a palette. Has to come before the first line, and after
// PNG_EncodeSetRGBInvert if that is used, because the entries are put in order here. The fourth
// byte of each entry is ignored.
Result PNG_EncodeSetColorTab(PNGEncodeHandle encoder, const uint8_t* palette) {
    if (!encoder || !palette || encoder->bits > 8) return kBadArgument;
    const uint32_t most = 1u << encoder->bits;
    // With 4 bits, 200 announced colours are cut to 16, and 0 also gives 16. As the depth is at
    // most 8, `colors` always has room.
    const uint32_t entries = encoder->paletteEntries ? std::min(encoder->paletteEntries, most) : most;
    png_color colors[256];
    for (uint32_t i = 0; i < entries; ++i, palette += 4)
        colors[i] = encoder->redFirst ? png_color{palette[0], palette[1], palette[2]}
                                      : png_color{palette[2], palette[1], palette[0]};
    return attempt(*encoder, [encoder, entries, &colors] {
        png_uint_32 width, height;
        int depth, colorType;
        // Size and depth are read back so that setting the header again changes the colour type
        // alone.
        png_get_IHDR(encoder->png, encoder->info, &width, &height, &depth, &colorType, nullptr, nullptr, nullptr);
        png_set_IHDR(encoder->png, encoder->info, width, height, depth, PNG_COLOR_TYPE_PALETTE, PNG_INTERLACE_NONE,
                     PNG_COMPRESSION_TYPE_DEFAULT, PNG_FILTER_TYPE_DEFAULT);
        png_set_PLTE(encoder->png, encoder->info, colors, int(entries));
    });
}

Result PNG_EncodeSetRGBInvert(PNGEncodeHandle encoder) {
    if (!encoder) return kBadArgument;
    encoder->redFirst = true;
    return kOk;
}

// Appends rows after those already written, whatever startRow says. Input rows are padded to 4
// bytes.
Result PNG_EncodeScanLines(PNGEncodeHandle encoder, int32_t startRow, int32_t rows, const uint8_t* pixels,
                           int32_t* written) {
    if (!encoder || startRow < 0 || rows < 1 || !pixels || !written) return kBadArgument;
    *written = 0;
    const size_t rowBytes = (size_t(encoder->width) * encoder->bits + 31) / 32 * 4;
    // Surplus rows are dropped without an error: with 3 rows left and 10 given, 3 are written and
    // the answer is kOk. `*written` tells the difference.
    for (rows = std::min(rows, encoder->rowsLeft); rows > 0; --rows, pixels += rowBytes) {
        const Result result = attempt(*encoder, [encoder, pixels] {
            begin(*encoder);
            png_write_row(encoder->png, pixels);
        });
        if (result != kOk) return result;
        --encoder->rowsLeft;
        ++*written;
    }
    return kOk;
}

// Finishes the file and frees the encoder whatever happens, so the handle is gone even after a
// failure. The answer is the first thing that went wrong, including rows that were never
// delivered.
Result PNG_EncodeUninit(PNGEncodeHandle encoder) {
    if (!encoder) return kBadArgument;
    Result result = attempt(*encoder, [encoder] { png_write_end(encoder->png, encoder->info); });
    if (result == kOk && encoder->rowsLeft > 0) result = kFailed;
    // Only now a full disk shows.
    if (result == kOk && !MStreamFlush(encoder->stream)) result = kWriteFailed;
    png_destroy_write_struct(&encoder->png, &encoder->info);
    destroyIn(nullptr, encoder);
    return result;
}

// --- The component

namespace {

struct PngEncoder : ComponentInstance {
    PNGEncodeHandle encoder = nullptr;
    __tag_size size = {};
};

PngEncoder& self(MComponentHandle component) { return *static_cast<PngEncoder*>(component); }

Result init(MComponentHandle component, MEncCreateInfo* info) {
    if (!component || !info) return kBadArgument;
    const int32_t bits = MdUtilsGetColorDepth(info->colorId);
    // colorsUsed stays 0, so a palette set later is read with every entry that the depth allows.
    MBitmapInfoHeader header = {};
    header.size = sizeof(header);
    header.width = int32_t(info->width);
    header.height = int32_t(info->height);
    header.planes = 1;
    header.bitsPerPixel = uint16_t(bits);
    header.compression = bits == 16 ? 3 : 0;
    header.horizontalResolution = int32_t(info->horizontalResolution);
    header.verticalResolution = int32_t(info->verticalResolution);
    PngEncoder& encoder = self(component);
    encoder.size = {header.width, header.height};
    return PNG_EncodeInit(info->stream, &header, &encoder.encoder);
}

Result destroy(MComponentHandle component) {
    if (!component) return kBadArgument;
    PngEncoder& encoder = self(component);
    // Unlike the decoder's, this result is passed on, since a write error may show up this late.
    const uint32_t result = encoder.encoder ? PNG_EncodeUninit(encoder.encoder) : kOk;
    destroyInstance(&encoder);
    return result;
}

Result getProp(MComponentHandle component, uint32_t id, void* value, int32_t size) {
    if (!component || !value) return kBadArgument;
    switch (id) {
        case kPropLevel:
            return giveValue(2u, value, size);
        case kPropImageSize:
            return giveValue(self(component).size, value, size);
        case kPropEncoderPalette:
        case kPropBandColor:
        case kPropEncodeProgress:
            return kUnsupported;
        default:
            return kBadArgument;
    }
}

Result setProp(MComponentHandle component, uint32_t id, void* value, int32_t size) {
    if (!component || !value || size < 4) return kBadArgument;
    // May be null before init: PNG_EncodeSetColorTab then answers kBadArgument, and
    // PNG_EncodeSetPixelFormat doesn't need it.
    const PNGEncodeHandle encoder = self(component).encoder;
    switch (id) {
        case kPropEncoderPalette:
            return PNG_EncodeSetColorTab(encoder, static_cast<const uint8_t*>(value));
        case kPropBandColor:
            // The id is replaced in place, so the caller reads the format to deliver from the same
            // variable.
            return size == 4 ? PNG_EncodeSetPixelFormat(encoder, static_cast<uint32_t*>(value)) : kBadArgument;
        default:
            return kBadArgument;
    }
}

// `*lineCount` goes in as the lines offered and comes out as the lines taken. The pitch may be
// negative for pictures stored from the bottom up.
Result encScanlines(MComponentHandle component, const uint8_t* const* planes, const int32_t* pitches,
                    int32_t* lineCount) {
    if (!component || !planes || !pitches || !lineCount) return kBadArgument;
    const PNGEncodeHandle encoder = self(component).encoder;
    if (!encoder) return kNotReady;
    const int32_t asked = *lineCount;
    const uint8_t* line = planes[0];
    for (*lineCount = 0; *lineCount < asked; ++*lineCount, line += pitches[0]) {
        int32_t written = 0;
        ZEL_TRY(PNG_EncodeScanLines(encoder, 0, 1, line, &written));
        // No error and nothing written means that the picture already has all its rows.
        if (!written) break;
    }
    return kOk;
}

constexpr ComponentName kName = {kPngEncoder, {2, 0, 2}, "01252007"};
constexpr MEncoderTable kTable = {init,    destroy, getTypeID<kName>, getVersionInfo<kName>,
                                  getProp, setProp, encScanlines};

}  // namespace

// The component has no encoder until its init has run with the stream, size and colour.
Result MEncoder_PNGCreate(ZMCMHandle manager, MComponentHandle* component) {
    return createInstance<PngEncoder>(manager, component, &kTable);
}
