/*
 * Writes small PNG pictures into memory, reads them back through decode handles and compares the
 * pixels with those of readWithLibpng or with a converted copy. Files go from makePng to
 * readThroughHandle, which asks for one line a call, or to readAtOnce, which asks for all of them;
 * converted supplies what another colour id should look like. The ReadPng tests run for two
 * decoders, each registered in a manager of the test's own, while the ReadPngInto tests take the
 * manager of MdUtils_CreateZMCM.
 */
#include <gtest/gtest.h>
#include <png.h>

#include <tuple>
#include <vector>

#include "imagelib/codec/decode.h"
#include "imagelib/components/manager.h"
#include "imagelib/pixels/color_id.h"
#include "imagelib/postprocess/mpp.h"
#include "testing/exact_bitmap.h"
#include "testing/mutate.h"
#include "testing/public_codecs.h"
#include "testing/stream.h"

// PNG pictures through decode handles, line by line, as pages and bitmaps read them.

namespace {

struct Kind {
    const char* name;
    int colorType;
    bool colorKey;
};
constexpr Kind kKinds[] = {
    {"RGB", PNG_COLOR_TYPE_RGB, false},
    {"RGB with a transparent colour", PNG_COLOR_TYPE_RGB, true},
    {"palette with transparency", PNG_COLOR_TYPE_PALETTE, false},
    {"grey with alpha", PNG_COLOR_TYPE_GRAY_ALPHA, false},
    {"RGBA", PNG_COLOR_TYPE_RGB_ALPHA, false},
};

// A quarter of the pixels is opaque black, a quarter has alpha 0 where the kind allows it.
std::string makePng(const Kind& kind, bool interlaced) {
    // Neither side is a multiple of 8, so the 8 by 8 pattern of Adam7 is cut off at the right and
    // at the bottom.
    constexpr int kWidth = 21, kHeight = 19;
    std::string file;
    png_structp png = png_create_write_struct(PNG_LIBPNG_VER_STRING, nullptr, nullptr, nullptr);
    png_infop info = png_create_info_struct(png);
    // libpng hands the file over in pieces, and the callback appends them to the string behind the
    // io pointer. There is nothing to flush, hence the null.
    png_set_write_fn(
        png, &file,
        [](png_structp png, png_bytep data, png_size_t bytes) {
            static_cast<std::string*>(png_get_io_ptr(png))->append(reinterpret_cast<char*>(data), bytes);
        },
        nullptr);
    png_set_IHDR(png, info, kWidth, kHeight, 8, kind.colorType, interlaced ? PNG_INTERLACE_ADAM7 : PNG_INTERLACE_NONE,
                 PNG_COMPRESSION_TYPE_DEFAULT, PNG_FILTER_TYPE_DEFAULT);
    png_color palette[8];
    png_byte alphas[8];
    for (int i = 0; i < 8; ++i) {
        // Entry 7, for example, is (210, 115, 49) with alpha 252. Entry 0 is fully transparent but
        // still has a colour, (0, 255, 0), which the comparison has to ignore.
        palette[i] = {png_byte(i * 30), png_byte(255 - i * 20), png_byte(i * i)};
        alphas[i] = png_byte(i * 36);
    }
    palette[3] = {0, 0, 0};
    alphas[3] = 255;
    if (kind.colorType == PNG_COLOR_TYPE_PALETTE) {
        png_set_PLTE(png, info, palette, 8);
        png_set_tRNS(png, info, alphas, 8, nullptr);
    }
    // The fields are index, red, green, blue and grey. The colour has to equal keyed below, or the
    // pixels meant to be transparent would stay opaque. Transparency is set before png_write_info,
    // which writes these chunks ahead of the pixels.
    png_color_16 key = {0, 200, 100, 50, 0};
    if (kind.colorKey) png_set_tRNS(png, info, nullptr, 0, &key);
    png_write_info(png, info);

    const int channels = png_get_channels(png, info);
    std::vector<std::vector<png_byte>> rows;
    std::vector<png_bytep> pointers;
    for (int y = 0; y < kHeight; ++y) {
        std::vector<png_byte> row;
        for (int x = 0; x < kWidth; ++x) {
            const uint32_t chance = hashAt(x, y, 9);
            if (kind.colorType == PNG_COLOR_TYPE_PALETTE) {
                row.push_back(png_byte(chance % 8));
                continue;
            }
            const bool hasAlpha = kind.colorType & PNG_COLOR_MASK_ALPHA;
            for (int c = 0; c < channels; ++c) {
                const bool isAlpha = hasAlpha && c == channels - 1;
                const png_byte keyed[] = {200, 100, 50};
                // Channel c takes byte c of the hash, then the remainder by 4 decides. 0 makes
                // opaque black; 1 sets alpha to 0 and leaves the colours, or paints the key
                // colour; 2 and 3 keep the bytes. Plain RGB has neither alpha nor key, so 1
                // changes nothing there.
                png_byte value = png_byte(chance >> 8 * c);
                if (chance % 4 == 0) value = isAlpha ? 255 : 0;
                if (chance % 4 == 1 && isAlpha) value = 0;
                if (chance % 4 == 1 && kind.colorKey) value = keyed[c];
                row.push_back(value);
            }
        }
        rows.push_back(std::move(row));
    }
    // png_write_image takes the whole picture as row pointers and goes through the Adam7 passes by
    // itself where they are needed.
    for (auto& row : rows) pointers.push_back(row.data());
    png_write_image(png, pointers.data());
    png_write_end(png, info);
    png_destroy_write_struct(&png, &info);
    return file;
}

Picture readThroughHandle(ZMCMHandle manager, const std::string& file, uint32_t colorId, int bytes) {
    const TestStream stream(file);
    MIDecHandle decoder = nullptr;
    EXPECT_EQ(MIDec_Create(manager, stream.handle, kFormatUnknown, &decoder), kOk);
    if (!decoder) return {};
    __tag_size size = {};
    uint32_t passes = 1;
    EXPECT_EQ(MIDec_GetProp(decoder, kPropImageSize, &size, sizeof(size)), kOk);
    EXPECT_EQ(MIDec_SetProp(decoder, kPropColor, &colorId, sizeof(colorId)), kOk);
    MIDec_GetProp(decoder, kPropPassCount, &passes, sizeof(passes));
    Picture picture(size.cx, size.cy, bytes);
    // An interlaced picture needs all passes over the same rows: a later pass builds on what
    // earlier ones left, so the picture is kept between them. Both first and count must come back
    // unchanged from a call for one line.
    for (uint32_t pass = 0; pass < passes; ++pass)
        for (int y = 0; y < size.cy; ++y) {
            uint8_t* const planes[3] = {picture.row(y)};
            const int32_t pitches[3] = {int32_t(picture.pitch())};
            int32_t first = y, count = 1;
            EXPECT_EQ(MIDec_Scanlines(decoder, planes, pitches, &first, &count), kOk);
            EXPECT_EQ(std::tie(first, count), std::make_tuple(y, 1));
        }
    EXPECT_EQ(MIDec_Destroy(decoder), kOk);
    return picture;
}

// askedBefore is a colour that is set first and then replaced; 0 means none. The pass count isn't
// looked at, so files for this helper must not be interlaced.
ExactBitmap readAtOnce(ZMCMHandle manager, const std::string& file, uint32_t colorId, uint32_t askedBefore = 0) {
    const TestStream stream(file);
    MIDecHandle decoder = nullptr;
    EXPECT_EQ(MIDec_Create(manager, stream.handle, kFormatUnknown, &decoder), kOk);
    __tag_size size = {};
    EXPECT_EQ(MIDec_GetProp(decoder, kPropImageSize, &size, sizeof(size)), kOk);
    if (askedBefore) {
        EXPECT_EQ(MIDec_SetProp(decoder, kPropColor, &askedBefore, sizeof(askedBefore)), kOk);
    }
    EXPECT_EQ(MIDec_SetProp(decoder, kPropColor, &colorId, sizeof(colorId)), kOk);
    ExactBitmap read(colorId, size.cx, size.cy);
    int32_t first = 0, count = size.cy;
    EXPECT_EQ(MIDec_Scanlines(decoder, read.bitmap.plane, read.bitmap.pitch, &first, &count), kOk);
    EXPECT_EQ(MIDec_Destroy(decoder), kOk);
    return read;
}

// Changes the colour of a picture at the same size, so that a direct read can be compared with a
// read into a plain colour that was converted afterwards.
ExactBitmap converted(const MBITMAP& from, uint32_t colorId) {
    ExactBitmap result(colorId, from.width, from.height);
    const MPPFormat to = {colorId, from.width, from.height, nullptr},
                    source = {from.colorId, from.width, from.height, nullptr};
    MPPParam param = {};
    param.alpha = 255;
    MPPHandle handle = nullptr;
    EXPECT_EQ(MPPCreate(&to, &source, &param, &handle), kOk);
    EXPECT_EQ(MPProcess(handle, result.bitmap.plane, nullptr, result.bitmap.pitch, from.plane, from.pitch), kOk);
    MPPDestroy(handle);
    return result;
}

struct Decoder {
    uint32_t id;
    MComponentCreate create;
};
class ReadPng : public testing::TestWithParam<Decoder> {};

}  // namespace

