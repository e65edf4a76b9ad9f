/*
 * Plays GIF files through the MUtilsGIFDec calls: create a player from a stream, fetch one frame
 * per call into a bitmap, destroy it. A round ends with one call that fails, and the next call
 * starts another round if the file asks for it. Several tests gather the answers of successive
 * calls in a string and compare that. The others check pixels, damaged files, and how
 * MUtilsCalcGIFFitinSize fits a size into a box.
 */
#include <cstring>

#include "gifcodec/gifcodec.h"
#include "imagelib/bitmap/bitmap.h"
#include "imagelib/bitmap/test_bitmap.h"
#include "imagelib/gif/gif.h"
#include "platform/bytes.h"
#include "testing/mutate.h"

namespace {

class GifPlayer : public BitmapTest {
protected:
    GifPlayer() { EXPECT_EQ(MGifCodec_Register(manager), kOk); }

    // Gives null if the player can't be made. The caller destroys the player, before the stream
    // goes out of scope.
    GIFFrameDecoderHandle open(MStreamHandle stream) {
        GIFFrameDecoderHandle player = nullptr;
        EXPECT_EQ(MUtilsGIFDec_Create(manager, stream, &player), kOk);
        return player;
    }
};

// Marks the places that the player leaves alone, where the picture is transparent or doesn't
// reach.
constexpr uint8_t kGround = 77;
void putBackground(const MBITMAP& bitmap) {
    std::memset(bitmap.plane[0], kGround, size_t(bitmap.pitch[0]) * size_t(bitmap.height));
}

}  // namespace

TEST_F(GifPlayer, ShowsWhatOthersShow) {
    struct Case {
        const char* why;
        int32_t width, height;
    };
    for (const Case& c : {Case{"the file's size", 64, 48},
                          {"larger", 70, 50},
                          {"half the size", 32, 24},
                          {"narrower and higher", 40, 96}})
        for (const std::string name : {"gif_animation", "gif_disposals"}) {
            SCOPED_TRACE(name + ", " + c.why);
            const std::vector<uint8_t> shown = readFixture(name + ".rgba");
            const TestStream stream(fixture(name + ".gif"));
            const GIFFrameDecoderHandle player = open(stream.handle);
            uint32_t count = 0;
            ASSERT_EQ(MUtilsGIFDec_GetGlobalInfo(player, nullptr, nullptr, &count), kOk);
            const TestBitmap bitmap(kColorBgr24, c.width, c.height);
            // Only a bitmap that is too small in some direction scales the picture. A larger one
            // shows it at its own size in the upper left, with the ground around it.
            const bool scales = c.width < 64 || c.height < 48;
            // Scales in 1024ths, separately for each direction. A bitmap of 40 by 96 gets 640
            // across and 2048 down: column 5 shows the picture's column 5 * 1024 / 640 = 8, and
            // each row appears twice.
            const int32_t across = scales ? c.width * 1024 / 64 : 1024, down = scales ? c.height * 1024 / 48 : 1024;
            for (uint32_t index = 0; index < count; ++index) {
                // The ground is renewed for each frame, yet the complete picture is expected. So
                // the player has to keep what earlier frames left, and can't rely on the bitmap
                // for it.
                putBackground(bitmap);
                ASSERT_EQ(MUtilsGIFDec_GetFrameData(player, &bitmap), kOk);
                int wrong = 0;
                for (int32_t y = 0; y < c.height; ++y)
                    for (int32_t x = 0; x < c.width; ++x) {
                        const int32_t column = x * 1024 / across, row = y * 1024 / down;
                        const bool inside = column < 64 && row < 48;
                        // Null outside the picture; the comparison below tests `inside` before it
                        // reads through the pointer. The pictures of all frames stand below each
                        // other, 48 rows each.
                        const uint8_t* rgba =
                            inside ? &shown[4 * size_t((int32_t(index) * 48 + row) * 64 + column)] : nullptr;
                        for (int k = 0; k < 3; ++k)
                            wrong += bitmap.at(x, y)[k] != (inside && rgba[3] ? rgba[2 - k] : kGround);
                    }
                EXPECT_EQ(wrong, 0) << "frame " << index;
            }
            EXPECT_EQ(MUtilsGIFDec_GetFrameData(player, &bitmap), kFailed) << "the end";
            MUtilsGIFDec_Destroy(player);
        }
}

