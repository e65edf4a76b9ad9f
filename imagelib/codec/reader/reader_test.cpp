/*
 * Tests the reader against a decoder whose samples can be computed from plane, position and
 * reduction, so expected pixels need no stored pictures. The fixture makes a manager and a reader
 * for each test; a test then attaches a source, begins a request, reads parts into bitmaps and
 * compares them. Where scaling or turning makes the values hard to predict, bands are compared
 * with one read of the whole. The decoder also counts what it decodes and can be told to fail,
 * which shows how the kept pixels are used.
 */
#include "imagelib/codec/reader.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cstring>
#include <string>
#include <utility>

#include "imagelib/components/manager.h"
#include "testing/coordinate_decoder.h"
#include "testing/exact_bitmap.h"

namespace {

// The reader works with the manager, so it is made after it and destroyed before it.
class Reader : public testing::Test {
protected:
    void SetUp() override {
        ASSERT_EQ(ZMCM_Create(nullptr, &manager), kOk);
        ASSERT_EQ(MIDR_Create(nullptr, manager, 0, &reader), kOk);
    }
    void TearDown() override {
        // A test that destroys the reader itself sets it to null. MIDR_Destroy then answers
        // kBadArgument and does nothing else.
        MIDR_Destroy(reader);
        ZMCM_Destroy(manager);
    }
    Result read(const __tag_rect& output, const ExactBitmap& to) { return MIDR_GetData(reader, &output, &to.bitmap); }

    // Whether the bitmap holds the reduced picture from (x, y) on.
    static void expectPicture(const ExactBitmap& shown, int32_t x, int32_t y, int32_t reduction) {
        // Compares every plane byte by byte with what the decoder would give at that place. It
        // suits layouts in which one byte is one sample, such as grey and planar YUV.
        for (int plane = 0; plane < shown.layout.planes; ++plane) {
            // Chroma positions are divided by the pixels that share a sample, rounding down: with
            // two per sample, x = 5 begins at chroma column 2.
            const int32_t across = plane ? shown.layout.horizontal : 1, down = plane ? shown.layout.vertical : 1;
            // A failed ASSERT_EQ leaves this function but not the test that called it, so one
            // wrong picture gives one message and not thousands.
            for (int64_t row = 0; row < shown.layout.lines(plane, shown.bitmap.height); ++row)
                for (int64_t column = 0; column < shown.layout.lineBytes(plane, shown.bitmap.width); ++column)
                    ASSERT_EQ(shown.bitmap.plane[plane][row * shown.bitmap.pitch[plane] + column],
                              CoordinateDecoder::sampleAt(plane, x / across + column, y / down + row, reduction))
                        << "plane " << plane << ", " << column << ", " << row;
        }
    }

    ZMCMHandle manager = nullptr;
    MIDRHandle reader = nullptr;
};

}  // namespace

TEST_F(Reader, ReducedPicturesAreExactToThePixel) {
    struct Case {
        const char* why;
        int32_t width, height;
        uint32_t color;
        int32_t reduction;
    };
    // Each size can be divided by its reduction, so the output is the reduced picture itself and
    // no sampler blurs the comparison.
    const Case cases[] = {
        {"full size", 160, 96, kOldYuvPlanar22, 1},
        {"a half", 640, 480, kOldYuvPlanar22, 2},
        {"a quarter", 640, 480, kOldYuvPlanar22, 4},
        {"an eighth", 4000, 3000, kOldYuvPlanar22, 8},
        {"4:2:2", 640, 480, kOldYuvPlanar21, 4},
        {"4:4:4", 640, 480, kOldYuvPlanar11, 4},
        {"MCUs of 32 lines", 640, 480, kColorYuvPlanar14, 2},
        {"MCUs of 24 columns", 720, 480, kColorYuvPlanar31, 8},
        {"grey", 640, 480, kOldGray8, 8},
        {"smaller than an MCU", 10, 10, kOldYuvPlanar22, 1},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.why);
        CoordinateDecoder decoder(c.width, c.height, c.color);
        ASSERT_EQ(MIDR_AttachDecoder(reader, &decoder), kOk);
        const int32_t width = c.width / c.reduction, height = c.height / c.reduction;
        const uint32_t colorId = CoordinateDecoder::colorIdOf(c.color);
        // The same pixels have to come out in bands of 16 lines and in one piece.
        for (const uint32_t priority : {0, 1}) {
            MIDR_SetPriority(reader, priority);
            ASSERT_EQ(MIDR_BeginGetData(reader, nullptr, 0, kFlipNone, kResampleBilinear, width, height), kOk);
            ExactBitmap all(colorId, width, height);
            ASSERT_EQ(read({0, 0, width, height}, all), kOk);
            expectPicture(all, 0, 0, c.reduction);
            if (height < 16) continue;
            // From column 5 to width - 4 are width - 9 columns. The odd start in both directions
            // lies inside a 4:2:0 chroma sample and inside an MCU.
            ExactBitmap part(colorId, width - 9, 10);
            ASSERT_EQ(read({5, 7, width - 4, 17}, part), kOk);
            expectPicture(part, 5, 7, c.reduction);
        }
    }
}

