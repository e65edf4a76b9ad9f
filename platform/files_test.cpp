/*
 * Runs the path calls against real files in temporary folders and checks both the answers and what
 * stands on the disk afterwards. Copies and moves share one table, in which the content of each
 * file is compared even where the call has to fail. The copying half of a move needs a second file
 * system, so its test is skipped where /dev/shm offers none. Searches go through the handle calls,
 * wrapped by search(), and through listFolder, which differs from them in leaving out the dots.
 */
#include "platform/files.h"

#include "platform/platform.h"
#include "testing/folder.h"

#include <gtest/gtest.h>

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <ctime>

namespace {

namespace fs = std::filesystem;

// Every case starts with "a" holding A, "b" holding B, "link" leading to "a" and the folder "d".
TEST(Files, CopyingAndMovingNeverLoseTheOnlyCopy) {
    enum Call { Copy, CopyNew, Move };
    // The two names stand in the order in which the call takes them: destination first for Copy
    // and CopyNew, source first for Move.
    struct Case {
        const char* why;
        Call call;
        const char *first, *second;
        bool done;
        const char *a, *b, *c;  // content afterwards, "" when gone
    };
    constexpr Case kCases[] = {
        {"copying names the destination first", Copy, "c", "a", true, "A", "B", "A"},
        {"an existing destination is replaced", Copy, "b", "a", true, "A", "A", ""},
        {"the other way round", Copy, "a", "b", true, "B", "B", ""},
        {"the flag protects an existing destination", CopyNew, "b", "a", false, "A", "B", ""},
        {"the flag lets a new destination pass", CopyNew, "c", "a", true, "A", "B", "A"},
        {"the flag protects a link too", CopyNew, "link", "b", false, "A", "B", ""},
        {"a missing source leaves the destination", Copy, "b", "c", false, "A", "B", ""},
        {"a folder is no source", Copy, "b", "d", false, "A", "B", ""},
        {"a folder is no destination", Copy, "d", "a", false, "A", "B", ""},
        {"a file onto itself", Copy, "a", "a", true, "A", "B", ""},
        {"a file onto itself by another spelling", Copy, "./d/../a", "a", true, "A", "B", ""},
        {"a file onto a link to it", Copy, "link", "a", true, "A", "B", ""},
        {"moving names the source first", Move, "a", "c", true, "", "B", "A"},
        {"moving replaces an existing file", Move, "a", "b", true, "", "A", ""},
        {"moving a missing source", Move, "c", "b", false, "A", "B", ""},
        {"moving a file onto a folder", Move, "a", "d", false, "A", "B", ""},
        {"moving a file onto itself", Move, "a", "a", true, "A", "B", ""},
        {"moving a link onto its own file", Move, "link", "a", false, "A", "B", ""},
    };
    for (const Case& c : kCases) {
        // A new folder for each case, so that no case sees what an earlier one moved or replaced.
        const TestFolder folder;
        writeFile(folder / "a", "A");
        writeFile(folder / "b", "B");
        // The target is relative and is looked up from the link's own folder, so it means the "a"
        // beside it.
        fs::create_symlink("a", folder / "link");
        fs::create_directory(folder / "d");
        const std::string first = folder / c.first, second = folder / c.second;
        // Only CopyNew sets the flag that makes an existing destination a failure.
        const int32_t done = c.call == Move ? MStreamFileMoveS(first.c_str(), second.c_str())
                                            : MStreamFileCopyS(first.c_str(), second.c_str(), c.call == CopyNew);
        EXPECT_EQ(done != 0, c.done) << c.why;
        // The contents are compared after refused calls too, because a call that answers false may
        // still have damaged a file.
        EXPECT_EQ(readFile(folder / "a"), c.a) << c.why;
        EXPECT_EQ(readFile(folder / "b"), c.b) << c.why;
        EXPECT_EQ(readFile(folder / "c"), c.c) << c.why;
        // "d" is source or destination in some cases and has to outlive them all.
        EXPECT_TRUE(fs::is_directory(folder / "d")) << c.why;
    }
}

TEST(Files, MovingToAnotherFileSystemKeepsTheTimeOfAPhoto) {
    struct stat here, there;
    // On a single file system rename would succeed at once and the copy that this test is about
    // would not run.
    if (stat(fs::temp_directory_path().c_str(), &here) != 0 || stat("/dev/shm", &there) != 0 ||
        here.st_dev == there.st_dev || access("/dev/shm", W_OK) != 0)
        GTEST_SKIP() << "there is only one file system";
    const TestFolder folder, other("/dev/shm");
    const std::string from = folder / "photo", to = other / "photo";
    writeFile(from, "pixels");
    // The destination exists already, so the move also has to replace a file across the border.
    writeFile(to, "old");
    // utimensat takes the access time first and the modification time second; the second is the
    // one checked at the end.
    const timespec times[] = {{1'000'000'000, 0}, {1'200'000'000, 0}};
    utimensat(AT_FDCWD, from.c_str(), times, 0);

    // Both paths lead to the same inode although the link lies on the other file system. rename
    // fails there with EXDEV, and moveFile has to stop before it copies and unlinks.
    fs::create_symlink(from, other / "link");
    EXPECT_FALSE(MStreamFileMoveS(from.c_str(), (other / "link").c_str())) << "that would be all that is left";
    EXPECT_EQ(readFile(from), "pixels");

    EXPECT_TRUE(MStreamFileMoveS(from.c_str(), to.c_str()));
    EXPECT_EQ(readFile(to), "pixels");
    EXPECT_FALSE(fs::exists(from));
    MFileInfo info;
    // A plain copy would carry the present time, so this value shows that the move brought the old
    // one along.
    EXPECT_TRUE(MGetFileInfoS(&info, to.c_str()));
    EXPECT_EQ(info.modified, 1'200'000'000u);
}

TEST(Files, InformationHasTheTimesInTheThirdAndFifthWord) {
    const TestFolder folder;
    const std::string path = folder / "a";
    writeFile(path, "12345");
    const timespec times[] = {{1'000'000'000, 0}, {1'200'000'000, 0}};
    utimensat(AT_FDCWD, path.c_str(), times, 0);
    // utimensat cannot set the change time; the system sets it to the present during that call.
    // That is why the third word is compared with the clock and the fifth with the given value.
    const time_t now = time(nullptr);

    // Reading the structure as bare words pins the place of each field, which a check by field
    // name would not notice if two of them changed places.
    uint32_t words[6];
    static_assert(sizeof words == sizeof(MFileInfo));
    ASSERT_TRUE(MGetFileInfoS(reinterpret_cast<MFileInfo*>(words), path.c_str()));
    EXPECT_EQ(words[0], 0u);
    EXPECT_EQ(words[1], 5u);
    // The file system may read another clock, so the change can lie in the future.
    EXPECT_NEAR(static_cast<double>(words[2]), static_cast<double>(now), 60);
    // The words between the times are zero because the structure is cleared before it is filled.
    EXPECT_EQ(words[3], 0u);
    EXPECT_EQ(words[4], 1'200'000'000u);
    EXPECT_EQ(words[5], 0u);

    // For a folder only the kind is checked, since its size depends on the file system.
    MFileInfo info;
    ASSERT_TRUE(MGetFileInfoS(&info, folder.path().c_str()));
    EXPECT_EQ(info.kind, 1u);
    EXPECT_FALSE(MGetFileInfoS(&info, (folder / "missing").c_str()));
}

TEST(Files, NamesMayBeAsLongAsTheSystemAllows) {
    // 80 characters of three bytes and one of four make 244 bytes in UTF-8, close to the 255 that
    // Linux file systems commonly allow for one name.
    std::u16string name(80, u'\u7167');
    // This character lies outside the first 65536 and takes two UTF-16 units, which have to become
    // one sequence of four bytes.
    name += u"\U0001F4F7";
    std::string name8;
    for (int i = 0; i < 80; ++i) name8 += "\xE7\x85\xA7";
    name8 += "\xF0\x9F\x93\xB7";

    const TestFolder folder;
    std::string deep = folder.path();
    // Widening byte by byte is right only for ASCII, so this relies on a temporary folder with a
    // plain name.
    std::u16string deep16(deep.begin(), deep.end());
    for (int depth = 0; depth < 3; ++depth) {
        deep += "/" + name8;
        deep16 += u"/" + name;
        ASSERT_TRUE(MDirectoryCreateS(deep.c_str()));
    }
    const std::string photo = deep + "/" + name8, copy = deep + "/copy", moved = deep + "/" + name8 + "2";
    // Four names with their separators alone make 4 * 245 = 980 bytes, so a small fixed path
    // buffer would show up here.
    ASSERT_GT(photo.size(), 900u);
    const std::u16string photo16 = deep16 + u"/" + name;

    // Created under the UTF-16 name and looked for under the UTF-8 one below, so both have to come
    // out as the same bytes.
    const MStreamHandle created = MStreamFileCreateW(photo16.c_str());
    ASSERT_TRUE(created);
    EXPECT_EQ(MStreamWrite(created, "x", 1), 1u);
    EXPECT_TRUE(MStreamClose(created));
    EXPECT_TRUE(MStreamFileExistsS(photo.c_str()));
    EXPECT_TRUE(MStreamFileExistsW(photo16.c_str()));
    const MStreamHandle opened = MStreamOpenFromFileW(photo16.c_str(), kOpenToRead);
    EXPECT_EQ(MStreamGetSize(opened), 1u);
    MStreamClose(opened);

    EXPECT_EQ(listFolder(deep + "/*.*", EntryKind::File), std::vector{photo});
    // The destination comes first here, while the move in the next line takes its source first.
    EXPECT_TRUE(MStreamFileCopyS(copy.c_str(), photo.c_str(), 1));
    EXPECT_TRUE(MStreamFileMoveS(copy.c_str(), moved.c_str()));
    EXPECT_TRUE(MStreamFileCopyS(photo.c_str(), moved.c_str(), 0));
    EXPECT_TRUE(MStreamFileDeleteS(moved.c_str()));
    EXPECT_TRUE(MStreamFileDeleteS(photo.c_str()));
    // Only an empty folder can be removed, so this also shows that copying and moving left no
    // other file behind.
    EXPECT_TRUE(MDirectoryRemoveS(deep.c_str()));
}

TEST(Files, FoldersAreNoFiles) {
    const TestFolder folder;
    const std::string made = folder / "made", file = folder / "file";
    writeFile(file, "x");
    EXPECT_TRUE(MDirectoryCreateS((made + "/").c_str()));
    EXPECT_TRUE(MDirectoryCreateS(made.c_str())) << "it is there";
    EXPECT_FALSE(MDirectoryCreateS((folder / "no/parent").c_str()));
    // A file holds the name: mkdir fails, and the second look finds no folder.
    EXPECT_FALSE(MDirectoryCreateS(file.c_str()));
    EXPECT_TRUE(MIsDirectoryS(made.c_str()));
    EXPECT_FALSE(MIsDirectoryS(file.c_str()));
    EXPECT_FALSE(MStreamFileExistsS(made.c_str()));
    EXPECT_EQ(MStreamFileGetSizeS(made.c_str()), 0u);
    EXPECT_EQ(MStreamFileGetSizeS(file.c_str()), 1u);
    EXPECT_FALSE(MStreamFileDeleteS(made.c_str()));
    EXPECT_FALSE(MDirectoryRemoveS(folder.path().c_str())) << "not empty";
    EXPECT_FALSE(MDirectoryRemoveS(file.c_str()));
    EXPECT_TRUE(MStreamFileDeleteS(file.c_str()));
    EXPECT_FALSE(MStreamFileDeleteS(file.c_str())) << "it was gone before";
    EXPECT_TRUE(MDirectoryRemoveS(made.c_str()));
}

// Collects a whole search through the handle calls. A search that cannot start gives the single
// entry "unreadable", to keep it apart from one that finds nothing.
std::vector<std::string> search(const std::string& pattern, uint32_t kind, uint32_t pathBytes = 1000) {
    std::vector<std::string> found;
    const MDirHandle handle = MDirStartFindS(pattern.c_str(), kind);
    if (!handle) return {"unreadable"};
    // Filled with '#', so that a path without its closing zero would be seen with a tail.
    std::string path(pathBytes, '#');
    // 99 is no kind, so a call that forgets to set it is noticed.
    uint32_t foundKind = 99;
    while (MDirFindNextS(handle, path.data(), pathBytes, &foundKind)) {
        EXPECT_EQ(foundKind, kind);
        found.emplace_back(path.c_str());
    }
    MDirEndFind(handle);
    return found;
}

TEST(Files, SearchesAFolder) {
    const TestFolder folder;
    // Upper and lower case, a name without a dot, one beyond ASCII and one with brackets, which
    // some other wildcard languages treat as special.
    for (const char* name : {"A.COVER", "b.cover", "plain", "a.b.c", "\xE7\x85\xA7.x", "Z", "odd[1]"})
        writeFile(folder / name, "");
    fs::create_directories(folder / "sub/inner");
    fs::create_directories(folder / "empty");
    // '!' comes before '.' in byte order, so this name shows that "." and ".." are put first on
    // purpose and not by sorting.
    fs::create_directories(folder / "!first");
    // A link to a folder: expected among the files and absent from the folders.
    fs::create_directory_symlink("sub", folder / "way out");

    struct Case {
        const char *why, *pattern;
        uint32_t kind;
        std::vector<std::string> names;
    };
    const Case cases[] = {
        {"*.* also finds names without a dot, in byte order",
         "*.*",
         0,
         {"A.COVER", "Z", "a.b.c", "b.cover", "odd[1]", "plain", "way out", "\xE7\x85\xA7.x"}},
        {"letters in either case", "*.cover", 0, {"A.COVER", "b.cover"}},
        {"a run may be empty or hold dots", "a*.*c", 0, {"a.b.c"}},
        {"one character, not one byte", "?.x", 0, {"\xE7\x85\xA7.x"}},
        {"no other character is special", "odd[1]", 0, {"odd[1]"}},
        {"nothing matches", "*.jpg", 0, {}},
        {"no wildcard at all", "", 0, {}},
        {"folders, and links are none", "*.*", 1, {".", "..", "!first", "empty", "sub"}},
        {"dots only where they match", "s*", 1, {"sub"}},
        {"an empty folder shows that it exists", "empty/*.*", 1, {"empty/.", "empty/.."}},
        {"an empty folder has no files", "empty/*.*", 0, {}},
        {"a missing folder", "missing/*.*", 0, {"unreadable"}},
        {"a file is no folder", "plain/*.*", 0, {"unreadable"}},
        {"an unknown kind", "*.*", 2, {"unreadable"}},
    };
    for (const Case& c : cases) {
        std::vector<std::string> expected = c.names;
        // Searches answer with full paths, so the short names get the folder in front; the mark
        // for failure is no name and stays.
        for (std::string& name : expected)
            if (name != "unreadable") name = folder / name;
        EXPECT_EQ(search(folder / c.pattern, c.kind), expected) << c.why;
    }

    EXPECT_EQ(listFolder(folder / "*.*", EntryKind::Folder),
              (std::vector{folder / "!first", folder / "empty", folder / "sub"}));
    EXPECT_EQ(listFolder(folder / "missing/*.*", EntryKind::File), std::nullopt);
    // Just enough for the path of "Z" and its closing zero. The other file names are longer and
    // have to be passed over without ending the search.
    const auto fits = static_cast<uint32_t>((folder / "Z").size() + 1);
    EXPECT_EQ(search(folder / "*.*", 0, fits), std::vector{folder / "Z"}) << "the others would be cut";
}

TEST(Files, BadArgumentsGetTheFailureValue) {
    MFileInfo info;
    EXPECT_FALSE(MStreamFileExistsS(nullptr));
    EXPECT_FALSE(MStreamFileExistsW(nullptr));
    EXPECT_EQ(MStreamFileGetSizeS(nullptr), 0u);
    EXPECT_FALSE(MStreamFileDeleteS(nullptr));
    EXPECT_FALSE(MStreamFileCopyS(nullptr, "a", 0));
    EXPECT_FALSE(MStreamFileCopyS("a", nullptr, 0));
    EXPECT_FALSE(MStreamFileMoveS(nullptr, "a"));
    EXPECT_FALSE(MStreamFileRenameS("a", nullptr));
    EXPECT_FALSE(MGetFileInfoS(&info, nullptr));
    // "/" exists, so only the missing structure can be the reason for this failure.
    EXPECT_FALSE(MGetFileInfoS(nullptr, "/"));
    EXPECT_FALSE(MDirectoryCreateS(nullptr));
    EXPECT_FALSE(MDirectoryRemoveS(nullptr));
    EXPECT_FALSE(MIsDirectoryS(nullptr));
    EXPECT_FALSE(MDirStartFindS(nullptr, 0));
    EXPECT_FALSE(MDirFindNextS(nullptr, nullptr, 0, nullptr));
    MDirEndFind(nullptr);
}

}  // namespace
