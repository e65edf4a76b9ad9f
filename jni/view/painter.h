#pragma once

// Draws textured quads. All of it needs the GL context.

#include <GLES2/gl2.h>

#include <array>

#include "jni/view/gl_names.h"
#include "jni/view/matrix.h"
#include "platform/types.h"

// Where a thing lies before the eye, which stands at 200 on the z axis. At a depth of z one pixel of the screen is
// unitsAt(z) wide.
struct Spot {
    float x, y, z;
};
constexpr float unitsAt(float z) { return (200 - z) / 100; }

// Corners at the bottom left, the bottom right, the top left and the top right.
using Quad = std::array<float, 12>;
// Which places of a texture lie there. The first row of a picture is its top.
using QuadOnTexture = std::array<float, 8>;
constexpr QuadOnTexture textureVertexFront = {0, 1, 1, 1, 0, 0, 1, 0}, textureVertexBack = {1, 1, 0, 1, 1, 0, 0, 0};
constexpr Quad quadOf(float width, float height) {
    const float x = width / 2, y = height / 2;
    return {-x, -y, 0, x, -y, 0, -x, y, 0, x, y, 0};
}

class Painter {
public:
    // The context is a new one: its shaders and states are set, and the textures of the old one forgotten.
    void Setup();
    bool isSetUp() const { return m_isSetUp; }
    void setViewport(int width, int height);

    // Makes those of the textures below that are missing.
    void InitDefaultTexture();
    void deleteDefaultTexture();
    // Hands out all that it has made. Nothing is drawn before the next Setup.
    GlNames takeNames();
    GLuint white() const { return m_white; }
    GLuint highlight() const { return m_highlight; }

    void clear();
    // Around all drawing of a frame. Quads may be drawn in any order: the nearer one covers the other.
    void begin();
    void end();

    enum Growth {
        kInPlace,     // around its own middle
        kFromCentre,  // away from the screen's middle
    };
    void draw(const Quad& quad, GLuint texture, const Spot& spot, float scaleX = 1, float scaleY = 1,
              Growth growth = kInPlace);
    // A texture that lets through what is below it, and covers nothing that is drawn later.
    void drawShadow(const Quad& quad, const Spot& spot, float scaleX = 1, float scaleY = 1);

    // One part of an edited object.
    struct EditedPart {
        GLuint texture = 0;
        GLuint layer = 0;  // lies over the texture, which is its padding
        GLuint mask = 0;
        QuadOnTexture onTexture = textureVertexFront;  // not of the mask, which covers the quad
        // Of the layer when there is a padding, else of everything; and of both together.
        float opacity = 1, wholeOpacity = 1;
        float degrees = 0;
    };
    void drawEdit(const Quad& quad, const EditedPart& part, const Spot& spot);
    // Around parts, each of which covers those before it. The rectangle is in pixels of the surface.
    void beginParts(const __tag_rect& clip);
    void endParts();

private:
    void drawQuad(GLuint position, GLuint textureCoordinate, const Quad& quad, const QuadOnTexture& onTexture);

    struct {
        GLuint program, position, textureCoordinate;
        GLint matrix, texture;
    } m_preview{};
    struct {
        GLuint program, position, textureCoordinate, maskCoordinate;
        GLint matrix, maskEnable, layerPadding, opacity0, opacity1, texture0, texture1, maskTexture;
    } m_edit{};

    Matrix m_eye{};  // projection and view
    int m_height = 0;
    GLuint m_white = 0, m_shadow = 0, m_highlight = 0;
    bool m_isSetUp = false;
};
