#pragma once

#include <array>
#include <cstdint>

// The colour of light: gains that make it grey, and its temperature.
namespace effects {

using Gains = std::array<int32_t, 3>;  // red, green, blue; 1024 is 1

struct LightColor {
    double temperature;  // kelvin
    double tint;         // away from black bodies, to green and to magenta
};
// From CIE 1931 chromaticity, by Robertson's method.
LightColor lightColorOf(double x, double y);

struct WhiteBalance {
    int32_t temperature, tint;
};
// Rounded and limited to what a host may set.
WhiteBalance whiteBalanceOf(const Gains& gains);

}  // namespace effects
