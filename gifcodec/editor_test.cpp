/*
 * Saves a JPEG through the image editor with the GIF codec registered, then reads the file with
 * giflib to check for one frame of 200 by 150. It is built only where ZEL_ORACLES is defined.
 */
#include "gifcodec/gifcodec.h"
#include "imaging/editor/test_editor.h"
#ifdef ZEL_ORACLES
#include <gif_lib.h>

// The image editor writes whatever its manager has an encoder for.
TEST_F(EditorTest, SavesGifFilesThatOthersRead) {
    ASSERT_EQ(MGifCodec_Register(manager), kOk);
    const TestFolder folder;
    const std::string file = folder / "page.gif";
    ASSERT_EQ(attach(fixturePath("420.jpg")), kOk);
    ASSERT_EQ(MIMG_Save(image, kImageFile, 0, file.c_str(), 90), kOk);

    int error = 0;
    GifFileType* const gif = DGifOpenFileName(file.c_str(), &error);
    ASSERT_NE(gif, nullptr) << error;
    // This unpacks the pixels too, so a broken code stream fails here.
    EXPECT_EQ(DGifSlurp(gif), GIF_OK);
    EXPECT_EQ(gif->ImageCount, 1);
    EXPECT_EQ(gif->SWidth, 200);
    EXPECT_EQ(gif->SHeight, 150);
    DGifCloseFile(gif, &error);
}

#endif
