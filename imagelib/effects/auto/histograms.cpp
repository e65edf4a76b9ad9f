/*
 * Pixels are counted into parts of 256 bins, and the used range of those bins becomes the gains
 * and offsets of an effect. MIP_GetHistogram fills the block that MIP_GetAutoProcessFormula reads,
 * so both need the same effectId. Counts are added to what the bins hold, so the caller has to
 * clear them first. The other histogram functions turn counts into percentages, and keepColors can
 * widen the ranges before the formula is made.
 */
#include <cmath>

#include "imagelib/effects/auto/auto.h"
#include "imagelib/effects/auto/light.h"
#include "imagelib/effects/auto/measure.h"

using namespace effects;

namespace {

constexpr int32_t kLumaPart = 3;

void addTo(uint32_t* bins, const Bins& counts) {
    for (size_t i = 0; i < counts.size(); ++i) bins[i] += counts[i];
}

// Exposure is judged by the stored values and by the light that they stand for.
void countForExposure(const PixelLayout& layout, const MBITMAP& image, uint32_t* bins) {
    const auto& light = linearLight();
    RgbCounters counters;
    Bins luma[2] = {};
    forEachRgb(layout, image, [&](const Pixel& pixel, int turn) {
        counters.count(pixel, turn);
        // The weights add up to 1,024, so the shift keeps the result within the range of the light
        // table.
        ++luma[turn][(306 * light[pixel.c[0]] + 601 * light[pixel.c[1]] + 117 * light[pixel.c[2]]) >> 10];
    });
    const RgbCounts counts = counters.joined();
    for (int c = 0; c < 3; ++c) {
        addTo(bins + 256 * c, counts[c]);
        // Stored value and light share a part, so a pixel counts twice here but once in the luma
        // part. A grey of 128 lands in bins 128 and 55.
        for (int i = 0; i < 256; ++i) bins[256 * c + light[i]] += counts[c][i];
    }
    for (const Bins& counts : luma) addTo(bins + 256 * kLumaPart, counts);
}

// All pixels together are 100 percent.
void toPercent(uint32_t* bins, int64_t pixels) {
    // Percentages have 16 fractional bits. Up to 65,536 pixels the factor is rounded down first:
    // 10,000 pixels give 655, so a full bin holds 6,550,000 and not 6,553,600. For large photos
    // that factor would fall to 0, so there the product comes first, in 64 bits. pixels must not
    // be 0.
    constexpr int64_t kWhole = 100 << 16, kFactorIsFine = 1 << 16;
    for (int i = 0; i < 256; ++i)
        bins[i] =
            static_cast<uint32_t>(pixels <= kFactorIsFine ? bins[i] * (kWhole / pixels) : bins[i] * kWhole / pixels);
}

bool hasHistogram(uint32_t colorId) {
    return colorId == kColorBgr24 || colorId == kColorRgb24 || colorId == kColorRgb565 || colorId == kColorBgr565 ||
           colorId == kColorGray8;
}

Result checkHistograms(const MBITMAP* image, uint32_t* const* histograms, int first, int end) {
    if (!image || !histograms || !hasPixels(*image) || !image->plane[0]) return kBadArgument;
    for (int i = first; i < end; ++i)
        if (!histograms[i]) return kBadArgument;
    return kOk;
}

struct EndPoints {
    int32_t low = 0, high = 255;
};
EndPoints usedRange(const uint32_t* bins) {
    EndPoints ends;
    while (ends.low < 256 && !bins[ends.low]) ++ends.low;
    // Empty bins count as fully used, which leaves a stretch without effect. The search from the
    // top needs this exit, as it stops only at a filled bin.
    if (ends.low == 256) return {};
    while (!bins[ends.high]) --ends.high;
    return ends;
}

struct StretchWords {
    int gain, offset;
};
constexpr StretchWords kStretchWords[3] = {{0, 3}, {5, 7}, {10, 11}};

// Together the channels are stretched from a whole number on, each by itself from a fraction.
void setStretch(const uint32_t* bins, bool together, const StretchWords& words, int32_t* record) {
    const EndPoints ends = usedRange(bins);
    // A single value has no range to divide by. Only the gain is written, and the offset keeps
    // what the caller put there.
    if (ends.low == ends.high) {
        record[words.gain] = 256;
        return;
    }
    // The range from 10 to 200 gives 255 / 190 = 1.342, a gain of 344 in 256ths. The start is
    // -13.42, an offset of -3435, or -3327 once it is cut to -13.
    const float factor = 255.0f / static_cast<float>(ends.high - ends.low);
    float start = static_cast<float>(ends.low) * -factor;
    if (together) start = std::trunc(start);
    record[words.gain] = toI32(factor * 256 + 0.5);
    record[words.offset] = toI32(start * 256 + 0.5);
}

int32_t exposureGain(const uint32_t* bins) {
    int32_t low = 0, high = 0;
    for (int part = 0; part < 4; ++part) {
        const EndPoints ends = usedRange(bins + 256 * part);
        low = std::max(low, ends.low);
        high = std::max(high, ends.high);
    }
    float gain = high ? std::clamp(static_cast<float>(153.0 / high), 0.0625f, 16.0f) : 16.0f;
    if (low > 2.55) gain = static_cast<float>(gain * 255.0f * 0.01 / low);
    const auto stops = static_cast<float>(std::log(static_cast<double>(gain)) / 0.69314718056);
    // The gain is rounded to twentieths of a stop. With 100 as the highest value it is 1.53, or
    // 0.614 stops, which makes 12 steps and 2^0.6 × 256 = 388. It is above 0 even after the cut
    // for missing blacks, so the logarithm exists.
    const int32_t steps = toI32(stops * 20 + 0.5);
    const auto exponent = static_cast<float>(steps * 0.05);
    return toI32(static_cast<float>(std::exp2(static_cast<double>(exponent))) * 256.0f);
}

}  // namespace

