#pragma once

#include <memory>
#include <string_view>

#include "platform/platform.h"
#include "platform/result.h"

// The whole stream from its start, or its first bytes. The stream's position stays.
class StreamText {
public:
    Result read(MStreamHandle stream, uint32_t atMost = UINT32_MAX);
    std::string_view text() const { return {m_bytes.get(), m_size}; }

private:
    std::unique_ptr<char[]> m_bytes;
    size_t m_size = 0;
};
