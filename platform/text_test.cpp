/*
 * Tests the converter between UTF-8 and UTF-16 and the platform's string functions. Expectations
 * come from tables of input and result, from a second calculation inside the test, and from round
 * trips over random bytes. Where the bounds of a buffer matter, the text or the output lies in a
 * GuardedBlock. The locale test is the one that changes the state of the whole process.
 */
#include "platform/text.h"

#include <gtest/gtest.h>

#include <clocale>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <vector>

#include "platform/platform.h"
#include "platform/rand48.h"
#include "testing/folder.h"
#include "testing/guard.h"

using namespace std::string_literals;

// --- UTF-8 and UTF-16

TEST(Text, EveryCodePointGoesToUtf8AndBack) {
    // The range includes D800 to DFFF, so each lone surrogate has to survive the round trip too.
    for (char32_t code = 0; code <= 0x10FFFF; ++code) {
        std::u16string text;
        if (code < 0x10000) {
            text = {static_cast<char16_t>(code)};
        } else {
            // The ends of the range become D800 DC00 for 0x10000 and DBFF DFFF for 0x10FFFF.
            text = {static_cast<char16_t>(0xD800 + ((code - 0x10000) >> 10)),
                    static_cast<char16_t>(0xDC00 + (code & 0x3FF))};
        }
        const std::string bytes = toUtf8(text);
        // Each form has to start exactly at its border: 0x7F takes one byte and 0x80 two, 0xFFFF
        // three and 0x10000 four.
        const size_t length = code < 0x80 ? 1 : code < 0x800 ? 2 : code < 0x10000 ? 3 : 4;
        // The cast is needed to print the number, since C++20 deletes the stream operator for
        // char32_t.
        ASSERT_EQ(bytes.size(), length) << std::hex << static_cast<uint32_t>(code);
        ASSERT_EQ(toUtf16(bytes), text) << std::hex << static_cast<uint32_t>(code);
        ASSERT_TRUE(isUtf8(bytes));
    }
}

TEST(Text, ReadsWhatOthersWrote) {
    struct Case {
        const char* why;
        std::string bytes;
        std::u16string text;
        bool valid;
    };
    // Each malformed byte costs one U+FFFD. In "a\xE4\xBD" the head wants three bytes but two are
    // left, so it is replaced alone, and then the tail fails as a head. F4 90 80 80 would decode
    // to 0x110000, just above the last code point. ED A0 BD and ED B3 B7 decode to D83D and DCF7,
    // which side by side are a pair. The inner terminator needs the `s` literals, as a plain one
    // would end there.
    const Case cases[] = {
        {"an emoji", "\xF0\x9F\x93\xB7", u"\U0001F4F7", true},
        {"an emoji as two halves, from older files", "\xED\xA0\xBD\xED\xB3\xB7", u"\U0001F4F7", true},
        {"Latin-1", "caf\xE9", u"caf\xFFFD", false},
        {"cut in the middle", "a\xE4\xBD", u"a\xFFFD\xFFFD", false},
        {"a tail without a head", "\x80z", u"\xFFFDz", false},
        {"a slash in two bytes", "\xC0\xAF", u"\xFFFD\xFFFD", false},
        {"a slash in three bytes", "\xE0\x80\xAF", u"\xFFFD\xFFFD\xFFFD", false},
        {"above the last code point", "\xF4\x90\x80\x80", u"\xFFFD\xFFFD\xFFFD\xFFFD", false},
        {"an inner terminator", "a\0b"s, u"a\0b"s, true},
        {"nothing", "", u"", true},
    };
    for (const Case& c : cases) {
        EXPECT_EQ(toUtf16(c.bytes), c.text) << c.why;
        EXPECT_EQ(isUtf8(c.bytes), c.valid) << c.why;
    }
}

