#include "foundation/files.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <regex>
#include <set>
#include <string>

#include "foundation/paths.h"
#include "foundation/wide_string.h"
#include "platform/text.h"
#include "testing/folder.h"

namespace {

CQuvStringW wide(const std::string& text) { return toUtf16(text).c_str(); }

// Calls an editor on a path buffer of the usual size and answers what is there afterwards.
template <class Editor>
std::string edited(const std::string& path, Editor editor, bool expected) {
    char16_t buffer[kPathUnits] = {};
    quv_wcscpy(buffer, wide(path));
    EXPECT_EQ(static_cast<bool>(editor(buffer)), expected) << path;
    return toUtf8(buffer);
}

}  // namespace

TEST(Paths, EditorsWorkInPlace) {
    struct Case {
        const char* path;
        bool (*editor)(char16_t*);
        bool answer;
        const char* result;
    };
    const auto append = [](char16_t* path) { return PathAppend(path, u"x.y"); };
    const auto rename = [](char16_t* path) { return PathRenameExtension(path, u".png"); };
    const auto addSlash = [](char16_t* path) { return PathAddBackslash(path) == path + quv_wcslen(path); };
    const auto removeSlash = [](char16_t* path) { return PathRemoveBackslash(path) == path + quv_wcslen(path); };
    const Case cases[] = {{"a/b/c.jpg", PathRemoveFileSpec, true, "a/b/"},
                          {"a/b/", PathRemoveFileSpec, false, "a/b/"},
                          {"name", PathRemoveFileSpec, false, "name"},
                          {"a/b", addSlash, true, "a/b/"},
                          {"a/", addSlash, true, "a/"},
                          {"", addSlash, true, "/"},
                          {"a/b/", removeSlash, true, "a/b"},
                          {"a/b", removeSlash, true, "a/b"},
                          {"abc", removeSlash, false, "abc"},
                          {"a", append, true, "a/x.y"},
                          {"a/", append, true, "a/x.y"},
                          {"", append, false, ""},
                          {"c.tar.gz", PathRemoveExtension, true, "c.tar"},
                          {"a.b/c", PathRemoveExtension, false, "a.b/c"},
                          {"x.", PathRemoveExtension, true, "x"},
                          {"a.b/c.jpeg", rename, true, "a.b/c.png"},
                          {"a.b/c", rename, false, "a.b/c"}};
    for (const Case& c : cases) EXPECT_EQ(edited(c.path, c.editor, c.answer), c.result) << c.path;

    // One unit more would not fit.
    const std::string full(259, 'a'), almost(255, 'a');
    EXPECT_EQ(edited(
                  full, [](char16_t* path) { return *PathAddBackslash(path) == 0; }, true),
              full);
    EXPECT_EQ(edited(
                  almost, [](char16_t* path) { return PathAppend(path, u"xxx"); }, true),
              almost + "/xxx");
    EXPECT_EQ(edited(
                  almost, [](char16_t* path) { return PathAppend(path, u"xxxx"); }, false),
              almost);
    const std::string dotted = std::string(257, 'a') + ".b";
    EXPECT_EQ(edited(
                  dotted, [](char16_t* path) { return PathRenameExtension(path, u".cc"); }, false),
              dotted);
}

TEST(Paths, FindTheNameInAPath) {
    struct Case {
        const char16_t* path;
        int name;
        int extension;  // -1: none
    };
    for (const Case& c : {Case{u"a/b.jpg", 2, 3},
                          {u"b.jpg", 0, 1},
                          {u"a/b/", 2, -1},
                          {u"b/", 0, -1},
                          {u"a.b/c", 4, -1},
                          {u"", 0, -1}}) {
        EXPECT_EQ(PathFindFileName(c.path) - c.path, c.name) << toUtf8(c.path);
        const char16_t* extension = PathFindExtension(c.path);
        EXPECT_EQ(extension ? extension - c.path : -1, c.extension) << toUtf8(c.path);
    }
    EXPECT_EQ(PathFindFileName(static_cast<const char16_t*>(nullptr)), nullptr);
    char16_t name[kPathUnits] = u"#";
    EXPECT_EQ(_wsplitpath(u"", nullptr, nullptr, name, nullptr), -1);
    EXPECT_EQ(toUtf8(name), "#");
    EXPECT_EQ(_wsplitpath(u"a/b.jpg", nullptr, nullptr, name, nullptr), 0);
    EXPECT_EQ(toUtf8(name), "b.jpg");
}

