/*
 * Reads parts of pictures through the region code and checks them against a decoder whose samples
 * follow from plane, column, line and reduction, so that expected values can be computed. The
 * fixture fills the records of a decode and a codec handle by hand over one shared component: open
 * comes first, then zoom or a size set directly, then readDecode or readCodec. Both records carry
 * decoded pixels over to the next read in kept, and decodedRows shows how much was decoded anew.
 * The last test uses real decode handles over bitmaps in memory.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <cstring>

#include "imagelib/codec/decode/kept_pixels.h"
#include "imagelib/codec/handles.h"
#include "imagelib/codec/reader.h"
#include "imagelib/components/manager.h"
#include "testing/coordinate_decoder.h"
#include "testing/exact_bitmap.h"

// The three roads from a region decoder to callers' planes: the image data reader, decode handles, and codec handles in
// zoomed mode.

namespace {

class Regions : public testing::Test {
protected:
    void SetUp() override { ASSERT_EQ(ZMCM_Create(nullptr, &manager), kOk); }
    void TearDown() override {
        decode.kept.reset();
        codec.kept.reset();
        ZMCM_Destroy(manager);
    }

    // Handles as they are after creation, over a decoder without a file.
    void open(CoordinateDecoder& decoder, uint32_t oldColorId) {
        __tag_size size = {};
        decoderTable(&decoder).GetProp(&decoder, kPropImageSize, &size, sizeof size);
        // This empties the whole decode record, kept pixels included. The codec record is filled
        // field by field, so its leftovers are cleared below.
        decode = {};
        decode.manager = codec.manager = manager;
        decode.component = codec.component = &decoder;
        decode.componentId = kJpegDecoder;
        decode.fileFormat = kFormatJpeg;
        decode.decodesRegions = true;
        decode.imageSize = decode.outputSize = codec.imageSize = size;
        decode.outputRegion = {0, 0, size.cx, size.cy};
        // The decode record holds new colour ids and the codec record old ones, so the decode side
        // is translated.
        decode.sourceColor = decode.outputColor = CoordinateDecoder::colorIdOf(oldColorId);
        codec.componentColor = codec.outputColor = oldColorId;
        // Source and target get the same layout, which means no colour change until a test puts
        // another one in codec.target.
        EXPECT_EQ(PlaneLayout::of(decode.sourceColor, &codec.source), kOk);
        codec.target = codec.source;
        codec.zoomed = true;
        codec.outputSize = {};
        codec.kept.reset();
    }
    void zoom(int32_t width, int32_t height) {
        decode.outputSize = codec.outputSize = {width, height};
        decode.outputRegion = {0, 0, width, height};
    }
    Result readDecode(const ExactBitmap& to, int32_t firstLine) {
        return decodeDirectLines(decode, to.bitmap.plane, to.bitmap.pitch, firstLine, to.bitmap.height);
    }
    Result readCodec(const ExactBitmap& to, const __tag_rect& region) {
        codec.outputRegion = region;
        return decodeZoomedRegion(codec, to.bitmap.plane, to.bitmap.pitch, &lineCount);
    }

    ZMCMHandle manager = nullptr;
    MIDecRecord decode;
    MCodecRecord codec;
    int32_t lineCount = 0;
};

}  // namespace

TEST_F(Regions, NothingOutsideThePlanes) {
    struct Case {
        const char* why;
        __tag_size image;
        uint32_t color;
        __tag_size output;
        int32_t firstLine, lines;
    };
    const Case cases[] = {
        {"241 reduced lines for 240", {640, 481}, kOldYuvPlanar22, {320, 240}, 0, 240},
        {"513 reduced columns for 512", {4097, 3073}, kOldYuvPlanar22, {512, 384}, 0, 384},
        {"a band that ends inside an MCU", {640, 480}, kOldYuvPlanar22, {640, 480}, 20, 10},
        {"a band that begins inside a chroma sample", {640, 480}, kOldYuvPlanar22, {320, 240}, 21, 9},
        {"MCUs of 32 lines", {640, 470}, kColorYuvPlanar14, {640, 470}, 0, 470},
        {"a band of them", {640, 470}, kColorYuvPlanar14, {320, 235}, 100, 10},
        {"a picture smaller than an MCU", {10, 10}, kOldYuvPlanar22, {10, 10}, 0, 10},
        {"whole MCUs", {640, 480}, kOldYuvPlanar22, {640, 480}, 0, 480},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.why);
        CoordinateDecoder decoder(c.image.cx, c.image.cy, c.color);
        open(decoder, c.color);
        zoom(c.output.cx, c.output.cy);
        const __tag_rect part = {0, c.firstLine, c.output.cx, c.firstLine + c.lines};
        ExactBitmap byDecode(decode.sourceColor, c.output.cx, c.lines),
            byCodec = {decode.sourceColor, c.output.cx, c.lines}, byReader(decode.sourceColor, c.output.cx, c.lines);
        EXPECT_EQ(readDecode(byDecode, c.firstLine), kOk);
        EXPECT_EQ(readCodec(byCodec, part), kOk);
        EXPECT_EQ(lineCount, c.lines);
        MIDRHandle reader = nullptr;
        ASSERT_EQ(MIDR_Create(nullptr, manager, 0, &reader), kOk);
        ASSERT_EQ(MIDR_AttachDecoder(reader, &decoder), kOk);
        ASSERT_EQ(MIDR_BeginGetData(reader, nullptr, 0, kFlipNone, kResampleBilinear, c.output.cx, c.output.cy), kOk);
        EXPECT_EQ(MIDR_GetData(reader, &part, &byReader.bitmap), kOk);
        MIDR_Destroy(reader);
        // The pixels of the filled-up MCUs reach nobody, and all roads lead to the same picture.
        EXPECT_TRUE(byDecode.bytes() == byCodec.bytes());
        EXPECT_TRUE(byDecode.bytes() == byReader.bytes());
        // At full size nothing is resampled, so the first sample is known exactly: plane 0, column
        // 0, the first line of the band, reduction 1.
        if (c.output == c.image) {
            EXPECT_EQ(byDecode.bitmap.plane[0][0], CoordinateDecoder::sampleAt(0, 0, c.firstLine, 1));
        }
    }
}

TEST_F(Regions, DecodeHandlesReadBandsOfTheirRegion) {
    CoordinateDecoder decoder(4000, 3000);
    open(decoder, kOldYuvPlanar22);
    zoom(500, 375);
    ExactBitmap whole(decode.sourceColor, 500, 375), line(decode.sourceColor, 500, 16);
    ASSERT_EQ(readDecode(whole, 10), kOk) << "as many lines as the region has are the region, whatever comes first";
    EXPECT_EQ(whole.bitmap.plane[0][374 * 500 + 499], CoordinateDecoder::sampleAt(0, 499, 374, 8));

    zoom(4000, 3000);
    decode.outputRegion = {0, 160, 4000, 2000};
    ExactBitmap band(decode.sourceColor, 4000, 160);
    ASSERT_EQ(readDecode(band, 0), kOk);
    EXPECT_EQ(band.bitmap.plane[0][0], CoordinateDecoder::sampleAt(0, 0, 160, 1));
    decoder.decodedRows = 0;
    ASSERT_EQ(readDecode(band, 16), kOk);
    EXPECT_EQ(decoder.decodedRows, 16) << "the rest is kept";
    // The same rectangle of another reduction is another picture.
    zoom(2000, 1500);
    decode.outputRegion = {0, 160, 2000, 1500};
    ExactBitmap half(decode.sourceColor, 2000, 160);
    ASSERT_EQ(readDecode(half, 16), kOk);
    EXPECT_EQ(half.bitmap.plane[0][0], CoordinateDecoder::sampleAt(0, 0, 176, 2));

    decode.outputRegion.right = 2001;
    EXPECT_EQ(readDecode(half, 0), kNotReady);
}

TEST_F(Regions, ZoomedStripsFitTogether) {
    CoordinateDecoder decoder(3000, 2000);
    open(decoder, kOldYuvPlanar22);
    EXPECT_EQ(PlaneLayout::of(kColorBgr24, &codec.target), kOk);
    // Full size, an exact half, and a size that no whole reduction gives: 3000 / 700 is about 4.3.
    for (const __tag_size output : {__tag_size{3000, 2000}, {1500, 1000}, {700, 467}}) {
        codec.outputSize = output;
        ExactBitmap whole(kColorBgr24, output.cx, output.cy);
        ASSERT_EQ(readCodec(whole, {0, 0, output.cx, output.cy}), kOk);
        for (const int32_t lines : {64, 10, 7}) {
            codec.kept.reset();
            decoder.decodedRows = 0;
            // Twelve strips at most. With 467 lines and strips of 64 the last one starts at 448,
            // asks for lines up to 512 and gets 19.
            const int32_t end = std::min(output.cy, 12 * lines);
            for (int32_t y = 0; y < end; y += lines) {
                ExactBitmap strip(kColorBgr24, output.cx, lines);
                // The last strip may ask for more than there is.
                ASSERT_EQ(readCodec(strip, {0, y, output.cx, y + lines}), kOk);
                // One comparison covers lineCount lines in a run, which relies on both bitmaps
                // having the same pitch.
                ASSERT_EQ(std::memcmp(strip.bitmap.plane[0],
                                      whole.bitmap.plane[0] + static_cast<ptrdiff_t>(y) * whole.bitmap.pitch[0],
                                      static_cast<size_t>(strip.bitmap.pitch[0]) * lineCount),
                          0);
            }
            // Counts source lines: twelve strips of 10 out of 1000 lines end at 120, so 1 + 120 *
            // 2000 / 1000 = 241. The 32 on top leave room for two rows of MCUs.
            const int64_t needed = 1 + int64_t{end} * 2000 / output.cy;
            EXPECT_LE(decoder.decodedRows, needed + 32) << "no line is decoded twice";
        }
    }
    __tag_rect region = {};
    decoderTable(&decoder).GetProp(&decoder, kPropRegion, &region, sizeof region);
    EXPECT_EQ(region, (__tag_rect{0, 0, 16, 16})) << "the component is back at full size";

    ExactBitmap strip(kColorBgr24, 16, 16);
    EXPECT_EQ(readCodec(strip, {16, 16, 16, 32}), kBadArgument);
    EXPECT_EQ(readCodec(strip, {-1, 0, 15, 16}), kBadArgument);
}

TEST_F(Regions, ProgressCanStopAZoomedRead) {
    CoordinateDecoder decoder(640, 480);
    open(decoder, kOldYuvPlanar22);
    EXPECT_EQ(PlaneLayout::of(kColorBgr24, &codec.target), kOk);
    struct Seen {
        int32_t last = 0, calls = 0;
    } seen;
    // A value other than 0 stops the read and becomes its result, here 55 from the first call at
    // 50 percent or more. Each call has to report more than the one before.
    MProgress progress = {[](int32_t percent, void* user) {
                              auto& seen = *static_cast<Seen*>(user);
                              EXPECT_GT(percent, seen.last);
                              seen.last = percent;
                              ++seen.calls;
                              return percent >= 50 ? 55 : 0;
                          },
                          &seen};
    decoderTable(&decoder).SetProp(&decoder, kPropProgress, &progress, sizeof progress);
    ExactBitmap shown(kColorBgr24, 640, 480);
    EXPECT_EQ(readCodec(shown, {0, 0, 640, 480}), 55u);
    EXPECT_GT(seen.calls, 5);
    EXPECT_LT(seen.last, 60);
    // The caller's progress, set on the component itself, must still be in place after the stopped
    // read.
    MProgress after = {};
    decoderTable(&decoder).GetProp(&decoder, kPropProgress, &after, sizeof after);
    EXPECT_EQ(after.user, &seen);
}

TEST_F(Regions, BitmapsInMemoryAreReadLikeFiles) {
    const uint32_t colors[] = {kColorBgr24,
                               kColorRgba32,
                               kColorRgb565,
                               kColorYuvPlanar22 | kYuvBt601Full,
                               kColorNv21,
                               kColorNv12,
                               kColorGray8 | kYuvBt601Full,
                               kColorIndex8};
    for (const uint32_t color : colors) {
        SCOPED_TRACE(color);
        const ExactBitmap source(color, 37, 29);
        for (int i = 0; i < source.layout.planes; ++i) {
            const bool pairs = source.layout.isSemiPlanar() && i == 1;
            // Semi-planar bitmaps have U and V interleaved in one plane, with a pointer to each.
            // The lower pointer is where the plane begins, whichever of the two comes first.
            uint8_t* const plane =
                pairs ? std::min(source.bitmap.plane[1], source.bitmap.plane[2]) : source.bitmap.plane[i];
            const int64_t bytes = source.bitmap.pitch[i] * source.layout.lines(i, 29);
            // Neighbours differ by 7, and as 7 is odd, a value comes back after 256 bytes and not
            // before, so a read from a slightly shifted place is noticed.
            for (int64_t at = 0; at < bytes; ++at) plane[at] = static_cast<uint8_t>(at * 7 + i);
        }
        MIDecHandle handle = nullptr;
        const auto stream = reinterpret_cast<MStreamHandle>(const_cast<MBITMAP*>(&source.bitmap));
        ASSERT_EQ(MIDec_Create(manager, stream, kFormatBitmap, &handle), kOk);
        // The whole picture, a part that begins at even coordinates, and one whose left and top
        // are odd and so fall inside a chroma sample of 4:2:0.
        for (const __tag_rect& part : {__tag_rect{0, 0, 37, 29}, {4, 6, 21, 17}, {3, 5, 37, 12}}) {
            __tag_rect region = part;
            EXPECT_EQ(MIDec_SetProp(handle, kPropOutputRegion, &region, sizeof region), kOk);
            const ExactBitmap shown(color, widthOf(part), heightOf(part)),
                expected(color, widthOf(part), heightOf(part));
            int32_t firstLine = 0, lineCount = heightOf(part);
            EXPECT_EQ(MIDec_Scanlines(handle, shown.bitmap.plane, shown.bitmap.pitch, &firstLine, &lineCount), kOk);
            copyPixels(source.layout, planesOf(expected.bitmap),
                       planesOf(source.bitmap).at(source.layout, part.left, part.top), widthOf(part), heightOf(part));
            EXPECT_TRUE(shown.bytes() == expected.bytes()) << part.left;
        }
        if (color != kColorIndex8) {
            // The last region reached to column 37, past the new width of 18, and setting the size
            // has to work all the same. Just the result codes are checked here, not the pixels.
            __tag_size half = {18, 14};
            uint32_t target = kColorBgr24;
            EXPECT_EQ(MIDec_SetProp(handle, kPropOutputSize, &half, sizeof half), kOk);
            EXPECT_EQ(MIDec_SetProp(handle, kPropColor, &target, sizeof target), kOk);
            const ExactBitmap shown(kColorBgr24, 18, 14);
            int32_t firstLine = 0, lineCount = 14;
            EXPECT_EQ(MIDec_Scanlines(handle, shown.bitmap.plane, shown.bitmap.pitch, &firstLine, &lineCount), kOk);
        }
        MIDec_Destroy(handle);
    }
}