TEST(Text, ConvertsAnyBytesWithoutReadingPastThem) {
    constexpr size_t kBytes = 1'000'000;
    GuardedBlock memory(4000);
    Rand48 random(3);
    // Counts bytes, not rounds; a size of 0 is possible and tests the empty text.
    for (size_t done = 0; done < kBytes;) {
        const size_t size = random.next() % memory.size();
        // The text ends where the block ends, so reading one byte too many leaves the block.
        char* text = memory.as<char>() + memory.size() - size;
        // Mostly heads and tails of characters: plain noise seldom forms one.
        for (size_t i = 0; i < size; ++i)
            text[i] = static_cast<char>(random.next() % 4 ? 0x80 | random.next() >> 8 : random.next() >> 8);
        const std::u16string wide = toUtf16({text, size});
        // The random bytes can't be compared themselves, because malformed ones have become
        // U+FFFD. From the UTF-16 text on, nothing may get lost.
        ASSERT_EQ(toUtf16(toUtf8(wide)), wide);
        done += size;
    }
}

// --- The platform's functions

TEST(Conversion, EndsWithinTheSizeAndNeverInsideACharacter) {
    // One character for each UTF-8 length, then a plain one behind the longest.
    const std::u16string text = u"a\u00E9\u4F60\U0001F4F7z";
    const std::string bytes = toUtf8(text);
    // The offsets at which a character ends. The bytes grow by 1, 2, 3, 4 and 1; the units skip 4,
    // which lies inside the pair.
    const size_t byteEnds[] = {0, 1, 3, 6, 10, 11}, unitEnds[] = {0, 1, 2, 3, 5, 6};
    // The largest end that doesn't exceed the limit; the ends have to ascend. Of the byte ends, a
    // limit of 9 gives 6.
    const auto last = [](const auto& ends, size_t limit) {
        size_t result = 0;
        for (const size_t end : ends)
            if (end <= limit) result = end;
        return result;
    };
    // The whole text needs 11 bytes and a terminator, so 12 just fits and 13 leaves one over.
    for (size_t room = 1; room <= 13; ++room) {
        GuardedBlock out(room);
        // One byte goes to the terminator. A room of 10 leaves 9, too few for the emoji, so the
        // result ends after 6.
        const size_t length = last(byteEnds, room - 1);
        EXPECT_EQ(MUnicodeToUTF8(text.c_str(), out.as<char>(), room), static_cast<int32_t>(length));
        // Compares up to the terminator, so one that is missing or misplaced fails here as well.
        EXPECT_EQ(out.as<char>(), bytes.substr(0, length));
    }
    // Here 7 just fits: six units and the terminator.
    for (size_t room = 1; room <= 8; ++room) {
        GuardedBlock out(room * sizeof(MWChar));
        const size_t length = last(unitEnds, room - 1);
        EXPECT_EQ(MUTF8ToUnicode(bytes.c_str(), out.as<MWChar>(), room), static_cast<int32_t>(length));
        EXPECT_EQ(out.as<MWChar>(), text.substr(0, length));
    }
}

TEST(Conversion, TakesALengthAndAnyCodePage) {
    char bytes[16];
    MWChar units[16];
    // The results have to be the same for every page number.
    for (const uint32_t page : {0u, 1u, 65001u}) {
        // The length counts units of the source, the result bytes of the destination: two units
        // take 2 + 1 bytes.
        EXPECT_EQ(MWideCharToMultiByte(page, u"\u00E9t\u00E9", 2, bytes, 16), 3);
        EXPECT_STREQ(bytes, "\u00E9t");
        EXPECT_EQ(MWideCharToMultiByte(page, u"\u00E9t\u00E9", -1, bytes, 16), 5);
        // The other way round, three bytes make two units.
        EXPECT_EQ(MMultiByteToWideChar(page, "\u00E9t\u00E9", 3, units, 16), 2);
        EXPECT_EQ(units, u"\u00E9t"s);
        // The length goes far beyond the literal, so reading has to stop at its terminator.
        EXPECT_EQ(MMultiByteToWideChar(page, "ab", 16, units, 16), 2) << "a terminator ends the text";
    }
}