TEST_P(ReadPng, KeepsColoursAndTransparency) {
    ZMCMHandle manager = nullptr;
    ZMCM_Create(nullptr, &manager);
    const auto [id, create] = GetParam();
    ZMCM_RegisterEx(manager, id, kTypeDecoder, kSubtypePng, kPriorityBuiltIn, create);
    for (const Kind& kind : kKinds)
        for (const bool interlaced : {false, true}) {
            if (kind.colorKey && id == kLibpngDecoder) continue;  // that one doesn't look at it
            const std::string file = makePng(kind, interlaced);
            const Picture expected = readWithLibpng(file);
            const Picture read = readThroughHandle(manager, file, kColorRgba32, 4);
            ASSERT_EQ(read.samples.size(), expected.samples.size());
            int wrong = 0;
            for (size_t i = 0; i < read.samples.size(); i += 4) {
                const uint8_t *a = &read.samples[i], *b = &expected.samples[i];
                // Alpha has to agree everywhere, colour just where alpha isn't 0: (10, 20, 30, 0)
                // equals (0, 0, 0, 0), but (10, 20, 30, 9) doesn't equal (10, 20, 31, 9).
                wrong += a[3] != b[3] || (b[3] && (a[0] != b[0] || a[1] != b[1] || a[2] != b[2]));
            }
            EXPECT_EQ(wrong, 0) << kind.name << (interlaced ? ", interlaced" : "");
        }
    ZMCM_Destroy(manager);
}

