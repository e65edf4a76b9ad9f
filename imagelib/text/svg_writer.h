/*
 * Collects text and numbers in one growing buffer that the writer owns. The text and number
 * operators all end in the one for string views, which calls grow when room runs out. A failure is
 * remembered in m_result, so callers can chain their writes and check once.
 */
#pragma once

#include <algorithm>
#include <charconv>
#include <concepts>
#include <cstdint>
#include <string_view>

#include "platform/platform.h"
#include "platform/result.h"

// An SVG text while it grows. It is asked once, at the end, whether there was room for all of it.
class SvgWriter {
public:
    SvgWriter() = default;
    ~SvgWriter() { MMemFree(nullptr, m_text); }
    SvgWriter(const SvgWriter&) = delete;
    SvgWriter& operator=(const SvgWriter&) = delete;

    SvgWriter& operator<<(std::string_view text) {
        // m_size never exceeds m_room, so the difference can't wrap. A piece without room is
        // dropped whole.
        if (text.size() > m_room - m_size && !grow(text.size())) return *this;
        std::copy(text.begin(), text.end(), m_text + m_size);
        m_size += text.size();
        return *this;
    }
    template <std::integral Number>
    SvgWriter& operator<<(Number number) {
        // A 64-bit number takes at most 20 characters, its sign included.
        char digits[24];
        return *this << std::string_view(digits, std::to_chars(digits, std::end(digits), number).ptr);
    }
    // Six decimals.
    SvgWriter& operator<<(float number) {
        // The largest float needs 47: a sign, 39 digits, the point and six decimals.
        char digits[64];
        const auto end = std::to_chars(digits, std::end(digits), number, std::chars_format::fixed, 6).ptr;
        return *this << std::string_view(digits, end);
    }

    Result result() const { return m_result; }
    // Until more is written.
    std::string_view text() const { return {m_text, m_size}; }

private:
    bool grow(size_t more) {
        // No stream is longer.
        constexpr size_t kMost = 0x7FFFFFFF;
        // At least doubles the buffer, so many small writes cause few reallocations. A first piece
        // of 10 bytes reserves 4106.
        const size_t room = std::min(std::max(2 * m_size, m_size + more + 4096), kMost);
        void* const text = more <= kMost - m_size ? MMemRealloc(nullptr, m_text, room) : nullptr;
        if (!text) {
            m_result = kNoMemory;
            return false;
        }
        m_text = static_cast<char*>(text);
        m_room = room;
        return true;
    }

    char* m_text = nullptr;
    size_t m_size = 0;
    size_t m_room = 0;
    Result m_result = kOk;
};
