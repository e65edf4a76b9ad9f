/*
 * Tests the choice between generated loops and fixed code at three levels. The first test asks
 * canCompile about single stages and needs no ARM. The other two build whole lists of effects on
 * ARM: one looks at which runs got code, the other makes the code memory fail at each step and
 * counts the blocks that remain. chooseUse sets a state shared by all tests, so whoever changes it
 * has to put it back.
 */
#include <gtest/gtest.h>

#include "imagelib/effects/arm/arm.h"
#include "imagelib/effects/test_effects.h"

namespace effects::arm {

TEST(Choice, LeavesWhatLoopsCannotDoToTheFixedCode) {
    const struct {
        const char* why;
        uint32_t effect, color;
        Size size;
        bool canCompile;
    } cases[] = {
        {"the largest picture", kEffectNegative, kColorRgb24, {16384, 1}, true},
        {"a larger one", kEffectNegative, kColorRgb24, {16385, 1}, false},
        {"bytes that share colours", kEffectNegative, kColorRgb666, {9, 9}, false},
        {"chroma for four columns", kEffectGrayNegative, kColorYuvPlanar41, {9, 9}, false},
        {"chroma in pairs", kEffectNoise, kColorNv21, {9, 9}, false},
        {"luma alone", kEffectGrayNegative, kColorNv21, {9, 9}, true},
        {"an effect without a loop", kEffectSepia, kColorRgb24, {9, 9}, false},
    };
    const std::vector<SampleRecord> records = sampleRecords({9, 9});
    for (const auto& c : cases) {
        MIPHandle handle = nullptr;
        // The record found is used without a check, so each effect in the cases must have a sample
        // record.
        ASSERT_EQ(create(*std::ranges::find(records, c.effect, &SampleRecord::effect), c.color, c.size, &handle), kOk)
            << c.why;
        // A list of one effect is enough here, as only the stage of run 0 is asked.
        EXPECT_EQ(canCompile(handle->run(0).stage), c.canCompile) << c.why;
        MIPDestroy(handle);
    }
}

}  // namespace effects::arm

// When handles own generated code.
#ifdef __arm__

#include "imagelib/postprocess/arm/test_code_memory.h"

namespace effects::arm {

namespace {

Result createList(uint32_t color, const std::vector<uint32_t>& ids, MIPHandle* handle) {
    std::vector<SampleRecord> records;
    const std::vector<SampleRecord> all = sampleRecords({16, 16});
    for (const uint32_t id : ids) records.push_back(*std::ranges::find(all, id, &SampleRecord::effect));
    std::vector<MIPEffect> effects;
    for (SampleRecord& record : records) effects.push_back(record.given());
    const MIPEffectList list = {effects.data(), static_cast<uint32_t>(effects.size()), 0};
    const MBITMAP bitmap = {color, 16, 16, {}, {}};
    // The list must not be empty, since its first effect decides whether a third bitmap is passed.
    // Merging a picture therefore only works here as the first effect.
    return MIPCreateMerge(&bitmap, &bitmap, ids[0] == kEffectMergePicture ? &bitmap : nullptr, nullptr, &list, handle);
}

}  // namespace

TEST(Choice, GeneratesOnlyWhatIsFaster) {
    const struct {
        uint32_t color;
        std::vector<uint32_t> effects;
        std::vector<bool> isGenerated;
    } cases[] = {
        {kColorBgr24, {kEffectMergePicture}, {false}},
        {kColorRgb555, {kEffectMergePicture}, {true}},
        {kColorBgr24, {kEffectNegative, kEffectSepia, kEffectVivid}, {true, false, true}},
        {kColorBgr24, {kEffectSepia, kEffectNegative}, {false, true}},
    };
    for (const auto& c : cases) {
        MIPHandle handle = nullptr;
        ASSERT_EQ(createList(c.color, c.effects, &handle), kOk);
        const PaddedBitmap to(c.color, 16, 16), from(c.color, 16, 16);
        const MIPPlanes made = planesAt(to, 0, 0), photo = planesAt(from, 0, 0);
        // Merging has to work also where generated loops and fixed code take turns, as in the
        // third case with its three runs.
        EXPECT_EQ(MIPMerge(handle, &made, &photo, &photo, nullptr, nullptr), kOk);
        std::vector<bool> isGenerated;
        for (uint32_t i = 0; i < handle->runCount; ++i) {
            const Routines& routines = handle->run(i).stage.routines;
            isGenerated.push_back(routines.pixels.runs + routines.blocks.runs > 0);
            // Code and its use must go together: a pointer without runs fails here, and so do runs
            // without a pointer.
            EXPECT_EQ(routines.pixels.code != nullptr, isGenerated.back()) << "code that nobody runs";
        }
        EXPECT_EQ(isGenerated, c.isGenerated) << std::hex << c.color << ", " << c.effects[0];
        MIPDestroy(handle);
    }
}

TEST(Choice, FailsWithoutCodeMemoryAndLeavesNothingBehind) {
    const std::vector<uint32_t> twoStages = {kEffectMergePicture, kEffectMergeColor};  // of two routines each
    const struct {
        Fails call;
        Result result;
    } cases[] = {{Fails::Alloc, ::arm::kNoCodeMemory},
                 {Fails::Lock, ::arm::kCodeNotRunnable},
                 {Fails::Unlock, ::arm::kCodeNotRunnable}};
    MIPHandle handle = nullptr;
    // Under the usual choice a picture merged into 24-bit pixels gets no loop, as the test above
    // expects, and then no code memory would be asked for.
    chooseUse(Use::Always);
    for (const auto& c : cases)
        for (int succeeded = 0; succeeded < 4; ++succeeded) {
            fails = c.call;
            // The two stages need four blocks, so letting 0 to 3 calls succeed makes each of the
            // four fail once.
            failsAfter = succeeded;
            EXPECT_EQ(createList(kColorRgb24, twoStages, &handle), c.result) << succeeded;
            EXPECT_EQ(handle, nullptr);
            // Blocks made before the failure must have been given back as well: with three
            // successes, these are the ones of the routines already finished.
            EXPECT_EQ(blocks, 0) << succeeded;
        }
    fails = Fails::Nothing;
    const Result result = createList(kColorRgb24, twoStages, &handle);
    // Comes before the assertion, which leaves the test when it fails and would otherwise keep
    // Always for the tests that follow.
    chooseUse(Use::Usual);
    ASSERT_EQ(result, kOk);
    EXPECT_EQ(blocks, 4);
    // Gives back the four blocks while the handle itself lives on until MIPDestroy.
    MIPFreeMemory(handle);
    EXPECT_EQ(blocks, 0);
    MIPDestroy(handle);
}

}  // namespace effects::arm

#endif
