/*
 * Decodes JPEG fixtures through the image data reader, decode handles and codec handles, and
 * compares the pixels. Parts and moving windows must equal the whole picture, turns and flips may
 * only move pixels, and the roads must agree with each other where they reduce alike; with
 * ZEL_ORACLES they are also held against libjpeg's picture, averaged down. The reader is given an
 * open component, which Photo makes. The handles find theirs through the manager, so tests that
 * use them register the JPEG decoder first. Size, window and colour are set before lines are read,
 * in an order that differs between the kinds of handle.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <functional>
#include <iterator>
#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "imagelib/codec/decode.h"
#include "imagelib/codec/reader.h"
#include "imagelib/components/manager.h"
#include "imagelib/pixels/color_id.h"
#include "platform/platform.h"
#include "testing/exact_bitmap.h"
#include "testing/fixture.h"
#include "testing/public_codecs.h"

// Real photos on the three roads to a caller's bitmap.

namespace {

// A JPEG file behind an open decoder component.
class Photo {
public:
    Photo(ZMCMHandle manager, const std::string& name) : m_file(readFixture(name)) {
        m_stream = MStreamOpenFromMemoryBlock(m_file.data(), static_cast<uint32_t>(m_file.size()));
        EXPECT_EQ(MDecoder_ZJL2Create(manager, &component), kOk);
        EXPECT_EQ(decoderTable(component).Init(component, m_stream), kOk);
    }
    // The component was opened on the stream, so it goes before the stream is closed.
    ~Photo() {
        decoderTable(component).Destroy(component);
        MStreamClose(m_stream);
    }
    // A copy would destroy the same component and close the same stream a second time.
    Photo(const Photo&) = delete;

    MComponentHandle component = nullptr;

private:
    std::vector<uint8_t> m_file;
    MStreamHandle m_stream;
};

class Photos : public testing::Test {
protected:
    // This is SetUp and not a constructor because ASSERT macros return from the function, which a
    // constructor doesn't allow.
    void SetUp() override {
        ASSERT_EQ(ZMCM_Create(nullptr, &manager), kOk);
        ASSERT_EQ(MIDR_Create(nullptr, manager, 0, &reader), kOk);
    }
    void TearDown() override {
        // The reader was made with the manager and goes first.
        MIDR_Destroy(reader);
        ZMCM_Destroy(manager);
    }
    ZMCMHandle manager = nullptr;
    MIDRHandle reader = nullptr;
};

// A quarter turn clockwise: the pixel at (x, y) moves to (height - 1 - y, x). In a picture of 640
// x 481, the top left pixel (0, 0) lands at (480, 0), the top right corner of the new 481 x 640.
Picture turnedRight(const Picture& from) {
    Picture to(from.height, from.width);
    for (int y = 0; y < from.height; ++y)
        for (int x = 0; x < from.width; ++x) std::copy_n(from.at(x, y), 3, to.at(from.height - 1 - y, x));
    return to;
}

// Flip 1 swaps left and right, 2 swaps top and bottom, and 0 copies the picture as it is.
Picture mirrored(const Picture& from, int flip) {
    Picture to(from.width, from.height);
    for (int y = 0; y < from.height; ++y)
        for (int x = 0; x < from.width; ++x)
            std::copy_n(from.at(flip == 1 ? from.width - 1 - x : x, flip == 2 ? from.height - 1 - y : y), 3,
                        to.at(x, y));
    return to;
}

}  // namespace

TEST_F(Photos, PartsEqualTheWhole) {
    for (const char* name : {"420", "422", "440", "444", "411", "gray", "420_progressive", "420_17x17", "422_17x17"}) {
        Photo photo(manager, std::string(name) + ".jpg");
        ASSERT_EQ(MIDR_AttachDecoder(reader, photo.component), kOk);
        __tag_size image = {};
        decoderTable(photo.component).GetProp(photo.component, kPropImageSize, &image, sizeof image);
        // The first four are reductions that the decoder can do by itself; 3 is not, so it needs
        // scaling on top.
        for (const int32_t divisor : {1, 2, 4, 8, 3}) {
            // Rounded up: 17 pixels divided by 8 give (17 + 7) / 8 = 3.
            const int32_t width = (image.cx + divisor - 1) / divisor, height = (image.cy + divisor - 1) / divisor;
            SCOPED_TRACE(std::string(name) + " / " + std::to_string(divisor));
            MIDR_SetPriority(reader, 1);
            ASSERT_EQ(MIDR_BeginGetData(reader, nullptr, 0, kFlipNone, kResampleBilinear, width, height), kOk);
            // The reference for all bands of this size, read in one go.
            const ExactBitmap whole(kColorBgr24, width, height);
            ASSERT_EQ(MIDR_GetData(reader, nullptr, &whole.bitmap), kOk);
            // From above, from below, and from the middle: what was read before must not show.
            for (const int32_t lines : {1, 7, 16}) {
                ASSERT_EQ(MIDR_AttachDecoder(reader, photo.component), kOk) << "drops what is kept";
                ASSERT_EQ(MIDR_BeginGetData(reader, nullptr, 0, kFlipNone, kResampleBilinear, width, height), kOk);
                const int32_t bands = (height + lines - 1) / lines;
                for (int i = 0; i < 2 * bands; ++i) {
                    // The second half of the loop runs backwards. With 17 lines in bands of 7
                    // there are 3 bands, and y goes 0, 7, 14, 14, 7, 0; the last band has only 3
                    // lines. The turning point reads the same band twice.
                    const int32_t y = (i < bands ? i : 2 * bands - 1 - i) * lines, count = std::min(lines, height - y);
                    const ExactBitmap band(kColorBgr24, width, count);
                    // The part is given in pixels of the reduced picture, not of the photo.
                    const __tag_rect part = {0, y, width, y + count};
                    ASSERT_EQ(MIDR_GetData(reader, &part, &band.bitmap), kOk);
                    // The comparison covers whole pitches. This works because band and whole have
                    // the same width and colour id and so the same pitch.
                    ASSERT_EQ(std::memcmp(band.bitmap.plane[0],
                                          whole.bitmap.plane[0] + static_cast<ptrdiff_t>(y) * whole.bitmap.pitch[0],
                                          static_cast<size_t>(band.bitmap.pitch[0]) * count),
                              0)
                        << lines << " lines from " << y;
                }
            }
        }
    }
}

// A window that moves over the photo, at two sizes in turn, with a read that its callback stops in between.
TEST_F(Photos, MovingWindowsEqualTheWhole) {
    // MIDec_Create and MCodec_DecodeCreate look for a decoder in the manager, so it must be
    // registered before them.
    ASSERT_EQ(ZMCM_RegisterEx(manager, kJpegDecoder, kTypeDecoder, kSubtypeJpeg, 3, MDecoder_ZJL2Create), kOk);
    std::vector<uint8_t> file = readFixture("420_640x481.jpg");
    // Two streams over the same bytes, because each handle moves the position of its own.
    const MStreamHandle streams[] = {MStreamOpenFromMemoryBlock(file.data(), static_cast<uint32_t>(file.size())),
                                     MStreamOpenFromMemoryBlock(file.data(), static_cast<uint32_t>(file.size()))};
    MIDecHandle decode = nullptr;
    MCodecHandle codec = nullptr;
    ASSERT_EQ(MIDec_Create(manager, streams[0], kFormatJpeg, &decode), kOk);
    ASSERT_EQ(MCodec_DecodeCreate(manager, streams[1], 0, &codec), kOk);
    Photo photo(manager, "420_640x481.jpg");
    ASSERT_EQ(MIDR_AttachDecoder(reader, photo.component), kOk);
    MIDR_SetPriority(reader, 1);

    using Read = std::function<uint32_t(__tag_size, __tag_rect, const ExactBitmap&)>;
    // Each road takes the size of the zoomed picture and a window in its pixels, and fills a
    // bitmap of the window's size. The results are compared within one road, never between roads.
    const Read roads[] = {
        [&](__tag_size size, __tag_rect window, const ExactBitmap& to) {
            const Result result = MIDR_BeginGetData(reader, nullptr, 0, kFlipNone, kResampleBilinear, size.cx, size.cy);
            return result ? result : MIDR_GetData(reader, &window, &to.bitmap);
        },
        [&](__tag_size size, __tag_rect window, const ExactBitmap& to) {
            uint32_t color = kColorBgr24;
            int32_t firstLine = 0, lineCount = to.bitmap.height;
            // A decode handle gets the size first and the window last; the codec handle below gets
            // them the other way round.
            MIDec_SetProp(decode, kPropOutputSize, &size, sizeof size);
            MIDec_SetProp(decode, kPropColor, &color, sizeof color);
            const Result result = MIDec_SetProp(decode, kPropOutputRegion, &window, sizeof window);
            return result ? result : MIDec_Scanlines(decode, to.bitmap.plane, to.bitmap.pitch, &firstLine, &lineCount);
        },
        [&](__tag_size size, __tag_rect window, const ExactBitmap& to) {
            uint32_t color = kOldBgr24;
            // The codec handle isn't told how many lines to deliver: the window decides, and the
            // count comes back through this variable.
            int32_t firstLine = 0, lineCount = 0;
            // The window must come before the size. Without one, the handle accepts only the
            // decoder's own reductions, and 250 x 188 is none of them.
            MCodec_SetProp(codec, kPropOutputRegion, &window, sizeof window);
            MCodec_SetProp(codec, kPropOutputSize, &size, sizeof size);
            MCodec_SetProp(codec, kPropColor, &color, sizeof color);
            return MCodec_DecodeScanlines(codec, to.bitmap.plane, to.bitmap.pitch, &firstLine, &lineCount);
        },
    };
    const auto stopReads = [&](bool stop) {
        // A callback that returns 1 stops the read, and a null one lets reads run through again.
        // The plus turns the lambda into a function pointer; without it the two branches have no
        // common type.
        MProgress progress = {stop ? +[](int32_t, void*) { return int32_t{1}; } : nullptr, nullptr};
        decoderTable(photo.component).SetProp(photo.component, kPropProgress, &progress, sizeof progress);
        MIDec_SetProp(decode, kPropProgress, &progress, sizeof progress);
        MCodec_SetProp(codec, kPropProgress, &progress, sizeof progress);
    };
    const __tag_size sizes[] = {{640, 481}, {250, 188}};
    // Moves by 16 are a whole MCU of a 4:2:0 photo, and moves by 20 are not. One round of nine
    // drifts by (7, 9). Over four rounds the window reaches at most 150 + 21 + 36 = 207 to the
    // right and 90 + 27 + 36 = 153 down, so it stays inside the smaller picture of 250 x 188, even
    // with the 16 extra lines of the stopped read.
    const tagPOINT steps[] = {{0, 16}, {0, 20}, {16, 0}, {20, 0}, {0, -16}, {-20, 0}, {0, -20}, {-16, 0}, {7, 9}};
    int road = 0, stopped = 0;
    for (const Read& read : roads) {
        SCOPED_TRACE("road " + std::to_string(++road));
        std::vector<std::unique_ptr<ExactBitmap>> wholes;
        for (const __tag_size size : sizes) {
            wholes.push_back(std::make_unique<ExactBitmap>(kColorBgr24, size.cx, size.cy));
            // The reference is read through the same road, so its way of scaling doesn't matter.
            ASSERT_EQ(read(size, {0, 0, size.cx, size.cy}, *wholes.back()), kOk);
        }
        __tag_rect window = {30, 10, 150, 90};
        for (int step = 0; step < 36; ++step) {
            // The size changes after every six steps. Moves repeat after 9 steps and sizes after
            // 12, so 36 steps are one full cycle, in which each move occurs twice at each size.
            const int zoom = step / 6 % 2;
            const tagPOINT move = steps[step % std::size(steps)];
            window = moved(window, move.x, move.y);
            const ExactBitmap shown(kColorBgr24, 120, 80), expected(kColorBgr24, 120, 80);
            // On every fourth step a read of the window 16 lines further down is stopped. What it
            // left half done must not show in the full read that follows. It is only counted, not
            // asserted, because a read may finish without being stopped.
            if (step % 4 == 3) {
                stopReads(true);
                stopped += read(sizes[zoom], moved(window, 0, 16), shown) != kOk;
                stopReads(false);
            }
            ASSERT_EQ(read(sizes[zoom], window, shown), kOk);
            // Cuts the window out of the whole picture of the same size, to compare it with what
            // the road delivered.
            copyPixels(shown.layout, planesOf(expected.bitmap),
                       planesOf(wholes[zoom]->bitmap).at(shown.layout, window.left, window.top), 120, 80);
            ASSERT_TRUE(shown.bytes() == expected.bytes()) << "step " << step;
        }
    }
    // Without a single stopped read, the test would pass without having tried that case.
    EXPECT_GT(stopped, 0);
    // Both handles read from the streams, so they go before these are closed.
    MIDec_Destroy(decode);
    MCodec_Destroy(codec);
    for (const MStreamHandle stream : streams) MStreamClose(stream);
}

// Odd sizes cut a chroma sample in two, and which half is cut changes with the turn.
TEST_F(Photos, TurningMovesPixelsAndNothingElse) {
    ASSERT_EQ(ZMCM_RegisterEx(manager, kJpegDecoder, kTypeDecoder, kSubtypeJpeg, 3, MDecoder_ZJL2Create), kOk);
    std::vector<uint8_t> file = readFixture("420_640x481.jpg");
    const MStreamHandle stream = MStreamOpenFromMemoryBlock(file.data(), static_cast<uint32_t>(file.size()));
    MIDecHandle decode = nullptr;
    ASSERT_EQ(MIDec_Create(manager, stream, kFormatJpeg, &decode), kOk);
    Photo photo(manager, "420_640x481.jpg");
    ASSERT_EQ(MIDR_AttachDecoder(reader, photo.component), kOk);

    const auto byReader = [&](__tag_size size, int32_t rotation, int32_t flip) {
        // After a turn by 90 or 270 degrees, width and height change places.
        Picture shown = rotation % 180 ? Picture(size.cy, size.cx) : Picture(size.cx, size.cy);
        const MBITMAP bitmap = {
            kColorRgb24, shown.width, shown.height, {int32_t(shown.pitch()), 0, 0}, {shown.row(0), nullptr, nullptr}};
        // The reader wants the size after the turn, whereas the decode handle below is given the
        // upright size and then the rotation.
        EXPECT_EQ(MIDR_BeginGetData(reader, nullptr, rotation, flip, kResampleBilinear, shown.width, shown.height),
                  kOk);
        EXPECT_EQ(MIDR_GetData(reader, nullptr, &bitmap), kOk);
        return shown;
    };
    const auto byHandle = [&](__tag_size size, int32_t rotation, int32_t flip) {
        Picture shown = rotation % 180 ? Picture(size.cy, size.cx) : Picture(size.cx, size.cy);
        uint8_t* const planes[3] = {shown.row(0), nullptr, nullptr};
        const int32_t pitches[3] = {int32_t(shown.pitch()), 0, 0};
        int32_t firstLine = 0, lineCount = shown.height;
        uint32_t color = kColorRgb24;
        // The handle is used for all cases, so size, rotation, flip and colour are set anew each
        // time; otherwise the last case would linger.
        MIDec_SetProp(decode, kPropOutputSize, &size, sizeof size);
        MIDec_SetProp(decode, kPropRotation, &rotation, sizeof rotation);
        MIDec_SetProp(decode, kPropFlip, &flip, sizeof flip);
        MIDec_SetProp(decode, kPropColor, &color, sizeof color);
        EXPECT_EQ(MIDec_Scanlines(decode, planes, pitches, &firstLine, &lineCount), kOk);
        return shown;
    };
    // The first size has an odd height, and the second is odd both ways and also needs scaling.
    for (const __tag_size size : {__tag_size{640, 481}, {301, 225}}) {
        // Each road is measured against its own upright picture, so that differences in scaling
        // between the two don't matter.
        const Picture upright[] = {byReader(size, 0, 0), byHandle(size, 0, 0)};
        for (const int32_t rotation : {0, 90, 180, 270})
            for (const int32_t flip : {0, 1, 2}) {
                SCOPED_TRACE(std::to_string(size.cx) + ", " + std::to_string(rotation) + ", " + std::to_string(flip));
                Picture expected[] = {upright[0], upright[1]};
                for (Picture& picture : expected) {
                    // The turn comes before the flip, and the order counts. In a picture of 3 x 2,
                    // pixel (0, 0) turns to (1, 0) and is then mirrored to (0, 0); mirrored first,
                    // it would go to (2, 0) and then turn to (1, 2).
                    for (int turn = 0; turn < rotation; turn += 90) picture = turnedRight(picture);
                    picture = mirrored(picture, flip);
                }
                EXPECT_TRUE(byReader(size, rotation, flip) == expected[0]) << "image data reader";
                EXPECT_TRUE(byHandle(size, rotation, flip) == expected[1]) << "decode handle";
            }
    }
    MIDec_Destroy(decode);
    MStreamClose(stream);
}

// Before a window is asked for, the size goes to the decoder, which only knows its four reductions.
TEST_F(Photos, WindowsOfZoomedPhotosBeginWithTheirRegion) {
    ASSERT_EQ(ZMCM_RegisterEx(manager, kJpegDecoder, kTypeDecoder, kSubtypeJpeg, 3, MDecoder_ZJL2Create), kOk);
    std::vector<uint8_t> file = readFixture("420_100x100.jpg");
    const MStreamHandle stream = MStreamOpenFromMemoryBlock(file.data(), static_cast<uint32_t>(file.size()));
    MCodecHandle codec = nullptr;
    ASSERT_EQ(MCodec_DecodeCreate(manager, stream, 0, &codec), kOk);
    // Of 100 pixels, 50 is a plain half, which the decoder can deliver itself; 33 is no such
    // reduction.
    __tag_size half = {50, 50}, third = {33, 33};
    __tag_rect window = {10, 10, 20, 20};
    EXPECT_EQ(MCodec_SetProp(codec, kPropOutputSize, &half, sizeof half), kOk);
    EXPECT_EQ(MCodec_SetProp(codec, kPropOutputSize, &third, sizeof third), kUnsupported);
    EXPECT_EQ(MCodec_SetProp(codec, kPropOutputRegion, &window, sizeof window), kOk);
    // The same size that was just refused is accepted once a window is set, because the handle
    // then scales by itself.
    EXPECT_EQ(MCodec_SetProp(codec, kPropOutputSize, &third, sizeof third), kOk);
    uint32_t color = kOldBgr24;
    EXPECT_EQ(MCodec_SetProp(codec, kPropColor, &color, sizeof color), kOk);
    const ExactBitmap shown(kColorBgr24, 10, 10);
    int32_t firstLine = 0, lineCount = 0;
    EXPECT_EQ(MCodec_DecodeScanlines(codec, shown.bitmap.plane, shown.bitmap.pitch, &firstLine, &lineCount), kOk);
    // The count went in as 0 and comes back as the height of the window, 20 - 10.
    EXPECT_EQ(lineCount, 10);
    MCodec_Destroy(codec);
    MStreamClose(stream);
}

// In the files' own colours nothing is converted, and decoders are tempted to write whole MCUs.
TEST_F(Photos, AllRoadsStayInsideThePlanes) {
    ASSERT_EQ(ZMCM_RegisterEx(manager, kJpegDecoder, kTypeDecoder, kSubtypeJpeg, 3, MDecoder_ZJL2Create), kOk);
    for (const char* name : {"420_640x481", "420_aligned", "420_10x10", "420_1x1", "422_17x17", "411", "440", "444",
                             "rgb", "gray", "sampling_22_12_12", "420_progressive"}) {
        std::vector<uint8_t> file = readFixture(std::string(name) + ".jpg");
        const MStreamHandle stream = MStreamOpenFromMemoryBlock(file.data(), static_cast<uint32_t>(file.size()));
        for (const int32_t divisor : {1, 2, 3, 8}) {
            SCOPED_TRACE(std::string(name) + " / " + std::to_string(divisor));
            // Decoders begin where the stream stands, and the previous one has moved it.
            MStreamSeek(stream, kFromStart, 0);
            MIDecHandle decode = nullptr;
            ASSERT_EQ(MIDec_Create(manager, stream, kFormatUnknown, &decode), kOk);
            __tag_size size = {};
            uint32_t color = 0;
            EXPECT_EQ(MIDec_GetProp(decode, kPropImageSize, &size, sizeof size), kOk);
            EXPECT_EQ(MIDec_GetProp(decode, kPropSourceColor, &color, sizeof color), kOk);
            // Rounded down, but never to nothing: the photo of 1 x 1 stays 1 x 1 for all divisors.
            size = {std::max(size.cx / divisor, 1), std::max(size.cy / divisor, 1)};
            EXPECT_EQ(MIDec_SetProp(decode, kPropOutputSize, &size, sizeof size), kOk);
            // Bitmaps in the file's own colour id and of exactly the output size, so there is no
            // spare room for whole MCUs.
            const ExactBitmap byDecode(color, size.cx, size.cy), byCodec(color, size.cx, size.cy),
                byReader(color, size.cx, size.cy);
            int32_t firstLine = 0, lineCount = size.cy;
            EXPECT_EQ(MIDec_Scanlines(decode, byDecode.bitmap.plane, byDecode.bitmap.pitch, &firstLine, &lineCount),
                      kOk);
            MIDec_Destroy(decode);

            MStreamSeek(stream, kFromStart, 0);
            MCodecHandle codec = nullptr;
            ASSERT_EQ(MCodec_DecodeCreate(manager, stream, 0, &codec), kOk);
            // A window over the whole picture lets the codec handle accept sizes such as a third.
            __tag_rect region = {0, 0, size.cx, size.cy};
            // Codec handles use the older numbering of colours, so the id from the decode handle
            // can't be passed on and is asked for again.
            uint32_t oldColor = 0;
            EXPECT_EQ(MCodec_GetProp(codec, kPropSourceColor, &oldColor, sizeof oldColor), kOk);
            EXPECT_EQ(MCodec_SetProp(codec, kPropOutputRegion, &region, sizeof region), kOk);
            EXPECT_EQ(MCodec_SetProp(codec, kPropOutputSize, &size, sizeof size), kOk);
            EXPECT_EQ(MCodec_SetProp(codec, kPropColor, &oldColor, sizeof oldColor), kOk);
            EXPECT_EQ(MCodec_DecodeScanlines(codec, byCodec.bitmap.plane, byCodec.bitmap.pitch, &firstLine, &lineCount),
                      kOk);
            MCodec_Destroy(codec);

            Photo photo(manager, std::string(name) + ".jpg");
            ASSERT_EQ(MIDR_AttachDecoder(reader, photo.component), kOk);
            ASSERT_EQ(MIDR_BeginGetData(reader, nullptr, 0, kFlipNone, kResampleBilinear, size.cx, size.cy), kOk);
            EXPECT_EQ(MIDR_GetData(reader, nullptr, &byReader.bitmap), kOk);
            // The photo and its component are gone at the end of this round, so the reader has to
            // let go of it first.
            MIDR_Detach(reader);
            // Decode handles reduce nothing below 16 pixels, and the reader a little more where it can enlarge again.
            if (divisor > 1 && (size.cx < 16 || divisor == 3)) continue;
            // Reached at full size, and for halves and eighths that are still at least 16 wide:
            // 640 / 8 = 80 is compared, 17 / 2 = 8 is not.
            EXPECT_TRUE(byDecode.bytes() == byCodec.bytes());
            EXPECT_TRUE(byDecode.bytes() == byReader.bytes());
        }
        MStreamClose(stream);
    }
}

#if ZEL_ORACLES

namespace {

// Each pixel is the mean of the area that it covers.
Picture averagedDown(const Picture& from, int width, int height) {
    // Lists the source pixels under one target pixel with their weights, which add up to 1. From 3
    // pixels to 2, target pixel 1 covers 1.5 to 3: source pixel 1 gets 0.5 / 1.5 = 1/3, and pixel
    // 2 gets 2/3.
    const auto shares = [](int pixel, int size, int fromSize) {
        std::vector<std::pair<int, double>> shares;
        const double first = double(pixel) * fromSize / size, end = double(pixel + 1) * fromSize / size;
        // The second condition guards against an end that rounding has pushed just past the last
        // source pixel.
        for (int i = int(first); i < end && i < fromSize; ++i)
            shares.emplace_back(i, (std::min(end, i + 1.0) - std::max(first, double(i))) / (end - first));
        return shares;
    };
    Picture to(width, height);
    for (int y = 0; y < height; ++y) {
        // The source rows are merged into one line first and its columns after that. Both steps
        // stay in floating point, so rounding happens only once.
        std::vector<double> line(from.pitch());
        for (const auto& [row, share] : shares(y, height, from.height))
            for (size_t i = 0; i < line.size(); ++i) line[i] += share * from.row(row)[i];
        for (int x = 0; x < width; ++x)
            for (int c = 0; c < 3; ++c) {
                // The conversion to int cuts off the fraction, so starting at 0.5 rounds to the
                // nearest value.
                double sum = 0.5;
                for (const auto& [column, share] : shares(x, width, from.width)) sum += share * line[column * 3 + c];
                to.at(x, y)[c] = toSample(int(sum));
            }
    }
    return to;
}

double meanDifference(const Picture& a, const Picture& b) {
    // Pictures of different sizes get the largest difference that 8-bit samples can have. That
    // fails any sensible limit and keeps the loop from reading past the shorter one.
    if (a.samples.size() != b.samples.size()) return 255;
    double sum = 0;
    for (size_t i = 0; i < a.samples.size(); ++i) sum += std::abs(a.samples[i] - b.samples[i]);
    return sum / static_cast<double>(a.samples.size());
}

}  // namespace

TEST_F(Photos, AllRoadsShowTheSamePhoto) {
    ASSERT_EQ(ZMCM_RegisterEx(manager, kJpegDecoder, kTypeDecoder, kSubtypeJpeg, 3, MDecoder_ZJL2Create), kOk);
    std::vector<uint8_t> file = readFixture("photo.jpg");
    const MStreamHandle stream = MStreamOpenFromMemoryBlock(file.data(), static_cast<uint32_t>(file.size()));
    // The reference is libjpeg's picture in full size, which the test reduces itself, so it
    // depends on none of the roads.
    const Picture full = readWithLibjpeg({reinterpret_cast<const char*>(file.data()), file.size()});
    for (const __tag_size size : {__tag_size{500, 375}, {600, 450}}) {
        const Picture upright = averagedDown(full, size.cx, size.cy), turned = turnedRight(upright);
        for (const int32_t rotation : {0, 90}) {
            const Picture& expected = rotation ? turned : upright;
            SCOPED_TRACE(std::to_string(expected.width) + " x " + std::to_string(expected.height));
            Picture shown(expected.width, expected.height);
            uint8_t* const planes[3] = {shown.row(0), nullptr, nullptr};
            const int32_t pitches[3] = {static_cast<int32_t>(shown.pitch()), 0, 0};
            int32_t firstLine = 0, lineCount = shown.height;

            Photo photo(manager, "photo.jpg");
            ASSERT_EQ(MIDR_AttachDecoder(reader, photo.component), kOk);
            ASSERT_EQ(
                MIDR_BeginGetData(reader, nullptr, rotation, kFlipNone, kResampleBilinear, shown.width, shown.height),
                kOk);
            const MBITMAP bitmap = {
                kColorRgb24, shown.width, shown.height, {pitches[0], 0, 0}, {planes[0], nullptr, nullptr}};
            ASSERT_EQ(MIDR_GetData(reader, nullptr, &bitmap), kOk);
            // The roads scale in other ways than a plain mean of areas, so the test limits the
            // average difference and doesn't ask for equal pixels.
            EXPECT_LT(meanDifference(shown, expected), 3) << "image data reader";
            ASSERT_EQ(MIDR_Detach(reader), kOk);

            // All roads write into the same picture. Clearing it keeps the result of the road
            // before from passing as this one's.
            std::fill(shown.samples.begin(), shown.samples.end(), 0);
            MIDecHandle decode = nullptr;
            MStreamSeek(stream, kFromStart, 0);
            ASSERT_EQ(MIDec_Create(manager, stream, kFormatUnknown, &decode), kOk);
            __tag_size output = size;
            int32_t degrees = rotation;
            uint32_t color = kColorRgb24;
            EXPECT_EQ(MIDec_SetProp(decode, kPropOutputSize, &output, sizeof output), kOk);
            EXPECT_EQ(MIDec_SetProp(decode, kPropRotation, &degrees, sizeof degrees), kOk);
            EXPECT_EQ(MIDec_SetProp(decode, kPropColor, &color, sizeof color), kOk);
            EXPECT_EQ(MIDec_Scanlines(decode, planes, pitches, &firstLine, &lineCount), kOk);
            EXPECT_LT(meanDifference(shown, expected), 3) << "decode handle";
            MIDec_Destroy(decode);
            // The record of a codec handle has no rotation, so this road is only checked upright.
            if (rotation) continue;

            std::fill(shown.samples.begin(), shown.samples.end(), 0);
            MCodecHandle codec = nullptr;
            MStreamSeek(stream, kFromStart, 0);
            ASSERT_EQ(MCodec_DecodeCreate(manager, stream, 0, &codec), kOk);
            __tag_rect region = {0, 0, size.cx, size.cy};
            int32_t resample = kResampleBilinear;
            uint32_t oldColor = kOldRgb24;
            EXPECT_EQ(MCodec_SetProp(codec, kPropOutputRegion, &region, sizeof region), kOk);
            EXPECT_EQ(MCodec_SetProp(codec, kPropOutputSize, &output, sizeof output), kOk);
            EXPECT_EQ(MCodec_SetProp(codec, kPropResample, &resample, sizeof resample), kOk);
            EXPECT_EQ(MCodec_SetProp(codec, kPropColor, &oldColor, sizeof oldColor), kOk);
            EXPECT_EQ(MCodec_DecodeScanlines(codec, planes, pitches, &firstLine, &lineCount), kOk);
            // The window covers the whole picture, so all its lines must come from this one call.
            EXPECT_EQ(lineCount, size.cy);
            EXPECT_LT(meanDifference(shown, expected), 3) << "codec handle";
            MCodec_Destroy(codec);
        }
    }
    MStreamClose(stream);
}

#endif
