/*
 * Runs GIF fixtures through seven ways of loading a bitmap and compares the pixels with stored
 * RGBA pictures. kKinds describes the files and kLoads the loads; expectedPixel turns a stored
 * pixel, its place and the load into the bytes that must appear. Bitmaps for these comparisons
 * start out filled with a known byte, so pixels that a load leaves alone can be told from painted
 * ones. Further tests cover shrinking, file properties, registration, animations, frames that miss
 * the screen, and mutated files.
 */
#include <cstring>

#include "gifcodec/gifcodec.h"
#include "gifcodec/test_frames.h"
#include "imagelib/bitmap/bitmap.h"
#include "imagelib/bitmap/test_bitmap.h"
#include "platform/bytes.h"
#include "testing/mutate.h"

// Files of other programs through every load, held against what ImageMagick shows of them.

namespace {

// "offset" stands for gif_offset.gif, which is loaded, and gif_offset.rgba, which holds the pixels
// of its whole screen. Right and bottom of the frame are exclusive: {7, 12, 71, 60} is 64 by 48
// pixels inside a screen of 80 by 70.
struct Kind {
    const char* name;
    __tag_size screen;
    __tag_rect frame;
};
constexpr __tag_rect kWhole = {0, 0, 64, 48};
constexpr Kind kKinds[] = {
    {"plain", {64, 48}, kWhole},           {"interlaced", {64, 48}, kWhole}, {"local_table", {64, 48}, kWhole},
    {"two_colours", {64, 48}, kWhole},     {"87a", {64, 48}, kWhole},        {"transparent", {64, 48}, kWhole},
    {"offset", {80, 70}, {7, 12, 71, 60}},
};

// What shows where the picture has no colour, in bitmaps without alpha and around the frame.
enum class Ground { kWhite, kKept };
// Neither 0 nor 255, so kept pixels differ from white ground and from the zeros of a transparent
// pixel with alpha.
constexpr uint8_t kKeptByte = 77;

// The two grounds can differ: MdBitmapLoadWithAlphaTrans whitens the transparent pixels inside the
// frame but leaves alone what lies outside it. Loads with takesAlpha false are tried with 24 bits
// only.
struct Load {
    const char* name;
    Ground holes, around;
    bool takesAlpha;
    Result (*run)(ZMCMHandle, MStreamHandle, MBITMAP*);
};

// This load takes a size and a rectangle, so the size is read from the stream first. The rectangle
// covers the whole picture, which makes the result comparable with that of the other loads.
Result loadWholeAsCrop(ZMCMHandle manager, MStreamHandle stream, MBITMAP* bitmap) {
    MImgFileInfo info = {};
    ZEL_TRY(MdGetImgFileInfo(manager, stream, &info));
    const __tag_rect all = {0, 0, int32_t(info.width), int32_t(info.height)};
    return MdBitmapLoadFilewithCrop(manager, stream, all.right, all.bottom, &all, bitmap);
}

// FramesNeedNotFitTheScreen picks entries 0 and 6 by their index, MdBitmapLoad and MdUtilsLoad. A
// new entry belongs at the end, or those numbers have to change too.
constexpr Load kLoads[] = {
    {"MdBitmapLoad", Ground::kWhite, Ground::kWhite, true,
     [](auto manager, auto stream, auto* bitmap) { return MdBitmapLoad(manager, stream, 0, bitmap); }},
    {"MdBitmapLoadWithAlphaTrans", Ground::kWhite, Ground::kKept, true,
     [](auto manager, auto stream, auto* bitmap) {
         return MdBitmapLoadWithAlphaTrans(manager, stream, 0, bitmap, 255);
     }},
    {"MdBitmapLoadWithTransColor", Ground::kKept, Ground::kKept, true,
     [](auto manager, auto stream, auto* bitmap) { return MdBitmapLoadWithTransColor(manager, stream, 0, bitmap); }},
    {"MdBitmapLoadFast", Ground::kWhite, Ground::kWhite, true,
     [](auto manager, auto stream, auto* bitmap) { return MdBitmapLoadFast(manager, stream, 0, bitmap); }},
    {"MdBitmapLoadFilewithCrop", Ground::kWhite, Ground::kWhite, false, loadWholeAsCrop},
    {"MdBitmapLoadWithFitMode", Ground::kKept, Ground::kKept, false,
     [](auto manager, auto stream, auto* bitmap) {
         return MdBitmapLoadWithFitMode(manager, stream, 0, bitmap, kFitFill, 0);
     }},
    {"MdUtilsLoad", Ground::kWhite, Ground::kWhite, true,
     [](auto manager, auto stream, auto* bitmap) { return MdUtilsLoad(manager, stream, 0, bitmap); }},
};

// Registers the components before each test. GifRegister below uses the plain BitmapTest instead,
// because it needs a manager that doesn't know GIF yet.
class GifLoad : public BitmapTest {
protected:
    GifLoad() { EXPECT_EQ(MGifCodec_Register(manager), kOk); }

