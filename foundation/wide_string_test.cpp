/*
 * Pins down the UTF-16 text functions by literal cases and by comparison with libc. Integer
 * reading and number formatting run the same input through strtoll or snprintf and expect the same
 * answer, while the rules that differ from libc have tables of their own. Marker units in the
 * buffers show how far a function wrote. ASCII test texts are widened on the way in, and results
 * are turned into UTF-8 so that failures can be read.
 */
#include "foundation/wide_string.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cerrno>
#include <cstdio>
#include <cstdlib>
#include <limits>
#include <string>

#include "foundation/string_tools.h"
#include "platform/text.h"
#include "testing/guard.h"

namespace {

// Widens char by char, so it is right for ASCII only.
std::u16string wide(const std::string& text) { return {text.begin(), text.end()}; }
std::string narrow(const char16_t* text) { return toUtf8(ViewOf(text)); }

int sign(int32_t value) { return (value > 0) - (value < 0); }

}  // namespace

TEST(WideText, ComparesByTheFirstDifference) {
    // The shorter text comes first, so the answer is the other's next unit, negated.
    EXPECT_EQ(quv_wcscmp(u"ab", u"abc"), -'c');
    EXPECT_EQ(quv_wcscmp(u"abc", u"ab"), 'c');
    EXPECT_EQ(quv_wcscmpi(u"ABC", u"abd"), 'c' - 'd');
    EXPECT_EQ(MWCsICmp(u"abc", u"ABD"), 'C' - 'D');
    // The texts differ only in their third unit, which a count of 2 never reaches.
    EXPECT_EQ(MWCsNCmp(u"abc", u"abd", 2), 0);
    EXPECT_EQ(MWCsNICmp(u"aBc", u"Abd", 2), 0);
    EXPECT_EQ(quv_wcsnicmp(u"ABC", u"abd", 3), -1);
    EXPECT_EQ(quv_wcsnicmp(u"ABC", u"abd", 2), 0);
    EXPECT_EQ(quv_strnicmp("ABC", "abb", 3), 1);
    // '_' stands between the capitals and the small letters.
    EXPECT_EQ(sign(quv_wcscmpi(u"_", u"A")), -1);
    // Against 0x5F for '_', 'A' is 0x41 when folded up but 0x61 when folded down, so the two
    // functions order the same pair in opposite ways.
    EXPECT_EQ(sign(MWCsICmp(u"_", u"A")), 1);
    EXPECT_EQ(quv_towupper(u'\u00e9'), u'\u00e9');
    EXPECT_FALSE(quv_iswalpha(u'\u00e9'));
}

TEST(WideText, CopiesWithinItsCount) {
    char16_t buffer[6] = u"#####";
    quv_wcsncpy(buffer, u"ab", 4);
    // The explicit length keeps the NULs in the comparison. Four units were written, and the '#'
    // behind them must survive.
    EXPECT_EQ(std::u16string(buffer, 5), std::u16string(u"ab\0\0#", 5));
    MWCsNCpy(buffer, u"abcdef", 3);
    // The NUL at index 3 is left over from the copy before; this one writes three units and no
    // terminator.
    EXPECT_EQ(std::u16string(buffer, 5), std::u16string(u"abc\0#", 5));
    const char16_t* path = u"a/b/c";
    EXPECT_EQ(quv_wcschr(path, u'/'), path + 1);
    EXPECT_EQ(quv_wcsrchr(path, u'/'), path + 3);
    EXPECT_EQ(quv_wcsrchr(path, 0), path + 5);
    EXPECT_EQ(quv_wcschr(path, u'x'), nullptr);
    EXPECT_EQ(quv_wcsstr(path, u"b/c"), path + 2);
    EXPECT_EQ(quv_wcsstr(path, u""), path);
}

