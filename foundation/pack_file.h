#pragma once

// One folder's files in one file, and back. The share file carries such a pack inside its JPEG.

#include <cstdint>

// Results of Pack and UnPack; 0 is success.
enum {
    ERROR_PACKAGE_FORMAT = 1,  // not a pack file, or a damaged one
    ERROR_PATH = 2,            // a path is missing, or the pack file would lie in the packed folder
    ERROR_DISK = 3,            // more than 4 GiB of data
    ERROR_CREATE_PATH = 5,     // a target folder cannot be made
    ERROR_NO_FILE = 6,         // nothing to pack
    ERROR_OPEN_PACKAGEFILE = 8,
    ERROR_READ_PACKAGEFILE = 9,  // header or table
    ERROR_WRITE_PACKAGEFILE = 10,
    ERROR_OPEN_FILE = 11,  // a file to pack, or one to restore
    ERROR_READ_DATA = 12,  // file data; also a file that changed its size while it was packed
};

struct IPackProgressCallBack {
    virtual int32_t OnProgress(int32_t progress) = 0;

protected:
    ~IPackProgressCallBack() = default;
};

struct IKVPackFile {
    virtual int32_t Pack(const char16_t* folder, const char16_t* packFile) = 0;
    virtual int32_t UnPack(const char16_t* packFile, const char16_t* folder) = 0;
    virtual void SetProgressCallBack(IPackProgressCallBack*) {}

protected:
    ~IKVPackFile() = default;
};

class CKVPackFile final : public IKVPackFile {
public:
    // Packs the folder's own files, no subfolders. After a failure there is no new pack file.
    int32_t Pack(const char16_t* folder, const char16_t* packFile) override;
    // Leaves the files that it restored before a failure.
    int32_t UnPack(const char16_t* packFile, const char16_t* folder) override;
    // Neither operation reports progress.
    void SetProgressCallBack(IPackProgressCallBack* callback) override { m_callback = callback; }
    int32_t _NotifyProgerss(int32_t progress) { return m_callback ? m_callback->OnProgress(progress) : 1; }

private:
    IPackProgressCallBack* m_callback = nullptr;
};

// Whether the path is the folder or lies below it, ignoring ASCII case.
bool IsFilePathBelongtoPath(const char16_t* path, const char16_t* folder);
