/*
 * Offers the PNG decoder through a handle: one call makes it and reads up to the image data,
 * properties then choose size, colour order and background, and each scanline call delivers one
 * output row. All state lives in the Decoder behind the handle. A failed parse still hands out
 * that decoder, so that its error code can be asked for, while its failure field stops the
 * scanline calls. The caller therefore has to destroy the handle after such a failure too.
 */
#include <cstring>
#include <new>

#include "imagelib/png/decoder.h"
#include "platform/result.h"

using png::Decoder;
using png::kFailure;

namespace {

// Takes 0 and anything from the source width up as the source width, which needs no column map;
// only a narrower output gets one. `width` comes back as the value in force: for a source of 100,
// both 0 and 250 become 100, and 40 stays 40. If the map can't be made, outputWidth keeps its old
// value.
bool setOutputWidth(Decoder& decoder, uint32_t& width) {
    const uint32_t source = decoder.header.width;
    if (width == 0 || width >= source) {
        width = source;
        decoder.columns.reset();
    } else if (!png::Zmc_SetWideMap(decoder, width)) {
        return false;
    }
    decoder.outputWidth = width;
    png::Zmc_CreateImage(decoder);
    return true;
}

void setOutputHeight(Decoder& decoder, uint32_t& height) {
    const uint32_t source = decoder.header.height;
    if (height == 0 || height >= source) height = source;
    decoder.outputHeight = height;
    png::Zmc_CreateImage(decoder);
    // In the middle of a picture it goes on with the next row that is wanted.
    decoder.outputLine = 0;
    // Passes over output rows whose source row was read already, since reading only goes forward.
    // If none is left in this pass, output starts again at row 0.
    while (decoder.outputLine < height && png::sourcePosition(decoder.outputLine, height, source) < decoder.line)
        ++decoder.outputLine;
    if (decoder.outputLine == height) decoder.outputLine = 0;
}

}  // namespace

uint32_t ZMC_PNG_DecoderCreate(ZMCPngHandle* handle, const ZMCPngCreateInfo* info) {
    if (!handle) return kFailure;
    *handle = nullptr;
    if (!info || !info->allocate || !info->release) return kFailure;
    void* const memory = info->allocate(sizeof(Decoder));
    if (!memory) return kFailure;
    Decoder* const decoder = new (memory) Decoder(*info);
    *handle = decoder;
    // Entries are white and opaque until something fills them. This has to come before the parse,
    // or it would wipe out the colours read there.
    std::memset(decoder->palette, 255, sizeof decoder->palette);
    if (png::Zmc_ParsePng(*decoder)) return 0;
    // Keeps an answer for the scanline calls to repeat: the error if there is one, else 0x8000, so
    // it can't be 0 here.
    decoder->failure = decoder->error ? uint32_t{decoder->error} : kFailure;
    return kFailure;
}

uint32_t ZMC_PNG_DecoderDestroy(ZMCPngHandle* handle) {
    if (!handle) return kFailure;
    if (Decoder* const decoder = *handle) {
        // Copied first, because the decoder can't be read once it is destroyed. The destructor
        // runs before the release, as it gives back the blocks that the decoder owns.
        const auto release = decoder->release;
        decoder->~Decoder();
        release(decoder);
        *handle = nullptr;
    }
    return 0;
}

// Width and height write the value in force back to `value`. The copies by memcpy spare `value`
// any alignment, and the size argument isn't looked at.
uint32_t ZMC_PNG_DecoderSetProp(ZMCPngHandle decoder, uint32_t id, void* value, uint32_t) {
    if (!decoder || !value) return kFailure;
    uint32_t number;
    switch (id) {
        case png::kBackground:
            std::memcpy(&decoder->background, value, sizeof decoder->background);
            break;
        case png::kGamma:
            std::memcpy(&decoder->gamma, value, sizeof decoder->gamma);
            return 0;
        case png::kOutputWidth:
            std::memcpy(&number, value, sizeof number);
            if (!setOutputWidth(*decoder, number)) return kFailure;
            std::memcpy(value, &number, sizeof number);
            return 0;
        case png::kOutputHeight:
            std::memcpy(&number, value, sizeof number);
            setOutputHeight(*decoder, number);
            std::memcpy(value, &number, sizeof number);
            return 0;
        case png::kOutputOrder:
            std::memcpy(&number, value, sizeof number);
            png::Zmc_SetOutPutColor(*decoder, number);
            return 0;
        case png::kKeepTransparency:
            std::memcpy(&number, value, sizeof number);
            // Only 1 switches it on; 2 switches it off just as 0 does.
            decoder->keepTransparency = number == 1;
            break;
        default:
            return kFailure;
    }
    png::prepareLookup(*decoder);
    return 0;
}

