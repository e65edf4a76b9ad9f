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

// Some designers lock a whole theme. That keeps what they show, and must not keep photos and words out.
void unlockForUser(IKv4PrjPage& page);
// From a page or a group to each object in it.
void moveLockInside(ProjectEngine::IElement& parent);

// The property of a photo layout that is 1 while it lies behind the cover's window.
inline constexpr char16_t kBehindWindowKey[] = u"PLBkgMode";
