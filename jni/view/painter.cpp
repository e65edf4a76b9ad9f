/*
 * Draws quads through two shader programs: a plain one for pages, covers and shadows, and one for
 * edited parts with layer, mask, opacity and rotation. In a new context Setup must run first, then
 * setViewport for the eye matrix that each quad starts from, and InitDefaultTexture for the
 * built-in textures. A frame runs from begin, which clears, to end. The depth test is on in
 * between, except within drawShadow and from beginParts to endParts, where the order of drawing
 * decides.
 */
#include "jni/view/painter.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "jni/provider/texture_store.h"

namespace {

// The quad twice, once for each way it may face, since back faces are left out.
constexpr GLubyte indices[] = {0, 2, 3, 0, 1, 3};

constexpr char gVertexShader[] = R"(
uniform mat4 uMVPMatrix;
attribute vec3 aPosition;
attribute vec2 aTextureCoord;
attribute vec2 aMaskCoord;
varying vec2 vTextureCoord;
varying vec2 vMaskCoord;
void main() {
    gl_Position = uMVPMatrix * vec4(aPosition, 1.0);
    vTextureCoord = aTextureCoord;
    vMaskCoord = aMaskCoord;
})";

constexpr char gPreviewFragmentShader[] = R"(
precision mediump float;
varying vec2 vTextureCoord;
uniform sampler2D sTexture;
void main() { gl_FragColor = texture2D(sTexture, vTextureCoord); }
)";

// The layer is mixed over its padding by its own alpha times u_Opacity0, and the result is opaque
// before u_Opacity1 applies. A layer alpha of 0.5 and u_Opacity0 of 0.8 give 40 % layer and 60 %
// padding. Without a layer u_Opacity1 has no effect.
constexpr char gEditFragmentShader[] = R"(
precision mediump float;
varying vec2 vTextureCoord;
varying vec2 vMaskCoord;
uniform bool u_maskenable;
uniform bool u_LayerPadding;
uniform sampler2D sMaskTexture;
uniform sampler2D sTexture0;
uniform sampler2D sTexture1;
uniform float u_Opacity0;
uniform float u_Opacity1;
void main() {
    vec4 color = texture2D(sTexture0, vTextureCoord);
    float opacity = u_Opacity0;
    if (u_LayerPadding) {
        vec4 layer = texture2D(sTexture1, vTextureCoord);
        color = vec4(mix(color.rgb, layer.rgb, layer.a * u_Opacity0), 1.0);
        opacity = u_Opacity1;
    }
    if (u_maskenable) opacity *= texture2D(sMaskTexture, vMaskCoord).a;
    gl_FragColor = vec4(color.rgb, color.a * opacity);
})";

GLuint loadShader(GLenum type, const char* source) {
    const GLuint shader = glCreateShader(type);
    if (!shader) return 0;
    glShaderSource(shader, 1, &source, nullptr);
    glCompileShader(shader);
    GLint compiled = 0;
    glGetShaderiv(shader, GL_COMPILE_STATUS, &compiled);
    if (compiled) return shader;
    glDeleteShader(shader);
    return 0;
}

// 0 when the driver refuses it. Nothing is drawn with it then.
GLuint createProgram(const char* vertexSource, const char* fragmentSource) {
    const GLuint vertex = loadShader(GL_VERTEX_SHADER, vertexSource);
    const GLuint fragment = vertex ? loadShader(GL_FRAGMENT_SHADER, fragmentSource) : 0;
    const GLuint program = fragment ? glCreateProgram() : 0;
    if (program) {
        glAttachShader(program, vertex);
        glAttachShader(program, fragment);
        glLinkProgram(program);
    }
    // They go with their program. 0 is ignored.
    glDeleteShader(vertex);
    glDeleteShader(fragment);
    if (!program) return 0;
    GLint linked = 0;
    glGetProgramiv(program, GL_LINK_STATUS, &linked);
    if (linked) return program;
    glDeleteProgram(program);
    return 0;
}

}  // namespace

