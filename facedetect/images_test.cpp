/*
 * Checks the integral images, granules, edge maps, skin colours, face patches and resizing on
 * small pictures. Expected values come from plain loops over the pixels or from numbers that can
 * be worked out by hand. Several buffers are filled with 7 or 99 beforehand, so that untouched
 * places can be told from written ones or no routine finds cleared memory. Images made in a region
 * are given back together when the region is destroyed.
 */
#include <gtest/gtest.h>

#include <vector>

#include "facedetect/granules.h"
#include "facedetect/kit/integrals.h"
#include "facedetect/kit/resizing.h"
#include "facedetect/scaling.h"
#include "facedetect/skin.h"
#include "testing/picture.h"

using namespace facedetect;

namespace {

// An integral image of the search with its rows of scratch, and nothing behind them.
template <class Element>
struct Sums {
    // Sums need one column more than the picture, rounded up to a multiple of four: a width of 300
    // gives 304. Elements start at 7, so a builder finds no cleared memory to lean on.
    Sums(int width, int height, int scratch)
        : pitch((width + 4) & ~3), elements(size_t(pitch) * (height + 1 + scratch), 7) {}
    Element rectangle(int x0, int y0, int x1, int y1) const {
        const auto at = [this](int x, int y) { return elements[size_t(y) * pitch + x]; };
        // Differences of 16-bit sums are taken as int and may be negative. The cast brings them
        // back: 464 - 65000 = -64536 becomes 1000, the right sum across a wrap.
        return static_cast<Element>(at(x0, y0) - at(x1, y0) - at(x0, y1) + at(x1, y1));
    }
    int pitch;
    std::vector<Element> elements;
};

using Builder = void(const uint8_t*, int32_t, uint16_t*, int32_t, uint32_t*, int32_t, int32_t, int32_t);

}  // namespace

TEST(IntegralImages, HoldPlainSumsModuloTheirSize) {
    constexpr struct {
        const char* name;
        Builder* build;
        int shift;  // of each pixel
        int scratch;
    } kBuilders[] = {
        {"of the search", izfIntegralImage_8u16u_32s_C1R_Sparse_32shift, 0, 2},
        {"FD", izfIntegralImage_8u16u_32s_C1R_FD, 1, 2},
        {"FT", izfIntegralImage_8u16u_32s_C1R_FT, 1, 0},
        {"SPARSE_FT", izfIntegralImage_8u16u_32s_C1R_SPARSE_FT, 0, 1},
    };
    for (const auto& builder : kBuilders)
        for (const int height : {1, 30, 301}) {
            Picture picture = noisePicture(300, height, 1, 1);
            for (uint8_t& pixel : picture.samples) pixel |= 0xC0;  // so that the sums wrap
            Sums<uint16_t> sum(picture.width, height, 2);
            Sums<uint32_t> squares(picture.width, height, builder.scratch);
            // The builders take steps in bytes while pitch counts elements, hence the factors 2
            // and 4.
            builder.build(picture.row(0), picture.width, sum.elements.data(), 2 * sum.pitch, squares.elements.data(),
                          4 * squares.pitch, picture.width, height);
            // At most 17 x 15 pixels lie in this corner, so their sum stays within 255 * 255 =
            // 65025 and fits 16 bits, although at heights 30 and 301 the sums around it have
            // wrapped.
            const int x = 283, y = std::max(height - 15, 0);
            uint32_t plain = 0, plainSquares = 0;
            for (int row = y; row < height; ++row)
                for (int column = x; column < 300; ++column) {
                    const uint32_t pixel = *picture.at(column, row) >> builder.shift;
                    plain += pixel;
                    plainSquares += pixel * pixel;
                }
            EXPECT_EQ(sum.rectangle(x, y, 300, height), static_cast<uint16_t>(plain)) << builder.name;
            EXPECT_EQ(squares.rectangle(x, y, 300, height), plainSquares) << builder.name;
        }
}

