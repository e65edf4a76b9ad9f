// A 12-megapixel PNG with transparency, line by line as pages read it, beside libpng.

#include <algorithm>
#include <cstdio>
#include <vector>

#include <png.h>

#include "bench/measure.h"
#include "imagelib/codec/decode.h"
#include "imagelib/components/manager.h"
#include "imagelib/pixels/color_id.h"
#include "platform/platform.h"
#include "testing/picture.h"

namespace {

// Builds an RGBA PNG in memory and times reading it one line per call, through our decode handle
// and through libpng. Both write packed RGBA rows into buffers of their own, which are compared
// once the timing is over. The PNG decoder is registered with the manager before the first handle
// is made from it.
constexpr int kWidth = 4000, kHeight = 3000;

// Ramps under a little grain, as cut-out photos have them.
std::vector<uint8_t> makePng() {
    Picture picture = smoothPicture(kWidth, kHeight, 4);
    for (int y = 0; y < kHeight; ++y)
        for (int x = 0; x < kWidth; ++x)
            for (int c = 0; c < 3; ++c) picture.at(x, y)[c] ^= hashAt(x, y, 3) >> 8 * c & 1;
    png_image image = {};
    image.version = PNG_IMAGE_VERSION;
    image.width = kWidth;
    image.height = kHeight;
    image.format = PNG_FORMAT_RGBA;
    png_alloc_size_t size = 0;
    // The first call has no memory to write to and only finds the size; the second writes the
    // file. A row stride of 0 means that the rows are packed.
    png_image_write_to_memory(&image, nullptr, &size, 0, picture.samples.data(), 0, nullptr);
    std::vector<uint8_t> file(size);
    png_image_write_to_memory(&image, file.data(), &size, 0, picture.samples.data(), 0, nullptr);
    return file;
}

void readWithPublicDecoder(const std::vector<uint8_t>& file, std::vector<uint8_t>& pixels) {
    png_structp png = png_create_read_struct(PNG_LIBPNG_VER_STRING, nullptr, nullptr, nullptr);
    png_infop info = png_create_info_struct(png);
    const uint8_t* next = file.data();
    png_set_read_fn(png, &next, [](png_structp png, png_bytep to, size_t bytes) {
        auto& next = *static_cast<const uint8_t**>(png_get_io_ptr(png));
        std::copy_n(next, bytes, to);
        next += bytes;
    });
    // No transformations are set: the file is already 8-bit RGBA, so rows arrive as 16,000 bytes
    // in the layout asked of our handle.
    png_read_info(png, info);
    for (int y = 0; y < kHeight; ++y) png_read_row(png, pixels.data() + size_t{4} * kWidth * y, nullptr);
    png_destroy_read_struct(&png, &info, nullptr);
}

void readWithDecodeHandle(ZMCMHandle manager, std::vector<uint8_t>& file, std::vector<uint8_t>& pixels) {
    const MStreamHandle stream = MStreamOpenFromMemoryBlock(file.data(), static_cast<uint32_t>(file.size()));
    MIDecHandle handle = nullptr;
    // The colour is set before the first line is read, so that the lines match libpng's output.
    // The property is only set if the handle could be made.
    uint32_t color = kColorRgba32;
    if (MIDec_Create(manager, stream, kFormatUnknown, &handle) != kOk ||
        MIDec_SetProp(handle, kPropColor, &color, sizeof color) != kOk)
        std::puts("failed");
    for (int32_t y = 0; y < kHeight; ++y) {
        uint8_t* const planes[3] = {pixels.data() + size_t{4} * kWidth * y, nullptr, nullptr};
        const int32_t pitches[3] = {4 * kWidth, 0, 0};
        // Both are passed by address, so they are set afresh for each line instead of relying on
        // what a call leaves in them.
        int32_t firstLine = y, lineCount = 1;
        if (MIDec_Scanlines(handle, planes, pitches, &firstLine, &lineCount) != kOk) std::puts("failed");
    }
    // The handle was made on the stream and is therefore destroyed first.
    MIDec_Destroy(handle);
    MStreamClose(stream);
}

}  // namespace

int main() {
    std::vector<uint8_t> file = makePng();
    std::vector<uint8_t> expected(size_t{4} * kWidth * kHeight), pixels(expected.size());
    ZMCMHandle manager = nullptr;
    ZMCM_Create(nullptr, &manager);
    ZMCM_RegisterEx(manager, kPngDecoder, kTypeDecoder, kSubtypePng, kPriorityBuiltIn, MDecoder_PNGCreate2);

    const auto handle = [&] { readWithDecodeHandle(manager, file, pixels); };
    const auto libpng = [&] { readWithPublicDecoder(file, expected); };
    report("RGBA PNG of 4000 x 3000, line by line", "libpng", bestOf(5, handle, libpng), 1.6);
    // Each buffer now holds the result of its last run. Comparing here keeps the check out of the
    // measured time.
    if (pixels != expected) std::puts("the pixels differ");
    ZMCM_Destroy(manager);
}
