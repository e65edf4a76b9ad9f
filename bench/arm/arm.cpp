// What the hot loops cost on 32-bit ARM, beside public libraries: instructions for each pixel, counted under the
// emulator by counter.cpp. Time there says little; this number is exact and repeats.

#include <fcntl.h>
#include <png.h>

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <string>
#include <string_view>
#include <vector>

#include "bench/arm/counters.h"
#include "bench/measure.h"
#include "bench/pages.h"
#include "document/document.h"
#include "imagelib/bitmap/bitmap.h"
#include "imagelib/bitmap/owned.h"
#include "imagelib/components/manager.h"
#include "imagelib/pixels/color_id.h"
#include "platform/text.h"
#include "testing/folder.h"
#include "testing/jpeg_oracle.h"
#include "testing/model_book.h"
#include "testing/stream.h"
#include "textengine/textengine.h"

namespace {

// Both divide by 8, so even the smallest JPEG reduction comes out whole, at 200 x 128.
constexpr int kWidth = 1600, kHeight = 1024;

// Mapped in main() from a file that the emulator writes too. Without volatile the compiler could
// keep an old value instead of reading it again.
volatile uint64_t* counters;
std::string_view wanted;
bool profiles = false;

void check(bool good, const char* what) {
    if (good) return;
    std::fprintf(stderr, "%s failed\n", what);
    std::exit(1);
}

// The first run finds the functions of shared libraries and makes code; the second one counts.
template <class Work>
double instructions(int pixels, const Work& work) {
    work();
    // Clearing the counters costs instructions itself, so the first one, which holds the total, is
    // set to 0 once more right before the work.
    std::fill_n(counters, kCounters, 0);
    *counters = 0;
    work();
    const uint64_t count = *counters;
    // For a profile the process ends here, with the counters holding this work alone. _Exit() runs
    // no destructors or exit handlers, which would add to them.
    if (profiles) std::_Exit(0);
    return static_cast<double>(count) / pixels;
}

template <class Ours, class Theirs>
void compare(std::string_view work, const char* peer, const Ours& ours, const Theirs& theirs,
             int pixels = kWidth * kHeight, double limit = 1.5) {
    // Rows whose name lacks the wanted part are passed over before any work is done.
    if (work.find(wanted) == work.npos) return;
    // Braces evaluate from left to right, so our side runs first, and a profile is of our side.
    report(work, peer, {instructions(pixels, ours), instructions(pixels, theirs), "/px"}, limit);
}

// --- JPEG

using File = std::vector<uint8_t>;

class Turbo {
public:
    explicit Turbo(const File& file, unsigned divisor = 1) {
        // The error handler must be in place before the decompressor is created, since that can
        // already report errors.
        info.err = jpeg_std_error(&m_errors);
        jpeg_create_decompress(&info);
        // The bytes are not copied, so the file must outlive this object.
        jpeg_mem_src(&info, file.data(), file.size());
        jpeg_read_header(&info, TRUE);
        // Reading the header sets the defaults, and starting fixes the choices, so changes belong
        // between the two. Without fancy upsampling, chroma samples are simply repeated.
        info.do_fancy_upsampling = FALSE;
        info.scale_denom = divisor;
        info.out_color_space = JCS_RGB;
        jpeg_start_decompress(&info);
    }
    ~Turbo() { jpeg_destroy_decompress(&info); }
    // A copy would point to the error handler of the original and destroy the same decoder twice.
    Turbo(const Turbo&) = delete;

    void read(uint8_t* row) { jpeg_read_scanlines(&info, &row, 1); }

