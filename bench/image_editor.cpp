// What pages ask of the image editor: bitmaps in other colours, beside pixman, and a 12-megapixel photo, beside one
// read of the decoder through the region reader and beside libjpeg-turbo.

#include <algorithm>
#include <cstdio>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <string>
#include <vector>

#include <jpeglib.h>
#include <pixman.h>

#include "bench/measure.h"
#include "imagelib/bitmap/owned.h"
#include "imagelib/codec/reader.h"
#include "imagelib/components/manager.h"
#include "imagelib/pixels/color_id.h"
#include "imaging/editor/mimg.h"
#include "platform/platform.h"

namespace {

// Measures the bitmap conversions and photo reads behind a page. Four conversions run beside
// pixman on the same pixel memory. The photo is then read through the region reader and through an
// MIMG handle, which first prepares a small copy and then delivers a larger size, either in one
// fast read or in steps. libjpeg-turbo at a fitting scale is the peer, and our own single read
// helps to show what the preparation and the steps add.
void compareConversions(ZMCMHandle manager) {
    const struct {
        const char* name;
        uint32_t from, to;
        // pixman names channels from the highest bit down. On a little-endian machine b8g8r8
        // therefore lies in memory as red, green, blue, which is why it is paired with
        // kColorRgb24.
        pixman_format_code_t pixmanFrom, pixmanTo;
        double limit;
    } pairs[] = {
        {"24 to 32 bit", kColorRgb24, kColorRgba32, PIXMAN_b8g8r8, PIXMAN_a8b8g8r8, 1.11},
        {"32 to 24 bit", kColorRgba32, kColorRgb24, PIXMAN_a8b8g8r8, PIXMAN_b8g8r8, 1.11},
        {"24 bit, red and blue exchanged", kColorRgb24, kColorBgr24, PIXMAN_b8g8r8, PIXMAN_r8g8b8, 1.11},
        {"equal ids, 24 bit", kColorRgb24, kColorRgb24, PIXMAN_b8g8r8, PIXMAN_b8g8r8, 1.25},
    };
    constexpr int kWidth = 1500, kHeight = 1000;
    constexpr __tag_rect kAll = {0, 0, kWidth, kHeight};
    for (const auto& pair : pairs) {
        OwnedBitmap from, to;
        from.allocate(pair.from, kWidth, kHeight);
        to.allocate(pair.to, kWidth, kHeight);
        // A pattern that takes all 256 values before it repeats, since 7 is odd: byte 37 gets 259,
        // stored as 3.
        for (int i = 0; i < from.pitch[0] * kHeight; ++i) from.plane[0][i] = uint8_t(i * 7);
        const auto image = [](const MBITMAP& bitmap, pixman_format_code_t format) {
            // pixman uses the given memory in place and doesn't own it, so the bitmaps must
            // outlive the images. The pitch is in bytes and has to be a multiple of 4.
            return pixman_image_create_bits(format, kWidth, kHeight, reinterpret_cast<uint32_t*>(bitmap.plane[0]),
                                            bitmap.pitch[0]);
        };
        pixman_image_t *const source = image(from, pair.pixmanFrom), *const target = image(to, pair.pixmanTo);
        const auto ours = [&] { MUtilsBitmap2Bitmap(manager, &from, &to, &kAll, &kAll); };
        const auto pixman = [&] {
            // PIXMAN_OP_SRC without a mask replaces the target and doesn't blend, so it does the
            // same work as a conversion.
            pixman_image_composite32(PIXMAN_OP_SRC, source, nullptr, target, 0, 0, 0, 0, 0, 0, kWidth, kHeight);
        };
        report(std::string("1500 x 1000, ") + pair.name, "pixman", bestOf(25, ours, pixman), pair.limit);
        pixman_image_unref(source);
        pixman_image_unref(target);
    }
}

// --- The photo

std::vector<uint8_t> readFile(const std::string& path) {
    std::ifstream file(path, std::ios::binary);
    return std::vector<uint8_t>(std::istreambuf_iterator<char>(file), {});
}

void readWithPublicDecoder(const std::vector<uint8_t>& file, unsigned divisor, std::vector<uint8_t>& pixels) {
    jpeg_decompress_struct info;
    jpeg_error_mgr errors;
    info.err = jpeg_std_error(&errors);
    jpeg_create_decompress(&info);
    jpeg_mem_src(&info, file.data(), file.size());
    jpeg_read_header(&info, TRUE);
    // The scale and the colour space must be set between reading the header and starting.
    info.scale_num = 1, info.scale_denom = divisor;
    info.out_color_space = JCS_RGB;
    jpeg_start_decompress(&info);
    // The output size is known only after the start: 4000 x 3000 with divisor 8 gives 500 x 375.
    // The vector is the caller's, so later runs of the same size need no new memory.
    pixels.resize(size_t{info.output_width} * info.output_height * 3);
    while (info.output_scanline < info.output_height) {
        JSAMPROW row = pixels.data() + size_t{info.output_scanline} * info.output_width * 3;
        jpeg_read_scanlines(&info, &row, 1);
    }
    jpeg_finish_decompress(&info);
    jpeg_destroy_decompress(&info);
}

// One read of the whole photo through the region reader, with a decoder of its own.
void readWithReader(ZMCMHandle manager, std::vector<uint8_t>& file, OwnedBitmap& output) {
    const MStreamHandle stream = MStreamOpenFromMemoryBlock(file.data(), static_cast<uint32_t>(file.size()));
    MComponentHandle decoder = nullptr;
    MIDRHandle reader = nullptr;
    MDecoder_ZJL2Create(manager, &decoder);
    decoderTable(decoder).Init(decoder, stream);
    MIDR_Create(nullptr, manager, 0, &reader);
    MIDR_AttachDecoder(reader, decoder);
    // The size of the output bitmap sets the scale of the read.
    MIDR_BeginGetData(reader, nullptr, 0, kFlipNone, kResampleBilinear, output.width, output.height);
    MIDR_GetData(reader, nullptr, &output);
    // Taken down in reverse order: the reader uses the decoder, and the decoder uses the stream.
    MIDR_Destroy(reader);
    decoderTable(decoder).Destroy(decoder);
    MStreamClose(stream);
}

// Holds a photo as a page would, with a screen of 320 x 320 and a backup of 340 x 340. The stream
// reads from the caller's bytes, so file must outlive the object.
class PagePhoto {
public:
    PagePhoto(ZMCMHandle manager, std::vector<uint8_t>& file)
        : m_stream(MStreamOpenFromMemoryBlock(file.data(), static_cast<uint32_t>(file.size()))) {
        MIMG_CreateEx(nullptr, nullptr, manager, 0, &handle);
        MIMG_Init(handle, kImageStream, kFormatJpeg, m_stream);
        MIMG_EnableCacheFile(handle, 1);
        MIMG_SetScreenPixFormat(handle, kColorRgba32);
        MIMG_SetScreenSize(handle, 320, 320);
        MIMG_EnableDataBackup(handle, 1);
        MIMG_SetDataBackupSize(handle, 340, 340);
    }
    ~PagePhoto() {
        // The handle was given the stream and goes first.
        MIMG_Destroy(handle);
        MStreamClose(m_stream);
    }
    // A copy would destroy the same handle and close the same stream a second time.
    PagePhoto(const PagePhoto&) = delete;

