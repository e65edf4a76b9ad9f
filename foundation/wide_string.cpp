#include "foundation/wide_string.h"

#include <algorithm>
#include <array>
#include <cerrno>
#include <clocale>
#include <cmath>
#include <cstdlib>
#include <cstring>
#include <limits>
#include <string>
#include <string_view>

#include "platform/log.h"
#include "platform/text.h"

namespace {

enum : uint16_t {
    kAlphabetic = 0x0001,
    kBlank = 0x0002,
    kControl = 0x0004,
    kDigit = 0x0008,
    kGraphic = 0x0010,
    kLower = 0x0020,
    kPrintable = 0x0040,
    kPunctuation = 0x0080,
    kSpace = 0x0100,
    kUpper = 0x0200,
    kHexadecimal = 0x0400,
};

// One bit set per unit, built at compile time. A unit may carry several classes: 'A' is upper,
// alphabetic and hexadecimal. Units from 0x80 to 0xFF get no bits, so accented letters are neither
// letters nor folded.
constexpr std::array<uint16_t, 256> __wctype_mapC = [] {
    std::array<uint16_t, 256> classes{};
    const auto add = [&](int from, int to, uint16_t bits) {
        for (int i = from; i <= to; ++i) classes[i] |= bits;
    };
    add(0x00, 0x1F, kControl);
    add(0x7F, 0x7F, kControl);
    // Tab, line feed, vertical tab, form feed and carriage return, which keep the control bit set
    // above because add only ORs bits in.
    add('\t', '\r', kSpace);
    add('\t', '\t', kBlank);
    add(' ', ' ', kSpace | kPrintable | kBlank);
    add('!', '~', kPrintable | kGraphic);
    add('!', '/', kPunctuation);
    add(':', '@', kPunctuation);
    add('[', '`', kPunctuation);
    add('{', '~', kPunctuation);
    add('0', '9', kDigit | kHexadecimal);
    add('A', 'Z', kUpper | kAlphabetic);
    add('a', 'z', kLower | kAlphabetic);
    add('A', 'F', kHexadecimal);
    add('a', 'f', kHexadecimal);
    return classes;
}();

// The range test must come first: it keeps units of 256 and more from indexing past the table.
bool isOf(char16_t unit, uint16_t classes) { return unit < 256 && (__wctype_mapC[unit] & classes); }

char16_t asItIs(char16_t unit) { return unit; }

// The difference of the first unequal units after folding. A text that ends first answers the other's next unit
// unfolded: stored orders depend on it.
int32_t compare(const char16_t* a, const char16_t* b, int64_t n, char16_t (*fold)(char16_t)) {
    for (; n > 0; --n, ++a, ++b) {
        // Also ends equal texts: with both at their terminator this gives 0, so even a loop
        // without limit stops there. When a is the shorter one the other's unit stays unfolded, so
        // with lower-case folding "" against "A" gives -65, while "A" against "" goes through the
        // next line and gives 97.
        if (*a == 0) return -static_cast<int32_t>(*b);
        const int32_t difference = fold(*a) - fold(*b);
        if (difference != 0) return difference;
    }
    return 0;
}

constexpr int64_t kNoLimit = std::numeric_limits<int64_t>::max();

// Lets the functions below treat null as a text of length 0 without a branch in each loop.
const char16_t* orEmpty(const char16_t* text) { return text ? text : u""; }

}  // namespace

int32_t quv_wcslen(const char16_t* text) { return static_cast<int32_t>(ViewOf(text).size()); }

char16_t* quv_wcscpy(char16_t* to, const char16_t* from) {
    const auto text = ViewOf(from);
    // The length is taken before the first write, and memmove allows overlap, so a text may be
    // moved within its own buffer.
    std::memmove(to, text.data(), text.size() * sizeof(char16_t));
    to[text.size()] = 0;
    return to;
}

char16_t* quv_wcsncpy(char16_t* to, const char16_t* from, int32_t n) {
    int32_t i = 0;
    for (from = orEmpty(from); i < n && from[i]; ++i) to[i] = from[i];
    // With n = 4 and "ab" this writes two NULs. When the source filled all n units the range is
    // empty, and the max keeps it empty for a negative n too.
    std::fill(to + i, to + std::max(i, n), u'\0');
    return to;
}

char16_t* MWCsNCpy(char16_t* to, const char16_t* from, int32_t n) { return quv_wcsncpy(to, from, n); }

