#pragma once

// A surface without a window, and an OpenGL ES 2 context on it: what the phone's screen is to the album.
// One thread at a time may be current; it alone draws and reads.

#include <cstdint>
#include <vector>

class Surface {
public:
    // Current for the calling thread. Without a driver it is not open.
    Surface(int width, int height);
    ~Surface();
    Surface(const Surface&) = delete;
    Surface& operator=(const Surface&) = delete;

    bool isOpen() const { return m_context; }
    void makeCurrent() const;
    void letGo() const;
    // The context is lost with all that was in it, and a new one takes its place.
    void renewContext();

    int width() const { return m_width; }
    int height() const { return m_height; }
    // 0xAARRGGBB, from the top left.
    std::vector<uint32_t> pixels() const;

private:
    void* m_display = nullptr;
    void* m_config = nullptr;
    void* m_surface = nullptr;
    void* m_context = nullptr;
    int m_width, m_height;
};
