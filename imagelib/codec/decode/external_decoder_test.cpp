/*
 * Runs decode handles against a fake GIF decoder that lives in the test and is reached through a
 * table of function pointers. The fixture makes a manager and registers the external decoder, and
 * a test that wants the host calls store() before it creates a handle. From then on each callback
 * finds the same GifHost through its user pointer, so a test can change palette or frame width and
 * read back what was asked. The host produces only palette indices, which leaves palette lookup,
 * transparency and canvas drawing to the library. Handles must be destroyed before the fixture
 * ends, because its destructor expects the count of open decoders to be zero.
 */
#include <gtest/gtest.h>

#include <cstring>
#include <string>
#include <vector>

#include "imagelib/codec/decode.h"
#include "imagelib/components/manager.h"
#include "imagelib/pixels/color_id.h"
#include "testing/guard.h"
#include "testing/stream.h"

// A host that brings a GIF decoder: its pictures reach decode handles, frame by frame, on a canvas.

namespace {

constexpr int kWidth = 4, kHeight = 2;

struct GifHost {
    uint32_t format = 0;  // asked for
    int opened = 0;
    int line = 0;
    bool ownPalette = false;
    uint16_t frameWidth = kWidth;

    // The descriptor carries `this` as user data and open() hands the same pointer back as the
    // decoder, so one cast serves both kinds of callback.
    static GifHost& of(void* user) { return *static_cast<GifHost*>(user); }
    static uint32_t handles(uint32_t format, void* user) {
        of(user).format = format;
        return format == kFormatGif;
    }
    static Result open(MStreamHandle, const char*, uint32_t, void* user, void** decoder) {
        // Counted up here and down in close(), so a leaked handle or a double close leaves the
        // count off zero at the end of the test.
        ++of(user).opened;
        *decoder = user;
        return kOk;
    }
    static Result close(void* user) {
        --of(user).opened;
        return kOk;
    }
    template <class Value>
    static Result give(const Value& from, void* value, int32_t size) {
        // A larger buffer is accepted and filled only at its start; a smaller one is refused
        // before anything is written.
        if (size < int32_t(sizeof(from))) return kBadArgument;
        std::memcpy(value, &from, sizeof(from));
        return kOk;
    }
    static Result getProp(void* user, uint32_t id, void* value, int32_t size) {
        switch (id) {
            case kPropImageSize:
            case kPropOutputSize:
                return give(__tag_size{kWidth, kHeight}, value, size);
            case kPropSourceColor:
                return give(kColorIndex8, value, size);
            case kPropPaletteCount:
                // More than the 256 entries an 8-bit index can reach. The kPropPalette case goes
                // by the size of the buffer and not by this number.
                return give(5000u, value, size);
            case kPropPalette:
                for (int i = 0; i < size / 4; ++i) {
                    // Entries are blue, green, red and a spare byte. Index 3 gives blue 48 and
                    // green 24, with red 128 for the frame's own palette and 64 otherwise, so the
                    // red byte tells which palette was used.
                    const uint8_t entry[4] = {uint8_t(i * 16), uint8_t(i * 8), uint8_t(of(user).ownPalette ? 128 : 64),
                                              0};
                    std::memcpy(static_cast<uint8_t*>(value) + i * 4, entry, 4);
                }
                return kOk;
            case kPropGifFrame: {
                GIFFrameInfo frame = {};
                frame.width = of(user).frameWidth;
                frame.height = kHeight;
                frame.delay = 12;
                // Index 2 is the transparent one, and decodeLines puts it at column 2 of each
                // line.
                frame.hasTransparency = 1;
                frame.transparentIndex = 2;
                frame.hasPalette = of(user).ownPalette;
                return give(frame, value, size);
            }
            default:
                return kBadArgument;
        }
    }
    static Result setProp(void*, uint32_t, void*, int32_t) { return kBadArgument; }
    // Each line holds the indices 0 to 3.
    static Result decodeLines(void* user, uint8_t* const* planes, const int32_t*, int32_t* first, int32_t* count) {
        // Writes kWidth bytes even when frameWidth is smaller, so a narrow frame still arrives
        // with a fourth index.
        for (int x = 0; x < kWidth; ++x) planes[0][x] = uint8_t(x);
        *first = of(user).line++ % kHeight;
        *count = 1;
        return kOk;
    }
    // The descriptor points at this object, so the host must outlive the decoders opened through
    // it.
    MHostDecoder descriptor() { return {handles, nullptr, open, close, getProp, setProp, decodeLines, this}; }
};

class ExternalDecoderTest : public testing::Test {
protected:
    // The host isn't stored here, so that a test can also see the external decoder registered with
    // nothing behind it.
    ExternalDecoderTest() {
        ZMCM_Create(nullptr, &manager);
        ZMCM_RegisterEx(manager, kExternalDecoder, kTypeDecoder, kSubtypeAny, kPriorityExternal, MDecoder_ExtImgCreate);
    }
    ~ExternalDecoderTest() override {
        // The manager goes first, while host is still alive: members end only after this body, so
        // late callbacks would still find it and be counted.
        ZMCM_Destroy(manager);
        EXPECT_EQ(host.opened, 0);
    }
    void store() {
        const MHostDecoder descriptor = host.descriptor();
        ZMCM_SetGlobalData(manager, kSharedHostDecoders + 31, &descriptor, sizeof(descriptor));
    }
    GifHost host;
    ZMCMHandle manager = nullptr;
};

}  // namespace

