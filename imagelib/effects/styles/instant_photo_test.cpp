#include "imagelib/effects/colour/test_pixel.h"

using namespace effects;

TEST(InstantPhoto, ChangesPixels) {
    const auto photo = [](int32_t look) { return sample(0x5B00, MIPInstantPhotoParam{look, {}}); };
    const Color black = {0, 0, 0};
    EXPECT_EQ(changedBy({photo(kInstantGreen)}, black), (Color{59, 63, 50}));
    EXPECT_EQ(changedBy({photo(kInstantGolden)}, black)[0], 7);
    EXPECT_EQ(changedBy({photo(kInstantLilac)}, black)[2], 0);
    EXPECT_EQ(changedBy({photo(kInstantLilac)}, {32, 32, 32})[2], 0);

    const SampleRecord far = sample(0x5B00, MIPInstantPhotoParam{kInstantGreen, {1, 0, -3000, 1, 1}});
    EXPECT_EQ(changedBy({far}, {255, 255, 255}), black);
    EXPECT_EQ(changedBy({far}, {255, 128, 128}, kColorNv21), (Color{0, 128, 128}));
}
