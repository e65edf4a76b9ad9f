/*
 * Encodes pictures and checks the files that come out. Source decodes a fixture to planes, which
 * are encoded again through JpegFile or the C calls; the result is then held against a file made
 * another way, a stored checksum, the decoded picture or an expected result code. The comparisons
 * with a public encoder are built only with ZEL_ORACLES. The other tests cover band heights, a
 * height unknown at the start, reads past the planes and streams that run full.
 */
#include "imagelib/jpeg/encoder/encoder.h"

#include <cmath>

#include "testing/fixture.h"
#include "testing/guard.h"
#include "testing/jpeg_file.h"

#ifdef ZEL_ORACLES
#include "testing/jpeg_oracle.h"
#endif

namespace {

using File = std::vector<uint8_t>;

// Indexed by JpgSampling, as is kFactors, so both must keep the order of its values.
constexpr JpgEncColourFormat kPlanar[] = {kJpgEncPlanar420, kJpgEncPlanar422, kJpgEncPlanar440, kJpgEncPlanar444,
                                          kJpgEncGrey};
// Luminance samples for one chrominance sample, across and down: {2, 1} halves only the width.
// Grey has no chrominance and takes {1, 1}.
constexpr JpgSize kFactors[] = {{2, 2}, {2, 1}, {1, 2}, {1, 1}, {1, 1}};

constexpr uint32_t kRounded = 1;

// The planes of a fixture, ready to be written again.
struct Source {
    explicit Source(const std::string& name)
        : photo(readFixture(name + ".jpg")),
          size(photo.get<JpgSize>(kJpgDecSize)),
          sampling(photo.get<JpgSampling>(kJpgDecSampling)),
          format(kPlanar[sampling]),
          planes(decodeWhole(photo)) {}

    // By default a picture of up to 65536 lines goes in as one band. With bandLines 16, 150 lines
    // make nine bands of 16 and one of 6. bandLines must be a multiple of the MCU height, since
    // only the last band may end elsewhere.
    File encode(int32_t quality, int32_t bandLines = 1 << 16, int32_t restartInterval = 0) {
        JpegFile file(size.width, size.height, format);
        file.set(kJpgEncQuality, quality);
        file.set(kJpgEncRestartInterval, restartInterval);
        for (int32_t y = 0; y < size.height; y += bandLines)
            EXPECT_EQ(file.write(planes, y, std::min(bandLines, size.height - y)), kJpgOk);
        return file.finish();
    }

    // Initialised in this order: photo comes first because the others are read from it, and
    // sampling must precede format, which it selects.
    JpegPhoto photo;
    JpgSize size;
    JpgSampling sampling;
    JpgEncColourFormat format;
    JpegPlanes planes;
};

// Peak signal-to-noise ratio in decibels, with 65025 as 255 squared: a mean squared error of 1
// gives about 48.1. Equal planes make sum 0 and the result infinite.
double psnr(const JpegPlanes& a, const JpegPlanes& b, int plane, int width, int height) {
    double sum = 0;
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x) sum += std::pow(a.at(plane, x, y) - b.at(plane, x, y), 2);
    return 10 * std::log10(65025.0 * width * height / sum);
}

#ifdef ZEL_ORACLES

File oracleFile(Source& source, int quality) {
    const JpgSize factors = kFactors[source.sampling];
    return oracleEncode({source.planes.pointers, source.sampling == kJpgGrey ? size_t{1} : size_t{3}},
                        source.planes.pitches, source.size.width, source.size.height, factors.width, factors.height,
                        quality);
}

TEST(JpegEncoder, HeadersAreThoseOfThePublicEncoder) {
    // The length covers all that precedes the entropy-coded data. A baseline scan header ends with
    // 63 and 0, which the two byte checks look for; grey is shorter, as it has no chrominance
    // tables.
    for (const auto& [name, length] : {std::pair("420", 623u), {"422", 623u}, {"440", 623u}, {"gray", 328u}}) {
        Source source(name);
        const File ours = source.encode(50), theirs = oracleFile(source, 50);
        EXPECT_TRUE(std::equal(ours.begin(), ours.begin() + length, theirs.begin())) << name;
        EXPECT_EQ(ours[length - 1], 0) << name;
        EXPECT_EQ(ours[length - 2], 63) << name;
    }
}