TEST_F(ExternalDecoderTest, DeclinesWithoutAHost) {
    // The length is given because the text holds zero bytes. It is a GIF signature, a 4 by 2
    // screen without a colour table, and the end mark: 6 + 7 + 1 = 14 bytes.
    const TestStream stream(std::string_view("GIF89a\4\0\2\0\0\0\0;", 14));
    MIDecHandle handle = nullptr;
    EXPECT_EQ(MIDec_Create(manager, stream.handle, kFormatUnknown, &handle), kUnsupported);
    EXPECT_EQ(handle, nullptr);
    const uint32_t excluded[] = {kExternalDecoder};
    // Manager and handle are both set, so this refusal comes from the codec layer below and not
    // from the argument check in s_MIDec_Create.
    EXPECT_EQ(MIDec_CreateEx(manager, stream.handle, kFormatUnknown, 0, excluded, 1, &handle), kBadArgument);
}

TEST_F(ExternalDecoderTest, NamesDecideAboutDoubtfulHeaders) {
    store();
    const TestStream stream(std::string_view("\0\0\5\5", 4));
    MIDecHandle handle = nullptr;
    // Like a WBMP: this host has none.
    EXPECT_EQ(MIDec_CreateWithFileName(manager, stream.handle, "photo.Wbmp", 0, &handle), kUnsupported);
    // handles() notes the format before it answers, so this shows that the name, in mixed case,
    // led to a question about WBMP which the host then declined.
    EXPECT_EQ(host.format, kFormatWbmp);
    // Anything: offered without asking first.
    EXPECT_EQ(MIDec_CreateWithFileName(manager, stream.handle, "photo.jpg", 0, &handle), kOk);
    MIDec_Destroy(handle);
}

TEST_F(ExternalDecoderTest, ComposesFramesOnACanvas) {
    store();
    // Bytes are in memory order. For ARGB the pixel is alpha 255, red 128, green 24, blue 48; the
    // 16-bit ones are a word with its low byte first, so 0x80C6 appears as C6 80.
    const struct {
        uint32_t colorId;
        std::vector<uint8_t> pixel;  // of index 3 in the frame's own palette: blue 48, green 24, red 128
    } kCanvases[] = {
        {kColorRgba32, {128, 24, 48, 255}}, {kColorBgra32, {48, 24, 128, 255}}, {kColorArgb32, {255, 128, 24, 48}},
        {kColorAbgr32, {255, 48, 24, 128}}, {kColorRgb24, {128, 24, 48}},       {kColorBgr24, {48, 24, 128}},
        {kColorRgb565, {0xC6, 0x80}},       {kColorBgr565, {0xD0, 0x30}},
    };
    for (const auto& canvas : kCanvases) {
        const size_t bytes = canvas.pixel.size();
        host.ownPalette = true;
        host.line = 0;
        const TestStream stream(std::string_view("GIF89a\4\0\2\0\0\0\0;", 14));
        MIDecHandle handle = nullptr;
        ASSERT_EQ(MIDec_Create(manager, stream.handle, kFormatUnknown, &handle), kOk);
        // The filler differs from the expected pixels, so a pixel that nobody painted can be told
        // apart.
        std::vector<uint8_t> pixels(kWidth * kHeight * bytes, 0x77);
        MBITMAP bitmap = {canvas.colorId, kWidth, kHeight, {int32_t(kWidth * bytes)}, {pixels.data()}};
        EXPECT_EQ(MIDec_SetProp(handle, kPropCanvas, &bitmap, sizeof(bitmap)), kOk);
        GIFFrameInfo frame;
        // Not just a check: reading the frame info stores it in the handle, and its width limits
        // how many pixels are drawn on the canvas.
        EXPECT_EQ(MIDec_GetProp(handle, kPropGifFrame, &frame, sizeof(frame)), kOk);
        // The canvas doesn't replace the caller's planes. The indices are decoded into this line
        // first and painted from there.
        uint8_t indices[kWidth];
        uint8_t* const planes[3] = {indices};
        const int32_t pitches[3] = {kWidth};
        for (int y = 0; y < kHeight; ++y) {
            int32_t first = 0, count = 1;
            EXPECT_EQ(MIDec_Scanlines(handle, planes, pitches, &first, &count), kOk);
            const uint8_t* line = pixels.data() + size_t(y) * kWidth * bytes;
            EXPECT_EQ(std::vector(line + 3 * bytes, line + 4 * bytes), canvas.pixel) << std::hex << canvas.colorId;
            EXPECT_EQ(line[2 * bytes], 0x77) << "the transparent index leaves the canvas alone";
        }
        MIDec_Destroy(handle);
    }
}

