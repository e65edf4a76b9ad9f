/*
 * Encodes generated pictures as PNG and reads the files back with libpng itself, so a mistake has
 * no matching decoder of this library to hide behind. The fixture gives each test a manager with
 * the encoder registered. Two tests go through the MIEnc calls and one through the encoder's
 * function table, and in all three Destroy comes before the result is judged, since it has an
 * outcome of its own to report. The last test needs no manager, as it only asks which colour id
 * replaces another.
 */
#include <gtest/gtest.h>
#include <png.h>

#include <csetjmp>
#include <vector>

#include "imagelib/codec/colorid.h"
#include "imagelib/codec/encode.h"
#include "imagelib/codec/libpngcodec.h"
#include "imagelib/codec/manager.h"
#include "testing/folder.h"
#include "testing/picture.h"
#include "testing/stream.h"

namespace {

class PngTest : public testing::Test {
protected:
    PngTest() {
        ZMCM_Create(nullptr, &manager);
        ZMCM_RegisterEx(manager, kPngEncoder, kTypeEncoder, kSubtypePng, 3, MEncoder_PNGCreate);
    }
    ~PngTest() override { ZMCM_Destroy(manager); }
    ZMCMHandle manager = nullptr;
};

// What the public decoder sees, as RGBA.
Picture readWithLibpng(const std::string& file) {
    // libpng's simplified reader wants the struct zeroed and its version set before the first
    // call.
    png_image image = {};
    image.version = PNG_IMAGE_VERSION;
    // The empty picture that is returned here has width 0, so a caller that asserts the width
    // stops before it indexes samples.
    if (!png_image_begin_read_from_memory(&image, file.data(), file.size())) {
        ADD_FAILURE() << image.message;
        return {};
    }
    // The format is set between the two calls because it picks what finish_read converts to:
    // palettes are expanded, and files without alpha get 255. The row stride of 0 below means
    // tightly packed lines, as Picture holds them.
    image.format = PNG_FORMAT_RGBA;
    Picture picture(int(image.width), int(image.height), 4);
    EXPECT_TRUE(png_image_finish_read(&image, nullptr, picture.samples.data(), 0, nullptr)) << image.message;
    return picture;
}

struct Saved {
    const char* why;
    uint32_t colorId;
    int32_t bytes;  // of a pixel
    // Largest difference allowed for a single sample; 0 demands the exact value. Five-bit channels
    // lose their low three bits, so 7 is stored as 0, and 8 leaves room for that.
    int tolerance;
    void (*put)(const uint8_t* rgba, uint8_t* pixel);
};

constexpr Saved kSaved[] = {
    {"red first", kColorRgb24, 3, 0, [](const uint8_t* c, uint8_t* p) { p[0] = c[0], p[1] = c[1], p[2] = c[2]; }},
    {"blue first", kColorBgr24, 3, 0, [](const uint8_t* c, uint8_t* p) { p[0] = c[2], p[1] = c[1], p[2] = c[0]; }},
    {"with alpha", kColorRgba32, 4, 0, [](const uint8_t* c, uint8_t* p) { std::copy(c, c + 4, p); }},
    {"blue first, with alpha", kColorBgra32, 4, 0,
     [](const uint8_t* c, uint8_t* p) { p[0] = c[2], p[1] = c[1], p[2] = c[0], p[3] = c[3]; }},
    {"16 bits", kColorRgb565, 2, 8,
     [](const uint8_t* c, uint8_t* p) {
         // Red 200, green 100, blue 50 become 25 << 11 | 25 << 5 | 6 = 0xCB26, stored low byte
         // first as 0x26, 0xCB.
         const int word = c[0] >> 3 << 11 | c[1] >> 2 << 5 | c[2] >> 3;
         p[0] = uint8_t(word), p[1] = uint8_t(word >> 8);
     }},
};

}  // namespace

TEST_F(PngTest, SavesEveryBitmapInItsOwnColours) {
    const Picture picture = noisePicture(37, 70, 5, 4);
    for (const Saved& saved : kSaved) {
        // The 13 extra bytes make a pitch that is no multiple of the pixel size: 37 pixels of 3
        // bytes give 124 instead of 111. An encoder that took lines as tightly packed would drift
        // from the second line on, and the 0x55 filling would show up as wrong colours.
        const int32_t pitch = picture.width * saved.bytes + 13;
        std::vector<uint8_t> pixels(size_t(pitch) * size_t(picture.height), 0x55);
        for (int y = 0; y < picture.height; ++y)
            for (int x = 0; x < picture.width; ++x)
                saved.put(picture.at(x, y), &pixels[size_t(y * pitch + x * saved.bytes)]);

        const TestStream stream;
        MIEncHandle encoder = nullptr;
        ASSERT_EQ(
            MIEnc_Create(manager, stream.handle, kFormatPng, picture.width, picture.height, saved.colorId, &encoder),
            kOk);
        const uint8_t* const planes[3] = {pixels.data()};
        int32_t lines = picture.height;
        EXPECT_EQ(MIEnc_Scanlines(encoder, planes, &pitch, &lines), kOk);
        EXPECT_EQ(MIEnc_Destroy(encoder), kOk);

        const Picture back = readWithLibpng(stream.content());
        // This has to stop the test, since the loop below indexes back.samples with the positions
        // of the original.
        ASSERT_EQ(back.width, picture.width) << saved.why;
        int worst = 0;
        for (size_t i = 0; i < picture.samples.size(); ++i) {
            const bool isAlpha = i % 4 == 3;
            // The noise has alpha values of its own, but layouts of 2 or 3 bytes can't carry them,
            // so their files must read back as opaque.
            const int expected = isAlpha && saved.bytes < 4 ? 255 : picture.samples[i];
            worst = std::max(worst, std::abs(back.samples[i] - expected));
        }
        EXPECT_LE(worst, saved.tolerance) << saved.why;
    }
}

