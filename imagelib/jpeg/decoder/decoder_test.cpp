/*
 * Drives the decoder through its C entry points with fixture photos: settings, decoding in bands,
 * requests for single MCUs, progress reports, a host's own stream and allocator, and further
 * photos that reuse tables. Several tests take the planes from decodeWhole() as the truth and
 * expect the same samples by another route. Others compare with freshly made planes, which stand
 * for "nothing was written". The order of calls matters, as a decoder goes on from where the last
 * call left it.
 */
#include <set>

#include "testing/fixture.h"
#include "testing/jpeg_photo.h"

// What callers of the core set, get and hand over.

namespace {

TEST(JpegDecoder, ScaleIsADivisor) {
    JpegPhoto photo(readFixture("420_640x481.jpg"));
    ASSERT_EQ(photo.set(kJpgDecScale, uint32_t{8}), kJpgOk);
    // 481 / 8 is 60.1, and 60 lines are expected: what does not fill a whole scaled line is
    // dropped.
    EXPECT_EQ(photo.get<JpgSize>(kJpgDecScaledSize), (JpgSize{80, 60}));
    EXPECT_EQ(photo.set(kJpgDecScale, uint32_t{3}), kJpgBadArgument);
    EXPECT_EQ(photo.set(kJpgDecScale, uint64_t{4}), kJpgBadArgument) << "a value of another size";
    EXPECT_EQ(photo.get<uint32_t>(kJpgDecScale), 8u) << "it stays";
    JpegPhoto dot(readFixture("420_1x1.jpg"));
    ASSERT_EQ(dot.set(kJpgDecScale, uint32_t{8}), kJpgOk);
    // 1 / 8 would round down to 0, but a picture keeps at least one sample each way.
    EXPECT_EQ(dot.get<JpgSize>(kJpgDecScaledSize), (JpgSize{1, 1}));
}

TEST(JpegDecoder, BandsMakeTheWholePicture) {
    for (const std::string name : {"420_640x481", "420_progressive", "440", "gray"})
        for (const int32_t divisor : {1, 4}) {
            JpegPhoto first(readFixture(name + ".jpg")), second(first.bytes);
            const JpegPlanes whole = decodeWhole(first, static_cast<uint32_t>(divisor));
            const auto size = second.get<JpgSize>(kJpgDecSize);
            ASSERT_EQ(second.set(kJpgDecScale, static_cast<uint32_t>(divisor)), kJpgOk);
            JpegPlanes bands(size.width, size.height);
            const int chroma = name == "gray" ? 1 : 2;
            int32_t firstLine = 0, lines = 32;
            // lines goes in as the room for a band and comes out as the lines delivered; 0 ends
            // the loop. y counts lines of the full size: at 1/4, y = 32 starts brightness at row 8
            // and chroma at row 4.
            for (int32_t y = 0; lines > 0; y += lines) {
                uint8_t* planes[3];
                for (int i = 0; i < 3; ++i)
                    planes[i] = bands.pointers[i] + y / divisor / (i ? chroma : 1) * bands.pitches[i];
                lines = 32;
                ASSERT_EQ(zjlJpgDecoderScanlines(second.decoder, planes, bands.pitches, &firstLine, &lines), kJpgOk);
            }
            EXPECT_TRUE(bands == whole) << name << " at 1/" << divisor;
        }
}

TEST(JpegDecoder, NoLinesFollowTheLastMcu) {
    for (const char* name : {"420.jpg", "420_progressive.jpg"}) {
        JpegPhoto photo(readFixture(name));
        JpegPlanes corner(16, 16);
        JpgPlaneSet set = corner.set();
        // 200 x 150 in MCUs of 16 x 16 makes 13 columns and 10 rows, so column 12 of row 9 is the
        // last one.
        JpgMcuRequest last{kJpgMcuSamples, 1, 12, 9, {&set}};
        ASSERT_EQ(zjlJpgDecoderReadMCUs(photo.decoder, &last), kJpgOk);
        // An index with entries still to come.
        ASSERT_EQ(photo.set(kJpgDecIndexMemory, 1000u), kJpgOk);
        JpegPlanes planes(200, 150);
        int32_t firstLine = 0, lines = 150;
        EXPECT_EQ(zjlJpgDecoderScanlines(photo.decoder, planes.pointers, planes.pitches, &firstLine, &lines), kJpgOk);
        EXPECT_TRUE(planes == JpegPlanes(200, 150)) << name;
    }
}

TEST(JpegDecoder, ProgressCanStopIt) {
    for (const char* name : {"420_640x481.jpg", "420_progressive.jpg"}) {
        JpegPhoto photo(readFixture(name));
        int32_t last = -1;
        // The lambda captures nothing, so what it remembers travels through user. last starts at
        // -1, which lets a first report of 0 percent pass the check that reports do not go
        // backwards. Returning non-zero asks the decoder to stop.
        const JpgProgress progress{[](int32_t percent, void* user) -> int32_t {
                                       EXPECT_GE(percent, *static_cast<int32_t*>(user));
                                       *static_cast<int32_t*>(user) = percent;
                                       return percent >= 50;
                                   },
                                   &last};
        ASSERT_EQ(photo.set(kJpgDecProgress, progress), kJpgOk);
        JpegPlanes planes(640, 481);
        int32_t firstLine = 0, lines = 1000;
        EXPECT_EQ(zjlJpgDecoderScanlines(photo.decoder, planes.pointers, planes.pitches, &firstLine, &lines),
                  kJpgStopped);
        EXPECT_GE(last, 50);
        // Reports have to come often enough for the first one at or above 50 to be below 60.
        EXPECT_LT(last, 60);
    }
}

// An application's own stream and memory: neither the platform's streams nor its allocator see them.
struct Host {
    std::vector<uint8_t> file;
    uint32_t place = 0;
    std::set<void*> blocks;
    size_t most = 0;