TEST(Files, WorkUnderLongChineseNames) {
    TestFolder top;
    const std::string chinese = "\xE7\x9B\xB8";
    const auto repeated = [&](int count) {
        std::string text;
        for (int i = 0; i < count; ++i) text += chinese;
        return text;
    };
    // 200 characters take 600 bytes.
    const CQuvStringW folder = wide(top / repeated(66) + "/" + repeated(66));
    CQuvStringW file(folder), copy(folder), moved(folder);
    file += wide("/" + repeated(66) + "\xF0\x9F\x98\x80.jpg");
    copy += u"/copy.jpg";
    moved += u"/moved.jpg";
    EXPECT_TRUE(CKvPath::CreateDirTreeForFile(file));
    EXPECT_TRUE(MIsDirectoryW(folder));
    writeFile(toUtf8(file), "12345");

    EXPECT_TRUE(PathFileExists(file));
    EXPECT_TRUE(filetool::IsFileExist(file));
    EXPECT_FALSE(filetool::IsFileExist(folder));
    EXPECT_EQ(GetFileSize(file, nullptr), 5u);
    EXPECT_TRUE(CopyFile(file, copy, true));
    CKvVecFindFiles files;
    std::vector<uint32_t> sizes;
    EXPECT_EQ(CKvPath::FindFiles(folder, files, u"*.JPG", nullptr, 0, &sizes), 2u);
    EXPECT_TRUE(files[0] == copy && files[1] == file) << "full paths, in order";
    EXPECT_EQ(sizes, (std::vector<uint32_t>{5, 5}));
    EXPECT_TRUE(MoveFileEx(copy, moved, 0));
    EXPECT_FALSE(PathFileExists(copy));
    EXPECT_EQ(readFile(toUtf8(moved)), "12345");
    EXPECT_TRUE(DeleteFile(file) && DeleteFile(moved));
    EXPECT_EQ(CKvPath::FindFiles(folder, files, u"*.*"), 2u) << "earlier results stay in the list";

    CQuvStringW pattern(folder);
    writeFile(toUtf8(file), "");
    pattern += u"/*";
    char16_t small[kPathUnits], large[1000];
    for (const auto& [buffer, units, found] : {std::tuple{small, 100u, 0}, std::tuple{large, 1000u, 1}}) {
        const MDirHandle search = MDirStartFindW(pattern, 0);
        ASSERT_TRUE(search);
        EXPECT_EQ(MDirFindNextW(search, buffer, units, nullptr), found) << "never cut";
        EXPECT_EQ(toUtf8(buffer), found ? toUtf8(file) : "");
        MDirEndFind(search);
    }
}

TEST(Files, CopyAndMoveKeepWhatTheyMustNotReplace) {
    TestFolder folder;
    const std::string a = folder / "a", b = folder / "b";
    const auto reset = [&] {
        writeFile(a, "from");
        writeFile(b, "to");
    };
    reset();
    EXPECT_FALSE(CopyFile(wide(a), wide(b), true));
    EXPECT_FALSE(MoveFileEx(wide(a), wide(b), 0));
    EXPECT_EQ(readFile(a) + readFile(b), "fromto");
    EXPECT_TRUE(CopyFile(wide(a), wide(b), false));
    EXPECT_EQ(readFile(a) + readFile(b), "fromfrom");
    reset();
    EXPECT_TRUE(MStreamFileCopyW(wide(b), wide(a)));
    EXPECT_EQ(readFile(a) + readFile(b), "fromfrom");
    reset();
    EXPECT_TRUE(MoveFileEx(wide(a), wide(b), MOVEFILE_REPLACE_EXISTING));
    EXPECT_EQ(readFile(b), "from");
    EXPECT_FALSE(PathFileExists(wide(a)));
    EXPECT_FALSE(MoveFileEx(wide(a), wide(b), MOVEFILE_REPLACE_EXISTING));
    EXPECT_EQ(readFile(b), "from");
}

TEST(Files, FoldersAreMadeOnlyWherePathsNameThem) {
    TestFolder folder;
    EXPECT_FALSE(CreateDirectory(wide(folder / "a/b"), 0));
    EXPECT_TRUE(CKvPath::CreateDirTree(wide(folder / "a/b/c/")));
    EXPECT_TRUE(MIsDirectoryW(wide(folder / "a/b/c")));
    EXPECT_TRUE(CreateDirectory(wide(folder / "a"), 0)) << "there already";
    writeFile(folder / "file", "x");
    EXPECT_FALSE(CKvPath::CreateDirTree(wide(folder / "file/a")));
    EXPECT_FALSE(CKvPath::CreateDirTree(u""));
    EXPECT_FALSE(CreateDirectory(u"", 0));
    EXPECT_TRUE(CKvPath::CreateDirTreeForFile(u"RodadEvur"));
    EXPECT_FALSE(PathFileExists(u"RodadEvur")) << "a folder of this name would block the first save";
    CKvPath::DelDirTree(wide(folder / "a"));
    EXPECT_TRUE(MIsDirectoryW(wide(folder / "a/b/c"))) << "users' books lie in such folders";
}

