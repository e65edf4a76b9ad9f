/*
 * Turns brightness, contrast and saturation into lookup tables: RgbTables for conversion to RGB,
 * YuvMap for values that stay YUV but may change between studio and full range.
 */
#pragma once

#include "imagelib/postprocess/stage_plan.h"

namespace postprocess {

// Each from -128 to 128; 0 changes nothing.
struct Adjustment {
    int32_t brightness, contrast, saturation;
    bool none() const { return brightness == 0 && contrast == 0 && saturation == 0; }
};

void makeRgbTables(const PixelLayout& source, const PixelLayout& destination, Adjustment adjustment, RgbTables& tables);
void makeYuvMap(uint32_t sourceStandard, uint32_t destinationStandard, Adjustment adjustment, YuvMap& map);

}  // namespace postprocess
