#pragma once

// From a designer's flat pages to pages with a background and a foreground holder. The holders have the size of the
// factory's seed until KVPRJ::AdjustKvPageBgRect and AdjustKvPageFgRect have run.

#include <cstdint>

#include "Kv4Prj/book/names.h"

namespace KPIG {

// Name the photo areas, free the frames, mark the objects as the template's, and split the pages.
void PreProcessTemplatePrj(ProjectEngine::IProject* document);
void PreProcessTemplatePage(ProjectEngine::IPage* page);
// For a design that a book is made from. Under the project's lock no page could be exchanged, so only its covers stay
// locked. Designers may name a page by its month: between two inner pages it is one, too, and gets a name that says so.
void PreProcessDesign(ProjectEngine::IProject* document);
// The split alone. 0, and the page as it was, when it has a background holder, or no holder can be made.
int32_t SperateFgAndBg(ProjectEngine::IPage* page);
// A picture-layout object, with one reference, that shows a copy of the page.
ProjectEngine::IObject* s_CreatePlObjFromPage(ProjectEngine::IPage* page);
// There is no project view to tell.
inline void NotifyPrjviewPhotoLayoutObjsChanged(IKvPrjObjSmartPhotoLayout*) {}

}  // namespace KPIG