// Palettes, grey and hidden colours mean the same in every colour id: that of 24 bits where nothing is transparent, and
// that of 32 where it is.
TEST(ReadPngInto, EveryColourId) {
    ZMCMHandle manager = MdUtils_CreateZMCM();
    constexpr uint32_t kYuv420 = kColorYuvPlanar22 | kYuvBt601Full;
    for (const Kind& kind : kKinds) {
        const std::string file = makePng(kind, false);
        const ExactBitmap opaque = readAtOnce(manager, file, kColorBgr24),
                          whole = readAtOnce(manager, file, kColorBgra32);
        for (const uint32_t colorId :
             {kYuv420, kColorNv21 | kYuvBt601Full, kColorYuv422Code0 | kYuvBt601Full, kColorRgbx32})
            EXPECT_EQ(readAtOnce(manager, file, colorId).bytes(), converted(opaque.bitmap, colorId).bytes())
                << kind.name << std::hex << " 0x" << colorId;
        EXPECT_EQ(readAtOnce(manager, file, kColorAbgr32).bytes(), converted(whole.bitmap, kColorAbgr32).bytes())
            << kind.name;
    }
    MdUtils_DestroyZMCM();
}

// A colour id set later must replace the first one wholly: the 16 bits of RGB565 asked for earlier
// may not leave a trace in the pixels.
TEST(ReadPngInto, AnotherColourThanAskedForBefore) {
    ZMCMHandle manager = MdUtils_CreateZMCM();
    for (const Kind& kind : kKinds) {
        const std::string file = makePng(kind, false);
        for (const uint32_t colorId : {kColorYuvPlanar22 | kYuvBt601Full, kColorRgba32, kColorRgbx32, kColorGray8})
            EXPECT_EQ(readAtOnce(manager, file, colorId, kColorRgb565).bytes(),
                      readAtOnce(manager, file, colorId).bytes())
                << kind.name << std::hex << " 0x" << colorId;
    }
    MdUtils_DestroyZMCM();
}

TEST(ReadPngInto, NoColourThatWasRefused) {
    ZMCMHandle manager = MdUtils_CreateZMCM();
    const TestStream stream(makePng(kKinds[0], false));
    MIDecHandle decoder = nullptr;
    ASSERT_EQ(MIDec_Create(manager, stream.handle, kFormatPng, &decoder), kOk);
    uint32_t colorId = kColorIndex1;
    // The second refusal shows that the first left nothing behind that would let the same id
    // through. Reading then fails too, rather than falling back to another colour.
    for (int turn = 0; turn < 2; ++turn)
        EXPECT_EQ(MIDec_SetProp(decoder, kPropColor, &colorId, sizeof(colorId)), kUnsupported);
    std::vector<uint8_t> line(4000);
    uint8_t* const planes[3] = {line.data()};
    const int32_t pitches[3] = {int32_t(line.size())};
    int32_t first = 0, count = 1;
    EXPECT_EQ(MIDec_Scanlines(decoder, planes, pitches, &first, &count), kUnsupported);
    MIDec_Destroy(decoder);
    MdUtils_DestroyZMCM();
}

