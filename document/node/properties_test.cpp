/*
 * Checks the property store through its public methods: what a section keeps when it is parsed,
 * how a value is copied to a caller's buffer, which keys are refused, and how long a loaded blob
 * is returned as it came. Results are compared as the lines that GetPropertySection writes, since
 * these show order, spelling and values at once.
 */
#include "document/node/properties.h"

#include <gtest/gtest.h>

#include "document/util/utf16_bytes.h"
#include "platform/text.h"

namespace ProjectEngine {
namespace {

// Takes a reference that is not const, because reading may parse pending text and fill the cached
// lines.
std::string linesOf(CPEPropertyManage& properties) { return toUtf8(properties.GetPropertySection()); }

TEST(Properties, ASectionReadsBackAsItsPairs) {
    const struct {
        const char *why, *lines, *expected;
    } cases[] = {
        {"only lines with a key and '='", "a=1\nb\n=c\nd=\ne=f=g", "a=1\r\nd=\r\ne=f=g\r\n"},
        {"the later value, in the first key's place", "A=1\rb=2\ra=3", "A=3\r\nb=2\r\n"},
        {"nothing is trimmed", " a = 1 ", " a = 1 \r\n"},
        {"another section ends it", "a=[1]\r\n  [Other]\r\nb=2", "a=[1]\r\n"},
        {"but not in the first line", "  [x]\r\na=1", "a=1\r\n"},
        {"no key that would look like a section once stored", "[x]=1\r\na=1", "a=1\r\n"},
    };
    for (const auto& c : cases) {
        CPEPropertyManage properties;
        properties.SetPropertySection(toUtf16(c.lines).c_str());
        // Copied before anything was read, so the copy has to parse the text by itself; below, it
        // goes through a blob as well.
        CPEPropertyManage copy = properties;
        EXPECT_EQ(linesOf(properties), c.expected) << c.why;

        CPEPropertyManage loaded;
        loaded.setPropertyData(copy.GetPropertyData());
        EXPECT_EQ(linesOf(loaded), c.expected) << c.why;
    }
}

TEST(Properties, CountThenFill) {
    CPEPropertyManage properties;
    EXPECT_TRUE(properties.SetPropertyString(u"Name", u"Summer"));
    char16_t buffer[8] = u"old";
    EXPECT_EQ(properties.GetPropertyString(u"other", buffer, 8), 0);
    EXPECT_EQ(std::u16string(buffer), u"old");
    EXPECT_EQ(properties.GetPropertyString(u"NAME", nullptr, 0), 6);
    // Four units hold three characters and the terminator, so "Summer" is cut to "Sum" and the
    // answer is 3, not the full 6.
    EXPECT_EQ(properties.GetPropertyString(u"NAME", buffer, 4), 3);
    EXPECT_EQ(std::u16string(buffer), u"Sum");
}

TEST(Properties, NoKeyOrValueCanMakeOtherKeys) {
    CPEPropertyManage properties;
    for (const char16_t* key : {u"", u"a=b", u"a\nb", u"a\rb", u"[a", u"  [a"})
        EXPECT_FALSE(properties.SetPropertyString(key, u"1")) << toUtf8(key);
    // The line breaks become three blanks, so neither PrjLocked nor the head of a section starts a
    // line of its own.
    EXPECT_TRUE(properties.SetPropertyString(u"name", u"x\r\nPrjLocked=1\n[y"));
    EXPECT_TRUE(properties.SetPropertyString(u"a[", u"1"));
    EXPECT_EQ(linesOf(properties), "name=x  PrjLocked=1 [y\r\na[=1\r\n");
}

TEST(Properties, ABlobIsReadFromItsSectionAndKeptUntilSomethingChanges) {
    const struct {
        std::u16string blob;
        const char* expected;
    } cases[] = {{u"x=0\r\n[ProjectEngine]\na=1\r\n[Other]\r\nb=2", "a=1\r\n"},
                 {u"[ProjectEngine]\r\n[Other]\r\nb=2", ""},
                 {u"[Pro", ""},
                 {u"[SomethingElse]\r\na=1\r\n", ""}};
    for (const auto& c : cases) {
        std::vector<uint8_t> blob;
        appendUtf16(blob, c.blob);
        CPEPropertyManage properties;
        properties.setPropertyData(blob);
        EXPECT_EQ(linesOf(properties), c.expected);
        // Although linesOf has parsed the section, the blob still comes back whole, with what
        // stands before and behind it.
        EXPECT_EQ(loadUtf16(properties.GetPropertyData()), c.blob);
        properties.SetPropertyString(u"z", u"9");
        // The change drops the loaded blob. The new one is joined from the pairs alone, so x=0 and
        // [Other] of the first case are gone.
        EXPECT_EQ(toUtf8(loadUtf16(properties.GetPropertyData())),
                  "[ProjectEngine]\r\n" + std::string(c.expected) + "z=9\r\n");
    }
}

}  // namespace
}  // namespace ProjectEngine
