/*
 * Writes a small animation through every way the encoder offers, then reads it back from the same
 * stream and compares each frame with the picture it was made from. A moving square gives frames
 * that differ in a known region, and a mask made from two neighbouring frames marks the change.
 * Further tests give the decoder fixed files, for disposal between frames, small bitmaps and
 * damaged data. The last ones check the limits of the encoder and how it reports a full disk.
 * Encoders have to be destroyed before their stream is read.
 */
#include <cstdlib>
#include <memory>

#include "gifcodec/gifcodec.h"
#include "gifcodec/test_frames.h"
#include "imagelib/bitmap/bitmap.h"
#include "imagelib/bitmap/test_bitmap.h"
#include "imagelib/gif/gif.h"
#include "testing/exiftool.h"
#include "testing/folder.h"
#include "testing/full_disk.h"
#include "testing/guard.h"
#include "testing/mutate.h"

// The drivers with the components, as a host uses them.

namespace {

// A row of indices has one byte per pixel, and the pitch pads its 61 bytes to 64.
constexpr int32_t kWidth = 61, kHeight = 40, kFrames = 12, kIndexPitch = 64;

class GifAnimation : public BitmapTest {
protected:
    // Registers the codec for each test, since the fixture is built anew every time.
    GifAnimation() { EXPECT_EQ(MGifCodec_Register(manager), kOk); }
};

// A light square that moves over dark ground.
struct MovingSquare : TestBitmap {
    // The square is 12 pixels wide and moves by 4 per frame, so neighbouring squares overlap by 8
    // columns. At index 11 it covers the columns 44 to 55 and still fits into the width of 61.
    explicit MovingSquare(int index) : TestBitmap(kColorBgr24, kWidth, kHeight) {
        constexpr uint8_t kGround[] = {40, 60, 20}, kLight[] = {200, 180, 230};
        for (int32_t y = 0; y < kHeight; ++y)
            for (int32_t x = 0; x < kWidth; ++x) {
                const bool inside = x >= 4 * index && x < 4 * index + 12 && y >= 10 && y < 22;
                std::copy_n(inside ? kLight : kGround, 3, at(x, y));
            }
    }
    // Takes whole rows with their padding, so a comparison also notices a write behind the last
    // pixel of a row.
    std::string bytes() const { return {reinterpret_cast<const char*>(plane[0]), size_t(pitch[0]) * kHeight}; }
};

struct Mask : MBITMAP {
    // The bitmap points into the pixels of this same object. A copy would still point at the
    // pixels of the original, so pass it by address.
    Mask() : MBITMAP{kColorGray8, kWidth, kHeight, {kIndexPitch}, {pixels}} {
        std::fill_n(pixels, sizeof(pixels), 255);
    }
    uint8_t pixels[kIndexPitch * kHeight];
};

// Turns the frame into indices, adds them and destroys the palette. The palette goes on every
// path, even when a step fails, so the caller must not use it afterwards.
Result addWithPalette(AGIFEncoderHandle encoder, AGIFPalette* palette, const MBITMAP& frame, const Mask* mask) {
    uint8_t indices[kIndexPitch * kHeight] = {};
    Result result = mask ? MdUtilsAGIFEncode_GetFrameDataByPaletteWithMask(palette, &frame, mask, indices, kIndexPitch)
                         : MdUtilsAGIFEncode_GetFrameDataByPalette(palette, &frame, indices, kIndexPitch);
    if (result == kOk) result = MdUtilsAGIFEncode_AddFrameWithData(encoder, palette, indices, 0, kWidth, kHeight, 0, 0);
    MdUtilsAGIFEncode_DestoryPalette(palette);
    return result;
}

// One way to add a frame. The mask is null for a frame to be stored whole, and a way may ignore
// it, as the one with plain bitmaps does.
struct Road {
    const char* name;
    Result (*add)(AGIFEncoderHandle, const MBITMAP& frame, const Mask* mask);
};
constexpr Road kRoads[] = {
    {"bitmaps", [](AGIFEncoderHandle encoder, const MBITMAP& frame,
                   const Mask*) { return MdUtilsAGIFEncode_AddFrame(encoder, &frame, 0, 0); }},
    {"a palette without a mask, then a mask",
     [](AGIFEncoderHandle encoder, const MBITMAP& frame, const Mask* mask) {
         // The palette is made from the whole frame here. The mask, if there is one, only counts
         // later, when the pixels are turned into indices.
         AGIFPalette* palette = nullptr;
         ZEL_TRY(MdUtilsAGIFEncode_CreatePalette(&frame, &palette, 0));
         return addWithPalette(encoder, palette, frame, mask);
     }},
    {"a palette with a mask",
     [](AGIFEncoderHandle encoder, const MBITMAP& frame, const Mask* mask) {
         AGIFPalette* palette = nullptr;
         // Without a mask this way falls back to the plain call, with 2 as its last argument where
         // the way above passes 0, so both values are covered.
         if (!mask) ZEL_TRY(MdUtilsAGIFEncode_CreatePalette(&frame, &palette, 2));
         if (mask) ZEL_TRY(MdUtilsAGIFEncode_CreatePaletteWithMask(&frame, mask, &palette, 0));
         return addWithPalette(encoder, palette, frame, mask);
     }},
    {"a palette in two steps",
     [](AGIFEncoderHandle encoder, const MBITMAP& frame, const Mask* mask) {
         AGIFPalette* palette = nullptr;
         // The first step only creates the palette. The second has to run before addWithPalette
         // uses it.
         ZEL_TRY(MdUtilsAGIFEncode_CreateAsynPalette(&frame, &palette, 0));
         ZEL_TRY(MdUtilsAGIFEncode_AsynPaletteProcess(palette));
         return addWithPalette(encoder, palette, frame, mask);
     }},
};

// The largest difference of a byte.
int furthest(const TestBitmap& expected, const TestBitmap& shown) {
    int most = 0;
    for (int32_t y = 0; y < kHeight; ++y)
        for (int32_t x = 0; x < 3 * kWidth; ++x)
            most = std::max(most, std::abs(expected.at(0, y)[x] - shown.at(0, y)[x]));
    return most;
}

#ifdef ZEL_ORACLES
std::string whatGifsicleSays(const std::string& gif) {
    const TestFolder folder;
    writeFile(folder / "animation.gif", gif);
    // Errors are sent into the normal output because the caller also searches the text for
    // warnings.
    return outputOf("gifsicle --info '" + folder / "animation.gif" + "' 2>&1");
}
#endif

}  // namespace

