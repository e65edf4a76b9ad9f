/*
 * Implements the platform's calls on byte strings: copying, searching, comparing, reading numbers
 * and printing. Copying and searching go to libc after a null check, while comparing and number
 * reading are done here byte by byte and don't depend on the locale. MSSprintf leaves the
 * formatting to libc, but first rewrites the format and switches the locale for the length of the
 * call.
 */
#include <clocale>
#include <cstdarg>
#include <cstdio>
#include <cstring>
#include <limits>
#include <string>
#include <string_view>

#include "platform/platform.h"

namespace {

// A missing text compares as an empty one.
const char* orEmpty(const char* text) { return text ? text : ""; }

// Only A to Z are folded. The unsigned result puts bytes from 0x80 on behind ASCII.
int fold(char c) { return static_cast<uint8_t>(c >= 'A' && c <= 'Z' ? c + ('a' - 'A') : c); }
int same(char c) { return static_cast<uint8_t>(c); }

// Answers the difference of the first two bytes that differ, not just a sign: "abc" against "ab"
// gives 'c', which is 99. A limit of 0 gives 0.
int32_t compare(const char* a, const char* b, size_t limit, int (*weight)(char)) {
    a = orEmpty(a);
    b = orEmpty(b);
    for (size_t i = 0; i < limit; ++i) {
        const int difference = weight(a[i]) - weight(b[i]);
        // When the weights are equal, a terminator in `a` is one in `b` too, so checking `a` is
        // enough.
        if (difference != 0 || a[i] == '\0') return difference;
    }
    return 0;
}

constexpr size_t kNoLimit = std::numeric_limits<size_t>::max();

const char* skipBlanks(const char* text) {
    while (*text == ' ' || (*text >= '\t' && *text <= '\r')) ++text;
    return text;
}

int digitOf(char c) {
    if (c >= '0' && c <= '9') return c - '0';
    const int letter = fold(c);
    // 36 is no digit in any accepted base, so it ends the reading loop, also at the terminator.
    return letter >= 'a' && letter <= 'z' ? letter - 'a' + 10 : 36;
}

// The texts' `long` has 32 bits on every target, so a single 'l' has to go before libc reads the format.
std::string withoutSingleL(const char* format) {
    std::string result;
    bool inConversion = false;
    for (const char* c = format; *c; ++c) {
        if (!inConversion) {
            inConversion = *c == '%';
        } else if (c[0] == 'l' && c[1] == 'l') {
            // Adds the first 'l' and moves to the second, which the common line below adds.
            result += *c++;
        } else if (*c == 'l' && c[1] != 's' && c[1] != 'c') {
            // "%5lu" becomes "%5u". Before 's' and 'c' the 'l' stays, as it selects wide
            // characters there.
            continue;
        } else {
            // Flags, width, precision and length keep the conversion open; anything else ends it.
            // In "%%ld" the second '%' does, so "ld" stays plain text.
            inConversion = std::strchr("0123456789+-#. *hlLjzt", *c) != nullptr;
        }
        result += *c;
    }
    return result;
}

// A Java virtual machine switches the whole process to the user's language, and with it libc to a decimal comma.
class PlainNumbers {
public:
    PlainNumbers() {
        // Made once, at the first use, and kept for the life of the process.
        static const locale_t plain = newlocale(LC_ALL_MASK, "C", nullptr);
        // uselocale changes the calling thread only and returns what was set before, for the
        // destructor to restore.
        m_before = uselocale(plain);
    }
    ~PlainNumbers() { uselocale(m_before); }
    PlainNumbers(const PlainNumbers&) = delete;
    PlainNumbers& operator=(const PlainNumbers&) = delete;

private:
    locale_t m_before;
};

}  // namespace

uint32_t MSCsLen(const char* text) { return text ? static_cast<uint32_t>(std::strlen(text)) : 0; }

char* MSCsCpy(char* destination, const char* source) {
    return destination && source ? std::strcpy(destination, source) : destination;
}