void Painter::Setup() {
    m_edit.program = createProgram(gVertexShader, gEditFragmentShader);
    const auto attribute = [](GLuint program, const char* name) {
        return static_cast<GLuint>(glGetAttribLocation(program, name));
    };
    m_edit.position = attribute(m_edit.program, "aPosition");
    m_edit.textureCoordinate = attribute(m_edit.program, "aTextureCoord");
    m_edit.maskCoordinate = attribute(m_edit.program, "aMaskCoord");
    m_edit.matrix = glGetUniformLocation(m_edit.program, "uMVPMatrix");
    m_edit.maskEnable = glGetUniformLocation(m_edit.program, "u_maskenable");
    m_edit.layerPadding = glGetUniformLocation(m_edit.program, "u_LayerPadding");
    m_edit.opacity0 = glGetUniformLocation(m_edit.program, "u_Opacity0");
    m_edit.opacity1 = glGetUniformLocation(m_edit.program, "u_Opacity1");
    m_edit.texture0 = glGetUniformLocation(m_edit.program, "sTexture0");
    m_edit.texture1 = glGetUniformLocation(m_edit.program, "sTexture1");
    m_edit.maskTexture = glGetUniformLocation(m_edit.program, "sMaskTexture");

    m_preview.program = createProgram(gVertexShader, gPreviewFragmentShader);
    m_preview.position = attribute(m_preview.program, "aPosition");
    m_preview.textureCoordinate = attribute(m_preview.program, "aTextureCoord");
    m_preview.matrix = glGetUniformLocation(m_preview.program, "uMVPMatrix");
    m_preview.texture = glGetUniformLocation(m_preview.program, "sTexture");

    constexpr float kGrey = 100 / 255.f;
    glClearColor(kGrey, kGrey, kGrey, 1);
    glClearDepthf(1);
    glEnable(GL_DEPTH_TEST);
    glDepthFunc(GL_LEQUAL);
    glDepthMask(GL_TRUE);
    // Names of the old context mean nothing in this one, so they are dropped and not deleted;
    // InitDefaultTexture makes a texture wherever it finds 0.
    m_white = m_shadow = m_highlight = 0;
    m_isSetUp = true;
}

void Painter::setViewport(int width, int height) {
    glViewport(0, 0, width, height);
    m_height = height;
    Matrix view, projection;
    setLookAtM(view, {0, 0, 200}, {0, 0, 0}, {0, 1, 0});
    const float x = static_cast<float>(width) / 2, y = static_cast<float>(height) / 2;
    // The near plane is 100 before the eye and as large as the surface, so a unit there is one
    // pixel. At z = -600 the distance is 800 and a pixel takes 8 units, as unitsAt says. Only z
    // from 100 down to -800 is in sight.
    frustumM(projection, -x, x, -y, y, 100, 1000);
    m_eye = multiplyMM(projection, view);
}

void Painter::InitDefaultTexture() {
    if (!m_white) {
        const std::vector<uint8_t> pixels(32 * 32 * 3, 255);
        uploadTexture(m_white, GL_RGB, 32, 32, pixels.data(), GL_NEAREST);
    }
    if (!m_shadow) {
        constexpr uint8_t kAlpha[] = {10, 30, 40, 60, 70, 70, 60, 40, 30, 10};
        uint8_t pixels[4 * std::size(kAlpha)] = {};
        // The colour stays black and only alpha varies, so the shadow is darkest in its middle, at
        // 70 / 255 or about 27 %. The single row stretches over the whole height of the quad.
        for (size_t i = 0; i < std::size(kAlpha); ++i) pixels[4 * i + 3] = kAlpha[i];
        uploadTexture(m_shadow, GL_RGBA, std::size(kAlpha), 1, pixels);
    }
    if (!m_highlight) {
        constexpr uint8_t kBlue[] = {10, 120, 180, 255};
        uploadTexture(m_highlight, GL_RGBA, 1, 1, kBlue);
    }
}

void Painter::deleteDefaultTexture() {
    const GLuint textures[] = {m_white, m_shadow, m_highlight};
    glDeleteTextures(std::size(textures), textures);  // 0 is ignored
    m_white = m_shadow = m_highlight = 0;
}

GlNames Painter::takeNames() {
    // The zeros left behind make draw and drawEdit return at once, and a later
    // deleteDefaultTexture cannot delete what has been handed out.
    return {{std::exchange(m_white, 0), std::exchange(m_shadow, 0), std::exchange(m_highlight, 0)},
            {std::exchange(m_preview.program, 0), std::exchange(m_edit.program, 0)}};
}

void Painter::clear() { glClear(GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT); }

void Painter::begin() {
    glFrontFace(GL_CCW);
    glCullFace(GL_BACK);
    glEnable(GL_CULL_FACE);
    clear();
}

void Painter::end() {
    glFlush();
    glDisable(GL_CULL_FACE);
    glUseProgram(0);
}

void Painter::drawQuad(GLuint position, GLuint textureCoordinate, const Quad& quad, const QuadOnTexture& onTexture) {
    // GL gets pointers here, not copies, and reads through them in glDrawElements. Both arrays
    // must live until then, and no array buffer may be bound, or the pointers would count as
    // offsets into it.
    glVertexAttribPointer(position, 3, GL_FLOAT, GL_FALSE, 0, quad.data());
    glVertexAttribPointer(textureCoordinate, 2, GL_FLOAT, GL_FALSE, 0, onTexture.data());
    glEnableVertexAttribArray(position);
    glEnableVertexAttribArray(textureCoordinate);
    // The strip makes the triangles 0 2 3, 2 3 0, 3 0 1 and 0 1 3. As a strip turns every second
    // one round, the upper left half and the lower right half each face both ways.
    glDrawElements(GL_TRIANGLE_STRIP, std::size(indices), GL_UNSIGNED_BYTE, indices);
}

