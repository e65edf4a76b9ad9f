#pragma once

// Finds a page's photo areas: the objects that lay out the user's photos by themselves.

#include "Kv4Prj/book/inside.h"

struct PhotoAreas {
    CKVAutoPtr<IKvPrjObjSmartPhotoLayout> first, second;
};

// Among the objects of one document page.
CKVAutoPtr<IKvPrjObjSmartPhotoLayout> topPhotoArea(ProjectEngine::IPage* page);
// The two topmost, the lower one first: on a spread that is the left one.
PhotoAreas topPhotoAreas(ProjectEngine::IPage* page);

// Those of the foreground; without any, the topmost of the background.
PhotoAreas photoAreasOf(IKv4PrjPage& page);
// QuerySmartPhotoLayoutObj, with both references held.
PhotoAreas queryPhotoAreas(IKv4BookPage& page, bool create, bool twoHalves);
