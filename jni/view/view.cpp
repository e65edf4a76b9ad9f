/*
 * Puts a book on the screen frame by frame and takes in what gestures, the album and the
 * provider's threads change in between. Setters and gestures alter a State that the view's lock
 * guards, and DrawFrame draws from it a spread, a turn or the grid. An exit or the end of editing
 * is first noted there and carried out by a later frame, which has the GL context to free
 * textures. Work that needs the project lock takes it before the view's lock, and collected events
 * outlive both locks.
 */
#include "jni/view/view.h"

#include <algorithm>
#include <chrono>
#include <thread>
#include <utility>

#include "jni/project_lock.h"
#include "jni/view/grid_drawing.h"
#include "jni/view/state.h"
#include "platform/rect.h"

namespace {

bool isValid(const __tag_rect* rect) {
    // The comparisons are strict, so a rectangle without width or height fails: {0, 100, 720,
    // 1180} passes, {0, 100, 0, 1180} does not.
    return rect && rect->left >= 0 && rect->top >= 0 && rect->left < rect->right && rect->top < rect->bottom;
}

}  // namespace

CGLEngine::CGLEngine(AlbumListenerPtr listener) : m_state(std::make_unique<State>(std::move(listener), this)) {}
CGLEngine::~CGLEngine() {
    // The provider's threads report until they have ended, so the pointer stays while the state goes.
    delete m_state.get();
    // Only forgets the pointer. Otherwise the member's own destructor would delete the state a
    // second time.
    static_cast<void>(m_state.release());
}

// --- With the GL context

void CGLEngine::setUp() {
    State& s = *m_state;
    // A context that should have been preserved may be lost all the same, and its textures with it.
    s.contextIsNew = !s.preservesContext || !glIsTexture(s.painter.white());
    // In a context that survived, the old objects would stay behind when Setup makes new ones. In
    // a new context the old names mean nothing, or belong to somebody else's objects, so they must
    // not be deleted there.
    if (!s.contextIsNew) s.painter.takeNames().deleteAll();
    s.painter.Setup();
}

// Needs the context to be current and the view's lock to be held, as in the last frame of
// drawFrame. TakeNames is the way for a view that gets no such frame.
void CGLEngine::tearDown() {
    m_state->provider.deleteAllTexture();
    m_state->painter.takeNames().deleteAll();
}

GlNames CGLEngine::TakeNames() {
    const std::lock_guard guard(m_state->lock);
    GlNames names = m_state->painter.takeNames();
    names.add({m_state->provider.TakeTextures(), {}});
    return names;
}

void CGLEngine::Setup() {
    const std::lock_guard guard(m_state->lock);
    setUp();
}

void CGLEngine::ViewportChanged(int32_t width, int32_t height) {
    State& s = *m_state;
    // GetAvailableArea and SetWorkspace take this lock again further down, and FindSurface holds
    // it already when it calls this method. It therefore has to be a recursive lock.
    const std::lock_guard guard(s.lock);
    if (!s.painter.isSetUp()) setUp();
    s.painter.setViewport(width, height);
    // Has to be set before GetAvailableArea is asked below, which works from the surface's size.
    s.surface = {static_cast<float>(width), static_cast<float>(height)};
    if (isValid(&s.workspace)) {
        s.updateLayout();
    } else {
        const __tag_rect area = GetAvailableArea();
        SetWorkspace(&area);
    }
    s.painter.InitDefaultTexture();
    if (s.contextIsNew) {
        // In this order, since the second forgets also what is discarded in between.
        s.provider.ResetEditTexture();
        s.provider.ResetTextures();
        // What was in sight is back with the first frame, also in the middle of a turn.
        s.provider.ProcessTextures(true);
        const Spread spread = spreadAt(s.book, s.position);
        // GetTexture gets 0 as the answer for a missing page, so a texture on either side is
        // enough. With none, drawFrame goes on clearing the screen for as long as the provider
        // prepares its cache.
        s.firstPageReady = s.provider.GetTexture(spread.left.page, 0) || s.provider.GetTexture(spread.right.page, 0);
    }
    // From here on a change of size in the same context keeps the textures.
    s.contextIsNew = false;
    s.showPagesAround();
}

bool CGLEngine::FindSurface() {
    const std::lock_guard guard(m_state->lock);
    GLint viewport[4] = {};
    // When the painter is already set up, the viewport stays at zero and the size check below
    // returns false.
    if (!m_state->painter.isSetUp()) glGetIntegerv(GL_VIEWPORT, viewport);
    const GLint width = viewport[2], height = viewport[3];
    if (width < 1 || height < 1) return false;
    ViewportChanged(width, height);
    return true;
}