TEST(Files, ResourcesLieBelowTheContentRoot) {
    TestFolder folder;
    const CQuvStringW before = CKvPath::GetContentPath();
    EXPECT_TRUE(before == u"/mnt/sdcard/ZelDodiv/.template");
    CKvPath::SetContentPath(wide(folder.path()));
    CKvPath::CreateDirTree(wide(folder / "Modules/photobook"));
    writeFile(folder / "Modules/photobook/Setting.xml", "x");
    writeFile(folder / "demo.jpg", "x");

    CQuvStringW found(u"Modules\\photobook\\Setting.xml"), missing(u"Modules\\none.xml"), dir(u"Modules");
    EXPECT_EQ(toUtf8(CKvPath::BuildExePath(found)), folder / "Modules/photobook/Setting.xml");
    EXPECT_EQ(toUtf8(CKvPath::BuildExePath(missing)), "Modules\\none.xml");
    EXPECT_EQ(toUtf8(CKvPath::BuildExePath(dir)), "Modules");
    EXPECT_TRUE(CKvPath::GetDemoPicFile() == u"demo.jpg");
    EXPECT_TRUE(CKvPath::GetImagesPath(false) == u"Images");
    EXPECT_TRUE(CKvPath::GetImagesPath(true).IsEmpty());
    EXPECT_TRUE(CKvPath::IsUserImgDemo(u"x/DEMO.JPG"));
    EXPECT_FALSE(CKvPath::IsUserImgDemo(u"x/demo.jpg.bak"));
    CKvPath::SetContentPath(before);
}

TEST(Files, DatesFollowTheFormat) {
    struct Case {
        const char16_t* format;
        const char* pattern;
    };
    for (const Case& c : {Case{u"yyyy-MM-dd HH:mm", R"(20\d\d-[01]\d-[0-3]\d [0-2]\d:[0-5]\d)"},
                          {u"%yyyy-%mm-dd HH:MM:SS", R"(20\d\d-[01]\d-[0-3]\d [0-2]\d:[0-5]\d:[0-6]\d)"},
                          {u"yyyyMMddHHmm", R"(20\d\d[01]\d[0-3]\d[0-2]\d[0-5]\d)"}}) {
        time_t before, after;
        char16_t date[64];
        char expected[64];
        do {  // within one second
            before = std::time(nullptr);
            GetDateString(date, c.format);
            after = std::time(nullptr);
        } while (before != after);
        EXPECT_TRUE(std::regex_match(toUtf8(date), std::regex(c.pattern))) << toUtf8(date);
        std::strftime(expected, sizeof expected, "%Y%m%d%H%M%S", std::localtime(&before));
        std::string digits = toUtf8(date);
        digits.erase(std::remove_if(digits.begin(), digits.end(), [](char d) { return d < '0' || d > '9'; }),
                     digits.end());
        EXPECT_EQ(digits, std::string(expected).substr(0, digits.size()));
    }
}

TEST(Files, IdentifiersAreRandomOnes) {
    std::set<std::string> seen;
    const std::regex version4("[0-9A-F]{8}-[0-9A-F]{4}-4[0-9A-F]{3}-[89AB][0-9A-F]{3}-[0-9A-F]{12}");
    for (int i = 0; i < 100; ++i) {
        const std::string guid = toUtf8(NewGuid());
        EXPECT_TRUE(std::regex_match(guid, version4)) << guid;
        EXPECT_TRUE(seen.insert(guid).second);
    }
}

TEST(Files, TimesHaveAnOrder) {
    const FILETIME early = {5, 1}, late = {1, 2}, huge = {0, 0x80000000};
    EXPECT_EQ(CompareFileTime(&early, &late), -1);
    EXPECT_EQ(CompareFileTime(&huge, &late), 1);
    EXPECT_EQ(CompareFileTime(&late, &late), 0);
    EXPECT_EQ(CompareFileTime(nullptr, nullptr), -1);
    EXPECT_EQ(CompareFileTime(&late, nullptr), 1);

    const _SYSTEMTIME noon = {2013, 7, 1, 21, 12, 0, 0, 0}, sameDay = {2013, 7, 5, 21, 12, 0, 0, 0},
                      later = {2013, 7, 0, 21, 12, 0, 0, 1}, nextYear = {2014, 1, 0, 1, 0, 0, 0, 0};
    EXPECT_FALSE(noon < sameDay || sameDay < noon) << "the day of the week takes no part";
    EXPECT_TRUE(noon < later && later < nextYear);
    EXPECT_FALSE(nextYear < noon);
}
