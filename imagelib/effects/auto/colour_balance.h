#pragma once

#include <array>

#include "imagelib/effects/pixel_drivers.h"

struct MIPAutoFixParam;

namespace effects {

// Gains of red, green and blue, as they work on Y, U and V.
class YuvGains {
public:
    YuvGains(double red, double green, double blue);
    Pixel operator()(const Pixel& yuv) const {
        const int64_t in[3] = {yuv.c[0], yuv.c[1] - 128, yuv.c[2] - 128};
        Pixel out;
        for (int i = 0; i < 3; ++i) {
            const auto& row = m_factors[i];
            const int64_t sum = row[0] * in[0] + row[1] * in[1] + row[2] * in[2] + (i ? 131072 : 0);
            out.c[i] = static_cast<int32_t>(std::clamp<int64_t>(sum >> 10, 0, 255));
        }
        return out;
    }

private:
    std::array<std::array<int64_t, 3>, 3> m_factors;
};

float balanceGain(int32_t percent);
ChannelTables balanceTables(int32_t red, int32_t green, int32_t blue);

// Evening light is meant to be warm: of a yellow cast only a part is taken away.
void dampCast(MIPAutoFixParam& request);

}  // namespace effects
