#pragma once

// Shows one book through OpenGL ES 2: a spread with its page turn, a grid of all pages, and an edit mode.
//
// What the files of this folder hold:
//
//     matrix        4 x 4 matrices
//     painter       shaders, default textures and the ways to draw a quad
//     layout        where pages and covers lie, in GL units
//     spread        what lies left and right at a position of the book, and the resting spread
//     turn          the page between two spreads. Both directions are one picture
//     grid          cells, scrolling, flinging, dragging, and the way in and out; no GL
//     grid_drawing  the grid's frame
//     edit          which pages are changed, and which pictures are awaited; no GL
//     edit_drawing  an edited page, object by object
//     editing       edit mode: its gestures, its beginning and its end
//     state         all that the view holds
//
// Threads and locks (jni/project_lock.h has the order): the view's lock guards everything here, also the flags of grid
// and edit mode. It is let go of before an event is sent, and before the provider is asked for something that waits for
// the project lock. The application's listener may therefore call any operation, from inside any event.

#include <atomic>
#include <cstdint>
#include <memory>

#include "jni/events.h"
#include "jni/view/gl_names.h"
#include "jni/view/grid.h"
#include "platform/platform.h"
#include "platform/types.h"

class CDataProvider;
struct ProviderReport;
struct IKv4Prj;

// Milliseconds, for all that moves. Tests put a clock of their own here.
inline std::atomic<uint32_t (*)()> g_viewClock{MGetCurTimeStamp};

enum PlayMode : int32_t { kNoTurn = 0, kTurnNext = 1, kTurnPrevious = 2 };
enum ViewMode : int32_t { kPageView = 1, kGridView = 2 };

class CGLEngine {
public:
    explicit CGLEngine(AlbumListenerPtr listener);
    // Joins the provider's threads: hold views by makeShared of jni/worker.h. No GL calls.
    virtual ~CGLEngine();
    CGLEngine(const CGLEngine&) = delete;
    CGLEngine& operator=(const CGLEngine&) = delete;

    // --- With the GL context. Nowhere else are there GL calls, but in OnPause. A frame before Setup does nothing.

    void Setup();
    void ViewportChanged(int32_t width, int32_t height);
    // For a view that is younger than its surface, of which nobody told it: sets it up for what it finds. False when
    // there was no need.
    bool FindSurface();
    void DrawFrame();
    // For a view that ends without a last frame: whoever draws next in its context deletes these.
    GlNames TakeNames();

    // --- What the album gives. None of these sends an event, so they may be called under the project lock.

    // Called under the project lock, before the framework makes another book: nothing of the old one is shown or worked
    // on any more, and the view is as it was made, but for its settings.
    void CloseBook();
    // Null is ignored. The book that is open already changes nothing.
    void SetProject(IKv4Prj* project, int32_t pageCount);
    void setButterflyFlag(bool butterfly);
    // Rectangles with a negative edge or without an area are ignored.
    void SetAvailableArea(const __tag_rect* area);
    // Without one, most of the surface; empty before there is any.
    __tag_rect GetAvailableArea();
    void SetWorkspace(const __tag_rect* area);
    __tag_size GetCellSize();
    void SetThumbnailSize(int32_t width, int32_t height);
    void SetCoverDist(int32_t x, int32_t y);
    void SetCoverName(const char* path);
    void enableFaceDetection(bool on);
    void SetFaceDetectListener(FaceListenerPtr listener);
    void setPreserveEGLContextOnPause(bool preserve);
    void SetPlayTime(uint32_t milliseconds);
    void SetPadding(const __tag_rect* padding);
    void SetSpacing(const __tag_size* spacing);
    void SetCellX(int32_t cells);
    void SetCellY(int32_t cells);

    // --- Where the book is open. What only asks waits for no frame.

    int32_t GetCurPage();
    int32_t GetPageNum();
    bool IsAtFirst();
    bool IsAnimation();
    ViewMode GetViewMode();
    PlayMode GetPlayMode();
    // Starts a turn.
    void SetPlayMode(PlayMode mode);
    // Always 0.
    int32_t SeekTo(int32_t page);
    // The next frames free all textures and report kEventClosed.
    void doExitGL();

    // --- Gestures, in pixels of the surface

    int32_t OnScroll(int32_t action, float x1, float y1, float x2, float y2, float dx, float dy);
    int32_t OnFling(float vx, float vy);
    int32_t OnShowPress(float x, float y);
    int32_t OnClick(float x, float y);
    int32_t OnDoubleClick(float x, float y);
    int32_t OnDrag(int32_t action, float x, float y);
    int32_t OnDragOver(int32_t x, int32_t y);
    int32_t OnDragDrop(const char16_t* path, int32_t x, int32_t y);
    int32_t OnMultiTouchBegin(int32_t x1, int32_t y1, int32_t x2, int32_t y2);
    int32_t OnMultiTouchMove(int32_t x1, int32_t y1, int32_t x2, int32_t y2, float scale, double angle);
    void OnMultiTouchEnd(int32_t x1, int32_t y1, int32_t x2, int32_t y2, float scale, double angle);
    int32_t SetText(const char16_t* text);

    // --- The grid. A negative index means the pressed page.

    int32_t EnterMultiPage();
    int32_t ExitMultiPage();
    // 1 when done: GetPageNum then answers the new count. They wait for the project lock.
    int32_t InsertBlankPage(int32_t page);
    int32_t RemovePage(int32_t page);

    // --- Edit mode

    // Waits for the project lock.
    void EntryEdit();
    void ExitEdit();
    bool IsEditState();
    // Before a turn: has the changed pages drawn again, which the turn then waits for.
    void EditInvalidatePage();

    // Its picture is out of date. Call it with no lock held.
    void InvalidatePage(int32_t page);

    // --- Nobody calls these

    void OnPause();
    void OnResume();

private:
    static void dataProviderCallback(const ProviderReport& report, void* view);
    void DataLoaded(int32_t page);

    // All that becomes of the view's GL objects as a whole: before the first frame in a context, and in the last one.
    void setUp();
    void tearDown();

    // These hold the view's lock, or are called under it; but movePage and changePages wait for the project lock first.
    Grid::Outcome drawFrame(EventsToSend& events);
    void drawPages(EventsToSend& events);
    void drawTurnedPages(EventsToSend& events);
    Grid::Outcome drawCells(EventsToSend& events);
    void leaveGrid(EventsToSend& events);
    void movePage();
    int32_t changePages(int32_t page, bool (CDataProvider::*change)(int32_t));

    void drawEditedPages();
    // These wait for the project lock as well.
    void prepareObjects();
    int32_t clickText(float x, float y);
    int32_t dragPhoto(int32_t action, float x1, float y1, float x2, float y2, float dx, float dy);
    struct Touch;  // a point of a page
    bool touch(float x, float y, Touch& touched);
    bool touch(float x1, float y1, Touch& first, float x2, float y2, Touch& second);
    bool findPage(float x, float y, Touch& touched) const;
    void markChanged(int32_t page);

    struct State;  // the classes of this folder, and the provider
    std::unique_ptr<State> m_state;
};
