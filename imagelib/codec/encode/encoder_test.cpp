#include <gtest/gtest.h>

#include <algorithm>
#include <vector>

#include "imagelib/codec/encode.h"
#include "imagelib/components/manager.h"
#include "imagelib/pixels/color_id.h"
#include "testing/picture.h"
#include "testing/stream.h"

namespace {

// Takes one colour id only, as the JPEG encoder does, and writes down what it gets.
struct StandIn : MComponent {
    uint32_t color = kOldYuvPlanar22;
    int32_t mostLines = 1000;  // that it takes at once
    uint32_t initialised = 0;  // with this colour
    // One entry for each call, with the number of lines taken.
    std::vector<int32_t> pieces;
    // The first lumaBytes bytes of each line in plane 0, one line after another. With lumaBytes at
    // 0 nothing is gathered, so a test sets it before it encodes.
    std::vector<uint8_t> luma;
    int32_t lumaBytes = 0;  // of a line
    // What closing the encoder answers; it has to come out of MIEnc_Destroy.
    uint32_t atTheEnd = kOk;
};
// The creating function registered below captures nothing, so it reaches the fixture's encoder
// through this pointer.
StandIn* standIn = nullptr;

StandIn& self(MComponentHandle component) { return *static_cast<StandIn*>(component); }

// The entries are matched to the table by position, so their order must follow MEncoderTable.
constexpr MEncoderTable kTable = {
    [](MComponentHandle component, MEncCreateInfo* info) -> uint32_t {
        self(component).initialised = info->colorId;
        // Any other colour is refused, so creation succeeds only if the colour was settled before
        // Init.
        return info->colorId == self(component).color ? kOk : kUnsupported;
    },
    [](MComponentHandle component) { return self(component).atTheEnd; },
    [](MComponentHandle, uint32_t* id) {
        *id = 77;
        return kOk;
    },
    nullptr,
    [](MComponentHandle, uint32_t, void*, int32_t) { return kUnsupported; },
    [](MComponentHandle component, uint32_t id, void* value, int32_t) -> Result {
        // The wanted colour is written over the offered one even though the answer is a failure
        // until Init has run. So the caller must look at the value and not at the answer.
        if (id != kPropBandColor) return kBadArgument;
        *static_cast<uint32_t*>(value) = self(component).color;
        return self(component).initialised ? kOk : kBadArgument;
    },
    [](MComponentHandle component, const uint8_t* const* planes, const int32_t* pitches, int32_t* lineCount) -> Result {
        StandIn& encoder = self(component);
        *lineCount = std::min(*lineCount, encoder.mostLines);
        encoder.pieces.push_back(*lineCount);
        for (int y = 0; y < *lineCount; ++y) {
            // Stepping by the pitch while copying only lumaBytes leaves the padding out of the
            // record.
            const uint8_t* line = planes[0] + y * pitches[0];
            encoder.luma.insert(encoder.luma.end(), line, line + encoder.lumaBytes);
        }
        return kOk;
    },
};

class Encoding : public testing::Test {
protected:
    Encoding() {
        standIn = &encoder;
        encoder.table = &kTable;
        ZMCM_Create(nullptr, &manager);
        // Only the JPEG subtype is registered, which lets another known format end in kNoCodec.
        ZMCM_RegisterEx(manager, 77, kTypeEncoder, kSubtypeJpeg, 3, [](ZMCMHandle, MComponentHandle* component) {
            *component = standIn;
            return kOk;
        });
    }
    ~Encoding() override { ZMCM_Destroy(manager); }

    Result encode(const Picture& picture, uint32_t colorId, int32_t pitch, std::vector<uint32_t> range = {}) {
        // The rows are copied into a buffer with the wanted pitch, which must be at least the
        // picture's own. Bytes beyond a row stay 0 and would spoil the result if width and pitch
        // were mixed up.
        std::vector<uint8_t> pixels(size_t(pitch) * size_t(picture.height));
        for (int y = 0; y < picture.height; ++y)
            std::copy_n(picture.row(y), picture.pitch(), &pixels[size_t(y) * size_t(pitch)]);
        MIEncHandle handle = nullptr;
        Result result =
            MIEnc_Create(manager, stream.handle, kFormatJpeg, picture.width, picture.height, colorId, &handle);
        if (result != kOk) return result;
        // The range is set before the band colour, so a colour set later has to leave it alone.
        for (uint32_t& bits : range) EXPECT_EQ(MIEnc_SetProp(handle, kPropYuvRange, &bits, sizeof(bits)), kOk);
        uint32_t color = colorId;
        EXPECT_EQ(MIEnc_SetProp(handle, kPropColor, &color, sizeof(color)), kOk);
        const uint8_t* const planes[3] = {pixels.data()};
        int32_t lines = picture.height;
        result = MIEnc_Scanlines(handle, planes, &pitch, &lines);
        // The handle is destroyed even after failed lines, but an error from the lines counts
        // first.
        const uint32_t ended = MIEnc_Destroy(handle);
        return result ? result : ended;
    }

    StandIn encoder;
    const TestStream stream;
    ZMCMHandle manager = nullptr;
};

}  // namespace