TEST_F(ExternalDecoderTest, ConvertsFramesByTheirPalette) {
    store();
    const TestStream stream(std::string_view("GIF89a\4\0\2\0\0\0\0;", 14));
    MIDecHandle handle = nullptr;
    ASSERT_EQ(MIDec_Create(manager, stream.handle, kFormatUnknown, &handle), kOk);
    uint32_t color = kColorRgba32;
    // The host's setProp refuses every property, so the colour has to be made from the indices by
    // the library.
    EXPECT_EQ(MIDec_SetProp(handle, kPropColor, &color, sizeof(color)), kOk);
    GIFFrameInfo frame;
    EXPECT_EQ(MIDec_GetProp(handle, kPropGifFrame, &frame, sizeof(frame)), kOk);
    std::vector<uint8_t> line(kWidth * 4);
    uint8_t* const planes[3] = {line.data()};
    const int32_t pitches[3] = {kWidth * 4};
    int32_t first = 0, count = 1;
    EXPECT_EQ(MIDec_Scanlines(handle, planes, pitches, &first, &count), kOk);
    // Red is 64 because the frame has no palette of its own. Index 1 becomes 64, 8, 16, 255; index
    // 2 keeps its colours but gets alpha 0, since there is no canvas to leave alone.
    const std::vector<uint8_t> expected = {64, 0, 0, 255, 64, 8, 16, 255, 64, 16, 32, 0, 64, 24, 48, 255};
    EXPECT_EQ(line, expected);
    MIDec_Destroy(handle);
}

TEST_F(ExternalDecoderTest, NarrowFramesStayNarrowInEveryColour) {
    store();
    host.frameWidth = 3;
    const TestStream stream(std::string_view("GIF89a\4\0\2\0\0\0\0;", 14));
    MIDecHandle handle = nullptr;
    ASSERT_EQ(MIDec_Create(manager, stream.handle, kFormatUnknown, &handle), kOk);
    GIFFrameInfo frame;
    EXPECT_EQ(MIDec_GetProp(handle, kPropGifFrame, &frame, sizeof(frame)), kOk);
    for (uint32_t color : {kColorRgba32, kColorRgb24}) {
        EXPECT_EQ(MIDec_SetProp(handle, kPropColor, &color, sizeof(color)), kOk);
        // Exactly three pixels: 12 bytes at four bytes each, 9 at three. A fourth pixel would run
        // past the end.
        GuardedBlock line(color == kColorRgba32 ? 12 : 9);
        uint8_t* const planes[3] = {line.data()};
        const int32_t pitches[3] = {int32_t(line.size())};
        int32_t first = 0, count = 1;
        EXPECT_EQ(MIDec_Scanlines(handle, planes, pitches, &first, &count), kOk);
        // The first pixel is index 0, whose blue and green are 0 and whose red is 64; red comes
        // first in both colours.
        EXPECT_EQ(line.data()[0], 64);
    }
    MIDec_Destroy(handle);
}
