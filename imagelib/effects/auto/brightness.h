#pragma once

#include <array>
#include <cstdint>

namespace effects {

// Beyond these the curve has no exponent, or no picture is left.
int32_t limitBrightness(int32_t brightness);
// The tone curve of a change in brightness.
std::array<uint8_t, 256> gammaTable(int32_t brightness);
// Of U and V. Brighter and darker pictures both get stronger colours.
std::array<uint8_t, 256> chromaTable(int32_t brightness);

}  // namespace effects
