/*
 * Checks how areas are cut into pieces and, on ARM, which of the two routines a merge really runs.
 * The first test compiles the routines of sample effects and compares the pieces with lists, in
 * which the order counts too. The second merges through the public functions with planes that are
 * shifted in turn, then reads the run counters of the stage.
 */
#include "imagelib/effects/arm/split.h"

#include <gtest/gtest.h>

#include "imagelib/effects/arm/arm.h"
#include "imagelib/effects/test_effects.h"

namespace effects::arm {

namespace {

// Releases what creation left in the stage and compiles anew, so the answer rests on compiled
// routines whatever creation chose. The effect must be among the sample records, since the search
// result is used directly.
std::vector<Piece> piecesOf(uint32_t effect, uint32_t color, const Rect& area, bool isAligned) {
    const std::vector<SampleRecord> records = sampleRecords({16, 16});
    MIPHandle handle = nullptr;
    EXPECT_EQ(create(*std::ranges::find(records, effect, &SampleRecord::effect), color, {16, 16}, &handle), kOk);
    Stage& stage = handle->run(0).stage;
    stage.routines.release();
    EXPECT_EQ(compile(stage, 0), kOk);
    const Pieces pieces = split(stage, area, isAligned);
    MIPDestroy(handle);
    // Pieces are plain values, so they may outlive the handle.
    return {pieces.piece, pieces.piece + pieces.count};
}

}  // namespace

// Pieces are listed as split adds them: core, top, bottom, left, right. For the planar case, rows
// 1 to 5 shrink to 2 to 4 and columns 0 to 9 to 0 to 8; the core starts at the area's left edge,
// so there is no left border.
TEST(Split, GivesTheAlignedCoreToBlocks) {
    const struct {
        const char* why;
        uint32_t effect, color;
        Rect area;
        bool isAligned;
        std::vector<Piece> pieces;
    } cases[] = {
        {"ten columns from column 3",
         kEffectNegative,
         kColorRgb24,
         {3, 0, 13, 5},
         true,
         {{{4, 0, 12, 5}, true}, {{3, 0, 4, 5}, false}, {{12, 0, 13, 5}, false}}},
        {"other planes", kEffectNegative, kColorRgb24, {3, 0, 13, 5}, false, {{{3, 0, 13, 5}, false}}},
        {"planes in pairs of lines",
         kEffectNegative,
         kColorYuvPlanar22,
         {0, 1, 9, 5},
         true,
         {{{0, 2, 8, 4}, true}, {{0, 1, 9, 2}, false}, {{0, 4, 9, 5}, false}, {{8, 2, 9, 4}, false}}},
        {"no column of four", kEffectNegative, kColorRgb24, {5, 2, 7, 3}, true, {{{5, 2, 7, 3}, false}}},
        {"merges go one way", kEffectMergeColor, kColorRgb24, {4, 0, 12, 8}, true, {{{4, 0, 12, 8}, true}}},
        {"or the other", kEffectMergeColor, kColorRgb24, {4, 0, 13, 8}, true, {{{4, 0, 13, 8}, false}}},
        {"mosaics of 24 bits", kEffectMosaic, kColorRgb24, {3, 0, 13, 5}, true, {{{3, 0, 13, 5}, false}}},
        {"other mosaics",
         kEffectMosaic,
         kColorGray8,
         {3, 0, 13, 4},
         true,
         {{{4, 0, 12, 4}, true}, {{3, 0, 4, 4}, false}, {{12, 0, 13, 4}, false}}},
        {"turned planes, but for their first column",
         kEffectStraighten,
         kColorGray8,
         {3, 0, 13, 5},
         true,
         {{{3, 0, 13, 5}, false}}},
        {"turned planes from there on",
         kEffectStraighten,
         kColorGray8,
         {0, 0, 13, 4},
         true,
         {{{0, 0, 12, 4}, true}, {{12, 0, 13, 4}, false}}},
        {"oil paint", kEffectOilPaint, kColorRgb24, {3, 0, 13, 5}, true, {{{3, 0, 13, 5}, false}}},
    };
    for (const auto& c : cases) EXPECT_EQ(piecesOf(c.effect, c.color, c.area, c.isAligned), c.pieces) << c.why;
}

#ifdef __arm__

TEST(Split, LooksAtTheRowsOfAllPictures) {
    constexpr int32_t kPitch = 48;
    const struct {
        const char* why;
        int32_t to, from, picture, mask;  // bytes that the first rows lie beside a multiple of 4
        int32_t pitch, pictureX;
        bool isInBlocks;
    } cases[] = {
        {"aligned", 0, 0, 0, 0, kPitch, 0, true},
        {"destination", 1, 0, 0, 0, kPitch, 0, false},
        {"source", 0, 2, 0, 0, kPitch, 0, false},
        {"second picture", 0, 0, 3, 0, kPitch, 0, false},
        {"mask", 0, 0, 0, 1, kPitch, 0, false},
        {"lines", 0, 0, 0, 0, kPitch + 2, 0, false},
        {"columns of the second picture", 0, 0, 0, 0, kPitch, 1, true},
    };
    const MBITMAP bitmap = {kColorRgb24, 16, 8, {}, {}}, mask = {kColorGray8, 16, 8, {}, {}};
    SampleRecord record = sampleRecords()[0];
    MIPEffect effect = record.given();
    const MIPEffectList list = {&effect, 1, 0};
    for (const auto& c : cases) {
        MIPHandle handle = nullptr;
        chooseUse(Use::Always);
        MIPCreateMerge(&bitmap, &bitmap, &bitmap, &mask, &list, &handle);
        // Set back before the assertion, which would leave the test at once and pass the choice on
        // to later tests.
        chooseUse(Use::Usual);
        ASSERT_TRUE(handle);
        // One buffer takes 8 * 48 = 384 bytes, a multiple of 4, so all four begin aligned and the
        // offsets alone decide.
        alignas(4) uint8_t bytes[4][8 * kPitch] = {};
        const auto at = [&](int i, int32_t offset) -> MIPPlanes { return {{bytes[i] + offset}, {c.pitch}}; };
        const MIPPlanes to = at(0, c.to), from = at(1, c.from), picture = at(2, c.picture), weights = at(3, c.mask);
        // Columns 4 to 12 and rows 0 to 4 are multiples of 4, so the area itself never rules out
        // blocks.
        MIPMergeRect rect = {4, 0, 12, 4, c.pictureX, 0, 0, 0};
        EXPECT_EQ(MIPMerge(handle, &to, &from, &picture, &weights, &rect), kOk);
        const Routines& routines = handle->run(0).stage.routines;
        // A merge stays in one piece here, so one counter must be 1 and the other 0.
        EXPECT_EQ(routines.blocks.runs, c.isInBlocks) << c.why;
        EXPECT_EQ(routines.pixels.runs, !c.isInBlocks) << c.why;
        MIPDestroy(handle);
    }
}

#endif

}  // namespace effects::arm
