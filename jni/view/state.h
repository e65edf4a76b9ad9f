#pragma once

// What the view is made of. Its lock guards all of it but the provider, which has locks of its own.

#include <algorithm>
#include <memory>
#include <utility>

#include "jni/events.h"
#include "jni/provider/provider.h"
#include "jni/view/grid.h"
#include "jni/view/turn.h"
#include "jni/view/view.h"

struct CGLEngine::State final : IPageTextures {
    State(AlbumListenerPtr listener, CGLEngine* view)
        : listener(std::move(listener)), provider(dataProviderCallback, view) {}

    GLuint of(int32_t page, GLuint missing) override {
        return mode == kPageView ? provider.GetTexture(page, missing) : provider.GetThumbnailTexture(page, missing);
    }
    Canvas canvas() { return {painter, layout, book, *this}; }

    bool isTurning() const { return playMode != kNoTurn; }
    void startTurn(PlayMode mode) {
        playMode = mode;
        turnHasStarted = false;
    }
    void endTurn(EventsToSend& events) {
        position = playMode == kTurnNext ? book.after(position) : book.before(position);
        startTurn(kNoTurn);
        events.add(kEventPageShown, book.reported(position), position >= book.last());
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
    void updateLayout() { layout = BookLayout(surface, workspace, coverDistX, coverDistY); }

    const AlbumListenerPtr listener;
    CSimpleMutex lock;

    Book book;
    int32_t position = 0;
    ViewMode mode = kPageView;
    PlayMode playMode = kNoTurn;
    bool turnHasStarted = false;
    uint32_t turnStart = 0;
    uint32_t turnTime = 1500;  // nothing asks for it
    // The front cover is shown before the other first pages are there.
    bool firstPageReady = false;

    GridSettings gridSettings;
    Grid grid{book};

    Painter painter;
    bool contextIsNew = false, preservesContext = false, exitRequested = false;

    Extent surface{};
    __tag_rect available{}, workspace{};
    float coverDistX = 0, coverDistY = 0;
    BookLayout layout;

    // Until its threads have ended they report to the view, so it goes before all else.
    CDataProvider provider;
};
