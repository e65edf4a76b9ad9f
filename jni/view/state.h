#pragma once

// What the view is made of. Its lock guards all of it but the provider, which has locks of its own.

#include <algorithm>
#include <atomic>
#include <memory>
#include <mutex>
#include <utility>

#include "jni/events.h"
#include "jni/provider/provider.h"
#include "jni/view/edit.h"
#include "jni/view/fair_lock.h"
#include "jni/view/grid.h"
#include "jni/view/turn.h"
#include "jni/view/view.h"

struct CGLEngine::State final : IPageTextures {
    State(AlbumListenerPtr listener, CGLEngine* view)
        : listener(std::move(listener)), provider(dataProviderCallback, view) {
        answers.follow(*this);
    }

    GLuint of(int32_t page, GLuint missing) override {
        if (edit.isLive(page)) return missing;  // the objects come on top
        return mode == kPageView ? provider.GetTexture(page, missing) : provider.GetThumbnailTexture(page, missing);
    }
    Canvas canvas() { return {painter, layout, book, *this}; }

    bool isTurning() const { return playMode != kNoTurn; }
    bool isMoving() const { return mode == kPageView ? isTurning() : grid.activity() != Grid::kIdle; }
    // Of the pages that are edited: whether they are due now.
    bool needsObjects() const { return edit.needsObjects() && mode == kPageView && !isTurning(); }
    void startTurn(PlayMode mode) {
        playMode = mode;
        turnHasStarted = false;
    }
    void endTurn(EventsToSend& events) {
        position = playMode == kTurnNext ? book.after(position) : book.before(position);
        startTurn(kNoTurn);
        events.add(kEventPageShown, book.reported(position), position >= book.last());
    }

    // Of a page or cover on the screen.
    __tag_rect rectOf(const Place& place, HalfOfSpread half) const {
        const bool isCover = place.kind == Place::kCover;
        const auto [width, height] = isCover ? pageSize.cover() : pageSize.inner();
        const int32_t left = toI32(surface.width) / 2 - (half == kLeftHalf ? width : 0);
        const int32_t top = workspace.top - (isCover ? pageSize.coverDistance.cy : 0);
        return {left, top, left + width, top + height};
    }

    // Tells the provider what is on the screen.
    void showPagesAround() {
        if (mode == kPageView) {
            provider.setProviderMode(kProviderPages);
            provider.SetVisiblePages(std::max(position - 1, 0), std::min(position + 1, book.pages));
        } else {
            int32_t first = 0, last = 0;
            grid.visiblePages(first, last);
            provider.setProviderMode(kProviderThumbnails);
            provider.SetThumbnailVisiblePages(first, last);
        }
    }
    // After each change of the surface, or of what a page measures there.
    void updateLayout() {
        layout = BookLayout(surface, workspace.top, pageSize);
        if (mode == kGridView) grid.resize(surface, pageSize, gridSettings);
    }

    const AlbumListenerPtr listener;
    FairLock lock{[this] { answers.follow(*this); }};

    // What only reads a number waits for no frame: these are as the lock was last left.
    struct Answers {
        void follow(const State& s) {
            page = s.book.reported(s.position);
            pages = s.book.pages;
            mode = s.mode;
            playMode = s.playMode;
            isMoving = s.isMoving();
            isAtFirst = !s.isTurning() && s.position == s.book.first();
            isEdited = s.edit.isOn() && s.mode == kPageView;
            needsObjects = s.needsObjects();
        }
        std::atomic<int32_t> page = 0, pages = 0;
        std::atomic<ViewMode> mode = kPageView;
        std::atomic<PlayMode> playMode = kNoTurn;
        std::atomic<bool> isMoving = false, isAtFirst = true, isEdited = false, needsObjects = false;
    } answers;

    Book book;
    int32_t position = 0;
    ViewMode mode = kPageView;
    PlayMode playMode = kNoTurn;
    bool turnHasStarted = false;
    uint32_t turnStart = 0;
    uint32_t turnTime = 1500;  // nothing asks for it
    // What is in sight is shown before the other first pages are there.
    bool firstPageReady = false;

    EditMode edit;
    // Whether edit mode may be waiting for a page. Written under the lock, and read without it.
    std::atomic<bool> awaitsPages = false;

    GridSettings gridSettings;
    Grid grid{book};

    Painter painter;
    bool contextIsNew = false, preservesContext = false, exitRequested = false;

    Extent surface{};
    __tag_rect available{}, workspace{};
    PageSize pageSize;
    BookLayout layout;

    // Until its threads have ended they report to the view, so it goes before all else.
    CDataProvider provider;
};
