#include "imagelib/effects/auto/colour_balance.h"

#include <cmath>

#include "imagelib/effects/auto/auto.h"
#include "imagelib/effects/auto/measure.h"

using namespace effects;

namespace {

constexpr int32_t kBright = 121;

// Bright pixels that are nearly grey.
struct BrightGreys {
    int64_t count = 0, cr = 0, cb = 0, red = 0, blue = 0;
    void add(int32_t toRed, int32_t toBlue, const Pixel& rgb) {
        ++count;
        cr += toRed;
        cb += toBlue;
        red += rgb.c[0];
        blue += rgb.c[2];
    }
};

struct Correction {
    int32_t red = 0, green = 0, blue = 0;
};

Correction correctionFor(const BrightGreys& greys) {
    if (!greys.count) return {};
    const auto mean = [&](int64_t sum) { return static_cast<float>(sum) / static_cast<float>(greys.count); };
    const auto percent = [](float gain) { return toI32((static_cast<double>(gain) - 1) * 100); };
    const double cr = mean(greys.cr), cb = mean(greys.cb);
    const auto red = static_cast<float>(1 + (cr + 0.1626 * cb) / (-0.4726 * mean(greys.red)));
    const auto blue = static_cast<float>(1 + (cb + 0.3374 * cr) / (-0.4726 * mean(greys.blue)));
    // Where both would rise or both would fall, green takes the smaller part instead.
    const bool bothRise = red >= 1 && blue >= 1, bothFall = red < 1 && blue < 1;
    if (!bothRise && !bothFall) return {percent(red), 0, percent(blue)};
    const bool byRed = bothRise ? std::abs(blue) >= std::abs(red) : std::abs(blue) <= std::abs(red);
    if (byRed) return {0, percent(1 / red), percent(blue / red)};
    return {percent(red / blue), percent(1 / blue), 0};
}

void store(const Correction& correction, MIPAutoFixParam& request) {
    request.red = correction.red;
    request.green = correction.green;
    request.blue = correction.blue;
}

Result measureYuv(const MBITMAP* image, MIPAutoFixParam* request, int32_t chromaStep) {
    if (!request || !areYuvPlanes(image, image ? image->plane : nullptr, chromaStep)) return kBadArgument;
    const auto isNeutral = [](int32_t chroma) { return chroma >= 98 && chroma <= 157; };
    BrightGreys greys;
    forEachYuv(*image, chromaStep, [&](const Pixel& yuv) {
        const auto [y, u, v] = yuv.c;
        if (y >= kBright && isNeutral(u) && isNeutral(v)) greys.add(v - 127, u - 127, yuvToRgb(yuv));
    });
    store(correctionFor(greys), *request);
    return kOk;
}

bool changesNothing(const MIPAutoFixParam& request) { return !request.red && !request.green && !request.blue; }

Result adjust(const MBITMAP* image, uint8_t* const* planes, const MIPAutoFixParam* request, int32_t chromaStep) {
    if (!areYuvPlanes(image, planes, chromaStep) || !request) return kBadArgument;
    if (changesNothing(*request)) return kOk;
    correctYuv(*image, planes, chromaStep,
               YuvGains(balanceGain(request->red), balanceGain(request->green), balanceGain(request->blue)));
    return kOk;
}

}  // namespace

