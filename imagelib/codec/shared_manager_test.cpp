#include <gtest/gtest.h>

#include <vector>

#include "imagelib/components/manager.h"

TEST(SharedManager, LivesAsLongAsSomebodyUsesIt) {
    // One destruction too many must not take the next user's manager away.
    EXPECT_EQ(MdUtils_DestroyZMCM(), kOk);
    const ZMCMHandle manager = MdUtils_CreateZMCM();
    ASSERT_NE(manager, nullptr);
    EXPECT_EQ(MdUtils_CreateZMCM(), manager);
    EXPECT_EQ(MdUtils_DestroyZMCM(), kOk);

    // All codecs are there, and each can be made.
    std::vector<uint32_t> ids;
    ZMCMEnumHandle position = nullptr;
    ASSERT_EQ(ZMCM_EnumComponentStart(manager, &position), kOk);
    for (MComponentInfo info; ZMCM_EnumComponentNext(manager, position, &info) == kOk;) ids.push_back(info.id);
    ZMCM_EnumComponentEnd(manager, position);
    EXPECT_EQ(ids, (std::vector{kPlugInManager, kJpegDecoder, kPngDecoder, kJpegEditor, kExternalDecoder, kPngEncoder,
                                kJpegEncoder}));
    for (const uint32_t id : ids) {
        if (id == kPlugInManager) continue;
        MComponentHandle component = nullptr;
        uint32_t typeId = 0;
        ASSERT_EQ(ZMCM_CreateComponent(manager, id, &component), kOk);
        // The slots up to SetProp stand at the same places of all tables.
        EXPECT_EQ(decoderTable(component).GetTypeID(component, &typeId), kOk);
        EXPECT_EQ(typeId, id);
        decoderTable(component).Destroy(component);
    }
    EXPECT_EQ(MdUtils_DestroyZMCM(), kOk);
}
