/*
 * Checks the loads of whole pictures, of parts, in bands and by the shorter 16-bit way, and what
 * the library tells about files. References come from libjpeg and libpng, from means computed
 * here, or from a second route through the library that must give the same or nearly the same
 * pixels. Many tests load repeatedly from one stream, which works because a load starts at the
 * beginning wherever the stream stands. A TestBitmap made without a size takes that of the picture
 * it loads; one with a size makes the load scale.
 */
#include <cstring>

#include "imagelib/bitmap/test_bitmap.h"
#include "imagelib/pixels/planes.h"
#include "testing/public_codecs.h"

namespace {

// Joins the samples of the planes into one string, so that two bitmaps can be compared exactly and
// in one step.
std::string bytesOf(const MBITMAP& bitmap) {
    std::string all;
    for (const Picture& plane : samplesOf(bitmap)) all.append(plane.samples.begin(), plane.samples.end());
    return all;
}

}  // namespace

#ifdef ZEL_ORACLES
TEST_F(BitmapTest, LoadsALargePhotoAtItsUsualSize) {
    const std::string file = fixture("photo.jpg");
    const TestStream stream(file);
    TestBitmap bitmap(kColorRgba32, 1000, 750);
    ASSERT_EQ(MdBitmapLoad(manager, stream.handle, kFormatUnknown, &bitmap), kOk);
    EXPECT_TRUE(areClose({readWithLibjpeg(file, 4)}, coloursOf(bitmap), {.psnr = 35}));
    // The last pixel of the last line: alpha must be filled in right to the corner, although a
    // JPEG has none.
    EXPECT_EQ(bitmap.at(999, 749)[3], 255);
}
#endif

TEST_F(BitmapTest, LoadsPhotosInEveryColourId) {
    const TestStream stream(fixture("420_640x481.jpg"));
    // The first size is the file's own, with an odd height that leaves the last chroma row only
    // half covered; the second makes the decoder reduce as well.
    for (const __tag_size size : {__tag_size{640, 481}, {203, 151}}) {
        TestBitmap expected(kColorRgb24, size.cx, size.cy);
        ASSERT_EQ(MdBitmapLoad(manager, stream.handle, 0, &expected), kOk);
        for (const uint32_t colorId : {0x50001800u, 0x50001801u, 0x50001810u, 0x50001811u, 0x70001002u, 0x70001003u,
                                       kColorBgr24, kColorBgra32, kColorArgb32, kColorBgr565}) {
            // The ids can't be compared with each other directly, so each bitmap is converted back
            // to the colour id of the reference. The bound covers the loss on the way there and
            // back.
            TestBitmap bitmap(colorId, size.cx, size.cy), back(kColorRgb24, size.cx, size.cy);
            ASSERT_EQ(MdBitmapLoad(manager, stream.handle, 0, &bitmap), kOk) << std::hex << colorId;
            ASSERT_EQ(MdBitmapColorConvert(manager, &bitmap, &back), kOk);
            EXPECT_TRUE(areClose(expected, back, {.mean = 4})) << std::hex << colorId;
        }
    }
}

TEST_F(BitmapTest, KeepsGreysThatWereLoadedInFullRange) {
    const TestStream file;
    const TestBitmap gray(kColorRgb24, 32, 32);
    // A flat grey, padding included, leaves JPEG nothing to lose, so the comparison below can ask
    // for equality.
    std::memset(gray.plane[0], 60, static_cast<size_t>(gray.pitch[0]) * 32);
    ASSERT_EQ(MdBitmapSave(manager, file.handle, kFormatJpeg, &gray), kOk);
    for (const uint32_t colorId : {0x64001000u, 0x50001811u, 0x70001002u}) {
        TestBitmap loaded(colorId), converted(kColorRgb24, 32, 32);
        ASSERT_EQ(MdBitmapLoad(manager, file.handle, kFormatJpeg, &loaded), kOk);
        ASSERT_EQ(MdBitmapColorConvert(manager, &loaded, &converted), kOk);
        // If one side took the samples for limited range and the other for full range, 60 would
        // come back as about 51 or 68.
        EXPECT_TRUE(areEqual(coloursOf(gray), coloursOf(converted))) << std::hex << colorId;
    }
}

