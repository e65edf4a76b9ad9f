/*
 * Checks palette building and remapping against expected decibel figures, a checksum and palettes
 * worked out by hand. Many tests go through one small class that owns a handle: a build fills its
 * palette and the table behind the handle, and the remaps then read both, so a build has to come
 * first. Pixels are three bytes in the order blue, green, red, while palette entries take four
 * bytes, of which the colour distances use three. Bare functions, stepwise Wu calls and the
 * network search are held against the ordinary way or against a plain search.
 */
#include "imagelib/palette/palette.h"

#include <gtest/gtest.h>

#include <cmath>
#include <string>
#include <vector>

#include "testing/guard.h"
#include "testing/picture.h"

namespace {

// Blue, green, red.
Picture turned(Picture picture) {
    // The picture came in by value, so the swap of the outer channels leaves the caller's copy as
    // it was.
    for (int y = 0; y < picture.height; ++y)
        for (int x = 0; x < picture.width; ++x) std::swap(picture.at(x, y)[0], picture.at(x, y)[2]);
    return picture;
}

// Owns one handle and the palette built with it. Copying is deleted because two owners would
// destroy the same handle twice.
class Quantiser {
public:
    explicit Quantiser(int32_t algorithm) : handle(ZMQuant_CreatePalette(algorithm)) {}
    ~Quantiser() { ZMQuant_DestroyPalette(handle); }
    Quantiser(const Quantiser&) = delete;
    Quantiser& operator=(const Quantiser&) = delete;

    // Has to run before either remap, since it fills both the palette and the handle's table of
    // indices into that palette.
    Result build(const Picture& picture, int32_t colors = 256) {
        return ZMQuant_GetPalette(handle, picture.samples.data(), int32_t(picture.pitch()), picture.width,
                                  picture.height, colors, palette);
    }
    // The indices are packed without gaps: the width is passed as their pitch.
    std::vector<uint8_t> remap(const Picture& picture) {
        std::vector<uint8_t> indices(size_t(picture.width) * picture.height);
        EXPECT_EQ(ZMQuant_Remapfloyd(handle, picture.samples.data(), int32_t(picture.pitch()), indices.data(),
                                     picture.width, picture.width, picture.height, palette),
                  kOk);
        return indices;
    }

    // Each pixel by its own cell.
    std::vector<uint8_t> remapPlainly(const Picture& picture) {
        // The bare functions take no pitch and step by padded rows, while this buffer has room for
        // packed ones. It therefore suits widths whose rows need no padding, such as 640.
        std::vector<uint8_t> indices(size_t(picture.width) * picture.height);
        // The table's layout depends on the algorithm, so the function that reads it has to match.
        const auto remap = handle->algorithm == kQuantWu ? wu_RemapSimple : RemapSimple;
        remap(picture.samples.data(), indices.data(), picture.width, picture.height, handle->workTable);
        return indices;
    }

    const ZMQuantHandle handle;
    // Room for 256 entries of four bytes, the default number of colours in build.
    uint8_t palette[1024] = {};
};

// Squared distance over three channels; the fourth byte of a palette entry is left out. From 1, 2,
// 3 to 4, 2, 1 it is 9 + 0 + 4 = 13.
int distance(const uint8_t* a, const uint8_t* b) {
    int sum = 0;
    for (int c = 0; c < 3; ++c) sum += (a[c] - b[c]) * (a[c] - b[c]);
    return sum;
}

// Peak signal-to-noise ratio, where squares is the sum over all samples and not yet their mean. A
// mean of 65.025 gives 10 * log10(65025 / 65.025) = 30, and higher is better.
double decibels(double squares, const Picture& picture) {
    return 10 * std::log10(255 * 255 * double(picture.samples.size()) / squares);
}

double withIndices(const Picture& picture, const uint8_t* palette, const std::vector<uint8_t>& indices) {
    double squares = 0;
    // Pixel i begins at sample 3 * i, which holds only if the picture's rows follow each other
    // without padding.
    for (size_t i = 0; i < indices.size(); ++i) squares += distance(&picture.samples[3 * i], palette + 4 * indices[i]);
    return decibels(squares, picture);
}

}  // namespace

