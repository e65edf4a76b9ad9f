/*
 * Holds the steps by which a change of the view reaches the threads. A new range goes through
 * show() to lookAround(), which drops what is too far away, gives the face search its window,
 * starts the drawing thread if there is none, and wakes it. Sizes and the cover file only mark
 * what is out of date and notify.
 */
#include "jni/provider/rooms.h"

#include <utility>

#include "foundation/files.h"
#include "platform/text.h"

CDataProvider::Rooms::Rooms(CDataProvider& provider)
    : door(provider),
      lock(provider.m_textureLock),
      faces([&provider](int32_t page) { provider.InvalidatePage(page); }) {}

void CDataProvider::Rooms::prepareAgain() {
    queue.visible = {};
    queue.preparing = true;
}

void CDataProvider::Rooms::show(_eProviderMode shown, int32_t first, int32_t last) {
    const CSimpleLock guard(&lock);
    // A range for the mode that is not shown is ignored, not kept for later.
    if (queue.count < 1 || shown != mode) return;
    const PageRange range = queue.clipped(first, last);
    if (std::exchange(queue.visible, range) != range) lookAround();
}

void CDataProvider::Rooms::lookAround() {
    if (!queue.visible.isKnown() || ended) return;
    for (TextureStore* store : stores) store->retryFailed();
    looksForPhotos = true;
    if (mode == kProviderPages) {
        pages.keepOnly([&](int32_t page) { return queue.isKept(page); });
        if (drawnPage != kNoPage && !queue.isKept(drawnPage)) isDrawnInVain = true;
    }
    searchFacesAround();
    startDrawing();
    lock.Notify();
}

bool CDataProvider::Rooms::startDrawing() {
    // True also when no thread is wanted, so a caller asks again only after a start that was
    // refused.
    if (drawing || ended || !queue.visible.isKnown()) return true;
    drawing = Worker::start([this] { drawAll(); });
    return drawing != nullptr;
}

void CDataProvider::Rooms::searchFacesAround() {
    if (!placeFaces || !queue.visible.isKnown()) return;
    const bool grid = mode == kProviderThumbnails;
    const PageRange window = grid ? PageRange{0, queue.count} : queue.window();
    faces.turned({queue.visible, window, queue.count, grid || !queue.preparing});
}

void CDataProvider::Rooms::resize(const PageSize& page, __tag_size box) {
    // A thumbnail's size follows from the page size and the box, so either may change it. It is
    // compared before and after, and thumbnails that come out the same stay.
    const PageSize before = thumbnailSize();
    thumbnailBox = box;
    if (std::exchange(pageSize, page) != page) pages.invalidateAll();
    if (thumbnailSize() != before) thumbnails.invalidateAll();
    lock.Notify();
}

// The old file goes at once: should the new one never be written, then it is missing the next time, and made.
void CDataProvider::Rooms::changeCoverFile() {
    std::u16string old;
    {
        const CSimpleLock guard(&lock);
        old = toUtf16(coverPath);
    }
    if (!old.empty()) DeleteFile(old.c_str());
    // The mark is set after the deletion. Set before it, the thread could write the new file first
    // and lose it to DeleteFile.
    const CSimpleLock guard(&lock);
    cover = Cover::Write;
    lock.Notify();
}