TEST_F(GifAnimation, FramesComeBackByEveryRoad) {
    for (const Road& road : kRoads)
        for (const bool masked : {false, true}) {
            SCOPED_TRACE(std::string(road.name) + (masked ? ", masked" : ""));
            const TestStream stream;
            AGIFEncoderHandle encoder = nullptr;
            ASSERT_EQ(MdUtilsAGIFEncode_Create(manager, stream.handle, kWidth, kHeight, &encoder), kOk);
            for (int index = 0; index < kFrames; ++index) {
                const MovingSquare frame(index);
                Mask mask;
                // Frame 0 has no predecessor and is compared with itself.
                const MovingSquare previous(std::max(index - 1, 0));
                ASSERT_EQ(MdUtilsMASK_MMBD(&frame, &previous, &mask), kOk);
                // The encoder gets the caller's bitmap and must hand it back unchanged, padding
                // included.
                const std::string before = frame.bytes();
                // The first frame is always added whole, as there is nothing beneath it that a
                // masked pixel could let through.
                ASSERT_EQ(road.add(encoder, frame, masked && index ? &mask : nullptr), kOk);
                EXPECT_EQ(frame.bytes(), before);
            }
            ASSERT_EQ(MdUtilsAGIFEncode_Destroy(encoder), kOk);

#ifdef ZEL_ORACLES
            const std::string said = whatGifsicleSays(stream.content());
            EXPECT_NE(said.find(" 12 images"), said.npos) << said;
            EXPECT_NE(said.find("loop forever"), said.npos) << said;
            EXPECT_NE(said.find("delay 0.10s"), said.npos) << said;
            EXPECT_EQ(said.find("warning"), said.npos) << said;
#endif
            // The same stream was just written, so it has to go back to the start before reading.
            MStreamSeek(stream.handle, kFromStart, 0);
            TestFrames frames(manager, stream.handle);
            EXPECT_EQ(frames.number(kPropFrameCount), kFrames);
            // Here -1 means endless, which gifsicle reports as "loop forever". The delay of 10
            // below is in hundredths of a second, its "0.10s".
            EXPECT_EQ(frames.number(kPropLoopCount), -1);
            // All frames are drawn in order on one canvas, since a frame with a mask may hold only
            // what changed.
            const TestBitmap canvas(kColorBgr24, kWidth, kHeight);
            for (int index = 0; index < kFrames; ++index) {
                EXPECT_EQ(frames.draw(uint32_t(index), canvas).delay, 10);
                // A palette may shift colours a little, so 8 per byte is allowed. Ground and light
                // differ by at least 120 in each channel, so a square in the wrong place still
                // fails.
                EXPECT_LE(furthest(MovingSquare(index), canvas), 8) << "frame " << index;
            }
        }
}