// The source isn't moved by a pixel for these layouts, as it is where two pixels share a sample.
// The expected picture therefore begins at exactly (3, 5).
TEST_F(Reader, BeginsBetweenWideChromaSamples) {
    for (const uint32_t color : {kOldYuvPlanar41, kColorYuvPlanar31, kColorYuvPlanar14})
        for (const int32_t reduction : {1, 2}) {
            SCOPED_TRACE(testing::Message() << std::hex << color << " 1/" << reduction);
            CoordinateDecoder decoder(480, 480, color);
            ASSERT_EQ(MIDR_AttachDecoder(reader, &decoder), kOk);
            // Begins at (3, 5) and measures 100 by 80 in the reduced picture, whatever the
            // reduction. At 1/2 the rectangle is {6, 10, 206, 170}.
            const __tag_rect source = {3 * reduction, 5 * reduction, 103 * reduction, 85 * reduction};
            ASSERT_EQ(MIDR_BeginGetData(reader, &source, 0, kFlipNone, kResampleBilinear, 100, 80), kOk);
            // Grey output shows luma alone, which has a value of its own for each pixel. It
            // differs from the source's colour, so the read is converted and not copied.
            ExactBitmap shown(kColorGray8 | kYuvBt601Full, 100, 80);
            ASSERT_EQ(read({0, 0, 100, 80}, shown), kOk);
            expectPicture(shown, 3, 5, reduction);
        }
}

// Checks the pixels and also how many were decoded; a cache that decoded everything again would
// show the same picture.
TEST_F(Reader, PanningDecodesOnlyWhatIsNew) {
    CoordinateDecoder decoder(3000, 2000);
    ASSERT_EQ(MIDR_AttachDecoder(reader, &decoder), kOk);
    MIDR_SetPriority(reader, 1);
    struct Case {
        const char* why;
        __tag_rect source;
        int64_t newPixels;
    };
    const Case cases[] = {
        {"first", {0, 0, 1024, 1024}, 1024 * 1024},
        {"down", {0, 256, 1024, 1280}, 1024 * 256},
        {"the same again", {0, 256, 1024, 1280}, 0},
        {"up", {0, 0, 1024, 1024}, 1024 * 256},
        {"right", {64, 0, 1088, 1024}, 64 * 1024},
        {"left", {0, 0, 1024, 1024}, 64 * 1024},
        {"by 20 pixels: the next MCUs", {0, 20, 1024, 1044}, 1024 * 32},
        {"aside and down", {512, 512, 1536, 1536}, 1024 * 1024},
        {"to the last line", {512, 976, 1536, 2000}, 1024 * 464},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.why);
        // Counted from zero for each case, while the reader keeps its pixels.
        decoder.decodedPixels = 0;
        ASSERT_EQ(MIDR_BeginGetData(reader, &c.source, 0, kFlipNone, kResampleBilinear, 1024, 1024), kOk);
        uint32_t cost = 0;
        EXPECT_EQ(MIDR_GetMemCost(reader, &c.source, kColorYuvPlanar22 | kYuvBt601Full, &cost), kOk);
        // 4:2:0 takes a byte and a half per pixel, so the visible pixels alone need 1572864 bytes.
        // The block may be larger.
        EXPECT_GE(cost, 1024u * 1024 * 3 / 2);
        ExactBitmap shown(kColorYuvPlanar22 | kYuvBt601Full, 1024, 1024);
        ASSERT_EQ(read({0, 0, 1024, 1024}, shown), kOk);
        expectPicture(shown, c.source.left, c.source.top, 1);
        EXPECT_EQ(decoder.decodedPixels, c.newPixels);
    }
}

