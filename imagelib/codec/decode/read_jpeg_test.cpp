/*
 * Decodes JPEG fixtures through codec handles and compares the samples with PPM pictures of the
 * same name. The tests open a stream, create the decoder on it, set properties, decode into a
 * block of exactly the size asked for, and destroy the decoder while the stream still exists.
 * Colour is judged by the mean difference per sample, because two decoders may round and
 * interpolate chroma differently.
 */
#include <gtest/gtest.h>

#include <string>

#include "imagelib/codec/decode.h"
#include "imagelib/components/manager.h"
#include "imagelib/pixels/color_id.h"
#include "testing/fixture.h"
#include "testing/guard.h"
#include "testing/stream.h"

namespace {

class ReadJpeg : public testing::Test {
protected:
    ReadJpeg() {
        ZMCM_Create(nullptr, &manager);
        ZMCM_RegisterEx(manager, kJpegDecoder, kTypeDecoder, kSubtypeJpeg, kPriorityBuiltIn, MDecoder_ZJL2Create);
    }
    ~ReadJpeg() override { ZMCM_Destroy(manager); }
    ZMCMHandle manager = nullptr;
};

std::string fixture(const std::string& name) {
    const std::vector<uint8_t> bytes = readFixture(name);
    return {bytes.begin(), bytes.end()};
}

}  // namespace

TEST_F(ReadJpeg, GivesColoursOfAnyLayoutWithinTheCallersLines) {
    // An MCU of 4:2:0 has 16 by 16 pixels, so a picture of 17 by 17 needs a second column and row
    // of them for one pixel each. The surplus must be cut off and not land in the caller's block.
    for (const char* name : {"420", "422", "440", "444", "411", "gray", "rgb", "420_17x17", "422_17x17"}) {
        const TestStream stream(fixture(name + std::string(".jpg")));
        const Picture expected = readFixturePictures(name + std::string(".ppm")).at(0);
        MCodecHandle decoder = nullptr;
        ASSERT_EQ(MCodec_DecodeCreate(manager, stream.handle, 0, &decoder), kOk) << name;
        uint32_t color = kOldRgb24;
        EXPECT_EQ(MCodec_SetProp(decoder, kPropColor, &color, sizeof(color)), kOk) << name;
        // Packed RGB uses one plane; the other two pitches and pointers are zero.
        const int32_t pitches[3] = {expected.width * 3};
        GuardedBlock lines(size_t(pitches[0]) * size_t(expected.height));
        uint8_t* const planes[3] = {lines.data()};
        int32_t first = 0, count = expected.height;
        EXPECT_EQ(MCodec_DecodeScanlines(decoder, planes, pitches, &first, &count), kOk) << name;
        EXPECT_EQ(count, expected.height) << name;
        MCodec_Destroy(decoder);

        double difference = 0;
        for (int y = 0; y < expected.height; ++y)
            for (int x = 0; x < expected.width; ++x)
                for (int c = 0; c < 3; ++c) {
                    // A grey reference has one channel, which all three decoded channels have to
                    // match.
                    const uint8_t wanted = expected.at(x, y)[expected.channels == 3 ? c : 0];
                    difference += std::abs(planes[0][y * pitches[0] + x * 3 + c] - wanted);
                }
        difference /= double(lines.size());
        EXPECT_LT(difference, 2.0) << name;
    }
}

TEST_F(ReadJpeg, KeepsGreyWithinTheCallersLines) {
    const TestStream stream(fixture("gray_17x17.jpg"));
    MCodecHandle decoder = nullptr;
    ASSERT_EQ(MCodec_DecodeCreate(manager, stream.handle, 0, &decoder), kOk);
    uint32_t color = kOldGray8;
    EXPECT_EQ(MCodec_SetProp(decoder, kPropColor, &color, sizeof(color)), kOk);
    // There is no padding: a decoder that wrote its whole blocks of 8 by 8 would put 24 columns
    // into lines of 17.
    GuardedBlock lines(17 * 17);
    uint8_t* const planes[3] = {lines.data()};
    const int32_t pitches[3] = {17};
    int32_t first = 0, count = 17;
    EXPECT_EQ(MCodec_DecodeScanlines(decoder, planes, pitches, &first, &count), kOk);
    MCodec_Destroy(decoder);
    const Picture photo = readFixturePictures("gray_17x17.ppm").at(0);
    for (int i = 0; i < 17 * 17; ++i) EXPECT_NEAR(lines.data()[i], photo.at(i % 17, i / 17)[0], 1) << i;
}

