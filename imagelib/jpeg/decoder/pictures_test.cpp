/*
 * Decodes the fixture files and compares the samples with stored planes, and one sum over all four
 * sizes with a stored number. With ZEL_ORACLES defined, the coefficients are also held against
 * those an oracle reads, and reduced pictures against a floating-point transform of the oracle's
 * coefficients. kFiles drives all tests but the last, which names its own files.
 */
#include <cmath>
#include <numbers>

#include "imagelib/jpeg/tables.h"
#include "testing/fixture.h"
#include "testing/jpeg_photo.h"

#ifdef ZEL_ORACLES
#include "testing/jpeg_oracle.h"
#endif

// Every way in which files hold their pictures, held against the public decoder.

namespace {

struct File {
    std::string name;
    uint32_t sum;  // of its samples in all four sizes
};

// Files that hold the same picture in another coding must have the same sum, as "420",
// "420_progressive" and "restarts" do. A sum that changes for just one of them points to its way
// of coding, not to the transform.
const File kFiles[] = {
    {"420", 1171954689},
    {"422", 1068174511},
    {"440", 3307124225},
    {"444", 2493222422},
    {"411", 786405552},
    {"gray", 2574462030},
    {"rgb", 123756570},
    {"420_17x17", 3944688647},
    {"422_17x17", 3831055013},
    {"440_17x17", 1867640242},
    {"444_17x17", 758228051},
    {"411_17x17", 1132373469},
    {"gray_17x17", 1231668729},
    {"rgb_17x17", 173050905},
    {"420_progressive", 1171954689},
    {"422_progressive", 1068174511},
    {"440_progressive", 3307124225},
    {"444_progressive", 2493222422},
    {"411_progressive", 786405552},
    {"gray_progressive", 2574462030},
    {"rgb_progressive", 123756570},
    {"420_17x17_progressive", 3944688647},
    {"411_17x17_progressive", 1132373469},
    {"440_17x17_progressive", 1867640242},
    {"optimized", 1171954689},
    {"scan_per_component", 1171954689},
    {"scan_per_component_restarts", 1171954689},
    {"restarts", 1171954689},
    {"restarts_every_mcu", 1171954689},
    {"progressive_restarts", 1171954689},
    {"quality_5", 3042087182},
    {"quality_100", 1880477191},
    {"sampling_21_21_21", 2493222422},
    {"sampling_12_12_12", 2493222422},
    {"sampling_22_12_12", 1068174511},
    {"sampling_22_21_21", 3307124225},
    {"420_1x1", 3393396165},
    {"420_10x10", 3512529986},
    {"exif_big_endian", 1171954689},
    {"420_640x481", 4175030822},
    {"noise", 3073122414},
};

TEST(JpegPictures, SamplesAreThoseOfThePublicDecoderOrOneDarker) {
    for (const auto& [name, sum] : kFiles) {
        JpegPhoto photo(readFixture(name + ".jpg"));
        ASSERT_EQ(photo.result, kJpgOk) << name;
        const JpegPlanes planes = decodeWhole(photo);
        const std::vector<Picture> expected = readFixturePictures(name + ".planes");
        for (int i = 0; i < static_cast<int>(expected.size()); ++i) {
            int wrong = 0, darker = 0;
            for (int y = 0; y < expected[i].height; ++y)
                for (int x = 0; x < expected[i].width; ++x) {
                    // Only 0 and -1 pass: where 100 is expected, 99 counts as darker and 101 as
                    // wrong.
                    const int difference = planes.at(i, x, y) - *expected[i].at(x, y);
                    wrong += difference != 0 && difference != -1;
                    darker += difference == -1;
                }
            EXPECT_EQ(wrong, 0) << name << ", plane " << i;
            // Cutting off instead of rounding loses one in every sample whose fraction is a half
            // or more, which is about half of them in a large picture.
            if (name == "420_640x481" && i == 0) {
                const double share = double(darker) / (expected[i].width * expected[i].height);
                EXPECT_NEAR(share, 0.5, 0.03) << "samples are cut off, not rounded";
            }
            // Nothing lands beside the picture.
            EXPECT_EQ(planes.at(i, expected[i].width, 0), 1) << name;
            EXPECT_EQ(planes.at(i, 0, expected[i].height), 1) << name;
        }
    }
}

// Vector code, plain code and different processors must not drift apart: caches and stored thumbnails would show it.
TEST(JpegPictures, AreTheSameOnEveryProcessor) {
    for (const auto& file : kFiles) {
        // One sum runs through all sizes and planes. Each sample is mixed in before the
        // multiplication, so the order counts as well as the values, and the unsigned product may
        // wrap.
        uint32_t sum = 2166136261;
        for (const uint32_t divisor : {1, 2, 4, 8}) {
            // A new decoder for each size, so that nothing is left over from the one before.
            JpegPhoto photo(readFixture(file.name + ".jpg"));
            for (const auto& plane : decodeWhole(photo, divisor).samples)
                for (const uint8_t sample : plane) sum = (sum ^ sample) * 16777619;
        }
        EXPECT_EQ(sum, file.sum) << file.name;
    }
}

#ifdef ZEL_ORACLES

// Reads all MCUs in one request and looks up each block of the file in the result, where blocks
// lie MCU by MCU and, within an MCU, component by component.
TEST(JpegPictures, CoefficientsAreThoseOfTheFile) {
    for (const auto& [name, sum] : kFiles) {
        JpegPhoto photo(readFixture(name + ".jpg"));
        const OracleCoefficients expected = oracleCoefficients(photo.bytes);
        const auto mcus = photo.get<JpgSize>(kJpgDecMcuCount);
        const auto blocks = static_cast<int32_t>(photo.get<uint32_t>(kJpgDecMcuBlocks));
        // Filled with 99, so that a block the decoder leaves out does not pass for one of zeros.
        std::vector<int16_t> values(static_cast<size_t>(mcus.width) * mcus.height * blocks * 64, 99);
        uint8_t* plane = reinterpret_cast<uint8_t*>(values.data());
        // Counts values, not bytes: the coefficients of one row of MCUs.
        int32_t pitch = mcus.width * blocks * 64;
        JpgPlaneSet set{&plane, &pitch};
        // The count covers the whole picture, so the request runs on from the end of one row to
        // the next.
        JpgMcuRequest request{kJpgMcuCoefficients, mcus.width * mcus.height, 0, 0, {&set}};
        ASSERT_EQ(zjlJpgDecoderReadMCUs(photo.decoder, &request), kJpgOk) << name;
        // The decoder counts down what it has delivered, so nothing may be left.
        EXPECT_EQ(request.count, 0);

        int first = 0, wrong = 0;
        for (const OracleComponent& component : expected.components) {
            // With a single component an MCU is one block, whatever sampling factors the file
            // states.
            const int h = expected.components.size() == 1 ? 1 : component.h;
            const int v = expected.components.size() == 1 ? 1 : component.v;
            for (int row = 0; row < component.blocksDown; ++row)
                for (int column = 0; column < component.blocksAcross; ++column) {
                    // With 4 MCUs across, 6 blocks in each and h = v = 2, the block at row 3,
                    // column 5 is in MCU 1 * 4 + 2 = 6, at place 1 * 2 + 1 = 3. Its values start
                    // at (6 * 6 + 3) * 64 = 2496.
                    const int mcu = row / v * mcus.width + column / h;
                    const int inMcu = first + row % v * h + column % h;
                    // 128 bytes are the 64 coefficients of a block, so this counts blocks that
                    // differ.
                    wrong += std::memcmp(&values[(static_cast<size_t>(mcu) * blocks + inMcu) * 64],
                                         component.block(column, row), 128) != 0;
                }
            // The next component's blocks follow in the MCU: with 4:2:0 they begin at 0, 4 and 5.
            first += h * v;
        }
        EXPECT_EQ(wrong, 0) << name;
    }
}

// One output sample of a reduced picture, without rounding: the mean of the transform over its box of pixels, made of
// the frequencies that fit the reduced block.
double reducedSample(const int16_t* block, const uint16_t* quant, int size, int x, int y) {
    // Pixels of the full picture along one side of a reduced sample.
    const int box = 8 / size;
    // The mean of one cosine over the box, with the factor that the transform gives its frequency.
    // At size 1 only frequency 0 is left: 0.5 / sqrt2 across times the same down is 1/8, so the
    // sample is 128 plus an eighth of the dequantized first coefficient.
    const auto wave = [&](int frequency, int place) {
        double sum = 0;
        for (int i = 0; i < box; ++i) sum += std::cos((2 * (place * box + i) + 1) * frequency * std::numbers::pi / 16);
        return sum / box * (frequency ? 0.5 : 0.5 / std::numbers::sqrt2);
    };
    double sum = 128;
    for (int v = 0; v < size; ++v)
        for (int u = 0; u < size; ++u) sum += block[v * 8 + u] * quant[v * 8 + u] * wave(u, x) * wave(v, y);
    return sum;
}

// The decoder may cut off the fraction but not round up, so a sample less its exact value should
// lie between -1 and 0.
TEST(JpegPictures, ReducedSamplesAreTheMeanOfTheirPixels) {
    for (const std::string name : {"420", "422", "444_progressive", "gray", "quality_5", "noise"})
        for (const int divisor : {2, 4, 8}) {
            JpegPhoto photo(readFixture(name + ".jpg"));
            const OracleCoefficients file = oracleCoefficients(photo.bytes);
            const JpegPlanes planes = decodeWhole(photo, static_cast<uint32_t>(divisor));
            const int size = 8 / divisor;
            // Each starts at or past the opposite end of the expected range, so that the samples
            // move it.
            double lowest = 0, highest = -9;
            for (size_t i = 0; i < file.components.size(); ++i) {
                const OracleComponent& component = file.components[i];
                // The last blocks are cut off.
                for (int row = 0; row + 1 < component.blocksDown; ++row)
                    for (int column = 0; column + 1 < component.blocksAcross; ++column)
                        for (int y = 0; y < size; ++y)
                            for (int x = 0; x < size; ++x) {
                                const int16_t* block = component.block(column, row);
                                const double exact = reducedSample(block, component.quant.data(), size, x, y);
                                const int sample = planes.at(static_cast<int>(i), column * size + x, row * size + y);
                                // These may have been clamped, and then say nothing about the
                                // exact value.
                                if (sample == 0 || sample == 255) continue;
                                lowest = std::min(lowest, sample - exact);
                                highest = std::max(highest, sample - exact);
                                // Here only the first coefficient counts, so the sample must match
                                // exactly: 3 with a quantizer of 5 gives 128 + 15 / 8 = 129.875,
                                // and so 129.
                                if (divisor == 8) {
                                    EXPECT_EQ(sample, std::floor(exact));
                                }
                            }
            }
            // The extra 0.1 at both ends leaves room for small errors of the decoder's arithmetic.
            EXPECT_GT(lowest, -1.1) << name << " at 1/" << divisor;
            EXPECT_LT(highest, 0.1) << name << " at 1/" << divisor;
        }
}

#endif

}  // namespace
