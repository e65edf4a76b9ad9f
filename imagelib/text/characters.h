#pragma once

#include <cstddef>
#include <string_view>

// The character at a place, which moves behind it. Half a surrogate pair stands for itself.
inline char32_t nextCharacter(std::u16string_view text, size_t& at) {
    const char32_t unit = text[at++];
    if ((unit & 0xFC00) != 0xD800 || at == text.size() || (text[at] & 0xFC00) != 0xDC00) return unit;
    return 0x10000 + ((unit - 0xD800) << 10) + (text[at++] - 0xDC00);
}

// Whether an XML document may contain it (XML 1.0, 2.2). Whatever it may not is neither drawn nor measured.
constexpr bool isDrawn(char32_t character) {
    if (character < 0x20) return character == '\t';
    return (character & 0xFFFFF800) != 0xD800 && character != 0xFFFE && character != 0xFFFF;
}
