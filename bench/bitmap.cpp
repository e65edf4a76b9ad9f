// Bitmaps beside public libraries: loading a photo, turning it, saving it as PNG.

#include <cstdio>
#include <cstdlib>
#include <string>
#include <vector>

#include <jpeglib.h>
#include <libyuv.h>
#include <png.h>

#include "bench/measure.h"
#include "imagelib/bitmap/bitmap.h"
#include "imagelib/components/manager.h"
#include "imagelib/pixels/color_id.h"
#include "testing/picture.h"
#include "testing/stream.h"

namespace {

// Times four bitmap jobs against a peer doing the same work. main makes one photo and saves it as
// JPEG to a stream, and everything later starts from that stream or from a string copy of its
// bytes. The order of the reports matters: the quarter-size load leaves its pixels in the bitmap
// that the last report saves as PNG, and the full-size load feeds both turns. The libjpeg and
// libpng helpers use the default error handling, so a broken file ends the process instead of
// giving a false time.
void decodeQuarter(const std::string& file, std::vector<uint8_t>& pixels) {
    jpeg_decompress_struct info;
    jpeg_error_mgr errors;
    info.err = jpeg_std_error(&errors);
    jpeg_create_decompress(&info);
    // The source only points at the bytes, so the string must outlive the decoder.
    jpeg_mem_src(&info, reinterpret_cast<const uint8_t*>(file.data()), file.size());
    jpeg_read_header(&info, TRUE);
    // jpeg_read_header resets these fields and jpeg_start_decompress reads them, so they must be
    // set between the two. A denominator of 4 turns 4000 x 3000 into 1000 x 750, the size of the
    // caller's buffer.
    info.scale_denom = 4;
    info.out_color_space = JCS_EXT_RGBA;
    jpeg_start_decompress(&info);
    while (info.output_scanline < info.output_height) {
        JSAMPROW row = &pixels[size_t{info.output_scanline} * info.output_width * 4];
        jpeg_read_scanlines(&info, &row, 1);
    }
    jpeg_finish_decompress(&info);
    jpeg_destroy_decompress(&info);
}

// The same coefficients in many scans.
std::string madeProgressive(const std::string& file) {
    jpeg_error_mgr errors;
    jpeg_decompress_struct from;
    jpeg_compress_struct to;
    from.err = to.err = jpeg_std_error(&errors);
    jpeg_create_decompress(&from);
    jpeg_create_compress(&to);
    jpeg_mem_src(&from, reinterpret_cast<const uint8_t*>(file.data()), file.size());
    jpeg_read_header(&from, TRUE);
    // The arrays of coefficients belong to "from", so it must live until "to" is finished. No
    // pixels are computed, hence nothing is lost.
    jvirt_barray_ptr* const coefficients = jpeg_read_coefficients(&from);
    unsigned char* bytes = nullptr;
    unsigned long size = 0;
    // With a null buffer the library allocates one itself. The pointer and the size hold the
    // result only after jpeg_finish_compress, and the caller has to free it.
    jpeg_mem_dest(&to, &bytes, &size);
    // This sets the defaults of "to" as well, which would wipe out a scan script, so the
    // progression has to come after it.
    jpeg_copy_critical_parameters(&from, &to);
    jpeg_simple_progression(&to);
    jpeg_write_coefficients(&to, coefficients);
    jpeg_finish_compress(&to);
    const std::string result(reinterpret_cast<char*>(bytes), size);
    std::free(bytes);
    jpeg_destroy_compress(&to);
    jpeg_destroy_decompress(&from);
    return result;
}

void writePng(const MBITMAP& bitmap) {
    const TestStream stream;
    png_structp png = png_create_write_struct(PNG_LIBPNG_VER_STRING, nullptr, nullptr, nullptr);
    png_infop info = png_create_info_struct(png);
    png_set_write_fn(
        png, stream.handle,
        [](png_structp writer, png_bytep bytes, size_t count) {
            MStreamWrite(static_cast<MStreamHandle>(png_get_io_ptr(writer)), bytes, uint32_t(count));
        },
        nullptr);
    png_set_IHDR(png, info, png_uint_32(bitmap.width), png_uint_32(bitmap.height), 8, PNG_COLOR_TYPE_RGB_ALPHA,
                 PNG_INTERLACE_NONE, PNG_COMPRESSION_TYPE_DEFAULT, PNG_FILTER_TYPE_DEFAULT);
    // libpng tries every filter on each row and picks one, which costs time but suits photos.
    png_set_filter(png, PNG_FILTER_TYPE_BASE, PNG_ALL_FILTERS);
    png_write_info(png, info);
    // Rows are found by the pitch, so padding at their ends is skipped. The offset is computed in
    // ptrdiff_t, where a large picture can't overflow 32 bits.
    for (int32_t y = 0; y < bitmap.height; ++y) png_write_row(png, bitmap.plane[0] + ptrdiff_t{y} * bitmap.pitch[0]);
    png_write_end(png, info);
    png_destroy_write_struct(&png, &info);
}

}  // namespace

