#include "imagelib/effects/auto/light.h"

#include <cmath>

#include "imagelib/effects/pixel_drivers.h"

namespace effects {

double linearOf(double value) { return value <= 0.03928 ? value / 12.92 : std::pow((value + 0.055) / 1.055, 2.4); }

double storedOf(double light) { return light <= 0.00304 ? light * 12.92 : 1.055 * std::pow(light, 1 / 2.4) - 0.055; }

const Table& linearLight() {
    static const Table table = tableOf([](int32_t i) { return toI32(255 * linearOf(i / 255.0) + 0.5); });
    return table;
}

const Table& storedLight() {
    static const Table table = tableOf([](int32_t i) { return toI32(255 * storedOf(i / 255.0) + 0.5); });
    return table;
}

}  // namespace effects
