/*
 * Checks that stored expressions lead back to the path they were made from, and that folders,
 * extensions and comparisons keep their edge cases. The helper resolved runs the reading side, so
 * one table of cases can test writing and reading together.
 */
#include "document/file/path_expression.h"

#include <gtest/gtest.h>

#include "platform/text.h"

namespace ProjectEngine {
namespace {

// The text is held in a variable because the parser only views it. A null result is expected to
// come out as an empty string.
std::string resolved(const std::string& expression, const char* folder) {
    const std::u16string text = toUtf16(expression);
    CPEParseZUIFile parsed(text);
    parsed.SetRelPath(CPEFile(toUtf16(folder)));
    return toUtf8(ViewOf(parsed.GetFSRef()));
}

TEST(PathExpression, IsRelativeOnlyWhereThatLeadsBack) {
    const struct {
        const char *why, *path, *folder, *expected;
    } cases[] = {
        {"beside the book", "/a/b/x.jpg", "/a/b", "$$czui\\x.jpg"},
        {"elsewhere", "/c/x.jpg", "/a/b", "$$czui\\../../c/x.jpg"},
        {"dots in a name", "/a/Wait....jpg", "/a", "$$czui\\Wait....jpg"},
        {"a backslash in a name", "/a/x\\y.jpg", "/a", "P\\/a/x\\y.jpg"},
        {"a folder called ...", "/a/.../x.jpg", "/a", "P\\/a/.../x.jpg"},
        {"a path that is not absolute", "demo.jpg", "/a", "P\\demo.jpg"},
        {"a folder that is not absolute", "/a/x.jpg", "a", "P\\/a/x.jpg"},
        {"a folder named by a detour", "/a/x.jpg", "/a/./b", "P\\/a/x.jpg"},
    };
    for (const auto& c : cases) {
        CQuvStringW expression;
        EXPECT_TRUE(CPEPath(CPEFile(toUtf16(c.path)), 2, CPEFile(toUtf16(c.folder))).GetFSExp(expression)) << c.why;
        EXPECT_EQ(toUtf8(expression), c.expected) << c.why;
        EXPECT_EQ(resolved(c.expected, c.folder), c.path) << c.why;
    }
}

TEST(PathExpression, ResolvesOnlyItsTwoForms) {
    // Prefixes are recognised in either case, and a relative expression needs its folder.
    EXPECT_EQ(resolved("$$CZUI\\x", "/a"), "/a/x");
    EXPECT_EQ(resolved("p\\/x", ""), "/x");
    EXPECT_EQ(resolved("$$czui\\x", ""), "");
    // Each of these lacks a known prefix or has nothing behind it.
    for (const char* expression : {"$$czui\\", "P\\", "/a/x", "$$else\\x", ""})
        EXPECT_EQ(resolved(expression, "/a"), "") << expression;
}

TEST(PathExpression, FolderAndExtension) {
    CPEFile folder;
    EXPECT_TRUE(pefile::GetPath(u"/a/b/book.zui", folder));
    // Equality ignores case, so "/A/b" names the folder "/a/b".
    EXPECT_TRUE(folder == u"/A/b");
    EXPECT_TRUE(pefile::GetPath(u"/book.zui", folder));
    EXPECT_FALSE(folder != u"/");
    EXPECT_FALSE(CPEFile() == CPEFile());
    EXPECT_FALSE(CPEFile() != nullptr);

    // Room for three characters and the closing zero, so ".jpeg" is cut to ".jp".
    char16_t extension[4];
    EXPECT_TRUE(pefile::GetFileExt(u"a.b.jpeg", extension, 4));
    EXPECT_EQ(std::u16string(extension), u".jp");
    EXPECT_FALSE(pefile::GetFileExt(u"none", extension, 4));
}

}  // namespace
}  // namespace ProjectEngine
