/*
 * Checks that a surplus destruction does no harm, that users share one manager, and that it finds
 * the decoders for JPEG.
 */
#include <gtest/gtest.h>

#include "imagelib/codec/filetype.h"
#include "imagelib/codec/manager.h"

TEST(SharedManager, LivesAsLongAsSomebodyUsesIt) {
    // One destruction too many must not take the next user's manager away.
    EXPECT_EQ(MdUtils_DestroyZMCM(), kOk);
    const ZMCMHandle manager = MdUtils_CreateZMCM();
    ASSERT_NE(manager, nullptr);
    EXPECT_EQ(MdUtils_CreateZMCM(), manager);
    // One of two users is left, so the manager must still answer.
    EXPECT_EQ(MdUtils_DestroyZMCM(), kOk);

    uint32_t ids[3] = {};
    EXPECT_EQ(MdUtilsFindCodecComponents(manager, kTypeDecoder | kSubtypeJpeg, ids, 3), kOk);
    EXPECT_EQ(ids[0], kJpegDecoder);
    // Registered for any subtype, it matches JPEG too.
    EXPECT_EQ(ids[1], kExternalDecoder);
    EXPECT_EQ(MdUtils_DestroyZMCM(), kOk);
}
