#pragma once

#include <cstdint>

#include "gifcodec/growing.h"
#include "platform/result.h"

namespace gif {

// Unpacks the pixels of one frame, in the order of the file.
class LzwDecoder {
public:
    // The stream stands before the code size, and moves only with this decoder until the frame is done.
    Result start(MStreamHandle stream);
    // The next pixels, one byte each; null passes over them. 0x1006 when the data end before, or make no sense.
    Result take(uint8_t* to, size_t count);

private:
    static constexpr uint32_t kMostCodes = 4096;

    struct String {
        uint32_t place = 0;
        uint32_t length = 0;
    };

    void clear();
    bool readCode(uint32_t* code);
    Result nextString();
    Result append(uint32_t code);

    MStreamHandle m_stream = nullptr;

    // Every string of the table stands somewhere in the text that was unpacked since the last clear code: the one
    // before the newest and the byte behind it. So the table only says where. Before the text stand the single bytes.
    // It ends when the table is full, after 8 MB at most.
    Block m_text;
    uint32_t m_end = 0;
    String m_strings[kMostCodes];
    uint32_t m_next = 0;  // the code that the next string gets
    String m_previous;
    String m_untaken;

    uint32_t m_clearCode = 0;
    uint32_t m_rootBits = 0;
    uint32_t m_codeBits = 0;
    uint32_t m_bits = 0;
    uint32_t m_bitCount = 0;
    uint8_t m_data[255];
    uint32_t m_dataSize = 0;
    uint32_t m_dataTaken = 0;
};

}  // namespace gif
