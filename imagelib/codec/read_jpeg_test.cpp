/*
 * Decodes JPEG fixtures of several chroma layouts to RGB and compares each with the PPM picture of
 * the same name. The colour is set before lines are requested, and the decoder gets a block that
 * is exactly as large as the lines it was asked for.
 */
#include <gtest/gtest.h>

#include <string>

#include "imagelib/codec/colorid.h"
#include "imagelib/codec/decode.h"
#include "imagelib/codec/manager.h"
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
    for (const char* name : {"420", "422", "440", "444", "411", "gray", "rgb", "420_17x17", "422_17x17"}) {
        const TestStream stream(fixture(name + std::string(".jpg")));
        const Picture expected = readFixturePictures(name + std::string(".ppm")).at(0);
        MCodecHandle decoder = nullptr;
        ASSERT_EQ(MCodec_DecodeCreate(manager, stream.handle, 0, &decoder), kOk) << name;
        uint32_t color = kOldRgb24;
        EXPECT_EQ(MCodec_SetProp(decoder, kPropColor, &color, sizeof(color)), kOk) << name;
        // No padding: a line written too long spoils the start of the next one, and after the last
        // line it leaves the block.
        const int32_t pitches[3] = {expected.width * 3};
        GuardedBlock lines(size_t(pitches[0]) * size_t(expected.height));
        uint8_t* const planes[3] = {lines.data()};
        // Both are passed by address; count comes back as the number of lines delivered, which is
        // checked below.
        int32_t first = 0, count = expected.height;
        EXPECT_EQ(MCodec_DecodeScanlines(decoder, planes, pitches, &first, &count), kOk) << name;
        EXPECT_EQ(count, expected.height) << name;
        MCodec_Destroy(decoder);

        double difference = 0;
        for (int y = 0; y < expected.height; ++y)
            for (int x = 0; x < expected.width; ++x)
                for (int c = 0; c < 3; ++c) {
                    // A gray fixture has one channel, which all three decoded colours have to
                    // match.
                    const uint8_t wanted = expected.at(x, y)[expected.channels == 3 ? c : 0];
                    difference += std::abs(planes[0][y * pitches[0] + x * 3 + c] - wanted);
                }
        // JPEG decoders may round differently, so the mean is judged and not single samples. For
        // 17 x 17 pixels that is 867 samples, whose differences must add up to less than 1734.
        difference /= double(lines.size());
        EXPECT_LT(difference, 2.0) << name;
    }
}