TEST_F(ReadJpeg, ZoomsOnceARegionIsSet) {
    const TestStream stream(fixture("420_640x481.jpg"));
    MCodecHandle decoder = nullptr;
    ASSERT_EQ(MCodec_DecodeCreate(manager, stream.handle, 0, &decoder), kOk);
    const auto set = [&](uint32_t id, auto value) { return MCodec_SetProp(decoder, id, &value, sizeof(value)); };
    // Before the region this one is the decoder's own, and it shrinks only by halves.
    EXPECT_EQ(set(kPropOutputSize, __tag_size{300, 225}), kUnsupported);
    // The region is given in pixels of the zoomed picture, not of the file, although the size of
    // that picture is set after it.
    const __tag_rect region = {100, 50, 160, 90};
    EXPECT_EQ(set(kPropOutputRegion, region), kOk);
    EXPECT_EQ(set(kPropOutputSize, __tag_size{300, 225}), kOk);
    EXPECT_EQ(set(kPropResample, kResampleBilinear), kOk);
    EXPECT_EQ(set(kPropColor, kOldRgb24), kOk);
    GuardedBlock lines(60 * 40 * 3);
    uint8_t* const planes[3] = {lines.data()};
    const int32_t pitches[3] = {60 * 3};
    // A count of zero asks for the whole region, and 40 comes back.
    int32_t first = 0, count = 0;
    EXPECT_EQ(MCodec_DecodeScanlines(decoder, planes, pitches, &first, &count), kOk);
    EXPECT_EQ(count, 40);
    MCodec_Destroy(decoder);

    const Picture photo = readFixturePictures("420_640x481.ppm").at(0);
    double difference = 0;
    for (int y = 0; y < 40; ++y)
        for (int x = 0; x < 60; ++x) {
            // Maps a zoomed pixel to the file: x = 0 gives 100 * 640 / 300 = 213, and one more
            // lands near the middle of the two or so source pixels it covers. A single sample is
            // compared with a filtered value here, hence the wider limit of 6.
            const uint8_t* wanted = photo.at((x + region.left) * 640 / 300 + 1, (y + region.top) * 481 / 225 + 1);
            for (int c = 0; c < 3; ++c) difference += std::abs(lines.data()[(y * 60 + x) * 3 + c] - wanted[c]);
        }
    EXPECT_LT(difference / double(lines.size()), 6.0);
}

TEST_F(ReadJpeg, DecodesAPartInOneCall) {
    const TestStream stream(fixture("420.jpg"));
    MCodecHandle decoder = nullptr;
    ASSERT_EQ(MCodec_DecodeCreate(manager, stream.handle, 0, &decoder), kOk);
    uint32_t color = kOldRgb24;
    EXPECT_EQ(MCodec_SetProp(decoder, kPropColor, &color, sizeof(color)), kOk);
    // Given in pixels of the full picture: 80 by 100 of them at a scale of 0.5 make the 40 by 50
    // of the block. A scale above 1 is refused below.
    const __tag_rect rect = {100, 50, 180, 150};
    GuardedBlock lines(40 * 50 * 3);
    EXPECT_EQ(MCodec_DecodeData(decoder, 0.5, &rect, lines.data(), 40 * 3), kOk);
    EXPECT_EQ(MCodec_DecodeData(decoder, 1.5, &rect, lines.data(), 40 * 3), kNotReady);
    const Picture photo = readFixturePictures("420.ppm").at(0);
    double difference = 0;
    for (int y = 0; y < 50; ++y)
        for (int x = 0; x < 40; ++x)
            for (int c = 0; c < 3; ++c) {
                // The mean of the 2 by 2 source pixels under one output pixel. For x = 39 they are
                // columns 178 and 179, the last ones inside the rect.
                const int sum = photo.at(100 + 2 * x, 50 + 2 * y)[c] + photo.at(101 + 2 * x, 50 + 2 * y)[c] +
                                photo.at(100 + 2 * x, 51 + 2 * y)[c] + photo.at(101 + 2 * x, 51 + 2 * y)[c];
                difference += std::abs(lines.data()[(y * 40 + x) * 3 + c] - sum / 4);
            }
    EXPECT_LT(difference / double(lines.size()), 3.0);
    MCodec_Destroy(decoder);
}
