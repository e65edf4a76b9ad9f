// Post-processing beside libyuv, on one core and a photo of 12 megapixels.

#include <libyuv.h>

#include <algorithm>
#include <cmath>
#include <functional>
#include <string>
#include <vector>

#include "bench/measure.h"
#include "imagelib/postprocess/mpp.h"

namespace {

// Times conversions, scaling and a quarter turn by our post-processing against the libyuv calls
// that do similar work, each both on the whole picture and in bands. Pictures own their planes and
// are filled with a pattern; the targets are reused by several comparisons and overwritten. The
// timed comparisons do not look at the pixels. Accuracy is checked separately and first, over all
// colours of one conversion.
constexpr int kWidth = 4000, kHeight = 3000, kSmallWidth = 1500, kSmallHeight = 1125;
constexpr uint32_t kRgb24 = 0x16001777, kRgba = 0x37001777, kI420 = 0x50001811;

// Planes in the form both libraries take: pointers and pitches over memory owned here. The
// pointers lead into this object's own vectors, so it is handed on by reference; a copy would
// still point to the planes of the original.
struct Picture {
    Picture(uint32_t id, int w, int h) : colorId(id), width(w), height(h) {
        const int bytes = id == kRgb24 ? 3 : id == kRgba ? 4 : 1;
        pitch[0] = w * bytes;
        // Chroma is halved and rounded up, so that an odd size keeps its last column or row: 1125
        // lines of luma have 563 of chroma. Packed formats have only the first plane, and the
        // other pointers stay null.
        pitch[1] = pitch[2] = (w + 1) / 2;
        for (int p = 0; p < (id == kI420 ? 3 : 1); ++p) {
            memory[p].resize(static_cast<size_t>(pitch[p]) * (p ? (h + 1) / 2 : h));
            // Smooth shapes with some grain, so that every colour and both sides of every clamp occur.
            for (size_t i = 0; i < memory[p].size(); ++i) {
                const double x = static_cast<double>(i % pitch[p]), y = static_cast<double>(i / pitch[p]);
                // The values lie between 28 and 240, so the cast never wraps. The plane's number
                // shifts the wave, which makes the three planes differ.
                memory[p][i] = static_cast<uint8_t>(128 + 100 * std::sin(x / 90 + p) * std::cos(y / 70) + i * 7 % 13);
            }
            plane[p] = memory[p].data();
        }
    }
    uint32_t colorId;
    int width, height;
    int32_t pitch[3] = {};
    uint8_t* plane[3] = {};
    std::vector<uint8_t> memory[3];
};

// The parameters come by value, so setting alpha here leaves the caller's untouched. The limit
// applies to the whole picture only. If no handle can be made for a pair of formats, the
// comparison is left out of the report.
void compare(const char* name, double limit, const Picture& from, Picture& to, MPPParam param,
             const std::function<void()>& theirs) {
    param.alpha = 255;
    const MPPFormat destination = {to.colorId, to.width, to.height, nullptr};
    const MPPFormat source = {from.colorId, from.width, from.height, nullptr};
    MPPHandle handle = nullptr;
    if (MPPCreate(&destination, &source, &param, &handle) != 0) return;
    const auto whole = [&] { MPProcess(handle, to.plane, nullptr, to.pitch, from.plane, from.pitch); };
    // As the codecs do it.
    const auto inBands = [&] {
        for (int top = 0; top < to.height; top += 16) {
            // Bands are given in lines of the target, while the plane pointers stay those of the
            // whole picture. The last band may be shorter: with 1125 lines it runs from 1120 to
            // 1125.
            const __tag_rect band = {0, top, to.width, std::min(top + 16, to.height)};
            MPProcess(handle, to.plane, &band, to.pitch, from.plane, from.pitch);
        }
    };
    const Figures best = bestOf(60, whole, theirs);
    report(name, "libyuv", best, limit);
    // Takes libyuv's time from the comparison above instead of measuring it again.
    report(std::string(name) + ", in bands", "libyuv", {bestOf(60, inBands), best.peer}, kNoLimit);
    MPPDestroy(handle);
}

// The greatest difference of a component over all colours.
int greatestDifference() {
    // 4096 x 4096 is 2 to the power of 24, one pixel for each combination of three bytes. Each
    // plane takes one byte of the pixel's index, so every colour occurs exactly once. The chroma
    // planes have full size, as otherwise pixels would have to share their chroma.
    constexpr int kSide = 4096, kColours = kSide * kSide;
    std::vector<uint8_t> plane[3], ours(kColours * 4), theirs(kColours * 4);
    for (int c = 0; c < 3; ++c) {
        plane[c].resize(kColours);
        for (int i = 0; i < kColours; ++i) plane[c][i] = static_cast<uint8_t>(i >> (8 * c));
    }
    const MPPFormat source = {0x50001800, kSide, kSide, nullptr}, destination = {kRgba, kSide, kSide, nullptr};
    MPPParam param = {};
    // Alpha is part of the comparison below, so it has to be the 255 that libyuv writes.
    param.alpha = 255;
    MPPHandle handle = nullptr;
    // A failure counts as the greatest difference there can be, so it shows in the report.
    if (MPPCreate(&destination, &source, &param, &handle) != 0) return 255;
    const uint8_t* const from[3] = {plane[0].data(), plane[1].data(), plane[2].data()};
    uint8_t* const to[3] = {ours.data()};
    const int32_t fromPitch[3] = {kSide, kSide, kSide}, toPitch[3] = {kSide * 4};
    MPProcess(handle, to, nullptr, toPitch, from, fromPitch);
    MPPDestroy(handle);
    // The name of the constants goes by ARGB; exchanging the chroma planes gives ABGR.
    libyuv::I444ToARGBMatrix(from[0], kSide, from[2], kSide, from[1], kSide, theirs.data(), kSide * 4,
                             &libyuv::kYvuJPEGConstants, kSide, kSide);
    int greatest = 0;
    for (int i = 0; i < kColours * 4; ++i) greatest = std::max(greatest, std::abs(ours[i] - theirs[i]));
    return greatest;
}

}  // namespace

