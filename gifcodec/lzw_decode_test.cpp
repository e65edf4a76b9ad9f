/*
 * Turns pixel indices into GIF's LZW data and checks that the decoder gives the same pixels back.
 * One packer is written here and uses no clear codes; the other is giflib, in builds with
 * ZEL_ORACLES. Both are fed from kSamples, and unpacked runs the decoder: start reads the code
 * size, then take fetches exactly as many pixels as went in. Short hand-made blocks cover the data
 * that must be refused.
 */
#include "gifcodec/lzw_decode.h"

#include <gtest/gtest.h>

#include <map>
#include <memory>
#include <string>
#include <vector>

#include "testing/picture.h"
#include "testing/stream.h"
#ifdef ZEL_ORACLES
#include <gif_lib.h>
#endif

namespace {

using Indices = std::vector<uint8_t>;

// Packs without a single clear code: neither at the start nor when the table is full. Both are allowed.
std::string packedWithoutClears(const Indices& pixels, int rootBits) {
    // Extends the current string while the table knows it with the next pixel added. Otherwise it
    // puts the string's code, enters the longer string under the next free code, and starts again
    // from that pixel. There must be at least one pixel.
    std::string data;
    uint64_t bits = 0;
    int count = 0, width = rootBits + 1;
    // Codes are stacked from the lowest bit up, and whole bytes leave at once. After a first code
    // of 9 bits, one byte is out and one bit waits below the next code.
    const auto put = [&](uint32_t code) {
        bits |= uint64_t{code} << count;
        for (count += width; count >= 8; count -= 8, bits >>= 8) data += char(bits);
    };
    std::map<std::pair<uint32_t, uint8_t>, uint32_t> codes;
    // The two codes behind the single bytes are taken by clear and end: with 8 root bits those are
    // 256 and 257, and the first string gets 258.
    uint32_t next = (1u << rootBits) + 2, current = pixels[0];
    for (size_t i = 1; i < pixels.size(); ++i) {
        const auto found = codes.find({current, pixels[i]});
        if (found != codes.end()) {
            current = found->second;
            continue;
        }
        put(current);
        // Once 4096 codes are in use no more strings are added, but the known ones still serve, at
        // 12 bits each.
        if (next < 4096) {
            codes[{current, pixels[i]}] = next;
            // The reader knows of a string one code later.
            if (next++ == 1u << width) ++width;
        }
        current = pixels[i];
    }
    put(current);
    // The last code completes one more string for the reader, though none was entered here. If
    // that makes 512 codes, for example, the reader already expects the end code in 10 bits.
    if (next < 4096 && next == 1u << width) ++width;
    put((1u << rootBits) + 1);
    // If no bits are left over this adds a zero byte, which does no harm behind the end code.
    data += char(bits);

    std::string blocks(1, char(rootBits));
    for (size_t at = 0; at < data.size(); at += 255) {
        const std::string piece = data.substr(at, 255);
        blocks += char(piece.size()) + piece;
    }
    return blocks + '\0';
}

Indices unpacked(const std::string& blocks, size_t count) {
    const TestStream stream(blocks);
    // The table alone takes 4096 entries of 8 bytes, 32 KB, so the decoder stands on the heap.
    const auto decoder = std::make_unique<gif::LzwDecoder>();
    Indices pixels(count);
    EXPECT_EQ(decoder->start(stream.handle), kOk);
    EXPECT_EQ(decoder->take(pixels.data(), count), kOk);
    return pixels;
}

struct Sample {
    const char* name;
    int width, height;
    uint8_t (*at)(int x, int y);
};
constexpr uint8_t kFlat = 3;
// On the flat picture each string is one longer than the last, so the decoder keeps getting the
// code it is just about to complete. Its 120000 pixels need only about 490 codes.
const Sample kSamples[] = {
    {"noise fills the table many times", 300, 200, [](int x, int y) { return uint8_t(hashAt(x, y, 1)); }},
    {"one flat colour", 400, 300, [](int, int) { return kFlat; }},
    {"stripes", 301, 97, [](int x, int y) { return uint8_t((x / 3 + y) % 5); }},
    {"one pixel", 1, 1, [](int, int) { return kFlat; }},
};

}  // namespace

