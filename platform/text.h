#pragma once

#include <cstddef>
#include <string>
#include <string_view>

#include "platform/export.h"

// The one converter between the system's two forms of text: UTF-16 inside, UTF-8 in files, paths and logs.
//
// Every UTF-16 text survives the way to UTF-8 and back, also a broken one: a lone surrogate is written as the three
// bytes that its number would take. Older files hold both halves of a pair in that form, so it is read as well.
// Any other malformed byte becomes U+FFFD, one for each byte.

ZEL_EXPORT std::string toUtf8(std::u16string_view text);
ZEL_EXPORT std::u16string toUtf16(std::string_view text);

// Whether toUtf16 would take every byte as it is meant. Tells UTF-8 from older 8-bit encodings.
ZEL_EXPORT bool isUtf8(std::string_view text);

// The same into a caller's buffer: at most `room` bytes or units, never a part of a character, no terminator.
// They answer how many were written. Without a buffer they only count, and `room` doesn't matter.
ZEL_EXPORT size_t writeUtf8(std::u16string_view text, char* to, size_t room);
ZEL_EXPORT size_t writeUtf16(std::string_view text, char16_t* to, size_t room);