TEST_F(BitmapTest, BandsEqualTheWhole) {
    const TestStream stream(fixture("420_640x481.jpg"));
    for (const uint32_t colorId : {kColorRgba32, kColorBgr24, kColorRgb565, 0x50001811u})
        for (const __tag_size size : {__tag_size{640, 481}, {300, 225}}) {
            SCOPED_TRACE(testing::Message() << std::hex << colorId << std::dec << ", " << size.cx);
            TestBitmap whole(colorId, size.cx, size.cy), joined(colorId, size.cx, size.cy);
            ASSERT_EQ(MdBitmapLoad(manager, stream.handle, kFormatJpeg, &whole), kOk);
            MdDecoderHandle decoder = nullptr;
            // The decoder must find the picture from any position and return to this one, but only
            // once it is destroyed, which is why MStreamTell comes after MdDecoder_Destroy.
            MStreamSeek(stream.handle, kFromStart, 7);
            ASSERT_EQ(MdDecoder_Create(manager, stream.handle, 0, &size, colorId, &decoder), kOk);
            PlaneLayout layout;
            PlaneLayout::of(colorId, &layout);
            // Both heights leave one line over: 481 is 30 bands and a line, 225 is 14 and a line.
            // The last band still claims 16 lines, so the decoder must stop by itself at the
            // picture's end.
            for (int32_t y = 0; y < size.cy; y += 16) {
                // A view into joined that keeps its pitches. The planes move down by y lines of
                // the picture, which PlaneLayout turns into fewer rows where chroma is halved.
                MBITMAP band = joined;
                band.height = 16;
                std::copy_n(planesOf(joined).at(layout, 0, y).plane, 3, band.plane);
                ASSERT_EQ(MdDecoder_Scanlines(decoder, &band), kOk) << y;
            }
            TestBitmap beyond(colorId, size.cx, 16), narrow(colorId, size.cx - 1, 16);
            // Comes after the last band on purpose, and writes to a bitmap of its own so that
            // joined stays as it is for the comparison.
            EXPECT_EQ(MdDecoder_Scanlines(decoder, &beyond), kBadArgument) << "no line is left";
            EXPECT_EQ(MdDecoder_Scanlines(decoder, &narrow), kBadArgument);
            EXPECT_EQ(MdDecoder_Destroy(decoder), kOk);
            EXPECT_EQ(MStreamTell(stream.handle), 7u);
            EXPECT_EQ(bytesOf(whole), bytesOf(joined));
        }
}

