// Our JPEG codec beside libjpeg-turbo, on one photo of 12 megapixels in memory. One thread.

#include <cstdio>
#include <cstdlib>
#include <vector>

#include <jpeglib.h>

#include "bench/measure.h"
#include "imagelib/jpeg/decoder/decoder.h"
#include "imagelib/jpeg/encoder/encoder.h"
#include "platform/platform.h"
#include "testing/jpeg_oracle.h"
#include "testing/picture.h"

namespace {

// Compares decoding, region reads and encoding with libjpeg-turbo. The test photo is generated and
// encoded once as baseline and once as progressive, and both codecs then read the same bytes.
// Samples go into one shared Planes object that each run overwrites, so it must hold the whole
// photo again before the encoders use it. Failures of our codec end the program through check.
constexpr int kWidth = 4000, kHeight = 3000;

struct Region {
    int left, top, right, bottom;
};
// The edges are multiples of 16, the side of an MCU with halved chroma. The region covers columns
// 94 to 156 and rows 70 to 116, which is 63 x 47 MCUs.
constexpr Region kRegion = {1504, 1120, 2512, 1872};

using File = std::vector<uint8_t>;

struct Planes {
    Planes() {
        for (int i = 0; i < 3; ++i) {
            // The margin takes in whole MCU rows: 3000 lines need 188 rows of 16, which is 3008
            // lines. The chroma planes get the full size as well, although halved chroma fills a
            // quarter of it.
            pitches[i] = kWidth + 32;
            samples[i].assign(static_cast<size_t>(pitches[i]) * (kHeight + 32), 0);
            // Points into this object's own vector. Planes is passed by reference, since the
            // pointers of a copy would still lead to the first object.
            pointers[i] = samples[i].data();
        }
    }
    std::vector<uint8_t> samples[3];
    uint8_t* pointers[3];
    int32_t pitches[3];
};

void check(bool good, const char* what) {
    if (good) return;
    std::fprintf(stderr, "%s failed\n", what);
    std::exit(1);
}

// --- libjpeg-turbo

File makePhoto(bool progressive) {
    const Picture picture = photoPicture(kWidth, kHeight);
    OracleEncoder encoder(kWidth, kHeight, 3, JCS_RGB);
    jpeg_set_quality(&encoder.info, 90, TRUE);
    // The scan script must be set before the start. The quality is the same for both files, so
    // they differ in how the coefficients are spread over scans.
    if (progressive) jpeg_simple_progression(&encoder.info);
    encoder.start();
    encoder.write(picture.row(0), picture.pitch());
    return encoder.finish();
}

// Opens a file up to the point where decoding can start, so that callers can still change settings
// such as the scale. The object must not be copied or moved, since info points to its own errors
// member.
struct Turbo {
    explicit Turbo(const File& file) {
        info.err = jpeg_std_error(&errors);
        jpeg_create_decompress(&info);
        jpeg_mem_src(&info, file.data(), file.size());
        jpeg_read_header(&info, TRUE);
        // Plain repetition of chroma samples instead of smoothing. This matters for the region, as
        // raw output of the whole photo skips upsampling.
        info.do_fancy_upsampling = FALSE;
        info.out_color_space = JCS_YCbCr;
    }
    ~Turbo() { jpeg_destroy_decompress(&info); }

