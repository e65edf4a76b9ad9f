/*
 * Holds the inflater against zlib, which packs the samples and judges the damaged ones. One helper
 * runs a packed stream through a fresh inflater, in rows of a chosen size and from a source that
 * gives a chosen number of bytes at once, and returns the bytes with the final answer. The tests
 * of round trips, damage and headers compare these two; the checksum test calls the sum directly.
 * The random generators start from fixed seeds, so a failing run can be repeated.
 */
#include "imagelib/png/inflate.h"

#include <gtest/gtest.h>
#include <zlib.h>

#include <algorithm>
#include <cstring>
#include <memory>
#include <random>
#include <string>
#include <vector>

#include "testing/mutate.h"

namespace {

using Bytes = std::vector<uint8_t>;

// deflateBound leaves room for the whole result, so a single deflate call with Z_FINISH is enough.
// The 15 window bits ask for the zlib wrapping that the inflater expects.
Bytes pack(const Bytes& data, int level, int strategy) {
    z_stream stream = {};
    deflateInit2(&stream, level, Z_DEFLATED, 15, 8, strategy);
    Bytes packed(deflateBound(&stream, data.size()) + 64);
    stream.next_in = const_cast<Bytef*>(data.data());
    stream.avail_in = static_cast<uInt>(data.size());
    stream.next_out = packed.data();
    stream.avail_out = static_cast<uInt>(packed.size());
    deflate(&stream, Z_FINISH);
    packed.resize(stream.total_out);
    deflateEnd(&stream);
    return packed;
}

// Runs, repeats from near and far, and chance, in changing shares.
Bytes mixedData(size_t size, std::mt19937& random) {
    Bytes data(size);
    for (size_t at = 0; at < size;) {
        const size_t length = std::min<size_t>(size - at, 1 + random() % 400);
        // Half of the draws stay within the last 12 bytes, so that most copies overlap their own
        // source; the others reach as far back as deflate allows. At the start this is 0, and
        // fresh bytes are drawn.
        const size_t farthest = std::min<size_t>(at, random() % 2 ? 12 : 32768);
        if (farthest && random() % 3) {
            const size_t distance = 1 + random() % farthest;
            // Must go forward byte by byte: with distance 1 it repeats the last byte `length`
            // times.
            for (size_t i = 0; i < length; ++i) data[at + i] = data[at + i - distance];
        } else {
            const uint32_t alphabet = 1 + random() % 256;
            for (size_t i = 0; i < length; ++i) data[at + i] = static_cast<uint8_t>(random() % alphabet);
        }
        at += length;
    }
    return data;
}

struct Unpacked {
    Bytes data;
    int answer;  // of the step that found no more
};

// In pieces of `row` bytes, from a source that gives `most` bytes at once.
Unpacked unpack(const Bytes& packed, size_t row, size_t most) {
    struct Rest {
        const uint8_t* next;
        size_t bytes, most;
    } rest = {packed.data(), packed.size(), most};
    const auto source = [](void* owner, uint8_t* to, size_t room) {
        Rest& from = *static_cast<Rest*>(owner);
        // Becomes 0 once the rest is used up, which tells the inflater that the source has ended.
        const size_t bytes = std::min({room, from.bytes, from.most});
        if (bytes) std::memcpy(to, from.next, bytes);
        from.next += bytes;
        from.bytes -= bytes;
        return bytes;
    };
    const auto inflater = std::make_unique_for_overwrite<png::Inflater>();
    const size_t windowBytes = png::windowBytes(row);
    const auto window = std::make_unique_for_overwrite<uint8_t[]>(windowBytes);
    png::Zm_BitDecodeInit(*inflater, window.get(), windowBytes, source, &rest);
    Unpacked result;
    while (const uint8_t* piece = png::takeBytes(*inflater, row))
        result.data.insert(result.data.end(), piece, piece + row);
    // takeBytes has just found less than a whole row, so the stream is over and its answer
    // repeats. The tail that is shorter than a row follows byte by byte.
    result.answer = png::Zm_Png_Row_Decode(*inflater);
    while (const uint8_t* byte = png::takeBytes(*inflater, 1)) result.data.push_back(*byte);
    return result;
}

TEST(Inflater, UnpacksWhatZlibPacks) {
    std::mt19937 random(7);
    for (int run = 0; run < 300; ++run) {
        // Each tenth run may pass the size of the window, so the history has to move to the front.
        const Bytes data = mixedData(random() % (run % 10 ? 5000 : 400000), random);
        // Level 0 brings stored blocks, and the five strategies include the fixed codes.
        const int level = run % 10, strategy = static_cast<int>(random() % 5);
        // Rows beyond 131072 bytes make windowBytes grow with them. Each fourth run gets its input
        // in crumbs of 1 to 50 bytes, so refills fall in the middle of codes.
        const size_t row = 1 + random() % (run % 3 ? 300 : 200000), most = run % 4 ? SIZE_MAX : 1 + random() % 50;
        const Unpacked unpacked = unpack(pack(data, level, strategy), row, most);
        ASSERT_EQ(unpacked.answer, 1) << run;
        ASSERT_TRUE(unpacked.data == data) << run;
    }
}

// zlib is the judge of damaged streams too: the same bytes come out before the damage, and the same streams fail.
TEST(Inflater, StopsWhereZlibStops) {
    std::mt19937 random(8);
    std::vector<Bytes> samples;
    for (const int strategy : {Z_DEFAULT_STRATEGY, Z_FIXED, Z_HUFFMAN_ONLY})
        for (const size_t size : {20, 300, 3000}) samples.push_back(pack(mixedData(size, random), 9, strategy));
    Bytes expected(4 << 20);
    forEachMutation(samples, 5000, [&](Bytes& packed) {
        // zlib asks for the preset dictionary that a damaged header names; PNG has none.
        packed.resize(std::max<size_t>(packed.size(), 2));
        packed[0] = 0x78;
        packed[1] = 0x9C;

        z_stream stream = {};
        inflateInit(&stream);
        stream.next_in = packed.data();
        stream.avail_in = static_cast<uInt>(packed.size());
        stream.next_out = expected.data();
        stream.avail_out = static_cast<uInt>(expected.size());
        const int judged = inflate(&stream, Z_SYNC_FLUSH);
        const std::string reason = stream.msg ? stream.msg : "";
        const size_t bytes = stream.total_out;
        inflateEnd(&stream);
        // Two things that zlib checks and this inflater does not: whether a block can end, and the checksum.
        if (reason == "invalid code -- missing end-of-block") return;

        const Unpacked unpacked = unpack(packed, 1000, SIZE_MAX);
        ASSERT_EQ(unpacked.data.size(), bytes) << reason;
        ASSERT_TRUE(std::equal(unpacked.data.begin(), unpacked.data.end(), expected.begin())) << reason;
        // zlib finds a wrong checksum after the last block, when the data is complete; for the
        // inflater that stream has simply ended.
        if (judged == Z_STREAM_END || reason == "incorrect data check") {
            ASSERT_EQ(unpacked.answer, 1);
        } else if (judged == Z_DATA_ERROR) {
            ASSERT_EQ(unpacked.answer, -3) << reason;
        } else {
            ASSERT_TRUE(unpacked.answer == -5 || unpacked.answer == 1) << "a stream may lack only its checksum";
        }
    });
}

TEST(Inflater, LooksAtTheZlibHeader) {
    struct Case {
        const char* why;
        uint8_t first, second;
        int answer;
    };
    // The two bytes, read as one big-endian number, must be a multiple of 31: 0x789C is 31 * 996,
    // and 0x789D leaves 1. The last two cases pass this check, so they fail for the reason they
    // name.
    constexpr Case kCases[] = {
        {"the usual one", 0x78, 0x9C, 1},          {"a small window, which bounds no distance", 0x08, 0x1D, 1},
        {"a check that is wrong", 0x78, 0x9D, -3}, {"a window of 64 KB", 0x88, 0x1C, -3},
        {"another method", 0x77, 0x85, -3},
    };
    Bytes packed = pack(Bytes(40000, 1), 9, Z_DEFAULT_STRATEGY);
    for (const Case& c : kCases) {
        packed[0] = c.first;
        packed[1] = c.second;
        EXPECT_EQ(unpack(packed, 100, SIZE_MAX).answer, c.answer) << c.why;
    }
}

TEST(Inflater, SumsLikeZlib) {
    const Bytes data(100000, 0xFF);
    uint32_t sum = png::Png_Adler32(0, nullptr, 0);
    // Bytes of 0xFF make the sums grow fastest, and 5552 is the most that zlib adds up before it
    // has to reduce them.
    for (const size_t part : {1, 5552, 90000}) sum = png::Png_Adler32(sum, data.data(), part);
    EXPECT_EQ(sum, adler32(1, data.data(), 1 + 5552 + 90000));
}

}  // namespace