    // Reads answer with the number of bytes, 0 at the end; tell with the place; seeks with 0 when
    // they worked. An operation it does not know gets 1, like a failed seek.
    static uint32_t access(uint32_t operation, MStreamHandle stream, void* argument) {
        Host& host = *reinterpret_cast<Host*>(stream);
        if (operation == kJpgStreamRead) {
            const auto* bytes = static_cast<JpgStreamBytes*>(argument);
            // place stays within the file, as reads are cut to what is left and seeks beyond the
            // size are refused, so this difference cannot wrap.
            const uint32_t count = std::min(bytes->count, static_cast<uint32_t>(host.file.size()) - host.place);
            std::copy_n(host.file.data() + host.place, count, static_cast<uint8_t*>(bytes->buffer));
            host.place += count;
            return count;
        }
        if (operation == kJpgStreamTell) return host.place;
        if (operation != kJpgStreamSeek) return 1;
        const auto* to = static_cast<JpgStreamPlace*>(argument);
        const auto size = static_cast<int64_t>(host.file.size());
        // Indexed by the origin: start, end or current place. In a file of 1000 bytes, origin 1
        // with offset -10 leads to 990. Signed 64 bits keep a negative result visible for the
        // check below.
        const int64_t from[] = {0, size, host.place};
        const int64_t place = from[to->origin] + to->offset;
        if (place < 0 || place > size) return 1;
        host.place = static_cast<uint32_t>(place);
        return 0;
    }
    static void* allocate(size_t bytes, void* user) {
        Host& host = *static_cast<Host*>(user);
        void* block = malloc(bytes);
        host.blocks.insert(block);
        host.most = std::max(host.most, host.blocks.size());
        return block;
    }
    static void release(void* block, void* user) {
        // erase() gives 1 only for a block that allocate() handed out and that has not come back
        // yet, which catches foreign blocks and double releases.
        EXPECT_EQ(static_cast<Host*>(user)->blocks.erase(block), 1u) << "not one of ours";
        free(block);
    }
};

TEST(JpegDecoder, WorksWithTheHostsOwnStreamAndMemory) {
    for (const char* name : {"420_640x481.jpg", "420_progressive.jpg"}) {
        JpegPhoto usual(readFixture(name));
        const JpegPlanes expected = decodeWhole(usual);
        Host host{usual.bytes, 0, {}, 0};
        JpgDecParam param = {};
        param.stream = reinterpret_cast<MStreamHandle>(&host);
        param.streamAccess = Host::access;
        param.allocate = Host::allocate;
        param.release = Host::release;
        param.allocatorUser = &host;
        JpgDecoderHandle decoder = nullptr;
        ASSERT_EQ(zjlJpgDecoderCreate(&decoder, &param), kJpgOk);
        const auto size = usual.get<JpgSize>(kJpgDecSize);
        JpegPlanes planes(size.width, size.height);
        int32_t firstLine = 0, lines = size.height;
        EXPECT_EQ(zjlJpgDecoderScanlines(decoder, planes.pointers, planes.pitches, &firstLine, &lines), kJpgOk);
        EXPECT_TRUE(planes == expected) << name;
        zjlJpgDecoderDestroy(decoder);
        EXPECT_TRUE(host.blocks.empty());
        EXPECT_GT(host.most, 0u);
        EXPECT_LE(host.most, 18u);

        // A pool without room: the platform helps out.
        host.place = 0;
        // release is still Host::release, so a block from the platform that wrongly came back to
        // the host would fail its check.
        param.allocate = [](size_t, void*) -> void* { return nullptr; };
        ASSERT_EQ(zjlJpgDecoderCreate(&decoder, &param), kJpgOk);
        zjlJpgDecoderDestroy(decoder);
    }
}

// Previews share one set of tables: each stream brings its frame and its data only.
TEST(JpegDecoder, ReadsFurtherPhotosWithTheTablesItHas) {
    const std::vector<uint8_t> file = readFixture("420.jpg");
    JpegPhoto photo(file);
    const JpegPlanes expected = decodeWhole(photo);
    // A plain search for two bytes, not a walk over segments. Each later search starts at the
    // previous find, which keeps frame, tables and scan in file order.
    const auto marker = [&](auto from, uint8_t code) {
        const uint8_t bytes[] = {0xFF, code};
        return std::search(from, file.end(), bytes, bytes + 2);
    };
    const auto frame = marker(file.begin(), 0xC0);
    const auto tables = marker(frame, 0xC4);
    const auto scan = marker(tables, 0xDA);
    std::vector<uint8_t> bare(frame, tables);
    bare.insert(bare.end(), scan, file.end());

    const auto read = [&](std::vector<uint8_t> other, JpegPlanes& planes) {
        const MStreamHandle stream = MStreamOpenFromMemoryBlock(other.data(), static_cast<uint32_t>(other.size()));
        int32_t firstLine = 0, lines = 150;
        const JpgResult result =
            zjlJpgDecoderDefaultScanlines(photo.decoder, planes.pointers, planes.pitches, &firstLine, &lines, stream);
        MStreamClose(stream);
        return result;
    };
    for (int round = 0; round < 3; ++round) {
        JpegPlanes planes(200, 150);
        EXPECT_EQ(read(bare, planes), kJpgOk);
        EXPECT_TRUE(planes == expected) << "round " << round;
    }
    std::vector<uint8_t> larger = bare;
    // Byte 5 is the high byte of the height, behind marker, length and precision: 150 becomes 256
    // + 150 = 406.
    larger[5] = 1;
    JpegPlanes untouched(200, 150);
    EXPECT_EQ(read(larger, untouched), kJpgBadData) << "it would not fit the planes";
    EXPECT_EQ(read(file, untouched), kJpgBadData) << "a start of its own";
    EXPECT_TRUE(untouched == JpegPlanes(200, 150));
}

TEST(JpegDecoder, RefusesMcusThatAreNotThere) {
    for (const char* name : {"420.jpg", "420_progressive.jpg"}) {
        JpegPhoto photo(readFixture(name));
        JpegPlanes planes(200, 150);
        JpgPlaneSet set = planes.set();
        // The photo has 13 x 10 = 130 MCUs. The cases are one column or row too far, negative
        // places and counts, one MCU more than there are, and a run of 2 that starts on the last
        // one.
        constexpr struct {
            int32_t count, column, row;
        } kCases[] = {{1, 13, 0}, {1, 0, 10}, {1, -1, 0}, {1, 0, -1}, {131, 0, 0}, {2, 12, 9}, {-1, 0, 0}};
        for (const auto& c : kCases) {
            JpgMcuRequest request{kJpgMcuSamples, c.count, c.column, c.row, {&set}};
            EXPECT_EQ(zjlJpgDecoderReadMCUs(photo.decoder, &request), kJpgBadArgument);
        }
        JpgMcuRequest nowhere{kJpgMcuSamples, 1, 0, 0, {nullptr}};
        EXPECT_EQ(zjlJpgDecoderReadMCUs(photo.decoder, &nowhere), kJpgBadArgument);
        EXPECT_TRUE(planes == JpegPlanes(200, 150));
    }
}

}  // namespace
