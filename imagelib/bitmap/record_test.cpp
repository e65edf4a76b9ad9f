/*
 * Tests the bitmap record and the small functions around it. Tables of cases pin how memory is
 * laid out, which pitches are accepted and what a fill writes for each listed colour id; other
 * tests cover the logo, the narrowing of error codes, rectangles and the copying of streams. Many
 * expectations rest on new bitmaps being all zero: whatever isn't zero afterwards was drawn by the
 * call under test.
 */
#include <algorithm>
#include <cstring>
#include <span>
#include <vector>

#include "imagelib/bitmap/results.h"
#include "imagelib/bitmap/test_bitmap.h"
#include "testing/folder.h"
#include "testing/full_disk.h"
#include "testing/picture.h"
#include "testing/stream.h"

namespace {

// What MdBitmapAlloc must make of a record without pitches. Pitches not listed are 0 and compared
// too, so a packed bitmap must leave the other two at 0.
struct Layout {
    const char* why;
    uint32_t colorId;
    int32_t width, height;
    int32_t pitches[3];
    ptrdiff_t plane1, plane2;  // behind plane 0; 0 for none
};
// Lines of RGB round up to 4 bytes: 3 pixels of 24 bits take 9, so 12. Grey and planar YUV round
// both sides up to 16 first: 1 x 1 in 4:2:0 gets 16 x 16 = 256 bytes of luma, then 8 x 8 = 64 of
// chroma, so the last plane starts at 320. The two interleaved ones share their chroma lines, with
// U and V one byte apart.
constexpr Layout kLayouts[] = {
    {"a line of 16 bits fills up to 4 bytes", kColorRgb565, 3, 2, {8}, 0, 0},
    {"24 bits", kColorBgr24, 3, 2, {12}, 0, 0},
    {"18 of 24 bits", kColorRgb666, 5, 1, {16}, 0, 0},
    {"32 bits", kColorRgba32, 3, 2, {12}, 0, 0},
    {"indices", kColorIndex8, 17, 9, {20}, 0, 0},
    {"grey has room for whole blocks", kColorGray8, 17, 9, {32}, 0, 0},
    {"packed 4:2:2", kColorYuv422Code6, 3, 2, {8}, 0, 0},
    {"4:4:4", 0x50001800, 17, 9, {32, 32, 32}, 32 * 16, 2 * 32 * 16},
    {"4:2:2", kColorYuvPlanar21, 17, 9, {32, 16, 16}, 32 * 16, (32 + 16) * 16},
    {"4:1:1", kColorYuvPlanar41, 17, 9, {32, 8, 8}, 32 * 16, (32 + 8) * 16},
    {"4:4:0", kColorYuvPlanar12, 17, 9, {32, 32, 32}, 32 * 16, 32 * 24},
    {"a quarter of the lines", kColorYuvPlanar14, 17, 17, {32, 32, 32}, 32 * 32, 32 * 40},
    {"the smallest 4:2:0", kColorYuvPlanar22, 1, 1, {16, 8, 8}, 256, 320},
    {"V as the second plane", kColorYvuPlanar22, 1, 1, {16, 8, 8}, 256, 320},
    {"V first", kColorNv21, 10, 10, {16, 16, 16}, 257, 256},
    {"U first", 0x70001003, 10, 10, {16, 16, 16}, 256, 257},
};

}  // namespace

TEST(Bitmap, LaysOutEveryColourId) {
    for (const Layout& c : kLayouts) {
        TestBitmap bitmap(c.colorId, c.width, c.height);
        EXPECT_EQ(std::memcmp(bitmap.pitch, c.pitches, sizeof c.pitches), 0) << c.why;
        EXPECT_EQ(bitmap.plane[1] ? bitmap.plane[1] - bitmap.plane[0] : 0, c.plane1) << c.why;
        EXPECT_EQ(bitmap.plane[2] ? bitmap.plane[2] - bitmap.plane[0] : 0, c.plane2) << c.why;
        EXPECT_EQ(MdBitmapFree(&bitmap), kOk);
        EXPECT_TRUE(bitmap.isEmpty()) << c.why;
    }
}

