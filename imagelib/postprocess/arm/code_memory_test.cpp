/*
 * Makes a chosen call of the code memory fail during MPPCreate and checks the error, the null
 * handle and that no block is left. The failing call and the block count are globals of the test
 * memory, so the order of the steps matters.
 */
#include <gtest/gtest.h>

#include "imagelib/pixels/color_id.h"
#include "imagelib/postprocess/arm/test_code_memory.h"
#include "imagelib/postprocess/mpp.h"
#include "imagelib/postprocess/routine.h"

namespace {

TEST(CodeMemory, FailsCreationAndLeavesNothingBehind) {
    struct Case {
        Fails call;
        uint32_t result;
    };
    postprocess::chooseBackEnd(postprocess::BackEnd::Generated);
    const MPPFormat destination = {kColorRgb565, 16, 16, nullptr}, source = {kColorYuvPlanar22, 16, 16, nullptr};
    MPPParam param = {};
    param.stageMode = 256;  // three stages, each with a block
    for (const Case& c : {Case{Fails::Alloc, 0xFFFFFFFF}, {Fails::Lock, 0xFFFFFFFE}, {Fails::Unlock, 0xFFFFFFFE}})
        for (int succeeded = 0; succeeded < 3; ++succeeded) {
            // With 2, for instance, two stages already own their blocks when the third fails, and
            // creation has to give those back.
            fails = c.call, failsAfter = succeeded;
            MPPHandle handle = nullptr;
            EXPECT_EQ(MPPCreate(&destination, &source, &param, &handle), c.result) << succeeded;
            EXPECT_EQ(handle, nullptr);
            EXPECT_EQ(blocks, 0) << succeeded;
        }
    // The setting outlives the loop, so it is cleared before the creation that must succeed.
    fails = Fails::Nothing;
    MPPHandle handle = nullptr;
    EXPECT_EQ(MPPCreate(&destination, &source, &param, &handle), kOk);
    EXPECT_EQ(blocks, 3);
    MPPDestroy(handle);
    EXPECT_EQ(blocks, 0);
    postprocess::chooseBackEnd(postprocess::BackEnd::Fastest);
}

}  // namespace
