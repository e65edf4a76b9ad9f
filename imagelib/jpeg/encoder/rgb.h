#pragma once

#include "imagelib/jpeg/encoder/layout.h"

namespace jpeg {

// One MCU of Y, Cb and Cr: the largest that pixels are made into has 16 x 16 samples.
struct McuSamples {
    uint8_t component[kMaxComponents][256];
};

// Makes MCUs from the caller's red, green and blue.
class RgbConverter {
public:
    RgbConverter(JpgEncColourFormat format, const Layout& layout, uint8_t* const planes[3], const int32_t pitches[3],
                 int32_t firstLine);

    // From pixel `x` and line `y` on, of which `size` is there. Answers how much of the MCU is filled, in pixels.
    JpgSize convert(McuSamples& to, int32_t x, int32_t y, JpgSize size) const;

private:
    struct Channel {
        const uint8_t* start;
        ptrdiff_t pitch;
    };

    void convertPixels(McuSamples& to, int32_t x, int32_t y, JpgSize size) const;
    void convert565(McuSamples& to, int32_t x, int32_t y, JpgSize size) const;

    const bool m_is565;
    const int m_step;
    const Layout& m_layout;
    Channel m_channels[3];
};

}  // namespace jpeg
