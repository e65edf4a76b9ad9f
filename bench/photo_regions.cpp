// A 12-megapixel photo into RGB, as pages get it: beside libjpeg-turbo, which also reduces while it decodes, and beside
// the JPEG decoder alone.

#include <cstdio>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <string>
#include <vector>

#include <jpeglib.h>

#include "bench/measure.h"
#include "imagelib/codec/reader.h"
#include "imagelib/components/manager.h"
#include "imagelib/components/properties.h"
#include "imagelib/pixels/color_id.h"
#include "platform/platform.h"

namespace {

// Times the reduction of a 4000 x 3000 JPEG to 1000 x 750 by three routes: a reader with our
// decoder attached, libjpeg-turbo, and our decoder component without the reader. The photos are
// loaded into memory first, so no timed run reads the disk. All runs write into one pixel buffer,
// each over the last, and only times are compared. The manager is made before the first component
// and destroyed after the last run.
std::vector<uint8_t> readFile(const std::string& path) {
    std::ifstream file(path, std::ios::binary);
    return std::vector<uint8_t>(std::istreambuf_iterator<char>(file), {});
}

void readWithPublicDecoder(const std::vector<uint8_t>& file, std::vector<uint8_t>& pixels) {
    jpeg_decompress_struct info;
    jpeg_error_mgr errors;
    info.err = jpeg_std_error(&errors);
    jpeg_create_decompress(&info);
    jpeg_mem_src(&info, file.data(), file.size());
    jpeg_read_header(&info, TRUE);
    // The scale has to be set after the header is read, which fills in the defaults, and before
    // decompression starts, which fixes the output size. One quarter of 4000 x 3000 gives the same
    // 1000 x 750 as the other routes.
    info.scale_num = 1, info.scale_denom = 4;
    info.out_color_space = JCS_RGB;
    jpeg_start_decompress(&info);
    while (info.output_scanline < info.output_height) {
        JSAMPROW row = pixels.data() + size_t{info.output_scanline} * info.output_width * 3;
        jpeg_read_scanlines(&info, &row, 1);
    }
    jpeg_finish_decompress(&info);
    jpeg_destroy_decompress(&info);
}

// Holds a decoder and the stream it reads from. The stream refers to the caller's bytes, so the
// file has to outlive this object. The decoder goes first on destruction because it was
// initialised with the stream. Copying is ruled out, as two destructors would release the same
// handles.
class OpenPhoto {
public:
    OpenPhoto(ZMCMHandle manager, std::vector<uint8_t>& file) {
        m_stream = MStreamOpenFromMemoryBlock(file.data(), static_cast<uint32_t>(file.size()));
        MDecoder_ZJL2Create(manager, &component);
        decoderTable(component).Init(component, m_stream);
    }
    ~OpenPhoto() {
        decoderTable(component).Destroy(component);
        MStreamClose(m_stream);
    }
    OpenPhoto(const OpenPhoto&) = delete;

    MComponentHandle component = nullptr;

private:
    MStreamHandle m_stream;
};

void readWithReader(ZMCMHandle manager, std::vector<uint8_t>& file, int32_t rotation, std::vector<uint8_t>& pixels) {
    OpenPhoto photo(manager, file);
    MIDRHandle reader = nullptr;
    MIDR_Create(nullptr, manager, 0, &reader);
    MIDR_AttachDecoder(reader, photo.component);
    MIDR_BeginGetData(reader, nullptr, rotation, kFlipNone, kResampleBilinear, 1000, 750);
    const MBITMAP bitmap = {kColorRgb24, 1000, 750, {3000, 0, 0}, {pixels.data(), nullptr, nullptr}};
    if (MIDR_GetData(reader, nullptr, &bitmap) != kOk) std::puts("failed");
    // The reader is destroyed here, while the component attached to it still exists; the component
    // goes when the photo leaves scope.
    MIDR_Destroy(reader);
}

void readWithComponent(ZMCMHandle manager, std::vector<uint8_t>& file, std::vector<uint8_t>& pixels) {
    OpenPhoto photo(manager, file);
    const MDecoderTable& table = decoderTable(photo.component);
    __tag_rect region = {0, 0, 4000, 3000};
    __tag_size size = {1000, 750};
    table.SetProp(photo.component, kPropRegion, &region, sizeof region);
    table.SetProp(photo.component, kPropOutputSize, &size, sizeof size);
    // Three planes share the one buffer. The first takes 750 lines of 1024 bytes, 768,000 in all,
    // and so ends before the second begins at 819,200. Between the second and the third there is
    // room for 400 lines of 512 bytes.
    uint8_t* const planes[] = {pixels.data(), pixels.data() + 1024 * 800, pixels.data() + 1024 * 1000};
    const int32_t pitches[] = {1024, 512, 512};
    table.DecScanlines(photo.component, planes, pitches, nullptr, nullptr);
}

}  // namespace

int main(int argc, char** argv) {
    // The tests' photos lie beside the folder of the benchmarks.
    const std::string folder =
        argc > 1 ? argv[1] : std::filesystem::canonical("/proc/self/exe").parent_path().parent_path() / "fixtures";
    std::vector<uint8_t> photo = readFile(folder + "/photo.jpg"),
                         progressive = readFile(folder + "/photo_progressive.jpg");
    std::vector<uint8_t> pixels(1024 * 1024 * 3);
    ZMCMHandle manager = nullptr;
    ZMCM_Create(nullptr, &manager);

    constexpr int kRuns = 9;
    const auto read = [&](std::vector<uint8_t>& file, int32_t rotation) {
        return bestOf(kRuns, [&] { readWithReader(manager, file, rotation, pixels); });
    };
    const double turbo = bestOf(kRuns, [&] { readWithPublicDecoder(photo, pixels); });
    const double component = bestOf(kRuns, [&] { readWithComponent(manager, photo, pixels); });
    const double upright = read(photo, 0);
    const std::string work = "4000 x 3000 to 1000 x 750 RGB";
    report(work, "libjpeg-turbo", {upright, turbo}, 1.5);
    report(work, "our decoder alone", {upright, component}, 1.15);
    for (const int32_t rotation : {90, 180, 270})
        report(work + ", turned by " + std::to_string(rotation), "ours upright", {read(photo, rotation), upright},
               kNoLimit);
    // The progressive photo is measured against its own upright time, since the time of the other
    // file would mix in the cost of a different encoding.
    report(work + ", progressive, turned by 180", "ours upright", {read(progressive, 180), read(progressive, 0)}, 1.5);
    ZMCM_Destroy(manager);
}