// The destination must already be terminated, since its own length decides where the copy starts.
char16_t* quv_wcscat(char16_t* to, const char16_t* from) {
    quv_wcscpy(to + quv_wcslen(to), from);
    return to;
}

int32_t quv_wcscmp(const char16_t* a, const char16_t* b) { return compare(orEmpty(a), orEmpty(b), kNoLimit, asItIs); }
int32_t quv_wcscmpi(const char16_t* a, const char16_t* b) { return MMWCsICmp(a, b); }
int32_t MMWCsICmp(const char16_t* a, const char16_t* b) {
    return compare(orEmpty(a), orEmpty(b), kNoLimit, quv_towlower);
}
int32_t MWCsCmp(const char16_t* a, const char16_t* b) { return quv_wcscmp(a, b); }
int32_t MWCsICmp(const char16_t* a, const char16_t* b) {
    return compare(orEmpty(a), orEmpty(b), kNoLimit, quv_towupper);
}
int32_t MWCsNCmp(const char16_t* a, const char16_t* b, int32_t n) { return compare(orEmpty(a), orEmpty(b), n, asItIs); }
int32_t MWCsNICmp(const char16_t* a, const char16_t* b, int32_t n) {
    return compare(orEmpty(a), orEmpty(b), n, quv_towupper);
}

// Reduces the difference to its sign: "ABC" against "abd" gives 'c' - 'd' = -1, and a larger gap
// would give -1 as well.
int32_t quv_wcsnicmp(const char16_t* a, const char16_t* b, int32_t n) {
    const int32_t difference = compare(orEmpty(a), orEmpty(b), n, quv_towlower);
    return (difference > 0) - (difference < 0);
}

int32_t quv_strnicmp(const char* a, const char* b, int32_t n) {
    // A count of 0 or less compares nothing and counts as equal, without asking the platform.
    const int32_t difference = n > 0 ? MSCsNICmp(a, b, n) : 0;
    return (difference > 0) - (difference < 0);
}

int32_t quv_strcmpi(const char* a, const char* b) { return MSCsICmp(a, b); }

const char16_t* quv_wcsstr(const char16_t* text, const char16_t* needle) {
    if (!text) return nullptr;
    const size_t at = ViewOf(text).find(ViewOf(needle));
    // The views start at the text's first unit, so the index found is also the offset into the
    // caller's own text.
    return at == std::u16string_view::npos ? nullptr : text + at;
}

const char16_t* quv_wcschr(const char16_t* text, char16_t unit) {
    if (!text) return nullptr;
    while (*text != unit && *text) ++text;
    // The loop stops at the unit or at the terminator. Testing again tells the two apart, and
    // makes a search for 0 answer the terminator.
    return *text == unit ? text : nullptr;
}

const char16_t* quv_wcsrchr(const char16_t* text, char16_t unit) {
    const char16_t* last = nullptr;
    for (; text; ++text) {
        // The match is tested before the end, so a search for 0 finds the terminator. A null text
        // never enters the loop.
        if (*text == unit) last = text;
        if (!*text) break;
    }
    return last;
}

// ASCII capitals and small letters lie 0x20 apart: 'a' is 0x61 and 'A' is 0x41. The class test
// leaves everything else alone.
char16_t quv_towupper(char16_t unit) { return isOf(unit, kLower) ? unit - 0x20 : unit; }
char16_t quv_towlower(char16_t unit) { return isOf(unit, kUpper) ? unit + 0x20 : unit; }

char16_t* quv_wcslwr(char16_t* text) { return MWCsMakeLower(text); }

char16_t* quv_wcsupr(char16_t* text) {
    ZEL_LOG(LogPriority::Information, "template_mgr", "quv_wcsupr need add code");
    return text;
}

int32_t MMWCsMakeLower(char16_t* text) {
    if (!text) return 2;
    MWCsMakeLower(text);
    return 0;
}

bool quv_iswalnum(char16_t unit) { return isOf(unit, kAlphabetic | kDigit); }
bool quv_iswalpha(char16_t unit) { return isOf(unit, kAlphabetic); }
bool quv_iswcntrl(char16_t unit) { return isOf(unit, kControl); }
bool quv_iswdigit(char16_t unit) { return isOf(unit, kDigit); }
bool quv_iswspace(char16_t unit) { return isOf(unit, kSpace); }

// --- Numbers