TEST(Conversion, WidensAndNarrowsByteByByte) {
    MWChar units[8];
    char bytes[8];
    // The byte E9 widens to the character with the same number; it isn't read as UTF-8.
    EXPECT_EQ(MCharToWChar("caf\xE9", units, 8), 4);
    EXPECT_EQ(units, u"caf\u00E9"s);
    // Three units hold two characters and the terminator.
    EXPECT_EQ(MCharToWChar("caf\xE9", units, 3), 2);
    EXPECT_EQ(units, u"ca"s);
    // U+00E9 fits into a byte, while U+4F60 doesn't and becomes a question mark.
    EXPECT_EQ(MWCharToChar(u"\u00E9\u4F60z", bytes, 8), 3);
    EXPECT_STREQ(bytes, "\xE9?z");
    EXPECT_EQ(MWCharToChar(u"\u00E9\u4F60z", bytes, 2), 1);
    EXPECT_STREQ(bytes, "\xE9");
}

TEST(Conversion, MissingTextIsEmptyAndMissingRoomStaysUntouched) {
    // Filled beforehand, so that an untouched buffer can be told from an emptied one.
    char bytes[4] = "abc";
    MWChar units[4] = u"abc";
    EXPECT_EQ(MUnicodeToUTF8(u"x", nullptr, 9), 0);
    EXPECT_EQ(MUTF8ToUnicode("x", nullptr, 9), 0);
    EXPECT_EQ(MUnicodeToUTF8(u"x", bytes, 0), 0);
    EXPECT_EQ(MCharToWChar("x", units, -1), 0);
    EXPECT_STREQ(bytes, "abc");
    EXPECT_EQ(units, u"abc"s);
    // With room but no text the buffer is emptied, unlike in the calls above.
    EXPECT_EQ(MUnicodeToUTF8(nullptr, bytes, 4), 0);
    EXPECT_EQ(MCharToWChar(nullptr, units, 4), 0);
    EXPECT_STREQ(bytes, "");
    EXPECT_EQ(units, u""s);
}

TEST(Text16, CopiesAppendsAndFinds) {
    MWChar text[16];
    EXPECT_EQ(MWCsCpy(text, u"Photo"), text);
    EXPECT_EQ(MWCsCat(text, u"B\u00C4R.JPG"), text);
    EXPECT_EQ(text, u"PhotoB\u00C4R.JPG"s);
    EXPECT_EQ(MWCsLen(text), 12u);
    // "Photo" takes 0 to 4, B and the umlaut 5 and 6, so R is at 7.
    EXPECT_EQ(MWCsStr(text, u"R."), text + 7);
    EXPECT_EQ(MWCsStr(text, u""), text);
    // A part that matches only at its beginning, at the end of the text, is not found.
    EXPECT_EQ(MWCsStr(text, u"R.x"), nullptr);
    EXPECT_EQ(MWCsMakeLower(text), text);
    EXPECT_EQ(text, u"photob\u00C4r.jpg"s) << "only A to Z";

    EXPECT_EQ(MWCsLen(nullptr), 0u);
    EXPECT_EQ(MWCsCpy(text, nullptr), text);
    EXPECT_EQ(MWCsCpy(nullptr, text), nullptr);
    EXPECT_EQ(MWCsCat(nullptr, text), nullptr);
    EXPECT_EQ(MWCsStr(nullptr, text), nullptr);
    EXPECT_EQ(MWCsStr(text, nullptr), nullptr);
    EXPECT_EQ(MWCsMakeLower(nullptr), nullptr);
}