TEST_F(BitmapTest, LoadsPngAtAnySizeAndDepth) {
    for (const char* name : {"png_rgb8", "png_rgb8_interlaced", "png_palette8", "png_gray8", "png_gray1"}) {
        SCOPED_TRACE(name);
        const std::string file = fixture(name + std::string(".png"));
        const TestStream stream(file);
        Picture expected = readWithLibpng(file);
        for (const uint32_t colorId : {kColorRgba32, kColorBgra32, kColorRgb24, kColorBgr24, kColorRgb565}) {
            TestBitmap bitmap(colorId);
            ASSERT_EQ(MdBitmapLoad(manager, stream.handle, kFormatUnknown, &bitmap), kOk);
            // PNG loses nothing, so 24 and 32 bits must match exactly. Five bits per colour come
            // in steps of 8, which can put a sample off by up to 7.
            EXPECT_TRUE(areClose(coloursOf(bitmapOf(expected)), coloursOf(bitmap),
                                 {.largest = colorId == kColorRgb565 ? 7 : 0}));
        }
        // Nobody converts into these while an interlaced picture still grows.
        const bool isInterlaced = std::strstr(name, "interlaced");
        for (const uint32_t colorId : {kColorBgrx32, kColorRgbx32, kColorAbgr32, kColorArgb32}) {
            TestBitmap bitmap(colorId);
            // Interlaced files must be refused with this very result and not load wrongly; the
            // others must match exactly.
            ASSERT_EQ(MdBitmapLoad(manager, stream.handle, kFormatUnknown, &bitmap), isInterlaced ? kUnsupported : kOk);
            if (isInterlaced) continue;
            EXPECT_TRUE(areEqual(coloursOf(bitmapOf(expected)), coloursOf(bitmap)));
        }
        // The decoder itself only reduces, and keeps the proportions.
        for (const __tag_size size : {__tag_size{74, 46}, {20, 12}, {18, 12}}) {
            TestBitmap bitmap(kColorRgb24, size.cx, size.cy), scaled(kColorRgb24, size.cx, size.cy),
                throughHandle(kColorRgb24, size.cx, size.cy);
            TestBitmap whole(kColorRgb24);
            ASSERT_EQ(MdBitmapLoad(manager, stream.handle, kFormatPng, &whole), kOk);
            ASSERT_EQ(MdBitmapResample(manager, &whole, &scaled), kOk);
            ASSERT_EQ(MdBitmapLoad(manager, stream.handle, kFormatPng, &bitmap), kOk);
            // Neighbours in a palette have nothing in common.
            const bool isSmooth = !std::strstr(name, "palette") && !std::strstr(name, "gray1");
            EXPECT_LT(difference(scaled, bitmap).mean, isSmooth ? 12 : 50) << size.cx;
            ASSERT_EQ(MdUtilsLoad(manager, stream.handle, 0, &throughHandle), kOk);
            // MdUtilsLoad hands PNG to the same function that MdBitmapLoad uses, so not a single
            // byte may differ.
            EXPECT_EQ(bytesOf(throughHandle), bytesOf(bitmap)) << size.cx;
        }
    }
}

// Whole pixels that are left out make edges jagged and fine patterns speckled.
TEST_F(BitmapTest, ReducesPngByTheMeansOfItsPixels) {
    Picture photo = photoPicture(700, 420);
    const MBITMAP original = bitmapOf(photo);
    const TestStream file;
    ASSERT_EQ(MdBitmapSave(manager, file.handle, kFormatPng, &original), kOk);
    // From 700 by 420 these are a whole factor of 7, unequal factors of 2 and 10, and two sizes
    // where pixels are split between neighbours.
    for (const __tag_size size : {__tag_size{100, 60}, {350, 42}, {290, 175}, {33, 20}}) {
        Picture means(size.cx, size.cy);
        for (int y = 0; y < size.cy; ++y)
            for (int x = 0; x < size.cx; ++x)
                for (int k = 0; k < 3; ++k) {
                    // By the area that each pixel covers.
                    double sum = 0, all = 0;
                    // The stretch of the original under one pixel of the result. At a width of
                    // 290, column 1 covers 2.41 to 4.83, so columns 2, 3 and 4 count with 0.59, 1
                    // and 0.83.
                    const double left = x * 700.0 / size.cx, right = (x + 1) * 700.0 / size.cx;
                    const double top = y * 420.0 / size.cy, bottom = (y + 1) * 420.0 / size.cy;
                    // The bound of 420, like the 700 below, keeps a bottom or right edge that
                    // rounding pushed past the picture from reading beyond it.
                    for (int j = int(top); j < std::min<double>(bottom, 420); ++j)
                        for (int i = int(left); i < std::min<double>(right, 700); ++i) {
                            // The overlap in width times the overlap in height, so a pixel that is
                            // only touched counts for little.
                            const double part = (std::min(right, i + 1.0) - std::max<double>(left, i)) *
                                                (std::min(bottom, j + 1.0) - std::max<double>(top, j));
                            sum += part * photo.at(i, j)[k];
                            all += part;
                        }
                    // Dividing by the summed area makes it a mean whatever the factor; the half
                    // rounds to the nearest value, as the cast cuts off.
                    means.at(x, y)[k] = uint8_t(sum / all + 0.5);
                }
        for (const uint32_t colorId : {kColorRgb24, kColorBgra32, kColorArgb32, kColorRgb565}) {
            TestBitmap bitmap(colorId, size.cx, size.cy);
            ASSERT_EQ(MdBitmapLoad(manager, file.handle, 0, &bitmap), kOk);
            // One step of difference is left for rounding, and 7 where only five bits are kept.
            EXPECT_TRUE(areClose({means}, coloursOf(bitmap), {.largest = colorId == kColorRgb565 ? 7 : 1})) << size.cx;
        }
    }
}

