// Until the photo areas are there.

#include "Kv4Prj/objects/photo_area.h"

__attribute__((weak)) IKvPrjObjSmartPhotoLayout* NewPhotoAreaWrapper(ProjectEngine::IObject*) { return nullptr; }