char* MSCsCat(char* destination, const char* source) {
    return destination && source ? std::strcat(destination, source) : destination;
}

// As strncpy does, this fills the rest with zeros when the source is shorter than `n`, and writes
// no terminator when it isn't.
char* MSCsNCpy(char* destination, const char* source, uint32_t n) {
    return destination && source ? std::strncpy(destination, source, n) : destination;
}

int32_t MSCsCmp(const char* a, const char* b) { return compare(a, b, kNoLimit, same); }
int32_t MSCsNCmp(const char* a, const char* b, uint32_t n) { return compare(a, b, n, same); }
int32_t MSCsICmp(const char* a, const char* b) { return compare(a, b, kNoLimit, fold); }
int32_t MSCsNICmp(const char* a, const char* b, uint32_t n) { return compare(a, b, n, fold); }

char* MSCsChr(const char* text, int32_t character) {
    return text ? const_cast<char*>(std::strchr(text, character)) : nullptr;
}

char* MSCsRChr(const char* text, int32_t character) {
    return text ? const_cast<char*>(std::strrchr(text, character)) : nullptr;
}

char* MSCsStr(const char* text, const char* part) {
    return text && part ? const_cast<char*>(std::strstr(text, part)) : nullptr;
}

uint32_t MSCsToUL(const char* text, char** end, int32_t base) {
    // Set first, so that a refused base or a text without digits reports that nothing was read.
    if (end) *end = const_cast<char*>(text);
    if (!text || base < 0 || base == 1 || base > 36) return 0;

    const char* at = skipBlanks(text);
    const bool negative = *at == '-';
    if (*at == '-' || *at == '+') ++at;
    // The prefix counts only with a digit behind it: of "0x" alone, just the 0 is read.
    const bool hexadecimal = at[0] == '0' && (at[1] == 'x' || at[1] == 'X') && digitOf(at[2]) < 16;
    if (base == 0) base = hexadecimal ? 16 : *at == '0' ? 8 : 10;
    if (base == 16 && hexadecimal) at += 2;

    constexpr uint64_t kMost = std::numeric_limits<uint32_t>::max();
    const char* digits = at;
    uint64_t number = 0;
    // Digits beyond the range are still passed over, so `end` lands behind them, but the number
    // stops growing. Its largest step, kMost * 36 + 35, fits into 64 bits.
    for (; digitOf(*at) < base; ++at)
        if (number <= kMost) number = number * base + digitOf(*at);
    if (end && at != digits) *end = const_cast<char*>(at);
    // Too large a number gives the maximum even behind a minus.
    if (number > kMost) return kMost;
    // The negation wraps: "-1" gives 4294967295.
    return static_cast<uint32_t>(negative ? 0 - number : number);
}

int32_t MStoi(const char* text) {
    if (!text) return 0;
    const char* at = skipBlanks(text);
    const bool negative = *at == '-';
    if (*at == '-' || *at == '+') ++at;

    // A negative number may be one larger in size: 2147483648 instead of 2147483647.
    const int64_t most = int64_t{std::numeric_limits<int32_t>::max()} + negative;
    int64_t number = 0;
    // Stops at the first digit that goes beyond the limit, long before 64 bits overflow.
    for (; *at >= '0' && *at <= '9' && number <= most; ++at) number = number * 10 + (*at - '0');
    number = number > most ? most : number;
    return static_cast<int32_t>(negative ? -number : number);
}

int32_t MSSprintf(char* buffer, const char* format, ...) {
    if (!buffer || !format) return 0;
    // Has to live until vsprintf is done; its destructor restores the locale on every return.
    const PlainNumbers plain;
    va_list values;
    va_start(values, format);
    // vsprintf knows no size, so the caller's buffer has to hold the whole result and its
    // terminator.
    const int length = std::vsprintf(buffer, withoutSingleL(format).c_str(), values);
    va_end(values);
    if (length >= 0) return length;
    buffer[0] = '\0';
    return 0;
}