    // A bitmap that holds something already.
    struct Canvas : TestBitmap {
        Canvas(uint32_t color, __tag_size size) : TestBitmap(color, size.cx, size.cy) {
            // Replaces whatever the base class put there, padding at the ends of the rows
            // included.
            std::memset(plane[0], kKeptByte, size_t(pitch[0]) * size_t(height));
        }
    };
};

// Blue, green, red and, with 32 bits, alpha.
std::vector<uint8_t> expectedPixel(const uint8_t* rgba, bool inFrame, const Load& load, bool alpha) {
    // The ground has one value in all channels, alpha too: around the frame, a pixel of 32 bits is
    // four times 255 or four times 77.
    const auto ground = [&](Ground kind) {
        return std::vector<uint8_t>(alpha ? 4 : 3, kind == Ground::kWhite ? 255 : kKeptByte);
    };
    if (!inFrame) return ground(load.around);
    // With alpha, a transparent pixel must be all zeros, whatever load.holes says; that field
    // matters for 24 bits only.
    if (!rgba[3]) return alpha ? std::vector<uint8_t>(4, 0) : ground(load.holes);
    // The fixture has red first and the bitmap blue first: {10, 20, 30, 255} becomes {30, 20, 10},
    // followed by 255 if there is alpha.
    std::vector<uint8_t> pixel = {rgba[2], rgba[1], rgba[0]};
    if (alpha) pixel.push_back(255);
    return pixel;
}

}  // namespace

// The bitmap has exactly the size of the file's screen, so nothing is scaled and pixels compare
// one to one.
TEST_F(GifLoad, EveryLoadShowsWhatOthersShow) {
    for (const Kind& kind : kKinds) {
        const std::vector<uint8_t> shown = readFixture(std::string("gif_") + kind.name + ".rgba");
        const TestStream file(fixture(std::string("gif_") + kind.name + ".gif"));
        for (const Load& load : kLoads)
            for (const uint32_t color : {kColorBgr24, kColorBgra32}) {
                const bool alpha = color == kColorBgra32;
                if (alpha && !load.takesAlpha) continue;
                SCOPED_TRACE(std::string(load.name) + " of " + kind.name + (alpha ? ", 32 bits" : ", 24 bits"));
                const Canvas bitmap(color, kind.screen);
                // The load gets a copy of the record. Whatever it changes in the fields, the loops
                // below still use the size and pitch that the canvas was made with.
                MBITMAP record = bitmap;
                ASSERT_EQ(load.run(manager, file.handle, &record), kOk);
                int wrong = 0;
                for (int32_t y = 0; y < bitmap.height; ++y)
                    for (int32_t x = 0; x < bitmap.width; ++x) {
                        const __tag_rect& frame = kind.frame;
                        const bool inFrame = x >= frame.left && x < frame.right && y >= frame.top && y < frame.bottom;
                        // The stored picture covers the screen and not just the frame, so x and y
                        // need no shift by the frame's corner. In "offset", pixel (10, 2) starts
                        // at byte 4 * (2 * 80 + 10) = 680.
                        const auto expected =
                            expectedPixel(&shown[4 * size_t(y * bitmap.width + x)], inFrame, load, alpha);
                        // Compares as many bytes as expectedPixel returned, three or four. Wrong
                        // pixels are only counted, so a bad load gives one message instead of
                        // thousands.
                        wrong += !std::equal(expected.begin(), expected.end(), bitmap.at(x, y));
                    }
                EXPECT_EQ(wrong, 0);
            }
    }
}