TEST(Text8, CopiesAndFinds) {
    // Filled up, so that a copy without its terminator would show the rest.
    char text[16] = "xxxxxxxxxxxxxxx";
    EXPECT_EQ(MSCsCpy(text, "a/b"), text);
    EXPECT_EQ(MSCsCat(text, "/c"), text);
    EXPECT_STREQ(text, "a/b/c");
    EXPECT_EQ(MSCsLen(text), 5u);
    EXPECT_EQ(MSCsChr(text, '/'), text + 1);
    EXPECT_EQ(MSCsRChr(text, '/'), text + 3);
    EXPECT_EQ(MSCsChr(text, '!'), nullptr);
    EXPECT_EQ(MSCsStr(text, "b/"), text + 2);
    EXPECT_EQ(MSCsStr(text, "b/d"), nullptr);
    // Only the first two bytes are replaced; the old text and its terminator follow.
    EXPECT_EQ(MSCsNCpy(text, "ZZZZ", 2), text);
    EXPECT_STREQ(text, "ZZb/c") << "no terminator when the source fills the size";

    EXPECT_EQ(MSCsLen(nullptr), 0u);
    EXPECT_EQ(MSCsCpy(nullptr, text), nullptr);
    EXPECT_EQ(MSCsCpy(text, nullptr), text);
    EXPECT_EQ(MSCsCat(text, nullptr), text);
    EXPECT_EQ(MSCsNCpy(text, nullptr, 2), text);
    EXPECT_EQ(MSCsChr(nullptr, 'a'), nullptr);
    EXPECT_EQ(MSCsRChr(nullptr, 'a'), nullptr);
    EXPECT_EQ(MSCsStr(text, nullptr), nullptr);
    // None of the calls with a missing text may have changed the destination.
    EXPECT_STREQ(text, "ZZb/c");
}

TEST(Text8, Compares) {
    EXPECT_EQ(MSCsCmp("abc", "abc"), 0);
    EXPECT_EQ(MSCsCmp("abc", "abd"), -1);
    // The terminator counts as 0, so the rest is the value of the byte facing it.
    EXPECT_EQ(MSCsCmp("abc", "ab"), 'c');
    EXPECT_EQ(MSCsCmp("\xFF", "a"), 0xFF - 'a') << "bytes have no sign";
    EXPECT_NE(MSCsCmp("abc", "ABC"), 0);
    EXPECT_EQ(MSCsNCmp("abc", "abd", 2), 0);
    EXPECT_EQ(MSCsNCmp("abc", "abd", 3), -1);
    // The limit lies beyond both terminators, where comparing has to end.
    EXPECT_EQ(MSCsNCmp("ab", "ab", 9), 0);
    EXPECT_EQ(MSCsICmp("Photo.JPG", "pHOTO.jpg"), 0);
    EXPECT_NE(MSCsICmp("[", "{"), 0) << "32 apart, but no letters";
    EXPECT_NE(MSCsICmp("\xC4", "\xE4"), 0);
    EXPECT_EQ(MSCsNICmp("ABx", "aby", 2), 0);
    EXPECT_EQ(MSCsCmp(nullptr, ""), 0);
    EXPECT_LT(MSCsICmp(nullptr, "a"), 0);
    // A missing text is less than any text that isn't empty, on either side.
    EXPECT_GT(MSCsNICmp("a", nullptr, 1), 0);
}

TEST(Text8, ReadsUnsignedNumbers) {
    struct Case {
        const char* text;
        int32_t base;
        uint32_t number;
        // How far `end` has moved from the start, blanks, sign and prefix included.
        size_t read;
    };
    // Numbers that are too large give the maximum but are read to their last digit, as in
    // "1FFFFFFFFF" with 10. "zz" is 35 * 36 + 35, which is 35 * 37. Without a digit `end` goes
    // back to the very start, before the blank in " x", and bases 1 and 37 read nothing.
    constexpr Case kCases[] = {
        {"1fA}", 16, 0x1FA, 3},
        {"  12x", 10, 12, 4},
        {"0x1F", 16, 0x1F, 4},
        {"0x1F", 0, 0x1F, 4},
        {"0x", 16, 0, 1},
        {"017", 0, 15, 3},
        {"FFFFFFFF", 16, ~0u, 8},
        {"1FFFFFFFFF", 16, ~0u, 10},
        {"4294967296", 10, ~0u, 10},
        {"99999999999999999999999", 10, ~0u, 23},
        {"-1", 10, ~0u, 2},
        {"zz", 36, 35 * 37, 2},
        {"", 10, 0, 0},
        {" x", 10, 0, 0},
        {"12", 1, 0, 0},
        {"12", 37, 0, 0},
    };
    for (const Case& c : kCases) {
        char* end = nullptr;
        EXPECT_EQ(MSCsToUL(c.text, &end, c.base), c.number) << c.text;
        // For two char pointers EXPECT_EQ compares addresses, which is what is meant here.
        EXPECT_EQ(end, c.text + c.read) << c.text;
        // Leaving out `end` must not change the number.
        EXPECT_EQ(MSCsToUL(c.text, nullptr, c.base), c.number) << c.text;
    }
    EXPECT_EQ(MSCsToUL(nullptr, nullptr, 10), 0u);
}

