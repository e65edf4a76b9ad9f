/*
 * Checks the INI store against literal texts, then the text tool that offers the same format
 * through buffers and typed getters. The helpers turn results into short UTF-8 strings, so that
 * one comparison covers content and order together. textOf also checks the buffer protocol
 * whenever it fetches a text.
 */
#include "foundation/ini.h"

#include <gtest/gtest.h>

#include <string>

#include "foundation/text_ini.h"
#include "foundation/wide_string.h"
#include "platform/text.h"
#include "testing/folder.h"

namespace {

std::string valueOf(const CIniTools& store, const char16_t* section, const char16_t* key) {
    // Get leaves its output alone on a miss, so this text shows up for a missing key and an empty
    // value stays distinct.
    CQuvStringW value(u"(none)");
    store.Get(section, key, value);
    return toUtf8(value);
}

std::string names(const std::list<CQuvStringW>& list) {
    std::string result;
    for (const CQuvStringW& name : list) result += toUtf8(name) + ";";
    return result;
}

std::string textOf(const CTextIniTool& tool) {
    // The first call asks for the size in units, the closing NUL included. The '#' filling shows
    // whether a later call has written.
    std::u16string text(tool.GetIniStrData(nullptr, 0), u'#');
    EXPECT_EQ(tool.GetIniStrData(text.data(), static_cast<int32_t>(text.size()) - 1), 0);
    EXPECT_EQ(text[0], u'#') << "too small a buffer stays untouched";
    EXPECT_EQ(tool.GetIniStrData(text.data(), static_cast<int32_t>(text.size())), 1);
    EXPECT_EQ(text.back(), 0);
    return toUtf8(text.c_str());
}

}  // namespace

TEST(Ini, ReadsWhatStandsInAText) {
    CIniTools store;
    // "-" cannot begin a key, so "-x" gives x, and the brackets in "[v]" belong to the value.
    // "[PROPERTY]" continues the first section, where Name changes in place and new goes to the
    // end. Near the end the scan steps over the Chinese character and its '=', takes "no" for the
    // start of a key, finds no further '=' and stops.
    store.Parse(
        u"lost=1\n[Property]\r\nName=Tom \r\n; note=2\r\nsize = \t5\n  -x=y\nempty=\nlast=\n[a\nb]\nk=[v]\n"
        u"[PROPERTY]\nName=Ann\nnew=1\n\u4e2d=no\nopen");
    EXPECT_EQ(names(store.Sections()), "Property;a\nb;");
    EXPECT_EQ(names(store.GetSection(u"property")->Keys()), "Name;size ;x;empty;last;new;");
    EXPECT_EQ(valueOf(store, u"pRoperty", u"Name"), "Ann");
    EXPECT_EQ(valueOf(store, u"Property", u"name"), "(none)");
    EXPECT_EQ(valueOf(store, u"Property", u"size "), "5");
    EXPECT_EQ(valueOf(store, u"Property", u"empty"), "");
    EXPECT_EQ(valueOf(store, u"a\nb", u"k"), "[v]");
}

TEST(Ini, EndsWhereTheTextEnds) {
    struct Case {
        const char16_t* text;
        const char* value;
    };
    // In the second case not even a line end follows the blank, so the scan stops without a key;
    // "empty=" in the test above has one and gives an empty value.
    for (const Case& c : {Case{u"[s]\nk=v", "v"},
                          {u"[s]\nk= ", "(none)"},
                          {u"[s]\nk", "(none)"},
                          {u"[s]\n;k=v", "(none)"},
                          {u"[s", "(none)"},
                          {u"", "(none)"}}) {
        CIniTools store;
        store.Parse(c.text);
        EXPECT_EQ(valueOf(store, u"s", u"k"), c.value) << toUtf8(c.text);
    }
}