// A fetch that reuses old pixels may already have moved them when the decoder fails. Reading the
// first area again must not show that half-finished state.
TEST_F(Reader, AFailedReadLeavesNoOldPixels) {
    CoordinateDecoder decoder(1600, 1600);
    ASSERT_EQ(MIDR_AttachDecoder(reader, &decoder), kOk);
    MIDR_SetPriority(reader, 1);
    ASSERT_EQ(MIDR_BeginGetData(reader, nullptr, 0, kFlipNone, kResampleBilinear, 1600, 1600), kOk);
    for (const int32_t next : {160, 0, 176}) {
        ExactBitmap shown(kColorYuvPlanar22 | kYuvBt601Full, 1600, 320);
        ASSERT_EQ(read({0, 80, 1600, 400}, shown), kOk);
        // Counts for one failure: the read after the next one succeeds without a reset.
        decoder.failure = 77;
        ASSERT_EQ(read({0, next, 1600, next + 320}, shown), 77u) << "the callback's own answer";
        ASSERT_EQ(read({0, 80, 1600, 400}, shown), kOk);
        expectPicture(shown, 0, 80, 1);
    }
}

// The editor's budget may hold what a read needs, but not beside what the last one left.
TEST_F(Reader, GivesKeptPixelsUpWhereMemoryIsShort) {
    CoordinateDecoder decoder(1024, 1024);
    VMMHandle vmm = nullptr;
    ASSERT_EQ(VMM_Create(nullptr, &vmm), kOk);
    // Room for 288 lines of 1024 pixels in 4:2:0, which is 442368 bytes.
    ASSERT_EQ(VMM_SetMaxMem(vmm, 1024 * 288 * 3 / 2), kOk);
    // A VMM is chosen when a reader is made, so the fixture's reader has to be replaced.
    MIDR_Destroy(reader);
    ASSERT_EQ(MIDR_CreateEx(nullptr, vmm, manager, 0, &reader), kOk);
    ASSERT_EQ(MIDR_AttachDecoder(reader, &decoder), kOk);
    MIDR_SetPriority(reader, 1);
    ASSERT_EQ(MIDR_BeginGetData(reader, nullptr, 0, kFlipNone, kResampleBilinear, 1024, 1024), kOk);
    // Each read fits the budget alone, but not next to its predecessor: 128 and 256 lines make
    // 384, and 256 and 64 make 320, both more than 288. The areas overlap or touch, so the cache
    // has something it could have kept.
    for (const auto& [top, lines] : {std::pair{0, 128}, {64, 256}, {320, 64}, {256, 256}}) {
        ExactBitmap shown(kColorYuvPlanar22 | kYuvBt601Full, 1024, lines);
        ASSERT_EQ(read({0, top, 1024, top + lines}, shown), kOk) << top;
        expectPicture(shown, 0, top, 1);
    }
    // This reader doesn't own its VMM and must be gone before it. The null keeps TearDown from
    // destroying the reader twice.
    EXPECT_EQ(MIDR_Destroy(std::exchange(reader, nullptr)), kOk);
    VMM_Destroy(vmm);
}

