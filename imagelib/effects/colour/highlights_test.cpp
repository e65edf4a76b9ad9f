/*
 * Holds two tone effects to known results, mostly one grey at a time. A Case pairs one parameter
 * record with input greys and the greys they should become, and check sends them through changedBy
 * one by one. Direct calls after the loops cover what lists of greys cannot: a colour, YUV, and
 * the curve that the second effect writes out.
 */
#include "imagelib/effects/colour/test_pixel.h"

using namespace effects;

namespace {

struct Case {
    const char* why;
    SampleRecord record;
    // Parallel lists: to[i] is what from[i] becomes. The loop in check is bounded by from alone,
    // so to must be at least as long.
    std::vector<uint8_t> from, to;
};

const std::vector<uint8_t> kGreys = {10, 40, 90, 120, 140, 170, 210, 245};

void check(const Case& c) {
    for (size_t i = 0; i < c.from.size(); ++i)
        EXPECT_EQ(changedBy({c.record}, {c.from[i], c.from[i], c.from[i]}), (Color{c.to[i], c.to[i], c.to[i]}))
            << c.why << ", " << int{c.from[i]};
}

}  // namespace

TEST(Highlights, MoveGreysAlongTheCurve) {
    const auto given = [](int32_t a, int32_t b, int32_t c, int32_t d) {
        return sample(kEffectHighlights, MIPHighlightsParam{a, b, c, d});
    };
    const std::vector<uint8_t> places = {0, 32, 64, 128, 192, 255};
    for (const Case& c : {Case{"neutral", given(0, 0, 0, 0), places, places},
                          Case{"brighter", given(0, 50, 0, 0), places, {0, 32, 67, 140, 210, 255}},
                          Case{"lighter shadows", given(0, 0, 0, 60), places, {0, 48, 80, 128, 192, 255}},
                          Case{"darker lights", given(-40, 0, 0, 0), places, {0, 32, 64, 128, 179, 255}},
                          // By a second program that has no line in common with ours.
                          Case{"all", given(-40, 50, -30, 60), kGreys, {11, 50, 94, 123, 146, 175, 211, 246}},
                          Case{"most", given(100, 100, 100, 100), kGreys, {41, 123, 175, 203, 224, 249, 255, 255}},
                          Case{"least", given(-100, -100, -100, -100), kGreys, {0, 0, 15, 46, 65, 79, 106, 197}}})
        check(c);
    // Brightness (200 + 10 + 46 + 200) / 4 = 114 goes up by as much as grey does; luma is looked up alone.
    const uint8_t gray = changedBy({given(0, 50, 0, 0)}, {114, 114, 114})[0];
    // The amount added is gray - 114, hence 200 - 114 = 86, 10 - 114 = -104 and 46 - 114 = -68.
    EXPECT_EQ(
        changedBy({given(0, 50, 0, 0)}, {200, 10, 46}),
        (Color{static_cast<uint8_t>(86 + gray), static_cast<uint8_t>(gray - 104), static_cast<uint8_t>(gray - 68)}));
    // Luma 192 becomes 210, as grey 192 does in the brighter case, and the chroma bytes 3 and 250
    // stay.
    EXPECT_EQ(changedBy({given(0, 50, 0, 0)}, {192, 3, 250}, kColorNv21), (Color{210, 3, 250}));
}

TEST(Highlights, FourRanges) {
    const auto given = [](int32_t a, int32_t b, int32_t c, int32_t d) {
        return sample(kEffectTonalRanges, MIPTonalRangesParam{a, b, c, d, {}, nullptr});
    };
    // Has both ends and both sides of the middle: below, the shadows case moves nothing from 127
    // up, and the highlights case nothing up to 128.
    const std::vector<uint8_t> all = {0, 1, 16, 32, 64, 100, 127, 128, 160, 192, 224, 254, 255};
    for (const Case& c :
         {Case{"neutral", given(0, 0, 0, 0), all, all},
          Case{"highlights", given(50, 0, 0, 0), {0, 64, 128, 160, 192, 224, 255}, {0, 64, 128, 166, 208, 243, 255}},
          Case{"shadows", given(0, 40, 0, 0), {0, 16, 32, 64, 100, 127, 128}, {0, 21, 40, 73, 103, 127, 128}},
          Case{"darks", given(0, 0, 0, -90), {0, 16, 32, 64, 128, 192, 255}, {0, 0, 1, 8, 83, 180, 255}},
          // By the second program.
          Case{"all lighter", given(50, 40, 30, 20), kGreys, {15, 57, 112, 143, 168, 209, 248, 255}},
          Case{"all darker", given(-50, -40, -30, -90), kGreys, {0, 0, 21, 56, 81, 115, 167, 233}},
          Case{"darker lights, lighter darks", given(0, 0, -50, 50), kGreys, {14, 53, 103, 124, 138, 159, 195, 238}},
          Case{"lighter lights, darker darks", given(0, 0, 50, -50), kGreys, {1, 13, 68, 117, 153, 202, 244, 255}}})
        check(c);
    // Neutral amounts must write the identity curve. The buffer starts as zeros, so an entry left
    // unwritten shows for every i above 0.
    uint8_t output[256] = {};
    changedBy({sample(kEffectTonalRanges, MIPTonalRangesParam{0, 0, 0, 0, {}, output})}, {});
    for (int i = 0; i < 256; ++i) EXPECT_EQ(output[i], i);
}
