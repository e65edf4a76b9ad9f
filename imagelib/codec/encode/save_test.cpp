/*
 * Encodes small test pictures to PNG and JPEG and checks what comes back. The fixture registers
 * both encoders with a fresh manager. For the round trips, save() rewrites a picture in one of the
 * layouts of kSaved, encodes it through an encoder handle and returns the file's bytes, which the
 * tests decode again with libpng or libjpeg. Other tests join two JPEG strips, run out of room
 * while writing, and drive a PNG encoder component without a handle to give it a palette.
 * Properties are set before lines are encoded, and the stream is read after the encoder is
 * destroyed.
 */
#include <gtest/gtest.h>

#include <vector>

#include "imagelib/codec/encode.h"
#include "imagelib/components/file_type.h"
#include "imagelib/components/manager.h"
#include "imagelib/pixels/color_id.h"
#include "imagelib/png/libpng/libpng_codec.h"
#include "testing/folder.h"
#include "testing/public_codecs.h"
#include "testing/stream.h"

namespace {

class Saving : public testing::Test {
protected:
    Saving() {
        ZMCM_Create(nullptr, &manager);
        ZMCM_RegisterEx(manager, kPngEncoder, kTypeEncoder, kSubtypePng, 3, MEncoder_PNGCreate);
        ZMCM_RegisterEx(manager, kJpegEncoder, kTypeEncoder, kSubtypeJpeg, 3, MEncoder_ZJL2Create);
    }
    ~Saving() override { ZMCM_Destroy(manager); }
    ZMCMHandle manager = nullptr;
};

// One pixel layout, with the way to write an RGBA pixel in it. The lambdas in the table capture
// nothing, so they convert to the plain function pointer.
struct Saved {
    const char* why;
    uint32_t colorId;
    int32_t bytes;  // of a pixel
    // The largest difference that one PNG sample may show; the JPEG test uses it just to tell
    // whether the layout itself loses bits.
    int tolerance;
    void (*put)(const uint8_t* rgba, uint8_t* pixel);
};

constexpr Saved kSaved[] = {
    {"red first", kColorRgb24, 3, 0, [](const uint8_t* c, uint8_t* p) { p[0] = c[0], p[1] = c[1], p[2] = c[2]; }},
    {"blue first", kColorBgr24, 3, 0, [](const uint8_t* c, uint8_t* p) { p[0] = c[2], p[1] = c[1], p[2] = c[0]; }},
    {"with alpha", kColorRgba32, 4, 0, [](const uint8_t* c, uint8_t* p) { std::copy(c, c + 4, p); }},
    {"blue first, with alpha", kColorBgra32, 4, 0,
     [](const uint8_t* c, uint8_t* p) { p[0] = c[2], p[1] = c[1], p[2] = c[0], p[3] = c[3]; }},
    {"alpha first", kColorArgb32, 4, 0, [](const uint8_t* c, uint8_t* p) { std::copy(c, c + 3, p + 1), p[0] = c[3]; }},
    {"16 bits", kColorRgb565, 2, 8,
     [](const uint8_t* c, uint8_t* p) {
         // Red keeps its upper 5 bits, green 6 and blue 5: {255, 128, 8} becomes 31 << 11 | 32 <<
         // 5 | 1 = 0xFC01, stored low byte first as 01 FC. Dropping three bits loses at most 7,
         // which the tolerance of 8 covers.
         const int word = c[0] >> 3 << 11 | c[1] >> 2 << 5 | c[2] >> 3;
         p[0] = uint8_t(word), p[1] = uint8_t(word >> 8);
     }},
};

// Lines are longer than the picture needs.
std::string save(ZMCMHandle manager, uint32_t fileFormat, const Picture& picture, const Saved& as) {
    // A line of 37 pixels with 3 bytes each takes 111 + 13 = 124 bytes. An encoder that ignored
    // the pitch would read the 0x55 filling as pixels and shift all later lines.
    const int32_t pitch = picture.width * as.bytes + 13;
    std::vector<uint8_t> pixels(size_t(pitch) * size_t(picture.height), 0x55);
    for (int y = 0; y < picture.height; ++y)
        for (int x = 0; x < picture.width; ++x)
            as.put(picture.at(x, y), &pixels[size_t(y) * size_t(pitch) + size_t(x) * size_t(as.bytes)]);

    const TestStream stream;
    MIEncHandle encoder = nullptr;
    EXPECT_EQ(MIEnc_Create(manager, stream.handle, fileFormat, picture.width, picture.height, as.colorId, &encoder),
              kOk);
    if (!encoder) return {};
    uint32_t quality = 90;
    // A PNG encoder refuses the quality, and the refusal must not spoil the encoder: the same
    // handle encodes the picture right after.
    const Result result = MIEnc_SetProp(encoder, kPropQuality, &quality, sizeof(quality));
    EXPECT_EQ(result, fileFormat == kFormatJpeg ? kOk : kBadArgument);
    // All layouts in the table are packed, so the second and third plane stay null.
    const uint8_t* const planes[3] = {pixels.data()};
    int32_t lines = picture.height;
    EXPECT_EQ(MIEnc_Scanlines(encoder, planes, &pitch, &lines), kOk);
    // This must come before the content is read. Its result counts as well, because a failed write
    // is reported here at the latest.
    EXPECT_EQ(MIEnc_Destroy(encoder), kOk);
    return stream.content();
}

}  // namespace

