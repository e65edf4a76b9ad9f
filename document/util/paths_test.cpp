/*
 * Checks the path functions through their raw buffer forms. The two conversions share expectAll,
 * which runs a table of cases and also probes the buffer limit; parents, file names and spelled
 * out dots have tests of their own. Expected texts have '/' wherever a conversion made them, even
 * if the input had '\'.
 */
#include "document/util/paths.h"

#include <gtest/gtest.h>

#include "platform/platform.h"
#include "platform/text.h"

namespace ProjectEngine {
namespace {

// UTF-8 texts; expectAll converts them to UTF-16 for the call and the answer back for comparison.
struct Case {
    const char *path, *folder, *expected;
};

using Conversion = Result (*)(const char16_t*, const char16_t*, char16_t*, int32_t);

// A buffer that just holds the answer will do, and one unit less will not.
void expectAll(Conversion convert, std::initializer_list<Case> cases) {
    for (const Case& c : cases) {
        const std::u16string path = toUtf16(c.path), folder = toUtf16(c.folder);
        // One unit more than the expected text, for the terminator.
        std::vector<char16_t> out(toUtf16(c.expected).size() + 1);
        const auto units = static_cast<int32_t>(out.size());
        // An assertion, since after a failure the buffer may hold nothing worth comparing.
        ASSERT_EQ(convert(path.c_str(), folder.c_str(), out.data(), units), kOk) << c.path << " in " << c.folder;
        EXPECT_EQ(toUtf8(out.data()), c.expected) << c.path << " in " << c.folder;
        EXPECT_EQ(convert(path.c_str(), folder.c_str(), out.data(), units - 1), kBufferTooSmall) << c.path;
    }
}

// The cases cover climbing past the root, separators at the end, and dots that are part of a
// longer name. An absolute path ignores its folder, so "nowhere" does no harm.
TEST(Paths, RelativeToAbsolute) {
    expectAll(UtilPathRel2Abs, {{"x.jpg", "/a/b", "/a/b/x.jpg"},
                                {"../x.jpg", "/a/b/", "/a/x.jpg"},
                                {".\\..\\c\\x.jpg", "\\a\\b", "/a/c/x.jpg"},
                                {".", "/a/b/", "/a/b"},
                                {"./", "/a/b", "/a/b/"},
                                {"..", "/a/b", "/a"},
                                {"../../../x", "/a", "/x"},
                                {"..", "/a", "/"},
                                {"..../x", "/a/b/c/d", "/a/x"},
                                {"...", "/a/b/c", "/a"},
                                {".hidden", "/a", "/a/.hidden"},
                                {"Wait....jpg", "/a", "/a/Wait....jpg"},
                                {"etc...", "/a", "/a/etc..."},
                                {"\\c\\x", "nowhere", "/c/x"}});
    char16_t out[8];
    // Path and folder are both relative, so absolutePath has no answer and handOver reports a bad
    // argument.
    EXPECT_EQ(UtilPathRel2Abs(u"x", u"a/b", out, 8), kBadArgument);
}

TEST(Paths, AbsoluteToRelative) {
    // "/a/bc" against "/a/b" shows that a shared beginning of a name is no shared folder, and "/A"
    // against "/a" that case counts.
    expectAll(UtilPathAbs2Rel, {{"/a/b/x.jpg", "/a/b", "x.jpg"},
                                {"/a/b/c/x.jpg", "/a/b/", "c/x.jpg"},
                                {"/a/b/x.jpg", "/a/c/d", "../../b/x.jpg"},
                                {"/a/bc/x.jpg", "/a/b", "../bc/x.jpg"},
                                {"/a/b", "/a/bc", "../b"},
                                {"/A/x", "/a", "../A/x"},
                                {"/a", "/a/b/c", "../.."},
                                {"/a/b", "/a/b/", "."},
                                {"/a/b/", "/a/b", "./"},
                                {"/x.jpg", "/", "x.jpg"},
                                {"c\\x", "nowhere", "c/x"}});
    char16_t out[8];
    EXPECT_EQ(UtilPathAbs2Rel(u"/x", u"a/b", out, 8), kBadArgument);
}

TEST(Paths, ParentAndFileName) {
    const struct {
        std::u16string path, parent, name;
    } cases[] = {{u"/a/b.jpg", u"/a", u"b.jpg"}, {u"/a/b\\c", u"/a/b", u"c"}, {u"/abc", u"/abc", u"abc"},
                 {u"abc", u"abc", u"abc"},       {u"/a/", u"/a", u""},        {u"", u"", u""}};
    for (const auto& c : cases) {
        // The old text shows that an empty answer is written as well: "/a/" has an empty name,
        // which must replace the parent left in the buffer.
        char16_t out[16] = u"old";
        EXPECT_EQ(UtilPathGetParent(c.path.c_str(), out, 16), kOk);
        EXPECT_EQ(out, c.parent);
        EXPECT_EQ(UtilPathStripPath(c.path.c_str(), out), kOk);
        EXPECT_EQ(out, c.name);
    }
}

TEST(Paths, NamesOfDotsAreSpelledOut) {
    char16_t* expanded = UtilReplaceMultiSlash(u"..../a/.b/c...d/...");
    // Four dots become three "..", the final three become two, while ".b" and "c...d" stay because
    // they hold other letters.
    EXPECT_EQ(std::u16string(expanded), u"../../../a/.b/c...d/../..");
    MMemFree(nullptr, expanded);
}

}  // namespace
}  // namespace ProjectEngine
