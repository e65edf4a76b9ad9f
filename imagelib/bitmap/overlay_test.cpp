/*
 * Checks what a load leaves in a bitmap where the picture is transparent or doesn't cover its
 * canvas. For GIF, a host decoder made of plain callbacks answers from a frame that the test sets
 * beforehand, so a frame can lie anywhere, even off the canvas. The fixture registers it with the
 * manager, and the library calls back for properties and lines. PNG files are loaded over a
 * coloured background and compared with a blend computed here; the last test calls the line merger
 * directly.
 */
#include <cstring>

#include "imagelib/bitmap/decoding.h"
#include "imagelib/bitmap/test_bitmap.h"
#include "testing/public_codecs.h"

namespace {

// A host that plays one frame of a GIF: every pixel is index 1 (red), but for a transparent first column.
struct FramePlayer {
    __tag_size screen;
    GIFFrameInfo frame;
    // Lines handed out since open, which sets it back so that one player can serve several loads.
    int line = 0;

    // The user pointer is the player. open returns it as the decoder too, so the same cast works
    // for callbacks that get either.
    static FramePlayer& of(void* user) { return *static_cast<FramePlayer*>(user); }
    template <class Value>
    static Result give(const Value& from, void* value, int32_t size) {
        if (size < int32_t(sizeof(from))) return kBadArgument;
        std::memcpy(value, &from, sizeof(from));
        return kOk;
    }
    static uint32_t handles(uint32_t format, void*) { return format == kFormatGif; }
    static Result open(MStreamHandle, const char*, uint32_t, void* user, void** decoder) {
        of(user).line = 0;
        *decoder = user;
        return kOk;
    }
    static Result getProp(void* user, uint32_t id, void* value, int32_t size) {
        constexpr uint8_t kPalette[12] = {255, 255, 255, 0, 0, 0, 255, 0, 0, 255, 0, 0};
        switch (id) {
            case kPropImageSize:
            case kPropOutputSize:
                return give(of(user).screen, value, size);
            case kPropSourceColor:
                return give(kColorIndex8, value, size);
            case kPropPaletteCount:
                return give(256u, value, size);
            case kPropPalette:
                // The palette is announced with 256 entries but only 12 bytes are given, so the
                // rest of the buffer has to be cleared first.
                std::memset(value, 0, size_t(size));
                return give(kPalette, value, size);
            case kPropGifFrame:
                return give(of(user).frame, value, size);
            case kPropFrameCount:
                // The interlaced flag doubles as a switch for a second frame: 0 gives one frame, 1
                // gives two.
                return give(uint32_t{of(user).frame.interlaced + 1}, value, size);
            default:
                return kBadArgument;
        }
    }
    static Result setProp(void*, uint32_t, void*, int32_t) { return kBadArgument; }
    // Gives one line per call. Its number wraps round at the frame's height: with 5 lines it runs
    // from 0 to 4 and starts again, and max avoids a division by 0. The full frame width is
    // written even where the frame hangs over the canvas, so the caller's line has to hold it.
    static Result decodeLines(void* user, uint8_t* const* planes, const int32_t*, int32_t* first, int32_t* count) {
        FramePlayer& player = of(user);
        for (int x = 0; x < player.frame.width; ++x) planes[0][x] = x ? 1 : 2;
        *first = player.line++ % std::max<int>(player.frame.height, 1);
        *count = 1;
        return kOk;
    }
};

class Gifs : public BitmapTest {
protected:
    Gifs() {
        // The table holds the player's address, not a copy, so a test can change screen and frame
        // later and the next call sees it.
        setPlayer({handles, nullptr, FramePlayer::open, nullptr, FramePlayer::getProp, FramePlayer::setProp,
                   FramePlayer::decodeLines, &player});
    }
    ~Gifs() override { setPlayer({}); }
    static uint32_t handles(uint32_t format, void* user) { return FramePlayer::handles(format, user); }
    void setPlayer(const MHostDecoder& host) { ZMCM_SetGlobalData(manager, kSharedHostDecoders, &host, sizeof host); }

    FramePlayer player = {};
    // The length is given because of the zero bytes inside, where a plain string would end. No
    // pixels come from here, as the player ignores the stream.
    const TestStream stream{std::string_view("GIF89a\x14\0\x0a\0\0\0\0;", 14)};
};

struct Place {
    const char* why;
    uint16_t left, top, width, height;
};
// On the canvas of 20 x 10, the second one ends at 23, 12 and so loses 3 columns and 2 lines. The
// third has no pixel on it, and the last covers it all.
constexpr Place kPlaces[] = {
    {"inside", 4, 3, 8, 5},
    {"hanging over", 15, 7, 8, 5},
    {"beyond", 30, 20, 8, 5},
    {"larger than the canvas", 0, 0, 60, 40},
};

}  // namespace