    jpeg_decompress_struct info;
    jpeg_error_mgr errors;
};

void turboWhole(const File& file, Planes& to, int divisor) {
    Turbo turbo(file);
    jpeg_decompress_struct& info = turbo.info;
    // Hands out the planes as they are stored, without upsampling or colour conversion, as our
    // decoder does.
    info.raw_data_out = TRUE;
    info.scale_num = 1;
    info.scale_denom = static_cast<unsigned>(divisor);
    jpeg_start_decompress(&info);
    // Enough for the largest case: a sampling factor of 4 times blocks of 16 lines.
    JSAMPROW rows[3][64];
    JSAMPARRAY planes[3] = {rows[0], rows[1], rows[2]};
    for (int mcuRow = 0; info.output_scanline < info.output_height; ++mcuRow) {
        for (int i = 0; i < 3; ++i) {
            const int count = info.comp_info[i].v_samp_factor * info.comp_info[i].DCT_scaled_size;
            for (int k = 0; k < count; ++k) rows[i][k] = to.pointers[i] + (mcuRow * count + k) * to.pitches[i];
        }
        // A raw read has to offer room for a whole MCU row. At full size that is 16 lines, so the
        // last of 188 calls goes 8 lines past the picture, into the margin of Planes.
        const int lines = info.max_v_samp_factor * info.min_DCT_scaled_size;
        jpeg_read_raw_data(&info, planes, static_cast<JDIMENSION>(lines));
    }
    jpeg_finish_decompress(&info);
}

void turboRegion(const File& file, Planes& to, const Region& region) {
    Turbo turbo(file);
    jpeg_start_decompress(&turbo.info);
    JDIMENSION left = static_cast<JDIMENSION>(region.left), width = static_cast<JDIMENSION>(region.right - region.left);
    // May move left down to an MCU boundary and widen the width to match. 1504 is already on one,
    // so the region stays as asked.
    jpeg_crop_scanline(&turbo.info, &left, &width);
    jpeg_skip_scanlines(&turbo.info, static_cast<JDIMENSION>(region.top));
    for (int y = region.top; y < region.bottom; ++y) {
        // The three channels are interleaved in the first plane: 1008 pixels take 3024 of its 4032
        // bytes per row.
        JSAMPROW row = to.pointers[0] + (y - region.top) * to.pitches[0];
        jpeg_read_scanlines(&turbo.info, &row, 1);
    }
    // Finishing would be an error, since the lines below the region were never read.
    jpeg_abort_decompress(&turbo.info);
}

// --- ours

class Ours {
public:
    explicit Ours(const File& file, uint32_t indexInterval = 0) {
        // The stream reads from the caller's bytes, so file has to outlive this object.
        m_stream = MStreamOpenFromMemoryBlock(const_cast<uint8_t*>(file.data()), static_cast<uint32_t>(file.size()));
        JpgDecParam param = {};
        param.stream = m_stream;
        param.bufferSize = 131072;
        param.indexInterval = indexInterval;
        check(zjlJpgDecoderCreate(&decoder, &param) == kJpgOk, "opening");
    }
    ~Ours() {
        zjlJpgDecoderDestroy(decoder);
        MStreamClose(m_stream);
    }
    JpgDecoderHandle decoder = nullptr;

private:
    MStreamHandle m_stream;
};

void ourWhole(const File& file, Planes& to, uint32_t divisor) {
    Ours ours(file, 8);
    zjlJpgDecoderSetProp(ours.decoder, kJpgDecScale, &divisor, sizeof divisor);
    int32_t firstLine = 0, lines = kHeight;
    check(zjlJpgDecoderScanlines(ours.decoder, to.pointers, to.pitches, &firstLine, &lines) == kJpgOk, "decoding");
}

void ourRegion(const File& file, Planes& to, const Region& region, const JpgIndexInfo* index) {
    // With a ready index the decoder is created with an interval of 0 and loads that index
    // instead. Without one it uses an interval of 8.
    Ours ours(file, index ? 0 : 8);
    if (index) check(zjlJpgDecoderSetProp(ours.decoder, kJpgDecIndex, index, sizeof *index) == kJpgOk, "loading");
    for (int row = region.top / 16; row < region.bottom / 16; ++row) {
        uint8_t* planes[3];
        // Offsets count from the top of the region, so it lands at the start of the planes. MCU
        // row 72 is two rows down: 32 lines of luma, 16 of chroma.
        for (int i = 0; i < 3; ++i) planes[i] = to.pointers[i] + (row - region.top / 16) * (i ? 8 : 16) * to.pitches[i];
        JpgPlaneSet set{planes, to.pitches};
        JpgMcuRequest request{kJpgMcuSamples, (region.right - region.left) / 16, region.left / 16, row, {&set}};
        check(zjlJpgDecoderReadMCUs(ours.decoder, &request) == kJpgOk, "reading a region");
    }
}

constexpr int kQuality = 85;

size_t turboEncode(Planes& from) {
    return oracleEncode(from.pointers, from.pitches, kWidth, kHeight, 2, 2, kQuality).size();
}

size_t ourEncode(const Planes& from) {
    const MStreamHandle stream = MStreamOpenFromMemoryBlock(nullptr, 0);
    JpgEncCreateParam param = {};
    param.stream = stream;
    param.width = kWidth;
    param.height = kHeight;
    param.bufferSize = 65536;
    param.format = kJpgEncPlanar420;
    JpgEncoderHandle encoder;
    check(zjlJpgEncoderCreate(&encoder, &param) == kJpgOk, "creating an encoder");
    constexpr uint32_t kRounded = 1;
    zjlJpgEncoderSetProp(encoder, kJpgEncQuality, &kQuality, sizeof kQuality);
    zjlJpgEncoderSetProp(encoder, kJpgEncQualityMode, &kRounded, sizeof kRounded);
    const int32_t firstLine = 0, lines = kHeight;
    check(zjlJpgEncoderScanlines(encoder, from.pointers, from.pitches, &firstLine, &lines) == kJpgOk, "encoding");
    // The encoder is destroyed, and the result checked, before the size is taken, so bytes written
    // up to then are counted.
    check(zjlJpgEncoderDestroy(encoder) == kJpgOk, "encoding");
    const size_t size = MStreamGetSize(stream);
    MStreamClose(stream);
    return size;
}

// --- both

template <class Own, class Peer>
void compare(const char* work, double limit, const Own& ours, const Peer& turbo) {
    report(work, "libjpeg-turbo", bestOf(15, ours, turbo), limit);
}

}  // namespace

