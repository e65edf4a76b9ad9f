#pragma once

// The two ways to make inner pages for photos. Neither touches the book: they answer its new pages in order, or none
// when they fail. The log names each photo that is on none of them.

#include "Kv4Prj/tools/fill/theme_plan.h"
#include "Kv4Prj/tools/fill/time_span.h"

struct FillOrder {
    IKvBookModuleInternal& module;
    IKv4BookPrj& book;
    const PhotoRecords& photos;
    int32_t pages;  // printed pages, or kPagesByPhotos
    int32_t mostPages;
    int32_t photosAway;
    bool backgrounds;
};

// Copies of the theme template's pages, with the photos in the order given.
BookPages _FillThemeBook(const FillOrder& order);
// Computed layouts, with the photos in the order of time.
BookPages _FillSmartBook(const FillOrder& order);

// For the selected product, and a theme whose pages have so many cells. The photos and the pages are still to be set.
ThemeOrder themeOrderFor(IKvBookModuleInternal& module, std::span<const int32_t> cells, bool layFlat);

// Path and size of those that can be read.
PhotoRecords s_FileVec2CellVec(IKVFileInfoCache& cache, const std::vector<CQuvStringW>& photos);

// Of the photos that are on none of the pages.
void logUnplaced(const PhotoRecords& photos, const PageNodes& pages, const char* reason);
void reportPageProgress(IKvBookModuleInternal& module, size_t page, size_t pages);

// How many photos a book of that template would take.
int32_t countPhotosNeeded(IKvBookModuleInternal& module, int32_t pages, const std::vector<CQuvStringW>& photos,
                          uint32_t productId, CQuvStringW templateFile, int32_t cap);
