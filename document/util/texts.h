#pragma once

#include "foundation/quv_string.h"

namespace ProjectEngine {

using ::CQuvStringA;
using ::CQuvStringW;

// Each answers a new text, to be freed with UtilStrFree; null for null. All 8-bit forms are UTF-8.
char* UtilStrUnicode2Utf8(const char16_t* text);
inline char* UtilStrUnicode2MultiByte(const char16_t* text) { return UtilStrUnicode2Utf8(text); }
inline char* UtilStrUnicode2Platform(const char16_t* path) { return UtilStrUnicode2Utf8(path); }
char16_t* UtilStrMultiByte2Unicode(const char* text);
inline char16_t* UtilStrPlatform2Unicode(const char* path) { return UtilStrMultiByte2Unicode(path); }
char16_t* UtilStrDuplicate(std::u16string_view text);
void UtilStrFree(void* text);

inline bool IsEqual(const char16_t* a, const char16_t* b) { return ViewOf(a) == ViewOf(b); }

// Blanks are space, tab, line feed, form feed and carriage return. Null when there is nothing else.
const char16_t* UtilStrOffsetToFirstNoneWhiteSpace(const char16_t* text);
inline bool UtilStrIsAllWhitespace(const char16_t* text) { return !UtilStrOffsetToFirstNoneWhiteSpace(text); }

}  // namespace ProjectEngine