TEST_F(PngTest, TellsOfAFullDisk) {
    const Picture picture = noisePicture(64, 64, 1);
    // 64 x 64 pixels of 3 bytes are 12,288 bytes, and noise hardly compresses, so the block fills
    // up midway. It must outlive the stream that writes into it.
    std::vector<uint8_t> room(6000);  // the file needs about 12,000 bytes
    // The second stream is a Linux device that opens normally and refuses every write for lack of
    // space.
    const MStreamHandle streams[] = {MStreamOpenFromMemoryBlock(room.data(), uint32_t(room.size())),
                                     MStreamOpenFromFileS("/dev/full", 3)};
    for (const MStreamHandle stream : streams) {
        MIEncHandle encoder = nullptr;
        ASSERT_EQ(MIEnc_Create(manager, stream, kFormatPng, 64, 64, kColorRgb24, &encoder), kOk);
        const uint8_t* const planes[3] = {picture.samples.data()};
        const int32_t pitch = int32_t(picture.pitch());
        int32_t lines = 64;
        // The result is left unchecked on purpose: the error may surface here or only when the
        // file is finished. What counts is that Destroy reports it in either case.
        MIEnc_Scanlines(encoder, planes, &pitch, &lines);
        EXPECT_EQ(MIEnc_Destroy(encoder), kWriteFailed);
        // The encoder still uses the stream during Destroy, so the stream is closed after it.
        MStreamClose(stream);
    }
}

TEST_F(PngTest, WritesPalettes) {
    MComponentHandle component = nullptr;
    ASSERT_EQ(ZMCM_CreateComponent(manager, kPngEncoder, &component), kOk);
    const MEncoderTable& table = encoderTable(component);
    const TestStream stream;
    // A picture of 5 x 1 pixels, which doesn't fill its last byte of indices.
    MEncCreateInfo info = {stream.handle, 5, 1, kOldIndex2, 100, 100};
    ASSERT_EQ(table.Init(component, &info), kOk);
    // Entries are blue, green, red and an unused byte: 1, 2, 3, 0 reads back as 3, 2, 1, 255. The
    // palette is set after Init and before the first line.
    uint8_t palette[] = {1, 2, 3, 0, 11, 12, 13, 0, 21, 22, 23, 0, 31, 32, 33, 0};
    EXPECT_EQ(table.SetProp(component, kPropEncoderPalette, palette, sizeof(palette)), kOk);
    // Two bits a pixel, the leftmost in the highest bits: 00 01 10 11, then 10. The last six bits
    // are padding and must not turn into pixels.
    const uint8_t indices[] = {0b00011011, 0b10000000};
    const uint8_t* const planes[3] = {indices};
    const int32_t pitches[3] = {2};
    int32_t lines = 1;
    EXPECT_EQ(table.EncScanlines(component, planes, pitches, &lines), kOk);
    EXPECT_EQ(table.Destroy(component), kOk);
    const Picture back = readWithLibpng(stream.content());
    const std::vector<uint8_t> expected = {3,  2,   1,  255, 13, 12,  11, 255, 23, 22,
                                           21, 255, 33, 32,  31, 255, 23, 22,  21, 255};
    EXPECT_EQ(back.samples, expected);
}

TEST(PngPixelFormat, OffersWhatTheEncoderTakes) {
    const struct {
        uint32_t offered, taken;
    } kCases[] = {{5, 2}, {1, 2}, {35, 37}, {25, 25}, {29, 29}, {30, 2}, {kColorNv21, 2}};
    // The id is question and answer in one. Id 25 comes back unchanged while 35 turns into 37, and
    // kOk is expected for both, so a caller has to look at the id and not at the result.
    for (const auto& c : kCases) {
        uint32_t color = c.offered;
        EXPECT_EQ(PNG_EncodeSetPixelFormat(nullptr, &color), kOk);
        EXPECT_EQ(color, c.taken) << c.offered;
    }
}
