#pragma once

#include "imagelib/pixels/wide_registers.h"
#include "imagelib/postprocess/portable/line.h"
#include "imagelib/postprocess/stage_plan.h"

namespace postprocess::portable {

// Colour arithmetic on runs: from the line's luma and chroma, which may be borrowed, into its components.
void yuvToRgb(Line& line, int count, const RgbTables& tables);
void mapYuv(Line& line, int count, const YuvMap& map);

#ifdef ZEL_NEON
// The first one for a photo that nobody adjusts; else it does nothing and answers false.
bool yuvToRgbNeon(Line& line, int count, const RgbTables& tables);
#else
constexpr bool yuvToRgbNeon(Line&, int, const RgbTables&) { return false; }
#endif

// One component of RGB as Y, Cb or Cr.
void rgbToYuv(uint8_t* to, const uint8_t* red, const uint8_t* green, const uint8_t* blue, int count,
              const YuvFormula& formula);
void rgbToYuv(uint8_t* to, const uint8_t* red, const uint8_t* green, const uint8_t* blue, int count,
              const YuvProduct& product);

// What the pixel at hand leaves for the next one, for the three sums.
struct ErrorCarry {
    uint32_t carry[3];
    void restart(const RgbTables& tables);
};
// One pixel of a line, in place, with the error of those before it.
void yuvToRgb(Line& line, int pixel, const RgbTables& tables, ErrorCarry& error);

}  // namespace postprocess::portable
