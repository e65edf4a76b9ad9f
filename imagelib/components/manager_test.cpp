/*
 * Checks a manager's component registry and global data through its C interface. The fixture gives
 * each test a fresh manager and destroys it afterwards, so nothing registered or stored passes
 * from one test to the next. The tests pin down the order of ids, the answers to unknown, repeated
 * or wrongly sized requests, the release of shared pools and the outcome of parallel calls.
 */
#include "imagelib/components/manager.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <thread>
#include <vector>

namespace {

// Serves as a component's factory: when its kNoMemory comes back from ZMCM_CreateComponent, the
// registered function was the one called.
Result refuse(ZMCMHandle, MComponentHandle* component) {
    *component = nullptr;
    return kNoMemory;
}

class ManagerTest : public testing::Test {
protected:
    // EXPECT, because gtest's ASSERT macros return from the function and can't be used in a
    // constructor.
    ManagerTest() { EXPECT_EQ(ZMCM_Create(nullptr, &manager), kOk); }
    ~ManagerTest() override { ZMCM_Destroy(manager); }

    std::vector<uint32_t> ids() {
        std::vector<uint32_t> found;
        ZMCMEnumHandle position = nullptr;
        EXPECT_EQ(ZMCM_EnumComponentStart(manager, &position), kOk);
        for (MComponentInfo info; ZMCM_EnumComponentNext(manager, position, &info) == kOk;) found.push_back(info.id);
        ZMCM_EnumComponentEnd(manager, position);
        return found;
    }

    ZMCMHandle manager = nullptr;
};

}  // namespace

TEST_F(ManagerTest, KeepsTheRegistrySortedAndTheFirstRegistration) {
    for (const uint32_t id : {kJpegEncoder, kJpegDecoder, kExternalDecoder})
        EXPECT_EQ(ZMCM_RegisterEx(manager, id, kTypeDecoder, kSubtypeJpeg, kPriorityBuiltIn, refuse), kOk);
    // The id is taken, so the answer is 5. Had the null function replaced refuse, the creation
    // below couldn't answer kNoMemory.
    EXPECT_EQ(ZMCM_RegisterEx(manager, kJpegDecoder, kTypeDecoder, 1, 1, nullptr), 5u);
    // A fresh manager lists kPlugInManager by itself. The encoder was registered first yet comes
    // last.
    EXPECT_EQ(ids(), (std::vector{kPlugInManager, kJpegDecoder, kExternalDecoder, kJpegEncoder}));

    MComponentHandle component = nullptr;
    EXPECT_EQ(ZMCM_CreateComponent(manager, kJpegDecoder, &component), kNoMemory);
    EXPECT_EQ(ZMCM_CreateComponent(manager, kPlugInManager, &component), kUnsupported);
    EXPECT_EQ(ZMCM_CreateComponent(manager, kPngDecoder, &component), 1u);
    EXPECT_EQ(component, nullptr);
    EXPECT_EQ(ZMCM_CMgrUnregister(manager, kJpegDecoder), kOk);
    EXPECT_EQ(ZMCM_CMgrUnregister(manager, kJpegDecoder), 5u);
}

TEST_F(ManagerTest, StoresCopiesThatOnlyGrow) {
    constexpr uint32_t kId = 77;
    char value[9] = "........", back[9] = {};
    EXPECT_EQ(ZMCM_GetGlobalData(manager, kId, back, 8), 1u);
    EXPECT_EQ(ZMCM_SetGlobalData(manager, kId, "abcdefgh", 8), kOk);
    // Overwrites the first 4 bytes and keeps the stored size of 8, which is why asking for 4 bytes
    // next answers 9.
    EXPECT_EQ(ZMCM_SetGlobalData(manager, kId, "1234", 4), kOk);
    EXPECT_EQ(ZMCM_GetGlobalData(manager, kId, value, 4), 9u);
    EXPECT_EQ(ZMCM_GetGlobalData(manager, kId, back, 8), kOk);
    EXPECT_STREQ(back, "1234efgh");

    void* inside = value;
    // 4 isn't the stored size: the answer is kOk, but inside keeps the address it had.
    EXPECT_EQ(ZMCM_GetGlobalDataPtr(manager, kId, &inside, 4), kOk);
    EXPECT_EQ(inside, value);
    EXPECT_EQ(ZMCM_GetGlobalDataPtr(manager, kId, &inside, 8), kOk);
    // A value that grows out of its own old block.
    EXPECT_EQ(ZMCM_SetGlobalData(manager, kId, "0123456789", 10), kOk);
    EXPECT_EQ(ZMCM_GetGlobalData(manager, kId, value, 9), 9u);
    EXPECT_EQ(ZMCM_RemoveGlobalData(manager, kId), kOk);
    EXPECT_EQ(ZMCM_RemoveGlobalData(manager, kId), 1u);
}

TEST(Manager, ReleasesThePoolsOnce) {
    ZMCMHandle manager = nullptr;
    ASSERT_EQ(ZMCM_Create(nullptr, &manager), kOk);
    int released = 0;
    int* const pools = &released;
    // A lambda without captures turns into a plain function pointer, so the counter travels in the
    // data: block points to the stored copy of pools, and two dereferences reach released.
    const SharedPoolsRelease release = [](void* block) { ++**static_cast<int**>(block); };
    EXPECT_EQ(ZMCM_SetGlobalData(manager, kSharedPools, &pools, sizeof(pools)), kOk);
    EXPECT_EQ(ZMCM_SetGlobalData(manager, kSharedPoolsRelease, &release, sizeof(release)), kOk);
    EXPECT_EQ(ZMCM_Destroy(manager), kOk);
    EXPECT_EQ(released, 1);
}

TEST_F(ManagerTest, ServesSeveralThreads) {
    std::vector<std::thread> threads;
    for (uint32_t t = 0; t < 4; ++t)
        threads.emplace_back([this, t] {
            for (uint32_t i = 0; i < 500; ++i) {
                const uint64_t value = uint64_t(t) << 32 | i;
                // Key t * 1000 gets 4 bytes at i = 0 and 8 at i = 50, so values grow while other
                // threads write.
                ZMCM_SetGlobalData(manager, t * 1000 + i % 50, &value, i % 3 ? 8 : 4);
                ZMCM_RegisterEx(manager, t * 1000 + i, kTypeDecoder, 1, 1, refuse);
            }
        });
    for (std::thread& thread : threads) thread.join();
    const std::vector<uint32_t> found = ids();
    // 4 threads with 500 distinct ids each make 2000; kPlugInManager is one more.
    EXPECT_EQ(found.size(), 2001u);
    EXPECT_TRUE(std::is_sorted(found.begin(), found.end()));
}
