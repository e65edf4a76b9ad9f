// Colour effects on a photo of 12 megapixels, creation included, beside what libyuv has of them.

#include <libyuv.h>

#include <cmath>
#include <string>
#include <vector>

#include "bench/measure.h"
#include "imagelib/effects/mip.h"
#include "imagelib/pixels/color_id.h"

namespace {

// Runs each effect on a synthetic photo and reports it beside a libyuv call on as many pixels. run
// does the whole life of an effect, from creation over processing to its end, so the cost of
// preparing tables is in every time. The buffers are made once in main with four bytes per pixel,
// which is enough for each layout used, and are shared by all runs. Except for grey, the peer is a
// plain table look-up that serves as a yardstick, not the same effect.
constexpr int kWidth = 4000, kHeight = 3000;

// Smooth shapes with some grain.
std::vector<uint8_t> photo(int bytes) {
    // Widened before the multiplication, so the product is computed in size_t.
    std::vector<uint8_t> samples(static_cast<size_t>(kWidth) * kHeight * bytes);
    for (size_t i = 0; i < samples.size(); ++i) {
        const double x = static_cast<double>(i % (kWidth * bytes)), y = static_cast<double>(i / (kWidth * bytes));
        // Stays between 28 and 240, since the waves give 128 plus or minus 100 and the grain adds
        // 0 to 12. So the cast never wraps.
        samples[i] = static_cast<uint8_t>(128 + 100 * std::sin(x / 290) * std::cos(y / 70) + i * 7 % 13);
    }
    return samples;
}

struct Work {
    const char* name;
    // These hold bare pointers to their parameter records, which have to outlive every run.
    std::vector<MIPEffect> effects;
};

void run(const Work& work, uint32_t color, std::vector<uint8_t>& to, std::vector<uint8_t>& from) {
    // Describes layout and size only. The pixels are passed later, with the planes.
    const MBITMAP bitmap = {color, kWidth, kHeight, {}, {}};
    std::vector<MIPEffect> effects = work.effects;
    const MIPEffectList list = {effects.data(), static_cast<uint32_t>(effects.size()), 0};
    MIPHandle handle = nullptr;
    if (MIPCreate(&bitmap, &bitmap, &list, &handle) != 0) std::abort();
    // Finds the planes in a plain buffer. The packed layouts have one, with a pitch of 12000 or
    // 16000 bytes. In NV21 the brightness takes the first 12,000,000 bytes, and pairs with V
    // before U follow; hence U starts one byte after V, and both have the pitch of a full line.
    const auto planesOf = [&](std::vector<uint8_t>& samples) {
        if (color != kColorNv21) return MIPPlanes{{samples.data()}, {kWidth * (color == kColorRgb24 ? 3 : 4)}};
        uint8_t* const pairs = samples.data() + kWidth * kHeight;
        return MIPPlanes{{samples.data(), pairs + 1, pairs}, {kWidth, kWidth, kWidth}};
    };
    const MIPPlanes target = planesOf(to), source = planesOf(from);
    MIPProcess(handle, &target, &source, nullptr);
    MIPDestroy(handle);
}

}  // namespace

int main() {
    std::vector<uint8_t> from = photo(4), to = photo(4), theirs = photo(4);
    constexpr int kPitch = kWidth * 4;
    std::vector<uint8_t> table(1024);
    // Four bytes for each of 256 values, one per channel, so i / 4 is the value: bytes 0 to 3 hold
    // 255 and the last four hold 0. It inverts all channels, alpha included.
    for (size_t i = 0; i < table.size(); ++i) table[i] = static_cast<uint8_t>(255 - i / 4);
    // libyuv looks up in place.
    const auto lookUp = [&] { libyuv::ARGBColorTable(theirs.data(), kPitch, table.data(), 0, 0, kWidth, kHeight); };
    const auto gray = [&] { libyuv::ARGBGrayTo(from.data(), kPitch, theirs.data(), kPitch, kWidth, kHeight); };

    MIPHueSaturationParam hue = {70, 40};
    MIPExposureParam exposure = {1};
    MIPSaturationParam saturation = {60};
    MIPHighlightsParam highlights = {-40, 50, -30, 60};
    MIPSplitToneParam tones = {40, 60, 10, 230, 50};
    const Work grayWork = {"grey", {{0x1700, nullptr, 0}}};
    report("grey, 32 bits", "libyuv ARGBGrayTo",
           bestOf(
               10, [&] { run(grayWork, kColorBgra32, to, from); }, gray),
           1.5);
    // The NV21 loop below picks entries by index: 0, 2, 3 and 12 are negative, sepia, old photo
    // and saturation. An entry put in between shifts them.
    const Work works[] = {
        {"negative", {{0x1800, nullptr, 0}}},
        {"three folded look-ups", {{0x1800, nullptr, 0}, {0x4800, nullptr, 0}, {0x2100, nullptr, 0}}},
        {"sepia", {{0x1900, nullptr, 0}}},
        {"old photo", {{0x2700, nullptr, 0}}},
        {"moonlight", {{0x2F00, nullptr, 0}}},
        {"fire light", {{0x3D00, nullptr, 0}}},
        {"wave", {{0x4E00, nullptr, 0}}},
        {"highlights and shadows", {{0x4A00, &highlights, sizeof highlights}}},
        {"hue and saturation", {{0x1400, &hue, sizeof hue}}},
        {"fixed tint", {{0x3300, nullptr, 0}}},
        {"inverted tint", {{0x3C00, nullptr, 0}}},
        {"exposure", {{0x7200, &exposure, sizeof exposure}}},
        {"saturation", {{0x7300, &saturation, sizeof saturation}}},
        {"natural saturation", {{0x7900, &saturation, sizeof saturation}}},
        {"separate tone", {{0x7800, &tones, sizeof tones}}},
    };
    for (const Work& work : works)
        report(std::string(work.name) + ", 24 bits", "libyuv ARGBColorTable",
               bestOf(
                   5, [&] { run(work, kColorRgb24, to, from); }, lookUp),
               kNoLimit);
    for (const Work& work : {works[0], works[2], works[3], works[12]})
        report(std::string(work.name) + ", NV21", "libyuv ARGBColorTable",
               bestOf(
                   5, [&] { run(work, kColorNv21, to, from); }, lookUp),
               kNoLimit);
}
