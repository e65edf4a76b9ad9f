/*
 * Runs the same conversions through the portable loops and, on ARM, through generated code, then
 * compares the destinations byte by byte. The first test goes through the public calls: a handle
 * is made while one back end is selected and is then used for one picture. It also writes a
 * checksum per case to a text file, so that the lists of two builds can be compared. The ARM-only
 * tests plan single stages from random choices and run both routines on the same stage, or convert
 * rows at odd addresses and very wide rows.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <fstream>
#include <memory>
#include <random>
#include <vector>

#include "imagelib/postprocess/arm/arm.h"
#include "imagelib/postprocess/arm/conversion_cases.h"
#include "imagelib/postprocess/portable/portable.h"
#include "imagelib/postprocess/routine.h"
#include "imagelib/postprocess/runner.h"
#include "testing/guarded_picture.h"

// Generated code stores the bytes of the portable loops, in every kind of conversion, and touches nothing else. Where
// generated code can't run, what the portable loops store is written down all the same: both builds must agree.

namespace arm {

// Googletest finds this by argument-dependent lookup when it prints a case. The text also begins
// each line of the conversion list, so a change of wording here changes that list.
void PrintTo(const ConversionCase& c, std::ostream* out) {
    *out << std::hex << c.from << " to " << c.to << std::dec << ", " << c.sourceWidth << 'x' << c.sourceHeight << " to "
         << c.width << 'x' << c.height << ", rotate " << c.param.rotate << ", resample " << c.param.resample
         << ", stageMode " << c.param.stageMode << ", cpuLevel " << c.param.cpuLevel << ", dither " << c.param.dither
         << ", fit " << c.param.fitFlags << ", contrast " << c.param.contrast << ", area " << c.area.left << ' '
         << c.area.top << ' ' << c.area.right << ' ' << c.area.bottom << ", clip " << c.param.srcClip.left << ' '
         << c.param.srcClip.top << ' ' << c.param.srcClip.right << ' ' << c.param.srcClip.bottom;
}

namespace {

using postprocess::BackEnd;
using postprocess::GuardedPicture;

#ifdef __arm__
// Portable must stay first: convert() takes the first picture it makes as the expected one.
constexpr BackEnd kBackEnds[] = {BackEnd::Portable, BackEnd::Generated};
#else
constexpr BackEnd kBackEnds[] = {BackEnd::Portable};
#endif

// The back end is a global choice. It is switched just for MPPCreate and put back to Fastest, so
// handles of different back ends can be made one after the other.
struct Handle {
    Handle(const ConversionCase& c, BackEnd backEnd) {
        // The fixed seed gives the handles of a case the same colours, and being static keeps the
        // pointer passed to MPPCreate valid while they live.
        static const std::vector<uint32_t> palette = [] {
            std::mt19937 random(1);
            std::vector<uint32_t> colours(256);
            for (uint32_t& colour : colours) colour = random();
            return colours;
        }();
        postprocess::chooseBackEnd(backEnd);
        const MPPFormat destination = {c.to, c.width, c.height, nullptr};
        const MPPFormat source = {c.from, c.sourceWidth, c.sourceHeight, palette.data()};
        result = MPPCreate(&destination, &source, &c.param, &handle);
        postprocess::chooseBackEnd(BackEnd::Fastest);
    }
    ~Handle() { MPPDestroy(handle); }

    MPPHandle handle = nullptr;
    uint32_t result;
};

// Xor and multiply, wrapping at 32 bits, so the order of the bytes counts as well as their values.
// A first byte of 0xA5 turns 1 into 0xA4 * 0x01000193, which wraps to 0xA401022C.
uint32_t checksum(const GuardedPicture& picture) {
    uint32_t sum = 1;
    for (const std::span<const uint8_t> plane : picture.memory())
        for (const uint8_t byte : plane) sum = (sum ^ byte) * 0x01000193;
    return sum;
}

// Converts one filled source with each back end and reports differences as test failures. The
// return value is the checksum of the portable result, or 0 if a handle could not be made. Both
// pictures are placed at the origins of the parameters, because the area and the clip are given in
// those coordinates.
uint32_t convert(const ConversionCase& c, GuardedBlock::Side guard, uint32_t seed) {
    const MPPParam& p = c.param;
    GuardedPicture source(c.from, {p.srcOrgX, p.srcOrgY, p.srcOrgX + c.sourceWidth, p.srcOrgY + c.sourceHeight}, guard);
    source.fill(seed);
    const postprocess::Rect frame = {p.dstOrgX, p.dstOrgY, p.dstOrgX + c.width, p.dstOrgY + c.height};
    std::unique_ptr<GuardedPicture> expected;
    for (const BackEnd backEnd : kBackEnds) {
        auto made = std::make_unique<GuardedPicture>(c.to, frame, guard);
        // Both destinations start with the same bytes, so a store outside the area shows up as a
        // difference too.
        made->clear(0xA5);
        const Handle handle(c, backEnd);
        EXPECT_EQ(handle.result, kOk) << testing::PrintToString(c);
        if (handle.result != kOk) return 0;
        MPProcess(handle.handle, made->plane, &c.area, made->pitch, source.plane, source.pitch);
        // Empty only in the first round, where the picture is moved into it and becomes the
        // reference for the next.
        if (expected)
            EXPECT_TRUE(*made == *expected) << testing::PrintToString(c);
        else
            expected = std::move(made);
    }
    return checksum(*expected);
}

TEST(BackEnds, StoreTheSameBytes) {
    const std::vector<ConversionCase> cases = conversionCases();
    std::ofstream list(ZEL_FIXTURES "/../conversions.txt");
    uint32_t seed = 0;
    for (const ConversionCase& c : cases) {
        // The same seed is used for both guard positions, so the second call repeats the
        // conversion with the guard on the other side. Only the first checksum is listed.
        const uint32_t sum = convert(c, GuardedBlock::Behind, ++seed);
        convert(c, GuardedBlock::Before, seed);
        list << testing::PrintToString(c) << ": " << std::hex << sum << std::dec << '\n';
    }
    std::printf("%zu conversions\n", cases.size());
}

#ifdef __arm__

// Plans in whole blocks, with what only some loops do made likely: the same size, twice the size, dithering.
TEST(BackEnds, FollowTheSameWalks) {
    // kColorRgb565 stands here twice and is drawn twice as often as the others, 2 times in 16.
    constexpr uint32_t kWalkIds[] = {
        kColorRgb24,       kColorRgba32,      kColorRgb565,      kColorBgr555,
        kColorRgb565,      kColorGray8,       kColorYuvPlanar22, kColorYvuPlanar22 | 0x1000,
        kColorYuvPlanar12, kColorYuvPlanar21, kColorYuvPlanar11, kColorYuv422Code1 | 0x1000,
        kColorYuv422Code4, kColorYuv444Code2, kColorNv21,        kColorNv12 | 0x1000};
    // The environment can ask for more or fewer runs. The limits at the end of the test scale with
    // the number.
    const char* count = std::getenv("ZEL_MUTATIONS");
    const int runs = count ? std::atoi(count) : 3000;
    int seen[6] = {}, doubled = 0, dithered = 0, multiplied = 0;
    auto stage = std::make_unique<postprocess::Stage>();
    postprocess::StagePlan& plan = stage->plan;
    for (int run = 0; run < runs; ++run) {
        // Seeding with the run number lets a reported run be repeated alone. The draws depend on
        // their order, so a new call of any() changes what the later ones in that run give.
        std::mt19937 random(static_cast<uint32_t>(run));
        const auto any = [&](int low, int high) { return low + static_cast<int>(random() % (high - low + 1)); };
        const bool dithers = any(0, 3) == 0;
        const uint32_t from = kWalkIds[any(0, std::size(kWalkIds) - 1)];
        const uint32_t to = dithers ? kColorRgb565 : kWalkIds[any(0, std::size(kWalkIds) - 1)];
        // Relations 0 to 2 keep the size, 3 and 4 halve the source and 5 draws it freely. Sides
        // are multiples of 4 from 4 to 48, so half of one is still even: 12 becomes 6.
        const int width = 4 * any(1, 12), height = 4 * any(1, 12), relation = any(0, 5);
        MPPParam param = {};
        param.rotate = static_cast<uint32_t>(any(0, 7));
        param.resample = any(1, 2), param.cpuLevel = any(1, 4), param.dither = dithers;
        // An odd rotation swaps the sides, so the source is swapped beforehand to keep the
        // relation of the sizes.
        int sourceWidth = param.rotate & 1 ? height : width, sourceHeight = param.rotate & 1 ? width : height;
        if (relation == 3 || relation == 4) sourceWidth /= 2, sourceHeight /= 2;
        if (relation == 5) sourceWidth = any(1, 70), sourceHeight = any(1, 70);
        // The stage is reused by all runs, so the plan of the previous one has to go first.
        plan = {};
        int32_t fitAlign = 0;
        ASSERT_EQ(postprocess::planStage({to, width, height, nullptr}, {from, sourceWidth, sourceHeight, nullptr},
                                         param, std::min(any(1, 4), 3), fitAlign, plan),
                  kOk);
        if (isFixed(plan.loop)) continue;
        ++seen[static_cast<int>(plan.loop)];
        doubled += plan.walk.doubled, dithered += plan.walk.carriesError, multiplied += plan.walk.multiplies;

        GuardedPicture source(from, sourceWidth, sourceHeight), ours(to, width, height), theirs(to, width, height);
        source.fill(static_cast<uint32_t>(run));
        ours.clear(1), theirs.clear(1);
        // Both back ends write to the same routine of the stage. The portable one must therefore
        // have run before compile() replaces it, and the code block is freed before the next run.
        ASSERT_EQ(postprocess::portable::select(plan, stage->routine), kOk);
        postprocess::runStage(*stage, {theirs.plane, theirs.pitch, source.plane, source.pitch}, plan.dstFrame);
        ASSERT_EQ(compile(plan, stage->routine), kOk);
        postprocess::runStage(*stage, {ours.plane, ours.pitch, source.plane, source.pitch}, plan.dstFrame);
        MCodeFree(stage->routine.code);
        ASSERT_TRUE(ours == theirs) << "run " << run << std::hex << ": " << from << " to " << to << std::dec
                                    << ", loop " << static_cast<int>(plan.loop) << ", rotate " << param.rotate << ", "
                                    << sourceWidth << 'x' << sourceHeight << " to " << width << 'x' << height;
    }
    // Guards against draws that miss a loop: with 3000 runs each must be planned more than 10
    // times, and each special kind more than 3 times.
    for (const int loop : seen) EXPECT_GT(loop, runs / 300);
    for (const int kind : {doubled, dithered, multiplied}) EXPECT_GT(kind, runs / 1000);
}

// Rows of callers may begin anywhere.
TEST(BackEnds, ReadAndWriteOddAddresses) {
    constexpr int kWidth = 9, kHeight = 5;
    // 37 bytes, one more than nine 4-byte pixels. Starting at byte 1, the rows begin at 1, 38, 75,
    // 112 and 149, which covers all four remainders of a division by 4.
    constexpr int32_t kPitch[3] = {4 * kWidth + 1, 0, 0};
    for (const uint32_t from : {kColorRgb565, kColorRgba32, kColorArgb32, kColorRgb666})
        for (const uint32_t to : {kColorBgr555, kColorRgb565, kColorRgba32, kColorRgb666}) {
            // The destinations are copied while the source is still all zeros. They are compared
            // whole, including the byte before the first row and those between rows.
            std::vector<uint8_t> source(kPitch[0] * kHeight + 1), made[2] = {source, source};
            for (size_t i = 0; i < source.size(); ++i) source[i] = static_cast<uint8_t>(i * 73);
            for (const BackEnd backEnd : kBackEnds) {
                const Handle handle({from, to, kWidth, kHeight, kWidth, kHeight, {}, {}}, backEnd);
                // These arrays hide the format ids of the same names inside the loop. The index is
                // 0 for Portable and 1 for Generated.
                uint8_t* const to[3] = {made[backEnd == BackEnd::Generated].data() + 1};
                const uint8_t* const from[3] = {source.data() + 1};
                ASSERT_EQ(MPProcess(handle.handle, to, nullptr, kPitch, from, kPitch), kOk);
            }
            EXPECT_EQ(made[0], made[1]) << std::hex << from << " to " << to;
        }
}

// A JPEG may have 65,535 pixels a side.
TEST(BackEnds, TakeVeryWidePictures) {
    // Once at full width and once reduced to 100, where about 655 source pixels fall to one of the
    // destination.
    for (const int32_t width : {65535, 100})
        for (const int32_t resample : {1, 2}) {
            ConversionCase wide = {kColorYuvPlanar22, kColorRgb24, 65535, 2, width, 2, {}, {0, 0, width, 2}};
            wide.param.resample = resample;
            convert(wide, GuardedBlock::Behind, 1);
        }
}

#endif

}  // namespace
}  // namespace arm
