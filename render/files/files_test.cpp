/*
 * Checks the path functions on plain strings, and the folder functions on real files in a
 * temporary folder.
 */
#include <gtest/gtest.h>

#include "render/files/folders.h"
#include "render/files/paths.h"
#include "testing/folder.h"

namespace DozezUveraEngine::CUtil {
namespace {

TEST(Paths, ParentsAndRelativePaths) {
    struct Case {
        const char *folder, *relative, *expected;
    };
    // A folder has the same parent with or without its closing separator. "..x/" is no step up,
    // and the "../" behind it stays, as only leading steps are followed. A null expectation means
    // that the path climbs too far.
    constexpr Case kCases[] = {
        {"/a/b/c/", "x", "/a/b/c/x"},           {"/a/b/c/", "./../x", "/a/b/x"}, {"/a/b/c", "../x", "/a/b/x"},
        {"/a/b/c/", "..\\..\\x", "/a/x"},       {"/a/", "../../x", nullptr},     {nullptr, "./x", "x"},
        {"/a/b/", "..x/../y", "/a/b/..x/../y"}, {"/", "../x", nullptr},
    };
    for (const Case& c : kCases) {
        std::string path;
        EXPECT_EQ(MakeFilePath(c.folder, c.relative, &path), c.expected ? kOk : kBadArgument) << c.relative;
        // After a failure the output must still be empty.
        EXPECT_EQ(path, c.expected ? c.expected : "");
    }
    std::string shorter;
    EXPECT_EQ(GetParentDir("ab/", &shorter, 0), kOk);
    EXPECT_EQ(shorter, "ab");
}

TEST(Paths, EitherSeparatorPartsThem) {
    EXPECT_STREQ(GetFileName("a/b\\c.d"), "c.d");
    EXPECT_EQ(GetDirChar("a/b\\c.d"), '\\');
    EXPECT_EQ(GetSuffixOfFile(".hidden"), nullptr);
    EXPECT_EQ(CmpFilePath("a/b", "a\\b"), 0);
    EXPECT_EQ(CmpFilePath("a/b", "a/B"), -1);
    // The scheme matches in any case of letters, but has to be complete: "http:/" lacks a slash.
    EXPECT_TRUE(IsLocalFile("FILE://a") && !IsRemoteFile("http:/"));
}

TEST(Folders, AreMadeMeasuredAndRemovedWithoutTouchingTheirNeighbours) {
    const TestFolder root;
    const std::string book = root / "book/", deep = book + "a/b/";
    ASSERT_EQ(CreateDir(deep.c_str()), kOk);
    ASSERT_EQ(CreateDir((root / "outside/").c_str()), kOk);
    writeFile(deep + "one.jpg", "12345");
    writeFile(book + "two", "123");
    // This neighbour's name begins like the folder's, so a pattern built without the separator
    // would match it too.
    writeFile(root / "book.prj", "precious");
    writeFile(root / "outside/photo.jpg", "precious");

    int32_t size;
    EXPECT_EQ(GetDirSize(book.c_str(), &size), kOk);
    // 5 bytes in the inner folder and 3 in the outer one.
    EXPECT_EQ(size, 8);
    std::string found;
    EXPECT_EQ(SearchFileInDir(deep.c_str(), "*.jpg", &found), kOk);
    EXPECT_EQ(found, deep + "one.jpg");

    // Removal has to delete the link itself and leave the photo behind it.
    std::filesystem::create_directory_symlink(root / "outside", book + "link");
    EXPECT_EQ(RemoveDir((root / "book").c_str()), kBadArgument);
    EXPECT_EQ(RemoveDir(""), kBadArgument);
    EXPECT_EQ(RemoveDirEx(book.c_str(), true), kOk);
    EXPECT_TRUE(IsDirExist(book.c_str()) && !IsDirExist(deep.c_str()));
    EXPECT_EQ(RemoveDir(book.c_str()), kOk);
    // What remains is book.prj and the outside folder.
    EXPECT_EQ(root.entries(), 2u);
    EXPECT_EQ(readFile(root / "outside/photo.jpg"), "precious");
}

}  // namespace
}  // namespace DozezUveraEngine::CUtil
