/*
 * Checks that a surface shows what GL drew on it, and that a texture is gone once the context is
 * renewed.
 */
#ifdef ZEL_SCREEN

#include <gtest/gtest.h>

#include "jni/test_surface.h"

TEST(Surface, ShowsWhatIsDrawnAndLosesItWithItsContext) {
    Surface surface(64, 48);
    ASSERT_TRUE(surface.isOpen());
    glClear(GL_COLOR_BUFFER_BIT);
    glEnable(GL_SCISSOR_TEST);
    glScissor(0, 0, 16, 8);  // GL counts from the bottom
    glClearColor(1, 0.5f, 0, 1);
    glClear(GL_COLOR_BUFFER_BIT);
    const Picture picture = shown(surface);
    EXPECT_EQ(std::vector<uint8_t>(picture.at(15, 40), picture.at(15, 40) + 3), (std::vector<uint8_t>{255, 128, 0}));
    EXPECT_EQ(*picture.at(16, 40), 0);
    EXPECT_EQ(*picture.at(0, 39), 0);

    GLuint texture;
    glGenTextures(1, &texture);
    glBindTexture(GL_TEXTURE_2D, texture);
    EXPECT_TRUE(glIsTexture(texture));
    surface.renewContext();
    EXPECT_FALSE(glIsTexture(texture));
    EXPECT_EQ(glGetError(), GLenum(GL_NO_ERROR));
}

#endif
