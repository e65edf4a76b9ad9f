#include "imagelib/effects/auto/auto.h"
#include "imagelib/effects/auto/light.h"
#include "imagelib/effects/auto/measure.h"
#include "imagelib/effects/auto/temperature.h"

using namespace effects;

namespace {

constexpr int32_t kBlock = 16;

struct Sums {
    std::array<int64_t, 3> c = {};  // red, green and blue light
    int64_t pixels = 0;
    void add(const Sums& other) {
        for (size_t i = 0; i < c.size(); ++i) c[i] += other.c[i];
        pixels += other.pixels;
    }
};

// Blocks that are nearly grey tell the colour of the light. All others have a colour of their own: a meadow is green.
class GreyWorld {
public:
    template <class Pixels>
    void addBlock(const Pixels& pixels, const MBITMAP& image, int32_t left, int32_t top) {
        const auto& table = linearLight();
        Sums block;
        for (int32_t y = top; y < top + kBlock - 1; ++y) {
            const uint8_t* at = rowOf(image, 0, y) + static_cast<size_t>(left) * pixels.kBytes;
            for (int32_t x = 0; x < kBlock; ++x, at += pixels.kBytes) {
                const Pixel pixel = pixels.read(at);
                const auto& [red, green, blue] = pixel.c;
                const Sums light = {{table[red], table[green], table[blue]}, 1};
                // Some rows are enough to find white. A full channel doesn't tell how much light there was.
                if (y % 4 == 0 && std::max({red, green, blue}) < 255)
                    m_byDarkest[std::min({red, green, blue})].add(light);
                const int32_t luma = Yuv8::luma(pixel);
                if (luma >= 10 && luma <= 245) block.add(light);
            }
        }
        const auto& [red, green, blue] = block.c;
        const double toBlue = static_cast<double>(green) / static_cast<double>(blue),
                     toRed = static_cast<double>(green) / static_cast<double>(red);
        if (toBlue > 0.5 && toBlue < 2 && toRed > 0.5 && toRed < 2) m_grey.add(block);
    }

    // Light colours what is white, too. What white doesn't share is the colour of things, like a pale sky's.
    Gains gains() const {
        Gains gains = {1024, 1024, 1024};
        const Sums white = findWhite();
        if (!m_grey.pixels || !std::ranges::min(white.c)) return gains;
        const auto brightest = static_cast<size_t>(std::ranges::max_element(white.c) - white.c.begin());
        for (size_t i = 0; i < gains.size(); ++i) {
            const auto castOf = [&](const Sums& sums) {
                return static_cast<double>(sums.c[brightest]) / static_cast<double>(sums.c[i]);
            };
            // Blocks with a strong cast don't count as grey, so it can be twice as strong as the others have it.
            const double most = castOf(m_grey) * castOf(m_grey);
            gains[i] = toI32(1024 * std::clamp(most, 1.0, castOf(white)) + 0.5);
        }
        return gains;
    }

private:
    // One pixel of 1,000: those whose darkest channel is the brightest. A red thing is bright, but not white.
    Sums findWhite() const {
        Sums all, white;
        for (const Sums& sums : m_byDarkest) all.add(sums);
        for (size_t i = m_byDarkest.size(); i-- > 0 && 1000 * white.pixels <= all.pixels;) white.add(m_byDarkest[i]);
        return white;
    }

    Sums m_grey;
    std::array<Sums, 256> m_byDarkest;
};

Result measureLight(const MBITMAP* image, Gains& gains) {
    if (!isReadable(image)) return kBadArgument;
    PixelLayout layout;
    if (mbf_GetPixInfo(image->colorId, &layout) || !isRgb(layout)) return kUnsupported;
    GreyWorld world;
    withRgbPixels(layout, [&](const auto& pixels) {
        // The last full row of blocks does not count.
        for (int32_t row = 0; row < image->height / kBlock - 1; ++row)
            for (int32_t column = 0; column < image->width / kBlock; ++column)
                world.addBlock(pixels, *image, column * kBlock, row * kBlock);
    });
    gains = world.gains();
    return kOk;
}

}  // namespace

Result MIP_GetAutoColorFormula(const MBITMAP* image, const uint32_t*, int32_t* gains) {
    if (!gains) return kBadArgument;
    Gains found;
    ZEL_TRY(measureLight(image, found));
    std::copy(found.begin(), found.end(), gains);
    return kOk;
}

Result MIP_GetAutoWBPara(const MBITMAP* image, int32_t* temperature, int32_t* tint) {
    if (!temperature || !tint) return kBadArgument;
    Gains gains;
    ZEL_TRY(measureLight(image, gains));
    const WhiteBalance balance = whiteBalanceOf(gains);
    *temperature = balance.temperature;
    *tint = balance.tint;
    return kOk;
}

Result MIP_GetWhiteBalancePara(const MBITMAP* image, MIPWhiteBalanceParam* param) {
    if (!image || !param) return kBadArgument;
    if (!isFixableRgb(image->colorId)) return kOk;
    int32_t temperature, tint;
    ZEL_TRY(MIP_GetAutoWBPara(image, &temperature, &tint));
    *param = {kWhiteBalanceMeasured, temperature, tint};
    return kOk;
}
