// GIF frames beside giflib, and palettes beside libimagequant: a photo of 640 x 480.

#include <cstring>
#include <memory>
#include <string>
#include <vector>

#include <gif_lib.h>
#include <libimagequant.h>

#include "bench/measure.h"
#include "gifcodec/lzw_decode.h"
#include "gifcodec/lzw_encode.h"
#include "imagelib/palette/palette.h"
#include "platform/platform.h"
#include "testing/picture.h"

namespace {

// Times the GIF codec beside giflib and the palettes beside libimagequant. One photo is prepared
// in two layouts, and its palette by Wu gives the indices that both LZW encoders compress. The
// encoder's stream and giflib's file are then the input of the decoders, so encoding has to run
// before decoding. Last, three palette algorithms, each with dithering, are timed on the same
// photo.
constexpr int kWidth = 640, kHeight = 480;
using Bytes = std::vector<uint8_t>;

Bytes reduce(int32_t algorithm, const Picture& photo) {
    const ZMQuantHandle handle = ZMQuant_CreatePalette(algorithm);
    // Room for 256 entries of 4 bytes. The same handle first fills the palette and then maps the
    // pixels to it.
    uint8_t palette[1024] = {};
    Bytes indices(kWidth * kHeight);
    ZMQuant_GetPalette(handle, photo.samples.data(), 3 * kWidth, kWidth, kHeight, 256, palette);
    // The two pitches differ: a row has 1920 bytes of samples, but 640 indices of one byte.
    ZMQuant_Remapfloyd(handle, photo.samples.data(), 3 * kWidth, indices.data(), kWidth, kWidth, kHeight, palette);
    ZMQuant_DestroyPalette(handle);
    return indices;
}

void reduceWithPublicLibrary(int speed, const Picture& rgba, Bytes& indices) {
    liq_attr* const settings = liq_attr_create();
    liq_set_speed(settings, speed);
    liq_image* const image = liq_image_create_rgba(settings, rgba.samples.data(), kWidth, kHeight, 0);
    liq_result* result = nullptr;
    if (liq_image_quantize(image, settings, &result) != LIQ_OK) std::puts("failed");
    // Full dithering, to match the dithered remapping on our side. It must be set on the result
    // before the image is written.
    liq_set_dithering_level(result, 1);
    liq_write_remapped_image(result, image, indices.data(), indices.size());
    liq_result_destroy(result);
    liq_image_destroy(image);
    liq_attr_destroy(settings);
}

std::string encodeWithPublicLibrary(Bytes& indices) {
    std::string file;
    int error = 0;
    GifFileType* const gif = EGifOpen(
        &file,
        [](GifFileType* writer, const GifByteType* bytes, int count) {
            static_cast<std::string*>(writer->UserData)->append(reinterpret_cast<const char*>(bytes), size_t(count));
            // giflib takes a count other than the one it asked for as a failed write, so the whole
            // count is returned.
            return count;
        },
        &error);
    // Without colours the map stays black. That doesn't matter here, since the compressed data
    // depends on the indices alone. The 256 entries still add 768 bytes to the file, which main
    // subtracts for its size line together with 13, 10 and 1 for the other records.
    ColorMapObject* const colors = GifMakeMapObject(256, nullptr);
    EGifPutScreenDesc(gif, kWidth, kHeight, 8, 0, colors);
    EGifPutImageDesc(gif, 0, 0, kWidth, kHeight, false, nullptr);
    for (int y = 0; y < kHeight; ++y) EGifPutLine(gif, indices.data() + y * kWidth, kWidth);
    EGifCloseFile(gif, &error);
    // The writer works with a copy of the map, so this one remains ours to free.
    GifFreeMapObject(colors);
    return file;
}

void decodeWithPublicLibrary(const std::string& file, Bytes& indices) {
    // Serves as the reading position: the callback copies from its front and then drops what it
    // copied. Near the end, copy gives fewer bytes than asked, and that smaller number is
    // returned.
    std::string_view left = file;
    int error = 0;
    GifFileType* const gif = DGifOpen(
        &left,
        [](GifFileType* reader, GifByteType* to, int count) {
            auto& left = *static_cast<std::string_view*>(reader->UserData);
            const size_t taken = left.copy(reinterpret_cast<char*>(to), size_t(count));
            left.remove_prefix(taken);
            return int(taken);
        },
        &error);
    GifRecordType kind;
    // The encoder above writes no extensions, so the first record is the image. Its type and
    // description have to be read before the lines.
    DGifGetRecordType(gif, &kind);
    DGifGetImageDesc(gif);
    for (int y = 0; y < kHeight; ++y) DGifGetLine(gif, indices.data() + y * kWidth, kWidth);
    DGifCloseFile(gif, &error);
}

}  // namespace

