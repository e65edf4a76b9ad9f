/*
 * Checks the lumas of Luma15 and FloatLuma, run as generated code, against those of the C++
 * functions. For each kind, a small body paints a pixel grey with its own luma. The test compiles
 * that body for 24-bit RGB, runs it over a picture of many colours, and compares the result pixel
 * by pixel.
 */
#include "imagelib/effects/arm/bodies/colours.h"

#include <gtest/gtest.h>

#include "imagelib/effects/arm/arm.h"
#include "imagelib/effects/arm/generators.h"
#include "imagelib/effects/colour/luma.h"
#include "imagelib/pixels/color_id.h"

#ifdef __arm__

// The lumas of generated loops are those of C++, to the last bit. ZEL_MUTATIONS=16777216 tries all colours.
namespace effects::arm {

namespace {

template <class Luma>
void writeLuma(Loop& loop, const Luma& luma) {
    loop.pixels.read();
    luma(lr);
    // The luma goes to all components, so the first byte of a pixel shows it, whatever their
    // order.
    for (const Register component : kComponent) loop.code.mov(component, lr);
    loop.pixels.write();
}
template <class Float>
void writeFloatLuma(Loop& loop) {
    loop.write([&] { FloatLuma<Float>::hold(loop); },
               [&] { writeLuma(loop, [&](Register to) { FloatLuma<Float>::make(loop, to); }); });
}
void writeLuma15(Loop& loop) {
    constexpr Luma15 kLuma = {{r8, r9, r10}};
    loop.write([&] { kLuma.hold(loop.code); }, [&] { writeLuma(loop, [&](Register to) { kLuma.make(loop, to); }); });
}

}  // namespace

TEST(Colours, AreWeighedAsInTheFixedCode) {
    const struct {
        Body body;
        int32_t (*expected)(const Pixel&);
    } cases[] = {{{.name = "15 bits", .takes = nullptr, .write = writeLuma15}, luma15},
                 {{.name = "double", .takes = nullptr, .write = writeFloatLuma<Double>}, lumaOfParts},
                 {{.name = "single", .takes = nullptr, .write = writeFloatLuma<Single>}, lumaInSingle}};
    const char* const given = std::getenv("ZEL_MUTATIONS");
    const uint32_t colors = given ? static_cast<uint32_t>(std::atoi(given)) : 1 << 16;
    constexpr uint32_t kWidth = 4096;
    // The row more makes up for the 256 greys, and leaves something to test when `given` is no
    // number. By default there are 65536 / 4096 + 1 = 17 rows.
    const uint32_t height = colors / kWidth + 1;
    // All greys, and then colours that lie far from each other.
    std::vector<uint8_t> photo(3 * kWidth * height), made(photo.size());
    for (uint32_t i = 0; i < kWidth * height; ++i) {
        // 10007 is odd, so its multiples run through all 2^24 values of the low three bytes before
        // one comes again. Higher bits are dropped below.
        const uint32_t color = i < 256 ? i * 0x10101 : (i - 256) * 10007;
        for (uint32_t k = 0; k < 3; ++k) photo[3 * i + k] = static_cast<uint8_t>(color >> 8 * k);
    }
    for (const auto& c : cases)
        for (const bool multipliesHalves : {false, true}) {
            constexpr Effect kNone = {.id = 0};
            Stage stage;
            stage.effect = &kNone;
            stage.image = {kWidth, static_cast<int32_t>(height)};
            ASSERT_EQ(mbf_GetPixInfo(kColorRgb24, &stage.layout), kOk);
            // Set by hand, so `takes` has nothing to choose and can be null in the cases.
            stage.routines.body = &c.body;
            // The lumas must be the same with either setting.
            stage.routines.multipliesHalves = multipliesHalves;
            ASSERT_EQ(MIP_Compile_1x(stage), kOk);
            Band band = {};
            band.area = {0, 0, kWidth, stage.image.height};
            band.from[0] = {reinterpret_cast<uintptr_t>(photo.data()), 3 * kWidth, 0, stage.image.height - 1};
            band.to[0] = {reinterpret_cast<uintptr_t>(made.data()), 3 * kWidth, 0, stage.image.height - 1};
            ASSERT_EQ(MProcessImage(stage, band), kOk);
            // One byte in three is enough, since writeLuma() made them equal.
            for (size_t i = 0; i < made.size(); i += 3)
                ASSERT_EQ(made[i], c.expected({{photo[i], photo[i + 1], photo[i + 2]}}))
                    << c.body.name << ' ' << +photo[i] << ' ' << +photo[i + 1] << ' ' << +photo[i + 2];
        }
}

}  // namespace effects::arm

#endif