TEST_F(BitmapTest, KeepsTheTransparencyOfPalettesInAnyOrderOfBytes) {
    const TestStream stream(fixture("png_palette8_transparent.png"));
    TestBitmap expected(kColorBgra32), bitmap(kColorAbgr32);
    ASSERT_EQ(MdBitmapLoad(manager, stream.handle, kFormatPng, &expected), kOk);
    ASSERT_EQ(MdBitmapLoad(manager, stream.handle, kFormatPng, &bitmap), kOk);
    // Equality includes alpha, and holds only if the transparency of the palette lands in the
    // right byte for both orders.
    EXPECT_TRUE(areEqual(samplesOf(expected), samplesOf(bitmap)));
}

// The older numbers of codecs don't know this order.
TEST_F(BitmapTest, EveryLoadKnowsAlphaFirst) {
    for (const char* name : {"png_rgba8.png", "png_rgb8.png", "420.jpg"}) {
        const TestStream stream(fixture(name));
        // The list needs functions of one type, so these are the loads that take manager, stream,
        // format and bitmap and nothing more.
        for (const auto load : {MdBitmapLoad, MdUtilsLoad, MdBitmapLoadWithTransColor, MdBitmapLoadFast}) {
            TestBitmap expected(kColorRgba32), bitmap(kColorArgb32);
            ASSERT_EQ(load(manager, stream.handle, 0, &expected), kOk);
            ASSERT_EQ(load(manager, stream.handle, 0, &bitmap), kOk);
            EXPECT_TRUE(areEqual(samplesOf(expected), samplesOf(bitmap))) << name;
        }
    }
}

TEST_F(BitmapTest, LoadsOwnTheirMemoryOrLeaveItAlone) {
    // One stream for each kind of input: a good photo, one that breaks off after 300 bytes, a PNG
    // for the colour ids it can't give, and text that is no picture.
    const TestStream photo(fixture("420.jpg")), cut(fixture("420.jpg").substr(0, 300)), png(fixture("png_rgb8.png")),
        text("no picture at all");
    TestBitmap fresh(kColorRgb24);
    MStreamSeek(photo.handle, kFromStart, 5);
    EXPECT_EQ(MdBitmapLoad(manager, photo.handle, 0, &fresh), kOk);
    EXPECT_EQ(MStreamTell(photo.handle), 5u);
    EXPECT_GT(fresh.width, 0);

    TestBitmap broken(kColorRgb24);
    EXPECT_NE(MdBitmapLoad(manager, cut.handle, kFormatJpeg, &broken), kOk);
    // After a failure no memory may be left in a bitmap that came without any, so the same bitmap
    // can be used for the next attempt.
    EXPECT_FALSE(broken.plane[0]);
    EXPECT_EQ(MdBitmapLoad(manager, text.handle, 0, &broken), kBadArgument);

    uint8_t memory[12] = {};
    // Has a pitch and a plane but no width or height, so the load can neither use the memory nor
    // replace it.
    MBITMAP unsized = {kColorRgb24, 0, 0, {12}, {memory}};
    EXPECT_EQ(MdBitmapLoad(manager, photo.handle, 0, &unsized), kBadArgument) << "nobody knows how much room there is";

    TestBitmap yuv(kColorYuvPlanar22), pairs(kColorNv21), same(0x50001811);
    // A PNG isn't converted to these ids by a load, while the JPEG below is brought to 0x50001811.
    EXPECT_EQ(MdBitmapLoad(manager, png.handle, 0, &yuv), kUnsupported);
    EXPECT_EQ(MdBitmapLoad(manager, png.handle, 0, &pairs), kUnsupported);
    EXPECT_EQ(MdBitmapLoad(manager, photo.handle, 0, &same), kOk);

    const std::string path = fixturePath("420.jpg"), missing = path + ".no";
    EXPECT_EQ(MdBitmapLoad2(manager, missing.c_str(), 0, &yuv), kOpenFailed);
    // The null rectangle would be refused too, but the file is opened first, so its absence is
    // what gets reported.
    EXPECT_EQ(MdBitmapLoadFilewithCrop2(manager, missing.c_str(), 9, 9, nullptr, &yuv), kOpenFailed);
    EXPECT_EQ(MdBitmapLoad2WithAlphaTrans(manager, path.c_str(), 0, &yuv, 128), kBadArgument);
    TestBitmap clear(kColorRgba32);
    EXPECT_EQ(MdBitmapLoad2WithAlphaTrans(manager, path.c_str(), 0, &clear, 0), kOk);
    EXPECT_EQ(clear.at(3, 3)[3], 0) << "the alpha that was asked for";
}

