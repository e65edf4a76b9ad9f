// The tools that all other tests trust.

#include <gtest/gtest.h>

#include <cmath>
#include <set>

#include "imagelib/pixels/color_id.h"
#include "testing/compare.h"
#include "testing/fixture.h"
#include "testing/guard.h"
#include "testing/mutate.h"

namespace {

// The 64-bit FNV-1a hash: the order of the bytes matters, and the product wraps around by design.
uint64_t sumOf(const std::vector<uint8_t>& bytes) {
    uint64_t sum = 14695981039346656037u;
    for (const uint8_t byte : bytes) sum = (sum ^ byte) * 1099511628211u;
    return sum;
}

}  // namespace

TEST(Guard, EndsTheProcessOneByteTooFar) {
    // Through a volatile pointer, or the compiler could drop a write that nobody reads.
    const auto touch = [](volatile uint8_t* byte) { *byte = 1; };
    // 4095 and 4096 end just before and exactly on the border of a 4096-byte page, where a
    // misplaced guard would show.
    for (const size_t size : {1, 4095, 4096, 10'000}) {
        GuardedBlock behind(size), before(size, GuardedBlock::Before);
        for (const uint8_t byte : behind.bytes()) ASSERT_EQ(byte, 0);
        touch(behind.data());
        touch(behind.data() + size - 1);
        touch(before.data() + size - 1);
    }
    // The write happens in a child process, and the temporary block lives until touch() is done.
    EXPECT_DEATH(touch(GuardedBlock(100).data() + 100), "");
    EXPECT_DEATH(touch(GuardedBlock(100, GuardedBlock::Before).data() - 1), "");
}

TEST(Mutate, DamagesTheSameWayOnEveryTarget) {
    std::vector<uint8_t> sample(1000);
    // The values wrap at 256: byte 37 is 259 - 256 = 3.
    for (size_t i = 0; i < sample.size(); ++i) sample[i] = static_cast<uint8_t>(i * 7);
    std::set<uint64_t> seen;
    uint64_t all = 0;
    for (uint32_t seed = 0; seed < 1000; ++seed) {
        const uint64_t sum = sumOf(mutated(sample, seed));
        seen.insert(sum);
        // Multiplying first makes the order of the seeds count as well.
        all = all * 31 + sum;
    }
    // Some seeds may give the same bytes, so fewer than 1000 different results are fine.
    EXPECT_GT(seen.size(), 950u);
    // Ties down every byte of all 1000 results. A change to mutated() that alters even one of them
    // needs a new number here.
    EXPECT_EQ(all, 18013646886703526168u);
    EXPECT_TRUE(mutated({}, 1).empty());
}

TEST(Mutate, NamesTheSeedThatEndsTheProcess) {
    const std::vector<std::vector<uint8_t>> samples = {{1, 2, 3}};
    int calls = 0;
    const auto check = [&](std::vector<uint8_t>&) {
        // The fourth call stands for seed 3, since there is one sample and the seeds count from 0.
        if (++calls == 4) std::abort();
    };
    EXPECT_DEATH(forEachMutation(samples, 10, check), "ZEL_MUTATION=3");
}

TEST(Picture, IsTheSameOnEveryTarget) {
    uint64_t all = 0;
    // Four generators in one number, so a mismatch doesn't tell which of them has changed.
    for (const Picture& picture :
         {photoPicture(200, 150), smoothPicture(61, 47, 4), detailPicture(61, 47), noisePicture(61, 47, 9, 4)})
        all = all * 31 + sumOf(picture.samples);
    EXPECT_EQ(all, 10299218561745319996u);
}

TEST(Compare, MeasuresInEveryFormat) {
    struct Case {
        const char* why;
        uint32_t id;
        std::vector<uint8_t> pixel;
        std::vector<uint8_t> samples;
    };
    // The bytes as they lie in memory, then the samples expected from them, colours as R, G, B and
    // alpha last. For red high, 00 F8 is 0xF800 with the low byte first: the upper five bits are
    // all set, and 31 of 31 becomes 255. Two bits of grey are not widened: 0x80 starts with binary
    // 10 and gives 2.
    const Case cases[] = {
        {"R, G, B", kColorRgb24, {10, 20, 30}, {10, 20, 30}},
        {"B, G, R", kColorBgr24, {10, 20, 30}, {30, 20, 10}},
        {"B, G, R, nothing", kColorBgrx32, {10, 20, 30, 99}, {30, 20, 10}},
        {"R, G, B, A", kColorRgba32, {10, 20, 30, 40}, {10, 20, 30, 40}},
        {"B, G, R, A", kColorBgra32, {10, 20, 30, 40}, {30, 20, 10, 40}},
        {"A, R, G, B", kColorArgb32, {10, 20, 30, 40}, {20, 30, 40, 10}},
        {"A, B, G, R", kColorAbgr32, {10, 20, 30, 40}, {40, 30, 20, 10}},
        {"5-6-5, red high", kColorRgb565, {0x00, 0xF8}, {255, 0, 0}},
        {"5-6-5, red low", kColorBgr565, {0x1F, 0x00}, {255, 0, 0}},
        {"grey", kColorGray8, {77}, {77}},
        {"two bits of grey", kColorGray2, {0x80}, {2}},
    };
    for (const Case& c : cases) {
        std::vector<uint8_t> pixel = c.pixel;
        // One pixel, so the length of a row is the size of the pixel.
        const MBITMAP bitmap = {c.id, 1, 1, {int32_t(pixel.size()), 0, 0}, {pixel.data(), nullptr, nullptr}};
        EXPECT_EQ(samplesOf(bitmap).at(0).samples, c.samples) << c.why;
    }

    // 5 x 3 pixels need 15 bytes of Y. The colour planes halve both sides and round up, to 3 x 2,
    // which is 6 bytes.
    uint8_t y[15], u[6], v[6];
    const MBITMAP planar = {kColorYuvPlanar22, 5, 3, {5, 3, 3}, {y, u, v}};
    const std::vector<Picture> planes = samplesOf(planar);
    ASSERT_EQ(planes.size(), 3u);
    EXPECT_EQ(planes[2].width, 3);
    EXPECT_EQ(planes[2].height, 2);
}

TEST(Compare, TellsHowFarPicturesAreApart) {
    Picture a(10, 10, 1), b(10, 10, 1);
    EXPECT_TRUE(areEqual(bitmapOf(a), bitmapOf(b)));
    b.samples[3] = 10;
    a.samples[4] = 5;
    // Two of 100 samples differ, by +10 and by -5, taken as b minus a. The mean is 15/100, the
    // bias 5/100 and the mean square (100 + 25)/100 = 1.25.
    const Difference d = difference({a}, {b});
    EXPECT_DOUBLE_EQ(d.mean, 0.15);
    EXPECT_DOUBLE_EQ(d.bias, 0.05);
    EXPECT_EQ(d.largest, 10);
    EXPECT_NEAR(d.psnr, 10 * std::log10(255 * 255 / 1.25), 1e-9);

    // The limit itself is still allowed: 10 passes where the largest difference is 10, and 9
    // fails.
    EXPECT_TRUE(areClose({a}, {b}, {.largest = 10}));
    const testing::AssertionResult failed = areClose({a}, {b}, {.largest = 9});
    ASSERT_FALSE(failed);
    const std::string message = failed.message();
    // The message names a picture file on an indented line of its own. 0x89 is the first byte of
    // every PNG file.
    const size_t start = message.find("\n  ") + 3;
    std::ifstream png(message.substr(start, message.find('\n', start) - start), std::ios::binary);
    EXPECT_EQ(png.get(), 0x89) << message;
    EXPECT_FALSE(areEqual({a}, {Picture(10, 9, 1)}));
    EXPECT_FALSE(areEqual(std::vector<Picture>(), std::vector<Picture>())) << "nothing is no picture";
}

TEST(Fixtures, LieBesideTheirPixels) {
    // The first byte of every JPEG file.
    EXPECT_EQ(readFixture("420.jpg").at(0), 0xFF);
    const std::vector<Picture> colors = readFixturePictures("420.ppm");
    ASSERT_EQ(colors.size(), 1u);
    // JPEG loses detail, so the pixels can only be near the picture.
    EXPECT_TRUE(areClose({photoPicture(200, 150)}, colors, {.psnr = 30}));
    const std::vector<Picture> planes = readFixturePictures("420_17x17.planes");
    ASSERT_EQ(planes.size(), 3u);
    // Half of 17, rounded up.
    EXPECT_EQ(planes[1].width, 9);
}