// Two readers may share a decoder, and each expects it as it left it.
TEST_F(Reader, SharesItsDecoder) {
    CoordinateDecoder decoder(640, 640);
    MIDRHandle second = nullptr;
    ASSERT_EQ(MIDR_Create(nullptr, manager, 0, &second), kOk);
    ASSERT_EQ(MIDR_AttachDecoder(reader, &decoder), kOk);
    ASSERT_EQ(MIDR_AttachDecoder(second, &decoder), kOk);
    // One reader needs 1/2 and the other 1/8 of the same 640 pixels. The last one to begin leaves
    // the decoder at 1/8.
    ASSERT_EQ(MIDR_BeginGetData(reader, nullptr, 0, kFlipNone, kResampleBilinear, 320, 320), kOk);
    ASSERT_EQ(MIDR_BeginGetData(second, nullptr, 0, kFlipNone, kResampleBilinear, 80, 80), kOk);
    // The reads take turns, so each finds the decoder with the other's reduction and has to set
    // its own again.
    for (int32_t y = 0; y < 80; y += 16) {
        ExactBitmap half(kColorYuvPlanar22 | kYuvBt601Full, 320, 16), eighth(kColorYuvPlanar22 | kYuvBt601Full, 80, 16);
        ASSERT_EQ(read({0, y, 320, y + 16}, half), kOk);
        const __tag_rect band = {0, y, 80, y + 16};
        ASSERT_EQ(MIDR_GetData(second, &band, &eighth.bitmap), kOk);
        expectPicture(half, 0, y, 2);
        expectPicture(eighth, 0, y, 8);
    }
    MIDR_Destroy(second);
}

// Bands of a picture that is turned run upwards through a file that can only be read downwards.
TEST_F(Reader, DecodesTurnedProgressivePhotosOnce) {
    CoordinateDecoder decoder(1600, 1200);
    decoder.progressive = 1;
    ASSERT_EQ(MIDR_AttachDecoder(reader, &decoder), kOk);
    for (const uint32_t priority : {0, 1}) {
        MIDR_SetPriority(reader, priority);
        decoder.reads = 0;
        // Half a turn puts the last source lines first. Even at three bytes per pixel the picture
        // takes 5760000 bytes, well below the limit for decoding at once, so the first band can
        // fetch everything for the other 24.
        ASSERT_EQ(MIDR_BeginGetData(reader, nullptr, 180, kFlipNone, kResampleBilinear, 1600, 1200), kOk);
        for (int32_t y = 0; y < 1200; y += 48) {
            ExactBitmap shown(kColorBgr24, 1600, 48);
            ASSERT_EQ(read({0, y, 1600, y + 48}, shown), kOk);
        }
        // One pass at most for all 25 bands. In the second round it may be none, because a new
        // request and another priority leave the kept pixels in place.
        EXPECT_LE(decoder.reads, 1);
    }
}

