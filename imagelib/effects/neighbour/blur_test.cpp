#include "imagelib/effects/neighbour/test_boxes.h"

using namespace effects;

TEST(Blur, IsTheMeanOfTheSquare) {
    for (const uint32_t color :
         {kColorRgb24, kColorBgra32, kColorGray8, kColorYuvPlanar22, kColorYuvPlanar21, kColorNv21})
        for (const Size size : kBoxSizes)
            for (const int32_t reach : kBoxReaches) {
                SCOPED_TRACE(testing::Message() << std::hex << color << std::dec << ", radius " << reach);
                const PaddedBitmap source(color, size.width, size.height);
                const PaddedBitmap result = changedBy(sample(kEffectBlur, MIPBlurParam{reach}), source);
                const int planes = source.layout.planes == 1 ? 1 : 3;
                for (int p = 0; p < planes; ++p)
                    for (int k = 0; k < (color == kColorRgb24 || color == kColorBgra32 ? 3 : 1); ++k)
                        for (int32_t y = 0; y < size.height; ++y)
                            for (int32_t x = 0; x < size.width; ++x) {
                                if (!isCounted(x, y, reach)) continue;
                                // Chroma is that of the last pixel that shares it.
                                const Cell cell =
                                    p ? Cell{source.layout.horizontal, source.layout.vertical, 1} : Cell{1, 1, 1};
                                if (x != cell.lastX(x / cell.across, size.width) ||
                                    y != cell.lastY(y / cell.down, size.height))
                                    continue;
                                ASSERT_EQ(planesAt(result, x, y).plane[p][k],
                                          meanAround(source, x, y, reach,
                                                     [&](int32_t column, int32_t row) {
                                                         return planesAt(source, column, row).plane[p][k];
                                                     }))
                                    << "plane " << p << ", " << x << ", " << y;
                            }
            }
}

TEST(Blur, KeepsBrightness) {
    const auto blurred = [](int32_t radius) {
        PaddedBitmap flat(kColorRgb24, 9, 7);
        flat.fill(0, 200);
        return planesAt(changedBy(sample(kEffectBlur, MIPBlurParam{radius}), flat), 4, 3).plane[0][1];
    };
    for (int32_t radius = -1; radius <= 25; ++radius) EXPECT_NEAR(blurred(radius), 200, 4) << radius;
    for (const int32_t radius : {26, 92, 205, 1024, 1447, 1448, 2052, 32767, INT32_MAX})
        EXPECT_EQ(blurred(radius), 200) << radius;
}

TEST(Blur, SmallSquaresLoseALittle) {
    PaddedBitmap white(kColorRgb24, 5, 5);
    white.fill(0, 255);
    EXPECT_EQ(planesAt(changedBy(sample(kEffectBlur, MIPBlurParam{1}), white), 2, 2).plane[0][0], 254);
}

TEST(Blur, LargestSquaresAreRight) {
    PaddedBitmap source(kColorGray8, 3, 2);
    source.fill(0, 0);
    *planesAt(source, 0, 0).plane[0] = 255;
    // 255 for about a quarter of the square: all that lies above and to the left.
    const PaddedBitmap result = changedBy(sample(kEffectBlur, MIPBlurParam{32767}), source);
    EXPECT_EQ(*planesAt(result, 0, 0).plane[0], 64);
    EXPECT_EQ(*planesAt(result, 2, 1).plane[0], 64);
}

TEST(Focus, BlursSidewaysByTheDistance) {
    constexpr Size kSize = {60, 3};
    const PaddedBitmap source(kColorRgb24, kSize.width, kSize.height);
    const PaddedBitmap result = changedBy(sample(kEffectFocus, MIPFocusParam{20, 10, 1}), source);
    for (int32_t x = 0; x < kSize.width; ++x) {
        // 20 less a part that is cut to whole pixels.
        const int32_t distance = std::abs(x - 10), reach = distance > 19   ? 4
                                                           : distance > 16 ? 3
                                                           : distance > 14 ? 2
                                                                           : 0;
        const int32_t factor = reach == 4 ? 7281 : reach == 3 ? 9362 : reach == 2 ? 13107 : 65536;
        int32_t sum = 0;
        for (int32_t i = -reach; i <= reach; ++i) sum += planesAt(source, std::clamp(x + i, 0, 59), 1).plane[0][2];
        EXPECT_EQ(planesAt(result, x, 1).plane[0][2], (sum * factor) >> 16) << x;
    }
}