TEST_F(GifLoad, SmallerBitmapsGetTheWholePicture) {
    const std::vector<uint8_t> shown = readFixture("gif_interlaced.rgba");
    const TestStream file(fixture("gif_interlaced.gif"));
    for (const Load& load : kLoads) {
        SCOPED_TRACE(load.name);
        // Half of 64 by 48 in both directions, so each pixel stands for a square of two by two in
        // the file.
        const Canvas half(kColorBgr24, {32, 24});
        MBITMAP record = half;
        ASSERT_EQ(load.run(manager, file.handle, &record), kOk);
        int64_t difference = 0;
        for (int y = 0; y < 24; ++y)
            for (int x = 0; x < 32; ++x)
                for (int c = 0; c < 3; ++c) {
                    // Points at one channel of the square's upper left pixel; the others are 4
                    // bytes to the right, 256 below (a row of 64 pixels) and 260 for both. For x =
                    // 3, y = 1 and blue (c = 0) that is 4 * (128 + 6) + 2 = 538.
                    const uint8_t* four = &shown[4 * (128 * y + 2 * x) + 2 - c];
                    difference += std::abs((four[0] + four[4] + four[256] + four[260]) / 4 - half.at(x, y)[c]);
                }
        // The mean over 2304 channel values has to stay below one step. Loads may round
        // differently, but a shifted or partial picture would be far off.
        EXPECT_LT(double(difference) / (32 * 24 * 3), 1);
    }
}

TEST_F(GifLoad, FilesSayWhatTheyAre) {
    struct Case {
        const char* file;
        uint32_t subFormat, transparent;
    };
    for (const Case& c : {Case{"gif_plain.gif", kSubFormatGifSingle, 0},
                          {"gif_transparent.gif", kSubFormatGifSingle, 1},
                          {"gif_animation.gif", kSubFormatGifAnimated, 0}}) {
        SCOPED_TRACE(c.file);
        const TestStream file(fixture(c.file));
        MImgFileInfo info = {};
        EXPECT_EQ(MdGetImgFileInfo(manager, file.handle, &info), kOk);
        EXPECT_EQ(info.fileFormat, kFormatGif);
        EXPECT_EQ(info.subFormat, c.subFormat);
        EXPECT_EQ(info.width, 64u);
        EXPECT_EQ(info.height, 48u);
        // Starts as neither 0 nor 1, so a call that answers kOk without setting it is noticed.
        uint32_t transparent = 7;
        EXPECT_EQ(MdUtilsImgIsTransparent(manager, file.handle, &transparent), kOk);
        EXPECT_EQ(transparent, c.transparent);
    }
}

using GifRegister = BitmapTest;
TEST_F(GifRegister, LoadsNeedIt) {
    const TestStream file(fixture("gif_plain.gif"));
    TestBitmap bitmap(kColorBgr24);
    EXPECT_EQ(MdBitmapLoad(manager, file.handle, 0, &bitmap), kUnsupported);
    EXPECT_EQ(MGifCodec_Register(manager), kOk);
    EXPECT_EQ(MGifCodec_Register(manager), kOk) << "again";
    // The failed load got the bitmap itself and not a copy, so its format is set again before the
    // second try.
    bitmap.colorId = kColorBgr24;
    EXPECT_EQ(MdBitmapLoad(manager, file.handle, 0, &bitmap), kOk);
}

