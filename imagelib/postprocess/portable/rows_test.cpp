/*
 * Checks the row routines against slower or simpler statements of the same result. The conversion
 * from YUV to RGB runs twice on equal input, once with the tables as made and once with a copy
 * that is marked as not computable, and both results must agree to the byte. Packing and unpacking
 * are checked by a round trip and by reading the bit fields directly, and the RGB copies by
 * indexing single bytes. Random input has a fixed seed, so a failure can be repeated.
 */
#include <gtest/gtest.h>

#include <cstring>
#include <random>

#include "imagelib/postprocess/colour_tables.h"
#include "imagelib/postprocess/pixel_layout.h"
#include "imagelib/postprocess/portable/colour_rows.h"
#include "imagelib/postprocess/portable/pixels.h"
#include "imagelib/postprocess/rgb_rows.h"
#include "testing/guard.h"

namespace postprocess::portable {
namespace {

// Every combination of Cb and Cr with a changing luma: the loops for wide registers against the table for each pixel.
void compareWithTables(uint32_t destinationId) {
    // Counts the cases in which the tables really are computable. In the others both conversions
    // take the same path, and the comparison says nothing.
    int computed = 0;
    for (const uint32_t id : {0x50000811u, 0x50001811u, 0x50002811u, 0x50003811u})
        for (const Adjustment adjustment :
             {Adjustment{0, 0, 0}, {-128, 0, 0}, {90, 0, 40}, {0, 33, 0}, {0, -128, -128}, {9, 64, 128}}) {
            PixelLayout source, destination;
            ASSERT_TRUE(describePixels(id, source) && describePixels(destinationId, destination));
            RgbTables tables = {}, slow;
            makeRgbTables(source, destination, adjustment, tables);
            // The copy has to follow makeRgbTables, so that both sets hold the same entries and
            // differ in the flag alone.
            slow = tables;
            slow.computable = false;
            computed += tables.computable;
            for (const bool paired : {false, true})
                for (int start = 0; start < 65536; start += 499) {
                    Line fast, plain;
                    const int count = paired ? 499 : 1029;  // also runs that are cut in pieces
                    for (int i = 0; i < count; ++i) {
                        fast.component[0][i] = static_cast<uint8_t>((start + i) * 37);
                        // Cb is the low byte of the counter and Cr the high one: 0x1234 gives 0x34
                        // and 0x12. Unpaired runs of 1029 pixels begin every 499, so they overlap
                        // and reach all 65536 pairs.
                        fast.component[1][i] = static_cast<uint8_t>(start + i);
                        fast.component[2][i] = static_cast<uint8_t>((start + i) >> 8);
                    }
                    std::memcpy(plain.component, fast.component, sizeof(fast.component));
                    fast.pairedChroma = plain.pairedChroma = paired;
                    yuvToRgb(fast, count, tables);
                    yuvToRgb(plain, count, slow);
                    uint8_t fastPixels[kRun * 4], plainPixels[kRun * 4];
                    packPixels(fastPixels, fast, count, destination);
                    packPixels(plainPixels, plain, count, destination);
                    // Compared as packed pixels, so that a difference in bits which the
                    // destination has no room for does not count.
                    ASSERT_EQ(std::memcmp(fastPixels, plainPixels, count * destination.step[0]), 0)
                        << std::hex << id << std::dec << " contrast " << adjustment.contrast << " start " << start;
                }
        }
    // Four sources with six adjustments make 24 cases, of which at least half must be computable.
    EXPECT_GE(computed, 12);
}
TEST(ColourRows, ComputeWhatTheTablesSay) {
    compareWithTables(0x16001777);
    compareWithTables(0x15000454);
    compareWithTables(0x15001444);
}

// Luma may lie in the source itself, where nothing behind the last pixel can be read.
TEST(ColourRows, TakeRunsOfEveryLength) {
    PixelLayout source, destination;
    ASSERT_TRUE(describePixels(0x50001811, source) && describePixels(0x16001777, destination));
    RgbTables tables = {}, slow;
    makeRgbTables(source, destination, {}, tables);
    slow = tables;
    slow.computable = false;
    std::mt19937 random(1);
    for (int count = 1; count <= 70; ++count)
        for (const bool paired : {false, true}) {
            // A new block of exactly `count` bytes for each length, so that the end of the luma
            // moves with the run.
            GuardedBlock luma(static_cast<size_t>(count));
            Line fast, plain;
            for (int i = 0; i < count; ++i) {
                luma.data()[i] = static_cast<uint8_t>(random());
                for (const int c : {1, 2}) fast.component[c][i] = static_cast<uint8_t>(random());
            }
            std::memcpy(plain.component, fast.component, sizeof(fast.component));
            // Both lines read luma from the block instead of their own first component, as a
            // borrowed source row would have it.
            fast.luma = plain.luma = luma.data();
            fast.pairedChroma = plain.pairedChroma = paired;
            yuvToRgb(fast, count, tables);
            yuvToRgb(plain, count, slow);
            for (int c = 0; c < 3; ++c)
                ASSERT_EQ(std::memcmp(fast.component[c], plain.component[c], static_cast<size_t>(count)), 0) << count;
        }
}

TEST(Pixels, ComeBackFromEveryLayout) {
    std::mt19937 random(1);
    for (const uint32_t id : {0x15000454u, 0x15001444u, 0x15000333u, 0x16000555u, 0x16001555u, 0x16000777u, 0x16001777u,
                              0x17000777u, 0x37001777u, 0x37004777u, 0x37005777u, 0x17000444u}) {
        PixelLayout layout;
        ASSERT_TRUE(describePixels(id, layout));
        Line line, back;
        // Zeroed, because the comparison below covers the whole arrays, also what lies behind
        // pixel 101.
        uint8_t memory[3][kShortRun * 4] = {};
        for (auto& component : line.component)
            for (uint8_t& value : component) value = static_cast<uint8_t>(random());
        packPixels(memory[0], line, 101, layout);
        unpackPixels(back, memory[0], 101, layout, layout.step[0]);
        // Unpacking loses nothing that packing kept, so a second packing must give the same bytes.
        packPixels(memory[1], back, 101, layout);
        EXPECT_EQ(std::memcmp(memory[0], memory[1], sizeof(memory[0])), 0) << std::hex << id;
        for (int i = 0; i < 101; ++i) {
            // Starts at 0, as pixels of two or three bytes fill just the lower part of it.
            uint32_t pixel = 0;
            std::memcpy(&pixel, memory[0] + i * layout.step[0], layout.step[0]);
            for (int c = 0; c < 3; ++c) {
                const BitField field = layout.field[c];
                // A field keeps the upper bits of a component: with 5 bits, 171 is stored as 21
                // and comes back as 168, the lower bits being 0.
                const uint32_t kept = line.component[c][i] >> (8 - field.size);
                EXPECT_EQ(pixel >> field.position & ((1u << field.size) - 1), kept);
                EXPECT_EQ(back.component[c][i], line.component[c][i] >> (8 - field.size) << (8 - field.size));
            }
        }
    }
}

TEST(RgbRows, StoreWhatAHandleWould) {
    uint8_t from[1000 * 4], to[1000 * 4] = {};
    // The second term shifts the pattern every 256 bytes. Without it the bytes would repeat with
    // that period, and a wrong offset could go unnoticed.
    for (int i = 0; i < 4000; ++i) from[i] = static_cast<uint8_t>(i * 7 + i / 256);
    for (const bool exchange : {false, true}) {
        widenRgb(to, from, 1000, exchange);
        for (int i = 0; i < 1000; ++i) {
            EXPECT_EQ(to[4 * i], from[3 * i + (exchange ? 2 : 0)]);
            EXPECT_EQ(to[4 * i + 1], from[3 * i + 1]);
            EXPECT_EQ(to[4 * i + 2], from[3 * i + (exchange ? 0 : 2)]);
            EXPECT_EQ(to[4 * i + 3], 255);
        }
        narrowRgb(to, from, 1000, exchange);
        // Byte 5 of the result is the last one of pixel 1: it comes from byte 6 of the source, or
        // from byte 4 when red and blue are exchanged.
        for (int i = 0; i < 3000; ++i) EXPECT_EQ(to[i], from[i / 3 * 4 + (exchange ? 2 - i % 3 : i % 3)]);
    }
}

}  // namespace
}  // namespace postprocess::portable