TEST(Bitmap, ComesClearedWhateverItsMemoryHeldBefore) {
    // The sides reach each branch of allocateCleared. 100 takes 30,000 bytes and 4000 takes 48 MB,
    // and both rely on MMemAllocZero; 1500 and 2500, at 6.75 and 18.75 MB, lie between its limits
    // of 4 and 32 MiB and are cleared by memset.
    for (const int32_t side : {100, 1500, 2500, 4000}) {
        const auto bytesOf = [](const MBITMAP& bitmap) { return size_t(bitmap.pitch[0]) * bitmap.height; };
        {
            // Goes at the end of this block, so that the next bitmap may get the same memory, now
            // full of 255.
            TestBitmap used(kColorBgr24, side, side);
            std::memset(used.plane[0], 255, bytesOf(used));
        }
        const TestBitmap bitmap(kColorBgr24, side, side);
        const std::span bytes(bitmap.plane[0], bytesOf(bitmap));
        EXPECT_TRUE(std::ranges::all_of(bytes, [](uint8_t byte) { return byte == 0; })) << side;
    }
}

TEST(Bitmap, KeepsPitchesThatTheLinesFitInto) {
    // The last two fields are what the record holds after the call; a refused one keeps what it
    // had. Three pixels of packed 4:2:2 need two pairs, 8 bytes, so 6 is too narrow. Planar
    // pitches count only if all three are set. 32768 * 4 * 16384 is 2^31, one more than INT32_MAX.
    const struct {
        const char* why;
        MBITMAP bitmap;
        uint32_t result;
        int32_t pitch, chromaPitch;
    } kCases[] = {
        {"wider", {kColorBgr24, 3, 2, {100}, {}}, kOk, 100, 0},
        {"too narrow", {kColorBgr24, 3, 2, {8}, {}}, kBadArgument, 8, 0},
        {"half a pair of pixels", {kColorYuv422Code6, 3, 16, {6}, {}}, kBadArgument, 6, 0},
        {"backwards", {kColorBgr24, 3, 2, {-12}, {}}, kBadArgument, -12, 0},
        {"all three", {kColorYuvPlanar22, 10, 10, {64, 32, 48}, {}}, kOk, 64, 32},
        {"one of three counts for nothing", {kColorYuvPlanar22, 10, 10, {64}, {}}, kOk, 16, 8},
        {"chroma too narrow", {kColorYuvPlanar22, 10, 10, {64, 4, 32}, {}}, kBadArgument, 64, 4},
        {"2 GB", {kColorRgba32, 32768, 16384, {}, {}}, kNoMemory, 0, 0},
        {"far beyond", {kColorRgba32, INT32_MAX, INT32_MAX, {}, {}}, kNoMemory, 0, 0},
        {"no width", {kColorBgr24, 0, 2, {}, {}}, kUnsupported, 0, 0},
        {"no such bitmap", {kColorYuvPlanar24, 10, 10, {}, {}}, kUnsupported, 0, 0},
    };
    for (const auto& c : kCases) {
        MBITMAP bitmap = c.bitmap;
        EXPECT_EQ(MdBitmapAlloc(&bitmap), c.result) << c.why;
        EXPECT_EQ(bitmap.plane[0] != nullptr, c.result == kOk) << c.why;
        EXPECT_EQ(bitmap.pitch[0], c.pitch) << c.why;
        EXPECT_EQ(bitmap.pitch[1], c.chromaPitch) << c.why;
        MdBitmapFree(&bitmap);
    }
}

