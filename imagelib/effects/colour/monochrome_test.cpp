/*
 * Runs single pixels through the effects that reduce a picture to few colours and compares them
 * with fixed results; rows that name a YUV layout give Y, U and V instead of red, green and blue.
 * A second test takes one packed 16-bit pixel through create, MIPProcess and MIPDestroy and checks
 * its exact bits. The last one calls two grey kernels directly on equal pictures and asks for
 * equal bytes.
 */
#include "imagelib/effects/colour/test_pixel.h"

using namespace effects;

TEST(Monochrome, ChangesPixels) {
    // Red and green run from 0 to 255 but blue from 100 to 200, so mixed up channels or ends show
    // in the blue result.
    const auto single = [](uint8_t strength) {
        return sample(kEffectSingleColor, MIPSingleColorParam{{0, 0, 100}, {255, 255, 200}, strength});
    };
    expectChanges({
        {"grey", {kEffectGray}, {255, 0, 0}, {76, 76, 76}},
        {"white stays", {kEffectGray}, {255, 255, 255}, {255, 255, 255}},
        {"grey YUV", {kEffectGray}, {90, 20, 200}, {90, 128, 128}, kColorYuvPlanar22},
        {"grey NV21", {kEffectGray}, {90, 20, 200}, {90, 128, 128}, kColorNv21},
        {"grey negative", {kEffectGrayNegative}, {0, 255, 0}, {106, 106, 106}},
        {"grey negative YUV", {kEffectGrayNegative}, {90, 20, 200}, {165, 128, 128}, kColorNv21},
        {"sepia", {kEffectSepia}, {255, 0, 0}, {255, 58, 0}},
        {"sepia of some colour", {kEffectSepia}, {10, 200, 50}, {200, 53, 10}},
        {"sepia keeps greys", {kEffectSepia}, {77, 128, 128}, {77, 128, 128}, kColorNv21},
        {"sepia of 4:2:2", {kEffectSepia}, {77, 20, 200}, {77, 84, 199}, kColorYuvPlanar21},
        // Lightness 100 is a green of (10200 + 25500) / 335 + 0.5.
        {"old photo", {kEffectOldPhoto}, {150, 50, 90}, {126, 107, 77}},
        // Chroma adds 90 - 89, and luma 129 is a tone of 114.
        {"old photo YUV", {kEffectOldPhoto}, {128, 128, 128}, {120, 110, 140}, kColorYuvPlanar22},
        // By a second program that has no line in common with ours.
        {"light old photo YUV", {kEffectOldPhoto}, {200, 100, 160}, {169, 115, 136}, kColorYuvPlanar22},
        {"dark old photo YUV", {kEffectOldPhoto}, {40, 128, 128}, {58, 107, 139}, kColorYuvPlanar22},
        {"moonlight on black", {kEffectMoonlight}, {0, 0, 0}, {0, 6, 34}},
        {"moonlight", {kEffectMoonlight}, {200, 100, 50}, {65, 95, 123}},
        {"moonlight YUV", {kEffectMoonlight}, {255, 1, 2}, {220, 0x93, 0x6E}, kColorNv21},
        {"fire light", {kEffectFireLight}, {100, 100, 100}, {255, 45, 0}},
        // The wave begins at 42 and has its first top, 103, at 32.
        {"wave", {kEffectWave}, {0, 0, 0}, {0, 64, 0}},
        {"the wave's top", {kEffectWave}, {32, 32, 32}, {46, 125, 46}},
        {"no strength", single(0), {100, 100, 100}, {99, 99, 99}},
        // Shades 99, 99 and 100 + 39, times 100 / 128.
        {"full strength", single(255), {100, 100, 100}, {77, 77, 108}},
    });
}

// Pure green: its high bits also count as red's low ones.
TEST(Monochrome, SingleColourReadsNeighbouringBits) {
    uint16_t pixel = 0x07E0;
    MIPHandle handle = nullptr;
    ASSERT_EQ(
        create(sample(kEffectSingleColor, MIPSingleColorParam{{}, {255, 255, 255}, 0}), kColorRgb565, {1, 1}, &handle),
        kOk);
    // Source and target are the same planes, so the pixel is changed in place. The pitch of 2 is
    // one 16-bit pixel.
    const MIPPlanes planes = {{reinterpret_cast<uint8_t*>(&pixel)}, {2}};
    EXPECT_EQ(MIPProcess(handle, &planes, &planes, nullptr), kOk);
    // The result lies in the test's own variable, so it can be read after the handle is gone. 149
    // packs as 18 in five bits and as 37 in six.
    MIPDestroy(handle);
    // Brightness 150 is (255 x 150) >> 8 = 149 in all three.
    EXPECT_EQ(pixel, 149 >> 3 << 11 | 149 >> 2 << 5 | 149 >> 3);
}

TEST(Monochrome, GrayWordsAreTheirPixels) {
    constexpr int32_t kWidth = 601;
    for (const uint32_t color : {kColorBgra32, kColorRgba32}) {
        Stage stage;
        stage.effect = findEffect(allEffects(), kEffectGray);
        ASSERT_EQ(mbf_GetPixInfo(color, &stage.layout), kOk);
        const PaddedBitmap fast(color, kWidth, 3), slow(color, kWidth, 3);
        const auto bandOf = [&](const PaddedBitmap& picture) {
            Band band;
            // Starting at column 1 and row 1 leaves 600 pixels in each of two rows, so a kernel
            // that ignores the start of its area gives a different picture.
            band.area = {1, 1, kWidth, 3};
            Surface(stage.layout, planesAt(picture, 0, 0), 0, 0).getRows(stage.layout, 3, band.to);
            // With equal row pointers for reading and writing, both kernels work in place.
            std::copy_n(band.to, 3, band.from);
            return band;
        };
        EXPECT_EQ(MIPEffectProcess_C_Optimized(stage, bandOf(fast)), kOk);
        EXPECT_EQ(MIPEffectProcess_C_Slow(stage, bandOf(slow)), kOk);
        EXPECT_TRUE(fast == slow);
        // Two kernels that did nothing would also agree, so the result must differ from a fresh
        // picture too.
        EXPECT_FALSE(fast == PaddedBitmap(color, kWidth, 3));
    }
}
