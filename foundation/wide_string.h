#pragma once

// Functions on NUL-terminated UTF-16 text: length, copy, compare, search, numbers, formatting; and the UTF-16
// forms of the platform's file calls. Letter case and character classes know ASCII only. Nothing asks the locale.
//
// The platform's own names among them (MWCsCmp, MGetFileInfoW ...) are built here, on its UTF-8 calls.

#include <concepts>
#include <cstddef>
#include <cstdint>
#include <type_traits>

#include "foundation/quv_string.h"
#include "platform/platform.h"

// Length and copy. Null has length 0; quv_wcscpy and quv_wcscat trust the destination's size.
int32_t quv_wcslen(const char16_t* text);
char16_t* quv_wcscpy(char16_t* to, const char16_t* from);
// Fills the rest of the n units with NUL, but writes no terminator when the source has n units or more.
char16_t* quv_wcsncpy(char16_t* to, const char16_t* from, int32_t n);
char16_t* quv_wcscat(char16_t* to, const char16_t* from);
char16_t* MWCsNCpy(char16_t* to, const char16_t* from, int32_t n);

// Compare. The difference of the first unequal units, 0 when equal. The forms that ignore case fold to lower case
// (quv_wcscmpi, MMWCsICmp) or to upper case (MWCsICmp, MWCsNICmp): they order '_' differently among letters.
int32_t quv_wcscmp(const char16_t* a, const char16_t* b);
int32_t quv_wcscmpi(const char16_t* a, const char16_t* b);
int32_t MMWCsICmp(const char16_t* a, const char16_t* b);
int32_t MWCsCmp(const char16_t* a, const char16_t* b);
int32_t MWCsICmp(const char16_t* a, const char16_t* b);
int32_t MWCsNCmp(const char16_t* a, const char16_t* b, int32_t n);
int32_t MWCsNICmp(const char16_t* a, const char16_t* b, int32_t n);
// These answer -1, 0 or 1.
int32_t quv_wcsnicmp(const char16_t* a, const char16_t* b, int32_t n);
int32_t quv_strnicmp(const char* a, const char* b, int32_t n);
int32_t quv_strcmpi(const char* a, const char* b);

// Search. Null when absent; the unit 0 is found at the terminator, the empty needle at the start.
const char16_t* quv_wcsstr(const char16_t* text, const char16_t* needle);
const char16_t* quv_wcschr(const char16_t* text, char16_t unit);
const char16_t* quv_wcsrchr(const char16_t* text, char16_t unit);
inline char16_t* quv_wcsstr(char16_t* text, const char16_t* needle) {
    return const_cast<char16_t*>(quv_wcsstr(static_cast<const char16_t*>(text), needle));
}
inline char16_t* quv_wcschr(char16_t* text, char16_t unit) {
    return const_cast<char16_t*>(quv_wcschr(static_cast<const char16_t*>(text), unit));
}
inline char16_t* quv_wcsrchr(char16_t* text, char16_t unit) {
    return const_cast<char16_t*>(quv_wcsrchr(static_cast<const char16_t*>(text), unit));
}
inline const char16_t* MWCsChr(const char16_t* text, char16_t unit) { return quv_wcschr(text, unit); }
inline const char16_t* MWCsRChr(const char16_t* text, char16_t unit) { return quv_wcsrchr(text, unit); }
inline char16_t* MWCsChr(char16_t* text, char16_t unit) { return quv_wcschr(text, unit); }
inline char16_t* MWCsRChr(char16_t* text, char16_t unit) { return quv_wcsrchr(text, unit); }

// Case and class.
char16_t quv_towupper(char16_t unit);
char16_t quv_towlower(char16_t unit);
char16_t* quv_wcslwr(char16_t* text);
char16_t* quv_wcsupr(char16_t* text);    // changes nothing
int32_t MMWCsMakeLower(char16_t* text);  // 0, or 2 for null
bool quv_iswalnum(char16_t unit);
bool quv_iswalpha(char16_t unit);
bool quv_iswcntrl(char16_t unit);
bool quv_iswdigit(char16_t unit);
bool quv_iswspace(char16_t unit);

