#pragma once

#include "imaging/vector/memory.h"
#include "imaging/vector/ygl.h"

// A byte for each pixel of an offscreen: how much of what is drawn there shows.
struct GMaskCanvas {
    int32_t x = 0, y = 0, width = 0, height = 0;
    GArray<uint8_t> bytes;

    // Null outside.
    uint8_t* at(int px, int py) const {
        const int64_t column = int64_t{px} - x, row = int64_t{py} - y;
        if (column < 0 || row < 0 || column >= width || row >= height) return nullptr;
        return &bytes[row * width + column];
    }
};

// The caller's pixels as the renderers write them. Columns and rows count from the first pixel; whatever lies outside
// the clip box or behind the clip mask is left alone. The last column of a line is drawn.
class GOffscreen {
public:
    explicit GOffscreen(const _GOFFSCR& description);

    int format() const { return m_format; }
    int width() const { return m_width; }
    int height() const { return m_height; }
    void setClip(int left, int top, int right, int bottom);  // right and bottom outside

    GMaskCanvas* target = nullptr;  // of the canvas that is drawn into
    GMaskCanvas* mask = nullptr;    // what everything is drawn through

    // The colour's alpha is the coverage. 240 and more counts as opaque, except that grey pixels take one pixel's
    // coverage to the last step.
    void ValSet(int x, int y, _GRGBA colour);
    void BlendPx(_GRGBA colour, uint8_t* pixel) const;
    void DrawLine(int x, int y, int last, _GRGBA colour);

    // Into the target mask: the byte moves towards the value by (weight + 1) / 256.
    void BlendMask(int x, int y, int value, int weight);
    void SetLineClipMask(int x, int y, int last, uint8_t value, uint8_t weight);

    void Clear(_GRGBA colour);

    // For renderers that write pixels themselves. Null outside the clip box.
    uint8_t* pixelAt(int x, int y) const { return isInside(x, y) ? address(x, y) : nullptr; }
    // What the clip mask leaves of a coverage.
    int masked(int x, int y, int coverage) const {
        if (!mask) return coverage;
        const uint8_t* byte = mask->at(x, y);
        return byte ? coverage * *byte >> 8 : 0;
    }

private:
    bool isInside(int x, int y) const { return x >= m_left && x < m_right && y >= m_top && y < m_bottom; }
    uint8_t* address(int x, int y) const { return m_pixels + int64_t{y} * m_pitch + int64_t{x} * m_pixelBytes; }
    // Cuts a line to the clip box; false when nothing is left.
    bool cut(int& x, int y, int& end) const;
    void store(_GRGBA colour, uint8_t* pixel) const;
    // One pixel, repeated up to the end.
    void repeat(uint8_t* first, int count) const;

    uint8_t* m_pixels;
    int32_t m_pitch, m_format;
    int m_width, m_height, m_pixelBytes;
    int m_left = 0, m_top = 0, m_right = 0, m_bottom = 0;
};