// However an output is cut into bands, no seam may show: each band has to equal the same lines of
// a single read, byte for byte.
TEST_F(Reader, BandsEqualTheWhole) {
    CoordinateDecoder decoder(400, 280);
    ASSERT_EQ(MIDR_AttachDecoder(reader, &decoder), kOk);
    // Planar bands of 7 lines cut chroma samples in two.
    for (const uint32_t color : {kColorBgr24, kColorYuvPlanar22}) {
        // The full size, an uneven reduction with different ratios across and down, exactly an
        // eighth, and an enlargement.
        for (const auto& [width, height] : {__tag_size{400, 280}, {133, 101}, {50, 35}, {600, 440}}) {
            for (const auto& [rotation, flip] : {std::pair{0, 0}, {0, 2}, {90, 0}, {180, 0}, {270, 0}, {270, 1}}) {
                SCOPED_TRACE(std::to_string(width) + ", " + std::to_string(rotation) + ", " + std::to_string(flip));
                // After a quarter turn the picture lies on its side, and the output's width and
                // height change places.
                const bool lies = rotation % 180 != 0;
                const int32_t across = lies ? height : width, down = lies ? width : height;
                MIDR_SetPriority(reader, 1);
                ASSERT_EQ(MIDR_BeginGetData(reader, nullptr, rotation, flip, kResampleBilinear, across, down), kOk);
                const ExactBitmap whole(color, across, down);
                ASSERT_EQ(read({0, 0, across, down}, whole), kOk);
                for (const int32_t lines : {16, 10, 7}) {
                    // Bands of 16 lines are read at priority 1, those of 10 and 7 at priority 0.
                    MIDR_SetPriority(reader, lines == 16);
                    // Without this the bands would be served from what the whole read left in the
                    // cache, and their own decoding would go untested. Attaching also ends the
                    // request, hence the new one below.
                    ASSERT_EQ(MIDR_AttachDecoder(reader, &decoder), kOk) << "drops what is kept";
                    ASSERT_EQ(MIDR_BeginGetData(reader, nullptr, rotation, flip, kResampleBilinear, across, down), kOk);
                    for (int32_t y = 0; y < down; y += lines) {
                        // The last band may be shorter: 101 lines in bands of 16 leave 5.
                        const int32_t count = std::min(lines, down - y);
                        const ExactBitmap band(color, across, count), expected(color, across, count);
                        ASSERT_EQ(read({0, y, across, y + count}, band), kOk);
                        // The lines are copied into a bitmap of the band's size, so that both
                        // sides have the same layout and can be compared as plain bytes.
                        copyPixels(whole.layout, planesOf(expected.bitmap),
                                   planesOf(whole.bitmap).at(whole.layout, 0, y), across, count);
                        ASSERT_TRUE(band.bytes() == expected.bytes()) << lines << " lines from " << y;
                    }
                }
            }
        }
    }
}

TEST_F(Reader, TakesItsPartsOfABitmap) {
    ExactBitmap source(kColorBgr24, 64, 48);
    // A line has 192 bytes. The same byte one line further down differs by 65 modulo 256, so a
    // read that is off by a line is noticed.
    for (int i = 0; i < 64 * 48 * 3; ++i) source.bitmap.plane[0][i] = static_cast<uint8_t>(i * 7 + i / 192);
    ASSERT_EQ(MIDR_AttachBitmap(reader, &source.bitmap), kOk);
    const __tag_rect part = {8, 4, 40, 36};
    ExactBitmap shown(kColorBgr24, 32, 32);
    ASSERT_EQ(MIDR_BeginGetData(reader, &part, 0, kFlipNone, kResampleBilinear, 32, 32), kOk);
    ASSERT_EQ(read({0, 0, 32, 32}, shown), kOk);
    for (int y = 0; y < 32; ++y)
        ASSERT_EQ(std::memcmp(shown.bitmap.plane[0] + y * 96, source.bitmap.plane[0] + (y + 4) * 192 + 24, 96), 0);

    ASSERT_EQ(MIDR_BeginGetData(reader, &part, 180, kFlipNone, kResampleBilinear, 32, 32), kOk);
    ASSERT_EQ(read({0, 0, 32, 32}, shown), kOk);
    EXPECT_EQ(std::memcmp(shown.bitmap.plane[0], source.bitmap.plane[0] + 35 * 192 + 39 * 3, 3), 0);

    // The editor unlocks the pixels between two reads.
    uint8_t* const pixels = std::exchange(source.bitmap.plane[0], nullptr);
    // The bitmap is still attached and the request still active, so the missing plane has to be
    // noticed by the read itself.
    EXPECT_EQ(read({0, 0, 32, 32}, shown), kBadArgument);
    source.bitmap.plane[0] = pixels;
}

