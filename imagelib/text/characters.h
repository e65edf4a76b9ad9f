#pragma once

#include <cstddef>
#include <string_view>
#include <utility>

// The character at a place, which moves behind it. Half a surrogate pair stands for itself.
inline char32_t nextCharacter(std::u16string_view text, size_t& at) {
    const char32_t unit = text[at++];
    if ((unit & 0xFC00) != 0xD800 || at == text.size() || (text[at] & 0xFC00) != 0xDC00) return unit;
    return 0x10000 + ((unit - 0xD800) << 10) + (text[at++] - 0xDC00);
}

inline constexpr char16_t kSoftHyphen = 0x00AD;

// Joiners, direction marks, variation selectors and their likes (Default_Ignorable_Code_Point). They have done their
// work once the text is shaped and in order, and fonts that know them draw a bar or a box.
constexpr bool isInvisible(char32_t character) {
    constexpr std::pair<char32_t, char32_t> kRanges[] = {
        {kSoftHyphen, kSoftHyphen}, {0x034F, 0x034F},   {0x061C, 0x061C},   {0x17B4, 0x17B5},   {0x180B, 0x180F},
        {0x200B, 0x200F},           {0x202A, 0x202E},   {0x2060, 0x206F},   {0xFE00, 0xFE0F},   {0xFEFF, 0xFEFF},
        {0xFFF0, 0xFFF8},           {0x1BCA0, 0x1BCA3}, {0x1D173, 0x1D17A}, {0xE0000, 0xE0FFF},
    };
    for (const auto& [first, last] : kRanges)
        if (character <= last) return character >= first;
    return false;
}

// Whatever no XML document may contain (XML 1.0, 2.2) is neither drawn nor measured.
constexpr bool isDrawn(char32_t character) {
    if (character < 0x20) return character == '\t';
    return (character & 0xFFFFF800) != 0xD800 && character != 0xFFFE && character != 0xFFFF && !isInvisible(character);
}
