#pragma once

#include <cstdint>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <span>
#include <vector>

#include <jpeglib.h>

// What the public decoder reads from a JPEG file. Only tests of the build machine have it (ZEL_ORACLES).

struct OracleComponent {
    int h, v;
    int blocksAcross, blocksDown;  // that the picture touches
    std::vector<uint16_t> quant;   // natural order
    std::vector<int16_t> blocks;   // row by row, 64 coefficients in natural order each

    const int16_t* block(int column, int row) const { return blocks.data() + (row * blocksAcross + column) * 64; }
};

struct OracleCoefficients {
    int width, height;
    std::vector<OracleComponent> components;
};

inline OracleCoefficients oracleCoefficients(std::span<const uint8_t> jpeg) {
    jpeg_decompress_struct info;
    jpeg_error_mgr errors;
    info.err = jpeg_std_error(&errors);
    errors.emit_message = [](j_common_ptr, int) {};
    jpeg_create_decompress(&info);
    jpeg_mem_src(&info, jpeg.data(), jpeg.size());
    jpeg_read_header(&info, TRUE);
    jvirt_barray_ptr* arrays = jpeg_read_coefficients(&info);
    OracleCoefficients result{static_cast<int>(info.image_width), static_cast<int>(info.image_height), {}};
    for (int i = 0; i < info.num_components; ++i) {
        const jpeg_component_info& from = info.comp_info[i];
        OracleComponent component{from.h_samp_factor,
                                  from.v_samp_factor,
                                  static_cast<int>(from.width_in_blocks),
                                  static_cast<int>(from.height_in_blocks),
                                  {},
                                  {}};
        component.quant.assign(from.quant_table->quantval, from.quant_table->quantval + 64);
        for (int row = 0; row < component.blocksDown; ++row) {
            JBLOCKARRAY blocks = info.mem->access_virt_barray(reinterpret_cast<j_common_ptr>(&info), arrays[i],
                                                              static_cast<JDIMENSION>(row), 1, FALSE);
            const int16_t* first = blocks[0][0];
            component.blocks.insert(component.blocks.end(), first, first + component.blocksAcross * 64);
        }
        result.components.push_back(std::move(component));
    }
    jpeg_destroy_decompress(&info);
    return result;
}

// What the public encoder makes of planes with whole MCUs of 8 x h by 8 x v pixels: grey when there is one plane.
inline std::vector<uint8_t> oracleEncode(std::span<uint8_t* const> planes, const int32_t pitches[], int width,
                                         int height, int h, int v, int quality) {
    jpeg_compress_struct info;
    jpeg_error_mgr errors;
    info.err = jpeg_std_error(&errors);
    jpeg_create_compress(&info);
    unsigned char* file = nullptr;
    unsigned long size = 0;
    jpeg_mem_dest(&info, &file, &size);
    info.image_width = static_cast<JDIMENSION>(width);
    info.image_height = static_cast<JDIMENSION>(height);
    info.input_components = static_cast<int>(planes.size());
    info.in_color_space = planes.size() == 1 ? JCS_GRAYSCALE : JCS_YCbCr;
    jpeg_set_defaults(&info);
    jpeg_set_quality(&info, quality, TRUE);
    info.comp_info[0].h_samp_factor = h;
    info.comp_info[0].v_samp_factor = v;
    info.raw_data_in = TRUE;
    jpeg_start_compress(&info, TRUE);
    JSAMPROW rows[3][16];
    JSAMPARRAY pointers[3] = {rows[0], rows[1], rows[2]};
    for (int top = 0; top < height; top += 8 * v) {
        for (size_t i = 0; i < planes.size(); ++i)
            for (int y = 0; y < (i ? 8 : 8 * v); ++y) rows[i][y] = planes[i] + ((i ? top / v : top) + y) * pitches[i];
        jpeg_write_raw_data(&info, pointers, static_cast<JDIMENSION>(8 * v));
    }
    jpeg_finish_compress(&info);
    jpeg_destroy_compress(&info);
    const std::vector<uint8_t> result(file, file + size);
    std::free(file);
    return result;
}
