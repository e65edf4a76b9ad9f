#pragma once

// What the provider's sources share.

#include <atomic>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <utility>

#include "jni/provider/edit_gestures.h"
#include "jni/provider/edit_records.h"
#include "jni/provider/face_scheduler.h"
#include "jni/provider/page_geometry.h"
#include "jni/provider/provider.h"
#include "jni/provider/task_queue.h"
#include "jni/provider/texture_store.h"
#include "jni/worker.h"

struct PageTask {
    enum Kind { Page, Thumbnail, CoverFile };
    Kind kind;
    int32_t page;
    friend bool operator==(const PageTask&, const PageTask&) = default;
};

// Under the texture lock, unless a line says otherwise.
struct CDataProvider::Rooms {
    explicit Rooms(CDataProvider& provider);

    CDataProvider& door;
    CSimpleMutex& lock;

    PageSize pageSize;
    __tag_size thumbnailBox{180, 180};
    PageSize thumbnailSize() const { return pageSize.shrunkInto(thumbnailBox); }
    void resize(const PageSize& page, __tag_size box);
    bool placeFaces = true;

    // Changes under the project lock only, so whoever holds that one may use the book without this one.
    CKVAutoPtr<IKv4Prj> project;

    _eProviderMode mode = kProviderPages;
    TaskQueue queue;
    void prepareAgain();
    void show(_eProviderMode shown, int32_t first, int32_t last);
    // After each change of what is visible, or of the pages there.
    void lookAround();
    void searchFacesAround();

    DiscardedTextures discarded;
    TextureStore pages{discarded}, thumbnails{discarded};
    TextureStore* const stores[2] = {&pages, &thumbnails};
    std::optional<PageTask> nextTask();
    // The book's pages have changed places, and there are more of them.
    template <class Change>
    void renumber(int32_t more, Change change);

    enum class Cover { Done, WriteIfMissing, Write };
    std::string coverPath;  // UTF-8
    Cover cover = Cover::Done;
    void changeCoverFile();  // without the lock

    EditPage sides[2];
    uint32_t lastStep = 0;  // when a finger moved a photo
    EditObject* recordOf(const ProjectEngine::IObject* object);
    // These are for whoever holds the project lock.
    EditGestures gestures;
    PageSize sizeOfPages();
    CKVAutoPtr<ProjectEngine::IObject> objectAt(int32_t page, int32_t x, int32_t y);
    bool holdsPhotoAt(int32_t pageA, int32_t xA, int32_t yA, int32_t pageB, int32_t xB, int32_t yB);
    void moveHeldPhoto(const std::function<void(ProjectEngine::ITransform&)>& change);
    PageMap::ViewPages viewPagesOf(ProjectEngine::IObject& object);
    // kNoPage for an object of a page that is not being edited.
    int32_t editedPageOf(const ProjectEngine::IObject* object);
    // Draws an edited object anew.
    void refresh(ProjectEngine::IObject& object);
    // The same for all photos that were placed around their faces when their page was drawn.
    void refreshMoved(const PageMap::ViewPages& views);
    // On the provider's thread, without the lock: whether there was something to do.
    bool drawEditedPhoto();
    EditObject* photoInNeed();
    struct CopiedPhoto;
    std::optional<CopiedPhoto> copyPhotoInNeed();
    bool takeDrawn(CopiedPhoto& photo);  // whether it is to be seen

    FaceScheduler faces;  // has a lock of its own

    std::atomic<bool> ended{false};  // also read without the lock
    std::unique_ptr<Worker> drawing;
    // False while pages wait for a thread that the system refuses.
    bool startDrawing();
    int32_t drawnPage = kNoPage;  // the last one that was begun, unless it was a thumbnail
    bool looksForPhotos = false;  // that their pages await
    // At the end, and when the view has left the page that is being drawn. Also read without the lock.
    std::atomic<bool> isDrawnInVain{false};
    // On that thread only.
    std::optional<PageTask> interrupted;
    DrawnPhotos halfDrawn;  // that the interrupted page shows so far
    // On that thread, without the lock.
    void drawAll();
    bool waitForTask();
    void lookForPhotos();
    void drawNext();
    PageMap::ViewPages drawPages(IKv4Prj* book, const PageTask& task);
    void writeCover(IKv4Prj* book);
};
