#pragma once

// Many photos of 12 megapixels, and what reading one at half its size costs a public library.

#include <cstdio>
#include <filesystem>
#include <memory>
#include <string>
#include <vector>

#include <jpeglib.h>

#include "testing/folder.h"

using File = std::unique_ptr<FILE, int (*)(FILE*)>;

inline File openFile(const std::string& path) { return {fopen(path.c_str(), "rb"), fclose}; }

// Names for one file, so that a thousand photos need the room of one.
inline std::vector<std::string> namesOf(const std::string& photo, const TestFolder& folder, int count) {
    std::vector<std::string> names;
    for (int index = 0; index < count; ++index) {
        names.push_back(folder / ("photo" + std::to_string(index) + ".jpg"));
        std::filesystem::create_hard_link(photo, names.back());
    }
    return names;
}

// RGB. Answers the width.
inline size_t decodeHalf(const std::string& path, std::vector<unsigned char>& pixels) {
    const File file = openFile(path);
    jpeg_error_mgr errors;
    jpeg_decompress_struct from;
    from.err = jpeg_std_error(&errors);
    jpeg_create_decompress(&from);
    jpeg_stdio_src(&from, file.get());
    jpeg_read_header(&from, TRUE);
    from.scale_num = 1;
    from.scale_denom = 2;
    jpeg_start_decompress(&from);
    const size_t width = from.output_width;
    pixels.resize(3 * width * from.output_height);
    while (from.output_scanline < from.output_height) {
        JSAMPROW row = &pixels[3 * width * from.output_scanline];
        jpeg_read_scanlines(&from, &row, 1);
    }
    jpeg_finish_decompress(&from);
    jpeg_destroy_decompress(&from);
    return width;
}
