/*
 * Compares the decoder, driven through PngComponent, with libpng and with results computed here
 * from the PNG rules. Most tests write a picture from a PngRecipe, decode it and compare bytes;
 * 32-bit pixels are checked against libpng first, and the other orders are then derived from them.
 * Later tests cut, damage or pad the compressed data and check which lines still arrive and which
 * code follows. The last two run random call sequences and mutated files against buffers from
 * GuardedBlock, where the point is that nothing is written out of bounds.
 */
#include "imagelib/png/png.h"

#include <gtest/gtest.h>
#include <zlib.h>

#include "imagelib/png/test_pictures.h"
#include "testing/guard.h"
#include "testing/mutate.h"

namespace {

// Names the failing combination, since the assertions sit deep inside nested loops. Compression
// level and strategy are not part of the text, so tests that vary those must report them
// themselves.
std::string describe(const PngRecipe& r) {
    return "type " + std::to_string(r.kind.colorType) + " depth " + std::to_string(r.kind.bitDepth) + " size " +
           std::to_string(r.width) + "x" + std::to_string(r.height) + (r.interlaced ? " interlaced" : "") +
           (r.transparency ? " transparency" : "") + (r.background ? " background" : "") + " filters " +
           std::to_string(r.filters);
}

// Alpha channels leave no place for a transparent colour.
bool canHaveTransparency(PngKind kind) { return kind.colorType < 4; }

TEST(PngDecoder, PixelsEqualLibpng) {
    // Widths 1 to 9 cover rows that end within a byte at low bit depths, and interlaced pictures
    // so narrow that some passes hold no pixels: the second pass starts at column 4, so a width of
    // 4 leaves it empty. With 257 pixels of 1 bit, a row has 33 bytes and uses a single bit of the
    // last.
    for (const PngKind kind : kPngKinds)
        for (const bool interlaced : {false, true})
            for (const uint32_t width : {1, 2, 3, 4, 5, 6, 7, 8, 9, 257})
                for (const int filter :
                     {PNG_FILTER_NONE, PNG_FILTER_SUB, PNG_FILTER_UP, PNG_FILTER_AVG, PNG_FILTER_PAETH})
                    for (const bool transparency : {false, true}) {
                        // Of 16 bits this decoder compares the high byte alone.
                        if (transparency && (!canHaveTransparency(kind) || kind.bitDepth == 16)) continue;
                        const PngRecipe recipe = {.kind = kind,
                                                  .width = width,
                                                  .height = 11,
                                                  .interlaced = interlaced,
                                                  .filters = filter,
                                                  .transparency = transparency};
                        const Bytes file = writePng(recipe);
                        PngComponent component(file);
                        // The second argument is the size of an output pixel in bytes and must fit
                        // the order, here blue, green, red and alpha.
                        ASSERT_EQ(component.decode(kOldBgra32, 4), readWithLibpng(file)) << describe(recipe);
                    }
}

// The file's background in 8 bits, red first; white without one.
std::array<int, 3> backgroundOf(const Bytes& file) {
    std::array<int, 3> color = {255, 255, 255};
    Bytes palette;
    const std::vector<PngChunk> chunks = splitPng(file);
    // The first chunk is IHDR: width and height take 8 bytes, then come bit depth and colour type.
    const int depth = chunks[0].data[8], type = chunks[0].data[9];
    for (const PngChunk& chunk : chunks) {
        // PLTE stands before bKGD in a PNG file, so the palette is known by the time an index has
        // to be looked up.
        if (chunk.type == "PLTE") palette = chunk.data;
        if (chunk.type != "bKGD") continue;
        for (int i = 0; i < 3; ++i) {
            if (type == 3) {
                // For palette pictures bKGD holds one index, and PLTE has three bytes for each
                // entry, red first. Index 2 therefore reads bytes 6, 7 and 8.
                color[i] = palette[chunk.data[0] * 3 + i];
            } else if (depth == 16) {
                // Colour pictures store three big-endian samples in 6 bytes, grey ones a single
                // sample in 2 bytes, which then serves for red, green and blue alike. Of 16 bits
                // the high byte counts.
                color[i] = chunk.data[chunk.data.size() == 6 ? i * 2 : 0];
            } else {
                // Below 16 bits the value sits in the low byte of its pair and is stretched to 8
                // bits: 9 at depth 4 becomes 9 * 255 / 15 = 153.
                color[i] = chunk.data[chunk.data.size() == 6 ? i * 2 + 1 : 1] * 255 / ((1 << depth) - 1);
            }
        }
    }
    return color;
}

TEST(PngDecoder, OtherOrdersFollowFromPixelsAndBackground) {
    for (const PngKind kind : kPngKinds)
        for (const bool interlaced : {false, true})
            for (const bool background : {false, true})
                for (const bool transparency : {false, true}) {
                    if (transparency && !canHaveTransparency(kind)) continue;
                    const PngRecipe recipe = {.kind = kind,
                                              .width = 43,
                                              .height = 19,
                                              .interlaced = interlaced,
                                              .transparency = transparency,
                                              .background = background};
                    const Bytes file = writePng(recipe);
                    const std::array<int, 3> behind = backgroundOf(file);
                    // The 32-bit pixels keep their alpha and are not blended, so the expected
                    // bytes of the four other orders can be worked out from them and the
                    // background.
                    const Bytes pixels = PngComponent(file).decode(kOldBgra32, 4);
                    Bytes rgb, bgr, rgb565, bgr565;
                    for (size_t i = 0; i < pixels.size(); i += 4) {
                        const int alpha = pixels[i + 3];
                        int color[3];
                        // Index 2 - c turns the stored blue, green, red into red first. The
                        // division truncates as mix() in pixels.h does: sample 200 with alpha 128
                        // over 255 gives 57985 / 255 = 227. Rounding here would break the exact
                        // comparisons below.
                        for (int c = 0; c < 3; ++c)
                            color[c] = (pixels[i + 2 - c] * alpha + (255 - alpha) * behind[c]) / 255;
                        const auto [red, green, blue] = color;
                        // Red 255, green 128, blue 0 give 31 << 11 | 32 << 5 = 0xFC00 with red on
                        // top, and 0x041F with blue on top. The low byte is stored first, and the
                        // casts below cut off the rest.
                        const int redHigh = red >> 3 << 11 | green >> 2 << 5 | blue >> 3;
                        const int blueHigh = blue >> 3 << 11 | green >> 2 << 5 | red >> 3;
                        for (const int value : {red, green, blue}) rgb.push_back(static_cast<uint8_t>(value));
                        for (const int value : {blue, green, red}) bgr.push_back(static_cast<uint8_t>(value));
                        for (const int value : {redHigh, redHigh >> 8}) rgb565.push_back(static_cast<uint8_t>(value));
                        for (const int value : {blueHigh, blueHigh >> 8}) bgr565.push_back(static_cast<uint8_t>(value));
                    }
                    ASSERT_EQ(PngComponent(file).decode(kOldRgb24, 3), rgb) << describe(recipe);
                    ASSERT_EQ(PngComponent(file).decode(kOldBgr24, 3), bgr) << describe(recipe);
                    ASSERT_EQ(PngComponent(file).decode(kOldRgb565, 2), rgb565) << describe(recipe);
                    ASSERT_EQ(PngComponent(file).decode(kOldBgr565, 2), bgr565) << describe(recipe);

                    // libpng 1.6 puts unscaled backgrounds behind grey pixels of less than 8 bits that equal a colour
                    // key, and compares all 16 bits of a key.
                    const bool key = transparency && kind.colorType != PNG_COLOR_TYPE_PALETTE;
                    // This skips only the comparison with libpng; the four exact checks above have
                    // already run for the recipe.
                    if (key && (kind.bitDepth == 16 || (kind.bitDepth < 8 && background))) continue;
                    // With the second argument the helper's result is compared as three bytes per
                    // pixel, blue first, so it is set against `bgr`. A small tolerance is allowed
                    // because the two blend with different rounding, and 16-bit samples get one
                    // step more.
                    const Bytes theirs = readWithLibpng(file, true);
                    ASSERT_EQ(theirs.size(), bgr.size());
                    for (size_t i = 0; i < bgr.size(); ++i)
                        ASSERT_NEAR(theirs[i], bgr[i], kind.bitDepth == 16 ? 2 : 1) << describe(recipe) << " at " << i;
                }
}

TEST(PngDecoder, NativeLinesAreTheFilesOwnSamples) {
    for (const PngKind kind : kPngKinds) {
        // Samples of 16 bits count as 8, as in Zmc_CreateImage. What remains below 24 is grey or
        // palette pixels of 1 to 8 bits, and grey with alpha at 16.
        const int bits = std::min(kind.bitDepth, 8) * kind.channels();
        if (bits >= 24) continue;  // those start in an order of their own
        for (const bool interlaced : {false, true}) {
            const Bytes file = writePng({.kind = kind, .width = 45, .height = 9, .interlaced = interlaced});
            PngComponent component(file);
            // Read before any colour is set, so this is the order the component picks by itself
            // for the file.
            EXPECT_EQ(component.get(kPropSourceColor), bits == 16  ? kOldGrayAlpha16
                                                       : bits == 8 ? kOldIndex8
                                                       : bits == 4 ? kOldIndex4
                                                       : bits == 2 ? kOldIndex2
                                                                   : kOldIndex1);
            // Rows are packed and rounded up to whole bytes, without padding to 4: 45 pixels take
            // 6 bytes at 1 bit, 12 at 2 bits and 23 at 4 bits.
            const size_t rowBytes = (45 * bits + 7) / 8;
            Bytes lines(rowBytes * 9);
            ASSERT_EQ(component.decode(lines.data(), static_cast<int32_t>(rowBytes)), 0u);
            // Through the palette the samples must give the finished picture.
            uint8_t palette[256][4];
            // The palette has blue, green, red and alpha for each entry, the same layout as the
            // pixels from libpng, so four bytes can be compared at once.
            ASSERT_EQ(component.table().GetProp(component.handle(), kPropPalette, palette, sizeof palette), 0u);
            const Bytes pixels = readWithLibpng(file);
            for (size_t y = 0, i = 0; y < 9; ++y)
                for (size_t x = 0; x < 45; ++x, i += 4) {
                    const uint8_t* row = &lines[y * rowBytes];
                    if (bits == 16) {
                        // Grey comes first and alpha second. Blue stands for the grey level here,
                        // as the three colours of a grey pixel are equal.
                        ASSERT_EQ(row[x * 2], pixels[i]);
                        ASSERT_EQ(row[x * 2 + 1], pixels[i + 3]);
                        continue;
                    }
                    const size_t at = x * bits;
                    // Samples fill a byte from its highest bit down. For x = 5 at 2 bits, `at` is
                    // 10: byte 1, shifted right by 8 - 2 - 2 = 4, masked with 3.
                    const size_t sample = row[at / 8] >> (8 - bits - at % 8) & ((1 << bits) - 1);
                    ASSERT_EQ(std::memcmp(palette[sample], &pixels[i], 4), 0) << bits << " bits at " << x << "," << y;
                }
        }
    }
}

TEST(PngDecoder, TheCutOfTheFileDoesNotMatter) {
    for (const bool interlaced : {false, true}) {
        PngRecipe recipe = {.kind = {6, 8}, .width = 61, .height = 50, .interlaced = interlaced};
        const Bytes whole = writePng(recipe);
        const Bytes expected = readWithLibpng(whole);
        // Pieces of one byte put a chunk border at every place in the stream: within the zlib
        // header, within a code and within a row. The larger sizes let a piece hold many codes.
        for (const size_t piece : {1, 2, 11, 100, 4095}) {
            const Bytes cut = withImageData(whole, imageDataOf(whole), piece);
            // Bands of 16 do not divide the 50 rows, so the last band of the plain picture has
            // only 2 left. INT32_MAX asks for far more lines than there are.
            for (const int32_t band : {1, 16, INT32_MAX})
                ASSERT_EQ(PngComponent(cut).decode(kOldBgra32, 4, band), expected) << piece << " " << band;
        }
        // Level 0 gives stored blocks, Z_FIXED the fixed codes and the other strategies different
        // mixes of literals and matches. Compression must not change pixels, so one `expected`
        // serves for all these files.
        for (recipe.level = 0; recipe.level < 10; recipe.level += 3)
            for (const int strategy : {Z_DEFAULT_STRATEGY, Z_FILTERED, Z_HUFFMAN_ONLY, Z_RLE, Z_FIXED}) {
                recipe.strategy = strategy;
                ASSERT_EQ(PngComponent(writePng(recipe)).decode(kOldBgra32, 4), expected) << strategy;
            }
    }
}

// A smaller output takes single pixels, by the position's quotient in double precision.
TEST(PngDecoder, SmallerOutputTakesSinglePixels) {
    struct Case {
        const char* why;
        __tag_size wanted, expected;
    };
    // The smaller of the two ratios wins and the other side is truncated: 99 by 21 is held to 21 /
    // 70 = 0.3, which gives a width of 30. For 2 by 2 the ratio is 0.02, so the height is 70 *
    // 0.02 = 1.4 and becomes 1.
    constexpr Case kCases[] = {
        {"half shows every other pixel", {50, 35}, {50, 35}},
        {"the proportions stay", {50, 1000}, {50, 35}},
        {"the lower side decides", {99, 21}, {30, 21}},
        {"at least one pixel", {0, 0}, {1, 1}},
        {"a single line", {2, 2}, {2, 1}},
        {"never larger than the picture", {1000, 1000}, {100, 70}},
    };
    for (const Case& c : kCases)
        for (const bool interlaced : {false, true})
            for (const PngKind kind : {PngKind{2, 8}, PngKind{3, 2}, PngKind{0, 16}}) {
                const Bytes file = writePng({.kind = kind, .width = 100, .height = 70, .interlaced = interlaced});
                PngComponent component(file);
                __tag_size size = c.wanted;
                // SetProp writes the size it really chose back into the caller's variable, and the
                // rest of the test works with that one.
                ASSERT_EQ(component.table().SetProp(component.handle(), kPropOutputSize, &size, sizeof size), 0u);
                ASSERT_EQ(size, c.expected) << c.why;
                const Bytes source = readWithLibpng(file);
                Bytes expected;
                for (int y = 0; y < size.cy; ++y)
                    for (int x = 0; x < size.cx; ++x) {
                        // The same steps in double precision as sourcePosition in output.cpp. With
                        // a width of 30 out of 100, column 4 reads 4 / 0.3 = 13.3, so source
                        // column 13. Pixels are picked, not averaged, which is why exact equality
                        // can be asked for.
                        const auto row = static_cast<size_t>(y / (size.cy / 70.0));
                        const auto column = static_cast<size_t>(x / (size.cx / 100.0));
                        const uint8_t* pixel = &source[(row * 100 + column) * 4];
                        expected.insert(expected.end(), pixel, pixel + 4);
                    }
                ASSERT_EQ(component.decode(kOldBgra32, 4, 16), expected) << c.why;
            }
}

// What a line-by-line reader gets from a damaged file: the lines before the damage, then one code again and again.
struct Outcome {
    int lines = 0;
    uint32_t code = 0;
};

// Reads one line at a time until a call fails. `lines` then counts the good lines and `code` holds
// the answer of the failed call; a code of 0 means that as many lines came as `expected` holds.
Outcome readLines(const Bytes& file, const Bytes& expected, int32_t rowBytes) {
    PngComponent component(file);
    EXPECT_EQ(component.initResult, 0u);
    component.set(kPropColor, kOldBgra32);
    Outcome outcome;
    // The component writes the number of delivered lines back into `count`, so it has to be 1
    // again before the next call.
    for (int32_t count = 1;; ++outcome.lines, count = 1) {
        // The fill pattern shows later whether a failed call wrote into the row.
        Bytes row(static_cast<size_t>(rowBytes), 0x5A);
        if (const uint32_t code = component.lines(row.data(), rowBytes, count)) {
            outcome.code = code;
            EXPECT_EQ(count, 0);
            EXPECT_EQ(row, Bytes(row.size(), 0x5A)) << "a failed line touches nothing";
            for (int again = 0; again < 3; ++again) {
                count = 2;
                // A pitch of 0 puts both requested lines into the same place, so the buffer of a
                // single row is enough even if the call should succeed.
                EXPECT_EQ(component.lines(row.data(), 0, count), code);
            }
            return outcome;
        }
        const size_t at = static_cast<size_t>(outcome.lines * rowBytes);
        // Stops before comparing a line that lies behind the expected picture; such a line is not
        // counted.
        if (at >= expected.size()) return outcome;
        EXPECT_EQ(row, Bytes(&expected[at], &expected[at] + rowBytes)) << outcome.lines;
    }
}

TEST(PngDecoder, LinesBeforeTheDamageAreDelivered) {
    constexpr int kHeight = 40, kRowBytes = 50 * 4;
    // Stored without compression, the place of every row is known.
    const Bytes whole =
        writePng({.kind = {6, 8}, .width = 50, .height = kHeight, .filters = PNG_FILTER_UP, .level = 0});
    const Bytes expected = readWithLibpng(whole);
    const Bytes data = imageDataOf(whole);
    // Holds as long as the image data lies in a single chunk that IEND follows: IEND takes 12
    // bytes and the checksum 4.
    const size_t begin = whole.size() - 12 - 4 - data.size();  // IEND and the checksum stand behind the data
    // Two bytes of zlib header, then five of a stored block: one for the type, two for the length
    // and two for its complement.
    const size_t firstRow = 7;                                 // headers of the stream and of its only block

    for (const int lines : {0, 1, 17, 39}) {
        // A row takes its filter byte and 200 bytes of pixels, so `needed` is where row number
        // `lines` is complete: 7 + 201 * 2 = 409 for lines = 1.
        const size_t needed = firstRow + (kRowBytes + 1) * static_cast<size_t>(lines + 1);
        // The first cut lacks just the last byte of the row, the second leaves nothing of it but
        // the filter byte. In both cases the rows before must come out and the unfinished one must
        // not.
        for (const size_t bytes : {needed - 1, needed - kRowBytes}) {
            const Bytes cut(whole.begin(), whole.begin() + static_cast<ptrdiff_t>(begin + bytes));
            const Outcome outcome = readLines(cut, expected, kRowBytes);
            EXPECT_EQ(outcome.lines, lines);
            EXPECT_EQ(outcome.code, 0x8000u);
        }
        const Bytes part(data.begin(), data.begin() + static_cast<ptrdiff_t>(needed - 1));
        // The same missing byte, but now the file goes on properly after the image data. The
        // decoder can tell this from a file that is cut off, so it answers kImageDataMissing
        // instead of 0x8000.
        const Outcome outcome = readLines(withImageData(whole, part, 100), expected, kRowBytes);
        EXPECT_EQ(outcome.lines, lines);
        EXPECT_EQ(outcome.code, 130u) << "another chunk follows";
    }

    // One block of stored rows, then whatever follows.
    const auto stream = [&](size_t bytes, bool last, const Bytes& rest) {
        // The length of a stored block is written low byte first, followed by its complement.
        // Twelve rows are 2412 bytes, 0x096C, so 6C 09 93 F6. `last` is the bit that marks the
        // final block of the stream.
        const auto low = static_cast<uint8_t>(bytes), high = static_cast<uint8_t>(bytes >> 8);
        Bytes all = {0x78, 1, last, low, high, static_cast<uint8_t>(~low), static_cast<uint8_t>(~high)};
        all.insert(all.end(), data.begin() + firstRow, data.begin() + static_cast<ptrdiff_t>(firstRow + bytes));
        all.insert(all.end(), rest.begin(), rest.end());
        return withImageData(whole, all);
    };
    struct Case {
        const char* why;
        Bytes file;
        int lines;
        uint32_t code;
    };
    constexpr size_t kTwelveLines = (kRowBytes + 1) * 12;
    // What follows the rows decides the code. Bits of 1 announce a block type that deflate does
    // not have, and zeros announce a stored block whose length 0 lacks the complement 0xFFFF; both
    // give kBadStream. A final block that ends too early gives kStreamTooShort, even when 100
    // bytes of the next row were there.
    const Case cases[] = {
        {"the stream ends between two rows", stream(kTwelveLines, true, Bytes(4)), 12, 131},
        {"the stream ends within a row", stream(kTwelveLines + 100, true, Bytes(4)), 12, 131},
        {"a block of an unknown type", stream(kTwelveLines, false, Bytes(20, 0xFF)), 12, 132},
        {"a stored block whose length is damaged", stream(kTwelveLines, false, Bytes(20, 0)), 12, 132},
        {"no zlib stream", withImageData(whole, Bytes(20, 0xFF)), 0, 132},
    };
    for (const Case& c : cases) {
        const Outcome outcome = readLines(c.file, expected, kRowBytes);
        EXPECT_EQ(outcome.lines, c.lines) << c.why;
        EXPECT_EQ(outcome.code, c.code) << c.why;
    }
}

TEST(PngDecoder, ACompletePictureNeedsNothingBehindIt) {
    const Bytes whole = writePng({.kind = {2, 8}, .width = 7, .height = 7, .interlaced = true});
    const Bytes expected = readWithLibpng(whole);
    const Bytes data = imageDataOf(whole);
    // Leaves out the four bytes of the zlib checksum. The pixels are complete without them, so the
    // decoder may not insist on reading that far.
    const Bytes unchecked(data.begin(), data.end() - 4);
    EXPECT_EQ(PngComponent(withImageData(whole, unchecked)).decode(kOldBgra32, 4), expected);
    Bytes spare = data;
    // Bytes behind the end of the zlib stream, spread over several chunks by the piece size of 20,
    // must be ignored as well.
    spare.insert(spare.end(), 50, 0x11);
    EXPECT_EQ(PngComponent(withImageData(whole, spare, 20)).decode(kOldBgra32, 4), expected);
}

TEST(PngDecoder, TheSizeMayChangeOnTheWay) {
    const Bytes file = writePng({.kind = {6, 8}, .width = 40, .height = 30});
    const Bytes expected = readWithLibpng(file);
    PngComponent component(file);
    component.set(kPropColor, kOldBgra32);
    Bytes lines(40 * 4 * 30);
    int32_t count = 20, first = -1;
    ASSERT_EQ(component.lines(lines.data(), 40 * 4, count), 0u);

    ASSERT_EQ(component.set(kPropOutputSize, __tag_size{20, 15}), 0u);
    count = 15;
    ASSERT_EQ(component.lines(lines.data(), 20 * 4, count, &first), 0u);
    EXPECT_EQ(first, 10);
    EXPECT_EQ(count, 5) << "the rest of the picture";
    for (size_t y = 0; y < 5; ++y)
        for (size_t x = 0; x < 20; ++x)
            ASSERT_EQ(std::memcmp(&lines[(y * 20 + x) * 4], &expected[((20 + y * 2) * 40 + x * 2) * 4], 4), 0);
}

TEST(PngDecoder, WithoutAPictureNoLineSucceeds) {
    PngComponent component(Bytes(100, 'x'));
    ASSERT_EQ(component.initResult, 0x8000u);
    uint8_t row[16];
    int32_t count = 1;
    // The exact code is left open; what counts is that the call fails and reports 0 lines.
    EXPECT_NE(component.lines(row, 0, count), 0u);
    EXPECT_EQ(count, 0);
}

// Properties in any order and between bands, and another picture on the way.
TEST(PngDecoder, AnyOrderOfCallsDoesNoHarm) {
    // The first file is no PNG, so a sequence can also start with, or switch to, a picture whose
    // Init fails.
    std::vector<Bytes> files = {Bytes(50, 'x')};
    for (const PngKind kind : kPngKinds)
        for (const bool interlaced : {false, true})
            files.push_back(writePng({.kind = kind, .width = 37, .height = 21, .interlaced = interlaced}));
    constexpr uint32_t kIds[] = {1,      2,      3,      0x1000, 0x1001, 0x1002, 0x1005, 0x1006,
                                 0x1007, 0x1008, 0x100E, 0x1204, 0x1401, 0x1402, 0x7777};
    constexpr uint32_t kColors[] = {kOldBgra32, kOldRgb24, kOldBgr24, kOldRgb565, kOldBgr565, 36, 0};
    // Runs parallel to kColors, so the two must be changed together. Here 0 stands beside values
    // that have no pixel size of their own in this test.
    constexpr size_t kBits[] = {32, 24, 24, 16, 16, 0, 0};

    forEachMutation({Bytes(64, 0)}, 1000, [&](Bytes& seeds) {
        std::seed_seq seed(seeds.begin(), seeds.end());
        // The mutated bytes only seed the generator, so one set of seeds repeats the same sequence
        // of calls.
        std::mt19937 random(seed);
        std::vector<MStreamHandle> streams;
        PngComponent component(files[random() % files.size()]);
        const MDecoderTable& table = component.table();
        // `bits` has to follow the component's pixel size through all steps, because the line
        // buffer below is measured with it. If it fell behind, a correct write could run over the
        // end of the block.
        size_t bits = component.get(kPropBitsPerPixel);
        for (int step = 0; step < 40; ++step) switch (random() % 8) {
                case 0: {
                    Bytes& file = files[random() % files.size()];
                    streams.push_back(MStreamOpenFromMemoryBlock(file.data(), static_cast<uint32_t>(file.size())));
                    // One time in eight Init gets no stream at all. The pixel size is asked for
                    // again afterwards, since the new picture may have another one.
                    table.Init(component.handle(), random() % 8 ? streams.back() : nullptr);
                    bits = component.get(kPropBitsPerPixel);
                    break;
                }
                case 1:
                case 2: {
                    constexpr int32_t kSizes[] = {4, 8, 40, 64, 1024};
                    // The block is exactly as large as the size passed to GetProp, from a single
                    // value to 1024 bytes, the full palette of 256 entries.
                    GuardedBlock value(static_cast<size_t>(kSizes[random() % std::size(kSizes)]));
                    table.GetProp(component.handle(), kIds[random() % std::size(kIds)], value.data(),
                                  static_cast<int32_t>(value.size()));
                    break;
                }
                case 3: {
                    const size_t color = random() % std::size(kColors);
                    // Only an accepted colour changes the pixel size; after a refusal the old one
                    // still holds.
                    if (component.set(kPropColor, kColors[color]) == 0) bits = kBits[color];
                    break;
                }
                case 4: {
                    // Mostly 0 to 49, around the 37 by 21 of the pictures; one time in eight any
                    // 32-bit value, which the cast may turn negative.
                    const auto side = [&] { return static_cast<int32_t>(random() % 8 ? random() % 50 : random()); };
                    component.set(kPropOutputSize, __tag_size{side(), side()});
                    break;
                }
                default: {
                    // The size is read anew each time, as Init and the output size may have
                    // changed since. `count` runs from -1 to 28, and for -1 and 0 the block is
                    // empty, so the component may not write a byte.
                    const __tag_size size = component.get<__tag_size>(kPropOutputSize);
                    const size_t rowBytes = (static_cast<size_t>(size.cx) * bits + 7) / 8;
                    int32_t count = static_cast<int32_t>(random() % 30) - 1;
                    GuardedBlock lines(rowBytes * static_cast<size_t>(std::max(count, 0)));
                    component.lines(lines.data(), static_cast<int32_t>(rowBytes), count);
                }
            }
        // Closed only after the last step, because the component may read from the current stream
        // until then.
        for (MStreamHandle const stream : streams) MStreamClose(stream);
    });
}

// Every order of pixels, half size or full, into rows that end where the memory ends.
TEST(PngDecoder, DamagedFilesDoNoHarm) {
    std::vector<Bytes> samples;
    for (const PngKind kind : kPngKinds)
        for (const bool interlaced : {false, true})
            for (const uint32_t width : {3, 29})
                samples.push_back(writePng({.kind = kind,
                                            .width = width,
                                            .height = 9,
                                            .interlaced = interlaced,
                                            .transparency = canHaveTransparency(kind),
                                            .background = width == 3,
                                            .strategy = interlaced ? Z_FIXED : Z_DEFAULT_STRATEGY}));
    constexpr uint32_t kColors[] = {kOldBgra32, kOldRgb24, kOldRgb565, 0};
    // The last entry belongs to colour 0 and takes the widest native pixel, four channels of 8
    // bits, so that the row is large enough for any kind of file.
    constexpr size_t kPixelBytes[] = {4, 3, 2, 4};
    forEachMutation(samples, 3000, [&](Bytes& file) {
        PngComponent component(file);
        if (component.initResult != 0) return;
        // Order and output size are chosen from the file's own bytes, so a mutated file that fails
        // will fail the same way when it is run again.
        const size_t order = file.size() % 4;
        component.set(kPropColor, kColors[order]);
        __tag_size size = component.get<__tag_size>(kPropImageSize);
        if (file.back() % 2) component.set(kPropOutputSize, __tag_size{size.cx / 2, size.cy / 2});
        size = component.get<__tag_size>(kPropOutputSize);
        // Keeps the row below at 64 MiB or less, since a damaged header can claim a huge width.
        if (size.cx > 1 << 24) return;
        GuardedBlock row(static_cast<size_t>(size.cx) * kPixelBytes[order]);
        // Damaged heights reach the billions, and a few bytes unpack to many rows.
        for (int32_t line = 0; line < 2000; ++line) {
            int32_t count = 1;
            if (component.lines(row.data(), 0, count) != 0) break;
        }
    });
}

}  // namespace
