#pragma once

#include <cstdint>

#include "gifcodec/growing.h"
#include "imagelib/components/properties.h"
#include "platform/result.h"

namespace gif {

// Where a table of colours lies in the file, three bytes an entry. None has no entries.
struct ColorTable {
    uint32_t position = 0;
    uint32_t entries = 0;
};

struct Frame {
    // Cut to the screen: those who draw have room for no more. Nothing is left of a frame that lies outside.
    GIFFrameInfo info = {};
    // As the data have it.
    uint32_t dataWidth = 0;
    uint32_t dataHeight = 0;
    ColorTable table;
    uint32_t data = 0;  // position of the code size, which the compressed data follow
};

// What the blocks of a file say, and where its frames lie.
class Contents {
public:
    // From the stream's position on. Whatever follows the last sound block is left out, as a missing trailer is common.
    Result read(MStreamHandle stream);

    uint32_t frameCount() const { return m_frameCount; }
    // Null beyond the last one.
    const Frame* frame(uint32_t index) const {
        return index < m_frameCount ? reinterpret_cast<const Frame*>(m_frames.data()) + index : nullptr;
    }

    uint16_t width = 0;
    uint16_t height = 0;
    ColorTable table;
    int32_t loopCount = 0;  // -1 for ever, 0 when the file doesn't say

private:
    bool add(const Frame& frame);

    Block m_frames;
    uint32_t m_frameCount = 0;
};

}  // namespace gif
