/*
 * Reads MCUs at random places and compares them with the same places of a picture decoded as a
 * whole by another decoder. The same check then runs with photos that start within a stream, with
 * stored indexes and with large files. Further tests look at the index itself: where its entries
 * may point, what makes it unfit, and how much memory it takes. Index tests read single words at
 * fixed offsets, so they depend on its layout.
 */
#include <malloc.h>

#include <algorithm>
#include <cstring>

#include "imagelib/jpeg/decoder/entropy.h"
#include "testing/fixture.h"
#include "testing/jpeg_photo.h"

// Pictures read at any place and in any order.

namespace {

// Starts from the same state for each use, so each photo of one size is read at the same places.
// The shift leaves 24 bits, so the cast stays positive. `limit` must be above 0.
struct Random {
    int below(int limit) {
        state = state * 1103515245 + 12345;
        return static_cast<int>((state >> 8) % static_cast<uint32_t>(limit));
    }
    uint32_t state = 7;
};

// MCUs on their own, compared with the same place in the whole picture. All three planes, in 4:2:0.
void expectMcus(JpegPhoto& photo, const JpegPlanes& whole, int column, int row, int count) {
    const auto size = photo.get<JpgSize>(kJpgDecSize);
    JpegPlanes part(count * 16, 16);
    JpgPlaneSet set = part.set();
    JpgMcuRequest request{kJpgMcuSamples, count, column, row, {&set}};
    ASSERT_EQ(zjlJpgDecoderReadMCUs(photo.decoder, &request), kJpgOk);
    for (int i = 0; i < 3; ++i) {
        const int side = i ? 8 : 16;
        // Only samples within the picture count, not the padding of the last MCUs. Chroma sizes
        // round up: of 481 lines, MCU row 30 has 1 luma line, and 1 of the 241 chroma lines.
        const int width = std::min(count * side, (i ? (size.width + 1) / 2 : size.width) - column * side);
        const int height = std::min(side, (i ? (size.height + 1) / 2 : size.height) - row * side);
        for (int y = 0; y < height; ++y)
            ASSERT_EQ(std::memcmp(part.pointers[i] + y * part.pitches[i],
                                  whole.pointers[i] + (row * side + y) * whole.pitches[i] + column * side,
                                  static_cast<size_t>(width)),
                      0)
                << "MCU " << column << ", " << row << ", plane " << i << ", line " << y;
    }
}

void expectAnyOrder(JpegPhoto& photo, const JpegPlanes& whole, int reads) {
    const auto mcus = photo.get<JpgSize>(kJpgDecMcuCount);
    Random random;
    // A failed ASSERT only leaves expectMcus, so the loop has to ask for it; otherwise one bad
    // photo would report every further read. Runs are 1 to 20 MCUs long and end within their row.
    for (int i = 0; i < reads && !testing::Test::HasFatalFailure(); ++i) {
        const int column = random.below(mcus.width);
        expectMcus(photo, whole, column, random.below(mcus.height),
                   1 + random.below(std::min(20, mcus.width - column)));
    }
}

TEST(JpegAccess, AnyOrderGivesTheSamePicture) {
    for (const std::string name : {"420_640x481", "noise", "restarts", "restarts_every_mcu", "420_progressive",
                                   "progressive_restarts", "scan_per_component_restarts", "cut_60"})
        for (const uint32_t interval : {0, 1, 4}) {
            SCOPED_TRACE(name + ", interval " + std::to_string(interval));
            // noise.jpg is 4:2:0 as well.
            JpegPhoto forwards(readFixture(name + ".jpg"));
            // Decoded by a decoder of its own, so that `photo` comes to its first random read
            // without having read anything in order.
            const JpegPlanes whole = decodeWhole(forwards);
            JpegPhoto photo(readFixture(name + ".jpg"), interval);
            ASSERT_EQ(photo.result, kJpgOk);
            expectAnyOrder(photo, whole, 100);
        }
}

TEST(JpegAccess, LargePhotosToo) {
    JpegPhoto forwards(readFixture("photo.jpg"));
    const JpegPlanes whole = decodeWhole(forwards);
    for (const uint32_t interval : {1, 4}) {
        JpegPhoto photo(readFixture("photo.jpg"), interval);
        expectAnyOrder(photo, whole, 200);
    }
}

TEST(JpegAccess, PhotosMayStandAnywhereInTheirStream) {
    for (const std::string name : {"420_640x481", "420_progressive"}) {
        std::vector<uint8_t> file = readFixture(name + ".jpg");
        JpegPhoto alone(file);
        const JpegPlanes whole = decodeWhole(alone);
        // What stands before it looks like a photo too.
        file.insert(file.begin(), file.begin(), file.begin() + 1000);
        // The photo begins 1000 bytes into the stream, so its places and those of the stream
        // differ, while the samples must equal those of the photo alone.
        JpegPhoto photo(file, 4, 1000);
        ASSERT_EQ(photo.result, kJpgOk);
        expectAnyOrder(photo, whole, 50);
    }
}

// Building has to come first: asking for the index before gives kJpgNotReady. The bytes are
// copied, so they can be changed and given to another photo.
std::vector<uint8_t> indexOf(JpegPhoto& photo) {
    photo.get<uint32_t>(kJpgDecBuildIndex);
    const auto info = photo.get<JpgIndexInfo>(kJpgDecIndex);
    const auto* bytes = static_cast<const uint8_t*>(info.data);
    return {bytes, bytes + info.size};
}

// Hands back the result instead of checking it, since some tests expect a refusal.
JpgResult load(JpegPhoto& photo, std::vector<uint8_t>& index) {
    return photo.set(kJpgDecIndex, JpgIndexInfo{static_cast<uint32_t>(index.size()), index.data()});
}

TEST(JpegAccess, StoredIndexServesAPhotoWhoseHeadersGrew) {
    for (const std::string name : {"420_640x481", "restarts", "noise"}) {
        std::vector<uint8_t> file = readFixture(name + ".jpg");
        JpegPhoto first(file, 4);
        std::vector<uint8_t> index = indexOf(first);
        JpegPhoto forwards(file);
        const JpegPlanes whole = decodeWhole(forwards);

        // A comment segment: its length of 7 counts its own two bytes and the five letters. Put
        // behind the two bytes that open the file, it moves all that follows by 9 bytes, so an
        // index made before must still find its places.
        const uint8_t comment[] = {0xFF, 0xFE, 0, 7, 'h', 'e', 'l', 'l', 'o'};
        file.insert(file.begin() + 2, std::begin(comment), std::end(comment));
        JpegPhoto second(file);
        ASSERT_EQ(load(second, index), kJpgOk);
        expectAnyOrder(second, whole, 100);
    }
}

// Copied bytewise, as a vector of bytes promises no word that may be read through a pointer. The
// order of bytes is the processor's.
uint32_t wordAt(const std::vector<uint8_t>& bytes, size_t at) {
    uint32_t value;
    std::memcpy(&value, &bytes[at], 4);
    return value;
}

void setWord(std::vector<uint8_t>& bytes, size_t at, uint32_t value) { std::memcpy(&bytes[at], &value, 4); }

// Older indexes can point at the zero stuffed behind a 0xFF, when the MCU before had just used up the 0xFF.
TEST(JpegAccess, PlacesBehindAStuffedByteAreUnderstood) {
    // Places count bits of the file, stuffed zeros included: 16 is the zero behind the first 0xFF
    // and must move on to 24, while the zero at 32 follows 0x34 and is data. The end is 48, where
    // the marker's 0xFF stands.
    uint8_t bytes[] = {0x12, 0xFF, 0x00, 0x34, 0x00, 0x56, 0xFF, 0xD9};
    const MStreamHandle handle = MStreamOpenFromMemoryBlock(bytes, sizeof bytes);
    const jpeg::Stream stream(handle, nullptr);
    constexpr struct {
        const char* why;
        uint64_t from, place;
        uint8_t byte;
    } kCases[] = {
        {"at the stuffed zero", 16, 24, 0x34},
        {"behind it", 24, 24, 0x34},
        {"at the 0xFF", 8, 8, 0xFF},
        {"within the 0xFF", 11, 11, 0xFF},
        {"at a zero that is data", 32, 32, 0x00},
    };
    for (const auto& c : kCases)
        for (const uint32_t window : {1, 2, 3, 100}) {
            jpeg::Memory memory;
            jpeg::EntropyData data;
            ASSERT_TRUE(data.open(memory, stream, window));
            data.start(c.from);
            EXPECT_EQ(data.position(), c.place) << c.why;
            EXPECT_EQ(data.data()[0], c.byte) << c.why;
            data.moveTo(data.end());
            EXPECT_EQ(data.position(), 48u) << c.why;
            EXPECT_EQ(data.nextMarker(), 0xD9) << c.why;
        }
    MStreamClose(handle);
}

TEST(JpegAccess, RefusesAnIndexThatDoesNotFit) {
    const std::vector<uint8_t> file = readFixture("420.jpg");
    JpegPhoto photo(file, 2);
    EXPECT_EQ(zjlJpgDecoderGetProp(photo.decoder, kJpgDecIndex, &photo.param, sizeof(JpgIndexInfo)), kJpgNotReady);
    const std::vector<uint8_t> good = indexOf(photo);
    JpegPhoto forwards(file);
    const JpegPlanes whole = decodeWhole(forwards);
    // Each case spoils one thing in a copy of a good index. Word 4 is the interval; the words at
    // 20 and 24 are neighbouring places, which may not go backwards.
    struct {
        const char* why;
        void (*spoil)(std::vector<uint8_t>& index);
    } constexpr kCases[] = {
        {"too short", [](auto& index) { index.pop_back(); }},
        {"nearly empty", [](auto& index) { index.resize(8); }},
        {"another magic", [](auto& index) { ++index[0]; }},
        {"interval 0", [](auto& index) { setWord(index, 4, 0); }},
        {"another interval", [](auto& index) { setWord(index, 4, 3); }},
        {"backwards", [](auto& index) { setWord(index, 24, wordAt(index, 20) - 1); }},
        {"behind the end of the file", [](auto& index) { setWord(index, index.size() / 10 * 4, 0x7FFFFFFF); }},
    };
    for (const auto& c : kCases) {
        std::vector<uint8_t> index = good;
        c.spoil(index);
        // A new photo for each case, so that nothing of an earlier index remains. After the
        // refusal it must still decode in full.
        JpegPhoto other(file);
        EXPECT_EQ(load(other, index), kJpgUnsupported) << c.why;
        EXPECT_TRUE(decodeWhole(other) == whole) << "without it the photo is still read";
    }
}

TEST(JpegAccess, IndexTakesNoMoreMemoryThanAllowed) {
    // 640 by 481 samples make 40 by 31 MCUs. The budget of 2480 holds 31 * 8 = 248 entries at ten
    // bytes each; a budget of 1 still gives one entry for each of the 31 rows.
    constexpr struct {
        const char* why;
        uint32_t budget, entriesPerRow;
    } kCases[] = {
        {"one entry a row is the least", 1, 1},
        {"as many as fit", 31 * 10 * 8, 8},
        {"never more than MCUs", 1 << 20, 40},
    };
    for (const auto& c : kCases) {
        JpegPhoto photo(readFixture("420_640x481.jpg"));
        ASSERT_EQ(photo.set(kJpgDecIndexMemory, c.budget), kJpgOk);
        EXPECT_EQ(wordAt(indexOf(photo), 8), 31 * c.entriesPerRow) << c.why;
    }
    // Starts with a complete index of interval 8, then allows more memory: the next one must have
    // an entry for every MCU.
    JpegPhoto photo(readFixture("420_640x481.jpg"), 8);
    indexOf(photo);
    ASSERT_EQ(photo.set(kJpgDecIndexMemory, 1u << 20), kJpgOk);
    EXPECT_EQ(wordAt(indexOf(photo), 4), 1u) << "a finer one grows beside a complete one";
}

#ifndef __SANITIZE_ADDRESS__
// Left out under the address sanitizer, which brings its own allocator, so mallinfo2 would not see
// these blocks.
TEST(JpegAccess, ProgressivePhotosNeedLittleMemory) {
    const std::vector<uint8_t> file = readFixture("photo_progressive.jpg");
    const auto held = [] {
        const struct mallinfo2 info = mallinfo2();
        // Large blocks are mapped on their own and counted apart, so both numbers are needed.
        return info.uordblks + info.hblkhd;
    };
    JpegPhoto photo(file);
    JpegPlanes line(4000, 16);
    JpgPlaneSet set = line.set();
    JpgMcuRequest request{kJpgMcuSamples, 250, 0, 187, {&set}};
    ASSERT_EQ(zjlJpgDecoderReadMCUs(photo.decoder, &request), kJpgOk);
    const size_t before = held();
    // Memory is measured by what destroying the decoder gives back; the file and planes are held
    // both times and cancel out. The exchange leaves null in `photo`, so no handle to a destroyed
    // decoder stays there.
    zjlJpgDecoderDestroy(std::exchange(photo.decoder, nullptr));
    EXPECT_LT(before - held(), size_t{2} << 20);
}
#endif

}  // namespace
