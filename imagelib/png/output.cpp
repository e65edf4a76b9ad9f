/*
 * Turns a parsed PNG header into the output side of the decoder: bitmap header, palette, and a
 * table of the palette's entries in the caller's pixel order. Zmc_ParsePng builds them in this
 * sequence, because the grey palette needs colorsUsed and the table needs palette and background.
 * Later changes of palette or order must rebuild the table, as the setters here do.
 */
#include <algorithm>
#include <cstring>

#include "imagelib/png/decoder.h"
#include "imagelib/png/pixels.h"

namespace png {
namespace {

int32_t perMetre(const Resolution& resolution, uint32_t value) {
    constexpr uint32_t kScreen = 3779;  // 96 pixels per inch
    uint64_t result = value;
    // With unit 0 the value counts pixels per inch: 300 * 10000 / 254 gives 11811 per metre. The
    // product needs 64 bits, and the cap below keeps the result within the signed field.
    if (resolution.unit == 0) result = value ? uint64_t{value} * 10000 / 254 : kScreen;
    return static_cast<int32_t>(std::min<uint64_t>(result, INT32_MAX));
}

void Zmc_SetGrayPalette(Decoder& decoder) {
    const uint32_t colors = decoder.info.colorsUsed;
    for (uint32_t i = 0; i < colors; ++i) {
        // The integer step ends exactly at 255 for 2, 4, 16 and 256 colours: with 16 it is 17, so
        // sample 5 becomes 85.
        const auto level = static_cast<uint8_t>(i * (255 / (colors - 1)));
        const bool transparent = decoder.transparentEntries && i == decoder.transparent.grey;
        decoder.palette[i] = {level, level, level, transparent ? uint8_t{0} : uint8_t{255}};
    }
}

template <Order kOrder>
void fillLookup(Decoder& decoder) {
    const bool grey = decoder.header.colorType == kGrey;
    const Samples& behind = decoder.background.color;
    // In orders without alpha, 255 makes overBackground keep the plain colour; with 0, an entry of
    // alpha 0 becomes the background.
    const uint8_t opaque = decoder.keepTransparency ? 255 : 0;
    for (size_t i = 0; i < std::size(decoder.lookup); ++i) {
        const PaletteEntry& entry = decoder.palette[i];
        decoder.lookup[i] = overBackground<kOrder>(entry.red, entry.green, entry.blue, entry.alpha, opaque,
                                                   grey ? Samples{behind.grey, behind.grey, behind.grey, 0} : behind);
    }
}

}  // namespace

bool Zmc_ParsePng(Decoder& decoder) {
    if (ZmPngInfoDecode(decoder) != 0) return false;
    decoder.outputWidth = decoder.header.width;
    decoder.outputHeight = decoder.header.height;
    Zmc_CreateImage(decoder);
    // White fills the grey sample too, since fillLookup reads that one for grey pictures.
    if (!decoder.valid.background) decoder.background = {0, {255, 255, 255, 255}};
    if (decoder.header.colorType == kGrey || decoder.header.colorType == kGreyAlpha) Zmc_SetGrayPalette(decoder);
    if (hasAlphaChannel(decoder.header)) decoder.filler = 255;
    prepareLookup(decoder);
    return true;
}

void Zmc_CreateImage(Decoder& decoder) {
    const Header& header = decoder.header;
    MBitmapInfoHeader& info = decoder.info;
    info = {};
    info.size = sizeof info;
    info.width = static_cast<int32_t>(decoder.outputWidth);
    info.height = static_cast<int32_t>(decoder.outputHeight);
    info.planes = 1;
    // Samples of 16 bits count as 8 here, so RGB gets 24 bits per pixel instead of 48.
    info.bitsPerPixel = header.bitDepth == 16 ? header.channels * 8 : header.pixelBits;
    info.imageSize = decoder.outputWidth * decoder.outputHeight;
    info.horizontalResolution = perMetre(decoder.resolution, decoder.resolution.x);
    info.verticalResolution = perMetre(decoder.resolution, decoder.resolution.y);
    if (info.bitsPerPixel <= 8) {
        info.colorsUsed = 1u << info.bitsPerPixel;
    } else if (info.bitsPerPixel == 16) {
        info.colorsUsed = 256;
    }
}

void Zmc_SetPalette(const PaletteEntry* entries, uint32_t count, Decoder& decoder) {
    if (!entries) return;
    // Needs colorsUsed from Zmc_CreateImage. It is 0 for 24 and 32 bits per pixel, and then
    // nothing is copied.
    std::copy_n(entries, std::min(count, decoder.info.colorsUsed), decoder.palette);
    prepareLookup(decoder);
}

void Zmc_SetOutPutColor(Decoder& decoder, uint32_t order) {
    // Only the low byte counts: 0x103 selects kBgra, while 6 falls back to kNative.
    const uint32_t low = order & 255;
    decoder.order = low <= kRgb565 ? static_cast<Order>(low) : kNative;
    prepareLookup(decoder);
}

void prepareLookup(Decoder& decoder) {
    switch (decoder.order) {
        case kNative:
            break;
        case kRgb:
            return fillLookup<kRgb>(decoder);
        case kBgr:
            return fillLookup<kBgr>(decoder);
        case kBgra:
            return fillLookup<kBgra>(decoder);
        case kBgr565:
            return fillLookup<kBgr565>(decoder);
        case kRgb565:
            return fillLookup<kRgb565>(decoder);
    }
}

// Callers compare pictures that were reduced elsewhere, so the arithmetic is part of the result: integers would choose
// another column now and then.
uint32_t sourcePosition(uint32_t output, uint32_t outputSize, uint32_t sourceSize) {
    const double ratio = static_cast<double>(outputSize) / sourceSize;
    return static_cast<uint32_t>(output / ratio);
}

bool Zmc_SetWideMap(Decoder& decoder, uint32_t outputWidth) {
    Block columns = allocateBlock(decoder, uint64_t{outputWidth} * sizeof(uint32_t));
    if (!columns) return false;
    auto* const map = reinterpret_cast<uint32_t*>(columns.get());
    for (uint32_t x = 0; x < outputWidth; ++x) map[x] = sourcePosition(x, outputWidth, decoder.header.width);
    // Replaced only once it is filled, so a failed allocation leaves the old map in place.
    decoder.columns = std::move(columns);
    return true;
}

}  // namespace png