TEST_F(GifPlayer, RepeatsAsOftenAsTheFileSays) {
    for (const int32_t loops : {0, 2, -1}) {
        std::string bytes = fixture("gif_animation.gif");
        const size_t block = bytes.find("NETSCAPE2.0");
        // The count stands 13 bytes behind the start of the name: 11 for the name, one for the
        // block's size and one for its kind. -1 is written as 0, which means forever.
        if (loops) storeLittle16(&bytes[block + 13], uint16_t(std::max(loops, 0)));
        // Without its name the block is no longer known as a loop count, so the file plays once.
        if (!loops) bytes[block] = 'X';
        const TestStream stream(bytes);
        const GIFFrameDecoderHandle player = open(stream.handle);
        const TestBitmap bitmap(kColorRgb565, 64, 48);
        std::string answers;
        for (int call = 0; call < 16; ++call) answers += char('0' + MUtilsGIFDec_GetFrameData(player, &bitmap));
        // A round is "0001", three frames and the end. A count of 2 means two repeats, so three
        // rounds, and then each call fails. Without a count that happens after the first round.
        EXPECT_EQ(answers, loops == 0 ? "0001111111111111" : loops == 2 ? "0001000100011111" : "0001000100010001");
        int32_t delay = 0;
        EXPECT_EQ(MUtilsGIFDec_GetDelayTime(player, &delay), kOk);
        // GIF counts delays in hundredths of a second: 7 in the file is 70 milliseconds here.
        EXPECT_EQ(delay, 70);
        EXPECT_EQ(MUtilsGIFDec_ReSet(player), kOk);
        EXPECT_EQ(MUtilsGIFDec_GetFrameData(player, &bitmap), kOk);
        MUtilsGIFDec_Destroy(player);
    }
}

// The first frame is fully transparent, so anything that is left over from the round before would
// show through it.
TEST_F(GifPlayer, ShowsTheSameInEveryRound) {
    using namespace std::string_literals;
    // A frame of one pixel at column x. The `s` literals keep the zero bytes, where plain ones
    // would end at the first.
    const auto whiteAt = [](char x) { return "\x2C"s + x + "\0\0\0\1\0\1\0\0\2\2\x4C\1\0"s; };
    // Two pixels: nothing, then the left one, then both.
    const TestStream stream("GIF89a\2\0\1\0\x80\0\0\0\0\0\xFF\xFF\xFF\x21\xFF\x0BNETSCAPE2.0\3\1\0\0\0"s +
                            "\x21\xF9\4\1\0\0\1\0"s + whiteAt(0) + whiteAt(0) + whiteAt(1) + '\x3B');
    const GIFFrameDecoderHandle player = open(stream.handle);
    const TestBitmap bitmap(kColorBgr24, 2, 1);
    for (const char* const round : {"first", "repeated", "after a reset"}) {
        for (int frame = 0; frame < 3; ++frame) {
            putBackground(bitmap);
            ASSERT_EQ(MUtilsGIFDec_GetFrameData(player, &bitmap), kOk);
            // Frame 0 shows no white pixel, frame 1 the left one and frame 2 both, which is x <
            // frame.
            for (int x = 0; x < 2; ++x)
                EXPECT_EQ(bitmap.at(x, 0)[0], x < frame ? 255 : kGround) << round << ", frame " << frame;
        }
        // Only the first round runs into its end. The second is followed by a reset straight after
        // its last frame, so both ways to start over are covered.
        if (*round == 'f')
            EXPECT_EQ(MUtilsGIFDec_GetFrameData(player, &bitmap), kFailed);
        else
            EXPECT_EQ(MUtilsGIFDec_ReSet(player), kOk);
    }
    MUtilsGIFDec_Destroy(player);
}