namespace {

// A number before its sign and limits are applied. After an overflow value holds only the low 32
// bits, so readers must look at overflow first.
struct Scanned {
    uint32_t value = 0;
    bool negative = false;
    bool overflow = false;
    const char16_t* end;  // the text's start when there is no number
};

// The value of a digit in the largest base, 36: '7' is 7, 'f' is 15, 'Z' is 35. Other units get a
// value above every base, which ends the scan.
int32_t digitOf(char16_t unit) {
    if (quv_iswdigit(unit)) return unit - u'0';
    return quv_iswalpha(unit) ? quv_towupper(unit) - u'A' + 10 : std::numeric_limits<int32_t>::max();
}

Scanned scanInteger(const char16_t* text, int32_t base) {
    Scanned number{.end = text};
    // Bases are 0 or 2 to 36; 0 lets the prefix choose. Anything else reads as no number, with end
    // at the text's start.
    if (!text || base < 0 || base == 1 || base > 36) return number;

    const char16_t* at = text;
    while (quv_iswspace(*at)) ++at;
    bool negative = false;
    if (*at == u'+' || *at == u'-') negative = *at++ == u'-';
    // "0x1F" skips its prefix. In "017" the 0 is not skipped, so it counts as a digit and a plain
    // "0" is still a number.
    if ((base == 0 || base == 16) && *at == u'0') {
        if (at[1] == u'x' || at[1] == u'X') {
            base = 16;
            at += 2;
        } else if (base == 0) {
            base = 8;
        }
    }
    if (base == 0) base = 10;

    // Lies behind sign and prefix. If no digit follows, as in "-" or "0x", the result stays 0 with
    // end at the very start of the text.
    const char16_t* digits = at;
    uint64_t value = 0;
    for (int32_t digit; (digit = digitOf(*at)) < base; ++at) {
        // Before this step value is below 2^32, so times 36 plus a digit fits 64 bits easily. The
        // mask below restores that bound, and the overflow flag stays set while the remaining
        // digits are still consumed.
        value = value * base + digit;
        number.overflow |= value > std::numeric_limits<uint32_t>::max();
        value &= std::numeric_limits<uint32_t>::max();
    }
    if (at == digits) return number;
    number.value = static_cast<uint32_t>(value);
    number.negative = negative;
    number.end = at;
    return number;
}

}  // namespace

uint32_t quv_wcstoul(const char16_t* text, const char16_t** end, int32_t base) {
    const Scanned number = scanInteger(text, base);
    if (end) *end = number.end;
    // Must precede the sign: "-4294967296" answers the upper limit, not a wrapped value.
    if (number.overflow) {
        errno = ERANGE;
        return std::numeric_limits<uint32_t>::max();
    }
    // A minus wraps modulo 2^32, as in C: "-1" gives 4294967295.
    return number.negative ? 0 - number.value : number.value;
}

int32_t quv_wcstol(const char16_t* text, const char16_t** end, int32_t base) {
    const Scanned number = scanInteger(text, base);
    if (end) *end = number.end;
    // Negating in 64 bits lets "-2147483648" through unchanged, while "2147483648" is cut to
    // 2147483647 and reports ERANGE.
    const int64_t value = number.negative ? -int64_t{number.value} : int64_t{number.value};
    const auto limited = static_cast<int32_t>(
        std::clamp<int64_t>(value, std::numeric_limits<int32_t>::min(), std::numeric_limits<int32_t>::max()));
    if (number.overflow || limited != value) errno = ERANGE;
    // After an overflow the kept bits say nothing about the size: "4294967296" leaves 0. The sign
    // alone then picks the limit.
    if (!number.overflow) return limited;
    return number.negative ? std::numeric_limits<int32_t>::min() : std::numeric_limits<int32_t>::max();
}

double quv_wcstod(const char16_t* text, const char16_t** end) {
    // Set first, so that each early return below reports that nothing was used.
    if (end) *end = text;
    const char16_t* at = orEmpty(text);
    while (quv_iswspace(*at)) ++at;
    // One plus is skipped here. In "+-3" it stays, and the test on the first unit then rejects the
    // text.
    if (*at == u'+' && at[1] != u'-') ++at;
    // Words such as "infinite" are no numbers here.
    const char16_t* first = at + (*at == u'-');
    if (!quv_iswdigit(*first) && *first != u'.') return 0;

    // Not std::from_chars, which Android's standard library has for whole numbers only. Nothing here is hexadecimal.
    static const locale_t plain = newlocale(LC_ALL_MASK, "C", nullptr);
    // Has no 'x', so "0x10" ends behind its first 0. The terminator is not in it either, which
    // ends the copy at the end of the text.
    constexpr std::u16string_view kUnits = u"+-.0123456789Ee";
    std::string digits;
    for (const char16_t* unit = at; kUnits.find(*unit) != kUnits.npos; ++unit) digits += static_cast<char>(*unit);
    char* rest;
    const double value = strtod_l(digits.c_str(), &rest, plain);
    if (rest == digits.c_str()) return 0;
    // Each unit became one char, so an offset in digits is also an offset in the text. It is set
    // before the test for infinity: "1e999" answers 0 but counts as five units used.
    if (end) *end = at + (rest - digits.c_str());
    // No size or factor wants infinity.
    return std::isfinite(value) ? value : 0;
}

