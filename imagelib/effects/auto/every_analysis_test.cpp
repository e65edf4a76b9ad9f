#include <gtest/gtest.h>

#include <fstream>

#include "imagelib/effects/auto/auto.h"
#include "imagelib/effects/auto/measure.h"
#include "imagelib/effects/corrections/noise_profile.h"
#include "imagelib/pixels/color_id.h"
#include "testing/padded_bitmap.h"

namespace {

// A light from one side, on a surface with some grain. The tint is added to the first, second and third byte.
PaddedBitmap photo(uint32_t colorId, int darkest, int range, const int (&tint)[3]) {
    PaddedBitmap picture(colorId, 96, 80);
    for (int p = 0; p < picture.layout.planes; ++p) {
        uint8_t* const first = picture.layout.isSemiPlanar() && p ? picture.bitmap.plane[2] : picture.bitmap.plane[p];
        const auto bytes = static_cast<int32_t>(picture.layout.lineBytes(p, 96));
        for (int32_t y = 0; y < picture.layout.lines(p, 80); ++y)
            for (int32_t i = 0; i < bytes; ++i) {
                uint8_t& sample = first[picture.bitmap.pitch[p] * y + i];
                const int light = darkest + range * (i + y) / (bytes + 80) + sample % 16 + tint[i % 3];
                sample = static_cast<uint8_t>(p ? 118 + sample % 20 : std::clamp(light, 0, 255));
            }
    }
    return picture;
}

// The name of an analysis, what it answered, and its numbers.
class List {
public:
    explicit List(const char* path) : m_file(path) {}
    ~List() { EXPECT_TRUE(m_file.flush().good()); }
    template <class Record>
    void add(const char* name, Result result, const Record& record) {
        m_file << name << ' ' << result << ':';
        const auto* const bytes = reinterpret_cast<const uint8_t*>(&record);
        for (size_t i = 0; i < sizeof record; i += 4) {
            int32_t word;
            std::memcpy(&word, bytes + i, 4);
            m_file << ' ' << word;
        }
        m_file << '\n';
    }

private:
    std::ofstream m_file;
};

}  // namespace

// Every processor must find the same numbers: ./test.sh compares this list with that of another one.
TEST(EveryAnalysis, WritesItsNumbers) {
    List list(ZEL_FIXTURES "/../analyses.txt");
    constexpr struct {
        int darkest, range, tint[3];
    } kPhotos[] = {{0, 250, {0, 0, 0}}, {10, 90, {0, 0, 0}}, {120, 120, {-20, 0, 15}}, {60, 100, {20, 5, 0}}};
    constexpr uint32_t kColors[] = {kColorBgr24,  kColorRgb24, kColorBgra32,      kColorRgb565,
                                    kColorBgr565, kColorGray8, kColorYuvPlanar22, kColorNv21};
    for (const uint32_t colorId : kColors)
        for (const auto& [darkest, range, tint] : kPhotos) {
            const PaddedBitmap picture = photo(colorId, darkest, range, tint);
            const MBITMAP* const image = &picture.bitmap;
            for (const int32_t flag : {0, 1}) {
                MIPAutoFixParam request = {flag, 1, 0, 0, 0, 1, 0, 1, 0, 1, 0, 0, 1, 0, 30, -20};
                MIPAutoFixResult result = {};
                const Result answer = MIP_GetAutoFixPara(image, &request, &result);
                list.add("auto-fix", answer, result);
                list.add("request", answer, request);
            }
            int32_t words[12] = {};
            list.add("brightness", MIP_GetAutoBrightnessPara(image, words), words);
            list.add("tones", MdBitmapBrightnessAnalysis(image, words, words + 1), words);
            list.add("light", MIP_GetAutoColorFormula(image, nullptr, words), words);
            list.add("white balance", MIP_GetAutoWBPara(image, words, words + 1), words);
            list.add("colour balance", MIP_GetAutoWhiteBalancePara(image, words), words);
            for (const uint32_t effect : {kEffectStretchChannels, kEffectStretch, kEffectAutoExposure}) {
                uint32_t bins[1024] = {};
                const Result answer = MIP_GetHistogram(image, effect, bins);
                if (effect == kEffectStretchChannels && answer == kOk) effects::keepColors(*image, bins);
                MIP_GetAutoProcessFormula(bins, effect, words);
                list.add("formula", answer, words);
            }
            uint8_t curve[256] = {};
            list.add("lighting", MIP_GetDLightPara(image, 40, 70, curve), curve);

            MIPDenoiseParam record = {};
            MIPEffect effect = {kEffectDenoise, &record, sizeof record};
            const MIPEffectList effects = {&effect, 1, 0};
            MIPHandle handle = nullptr;
            if (MIPCreate(image, image, &effects, &handle) != kOk) continue;
            __tag_rect region = {};
            MIPDenoiseResult noise = {};
            list.add("flattest part", GetDenoiseRt(handle, image, &region), region);
            list.add("noise", DenoiseAnalyse(handle, image, &noise), noise);
            MIPDestroy(handle);
        }
    for (int32_t temperature = 2000; temperature <= 12000; temperature += 250)
        for (const int32_t tint : {-150, -20, 0, 33, 150}) {
            MIPWBCoefficients coefficients;
            list.add("temperature", SetWBTemperatureTint(&temperature, &tint, &coefficients), coefficients);
        }
}