TEST_F(GifAnimation, FramesOfStepsComeBackThroughTheDecoder) {
    for (const bool masked : {false, true}) {
        SCOPED_TRACE(masked);
        const TestStream stream;
        AGIFStepEncoderHandle encoder = nullptr;
        ASSERT_EQ(MdMultiThread_CreateGifEncoder(manager, stream.handle, kWidth, kHeight, &encoder), kOk);
        // One work area serves all frames and is cleared before each of them.
        std::vector<uint8_t> area(kWuWorkBytes);
        for (int index = 0; index < kFrames; ++index) {
            const MovingSquare frame(index), previous(std::max(index - 1, 0));
            Mask mask;
            ASSERT_EQ(MdUtilsMASK_MMBD(&frame, &previous, &mask), kOk);
            std::ranges::fill(area, uint8_t{0});
            // The last argument is true for the final frame only, here index 11.
            ASSERT_EQ(MdMultiThread_EncodeGifFrame(encoder, &frame, masked && index ? &mask : nullptr, 0, 0, index,
                                                   area.data(), index + 1 == kFrames),
                      kOk);
        }
        // The bitmaps and masks are gone before the first step runs, and the work area has been
        // reused. So EncodeGifFrame has to take what it needs from them before it returns. The
        // loop ends on any answer but kOk, and the frame count checked below tells whether
        // everything was written.
        int32_t written = 0;
        while (MdMultiThread_DoStep(encoder, &written) == kOk) continue;
        MdMultiThread_DestoryGifEncoder(encoder);

        MStreamSeek(stream.handle, kFromStart, 0);
        AGIFDecoderHandle decoder = nullptr;
        uint32_t count = 0;
        const __tag_size size = {kWidth, kHeight};
        ASSERT_EQ(MdUtilsAGIFDecode_Create(manager, stream.handle, kColorBgr24, &size, &count, &decoder), kOk);
        ASSERT_EQ(count, uint32_t{kFrames});
        const TestBitmap canvas(kColorBgr24, kWidth, kHeight);
        for (int index = 0; index < kFrames; ++index) {
            ASSERT_EQ(MdUtilsAGIFDecode_DecodeFrame(decoder, &canvas), kOk);
            EXPECT_LE(furthest(MovingSquare(index), canvas), 8) << "frame " << index;
        }
        MdUtilsAGIFDecode_Destroy(decoder);
    }
}