// Dithering spreads errors to neighbours, so measured pixel by pixel it scores lower than the
// plain remap in five of the six cases. The neural photo is the exception.
TEST(Palette, FitsPictures) {
    const Picture photo = turned(photoPicture(640, 480)), smooth = turned(smoothPicture(640, 480));
    struct Case {
        const char* name;
        int32_t algorithm;
        const Picture& picture;
        double plain, dithered;  // decibels
    };
    for (const Case& c : {Case{"Wu, photo", kQuantWu, photo, 41.4, 36.0},
                          {"Wu, smooth", kQuantWu, smooth, 34.9, 32.2},
                          {"median cut, photo", kQuantMedianCut, photo, 34.8, 34.3},
                          {"median cut, smooth", kQuantMedianCut, smooth, 31.1, 29.6},
                          {"neural, photo", kQuantNeural, photo, 36.8, 37.9},
                          {"neural, smooth", kQuantNeural, smooth, 34.2, 32.6}}) {
        Quantiser quantiser(c.algorithm);
        ASSERT_EQ(quantiser.build(c.picture), kOk);
        // The band of 0.2 is closed on both sides, so a result that gets better fails as well and
        // the figures have to be updated on purpose.
        EXPECT_NEAR(withIndices(c.picture, quantiser.palette, quantiser.remapPlainly(c.picture)), c.plain, 0.2)
            << c.name;
        EXPECT_NEAR(withIndices(c.picture, quantiser.palette, quantiser.remap(c.picture)), c.dithered, 0.2) << c.name;
    }
}

// Folds palettes and indices of three algorithms into one number. A width of 321 makes rows whose
// length is no multiple of four.
TEST(Palette, IsTheSameOnEveryProcessor) {
    const Picture photo = turned(photoPicture(321, 203));
    // The sum wraps at 32 bits, which is well defined for unsigned numbers. Multiplying by 31
    // makes it depend on order, so the algorithms below must keep their sequence.
    uint32_t sum = 1;
    for (const int32_t algorithm : {kQuantMedianCut, kQuantNeural, kQuantWu}) {
        Quantiser quantiser(algorithm);
        ASSERT_EQ(quantiser.build(photo), kOk);
        // Takes in all 1024 bytes, the fourth of each entry and unused entries too.
        for (const uint8_t byte : quantiser.palette) sum = sum * 31 + byte;
        for (const uint8_t index : quantiser.remap(photo)) sum = sum * 31 + index;
    }
    EXPECT_EQ(sum, 2013984545u);
}

