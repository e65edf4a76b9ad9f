/*
 * Encodes pictures of 200 x 150 through the encoder's input formats and checks the files. Where
 * two inputs hold the same samples in different memory layouts, both files must agree byte for
 * byte, so no tolerance is needed. Where pixels or coefficients are the input, the file is decoded
 * again and compared with them, exactly for coefficients and within a small limit for colours.
 * encode() is the usual way in: it opens a JpegFile, writes the lines in bands from the top and
 * returns the finished bytes. JpegPhoto with decodeWhole() is the way back. The last tests do the
 * same for previews and for the index that the encoder writes beside the file.
 */
#include <algorithm>
#include <cmath>
#include <cstring>

#include "imagelib/jpeg/decoder/frame.h"
#include "testing/fixture.h"
#include "testing/jpeg_file.h"

// Every way in which pictures reach the encoder.

namespace {

using File = std::vector<uint8_t>;

// Neither side is a multiple of 16. In 4:2:0 the picture takes 13 x 10 MCUs, of which the last
// column has 8 real pixels and the last row 6 real lines, so the tests also cover the filling at
// the edges.
constexpr int kWidth = 200, kHeight = 150;

JpegPlanes planesOf(const std::string& name) {
    JpegPhoto photo(readFixture(name + ".jpg"));
    return decodeWhole(photo);
}

File encode(JpgEncColourFormat format, const JpegPlanes& planes, JpgSampling sampling = kJpg420,
            int32_t bandLines = kHeight) {
    JpegFile file(kWidth, kHeight, format, sampling);
    EXPECT_EQ(file.result, kJpgOk);
    for (int32_t y = 0; y < kHeight; y += bandLines)
        EXPECT_EQ(file.write(planes, y, std::min(bandLines, kHeight - y)), kJpgOk);
    return file.finish();
}

// Where a packed picture has the samples of each component, per line.
struct Packing {
    const char* why;
    JpgEncColourFormat packed, planar;
    const char* fixture;
    int step[3], offset[3];
    int linesOf[3];  // each component's: 0 all, 1 even, 2 odd
};

// Sample x of component i lies at offset[i] + x * step[i] in its line. For Y Cb Y Cr, pixels 4 and
// 5 take bytes 8 to 11: luma 4 at 0 + 4 * 2 = 8, Cb 2 at 1 + 2 * 4 = 9, luma 5 at 10 and Cr 2 at 3
// + 2 * 4 = 11.
constexpr Packing kPackings[] = {
    {"Y Cb Y Cr", kJpgEncYCbYCr, kJpgEncPlanar422, "422", {2, 4, 4}, {0, 1, 3}, {}},
    {"Cb Y Cr Y", kJpgEncCbYCrY, kJpgEncPlanar422, "422", {2, 4, 4}, {1, 0, 2}, {}},
    {"Y Cr Y Cb", kJpgEncYCrYCb, kJpgEncPlanar422, "422", {2, 4, 4}, {0, 3, 1}, {}},
    {"Cr Y Cb Y", kJpgEncCrYCbY, kJpgEncPlanar422, "422", {2, 4, 4}, {1, 2, 0}, {}},
    {"Y and Cb, Y and Cr", kJpgEncYThenCbLine, kJpgEncPlanar440, "440", {2, 2, 2}, {0, 1, 1}, {0, 1, 2}},
    {"Y and Cr, Y and Cb", kJpgEncYThenCrLine, kJpgEncPlanar440, "440", {2, 2, 2}, {0, 1, 1}, {0, 2, 1}},
    {"Cb and Y, Cr and Y", kJpgEncCbThenYLine, kJpgEncPlanar440, "440", {2, 2, 2}, {1, 0, 0}, {0, 1, 2}},
    {"Cr and Y, Cb and Y", kJpgEncCrThenYLine, kJpgEncPlanar440, "440", {2, 2, 2}, {1, 0, 0}, {0, 2, 1}},
    {"Y Cb Cr", kJpgEncPackedYCbCr, kJpgEncPlanar444, "444", {3, 3, 3}, {0, 1, 2}, {}},
};

TEST(JpegInputs, PackedLinesGiveTheFileOfPlanarOnes) {
    for (const Packing& packing : kPackings) {
        const JpegPlanes planar = planesOf(packing.fixture);
        // Three bytes per pixel are enough for the widest packing. The others need two and leave
        // the rest of each line unused, which the pitch steps over.
        JpegPlanes packed(kWidth * 3, kHeight);
        for (int i = 0; i < 3; ++i) {
            // A step of 4 means that two pixels share the sample, so such a component has 100
            // samples per line instead of 200.
            const int lines = packing.linesOf[i], width = packing.step[i] == 4 ? kWidth / 2 : kWidth;
            for (int y = lines == 2; y < kHeight; y += lines ? 2 : 1)
                for (int x = 0; x < width; ++x)
                    packed.pointers[0][y * packed.pitches[0] + packing.offset[i] + x * packing.step[i]] =
                        planar.at(i, x, lines ? y / 2 : y);
        }
        const File expected = encode(packing.planar, planar);
        // The 4:2:2 packings leave the sampling to the caller, so it has to be named to match the
        // planar file. The other packings bring their own, and their files must come out in it
        // although 4:2:0 is passed here.
        const JpgSampling sampling = packing.planar == kJpgEncPlanar422 ? kJpg422 : kJpg420;
        EXPECT_TRUE(encode(packing.packed, packed, sampling) == expected) << packing.why;
        EXPECT_TRUE(encode(packing.packed, packed, sampling, 16) == expected) << packing.why << " in bands";
    }
}

// Other samplings would want more chrominance than the caller's lines hold.
TEST(JpegInputs, PackedLinesKeepTheirSampling) {
    constexpr struct {
        JpgEncColourFormat format;
        JpgSampling sampling;
        JpgResult expected;
    } kCases[] = {
        {kJpgEncPlanar420, kJpg444, kJpgOk},
        {kJpgEncYCbYCr, kJpg422, kJpgOk},
        {kJpgEncYCbYCr, kJpg444, kJpgUnsupported},
        {kJpgEncYThenCbLine, kJpg420, kJpgUnsupported},
        {kJpgEncSemiPlanar420, kJpg422, kJpgUnsupported},
    };
    // A new encoder for each case, so that no earlier setting counts. Nothing is written: the
    // answer to the setting itself is what matters.
    for (const auto& c : kCases)
        EXPECT_EQ(JpegFile(kWidth, kHeight, c.format).set(kJpgEncSampling, c.sampling), c.expected) << c.format;
}

TEST(JpegInputs, ChrominanceMayLieInOnePlane) {
    JpegPlanes planar = planesOf("420"), half(kWidth, kHeight);
    half.samples[0] = planar.samples[0];
    // The pointer has to be taken again, since assigning the samples can move them to other
    // storage.
    half.pointers[0] = half.samples[0].data();
    // Cb takes the even bytes and Cr the odd ones: for x = 3 they go to bytes 6 and 7 of the line.
    for (int y = 0; y < kHeight / 2; ++y)
        for (int x = 0; x < kWidth / 2; ++x)
            for (int i = 1; i < 3; ++i) half.pointers[1][y * half.pitches[1] + 2 * x + i - 1] = planar.at(i, x, y);
    // Both components are read with a step of 2 from their own pointer, so that of Cr must start
    // one byte after that of Cb.
    half.pointers[2] = half.pointers[1] + 1;
    EXPECT_TRUE(encode(kJpgEncSemiPlanar420, half) == encode(kJpgEncPlanar420, planar));
    // Chrominance of every line, of which a file with halved lines takes each second one.
    JpegPlanes packed(kWidth * 2, kHeight);
    for (int y = 0; y < kHeight; ++y)
        for (int x = 0; x < kWidth; ++x) {
            packed.pointers[0][y * packed.pitches[0] + 2 * x] = planar.at(0, x, y);
            packed.pointers[0][y * packed.pitches[0] + 2 * x + 1] = planar.at(1 + x % 2, x / 2, y / 2);
        }
    EXPECT_TRUE(encode(kJpgEncYCbYCr, packed, kJpg420) == encode(kJpgEncPlanar420, planar));
}

// The picture back from a file, as the middle samples of its components.
double meanDifference(const File& file, const Picture& expected) {
    JpegPhoto photo(file);
    const JpegPlanes planes = decodeWhole(photo);
    // The number of pixels that share one chrominance sample in each direction, 2 and 2 for 4:2:0.
    // Dividing by it takes the nearest stored sample without smoothing, so part of the difference
    // measured here comes from the halving itself.
    const auto ratio = photo.get<JpgSize>(kJpgDecChromaRatio);
    double sum = 0;
    for (int y = 0; y < kHeight; ++y)
        for (int x = 0; x < kWidth; ++x) {
            const double luma = planes.at(0, x, y), cb = planes.at(1, x / ratio.width, y / ratio.height) - 128,
                         cr = planes.at(2, x / ratio.width, y / ratio.height) - 128;
            // The JFIF conversion for the full range of 0 to 255. Results can fall outside it
            // after lossy coding, hence the clamp before the comparison with real pixels.
            const double rgb[] = {luma + 1.402 * cr, luma - 0.344136 * cb - 0.714136 * cr, luma + 1.772 * cb};
            for (int i = 0; i < 3; ++i) sum += std::abs(std::clamp(rgb[i], 0.0, 255.0) - expected.at(x, y)[i]);
        }
    // The mean over 3 * 200 * 150 = 90000 values. One bad spot hardly moves it, but a wrong order
    // of colours or a shifted plane does.
    return sum / (3 * kWidth * kHeight);
}

TEST(JpegInputs, PixelsBecomeTheSamePicture) {
    const Picture picture = readFixturePictures("444.ppm").at(0);
    JpegPlanes packed(kWidth * 3, kHeight), planar(kWidth, kHeight), small(kWidth * 2, kHeight);
    for (int y = 0; y < kHeight; ++y)
        for (int x = 0; x < kWidth; ++x) {
            const uint8_t* pixel = picture.at(x, y);
            for (int i = 0; i < 3; ++i) {
                packed.pointers[0][y * packed.pitches[0] + 3 * x + i] = pixel[i];
                planar.pointers[i][y * planar.pitches[i] + x] = pixel[i];
            }
            // Five bits of red on top, six of green, five of blue, low byte first in memory. The
            // pixel 255, 128, 0 becomes 31 << 11 | 32 << 5 | 0 = 0xFC00, stored as 0x00, 0xFC.
            const int bits = pixel[0] >> 3 << 11 | pixel[1] >> 2 << 5 | pixel[2] >> 3;
            small.pointers[0][y * small.pitches[0] + 2 * x] = static_cast<uint8_t>(bits);
            small.pointers[0][y * small.pitches[0] + 2 * x + 1] = static_cast<uint8_t>(bits >> 8);
        }
    for (const JpgSampling sampling : {kJpg420, kJpg422, kJpg440, kJpg444}) {
        // One file is measured against the picture. The banded and the planar input then need no
        // measuring of their own, because they must give the very same bytes.
        const File file = encode(kJpgEncPackedRgb, packed, sampling);
        EXPECT_LT(meanDifference(file, picture), 4) << sampling;
        EXPECT_TRUE(encode(kJpgEncPackedRgb, packed, sampling, 16) == file) << "in bands";
        EXPECT_TRUE(encode(kJpgEncPlanarRgb, planar, sampling) == file) << "from planes";
    }
    const File file = encode(kJpgEncRgb565, small);
    // The limit is wider than above, as the input has already lost the low three bits of red and
    // blue and the low two of green.
    EXPECT_LT(meanDifference(file, picture), 7);
    EXPECT_TRUE(encode(kJpgEncRgb565, small, kJpg420, 16) == file) << "in bands";
}

// Small pictures of one colour: what lies beyond them must not show.
TEST(JpegInputs, PixelsAtTheEdgeKeepTheirColour) {
    // The 16-bit columns follow from low bits that stay zero. White turns into 248, 252, 248,
    // whose luma is 0.299 * 248 + 0.587 * 252 + 0.114 * 248 = 250.3, hence 250; red turns into
    // 248, 0, 0 with a luma of 74.
    struct {
        const char* why;
        int red, green, blue;
        int y, cb, cr;     // of 8-bit pixels
        int y5, cb5, cr5;  // of 16-bit ones
    } constexpr kColours[] = {
        {"white", 255, 255, 255, 255, 128, 128, 250, 128, 128},
        {"black", 0, 0, 0, 0, 128, 128, 0, 128, 128},
        {"red", 255, 0, 0, 76, 85, 255, 74, 87, 252},
    };
    // The sides lie around the block and MCU sizes: most leave a block partly empty, 16 fills a 16
    // x 16 MCU exactly, and 17 adds MCUs with a single real column or line.
    for (const auto& c : kColours)
        for (const int side : {1, 2, 3, 7, 16, 17}) {
            File pixels, small;
            for (int i = 0; i < side * side; ++i) {
                for (const int value : {c.red, c.green, c.blue}) pixels.push_back(static_cast<uint8_t>(value));
                const int bits = c.red >> 3 << 11 | c.green >> 2 << 5 | c.blue >> 3;
                for (const int value : {bits, bits >> 8}) small.push_back(static_cast<uint8_t>(value));
            }
            for (const bool is565 : {false, true}) {
                JpegFile file(side, side, is565 ? kJpgEncRgb565 : kJpgEncPackedRgb);
                // Finest quantisers, so that a difference of more than 2 points to the filling at
                // the edge and not to ordinary loss.
                file.set(kJpgEncQuality, 100);
                uint8_t* const planes[] = {is565 ? small.data() : pixels.data(), nullptr, nullptr};
                // The lines follow one another without a gap and the buffer ends with the last
                // pixel, so there are no spare bytes from which the encoder could fill up its
                // blocks.
                const int32_t pitches[] = {(is565 ? 2 : 3) * side, 0, 0}, firstLine = 0;
                ASSERT_EQ(zjlJpgEncoderScanlines(file.encoder, planes, pitches, &firstLine, &side), kJpgOk);
                JpegPhoto photo(file.finish());
                const JpegPlanes back = decodeWhole(photo);
                // The bottom right corner is where foreign colour would show first. With side 17
                // and halved chrominance, sample 8 stands for pixels 16 and 17, and the second of
                // these is already outside the picture.
                const int last = side - 1;
                EXPECT_NEAR(back.at(0, last, last), is565 ? c.y5 : c.y, 2) << c.why << ' ' << side << ' ' << is565;
                EXPECT_NEAR(back.at(1, last / 2, last / 2), is565 ? c.cb5 : c.cb, 2) << c.why << ' ' << side;
                EXPECT_NEAR(back.at(2, last / 2, last / 2), is565 ? c.cr5 : c.cr, 2) << c.why << ' ' << side;
            }
        }
}

// Fetches the quantised coefficients of all MCUs with a single request from column 0, row 0. The
// bytes can be compared with == even when two files use different Huffman tables, because the
// entropy coding is undone. The buffer has two bytes for each coefficient.
File coefficientsOf(JpegPhoto& photo) {
    const auto mcus = photo.get<JpgSize>(kJpgDecMcuCount);
    const int32_t count = mcus.width * mcus.height;
    const int32_t pitch = mcus.width * 64 * static_cast<int32_t>(photo.get<uint32_t>(kJpgDecMcuBlocks));
    File result(static_cast<size_t>(pitch) * mcus.height * 2);
    uint8_t* plane = result.data();
    int32_t step = pitch;
    JpgPlaneSet set{&plane, &step};
    JpgMcuRequest request{kJpgMcuCoefficients, count, 0, 0, {&set}};
    EXPECT_EQ(zjlJpgDecoderReadMCUs(photo.decoder, &request), kJpgOk);
    return result;
}

TEST(JpegInputs, CoefficientsArriveUnchanged) {
    for (const std::string name : {"420", "422", "440", "444", "gray", "rgb", "quality_5", "restarts",
                                   "sampling_21_21_21", "sampling_22_12_12", "420_17x17", "noise"})
        for (const JpgMcuKind kind : {kJpgMcuStream, kJpgMcuCoefficients}) {
            JpegPhoto photo(readFixture(name + ".jpg"));
            File expected = coefficientsOf(photo);
            // The encoder is set up from the opened photo, so components, sampling and quantisers
            // come from there and not from arguments.
            JpegFile file(photo);
            const auto mcus = photo.get<JpgSize>(kJpgDecMcuCount);
            JpgMcuRequest run{kind, 0, 0, 0, {}};
            uint8_t* plane = expected.data();
            int32_t pitch = static_cast<int32_t>(expected.size() / 2) / mcus.height;
            JpgPlaneSet set{&plane, &pitch};
            // The two kinds prepare the same request differently. A stream request first goes
            // through the decoder with a count of zero; a coefficient request gets the buffer read
            // above. Only then is the count raised to the whole picture and the request handed to
            // the encoder.
            if (kind == kJpgMcuStream)
                ASSERT_EQ(zjlJpgDecoderReadMCUs(photo.decoder, &run), kJpgOk);
            else
                run.planes = &set;
            run.count = mcus.width * mcus.height;
            ASSERT_EQ(zjlJpgEncoderWriteMCUs(file.encoder, &run), kJpgOk) << name;
            JpegPhoto again(file.finish());
            ASSERT_EQ(again.result, kJpgOk) << name;
            EXPECT_TRUE(coefficientsOf(again) == expected) << name << ", kind " << kind;
            EXPECT_EQ(again.get<uint32_t>(kJpgDecRgb), photo.get<uint32_t>(kJpgDecRgb));
            // Equal coefficients alone would not prove an equal picture, since they have to be
            // multiplied by their quantisers. The tables are looked up through the components that
            // use them, so the check doesn't depend on their numbers.
            const jpeg::Frame &before = jpeg::frameOf(*photo.decoder), &after = jpeg::frameOf(*again.decoder);
            for (int i = 0; i < before.componentCount; ++i)
                EXPECT_TRUE(std::equal(before.quant[before.components[i].quantTable],
                                       before.quant[before.components[i].quantTable] + 64,
                                       after.quant[after.components[i].quantTable]))
                    << name;
        }
}

// Baseline Huffman coding has at most 10 bits for an AC value and 11 for a DC difference, which
// gives the limits 1023 and 2047. There is just one block, whose predictor is 0, so its DC value
// is the difference itself. Position 63 is the last one in natural and in zigzag order alike.
TEST(JpegInputs, CoefficientsThatNoFileCanHoldAreRefused) {
    constexpr struct {
        const char* why;
        int position, value;
        JpgResult expected;
    } kCases[] = {
        {"the largest", 63, -1023, kJpgOk},
        {"one more", 63, -1024, kJpgBadEntropyData},
        {"the largest DC step", 0, 2047, kJpgOk},
        {"one more", 0, 2048, kJpgBadEntropyData},
        {"the smallest number", 0, -32768, kJpgBadEntropyData},
    };
    for (const auto& c : kCases) {
        int16_t block[64] = {};
        block[c.position] = static_cast<int16_t>(c.value);
        // A grey picture of 8 x 8 is exactly one block, so its 128 bytes are the entire input.
        JpegFile file(8, 8, kJpgEncCoefficients, kJpgGrey);
        uint8_t* const planes[] = {reinterpret_cast<uint8_t*>(block), nullptr, nullptr};
        const int32_t pitches[] = {sizeof block, 0, 0}, firstLine = 0, lines = 8;
        EXPECT_EQ(zjlJpgEncoderScanlines(file.encoder, planes, pitches, &firstLine, &lines), c.expected) << c.why;
    }
}

TEST(JpegInputs, APreviewIsWhatReadersWillSee) {
    for (const JpgEncColourFormat format : {kJpgEncPlanar420, kJpgEncPlanar422, kJpgEncPlanar444, kJpgEncGrey})
        for (const uint32_t divisor : {1, 2, 4, 8}) {
            // Indexed by the format's own value, so the order must follow the enumeration from
            // grey to 4:4:4.
            constexpr const char* kNames[] = {"gray", "420", "422", "440", "444"};
            const JpegPlanes planes = planesOf(kNames[format]);
            JpegPlanes preview(kWidth, kHeight);
            JpegFile file(kWidth, kHeight, format);
            // Scale and planes are both set before the first lines are written, as the preview is
            // made along with the file.
            ASSERT_EQ(file.set(kJpgEncPreviewScale, divisor), kJpgOk);
            ASSERT_EQ(file.set(kJpgEncPreviewPlanes, preview.set()), kJpgOk);
            const auto size = file.get<JpgSize>(kJpgEncPreviewSize);
            EXPECT_GE(size.width * static_cast<int>(divisor), kWidth);
            // Bands of 48 lines hold whole MCU rows for MCUs 8 or 16 lines high. The last band has
            // the remaining 6 lines.
            for (int32_t y = 0; y < kHeight; y += 48) file.write(planes, y, std::min(48, kHeight - y));
            JpegPhoto photo(file.finish());
            const JpegPlanes expected = decodeWhole(photo, divisor);
            int largest = 0;
            // The loops cover the luma size for chrominance too, which goes beyond the samples of
            // halved components. Places where the expected plane holds 1 are left out. A partial
            // last line is not compared either: 150 / 4 gives 37.
            for (int i = 0; i < (format == kJpgEncGrey ? 1 : 3); ++i)
                for (int y = 0; y < kHeight / static_cast<int>(divisor); ++y)
                    for (int x = 0; x < kWidth / static_cast<int>(divisor); ++x)
                        if (expected.at(i, x, y) != 1)
                            largest = std::max(largest, std::abs(expected.at(i, x, y) - preview.at(i, x, y)));
            EXPECT_LE(largest, 1) << "format " << format << " at 1/" << divisor;
        }
}

// Chrominance that the file halves is doubled again, so that the preview lies like the input.
TEST(JpegInputs, PreviewsOfPackedLinesArePacked) {
    const JpegPlanes planar = planesOf("420");
    JpegPlanes packed(kWidth * 2, kHeight), preview(kWidth * 2, kHeight);
    for (int y = 0; y < kHeight; ++y)
        for (int x = 0; x < kWidth; ++x) {
            packed.pointers[0][y * packed.pitches[0] + 2 * x] = planar.at(0, x, y);
            packed.pointers[0][y * packed.pitches[0] + 2 * x + 1] = planar.at(1 + x % 2, x / 2, y / 2);
        }
    JpegFile file(kWidth, kHeight, kJpgEncYCbYCr, kJpg420);
    // At half size a packed preview line has 100 pixels in 200 bytes, in the same order as the
    // input.
    file.set(kJpgEncPreviewScale, 2u);
    ASSERT_EQ(file.set(kJpgEncPreviewPlanes, preview.set()), kJpgOk);
    for (int32_t y = 0; y < kHeight; y += 32) file.write(packed, y, std::min(32, kHeight - y));
    JpegPhoto photo(file.finish());
    const JpegPlanes expected = decodeWhole(photo, 2);
    for (int y = 0; y < 74; ++y)
        for (int x = 0; x < 100; ++x) {
            ASSERT_NEAR(preview.at(0, 2 * x, y), expected.at(0, x, y), 1) << x << ", " << y;
            ASSERT_NEAR(preview.at(0, 2 * x + 1, y), expected.at(1 + x % 2, x / 2, y / 2), 1) << x << ", " << y;
        }
}

// The second picture goes through the same encoder into another stream. Its entropy-coded data has
// other lengths, so positions left over from the first would differ from the index that a reader
// builds. With 13 MCUs per row and interval 4, columns 0, 4, 8 and 12 are noted, 40 places in all.
TEST(JpegInputs, EveryPictureOfOneEncoderHasItsOwnIndex) {
    JpegFile file(kWidth, kHeight, kJpgEncPlanar420);
    ASSERT_EQ(file.set(kJpgEncIndexInterval, 4u), kJpgOk);
    for (const char* name : {"420", "noise"}) {
        const JpegPlanes planes = planesOf(name);
        const TestStream stream;
        const int32_t firstLine = 0, lines = kHeight;
        ASSERT_EQ(zjlJpgEncoderDefaultScanlines(file.encoder, planes.pointers, planes.pitches, &firstLine, &lines,
                                                stream.handle),
                  kJpgOk);
        const auto index = file.get<JpgIndexInfo>(kJpgEncIndex);
        const std::string content = stream.content();
        JpegPhoto photo({content.begin(), content.end()}, 4);
        photo.get<uint32_t>(kJpgDecBuildIndex);
        const auto built = photo.get<JpgIndexInfo>(kJpgDecIndex);
        // The sizes have to agree before the bytes are compared, or memcmp could read past the
        // shorter block.
        ASSERT_EQ(index.size, built.size);
        EXPECT_EQ(std::memcmp(index.data, built.data, index.size), 0) << name;
    }
}

TEST(JpegInputs, ReadersStartAnywhereWithTheIndexOfTheWriter) {
    const JpegPlanes planes = planesOf("420");
    JpegFile file(kWidth, kHeight, kJpgEncPlanar420);
    ASSERT_EQ(file.set(kJpgEncIndexInterval, 4u), kJpgOk);
    // Seven divides neither the 13 MCUs of a row nor the index interval, so restarts fall in the
    // middle of rows and between noted places. The index must then hold the right predictors for
    // places before and after a restart.
    ASSERT_EQ(file.set(kJpgEncRestartInterval, 7u), kJpgOk);
    JpgIndexInfo index;
    EXPECT_EQ(zjlJpgEncoderGetProp(file.encoder, kJpgEncIndex, &index, sizeof index), kJpgNotReady);
    // All lines are in after this call, so the index is complete although the file isn't finished
    // yet.
    ASSERT_EQ(file.write(planes, 0, kHeight), kJpgOk);
    index = file.get<JpgIndexInfo>(kJpgEncIndex);
    const auto* bytes = static_cast<const uint8_t*>(index.data);
    // The pointer leads into memory of the encoder. The copy stays valid whatever happens to that
    // in finish().
    File copy(bytes, bytes + index.size);
    const File content = file.finish();

    JpegPhoto forwards(content, 4), backwards(content);
    const JpegPlanes whole = decodeWhole(forwards);
    forwards.get<uint32_t>(kJpgDecBuildIndex);
    const auto built = forwards.get<JpgIndexInfo>(kJpgDecIndex);
    EXPECT_TRUE(std::equal(copy.begin(), copy.end(), static_cast<const uint8_t*>(built.data))) << "the reader's own";
    ASSERT_EQ(backwards.set(kJpgDecIndex, JpgIndexInfo{index.size, copy.data()}), kJpgOk);
    // Going upwards keeps the reader from arriving by simply decoding on. Column 9 is no noted
    // place, so it has to start at column 8 and pass over one MCU. In row 8 that start is MCU 8 *
    // 13 + 8 = 112, also the first one after a restart. Row 9 is left out because it reaches below
    // the picture.
    for (int row = 8; row >= 0; --row) {
        JpegPlanes part(16, 16);
        JpgPlaneSet set = part.set();
        JpgMcuRequest request{kJpgMcuSamples, 1, 9, row, {&set}};
        ASSERT_EQ(zjlJpgDecoderReadMCUs(backwards.decoder, &request), kJpgOk);
        for (int y = 0; y < 16; ++y) EXPECT_EQ(part.at(0, 3, y), whole.at(0, 9 * 16 + 3, row * 16 + y));
    }
}

}  // namespace