TEST_F(BitmapTest, LoadsParts) {
    for (const char* name : {"420_640x481.jpg", "png_rgb8.png"}) {
        SCOPED_TRACE(name);
        const TestStream stream(fixture(name));
        TestBitmap whole(kColorBgr24);
        ASSERT_EQ(MdBitmapLoad(manager, stream.handle, 0, &whole), kOk);
        const __tag_size image = sizeOf(whole);
        const struct {
            const char* why;
            // The first rectangle is what is asked for, the second what a JPEG then shows; for PNG
            // the first one counts in both roles.
            __tag_rect rect, seen;
        } kCases[] = {
            {"any", {4, 3, 20, 17}, {4, 3, 20, 17}},
            {"three odd edges", {1, 2, 5, 5}, {1, 2, 5, 5}},
            {"four odd edges: JPEG parts begin with a chroma sample", {1, 1, 5, 5}, {0, 1, 4, 5}},
            {"all", {0, 0, image.cx, image.cy}, {0, 0, image.cx, image.cy}},
        };
        for (const auto& c : kCases) {
            const __tag_rect seen = std::strstr(name, "jpg") ? c.seen : c.rect;
            // The part has no size and must take that of the rectangle, which is the same for both
            // rectangles of a case.
            TestBitmap part(kColorBgr24), expected(kColorBgr24, seen.right - seen.left, seen.bottom - seen.top);
            ASSERT_EQ(MdBitmapLoadFilewithCrop(manager, stream.handle, image.cx, image.cy, &c.rect, &part), kOk);
            ASSERT_EQ(MdBitmapCrop(manager, &whole, &expected, &seen), kOk);
            EXPECT_TRUE(areEqual(expected, part)) << c.why;
        }
        // As the picture looks at half its size, into a bitmap twice as large as the part.
        TestBitmap part(kColorBgr24, 16, 12), expected(kColorBgr24, 16, 12);
        // At half size, {2, 2, 10, 8} covers what {4, 4, 20, 16} does in the whole. Its 8 by 6
        // pixels are doubled to 16 by 12. An odd width such as 37 halves to 18, so this can match
        // only roughly.
        const __tag_rect rect = {2, 2, 10, 8}, full = {4, 4, 20, 16};
        ASSERT_EQ(MdBitmapLoadFilewithCrop(manager, stream.handle, image.cx / 2, image.cy / 2, &rect, &part), kOk);
        ASSERT_EQ(MdBitmapCrop(manager, &whole, &expected, &full), kOk);
        EXPECT_LT(difference(expected, part).mean, 12);
        // One column too many is enough to be refused.
        const __tag_rect beyond = {0, 0, image.cx + 1, 5};
        EXPECT_EQ(MdBitmapLoadFilewithCrop(manager, stream.handle, image.cx, image.cy, &beyond, &part), kBadArgument);
        // The rectangle is good here, so it is the colour id with alpha that gets refused.
        TestBitmap alpha(kColorBgra32);
        EXPECT_EQ(MdBitmapLoadFilewithCrop(manager, stream.handle, image.cx, image.cy, &rect, &alpha), kBadArgument);
    }
}