TEST_F(GifPlayer, GoesOnBehindADamagedEnd) {
    std::string bytes = fixture("gif_animation.gif");
    storeLittle16(&bytes[bytes.find("NETSCAPE2.0") + 13], 0);
    // The last control block belongs to the third frame. Cutting 40 bytes behind its start leaves
    // that frame incomplete, and the two before it whole.
    const TestStream whole(bytes), cut(bytes.substr(0, bytes.rfind("\x21\xF9\4") + 40));
    std::string answers[2];
    for (const TestStream* stream : {&whole, &cut}) {
        const GIFFrameDecoderHandle player = open(stream->handle);
        const TestBitmap bitmap(kColorRgb565, 64, 48);
        std::string& shown = answers[stream == &cut];
        for (int call = 0; call < 8; ++call) shown += MUtilsGIFDec_GetFrameData(player, &bitmap) == kOk ? '+' : '-';
        MUtilsGIFDec_Destroy(player);
    }
    EXPECT_EQ(answers[0], "+++-+++-");
    // The broken third frame fails once, and that failure also stands for the end of the round:
    // the fourth call shows the first frame again.
    EXPECT_EQ(answers[1], "++-++-++");
}

TEST_F(GifPlayer, TinyViewsReachTheEnd) {
    const TestStream stream(fixture("gif_animation.gif"));
    const GIFFrameDecoderHandle player = open(stream.handle);
    const TestBitmap bitmap(kColorBgr24, 1, 1), wrong(kColorBgra32, 1, 1);
    // A refused format uses up no frame, as the first call below still gets the first one.
    EXPECT_EQ(MUtilsGIFDec_GetFrameData(player, &wrong), kUnsupported);
    std::string answers;
    for (int call = 0; call < 5; ++call) answers += char('0' + MUtilsGIFDec_GetFrameData(player, &bitmap));
    // The second and third call fail for frames with nothing to show, the fourth at the end, and
    // the fifth begins the next round.
    EXPECT_EQ(answers, "01110") << "only the first frame shows";
    MUtilsGIFDec_Destroy(player);
}

TEST_F(GifPlayer, DamagedFilesComeToAnEnd) {
    forEachMutation({readFixture("gif_animation.gif"), readFixture("gif_disposals.gif")}, 500,
                    [&](std::vector<uint8_t>& bytes) {
                        const TestStream stream({reinterpret_cast<const char*>(bytes.data()), bytes.size()});
                        GIFFrameDecoderHandle player = nullptr;
                        // Damage may already keep the player from being made, and then there is
                        // nothing to play or destroy.
                        if (MUtilsGIFDec_Create(manager, stream.handle, &player) != kOk) return;
                        const TestBitmap bitmap(kColorBgr24, 40, 96);
                        for (int call = 0; call < 10; ++call) MUtilsGIFDec_GetFrameData(player, &bitmap);
                        MUtilsGIFDec_Destroy(player);
                    });
}

TEST(GifFit, KeepsTheRatioInsideTheBox) {
    struct Case {
        int32_t mostWidth, mostHeight, width, height, fittedWidth, fittedHeight;
        double scale;
    };
    // 65535 by 1 would need a scale of 10 / 65535, but it stops at 1 / 1024, so the width of 64
    // exceeds the box. No side falls below 1, not even one that was 0.
    for (const Case& c : {Case{100, 100, 400, 200, 100, 50, 0.25},
                          {100, 100, 50, 40, 50, 40, 1},
                          {10, 10, 65535, 1, 64, 1, 1 / 1024.0},
                          {10, 10, 0, 5, 1, 5, 1}}) {
        int32_t width = c.width, height = c.height;
        double scale = 0;
        MUtilsCalcGIFFitinSize(c.mostWidth, c.mostHeight, &width, &height, &scale);
        EXPECT_EQ(width, c.fittedWidth);
        EXPECT_EQ(height, c.fittedHeight);
        // Compared exactly, which works because 0.25, 1 and 1 / 1024 are powers of two.
        EXPECT_EQ(scale, c.scale);
    }
}