// A part may begin inside a chroma sample, or between two pixels that share one.
TEST_F(Reader, PartsOfABitmapBeginAnywhere) {
    for (const uint32_t color : {kColorYuv422Code0, kColorYuvPlanar22, kColorYuvPlanar41, kColorNv21, kColorRgb565}) {
        // Both sides are odd, so in layouts with shared chroma the last column or line has a
        // sample that isn't fully used.
        const ExactBitmap source(color, 61, 47);
        for (int plane = 0; plane < source.layout.planes; ++plane) {
            // Where chroma is interleaved, planes 1 and 2 point into the same lines, and either
            // may come first. Filling from the lower address leaves no byte out.
            uint8_t* const first =
                plane ? std::min(source.bitmap.plane[plane], source.bitmap.plane[2]) : source.bitmap.plane[0];
            const int64_t bytes = source.layout.lines(plane, 47) * source.bitmap.pitch[plane];
            // The values run from 60 to 189 and keep away from both ends of the range.
            for (int64_t i = 0; i < bytes; ++i) first[i] = static_cast<uint8_t>(60 + (i * 37 + i / 61 * 11) % 130);
        }
        ASSERT_EQ(MIDR_AttachBitmap(reader, &source.bitmap), kOk);
        // The nearest sampler doesn't blend across the edge of a part, so a part has to match the
        // same place in the whole picture exactly.
        ASSERT_EQ(MIDR_BeginGetData(reader, nullptr, 0, kFlipNone, kResampleNearest, 61, 47), kOk);
        const ExactBitmap whole(kColorBgr24, 61, 47);
        ASSERT_EQ(read({0, 0, 61, 47}, whole), kOk);
        // Each part is 33 by 29. Starting at columns 1, 2 and 3 covers the places inside a chroma
        // sample four pixels wide, and the last part reaches the bottom right corner.
        for (const __tag_rect& part : {__tag_rect{1, 1, 34, 30}, {2, 3, 35, 32}, {3, 0, 36, 29}, {28, 18, 61, 47}}) {
            ASSERT_EQ(MIDR_BeginGetData(reader, &part, 0, kFlipNone, kResampleNearest, 33, 29), kOk);
            const ExactBitmap shown(kColorBgr24, 33, 29), expected(kColorBgr24, 33, 29);
            ASSERT_EQ(read({0, 0, 33, 29}, shown), kOk);
            copyPixels(whole.layout, planesOf(expected.bitmap),
                       planesOf(whole.bitmap).at(whole.layout, part.left, part.top), 33, 29);
            EXPECT_TRUE(shown.bytes() == expected.bytes()) << std::hex << color << " from " << part.left;
        }
    }
}

TEST_F(Reader, CanvasAroundThePicture) {
    struct Case {
        const char* why;
        int32_t width;
        __tag_rect canvas;
        uint32_t result;
    };
    // A result of 3 is kUnsupported, for borders that don't fit multiples of 16, and 2 is
    // kBadArgument, for a canvas that doesn't enclose the picture. In the last case the picture
    // ends at 16 + 1024 = 1040, which is 65 times 16.
    const Case cases[] = {
        {"8 is no multiple of 16", 1024, {-8, 0, 1032, 768}, 3},
        {"the right edge lies at 1016", 1000, {-16, 0, 1016, 768}, 3},
        {"it cuts the picture", 1024, {16, 0, 1040, 768}, 2},
        {"as it should be", 1024, {-16, 0, 1040, 768}, 0},
    };
    for (const Case& c : cases) {
        CoordinateDecoder decoder(c.width, 768);
        ASSERT_EQ(MIDR_AttachDecoder(reader, &decoder), kOk);
        EXPECT_EQ(MIDR_SetProp(reader, kReaderCanvas, &c.canvas, sizeof c.canvas), c.result) << c.why;
        if (c.result) continue;
        EXPECT_EQ(MIDR_SetProp(reader, kReaderCanvas, &c.canvas, sizeof c.canvas), 3u) << "only once";

        // Nothing is written where the canvas shows; inside, the picture is where it belongs.
        for (const int32_t rotation : {0, 90, 180, 270}) {
            // The canvas is 1056 by 768, the 1024 columns of the picture with 16 on either side.
            // Quarter turns swap the two.
            const int32_t across = rotation % 180 ? 768 : 1056, down = rotation % 180 ? 1056 : 768;
            ASSERT_EQ(MIDR_BeginGetData(reader, nullptr, rotation, kFlipNone, kResampleNearest, across, down), kOk);
            __tag_rect data = {};
            ASSERT_EQ(MIDR_GetProp(reader, kReaderDataRegion, &data, sizeof data), kOk);
            const __tag_rect all = rotation % 180 ? __tag_rect{0, 16, 768, 1040} : __tag_rect{16, 0, 1040, 768};
            // The region may be smaller than the picture, as pixels near its edge can depend on
            // the canvas, but by no more than 4 in either direction.
            EXPECT_TRUE(contains(all, data) && widthOf(data) > widthOf(all) - 5 && heightOf(data) > heightOf(all) - 5);
            ExactBitmap shown(kColorGray8 | kYuvBt601Full, across, down);
            // Cleared beforehand, so that a pixel written outside the data region shows up as
            // something other than 0.
            std::memset(shown.bitmap.plane[0], 0, static_cast<size_t>(across) * down);
            ASSERT_EQ(read({0, 0, across, down}, shown), kOk);
            // Mismatches are counted and reported once per rotation; one check for each of the
            // 811008 pixels could flood the log.
            int wrong = 0;
            for (int32_t y = 0; y < down; ++y) {
                for (int32_t x = 0; x < across; ++x) {
                    int32_t column = x, row = y;
                    if (rotation == 90) column = y, row = across - 1 - x;
                    if (rotation == 180) column = across - 1 - x, row = down - 1 - y;
                    if (rotation == 270) column = down - 1 - y, row = x;
                    const bool inside = contains(data, {x, y, x + 1, y + 1});
                    // The picture begins at column 16 of the canvas, so 16 is taken off to get its
                    // own column. Outside the region the cleared 0 must still be there.
                    wrong += shown.bitmap.plane[0][static_cast<ptrdiff_t>(y) * across + x] !=
                             (inside ? CoordinateDecoder::sampleAt(0, column - 16, row, 1) : 0);
                }
            }
            EXPECT_EQ(wrong, 0) << rotation;
        }
    }
}

