/*
 * Turns JPEG files by quarter turns and flips and checks the results against independent
 * references. withMetadata makes a source file from a Picture, the library turns it, and
 * expectTurned compares the loaded result with the loaded original turned as a bitmap. Where
 * ZEL_ORACLES is defined, jpegtran must also agree on the coefficients and exiftool on the tags,
 * so both programs must be found by the shell. The bounds differ because some pictures can be
 * turned by rearranging their coefficients, while others are encoded anew and lose a little.
 */
#include <algorithm>
#include <cstdio>
#include <cstring>
#include <set>
#include <sstream>

#include "imagelib/bitmap/test_bitmap.h"
#include "imagelib/exif/exif.h"
#include "testing/folder.h"
#include "testing/full_disk.h"
#include "testing/public_codecs.h"

#ifdef ZEL_ORACLES
#include "testing/jpeg_oracle.h"
#endif

// JPEG files, turned as a whole.

namespace {

// Angle and flip as the library takes them, beside the jpegtran options that must give the same
// picture. With both set, the picture is mirrored about a diagonal: 90 with flip 1 is the
// transpose, 90 with flip 2 the transverse.
struct Way {
    uint32_t angle, flip;
    const char* options;  // of jpegtran
};
// A rectangle has eight such positions, and these are the seven that change something. Other pairs
// repeat one of them: 180 with a horizontal flip, for example, is the vertical flip.
constexpr Way kWays[] = {{0, 1, "-flip horizontal"}, {0, 2, "-flip vertical"}, {90, 0, "-rotate 90"},
                         {180, 0, "-rotate 180"},    {270, 0, "-rotate 270"},  {90, 1, "-transpose"},
                         {90, 2, "-transverse"}};

// A photo with thumbnail, XMP packet and colour profile.
std::string withMetadata(ZMCMHandle manager, Picture picture) {
    const MBITMAP bitmap = bitmapOf(picture);
    const TestStream stream, model(fixture("exif_xmp_icc.jpg"));
    // Saved at 95 so that the loss of this first encoding stays small beside the bounds that the
    // tests put on a turn.
    EXPECT_EQ(MdBitmapSaveEx(manager, stream.handle, kFormatJpeg, &bitmap, 95, bitmap.colorId), kOk);
    uint8_t* segments = nullptr;
    int32_t bytes = 0;
    EXPECT_EQ(MeGetExifData(model.handle, &segments, &bytes), kOk);
    const std::string file = stream.content();
    // The fixed offsets below hold only if the encoder begins with a JFIF segment right after the
    // two bytes of the start marker.
    EXPECT_EQ(file.substr(2, 2), "\xFF\xE0");
    // The length is given because the segments contain zero bytes, and the copy is made before the
    // library's memory is freed.
    const std::string metadata(reinterpret_cast<char*>(segments), size_t(bytes));
    MeFreeExifData(segments);
    // The metadata takes the place of the JFIF segment: 2 bytes of start marker, 2 of segment
    // marker and 16 of segment make 20, where the rest of the file begins.
    return file.substr(0, 2) + metadata + file.substr(20);
}

// Compares in pixels, so it suits files that were rearranged as well as those encoded anew. The
// mean is the bound for the whole picture alone; thumbnails have their own.
void expectTurned(ZMCMHandle manager, const std::string& original, const std::string& turned, const Way& way,
                  double mean) {
    const auto load = [&](const std::string& file, auto read, MBITMAP* bitmap) {
        const TestStream stream(file);
        EXPECT_EQ(read(manager, stream.handle, bitmap), kOk);
    };
    // MdBitmapLoad also wants a format, the thumbnail loader doesn't. This wrapper gives both the
    // same parameters, so that load can call either; the 0 leaves the format to be found from the
    // stream.
    const auto whole = [](ZMCMHandle m, MStreamHandle s, MBITMAP* b) { return MdBitmapLoad(m, s, 0, b); };
    for (const bool thumbnail : {false, true}) {
        TestBitmap before(kColorRgb24), after(kColorRgb24);
        if (thumbnail) {
            load(original, MdBitmapLoadJPEGThumb, &before);
            load(turned, MdBitmapLoadJPEGThumb, &after);
        } else {
            load(original, whole, &before);
            load(turned, whole, &after);
        }
        // 90 and 270 leave a remainder of 90 and exchange width and height; 0 and 180 leave none.
        const bool exchanges = way.angle % 180 != 0;
        TestBitmap expected(kColorRgb24, exchanges ? before.height : before.width,
                            exchanges ? before.width : before.height);
        const __tag_rect from = boundsOf(before), to = boundsOf(expected);
        // A failed ASSERT leaves only this function, so the caller's loop goes on with the next
        // way.
        ASSERT_EQ(MdBitmapCropRotFlipResample(manager, &before, &expected, &from, &to, way.angle, way.flip), kOk);
        // Thumbnails are small and compressed again, so they get a bound of 6 whatever the caller
        // allows for the picture.
        EXPECT_TRUE(areClose(expected, after, {.mean = thumbnail ? 6 : mean})) << way.options;
    }
}

}  // namespace