TEST_F(BitmapTest, FillsInEveryColourId) {
    // Only the bytes listed are compared, so for planar YUV just the luma. Half of white comes to
    // 126 per byte, which 565 cuts to 120, 124 and 120: the fields 15, 31 and 15, or 0x7BEF,
    // stored low byte first.
    const struct {
        uint32_t colorId, color;
        int32_t opacity;
        std::vector<uint8_t> pixel;
    } kCases[] = {
        {kColorBgr24, 0xFF0000, 100, {0xFF, 0, 0}},
        {kColorRgb24, 0xFF0000, 100, {0, 0, 0xFF}},
        {kColorRgb565, 0xFF0000, 100, {0, 0xF8}},
        {kColorBgr565, 0xFF0000, 100, {0x1F, 0}},
        {kColorBgra32, 0x010203, 100, {1, 2, 3, 255}},
        {kColorRgba32, 0x010203, 100, {3, 2, 1, 255}},
        {kColorBgr24, 0xFFFFFF, 50, {126, 126, 126}},
        {kColorRgba32, 0xFFFFFF, 50, {126, 126, 126, 255}},
        {kColorRgb565, 0xFFFFFF, 50, {0xEF, 0x7B}},
        {kColorYuvPlanar22, 0xFFFFFF, 100, {231}},
        {0x50001811, 0xFFFFFF, 100, {252}},
    };
    for (const auto& c : kCases) {
        TestBitmap bitmap(c.colorId, 6, 6);
        const __tag_rect rect = {2, 2, 100, 4};
        ASSERT_EQ(MdBitmapFillColor(manager, &bitmap, c.color, &rect, nullptr, c.opacity), kOk);
        for (int y = 0; y < 6; ++y)
            for (int x = 0; x < 6; ++x) {
                const bool inside = x >= 2 && (y == 2 || y == 3);
                const std::vector<uint8_t> expected = inside ? c.pixel : std::vector<uint8_t>(c.pixel.size());
                const std::vector<uint8_t> found(bitmap.at(x, y), bitmap.at(x, y) + c.pixel.size());
                EXPECT_EQ(found, expected) << std::hex << c.colorId << " at " << x << ", " << y;
            }
    }
}

TEST_F(BitmapTest, FillsUnderAMask) {
    TestBitmap mask(kColorGray8, 2, 1);
    mask.plane[0][1] = 255;
    const __tag_rect all = {0, 0, 3, 1};
    for (const uint32_t colorId : {kColorBgr24, kColorBgra32}) {
        TestBitmap bitmap(colorId, 3, 1);
        bitmap.at(1, 0)[0] = 77;
        ASSERT_EQ(MdBitmapFillColor(manager, &bitmap, 0xFFFFFF, &all, &mask, 100), kOk);
        EXPECT_EQ(bitmap.at(0, 0)[0], 251);
        EXPECT_EQ(bitmap.at(1, 0)[0], 77) << "255 protects";
        EXPECT_EQ(bitmap.at(2, 0)[0], 255) << "the mask ends before";
        // For 24 bits this reads the padding of the line, as 3 pixels end at byte 9 of 12.
        EXPECT_EQ(bitmap.at(2, 0)[3], 0) << "alpha stays, where there is one";
    }
}

TEST_F(BitmapTest, FillsNothingOutside) {
    TestBitmap yuv(kColorYuvPlanar22, 6, 6), rgb(kColorBgr24, 6, 6), indices(kColorIndex8, 6, 6);
    const __tag_rect narrow = {2, 0, 3, 6}, odd = {1, 1, 5, 5}, beside = {10, 10, 20, 20}, before = {-9, -9, -3, -3};
    // The results fit edges that both go down to even numbers: 2 to 3 becomes 2 to 2, which is
    // empty, and 1 to 5 becomes 0 to 4.
    EXPECT_EQ(MdBitmapFillColor(manager, &yuv, 0xFFFFFF, &narrow, nullptr, 100), kOk);
    EXPECT_EQ(yuv.at(2, 0)[0], 0);
    EXPECT_EQ(MdBitmapFillColor(manager, &yuv, 0xFFFFFF, &odd, nullptr, 100), kOk);
    EXPECT_NE(yuv.at(0, 0)[0], 0) << "grown to even coordinates";
    EXPECT_EQ(yuv.at(4, 4)[0], 0);
    EXPECT_EQ(MdBitmapFillColor(manager, &rgb, 0xFFFFFF, &beside, nullptr, 100), kOk);
    EXPECT_EQ(MdBitmapFillColor(manager, &rgb, 0xFFFFFF, &before, nullptr, 100), kOk);
    EXPECT_EQ(std::vector<uint8_t>(rgb.plane[0], rgb.plane[0] + 6 * rgb.pitch[0]),
              std::vector<uint8_t>(size_t(6 * rgb.pitch[0])));
    EXPECT_EQ(MdBitmapFillColor(manager, &indices, 0, &odd, nullptr, 100), kUnsupported);
    EXPECT_EQ(MdBitmapFillColor(manager, &rgb, 0, &odd, &rgb, 100), kBadArgument) << "no mask";
}

