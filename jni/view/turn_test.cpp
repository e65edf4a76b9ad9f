/*
 * Draws resting and turning spreads into a real GL surface and reads single pixels back to see
 * which page lies there. The pages' colours carry their number and their half, so one pixel tells
 * both. The tests exist only where ZEL_SCREEN is defined, since they need a GL context.
 */
#include "jni/view/turn.h"

#include <gtest/gtest.h>

#include "testing/compare.h"

#ifdef ZEL_SCREEN
#include "jni/test_surface.h"

namespace {

// Page p is a plain colour; its left half is darker, so that a mirrored page shows.
struct ColouredPages : IPageTextures {
    GLuint of(int32_t page, GLuint missing) override {
        if (page < 0 || page >= 24) return missing;
        if (!textures[page]) {
            const auto red = static_cast<uint8_t>(10 * page);
            const uint8_t pixels[] = {red, 0, 100, 0, red, 0, 200, 0};
            glGenTextures(1, &textures[page]);
            glBindTexture(GL_TEXTURE_2D, textures[page]);
            // The default minifying filter wants mipmaps, without which the texture would not be
            // complete. Nearest also keeps the two texels' colours unmixed.
            glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, GL_NEAREST);
            glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAG_FILTER, GL_NEAREST);
            glTexImage2D(GL_TEXTURE_2D, 0, GL_RGBA, 2, 1, 0, GL_RGBA, GL_UNSIGNED_BYTE, pixels);
        }
        return textures[page];
    }
    GLuint textures[24] = {};
};

struct Screen {
    Screen() {
        painter.Setup();
        painter.setViewport(1280, 800);
        painter.InitDefaultTexture();
    }
    Picture draw(int32_t lower, int32_t upper, float degrees) {
        painter.begin();
        if (lower == upper)
            drawSpread(canvas, lower);
        else
            drawTurn(canvas, lower, upper, degrees);
        painter.end();
        EXPECT_EQ(glGetError(), GLenum{GL_NO_ERROR});
        return shown(surface);
    }

    // Members are made from top to bottom and destroyed in reverse, so the surface is there before
    // the painter and outlives it. The canvas comes last because it is built from the four members
    // above it.
    Surface surface{1280, 800};
    Painter painter;
    BookLayout layout{{1280, 800}, 80, {640, 640}};
    Book book{24, false};
    ColouredPages pages;
    Canvas canvas{painter, layout, book, pages};
};

// The page there, and its half; "white" and "grey" for the paper and the ground.
std::string at(const Picture& picture, int x, int y) {
    const uint8_t* pixel = picture.at(x, y);
    if (pixel[2] == 255) return "white";
    // Page 10 also has a red of 100, but no green, so both are compared.
    if (pixel[0] == 100 && pixel[1] == 100) return "grey";
    return std::to_string((pixel[0] + 5) / 10) + (pixel[2] > 150 ? " right half" : " left half");
}

}  // namespace

TEST(Turn, LiftsTheSheetAboutTheSpine) {
    Screen screen;
    const Picture rest = screen.draw(4, 4, 0);
    EXPECT_EQ(at(rest, 100, 400), "3 left half");
    EXPECT_EQ(at(rest, 1200, 400), "4 right half");
    EXPECT_EQ(at(rest, 1200, 70), "grey");
    EXPECT_EQ(at(rest, 1200, 90), "4 right half");

    const Picture early = screen.draw(4, 6, 180 * getInterpolation(0.25f, kTurnCurve));
    // The angle is 22.5 degrees. A sheet of 640 by 640 pixels then ends near x = 1133, and at x =
    // 1120 its lower edge has risen from 720 to about 521.
    EXPECT_EQ(at(early, 1120, 500), "4 right half");
    EXPECT_EQ(at(early, 1145, 500), "6 right half");
    EXPECT_EQ(at(early, 1120, 540), "6 right half");
    const Picture late = screen.draw(4, 6, 180 * getInterpolation(0.75f, kTurnCurve));
    // At about 161.8 degrees the free edge lies near x = 106, between these two points.
    EXPECT_EQ(at(late, 98, 400), "3 left half");
    EXPECT_EQ(at(late, 114, 400), "5 left half");
    EXPECT_EQ(at(late, 600, 400), "5 right half");
}

TEST(Turn, OpensAndClosesCovers) {
    Screen screen;
    EXPECT_EQ(at(screen.draw(0, 0, 0), 700, 400), "0 left half");
    EXPECT_EQ(at(screen.draw(0, 0, 0), 500, 400), "grey");
    EXPECT_EQ(at(screen.draw(0, 2, 40), 700, 400), "0 left half");
    // Past 90 degrees the inside of the front cover shows, which is expected to be bare paper.
    EXPECT_EQ(at(screen.draw(0, 2, 150), 500, 400), "white");
    EXPECT_EQ(at(screen.draw(22, 24, 30), 700, 400), "white");
    EXPECT_EQ(at(screen.draw(22, 24, 150), 500, 400), "23 right half");
    EXPECT_EQ(at(screen.draw(24, 24, 0), 100, 400), "23 left half");
}

#endif
