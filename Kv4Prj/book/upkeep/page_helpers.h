#pragma once

// What is done to book pages and their objects from outside. Null arguments change nothing.

#include <cstdint>
#include <vector>

#include "Kv4Prj/book/names.h"
#include "foundation/geometry.h"
#include "foundation/quv_string.h"

namespace KVPRJ {

// The new background is the photo when that file exists, else the given object, else what the content id makes. No id
// makes anything: the old background then goes. The caller's reference to the object is taken over, also by a refusal.
int32_t SetBackground4KVPage(IKv4PrjPage* page, IKvPrjObjBase* background, const char16_t* photo, const char16_t* id);
int32_t SetRBackground4KVPage(IKv4PrjPage* page, IKvPrjObjBase* background, const char16_t* photo, const char16_t* id);
// One of the two, with the photo alone. The object stays the caller's.
int32_t SetBackground4KVPageEx(IKv4PrjPage* page, IKvPrjObjBase* unused, const char16_t* photo,
                               const char16_t* unusedId, int32_t right);
IKvPrjObjBase* CreateBkgFromGUID(IKv4PrjPage* page, const char16_t* id, int32_t right);
int32_t UpdateKvBkgObjRect(IKvPrjObjBase* background);
// Fades the user's photo in the background while other photos lie over it.
int32_t UpdateKvUserBkgObjOpacity(IKv4PrjPage* page, IKvPrjObjSmartPhotoLayout* unused = nullptr);
int32_t _UpdateKvUserBkgObjOpacity(IKvPrjObjBase* background, int32_t faded);

// Fit a holder to the sheet, the foreground rectangle or a strip in the middle. 1 when anything changed.
int32_t AdjustKvPageBgRect(IKv4PrjPage* page);
int32_t AdjustKvPageFgRect(IKv4PrjPage* page);
int32_t AdjustKvPageSpineRect(IKv4PrjPage* page, double shareOfWidth);
// Lays the photo area over the foreground rectangle, or two of them over the halves of a spread. The cells follow.
void AdjustKvPagePhotoAreas(IKv4BookPage* page);

// Fewer than 200 photo pixels for a unit of the paper.
int32_t IsObjLowQualityImgInPage(IKv4PrjPage* page, IKvPrjObjBase* object);
// 0 when the object reaches into the margin, given in units of the paper.
int32_t IsObjRectSafeForOderInPage(IKv4PrjPage* page, IKvPrjObjBase* object, double margin);

// Append parents before their children, and answer how many.
int32_t QueryObjsRecursive(IKvPrjObjBase* object, KvObjectList& objects, int32_t enabledOnly);
int32_t QueryObjsRecursive(IKv4PrjPage* page, KvObjectList& objects, int32_t enabledOnly);
int32_t EqualKvPrjPage(IKv4PrjPage* a, IKv4PrjPage* b);
// Temporary objects have identifiers that begin "tmp-".
int32_t IsTmpPeObj(ProjectEngine::IObject* object);
void Change2TmpPeObj(ProjectEngine::IObject* object);
// Photos into the cells in order; cells that stay without a file get the placeholder. 1 when a photo was placed.
int32_t FillKvPageImgs(IKv4PrjPage* page, const std::vector<CQuvStringW>& photos);
int32_t FillKvPageImgs(IKv4PrjPage* page, const std::vector<SUBFRAME_FILE_NODE>& photos);
inline void NotifyPreKvPageMerge(IKv4PrjPage*, double, int32_t) {}

// A new frame, with one reference, that shows the frame's photo on the paper.
ProjectEngine::IObject* InitNewFrObjFromPaper(IKvPrjObjBase* frame, IKvPrjObjBase* paper);
int32_t InitNewFrObjFromOld(IKvPrjObjBase* newFrame, IKvPrjObjBase* oldFrame);
// By how much the frame of this content id is wider and taller than its photo.
ProjectEngine::tagDSIZE CalFrameObjFrSizeInPage(const CQuvStringW& id, ProjectEngine::IPage* page);

}  // namespace KVPRJ

// The file keeps no page's pixel size. These two put it into the page's properties "papersize" and "paperlayout", and
// back; a page without them keeps its size.
void StorePagePaper(IKv4PrjPage& page);
void RestorePagePaper(IKv4PrjPage& page);

// Marks the foreground's page as "themepage" and the photo areas as theme layouts.
void MarkAsThemePage(IKv4PrjPage& page);
