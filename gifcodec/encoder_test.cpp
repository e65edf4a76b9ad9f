/*
 * Tests the GIF encoder and its LZW packer by reading the output back. The packer is checked alone
 * against the project's own unpacker; whole files go through the public encoder calls and come
 * back through the decoder and the bitmap loader. Where ZEL_ORACLES is defined, giflib reads the
 * same bytes, which catches mistakes that the project's reader and writer might share. The last
 * test checks that destroying the encoder reports an unfinished frame and a failed write.
 */
#include <gtest/gtest.h>

#include <cmath>

#include "gifcodec/gifcodec.h"
#include "gifcodec/lzw_decode.h"
#include "gifcodec/lzw_encode.h"
#include "imagelib/bitmap/bitmap.h"
#include "imagelib/bitmap/test_bitmap.h"
#include "imagelib/codec/encode.h"
#include "imagelib/components/properties.h"
#include "imagelib/palette/palette.h"
#include "platform/bytes.h"
#include "testing/folder.h"
#include "testing/full_disk.h"
#ifdef ZEL_ORACLES
#include <gif_lib.h>
#endif

namespace {

class GifEncode : public BitmapTest {
protected:
    // Without the codec registered the manager has nothing to make GIF encoders or decoders from.
    GifEncode() { EXPECT_EQ(MGifCodec_Register(manager), kOk); }

    MIEncHandle open(MStreamHandle stream, int32_t width, int32_t height) {
        MIEncHandle encoder = nullptr;
        EXPECT_EQ(MIEnc_Create(manager, stream, kFormatGif, width, height, kColorBgr24, &encoder), kOk);
        return encoder;
    }
};

// For plain values only: palettes and indices pass a count of colours or rows as the size, so the
// tests call MIEnc_SetProp for them directly.
template <class Value>
Result set(MIEncHandle encoder, uint32_t id, Value value) {
    return MIEnc_SetProp(encoder, id, &value, sizeof(value));
}

// Hands the picture over in bands, as editors do.
Result encodeBands(MIEncHandle encoder, const Picture& picture, int32_t bandLines) {
    for (int32_t top = 0; top < picture.height; top += bandLines) {
        const uint8_t* const planes[3] = {picture.row(top)};
        const int32_t pitches[3] = {int32_t(picture.pitch())};
        // The last band is cut to what is left. The loop moves on by bandLines without looking at
        // the count that comes back, so it relies on each band being taken whole.
        int32_t lines = std::min(bandLines, picture.height - top);
        ZEL_TRY(MIEnc_Scanlines(encoder, planes, pitches, &lines));
    }
    return kOk;
}

#ifdef ZEL_ORACLES
// Reads a GIF from memory with giflib. The reader keeps a pointer to this object for its callback,
// so the object must stay where it is and can't be copied.
struct PublicGif {
    explicit PublicGif(std::string bytes) : m_bytes(std::move(bytes)) {
        int error = 0;
        file = DGifOpen(
            this,
            [](GifFileType* reader, GifByteType* to, int count) {
                auto& self = *static_cast<PublicGif*>(reader->UserData);
                // Copies what is left when fewer than count bytes remain, and 0 at the end, which
                // giflib sees as a short read.
                const size_t taken = self.m_bytes.copy(reinterpret_cast<char*>(to), size_t(count), self.m_position);
                self.m_position += taken;
                return int(taken);
            },
            &error);
        // Opening may fail and leave file null, so tests must look at isGood before they touch
        // file.
        isGood = file && DGifSlurp(file) == GIF_OK;
    }
    ~PublicGif() {
        int error = 0;
        if (file) DGifCloseFile(file, &error);
    }
    PublicGif(const PublicGif&) = delete;
    PublicGif& operator=(const PublicGif&) = delete;

    GifFileType* file = nullptr;
    bool isGood = false;

private:
    std::string m_bytes;
    size_t m_position = 0;
};
#endif

}  // namespace