int main() {
    Picture photo = photoPicture(kWidth, kHeight), rgba(kWidth, kHeight, 4);
    for (int i = 0; i < kWidth * kHeight; ++i) {
        // The copy must come before the swap below: a pixel 10, 20, 30 goes into rgba as 10, 20,
        // 30, 255, and only then does photo turn it into 30, 20, 10 for our palettes.
        std::memcpy(&rgba.samples[4 * size_t(i)], &photo.samples[3 * size_t(i)], 3);
        rgba.samples[4 * size_t(i) + 3] = 255;
        std::swap(photo.samples[3 * size_t(i)], photo.samples[3 * size_t(i) + 2]);
    }
    Bytes indices = reduce(kQuantWu, photo), back(indices.size());
    const std::string file = encodeWithPublicLibrary(indices);

    const MStreamHandle stream = MStreamOpenFromMemoryBlock(nullptr, 0);
    const auto encode = [&] {
        // Each run writes over the one before. The indices don't change, so the stream keeps the
        // size of one encoding, which the size line relies on.
        MStreamSeek(stream, kFromStart, 0);
        gif::writeLzw(stream, indices.data(), kWidth, kWidth, kHeight);
    };
    // Measured now although reported later, because decode reads what the last of these runs left
    // in the stream.
    const Figures encoding = bestOf(30, encode, [&] { encodeWithPublicLibrary(indices); });
    const auto decoder = std::make_unique<gif::LzwDecoder>();
    const auto decode = [&] {
        MStreamSeek(stream, kFromStart, 0);
        // The decoder is allocated once and started afresh for each run, whereas giflib's side
        // opens and closes its reader every time.
        decoder->start(stream);
        for (int y = 0; y < kHeight; ++y) decoder->take(back.data() + y * kWidth, kWidth);
    };
    report("Decode a dithered photo of 640 x 480", "giflib",
           bestOf(30, decode, [&] { decodeWithPublicLibrary(file, back); }), 0.6);
    report("Encode it", "giflib", encoding, 0.8);
    // Without what stands around the data: the header, the table, the frame's record and the trailer.
    report("Its size", "giflib",
           {MStreamGetSize(stream) / 1024.0, (double(file.size()) - 13 - 768 - 10 - 1) / 1024, "KB"}, 1.01);
    MStreamClose(stream);

    struct Row {
        const char* name;
        int32_t algorithm;
        int speed;
        double limit;
    };
    // In libimagequant, 10 is a fast speed and 4 the slower default. The neural network is held
    // against the slower one.
    for (const Row& row : {Row{"Palette by Wu, dithered", kQuantWu, 10, 0.2},
                           {"Palette by median cut, dithered", kQuantMedianCut, 10, 0.6},
                           {"Palette by a neural network, dithered", kQuantNeural, 4, 1.5}})
        report(row.name, row.speed == 10 ? "libimagequant, fastest" : "libimagequant",
               bestOf(
                   10, [&] { keep(reduce(row.algorithm, photo)); },
                   [&] { reduceWithPublicLibrary(row.speed, rgba, back); }),
               row.limit);
}
