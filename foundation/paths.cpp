/*
 * Turns resource names into full paths below a content folder, and lists and creates folders. The
 * content folder is kept per album, with the last one given as the fallback, and the current
 * thread's work decides which applies. The resource getters go through BuildExePath, which asks
 * GetContentPath and then looks on the disk, so their answers can change when the folder is set or
 * files arrive.
 */
#include "foundation/paths.h"

#include <map>
#include <mutex>
#include <string>

#include "foundation/albums.h"
#include "foundation/string_tools.h"
#include "foundation/wide_string.h"
#include "platform/files.h"
#include "platform/log.h"
#include "platform/text.h"

#define LOG_STEP(...) ZEL_LOG(LogPriority::Information, "template_mgr", __VA_ARGS__)

namespace {

// Guards what contentPaths() returns. It is held only for the lookup or change, not while the disk
// is read.
std::mutex g_lock;

struct ContentPaths {
    CQuvStringW last = u"/mnt/sdcard/ZelDodiv/.template";
    std::map<AlbumId, CQuvStringW> ofAlbums;
};

ContentPaths& contentPaths() {
    // Never destroyed: a thread that ends an album may outlive the process's other globals.
    static ContentPaths& paths = *new ContentPaths;
    return paths;
}

// A name that isn't found comes back unchanged, backslashes included, so callers can't take the
// answer for a full path.
CQuvStringW resource(const char16_t* name) {
    CQuvStringW path(name);
    CKvPath::BuildExePath(path);
    return path;
}

std::string withSlash(std::string folder) {
    if (!folder.ends_with('/')) folder += '/';
    return folder;
}

}  // namespace

void CKvPath::SetContentPath(const char16_t* path) {
    // What lies in it is named with a slash of its own.
    std::u16string_view name = ViewOf(path);
    while (name.ends_with(u'/')) name.remove_suffix(1);
    // "/sdcard/T/" is kept as "/sdcard/T". A bare "/" becomes empty, and withSlash makes it "/"
    // again when a name is added.
    const CQuvStringW folder(name);
    const std::lock_guard guard(g_lock);
    // Set for an album's call too, so albums without a folder of their own follow the latest call
    // from any thread.
    contentPaths().last = folder;
    if (WorkFor::current() != kNoAlbum) contentPaths().ofAlbums[WorkFor::current()] = folder;
}

// The album falls back to the last folder from here on. Without an entry, or outside an album,
// this does nothing.
void CKvPath::ForgetContentPath() {
    const std::lock_guard guard(g_lock);
    contentPaths().ofAlbums.erase(WorkFor::current());
}

CQuvStringW CKvPath::GetContentPath(int32_t) {
    const std::lock_guard guard(g_lock);
    const ContentPaths& paths = contentPaths();
    const auto own = paths.ofAlbums.find(WorkFor::current());
    return own != paths.ofAlbums.end() ? own->second : paths.last;
}

const char16_t* CKvPath::BuildExePath(CQuvStringW& path) {
    // A leading slash marks a full path, so a second call leaves the result of the first alone.
    if (path.IsEmpty() || path[0] == u'/') return path;
    CQuvStringW name(path);
    // Changes a copy, so a name without a file keeps its own separators. Below "/sdcard/T",
    // "Images\a.png" is looked up as "/sdcard/T/Images/a.png".
    CKV4StrTool::BackSlashStr(name.Writable());
    const std::string full = withSlash(toUtf8(GetContentPath().View())) + toUtf8(name.View());
    if (MStreamFileExistsS(full.c_str())) path = toUtf16(full).c_str();
    return path;
}

CQuvStringW CKvPath::_GetSpecifyPath(const char16_t* folder, bool inAppData) {
    return folder && !inAppData ? resource(folder) : CQuvStringW();
}

