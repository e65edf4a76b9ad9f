/*
 * Runs the decoder on PNG files built in memory and checks error codes, properties, pixels,
 * checksums and the use of memory. Core wraps one decoder with its stream and its file, and passes
 * it Memory as allocator, so that a test can count bytes or let allocations fail. Memory's
 * counters are static and shared by all tests: whoever lowers `allowed` has to restore it, and a
 * peak is measured from a fresh start of `most`.
 */
#include <gtest/gtest.h>
#include <zlib.h>

#include <map>

#include "imagelib/png/decoder.h"
#include "imagelib/png/test_pictures.h"

namespace {

// The heap, counted.
struct Memory {
    static inline std::map<void*, size_t> blocks;
    static inline size_t now = 0, most = 0;
    static inline int allowed = INT32_MAX;  // allocations that still succeed

    static void* allocate(size_t bytes) {
        // With `allowed` at 2, two allocations succeed and the third gives null, as do those after
        // it.
        if (allowed-- <= 0) return nullptr;
        void* const block = MMemAlloc(nullptr, bytes);
        blocks[block] = bytes;
        now += bytes;
        most = std::max(most, now);
        return block;
    }
    static void release(void* block) {
        // The size comes from the map, since a release names only the block. A block that didn't
        // come from allocate, or was released before, makes at() throw.
        now -= blocks.at(block);
        blocks.erase(block);
        MMemFree(nullptr, block);
    }
};

// Owns everything a decoder needs for its lifetime. m_file has to be declared before m_stream,
// because members are initialised in the order of their declaration and the stream is opened on
// m_file's bytes.
class Core {
public:
    explicit Core(const Bytes& file)
        : m_file(file), m_stream(MStreamOpenFromMemoryBlock(m_file.data(), static_cast<uint32_t>(m_file.size()))) {
        const ZMCPngCreateInfo info = {m_stream, Memory::allocate, Memory::release};
        // A failure is only noted here, not reported, because many tests expect one and then ask
        // for the error code.
        created = ZMC_PNG_DecoderCreate(&m_decoder, &info) == 0;
    }
    ~Core() {
        // The decoder goes before the stream whose handle it holds. This also serves after a
        // failed creation, when m_decoder is either null or a decoder with an error.
        ZMC_PNG_DecoderDestroy(&m_decoder);
        MStreamClose(m_stream);
    }
    // A copy would destroy the same decoder and close the same stream a second time.
    Core(const Core&) = delete;

    template <class Value = uint32_t>
    Value get(uint32_t id) const {
        Value value{};
        EXPECT_EQ(ZMC_PNG_DecoderGetProp(m_decoder, id, &value, sizeof value), 0u) << id;
        return value;
    }
    uint32_t set(uint32_t id, uint32_t value) {
        EXPECT_EQ(ZMC_PNG_DecoderSetProp(m_decoder, id, &value, sizeof value), 0u) << id;
        return value;
    }
    uint32_t line(uint8_t* row) {
        const int32_t number = m_line++;
        return ZMC_PNG_DecoderScanline(m_decoder, &row, 0, &number);
    }
    ZMCPngHandle handle() const { return m_decoder; }