TEST_F(Encoding, AsksForTheEncodersColourBeforeItStarts) {
    const Picture picture = smoothPicture(50, 70);
    encoder.lumaBytes = 50;
    EXPECT_EQ(encode(picture, kColorRgb24, 50 * 3 + 11), kOk);
    EXPECT_EQ(encoder.initialised, kOldYuvPlanar22);
    // 70 lines are cut into 32, 32 and a rest of 6. The pitch of 161 bytes for rows of 150 tests
    // the padding as well.
    EXPECT_EQ(encoder.pieces, (std::vector{32, 32, 6}));
    ASSERT_EQ(encoder.luma.size(), 50u * 70);
    for (int i = 0; i < 50 * 70; ++i) {
        const uint8_t* rgb = picture.at(i % 50, i / 50);
        EXPECT_NEAR(encoder.luma[size_t(i)], 0.299 * rgb[0] + 0.587 * rgb[1] + 0.114 * rgb[2], 2) << i;
    }
}

TEST_F(Encoding, TakesBandsInTheColourThatItWasCreatedWith) {
    const Picture picture = smoothPicture(16, 16);
    encoder.lumaBytes = 16;
    MEncCreateInfo info = {stream.handle, 16, 16, kOldRgb24, 100, 100};
    MCodecHandle handle = nullptr;
    ASSERT_EQ(MCodec_EncodeCreate(manager, &info, kFormatJpeg, 0, &handle), kOk);
    // The record given to the call is changed, yet the bands below still come as RGB.
    EXPECT_EQ(info.colorId, kOldYuvPlanar22) << "the encoder's own";
    const uint8_t* const planes[3] = {picture.samples.data()};
    const int32_t pitches[3] = {48};
    int32_t lines = 16;
    EXPECT_EQ(MCodec_EncodeScanlines(handle, planes, pitches, &lines), kOk);
    MCodec_Destroy(handle);
    ASSERT_EQ(encoder.luma.size(), 256u);
    const uint8_t* const last = picture.at(15, 15);
    EXPECT_NEAR(encoder.luma.back(), 0.299 * last[0] + 0.587 * last[1] + 0.114 * last[2], 2);
}

TEST_F(Encoding, GoesOnUntilAllLinesAreTaken) {
    const Picture picture = smoothPicture(20, 40);
    encoder.lumaBytes = 20;
    EXPECT_EQ(encode(picture, kColorRgb24, 60), kOk);
    // Emptying the record lets the second run be compared with the first from its first byte.
    const std::vector<uint8_t> whole = std::exchange(encoder.luma, {});
    // The 40 lines are now taken as 16, 16 and 8, and the bytes must be the same as with larger
    // pieces.
    encoder.mostLines = 16;
    EXPECT_EQ(encode(picture, kColorRgb24, 60), kOk);
    EXPECT_EQ(encoder.luma, whole);
    // Taking no line at all has to end in an error and not in an endless loop.
    encoder.mostLines = 0;
    EXPECT_EQ(encode(picture, kColorRgb24, 60), kWriteFailed);
}

TEST_F(Encoding, KeepsTheYuvStandardThroughANewColour) {
    const Picture white = [] {
        Picture picture(16, 16);
        std::fill(picture.samples.begin(), picture.samples.end(), 255);
        return picture;
    }();
    encoder.lumaBytes = 1;
    EXPECT_EQ(encode(white, kColorRgb24, 48), kOk);
    EXPECT_NEAR(encoder.luma.back(), 255, 1);
    EXPECT_EQ(encode(white, kColorRgb24, 48, {kYuvBt601Studio}), kOk);
    // White is 255 in the full range, but 16 + 219 = 235 in the studio range.
    EXPECT_NEAR(encoder.luma.back(), 235, 1);
}

TEST_F(Encoding, MakesBlackAndWhite) {
    encoder.color = kOldGray1;
    encoder.lumaBytes = 2;
    Picture picture(9, 33);
    // A chequerboard of 127 and 128, the two greys on either side of the threshold. The 33 lines
    // also need a second piece.
    for (int y = 0; y < 33; ++y)
        for (int x = 0; x < 9; ++x) std::fill_n(picture.at(x, y), 3, uint8_t((x + y) % 2 ? 128 : 127));
    EXPECT_EQ(encode(picture, kColorRgb24, 9 * 3 + 2), kOk);
    ASSERT_EQ(encoder.luma.size(), 66u);
    EXPECT_EQ(encoder.luma[0], 0b01010101);
    EXPECT_EQ(encoder.luma[1], 0);
    EXPECT_EQ(encoder.luma[2], 0b10101010);
    EXPECT_EQ(encoder.luma[3], 0b10000000);
}

TEST_F(Encoding, TellsWhatWentWrong) {
    const Picture picture = smoothPicture(16, 16);
    encoder.atTheEnd = kWriteFailed;
    EXPECT_EQ(encode(picture, kColorRgb24, 48), kWriteFailed) << "the end of the file";

    MEncCreateInfo info = {stream.handle, 16, 16, kOldRgb24, 100, 100};
    MCodecHandle handle = nullptr;
    EXPECT_EQ(MCodec_EncodeCreate(manager, &info, kFormatPng, 0, &handle), kNoCodec);
    EXPECT_EQ(handle, nullptr);
    // Creation fails here but still gives out a handle, which has to be destroyed.
    EXPECT_EQ(MCodec_EncodeCreate(manager, &info, 16, 0, &handle), kNotReady) << "a format that nobody knows";
    EXPECT_NE(handle, nullptr);
    MCodec_Destroy(handle);
    info.stream = nullptr;
    EXPECT_EQ(MCodec_EncodeCreate(manager, &info, kFormatJpeg, 0, &handle), kBadArgument);
}
