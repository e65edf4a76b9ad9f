/*
 * Gives each editor test a fresh image handle, created with the fixture and destroyed with it,
 * plus helpers for common setups. attachForPage loads a photo and sets it up, and prepareFastReads
 * follows it, since it expects the backup still to need preparing.
 */
#pragma once

#include "imagelib/bitmap/test_bitmap.h"
#include "imaging/editor/mimg.h"
#include "platform/platform.h"
#include "testing/folder.h"

// What the tests of this folder share.

class EditorTest : public BitmapTest {
protected:
    EditorTest() { EXPECT_EQ(MIMG_CreateEx(nullptr, nullptr, manager, 0, &image), kOk); }
    ~EditorTest() override { MIMG_Destroy(image); }

    Result attach(const std::string& path, uint32_t format = kFormatJpeg) {
        return MIMG_Init(image, kImageFile, format, path.c_str());
    }
    // As pages set up their photos.
    void attachForPage(const std::string& path) {
        ASSERT_EQ(attach(path), kOk);
        EXPECT_EQ(MIMG_EnableCacheFile(image, 1), kOk);
        EXPECT_EQ(MIMG_SetScreenPixFormat(image, kColorRgba32), kOk);
        EXPECT_EQ(MIMG_SetScreenSize(image, 320, 320), kOk);
        // Must precede the size, which is refused while backups are off.
        EXPECT_EQ(MIMG_EnableDataBackup(image, 1), kOk);
        EXPECT_EQ(MIMG_SetDataBackupSize(image, 340, 340), kOk);
    }
    // Makes the backup that fits the 320 by 320 screen, with level making off during the
    // preparation and on again afterwards.
    void prepareFastReads() {
        uint32_t needed = 0;
        int32_t makesLevels = 0;
        __tag_size size, fit;
        EXPECT_EQ(MIMG_FitInDataBackupIsNeedPrepare(image, &needed), kOk);
        EXPECT_EQ(needed, 1u);
        MIMG_GetSize(image, &size.cx, &size.cy);
        MGetFitInSize(size.cx, size.cy, 320, 320, &fit.cx, &fit.cy);
        EXPECT_EQ(MIMG_SetUserData(image, kUserMakesLevels, &makesLevels, 4), kOk);
        EXPECT_EQ(MIMG_FitInDataBackupPrepare(image, fit.cx, fit.cy, kColorRgba32), kOk);
        makesLevels = 1;
        EXPECT_EQ(MIMG_SetUserData(image, kUserMakesLevels, &makesLevels, 4), kOk);
    }

    MIMG_HANDLE image = nullptr;
};

inline __tag_rect placeOf(const MBITMAP& bitmap) { return {0, 0, bitmap.width, bitmap.height}; }

inline Picture turnedRight(const Picture& picture) {
    Picture result(picture.height, picture.width);
    // The left column is read from the bottom row: for a picture 3 wide and 2 high, result (0, 0)
    // comes from (0, 1).
    for (int y = 0; y < result.height; ++y)
        for (int x = 0; x < result.width; ++x) std::copy_n(picture.at(y, picture.height - 1 - x), 3, result.at(x, y));
    return result;
}
