/*
 * Checks which bytes the bitmap decoder copies: from one plane, from planar and interleaved
 * chroma, and across bands of different pitch. The source bytes count upwards, so an expected
 * value follows from its position. The fixture creates manager and decoder, and each test calls
 * Init through the decoder's table before it sets a region and decodes into blocks of exactly the
 * needed size.
 */
#include <gtest/gtest.h>

#include <numeric>
#include <vector>

#include "imagelib/components/manager.h"
#include "imagelib/components/properties.h"
#include "imagelib/pixels/color_id.h"
#include "testing/guard.h"

namespace {

class BitmapDecoderTest : public testing::Test {
protected:
    BitmapDecoderTest() {
        ZMCM_Create(nullptr, &manager);
        EXPECT_EQ(MDecoder_MBitmapCreate(manager, &decoder), kOk);
    }
    ~BitmapDecoderTest() override {
        // The decoder was created with the manager and therefore goes before it.
        table().Destroy(decoder);
        ZMCM_Destroy(manager);
    }
    const MDecoderTable& table() const { return decoderTable(decoder); }
    template <class Value>
    Result set(uint32_t id, Value value) {
        return table().SetProp(decoder, id, &value, sizeof(value));
    }
    // Array parameters let a test name just the planes it has; the others become null with a pitch
    // of 0. The odd start value -7 and the count 1 show that the decoder leaves both arguments
    // alone, even when it delivers more lines.
    Result decode(uint8_t* const (&planes)[3], const int32_t (&pitches)[3]) {
        int32_t first = -7, count = 1;
        const Result result = table().DecScanlines(decoder, planes, pitches, &first, &count);
        EXPECT_EQ(first, -7);
        EXPECT_EQ(count, 1);
        return result;
    }

    ZMCMHandle manager = nullptr;
    MComponentHandle decoder = nullptr;
};

// Values wrap after 255: a start of 254 gives 254, 255, 0, 1.
std::vector<uint8_t> counted(size_t size, int first = 0) {
    std::vector<uint8_t> bytes(size);
    std::iota(bytes.begin(), bytes.end(), uint8_t(first));
    return bytes;
}

}  // namespace

TEST_F(BitmapDecoderTest, CopiesExactlyTheRegion) {
    std::vector<uint8_t> pixels = counted(12 * 5);
    // The pitch of 12 leaves two bytes behind each line of 10 pixels, which must not get into the
    // copy.
    MBITMAP bitmap = {kColorGray8, 10, 5, {12, 0, 0}, {pixels.data()}};
    ASSERT_EQ(table().Init(decoder, &bitmap), kOk);
    EXPECT_EQ(set(kPropRegion, __tag_rect{0, 0, 11, 5}), kBadArgument);
    EXPECT_EQ(set(kPropRegion, __tag_rect{2, 1, 9, 5}), kOk);
    EXPECT_EQ(set(kPropOutputSize, __tag_size{5, 3}), kUnsupported);

    GuardedBlock lines(7 * 4);
    EXPECT_EQ(decode({lines.data()}, {7}), kOk);
    for (int y = 0; y < 4; ++y)
        for (int x = 0; x < 7; ++x) EXPECT_EQ(lines.data()[y * 7 + x], (y + 1) * 12 + x + 2);

    // The decoder reads the caller's header at each decoding, so this takes effect without another
    // Init.
    bitmap.plane[0] = nullptr;
    EXPECT_EQ(decode({lines.data()}, {7}), kBadArgument) << "its block isn't locked";
}

TEST_F(BitmapDecoderTest, RoundsChromaUp) {
    std::vector<uint8_t> y = counted(5 * 5), u = counted(3 * 3, 100), v = counted(3 * 3, 200);
    MBITMAP planar = {kColorYuvPlanar22, 5, 5, {5, 3, 3}, {y.data(), u.data(), v.data()}};
    ASSERT_EQ(table().Init(decoder, &planar), kOk);
    ASSERT_EQ(set(kPropRegion, __tag_rect{2, 2, 5, 5}), kOk);
    GuardedBlock luma(3 * 3), chromaU(2 * 2), chromaV(2 * 2);
    EXPECT_EQ(decode({luma.data(), chromaU.data(), chromaV.data()}, {3, 2, 2}), kOk);
    EXPECT_EQ(luma.data()[0], 12);
    EXPECT_EQ(std::vector(chromaU.data(), chromaU.data() + 4), (std::vector<uint8_t>{104, 105, 107, 108}));
    EXPECT_EQ(std::vector(chromaV.data(), chromaV.data() + 4), (std::vector<uint8_t>{204, 205, 207, 208}));

    std::vector<uint8_t> pairs = counted(6 * 3, 50);
    // Both chroma pointers lead into the same block, V first and U one byte later. Five pixels
    // need three pairs, hence the pitch of 6.
    MBITMAP semi = {kColorNv21, 5, 5, {5, 6, 6}, {y.data(), pairs.data() + 1, pairs.data()}};
    ASSERT_EQ(table().Init(decoder, &semi), kOk);
    GuardedBlock whole(5 * 5), both(6 * 3);
    EXPECT_EQ(decode({whole.data(), both.data() + 1, both.data()}, {5, 6, 6}), kOk);
    EXPECT_EQ(std::vector(both.data(), both.data() + both.size()), pairs);
}

TEST_F(BitmapDecoderTest, JoinsBands) {
    std::vector<uint8_t> pixels = counted(4 * 10);
    // The last band is lower, and each has a pitch of its own.
    std::vector<uint8_t> second(8 * 4), third = counted(4 * 2, 32);
    // Spreads lines of 4 bytes over a pitch of 8: i = 5 lands at index 9 with the value 21.
    for (int i = 0; i < 16; ++i) second[size_t(i / 4 * 8 + i % 4)] = uint8_t(16 + i);
    MBITMAP whole = {kColorGray8, 4, 10, {4, 0, 0}, {pixels.data()}};
    MBITMAP bands[] = {{kColorGray8, 4, 4, {4, 0, 0}, {pixels.data()}},
                       {kColorGray8, 4, 4, {8, 0, 0}, {second.data()}},
                       {kColorGray8, 4, 2, {4, 0, 0}, {third.data()}}};
    // Init with the joined picture sets the full height of 10, which the region below needs.
    ASSERT_EQ(table().Init(decoder, &whole), kOk);
    EXPECT_EQ(table().SetProp(decoder, kPropBands, bands, sizeof(bands) - 4), kBadArgument);
    EXPECT_EQ(table().SetProp(decoder, kPropBands, bands, sizeof(bands)), kOk);
    // Starts in the last line of the first band, so all three bands take part. The result begins
    // at byte 3 * 4 = 12 of the joined picture.
    ASSERT_EQ(set(kPropRegion, __tag_rect{0, 3, 4, 10}), kOk);
    GuardedBlock lines(4 * 7);
    EXPECT_EQ(decode({lines.data()}, {4}), kOk);
    EXPECT_EQ(std::vector(lines.data(), lines.data() + lines.size()), std::vector(pixels.begin() + 12, pixels.end()));
}
