#pragma once

#include <cstdint>
#include <map>
#include <mutex>
#include <optional>

#include "document/util/image_info.h"
#include "document/util/texts.h"
#include "platform/files.h"

namespace ProjectEngine {

// What the process knows of the picture files that layers and masks point at. A file is read at the first question,
// once for all its users and their copies, and forgotten with the last of them. Paths are compared with their case.
// Any thread may call it.
class CImageFileManage {
public:
    enum Property : uint32_t { kImageSize = 4, kHasAlpha = 32 };

    // It is never destroyed: nodes may live in static objects.
    static CImageFileManage& GetInstance();

    // Both answer how many users the path has now; 0 for an empty path.
    uint32_t AddFile(const CQuvStringW& path);
    uint32_t Copied(const CQuvStringW& path) { return AddFile(path); }
    void RemoveFile(const CQuvStringW& path);
    // The file may be another one by now.
    void forget(const CQuvStringW& path);
    // Goes up when the file turns out to be another one than facts were read from. One that is gone for now keeps its
    // number.
    uint32_t edition(const CQuvStringW& path);

    // Nothing for a path without users, and while the file cannot be opened.
    std::optional<ImageFacts> facts(const CQuvStringW& path);
    // Into a __tag_size or an int32_t; null only asks.
    bool GetProperty(Property kind, const CQuvStringW& path, void* out);
    bool GetImageSize(const CQuvStringW& path, __tag_size* size) { return GetProperty(kImageSize, path, size); }
    bool HasAlpha(const CQuvStringW& path) { return facts(path).value_or(ImageFacts{}).hasAlpha; }

private:
    struct IFIItem {
        // Looks whether the file is still the same, before its facts are read or used. False while it is away.
        bool follow(const CQuvStringW& path);

        uint32_t users = 0;
        std::optional<ImageFacts> facts;
        std::optional<FileStamp> read;  // the file of the last facts, also when these are forgotten
        uint32_t edition = 0;
    };

    std::mutex m_lock;
    std::map<CQuvStringW, IFIItem> m_files;
};

}  // namespace ProjectEngine