    jpeg_decompress_struct info;

private:
    jpeg_error_mgr m_errors;
};

// The middle of a real photo, as a camera would write it.
File makePhoto(const char* path) {
    std::ifstream stream(path, std::ios::binary);
    const File file{std::istreambuf_iterator<char>(stream), {}};
    check(!file.empty(), path);
    Turbo turbo(file);
    const size_t pitch = size_t{3} * turbo.info.output_width;
    const unsigned left = (turbo.info.output_width - kWidth) / 2, top = (turbo.info.output_height - kHeight) / 2;
    std::vector<uint8_t> row(pitch), picture;
    // A JPEG decodes from the top down only, so the rows above the cut are read and dropped.
    for (unsigned y = 0; y < top + kHeight; ++y) {
        turbo.read(row.data());
        if (y >= top) picture.insert(picture.end(), &row[3 * left], &row[3 * left] + 3 * kWidth);
    }
    // The rows below the cut are never read, and finishing with rows left is an error in libjpeg.
    // Aborting is the way out.
    jpeg_abort_decompress(&turbo.info);
    OracleEncoder encoder(kWidth, kHeight, 3, JCS_RGB);
    jpeg_set_quality(&encoder.info, 90, TRUE);
    encoder.start();
    encoder.write(picture.data(), 3 * kWidth);
    return encoder.finish();
}

void compareJpeg(ZMCMHandle manager, const File& photo) {
    const TestStream stream(std::string(photo.begin(), photo.end()));
    OwnedBitmap whole;
    for (const int divisor : {1, 2, 4, 8}) {
        OwnedBitmap bitmap;
        // The size of the bitmap is all that tells our loader which reduction is wanted; the
        // divisor isn't passed to it.
        bitmap.allocate(kColorRgb24, kWidth / divisor, kHeight / divisor);
        std::vector<uint8_t> theirs(size_t{3} * kWidth * kHeight);
        // The pixel count keeps its default, so at 1/8, too, the cost is for each pixel of the
        // full picture.
        compare(
            "JPEG to 24 bits, 1/" + std::to_string(divisor), "libjpeg-turbo",
            [&] { check(MdBitmapLoad(manager, stream.handle, kFormatJpeg, &bitmap) == kOk, "loading"); },
            [&] {
                Turbo turbo(photo, unsigned(divisor));
                for (int y = 0; y < kHeight / divisor; ++y) turbo.read(&theirs[size_t{3} * kWidth * y]);
                jpeg_finish_decompress(&turbo.info);
            });
    }
    whole.allocate(kColorRgb24, kWidth, kHeight);
    check(MdBitmapLoad(manager, stream.handle, kFormatJpeg, &whole) == kOk, "loading");
    compare(
        "24 bits to JPEG, quality 85", "libjpeg-turbo",
        [&] {
            // A new stream for each run, so the second one doesn't write behind the first.
            const TestStream result;
            check(MdBitmapSaveEx(manager, result.handle, kFormatJpeg, &whole, 85, whole.colorId) == kOk, "saving");
        },
        [&] {
            OracleEncoder encoder(kWidth, kHeight, 3, JCS_RGB);
            jpeg_set_quality(&encoder.info, 85, TRUE);
            encoder.start();
            // The pitch goes along because a row of the bitmap may be longer than its pixels.
            encoder.write(whole.plane[0], size_t(whole.pitch[0]));
            encoder.finish();
        });

    const TestStream png;
    // Our own encoder writes the PNG, and both sides then decode the same bytes.
    check(MdBitmapSave(manager, png.handle, kFormatPng, &whole) == kOk, "saving");
    const std::string file = png.content();
    compare(
        "PNG to 24 bits", "libpng",
        [&] { check(MdBitmapLoad(manager, png.handle, kFormatPng, &whole) == kOk, "loading"); },
        [&] {
            png_image image = {};
            image.version = PNG_IMAGE_VERSION;
            png_image_begin_read_from_memory(&image, file.data(), file.size());
            // Beginning to read fills in the format of the file; setting it afterwards asks for
            // RGB instead.
            image.format = PNG_FORMAT_RGB;
            std::vector<uint8_t> picture(size_t{3} * kWidth * kHeight);
            check(png_image_finish_read(&image, nullptr, picture.data(), 0, nullptr), "reading");
        });
}

// --- Pages

void compareMerges() {
    MERGEENGINE* const engine = InitMergeEngine();
    // Our pages have three bytes for each pixel, pixman's have four. Both sides share the mask.
    Page from(3), to(3), mask(1), theirFrom(4), theirTo(4);
    pixman_image_t* const source = theirFrom.image(PIXMAN_a8r8g8b8);
    pixman_image_t* const destination = theirTo.image(PIXMAN_a8r8g8b8);
    pixman_image_t* const sharedMask = mask.image(PIXMAN_a8);
    compare(
        "merge under a mask that is partial everywhere", "pixman",
        [&] { MergeLayer(engine, &to.layer, nullptr, &from.layer, &mask.layer, 255, nullptr); },
        [&] { composite(PIXMAN_OP_OVER, source, sharedMask, destination); }, kPageWidth * kPageHeight, 1);
    // These references are dropped while the pages behind the images still exist.
    for (pixman_image_t* image : {source, destination, sharedMask}) pixman_image_unref(image);
    UninitMergeEngine(engine);
}

void compareTransforms(const char* name, const TRANSMERGE::TMATRIX& matrix) {
    transformByBoth(matrix, [&](const auto& ours, const auto& theirs) {
        compare(name, "pixman", ours, theirs, kPageWidth * kPageHeight);
    });
}

// A page with a background, a title and three photos, all photos of 12 megapixels: from new objects to a JPEG file. The
// peer decodes them at the same reduction and encodes a page, and draws nothing.
void compareWholePages() {
    using namespace ProjectEngine;
    // Found from the program's own place: for /a/b/arm it is /a/fixtures/photo.jpg.
    const auto photo = std::filesystem::canonical("/proc/self/exe").parent_path().parent_path() / "fixtures/photo.jpg";
    const TestFolder folder;
    std::filesystem::create_symlink(photo, folder / "bg.jpg");
    for (int i = 0; i < 3; ++i) std::filesystem::create_symlink(photo, folder / ("photo" + std::to_string(i) + ".jpg"));
    check(writeProject(folder / "book.zui", modelBookSource(4, 3)).empty(), "writing the project");
    TextEngine::TextRendererFactory texts{nullptr};
    const auto context = adopt(PE_CreateContext());
    context->SetITextRendererFactory(&texts);
    const auto project = adopt(PE_LoadProject(context, toUtf16(folder / "book.zui").c_str()));
    check(project, "loading the project");
    // Each run takes the next page, so none is saved twice and profits from objects already made.
    // Two sizes with two runs each use pages 0 to 3.
    int next = 0;
    const std::u16string path = toUtf16(folder / "page.jpg");
    std::ifstream stream(photo, std::ios::binary);
    const File file{std::istreambuf_iterator<char>(stream), {}};

    for (const int side : {1024, 2400})
        compare(
            "page of 3 photos to JPEG, " + std::to_string(side) + " a side", "libjpeg-turbo alone",
            [&] {
                const auto page = adopt(project->RetainPage(next++));
                check(page->Save(side, side, nullptr, kMediumFile, kFormatJpeg, path.c_str(), 90), "saving the page");
            },
            [&] {
                std::vector<uint8_t> pixels(size_t{3} * 4000 * 4);
                const unsigned background = side == 1024 ? 2 : 1;
                // The background and then three photos at half its size: 1/2 and 1/4 for a side of
                // 1024, 1/1 and 1/2 for 2400.
                for (const unsigned divisor : {background, 2 * background, 2 * background, 2 * background}) {
                    Turbo turbo(file, divisor);
                    while (turbo.info.output_scanline < turbo.info.output_height) turbo.read(pixels.data());
                    jpeg_finish_decompress(&turbo.info);
                }
                OracleEncoder encoder(side, side, 3, JCS_RGB);
                jpeg_set_quality(&encoder.info, 90, TRUE);
                encoder.start();
                // With a pitch of 0 the encoder gets the same row again and again, so no buffer
                // for a whole page is needed.
                encoder.write(pixels.data(), 0);
                encoder.finish();
            },
            side * side);
}

}  // namespace

// arm COUNTERS PHOTO [PART OF A ROW'S NAME [profile]]
int main(int count, char** arguments) {
    check(count >= 3, "reading the arguments");
    // Opened for writing too, since instructions() sets the counters back.
    counters = mapCounters(open(arguments[1], O_RDWR));
    check(counters, "reading the counters");
    if (count > 3) wanted = arguments[3];
    profiles = count > 4;
    // Else it looks for the vector unit where the emulator has none to show.
    setenv("JSIMD_FORCENEON", "1", 1);

    const ZMCMHandle manager = MdUtils_CreateZMCM();
    compareJpeg(manager, makePhoto(arguments[2]));
    compareMerges();
    compareTransforms("bilinear, scaled by 1.3", turned(0, 1.3));
    compareTransforms("bilinear, turned by 30 degrees", turned(30, 1));
    compareWholePages();
    MdUtils_DestroyZMCM();
}
