// What edited photos need of their files: each of them whole and small, as soon as editing begins, and its parts again
// when a finger has let go of it. The provider's thread draws both from a copy of the page, so no finger waits for it.

#include <algorithm>
#include <utility>

#include "jni/project_lock.h"
#include "jni/provider/rooms.h"
#include "platform/platform.h"

using namespace ProjectEngine;

struct CDataProvider::Rooms::CopiedPhoto {
    CKVAutoPtr<IObject> original, copy;
    CKVAutoPtr<IPage> page;  // of the copy
    __tag_rect shown{};
    std::optional<PhotoPlace> place;
    CQuvStringW file;
    bool lacksWhole = false;

    // One of them is wanted.
    EditTexture whole;
    EditParts parts;
};

// Under the texture lock. A finger may already be on a photo that is not whole.
EditObject* CDataProvider::Rooms::photoInNeed() {
    EditObject* found = nullptr;
    for (EditPage& page : sides)
        for (EditObject& object : page.objects) {
            if (object.lacksWhole) return &object;
            if (object.isLetGo) found = &object;
        }
    return found;
}

std::optional<CDataProvider::Rooms::CopiedPhoto> CDataProvider::Rooms::copyPhotoInNeed() {
    const ProjectGuard guard(ProjectGuard::kLast);
    CopiedPhoto photo;
    {
        const CSimpleLock held(&lock);
        EditObject* const record = photoInNeed();
        if (!record) return std::nullopt;
        photo.original = record->object;
        photo.file = record->file.path;
        // Each is tried once.
        photo.lacksWhole = std::exchange(record->lacksWhole, false);
        if (!photo.lacksWhole) record->isLetGo = false;
        // Somebody may begin to write over it.
        record->file.isLate = record->file.stamp.has_value();
        record->file.seen = MGetCurTimeStamp();
    }
    const int32_t page = editedPageOf(photo.original);
    const OpenPage open = project ? openPage(*project, PageMap::of(*project), page, sizeOfPages()) : OpenPage();
    if (!open) return photo;
    photo.shown = open.geometry.shown;
    if (const auto layer = adopt(photo.original->RetainLayer())) photo.place = placeOf(*layer);
    const auto objects = objectsOn(*open.document());
    const auto index = std::ranges::find(objects, photo.original) - objects.begin();
    photo.page = adopt(open.document()->Copy());
    if (photo.page)
        if (const auto copies = objectsOn(*photo.page); index < std::ssize(copies)) photo.copy = copies[index];
    return photo;
}

bool CDataProvider::Rooms::drawEditedPhoto() {
    std::optional<CopiedPhoto> photo = copyPhotoInNeed();
    if (!photo) return false;
    if (photo->copy && !photo->lacksWhole) photo->parts = drawParts(*photo->copy, photo->shown, discarded);
    if (const auto layer = photo->copy && photo->lacksWhole ? adopt(photo->copy->RetainLayer()) : CKVAutoPtr<ILayer>())
        photo->whole = drawWhole(*layer, discarded);
    bool isSeen = false;
    {
        // The copies end under this lock.
        const ProjectGuard guard(ProjectGuard::kLast);
        isSeen = takeDrawn(*photo);
        photo.reset();
    }
    if (isSeen) door.raise(kEventRedraw);
    return true;
}

// Unless the photo has become another one, or fingers have moved it again.
bool CDataProvider::Rooms::takeDrawn(CopiedPhoto& photo) {
    const auto layer = adopt(photo.original->RetainLayer());
    const bool hasMoved = !layer || placeOf(*layer) != photo.place;
    const CSimpleLock held(&lock);
    EditObject* const record = recordOf(photo.original);
    const bool isSeen = record && record->held;
    if (record && record->file.path == photo.file) {
        if (photo.lacksWhole) {
            std::swap(record->whole, photo.whole);
        } else if (photo.parts.layer && record->held && !record->isLetGo && photo.original != gestures.photo) {
            record->isLetGo = hasMoved;
            if (!hasMoved) {
                std::swap<EditParts>(*record, photo.parts);
                record->held.reset();
            }
        }
    }
    // What was there before has textures, which go under this lock.
    photo.whole = {};
    photo.parts = {};
    return isSeen;
}