// The decoder keeps the ratio, and so delivers one line or column less than 151 * 0.957 asks for.
TEST(ReadPngInto, AllPixelsOfAZoomedPicture) {
    // 203 * 0.957 = 194.3 is rounded to 194, and 151 * 0.957 = 144.5 to 145. Keeping the ratio
    // gives 194 * 151 / 203 = 144.3, so 144 lines, while the caller still expects 145 filled ones.
    const struct { __tag_size whole, zoomed; } cases[] = {{{203, 151}, {194, 145}}, {{151, 203}, {145, 194}}};
    ZMCMHandle manager = MdUtils_CreateZMCM();
    for (const auto& c : cases) {
        std::vector<uint8_t> white(203 * 151 * 3, 255), file(10000);
        png_image image = {};
        image.version = PNG_IMAGE_VERSION;
        image.width = png_uint_32(c.whole.cx);
        image.height = png_uint_32(c.whole.cy);
        image.format = PNG_FORMAT_RGB;
        png_alloc_size_t size = file.size();
        ASSERT_TRUE(png_image_write_to_memory(&image, file.data(), &size, 0, white.data(), 0, nullptr));
        const TestStream stream(std::string(file.begin(), file.begin() + ptrdiff_t(size)));
        MCodecHandle decoder = nullptr;
        ASSERT_EQ(MCodec_DecodeCreate(manager, stream.handle, 0, &decoder), kOk);
        uint32_t color = kOldRgb24;
        EXPECT_EQ(MCodec_SetProp(decoder, kPropColor, &color, sizeof(color)), kOk);
        // Starts as zeros, so a line or column that the decoder leaves out shows up as samples
        // other than 255.
        std::vector<uint8_t> zoomed(194 * 145 * 3);
        EXPECT_EQ(MCodec_DecodeData(decoder, 0.957, nullptr, zoomed.data(), c.zoomed.cx * 3), kOk);
        EXPECT_EQ(std::ranges::count(zoomed, 255), std::ssize(zoomed)) << c.whole.cx;
        MCodec_Destroy(decoder);
    }
    MdUtils_DestroyZMCM();
}

TEST_P(ReadPng, SurvivesDamage) {
    ZMCMHandle manager = nullptr;
    ZMCM_Create(nullptr, &manager);
    const auto [id, create] = GetParam();
    ZMCM_RegisterEx(manager, id, kTypeDecoder, kSubtypePng, kPriorityBuiltIn, create);
    std::vector<std::vector<uint8_t>> samples;
    for (const Kind& kind : kKinds)
        for (const bool interlaced : {false, true}) {
            const std::string file = makePng(kind, interlaced);
            samples.emplace_back(file.begin(), file.end());
        }
    uint32_t turn = 0;
    // Nothing is expected of the results: a damaged file may be refused at any step, and the test
    // passes if the calls return.
    forEachMutation(samples, 500, [&](std::vector<uint8_t>& bytes) {
        const TestStream stream({reinterpret_cast<char*>(bytes.data()), bytes.size()});
        MIDecHandle decoder = nullptr;
        if (MIDec_Create(manager, stream.handle, kFormatPng, &decoder) != kOk) return;
        __tag_size size = {};
        MIDec_GetProp(decoder, kPropImageSize, &size, sizeof(size));
        // Turns 1, 2 and 3 take RGBA, RGB565 and YUV 4:2:2, and so on. Every fourth turn asks for
        // a zoom as well; as 3 and 4 share no factor, 12 turns meet all six pairings of colour and
        // zoom.
        uint32_t color = ++turn % 3 ? turn % 3 == 1 ? kColorRgba32 : kColorRgb565 : kColorYuv422Code0;
        if (turn % 4 == 0) {
            size = {size.cx / 2, size.cy / 3};
            MIDec_SetProp(decoder, kPropOutputSize, &size, sizeof(size));
        }
        // Damage can promise any size; the pixels of a large picture are the caller's affair.
        if (MIDec_SetProp(decoder, kPropColor, &color, sizeof(color)) == kOk && size.cx > 0 && size.cx < 5000) {
            // RGBA takes the most room of the three colours, four bytes a pixel, and the extra
            // pixel covers an odd width, which 4:2:2 rounds up to a pair. The largest line is 5000
            // * 4 = 20000 bytes.
            std::vector<uint8_t> line(size_t(size.cx + 1) * 4);
            uint8_t* const planes[3] = {line.data()};
            const int32_t pitches[3] = {int32_t(line.size())};
            for (int y = 0; y < 150; ++y) {
                int32_t first = 0, count = 1;
                if (MIDec_Scanlines(decoder, planes, pitches, &first, &count) != kOk) break;
            }
        }
        MIDec_Destroy(decoder);
    });
    ZMCM_Destroy(manager);
}

INSTANTIATE_TEST_SUITE_P(Decoders, ReadPng,
                         testing::Values(Decoder{kLibpngDecoder, MDecoder_PNGCreate},
                                         Decoder{kPngDecoder, MDecoder_PNGCreate2}));
