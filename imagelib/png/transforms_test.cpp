/*
 * Decodes the first row of small generated pictures, converts the decoder's row and compares the
 * samples with libpng's pixels or with what the decoder itself delivers in a matching output
 * order. FirstRow owns the file, the stream and the decoder. Conversions change decoder->row,
 * while delivered keeps the row as it was handed out, so one object can hold both sides of a
 * comparison. Chained conversions each start from the layout that the last one left.
 */
#include "imagelib/png/transforms.h"

#include <gtest/gtest.h>

#include "imagelib/png/decoder.h"
#include "imagelib/png/test_pictures.h"

namespace {

// A decoder that has read its first row.
class FirstRow {
public:
    explicit FirstRow(const Bytes& file, png::Order order = png::kNative)
        : m_file(file), m_stream(MStreamOpenFromMemoryBlock(m_file.data(), static_cast<uint32_t>(m_file.size()))) {
        const ZMCPngCreateInfo info = {m_stream, std::malloc, std::free};
        EXPECT_EQ(ZMC_PNG_DecoderCreate(&decoder, &info), 0u);
        // Set before the line is read, since it decides how delivered is laid out.
        uint32_t number = order;
        ZMC_PNG_DecoderSetProp(decoder, png::kOutputOrder, &number, sizeof number);
        delivered.resize(decoder->header.width * 8);
        uint8_t* row = delivered.data();
        const int32_t line = 0;
        EXPECT_EQ(ZMC_PNG_DecoderScanline(decoder, &row, 0, &line), 0u);
    }
    // The decoder goes first, as it was made on the stream, and the stream goes before the bytes
    // that it reads from.
    ~FirstRow() {
        ZMC_PNG_DecoderDestroy(&decoder);
        MStreamClose(m_stream);
    }
    FirstRow(const FirstRow&) = delete;

    Bytes samples() const { return Bytes(decoder->row.samples, decoder->row.samples + decoder->row.bytes); }