namespace effects {

YuvGains::YuvGains(double red, double green, double blue) {
    const double factors[3][3] = {
        {0.299 * red + 0.587 * green + 0.114 * blue, -0.20200431 * green + 0.202008 * blue,
         0.419198 * red - 0.41920018 * green},
        {-0.1687 * red - 0.3313 * green + 0.5 * blue, 0.114010269 * green + 0.886 * blue,
         -0.2365174 * red + 0.236594582 * green},
        {0.5 * red - 0.4187 * green - 0.0813 * blue, 0.144087231 * green - 0.1440636 * blue,
         0.701 * red + 0.299010418 * green},
    };
    for (int i = 0; i < 3; ++i)
        for (int j = 0; j < 3; ++j) m_factors[i][j] = toI32(1024 * factors[i][j]);
}

float balanceGain(int32_t percent) { return static_cast<float>(percent / 100.0) + 1.0f; }

ChannelTables balanceTables(int32_t red, int32_t green, int32_t blue) {
    const int32_t percents[3] = {red, green, blue};
    ChannelTables tables;
    for (int c = 0; c < 3; ++c) {
        const int64_t gain = toI32(balanceGain(percents[c]) * 1024.0f);
        for (int i = 0; i < 256; ++i)
            tables[c][i] = static_cast<uint8_t>(std::clamp<int64_t>((i * gain) >> 10, 0, 255));
    }
    return tables;
}

void dampCast(MIPAutoFixParam& request) {
    if (request.blue < 0 || request.red > 0) return;
    request.blue = toI32(request.blue / 2.5);
    request.red = toI32(request.red / 2.5);
    request.green /= 3;
}

}  // namespace effects

Result GetAutoColorBalancePara(const MBITMAP* image, const uint8_t*, MIPAutoFixParam* request, const uint8_t*) {
    if (!isReadable(image) || !request) return kBadArgument;
    if (!request->balanceFlag) return kOk;
    const auto isNeutral = [](int32_t chroma) { return chroma >= -29 && chroma <= 30; };
    BrightGreys greys;
    PixelLayout layout;
    if (isFixableRgb(image->colorId) && mbf_GetPixInfo(image->colorId, &layout) == kOk)
        forEachRgb(layout, *image, [&](const Pixel& rgb, int) {
            if (Yuv8::luma(rgb) < kBright) return;
            const auto [red, green, blue] = rgb.c;
            const int32_t cb = (-43 * red - 85 * green + 128 * blue + 128) >> 8;
            const int32_t cr = (-21 * blue - 107 * green + 128 * red + 128) >> 8;
            if (isNeutral(cb) && isNeutral(cr)) greys.add(cr, cb, rgb);
        });
    Correction correction = correctionFor(greys);
    if (correction.red > 6) correction.red = std::min(correction.red - 6, 40);
    if (correction.green < -10)
        correction.green += 6;
    else
        correction.green = std::min(correction.green, 8);
    store(correction, *request);
    return kOk;
}

Result AutoColorBalancePara(const MBITMAP* image, uint8_t* const*, MIPAutoFixParam* request, const uint8_t*) {
    return measureYuv(image, request, 1);
}
Result AutoColorBalancePara_NV21(const MBITMAP* image, uint8_t* const*, MIPAutoFixParam* request, const uint8_t*) {
    return measureYuv(image, request, 2);
}

Result AutoColorBalanceProcess(const MBITMAP* image, uint8_t* plane, const MIPAutoFixParam* request, const uint8_t*) {
    if (!image || !plane || !request) return kBadArgument;
    if (changesNothing(*request)) return kOk;
    lookUpRgb(withPlane(*image, plane), balanceTables(request->red, request->green, request->blue));
    return kOk;
}

Result ColorBalanceAdjust(const MBITMAP* image, uint8_t* const* planes, const MIPAutoFixParam* request,
                          const uint8_t*) {
    return adjust(image, planes, request, 1);
}
Result ColorBalanceAdjust_NV21(const MBITMAP* image, uint8_t* const* planes, const MIPAutoFixParam* request,
                               const uint8_t*) {
    return adjust(image, planes, request, 2);
}

Result MIP_GetAutoWhiteBalancePara(const MBITMAP* image, int32_t* percentages) {
    if (!image || !percentages) return kBadArgument;
    if (!isFixableRgb(image->colorId)) return kOk;
    MIPAutoFixParam request = {};
    request.balanceFlag = 1;
    ZEL_TRY(GetAutoColorBalancePara(image, nullptr, &request, nullptr));
    dampCast(request);
    const int32_t found[3] = {request.red, request.green, request.blue};
    for (int c = 0; c < 3; ++c) percentages[c] = std::clamp(found[c], -100, 100);
    return kOk;
}