TEST(Ini, KeepsTypedValues) {
    CIniTools store;
    store.Set(u"s", u"number", -5);
    // The u suffix picks the colour overload; without it the int32_t one would store a plain
    // number.
    store.Set(u"s", u"colour", 0x030201u);
    EXPECT_EQ(valueOf(store, u"s", u"number") + ' ' + valueOf(store, u"s", u"colour"), "-5 1,2,3");
    int32_t number;
    uint32_t colour;
    EXPECT_TRUE(store.Get(u"S", u"number", number));
    EXPECT_TRUE(store.Get(u"S", u"colour", colour));
    EXPECT_EQ(number, -5);
    EXPECT_EQ(colour, 0x030201u);
    EXPECT_FALSE(store.Get(u"s", u"none", number));
    EXPECT_EQ(CIniTools::DecodeRGB(u"300,0,0"), 300u);
    EXPECT_EQ(CIniTools::DecodeRGB(u"1;2"), 12u);
    EXPECT_EQ(CIniTools::DecodeRGB(u"1,2,3,4"), 0x030201u);
    EXPECT_EQ(CIniTools::DecodeRGB(u""), 0u);
}

TEST(Ini, ForgetsASectionInAnyCase) {
    CIniTools store;
    store.Set(u"One", u"k", u"1");
    store.Set(u"Two", u"k", u"2");
    // Lowers the flag that Set has raised, so that the two refusals below can be seen to leave it
    // alone.
    store.SetModifiedFlag(false);
    EXPECT_FALSE(store.Insert(u"ONE"));
    EXPECT_FALSE(store.Delete(u"none", nullptr));
    EXPECT_FALSE(store.IsModified());
    EXPECT_TRUE(store.Delete(u"ONE", nullptr));
    EXPECT_TRUE(store.IsModified());
    // The deleted section comes back as a new one, at the end of the order and in its new
    // spelling.
    store.Set(u"one", u"k", u"3");
    EXPECT_EQ(names(store.Sections()), "Two;one;");
    EXPECT_FALSE(store.Delete(u"one", u"K"));
    EXPECT_TRUE(store.Delete(u"one", u"k"));
    EXPECT_EQ(names(store.GetSection(u"one")->Keys()), "");
}

TEST(Ini, WritesSectionsToFiles) {
    CIniSection section;
    section.SetValue(u"b", u"1");
    section.SetValue(u"a", u"");
    section.SetValue(u"b", u"2");
    TestFolder folder;
    FILE* file = std::fopen((folder / "x.ini").c_str(), "wb");
    EXPECT_TRUE(CIniTools::WriteHeader(file) && section.Write(file, u"s") && CIniTools::Write(file, u"end", true));
    std::fclose(file);
    const std::string bytes = readFile(folder / "x.ini");
    ASSERT_EQ(bytes.size() % 2, 0u);
    std::string text;
    // The units here are ASCII apart from the byte order mark, so the low byte, which comes first,
    // is enough. The mark FF FE leaves its FF.
    for (size_t i = 0; i < bytes.size(); i += 2) text += bytes[i];
    EXPECT_EQ(text, "\xFF[s]\nb=2\na=\nend\n");
}

TEST(TextIni, TextWrittenReadAndWrittenAgainIsTheSame) {
    CTextIniTool tool;
    tool.SetPropertyInt(nullptr, u"count", 7);
    EXPECT_EQ(textOf(tool), "[Property]\ncount=7\n");
    // The header line has 11 units, "count=7" with its line end 8, and the NUL makes 20.
    EXPECT_EQ(tool.GetIniStrData(nullptr, 0), 20);
    // An empty or null value leaves no line in the text, and a section with nothing else leaves no
    // header either.
    tool.SetPropertyString(u"Empty", u"k", u"");
    tool.SetPropertyString(u"Page", u"name", u"\u4e2d = [x] ;y");
    tool.SetPropertyDouble(u"Page", u"size", 8.5);
    tool.SetPropertyString(u"Page", u"none", nullptr);
    const std::string text = textOf(tool);
    EXPECT_EQ(text, "[Property]\ncount=7\n[Page]\nname=\xE4\xB8\xAD = [x] ;y\nsize=8.500000\n");
    CTextIniTool other;
    other.SetPropertyInt(nullptr, u"old", 1);
    // Parse replaces what the tool held, so old is gone afterwards.
    other.Parse(0, toUtf16(text).c_str());
    EXPECT_EQ(textOf(other), text);
    other.Parse(0, nullptr);
    EXPECT_EQ(other.GetIniStrData(nullptr, 0), 1);
}