TEST_F(BitmapTest, TheShorterWayTo16BitsLooksTheSame) {
    for (const char* name : {"420_640x481.jpg", "422.jpg", "444.jpg", "gray.jpg", "411.jpg"}) {
        const TestStream stream(fixture(name));
        TestBitmap usual(kColorRgb565), fast(kColorRgb565);
        // Only the last argument differs. With 1, a JPEG for a 16-bit bitmap is loaded in steps;
        // with 0 it takes the usual way.
        ASSERT_EQ(MdBitmapLoadEx(manager, stream.handle, 0, &usual, 0), kOk) << name;
        ASSERT_EQ(MdBitmapLoadEx(manager, stream.handle, 0, &fast, 1), kOk) << name;
        // The two ways scale chroma and round differently, so single pixels may be off by up to 40
        // while the mean stays at 5 or below.
        EXPECT_TRUE(areClose(usual, fast, {.mean = 5, .largest = 40})) << name;
    }
}

TEST_F(BitmapTest, TellsAboutFiles) {
    const struct {
        const char* name;
        MImgFileInfo info;
        uint32_t transparent;
    } kCases[] = {
        {"420_640x481.jpg", {kFormatJpeg, kSubFormatJpegBaseline, 640, 481, 24}, 0},
        {"420_progressive.jpg", {kFormatJpeg, kSubFormatJpegProgressive, 0, 0, 24}, 0},
        {"png_rgba8.png", {kFormatPng, 0, 37, 23, 32}, 1},
        {"png_rgb8.png", {kFormatPng, 0, 37, 23, 24}, 0},
        {"png_palette8_transparent.png", {kFormatPng, 0, 37, 23, 8}, 1},
    };
    for (const auto& c : kCases) {
        const TestStream stream(fixture(c.name));
        MImgFileInfo info;
        EXPECT_EQ(MdGetImgFileInfo(manager, stream.handle, &info), kOk) << c.name;
        EXPECT_EQ(info.fileFormat, c.info.fileFormat) << c.name;
        EXPECT_EQ(info.subFormat, c.info.subFormat) << c.name;
        if (c.info.width) {
            EXPECT_EQ(info.width, c.info.width) << c.name;
            EXPECT_EQ(info.height, c.info.height) << c.name;
        }
        EXPECT_EQ(info.bitCount, c.info.bitCount) << c.name;
        // Neither of the two valid answers, so a call that succeeds without writing anything is
        // noticed.
        uint32_t transparent = 7;
        EXPECT_EQ(MdUtilsImgIsTransparent(manager, stream.handle, &transparent), kOk) << c.name;
        EXPECT_EQ(transparent, c.transparent) << c.name;
    }
    const TestStream text("no picture at all");
    MImgFileInfo info;
    // The same text gives different results: the call for the details says unsupported, the one
    // for the format a bad argument.
    EXPECT_EQ(MdGetImgFileInfo(manager, text.handle, &info), kUnsupported);
    uint32_t format = 0;
    EXPECT_EQ(MdGetImgFileFormat(manager, text.handle, &format), kBadArgument);
    // MdUtilsLoad relies on this answer being no and lets the vector formats through by a check of
    // its own.
    EXPECT_EQ(MdUtils_bSupportedFileFormat(kFormatSvg), 0u);
}