// Both made from the same planes, and read by the public decoder.
TEST(JpegEncoder, PicturesAreAsGoodAsThoseOfThePublicEncoder) {
    for (const std::string name : {"420", "422", "440", "444", "gray", "420_17x17", "422_17x17", "440_17x17",
                                   "444_17x17", "gray_17x17", "photo"})
        for (const int quality : {50, 85, 100}) {
            if (name == "photo" && quality != 85) continue;
            Source source(name);
            const File ours = source.encode(quality), theirs = oracleFile(source, quality);
            const OracleCoefficients read = oracleCoefficients(ours);
            EXPECT_EQ(read.width, source.size.width);
            EXPECT_EQ(read.components[0].quant, oracleCoefficients(theirs).components[0].quant) << name;
            JpegPhoto our(ours), their(theirs);
            const double ourPsnr = psnr(source.planes, decodeWhole(our), 0, source.size.width, source.size.height);
            const double theirPsnr = psnr(source.planes, decodeWhole(their), 0, source.size.width, source.size.height);
            // Small pictures get wider margins: 1 dB and 10 per cent in size, against 0.2 dB and 2
            // per cent.
            const bool small = source.size.width < 200;
            EXPECT_GT(ourPsnr, theirPsnr - (small ? 1 : 0.2)) << name << " at " << quality;
            EXPECT_LT(ours.size(), theirs.size() * (small ? 1.1 : 1.02)) << name << " at " << quality;
            if (name == "photo")
                std::printf("  photo at 85: %.2f dB and %zu bytes, the public encoder %.2f dB and %zu bytes\n", ourPsnr,
                            ours.size(), theirPsnr, theirs.size());
        }
}

#endif

TEST(JpegEncoder, BandsGiveTheSameFile) {
    for (const std::string name : {"420_640x481", "422", "440", "gray", "420_17x17"})
        for (const int restarts : {0, 5}) {
            Source source(name);
            const File whole = source.encode(85, 1 << 16, restarts);
            EXPECT_TRUE(source.encode(85, 16, restarts) == whole) << name;
            EXPECT_TRUE(source.encode(85, 48, restarts) == whole) << name;
            JpegPhoto photo(whole);
            // Equal files could all be equally wrong, so the picture itself must come back well
            // too.
            EXPECT_GT(psnr(source.planes, decodeWhole(photo), 0, source.size.width, source.size.height), 29) << name;
        }
}

// The same picture must not get another file on another processor.
TEST(JpegEncoder, FilesAreTheSameOnEveryProcessor) {
    constexpr struct {
        const char* name;
        int32_t quality;
        uint32_t sum;
    } kFiles[] = {
        {"420", 85, 1010381804},        {"422", 50, 339173977},  {"440", 90, 524952053},
        {"444_17x17", 100, 3565471006}, {"gray", 10, 580335244}, {"noise", 100, 1264864166},
    };
    for (const auto& file : kFiles) {
        // 32-bit FNV-1a over the whole file: a single changed byte gives another sum, so a
        // deliberate change to the output needs new sums in the table.
        uint32_t sum = 2166136261;
        for (const uint8_t byte : Source(file.name).encode(file.quality)) sum = (sum ^ byte) * 16777619;
        EXPECT_EQ(sum, file.sum) << file.name;
    }
}

TEST(JpegEncoder, HeightsMayComeWithTheBands) {
    Source source("420");
    const File whole = source.encode(85);
    const TestStream stream("something else");
    // The file begins after 14 bytes of other content, so the height must be mended relative to
    // that place and not to the start of the stream.
    MStreamSeek(stream.handle, kFromEnd, 0);
    // The height stays 0 and is learnt from the bands, here of 64, 64 and 22 lines. No quality is
    // set either, so the files match only if the default is 85.
    JpgEncCreateParam param = {};
    param.stream = stream.handle;
    param.width = 200;
    param.format = kJpgEncPlanar420;
    JpgEncoderHandle encoder;
    ASSERT_EQ(zjlJpgEncoderCreate(&encoder, &param), kJpgOk);
    zjlJpgEncoderSetProp(encoder, kJpgEncQualityMode, &kRounded, sizeof kRounded);
    for (int32_t y = 0; y < 150; y += 64) {
        const int32_t lines = std::min(64, 150 - y);
        ASSERT_EQ(zjlJpgEncoderScanlines(encoder, source.planes.pointers, source.planes.pitches, &y, &lines), kJpgOk);
    }
    ASSERT_EQ(zjlJpgEncoderDestroy(encoder), kJpgOk);
    EXPECT_TRUE(stream.content() == "something else" + std::string(whole.begin(), whole.end()));
}

