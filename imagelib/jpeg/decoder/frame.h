#pragma once

#include <cstdint>

#include "imagelib/jpeg/decoder/decoder.h"

// What a photo's headers say, for those who write it again.
namespace jpeg {

inline constexpr int kMaxComponents = 3;

// JPEG, B.2.4.2: how many codes there are of each length, and their symbols in order.
struct HuffmanSpec {
    uint8_t counts[16];
    uint8_t symbols[256];
    bool defined;
};

struct FrameComponent {
    uint8_t id;
    uint8_t h, v;  // sampling factors; 1 and 1 when the component is alone
    uint8_t quantTable;
    uint8_t dcTable, acTable;  // of the latest scan
    uint8_t firstBlock;        // in the MCU
};

struct Frame {
    int32_t width, height;
    int32_t componentCount;
    FrameComponent components[kMaxComponents];
    int32_t hMax, vMax;
    int32_t mcuBlocks;
    int32_t mcusPerRow, mcuRows;
    JpgSampling sampling;
    bool rgb;               // the components are red, green and blue
    uint16_t quant[4][64];  // natural order
    bool quantDefined[4];
    HuffmanSpec dc[4], ac[4];
    uint32_t restartInterval;
};

const Frame& frameOf(const JpgDecoder& decoder);

// The settings with which the decoder was made.
const JpgDecParam& paramOf(const JpgDecoder& decoder);

// The coefficients of the next MCU of a photo with one scan, in frame order, and one MCU on. `blocks` has room for
// frame.mcuBlocks x 64 values.
JpgResult readNextMcu(JpgDecoder& decoder, int16_t* blocks);

// As if none had ever been recorded.
void dropIndex(JpgDecoder& decoder);

}  // namespace jpeg