// Numbers at the start of a text. Out of range gives the nearest limit and ERANGE. The end pointer, when given,
// receives the first unit that was not used, or the text when there is no number.
int32_t quv_wcstol(const char16_t* text, const char16_t** end, int32_t base);
uint32_t quv_wcstoul(const char16_t* text, const char16_t** end, int32_t base);
inline int32_t quv_wcstol16(const char16_t* text, const char16_t** end, int32_t base) {
    return quv_wcstol(text, end, base);
}
inline uint32_t quv_wcstoul16(const char16_t* text, const char16_t** end, int32_t base) {
    return quv_wcstoul(text, end, base);
}
inline int32_t quv_wtol(const char16_t* text) { return quv_wcstol(text, nullptr, 10); }
inline int32_t quv_wtol16(const char16_t* text) { return quv_wcstol(text, nullptr, 10); }
double quv_wcstod(const char16_t* text, const char16_t** end = nullptr);
// 0 for null, and for a text without a number.
int32_t MWtoi(const char16_t* text);
inline int32_t quv_wtoi(const char16_t* text) { return MWtoi(text); }

enum EWPrintfValueType {
    kWPrintfInt32,
    kWPrintfUInt32,
    kWPrintfInt64,
    kWPrintfUInt64,
    kWPrintfPointer,
    kWPrintfDouble,
    kWPrintfText,
    kWPrintfCharacter,
};

// One value for the formatter, with what it is: a format that asks for something else is answered with 0 or
// nothing, never with stray memory.
class MWPrintfValue {
public:
    template <class T>
    requires std::is_integral_v<T> || std::is_enum_v<T> MWPrintfValue(T value)
        : integer(static_cast<uint64_t>(value)) {}
    MWPrintfValue(double value) : real(value) {}
    MWPrintfValue(const char16_t* value) : text(value), integer(reinterpret_cast<uintptr_t>(value)) {}
    MWPrintfValue(const CQuvStringW& value) : MWPrintfValue(static_cast<const char16_t*>(value)) {}
    MWPrintfValue(const void* value) : integer(reinterpret_cast<uintptr_t>(value)) {}
    MWPrintfValue(const char*) = delete;  // "%s" takes UTF-16 text

    const char16_t* text = nullptr;
    uint64_t integer = 0;
    double real = 0;
};

CQuvStringW MWFormatValues(const char16_t* format, const MWPrintfValue* values, size_t count);

// Printf for UTF-16: d i u o x X c s p f e E a A with flags, width, precision and the lengths h, l and ll.
// Without ll integers have 32 bits. Other conversions, %g among them, are copied as they stand.
// Widths and precisions of %s count bytes of UTF-8.
template <class... Values>
CQuvStringW MWFormat(const char16_t* format, const Values&... values) {
    const MWPrintfValue list[] = {MWPrintfValue(values)..., MWPrintfValue(0)};
    return MWFormatValues(format, list, sizeof...(values));
}

// The same into a buffer that the caller knows to be large enough. Answers the units before the terminator.
// Texts from files or users may have any length: use MWFormat for them.
template <class... Values>
int32_t MWSprintf(char16_t* to, const char16_t* format, const Values&... values) {
    const CQuvStringW text = MWFormat(format, values...);
    quv_wcscpy(to, text);
    return text.GetLength();
}

// UTF-8. Nothing is read past the given length.
// Reads one character and moves the pointer behind it; count receives the bytes it took.
char32_t getWideChar(const char** at, const char* end, int32_t* count);
// Answers the units + 1 and writes no terminator: the caller puts it at the last unit answered. A null destination
// only counts. With a room given, what does not fit is left out.
int32_t MMMultiByteToWideChar(uint32_t codePage, const char* source, int32_t length, char16_t* to, int32_t room);
// The other way: writes a terminator too, and answers the bytes before it.
int32_t WideCharToMultiByte(const char16_t* source, char* to);

// Files and folders by UTF-16 path, of any length. Non-zero is yes.
int32_t MStreamIsFileExistS(const char* path);
int32_t MStreamFileDeleteW(const char16_t* path);
// The destination comes first. Both replace an existing file.
int32_t MStreamFileMoveW(const char16_t* to, const char16_t* from);
int32_t MStreamFileCopyW(const char16_t* to, const char16_t* from);
int32_t MGetFileInfoW(MFileInfo* info, const char16_t* path);
int32_t MDirectoryCreateW(const char16_t* path);
int32_t MDirectoryRemoveW(const char16_t* path);
int32_t MIsDirectoryW(const char16_t* path);
MDirHandle MDirStartFindW(const char16_t* pattern, uint32_t kind);
// Answers full paths. One that does not fit is passed over; at the end the path is empty.
int32_t MDirFindNextW(MDirHandle search, char16_t* path, uint32_t pathUnits, uint32_t* kind);