TEST(JpegEncoder, BandsEndOnMcuBorders) {
    Source source("420");
    JpegFile file(200, 150, kJpgEncPlanar420);
    // 20 isn't a multiple of the MCU height, 16, so this band has to be the last and the next one
    // is refused.
    EXPECT_EQ(file.write(source.planes, 0, 20), kJpgOk);
    EXPECT_EQ(file.write(source.planes, 20, 16), kJpgBadData);
    JpegFile complete(200, 150, kJpgEncPlanar420);
    EXPECT_EQ(complete.write(source.planes, 0, 200), kJpgOk) << "lines that the picture doesn't have";
    EXPECT_EQ(complete.write(source.planes, 0, 16), kJpgOk) << "are left out";
    EXPECT_TRUE(complete.finish() == source.encode(85));
}

// The guard pages are the test.
TEST(JpegEncoder, ReadsNothingBeyondThePicture) {
    for (const JpgSampling sampling : {kJpg420, kJpg422, kJpg440, kJpg444, kJpgGrey})
        for (const int32_t side : {1, 7, 8, 17, 31}) {
            const auto [h, v] = kFactors[sampling];
            // Rounded up, as an odd last column or row still needs its chrominance: side 17 at
            // 4:2:0 gives 9 by 9. The blocks are exactly that large, so filling up the last MCU
            // must not read on.
            const int32_t chromaWidth = (side + h - 1) / h, chromaHeight = (side + v - 1) / v;
            GuardedBlock y(size_t(side * side)), cb(size_t(chromaWidth * chromaHeight)),
                cr(size_t(chromaWidth * chromaHeight));
            uint8_t* const planes[] = {y.data(), cb.data(), cr.data()};
            const int32_t pitches[] = {side, chromaWidth, chromaWidth};
            JpegFile file(side, side, kPlanar[sampling]);
            for (int32_t top = 0; top < side; top += 16) {
                const int32_t lines = std::min(16, side - top);
                // The pointers stay at the top of the planes for each band; firstLine says where
                // to read.
                EXPECT_EQ(zjlJpgEncoderScanlines(file.encoder, planes, pitches, &top, &lines), kJpgOk);
            }
            JpegPhoto photo(file.finish());
            EXPECT_LE(decodeWhole(photo).at(0, side - 1, side - 1), 1);
        }
}

TEST(JpegEncoder, SaysThatTheStreamIsFull) {
    Source source("420");
    const File whole = source.encode(85);
    for (const size_t room : {size_t{100}, whole.size() / 2, whole.size() - 1, whole.size()}) {
        File block(room);
        const MStreamHandle stream = MStreamOpenFromMemoryBlock(block.data(), static_cast<uint32_t>(room));
        JpgEncCreateParam param = {};
        param.stream = stream;
        param.width = 200;
        param.height = 150;
        param.format = kJpgEncPlanar420;
        JpgEncoderHandle encoder;
        ASSERT_EQ(zjlJpgEncoderCreate(&encoder, &param), kJpgOk);
        zjlJpgEncoderSetProp(encoder, kJpgEncQualityMode, &kRounded, sizeof kRounded);
        const int32_t first = 0, lines = 150;
        const JpgResult encoded =
            zjlJpgEncoderScanlines(encoder, source.planes.pointers, source.planes.pitches, &first, &lines);
        const JpgResult finished = zjlJpgEncoderDestroy(encoder);
        // Either call may report the shortage, since buffered bytes can reach the stream as late
        // as Destroy. For the same reason the stream is closed only afterwards.
        EXPECT_EQ(encoded | finished, room == whole.size() ? kJpgOk : kJpgShortWrite) << room << " bytes";
        MStreamClose(stream);
    }
}

}  // namespace