TEST_F(Saving, PngKeepsEveryPixel) {
    const Picture picture = noisePicture(37, 70, 5, 4);
    for (const Saved& as : kSaved) {
        const Picture back = readWithLibpng(save(manager, kFormatPng, picture, as));
        // This has to stop the test, since the loop below indexes both sample arrays with the same
        // i.
        ASSERT_EQ(back.samples.size(), picture.samples.size()) << as.why;
        int worst = 0;
        for (size_t i = 0; i < picture.samples.size(); ++i) {
            const bool isAlpha = i % 4 == 3;
            // Layouts of 2 or 3 bytes have no place for alpha, so the noise in the picture's alpha
            // is lost and the file must read back as opaque.
            const int expected = isAlpha && as.bytes < 4 ? 255 : picture.samples[i];
            worst = std::max(worst, std::abs(back.samples[i] - expected));
        }
        EXPECT_LE(worst, as.tolerance) << as.why;
    }
}

#ifdef ZEL_ORACLES
TEST_F(Saving, JpegStaysClose) {
    // Neither 203 nor 151 is a multiple of 8, so the last blocks of lines and columns are only
    // partly filled with picture.
    const Picture picture = smoothPicture(203, 151, 4);
    for (const Saved& as : kSaved) {
        const Picture back = readWithLibjpeg(save(manager, kFormatJpeg, picture, as));
        // The picture has four samples per pixel and what libjpeg returns has three, so the loop
        // compares by position and channel, not by sample index.
        ASSERT_EQ(back.samples.size(), size_t(203 * 151 * 3)) << as.why;
        double difference = 0;
        for (int y = 0; y < picture.height; ++y)
            for (int x = 0; x < picture.width; ++x)
                for (int c = 0; c < 3; ++c) difference += std::abs(back.at(x, y)[c] - picture.at(x, y)[c]);
        // JPEG is lossy, so the mean counts and not the worst sample. The 16-bit layout has lost
        // its low bits before encoding and gets the wider limit.
        EXPECT_LT(difference / double(back.samples.size()), as.tolerance ? 5 : 3) << as.why;
    }
}
#endif

