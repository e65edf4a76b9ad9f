/*
 * Implements the platform's calls on UTF-16 strings and its conversions into a caller's buffer.
 * The conversions share `terminated`, which holds back one unit for the terminator and returns the
 * length without it; those between UTF-8 and UTF-16 also use `view` to find the end of the source.
 * Copying and appending get no size, so the caller has to provide the room.
 */
#include <algorithm>
#include <cstring>
#include <string_view>

#include "platform/platform.h"
#include "platform/text.h"

namespace {

// Puts the terminator behind what `write` has put into the room before it.
template <class Unit, class Write>
int32_t terminated(Unit* destination, int32_t size, Write write) {
    // With no room even for a terminator, the destination stays untouched.
    if (!destination || size <= 0) return 0;
    // A size of 1 leaves a room of 0, and the result is just the terminator.
    const size_t written = write(destination, static_cast<size_t>(size) - 1);
    destination[written] = 0;
    return static_cast<int32_t>(written);
}

// A text of known length still ends at a terminator within it.
template <class Unit>
std::basic_string_view<Unit> view(const Unit* text, int32_t length) {
    if (!text) return {};
    // A negative length means that the text runs to its terminator.
    if (length < 0) return text;
    return {text, static_cast<size_t>(std::find(text, text + length, Unit{}) - text)};
}

}  // namespace

uint32_t MWCsLen(const MWChar* text) { return static_cast<uint32_t>(view(text, -1).size()); }

MWChar* MWCsCpy(MWChar* destination, const MWChar* source) {
    // The extra unit is the terminator. memmove allows source and destination to overlap.
    if (destination && source) std::memmove(destination, source, (view(source, -1).size() + 1) * sizeof(MWChar));
    return destination;
}

MWChar* MWCsCat(MWChar* destination, const MWChar* source) {
    if (destination && source) MWCsCpy(destination + MWCsLen(destination), source);
    return destination;
}

MWChar* MWCsStr(const MWChar* text, const MWChar* part) {
    if (!text || !part) return nullptr;
    // An empty part is found at 0, which returns the text itself.
    const size_t found = view(text, -1).find(part);
    return found == std::u16string_view::npos ? nullptr : const_cast<MWChar*>(text) + found;
}

MWChar* MWCsMakeLower(MWChar* text) {
    for (MWChar* c = text; c && *c; ++c)
        if (*c >= u'A' && *c <= u'Z') *c += u'a' - u'A';
    return text;
}

int32_t MUnicodeToUTF8(const MWChar* text, char* destination, int32_t bytes) {
    return MWideCharToMultiByte(0, text, -1, destination, bytes);
}

int32_t MUTF8ToUnicode(const char* text, MWChar* destination, int32_t units) {
    return MMultiByteToWideChar(0, text, -1, destination, units);
}

// The first argument is ignored: whatever its value, the bytes are UTF-8.
int32_t MWideCharToMultiByte(uint32_t, const MWChar* text, int32_t length, char* destination, int32_t bytes) {
    return terminated(destination, bytes,
                      [&](char* to, size_t room) { return writeUtf8(view(text, length), to, room); });
}

int32_t MMultiByteToWideChar(uint32_t, const char* text, int32_t length, MWChar* destination, int32_t units) {
    return terminated(destination, units,
                      [&](MWChar* to, size_t room) { return writeUtf16(view(text, length), to, room); });
}

int32_t MCharToWChar(const char* text, MWChar* destination, int32_t units) {
    return terminated(destination, units, [&](MWChar* to, size_t room) {
        size_t i = 0;
        // Going through uint8_t makes the byte E9 U+00E9, where a signed char would give 0xFFE9.
        for (; text && i < room && text[i]; ++i) to[i] = static_cast<uint8_t>(text[i]);
        return i;
    });
}

int32_t MWCharToChar(const MWChar* text, char* destination, int32_t bytes) {
    return terminated(destination, bytes, [&](char* to, size_t room) {
        size_t i = 0;
        // Works by units, so a surrogate pair becomes two question marks.
        for (; text && i < room && text[i]; ++i) to[i] = text[i] > 0xFF ? '?' : static_cast<char>(text[i]);
        return i;
    });
}
