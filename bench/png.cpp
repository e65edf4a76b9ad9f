// PNG pictures of 12 megapixels beside libpng, and the inflater alone beside zlib, libdeflate and ISA-L.

#include <isa-l/igzip_lib.h>
#include <libdeflate.h>
#include <png.h>
#include <zlib.h>

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <memory>
#include <string>
#include <vector>

#include "bench/measure.h"
#include "imagelib/png/inflate.h"
#include "imagelib/png/png.h"
#include "platform/platform.h"
#include "testing/picture.h"

namespace {

using Bytes = std::vector<uint8_t>;
// Writes synthetic pictures as PNG files in memory with libpng, then times two things on each:
// decoding the whole file to blue, green, red, alpha, and inflating its image data alone. The
// pictures come from hashes of positions, so no fixture is needed. For the second part the
// compressed data is first cut out of the file, so that each inflater gets the same zlib stream.
// After the decoders have been timed, their pixels must agree, or the program ends.
constexpr int kWidth = 4000, kHeight = 3000, kRuns = 15;

// Ends the whole program with status 1, because a time measured over a failed decode would mean
// nothing. Callers need no path for what follows a failure.
[[noreturn]] void fail(const char* what) {
    std::fprintf(stderr, "%s\n", what);
    std::exit(1);
}

// Smooth noise of several sizes, with the fine grain of a sensor.
Picture photo(int channels) {
    Picture picture(kWidth, kHeight, channels);
    constexpr int kOctaves = 6;
    for (int c = 0; c < channels; ++c)
        for (int y = 0; y < kHeight; ++y) {
            uint8_t* row = picture.row(y) + c;
            for (int x = 0; x < kWidth; ++x) {
                int sum = 0;
                for (int octave = 0; octave < kOctaves; ++octave) {
                    // Cells shrink from 1024 pixels in the first octave to 32 in the last. The
                    // first three octaves have another seed for each component, so large shapes
                    // differ in colour; the finer three share their seed and change all components
                    // together.
                    const int bits = 10 - octave, size = 1 << bits, seed = octave + (octave > 2 ? 0 : c * 100);
                    const int left = x >> bits, top = y >> bits, across = x & (size - 1), down = y & (size - 1);
                    const auto at = [&](int i, int j) {
                        return static_cast<int>(hashAt(left + i, top + j, seed) & 255);
                    };
                    // Interpolates between the four corners of the cell, first across and then
                    // down. Each step multiplies by the cell size, which is why the sum is shifted
                    // right by twice the bits. The octaves then count for a half, a quarter and so
                    // on down to 1/64, so the sum is at most 127 + 63 + 31 + 15 + 7 + 3 = 246.
                    const int above = at(0, 0) * (size - across) + at(1, 0) * across;
                    const int below = at(0, 1) * (size - across) + at(1, 1) * across;
                    sum += static_cast<int>((int64_t{above} * (size - down) + int64_t{below} * down) >> (2 * bits)) >>
                           (octave + 1);
                }
                const uint32_t grain = hashAt(x, y, 77 + c);
                // Colours get grain from -2 to 2 and can fall just outside the range of a byte at
                // the dark end. Alpha has no grain and stays between 240 and 255, nearly opaque.
                row[x * channels] = toSample(c == 3 ? 255 - sum / 16 : sum + static_cast<int>(grain % 5) - 2);
            }
        }
    return picture;
}

// Ellipses and rounded rectangles with soft edges on a transparent ground.
Picture clipArt() {
    Picture picture(kWidth, kHeight, 4);
    for (int shape = 0; shape < 60; ++shape) {
        // Each call hashes the shape's number with the next count, so the order of the calls below
        // decides the picture: another call in between would change all the values after it.
        auto any = [&, n = 0](int most) mutable { return static_cast<int>(hashAt(shape, n++, 5) % most); };
        const int centerX = any(kWidth), centerY = any(kHeight), width = 60 + any(500), height = 60 + any(400);
        const uint8_t color[3] = {toSample(any(256)), toSample(any(256)), toSample(any(256))};
        const double power = shape % 2 ? 2 : 8;
        for (int y = std::max(0, centerY - height); y < std::min(kHeight, centerY + height); ++y)
            for (int x = std::max(0, centerX - width); x < std::min(kWidth, centerX + width); ++x) {
                const double across = std::abs(x - centerX) / double(width),
                             down = std::abs(y - centerY) / double(height);
                // The curve |x|^p + |y|^p = 1 is an ellipse for power 2 and close to a rounded
                // rectangle for power 8. The result is positive inside, zero on the edge, and
                // grows to the full width at the centre, so width and height are half extents.
                const double inside =
                    (1 - std::pow(std::pow(across, power) + std::pow(down, power), 1 / power)) * width;
                if (inside <= 0) continue;
                // The edge fades in while this value rises from 0 to 12: at 6 the cover is 127,
                // from 12 on it is 255.
                const int cover = std::min(255, static_cast<int>(inside / 12 * 255));
                uint8_t* pixel = picture.at(x, y);
                for (int c = 0; c < 3; ++c) pixel[c] = toSample((pixel[c] * (255 - cover) + color[c] * cover) / 255);
                // The larger alpha wins, so the soft edge of a later shape does not make an opaque
                // one beneath it transparent.
                pixel[3] = toSample(std::max<int>(pixel[3], cover));
            }
    }
    return picture;
}

Bytes writeFile(const Picture& picture) {
    Bytes file;
    png_structp png = png_create_write_struct(PNG_LIBPNG_VER_STRING, nullptr, nullptr, nullptr);
    png_infop info = png_create_info_struct(png);
    png_set_write_fn(
        png, &file,
        [](png_structp to, png_bytep data, size_t bytes) {
            auto& all = *static_cast<Bytes*>(png_get_io_ptr(to));
            all.insert(all.end(), data, data + bytes);
        },
        nullptr);
    png_set_IHDR(png, info, kWidth, kHeight, 8, picture.channels == 4 ? PNG_COLOR_TYPE_RGB_ALPHA : PNG_COLOR_TYPE_RGB,
                 PNG_INTERLACE_NONE, PNG_COMPRESSION_TYPE_DEFAULT, PNG_FILTER_TYPE_DEFAULT);
    png_write_info(png, info);
    for (int y = 0; y < kHeight; ++y) png_write_row(png, picture.row(y));
    png_write_end(png, info);
    png_destroy_write_struct(&png, &info);
    return file;
}

// --- Whole pictures, to blue, green, red, alpha

void decodeWithLibpng(const Bytes& file, uint8_t* to) {
    png_structp png = png_create_read_struct(PNG_LIBPNG_VER_STRING, nullptr, nullptr, nullptr);
    png_infop info = png_create_info_struct(png);
    // The callback gets the address of this pointer and moves it on with each read, so it has to
    // live until the last row is read.
    const uint8_t* next = file.data();
    png_set_read_fn(png, &next, [](png_structp from, png_bytep data, size_t bytes) {
        auto& position = *static_cast<const uint8_t**>(png_get_io_ptr(from));
        std::memcpy(data, position, bytes);
        position += bytes;
    });
    png_read_info(png, info);
    // Transformations must be chosen before png_read_update_info, which settles the row layout.
    // Files without alpha get 255 for it and RGBA files keep their own, so a row is 16,000 bytes
    // either way and can be compared with our decoder's.
    png_set_bgr(png);
    png_set_add_alpha(png, 255, PNG_FILLER_AFTER);
    png_read_update_info(png, info);
    for (int y = 0; y < kHeight; ++y) png_read_row(png, to + size_t{4} * kWidth * y, nullptr);
    png_destroy_read_struct(&png, &info, nullptr);
}

void decodeOurselves(Bytes& file, uint8_t* to) {
    const MStreamHandle stream = MStreamOpenFromMemoryBlock(file.data(), static_cast<uint32_t>(file.size()));
    const ZMCPngCreateInfo info = {stream, std::malloc, std::free};
    ZMCPngHandle decoder;
    // The order is set before the first line is asked for, so that all lines come out in the
    // layout libpng is told to give.
    uint32_t order = png::kBgra;
    if (ZMC_PNG_DecoderCreate(&decoder, &info) || ZMC_PNG_DecoderSetProp(decoder, png::kOutputOrder, &order, 4))
        fail("not a picture");
    for (int32_t y = 0; y < kHeight; ++y) {
        uint8_t* row = to + size_t{4} * kWidth * y;
        if (ZMC_PNG_DecoderScanline(decoder, &row, 0, &y)) fail("a line is missing");
    }
    ZMC_PNG_DecoderDestroy(&decoder);
    MStreamClose(stream);
}

// --- The image data alone

Bytes imageDataOf(const Bytes& file) {
    Bytes data;
    // After the signature of 8 bytes, each chunk has 12 bytes around its data: length, type and
    // checksum. The header chunk with its 13 bytes of data thus starts at 8, and the next chunk at
    // 33. IDAT contents are joined because one zlib stream runs through all of them.
    for (size_t at = 8; at + 12 <= file.size();) {
        const uint8_t* chunk = &file[at];
        const size_t length = size_t{chunk[0]} << 24 | chunk[1] << 16 | chunk[2] << 8 | chunk[3];
        if (std::memcmp(chunk + 4, "IDAT", 4) == 0) data.insert(data.end(), chunk + 8, chunk + 8 + length);
        at += length + 12;
    }
    return data;
}

// Fetches the output row by row through a window sized for the row length, while the other
// libraries get a buffer for the whole output at once. The source callback hands over what is left
// up to the room offered, and 0 once the data is used up.
void inflateOurselves(const Bytes& data, size_t rowBytes) {
    struct Rest {
        const uint8_t* next;
        size_t bytes;
    } rest = {data.data(), data.size()};
    const auto source = [](void* owner, uint8_t* to, size_t room) {
        Rest& from = *static_cast<Rest*>(owner);
        const size_t bytes = std::min(room, from.bytes);
        std::memcpy(to, from.next, bytes);
        from.next += bytes;
        from.bytes -= bytes;
        return bytes;
    };
    const auto inflater = std::make_unique<png::Inflater>();
    Bytes window(png::windowBytes(rowBytes));
    png::Zm_BitDecodeInit(*inflater, window.data(), window.size(), source, &rest);
    for (int y = 0; y < kHeight; ++y)
        if (!png::takeBytes(*inflater, rowBytes)) fail("a row is missing");
}

void measure(const std::string& name, const Picture& picture) {
    Bytes file = writeFile(picture);
    Bytes theirs(size_t{4} * kWidth * kHeight), ours(theirs.size());
    const auto decode = [&] { decodeOurselves(file, ours.data()); };
    const auto libpng = [&] { decodeWithLibpng(file, theirs.data()); };
    report(name + ", decoding", "libpng", bestOf(kRuns, decode, libpng), kNoLimit);
    if (theirs != ours) fail("the pixels differ");

    const Bytes data = imageDataOf(file);
    // Each PNG row starts with a byte for its filter, so an RGB row inflates to 12,001 bytes. The
    // buffer made from this has exactly the size of the inflated data.
    const size_t rowBytes = picture.pitch() + 1;
    Bytes rows(rowBytes * kHeight);
    const auto zlib = [&] {
        // Set anew in each run, because uncompress takes the room from it and then stores the
        // produced length in it.
        uLongf size = rows.size();
        if (uncompress(rows.data(), &size, data.data(), data.size()) != Z_OK) fail("zlib");
    };
    const auto deflate = [&] {
        libdeflate_decompressor* const decompressor = libdeflate_alloc_decompressor();
        // With no place given for the actual size, libdeflate reports an error unless the output
        // fills the buffer exactly.
        if (libdeflate_zlib_decompress(decompressor, data.data(), data.size(), rows.data(), rows.size(), nullptr))
            fail("libdeflate");
        libdeflate_free_decompressor(decompressor);
    };
    const auto isal = [&] {
        auto state = std::make_unique<inflate_state>();
        isal_inflate_init(state.get());
        state->crc_flag = ISAL_ZLIB;
        state->next_in = const_cast<uint8_t*>(data.data());
        state->avail_in = static_cast<uint32_t>(data.size());
        state->next_out = rows.data();
        state->avail_out = static_cast<uint32_t>(rows.size());
        if (isal_inflate_stateless(state.get()) != ISAL_DECOMP_OK) fail("ISA-L");
    };
    const auto inflate = [&] { inflateOurselves(data, rowBytes); };
    report(name + ", inflating", "zlib", bestOf(kRuns, inflate, zlib), kNoLimit);
    report(name + ", inflating", "libdeflate", bestOf(kRuns, inflate, deflate), kNoLimit);
    report(name + ", inflating", "ISA-L", bestOf(kRuns, inflate, isal), kNoLimit);
}

}  // namespace

// Only the first picture lacks alpha, so it is the one for which both decoders have to add it.
int main() {
    measure("RGB photo", photo(3));
    measure("RGBA photo", photo(4));
    measure("RGBA clip-art", clipArt());
}