TEST(IntegralImages, GranulesAreMeansOfWholeSquaresAlone) {
    const Picture picture = noisePicture(40, 24, 2, 1);
    ZFMemManager* region = gvrt_zfCreateMemManager(1 << 20, nullptr);
    // 24 rows of pixels need 25 rows of sums; the other two are scratch.
    ZFImage* sum = gvrt_zfCreateImage(48, 24 + 3, kDepth16, 1, region);
    izfIntegralImage_8u16u_32s_C1R_Sparse_32shift(picture.row(0), 40, sum->row<uint16_t>(0), sum->pitch, nullptr, 0, 40,
                                                  24);
    for (int level = 0; level < 4; ++level) {
        const int size = 1 << level;
        ZFImage* means = gvrt_zfCreateImage(40, 24, kDepth8, 1, region);
        // Rows of 40 bytes have no padding, so one fill reaches every pixel. 99 marks the places
        // that must stay unwritten.
        std::fill_n(means->data, 40 * 24, 99);
        gvrt_ComputeimgpyramidbasedonIntegral(means, sum, 40, 24, level, 0, 0);
        for (int y = 0; y < 24; ++y)
            for (int x = 0; x < 40; ++x) {
                int total = 0;
                const bool isWhole = x + size <= 40 && y + size <= 24;
                // Walks the square row by row: with size 4, i = 6 is column 2 of row 1. A square
                // that would leave the picture is skipped, as at x = 33 with size 8.
                for (int i = 0; isWhole && i < size * size; ++i) total += *picture.at(x + i % size, y + i / size);
                ASSERT_EQ(means->row(y)[x], isWhole ? total / (size * size) : 99) << level << " " << x << " " << y;
            }
    }
    gvrt_zfDestroyMemManager(&region);
}

TEST(IntegralImages, EdgeMapsShowBrightBands) {
    ZFMemManager* region = gvrt_zfCreateMemManager(1 << 16, nullptr);
    const auto make = [region](int width, int height, uint32_t depth) {
        return gvrt_zfCreateImage(width, height, depth, 1, region);
    };
    ZFImage* picture = make(24, 24, kDepth8);
    // Rows 3 to 5 are bright, a lying band that is 80 above its surroundings.
    for (int y = 0; y < 24; ++y) std::fill_n(picture->row(y), 24, y / 3 == 1 ? 90 : 10);
    ZFEdgeMap map = {make(25, 25, kDepth32Signed), make(10, 5, kDepth8), make(11, 6, kDepth32Signed)};
    gvrt_zfIntegral(picture, map.sum, nullptr);
    gvrt_GetHaarEdgeSumMap(&map, 0);
    EXPECT_EQ(map.edges->row(0)[4], 2 * 12 * 80 / 16);
    EXPECT_EQ(map.edges->row(1)[4], 0) << "the band is not in the middle";
    // The last corner holds the total of the map, here what the ten places of row 0 give at 120
    // each.
    EXPECT_EQ(map.edgeSum->row<int32_t>(5)[10], 10 * 120);
    gvrt_GetHaarEdgeSumMap(&map, 2);
    EXPECT_EQ(map.edgeSum->row<int32_t>(5)[10], 0) << "no band stands upright";
    gvrt_zfDestroyMemManager(&region);
}

TEST(SkinColours, GreyCountsAndBlueAndGreenDoNot) {
    // 128 in both chroma values means no colour at all.
    EXPECT_TRUE(isSkin(128, 128));
    EXPECT_TRUE(isSkin(110, 155));
    EXPECT_FALSE(isSkin(255, 0));
    EXPECT_FALSE(isSkin(0, 0));
}