// gif_animation.rgba holds three pictures of 64 by 48 one after the other, each showing the screen
// as it looks once that frame is drawn.
TEST_F(GifLoad, FramesOfAnAnimationLieOverEachOther) {
    const std::vector<uint8_t> shown = readFixture("gif_animation.rgba");
    const TestStream file(fixture("gif_animation.gif"));
    TestFrames frames(manager, file.handle);
    ASSERT_EQ(frames.number(kPropFrameCount), 3);
    EXPECT_EQ(frames.number(kPropLoopCount), 2) << "times more";
    // One canvas serves all frames and isn't cleared in between: what a later frame doesn't cover
    // must still show the earlier ones.
    const Canvas canvas(kColorBgr24, {64, 48});
    for (uint32_t index = 0; index < 3; ++index) {
        EXPECT_EQ(frames.draw(index, canvas).delay, 7);
        int wrong = 0;
        for (int i = 0; i < 64 * 48; ++i) {
            // Each picture takes 64 * 48 = 3072 pixels, so the one for frame 2 starts at byte 4 *
            // 6144 = 24576.
            const uint8_t *pixel = canvas.at(i % 64, i / 64), *rgba = &shown[4 * (index * 64 * 48 + size_t(i))];
            wrong += pixel[0] != rgba[2] || pixel[1] != rgba[1] || pixel[2] != rgba[0];
        }
        EXPECT_EQ(wrong, 0) << "frame " << index;
    }
    EXPECT_EQ(frames.draw(3, canvas).width, 0) << "beyond the last one";
}

// Patches the header of a good file so that its frame of 64 by 48 sticks out of the screen, misses
// it, or lies in a very wide one. The loads must succeed, with white wherever the frame doesn't
// reach.
TEST_F(GifLoad, FramesNeedNotFitTheScreen) {
    struct Case {
        const char* why;
        uint16_t screenWidth, screenHeight, left;
        int32_t width, height;  // of the bitmap
        uint8_t first;          // byte of its first pixel
    };
    // Byte 2 of an RGBA pixel, because the bitmap has blue first and only its first byte is
    // compared.
    const uint8_t blue = readFixture("gif_plain.rgba")[2];
    for (const Case& c : {Case{"wider and higher than the screen", 40, 20, 0, 40, 20, blue},
                          {"outside the screen", 64, 48, 64, 64, 48, 255},
                          {"a long line shown small", 65535, 1, 100, 16, 16, 255}}) {
        SCOPED_TRACE(c.why);
        std::string bytes = fixture("gif_plain.gif");
        storeLittle16(&bytes[6], c.screenWidth);
        storeLittle16(&bytes[8], c.screenHeight);
        // The frame's header starts with 0x2C, here behind the zero that ends the block before it,
        // and with left and top both 0. Adding 2 skips the zero and the 0x2C, to the low byte of
        // left.
        storeLittle16(&bytes[bytes.find(std::string("\0\x2C\0\0\0\0", 6)) + 2], c.left);
        const TestStream file(bytes);
        for (const Load& load : {kLoads[0], kLoads[6]}) {
            const Canvas bitmap(kColorBgr24, {c.width, c.height});
            MBITMAP record = bitmap;
            EXPECT_EQ(load.run(manager, file.handle, &record), kOk) << load.name;
            EXPECT_EQ(*bitmap.at(0, 0), c.first) << load.name;
        }
    }
}

TEST_F(GifLoad, DamagedFilesComeToAnEnd) {
    std::vector<std::vector<uint8_t>> samples;
    for (const Kind& kind : kKinds) samples.push_back(readFixture(std::string("gif_") + kind.name + ".gif"));
    samples.push_back(readFixture("gif_animation.gif"));
    // The screen size is in bytes 6 to 9, so shorter data go on without this check. The product is
    // taken in 64 bits, as 65535 * 65535 doesn't fit an int. A screen of 2000 by 2000 is still
    // tried.
    forEachMutation(samples, 1500, [&](std::vector<uint8_t>& bytes) {
        // Large screens only take time to whiten.
        if (bytes.size() > 10 && loadLittle16(&bytes[6]) * uint64_t{loadLittle16(&bytes[8])} > 4'000'000) return;
        const TestStream file(std::string_view(reinterpret_cast<const char*>(bytes.data()), bytes.size()));
        for (const Load& load : kLoads) {
            TestBitmap bitmap(kColorBgr24);
            // The answer is ignored, since a mutated file may load or fail. What counts is that
            // the call returns.
            load.run(manager, file.handle, &bitmap);
        }
    });
}