void CGLEngine::DrawFrame() {
    State& s = *m_state;
    // Declared before any lock is taken, here and in the methods below, so that it is destroyed
    // after the lock is released. A listener can then call back into the view without meeting a
    // held lock.
    EventsToSend events(s.listener);
    // drawFrame only reports that a page is to be moved. It holds the view's lock, and movePage
    // must get the project lock before that one.
    if (drawFrame(events) == Grid::kMovePage) movePage();
    // Stands after drawFrame has let go of the lock, so the pause holds up this thread but no
    // gesture or setter.
    if (!s.provider.EnsureDrawing()) {
        // The system may refuse for long, and frames without a pause would empty the battery.
        if (!IsAnimation()) std::this_thread::sleep_for(std::chrono::milliseconds(250));
        events.add(kEventRedraw);
    }
    {
        const std::lock_guard guard(s.lock);
        if (!s.needsObjects()) return;
        // They take as long as many frames, so the pages come to the screen first.
        if (!s.edit.wasDrawn()) return events.add(kEventRedraw);
    }
    // Waits for the project lock, so it is called after the block above has released the view's
    // lock.
    prepareObjects();
}

Grid::Outcome CGLEngine::drawFrame(EventsToSend& events) {
    State& s = *m_state;
    const std::lock_guard guard(s.lock);
    if (!s.painter.isSetUp()) return Grid::kNothing;
    // Edit mode may end on a thread without a GL context. Its textures are therefore deleted here,
    // by the next frame.
    if (s.edit.hasLeft()) {
        s.provider.deleteEditTexture();
        s.edit.end();
        events.add(kEventEditLeft);
    }
    if (s.exitRequested) {
        // The last picture has to be drawn before tearDown, which deletes the textures it uses. It
        // shows the spread, even if the grid was open.
        drawPages(events);
        tearDown();
        events.add(kEventClosed);
        return Grid::kNothing;
    }
    s.painter.InitDefaultTexture();
    // An upload takes as long as half a frame, so what moves gets one at a time.
    s.provider.ProcessTextures(!s.isMoving());
    // While the cache is prepared, frames stay empty until DataLoaded has seen a page of the open
    // spread.
    if (s.provider.IsPrepareCache() && !s.firstPageReady) {
        s.painter.clear();
        return Grid::kNothing;
    }
    const Grid::Outcome outcome = s.mode == kGridView ? drawCells(events) : Grid::kNothing;
    // The mode is looked at again, not joined by an else: drawCells may just have closed the grid
    // without drawing anything, and the pages then fill the same frame.
    if (s.mode == kPageView) drawPages(events);
    s.showPagesAround();
    return outcome;
}

void CGLEngine::drawPages(EventsToSend& events) {
    State& s = *m_state;
    s.painter.begin();
    // A turn waits for the pictures of changed pages. Until they have arrived, the resting spread
    // is drawn and the turn's time does not begin.
    if (s.isTurning() && !s.edit.isAwaiting()) {
        drawTurnedPages(events);
    } else {
        drawSpread(s.canvas(), s.position);
        drawEditedPages();
        drawGutter(s.canvas(), s.position);
    }
    s.painter.end();
}

void CGLEngine::drawTurnedPages(EventsToSend& events) {
    State& s = *m_state;
    s.edit.showOther();
    const uint32_t now = g_viewClock.load()();
    // The time counts from the first frame that draws the turn, not from the call that asked for
    // it, so waiting does not shorten the movement.
    if (!s.turnHasStarted) s.turnStart = now;
    s.turnHasStarted = true;
    // Unsigned subtraction stays right when the clock wraps: from 4294967196 to 250 it gives 350
    // milliseconds, which is half of the turn and 90 degrees.
    const uint32_t elapsed = now - s.turnStart;
    const bool isOver = elapsed >= kTurnMilliseconds;
    const float turned = isOver ? 1 : getInterpolation(static_cast<float>(elapsed) / kTurnMilliseconds, kTurnCurve);

    const bool goesOn = s.playMode == kTurnNext;
    // A turn forward from the end starts again at the first position. This comes before lower and
    // upper are worked out, which depend on the position.
    if (goesOn && s.position >= s.book.last()) s.position = s.book.first();
    const int32_t lower = goesOn ? s.position : s.book.before(s.position);
    const int32_t upper = goesOn ? s.book.after(s.position) : s.position;
    // Turning back runs the same angles downwards. After 175 of 700 milliseconds the curve gives
    // 0.125, so a turn forward stands at 22.5 degrees and one back at 157.5.
    const float degrees = 180 * (goesOn ? turned : 1 - turned);
    drawTurn(s.canvas(), lower, upper, degrees);

    if (isOver) {
        s.endTurn(events);
    } else if (s.position >= (goesOn ? s.book.pages - 2 : s.book.pages)) {
        // Reached when the turn goes to or comes from the end of the book. The number is the angle
        // counted from the left and rounded: 22.5 degrees is reported as 158. It falls to 0 on the
        // way to the end and grows on the way back.
        events.add(kEventTurnProgress, s.position, static_cast<int32_t>(180 - degrees + 0.5f));
    } else {
        events.add(kEventRedraw, s.position);
    }
}