#ifdef ZEL_ORACLES

namespace {

// Runs a shell command and returns what it prints. Error output is dropped, so a failure shows
// only in the exit status.
std::string outputOf(const std::string& command) {
    std::FILE* const pipe = popen((command + " 2>/dev/null").c_str(), "r");
    std::string output;
    char piece[4096];
    while (const size_t count = std::fread(piece, 1, sizeof piece, pipe)) output.append(piece, count);
    // A program that isn't installed also ends up here, as the shell then returns a status other
    // than zero.
    EXPECT_EQ(pclose(pipe), 0) << command;
    return output;
}

// What exiftool says, without what a turn must change.
std::set<std::string> tagsOf(const std::string& path) {
    // The groups System, File and Composite describe the file or are computed from other tags, so
    // they differ between source and target anyway. The option -G1 puts the group in brackets
    // before each tag, which the filter below relies on.
    std::istringstream lines(outputOf("exiftool -a -s -G1 -x System:all -x File:all -x Composite:all " + path));
    std::set<std::string> tags;
    for (std::string line; std::getline(lines, line);) {
        const bool changes = line.find("ExifImage") != line.npos || line.find("Thumbnail") != line.npos ||
                             line.starts_with("[IFD1]") || line.starts_with("[JFIF]");
        if (!changes) tags.insert(line);
    }
    return tags;
}

}  // namespace

// Both sides are multiples of 16, 100 and 75 times, so no block at an edge is incomplete even with
// chroma halved both ways. That is what allows the strict mean of 0.5 and equal coefficients.
TEST_F(BitmapTest, TurnsFilesWithoutLoss) {
    const TestFolder folder;
    const std::string source = folder / "photo.jpg", target = folder / "turned.jpg";
    const std::string original = withMetadata(manager, photoPicture(1600, 1200));
    writeFile(source, original);
    const std::set<std::string> tags = tagsOf(source);
    // Guards the comparison below, which two empty sets would pass as well.
    EXPECT_GT(tags.size(), 30u);
    for (const Way& way : kWays) {
        ASSERT_EQ(MdFileRotateFlip2(manager, source.c_str(), target.c_str(), way.angle, way.flip), kOk) << way.options;
        const std::string turned = readFile(target);
        expectTurned(manager, original, turned, way, 0.5);
        const std::string expected = outputOf(std::string("jpegtran ") + way.options + " " + source);
        const auto coefficients = [](const std::string& file) {
            return oracleCoefficients({reinterpret_cast<const uint8_t*>(file.data()), file.size()});
        };
        const OracleCoefficients ours = coefficients(turned), theirs = coefficients(expected);
        // The loop indexes both lists by the length of ours, so the lengths must agree first.
        ASSERT_EQ(ours.components.size(), theirs.components.size());
        for (size_t i = 0; i < ours.components.size(); ++i)
            EXPECT_TRUE(ours.components[i].blocks == theirs.components[i].blocks) << way.options;
        EXPECT_EQ(tagsOf(target), tags) << way.options;
        // tagsOf leaves these two out because a quarter turn must exchange them: 1600 by 1200
        // becomes 1200 by 1600, and the flips and 180 keep them.
        const std::string size = outputOf("exiftool -s3 -ExifImageWidth -ExifImageHeight " + target);
        EXPECT_EQ(size, way.angle % 180 ? "1200\n1600\n" : "1600\n1200\n");
    }
}

