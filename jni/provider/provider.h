#pragma once

// Draws the pages of the open book into textures, ahead of need: a thread of its own renders them, the next frame
// uploads them. It also prepares and edits the objects of the pages that are being changed, keeps its textures in step
// when pages move, and has the photos searched for faces.
//
// View pages are not document pages. An ordinary book of n document pages has n + 1 view pages: 0 is the right half of
// document page 0, the last one its left half, as a printed cover is one sheet. A lay-flat book has 2n, two for each
// spread. All page numbers here are view pages; page_geometry.h says what they show.
//
// What the files of this folder hold:
//
//     texture_store    pictures of pages and thumbnails, their upload, and the names that wait for their end
//     task_queue       which pages are drawn next; no GL
//     page_size        what a page measures on the screen, for the view, too
//     page_geometry    which document page a view page shows, which half of it, and where it lies in pixels
//     page_renderer    a page's pixels, and the cover file
//     drawing          the thread that draws
//     page_order       inserting, removing and moving pages; their textures move along
//     rooms            what all these share
//     face_scheduler   two threads that find the photos of the pages around, and the faces in them
//     edit_records     the objects of an edited page, each with its parts as bitmaps and textures
//     edit_photos      what they need of the photo files, drawn while nobody waits
//     edit_gestures    taps, drags, pinches and drops on them
//
// Threads and locks (jni/project_lock.h has the order): the texture lock guards all stores, settings and edit records.
// It is held for moments only and never while a page is drawn. What touches the document takes the project lock inside.
// GL calls happen only in the operations under "In a frame": names that others discard wait for the next
// ProcessTextures. References to document objects go the other way, through projectLock().releaseLater().

#include <cstdint>
#include <memory>
#include <vector>

#include <GLES2/gl2.h>

#include "foundation/locks.h"
#include "jni/events.h"
#include "platform/types.h"

struct IKv4Prj;
struct EditPage;

// What the provider reports. A page number means that the request of this page is done, whatever came of it. Below 0
// there is an event for the application instead, with its first number and its text, which may be null.
// On the provider's threads, and on those that edit. Never under a lock, not even the project lock.
struct ProviderReport {
    int32_t page;
    DodivEventCode event = kEventRedraw;
    int32_t number = 0;
    const char16_t* text = nullptr;
};
using DataProviderCallback = void (*)(const ProviderReport& report, void* context);

enum _eProviderMode : int32_t { kProviderPages = 0, kProviderThumbnails = 1 };

// The whole spread of a lay-flat book is on the left side.
enum EditSide : int32_t { kLeftSide = 1, kRightSide = 2 };

class CDataProvider {
public:
    CDataProvider(DataProviderCallback callback, void* context);
    // Joins the threads, so not on one of them. Textures are freed by deleteAllTexture or with their context.
    virtual ~CDataProvider();
    CDataProvider(const CDataProvider&) = delete;
    CDataProvider& operator=(const CDataProvider&) = delete;

    // --- The book

    // Called under the project lock. Queue, textures, edit records, face tasks and the visible range go, and the next
    // book starts with its first window again. Settings stay.
    void CloseBook();
    // Under the project lock, too. Holds a reference. The book that is open already drops nothing.
    void SetProject(IKv4Prj* project);
    // The application counts a back cover for every book. Without one, there is a page less to show.
    void SetPageNum(int32_t count);
    int32_t GetPageNum();
    bool HasCover();
    void SetButterflyFlag(bool butterfly);

    // --- Settings. They wait for nothing.

    // In which a page is drawn. Another size draws all pages again.
    void SetPageSize(int32_t width, int32_t height);
    // The box that a page is shrunk into.
    void SetThumbnailSize(int32_t width, int32_t height);
    void SetCoverDist(int32_t x, int32_t y);
    // Where the front cover is written when no file is there. UTF-8; null or empty: nowhere.
    void SetCoverName(const char* path);
    void EnableFaceDetection(bool on);
    void SetFaceDetectListener(FaceListenerPtr listener);
    void setProviderMode(_eProviderMode mode);

    // --- What is visible. Both wait for nothing; the last page is exclusive.

    void SetVisiblePages(int32_t first, int32_t last);
    void SetThumbnailVisiblePages(int32_t first, int32_t last);
    // Until the first few pages are there.
    bool IsPrepareCache();
    void SetPrepareChache(bool preparing);
    // Draws a page again. The old picture stays until then. Tells the caller's thread kEventPagesChanged at once, and
    // the page's number once the new one is there.
    void InvalidatePage(int32_t page);

    // --- In a frame, with its context

    // Uploads what is done, and deletes what was discarded. With `all` off it stops after one upload.
    void ProcessTextures(bool all);
    // False when a later frame has to ask again, since the system refuses the thread that draws.
    bool EnsureDrawing();
    // The other kind serves too, and `missing` when there is neither.
    GLuint GetTexture(int32_t page, GLuint missing);
    GLuint GetThumbnailTexture(int32_t page, GLuint missing);
    void deleteAllTexture();
    // The same without a context: answers what is to be deleted there.
    std::vector<GLuint> TakeTextures();
    // The context is a new one: forgets all names and uploads the kept bitmaps again.
    void ResetTextures();
    void ResetEditTexture();

    // --- Pages. They wait for the project lock, and tell nobody: the caller knows. False when the book stayed as it
    // was.

    // A blank page behind `page`; in a lay-flat book a spread. GetPageNum then answers the new count.
    bool InsertBlankPage(int32_t page);
    bool RemovePage(int32_t page);
    bool ChangeOrder(int32_t from, int32_t to);

    // --- Editing. Points are pixels of a page's picture, from its top left corner.

    // These wait for the project lock.
    void PrepareEditPageData(int32_t page, EditSide side);
    // Reports a text that lies there.
    void OnClick(int32_t x, int32_t y, int32_t page);
    // For the text that was clicked last, wherever the book is open by now. Answers its page while that is being
    // edited, else -1.
    int32_t SetText(const char16_t* text);
    // True when a photo was replaced. One that cannot be shown replaces none.
    bool OnDragDrop(const char16_t* path, int32_t x, int32_t y, int32_t page);
    // The first step answers whether there is a photo to move.
    bool OnScroll(int32_t action, int32_t pageA, int32_t xA, int32_t yA, int32_t pageB, int32_t xB, int32_t yB,
                  float dx, float dy);
    bool OnMultiTouchBegin(int32_t pageA, int32_t xA, int32_t yA, int32_t pageB, int32_t xB, int32_t yB);
    bool OnMultiTouchMove(int32_t pageA, int32_t xA, int32_t yA, int32_t pageB, int32_t xB, int32_t yB, float zoom,
                          double angle);
    void OnMultiTouchEnd();
    // These don't.
    void ClearEditPageData(EditSide side);
    void deleteEditTexture();
    // Hands the records of one side to the frame that draws them, under the texture lock.
    template <class Draw>
    void DrawEditPage(EditSide side, Draw draw) {
        const CSimpleLock guard(&m_textureLock);
        draw(editPage(side));
    }

    // --- Nobody calls these

    void Abort();
    void OnPause() {}
    void OnResume() {}
    bool IsTextureUploaded(int32_t page);

private:
    EditPage& editPage(EditSide side);
    void tell(const ProviderReport& report) const;
    void raise(DodivEventCode event, int32_t number = 0, const char16_t* text = nullptr) const;

    const DataProviderCallback m_callback;
    void* const m_context;
    CSimpleMutex m_textureLock;
    struct Rooms;  // the classes of this folder: rooms.h
    std::unique_ptr<Rooms> m_rooms;
};