TEST_F(Reader, AnswersBadRequests) {
    ExactBitmap shown(kColorBgr24, 32, 32);
    EXPECT_EQ(MIDR_BeginGetData(reader, nullptr, 0, kFlipNone, kResampleBilinear, 32, 32), kOk)
        << "without a source nothing is prepared";
    EXPECT_EQ(read({0, 0, 32, 32}, shown), kOk) << "and nothing written";

    CoordinateDecoder decoder(640, 480);
    ASSERT_EQ(MIDR_AttachDecoder(reader, &decoder), kOk);
    // One column wider than the picture.
    const __tag_rect outside = {0, 0, 641, 480};
    EXPECT_EQ(MIDR_BeginGetData(reader, &outside, 0, kFlipNone, kResampleBilinear, 32, 32), kBadArgument);
    // Mirroring both ways is the same as half a turn and has to be asked for as a rotation.
    EXPECT_EQ(MIDR_BeginGetData(reader, nullptr, 0, kFlipBoth, kResampleBilinear, 32, 32), kBadArgument);
    EXPECT_EQ(MIDR_BeginGetData(reader, nullptr, 0, kFlipNone, kResampleBilinear, 0, 32), kBadArgument);
    // Counts as 90 degrees. The calls before it left no request active, so the reads below depend
    // on this one.
    ASSERT_EQ(MIDR_BeginGetData(reader, nullptr, -270, kFlipNone, kResampleBilinear, 64, 64), kOk);
    EXPECT_EQ(read({0, 0, 33, 32}, shown), kBadArgument) << "wider than the bitmap";
    EXPECT_EQ(read({40, 0, 65, 32}, shown), kBadArgument) << "outside the output";
    // The last quarter of the output fits the bitmap exactly, and its right and bottom edges may
    // equal the output's size.
    EXPECT_EQ(read({32, 32, 64, 64}, shown), kOk);
    // Refused before anything is stored, as the bit lies outside the range mask.
    EXPECT_EQ(MIDR_SetITURMask(reader, 0x4000), kUnsupported);
    EXPECT_EQ(MIDR_SetITURMask(reader, kYuvBt709Studio), kOk);
    // The value is looked up in the manager, because that is where the reader puts it for everyone
    // who shares it.
    EXPECT_EQ(sharedValue<uint32_t>(manager, kSharedYuvRange), kYuvBt709Studio);
}
