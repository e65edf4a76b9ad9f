/*
 * Converts between stored values and light, by formula for single values and by tables for rows of
 * pixels. Each table is built from the formulas on first use and then kept.
 */
#include "imagelib/effects/auto/light.h"

#include <cmath>

namespace effects {

double linearOf(double value) { return value <= 0.03928 ? value / 12.92 : std::pow((value + 0.055) / 1.055, 2.4); }

double storedOf(double light) { return light <= 0.00304 ? light * 12.92 : 1.055 * std::pow(light, 1 / 2.4) - 0.055; }

const Table& linearLight() {
    static const Table table = tableOf([](int32_t i) { return toI32(255 * linearOf(i / 255.0) + 0.5); });
    return table;
}

const std::array<int32_t, 256>& lightOfBytes() {
    static const auto table = [] {
        std::array<int32_t, 256> light;
        for (size_t i = 0; i < light.size(); ++i)
            light[i] = toI32(65535 * linearOf(static_cast<double>(i) / 255) + 0.5);
        return light;
    }();
    return table;
}

// Each entry stands for the middle of its step. Byte 1 has light 20 of 65535, which is step 2, and
// 2.5 / 8192 leads back to 1.
const std::array<uint8_t, kLightSteps>& bytesOfLight() {
    static const auto table = [] {
        std::array<uint8_t, kLightSteps> bytes;
        for (size_t i = 0; i < bytes.size(); ++i)
            bytes[i] = static_cast<uint8_t>(255 * storedOf((static_cast<double>(i) + 0.5) / kLightSteps) + 0.5);
        return bytes;
    }();
    return table;
}

// All channels in one loop: the processor looks up three values at a time.
void toLight(const PixelRow& row, LightRow& light) {
    const auto& table = lightOfBytes();
    for (int32_t i = 0; i < row.count; ++i)
        for (int k = 0; k < 3; ++k) light.c[k][i] = table[row.c[k][i]];
}

// Steps must lie from 0 to kLightSteps - 1, as they index the table unchecked. Light of 16 bits
// has to be divided by 8 first.
void toBytes(const LightRow& steps, PixelRow& row) {
    const auto& table = bytesOfLight();
    for (int32_t i = 0; i < row.count; ++i)
        for (int k = 0; k < 3; ++k) row.c[k][i] = table[static_cast<size_t>(steps.c[k][i])];
}

}  // namespace effects
