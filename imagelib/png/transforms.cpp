#include "imagelib/png/transforms.h"

#include "imagelib/png/decoder.h"

using png::Row;

namespace {

uint8_t* edit(ZMCPngHandle decoder, size_t bytes) { return decoder ? png::editRow(*decoder, bytes) : nullptr; }

void describe(Row& row, uint8_t colorType, uint8_t bitDepth, uint8_t channels) {
    row.colorType = colorType;
    row.bitDepth = bitDepth;
    row.channels = channels;
    row.pixelBits = static_cast<uint8_t>(bitDepth * channels);
    row.bytes = static_cast<size_t>((uint64_t{row.width} * row.pixelBits + 7) / 8);
}

}  // namespace

uint32_t Zm_Png_16_To_8(ZMCPngHandle decoder) {
    uint8_t* const samples = edit(decoder, 0);
    if (!samples) return png::kFailure;
    Row& row = decoder->row;
    if (row.bitDepth != 16) return 0;
    describe(row, row.colorType, 8, row.channels);
    for (size_t i = 0; i < row.bytes; ++i) samples[i] = samples[i * 2];
    return 0;
}
