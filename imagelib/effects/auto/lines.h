#pragma once

#include "imagelib/effects/effect.h"
#include "platform/export.h"

// Corrections without an effect handle: single lines, and whole pictures of them.

struct MIPLine {
    uint32_t colorId;
    int32_t width;
};

extern "C" {

// --- Lines have 24 bits a pixel. Counts and sums are added to what is there. The word is not read, and those that only
// measure don't read the destination either.

// The luma. Also for 16-bit 5-6-5; of all other colour ids nothing is counted.
ZEL_EXPORT Result MIPGetHistory(const uint8_t* const* source, const MIPLine* line, uint8_t* const* destination,
                                uint32_t word, uint32_t* histogram);
// One histogram for each byte of a pixel.
ZEL_EXPORT Result MIPAutoLevelParam(const uint8_t* const* source, const MIPLine* line, uint8_t* const* destination,
                                    uint32_t word, uint32_t* byte2, uint32_t* byte1, uint32_t* byte0);
// One for all.
ZEL_EXPORT Result MIPAutoContrastParam(const uint8_t* const* source, const MIPLine* line, uint8_t* const* destination,
                                       uint32_t word, uint32_t* histogram);
// The chroma of bright pixels that are nearly grey, blue first.
ZEL_EXPORT Result MIPColorTemperature(const uint8_t* const* source, const MIPLine* line, uint8_t* const* destination,
                                      uint32_t word, int32_t* sumCr, int32_t* sumCb, int32_t* count);
// Each byte becomes byte * scale + offset.
ZEL_EXPORT Result MIPAutoLevel(const uint8_t* const* source, const MIPLine* line, uint8_t* const* destination,
                               uint32_t word, double scale2, double offset2, double scale1, double offset1,
                               double scale0, double offset0);
// All channels through one table of 256 bytes. Also for 16-bit 5-6-5.
ZEL_EXPORT Result s_LinearBri1(const uint8_t* const* source, const MIPLine* line, uint8_t* const* destination,
                               uint32_t word, const uint8_t* table);
// Brightens edges: pixels whose gradient is above the threshold. The rows are the one above, the line itself, and the
// one below. The line must not be the destination.
ZEL_EXPORT Result MIPSharpenProcess(const uint8_t* const* source, const MIPLine* line, uint8_t* const* destination,
                                    uint32_t word, int32_t threshold, const uint8_t* const* rows, double amount);

}  // extern "C"

namespace effects {

struct Tones {
    double mean, deviation;
    double bright;  // percent of pixels in the upper half
};
Tones tonesOf(const MBITMAP& image);

// --- Pictures of one colour id and size, of 24 bits unless said otherwise. Only `sharpen` needs two.

// Pictures without lights get more of them. Also for 16-bit 5-6-5.
void DarkImage_AutoFix(const MBITMAP& source, const MBITMAP& destination);
// Stretches what lies between the darkest 0.1 and the brightest `clip` percent. Flat pictures stay.
void autoContrast(const MBITMAP& source, const MBITMAP& destination, double clip);
void sharpen(const MBITMAP& source, const MBITMAP& destination, double amount);

}  // namespace effects