int32_t MWtoi(const char16_t* text) { return quv_wcstol(text, nullptr, 10); }

// --- Formatting

namespace {

constexpr int32_t kUnset = -1;
// Nobody pads a text this far; a wild number in a format must not ask for gigabytes.
constexpr int32_t kWidestField = 1 << 20;

// One parsed conversion. A single l leaves no trace here, because integers without ll are passed
// on with 32 bits.
struct Conversion {
    std::string flags;
    int32_t width = kUnset;
    int32_t precision = kUnset;
    bool isShort = false;
    bool isLongLong = false;
    char16_t kind = 0;

    // The same in libc's words.
    std::string text(char libcKind) const {
        // Sizes are written out as numbers, so libc never sees a '*': "%-*.3lld" with a width of 8
        // becomes "%-8.3lld".
        std::string result = "%" + flags;
        if (width != kUnset) result += std::to_string(width);
        if (precision != kUnset) result += '.' + std::to_string(precision);
        if (isShort) result += 'h';
        if (isLongLong) result += "ll";
        return result + libcKind;
    }
    bool isLeft() const { return flags.find('-') != std::string::npos; }
};

// Walks over the values in the order in which the format names them; missing ones are 0.
class Values {
public:
    Values(const MWPrintfValue* values, size_t count) : m_at(values), m_left(count) {}
    const MWPrintfValue& next() {
        // Its text is null and its integer and real are 0, so it serves whichever field the
        // conversion reads.
        static const MWPrintfValue missing(0);
        if (m_left == 0) return missing;
        --m_left;
        return *m_at++;
    }

private:
    const MWPrintfValue* m_at;
    size_t m_left;
};

// Reads a width or a precision. A '*' uses up a value, so the order of calls matters: width,
// precision, then the value to print.
int32_t readSize(const char16_t*& at, Values& values) {
    if (*at == u'*') {
        ++at;
        return static_cast<int32_t>(values.next().integer);
    }
    const char16_t* end = at;
    while (quv_iswdigit(*end)) ++end;
    // No digits means 0: "%.f" has precision 0, not an unset one. Digits beyond 32 bits are held
    // at the limit by quv_wcstol.
    const int32_t size = end == at ? 0 : quv_wcstol(at, nullptr, 10);
    at = end;
    return size;
}

// From behind the '%' to behind the conversion unit, or to the end of the format.
Conversion readConversion(const char16_t*& at, Values& values) {
    Conversion conversion;
    // The test for the terminator is needed because quv_wcschr finds the unit 0 at the end of its
    // list, and the loop would run past the format.
    for (; *at && quv_wcschr(u"0-+ #'", *at); ++at) conversion.flags += static_cast<char>(*at);
    if (*at == u'*' || quv_iswdigit(*at)) {
        const int32_t width = readSize(at, values);
        // A negative width, possible only through '*', means left-aligned: -4 acts like "-4".
        if (width < 0) conversion.flags += '-';
        // Taken in 64 bits because the smallest int32_t has no positive counterpart.
        conversion.width = static_cast<int32_t>(std::min<int64_t>(std::abs(int64_t{width}), kWidestField));
    }
    if (*at == u'.') {
        ++at;
        const int32_t precision = readSize(at, values);
        // A negative precision counts as none given, which is not the same as 0.
        if (precision >= 0) conversion.precision = std::min(precision, kWidestField);
    }
    if (*at == u'h') {
        conversion.isShort = true;
        ++at;
    } else if (*at == u'l') {
        conversion.isLongLong = at[1] == u'l';
        at += conversion.isLongLong ? 2 : 1;
    }
    // At the end of the format kind stays 0 and the position stays on the terminator, so the
    // caller's loop can end.
    if (*at) conversion.kind = *at++;
    return conversion;
}

// The size to pad against comes from the caller and may differ from the text's units. Padding is
// always blanks; a 0 flag has no effect here.
void appendPadded(std::u16string& out, const Conversion& conversion, std::u16string_view text, size_t bytes) {
    const size_t width = std::max(conversion.width, 0);
    const size_t blanks = width > bytes ? width - bytes : 0;
    if (!conversion.isLeft()) out.append(blanks, u' ');
    out += text;
    if (conversion.isLeft()) out.append(blanks, u' ');
}

void appendText(std::u16string& out, const Conversion& conversion, const char16_t* text) {
    std::u16string_view whole = ViewOf(text);
    // An empty or null text adds nothing, not even the blanks of its width: "a%5sb" gives "ab".
    if (whole.empty()) return;
    if (conversion.width == kUnset && conversion.precision == kUnset) {
        out += whole;
        return;
    }
    size_t bytes = writeUtf8(whole, nullptr, 0);
    // With precision 5, two characters of three bytes each are cut to the first one, because only
    // whole characters are written. The kept bytes are then counted back into units, to take the
    // same piece from the source.
    if (conversion.precision != kUnset && bytes > static_cast<size_t>(conversion.precision)) {
        std::string cut(conversion.precision, '\0');
        bytes = writeUtf8(whole, cut.data(), cut.size());
        cut.resize(bytes);
        whole = whole.substr(0, writeUtf16(cut, nullptr, 0));
    }
    appendPadded(out, conversion, whole, bytes);
}

// Number must have the type that the rebuilt conversion names, since libc reads its argument by
// the format alone.
template <class Number>
void appendNumber(std::u16string& out, const Conversion& conversion, char kind, Number value) {
    // The longest double has 309 digits before its point.
    std::string digits(std::max(conversion.width, 0) + std::max(conversion.precision, 0) + 400, '\0');
    // Cuts the buffer to the length the call answers, so its unused NULs do not reach the output.
    digits.resize(MSSprintf(digits.data(), conversion.text(kind).c_str(), value));
    out.append(digits.begin(), digits.end());
}

// False for a conversion that is none of ours.
bool s_MWSprintfValue(std::u16string& out, Conversion conversion, Values& values) {
    switch (conversion.kind) {
        case u'%':
            out += u'%';
            return true;
        case u'D':
            conversion.kind = u'd';
            break;
        case u'O':
            conversion.kind = u'o';
            break;
        case u'U':
            conversion.kind = u'u';
            break;
        default:
            break;
    }
    // Without the range test the cast could turn a foreign unit into a known letter: 0x0164 would
    // become 0x64, 'd'.
    const char kind = conversion.kind < 0x80 ? static_cast<char>(conversion.kind) : '\0';
    switch (kind) {
        case 'A':
        case 'E':
        case 'a':
        case 'e':
        case 'f':
            // The value is passed as a double, so a length from the format must not reach libc.
            conversion.isShort = conversion.isLongLong = false;
            appendNumber(out, conversion, kind, values.next().real);
            return true;
        case 'X':
        case 'o':
        case 'u':
        case 'x':
        case 'd':
        case 'i': {
            const uint64_t value = values.next().integer;
            // Without ll only the low 32 bits count: 5000000000 prints as 705032704 with %u, and
            // -5 keeps its sign with %d.
            if (conversion.isLongLong)
                appendNumber(out, conversion, kind, static_cast<unsigned long long>(value));
            else
                appendNumber(out, conversion, kind, static_cast<uint32_t>(value));
            return true;
        }
        case 'c': {
            // The unit 0 adds no text but still counts as one for the padding: "%3c" gives two
            // blanks.
            const auto unit = static_cast<char16_t>(values.next().integer);
            appendPadded(out, conversion, std::u16string_view(&unit, unit ? 1 : 0), 1);
            return true;
        }
        case 'p':
            conversion.isShort = conversion.isLongLong = false;
            appendNumber(out, conversion, kind, reinterpret_cast<void*>(static_cast<uintptr_t>(values.next().integer)));
            return true;
        case 's':
            appendText(out, conversion, values.next().text);
            return true;
        default:
            return false;
    }
}

}  // namespace