int main() {
    const ZMCMHandle manager = MdUtils_CreateZMCM();
    Picture picture = photoPicture(4000, 3000);
    const MBITMAP original = {kColorRgb24, 4000, 3000, {12000}, {picture.samples.data()}};
    const TestStream photo;
    MdBitmapSave(manager, photo.handle, kFormatJpeg, &original);
    const std::string file = photo.content();

    MBITMAP quarter = {kColorRgba32, 1000, 750, {}, {}};
    std::vector<uint8_t> pixels(1000 * 750 * 4);
    const auto load = [&] { MdBitmapLoad(manager, photo.handle, kFormatJpeg, &quarter); };
    report("load 12 megapixels at 1/4", "libjpeg-turbo", bestOf(10, load, [&] { decodeQuarter(file, pixels); }),
           kNoLimit);

    MBITMAP whole = {kColorRgba32, 4000, 3000, {}, {}}, turned = {kColorRgba32, 3000, 4000, {}, {}};
    MdBitmapLoad(manager, photo.handle, kFormatJpeg, &whole);
    MdBitmapAlloc(&turned);
    const auto turn = [&] { MdBitmapRotate(manager, &whole, &turned, 90); };
    // Both sides write to the same target, whose width and height are exchanged. libyuv moves
    // whole pixels of four bytes, so it doesn't matter that the order here is RGBA.
    const auto turnWithLibyuv = [&] {
        libyuv::ARGBRotate(whole.plane[0], whole.pitch[0], turned.plane[0], turned.pitch[0], whole.width, whole.height,
                           libyuv::kRotate90);
    };
    report("turn 12 megapixels RGBA", "libyuv", bestOf(10, turn, turnWithLibyuv), kNoLimit);

    // 3000 lines are no whole number of MCUs, so the pixels are encoded anew.
    const TestStream progressive(madeProgressive(file));
    // Each run writes to a new stream, so no run appends to the result of another. Both sides do
    // the same job, and only the scans of the source differ.
    const auto turnFile = [&](MStreamHandle source) {
        const TestStream result;
        MdFileRotateFlip(manager, source, result.handle, 90, kFlipNone);
    };
    report("turn a progressive file of 12 megapixels", "a baseline file",
           bestOf(
               3, [&] { turnFile(progressive.handle); }, [&] { turnFile(photo.handle); }),
           3);

    const auto save = [&] {
        const TestStream stream;
        MdBitmapSave(manager, stream.handle, kFormatPng, &quarter);
    };
    report("save 0.75 megapixels as PNG", "libpng", bestOf(5, save, [&] { writePng(quarter); }), kNoLimit);
    for (MBITMAP* bitmap : {&quarter, &whole, &turned}) MdBitmapFree(bitmap);
    MdUtils_DestroyZMCM();
}