Result MIP_GetHistogram(const MBITMAP* image, uint32_t effectId, uint32_t* bins) {
    if (!isReadable(image) || !bins) return kBadArgument;
    const bool exposure = effectId == kEffectAutoExposure;
    if (!exposure && effectId != kEffectStretchChannels && effectId != kEffectStretch) return kBadArgument;
    PixelLayout layout;
    if (mbf_GetPixInfo(image->colorId, &layout) || !(isRgb(layout) || (isGray(layout) && !exposure)))
        return kUnsupported;
    if (exposure) {
        countForExposure(layout, *image, bins);
    } else if (isGray(layout)) {
        const Bins counts = countBytes(*image);
        addTo(bins, counts);
        // All pixels sit in one bin of the other two parts, so setStretch finds a single value
        // there and gives them a gain of 256.
        for (const int part : {1, 2}) bins[256 * part + 128] += static_cast<uint32_t>(countOf(counts));
    } else {
        const RgbCounts counts = countRgb(*image);
        for (int c = 0; c < 3; ++c) addTo(effectId == kEffectStretch ? bins : bins + 256 * c, counts[c]);
    }
    return kOk;
}

void effects::keepColors(const MBITMAP& photo, uint32_t* bins) {
    RgbLevels levels;
    for (size_t c = 0; c < levels.size(); ++c) {
        const EndPoints ends = usedRange(bins + 256 * c);
        levels[c] = {ends.high, ends.low};
    }
    keepColors(photo, levels);
    // One more count at each level makes usedRange reach it. Counts are never taken away, so a
    // range can grow but not shrink. Levels must be 0 to 255.
    for (size_t c = 0; c < levels.size(); ++c)
        for (const int32_t level : {levels[c].low, levels[c].high}) ++bins[256 * c + static_cast<size_t>(level)];
}

Result MIP_GetHistogramRGB(const MBITMAP* image, uint32_t* const* histograms) {
    ZEL_TRY(checkHistograms(image, histograms, 0, 3));
    PixelLayout layout;
    if (!hasHistogram(image->colorId) || mbf_GetPixInfo(image->colorId, &layout) || !isRgb(layout)) return kUnsupported;
    const RgbCounts counts = countRgb(*image);
    for (int c = 0; c < 3; ++c) {
        addTo(histograms[c], counts[c]);
        toPercent(histograms[c], int64_t{image->width} * image->height);
    }
    return kOk;
}

Result MIP_GetHistogramGray(const MBITMAP* image, uint32_t* const* histograms) {
    const bool isGrayImage = image && image->colorId == kColorGray8;
    // A grey image fills all four histograms, others only the last, and only those that get
    // written must exist.
    ZEL_TRY(checkHistograms(image, histograms, isGrayImage ? 0 : 3, 4));
    if (!hasHistogram(image->colorId)) return kUnsupported;
    uint32_t* const gray = histograms[3];
    addTo(gray, isGrayImage ? countBytes(*image) : countLuma(*image));
    toPercent(gray, int64_t{image->width} * image->height);
    if (isGrayImage)
        for (int c = 0; c < 3; ++c) std::copy_n(gray, 256, histograms[c]);
    return kOk;
}

Result MIP_GetCommonHistogram(const MBITMAP* image, uint32_t flags, uint32_t* const* histograms) {
    if (!image || !histograms) return kBadArgument;
    if (!hasHistogram(image->colorId)) return kUnsupported;
    Result result = kOk;
    if (flags & kHistogramRgb) result = MIP_GetHistogramRGB(image, histograms);
    // Asked for both, a grey image is refused by the first call, but this one fills all four
    // histograms and its kOk is the answer.
    if (flags & kHistogramGray) result = MIP_GetHistogramGray(image, histograms);
    return result;
}

Result MIP_GetAutoProcessFormula(const uint32_t* bins, uint32_t effectId, int32_t* record) {
    if (!bins || !record) return kBadArgument;
    switch (effectId) {
        case kEffectStretchChannels:
            for (int c = 0; c < 3; ++c) setStretch(bins + 256 * c, false, kStretchWords[c], record);
            return kOk;
        case kEffectStretch:
            for (const StretchWords& words : kStretchWords) setStretch(bins, true, words, record);
            return kOk;
        case kEffectAutoExposure:
            *record = exposureGain(bins);
            return kOk;
        default:
            return kBadArgument;
    }
}
