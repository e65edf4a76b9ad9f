#pragma once

#include <memory>

#include "imagelib/components/properties.h"
#include "imagelib/png/inflate.h"
#include "imagelib/png/png.h"

// The state of one decoder. The chunks fill in the first half, rows.cpp works on the second.

namespace png {

inline constexpr uint32_t kFailure = 0x8000;

using Block = std::unique_ptr<uint8_t[], void (*)(void*)>;

enum ColorType : uint8_t { kGrey = 0, kTrueColor = 2, kIndexed = 3, kGreyAlpha = 4, kTrueColorAlpha = 6 };

struct Header {
    uint32_t width, height;
    uint8_t bitDepth, colorType, channels, pixelBits;
    bool interlaced;
};

inline bool hasAlphaChannel(const Header& header) {
    return header.colorType == kGreyAlpha || header.colorType == kTrueColorAlpha;
}

struct PaletteEntry {
    uint8_t blue, green, red, alpha;
};

struct Resolution {
    uint32_t x, y;
    uint8_t unit;  // 1: pixels per metre
};

struct SignificantBits {
    uint8_t red, green, blue, grey, alpha;
};

// Which chunks were seen, whatever became of them.
struct SeenChunks {
    bool header, palette, imageData;
};

// Which chunks gave values.
struct ValidChunks {
    bool gamma, significantBits, palette, transparency, background, resolution;
};

// A row of samples without its filter byte, most significant bits first. Reading one word beyond it is allowed.
struct Row {
    uint8_t* samples;
    uint32_t width;
    size_t bytes;
    uint8_t colorType, bitDepth, channels, pixelBits;
};

// How the rows of a pass lie in the picture (ISO/IEC 15948, 8.2). A picture that is not interlaced has only the last.
struct Pass {
    uint8_t column, columnShift;  // first column, and the distance of columns as a power of two
    uint8_t row, rowShift;
};
inline constexpr Pass kPasses[7] = {{0, 3, 0, 3}, {4, 3, 0, 3}, {0, 2, 4, 3}, {2, 2, 0, 2},
                                    {0, 1, 2, 2}, {1, 1, 0, 1}, {0, 0, 1, 1}};
inline constexpr Pass kWholePicture = {0, 0, 0, 0};

struct Decoder {
    explicit Decoder(const ZMCPngCreateInfo& info)
        : stream(info.stream),
          allocate(info.allocate),
          release(info.release),
          inflater(nullptr, info.release),
          window(nullptr, info.release),
          lines{{nullptr, info.release}, {nullptr, info.release}},
          edited(nullptr, info.release),
          columns(nullptr, info.release) {}

    const MStreamHandle stream;
    void* (*const allocate)(size_t bytes);
    void (*const release)(void* block);

    uint8_t chunkType[4] = {};
    uint32_t chunkLeft = 0;  // bytes of the current image-data chunk that were not read yet
    uint32_t dataEnd = 0;    // why there is no more image data: kImageDataMissing, or kFailure for a file cut off
    uint32_t checksum = 0;
    SeenChunks seen = {};
    ValidChunks valid = {};
    Error error = kNoError;

    Header header = {};
    PaletteEntry palette[256];
    uint16_t paletteEntries = 0;
    uint16_t transparentEntries = 0;
    Samples transparent = {};
    Background background = {};
    Resolution resolution = {};
    SignificantBits significantBits = {};
    int32_t gamma = 0;

    MBitmapInfoHeader info = {};
    uint32_t outputWidth = 0, outputHeight = 0;
    Order order = kNative;
    bool keepTransparency = false;
    uint8_t filler = 0;  // the sample that Zm_Png_Filler adds, and its side
    bool fillerAfter = false;
    uint32_t lookup[256];  // the finished pixel for each sample of pictures with one channel

    std::unique_ptr<Inflater, void (*)(void*)> inflater;
    Block window;
    Block lines[2];  // the row that was read last, and the one before it
    Block edited;    // a copy of it, for whoever changes samples
    size_t editedBytes = 0;
    Row row = {};
    uint8_t pass = 0;
    uint32_t line = 0;        // the next row of the pass
    uint32_t outputLine = 0;  // the next one to deliver in this pass
    uint32_t failure = 0;     // the answer to every further call
    Block columns;            // the source column of each output column, when columns are left out
};

inline Block allocateBlock(const Decoder& decoder, size_t bytes) {
    return Block(static_cast<uint8_t*>(decoder.allocate(bytes)), decoder.release);
}

// Bytes of a row of so many pixels.
inline uint64_t rowBytes(const Header& header, uint32_t width) { return (uint64_t{width} * header.pixelBits + 7) / 8; }

// 1-bit rows of the widest picture just fit.
inline constexpr uint64_t kMostRowBytes = uint64_t{64} << 20;

// --- chunks.cpp

// Reads up to the first byte of image data; 0, or 4 when there is no picture to decode.
int ZmPngInfoDecode(Decoder& decoder);
// Up to `room` bytes of image data, which runs on through consecutive chunks; 0 when there are no more.
size_t readImageData(void* decoder, uint8_t* to, size_t room);
// Reads through a chunk's data and its checksum, and answers 1; a wrong checksum of a critical chunk is recorded.
int Zm_Crc_Skip(Decoder& decoder, uint32_t length);
void Zm_Crc_Caculate(Decoder& decoder, const uint8_t* data, size_t length);

// --- output.cpp

// What follows from the chunks: sizes, palette, background. False without a usable picture.
bool Zmc_ParsePng(Decoder& decoder);
// The information header, which follows the output size.
void Zmc_CreateImage(Decoder& decoder);
// Replaces the first colours of the picture's palette.
void Zmc_SetPalette(const PaletteEntry* entries, uint32_t count, Decoder& decoder);
void Zmc_SetOutPutColor(Decoder& decoder, uint32_t order);
// Every pixel that needs no arithmetic, ready to be copied. To be called after each change of what it depends on.
void prepareLookup(Decoder& decoder);
uint32_t sourcePosition(uint32_t output, uint32_t outputSize, uint32_t sourceSize);
bool Zmc_SetWideMap(Decoder& decoder, uint32_t outputWidth);

// --- rows.cpp

// Reads the next row of the pass, and delivers it unless there is no destination. Rows that the pass doesn't have
// succeed without touching anything.
uint32_t Zm_Png_Read_Row(Decoder& decoder, uint8_t* to);
// The samples of the current row in memory of their own with room for `bytes`; null without memory.
uint8_t* editRow(Decoder& decoder, size_t bytes);

// --- combine.cpp

// Writes the current row's pixels in the output order: to their columns of the pass, or only those of `columns`, which
// names the source column of each output column.
void Zm_Png_Combine_Row(const Decoder& decoder, const Pass& pass, const uint32_t* columns, uint8_t* to);

}  // namespace png
