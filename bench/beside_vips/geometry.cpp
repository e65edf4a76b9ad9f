// Effects that bend a photo of 12 megapixels, creation included, beside libvips on one thread.

#include <cmath>
#include <string>
#include <vector>

#include "bench/beside_vips/effects.h"

using vips::VImage;

int main(int, char** arguments) {
    if (!beginVips(arguments[0])) return 1;
    std::vector<uint8_t> from = photo(3), to = photo(3);
    const VImage image = imageOf(from);

    constexpr double kAngle = 5 * 3.1415926 / 180;
    // The scale at which the turned photo still covers its whole frame. For 4 : 3 and 5 degrees it
    // is 0.996 + 0.087 * 4 / 3, about 1.112. The product starts with a double, so the division by
    // the height keeps its fraction.
    const double zoom = std::cos(kAngle) + std::sin(kAngle) * kWidth / kHeight;
    const auto turn = [&] {
        const VImage turned = image.similarity(VImage::option()->set("angle", 5)->set("scale", zoom));
        // The turned image is larger than the photo, with empty corners; the middle part has the
        // photo's size and none of them.
        compute(turned.crop((turned.width() - kWidth) / 2, (turned.height() - kHeight) / 2, kWidth, kHeight));
    };
    // Half the way to the centre, as floats.
    const VImage places = (VImage::xyz(kWidth, kHeight) * 0.5 + std::vector<double>{kWidth / 4.0, kHeight / 4.0})
                              .cast(VIPS_FORMAT_FLOAT)
                              .copy_memory();
    // The places were computed into memory beforehand, so only the fetching of pixels is timed.
    // With a width of 4000, column 0 reads from 1000, column 2000 from itself and column 3000 from
    // 2500.
    const auto map = [&] {
        compute(
            image.mapim(places, VImage::option()->set("interpolate", vips::VInterpolate::new_from_name("nearest"))));
    };

    // Shared by the two comparisons that have a limit; those below run three times.
    constexpr int kRuns = 8;
    report("straighten by 5 degrees, bilinear", "vips_similarity",
           bestOf(
               kRuns,
               [&] {
                   change({sample(kEffectStraighten, MIPStraightenParam{5, 1})}, kColorRgb24, to, from);
               },
               turn),
           0.6);
    report("fisheye 100", "vips_mapim, nearest",
           bestOf(
               kRuns, [&] { change({sample(kEffectFisheye, MIPFisheyeParam{100})}, kColorRgb24, to, from); }, map),
           0.8);
    // Runs each effect on both layouts. NV21 reads the same bytes as luma and pairs and needs only
    // half of the buffer. The peer stays on 24 bits in both cases, so the two lines can be
    // compared with each other.
    const auto show = [&](const std::string& name, uint32_t id, const auto& record) {
        for (const uint32_t color : {kColorRgb24, kColorNv21})
            report(name + (color == kColorNv21 ? ", NV21" : ", 24 bits"), "vips_mapim, nearest",
                   bestOf(
                       3, [&] { change({sample(id, record)}, color, to, from); }, map),
                   kNoLimit);
    };
    // At 45 degrees source rows are crossed far more steeply than at 5, so neighbouring pixels of
    // the result lie further apart in memory.
    show("straighten by 45 degrees, bilinear", kEffectStraighten, MIPStraightenParam{45, 1});
    show("straighten by 5 degrees, nearest", kEffectStraighten, MIPStraightenParam{5, 0});
    show("warping inwards", kEffectWarping, MIPWarpingParam{0, 100});
    show("warping outwards", kEffectWarping, MIPWarpingParam{1, 100});
    show("fisheye 100", kEffectFisheye, MIPFisheyeParam{100});
    show("magnifier", kEffectMagnifier, MIPMagnifierParam{2000, 1500, 1200});
    show("kaleidoscope", kEffectKaleidoscope, MIPKaleidoscopeParam{10, 1200, 0, 2000, 1500});
    vips_shutdown();
}
