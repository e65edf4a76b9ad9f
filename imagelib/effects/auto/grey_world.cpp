#include "imagelib/effects/auto/auto.h"
#include "imagelib/effects/auto/light.h"
#include "imagelib/effects/auto/measure.h"
#include "imagelib/effects/auto/temperature.h"

using namespace effects;

namespace {

constexpr int32_t kBlock = 16;

struct Sums {
    int64_t c[3] = {}, blocks = 0;
    void add(const Sums& other) {
        for (int i = 0; i < 3; ++i) c[i] += other.c[i];
        blocks += other.blocks;
    }
};

// The light of a block's pixels, but for those that are nearly black or burnt out.
template <class Pixels>
Sums sumBlock(const Pixels& pixels, const MBITMAP& image, int32_t left, int32_t top) {
    const auto& light = linearLight();
    Sums sums;
    sums.blocks = 1;
    for (int32_t y = top; y < top + kBlock - 1; ++y) {
        const uint8_t* at = rowOf(image, 0, y) + static_cast<size_t>(left) * pixels.kBytes;
        for (int32_t x = 0; x < kBlock; ++x, at += pixels.kBytes) {
            const Pixel pixel = pixels.read(at);
            const int32_t luma = Yuv8::luma(pixel);
            if (luma < 10 || luma > 245) continue;
            for (int i = 0; i < 3; ++i) sums.c[i] += light[pixel.c[i]];
        }
    }
    return sums;
}

// Blocks that are nearly grey tell the colour of the light. All others have a colour of their own: a meadow is green.
class GreyWorld {
public:
    void add(const Sums& block) {
        const auto& [red, green, blue] = block.c;
        const double toBlue = static_cast<double>(green) / static_cast<double>(blue),
                     toRed = static_cast<double>(green) / static_cast<double>(red);
        if (toBlue > 0.5 && toBlue < 2 && toRed > 0.5 && toRed < 2)
            m_grey[static_cast<size_t>((red + green + blue) / (3 * kBlock * (kBlock - 1)))].add(block);
    }
    // Light colours the clouds too. What the brightest tenth doesn't share is the colour of things, like a pale sky's.
    Gains gains() const {
        Sums all, brightest;
        for (const Sums& sums : m_grey) all.add(sums);
        if (!all.blocks) return {1024, 1024, 1024};
        for (auto sums = m_grey.rbegin(); 10 * brightest.blocks < all.blocks; ++sums) brightest.add(*sums);
        double light[3];
        for (int i = 0; i < 3; ++i) {
            const auto besideGreen = [i](const Sums& sums) {
                return static_cast<double>(sums.c[i]) / static_cast<double>(sums.c[1]);
            };
            const auto [least, most] = std::minmax({besideGreen(all), besideGreen(brightest)});
            light[i] = std::clamp(1.0, least, most);
        }
        const double most = *std::ranges::max_element(light);
        const auto gainOf = [most](double part) { return toI32(1024 * most / part + 0.5); };
        return {gainOf(light[0]), gainOf(light[1]), gainOf(light[2])};
    }

private:
    std::array<Sums, 256> m_grey;  // by their brightness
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
                world.add(sumBlock(pixels, *image, column * kBlock, row * kBlock));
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
