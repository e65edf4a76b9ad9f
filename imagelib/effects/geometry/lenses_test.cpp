/*
 * Checks the lenses by single pixels, by the records they refuse and by drawing part of a picture.
 * The first test uses a source whose samples are their own coordinates, so a result pixel tells
 * where it was fetched from. The last one compares a partial run with a full run of the same
 * magnifier.
 */
#include "imagelib/effects/geometry/test_pictures.h"

using namespace effects;

TEST(Lenses, ShowThesePixels) {
    // Each pixel holds its own place.
    constexpr int32_t kSide = 101;
    const PaddedBitmap source(kColorRgb24, kSide, kSide);
    for (int32_t y = 0; y < kSide; ++y)
        for (int32_t x = 0; x < kSide; ++x) {
            // With 101 columns and rows, every coordinate fits into a byte.
            planesAt(source, x, y).plane[0][0] = static_cast<uint8_t>(x);
            planesAt(source, x, y).plane[0][1] = static_cast<uint8_t>(y);
        }
    // The strength of 200 is cut to 100 in the setup, which the expected power of 2.5 relies on.
    const SampleRecord inwards = sample(kEffectWarping, MIPWarpingParam{0, 100}),
                       outwards = sample(kEffectWarping, MIPWarpingParam{1, 200}),
                       fisheye = sample(kEffectFisheye, MIPFisheyeParam{100}),
                       magnifier = sample(kEffectMagnifier, MIPMagnifierParam{50, 50, 20});
    const struct {
        const char* why;
        // Refers to the samples above, which outlive the table.
        const SampleRecord& record;
        int32_t x, y, fromX, fromY;
    } cases[] = {
        {"half the radius, over its root of power 0.6", inwards, 75, 50, 88, 50},
        {"the same upwards", inwards, 50, 25, 50, 12},
        {"half the radius, to the power of 2.5", outwards, 75, 50, 59, 50},
        {"beyond the ellipse", outwards, 5, 5, 5, 5},
        {"576 / 1024 of 25", fisheye, 75, 50, 64, 50},
        {"the same, rounded down", fisheye, 25, 50, 35, 50},
        {"a corner", fisheye, 0, 0, 0, 0},
        {"twofold in the middle", magnifier, 52, 50, 51, 50},
        {"less outwards", magnifier, 60, 50, 56, 50},
        {"nearly nothing at the rim", magnifier, 50, 69, 50, 67},
        {"the rim", magnifier, 70, 50, 70, 50},
    };
    for (const auto& c : cases) {
        const PaddedBitmap result = changedBy(c.record, source);
        const uint8_t* const pixel = planesAt(result, c.x, c.y).plane[0];
        EXPECT_EQ(pixel[0], c.fromX) << c.why;
        EXPECT_EQ(pixel[1], c.fromY) << c.why;
    }
}

TEST(Lenses, RefuseMagnifiersOutsideThePicture) {
    // Columns end at 29 and rows at 19, so 30 and 20 are the first values outside. The last record
    // has a good centre but a negative radius.
    for (const MIPMagnifierParam& record :
         {MIPMagnifierParam{-1, 0, 5}, {0, -1, 5}, {30, 0, 5}, {0, 20, 5}, {3, 3, -1}})
        EXPECT_EQ(answerTo(sample(kEffectMagnifier, record), kColorRgb24, {30, 20}), kBadArgument);
}

// Parts of a picture are worked on in strips, which may begin between two lines that share their chroma.
TEST(Lenses, ChromaShowsNoSeams) {
    constexpr int32_t kWidth = 60, kHeight = 200, kRadius = 10;
    const SampleRecord record = sample(kEffectMagnifier, MIPMagnifierParam{30, 73, kRadius});
    const PaddedBitmap source(kColorNv21, kWidth, kHeight), part(kColorNv21, kWidth, kHeight);
    const PaddedBitmap whole = changedBy(record, source);
    MIPHandle handle = nullptr;
    ASSERT_EQ(create(record, kColorNv21, {kWidth, kHeight}, &handle), kOk);
    // Starting at row 1 splits the pair of rows 0 and 1, which share their chroma.
    __tag_rect rect = {0, 1, kWidth, kHeight};
    const MIPPlanes to = planesAt(part, 0, 1), from = planesAt(source, 0, 1);
    EXPECT_EQ(MIPProcess(handle, &to, &from, &rect), kOk);
    MIPDestroy(handle);
    // The window asks for kRadius rows above, which the part lacks at its top, so its result
    // begins that much later.
    EXPECT_EQ(rect.top, 1 + kRadius);
    // Output starts at the first row handed over, so row y of the whole picture is found kRadius
    // rows higher in the part. The loop visits even rows, and the even radius keeps both sides at
    // the start of a chroma row.
    for (int32_t y = rect.top + 1; y < kHeight; y += 2)
        EXPECT_EQ(std::memcmp(planesAt(part, 0, y - kRadius).plane[2], planesAt(whole, 0, y).plane[2], kWidth), 0) << y;
}
