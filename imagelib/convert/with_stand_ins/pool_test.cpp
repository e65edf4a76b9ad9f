#include "imagelib/convert/pool.h"

#include <gtest/gtest.h>

#include <thread>
#include <vector>

#include "imagelib/components/manager.h"
#include "imagelib/convert/with_stand_ins/stand_in.h"
#include "imagelib/pixels/color_id.h"

namespace {

class Pools : public testing::Test {
protected:
    void SetUp() override {
        standin = {};
        ASSERT_EQ(ZMCM_Create(nullptr, &manager), kOk);
    }
    void TearDown() override {
        ZMCM_Destroy(manager);
        EXPECT_EQ(standin.alive, 0) << "the manager's end destroys every pooled handle";
    }

    MdPPWrapperHandle take(uint32_t fromColor, int32_t width = 640, const void* palette = nullptr) {
        const MPPFormat to = {kColorBgr24, 320, 240, nullptr}, from = {fromColor, width, 480, palette};
        MPPParam param = {};
        param.stageMode = 256;
        param.alpha = 255;
        MdPPWrapperHandle wrapper = nullptr;
        EXPECT_EQ(MdPPWrapperCreateEx(manager, &wrapper, &to, &from, &param, &handle), standin.createResult);
        EXPECT_EQ(wrapper != nullptr, standin.createResult == kOk);
        EXPECT_EQ(param.stageMode, 256) << "the caller's record stays as it is";
        return wrapper;
    }

    ZMCMHandle manager = nullptr;
    MPPHandle handle = nullptr;
};

}  // namespace

TEST_F(Pools, OnePlanForARunOfBands) {
    const uint32_t colors[] = {kColorYuvPlanar22, kColorGray8, kColorNv21, kColorIndex8, kColorIndex1};
    for (const uint32_t color : colors)
        for (int band = 0; band < 100; ++band) MdPPWrapperDestroy(take(color));
    // One plan for each colour, although each was asked for 100 times. The two palette formats
    // without a palette use the default one.
    EXPECT_EQ(standin.created, 5);

    // Each band comes with a palette of its own, as from a decoder; only its colours matter.
    for (const uint32_t first : {1u, 2u, 1u}) {
        for (int band = 0; band < 100; ++band) {
            // The vector is made anew for each band, so a comparison by address would not do. The
            // third run finds the plan of the first again, which makes 5 + 2 plans; 7 handles fit
            // into the 20 slots, so none had to give way.
            const std::vector<uint32_t> palette(16, first);
            MdPPWrapperDestroy(take(kColorIndex4, 640, palette.data()));
            EXPECT_EQ(handle->firstColor, first);
        }
    }
    EXPECT_EQ(standin.created, 7);
}

TEST_F(Pools, MoreThanTwentyAtATime) {
    std::vector<MdPPWrapperHandle> wrappers;
    for (int i = 0; i < 21; ++i) wrappers.push_back(take(kColorYuvPlanar22));
    EXPECT_EQ(standin.alive, 21) << "a handle in use is never shared";
    // The last wrapper is the one that found the ring full, so its handle is destroyed at once
    // instead of waiting.
    MdPPWrapperDestroy(wrappers.back());
    EXPECT_EQ(standin.alive, 20);
    // Its record is freed by now and must not be given back a second time.
    wrappers.pop_back();
    for (const MdPPWrapperHandle wrapper : wrappers) MdPPWrapperDestroy(wrapper);
    EXPECT_EQ(standin.alive, 20) << "idle handles wait for the next request";
    // The other width matches no idle handle, so a slot is reserved, its old handle destroyed and
    // a new one made: 20 - 1 + 1.
    MdPPWrapperDestroy(take(kColorYuvPlanar22, 100));
    EXPECT_EQ(standin.alive, 20) << "a new request takes the place of an old one";
}

TEST_F(Pools, AFailedPlanLeavesNothingBehind) {
    standin.createResult = 0xFFFFFFFF;
    // 30 failures are more than the 20 slots. If each kept its slot, the wrappers taken below
    // would lie outside the ring, and their handles would be gone after the release.
    for (int i = 0; i < 30; ++i) take(kColorYuvPlanar22);
    standin.createResult = kOk;
    std::vector<MdPPWrapperHandle> wrappers;
    for (int i = 0; i < 20; ++i) wrappers.push_back(take(kColorYuvPlanar22));
    for (const MdPPWrapperHandle wrapper : wrappers) MdPPWrapperDestroy(wrapper);
    EXPECT_EQ(standin.alive, 20) << "no slot was lost";
}