Grid::Outcome CGLEngine::drawCells(EventsToSend& events) {
    State& s = *m_state;
    // Asked before the step, which may end the movement. One more frame is then still requested
    // after the last one that moved.
    const bool neededFrames = s.grid.needsFrames();
    const Grid::Outcome outcome = s.grid.step(g_viewClock.load()());
    if (outcome == Grid::kEntered) events.add(kEventGridEntered);
    if (neededFrames) events.add(kEventRedraw);
    if (outcome == Grid::kLeft) {
        // Returns without drawing any cells. Since the mode is now kPageView, drawFrame draws the
        // pages next.
        s.grid.close();
        s.mode = kPageView;
        events.add(kEventGridLeft);
        return outcome;
    }
    s.painter.begin();
    drawGrid(s.canvas(), s.surface, s.grid);
    s.painter.end();
    return outcome;
}

void CGLEngine::movePage() {
    State& s = *m_state;
    EventsToSend events(s.listener);
    // First of all: while a frame waits for it, another book may be opened, whose pages nobody has moved.
    const ProjectGuard project;
    int32_t from = 0, to = 0;
    {
        const std::lock_guard guard(s.lock);
        // No lock was held between drawFrame and here, so a gesture or CloseBook may have changed
        // the grid. Its activity is therefore checked again.
        if (s.grid.activity() != Grid::kReordering) return;
        from = s.grid.pressed();
        to = s.grid.moveTarget();
    }
    // Runs without the view's lock, so that frames go on meanwhile. The project lock is still held
    // and keeps other changes of the pages out.
    const bool done = s.provider.ChangeOrder(from, to);
    const std::lock_guard guard(s.lock);
    // The grid hears of a failure too, while the event is sent only for pages that did move.
    s.grid.moved(done);
    if (done) events.add(kEventPagesChanged);
}

// --- What the provider reports

void CGLEngine::dataProviderCallback(const ProviderReport& report, void* view) {
    if (!view) return;
    // The cast is right only if the pointer that was handed over came from a CGLEngine pointer,
    // not from one to a derived class or another base.
    auto& self = *static_cast<CGLEngine*>(view);
    if (report.page >= 0)
        self.DataLoaded(report.page);
    else if (const AlbumListenerPtr& listener = self.m_state->listener)
        listener->notify(report.event, report.number, 0, report.text);
}

void CGLEngine::DataLoaded(int32_t page) {
    State& s = *m_state;
    EventsToSend events(s.listener);
    // Most pages only want to be shown. The next one is not drawn before this returns, so it should not wait for a
    // frame.
    const bool isPreparing = s.provider.IsPrepareCache();
    if (!isPreparing && !s.awaitsPages) return events.add(kEventRedraw);
    const std::lock_guard guard(s.lock);
    s.edit.arrived(page);
    // Turns false once the last awaited picture is there. Later pages then take the short way out
    // above, and drawPages lets a waiting turn begin.
    s.awaitsPages = s.edit.isAwaiting();
    if (!isPreparing) return events.add(kEventRedraw);
    // The first pages are reported together, but whoever looks at one of them sees it as soon as it is there.
    if (s.book.positionOf(page) != s.position) return;
    s.firstPageReady = true;
    events.add(kEventRedraw);
}

// --- What the album gives

void CGLEngine::CloseBook() {
    State& s = *m_state;
    const std::lock_guard guard(s.lock);
    // The provider gives up the book before the view's own fields are reset, all under one lock,
    // so no frame can see the old position with an empty book.
    s.provider.CloseBook();
    s.book = {};
    s.position = 0;
    s.mode = kPageView;
    s.grid.close();
    // -1 stands for no pressed page. A number left over from the old book would be taken by
    // leaveGrid as the page to open.
    s.grid.press(-1);
    s.edit.closeBook();
    s.startTurn(kNoTurn);
    s.firstPageReady = false;
}

