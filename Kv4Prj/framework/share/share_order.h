#pragma once

// What the caller of an export gives, and whether it can be made of that.

#include "Kv4Prj/framework/framework.h"

// Written beside the target for a moment.
inline constexpr char kPackName[] = "share_temp.jpg";

// Paths are UTF-8. Those after the folder may be empty.
struct ShareOrder {
    std::string target, folder, intro, music, extra, lastCover;
    const std::vector<PageSound>& sounds;

    // What is the export's after its success, and all that it reads.
    std::vector<std::string> handedOver() const;
    std::vector<std::string> sources() const;
};

// What an export has to know of the book before it begins.
struct SharedPhotos {
    explicit SharedPhotos(IKv4Prj& project);

    bool isLayFlat;
    std::vector<CQuvStringW> shown;
    std::vector<CQuvStringW> needed;  // the user's own, which the book is not worth sharing without
};

// Asked before anything is drawn, and before the files of the last export go. The log says what is missing. It looks at
// every photo file, and needs nothing else of the book.
Result checkOrder(const ShareOrder& order, const SharedPhotos& photos, IKVFileInfoCache& photoInfo);
