/*
 * Looks after the folder an export is gathered in: claims it, clears out an earlier export, copies
 * files in and writes info.ini. Files and folders are mostly compared by device and inode, so
 * different spellings of a path count as one. ShareFolder remembers its sources and copies, which
 * keeps clearing, copying and dropping from destroying a file still needed. Entries stay in memory
 * until writeDescription().
 */
#include "Kv4Prj/framework/share/share_folder.h"

#include <sys/stat.h>

#include <algorithm>
#include <mutex>
#include <set>
#include <string_view>

#include "Kv4Prj/framework/log.h"
#include "foundation/pack_file.h"
#include "platform/files.h"
#include "platform/platform.h"
#include "platform/text.h"

namespace {

// However the two are spelt.
bool isSameFile(const std::string& a, const std::string& b) {
    // Both files must exist: a path that can't be read is the same as nothing, not even itself.
    struct stat first, second;
    return stat(a.c_str(), &first) == 0 && stat(b.c_str(), &second) == 0 && first.st_dev == second.st_dev &&
           first.st_ino == second.st_ino;
}

std::string nameOf(const std::string& file) { return file.substr(file.rfind('/') + 1); }

bool liesDirectlyIn(const std::string& file, const std::string& folder) {
    // Compares the parent folder: /a/b.mp3 gives /a/. and a bare b.mp3 gives the current folder.
    return isSameFile(file.substr(0, file.rfind('/') + 1) + ".", folder);
}

bool isAmong(const std::string& file, const std::vector<std::string>& files) {
    return std::ranges::any_of(files, [&](const std::string& other) { return isSameFile(file, other); });
}

bool isNumbered(std::string_view name, std::string_view before, std::string_view after) {
    if (!name.starts_with(before)) return false;
    name.remove_prefix(before.size());
    // The minus is let through because %d may print one. For ScrapBook_007.jpg the rest is
    // 007.jpg, `digits` is 3 and .jpg must follow; no digits at all, or nothing after them, is no
    // match.
    const size_t digits = name.find_first_not_of("-0123456789");
    return digits > 0 && digits != name.npos && name.substr(digits) == after;
}

bool isOfAnExport(std::string_view name) {
    for (const char* fixed :
         {"info.ini", "intro.mp3", "music.mp3", "animation.json", "HeroImage1.jpg", "HeroImage2.jpg", "HeroImage3.jpg"})
        if (name == fixed) return true;
    const bool leftByKilledProcess = name.starts_with(".new-");
    return leftByKilledProcess || isNumbered(name, "ScrapBook_", ".jpg") || isNumbered(name, "sound_", ".aac");
}

std::mutex g_claimLock;
std::set<std::pair<dev_t, ino_t>> g_claimed;

}  // namespace

FolderClaim::FolderClaim(const std::string& folder) {
    struct stat found = {};
    stat(folder.c_str(), &found);
    m_folder = {found.st_dev, found.st_ino};
    const std::lock_guard guard(g_claimLock);
    // insert() reports false when the folder is already in the set, which makes this claim a
    // refused one.
    m_isOurs = g_claimed.insert(m_folder).second;
}

FolderClaim::~FolderClaim() {
    const std::lock_guard guard(g_claimLock);
    // A refused claim must not erase the entry, which belongs to the export that holds the folder.
    if (m_isOurs) g_claimed.erase(m_folder);
}

ShareFolder::ShareFolder(std::string path, std::vector<std::string> sources)
    : m_path(std::move(path)), m_sources(std::move(sources)) {}

bool ShareFolder::holds(const std::string& file) const {
    return liesDirectlyIn(file, m_path) || IsFilePathBelongtoPath(toUtf16(file).c_str(), toUtf16(m_path).c_str());
}

bool ShareFolder::wouldReplace(const std::string& file) const {
    return isOfAnExport(nameOf(file)) && liesDirectlyIn(file, m_path);
}

void ShareFolder::removeEarlierExport() const {
    // A source may lie in this folder under an export's name; it is kept, since it has yet to be
    // copied.
    for (const std::string& file : listFolder(pathOf("*"), EntryKind::File).value_or(std::vector<std::string>()))
        if (isOfAnExport(nameOf(file)) && !isAmong(file, m_sources)) MStreamFileDeleteS(file.c_str());
}

Result ShareFolder::copyIn(const std::string& source, const std::string& name) {
    const std::string copy = pathOf(name);
    // Copying a file onto itself is allowed, but not onto another source: with the music at
    // intro.mp3 in this folder, a different intro can't be copied there.
    const bool wouldReplaceSource = isAmong(copy, m_sources) && !isSameFile(copy, source);
    if (wouldReplaceSource || !copyFile(To(copy), From(source), Existing::Replace)) {
        ZEL_LOG(LogPriority::Error, kFrameworkTag, "CreateShareFile: cannot copy %s to %s", source.c_str(),
                copy.c_str());
        return kFailed;
    }
    m_copies.push_back(copy);
    return kOk;
}

void ShareFolder::dropSource(const std::string& source) const {
    // A source that was already in its place is also a copy, and deleting it would take it out of
    // the folder.
    if (!isAmong(source, m_copies)) MStreamFileDeleteS(source.c_str());
}

void ShareFolder::describe(const char* section, std::string key, std::string value) {
    m_entries.push_back({section, std::move(key), std::move(value)});
}

Result ShareFolder::writeDescription() const {
    constexpr uint32_t kText = 2;
    const MIniHandle ini = MIniStartS(pathOf("info.ini").c_str());
    bool written = ini != nullptr;
    for (const auto& [section, key, value] : m_entries) {
        const MIniEntry entry = {section, key.c_str(), value.c_str(), kText, static_cast<uint32_t>(value.size())};
        // After the first failure no more entries are written, but the loop runs on to the end.
        written = written && MIniWriteS(ini, &entry);
    }
    // MIniEndS stands first so that it is called even when a write has failed.
    if (MIniEndS(ini) && written) return kOk;
    logFailure("CreateShareFile: cannot write info.ini");
    return kFailed;
}