// What ImageMagick shows, over a ground that shows where it has nothing.
TEST_F(GifAnimation, DecoderDisposesOfFrames) {
    // The fixture holds five pictures of 64 by 48 pixels one after the other, with four bytes per
    // pixel.
    const std::vector<uint8_t> shown = readFixture("gif_disposals.rgba");
    for (const uint32_t color : {kColorBgr24, kColorBgra32}) {
        const TestStream stream(fixture("gif_disposals.gif"));
        AGIFDecoderHandle decoder = nullptr;
        uint32_t count = 0;
        const __tag_size size = {64, 48};
        ASSERT_EQ(MdUtilsAGIFDecode_Create(manager, stream.handle, color, &size, &count, &decoder), kOk);
        ASSERT_EQ(count, 5u);
        const TestBitmap canvas(color, 64, 48), other(color, 64, 47);
        for (uint32_t index = 0; index < count; ++index) {
            ASSERT_EQ(MdUtilsAGIFDecode_DecodeFrame(decoder, &canvas), kOk);
            // A bitmap of another size is refused without using up a frame: the next round still
            // gets the right picture, and all five arrive.
            EXPECT_EQ(MdUtilsAGIFDecode_DecodeFrame(decoder, &other), kBadArgument) << "another size";
            int wrong = 0;
            for (int i = 0; i < 64 * 48; ++i) {
                // Pixel 65 of frame 1 is x 1, y 1 on the canvas and starts at byte 4 * (3072 + 65)
                // = 12548 of the fixture.
                const uint8_t *pixel = canvas.at(i % 64, i / 64), *rgba = &shown[4 * (index * 64 * 48 + size_t(i))];
                // The canvas has blue first and the fixture red, hence 2 - c. Where the fixture is
                // transparent the canvas has to be black.
                for (int c = 0; c < 3; ++c) wrong += pixel[c] != (rgba[3] ? rgba[2 - c] : 0);
            }
            EXPECT_EQ(wrong, 0) << "frame " << index;
        }
        EXPECT_NE(MdUtilsAGIFDecode_DecodeFrame(decoder, &canvas), kOk) << "the end";
        MdUtilsAGIFDecode_Destroy(decoder);
    }
}

TEST_F(GifAnimation, DecoderClearsOnlyTheFrameThatGoes) {
    using namespace std::string_literals;
    // Builds one frame with a single white pixel at column x. The disposal goes into the bits from
    // 2 upwards, where the reader looks for it. The s suffix keeps the zero bytes, at which a
    // plain literal would end.
    const auto whiteAt = [](char x, char disposal) {
        return "\x21\xF9\4"s + char(disposal << 2) + "\0\0\0\0\x2C"s + x + "\0\0\0\1\0\1\0\0\2\2\x4C\1\0"s;
    };
    const TestStream stream("GIF89a\3\0\1\0\x80\0\0\0\0\0\xFF\xFF\xFF"s + whiteAt(0, 1) + whiteAt(1, 2) +
                            whiteAt(2, 1) + '\x3B');
    AGIFDecoderHandle decoder = nullptr;
    ASSERT_EQ(MdUtilsAGIFDecode_Create(manager, stream.handle, kColorBgr24, nullptr, nullptr, &decoder), kOk);
    const TestBitmap canvas(kColorBgr24, 3, 1);
    std::string shown;
    for (int frame = 0; frame < 3; ++frame) {
        ASSERT_EQ(MdUtilsAGIFDecode_DecodeFrame(decoder, &canvas), kOk);
        for (int x = 0; x < 3; ++x) shown += canvas.at(x, 0)[0] ? '#' : '.';
        shown += ' ';
    }
    // The first frame stays, the second is cleared when the third comes. So the third picture has
    // white at both ends and a gap in the middle, and column 0 shows that the clearing did not
    // spread.
    EXPECT_EQ(shown, "#.. ##. #.# ");
    MdUtilsAGIFDecode_Destroy(decoder);
}

TEST_F(GifAnimation, DecoderKeepsToSmallBitmaps) {
    const TestStream stream(fixture("gif_disposals.gif"));
    AGIFDecoderHandle decoder = nullptr;
    ASSERT_EQ(MdUtilsAGIFDecode_Create(manager, stream.handle, kColorBgr24, nullptr, nullptr, &decoder), kOk);
    // The block has exactly 3 * 7 * 5 = 105 bytes and the rows have no padding, so anything drawn
    // beyond 7 by 5 pixels lands outside it.
    GuardedBlock block(3 * 7 * 5);
    const MBITMAP bitmap = {kColorBgr24, 7, 5, {21}, {block.data()}};
    for (int index = 0; index < 5; ++index) EXPECT_EQ(MdUtilsAGIFDecode_DecodeFrame(decoder, &bitmap), kOk) << index;
    MdUtilsAGIFDecode_Destroy(decoder);
}

