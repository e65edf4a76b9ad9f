#pragma once

#include <cstdint>
#include <string_view>

#include "foundation/quv_string.h"

// A UTF-16 text that can tell when memory runs out: every change that answers false left the text as it was.
class CMStr {
public:
    static constexpr int64_t kLongest = 1 << 30;

    CMStr() = default;
    explicit CMStr(const char16_t* text) { SetString(text); }
    CMStr(const CMStr& other) { *this = other; }
    CMStr(CMStr&& other) noexcept { *this = static_cast<CMStr&&>(other); }
    ~CMStr();

    CMStr& operator=(const CMStr& other);
    CMStr& operator=(CMStr&& other) noexcept;
    CMStr& operator=(const char16_t* text);
    CMStr& operator+=(const char16_t* text);
    CMStr& operator+=(const CMStr& other) { return *this += other.m_text; }

    bool SetString(const char16_t* text) { return SetString(ViewOf(text)); }
    bool SetString(std::u16string_view text);
    // Replaces count units from at by the text, which must not be a part of this one.
    bool replace(int32_t at, int32_t count, std::u16string_view text);
    // Cuts the text, or lengthens it with NULs.
    bool resize(int32_t n);
    // -1 when absent.
    int32_t find(char16_t unit, int32_t start) const;
    int32_t find(const char16_t* text, int32_t start) const;
    // False, and an empty text, when the part does not fit the buffer with a terminator.
    bool substr(int32_t start, int32_t count, char16_t* buffer, int32_t size) const;
    // A key of the first four units.
    uint32_t operator[](const CMStr&) const;

    int32_t length() const { return m_length; }
    const char16_t* text() const { return m_text; }
    char16_t* text() { return m_text; }

private:
    bool reserve(int32_t length);

    static char16_t s_empty[1];
    char16_t* m_text = s_empty;
    int32_t m_length = 0;
    int32_t m_capacity = 0;  // with the terminator; 0: the shared empty text
};
