/*
 * Feeds fixed texts to the string helpers and compares what comes back, mostly with literals and
 * in places by a round trip through the opposite helper. Results are often turned into UTF-8
 * first, because gtest can print such strings when a check fails. The tests share no state, so
 * they can run in any order. Within a test the order can matter: several go on working with a text
 * that an earlier line changed.
 */
#include "foundation/string_tools.h"

#include <gtest/gtest.h>

#include <string>

#include "foundation/wide_string.h"
#include "platform/text.h"

namespace {

// SplitString appends to the list it is given, so each call starts with a fresh one.
std::vector<std::string> split(const char16_t* text, const char16_t* separator) {
    std::vector<CQuvStringW> pieces;
    CKV4StrTool::SplitString(text, separator, pieces);
    std::vector<std::string> result;
    for (const CQuvStringW& piece : pieces) result.push_back(toUtf8(piece.View()));
    return result;
}

}  // namespace

TEST(StringTool, Splits) {
    using List = std::vector<std::string>;
    EXPECT_EQ(split(u"a,,b", u","), (List{"a", "", "b"}));
    EXPECT_EQ(split(u"a,b,", u","), (List{"a", "b"}));
    // A leading separator does give an empty piece, unlike one at the very end.
    EXPECT_EQ(split(u",a", u","), (List{"", "a"}));
    // A separator of two units counts as a whole, so a single ';' does not split.
    EXPECT_EQ(split(u"a;b", u";;"), (List{"a;b"}));
    EXPECT_EQ(split(u"a;b", u""), (List{"a;b"}));
    EXPECT_EQ(split(u"", u","), List{});
    const std::u16string piece(1000, u'x');
    EXPECT_EQ(split((piece + u',' + piece).c_str(), u",")[1].size(), 1000u);
}

TEST(StringTool, ReplacesFromTheLeftWithoutLookingAtWhatItInserted) {
    // The inserted text contains the pattern itself, so a search that started again inside the
    // insertion would find it without end. The copy taken here is compared last: changing one
    // string must not show in the other.
    CQuvStringW text(u"aaa%contents%/x%contents%");
    const CQuvStringW other(text);
    CKV4StrTool::Replace(text, u"%contents%", u"/c%contents%");
    EXPECT_TRUE(text == u"aaa/c%contents%/x/c%contents%");
    // The first two units become "a" and the third stays, which gives "aa". That new pair is not
    // replaced again.
    CKV4StrTool::Replace(text = u"aaa", u"aa", u"a");
    EXPECT_TRUE(text == u"aa");
    // An empty or null pattern matches nothing, whereas a null replacement below deletes each
    // match.
    CKV4StrTool::Replace(text, u"", u"x");
    CKV4StrTool::Replace(text, nullptr, u"x");
    EXPECT_TRUE(text == u"aa");
    CKV4StrTool::Replace(text, u"a", nullptr);
    EXPECT_TRUE(text.IsEmpty());
    EXPECT_TRUE(other == u"aaa%contents%/x%contents%");
}

TEST(StringTool, ReadsBackTheRectanglesThatItWrites) {
    CQuvStringW text;
    const __tag_rect whole = {-1, 0, 10, 20};
    CKV4StrTool::Rect2Str(text, whole);
    EXPECT_TRUE(text == u"-1,0,10,20");
    __tag_rect readWhole;
    CKV4StrTool::Str2Rect(text, readWhole);
    EXPECT_EQ(readWhole, whole);
    CKV4StrTool::Str2Rect(u"7;8", readWhole);
    EXPECT_EQ(readWhole, (__tag_rect{7, 8, 0, 0}));

    // These numbers have exact binary forms and fit into six decimals, so the values read back can
    // be compared with EXPECT_EQ.
    CKV4StrTool::DRect2Str(text, {0.5, 1, -2.125, 1e6});
    EXPECT_TRUE(text == u"0.500000,1.000000,-2.125000,1000000.000000");
    ProjectEngine::tagDRECT read;
    CKV4StrTool::Str2DRect(text, read);
    EXPECT_EQ(read.left, 0.5);
    EXPECT_EQ(read.top, 1);
    EXPECT_EQ(read.right, -2.125);
    EXPECT_EQ(read.bottom, 1e6);
    CKV4StrTool::Str2DRect(u"3.5", read);
    EXPECT_EQ(read.left, 3.5);
    EXPECT_EQ(read.bottom, 0);
}

TEST(StringTool, ReadsColours) {
    struct Case {
        const char16_t* text;
        bool isColour;
        uint32_t colour;
    };
    // Red goes into the lowest byte, so 0x12, 0x34, 0x56 become 0x563412. 300 modulo 256 is 44.
    // "-12345" has the right length for 'rrggbb', but a sign is no hexadecimal digit.
    constexpr Case kCases[] = {{u"255,0,0", true, 0x0000FF},
                               {u"300,0,0", true, 44},
                               {u"1,2,3", true, 0x030201},
                               {u"#00123456", true, 0x563412},
                               {u"123456", true, 0x563412},
                               {u"ABCDEF", true, 0xEFCDAB},
                               {u"#112233", false, 0},
                               {u"-12345", false, 0},
                               {u"", false, 0},
                               {nullptr, false, 0}};
    for (const Case& c : kCases) {
        uint32_t colour = 0;
        EXPECT_EQ(CKV4StrTool::Str2ColorRef(c.text, &colour), c.isColour) << toUtf8(ViewOf(c.text));
        EXPECT_EQ(colour, c.colour) << toUtf8(ViewOf(c.text));
    }
    CQuvStringW text;
    EXPECT_EQ(toUtf8(CKV4StrTool::Color2Str(text, 0x563412)), "#00123456");
}

