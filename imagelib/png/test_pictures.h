/*
 * Random pictures go through two decoders here: writePng builds a file from a recipe,
 * readWithLibpng gives the expected pixels, and PngComponent decodes the same bytes for
 * comparison. For unusual files, splitPng takes a file apart, and joinPng or withImageData puts it
 * together again. PngComponent opens its file when it is built; a test then sets properties,
 * decodes, and reads initResult or result to learn how a call went.
 */
#pragma once

#include <png.h>

#include <algorithm>
#include <cstdint>
#include <cstring>
#include <random>
#include <string>
#include <vector>

#include "imagelib/components/component.h"
#include "imagelib/components/manager.h"
#include "imagelib/components/properties.h"
#include "imagelib/pixels/color_id.h"
#include "platform/platform.h"

// For tests: PNG files written and read by libpng, and the component driven as the codec framework drives it.

using Bytes = std::vector<uint8_t>;

struct PngKind {
    int colorType, bitDepth;
    int channels() const {
        return colorType == PNG_COLOR_TYPE_RGB          ? 3
               : colorType == PNG_COLOR_TYPE_RGB_ALPHA  ? 4
               : colorType == PNG_COLOR_TYPE_GRAY_ALPHA ? 2
                                                        : 1;
    }
};
// The fifteen pairs of colour type and bit depth that PNG allows.
inline constexpr PngKind kPngKinds[] = {{0, 1}, {0, 2}, {0, 4}, {0, 8}, {0, 16}, {2, 8}, {2, 16}, {3, 1},
                                        {3, 2}, {3, 4}, {3, 8}, {4, 8}, {4, 16}, {6, 8}, {6, 16}};

struct PngRecipe {
    PngKind kind = {2, 8};
    uint32_t width = 1, height = 1;
    bool interlaced = false;
    int filters = PNG_ALL_FILTERS;
    bool transparency = false;  // a colour of the picture, or alphas for most palette entries
    bool background = false;
    int level = 6, strategy = 0;
    uint32_t seed = 1;
};

inline Bytes writePng(const PngRecipe& recipe) {
    std::mt19937 random(recipe.seed * 7919 + recipe.width * 31 + static_cast<uint32_t>(recipe.kind.bitDepth));
    const PngKind kind = recipe.kind;
    const size_t rowBytes = (size_t{recipe.width} * kind.channels() * kind.bitDepth + 7) / 8;
    std::vector<Bytes> rows(recipe.height, Bytes(rowBytes));
    // About four in five bytes are 0, 85, 170 or 255, so equal samples recur: the compressor finds
    // repeats, and the transparent colour can match in several places.
    for (Bytes& row : rows)
        for (uint8_t& byte : row) byte = static_cast<uint8_t>(random() % 5 ? random() % 4 * 85 : random());

    Bytes file;
    png_structp png = png_create_write_struct(PNG_LIBPNG_VER_STRING, nullptr, nullptr, nullptr);
    png_infop info = png_create_info_struct(png);
    png_set_write_fn(
        png, &file,
        [](png_structp to, png_bytep data, size_t bytes) {
            auto& out = *static_cast<Bytes*>(png_get_io_ptr(to));
            out.insert(out.end(), data, data + bytes);
        },
        nullptr);
    png_set_IHDR(png, info, recipe.width, recipe.height, kind.bitDepth, kind.colorType,
                 recipe.interlaced ? PNG_INTERLACE_ADAM7 : PNG_INTERLACE_NONE, PNG_COMPRESSION_TYPE_DEFAULT,
                 PNG_FILTER_TYPE_DEFAULT);
    png_set_filter(png, PNG_FILTER_TYPE_BASE, recipe.filters);
    png_set_compression_level(png, recipe.level);
    png_set_compression_strategy(png, recipe.strategy);

    // One palette entry for each index the depth can hold, so random samples stay inside the
    // palette.
    const int colors = 1 << std::min(kind.bitDepth, 8);
    if (kind.colorType == PNG_COLOR_TYPE_PALETTE) {
        png_color palette[256];
        for (png_color& entry : palette)
            entry = {static_cast<png_byte>(random()), static_cast<png_byte>(random()), static_cast<png_byte>(random())};
        png_set_PLTE(png, info, palette, colors);
    }
    if (recipe.transparency) {
        // The key comes from the first pixel of the middle row, so it is sure to occur in the
        // picture.
        const Bytes& row = rows[recipe.height / 2];
        const auto sample = [&](int channel) -> png_uint_16 {
            if (kind.bitDepth == 16) return static_cast<png_uint_16>(row[channel * 2] << 8 | row[channel * 2 + 1]);
            // The first sample sits in the highest bits: at depth 2 the byte 0xE4 gives 0xE4 >> 6
            // = 3.
            return static_cast<png_uint_16>(row[channel] >> (8 - kind.bitDepth));
        };
        png_byte alphas[256];
        for (png_byte& alpha : alphas) alpha = static_cast<png_byte>(random());
        png_color_16 key = {};
        if (kind.colorType == PNG_COLOR_TYPE_RGB) {
            key.red = sample(0);
            key.green = sample(1);
            key.blue = sample(2);
        } else {
            key.gray = sample(0);
        }
        // libpng uses the alphas for palettes and the key for grey and RGB. At depth 2, 3 of 4
        // entries get an alpha; the last counts as opaque.
        png_set_tRNS(png, info, alphas, std::max(1, colors * 3 / 4), &key);
    }
    if (recipe.background) {
        // All ones, so it works as a mask: at depth 4 the samples stay within 0 to 15, and a
        // palette index stays inside the palette.
        const int most = (1 << kind.bitDepth) - 1;
        const auto any = [&] { return static_cast<png_uint_16>(random() & most); };
        png_color_16 color = {static_cast<png_byte>(any()), any(), any(), any(), any()};
        png_set_bKGD(png, info, &color);
    }
    std::vector<png_bytep> pointers;
    for (Bytes& row : rows) pointers.push_back(row.data());
    png_set_rows(png, info, pointers.data());
    png_write_png(png, info, PNG_TRANSFORM_IDENTITY, nullptr);
    png_destroy_write_struct(&png, &info);
    return file;
}