// Its columns are read in several windows, from either side.
TEST_F(BitmapTest, TurnsALargeProgressivePhoto) {
    const TestStream source(fixture("photo_progressive.jpg"));
    TestBitmap before(kColorRgb24);
    ASSERT_EQ(MdBitmapLoad(manager, source.handle, 0, &before), kOk);
    for (const uint32_t angle : {90, 270}) {
        const TestStream target;
        ASSERT_EQ(MdFileRotateFlip(manager, source.handle, target.handle, angle, kFlipNone), kOk) << angle;
        TestBitmap after(kColorRgb24), expected(kColorRgb24, before.height, before.width);
        ASSERT_EQ(MdBitmapLoad(manager, target.handle, 0, &after), kOk);
        ASSERT_EQ(MdBitmapRotate(manager, &before, &expected, angle), kOk);
        EXPECT_TRUE(areClose(expected, after, {.mean = 5})) << angle;
    }
}

#endif

TEST_F(BitmapTest, TurnsFilesOfAnySize) {
#ifdef ZEL_ORACLES
    // One more than 100 and 75 times 16, so a column and a row of incomplete blocks remain. The
    // smaller size leaves 9 and 7 pixels over.
    constexpr int kWidth = 1601, kHeight = 1201;
#else
    constexpr int kWidth = 201, kHeight = 151;
#endif
    const struct {
        Picture picture;
        double mean;
    } kCases[] = {
        {markedPicture(kWidth, kHeight), 3},
        // Chroma moves by up to a pixel, and here that is a good part of the ramp.
        {smoothPicture(33, 17), 15},
        // The grain alone costs 3.6 at the encoder's usual quality.
        {photoPicture(kWidth, kHeight), 4.5},
    };
    for (const auto& c : kCases) {
        const std::string original = withMetadata(manager, c.picture);
        const TestStream source(original);
        for (const Way& way : kWays) {
            // Neither stream starts clean: the target already holds a byte, which must not end up
            // before the picture, and the source stands at 3, where no JPEG begins. Afterwards the
            // source must be back at 3 and the target at its start.
            const TestStream target("x");
            MStreamSeek(source.handle, kFromStart, 3);
            ASSERT_EQ(MdFileRotateFlip(manager, source.handle, target.handle, way.angle, way.flip), kOk) << way.options;
            EXPECT_EQ(MStreamTell(source.handle), 3u);
            EXPECT_EQ(MStreamTell(target.handle), 0u);
            expectTurned(manager, original, target.content(), way, c.mean);
        }
    }
}

// 422 halves the chroma across and 440 halves it down, so a quarter turn exchanges the two
// layouts. One angle is therefore enough to meet both directions.
TEST_F(BitmapTest, TurnsEverySampling) {
    for (const char* name : {"422", "440", "444", "gray", "rgb", "422_aligned", "440_aligned", "gray_aligned"}) {
        const TestStream source(fixture(name + std::string(".jpg"))), target;
        ASSERT_EQ(MdFileRotateFlip(manager, source.handle, target.handle, 90, kFlipNone), kOk) << name;
        TestBitmap before(kColorRgb24), after(kColorRgb24);
        ASSERT_EQ(MdBitmapLoad(manager, source.handle, 0, &before), kOk);
        ASSERT_EQ(MdBitmapLoad(manager, target.handle, 0, &after), kOk);
        TestBitmap expected(kColorRgb24, before.height, before.width);
        ASSERT_EQ(MdBitmapRotate(manager, &before, &expected, 90), kOk);
        EXPECT_TRUE(areClose(expected, after, {.mean = 5})) << name;
    }
}