// Threads encode one photo in strips.
TEST_F(Saving, JpegStripsJoin) {
    const Picture picture = smoothPicture(64, 64);
    std::string strips[2];
    for (int i = 0; i < 2; ++i) {
        const TestStream stream;
        MIEncHandle encoder = nullptr;
        // Both encoders are created for the full height of 64, though each is given 32 lines: 0 to
        // 31 and 32 to 63. The joined file must then say 64 x 64.
        ASSERT_EQ(MIEnc_Create(manager, stream.handle, kFormatJpeg, 64, 64, kColorRgb24, &encoder), kOk);
        uint32_t joinable = 1;
        EXPECT_EQ(MIEnc_SetProp(encoder, kPropJoinableStrips, &joinable, sizeof(joinable)), kOk);
        // A strip of 32 lines ends on a whole row of MCUs, whether these are 8 or 16 lines high.
        const uint8_t* const planes[3] = {picture.row(32 * i)};
        const int32_t pitch = int32_t(picture.pitch());
        int32_t lines = 32;
        EXPECT_EQ(MIEnc_Scanlines(encoder, planes, &pitch, &lines), kOk);
        EXPECT_EQ(MIEnc_Destroy(encoder), kOk);
        strips[i] = stream.content();
    }
    std::string joined = strips[0];
    auto bytes = uint32_t(joined.size());
    const auto second = uint32_t(strips[1].size());
    // The buffer needs room for both strips before the call. The variable bytes goes in as the
    // length of the first strip and comes out as the length of the joined file, to which the
    // string is then cut.
    joined.resize(bytes + second);
    EXPECT_EQ(MdUtilsJpgEncoderAttachStream(joined.data(), &bytes, 0, strips[1].data(), second, bytes + second), kOk);
    joined.resize(bytes);

    const TestStream stream(joined);
    __tag_size size = {};
    EXPECT_EQ(MdUtilsGetImgInfo(stream.handle, nullptr, &size, nullptr), kOk);
    EXPECT_EQ(size, (__tag_size{64, 64}));
#ifdef ZEL_ORACLES
    const Picture back = readWithLibjpeg(joined);
    double difference = 0;
    for (size_t i = 0; i < picture.samples.size(); ++i) difference += std::abs(back.samples[i] - picture.samples[i]);
    EXPECT_LT(difference / double(picture.samples.size()), 4);
#endif
}

TEST_F(Saving, TellsOfAFullDisk) {
    const Picture picture = noisePicture(64, 64, 1);
    // The noise has 64 * 64 * 3 = 12,288 bytes and hardly compresses, so this block fills up
    // midway. The other stream, /dev/full, refuses writes for lack of space from the start.
    std::vector<uint8_t> room(6000);  // the file needs about 12,000 bytes
    const MStreamHandle streams[] = {MStreamOpenFromMemoryBlock(room.data(), uint32_t(room.size())),
                                     MStreamOpenFromFileS("/dev/full", kOpenToChange)};
    for (const MStreamHandle stream : streams) {
        MIEncHandle encoder = nullptr;
        ASSERT_EQ(MIEnc_Create(manager, stream, kFormatPng, 64, 64, kColorRgb24, &encoder), kOk);
        const uint8_t* const planes[3] = {picture.samples.data()};
        const int32_t pitch = int32_t(picture.pitch());
        int32_t lines = 64;
        // The result is left open here, as the failure may show now or later; what the test
        // demands is that Destroy reports it.
        MIEnc_Scanlines(encoder, planes, &pitch, &lines);
        EXPECT_EQ(MIEnc_Destroy(encoder), kWriteFailed);
        MStreamClose(stream);
    }
}

TEST_F(Saving, WritesPalettes) {
    MComponentHandle component = nullptr;
    ASSERT_EQ(ZMCM_CreateComponent(manager, kPngEncoder, &component), kOk);
    const MEncoderTable& table = encoderTable(component);
    const TestStream stream;
    // Five pixels of 2 bits need 10 bits, hence two bytes of indices and a pitch of 2.
    MEncCreateInfo info = {stream.handle, 5, 1, kOldIndex2, 100, 100};
    ASSERT_EQ(table.Init(component, &info), kOk);
    // Entries are blue, green, red and a fourth byte that doesn't count as alpha: {1, 2, 3, 0}
    // reads back as 3, 2, 1, 255.
    uint8_t palette[] = {1, 2, 3, 0, 11, 12, 13, 0, 21, 22, 23, 0, 31, 32, 33, 0};
    EXPECT_EQ(table.SetProp(component, kPropEncoderPalette, palette, sizeof(palette)), kOk);
    // The leftmost pixel sits in the highest bits, so these are the indices 0, 1, 2, 3 and then 2;
    // the last six bits are padding.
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
    for (const auto& c : kCases) {
        uint32_t color = c.offered;
        // The colour id goes in and out through one variable. An id that the encoder can't take is
        // replaced and the call still succeeds, so callers must look at the id afterwards.
        EXPECT_EQ(PNG_EncodeSetPixelFormat(nullptr, &color), kOk);
        EXPECT_EQ(color, c.taken) << c.offered;
    }
}
