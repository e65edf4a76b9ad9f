#pragma once

#include <algorithm>
#include <array>
#include <cstdint>
#include <optional>

// What Windows code page 1252 has from 0x80 on; 0 where it has nothing. Its other bytes are the first characters of
// Unicode.
inline constexpr std::array<char16_t, 32> kWindows1252 = {
    0x20AC, 0,      0x201A, 0x0192, 0x201E, 0x2026, 0x2020, 0x2021, 0x02C6, 0x2030, 0x0160,
    0x2039, 0x0152, 0,      0x017D, 0,      0,      0x2018, 0x2019, 0x201C, 0x201D, 0x2022,
    0x2013, 0x2014, 0x02DC, 0x2122, 0x0161, 0x203A, 0x0153, 0,      0x017E, 0x0178,
};

// Bytes that have nothing become the control characters of their numbers, and go back the same way.
constexpr char16_t fromWindows1252(uint8_t byte) {
    const char16_t listed = byte >= 0x80 && byte < 0xA0 ? kWindows1252[byte - 0x80] : 0;
    return listed ? listed : byte;
}

// Nothing for a character that the code page lacks.
constexpr std::optional<uint8_t> toWindows1252(char16_t character) {
    const auto listed = character ? std::ranges::find(kWindows1252, character) : kWindows1252.end();
    if (listed != kWindows1252.end()) return static_cast<uint8_t>(0x80 + (listed - kWindows1252.begin()));
    const auto byte = static_cast<uint8_t>(character);
    return fromWindows1252(byte) == character ? std::optional(byte) : std::nullopt;
}
