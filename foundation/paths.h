#pragma once

// Where the application's files are, and which files a folder holds.

#include <cstdint>
#include <vector>

#include "foundation/files.h"
#include "foundation/quv_string.h"

// Full paths.
class CKvVecFindFiles {
public:
    void clear() { m_files.clear(); }
    uint32_t size() const { return static_cast<uint32_t>(m_files.size()); }
    bool empty() const { return m_files.empty(); }
    const CQuvStringW& operator[](uint32_t index) const { return m_files[index]; }
    void push_back(const CQuvStringW& file) { m_files.push_back(file); }
    auto begin() const { return m_files.begin(); }
    auto end() const { return m_files.end(); }
    operator const std::vector<CQuvStringW>&() const { return m_files; }

private:
    std::vector<CQuvStringW> m_files;
};

class CKvPath {
public:
    // The folder that the application gives at start. Any thread may ask for it. An album to which none was given takes
    // the last one.
    static void SetContentPath(const char16_t* path);
    static CQuvStringW GetContentPath(int32_t kind = 0);
    // For an album that goes.
    static void ForgetContentPath();

    // Names of resources, '\' or '/' between them. When a file of that name lies below the content root, the string
    // becomes its full path; otherwise it stays. Answers the string's text.
    static const char16_t* BuildExePath(CQuvStringW& path);

    // With the flag set these lie in the application-data folder, which is not given here: they are empty.
    static CQuvStringW _GetSpecifyPath(const char16_t* folder, bool inAppData);
    static CQuvStringW GetSamplePrjPath(bool inAppData);
    static CQuvStringW GetShareImagesPath(bool inAppData);
    static CQuvStringW GetImagesPath(bool inAppData);
    static CQuvStringW GetTagPath(bool inAppData);
    static CQuvStringW GetThemePath(bool inAppData);
    static CQuvStringW GetToolBoxPath(bool inAppData);

    // The picture of an empty photo cell: always the bare name, since callers compare stored names with it.
    static CQuvStringW GetDemoPicFile();
    static bool IsUserImgDemo(const char16_t* path);
    static CQuvStringW GetAppDemoPic();
    static CQuvStringW GetCoopBookTemplatePrj();
    static CQuvStringW GetCoopBookTemplatePrjIcon();
    static CQuvStringW GetPlugInPath();

    // Appends the folder's own files that match the filter ("*.prj"), in order of their names, and answers the
    // list's size. sizes receives one entry for each file. The other arguments have no effect.
    static uint32_t FindFiles(const CQuvStringW& folder, CKvVecFindFiles& files, const CQuvStringW& filter,
                              int32_t (*accept)(const CQuvStringW&) = nullptr, int32_t recursive = 0,
                              std::vector<uint32_t>* sizes = nullptr, std::vector<_SYSTEMTIME>* times = nullptr,
                              int32_t flag = 0);

    // Makes all missing folders. Answers whether the folder is there afterwards.
    static bool CreateDirTree(const char16_t* folder);
    // The folders above a file. A bare file name needs none.
    static bool CreateDirTreeForFile(const char16_t* path);
    // Does nothing: closing a project hands it the folder with the user's books.
    static void DelDirTree(const char16_t*) {}

    // Folders that are not given on this system.
    static CQuvStringW GetKv4AppDataFolder() { return {}; }
    static CQuvStringW GetUIPath() { return {}; }
    static CQuvStringW GetUIStylePath() { return {}; }
    static CQuvStringW GetSavedPrjPath() { return {}; }
    static CQuvStringW GetV3SavedPrjPath() { return {}; }
    static CQuvStringW GetAppDataFile() { return {}; }
    static CQuvStringW GetUserSetFile() { return {}; }
    static CQuvStringW GetMyPicPath() { return {}; }
    static CQuvStringW GetResPath() { return {}; }
    static CQuvStringW GetRelativePath(const CQuvStringW&, const CQuvStringW&) { return {}; }
    static const char16_t* BuildAppDataPath(CQuvStringW& path);

    // These change nothing and always answer the same.
    static const char16_t* GetExeFileName(CQuvStringW& path) { return path; }
    static bool GetAppPath(CQuvStringW&) { return false; }
    static bool CreateMyTmpDir(CQuvStringW&, const char16_t*) { return true; }
    static bool CreateMyTmpFile(CQuvStringW&, const char16_t*, const char16_t*) { return false; }
    static bool IsSubPathOf(const CQuvStringW&, const CQuvStringW&) { return true; }
    static bool RemoveFileSpec(CQuvStringW&) { return true; }
    static bool ChangePathFileName(CQuvStringW&, const char16_t*) { return true; }
    static bool _PathChange(const char16_t*, CQuvStringW&) { return false; }
    static bool ContentPathChange(CQuvStringW& path) { return _PathChange(u"Contents", path); }
    static bool ToolboxPathChange(CQuvStringW& path) { return _PathChange(u"ToolBox", path); }
    static bool ThemePathChange(CQuvStringW& path) { return _PathChange(u"Themes", path); }
    static bool ReserveLnkFile(const char16_t* path) { return path && *path; }
    static void ReserveNetHoodLink(const char16_t*) {}
    static bool Add2EnvPathVar(const CQuvStringW&) { return false; }
    static bool Change2RelativeNoDot(const CQuvStringW&, CQuvStringW&) { return false; }
    static bool IsPathWritable(const char16_t*) { return false; }
    static void AddColor2FilePath(CQuvStringW&, uint32_t) {}
    static bool GetColorFromFilePath(const CQuvStringW&, uint32_t&) { return false; }
};