CQuvStringW CKvPath::GetSamplePrjPath(bool inAppData) { return _GetSpecifyPath(u"Contents", inAppData); }
CQuvStringW CKvPath::GetShareImagesPath(bool inAppData) { return _GetSpecifyPath(u"ShareRes", inAppData); }
CQuvStringW CKvPath::GetImagesPath(bool inAppData) { return _GetSpecifyPath(u"Images", inAppData); }
CQuvStringW CKvPath::GetTagPath(bool inAppData) { return _GetSpecifyPath(u"Tags", inAppData); }
CQuvStringW CKvPath::GetThemePath(bool inAppData) { return _GetSpecifyPath(u"Themes", inAppData); }
CQuvStringW CKvPath::GetToolBoxPath(bool inAppData) { return _GetSpecifyPath(u"ToolBox", inAppData); }

CQuvStringW CKvPath::GetDemoPicFile() { return u"demo.jpg"; }
CQuvStringW CKvPath::GetAppDemoPic() { return u"Contents\\demo.jpg"; }
CQuvStringW CKvPath::GetCoopBookTemplatePrj() { return resource(u"PETemplate\\CoopBookTemplate.qrvz"); }
CQuvStringW CKvPath::GetCoopBookTemplatePrjIcon() { return resource(u"PETemplate\\co-worker.png"); }
CQuvStringW CKvPath::GetPlugInPath() { return resource(u"PlugIn"); }

// Compares only the last part of the path, so a folder in front doesn't matter. Null is no demo
// picture.
bool CKvPath::IsUserImgDemo(const char16_t* path) {
    return path && quv_wcscmpi(PathFindFileName(path), u"Demo.jpg") == 0;
}

const char16_t* CKvPath::BuildAppDataPath(CQuvStringW& path) {
    path.Release();
    return path;
}

uint32_t CKvPath::FindFiles(const CQuvStringW& folder, CKvVecFindFiles& files, const CQuvStringW& filter,
                            int32_t (*)(const CQuvStringW&), int32_t, std::vector<uint32_t>* sizes,
                            std::vector<_SYSTEMTIME>*, int32_t) {
    LOG_STEP("CKvPath::FindFiles, szPath = %s, strFilter = %s", toUtf8(folder).c_str(), toUtf8(filter).c_str());
    const std::string pattern = withSlash(toUtf8(folder)) + toUtf8(filter);
    LOG_STEP("CKvPath::FindFiles, szDir = %s", pattern.c_str());
    const auto found = listFolder(pattern, EntryKind::File);
    if (!found) LOG_STEP("CKvPath::FindFiles, hFind = NULL");
    // A folder that can't be listed counts as empty; files then keeps what it had.
    for (const std::string& path : found.value_or(std::vector<std::string>())) {
        LOG_STEP("CKvPath::FindFiles find %s", path.c_str());
        files.push_back(toUtf16(path).c_str());
        if (!sizes) continue;
        MFileInfo info;
        // A file whose information can't be read gets 0, which keeps sizes in step with files.
        sizes->push_back(MGetFileInfoS(&info, path.c_str()) ? info.size : 0);
    }
    LOG_STEP("CKvPath::FindFiles end, vtFiles size = %d", static_cast<int>(files.size()));
    return files.size();
}

bool CKvPath::CreateDirTree(const char16_t* folder) {
    const std::string path = toUtf8(ViewOf(folder));
    if (path.empty()) return false;
    if (MIsDirectoryS(path.c_str())) return true;
    // Starts at 1 to pass over the root's slash: "/a/b/c" makes "/a" and "/a/b" here and the whole
    // path below. This relies on MDirectoryCreateS succeeding for folders that are there already.
    for (size_t slash = path.find('/', 1); slash != path.npos; slash = path.find('/', slash + 1))
        if (!MDirectoryCreateS(path.substr(0, slash).c_str())) return false;
    return MDirectoryCreateS(path.c_str()) != 0;
}

bool CKvPath::CreateDirTreeForFile(const char16_t* path) {
    if (!path) return false;
    const char16_t* slash = quv_wcsrchr(path, u'/');
    if (!slash) return true;
    // The slash stays in the folder: for "/x.jpg" this asks for "/", where an empty name would be
    // refused.
    return CreateDirTree(CQuvStringW(std::u16string_view(path, slash + 1 - path)));
}