int main() {
    const File photo = makePhoto(false), progressive = makePhoto(true);
    Planes planes;

    const struct {
        const char* name;
        const File& file;
        int divisor;
        double limit;
    } wholes[] = {
        {"baseline, 1/1", photo, 1, 1},          {"baseline, 1/2", photo, 2, 1},
        {"baseline, 1/4", photo, 4, 1},          {"baseline, 1/8", photo, 8, 1},
        {"progressive, 1/1", progressive, 1, 1}, {"progressive, 1/8", progressive, 8, 0.1},
    };
    for (const auto& whole : wholes)
        compare(
            whole.name, whole.limit, [&] { ourWhole(whole.file, planes, static_cast<uint32_t>(whole.divisor)); },
            [&] { turboWhole(whole.file, planes, whole.divisor); });

    const auto turbo = [&] { turboRegion(photo, planes, kRegion); };
    compare(
        "region, first read", 1, [&] { ourRegion(photo, planes, kRegion, nullptr); }, turbo);
    // Stays alive while the index taken from it is in use. Building the index isn't part of the
    // timed reads.
    Ours indexed(photo, 8);
    uint32_t done;
    check(zjlJpgDecoderGetProp(indexed.decoder, kJpgDecBuildIndex, &done, sizeof done) == kJpgOk, "indexing");
    JpgIndexInfo index;
    check(zjlJpgDecoderGetProp(indexed.decoder, kJpgDecIndex, &index, sizeof index) == kJpgOk, "indexing");
    compare(
        "region with a complete index", 0.2, [&] { ourRegion(photo, planes, kRegion, &index); }, turbo);

    // The region reads have left other samples in the planes, so the whole photo is decoded again
    // as input for both encoders.
    ourWhole(photo, planes, 1);
    compare(
        "encoding at 85", 1, [&] { ourEncode(planes); }, [&] { turboEncode(planes); });
    // Sizes, not times: each encoder runs once more and its bytes are divided by 1000.
    report("size of the file at 85", "libjpeg-turbo", {ourEncode(planes) / 1e3, turboEncode(planes) / 1e3, "kB"},
           kNoLimit);
}
