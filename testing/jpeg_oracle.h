/*
 * Uses libjpeg as a reference in both directions. One function unpacks a file into quantisation
 * tables and coefficients, copied into vectors that outlive the library's state. The encoder class
 * compresses into memory that the library allocates, and oracleEncode drives it with ready planes,
 * without colour conversion or subsampling. Errors keep the library's standard handler, which ends
 * the program, so no call here checks for failure.
 */
#pragma once

#include <cstdint>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <span>
#include <vector>

#include <jpeglib.h>

// JPEG files as the public library reads and writes them, down to their coefficients. Only tests of the build machine
// have it (ZEL_ORACLES).

struct OracleComponent {
    int h, v;
    int blocksAcross, blocksDown;  // that the picture touches
    std::vector<uint16_t> quant;   // natural order
    std::vector<int16_t> blocks;   // row by row, 64 coefficients in natural order each

    // With 3 blocks across, column 1 of row 2 starts at (2 * 3 + 1) * 64 = 448.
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
    // Silences warnings and trace messages; fatal errors are still printed.
    errors.emit_message = [](j_common_ptr, int) {};
    jpeg_create_decompress(&info);
    jpeg_mem_src(&info, jpeg.data(), jpeg.size());
    jpeg_read_header(&info, TRUE);
    // Stops after entropy decoding: the coefficients are still quantised, and no samples are
    // computed.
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
            // Asks for one row of blocks at a time, read-only. The library's rows may be padded to
            // whole MCUs, so only blocksAcross blocks are copied: 17 luma pixels at 2 x 2 give 3
            // blocks, though the MCUs hold 4.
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

// The public encoder, writing a file into memory. Other settings than its own go into `info` before it starts.
class OracleEncoder {
public:
    // The error handler must be in place before jpeg_create_compress, and the colour space before
    // jpeg_set_defaults, which chooses the components by it.
    OracleEncoder(int width, int height, int channels, J_COLOR_SPACE colours) {
        info.err = jpeg_std_error(&m_errors);
        jpeg_create_compress(&info);
        jpeg_mem_dest(&info, &m_file, &m_size);
        info.image_width = static_cast<JDIMENSION>(width);
        info.image_height = static_cast<JDIMENSION>(height);
        info.input_components = channels;
        info.in_color_space = colours;
        jpeg_set_defaults(&info);
    }
    ~OracleEncoder() {
        jpeg_destroy_compress(&info);
        // The library allocates this buffer, but leaves freeing it to the caller.
        std::free(m_file);
    }
    // `info` holds addresses of this object's own members, which a copy would go on using.
    OracleEncoder(const OracleEncoder&) = delete;
    OracleEncoder& operator=(const OracleEncoder&) = delete;

    void start() { jpeg_start_compress(&info, TRUE); }
    // All lines, one every `pitch` bytes.
    void write(const uint8_t* samples, size_t pitch) {
        // The library advances next_scanline with each line it takes.
        while (info.next_scanline < info.image_height) {
            JSAMPROW row = const_cast<JSAMPROW>(samples + info.next_scanline * pitch);
            jpeg_write_scanlines(&info, &row, 1);
        }
    }
    std::vector<uint8_t> finish() {
        // Only this call flushes the last bytes and sets the final buffer and size.
        jpeg_finish_compress(&info);
        return {m_file, m_file + m_size};
    }

    jpeg_compress_struct info = {};

private:
    jpeg_error_mgr m_errors;
    unsigned char* m_file = nullptr;
    unsigned long m_size = 0;
};

// What it makes of planes with whole MCUs of 8 x h by 8 x v pixels: grey when there is one plane.
inline std::vector<uint8_t> oracleEncode(std::span<uint8_t* const> planes, const int32_t pitches[], int width,
                                         int height, int h, int v, int quality) {
    // h and v are the luma factors; chroma keeps the default of 1 x 1. v can be at most 2, as
    // `rows` has room for 16 lines.
    OracleEncoder encoder(width, height, static_cast<int>(planes.size()),
                          planes.size() == 1 ? JCS_GRAYSCALE : JCS_YCbCr);
    jpeg_set_quality(&encoder.info, quality, TRUE);
    encoder.info.comp_info[0].h_samp_factor = h;
    encoder.info.comp_info[0].v_samp_factor = v;
    // Must be set before start; the library then takes the planes as they are.
    encoder.info.raw_data_in = TRUE;
    encoder.start();
    JSAMPROW rows[3][16];
    JSAMPARRAY pointers[3] = {rows[0], rows[1], rows[2]};
    for (int top = 0; top < height; top += 8 * v) {
        for (size_t i = 0; i < planes.size(); ++i)
            for (int y = 0; y < (i ? 8 : 8 * v); ++y) rows[i][y] = planes[i] + ((i ? top / v : top) + y) * pitches[i];
        jpeg_write_raw_data(&encoder.info, pointers, static_cast<JDIMENSION>(8 * v));
    }
    return encoder.finish();
}