    void prepareFastReads() {
        int32_t makesLevels = 0;
        MIMG_SetUserData(handle, kUserMakesLevels, &makesLevels, 4);
        // The flag is 0 just while this runs and is set to 1 afterwards, so the zoom reads that
        // follow in comparePhoto find it set.
        MIMG_FitInDataBackupPrepare(handle, 320, 240, kColorRgba32);
        makesLevels = 1;
        MIMG_SetUserData(handle, kUserMakesLevels, &makesLevels, 4);
    }

    MIMG_HANDLE handle = nullptr;

private:
    MStreamHandle m_stream;
};

void comparePhoto(ZMCMHandle manager, std::vector<uint8_t>& file) {
    constexpr int kRuns = 9;
    std::vector<uint8_t> pixels;
    OwnedBitmap small, level;
    // Both sizes keep the 4:3 shape of the photo: 1300 * 3000 / 4000 is 975.
    small.allocate(kColorRgba32, 320, 240);
    level.allocate(kColorRgba32, 1300, 975);

    const auto turbo = [&](unsigned divisor) {
        return bestOf(kRuns, [&] { readWithPublicDecoder(file, divisor, pixels); });
    };

    const double smallRead = bestOf(kRuns, [&] { readWithReader(manager, file, small); });
    // The object is a temporary inside the timed run, so opening and closing the photo count too.
    const double preparing = bestOf(kRuns, [&] { PagePhoto(manager, file).prepareFastReads(); });
    report("photo at 320 x 240, one read", "libjpeg-turbo at 1/8", {smallRead, turbo(8)}, kNoLimit);
    report("photo at 320 x 240, preparing fast reads", "our one read", {preparing, smallRead}, 1.5);

    constexpr __tag_rect kAll = {0, 0, 1300, 975};
    double first = 1e9, rest = 1e9, fast = 1e9;
    int32_t steps = 0;
    for (int i = 0; i < kRuns; ++i) {
        // A new handle for each run, so that none takes over what an earlier run left in its
        // handle. The fast read comes directly after the preparation.
        PagePhoto photo(manager, file);
        photo.prepareFastReads();
        fast = std::min(fast, milliseconds([&] { MIMG_GetZoomDataFast(photo.handle, 1300, 975, &kAll, &level); }));
        // The start isn't timed. It also fills steps, which the label of the report shows.
        MIMG_GetZoomDataStart(photo.handle, 1300, 975, &kAll, &level, 1, 1, &steps);
        first = std::min(first, milliseconds([&] { MIMG_GetZoomDataDoStep(photo.handle); }));
        rest = std::min(rest, milliseconds([&] {
                            // The step does its work in the condition; the loop ends at the first
                            // answer other than kOk.
                            while (MIMG_GetZoomDataDoStep(photo.handle) == kOk) {
                            }
                        }));
    }
    // The level that these steps read: the photo at half its size, as JPEG.
    OwnedBitmap half;
    half.allocate(kColorYuvPlanar22 | kYuvBt601Full, 2000, 1500);
    readWithReader(manager, file, half);
    const MStreamHandle encoded = MStreamOpenFromMemoryBlock(nullptr, 0);
    MdBitmapSave(manager, encoded, kFormatJpeg, &half);
    std::vector<uint8_t> levelFile(MStreamGetSize(encoded));
    // Saving has moved the position to the end of the data, so the stream goes back to the start
    // before it is read.
    MStreamSeek(encoded, kFromStart, 0);
    MStreamRead(encoded, levelFile.data(), static_cast<uint32_t>(levelFile.size()));
    MStreamClose(encoded);
    const double levelRead = bestOf(kRuns, [&] { readWithReader(manager, levelFile, level); });
    const double turboHalf = turbo(2);
    report("photo at 1300 x 975, fast read", "libjpeg-turbo at 1/2", {fast, turboHalf}, kNoLimit);
    report("photo at 1300 x 975, step 1", "libjpeg-turbo at 1/2", {first, turboHalf}, kNoLimit);
    report("photo at 1300 x 975, steps 2 to " + std::to_string(steps), "our read of the level", {rest, levelRead}, 2);
    // first and rest are the best of their own measurements, so their sum may join two different
    // runs.
    report("photo at 1300 x 975, all steps", "libjpeg-turbo in full", {first + rest, turbo(1)}, kNoLimit);
}

}  // namespace

// The argument is a JPEG photo of 4000 x 3000 pixels, in place of the one that the tests use.
int main(int count, char** arguments) {
    // Two folders up from the program: from /build/bench/image_editor this is /build, where the
    // fixtures lie.
    const auto build = std::filesystem::canonical("/proc/self/exe").parent_path().parent_path();
    std::vector<uint8_t> file = readFile(count > 1 ? arguments[1] : build / "fixtures/photo.jpg");
    const ZMCMHandle manager = MdUtils_CreateZMCM();
    compareConversions(manager);
    comparePhoto(manager, file);
    MdUtils_DestroyZMCM();
}