// What libpng makes of the file: 8-bit blue, green, red, alpha; or with `solid`, blue, green, red over the file's
// background (white without one).
inline Bytes readWithLibpng(const Bytes& file, bool solid = false) {
    png_structp png = png_create_read_struct(PNG_LIBPNG_VER_STRING, nullptr, nullptr, nullptr);
    png_infop info = png_create_info_struct(png);
    const uint8_t* next = file.data();
    // The callback moves next along the file and does not know its end, so the file must be
    // complete.
    png_set_read_fn(png, &next, [](png_structp from, png_bytep data, size_t bytes) {
        auto& position = *static_cast<const uint8_t**>(png_get_io_ptr(from));
        std::memcpy(data, position, bytes);
        position += bytes;
    });
    png_read_info(png, info);
    // Palettes, grey below 8 bits and tRNS become 8-bit samples, with alpha where needed, so the
    // output has one layout whatever the file holds.
    png_set_expand(png);
    png_set_strip_16(png);
    png_set_gray_to_rgb(png);
    png_set_bgr(png);
    if (solid) {
        png_color_16 white = {0, 255, 255, 255, 255};
        png_color_16p background = &white;
        const bool given = png_get_bKGD(png, info, &background) != 0;
        // A colour from the file has the file's depth or is a palette index, so libpng must expand
        // it first; white is already in 8 bits.
        png_set_background(png, background, given ? PNG_BACKGROUND_GAMMA_FILE : PNG_BACKGROUND_GAMMA_SCREEN, given, 1);
    } else {
        png_set_add_alpha(png, 255, PNG_FILLER_AFTER);
    }
    png_set_interlace_handling(png);
    png_read_update_info(png, info);
    // Asked after the update, when the size counts the changed pixels: 4 bytes each, or 3 with
    // solid.
    const size_t rowBytes = png_get_rowbytes(png, info);
    Bytes pixels(rowBytes * png_get_image_height(png, info));
    std::vector<png_bytep> rows;
    for (size_t at = 0; at < pixels.size(); at += rowBytes) rows.push_back(&pixels[at]);
    png_read_image(png, rows.data());
    png_destroy_read_struct(&png, &info, nullptr);
    return pixels;
}

// --- Files taken apart, to cut and to damage them. Checksums are written as 0, because nobody may look at them.

struct PngChunk {
    std::string type;
    Bytes data;
};

inline std::vector<PngChunk> splitPng(const Bytes& file) {
    std::vector<PngChunk> chunks;
    // Skips the 8 bytes of signature; 12 bytes of length, type and checksum surround the data of a
    // chunk. Expects a whole file, since lengths are taken as they stand.
    for (size_t at = 8; at + 12 <= file.size();) {
        const size_t length = size_t{file[at]} << 24 | file[at + 1] << 16 | file[at + 2] << 8 | file[at + 3];
        const auto data = file.begin() + static_cast<ptrdiff_t>(at) + 8;
        chunks.push_back({std::string(data - 4, data), Bytes(data, data + static_cast<ptrdiff_t>(length))});
        at += length + 12;
    }
    return chunks;
}

// Lengths are computed from the data, so a test may resize a chunk freely. libpng rejects wrong
// checksums in critical chunks, so the result is for the component, not for readWithLibpng.
inline Bytes joinPng(const std::vector<PngChunk>& chunks) {
    Bytes file = {0x89, 'P', 'N', 'G', '\r', '\n', 0x1A, '\n'};
    for (const PngChunk& chunk : chunks) {
        for (int shift = 24; shift >= 0; shift -= 8) file.push_back(static_cast<uint8_t>(chunk.data.size() >> shift));
        file.insert(file.end(), chunk.type.begin(), chunk.type.end());
        file.insert(file.end(), chunk.data.begin(), chunk.data.end());
        file.insert(file.end(), 4, 0);
    }
    return file;
}