    bool created;

private:
    Bytes m_file;
    MStreamHandle m_stream;
    ZMCPngHandle m_decoder = nullptr;
    int32_t m_line = 0;
};

// The 13 data bytes of an IHDR chunk: width and height with the high byte first, then five single
// bytes, of which compression and filter method stay 0. A width of 4 becomes 0, 0, 0, 4.
Bytes header(uint32_t width, uint32_t height, uint8_t depth, uint8_t type, uint8_t interlace = 0) {
    Bytes data;
    for (const uint32_t value : {width, height})
        for (int shift = 24; shift >= 0; shift -= 8) data.push_back(static_cast<uint8_t>(value >> shift));
    for (const uint8_t value : {depth, type, uint8_t{0}, uint8_t{0}, interlace}) data.push_back(value);
    return data;
}

TEST(PngChunks, DecideWhetherThereIsAPicture) {
    const PngChunk rgb = {"IHDR", header(4, 4, 8, 2)}, indexed = {"IHDR", header(4, 4, 8, 3)};
    const PngChunk palette = {"PLTE", Bytes(6)}, data = {"IDAT", Bytes(10)}, end = {"IEND", {}};
    struct Case {
        const char* why;
        std::vector<PngChunk> chunks;
        // Independent of `created`: some files are refused without an error code, and a palette
        // picture without palette is accepted with one.
        uint32_t error;
        bool created = false;
    };
    // The widest picture has 0x1FFFFF7E columns. At 1 bit a row takes 67108848 bytes, 16 less than
    // kMostRowBytes. One column more needs no more bytes, so it is the width itself that gets
    // refused. At 64 bits a pixel the row would take 4294966256 bytes, which fails without an
    // error code.
    const Case cases[] = {
        {"a picture", {rgb, data}, png::kNoError, true},
        {"no header", {data}, png::kNoHeaderChunk},
        {"a short header", {{"IHDR", Bytes(12)}, data}, png::kBadHeaderChunk},
        {"two headers", {rgb, rgb, data}, png::kBadHeaderChunk},
        {"no width", {{"IHDR", header(0, 4, 8, 2)}, data}, png::kBadHeader},
        {"a negative height", {{"IHDR", header(4, 0x80000000, 8, 2)}, data}, png::kBadHeader},
        {"colours of 4 bits", {{"IHDR", header(4, 4, 4, 2)}, data}, png::kBadHeader},
        {"a palette for 16 bits", {{"IHDR", header(4, 4, 16, 3)}, data}, png::kBadHeader},
        {"3 bits", {{"IHDR", header(4, 4, 3, 0)}, data}, png::kBadHeader},
        {"an unknown interlace method", {{"IHDR", header(4, 4, 8, 2, 2)}, data}, png::kBadHeader},
        {"the widest picture", {{"IHDR", header(0x1FFFFF7E, 4, 1, 0)}, data}, png::kNoError, true},
        {"one column more", {{"IHDR", header(0x1FFFFF7F, 4, 1, 0)}, data}, png::kBadHeader},
        {"rows of gigabytes", {{"IHDR", header(0x1FFFFF7E, 4, 16, 6)}, data}, png::kNoError},
        {"the end at once", {rgb, end}, png::kUnexpectedEnd},
        {"nothing more", {rgb}, png::kNoError},
        {"a palette picture without palette", {indexed, data}, png::kNoPalette, true},
        {"a palette too early", {palette, rgb, data}, png::kPaletteBeforeHeader},
        {"two palettes", {indexed, palette, palette, data}, png::kPaletteTwice},
        {"a palette of 7 bytes", {indexed, {"PLTE", Bytes(7)}, data}, png::kBadPalette},
        {"a useless palette of 7 bytes", {rgb, {"PLTE", Bytes(7)}, data}, png::kNoError, true},
        {"a background too early", {{"bKGD", Bytes(6)}, rgb, data}, png::kBackgroundBeforeHeader},
        {"a gamma too early", {{"gAMA", Bytes(4)}, rgb, data}, png::kGammaBeforeHeader},
        {"transparency too early", {{"tRNS", Bytes(6)}, rgb, data}, png::kTransparencyBeforeHeader},
        {"a resolution too early", {{"pHYs", Bytes(9)}, rgb, data}, png::kResolutionBeforeHeader},
        {"significant bits too early", {{"sBIT", Bytes(3)}, rgb, data}, png::kSignificantBitsBeforeHeader},
        {"chunks of other lengths", {rgb, {"tRNS", Bytes(5)}, {"bKGD", Bytes(1)}, {"pHYs", {}}, data}, 0, true},
        {"an unknown chunk", {rgb, {"abCd", Bytes(5)}, data}, png::kNoError, true},
        {"an unknown critical chunk", {rgb, {"AXCD", Bytes(5)}, data}, png::kNoError},
        {"an unknown critical chunk in the place of another", {rgb, {"ARCD", Bytes(5)}, data}, png::kNoError, true},
        {"a name that is none", {rgb, {"a1CD", Bytes(5)}, data}, png::kNoError},
    };
    for (const Case& c : cases) {
        const Core core(joinPng(c.chunks));
        EXPECT_EQ(core.created, c.created) << c.why;
        EXPECT_EQ(core.get(png::kErrorCode), c.error) << c.why;
    }

    Bytes endless = joinPng({rgb, {"tEXt", Bytes(5)}, data});
    // Offset 33 is the length field of the tEXt chunk: 8 bytes of signature come before it, and 25
    // of IHDR, made of length, type, 13 data bytes and checksum. The length becomes 0xFFFFFFFF.
    std::fill_n(endless.begin() + 8 + 25, 4, uint8_t{0xFF});
    EXPECT_FALSE(Core(endless).created) << "a chunk of 4 GB";
    EXPECT_EQ(Core(Bytes{'G', 'I', 'F', '8', '9', 'a', 0, 0}).get(png::kErrorCode), png::kNoSignature);
    // Shorter than the signature, though its one byte is right.
    EXPECT_FALSE(Core(Bytes{0x89}).created);
}

TEST(PngChunks, GiveResolutionGammaAndBackground) {
    struct Case {
        const char* why;
        std::vector<PngChunk> chunks;
        int32_t across, down;
    };
    // Results are pixels per metre, cut off and not rounded: 96 / 0.0254 is 3779.5 and gives 3779,
    // 72 / 0.0254 is 2834.6 and gives 2834. In the last case the 0 for the vertical direction
    // falls back to the 96 per inch.
    const Case cases[] = {
        {"96 pixels per inch without any", {}, 3779, 3779},
        {"per metre", {{"pHYs", {0, 0, 0x0B, 0x13, 0, 0, 0x0B, 0x14, 1}}}, 2835, 2836},
        {"per inch", {{"pHYs", {0, 0, 0, 72, 0, 0, 0, 0, 0}}}, 2834, 3779},
    };
    for (const Case& c : cases) {
        std::vector<PngChunk> chunks = c.chunks;
        // The header goes in front of the case's own chunks, since a pHYs before it would be an
        // error. IDAT comes last because creation stops at the first image data; its zeros are
        // never unpacked here.
        chunks.insert(chunks.begin(), {"IHDR", header(7, 5, 2, 0)});
        chunks.push_back({"gAMA", {0, 0, 0xB1, 0x8F}});
        chunks.push_back({"bKGD", {0, 2}});
        chunks.push_back({"IDAT", Bytes(10)});
        const Core core(joinPng(chunks));
        const auto info = core.get<MBitmapInfoHeader>(png::kInfoHeader);
        EXPECT_EQ(info.horizontalResolution, c.across) << c.why;
        EXPECT_EQ(info.verticalResolution, c.down) << c.why;
        EXPECT_EQ(info.width, 7);
        // 7 times 5, so a byte for each pixel and no padding: rows filled up to 8 bytes would give
        // 40.
        EXPECT_EQ(info.imageSize, 35u);
        EXPECT_EQ(info.colorsUsed, 4u);
        EXPECT_EQ(core.get(png::kGamma), 45455u);
        // The 2-bit grey 2 is spread over 8 bits: 2 * 255 / 3 = 170.
        EXPECT_EQ(core.get<png::Background>(png::kBackground).color, (png::Samples{170, 170, 170, 170}));
    }
}

TEST(PngCore, KeepsTransparentPixelsWhenAsked) {
    for (const PngKind kind : {PngKind{2, 8}, PngKind{3, 4}, PngKind{4, 8}, PngKind{6, 8}, PngKind{0, 8}}) {
        // Only the types without an alpha channel, those below 4, ask for transparency of another
        // kind.
        const Bytes file = writePng({.kind = kind, .width = 20, .height = 1, .transparency = kind.colorType < 4});
        const Bytes pixels = readWithLibpng(file);
        Core core(file);
        core.set(png::kOutputOrder, png::kBgr);
        core.set(png::kKeepTransparency, 1);
        Bytes row(60);
        ASSERT_EQ(core.line(row.data()), 0u);
        for (size_t i = 0; i < 20; ++i)
            EXPECT_EQ(std::memcmp(&row[i * 3], &pixels[i * 4], 3), 0) << kind.colorType << " at " << i;
    }
}

TEST(PngCore, MemoryDoesNotGrowWithThePicture) {
    constexpr uint32_t kWidth = 4000, kHeight = 3000;
    // Each row is a filter byte of 0 and 12000 bytes of black, 36003000 bytes in all, far above
    // the limits below.
    Bytes rows((kWidth * 3 + 1) * kHeight, 0);
    uLongf size = compressBound(rows.size());
    Bytes packed(size);
    compress2(packed.data(), &size, rows.data(), rows.size(), 1);
    packed.resize(size);

    Memory::most = Memory::now;
    {
        Core core(joinPng({{"IHDR", header(kWidth, kHeight, 8, 2)}, {"IDAT", packed}}));
        // Two line buffers of 12000 bytes would already go beyond this, so creation has to leave
        // them for later.
        EXPECT_LT(Memory::most, 16384u) << "for a look at the size";
        core.set(png::kOutputOrder, png::kBgra);
        Bytes row(kWidth * 4);
        for (uint32_t y = 0; y < kHeight; ++y) ASSERT_EQ(core.line(row.data()), 0u);
        EXPECT_LT(Memory::most, 1000000u);
    }
    EXPECT_EQ(Memory::now, 0u);
}

// Allows one allocation more in each round until a row succeeds, so that each allocation on the
// way fails once. `result` starts at 1 only to enter the loop.
TEST(PngCore, AnswersWhenMemoryIsShort) {
    const Bytes file = writePng({.kind = {2, 16}, .width = 40, .height = 2});
    Bytes row(160);
    uint32_t result = 1;
    int needed = 0;
    for (; result && needed < 20; ++needed) {
        Memory::allowed = needed;
        Core core(file);
        if (!core.created) continue;
        core.set(png::kOutputOrder, png::kBgra);
        result = core.line(row.data());
        EXPECT_TRUE(result == 0 || result == 0x8000);
        // A decoder that failed has to repeat its answer. One that succeeded has used up its last
        // allowed allocation, so the second row must manage without another.
        EXPECT_EQ(core.line(row.data()), result) << "after " << needed;
    }
    // The count goes up once more after the success, so this asks for at least 4 allocations.
    EXPECT_GT(needed, 4);
    EXPECT_EQ(result, 0u);
    EXPECT_EQ(Memory::now, 0u);
    Memory::allowed = INT32_MAX;
}

TEST(PngCore, TakesAnotherPalette) {
    Core core(writePng({.kind = {3, 8}, .width = 30, .height = 1}));
    png::PaletteEntry palette[256];
    // Blue equals the index, which makes each entry different; the other bytes are fixed, and
    // alpha is 3 to show that it is passed on.
    for (int i = 0; i < 256; ++i) palette[i] = {static_cast<uint8_t>(i), 1, 2, 3};
    png::Zmc_SetPalette(palette, 256, *core.handle());
    core.set(png::kOutputOrder, png::kBgra);
    Bytes row(120);
    ASSERT_EQ(core.line(row.data()), 0u);
    // At 8 bits each sample is a whole byte and thus the palette index itself. PaletteEntry has
    // the byte order of kBgra, so all 4 bytes can be compared at once.
    for (size_t i = 0; i < 30; ++i) EXPECT_EQ(std::memcmp(&row[i * 4], &palette[core.handle()->row.samples[i]], 4), 0);
}

TEST(PngChunks, HaveChecksums) {
    for (const bool good : {true, false})
        for (const char* type : {"IDAT", "tEXt"}) {
            // The decoder stands at the data of the first chunk.
            const Bytes data(20000, 0x5A);
            Bytes file = joinPng({{"IHDR", header(4, 4, 8, 2)}, {"IDAT", data}});
            const uLong named = crc32(0, reinterpret_cast<const Bytef*>(type), 4);
            // The checksum covers the type and then the data. Adding !good makes it wrong by
            // exactly 1 in the bad case.
            const uLong sum = crc32(named, data.data(), static_cast<uInt>(data.size())) + !good;
            for (size_t i = 0; i < 4; ++i) file[file.size() - 4 + i] = static_cast<uint8_t>(sum >> (24 - 8 * i));
            const Core core(file);
            png::Decoder& decoder = *core.handle();
            // Only the decoder's copy of the type changes, while the file still says IDAT. The new
            // type then has to go into the checksum ahead of the data.
            std::memcpy(decoder.chunkType, type, 4);
            png::Zm_Crc_Caculate(decoder, decoder.chunkType, 4);
            EXPECT_EQ(png::Zm_Crc_Skip(decoder, decoder.chunkLeft), 1);
            // A small first letter marks a chunk that a decoder may do without, so a wrong
            // checksum is recorded for IDAT but not for tEXt.
            EXPECT_EQ(decoder.error, good || type[0] == 't' ? png::kNoError : png::kBadChecksum);
        }
}

}  // namespace