void CGLEngine::SetProject(IKv4Prj* project, int32_t pageCount) {
    if (!project) return;
    State& s = *m_state;
    const std::lock_guard guard(s.lock);
    s.provider.SetProject(project);
    s.provider.SetPageNum(pageCount);
    // The count is read back from the provider instead of using pageCount, so that the view and
    // the provider agree on it.
    s.book.pages = s.provider.GetPageNum();
    s.book.covered = s.provider.HasCover();
    s.showPagesAround();
}

void CGLEngine::setButterflyFlag(bool butterfly) {
    State& s = *m_state;
    const std::lock_guard guard(s.lock);
    s.book.butterfly = butterfly;
    // Comes after the flag is set, so that first() is asked of the book as it now is. The position
    // must not lie before it.
    s.position = std::max(s.position, s.book.first());
    s.provider.SetButterflyFlag(butterfly);
}

void CGLEngine::SetAvailableArea(const __tag_rect* area) {
    const std::lock_guard guard(m_state->lock);
    if (isValid(area)) m_state->available = *area;
}

__tag_rect CGLEngine::GetAvailableArea() {
    const std::lock_guard guard(m_state->lock);
    const __tag_rect& given = m_state->available;
    const int32_t width = toI32(m_state->surface.width), height = toI32(m_state->surface.height);
    // A phone that is turned may keep the area that it had upright.
    const __tag_rect surface = {0, 0, width, height}, seen = isEmpty(surface) ? given : intersect(given, surface);
    // An area of {0, 50, 720, 1230} from an upright phone becomes {0, 50, 720, 720} on a surface
    // of 1280 by 720.
    if (!isEmpty(seen)) return seen;
    constexpr int32_t kTitle = 100;
    // A surface of 720 by 1280 gives {0, 100, 720, 1180}. At a height of 200 or less the two
    // margins would leave nothing between them, so there are none.
    const int32_t margin = height > 2 * kTitle ? kTitle : 0;
    return {0, margin, width, height - margin};
}

void CGLEngine::SetWorkspace(const __tag_rect* area) {
    if (!isValid(area)) return;
    State& s = *m_state;
    const std::lock_guard guard(s.lock);
    // The objects of the edited pages have the old size.
    if (std::exchange(s.workspace, *area) != *area) s.edit.showOther();
    // Two pages share the width. The division drops a remainder: 721 pixels give pages of 360.
    s.pageSize.width = (area->right - area->left) / 2;
    s.pageSize.height = area->bottom - area->top;
    s.provider.SetPageSize(s.pageSize.width, s.pageSize.height);
    s.updateLayout();
}

void CGLEngine::SetThumbnailSize(int32_t width, int32_t height) { m_state->provider.SetThumbnailSize(width, height); }

void CGLEngine::SetCoverDist(int32_t x, int32_t y) {
    State& s = *m_state;
    const std::lock_guard guard(s.lock);
    s.pageSize.coverDistance = {x, y};
    s.updateLayout();
    s.provider.SetCoverDist(x, y);
}

void CGLEngine::SetCoverName(const char* path) { m_state->provider.SetCoverName(path); }
void CGLEngine::enableFaceDetection(bool on) { m_state->provider.EnableFaceDetection(on); }
void CGLEngine::SetFaceDetectListener(FaceListenerPtr listener) {
    m_state->provider.SetFaceDetectListener(std::move(listener));
}

void CGLEngine::setPreserveEGLContextOnPause(bool preserve) {
    const std::lock_guard guard(m_state->lock);
    m_state->preservesContext = preserve;
}

void CGLEngine::SetPadding(const __tag_rect* padding) {
    const std::lock_guard guard(m_state->lock);
    if (padding && padding->left >= 0 && padding->top >= 0 && padding->right >= 0 && padding->bottom >= 0)
        m_state->gridSettings.padding = *padding;
}

void CGLEngine::SetSpacing(const __tag_size* spacing) {
    const std::lock_guard guard(m_state->lock);
    if (spacing && spacing->cx >= 0 && spacing->cy >= 0) m_state->gridSettings.spacing = *spacing;
}

