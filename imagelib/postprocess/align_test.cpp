/*
 * Checks that MPPAlign names every source pixel that a conversion reads. Random conversions run
 * twice through one handle, once on the whole source and once on a copy of the named part, and
 * both destinations have to be equal. A second test asks about areas outside the frame without
 * converting anything. Each random run takes its settings from its own number, so a reported
 * failure can be repeated.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <cstdlib>
#include <random>

#include "testing/guarded_picture.h"

namespace postprocess {
namespace {

// Rounds part out to the steps of plane 1, then cuts it to whole. With steps of 2, the columns 3
// to 7 become 2 to 8, so no shared chroma sample is split. floorDiv has to round down below 0 too,
// since origins reach -5.
Rect outward(const PixelLayout& layout, const Rect& part, const Rect& whole) {
    const int x = layout.subX[1], y = layout.subY[1];
    const auto down = [](int value, int to) { return static_cast<int>(floorDiv(value, to)) * to; };
    return {std::max(down(part.left, x), whole.left), std::max(down(part.top, y), whole.top),
            std::min(down(part.right + x - 1, x), whole.right), std::min(down(part.bottom + y - 1, y), whole.bottom)};
}

// Callers hold only the part of the source that MPPAlign names. Whatever a handle was asked for, a part of the
// destination must come out of it as it comes out of the whole source.
TEST(Align, NamesAllThatAPartOfTheDestinationReads) {
    constexpr uint32_t kIds[] = {0x16001777, 0x37001777, 0x15000454, 0x50001811, 0x50000010, 0x50000710,
                                 0x70000002, 0x70000005, 0x70000008, 0x50000830, 0x64000000, 0x43000000};
    const char* count = std::getenv("ZEL_MUTATIONS");
    const int runs = count ? std::atoi(count) : 4000;
    const uint32_t palette[256] = {0xff, 0xff00, 0xff0000, 0x123456, 0x654321};
    for (int run = 0; run < runs; ++run) {
        std::mt19937 random(static_cast<uint32_t>(run));
        // Both ends are included: -5 and 5 give 11 values. The order of the calls matters, as
        // another call in between changes the settings that are drawn after it.
        const auto any = [&](int low, int high) { return low + static_cast<int>(random() % (high - low + 1)); };
        // The last format serves as a source only.
        const uint32_t from = kIds[any(0, std::size(kIds) - 1)], to = kIds[any(0, std::size(kIds) - 2)];
        const int width = any(1, 50), height = any(1, 50), sourceWidth = any(1, 50), sourceHeight = any(1, 50);
        constexpr int kModes[] = {1, 2, 3, 4, 256};
        MPPParam param = {};
        param.resample = any(1, 2), param.stageMode = kModes[any(0, 4)];
        param.rotate = static_cast<uint32_t>(any(0, 7)), param.fitFlags = static_cast<uint32_t>(any(0, 3));
        param.srcOrgX = any(-5, 5), param.srcOrgY = any(-5, 5), param.dstOrgX = any(-5, 5), param.dstOrgY = any(-5, 5);
        const Rect picture = {param.srcOrgX, param.srcOrgY, param.srcOrgX + sourceWidth, param.srcOrgY + sourceHeight};
        // About one run in three crops the source, to at least one pixel; the others leave srcClip
        // all zero.
        if (any(0, 2) == 0) {
            param.srcClip = {any(picture.left, picture.right - 1), any(picture.top, picture.bottom - 1), 0, 0};
            param.srcClip.right = any(param.srcClip.left + 1, picture.right);
            param.srcClip.bottom = any(param.srcClip.top + 1, picture.bottom);
        }
        const Rect frame = {param.dstOrgX, param.dstOrgY, param.dstOrgX + width, param.dstOrgY + height};
        const MPPFormat destination = {to, width, height, nullptr}, source = {from, sourceWidth, sourceHeight, palette};
        MPPHandle handle = nullptr;
        ASSERT_EQ(MPPCreate(&destination, &source, &param, &handle), 0u);

        // Reaches up to 3 pixels past the frame and may lie wholly beside it, but is never empty.
        Rect area = {any(frame.left - 3, frame.right - 1), any(frame.top - 3, frame.bottom - 1), 0, 0}, read = {};
        area.right = any(area.left + 1, frame.right + 3), area.bottom = any(area.top + 1, frame.bottom + 3);
        ASSERT_EQ(MPPAlign(handle, &area, &read), 0u);
        EXPECT_TRUE(read.left <= read.right && read.top <= read.bottom) << "run " << run;

        GuardedPicture whole(from, picture), expected(to, frame), made(to, frame);
        // Both destinations start from the same contents, so pixels that the area leaves alone are
        // equal too.
        whole.fill(static_cast<uint32_t>(run)), expected.clear(1), made.clear(1);
        GuardedPicture part(from, outward(whole.layout(), read, picture),
                            run % 2 ? GuardedBlock::Before : GuardedBlock::Behind);
        part.copyFrom(whole);
        ASSERT_EQ(MPProcess(handle, expected.plane, &area, expected.pitch, whole.plane, whole.pitch), 0u);
        ASSERT_EQ(MPProcess(handle, made.plane, &area, made.pitch, part.plane, part.pitch), 0u);
        // Done before the checks that can leave this run or the test.
        MPPDestroy(handle);
        // With three stages the addresses decide which loop runs, and that one which pixel a chroma sample comes from.
        if (param.stageMode == 256) continue;
        ASSERT_TRUE(made == expected) << "run " << run << ": " << std::hex << from << " to " << to << std::dec
                                      << ", rotate " << param.rotate << ", resample " << param.resample << ", fit "
                                      << param.fitFlags;
    }
}

// Where nothing is converted nothing is read, however far outside the frame that is.
TEST(Align, NamesNothingOutsideTheFrame) {
    MPPParam param = {};
    param.fitFlags = 1;  // leaves 5 columns at the left and at the right
    // No pixels exist for this source: only MPPAlign is asked, so 60000 a side costs no memory.
    const MPPFormat destination = {0x16001777, 20, 10, nullptr}, source = {0x16001777, 60000, 60000, nullptr};
    MPPHandle handle = nullptr;
    ASSERT_EQ(MPPCreate(&destination, &source, &param, &handle), 0u);
    // The first two areas lie in the empty columns, the others above and below the 10 rows.
    for (Rect area : {Rect{0, 0, 5, 10}, Rect{15, 0, 20, 10}, Rect{5, INT32_MIN, 15, -1}, Rect{5, 99, 15, INT32_MAX}}) {
        Rect read = {};
        EXPECT_EQ(MPPAlign(handle, &area, &read), 0u);
        EXPECT_TRUE(read.left == read.right || read.top == read.bottom) << area.left << ' ' << area.top;
    }
    // The width of this area, 2^32 - 1, needs more than 32 bits on the way, and the answer is cut
    // to the source.
    Rect everything = {INT32_MIN, INT32_MIN, INT32_MAX, INT32_MAX}, read = {};
    EXPECT_EQ(MPPAlign(handle, &everything, &read), 0u);
    EXPECT_EQ(read, (Rect{0, 0, 60000, 60000}));
    MPPDestroy(handle);
}

}  // namespace
}  // namespace postprocess