TEST(Palette, HasTheColoursOfSmallPictures) {
    using Colors = std::vector<std::vector<int>>;  // blue, green, red
    struct Case {
        const char* why;
        int32_t algorithm, colors, width;
        Colors pixels;
        // Where the comparison starts; only as many entries as are listed are looked at, and the
        // rest of the palette is free.
        int first;  // entry of the palette
        Colors entries;
    };
    const Colors ends = {{0, 0, 0}, {0, 0, 0}, {0, 0, 255}, {0, 0, 255}, {255, 255, 255}, {255, 255, 255}};
    // These are the last four entries: 12 to 15 of 16 colours and 59 to 62 of 63. White fills two
    // of them.
    const Colors exact = {{0, 0, 0}, {0, 0, 255}, {255, 255, 255}, {255, 255, 255}};
    for (const Case& c : {
             // In the Wu cases the colours begin at entry 1, and the zero entry listed after them
             // shows that no other colour was found. The values 4 and 7 differ in their two lowest
             // bits alone, so they merge, and their mean of 5.5 is stored as 5.
             Case{"one colour", kQuantWu, 256, 2, {{3, 3, 3}, {3, 3, 3}}, 0, {{0, 0, 0}, {3, 3, 3}, {0, 0, 0}}},
             {"two colours, seen in every second column",
              kQuantWu,
              256,
              4,
              {{9, 0, 7}, {1, 1, 1}, {109, 0, 7}, {1, 1, 1}},
              1,
              {{9, 0, 7}, {109, 0, 7}, {0, 0, 0}}},
             {"odd widths begin with the second column",
              kQuantWu,
              256,
              3,
              {{90, 9, 9}, {50, 60, 70}, {9, 9, 90}},
              1,
              {{50, 60, 70}, {0, 0, 0}}},
             {"the two lowest bits don't part colours",
              kQuantWu,
              256,
              4,
              {{4, 4, 4}, {}, {7, 7, 7}, {}},
              1,
              {{5, 5, 5}, {0, 0, 0}}},
             {"a picture one pixel wide", kQuantWu, 256, 1, {{9, 8, 7}}, 1, {{9, 8, 7}, {0, 0, 0}}},
             {"the ends of the scale are exact", kQuantMedianCut, 16, 6, ends, 12, exact},
             {"with a grid of 8 boxes", kQuantMedianCut, 63, 6, ends, 59, exact},
         }) {
        // The height follows from the number of pixels, which must be a multiple of the width.
        Picture picture(c.width, int(c.pixels.size()) / c.width);
        // A pixel written as {} copies nothing and keeps what the constructor put there.
        for (size_t i = 0; i < c.pixels.size(); ++i)
            std::copy(c.pixels[i].begin(), c.pixels[i].end(), &picture.samples[3 * i]);
        Quantiser quantiser(c.algorithm);
        EXPECT_EQ(quantiser.build(picture, c.colors), kOk) << c.why;
        for (size_t i = 0; i < c.entries.size(); ++i) {
            const uint8_t* entry = quantiser.palette + 4 * (size_t(c.first) + i);
            EXPECT_EQ(std::vector<int>(entry, entry + 3), c.entries[i]) << c.why << ", entry " << c.first + i;
        }
    }
    // Sixteen colours are accepted above, so this pins the lower limit from the other side.
    Quantiser quantiser(kQuantMedianCut);
    EXPECT_EQ(quantiser.build(Picture(4, 4), 15), kBadArgument) << "too few colours";
}

TEST(Palette, QuickTablesServeTheSortedPalette) {
    // The brightness sums are 30, 0 and 15, so sorting has to move the first entry to the end.
    uint8_t palette[] = {10, 10, 10, 0, 0, 0, 0, 0, 5, 5, 5, 0};
    const uint8_t sorted[] = {0, 0, 0, 0, 5, 5, 5, 0, 10, 10, 10, 0};
    std::vector<uint8_t> table(65536);
    // Reorders the palette in place, because the table's indices refer to the sorted order.
    GetQkTabFromPalette(palette, 3, table.data());
    EXPECT_TRUE(std::equal(std::begin(sorted), std::end(sorted), palette));
    // The cell is 1 * 2048 + 2 * 32 + 1 = 2113. Entry 2 is off by 2 in each channel and entry 1 by
    // 3, so entry 2 is nearer.
    EXPECT_EQ(table[2113], 2) << "the cell of 8, 8, 8";
}

