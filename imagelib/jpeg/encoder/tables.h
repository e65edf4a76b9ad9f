#pragma once

#include "imagelib/jpeg/decoder/frame.h"

namespace jpeg {

// JPEG, Annex K.3.
extern const HuffmanSpec kLuminanceDc, kChrominanceDc, kLuminanceAc, kChrominanceAc;
// Only runs up to 3 and sizes up to 10 have a code.
extern const HuffmanSpec kReducedLuminanceAc, kReducedChrominanceAc;

// The tables of JPEG, Annex K.1, scaled: 50 leaves them, 100 makes them all 1.
void setQuality(uint16_t luminance[64], uint16_t chrominance[64], int32_t quality);

// Added to the DC coefficient of every block.
int brightnessOf(int32_t quality);

// A code with room for the value's own bits behind it, shifted left by 5, and the length of both. 0: no code.
struct HuffmanCodes {
    uint32_t entry[256];
    bool complete;  // every symbol that the codec can need has a code
};

// False for a table that isn't a prefix code.
[[nodiscard]] bool setCodes(HuffmanCodes& codes, const HuffmanSpec& spec, bool dc);

}  // namespace jpeg
