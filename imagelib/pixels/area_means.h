#pragma once

#include <cstdint>
#include <memory>

#include "platform/export.h"
#include "platform/rect.h"
#include "platform/result.h"

// Makes a picture smaller while its lines come in: each new pixel is the mean of the area that it covers, as far as the
// picture goes.
class ZEL_EXPORT AreaMeans {
public:
    // So many pixels of the picture become so many new ones: {2, 1} halves.
    struct Ratio {
        int32_t from, to;
        int32_t of(int32_t length) const;  // a part of a pixel is one
    };
    // Pixels are whole bytes. Where one of them is alpha, colours count by it; premultiplied ones have none here.
    struct Pixel {
        int bytes;
        int alpha = -1;
    };

    // Writes from the target on, which has room for both ratios of the picture's size.
    Result begin(__tag_size picture, Ratio across, Ratio down, Pixel pixel, uint8_t* target, int32_t pitch);
    // The next line. After the last one all of the target is written.
    void add(const uint8_t* line);

private:
    void addPart(const uint8_t* line, uint32_t part);
    void writeRow();

    __tag_size m_picture = {};
    Ratio m_across = {1, 1}, m_down = {1, 1};
    Pixel m_pixel = {};
    uint8_t* m_target = nullptr;
    ptrdiff_t m_pitch = 0;
    int32_t m_lines = 0;     // that were added
    uint32_t m_covered = 0;  // of the row that grows, in parts of a line
    // For each column of the picture its bytes, and behind them all their weights if there is alpha.
    std::unique_ptr<uint32_t[]> m_sums;
};