TEST_F(Gifs, FramesStayOnTheCanvas) {
    for (const Place& place : kPlaces)
        for (const uint32_t colorId : {kColorBgr24, kColorBgra32, kColorRgb565}) {
            SCOPED_TRACE(testing::Message() << place.why << ", " << std::hex << colorId);
            player.screen = {20, 10};
            player.frame = {place.left, place.top, place.width, place.height, 8, 0, 0, 0, 0, 1, 2, {}};
            TestBitmap over(colorId, 20, 10), plain(colorId, 20, 10);
            const __tag_rect all = boundsOf(over);
            // Green lies below one bitmap only. The other gets no fill, so strong green in it must
            // come from the load.
            MdBitmapFillColor(manager, &over, 0x00FF00, &all, nullptr, 100);
            ASSERT_EQ(MdBitmapLoadWithTransColor(manager, stream.handle, 0, &over), kOk);
            ASSERT_EQ(MdBitmapLoad(manager, stream.handle, 0, &plain), kOk);
            const Picture seen = samplesOf(over)[0], alone = samplesOf(plain)[0];
            for (int y = 0; y < 10; ++y)
                for (int x = 0; x < 20; ++x) {
                    const bool inFrame = x >= place.left && x < place.left + place.width && y >= place.top &&
                                         y < place.top + place.height;
                    const bool hole = inFrame && x == place.left;
                    const bool red = inFrame && !hole;
                    if (!hole) {
                        EXPECT_EQ(seen.at(x, y)[0] > 200, red) << x << ", " << y;
                        EXPECT_EQ(alone.at(x, y)[1] > 200, !red) << x << ", " << y;
                    }
                    // With an alpha channel the hole needn't show the green, so it goes unchecked
                    // there.
                    const bool showsBackground = !inFrame || (hole && colorId != kColorBgra32);
                    EXPECT_TRUE(!showsBackground || seen.at(x, y)[1] > 200) << x << ", " << y;
                }
        }
}

TEST_F(Gifs, TellWhetherTheyMove) {
    player.screen = {20, 10};
    player.frame = {0, 0, 20, 10, 8, 0, 0, 0, 0, 1, 2, {}};
    MImgFileInfo info;
    EXPECT_EQ(MdGetImgFileInfo(manager, stream.handle, &info), kOk);
    EXPECT_EQ(info.subFormat, kSubFormatGifSingle);
    EXPECT_EQ(info.width, 20u);
    uint32_t transparent = 0;
    EXPECT_EQ(MdUtilsImgIsTransparent(manager, stream.handle, &transparent), kOk);
    EXPECT_EQ(transparent, 1u);
    player.frame.interlaced = 1;
    EXPECT_EQ(MdGetImgFileInfo(manager, stream.handle, &info), kOk);
    EXPECT_EQ(info.subFormat, kSubFormatGifAnimated);
}

TEST_F(BitmapTest, TransparentPicturesShowWhatLiesBelow) {
    for (const char* name : {"png_rgba8", "png_grayalpha8", "png_rgb8_transparent", "png_palette8_transparent",
                             "png_gray8_transparent", "png_rgba8_interlaced", "png_rgb8"}) {
        const std::string file = fixture(name + std::string(".png"));
        const TestStream stream(file);
        const Picture source = readWithLibpng(file);
        for (const uint32_t colorId : {kColorBgr24, kColorRgb24, kColorRgb565, kColorBgr565}) {
            TestBitmap bitmap(colorId, source.width, source.height);
            const __tag_rect all = boundsOf(bitmap);
            MdBitmapFillColor(manager, &bitmap, 0x50A050, &all, nullptr, 100);
            ASSERT_EQ(MdBitmapLoadWithTransColor(manager, stream.handle, 0, &bitmap), kOk) << name;
            Picture expected(source.width, source.height);
            constexpr int kBelow[3] = {0x50, 0xA0, 0x50};
            for (int y = 0; y < source.height; ++y)
                for (int x = 0; x < source.width; ++x)
                    for (int c = 0; c < 3; ++c) {
                        // A sample of 200 with alpha 128 over 80 gives (200 * 128 + 80 * 127) /
                        // 255 = 140.
                        const int alpha = source.at(x, y)[3];
                        expected.at(x, y)[c] = uint8_t((source.at(x, y)[c] * alpha + kBelow[c] * (255 - alpha)) / 255);
                    }
            // Packing to 5 bits drops up to 7 from a sample, hence the wider tolerance.
            const bool is16 = colorId == kColorRgb565 || colorId == kColorBgr565;
            EXPECT_TRUE(areClose({expected}, samplesOf(bitmap), {.largest = is16 ? 12 : 2})) << name;
        }
        // A target with alpha takes over the alpha of the file instead of keeping the 255 of the
        // fill.
        TestBitmap replaced(kColorRgba32, source.width, source.height);
        const __tag_rect all = boundsOf(replaced);
        MdBitmapFillColor(manager, &replaced, 0x50A050, &all, nullptr, 100);
        ASSERT_EQ(MdBitmapLoadWithTransColor(manager, stream.handle, 0, &replaced), kOk) << name;
        EXPECT_EQ(replaced.at(0, 0)[3], source.at(0, 0)[3]) << name;
    }
}

TEST(MergeLine, BlendsByAlpha) {
    const uint8_t over[12] = {255, 255, 255, 128, 10, 20, 30, 255, 99, 99, 99, 0};
    uint8_t line[9] = {0, 0, 0, 1, 1, 1, 7, 8, 9};
    ASSERT_EQ(s_MergerLine(3, line, kColorBgr24, over, kColorBgra32), kOk);
    // White with alpha 128 over black gives 127, not the 128 of an exact division by 255, so this
    // pins the merger's rounding. Alpha 255 replaces the pixel and alpha 0 leaves it.
    const uint8_t expected[9] = {127, 127, 127, 10, 20, 30, 7, 8, 9};
    EXPECT_EQ(std::memcmp(line, expected, 9), 0);
    ASSERT_EQ(s_MergerLine(2, line, kColorRgb24, over, kColorBgra32), kOk);
    // This target has its bytes in the opposite order, so the 30 comes first.
    EXPECT_EQ(line[3], 30);
    EXPECT_EQ(s_MergerLine(3, line, kColorIndex8, over, kColorBgra32), kBadArgument);
}
