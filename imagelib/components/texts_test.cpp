/*
 * Checks how paths fall into folder, name and extension, and where version texts and numbers are
 * cut when the buffer is short.
 */
#include "imagelib/components/texts.h"

#include <gtest/gtest.h>

TEST(Texts, SplitPaths) {
    // The cases cover a dot in a folder's name, a leading dot, which makes the whole name an
    // extension, a backslash, two dots, and paths that lack a folder or a name.
    const struct {
        const char *path, *folder, *name, *extension;
    } kCases[] = {
        {"/a/b/c.jpg", "/a/b/", "c", ".jpg"}, {"dir.x/file", "dir.x/", "file", ""}, {".hidden", "", "", ".hidden"},
        {"a\\b.c.d", "a\\", "b.c", ".d"},     {"plain", "", "plain", ""},           {"/a/", "/a/", "", ""},
    };
    for (const auto& c : kCases) {
        char folder[64], name[64], extension[64];
        EXPECT_EQ(ZDK_SplitFullPath(nullptr, c.path, folder, name, extension), kOk);
        EXPECT_STREQ(folder, c.folder);
        EXPECT_STREQ(name, c.name);
        EXPECT_STREQ(extension, c.extension);
    }
    // A long folder and name show that no fixed internal length cuts them; the null outputs are
    // skipped.
    const std::string path = std::string(700, 'a') + "/" + std::string(300, 'b');
    std::vector<char> name(path.size());
    EXPECT_EQ(ZDK_SplitFullPath(nullptr, path.c_str(), nullptr, name.data(), nullptr), kOk);
    EXPECT_EQ(std::string(name.data()), std::string(300, 'b'));
}

TEST(Texts, VersionsCutOnlyTheLabel) {
    // The full text has 14 characters and needs 15 bytes. 7 bytes hold the numbers and the last
    // dot; with 6 that dot has no room.
    const struct {
        uint32_t bytes, result;
        const char* text;
    } kCases[] = {{15, kOk, "2.0.2.01252007"},
                  {10, kOk, "2.0.2.012"},
                  {7, kOk, "2.0.2."},
                  {6, kBufferTooSmall, "2.0.2"},
                  {2, kBufferTooSmall, "2"}};
    for (const auto& c : kCases) {
        // Exactly as large as announced and filled with '#', so a missing terminator would show.
        std::vector<char> text(c.bytes, '#');
        EXPECT_EQ(ZDK_FormatVersionInfo(2, 0, 2, "01252007", text.data(), c.bytes), c.result) << c.bytes;
        EXPECT_STREQ(text.data(), c.text);
    }
    char digits[3];
    EXPECT_EQ(ZDK_U2Str(12345, digits, sizeof(digits)), 2u);
    EXPECT_STREQ(digits, "12");
}
