/*
 * Makes an off-screen EGL surface with an OpenGL ES 2 context, and reads its pixels back.
 * Construction stops at the first setup step that fails and leaves the context null, by which
 * isOpen tells the outcome.
 */
#include "java/host/surface.h"

#include <EGL/egl.h>
#include <EGL/eglext.h>
#include <GLES2/gl2.h>

#include <cstddef>

namespace {

constexpr EGLint kContext[] = {EGL_CONTEXT_CLIENT_VERSION, 2, EGL_NONE};
// Handed to EGL as one flat list of names and values, so the rows must stay pairs, with EGL_NONE
// last.
constexpr EGLint kConfig[][2] = {
    {EGL_SURFACE_TYPE, EGL_PBUFFER_BIT},
    {EGL_RENDERABLE_TYPE, EGL_OPENGL_ES2_BIT},
    {EGL_RED_SIZE, 8},
    {EGL_GREEN_SIZE, 8},
    {EGL_BLUE_SIZE, 8},
    {EGL_ALPHA_SIZE, 8},
    {EGL_DEPTH_SIZE, 16},
    {EGL_NONE, EGL_NONE},
};

}  // namespace

Surface::Surface(int width, int height) : m_width(width), m_height(height) {
    // This platform of Mesa needs no window system.
    m_display = eglGetPlatformDisplay(EGL_PLATFORM_SURFACELESS_MESA, nullptr, nullptr);
    EGLint count = 0;
    if (!eglInitialize(m_display, nullptr, nullptr) || !eglBindAPI(EGL_OPENGL_ES_API) ||
        !eglChooseConfig(m_display, kConfig[0], &m_config, 1, &count) || count == 0)
        return;
    const EGLint size[] = {EGL_WIDTH, width, EGL_HEIGHT, height, EGL_NONE};
    m_surface = eglCreatePbufferSurface(m_display, m_config, size);
    m_context = eglCreateContext(m_display, m_config, EGL_NO_CONTEXT, kContext);
    makeCurrent();
}

Surface::~Surface() {
    // EGL puts off destroying what is still current, so the context is released first.
    letGo();
    if (m_context) eglDestroyContext(m_display, m_context);
    if (m_surface) eglDestroySurface(m_display, m_surface);
    // The display is one for the process: other surfaces may still use it.
}

void Surface::makeCurrent() const { eglMakeCurrent(m_display, m_surface, m_surface, m_context); }

void Surface::letGo() const { eglMakeCurrent(m_display, EGL_NO_SURFACE, EGL_NO_SURFACE, EGL_NO_CONTEXT); }

void Surface::renewContext() {
    // Released first so that the old context really ends. The surface and its configuration are
    // used again.
    letGo();
    eglDestroyContext(m_display, m_context);
    m_context = eglCreateContext(m_display, m_config, EGL_NO_CONTEXT, kContext);
    makeCurrent();
}

std::vector<uint32_t> Surface::pixels() const {
    std::vector<uint8_t> rgba(size_t(4) * m_width * m_height);
    // Four bytes a pixel meet OpenGL's default row alignment of 4, so rows have no padding.
    glReadPixels(0, 0, m_width, m_height, GL_RGBA, GL_UNSIGNED_BYTE, rgba.data());
    std::vector<uint32_t> pixels(size_t(m_width) * m_height);
    const uint8_t* from = rgba.data();
    // OpenGL delivers the bottom row first, so the last row is filled first. Bytes 10, 20, 30, FF
    // in hexadecimal become 0xFF102030.
    for (int y = m_height - 1; y >= 0; --y)
        for (int x = 0; x < m_width; ++x, from += 4)
            pixels[size_t(y) * m_width + x] = uint32_t(from[3]) << 24 | from[0] << 16 | from[1] << 8 | from[2];
    return pixels;
}