CQuvStringW MWFormatValues(const char16_t* format, const MWPrintfValue* list, size_t count) {
    Values values(list, count);
    std::u16string out;
    for (const char16_t* at = orEmpty(format); *at;) {
        const char16_t* start = at;
        if (*at != u'%') {
            while (*at && *at != u'%') ++at;
            out.append(start, at);
            continue;
        }
        // Steps behind the '%' first, so each round moves on even when nothing valid follows.
        const Conversion conversion = readConversion(++at, values);
        // A conversion not handled is copied from its '%' on. It takes no value for itself, but
        // any '*' in it has already used one.
        if (!s_MWSprintfValue(out, conversion, values)) out.append(start, at);
    }
    return CQuvStringW(std::u16string_view(out));
}

// --- UTF-8

char32_t getWideChar(const char** at, const char* end, int32_t* count) {
    // An end before the position gives an empty rest instead of a huge length.
    const std::string_view rest(*at, std::max<ptrdiff_t>(end - *at, 0));
    *count = 0;
    if (rest.empty()) return 0;
    // No part of a character is valid by itself, and none has more than four bytes.
    size_t bytes = 1;
    while (bytes < 4 && bytes < rest.size() && !isUtf8(rest.substr(0, bytes))) ++bytes;
    // Four bytes or the end were reached without a valid character. Taking a single byte lets the
    // caller go on behind it.
    if (!isUtf8(rest.substr(0, bytes))) bytes = 1;
    char16_t units[2] = {};
    const size_t written = writeUtf16(rest.substr(0, bytes), units, 2);
    *count = static_cast<int32_t>(bytes);
    *at += bytes;
    // Joins a surrogate pair: D83D DE00 gives 0x10000 + 0xF400 + 0x200 = 0x1F600.
    return written == 1 ? units[0] : 0x10000 + ((units[0] - 0xD800u) << 10) + (units[1] - 0xDC00u);
}