TEST(TextIni, AValueCannotBringKeysOfItsOwn) {
    CTextIniTool tool;
    EXPECT_TRUE(tool.SetPropertyString(nullptr, u"photo", u"a.jpg"));
    // Written out, this value would make a second line that reads back as a key Type. It is
    // refused, and the former value stays.
    EXPECT_FALSE(tool.SetPropertyString(nullptr, u"photo", u"a\nType=9"));
    EXPECT_FALSE(tool.SetPropertyString(nullptr, u"photo", u"a\rb"));
    EXPECT_EQ(textOf(tool), "[Property]\nphoto=a.jpg\n");
}

TEST(TextIni, AnswersDefaults) {
    CTextIniTool tool;
    tool.SetPropertyString(nullptr, u"empty", u"");
    tool.SetPropertyString(nullptr, u"text", u"abcdef");
    for (const char16_t* key : {u"none", u"empty"}) {
        EXPECT_EQ(tool.GetPropertyInt(nullptr, key, 3), 3);
        EXPECT_EQ(tool.GetPropertyDouble(nullptr, key, 2.5), 2.5);
    }
    // Text that is there but is no number gives 0, not the default.
    EXPECT_EQ(tool.GetPropertyInt(nullptr, u"text", 3), 0);

    char16_t buffer[4] = u"###";
    // The answer is the full length 6, while the buffer takes three units and a NUL.
    EXPECT_EQ(tool.GetPropertyString(nullptr, u"text", nullptr, buffer, 4), 6);
    EXPECT_EQ(toUtf8(buffer), "abc");
    EXPECT_EQ(tool.GetPropertyString(nullptr, u"none", nullptr, buffer, 4), 0);
    EXPECT_EQ(toUtf8(buffer), "abc");
    // The default is copied and cut like a value, but the answer is still 0.
    EXPECT_EQ(tool.GetPropertyString(nullptr, u"none", u"defgh", buffer, 3), 0);
    EXPECT_EQ(toUtf8(buffer), "de");
}

TEST(TextIni, KeepsRecordsAsHexadecimalText) {
    CTextIniTool tool;
    const uint8_t bytes[] = {0x01, 0xAB, 0xFF};
    tool.SetPropertyStruct(nullptr, u"k", bytes, 3);
    EXPECT_EQ(textOf(tool), "[Property]\nk=01abff\n");

    struct Case {
        const char16_t* text;
        std::vector<int> bytes;
    };
    // Surplus digits are ignored, and the last byte read fills what the text leaves open: "01"
    // gives 1, 1, 1. A single last digit makes a byte of its own, so "01a" ends in 10, 10.
    for (const Case& c : {Case{u"01abff", {1, 0xAB, 0xFF}},
                          {u"01ABff77", {1, 0xAB, 0xFF}},
                          {u"01", {1, 1, 1}},
                          {u"01a", {1, 10, 10}},
                          {u"zz02", {0, 2, 2}},
                          {u"", {0, 0, 0}}}) {
        tool.SetPropertyString(nullptr, u"k", c.text);
        uint8_t read[3] = {9, 9, 9};
        EXPECT_TRUE(tool.GetPropertyStruct(nullptr, u"k", read, 3));
        EXPECT_EQ(std::vector<int>(read, read + 3), c.bytes) << toUtf8(c.text);
    }
    EXPECT_FALSE(tool.GetPropertyStruct(nullptr, u"k", nullptr, 3));
}
