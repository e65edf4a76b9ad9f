#include "imagelib/effects/auto/light.h"
#include "imagelib/effects/auto/measured.h"
#include "imagelib/effects/auto/temperature.h"

using namespace effects;

namespace {

// How many bins it takes to hold more than so many pixels.
template <class Iterator>
int32_t binsAbove(int64_t limit, Iterator first) {
    int64_t sum = 0;
    int32_t used = 0;
    while (used < 256 && sum <= limit) {
        sum += *first++;
        ++used;
    }
    return used;
}

// Some hundred lines tell the light of them all.
Gains lightOf(MBITMAP photo) {
    const int32_t step = std::max(photo.height / 512, 1);
    photo.height /= step;
    photo.pitch[0] *= step;
    Gains gains = {1024, 1024, 1024};
    MIP_GetAutoColorFormula(&photo, nullptr, gains.data());
    return gains;
}

bool isRange(const Levels& levels) { return levels.high > levels.low; }

RgbCounts countCorrected(const Photo& photo) {
    RgbCounters counters;
    forEachRow(photo, [&](const PixelRow& row) {
        forEachInTurn(row.count, [&](int32_t i, int turn) { counters.count(row.at(i), turn); });
    });
    return counters.joined();
}

// The result gets what the tables do.
ChannelTables stretch(const RgbLevels& levels, MIPAutoFixResult& result) {
    Stretch stretches[3];
    ChannelTables tables;
    for (size_t c = 0; c < levels.size(); ++c) {
        // Where a channel hardly varies, both levels can lie in one bin, and then they cross.
        if (isRange(levels[c])) stretches[c] = stretchOf(levels[c]);
        tables[c] = tableOf(stretches[c]);
    }
    const auto& [red, green, blue] = stretches;
    result.redGain = red.gain;
    result.redOffset = red.offset;
    result.greenGain = green.gain;
    result.greenOffset = green.offset;
    result.blueGain = blue.gain;
    result.blueOffset = blue.offset;
    return tables;
}

}  // namespace

void effects::keepColors(const MBITMAP& photo, RgbLevels& levels) {
    int32_t black = 255, white = 0;
    size_t brightest = 0;
    for (size_t c = 0; c < levels.size(); ++c) {
        if (!isRange(levels[c])) continue;
        black = std::min(black, levels[c].low);
        if (levels[c].high > white) brightest = c;
        white = std::max(white, levels[c].high);
    }
    // Not every photo has something white, so the light can be twice as strong as measured.
    const Gains light = lightOf(photo);
    const double cast = static_cast<double>(std::ranges::max(light)) / light[brightest];
    const int32_t leastWhite = toI32(255 * storedOf(linearOf(white / 255.0) / (cast * cast)) + 0.5);
    for (Levels& channel : levels)
        if (isRange(channel)) channel = {std::max(channel.high, leastWhite), black};
}

ChannelTables effects::measureLevels(const Photo& photo, const MBITMAP& original, MIPAutoFixResult& result) {
    const RgbCounts before = countRgb(original), counts = countCorrected(photo);
    // Corrections make more levels of one colour.
    if (isPlain(before)) return stretch({}, result);
    RgbLevels levels = {endsOf(counts[0]), endsOf(counts[1]), endsOf(counts[2])};
    keepColors(original, levels);
    int32_t white = 0;
    for (const Levels& channel : levels)
        if (isRange(channel)) white = std::max(white, channel.high);
    // The colour of the light is corrected whether the photo needs a stretch or not.
    const Levels ends = endsOf(before);
    for (Levels& channel : levels) {
        if (!isRange(channel)) continue;
        const Levels common = easeIn({white, channel.low}, ends);
        channel = {common.high - (white - channel.high), common.low};
    }
    return stretch(levels, result);
}

void effects::measureShadows(const Photo& photo, const MIPAutoFixParam& request, MIPAutoFixResult& result) {
    const MBITMAP& image = photo.bitmap;
    const Bins luma = countLuma(photo);
    const int64_t pixels = hasPixels(image) ? int64_t{image.width} * image.height : 0;
    const int64_t mean = pixels ? static_cast<int64_t>(static_cast<float>(sumOf(luma))) / pixels : 0;
    const auto share = [&](double part) { return static_cast<int64_t>(image.width * part * image.height); };
    const Levels ends = getLimLevel(luma, 0.001, 0.001);
    result.whitePoint = ends.high;
    result.blackPoint = ends.low;
    // Where the darkest and the brightest pixels end, if the mean tells how many there are of each.
    const auto bright = static_cast<double>(mean);
    result.shadowLevel = request.shadows ? binsAbove(share(bright / -255.0 + 1), luma.begin()) : 0;
    result.highlightLevel = request.highlights ? 255 - binsAbove(share(bright / 255.0), luma.rbegin()) : 0;
    result.shadows = request.shadows;
    result.highlights = request.highlights;
}

Result GetAutolevelPara(const MBITMAP* image, uint8_t* plane, const MIPAutoFixParam*, MIPAutoFixResult* result,
                        const uint8_t*) {
    if (!image || !plane || !result) return kBadArgument;
    const MBITMAP copy = withPlane(*image, plane), &original = image->plane[0] ? *image : copy;
    RgbLevels levels = {};
    if (!isPlain(countRgb(original))) {
        const RgbCounts counts = countRgb(copy);
        for (size_t c = 0; c < levels.size(); ++c) levels[c] = getLimLevel(counts[c], 0.006, 0.006);
        keepColors(original, levels);
    }
    lookUpRgb(copy, stretch(levels, *result));
    return kOk;
}

Result GetShadowHighlightPara(const MBITMAP* image, const uint8_t* plane, const MIPAutoFixParam* request,
                              MIPAutoFixResult* result) {
    if (!image || !plane || !request || !result) return kBadArgument;
    measureShadows(withPlane(*image, plane), *request, *result);
    return kOk;
}
