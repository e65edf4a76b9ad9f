/*
 * Decodes and encodes pictures with libpng and libjpeg, so that tests have a second opinion on a
 * file. The libjpeg half exists only where ZEL_ORACLES is defined. A PNG that can't be read fails
 * the running test, which goes on.
 */
#pragma once

#include <gtest/gtest.h>
#include <png.h>

#include <cstdio>
#include <string_view>

#include "testing/picture.h"

#ifdef ZEL_ORACLES
#include "testing/jpeg_oracle.h"
#endif

// Files as the public libraries read and write them.

inline Picture readWithLibpng(std::string_view file) {
    png_image image = {};
    // libpng refuses an image whose version isn't set before the first call.
    image.version = PNG_IMAGE_VERSION;
    if (!png_image_begin_read_from_memory(&image, file.data(), file.size())) {
        ADD_FAILURE() << image.message;
        return {};
    }
    image.format = PNG_FORMAT_RGBA;
    Picture picture(int(image.width), int(image.height), 4);
    // A row stride of 0 means rows without gaps, here width * 4 bytes each.
    EXPECT_TRUE(png_image_finish_read(&image, nullptr, picture.samples.data(), 0, nullptr)) << image.message;
    return picture;
}

#ifdef ZEL_ORACLES

// RGB, at 1 / divisor (1, 2, 4 or 8).
inline Picture readWithLibjpeg(std::string_view file, unsigned divisor = 1) {
    jpeg_decompress_struct info;
    jpeg_error_mgr errors;
    // With these standard handlers a fatal error in the file ends the process.
    info.err = jpeg_std_error(&errors);
    jpeg_create_decompress(&info);
    jpeg_mem_src(&info, reinterpret_cast<const unsigned char*>(file.data()), file.size());
    jpeg_read_header(&info, TRUE);
    // These settings belong between the header, which sets the defaults, and the start, which
    // fixes the output size.
    info.scale_num = 1;
    info.scale_denom = divisor;
    info.out_color_space = JCS_RGB;
    jpeg_start_decompress(&info);
    // The size is known only now; it is rounded up, so 17 pixels at 1/8 become 3.
    Picture picture(int(info.output_width), int(info.output_height));
    while (info.output_scanline < info.output_height) {
        JSAMPROW row = picture.row(int(info.output_scanline));
        jpeg_read_scanlines(&info, &row, 1);
    }
    jpeg_finish_decompress(&info);
    jpeg_destroy_decompress(&info);
    return picture;
}

// RGB into 4:2:0. Four channels are CMYK.
inline std::string writeWithLibjpeg(const Picture& picture, int quality) {
    OracleEncoder encoder(picture.width, picture.height, picture.channels, picture.channels == 4 ? JCS_CMYK : JCS_RGB);
    jpeg_set_quality(&encoder.info, quality, TRUE);
    encoder.start();
    encoder.write(picture.row(0), picture.pitch());
    const std::vector<uint8_t> file = encoder.finish();
    return {file.begin(), file.end()};
}

#endif
