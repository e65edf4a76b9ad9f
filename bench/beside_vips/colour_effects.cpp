// Colour effects on a photo of 12 megapixels, creation included, beside libvips and libyuv, on one thread.

#include <libyuv.h>

#include <string>
#include <vector>

#include "bench/beside_vips/vips.h"
#include "imagelib/effects/test_effects.h"

namespace {

using vips::VImage;

// False where the effects don't take the layout.
bool run(std::vector<SampleRecord>& records, uint32_t color, std::vector<uint8_t>& to, std::vector<uint8_t>& from) {
    const MBITMAP bitmap = {color, kWidth, kHeight, {}, {}};
    std::vector<MIPEffect> effects;
    for (SampleRecord& record : records) effects.push_back(record.given());
    const MIPEffectList list = {effects.data(), static_cast<uint32_t>(effects.size()), 0};
    MIPHandle handle = nullptr;
    if (MIPCreate(&bitmap, &bitmap, &list, &handle) != kOk) return false;
    const auto planesOf = [&](std::vector<uint8_t>& samples) {
        if (color != kColorNv21) return MIPPlanes{{samples.data()}, {kWidth * (color == kColorBgr24 ? 3 : 4)}};
        uint8_t* const pairs = samples.data() + kWidth * kHeight;
        return MIPPlanes{{samples.data(), pairs + 1, pairs}, {kWidth, kWidth, kWidth}};
    };
    const MIPPlanes target = planesOf(to), source = planesOf(from);
    const Result result = MIPProcess(handle, &target, &source, nullptr);
    MIPDestroy(handle);
    return result == kOk;
}

}  // namespace

int main(int, char** arguments) {
    if (!beginVips(arguments[0])) return 1;

    std::vector<uint8_t> from = photo(4), to = photo(4), theirs = photo(4);
    const VImage image =
        VImage::new_from_memory(from.data(), size_t{kWidth} * kHeight * 3, kWidth, kHeight, 3, VIPS_FORMAT_UCHAR)
            .copy(VImage::option()->set("interpretation", VIPS_INTERPRETATION_sRGB));
    std::vector<uint8_t> inverse(768);
    for (size_t i = 0; i < inverse.size(); ++i) inverse[i] = static_cast<uint8_t>(255 - i / 3);
    const VImage table = VImage::new_from_memory(inverse.data(), inverse.size(), 256, 1, 3, VIPS_FORMAT_UCHAR);
    const auto lookUp = [&] { compute(image.maplut(table)); };
    const auto throughHsv = [&] {
        compute(image.colourspace(VIPS_INTERPRETATION_HSV).colourspace(VIPS_INTERPRETATION_sRGB));
    };
    const auto throughLab = [&] {
        compute(image.colourspace(VIPS_INTERPRETATION_LAB).colourspace(VIPS_INTERPRETATION_sRGB));
    };
    const auto gray = [&] { libyuv::ARGBGrayTo(from.data(), 4 * kWidth, theirs.data(), 4 * kWidth, kWidth, kHeight); };

    std::vector<SampleRecord> others = colourSamples({kWidth, kHeight});
    for (const SampleRecord& record : styleSamples({kWidth, kHeight})) others.push_back(record);
    const auto compare = [&](const char* work, std::vector<SampleRecord> records, uint32_t color, const char* peer,
                             const auto& theirWork, double limit) {
        report(work, peer,
               bestOf(
                   7, [&] { run(records, color, to, from); }, theirWork),
               limit);
    };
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
    Figures slowest = {0, 1};
    uint32_t slowestEffect = 0;
    for (const SampleRecord& record : others) {
        std::vector<SampleRecord> records = {record};
        bool runs = true;
        const Figures figures = bestOf(
            5, [&] { runs &= run(records, kColorBgr24, to, from); }, lookUp);
        if (!runs) std::printf("0x%X did not run\n", record.effect);
        if (figures.ours / figures.peer < slowest.ours / slowest.peer) continue;
        slowest = figures;
        slowestEffect = record.effect;
    }
    char work[64];
    std::snprintf(work, sizeof work, "the slowest of all others, 0x%X", slowestEffect);
    report(work, "vips_maplut", slowest, 10);
    vips_shutdown();
}
