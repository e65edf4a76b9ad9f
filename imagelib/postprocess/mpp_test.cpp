/*
 * Runs the converter through its public calls and checks colours, geometry, bounds, error answers
 * and threads. Pictures are GuardedPicture objects whose planes and pitches go straight into
 * MPProcess; Handle owns what MPPCreate makes, and convert runs it and reports an answer other
 * than 0. Expected values are either written down in tables, as for colours and turns, or come
 * from a second run of the converter, as for bands, planes at a point and threads. The last test
 * draws its parameters at random, with the run number as seed.
 */
#include "imagelib/postprocess/mpp.h"

#include <gtest/gtest.h>
#include <sys/resource.h>

#include <algorithm>
#include <cmath>
#include <thread>
#include <vector>

#include "testing/guarded_picture.h"

namespace postprocess {
namespace {

constexpr uint32_t kRgb24 = 0x16001777, kBgr24 = 0x16000777, kRgba = 0x37001777, kRgb565 = 0x15000454;
constexpr uint32_t kI420 = 0x50000811, kI420Full = 0x50001811, kGrey = 0x64000000;

// Owns one MPPHandle for the length of a scope and keeps the answer of MPPCreate, which is all
// that remains to look at when creation fails.
class Handle {
public:
    Handle(MPPFormat destination, MPPFormat source, MPPParam param = {}) {
        m_result = MPPCreate(&destination, &source, &param, &m_handle);
    }
    ~Handle() { MPPDestroy(m_handle); }
    // A copy would destroy the same handle twice.
    Handle(const Handle&) = delete;
    Handle& operator=(const Handle&) = delete;
    operator MPPHandle() const { return m_handle; }
    uint32_t result() const { return m_result; }

private:
    MPPHandle m_handle = nullptr;
    uint32_t m_result;
};

// A failed ASSERT only leaves this function, so the caller goes on to compare a destination that
// may be unwritten.
void convert(MPPHandle handle, GuardedPicture& to, const GuardedPicture& from, const Rect* area = nullptr) {
    ASSERT_EQ(MPProcess(handle, to.plane, area, to.pitch, from.plane, from.pitch), 0u);
}

// Red, green, blue for RGB formats and Y, Cb, Cr for YUV, whatever the order in memory. The stream
// operator prints the values when an EXPECT fails.
struct Colour {
    int component[3];
    friend bool operator==(const Colour&, const Colour&) = default;
    friend std::ostream& operator<<(std::ostream& out, const Colour& colour) {
        return out << colour.component[0] << ' ' << colour.component[1] << ' ' << colour.component[2];
    }
};

// One flat colour from one format to another, read at pixel (0, 0).
Colour convertColour(uint32_t to, uint32_t from, Colour colour, MPPParam param = {}) {
    // Two by two pixels fill one whole chroma sample of a format that halves chroma both ways.
    GuardedPicture source(from, 2, 2), destination(to, 2, 2);
    // For RGB the bit position tells the byte: a field at 16 is in byte 2 of the pixel. This asks
    // for fields of 8 bits.
    const auto at = [](const GuardedPicture& picture, int c, int x, int y) -> uint8_t& {
        if (picture.layout().family != Family::Rgb) return picture.sample(c, x, y);
        return (&picture.sample(0, x, y))[picture.layout().field[c].position / 8];
    };
    for (int y = 0; y < 2; ++y)
        for (int x = 0; x < 2; ++x)
            for (int c = 0; c < 3; ++c) at(source, c, x, y) = static_cast<uint8_t>(colour.component[c]);
    const Handle handle({to, 2, 2, nullptr}, {from, 2, 2, nullptr}, param);
    convert(handle, destination, source);
    return {{at(destination, 0, 0, 0), at(destination, 1, 0, 0), at(destination, 2, 0, 0)}};
}

// Results are compared exactly, so a change of rounding shows. From full to studio, luma 255 gives
// (255 * 0xdb02 + 0x100000 + 0x8000) >> 16 = 234; from studio to full, 235 comes to 256 and is
// clamped to 255.
TEST(PostProcess, ConvertsColours) {
    constexpr Colour kWhite = {{255, 255, 255}};
    const struct {
        const char* why;
        uint32_t to, from;
        Colour colour, expected;
    } cases[] = {
        {"white, BT.601 studio", 0x50000811, kRgb24, kWhite, {{234, 128, 128}}},
        {"white, BT.709 studio", 0x50002811, kRgb24, kWhite, {{235, 128, 128}}},
        {"white, BT.601 full", 0x50001811, kRgb24, kWhite, {{255, 128, 128}}},
        {"white, BT.709 full", 0x50003811, kRgb24, kWhite, {{254, 128, 128}}},
        {"blue, BT.709 full", 0x50003811, kBgr24, {{0, 0, 255}}, {{18, 255, 116}}},
        // Where the usual sums of 16.16 numbers give a green one higher.
        {"BT.601 full", kRgb24, 0x50001811, {{101, 102, 102}}, {{65, 128, 55}}},
        {"BT.709 full", kRgb24, 0x50003811, {{101, 101, 142}}, {{123, 99, 51}}},
        {"BT.709 studio", kRgba, 0x50002811, {{101, 101, 103}}, {{54, 118, 42}}},
        {"BT.601 studio", kBgr24, 0x50000811, {{101, 101, 120}}, {{87, 116, 45}}},
        {"same range copies, also between standards", 0x50002811, 0x50000811, {{9, 99, 250}}, {{9, 99, 250}}},
        {"studio to full", 0x50001811, 0x50000811, {{235, 240, 16}}, {{255, 255, 0}}},
        {"full to studio", 0x50000811, 0x50001811, {{255, 128, 0}}, {{234, 128, 16}}},
    };
    for (const auto& c : cases) EXPECT_EQ(convertColour(c.to, c.from, c.colour), c.expected) << c.why;
}

// Against the definition of JPEG's colours, over a lattice that touches every value of each component.
TEST(PostProcess, ShowsFullRangeYuvWithinOneLevel) {
    constexpr int kSize = 256;
    GuardedPicture source(0x50001800, kSize, kSize), destination(kRgba, kSize, kSize);
    const Handle handle({kRgba, kSize, kSize, nullptr}, {0x50001800, kSize, kSize, nullptr});
    // 17 steps of 15 end exactly at 255, so both ends of the range are tried.
    for (int luma = 0; luma < 256; luma += 15) {
        for (int y = 0; y < kSize; ++y)
            for (int x = 0; x < kSize; ++x) {
                source.sample(0, x, y) = static_cast<uint8_t>(luma);
                source.sample(1, x, y) = static_cast<uint8_t>(x);
                source.sample(2, x, y) = static_cast<uint8_t>(y);
            }
        convert(handle, destination, source);
        int worst = 0;
        for (int y = 0; y < kSize; ++y)
            for (int x = 0; x < kSize; ++x) {
                const double cb = x - 128, cr = y - 128;
                const double expected[3] = {luma + 1.402 * cr, luma - 0.344136 * cb - 0.714136 * cr, luma + 1.772 * cb};
                for (int c = 0; c < 3; ++c) {
                    const int clamped = static_cast<int>(std::lround(std::clamp(expected[c], 0.0, 255.0)));
                    // kRgba has red, green and blue in bytes 0, 1 and 2, in the order of
                    // `expected`.
                    worst = std::max(worst, std::abs(clamped - (&destination.sample(0, x, y))[c]));
                }
            }
        ASSERT_LE(worst, 1) << "luma " << luma;
    }
}

// Takes the adjustments to both ends of their scales, where sums leave the range that a table
// index can hold and a wrapped index would turn bright into dark.
TEST(PostProcess, AdjustsPicturesWithoutWrappingColours) {
    for (const uint32_t from : {0x50000811u, 0x50001811u, 0x50002811u, 0x50003811u})
        for (const uint32_t to : {kRgb24, kRgb565})
            for (const int contrast : {-128, 0, 33, 64, 128})
                for (const int saturation : {-128, 0, 51, 128})
                    for (const int brightness : {-128, 0, 128}) {
                        MPPParam param = {};
                        param.contrast = contrast, param.saturation = saturation, param.brightness = brightness;
                        // Grey stays grey, and a brighter grey never gets darker.
                        int before = 0;
                        for (int luma = 16; luma < 236; luma += 9) {
                            const int middle = 128;
                            if (to == kRgb565) continue;
                            const Colour grey = convertColour(to, from, {{luma, middle, middle}}, param);
                            EXPECT_NEAR(grey.component[0], grey.component[1], 2);
                            EXPECT_NEAR(grey.component[2], grey.component[1], 2);
                            EXPECT_GE(grey.component[1], before) << contrast << ' ' << saturation << ' ' << brightness;
                            before = grey.component[1];
                        }
                        // The strongest colours end at a border of the range, not beyond it on the other side.
                        if (to == kRgb24 && contrast >= 0 && saturation >= 0 && brightness == 0) {
                            // Even without adjustment, red for this colour in BT.601 studio sums
                            // to 266. Without clamping it would wrap to a small value, and a green
                            // below 0 to a large one. Less contrast or saturation would dull the
                            // red, so those cases are left out.
                            const Colour red = convertColour(to, from, {{90, 90, 240}}, param);
                            EXPECT_GT(red.component[0], 200);
                            EXPECT_LT(red.component[1], 60);
                        }
                    }
}

// The first point tells the corner where the source begins and the second the direction of its
// first row; together they tell all eight turns apart. For 3, (1, 0) becomes (0, 1) by the
// exchange and then (4, 1) by the mirror in a width of 5.
TEST(PostProcess, TurnsAndMirrors) {
    // A turn that maps source pixel (0, 0) and (1, 0) to these places of the destination.
    const struct {
        uint32_t rotate;
        int firstX, firstY, secondX, secondY;
    } cases[] = {{0, 0, 0, 1, 0}, {3, 4, 0, 4, 1}, {5, 0, 6, 0, 5}, {6, 6, 4, 5, 4},
                 {1, 0, 0, 0, 1}, {2, 6, 0, 5, 0}, {4, 0, 4, 1, 4}, {7, 4, 6, 4, 5}};
    for (const uint32_t id : {kRgb24, kRgba, kGrey, kRgb565})
        for (const auto& c : cases) {
            // Bit 0 exchanges the axes, so a source of 7 by 5 needs a destination of 5 by 7. The
            // sides differ, so a mixed-up width and height shows.
            const bool turned = c.rotate & 1;
            const int width = turned ? 5 : 7, height = turned ? 7 : 5;
            GuardedPicture source(id, 7, 5), destination(id, width, height);
            source.fill(c.rotate);
            MPPParam param = {};
            param.rotate = c.rotate;
            const Handle handle({id, width, height, nullptr}, {id, 7, 5, nullptr}, param);
            convert(handle, destination, source);
            EXPECT_EQ(destination.sample(0, c.firstX, c.firstY), source.sample(0, 0, 0)) << id << ' ' << c.rotate;
            EXPECT_EQ(destination.sample(0, c.secondX, c.secondY), source.sample(0, 1, 0)) << id << ' ' << c.rotate;
        }
}

TEST(PostProcess, StaysInsideTheFrame) {
    for (const int mode : {1, 2, 3, 4, 256})
        for (const uint32_t id : {kRgb24, kI420, kRgb565, 0x70000003u}) {
            MPPParam param = {};
            param.stageMode = mode;
            const Handle handle({id, 10, 10, nullptr}, {kI420, 10, 10, nullptr}, param);
            GuardedPicture source(kI420, 10, 10), destination(id, 10, 10);  // guarded at the last byte
            const Rect area = {0, 0, 16, 16};
            convert(handle, destination, source, &area);

            // The last coordinates that there are: no block begins between them and the end.
            param.dstOrgX = param.dstOrgY = INT32_MAX - 11;
            const Handle last({id, 10, 10, nullptr}, {kI420, 10, 10, nullptr}, param);
            // 10 pixels from INT32_MAX - 11 end at INT32_MAX - 1, so the frame itself still fits
            // 32 bits.
            const Rect frame = {param.dstOrgX, param.dstOrgY, INT32_MAX - 1, INT32_MAX - 1};
            GuardedPicture corner(id, frame);
            // Only the last pixel of the frame lies in here. Rounding its coordinate up to a
            // multiple of 4 passes INT32_MAX.
            const Rect pixel = {INT32_MAX - 2, INT32_MAX - 2, INT32_MAX, INT32_MAX};
            convert(last, corner, source, &pixel);
            EXPECT_EQ(corner.sample(0, frame.left, frame.top), 0) << std::hex << id << " stageMode " << mode;
        }
}

TEST(PostProcess, TellsWhatAPartOfTheDestinationReads) {
    // 4000 by 3000 is reduced by 4. With nearest sampling, rows 16 to 31 read source rows 64 to
    // 124, hence the end at 125. Turned by 270 degrees, destination row 0 reads source column 999
    // * 4 = 3996 and row 31 reads column 968 * 4 = 3872.
    const struct {
        const char* why;
        int width, height;
        int32_t resample;
        uint32_t rotate;
        Rect destination, source;
    } cases[] = {
        {"bilinear", 1000, 750, 2, 0, {0, 16, 1000, 32}, {1, 65, 4000, 128}},
        {"nearest", 1000, 750, 1, 0, {0, 16, 1000, 32}, {0, 64, 3997, 125}},
        {"90 degrees", 750, 1000, 1, 3, {0, 0, 750, 32}, {0, 0, 125, 2997}},
        {"270 degrees", 750, 1000, 1, 5, {0, 0, 750, 32}, {3872, 0, 3997, 2997}},
    };
    for (const auto& c : cases) {
        MPPParam param = {};
        param.resample = c.resample;
        param.rotate = c.rotate;
        const Handle handle({kRgb24, c.width, c.height, nullptr}, {kRgb24, 4000, 3000, nullptr}, param);
        Rect destination = c.destination, source = {};
        EXPECT_EQ(MPPAlign(handle, &destination, &source), 0u);
        EXPECT_EQ(source, c.source) << c.why << ": " << source.left << ' ' << source.top << ' ' << source.right << ' '
                                    << source.bottom;
        EXPECT_EQ(destination, c.destination);
        EXPECT_EQ(MPPAlign(handle, &destination, &source), 2u) << "both are given";
        // And back: what was read covers at least what was asked for.
        Rect covered = {};
        EXPECT_EQ(MPPAlign(handle, &covered, &source), 0u);
        // The way back may lose one pixel at each side to rounding.
        EXPECT_LE(covered.left, c.destination.left + 1) << c.why;
        EXPECT_LE(covered.top, c.destination.top + 1) << c.why;
        EXPECT_GE(covered.right, c.destination.right - 1) << c.why;
        EXPECT_GE(covered.bottom, c.destination.bottom - 1) << c.why;
    }
}

// The source rectangle with chroma samples that are there as a whole.
Rect outward(const PixelLayout& layout, Rect part) {
    // Component 1 stands for both chroma components. With 2 by 2, a side from 5 to 7 becomes 4 to
    // 8. The division rounds towards 0, so the rectangle must not begin below 0.
    const int x = layout.subX[1], y = layout.subY[1];
    return {part.left / x * x, part.top / y * y, (part.right + x - 1) / x * x, (part.bottom + y - 1) / y * y};
}

// Each band sees no more of the source than MPPAlign asks for, between unreadable pages.
TEST(PostProcess, ConvertsBandByBandAsInOnePiece) {
    constexpr uint32_t kIds[] = {kRgb24, kRgba, kRgb565, kI420Full, kGrey, 0x50000110, 0x70000002, 0x50000810};
    constexpr int kSource[2] = {120, 88};
    // The same size, double, half, two uneven ratios, and two that keep one side.
    constexpr int kSizes[][2] = {{120, 88}, {240, 176}, {60, 44}, {83, 61}, {177, 130}, {120, 50}, {41, 88}};
    for (const uint32_t from : kIds)
        for (const uint32_t to : kIds)
            for (const auto& size : kSizes)
                for (const uint32_t rotate : {0u, 3u, 5u, 6u})
                    for (const int32_t resample : {1, 2}) {
                        const bool turned = rotate & 1;
                        // The bool picks the side: turned, {240, 176} gives a width of 176 and a
                        // height of 240.
                        const int width = size[turned], height = size[!turned];
                        MPPParam param = {};
                        param.resample = resample, param.rotate = rotate, param.alpha = 255;
                        const Handle handle({to, width, height, nullptr}, {from, kSource[0], kSource[1], nullptr},
                                            param);
                        GuardedPicture source(from, kSource[0], kSource[1]);
                        GuardedPicture whole(to, width, height), banded(to, width, height);
                        source.fill(from + to);
                        convert(handle, whole, source);
                        // 16 is a multiple of 2 and 4, so a chroma sample over 2 or 4 rows belongs
                        // to one band and is made once.
                        for (int top = 0; top < height; top += 16) {
                            Rect band = {0, top, width, std::min(top + 16, height)}, read = {};
                            ASSERT_EQ(MPPAlign(handle, &band, &read), 0u);
                            // Without this, a picture of only the pixels that are read could cut a
                            // chroma sample in two.
                            read = outward(source.layout(), read);
                            read.right = std::min(read.right, kSource[0]);
                            read.bottom = std::min(read.bottom, kSource[1]);
                            // The unreadable side changes from band to band, so reads before the
                            // part and behind it both have a chance to fault.
                            GuardedPicture part(from, read, top % 32 ? GuardedBlock::Before : GuardedBlock::Behind);
                            part.copyFrom(source);
                            // The part keeps the coordinates of the whole source, so the same
                            // handle serves it without a new plan.
                            convert(handle, banded, part, &band);
                        }
                        ASSERT_TRUE(whole == banded)
                            << std::hex << from << " to " << to << std::dec << ' ' << width << 'x' << height
                            << " rotate " << rotate << " resample " << resample;
                    }
}

TEST(PostProcess, AnswersBadInput) {
    const uint32_t palette[256] = {};
    const MPPFormat good = {kRgb24, 8, 8, nullptr};
    const struct {
        const char* why;
        MPPFormat destination, source;
        Rect clip;
        uint32_t expected;
    } cases[] = {
        {"width 0", {kRgb24, 0, 8, nullptr}, good, {}, 2},
        {"negative height", good, {kRgb24, 8, -8, nullptr}, {}, 2},
        {"unknown source", good, {0x12345678, 8, 8, nullptr}, {}, 3},
        {"unknown destination", {0, 8, 8, nullptr}, good, {}, 3},
        {"5 + 6 + 8 bits in 16", {0x15000754, 8, 8, nullptr}, good, {}, 3},
        {"no palette", good, {0x44000000, 8, 8, nullptr}, {}, 2},
        {"palettes are never made", {0x44000000, 8, 8, palette}, good, {}, 3},
        {"an empty clip", good, good, {4, 4, 4, 8}, 2},
        {"70,000 times as large", {kRgb24, 70000, 8, nullptr}, {kRgb24, 1, 8, nullptr}, {}, 2},
    };
    for (const auto& c : cases) {
        MPPParam param = {};
        param.srcClip = c.clip;
        // Starts as some address that is not null, so that the test sees MPPCreate clear it on
        // failure. It is never used as a handle.
        MPPHandle handle = reinterpret_cast<MPPHandle>(&param);
        EXPECT_EQ(MPPCreate(&c.destination, &c.source, &param, &handle), c.expected) << c.why;
        EXPECT_EQ(handle, nullptr) << c.why;
    }
    const MPPParam param = {};
    MPPHandle made = nullptr;
    EXPECT_EQ(MPPCreate(nullptr, &good, &param, &made), 2u);
    EXPECT_EQ(MPPCreate(&good, nullptr, &param, &made), 2u);
    EXPECT_EQ(MPPCreate(&good, &good, nullptr, &made), 2u);
    EXPECT_EQ(MPPCreate(&good, &good, &param, nullptr), 2u);

    const Handle toYuv({kI420, 8, 8, nullptr}, good);
    GuardedPicture source(kRgb24, 8, 8), destination(kI420, 8, 8);
    uint8_t* const noChroma[3] = {destination.plane[0], nullptr, destination.plane[2]};
    EXPECT_EQ(MPProcess(toYuv, noChroma, nullptr, destination.pitch, source.plane, source.pitch), 2u);
    EXPECT_EQ(MPProcess(nullptr, destination.plane, nullptr, destination.pitch, source.plane, source.pitch), 2u);
    EXPECT_EQ(MPProcess(toYuv, destination.plane, nullptr, nullptr, source.plane, source.pitch), 2u);
    MPPDestroy(nullptr);
}

#if !defined(__SANITIZE_ADDRESS__) && defined(__x86_64__)
// Lowers the limit of address space until MPPCreate runs out of it, and expects the answer 4.
// AddressSanitizer reserves far more address space than it uses and does not get along with such a
// limit.
TEST(PostProcess, TellsWhenMemoryEnds) {
    const MPPFormat format = {kRgb24, 8, 8, nullptr};
    MPPParam param = {};
    // Tries a block stage before the single pixels, so memory can end with a handle half made.
    param.stageMode = 3;
    // Static memory is there before the limit falls and starts as null, so slots that the loop
    // never reaches can go to MPPDestroy.
    static MPPHandle handles[4000];
    int pages = 0;
    FILE* statistics = std::fopen("/proc/self/statm", "r");
    // The first number of statm is the size of the process in pages, 4096 bytes each on x86-64.
    ASSERT_TRUE(statistics && std::fscanf(statistics, "%d", &pages) == 1);
    std::fclose(statistics);
    rlimit before = {};
    getrlimit(RLIMIT_AS, &before);
    // Leaves 4 MiB for new handles. The hard limit stays, so that the old soft limit can be
    // restored.
    const rlimit tight = {static_cast<rlim_t>(pages) * 4096 + (4 << 20), before.rlim_max};
    ASSERT_EQ(setrlimit(RLIMIT_AS, &tight), 0);
    uint32_t result = 0;
    size_t made = 0;
    while (result == 0 && made < std::size(handles)) result = MPPCreate(&format, &format, &param, &handles[made++]);
    // Restored before the checks, which need memory of their own when they fail.
    setrlimit(RLIMIT_AS, &before);
    EXPECT_EQ(result, 4u);
    // `made` has already counted the failed call, so its slot is the one before.
    EXPECT_EQ(handles[made - 1], nullptr);
    for (MPPHandle handle : handles) MPPDestroy(handle);
}
#endif

// The point (5, 7) lies inside a chroma sample of 2 by 2 and the sides are odd, so the shift of
// the planes must round as the picture does.
TEST(PostProcess, TakesPlanesThatStartAtAPoint) {
    MPPParam mirrored = {};
    mirrored.rotate = 6;
    for (const uint32_t id : {kRgb24, kI420, 0x50000a11u, 0x50000010u, 0x70000002u, 0x70000003u}) {
        const Handle handle({id, 17, 13, nullptr}, {kRgb24, 17, 13, nullptr}, mirrored);
        GuardedPicture source(kRgb24, 17, 13), whole(id, 17, 13), part(id, {5, 7, 17, 13});
        source.fill(id);
        const Rect area = {5, 7, 17, 13};
        convert(handle, whole, source, &area);
        uint8_t* planes[3] = {};
        for (int c = 0; c < part.layout().components; ++c) {
            const int plane = part.layout().plane[c];
            // MPProcessEx wants the start of the pixel, not of the component, so the offset is
            // taken off. One component is enough for each plane.
            if (!planes[plane]) planes[plane] = &part.sample(c, 5, 7) - part.layout().offset[c];
        }
        const __tag_point at = {5, 7};
        ASSERT_EQ(MPProcessEx(handle, planes, &at, &area, part.pitch, source.plane, source.pitch), 0u);
        for (int c = 0; c < part.layout().components; ++c)
            for (int y = 7; y < 13; ++y)
                for (int x = 5; x < 17; ++x) ASSERT_EQ(part.sample(c, x, y), whole.sample(c, x, y)) << std::hex << id;
    }
}

TEST(PostProcess, SharesAHandleBetweenThreads) {
    MPPParam param = {};
    param.resample = kResampleBilinear;
    const Handle handle({kRgba, 301, 199, nullptr}, {kI420Full, 200, 160, nullptr}, param);
    struct Job {
        GuardedPicture source{kI420Full, 200, 160}, expected{kRgba, 301, 199}, destination{kRgba, 301, 199};
        bool right = true;
    } jobs[2];
    const auto run = [&](Job& job) {
        for (int i = 0; i < 20; ++i) {
            // Otherwise the result of the round before could hide a round that wrote nothing.
            job.destination.clear(0);
            convert(handle, job.destination, job.source);
            job.right = job.right && job.destination == job.expected;
        }
    };
    for (Job& job : jobs) {
        // Seeds 1 and 0 give the two jobs different pictures, so a mix-up between the threads
        // shows.
        job.source.fill(&job == jobs);
        convert(handle, job.expected, job.source);
    }
    std::thread other(run, std::ref(jobs[1]));
    run(jobs[0]);
    other.join();
    EXPECT_TRUE(jobs[0].right && jobs[1].right);
}

// Any ids, sizes, origins, clips and rectangles: nothing outside the clipped rectangle is written.
TEST(PostProcess, WritesOnlyInsideTheRectangle) {
    constexpr uint32_t kIds[] = {
        kRgb24,     kBgr24,     kRgba,      0x37004777, 0x17000777, kRgb565,    0x15001444, 0x15000333, 0x16000555,
        kI420,      0x50001a11, 0x50002801, 0x50000a10, 0x50003800, 0x50000813, 0x50000830, 0x50000010, 0x50000310,
        0x50000510, 0x50000600, 0x70000002, 0x70000003, 0x70000005, 0x70000008, 0x70000009, 0x64001000,
    };
    // ZEL_MUTATIONS sets the number of runs for a longer or shorter search.
    const char* count = std::getenv("ZEL_MUTATIONS");
    const int runs = count ? std::atoi(count) : 3000;
    const uint32_t palette[256] = {0xff, 0xff00, 0xff0000};
    for (int run = 0; run < runs; ++run) {
        // Seeded with the run, which the messages print, so a failure can be repeated.
        std::mt19937 random(run);
        const auto any = [&](int low, int high) { return low + static_cast<int>(random() % (high - low + 1)); };
        const uint32_t to = kIds[random() % std::size(kIds)];
        uint32_t from = kIds[random() % std::size(kIds)];
        // One source in 16 has a palette; a destination with one would be refused with 3.
        if (any(0, 15) == 0) from = any(0, 1) ? 0x43000000 : 0x41000000;
        const int sourceWidth = any(1, 50), sourceHeight = any(1, 50);
        // At least one time in three a side keeps the length of the source, so that loops for
        // equal sizes are reached as well.
        const int width = any(0, 2) ? any(1, 50) : sourceWidth, height = any(0, 2) ? any(1, 50) : sourceHeight;
        const int modes[] = {1, 2, 3, 4, 256};
        // A braced list is evaluated from left to right, so a seed gives the same parameters each
        // time. Adjustments up to 200 and alpha up to 300 go beyond the documented ranges.
        MPPParam param = {any(0, 2),
                          static_cast<uint32_t>(any(0, 7)),
                          any(0, 5),
                          modes[any(0, 4)],
                          static_cast<uint32_t>(any(0, 3)),
                          any(0, 1),
                          any(0, 1) ? 0 : any(-200, 200),
                          any(0, 1) ? 0 : any(-200, 200),
                          any(0, 1) ? 0 : any(-200, 200),
                          any(-9, 9),
                          any(-9, 9),
                          any(-9, 9),
                          any(-9, 9),
                          {},
                          static_cast<uint32_t>(any(0, 300))};
        const Rect sourceArea = {param.srcOrgX, param.srcOrgY, param.srcOrgX + sourceWidth,
                                 param.srcOrgY + sourceHeight};
        const Rect frame = {param.dstOrgX, param.dstOrgY, param.dstOrgX + width, param.dstOrgY + height};
        if (any(0, 2) == 0) {
            const Rect around = {sourceArea.left - 9, sourceArea.top - 9, sourceArea.right + 9, sourceArea.bottom + 9};
            param.srcClip = {any(around.left, around.right), any(around.top, around.bottom),
                             any(around.left, around.right), any(around.top, around.bottom)};
        }
        const Handle handle({to, width, height, nullptr}, {from, sourceWidth, sourceHeight, palette}, param);
        if (!handle) {
            // The ids and sizes are meant to be accepted, so a refusal must be 2, as for an empty
            // clip.
            EXPECT_EQ(handle.result(), 2u) << run;
            continue;
        }
        GuardedPicture source(from, sourceArea), destination(to, frame), before(to, frame);
        source.fill(run);
        destination.fill(~run);
        before.fill(~run);
        const Rect area = {any(frame.left - 9, frame.right), any(frame.top - 9, frame.bottom),
                           any(frame.left, frame.right + 9), any(frame.top, frame.bottom + 9)};
        convert(handle, destination, source, &area);

        const PixelLayout& layout = destination.layout();
        for (int y = frame.top; y < frame.bottom; ++y)
            for (int x = frame.left; x < frame.right; ++x)
                for (int c = 0; c < layout.components; ++c) {
                    // A chroma sample is written when any of its pixels is.
                    const int subX = layout.subX[c], subY = layout.subY[c];
                    // Origins go down to -9, where a plain division would round the wrong way: -3
                    // belongs to the sample that begins at -4.
                    const int left = static_cast<int>(floorDiv(x, subX)) * subX;
                    const int top = static_cast<int>(floorDiv(y, subY)) * subY;
                    // With halved chroma and area.left = 5, the sample over 4 and 5 counts as
                    // inside, since 4 + 2 > 5.
                    const bool inside =
                        left + subX > area.left && left < area.right && top + subY > area.top && top < area.bottom;
                    if (inside) continue;
                    ASSERT_EQ(destination.sample(c, x, y), before.sample(c, x, y))
                        << "run " << run << " at " << x << ' ' << y << " component " << c;
                }
    }
}

}  // namespace
}  // namespace postprocess