TEST_F(Pools, TheHostChoosesTheYuvStandard) {
    const uint32_t on = 1, range = kYuvBt709Studio;
    ZMCM_SetGlobalData(manager, kSharedYuvRangeSet, &on, sizeof on);
    ZMCM_SetGlobalData(manager, kSharedYuvRange, &range, sizeof range);
    const MPPFormat to = {kColorRgb24, 8, 8, nullptr}, from = {kColorYuvPlanar22 | kYuvBt601Full, 8, 8, nullptr};
    MPPParam param = {};
    param.alpha = 7;
    for (const bool plus : {true, false}) {
        MdPPWrapperHandle wrapper = nullptr;
        const auto create = plus ? MdPPWrapperCreateEx_Plus : MdPPWrapperCreateEx;
        ASSERT_EQ(create(manager, &wrapper, &to, &from, &param, &handle), kOk);
        EXPECT_EQ(handle->to.colorId, kColorRgb24);
        // The host's range replaces the one in the caller's colour id only through the Plus
        // variant, while the RGB side keeps its id in both.
        EXPECT_EQ(handle->from.colorId, kColorYuvPlanar22 | (plus ? kYuvBt709Studio : kYuvBt601Full));
        EXPECT_EQ(handle->param.alpha, plus ? 255u : 7u);
        MdPPWrapperDestroy(wrapper);
    }
}

TEST_F(Pools, ThreadsNeverShareAHandle) {
    std::vector<std::thread> threads;
    std::atomic<int> shared = 0;
    for (int t = 0; t < 4; ++t) {
        threads.emplace_back([&, t] {
            const MPPFormat to = {kColorBgr24, 320, 240, nullptr};
            const MPPParam param = {};
            for (int i = 0; i < 2000; ++i) {
                // Widths run from 1 to 8, shifted by the thread's number, so the threads keep
                // meeting each other's idle handles.
                const MPPFormat from = {kColorYuvPlanar22, 1 + (i + t) % 8, 480, nullptr};
                MdPPWrapperHandle wrapper = nullptr;
                MPPHandle mine = nullptr;
                if (MdPPWrapperCreateEx(manager, &wrapper, &to, &from, &param, &mine) != kOk) continue;
                // A count other than 0 means that someone else holds the handle; another width
                // means that it was found under the wrong request. Failures are added up here and
                // checked once after the threads have joined.
                shared += mine->users++ != 0 || mine->from.width != from.width;
                --mine->users;
                MdPPWrapperDestroy(wrapper);
            }
        });
    }
    for (std::thread& thread : threads) thread.join();
    EXPECT_EQ(shared, 0);
}

TEST_F(Pools, EffectsAreMadeAnewAndKeptForTheirSlot) {
    const MBITMAP picture = {kColorBgr24, 8, 8, {}, {}}, second = picture, mask = {kColorGray8, 8, 8, {}, {}};
    const MIPEffectList effects = {};
    std::vector<MdIPWrapperHandle> wrappers(21);
    MIPHandle effect = nullptr;
    for (MdIPWrapperHandle& wrapper : wrappers) {
        ASSERT_EQ(MdIPMergeWrapperCreateEX(manager, &wrapper, &picture, &picture, &second, &mask, &effects, &effect),
                  kOk);
        EXPECT_TRUE(effect->second == &second && effect->mask == &mask);
    }
    for (const MdIPWrapperHandle wrapper : wrappers) MdIPWrapperDestroy(wrapper);
    EXPECT_EQ(standin.alive, 20) << "the 21st had no slot to wait in";
    MdIPWrapperHandle wrapper = nullptr;
    ASSERT_EQ(MdIPWrapperCreateEX(manager, &wrapper, &picture, &picture, &effects, &effect), kOk);
    MdIPWrapperDestroy(wrapper);
    // Equal requests get no old effect back: 21 merges and one more make 22, and the last one
    // replaced the handle of an idle slot.
    EXPECT_EQ(standin.created, 22);
    EXPECT_EQ(standin.alive, 20);
    standin.createResult = 3;
    EXPECT_EQ(MdIPWrapperCreateEX(manager, &wrapper, &picture, &picture, &effects, &effect), 3u);
    // The wrapper still held the address of the former slot, so this also shows that a failure
    // clears both outputs.
    EXPECT_TRUE(!wrapper && !effect);
}
