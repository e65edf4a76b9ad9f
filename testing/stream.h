#pragma once

#include <string>
#include <string_view>

#include "platform/platform.h"

// A stream in memory that closes itself.
class TestStream {
public:
    // Empty, and growing as it is written.
    TestStream() : handle(MStreamOpenFromMemoryBlock(nullptr, 0)) {}
    explicit TestStream(std::string_view content) : TestStream() {
        MStreamWrite(handle, content.data(), uint32_t(content.size()));
        MStreamSeek(handle, kFromStart, 0);
    }
    ~TestStream() { MStreamClose(handle); }
    TestStream(const TestStream&) = delete;
    TestStream& operator=(const TestStream&) = delete;

    // All of it; the position stays.
    std::string content() const {
        const uint32_t position = MStreamTell(handle);
        std::string all(MStreamGetSize(handle), '\0');
        MStreamSeek(handle, kFromStart, 0);
        all.resize(MStreamRead(handle, all.data(), uint32_t(all.size())));
        MStreamSeek(handle, kFromStart, int32_t(position));
        return all;
    }

    const MStreamHandle handle;
};