// Packs and unpacks pictures of several shapes and compares every pixel, then checks that the data
// end where they should.
TEST(GifLzwEncode, UnpacksToTheSame) {
    struct Case {
        const char* why;
        int width, height;
        uint32_t (*at)(int x, int y);
    };
    std::vector<Case> cases = {
        {"noise fills the table many times", 300, 200, [](int x, int y) { return hashAt(x, y, 1); }},
        {"one flat colour", 400, 300, [](int, int) { return 3u; }},
        {"long repeats", 640, 480, [](int x, int y) { return uint32_t(x / 3 + y) % 5; }},
    };
    // First come tiny pictures of 7 to 28 pixels. The lengths after them surround the points where
    // codes get wider: new codes start at 258, behind the clear and end codes, and noise adds
    // about one for each pixel, so a table of 512 fills near 254 pixels. The lengths 250 to 259
    // lie on both sides of that, and likewise for 1024, 2048 and 4096.
    for (int length = 1; length < 5; ++length) cases.push_back({"narrow", length, 7, cases[0].at});
    // Files end just where the codes grow, and where the table is full.
    for (int grown = 512; grown <= 4096; grown *= 2)
        for (int length = grown - 262; length < grown - 252; ++length) cases.push_back({"end", length, 1, cases[0].at});
    for (const Case& c : cases) {
        std::vector<uint8_t> pixels;
        for (int i = 0; i < c.width * c.height; ++i) pixels.push_back(uint8_t(c.at(i % c.width, i / c.width)));
        const TestStream stream;
        ASSERT_EQ(gif::writeLzw(stream.handle, pixels.data(), c.width, c.width, c.height), kOk);
        const uint32_t size = MStreamTell(stream.handle);
        MStreamSeek(stream.handle, kFromStart, 0);
        const auto decoder = std::make_unique<gif::LzwDecoder>();
        std::vector<uint8_t> back(pixels.size());
        EXPECT_EQ(decoder->start(stream.handle), kOk);
        EXPECT_EQ(decoder->take(back.data(), back.size()), kOk);
        EXPECT_EQ(back, pixels) << c.why << ' ' << c.width;
        uint8_t more;
        EXPECT_EQ(decoder->take(&more, 1), kReadFailed) << "an end code stands behind " << c.why << ' ' << c.width;
        // At least one byte must be left, so the unpacker hasn't run beyond what was written.
        EXPECT_LE(MStreamTell(stream.handle) + 1, size);

#ifdef ZEL_ORACLES
        // A minimal file around the packed data. The length is given since the text contains
        // zeros. The 768 bytes of colours can be anything, as only indices are compared, and the
        // descriptor repeats the size from bytes 6 to 9.
        std::string file("GIF89a\0\0\0\0\xF7\0\0", 13);
        storeLittle16(&file[6], uint16_t(c.width));
        storeLittle16(&file[8], uint16_t(c.height));
        file += std::string(768, 'x') + std::string("\x2C\0\0\0\0", 5) + file.substr(6, 4) + '\0';
        const PublicGif read(file + stream.content() + ';');
        ASSERT_TRUE(read.isGood) << c.why << ' ' << c.width;
        EXPECT_TRUE(std::equal(pixels.begin(), pixels.end(), read.file->SavedImages[0].RasterBits)) << c.why;
#endif
    }
}

TEST_F(GifEncode, PicturesComeBack) {
    // An odd width makes rows of 303 bytes, so any padding that is mixed up skews the picture.
    const Picture photo = photoPicture(101, 75);
    for (const int32_t algorithm : {kQuantMedianCut, kQuantNeural, kQuantWu}) {
        const TestStream stream;
        const MIEncHandle encoder = open(stream.handle, photo.width, photo.height);
        EXPECT_EQ(set(encoder, kPropPaletteAlgorithm, algorithm), kOk);
        // One past the last algorithm. The refusal must leave the one just set in force.
        EXPECT_EQ(set(encoder, kPropPaletteAlgorithm, 3), kBadArgument);
        ASSERT_EQ(encodeBands(encoder, photo, 16), kOk);
        ASSERT_EQ(MIEnc_Destroy(encoder), kOk);

        TestBitmap bitmap(kColorBgr24);
        ASSERT_EQ(MdBitmapLoad(manager, stream.handle, kFormatGif, &bitmap), kOk);
        ASSERT_EQ(bitmap.width, photo.width);
        ASSERT_EQ(bitmap.height, photo.height);
        double squares = 0;
        for (int y = 0; y < photo.height; ++y)
            for (int x = 0; x < 3 * photo.width; ++x) squares += std::pow(photo.row(y)[x] - bitmap.at(0, y)[x], 2);
        // 32 dB is a mean squared error of about 41, or some 6.4 levels a sample, which leaves
        // room for the loss to 256 colours.
        EXPECT_GT(10 * std::log10(255 * 255 * double(photo.samples.size()) / squares), 32) << algorithm;
    }
}