// Each text is read in each base, so one text can be a number, a part of one or none: "08" stops
// behind the 0 in base 8 but is 8 in base 10. No text here is a bare "0x", where the two readers
// differ.
TEST(WideText, ReadsIntegersAsLibcWithALongOf32Bits) {
    const char* texts[] = {"0",  "42",          "-42",         "+7",          "  -0x1A",     "0x1F",       "017",
                           "08", "z",           "7fffffff",    "2147483647",  "2147483648",  "4294967295", "4294967296",
                           "-1", "-2147483648", "-2147483649", "-4294967296", "99999999999", "abc",        "",
                           "-",  "+-3",         " \t\n12 34",  "12abc",       "0X1g",        "00012",      "Zz"};
    for (const char* text : texts) {
        for (const int base : {0, 2, 8, 10, 16, 36}) {
            SCOPED_TRACE(std::string(text) + " in base " + std::to_string(base));
            const std::u16string source = wide(text);
            char* libcEnd;
            const char16_t* end;

            // The 64-bit reader serves as the model: it holds these values without overflow, and
            // the 32-bit limits are then applied to its answer.
            const long long value = std::strtoll(text, &libcEnd, base);
            const auto clamped =
                std::clamp<long long>(value, std::numeric_limits<int32_t>::min(), std::numeric_limits<int32_t>::max());
            // Cleared before each call, because a successful read leaves errno as it was.
            errno = 0;
            EXPECT_EQ(quv_wcstol(source.c_str(), &end, base), clamped);
            EXPECT_EQ(end - source.c_str(), libcEnd - text);
            EXPECT_EQ(errno, value == clamped ? 0 : ERANGE);

            // The unsigned reader judges the size without the sign: -1 is in range and wraps to
            // 4294967295, while -4294967296 is out of range.
            const bool tooLarge = std::llabs(value) > std::numeric_limits<uint32_t>::max();
            errno = 0;
            EXPECT_EQ(quv_wcstoul(source.c_str(), &end, base),
                      tooLarge ? std::numeric_limits<uint32_t>::max() : static_cast<uint32_t>(value));
            EXPECT_EQ(end - source.c_str(), libcEnd - text);
            EXPECT_EQ(errno, tooLarge ? ERANGE : 0);
        }
    }
    const char16_t* end;
    const char16_t* prefix = u"0x";
    EXPECT_EQ(quv_wcstol(prefix, &end, 16), 0);
    // The prefix without digits is no number at all, so the end goes back to the start.
    EXPECT_EQ(end, prefix) << "libc takes the 0";
    EXPECT_EQ(MWtoi(u"99999999999"), std::numeric_limits<int32_t>::max());
    EXPECT_EQ(MWtoi(nullptr), 0);
}

TEST(WideText, ReadsDoubles) {
    struct Case {
        const char16_t* text;
        double value;
        int used;
    };
    // The last number of a case is how many units were used. "1e-999" and "1e999" both give 0 and
    // still count as read, unlike "infinite", which uses none.
    constexpr Case kCases[] = {{u"8.5", 8.5, 3},  {u"  +8.5mm", 8.5, 6}, {u"-.25", -.25, 4},  {u"1e3,2", 1000, 3},
                               {u"8,5", 8, 1},    {u"", 0, 0},           {u"infinite", 0, 0}, {u"nancy", 0, 0},
                               {u"1e-999", 0, 6}, {u"1e999", 0, 5},      {u"0x10", 0, 1},     {u"-", 0, 0},
                               {u"2\u4e2d", 2, 1}};
    for (const Case& c : kCases) {
        const char16_t* end;
        EXPECT_EQ(quv_wcstod(c.text, &end), c.value) << narrow(c.text);
        EXPECT_EQ(end - c.text, c.used) << narrow(c.text);
    }
}

namespace {

// Gives the same values to snprintf and to MWSprintf, and compares first the answered length, then
// the text. Both buffers hold 512 units; the longest case, 1e300 with 16 decimals, needs 318 and a
// terminator.
template <class... Values>
void expectLikeLibc(const char* format, Values... values) {
    char expected[512];
    std::snprintf(expected, sizeof expected, format, values...);
    char16_t buffer[512];
    EXPECT_EQ(MWSprintf(buffer, wide(format).c_str(), values...), static_cast<int32_t>(std::string(expected).size()));
    EXPECT_EQ(narrow(buffer), expected) << format;
}

}  // namespace

TEST(Formatting, WritesNumbersAsLibc) {
    for (const char* format : {"%d", "%5d|", "%-5d|", "%05d", "%+d", "% d", "%.3d", "%8.3d", "%i", "%hd", "%x", "%#X",
                               "%#o", "%u", "a%db%%"})
        for (const int value : {0, 7, -7, 123456, std::numeric_limits<int>::min()}) expectLikeLibc(format, value);
    for (const char* format : {"%f", "%.2f", "%0.2f", "%10.3f|", "%-10.1f|", "%e", "%E", "%a", "%.0f", "%+f", "%.16f"})
        for (const double value : {0.0, 1.5, -8.25, 1e300, 1.0 / 3}) expectLikeLibc(format, value);
    expectLikeLibc("%llu %lld", 0xFFFFFFFFFFFFFFFFull, -5ll);
    // Values are taken from left to right, each '*' before the value it sizes. The width of -4
    // means left-aligned, so the line reads "   7|8   |3.14".
    expectLikeLibc("%*d|%-*d|%.*f", 4, 7, -4, 8, 2, 3.14159);
    expectLikeLibc("%c%c", 'a', 'b');
}