int main() {
    report("full-range YUV to RGB, most levels away from libyuv", "one level", {double(greatestDifference()), 1, ""},
           kNoLimit);
    const Picture yuv(kI420, kWidth, kHeight), rgb(kRgb24, kWidth, kHeight), rgba(kRgba, kWidth, kHeight);
    Picture toRgba(kRgba, kWidth, kHeight), toRgb(kRgb24, kWidth, kHeight), toYuv(kI420, kWidth, kHeight);
    Picture smallRgb(kRgb24, kSmallWidth, kSmallHeight), smallRgba(kRgba, kSmallWidth, kSmallHeight);
    Picture smallYuv(kI420, kSmallWidth, kSmallHeight);
    // A quarter turn exchanges the sides, so these targets are 3000 wide and 4000 high.
    Picture turned(kRgb24, kHeight, kWidth), turnedRgba(kRgba, kHeight, kWidth);
    MPPParam plain = {}, bilinear = {}, quarter = {}, bright = {};
    bilinear.resample = kResampleBilinear;
    quarter.rotate = 3;
    bright.brightness = 10;

    const auto toAbgr = [&] {
        libyuv::J420ToABGR(yuv.plane[0], yuv.pitch[0], yuv.plane[1], yuv.pitch[1], yuv.plane[2], yuv.pitch[2],
                           toRgba.plane[0], toRgba.pitch[0], kWidth, kHeight);
    };
    compare("planar YUV to 32-bit RGB", 3, yuv, toRgba, plain, toAbgr);
    // libyuv does the plain conversion here too, without the brightness, hence the wider limit.
    compare("planar YUV to 32-bit RGB, brighter", 9, yuv, toRgba, bright, toAbgr);
    compare("planar YUV to 24-bit RGB", 3, yuv, toRgb, plain, [&] {
        libyuv::J420ToRAW(yuv.plane[0], yuv.pitch[0], yuv.plane[1], yuv.pitch[1], yuv.plane[2], yuv.pitch[2],
                          toRgb.plane[0], toRgb.pitch[0], kWidth, kHeight);
    });
    compare("planar YUV to 24-bit RGB, 1500 x 1125", 3, yuv, smallRgb, bilinear, [&] {
        // libyuv needs two steps: it scales the planes into smallYuv and then converts only the
        // small picture. Ours does both in one call.
        libyuv::I420Scale(yuv.plane[0], yuv.pitch[0], yuv.plane[1], yuv.pitch[1], yuv.plane[2], yuv.pitch[2], kWidth,
                          kHeight, smallYuv.plane[0], smallYuv.pitch[0], smallYuv.plane[1], smallYuv.pitch[1],
                          smallYuv.plane[2], smallYuv.pitch[2], kSmallWidth, kSmallHeight, libyuv::kFilterBilinear);
        libyuv::J420ToRAW(smallYuv.plane[0], smallYuv.pitch[0], smallYuv.plane[1], smallYuv.pitch[1], smallYuv.plane[2],
                          smallYuv.pitch[2], smallRgb.plane[0], smallRgb.pitch[0], kSmallWidth, kSmallHeight);
    });
    // The libyuv side scales pixels of 4 bytes, ours pixels of 3. The two sources hold different
    // pictures, which does not matter as only times are compared.
    compare("24-bit RGB, 1500 x 1125", 3, rgb, smallRgb, bilinear, [&] {
        libyuv::ARGBScale(rgba.plane[0], rgba.pitch[0], kWidth, kHeight, smallRgba.plane[0], smallRgba.pitch[0],
                          kSmallWidth, kSmallHeight, libyuv::kFilterBilinear);
    });
    compare("24-bit RGB to planar YUV", 3, rgb, toYuv, plain, [&] {
        libyuv::RAWToJ420(rgb.plane[0], rgb.pitch[0], toYuv.plane[0], toYuv.pitch[0], toYuv.plane[1], toYuv.pitch[1],
                          toYuv.plane[2], toYuv.pitch[2], kWidth, kHeight);
    });
    // As with scaling, libyuv turns 32-bit pixels while ours turns 24-bit ones.
    compare("24-bit RGB, turned by 90 degrees", 2, rgb, turned, quarter, [&] {
        libyuv::ARGBRotate(rgba.plane[0], rgba.pitch[0], turnedRgba.plane[0], turnedRgba.pitch[0], kWidth, kHeight,
                           libyuv::kRotate90);
    });
}