TEST(StringTool, KnowsWordsForYes) {
    for (const char16_t* yes : {u"yes", u"ON", u"TRUE", u"1"}) EXPECT_TRUE(CKV4StrTool::Str2Bool(yes));
    // The blank in "yes " counts: the text is not trimmed before it is compared.
    for (const char16_t* no : {u"2", u"no", u"", u"yes "}) EXPECT_FALSE(CKV4StrTool::Str2Bool(no));
    EXPECT_FALSE(CKV4StrTool::Str2Bool(nullptr));
}

TEST(StringTool, TestsPrefixAndSuffix) {
    EXPECT_TRUE(CKV4StrTool::IsStrHasPreFix("Photo.JPG", "photo"));
    EXPECT_FALSE(CKV4StrTool::IsStrHasPreFix("pho", "photo"));
    EXPECT_TRUE(CKV4StrTool::IsStrHasSuffix("Photo.JPG", ".jpg"));
    EXPECT_FALSE(CKV4StrTool::IsStrHasSuffix("jpg", ".jpg"));
    EXPECT_FALSE(CKV4StrTool::IsStrHasPreFix(nullptr, "x"));
    EXPECT_TRUE(CKV4StrTool::IsStrHasPreFix(CQuvStringW(u"Photo"), CQuvStringW(u"pHo")));
}

TEST(StringTool, JudgesMailAddresses) {
    for (const char16_t* good : {u"a@b.c", u"ann.lee@mail.example.com"}) EXPECT_TRUE(CKV4StrTool::IsValidEmail(good));
    // The cases include a missing '@', a second one, no dot behind it, too many dots, a dot next
    // to the '@', a leading underscore and a blank.
    for (const char16_t* bad :
         {u"a@b.", u"a@b.c.d.e.f", u"a@.bc", u"a.@bc.d", u"a@b@c.d", u"ab.cde", u"_a@b.c", u"a b@c.d", u"abc@d"})
        EXPECT_FALSE(CKV4StrTool::IsValidEmail(bad)) << toUtf8(bad);
    EXPECT_EQ(toUtf8(CKV4StrTool::GetMergeNameEmail(u"Ann", u"ann@mail.com")), "Ann/an**@****.com");
    // With one letter before the '@' there is just that one to show, and without a dot nothing
    // follows the final one. An empty name, below, gives the address unmasked and without the
    // slash.
    EXPECT_EQ(toUtf8(CKV4StrTool::GetMergeNameEmail(u"Ann", u"a@x")), "Ann/a**@****.");
    EXPECT_EQ(toUtf8(CKV4StrTool::GetMergeNameEmail(u"", u"ann@mail.com")), "ann@mail.com");
}

TEST(StringTool, EscapesAddresses) {
    // The Chinese character takes three bytes in UTF-8, each escaped on its own, while '/' stays
    // as it is.
    EXPECT_EQ(toUtf8(CKV4StrTool::UrlEscapeTstring(u"a b/\u4e2d%")), "a%20b/%E4%B8%AD%25");
    EXPECT_EQ(toUtf8(CKV4StrTool::UrlUnescapeTstring(u"a%20b/%E4%B8%AD%25")), "a b/\xE4\xB8\xAD%");
    struct Case {
        const char* text;
        const char* expected;
    };
    // When the two units behind '%' are not both digits, the '%' stays and they are dropped:
    // "a%4zb" gives "a%b". A text that ends too early is not read past its terminator.
    for (const Case& c : {Case{"a%41b", "aAb"}, {"a%zzb", "a%b"}, {"a%4", "a%"}, {"a%", "a%"}, {"a%4zb", "a%b"}}) {
        char out[16];
        url_unescape_string(out, c.text);
        EXPECT_STREQ(out, c.expected) << c.text;
    }
}

TEST(StringTool, UnscramblesWhatItScrambled) {
    const char16_t* text = u"Ann \u4e2d\U0001F600";
    char16_t scrambled[64], plain[64];
    // The emoji is a surrogate pair, so the text has 3 + 1 + 1 + 2 = 7 units. Four for each make
    // 28, and 29 with the terminator fit into the buffer.
    EXPECT_EQ(CKV4StrTool::EncryptStr(text, scrambled), 7);
    EXPECT_EQ(quv_wcslen(scrambled), 28);
    EXPECT_EQ(quv_wcsstr(scrambled, u"Ann"), nullptr);
    CKV4StrTool::DecryptStr(scrambled, plain);
    EXPECT_EQ(toUtf8(plain), toUtf8(text));
    // Cuts the text inside the second group of four, so one whole group is left and gives one
    // unit.
    scrambled[6] = 0;
    CKV4StrTool::DecryptStr(scrambled, plain);
    EXPECT_EQ(toUtf8(plain), "A");
}

TEST(StringTool, NamesTheContentFolders) {
    EXPECT_TRUE(CKV4StrTool::ContentType2Name(kContentTemplate) == u"Template");
    // 13 lies between two enumerators and has no folder.
    EXPECT_TRUE(CKV4StrTool::ContentType2Name(ContentType(13)).IsEmpty());
    char16_t path[] = u"a\\b\\c";
    EXPECT_TRUE(CKV4StrTool::BackSlashStr(path));
    EXPECT_EQ(toUtf8(path), "a/b/c");
    // The first call changed the text in place, so no backslash is left to find.
    EXPECT_FALSE(CKV4StrTool::BackSlashStr(path));
}
