#include "imagelib/effects/auto/auto.h"
#include "imagelib/effects/auto/light.h"
#include "imagelib/effects/auto/measure.h"
#include "imagelib/effects/auto/temperature.h"

using namespace effects;

namespace {

constexpr int32_t kBlock = 16;

struct Sums {
    int64_t c[3] = {};
    void add(const Sums& other) {
        for (int i = 0; i < 3; ++i) c[i] += other.c[i];
    }
};

// The light of a block's pixels, but for those that are nearly black or burnt out.
template <class Pixels>
Sums sumBlock(const Pixels& pixels, const MBITMAP& image, int32_t left, int32_t top) {
    const auto& light = linearLight();
    Sums sums;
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
        const auto green = static_cast<double>(block.c[1]);
        const double toBlue = green / static_cast<double>(block.c[2]), toRed = green / static_cast<double>(block.c[0]);
        if (toBlue > 0.5 && toBlue < 2 && toRed > 0.5 && toRed < 2) m_grey.add(block);
    }
    Gains gains() const {
        const auto& [red, green, blue] = m_grey.c;
        if (!green) return {1024, 1024, 1024};
        const auto gainOf = [most = static_cast<double>(std::max({red, green, blue}))](int64_t sum) {
            return toI32(1024 * most / static_cast<double>(sum) + 0.5);
        };
        return {gainOf(red), gainOf(green), gainOf(blue)};
    }

private:
    Sums m_grey;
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