// Any pitch gives the same indices, and nothing is read or written beside the pixels.
TEST(Palette, KeepsToThePixels) {
    for (const int32_t algorithm : {kQuantMedianCut, kQuantNeural, kQuantWu})
        for (int32_t width = 1; width <= 5; ++width) {
            SCOPED_TRACE("algorithm " + std::to_string(algorithm) + ", width " + std::to_string(width));
            const int32_t height = 6;
            const Picture picture = noisePicture(width, height, 3);
            // Kept to show that neither building nor remapping writes to the source.
            const Picture before = picture;
            Quantiser plain(algorithm);
            ASSERT_EQ(plain.build(picture), kOk);
            // The result for packed rows is the yardstick for the wider pitches below.
            const std::vector<uint8_t> expected = plain.remap(picture);
            EXPECT_EQ(picture, before);
            for (const int32_t wider : {0, 1, 4}) {
                const int32_t pitch = 3 * width + wider, indexPitch = width + wider;
                // The blocks end with the last pixel of the last row, without its padding. For
                // width 2 and one extra byte that is 7 * 5 + 6 = 41 bytes of source and 3 * 5 + 2
                // = 17 indices.
                GuardedBlock source(size_t(pitch * (height - 1) + 3 * width)),
                    indices(size_t(indexPitch * (height - 1) + width));
                for (int32_t y = 0; y < height; ++y) std::copy_n(picture.row(y), 3 * width, source.data() + y * pitch);
                Quantiser quantiser(algorithm);
                ASSERT_EQ(
                    ZMQuant_GetPalette(quantiser.handle, source.data(), pitch, width, height, 256, quantiser.palette),
                    kOk);
                ASSERT_EQ(ZMQuant_Remapfloyd(quantiser.handle, source.data(), pitch, indices.data(), indexPitch, width,
                                             height, quantiser.palette),
                          kOk);
                // Bytes between the index rows must still be zero. In the last row x stops at the
                // width, since the block ends there.
                for (int32_t y = 0; y < height; ++y)
                    for (int32_t x = 0; x < indexPitch && (y + 1 < height || x < width); ++x)
                        EXPECT_EQ(indices.data()[y * indexPitch + x], x < width ? expected[size_t(y * width + x)] : 0);
            }
        }
}

TEST(Palette, BareRemapGivesTheSameIndices) {
    // Not const, because the bare remap below spreads its errors into the source itself. The
    // expected indices must therefore be taken first.
    Picture picture = turned(photoPicture(64, 48));
    Quantiser quantiser(kQuantMedianCut);
    ASSERT_EQ(quantiser.build(picture), kOk);
    const std::vector<uint8_t> expected = quantiser.remap(picture);
    std::vector<uint8_t> indices(expected.size());
    RemapFloyd(picture.samples.data(), indices.data(), 64, 48, quantiser.handle->workTable, quantiser.palette);
    EXPECT_EQ(indices, expected);
}

TEST(Palette, AllWaysToWuGiveTheSame) {
    const Picture photo = turned(photoPicture(64, 48));
    const uint8_t* source = photo.samples.data();
    std::vector<uint8_t> mask(64 * 48, 1), area(kWuWorkBytes);
    // Masks out every third pixel, 1024 of 3072. The masked build is still expected to give the
    // palette of the unmasked one.
    for (size_t i = 0; i < mask.size(); i += 3) mask[i] = 0;
    Quantiser once(kQuantWu), masked(kQuantWu), steps(kQuantWu), owned(kQuantWu);
    // Both start at 9 so that the 0 and 1 expected later prove that the call wrote them.
    uint8_t transparent = 9;
    uint32_t has = 9;
    ASSERT_EQ(once.build(photo), kOk);
    ASSERT_EQ(ZMQuant_GetPaletteMask(masked.handle, source, 192, mask.data(), 64, 64, 48, 256, masked.palette,
                                     &transparent, &has),
              kOk);
    EXPECT_EQ(transparent, 0);
    EXPECT_EQ(has, 1u);
    // Allocated by the first step and freed by the second, so it must not be used or freed
    // afterwards.
    void* work = nullptr;
    ASSERT_EQ(ZMQuant_PaletteInit(steps.handle, source, 192, 64, 48, steps.palette, &work), kOk);
    ASSERT_EQ(ZMQuant_PaletteProcess(steps.handle, source, 192, 64, 48, 256, steps.palette, work), kOk);
    // Here the work area belongs to the caller, and the vector releases it.
    ASSERT_EQ(ZMQuant_AsynGetPalette(owned.handle, source, 192, 64, 48, 256, owned.palette, area.data()), kOk);
    for (Quantiser* other : {&masked, &steps, &owned}) {
        EXPECT_TRUE(std::equal(std::begin(once.palette), std::end(once.palette), other->palette));
        // Each remap reads the table of its own handle, so equal indices also show that the tables
        // agree.
        EXPECT_EQ(other->remap(photo), once.remap(photo));
    }

    std::vector<uint8_t> indices(mask.size());
    ASSERT_EQ(
        ZMQuant_RemapfloydMask(once.handle, source, 192, mask.data(), 64, indices.data(), 64, 64, 48, once.palette),
        kOk);
    // Index 0 is kept for masked pixels, so a drawn pixel must not get it.
    for (size_t i = 0; i < mask.size(); ++i) ASSERT_EQ(indices[i] != 0, mask[i] != 0) << i;
}