TEST(FacePatches, RepeatTheEdgeOfThePicture) {
    Picture picture(60, 40, 1);
    for (int y = 0; y < 40; ++y)
        for (int x = 0; x < 60; ++x) *picture.at(x, y) = static_cast<uint8_t>(4 * x);
    std::vector<uint8_t> patch(50 * 50, 99);
    ZoomFDYUV420Y_bilinear_rect(patch.data(), 50, picture.row(0), 60, 60, 40, 50, 50, 1.f, 0, 0);
    EXPECT_EQ(patch[0], 0);
    // The given point lands on column 25 and row 25 of the patch, so the last column shows x = 49
    // - 25 = 24, and column 0 would be x = -25, where the edge at x = 0 is repeated.
    EXPECT_EQ(patch[49 * 50 + 49], 4 * 24);
    ZoomFDYUV420Y_bilinear_rect(patch.data(), 50, picture.row(0), 60, 60, 40, 50, 50, 2.f, 59, 39);
    EXPECT_EQ(patch[49 * 50 + 49], 4 * 59);
    // Column 25 is the middle, x = 59, whose 236 is the brightest value there is and lies within 3
    // of 238.
    EXPECT_NEAR(patch[25], 4 * 59.5, 3);
}

// An even picture must stay what it is, whichever way it is resized.
TEST(Resizing, KeepsPlainColoursAndMeans) {
    // Columns alternate between 100 and 200, so the two ways of halving can be told apart:
    // averaging gives 150, while picking the nearest pixel meets only even columns and gives 100.
    Picture source(64, 48, 1);
    for (int y = 0; y < 48; ++y)
        for (int x = 0; x < 64; ++x) *source.at(x, y) = x % 2 ? 200 : 100;
    std::vector<uint8_t> half(32 * 24);
    zfResize_area_rect(half.data(), 32, 32, 24, source.row(0), 64, 64, 48, 2.f, 32, 24);
    EXPECT_EQ(half, std::vector<uint8_t>(32 * 24, 150));
    NNResize_fixZoomLevel(half.data(), 32, 32, 24, source.row(0), 64, 64, 48, 2048);
    EXPECT_EQ(half, std::vector<uint8_t>(32 * 24, 100));

    ZFMemManager* region = gvrt_zfCreateMemManager(1 << 20, nullptr);
    ZFImage* from = gvrt_zfCreateImage(64, 48, kDepth8, 1, region);
    // Rows of 64 and of 32 bytes have no padding, so images and vectors can be copied and compared
    // in one run.
    std::copy(source.samples.begin(), source.samples.end(), from->data);
    ZFImage* to = gvrt_zfCreateImage(32, 24, kDepth8, 1, region);
    ZFImage* sum = gvrt_zfCreateImage(65, 49, kDepth32Signed, 1, region);
    gvrt_zfIntegral(from, sum, nullptr);
    std::vector<int32_t> work(2 * 33);
    zfResize_area(work.data(), from, to, sum, 64, 48, 32, 24);
    EXPECT_EQ(std::vector<uint8_t>(to->data, to->data + 32 * 24), std::vector<uint8_t>(32 * 24, 150));
    gvrt_zfDestroyMemManager(&region);

    const std::vector<uint8_t> red = [] {
        std::vector<uint8_t> pixels;
        for (int i = 0; i < 8 * 6; ++i) pixels.insert(pixels.end(), {20, 40, 220});
        return pixels;
    }();
    std::vector<uint8_t> y(12 * 10), u(6 * 5), v(6 * 5);
    // Chroma has half the size of the luma each way, 6 x 5 for 12 x 10.
    const ZFPlanes planes = {y.data(), u.data(), v.data(), 12, 6, 6};
    B8G8R8ToYUV420_Bistretch(red.data(), 24, 8, 6, &planes, 12, 10);
    // The pixels are blue, green, red, so luma is 0.114 * 20 + 0.587 * 40 + 0.299 * 220 = 91.54,
    // with the fraction dropped. An even colour must come through the stretch from 8 x 6
    // unchanged.
    EXPECT_EQ(y, std::vector<uint8_t>(12 * 10, 91));
    EXPECT_EQ(u, std::vector<uint8_t>(6 * 5, 87));
    EXPECT_EQ(v, std::vector<uint8_t>(6 * 5, 219));
}