    ZMCPngHandle decoder = nullptr;
    Bytes delivered;

private:
    Bytes m_file;
    MStreamHandle m_stream;
};

// Odd, so that packed rows end inside a byte: 21 pixels of 1, 2 and 4 bits take 21, 42 and 84
// bits.
constexpr uint32_t kWidth = 21;

Bytes picture(PngKind kind, bool transparency = false) {
    return writePng({.kind = kind, .width = kWidth, .height = 1, .transparency = transparency, .background = true});
}

using Transform = uint32_t (*)(ZMCPngHandle);

// Chains that end in 8-bit blue, green, red, alpha must meet what libpng reads.
TEST(PngTransforms, MeetLibpngsPixels) {
    struct Case {
        PngKind kind;
        bool transparency;
        std::vector<Transform> chain;
    };
    // Every chain has to end with four samples, so grey and RGB carry a transparent colour from
    // which Zm_Png_Expand makes the alpha. Grey needs no Zm_Png_Bgr, as its three colour samples
    // are equal.
    const Case cases[] = {
        {{3, 1}, true, {Zm_Png_Expand_Plte, Zm_Png_Bgr}}, {{3, 2}, false, {Zm_Png_Expand_Plte, Zm_Png_Bgr}},
        {{3, 8}, true, {Zm_Png_Expand_Plte, Zm_Png_Bgr}}, {{0, 1}, true, {Zm_Png_Expand, Zm_Png_Gray_Rgb}},
        {{0, 2}, true, {Zm_Png_Expand, Zm_Png_Gray_Rgb}}, {{0, 4}, true, {Zm_Png_Expand, Zm_Png_Gray_Rgb}},
        {{0, 8}, true, {Zm_Png_Expand, Zm_Png_Gray_Rgb}}, {{2, 8}, true, {Zm_Png_Expand, Zm_Png_Bgr}},
        {{4, 8}, false, {Zm_Png_Gray_Rgb, Zm_Png_Bgr}},   {{4, 16}, false, {Zm_Png_Gray_Rgb, Zm_Png_16_To_8}},
        {{6, 16}, false, {Zm_Png_16_To_8, Zm_Png_Bgr}},
    };
    for (const Case& c : cases) {
        const Bytes file = picture(c.kind, c.transparency);
        FirstRow row(file);
        for (const Transform transform : c.chain) ASSERT_EQ(transform(row.decoder), 0u);
        EXPECT_EQ(row.samples(), readWithLibpng(file)) << c.kind.colorType << " " << c.kind.bitDepth;
        EXPECT_EQ(row.decoder->row.pixelBits, 32);
    }
}

TEST(PngTransforms, ShowTheBackground) {
    for (const PngKind kind : {PngKind{0, 4}, PngKind{0, 8}, PngKind{2, 8}, PngKind{4, 8}, PngKind{6, 8}}) {
        FirstRow row(picture(kind, kind.colorType < 4), png::kRgb);
        // Steps that do not apply to a kind still answer 0, so one chain serves all: 4-bit grey
        // needs all three, RGB only the first.
        for (const Transform transform : {Zm_Png_Bkgd, Zm_Png_Expand, Zm_Png_Gray_Rgb})
            ASSERT_EQ(transform(row.decoder), 0u);
        // After the background there is no transparent colour left to look for.
        const size_t channels = row.decoder->row.channels;
        const Bytes samples = row.samples();
        for (size_t i = 0; i < kWidth; ++i)
            for (size_t c = 0; c < 3; ++c)
                ASSERT_NEAR(samples[i * channels + c], row.delivered[i * 3 + c], 1) << kind.colorType << " at " << i;
    }
}

TEST(PngTransforms, ChangeWholePixels) {
    FirstRow grey(picture({2, 8}));
    // Kept before the conversion changes the row. The filler check further down uses it too, as
    // its picture is made from the same arguments.
    const Bytes rgb = grey.samples();
    ASSERT_EQ(Zm_Png_Rgb_Gray(grey.decoder), 0u);
    // A pixel of 100, 200, 50 comes to 29.9 + 117.4 + 5.7 = 153, and one step of rounding either
    // way is accepted.
    for (size_t i = 0; i < kWidth; ++i)
        EXPECT_NEAR(grey.samples()[i], 0.299 * rgb[i * 3] + 0.587 * rgb[i * 3 + 1] + 0.114 * rgb[i * 3 + 2], 1);

    for (const auto& [order, transform] :
         {std::pair{png::kRgb565, &Zm_Png_Rgb565}, std::pair{png::kBgr565, &Zm_Png_Bgr565}}) {
        FirstRow packed(picture({2, 8}), order);
        ASSERT_EQ(transform(packed.decoder), 0u);
        const Bytes words(packed.delivered.begin(), packed.delivered.begin() + kWidth * 2);
        EXPECT_EQ(packed.samples(), words);
        // Pretends that the file names a transparent colour, so that the background and the
        // expansion have a reason to act and must still leave the packed words alone.
        packed.decoder->transparentEntries = 1;
        for (const Transform other : {Zm_Png_Bkgd, Zm_Png_Expand, Zm_Png_Filler, Zm_Png_Bgr})
            EXPECT_EQ(other(packed.decoder), 0u);
        EXPECT_EQ(packed.samples(), words) << "no longer samples that another conversion knows";
    }

    FirstRow filled(picture({2, 8}));
    filled.decoder->filler = 0x77;
    ASSERT_EQ(Zm_Png_Filler(filled.decoder), 0u);
    // The filler stands before the colours: pixel 2 has it at byte 8 and its blue at byte 11,
    // which was byte 8 of the RGB row.
    for (size_t i = 0; i < kWidth; ++i) {
        EXPECT_EQ(filled.samples()[i * 4], 0x77);
        EXPECT_EQ(filled.samples()[i * 4 + 3], rgb[i * 3 + 2]);
    }
}

TEST(PngTransforms, FillRowsOfTheCaller) {
    for (const PngKind kind : kPngKinds) {
        const Bytes file = picture(kind, kind.colorType < 4);
        FirstRow native(file);
        const FirstRow expected(file, png::kBgr);
        uint32_t order = png::kBgr;
        // Changed only after the row was read, so delivered keeps native samples while Zmc_FillRow
        // works towards the new order.
        ZMC_PNG_DecoderSetProp(native.decoder, png::kOutputOrder, &order, sizeof order);
        Bytes row = native.delivered;
        ASSERT_EQ(Zmc_FillRow(native.decoder, row.data()), 0u);
        const auto end = kWidth * 3;
        EXPECT_TRUE(std::equal(row.begin(), row.begin() + end, expected.delivered.begin())) << kind.colorType;

        if (kind.colorType != 3 || kind.bitDepth == 2) continue;
        row = native.delivered;
        row.resize(end);
        ASSERT_EQ(Zmc_FillBuf(native.decoder, row.data()), 0u);
        const Bytes pixels = readWithLibpng(file);
        for (size_t i = 0; i < kWidth; ++i) EXPECT_EQ(std::memcmp(&row[i * 3], &pixels[i * 4], 3), 0) << i;
    }
}

// The next rows build on the samples of this one.
TEST(PngTransforms, LeaveTheDecoderAlone) {
    // Paeth predicts from the row above as well as from the left, so damage to the decoder's
    // samples would spread into the rows that follow.
    const Bytes file = writePng({.kind = {2, 16}, .width = kWidth, .height = 12, .filters = PNG_FILTER_PAETH});
    const Bytes expected = readWithLibpng(file);
    FirstRow row(file, png::kBgra);
    for (int32_t y = 1; y < 12; ++y) {
        // Row y - 1 is converted just before row y is decoded from it.
        ASSERT_EQ(Zm_Png_Filler(row.decoder), 0u);
        ASSERT_EQ(Zm_Png_Bgr(row.decoder), 0u);
        uint8_t* to = row.delivered.data();
        ASSERT_EQ(ZMC_PNG_DecoderScanline(row.decoder, &to, 0, &y), 0u);
        EXPECT_EQ(std::memcmp(to, &expected[kWidth * 4 * static_cast<size_t>(y)], kWidth * 4), 0) << y;
    }
}

}  // namespace
