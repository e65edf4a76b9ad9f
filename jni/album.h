#pragma once

// One album of the application: its photos, the open book, the view of it, and the application's listeners.
//
// Any thread may call anything. What touches the book takes the project lock and so waits for a step of the page that
// is just being drawn; seeks, scrolling and the getters of the view never wait for it, and hardly a frame does
// (jni/project_lock.h). An album must be made by makeShared (jni/worker.h), since its last holder may be one of its own
// threads.

#include <atomic>
#include <cstdint>
#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "Kv4Prj/framework/framework.h"
#include "foundation/albums.h"
#include "foundation/quv_string.h"
#include "jni/events.h"
#include "jni/view/view.h"
#include "platform/types.h"

class ShareFaces;

class CDodiv {
public:
    // The catalogue begins to load on a thread of its own.
    CDodiv(const char16_t* catalog, const char16_t* moduleFile, const char16_t* materialFile,
           const char16_t* contentsFile);
    virtual ~CDodiv();
    CDodiv(const CDodiv&) = delete;
    CDodiv& operator=(const CDodiv&) = delete;

    // --- Setting up. A view keeps the event listener that it was made with.

    void SetListener(AlbumListenerPtr listener);
    void SetFaceDetectListener(FaceListenerPtr listener);
    void enableFaceDetection(bool on);
    void SetContentPath(const char16_t* path);
    void LoadThemes(const char16_t* productsFile);
    void SetLogo(const char16_t* logo, const char16_t* logo2);
    void SetDodivTitle(const char16_t* title);
    void SetDodivText(const char16_t* text);
    void SetChineseVersion(bool chinese);
    void SetFiles(std::vector<CQuvStringW> photos);

    // --- The book. Both answer its number of view pages, 0 after a failure. The front cover is written to coverName
    // when no file is there; null or empty means no cover file.

    int32_t CreateBook(const char16_t* templateName, const char* coverName);
    int32_t ReloadBook(const char16_t* templateName, const char16_t* projectFile, const char* coverName);
    int32_t GetBookPageNum() const { return m_pageCount; }
    bool GetButterflyFlag() const { return m_butterfly; }
    uint32_t GetProductId() const { return m_productId; }
    // After a failure, which is logged, the old file is whole.
    void SaveAs(const char16_t* path);
    bool GetName(std::u16string& name);
    bool SetName(const char16_t* name);
    int32_t GetUserPhotoCount();
    int32_t GetUserTextCount();
    void SaveThumbnail(const char16_t* path);
    // As CKv4FrameWork::CreateShareFile. While it runs, this album makes and reloads no book, inserts, removes and
    // moves no page, and shares no other file.
    Result CreateShareFile(const char* target, const char* folder, int32_t quality, int32_t sizeKind, const char* intro,
                           const char* music, const char* extra, const char* lastCover,
                           const std::vector<PageSound>& sounds);

    // --- With the GL context

    void SurfaceCreated();
    void SurfaceChanged(int32_t width, int32_t height);
    void SurfaceDestroy() {}
    void DrawFrame();
    // The next two need none. An album that takes the place of another one gets what that has left on the surface, and
    // deletes it with its next frame.
    GlNames TakeNames();
    void ContinueAfter(const GlNames& names);

    // --- The view. Without one they do nothing and answer 0, but the seeks 1.

    void SetDisplayArea(int32_t x, int32_t y, int32_t width, int32_t height);
    // Ends the view. The next surface, area or book makes another.
    void Reset();
    void doExitGL();
    void setPreserveEGLContextOnPause(bool preserve);
    void SetTurnPageTime(int32_t milliseconds);
    // 0 when done; a turn also answers kNotReady while another one runs, at the front, and in the grid.
    int32_t SeekTo(int32_t page);
    int32_t SeekToNext();
    int32_t SeekToPrevious();
    int32_t GetPos();
    int32_t GetState();
    bool isAnimation();