int32_t MMMultiByteToWideChar(uint32_t, const char* source, int32_t length, char16_t* to, int32_t room) {
    if (!source || length <= 0) return 0;
    const std::string_view text(source, length);
    // Some callers hand over a buffer of 260 units without having counted.
    const size_t units = room > 0 ? size_t(room) - 1 : text.size();
    // With a room of 4 and eight letters, three units are written and 4 is answered. Without a
    // room the byte count is the bound, since UTF-8 never becomes more units than it has bytes.
    return static_cast<int32_t>(writeUtf16(text, to, units)) + 1;
}

int32_t WideCharToMultiByte(const char16_t* source, char* to) {
    const auto text = ViewOf(source);
    // One unit needs at most three bytes, and a surrogate pair four for its two, so this limit
    // cuts nothing. The destination needs one byte more for the terminator.
    const size_t bytes = writeUtf8(text, to, text.size() * 3);
    if (to) to[bytes] = 0;
    return static_cast<int32_t>(bytes);
}

// --- Files and folders

int32_t MStreamIsFileExistS(const char* path) { return MStreamFileExistsS(path); }
int32_t MStreamFileDeleteW(const char16_t* path) { return MStreamFileDeleteS(CQuvStringA(path)); }
// The platform's move takes the source first.
int32_t MStreamFileMoveW(const char16_t* to, const char16_t* from) {
    return MStreamFileMoveS(CQuvStringA(from), CQuvStringA(to));
}
int32_t MStreamFileCopyW(const char16_t* to, const char16_t* from) {
    return MStreamFileCopyS(CQuvStringA(to), CQuvStringA(from), 0);
}
int32_t MGetFileInfoW(MFileInfo* info, const char16_t* path) { return MGetFileInfoS(info, CQuvStringA(path)); }
int32_t MDirectoryCreateW(const char16_t* path) { return MDirectoryCreateS(CQuvStringA(path)); }
int32_t MDirectoryRemoveW(const char16_t* path) { return MDirectoryRemoveS(CQuvStringA(path)); }
int32_t MIsDirectoryW(const char16_t* path) { return MIsDirectoryS(CQuvStringA(path)); }
MDirHandle MDirStartFindW(const char16_t* pattern, uint32_t kind) { return MDirStartFindS(CQuvStringA(pattern), kind); }

int32_t MDirFindNextW(MDirHandle search, char16_t* path, uint32_t pathUnits, uint32_t* kind) {
    if (!path || pathUnits == 0) return 0;
    // Three bytes per unit are enough for each path that would fit the caller's buffer.
    std::string utf8(size_t{pathUnits} * 3, '\0');
    while (MDirFindNextS(search, utf8.data(), static_cast<uint32_t>(utf8.size()), kind)) {
        const std::string_view found(utf8.c_str());
        // A path of exactly pathUnits units is passed over too, as its terminator would have no
        // place.
        if (writeUtf16(found, nullptr, 0) >= pathUnits) continue;
        path[writeUtf16(found, path, pathUnits - 1)] = 0;
        return 1;
    }
    path[0] = 0;
    return 0;
}
