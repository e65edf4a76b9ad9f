#include "imagelib/effects/colour/test_pixel.h"

using namespace effects;

TEST(InstantPhoto, ChangesPixels) {
    const auto photo = [](int32_t look) { return sample(kEffectInstantPhoto, MIPInstantPhotoParam{look, {}}); };
    const Color black = {0, 0, 0};
    EXPECT_EQ(changedBy({photo(kInstantGreen)}, black), (Color{59, 63, 50}));
    EXPECT_EQ(changedBy({photo(kInstantGolden)}, black)[0], 7);
    EXPECT_EQ(changedBy({photo(kInstantLilac)}, black)[2], 0);
    EXPECT_EQ(changedBy({photo(kInstantLilac)}, {32, 32, 32})[2], 0);

    const SampleRecord far = sample(kEffectInstantPhoto, MIPInstantPhotoParam{kInstantGreen, {1, 0, -3000, 1, 1}});
    EXPECT_EQ(changedBy({far}, {255, 255, 255}), black);
    EXPECT_EQ(changedBy({far}, {255, 128, 128}, kColorNv21), (Color{0, 128, 128}));
    EXPECT_EQ(answerTo(photo(4)), kBadArgument);
    EXPECT_EQ(answerTo(photo(-1)), kBadArgument);
}

// Of 5-6-5 bits, the low ones of red and green are the next field's high ones.
TEST(InstantPhoto, SeesTheNextFieldsBits) {
    for (const int32_t look : {kInstantGreen, kInstantGolden}) {
        const SampleRecord record = sample(kEffectInstantPhoto, MIPInstantPhotoParam{look, {}});
        MIPHandle handle = nullptr;
        ASSERT_EQ(create(record, kColorRgb565, {1, 1}, &handle), kOk);
        uint16_t word = 0x07FF;
        const MIPPlanes planes = {{reinterpret_cast<uint8_t*>(&word)}, {2}};
        EXPECT_EQ(MIPProcess(handle, &planes, &planes, nullptr), kOk);
        MIPDestroy(handle);
        const Color expected = changedBy({record}, {7, 255, 248});
        EXPECT_EQ(word, expected[0] >> 3 << 11 | expected[1] >> 2 << 5 | expected[2] >> 3);
    }
}