    int32_t OnScroll(int32_t action, float x1, float y1, float x2, float y2, float dx, float dy);
    int32_t OnFling(float vx, float vy);
    int32_t OnShowPress(float x, float y);
    int32_t OnClick(float x, float y);
    int32_t OnDoubleClick(float x, float y);
    int32_t OnDrag(int32_t action, float x, float y);
    int32_t OnDragOver(int32_t x, int32_t y);
    void OnDragDrop(const char16_t* path, int32_t x, int32_t y);
    int32_t OnMultiTouchBegin(int32_t x1, int32_t y1, int32_t x2, int32_t y2);
    int32_t OnMultiTouchMove(int32_t x1, int32_t y1, int32_t x2, int32_t y2, float scale, double angle);
    void OnMultiTouchEnd(int32_t x1, int32_t y1, int32_t x2, int32_t y2, float scale, double angle);
    void SetText(const char16_t* text);

    int32_t EnterMultiPage();
    int32_t ExitMultiPage();
    int32_t InsertBlankPage(int32_t page);
    int32_t RemovePage(int32_t page);
    void SetCellX(int32_t cells);
    void SetCellY(int32_t cells);
    void SetSpacing(const __tag_size& spacing);
    void SetPadding(const __tag_rect& padding);

    void EntryEdit();
    void ExitEdit();

    // --- Nobody calls these, and nothing stands behind most of them

    int32_t Pause() { return 0; }
    int32_t Remuse() { return 0; }
    void OnPause();
    void OnResume();
    int32_t GetAuthor() { return 0; }
    int32_t SetAuthor(const char*) { return 1; }
    int32_t GetContactInfo() { return 1; }
    int32_t SetContactInfo(const char*) { return 1; }
    int32_t GetCreateTime() { return 0; }
    int32_t SetCreateDate(const char*) { return 1; }
    bool HaveCover() const { return m_pageCount > 0; }
    bool IsSpreadedBook() const { return m_framework->IsSpreadedBook(); }

private:
    template <class Open>
    int32_t openBook(const char* what, const char* coverName, Open open);
    void countPages();
    void placeFaces(ShareFaces& faces, int32_t index);
    int32_t startTurn(PlayMode direction);
    int32_t changePages(int32_t (CGLEngine::*change)(int32_t), int32_t page);

    // The view, for as long as it is asked something. Meanwhile the thread works for this album, and so do those that
    // the view starts.
    class Shown {
    public:
        Shown(AlbumId album, std::shared_ptr<CGLEngine> view) : m_album(album), m_view(std::move(view)) {}
        explicit operator bool() const { return m_view != nullptr; }
        CGLEngine* get() const { return m_view.get(); }
        CGLEngine* operator->() const { return m_view.get(); }

    private:
        const WorkFor m_album;
        const std::shared_ptr<CGLEngine> m_view;
    };

    AlbumListenerPtr listener();
    Shown view();
    // The view, made if need be, with all that it must know of the open book.
    Shown InitGLEngine() { return {m_id, preparedView()}; }
    std::shared_ptr<CGLEngine> preparedView();
    void placeBook(CGLEngine& shown, const __tag_rect& area);
    void fitThumbnails();  // into the grid's cells
    GlNames takeLeftOver();
    // Asks the view, if there is one.
    template <class Answer, class... Parameters, class... Arguments>
    Answer ask(Answer (CGLEngine::*operation)(Parameters...), Arguments... arguments) {
        const auto shown = view();
        return shown ? (shown.get()->*operation)(arguments...) : Answer();
    }

    const AlbumId m_id = newAlbumId();

    // For what is handed out or exchanged whole. Nothing is called or destroyed while it is held.
    CSimpleMutex m_lock;
    std::shared_ptr<CGLEngine> m_view;
    GlNames m_leftOver;  // of ended views
    AlbumListenerPtr m_listener;
    FaceListenerPtr m_faceListener;

    std::atomic<int32_t> m_pageCount{0};
    std::atomic<bool> m_butterfly{false};
    std::atomic<uint32_t> m_productId{0};
    std::atomic<bool> m_faceDetection{true};

    // Under the project lock.
    std::unique_ptr<CKv4FrameWork> m_framework;
    std::vector<CQuvStringW> m_photos;
    std::string m_coverName;
    std::u16string m_name;  // a project is named after its file, and a new one has none
    bool m_open = false;
};
