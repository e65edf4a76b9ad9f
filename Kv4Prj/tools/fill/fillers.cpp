/*
 * Shared groundwork for the fillers and for countPhotosNeeded: page limits become a theme order,
 * paths become sized records, and photos without a page reach the log.
 */
#include "Kv4Prj/tools/fill/fillers.h"

#include <map>

#include "Kv4Prj/framework/log.h"
#include "Kv4Prj/tools/tools.h"

// The order only points at the cells, so the caller's list must outlive it and be set again after
// a recount.
ThemeOrder themeOrderFor(IKvBookModuleInternal& module, std::span<const int32_t> cells, bool layFlat) {
    const PageLimits limits = pageLimitsOf(module);
    return {.cells = cells,
            .minPages = limits.least,
            .maxPages = limits.most,
            .layFlat = layFlat,
            .everyPage = !limits.areGiven() || isCalendar(&module, givenOrSelectedProduct(&module, 0))};
}

PhotoRecords s_FileVec2CellVec(IKVFileInfoCache& cache, const std::vector<CQuvStringW>& photos) {
    PhotoRecords records;
    for (const CQuvStringW& photo : photos) {
        const __tag_size size = cache.GetImgFileDimensionAfterExifRotate(photo);
        if (size.cx > 0 && size.cy > 0)
            records.push_back({photo, size.cx, size.cy});
        else
            logLeftOut(photo, "unreadable");
    }
    return records;
}

// Counts copies: a photo listed twice but placed once is logged once. Serving as a background
// counts as placed.
void logUnplaced(const PhotoRecords& photos, const PageNodes& pages, const char* reason) {
    std::map<CQuvStringW, int32_t> placed;
    for (const _tagPageNode& page : pages) {
        for (const SUBFRAME_FILE_NODE& photo : page.photos) ++placed[photo.path];
        ++placed[page.background.path];
    }
    for (const SUBFRAME_FILE_NODE& photo : photos)
        if (placed[photo.path]-- <= 0) logLeftOut(photo.path, reason);
}

// `pages` must not be 0. Page 1 of 8 is 12.5 percent and is reported as 13.
void reportPageProgress(IKvBookModuleInternal& module, size_t page, size_t pages) {
    module.GetFrameWork()->SetFillProgressInfo(0, toI32(page * 100.0 / pages + 0.5), nullptr, nullptr);
}
