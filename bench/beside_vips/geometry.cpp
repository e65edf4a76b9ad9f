// Effects that bend a photo of 12 megapixels, creation included, beside libvips on one thread.

#include <vips/vips8>

#include <cmath>
#include <string>
#include <vector>

#include "bench/measure.h"
#include "imagelib/effects/mip.h"
#include "imagelib/pixels/color_id.h"

using vips::VImage;

namespace {

constexpr int kWidth = 4000, kHeight = 3000;

// Like a photo: smooth shapes with some grain.
std::vector<uint8_t> photo() {
    std::vector<uint8_t> samples(size_t{kWidth} * kHeight * 3);
    for (size_t i = 0; i < samples.size(); ++i) {
        const double x = static_cast<double>(i % (kWidth * 3)), y = static_cast<double>(i / (kWidth * 3));
        samples[i] = static_cast<uint8_t>(128 + 100 * std::sin(x / 290) * std::cos(y / 70) + i * 7 % 13);
    }
    return samples;
}

template <class Record>
void run(uint32_t id, Record record, uint32_t color, std::vector<uint8_t>& to, std::vector<uint8_t>& from) {
    const MBITMAP bitmap = {color, kWidth, kHeight, {}, {}};
    MIPEffect effect = {id, &record, sizeof record};
    const MIPEffectList list = {&effect, 1, 0};
    MIPHandle handle = nullptr;
    if (MIPCreate(&bitmap, &bitmap, &list, &handle) != 0) std::abort();
    const auto planesOf = [&](std::vector<uint8_t>& samples) {
        if (color == kColorRgb24) return MIPPlanes{{samples.data()}, {kWidth * 3}};
        uint8_t* const pairs = samples.data() + kWidth * kHeight;
        return MIPPlanes{{samples.data(), pairs + 1, pairs}, {kWidth, kWidth, kWidth}};
    };
    const MIPPlanes target = planesOf(to), source = planesOf(from);
    if (MIPProcess(handle, &target, &source, nullptr) != 0) std::abort();
    MIPDestroy(handle);
}

void draw(const VImage& image) {
    size_t size = 0;
    void* const pixels = image.write_to_memory(&size);
    keep(pixels);
    g_free(pixels);
}

}  // namespace

int main(int, char** arguments) {
    if (VIPS_INIT(arguments[0])) return 1;
    vips_concurrency_set(1);
    vips_cache_set_max(0);
    std::vector<uint8_t> from = photo(), to = photo();
    const VImage image = VImage::new_from_memory(from.data(), from.size(), kWidth, kHeight, 3, VIPS_FORMAT_UCHAR);

    constexpr double kAngle = 5 * 3.1415926 / 180;
    const double zoom = std::cos(kAngle) + std::sin(kAngle) * kWidth / kHeight;
    const auto turn = [&] {
        const VImage turned = image.similarity(VImage::option()->set("angle", 5)->set("scale", zoom));
        draw(turned.crop((turned.width() - kWidth) / 2, (turned.height() - kHeight) / 2, kWidth, kHeight));
    };
    // Half the way to the centre, as floats.
    const VImage places = (VImage::xyz(kWidth, kHeight) * 0.5 + std::vector<double>{kWidth / 4.0, kHeight / 4.0})
                              .cast(VIPS_FORMAT_FLOAT)
                              .copy_memory();
    const auto map = [&] {
        draw(image.mapim(places, VImage::option()->set("interpolate", vips::VInterpolate::new_from_name("nearest"))));
    };

    constexpr int kRuns = 8;
    report("straighten by 5 degrees, bilinear", "vips_similarity",
           bestOf(
               kRuns,
               [&] {
                   run(0x4400, MIPStraightenParam{5, 1}, kColorRgb24, to, from);
               },
               turn),
           0.6);
    report("fisheye 100", "vips_mapim, nearest",
           bestOf(
               kRuns, [&] { run(0x5A00, MIPFisheyeParam{100}, kColorRgb24, to, from); }, map),
           0.8);
    const auto show = [&](const std::string& name, uint32_t id, const auto& record) {
        for (const uint32_t color : {kColorRgb24, kColorNv21})
            report(name + (color == kColorNv21 ? ", NV21" : ", 24 bits"), "vips_mapim, nearest",
                   bestOf(
                       3, [&] { run(id, record, color, to, from); }, map),
                   kNoLimit);
    };
    show("straighten by 45 degrees, bilinear", 0x4400, MIPStraightenParam{45, 1});
    show("straighten by 5 degrees, nearest", 0x4400, MIPStraightenParam{5, 0});
    show("warping inwards", 0x2500, MIPWarpingParam{0, 100});
    show("warping outwards", 0x2500, MIPWarpingParam{1, 100});
    show("fisheye 100", 0x5A00, MIPFisheyeParam{100});
    show("magnifier", 0x6500, MIPMagnifierParam{2000, 1500, 1200});
    show("kaleidoscope", 0x5900, MIPKaleidoscopeParam{10, 1200, 0, 2000, 1500});
    vips_shutdown();
}