void CGLEngine::SetCellX(int32_t cells) {
    const std::lock_guard guard(m_state->lock);
    // Zero must never get in, because GetCellSize divides by this number.
    if (cells > 0) m_state->gridSettings.across = cells;
}

void CGLEngine::SetCellY(int32_t cells) {
    const std::lock_guard guard(m_state->lock);
    if (cells > 0) m_state->gridSettings.down = cells;
}

__tag_size CGLEngine::GetCellSize() {
    constexpr int32_t kUnknown = 160;
    const std::lock_guard guard(m_state->lock);
    // A width of 720 with 3 cells across gives 240. Before there is a surface the result is 0, and
    // the fallback is returned instead.
    const int32_t width = toI32(m_state->surface.width) / m_state->gridSettings.across;
    const int32_t height = toI32(m_state->surface.height) / m_state->gridSettings.down;
    return {width < 1 ? kUnknown : width, height < 1 ? kUnknown : height};
}

void CGLEngine::SetPlayTime(uint32_t milliseconds) {
    const std::lock_guard guard(m_state->lock);
    m_state->turnTime = milliseconds;
}

// --- Where the book is open

int32_t CGLEngine::GetCurPage() { return m_state->answers.page; }
int32_t CGLEngine::GetPageNum() { return m_state->answers.pages; }
bool CGLEngine::IsAtFirst() { return m_state->answers.isAtFirst; }
bool CGLEngine::IsAnimation() { return m_state->answers.isMoving; }
ViewMode CGLEngine::GetViewMode() { return m_state->answers.mode; }
PlayMode CGLEngine::GetPlayMode() { return m_state->answers.playMode; }

void CGLEngine::SetPlayMode(PlayMode mode) {
    const std::lock_guard guard(m_state->lock);
    m_state->startTurn(mode);
}

int32_t CGLEngine::SeekTo(int32_t page) {
    EditInvalidatePage();
    State& s = *m_state;
    EventsToSend events(s.listener);
    const std::lock_guard guard(s.lock);
    s.position = s.book.positionOf(page);
    s.edit.showOther();
    s.startTurn(kNoTurn);
    // The grid is left to the page that it marks.
    if (s.mode == kGridView && s.grid.activity() == Grid::kIdle) s.grid.press(s.position);
    events.add(kEventPageShown, s.book.reported(s.position), s.position >= s.book.last());
    events.add(kEventRedraw);
    return 0;
}

void CGLEngine::InvalidatePage(int32_t page) { m_state->provider.InvalidatePage(page); }

void CGLEngine::doExitGL() {
    EventsToSend events(m_state->listener);
    const std::lock_guard guard(m_state->lock);
    // Only leaves a note, because the caller may have no GL context. The requested frame finds it
    // and frees the textures.
    m_state->exitRequested = true;
    events.add(kEventRedraw);
}

// --- Gestures

int32_t CGLEngine::OnScroll(int32_t action, float x1, float y1, float x2, float y2, float dx, float dy) {
    // Handed on before the lock is taken, since dragPhoto waits for the project lock.
    if ((action & kScrollKinds) == kScrollObject) return dragPhoto(action, x1, y1, x2, y2, dx, dy);
    State& s = *m_state;
    EventsToSend events(s.listener);
    const std::lock_guard guard(s.lock);
    const ScrollKind expected = s.mode == kGridView ? kScrollGrid : kScrollNothing;
    if ((action & kScrollKinds) != expected || (s.mode == kPageView && s.isMoving())) return 0;
    // scrollBy gets dy with its sign turned, while OnFling passes vy on as it is.
    if (s.mode == kGridView && (action & kGesturePhases) == kGestureMove) s.grid.scrollBy(-dy);
    if (s.mode == kGridView && (action & kGesturePhases) == kGestureEnd) s.grid.fling(0);
    events.add(kEventRedraw);
    return 0;
}

int32_t CGLEngine::OnFling(float, float vy) {
    State& s = *m_state;
    EventsToSend events(s.listener);
    const std::lock_guard guard(s.lock);
    if (s.mode != kGridView) return 0;
    s.grid.fling(vy);
    events.add(kEventRedraw);
    return 0;
}

int32_t CGLEngine::OnShowPress(float x, float y) {
    State& s = *m_state;
    EventsToSend events(s.listener);
    const std::lock_guard guard(s.lock);
    if (s.mode != kGridView || s.grid.activity() != Grid::kIdle) return 0;
    if (const int32_t page = s.grid.pageAt(x, y); page >= 0) s.grid.press(page);
    events.add(kEventRedraw);
    return 0;
}

