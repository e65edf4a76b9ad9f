// Colour effects on a photo of 12 megapixels, creation included, beside libvips and libyuv, on one thread.

#include <libyuv.h>

#include <string>
#include <vector>

#include "bench/beside_vips/effects.h"
#include "imagelib/effects/test_effects.h"

using vips::VImage;

int main(int, char** arguments) {
    if (!beginVips(arguments[0])) return 1;

    // Four bytes for each pixel is the most that a colour here needs. The rows are packed by
    // colour, so a run with 24 bits uses the first three quarters of a buffer, and one with NV21
    // the first three eighths.
    std::vector<uint8_t> from = photo(4), to = photo(4), theirs = photo(4);
    // Marks the samples as sRGB, so that the conversions to HSV and Lab below know what they start
    // from.
    const VImage image = imageOf(from).copy(VImage::option()->set("interpretation", VIPS_INTERPRETATION_sRGB));
    std::vector<uint8_t> inverse(768);
    // An inverted table with three equal channels: level 10 becomes 245 in each.
    for (size_t i = 0; i < inverse.size(); ++i) inverse[i] = static_cast<uint8_t>(255 - i / 3);
    const VImage table = VImage::new_from_memory(inverse.data(), inverse.size(), 256, 1, 3, VIPS_FORMAT_UCHAR);
    const auto lookUp = [&] { compute(image.maplut(table)); };
    // The way there and back stands for an effect that works on hue and saturation; no pixel is
    // altered in between.
    const auto throughHsv = [&] {
        compute(image.colourspace(VIPS_INTERPRETATION_HSV).colourspace(VIPS_INTERPRETATION_sRGB));
    };
    const auto throughLab = [&] {
        compute(image.colourspace(VIPS_INTERPRETATION_LAB).colourspace(VIPS_INTERPRETATION_sRGB));
    };
    const auto gray = [&] { libyuv::ARGBGrayTo(from.data(), 4 * kWidth, theirs.data(), 4 * kWidth, kWidth, kHeight); };

    // Holds the samples of both kinds at first. The comparisons by name look their records up
    // here, so they have to come before the two with their own limits are erased.
    std::vector<SampleRecord> others = colourSamples({kWidth, kHeight});
    for (const SampleRecord& record : styleSamples({kWidth, kHeight})) others.push_back(record);
    // Runs the records as one list in one handle, so that the engine can treat them together, as
    // with the three look-ups below.
    const auto compare = [&](const char* work, std::vector<SampleRecord> records, uint32_t color, const char* peer,
                             const auto& theirWork, double limit) {
        report(work, peer,
               bestOf(
                   7, [&] { change(records, color, to, from); }, theirWork),
               limit);
    };
    // Returns a copy of the first record with this effect. The effect must be among the samples,
    // since the place found is read without a test for the end.
    const auto named = [&](uint32_t effect) {
        return *std::find_if(others.begin(), others.end(), [&](const auto& record) { return record.effect == effect; });
    };
    compare("negative", {named(kEffectNegative)}, kColorBgr24, "vips_maplut", lookUp, 0.8);
    compare("three folded look-ups", {named(kEffectNegative), named(kEffectWarm), named(kEffectFold)}, kColorBgr24,
            "vips_maplut", lookUp, 0.8);
    compare("sepia", {named(kEffectSepia)}, kColorBgr24, "vips_maplut", lookUp, 1.5);
    compare("vintage with vignette", {named(kEffectVintage)}, kColorBgr24, "vips_maplut", lookUp, 1.5);
    compare("sepia, NV21", {named(kEffectSepia)}, kColorNv21, "vips_maplut", lookUp, 3);
    compare("grey, 32 bits", {named(kEffectGray)}, kColorBgra32, "libyuv ARGBGrayTo", gray, 1.5);
    compare("exposure", {named(kEffectExposure)}, kColorBgr24, "vips_sRGB2HSV, back", throughHsv, 1);
    compare("natural saturation", {named(kEffectNaturalSaturation)}, kColorBgr24, "vips Lab and back", throughLab, 0.5);

    // These two have limits of their own.
    std::erase_if(others, [](const auto& record) {
        return record.effect == kEffectExposure || record.effect == kEffectNaturalSaturation;
    });
    // A ratio of 0, so that the first record measured takes its place.
    Figures slowest = {0, 1};
    uint32_t slowestEffect = 0;
    for (const SampleRecord& record : others) {
        const Figures figures = bestOf(
            5, [&] { change({record}, kColorBgr24, to, from); }, lookUp);
        // Ratios are compared and not times, since the peer is measured anew for each record: 30
        // beside 10 counts as slower than 40 beside 20.
        if (figures.ours / figures.peer < slowest.ours / slowest.peer) continue;
        slowest = figures;
        slowestEffect = record.effect;
    }
    char work[64];
    std::snprintf(work, sizeof work, "the slowest of all others, 0x%X", slowestEffect);
    // One limit covers all the remaining effects: if the worst ratio keeps to it, so do the
    // others.
    report(work, "vips_maplut", slowest, 10);
    vips_shutdown();
}
