/*
 * Converts between UTF-16 and UTF-8 and tells whether bytes are UTF-8. Both writers run the same
 * loop: a run of ASCII is copied in bulk, then one other character is decoded and encoded, until
 * the text ends or the next character doesn't fit. toUtf8 and toUtf16 call their writer twice,
 * first to count and then to fill a string of that size, so both passes have to count alike.
 */
#include "platform/text.h"

#include <algorithm>
#include <cstdint>
#include <cstring>
#include <type_traits>

namespace {

constexpr char32_t kReplacement = 0xFFFD;

bool isHighSurrogate(char32_t c) { return c >= 0xD800 && c < 0xDC00; }
bool isLowSurrogate(char32_t c) { return c >= 0xDC00 && c < 0xE000; }

struct Character {
    char32_t code;
    int length;  // bytes taken from the text
    bool valid;
};

// The character at the front of a text that isn't empty.
Character firstOf(std::string_view text) {
    // Only one byte is taken, so reading resumes right behind a broken head and a valid character
    // there isn't lost.
    constexpr Character kMalformed = {kReplacement, 1, false};
    const auto byteAt = [&](size_t i) { return static_cast<uint8_t>(text[i]); };

    const uint8_t lead = byteAt(0);
    if (lead < 0x80) return {lead, 1, true};
    // 0xC0 and 0xC1 could only begin needlessly long forms, and from 0xF5 on every code would lie
    // above 0x10FFFF.
    const int length = lead >= 0xC2 && lead < 0xE0   ? 2
                       : lead >= 0xE0 && lead < 0xF0 ? 3
                       : lead >= 0xF0 && lead < 0xF5 ? 4
                                                     : 0;
    if (length == 0 || text.size() < static_cast<size_t>(length)) return kMalformed;

    // The mask leaves the payload of the head. E4 BD A0 gives 4, then 0x13D, then 0x4F60.
    char32_t code = lead & (0x7F >> length);
    for (int i = 1; i < length; ++i) {
        if ((byteAt(i) & 0xC0) != 0x80) return kMalformed;
        code = code << 6 | (byteAt(i) & 0x3F);
    }
    // A longer form than needed could smuggle a '/' or a NUL past somebody's check.
    if ((length == 3 && code < 0x800) || (length == 4 && (code < 0x10000 || code > 0x10FFFF))) return kMalformed;
    // Surrogates in three bytes count as valid here. writeUtf16 writes each as one unit, so two
    // halves in a row form a pair again.
    return {code, length, true};
}

// How many units at the front are ASCII. Most text is: catalogues, paths, numbers. Eight bytes are looked at at once.
template <class Unit>
size_t asciiLength(std::basic_string_view<Unit> text) {
    // The mask has the same pattern for every unit, so byte order doesn't matter.
    constexpr uint64_t kBeyond = sizeof(Unit) == 1 ? 0x8080808080808080 : 0xFF80FF80FF80FF80;
    constexpr size_t kStep = 8 / sizeof(Unit);
    size_t length = 0;
    for (uint64_t units; text.size() - length >= kStep; length += kStep) {
        // The text may start at any address, and memcpy reads it without needing alignment.
        std::memcpy(&units, text.data() + length, sizeof units);
        // The loop below finds the exact unit within this block.
        if (units & kBeyond) break;
    }
    while (length < text.size() && static_cast<std::make_unsigned_t<Unit>>(text[length]) < 0x80) ++length;
    return length;
}

// Expects a code of at most 0x10FFFF and answers the number of bytes. A lone surrogate takes the
// three-byte branch.
int encode(char32_t code, char (&bytes)[4]) {
    const auto tail = [&](int shift) { return static_cast<char>(0x80 | (code >> shift & 0x3F)); };
    if (code < 0x80) {
        bytes[0] = static_cast<char>(code);
        return 1;
    }
    if (code < 0x800) {
        bytes[0] = static_cast<char>(0xC0 | code >> 6);
        bytes[1] = tail(0);
        return 2;
    }
    if (code < 0x10000) {
        bytes[0] = static_cast<char>(0xE0 | code >> 12);
        bytes[1] = tail(6);
        bytes[2] = tail(0);
        return 3;
    }
    bytes[0] = static_cast<char>(0xF0 | code >> 18);
    bytes[1] = tail(12);
    bytes[2] = tail(6);
    bytes[3] = tail(0);
    return 4;
}

}  // namespace

size_t writeUtf8(std::u16string_view text, char* to, size_t room) {
    size_t written = 0;
    for (size_t i = 0; i < text.size(); ++i) {
        if (text[i] < 0x80) {
            const size_t plain = asciiLength(text.substr(i));
            // `written` never exceeds `room`, so the difference can't wrap.
            const size_t taken = to ? std::min(plain, room - written) : plain;
            if (to) std::copy_n(text.data() + i, taken, to + written);
            written += taken;
            // A shortened run means that the buffer is full.
            if (taken < plain) break;
            // The loop's own increment adds the last unit of the run.
            i += plain - 1;
            continue;
        }
        char32_t code = text[i];
        if (isHighSurrogate(code) && i + 1 < text.size() && isLowSurrogate(text[i + 1])) {
            ++i;
            // D83D DCF7 gives 0x10000 + (0x3D << 10) + 0xF7 = 0x1F4F7.
            code = 0x10000 + ((code - 0xD800) << 10) + (text[i] - 0xDC00u);
        }
        char bytes[4];
        const size_t length = encode(code, bytes);
        if (to) {
            // Stopping, rather than trying a shorter character further on, keeps the output a
            // prefix of the whole result.
            if (room - written < length) break;
            for (size_t k = 0; k < length; ++k) to[written + k] = bytes[k];
        }
        written += length;
    }
    return written;
}

size_t writeUtf16(std::string_view text, char16_t* to, size_t room) {
    size_t written = 0;
    while (!text.empty()) {
        if (const size_t plain = asciiLength(text)) {
            const size_t taken = to ? std::min(plain, room - written) : plain;
            if (to) std::copy_n(reinterpret_cast<const uint8_t*>(text.data()), taken, to + written);
            written += taken;
            if (taken < plain) break;
            text.remove_prefix(plain);
            continue;
        }
        const Character character = firstOf(text);
        text.remove_prefix(character.length);
        const size_t units = character.code < 0x10000 ? 1 : 2;
        if (to) {
            if (room - written < units) break;
            if (units == 1) {
                to[written] = static_cast<char16_t>(character.code);
            } else {
                to[written] = static_cast<char16_t>(0xD800 + ((character.code - 0x10000) >> 10));
                // 0x10000 has its low ten bits clear, so it needn't be subtracted here: 0x1F4F7
                // gives 0xDC00 + 0xF7.
                to[written + 1] = static_cast<char16_t>(0xDC00 + (character.code & 0x3FF));
            }
        }
        written += units;
    }
    return written;
}

std::string toUtf8(std::u16string_view text) {
    std::string result(writeUtf8(text, nullptr, 0), '\0');
    writeUtf8(text, result.data(), result.size());
    return result;
}

std::u16string toUtf16(std::string_view text) {
    std::u16string result(writeUtf16(text, nullptr, 0), u'\0');
    writeUtf16(text, result.data(), result.size());
    return result;
}

bool isUtf8(std::string_view text) {
    for (text.remove_prefix(asciiLength(text)); !text.empty(); text.remove_prefix(asciiLength(text))) {
        const Character character = firstOf(text);
        // The flag decides, not the code, because a properly written U+FFFD is valid text.
        if (!character.valid) return false;
        text.remove_prefix(character.length);
    }
    return true;
}