// Writes two frames, the first as indices with a full record, the second as plain lines with
// nothing said about it, and checks that each comes back with its own settings. The loop counts
// cover endless, unset and a plain number.
TEST_F(GifEncode, FramesKeepWhatWasSaidAboutThem) {
    for (const int32_t loops : {-1, 0, 5}) {
        const TestStream stream;
        const MIEncHandle encoder = open(stream.handle, 20, 10);
        EXPECT_EQ(set(encoder, kPropLoopCount, loops), kOk);
        uint8_t palette[1024] = {1, 2, 3, 0, 40, 50, 60, 0};
        EXPECT_EQ(MIEnc_SetProp(encoder, kPropEncoderPalette, palette, 256), kOk);
        // Rows of 8 bytes for 5 pixels.
        uint8_t indices[8 * 4];
        // The padding gets 99, an index not used in the picture, so a wrong pitch would show.
        std::fill_n(indices, sizeof(indices), 99);
        for (int y = 0; y < 4; ++y)
            for (int x = 0; x < 5; ++x) indices[8 * y + x] = uint8_t((x + y) & 1);
        GIFFrameInfo record = {};
        record.left = 7;
        record.top = 3;
        record.width = 5;
        record.height = 4;
        record.disposal = 2;
        record.hasTransparency = 1;
        record.transparentIndex = 1;
        EXPECT_EQ(set(encoder, kPropEncodeGifFrame, record), kOk);
        // Too long for 16 bits: it must come back as 65535, not wrapped round to 4464.
        EXPECT_EQ(set(encoder, kPropFrameDelay, 70000), kOk);
        EXPECT_EQ(MIEnc_SetProp(encoder, kPropIndexPixels, indices, 4), kOk);
        EXPECT_EQ(encodeBands(encoder, Picture(20, 10), 10), kOk);
        ASSERT_EQ(MIEnc_Destroy(encoder), kOk);
        const std::string file = stream.content();
        EXPECT_EQ(file.substr(32, 3), "\x21\xF9\x04") << "the first frame begins at byte 32";
        EXPECT_EQ(file.back(), ';');

        MIDecHandle decoder = nullptr;
        MStreamSeek(stream.handle, kFromStart, 0);
        ASSERT_EQ(MIDec_Create(manager, stream.handle, kFormatGif, &decoder), kOk);
        // Starts at a value that is none of the loop counts, so a query that leaves it alone can't
        // pass.
        int32_t readLoops = 9;
        uint32_t count = 0, index = 1;
        GIFFrameInfo first = {}, second = {};
        EXPECT_EQ(MIDec_GetProp(decoder, kPropLoopCount, &readLoops, 4), kOk);
        EXPECT_EQ(readLoops, loops);
        EXPECT_EQ(MIDec_GetProp(decoder, kPropFrameCount, &count, 4), kOk);
        EXPECT_EQ(count, 2u);
        EXPECT_EQ(MIDec_GetProp(decoder, kPropGifFrame, &first, sizeof(first)), kOk);
        EXPECT_EQ(first.left, 7);
        EXPECT_EQ(first.top, 3);
        EXPECT_EQ(first.width, 5);
        EXPECT_EQ(first.height, 4);
        EXPECT_EQ(first.delay, 65535);
        EXPECT_EQ(first.disposal, 2u);
        EXPECT_EQ(first.hasTransparency, 1u);
        EXPECT_EQ(first.transparentIndex, 1);
        EXPECT_EQ(MIDec_SetProp(decoder, kPropFrameIndex, &index, 4), kOk);
        EXPECT_EQ(MIDec_GetProp(decoder, kPropGifFrame, &second, sizeof(second)), kOk);
        EXPECT_EQ(second.width, 20) << "the whole screen";
        // The 65535 belonged to the first frame and must have been used up with it.
        EXPECT_EQ(second.delay, 0);
        MIDec_Destroy(decoder);

        TestBitmap bitmap(kColorBgr24);
        ASSERT_EQ(MdBitmapLoad(manager, stream.handle, kFormatGif, &bitmap), kOk);
        // Index 0 shows its blue, 1. Index 1 is transparent, so 255 shows in place of its own
        // blue, 40.
        for (int y = 0; y < 4; ++y)
            for (int x = 0; x < 5; ++x) EXPECT_EQ(bitmap.at(7 + x, 3 + y)[0], (x + y) & 1 ? 255 : 1);

#ifdef ZEL_ORACLES
        const PublicGif read(file);
        ASSERT_TRUE(read.isGood);
        EXPECT_EQ(read.file->ImageCount, 2);
#endif
    }
}

TEST_F(GifEncode, FailuresAreTold) {
    const Picture photo = photoPicture(101, 75);
    const TestStream stream;
    MIEncHandle encoder = open(stream.handle, photo.width, photo.height);
    Picture half = photo;
    // Only 40 of the 75 rows are handed over, so the encoder still waits for 35 when it is
    // destroyed.
    half.height = 40;
    EXPECT_EQ(encodeBands(encoder, half, 40), kOk);
    EXPECT_EQ(MIEnc_Destroy(encoder), kFailed) << "an unfinished frame";

    const TestFolder folder;
    const MStreamHandle file = MStreamFileCreateS((folder / "full.gif").c_str());
    ASSERT_TRUE(file);
    {
        const FullDisk full(1000);
        encoder = open(file, photo.width, photo.height);
        // The result isn't looked at, because the limit may be hit by a write or only by the flush
        // at the end; either way destroying the encoder has to tell.
        encodeBands(encoder, photo, 75);
        EXPECT_EQ(MIEnc_Destroy(encoder), kWriteFailed);
    }
    MStreamClose(file);
}
