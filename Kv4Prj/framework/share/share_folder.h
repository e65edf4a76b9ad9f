#pragma once

#include <sys/types.h>

#include <string>
#include <utility>
#include <vector>

#include "platform/result.h"

// Two albums may share at the same time, but not from one folder: each would send pages of the other one's book.
class FolderClaim {
public:
    explicit FolderClaim(const std::string& folder);
    ~FolderClaim();
    FolderClaim(const FolderClaim&) = delete;
    FolderClaim& operator=(const FolderClaim&) = delete;

    // False while another one has the folder.
    explicit operator bool() const { return m_isOurs; }

private:
    std::pair<dev_t, ino_t> m_folder;
    bool m_isOurs;
};

// The work folder of one export: its files, and their description "info.ini". Paths are UTF-8.
class ShareFolder {
public:
    // The sources are the caller's files that this export takes; they may lie in the folder, and stay whole.
    ShareFolder(std::string path, std::vector<std::string> sources);

    // Whether the file lies in the folder or below it, so that packing would go wrong.
    bool holds(const std::string& file) const;
    // Whether the file lies in the folder under a name that exports take for their own.
    bool wouldReplace(const std::string& file) const;
    std::string pathOf(const std::string& name) const { return m_path + "/" + name; }

    // Else another book's pages and sounds would be sent with this one. Files of other names stay.
    void removeEarlierExport() const;
    Result copyIn(const std::string& source, const std::string& name);
    // Deletes a source, unless it is one of the folder's own files.
    void dropSource(const std::string& source) const;

    void describe(const char* section, std::string key, std::string value);
    Result writeDescription() const;

private:
    struct Entry {
        const char* section;
        std::string key, value;
    };
    std::string m_path;
    std::vector<std::string> m_sources, m_copies;
    std::vector<Entry> m_entries;
};