// PNG treats the IDAT chunks as one stream, however it is cut, so joining them in order restores
// it.
inline Bytes imageDataOf(const Bytes& file) {
    Bytes data;
    for (const PngChunk& chunk : splitPng(file))
        if (chunk.type == "IDAT") data.insert(data.end(), chunk.data.begin(), chunk.data.end());
    return data;
}

// The same picture with other image data, in chunks of `piece` bytes.
inline Bytes withImageData(const Bytes& file, const Bytes& data, size_t piece = SIZE_MAX) {
    std::vector<PngChunk> chunks;
    bool placed = false;
    for (const PngChunk& chunk : splitPng(file)) {
        if (chunk.type != "IDAT") {
            chunks.push_back(chunk);
            continue;
        }
        // The new chunks stand where the first IDAT stood, and later ones are dropped. Ten bytes
        // in pieces of 4 give 4, 4 and 2; empty data gives no IDAT. piece must be at least 1, or
        // the position never moves.
        for (size_t at = 0; !placed && at < data.size();) {
            const size_t bytes = std::min(piece, data.size() - at);
            const auto begin = data.begin() + static_cast<ptrdiff_t>(at);
            chunks.push_back({"IDAT", Bytes(begin, begin + static_cast<ptrdiff_t>(bytes))});
            at += bytes;
        }
        placed = true;
    }
    return joinPng(chunks);
}

// The component over a file in memory.
class PngComponent {
public:
    explicit PngComponent(const Bytes& file) : m_file(file) {
        ZMCM_Create(nullptr, &m_manager);
        MDecoder_PNGCreate2(m_manager, &m_component);
        // The stream is opened over m_file's memory, so the object keeps its own copy of the file
        // for its whole life.
        m_stream = MStreamOpenFromMemoryBlock(m_file.data(), static_cast<uint32_t>(m_file.size()));
        initResult = table().Init(m_component, m_stream);
    }
    // The component goes before the stream it was given, and the manager it came from goes last.
    ~PngComponent() {
        table().Destroy(m_component);
        MStreamClose(m_stream);
        ZMCM_Destroy(m_manager);
    }
    PngComponent(const PngComponent&) = delete;

    const MDecoderTable& table() const { return decoderTable(m_component); }

    template <class Value = uint32_t>
    Value get(uint32_t id) const {
        Value value{};
        result = table().GetProp(m_component, id, &value, sizeof value);
        return value;
    }
    template <class Value>
    Result set(uint32_t id, Value value) {
        return result = table().SetProp(m_component, id, &value, sizeof value);
    }
    // count goes in as the lines wanted; decode advances by what it holds afterwards.
    Result lines(uint8_t* to, int32_t pitch, int32_t& count, int32_t* first = nullptr) {
        uint8_t* const planes[3] = {to, nullptr, nullptr};
        const int32_t pitches[3] = {pitch, 0, 0};
        return result = table().DecScanlines(m_component, planes, pitches, first, &count);
    }

    // The whole picture, all passes, in bands of so many lines.
    Result decode(uint8_t* to, int32_t pitch, int32_t band = INT32_MAX) {
        const __tag_size size = get<__tag_size>(kPropOutputSize);
        // Each pass runs over the whole picture again and into the same memory, so later passes
        // add to earlier ones. Ten lines in bands of 4 are asked for as 4, 4 and 2 when each call
        // delivers in full.
        for (uint32_t pass = get(kPropPassCount); pass; --pass)
            for (int32_t line = 0; line < size.cy;) {
                int32_t count = std::min(band, size.cy - line);
                if (lines(to + ptrdiff_t{pitch} * line, pitch, count) != 0) return result;
                line += count;
            }
        return result = 0;
    }
    Bytes decode(uint32_t color, size_t pixelBytes, int32_t band = INT32_MAX) {
        set(kPropColor, color);
        // Asked after the colour is set. Rows follow each other without padding, and pixelBytes
        // must fit the colour; if decoding fails, the pixels come back empty and result holds the
        // reason.
        const __tag_size size = get<__tag_size>(kPropOutputSize);
        Bytes pixels(size.cx * size.cy * pixelBytes);
        if (decode(pixels.data(), static_cast<int32_t>(size.cx * pixelBytes), band) != 0) pixels.clear();
        return pixels;
    }

    MComponentHandle handle() const { return m_component; }

    uint32_t initResult;
    // Mutable because get is const and still records how its call went.
    mutable uint32_t result = 0;

private:
    Bytes m_file;
    ZMCMHandle m_manager = nullptr;
    MComponentHandle m_component = nullptr;
    MStreamHandle m_stream = nullptr;
};