TEST(Logo, StaysWithinTheBitmap) {
    for (const uint32_t colorId : {kColorRgb565, kColorRgb24, kColorAbgr32}) {
        TestBitmap bitmap(colorId, 100, 50);
        // A position off the bitmap is accepted, and the logo has to land inside all the same.
        EXPECT_EQ(MdUtilsAddLogo(&bitmap, -5, 1000), kOk);
        // The start values lie past each other, so that a bitmap without a logo fails the last
        // check.
        int32_t first = 50, last = -1;
        for (int32_t y = 0; y < 50; ++y)
            for (int32_t x = 0; x < bitmap.pitch[0]; ++x)
                if (bitmap.plane[0][y * bitmap.pitch[0] + x]) first = std::min(first, y), last = y;
        EXPECT_GE(first, 30);
        EXPECT_LT(last, 48);
        EXPECT_GT(last, first) << "something is drawn";
    }
    TestBitmap narrow(kColorRgb24, 62, 40);
    EXPECT_EQ(MdUtilsAddLogo(&narrow, 0, 0), kBadArgument);
}

TEST(Results, KeepOnlyTheCodesOfTheirFamily) {
    EXPECT_EQ(narrowed(kReadFailed, g_dwLoadReturn), kReadFailed);
    EXPECT_EQ(narrowed(0x8010, g_dwLoadReturn), kBadArgument);
    EXPECT_EQ(narrowed(kOk, g_dwLoadReturn), kOk);
    // With a count of 0 even a code that is in the list becomes the first one.
    EXPECT_EQ(MdUtilConvertErrorCode(kNoMemory, g_dwLoadReturn, 0), kBadArgument);
}

TEST(Rect, IsValidInsideOnly) {
    // Right and bottom are exclusive, so 10 fits into 10. In the last case right - left would wrap
    // round to 1 and look like a width, so a test for emptiness can't rest on that difference.
    const struct {
        __tag_rect rect;
        uint32_t valid;
    } kCases[] = {{{0, 0, 10, 10}, 1},
                  {{0, 0, 11, 10}, 0},
                  {{5, 5, 5, 8}, 0},
                  {{-1, 0, 5, 5}, 0},
                  {{INT32_MAX, 0, INT32_MIN, 5}, 0}};
    for (const auto& c : kCases) EXPECT_EQ(MdUtilIsRectValid(&c.rect, 10, 10), c.valid) << c.rect.left;
}

TEST(CopyStream, TellsWhatWasLost) {
    const TestStream source("some bytes"), target, empty;
    // The copy must start at the beginning wherever the source stands.
    MStreamSeek(source.handle, kFromStart, 5);
    EXPECT_EQ(MdUtilCopyStream(source.handle, target.handle), kOk);
    EXPECT_EQ(target.content(), "some bytes");
    EXPECT_EQ(MdUtilCopyStream(empty.handle, target.handle), kOk);
    EXPECT_EQ(target.content(), "some bytes");
    char room[4];
    const MStreamHandle small = MStreamOpenFromMemoryBlock(room, sizeof room);
    EXPECT_EQ(MdUtilCopyStream(source.handle, small), kWriteFailed);
    MStreamClose(small);

    const TestFolder folder;
    // The file is opened before the disk is limited, so the failure has to come from the copy.
    const MStreamHandle file = MStreamOpenFromFileS((folder / "copy").c_str(), kOpenEmpty);
    const FullDisk disk(4);
    EXPECT_EQ(MdUtilCopyStream(source.handle, file), kWriteFailed);
    MStreamClose(file);
}
