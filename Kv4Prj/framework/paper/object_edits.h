#pragma once

// Small changes of document objects that several cover and page steps make.

#include "Kv4Prj/framework/access.h"

// A new picture on top of the page; null when the material project has none.
CKVAutoPtr<ProjectEngine::IObject> addImageObject(IKv4PrjPage& page);

// No picture, and out of the user's reach.
void showOnlyColour(ProjectEngine::IObject& object, uint32_t colour);

template <class Test>
void removeObjectsIf(ProjectEngine::IPage& page, Test goes) {
    for (int32_t index = page.GetObjectCount() - 1; index >= 0; --index)
        if (const auto object = adopt(page.RetainSubObject(index)); goes(*object)) page.RemoveObject(object);
}

// Whether the page's photo layout is the designer's, and not a computed one. Null changes nothing.
void markThemePage(ProjectEngine::IPage* page, bool designed);

// A designer's lock keeps the pictures that he has chosen. It must not keep photos and words out.

// Opens the page's empty cells, and its texts.
void unlockForUser(IKv4PrjPage& page);
// The same for all inner pages of a design. Where none of them would take a photo, it is locked as a whole: then the
// locks of these pages go, if most have one, and if that doesn't help, those of their cells.
void unlockForUser(IKv4Prj& design);
// The same locks for the pages between the first and the last alone, once a book grows by them.
void openBetweenEnds(IKv4Prj& design);
// From a page or a group to each object in it.
void moveLockInside(ProjectEngine::IElement& parent);

// The property of a text that is 1 when its designer had locked his own words in it, like the name of a month.
inline constexpr char16_t kDesignersWordsKey[] = u"DesignersWords";
// The property of a photo layout that is 1 while it lies behind the cover's window.
inline constexpr char16_t kBehindWindowKey[] = u"PLBkgMode";
