#include "imagelib/convert/convert.h"

#include <gtest/gtest.h>

#include "imagelib/components/manager.h"
#include "imagelib/components/properties.h"
#include "imagelib/convert/with_stand_ins/stand_in.h"

namespace {

MPixel pixelOf(uint32_t oldColorId) { return {oldColorId, 0, {}, {}}; }

}  // namespace

TEST(ColorConversion, ChoosesItsEngineByThePair) {
    enum Engine { kNone, kLines, kPlanned };
    struct Case {
        const char* why;
        uint32_t from, to;
        uint32_t preferPlanned;
        Engine engine;
    };
    const Case cases[] = {
        {"YUV", kOldYuvPlanar22, kOldBgr24, 0, kPlanned},
        {"palette", kOldIndex8, kOldRgba32, 0, kLines},
        {"palettes need the line converter's transparency", kOldIndex8, kOldRgba32, 1, kLines},
        {"grey too", kOldGray8, kOldBgra32, 1, kLines},
        {"direct colours into 32 bits", kOldRgb24, kOldRgba32, 1, kPlanned},
        {"the same for interlaced pictures", kOldRgb24, kOldRgba32, 0, kLines},
        {"grey is copied", kOldGray8, kOldGray8, 0, kLines},
        {"any other equal pair", kOldRgb24, kOldRgb24, 0, kPlanned},
        {"no line converter reads 4-4-4", kOldRgb444, kOldRgb24, 0, kPlanned},
        {"none writes it either, and nothing else is tried", kOldRgb24, kOldRgb444, 0, kNone},
        {"no such pair", kOldRgb24, kOldRgb666, 0, kNone},
    };
    standin = {};
    ZMCMHandle manager = nullptr;
    ASSERT_EQ(ZMCM_Create(nullptr, &manager), kOk);
    const __tag_rect size = {0, 0, 25600, 25600};
    MCCParam param = {};
    param.alpha = 9;
    for (const Case& c : cases) {
        const MPixel to = pixelOf(c.to), from = pixelOf(c.from);
        // The count is compared case by case, and each planned pair stands in the table once, so a
        // handle kept from an earlier case cannot hide a missing plan.
        const int before = standin.created;
        const MCCHandle conversion =
            MCC_Init(manager, &param, &size, &to, &size, &from, 1, kYuvBt709Studio, c.preferPlanned);
        EXPECT_EQ(conversion != nullptr, c.engine != kNone) << c.why;
        EXPECT_EQ(standin.created - before, c.engine == kPlanned) << c.why;
        // A planned conversion and a null one both have to answer kUnsupported here, so the check
        // on the handle above is what tells those two apart.
        const uint32_t expected = c.engine == kLines ? kOk : kUnsupported;
        EXPECT_EQ(MCC_SetTransColor(conversion, 1), expected) << c.why;
        MCC_Release(conversion);
    }
    ZMCM_Destroy(manager);
    EXPECT_EQ(standin.alive, 0);
}

TEST(ColorConversion, MovesChromaByTheLumaBesideIt) {
    uint8_t y[4 * 4] = {10, 0, 20, 0, 0, 0, 0, 0, 30, 0, 40, 0};
    uint8_t u[2 * 2] = {100, 100, 100, 100}, v[2 * 2] = {250, 5, 100, 100};
    uint8_t* const planes[] = {y, u, v};
    const int32_t pitches[] = {4, 2, 2};
    MChromaTable table = {};
    // The luma at the top left of each 2 by 2 cell picks the offset: 10 turns 250 into 300, held
    // at 255, and 20 turns 5 into -45, held at 0. With 3 rows the last chroma row has a single
    // luma row and still changes, from 100 to 101 and 102.
    table.offset[10] = 50, table.offset[20] = -50, table.offset[30] = 1, table.offset[40] = 2;
    EXPECT_EQ(s_YUVAdjustWithTable(planes, pitches, 4, 3, kColorYuvPlanar22, nullptr, &table, 2, 2), kOk);
    EXPECT_TRUE(v[0] == 255 && v[1] == 0 && v[2] == 101 && v[3] == 102);
    EXPECT_TRUE(u[0] == 100 && u[3] == 100) << "only the plane with a table changes";
}