TEST(Formatting, KnowsItsOwnRules) {
    struct Case {
        const char* why;
        CQuvStringW text;
        const char16_t* expected;
    };
    // The mask keeps the constant within size_t where that has only 32 bits. Either way its low
    // half is 5000000000 - 4294967296 = 705032704, which is what %u prints.
    const size_t many = 5000000000 & std::numeric_limits<size_t>::max();
    const Case cases[] = {
        {"text is UTF-16", MWFormat(u"%d-%s", 7, u"ab"), u"7-ab"},
        {"string objects too", MWFormat(u"<%s>", CQuvStringW(u"\u4e2d")), u"<\u4e2d>"},
        {"an empty text is not widened", MWFormat(u"a%5sb", u""), u"ab"},
        {"a null text is nothing", MWFormat(u"a%sb", static_cast<const char16_t*>(nullptr)), u"ab"},
        {"widths count UTF-8 bytes", MWFormat(u"%5s|%-5s|", u"\u4e2d", u"\u4e2d"), u"  \u4e2d|\u4e2d  |"},
        {"a precision ends at a whole character", MWFormat(u"%.5s", u"\u4e2d\u4e2d"), u"\u4e2d"},
        {"l is no longer than int", MWFormat(u"%ld %lu", -5, 4294967295u), u"-5 4294967295"},
        {"old capitals", MWFormat(u"%D %U %O", -5, 5, 8), u"-5 5 10"},
        {"unknown conversions stay", MWFormat(u"%g %5G %F %n %S", 1), u"%g %5G %F %n %S"},
        {"a lone percent stays", MWFormat(u"100%"), u"100%"},
        {"%% ignores what stands between", MWFormat(u"%%|%5%"), u"%|%"},
        {"missing values are 0", MWFormat(u"%d%s"), u"0"},
        {"32 bits are enough for a count", MWFormat(u"%u", many), u"705032704"},
        {"null format", MWFormat(nullptr), u""},
    };
    for (const Case& c : cases) EXPECT_EQ(narrow(c.text), narrow(c.expected)) << c.why;
    // Far longer than a fixed buffer would likely be, to show that the result grows with its text.
    const std::u16string longText(100000, u'x');
    EXPECT_EQ(MWFormat(u"%s", longText.c_str()).GetLength(), 100000);
}

TEST(Utf8, StopsAtTheGivenLength) {
    char16_t units[8] = {};
    EXPECT_EQ(MMMultiByteToWideChar(65001, "\xE4\xB8\xAD", 3, units, 8), 2);
    EXPECT_EQ(units[0], 0x4E2D);
    // Without a destination the call only counts: two units of a surrogate pair, plus one.
    EXPECT_EQ(MMMultiByteToWideChar(0, "\xF0\x9F\x98\x80", 4, nullptr, 0), 3);
    EXPECT_EQ(MMMultiByteToWideChar(0, "a", 0, units, 8), 0);
    // A marker at the place where the caller would put the terminator. Three of the eight letters
    // are written, so it must still be there afterwards.
    units[3] = u'#';
    EXPECT_EQ(MMMultiByteToWideChar(0, "abcdefgh", 8, units, 4), 4) << "a terminator still fits";
    EXPECT_EQ(units[3], u'#');

    struct Case {
        std::string bytes;
        char32_t character;
        int32_t count;
    };
    // Valid characters followed by a stray byte must stop before it. Characters that break off
    // give U+FFFD and use one byte, however many of their bytes are present.
    const Case cases[] = {{"a\x80", U'a', 1},          {"\xC3\xA9\x80", 0xE9, 2},
                          {"\xE4\xB8\xAD", 0x4E2D, 3}, {"\xF0\x9F\x98\x80", 0x1F600, 4},
                          {"\xF0\x9F\x98", 0xFFFD, 1}, {"\xE4", 0xFFFD, 1}};
    for (const Case& c : cases) {
        const GuardedBlock block(std::span(reinterpret_cast<const uint8_t*>(c.bytes.data()), c.bytes.size()));
        const char* at = const_cast<GuardedBlock&>(block).as<char>();
        const char* const start = at;
        int32_t count;
        EXPECT_EQ(getWideChar(&at, start + c.bytes.size(), &count), c.character);
        EXPECT_EQ(count, c.count);
        EXPECT_EQ(at, start + c.count);
        // Counting the whole input must agree with toUtf16 on broken bytes too, so both replace
        // them by the same number of units.
        EXPECT_EQ(MMMultiByteToWideChar(0, start, static_cast<int32_t>(c.bytes.size()), nullptr, 0),
                  static_cast<int32_t>(toUtf16(c.bytes).size()) + 1);
    }
}