TEST(Text8, ReadsDecimalNumbers) {
    struct Case {
        const char* text;
        int32_t number;
    };
    // Numbers stop at the nearest limit, and the lower one is itself still exact. A blank between
    // sign and digits ends the number before it begins.
    constexpr Case kCases[] = {
        {"42", 42},
        {" 8 pages", 8},
        {"-7", -7},
        {"+7", 7},
        {"", 0},
        {"x1", 0},
        {"- 1", 0},
        {"2147483647", INT32_MAX},
        {"2147483648", INT32_MAX},
        {"-2147483648", INT32_MIN},
        {"-99999999999999999999", INT32_MIN},
    };
    for (const Case& c : kCases) EXPECT_EQ(MStoi(c.text), c.number) << c.text;
    EXPECT_EQ(MStoi(nullptr), 0);
}

TEST(Text8, PrintsTheSameOnEveryTarget) {
    char text[200];
    // The length leaves out the terminator: 2 for "a/", 10 for "ScrapBook_", 3 digits and 4 for
    // ".jpg".
    EXPECT_EQ(MSSprintf(text, "%s/ScrapBook_%03d.jpg", "a", 7), 19);
    EXPECT_STREQ(text, "a/ScrapBook_007.jpg");
    // The neighbour shows whether a number took more than its own 32 bits.
    MSSprintf(text, "%ld %5lu|%-4lx|%%ld %lld %d", -1, 7u, 0xABu, int64_t{-5'000'000'000}, 3);
    // The width has to survive the removed 'l', hence five blanks before the 7: one from the
    // format and four of padding.
    EXPECT_STREQ(text, "-1     7|ab  |%ld -5000000000 3");
    EXPECT_EQ(MSSprintf(text, nullptr), 0);
    EXPECT_EQ(MSSprintf(nullptr, "x"), 0);
}

TEST(Text8, PrintsADecimalPointInEveryLocale) {
    const TestFolder folder;
    // Builds the locale inside the test's folder, so it needn't be installed; localedef and its
    // de_DE source have to be there.
    const std::string make = "localedef --no-archive -i de_DE -f UTF-8 '" + folder / "de_DE.UTF-8" + "'";
    ASSERT_EQ(std::system(make.c_str()), 0);
    // Has to come before setlocale, which looks for locales in this path.
    ASSERT_EQ(setenv("LOCPATH", folder.path().c_str(), 1), 0);
    ASSERT_TRUE(std::setlocale(LC_ALL, "de_DE.UTF-8"));

    char theirs[20], ours[20];
    // The control: plain libc shows what the locale does to the same number.
    std::snprintf(theirs, sizeof theirs, "%f", 1.5);
    MSSprintf(ours, "%f", 1.5);
    // Set back before the checks, because a failing ASSERT leaves the test at once and later tests
    // would inherit the locale.
    std::setlocale(LC_ALL, "C");
    ASSERT_STREQ(theirs, "1,500000") << "the locale took no effect";
    EXPECT_STREQ(ours, "1.500000");
}