TEST_F(BitmapTest, LeavesTheIndexOfFurtherPicturesBehind) {
    std::string photo = readFile(ZEL_FIXTURES "/420_aligned.jpg");
    // Two segments with the same marker, told apart only by their names. Each has a length of 11,
    // which is 2 for itself and 9 of content; with the markers that makes 26 bytes, given
    // explicitly because of the zeros inside.
    photo.insert(2, std::string("\xFF\xE2\0\x0BMPF\0index\xFF\xE2\0\x0Bother\0two", 26));
    const TestStream source(photo), target;
    ASSERT_EQ(MdFileRotateFlip(manager, source.handle, target.handle, 90, kFlipNone), kOk);
    EXPECT_EQ(target.content().find("MPF"), std::string::npos);
    EXPECT_NE(target.content().find("other"), std::string::npos);
}

// Only Adobe's segment tells how the colours were encoded.
TEST_F(BitmapTest, TakesAlongWhatOthersHaveStored) {
    const auto segment = [](char marker, const std::string& content) {
        // The length counts its own two bytes but not the marker: "a record" has 8 bytes and gets
        // 10. Only the low byte is filled in, so contents must stay short.
        return std::string{'\xFF', marker, 0, char(content.size() + 2)} + content;
    };
    const std::string book = segment('\xEE', "a record") + segment('\xEF', "a book");
    const std::string adobe = segment('\xEE', std::string("Adobe\0\x64\0\0\0\0\1", 12));
    // A file encoded anew may hold its colours in another way than the old Adobe segment says, so
    // that segment may stay only with the old coefficients. The record with the same marker stays
    // in both cases.
    for (const bool keepsCoefficients : {true, false}) {
        std::string photo = readFile(fixturePath(keepsCoefficients ? "420_aligned.jpg" : "420.jpg"));
        photo.insert(2, book + adobe);
        const TestStream source(photo), target;
        ASSERT_EQ(MdFileRotateFlip(manager, source.handle, target.handle, 90, kFlipNone), kOk);
        EXPECT_NE(target.content().find(book), std::string::npos) << keepsCoefficients;
        EXPECT_EQ(target.content().find(adobe) != std::string::npos, keepsCoefficients);
    }
}

TEST_F(BitmapTest, RefusesToTurnNothing) {
    const TestStream photo(fixture("420_aligned.jpg")), png(fixture("png_rgb8.png")), target;
    EXPECT_EQ(MdFileRotateFlip(manager, photo.handle, target.handle, 0, kFlipNone), kBadArgument);
    EXPECT_EQ(MdFileRotateFlip(manager, photo.handle, target.handle, 45, kFlipNone), kBadArgument);
    EXPECT_EQ(MdFileRotateFlip(manager, png.handle, target.handle, 90, kFlipNone), kBadArgument);
    // Checked before the first successful call, as the target is shared: none of the refusals may
    // have written to it.
    EXPECT_EQ(target.content(), "");
    // With an unknown flip the call isn't refused as kFlipNone is, but the picture must come out
    // with the same pixels.
    EXPECT_EQ(MdFileRotateFlip(manager, photo.handle, target.handle, 0, 5), kOk) << "an unknown flip is none";
    TestBitmap before(kColorRgb24), after(kColorRgb24);
    ASSERT_EQ(MdBitmapLoad(manager, photo.handle, 0, &before), kOk);
    ASSERT_EQ(MdBitmapLoad(manager, target.handle, 0, &after), kOk);
    EXPECT_TRUE(areEqual(before, after));
}
