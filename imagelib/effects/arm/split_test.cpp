#include "imagelib/effects/arm/split.h"

#include <gtest/gtest.h>

namespace effects::arm {

namespace {

std::vector<Piece> piecesOf(uint32_t effect, uint32_t color, const Rect& area, bool isAligned) {
    const Effect described = {.id = effect, .isMerge = effect == kEffectMergePicture};
    Stage stage;
    stage.effect = &described;
    EXPECT_EQ(mbf_GetPixInfo(color, &stage.layout), kOk);
    int code = 0;
    stage.routines.blocks.entry = &code;
    const Pieces pieces = split(stage, area, isAligned);
    return {pieces.piece, pieces.piece + pieces.count};
}

}  // namespace

TEST(Split, GivesTheAlignedCoreToBlocks) {
    constexpr uint32_t kLookUp = 0x1800;
    const struct {
        const char* why;
        uint32_t effect, color;
        Rect area;
        bool isAligned;
        std::vector<Piece> pieces;
    } cases[] = {
        {"ten columns from column 3",
         kLookUp,
         kColorRgb24,
         {3, 0, 13, 5},
         true,
         {{{4, 0, 12, 5}, true}, {{3, 0, 4, 5}, false}, {{12, 0, 13, 5}, false}}},
        {"other planes", kLookUp, kColorRgb24, {3, 0, 13, 5}, false, {{{3, 0, 13, 5}, false}}},
        {"planes in pairs of lines",
         kLookUp,
         kColorYuvPlanar22,
         {0, 1, 9, 5},
         true,
         {{{0, 2, 8, 4}, true}, {{0, 1, 9, 2}, false}, {{0, 4, 9, 5}, false}, {{8, 2, 9, 4}, false}}},
        {"no column of four", kLookUp, kColorRgb24, {5, 2, 7, 3}, true, {{{5, 2, 7, 3}, false}}},
        {"merges go one way", kEffectMergePicture, kColorRgb24, {4, 0, 12, 8}, true, {{{4, 0, 12, 8}, true}}},
        {"or the other", kEffectMergePicture, kColorRgb24, {4, 0, 13, 8}, true, {{{4, 0, 13, 8}, false}}},
    };
    for (const auto& c : cases) EXPECT_EQ(piecesOf(c.effect, c.color, c.area, c.isAligned), c.pieces) << c.why;
}

}  // namespace effects::arm