void Painter::draw(const Quad& quad, GLuint texture, const Spot& spot, float scaleX, float scaleY, Growth growth) {
    if (!m_preview.program) return;
    glUseProgram(m_preview.program);
    glActiveTexture(GL_TEXTURE0);
    glBindTexture(GL_TEXTURE_2D, texture);
    glUniform1i(m_preview.texture, 0);
    Matrix matrix = m_eye;
    // The call made last acts first on the quad. With spot.x = 100 and scaleX = 2, kInPlace widens
    // it around 100, while kFromCentre moves its middle to 200 as well.
    if (growth == kFromCentre) scaleM(matrix, scaleX, scaleY, 1);
    translateM(matrix, spot.x, spot.y, spot.z);
    if (growth == kInPlace) scaleM(matrix, scaleX, scaleY, 1);
    glUniformMatrix4fv(m_preview.matrix, 1, GL_FALSE, matrix.data());
    drawQuad(m_preview.position, m_preview.textureCoordinate, quad, textureVertexFront);
}

void Painter::drawShadow(const Quad& quad, const Spot& spot, float scaleX, float scaleY) {
    glEnable(GL_BLEND);
    glBlendFunc(GL_SRC_ALPHA, GL_ONE_MINUS_SRC_ALPHA);
    // Without the test nothing is written to the depth buffer either, so the shadow hides nothing
    // drawn later. It also ignores what is nearer, so it must come after what it darkens.
    glDisable(GL_DEPTH_TEST);
    draw(quad, m_shadow, spot, scaleX, scaleY);
    glEnable(GL_DEPTH_TEST);
    glDisable(GL_BLEND);
}

void Painter::drawEdit(const Quad& quad, const EditedPart& part, const Spot& spot) {
    if (!m_edit.program) return;
    glUseProgram(m_edit.program);
    const GLuint textures[] = {part.texture, part.layer, part.mask};
    for (int unit = 0; unit < 3; ++unit) {
        // A skipped unit may still hold an older texture; for layer and mask, the two switches
        // below keep the shader from using it.
        if (!textures[unit]) continue;
        glActiveTexture(GL_TEXTURE0 + unit);
        glBindTexture(GL_TEXTURE_2D, textures[unit]);
    }
    glActiveTexture(GL_TEXTURE0);
    glUniform1i(m_edit.texture0, 0);
    glUniform1i(m_edit.texture1, 1);
    glUniform1i(m_edit.maskTexture, 2);
    glUniform1i(m_edit.maskEnable, part.mask != 0);
    glUniform1i(m_edit.layerPadding, part.layer != 0);
    glUniform1f(m_edit.opacity0, part.opacity);
    glUniform1f(m_edit.opacity1, part.wholeOpacity);
    Matrix matrix = m_eye;
    translateM(matrix, spot.x, spot.y, spot.z);
    rotateM(matrix, part.degrees, 0, 0, 1);
    glUniformMatrix4fv(m_edit.matrix, 1, GL_FALSE, matrix.data());
    glVertexAttribPointer(m_edit.maskCoordinate, 2, GL_FLOAT, GL_FALSE, 0, textureVertexFront.data());
    glEnableVertexAttribArray(m_edit.maskCoordinate);
    drawQuad(m_edit.position, m_edit.textureCoordinate, quad, part.onTexture);
    glDisableVertexAttribArray(m_edit.maskCoordinate);  // the other program has no such array
}

void Painter::beginParts(const __tag_rect& clip) {
    glEnable(GL_SCISSOR_TEST);
    // GL counts from the bottom: with a height of 1000, a clip from 200 to 900 starts at y = 100
    // and is 700 high. A negative size is a GL error, so it becomes 0 and nothing shows.
    glScissor(clip.left, m_height - clip.bottom, std::max(clip.right - clip.left, 0),
              std::max(clip.bottom - clip.top, 0));
    glEnable(GL_BLEND);
    glBlendFunc(GL_SRC_ALPHA, GL_ONE_MINUS_SRC_ALPHA);
    glDisable(GL_DEPTH_TEST);
}

// glClear obeys the scissor too, so this must run before the next frame begins.
void Painter::endParts() {
    glEnable(GL_DEPTH_TEST);
    glDisable(GL_BLEND);
    glDisable(GL_SCISSOR_TEST);
}
