/*
 * Turns red, green and blue pixels into Y, Cb and Cr samples, one MCU at a time. The constructor
 * finds where each channel starts, and convert takes one of two paths. convertPixels averages the
 * chrominance of a group and leaves samples outside the given size unwritten, while convert565
 * works with coarser weights and fills a whole MCU of 16 x 16. The size that convert returns tells
 * SampleMcus which samples it may read.
 */
#include "imagelib/jpeg/encoder/rgb.h"

#include <algorithm>

#include "platform/bytes.h"

namespace jpeg {

namespace {

// JFIF's conversion in units of 1 / 65536.
constexpr int32_t fix(double factor) { return static_cast<int32_t>(factor * 65536 + 0.5); }

struct Pixel {
    int32_t red, green, blue;

    // The weights come to 19595 + 38470 + 7471 = 65536, so white gives exactly 255.
    int32_t y() const { return (fix(0.299) * red + fix(0.587) * green + fix(0.114) * blue + 32768) >> 16; }
    int32_t cb() const { return (kCentre - fix(0.16874) * red - fix(0.33126) * green + fix(0.5) * blue) >> 16; }
    int32_t cr() const { return (kCentre + fix(0.5) * red - fix(0.41869) * green - fix(0.08131) * blue) >> 16; }

    // A rounding term of 32768 would take pure blue to 256 in cb(), which doesn't fit a byte. With
    // 32767 the sum is 16777215, and the shift makes it 255.
    static constexpr int32_t kCentre = (128 << 16) + 32767;
};

// Fields of 5, 6 and 5 bits, in units of 1 / 256.
struct Pixel565 {
    explicit Pixel565(const uint8_t* from) {
        const int32_t bits = loadLittle16(from);
        red = bits >> 11;
        green = bits >> 5 & 63;
        blue = bits & 31;
    }
    // White is 31, 63, 31: y() gives 64088 >> 8 = 250, and in cb() 4 * 31 and -31584 >> 8 = -124
    // cancel out to 128.
    uint8_t y() const { return static_cast<uint8_t>((616 * red + 600 * green + 232 * blue) >> 8); }
    // cb() and cr() stay within 4 to 252, so their casts lose nothing.
    uint8_t cb() const { return static_cast<uint8_t>(128 + 4 * blue + ((-336 * (red + green)) >> 8)); }
    uint8_t cr() const { return static_cast<uint8_t>(128 + 4 * red + ((-424 * green - 160 * blue) >> 8)); }

    int32_t red, green, blue;
};

}  // namespace

RgbConverter::RgbConverter(JpgEncColourFormat format, const Layout& layout, uint8_t* const planes[3],
                           const int32_t pitches[3], int32_t firstLine)
    : m_is565(format == kJpgEncRgb565),
      m_step(format == kJpgEncPackedRgb ? 3
             : format == kJpgEncRgb565  ? 2
                                        : 1),
      m_layout(layout) {
    const bool planar = format == kJpgEncPlanarRgb;
    for (int i = 0; i < 3; ++i) {
        const int plane = planar ? i : 0;
        const ptrdiff_t pitch = pitches[plane];
        // Packed pixels share one plane: the channels start at bytes 0, 1 and 2, and m_step leads
        // to the next pixel.
        m_channels[i] = {planes[plane] + pitch * firstLine + (format == kJpgEncPackedRgb ? i : 0), pitch};
    }
}

JpgSize RgbConverter::convert(McuSamples& to, int32_t x, int32_t y, JpgSize size) const {
    if (!m_is565) {
        convertPixels(to, x, y, size);
        return size;
    }
    convert565(to, x, y, size);
    return {16, 16};
}

void RgbConverter::convertPixels(McuSamples& to, int32_t x, int32_t y, JpgSize size) const {
    const int across = m_layout.hMax, down = m_layout.vMax, pitch = 8 * across;
    for (int32_t top = 0; top < size.height; top += down)
        for (int32_t left = 0; left < size.width; left += across) {
            int32_t cb = 0, cr = 0, count = 0;
            for (int32_t v = top; v < std::min(top + down, size.height); ++v)
                for (int32_t h = left; h < std::min(left + across, size.width); ++h, ++count) {
                    const auto channel = [&](int i) {
                        return m_channels[i].start[m_channels[i].pitch * (y + v) + ptrdiff_t{m_step} * (x + h)];
                    };
                    const Pixel pixel{channel(0), channel(1), channel(2)};
                    to.component[0][v * pitch + h] = static_cast<uint8_t>(pixel.y());
                    cb += pixel.cb();
                    cr += pixel.cr();
                }
            // Groups have 1, 2 or 4 pixels.
            const int32_t i = top / down * 8 + left / across;
            // Adding count / 2 rounds to the nearest. Groups at the edge may have fewer pixels,
            // but count is at least 1, as top and left lie inside size.
            to.component[1][i] = static_cast<uint8_t>((cb + count / 2) / count);
            to.component[2][i] = static_cast<uint8_t>((cr + count / 2) / count);
        }
}

// Chrominance comes from the top left pixel of each four. What the picture doesn't cover repeats its edge.
void RgbConverter::convert565(McuSamples& to, int32_t x, int32_t y, JpgSize size) const {
    const auto pixel = [&](int32_t h, int32_t v) {
        return Pixel565(m_channels[0].start + m_channels[0].pitch * (y + v) + ptrdiff_t{2} * (x + h));
    };
    int32_t row = 0;
    for (; 2 * row < size.height; ++row) {
        const int32_t top = 2 * row, bottom = std::min(top + 1, size.height - 1);
        uint8_t* upper = to.component[0] + 16 * top;
        uint8_t* lower = upper + 16;
        for (int32_t column = 0; column < 8; ++column) {
            const int32_t left = 2 * column, right = left + 1, last = size.width - 1;
            if (right <= last) {
                upper[left] = pixel(left, top).y();
                upper[right] = pixel(right, top).y();
                lower[left] = pixel(left, bottom).y();
                lower[right] = pixel(right, bottom).y();
            } else {
                upper[left] = upper[right] = lower[left] = lower[right] = pixel(last, top).y();
            }
            // The clamp keeps to even columns: at a width of 6, last is 5, and a left of 6 falls
            // back to pixel 4.
            const Pixel565 chroma = pixel(std::min(left, last - last % 2), top);
            to.component[1][8 * row + column] = chroma.cb();
            to.component[2][8 * row + column] = chroma.cr();
        }
    }
    for (; row < 8; ++row) {
        std::copy_n(to.component[0] + 32 * row - 16, 16, to.component[0] + 32 * row);
        std::copy_n(to.component[0] + 32 * row - 16, 16, to.component[0] + 32 * row + 16);
        for (int i = 1; i < 3; ++i) std::copy_n(to.component[i] + 8 * row - 8, 8, to.component[i] + 8 * row);
    }
}

}  // namespace jpeg
