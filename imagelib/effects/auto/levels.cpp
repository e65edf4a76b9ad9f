#include "imagelib/effects/auto/measured.h"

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

}  // namespace

ChannelTables effects::measureLevels(const Photo& photo, MIPAutoFixResult& result) {
    RgbCounters counters;
    forEachRow(photo, [&](const PixelRow& row) {
        forEachInTurn(row.count, [&](int32_t i, int turn) { counters.count(row.at(i), turn); });
    });
    const RgbCounts counts = counters.joined();
    // As it was before any correction: light makes more levels of one colour.
    const bool isOneColor = isPlain(countRgb(photo.bitmap));
    Stretch stretches[3];
    ChannelTables tables;
    for (int c = 0; c < 3; ++c) {
        // Where a channel hardly varies, both levels can lie in one bin, and then they cross.
        const Levels levels = getLimLevel(counts[c], 0.006, 0.006);
        if (levels.high > levels.low && !isOneColor) stretches[c] = stretchOf(levels);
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
    const MBITMAP copy = withPlane(*image, plane);
    lookUpRgb(copy, measureLevels(copy, *result));
    return kOk;
}

Result GetShadowHighlightPara(const MBITMAP* image, const uint8_t* plane, const MIPAutoFixParam* request,
                              MIPAutoFixResult* result) {
    if (!image || !plane || !request || !result) return kBadArgument;
    measureShadows(withPlane(*image, plane), *request, *result);
    return kOk;
}