TEST(Palette, MaskLosesWhatDidNotChange) {
    struct Case {
        uint8_t first[3], second[3], mask, expected;
    };
    // Only a first value that is 0 to 3 above the second in all three channels clears the mask. 9
    // against 10 is below, and 14 against 10 is too far above. The last case shows that a mask of
    // 0 is not set again.
    for (const Case& c : {Case{{13, 10, 12}, {10, 10, 10}, 7, 0},
                          {{9, 10, 10}, {10, 10, 10}, 7, 7},
                          {{10, 14, 10}, {10, 10, 10}, 7, 7},
                          {{0, 0, 0}, {255, 255, 255}, 7, 7},
                          {{99, 0, 0}, {0, 0, 0}, 0, 0}}) {
        uint8_t mask = c.mask;
        EXPECT_EQ(ZMQuant_MMBD(c.first, c.second, 3, &mask, 1, 1, 1), kOk);
        EXPECT_EQ(mask, c.expected) << int{c.first[0]};
    }
}

TEST(Palette, ConvertsInOneCall) {
    const Picture photo = turned(photoPicture(320, 240));
    std::vector<uint8_t> indices(320 * 240);
    uint8_t palette[1024] = {};
    ASSERT_EQ(convert_RGB24_to_palette(photo.samples.data(), indices.data(), 320, 240, 256, palette), kOk);
    EXPECT_GT(withIndices(photo, palette, indices), 30);
    // The same limit of 16 colours applies here, but this function reports kFailed instead of
    // kBadArgument.
    EXPECT_EQ(convert_RGB24_to_palette(photo.samples.data(), indices.data(), 320, 240, 15, palette), kFailed);

    // The remap changes its source, so it gets a copy and the photo stays intact for the
    // comparison.
    Picture source = photo, colors(320, 240);
    // One byte for each of 32 * 32 * 32 cells, five bits a channel.
    std::vector<uint8_t> quickTable(32768);
    ASSERT_EQ(GetPictureQkTab(photo.samples.data(), palette, quickTable.data(), 320, 240, 256), 1);
    mediacut_RemapFloyd(source.samples.data(), colors.samples.data(), 320, 240, quickTable.data(), palette);
    double squares = 0;
    for (size_t i = 0; i < photo.samples.size(); i += 3) squares += distance(&photo.samples[i], &colors.samples[i]);
    EXPECT_GT(decibels(squares, photo), 30);
}

TEST(Palette, NetworkFindsItsNearestNeuron) {
    NeuQuantNet net = {};
    for (int32_t i = 0; i < 256; ++i) {
        net.neurons[i][0] = int32_t(hashAt(i, 0, 1) & 255);
        // Green equals the position, so the neurons ascend by green and greenIndex[i] names the
        // one whose green is i.
        net.neurons[i][1] = net.greenIndex[i] = i;
        net.neurons[i][2] = int32_t(hashAt(i, 0, 2) & 255);
        net.neurons[i][3] = i;
    }
    for (int n = 0; n < 500; ++n) {
        const int32_t color[3] = {int32_t(hashAt(n, 1, 3) & 255), int32_t(hashAt(n, 2, 3) & 255),
                                  int32_t(hashAt(n, 3, 3) & 255)};
        // Sum of absolute differences, the measure in which the search has to find the minimum.
        const auto distanceTo = [&](int32_t i) {
            int32_t sum = 0;
            for (int k = 0; k < 3; ++k) sum += std::abs(net.neurons[i][k] - color[k]);
            return sum;
        };
        int32_t best = INT32_MAX;
        for (int32_t i = 0; i < 256; ++i) best = std::min(best, distanceTo(i));
        // Compares distances rather than positions, because several neurons can be equally near.
        EXPECT_EQ(distanceTo(IndexSearch(&net, color[0], color[1], color[2])), best);
    }
}