uint32_t ZMC_PNG_DecoderGetProp(ZMCPngHandle decoder, uint32_t id, void* value, uint32_t) {
    if (!decoder || !value) return kFailure;
    const auto copy = [&](const void* from, size_t bytes) {
        std::memcpy(value, from, bytes);
        return 0u;
    };
    const auto number = [&](auto answer) {
        const auto word = static_cast<uint32_t>(answer);
        return copy(&word, sizeof word);
    };
    const png::Header& header = decoder->header;
    switch (id) {
        case png::kBackground:
            return copy(&decoder->background, sizeof decoder->background);
        case png::kHasTransparency:
            return number(decoder->valid.transparency || png::hasAlphaChannel(header));
        case png::kGamma:
            return number(decoder->gamma);
        case png::kSourceWidth:
            return number(header.width);
        case png::kSourceHeight:
            return number(header.height);
        case png::kOutputWidth:
            return number(decoder->outputWidth);
        case png::kOutputHeight:
            return number(decoder->outputHeight);
        case png::kBitsPerPixel:
            return number(decoder->info.bitsPerPixel);
        case png::kBitDepth:
            return number(header.bitDepth);
        case png::kErrorCode:
            return number(decoder->error);
        case png::kHorizontalResolution:
            return number(decoder->info.horizontalResolution);
        case png::kVerticalResolution:
            return number(decoder->info.verticalResolution);
        case png::kPassCount:
            return number(header.interlaced ? 7 : 1);
        case png::kColorsUsed:
            return number(decoder->info.colorsUsed);
        case png::kPalette:
            // `value` needs room for colorsUsed entries of 4 bytes, which is 1024 bytes for 256
            // colours.
            return copy(decoder->palette, decoder->info.colorsUsed * sizeof(png::PaletteEntry));
        case png::kInfoHeader:
            return copy(&decoder->info, sizeof decoder->info);
        case png::kTransparentColor: {
            // With no transparent entry or several there is no single colour to name, so the
            // answer is zeros, and still a success.
            const png::Samples color = decoder->transparentEntries == 1 ? decoder->transparent : png::Samples{};
            return copy(&color, sizeof color);
        }
        case png::kOutputOrder:
            return number(decoder->order);
        case png::kHasBackground:
            return number(decoder->valid.background);
        default:
            return kFailure;
    }
}

// Rows come in the decoder's own order: `line` must not be null, but the number behind it isn't
// used. An interlaced picture takes outputHeight calls for each of its 7 passes, so 21 calls for 3
// rows.
uint32_t ZMC_PNG_DecoderScanline(ZMCPngHandle decoder, uint8_t* const* row, int32_t, const int32_t* line) {
    if (!decoder || !row || !*row || !line) return kFailure;
    if (decoder->failure) return decoder->failure;

    // Rows in between are unpacked, because the next ones build on them, but nobody converts them.
    const uint32_t wanted = png::sourcePosition(decoder->outputLine, decoder->outputHeight, decoder->header.height);
    while (decoder->line != wanted) ZEL_TRY(png::Zm_Png_Read_Row(*decoder, nullptr));
    ZEL_TRY(png::Zm_Png_Read_Row(*decoder, *row));
    // After the last row the next wanted position may lie before decoder->line, which is why the
    // loop above tests for inequality and not for less.
    if (++decoder->outputLine == decoder->outputHeight) decoder->outputLine = 0;
    return 0;
}