TEST_F(GifAnimation, DamagedAnimationsComeToAnEnd) {
    forEachMutation({readFixture("gif_animation.gif"), readFixture("gif_disposals.gif")}, 500,
                    [&](std::vector<uint8_t>& bytes) {
                        const TestStream stream({reinterpret_cast<const char*>(bytes.data()), bytes.size()});
                        AGIFDecoderHandle decoder = nullptr;
                        MdUtilsAGIFDecode_Create(manager, stream.handle, kColorBgr24, nullptr, nullptr, &decoder);
                        const TestBitmap bitmap(kColorBgr24, 64, 48);
                        // Many of these files fail at once, which leaves the decoder null.
                        // Otherwise frames are drawn until the first error or the end, and the
                        // test is passed when that point is reached.
                        while (decoder && MdUtilsAGIFDecode_DecodeFrame(decoder, &bitmap) == kOk) {
                        }
                        // Runs with null too when no decoder was made.
                        MdUtilsAGIFDecode_Destroy(decoder);
                    });
}

TEST_F(GifAnimation, RefusesWhatCannotBeStored) {
    const TestStream stream;
    AGIFEncoderHandle encoder = nullptr;
    // GIF stores sizes and positions in 16 bits, so 65535 is the largest. The position of 65536
    // below is refused for the same reason, and so is a negative one.
    EXPECT_EQ(MdUtilsAGIFEncode_Create(manager, stream.handle, 65536, 1, &encoder), kBadArgument);
    EXPECT_EQ(encoder, nullptr);
    ASSERT_EQ(MdUtilsAGIFEncode_Create(manager, stream.handle, kWidth, kHeight, &encoder), kOk);
    const TestBitmap dot(kColorBgr24, 1, 1);
    EXPECT_EQ(MdUtilsAGIFEncode_AddFrame(encoder, &dot, 65536, 0), kBadArgument);
    EXPECT_EQ(MdUtilsAGIFEncode_AddFrame(encoder, &dot, 0, -1), kBadArgument);
    // The time is given in milliseconds but stored in hundredths of a second, so 25 is read back
    // as 2 below.
    EXPECT_EQ(MdUtilsAGIFEncode_SetDurationTime(encoder, 25), kOk);
    EXPECT_EQ(MdUtilsAGIFEncode_SetLoopNum(encoder, 0), kOk);
    // The two refused frames above do not count towards the limit of 500. The left edge is i % 50,
    // so frame 7 has to come back at 7.
    for (int i = 0; i < 500; ++i) ASSERT_EQ(MdUtilsAGIFEncode_AddFrame(encoder, &dot, i % 50, 3), kOk);
    EXPECT_EQ(MdUtilsAGIFEncode_AddFrame(encoder, &dot, 0, 0), kBadArgument) << "the 501st";
    // The refused frame does no harm to the file: closing succeeds and all 500 frames can be read.
    EXPECT_EQ(MdUtilsAGIFEncode_Destroy(encoder), kOk);
    MStreamSeek(stream.handle, kFromStart, 0);
    TestFrames frames(manager, stream.handle);
    EXPECT_EQ(frames.number(kPropFrameCount), 500);
    EXPECT_EQ(frames.number(kPropLoopCount), 0);
    const TestBitmap canvas(kColorBgr24, kWidth, kHeight);
    const GIFFrameInfo frame = frames.draw(7, canvas);
    EXPECT_EQ(frame.left, 7);
    EXPECT_EQ(frame.width, 1);
    EXPECT_EQ(frame.delay, 2);
}

TEST_F(GifAnimation, FullDisksAreTold) {
    const TestFolder folder;
    const MStreamHandle file = MStreamFileCreateS((folder / "full.gif").c_str());
    ASSERT_TRUE(file);
    {
        const FullDisk full(1000);
        AGIFEncoderHandle encoder = nullptr;
        ASSERT_EQ(MdUtilsAGIFEncode_Create(manager, file, kWidth, kHeight, &encoder), kOk);
        // The results are not checked, as the write may fail at any frame or only at the end. What
        // counts is that destroying the encoder reports it.
        for (int index = 0; index < kFrames; ++index)
            MdUtilsAGIFEncode_AddFrame(encoder, std::make_unique<MovingSquare>(index).get(), 0, 0);
        EXPECT_EQ(MdUtilsAGIFEncode_Destroy(encoder), kWriteFailed);
    }
    MStreamClose(file);
}