int32_t CGLEngine::OnClick(float x, float y) {
    // clickText waits for the project lock as well, so this too comes before the view's lock.
    if (IsEditState()) return clickText(x, y);
    State& s = *m_state;
    EventsToSend events(s.listener);
    const std::lock_guard guard(s.lock);
    if (s.mode != kGridView || s.grid.activity() != Grid::kIdle) return 0;
    const int32_t page = s.grid.pageAt(x, y);
    if (page < 0) return 0;
    // Marks the page first, because leaveGrid takes the new position from the pressed page.
    s.grid.press(page);
    leaveGrid(events);
    return 0;
}

int32_t CGLEngine::OnDrag(int32_t action, float x, float y) {
    State& s = *m_state;
    EventsToSend events(s.listener);
    const std::lock_guard guard(s.lock);
    if (s.mode == kGridView) {
        if (action == kGestureStart) s.grid.startDrag(x, y);
        if (action == kGestureMove) s.grid.drag(x, y);
        if (action == kGestureEnd && s.grid.endDrag()) events.add(kEventDragWithoutMove);
    }
    events.add(kEventRedraw);
    return 0;
}

int32_t CGLEngine::OnDoubleClick(float, float) { return 0; }
int32_t CGLEngine::OnDragOver(int32_t, int32_t) { return IsAnimation() ? kNotReady : 0; }

// --- The grid

int32_t CGLEngine::EnterMultiPage() {
    EditInvalidatePage();
    State& s = *m_state;
    EventsToSend events(s.listener);
    const std::lock_guard guard(s.lock);
    if (s.mode != kPageView) return 1;
    // A running turn is ended before the grid opens, so that the grid gets the position as it
    // stands after the turn.
    if (s.isTurning()) s.endTurn(events);
    s.grid.open(s.position, s.surface, s.pageSize, s.gridSettings);
    s.mode = kGridView;
    s.edit.showOther();
    s.showPagesAround();
    events.add(kEventRedraw);
    return 1;
}

int32_t CGLEngine::ExitMultiPage() {
    EventsToSend events(m_state->listener);
    const std::lock_guard guard(m_state->lock);
    if (m_state->mode == kGridView) leaveGrid(events);
    return 1;
}

// Call it with the view's lock held. It only begins the way out: the mode stays kGridView until
// drawCells is told that the grid has been left.
void CGLEngine::leaveGrid(EventsToSend& events) {
    State& s = *m_state;
    if (s.grid.pressed() >= 0) s.position = s.book.positionOf(s.grid.pressed());
    s.grid.leave(s.position);
    events.add(kEventGridLeaving);
    events.add(kEventRedraw);
}

int32_t CGLEngine::InsertBlankPage(int32_t page) { return changePages(page, &CDataProvider::InsertBlankPage); }
int32_t CGLEngine::RemovePage(int32_t page) { return changePages(page, &CDataProvider::RemovePage); }

int32_t CGLEngine::changePages(int32_t page, bool (CDataProvider::*change)(int32_t)) {
    EditInvalidatePage();
    State& s = *m_state;
    EventsToSend events(s.listener);
    // Until the view knows of the change. A frame may just be about to move a page.
    const ProjectGuard project;
    if (page < 0) {
        const std::lock_guard guard(s.lock);
        page = s.grid.pressed();
    }
    // The view's lock is free during the change, but the project lock is held until the method
    // returns, so movePage cannot come between the change and the new count.
    if (!(s.provider.*change)(page)) return 0;
    const std::lock_guard guard(s.lock);
    // Has to be asked before the count changes, since last() depends on it.
    const bool wasLast = s.position >= s.book.last();
    // The difference is taken from the provider, not assumed: going from 24 to 22 pages gives -2,
    // from 24 to 26 gives 2.
    const int32_t more = s.provider.GetPageNum() - s.book.pages;
    s.book.pages += more;
    // Whoever stood at the end stays at the end, also when the book grows. A position past a
    // shorter book's end is pulled back, but not to before its first position.
    if (wasLast || s.position > s.book.last()) s.position = std::max(s.book.last(), s.book.first());
    s.grid.pagesChanged(page, more);
    s.edit.showOther();
    events.add(kEventRedraw);
    return 1;
}

// --- Nobody calls these

void CGLEngine::OnPause() {
    const std::lock_guard guard(m_state->lock);
    m_state->provider.OnPause();
    m_state->painter.deleteDefaultTexture();
}
void CGLEngine::OnResume() { m_state->provider.OnResume(); }