// Noise makes nearly every pixel a code of its own, so the 3838 free codes run out early in its
// 60000 pixels. The rest takes the decoder's path for a full table.
TEST(GifLzwDecode, FilesMayDoWithoutClearCodes) {
    for (const Sample& sample : kSamples) {
        Indices pixels;
        for (int i = 0; i < sample.width * sample.height; ++i)
            pixels.push_back(sample.at(i % sample.width, i / sample.width));
        EXPECT_EQ(unpacked(packedWithoutClears(pixels, 8), pixels.size()), pixels) << sample.name;
    }
}

TEST(GifLzwDecode, BadDataAreRefused) {
    struct Case {
        const char* why;
        std::string blocks;
    };
    // With code size 2, codes have 3 bits and the first string gets 6. Byte 0x06 is that code with
    // no string before it. Byte 0x39 holds 1 and then 7, while only 6 may follow. Byte 0x01 gives
    // two pixels, and its last two bits are too few for a third code.
    for (const Case& c : {Case{"no data", ""},
                          {"a code size of 9", std::string("\x09\x01\x00\x00", 4)},
                          {"a string of nothing", std::string("\x02\x01\x06\x00", 4)},
                          {"a code that isn't there yet", std::string("\x02\x01\x39\x00", 4)},
                          {"data that end early", std::string("\x02\x01\x01\x00", 4)}}) {
        const TestStream stream(c.blocks);
        const auto decoder = std::make_unique<gif::LzwDecoder>();
        uint8_t pixels[9];
        const Result started = decoder->start(stream.handle);
        // Either step may refuse the data; take runs only if start succeeded. Nine pixels are more
        // than any of these cases holds.
        EXPECT_EQ(started ? started : decoder->take(pixels, sizeof(pixels)), kReadFailed) << c.why;
    }
}

#ifdef ZEL_ORACLES
TEST(GifLzwDecode, ReadsWhatGiflibWrites) {
    // Lengths around each place where the codes grow, and narrow pictures.
    std::vector<Sample> samples(std::begin(kSamples), std::end(kSamples));
    for (int width = 1; width <= 5; ++width) samples.push_back({"narrow", width, 7, kSamples[0].at});
    // With noise, length and number of codes nearly match. Subtracting 258 aims at the table's
    // size instead of the pixel count: around 512 that gives 250 to 258 pixels, where codes grow
    // from 9 to 10 bits.
    for (int grown = 256; grown <= 4096; grown *= 2)
        for (int length = grown - 4; length <= grown + 4; ++length)
            for (const int roots : {0, 258}) {
                if (length > roots) samples.push_back({"growing codes", length - roots, 1, kSamples[0].at});
            }
    for (const Sample& sample : samples) {
        std::string file;
        int error = 0;
        GifFileType* gif = EGifOpen(
            &file,
            [](GifFileType* writer, const GifByteType* bytes, int count) {
                static_cast<std::string*>(writer->UserData)->append(reinterpret_cast<const char*>(bytes), count);
                return count;
            },
            &error);
        ColorMapObject* colors = GifMakeMapObject(256, nullptr);
        EGifPutScreenDesc(gif, sample.width, sample.height, 8, 0, colors);
        EGifPutImageDesc(gif, 0, 0, sample.width, sample.height, false, nullptr);
        // The frame's header ends with its flags, 0 here for no local table and no interlacing.
        // That zero, followed by an 8, later shows whether the code size was already written at
        // this point.
        const size_t start = file.size();
        Indices pixels;
        for (int y = 0; y < sample.height; ++y) {
            Indices row;
            for (int x = 0; x < sample.width; ++x) row.push_back(sample.at(x, y));
            // Copied before the row goes to giflib, which takes a pointer it may write through.
            pixels.insert(pixels.end(), row.begin(), row.end());
            ASSERT_EQ(EGifPutLine(gif, row.data(), sample.width), GIF_OK);
        }
        EGifCloseFile(gif, &error);
        GifFreeMapObject(colors);
        // The code size may be written with the first pixel or with the frame's header.
        const size_t data = file[start - 1] == 8 && file[start - 2] == 0 ? start - 1 : start;
        EXPECT_EQ(unpacked(file.substr(data), pixels.size()), pixels) << sample.name << ' ' << sample.width;
    }
}
#endif
