/*
 * Checks how cache paths are built from an image's path, a size and an optional change of root,
 * and how a path is cut back to its folder. Tables hold most cases; the buffer's exact size has a
 * test of its own. Refused calls must also leave the output buffer as it was.
 */
#include <gtest/gtest.h>

#include <string>

#include "imagelib/bitmap/bitmap.h"

TEST(CachePath, NamesTheScaledCopy) {
    // The size folder is each side times 98, written one after the other: 2 x 3 gives 196 and 294,
    // so 196294. A width of 50000000 gives 4900000000, which needs 64 bits.
    const struct {
        const char *why, *path, *oldRoot, *newRoot;
        int32_t width, height;
        const char* cachePath;  // null: refused
    } kCases[] = {
        {"beside the photo", "/a/b/c.jpg", nullptr, nullptr, 10, 10, "/a/b/_cache/980980/c.jpg.tn"},
        {"a size of its own", "D/a.jpg", nullptr, nullptr, 2, 3, "D/_cache/196294/a.jpg.tn"},
        {"another root", "/a/b/c.jpg", "/a", "/x/y", 1, 1, "/x/y/b/_cache/9898/c.jpg.tn"},
        {"in any case", "/a/b/c.jpg", "/A/", "/x/y/", 1, 1, "/x/y/b/_cache/9898/c.jpg.tn"},
        {"a root that isn't there: the topmost folder", "/a/b/c.jpg", "/q", "/x", 1, 1, "/x/a/b/_cache/9898/c.jpg.tn"},
        {"a doubled separator", "/a/b//c.jpg", nullptr, nullptr, 1, 1, "/a/b/_cache/9898/c.jpg.tn"},
        {"a bare name", "c.jpg", nullptr, nullptr, 1, 1, "/_cache/9898/c.jpg.tn"},
        {"numbers beyond 32 bits", "/a/c.jpg", nullptr, nullptr, 50000000, 1, "/a/_cache/490000000098/c.jpg.tn"},
        {"in the root", "/c.jpg", nullptr, nullptr, 1, 1, nullptr},
        {"no width", "/a/c.jpg", nullptr, nullptr, 0, 1, nullptr},
        {"half a root", "/a/c.jpg", nullptr, "/x", 1, 1, nullptr},
    };
    for (const auto& c : kCases) {
        // The old text stays visible if a refused call writes nothing.
        char found[100] = "old";
        EXPECT_EQ(MdGetCacheFile(c.path, c.oldRoot, c.newRoot, c.width, c.height, found, sizeof found),
                  c.cachePath ? kOk : kBadArgument)
            << c.why;
        EXPECT_STREQ(found, c.cachePath ? c.cachePath : "old") << c.why;
    }
}

TEST(CachePath, NeedsRoomForItsEnd) {
    const std::string cachePath = "/a/_cache/9898/c.jpg.tn", longName = "/a/" + std::string(5000, 'x');
    std::string found(cachePath.size() + 1, '?');
    // The path has 23 characters and needs 24 bytes with its terminator, so 23 is one too few.
    EXPECT_EQ(MdGetCacheFile("/a/c.jpg", nullptr, nullptr, 1, 1, found.data(), int32_t(cachePath.size())),
              kBadArgument);
    EXPECT_EQ(found[0], '?');
    EXPECT_EQ(MdGetCacheFile("/a/c.jpg", nullptr, nullptr, 1, 1, found.data(), int32_t(found.size())), kOk);
    EXPECT_STREQ(found.c_str(), cachePath.c_str());
    EXPECT_EQ(MdGetCacheFile(longName.c_str(), nullptr, nullptr, 1, 1, found.data(), int32_t(found.size())),
              kBadArgument);
}

TEST(CachePath, CutsPathsBackToTheirFolder) {
    const struct {
        std::string path, folder;
        int32_t index;
    } kCases[] = {{"/a/b.jpg", "/a/", 2}, {"/a//b.jpg", "/a/", 3}, {"a\\b.jpg", "a\\", 1}, {"b.jpg", "", -1}};
    for (const auto& c : kCases) {
        std::string path = c.path;
        // The index refers to the uncut path: "/a//b.jpg" answers 3, although the folder left is
        // "/a/".
        EXPECT_EQ(TransFolderPath(path.data()), c.index) << c.path;
        // The cut only writes a terminator and the string keeps its old length, so the comparison
        // must stop at the first null.
        EXPECT_EQ(std::string(path.c_str()), c.folder) << c.path;
    }
}
